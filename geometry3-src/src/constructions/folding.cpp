// The construction that opens a polyhedron, to be folded and unfolded. It keeps how far the hinges are open, and folds
// a copy of the polyhedron anew whenever that changes.

#include "constructions/folding.h"
#include "places/vectors.h"

using namespace names;

namespace de {

namespace {

constexpr double first_opening = 0.1; // enough to see that it can be opened

// The number of the face that stays where it is.
int fixedFace(const DEPolynet3Info& solid, const Folding& folding)
{
    sMKNetElement face{folding.fixed.value_or(-1), -1};
    const bool isFound = folding.fixed && mk().MKFindNetElement3(solid.handle, MK_FACE, &face) > 0 &&
                         face.face < mk().MKGetNetNFaces(solid.handle);
    return isFound ? face.face : mk().MKGetNetReferenceFace3(solid.handle);
}

// Finds the hinges of the polyhedron as it is now. All open as the first one did.
int layOut(const DEPolynet3Info& solid, const Folding& folding)
{
    double opening = first_opening;
    if (mk().MKGetNetFoldingContextFirstFixedFace3(folding.context, &opening) < 0) opening = first_opening;
    const int fixed = fixedFace(solid, folding);
    return mk().MKGetNetFoldingContextFromFace3(solid.handle, fixed, opening, folding.context) > 0 ? 1 : -1;
}

// The hinges follow a polyhedron that gets other faces; those that were stored with another polyhedron, or with other
// numbers for its faces, are found anew.
int fold(const DEPolynet3Info& solid, DEPolynet3Info& net, const Folding& folding)
{
    const auto operate = [&] {
        return mk().MKSetNetFoldingContextMappingFromFaceMapping3(net.handle, -1, folding.context) > 0 &&
               mk().MKOperateNetFoldingContext3(folding.context, net.handle) > 0;
    };
    net.type = DEFoldedPolynet;
    return isConvexSolid(solid) && mk().MKCopyNet3(solid.handle, net.handle) >= 0 &&
           mk().MKSetNetReferenceFace3(net.handle, fixedFace(solid, folding)) > 0 &&
           (operate() || (layOut(solid, folding) > 0 && operate()));
}

// A solid opens on its lowest face, whatever it was built from: the walls of a house don't hang from the roof.
std::optional<int> floorOf(sMKNet3* solid)
{
    const Point3 corner;
    std::vector<double> heights; // of the middles of the faces
    for (int face = 0; face < mk().MKGetNetNFaces(solid); ++face) {
        double sum = 0;
        int count = 0;
        for (; mk().MKGetNetVertex3(solid, face, count, corner) > 0; ++count) sum += placeOf(corner).value_or(Vec{}).z;
        heights.push_back(sum / count);
    }
    const int lowest = static_cast<int>(std::ranges::min_element(heights) - heights.begin());
    if (lowest == mk().MKGetNetReferenceFace3(solid)) return {};
    sMKNetElement name{lowest, -1};
    mk().MKNameNetElement3(solid, MK_FACE, &name);
    return name.face;
}

int reset(sDEObject* relation, const Folding& folding)
{
    DEPolynet3Info solid{};
    return getPolynet3Info(inputOf(relation, {in_polynet, 0}), &solid) ? layOut(solid, folding) : -1;
}

// The next computation does it.
int repair(sDEObject* relation, const Folding&)
{
    if (!inputOf(relation, {out_polynet, 0}, false)) return 0;
    DEScheduleOperate(relation);
    return 1;
}

Tool pickSolid()
{
    return {.help = {"net_of_x"},
            .created =
                [](const Picks& picks, std::span<sDEObject* const> objects) {
                    DEPolynet3Info solid{};
                    auto* folding = repOf<Folding>(objects[0], picks.construction.id);
                    if (!folding || !getPolynet3Info(picks[0], &solid)) return;
                    folding->fixed = floorOf(solid.handle);
                    layOut(solid, *folding);
                },
            .events = DE_ACCEPT_POINTER | DE_ACCEPT_PICKED_OBJECT};
}

bool writeFixedFace(const Folding& folding, std::wstring& text)
{
    if (folding.fixed) text += std::to_wstring(*folding.fixed);
    return folding.fixed.has_value();
}

bool readFixedFace(Folding& folding, const wchar_t* text)
{
    int face = 0;
    const bool isFace = readText(text, face);
    folding.fixed = isFace ? std::optional(face) : std::nullopt;
    return isFace || !text;
}

const Construction folding_row{
    .id = polynet_free_folding_from_polynet3,
    .key = "pfffp",
    .in = {{in_polynet, isConvexSolid}},
    .out = {{out_polynet, polynet3}},
    .compute = fold,
    .tool = pickSolid(),
    .moves = {0},
};

const Class<Folding, Construction> folding_class{
    .id = 0,
    .stored = {{folding_state, field<&Folding::context>}, {position, writeFixedFace, readFixedFace}},
    .messages = {{get_folding_context,
                  [](const Folding& folding, sMKNetFoldingContext3*& context) { context = folding.context; }},
                 {reset_folding_context, reset},
                 {compatibility_repair_folding_context, repair},
                 {process_manipulator_input, foldByPointer},
                 {query_manipulator_accepted_events, DE_ACCEPT_POINTER | DE_ACCEPT_DRAG | DE_ACCEPT_PICKED_OBJECT}},
};

} // namespace

int registerFoldingConstructions()
{
    return registerConstruction(folding_row, folding_class);
}

} // namespace de
