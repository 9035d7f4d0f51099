// Finds room for new labels, so that a class can read them and sees what they belong to.

#include "graphics/label-place.h"

#include "zyvde-vectors.h"

#include <algorithm>

using namespace names;

namespace de {

namespace {

constexpr double gap = 0.2, text_gap = 0.35;
constexpr double legible = 0.1;   // as deep as a line may cut into a number
constexpr int near = 4, far = 24; // steps from a label's first place

// Where the name of a point stands, or will stand once it has one.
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

// A line, or the border of a polygon or of a face, as a view shows it: to the right, upwards and into the depth.
using Outline = std::vector<Vec>;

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
        for (const DELabelAnchor& corner : corners) {
            DEProjectLabelAnchor place{corner, {}};
            DEProcessMessage(view, calculate_label_offset, &place);
            outline.push_back({place.position.x, place.position.y, place.depth});
        }
    }
    return outlines;
}

// All but what runs towards the viewer.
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

bool isFace(const Outline& outline)
{
    return outline.size() > 2;
}

Vec middleOf(const Outline& outline)
{
    Vec middle;
    for (const Vec& corner : outline) middle = middle + 1. / outline.size() * corner;
    return middle;
}

bool hides(const Outline& face, const Vec& place)
{
    constexpr double flat = 1e-6;
    Vec normal;
    bool isAround = false;
    for (size_t i = 1; i < face.size(); ++i) {
        const Vec &from = face[i - 1], &to = face[i];
        normal = normal + cross(from, to);
        if ((from.y < place.y) != (to.y < place.y) &&
            place.x < from.x + (to.x - from.x) * (place.y - from.y) / (to.y - from.y))
            isAround = !isAround;
    }
    return isAround && dot(normal, face[0] - place) * normal.z < -flat;
}

// The figure without its labels.
struct Drawn {
    std::vector<DELabelOffset> points;
    std::vector<Stretch> lines, sides; // of polygons
    DEProjectLabelAnchor centre{{0, 0, 0, 1}, {}};

    explicit Drawn(sDEObject* view)
    {
        DEProcessMessage(view, calculate_label_offset, &centre);
        std::vector<Outline> outlines;
        for (sDEObject* shown : objectsOn(view)) {
            if (isA(shown, glabel) || !DEGetID(shown) || hasState(shown, DENoDisplay)) continue;
            const bool isOrigin = !DEGetControllingRelation(shown); // to which nobody refers a number
            if (const auto point = isOrigin ? std::nullopt : placeOfName(view, shown)) points.push_back(*point);
            std::ranges::copy(outlinesOf(view, centre.volume, shown), std::back_inserter(outlines));
        }
        std::vector<const Outline*> faces;
        for (const Outline& outline : outlines)
            if (isFace(outline)) faces.push_back(&outline);
        for (const Outline& outline : outlines) {
            // What lies behind a face is faint.
            const Vec middle = middleOf(outline);
            if (std::ranges::any_of(faces, [&](const Outline* face) { return hides(*face, middle); })) continue;
            const std::vector<Stretch> own = linesOf(outline);
            std::ranges::copy(own, std::back_inserter(lines));
            if (isFace(outline)) std::ranges::copy(own, std::back_inserter(sides));
        }
    }
};

