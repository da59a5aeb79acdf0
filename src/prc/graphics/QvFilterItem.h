#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "foundation/QvTypeCodes.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvDeserialization;
class QvStep;
class QvStepEntityReference;

/// One of the lists of a QvFilter.  An inclusive list lets only what it holds pass, an exclusive
/// one all else.  So an empty exclusive list, as all begin, lets everything pass.
///
///     QvLayerFilterItem layers(QvTArray<unsigned short>(2, values), /*inclusive=*/true);
///     if (layers.IsLayerInFilter(7, /*flag=*/true)) ...   // layer 7 passes
///
/// The tests take the answer that is hoped for: with the flag false they tell what does not pass.
class QvFilterItem : public QvKind<QvFilterItem, QvMemoryManageableObject, kTypeFilterItem> {
 public:
  explicit QvFilterItem(bool inclusive = false) : m_isInclusive(inclusive) {}

  bool IsInclusive() const { return m_isInclusive; }
  void SetIsInclusive(bool inclusive) { m_isInclusive = inclusive; }

 protected:
  bool Answer(bool isListed, bool flag) const { return isListed == (flag == m_isInclusive); }

 private:
  bool m_isInclusive = false;
};

/// What the lists of plain values have in common.
template <class Self, class Value, unsigned int type>
class QvValueFilterItem : public QvKind<Self, QvFilterItem, type> {
 public:
  QvValueFilterItem() = default;
  QvValueFilterItem(const QvTArray<Value>& values, bool inclusive) : m_values(values) {
    this->SetIsInclusive(inclusive);
  }

  /// Whether every value there is passes the test with `flag`.
  bool IsAllInFilter(bool flag) const {
    return m_values.GetSize() == 0 && this->Answer(/*isListed=*/false, flag);
  }

 protected:
  bool IsInFilter(Value value, bool flag) const {
    return this->Answer(m_values.FindElement(value) >= 0, flag);
  }

  QvTArray<Value> m_values;
};

/// By colour: indexes into the session's table.
class QvColorFilterItem
    : public QvValueFilterItem<QvColorFilterItem, unsigned int, kTypeColorFilterItem> {
 public:
  using QvValueFilterItem::QvValueFilterItem;
  const QvTArray<unsigned int>& Colors() const { return m_values; }
  void SetColors(const QvTArray<unsigned int>& colors) { m_values = colors; }
  bool IsColorInFilter(unsigned int color, bool flag) const { return IsInFilter(color, flag); }
};

class QvLayerFilterItem
    : public QvValueFilterItem<QvLayerFilterItem, unsigned short, kTypeLayerFilterItem> {
 public:
  using QvValueFilterItem::QvValueFilterItem;
  const QvTArray<unsigned short>& Layers() const { return m_values; }
  void SetLayers(const QvTArray<unsigned short>& layers) { m_values = layers; }
  bool IsLayerInFilter(unsigned short layer, bool flag) const { return IsInFilter(layer, flag); }

  /// Reads the flag and the list.  1, or 0 with the reader's error set.
  int Deserialize2(QvDeserialization* reader);
};

/// By kind: the codes under which files store entities.
class QvTypeFilterItem
    : public QvValueFilterItem<QvTypeFilterItem, unsigned int, kTypeTypeFilterItem> {
 public:
  using QvValueFilterItem::QvValueFilterItem;
  const QvTArray<unsigned int>& Types() const { return m_values; }
  void SetTypes(const QvTArray<unsigned int>& types) { m_values = types; }
  bool IsTypeInFilter(unsigned int type, bool flag) const { return IsInFilter(type, flag); }
};

/// Entity by entity.  A copy has references of its own, to the same entities.
class QvEntityFilterItem : public QvKind<QvEntityFilterItem, QvFilterItem, kTypeEntityFilterItem> {
 public:
  QvEntityFilterItem();
  /// Takes entities of any kind.
  QvEntityFilterItem(const QvSArray<QvPtr<QvStep>>& entities, bool inclusive);
  QvEntityFilterItem(const QvEntityFilterItem& other);
  QvEntityFilterItem& operator=(const QvEntityFilterItem& other);
  ~QvEntityFilterItem() override;

  const QvSArray<QvPtr<QvStepEntityReference>>& EntityReferences() const { return m_references; }
  /// Lists `entity` once.  Fails for one that filters don't take.
  enum_QvStatus AddEntity(const QvPtr<QvStep>& entity);
  /// Representation items and occurrences.
  static bool IsEntityAllowed(const QvStep& entity);
  /// Adds a reference as it is; null does nothing.
  void AddStepEntityReference(QvStepEntityReference* reference);

  // See QvValueFilterItem.
  bool IsEntityInFilter(const QvPtr<QvStep>& entity, bool flag) const;
  bool IsAllInFilter(bool flag) const;

  /// See QvLayerFilterItem.
  int Deserialize2(QvDeserialization* reader);

 private:
  bool IsListed(const QvStep* entity) const;

  QvSArray<QvPtr<QvStepEntityReference>> m_references;
};
