/*
 * Projects what a view draws into flat coordinates with a depth, and judges from that where a
 * label fits. Drawn's constructor collects lines, faces, arcs and texts; homeOf uses them to
 * describe the faces, line, rim or angle a label belongs to, and Home rates places against that.
 * An Outline of two places is a line, a longer one a face, which must end with its first corner
 * because loops over sides run from corner i - 1 to i. Smaller depths are nearer, and HUGE_VAL
 * means no face is there. Round bodies become flat silhouettes, put in order of depth before
 * anything is tested for being covered.
 */
#include "graphics/label-home.h"

#include "zyvde-drawing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

using namespace names;

namespace de {

namespace {

// The view does the projecting: the message fills in the position and the depth of the anchor, and
// the depth becomes z. Comparisons of nearer and farther rest on this z.
Vec shownAt(sDEObject* view, const DELabelAnchor& point)
{
    DEProjectLabelAnchor place{point, {}};
    DEProcessMessage(view, calculate_label_offset, &place);
    return {place.position.x, place.position.y, place.depth};
}

// The convex one around these places.
Outline outlineAround(Outline places)
{
    // A monotone chain: sorted by x, then y, one pass builds the lower side and the reversed one
    // the upper side, so the result runs counterclockwise. Depth plays no part. There must be at
    // least one place, or pop_back would meet an empty outline.
    std::ranges::sort(places, {}, [](const Vec& one) { return std::pair(one.x, one.y); });
    Outline outline;
    for (int side = 0; side < 2; ++side) {
        const size_t start = outline.size();
        for (const Vec& place : places) {
            const auto turnsBack = [&] {
                // The cross product of the last step and the next one. With last steps (0, 1) and
                // (1, -1) it is 0 * -1 - 1 * 1 = -1, a turn to the right, so the corner goes. Zero
                // counts too, which drops places in the middle of a straight side and repeated
                // ones.
                const Vec &last = outline.back(), way = last - outline[outline.size() - 2], next = place - last;
                return way.x * next.y - way.y * next.x <= 0;
            };
            while (outline.size() > start + 1 && turnsBack()) outline.pop_back();
            outline.push_back(place);
        }
        outline.pop_back(); // the other side begins there
        std::ranges::reverse(places);
    }
    // Closes the outline, as the loops over its sides expect.
    outline.push_back(outline.front());
    return outline;
}

constexpr int no_surface = 0, solid_surface = 1;

// An object that doesn't answer, or answers without the bit for the surface style, counts as solid
// and so hides what is behind it.
int surfaceStyleOf(sDEObject* object)
{
    DEGraphicAttributesValues looks{};
    const bool hasStyle =
        DEProcessMessage(object, get_graphic_attributes_values, &looks) == 1 && looks.mask & DESurfaceStyle;
    return hasStyle ? looks.surfaceStyle : solid_surface;
}

// Such as a hatched plane or a solid of edges only, behind which lines are as dark as before it.
bool isSeenThrough(sDEObject* object)
{
    return surfaceStyleOf(object) != solid_surface;
}

// The mean of the places as listed, so a closed outline counts its first corner twice: for (0,0),
// (3,0), (0,3), (0,0) x is 3/4, not 1. It still lies within a convex outline.
Vec middleOf(const Outline& outline)
{
    Vec middle;
    for (const Vec& corner : outline) middle = middle + 1. / outline.size() * corner;
    return middle;
}

// A sphere, cone or cylinder as one flat face between its front and its middle. Nothing for other objects.
std::optional<Round> silhouetteOf(sDEObject* view, const double* shownVolume, sDEObject* object)
{
    const Transfo3 volume;
    mk().MKSetTransfoDoubleMatrix3(shownVolume, volume);
    int kind = 0;
    std::optional<std::array<double, 4>> first; // the middle and the radius of a sphere, the tip of a cone
    // The first of two readings: the surfaces tell the kind of body and its first vertex, the
    // curves below give the rims. Only the first vertex is kept, as later ones would overwrite the
    // middle or the tip.
    readDrawing(object, volume, MK_DEVICE_SURFACES, [&](const MKGraphicDeviceData& data) {
        if (data.command == MK_BEGIN_PRIMITIVE) kind = data.kind;
        if (data.command == MK_VERTEX && !first) first = {data.point[0], data.point[1], data.point[2], data.point[3]};
    });
    if (!first || (kind != MK_SPHERE && kind != MK_CONE && kind != MK_CYLINDER)) return {};

    Outline places;
    std::vector<Outline> rims;
    const auto add = [&](const Vec& place) { places.push_back(shownAt(view, {place.x, place.y, place.z, 1})); };
    readDrawing(object, volume, MK_DEVICE_CURVES, [&](const MKGraphicDeviceData& data) {
        if (data.command == MK_BEGIN_PRIMITIVE) rims.emplace_back();
        // At a vertex data.kind is a count, not a kind as at the start of a primitive: that many
        // groups of nine numbers follow, each beginning with a point.
        for (int i = 0; data.command == MK_VERTEX && i < data.kind; ++i) {
            add(vec(data.point + 9 * i));
            // The rim gets an exact copy of the place, so withoutDisc can later find outline
            // corners on the disc by comparing with ==.
            rims.back().push_back(places.back());
        }
    });
    // The tip becomes a rim of one place, so that a cone has two rims like a cylinder and the code
    // for the disc, the mantle and standing on another body can treat both alike.
    if (kind == MK_CONE && rims.size() == 1) {
        add(vec(first->data()));
        rims.push_back({places.back()});
    }
    // A sphere is sampled in the 26 directions to the neighbours in a 3 by 3 by 3 grid. Each is
    // scaled to the radius, so (1, 1, 1) is divided by its length of about 1.73; the zero
    // direction is left out, as it would divide by zero.
    for (const double x : {-1, 0, 1})
        for (const double y : {-1, 0, 1})
            for (const double z : {-1, 0, 1})
                if (const Vec way{x, y, z}; kind == MK_SPHERE && length(way) > 0)
                    add(vec(first->data()) + (*first)[3] / length(way) * way);
    if (places.size() < 3) return {};

    double nearest = HUGE_VAL, sum = 0;
    for (const Vec& place : places) {
        nearest = std::min(nearest, place.z);
        sum += place.z;
    }
    // Halfway between the nearest depth and the mean: depths 2, 4 and 6 give (2 + 4) / 2 = 3. As
    // every corner of the outline gets this depth, its first corner can speak for the whole face
    // in bringInnerForward.
    const double depth = (nearest + sum / places.size()) / 2;
    for (Vec& place : places) place.z = depth;
    // The rims keep their own depths, unlike the outline and the disc. The choice of the disc,
    // which is the nearer rim, and standsOn need them.
    Round round{object, outlineAround(places), {}, isSeenThrough(object), rims};
    if (rims.size() == 2) round.disc = std::ranges::min(rims, {}, [](const Outline& rim) { return middleOf(rim).z; });
    for (Vec& place : round.disc) place.z = depth;
    return round;
}

// A line that knows its shown ends becomes one outline of two places, cut to what the volume
// shows. Other objects give their faces; one that has none leaves the result empty, which callers
// take as the sign to look for a round body or arcs.
std::vector<Outline> outlinesOf(sDEObject* view, const double* volume, sDEObject* object)
{
    DEShownEnds shown{volume, {}, {}};
    DEFaces faces;
    if (isDefined(object) && DEProcessMessage(object, get_shown_ends, &shown) == 1)
        faces = {{shown.start, shown.end}};
    else
        DEProcessMessage(object, get_faces, &faces);
    std::vector<Outline> outlines;
    for (const auto& corners : faces) {
        Outline& outline = outlines.emplace_back();
        for (const DELabelAnchor& corner : corners) outline.push_back(shownAt(view, corner));
    }
    return outlines;
}

// Circles, loci, the arcs of angles and the rims of cylinders, in the pieces in which they are drawn.
std::vector<Outline> arcsOf(sDEObject* view, sMKTransfo3* volume, sDEObject* object)
{
    std::vector<Outline> pieces;
    std::optional<Vec> last; // of a locus
    // A polyline sends its vertices one by one, so each is joined to the one before. A strip sends
    // many at once, and each group of nine numbers holds both ends of a piece, at 0 and at 6.
    readDrawing(object, volume, MK_DEVICE_CURVES, [&, kind = 0](const MKGraphicDeviceData& data) mutable {
        if (data.command == MK_BEGIN_PRIMITIVE) {
            kind = data.kind;
            // Without this the end of one polyline would be joined to the start of the next.
            last.reset();
        }
        if (data.command != MK_VERTEX) return;
        const auto placeAt = [&](const double* point) { return shownAt(view, {point[0], point[1], point[2], 1}); };
        if (kind == MK_POLYLINE) {
            const Vec next = placeAt(data.point);
            if (last) pieces.push_back({*last, next});
            last = next;
        }
        for (int i = 0; kind == MK_STRIP && i < data.kind; ++i)
            pieces.push_back({placeAt(data.point + 9 * i), placeAt(data.point + 9 * i + 6)});
    });
    return pieces;
}

// The straight parts of a silhouette between its rims, which a class takes for lines.
std::vector<Outline> sidesOf(const Outline& silhouette, const std::vector<Outline>& rims)
{
    // Depth is left out because the silhouette was flattened while the rim pieces kept theirs.
    const auto isAt = [](const Vec& one, const Vec& other) {
        return std::hypot(one.x - other.x, one.y - other.y) < same_distance;
    };
    std::vector<Outline> sides;
    for (size_t i = 1; i < silhouette.size(); ++i) {
        const Vec &from = silhouette[i - 1], &to = silhouette[i];
        // The silhouette may run along a rim in either direction, so both are tried.
        const auto isPiece = [&](const Outline& piece) {
            return (isAt(piece.front(), from) && isAt(piece.back(), to)) ||
                   (isAt(piece.front(), to) && isAt(piece.back(), from));
        };
        if (std::ranges::none_of(rims, isPiece)) sides.push_back({from, to});
    }
    return sides;
}

// The lines that lead from the arrow of a distance to what it measures.
std::vector<Outline> uprightsOf(sDEObject* view, sMKTransfo3* volume, sDEObject* object, const Outline& arrow)
{
    const Stretch line{{arrow[0].x, arrow[0].y}, {arrow[1].x, arrow[1].y}};
    // The y of placeOf is the offset across the arrow's line, so a place beyond the arrow's ends
    // still counts as on it.
    const auto isOn = [&](const Vec& end) { return std::fabs(line.placeOf({end.x, end.y}).y) < same_distance; };
    Outline ends;
    const auto take = [&, kind = 0](const MKGraphicDeviceData& data) mutable {
        if (data.command == MK_BEGIN_PRIMITIVE) kind = data.kind;
        if (data.command == MK_VERTEX && kind == MK_SEGMENTS)
            ends.push_back(shownAt(view, {data.point[0], data.point[1], data.point[2], data.point[3]}));
    };
    readDrawing(object, volume, MK_DEVICE_CURVES, take, view);
    std::vector<Outline> uprights;
    // Ends come in pairs, hence the step of 2. A segment with both ends on the arrow's line is
    // part of the arrow itself and is left out.
    for (size_t i = 1; i < ends.size(); i += 2)
        if (!isOn(ends[i - 1]) || !isOn(ends[i])) uprights.push_back({ends[i - 1], ends[i]});
    return uprights;
}

// The ground, or an axis between points that nobody has made.
bool isGiven(sDEObject* object)
{
    // A relation without inputs counts as given too, since all_of holds for an empty range.
    sDEObject* relation = DEGetControllingRelation(object);
    const auto isFixedPoint = [](sDEObject* input) { return isPoint(input) && !DEGetControllingRelation(input); };
    return !relation || std::ranges::all_of(inputsOf(relation), isFixedPoint);
}

// Whether it is the floor of a solid that is shown, and so one of its walls.
bool carriesSolid(sDEObject* polygon, const std::vector<sDEObject*>& shown)
{
    // Looks one step down the construction: what is made directly from the polygon, is among the
    // shown objects and has more than one face.
    return std::ranges::any_of(usersOf(polygon), [&](sDEObject* relation) {
        return std::ranges::any_of(outputsOf(relation), [&](sDEObject* made) {
            DEFaces faces;
            return std::ranges::count(shown, made) && DEProcessMessage(made, get_faces, &faces) == 1 &&
                   faces.size() > 1;
        });
    });
}

// The view's centre, which tells what the view shows.
DEProjectLabelAnchor centreOf(sDEObject* view)
{
    // Projects the origin. The answer also carries the volume, which callers pass on when they
    // read drawings, so this comes first in both Drawn and homeOf.
    DEProjectLabelAnchor centre{{0, 0, 0, 1}, {}};
    DEProcessMessage(view, calculate_label_offset, &centre);
    return centre;
}

bool isFace(const Outline& outline)
{
    return outline.size() > 2;
}

// What is seen of a line, which may come out of a solid.
template <class IsFaint> std::vector<Outline> seenPartsOf(const Outline& line, IsFaint isFaint)
{
    constexpr double step = 0.1;
    const Vec &from = line.front(), way = line.back() - from;
    // Rounded up, so no piece is longer than the step: a line of 0.25 gives 3 pieces of about
    // 0.083. A line without length gives none and so has no seen part.
    const int count = std::ceil(std::hypot(way.x, way.y) / step);
    std::vector<Outline> parts;
    bool isSeen = false;
    for (int i = 0; i < count; ++i) {
        const Outline piece{from + 1. * i / count * way, from + 1. * (i + 1) / count * way};
        // Neighbouring seen pieces grow into one part, and a faint piece ends it. If of three
        // pieces only the last is faint, the result is one part over the first two thirds.
        const bool wasSeen = std::exchange(isSeen, !isFaint(piece));
        if (isSeen && wasSeen)
            parts.back().back() = piece.back();
        else if (isSeen)
            parts.push_back(piece);
    }
    return parts;
}

// Tolerance for taking two depths as equal. It keeps a side from being covered by the very face it
// bounds.
constexpr double same_depth = 1e-6;

// Endless where the face isn't seen.
double depthAt(const Outline& face, const DELabelOffset& place)
{
    const auto& [x, y] = place;
    bool isInside = false;
    for (size_t i = 1; i < face.size(); ++i) {
        const Vec &from = face[i - 1], &to = face[i];
        // Counts the sides to the right of the place; an odd number means inside. The first test
        // also leaves out level sides, for which the division would be by zero.
        if ((from.y < y) != (to.y < y) && x < from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y))
            isInside = !isInside;
    }
    if (!isInside) return HUGE_VAL;
    // The cross products of neighbouring corners add up to the normal of the face's plane,
    // whichever corner comes first. Solving the plane's equation for z then gives the depth right
    // at the place, also on a tilted face.
    Vec normal;
    for (size_t i = 1; i < face.size(); ++i) normal = normal + cross(face[i - 1], face[i]);
    return face[0].z + (normal.x * (face[0].x - x) + normal.y * (face[0].y - y)) / normal.z;
}

double depthAt(const std::vector<Outline>& faces, const DELabelOffset& place)
{
    double nearest = HUGE_VAL;
    for (const Outline& face : faces) nearest = std::min(nearest, depthAt(face, place));
    return nearest;
}

// The area as seen in the view, not the true one: a tilted face counts as smaller. The absolute
// value makes the direction of the corners irrelevant.
double sizeOf(const Outline& face)
{
    double twice = 0;
    for (size_t i = 1; i < face.size(); ++i) twice += face[i - 1].x * face[i].y - face[i].x * face[i - 1].y;
    return std::fabs(twice) / 2;
}

// Of the two ways around the disc the other one, where the outline runs along it.
Outline withoutDisc(const Outline& outline, const Outline& disc)
{
    const auto placeOnDisc = [&](const Vec& corner) {
        const auto isSame = [&](const Vec& other) { return corner.x == other.x && corner.y == other.y; };
        return std::ranges::find_if(disc, isSame) - disc.begin();
    };
    const auto count = std::ssize(disc);
    Outline open(outline.begin(), outline.end() - 1);
    const auto isOnDisc = [&](const Vec& corner) { return placeOnDisc(corner) < count; };
    // The outline is turned to start off the disc, so that the corners on the disc form one run
    // that doesn't wrap around the end. If all corners are on the disc, there is no other way to
    // take.
    const auto start = std::ranges::find_if_not(open, isOnDisc);
    if (start == open.end()) return outline;
    std::ranges::rotate(open, start);
    const auto first = std::ranges::find_if(open, isOnDisc), last = std::find_if_not(first, open.end(), isOnDisc);
    if (last - first < 2) return outline;
    Outline rest(open.begin(), first);
    const auto from = placeOnDisc(*first), to = placeOnDisc(*(last - 1));
    // Finds whether the outline follows the disc by rising index, and then steps the other way;
    // count - 1 is one step back modulo count. With 8 places and a run from 1 to 4 the loop adds
    // 1, 0, 7, 6, 5, and the insert below goes on from 4.
    const bool isForward = (placeOnDisc(*(first + 1)) - from + count) % count < count / 2;
    const auto step = isForward ? count - 1 : 1;
    for (auto place = from; place != to; place = (place + step) % count) rest.push_back(disc[place]);
    rest.insert(rest.end(), last - 1, open.end());
    rest.push_back(rest.front());
    return rest;
}

// Of the convex outline what lies on the disc. Empty if that is no more than a strip, or a sphere has none.
Outline partOn(const Outline& disc, Outline outline)
{
    if (disc.empty()) return {};
    constexpr double least = 0.02; // square centimetres
    const Vec middle = middleOf(disc);
    // Clips the outline by one side of the disc after another, each round working on what the last
    // one left. This needs a convex disc; the sign in inwards makes it work for either direction
    // of its corners.
    for (const Stretch& side : linesOf(disc)) {
        const double inwards = side.placeOf({middle.x, middle.y}).y > 0 ? 1 : -1;
        const auto inside = [&](const Vec& corner) { return inwards * side.placeOf({corner.x, corner.y}).y; };
        Outline part;
        for (size_t i = 1; i < outline.size(); ++i) {
            const Vec &from = outline[i - 1], &to = outline[i];
            const double before = inside(from), after = inside(to);
            if (before >= 0) part.push_back(from);
            // Where a side crosses the border, the crossing becomes a corner. With 1 before and -3
            // after, it lies at 1 / (1 + 3), a quarter of the way.
            if ((before < 0) != (after < 0)) part.push_back(from + before / (before - after) * (to - from));
        }
        if (part.size() < 3) return {};
        part.push_back(part.front());
        outline = part;
    }
    return sizeOf(outline) < least ? Outline{} : outline;
}

// Such as water in a funnel, but not a cone in a cylinder: its tip isn't at the side of that.
bool hasSameMantle(const Round& inner, const Outline& outer)
{
    constexpr double touch = 0.05;
    const std::vector<Stretch> border = linesOf(outer);
    const auto touches = [&](const Vec& place) {
        return std::ranges::any_of(border, [&](const Stretch& side) {
            return Box{place.x, place.y, 0, 0}.distanceTo(side) < touch;
        });
    };
    // One touching place per rim is enough, but every rim needs one; a cone's tip is a rim of a
    // single place. An inner body without rims passes.
    return std::ranges::all_of(inner.rims, [&](const Outline& rim) { return std::ranges::any_of(rim, touches); });
}

// Such as the next tier of a cake.
bool standsOn(const Round& upper, const Round& lower)
{
    constexpr double touch = 0.05; // of the height
    if (lower.rims.size() != 2 || upper.rims.empty()) return false;
    const auto& [near, far] = std::ranges::minmax(lower.rims, {}, [](const Outline& rim) { return middleOf(rim).z; });
    Vec normal;
    // The normal of the nearer rim's plane. Its length and sign don't matter, because the heights
    // are divided by the whole height below.
    for (size_t i = 1; i < near.size(); ++i) normal = normal + cross(near[i - 1] - near[0], near[i] - near[0]);
    const double whole = dot(normal, middleOf(far) - near[0]);
    // Height is 0 at the nearer rim, 1 at the farther one and negative in front of the nearer.
    // With a height of 4, a rim 0.1 deep gives 0.025 and stands on the body, while one 1 deep
    // gives 0.25 and lies within it.
    return std::ranges::all_of(
        upper.rims, [&](const Outline& rim) { return dot(normal, middleOf(rim) - near[0]) / whole < touch; });
}

// What is seen of a solid within a larger one, such as water in a funnel, has the same mantle. Its upper side lies
// behind that of the larger one. Of another one no more is seen than what shows in the opening.
void bringInnerForward(std::vector<Round>& rounds)
{
    constexpr double step = 1e-3, almost = 0.9;
    // The largest come first, so each body is compared only with ones at least as large, whose
    // depths are already settled. Running this in another order would place bodies before or
    // behind depths that still change.
    std::ranges::stable_sort(rounds, std::greater{}, [](const Round& round) { return sizeOf(round.outline); });
    for (size_t i = 0; i < rounds.size(); ++i) {
        Outline& inner = rounds[i].outline;
        bool isBehind = false;
        for (size_t j = 0; j < i; ++j) {
            const Outline& outer = rounds[j].outline;
            if (standsOn(rounds[i], rounds[j])) {
                // The step is far above same_depth, so the tests for cover see the difference: in
                // front of an outer depth of 3 this gives at most 2.999. The minimum keeps a body
                // that is already nearer where it is.
                for (Vec& corner : inner) corner.z = std::min(corner.z, outer[0].z - step);
                continue;
            }
            const Vec middle = middleOf(inner);
            const auto isInside = [&](const Vec& corner) {
                // Corners are drawn in by a tenth towards the middle, so that a body that touches
                // the larger one's border still counts as inside.
                const Vec place = middle + almost * (corner - middle);
                return isIn(linesOf(outer), {place.x, place.y});
            };
            if (!std::ranges::all_of(inner, isInside)) continue;
            if (!rounds[j].isSeenThrough && !hasSameMantle(rounds[i], outer)) {
                if (const Outline shown = partOn(rounds[j].disc, inner); !shown.empty())
                    inner = shown;
                else {
                    // Nothing of it shows in the opening, so it goes behind the larger body, which
                    // then covers it.
                    for (Vec& corner : inner) corner.z = std::max(corner.z, outer[0].z + step);
                    continue;
                }
            }
            for (Vec& corner : inner) corner.z = std::min(corner.z, outer[0].z - step);
            isBehind |= !rounds[j].isSeenThrough;
        }
        // The disc follows its outline in depth. The far side of it is cut from the outline only
        // for a body inside a solid one.
        for (Vec& corner : rounds[i].disc) corner.z = inner[0].z;
        if (isBehind) inner = withoutDisc(inner, rounds[i].disc);
    }
}

// The smallest and the largest of the faces that lie there at this depth.
std::pair<double, double> sizesAt(const std::vector<Outline>& faces, const DELabelOffset& place, double depth)
{
    // Without any face there the result is HUGE_VAL and 0, so a second value above 0 tells that
    // some face was found.
    std::pair<double, double> sizes{HUGE_VAL, 0};
    for (const Outline& face : faces)
        if (std::fabs(depthAt(face, place) - depth) < same_depth)
            sizes = {std::min(sizes.first, sizeOf(face)), std::max(sizes.second, sizeOf(face))};
    return sizes;
}

// 2 for an area, 3 for a volume.
int powerOf(sDEObject* value)
{
    // Taken from the unit of length in the value's answer. A value that isn't real or doesn't
    // answer gives 0.
    const Real number;
    DERealFacetRequest request{L"x", number, {}, DERealUndefined};
    return isA(value, real) && DEProcessMessage(value, get_real_facet, &request) == 1 ? request.units.length : 0;
}

} // namespace

