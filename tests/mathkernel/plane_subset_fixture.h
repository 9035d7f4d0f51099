/*
 * Holds the plane, region, symbol and results that the polygon tests share, with helpers that work
 * on them. polygon() fills carrier, region and symbol, and contains() and area() then ask about
 * whatever those hold, so a region has to be set first unless the whole plane is meant.
 */
#pragma once
// A plane with a region of it, and short ways to build polygons and to ask about places.

#include "mathkernel/linear_fixture.h"
#include <vector>

class PlaneSubsetTest : public LinearTest {
  protected:
    using Place = Numbers<3>;

    using LinearTest::point;
    static Owned<sMKPoint3> point(const Place& x) { return point(x[0], x[1], x[2]); }
    static void expectNear(sMKPoint3* found, const Place& expected)
    {
        expectPoint(found, expected[0], expected[1], expected[2]);
    }

    // The kind of the polygon, 0 when it is refused.
    int polygon(const std::vector<Place>& corners)
    {
        std::vector<Owned<sMKPoint3>> points;
        std::vector<sMKPoint3*> handles;
        // The kernel gets plain handles, while the vector of owners keeps the points alive until
        // the call is over.
        for (const Place& corner : corners) handles.push_back(points.emplace_back(point(corner)));
        return MKGetPolygonByNPoints3(int(corners.size()), handles.data(), carrier, region, &symbol);
    }
    int contains(const Place& x)
    {
        // The place must lie in the carrier plane, since it is first turned into a parameter of
        // that plane.
        auto parameter = MK_NEW(PlaneParameter3);
        EXPECT_EQ(MKGetParameterFromPlanePoint3(point(x), carrier, parameter), 1);
        return MKIsParameterInPlaneSubset3(parameter, carrier, region);
    }
    double area()
    {
        EXPECT_EQ(MKGetAreaOfSubplane3(carrier, region, 0, measure), 1);
        return value(measure);
    }

    Owned<sMKPlane3> carrier = MK_NEW(Plane3);
    Owned<sMKPlaneSubset3> region = MK_NEW(PlaneSubset3);
    MKRegularPolygonSymbol symbol{-1, -1};
    Owned<sMKReal> measure = MK_NEW(Real);
    Owned<sMKPoint3> result = MK_NEW(Point3);
};
