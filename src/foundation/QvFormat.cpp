#include "foundation/QvFormat.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cwchar>

namespace {

// Moves past the conversion that follows a percent sign.  `layout` becomes its flags, width and
// precision; the result is the kind of its argument in the C library's words, such as "ls".
std::wstring stReadConversion(const wchar_t*& format, std::wstring& layout) {
  layout.assign(format, std::wcsspn(format, L"#-+ 0123456789.*"));
  format += layout.size();

  std::wstring size;
  if (std::wcsncmp(format, L"I64", 3) == 0) {
    size = L"ll";
    format += 3;
  } else {
    size.assign(format, std::wcsspn(format, L"hljztL"));
    format += size.size();
  }
  if (!*format) return size;  // the format ends within the conversion
  const wchar_t conversion = *format++;
  if (conversion == L's' || conversion == L'S') return L"ls";
  if (conversion == L'c' || conversion == L'C') return L"lc";
  return size + conversion;
}

// The kinds of all arguments in order; "*" stands for a width or precision among them.
std::wstring stArguments(const wchar_t* format) {
  std::wstring arguments;
  while ((format = std::wcschr(format, L'%'))) {
    ++format;
    std::wstring layout;
    const std::wstring kind = stReadConversion(format, layout);
    if (kind == L"%") continue;
    arguments.append(std::count(layout.begin(), layout.end(), L'*'), L'*');
    arguments += kind + L' ';
  }
  return arguments;
}

}  // namespace

std::wstring QvPlatformFormat(const wchar_t* format) {
  std::wstring result;
  while (*format) {
    result += *format;
    if (*format++ != L'%') continue;
    std::wstring layout;
    const std::wstring kind = stReadConversion(format, layout);
    result += layout + kind;
  }
  return result;
}

bool QvSameArguments(const wchar_t* format, const wchar_t* other) {
  return stArguments(format) == stArguments(other);
}

std::wstring QvFormatText(const wchar_t* format, va_list arguments) {
  // A stream into memory grows by itself; vswprintf does not tell the length it would need.
  wchar_t* text = nullptr;
  std::size_t length = 0;
  std::FILE* stream = open_wmemstream(&text, &length);
  if (!stream) return std::wstring();
  std::vfwprintf(stream, QvPlatformFormat(format).c_str(), arguments);
  std::fclose(stream);
  std::wstring result(text, length);
  std::free(text);
  return result;
}

int QvFormatInto(wchar_t* buffer, std::size_t size, const wchar_t* format, va_list arguments) {
  const std::wstring text = QvFormatText(format, arguments);
  buffer[text.copy(buffer, size - 1)] = 0;
  return text.size() < size ? static_cast<int>(text.size()) : -1;
}
