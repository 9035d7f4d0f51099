// Figures that are built in a plane about a centre by one corner, as regular polygons are, and the polyhedra that stand
// on them. Their classes have the inputs in_plane, in_center and in_point, in this order. The corner is a point of the
// document, or a place in the plane that the user clicked; the construction then keeps it itself, without a point.
//
// Whichever corner of the figure the user drags, the figure turns and grows about its centre to follow.
#pragma once

#include "constructions/drags.h"

namespace de {

// ---------------------------------------------------------------------------------------------- the kept corner

struct Corner {
    Corner() { position.read(L"(0,0,1)"); } // files can't hold a position that is nowhere

    PlaneParameter3 position; // in the plane's own coordinates
    Vector3 arm;              // from the centre
    Point3 place;             // for computations
};

// Where the corner is now; null when it is nowhere. With a point, the arm follows the point. A kept corner goes along
// with a centre that moves in its plane, and keeps its place in a plane that moves itself.
sMKPoint3* settleCorner(Corner& corner, sMKPlane3* plane, sMKPoint3* center, sMKPoint3* point);

// The stored element of a corner that is kept, for class data with a member `corner`.
bool writeCorner(sDEObject* relation, const Corner& corner, std::wstring& text);
bool readCorner(Corner& corner, const wchar_t* text);
template <class Rep> Stored<Rep, Construction> keptCorner()
{
    return {
        names::vertex_position,
        [](sDEObject* relation, const Rep& rep, std::wstring& text) { return writeCorner(relation, rep.corner, text); },
        [](Rep& rep, const wchar_t* text) { return readCorner(rep.corner, text); }};
}

// Describes the figure by the class's key, or by another one when its corner is kept or a polygon stands for the plane.
int describeTurned(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request,
                   std::string_view withKeptCorner, std::string_view inPolygon);

// ---------------------------------------------------------------------------------------------- the tool

// For Tool::check: centre and corner lie in the plane, and neither was picked in empty space.
int isInPickedPlane(const Picks& picks);

// For Tool::text: this text while a polygon was picked that stands for its plane.
std::string_view textForPolygon(const Picks& picks, std::string_view text);

// For Tool::created: keeps a corner that was clicked on the plane itself, and drops the point that stood for it.
void keepPickedCorner(const Picks& picks, sDEObject* relation, Corner& corner);

// ---------------------------------------------------------------------------------------------- the drag

std::optional<Vec> normalOf(sMKPlane3* plane);

struct TurnedFigure {
    sDEObject* relation;
    sMKPlane3* plane;
    sMKPoint3* center;
    Corner& corner; // of which a drag changes the arm
};

// The arm of the corner that defines the figure is that of the grabbed one, turned by a fixed angle and scaled by a
// fixed factor: `along` times the grabbed arm and `across` times the one that is perpendicular to it.
struct Turn {
    Vec normal;
    double along = 1, across = 0;
    Vec corner; // the grabbed one, seen from the centre, where it was grabbed
};

// Each answers 1, 0 when there is nothing to do, and -1 on failure. The grabbed arm leads from the centre to where the
// ray below the pointer meets the plane. When the grabbed corner lies elsewhere, any arm will do that turns and grows
// with it.
int startTurn(const TurnedFigure& figure, const std::optional<Vec>& grabbed, Turn& turn);
int followTurn(const TurnedFigure& figure, const std::optional<Vec>& grabbed, const Turn& turn);

// Nothing when the ray doesn't meet the plane before the viewer. `corner` is that of the turn.
std::optional<Vec> armBelow(const TurnedFigure& figure, const DEPickVector& ray, const Vec& corner);
inline int followTurn(const TurnedFigure& figure, const DEPickVector& ray, const Turn& turn)
{
    return followTurn(figure, armBelow(figure, ray, turn.corner), turn);
}

} // namespace de
