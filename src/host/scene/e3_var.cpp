/*
 * Keeps a value of changing kind as a type word and a small payload: numbers and small points lie
 * in the payload itself, while texts, blobs, larger structures and counted objects hang on a
 * pointer there. The constructors fill the payload, the copy constructor duplicates the block or
 * adds a reference, and the destructor gives either back. The copy_to overloads convert without
 * touching the variant, whereas Cast and the convert calls assign the result to it. At turns a
 * void value into a collection when asked for a place in it, and Lookup answers null instead. Save
 * writes the type word ahead of the value, and Load needs them in that order.
 */
#include "host/scene/e3_var.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <limits>
#include <string>
#include <utility>

#include "foundation/QvPlainNumbers.h"
#include "host/scene/HostText.h"
#include "host/scene/MATRIX3D.h"
#include "host/scene/ObjectStream.h"
#include "host/scene/VarArray.h"
#include "host/scene/VarObject.h"
#include "host/scene/e3_GUID.h"
#include "host/scene/e3_STRING.h"

// The payload's words are 32 bits wide and aligned so; wider values go in and out as bytes.
template <class T>
static T stPayload(const plain::e3_var& variant) {
  static_assert(sizeof(T) <= sizeof variant.payload, "this kind is held by pointer");
  T value;
  std::memcpy(&value, variant.payload, sizeof value);
  return value;
}

// Whatever the payload held is overwritten, not released, so this is only for a variant that owns
// nothing yet. The type word is replaced whole, flags included.
template <class T>
static void stStore(plain::e3_var& variant, e3_VARTYPE type, const T& value) {
  static_assert(sizeof(T) <= sizeof variant.payload, "this kind is held by pointer");
  std::memcpy(variant.payload, &value, sizeof value);
  variant.type = type;
}

// Holds a pointer only for the kinds that stBlockSize gives a size for; callers look at the type
// first.
static const char* stBlock(const plain::e3_var& variant) { return stPayload<char*>(variant); }

// The variant owns the new block. It must come from ::operator new, because the destructor frees
// it with ::operator delete.
static void stStoreBlock(plain::e3_var& variant, e3_VARTYPE type, const void* bytes,
                         std::size_t size) {
  void* block = ::operator new(size);
  std::memcpy(block, bytes, size);
  stStore(variant, type, block);
}

// Texts and blobs, with a terminator behind either.
static void stStoreText(plain::e3_var& variant, e3_VARTYPE type, const void* bytes,
                        std::size_t length) {
  // A null text with a negative length arrives here as a huge size_t, and this makes it 0. Even an
  // empty text gets a block, of one byte for the terminator.
  if (bytes == nullptr) length = 0;
  char* block = static_cast<char*>(::operator new(length + 1));
  if (length != 0) std::memcpy(block, bytes, length);
  block[length] = 0;
  stStore(variant, type, block);
  // The pointer fills the first two words at most, which leaves the third for the length. Blobs
  // need it, as they may contain zeros.
  variant.payload[2] = static_cast<std::uint32_t>(length);
}

// The bytes of the block that a variant of this kind owns, or 0.
static std::size_t stBlockSize(const e3_var& variant) {
  switch (variant.Type()) {
    case kVarString:
    // The terminator counts, so an empty text has size 1 and is not taken for a variant without a
    // block, which is what 0 means to the copy constructor and the destructor.
    case kVarBlob: return std::size_t(variant.payload[2]) + 1;
    case kVarMatrix3d: return sizeof(plain::MATRIX3D);
    case kVarPoint4d: return sizeof(plain::POINT4D);
    case kVarGuid: return sizeof(plain::e3_GUID);
    default: return 0;
  }
}

// Null means either another kind of value or a reference that is itself null; only the type tells
// the two apart.
static e3_REFSOURCE* stObject(const e3_var& variant) {
  const e3_VARTYPE type = variant.Type();
  const bool isReference = type == kVarArray || type == kVarObject || type == kVarRefsource;
  return isReference ? stPayload<e3_REFSOURCE*>(variant) : nullptr;
}

// Widened to 32 bits so that an int, a bool and their conversions can read the payload in the same
// way.
e3_var::e3_var(bool value) { stStore(*this, kVarBool, std::int32_t(value)); }
e3_var::e3_var(int value) { stStore(*this, kVarInt, value); }
e3_var::e3_var(long long value) { stStore(*this, kVarInt64, value); }
// Kept as a double, so float and double share the code that reads them. The kind still decides how
// many digits are printed and how many bytes are saved.
e3_var::e3_var(float value) { stStore(*this, kVarFloat, double(value)); }
e3_var::e3_var(double value) { stStore(*this, kVarDouble, value); }