bool isBare(sDEObject* object)
{
    return surfaceStyleOf(object) == no_surface;
}

// Depth is dropped, and so are pieces of hardly any length, such as those from repeated corners,
// which have no usable direction.
std::vector<Stretch> linesOf(const Outline& outline)
{
    constexpr double least = 1e-3;
    std::vector<Stretch> lines;
    for (size_t i = 1; i < outline.size(); ++i) {
        const Stretch line{{outline[i - 1].x, outline[i - 1].y}, {outline[i].x, outline[i].y}};
        if (line.length > least) lines.push_back(line);
    }
    return lines;
}

// The same odd count of crossings as in depthAt, but on flat sides, whose order doesn't matter
// here.
bool isIn(const std::vector<Stretch>& sides, const DELabelOffset& place)
{
    bool isInside = false;
    for (const auto& [from, to, length, way] : sides)
        if ((from.y < place.y) != (to.y < place.y) &&
            place.x < from.x + (to.x - from.x) * (place.y - from.y) / (to.y - from.y))
            isInside = !isInside;
    return isInside;
}

// Tests the middle against the nearest of the faces, so a line on a face with another of them in
// front of it doesn't count. Where no face lies, the difference is endless and the answer is
// false.
bool isDrawnOn(const Outline& line, const std::vector<Outline>& faces)
{
    const Vec middle = middleOf(line);
    return std::fabs(depthAt(faces, {middle.x, middle.y}) - middle.z) < same_depth;
}

