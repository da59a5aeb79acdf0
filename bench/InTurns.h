/// Two pieces of work measured in turns, so that a busy machine slows both alike.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <ctime>

/// Of this thread: other programs on the machine don't count.
template <class Work>
double Seconds(const Work& work) {
  const auto now = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
  };
  const double start = now();
  work();
  return now() - start;
}

/// Shows how many times as long as `other` the work takes.
template <class Work, class Other>
void InTurns(benchmark::State& state, const Work& work, const Other& other) {
  double own = HUGE_VAL, others = HUGE_VAL;
  for (auto _ : state) {
    own = std::min(own, Seconds(work));
    others = std::min(others, Seconds(other));
  }
  state.counters["x_other"] = own / others;
  state.counters["us"] = 1e6 * own;
}
