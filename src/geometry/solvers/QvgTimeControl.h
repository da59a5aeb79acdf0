#pragma once

/// A limit on how long the solvers may search.  There is none until it is started, and no import
/// starts it.
void QvgStartTimeControl(float seconds);
void QvgStopTimeControl();
/// Whether the limit has run out; stays true until the next start.
bool QvgIsOutOfTime();
