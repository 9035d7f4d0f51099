// The entry points of quadrics.

#include "expressions/equation.h"
#include "quadrics/handles.h"

using namespace mk;

// Lets callers that hold sMK handles use the quadric functions of mk. A call turns its handles
// into objects with in and out, runs the matching function inside guarded or construct, and hands
// back an int for the outcome. What that int means differs between groups: it may tell a sphere
// from a plane, success from failure, or the extent of a section. Nothing is kept here between
// calls, so whatever one step leaves for the next, such as a conic or the depth of a ray, lies in
// the caller's objects.
MK_HANDLE(Quadric3, mk::Quadric3)
MK_HANDLE(QuadricParameter3, mk::SurfaceParameter)
MK_HANDLE_TEXT(QuadricParameter3, mk::SurfaceParameter)
MK_HANDLE(QuadricSubset3, mk::QuadricSubset)

int MKGetSphereDoubleCoordinates3(sMKQuadric3* quadric, double* coordinates)
{
    return guarded([&] {
        const Quadric3& surface = in(quadric);
        Vec4 x = surface.frame[3];
        if (surface.kind == Sphere)
            hnormalize(4, x.v);
        else if (surface.kind != DoublePlane)
            return -1;
        // A sphere with F3 = (2, 4, 6, 2) and radius 3 gives 1, 2, 3, 1, 3. A double plane gives
        // the four coordinates of its plane as they are stored, then 0. The array needs room for
        // five numbers and stays untouched when the answer is -1.
        for (int i = 0; i < 4; i++) coordinates[i] = x[i];
        coordinates[4] = surface.kind == Sphere ? surface.a : 0;
        return int(surface.kind == Sphere);
    });
}

int MKGetPlaneOfDegeneratedQuadric3(sMKQuadric3* quadric, sMKPlane3* plane)
{
    return construct(plane, [&] {
        const Quadric3& surface = in(quadric);
        // The kind must be tested first: only a double plane keeps plane coordinates in F3, where
        // a sphere has its centre and a cone its apex.
        return surface.kind == DoublePlane ? Plane3::fromCoordinates(surface.frame[3]) : std::nullopt;
    });
}

int MKGetPointFromQuadricParameter3(sMKQuadricParameter3* parameter, sMKQuadric3* quadric, sMKPoint3* point)
{
    return guarded([&] {
        const SurfaceParameter& place = in(parameter);
        Vec4 x;
        // Fails when the face doesn't fit the kind, such as face 6 on a sphere, or when u or v
        // lies outside -1 to 1. The point is then left alone, as it is written only after success.
        if (!in(quadric).getPointOnSurface(place.face, place.u, place.v, x.v)) return 0;
        out(point)->x = x;
        return 1;
    });
}

int MKGetParameterFromQuadricPoint3(sMKPoint3* point, sMKQuadric3* quadric, sMKQuadricParameter3* parameter)
{
    // For a sphere only the direction from the centre counts: a point at (1, 2, 4) from it gets
    // face 4, u = 0.25 and v = 0.5, whatever the radius. A double plane has no parameters here,
    // though its faces can be evaluated.
    return construct(parameter, [&] { return getQuadricParameter(in(point), in(quadric)); });
}

// ---- spheres: 1 for a sphere, 0 for the plane that it degenerates to, -1 for nothing

namespace {

int assignSphere(const std::optional<Quadric3>& result, sMKQuadric3* quadric)
{
    // The kind may be read only after assign has succeeded, since an empty result has none.
    return assign(result, out(quadric)) ? int(result->kind == Sphere) : -1;
}

} // namespace

int MKGetSphereByFourPoints3(sMKPoint3* p0, sMKPoint3* p1, sMKPoint3* p2, sMKPoint3* p3, sMKQuadric3* quadric)
{
    return guarded([&] { return assignSphere(sphereByFourPoints(in(p0), in(p1), in(p2), in(p3)), quadric); });
}

