/*
 * Sends narrow, wide and assertion reports while DISPLAY is unset, so that they go to standard
 * error, and compares the whole captured text.
 */
#include "host/scene/e3Error.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

// The dialog waits for a person; here there is no display for it.
class e3ErrorWithoutDisplay : public testing::Test {
 protected:
  void SetUp() override {
    // Copied, since the pointer from getenv may not outlast unsetenv.
    if (const char* display = std::getenv("DISPLAY")) display_ = display;
    unsetenv("DISPLAY");
  }
  void TearDown() override {
    if (!display_.empty()) setenv("DISPLAY", display_.c_str(), 1);
  }

 private:
  std::string display_;
};

TEST_F(e3ErrorWithoutDisplay, WritesTheTextAsItIsAndReturns) {
  testing::internal::CaptureStderr();
  e3Error("%s", "100%s");
  // Cut to 511 characters when formatted and to 255 when shown.
  e3Error("%s", std::string(1000, 'x').c_str());
  e3Error(L"%ls[%d]", L"100%s", 7);
  e3ASSERT("a.cpp", 3, nullptr);
  EXPECT_EQ("100%s\n" + std::string(255, 'x') +
                "\n100%s[7]\nAssertion failed in file a.cpp [3]\nno comment\n",
            testing::internal::GetCapturedStderr());
}