// The corner and both ends must all be found and projected; if one fails, the half filled angle is
// thrown away. The middle comes from the caller and later tells which side of the corner is meant.
std::optional<Angle> findAngle(sDEObject* label, sDEObject* view, const DELabelOffset& middle)
{
    DEMarkedAngle marked{};
    Angle angle{{}, {}, {}, middle};
    const bool isFound = DEProcessMessage(DEGetControllingRelation(label), get_marked_angle, &marked) == 1 &&
                         project(view, marked.corner, angle.corner) && project(view, marked.first, angle.first) &&
                         project(view, marked.last, angle.last);
    return isFound ? std::optional(angle) : std::nullopt;
}

// The tests run from cheap to dear and stop at the first that fails, so only shown points are
// asked for coordinates, and only if the message's name is known.
std::optional<DELabelOffset> placeOfName(sDEObject* view, sDEObject* object)
{
    const int getCoordinates = DEGetStringIndex(L"get_affine_double_coordinates", 0);
    DELabelAnchor point{0, 0, 0, 1};
    DELabelOffset place{};
    if (getCoordinates <= 0 || hasState(object, DENoDisplay) || !isPoint(object) ||
        DEProcessMessage(object, getCoordinates, &point.x) != 1 || !project(view, point, place))
        return std::nullopt;
    return place;
}

