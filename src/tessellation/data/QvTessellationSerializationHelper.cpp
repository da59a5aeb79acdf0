/*
 * Matches entities with tessellations that are read after them. AddNeedTessPtr notes who wants
 * which number, and Deserialize2 later reads the whole list and attaches each record to those who
 * asked. The requests are kept afterwards, so a further call serves them again.
 */
#include "tessellation/data/QvTessellationSerializationHelper.h"

#include "markup/QvMarkup.h"
#include "markup/QvMarkupLeader.h"
#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvMarkupTessData.h"

void QvTessellationSerializationHelper::AddNeedTessPtr(unsigned int index, QvPRCAllBase* entity) {
  if (index != 0 && entity) m_requests.push_back({index - 1, entity});
}

// An entity that can't show this kind of tessellation stays without one.
static void stAttach(QvBaseTessData& tessellation, QvPRCAllBase* entity) {
  if (auto* item = QvCast<QvRepresentationItem>(entity)) item->SetBaseTessData(&tessellation);
  auto* const drawing = QvCast<QvMarkupTessData>(&tessellation);
  if (!drawing) return;
  if (auto* markup = QvCast<QvMarkup>(entity)) markup->Tessellation() = drawing;
  if (auto* leader = QvCast<QvMarkupLeader>(entity)) leader->Tessellation() = drawing;
}

int QvTessellationSerializationHelper::Deserialize2(QvDeserialization* reader) {
  std::vector<QvPtr<QvBaseTessData>> tessellations;
  const auto readOne = [&] {
    QvPtr<QvBaseTessData> record;
    // A 0 from here ends ReadList as a failure, and nothing has been attached by then.
    if (!reader->DeserializeQvTessData2(record) || reader->MustBreak()) return 0;
    tessellations.push_back(record);  // null for a newer kind: its entity then shows nothing
    return 1;
  };
  if (!reader->ReadList(readOne)) return 0;

  for (const NeedTessMapIndex& request : m_requests) {
    // Positions count from 0, so with three records position 3 is the first to fail. Requests
    // before it have already been served.
    if (request.position >= tessellations.size()) return reader->Fail();
    if (tessellations[request.position]) {
      stAttach(*tessellations[request.position], request.entity);
    }
  }
  return 1;
}
