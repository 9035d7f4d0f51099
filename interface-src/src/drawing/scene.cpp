// Painting and picking a 3D view.
//
// 1. The objects of the view's layers draw themselves into a device, which makes triangles of them.
// 2. A picture takes three passes: surfaces; what lies behind them, faded; then the points and curves in front.
// 3. A pick hands the triangles near the pointer to the selection buffer, object by object.

#include "device.h"
#include "document/document.h"
#include "gl.h"
#include "pick.h"
#include "workspace.h"

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- what is shown

bool belongsInView(sDEObject* object, sDEObject* shownIn)
{
    if (!isA(object, gobject) || isA(object, gstyle)) return false;
    if (hasState(object, DENoDisplay) && !hasState(object, DEHighlighted)) return false;
    sDEObject* own =
        DEGetClass(object) == glabel ? DEGetAttributeElement(DEGetControllingRelation(object), in_view, 0) : nullptr;
    return (!own || own == shownIn) &&
           DEProcessMessage(DEGetOwner(object), replay_construction_rendering_object_filter, object);
}

// The newest first: where two things coincide, the one that is drawn first stays.
Objects objectsOf(sDEObject* shownIn, const DEViewAttributes& attributes)
{
    sDEObject* owner = DEGetOwner(shownIn);
    Objects all = askObject(owner, get_active_view) == shownIn ? documentSet(owner, DEPulsingSet) : Objects{};
    for (sDEObject* shown : std::span(attributes.layers, attributes.nLayers))
        std::ranges::copy(usersOf(shown), std::back_inserter(all));

    std::vector<std::pair<long long, sDEObject*>> sorted;
    for (sDEObject* object : all)
        if (belongsInView(object, shownIn)) sorted.emplace_back(DEGetID(object) ? DEGetID(object) : LLONG_MIN, object);
    std::ranges::sort(sorted);
    all.clear();
    for (const auto& [order, object] : sorted)
        if (all.empty() || all.back() != object) all.push_back(object);
    return all;
}

// The label of a number shares its state.
unsigned stateOf(sDEObject* object)
{
    constexpr int shared = DESelected | DEHighlighted | DEGrayed | DEConstInput | DELocked | DEPulsing;
    int bits = DEGetObjectStateBits(object, shared | DENoDisplay | DENoPicking);
    if (isA(object, glabel))
        if (sDEObject* shown = getLabelTarget(object); isA(shown, real) || isA(shown, expression))
            bits |= DEGetObjectStateBits(shown, shared);
    return bits;
}

unsigned ignoredBits(unsigned flags, const DEViewValues& values)
{
    return (flags & DE_RENDER_NO_HIGHLIGHT ? DEHighlighted | DEPulsing : 0) |
           (flags & DE_RENDER_NO_SELECTION ? DESelected | DEConstInput : 0) |
           (flags & DE_RENDER_NO_LOCKS || !values.showLocked ? unsigned{DELocked} : 0);
}

// ---------------------------------------------------------------------------------------------- painting

DELightValues lightOf(sDEObject* shownIn, const wchar_t* name, float diffuse, float specular)
{
    DELightValues values{{0, 0, 1, 0}, {0, 0, 0, 1}, {diffuse, diffuse, diffuse, 1}, {specular, specular, specular, 1}};
    DEProcessMessage(memberNamed(shownIn, name), get_light_value, &values);
    return values;
}

bool isSurface(sDEObject* object)
{
    return DEProcessMessage(DEDereference(object), get_primitive_dimension, nullptr) == DESurfacePrimitive;
}

// Hidden parts show only where a surface lies in front of them, and to find that out costs far less than to draw them.
// For squares of the screen this keeps how near the nearest surface is there, or nearer.
class Cover {
  public:
    explicit Cover(const Camera& camera)
        : camera_(camera),
          columns_(camera.viewport.width / side + 1),
          rows_(camera.viewport.height / side + 1),
          nearest_(size_t(columns_) * rows_, HUGE_VAL)
    {
    }

    void add(const Mesh& surface)
    {
        forEachTriangle(surface, [&](const Triangle& shown) {
            // The depth at a place is a + b x + c y, as long as all of the triangle lies before the viewer.
            const auto& [p, q, r] = shown.corners;
            const Vec normal = cross(q - p, r - p);
            const double b = -normal.x / normal.z, c = -normal.y / normal.z, rise = (std::fabs(b) + std::fabs(c)) / 2;
            forEachSquare(shown, [&](int column, int row) {
                const double here = p.z + b * (column + 0.5 - p.x) + c * (row + 0.5 - p.y) - rise;
                double& nearest = nearest_[row * columns_ + column];
                nearest = std::min(nearest, here > shown.least.z ? here : shown.least.z);
                return false;
            });
        });
    }

