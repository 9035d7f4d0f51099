// Builds constructions as the user's tools do, and moves the points that they hang on.
#pragma once

#include "figure_fixture.h"

class ConstructionTest : public FigureTest {
  protected:
    struct Answer {
        int result = 0;
        std::wstring help; // the key of the text
        std::vector<sDEObject*> created, hints, existing;
    };

    // Offers the entries to the tool of a class, the newest one last.
    Answer pick(sDEObject* prototype, std::vector<sDEObject*> entries, unsigned modifiers = 0, bool hover = false)
    {
        Answer answer;
        DEObjectStreamToVector created(answer.created), hints(answer.hints), existing(answer.existing);
        DEInputEvent event{};
        event.kind = hover ? DEMoveEvent : DEClickEvent;
        event.modifiers = modifiers;
        DEProcessConstructorInput input{};
        input.count = static_cast<int>(entries.size());
        input.objects = entries.data();
        input.event = &event;
        input.pickIndex = -1;
        input.owner = document;
        input.hover = hover;
        input.created = created;
        input.hints = hints;
        input.existing = existing;
        answer.result = DEProcessMessage(prototype, names::process_constructor_input, &input);
        if (input.help > 0) answer.help = DEGetString(input.help);
        return answer;
    }
    Answer pick(int classId, std::vector<sDEObject*> entries, unsigned modifiers = 0, bool hover = false)
    {
        sDEObject* prototype = DECreateObject(classId, nullptr, nullptr);
        Answer answer = pick(prototype, std::move(entries), modifiers, hover);
        DEDestroyObject(prototype);
        return answer;
    }

    static void compute(const std::vector<sDEObject*>& created)
    {
        ASSERT_FALSE(created.empty());
        DEProcessMessage(created[0], names::create_links, nullptr);
        DEScheduleUpdateActivity(created[0]);
        DEProcessMessage(created[0], names::operate, nullptr);
    }

    // The outputs of a construction that the tool completes with these entries.
    std::vector<sDEObject*> buildAll(int classId, std::vector<sDEObject*> entries, unsigned modifiers = 0)
    {
        Answer answer = pick(classId, std::move(entries), modifiers);
        EXPECT_EQ(answer.result, 2) << "the tool of class " << classId;
        if (answer.created.size() < 2) return {nullptr};
        compute(answer.created);
        return {answer.created.begin() + 1, answer.created.end()};
    }
    sDEObject* build(int classId, std::vector<sDEObject*> entries, unsigned modifiers = 0)
    {
        return buildAll(classId, std::move(entries), modifiers)[0];
    }

    sDEObject* point(double x, double y, double z)
    {
        sDEObject* made = create(names::point3);
        move(made, x, y, z);
        return made;
    }
    // The whole figure follows.
    static void move(sDEObject* point, double x, double y, double z)
    {
        std::wostringstream text;
        text.precision(17);
        text << L'(' << x << L',' << y << L',' << z << L",1)";
        EXPECT_EQ(parse(point, names::value, text.str().c_str()), 1);
        DEProcessTasks(0);
    }

    // Does the construction of an object say that it lies on another?
    static int liesOn(sDEObject* object, sDEObject* support)
    {
        return DEProcessMessage(object, names::does_belong_to, support);
    }
    static std::vector<sDEObject*> objectsOn(sDEObject* object)
    {
        std::vector<sDEObject*> objects;
        DEObjectStreamToVector stream(objects);
        EXPECT_GE(DEProcessMessage(object, names::get_objects_on, &stream.stream), 0);
        return objects;
    }
};
