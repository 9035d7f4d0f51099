// Finds room for new labels, so that a class can read them and sees what they belong to. All places around are weighed:
// what speaks against one is a sum of centimetres that the label would rather go.

#include "graphics/label-home.h"

#include <algorithm>
#include <array>

using namespace names;

namespace de {

namespace {

constexpr double gap = 0.1; // between a label and its object

bool areSame(const DELabelOffset& one, const DELabelOffset& other)
{
    return std::hypot(one.x - other.x, one.y - other.y) <= same_distance;
}

// Between a line and the arrow of its length every number seems to be that.
struct Measured {
    Stretch line, arrow;
    bool has(const DELabelOffset& place) const
    {
        const double aside = line.placeOf(place).y, width = line.placeOf(arrow.from).y;
        return arrow.isBeside(place) && aside * width > 0 && std::fabs(aside) < std::fabs(width);
    }
};

// What one of the views shows around a label.
class Surroundings {
  public:
    Surroundings(sDEObject* label, sDEObject* view, const Drawn& drawn, const DEInputEvent* click, bool isPlaced,
                 const Objects& unsettled)
        : sheet_(sheetOf(view)),
          drawn_(drawn),
          home_(homeOf(label, view, drawn)),
          numbers_(drawn.texts),
          lines_(drawn.lines),
          isName_(isNameLabel(label)),
          isOfObject_(!isA(getLabelTarget(label), real))
    {
        const Ruler ruler;
        const LabelPlace place = placeIn(view, label).value_or(LabelPlace{});
        anchor_ = place.anchor;
        isFaint_ = drawn.isCovered(place.anchor, place.depth);
        if (home_) middle_ = home_->place;
        findFirst(label, ruler.boxOf(label, place.text), click, isPlaced);
        if (home_ && ((home_->angle && isFaint_) ||
                      std::ranges::any_of(drawn.faint, [&](const Stretch& line) { return isHomeOn(line); })))
            for (const Stretch& line : drawn.faint) addLine(line, lines_);
        if (home_ && home_->line) {
            addLine(*home_->line, lines_); // an edge isn't shown by itself
            const DELabelOffset middle = home_->line->middle(), way = home_->line->way;
            const auto hasFace = [&](double left) {
                return drawn.hasFaceAt({middle.x - left * way.y, middle.y + left * way.x});
            };
            isBorder_ = hasFace(gap) != hasFace(-gap);
            if (!isFaint_) findNeighbours({anchor_.x, anchor_.y, place.depth});
            const auto take = [&](auto isIts) {
                const auto others = std::ranges::stable_partition(lines_, isIts);
                own_.insert(own_.end(), lines_.begin(), others.begin());
                lines_.erase(lines_.begin(), others.begin());
            };
            take([&](const Stretch& line) { return isOwn(line); });
            // A longer line on which the side lies that an arrow measures.
            const std::vector<Stretch> sides = own_;
            take([&](const Stretch& line) {
                return std::ranges::any_of(sides, [&](const Stretch& side) { return side.isPartOf(line); });
            });
        }
        const bool isDistance =
            home_ && home_->line && DEGetClass(labelledBy(label)) == DEGetStringIndex(L"distance_mark3", 0);
        isRaised_ = isDistance && isAmong(drawn.raised, *home_->line);
        if (isDistance && !isRaised_) findHalving();
        const bool isOfAngle = home_ && home_->angle;
        if (isOfAngle) {
            const auto& [corner, first, last, middle] = *home_->angle;
            isWithin_ = drawn.hasFaceAt({2 * corner.x - middle.x, 2 * corner.y - middle.y});
        }
        const Objects all = objectsOn(view);
        Objects others = all;
        const auto isUnsettled = [&](sDEObject* one) { return std::ranges::count(unsettled, one) > 0; };
        std::ranges::replace_if(others, isUnsettled, nullptr);
        if (!isNameLabel(label)) std::ranges::replace(others, label, nullptr); // no number makes way for a new one
        const std::vector<DELabelOffset> ways = makeWay(others, view);
        for (size_t i = 0; i < all.size(); ++i) {
            const auto other = isA(all[i], glabel) && all[i] != label ? placeIn(view, all[i]) : std::nullopt;
            if (sDEObject* number = isOfAngle && !hasState(all[i], DENoDisplay) ? getNumberOn(all[i]) : nullptr)
                if (const auto place = findLabelPlace(DEGetControllingRelation(number), view))
                    if (const auto angle = findAngle(number, view, place->anchor)) marked_.push_back(*angle);
            if (!other || isLeftToOtherViews(all[i], view)) continue;
            if (!isFixed(DEGetControllingRelation(all[i]))) anchors_.push_back(other->anchor);
            if (home_ && home_->line && home_->line->meets(other->anchor) && !isNameLabel(all[i]) &&
                !areSame(other->anchor, home_->place))
                parts_.push_back(other->anchor);
            if (const auto angle = isOfAngle ? findAngle(all[i], view, other->anchor) : std::nullopt)
                angles_.push_back(*angle);
            if (isUnsettled(all[i])) unsettled_.push_back(ruler.boxOf(all[i], other->text));
            if (!others[i]) continue;
            Box& box = (isNameLabel(all[i]) ? names_ : numbers_).emplace_back(ruler.boxOf(all[i], other->text));
            box.x += ways[i].x;
            box.y += ways[i].y;
            if (other->isWhole) box.moveTo(box.keptIn(sheet_));
            if (isNameLabel(all[i]) && labelledBy(all[i]) != labelledBy(label)) otherNames_.push_back(box);
        }
        isInParts_ = home_ && home_->power == 3 && drawn.isInParts(home_->faces);
        if (home_ && !home_->isSurface) findCorners();
        if (home_ && !home_->rim.empty()) findCircles();
        if (home_ && home_->line) {
            findMeasured();
            findCrossed();
        }
        if (home_ && home_->faces.size() == 1 && !isName_) {
            findOpen();
            if (home_->power == 1)
                findSides();
            else
                findDividing(); // there a perimeter would seem to be the length of the line
        }
        isBare_ = home_ && home_->power > 1 && isBare(labelledBy(label));
        isTurnedAway_ = isFaint_ && home_ && home_->isSurface && !home_->has(anchor_, drawn);
        canBeLed_ = home_ && !isName_ && !isInParts_ && (!home_->isSurface || home_->has(anchor_, drawn));
        crossesAtAnchor_ = home_ && home_->line && isAtCrossing();
        for (sDEObject* input : inputsOf(DEGetControllingRelation(labelledBy(label))))
            if (const auto name = placeOfName(view, input)) names_.push_back({name->x, name->y, name_width});
    }

    // Where the label would stand alone, from its anchor.
    DELabelOffset first() const { return {first_.x - anchor_.x, first_.y - anchor_.y}; }

    double wayTo(const DELabelOffset& offset) const { return wayTo(boxAt(offset)); }

    // With the way. Nobody needs to know exactly how much it is beyond the limit.
    double against(const DELabelOffset& offset, double limit) const
    {
        const Box wanted = boxAt(offset);
        Box box = wanted; // comes into the view as a whole
        box.moveTo(wanted.keptIn(sheet_));
        double sum = wayTo(wanted) + std::hypot(box.x - wanted.x, box.y - wanted.y) + againstTexts(box);
        if (home_ && sum < limit) sum += againstLines(box);
        if (!home_ || sum >= limit) return sum;
        const double leader = againstLeader(box);
        return sum + std::min(againstReading(box, std::min(leader, limit - sum)), leader);
    }

