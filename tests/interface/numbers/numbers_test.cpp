// Tells whether figures are still worth what they were: a change of structure leaves all numbers alone.
//
// 1. The files beside this one have figures, as older documents hold them, and what they are worth. For a new figure,
//    write its name and copy what a saved document has after the unit vectors.
// 2. Every point that a hand can move goes a little way, a long way, and onto other points. It comes home after each.
//    What is worth something else than at first is recorded for each step.
// 3. Every solid is measured by a click, since the pointer decides what is measured there.
//
// With ZYV_RENEW_NUMBERS set, the values are recorded as they are now: look at the difference before you commit it.
#include "interface/document-fixture.h"
#include "zyvde-drawing.h"

#include <fstream>
#include <iterator>
#include <ranges>
#include <set>
#include <unistd.h>

using namespace names;
using de::isA;
using de::mk;
using de::Vec;

namespace {

constexpr double rounding = 1e-6;

// ---------------------------------------------------------------------------------------------- values

std::optional<Vec> middleOf(sDEObject* figure)
{
    const de::OwnedObject middle(DECreateObject(point3, nullptr, nullptr));
    de::setState(middle.get(), DEDefined);
    if (DEProcessMessage(figure, get_barycenter, middle.get()) <= 0) return std::nullopt;
    return Workbench::placeOf(middle.get());
}

// What people can see of an object or build on it, such as "length 3.5, middle 0 1 0".
class Worth {
  public:
    explicit Worth(sDEObject* object)
    {
        if (!de::hasState(object, DEDefined)) return;
        if (isA(object, real) || isA(object, expression))
            tellNumber(object);
        else if (isA(object, point3))
            tell("place", Workbench::placeOf(object));
        else
            tellFigure(object);
    }
    std::string text() const { return text_.empty() ? "undefined" : text_.substr(2); }

  private:
    void tell(const char* what, std::initializer_list<double> numbers)
    {
        if (std::ranges::any_of(numbers, [](double number) { return std::isnan(number); })) return;
        std::ostringstream out;
        out.precision(10);
        out << ", " << what;
        for (const double number : numbers) out << ' ' << std::round(number / rounding) * rounding + 0.0;
        text_ += out.str();
    }
    void tell(const char* what, const Vec& place) { tell(what, {place.x, place.y, place.z}); }

    void tellNumber(sDEObject* number)
    {
        const de::Real real;
        DERealFacetRequest request{L"x", real, {}, DERealUndefined};
        double value = 0;
        if (DEProcessMessage(number, get_real_facet, &request) != 1 || request.state == DERealUndefined) return;
        if (request.state == DERealInfinite) return tell("infinite", {});
        mk().MKGetRealDoubleValue(real, &value);
        const auto& [angle, length, time] = request.units;
        tell("value", {value});
        tell("units", {double(angle), double(length), double(time)}); // kind of angle, powers of length and time
    }

    void tellFigure(sDEObject* figure)
    {
        const auto measure = [&](int message, auto record) -> std::optional<double> {
            const de::Real result;
            double value = 0;
            record.result = result;
            if (DEProcessMessage(figure, message, &record) != 1) return std::nullopt;
            mk().MKGetRealDoubleValue(result, &value);
            return value;
        };
        const auto length = measure(compute_length3, DEComputeLength3{}),
                   area = measure(compute_area3, DEComputeMeasure3{}),
                   volume = measure(compute_volume3, DEComputeMeasure3{});
        // What has shrunk to nothing may be defined or not for that moment.
        if (length.value_or(1) < rounding || area.value_or(1) < rounding) return;
        if (length) tell("length", {*length});
        if (area) tell("area", {*area});
        if (volume) tell("volume", {*volume});
        const auto middle = middleOf(figure);
        if (middle) tell("middle", *middle);
        if (sMKLine3* line = de::getMKLine3(figure)) {
            double c[6] = {};
            mk().MKGetLineDoubleCoordinates3(line, c);
            const Vec along = -de::vec(c), moment = -de::vec(c + 3); // the kernel counts from the second point
            tell("direction", de::direction(along).value_or(Vec{}));
            if (!middle) tell("nearest to the origin", 1 / dot(along, along) * cross(along, moment));
        }
        if (sMKPlane3* plane = de::getMKPlane3(figure)) {
            double c[4] = {};
            mk().MKGetPlaneDoubleCoordinates3(plane, c);
            tell("normal", de::direction(de::vec(c)).value_or(Vec{}));
            if (!middle) tell("height above the origin", {-c[3] / de::length(de::vec(c))});
        }
        for (const int drawn : {subplane3, polynet3, conic3, subconic3, locus1d3})
            if (isA(figure, drawn)) return tellExtent(figure);
    }

