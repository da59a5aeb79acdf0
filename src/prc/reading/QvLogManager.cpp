/*
 * Adds up counts for each kind of entity and prints them as an aligned table. The Notify methods
 * and AddInSummaryCount only change m_rows; LogPrintStandardSummary later hands the rows to a
 * SummaryTable. That table measures its texts when it is made and must then be driven in order:
 * header, rows, total. The header builds the rule that the later parts print again, and the rows
 * add up the totals. Cells are laid out by AddColumnToString, and finished lines leave through
 * stPrintLine.
 */
#include "prc/reading/QvLogManager.h"

#include <algorithm>
#include <cstdarg>
#include <string>

#include "foundation/QvFormat.h"
#include "foundation/QvMessageCatalogue.h"
#include "foundation/QvMessages.h"

namespace {

const int kNumberWidth = 8;
const int kSubCountWidth = 7;  // " [1234]" beside the kinds that have sub-counts

struct KindLabel {
  const wchar_t* key;
  const wchar_t* text;
};
// Indexed by EStandardTypesForLog, so the order must follow that enum. The three blank rows keep
// the places of the free numbers 10 to 12; without them the later labels would shift.
const KindLabel kKindLabels[kLogKinds] = {
    {L"STEP:2200", L"Solid"},
    {L"STEP:2201", L"Open shell"},
    {L"STEP:2202", L"Surface"},
    {L"STEP:2203", L"Faceted solid"},
    {L"STEP:2204", L"Faceted surface"},
    {L"STEP:2205", L"Curve"},
    {L"STEP:2206", L"Point"},
    {L"STEP:2207", L"Coordinate system"},
    {L"STEP:2208", L"Plane"},
    {L"STEP:2209", L"3D Note"},
    {L"", L""},
    {L"", L""},
    {L"", L""},
    {L"STEP:22", L"Note"},
    {L"STEP:22", L"Dimension"},
    {L"STEP:22", L"Circle center"},
    {L"STEP:22", L"Measurement point"},
    {L"STEP:22", L"Locator"},
    {L"STEP:22", L"Reference"},
    {L"STEP:22", L"Welding"},
    {L"STEP:22", L"Fastener"},
    {L"STEP:22", L"Roughness"},
    {L"STEP:22", L"Tolerance"},
};

// The line goes in as a value and not as the format, so a percent sign inside it is printed as it
// stands.
void stPrintLine(const QvString& line) { qv_io_and_progress.message(L"%s", line.val()); }

// The standard summary while it is printed: on the left what was met, on the right what it
// became.
class SummaryTable {
 public:
  // Settles m_nameWidth before anything is printed, since the left and the right side share it.
  // With the English texts the widest is "Faceted surface", 15 characters plus 7 for its
  // sub-count, which makes 22.
  SummaryTable() {
    for (int kind = 0; kind < kLogKinds; ++kind) {
      m_labels[kind] = vrel_gettxt(kKindLabels[kind].key, kKindLabels[kind].text);
      const bool hasSubCounts = kind == kLogSolid || kind == kLogOpenShell ||
                                kind == kLogFacetedSolid || kind == kLogFacetedSurface;
      Widen(m_labels[kind], hasSubCounts ? kSubCountWidth : 0);
    }
    for (const QvString& title : {m_toBeProcessed, m_fail, m_created}) Widen(title);
    Widen(vrel_gettxt(L"STEP:2087", L"TYPE"));
  }

  // Must run before the rows and the total, which print the m_rule made here. The first cell spans
  // the two cells that a row has there: with a name width of 22 it takes 32, that is 9 for the
  // number and 23 for the name.
  void PrintHeader() {
    QvString line(L"  ");
    AddCell(m_nameWidth + kNumberWidth + 2, QvLogManager::kCentred, m_toBeProcessed, line, kBar);
    AddCell(m_failWidth + 2, QvLogManager::kCentred, m_fail, line, kBar);
    AddCell(kNumberWidth + 1, QvLogManager::kCentred, L"", line);
    AddCell(m_nameWidth + 1, QvLogManager::kLeft, m_created, line);
    m_rule = L"  ";
    // The line's two leading blanks are already in the rule, so only the rest becomes dashes.
    m_rule += std::wstring(line.GetLength() - 2, L'-').c_str();
    m_rule += L"\n";
    stPrintLine(line + L"\n");
    stPrintLine(m_rule);
  }