    // Whether the label would seem to belong to something else, so that a line must lead to it.
    bool isLed(const DELabelOffset& offset) const
    {
        Box box = boxAt(offset);
        box.moveTo(box.keptIn(sheet_));
        // Then even a line that crosses others says more than none, sooner where another line lies between.
        constexpr double poor = 4, poorBehind = 2, beside = 0.4;
        const double leader = home_ ? againstLeader(box) : HUGE_VAL;
        if (leader == HUGE_VAL) return false;
        // To a line that a point divides it would lead to one of the parts.
        if (home_->line && !isOfObject_ && corners_.empty() && box.distanceTo(*home_->line) > beside) return true;
        const auto isBetween = [&](const Stretch& line) { return liesBetween(line, box.middle()); };
        return againstReading(box, HUGE_VAL) >
               std::min(leader, home_->line && std::ranges::any_of(lines_, isBetween) ? poorBehind : poor);
    }

  private:
    // Between where one looks for the label and this place.
    bool liesBetween(const Stretch& line, const DELabelOffset& place) const
    {
        return line.isBetween(home_->place, place) && !line.meets(home_->place);
    }

    static bool divides(const Stretch& line, const DELabelOffset& point)
    {
        const double at = line.placeOf(point).x;
        return line.meets(point) && at > gap && at < line.length - gap;
    }

    // Over the middle of what it belongs to, beyond an arc, but beside a point. A result comes into the view. What a
    // hand has put beside a line makes way from there.
    void findFirst(sDEObject* label, const Box& now, const DEInputEvent* click, bool isPlaced)
    {
        first_ = now;
        if (!home_) return first_.moveTo(first_.keptIn(sheet_));
        if (isPlaced && home_->line && !findsRoom(label)) {
            home_->place = home_->line->nearestTo(now.middle());
            return;
        }
        if (home_->line && (isName_ || !isOfObject_)) findDividingPoint();
        if (home_->isSurface && click) {
            home_->place = placeOf(*click);
            names_.push_back({home_->place.x, home_->place.y - gap, 0, 2 * gap}); // the next click may mean it again
        } else if (isPlaced && !home_->faces.empty() && home_->has(now.middle(), drawn_) && !isInPart(now.middle())) {
            home_->place = {now.middle().x, now.y - gap};
        }
        if (home_->angle)
            first_ = home_->angle->beyondArc(first_, gap);
        else if (home_->isSurface || home_->line)
            first_.moveTo({home_->place.x - first_.width / 2, home_->place.y + gap});
        else if (isPlaced)
            first_.moveTo(home_->place);
    }

    // Where a point divides the line, a number beside one part would seem to be that of the part. It is looked for at
    // the point, or at the middle if one part is short, or if there are other lines on both sides of the point.
    void findDividingPoint()
    {
        constexpr double shortest = 0.25;
        const Stretch& own = *home_->line;
        const auto isFreeAt = [&](const DELabelOffset& point) {
            bool isLeft = false, isRight = false;
            for (const Stretch& line : drawn_.lines)
                if (line.meets(point))
                    for (const DELabelOffset& end : {line.from, line.to}) {
                        isLeft |= own.placeOf(end).y > gap;
                        isRight |= own.placeOf(end).y < -gap;
                    }
            return !(isLeft && isRight) && !drawn_.hasCircleAround(point);
        };
        double nearest = HUGE_VAL;
        for (const DELabelOffset& point : drawn_.points) {
            if (!divides(own, point)) continue;
            const double away = std::fabs(own.placeOf(point).x - own.length / 2);
            if (away >= nearest) continue;
            nearest = away;
            isAcross_ = !isName_ && away < (0.5 - shortest) * own.length && isFreeAt(point);
            home_->place = isAcross_ ? point : own.middle();
        }
    }

    // They are looked for once, and not at each place.
    void findCorners()
    {
        corners_ = drawn_.points;
        if (home_->angle) {
            if (drawn_.origin) corners_.push_back(*drawn_.origin);
            std::erase_if(corners_, [&](const DELabelOffset& point) {
                return std::ranges::any_of(angles_, [&](const Angle& angle) { return areSame(angle.corner, point); }) ||
                       std::ranges::none_of(lines_, [&](const Stretch& line) { // that doesn't run along an arm
                           return line.meets(point) &&
                                  std::fabs(line.placeOf(home_->angle->corner).y) > same_distance && !isGiven(line);
                       });
            });
        } else if (home_->line) {
            const Stretch& own = *home_->line;
            std::erase_if(corners_, [&](const DELabelOffset& point) { return !divides(own, point); });
        } else {
            for (const Stretch& line : lines_)
                if (!isGiven(line)) corners_.insert(corners_.end(), {line.from, line.to});
            std::erase_if(corners_, [&](const DELabelOffset& point) { return areSame(point, home_->place); });
        }
    }

    // Solids beside the line, on which its number would seem to be theirs.
    void findNeighbours(const Vec& anchor)
    {
        const auto isEdge = [&](const Stretch& side) { return home_->line->isPartOf(side); };
        const auto hasLine = [&](const Outline& wall) { return std::ranges::any_of(linesOf(wall), isEdge); };
        for (const std::vector<Outline>& solid : drawn_.solids)
            if (std::ranges::none_of(solid, hasLine) && !isDrawnOn({anchor}, solid))
                std::ranges::copy(solid, std::back_inserter(neighbours_));
    }

    void findMeasured()
    {
        constexpr double beside = 1, same = 0.05;
        for (const Stretch& arrow : drawn_.raised) {
            if (isOwn(arrow)) continue;
            for (const Stretch& line : lines_) {
                const DELabelOffset from = line.placeOf(arrow.from), to = line.placeOf(arrow.to);
                if (line.isBeside(arrow.middle()) && std::fabs(from.y) > gap && std::fabs(from.y) < beside &&
                    std::fabs(from.y - to.y) < same)
                    measured_.push_back({line, arrow});
            }
        }
    }

    // In a circle that the line leaves, its number would seem to be the radius or the diameter.
    void findCrossed()
    {
        constexpr double beyond = 0.95; // ends on the rim don't count
        const DELabelOffset middle = home_->line->middle();
        for (const Outline& circle : drawn_.circles) {
            const std::vector<Stretch> rim = linesOf(circle);
            const auto isOutside = [&](const DELabelOffset& end) {
                return !isIn(rim, {middle.x + beyond * (end.x - middle.x), middle.y + beyond * (end.y - middle.y)});
            };
            DELabelOffset centre{};
            for (const Stretch& piece : rim) {
                centre.x += piece.from.x / rim.size();
                centre.y += piece.from.y / rim.size();
            }
            if (isAt(*home_->line, centre) && (isOutside(home_->line->from) || isOutside(home_->line->to)))
                crossed_.push_back(rim);
        }
    }

    // The lines near which a perimeter may stand, and those near which it shouldn't.
    void findSides()
    {
        const std::vector<Stretch> sides = linesOf(home_->faces[0]);
        for (const Stretch& line : lines_) {
            if (!isGiven(line)) (isAmong(sides, line) ? sides_ : others_).push_back(line);
        }
    }

