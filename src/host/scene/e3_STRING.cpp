#include "host/scene/e3_STRING.h"

void e3_STRING::Set(const wchar_t* text) {
  if (text == nullptr) text = L"";
  text_ = text;
}

bool operator==(const e3_STRING& a, const wchar_t* text) {
  return text != nullptr && a.Length() != 0 && a.GetBuffer() == std::wstring_view(text);
}
