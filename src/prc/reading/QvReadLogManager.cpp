/*
 * Prints the headings and facts of a reading and keeps a list of subparts for a closing table.
 * PrintStartSubpart and AddSubpartWithLoadResult append an entry and make it the current one; the
 * SetSubpart methods then complete that entry or the one at a given index. PrintStandardSummary
 * belongs at the end, since it prints the inherited table of counts and then the subparts with the
 * values they have by then. Output goes through the inherited PrintText and PrintHeading.
 */
#include "prc/reading/QvReadLogManager.h"

#include <algorithm>
#include <cstdarg>
#include <string>

#include "foundation/QvFormat.h"
#include "foundation/QvMessageCatalogue.h"

namespace {

// What "%s" takes: a null string has nothing to show.
const wchar_t* stText(const QvString& text) { return text.IsNull() ? L"" : text.val(); }

const int kLoadResults = 4;

// PrintAssembly uses the load result as index, so the order of the labels must follow the values
// of its enum.
struct LoadResultLabels {
  QvString labels[kLoadResults] = {
      vrel_gettxt(L"STEP:2064", L"File not found"), vrel_gettxt(L"STEP:2063", L"Loaded"),
      vrel_gettxt(L"STEP:2066", L"Not loaded"), vrel_gettxt(L"STEP:2065", L"Empty Config.")};

  int Width() const {  // "Not loaded" is never the longest
    return std::max({labels[kLoadFileNotFound].GetLength(), labels[kLoadLoaded].GetLength(),
                     labels[kLoadEmptyConfiguration].GetLength()});
  }
};

void stAddColumn(int width, int alignment, const QvString& text, QvString& line) {
  QvLogManager::AddColumnToString(width, true, /*leftBar=*/false, /*rightBar=*/false, alignment,
                                  text, line);
}

}  // namespace

void QvReadLogManager::PrintStart(const QvString& readerName, const QvString& filePath,
                                  const QvString& preamble) {
  PrintText(L"", L"\n");
  // Given as a value, not as the format, so percent signs in the preamble do no harm.
  if (!preamble.IsEmpty()) PrintText(L"", L"%s\n", preamble.val());
  PrintText(L"STEP:2000", L"%s file reader.\n", stText(readerName));
  if (!m_lockPrintFileInformation) {
    PrintText(L"STEP:2001", L"Reading data from file  : %s\n", stText(filePath));
  }
  PrintText(L"", L"\n");
}

void QvReadLogManager::PrintHeaderReadingPhase() { PrintHeading(L"STEP:2050", L"Reading phase"); }

void QvReadLogManager::PrintHeaderLoadModelInformation() {
  PrintHeading(L"STEP:2025", L"Load model information");
}

void QvReadLogManager::PrintHeaderReaderOptions() {
  PrintHeading(L"STEP:2020", L"Reader options");
}

void QvReadLogManager::PrintInformation(const QvString& modelName, const QvString& versionRelease,
                                        double unit) {
  // The test is needed here although the heading makes it too: the methods for the single lines do
  // not look at the lock.
  if (m_lockPrintInformation) return;
  PrintHeaderInformation();
  PrintModelName(modelName);
  PrintVersionRelease(versionRelease);
  PrintUnit(unit);
  PrintText(L"", L"\n");
}

void QvReadLogManager::PrintHeaderInformation() {
  if (!m_lockPrintInformation) PrintHeading(L"STEP:2040", L"File Information");
}

void QvReadLogManager::PrintModelName(const QvString& name) {
  PrintText(L"STEP:2041", L"Model name                    : %s\n", stText(name));
}

void QvReadLogManager::PrintVersionRelease(const QvString& text) {
  PrintText(L"STEP:2042", L"Version/Release               : %s\n", stText(text));
}

void QvReadLogManager::PrintUnit(double unit) {
  QvString text(vrel_gettxt(L"STEP:2016", L"N/A"));
  // Only the exact value kUnknownUnit leaves "N/A". Others are printed in short form, 25.4 as
  // "25.4" and 1000 as "1000".
  if (unit != kUnknownUnit) text.Format(L"%g", unit);
  PrintText(L"STEP:2043", L"Unit (multiple of mm)         : %s\n", text.val());
}