int MKGetSphereByCenterAndPoint3(sMKPoint3* center, sMKPoint3* point, sMKQuadric3* quadric)
{
    return guarded([&] { return assignSphere(sphereByCenterAndPoint(in(center), in(point)), quadric); });
}

int MKGetSphereByCenterAndRadius3(sMKPoint3* center, sMKReal* radius, sMKQuadric3* quadric)
{
    return construct(quadric, [&] { return sphereByCenterAndRadius(in(center), in(radius).value); });
}

// The equation must be a sphere's; 0 when it isn't.
int MKGetSphereByExpression3(sMKExpression* expression, sMKQuadric3* quadric)
{
    return guarded([&] {
        // Resolved before the equation is examined, so the output handle is looked at even when
        // the answer is 0.
        Quadric3* const output = out(quadric);
        const auto values = isSphere3(*mk_ccast<Expression>(expression));
        if (!values) return 0;
        // The first three values are the centre and the fourth is the radius. Here -1 means that
        // the equation is a sphere's, but its centre and radius give no quadric.
        return assign(sphereByCenterAndRadius(Point3(xyz(values->v), 1), (*values)[3]), output) ? 1 : -1;
    });
}

// ---- cones and cylinders

int MKGetConeByConicAndPoint3(sMKConic3* conic, sMKPoint3* apex, sMKQuadric3* quadric)
{
    return construct(quadric, [&] { return coneByConicAndPoint(in(conic), in(apex)); });
}

int MKGetCylinderProductOfConicByVector3(sMKConic3* conic, sMKVector3* vector, sMKQuadric3* quadric)
{
    return construct(quadric, [&] { return cylinderByConicAndVector(in(conic), in(vector).v); });
}

int MKGetCylinderProductOfConicByLine3(sMKConic3* conic, sMKLine3* line, sMKQuadric3* quadric)
{
    return construct(quadric, [&] { return cylinderByConicAndLine(in(conic), in(line)); });
}

int MKGetCylinderByAxisAndPoint3(sMKLine3* axis, sMKPoint3* point, sMKQuadric3* quadric)
{
    // The null segment stands for the whole line as axis.
    return construct(quadric, [&] { return cylinderByAxisAndPoint(in(axis), nullptr, in(point)); });
}

// A ray gives no cylinder.
int MKGetCylinderByRayAndPoint3(sMKLine3* axis, sMKLineSubset3* ray, sMKPoint3* point, sMKQuadric3* quadric)
{
    return guarded([&] {
        in(axis), in(ray), in(point), in(quadric);
        return 0;
    });
}

int MKGetCylinderBySegmentAndPoint3(sMKLine3* axis, sMKLineSubset3* segment, sMKPoint3* point, sMKQuadric3* quadric)
{
    return construct(quadric, [&] { return cylinderByAxisAndPoint(in(axis), &in(segment), in(point)); });
}

// ---- intersections and polars

int MKGetPointsByLineAndQuadric3(sMKLine3* line, sMKQuadric3* quadric, sMKPoint3* first, sMKPoint3* second)
{
    return guarded([&] { return assign(getPointsByLineAndQuadric(in(line), in(quadric)), first, second); });
}

int MKGetSteadyPointsByLineAndQuadric3(sMKLine3* line, sMKQuadric3* quadric, sMKPoint3* first, sMKPoint3* second)
{
    return guarded(
        [&] { return assign(getPointsByLineAndQuadric(in(line), in(quadric), Order::Steady), first, second); });
}

int MKGetConicByQuadricAndPlane3(sMKQuadric3* quadric, sMKPlane3* plane, sMKConic3* conic)
{
    return construct(conic, [&] { return conicByQuadricAndPlane(in(quadric), in(plane)); });
}

int MKCutConicAtBoundsOfQuadric3(sMKConic3* section, sMKQuadric3* solid, sMKConicSubset3* part)
{
    // Expects a section from MKGetConicByQuadricAndPlane3, which ignores the bounds. The int is
    // the MKExtent of what remains, not a mere success flag.
    return guarded([&] { return int(cutAtBounds(in(section), in(solid), *out(part))); });
}

