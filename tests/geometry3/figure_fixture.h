// A document with figures: objects made from their stored text, and a device that writes down what they draw.
#pragma once

#include "base/module_fixture.h"

#include <cmath>
#include <zyvde-geometry3.h>

// What an object sent to a device, and the view that it was drawn for: the cube from -10 to 10, for surfaces from -100
// to 100.
class Drawing {
  public:
    struct Vertex {
        double x, y, z;
        int flags;
    };
    struct Shape {
        int kind;
        std::vector<Vertex> vertices;
    };
    std::vector<Shape> shapes;
    int answer;

    explicit Drawing(sDEObject* object, int flags = MK_DEVICE_POINTS | MK_DEVICE_CURVES | MK_DEVICE_SURFACES)
    {
        const double small[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 10};
        const double large[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 100};
        const de::Transfo3 curves, surfaces;
        de::mk().MKSetTransfoDoubleMatrix3(small, curves);
        de::mk().MKSetTransfoDoubleMatrix3(large, surfaces);
        DEGraphicDevice device{};
        device.kernel = {{}, flags, record, this};
        device.clipTransfo = curves;
        device.clipTransfo2 = surfaces;
        answer = DEProcessMessage(object, names::render_graphic3, &device);
    }

  private:
    static void record(void* user, const MKGraphicDeviceData* data)
    {
        auto& shapes = static_cast<Drawing*>(user)->shapes;
        if (data->command == MK_BEGIN_PRIMITIVE) shapes.push_back({data->kind, {}});
        if (data->command != MK_VERTEX) return;
        const double* p = data->point;
        shapes.back().vertices.push_back({p[0] / p[3], p[1] / p[3], p[2] / p[3], data->kind});
    }
};

class FigureTest : public ModuleTest {
  protected:
    std::vector<const wchar_t*> modules() const override { return {L"base", L"geometry3"}; }

    // An object of the document with this value; undefined without one.
    sDEObject* make(int classId, const wchar_t* text = nullptr)
    {
        sDEObject* object = create(classId);
        if (text) {
            EXPECT_EQ(parse(object, names::value, text), 1) << text;
        }
        return object;
    }

    // The finite coordinates of a point or vector; not numbers when it has none.
    static std::array<double, 3> at(sDEObject* object)
    {
        std::array<double, 3> c{NAN, NAN, NAN};
        DEProcessMessage(object, names::get_affine_double_coordinates, c.data());
        return c;
    }
};