    // If the line cuts the polygon in two, such as a diagonal, also if it runs on beyond it or ends at another one. A
    // side of a smaller polygon does so only between two of these.
    void addDividing(const Outline& segment, bool isSide)
    {
        constexpr int steps = 20;
        const Stretch line{{segment[0].x, segment[0].y}, {segment[1].x, segment[1].y}};
        const auto& [from, to, length, way] = line;
        const auto placeAt = [&](double along, double left) {
            return DELabelOffset{from.x + along * way.x - left * way.y, from.y + along * way.y + left * way.x};
        };
        const auto hasAt = [&](double along, double left) { return home_->has(placeAt(along, left), drawn_); };
        const auto isWithinPart = [&](double along) {
            return (isInPart(placeAt(along, gap)) && isInPart(placeAt(along, -gap))) ||
                   (!isSide && drawn_.hasCircleAround(placeAt(along, 0))); // a radius
        };
        const auto isBesidePart = [&](double along) {
            return isInPart(placeAt(along, gap)) || isInPart(placeAt(along, -gap));
        };
        const bool isCut = isSide && isOpen_; // by a polygon that leaves a part of it
        const auto endsInside = [&](double beyond, const DELabelOffset& end) {
            if (isCut) return hasAt(beyond, 0);
            return hasAt(beyond, 0) && std::ranges::none_of(lines_, [&](const Stretch& other) {
                       return other.meets(end) && !other.isPartOf(line) && !line.isPartOf(other) && !isGiven(other);
                   });
        };
        const auto isBorder = [&](double along) {
            if (isCut) return isBesidePart(along);
            return isSide ? isWithinPart(along) : !(isOpen_ && isWithinPart(along));
        };
        if (endsInside(-gap, from) || endsInside(length + gap, to) || isGiven(line)) return;
        std::vector<double> inside;
        for (int i = 0; i <= steps; ++i)
            if (const double along = i * length / steps; hasAt(along, gap) && hasAt(along, -gap) && isBorder(along))
                inside.push_back(along);
        if (inside.size() < 2) return;
        const auto pointAt = [&](double along) { return segment[0] + along / length * (segment[1] - segment[0]); };
        const Stretch part{placeAt(inside.front(), 0), placeAt(inside.back(), 0)};
        if (isDrawnOn({pointAt(inside.front()), pointAt(inside.back())}, home_->faces)) dividing_.push_back(part);
    }

    // The number is looked for on the nearest of them.
    void findDividing()
    {
        for (const Outline& segment : drawn_.segments) addDividing(segment, false);
        for (const Outline& sheet : drawn_.sheets)
            for (size_t i = 1; i < sheet.size() && isPushed_; ++i) addDividing({sheet[i - 1], sheet[i]}, true);
        if (dividing_.empty()) return;
        const Stretch nearest = std::ranges::min(
            dividing_, {}, [&](const Stretch& line) { return std::fabs(line.placeOf(home_->place).y); });
        const double along = std::clamp(nearest.placeOf(home_->place).x, 0.25 * nearest.length, 0.75 * nearest.length);
        home_->place = {nearest.from.x + along * nearest.way.x, nearest.from.y + along * nearest.way.y};
        first_.moveTo({home_->place.x - first_.width / 2, home_->place.y - first_.height / 2});
    }

    // A smaller figure may lie where the label would stand. Then it is looked for beside that, where most of its
    // letters have room. A circle is no figure of its own unless it is measured, and gives way only to all of them.
    void findOpen()
    {
        const DELabelOffset middle = home_->place;
        const auto isInCircle = [&](const DELabelOffset& place) { return drawn_.hasCircleAround(place); };
        const auto isTaken = [&](const DELabelOffset& place) { // also on the border between two parts
            return isInPart(place) || isInPart({place.x, place.y + gap});
        };
        const bool isPart = isTaken(middle);
        isPushed_ = isPart || isTaken(middle_);
        if (!isPart && !isInCircle(middle)) return;
        constexpr double step = 0.25, crowded = 100;
        double left = HUGE_VAL, right = -HUGE_VAL, low = HUGE_VAL, high = -HUGE_VAL, least = HUGE_VAL;
        for (const Outline& face : home_->faces)
            for (const Vec& corner : face) {
                left = std::min(left, corner.x), right = std::max(right, corner.x);
                low = std::min(low, corner.y), high = std::max(high, corner.y);
            }
        for (double x = left; x < right; x += step)
            for (double y = low; y < high; y += step) {
                double sum = std::hypot(x - middle.x, y - middle.y);
                for (const double part : {-0.4, 0., 0.4}) {
                    const DELabelOffset letter{x + part * first_.width, y};
                    if (!home_->has(letter, drawn_) || isTaken(letter) || isInCircle(letter)) sum += crowded;
                }
                if (sum >= least) continue;
                least = sum;
                home_->place = {x, y};
            }
        if (!isPart && least >= crowded) home_->place = middle;
        isOpen_ = !isPart || least < crowded;
        first_.moveTo({home_->place.x - first_.width / 2, home_->place.y - first_.height / 2});
    }

    bool isOfPoint() const { return !home_->line && !home_->angle && !home_->isSurface && home_->rim.empty(); }

    bool isInPart(const DELabelOffset& place) const
    {
        return home_->isSurface && (isInParts_ ? home_->has(place, drawn_)
                                               : drawn_.hasSmallerFaceAt(place, home_->faces, home_->power == 3));
    }

    Box boxAt(const DELabelOffset& offset) const
    {
        return {anchor_.x + offset.x, anchor_.y + offset.y, first_.width, first_.height};
    }

    // Rather below each other than side by side. Results go on downwards.
    double wayTo(const Box& box) const
    {
        constexpr double away = 0.1, upwards = 10, inAngle = 0.5;
        const double aside = home_ && !home_->rim.empty() ? away : 0.8; // all around a circle is beside it
        const double way = std::hypot(aside * (box.x - first_.x), away * (box.y - first_.y));
        const double sum = way + (home_ ? home_->wayTo(box) : box.y > first_.y ? upwards : 0);
        // In a narrow angle there is room further out, and one still looks there.
        return home_ && home_->angle && home_->angle->has(box.middle()) ? inAngle * sum : sum;
    }

    double againstTexts(const Box& box) const
    {
        constexpr double covered = 30, dislodged = 0.5, inRow = 0.5, leading = 0.14, between = 0.35, farther = 1;
        const Box line{box.x, box.y - leading, box.width, box.height + 2 * leading};
        double sum = 0;
        for (const Box& name : names_) sum += box.meets(name, gap) ? covered : 0;
        for (const Box& number : unsettled_) sum += line.meets(number, between) ? dislodged : 0;
        for (const Box& number : numbers_)
            sum += line.meets(number, home_ ? between : farther) ? covered : line.meets(number, farther) ? inRow : 0;
        return sum;
    }

    // A segment may lie on a longer line, which is no other one there. What runs beside it, as a side does beside the
    // arrow of its length, is as long, but has an equation and a name of its own.
    bool isOwn(const Stretch& line) const
    {
        constexpr double beside = 1, same = 0.15;
        const auto& [from, to, length, way] = *home_->line;
        const auto areJoined = [&](const DELabelOffset& one, const DELabelOffset& other) {
            return std::ranges::any_of(
                drawn_.given, [&](const Stretch& upright) { return upright.meets(one) && upright.meets(other); });
        };
        const auto isAlong = [&](const DELabelOffset& start, const DELabelOffset& end) {
            const double right = start.x - from.x, up = start.y - from.y;
            return std::hypot(right, up) < beside && (std::hypot(end.x - to.x - right, end.y - to.y - up) < same ||
                                                      (areJoined(start, from) && areJoined(end, to)));
        };
        return home_->line->isPartOf(line) || line.isPartOf(*home_->line) ||
               (!isOfObject_ && (isAlong(line.from, line.to) || isAlong(line.to, line.from)));
    }