bool isAmong(const std::vector<Stretch>& lines, const Stretch& line)
{
    return std::ranges::any_of(lines, [&](const Stretch& one) { return one.isSame(line); });
}

void addLine(const Stretch& line, std::vector<Stretch>& lines)
{
    if (!isAmong(lines, line)) lines.push_back(line);
}

// Two stages: the loop sorts each shown object into lists, then covers is completed with the round
// bodies and only after that lines, arcs and marks are sifted by what is covered. Sifting earlier
// would miss the cover of bodies read later.
Drawn::Drawn(sDEObject* view)
{
    const DEProjectLabelAnchor centre = centreOf(view);
    const Transfo3 volume;
    mk().MKSetTransfoDoubleMatrix3(centre.volume, volume);
    std::vector<Outline> outlines, curves, angles;
    const std::vector<sDEObject*> objects = objectsOn(view);
    for (sDEObject* shown : objects) {
        if (isA(shown, glabel) || !DEGetID(shown) || hasState(shown, DENoDisplay)) continue;
        // A point made by a relation goes to points, a free one becomes the origin; with several
        // free ones the last wins.
        if (const auto point = placeOfName(view, shown); point && DEGetControllingRelation(shown))
            points.push_back(*point);
        else if (point)
            origin = point;
        const std::vector<Outline> own = outlinesOf(view, centre.volume, shown);
        std::ranges::copy(own, std::back_inserter(outlines));
        // An object that refuses a name label counts as a mark: its lines also go to distances and
        // its arcs to marks instead of arcs.
        const bool isMark = DEProcessMessage(shown, query_accept_name_label, nullptr) == 0;
        if (isGiven(shown))
            for (const Outline& outline : own) std::ranges::copy(linesOf(outline), std::back_inserter(given));
        if (own.size() == 1 && isFace(own[0]) && !carriesSolid(shown, objects)) sheets.push_back(own[0]);
        if (own.size() == 1 && !isFace(own[0])) {
            segments.push_back(own[0]);
            const std::vector<Outline> uprights = uprightsOf(view, volume, shown, own[0]);
            if (isMark) std::ranges::copy(linesOf(own[0]), std::back_inserter(distances));
            if (!uprights.empty()) std::ranges::copy(linesOf(own[0]), std::back_inserter(raised));
            for (const Outline& upright : uprights) {
                outlines.push_back(upright);
                std::ranges::copy(linesOf(upright), std::back_inserter(given));
            }
        }
        const std::optional<Round> round = own.empty() ? silhouetteOf(view, centre.volume, shown) : std::nullopt;
        if (round) rounds.push_back(*round);
        std::ranges::copy_if(own, std::back_inserter(faces), isFace);
        const int style = own.empty() ? no_surface : surfaceStyleOf(shown);
        if (own.size() > 1) std::ranges::copy_if(own, std::back_inserter(walls), isFace);
        // Three degrees of surface: walls takes every solid's faces, paintedWalls those with some
        // surface, covers and solids only those with a full one. Thus a hatched wall can veil a
        // place but not cover it.
        if (own.size() > 1 && style != no_surface) std::ranges::copy_if(own, std::back_inserter(paintedWalls), isFace);
        if (own.size() > 1 && style == solid_surface) solids.push_back(own);
        if (style == solid_surface) std::ranges::copy_if(own, std::back_inserter(covers), isFace);
        const std::vector<Outline> arcs = arcsOf(view, volume, shown);
        if (round && !arcs.empty()) std::ranges::copy(sidesOf(round->outline, arcs), std::back_inserter(outlines));
        std::ranges::copy(arcs, std::back_inserter(isMark ? angles : curves));
        // Arcs that end where they began form a circle. It is kept as a closed outline, so depthAt
        // can tell whether a place lies inside.
        if (own.empty() && !round && !arcs.empty() &&
            length(arcs.front().front() - arcs.back().back()) < same_distance) {
            Outline& circle = circles.emplace_back();
            for (const Outline& piece : arcs) circle.push_back(piece.front());
            circle.push_back(circle.front());
        }
    }
    // Must come before the lists below are filled, because they copy the outlines with the depths
    // set here.
    bringInnerForward(rounds);
    for (const Round& round : rounds) {
        for (std::vector<Outline>* all : {&faces, &walls}) all->push_back(round.outline);
        if (!isBare(round.object)) paintedWalls.push_back(round.outline);
        if (!round.isSeenThrough) covers.push_back(round.outline);
    }
    const auto isFaint = [&](const Outline& outline) {
        const Vec middle = middleOf(outline);
        return isCovered({middle.x, middle.y}, middle.z);
    };
    // A line may come out of a solid and is cut into its seen parts, while a side of a face is
    // judged as a whole by its middle.
    for (const Outline& outline : outlines)
        if (!isFace(outline))
            for (const Outline& part : seenPartsOf(outline, isFaint))
                for (const Stretch& line : linesOf(part)) addLine(line, lines);
        else
            for (size_t i = 1; i < outline.size(); ++i)
                if (const Outline side{outline[i - 1], outline[i]}; !isFaint(side))
                    for (const Stretch& line : linesOf(side)) addLine(line, lines);
    // Runs after all seen lines are known, so a side shared by a hidden and a seen face isn't
    // listed as faint.
    for (const Outline& outline : outlines)
        for (const Stretch& line : linesOf(outline))
            if (!isAmong(lines, line)) addLine(line, faint);
    for (const auto& [pieces, seen] : {std::pair{&curves, &arcs}, {&angles, &marks}})
        for (const Outline& piece : *pieces)
            if (!isFaint(piece)) std::ranges::copy(linesOf(piece), std::back_inserter(*seen));

    const DEViewValues sheet = sheetOf(view);
    // Texts are measured from the top of the sheet downwards, the view from its centre upwards. On
    // a sheet at 0 with height 10, top is 5, and words at y 1 with height 2 get their lower edge
    // at 5 - 1 - 2 = 2.
    const double left = sheet.x + sheet.width / 2, top = sheet.y + sheet.height / 2;
    for (sDEObject* box : elementsOf(DEGetControllingRelation(view), DEGetStringIndex(L"views", 0)))
        if (DEWidgetValues words{}; DEProcessMessage(box, get_written_area, &words) == 1)
            texts.push_back({words.x - left, top - words.y - words.height, words.width, words.height});
}

