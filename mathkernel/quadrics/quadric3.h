#pragma once
// Spheres, cones and cylinders, and the planes that they degenerate to.
//
// A quadric is described in a frame of four homogeneous points F0 to F3: a sphere by its centre F3 and its radius, a
// cone by a conic through F0, F1, F2 and its apex F3, which lies at infinity for a cylinder.

#include "quadrics/conic3.h"

namespace mk {

enum QuadricKind { // the numbers are known to callers of the kernel
    NoQuadric = -1,
    Sphere = 0,
    Cone = 2,        // or cylinder
    DoublePlane = 5, // one plane counted twice
};

class Quadric3 final : public Object {
  public:
    // Whoever writes these must call `updateSecondaryFields`.
    int kind = NoQuadric;

    // A sphere: F3 its centre, the others unused. A cone: F0, F1, F2 the frame of its conic, F3 the apex. A double
    // plane: F0 a point, F1 and F2 directions, F3 the coordinates of the plane.
    Vec4 frame[4]{};
    double a = 0, b = 0, c = 0; // a sphere's radius a; the coefficients of a cone's conic, a and b being positive
    bool deriveBounds = false;  // the bounds of a cone follow from its conic

    // The planes between which a cone or cylinder is shown: that of its base, and the other end.
    Vec4 bounds[2] = {{0, 0, 0, 1}, {0, 0, 0, 1}};

    // The symmetric matrix Q of the points X with X . Q X = 0.
    Vec4 matrix[4]{};

    // Rebuilds the matrix and, where they are derived, the bounds. False when the fields don't make a quadric.
    bool updateSecondaryFields();

    // The matrix times a point: its polar plane.
    Vec4 polar(const Vec4& x) const
    {
        return {dot(matrix[0], x), dot(matrix[1], x), dot(matrix[2], x), dot(matrix[3], x)};
    }
    std::optional<Conic3> getBaseConic() const; // of a cone or cylinder

    // The point at a parameter of one of the 23 faces, at unit length.
    bool getPointOnSurface(int face, double u, double v, double* point) const;
    bool pickPointOnSurface(sMKPickingRay* ray, SurfaceParameter& parameter) const;
    void draw(const MKGraphicDevice& device) const;
};

// The part of a quadric that is drawn. It is always the whole: devices cut what a view doesn't show.
class QuadricSubset final : public Object {};

// Turns points into the coordinates of a cone's frame: those in the frame of its conic of the place where their
// generator meets the conic's plane, and their share of the apex, which follows from how far they lie off this plane.
class ConeFrame {
  public:
    ConeFrame(const Conic3& base, const Vec4& apex) : base_(base), apex_(apex), height_(base.toFrame(apex)[3]) {}

    // A flat cone has its apex in the plane of its conic, and points have no coordinates.
    bool isFlat() const { return isZero(height_); }

    Vec4 operator()(const Vec4& point) const
    {
        const double share = base_.toFrame(point)[3] / height_;
        Vec4 x = base_.toFrame(point - share * apex_);
        x[3] = share;
        return x;
    }

  private:
    const Conic3& base_;
    Vec4 apex_;
    double height_;
};

// The place of a point of a sphere or cone. Of other points only the direction from the centre counts, or the
// generator.
std::optional<SurfaceParameter> getQuadricParameter(const Point3& point, const Quadric3& quadric);

void serialize(std::wostream& out, const SurfaceParameter& parameter);
bool parse(TextReader& reader, SurfaceParameter& parameter);

// ---- constructions (quadric-constructions.cpp). Spheres may degenerate to a plane: look at the kind of the result.

std::optional<Quadric3> sphereByFourPoints(const Point3& p0, const Point3& p1, const Point3& p2, const Point3& p3);
std::optional<Quadric3> sphereByCenterAndPoint(const Point3& center, const Point3& point);
std::optional<Quadric3> sphereByCenterAndRadius(const Point3& center, double radius);
std::optional<Quadric3> coneByConicAndPoint(const Conic3& conic, const Point3& apex);
std::optional<Quadric3> cylinderByConicAndVector(const Conic3& conic, const Vec3& vector);
std::optional<Quadric3> cylinderByConicAndLine(const Conic3& conic, const Line3& line);
// About a whole line, or about a segment of it.
std::optional<Quadric3> cylinderByAxisAndPoint(const Line3& axis, const CurveSubset* segment, const Point3& point);

// The image under a projective matrix (4x4, column-major); spheres stay spheres.
std::optional<Quadric3> apply(const double* matrix, const Quadric3& quadric);

// ---- intersections and polars (quadric-intersections.cpp)

std::optional<CommonPoints> getPointsByLineAndQuadric(const Line3& line, const Quadric3& quadric,
                                                      Order order = Order::AlongLine);
std::optional<Conic3> conicByQuadricAndPlane(const Quadric3& quadric, const Plane3& plane);
// What a cone or cylinder has of such a section, which is that of the endless surface.
MKExtent cutAtBounds(const Conic3& section, const Quadric3& solid, CurveSubset& part);
// With a direction, 1 or -1, it is seen along the way from the first centre to the second, or against it, and begins
// where the frame of planeByPointAndNormal does.
std::optional<Conic3> getCircleByTwoSpheres(const Quadric3& s1, const Quadric3& s2, int direction = 0, double turn = 0);
std::optional<Plane3> polarPlaneByPointAndQuadric(const Point3& point, const Quadric3& quadric);
// The same plane as seen from one side of the quadric, or from the other when `direction` is -1. Places on it are
// counted from the contact or, when the point lies beside the quadric, from its foot.
std::optional<Plane3> directedPolarPlane(const Point3& point, const Quadric3& quadric, int direction, double turn);
std::optional<Point3> polarPointByPlaneAndSphere(const Plane3& plane, const Quadric3& sphere);

// ---- metrics (quadric-metrics.cpp)

// Volume and curved surface of a sphere, a cone over its base, or a cylinder between its bounds. LARGEST_POSITIVE for
// what has no end.
std::optional<double> getVolumeOfQuadric(const Quadric3& quadric);
std::optional<double> getAreaOfQuadric(const Quadric3& quadric);
std::optional<Point3> getBarycenterOfQuadric(const Quadric3& quadric);

} // namespace mk