// For a subpart whose result is already known; it prints nothing. The returned index can be given
// to the SetSubpart methods later.
int QvReadLogManager::AddSubpartWithLoadResult(const QvString& name, const QvString& path,
                                               EAssemblyStdSummaryFileLoadResult result) {
  return AddSubpart({name, path, result, /*occurrences=*/0, /*level=*/0});
}

int QvReadLogManager::PrintStartSubpart(const QvString& name, const QvString& path) {
  // These are provisional values: until the setters are called, the assembly table shows "File not
  // found" and, for the -1, a question mark.
  const int index = AddSubpart({name, path, kLoadFileNotFound, /*occurrences=*/-1, /*level=*/0});
  PrintText(L"", L"\n");
  PrintText(L"STEP:2011", L"========== %-22s =================================\n",
            vrel_gettxt(L"STEP:2059", L"Start subpart analysis"));
  PrintText(L"", L"\n");
  PrintText(L"STEP:2061", L"Name                    : %s\n", stText(name));
  PrintText(L"STEP:2062", L"Path                    : %s\n", stText(path));
  return index;
}

// Ends only the printed section. The subpart stays current, so index -1 still reaches it
// afterwards.
void QvReadLogManager::PrintEndSubpart() {
  PrintText(L"", L"\n");
  PrintText(L"STEP:2011", L"========== %-22s =================================\n",
            vrel_gettxt(L"STEP:2060", L"End subpart analysis"));
  PrintText(L"", L"\n");
}

// As with the other setters, an index without a subpart changes nothing and is not reported.
void QvReadLogManager::SetSubpartNbOccurence(int count, int index) {
  if (SStandardSubpartFileInfoForLog* subpart = Subpart(index)) subpart->occurrences = count;
}

void QvReadLogManager::SetSubpartLevel(int level, int index) {
  if (SStandardSubpartFileInfoForLog* subpart = Subpart(index)) subpart->level = level;
}

void QvReadLogManager::SetSubpartLoadResult(EAssemblyStdSummaryFileLoadResult result, int index) {
  if (SStandardSubpartFileInfoForLog* subpart = Subpart(index)) subpart->loadResult = result;
}

// A plain false is recorded as "File not found". The other results, such as kLoadNotLoaded, need
// the overload that takes the enum.
void QvReadLogManager::SetSubpartLoadResult(bool loaded, int index) {
  SetSubpartLoadResult(loaded ? kLoadLoaded : kLoadFileNotFound, index);
}

// The style names the fourth column. The lines that follow should use the same one; values other
// than 1 and 2 give the default.
void QvReadLogManager::PrintDetailsSummaryFirstLine(int style) {
  if (style == 1) {
    PrintText(L"STEP:2101",
              L"   OUT OF FILTER      SUCCESS          FAIL    NOT IMPLEMENTED    TYPE\n");
  } else if (style == 2) {
    PrintText(L"STEP:2102",
              L"   OUT OF FILTER      SUCCESS          FAIL            WARNING    TYPE\n");
  } else {
    PrintText(L"STEP:2100",
              L"   OUT OF FILTER      SUCCESS          FAIL        NOT TREATED    TYPE\n");
  }
}

// The values must fit the style, as nothing checks them. All styles begin with four ints; then
// style 1 takes a wide string, style 2 an int and a string, and the others a string and an int.
void QvReadLogManager::PrintDetailsSummaryInterLine(int style, ...) {
  const wchar_t* format =
      style == 1 ? vrel_gettxt(L"STEP:2106", L"  %8d        %8d        %8d        %8d        %s\n")
      : style == 2
          ? vrel_gettxt(L"STEP:2107", L"  %8d        %8d        %8d        %8d        (%d) %s\n")
          : vrel_gettxt(L"STEP:2105", L"  %8d        %8d        %8d        %8d        %s (%d)\n");
  va_list values;
  va_start(values, style);
  // The finished text goes in as a value, so a percent sign in a type's name is not read as a
  // placeholder a second time.
  PrintText(L"", L"%s", QvFormatText(format, values).c_str());
  va_end(values);
}

// `other` is the total of the fourth column, whose title depends on the style of the first line.
void QvReadLogManager::PrintDetailsSummaryTotal(int outOfFilter, int success, int fail,
                                                int other) {
  PrintText(L"STEP:2110",
            L"  -------------------------------------------------------------------\n");
  PrintText(L"STEP:2111", L"  %8d        %8d        %8d        %8d        TOTAL\n", outOfFilter,
            success, fail, other);
  PrintText(L"", L"\n");
}

