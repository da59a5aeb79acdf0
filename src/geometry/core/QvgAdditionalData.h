#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvTypeCodes.h"
#include "foundation/QvgCountedObject.h"

class QvgDeserialization;

/// A record that an object carries beside its own fields, found by its identifier (see
/// QvgObjectWithAdditionalData).
class QvgAdditionalData
    : public QvKindRoot<QvgAdditionalData, QvgCountedObjectWithType, kTypeAdditionalData> {
 public:
  QvgAdditionalData() = default;
  QvgAdditionalData(unsigned int identifier, bool copied, bool serialized)
      : m_identifier(identifier), m_copied(copied), m_serialized(serialized) {}

  unsigned int Identifier() const { return m_identifier; }
  /// Whether a copy of the owner gets a copy of the record.
  bool Copied() const { return m_copied; }
  /// Whether the record came from a file.
  bool Serialized() const { return m_serialized; }

  /// A new, free copy.
  virtual QvgAdditionalData* Clone() const = 0;

  /// Reads what every record begins with; answers 1, or 0 when the data ends or is damaged.
  /// Each kind of record has its own Deserialize, which starts with this one.
  int Deserialize(QvgDeserialization* reader);

 private:
  unsigned int m_identifier = 0;
  bool m_copied = true;
  bool m_serialized = false;
};

/// The general record: whole numbers, doubles and characters, as its identifier asks.
class QvgAdditionalDataBaseTypes : public QvKind<QvgAdditionalDataBaseTypes, QvgAdditionalData,
                                                 kTypeAdditionalDataBaseTypes> {
 public:
  QvgAdditionalDataBaseTypes() = default;
  QvgAdditionalDataBaseTypes(unsigned int identifier, bool copied, bool serialized)
      : QvKind(identifier, copied, serialized) {}

  QvTArray<int>& iValues() { return m_iValues; }
  const QvTArray<int>& iValues() const { return m_iValues; }
  QvTArray<double>& dValues() { return m_dValues; }
  const QvTArray<double>& dValues() const { return m_dValues; }
  QvTArray<char>& cValues() { return m_cValues; }
  const QvTArray<char>& cValues() const { return m_cValues; }

  QvgAdditionalData* Clone() const override { return new QvgAdditionalDataBaseTypes(*this); }

  /// Reads the three lists, each with its count.
  int Deserialize(QvgDeserialization* reader);

  // The shorter records that files store under codes of their own.
  int DeserializeOneLong(QvgDeserialization* reader);
  int DeserializeThreeDoubles(QvgDeserialization* reader);
  int DeserializePointer(QvgDeserialization* reader);

 private:
  QvTArray<int> m_iValues;
  QvTArray<double> m_dValues;
  QvTArray<char> m_cValues;
};
