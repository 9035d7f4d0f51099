// What the objects of a figure have in common. Such an object holds kernel objects; the construction that computes it
// lets the kernel write into them, marks the object defined and tells its observers. A class's file holds the rest:
//
//     struct Line { Line3 handle; };
//     int image(sMKTransfo3* transfo, const Line& from, Line& to) { return image(transfo, from.handle, to.handle); }
//
//     const Class<Line> line3_class{
//         .id = line3, .parent = gobject, .graphics = DECurveStyle | ...,
//         .stored = {{value, field<&Line::handle>, Value}},
//         .shared = {&constructed_answers},
//         .messages = {{apply_transfo3, applyTransfo<line3, Line>}, ...},
//     };
#pragma once

#include "zyvde-class.h"
#include "zyvde-geometry3.h"
#include "zyvde-vectors.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace de {

// ---------------------------------------------------------------------------------------------- attributes

inline constexpr unsigned point_graphics = DEPointStyle | DEPointSize | DEPointColor | DELayer | DEGraphicState;
inline constexpr unsigned curve_graphics =
    DECurveStyle | DECurveRadius | DECurveColor1 | DECurveObject | DELayer | DEGraphicState;
inline constexpr unsigned surface_graphics = DECurveStyle | DECurveRadius | DECurveColor1 | DESurfaceStyle |
                                             DESurfaceThickness | DESurfaceColor1 | DESurfaceObject | DELayer |
                                             DEGraphicState;

// A member that stays as it is when the object takes over another one's value.
template <class T> struct NotCopied {
    T value{};
    NotCopied() = default;
    NotCopied(T initial) : value(initial) {}
    NotCopied(const NotCopied&) = delete;
    NotCopied& operator=(const NotCopied&) { return *this; }
};

// ---------------------------------------------------------------------------------------------- kinds of objects

// A class with several kinds of objects keeps the kind as `type`. An object in the description of a tool stands for the
// kinds that the tool takes; it keeps them as `subtypes`, a bit for each.
using Subtypes = NotCopied<unsigned>;

template <int classId, class Rep> bool acceptsSubtype(const Rep& rep, sDEObject*& candidate)
{
    const Rep* other = isA(candidate, classId) ? repOf<Rep>(candidate, classId) : nullptr;
    return other && other->type >= 0 && other->type < 32 && rep.subtypes.value >> other->type & 1;
}

// The stored element that gives the subtypes by their names. It is read from prepared files and never written.
template <class Rep, const auto& names> int readSubtypes(Rep& rep, const wchar_t* text)
{
    unsigned read = 0;
    if (!text) return 0;
    const bool valid = DEParseBitset(text, nullptr, static_cast<int>(std::size(names)), names, &read) >= 0;
    rep.subtypes.value = valid ? read : ~0u;
    return valid;
}

// Answers get_text_facet for "type" with the name of the kind; the first name stands for all others.
int showType(const DETextFacetRequest& request, const std::wstring& name);
template <const auto& names, class Rep> int showTypeOf(const Rep& rep, const DETextFacetRequest& request)
{
    const bool hasName = rep.type > 0 && rep.type < static_cast<int>(std::size(names));
    return showType(request, names[hasName ? rep.type : 0]);
}

// ---------------------------------------------------------------------------------------------- constructions

// A figure's object lies where its construction says, can be mapped, and leaves a trace when it is constructed.
extern const SharedAnswers constructed_answers;

int hasRelation(sDEObject* object);

// ---------------------------------------------------------------------------------------------- images

