/// One value of any kind, as the host's metadata holds it: a number, a text, a point, a matrix, or
/// a shared reference to an array or a keyed object.  A copy has a text or matrix of its own;
/// arrays and objects are shared until MakeUnique.
///
///     e3_var tyre;                      // void
///     *tyre.At("Colour") = "black";     // now an object with one entry
///
/// Reading never fails: a value of another kind gives 0, false, "", the identity or null.
#pragma once

#include "host/interface/e3_varObject.h"

class e3_STRING;

class e3_var : public plain::e3_var {
 public:
  e3_var() = default;
  e3_var(bool value);
  e3_var(int value);
  e3_var(long long value);
  e3_var(float value);    // widened to a double: 0.1f reads as 0.100000001490116
  e3_var(double value);

  /// Copies `length` bytes or characters, or the whole text when `length` is negative.  Narrow
  /// texts are UTF-8.  A null text counts as an empty one.
  e3_var(const char* text, int length = -1);
  e3_var(const wchar_t* text, int length = -1);
  e3_var(const e3_STRING& text);
  e3_var(const unsigned char* bytes, int size);

  e3_var(const plain::POINT2D& point);
  e3_var(const plain::POINT3D& point);
  e3_var(const plain::POINT4D& point);
  e3_var(const plain::MATRIX3D& matrix);
  e3_var(const plain::e3_GUID& guid);

  /// Shares an object.  Without `addReference` the variant takes over the caller's reference.
  /// The last one asks the object whether it is one of the first two kinds.
  e3_var(e3_varObject* object, bool addReference);
  e3_var(e3_varArray* array, bool addReference);
  e3_var(e3_REFSOURCE* object, bool addReference);

  e3_var(const void*) = delete;   // any other pointer would become a bool

  e3_var(const e3_var& other);
  ~e3_var();

  /// The new value is complete before the old one ends, so it may come out of the old one.
  e3_var& operator=(e3_var value);
  /// Takes the arguments of any constructor.
  template <class... Arguments>
  void assign(const Arguments&... arguments) { *this = e3_var(arguments...); }
  void clear() { *this = e3_var(); }

  e3_VARTYPE Type() const { return static_cast<e3_VARTYPE>(type & 0xFF); }
  const char* type_name() const;
  const wchar_t* type_namew() const;
  e3_VALUETYPE e3Type() const;   // what the host calls such a value
  bool IsCollection() const { return Type() == kVarArray || Type() == kVarObject; }
  bool IsRefSource() const { return IsCollection() || Type() == kVarRefsource; }

  /// The bytes of a text or blob, the elements of an array, the entries of an object; else 0.
  int size() const;

  // Numbers out of an integer's range, and what is no number, read as its smallest value.
  // A text gives the number that it begins with.
  void copy_to(int& value) const;
  void copy_to(long long& value) const;
  void copy_to(double& value) const;
  void copy_to(float& value) const;

  /// True for a text with any character, a reference to any object, and a number that is not 0
  /// once cut to an integer.
  void copy_to(bool& value) const;

  // Numbers that a text leaves out are 0, and those of the identity in a matrix.
  void copy_to(plain::POINT2D& point) const;
  void copy_to(plain::POINT3D& point) const;
  void copy_to(plain::POINT4D& point) const;
  void copy_to(plain::MATRIX3D& matrix) const;
  void copy_to(plain::e3_GUID& guid) const;

  // Texts and blobs: as many bytes or characters as fit, then zeros.  Return how many there were.
  // The second leaves out the terminator where the text fills the buffer; that of the third stands
  // behind `count` characters.
  int copy_to(void* buffer, int bytes) const;
  int copy_to(char* buffer, int bytes) const { return copy_to(static_cast<void*>(buffer), bytes); }
  int copy_to(wchar_t* buffer, int count) const;
  void copy_to(const char*& text) const { text = c_str(); }
  void copy_to(e3_STRING& text) const;   // of any value, as to_string writes it

  // Lent: the variant keeps its reference.
  void copy_to(e3_varArray*& array) const;
  void copy_to(e3_varObject*& object) const;
  void copy_to(e3_REFSOURCE*& object) const;

  // The same by conversion: int(value), static_cast<e3_varObject*>(value), if (value).
  explicit operator int() const { return Read<int>(); }
  explicit operator float() const { return Read<float>(); }
  explicit operator double() const { return Read<double>(); }
  explicit operator bool() const { return Read<bool>(); }
  explicit operator const char*() const { return c_str(); }
  explicit operator e3_varObject*() const { return Read<e3_varObject*>(); }
  explicit operator e3_varArray*() const { return Read<e3_varArray*>(); }
  explicit operator e3_REFSOURCE*() const { return Read<e3_REFSOURCE*>(); }

  /// The text in UTF-8; "" for any other kind.
  const char* c_str() const;

  /// The value as a text variant; "" for blobs and references.
  e3_var to_string() const;
  void convert_to_string() { *this = to_string(); }

  /// The value as a person debugging wants to see it, arrays and objects with all they hold.
  e3_var dump() const;

  /// Turns a text into the void, number or bool that it spells.  Returns 0 where it spells none.
  int convert_from_string();

  /// Turns the value into another type, as copy_to reads it; a text that says neither "true" nor
  /// a number is the bool false.  Types go by their type_name, without regard to case, or by the
  /// host's number.  Returns 0, and changes nothing, for what is neither a number, a text, a
  /// point, a matrix nor a GUID.
  int cast_to_type(const char* name);
  int cast_to_type(const wchar_t* name);
  int cast_to_type(e3_VALUETYPE wanted);

  // Replace the value by a new array of void elements, or by an empty object.
  void InitArray(int count = 0);
  void InitObject();

  /// The element of an array or the entry of an object, added where it is missing.  A void variant
  /// first becomes an array, or an object for a text key.  An array as the key is a path, and a
  /// void key stands for the variant itself.  Throws a const char* for other kinds.
  e3_var* At(int index);
  e3_var* At(const char* key);
  e3_var* At(const wchar_t* key);
  e3_var* At(const e3_var& key);
  e3_var& operator[](int index) { return *At(index); }
  e3_var& operator[](const wchar_t* key) { return *At(key); }
  e3_var& operator[](const e3_var& key) { return *At(key); }

  /// The same, but null where At would add something or throw.  A negative index that reaches
  /// beyond the first element still throws.
  e3_var* Lookup(int index);
  e3_var* Lookup(const char* key);
  e3_var* Lookup(const wchar_t* key);
  e3_var* Lookup(const e3_var& key);

  /// Removes an element or entry.  Returns whether there was one.
  bool Remove(const e3_var& key);

  /// In the form of ObjectStream.h.  Save answers 1, and throws a const char* for a value of no
  /// known type.  Load answers 1, or -4 where it finds none; the variant is void then.
  int Save(e3_STREAM* stream, e3_CONTEXT* context) const;
  int Load(e3_STREAM* stream, e3_CONTEXT* context);

  /// Replaces an array or object that others share by a copy of its own, all the way down.
  /// Returns 1, or -8 for a shared object of another kind, which stays shared.
  int MakeUnique(int deep);

 private:
  template <class T>
  T Read() const {
    T value = T();
    copy_to(value);
    return value;
  }
  int Cast(e3_VARTYPE wanted);
  void FillNull();
};

bool operator==(const e3_var& a, const e3_var& b);   // arrays and objects: the same one
bool operator!=(const e3_var& a, const e3_var& b);
