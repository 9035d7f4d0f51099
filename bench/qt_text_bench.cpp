// What texts cost in a frame: labels that are measured and drawn on one sheet, and a long history.
#include "history/history-panel.h"
#include "interface-qt/text/text-bench.h"
#include "support/running-program.h"
#include "support/screen.h"
#include "zyvde-geometry3-names.h"
#include "zyvde-views.h"

#include <benchmark/benchmark.h>
#include <QApplication>
#include <QScrollBar>

using namespace deqt;

namespace {

wchar_t family[] = L"Arial";
const DEFontInfo font{family, 12, 0};

// 200 labels, of which so many show another value in each frame.
void labels(benchmark::State& state)
{
    constexpr int count = 200, columns = 10, cellWidth = 100, cellHeight = 20;
    // The bench comes before the texts so that it is destroyed after them: they are created with
    // its owner.
    TextBench bench;
    std::vector<OwnedText> texts;
    for (int i = 0; i < count; ++i) {
        texts.emplace_back(TKCreateText(bench.owner));
        const std::wstring number = std::to_wstring(i);
        // Odd labels hold fixed text such as P1, while even ones refer to the value with their own
        // index, which the frames below replace.
        TKSetLabelText(texts[i].get(),
                       (i % 2 ? L"P" + number : L"<zvobject index=" + number + L"></zvobject>").c_str());
    }
    int frame = 0;
    for (auto _ : state) {
        // The first frame fills in all 100 even values. Later ones change as many as the argument
        // says: 0 gives a limit of 0 and changes none, 100 gives a limit of 200 and changes all. A
        // larger argument would run past the texts.
        for (int i = 0; i < (frame ? 2 * state.range(0) : count); i += 2) {
            // The number depends on the frame, so a label differs from what it showed before:
            // label 98 shows 98.25 in frame 0 and 99.25 in frame 1.
            bench.values[i] = L"<zvanchor index=0 facet=x><zvsex>" + std::to_wstring((frame + i) % 100) +
                              L".25 cm^2</zvsex></zvanchor>";
            TKInvalidateText(texts[i].get());
        }
        ++frame;
        // Each frame gets a new sheet of 1000 by 400, whose creation and release are timed too.
        const OwnedDevice sheet(TKCreateBitmapDevice(columns * cellWidth, count / columns * cellHeight, nullptr));
        for (int i = 0; i < count; ++i) {
            int width = 0, height = 0;
            // Label 37, for example, lands in column 7 of row 3, at x = 700 and y = 60.
            const int x = i % columns * cellWidth, y = i / columns * cellHeight;
            TKSetFont(sheet.get(), &font, 1, nullptr);
            // Measuring comes first because drawing needs the width and height that it finds.
            TKGetTextBoundingRect(texts[i].get(), sheet.get(), &width, &height);
            TKRenderText(texts[i].get(), sheet.get(), x, y, x, y, width, height, false);
        }
        int width, height;
        unsigned char* pixels;
        TKGetBitmap(sheet.get(), &width, &height, &pixels);
    }
}
BENCHMARK(labels)->Arg(0)->Arg(100)->Unit(benchmark::kMillisecond);

// A history of 1,000 objects gets one more, and loses it again.
void longHistory(benchmark::State& state)
{
    TextBench bench;
    // Both places marked %1 receive the number, so the link and the visible name agree.
    const auto entry = [](int number) {
        return QString("<zvsli><font color=#FF0000><zvsnor>&#x25CF; </zvsnor></font><zvso id=%1>point <i>P<zvsind>%1"
                       "</zvsind></i></zvso>, midpoint of <zvso id=112>the segment <b>s</b></zvso></zvsli>")
            .arg(number);
    };
    QString markup;
    for (int i = 0; i < 1000; ++i) markup += entry(i);
    bool isLonger = false;
    for (auto _ : state) {
        // The first round shows 1,001 entries, the next 1,000, and so on in turn, so no round sets
        // the markup that is already there.
        bench.set((isLonger = !isLonger) ? markup + entry(1000) : markup);
        bench.measure(220);
    }
}
BENCHMARK(longHistory)->Unit(benchmark::kMillisecond);

// What the open history panel adds to a frame in which a point has moved, in a figure of 1,000 points.
void historyPanelInADrag(benchmark::State& state)
{
    using namespace names;
    RunningProgram program;
    sDEObject *document = program.document(), *point = nullptr;
    DEPageInfo sheet{};
    DEProcessMessage(de::askObject(document, get_active_page), get_page_info, &sheet);
    double place[4] = {0, 0, 1, 1};
    // The points lie in a row, 0.004 apart. After the loop the variable still holds the last one,
    // which is the only one that the rounds move.
    for (int i = 0; i < 1000; ++i, place[0] += 0.004) {
        point = DECreateObject(point3, document, nullptr);
        de::setElement(DECreateObject(free_point_in_space3, document, place), out_point, point);
        de::setElement(point, graphic_layers, sheet.visibleLayer);
    }
    DEAssignIDToMembers(document);
    DEProcessMessage(document, queue_document_tasks, nullptr);
    program.command(L"document_history_window_menu");
    // The panel is looked up by its object name, so the command that opens it has to come first.
    auto* panel = static_cast<DocumentHistory*>(program.mainWindow()->findChild<QWidget*>("history"));
    for (auto _ : state) {
        // The remainder keeps y below 3 however many rounds there are, while the point still moves
        // in each.
        place[1] = std::fmod(place[1] + 0.01, 3);
        if (DEProcessMessage(point, set_affine_double_coordinates, place) != 1) return state.SkipWithError("no move");
        DEProcessTasks(0);
        panel->refresh();
        QApplication::sendPostedEvents(); // it paints now, if it has to
    }
    // A scroll range of 0 would mean that everything fits, which a list of 1,000 points can't.
    if (!panel->findChild<QScrollBar*>()->maximum()) state.SkipWithError("the points aren't listed");
}
BENCHMARK(historyPanelInADrag)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    // The screen has to be chosen before the application object exists, since that connects to it.
    if (!usePrivateScreen()) return 1;
    const QApplication application(argc, argv);
    // On Unix the application object adopts the locale of the environment, so the decimal point is
    // restored only after it.
    std::setlocale(LC_NUMERIC, "C");
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