    // How far its corners and curves reach, within 20 centimetres of the origin.
    void tellExtent(sDEObject* figure)
    {
        const double cube[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 20};
        const de::Transfo3 volume;
        mk().MKSetTransfoDoubleMatrix3(cube, volume);
        Vec least{HUGE_VAL, HUGE_VAL, HUGE_VAL}, most = -least;
        const auto add = [&](const Vec& place) {
            least = {std::min(least.x, place.x), std::min(least.y, place.y), std::min(least.z, place.z)};
            most = {std::max(most.x, place.x), std::max(most.y, place.y), std::max(most.z, place.z)};
        };
        de::readDrawing(figure, volume, MK_DEVICE_CURVES | MK_DEVICE_SURFACES,
                        [&, kind = 0](const MKGraphicDeviceData& data) mutable {
                            if (data.command == MK_BEGIN_PRIMITIVE) kind = data.kind;
                            if (data.command != MK_VERTEX) return;
                            if (kind != MK_STRIP) return add(1 / data.point[3] * de::vec(data.point));
                            for (const double* arc = data.point; arc != data.point + 9 * data.kind; arc += 9) {
                                add(de::vec(arc)); // its pole stands between its ends
                                add(de::vec(arc + 6));
                            }
                        });
        if (least.x > most.x) return;
        tell("from", least);
        tell("to", most);
    }

    std::string text_;
};

// Word by word. What was rounded may be the next number on another machine.
bool isSame(const std::string& before, const std::string& now)
{
    const auto words = [](std::istringstream text) {
        return std::vector<std::string>(std::istream_iterator<std::string>(text), {});
    };
    return std::ranges::equal(words(std::istringstream(before)), words(std::istringstream(now)),
                              [](const std::string& a, const std::string& b) {
                                  char *afterA, *afterB;
                                  const double x = std::strtod(a.c_str(), &afterA), y = std::strtod(b.c_str(), &afterB);
                                  const double slack = 2 * rounding * std::max(1., std::fabs(x));
                                  return a == b || (std::fabs(x - y) < slack && std::string_view(afterA) == afterB);
                              });
}

// ---------------------------------------------------------------------------------------------- steps

using Values = std::map<std::string, std::string>; // by object, such as "point3 21"
using Steps = std::map<std::string, Values>;
const std::string at_first = "at first";

struct Figure {
    std::string name, members;
    Steps steps;
};

class RecordedNumbers : public DocumentTest, public testing::WithParamInterface<std::string> {
  protected:
    ~RecordedNumbers() override { std::filesystem::remove(file_); }

    Steps examine(const std::string& members)
    {
        read(members);
        Steps steps;
        tellAll(steps, at_first);
        std::vector<int> ids;
        for (sDEObject* object : figure()) ids.push_back(DEGetID(object));
        for (const int id : ids) {
            if (sDEObject* object = DEGetMemberByID(doc, id); isA(object, polynet3))
                measureByClick(object, steps["measured by a click"]);
            else if (DEProcessMessage(DEGetControllingRelation(object), query_manipulator_accepted_events, nullptr) > 0)
                travel(object, steps);
            else
                continue;
            read(members);
        }
        return steps;
    }

  private:
    // The figure stands in a new document.
    void read(const std::string& members)
    {
        DEDestroyObject(std::exchange(doc, nullptr));
        std::string text = (std::stringstream() << std::ifstream(templatePath("default")).rdbuf()).str();
        std::ofstream(file_) << text.insert(text.rfind("</document>"), members);
        open(file_);
        DEProcessTasks(0);
    }

    // All but the ground, the origin and the unit vectors, which are in every document.
    de::Objects figure() const
    {
        constexpr int last_of_template = -20;
        de::Objects found = all();
        std::erase_if(found, [](sDEObject* one) { return DEGetID(one) >= last_of_template; });
        return found;
    }
    static std::string nameOf(sDEObject* object)
    {
        const std::wstring name = DEGetString(DEGetClass(object)) + (L' ' + std::to_wstring(-DEGetID(object)));
        return {name.begin(), name.end()};
    }
    void tellAll(Steps& steps, const std::string& step) const
    {
        Values& values = steps[step];
        for (const auto& [object, worth] : steps[at_first]) values[object] = "gone";
        for (sDEObject* object : figure())
            if (isA(object, real) || isA(object, expression) || (isA(object, gobject) && !isA(object, glabel)))
                values[nameOf(object)] = Worth(object).text();
    }

    void measureByClick(sDEObject* solid, Values& values)
    {
        const auto middle = middleOf(solid);
        if (!middle) return;
        const de::Objects former = all(real);
        useTool(L"area_of_object3");
        click(*middle);
        leave();
        if (sDEObject* number = newest(real); !std::ranges::count(former, number)) // or else it was there already
            values[nameOf(solid)] = Worth(number).text();
    }