// What else the view shows around a new label.
class Surroundings {
  public:
    Surroundings(sDEObject* label, sDEObject* view, const Ruler& ruler, const Drawn& drawn)
        : sheet_(sheetOf(view)), points_(drawn.points), sides_(drawn.sides)
    {
        sDEObject* labelled = labelledBy(label);
        isOnCurve_ = DEProcessMessage(labelled, get_primitive_dimension, nullptr) == DECurvePrimitive;
        if (isOnCurve_) // an edge isn't shown by itself
            for (const Outline& outline : outlinesOf(view, drawn.centre.volume, labelled)) lines_ = linesOf(outline);
        if (!lines_.empty()) line_ = lines_[0];
        std::ranges::copy(drawn.lines, std::back_inserter(lines_));
        const Objects all = objectsOn(view);
        Objects others = all;
        if (!isNameLabel(label)) std::ranges::replace(others, label, nullptr); // no number makes way for a new one
        const std::vector<DELabelOffset> ways = makeWay(others, view);
        for (size_t i = 0; i < all.size(); ++i) {
            const auto other = isA(all[i], glabel) && all[i] != label ? placeIn(view, all[i]) : std::nullopt;
            if (!other || isLeftToOtherViews(all[i], view)) continue;
            Box& box = taken_.emplace_back(ruler.boxOf(all[i], other->text));
            box.x += ways[i].x;
            box.y += ways[i].y;
            if (other->isWhole) box.moveTo(box.keptIn(sheet_));
            if (!isFixed(DEGetControllingRelation(all[i]))) anchors_.push_back(other->anchor);
        }
        std::ranges::copy_if(points_, std::back_inserter(corners_), [&](const DELabelOffset& point) {
            return std::ranges::count_if(lines_, [&](const Stretch& line) { return line.meets(point); }) > 1;
        });
        for (sDEObject* input : inputsOf(DEGetControllingRelation(labelled)))
            if (const auto name = placeOfName(view, input)) taken_.push_back({name->x, name->y, name_width});
    }

    void keepFree(const DELabelOffset& place) { taken_.push_back({place.x, place.y - gap / 2, 0, gap}); }

    const DEViewValues& sheet() const { return sheet_; }
    bool areAroundCurve() const { return isOnCurve_; }
    bool haveRoomFor(const Box& box, double aside = text_gap) const
    {
        return box.isIn(sheet_) && std::ranges::none_of(taken_, [&](const Box& one) { return box.meets(one, aside); });
    }
    bool strikeThrough(const Box& box, double depth = same_distance) const
    {
        return std::ranges::any_of(lines_, [&](const Stretch& one) { return box.distanceTo(one) < -depth; });
    }
    // A number seems to belong to the nearest point, but that of a line to the nearest line.
    bool pointsClaim(const Box& box, const DELabelOffset& own) const
    {
        return (!line_ && isNearerTo(box, points_, own)) || isNearerTo(box, anchors_, own);
    }
    // In a small figure that of an angle has to stand clearly at its corner.
    bool cornersClaim(const Box& box, const DELabelOffset& corner, double clearly) const
    {
        const double farthest = clearly * box.distanceTo(corner);
        return std::ranges::any_of(corners_, [&](const DELabelOffset& one) {
            return std::hypot(one.x - corner.x, one.y - corner.y) > same_distance && box.distanceTo(one) < farthest;
        });
    }
    // Beyond a line lies the next angle, or another figure.
    bool isCutOff(const Box& box, const DELabelOffset& from) const
    {
        return std::ranges::any_of(lines_, [&](const Stretch& one) { return one.isBetween(from, box.middle()); });
    }
    // Whether it stands in the polygon of whose side it is the length.
    bool hasInside(const Box& box) const
    {
        const auto isSide = [&](const Stretch& side) { return side.meets(line_->from) && side.meets(line_->to); };
        if (!line_ || std::ranges::none_of(sides_, isSide)) return false;
        const DELabelOffset outside{sheet_.width, sheet_.height};
        return std::ranges::count_if(sides_,
                                     [&](const Stretch& side) { return side.isBetween(outside, box.middle()); }) %
               2;
    }
    bool coverPoint(const Box& box) const
    {
        constexpr double dot = 0.1;
        return std::ranges::any_of(points_, [&](const DELabelOffset& one) { return box.distanceTo(one) < dot; });
    }
    bool linesClaim(const Box& box) const { return line_ && isNearerTo(box, lines_, *line_); }

  private:
    template <class Shape> static bool isNearerTo(const Box& box, const std::vector<Shape>& others, const Shape& own)
    {
        const double distance = box.distanceTo(own) - same_distance;
        return std::ranges::any_of(others, [&](const Shape& one) { return box.distanceTo(one) < distance; });
    }

    const DEViewValues sheet_;
    std::vector<Box> taken_;
    const std::vector<DELabelOffset>& points_;
    std::vector<DELabelOffset> anchors_;          // of other labels
    std::vector<DELabelOffset> corners_;          // where lines meet
    bool isOnCurve_ = false;
    std::optional<Stretch> line_; // that is labelled
    std::vector<Stretch> lines_;
    const std::vector<Stretch>& sides_;
};