int MKGetCircleByTwoSpheres3(sMKQuadric3* s1, sMKQuadric3* s2, sMKConic3* circle)
{
    return construct(circle, [&] { return getCircleByTwoSpheres(in(s1), in(s2)); });
}

int MKGetDirectedCircleByTwoSpheres3(sMKQuadric3* s1, sMKQuadric3* s2, int direction, double turn, sMKConic3* circle)
{
    // Swapping the spheres turns the way between their centres round, so their order matters once
    // a direction is given.
    return construct(circle, [&] { return getCircleByTwoSpheres(in(s1), in(s2), direction, turn); });
}

int MKGetPolarPlaneByPointAndQuadric3(sMKPoint3* point, sMKQuadric3* quadric, sMKPlane3* plane)
{
    return construct(plane, [&] { return polarPlaneByPointAndQuadric(in(point), in(quadric)); });
}

int MKGetDirectedPolarPlaneByPointAndQuadric3(sMKPoint3* point, sMKQuadric3* quadric, int direction, double turn,
                                              sMKPlane3* plane)
{
    return construct(plane, [&] { return directedPolarPlane(in(point), in(quadric), direction, turn); });
}

int MKGetPolarPointByPlaneAndQuadric3(sMKPlane3* plane, sMKQuadric3* quadric, sMKPoint3* point)
{
    return construct(point, [&] { return polarPointByPlaneAndSphere(in(plane), in(quadric)); });
}

// ---- metrics

int MKGetVolumeOfQuadric3(sMKQuadric3* quadric, sMKReal* volume)
{
    // An endless solid still has a value, LARGEST_POSITIVE; an empty result means that no volume
    // could be found.
    return guarded([&] { return measure(getVolumeOfQuadric(in(quadric)), volume); });
}

int MKGetAreaOfQuadric3(sMKQuadric3* quadric, sMKReal* area)
{
    // The base isn't counted: an upright cone with base radius 3 and height 4 has generators of
    // length 5 and gives 15 PI, not 24 PI.
    return guarded([&] { return measure(getAreaOfQuadric(in(quadric)), area); });
}

int MKGetQuadricBarycenter(sMKQuadric3* quadric, sMKQuadricSubset3* subset, sMKPoint3* center)
{
    return construct(center, [&] {
        // The subset has no influence on the centre, which is that of the whole solid.
        inOrNull(subset);
        return getBarycenterOfQuadric(in(quadric));
    });
}

// ---- picking and drawing

int MKPickPointOnQuadric3(sMKQuadric3* quadric, sMKPickingRay* ray, sMKQuadricParameter3* parameter)
{
    // The caller must set the ray's depth beforehand, as only a nearer point is accepted. With
    // depth 10, a hit at 4 lowers it to 4, and a later quadric hit at 6 fails and changes nothing
    // in the ray. So one ray can be passed over several quadrics to find the nearest. Its
    // direction must have unit length, or depths and distances are wrong.
    return guarded([&] { return in(quadric).pickPointOnSurface(ray, *out(parameter)); });
}

int MKSetToFullQuadricSubset3(sMKQuadricSubset3* subset)
{
    return guarded([&] {
        in(subset);
        return 0;
    });
}

int MKClipQuadricSubset3(sMKQuadricSubset3* subset, sMKQuadric3* quadric, sMKTransfo3* transfo)
{
    return guarded([&] {
        in(subset), in(quadric), in(transfo);
        return 0;
    });
}

int MKDiscretizeGraphicQuadric3(sMKQuadricSubset3* subset, sMKQuadric3* quadric, const MKGraphicDevice* device)
{
    // The device is a plain pointer that the body dereferences, so null has to be caught before.
    if (!device) return -1;
    return guarded([&] {
        in(subset);
        in(quadric).draw(*device);
        return 0;
    });
}
