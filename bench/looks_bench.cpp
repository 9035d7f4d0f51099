// What a view spends on every frame before it draws: it asks each object what it looks like, and once more for the
// parts that are hidden behind others. Points with a layer and default styles, as a new document has them.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <zyvde-base.h>
#include <zyvde-class.h>

using namespace names;

namespace {

constexpr int folder = 9001, point_count = 1000;

sDEObject* make(int classId, sDEObject* owner, const wchar_t* text)
{
    sDEObject* object = DECreateObject(classId, owner, nullptr);
    sDETreeRep* element = DECreateTreeRep(value, text);
    DEProcessMessage(object, parse_value_element, element);
    DEDestroyTreeRep(element);
    return object;
}

void makeStyle(sDEObject* document, const wchar_t* name)
{
    sDEObject* style = DECreateObject(gstyle, document, nullptr);
    DEAssignSpecificID(style, DEGetStringIndex(name, 1));
    const std::pair<int, sDEObject*> attributes[] = {{point_style, make(int_, document, L"1")},
                                                     {point_size, make(real, document, L"2")},
                                                     {base_point_size, make(real, document, L"1.5")},
                                                     {point_color, make(color, document, L"#204080")}};
    for (const auto& [attribute, object] : attributes) DESetAttribute(style, attribute, 1, &object);
}

struct Document {
    sDEObject* root;
    std::vector<sDEObject*> points;

    Document()
    {
        if (DEInitialize(L"", ZYV_LIBRARY_DIR) != 1 || DELoadModule(L"base", nullptr, ZYV_LIBRARY_DIR) != 1 ||
            DELoadModule(L"geometry3", nullptr, ZYV_LIBRARY_DIR) != 1)
            std::abort();
        DESetStringIndex(L"folder", folder);
        de::registerClass(de::Class<>{.id = folder, .messages = {{query_accept_member, 1}}});
        root = DECreateObject(folder, nullptr, nullptr);
        makeStyle(root, L"default_point3_style");
        makeStyle(root, L"default_point3_hidden_style");
        sDEObject* shown = make(layer, root, L"1");
        const int point3 = DEGetStringIndex(L"point3", 0);
        for (int i = 0; i < point_count; ++i) {
            points.push_back(DECreateObject(point3, root, nullptr));
            DESetAttribute(points.back(), graphic_layers, 1, &shown);
        }
        DEProcessTasks(0);
    }
};

void askLooks(benchmark::State& state)
{
    static Document document;
    for (auto _ : state)
        for (sDEObject* point : document.points) {
            DEGraphicAttributesValues values{};
            values.modifier = static_cast<int>(state.range(0));
            if (DEProcessMessage(point, get_graphic_attributes_values, &values) != 1) std::abort();
            benchmark::DoNotOptimize(values);
        }
    state.SetItemsProcessed(state.iterations() * point_count);
}
BENCHMARK(askLooks)->ArgName("modifier")->Arg(DENoStyleModifier)->Arg(DEHiddenStyle)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
