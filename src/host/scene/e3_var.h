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

class VarArray;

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
  e3_var(const unsigned char* bytes, int size);

  e3_var(const plain::POINT2D& point);
  e3_var(const plain::POINT3D& point);
  e3_var(const plain::POINT4D& point);
  e3_var(const plain::MATRIX3D& matrix);
  e3_var(const plain::e3_GUID& guid);

  /// Shares an object.  Without `addReference` the variant takes over the caller's reference.
  e3_var(e3_REFSOURCE* object, bool addReference);

  e3_var(const void*) = delete;   // any other pointer would become a bool

  e3_var(const e3_var& other);
  ~e3_var();

  /// The new value is complete before the old one ends, so it may come out of the old one.
  e3_var& operator=(e3_var value);

  e3_VARTYPE Type() const { return static_cast<e3_VARTYPE>(type & 0xFF); }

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

  // Lent: the variant keeps its reference.
  void copy_to(VarArray*& array) const;
  void copy_to(e3_varObject*& object) const;
  void copy_to(e3_REFSOURCE*& object) const;

  /// The text in UTF-8; "" for any other kind.
  const char* c_str() const;

  /// The value as a text variant; "" for blobs and references.
  e3_var to_string() const;

  /// Turns a text into the void, number or bool that it spells.  Returns 0 where it spells none.
  int convert_from_string();

  /// The element of an array or the entry of an object, added where it is missing.  A void variant
  /// first becomes an array, or an object for a text key.  Throws a const char* for other kinds.
  e3_var* At(int index);
  e3_var* At(const char* key);

  /// Replaces an array or object that others share by a copy of its own, all the way down.
  /// Returns 1, or -8 for a shared object of another kind, which stays shared.
  int MakeUnique(int deep);
};

bool operator==(const e3_var& a, const e3_var& b);   // arrays and objects: the same one
bool operator!=(const e3_var& a, const e3_var& b);