#define DE_KERNEL_IMAGE(Name)                                                                                          \
    inline int image(sMKTransfo3* transfo, const Name##3 & from, Name##3 & to)                                         \
    {                                                                                                                  \
        return mk().MKGet##Name##Image3(transfo, from, to);                                                            \
    }
DE_KERNEL_IMAGE(Point)
DE_KERNEL_IMAGE(Vector)
DE_KERNEL_IMAGE(Line)
DE_KERNEL_IMAGE(Plane)
DE_KERNEL_IMAGE(Conic)
DE_KERNEL_IMAGE(Quadric)
#undef DE_KERNEL_IMAGE

// Answers apply_transfo3 with `image(transfo, from, to)` for the class's data, which answers as the kernel does: 1 when
// there is an image, 0 when there is none, -1 on failure.
template <int classId, class Rep> int applyTransfo(const Rep& from, const DEApplyTransfo3& request)
{
    if (!isA(request.target, classId)) return 0;
    Rep* to = repOf<Rep>(request.target, classId);
    return to && request.transfo ? std::max(image(request.transfo, from, *to), -1) : -1;
}

// Inversions turn lines and circles into circles, planes and spheres into spheres; the one through the centre becomes a
// line or a plane, which the kernel keeps as a circle or sphere of its own kind. Both answer apply_inversion3.
template <class Shape> int invertIntoCircle(const DEApplyInversion3& request, Shape* shape,
                                            int (*MKFunctionTable::*invert)(sMKPoint3*, sMKReal*, Shape*, sMKConic3*))
{
    DEConic3Info image{};
    if (!isA(request.target, names::conic3)) return 0;
    if (DEProcessMessage(request.target, names::get_conic3_info, &image) <= 0 ||
        (mk().*invert)(request.center, request.factor, shape, image.conic) != 1 ||
        mk().MKGetPlaneOfConic3(image.conic, image.plane) < 0)
        return -1;
    image.type = DECircle;
    return DEProcessMessage(request.target, names::set_conic3_info, &image) > 0 ? 1 : -1;
}

template <class Shape> int invertIntoSphere(const DEApplyInversion3& request, Shape* shape,
                                            int (*MKFunctionTable::*invert)(sMKPoint3*, sMKReal*, Shape*, sMKQuadric3*))
{
    DEQuadric3Info image{};
    if (!isA(request.target, names::quadric3)) return 0;
    if (DEProcessMessage(request.target, names::get_quadric3_info, &image) <= 0 ||
        (mk().*invert)(request.center, request.factor, shape, image.quadric) < 0)
        return -1;
    image.type = DESphere;
    return DEProcessMessage(request.target, names::set_quadric3_info, &image) > 0 ? 1 : -1;
}

// ---------------------------------------------------------------------------------------------- drawing

// A working copy for drawing, made when it is first needed and then kept, since every frame asks every object. Copies
// of the object make their own.
template <class Kind> class Scratch {
  public:
    Scratch() = default;
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) { return *this; }
    Kind& get() const { return value_ ? *value_ : value_.emplace(); }

  private:
    mutable std::optional<Kind> value_;
};

template <class Shape> struct Drawn;
#define DE_DRAWN(Name)                                                                                                 \
    template <> struct Drawn<sMK##Name##3> {                                                                           \
        using Subset = sMK##Name##Subset3;                                                                             \
        static constexpr auto fill = &MKFunctionTable::MKSetToFull##Name##Subset3;                                     \
        static constexpr auto clip = &MKFunctionTable::MKClip##Name##Subset3;                                          \
        static constexpr auto draw = &MKFunctionTable::MKDiscretizeGraphic##Name##3;                                   \
    };
DE_DRAWN(Line)
DE_DRAWN(Plane)
DE_DRAWN(Conic)
DE_DRAWN(Quadric)
#undef DE_DRAWN

// What lies in the volume of a part of a shape, or of the whole shape when `part` is null.
template <class Shape, class Subset = typename Drawn<Shape>::Subset>
int clipTo(sMKTransfo3* volume, Shape* shape, std::type_identity_t<Subset>* part, std::type_identity_t<Subset>* visible)
{
    using Kind = Drawn<Shape>;
    const MKFunctionTable& kernel = mk();
    const int taken = part ? (kernel.*KernelKind<Subset>::copy)(part, visible) : (kernel.*Kind::fill)(visible);
    return taken < 0 ? -1 : (kernel.*Kind::clip)(visible, shape, volume);
}

// Draws what the view shows of a part of a shape, or of the whole shape when `part` is null. `volume` is the device's
// clipTransfo for curves and bounded surfaces, its clipTransfo2 for unbounded ones.
template <class Shape, class Subset = typename Drawn<Shape>::Subset>
int drawVisible(const DEGraphicDevice& device, Shape* shape, std::type_identity_t<Subset>* part, sMKTransfo3* volume,
                const Scratch<Owned<Subset>>& scratch)
{
    Subset* visible = scratch.get();
    if (clipTo(volume, shape, part, visible) < 0) return -1;
    return (mk().*Drawn<Shape>::draw)(visible, shape, &device.kernel) < 0 ? -1 : 0;
}

// A primitive that an object sends to the device itself: begins here, ends with its scope.
class Primitive {
  public:
    Primitive(const MKGraphicDevice& device, MKPrimitiveKind kind, int id = 0) : device_(device)
    {
        send({MK_BEGIN_PRIMITIVE, kind, id, nullptr, nullptr});
    }
    ~Primitive() { send({MK_END_PRIMITIVE, 0, 0, nullptr, nullptr}); }
    Primitive(const Primitive&) = delete;