// The first of these places that suits.
template <class Test> std::optional<Box> choose(const std::vector<Box>& places, const Test& suits)
{
    const auto found = std::ranges::find_if(places, suits);
    return found != places.end() ? std::optional(*found) : std::nullopt;
}

// At the arc, or farther out where the angle is wider. Along its middle there may be another line.
std::vector<Box> placesInAngle(const Box& first, const DELabelOffset& arc, const DELabelOffset& corner)
{
    constexpr int farthest = 8;
    constexpr double step = 0.2;
    std::vector places{first};
    const double reach = std::hypot(arc.x - corner.x, arc.y - corner.y);
    const DELabelOffset middle{(arc.x - corner.x) / reach, (arc.y - corner.y) / reach};
    for (int i = 0; i < farthest && reach > 0; ++i)
        for (const double aside : {0., 0.5, -0.5, 1., -1.}) {
            const DELabelOffset way{std::cos(aside) * middle.x - std::sin(aside) * middle.y,
                                    std::sin(aside) * middle.x + std::cos(aside) * middle.y};
            const double out =
                reach + (std::fabs(way.x) * first.width + std::fabs(way.y) * first.height) / 2 + i * step;
            places.push_back(
                {corner.x + out * way.x - first.width / 2, corner.y + out * way.y - first.height / 2, first.width});
        }
    return places;
}

// Where the surface was clicked that the label is for.
std::optional<DELabelOffset> placeOnSurface(sDEObject* label, const DEInputEvent* click)
{
    sDEObject* labelled = labelledBy(label);
    const bool isSurface = DEProcessMessage(labelled, get_primitive_dimension, nullptr) == DESurfacePrimitive;
    return click && isSurface ? std::optional(placeOf(*click)) : std::nullopt;
}

} // namespace

bool buriesText(sDEObject* name, sDEObject* view)
{
    const std::optional<LabelPlace> place = placeIn(view, name);
    if (!place || !place->isWhole) return false;
    const Ruler ruler;
    const Box own{place->text.x, place->text.y, name_width};
    return std::ranges::any_of(objectsOn(view), [&](sDEObject* shown) {
        if (!isA(shown, glabel) || isNameLabel(shown) || isLeftToOtherViews(shown, view)) return false;
        const std::optional<LabelPlace> other = placeIn(view, shown);
        return other && own.meets(ruler.boxOf(shown, other->text), 0);
    });
}

