#include "host/scene/e3_var.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string>
#include <utility>

#include "host/scene/HostText.h"
#include "host/scene/VarArray.h"
#include "host/scene/VarObject.h"
#include "host/scene/e3_GUID.h"

// The payload's words are 32 bits wide and aligned so; wider values go in and out as bytes.
template <class T>
static T stPayload(const plain::e3_var& variant) {
  static_assert(sizeof(T) <= sizeof variant.payload, "this kind is held by pointer");
  T value;
  std::memcpy(&value, variant.payload, sizeof value);
  return value;
}

template <class T>
static void stStore(plain::e3_var& variant, e3_VARTYPE type, const T& value) {
  static_assert(sizeof(T) <= sizeof variant.payload, "this kind is held by pointer");
  std::memcpy(variant.payload, &value, sizeof value);
  variant.type = type;
}

static const char* stBlock(const plain::e3_var& variant) { return stPayload<char*>(variant); }

static void stStoreBlock(plain::e3_var& variant, e3_VARTYPE type, const void* bytes,
                         std::size_t size) {
  void* block = ::operator new(size);
  std::memcpy(block, bytes, size);
  stStore(variant, type, block);
}

// Texts and blobs, with a terminator behind either.
static void stStoreText(plain::e3_var& variant, e3_VARTYPE type, const void* bytes,
                        std::size_t length) {
  char* block = static_cast<char*>(::operator new(length + 1));
  std::memcpy(block, bytes, length);
  block[length] = 0;
  stStore(variant, type, block);
  variant.payload[2] = static_cast<std::uint32_t>(length);
}

// The bytes of the block that a variant of this kind owns, or 0.
static std::size_t stBlockSize(const e3_var& variant) {
  switch (variant.Type()) {
    case kVarString:
    case kVarBlob: return std::size_t(variant.payload[2]) + 1;
    case kVarMatrix3d: return sizeof(plain::MATRIX3D);
    case kVarPoint4d: return sizeof(plain::POINT4D);
    case kVarGuid: return sizeof(plain::e3_GUID);
    default: return 0;
  }
}

static e3_REFSOURCE* stObject(const e3_var& variant) {
  const e3_VARTYPE type = variant.Type();
  const bool isReference = type == kVarArray || type == kVarObject || type == kVarRefsource;
  return isReference ? stPayload<e3_REFSOURCE*>(variant) : nullptr;
}

e3_var::e3_var(bool value) { stStore(*this, kVarBool, std::int32_t(value)); }
e3_var::e3_var(int value) { stStore(*this, kVarInt, value); }
e3_var::e3_var(long long value) { stStore(*this, kVarInt64, value); }
e3_var::e3_var(float value) { stStore(*this, kVarFloat, double(value)); }
e3_var::e3_var(double value) { stStore(*this, kVarDouble, value); }

e3_var::e3_var(const char* text, int length) {
  if (text == nullptr) text = "";
  stStoreText(*this, kVarString, text, length < 0 ? std::strlen(text) : length);
}

e3_var::e3_var(const wchar_t* text, int length) {
  std::string utf8;
  for (int i = 0; text != nullptr && i != length && text[i] != 0; ++i) {
    char bytes[6];
    utf8.append(bytes, WideCharToUTF8(text[i], bytes));
  }
  stStoreText(*this, kVarString, utf8.data(), utf8.size());
}

e3_var::e3_var(const unsigned char* bytes, int size) {
  stStoreText(*this, kVarBlob, bytes, size);
}

e3_var::e3_var(const plain::POINT2D& point) { stStore(*this, kVarPoint2d, point); }
e3_var::e3_var(const plain::POINT3D& point) { stStore(*this, kVarPoint3d, point); }

e3_var::e3_var(const plain::POINT4D& point) {
  stStoreBlock(*this, kVarPoint4d, &point, sizeof point);
}

