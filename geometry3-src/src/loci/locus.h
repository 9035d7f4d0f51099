// Loci: the curve on which a point of a figure, the tracer, lies while another one, the driver, runs along its segment.
//
// The figure itself stays where it is. A locus holds copies of all that the tracer was built from. To find a point of
// the curve it moves the copied driver, computes the copied constructions that depend on it, parents first, and looks
// where the copied tracer is. The copies keep out of the task queue and out of documents.
#pragma once

#include "loci/locus-sampler.h"

#include <unordered_map>

namespace de {

class DELocusGraph {
  public:
    // Copies the figure into the locus: 1, 0 when the tracer doesn't depend on the driver, -1 when the driver can't
    // drive or the figure can't be copied. While the constructions stay the same, so do the copies, and only take over
    // the values of their originals.
    int init(sDEObject* locus, sDEObject* driver, sDEObject* tracer);

    // Where the tracer is with the driver at t, from 0 to 1: 0 when it is nowhere, or at infinity.
    int computePoint(double t, double* point);

    static bool isDriverCandidate(sDEObject* object);
    static bool isTracerCandidate(sDEObject* object);
    static bool isDrivenByDriver(sDEObject* tracer, sDEObject* driver);

  private:
    void clear(sDEObject* locus);
    bool copyFigure(sDEObject* locus, const std::vector<sDEObject*>& figure);

    std::unordered_map<sDEObject*, sDEObject*> copies_; // by their originals
    std::vector<std::uintptr_t> structure_;             // of the originals, to see whether it changed
    long long knownUntil_ = -1;                         // the count of changes until which it surely didn't
    std::vector<sDEObject*> driven_;                    // copied constructions in the order of computation
    sDEObject *driver_ = nullptr, *tracer_ = nullptr;
    Real parameter_;
};

// Of a locus1d3, which owns both.
struct DELocus1D3Info {
    MKLocus1D* locus;
    DELocusGraph* graph;
};

// 1 for a defined locus, else 0.
int getLocus1D3Info(sDEObject* object, DELocus1D3Info* info);

} // namespace de