static void findRoom(sDEObject* label, sDEObject* view, const Drawn& drawn, const DEInputEvent* click)
{
    const std::optional<LabelPlace> place = placeIn(view, label);
    if (!place) return;
    const Ruler ruler;
    Surroundings others(label, view, ruler, drawn);
    const auto own = isFixed(DEGetControllingRelation(label)) ? std::nullopt : std::optional(place->anchor);
    DELabelAnchor marked{};
    DELabelOffset corner{};
    const bool isAngle = own && DEProcessMessage(DEGetControllingRelation(label), get_marked_corner, &marked) == 1 &&
                         project(view, marked, corner);
    Box first = ruler.boxOf(label, place->text);
    // A result belongs to no place. It comes into the view, and stands a line below those that are there.
    constexpr double leading = 0.14;
    if (!own) {
        first.height += leading;
        first.moveTo(first.keptIn(others.sheet()));
    }

    const auto nearest = [&](const std::vector<double>& sides, const auto& suits, int farthest = far) {
        constexpr double step = 0.25;
        std::vector<Box> places;
        for (int i = 0; i < farthest; ++i)
            for (const double x : sides)
                for (const int way : {-1, 1})
                    places.push_back({x, first.y + way * i * step, first.width, first.height});
        if (!own) std::ranges::stable_partition(places, [&](const Box& box) { return box.y <= first.y; });
        return choose(places, suits);
    };
    constexpr double column_gap = 1; // beside a result
    const auto isFree = [&](const Box& box) { return others.haveRoomFor(box, own ? text_gap : column_gap); };
    const auto isWith = [&](const DELabelOffset& from, const Box& box) {
        return isFree(box) && !others.strikeThrough(box) && !others.isCutOff(box, from);
    };
    const auto isOwn = [&](const Box& box) {
        constexpr double clearly = 1.5;
        return isFree(box) &&
               (!own || (!others.strikeThrough(box) &&
                         !(isAngle ? others.cornersClaim(box, corner, clearly) : others.pointsClaim(box, *own))));
    };
    const auto isClear = [&](const Box& box) { return isOwn(box) && !others.linesClaim(box); };
    const auto isLegible = [&](const Box& box) { return isFree(box) && !others.strikeThrough(box, legible); };
    // Behind a line, an arc or a point, or before it.
    const double before = own ? std::min(own->x, 2 * own->x - first.x) - first.width - gap : first.x;
    const double middle = (first.x + before) / 2;
    std::vector sides{first.x, before};
    std::optional<Box> best;
    if (const auto clicked = own ? placeOnSurface(label, click) : std::nullopt) {
        // A surface has its number around the place that was clicked, but not where the next click may mean it again.
        others.keepFree(*clicked);
        const double around = std::clamp(clicked->x - first.width / 2, own->x - first.width, own->x);
        const auto isOnSurface = [&](const Box& box) { return isWith(*clicked, box); };
        best = nearest({around}, isOnSurface);
        if (!best) best = nearest({clicked->x - first.width - gap, clicked->x + gap}, isOnSurface);
        const auto isInSurface = [&](const Box& box) { return isFree(box) && !others.isCutOff(box, *clicked); };
        if (!best) best = nearest({around}, isInSurface); // where a line crosses it
    } else if (isAngle) {
        constexpr double clearly = 1.25, barely = 0.8;
        const std::vector<Box> places = placesInAngle(first, *own, corner);
        best = choose(places,
                      [&](const Box& box) { return isWith(*own, box) && !others.cornersClaim(box, corner, clearly); });
        // Rather on a line than in another angle.
        const auto isAtCorner = [&](const Box& box) {
            return isFree(box) && !others.cornersClaim(box, corner, barely);
        };
        const auto isInside = [&](const Box& box) { return isAtCorner(box) && !others.isCutOff(box, *own); };
        if (!best) best = choose(places, [&](const Box& box) { return isInside(box) && isLegible(box); });
        if (!best) best = choose(places, isInside);
        if (!best) best = choose(places, [&](const Box& box) { return isAtCorner(box) && isLegible(box); });
        sides.insert(sides.end(), {middle, corner.x + gap, corner.x - first.width - gap});
    } else if (own && others.areAroundCurve()) {
        // A line has its number at the middle, and a side of a polygon outside.
        constexpr double beside = 0.5;
        sides.insert(sides.begin(), middle);
        best = nearest(sides, [&](const Box& box) {
            return box.distanceTo(*own) < beside && !others.hasInside(box) && isClear(box);
        });
    }
    // Rather on a thin line than far away.
    if (own) {
        if (!best) best = nearest(sides, isClear, near);
        if (!best) best = nearest(sides, isOwn, near);
        if (!best) best = nearest(sides, isLegible, near);
    }
    if (!best) best = nearest(sides, isClear);
    if (!best) best = nearest(sides, isOwn);
    if (!best) best = nearest(sides, isFree).value_or(first);
    DELabelOffset offset{best->x - place->anchor.x, best->y - place->anchor.y};
    DEProcessMessage(label, set_label_offset, &offset);
    if (own && !isNameLabel(label)) setFindsRoom(label, true);
}

namespace {

// Whether a number lies on a line or a name, or seems to belong to something else. Other numbers make way for it.
bool misleads(sDEObject* label, sDEObject* view, const Drawn& drawn)
{
    const std::optional<LabelPlace> place = placeIn(view, label);
    if (!place || !place->isWhole || isLeftToOtherViews(label, view)) return false;
    const Ruler ruler;
    const Surroundings others(label, view, ruler, drawn);
    const Box box = ruler.boxOf(label, place->text);
    const auto isOnName = [&](sDEObject* name) {
        const std::optional<LabelPlace> there = isNameLabel(name) ? placeIn(view, name) : std::nullopt;
        return there && box.meets(ruler.boxOf(name, there->text), 0);
    };
    DELabelAnchor corner{};
    const bool isAngle = DEProcessMessage(DEGetControllingRelation(label), get_marked_corner, &corner) == 1;
    return others.strikeThrough(box, legible) || others.coverPoint(box) ||
           std::ranges::any_of(objectsOn(view), isOnName) || (isAngle && others.isCutOff(box, place->anchor)) ||
           (others.areAroundCurve() && (others.linesClaim(box) || others.hasInside(box)));
}

} // namespace

