/*
 * Reads geometry contexts and gives their bodies to the entities that asked for them by number.
 * Entities leave requests first; then the contexts are read, and TreatNeedBody brings both
 * together. DeserializeExtraGeometry reads summaries and graphics into the same slots, before the
 * geometry, after it or without it, so a slot can be empty or partly filled. Context and body
 * numbers in requests count from 1, while the vectors count from 0. ResolveReferencesToBodies
 * needs the items to have their tessellation already.
 */
#include "prc/reading/QvContextSerializationHelper.h"

#include <map>
#include <utility>

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "foundation/QvScopedValue.h"
#include "geometry/core/QvgAdditionalData.h"
#include "prc/geometry/QvContextSerialData.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvReferenceOnTopoItem.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvBaseTessData.h"

using Summaries = std::vector<QvPtr<QvgAdditionalDataBaseTypes>>;

QvContextSerializationHelper::QvContextSerializationHelper() = default;
QvContextSerializationHelper::~QvContextSerializationHelper() = default;

// The numbers are not checked here; whoever works through the requests has to do it.
void QvContextSerializationHelper::AddNeedBodyPtr(unsigned int context, unsigned int body,
                                                  QvPRCAllBase* entity) {
  m_requests.push_back({context, body, entity});
}

// Reaches only the newest request, so it has to be called before another entity leaves one. Gives
// 0, and changes nothing, when that request is not from `old`.
int QvContextSerializationHelper::ReplaceLastNeedBodyPtr(const QvPRCAllBase* old,
                                                         QvPRCAllBase* replacement) {
  if (m_requests.empty() || m_requests.back().entity != old) return 0;
  m_requests.back().entity = replacement;
  return 1;
}

// Requests from entities that are no representation items do not count, and without requests the
// answer is true.
bool QvContextSerializationHelper::HaveAllTessellation() const {
  for (const NeedBodyMapIndex& request : m_requests) {
    const auto* item = QvCast<QvRepresentationItem>(request.entity.Value());
    // Datum planes alone are not worth reading all shapes.  They show where others need these.
    if (item && !item->BaseTessData() && !item->IsKindOf(kTypePlane)) return false;
  }
  return true;
}

QvBody* QvContextSerializationHelper::GetBodyPtr(unsigned int context, unsigned int body) const {
  // Context 2 stands in slot 1. Slots can be empty, since ReadGraphics may fill a later one first.
  if (context == 0 || context > m_contexts.size() || !m_contexts[context - 1]) return nullptr;
  return m_contexts[context - 1]->GetBodyPtr(body);
}

QvContextSerialData* QvContextSerializationHelper::UniqueSerialData() const {
  // Null also when the only slot is empty.
  return m_contexts.size() == 1 ? m_contexts[0].get() : nullptr;
}

// The way back from GetBodyPtr: finds the context that shares the body's topology, and gives its
// number counted from 1. Both numbers are 0 when the answer is -1.
int QvContextSerializationHelper::GetBodyId(const QvBody* body, unsigned int& context,
                                            unsigned int& number) const {
  context = number = 0;
  if (!body) return -1;
  for (std::size_t i = 0; i < m_contexts.size(); ++i) {
    // Without the test for null, a context that has no topology would match a body that has none
    // either.
    if (!m_contexts[i] || !m_contexts[i]->TopoContext() ||
        m_contexts[i]->TopoContext() != body->TopoContext()) {
      continue;
    }
    context = static_cast<unsigned int>(i + 1);
    number = m_contexts[i]->GetBodyId(body);
    return 0;
  }
  return -1;
}

// Collects the faces of each context just to count them; contexts without topology add nothing.
unsigned int QvContextSerializationHelper::EstimateNumberOfFaces() const {
  unsigned int count = 0;
  for (const auto& context : m_contexts) {
    if (!context || !context->TopoContext()) continue;
    QvSArray<QvPtr<QvFace>> faces;
    context->TopoContext()->GetFaces(faces);
    count += faces.GetSize();
  }
  return count;
}

int QvContextSerializationHelper::Deserialize2(QvDeserialization* reader) {
  unsigned int contexts = 0;
  const int isRead = reader->Read(contexts) && ReadContexts(reader, contexts);
  // Runs after a failure too, so entities still get the bodies that were read before it.
  TreatNeedBody();
  return isRead;
}

// For data with exactly one context: the number at its start is read only to get past it. Refuses,
// before reading anything, when there are contexts already.
int QvContextSerializationHelper::DeserializeUniqueSerialData(QvDeserialization* reader) {
  unsigned int unused = 0;
  if (!m_contexts.empty() || !reader->Read(unused)) return 0;
  const int isRead = ReadContexts(reader, 1);
  TreatNeedBody();
  return isRead;
}

int QvContextSerializationHelper::ReadContexts(QvDeserialization* reader, unsigned int contexts) {
  // Set before anything can fail, so a broken geometry section also counts as read, and
  // DeserializeExtraGeometry then makes no bodies from entities.
  m_wasGeometryRead = true;
  for (const NeedBodyMapIndex& request : m_requests) {
    // A look or a link that names a body which is not there costs nobody else's.
    if (!QvCast<QvRepresentationItem>(request.entity.Value())) continue;
    // With two contexts, 1 and 2 pass, while 0 and 3 fail before any context is read.
    if (request.context == 0 || request.context > contexts) return reader->Fail();
  }
  for (unsigned int i = 0; i < contexts; ++i) {
    // Slots are added one at a time, so a count that is far too large takes no memory ahead of the
    // data.
    if (i == m_contexts.size()) m_contexts.emplace_back();
    // In older files the graphics came first, and wait there.
    if (!m_contexts[i]) m_contexts[i] = std::make_unique<QvContextSerialData>();
    const QvScopedValue current(m_current, m_contexts[i].get());
    if (!m_current->Deserialize2(reader)) return 0;
  }
  return 1;
}

