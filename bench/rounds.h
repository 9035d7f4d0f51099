// How long a round of work takes for each of the things that it computes.
#pragma once

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <limits>
#include <string>

inline void perThing(benchmark::State& state, const std::string& thing, double count)
{
    state.counters["s/" + thing] =
        benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

// Notes the best round too, since whatever else the machine does only makes the others slower.
template <class Work> void repeat(benchmark::State& state, const std::string& thing, double count, Work work)
{
    double best = std::numeric_limits<double>::max();
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    perThing(state, thing, count);
    state.counters["best s/" + thing] = best / count;
}