    bool isGiven(const Stretch& line) const { return isAmong(drawn_.given, line); }

    // Such as a median that leads away from the label there, which is no nearer to it than the side that it divides.
    bool beginsOnOwn(const Stretch& line, const Box& box) const
    {
        constexpr double clearly = 0.25 * gap; // not while it runs beside the letters
        const auto& [from, to, length, way] = line;
        const auto leadsAway = [&](const DELabelOffset& end, double along) {
            const DELabelOffset next{end.x + along * way.x, end.y + along * way.y};
            return divides(*home_->line, end) && box.distanceTo(end) + clearly < box.distanceTo(next);
        };
        return leadsAway(from, gap) || leadsAway(to, -gap);
    }

    // Where a point divides the line of the label, across that or at least beside the longer part.
    double againstPart(const Box& box) const
    {
        constexpr double onShorter = 3, onLonger = 1, beside = 0.2 /* a steep line */;
        const Stretch& own = *home_->line;
        const auto placeAt = [&](double part) { return own.placeOf({box.x + part * box.width, box.middle().y}).x; };
        const double middle = own.length / 2, from = std::min(placeAt(0.25), placeAt(0.75)),
                     to = std::max(placeAt(0.25), placeAt(0.75));
        if (std::ranges::any_of(corners_, [&](const DELabelOffset& point) {
                const double at = own.placeOf(point).x;
                return (middle < at && at < from) || (to < at && at < middle);
            }))
            return onShorter;
        const double at = own.placeOf(home_->place).x;
        return isAcross_ && (at < from - beside || to + beside < at) ? onLonger : 0;
    }

    // Near the end of a line that is hidden it is read as the length of an edge before that, and near the end of a
    // raised arrow as that of the line which leads there.
    double againstEnd(const Box& box) const
    {
        constexpr double middle = 0.15, atEnd = 2;
        if (!isFaint_ && !isRaised_) return 0;
        const Stretch& own = *home_->line;
        const double part = std::fabs(own.placeOf(box.middle()).x - own.length / 2) / own.length;
        return atEnd * std::clamp((part - middle) / middle, 0., 1.);
    }

    // The lines that halve the distance that is measured, as a mirror does, where its arrow lies on the way itself. The
    // letters stand across them, since beside one half they would seem to be about that. On another distance they would
    // be its number.
    void findHalving()
    {
        const auto& [from, to, length, way] = *home_->line;
        for (const Stretch& line : lines_)
            if (isAt(line, home_->line->middle()) && line.isBetween(from, to) && !isAmong(drawn_.distances, line))
                halving_.push_back(line);
    }
    bool isAtHalf(const Box& box) const
    {
        const DELabelOffset left{box.x + box.width / 4, box.middle().y}, right{left.x + box.width / 2, left.y};
        return std::ranges::any_of(halving_, [&](const Stretch& line) { return !line.isBetween(left, right); });
    }

    // Nothing where the line only touches the letters, and at most 1.
    static double cutBy(const Stretch& line, const Box& box)
    {
        constexpr double deep = 0.15, descent = 0.14;
        const Box letters{box.x, box.y + descent * box.height, box.width, box.height};
        return std::clamp(-letters.distanceTo(line) / deep, 0., 1.);
    }

    // Across a diagonal, for example, with a good part of the letters on either side, or right on a level line.
    bool isInBothParts(const Box& box) const
    {
        constexpr double level = 0.3, high = 0.25;
        const auto placeAt = [&](double right, double up) {
            return DELabelOffset{box.x + right * box.width, box.y + up * box.height};
        };
        return std::ranges::any_of(dividing_, [&](const Stretch& line) {
            return std::fabs(line.way.y) < level ? line.isBetween(placeAt(0.5, high), placeAt(0.5, 1 - high))
                                                 : line.isBetween(placeAt(0.25, 0.5), placeAt(0.75, 0.5));
        });
    }

    // Lines fade behind the letters, but a number on a line seems to be about that.
    double againstLines(const Box& box) const
    {
        constexpr double dot = 0.1, most = 6, own = 1.5, ownLine = 1.7, onNeighbour = 2, arc = 1, ownArc = 0.5,
                         inPart = 4;
        const double struck = isTurnedAway_ ? 1 : isFaint_ && !home_->isSurface ? 4 : 3;
        double sum = 0, byOwn = 0, byArc = 0;
        for (const Stretch& line : own_) byOwn = std::max(byOwn, ownLine * cutBy(line, box));
        const auto isDividing = [&](const Stretch& line) {
            return std::ranges::any_of(dividing_, [&](const Stretch& one) { return one.isPartOf(line); });
        };
        for (const Stretch& line : lines_)
            if (const double cut = cutBy(line, box); cut > 0 && !isDividing(line) && !isAmong(halving_, line))
                sum += (home_->angle && !isFaint_ && line.meets(home_->angle->corner) ? own : struck) * cut;
        for (const std::vector<Stretch>* pieces : {&drawn_.arcs, &drawn_.marks})
            for (const Stretch& piece : *pieces) {
                const bool isOwnArc = home_->angle && home_->angle->hasWithinArc(piece.middle());
                byArc = std::max(byArc, (!home_->angle ? arc : isOwnArc ? ownArc : struck) * cutBy(piece, box));
            }
        sum += byOwn + byArc;
        // On one side of a diagonal a number seems to be the area of that part, also with a line to the diagonal.
        if (!dividing_.empty() && home_->has(box.middle(), drawn_) && !isInBothParts(box)) sum += inPart;
        const auto isHidden = [&](const DELabelOffset& point) { return box.distanceTo(point) < dot; };
        const bool hidesEnd = home_->line && (isHidden(home_->line->from) || isHidden(home_->line->to)); // of an edge
        const bool isOnNeighbour = !neighbours_.empty() && drawn_.showsAt(box.middle(), neighbours_);
        return std::min(sum, most) + (isOnNeighbour ? onNeighbour : 0) +
               (hidesEnd || std::ranges::any_of(drawn_.points, isHidden) ? most : 0);
    }

    // From what is measured to the letters.
    Stretch leaderTo(const Box& box) const
    {
        return {anchor_,
                {std::clamp(anchor_.x, box.x, box.x + box.width), std::clamp(anchor_.y, box.y, box.y + box.height)}};
    }

    static double crossed(const std::vector<Box>& texts, const Stretch& leader)
    {
        return std::ranges::count_if(texts, [&](const Box& text) { return text.distanceTo(leader) <= 0; });
    }

    // Nobody needs to know exactly how much it is beyond the limit.
    double againstReading(const Box& box, double limit) const
    {
        constexpr double behind = 1.5; // another number, which seems to be that of the angle or point
        double sum = againstPlace(box);
        if (sum < limit) sum += againstRivals(box);
        return (home_->angle || isOfPoint()) && sum < limit ? sum + behind * crossed(numbers_, leaderTo(box)) : sum;
    }

    static bool isAt(const Stretch& line, const DELabelOffset& point, double near = 0.12)
    {
        return line.isBeside(point) && std::fabs(line.placeOf(point).y) < near;
    }

    // Does another line run through the anchor?
    bool isAtCrossing() const
    {
        const double near = std::min(0.12, home_->line->length / 4);
        return std::ranges::any_of(lines_, [&](const Stretch& line) { return isAt(line, anchor_, near); });
    }

