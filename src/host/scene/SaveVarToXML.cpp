#include "host/scene/SaveVarToXML.h"

#include <cstdio>
#include <cstdlib>
#include <cwchar>
#include <string>
#include <utility>
#include <vector>

#include "foundation/QvLimits.h"
#include "foundation/QvPlainNumbers.h"
#include "host/interface/e3_parameters.h"
#include "host/scene/GetMeta.h"
#include "host/scene/e3_STRING.h"

static void stSetText(e3_XMLNODE& node, const wchar_t* name, const e3_var& text) {
  e3_STRING wide;
  {
    const QvPlainNumbers plainNumbers;
    text.copy_to(wide);
  }
  node.SetAttribute(name, wide.Length() == 0 ? L"" : wide.GetBuffer());
}

// "(1,2.5)"
static std::string stNumbers(const double* numbers, int count) {
  std::string text;
  for (int i = 0; i < count; ++i) {
    char number[32];
    std::snprintf(number, sizeof number, "%c%.17g", i == 0 ? '(' : ',', numbers[i]);
    text += number;
  }
  return text + ')';
}

static std::string stAllDigits(const e3_var& value) {
  switch (value.Type()) {
    case kVarPoint2d: {
      plain::POINT2D p;
      value.copy_to(p);
      const double numbers[] = {p.x, p.y};
      return stNumbers(numbers, 2);
    }
    case kVarPoint3d: {
      plain::POINT3D p;
      value.copy_to(p);
      const double numbers[] = {p.x, p.y, p.z};
      return stNumbers(numbers, 3);
    }
    case kVarPoint4d: {
      plain::POINT4D p;
      value.copy_to(p);
      const double numbers[] = {p.x, p.y, p.z, p.w};
      return stNumbers(numbers, 4);
    }
    case kVarMatrix3d: {
      plain::MATRIX3D matrix;
      value.copy_to(matrix);
      std::string text;
      for (const auto& row : matrix.m) text += (text.empty() ? '(' : ',') + stNumbers(row, 4);
      return text + ')';
    }
    default: {
      char number[32];
      std::snprintf(number, sizeof number, "%.17g", double(value));
      return number;
    }
  }
}

static bool stIsNumeric(e3_VARTYPE type) {
  return type == kVarFloat || type == kVarDouble || type == kVarPoint2d || type == kVarPoint3d ||
         type == kVarPoint4d || type == kVarMatrix3d;
}

// The usual text of a value, which rounds, or all digits where it would not come back the same.
static e3_var stText(const e3_var& value) {
  const QvPlainNumbers plainNumbers;
  if (value.Type() == kVarBlob) return value.dump();
  e3_var text = value.to_string();
  if (!stIsNumeric(value.Type())) return text;
  e3_var back = text;
  back.cast_to_type(value.type_name());
  return back == value ? text : e3_var(stAllDigits(value).c_str());
}

// Whether a value nests no deeper than it may.  Forty objects that each hold the next one twice
// make 10^12 elements, and a ring has no end, so that the elements are counted too.
static bool stFits(const e3_var& value, unsigned int depth, unsigned int& room) {
  if (depth > kMaxNesting || room == 0) return false;
  --room;
  auto* array = static_cast<e3_varArray*>(value);
  for (int i = 0; array != nullptr && i < array->size(); ++i) {
    if (!stFits(*array->At(i), depth + 1, room)) return false;
  }
  auto* object = static_cast<e3_varObject*>(value);
  for (int i = 0; object != nullptr && i < object->size(); ++i) {
    if (!stFits(*object->ValueAt(i), depth + 1, room)) return false;
  }
  return true;
}

static bool stFits(e3_XMLNODE& node, unsigned int depth) {
  if (depth > kMaxNesting) return false;
  for (e3_XMLNODE* child = nullptr; (child = node.NextChild(nullptr, child)) != nullptr;) {
    if (!stFits(*child, depth + 1)) return false;
  }
  return true;
}

static int stSave(e3_XMLNODE& parent, const e3_var& key, const e3_var& value,
                  const wchar_t* elementName) {
  e3_XMLNODE* node = parent.AddChild(elementName == nullptr ? L"item" : elementName);
  if (node == nullptr) return -4;
  if (key.Type() != kVarVoid) stSetText(*node, L"name", key);

  // Texts go without a type, and so do the objects behind names of their own: all namespaces.
  const bool isOwnName = elementName != nullptr && std::wcscmp(elementName, L"element") != 0;
  const bool isKnown = value.Type() == kVarString || (value.Type() == kVarObject && isOwnName);
  if (!isKnown) node->SetAttribute(L"type", value.type_namew());

  const int count = value.Type() == kVarArray || value.Type() == kVarObject ? value.size() : 0;
  if (auto* array = static_cast<e3_varArray*>(value)) {
    for (int i = 0; i < count; ++i) {
      if (stSave(*node, e3_var(), *array->At(i), L"element") < 0) return -4;
    }
  } else if (auto* object = static_cast<e3_varObject*>(value)) {
    for (int i = 0; i < count; ++i) {
      if (stSave(*node, object->KeyAt(i), *object->ValueAt(i), nullptr) < 0) return -4;
    }
  } else {
    stSetText(*node, L"value", stText(value));
  }
  return count;
}

