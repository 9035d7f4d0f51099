// Objects become clipboard data: the XML that a file would hold for them, under one root element.
//
// A copy holds what was chosen, with its names, and all that this is built from, down to the points. A point keeps its
// construction when that begins at copied objects, like the middle of two copied points. Any other is free in the copy.
// What every page has comes along only for what is built on it.
//
// A page comes with all that it shows, also of other pages.
//
// In its own document a copy goes on using what it only refers to: the values in a text whose figure wasn't chosen, and
// what lies on other pages. The clipboard lists these objects.

#include "copy-paste.h"
#include "members.h"

#include "zyvde-geometry3.h"
#include "zyvde-views.h"

#include <algorithm>
#include <map>

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- what comes along

// The members of the document that can be reached from the first ones. `next` names the neighbours of an object,
// `admits` says where the walk may go.
template <class Admits, class Next> ObjectSet reach(sDEObject* document, Objects work, Admits admits, Next next)
{
    ObjectSet reached;
    while (!work.empty()) {
        sDEObject* object = work.back();
        work.pop_back();
        if (object && DEGetOwner(object) == document && !hasState(object, DENoSerialize) && admits(object) &&
            reached.insert(object))
            next(object, work);
    }
    return reached;
}

void addReferences(sDEObject* object, Objects& work)
{
    std::vector<int> attributes;
    DEGetAttributeNames(object, DEIntegerStreamToVector(attributes));
    for (const int attribute : attributes) std::ranges::copy(elementsOf(object, attribute), std::back_inserter(work));
}

bool canStandFree(sDEObject* object)
{
    return DEProcessMessage(object, query_free_relation, nullptr) == 1;
}

// Tells whose construction begins at given objects, and else only at what every page has.
class Origins {
  public:
    explicit Origins(const ObjectSet& given) : given_(given) {}

    bool hold(sDEObject* object)
    {
        const auto [known, isNew] = known_.try_emplace(object, false);
        if (!isNew) return known->second;
        Objects inputs = inputsOf(DEGetControllingRelation(object));
        std::erase_if(inputs, belongsToPage);
        return known->second = !inputs.empty() && std::ranges::all_of(inputs, [&](sDEObject* input) {
                   return given_.contains(input) || hold(input);
               });
    }

  private:
    const ObjectSet& given_;
    std::map<sDEObject*, bool> known_;
};

// The selection but for the ground, the origin and the axes with their names, unless nothing else is selected.
Objects withoutPage(const Objects& selection)
{
    Objects figure = selection;
    std::erase_if(figure, [](sDEObject* one) { return belongsToPage(one) || belongsToPage(getLabelTarget(one)); });
    return figure.empty() ? selection : figure;
}

// What is seen as a part of the figure: names, numbers that were typed, and corners, edges and faces that became
// objects of their own.
Objects partsOf(const ObjectSet& figure)
{
    Objects parts;
    const auto add = [&](sDEObject* object) {
        for (sDEObject* one : {object, getNameLabel(object), getFirstContainingLabel(object)})
            if (canBeSelected(one)) parts.push_back(one);
    };
    for (sDEObject* object : figure.objects()) {
        if (!isA(object, plane3) || !belongsToPage(object)) add(object);
        for (sDEObject* user : usersOf(object))
            for (const int part :
                 {vertex_of_polynet3, edge_of_polynet3, face_of_polynet3, vertex_of_subplane3, edge_of_subplane3})
                if (isA(user, part)) std::ranges::for_each(outputsOf(user), add);
    }
    return parts;
}

// A locus shows how all moves that leads to it.
void addWaysOfLoci(Objects& figure)
{
    ObjectSet ways;
    for (sDEObject* one : figure)
        if (sDEObject* relation = DEGetControllingRelation(one); isA(relation, locus_of_point_driven_by_object3))
            ways.insert(relation);
    DEExtendSetToInputs(ways, true, nullptr);
    std::ranges::copy(ways.objects(), std::back_inserter(figure));
}

