// A conic in a plane of space: a circle, an ellipse, a parabola, a hyperbola, or one or two lines. Its construction
// computes it whenever a document is opened, so the conic itself isn't stored.

#include "objects/implicit-objects.h"
#include "objects/value-object.h"

using namespace names;

namespace de {

namespace {

struct Conic {
    Conic3 conic;
    Plane3 plane;
    std::optional<ConicSubset3> part; // what a cone or cylinder has of a section that runs over its rim
    int type = DEUndefinedConic;
    Subtypes subtypes{~0u};
    Scratch<ConicSubset3> visible;
};

constexpr const wchar_t* ConicSubtypesBitNames[] = {L"undefined", L"circular", L"ellipse", L"parabola", L"hyperbola",
                                                    L"two_lines", L"one_line", L"circle",  L"general"};
constexpr const wchar_t* type_names[] = {L"conic3",     L"circular3",        L"ellipse3",        L"parabola3",
                                         L"hyperbola3", L"two_lines_conic3", L"one_line_conic3", L"circle3"};

int isCircle(const Conic& rep)
{
    return rep.type == DECircle || rep.type == DECircularConic;
}

bool isClosed(const Conic& rep)
{
    return !rep.part && (isCircle(rep) || rep.type == DEEllipse);
}

void getInfo(const Conic& rep, DEConic3Info& info)
{
    info = {rep.conic, rep.plane, rep.type, static_cast<int>(rep.subtypes.value)};
}

sMKConicSubset3* partOf(const Conic& rep)
{
    return rep.part ? static_cast<sMKConicSubset3*>(*rep.part) : nullptr;
}

void getSubconicInfo(const Conic& rep, DESubconic3Info& info)
{
    info.conic = rep.conic;
    info.subset = partOf(rep);
    info.conicType = rep.type;
    info.type = DEUndefinedSubconic;
    info.allowedSubtypes = static_cast<int>(rep.subtypes.value);
}

int setSubconicInfo(Conic& rep, const DESubconic3Info& info)
{
    rep.type = info.conicType;
    if (!info.subset)
        rep.part.reset();
    else
        (rep.part ? *rep.part : rep.part.emplace()) = info.subset;
    return mk().MKGetPlaneOfConic3(rep.conic, rep.plane) < 0 ? -1 : 1;
}

int image(sMKTransfo3* transfo, const Conic& from, Conic& to)
{
    if (image(transfo, from.conic, to.conic) < 0 || image(transfo, from.plane, to.plane) < 0) return -1;
    to.type = from.type;
    to.part = from.part;
    return 1;
}

int applyInversion(const Conic& rep, const DEApplyInversion3& request)
{
    if (isA(request.target, conic3) && !isCircle(rep)) return -1;
    return invertIntoCircle<sMKConic3>(request, rep.conic, &MKFunctionTable::MKGetCircleImageByInversion3);
}

int draw(sDEObject* object, const Conic& rep, const DEGraphicDevice& device)
{
    if (!isDefined(object)) return 0;
    return drawVisible<sMKConic3>(device, rep.conic, partOf(rep), device.clipTransfo, rep.visible);
}

int getCenter(const Conic& rep, sDEObject* target)
{
    sMKPoint3* center = pointToFill(target);
    if (!center) return -1;
    if (!isCircle(rep)) return 0;
    return mk().MKGetCenterOfConic3(rep.conic, center) < 0 ? -1 : 1;
}

int getDilationFactor(const Conic& rep, const DEGetDilationFactor3& request)
{
    DEConic3Info other{};
    if (rep.type != DECircle) return 0;
    if (!request.other || DEProcessMessage(request.other, get_conic3_info, &other) != 1) return -1;
    const auto radiusOf = [](sMKConic3* conic) {
        return [=](sMKReal* radius) { return mk().MKGetRadiusOfCircle3(conic, radius); };
    };
    return dilationFactor(request.factor, radiusOf(rep.conic), radiusOf(other.conic));
}

const Class<Conic> conic3_class{
    .id = conic3,
    .parent = gobject,
    .graphics = curve_graphics,
    .stored = {{allowed_subtypes, false, readSubtypes<Conic, ConicSubtypesBitNames>}},
    .shared = {&constructed_answers},
    .messages =
        {{get_conic3_info, getInfo},
         {set_conic3_info, [](Conic& rep, const DEConic3Info& info) { rep.type = info.type; }},
         {get_subconic3_info, getSubconicInfo},
         {set_subconic3_info, setSubconicInfo},
         {check_subtype, acceptsSubtype<conic3, Conic>},
         {get_primitive_dimension, DECurvePrimitive},
         {get_label_relation_class, label_of_conic3},
         {render_graphic3, draw},
         {get_text_facet, showTypeOf<type_names, Conic>},
         {create_implicit_objects, createImplicit<places_on_conics>},
         {apply_transfo3, applyTransfo<conic3, Conic>},
         {apply_inversion3, applyInversion},
         {query_inversion3_target, [](const Conic& rep) { return isCircle(rep) ? conic3 : 0; }},
         {query_length3_target,
          [](const Conic& rep, sDEOutStream* out) { return offerMeasure(isClosed(rep), out, L"circumference"); }},
         {query_area3_target,
          [](const Conic& rep, sDEOutStream* out) { return offerMeasure(isClosed(rep), out, L"enclosed_area"); }},
         {compute_length3,
          [](const Conic& rep, const DEComputeLength3& request) {
              return measure(request, &MKFunctionTable::MKGetLengthOfConic3, rep.conic);
          }},
         {compute_area3,
          [](const Conic& rep, const DEComputeMeasure3& request) {
              return measure(request, &MKFunctionTable::MKGetAreaOfConic3, rep.conic);
          }},
         {query_get_barycenter, isCircle},
         {get_barycenter, getCenter},
         {query_define_dilation_factor, [](const Conic& rep) { return rep.type == DECircle; }},
         {get_dilation_factor, getDilationFactor}},
};

} // namespace

DE_REGISTRATION(Conic3, conic3_class)

} // namespace de
