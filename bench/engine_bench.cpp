// What users wait for in the engine. The figure is a free triangle with N midpoints of midpoints inside: every triangle
// joins the midpoints of the one before. A plain loop does the same arithmetic, to show what the engine itself costs.
#include "rounds.h"

#include <cmath>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <zyvde.h>

namespace {

enum Name { board = 9001, point, midpoint, in_points, out_point, position };

struct Vec3 {
    double x, y, z;
};

Vec3 middle(const Vec3& a, const Vec3& b)
{
    return {(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2};
}

Vec3& positionOf(sDEObject* object)
{
    return *static_cast<Vec3*>(DEGetRep(object, point));
}

DEMessageProc base_class;

int answerBoard(sDEObject* object, int message, void* data)
{
    return message == names::query_accept_member ? 1 : base_class(object, message, data);
}

int answerPoint(sDEObject* object, int message, void* data)
{
    switch (message) {
    case names::notify_creation: positionOf(object) = {}; return 1;
    case names::serialize_value_elements: {
        wchar_t text[64];
        const Vec3& at = positionOf(object);
        std::swprintf(text, 64, L"%lld", std::llround(at.x * 1e6));
        DEInsertTreeRepChild(static_cast<sDETreeRep*>(data), DECreateTreeRep(position, text));
        break;
    }
    case names::parse_value_element: {
        const auto element = static_cast<const sDETreeRep*>(data);
        if (element->name != position) break;
        return DEParseDouble(element->text, nullptr, &positionOf(object).x);
    }
    default: break;
    }
    return base_class(object, message, data);
}

int answerMidpoint(sDEObject* object, int message, void* data)
{
    switch (message) {
    case names::query_accept_attribute: return 1;
    case names::create_links:
        DELinkInputAttribute(object, in_points);
        DELinkOutputAttribute(object, out_point);
        return 1;
    case names::operate: {
        sDEObject* a = DEGetAttributeElement(object, in_points, 0);
        sDEObject* b = DEGetAttributeElement(object, in_points, 1);
        sDEObject* result = DEGetAttributeElement(object, out_point, 0);
        if (!a || !b || !result) return -1;
        positionOf(result) = middle(positionOf(a), positionOf(b));
        DESetObjectStateBits(result, DEDefined, DEDefined);
        return DENotifyObservers(result, DEValueChanged);
    }
    default: return base_class(object, message, data);
    }
}

sDEObject* addMidpoint(sDEObject* owner, sDEObject* a, sDEObject* b)
{
    sDEObject* result = DECreateObject(point, owner, nullptr);
    sDEObject* relation = DECreateObject(midpoint, owner, nullptr);
    sDEObject* inputs[] = {a, b};
    DESetAttribute(relation, in_points, 2, inputs);
    DESetAttribute(relation, out_point, 1, &result);
    return result;
}

struct Figure {
    sDEObject* document = DECreateObject(board, nullptr, nullptr);
    sDEObject* corner;

    explicit Figure(int relations)
    {
        sDEObject* triangle[3];
        for (sDEObject*& vertex : triangle) vertex = DECreateObject(point, document, nullptr);
        corner = triangle[0];
        for (int i = 0; i < relations; i += 3) {
            sDEObject* inner[3];
            for (int k = 0; k < 3; ++k) inner[k] = addMidpoint(document, triangle[k], triangle[(k + 1) % 3]);
            std::copy(inner, inner + 3, triangle);
        }
        DEProcessTasks(0);
    }
    ~Figure() { DEDestroyObject(document); }
    Figure(const Figure&) = delete;
};

void perRelation(benchmark::State& state)
{
    perThing(state, "relation", static_cast<double>(state.range(0)));
}

template <class Work> void repeat(benchmark::State& state, Work work)
{
    ::repeat(state, "relation", static_cast<double>(state.range(0)), work);
}

void buildAndDestroy(benchmark::State& state)
{
    for (auto _ : state) Figure figure(static_cast<int>(state.range(0)));
    perRelation(state);
}

void destroy(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        auto figure = std::make_unique<Figure>(state.range(0));
        state.ResumeTiming();
        figure.reset();
    }
    perRelation(state);
}

void moveVertex(benchmark::State& state)
{
    const Figure figure(static_cast<int>(state.range(0)));
    repeat(state, [&] {
        positionOf(figure.corner).x += 1;
        DENotifyObservers(figure.corner, DEValueChanged);
        if (DEProcessTasks(0) < state.range(0) - 1) state.SkipWithError("the figure wasn't recomputed");
    });
}

void plainLoop(benchmark::State& state)
{
    std::vector<Vec3> points(state.range(0) + 3);
    repeat(state, [&] {
        points[0].x += 1;
        for (size_t i = 3; i < points.size(); ++i) {
            const size_t triangle = i / 3 * 3 - 3;
            points[i] = middle(points[triangle + i % 3], points[triangle + (i + 1) % 3]);
        }
        benchmark::DoNotOptimize(points.data());
        benchmark::ClobberMemory();
    });
}

void write(benchmark::State& state)
{
    const Figure figure(static_cast<int>(state.range(0)));
    DEAssignIDToMembers(figure.document);
    for (auto _ : state) DEDestroyTreeRep(DESerializeObject(figure.document));
    perRelation(state);
}

void read(benchmark::State& state)
{
    const Figure figure(static_cast<int>(state.range(0)));
    DEAssignIDToMembers(figure.document);
    sDETreeRep* tree = DESerializeObject(figure.document);
    for (auto _ : state) DEDestroyObject(DEParseObject(tree, nullptr, nullptr));
    DEDestroyTreeRep(tree);
    perRelation(state);
}

// Every click and every typed letter writes the document and compares it with what it was before.
void writeAndCompareDocument(benchmark::State& state)
{
    const Figure figure(static_cast<int>(state.range(0)) / 2); // a point and a relation for each midpoint
    DEAssignIDToMembers(figure.document);
    sDETreeRep* last = DESerializeObjectForUndo(figure.document);
    for (auto _ : state) {
        positionOf(figure.corner).x += 1;
        sDETreeRep* now = DESerializeObjectForUndo(figure.document);
        sDETreeRep *forward = nullptr, *backward = nullptr;
        if (DEBuildDeltaTrees(last, now, &forward, &backward) != 1) state.SkipWithError("no difference found");
        DEDestroyTreeRep(forward);
        DEDestroyTreeRep(backward);
        DEDestroyTreeRep(last);
        last = now;
    }
    DEDestroyTreeRep(last);
}

// A tool under way makes and drops a few objects at every move of the pointer, in a document of any size.
void dropAndRemake(benchmark::State& state)
{
    const Figure figure(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        sDEObject* relations[10];
        sDEObject* last = figure.corner;
        for (sDEObject*& made : relations) made = last = addMidpoint(figure.document, last, figure.corner);
        std::vector<sDEObject*> makers;
        DEObjectStreamToVector stream(makers);
        for (sDEObject* made : relations) DEGetMatchingObservers(made, DEOutputOf, 0, stream);
        DEProcessTasks(0);
        makers.clear();
        for (sDEObject* made : relations) DEGetMatchingObservers(made, DEOutputOf, 0, stream);
        for (sDEObject* maker : makers) DEDestroyObject(maker);
        for (sDEObject* made : relations) DEDestroyObject(made);
    }
}

constexpr int few = 300, middling = 3000, many = 30000;
BENCHMARK(plainLoop)->Arg(few)->Arg(middling)->Arg(many);
BENCHMARK(moveVertex)->Arg(few)->Arg(middling)->Arg(many);
BENCHMARK(buildAndDestroy)->Arg(few)->Arg(middling)->Arg(many)->Unit(benchmark::kMicrosecond);
BENCHMARK(destroy)->Arg(few)->Arg(middling)->Arg(many)->Unit(benchmark::kMicrosecond);
BENCHMARK(write)->Arg(few)->Arg(middling)->Arg(many)->Unit(benchmark::kMicrosecond);
BENCHMARK(read)->Arg(few)->Arg(middling)->Arg(many)->Unit(benchmark::kMicrosecond);
BENCHMARK(writeAndCompareDocument)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(dropAndRemake)->Arg(few)->Arg(middling)->Arg(many)->Unit(benchmark::kMicrosecond);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    if (DEInitialize(L"", ZYV_LIBRARY_DIR) != 1) {
        std::cerr << "The engine didn't start.\n";
        return EXIT_FAILURE;
    }
    const std::pair<int, const wchar_t*> vocabulary[] = {{board, L"board"},         {point, L"point"},
                                                         {midpoint, L"midpoint"},   {in_points, L"in_points"},
                                                         {out_point, L"out_point"}, {position, L"position"}};
    for (const auto& [id, name] : vocabulary) DESetStringIndex(name, id);
    base_class = DEGetClassMessageProc(names::object);
    DERegisterClass(board, names::object, 0, answerBoard);
    DERegisterClass(point, names::object, sizeof(Vec3), answerPoint);
    DERegisterClass(midpoint, names::object, 0, answerMidpoint);
    benchmark::RunSpecifiedBenchmarks();
    DETerminate();
}
