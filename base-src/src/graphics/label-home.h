// What a view shows around its labels, and to what of it a label belongs.
#pragma once

#include "graphics/label-place.h"

#include "zyvde-vectors.h"

#include <vector>

namespace de {

// A line, or the border of a polygon or of a face, as a view shows it: to the right, upwards and into the depth.
using Outline = std::vector<Vec>;

// All but what runs towards the viewer.
std::vector<Stretch> linesOf(const Outline& outline);

// Within these sides?
bool isIn(const std::vector<Stretch>& sides, const DELabelOffset& place);

// Whether the line is drawn on these faces, and not before them.
bool isDrawnOn(const Outline& line, const std::vector<Outline>& faces);

// Where the name of a point stands, or will stand once it has one.
std::optional<DELabelOffset> placeOfName(sDEObject* view, sDEObject* object);

bool isAmong(const std::vector<Stretch>& lines, const Stretch& line);

// Unless the line is there already: faces share their edges.
void addLine(const Stretch& line, std::vector<Stretch>& lines);

// A sphere, cone or cylinder as the view shows it, which bulges towards the viewer.
struct Round {
    sDEObject* object;
    Outline outline, disc; // the disc at which its inside would be seen, if it has one
    bool isSeenThrough;
    std::vector<Outline> rims; // of a cone or cylinder, one of which may be its tip
};

// The figure without its labels.
struct Drawn {
    explicit Drawn(sDEObject* view);

    std::vector<DELabelOffset> points;
    std::optional<DELabelOffset> origin; // to which nobody refers a length or an angle
    std::vector<Outline> faces;
    std::vector<Outline> covers;              // of these, those through which nothing is seen
    std::vector<Outline> sheets;              // and figures of their own: polygons, and what is picked out of a solid
    std::vector<Outline> walls;               // and those of solids
    std::vector<Outline> paintedWalls;        // but for solids of edges only
    std::vector<std::vector<Outline>> solids; // each with its walls, but for those of edges only
    std::vector<Round> rounds;                // of these, spheres, cones and cylinders
    std::vector<Outline> circles;             // whole ones that lie there by themselves
    std::vector<Outline> segments;            // and what the view shows of lines
    std::vector<Stretch> lines;               // these and the sides of faces, but for those behind a face
    std::vector<Stretch> faint;               // which count only for the number of one of them
    std::vector<Stretch> arcs;                // of circles, loci and rims, in pieces, but for those behind a face
    std::vector<Stretch> marks;               // the arcs of angles, near which a length is still a length
    std::vector<Stretch> given;               // the border of the ground and the axes, which nobody measures
    std::vector<Stretch> distances;           // the arrows of these
    std::vector<Stretch> raised;              // of these, those above what they measure
    std::vector<Box> texts;                   // the words of text boxes, which lie over the view

    bool hasFaceAt(const DELabelOffset& place) const;
    bool hasWallAt(const DELabelOffset& place) const;
    bool isCovered(const DELabelOffset& place, double depth) const;
    bool hasCircleAround(const DELabelOffset& place) const;
    // Whether the place is in this circle, and nothing stands before it.
    bool isOpenIn(const Outline& circle, const DELabelOffset& place) const;
    // Whether one of these faces is seen there: no cover is in front of it, and no cut has taken it away.
    bool showsAt(const DELabelOffset& place, const std::vector<Outline>& these) const;
    // Whether one of them is there, seen or not.
    static bool isOn(const std::vector<Outline>& these, const DELabelOffset& place);
    // Whether a wall through which one sees them is in front of them.
    bool isVeiled(const DELabelOffset& place, const std::vector<Outline>& these) const;
    // Whether a part of what is there is a figure of its own, like half a sheet or one side of a box. A volume can only
    // be that of another solid.
    bool hasSmallerFaceAt(const DELabelOffset& place, const std::vector<Outline>& these, bool isVolume) const;
    // Whether these are the walls of a hidden solid, of which several parts are seen.
    bool isInParts(const std::vector<Outline>& these) const;
};

// One that is marked.
struct Angle {
    DELabelOffset corner, first, last; // where its arc begins and ends
    DELabelOffset middle;              // of the arc

    double reach() const { return std::hypot(middle.x - corner.x, middle.y - corner.y); } // of the arc
    bool has(const DELabelOffset& place) const;
    bool hasWithinArc(const DELabelOffset& place) const;
    Box beyondArc(Box box, double gap) const;
};
// Nothing unless it is the number of one.
std::optional<Angle> findAngle(sDEObject* label, sDEObject* view, const DELabelOffset& middle);

// Whether only its edges are shown.
bool isBare(sDEObject* object);

// What a label belongs to: a point, or one of these.
struct Home {
    DELabelOffset place; // where one looks for the label
    bool isSurface = false;
    int power = 0;                   // of the centimetres in its number
    std::vector<Outline> faces = {}; // of a polygon or solid
    std::optional<Stretch> line = {};
    std::optional<Angle> angle = {};
    std::vector<Stretch> rim = {}; // of a circle or an arc, in pieces, for its numbers

    // Whether this is in the angle, on the faces or beside the line.
    bool has(const DELabelOffset& other, const Drawn& drawn) const;
    double distanceTo(const Box& box) const;
    // How far from where one looks for it a label would be.
    double wayTo(const Box& box) const;
};

// Nothing for a result, which belongs to no place.
std::optional<Home> homeOf(sDEObject* label, sDEObject* view, const Drawn& drawn);

} // namespace de