    // A line that leads to a number leaves no doubt, but there is one more to be seen. It isn't seen where it is too
    // short or runs along another line, and just behind one it seems to end there.
    double againstLeader(const Box& box) const
    {
        constexpr double led = 2, along = 0.8, hidden = 0.5, least = 0.25, close = 0.35, near = 0.5, doubtful = 1,
                         crossing = 3, taken = 2, misleading = 1.5, behindLength = 3;
        const Stretch leader = leaderTo(box);
        const auto isLost = [&](const Stretch& line) { return isAt(line, anchor_) && isAt(line, leader.middle()); };
        const auto endsBehind = [&](const Stretch& line) {
            return std::fabs(line.placeOf(anchor_).y) < close && line.isBetween(anchor_, leader.to);
        };
        // There the number of that line should stand.
        const auto isAlong = [&](const Stretch& line) { return alongside(line, box) < near && !isGiven(line); };
        // There the coordinates of that point should stand.
        const auto isTaken = [&](const DELabelOffset& dot) {
            return !areSame(dot, home_->place) && box.distanceTo(dot) < close;
        };
        // Beside another corner a number seems to be that of the angle there, and one whose line runs through it.
        const auto isAtCorner = [&](const DELabelOffset& corner) {
            return !areSame(corner, home_->angle->corner) && (box.distanceTo(corner) < close || isAt(leader, corner));
        };
        // Where that has a number, it is enough to be nearer to it than to the own one. A faint number belongs to a
        // faint arc, and not to the corners before it.
        const auto isNearerTo = [&](const Angle& other) {
            const DELabelOffset& own = home_->angle->corner;
            return !areSame(other.corner, own) && box.distanceTo(other.corner) < box.distanceTo(own);
        };
        // Beyond its own side it stands in the next angle.
        const auto isNextTo = [&](const Stretch& line) {
            return line.meets(home_->angle->corner) && line.isBetween(anchor_, leader.to);
        };
        constexpr double dot = 0.2;
        const auto isPassed = [&](const DELabelOffset& point) { return isAt(leader, point, dot); };
        const bool misleads =
            (home_->angle &&
             (std::ranges::any_of(corners_, isAtCorner) || (!isFaint_ && std::ranges::any_of(angles_, isNearerTo)))) ||
            (isOfPoint() && (crossed(otherNames_, leader) > 0 || std::ranges::any_of(drawn_.points, isPassed))) ||
            (isIn(home_->rim, leader.middle()) && !isIn(home_->rim, leader.to)); // like a chord
        const auto isOfAnother = [&](const Angle& angle) { return angle.hasWithinArc(box.middle()); };
        if (!canBeLed_ || leader.length < least || std::ranges::any_of(lines_, isLost) ||
            (home_->line && isLost(*home_->line)) || std::ranges::any_of(angles_, isOfAnother))
            return HUGE_VAL;
        return led + along * leader.length +
               (crossesAtAnchor_ || misleads || isInPart(box.middle()) || isInPart(anchor_) ? crossing : 0) +
               (home_->line && std::ranges::any_of(lines_, endsBehind) ? doubtful : 0) +
               (home_->line && std::ranges::any_of(lines_, isAlong) ? taken : 0) +
               (isBehindChord(leader.to) ? taken : 0) +
               (home_->angle && std::ranges::any_of(lines_, isNextTo) ? misleading : 0) +
               // There it would seem to be the area or volume of something else.
               (home_->isSurface && drawn_.hasFaceAt(box.middle()) ? taken : 0) +
               (isOfPoint() && (followsName(box) || std::ranges::any_of(drawn_.points, isTaken)) ? taken : 0) +
               hidden * crossed(names_, leader) +
               (home_->isSurface ? behindLength : misleading) * crossed(numbers_, leader);
    }

    // The line that is measured, or an arm of the angle.
    bool isHomeOn(const Stretch& line) const
    {
        const auto& angle = home_->angle;
        return home_->line
                   ? line.isSame(*home_->line)
                   : angle && line.meets(angle->corner) && (line.meets(angle->first) || line.meets(angle->last));
    }

    // Which of the circles is the own one, and which of the others lie in it?
    void findCircles()
    {
        const auto isOwnPiece = [&](const Stretch& piece) { return isAmong(home_->rim, piece); };
        std::ranges::remove_copy_if(drawn_.arcs, std::back_inserter(otherArcs_), isOwnPiece);
        for (const Outline& circle : drawn_.circles) {
            const std::vector<Stretch> rim = linesOf(circle);
            if (rim.empty()) continue; // too small to be seen
            if (isOwnPiece(rim[0]))
                disc_ = circle;
            else
                (isIn(home_->rim, rim[0].from) ? inner_ : outer_).push_back(rim);
        }
    }

    // An area stands best in its circle.
    bool isAreaInCircle(const Box& box) const
    {
        return home_->power == 2 && !disc_.empty() && drawn_.isOpenIn(disc_, box.middle());
    }

    // Where the length of an arc seems to be that of the line between.
    bool isBehindChord(const DELabelOffset& place) const
    {
        return home_->power == 1 && !home_->rim.empty() && disc_.empty() &&
               std::ranges::any_of(lines_,
                                   [&](const Stretch& line) { return liesBetween(line, place) && !isGiven(line); });
    }

    // Beside the circle, and not in a smaller or another one.
    double againstPlaceAtRim(const Box& box) const
    {
        constexpr double farthest = 0.9, beyond = 5, outside = 1, inOther = 8, behindChord = 4;
        const DELabelOffset middle = box.middle();
        const auto isTaken = [&](const std::vector<Stretch>& rim) { return isIn(rim, middle); };
        const bool isInside = isIn(home_->rim, middle);
        double sum = std::ranges::any_of(isInside ? inner_ : outer_, isTaken) ? inOther : 0;
        if (home_->power == 2 && !isAreaInCircle(box)) sum += isInside ? inOther : outside; // on what covers it
        if (isBehindChord(middle)) sum += behindChord;
        return sum + (!isInside && home_->distanceTo(box) > farthest ? beyond : 0);
    }

    // Whether some of its letters stand on a wall through which one sees what it belongs to.
    bool isVeiled(const Box& box) const
    {
        return std::ranges::any_of(std::array{0.25, 0.5, 0.75}, [&](double part) {
            return drawn_.isVeiled({box.x + part * box.width, box.middle().y}, home_->faces);
        });
    }

    // Whether its first or last letters stand on another face, of which the number would seem to be.
    bool reachesOnOther(const Box& box) const
    {
        return std::ranges::any_of(std::array{0.25, 0.75}, [&](double part) {
            const DELabelOffset letter{box.x + part * box.width, box.middle().y};
            return drawn_.hasFaceAt(letter) && !home_->has(letter, drawn_);
        });
    }

