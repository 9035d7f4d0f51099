// The geometry module as its classes and the other modules see it: the records that geometric objects exchange, and the
// functions that read them. Handles in a record belong to the object that gave it: a construction lets the kernel write
// into them in place, and sends back the words that are not handles.
#pragma once

#include "zyvde-base.h"
#include "zyvde-geometry3-names.h"

#include <cmath>

// ---------------------------------------------------------------------------------------------- picking

inline constexpr double DE_PICKING_DISTANCE3 = 0.3;
inline constexpr double DE_PICKING_LAMBDA3 = 200.0;
// A hit on a line or a plane counts when it lies before the viewer and not farther than this.
inline constexpr double DE_MAX_PICKING_DEPTH3 = 1000.0;

namespace de {
// There, a hair's breadth on the screen would be a hand's breadth in height, also at the border of a view.
inline bool isFromAbove(const DEPickVector& ray)
{
    constexpr double lean = 0.17; // ten degrees
    return std::hypot(ray.direction[0], ray.direction[1]) < lean;
}
} // namespace de

// ---------------------------------------------------------------------------------------------- values of objects

enum DESublineType {
    DEUndefinedSubline,
    DEPointSubline, // a segment whose ends coincide
    DESegment,
    DERay,
    DEGeneralSubline, // also a whole line
    DEVector,
    DENullVector
};

struct DESubline3Info {
    sMKLine3* line;
    sMKLineSubset3* subset; // null for a whole line
    int type;               // a DESublineType
    int subtypes;           // types that a prototype accepts, a bit for each
    int count;
    sMKPoint3** points; // a segment's ends, the first one first
};

enum DESubplaneType {
    DEUndefinedSubplane,
    DEHalfPlane,
    DESector,
    DETriangle,
    DEConvexPolygon,
    DEGeneralPolygon,
    DEGeneralSubplane, // also a whole plane
    DECollapsedPolygon // its corners lie on one line: it has an area of 0, and no plane
};

struct DESubplane3Info {
    sMKPlane3* plane;
    sMKPlaneSubset3* subset; // null for a whole plane
    int type;                // a DESubplaneType
    int subtypes;
    MKRegularPolygonSymbol symbol;
};

enum DEConicType {
    DEUndefinedConic,
    DECircularConic,
    DEEllipse,
    DEParabola,
    DEHyperbola,
    DETwoLinesConic,
    DEOneLineConic,
    DECircle,
    DEGeneralConic
};

struct DEConic3Info {
    sMKConic3* conic;
    sMKPlane3* plane;
    int type; // a DEConicType
    int subtypes;
};

enum DESubconicType { DEUndefinedSubconic, DECircleArc };

// Of a piece of a conic; a whole conic answers too, without a subset.
struct DESubconic3Info {
    sMKConic3* conic;
    sMKConicSubset3* subset;
    int conicType; // a DEConicType when a whole conic answers, else 0
    int type;      // a DESubconicType
    int allowedSubtypes;
    int nPoints;
    sMKPoint3** points; // a circle arc's start, a point that it passes, and its end
};

enum DEQuadricType {
    DEGeneralQuadric,
    DECone, // between its apex and its base
    DECylinder,
    DEBoundedCylinder,
    DESphere,
    DEOnePlaneQuadric = 6
};

struct DEQuadric3Info {
    sMKQuadric3* quadric;
    int type; // a DEQuadricType
    sMKLine3* axis;
    sMKLineSubset3* subset; // of the axis
    sMKPoint3* vertex;
    sMKPlane3* plane; // of the base
};

enum DEPolynetType {
    DEGeneralPolynet,
    DEFlatPolynet,
    DETetrahedron,
    DEBox,
    DEConvexPolynet,
    DEConcavePolynet,
    DEFoldedPolynet
};

struct DEPolynet3Info {
    int type; // a DEPolynetType
    sMKNet3* handle;
    MKReferencePolyhedronSymbol symbol;
};

struct DEPolynet3FoldingInfo {
    sMKNet3* net;
    sMKNetFoldingContext3* foldingContext;
    sDEObject* relation;
};

struct DEVector3Info {
    sMKVector3* vec;
    sMKPoint3* pt;
    sMKLine3* line;
    sMKLineSubset3* subset;
    int type; // DEVector or DENullVector
};

struct DEDistanceMark3Info {
    double startPoint[3], endPoint[3], offset[3];
};

struct DEAngleMark3Info {
    int mode; // 0 an arc, else the corner of a right angle
    double firstPoint[3], middlePoint[3], lastPoint[3];
};

// ---------------------------------------------------------------------------------------------- free points

// How a free point in space is placed: on the vertical line through a reference point, or on the horizontal plane
// through it; on whole and half units only, if wished.
struct DEFpisCreationInfo {
    double x, y, z;
    int vertical;
    int snap;
};

// What a view shows while a point is placed in space: a piece of the ground below it, and where it can go.
struct DEPointHint3Info {
    double point[3] = {0, 0, 0};
    double radius = 5;
};
struct DEArrowHint3Info {
    double point[3] = {0, 0, 0};
    double direction[3] = {0, 0, 1};
};