void QvReadLogManager::PrintStandardSummary() {
  // The lock has to be tested here as well, because the inherited summary tests it only for itself
  // and the assembly table would still appear.
  if (m_summaryLocked) return;
  LogPrintStandardSummary();
  if (m_subparts.GetSize() > 0) PrintAssembly();
}

int QvReadLogManager::AddSubpart(const SStandardSubpartFileInfoForLog& subpart) {
  // Add answers the index of the new entry, which becomes the current subpart and the result at
  // once.
  return m_currentSubpart = static_cast<int>(m_subparts.Add(subpart));
}

// Index -1 stands for the current subpart. The answer is null when there is no such entry, and
// otherwise points into m_subparts, so it is meant for immediate use.
SStandardSubpartFileInfoForLog* QvReadLogManager::Subpart(int index) {
  if (index == -1) index = m_currentSubpart;
  const bool exists = index >= 0 && index < static_cast<int>(m_subparts.GetSize());
  return exists ? &m_subparts[index] : nullptr;
}

// Goes over the subparts twice: first for the widest name, then to print them and count their
// results.
void QvReadLogManager::PrintAssembly() {
  const LoadResultLabels results;
  const QvString nameTitle(vrel_gettxt(L"STEP:2092", L"Name"));
  const QvString occurrenceTitle(vrel_gettxt(L"STEP:2094", L"Occurence"));
  // With the English labels "File not found" is the widest, 14 characters, which gives a column of
  // 16.
  const int statusWidth = results.Width() + 2;
  const int occurrenceWidth = occurrenceTitle.GetLength() + 4;
  // The last column needs no padding. A text longer than 2 is appended as it is, which also
  // happens to the title "Path".
  const int pathWidth = 2;
  int nameWidth = nameTitle.GetLength() + 2;
  for (const auto& subpart : m_subparts) {
    nameWidth = std::max(nameWidth, subpart.name.GetLength() + 2);
  }

  PrintText(L"", L"\n");
  PrintText(L"STEP:2073", L"Assembly:\n");
  PrintText(L"", L"\n");
  QvString line(L"  ");
  stAddColumn(nameWidth, kLeft, nameTitle, line);
  stAddColumn(statusWidth, kLeft, vrel_gettxt(L"STEP:2093", L"Status"), line);
  stAddColumn(occurrenceWidth, kCentred, occurrenceTitle, line);
  stAddColumn(pathWidth, kLeft, vrel_gettxt(L"STEP:2095", L"Path"), line);
  PrintText(L"", L"%s\n", line.val());
  PrintText(L"", L"\n");

  int counts[kLoadResults] = {};
  for (const auto& subpart : m_subparts) {
    int result = subpart.loadResult;
    // The result is used as an index into `counts` and the labels, so an unknown value is treated
    // as a file that was not found.
    if (result < 0 || result >= kLoadResults) result = kLoadFileNotFound;
    ++counts[result];
    // The level indents the row: level 2 starts it with four blanks and moves its later columns
    // along. Negative levels count as 0.
    line = std::wstring(2 + std::max(subpart.level, 0), L' ').c_str();
    stAddColumn(nameWidth, kLeft, subpart.name, line);
    stAddColumn(statusWidth, kLeft, results.labels[result], line);
    // The temporary string behind c_str() lives until this call has ended, which is long enough
    // for the cell to be built.
    stAddColumn(occurrenceWidth, kCentred,
                subpart.occurrences == -1 ? L"?" : std::to_wstring(subpart.occurrences).c_str(),
                line);
    stAddColumn(pathWidth, kLeft, subpart.path, line);
    PrintText(L"", L"%s\n", line.val());
  }

  PrintText(L"", L"\n");
  for (const int result :
       {kLoadLoaded, kLoadNotLoaded, kLoadFileNotFound, kLoadEmptyConfiguration}) {
    // Results that did not occur get no line.
    if (counts[result] == 0) continue;
    PrintText(L"", L"  %s : %d\n", results.labels[result].val(), counts[result]);
  }
  PrintText(L"", L"\n");
}
