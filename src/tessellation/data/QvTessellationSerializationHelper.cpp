#include "tessellation/data/QvTessellationSerializationHelper.h"

#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvBaseTessData.h"

void QvTessellationSerializationHelper::AddNeedTessPtr(unsigned int index, QvPRCAllBase* entity) {
  if (index != 0 && entity) m_requests.push_back({index - 1, entity});
}

int QvTessellationSerializationHelper::Deserialize2(QvDeserialization* reader) {
  std::vector<QvPtr<QvBaseTessData>> tessellations;
  const auto readOne = [&] {
    QvPtr<QvBaseTessData> record;
    if (!reader->DeserializeQvTessData2(record) || reader->MustBreak()) return 0;
    tessellations.push_back(record);  // null for a newer kind: its entity then shows nothing
    return 1;
  };
  if (!reader->ReadList(readOne)) return 0;

  for (const NeedTessMapIndex& request : m_requests) {
    if (request.position >= tessellations.size()) return reader->Fail();
    QvBaseTessData* const tessellation = tessellations[request.position];
    if (!tessellation) continue;
    if (auto* item = QvCast<QvRepresentationItem>(request.entity.Value())) {
      item->SetBaseTessData(tessellation);
    }
  }
  return 1;
}
