// The only file that calls OpenGL: the fixed functions of version 2.1, with arrays.

#include "gl.h"

#include "device.h"

#include <GL/gl.h>

namespace de::gl {

namespace {

// Textures have names of our own choosing, far from those that a context hands out. Whether the current context has
// them already can then be asked of the context itself, under any window system.
constexpr GLuint first_texture = 1 << 20, image_texture = first_texture + pattern_count;

// Where something shows, compared with what has been drawn.
enum Depth { Anywhere, InFront, Behind };

// Plain state for as long as it lives, and the caller's afterwards.
class Scope {
  public:
    Scope(const DERectRef& viewport, const Matrix& projection, Depth depth)
    {
        glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_CURRENT_BIT | GL_FOG_BIT |
                     GL_HINT_BIT | GL_LIGHTING_BIT | GL_POLYGON_BIT | GL_POLYGON_STIPPLE_BIT | GL_SCISSOR_BIT |
                     GL_STENCIL_BUFFER_BIT | GL_TEXTURE_BIT | GL_TRANSFORM_BIT | GL_VIEWPORT_BIT);
        glPushClientAttrib(GL_CLIENT_ALL_ATTRIB_BITS);
        for (const GLenum stack : stacks) {
            glMatrixMode(stack);
            glPushMatrix();
            glLoadMatrixd(stack == GL_PROJECTION ? projection.cells.data() : Matrix{}.cells.data());
        }
        for (const GLenum feature : {GL_ALPHA_TEST, GL_BLEND, GL_CULL_FACE, GL_DITHER, GL_FOG, GL_LIGHTING,
                                     GL_POLYGON_OFFSET_FILL, GL_POLYGON_STIPPLE, GL_STENCIL_TEST, GL_TEXTURE_2D})
            glDisable(feature);
        glViewport(viewport.x, viewport.y, viewport.width, viewport.height);
        glScissor(viewport.x, viewport.y, viewport.width, viewport.height);
        glEnable(GL_SCISSOR_TEST);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        glAlphaFunc(GL_NOTEQUAL, 0);
        glShadeModel(GL_SMOOTH);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
        glDepthMask(GL_FALSE);
        setDepth(depth);
    }
    ~Scope()
    {
        for (const GLenum stack : stacks) {
            glMatrixMode(stack);
            glPopMatrix();
        }
        glPopClientAttrib();
        glPopAttrib();
    }
    Scope(const Scope&) = delete;

    static void setDepth(Depth depth)
    {
        (depth == Anywhere ? glDisable : glEnable)(GL_DEPTH_TEST);
        glDepthFunc(depth == Behind ? GL_GREATER : GL_LESS);
    }

  private:
    static constexpr GLenum stacks[] = {GL_TEXTURE, GL_PROJECTION, GL_MODELVIEW};
};

void enable(GLenum feature, bool on)
{
    (on ? glEnable : glDisable)(feature);
}

// From the pixels of the context; depths stay as they are.
Matrix pixelProjection(const DERectRef& viewport)
{
    return glConcatPartialView(viewport, -0.5, -0.5, 1, 1);
}

void drawMesh(const Mesh& mesh)
{
    if (mesh.triangles.empty()) return;
    const Corner& first = mesh.corners.front();
    for (const GLenum array : {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY, GL_TEXTURE_COORD_ARRAY, GL_COLOR_ARRAY})
        glEnableClientState(array);
    glVertexPointer(3, GL_FLOAT, sizeof first, first.place);
    glNormalPointer(GL_FLOAT, sizeof first, first.normal);
    glTexCoordPointer(2, GL_FLOAT, sizeof first, first.texture);
    glColorPointer(4, GL_UNSIGNED_BYTE, sizeof first, first.colour.data());
    // A large mesh is sent in parts, and each is drawn while the driver takes in the next one.
    constexpr size_t part = 3 * 6000;
    for (size_t i = 0; i < mesh.triangles.size(); i += part) {
        if (i) flush();
        glDrawRangeElements(GL_TRIANGLES, 0, static_cast<GLuint>(mesh.corners.size() - 1),
                            static_cast<GLsizei>(std::min(part, mesh.triangles.size() - i)), GL_UNSIGNED_INT,
                            &mesh.triangles[i]);
    }
}

// ---------------------------------------------------------------------------------------------- textures

void upload(const Image& image, GLint filter, GLint wrap)
{
    for (const GLenum parameter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, parameter, filter);
    for (const GLenum parameter : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, parameter, wrap);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, image.width, image.height, 0, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels);
}