    void removeUncovered(Mesh& hidden) const
    {
        std::vector<unsigned> covered;
        forEachTriangle(hidden, [&](const Triangle& shown) {
            if (forEachSquare(shown,
                              [&](int column, int row) { return nearest_[row * columns_ + column] < shown.most.z; }))
                covered.insert(covered.end(), shown.first, shown.first + 3);
        });
        hidden.triangles.swap(covered);
    }

  private:
    static constexpr int side = 16; // of a square, in pixels

    struct Triangle {
        const unsigned* first;
        std::array<Vec, 3> corners; // in squares, and in depth
        Vec least, most;
    };

    template <class Use> void forEachTriangle(const Mesh& mesh, Use use) const
    {
        std::vector<Vec> places;
        places.reserve(mesh.corners.size());
        for (const Corner& corner : mesh.corners) {
            const Vec everywhere{HUGE_VAL, HUGE_VAL, HUGE_VAL};
            const std::optional<Vec> place = camera_.inWindow(camera_.both * vec(corner.place).homogeneous());
            places.push_back(
                place ? Vec{(place->x - camera_.viewport.x) / side, (place->y - camera_.viewport.y) / side, place->z}
                      : everywhere);
        }
        for (size_t i = 0; i < mesh.triangles.size(); i += 3) {
            const unsigned* first = &mesh.triangles[i];
            const Vec &a = places[first[0]], &b = places[first[1]], &c = places[first[2]];
            Triangle shown{first, {a, b, c}, {}, {}};
            if (std::max({a.x, b.x, c.x}) < HUGE_VAL) {
                shown.least = {std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}), std::min({a.z, b.z, c.z})};
                shown.most = {std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y}), std::max({a.z, b.z, c.z})};
            } else { // it reaches behind the viewer
                shown.least = {0, 0, -1};
                shown.most = {double(columns_), double(rows_), 1};
            }
            use(shown);
        }
    }

    // Until `use` answers true, which is then the answer.
    template <class Use> bool forEachSquare(const Triangle& shown, Use use) const
    {
        const auto within = [](double place, int count) {
            return static_cast<int>(std::clamp(place, 0.0, count - 1.0));
        };
        for (int row = within(shown.least.y, rows_); row <= within(shown.most.y, rows_); ++row)
            for (int column = within(shown.least.x, columns_); column <= within(shown.most.x, columns_); ++column)
                if (use(column, row)) return true;
        return false;
    }

    const Camera& camera_;
    int columns_, rows_;
    std::vector<double> nearest_;
};

struct Shown {
    sDEObject* object;
    unsigned stateBits;
    bool isSurface;
};

void paint(sDEObject* shownIn, const DEGView3Info& info, const Camera& camera, const DEGLRenderView& request)
{
    // Frames follow each other quickly and are much alike, so the memory of the triangles is kept.
    static Drawing drawing;
    for (Pass* pass : {&drawing.surfaces, &drawing.hidden, &drawing.visible}) pass->clear();

    const Document* owner = documentOf(DEGetOwner(shownIn));
    const Beat beat{DEGetTimeInMS() / 1000, owner ? owner->pulse : 0};
    const unsigned ignored = ignoredBits(request.flags, info.view.values);
    std::vector<Shown> objects;
    for (sDEObject* object : objectsOf(shownIn, info.view.attributes))
        if (const unsigned bits = stateOf(object) & ~ignored; !(bits & DENoDisplay) || bits & DEHighlighted)
            objects.push_back({object, bits, isSurface(object)});

    // Surfaces that coincide would show through each other in specks. So each is a little thicker than the older ones,
    // though never as thick as the next size.
    DEGraphicDeviceToGL device(drawing, camera, info, request.zoom, beat, false);
    const auto surfaces = std::ranges::count(objects, true, &Shown::isSurface);
    auto older = surfaces;
    for (const Shown& shown : objects)
        if (shown.isSurface) device.drawSurfaces(shown.object, shown.stateBits, 1 + 0.5 * --older / surfaces);
    const gl::Stage stage{camera, lightOf(shownIn, L"default_frontal_light", 0.5f, 0.7f),
                          lightOf(shownIn, L"default_main_light", 0.3f, 0.3f),
                          std::to_array(info.view.attrValues.background_color), beat};
    gl::clear(camera.viewport, stage.background);
    gl::clearDepths();
    gl::drawPass(stage, gl::Surfaces, drawing.surfaces.batches);

    // In a large figure hidden parts are drawn while the next are being made.
    constexpr int at_once = 200; // objects
    Cover cover(camera);
    for (const Batch& batch : drawing.surfaces.batches) cover.add(batch.mesh);
    const auto drawHiddenParts = [&] {
        for (Batch& batch : drawing.hidden.batches) cover.removeUncovered(batch.mesh);
        gl::drawPass(stage, gl::HiddenParts, drawing.hidden.batches);
        drawing.hidden.clearBatches();
    };
    int count = 0;
    for (const Shown& shown : objects) {
        device.drawLines(shown.object, shown.stateBits);
        if (++count % at_once) continue;
        drawHiddenParts();
        gl::flush();
    }
    drawHiddenParts();
    gl::drawPass(stage, gl::VisibleParts, drawing.visible.batches);
    if (DEBitmapInfo padlock{}; DEProcessMessage(device.record.padlockBitmap, get_bitmap_info, &padlock) == 1)
        gl::glDrawPixels({padlock.width, padlock.height, padlock.pixels}, camera.viewport, drawing.hidden.padlocks,
                         drawing.visible.padlocks);
    drawLabels(drawing.hidden.labels, drawing.visible.labels, camera.viewport, beat.showsCursor());
}