    void travel(sDEObject* point, Steps& steps)
    {
        constexpr size_t most = 8; // ways
        const Vec home = placeOf(point);
        std::vector<std::pair<std::string, Vec>> ways = {{" moved a little", home + Vec{0.1, 0.07, 0.03}},
                                                         {" moved far", home + Vec{-3, 2.5, 1.5}}};
        for (sDEObject* other : std::views::reverse(all(point3)))
            if (const Vec place = placeOf(other);
                length(place - home) > 0.01 && ways.size() < most && !de::hasState(other, DENoDisplay))
                ways.emplace_back(" moved onto " + nameOf(other), place);
        for (const auto& [way, place] : ways) {
            move(point, place);
            tellAll(steps, nameOf(point) + way);
            move(point, home);
            tellAll(steps, nameOf(point) + way + " and back");
        }
    }
    // A point in space goes there. One that lies on something is dragged, and comes as near as it can.
    void move(sDEObject* point, Vec place) const
    {
        sDEObject* relation = DEGetControllingRelation(point);
        const Vec ahead = *de::direction(Vec{-0.35, 0.75, -0.56});
        if (isA(relation, free_point_in_space3))
            DEProcessMessage(relation, set_affine_double_coordinates, &place.x);
        else
            for (const auto& [kind, target] :
                 {std::pair(DEDragStartEvent, placeOf(point)), {DEDragMoveEvent, place}, {DEDragEndEvent, place}}) {
                const Vec eye = target - 50 * ahead;
                DEPickVector ray{0, 0, nullptr, 1, {eye.x, eye.y, eye.z}, {ahead.x, ahead.y, ahead.z}, {}, {}};
                DEInputEvent drag{};
                drag.kind = kind;
                drag.pickVector = &ray;
                DEProcessManipulatorInput input{&drag, nullptr, doc, nullptr, 0, nullptr, 0, 0};
                DEProcessMessage(relation, process_manipulator_input, &input);
            }
        DEProcessTasks(0);
    }

    const std::filesystem::path file_ =
        std::filesystem::temp_directory_path() / ("numbers-" + std::to_string(getpid()) + ".zyv");
};

// ---------------------------------------------------------------------------------------------- the record

std::vector<Figure> readFigures(const std::filesystem::path& file)
{
    std::vector<Figure> figures;
    std::ifstream in(file);
    for (std::string line, step; std::getline(in, line);)
        if (line.starts_with("= ")) {
            figures.push_back({line.substr(2), {}, {}});
            step.clear();
        } else if (line.starts_with("- ")) {
            step = line.substr(2);
        } else if (step.empty()) {
            figures.back().members += line + '\n';
        } else {
            figures.back().steps[step][line.substr(0, line.find(':'))] = line.substr(line.find(':') + 2);
        }
    return figures;
}

void writeFigures(const std::filesystem::path& file, std::vector<Figure> figures)
{
    std::ofstream out(file);
    for (Figure& figure : figures) {
        out << "= " << figure.name << '\n' << figure.members;
        for (const auto& [step, values] : figure.steps) {
            std::string lines;
            for (const auto& [object, worth] : values)
                if (step == at_first || !isSame(figure.steps[at_first][object], worth))
                    lines += object + ": " + worth + '\n';
            if (!lines.empty()) out << "- " << step << '\n' << lines;
        }
    }
}

// The first step at which an object differs tells enough, and so do three objects.
void compare(const std::string& figure, Steps before, Steps now)
{
    std::set<std::string> differing;
    for (const auto& [step, values] : before)
        for (const auto& [object, worth] : values) now[step].try_emplace(object, "nothing");
    for (const auto& [step, values] : now)
        for (const auto& [object, worth] : values) {
            const std::string& was = before[before[step].contains(object) ? step : at_first][object];
            if (!isSame(was, worth) && differing.insert(object).second && differing.size() <= 3)
                ADD_FAILURE() << figure << ": " << step << ": " << object << "\n  was " << was << "\n  now " << worth;
        }
}

TEST_P(RecordedNumbers, AreWhatTheyWere)
{
    const std::string file = ZYV_SOURCE_DIR "/tests/interface/numbers/" + GetParam() + ".txt";
    const bool isRecording = std::getenv("ZYV_RENEW_NUMBERS");
    std::vector<Figure> figures = readFigures(file);
    for (Figure& figure : figures) {
        Steps now = examine(figure.members);
        if (isRecording)
            figure.steps = std::move(now);
        else
            compare(figure.name, std::move(figure.steps), std::move(now));
    }
    if (isRecording) writeFigures(file, std::move(figures));
}

INSTANTIATE_TEST_SUITE_P(Figures, RecordedNumbers,
                         testing::Values("curves-and-surfaces", "images", "lines-and-planes", "measures", "points",
                                         "polygons", "solids", "once-wrong"),
                         [](const auto& info) {
                             std::string name = info.param;
                             std::erase(name, '-');
                             return name;
                         });

} // namespace
