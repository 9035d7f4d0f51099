// The kernel's entry points for building, drawing and clipping polygons, sectors and half-planes.
#include "subsets/handles.h"
#include "subsets/polygons.h"

using namespace mk;

static int getPolygon(int n, sMKPoint3** points, sMKPlane3* plane, sMKPlaneSubset3* subset,
                      MKRegularPolygonSymbol* symbol, bool mayCollapse)
{
    return guarded([&] {
        // This comes before the vector is sized, since a negative n would turn into a huge
        // unsigned length.
        if (n < 0) return -1;
        const HandleArray handles(n, points);
        std::vector<Vec4> coordinates(n);
        // The builder gets copies of the coordinates in the order of the handles, which is the
        // order of the corners.
        for (int i = 0; i < n; i++) coordinates[i] = handles[i].x;
        return polygonByNPoints(coordinates, *out(plane), *out(subset), symbol, mayCollapse);
    });
}

int MKGetPolygonByNPoints3(int n, sMKPoint3** points, sMKPlane3* plane, sMKPlaneSubset3* subset,
                           MKRegularPolygonSymbol* symbol)
{
    return getPolygon(n, points, plane, subset, symbol, false);
}

int MKGetPolygonOrSegmentByNPoints3(int n, sMKPoint3** points, sMKPlane3* plane, sMKPlaneSubset3* subset,
                                    MKRegularPolygonSymbol* symbol)
{
    // The last argument is all that differs from MKGetPolygonByNPoints3: it lets the builder
    // accept a polygon that collapses.
    return getPolygon(n, points, plane, subset, symbol, true);
}

int MKGetTriangleByThreePoints3(sMKPoint3* a, sMKPoint3* b, sMKPoint3* c, sMKPlane3* plane, sMKPlaneSubset3* subset,
                                MKRegularPolygonSymbol* symbol)
{
    sMKPoint3* points[3] = {a, b, c};
    return MKGetPolygonByNPoints3(3, points, plane, subset, symbol);
}

int MKGetSectorByThreePoints3(sMKPoint3* apex, sMKPoint3* p1, sMKPoint3* p2, sMKPlane3* plane, sMKPlaneSubset3* subset)
{
    return guarded([&] {
        const bool built = sectorByThreePoints(in(apex), in(p1), in(p2), *out(plane), *out(subset));
        // Success is reported as the kind of region, 2 for a sector. The 0 of SubplaneNone means
        // here that nothing was built, not that the region is the whole plane.
        return built ? SubplaneSector : SubplaneNone;
    });
}

int MKGetHalfPlaneByLineAndPoint3(sMKLine3* line, sMKPoint3* point, sMKPlane3* plane, sMKPlaneSubset3* subset)
{
    return guarded([&] {
        const bool built = halfPlaneByLineAndPoint(in(line), in(point), *out(plane), *out(subset));
        return built ? SubplaneHalfPlane : SubplaneNone;
    });
}

int MKGetRegularPolygonOnPlaneByCenterAndPoint3(const MKRegularPolygonSymbol* symbol, sMKPlane3* plane,
                                                sMKPoint3* center, sMKPoint3* point, sMKPlane3* outPlane,
                                                sMKPlaneSubset3* outSubset)
{
    return guarded([&] {
        if (!symbol) return -1;
        return regularPolygonOnPlaneByCenterAndPoint(*symbol, in(plane), in(center), in(point), *out(outPlane),
                                                     *out(outSubset));
    });
}

int MKGetRegularPolygonByAxisAndPoint3(const MKRegularPolygonSymbol* symbol, sMKLine3* axis, sMKPoint3* point,
                                       sMKPlane3* outPlane, sMKPlaneSubset3* outSubset)
{
    return guarded([&] {
        if (!symbol) return -1;
        return regularPolygonByAxisAndPoint(*symbol, in(axis), in(point), *out(outPlane), *out(outSubset));
    });
}

// ---- symbols: {5} for the regular pentagon, {5/2} for the star

int MKSerializeRegularPolygonSymbol(const MKRegularPolygonSymbol* symbol, sMKOutStream* sink)
{
    return guarded([&] {
        if (!symbol) return -1;
        MKwostream text(sink);
        text << L'{' << symbol->n;
        // A step of 1 is left out, so {5/1} is written as {5}; the parser fills the 1 in again.
        if (symbol->d != 1) text << L'/' << symbol->d;
        text << L'}';
        return 0;
    });
}

int MKParseRegularPolygonSymbol(MKRegularPolygonSymbol* symbol, const wchar_t* text, const wchar_t** end)
{
    return guarded([&] {
        // Set before any check, so that after a failure the caller finds the end at the start of
        // the text.
        if (end) *end = text;
        if (!symbol || !text) return -1;
        TextReader reader(text);
        int n, d = 1;
        if (!reader.character(L'{') || !reader.integer(n) || n < 3) return -1;
        if (reader.character(L'/')) {
            // A step that is a multiple of n would join each corner to itself. Refusing it also
            // keeps the remainder below from being 0.
            if (!reader.integer(d) || d < 1 || d % n == 0) return -1;
            d %= n;
            // Going d corners forward draws the same star as going n - d back, so the smaller step
            // is kept: {7/12} becomes {7/5} and then {7/2}. The result lies between 1 and n / 2.
            if (d > n / 2) d = n - d;
        }
        // The symbol is written only after the closing brace, so a broken text leaves it
        // unchanged. Text behind the brace is left to the caller.
        if (!reader.character(L'}')) return -1;
        *symbol = {n, d};
        if (end) *end = reader.position();
        return 0;
    });
}

// ---- drawing and clipping

int MKDiscretizeGraphicPlane3(sMKPlaneSubset3* subset, sMKPlane3* plane, const MKGraphicDevice* device)
{
    return guarded([&] {
        if (!device) return -1;
        discretizeSubset(in(plane), in(subset), device);
        return 0;
    });
}

int MKClipPlaneSubset3(sMKPlaneSubset3* subset, sMKPlane3* plane, sMKTransfo3* clip)
{
    return guarded([&] {
        // The region is cut in place, so repeated calls cut it further. Only its triangulations
        // change; kind and corners still describe the uncut polygon.
        in(plane).clipPolygonal(in(clip).m, *out(subset));
        return 0;
    });
}
