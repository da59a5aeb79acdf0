#include "prc/reading/QvContextSerializationHelper.h"

#include "prc/graphics/QvGraphics.h"
#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"

void QvContextSerializationHelper::AddNeedBodyPtr(unsigned int context, unsigned int body,
                                                  QvPRCAllBase* entity) {
  m_requests.push_back({context, body, entity});
}

bool QvContextSerializationHelper::HaveAllTessellation() const {
  for (const NeedBodyMapIndex& request : m_requests) {
    const auto* item = QvCast<QvRepresentationItem>(request.entity.Value());
    // A plane is never drawn.
    if (item && !item->BaseTessData() && !item->IsKindOf(kTypePlane)) return false;
  }
  return true;
}

int QvContextSerializationHelper::Deserialize2(QvDeserialization* reader) {
  unsigned int contexts = 0;
  if (!reader->get_unsigned_integer(&contexts)) return reader->Fail();
  for (const NeedBodyMapIndex& request : m_requests) {
    if (request.context == 0 || request.context > contexts) return reader->Fail();
  }
  return 1;
}

// The kind of each body, and the tolerance of those that are stored in a compressed form.
static int stReadGeometrySummary(QvDeserialization& reader) {
  return reader.ReadList([&] {
    unsigned int kind = 0;
    if (!reader.get_unsigned_integer(&kind)) return 0;
    const bool isCompressed = kind == kPrcSingleWireBodyCompressed ||
                              kind == kPrcBrepDataCompressed || kind == kPrcTess3DCompressed;
    double tolerance = 0;
    return isCompressed ? reader.get_double(&tolerance) : 1;
  });
}

// For each kind of entity, the graphics of all that have any.
static int stReadGraphics(QvDeserialization& reader) {
  return reader.ReadList([&] {
    unsigned int kind = 0;
    if (!reader.get_unsigned_integer(&kind)) return 0;
    return reader.ReadList([&] {
      bool hasGraphics = false;
      if (!reader.get_boolean(&hasGraphics)) return 0;
      QvGraphics graphics;
      return hasGraphics ? reader.get_graphics(graphics) : 1;
    });
  });
}

int QvContextSerializationHelper::DeserializeExtraGeometry(QvDeserialization* reader) {
  return reader->ReadList([&] {
    if (reader->FileVersion() > 7044 && !stReadGeometrySummary(*reader)) return 0;
    return stReadGraphics(*reader);
  });
}