bool Drawn::hasFaceAt(const DELabelOffset& place) const
{
    return depthAt(faces, place) < HUGE_VAL;
}

bool Drawn::hasWallAt(const DELabelOffset& place) const
{
    return depthAt(walls, place) < HUGE_VAL;
}

// Only full surfaces count, and they must be nearer by more than the tolerance, so a face doesn't
// cover itself.
bool Drawn::isCovered(const DELabelOffset& place, double depth) const
{
    return depthAt(covers, place) < depth - same_depth;
}

bool Drawn::hasCircleAround(const DELabelOffset& place) const
{
    return depthAt(circles, place) < HUGE_VAL;
}

// The circle must show at the place, and no round body may lie there, whether before or behind,
// since the circle may be its rim.
bool Drawn::isOpenIn(const Outline& circle, const DELabelOffset& place) const
{
    const double depth = depthAt(circle, place);
    return depth < HUGE_VAL && !isCovered(place, depth) &&
           std::ranges::none_of(rounds, [&](const Round& round) { return depthAt(round.outline, place) < HUGE_VAL; });
}

// Besides being uncovered, the place needs a drawn face at the same depth. So an object whose
// outlines were worked out although it isn't drawn doesn't count as shown.
bool Drawn::showsAt(const DELabelOffset& place, const std::vector<Outline>& these) const
{
    const double depth = depthAt(these, place);
    const std::vector<Outline>& shown = these.size() > 1 ? walls : faces; // a polygon is no part of a hidden solid
    return depth < HUGE_VAL && !isCovered(place, depth) && sizesAt(shown, place, depth).second > 0;
}

