// How a scene gets onto the pixels of a viewport, and what follows from that: what can be seen, and how large.
#pragma once

#include "drawing/matrix.h"
#include "zyvde-views.h"

namespace de {

// Maps the square from -0.5 to 0.5 onto a frame, of which the viewport shows some part.
inline Matrix glConcatPartialView(const DERectRef& viewport, double left, double bottom, double width, double height)
{
    return Matrix::scaling(2.0 / viewport.width, 2.0 / viewport.height, 1) *
           Matrix::translation(left + width / 2 - (viewport.x + viewport.width / 2.0),
                               bottom + height / 2 - (viewport.y + viewport.height / 2.0), 0) *
           Matrix::scaling(width, height, 1);
}

// For a view: from centimetres, counted from its centre.
inline Matrix viewProjection(const DEGLRenderView& request, const DEViewValues& size)
{
    return glConcatPartialView(request.viewport, request.left, request.bottom, request.node->width,
                               request.node->height) *
           Matrix::scaling(1 / size.width, 1 / size.height, 1);
}

class Camera {
  public:
    Camera(const Matrix& projection, const Matrix& modelview, const DERectRef& viewport)
        : projection(projection),
          modelview(modelview),
          both(projection * modelview),
          viewport(viewport),
          eye_(inverse(both).value_or(Matrix{}) * Point4{0, 0, -1, 0}),
          pixels_(std::fabs(projection.at(0, 0)) * viewport.width / 2 * length(vec(modelview.cells.data())))
    {
        setWalls();
    }

    // Counts a place of the window, which may lie beside the viewport, to what can be seen.
    void reachTo(const Vec& place)
    {
        const double reach = std::max(std::fabs(2 * (place.x - viewport.x) / viewport.width - 1),
                                      std::fabs(2 * (place.y - viewport.y) / viewport.height - 1));
        if (reach <= reach_) return;
        reach_ = reach;
        setWalls();
    }

    // False when nothing that is as near as `margin` to the hull of these places can be seen.
    bool reaches(std::initializer_list<Vec> places, double margin) const
    {
        for (const Point4& wall : walls_) {
            bool inside = false;
            for (const Vec& place : places) inside |= dot(vec(wall.data()), place) + wall[3] >= -margin;
            if (!inside) return false;
        }
        return true;
    }

    // Where the part of a segment begins and ends that is as near as `margin` to what can be seen, from 0 to 1.
    std::optional<std::array<double, 2>> reachedPart(const Vec& from, const Vec& to, double margin) const
    {
        double first = 0, last = 1;
        for (const Point4& wall : walls_) {
            const double start = dot(vec(wall.data()), from) + wall[3] + margin,
                         end = dot(vec(wall.data()), to) + wall[3] + margin;
            if (start < 0) first = std::max(first, end > start ? start / (start - end) : 1);
            if (end < 0) last = std::min(last, start > end ? start / (start - end) : 0);
        }
        if (first >= last) return std::nullopt;
        return std::array{first, last};
    }

    // Of any length.
    Vec towardsViewer(const Vec& from) const { return vec(eye_.data()) - eye_[3] * from; }

    // From the viewer, as a multiple of that of the middle of the view.
    double distanceOf(const Vec& place) const
    {
        return both.at(3, 0) * place.x + both.at(3, 1) * place.y + both.at(3, 2) * place.z + both.at(3, 3);
    }

    double pixelsPerUnit(const Vec& at = {}) const
    {
        constexpr double nearest = 0.1;
        return pixels_ / std::max(nearest, distanceOf(at));
    }

    // Pixels of the context, and a depth from -1 to 1. Nothing for what lies behind the viewer.
    std::optional<Vec> inWindow(const Point4& clip) const
    {
        if (!(clip[3] > 0)) return std::nullopt;
        const Vec place = normalised(clip);
        return Vec{viewport.x + (place.x + 1) * viewport.width / 2, viewport.y + (place.y + 1) * viewport.height / 2,
                   place.z};
    }

    const Matrix projection, modelview, both;
    const DERectRef viewport;

  private:
    void setWalls()
    {
        for (int i = 0; i < 6; ++i) {
            Point4& wall = walls_[i];
            const double reach = i < 4 ? reach_ : 1;
            for (int k = 0; k < 4; ++k) wall[k] = reach * both.at(3, k) + (i % 2 ? 1 : -1) * both.at(i / 2, k);
            const double size = length(vec(wall.data()));
            for (double& coefficient : wall) coefficient /= size;
        }
    }

    Point4 eye_;
    double pixels_;
    double reach_ = 1;            // of the walls at the sides, as a multiple of the viewport
    std::array<Point4, 6> walls_; // of what can be seen, with unit normals that point inwards
};

} // namespace de
