// A new document in which figures are built without a pointer, and its view alone in a context: to look at and to pick
// in. For tests and benchmarks.
#pragma once

#include "interface/workbench.h"

class Studio : public Workbench {
  public:
    using Workbench::Workbench;

    // The ground, the origin and the unit vectors go out of sight.
    void clearStage() const
    {
        for (sDEObject* one : all(names::gobject)) de::setState(one, DENoDisplay);
    }

    static void read(sDEObject* object, int element, const std::wstring& text)
    {
        if (DEProcessMessage(object, names::parse_value_element,
                             de::OwnedTree(DECreateTreeRep(element, text.c_str())).get()) <= 0)
            throw std::runtime_error("a value was refused");
        DEProcessTasks(0);
    }
    sDEObject* point(const de::Vec& at) const
    {
        sDEObject* made = DECreateObject(names::point3, doc, nullptr);
        read(made, names::value,
             L"(" + std::to_wstring(at.x) + L"," + std::to_wstring(at.y) + L"," + std::to_wstring(at.z) + L",1)");
        adopt({made});
        return made;
    }

    // An object, or a place for a point that is not shown.
    struct Entry {
        Entry(sDEObject* object) : object(object) {}
        Entry(double x, double y, double z) : place{x, y, z} {}
        Entry(const de::Vec& place) : place(place) {}
        sDEObject* object = nullptr;
        de::Vec place;
    };
    // The first result of the tool when it is given these entries.
    sDEObject* make(const std::wstring& tool, const std::vector<Entry>& entries) const
    {
        de::Objects inputs, made, others;
        for (const Entry& entry : entries) {
            inputs.push_back(entry.object ? entry.object : point(entry.place));
            if (!entry.object) de::setState(inputs.back(), DENoDisplay);
        }
        const Layout boxes = layout();
        DEInputEvent click{};
        DEPickVector centre{0, 0, nullptr, 1, {0, 0, 50}, {0, 0, -1}, {1, 0, 0}, {0, 1, 0}};
        click.kind = DEClickEvent;
        click.pickVector = &centre;
        click.unitsPerPixelX = click.unitsPerPixelY = 1 / resolution;
        double left = 0, top = 0;
        DEGetObjectBoxInHierarchy(boxes.get(), activeView(), &click.box, &left, &top);
        DEObjectStreamToVector toMade(made), toOthers(others);
        DEProcessConstructorInput input{int(inputs.size()), inputs.data(), &click,   -1, doc, 0, toMade,
                                        toOthers,           toOthers,      toOthers, 0,  0,   0};
        if (DEProcessMessage(named(tool), names::process_constructor_input, &input) != 2 || made.size() < 2)
            throw std::runtime_error("no result from " + std::string(tool.begin(), tool.end()));
        adopt(made);
        return made[1];
    }
    // Gives the object one of the application's styles, sizes or colours.
    sDEObject* dress(sDEObject* object, int attribute, const std::wstring& name) const
    {
        DEGraphicAttributesValues settled{};
        DEProcessMessage(object, names::get_graphic_attributes_values, &settled);
        if (!named(name) || de::setElement(object, attribute, named(name)) < 0)
            throw std::runtime_error("no such look");
        DEScheduleUpdateLinks(object);
        DEScheduleOperate(object);
        DEProcessTasks(0);
        return object;
    }
    // The view takes camera and lens from one of the application's.
    void lookThrough(const std::wstring& definition) const
    {
        for (const int part : {names::projection, names::optics})
            de::setElement(activeView(), part, DEGetAttributeElement(named(definition), part, 0));
        DEProcessTasks(0);
    }

    // ------------------------------------------------------------------------------------------ the view alone

    // From now on the view fills a context of this size.
    void frame(int width, int height, double pixelsPerCentimetre = resolution, int samples = 0)
    {
        context.reset();
        context = std::make_unique<GLContext>(width, height, samples);
        scale_ = pixelsPerCentimetre;
        DEViewValues size{width / scale_, height / scale_, 0, 0, true};
        DEProcessMessage(activeView(), names::set_view_values, &size);
    }
    void paint(unsigned flags = 0) const { render(0, 0, context->width, context->height, nullptr, flags); }
    Picture picture(unsigned flags = 0) const
    {
        paint(flags);
        return context->picture();
    }
    Spot pixelOf(const de::Vec& place) const
    {
        DEProjectLabelAnchor shown{{place.x, place.y, place.z, 1}, {}};
        DEProcessMessage(activeView(), names::calculate_label_offset, &shown);
        return {int(context->width / 2.0 + shown.position.x * scale_),
                int(context->height / 2.0 - shown.position.y * scale_)};
    }
    std::vector<DEPickInfo> pick(Spot spot, int capacity = DE_PICK_VECTOR_CAPACITY)
    {
        std::vector<DEPickInfo> entries(capacity);
        ray = {0, capacity, entries.data(), 0, {}, {}, {}, {}};
        render(spot.x - 2, spot.y - 2, DE_PICK_BOX_SIZE, DE_PICK_BOX_SIZE, &ray, 0);
        entries.resize(ray.count);
        ray.entries = nullptr;
        return entries;
    }
    DEPickVector ray{}; // of the last pick

    void render(int x, int y, int width, int height, DEPickVector* picks, unsigned flags) const
    {
        DEBoxHierarchy box{0, 0, double(context->width), double(context->height), activeView(), {}, {}, {}};
        DERenderDocumentWorkspace request{&box, resolution, resolution, scale_ / resolution, 0,     0,    0, 0, x,
                                          y,    width,      height,     context->height,     picks, flags};
        if (DEProcessMessage(doc, names::glrender_document_workspace, &request) < 0)
            throw std::runtime_error("the view was not drawn");
    }

  private:
    void adopt(const de::Objects& made) const
    {
        for (sDEObject* one : made) {
            DEAssignID(one);
            if (de::isA(one, names::gobject))
                de::setElement(one, names::graphic_layers, DEGetAttributeElement(activePage(), names::layers, 0));
            DEScheduleUpdateLinks(one);
            DEScheduleUpdateActivity(one);
            DEScheduleOperate(one);
        }
        DEProcessTasks(0);
    }

    double scale_ = resolution;
};