    // The point is homogeneous; `along` places the vertex on a curve.
    void vertex(const double* point, int flags = 0, const double* along = nullptr)
    {
        send({MK_VERTEX, flags, 0, point, along});
    }

  private:
    void send(const MKGraphicDeviceData& data) { device_.process(device_.user, &data); }
    const MKGraphicDevice& device_;
};

// ---------------------------------------------------------------------------------------------- texts

// Answers get_text_facet for "eqn" with what `append(text, precision)` writes, or with the owner's text for an
// undefined object. `append` answers as the kernel does, or `passOn`.
template <class Append>
int showEquation(sDEObject* object, const DETextFacetRequest& request, const wchar_t* undefinedText, Append append)
{
    if (!request.facet || !request.out) return -1;
    if (request.facet != std::wstring_view(L"eqn")) return passOn;
    std::wstring text;
    if (!isDefined(object))
        appendStringValue(object, undefinedText, text);
    else {
        text = L"<zvsex>";
        if (const int status = append(text, std::min(15, request.precision)); status < 0) return status;
        text += L"</zvsex>";
    }
    return answerTextFacet(request, text);
}

// ---------------------------------------------------------------------------------------------- measures

// The kernel point of a point that an object fills, defined or not; null for anything else.
sMKPoint3* pointToFill(sDEObject* point);

// Answers of lines, segments, rays and vectors. They measure to each other; what is reduced to a point has the length
// 0.
int computeDistanceOfLines(sDEObject* object, const DEComputeDistance3& request);
int getShownEndsOfLine(sDEObject* object, DEShownEnds& shown);
int findShownEnds(sMKLine3* line, sMKLineSubset3* part, DEShownEnds& shown);
int computeLengthOfLine(sDEObject* object, const DEComputeLength3& request);
int getDilationFactorOfLines(sDEObject* object, const DEGetDilationFactor3& request);

// Writes the ratio of two measures: 1, 0 when one of them is zero, -1 when one can't be taken. `measure(real)` answers
// 1 when it has written a measure.
template <class Own, class Other> int dilationFactor(sMKReal* factor, Own measureOwn, Other measureOther)
{
    const Real own, other;
    if (measureOwn(own) != 1 || measureOther(other) != 1) return -1;
    double a = 0, b = 0;
    if (mk().MKGetRealDoubleValue(own, &a) < 0 || mk().MKGetRealDoubleValue(other, &b) < 0) return -1;
    if (mk().MKIsRealZero(own) || mk().MKIsRealZero(other)) return 0;
    return mk().MKSetRealDoubleValue(a / b, factor) < 0 ? -1 : 1;
}

// Answers query_length3_target and query_area3_target, which also ask what the measure is called.
int offerMeasure(bool hasMeasure, sDEOutStream* out, const wchar_t* name);

// Answers compute_length3, compute_area3 and compute_volume3 with a function of the kernel and what it measures.
template <class Request, class Function, class... Parts>
int measure(const Request& request, Function function, const Parts&... parts)
{
    return request.result ? (mk().*function)(parts..., request.result) : -1;
}

// ---------------------------------------------------------------------------------------------- defining points

// The points as an array of handles, which lives as long as they do.
inline sMKPoint3** handlesOf(const std::vector<Point3>& points)
{
    static_assert(sizeof(Point3) == sizeof(sMKPoint3*));
    return points.empty() ? nullptr : reinterpret_cast<sMKPoint3**>(const_cast<Point3*>(points.data()));
}
void copyPoints(int count, sMKPoint3* const* from, std::vector<Point3>& to);
int imageOfPoints(sMKTransfo3* transfo, const std::vector<Point3>& from, std::vector<Point3>& to);

// The text of several points is the text of one after the other.
void writePoints(const std::vector<Point3>& points, std::wstring& text);
bool readPoints(const wchar_t* text, std::vector<Point3>& points);

// 1 when there is a mean, 0 when one of the points is at infinity.
int getMean(const std::vector<Point3>& points, sMKPoint3* mean);

// Markers at every `step`-th point that the view shows.
void drawMarkers(const DEGraphicDevice& device, const std::vector<Point3>& points, size_t step = 1);

// The engine's count of changes when a plane3 was made. No other plane has the same, and later ones have more.
long long birthOfPlane(sDEObject* plane);

} // namespace de
