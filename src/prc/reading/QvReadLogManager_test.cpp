/*
 * Checks the text of a read log to the letter. Each test drives a fresh log with notifications,
 * subparts or direct print calls, while a callback in the global message hook appends the
 * formatted messages to one string. That string is then compared with the full expected report, so
 * spacing, line ends and row order count as much as the numbers. Since hook and string are global,
 * the fixture prepares both before a test and resets the hook afterwards.
 */
#include "prc/reading/QvReadLogManager.h"

#include <gtest/gtest.h>

#include <cstdarg>
#include <string>

#include "foundation/QvFormat.h"
#include "foundation/QvMessages.h"

namespace {

std::wstring s_printed;

// The callback has no object to write to, so its text goes to s_printed. The arguments arrive
// unformatted and can be read only until va_end.
int Record(const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  s_printed += QvFormatText(format, arguments);
  va_end(arguments);
  return 0;
}

// Gathers what goes through the message callback.
class ReadLog : public testing::Test {
 protected:
  void SetUp() override {
    // The string outlives the fixture, so text of an earlier test would otherwise lead the next
    // comparison.
    s_printed.clear();
    qv_io_and_progress.message = Record;
  }
  // Resets the whole structure, not only the callback, so that later code does not go on writing
  // to s_printed.
  void TearDown() override { qv_io_and_progress = S_io_and_progress(); }

  QvReadLogManager log;
};

}  // namespace

TEST_F(ReadLog, PrintsTheStandardSummary) {
  log.NotifyToBeProcessed(kLogSolid, 5, 12);
  log.NotifyCreated(kLogSolid, kLogSolid, 3, 7);
  // The first argument is what was made, the second what it was made from: the open shell gets a
  // second line in the Solid row, not a row of its own.
  log.NotifyCreated(kLogOpenShell, kLogSolid, 1);
  log.NotifyFail(kLogSolid, 1);
  log.AddInSummaryCount(kLogCurve, kLogToBeProcessed, 4);
  log.AddInSummaryCount(kLogCurve, kLogCreated, 4);
  log.NotifyToBeProcessed(kLogNote, 2);
  log.NotifyFail(kLogNote, 2);
  // Surface is notified after Curve but printed before it: rows do not follow the order of the
  // calls.
  log.NotifyToBeProcessed(kLogSurface, 1);
  log.NotifyCreated(kLogSurface, kLogSurface, 1);
  log.NotifyToBeProcessed(kLogTolerance, 2);
  log.NotifyCreated(kLogNote, kLogTolerance, 1);
  log.NotifyCreated(kLogTolerance, kLogTolerance, 1);
  log.NotifyFail(kLogPoint, 9);  // nothing to process: not shown
  // The totals are 5 + 4 + 2 + 1 + 2 = 14 to be processed, 1 + 2 = 3 failed and 3 + 1 + 4 + 1 + 1
  // + 1 = 11 created. The 9 failed points are in none of them.
  log.PrintStandardSummary();
  EXPECT_EQ(
      L"Standard:\n"
      L"\n"
      L"          TO BE PROCESSED        |   FAIL  |         CREATED                \n"
      L"  --------------------------------------------------------------------------\n"
      L"  |      5 Solid [12]            |    1    |       3 Solid [7]             |\n"
      L"  |                                        |       1 Open shell            |\n"
      L"  --------------------------------------------------------------------------\n"
      L"  |      1 Surface               |    0    |       1 Surface               |\n"
      L"  |      4 Curve                 |    0    |       4 Curve                 |\n"
      L"  |      2 Note                  |    2    |                               |\n"
      L"  --------------------------------------------------------------------------\n"
      L"  |      2 Tolerance             |    0    |       1 Note                  |\n"
      L"  |                                        |       1 Tolerance             |\n"
      L"  --------------------------------------------------------------------------\n"
      L"        14                       |    3    |      11 TOTAL                  \n"
      L"\n",
      s_printed);
}

TEST_F(ReadLog, PrintsTheAssembly) {
  log.SetSubpartLevel(7);  // there is none yet
  log.PrintStartSubpart(L"car", L"/parts/car.prc");
  log.SetSubpartLoadResult(true);
  log.SetSubpartNbOccurence(1);
  log.AddSubpartWithLoadResult(L"front wheel", L"x", kLoadNotLoaded);
  // The wheel is the current subpart since the call above, so it gets level 1, which indents its
  // name by one space.
  log.SetSubpartLevel(1);
  log.PrintStartSubpart(L"engine", L"/parts/engine.prc");
  // The subparts have the indexes 0 to 2, so 3 names none, and -2 does not mean the current one as
  // -1 does. The engine therefore stays at level 0.
  log.SetSubpartLevel(2, 3);
  log.SetSubpartLevel(3, -2);
  s_printed.clear();
  log.PrintStandardSummary();
  EXPECT_EQ(
      L"Standard:\n"
      L"\n"
      L"          TO BE PROCESSED        |   FAIL  |         CREATED                \n"
      L"  --------------------------------------------------------------------------\n"
      L"  --------------------------------------------------------------------------\n"
      L"         0                       |    0    |       0 TOTAL                  \n"
      L"\n"
      L"\n"
      L"Assembly:\n"
      L"\n"
      L"  Name         Status            Occurence  Path\n"
      L"\n"
      L"  car          Loaded                1      /parts/car.prc\n"
      L"   front wheel  Not loaded            0      x \n"
      L"  engine       File not found        ?      /parts/engine.prc\n"
      L"\n"
      L"  Loaded : 1\n"
      L"  Not loaded : 1\n"
      L"  File not found : 1\n"
      L"\n",
      s_printed);
}

TEST_F(ReadLog, PrintsItsTexts) {
  log.PrintStart(L"PRC", L"/tmp/a.prc", QvString());
  log.SetLockPrintFileInformation(true);
  // The lock drops the line with the path; the preamble and the reader's name still come.
  log.PrintStart(L"PRC", L"/tmp/a.prc", L"Hello");
  log.PrintInformation(L"Gear", QvString(), 25.4);
  log.PrintUnit(QvReadLogManager::kUnknownUnit);
  log.SetLockPrintInformation(true);
  log.PrintInformation(L"Gear", L"1", 1);
  log.PrintDetailsSummaryFirstLine(2);
  // Style 2 puts the number before the text, so the fifth argument gives "(5) Solid". The compiler
  // cannot check arguments that pass through an ellipsis.
  log.PrintDetailsSummaryInterLine(2, 1, 2, 3, 4, 5, L"Solid");
  log.PrintDetailsSummaryTotal(1, 2, 3, 4);
  EXPECT_EQ(
      L"\n"
      L"PRC file reader.\n"
      L"Reading data from file  : /tmp/a.prc\n"
      L"\n"
      L"\n"
      L"Hello\n"
      L"PRC file reader.\n"
      L"\n"
      L"\n"
      L"-------------------------------------------------------------------\n"
      L"---------- File Information  --------------------------------------\n"
      L"-------------------------------------------------------------------\n"
      L"\n"
      L"Model name                    : Gear\n"
      L"Version/Release               : \n"
      L"Unit (multiple of mm)         : 25.4\n"
      L"\n"
      L"Unit (multiple of mm)         : N/A\n"
      L"   OUT OF FILTER      SUCCESS          FAIL            WARNING    TYPE\n"
      L"         1               2               3               4        (5) Solid\n"
      L"  -------------------------------------------------------------------\n"
      L"         1               2               3               4        TOTAL\n"
      L"\n",
      s_printed);
}