bool Drawn::isOn(const std::vector<Outline>& these, const DELabelOffset& place)
{
    return depthAt(these, place) < HUGE_VAL;
}

// Unlike isCovered this counts walls that can be seen through too. Where these have no face, any
// painted wall at the place is enough.
bool Drawn::isVeiled(const DELabelOffset& place, const std::vector<Outline>& these) const
{
    return depthAt(paintedWalls, place) < depthAt(these, place) - same_depth;
}

bool Drawn::hasSmallerFaceAt(const DELabelOffset& place, const std::vector<Outline>& these, bool isVolume) const
{
    constexpr double clearly = 0.95;
    const double depth = depthAt(these, place);
    // For a volume only the walls of solids compete, otherwise every face does.
    const auto [smallest, largest] = sizesAt(isVolume ? walls : faces, place, depth);
    double own = largest; // what a cut has left of it
    for (const Outline& face : these)
        if (depthAt(face, place) < depth + same_depth) own = std::min(own, sizeOf(face));
    const auto isThere = [&](const Outline& face) { return std::fabs(depthAt(face, place) - depth) < same_depth; };
    // What two polygons of one size share belongs to neither.
    const auto isItself = [&](const Outline& sheet) {
        // Compares corners in any order with the first of these; the call comes after isThere,
        // which fails for an empty list, so there is a first one.
        return std::ranges::all_of(sheet, [&](const Vec& corner) {
            return std::ranges::any_of(these[0], [&](const Vec& own) { return length(own - corner) < same_distance; });
        });
    };
    const auto isAsLarge = [&](const Outline& sheet) {
        return isThere(sheet) && clearly * sizeOf(sheet) < own && !isItself(sheet);
    };
    // Smaller means below 95 percent: beside an own size of 10 a face of 9 counts, one of 9.6
    // doesn't. For areas a separate sheet counts as well, beside a single face up to about 1.05
    // times its size, beside several faces at any size.
    return smallest < clearly * own || (!isVolume && std::ranges::any_of(sheets, [&](const Outline& sheet) {
               return these.size() > 1 ? isThere(sheet) : isAsLarge(sheet);
           }));
}

