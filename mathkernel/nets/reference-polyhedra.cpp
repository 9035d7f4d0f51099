// The Platonic solids, the four regular stars, the cuboctahedron and the icosidodecahedron: regular polygons, and which
// of their edges belong together. One angle stands between all faces, so the net folds up by itself.
#include "nets/handles.h"
#include "nets/polyhedron3.h"
#include <algorithm>
#include <span>

namespace mk::Nets {

// Two glued edges by face and edge. Faces count triangles first, then squares, pentagons and pentagrams.
struct Link {
    int face1, edge1, face2, edge2;
};

// clang-format off
static constexpr Link tetraLinks[] = {{0, 0, 1, 0}, {0, 1, 2, 0}, {0, 2, 3, 0}, {1, 2, 2, 1}, {2, 2, 3, 1}, {3, 2, 1, 1}};
static constexpr Link cubeLinks[] = {{0, 3, 1, 0}, {1, 3, 2, 0}, {2, 3, 0, 0}, {3, 3, 4, 0}, {4, 3, 5, 0}, {5, 3, 3, 0}, {2, 2, 3, 2}, {0, 1, 3, 1}, {0, 2, 5, 2}, {1, 1, 5, 1}, {1, 2, 4, 2}, {2, 1, 4, 1}};
static constexpr Link octaLinks[] = {{0, 1, 1, 2}, {1, 1, 2, 2}, {2, 1, 3, 2}, {3, 1, 0, 2}, {4, 1, 7, 2}, {5, 1, 4, 2}, {6, 1, 5, 2}, {7, 1, 6, 2}, {0, 0, 4, 0}, {1, 0, 5, 0}, {2, 0, 6, 0}, {3, 0, 7, 0}};
static constexpr Link dodecaLinks[] = {{0, 0, 1, 0}, {0, 1, 2, 0}, {0, 2, 3, 0}, {0, 3, 4, 0}, {0, 4, 5, 0}, {6, 0, 7, 0}, {6, 1, 11, 0}, {6, 2, 10, 0}, {6, 3, 9, 0}, {6, 4, 8, 0}, {1, 4, 2, 1}, {2, 4, 3, 1}, {3, 4, 4, 1}, {4, 4, 5, 1}, {5, 4, 1, 1}, {7, 4, 11, 1}, {11, 4, 10, 1}, {10, 4, 9, 1}, {9, 4, 8, 1}, {8, 4, 7, 1}, {1, 2, 11, 2}, {2, 2, 7, 2}, {3, 2, 8, 2}, {4, 2, 9, 2}, {5, 2, 10, 2}, {1, 3, 7, 3}, {2, 3, 8, 3}, {3, 3, 9, 3}, {4, 3, 10, 3}, {5, 3, 11, 3}};
static constexpr Link icosaLinks[] = {{0, 1, 1, 2}, {1, 1, 2, 2}, {2, 1, 3, 2}, {3, 1, 4, 2}, {4, 1, 0, 2}, {16, 1, 15, 2}, {17, 1, 16, 2}, {18, 1, 17, 2}, {19, 1, 18, 2}, {15, 1, 19, 2}, {0, 0, 5, 0}, {1, 0, 6, 0}, {2, 0, 7, 0}, {3, 0, 8, 0}, {4, 0, 9, 0}, {10, 0, 15, 0}, {11, 0, 16, 0}, {12, 0, 17, 0}, {13, 0, 18, 0}, {14, 0, 19, 0}, {5, 2, 11, 2}, {6, 2, 12, 2}, {7, 2, 13, 2}, {8, 2, 14, 2}, {9, 2, 10, 2}, {5, 1, 10, 1}, {6, 1, 11, 1}, {7, 1, 12, 1}, {8, 1, 13, 1}, {9, 1, 14, 1}};
static constexpr Link smStDodecaLinks[] = {{0, 0, 1, 0}, {0, 1, 2, 0}, {0, 2, 3, 0}, {0, 3, 4, 0}, {0, 4, 5, 0}, {6, 0, 7, 0}, {6, 1, 8, 0}, {6, 2, 9, 0}, {6, 3, 10, 0}, {6, 4, 11, 0}, {1, 1, 7, 1}, {1, 2, 4, 3}, {1, 3, 3, 2}, {1, 4, 9, 4}, {2, 1, 11, 1}, {2, 2, 5, 3}, {2, 3, 4, 2}, {2, 4, 8, 4}, {3, 1, 10, 1}, {3, 3, 5, 2}, {3, 4, 7, 4}, {4, 1, 9, 1}, {4, 4, 11, 4}, {5, 1, 8, 1}, {5, 4, 10, 4}, {7, 2, 10, 3}, {7, 3, 9, 2}, {8, 2, 11, 3}, {8, 3, 10, 2}, {9, 3, 11, 2}};
static constexpr Link grStDodecaLinks[] = {{0, 0, 1, 0}, {0, 1, 2, 0}, {0, 2, 3, 0}, {0, 3, 4, 0}, {0, 4, 5, 0}, {6, 0, 7, 0}, {6, 1, 8, 0}, {6, 2, 9, 0}, {6, 3, 10, 0}, {6, 4, 11, 0}, {1, 2, 7, 2}, {1, 1, 5, 4}, {1, 3, 11, 3}, {1, 4, 2, 1}, {2, 2, 11, 2}, {2, 3, 10, 3}, {2, 4, 3, 1}, {3, 2, 10, 2}, {3, 3, 9, 3}, {3, 4, 4, 1}, {4, 2, 9, 2}, {4, 3, 8, 3}, {4, 4, 5, 1}, {5, 2, 8, 2}, {5, 3, 7, 3}, {7, 1, 11, 4}, {7, 4, 8, 1}, {8, 4, 9, 1}, {9, 4, 10, 1}, {10, 4, 11, 1}};
static constexpr Link grIcosaLinks[] = {{0, 0, 1, 0}, {0, 1, 2, 0}, {0, 2, 3, 0}, {1, 1, 4, 0}, {2, 1, 5, 0}, {3, 1, 6, 0}, {4, 1, 7, 0}, {5, 1, 8, 0}, {6, 1, 9, 0}, {4, 2, 10, 0}, {5, 2, 11, 0}, {6, 2, 12, 0}, {10, 1, 13, 0}, {11, 1, 14, 0}, {12, 1, 15, 0}, {10, 2, 16, 0}, {11, 2, 17, 0}, {12, 2, 18, 0}, {13, 2, 19, 0}, {1, 2, 8, 1}, {2, 2, 9, 1}, {3, 2, 7, 1}, {7, 2, 18, 2}, {8, 2, 16, 2}, {9, 2, 17, 2}, {13, 1, 18, 1}, {14, 1, 16, 1}, {14, 2, 19, 2}, {15, 1, 17, 1}, {15, 2, 19, 1}};
static constexpr Link cuboctaLinks[] = {{8, 0, 0, 0}, {8, 1, 1, 0}, {8, 2, 2, 0}, {8, 3, 3, 0}, {9, 0, 0, 1}, {9, 1, 3, 2}, {9, 2, 7, 2}, {9, 3, 4, 0}, {10, 0, 1, 1}, {10, 1, 0, 2}, {10, 2, 4, 2}, {10, 3, 5, 0}, {11, 0, 2, 1}, {11, 1, 1, 2}, {11, 2, 5, 2}, {11, 3, 6, 0}, {12, 0, 3, 1}, {12, 1, 2, 2}, {12, 2, 6, 2}, {12, 3, 7, 0}, {13, 0, 4, 1}, {13, 1, 7, 1}, {13, 2, 6, 1}, {13, 3, 5, 1}};
static constexpr Link icosidodecaLinks[] = {{20, 0, 0, 0}, {20, 1, 1, 0}, {20, 2, 2, 0}, {20, 3, 3, 0}, {20, 4, 4, 0}, {21, 0, 0, 1}, {21, 1, 4, 2}, {21, 2, 5, 0}, {21, 3, 15, 2}, {21, 4, 6, 1}, {22, 0, 1, 1}, {22, 1, 0, 2}, {22, 2, 6, 0}, {22, 3, 19, 2}, {22, 4, 7, 1}, {23, 0, 2, 1}, {23, 1, 1, 2}, {23, 2, 7, 0}, {23, 3, 18, 2}, {23, 4, 8, 1}, {24, 0, 3, 1}, {24, 1, 2, 2}, {24, 2, 8, 0}, {24, 3, 17, 2}, {24, 4, 9, 1}, {25, 0, 4, 1}, {25, 1, 3, 2}, {25, 2, 9, 0}, {25, 3, 16, 2}, {25, 4, 5, 1}, {26, 0, 10, 0}, {26, 1, 11, 0}, {26, 2, 12, 0}, {26, 3, 13, 0}, {26, 4, 14, 0}, {27, 0, 10, 1}, {27, 1, 14, 2}, {27, 2, 15, 0}, {27, 3, 5, 2}, {27, 4, 16, 1}, {28, 0, 11, 1}, {28, 1, 10, 2}, {28, 2, 16, 0}, {28, 3, 9, 2}, {28, 4, 17, 1}, {29, 0, 12, 1}, {29, 1, 11, 2}, {29, 2, 17, 0}, {29, 3, 8, 2}, {29, 4, 18, 1}, {30, 0, 13, 1}, {30, 1, 12, 2}, {30, 2, 18, 0}, {30, 3, 7, 2}, {30, 4, 19, 1}, {31, 0, 14, 1}, {31, 1, 13, 2}, {31, 2, 19, 0}, {31, 3, 6, 2}, {31, 4, 15, 1}};
// clang-format on

struct ReferencePolyhedron {
    int id; // of the symbol
    int triangles, squares, pentagons, pentagrams;
    std::span<const Link> links;
    double angle; // between neighbouring faces
    PolyhedronType type;
};

static constexpr ReferencePolyhedron referencePolyhedra[] = {
    {1, 4, 0, 0, 0, tetraLinks, 1.2309594173407747, Convex},
    {2, 0, 6, 0, 0, cubeLinks, 1.5707963267948966, Convex},
    {3, 8, 0, 0, 0, octaLinks, 1.9106332362490186, Convex},
    {4, 0, 0, 12, 0, dodecaLinks, 2.0344439357957027, Convex},
    {5, 20, 0, 0, 0, icosaLinks, 2.411864997362827, Convex},
    {6, 0, 0, 0, 12, smStDodecaLinks, 2.0344439357957027, AnyPolyhedron},
    {7, 0, 0, 0, 12, grStDodecaLinks, 1.1071487177940904, AnyPolyhedron},
    {8, 0, 0, 12, 0, smStDodecaLinks, 1.1071487177940904, AnyPolyhedron},
    {9, 20, 0, 0, 0, grIcosaLinks, 0.7297276562269663, AnyPolyhedron},
    {15, 8, 6, 0, 0, cuboctaLinks, 2.186276035465284, Convex},
    {18, 20, 0, 12, 0, icosidodecaLinks, 2.489234513805425, Convex},
};

static constexpr double edgeLength = 5;

static void setTo(Net& net, const ReferencePolyhedron& solid)
{
    const auto add = [&](int count, int n, int d) {
        Face face;
        face.setToRegularPolygon(n, d, edgeLength);
        net.faces.insert(net.faces.end(), count, face);
    };
    add(solid.triangles, 3, 1);
    add(solid.squares, 4, 1);
    add(solid.pentagons, 5, 1);
    add(solid.pentagrams, 5, 2);
    for (const Link& link : solid.links) {
        const EdgeRef a{link.face1, link.edge1}, b{link.face2, link.edge2};
        net.glue(a, b);
        for (EdgeRef edge : {a, b}) net.at(edge).angle = net.at(edge).restAngle = solid.angle;
    }
    net.referenceFace = 0;
    FoldingContext context;
    context.createFrom(net, 0);
    context.operate(net);
    net.updateEdgeConnections(true);
}

} // namespace mk::Nets

using namespace mk;
using namespace mk::Nets;

int MKGetReferencePolyhedron3(const MKReferencePolyhedronSymbol* symbol, sMKNet3* net)
{
    return on(net, [&](Net& net) {
        if (!symbol || symbol->id < 1 || symbol->id > 24) return -1;
        net.clear();
        const auto solid = std::ranges::find(referencePolyhedra, symbol->id, &ReferencePolyhedron::id);
        if (solid == std::end(referencePolyhedra)) return 0;
        setTo(net, *solid);
        return int(solid->type);
    });
}