// ---------------------------------------------------------------------------------------------- views

// The data of a drag that turns or zooms a view begins with this. The view shares such a drag between the two relations
// that steer it, and tells each before every step who took the one before, and how far a pixel reaches in the middle of
// the picture.
enum DEViewHandler { DENoViewHandler = -1, DELensHandler, DECrystalBallHandler };
struct DEViewDrag {
    int previousHandler = DENoViewHandler;
    double unitsPerPixel = 0.025;
};

// ---------------------------------------------------------------------------------------------- questions to objects

struct DEApplyTransfo3 {
    sMKTransfo3* transfo;
    sDEObject* target;
};

struct DEApplyInversion3 {
    sMKReal* factor;
    sMKPoint3* center;
    sDEObject* target;
};

struct DEComputeLength3 {
    sMKReal* result;
};

enum DEComputationMethod { DEGeometricMethod, DEAlgebraicMethod };

struct DEComputeMeasure3 { // compute_area3, compute_volume3
    int method;
    sMKReal* result;
};

struct DEComputeDistance3 {
    sDEObject* other;
    sMKPoint3 *anchor, *otherAnchor; // the nearest points
    sMKReal* result;
};

struct DEGetDilationFactor3 {
    sDEObject* center;
    sDEObject* other;
    sMKReal* factor;
};

struct DEFreeTranslateRoots {
    sDEObjectStream* roots; // objects to move
};

struct DEOutputBelongsTo {
    sDEObject *output, *object;
};

enum DEFreeTranslateKind { DEFreeMove, DEMoveAlongLine, DEMoveInPlane };

// How an object may move with a selection.
struct DEQueryFreeTranslate {
    double direction[3];
    double secondDirection[3];
    int kind;               // a DEFreeTranslateKind
    sDEObject* boundObject; // a point that can't follow every such move, and must take the drag itself
};

// ---------------------------------------------------------------------------------------------- functions

namespace de {

// What the kernel computes with: null, or 0, for an object that is undefined or not of a fitting class.
DE_EXPORT sMKPoint3* getMKPoint3(sDEObject* object);
DE_EXPORT sMKLine3* getMKLine3(sDEObject* object);
DE_EXPORT sMKPlane3* getMKPlane3(sDEObject* object);
DE_EXPORT sMKConic3* getMKConic3(sDEObject* object);
DE_EXPORT int getSubline3Info(sDEObject* object, DESubline3Info* info);
DE_EXPORT int getSubplane3Info(sDEObject* object, DESubplane3Info* info);
DE_EXPORT int getSubconic3Info(sDEObject* object, DESubconic3Info* info);
DE_EXPORT int getPolynet3Info(sDEObject* object, DEPolynet3Info* info);
DE_EXPORT int getPolynet3FoldingInfo(sDEObject* object, DEPolynet3FoldingInfo* info);
DE_EXPORT sDEObject* getSupportPlane(sDEObject* object);

// How a drag is limited. Each fills the record and answers 1, or answers 0.
DE_EXPORT int getLineTranslationConstraint(sDEObject* support, DEQueryFreeTranslate* record);
DE_EXPORT int getPlaneTranslationConstraint(sDEObject* support, DEQueryFreeTranslate* record);
DE_EXPORT int limitToPlane(sMKPlane3* plane, DEQueryFreeTranslate* record);

DE_EXPORT int isPickedObjectImplicit(DEProcessConstructorInput* input);
DE_EXPORT int getEditCoordinatesThresholdValue(sDEObject* object, double* value);
DE_EXPORT int isFreePointRelation(sDEObject* relation);
DE_EXPORT int instanciateRealLabel(DEProcessConstructorInput* input, sDEObject* relation, sDEObject* real,
                                   sDEObject* object, int labelKey);

// Coordinates and equations as text, appended.
DE_EXPORT void appendPointCoordinates(std::wstring& text, const double* point, int precision, bool exact,
                                      wchar_t decimalSeparator, wchar_t coordinateSeparator, bool editable);
DE_EXPORT void appendPlaneEquation(std::wstring& text, const double* plane, int precision, bool exact,
                                   wchar_t decimalSeparator);
DE_EXPORT void appendLineEquation(std::wstring& text, const double* line, int precision, bool exact,
                                  wchar_t decimalSeparator);
DE_EXPORT void appendSphereEquation(std::wstring& text, const double* center, double radius, int precision, bool exact,
                                    wchar_t decimalSeparator);

// What is known by construction to lie on two objects, and which of their computed intersections exist already.
DE_EXPORT int sameNumericalObjects(sDEObject* a, sDEObject* b);
DE_EXPORT int getCommonObjects(sDEObject* a, sDEObject* b, std::vector<sDEObject*>& common);
// The relation that computes them may have `later_points`, which take the place of none.
DE_EXPORT int undefineKnownIntersectionPoints(sDEObject* a, sDEObject* b, int stride, int count, double* points,
                                              bool* defined, sDEObject* relation = nullptr);

} // namespace de
