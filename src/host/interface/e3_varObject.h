/// Objects that others depend on, and the two containers of variants: the keyed map that holds a
/// node's metadata, and the array.
///
/// The plug-in makes these objects and hands them to the host, which reads them through KeyAt and
/// ValueAt and releases them at the end:
///
///     for (int i = 0; i < map->size(); ++i) {
///       const char* key = map->KeyAt(i, nullptr);
///       const plain::e3_var& value = e3_Words(map->ValueAt(i));
///     }
#pragma once

#include "host/interface/e3_EXTENSION.h"

class e3_COLLECTION;
class e3_REFSOURCE;
class e3_STREAM;
class e3_var;

/// Wants to hear what happens to a source.
class e3_REFTARGET : public e3_EXTENSION {
 public:
  bool IsTypeOf(const char* name) override;   // [5]
  /// `code` is 1 when the source ends, 2 and 3 when this target was added or removed; others are
  /// the source's own.  An answer with bit 0x100 ends the relation.
  virtual int OnNotify(e3_REFSOURCE* source, unsigned int code, e3_WORD data);   // [10]
};

/// Keeps the list of those who want to hear from it.
class e3_REFSOURCE : public e3_REFTARGET {
 public:
  bool IsTypeOf(const char* name) override;                          // [5]
  virtual bool AddRefTarget(e3_REFTARGET* target);                   // [11]
  virtual bool RemoveRefTarget(e3_REFTARGET* target);                // [12]
  virtual bool Notify(unsigned int code, e3_WORD data);              // [13]
  virtual int Save(e3_STREAM* stream, e3_CONTEXT* context);          // [14]
  virtual int Load(e3_STREAM* stream, e3_CONTEXT* context);          // [15]

 protected:
  e3_REFSOURCE() = default;
  ~e3_REFSOURCE();

  e3_COLLECTION* targets = nullptr;   // null while there are none
};

/// A map from integer or text keys, which ignore case, to variants.  Positions go in key order.
/// The values' addresses stay valid until their entry is erased.
class e3_varObject : public e3_REFSOURCE {
 public:
  // Adds a void value where the key is missing.
  virtual e3_var* At(int key) = 0;                  // [16]
  virtual e3_var* At(const char* key) = 0;          // [17]
  virtual e3_var* At(const wchar_t* key) = 0;       // [18]

  // Null where the key is missing.
  virtual e3_var* Lookup(int key) = 0;              // [19]
  virtual e3_var* Lookup(const char* key) = 0;      // [20]
  virtual e3_var* Lookup(const wchar_t* key) = 0;   // [21]

  /// The text key at a position, in UTF-8, with 0 in `integerKey`.  Of an integer key: null, with
  /// the key in `integerKey`; or, where that is null, "#" and the number, until the next call.
  virtual const char* KeyAt(int index, int* integerKey) = 0;   // [22]
  virtual e3_var KeyAt(int index) = 0;                         // [23]
  virtual e3_var* ValueAt(int index) = 0;                      // [24]
  virtual e3_var* ValueAt(int index, e3_var& key) = 0;         // [25]
  virtual int size() = 0;                                      // [26]

  // True when there was such an entry.
  virtual bool erase(int key) = 0;                  // [27]
  virtual bool erase(const char* key) = 0;          // [28]
  virtual bool erase(const wchar_t* key) = 0;       // [29]
  virtual bool erase_at(int index) = 0;             // [30]

  /// Copies the entries into another map; those it has already only with `overwrite`.
  virtual int merge_to(e3_varObject* target, int overwrite) = 0;   // [31]
  virtual void clear() = 0;                                        // [32]
  /// The caller's reference.
  virtual e3_varObject* Clone(int deep) = 0;                       // [33]
  virtual bool compare_contents(e3_varObject* other) = 0;          // [34]
};

/// A list of variants.  The elements' addresses stay valid while others are added.
class e3_varArray : public e3_REFSOURCE {
 public:
  /// A negative index counts from the end, and the size itself adds a void element.  Throws a
  /// const char* for any other index outside the array.
  virtual e3_var* At(int index) = 0;                       // [16]
  virtual void clear() = 0;                                // [17]
  virtual int size() = 0;                                  // [18]
  virtual void resize(int count) = 0;                      // [19]
  virtual void append(const e3_var& value) = 0;            // [20]
  /// The caller's reference.
  virtual e3_varArray* Clone(int deep) = 0;                // [21]
  virtual bool compare_contents(e3_varArray* other) = 0;   // [22]
  /// Removes up to `count` elements and returns how many there were.
  virtual int erase(int first, int count) = 0;             // [23]

  e3_var& operator[](int index) { return *At(index); }
};

/// A variant as the host sees it: e3_var has the plug-in's operations, and no other fields.
inline const plain::e3_var& e3_Words(const e3_var* value) {
  return *reinterpret_cast<const plain::e3_var*>(value);
}
