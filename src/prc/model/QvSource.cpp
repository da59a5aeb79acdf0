/*
 * Fills an entity's name, graphics and identifiers from single values, from another entity or from
 * a record, and compares them.
 */
#include "prc/model/QvSource.h"

#include "prc/model/QvPRCBase.h"
#include "prc/reading/QvDeserialization.h"

QvSource::QvSource(unsigned int nonPersistentId, const QvString& name, unsigned short layer,
                   unsigned short lineAttribute)
    : m_graphics(layer, lineAttribute, /*show=*/true, /*colorHeritage=*/false),
      m_name(name),
      m_modellerData(nonPersistentId, 0, 0) {}

// The graphics keep their defaults.
QvSource::QvSource(const QvPRCBase& entity)
    : m_name(entity.EntityName()), m_modellerData(entity.ModellerData()) {}

int QvSource::DeserializeConstant2(QvDeserialization* reader) { return reader->get_name(m_name); }

// The order is that of the record. The chain stops at the first failure, so fields before it keep
// what was read.
int QvSource::Deserialize(QvDeserialization* reader) {
  return reader->get_graphics(m_graphics) && reader->get_name(m_name) &&
         m_modellerData.DeserializeOld(reader);
}

bool QvSource::operator==(const QvSource& other) const {
  return m_graphics == other.m_graphics && m_modellerData == other.m_modellerData &&
         m_name == other.m_name;
}
