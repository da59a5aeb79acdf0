/// The root of every object that crosses between host and plug-in: it counts its references, says
/// what it is, and holds parameters by number.
///
/// References.  An object is born with one, and whoever is handed an object by an operation that
/// says "the caller's reference" gives it back with Release.  Where nothing is said the object is
/// lent: it lives as long as the thing that holds it.  Whoever stores an object takes a reference
/// of its own, so the caller still releases the one that it had.
///
/// Operations stand at numbered places of an object's table.  This class has places 0 to 9.
#pragma once

#include <strings.h>

#include "host/interface/plain.h"

class e3_CONTEXT;
class e3_PARAM;
class e3_XMLNODE;

/// How SetParam and GetParam read their value word.
enum e3_VALUETYPE {
  kValueNone = 0,
  kValueHost = 1,       // the host's own; e3_parameters.h says what for each parameter
  kValueInt = 2,        // an integer, or a pointer that is only kept
  kValueFloat = 3,      // the address of a float
  kValueDouble = 4,     // the address of a double, and so on
  kValuePoint3d = 5,
  kValuePoint2d = 6,
  kValueMatrix3d = 7,
  kValuePoint4d = 8,
  kValueReserved = 9,
  kValueGuid = 10,
  kValueString = 11,
  kValueNarrowText = 12,   // the address of an 8-bit text, copied
  kValueBlob = 14,         // the address of a plain::TextBlock, copied
  kValueInterface = 15     // an e3_EXTENSION; the object takes a reference of its own
};

class e3_interface {
 public:
  virtual void DeleteThis() = 0;                  // [0]
  virtual int AddRef() { return ++references; }   // [1]
  /// Gives one reference back; the last one ends the object.  Returns those that are left.
  virtual int Release() {                         // [2]
    const int left = --references;
    if (left == 0) DeleteThis();
    return left;
  }

 protected:
  e3_interface() = default;
  e3_interface(const e3_interface&) {}   // a copy has references of its own
  e3_interface& operator=(const e3_interface&) { return *this; }
  ~e3_interface() = default;             // by DeleteThis alone

  unsigned int word = 0;   // the host's own
  int references = 1;
};

class e3_EXTENSION : public e3_interface {
 public:
  virtual const char* GetInterfaceName() = 0;   // [3]
  virtual int GetInterfaceVersion() { return 0; }   // [4]
  virtual bool IsTypeOf(const char* name) { return strcasecmp(name, "e3_extension") == 0; }   // [5]

  /// Sets parameter `id`.  Returns nonzero when it is accepted.
  virtual int SetParam(int id, e3_WORD value, e3_VALUETYPE type) {   // [6]
    (void)id, (void)value, (void)type;
    return 0;
  }

  /// Parameters that fit into a word (numbers, flags, pointers) are returned, and 0 where none is
  /// set; an object comes lent.  All others are copied to the address `value`, and the answer
  /// tells whether that was done.
  virtual e3_WORD GetParam(int id, e3_WORD value, e3_VALUETYPE type) {   // [7]
    (void)id, (void)value, (void)type;
    return 0;
  }

  virtual int QueryInfo(e3_XMLNODE*, unsigned int) { return -4; }       // [8]
  virtual int Invoke(int, e3_PARAM*, e3_CONTEXT*) { return -4; }        // [9]
};

/// The value word of parameters that are given by address.
inline e3_WORD e3_Address(const void* value) { return reinterpret_cast<e3_WORD>(value); }
