// Clipboard data becomes objects of a document: pages are numbered in, views are put on a page, figures on its layers.

#include "copy-paste.h"
#include "members.h"
#include "views/elements.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>
#include <tuple>
#include <utility>

using namespace names;

namespace de {

namespace {

// ---------------------------------------------------------------------------------------------- reading

// The youngest go first, since nothing uses them.
void destroyAll(std::span<sDEObject* const> objects)
{
    for (sDEObject* object : objects | std::views::reverse) DEDestroyObject(object);
}

// Takes the objects that fit out of the list, and out of the document.
template <class Test> void destroyIf(Objects& objects, Test fits)
{
    const auto doomed = std::ranges::stable_partition(objects, std::not_fn(fits));
    destroyAll(doomed);
    objects.erase(doomed.begin(), doomed.end());
}

// The data may come from any program. An element that is no object would be taken for a command, and no copy holds
// objects that open windows.
bool holdsOnlyContents(const sDETreeRep* parent, bool isRoot = true)
{
    for (const sDETreeRep* element = parent->child; element; element = element->next) {
        if (isRoot && !DEGetClassMessageProc(element->name)) return false;
        for (const int foreign : {window, print, document, system_clipboard})
            if (DEIsClassA(element->name, foreign) > 0) return false;
        if (!holdsOnlyContents(element, false)) return false;
    }
    return true;
}

void removeElementOf(sDETreeRep& data, const sDEObject* object)
{
    std::wstring number;
    DESerializeID(DEGetID(object), DEOutStreamToString(number));
    removeElement(data, [&](const sDETreeRep& element) {
        for (const sDETreeRep* part = element.child; part; part = part->next)
            if (part->name == id && part->text) return number == part->text;
        return false;
    });
}

const char* dataOf(sDEObject* clipboard, int kind)
{
    DEClipboardItem item{kind, nullptr};
    return DEProcessMessage(clipboard, get_clipboard_data, &item) == 1 ? item.mData : nullptr;
}

// A number that the data only mentions may mean any other object here. A text keeps its words.
void forgetStrangers(sDEObject* document, const Objects& created, const ObjectSet& known)
{
    const auto isStrange = [&](sDEObject* one) {
        return one && DEGetOwner(one) == document && DEGetID(one) < 0 && !isA(one, layer) && !known.contains(one);
    };
    for (sDEObject* object : created) {
        std::vector<int> attributes;
        DEGetAttributeNames(object, DEIntegerStreamToVector(attributes));
        for (const int attribute : attributes) {
            Objects used = elementsOf(object, attribute);
            if (std::ranges::none_of(used, isStrange)) continue;
            std::ranges::replace_if(used, isStrange, nullptr);
            setElements(object, attribute, used);
        }
        if (isA(object, text)) writeOutLostValues(object, {});
    }
}

// The new members, not linked yet. All of the data or nothing: half a construction is of no use. In its own document a
// copy goes on using what it used, as far as that is still there.
Objects createObjects(sDEObject* document, sDEObject* clipboard, int kind)
{
    const char* bytes = dataOf(clipboard, kind);
    if (!bytes) return {};
    DEProcessTasks(0);
    Objects usedHere = elementsOf(clipboard, in_objects);
    std::erase_if(usedHere, [=](sDEObject* one) { return !one || DEGetOwner(one) != document; });
    const OwnedTree tree(DEParseTreeRepFromString(bytes, static_cast<int>(std::string_view(bytes).size())));
    if (tree && holdsOnlyContents(tree.get())) {
        for (sDEObject* one : usedHere) removeElementOf(*tree, one);
        const auto before = std::ssize(membersOf(document));
        int problems = 0;
        DEParseAndCloneObjectElementsChecked(tree.get(), document, &problems);
        Objects created = membersOf(document);
        created.erase(created.begin(), created.begin() + before);
        if (!problems && !created.empty()) {
            ObjectSet known(created);
            for (sDEObject* one : usedHere) known.insert(one);
            forgetStrangers(document, created, known);
            return created;
        }
        destroyAll(created);
    }
    Message(DEWarning) << L"The data on the clipboard is damaged, nothing was pasted.";
    return {};
}

Objects only(Objects objects, int classId)
{
    std::erase_if(objects, [=](const sDEObject* object) { return !isA(object, classId); });
    return objects;
}

// ---------------------------------------------------------------------------------------------- pages and views

Objects pagesAmong(const Objects& objects)
{
    Objects pages = only(objects, page);
    std::ranges::stable_sort(pages, {}, [](sDEObject* one) { return pageInfoOf(one).number; });
    return pages;
}

// A view without a wished place goes to the middle or, if it would cover something there, to where it covers least of
// what is on the page: free room comes first.
void placeFreely(DEViewValues& placed, const DEPageInfo& paper, const Objects& onPage)
{
    constexpr double step = 0.5, gap = 0.5, most = 200; // steps, on a page of any size
    const double across = paper.width - placed.width, down = paper.height - placed.height;
    std::vector<Rectangle> others;
    for (sDEObject* other : onPage) others.push_back(rectangleOf(other).value_or(Rectangle{}));
    const auto rate = [&](double x, double y) {
        double covered = 0;
        for (const Rectangle& other : others) {
            const double width = std::min(x + placed.width, other.x + other.width) - std::max(x, other.x) + gap;
            const double height = std::min(y + placed.height, other.y + other.height) - std::max(y, other.y) + gap;
            covered += std::max(width, 0.0) * std::max(height, 0.0);
        }
        return std::tuple(covered, std::hypot(x - across / 2, y - down / 2), x, y);
    };
    auto best = rate(across / 2, down / 2);
    for (int row = 0; row <= std::min(most, down / step); ++row)
        for (int column = 0; column <= std::min(most, across / step); ++column)
            best = std::min(best, rate(column * step, row * step));
    std::tie(std::ignore, std::ignore, placed.x, placed.y) = best;
}

void putOnPage(sDEObject* pasted, sDEObject* target, double left, double top)
{
    const DEPageInfo paper = pageInfoOf(target);
    Objects onPage = elementsOf(target, views);
    DEViewValues values{};
    if (DEProcessMessage(pasted, get_view_values, &values) == 1 && values.width > 0 && values.height > 0) {
        values.width = std::min(values.width, paper.width);
        values.height = std::min(values.height, paper.height);
        values.x = std::min(left, paper.width - values.width);
        values.y = std::min(top, paper.height - values.height);
        if (left < 0 || top < 0) placeFreely(values, paper, onPage);
    } else {
        const double side = std::min(paper.width, paper.height);
        values = {side / 2, side / 2, side / 4, side / 4, 0};
    }
    setElement(pasted, layers, paper.visibleLayer);
    DEProcessMessage(pasted, set_view_values, &values);
    onPage.push_back(pasted);
    setElements(target, views, onPage);
}

// A page without layers of its own uses those of the application, which its copy must not share with it. In damaged
// data the number of a layer that is missing may be that of another page's.
void giveOwnLayers(sDEObject* document, sDEObject* pasted, const Objects& created)
{
    const DEPageInfo info = pageInfoOf(pasted);
    Objects both{info.visibleLayer, info.hiddenLayer};
    for (sDEObject*& one : both) {
        if (one && DEGetID(one) < 0 && std::ranges::count(created, one)) continue;
        sDEObject* shared = std::exchange(one, DECreateObject(layer, document, nullptr));
        DEAssignID(one);
        for (sDEObject* user : created)
            for (const int attribute : {layers, graphic_layers}) {
                Objects used = elementsOf(user, attribute);
                std::ranges::replace(used, shared, one);
                if (!used.empty()) setElements(user, attribute, used);
            }
    }
    setElements(pasted, layers, both);
}

// What lay on a page that wasn't copied is there for what the new page shows.
void hideForeignObjects(const Objects& created, const Objects& newPages)
{
    ObjectSet own;
    for (sDEObject* newPage : newPages)
        for (sDEObject* one : elementsOf(newPage, layers)) own.insert(one);
    for (sDEObject* object : only(created, gobject))
        if (!isA(object, gstyle) && !own.contains(DEGetAttributeElement(object, graphic_layers, 0)))
            setElement(object, graphic_layers, pageInfoOf(newPages.front()).hiddenLayer);
}

// ---------------------------------------------------------------------------------------------- figures

void putOnLayers(const Objects& created, const DEPageInfo& paper, sDEObject* shownIn)
{
    for (sDEObject* object : created) {
        if (isA(object, gobject) && !isA(object, gstyle)) {
            const bool isHidden = isHiddenLayer(DEGetAttributeElement(object, graphic_layers, 0));
            setElement(object, graphic_layers, isHidden ? paper.hiddenLayer : paper.visibleLayer);
        }
        // A label at a fixed place of a view, which didn't come along.
        if (isA(object, label_relation) &&
            (DEGetAttributeSize(object, in_view) || !DEGetAttributeElement(object, in_object, 0)))
            setElement(object, in_view, shownIn);
        // What has become free is there to be dragged.
        if (isA(object, free_point_in_space3))
            setState(DEGetAttributeElement(object, out_point, 0), DENoDisplay | DENoPicking, false);
    }
}

// A page has one ground.
void mergeGround(Objects& created, const Objects& former, const DEPageInfo& paper)
{
    const auto isMerged = [&](sDEObject* plane) {
        if (!isA(plane, plane3) || !belongsToPage(plane)) return false;
        const auto equal = std::ranges::find_if(former, [&](sDEObject* other) {
            const sDEObject* itsLayer = DEGetAttributeElement(other, graphic_layers, 0);
            return isA(other, plane3) && belongsToPage(other) &&
                   (itsLayer == paper.visibleLayer || itsLayer == paper.hiddenLayer) && areEqual(plane, other);
        });
        if (equal == former.end()) return false;
        DEUnregisterObserverInAllSubjects(plane); // the other one keeps its own looks
        DERedirectAllLinks(plane, *equal);
        return true;
    };
    destroyIf(created, isMerged);
}

} // namespace

void queueTasksOf(const Objects& members)
{
    for (sDEObject* member : members)
        if (!hasState(member, DEInactivable)) DEUpdatePrimitiveActivity(member);
    for (sDEObject* member : members) DEScheduleUpdateLinks(member);
    for (sDEObject* member : members) DEScheduleOperate(member);
}

bool pasteLayoutFromClipboard(sDEObject* document, sDEObject* target, sDEObject* clipboard, double left, double top,
                              sDEObject** first)
{
    DE_REQUIRE(document && (!target || isA(target, page)), false);
    Objects pages = pagesAmong(membersOf(document, page));
    const int kind = dataOf(clipboard, DEClipboardDocument) ? DEClipboardDocument : DEClipboardLayout;
    const Objects created = createObjects(document, clipboard, kind);
    Objects newPages = pagesAmong(created), orphans = only(created, view);
    for (sDEObject* newPage : newPages)
        for (sDEObject* held : elementsOf(newPage, views)) std::erase(orphans, held);
    if (newPages.empty() && (orphans.empty() || !target)) {
        destroyAll(created);
        return false;
    }

    for (sDEObject* newPage : newPages) giveOwnLayers(document, newPage, created);
    if (!newPages.empty()) hideForeignObjects(created, newPages);
    const auto before = std::ranges::find(pages, target);
    pages.insert(before == pages.end() ? pages.begin() : before + 1, newPages.begin(), newPages.end());
    numberPages(pages);

    if (!target) destroyAll(std::exchange(orphans, {}));
    for (sDEObject* orphan : orphans) putOnPage(orphan, target, left, top);
    queueTasksOf(created);
    DEProcessTasks(0);
    if (!newPages.empty()) DEProcessMessage(document, set_active_page, newPages.front());
    clearDocumentSet(document, DELayoutSelectionSet);
    insertInDocumentSet(document, DELayoutSelectionSet, orphans);
    DEUpdateWorkspaceLayout update{true, false, 0, 0};
    DEProcessMessage(document, update_workspace_layout, &update);
    if (first) *first = orphans.empty() ? newPages.front() : orphans.front();
    return true;
}

bool pasteDynamicObjects(sDEObject* document, sDEObject* target, sDEObject* shownIn, sDEObject* clipboard, Objects* all)
{
    if (!document || !target) return false;
    const Objects former = membersOf(document, plane3);
    Objects created = createObjects(document, clipboard, DEClipboardFigure);
    const bool isFigure = !only(created, gobject).empty();
    if (isFigure) target = isA(shownIn, gview3) ? DEGetControllingRelation(shownIn) : nullptr;
    const DEPageInfo paper = pageInfoOf(target);
    putOnLayers(created, paper, shownIn);
    destroyIf(created, [](sDEObject* object) { return isA(object, layer); });
    // The rest of the document is left alone: its traces would take computing for a move.
    queueTasksOf(created);
    DEProcessTasks(0);
    mergeGround(created, former, paper);
    if (!paper.visibleLayer || !paper.hiddenLayer || std::ranges::none_of(created, canBeSeen)) {
        destroyAll(created);
        return false;
    }
    Objects selection = created;
    std::erase_if(selection, std::not_fn(canBeSelected));
    for (sDEObject* box : only(created, widget)) {
        DEWidgetValues values{};
        DEProcessMessage(box, get_widget_values, &values);
        moveWidgetInPage(document, box, target, values.x, values.y, false);
    }
    DEProcessTasks(0);
    clearDocumentSet(document, DESelectionSet);
    insertInDocumentSet(document, DESelectionSet, selection);
    if (all) *all = created;
    return true;
}

} // namespace de
