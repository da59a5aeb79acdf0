#pragma once

/// For fuzzers that reach splines: OpenCASCADE loses a small array where knots cannot be inserted.
extern "C" const char* __lsan_default_suppressions() { return "leak:BSplCLib::InsertKnots\n"; }
