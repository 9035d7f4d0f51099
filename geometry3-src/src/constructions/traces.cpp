// The relation that lets an object leave a trace: always, or only while a number is near zero.

#include "frame/construction.h"
#include "objects/value-object.h"

using namespace names;

namespace de {

namespace {

// How near to zero the number must be.
struct Threshold {
    double value = 0.1;
    bool isKnown = false; // from the document
};

constexpr int source = 0; // place of the input

bool leavesTrace(sDEObject* object)
{
    return object && DEProcessMessage(object, query_trace3_source, nullptr) == 1;
}

void findThreshold(sDEObject* relation, Threshold& threshold)
{
    const int name = DEGetStringIndex(L"trace_of_object3_threshold_default", 0);
    sDEObject* setting = name > 0 ? DEGetMemberByID(DEGetTopOwner(relation), name) : nullptr;
    double value = 0;
    if (!setting || DEProcessMessage(setting, get_real_double_value, &value) != 1) return;
    threshold = {std::fabs(value), true};
}

bool isNearZero(sDEObject* number, double threshold)
{
    double value = 0;
    return isDefined(number) && isFinite(number) && DEProcessMessage(number, get_real_double_value, &value) == 1 &&
           std::fabs(value) <= threshold;
}

// While the object or the number is undefined, the trace stays as it is.
int record(const Run& run, Threshold& threshold)
{
    const auto get = [&](int attribute) { return inputOf(run.relation, {attribute, 0}, false); };
    sDEObject *object = get(in_object), *number = get(in_real);
    if (!leavesTrace(object)) return object != nullptr; // such as a segment while its ends meet
    if (isA<real>(number)) {
        if (!threshold.isKnown) findThreshold(run.relation, threshold);
        if (!isNearZero(number, threshold.value)) return 1;
    }
    return DEProcessMessage(get(out_trace), push_object_in_trace3, object) >= 0;
}

// ---------------------------------------------------------------------------------------------- stored form

bool writeThreshold(sDEObject* relation, const Threshold& threshold, std::wstring& text)
{
    text = exactNumberText(threshold.value, 8);
    return threshold.isKnown && isA<real>(inputOf(relation, {in_real, 0}, false));
}

int readThreshold(Threshold& threshold, const wchar_t* text)
{
    double value = 0;
    if (readText(text, value) && value >= 0) threshold = {value, true};
    return 1;
}

// ---------------------------------------------------------------------------------------------- the tool, texts

// Only objects of the document itself, no hints.
bool isNumbered(sDEObject* object)
{
    return DEGetID(object) < 0;
}

int describeTrace(sDEObject* relation, const Construction& construction, const DETextFacetRequest& request)
{
    const bool isControlled = isA<real>(inputOf(relation, {in_real, 0}, false));
    return describe(relation, construction, request, isControlled ? "toon3" : "too3");
}

// The same object leaves the same trace.
int isSameTrace(sDEObject* relation, sDEObject* other)
{
    sDEObject* theirs = other ? DEGetControllingRelation(other) : nullptr;
    const auto get = [](sDEObject* of, int attribute) { return inputOf(of, {attribute, 0}, false); };
    return isA<trace_of_object3>(theirs) && get(relation, in_object) &&
           get(relation, in_object) == get(theirs, in_object) && get(relation, in_real) == get(theirs, in_real);
}

Tool pickSource()
{
    return {.help = {"trace_of_x", "trace_controlled_by_x"},
            .then = {"of_x", ""},
            .complete = [](const Picks& picks) { return picks.entries[source] >= 0; },
            .created =
                [](const Picks& picks, std::span<sDEObject* const> objects) {
                    DEProcessMessage(objects[1], initialize_classid_trace3, picks[source]);
                },
            .events = DE_ACCEPT_POINTER | DE_ACCEPT_IMPLICIT_A | DE_ACCEPT_IMPLICIT_B | DE_ACCEPT_PICKED_OBJECT};
}

const Construction traces{
    .id = trace_of_object3,
    .key = "too3",
    .in = {{in_object, [](sDEObject* object) { return isNumbered(object) && leavesTrace(object); }},
           {.attribute = in_real, .takes = isFinite, .optional = true}},
    .out = {{out_trace, trace3}},
    .compute = record,
    .tool = pickSource(),
    .messages = {{get_text_facet, describeTrace}, {does_belong_to, isSameTrace}},
};

const Class<Threshold, Construction> with_threshold{.id = 0,
                                                    .stored = {{names::threshold, writeThreshold, readThreshold}}};

} // namespace

int registerTraceConstructions()
{
    return registerConstruction(traces, with_threshold);
}

} // namespace de