void enableTexture(int pattern)
{
    enable(GL_TEXTURE_2D, !isPlain(pattern));
    enable(GL_ALPHA_TEST, !isPlain(pattern) && !isPaintedOn(pattern));
    if (isPlain(pattern)) return;
    const bool known = glIsTexture(first_texture + pattern);
    // A driver may hand out the names that follow the highest one in use. So our highest is taken before any other, or
    // the textures of the window system would come to lie among ours.
    if (!known) glBindTexture(GL_TEXTURE_2D, image_texture);
    glBindTexture(GL_TEXTURE_2D, first_texture + pattern);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, isPaintedOn(pattern) ? GL_DECAL : GL_MODULATE);
    if (known) return;
    const int rows = pattern < SolidSurface ? 1 : pattern_size;
    std::vector<Rgba> texels;
    for (int t = 0; t < rows; ++t)
        for (int s = 0; s < pattern_size; ++s) texels.push_back(patternTexel(pattern, s, t));
    upload({pattern_size, rows, texels.front().data()}, GL_NEAREST, GL_REPEAT);
}

// The colour of a quad is added to the image, less a half; its alpha multiplies the image's.
void useImage(const Image& image)
{
    glBindTexture(GL_TEXTURE_2D, image_texture);
    upload(image, GL_NEAREST, GL_CLAMP_TO_EDGE);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_COMBINE);
    glTexEnvi(GL_TEXTURE_ENV, GL_COMBINE_RGB, GL_ADD_SIGNED);
    glTexEnvi(GL_TEXTURE_ENV, GL_COMBINE_ALPHA, GL_MODULATE);
    glEnable(GL_TEXTURE_2D);
    glEnable(GL_BLEND);
}

void drawQuads(const Image& image, std::span<const ImageQuad> quads)
{
    if (quads.empty()) return;
    // An image that is stretched is smoothed. Labels never are, and may touch each other on their sheet.
    if (quads[0].width != quads[0].source.width)
        for (const GLenum parameter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
            glTexParameteri(GL_TEXTURE_2D, parameter, GL_LINEAR);
    glBegin(GL_QUADS);
    for (const ImageQuad& quad : quads) {
        const double grey = 0.5 + quad.brightening;
        glColor4d(grey, grey, grey, quad.opacity);
        for (const auto& [across, up] : {std::pair{0.0, 0.0}, {1, 0}, {1, 1}, {0, 1}}) {
            glTexCoord2d((quad.source.x + across * quad.source.width) / image.width,
                         (quad.source.y + up * quad.source.height) / image.height);
            glVertex3d(quad.x + across * quad.width, quad.y + up * quad.height, quad.depth);
        }
    }
    glEnd();
}

// ---------------------------------------------------------------------------------------------- light

// For lights and fog the scene stands so far in front of the eye.
constexpr double scene_distance = 50;

std::array<float, 4> fractions(const Rgba& colour)
{
    return {colour[0] / 255.f, colour[1] / 255.f, colour[2] / 255.f, 1};
}

std::array<float, 4> grey(double value)
{
    return {float(value), float(value), float(value), 1};
}

void setLight(GLenum light, const DELightValues& values)
{
    glLightfv(light, GL_POSITION, values.position);
    glLightfv(light, GL_AMBIENT, values.ambient);
    glLightfv(light, GL_DIFFUSE, values.diffuse);
    glLightfv(light, GL_SPECULAR, values.specular);
    glEnable(light);
}

constexpr GLenum highlight_light = GL_LIGHT2, selection_light = GL_LIGHT3;

void setStage(const Stage& stage)
{
    const auto glow = [](float ambient, float diffuse) {
        return DELightValues{
            {0, 0, 1, 0}, {ambient, ambient, ambient, 1}, {diffuse, diffuse, diffuse, 1}, {0, 0, 0, 1}};
    };
    setLight(GL_LIGHT1, stage.frontalLight);
    setLight(highlight_light, glow(float(0.4 * stage.beat.ofHighlight() + 0.2), 0.4f));
    setLight(selection_light, glow(float(stage.beat.ofSelection()), 0));
    glLoadMatrixd((Matrix::translation(0, 0, -scene_distance) * stage.camera.modelview).cells.data());
    setLight(GL_LIGHT0, stage.mainLight);

    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, grey(0.5).data());
    glLightModeli(GL_LIGHT_MODEL_LOCAL_VIEWER, GL_TRUE);
    glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, grey(0.5).data());
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, 70);
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);

    glFogi(GL_FOG_MODE, GL_LINEAR);
    glFogf(GL_FOG_START, scene_distance);
    glFogf(GL_FOG_END, 2 * scene_distance);
    glFogfv(GL_FOG_COLOR, fractions(stage.background).data());
    for (const GLenum hint : {GL_PERSPECTIVE_CORRECTION_HINT, GL_FOG_HINT}) glHint(hint, GL_NICEST);
    for (const GLenum feature : {GL_LIGHTING, GL_COLOR_MATERIAL, GL_NORMALIZE, GL_FOG}) glEnable(feature);

    // Every other pair of pixels, shifted from row to row.
    std::array<GLubyte, 128> halfTone;
    for (size_t i = 0; i < halfTone.size(); ++i) halfTone[i] = i / 4 % 2 ? 0x33 : 0xcc;
    glPolygonStipple(halfTone.data());
}

