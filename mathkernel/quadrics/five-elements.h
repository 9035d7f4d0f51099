#pragma once
// What conics of the plane and of space have in common that are given by five points or five tangents.

#include "linear/systems.h"
#include "quadrics/conic-charts.h"
#include <array>

namespace mk {

// Visits the triples of five things in their order until one answers true.
template <class Visit> bool findTriple(Visit visit)
{
    for (int i = 0; i < 3; i++)
        for (int j = i + 1; j < 4; j++)
            for (int k = j + 1; k < 5; k++)
                if (visit(i, j, k)) return true;
    return false;
}

// The order in which the first three collinear points come first; nothing when no three points are collinear.
template <class Point, class AreCollinear>
std::optional<std::array<int, 5>> findCollinearPoints(const std::array<Point, 5>& points, AreCollinear areCollinear)
{
    std::array<int, 5> order;
    const bool found = findTriple([&](int i, int j, int k) {
        order = {i, j, k};
        for (int n = 0, count = 3; n < 5; n++)
            if (n != i && n != j && n != k) order[count++] = n;
        return areCollinear(points[i], points[j], points[k]);
    });
    return found ? std::optional(order) : std::nullopt;
}

// The shape and frame of the lines through the three collinear points and through the two others. `meet` gives the
// common point of two lines.
template <class Conic, class Point, class Meet> std::optional<Conic>
linesThroughFivePoints(const std::array<Point, 5>& points, const std::array<int, 5>& order, Meet meet)
{
    const auto at = [&](int i) -> const Point& { return points[order[i]]; };
    if (arePointsEqual(at(0), at(1)) || arePointsEqual(at(0), at(2)) || arePointsEqual(at(1), at(2))) return {};
    const auto first = lineByTwoPoints(at(0), at(1)), second = lineByTwoPoints(at(3), at(4));
    if (!first || !second || isPointOnLine(at(3), *first) || isPointOnLine(at(4), *first)) return {};
    const auto common = meet(*first, *second);
    if (!common) return {};
    Conic conic;
    conic.shape = LinePair;
    conic.frame[0] = common->x;
    conic.frame[1] = at(arePointsEqual(at(0), *common) ? 1 : 0).x;
    conic.frame[2] = at(3).x;
    return conic;
}

// The points where five lines touch their conic, by Brianchon's theorem.
template <class Point, class Line, class Meet>
std::optional<std::array<Point, 5>> contactsOfFiveLines(const std::array<Line, 5>& lines, Meet meet)
{
    std::array<Point, 5> corners, contacts;
    for (int i = 0; i < 5; i++) {
        const auto corner = meet(lines[i], lines[(i + 1) % 5]);
        if (!corner) return {};
        corners[i] = *corner;
    }
    for (int i = 0; i < 5; i++) {
        const auto corner = [&](int n) { return corners[(i + n) % 5]; };
        const auto d1 = lineByTwoPoints(corner(0), corner(3)), d2 = lineByTwoPoints(corner(1), corner(4));
        const auto common = d1 && d2 ? meet(*d1, *d2) : std::nullopt;
        const auto d3 = common ? lineByTwoPoints(*common, corner(2)) : std::nullopt;
        const auto contact = d3 ? meet(lines[i], *d3) : std::nullopt;
        if (!contact) return {};
        contacts[i] = *contact;
    }
    return contacts;
}

} // namespace mk