    double againstPlace(const Box& box) const
    {
        if (!home_->rim.empty()) return againstPlaceAtRim(box);
        const DELabelOffset middle = box.middle();
        constexpr double beyond = 5, inOther = 3, behindLine = 5, inSmaller = 8, wrongPart = 16, inside = 2.2,
                         across = 1, beyondArc = 1.5, farthest = 1.3, narrow = 0.5, inNarrow = 1.75, fromDot = 0.9,
                         fromLine = 0.6, atSide = 0.35, around = 2, veiled = 4, behind = 1, half = 4;
        const auto isBetween = [&](const Stretch& line) { return liesBetween(line, middle); };
        const auto linesBetween = [&] { return std::ranges::count_if(lines_, isBetween); };
        const double width = home_->angle ? Stretch{home_->angle->first, home_->angle->last}.length : 0;
        // On a face that is turned away it is pale, and not read as that of what is in front.
        const bool isBehind = isTurnedAway_ && !home_->has(middle, drawn_) && drawn_.isOn(home_->faces, middle);
        // The end of its line, or outside its angle, or further out than one looks for it.
        const bool isBeyond =
            (!isBehind && !home_->has(middle, drawn_)) || (home_->line && box.distanceTo(*home_->line) > fromLine) ||
            (home_->angle && Stretch{home_->place, middle}.length > (width < narrow ? inNarrow : farthest)) ||
            (isOfPoint() && box.distanceTo(home_->place) > fromDot);
        // A perimeter may also stand around its polygon.
        const bool isAround = isBeyond && !isFaint_ && distanceTo(sides_, box) < atSide;
        double sum = isAround ? around : isBeyond ? beyond : isBehind ? behind : 0;
        // In another polygon, or behind another line than its own side, the next angle may have one.
        if (home_->angle && ((isBeyond && !isWithin_ && drawn_.hasFaceAt(middle)) || linesBetween() > isBeyond))
            sum += behindLine;
        // Beyond the arc of the whole angle stands the number of that, and within its arc those of its parts.
        const auto isAtOtherArc = [&](const Angle& angle) {
            const double farther = angle.reach() - home_->angle->reach();
            const auto beginsThere = [&](double part) {
                const DELabelOffset letter{box.x + part * box.width, middle.y};
                return angle.has(letter) && home_->angle->hasWithinArc(letter);
            };
            return areSame(angle.corner, home_->angle->corner) &&
                   (farther > gap ? angle.has(middle) && !angle.hasWithinArc(middle)
                                  : farther < -gap && std::ranges::any_of(std::array{0.2, 0.5, 0.8}, beginsThere));
        };
        if (home_->angle && std::ranges::any_of(marked_, isAtOtherArc)) sum += inOther;
        if (isBorder_ && drawn_.hasFaceAt(middle)) sum += inside; // the polygon of whose side it is the length
        if (isInPart(middle) && !isInBothParts(box)) sum += isInParts_ ? wrongPart : inSmaller;
        if (isBare_ && drawn_.isOn(drawn_.paintedWalls, middle)) sum += inSmaller; // inside it
        if (home_->power == 2 && !isBeyond && !isBehind && reachesOnOther(box)) sum += inOther;
        if (home_->power > 1 && !isBeyond && !isBehind && isVeiled(box)) sum += veiled;
        if (home_->line && std::ranges::any_of(drawn_.arcs, isBetween)) sum += beyondArc;
        if (home_->line) sum += againstPart(box) + againstEnd(box);
        if (isAtHalf(box)) sum += half;
        if (std::ranges::any_of(crossed_, [&](const auto& rim) { return isIn(rim, middle); })) sum += inOther;
        if (std::ranges::any_of(measured_, [&](const Measured& one) { return one.has(middle); })) sum += inOther;
        if ((home_->isSurface || isOfPoint()) && linesBetween() > 0) sum += home_->isSurface ? across : inOther;
        return sum;
    }

    // How far the letters are from a line on average: those that run along it seem to be about it.
    static double alongside(const Stretch& line, const Box& box)
    {
        const double height = box.middle().y;
        return (Box{box.x, height, 0, 0}.distanceTo(line) + Box{box.x + box.width, height, 0, 0}.distanceTo(line)) / 2;
    }

    // By how much a label is nearer to what it belongs to than to anything else.
    struct Lead {
        double least = HUGE_VAL;
        void compare(double own, double other) { least = std::min(least, std::max(other, 0.) - own); }
    };

    static constexpr double aside = 0.2;
    static double fromMiddle(const Box& box, const DELabelOffset& point)
    {
        return std::hypot(box.middle().x - point.x, box.middle().y - point.y);
    }

    Lead leadOfAngle(const Box& box) const
    {
        constexpr double clearly = 6;
        Lead lead;
        const DELabelOffset& corner = home_->angle->corner;
        for (const Angle& angle : angles_) {
            if (areSame(angle.corner, corner)) continue;
            const double apart = std::hypot(angle.corner.x - corner.x, angle.corner.y - corner.y);
            if (apart < angle.reach() + home_->angle->reach())
                lead.compare(box.distanceTo(corner), box.distanceTo(angle.corner)); // the arcs run through each other
            else if (angle.hasWithinArc(box.middle()))
                lead.compare(clearly, 0);
            else
                lead.compare(box.distanceTo(home_->place), box.distanceTo(angle.middle));
            const auto isThere = [&](const Angle& other) {
                return areSame(other.corner, angle.corner) && other.has(box.middle());
            };
            if (std::ranges::none_of(angles_, isThere)) // but another angle of that corner
                lead.compare(box.distanceTo(corner), box.distanceTo(angle.corner));
        }
        for (const DELabelOffset& other : corners_) lead.compare(box.distanceTo(corner), box.distanceTo(other));
        return lead;
    }

    Lead leadOfLine(const Box& box) const
    {
        constexpr double across = 0.3, steep = 0.8; // no letters run along such a line
        Lead lead;
        const double own = box.distanceTo(*home_->line);
        for (const Stretch& line : lines_) {
            if ((!isOfObject_ && cutBy(line, box) == 0 && isGiven(line)) || beginsOnOwn(line, box) ||
                isAmong(halving_, line))
                continue;
            lead.compare(own, box.distanceTo(line));
            lead.compare(std::min(alongside(*home_->line, box), steep), alongside(line, box) + across);
        }
        for (const Stretch& piece : drawn_.arcs) lead.compare(own, box.distanceTo(piece) - aside);
        for (const DELabelOffset& middle : parts_)
            lead.compare(fromMiddle(box, home_->place), fromMiddle(box, middle) + aside);
        if (isOfObject_) {
            // What stands beside a dot or a corner is its name, or its coordinates. A short line has room between them.
            const double besideDot = std::min(0.5, home_->line->length / 4);
            for (const DELabelOffset& dot : drawn_.points) lead.compare(besideDot, box.distanceTo(dot));
            for (const DELabelOffset& end : {home_->line->from, home_->line->to})
                lead.compare(besideDot, box.distanceTo(end));
        }
        return lead;
    }

    // On one line after the name of another point, coordinates would seem to be those of that.
    bool followsName(const Box& box) const
    {
        constexpr double near = 0.8, level = 0.25;
        const bool hasCoordinates = isOfPoint() || (home_->isSurface && isOfObject_ && !isName_);
        return hasCoordinates && std::ranges::any_of(otherNames_, [&](const Box& name) {
                   const double after = box.x - name.x - name.width;
                   return after > -gap && after < near && std::fabs(box.y - name.y) < level;
               });
    }

    Lead leadOfRim(const Box& box) const
    {
        Lead lead;
        if (isAreaInCircle(box)) return lead;
        const double own = home_->distanceTo(box);
        for (const Stretch& line : lines_)
            if (!isGiven(line)) lead.compare(own, box.distanceTo(line));
        for (const Stretch& piece : otherArcs_) lead.compare(own, box.distanceTo(piece));
        return lead;
    }

