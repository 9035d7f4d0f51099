// Solids on points: they follow their corners, and tools build them.

#include "construction_fixture.h"

using namespace names;

namespace {

class PolyhedraTest : public ConstructionTest {
  protected:
    static int typeOf(sDEObject* solid)
    {
        DEPolynet3Info info{};
        return de::getPolynet3Info(solid, &info) ? info.type : -1;
    }
};

TEST_F(PolyhedraTest, ToolsAskForCorners)
{
    const std::map<char, sDEObject*> objects = {
        {'a', freePoint(0, 0, 0)},
        {'b', freePoint(3, 0, 0)},
        {'c', freePoint(0, 3, 0)},
        {'d', freePoint(0, 0, 3)},
        {'u', build(vector_by_two_points3, {freePoint(1, 1, 1), freePoint(1, 1, 3)})},
        {'p', makePolygon({point(0, 0, 0), point(2, 0, 0), point(2, 2, 0), point(0, 2, 0)})},
    };
    struct Case {
        Sample sample;
        double size;
    };
    for (const auto& [sample, size] : std::vector<Case>{
             {{tetrahedron_by_four_points3,
               "abcd",
               {L"tbfp3_tetrahedron_by_x_string", L"tbfp3_by_x_string", L"tbfp3_by_x_string",
                L"tbfp3_and_by_x_string"}},
              4.5},
             {{polynet_product_of_subplane_and_vector3, "pu", {L"pposav_prism_of_x_string", L"pposav_by_x_string"}}, 8},
             {{polynet_product_of_subplane_and_vector3, "up", {L"pposav_prism_by_x_string", L"pposav_of_x_string"}}, 8},
             {{polynet_by_polygon_and_point3,
               "pd",
               {L"pbpap_pyramid_with_base_x_string", L"pbpap_with_vertex_x_string"}},
              4},
             {{polynet_by_polygon_and_point3,
               "dp",
               {L"pbpap_pyramid_with_vertex_x_string", L"pbpap_with_base_x_string"}},
              4},
         })
        EXPECT_NEAR(volume(check(sample, objects)), size, 1e-9) << sample.entries;
}

} // namespace