e3_var::e3_var(const char* text, int length) {
  if (text != nullptr && length < 0) length = static_cast<int>(std::strlen(text));
  stStoreText(*this, kVarString, text, length);
}

e3_var::e3_var(const wchar_t* text, int length) {
  std::string utf8;
  // A negative length never equals `i`, so the loop then runs to the terminator. With length 3,
  // L"wheel" gives "whe".
  for (int i = 0; text != nullptr && i != length && text[i] != 0; ++i) {
    char bytes[6];
    utf8.append(bytes, WideCharToUTF8(text[i], bytes));
  }
  stStoreText(*this, kVarString, utf8.data(), utf8.size());
}

// An empty e3_STRING has a null buffer, and that becomes an empty text here, not a void value.
e3_var::e3_var(const e3_STRING& text) : e3_var(text.GetBuffer()) {}

e3_var::e3_var(const unsigned char* bytes, int size) {
  // A negative size has to be raised to 0 before it turns into a size_t, where it would be an
  // enormous length.
  stStoreText(*this, kVarBlob, bytes, std::max(size, 0));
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

// The destructor releases one reference in any case. With `addReference` false the caller hands
// over the one it has; with true it keeps its own and the variant takes another. A null object is
// stored as a null reference of the given kind.
static void stStoreObject(plain::e3_var& variant, e3_VARTYPE type, e3_REFSOURCE* object,
                          bool addReference) {
  stStore(variant, type, object);
  if (object != nullptr && addReference) object->AddRef();
}

e3_var::e3_var(e3_varObject* object, bool addReference) {
  stStoreObject(*this, kVarObject, object, addReference);
}

e3_var::e3_var(e3_varArray* array, bool addReference) {
  stStoreObject(*this, kVarArray, array, addReference);
}

e3_var::e3_var(e3_REFSOURCE* object, bool addReference) {
  // The kind has to match the real object, since copy_to later casts down to e3_varObject or
  // e3_varArray on the strength of the kind alone.
  const bool isObject = object != nullptr && object->IsTypeOf("VAROBJECT");
  const bool isArray = object != nullptr && object->IsTypeOf("VARARRAY");
  stStoreObject(*this, isObject ? kVarObject : isArray ? kVarArray : kVarRefsource, object,
                addReference);
}

// The base copy takes over all words, so for a moment both variants point to the same block.
// stStoreBlock then replaces just the pointer, and the length in the third word stays as copied. A
// counted object remains shared and gains a reference.
e3_var::e3_var(const e3_var& other) : plain::e3_var(other) {
  if (const std::size_t size = stBlockSize(other)) {
    stStoreBlock(*this, other.Type(), stBlock(other), size);
    type = other.type;   // with its flags
  }
  if (e3_REFSOURCE* object = stObject(other)) object->AddRef();
}

// A variant has a block or a reference or neither, never both, so at most one of these lines acts.
e3_var::~e3_var() {
  if (stBlockSize(*this) != 0) ::operator delete(stPayload<void*>(*this));
  if (e3_REFSOURCE* object = stObject(*this)) object->Release();
}

// The argument is a finished copy before anything is let go, so a variant may be assigned an
// element of the array it holds itself. After the swap `value` owns the old content, and its
// destructor releases that.
e3_var& e3_var::operator=(e3_var value) {
  std::swap(static_cast<plain::e3_var&>(*this), static_cast<plain::e3_var&>(value));
  return *this;
}

// Cuts the fraction off, and gives the smallest value for whatever does not fit. For int,
// 2147483647.9 becomes 2147483647, but 2147483648.0 becomes -2147483648. A NaN fails both
// comparisons and so ends there too.
template <class Integer>
static Integer stTruncated(double value) {
  constexpr Integer smallest = std::numeric_limits<Integer>::min();
  // The smallest value is a power of two, and exact as a double; the largest one may not be.
  const bool fits = value > double(smallest) - 1.0 && value < -double(smallest);
  // For long long the `- 1.0` is lost in rounding, so -2^63 itself fails the test, yet the
  // fallback is that same number.
  return fits ? static_cast<Integer>(value) : smallest;
}

// Reads the digits a text begins with: "42abc" gives 42 and "abc" gives 0. Where long is wider
// than int, a number outside the int range gives the smallest int, in line with stTruncated.
static int stInteger(const char* text) {
  const long value = std::strtol(text, nullptr, 10);
  const int narrow = static_cast<int>(value);
  return narrow == value ? narrow : std::numeric_limits<int>::min();
}

void e3_var::copy_to(int& value) const {
  switch (Type()) {
    case kVarInt:
    case kVarInt64:   // the low word
    // One read serves all three kinds. The int64 4294967297, which is 2^32 + 1, gives 1.
    case kVarBool: value = stPayload<int>(*this); break;
    case kVarFloat:
    case kVarDouble: value = stTruncated<int>(stPayload<double>(*this)); break;
    case kVarString: value = stInteger(c_str()); break;
    default: value = 0;
  }
}

// All kinds but int64 pass through a double. That is exact for every int, but for whole numbers in
// a text only up to 2^53.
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

// A text or blob is true when it has at least one byte, so the text "0" is true; Cast has its own
// rule for texts. Numbers are read as int first, which makes 0.5 false. A reference is true unless
// it is null.
void e3_var::copy_to(bool& value) const {
  if (Type() == kVarString || Type() == kVarBlob) {
    value = payload[2] != 0;
    return;
  }
  int number = 0;
  copy_to(number);
  value = number != 0 || stObject(*this) != nullptr;
}

// Commas stand between the numbers of points and matrices, so that none may stand within, whatever
// the locale.

void e3_var::copy_to(plain::POINT2D& point) const {
  // sscanf writes only the fields it gets to, so the point needs its default values beforehand.
  // From "(3,x" it takes 3 for x and leaves y at the default.
  point = Type() == kVarPoint2d ? stPayload<plain::POINT2D>(*this) : plain::POINT2D();
  if (Type() != kVarString) return;
  // Works through its lifetime, so it has to exist before the sscanf and outlast it.
  const QvPlainNumbers plainNumbers;
  std::sscanf(c_str(), "(%g,%g)", &point.x, &point.y);
}

void e3_var::copy_to(plain::POINT3D& point) const {
  point = Type() == kVarPoint3d ? stPayload<plain::POINT3D>(*this) : plain::POINT3D();
  if (Type() != kVarString) return;
  const QvPlainNumbers plainNumbers;
  std::sscanf(c_str(), "(%g,%g,%g)", &point.x, &point.y, &point.z);
}

void e3_var::copy_to(plain::POINT4D& point) const {
  point = plain::POINT4D();
  // This kind lies in a block of its own, so the bytes come from behind the pointer and not from
  // the payload.
  if (Type() == kVarPoint4d) std::memcpy(&point, stBlock(*this), sizeof point);
  if (Type() != kVarString) return;
  const QvPlainNumbers plainNumbers;
  std::sscanf(c_str(), "(%g,%g,%g,%g)", &point.x, &point.y, &point.z, &point.w);
}

void e3_var::copy_to(plain::MATRIX3D& matrix) const {
  matrix = plain::MATRIX3D();
  if (Type() == kVarMatrix3d) std::memcpy(&matrix, stBlock(*this), sizeof matrix);
  if (Type() != kVarString) return;
  const QvPlainNumbers plainNumbers;
  double(&m)[4][4] = matrix.m;
  // The matrix is made of doubles and needs %lg; the points are floats and take %g. A mismatch
  // would write the wrong number of bytes through these pointers.
  std::sscanf(c_str(),
              "((%lg,%lg,%lg,%lg),(%lg,%lg,%lg,%lg),(%lg,%lg,%lg,%lg),(%lg,%lg,%lg,%lg))",
              &m[0][0], &m[0][1], &m[0][2], &m[0][3], &m[1][0], &m[1][1], &m[1][2], &m[1][3],
              &m[2][0], &m[2][1], &m[2][2], &m[2][3], &m[3][0], &m[3][1], &m[3][2], &m[3][3]);
}

void e3_var::copy_to(plain::e3_GUID& guid) const {
  // The plain structure cannot parse, so the work is done in an e3_GUID and its plain part is
  // handed out. Kinds other than guid and string give the default one.
  e3_GUID own;
  if (Type() == kVarGuid) std::memcpy(&own, stBlock(*this), sizeof own);
  if (Type() == kVarString) own.FromStr(c_str());
  guid = own;
}

// Fills the whole buffer: the bytes that fit, then zeros. "abc" into 5 bytes returns 3 and adds
// two zeros, while "abcde" into 5 leaves no room for a terminator. `copied` may be negative when
// `bytes` is, so the early return has to come before it is used.
int e3_var::copy_to(void* buffer, int bytes) const {
  const bool hasBytes = Type() == kVarString || Type() == kVarBlob;
  const int copied = hasBytes ? std::min(size(), bytes) : 0;
  if (bytes <= 0) return 0;
  if (copied != 0) std::memcpy(buffer, stBlock(*this), copied);
  std::memset(static_cast<char*>(buffer) + copied, 0, bytes - copied);
  return copied;
}

int e3_var::copy_to(wchar_t* buffer, int count) const {
  if (Type() != kVarString) return copy_to(static_cast<void*>(buffer), count);
  if (count < 0) return 0;
  const int copied = UTF8ToWideString(c_str(), buffer, count);
  // Clears all that lies behind the converted characters. A text that fills the buffer exactly has
  // no terminator.
  std::fill(buffer + copied, buffer + count, L'\0');
  return copied;
}

void e3_var::copy_to(e3_STRING& text) const {
  const e3_var own = to_string();
  // UTF-8 never has fewer bytes than the text has wide characters, so one place for each byte is
  // enough. The resize then drops those left over.
  std::wstring wide(own.size(), L'\0');
  wide.resize(UTF8ToWideString(own.c_str(), wide.data()));
  text = wide.c_str();
}

// The pointer is lent: no reference is added, so it holds good only as long as something else
// keeps the array alive. The same goes for the two overloads below.
void e3_var::copy_to(e3_varArray*& array) const {
  array = Type() == kVarArray ? static_cast<e3_varArray*>(stObject(*this)) : nullptr;
}

void e3_var::copy_to(e3_varObject*& object) const {
  object = Type() == kVarObject ? static_cast<e3_varObject*>(stObject(*this)) : nullptr;
}

void e3_var::copy_to(e3_REFSOURCE*& object) const { object = stObject(*this); }

// The text belongs to the variant and goes with it. Other kinds answer with an empty text, so
// callers may compare the result without asking for the type first.
const char* e3_var::c_str() const { return Type() == kVarString ? stBlock(*this) : ""; }

e3_var e3_var::to_string() const {
  char text[256] = "";   // a matrix, the longest, takes 232 bytes at most
  switch (Type()) {
    case kVarString: return *this;
    case kVarInt: std::snprintf(text, sizeof text, "%d", stPayload<int>(*this)); break;
    case kVarInt64: std::snprintf(text, sizeof text, "%lld", stPayload<long long>(*this)); break;
    // Eight digits hide what widening a float to double brings in: 0.1f prints as 0.1, where %.16g
    // would show 0.1000000014901161.
    case kVarFloat: std::snprintf(text, sizeof text, "%.8g", stPayload<double>(*this)); break;
    case kVarDouble: std::snprintf(text, sizeof text, "%.16g", stPayload<double>(*this)); break;
    // Cast and convert_from_string compare without regard to case, so they read these words back.
    case kVarBool: return stPayload<int>(*this) != 0 ? "TRUE" : "FALSE";
    case kVarPoint2d: {
      const auto p = stPayload<plain::POINT2D>(*this);
      const QvPlainNumbers plainNumbers;
      std::snprintf(text, sizeof text, "(%g,%g)", p.x, p.y);
      break;
    }
    case kVarPoint3d: {
      const auto p = stPayload<plain::POINT3D>(*this);
      const QvPlainNumbers plainNumbers;
      std::snprintf(text, sizeof text, "(%g,%g,%g)", p.x, p.y, p.z);
      break;
    }
    case kVarPoint4d: {
      plain::POINT4D p;
      copy_to(p);
      const QvPlainNumbers plainNumbers;
      std::snprintf(text, sizeof text, "(%g,%g,%g,%g)", p.x, p.y, p.z, p.w);
      break;
    }
    case kVarMatrix3d: {
      plain::MATRIX3D matrix;
      copy_to(matrix);
      const double(&m)[4][4] = matrix.m;
      const QvPlainNumbers plainNumbers;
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
  // A void value, a blob or a reference arrives here with nothing written and gives an empty
  // string.
  return text;
}

// What a variant holds, between braces: one item after the other.
template <class DumpItem>
static std::string stDumpAll(int count, DumpItem dumpItem) {
  // The items 1 and 2 give "{ 1, 2 }"; with no items the two blanks meet, as "{  }".
  std::string text = "{ ";
  for (int i = 0; i < count; ++i) text += (i == 0 ? "" : ", ") + dumpItem(i);
  return text + " }";
}

// Unlike to_string, this keeps the kinds apart for a reader: texts stand in quotes, blobs are in
// hex, and arrays and objects are written out item by item through recursion.
static std::string stDump(const e3_var& value) {
  char text[32];
  switch (value.Type()) {
    case kVarInt:
    case kVarInt64:
    case kVarBool:
    case kVarPoint2d:
    case kVarPoint3d:
    case kVarPoint4d:
    case kVarMatrix3d: return value.to_string().c_str();
    case kVarFloat:
    case kVarDouble: std::snprintf(text, sizeof text, "%g", double(value)); return text;
    case kVarString: return '"' + std::string(value.c_str()) + '"';
    case kVarBlob: {
      std::string bytes;
      for (int i = 0; i < value.size(); ++i) {
        // Where char is signed, the byte FF would be -1 and print as ffffffff; the mask keeps it
        // to two digits.
        std::snprintf(text, sizeof text, "%02x", stBlock(value)[i] & 0xFF);
        bytes += text;
      }
      return bytes;
    }
    case kVarArray: {
      auto* array = static_cast<e3_varArray*>(value);
      // A null array is named as such, so that it differs from an empty one. Null objects and
      // references are treated likewise.
      if (array == nullptr) return "<NULL ARRAY>";
      return stDumpAll(array->size(), [&](int i) { return stDump(*array->At(i)); });
    }
    case kVarObject: {
      auto* object = static_cast<e3_varObject*>(value);
      if (object == nullptr) return "<NULL OBJECT>";
      return stDumpAll(object->size(), [&](int i) {
        return std::string(object->KeyAt(i, nullptr)) + ": " + stDump(*object->ValueAt(i));
      });
    }
    case kVarRefsource: {
      auto* object = static_cast<e3_REFSOURCE*>(value);
      if (object == nullptr) return "<NULL REFSOURCE>";
      return '<' + std::string(object->GetInterfaceName()) + '>';
    }
    default: return value.type_name();
  }
}

e3_var e3_var::dump() const { return stDump(*this).c_str(); }

// Gives a text the kind it looks like, and answers 1 when it did. `text` points into the block
// that the assignment frees, so all reading is done before it.
int e3_var::convert_from_string() {
  if (Type() != kVarString) return 0;
  const char* text = c_str();
  const double number = std::atof(text);
  const int integer = stInteger(text);
  const bool isTrue = strcasecmp(text, "true") == 0;
  // An empty text becomes void. "1.5" reads as 1.5 and 1, which differ, so it becomes a double, as
  // does a whole number too large for an int. "42" agrees and becomes an int. A 0 counts only when
  // the text starts with that digit, because "false" reads as 0 as well.
  if (text[0] == 0) {
    *this = e3_var();
  } else if (number != integer) {
    *this = number;
  } else if (integer != 0 || text[0] == '0') {
    *this = integer;
  } else if (isTrue || strcasecmp(text, "false") == 0) {
    *this = isTrue;
  } else {
    // Neither a number nor a truth value, such as "abc": the text stays as it was.
    return 0;
  }
  return 1;
}

// Indexed by e3_VARTYPE, so the rows must follow the order of that enumeration. The assertion
// below checks their number but not their order.
static const struct Kind {
  const char* name;
  const wchar_t* wideName;
  e3_VALUETYPE valueType;
} kKinds[] = {
    {"void", L"void", kValueNone},           {"int", L"int", kValueInt},
    {"int64", L"int64", kValueInt},          {"float", L"float", kValueFloat},
    {"double", L"double", kValueDouble},     {"string", L"string", kValueString},
    {"blob", L"blob", kValueBlob},           {"bool", L"bool", kValueInt},
    {"reserved", L"reserved", kValueInt},    {"point2d", L"point2d", kValuePoint2d},
    {"point3d", L"point3d", kValuePoint3d},  {"matrix3d", L"matrix3d", kValueMatrix3d},
    {"point4d", L"point4d", kValuePoint4d},  {"reserved", L"RESERVED", kValueReserved},
    {"guid", L"guid", kValueGuid},           {"array", L"array", kValueInterface},
    {"object", L"object", kValueInterface},  {"refsource", L"refsource", kValueInterface},
};
static_assert(std::size(kKinds) == kVarRefsource + 1, "one for each e3_VARTYPE");

// A type past the end of the table is described as void.
static const Kind& stKind(e3_VARTYPE type) {
  return kKinds[type <= kVarRefsource ? type : kVarVoid];
}

const char* e3_var::type_name() const { return stKind(Type()).name; }
const wchar_t* e3_var::type_namew() const { return stKind(Type()).wideName; }
e3_VALUETYPE e3_var::e3Type() const { return stKind(Type()).valueType; }

// Converts in place, and answers 0 with the value untouched for a kind not listed, such as int64,
// blob or array. The right-hand side is complete before the assignment drops the old content.
int e3_var::Cast(e3_VARTYPE wanted) {
  switch (wanted) {
    case kVarInt: *this = Read<int>(); break;
    case kVarFloat: *this = Read<float>(); break;
    case kVarDouble: *this = Read<double>(); break;
    case kVarString: convert_to_string(); break;
    // "true" in any case, or a text that begins with a number other than 0, gives true; "yes"
    // gives false.
    case kVarBool: *this = strcasecmp(c_str(), "true") == 0 || Read<int>() != 0; break;
    case kVarPoint2d: *this = Read<plain::POINT2D>(); break;
    case kVarPoint3d: *this = Read<plain::POINT3D>(); break;
    case kVarPoint4d: *this = Read<plain::POINT4D>(); break;
    case kVarMatrix3d: *this = Read<plain::MATRIX3D>(); break;
    case kVarGuid: *this = Read<plain::e3_GUID>(); break;
    default: return 0;
  }
  return 1;
}

// The place of the name in the table is the kind. A null or unknown name answers 0, and so does a
// known one that Cast refuses, such as "blob".
int e3_var::cast_to_type(const char* name) {
  for (int kind = 0; name != nullptr && kind <= kVarRefsource; ++kind)
    if (strcasecmp(name, kKinds[kind].name) == 0) return Cast(static_cast<e3_VARTYPE>(kind));
  return 0;
}

// The temporary variant lives until the call returns, so the pointer into it stays good that long.
// The overloads of At and Lookup for wide keys count on the same.
int e3_var::cast_to_type(const wchar_t* name) { return cast_to_type(e3_var(name).c_str()); }

// Goes by the coarser type, which is not a way back from e3Type: a bool or an int64 reports
// kValueInt, and would become an int here.
int e3_var::cast_to_type(e3_VALUETYPE wanted) {
  switch (wanted) {
    case kValueInt: return Cast(kVarInt);
    case kValueFloat: return Cast(kVarFloat);
    case kValueDouble: return Cast(kVarDouble);
    case kValuePoint3d: return Cast(kVarPoint3d);
    case kValuePoint2d: return Cast(kVarPoint2d);
    case kValueMatrix3d: return Cast(kVarMatrix3d);
    case kValuePoint4d:
    case kValueReserved: return Cast(kVarPoint4d);
    case kValueGuid: return Cast(kVarGuid);
    case kValueString: return Cast(kVarString);
    default: return 0;
  }
}

// Bytes for a text, not characters, and without the terminator. A null collection has size 0, as
// does any other kind.
int e3_var::size() const {
  if (Type() == kVarString || Type() == kVarBlob) return static_cast<int>(payload[2]);
  if (e3_varArray* array = Read<e3_varArray*>()) return array->size();
  if (e3_varObject* object = Read<e3_varObject*>()) return object->size();
  return 0;
}

// The array is built and sized apart, so the old value is still there should that throw. The
// reference that comes with the new object passes to `created`.
void e3_var::InitArray(int count) {
  e3_var created(new VarArray, /*addReference=*/false);
  if (count > 0) created.Read<e3_varArray*>()->resize(count);
  *this = created;
}

void e3_var::InitObject() { *this = e3_var(new VarObject, /*addReference=*/false); }

// A null array or object stands for an empty one.
void e3_var::FillNull() {
  // Only null arrays and objects are filled; a null kVarRefsource stays null, since nothing says
  // what to create.
  if (stObject(*this) != nullptr) return;
  if (Type() == kVarArray) InitArray();
  if (Type() == kVarObject) InitObject();
}

// A void value becomes an array and a null collection an empty one before the access, so this may
// change the variant. In an object the index counts entries.
e3_var* e3_var::At(int index) {
  if (Type() == kVarVoid) InitArray();
  FillNull();
  if (e3_varArray* array = Read<e3_varArray*>()) return array->At(index);
  if (e3_varObject* object = Read<e3_varObject*>()) return object->At(index);
  // Thrown as a plain text, so a handler has to catch const char*.
  throw "e3_var: this type is not a collection";
}

e3_var* e3_var::At(const char* key) {
  if (Type() == kVarVoid) InitObject();
  FillNull();
  if (e3_varObject* object = Read<e3_varObject*>()) return object->At(key);
  throw "e3_var: this type is not an associative array";
}

e3_var* e3_var::At(const wchar_t* key) { return At(e3_var(key).c_str()); }

e3_var* e3_var::At(const e3_var& key) {
  if (key.Type() == kVarVoid) return this;
  // An array as key is a path: { "a", 2 } takes At("a") and then At(2) on the place found. An
  // empty array leads to the variant itself, as a void key does.
  if (key.Type() == kVarArray) {
    e3_var* place = this;
    for (int i = 0; i < key.size(); ++i) place = place->At(*key.Read<e3_varArray*>()->At(i));
    return place;
  }
  // A text is a name only for an object, or for a void value that becomes one. On an array it is
  // read as a number, so "3" means index 3.
  const bool isText = key.Type() == kVarString;
  if (isText && (Type() == kVarVoid || Type() == kVarObject)) return At(key.c_str());
  return At(key.Read<int>());
}

e3_var* e3_var::Lookup(int index) {
  // Asks for the size first, so an index past the end gives null and the array is left as it is.
  if (e3_varArray* array = Read<e3_varArray*>())
    return index < array->size() ? array->At(index) : nullptr;
  e3_varObject* object = Read<e3_varObject*>();
  return object == nullptr ? nullptr : object->Lookup(index);
}

e3_var* e3_var::Lookup(const char* key) {
  e3_varObject* object = Read<e3_varObject*>();
  return object == nullptr ? nullptr : object->Lookup(key);
}

e3_var* e3_var::Lookup(const wchar_t* key) { return Lookup(e3_var(key).c_str()); }

e3_var* e3_var::Lookup(const e3_var& key) {
  if (key.Type() == kVarVoid) return this;
  if (key.Type() == kVarArray) {
    e3_var* place = this;
    // Stops at the first step that leads nowhere, so a path with a missing part gives null.
    for (int i = 0; place != nullptr && i < key.size(); ++i)
      place = place->Lookup(*key.Read<e3_varArray*>()->At(i));
    return place;
  }
  const bool isText = key.Type() == kVarString && Type() == kVarObject;
  return isText ? Lookup(key.c_str()) : Lookup(key.Read<int>());
}

// An array takes the key as an index, even when it is a text; an object takes a text as a name and
// other keys as a position. Values that are no collection answer false.
bool e3_var::Remove(const e3_var& key) {
  if (e3_varArray* array = Read<e3_varArray*>()) return array->erase(key.Read<int>(), 1) == 1;
  e3_varObject* object = Read<e3_varObject*>();
  if (object == nullptr) return false;
  return key.Type() == kVarString ? object->erase(key.c_str()) : object->erase(key.Read<int>());
}

// Gives the variant a collection that no one else refers to, so that changes do not show
// elsewhere. Values without a reference, and null ones, answer 1 at once. A shared object that is
// neither array nor object cannot be cloned and answers -8.
int e3_var::MakeUnique(int deep) {
  e3_REFSOURCE* shared = stObject(*this);
  if (shared == nullptr) return 1;
  shared->AddRef();
  // Release tells how many references are left, and the pair leaves the count as it was. With two
  // holders it goes 2, 3, 2, so a copy is needed; a sole holder gets 1.
  if (shared->Release() == 1) return 1;

  if (e3_varArray* array = Read<e3_varArray*>()) {
    *this = e3_var(array->Clone(deep), /*addReference=*/false);
  } else if (e3_varObject* object = Read<e3_varObject*>()) {
    *this = e3_var(object->Clone(deep), /*addReference=*/false);
  } else {
    return -8;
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

// Kinds are not converted: the int 1 differs from the double 1.0, and a float from a double of the
// same value.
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
      // The sizes come first, so that memcmp never runs past the shorter block.
      return stBlockSize(a) == stBlockSize(b) &&
             std::memcmp(stBlock(a), stBlock(b), stBlockSize(a)) == 0;
    case kVarArray:
    case kVarObject:
    // Compares identity, not content: two arrays with the same items differ unless they are one
    // object. Null references of the same kind are equal.
    case kVarRefsource: return stObject(a) == stObject(b);
    default: return a.payload[0] == b.payload[0];
  }
}

bool operator!=(const e3_var& a, const e3_var& b) { return !(a == b); }

int e3_var::Save(e3_STREAM* stream, e3_CONTEXT* context) const {
  ObjectStreamOf out(stream);
  const e3_VARTYPE kind = Type();
  // Tested before the first write, so a refused value leaves nothing in the stream.
  if (kind == kVarReserved || kind == kVarReserved2 || kind > kVarRefsource)
    throw "e3_var: unknown type during save";
  // The whole word goes out, with the flags above the low byte; Load takes the two apart again.
  out->WriteLittleInt(static_cast<int>(type));
  switch (kind) {
    case kVarInt: out->WriteWord32(payload[0]); break;
    case kVarInt64:
      out->WriteWord32(payload[0]);
      out->WriteWord32(payload[1]);
      break;
    // Narrowed back to the size of a float, though the payload holds a double. Load reads a float
    // here.
    case kVarFloat: out->WriteFloat(static_cast<float>(stPayload<double>(*this))); break;
    case kVarDouble: out->WriteArray(payload, 1, 8); break;
    case kVarString:
    case kVarBlob: out->WriteString(stBlock(*this), static_cast<int>(payload[2])); break;
    case kVarBool: {
      // Any word other than 0 is written as the single byte 1.
      const unsigned char isTrue = payload[0] != 0;
      out->WriteBytes(&isTrue, 1);
      break;
    }
    case kVarPoint2d: out->WriteArray(payload, 2, 4); break;
    case kVarPoint3d: POINT3D(stPayload<plain::POINT3D>(*this)).Save(&*out, 0); break;
    case kVarMatrix3d: MATRIX3D(Read<plain::MATRIX3D>()).Save(&*out, 0, /*force=*/true); break;
    case kVarPoint4d: out->WriteArray(stBlock(*this), 4, 4); break;
    case kVarGuid: e3_GUID(Read<plain::e3_GUID>()).Save(&*out, 0); break;
    case kVarArray:
    case kVarObject:
    case kVarRefsource:
      if (e3_REFSOURCE* object = stObject(*this)) {
        out->WriteObject(object, context);
      } else {
        // Load looks at the id of the next chunk to learn whether an object follows, so a null
        // reference needs a chunk too, though an empty one.
        out->BeginChunk(kChunkNoReference);
        out->EndChunk();
      }
      break;
    default: break;
  }
  return 1;
}

// The value behind a type word, or a void one where the stream ends.
static e3_var stLoadValue(ObjectStream& in, e3_VARTYPE kind, e3_CONTEXT* context) {
  switch (kind) {
    case kVarInt:
    case kVarInt64:
    case kVarDouble: {
      // Starts from a 0 of the right kind, which sets the type, and the words from the stream then
      // replace the payload. The order is that of Save, first word first.
      e3_var number = kind == kVarInt ? e3_var(0) : kind == kVarInt64 ? e3_var(0LL) : e3_var(0.0);
      in.ReadWord32(number.payload[0]);
      if (kind != kVarInt) in.ReadWord32(number.payload[1]);
      return number;
    }
    case kVarFloat: {
      float number = 0.0f;
      in.ReadFloat(number);
      return number;
    }
    case kVarString:
    case kVarBlob: {
      std::string text;
      bool isAtom = false;
      // The outcome is not looked at here, nor for the other kinds; Load asks the stream once at
      // the end.
      in.ReadStringOrAtom(text, isAtom);
      const int length = static_cast<int>(text.size());
      if (kind == kVarString) return e3_var(text.data(), length);
      return e3_var(reinterpret_cast<const unsigned char*>(text.data()), length);
    }
    case kVarBool: {
      unsigned char isTrue = 0;
      in.ReadBytes(&isTrue, 1);
      return isTrue != 0;
    }
    case kVarPoint2d: {
      plain::POINT2D point;
      in.ReadArray(&point, 2, 4);
      return point;
    }
    case kVarPoint3d: {
      POINT3D point;
      point.Load(&in);
      return point;
    }
    case kVarMatrix3d: {
      MATRIX3D matrix;
      matrix.Load(&in);
      return matrix;
    }
    case kVarPoint4d: {
      plain::POINT4D point;
      in.ReadArray(&point, 4, 4);
      return point;
    }
    case kVarGuid: {
      e3_GUID guid;
      guid.Load(&in);
      return guid;
    }
    case kVarArray:
    case kVarObject:
    case kVarRefsource: {
      e3_REFSOURCE* object =
          in.NextChunkId() == kChunkReference ? in.ReadObject(context) : nullptr;
      // Closes the chunk whether it held an object or stood for a null reference.
      in.EndChunk();
      // The reference from ReadObject passes to the variant. This constructor asks the object what
      // it is, so the kind follows from the object and not from the type word.
      if (object != nullptr) return e3_var(object, /*addReference=*/false);
      e3_var none;
      // A null reference keeps its kind, so a null array comes back as one, and At can still fill
      // it.
      none.type = kind;
      return none;
    }
    default: return e3_var();
  }
}

int e3_var::Load(e3_STREAM* stream, e3_CONTEXT* context) {
  // Done before anything is read, so a failed load does not leave the old value behind.
  clear();
  ObjectStreamOf in(stream);
  int word = 0;
  if (!in->ReadLittleInt(word) || word < 0) return -4;
  // The low byte is the kind and the rest are flags: the word 0x105 has kind 5 and flags 0x100.
  const int kind = word & 0xFF;
  if (kind == kVarReserved || kind == kVarReserved2 || kind > kVarRefsource) return -4;
  e3_var value = stLoadValue(*in, static_cast<e3_VARTYPE>(kind), context);
  // What was read up to the failure is dropped with `value`.
  if (in->HasFailed()) return -4;
  *this = value;
  // The assignment above replaced the type word, so the flags can only be added after it.
  type |= static_cast<std::uint32_t>(word) & ~0xFFu;
  return 1;
}
