// The locus of a point that moves with another one.

#include "frame/construction.h"
#include "loci/locus.h"

using namespace names;

namespace de {

namespace {

int computePoint(double t, double* point, void* graph)
{
    return static_cast<DELocusGraph*>(graph)->computePoint(t, point);
}

// Both points count also while they are undefined: elsewhere on the segment they may exist. The curve itself is
// computed when it is drawn.
int buildLocus(const Run& run)
{
    const auto get = [&](int attribute) { return inputOf(run.relation, {attribute, 0}, false); };
    sDEObject *locus = get(out_locus), *driver = get(in_driver), *tracer = get(in_tracer);
    DELocus1D3Info info{};
    return isA<locus1d3>(locus) && isA<point3>(driver) && isA<point3>(tracer) &&
           DEProcessMessage(locus, get_locus1d3_info, &info) > 0 && info.graph->init(locus, driver, tracer) == 1 &&
           info.locus->setFunction(computePoint, info.graph) > 0;
}

// ---------------------------------------------------------------------------------------------- the tool

constexpr int tracer = 0, driver = 1; // places of the inputs

// The two points may be picked in any order; which is which shows when both are there.
bool canBe(const Picks& picks, int place, sDEObject* point)
{
    if (picks.count() == 1)
        return place == driver ? DELocusGraph::isDriverCandidate(point)
                               : DELocusGraph::isTracerCandidate(point) || picks.refuse("no_driver");
    sDEObject *first = DEDereference(picks.input.objects[0]), *second = DEDereference(picks.input.objects[1]);
    sDEObject* other = point == first ? second : first;
    if (place == driver) return DELocusGraph::isDrivenByDriver(other, point);
    return DELocusGraph::isDrivenByDriver(point, other) ||
           (DELocusGraph::isDriverCandidate(first) && isA<point3>(second) && picks.refuse("not_driven"));
}

const Construction loci[] = {
    {.id = locus_of_point_driven_by_object3,
     .key = "lopdbo3",
     .in = {{in_tracer, isA<point3>}, {in_driver, isA<point3>}},
     .out = {{out_locus, locus1d3}},
     .compute = buildLocus,
     .tool = {.help = {"locus_driven_by_x", "locus_of_x"},
              .then = {"driven_by_x", "of_x"},
              .order = {driver, tracer},
              .fits = canBe,
              .events = DE_ACCEPT_POINTER | DE_ACCEPT_IMPLICIT_A | DE_ACCEPT_PICKED_OBJECT}},
};

} // namespace

DE_CONSTRUCTIONS(Locus, loci)

} // namespace de