    // Coordinates are long, and may stand below another point than the one at which they begin.
    Lead leadOfPoint(const Box& box) const
    {
        Lead lead;
        if (drawn_.origin) lead.compare(box.distanceTo(home_->place), box.distanceTo(*drawn_.origin));
        for (const DELabelOffset& point : corners_) {
            lead.compare(box.distanceTo(home_->place), box.distanceTo(point));
            lead.compare(fromMiddle(box, home_->place), fromMiddle(box, point) + aside);
        }
        return lead;
    }

    // Beside a line it seems to be a length, and beside one within its polygon or around it to be that of another one.
    // At a corner it is that of no side.
    double againstPerimeter(const Box& box) const
    {
        constexpr double near = 0.5, likeLength = 3, ofAnother = 6;
        const double isOfAnother = std::clamp(1 - distanceTo(others_, box) / near, 0., 1.);
        double nearest = HUGE_VAL, next = HUGE_VAL;
        for (const Stretch& side : sides_) {
            const double distance = std::max(alongside(side, box), 0.);
            next = std::min(next, std::max(nearest, distance));
            nearest = std::min(nearest, distance);
        }
        return ofAnother * isOfAnother +
               (nearest < 2 * near ? likeLength * std::clamp((next - nearest) / near, 0., 1.) : 0);
    }

    static double distanceTo(const std::vector<Stretch>& lines, const Box& box)
    {
        double least = HUGE_VAL;
        for (const Stretch& line : lines) least = std::min(least, box.distanceTo(line));
        return least;
    }

    // A label seems to belong to the nearest point, line or angle, if that is clearly the nearest.
    double againstRivals(const Box& box) const
    {
        constexpr double wrong = 8, clear = 0.15, clearOfAngle = 0.35, doubtful = 0.35, open = 0.5, far = 0.6;
        if (home_->isSurface) {
            const auto isBeside = [&](const DELabelOffset& dot) {
                return box.distanceTo(dot) < (isName_ ? doubtful : far);
            };
            const auto isAtName = [&](const Box& name) { return !isName_ && isBeside(name.middle()); };
            if (isOfObject_) // an equation at the name of a point would seem to be its coordinate
                return std::ranges::any_of(drawn_.points, isBeside) || followsName(box) ||
                               std::ranges::any_of(otherNames_, isAtName)
                           ? wrong
                           : 0;
            return isFaint_ ? 0 : againstPerimeter(box);
        }
        Lead lead = home_->angle         ? leadOfAngle(box)
                    : home_->line        ? leadOfLine(box)
                    : home_->rim.empty() ? leadOfPoint(box)
                                         : leadOfRim(box);
        if (!home_->angle)
            for (const DELabelOffset& anchor : anchors_) // on the same line?
                lead.compare(home_->distanceTo(box), box.distanceTo(anchor) + clear);
        const double crowded = home_->line ? open * std::clamp(1 - lead.least / far, 0., 1.) : 0;
        const double clearly = home_->angle ? clearOfAngle : clear;
        return wrong * (followsName(box) ? 1 : std::clamp((clearly - lead.least) / doubtful, 0., 1.)) + crowded;
    }

