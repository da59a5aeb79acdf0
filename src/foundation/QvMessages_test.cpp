/*
 * Checks how messages are numbered, cut, indented and summed up, and how a program reports its
 * end. The fixture sends the trace to a temporary file and reads it back through get_buffer_log;
 * the other tests look at standard output, an exiting process and plain results. The message state
 * belongs to the whole process, so tests reset it before and after use.
 */
#include "foundation/QvMessages.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace {

// What the trace stream receives while the test runs.
class Messages : public testing::Test {
 protected:
  // Also sets the counts and the profile depth to zero, so no test sees what another left.
  void SetUp() override { errors_initialize_file(trace); }
  void TearDown() override {
    // Detaches the stream before it is closed; otherwise the trace would point to a closed file.
    errors_initialize_file(nullptr);
    std::fclose(trace);
  }

  std::string Traced() {
    const std::unique_ptr<char, void (*)(char*)> buffer(get_buffer_log(), free_buffer);
    return buffer ? buffer.get() : "nothing could be read";
  }

  // tmpfile opens for reading and writing, which reading the trace back needs.
  std::FILE* trace = std::tmpfile();
};

}  // namespace

TEST_F(Messages, NumbersErrorsAndWarningsApart) {
  _S_internal_code code;
  // Asks for 105 characters, "BITS " and 100 digits, of which 79 fit.
  fill_internal_code(&code, L"%s %0100d", L"BITS", 1);
  EXPECT_EQ(79u, std::wcslen(code.text));
  fill_internal_code(&code, L"%s", L"BITS");

  qv_io_and_progress.error(nullptr, L"PRC file is %s\n", L"corrupted");
  qv_io_and_progress.warning(&code, L"Skip %d faces\n", 3);
  qv_io_and_progress.error(&code, L"caf\xE9\n");
  qv_io_and_progress.warning(nullptr, L"again\n");
  EXPECT_EQ("\n  ERROR 1 : \n  PRC file is corrupted\n"
            "\n  WARNING 1 : [BITS]\nSkip 3 faces\n"
            "\n  ERROR 2 : [BITS]\ncaf\xC3\xA9\n"
            "\n  WARNING 2 :\n  again\n",
            Traced());
}

TEST_F(Messages, CutsALongText) {
  EXPECT_EQ(-1, print_message(L"%2000d", 1));
  EXPECT_EQ(std::string(1023, ' '), Traced());
  // The longest text that fits whole, with one place left for the terminator.
  EXPECT_EQ(1023, print_message(L"%1023d", 1));
}

TEST_F(Messages, IndentsTheProfileByItsDepth) {
  change_prof(2);
  print_prof(L"deep\n");
  // Takes the depth from 2 to -1, which must print without indent.
  change_prof(-3);
  print_prof(L"above\n");
  EXPECT_EQ("      deep\nabove\n", Traced());
}

TEST_F(Messages, SumUpErrorsAndWarnings) {
  errors_display();
  EXPECT_EQ("\nNo error, no warning\n", Traced());

  // Fails to open, which stores the substitute name that the summary shows below.
  errors_initialize(L"/no such directory/trace");
  EXPECT_EQ(nullptr, gen_PF_trace());
  // Resets the counts but not the file, so the first summary still leads the expected text.
  errors_initialize_file(trace);
  print_error(nullptr, L"x\n");
  errors_display();
  EXPECT_EQ("\nNo error, no warning\n"
            "\n  ERROR 1 : \n  x\n"
            "\n"
            "  *******************************************\n"
            "  1 ERRORS\n"
            "  0 WARNINGS\n"
            "\n"
            "  See details in file :\n"
            "  Unable-to-open-trace-file\n"
            "  *******************************************\n",
            Traced());
}

TEST(StandardOutput, CarriesErrorsBetweenThePlainOutputOfTheHost) {
  errors_initialize(nullptr);
  testing::internal::CaptureStdout();
  std::printf("before\n");
  print_message(L"goes nowhere\n");
  print_error(nullptr, L"%s\n", L"\x20AC");
  print_stdout(L"%s\n", L"said");
  std::printf("after\n");
  // Turns the trace from none to standard output, so the next message appears.
  errors_end();
  print_message(L"now shown\n");
  std::fflush(stdout);
  EXPECT_EQ("before\n\n  ERROR 1 : \n  \xE2\x82\xAC\nsaid\nafter\nnow shown\n",
            testing::internal::GetCapturedStdout());
  errors_initialize(nullptr);
}

TEST(Programs, ReportTheirEnd) {
  // Runs in a child process, whose standard error is matched against the text.
  EXPECT_EXIT(vrel_end_pgm(L"no licence", 3), testing::ExitedWithCode(3),
              "END OF : LUMEX program\n\tREASON : no licence\t\n");
  EXPECT_EQ(6, vrel_cnp(4, 2));
  EXPECT_EQ(6435, vrel_cnp(15, 7));
  EXPECT_EQ(-1, vrel_cnp(16, 0));
  EXPECT_EQ(-1, vrel_cnp(-1, 0));
}