// True if at least two walls lie on one face and the largest has less than 95 percent of its size.
// A single wall, or one that fills the face, means it is whole.
bool Drawn::isInParts(const std::vector<Outline>& these) const
{
    constexpr double whole = 0.95;
    return std::ranges::any_of(these, [&](const Outline& face) {
        std::vector<double> parts;
        for (const Outline& wall : walls)
            if (isDrawnOn(wall, {face})) parts.push_back(sizeOf(wall));
        return parts.size() > 1 && std::ranges::max(parts) < whole * sizeOf(face);
    });
}

bool Angle::has(const DELabelOffset& place) const
{
    const auto turn = [&](const DELabelOffset& one, const DELabelOffset& other) {
        return (one.x - corner.x) * (other.y - corner.y) - (one.y - corner.y) * (other.x - corner.x);
    };
    // The sign tells the direction from first to last by way of the middle. For corner (0,0),
    // first (1,0), last (-1,0) and middle (0,1) it is 1 + 1 = 2, whereas first and last alone
    // would give 0.
    const double whole = turn(first, middle) + turn(middle, last); // also of a straight angle
    return turn(first, place) * whole > 0 && turn(place, last) * whole > 0;
}

bool Angle::hasWithinArc(const DELabelOffset& place) const
{
    return has(place) && std::hypot(place.x - corner.x, place.y - corner.y) < reach() + same_distance;
}

