/// A session for a test, a benchmark or a fuzzer.
#pragma once

#include <utility>

#include "prc/model/QvStepSession.h"

/// Declared before all that belongs to the session, so that it ends after them.  One that begins
/// inside another's time gives it back.
class TestSession {
 public:
  TestSession() : m_outer(std::exchange(thepStepSession, nullptr)) { InitStep30(); }
  ~TestSession() {
    EndStep30();
    thepStepSession = m_outer;
  }
  TestSession(const TestSession&) = delete;
  TestSession& operator=(const TestSession&) = delete;

 private:
  QvStepSession* const m_outer;
};
