#include "prc/graphics/QvFilter.h"

#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvDeserialization.h"

QvFilter::QvFilter() = default;
QvFilter::~QvFilter() = default;

bool QvFilter::IsLayerInFilter(unsigned short layer) const {
  return (m_layers.FindElement(layer) >= 0) == m_layersInclusive;
}

void QvFilter::HideLayers(std::bitset<0x10000>& hidden) const {
  std::bitset<0x10000> listed;
  for (const unsigned short layer : m_layers) listed.set(layer);
  hidden |= m_layersInclusive ? ~listed : listed;
}

int QvFilter::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  if (!reader->Read(m_isActive, m_layersInclusive)) return 0;
  if (!reader->ReadValues(m_layers)) return 0;
  if (!reader->Read(m_entitiesInclusive)) return 0;
  if (!reader->ReadRecords(kPrcEntityReference, m_entities)) return 0;
  return reader->EndRecord(kPrcFilter, QvDeserialization::kUserDataTolerated);
}
