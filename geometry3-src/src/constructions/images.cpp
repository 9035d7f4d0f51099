// Images by reflections, translations, dilations, rotations and inversions. The construction finds the mapping; the
// object writes its own image, since only it knows what it consists of.

#include "frame/construction.h"

#include "zyvde-vectors.h"

using namespace names;

namespace de {

namespace {

using MK = MKFunctionTable;

// ---------------------------------------------------------------------------------------------- mappings

int map(sDEObject* object, sMKTransfo3* transfo, sDEObject* image)
{
    DEApplyTransfo3 request{transfo, image};
    return DEProcessMessage(object, apply_transfo3, &request);
}

template <class Mirror, int (*MK::*reflection)(Mirror*, sMKTransfo3*)>
int reflect(sDEObject* object, Mirror* mirror, sDEObject* image, Transfo3& transfo)
{
    return (mk().*reflection)(mirror, transfo) > 0 ? map(object, transfo, image) : 0;
}

// Along a vector, or from one point to another.
int translate(sDEObject* object, Optional<sMKVector3> vector, Optional<sMKPoint3> from, Optional<sMKPoint3> to,
              sDEObject* image, Transfo3& transfo, Vector3& way)
{
    const bool hasWay =
        from && to ? mk().MKGetVectorByTwoPoints3(from, to, way) > 0 : vector && mk().MKCopyVector3(vector, way) >= 0;
    return hasWay && mk().MKGetTranslationByVector3(way, transfo) > 0 ? map(object, transfo, image) : 0;
}

// By a number, or in the ratio of one object's size to another's.
int dilate(sDEObject* object, sDEObject* center, Optional<sMKReal> factor, Optional<sDEObject> sized,
           Optional<sDEObject> unit, sDEObject* image, Transfo3& transfo, Real& ratio)
{
    if (!factor) {
        DEGetDilationFactor3 request{center, unit, ratio};
        if (!sized || !isA(unit, DEGetClass(sized)) || DEProcessMessage(sized, get_dilation_factor, &request) != 1)
            return 0;
        factor.handle = ratio;
    }
    sMKPoint3* point = getMKPoint3(center);
    if (!point) return 0;
    if (mk().MKGetDilationByCenterAndFactor3(point, factor, transfo) > 0) return map(object, transfo, image);
    // All shrinks to the centre when the factor is 0. Of a vector the null vector is left, with which sums go on.
    double matrix[16] = {}, *to = matrix + 12;
    return isA(object, vector3) && mk().MKGetPointDoubleCoordinates3(point, to) >= 0 && !isZero(to[3]) &&
                   mk().MKSetTransfoDoubleMatrix3(matrix, transfo) >= 0
               ? map(object, transfo, image)
               : 0;
}

struct Rotation {
    int orientation = 0; // 1 or -1: turned the right-handed way about the axis or against it
    Transfo3 transfo;
};

int rotateByAngle(sDEObject* object, sMKLine3* axis, const Number& angle, sDEObject* image, Rotation& rep)
{
    return rep.orientation && mk().MKGetRotationByAxisAndAngle3(axis, angle.value, angle.units.angle == MK_RADIANS,
                                                                rep.orientation < 0, rep.transfo) > 0
               ? map(object, rep.transfo, image)
               : 0;
}

int rotateByPoints(sDEObject* object, sMKLine3* axis, sMKPoint3* from, sMKPoint3* to, sDEObject* image,
                   Transfo3& transfo)
{
    return mk().MKGetRotationByAxisAndPoints3(axis, from, to, transfo) > 0 ? map(object, transfo, image) : 0;
}

// ---------------------------------------------------------------------------------------------- inversions

int invert(sDEObject* object, sMKPoint3* center, sMKReal* factor, sDEObject* image)
{
    DEApplyInversion3 request{factor, center, image};
    return DEProcessMessage(object, apply_inversion3, &request);
}

int invertInSphere(sDEObject* object, const DEQuadric3Info& sphere, sDEObject* image, Point3& center, Real& power)
{
    double place[5]; // and the radius
    return sphere.type == DESphere && mk().MKGetSphereDoubleCoordinates3(sphere.quadric, place) == 1 &&
                   mk().MKSetPointDoubleCoordinates3(place, center) >= 0 &&
                   mk().MKSetRealDoubleValue(place[4] * place[4], power) >= 0
               ? invert(object, center, power, image)
               : 0;
}

// ---------------------------------------------------------------------------------------------- what can be mapped

bool canBeMapped(sDEObject* object)
{
    return DEProcessMessage(object, query_transfo3_target, nullptr) > 0;
}

int classOfInverse(sDEObject* object)
{
    return DEProcessMessage(object, query_inversion3_target, nullptr);
}

bool canBeInverted(sDEObject* object)
{
    return classOfInverse(object) > 0;
}

bool hasSize(sDEObject* object)
{
    return DEProcessMessage(object, query_define_dilation_factor, nullptr) > 0;
}

// ---------------------------------------------------------------------------------------------- particulars

template <int attribute> bool lacks(sDEObject* relation)
{
    return !DEGetAttributeElement(relation, attribute, 0);
}

// The text depends on how the mapping is given.
template <bool (*isOther)(sDEObject* relation), const auto& otherKey>
int describeEither(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    return describe(relation, construction, request, isOther(relation) ? otherKey : construction.key);
}
constexpr std::string_view translation_by_points = "oibttp3", dilation_by_ratio = "oibdto3",
                           rotation_backwards = "oibaaair3";

bool turnsBackwards(sDEObject* relation)
{
    const Rotation* rep = repOf<Rotation>(relation, object_image_by_axis_and_angle_rotation3);
    return rep && rep->orientation < 0;
}

void chooseOrientation(const Picks& picks, std::span<sDEObject* const> objects)
{
    if (Rotation* rep = repOf<Rotation>(objects[0], picks.construction.id))
        rep->orientation = picks.holds(DE_MODIFIER_ALT) ? -1 : 1;
}

// ---------------------------------------------------------------------------------------------- the tools

// The inputs of translations and dilations, which can be given in two ways: by their numbers in the table.
enum TranslationInput { TranslatedObject, Way, WayFrom, WayTo };
enum DilationInput { DilatedObject, DilationCenter, Factor, LastPickedSize, FirstPickedSize };

// Who points at a face that was picked out means the solid there, as at any other face.
bool standsForSolid(const Picks& picks, sDEObject* entry)
{
    sDEObject* solid = solidOfFace(entry);
    return solid && std::ranges::count(picks.below(), solid) > 0;
}

// Who clicks the ground means a place on it, or the mirror. Nobody moves it. A face is a mirror for what was picked
// before.
bool canBeMeant(const Picks& picks, int place, sDEObject* entry)
{
    if (standsForSolid(picks, entry)) return place != 0 && picks[0];
    return place != 0 || !isA<plane3>(entry) || DEGetControllingRelation(entry);
}

bool isEitherWay(const Picks& picks, int place, sDEObject* entry)
{
    if (place == Way) return !picks.picked(WayFrom);
    return place == TranslatedObject ? canBeMeant(picks, place, entry) : !picks.picked(Way);
}

bool isEitherFactor(const Picks& picks, int place, sDEObject* entry)
{
    if (standsForSolid(picks, entry)) return false;
    switch (place) {
    case Factor: return !picks.picked(FirstPickedSize);
    case FirstPickedSize: return !picks.picked(Factor);
    case LastPickedSize: return picks[FirstPickedSize] && isA(entry, DEGetClass(picks[FirstPickedSize]));
    default: return canBeMeant(picks, place, entry);
    }
}

void showWay(const Picks& picks)
{
    if (picks.hovers() && picks.picked(WayTo))
        picks.preview(vector_by_two_points3, {picks.picked(WayFrom), picks.picked(WayTo)});
}

// Whether the mapping leaves it where it is: the mirror, axis or centre itself, and what was built on it.
bool staysInPlace(sDEObject* object, sDEObject* fixed)
{
    return !areDistinct(object, fixed) || isFoundOn(object, fixed);
}

// The user doesn't mean the mirror that stands in front of a solid, but the solid.
int hasImageElsewhere(const Picks& picks)
{
    if (!picks[0] || !picks[1] || !staysInPlace(picks[0], picks[1])) return 1;
    const bool isInMirror = hasPlane(picks[1]) && picks[0] != picks[1] && !isA<plane3>(picks[0]);
    return isInMirror ? picks.refuse("own_image") : 0;
}

int arePointsOffTheAxis(const Picks& picks)
{
    if (!hasImageElsewhere(picks)) return 0;
    for (const int point : {2, 3})
        if (picks[1] && picks[point] && isFoundOn(picks[point], picks[1])) return picks.refuse("on_line");
    return 1;
}

// ---------------------------------------------------------------------------------------------- the classes

const std::vector<Result> image_of_same_class = {
    {out_object, 0, 1, [](sDEObject* object) { return DEGetClass(object); }}};
const std::vector<Result> inverse = {{out_object, 0, 1, classOfInverse}};
const Role mapped_object = {in_object, canBeMapped}, inverted_object = {in_object, canBeInverted};

// The object is the last to take an entry: a point is a centre before it is something to reflect.
const Tool reflecting{.help = {"reflect_in_x", "reflect_x"},
                      .then = {"in_x", "x"},
                      .order = {1, 0},
                      .check = hasImageElsewhere,
                      .fits = canBeMeant};

const Construction images[] = {
    {.id = object_image_by_point_reflection3,
     .key = "oibpr3",
     .in = {mapped_object, {in_center, isA<point3>}},
     .out = image_of_same_class,
     .compute = reflect<sMKPoint3, &MK::MKGetPointReflectionByCenter3>,
     .tool = reflecting,
     // A point reflection leaves nothing but its centre where it is.
     .messages = {{get_objects_on, listInputOn<1, 0>}}},

    {.id = object_image_by_line_reflection3,
     .key = "oiblr3",
     .in = {mapped_object, {in_line, hasLine}},
     .out = image_of_same_class,
     .compute = reflect<sMKLine3, &MK::MKGetLineReflectionByAxis3>,
     .tool = reflecting,
     .on = {common_objects}},

    {.id = object_image_by_plane_reflection3,
     .key = "oibplr3",
     .in = {mapped_object, {in_plane, hasPlane}},
     .out = image_of_same_class,
     .compute = reflect<sMKPlane3, &MK::MKGetPlaneReflectionByPlane3>,
     .tool = reflecting,
     .on = {common_objects}},

    {.id = object_image_by_translation3,
     .key = "oibt3",
     .in = {mapped_object, {in_vector, isA<vector3>, 1, true}, {in_points, isA<point3>, 2, true}},
     .out = image_of_same_class,
     .compute = translate,
     .tool = {.help = {"translate_by_x", "translate_from_x", "", "translate_x"},
              .then = {"by_x", "from_x", "to_x", "x"},
              .order = {Way, WayFrom, WayTo, TranslatedObject},
              .repeats = true,
              .fits = isEitherWay,
              .complete =
                  [](const Picks& p) { return p.picked(TranslatedObject) && (p.picked(Way) || p.picked(WayTo)); },
              .preview = showWay},
     .messages = {{get_text_facet, describeEither<lacks<in_vector>, translation_by_points>}}},

    {.id = object_image_by_dilation3,
     .key = "oibd3",
     .in = {mapped_object,
            {in_center, isA<point3>},
            {in_factor, isFinite, 1, true},
            {in_ratio_objects, hasSize, 2, true}},
     .out = image_of_same_class,
     .compute = dilate,
     .tool = {.help = {"dilate_from_x", "dilate_in_the_ratio_of_x", "", "dilate_by_x", "dilate_x"},
              .then = {"from_x", "in_the_ratio_of_x", "and_x", "by_x", "x"},
              .order = {DilationCenter, FirstPickedSize, LastPickedSize, Factor, DilatedObject},
              .repeats = true,
              .check = hasImageElsewhere,
              .fits = isEitherFactor,
              .complete = [](const Picks& p) { return p.count() == (p.picked(Factor) ? 3 : 4); }},
     .messages = {{get_text_facet, describeEither<lacks<in_factor>, dilation_by_ratio>}}},

    {.id = object_image_by_axis_and_points_rotation3,
     .key = "oibaapr3",
     .in = {mapped_object, {in_axis, hasLine}, {in_points, isA<point3>, 2}},
     .out = image_of_same_class,
     .compute = rotateByPoints,
     .tool = {.help = {"rotate_around_x", "rotate_with_x_as_first_point", "", "rotate_x"},
              .then = {"around_x", "with_x_as_first_point", "with_x_as_second_point", "x"},
              .order = {1, 2, 3, 0},
              .repeats = true,
              .check = arePointsOffTheAxis,
              .fits = canBeMeant},
     .on = {common_objects}},

    {.id = object_image_by_center_and_factor_inversion3,
     .key = "oibcfi3",
     .in = {inverted_object, {in_center, isA<point3>}, {in_factor, isFinite}},
     .out = inverse,
     .compute = invert,
     .tool = {.help = {"inverse_from_x", "inverse_by_x", "inverse_x"},
              .then = {"from_x", "by_x", "x"},
              .order = {1, 2, 0},
              .repeats = true,
              .fits = canBeMeant}},

    {.id = object_image_by_reference_sphere_inversion3,
     .key = "oibrsi3",
     .in = {inverted_object, {in_sphere, isSphere}},
     .out = inverse,
     .compute = invertInSphere,
     .tool = {.help = {"inverse_by_x", "inverse_x"},
              .then = {"by_x", "x"},
              .order = {1, 0},
              .check = hasImageElsewhere,
              .fits = canBeMeant}},
};

const Construction rotation_by_angle = {
    .id = object_image_by_axis_and_angle_rotation3,
    .key = "oibaaar3",
    .in = {mapped_object, {in_axis, hasLine}, {in_angle, isFinite}},
    .out = image_of_same_class,
    .compute = rotateByAngle,
    .tool = {.help = {"rotate_around_x", "rotate_with_x_as_angle", "rotate_x"},
             .then = {"around_x", "with_x_as_angle", "x"},
             .order = {1, 2, 0},
             .repeats = true,
             .check = hasImageElsewhere,
             .fits = canBeMeant,
             .created = chooseOrientation},
    .on = {common_objects},
    .messages = {{get_text_facet, describeEither<turnsBackwards, rotation_backwards>}}};

const Class<Rotation, Construction> rotation_class{.id = 0, .stored = {{orientation, field<&Rotation::orientation>}}};

} // namespace

int registerImageConstructions()
{
    return registerConstructions(images) & registerConstruction(rotation_by_angle, rotation_class);
}

} // namespace de
