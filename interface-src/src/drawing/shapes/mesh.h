// Triangles on their way to OpenGL, and the brush with which shapes are added to them.
#pragma once

#include "drawing/camera.h"

#include <vector>

namespace de {

using Rgba = std::array<unsigned char, 4>;

struct Corner {
    float place[3], normal[3], texture[2];
    Rgba colour;
};

struct Mesh {
    std::vector<Corner> corners;
    std::vector<unsigned> triangles; // three corners each, counter-clockwise as seen from where their normals point
};

inline Vec vec(const float* coordinates)
{
    return {coordinates[0], coordinates[1], coordinates[2]};
}

// These two run for every corner of every frame, and so do without the care that `length` takes over huge numbers.
inline double norm(const Vec& a)
{
    return std::sqrt(dot(a, a));
}
// A vector that is too short to have a direction stays as it is.
inline Vec unit(const Vec& a, double shortest = 0x1p-40)
{
    const double size = norm(a);
    return size < shortest ? a : (1 / size) * a;
}

struct Brush {
    Mesh& mesh;
    Rgba colour{255, 255, 255, 255};
    const Camera* camera = nullptr; // with one, shapes leave out what lies beside the viewport
    bool frontOnly = false;         // and, if asked for, what faces away from the viewer
    double textureScale = 1;
    std::array<double, 2> textureShift{};
    double setback = 0; // away from the viewer, which changes nothing but what covers what

    // For a surface without thickness, which may be seen from either side.
    Brush bothSides() const
    {
        Brush copy = *this;
        copy.frontOnly = false;
        return copy;
    }
    bool reaches(std::initializer_list<Vec> places, double margin) const
    {
        return !camera || camera->reaches(places, margin);
    }
    unsigned nextCorner() const { return static_cast<unsigned>(mesh.corners.size()); }

    unsigned corner(Vec place, const Vec& normal, double s = 0, double t = 0) const
    {
        if (setback != 0) place = place - setback * unit(camera->towardsViewer(place));
        mesh.corners.push_back({{float(place.x), float(place.y), float(place.z)},
                                {float(normal.x), float(normal.y), float(normal.z)},
                                {float(s * textureScale + textureShift[0]), float(t * textureScale + textureShift[1])},
                                colour});
        return nextCorner() - 1;
    }

    // The corners may come in either order: their normals tell which side is the front.
    void triangle(unsigned a, unsigned b, unsigned c) const
    {
        const Corner &p = mesh.corners[a], &q = mesh.corners[b], &r = mesh.corners[c];
        const Vec place = vec(p.place), face = cross(vec(q.place) - place, vec(r.place) - place);
        const bool turned = dot(face, vec(p.normal) + vec(q.normal) + vec(r.normal)) < 0;
        if (frontOnly && (dot(face, camera->towardsViewer(place)) < 0) != turned) return;
        turned ? front(a, c, b) : front(a, b, c);
    }
    // Known to come in the right order, and to face the viewer.
    void front(unsigned a, unsigned b, unsigned c) const { mesh.triangles.insert(mesh.triangles.end(), {a, b, c}); }
    void quad(unsigned a, unsigned b, unsigned c, unsigned d) const
    {
        triangle(a, b, c);
        triangle(a, c, d);
    }
    // Joins corners that were added row by row, beginning with `first`.
    void grid(unsigned first, int rows, int columns) const
    {
        for (int row = 0; row + 1 < rows; ++row)
            for (int column = 0; column + 1 < columns; ++column) {
                const unsigned at = first + row * columns + column;
                quad(at, at + 1, at + columns + 1, at + columns);
            }
    }
};

} // namespace de