  // Prints one line for each kind that the entities became. The first line carries the left side,
  // and the following ones leave it blank. `row.created` counts only when no such kind is
  // recorded.
  void PrintRow(int kind, const QvLogManager::Row& row) {
    const auto isUsed = [](int count) { return count != 0; };
    const auto kinds = std::count_if(row.createdAs, row.createdAs + kLogKinds, isUsed);
    // A row of several lines is set off by a rule above and below. The flag prevents a double rule
    // when the header or another such row has just printed one.
    if (kinds > 1 && !m_ruleIsLast) stPrintLine(m_rule);

    QvString line = MetEntities(kind, row);
    if (kinds == 0) {
      if (row.created == 0) {
        AddCell(m_nameWidth + kNumberWidth + 2, QvLogManager::kCentred, L"", line, kBar);
      } else {
        AddCreated(row.created, m_labels[kind], line);
      }
      stPrintLine(line + L"\n");
    }
    for (int as = 0; as < kLogKinds; ++as) {
      if (row.createdAs[as] == 0) continue;
      const int subCount = row.createdAsSubCount[as];
      AddCreated(row.createdAs[as], Label(as, subCount != 0, subCount), line);
      stPrintLine(line + L"\n");
      // One blank cell replaces the three on the left, so its width must equal their sum. With a
      // name width of 22 and a fail width of 8 it is 42, or 9 + 23 + 10.
      line = L"  ";
      QvLogManager::AddColumnToString(m_nameWidth + kNumberWidth + m_failWidth + 4, true,
                                      /*leftBar=*/true, /*rightBar=*/true,
                                      QvLogManager::kCentred, L"", line);
    }
    if (kinds > 1) stPrintLine(m_rule);
    m_ruleIsLast = kinds > 1;
    m_isEmpty = false;
  }

  // Needs all rows printed before, because they add up the three totals. After a row of several
  // lines the rule is already there; an empty table gets a second one below the header's.
  void PrintTotal() {
    if (m_isEmpty || !m_ruleIsLast) stPrintLine(m_rule);
    QvString line(L"  ");
    AddNumber(kNumberWidth + 1, QvLogManager::kRight, m_metCount, line);
    AddCell(m_nameWidth + 1, QvLogManager::kCentred, L"", line, kBar);
    AddNumber(m_failWidth + 2, QvLogManager::kCentred, m_failCount, line, kBar);
    AddNumber(kNumberWidth + 1, QvLogManager::kRight, m_createdCount, line);
    AddCell(m_nameWidth + 1, QvLogManager::kLeft, vrel_gettxt(L"STEP:2083", L"TOTAL"), line);
    stPrintLine(line + L"\n");
    stPrintLine(L"\n");
  }

 private:
  static constexpr bool kBar = true;  // on the right of the cell

  // The width only grows, so the order of the calls does not matter.
  void Widen(const QvString& text, int extra = 0) {
    m_nameWidth = std::max(m_nameWidth, text.GetLength() + extra);
  }

  static void AddCell(int width, int alignment, const QvString& text, QvString& line,
                      bool rightBar = false) {
    QvLogManager::AddColumnToString(width, true, /*leftBar=*/false, rightBar, alignment, text,
                                    line);
  }

  static void AddNumber(int width, int alignment, int number, QvString& line,
                        bool rightBar = false) {
    AddCell(width, alignment, std::to_wstring(number).c_str(), line, rightBar);
  }

  // The two sides decide differently about the brackets: on the left a sub-count of 0 is shown
  // once one was reported, on the right 0 shows none.
  QvString Label(int kind, bool withSubCount, int subCount) const {
    QvString label(m_labels[kind]);
    if (withSubCount) label.Format(L"%s [%d]", m_labels[kind].val(), subCount);
    return label;
  }

  // The left side of a row.
  QvString MetEntities(int kind, const QvLogManager::Row& row) {
    // Called once for each row, however many lines it takes, so nothing is counted twice.
    m_metCount += row.toBeProcessed;
    m_failCount += row.fail;
    QvString line(L"  ");
    QvLogManager::AddColumnToString(kNumberWidth + 1, true, /*leftBar=*/true, /*rightBar=*/false,
                                    QvLogManager::kRight,
                                    std::to_wstring(row.toBeProcessed).c_str(), line);
    AddCell(m_nameWidth + 1, QvLogManager::kLeft, Label(kind, row.hasSubCount, row.subCount),
            line, kBar);
    AddNumber(m_failWidth + 2, QvLogManager::kCentred, row.fail, line, kBar);
    return line;
  }

  void AddCreated(int count, const QvString& label, QvString& line) {
    // Summed line by line, so a solid that gave 2 open shells and 1 surface adds 3.
    m_createdCount += count;
    AddNumber(kNumberWidth + 1, QvLogManager::kRight, count, line);
    AddCell(m_nameWidth + 1, QvLogManager::kLeft, label, line, kBar);
  }

  const QvString m_toBeProcessed = vrel_gettxt(L"STEP:2084", L"TO BE PROCESSED");
  const QvString m_fail = vrel_gettxt(L"STEP:2085", L"FAIL");
  const QvString m_created = vrel_gettxt(L"STEP:2086", L"CREATED");
  QvString m_labels[kLogKinds];
  QvString m_rule;
  int m_nameWidth = 0;
  // Reads m_fail and so must stay declared below it: members are initialised in the order of their
  // declaration.
  const int m_failWidth = std::max(kNumberWidth, m_fail.GetLength());
  bool m_ruleIsLast = true;  // that of the header, before the first row
  bool m_isEmpty = true;
  int m_metCount = 0;
  int m_failCount = 0;
  int m_createdCount = 0;
};

}  // namespace

