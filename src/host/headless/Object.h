/// What every object of the scene does alike: names, parameters, the style word, and being counted
/// among the living.
#pragma once

#include <algorithm>
#include <cwchar>
#include <string>

#include "host/headless/Living.h"
#include "host/headless/ParameterStore.h"

namespace headless {

// Supplies what the scene's classes share, in one template over an interface and a class number.
// The number is turned into a name, which serves the interface name, the type test, the complaints
// about parameters and the count of the living. Parameters pass to the object's own store, except
// the style word and the visibility, which both live in the inherited `style` field.
inline const char* ClassName(e3_TYPE type) {
  switch (type) {
    case kClassMesh: return "e3_mesh";
    case kClassNode: return "e3_node";
    case kClassSprite: return "e3_sprite";
    case kClassCamera: return "e3_camera";
    case kClassMaterial: return "e3_material";
    case kClassScene: return "e3_scene";
  }
  return "?";
}

/// Copies what fits of a text, and a terminator.  Returns the length of the whole text.
inline int CopyText(const std::wstring& text, wchar_t* buffer, int size) {
  // With a size of 4, "abcdef" leaves "abc" and a terminator, and the answer is 6. A null buffer
  // or a size of 0 merely asks for the length.
  if (buffer && size > 0) {
    const std::size_t length = std::min(text.size(), static_cast<std::size_t>(size - 1));
    std::wmemcpy(buffer, text.data(), length);
    buffer[length] = 0;
  }
  return static_cast<int>(text.size());
}

template <class Interface, e3_TYPE type>
class Object : public Interface {
 public:
  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return ClassName(type); }
  bool IsTypeOf(const char* name) override {
    return strcasecmp(name, ClassName(type)) == 0 || Interface::IsTypeOf(name);
  }
  e3_TYPE GetType() override { return type; }

  int SetParam(int id, e3_WORD value, e3_VALUETYPE valueType) override {
    if (id == kParamStyle && valueType == kValueInt) {
      this->style = static_cast<unsigned int>(value);
      return 1;
    }
    // The parameter says shown where the bit says hidden, so zero sets the bit and other values
    // clear it. The rest of the style word stays as it is.
    if (id == kParamShow && valueType == kValueHost) {
      this->style = value ? this->style & ~kStyleHidden : this->style | kStyleHidden;
      return 1;
    }
    return parameters.Set(id, value, valueType);
  }
  e3_WORD GetParam(int id, e3_WORD value, e3_VALUETYPE) override {
    if (id == kParamStyle) return this->style;
    if (id == kParamShow) return !(this->style & kStyleHidden);
    return parameters.Get(id, value);
  }

  void SetName(const wchar_t* text) override { name = text ? text : L""; }
  int GetName(wchar_t* buffer, int size) override { return CopyText(name, buffer, size); }
  void SetDisplayName(const wchar_t* text) override { displayName = text ? text : L""; }
  int GetDisplayName(wchar_t* buffer, int size) override {
    // Without a display name, the plain name stands in.
    return CopyText(displayName.empty() ? name : displayName, buffer, size);
  }
  int Refresh(int) override { return 1; }

  std::wstring name;
  std::wstring displayName;
  ParameterStore parameters{type};

 protected:
  Object() = default;
  virtual ~Object() = default;

 private:
  Living living{ClassName(type)};
};

}  // namespace headless
