/*
 * Collects the begin, vertex and end commands sent to `device` into a list of primitives that
 * tests can compare. `receive` finds its recorder through the user pointer, opens a primitive,
 * adds vertices to the last one and closes it, while `open` checks that order. Coordinates are
 * copied, so they outlive the call.
 */
#pragma once
// A graphic device that keeps what it receives.

#include "mk.h"
#include <gtest/gtest.h>
#include <vector>

struct Recorder {
    struct Vertex {
        int flags;
        std::vector<double> point, tex;
        const double* address; // tells whether the sender kept what it sent before
    };
    struct Primitive {
        int kind;
        std::vector<Vertex> vertices;
    };
    std::vector<Primitive> primitives;
    MKGraphicDevice device{{}, MK_DEVICE_POINTS | MK_DEVICE_CURVES | MK_DEVICE_SURFACES, receive, this};

    Recorder() = default;
    // The device holds this object's address, so a copy would go on filling the first recorder.
    Recorder(const Recorder&) = delete;
    ~Recorder() { EXPECT_FALSE(open) << "a primitive without an end"; }

    std::vector<int> kinds() const
    {
        std::vector<int> result;
        for (const Primitive& primitive : primitives) result.push_back(primitive.kind);
        return result;
    }

  private:
    bool open = false;

    static void receive(void* user, const MKGraphicDeviceData* data)
    {
        auto& self = *static_cast<Recorder*>(user);
        EXPECT_EQ(self.open, data->command != MK_BEGIN_PRIMITIVE);
        self.open = data->command != MK_END_PRIMITIVE;
        if (data->command == MK_BEGIN_PRIMITIVE) self.primitives.push_back({data->kind, {}});
        if (data->command != MK_VERTEX) return;
        // Curved primitives hold all their pieces in one vertex, which then counts them.
        const bool isStrip = self.primitives.back().kind >= 10 && data->kind > 0;
        // A strip of 2 pieces brings 18 point and 4 texture numbers; a plain vertex has 4 and 2.
        const int n = isStrip ? 9 * data->kind : 4, m = isStrip ? 2 * data->kind : 2;
        Vertex vertex{data->kind, {data->point, data->point + n}, {}, data->point};
        if (data->tex) vertex.tex.assign(data->tex, data->tex + m);
        self.primitives.back().vertices.push_back(vertex);
    }
};
