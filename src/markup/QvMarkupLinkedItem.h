#pragma once

#include "foundation/QvStatus.h"
#include "prc/model/QvStepEntityReference.h"

class QvLeaderSymbol;

/// Ties a markup, a leader or a view to what it is about: an item, a face, another markup,
/// perhaps in one occurrence alone.
///
/// Whoever lists a linked item is a father of its targets (QvPRCAllBase): it registers when it
/// takes the item, and withdraws when it drops the item.
class QvMarkupLinkedItem : public QvKind<QvMarkupLinkedItem, QvStepExtendedEntityReference,
                                         kTypeMarkupLinkedItem, kPrcMarkupLinkedItem> {
 public:
  using QvKind::QvKind;
  QvMarkupLinkedItem() = default;
  /// A copy has no symbol, and an assigned item keeps its own.
  QvMarkupLinkedItem(const QvMarkupLinkedItem& other) : QvKind(other), m_control(other.m_control) {}
  QvMarkupLinkedItem& operator=(const QvMarkupLinkedItem& other);

  /// Whether the markup or the leader is shown and deleted with the target.  Nothing here acts on
  /// it.
  bool IsReferenceOnMarkupShowControl() const { return m_control.markupShow; }
  void SetReferenceOnMarkupShowControl(bool value) { m_control.markupShow = value; }
  bool IsReferenceOnMarkupDeleteControl() const { return m_control.markupDelete; }
  void SetReferenceOnMarkupDeleteControl(bool value) { m_control.markupDelete = value; }
  bool IsReferenceOnLeaderShowControl() const { return m_control.leaderShow; }
  void SetReferenceOnLeaderShowControl(bool value) { m_control.leaderShow = value; }
  bool IsReferenceOnLeaderDeleteControl() const { return m_control.leaderDelete; }
  void SetReferenceOnLeaderDeleteControl(bool value) { m_control.leaderDelete = value; }

  /// Makes `father` known to the target entity, and to the target occurrence.  -1 when there is
  /// no target entity that keeps fathers.
  enum_QvStatus AddReferenceOnFather(QvPRCAllBase* father, bool withOccurence);
  enum_QvStatus RemoveReferenceOnFather(QvPRCAllBase* father, bool withOccurence);
  /// Aims the link, which `father` lists, at other targets; null for none.
  enum_QvStatus SetTargetOccurenceEntityAndFather(QvProductOccurence* occurence, QvStep* entity,
                                                  QvPRCAllBase* father);
  enum_QvStatus ReloadOccurenceEntityWithFather(QvProductOccurence* occurence, QvStep* entity,
                                                QvPRCAllBase* father) {
    return SetTargetOccurenceEntityAndFather(occurence, entity, father);
  }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// Null for none.
  QvPtr<QvLeaderSymbol>& Symbol() { return m_symbol; }
  const QvPtr<QvLeaderSymbol>& Symbol() const { return m_symbol; }

 private:
  struct Control {
    bool markupShow = false;
    bool markupDelete = false;
    bool leaderShow = false;
    bool leaderDelete = false;
  };

  Control m_control;
  QvPtr<QvLeaderSymbol> m_symbol;
};