// `kind` indexes m_rows directly and must be below kLogKinds; the same holds for the Notify
// methods.
void QvLogManager::AddInSummaryCount(EStandardTypesForLog kind, EStandardSummaryColumn column,
                                     int count) {
  Row& row = m_rows[kind];
  if (column == kLogToBeProcessed) row.toBeProcessed += count;
  if (column == kLogCreated) row.created += count;
  if (column == kLogFail) row.fail += count;
}

void QvLogManager::NotifyToBeProcessed(EStandardTypesForLog kind, int count, int subCount) {
  m_rows[kind].toBeProcessed += count;
  // Returning here leaves hasSubCount as it was, so a call without a sub-count does not remove the
  // brackets that an earlier one asked for.
  if (subCount == -1) return;
  m_rows[kind].subCount += subCount;
  m_rows[kind].hasSubCount = true;
}

// The row is that of the kind met, and the place within it that of the kind made. With
// kLogOpenShell, kLogSolid and 2, m_rows[0].createdAs[1] grows by 2.
void QvLogManager::NotifyCreated(EStandardTypesForLog createdKind,
                                 EStandardTypesForLog processedKind, int count, int subCount) {
  m_rows[processedKind].createdAs[createdKind] += count;
  if (subCount != -1) m_rows[processedKind].createdAsSubCount[createdKind] += subCount;
}

void QvLogManager::NotifyFail(EStandardTypesForLog kind, int count) {
  m_rows[kind].fail += count;
}

void QvLogManager::PrintHeaderSummary() { PrintHeading(L"STEP:2070", L"Summary"); }

void QvLogManager::PrintDetails() {
  PrintText(L"", L"\n");
  PrintText(L"STEP:2071", L"Details:\n");
  PrintText(L"", L"\n");
}

void QvLogManager::LogPrintStandardSummary() {
  if (m_summaryLocked) return;
  PrintText(L"STEP:2072", L"Standard:\n");
  PrintText(L"", L"\n");
  SummaryTable table;
  table.PrintHeader();
  for (int kind = 0; kind < kLogKinds; ++kind) {
    // A kind shows up only if it was announced as to be processed. Failures or creations reported
    // for it alone are left out, of the totals too.
    if (m_rows[kind].toBeProcessed != 0) table.PrintRow(kind, m_rows[kind]);
  }
  table.PrintTotal();
}

// For a width of 9, the text "3", right alignment and a left bar there are 8 blanks: 7 before and
// 1 after. The bar takes one of those before, which leaves "|      3 ".
void QvLogManager::AddColumnToString(int width, bool separators, bool leftBar, bool rightBar,
                                     int alignment, const QvString& text, QvString& line) {
  const int blanks = width - text.GetLength();
  if (blanks < 0) {
    line += text;
    return;
  }
  int before = blanks / 2;
  if (alignment == kLeft) before = 0;
  // Right alignment keeps one blank behind the text, if there is one, so that it does not touch
  // the next cell.
  if (alignment == kRight) before = std::max(blanks - 1, 0);
  int after = blanks - before;

  std::wstring cell;
  if (separators && leftBar) {
    cell += L'|';
    // Stays at 0 when the text fills its cell: append takes an unsigned count, and a negative one
    // would become huge.
    before = std::max(before - 1, 0);
  }
  cell.append(before, L' ');
  // A std::wstring cannot append a null pointer, so a null text counts as empty.
  cell += text.IsNull() ? L"" : text.val();
  const bool endsWithBar = separators && rightBar;
  if (endsWithBar) after = std::max(after - 1, 0);
  cell.append(after, L' ');
  if (endsWithBar) cell += L'|';
  line += cell.c_str();
}

// The values pass through C varargs, so strings must be given as wchar_t pointers and not as
// QvString objects.
void QvLogManager::PrintText(const wchar_t* key, const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  // The catalogue's text serves as the format, so a translation must keep the placeholders of
  // `format` in kind and order.
  stPrintLine(QvFormatText(vrel_gettxt(key, format), arguments).c_str());
  va_end(arguments);
}

void QvLogManager::PrintHeading(const wchar_t* key, const wchar_t* word) {
  const wchar_t* const rule =
      L"-------------------------------------------------------------------\n";
  PrintText(L"", L"\n");
  PrintText(L"STEP:2012", rule);
  // Padding to 17 characters lets short headings end in the same column; a longer one, such as
  // "Load model information", pushes the dashes to the right.
  PrintText(L"STEP:2010", L"---------- %-17s --------------------------------------\n",
            vrel_gettxt(key, word));
  PrintText(L"STEP:2012", rule);
  PrintText(L"", L"\n");
}
