#pragma once

#include <utility>

#include "prc/reading/QvReadLogManager.h"

class QvReadParameters;

/// How the reading of a file ended, as the caller sees it.
enum EReaderError {
  kReaderNoResult = -1001,
  kReaderOk = 0,
  kReaderSystemFailure = -1002,  // the device did not deliver
  kReaderOutOfMemory = -1004,
  kReaderCorruptFile = -1006,
  kReaderFileTooNew = -1007,  // the file needs a newer reader
  kReaderInflateFailure = -1011,
  kReaderOtherFailure = -1099
};

/// The record of one reading: the options that it follows, and how it ended.
///
///     QvInfoLoadFile info(options);
///     reader.SetInfoLoadFile(&info);
///     if (!model->Deserialize2(&reader)) Report(info.ReaderError());
class QvInfoLoadFile {
 public:
  /// `options` must outlive the record.
  explicit QvInfoLoadFile(QvReadParameters& options) : m_options(options) {}

  QvReadParameters& ReadParameters() const { return m_options; }

  /// The first failure stays: those that follow are its consequences.
  EReaderError ReaderError() const { return m_readerError; }
  void SetReaderError(EReaderError error) {
    if (m_readerError == kReaderNoResult || m_readerError == kReaderOk) m_readerError = error;
  }

  /// For whoever reports what was read.  A reading itself prints nothing here.
  QvReadLogManager& ReadLogManager() { return m_log; }
  const QvReadLogManager& ReadLogManager() const { return m_log; }
  void SetReadLogManager(const QvReadLogManager& log) { m_log = log; }

  /// Whether the user is still to be told of a failure; true once.
  bool TakeReport() { return !std::exchange(m_isReported, true); }

 private:
  QvReadParameters& m_options;
  EReaderError m_readerError = kReaderNoResult;
  bool m_isReported = false;
  QvReadLogManager m_log;
};
