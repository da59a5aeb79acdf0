/// A session for a test, a benchmark or a fuzzer.
#pragma once

#include "prc/model/QvStepSession.h"

/// Declared before all that belongs to the session, so that it ends after them.
class TestSession {
 public:
  TestSession() { InitStep30(); }
  ~TestSession() { EndStep30(); }
  TestSession(const TestSession&) = delete;
  TestSession& operator=(const TestSession&) = delete;
};