int SaveVarToXML(e3_XMLNODE* parent, const e3_var& key, const e3_var& value,
                 const wchar_t* elementName) {
  if (parent == nullptr) return -8;
  unsigned int room = kMaxMetadataEntries;
  return stFits(value, 1, room) ? stSave(*parent, key, value, elementName) : -4;
}

static std::string stBytes(const e3_var& digits) {
  std::string bytes;
  const char* text = digits.c_str();
  for (unsigned int byte = 0; std::sscanf(text, "%2x", &byte) == 1 && text[1] != 0; text += 2) {
    bytes += static_cast<char>(byte);
  }
  return bytes;
}

static e3_var stLoad(e3_XMLNODE& node);

static e3_var stLoadObject(e3_XMLNODE& node) {
  e3_var object;
  for (e3_XMLNODE* child = nullptr; (child = node.NextChild(L"item", child)) != nullptr;) {
    if (const wchar_t* name = child->GetAttribute(L"name")) *object.At(name) = stLoad(*child);
  }
  return object;
}

static e3_var stLoadArray(e3_XMLNODE& node) {
  e3_var array;
  array.InitArray();
  for (e3_XMLNODE* child = nullptr; (child = node.NextChild(L"element", child)) != nullptr;) {
    static_cast<e3_varArray*>(array)->append(stLoad(*child));
  }
  return array;
}

static e3_var stLoad(e3_XMLNODE& node) {
  const e3_var type(node.GetAttribute(L"type"));
  const auto isType = [&type](const char* name) { return strcasecmp(type.c_str(), name) == 0; };
  if (isType("array")) return stLoadArray(node);
  if (isType("object")) {
    e3_var object = stLoadObject(node);
    if (object.Type() == kVarVoid) object.InitObject();
    return object;
  }
  if (isType("void")) return e3_var();

  e3_var value(node.GetAttribute(L"value"));
  if (isType("int64")) return std::strtoll(value.c_str(), nullptr, 10);
  if (isType("blob")) {
    const std::string bytes = stBytes(value);
    return e3_var(reinterpret_cast<const unsigned char*>(bytes.data()), int(bytes.size()));
  }
  const QvPlainNumbers plainNumbers;
  value.cast_to_type(type.c_str());
  return value;
}

e3_var LoadVarFromXML(e3_XMLNODE* node) {
  return node != nullptr && stFits(*node, 1) ? stLoad(*node) : e3_var();
}

e3_var LoadVarObjectFromXML(e3_XMLNODE* node) {
  return node != nullptr && stFits(*node, 1) ? stLoadObject(*node) : e3_var();
}

e3_var LoadVarArrayFromXML(e3_XMLNODE* node) {
  return node != nullptr && stFits(*node, 1) ? stLoadArray(*node) : e3_var();
}

int SaveObjectMetaDataXML(e3_XMLNODE* node, e3_EXTENSION* extension, const e3_var& filter) {
  if (node == nullptr || extension == nullptr) return -8;
  std::vector<std::pair<e3_var, e3_var>> headings;
  for (const int slot : {kParamOldMetadata + 1, kParamOldMetadata + 3}) {
    if (filter.Type() != kVarVoid || !extension->GetParam(slot, 0, kValueInterface)) continue;
    const e3_var old = GetMeta(extension, slot, /*add=*/0);
    if (static_cast<e3_varObject*>(old) != nullptr) headings.emplace_back(slot, old);
  }
  e3_varObject* all = GetMetaObject(extension, /*add=*/0);
  for (int i = 0; all != nullptr && i < all->size(); ++i) {
    const e3_var key = all->KeyAt(i);
    if (filter.Type() == kVarVoid || key == filter) headings.emplace_back(key, *all->ValueAt(i));
  }

  unsigned int room = kMaxMetadataEntries;
  for (const auto& heading : headings) {
    if (!stFits(heading.second, 1, room)) return -4;
  }
  for (const auto& [key, value] : headings) {
    if (stSave(*node, key, value, L"namespace") < 0) return -4;
  }
  return 1;
}

int LoadObjectMetaDataXML(e3_XMLNODE* node, e3_EXTENSION* extension) {
  if (node == nullptr || extension == nullptr) return -8;
  if (!stFits(*node, 0)) return -4;
  for (e3_XMLNODE* child = nullptr; (child = node->NextChild(L"namespace", child)) != nullptr;) {
    const wchar_t* name = child->GetAttribute(L"name");
    if (name == nullptr) continue;
    const bool isValue = child->GetAttribute(L"type") || child->GetAttribute(L"value");
    e3_var value = isValue ? stLoad(*child) : stLoadObject(*child);
    if (!isValue && value.Type() == kVarVoid) value.InitObject();
    if (!SetMeta(extension, name, value)) return -4;
  }
  return 1;
}
