#pragma once

#include "geometry/core/QvMemoryManageableObject.h"
#include "prc/model/QvSource.h"

/// What a file calls a curve or a surface: these are no entities, and have no source of their own.
/// The shape carries it as additional data, and shares it with its copies.
///
///     if (const QvSourceForQvg* source = qvstep_GetSourceAsAdditionalData(*surface)) {
///       const unsigned int id = source->ValueConst().ModellerData().PersistentId();   // 0: none
class QvSourceForQvg : public QvMemoryManageableObject {
 public:
  QvSourceForQvg() = default;
  QvSourceForQvg(unsigned int nonPersistentId, const QvString& name, unsigned short layer,
                 unsigned short lineAttribute)
      : m_source(nonPersistentId, name, layer, lineAttribute) {}
  explicit QvSourceForQvg(const QvSource& source) : m_source(source) {}

  QvSource& Value() { return m_source; }
  const QvSource& ValueConst() const { return m_source; }

 private:
  QvSource m_source;
};

/// Replaces the source that `owner` carries, if there is one.
void qvstep_SetSourceAsAdditionalData(QvgObjectWithAdditionalData& owner, QvSourceForQvg* source);
/// Null when there is none.
QvSourceForQvg* qvstep_GetSourceAsAdditionalData(const QvgObjectWithAdditionalData& owner);
void qvstep_RemoveSourceAsAdditionalData(QvgObjectWithAdditionalData& owner);
