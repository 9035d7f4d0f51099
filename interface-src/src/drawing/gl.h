// All that the module asks of OpenGL. Every function sets the state that it needs and leaves the context as it found
// it.
#pragma once

#include "drawing/flat.h"
#include "drawing/looks.h"

#include <cstdint>
#include <deque>

namespace de {

struct Batch;

namespace gl {

// Makes a part of the context opaque and of one colour. Everything else leaves it opaque.
void clear(const DERectRef& part, const Rgba& colour);
// The whole context, where the colour may be transparent.
void clearAll(const Rgba& colour);
// In the whole context: only the view that is being painted has any use for them.
void clearDepths();

// Without light.
void drawFlat(const Mesh& mesh, const Matrix& projection, const DERectRef& viewport);
void drawCanvas(const Canvas& canvas);

// Parts of an image where they lie behind what has been drawn, and others where they lie in front of it.
void glDrawPixels(const Image& image, const DERectRef& viewport, std::span<const ImageQuad> behind,
                  std::span<const ImageQuad> inFront);
// Parts that lie on top of everything.
void glDrawPixels(const Image& image, const DERectRef& viewport, std::span<const ImageQuad> quads);

struct Stage {
    const Camera& camera;
    DELightValues frontalLight, mainLight; // fixed to the viewer, and to the scene
    Rgba background;                       // into which far things fade
    Beat beat;
};
enum PassKind { Surfaces, HiddenParts, VisibleParts };
void drawPass(const Stage& stage, PassKind pass, const std::deque<Batch>& batches);
// A software driver draws on all cores, but only when it is told to. Whoever has more to prepare calls this before.
void flush();

// Triangles in clip coordinates, object after object.
struct Candidates {
    std::vector<std::array<float, 4>> corners;
    std::vector<size_t> ends; // of each object's corners
};
struct Hit {
    size_t candidate;
    std::uint32_t zmin, zmax;
};
std::vector<Hit> select(const Candidates& candidates);

// Four bytes for each pixel, from the bottom row up.
void readPixels(const DERectRef& part, unsigned char* pixels);

void releaseTextures();

} // namespace gl
} // namespace de
