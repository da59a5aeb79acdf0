#pragma once

#include <ctime>

/// Elapsed real time, in ticks of the system and in seconds.
///
///     startclock();
///     ...
///     const float seconds = stopclock();

std::clock_t get_startclock();                // the current tick count
void startclock();
float stopclock();                            // since startclock
float get_rounded_time(std::clock_t start);   // since a tick count, to hundredths
float roundit(double seconds);                // to hundredths, halves away from zero
