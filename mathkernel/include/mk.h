// The math kernel as everybody sees it: handles, the records that cross its border, and the prototypes of its entry
// points. Only the kernel itself and its tests call these functions by name; all others go through MKFunctionTable.
#pragma once

#define MK_EXPORT __attribute__((visibility("default")))

struct sDEConsole;

struct sMKCircleArcParameter3;
struct sMKComplex;
struct sMKConic2;
struct sMKConic3;
struct sMKConicParameter2;
struct sMKConicParameter3;
struct sMKConicSubset2;
struct sMKConicSubset3;
struct sMKExpression;
struct sMKLine1;
struct sMKLine2;
struct sMKLine3;
struct sMKLineParameter1;
struct sMKLineParameter2;
struct sMKLineParameter3;
struct sMKLineSubset1;
struct sMKLineSubset2;
struct sMKLineSubset3;
struct sMKMatrix2;
struct sMKMatrix3;
struct sMKNet3;
struct sMKNetFoldingContext3;
struct sMKPlane2;
struct sMKPlane3;
struct sMKPlaneParameter2;
struct sMKPlaneParameter3;
struct sMKPlaneSubset2;
struct sMKPlaneSubset3;
struct sMKPoint1;
struct sMKPoint2;
struct sMKPoint3;
struct sMKPolygonParameter3;
struct sMKPolyhedron3;
struct sMKPolyhedronParameter3;
struct sMKPolyhedronSubset3;
struct sMKQuadric3;
struct sMKQuadricParameter3;
struct sMKQuadricSubset3;
struct sMKQuaternion;
struct sMKReal;
struct sMKTransfo1;
struct sMKTransfo2;
struct sMKTransfo3;
struct sMKVector2;
struct sMKVector3;

// A sink of text; the pieces that it is given form the text.
struct sMKOutStream {
    void (*putString)(void* context, const wchar_t* text, int length);
    void* context;
};

// A number as people write it: (a + b * sqrt(c)) / d. Rational numbers have b = c = 0.
struct MKRealApproximation {
    int a, b, c, d;
};

enum MKAngleUnit { MK_NO_ANGLE, MK_DEGREES, MK_RADIANS };

// The unit of a value: an angle, or powers of centimetres and seconds.
struct MKUnits {
    int angle;
    int length;
    int time;
};

// {n/d}: the regular polygon with n corners that joins every d-th; {0, 0} for none.
struct MKRegularPolygonSymbol {
    int n;
    int d;
};
// The largest n d of a regular polygon. Its sides meet about as often, and damaged files ask for polygons that would
// never be finished.
inline constexpr double MK_LARGEST_REGULAR_POLYGON = 1000;

// A ray sent from a view into the figure. `origin` and `direction` point to 3 doubles each, the direction of unit
// length; when a line of the plane is picked, `origin` points to the 2 coordinates of the picked place and `direction`
// is not read. `distance` is the largest distance that still counts (points only) and receives the distance found,
// `depth` receives the place along the ray. A quadric is only picked in front of the depth that the ray already has, so
// that one ray offered to several of them finds the nearest.
struct sMKPickingRay {
    const double* origin;
    const double* direction;
    double distance;
    double depth;
};

enum MKGraphicDeviceFlag { MK_DEVICE_POINTS = 1, MK_DEVICE_CURVES = 2, MK_DEVICE_SURFACES = 4 };
enum MKGraphicDeviceCommand { MK_BEGIN_PRIMITIVE = 1, MK_END_PRIMITIVE = 2, MK_VERTEX = 3 };

// What the vertices between a begin and its end stand for.
enum MKPrimitiveKind {
    MK_POINTS = 1,
    MK_SEGMENTS = 2, // pairs of points
    MK_TRIANGLES = 3,
    MK_BEZIER_ARCS = 4, // start, end and middle control point
    MK_QUADRANGLES = 5, // which no device draws
    MK_CUBICS = 6,      // groups of four control points
    MK_BEZIER_CONE = 7, // a cubic and an apex
    MK_BEZIER_FRUSTUM = 8,
    MK_SPHERE = 9,
    MK_STRIP = 10, // a curve, as one vertex that holds all its pieces
    MK_CONE = 11,
    MK_CYLINDER = 12,
    MK_POLYLINE = 13,
    MK_PRIMITIVE_KIND_COUNT
};

// One step of a drawing. It and what it points to live only during the call of the device.
struct MKGraphicDeviceData {
    int command;         // an MKGraphicDeviceCommand
    int kind;            // begin: an MKPrimitiveKind; vertex: its flags
    int id;              // begin: a number chosen by the sender, else 0
    const double* point; // vertex: homogeneous world coordinates
    const double* tex;   // vertex: coordinates along a curve or on a surface, null for points
};

// Where the kernel draws: it sends begin, the vertices and end of one primitive after the other.
struct MKGraphicDevice {
    double reserved[3]; // the device's own
    int flags;          // MKGraphicDeviceFlag: what the device accepts
    void (*process)(void* user, const MKGraphicDeviceData* data);
    void* user;
};

// How much is left of a curve that was cut off.
enum MKExtent { MK_NOTHING, MK_PART, MK_WHOLE };

// What a ray can pick: corners and edges of polygons and nets, and the first or last face of a net that it passes. The
// faces of a net hide the edges behind them, unless any edge will do.
enum MKElementKind { MK_CORNER = 1, MK_EDGE = 2, MK_FACE = 3, MK_FARTHEST_FACE = 4, MK_ANY_EDGE = 5 };

// One corner, edge or face of a net; element is -1 for a face as a whole.
struct sMKNetElement {
    int face;
    int element;
};

// A hinge of a net as the folding tool picks and turns it.
struct sMKNetFoldingEdge {
    int face;
    int edge;
    int twinFace;
    int twinEdge;
    double angle;
    double restAngle;
    double position;
    double distance;
    double start[4];
    double end[4];
    double normal[3];
};

// The name of a reference polyhedron: 1 to 24.
struct MKReferencePolyhedronSymbol {
    int id;
};

#define MK_ENTRY(result, name, arguments) MK_EXPORT result name arguments;
#define MK_MISSING(result, name, arguments)
extern "C" {
#include "mk_entries.def"
// The one function of the kernel that has no slot in the table.
MK_EXPORT int MKGetPolarLineAtInfinity3(sMKLine3* line, sMKLine3* polar);
}
#undef MK_ENTRY
#undef MK_MISSING