e3_var::e3_var(const plain::MATRIX3D& matrix) {
  stStoreBlock(*this, kVarMatrix3d, &matrix, sizeof matrix);
}

e3_var::e3_var(const plain::e3_GUID& guid) { stStoreBlock(*this, kVarGuid, &guid, sizeof guid); }

e3_var::e3_var(e3_REFSOURCE* object, bool addReference) {
  const bool isObject = object != nullptr && object->IsTypeOf("VAROBJECT");
  const bool isArray = object != nullptr && object->IsTypeOf("VARARRAY");
  stStore(*this, isObject ? kVarObject : isArray ? kVarArray : kVarRefsource, object);
  if (object != nullptr && addReference) object->AddRef();
}

e3_var::e3_var(const e3_var& other) : plain::e3_var(other) {
  if (const std::size_t size = stBlockSize(other)) {
    stStoreBlock(*this, other.Type(), stBlock(other), size);
    type = other.type;   // with its flags
  }
  if (e3_REFSOURCE* object = stObject(other)) object->AddRef();
}

e3_var::~e3_var() {
  if (stBlockSize(*this) != 0) ::operator delete(stPayload<void*>(*this));
  if (e3_REFSOURCE* object = stObject(*this)) object->Release();
}

e3_var& e3_var::operator=(e3_var value) {
  std::swap(static_cast<plain::e3_var&>(*this), static_cast<plain::e3_var&>(value));
  return *this;
}

template <class Integer>
static Integer stTruncated(double value) {
  constexpr Integer smallest = std::numeric_limits<Integer>::min();
  // The smallest value is a power of two, and exact as a double; the largest one may not be.
  const bool fits = value > double(smallest) - 1.0 && value < -double(smallest);
  return fits ? static_cast<Integer>(value) : smallest;
}

static int stInteger(const char* text) {
  const long value = std::strtol(text, nullptr, 10);
  const int narrow = static_cast<int>(value);
  return narrow == value ? narrow : std::numeric_limits<int>::min();
}

void e3_var::copy_to(int& value) const {
  switch (Type()) {
    case kVarInt:
    case kVarInt64:   // the low word
    case kVarBool: value = stPayload<int>(*this); break;
    case kVarFloat:
    case kVarDouble: value = stTruncated<int>(stPayload<double>(*this)); break;
    case kVarString: value = stInteger(c_str()); break;
    default: value = 0;
  }
}

void e3_var::copy_to(long long& value) const {
  if (Type() == kVarInt64) {
    value = stPayload<long long>(*this);
    return;
  }
  double number = 0.0;
  copy_to(number);
  value = stTruncated<long long>(number);
}

void e3_var::copy_to(double& value) const {
  switch (Type()) {
    case kVarInt:
    case kVarBool: value = stPayload<int>(*this); break;
    case kVarInt64: value = static_cast<double>(stPayload<long long>(*this)); break;
    case kVarFloat:
    case kVarDouble: value = stPayload<double>(*this); break;
    case kVarString: value = std::atof(c_str()); break;
    default: value = 0.0;
  }
}

void e3_var::copy_to(float& value) const {
  double number = 0.0;
  copy_to(number);
  value = static_cast<float>(number);
}

void e3_var::copy_to(bool& value) const {
  if (Type() == kVarString || Type() == kVarBlob) {
    value = payload[2] != 0;
    return;
  }
  int number = 0;
  copy_to(number);
  value = number != 0 || stObject(*this) != nullptr;
}

void e3_var::copy_to(plain::POINT2D& point) const {
  point = Type() == kVarPoint2d ? stPayload<plain::POINT2D>(*this) : plain::POINT2D();
  if (Type() == kVarString) std::sscanf(c_str(), "(%g,%g)", &point.x, &point.y);
}

void e3_var::copy_to(plain::POINT3D& point) const {
  point = Type() == kVarPoint3d ? stPayload<plain::POINT3D>(*this) : plain::POINT3D();
  if (Type() == kVarString) std::sscanf(c_str(), "(%g,%g,%g)", &point.x, &point.y, &point.z);
}

