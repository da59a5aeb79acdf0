#pragma once

#include "foundation/QvString.h"
#include "geometry/core/QvMemoryManageableObject.h"

/// What an import reports on.  Three numbers are free.
enum EStandardTypesForLog {
  kLogSolid = 0,
  kLogOpenShell = 1,
  kLogSurface = 2,
  kLogFacetedSolid = 3,
  kLogFacetedSurface = 4,
  kLogCurve = 5,
  kLogPoint = 6,
  kLogCoordinateSystem = 7,
  kLogPlane = 8,
  kLog3DNote = 9,
  kLogNote = 13,
  kLogDimension = 14,
  kLogCircleCenter = 15,
  kLogMeasurementPoint = 16,
  kLogLocator = 17,
  kLogReference = 18,
  kLogWelding = 19,
  kLogFastener = 20,
  kLogRoughness = 21,
  kLogTolerance = 22,
};
const int kLogKinds = 23;

enum EStandardSummaryColumn { kLogToBeProcessed = 0, kLogCreated = 1, kLogFail = 2 };

/// Counts what became of the entities that a reader met, and prints the counts as a table
/// through the message callback.
///
///     log.NotifyToBeProcessed(kLogSolid, 3);
///     log.NotifyCreated(kLogOpenShell, kLogSolid, 2);   // two of them became open shells
///     log.NotifyFail(kLogSolid, 1);
///     log.LogPrintStandardSummary();
///
/// A sub-count of -1 means none; others appear in brackets beside the kind.
class QvLogManager : public QvMemoryManageableObject {
 public:
  virtual void AddInSummaryCount(EStandardTypesForLog kind, EStandardSummaryColumn column,
                                 int count);
  virtual void NotifyToBeProcessed(EStandardTypesForLog kind, int count, int subCount = -1);
  virtual void NotifyCreated(EStandardTypesForLog createdKind, EStandardTypesForLog processedKind,
                             int count, int subCount = -1);
  virtual void NotifyFail(EStandardTypesForLog kind, int count);

  virtual void PrintHeaderSummary();
  virtual void PrintDetails();
  virtual void LogPrintStandardSummary();

  /// Appends a cell of a table.  Bars take the place of the outermost blanks.  A text longer than
  /// its cell stands alone.
  enum Alignment { kLeft = 0, kCentred = 1, kRight = 2 };
  static void AddColumnToString(int width, bool separators, bool leftBar, bool rightBar,
                                int alignment, const QvString& text, QvString& line);

  struct Row {
    int toBeProcessed = 0;
    int created = 0;
    int fail = 0;
    int createdAs[kLogKinds] = {};
    int createdAsSubCount[kLogKinds] = {};
    bool hasSubCount = false;
    int subCount = 0;
  };

 protected:
  /// Prints a text of the catalogue, formatted with the values that follow.
  static void PrintText(const wchar_t* key, const wchar_t* format, ...);
  static void PrintHeading(const wchar_t* key, const wchar_t* word);

  bool m_summaryLocked = false;  // the summary tables print nothing

 private:
  Row m_rows[kLogKinds];
};
