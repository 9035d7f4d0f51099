// Free points as a view handles them: clicks, drags with keys held, and what they show meanwhile.
#pragma once

#include "construction_fixture.h"

class FreePointTest : public ConstructionTest {
  protected:
    // What the pointer is at: a ray from the viewer through a place.
    struct Pointer : DEPickVector {
        Pointer(Place from, Place through) : DEPickVector{}
        {
            rayValid = 1;
            double length = 0;
            for (int i = 0; i < 3; ++i) length += (through[i] - from[i]) * (through[i] - from[i]);
            for (int i = 0; i < 3; ++i) {
                origin[i] = from[i];
                direction[i] = (through[i] - from[i]) / std::sqrt(length);
            }
        }
    };

    struct Free {
        sDEObject *relation, *point;
        operator sDEObject*() const { return point; }
    };
    Free makeFree(int relationClass, int input = 0, sDEObject* support = nullptr)
    {
        Free made{create(relationClass), create(names::point3)};
        if (input) set(made.relation, input, {support});
        set(made.relation, names::out_point, {made.point});
        DEProcessTasks(0);
        return made;
    }
    Free makeFreeInSpace(double x, double y, double z)
    {
        const Free made = makeFree(names::free_point_in_space3);
        type(made, x, y, z);
        return made;
    }

    static int type(const Free& free, double x, double y, double z)
    {
        double place[3] = {x, y, z};
        const int answer = DEProcessMessage(free.relation, names::set_affine_double_coordinates, place);
        DEProcessTasks(0);
        return answer;
    }
    static int translate(const Free& free, double x, double y, double z)
    {
        double by[3] = {x, y, z};
        const int answer = DEProcessMessage(free.relation, names::do_free_translate, by);
        DEProcessTasks(0);
        return answer;
    }
    static int click(const Free& free, Pointer pointer)
    {
        const int answer = DEProcessMessage(free.relation, names::set_position_from_pick_vector, &pointer);
        DEProcessMessage(free.relation, names::operate, nullptr);
        return answer;
    }

    // Clicks with the tool of a class, after these objects were picked: what it created, if it answers 2.
    std::vector<sDEObject*> clickWithTool(int classId, std::vector<sDEObject*> picked, Pointer pointer, int expected)
    {
        std::vector<sDEObject*> created;
        DEObjectStreamToVector stream(created);
        DEInputEvent event{};
        event.pickVector = &pointer;
        DEProcessConstructorInput input{};
        input.count = static_cast<int>(picked.size());
        input.objects = picked.data();
        input.event = &event;
        input.owner = document;
        input.created = stream;
        sDEObject* tool = DECreateObject(classId, nullptr, nullptr);
        EXPECT_EQ(DEProcessMessage(tool, names::process_constructor_input, &input), expected);
        DEDestroyObject(tool);
        EXPECT_EQ(created.size(), expected == 2 ? 2u : 0u);
        if (!created.empty()) compute(created);
        return created;
    }

    // A drag from its start to its end.
    class Drag {
      public:
        Drag(FreePointTest& test, const Free& free, Pointer pointer) : free_(free)
        {
            input_.document = test.document;
            started = send(DEDragStartEvent, pointer, 0);
        }
        ~Drag() { EXPECT_EQ(send(DEDragEndEvent, {{0, 0, 9}, {0, 0, 0}}, 0), started ? 1 : -1); }
        int to(Pointer pointer, unsigned modifiers = 0)
        {
            hints.clear();
            return send(DEDragMoveEvent, pointer, modifiers);
        }

        int started;
        std::vector<sDEObject*> hints;

      private:
        int send(int kind, Pointer pointer, unsigned modifiers)
        {
            DEObjectStreamToVector stream(hints);
            DEInputEvent event{};
            event.kind = kind;
            event.modifiers = modifiers;
            event.pickVector = &pointer;
            input_.event = &event;
            input_.hints = stream;
            const int answer = DEProcessMessage(free_.relation, names::process_manipulator_input, &input_);
            DEProcessTasks(0);
            return answer;
        }

        Free free_;
        DEProcessManipulatorInput input_{};
    };
};