void fill(const Rgba& colour)
{
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glClearColor(colour[0] / 255.f, colour[1] / 255.f, colour[2] / 255.f, colour[3] / 255.f);
    glClear(GL_COLOR_BUFFER_BIT);
}

} // namespace

void clear(const DERectRef& part, const Rgba& colour)
{
    const Scope scope(part, {}, Anywhere);
    fill({colour[0], colour[1], colour[2], 255});
}

void clearAll(const Rgba& colour)
{
    const Scope scope({}, {}, Anywhere);
    glDisable(GL_SCISSOR_TEST);
    fill(colour);
}

// A software renderer clears a whole buffer many times faster than a part. Depth and stencil share theirs.
void clearDepths()
{
    const Scope scope({}, {}, Anywhere);
    glDisable(GL_SCISSOR_TEST);
    glDepthMask(GL_TRUE);
    glClearDepth(1);
    glClear(GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void drawFlat(const Mesh& mesh, const Matrix& projection, const DERectRef& viewport)
{
    if (mesh.triangles.empty()) return;
    const Scope scope(viewport, projection, Anywhere);
    drawMesh(mesh);
}

void drawCanvas(const Canvas& canvas)
{
    drawFlat(canvas.mesh, pixelProjection(canvas.bounds), canvas.bounds);
}

void glDrawPixels(const Image& image, const DERectRef& viewport, std::span<const ImageQuad> behind,
                  std::span<const ImageQuad> inFront)
{
    const Scope scope(viewport, pixelProjection(viewport), Behind);
    useImage(image);
    drawQuads(image, behind);
    Scope::setDepth(InFront);
    drawQuads(image, inFront);
}

void glDrawPixels(const Image& image, const DERectRef& viewport, std::span<const ImageQuad> quads)
{
    const Scope scope(viewport, pixelProjection(viewport), Anywhere);
    useImage(image);
    drawQuads(image, quads);
}

void drawPass(const Stage& stage, PassKind pass, const std::deque<Batch>& batches)
{
    const Scope scope(stage.camera.viewport, stage.camera.projection * Matrix::translation(0, 0, scene_distance),
                      pass == HiddenParts ? Behind : InFront);
    setStage(stage);
    glDepthMask(pass != HiddenParts);
    enable(GL_BLEND, pass == HiddenParts);
    // Each pixel once: the dots of a trace lie close together, and would add up to a solid line in front.
    enable(GL_STENCIL_TEST, pass == HiddenParts);
    glStencilFunc(GL_EQUAL, 0, 1);
    glStencilOp(GL_KEEP, GL_KEEP, GL_INCR);
    // Surfaces give way to the curves that lie in them.
    glPolygonOffset(0, 1);
    enable(GL_POLYGON_OFFSET_FILL, pass == Surfaces);
    for (const auto& [finish, mesh] : batches) {
        if (mesh.triangles.empty()) continue;
        enableTexture(finish.pattern);
        // What shows only its front needs no light on the other side, which would cost as much again.
        const bool showsBack = pass == Surfaces || (pass == VisibleParts && !isPlain(finish.pattern));
        glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, showsBack);
        enable(GL_POLYGON_STIPPLE, finish.halfTone);
        enable(highlight_light, finish.highlightLight);
        enable(selection_light, finish.selectionLight);
        drawMesh(mesh);
    }
}

void flush()
{
    glFlush();
}

std::vector<Hit> select(const Candidates& candidates)
{
    // An object is hit once at most, which takes four numbers.
    struct Record {
        GLuint names, zmin, zmax, name;
    };
    if (candidates.ends.empty()) return {};
    std::vector<Record> buffer(candidates.ends.size() + 1);
    const Scope scope({0, 0, DE_PICK_BOX_SIZE, DE_PICK_BOX_SIZE}, {}, Anywhere);
    glSelectBuffer(static_cast<GLsizei>(4 * buffer.size()), &buffer.front().names);
    glRenderMode(GL_SELECT);
    glInitNames();
    glPushName(0);
    glEnableClientState(GL_VERTEX_ARRAY);
    glVertexPointer(4, GL_FLOAT, 0, candidates.corners.data());
    GLuint name = 0;
    size_t start = 0;
    for (const size_t end : candidates.ends) {
        glLoadName(name++);
        glDrawArrays(GL_TRIANGLES, static_cast<GLint>(start), static_cast<GLsizei>(end - start));
        start = end;
    }
    buffer.resize(std::max(glRenderMode(GL_RENDER), 0));
    std::vector<Hit> hits;
    for (const Record& record : buffer) hits.push_back({record.name, record.zmin, record.zmax});
    return hits;
}

void readPixels(const DERectRef& part, unsigned char* pixels)
{
    glReadPixels(part.x, part.y, part.width, part.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
}

void releaseTextures()
{
    for (GLuint name = first_texture; name <= image_texture; ++name) glDeleteTextures(1, &name);
}

} // namespace de::gl
