#pragma once

#include "foundation/QvPtr.h"
#include "prc/model/QvStep.h"

class QvMarkupLinkedItem;
class QvMarkupTessData;

/// The line that runs from a markup to what it is about.  Leaders can form a chain, from which
/// the first one hangs in its markup.
class QvMarkupLeader
    : public QvKind<QvMarkupLeader, QvStep, kTypeMarkupLeader, kPrcMarkupLeader> {
 public:
  QvMarkupLeader();
  /// Copies the whole chain.  The copies name the same linked items, and share the drawings.
  QvMarkupLeader(const QvMarkupLeader& other);
  QvMarkupLeader& operator=(const QvMarkupLeader&) = delete;
  ~QvMarkupLeader() override;

  /// What the leader points at: a link of its markup, or null.  The leader does not keep it alive,
  /// and has none once it is gone: markups are linked to leaders as well.
  QvMarkupLinkedItem* LinkedItem() const { return m_linkedItem; }
  void SetLinkedItem(QvMarkupLinkedItem* item);

  const QvPtr<QvMarkupLeader>& Next() const { return m_next; }
  /// -1, and no change, when the chain would lead back to this leader.
  int SetNext(const QvPtr<QvMarkupLeader>& next);

  QvPtr<QvMarkupTessData>& Tessellation() { return m_tessellation; }
  const QvPtr<QvMarkupTessData>& Tessellation() const { return m_tessellation; }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  void ForgetSon(const QvPRCAllBase* son) override;

 private:
  QvMarkupLinkedItem* m_linkedItem = nullptr;
  QvPtr<QvMarkupLeader> m_next;
  bool m_isNext = false;  // another leader may lead here
  QvPtr<QvMarkupTessData> m_tessellation;
};
