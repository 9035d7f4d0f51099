// Planes: their basis points and the frames derived from them. Documents store the places of bound points in these
// frames, so they must stay as they are.

#include "linear/systems.h"
#include "linear/triad.h"
#include <algorithm>

namespace mk {

std::optional<Plane3> Plane3::fromCoordinates(const Vec4& coordinates)
{
    const auto unit = normalized(coordinates);
    if (!unit) return std::nullopt;
    Plane3 plane;
    plane.coordinates = *unit;
    if (!plane.update(UpdateFromCoordinates)) return std::nullopt;
    return plane;
}

std::optional<Plane3> Plane3::fromBasis(const Vec4& a, const Vec4& b, const Vec4& c)
{
    Plane3 plane;
    plane.basis[0] = a;
    plane.basis[1] = b;
    plane.basis[2] = c;
    if (!plane.update(UpdateFromBasis)) return std::nullopt;
    return plane;
}

namespace {

// The ways between Y and T depend on how many basis points are at infinity.
void setFrame(const Vec4* basis, double* yToT, double* tToY)
{
    std::fill_n(yToT, 9, 0);
    std::fill_n(tToY, 9, 0);
    bool finite[3];
    double size[3]; // the weight of a finite point, the length of a direction
    for (int i = 0; i < 3; i++) {
        finite[i] = !isZero(basis[i][3]);
        size[i] = finite[i] ? basis[i][3] : length(xyz(basis[i].v));
    }
    const auto entry = [](double* matrix, int row, int column) -> double& { return matrix[row + 3 * column]; };
    switch (finite[0] + finite[1] + finite[2]) {
    case 0:
        for (int i = 0; i < 3; i++) entry(yToT, i, i) = entry(tToY, i, i) = 1;
        break;
    case 1: { // distances from the finite point along the two directions
        const int f = finite[0] ? 0 : finite[1] ? 1 : 2, columns[3] = {(f + 1) % 3, (f + 2) % 3, f};
        for (int i = 0; i < 3; i++) {
            entry(yToT, i, columns[i]) = size[columns[i]];
            entry(tToY, columns[i], i) = 1 / size[columns[i]];
        }
        break;
    }
    case 2: { // 0 to 1 between the finite points, and a distance along the direction
        const int c = !finite[0] ? 0 : !finite[1] ? 1 : 2, a = (c + 1) % 3, b = (c + 2) % 3;
        entry(yToT, 0, b) = entry(yToT, 2, b) = size[b];
        entry(yToT, 1, c) = size[c];
        entry(yToT, 2, a) = size[a];
        entry(tToY, a, 0) = -1 / size[a];
        entry(tToY, b, 0) = 1 / size[b];
        entry(tToY, c, 1) = 1 / size[c];
        entry(tToY, a, 2) = 1 / size[a];
        break;
    }
    case 3: // 0 to 1 from point 0 to points 1 and 2
        for (int i = 0; i < 3; i++) entry(yToT, 2, i) = size[i];
        entry(yToT, 0, 1) = size[1];
        entry(yToT, 1, 2) = size[2];
        entry(tToY, 0, 0) = entry(tToY, 0, 1) = -size[1] * size[2];
        entry(tToY, 0, 2) = size[1] * size[2];
        entry(tToY, 1, 0) = size[0] * size[2];
        entry(tToY, 2, 1) = size[0] * size[1];
        break;
    }
}

} // namespace

// Three directions span the plane at infinity.
bool Plane3::updateAtInfinity(int flags)
{
    Vec3 directions[3];
    for (int i = 0; i < 3; i++) {
        directions[i] = xyz(basis[i].v);
        if (!isZero(basis[i][3])) return false;
    }
    const double volume = dot(cross(directions[0], directions[1]), directions[2]);
    if (isZero(volume)) return false;
    if (flags & UpdateCoordinates) coordinates = {0, 0, 0, volume < 0 ? 1.0 : -1.0};
    for (int i = 0; i < 3; i++) {
        const Vec3 dual = 1 / volume * cross(directions[(i + 1) % 3], directions[(i + 2) % 3]);
        for (int c = 0; c < 4; c++) xToY[i + 3 * c] = c < 3 ? dual[c] : 0;
    }
    return true;
}

bool Plane3::update(int flags)
{
    Vec4& h = coordinates;
    if (flags & UpdateBasis) {
        const int k = largestComponent(h);
        if (isZero(h[k])) return false;
        int c = 0;
        for (int j : {3, 0, 1, 2}) {
            if (j == k) continue;
            basis[c] = {};
            basis[c][j] = h[k];
            basis[c][k] = -h[j];
            c++;
        }
    }
    if (flags & UpdateSigns)
        for (Vec4& point : basis)
            if (sign(point[3]) < 0) point = -point;
    if (flags & (UpdateCoordinates | UpdateOwn)) {
        if (const auto triad = Triad::of(basis)) {
            const auto& [first, origin, n, duals] = *triad;
            if (flags & UpdateCoordinates) {
                h = {n[0], n[1], n[2], -dot(n, origin)};
                normalize(4, h.v);
            }
            // The shares of the two other points are measured, and the first one makes up the weight. A point beside
            // the plane counts as its foot.
            Vec4 rest{0, 0, 0, 1};
            const auto setRow = [&](int i, const Vec4& row) {
                for (int c = 0; c < 4; c++) xToY[i + 3 * c] = row[c];
            };
            for (int i = 0; i < 3; i++) {
                if (i == first) continue;
                const Vec4 row{duals[i][0], duals[i][1], duals[i][2], -dot(duals[i], origin)};
                rest = rest - basis[i][3] * row;
                setRow(i, row);
            }
            setRow(first, 1 / basis[first][3] * rest);
        } else if (!updateAtInfinity(flags)) {
            return false;
        }
    }
    if (flags & UpdateFrame) setFrame(basis, yToT, tToY);
    return true;
}

std::optional<Vec3> Plane3::convertXToY(const Vec4& X) const
{
    return normalized(multiply<3>(xToY, X));
}

std::optional<Vec4> Plane3::convertYToX(const Vec3& Y) const
{
    return normalized(Y[0] * basis[0] + Y[1] * basis[1] + Y[2] * basis[2]);
}

std::optional<Vec3> Plane3::convertYToT(const Vec3& Y) const
{
    return normalized(multiply<3>(yToT, Y));
}

std::optional<Vec3> Plane3::convertTToY(const Vec3& T) const
{
    return normalized(multiply<3>(tToY, T));
}

bool Plane3::getPointOnSurface(int face, double u, double v, double* point) const
{
    return mapPointOnPlane(4, face, u, v, basis[0].v, basis[1].v, basis[2].v, point);
}

// A picture lies on the coordinate plane that is most nearly parallel to the plane, and is projected from there.
bool Plane3::getTexPointOnSurface(int face, double u, double v, double* point, double* tex) const
{
    if (!getPointOnSurface(face, u, v, point)) return false;
    const int k = largestComponent(normal());
    const bool atInfinity = isZero(coordinates[k]);
    tex[0] = atInfinity ? u : point[(k + 1) % 3];
    tex[1] = atInfinity ? v : point[(k + 2) % 3];
    tex[2] = atInfinity ? 1 : point[3];
    return true;
}

bool Plane3::getPointParameter(const double* point, SurfaceParameter& parameter) const
{
    const auto Y = convertXToY({point[0], point[1], point[2], point[3]});
    return Y && convertYToPOnPlane(*Y, parameter);
}

} // namespace mk
