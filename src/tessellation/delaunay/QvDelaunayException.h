#pragma once

#include <string>

/// Thrown when a face cannot be meshed.  What was built until then is broken: whoever catches it
/// throws the whole mesh away, and the face fails alone.
class QvDelaunayException {
 public:
  /// Null gives the default text.
  explicit QvDelaunayException(const wchar_t* text = nullptr) : m_text(text ? text : pcDefault) {}
  virtual ~QvDelaunayException() = default;

  /// Hands the text to the message callback.
  virtual void Report() const;

  static const wchar_t* const pcDefault;

 private:
  std::wstring m_text;
};
