/*
 * Keeps one limit for all callers and compares the clock with it when asked.
 */
#include "geometry/solvers/QvgTimeControl.h"

#include "foundation/QvClock.h"

namespace {

struct TimeControl {
  float limit = -1.0f;  // in seconds; negative for none
  bool isTimedOut = false;
};

TimeControl s_control;

}  // namespace

void QvgStartTimeControl(float seconds) {
  s_control = {seconds, false};
  startclock();
}

// Leaves `isTimedOut` alone, so a limit that was already found exceeded still counts.
void QvgStopTimeControl() { s_control.limit = -1.0f; }

bool QvgIsOutOfTime() {
  if (s_control.isTimedOut) return true;
  if (s_control.limit < 0.0f || stopclock() <= s_control.limit) return false;
  s_control = {-1.0f, true};
  return true;
}