void e3_var::copy_to(plain::POINT4D& point) const {
  point = plain::POINT4D();
  if (Type() == kVarPoint4d) std::memcpy(&point, stBlock(*this), sizeof point);
  if (Type() == kVarString)
    std::sscanf(c_str(), "(%g,%g,%g,%g)", &point.x, &point.y, &point.z, &point.w);
}

void e3_var::copy_to(plain::MATRIX3D& matrix) const {
  matrix = plain::MATRIX3D();
  if (Type() == kVarMatrix3d) std::memcpy(&matrix, stBlock(*this), sizeof matrix);
  if (Type() != kVarString) return;
  double(&m)[4][4] = matrix.m;
  std::sscanf(c_str(),
              "((%lg,%lg,%lg,%lg),(%lg,%lg,%lg,%lg),(%lg,%lg,%lg,%lg),(%lg,%lg,%lg,%lg))",
              &m[0][0], &m[0][1], &m[0][2], &m[0][3], &m[1][0], &m[1][1], &m[1][2], &m[1][3],
              &m[2][0], &m[2][1], &m[2][2], &m[2][3], &m[3][0], &m[3][1], &m[3][2], &m[3][3]);
}

void e3_var::copy_to(plain::e3_GUID& guid) const {
  e3_GUID own;
  if (Type() == kVarGuid) std::memcpy(&own, stBlock(*this), sizeof own);
  if (Type() == kVarString) own.FromStr(c_str());
  guid = own;
}

void e3_var::copy_to(VarArray*& array) const {
  array = Type() == kVarArray ? static_cast<VarArray*>(stObject(*this)) : nullptr;
}

void e3_var::copy_to(e3_varObject*& object) const {
  object = Type() == kVarObject ? static_cast<e3_varObject*>(stObject(*this)) : nullptr;
}

void e3_var::copy_to(e3_REFSOURCE*& object) const { object = stObject(*this); }

const char* e3_var::c_str() const { return Type() == kVarString ? stBlock(*this) : ""; }

e3_var e3_var::to_string() const {
  char text[256] = "";   // a matrix, the longest, takes 232 bytes at most
  switch (Type()) {
    case kVarString: return *this;
    case kVarInt: std::snprintf(text, sizeof text, "%d", stPayload<int>(*this)); break;
    case kVarInt64: std::snprintf(text, sizeof text, "%lld", stPayload<long long>(*this)); break;
    case kVarFloat: std::snprintf(text, sizeof text, "%.8g", stPayload<double>(*this)); break;
    case kVarDouble: std::snprintf(text, sizeof text, "%.16g", stPayload<double>(*this)); break;
    case kVarBool: return stPayload<int>(*this) != 0 ? "TRUE" : "FALSE";
    case kVarPoint2d: {
      const auto p = stPayload<plain::POINT2D>(*this);
      std::snprintf(text, sizeof text, "(%g,%g)", p.x, p.y);
      break;
    }
    case kVarPoint3d: {
      const auto p = stPayload<plain::POINT3D>(*this);
      std::snprintf(text, sizeof text, "(%g,%g,%g)", p.x, p.y, p.z);
      break;
    }
    case kVarPoint4d: {
      plain::POINT4D p;
      copy_to(p);
      std::snprintf(text, sizeof text, "(%g,%g,%g,%g)", p.x, p.y, p.z, p.w);
      break;
    }
    case kVarMatrix3d: {
      plain::MATRIX3D matrix;
      copy_to(matrix);
      const double(&m)[4][4] = matrix.m;
      std::snprintf(text, sizeof text,
                    "((%g,%g,%g,%g),(%g,%g,%g,%g),(%g,%g,%g,%g),(%g,%g,%g,%g))", m[0][0], m[0][1],
                    m[0][2], m[0][3], m[1][0], m[1][1], m[1][2], m[1][3], m[2][0], m[2][1],
                    m[2][2], m[2][3], m[3][0], m[3][1], m[3][2], m[3][3]);
      break;
    }
    case kVarGuid: {
      e3_GUID guid;
      copy_to(guid);
      guid.ToStr(text);
      break;
    }
    default: break;
  }
  return text;
}

