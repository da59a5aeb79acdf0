// Entities that may be of several kinds are stored behind the type code of their kind.  The tables
// here lead from the code to the class that reads the record: to read a further kind, add its row.

#include <type_traits>

#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DWireTessData.h"
#include "tessellation/data/QvMarkupTessData.h"
#include "tessellation/data/QvPolyBrepModel.h"

namespace {

template <class Base>
struct Kind {
  unsigned int code;
  Base* (*make)();
};

template <class T, class Base>
Base* New() {
  return new T;
}

// The highly compressed form of the triangles.
class CompactTessData : public Qv3DTessData {
 public:
  int Deserialize2(QvDeserialization* reader) override {
    if (DeserializeCompact(reader) != 0) return reader->Fail();
    SetTessIsPrc(true);
    return 1;
  }
};

const Kind<QvRepresentationItem> kItems[] = {
    {kPrcPolyBrepModel, New<QvPolyBrepModel>},
};

const Kind<QvBaseTessData> kTessellations[] = {
    {kPrcTess3D, New<Qv3DTessData>},
    {kPrcTess3DCompressed, New<CompactTessData>},
    {kPrcTess3DWire, New<Qv3DWireTessData>},
    {kPrcTessMarkup, New<QvMarkupTessData>},
};

// Null for a code without a row.
template <class Base, std::size_t count>
QvPtr<Base> stMake(const Kind<Base> (&kinds)[count], unsigned int code) {
  for (const Kind<Base>& kind : kinds) {
    if (kind.code == code) return kind.make();
  }
  return nullptr;
}

template <class Base, std::size_t count>
int stRead(QvDeserialization& reader, const Kind<Base> (&kinds)[count], QvPtr<Base>& record) {
  record = nullptr;
  const QvDeserialization::Nesting nesting(reader);
  unsigned int code = 0;
  if (!nesting || !reader.get_unsigned_integer(&code)) return reader.Fail();
  if (code == 0) return 1;
  const QvPtr<Base> made = stMake(kinds, code);
  if (!made) return reader.CheckSchemaForNewData(code);
  if (!made->Deserialize2(&reader)) return 0;
  record = made;
  return 1;
}

}  // namespace

int QvDeserialization::DeserializeRepresentationItem(QvPtr<QvRepresentationItem>& item) {
  return stRead(*this, kItems, item);
}

int QvDeserialization::DeserializeQvTessData2(QvPtr<QvBaseTessData>& record) {
  return stRead(*this, kTessellations, record);
}
