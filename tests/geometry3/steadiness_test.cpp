// While a point moves in small steps, nothing leaps unless geometry itself forces it to, and whoever brings the point
// back finds the figure as it was.
//
// 1. Figures of all tools are built, and each of their points goes along a closed way, also through special places.
// 2. Where an object changes much in one step, the step is halved again and again: what is steady leaps half as far.
// 3. A leap is the fault of the relation whose output leaps while its inputs don't.
// 4. Some places force a leap: where a polygon has no area, its normal may point anywhere. Then there is a way round
// the
//    place on which nothing leaps. Or inputs fall together or onto one line, or one passes infinity.

#include "random_figures.h"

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

    static Place between(const Place& a, const Place& b, double t)
    {
        return {a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1]), a[2] + t * (b[2] - a[2])};
    }
    void put(Place place) const
    {
        DEProcessMessage(moved_, set_affine_double_coordinates, place.data());
        DEProcessTasks(0);
    }
    Shape shapeAt(const Place& place, sDEObject* object) const
    {
        put(place);
        return shapeOf(object);
    }

    // Narrows the way from a to b down to the leap, if there is one.
    bool leaps(Place& a, Place& b, sDEObject* object, int halvings) const
    {
        Shape from = shapeAt(a, object), to = shapeAt(b, object);
        const double first = difference(from, to);
        if (first < 0.01) return false;
        for (int i = 0; i < halvings; ++i) {
            const Place middle = between(a, b, 0.5);
            const Shape half = shapeAt(middle, object);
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
    // Looks at the inputs a little before and after the leap.
    bool inputsForceIt(const Place& a, const Place& b, sDEObject* relation) const
    {
        const std::vector<sDEObject*> inputs = inputsOf(relation);
        std::vector<Shape> before, after;
        const double around = 1e-5 / std::hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2]);
        put(between(a, b, -around));
        for (sDEObject* input : inputs) before.push_back(shapeOf(input));
        put(between(a, b, 1 + around));
        for (sDEObject* input : inputs) after.push_back(shapeOf(input));
        for (size_t i = 0; i < inputs.size(); ++i) {
            constexpr double near = 1e-3;
            if (before[i].empty() != after[i].empty() || difference(before[i], after[i]) > near) return true;
            const bool isPlace = before[i].size() == 10;
            if (isPlace && before[i].back() < near * near) return true;
            for (size_t j = 0; j < i; ++j)
                if (before[i].size() == before[j].size() && difference(before[i], before[j]) < near) return true;
        }
        return areDegenerate(inputs) || std::ranges::any_of(inputs, [](sDEObject* input) {
                   // Conics that fall apart into lines, cones that become flat, and spheres that become planes.
                   sDEObject* maker = isCurved(input) ? DEGetControllingRelation(input) : nullptr;
                   DEQuadric3Info quadric{};
                   return (maker && areDegenerate(inputsOf(maker))) ||
                          (DEIsA(input, quadric3) > 0 && DEProcessMessage(input, get_quadric3_info, &quadric) > 0 &&
                           quadric.type == DEOnePlaneQuadric);
               });
    }
    // A point on another object, a point or line in the plane of a conic, or three points on one line.
    static bool areDegenerate(const std::vector<sDEObject*>& objects)
    {
        constexpr double near = 1e-3;
        std::vector<de::Vec> places;
        for (sDEObject* object : objects) {
            const bool isPoint = DEIsA(object, point3) > 0;
            if (isPoint) places.push_back(de::vec(at(object).data()));
            for (sDEObject* other : objects) {
                if (other == object) continue;
                const bool isStraight = de::getMKLine3(other) || de::getMKPlane3(other);
                if (isPoint && isStraight && distance(object, other) < near) return true;
                const Shape plane = de::getMKConic3(other) ? shapeOf(other) : Shape{};
                const Shape own = shapeOf(object);
                if (plane.empty() || own.empty()) continue;
                const de::Vec normal = de::vec(plane.data());
                const double height = isPoint                  ? dot(normal, places.back()) + plane[3]
                                      : de::getMKLine3(object) ? dot(normal, de::vec(own.data()))
                                                               : 1;
                if (std::fabs(height) < near) return true;
            }
        }
        for (size_t i = 0; i < places.size(); ++i)
            for (size_t j = 0; j < i; ++j)
                for (size_t k = 0; k < j; ++k)
                    if (de::length(cross(places[j] - places[i], places[k] - places[i])) < near) return true;
        return false;
    }
    bool hasWayRound(const Place& a, const Place& b, sDEObject* object)
    {
        const Place way{b[0] - a[0], b[1] - a[1], b[2] - a[2]};
        const double length = std::hypot(way[0], way[1], way[2]);
        for (int attempt = 0; attempt < 6; ++attempt) {
            constexpr int corners = 40;
            constexpr double radius = 1e-3;
            Place across;
            for (double& x : across) x = std::uniform_real_distribution(-1., 1.)(random);
            if (attempt % 2) across[2] = 0; // what lies on the ground may have to stay there
            bool isSteady = true;
            Place before = between(a, b, -radius / length);
            for (int corner = 1; corner <= corners && isSteady; ++corner) {
                const double angle = std::numbers::pi * corner / corners;
                Place next = between(a, b, 0.5);
                for (int k = 0; k < 3; ++k)
                    next[k] += radius * (std::sin(angle) * across[k] - std::cos(angle) * way[k] / length);
                Place from = before, to = next;
                isSteady = !shapeAt(to, object).empty() && !leaps(from, to, object, 8);
                before = next;
            }
            if (isSteady) return true;
        }
        return false;
    }

    void follow(const std::vector<sDEObject*>& computed, const Place& from, const Place& to)
    {
        constexpr int steps = 40;
        std::vector<Shape> before, now;
        for (int step = 0; step <= steps; ++step, before = std::move(now)) {
            const Place last = between(from, to, (step - 1.) / steps), next = between(from, to, 1. * step / steps);
            put(next);
            now.clear();
            for (sDEObject* object : computed) now.push_back(shapeOf(object));
            for (size_t i = 0; i < computed.size() && step; ++i) {
                if (difference(before[i], now[i]) < 0.1) continue;
                sDEObject* relation = DEGetControllingRelation(computed[i]);
                Place a = last, b = next;
                if (leaps(a, b, computed[i], 20) && !inputsForceIt(a, b, relation) && !hasWayRound(a, b, computed[i]))
                    ADD_FAILURE() << describe(relation) << " leaps at " << a[0] << ", " << a[1] << ", " << a[2];
                put(next);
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
    std::vector<sDEObject*> computedObjects()
    {
        std::vector<sDEObject*> found = members(gobject), numbers = members(real);
        found.insert(found.end(), numbers.begin(), numbers.end());
        std::erase_if(found, [](sDEObject* object) {
            sDEObject* relation = DEGetControllingRelation(object);
            const auto isLoose = [](sDEObject* input) {
                // A polygon that gets a dent lets go of the points on it.
                return DEIsA(input, polynet3) > 0 ||
                       DEIsA(DEGetControllingRelation(input), polygon_by_n_coplanar_points3) > 0;
            };
            return !relation || std::ranges::any_of(inputsOf(relation), isLoose);
        });
        return found;
    }

    sDEObject* moved_ = nullptr; // the relation of the point
};

TEST_F(SteadyFigures, LeapNowhere)
{
    const unsigned first = 20 * GTEST_FLAG_GET(random_seed);
    for (unsigned seed = first; seed < first + 20; ++seed) {
        SCOPED_TRACE(seed);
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
            std::vector<Shape> before;
            for (sDEObject* object : computed) before.push_back(shapeOf(object));
            const Place corners[] = {
                home, {coordinate(), coordinate(), coordinate()}, {coordinate(), coordinate(), coordinate()}, home};
            for (int i = 0; i < 3; ++i) follow(computed, corners[i], corners[i + 1]);
            for (size_t i = 0; i < computed.size(); ++i)
                EXPECT_LT(difference(before[i], shapeOf(computed[i])), 1e-6)
                    << describe(DEGetControllingRelation(computed[i])) << " isn't back";
        }
        clear();
    }
}

} // namespace
