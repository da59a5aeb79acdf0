/*
 * Elapsed real time is the difference of two tick counts from times(), divided by the ticks per
 * second; startclock and stopclock share one start value.
 */
#include "foundation/QvClock.h"

#include <sys/times.h>
#include <unistd.h>

#include <cmath>

namespace {

std::clock_t s_start = 0;

double stSecondsSince(std::clock_t start) {
  return static_cast<double>(get_startclock() - start) / sysconf(_SC_CLK_TCK);
}

}  // namespace

std::clock_t get_startclock() {
  struct tms unused;
  return times(&unused);
}

void startclock() { s_start = get_startclock(); }

float stopclock() { return static_cast<float>(stSecondsSince(s_start)); }

float get_rounded_time(std::clock_t start) { return roundit(stSecondsSince(start)); }

// 0.125 becomes 12.5, then 13, and so 0.13.
float roundit(double seconds) { return static_cast<float>(std::round(seconds * 100) / 100); }
