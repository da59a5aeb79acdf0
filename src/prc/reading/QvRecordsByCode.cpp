// Entities that may be of several kinds are stored behind the type code of their kind.  The tables
// here lead from the code to the class that reads the record: to read a further kind, add its row.

#include <algorithm>
#include <iterator>

#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvPRCBase.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvPolyWire.h"
#include "prc/model/QvSet.h"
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
    {kPrcBrepModel, New<QvBrepModel>},
    {kPrcCurve, New<QvCurve>},
    {kPrcDirection, New<QvDirection>},
    {kPrcPlane, New<QvPlane>},
    {kPrcPointSet, New<QvPointSet>},
    {kPrcPolyBrepModel, New<QvPolyBrepModel>},
    {kPrcPolyWire, New<QvPolyWire>},
    {kPrcSet, New<QvSet>},
    {kPrcCoordinateSystem, New<QvCoordinateSystem>},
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

// What entities of a kind have in common with newer kinds, read and dropped.  While it is read it
// is held like any entity, since others may come to point to it.
int stReadParent(QvDeserialization& reader, const QvPtr<QvPRCAllBase>& entity) {
  const QvScopedValue<const QvPRCAllBase*> parent(reader.Helper()->CurrentParentData(), entity);
  return entity->Deserialize2(&reader);
}

const Kind<QvPRCAllBase> kParents[] = {
    {kPrcEntityBase, New<QvPRCBase>},
    {kPrcEntityBaseWithGraphics, New<QvStep>},
    {3, New<QvPRCBase>},
};

// Kinds that cannot stand within another record: sections, and the occurrences with their links to
// the lists of the file; and exact geometry, which is passed over by whole sections.
bool stCannotBeParent(unsigned int type) {
  static const struct {
    unsigned int first;
    unsigned int last;
  } ranges[] = {{10, 10},   {12, 26},   {75, 75},   {77, 84},   {86, 93},   {141, 154},
                {157, 157}, {301, 307}, {310, 310}, {901, 906}, {910, 912}, {920, 920}};
  for (const auto& range : ranges) {
    if (type >= range.first && type <= range.last) return true;
  }
  return false;
}

}  // namespace

int QvDeserialization::DeserializeParentType(unsigned int type, bool& isKnown) {
  isKnown = true;
  if (const QvPtr<QvPRCAllBase> entity = stMake(kParents, type)) return stReadParent(*this, entity);
  if (const QvPtr<QvRepresentationItem> item = stMake(kItems, type)) {
    return stReadParent(*this, item);
  }
  if (const QvPtr<QvBaseTessData> tessellation = stMake(kTessellations, type)) {
    return tessellation->Deserialize2(this);
  }
  isKnown = stCannotBeParent(type);
  return 0;
}

int QvDeserialization::DeserializePtr(unsigned int family) {
  if (family == kPrcRepresentationItemFamily) {
    QvPtr<QvRepresentationItem> item;
    return DeserializeRepresentationItem(item);
  }
  // Exact geometry and topology cannot be passed over.
  static const unsigned int exact[] = {10,  75,  140, 901,  910,  920,
                                       921, 925, 926, 1101, 1104, 1108};
  unsigned int code = 0;
  if (std::find(std::begin(exact), std::end(exact), family) != std::end(exact)) return Fail();
  return get_unsigned_integer(&code) ? CheckSchemaForNewData(family) : Fail();
}

int QvDeserialization::DeserializeRepresentationItem(QvPtr<QvRepresentationItem>& item) {
  return stRead(*this, kItems, item);
}

int QvDeserialization::DeserializeQvTessData2(QvPtr<QvBaseTessData>& record) {
  return stRead(*this, kTessellations, record);
}