int e3_var::convert_from_string() {
  if (Type() != kVarString) return 0;
  const char* text = c_str();
  const double number = std::atof(text);
  const int integer = stInteger(text);
  const bool isTrue = strcasecmp(text, "true") == 0;
  if (text[0] == 0) {
    *this = e3_var();
  } else if (number != integer) {
    *this = number;
  } else if (integer != 0 || text[0] == '0') {
    *this = integer;
  } else if (isTrue || strcasecmp(text, "false") == 0) {
    *this = isTrue;
  } else {
    return 0;
  }
  return 1;
}

e3_var* e3_var::At(int index) {
  if (Type() == kVarVoid) *this = e3_var(new VarArray, /*addReference=*/false);
  VarArray* array = nullptr;
  copy_to(array);
  if (array != nullptr) return array->At(index);
  e3_varObject* object = nullptr;
  copy_to(object);
  if (object == nullptr) throw "e3_var: this type is not a collection";
  return object->At(index);
}

e3_var* e3_var::At(const char* key) {
  if (Type() == kVarVoid) *this = e3_var(new VarObject, /*addReference=*/false);
  e3_varObject* object = nullptr;
  copy_to(object);
  if (object == nullptr) throw "e3_var: this type is not an associative array";
  return object->At(key);
}

int e3_var::MakeUnique(int deep) {
  e3_REFSOURCE* shared = stObject(*this);
  if (shared == nullptr) return 1;
  shared->AddRef();
  if (shared->Release() == 1) return 1;

  VarArray* array = nullptr;
  copy_to(array);
  e3_varObject* object = nullptr;
  copy_to(object);
  if (array == nullptr && object == nullptr) return -8;
  if (array != nullptr) {
    *this = e3_var(array->Clone(deep), /*addReference=*/false);
  } else {
    *this = e3_var(object->Clone(deep), /*addReference=*/false);
  }
  return 1;
}

// As numbers: 0 equals -0, and what is no number differs from itself.
template <class Number>
static bool stEqualNumbers(const void* a, const void* b, int count) {
  for (int i = 0; i < count; ++i) {
    if (!(static_cast<const Number*>(a)[i] == static_cast<const Number*>(b)[i])) return false;
  }
  return true;
}

bool operator==(const e3_var& a, const e3_var& b) {
  if (a.Type() != b.Type()) return false;
  switch (a.Type()) {
    case kVarVoid: return true;
    case kVarInt64: return stPayload<long long>(a) == stPayload<long long>(b);
    case kVarFloat:
    case kVarDouble: return stPayload<double>(a) == stPayload<double>(b);
    case kVarPoint2d: return stEqualNumbers<float>(a.payload, b.payload, 2);
    case kVarPoint3d: return stEqualNumbers<float>(a.payload, b.payload, 3);
    case kVarPoint4d: return stEqualNumbers<float>(stBlock(a), stBlock(b), 4);
    case kVarMatrix3d: return stEqualNumbers<double>(stBlock(a), stBlock(b), 16);
    case kVarString:
    case kVarBlob:
    case kVarGuid:
      return stBlockSize(a) == stBlockSize(b) &&
             std::memcmp(stBlock(a), stBlock(b), stBlockSize(a)) == 0;
    case kVarArray:
    case kVarObject:
    case kVarRefsource: return stObject(a) == stObject(b);
    default: return a.payload[0] == b.payload[0];
  }
}

bool operator!=(const e3_var& a, const e3_var& b) { return !(a == b); }
