// gstyle: a graphic object that is never drawn and lends its attributes to others.

#include "zyvde-class.h"

#include "zyvde-base.h"

using namespace names;

namespace de {

namespace {

// The numbers of styles as named objects, so that documents refer to them by name.
#define CONSTANT(name, number) "<int><id>" #name "</id><value>" #number "</value></int>"
constexpr char styleDefFile[] = "<zyv_objects>" //
    CONSTANT(no_point_style, 0)                 //
    CONSTANT(sphere_point_style, 1)             //
    CONSTANT(cube_point_style, 2)               //
    CONSTANT(diamond_point_style, 3)            //
    CONSTANT(no_curve_style, 0)                 //
    CONSTANT(solid_curve_style, 1)              //
    CONSTANT(dash_curve_style, 2)               //
    CONSTANT(dot_curve_style, 3)                //
    CONSTANT(dash_dot_curve_style, 4)           //
    CONSTANT(no_surface_style, 0)               //
    CONSTANT(solid_surface_style, 1)            //
    CONSTANT(small_dot_surface_style, 2)        //
    CONSTANT(large_dot_surface_style, 3)        //
    CONSTANT(small_hole_surface_style, 4)       //
    CONSTANT(large_hole_surface_style, 5)       //
    CONSTANT(small_hatch_surface_style, 6)      //
    CONSTANT(large_hatch_surface_style, 7)      //
    "</zyv_objects>";
#undef CONSTANT

int loadConstants(ObjectOrClass, sDEObject* owner)
{
    const OwnedTree tree(DEParseTreeRepFromString(styleDefFile, sizeof styleDefFile - 1));
    return tree && owner && DEParseObjectElements(tree.get(), owner, nullptr) >= 0 ? 0 : -1;
}

// Nobody links to a default style. It is active all the same, so that it hears of changes in its attributes.
const Class<> gstyle_class{
    .id = gstyle,
    .parent = gobject,
    .graphics = 0xffff,
    .birth = DEDefined | DEActive,
    .messages = {{query_accept_attribute,
                  [](const DEQueryAcceptAttribute& query) { return query.attribute == graphic_layers ? 0 : passOn; }},
                 {load_application_constants, loadConstants}},
};

} // namespace

DE_REGISTRATION(Gstyle, gstyle_class)

} // namespace de