void makeReadable(sDEObject* label, sDEObject* view, const DEInputEvent* click)
{
    findRoom(label, view, Drawn(view), click);
}

void makeReadableAgain(sDEObject* view)
{
    std::optional<Drawn> drawn;
    for (sDEObject* label : objectsOn(view)) {
        if (!findsRoom(label) || isFixed(DEGetControllingRelation(label))) continue;
        if (!drawn) drawn.emplace(view);
        if (!misleads(label, view, *drawn)) continue;
        DELabelOffset before{}, atObject{};
        DEProcessMessage(label, get_label_offset, &before);
        DEProcessMessage(label, set_label_offset, &atObject);
        findRoom(label, view, *drawn, nullptr);
        if (misleads(label, view, *drawn)) DEProcessMessage(label, set_label_offset, &before);
    }
}

namespace {

// Of a line its length in this view, of something flat what is left of a square in its plane. Nothing for a solid, and
// for what lies outside the view.
std::optional<double> shownPart(sDEObject* label, sDEObject* view)
{
    sDEObject* relation = DEGetControllingRelation(label);
    const std::optional<LabelPlace> place = placeIn(view, label);
    DEProjectLabelAnchor anchor{};
    if (!place || !place->isWhole || !findShownLabelAnchor(relation, view, anchor.point) ||
        DEProcessMessage(view, calculate_label_offset, &anchor) != 1)
        return std::nullopt;
    DELabelOffset from{}, to{};
    if (Vec normal; DEProcessMessage(relation, get_labelled_normal, &normal.x) == 1) {
        const Basis plane = obasis({normal});
        const auto& [x, y, z, w] = anchor.point;
        const auto after = [&](const Vec& way, DELabelOffset& end) {
            return project(view, {x + w * way.x, y + w * way.y, z + w * way.z, w}, end);
        };
        if (!after(plane.axes[1], from) || !after(plane.axes[2], to)) return std::nullopt;
        const auto [left, low] = anchor.position;
        return std::fabs((from.x - left) * (to.y - low) - (from.y - low) * (to.x - left));
    }
    // Twice as wide and as high, it has all of what ends at the border.
    for (int column = 0; column < 4; ++column)
        for (const int row : {0, 1}) anchor.volume[4 * column + row] /= 2;
    DEShownEnds ends{anchor.volume, {}, {}};
    if (DEProcessMessage(labelledBy(label), get_shown_ends, &ends) != 1 || !project(view, ends.start, from) ||
        !project(view, ends.end, to))
        return std::nullopt;
    return std::hypot(to.x - from.x, to.y - from.y);
}

} // namespace

bool isLeftToOtherViews(sDEObject* label, sDEObject* view)
{
    constexpr double least = 0.05;
    sDEObject* relation = DEGetControllingRelation(label);
    if (!isA(label, glabel) || isFixed(relation) || !DELookupAttributeElement(relation, in_target, 0, 0, real))
        return false;
    const Objects views = elementsOf(DEGetControllingRelation(view), DEGetStringIndex(L"views", 0));
    return views.size() > 1 && shownPart(label, view).value_or(HUGE_VAL) <= least &&
           std::ranges::any_of(views, [&](sDEObject* other) { return shownPart(label, other).value_or(0) > least; });
}

void keepInView(Objects labels, sDEObject* view)
{
    const Ruler ruler;
    std::erase_if(labels, [&](sDEObject* label) {
        if (!isA(label, glabel) || !isFixed(DEGetControllingRelation(label))) return true;
        const std::optional<LabelPlace> place = placeIn(view, label);
        return !place || ruler.boxOf(label, place->text).isIn(sheetOf(view));
    });
    // The innermost first, so that none overtakes another one.
    std::ranges::stable_sort(labels, {}, [&](sDEObject* label) { return std::fabs(placeIn(view, label)->text.y); });
    for (sDEObject* label : labels) makeReadable(label, view);
}

} // namespace de
