// Speed as a user feels it: the real program with its factory settings, in its first window of 1280 x 800. A round
// lasts from a move of the pointer until the picture has been handed to the screen; the start, until the first picture.
#include "rounds.h"
#include "support/screen.h"
#include "support/window-user.h"
#include "zyvde-geometry3-names.h"

#include <QProcess>
#include <QScreen>

#include <random>

using namespace names;

namespace {

constexpr int cube_section = 0; // in place of a number of objects

class Teacher : public WindowUser {
  public:
    // The arguments are the size of the figure, and whether the palettes and the history are open.
    explicit Teacher(const benchmark::State& state)
    {
        handle = state.range(0) == cube_section ? buildCubeSection() : buildFigure(state.range(0));
        DEProcessMessage(document(), mark_document_recovery_state, nullptr);
        if (state.range(1))
            for (const wchar_t* entry :
                 {L"view_help_palette_menu", L"view_style_palette_menu", L"view_view_palette_menu",
                  L"view_animation_palette_menu", L"view_coordinates_palette_menu", L"document_history_window_menu"})
                if (!(stateOf(entry) & DEMenuChecked)) command(entry);
        comeToFront();
        QObject::connect(&drawing(), &QOpenGLWidget::frameSwapped, [this] { ++frames_; });
    }
    ~Teacher() override { drawing().disconnect(SIGNAL(frameSwapped())); }

    // The point goes up and down its line.
    void timeDrag(benchmark::State& state)
    {
        const de::Vec before = placeOf(handle);
        const QPoint start = spotOf(before);
        move(start);
        mouse(QTest::MousePress, area(), start);
        move(start - QPoint(0, 40));
        timeMoves(state, [&](int i) { return start - QPoint(0, 10 + std::abs(i % 40 - 20)); });
        if (de::length(placeOf(handle) - before) < 0.01) state.SkipWithError("the point stays behind");
        mouse(QTest::MouseRelease, area(), start);
    }

    // The pointer draws a segment from the point, and circles over the figure meanwhile.
    void timeHover(benchmark::State& state)
    {
        useTool(L"segment_by_two_points3");
        click(spotOf(placeOf(handle)));
        const QPointF middle = spotOf({0, 0, 1.5});
        timeMoves(state,
                  [&](int i) { return (middle + 70 * QPointF(std::cos(i * 0.3), std::sin(i * 0.3))).toPoint(); });
        if (DEGetID(de::membersOf(document(), subline3).back())) state.SkipWithError("no preview");
    }

  private:
    void TestBody() override {}

    template <class Path> void timeMoves(benchmark::State& state, Path path)
    {
        int moves = 0;
        const auto step = [&] {
            const int before = frames_;
            mouse(QTest::MouseMove, area(), path(moves++));
            while (frames_ == before) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
            // What the move has left to do delays the next one.
            settle();
        };
        for (int i = 0; i < 20; ++i) step(); // the driver compiles what it needs for the first time
        frames_ = 0;
        repeat(state, "move", 1, step);
        state.counters["frames/move"] = benchmark::Counter(frames_, benchmark::Counter::kAvgIterations);
    }

    // ------------------------------------------------------------------------------------------ figures

    struct Input {
        int attribute;
        de::Objects objects;
    };
    // The result of a new relation, which may have one stored value.
    sDEObject* make(int relationClass, const std::vector<Input>& inputs, int output, int outputClass, int element = 0,
                    const std::wstring& stored = {})
    {
        sDEObject* relation = DECreateObject(relationClass, document(), nullptr);
        sDEObject* made = DECreateObject(outputClass, document(), nullptr);
        for (const auto& [attribute, objects] : inputs) de::setElements(relation, attribute, objects);
        de::setElement(relation, output, made);
        if (element)
            DEProcessMessage(relation, parse_value_element,
                             de::OwnedTree(DECreateTreeRep(element, stored.c_str())).get());
        if (de::isA(made, gobject))
            de::setElement(made, graphic_layers, DEGetAttributeElement(activeView(), layers, 0));
        for (sDEObject* one : {relation, made}) {
            DEAssignID(one);
            DEScheduleUpdateLinks(one);
            DEScheduleUpdateActivity(one);
            DEScheduleOperate(one);
        }
        DEProcessTasks(0);
        if (!de::isDefined(made)) throw std::runtime_error("the figure is undefined");
        return made;
    }
    sDEObject* pointAt(const de::Vec& at)
    {
        sDEObject* made = make(free_point_in_space3, {}, out_point, point3);
        double place[] = {at.x, at.y, at.z, 1};
        DEProcessMessage(made, set_affine_double_coordinates, place);
        return made;
    }
    sDEObject* withName(sDEObject* point, const std::wstring& name)
    {
        TKSetLabelText(de::getTextHandle(make(label_of_point3, {{in_object, {point}}}, out_label, glabel)),
                       name.c_str());
        return point;
    }