// An item that names a body of another kind has none.
void QvContextSerializationHelper::TreatNeedBody() {
  for (const NeedBodyMapIndex& request : m_requests) {
    QvBody* const body = GetBodyPtr(request.context, request.body);
    // The number may lead nowhere, or reading may have stopped early; the entity then stays as it
    // is.
    if (!body) continue;
    if (auto* model = QvCast<QvBrepModel>(request.entity.Value())) {
      if (auto* brep = QvCast<QvBrepData>(body)) model->SetBrepData(brep);
    } else if (auto* curve = QvCast<QvCurve>(request.entity.Value())) {
      if (auto* wire = QvCast<QvSingleWireBody>(body)) curve->SetSingleWireBody(wire);
    }
  }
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
    // Relies on the compressed kinds being other than 0, since only then is there a summary.
    if (isCompressed) summary->dValues().Add(tolerance);
    // Null records are added too: body n is looked up at place n - 1, and a gap would shift all
    // later ones.
    summaries.push_back(summary);
    return 1;
  });
}

// Takes the context out of its slot, or makes a new one, reads the graphics into it, and puts it
// back only if it has topology or graphics. Otherwise the slot stays empty, or is not made at all.
int QvContextSerializationHelper::ReadGraphics(QvDeserialization* reader, std::size_t context) {
  std::unique_ptr<QvContextSerialData> data;
  if (context < m_contexts.size()) data = std::move(m_contexts[context]);
  if (!data) data = std::make_unique<QvContextSerialData>();
  const int isRead = data->DeserializeGraphics(reader);
  data->TreatGraphics();
  // Most files have no graphics here, and often no bodies were read.
  if (data->TopoContext() || data->HasGraphics()) {
    // For context 2 and no slots yet this makes three, the first two of them empty.
    if (context >= m_contexts.size()) m_contexts.resize(context + 1);
    m_contexts[context] = std::move(data);
  }
  return isRead;
}

int QvContextSerializationHelper::DeserializeExtraGeometry(QvDeserialization* reader) {
  std::vector<Summaries> contexts;
  const auto readContext = [&] {
    contexts.emplace_back();
    // Version 7044 and older have no summaries. Their lists stay empty, so the loop below skips
    // all requests.
    if (reader->FileVersion() > 7044 && !stReadGeometrySummary(*reader, contexts.back())) return 0;
    return ReadGraphics(reader, contexts.size() - 1);
  };
  if (!reader->ReadList(readContext)) return 0;
  for (const NeedBodyMapIndex& request : m_requests) {
    // Unlike in ReadContexts, a number out of range is passed over and fails nothing.
    if (request.context == 0 || request.context > contexts.size()) continue;
    const Summaries& summaries = contexts[request.context - 1];
    if (request.body == 0 || request.body > summaries.size()) continue;
    // A body that was read tells its tolerance itself, in its own units.
    if (m_wasGeometryRead && GetBodyPtr(request.context, request.body)) continue;
    const QvPtr<QvgAdditionalDataBaseTypes>& summary = summaries[request.body - 1];
    request.entity->AddAdditionalData(summary);
    // Only without geometry is a body made from the entity itself, and only where the file gave it
    // a kind.
    if (m_wasGeometryRead || !summary) continue;
    if (request.context > m_contexts.size()) m_contexts.resize(request.context);
    // Taken after the resize, which may move the slots and would leave an earlier reference
    // dangling.
    std::unique_ptr<QvContextSerialData>& context = m_contexts[request.context - 1];
    if (!context) context = std::make_unique<QvContextSerialData>();
    context->CreateBodyPtrFromStep(request.entity, request.body);
  }
  // Hands out the bodies just made. When geometry was read, this has been done already.
  if (!m_wasGeometryRead) TreatNeedBody();
  return 1;
}

// Works in two passes, since a reference may have left its request before the item whose body it
// names.
void QvContextSerializationHelper::ResolveReferencesToBodies() {
  std::map<std::pair<unsigned int, unsigned int>, QvBaseTessData*> bodies;
  for (const NeedBodyMapIndex& request : m_requests) {
    const auto* item = QvCast<QvRepresentationItem>(request.entity.Value());
    if (item && item->BaseTessData()) {
      // When several items name the same body, emplace keeps the tessellation of the first.
      bodies.emplace(std::pair(request.context, request.body), item->BaseTessData());
    }
  }
  for (const NeedBodyMapIndex& request : m_requests) {
    auto* reference = QvCast<QvReferenceOnTopoItem>(request.entity.Value());
    if (!reference) continue;
    const auto body = bodies.find({request.context, request.body});
    if (body != bodies.end()) reference->SetReferenceBaseTessData(body->second);
    // Set even when it is null, whereas the tessellation is left alone if no item has one for this
    // body.
    reference->SetReferenceBrepData(QvCast<QvBrepData>(GetBodyPtr(request.context, request.body)));
  }
}
