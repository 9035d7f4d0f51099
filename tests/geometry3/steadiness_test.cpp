// While a point moves in small steps, nothing leaps unless geometry itself forces it to. (That a figure is as it was
// when the point comes back is what RandomFigures.StayWhatTheyAre sees to.)
//
// 1. Figures of all tools are built, and each of their points goes along a closed way, also through special places.
// 2. Where an object changes much in one step, the step is halved again and again: what is steady leaps half as far.
// 3. A leap is the fault of the relation whose output leaps while its inputs don't.
// 4. Some places force a leap: where a polygon has no area, its normal may point anywhere. Then there is a way round
// the
//    place on which nothing leaps. Or inputs fall together or onto one line, or one passes infinity.

#include "random_figures.h"

#include <functional>
#include <numbers>
#include <numeric>
#include <zyvde-vectors.h>

using namespace names;

namespace {

class SteadyFigures : public RandomFigures {
  protected:
    // Numbers that change little when an object does, also while it passes infinity. Empty when it has none.
    using Shape = std::vector<double>;
    static Shape shapeOf(sDEObject* object)
    {
        Shape shape;
        double x[6] = {};
        const auto& mk = de::mk();
        const auto addDirected = [&](int n) {
            const double size = std::sqrt(std::inner_product(x, x + n, x, 0.));
            for (int i = 0; i < n; ++i) shape.push_back(x[i] / size);
        };
        const auto addPlace = [&] { // a point and its opposite are the same
            addDirected(4);
            const Shape unit = std::exchange(shape, {});
            for (int i = 0; i < 4; ++i)
                for (int j = 0; j <= i; ++j) shape.push_back(unit[i] * unit[j]);
        };
        DEQuadric3Info quadric{};
        sMKReal* number = nullptr;
        const de::Plane3 plane;
        if (!object || !de::isDefined(object)) return shape;
        if (sMKPoint3* point = de::getMKPoint3(object)) {
            if (mk.MKGetPointDoubleCoordinates3(point, x) >= 0) addPlace();
        } else if (sMKPlane3* own = de::getMKPlane3(object)) {
            if (mk.MKGetPlaneDoubleCoordinates3(own, x) >= 0) addDirected(4);
        } else if (sMKLine3* line = de::getMKLine3(object)) {
            if (mk.MKGetLineDoubleCoordinates3(line, x) >= 0) addDirected(6);
        } else if (sMKConic3* conic = de::getMKConic3(object)) {
            if (mk.MKGetPlaneOfConic3(conic, plane) > 0 && mk.MKGetPlaneDoubleCoordinates3(plane, x) >= 0)
                addDirected(4);
        } else if (DEIsA(object, quadric3) > 0) {
            if (DEProcessMessage(object, get_quadric3_info, &quadric) > 0 &&
                mk.MKGetSphereDoubleCoordinates3(quadric.quadric, x) == 1) {
                x[3] = 1;
                addPlace();
            }
        } else if (DEIsA(object, real) > 0) {
            if (DEProcessMessage(object, get_mk_handle, &number) > 0 && mk.MKGetRealDoubleValue(number, x) >= 0)
                shape.push_back(std::atan(x[0]));
        }
        return shape;
    }
    static double difference(const Shape& a, const Shape& b)
    {
        if (a.size() != b.size()) return 0; // it became undefined, or another kind of thing
        double largest = 0;
        for (size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::fabs(a[i] - b[i]));
        return largest;
    }

