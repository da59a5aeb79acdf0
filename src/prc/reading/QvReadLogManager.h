#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"
#include "prc/reading/QvLogManager.h"

enum EAssemblyStdSummaryFileLoadResult {
  kLoadFileNotFound = 0,
  kLoadLoaded = 1,
  kLoadNotLoaded = 2,
  kLoadEmptyConfiguration = 3,
};

/// A file that an assembly refers to.
struct SStandardSubpartFileInfoForLog {
  QvString name;
  QvString path;
  EAssemblyStdSummaryFileLoadResult loadResult = kLoadFileNotFound;
  int occurrences = -1;  // -1: unknown
  int level = 0;         // depth in the assembly
};

/// The report of one file reader: the texts that it prints while it works, the counts of its
/// entities, and a table of an assembly's subparts.
///
///     log.PrintStart(L"PRC", path, L"");
///     log.PrintInformation(modelName, release, unitInMillimetres);
///     log.PrintStartSubpart(L"wheel", L"/parts/wheel.prc");
///     log.SetSubpartLoadResult(true);
///     log.PrintEndSubpart();
///     log.PrintStandardSummary();
class QvReadLogManager : public QvLogManager {
 public:
  void PrintStart(const QvString& readerName, const QvString& filePath, const QvString& preamble);
  void PrintHeaderParsingPhase() {}  // parsing has no heading
  void PrintHeaderReadingPhase();
  void PrintHeaderLoadModelInformation();
  void PrintHeaderReaderOptions();

  void PrintInformation(const QvString& modelName, const QvString& versionRelease, double unit);
  void PrintHeaderInformation();
  void PrintModelName(const QvString& name);
  void PrintVersionRelease(const QvString& text);
  void PrintUnit(double unit);  // in millimetres; kUnknownUnit prints as "N/A"
  static constexpr double kUnknownUnit = -9090.0;

  /// Whether the information block, and the file's name at the start, are left out.
  bool GetLockPrintInformation() const { return m_lockPrintInformation; }
  void SetLockPrintInformation(bool lock) { m_lockPrintInformation = lock; }
  bool GetLockPrintFileInformation() const { return m_lockPrintFileInformation; }
  void SetLockPrintFileInformation(bool lock) { m_lockPrintFileInformation = lock; }

  /// Both give the new subpart's index and make it the current one.  The first prints nothing.
  int AddSubpartWithLoadResult(const QvString& name, const QvString& path,
                               EAssemblyStdSummaryFileLoadResult result);
  int PrintStartSubpart(const QvString& name, const QvString& path);
  void PrintEndSubpart();

  /// With index -1 they change the current subpart.  One that does not exist is left alone.
  void SetSubpartNbOccurence(int count, int index = -1);
  void SetSubpartLevel(int level, int index = -1);
  void SetSubpartLoadResult(EAssemblyStdSummaryFileLoadResult result, int index = -1);
  void SetSubpartLoadResult(bool loaded, int index = -1);

  /// A summary with four counts a line.  The styles differ in the last count's title and in
  /// where a line takes its number: 1 none, "%s"; 2 before the text, "(%d) %s"; others after it.
  void PrintDetailsSummaryFirstLine(int style);
  void PrintDetailsSummaryInterLine(int style, ...);
  void PrintDetailsSummaryTotal(int outOfFilter, int success, int fail, int other);

  void PrintStandardSummary();

 private:
  int AddSubpart(const SStandardSubpartFileInfoForLog& subpart);
  SStandardSubpartFileInfoForLog* Subpart(int index);
  void PrintAssembly();

  bool m_lockPrintInformation = false;
  QvSArray<SStandardSubpartFileInfoForLog> m_subparts;
  int m_currentSubpart = -1;
  bool m_lockPrintFileInformation = false;
};
