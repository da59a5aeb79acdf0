#include "prc/reading/QvContextSerializationHelper.h"

#include <map>
#include <utility>

#include "geometry/core/QvgAdditionalData.h"
#include "prc/graphics/QvGraphics.h"
#include "prc/model/QvReferenceOnTopoItem.h"
#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvBaseTessData.h"

using Summaries = std::vector<QvPtr<QvgAdditionalDataBaseTypes>>;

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
  if (!reader->Read(contexts)) return 0;
  for (const NeedBodyMapIndex& request : m_requests) {
    if (request.context == 0 || request.context > contexts) return reader->Fail();
  }
  return 1;
}

// The kinds of the bodies of a context, and the tolerances of those stored in a compressed form.
// The record of a body without a kind is null.
static int stReadGeometrySummary(QvDeserialization& reader, Summaries& summaries) {
  return reader.ReadList([&] {
    unsigned int kind = 0;
    if (!reader.get_unsigned_integer(&kind)) return 0;
    QvPtr<QvgAdditionalDataBaseTypes> summary;
    if (kind != 0) {
      summary = new QvgAdditionalDataBaseTypes(QvContextSerializationHelper::kGeometrySummary,
                                               /*copied=*/true, /*serialized=*/false);
    }
    const bool isCompressed = kind == kPrcSingleWireBodyCompressed ||
                              kind == kPrcBrepDataCompressed || kind == kPrcTess3DCompressed;
    double tolerance = 0;
    if (isCompressed && !reader.get_double(&tolerance)) return 0;
    if (isCompressed) summary->dValues().Add(tolerance);
    summaries.push_back(summary);
    return 1;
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
  std::vector<Summaries> contexts;
  const auto readContext = [&] {
    contexts.emplace_back();
    if (reader->FileVersion() > 7044 && !stReadGeometrySummary(*reader, contexts.back())) return 0;
    return stReadGraphics(*reader);
  };
  if (!reader->ReadList(readContext)) return 0;
  for (const NeedBodyMapIndex& request : m_requests) {
    if (request.context == 0 || request.context > contexts.size()) continue;
    const Summaries& summaries = contexts[request.context - 1];
    if (request.body == 0 || request.body > summaries.size()) continue;
    request.entity->AddAdditionalData(summaries[request.body - 1]);
  }
  return 1;
}

void QvContextSerializationHelper::ResolveReferencesToBodies() {
  std::map<std::pair<unsigned int, unsigned int>, QvBaseTessData*> bodies;
  for (const NeedBodyMapIndex& request : m_requests) {
    const auto* item = QvCast<QvRepresentationItem>(request.entity.Value());
    if (item && item->BaseTessData()) {
      bodies.emplace(std::pair(request.context, request.body), item->BaseTessData());
    }
  }
  for (const NeedBodyMapIndex& request : m_requests) {
    auto* reference = QvCast<QvReferenceOnTopoItem>(request.entity.Value());
    if (!reference) continue;
    const auto body = bodies.find({request.context, request.body});
    if (body != bodies.end()) reference->SetReferenceBaseTessData(body->second);
  }
}