    const DEViewValues sheet_;
    const Drawn& drawn_;
    std::optional<Home> home_;
    DELabelOffset anchor_{}, middle_{}; // of what it belongs to, which may have been clicked elsewhere
    Box first_{};
    std::vector<Box> names_, numbers_;
    std::vector<Box> otherNames_;         // than that of what the label belongs to
    std::vector<Box> unsettled_;          // would make way
    std::vector<DELabelOffset> anchors_;  // of other labels
    std::vector<DELabelOffset> parts_;    // the middles of others that are measured on the same line
    std::vector<Angle> angles_;           // others that have numbers
    std::vector<Angle> marked_;           // all angles, also those whose numbers are hidden
    std::vector<DELabelOffset> corners_;  // where another angle or point may be, or that divide the line of the label
    std::vector<Stretch> own_, lines_;    // the line of the label, and others
    std::vector<Outline> neighbours_;     // the walls of solids that have nothing to do with the line
    std::vector<Stretch> halving_;        // others, through the middle of a distance
    std::vector<Measured> measured_;      // others that have an arrow beside them
    std::vector<Stretch> dividing_;       // others that cut the face of the label in two
    std::vector<Stretch> sides_, others_; // of the polygon whose perimeter it is, and other lines
    std::vector<std::vector<Stretch>> crossed_;       // the rims of circles that hold a part of the line
    Outline disc_;                                    // of the circle to which the label belongs, if that is whole
    std::vector<std::vector<Stretch>> inner_, outer_; // the rims of circles in it, and of others
    std::vector<Stretch> otherArcs_;                  // than its own
    const bool isName_, isOfObject_;                  // and not the number of something
    bool isFaint_ = false;         // is it drawn behind what hides its anchor, and so behind all lines there?
    bool isRaised_ = false;        // is it the arrow of a distance, above what that measures?
    bool isTurnedAway_ = false;    // is its face behind others?
    bool isPushed_ = false;        // does a smaller figure lie where its number would stand?
    bool isOpen_ = true;           // is a part of its face no figure of its own?
    bool canBeLed_ = false;        // by a line from the anchor, which isn't behind the face of something else
    bool isInParts_ = false;       // is it the volume of a hidden solid, of which several parts are seen?
    bool crossesAtAnchor_ = false; // might that line mean another one?
    bool isBare_ = false;          // are only the edges shown of what it measures?
    bool isAcross_ = false;        // does it stand at a point that divides its line?
    bool isBorder_ = false;        // is the line that of a face, with nothing on its other side?
    bool isWithin_ = false;        // is the corner of the angle surrounded by a face, like one in a solid?
};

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

namespace {

using Drawings = std::vector<std::pair<sDEObject*, Drawn>>;

// What is shown by the view and by the others of its page, in which a label stands on the same side of its object.
Drawings drawingsBeside(sDEObject* view)
{
    Drawings drawings;
    drawings.emplace_back(view, view);
    for (sDEObject* other : elementsOf(DEGetControllingRelation(view), DEGetStringIndex(L"views", 0)))
        if (other != view && !objectsOn(other).empty()) drawings.emplace_back(other, other);
    return drawings;
}

bool isSeen(sDEObject* label, sDEObject* view)
{
    const std::optional<LabelPlace> place = placeIn(view, label);
    return place && place->isWhole && !isLeftToOtherViews(label, view) && std::ranges::count(objectsOn(view), label);
}

// A label that stands somewhere already stays there, unless another place is clearly better. Those that are unsettled
// will make way for it. Answers what speaks against the place.
double findRoom(sDEObject* label, const Drawings& drawings, const DEInputEvent* click, bool isPlaced,
                const Objects& unsettled = {})
{
    const bool isResult = isFixed(DEGetControllingRelation(label));
    std::vector<Surroundings> views;
    for (const auto& [view, drawn] : drawings)
        if (views.empty() || (!isResult && isSeen(label, view)))
            views.emplace_back(label, view, drawn, views.empty() ? click : nullptr, isPlaced, unsettled);
    const auto against = [&](const DELabelOffset& offset, double limit) {
        double sum = 0;
        for (const Surroundings& view : views)
            if (sum < limit) sum += view.against(offset, limit - sum);
        return sum;
    };

    constexpr double bearable = 1;
    const DELabelOffset first = views[0].first();
    DELabelOffset best = first;
    double least = HUGE_VAL, limit = HUGE_VAL;
    if (isPlaced) {
        DEProcessMessage(label, get_label_offset, &best);
        least = against(best, HUGE_VAL);
        limit = least - bearable;
    }
    const auto isLed = [&] {
        return std::ranges::any_of(views, [&](const Surroundings& view) { return view.isLed(best); });
    };
    if (limit <= 0) {
        settle(label, best, isLed());
        return least;
    }
    const int columns = isResult ? 0 : 17, rows = isResult ? 200 : 24; // down to the end of a page
    constexpr double width = 0.2, height = 0.125;
    std::vector<std::pair<double, DELabelOffset>> places;
    for (int column = -columns; column <= columns; ++column)
        for (int row = -rows; row <= rows; ++row) {
            const DELabelOffset place{first.x + column * width, first.y + row * height};
            places.emplace_back(views[0].wayTo(place), place);
        }
    std::ranges::stable_sort(places, {}, [](const auto& one) { return one.first; });
    for (const auto& [way, place] : places) {
        if (way >= limit) break;
        if (const double sum = against(place, limit); sum < limit) {
            least = limit = sum;
            best = place;
        }
    }
    for (double* offset : {&best.x, &best.y}) *offset = std::round(1000 * *offset) / 1000; // as it is stored
    // The name of a point only makes way for others.
    if (!isPlaced && !isResult && !(isNameLabel(label) && isPoint(labelledBy(label)))) setFindsRoom(label, true);
    settle(label, best, isLed());
    return least;
}

} // namespace

void makeReadable(sDEObject* label, sDEObject* view, const DEInputEvent* click)
{
    if (placeIn(view, label)) findRoom(label, drawingsBeside(view), click, false);
}

namespace {

struct Placed {
    sDEObject* label;
    DELabelOffset offset{};
    double against = 0;
    bool isLed = false;
};

// Each of them after those for which it makes way. Answers what speaks against their places.
double findRoomInTurn(std::vector<Placed>& labels, const Drawings& drawings)
{
    Objects unsettled;
    for (const Placed& one : labels) unsettled.push_back(one.label);
    double sum = 0;
    for (Placed& one : labels) {
        unsettled.erase(unsettled.begin());
        sum += one.against = findRoom(one.label, drawings, nullptr, true, unsettled);
        DEProcessMessage(one.label, get_label_offset, &one.offset);
        one.isLed = isLed(one.label);
    }
    return sum;
}

// One that somebody has put aside stays there while the arms of its angle turn away, and may come into the next angle.
bool isInNextAngle(sDEObject* label, sDEObject* view)
{
    const auto angleOf = [&](sDEObject* number) -> std::optional<Angle> {
        const std::optional<LabelPlace> place = isA(number, glabel) ? placeIn(view, number) : std::nullopt;
        return place ? findAngle(number, view, place->anchor) : std::nullopt;
    };
    const std::optional<Angle> own = angleOf(label);
    if (!own) return false;
    const DELabelOffset middle = Ruler().boxOf(label, placeIn(view, label)->text).middle();
    return !own->has(middle) && std::ranges::any_of(objectsOn(view), [&](sDEObject* shown) {
        const std::optional<Angle> other = shown != label ? angleOf(shown) : std::nullopt;
        return other && areSame(other->corner, own->corner) && other->has(middle);
    });
}

// Whether one that somebody has put aside stands nearer to its own line than to others, or in no other angle than its
// own. Of a solid that was cut, the line may be gone. Once it was put there, it has left only where another line is
// clearly nearer.
bool isBesideOwn(sDEObject* label, sDEObject* view, const Drawn& drawn, bool wasPutThere)
{
    constexpr double clearly = 0.3, beside = 1.1; // what was put farther away is meant to stay there
    const std::optional<Home> home = homeOf(label, view, drawn);
    if (home && home->angle) return !isInNextAngle(label, view);
    if (!home || !home->line) return true;
    const Box box = Ruler().boxOf(label, placeIn(view, label)->text);
    const auto isOwn = [&](const Stretch& line) { return line.isPartOf(*home->line) || home->line->isPartOf(line); };
    const double nearest = box.distanceTo(*home->line) - (wasPutThere ? clearly : 0);
    if (!wasPutThere && nearest > beside) return false;
    return std::ranges::none_of(drawn.lines, isOwn) || std::ranges::none_of(drawn.lines, [&](const Stretch& line) {
               return box.distanceTo(line) < nearest && !isOwn(line) && !isAmong(drawn.given, line);
           });
}

// But for those of points that stay where they are, such as their names.
Objects movableLabels(sDEObject* view)
{
    Objects labels = objectsOn(view);
    std::erase_if(labels, [&](sDEObject* shown) {
        return !isA(shown, glabel) || isFixed(DEGetControllingRelation(shown)) ||
               (!findsRoom(shown) && isPoint(labelledBy(shown))) || !isSeen(shown, view);
    });
    return labels;
}

} // namespace

void noteOwnLines(sDEObject* view)
{
    Objects aside = movableLabels(view);
    std::erase_if(aside, [](sDEObject* label) { return findsRoom(label) || findPutAside(label); });
    if (aside.empty()) return;
    const Drawn drawn(view);
    for (sDEObject* label : aside) notePutAside(label, isBesideOwn(label, view, drawn, false));
}

// In the order in which they were made, or two numbers that have changed places would keep each other there. But of the
// few that found the worst places each one goes first if that is better for all.
void makeReadableAgain(sDEObject* view)
{
    const Objects movable = movableLabels(view);
    if (movable.empty()) return;
    const Drawings drawings = drawingsBeside(view);
    // Where a hand has put it beside another line or into another angle, it stays. When one of these comes to it, it
    // makes way for a while.
    const auto hasLeftOwn = [&](sDEObject* label) {
        const std::optional<PutAside> put = findPutAside(label);
        if (!put || !put->isBesideOwn) return false;
        settle(label, put->offset, false);
        return !isBesideOwn(label, view, drawings[0].second, true);
    };
    std::vector<Placed> labels;
    for (sDEObject* label : movable)
        if (findsRoom(label) || hasLeftOwn(label)) labels.push_back({label});
    if (labels.empty()) return;
    std::ranges::sort(labels, std::greater{}, [](const Placed& one) { return DEGetID(one.label); }); // from the oldest
    double least = findRoomInTurn(labels, drawings);

    constexpr double poor = 2, better = 0.5;
    constexpr size_t most = 4;
    std::vector<Placed> misplaced = labels;
    std::erase_if(misplaced, [](const Placed& one) { return one.against < poor; });
    std::ranges::stable_sort(misplaced, std::greater{}, &Placed::against);
    misplaced.resize(std::min(misplaced.size(), most));
    for (const Placed& one : misplaced) {
        if (one.label == labels.front().label) continue; // as it was
        std::vector<Placed> other = labels;
        std::ranges::stable_partition(other, [&](const Placed& next) { return next.label == one.label; });
        if (const double sum = findRoomInTurn(other, drawings); sum < least - better) {
            least = sum;
            labels = other;
        } else
            for (const Placed& last : labels) settle(last.label, last.offset, last.isLed);
    }
}

namespace {

// Of a line what this view shows between the dots at its ends, of something flat what is left of a square in its plane.
// Nothing for a solid, and for what lies outside the view.
std::optional<double> shownPart(sDEObject* label, sDEObject* view)
{
    constexpr double dots = 0.15; // hide so much of it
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
    return std::hypot(to.x - from.x, to.y - from.y) - dots;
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
