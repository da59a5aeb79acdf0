/// A name as the host has it: wide characters.  An empty one holds no text at all, so it equals
/// no text, not even the empty one.
///
///     e3_STRING name(L"wheel");
///     if (name == L"wheel") ...
#pragma once

#include <string>

class e3_STRING {
 public:
  e3_STRING() = default;
  explicit e3_STRING(const wchar_t* text) { Set(text); }

  /// Takes a copy; a null text empties the string.
  void Set(const wchar_t* text);

  int Length() const { return static_cast<int>(text_.size()); }

  /// The characters and a terminator, or null when there are none.
  const wchar_t* GetBuffer() const { return text_.empty() ? nullptr : text_.c_str(); }

 private:
  std::wstring text_;
};

bool operator==(const e3_STRING& a, const wchar_t* text);
