// What an object costs in a frame. Every view asks every object three times for each picture that it draws, and once
// for each move of the pointer.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <zyvde-class.h>
#include <zyvde-geometry3.h>

using namespace names;

namespace {

struct Kind {
    const char* title;
    int classId;
    const wchar_t* value;
};

void draw(benchmark::State& state, const Kind& kind)
{
    sDEObject* object = DECreateObject(kind.classId, nullptr, nullptr);
    sDETreeRep* element = DECreateTreeRep(value, kind.value);
    DEProcessMessage(object, parse_value_element, element);
    DEDestroyTreeRep(element);

    int vertices = 0;
    const auto count = [](void* user, const MKGraphicDeviceData* data) {
        *static_cast<int*>(user) += data->command == MK_VERTEX;
    };
    const double box[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 10};
    {
        const de::Transfo3 volume;
        de::mk().MKSetTransfoDoubleMatrix3(box, volume);
        DEGraphicDevice device{};
        device.kernel = {{}, MK_DEVICE_POINTS | MK_DEVICE_CURVES | MK_DEVICE_SURFACES, count, &vertices};
        device.clipTransfo = device.clipTransfo2 = volume;
        for (auto _ : state) DEProcessMessage(object, render_graphic3, &device);
    }
    DEDestroyObject(object);
    if (!vertices) state.SkipWithError("nothing was drawn");
}

} // namespace

int main(int argc, char** argv)
{
    if (DEInitialize(L"", ZYV_LIBRARY_DIR) != 1) return EXIT_FAILURE;
    for (const wchar_t* module : {L"base", L"geometry3"})
        if (DELoadModule(module, nullptr, ZYV_LIBRARY_DIR) != 1) return EXIT_FAILURE;
    for (const Kind& kind :
         {Kind{"point", point3, L"(1,2,3,1)"}, Kind{"line", line3, L"(0,0,1,0,-3,0)"},
          Kind{"segment", subline3, L"(1,2,3,1)(3,2,1,1)"}, Kind{"arc", subconic3, L"(1,0,0,1)(0,1,0,1)(-1,0,0,1)"},
          Kind{"plane", plane3, L"(1,2,3,4)"}})
        benchmark::RegisterBenchmark(kind.title, draw, kind);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    DETerminate();
}