// Moves the box outwards along the line from the corner through the middle until it clears the arc
// by the gap. With the middle 2 to the right, reach 2, width 1 and gap 0.1, half is 0.5 and out
// 1.3, so the box is centred at 2.6 and begins at 2.1. With hardly any reach there is no
// direction, and the box stays.
Box Angle::beyondArc(Box box, double gap) const
{
    const double right = middle.x - corner.x, up = middle.y - corner.y, reach = this->reach();
    if (reach < same_distance) return box;
    const double half = (std::fabs(right) * box.width + std::fabs(up) * box.height) / (2 * reach);
    const double out = 1 + (half + gap) / reach;
    box.moveTo({corner.x + out * right - box.width / 2, corner.y + out * up - box.height / 2});
    return box;
}

// The angle goes before the line and the line before the faces. A home with none of them accepts
// every place.
bool Home::has(const DELabelOffset& other, const Drawn& drawn) const
{
    return angle ? angle->has(other) : line ? line->isBeside(other) : faces.empty() || drawn.showsAt(other, faces);
}

double Home::distanceTo(const Box& box) const
{
    // A rim is many short pieces, so the nearest one counts, and touching it gives 0 rather than a
    // negative distance.
    if (!rim.empty()) {
        double nearest = HUGE_VAL;
        for (const Stretch& piece : rim) nearest = std::min(nearest, std::max(box.distanceTo(piece), 0.));
        return nearest;
    }
    return line ? box.distanceTo(*line) : box.distanceTo(angle ? angle->corner : place);
}

double Home::wayTo(const Box& box) const
{
    // Weights for how much the way to the preferred place adds to the distance. At 0.4 from a line
    // and 3 from the place the result is 0.4 + 1.5 = 1.9; at a rim the place counts far less,
    // since any spot around it is nearly as good.
    constexpr double along = 0.5, onArc = 0.5, around = 0.1;
    const double way = box.distanceTo(place);
    if (!rim.empty()) return distanceTo(box) + around * way;
    if (line) return std::max(box.distanceTo(*line), 0.) + along * way;
    if (!angle) return way;
    // A box nearer to the corner than the arc would lie on or within the arc, which costs a fixed
    // extra.
    return box.distanceTo(angle->corner) < angle->reach() - same_distance ? way + onArc : way;
}

std::optional<Home> homeOf(sDEObject* label, sDEObject* view, const Drawn& drawn)
{
    const std::optional<LabelPlace> place = placeIn(view, label);
    // No home for a label that isn't placed in this view or whose relation is fixed.
    if (!place || isFixed(DEGetControllingRelation(label))) return std::nullopt;
    sDEObject* labelled = labelledBy(label);
    const int dimension = DEProcessMessage(labelled, get_primitive_dimension, nullptr);
    Home home{place->anchor, dimension == DESurfacePrimitive, powerOf(getLabelTarget(label))};
    home.angle = findAngle(label, view, place->anchor);
    if (dimension != DESurfacePrimitive && dimension != DECurvePrimitive) return home;
    const DEProjectLabelAnchor centre = centreOf(view);
    std::vector<Outline> outlines = outlinesOf(view, centre.volume, labelled);
    if (!home.isSurface) {
        for (const Outline& outline : outlines)
            if (const std::vector<Stretch> lines = linesOf(outline); !lines.empty()) home.line = lines[0];
        // Only for curves without straight lines or an angle, and not for names: those keep the
        // anchor as the point to measure from.
        if (!home.line && !home.angle && !isNameLabel(label)) {
            const Transfo3 volume;
            mk().MKSetTransfoDoubleMatrix3(centre.volume, volume);
            for (const Outline& piece : arcsOf(view, volume, labelled))
                std::ranges::copy(linesOf(piece), std::back_inserter(home.rim));
        }
    } else {
        // Moves the home to the middle of the largest face that shows there and lies on the
        // labelled object. It reads outlines by reference, so it sees the replacements made below.
        const auto lookOn = [&](const std::vector<Outline>& faces) {
            double largest = 0;
            for (const Outline& face : faces) {
                const Vec middle = middleOf(face);
                const DELabelOffset place{middle.x, middle.y};
                if (sizeOf(face) <= largest || !drawn.showsAt(place, outlines) ||
                    std::fabs(depthAt(outlines, place) - middle.z) > same_depth)
                    continue;
                largest = sizeOf(face);
                home.place = place;
            }
            return largest > 0;
        };
        // Takes the outline from drawn, with the depth that bringInnerForward gave it; a newly
        // made silhouette might not match the depth of the drawn face, and showsAt would fail.
        for (const Round& round : drawn.rounds)
            if (DEDereference(round.object) == labelled) outlines = {round.outline};
        if (outlines.empty()) // it may be hidden
            if (const std::optional<Round> round = silhouetteOf(view, centre.volume, labelled))
                outlines = {round->outline};
        // An equation may be that of a plane which only a face shows.
        if (DELabelAnchor point{};
            outlines.empty() && findShownLabelAnchor(DEGetControllingRelation(label), view, point)) {
            // A single projected place serves as the outline here, so its middle is the place
            // itself, and the faces on which it lies stand for the plane.
            const Outline anchor{shownAt(view, point)};
            std::ranges::copy_if(drawn.faces, std::back_inserter(outlines),
                                 [&](const Outline& face) { return isDrawnOn(anchor, {face}); });
        }
        // If neither search finds a face that shows, the place stays at the label's anchor.
        if (!lookOn(outlines)) lookOn(drawn.faces); // such as what a cut has left
        home.faces = outlines;
    }
    return home;
}

} // namespace de
