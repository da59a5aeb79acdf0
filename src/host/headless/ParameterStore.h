/// The parameters of one host object.  It keeps what it is given, copies what is given by address,
/// and takes references of the objects.
#pragma once

#include <map>
#include <string>
#include <variant>

#include "host/interface/e3_GENERIC.h"

namespace headless {

/// A counted reference of an object.
class Reference {
 public:
  explicit Reference(e3_EXTENSION* held) : object(held) { if (object) object->AddRef(); }
  Reference(const Reference& other) : Reference(other.object) {}
  Reference& operator=(Reference other) { std::swap(object, other.object); return *this; }
  ~Reference() { if (object) object->Release(); }

  e3_EXTENSION* object;
};

class ParameterStore {
 public:
  explicit ParameterStore(e3_TYPE owner) : type(owner) {}

  // As e3_EXTENSION::SetParam and GetParam.  What objects of the owner's type do not have is
  // refused, and the user told.
  int Set(int id, e3_WORD value, e3_VALUETYPE valueType);
  e3_WORD Get(int id, e3_WORD value) const;

  // For printing.  Null where the parameter is not set, or is of another form.
  template <class T>
  const T* Find(int id) const {
    const auto found = values.find(id);
    return found == values.end() ? nullptr : std::get_if<T>(&found->second);
  }
  e3_WORD Word(int id) const { return Find<e3_WORD>(id) ? *Find<e3_WORD>(id) : 0; }

  /// A word, float or colour, a text or the bytes of a bitmap, an object.
  using Value = std::variant<e3_WORD, float, plain::POINT3D, std::string, Reference>;
  std::map<int, Value> values;

 private:
  const e3_TYPE type;
};

}  // namespace headless