    // Puts the free points of the figure where they are at t.
    using Way = std::function<void(double t)>;
    static Place between(const Place& a, const Place& b, double t)
    {
        return {a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1]), a[2] + t * (b[2] - a[2])};
    }
    static void put(sDEObject* relation, Place place)
    {
        DEProcessMessage(relation, set_affine_double_coordinates, place.data());
    }
    static Shape shapeAt(const Way& way, double t, sDEObject* object)
    {
        way(t);
        DEProcessTasks(0);
        return shapeOf(object);
    }

    // Narrows the way between two times down to the leap, if there is one.
    static bool leaps(const Way& way, double& a, double& b, sDEObject* object, int halvings)
    {
        Shape from = shapeAt(way, a, object), to = shapeAt(way, b, object);
        const double first = difference(from, to);
        if (first < 0.01) return false;
        for (int i = 0; i < halvings; ++i) {
            const double middle = (a + b) / 2;
            const Shape half = shapeAt(way, middle, object);
            if (half.empty()) return false;
            const bool isBefore = difference(from, half) > difference(half, to);
            (isBefore ? b : a) = middle;
            (isBefore ? to : from) = half;
        }
        return difference(from, to) > first / 4;
    }

    static std::vector<sDEObject*> inputsOf(sDEObject* relation)
    {
        std::vector<int> attributes;
        std::vector<sDEObject*> inputs;
        DEIntegerStreamToVector stream(attributes);
        DEGetAttributeNames(relation, &stream.stream);
        for (const int attribute : attributes)
            for (int i = 0; i < DEGetAttributeSize(relation, attribute); ++i)
                if (std::wstring_view(DEGetString(attribute)).starts_with(L"in_"))
                    if (sDEObject* input = DEGetAttributeElement(relation, attribute, i))
                        inputs.push_back(DEDereference(input));
        return inputs;
    }
    // Looks at the inputs just before and after the leap, and at both ends of the step in which it happens.
    static bool inputsForceIt(const Way& way, double leap, double start, double end, sDEObject* relation)
    {
        std::vector<sDEObject*> inputs = inputsOf(relation);
        const size_t own = inputs.size();
        // Curves and surfaces don't tell when they fall apart. What they are made of does.
        for (size_t i = 0; i < own; ++i) {
            DEQuadric3Info quadric{};
            if (DEIsA(inputs[i], quadric3) > 0 && DEProcessMessage(inputs[i], get_quadric3_info, &quadric) > 0 &&
                quadric.type == DEOnePlaneQuadric)
                return true;
            if (sDEObject* maker = DEIsA(inputs[i], point3) > 0 ? nullptr : DEGetControllingRelation(inputs[i]))
                std::ranges::copy(inputsOf(maker), std::back_inserter(inputs));
        }
        const auto shapesAt = [&](double t) {
            way(t);
            DEProcessTasks(0);
            std::vector<Shape> shapes;
            for (sDEObject* input : inputs) shapes.push_back(shapeOf(input));
            return shapes;
        };
        constexpr double around = 1e-5;
        const std::vector<Shape> before = shapesAt(leap - around), after = shapesAt(leap + around);
        for (size_t i = 0; i < own; ++i)
            if (before[i].empty() != after[i].empty() || difference(before[i], after[i]) > 1e-3) return true;
        const std::vector<double> now = gaps(before), first = gaps(shapesAt(start)), last = gaps(shapesAt(end));
        for (size_t i = 0; i < now.size(); ++i) {
            const double usual = std::max(first[i], last[i]);
            if (usual > 1e-9 && now[i] < 0.01 * usual) return true;
            // What is far away may come back from the other side of infinity.
            constexpr double far = 0.03;
            if (i < 2 * inputs.size() && i % 2 == 0 && std::min({first[i], now[i], last[i]}) < far) return true;
        }
        return false;
    }

    // How far things are from infinity, from lying on each other or on one line, and planes from being horizontal,
    // which is where frames turn.
    static std::vector<double> gaps(const std::vector<Shape>& shapes)
    {
        constexpr size_t plane = 4, line = 6, point = 10; // how many numbers they have
        const auto product = [](const Shape& x, const Shape& y) {
            return std::inner_product(x.begin(), x.end(), y.begin(), 0.);
        };
        std::vector<double> found;
        std::vector<Shape> all; // points with their own four coordinates
        for (const Shape& shape : shapes) {
            Shape x = shape;
            if (shape.size() == point) {
                const size_t squares[] = {0, 2, 5, 9};
                const int k = static_cast<int>(
                    std::ranges::max_element(squares, {}, [&](size_t i) { return shape[i]; }) - squares);
                x.clear();
                for (int i = 0; i < 4; ++i) {
                    const int row = std::max(i, k), column = std::min(i, k);
                    x.push_back(shape[row * (row + 1) / 2 + column] / std::sqrt(shape[squares[k]]));
                }
            }
            all.push_back(x);
            const bool isKnown = shape.size() >= plane;
            found.push_back(!isKnown ? 1 : shape.size() == point ? std::fabs(x[3]) : de::length(de::vec(x.data())));
            found.push_back(shape.size() == plane ? std::hypot(x[0], x[1]) : 1);
        }
        for (size_t i = 0; i < all.size(); ++i)
            for (size_t j = 0; j < all.size(); ++j) {
                const Shape &x = all[i], &y = all[j];
                const size_t a = shapes[i].size(), b = shapes[j].size();
                double gap = 1;
                if (i != j && a >= plane && a == b) {
                    gap = std::sqrt(std::max(0., 1 - product(x, y) * product(x, y)));
                    if (a == line)
                        found.push_back(
                            std::fabs(dot(de::vec(&x[0]), de::vec(&y[3])) + dot(de::vec(&x[3]), de::vec(&y[0]))));
                } else if (a == point && b == plane) {
                    gap = std::fabs(product(x, y));
                } else if (a == point && b == line) {
                    const de::Vec place = de::vec(x.data()), moment = de::vec(&y[3]);
                    gap = std::hypot(de::length(cross(de::vec(y.data()), place) + x[3] * moment), dot(moment, place));
                } else if (a == line && b == plane) {
                    gap = std::fabs(dot(de::vec(x.data()), de::vec(y.data())));
                }
                found.push_back(gap);
                for (size_t k = 0; k < j && j < i; ++k) {
                    const Shape& z = all[k];
                    if (a != b || a != shapes[k].size() || x.size() != 4) {
                        found.push_back(1);
                        continue;
                    }
                    const double xy = product(x, y), yz = product(y, z), zx = product(z, x);
                    found.push_back(std::sqrt(std::max(0., 1 + 2 * xy * yz * zx - xy * xy - yz * yz - zx * zx)));
                }
            }
        return found;
    }

    // All points give way a little, since the others may stand in special places.
    bool hasWayRound(const Way& way, double leap, sDEObject* object)
    {
        constexpr int corners = 40;
        constexpr double radius = 1e-3;
        const std::vector<sDEObject*> relations = members(free_point_in_space3);
        std::vector<Place> homes;
        way(leap);
        DEProcessTasks(0);
        for (sDEObject* relation : relations) homes.push_back(at(DEGetAttributeElement(relation, out_point, 0)));
        bool isSteady = false;
        for (int attempt = 0; attempt < 4 && !isSteady; ++attempt) {
            std::vector<Place> aside(relations.size());
            for (Place& place : aside)
                for (double& x : place) x = std::uniform_real_distribution(-radius, radius)(random);
            const Way round = [&](double t) {
                for (size_t i = 0; i < relations.size(); ++i) {
                    Place place = relations[i] == moved_
                                      ? between(from_, to_, leap - radius * std::cos(std::numbers::pi * t))
                                      : homes[i];
                    for (int k = 0; k < 3; ++k) place[k] += std::sin(std::numbers::pi * t) * aside[i][k];
                    put(relations[i], place);
                }
            };
            isSteady = true;
            for (int corner = 0; corner < corners && isSteady; ++corner) {
                double a = 1. * corner / corners, b = (corner + 1.) / corners;
                isSteady = !shapeAt(round, b, object).empty() && !leaps(round, a, b, object, 8);
            }
        }
        for (size_t i = 0; i < relations.size(); ++i) put(relations[i], homes[i]);
        return isSteady;
    }

    void follow(const std::vector<sDEObject*>& computed)
    {
        constexpr int steps = 40;
        const Way way = [this](double t) { put(moved_, between(from_, to_, t)); };
        std::vector<Shape> before, now;
        for (int step = 0; step <= steps; ++step, before = std::move(now)) {
            const double last = (step - 1.) / steps, next = 1. * step / steps;
            const auto arrive = [&] {
                way(next);
                DEProcessTasks(0);
            };
            arrive();
            now.clear();
            for (sDEObject* object : computed) now.push_back(shapeOf(object));
            for (size_t i = 0; i < computed.size() && step; ++i) {
                if (difference(before[i], now[i]) < 0.1) continue;
                sDEObject* relation = DEGetControllingRelation(computed[i]);
                double a = last, b = next;
                if (leaps(way, a, b, computed[i], 20) && !inputsForceIt(way, a, last, next, relation) &&
                    !hasWayRound(way, a, computed[i]))
                    leaps_[DEGetClass(relation)].try_emplace(figure_, describe(relation));
                arrive();
            }
        }
    }
    static std::string describe(sDEObject* relation)
    {
        std::wstring text = DEGetString(DEGetClass(relation));
        for (sDEObject* input : inputsOf(relation)) {
            sDEObject* maker = DEGetControllingRelation(input);
            text += std::wstring(L" ") + DEGetString(DEGetClass(maker ? maker : input));
        }
        return {text.begin(), text.end()};
    }
    // A polygon that gets a dent lets go of the points on it. A solid is the other half as soon as its point passes the
    // plane of the cut, and a convex hull gives its parts other numbers whenever it gets other faces.
    static bool isLoose(sDEObject* input)
    {
        sDEObject* relation = DEGetControllingRelation(input);
        const int maker = DEGetClass(relation);
        return maker == polygon_by_n_coplanar_points3 || maker == polynet_intersection_with_half_space3 ||
               maker == polynet_convex_by_n_points3 ||
               (relation && DEIsA(input, polynet3) > 0 && std::ranges::any_of(inputsOf(relation), isLoose));
    }
    std::vector<sDEObject*> computedObjects()
    {
        std::vector<sDEObject*> found = members(gobject), numbers = members(real);
        found.insert(found.end(), numbers.begin(), numbers.end());
        std::erase_if(found, [](sDEObject* object) {
            sDEObject* relation = DEGetControllingRelation(object);
            return !relation || std::ranges::any_of(inputsOf(relation), isLoose);
        });
        return found;
    }

    sDEObject* moved_ = nullptr; // the relation of the point, which goes straight
    Place from_{}, to_{};
    unsigned figure_ = 0;
    std::map<int, std::map<unsigned, std::string>> leaps_; // by the class of the relation and the figure
};

