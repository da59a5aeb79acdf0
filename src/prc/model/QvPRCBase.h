#pragma once

#include "foundation/QvStatus.h"
#include "prc/model/QvModellerData.h"
#include "prc/model/QvPRCAllBase.h"
#include "prc/model/QvPRCBaseName.h"

class QvStep;

/// An entity that keeps its name and identifiers itself: the model file, file structures, and
/// the resources that parts share (materials, styles, pictures, filters, cameras, lights).
class QvPRCBase : public QvKind<QvPRCBase, QvPRCAllBase, kTypePRCBase> {
 public:
  QvPRCBase() = default;

  // See QvPRCAllBase.
  const wchar_t* NameVal() const override { return m_name.NameVal(); }
  void SetName(const QvString& name) override { m_name.SetName(name); }
  void SetNameVal(const wchar_t* name) override { m_name.SetNameVal(name); }
  QvString LocalName() const override { return QvString(NameVal()); }
  bool HasName() const override { return NameVal() != nullptr; }

  // See QvPRCAllBase.  Entities of kinds that others may refer to have identifiers in the record,
  // and are registered by them.
  int Deserialize2(QvDeserialization* reader) override;

  QvPRCBaseName& EntityName() { return m_name; }
  const QvPRCBaseName& EntityName() const { return m_name; }
  const QvModellerData& ModellerData() const { return m_modellerData; }

  /// Takes over the name, the identifiers and a copy of the attributes.
  enum_QvStatus SetFromStep(const QvStep& step);

  /// Entities with additional data are equal only to themselves.
  bool operator==(const QvPRCBase& other) const;
  bool operator!=(const QvPRCBase& other) const { return !(*this == other); }

 private:
  QvPRCBaseName m_name;
  QvModellerData m_modellerData;
};
