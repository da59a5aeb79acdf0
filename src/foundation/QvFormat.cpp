#include "foundation/QvFormat.h"

#include <cstdio>
#include <cstdlib>
#include <cwchar>

std::wstring QvPlatformFormat(const wchar_t* format) {
  std::wstring result;
  while (*format) {
    result += *format;
    if (*format++ != L'%') continue;

    const std::size_t flagsAndWidth = std::wcsspn(format, L"#-+ 0123456789.*");
    result.append(format, flagsAndWidth);
    format += flagsAndWidth;

    if (std::wcsncmp(format, L"I64", 3) == 0) {
      result += L"ll";
      format += 3;
    }
    const std::size_t prefix = std::wcsspn(format, L"hl");
    const wchar_t conversion = format[prefix];
    if (conversion == L's' || conversion == L'S') {
      result += L"ls";
    } else if (conversion == L'c' || conversion == L'C') {
      result += L"lc";
    } else {
      result.append(format, prefix + (conversion ? 1 : 0));
    }
    format += prefix + (conversion ? 1 : 0);
  }
  return result;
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

void QvFormatInto(wchar_t* buffer, std::size_t size, const wchar_t* format, va_list arguments) {
  if (size == 0) return;
  const std::wstring text = QvFormatText(format, arguments);
  buffer[text.copy(buffer, size - 1)] = 0;
}