ObjectSet findFigure(sDEObject* document, const Objects& selection)
{
    Objects first = withoutPage(selection);
    addWaysOfLoci(first);
    const auto admits = [](sDEObject* object) { return !isA(object, page) && !isA(object, view); };
    const auto find = [&](auto comesAlong) {
        return reach(document, first, admits, [&](sDEObject* object, Objects& work) {
            if (!canStandFree(object) || comesAlong(object)) work.push_back(DEGetControllingRelation(object));
            if (isA(object, text))
                std::ranges::copy_if(elementsOf(object, in_objects), std::back_inserter(work), comesAlong);
            else
                addReferences(object, work);
        });
    };
    const ObjectSet core = find([](sDEObject*) { return false; });
    std::ranges::copy(partsOf(core), std::back_inserter(first));
    Origins origins(core);
    return find([&](sDEObject* object) { return origins.hold(object); });
}

// ---------------------------------------------------------------------------------------------- writing

bool storeBytes(const std::string& bytes, int kind, sDEObject* clipboard)
{
    DEClipboardItem item{kind, bytes.c_str()};
    return DEProcessMessage(clipboard, set_clipboard_data, &item) == 1;
}

bool storeText(const std::wstring& text, int kind, sDEObject* clipboard)
{
    std::string bytes;
    utf8Encode(bytes, text);
    return storeBytes(bytes, kind, clipboard);
}

// The elements of objects under one root. Pasted objects are numbered in the order in which they are added here.
class ObjectTree {
  public:
    explicit ObjectTree(sDEObject* owner) : root_(DECreateTreeRep(DEGetClass(owner), nullptr)) {}

    sDETreeRep* add(sDEObject* object)
    {
        sDETreeRep* element = root_ && !hasState(object, DENoSerialize) ? DESerializeObject(object) : nullptr;
        if (!element) return nullptr;
        if (isA(object, text)) addShownValues(object, *element);
        (last_ ? last_->next : root_->child) = element;
        last_ = element;
        if (isA(object, page) && !DEGetAttributeSize(object, layers))
            addElement(element, layers, L"default_layer hidden_layer");
        return element;
    }

    bool store(int kind, sDEObject* clipboard) const
    {
        // Piece by piece, since the whole text in wide characters is four times as large.
        std::string xml;
        sDEOutStream encoder{[](void* bytes, const wchar_t* piece, int length) {
                                 utf8Encode(*static_cast<std::string*>(bytes), std::wstring(piece, length));
                             },
                             &xml};
        return last_ && DESerializeTreeRep(root_.get(), &encoder) >= 0 && storeBytes(xml, kind, clipboard);
    }

  private:
    OwnedTree root_;
    sDETreeRep* last_ = nullptr;
};

// The numbers tell the order of construction, which undo keeps; the age of the objects in memory doesn't.
Objects inOrderOfConstruction(Objects objects)
{
    std::ranges::stable_sort(objects, std::ranges::greater(), DEGetID);
    return objects;
}

bool storeMembers(sDEObject* owner, const Objects& objects, int kind, sDEObject* clipboard)
{
    ObjectTree tree(owner);
    for (sDEObject* object : inOrderOfConstruction(objects))
        if (DEGetOwner(object) == owner) tree.add(object);
    return tree.store(kind, clipboard);
}

// A point that leaves its construction behind gets one by which it can be dragged.
bool storeFigure(sDEObject* document, const ObjectSet& figure, sDEObject* clipboard)
{
    ObjectTree tree(document);
    int number = 0;
    for (sDEObject* object : inOrderOfConstruction(figure.objects())) {
        const bool isLoose = canStandFree(object) && !figure.contains(DEGetControllingRelation(object));
        if (const OwnedObject relation(isLoose && !marksCut(object) ? askObject(object, construct_free_relation)
                                                                    : nullptr);
            sDETreeRep* element = relation ? tree.add(relation.get()) : nullptr) {
            while (DEGetMemberByID(document, --number)) {}
            std::wstring written;
            DESerializeID(number, DEOutStreamToString(written));
            addElement(element, id, written);
        }
        // A circle is seen from the side of a plane that holds it, and the copy may leave that plane behind.
        if (sDETreeRep* element = tree.add(object)) DEProcessMessage(object, keep_side, element);
    }
    return tree.store(DEClipboardFigure, clipboard);
}

} // namespace

