#pragma once

#include <memory>

#include "foundation/QvStatus.h"
#include "prc/model/QvPRCAllBase.h"
#include "prc/model/QvSource.h"

class QvBrepModel;

/// An entity of the product tree or of its annotations: occurrences, parts, items, markups, views
/// and references.  Its name, graphics and identifiers stand in a source of its own; without a
/// source it has none of them.
class QvStep : public QvKind<QvStep, QvPRCAllBase, kTypeStep> {
 public:
  QvStep() = default;
  explicit QvStep(QvSource* source) : m_source(source) {}  // takes the source over
  QvStep(const QvStep& other);
  QvStep& operator=(const QvStep& other);

  QvSource* Source() { return m_source.get(); }
  const QvSource* Source() const { return m_source.get(); }
  /// Takes the source over; the old one is deleted.
  QvSource* SetSource(QvSource* source);

  /// The layer's index; 0 without a source.
  unsigned short Layer() const { return m_source ? m_source->Graphics().LayerIndex() : 0; }

  // See QvPRCAllBase.  Naming an entity gives it a source.
  const wchar_t* NameVal() const override { return m_source ? m_source->NameVal() : nullptr; }
  void SetName(const QvString& name) override;
  void SetNameVal(const wchar_t* name) override;
  QvString LocalName() const override { return QvString(NameVal()); }
  bool HasName() const override { return NameVal() != nullptr; }

  // See QvPRCAllBase.  Does not register the entity: each derived reader does, right after it.
  int Deserialize2(QvDeserialization* reader) override;

  /// The exact bodies at the root of this entity: an exact body answers itself, a set those of
  /// its items, anything else none.
  virtual enum_QvStatus RootBrepModel(QvTArray<const QvBrepModel*>& models) const;

 private:
  template <class Entity>
  friend unsigned int AddOnce(QvSArray<QvPtr<Entity>>& list, const QvPtr<Entity>& entity);

  std::unique_ptr<QvSource> m_source;
  unsigned int m_listPlace = 0;
};

/// Adds an entity to `list`, unless it is there; gives its place.  Costs the same however long the
/// list is, since the entity remembers where it stands: one list at a time may grow like this.
template <class Entity>
unsigned int AddOnce(QvSArray<QvPtr<Entity>>& list, const QvPtr<Entity>& entity) {
  unsigned int& place = static_cast<QvStep&>(*entity).m_listPlace;
  const bool isThere = place < list.GetSize() && list[place] == entity;
  if (!isThere) place = list.Add(entity);
  return place;
}