    // The hexagon through the middles of three edges, with its area. Answers the point on the upright edge.
    sDEObject* buildCubeSection()
    {
        sDEObject *ground = de::membersOf(document(), plane3).front(), *centre = pointAt({0, 0, 0});
        sDEObject* cube =
            make(reference_polynet_on_plane_by_face_center_and_point3,
                 {{in_plane, {ground}}, {in_center, {centre}}, {in_point, {withName(pointAt({2, 2, 0}), L"A")}}},
                 out_polynet, polynet3, symbol, L"cube");
        de::Objects points;
        for (const auto& [name, edge] : {std::pair{L"P", L"(0,2)"}, {L"Q", L"(1,1)"}, {L"R", L"(2,2)"}}) {
            sDEObject* line = make(edge_of_polynet3, {{in_polynet, {cube}}}, out_subline, subline3, position, edge);
            points.push_back(withName(make(free_point_on_line3, {{in_line, {line}}}, out_point, point3, position,
                                           L"(0.4472135955,0.894427191)"),
                                      name));
        }
        sDEObject* plane = make(plane_by_three_points3, {{in_points, points}}, out_plane, plane3);
        sDEObject* part =
            make(polynet_intersection_with_half_space3,
                 {{in_polynet, {cube}}, {in_point, {centre}}, {in_plane, {plane}}}, out_polynet, polynet3);
        sDEObject* cut = make(face_of_polynet3, {{in_polynet, {part}}}, out_subplane, subplane3, position, L"6");
        sDEObject* size = make(area_of_object3, {{in_object, {cut}}}, out_real, real);
        sDEObject* label = make(label_of_subplane3, {{in_object, {cut}}, {in_target, {size}}}, out_label, glabel);
        TKSetLabelText(de::getTextHandle(label), L"<zvobject index=0 facet=x precision=2 approx=1></zvobject>");
        for (sDEObject* hidden : {cube, plane}) de::setState(hidden, DENoDisplay);
        return points[1];
    }

    // Of every ten objects four are points with names, four segments, one is a triangle and one a circle. Half of them
    // follow the point that is answered.
    sDEObject* buildFigure(long objects)
    {
        std::mt19937 random(1);
        const auto within = [&](double reach) {
            std::uniform_real_distribution<double> along(-reach, reach);
            return de::Vec{along(random), along(random), along(random)};
        };
        sDEObject* hub = withName(pointAt({5, -4, 1}), L"H");
        for (long group = 0; group < objects / 10; ++group) {
            const de::Vec near = within(3.5) + de::Vec{0, 0, 2};
            const auto named = [&](sDEObject* point, wchar_t letter) {
                return withName(point, letter + std::to_wstring(group));
            };
            sDEObject *a = named(pointAt(near + within(1)), L'A'), *b = named(pointAt(near + within(1)), L'B'),
                      *c = named(pointAt(near + within(1)), L'C');
            sDEObject* m = named(make(point_middle_of_two_points3, {{in_points, {a, hub}}}, out_point, point3), L'M');
            for (const de::Objects& ends : {de::Objects{a, b}, {a, m}, {b, m}, {c, m}})
                make(segment_by_two_points3, {{in_points, ends}}, out_subline, subline3);
            make(triangle_by_three_points3, {{in_points, {a, b, m}}}, out_subplane, subplane3);
            make(circle_by_three_points3, {{in_points, {a, b, c}}}, out_conic, conic3);
        }
        return hub;
    }

    sDEObject* handle = nullptr;
    int frames_ = 0;
};

void drag(benchmark::State& state)
{
    Teacher(state).timeDrag(state);
}

void hover(benchmark::State& state)
{
    Teacher(state).timeHover(state);
}

// The time is the clock's, and the processor time that of all threads.
void figures(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"objects", "palettes"})->ArgsProduct({{cube_section, 200, 2000}, {0, 1}});
    benchmark->UseRealTime()->MeasureProcessCPUTime()->MinTime(1.5)->Unit(benchmark::kMillisecond);
}
BENCHMARK(drag)->Apply(figures);
BENCHMARK(hover)->Apply(figures);

// The program is a process of its own here, and is watched on the screen: its window is ready when the red of the first
// unit vector shows in the middle.
void start(benchmark::State& state)
{
    QScreen* screen = QGuiApplication::primaryScreen();
    const auto showsFigure = [&] {
        constexpr int side = 400;
        const QPoint corner = screen->geometry().center() - QPoint(side, side) / 2;
        const QImage image = screen->grabWindow(0, corner.x(), corner.y(), side, side).toImage();
        return std::ranges::any_of(std::span(reinterpret_cast<const QRgb*>(image.constBits()), side * side),
                                   [](QRgb pixel) { return qRed(pixel) > qGreen(pixel) + qBlue(pixel) + 50; });
    };
    repeat(state, "start", 1, [&] {
        QProcess program;
        program.start(ZYV_LIBRARY_DIR "/../bin/zyv", {});
        if (!QTest::qWaitFor(showsFigure, RunningProgram::patience)) state.SkipWithError("no picture");
        program.kill();
        program.waitForFinished();
        if (!QTest::qWaitFor([&] { return !showsFigure(); })) state.SkipWithError("the picture stays");
    });
}
BENCHMARK(start)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    if (!usePrivateScreen()) return 1;
    const QApplication application(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