bool copyTextObjectToClipboard(const std::wstring& markup, sDEObject* clipboard)
{
    return storeText(markup, DEClipboardText, clipboard);
}

bool copyBitmapObjectToClipboard(sDEObject* picture, sDEObject* clipboard)
{
    const OwnedTree tree(DESerializeObject(picture));
    for (const sDETreeRep* element = tree ? tree->child : nullptr; element; element = element->next)
        if (element->name == png_data && element->text) return storeText(element->text, DEClipboardImage, clipboard);
    return false;
}

bool copyDynamicObjects(sDEObject* document, const Objects& selection, sDEObject* clipboard)
{
    DE_REQUIRE(document && clipboard, false);
    DEProcessTasks(0);
    const ObjectSet figure = findFigure(document, selection);
    Objects shown; // in texts
    for (sDEObject* object : figure.objects())
        if (isA(object, text)) std::ranges::copy(elementsOf(object, in_objects), std::back_inserter(shown));
    std::erase_if(shown, [&](sDEObject* value) { return figure.contains(value); });
    setElements(clipboard, in_objects, shown);
    return storeFigure(document, figure, clipboard);
}

bool copyLayoutObjectsToClipboard(sDEObject* owner, const Objects& objects, sDEObject* clipboard)
{
    DE_REQUIRE(owner && clipboard, false);
    DEProcessTasks(0);
    return storeMembers(owner, objects, DEClipboardLayout, clipboard);
}

bool copyDocumentObjectsToClipboard(sDEObject* document, sDEObject* target, sDEObject* clipboard)
{
    DE_REQUIRE(document && clipboard, false);
    DEProcessTasks(0);
    const Objects pages = !target             ? membersOf(document, page)
                          : isA(target, page) ? Objects{target}
                                              : Objects{DEGetControllingRelation(target)};
    if (!std::ranges::all_of(pages, [](sDEObject* one) { return isA(one, page); })) return false;
    ObjectSet own(pages);
    for (sDEObject* one : pages)
        for (sDEObject* itsLayer : {pageInfoOf(one).visibleLayer, pageInfoOf(one).hiddenLayer}) own.insert(itsLayer);
    // A number does when its arrows do.
    const auto liesElsewhere = [&](sDEObject* object) {
        sDEObject* relation = DEGetControllingRelation(object);
        Objects made = outputsOf(relation ? relation : object);
        made.push_back(object);
        return std::ranges::any_of(made, [&](sDEObject* one) {
            sDEObject* itsLayer = DEGetAttributeElement(one, graphic_layers, 0);
            return itsLayer && !own.contains(itsLayer);
        });
    };
    Objects shown = membersOf(document, gobject);
    std::erase_if(shown, liesElsewhere);
    std::ranges::copy(pages, std::back_inserter(shown));
    const auto find = [&](bool isWhole) {
        const auto admits = [&](sDEObject* object) {
            if (isA(object, page) || isA(object, layer)) return own.contains(object);
            if (isA(object, view)) return own.contains(DEGetControllingRelation(object));
            return isWhole || !liesElsewhere(object);
        };
        return reach(document, shown, admits, [](sDEObject* object, Objects& work) {
            addReferences(object, work);
            work.push_back(DEGetControllingRelation(object));
        });
    };
    const ObjectSet all = find(true), atHome = find(false);
    Objects elsewhere = all.objects();
    std::erase_if(elsewhere, [&](sDEObject* one) { return atHome.contains(one); });
    setElements(clipboard, in_objects, elsewhere);
    return storeMembers(document, all.objects(), DEClipboardDocument, clipboard);
}

} // namespace de