TEST_F(SteadyFigures, LeapNowhere)
{
    const unsigned first = 20 * GTEST_FLAG_GET(random_seed);
    for (unsigned seed = first; seed < first + 20; ++seed) {
        figure_ = seed;
        random.seed(seed);
        start();
        for (int i = 0; i < 25; ++i) construct();
        std::vector<sDEObject*> computed = computedObjects();
        if (seed % 4 == 3) {
            // An older document keeps the frames in which places on lines, planes and circles are stored.
            forgetOrientations();
            std::erase_if(computed, [](sDEObject* object) {
                const int maker = DEGetClass(DEGetControllingRelation(object));
                return maker == free_point_on_line3 || maker == free_point_on_plane3 || maker == free_point_on_conic3;
            });
        }
        for (sDEObject* relation : members(free_point_in_space3)) {
            const Place home = at(DEGetAttributeElement(relation, out_point, 0));
            if (!std::isfinite(home[0])) continue;
            moved_ = relation;
            const Place corners[] = {
                home, {coordinate(), coordinate(), coordinate()}, {coordinate(), coordinate(), coordinate()}, home};
            for (int i = 0; i < 3; ++i) {
                from_ = corners[i];
                to_ = corners[i + 1];
                if (from_ != to_) follow(computed);
            }
        }
        clear();
    }
    // A fault of a relation shows in one figure after the other. One alone may be a special place of a new kind.
    for (const auto& [classId, figures] : leaps_) EXPECT_LT(figures.size(), 2u) << testing::PrintToString(figures);
}

} // namespace
