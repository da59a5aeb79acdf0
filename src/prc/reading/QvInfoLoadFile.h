#pragma once

#include <utility>

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"
#include "prc/reading/QvReadLogManager.h"
#include "prc/reading/QvReadParameters.h"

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
///     QvInfoLoadFile info(path, options);
///     reader.SetInfoLoadFile(&info);
///     if (!model->Deserialize2(&reader)) Report(info.ReaderError());
class QvInfoLoadFile {
 public:
  /// `options` must outlive the record.  A copy of the record refers to the same ones, but an
  /// assigned record keeps its own, which get the values of the other's.
  QvInfoLoadFile(const QvString& path, QvReadParameters& options)
      : m_options{options}, m_path(path) {}

  QvReadParameters& ReadParameters() const { return m_options.referred; }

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

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// Needs a session, whose options all such records share.
  QvInfoLoadFile() : QvInfoLoadFile(L"", *st_pReadParametersNull) {}
  inline static QvReadParameters* st_pReadParametersNull = nullptr;

  /// Whether the reading came to a result.
  bool IsValid() const { return m_readerError != kReaderNoResult; }

  /// Where the data comes from: a file, or bytes that the caller keeps.
  const QvString& Path() const { return m_path; }
  void SetPath(const QvString& path) { m_path = path; }
  const unsigned char* BufferToLoad() const { return m_buffer; }
  unsigned int SizeBufferToLoad() const { return m_bufferSize; }
  void SetBufferToLoad(const unsigned char* bytes, unsigned int size) {
    m_buffer = bytes;
    m_bufferSize = size;
  }

  /// What there is to say about a failure.
  const QvSArray<QvString>& ReaderErrorTexts() const { return m_errorTexts; }
  void AddReaderErrorText(const QvString& text) { m_errorTexts.Add(text); }

  /// Which of a file's models to show, -1 for none, and its name.
  int DefaultModel() const { return m_defaultModel; }
  void SetDefaultModel(int index) { m_defaultModel = index; }
  const QvString& DefaultModelName() const { return m_defaultModelName; }
  void SetDefaultModelName(const QvString& name) { m_defaultModelName = name; }

 private:
  struct Options {
    explicit Options(QvReadParameters& options) : referred(options) {}
    Options(const Options&) = default;
    Options& operator=(const Options& other) {
      referred = other.referred;
      return *this;
    }
    QvReadParameters& referred;
  };

  Options m_options;
  EReaderError m_readerError = kReaderNoResult;
  bool m_isReported = false;
  QvReadLogManager m_log;
  QvString m_path;
  const unsigned char* m_buffer = nullptr;
  unsigned int m_bufferSize = 0;
  QvSArray<QvString> m_errorTexts;
  int m_defaultModel = -1;
  QvString m_defaultModelName = L"";
};