// ---------------------------------------------------------------------------------------------- picking

class Selection {
  public:
    explicit Selection(const Camera& camera) : camera_(camera) {}

    // Takes what one object has drawn.
    void add(sDEObject* object, Drawing& drawing)
    {
        const size_t before = candidates_.corners.size();
        for (Pass* pass : {&drawing.surfaces, &drawing.visible}) {
            for (const Batch& batch : pass->batches) add(batch.mesh);
            for (const Label& label : pass->labels) add(label.quad);
            for (const ImageQuad& padlock : pass->padlocks) add(padlock);
            pass->clear();
        }
        if (candidates_.corners.size() == before) return;
        candidates_.ends.push_back(candidates_.corners.size());
        objects_.push_back(object);
    }

    std::vector<DEGLPickInfo> hits() const
    {
        std::vector<DEGLPickInfo> found;
        for (const gl::Hit& hit : gl::select(candidates_))
            found.push_back({hit.zmin, hit.zmax, objects_.at(hit.candidate)});
        return found;
    }

  private:
    // A triangle is left out when all its corners lie beyond one side of the square.
    void add(const Mesh& mesh)
    {
        projected_.clear();
        for (const Corner& corner : mesh.corners) {
            const auto [x, y, z, w] = camera_.both * vec(corner.place).homogeneous();
            projected_.push_back(
                {{float(x), float(y), float(z), float(w)}, (x < -w) | (x > w) << 1 | (y < -w) << 2 | (y > w) << 3});
        }
        for (size_t i = 0; i < mesh.triangles.size(); i += 3) {
            const auto &a = projected_[mesh.triangles[i]], &b = projected_[mesh.triangles[i + 1]],
                       &c = projected_[mesh.triangles[i + 2]];
            if (!(a.beyond & b.beyond & c.beyond))
                candidates_.corners.insert(candidates_.corners.end(), {a.clip, b.clip, c.clip});
        }
    }

    // It has one depth all over, so that any triangle there will do.
    void add(const ImageQuad& quad)
    {
        const auto depth = static_cast<float>(quad.depth);
        if (quad.partIn(camera_.viewport))
            candidates_.corners.insert(candidates_.corners.end(),
                                       {{-1, -1, depth, 1}, {1, -1, depth, 1}, {0, 1, depth, 1}});
    }

    struct Projected {
        std::array<float, 4> clip;
        int beyond;
    };
    const Camera& camera_;
    gl::Candidates candidates_;
    Objects objects_;
    std::vector<Projected> projected_;
};

void pick(sDEObject* shownIn, const DEGView3Info& info, const Camera& camera, const DEGLRenderView& request)
{
    // The clock stands still, so that the same place gives the same answer twice.
    constexpr Beat largest_highlight{0.25};
    setPickVectorFromGLProjection(camera.both, *request.pickVector);
    if (request.pickVector->capacity <= 0) return;
    Drawing drawing;
    Selection selection(camera);
    const unsigned ignored = ignoredBits(request.flags & DE_RENDER_NO_LOCKS, info.view.values);
    DEGraphicDeviceToGL device(drawing, camera, info, request.zoom, largest_highlight, true);
    for (sDEObject* object : objectsOf(shownIn, info.view.attributes))
        if (const unsigned bits = stateOf(object) & ~ignored; !(bits & (DENoDisplay | DENoPicking))) {
            if (isSurface(object)) device.drawSurfaces(object, bits);
            device.drawLines(object, bits);
            selection.add(object, drawing);
        }
    decodeSelectBuffer(selection.hits(), *request.pickVector);
}

bool readView(sDEObject* shownIn, DEGView3Info& info)
{
    return DEGetOwner(shownIn) && DEProcessMessage(shownIn, get_gview3_info, &info) > 0 &&
           info.view.attrValues.nLayers >= 1;
}

} // namespace

bool canRenderGView3(sDEObject* view)
{
    DEGView3Info info;
    return readView(view, info);
}

bool renderGView3(sDEObject* shownIn, const DEGLRenderView& request)
{
    DEGView3Info info;
    if (!request.node || !readView(shownIn, info)) return false;
    const Camera camera(viewProjection(request, info.view.values) * Matrix::of(info.lensMatrix),
                        Matrix::of(info.projectionMatrix), request.viewport);
    (request.pickVector ? pick : paint)(shownIn, info, camera, request);
    return true;
}

} // namespace de
