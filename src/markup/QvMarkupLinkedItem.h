#pragma once

#include "prc/model/QvStepEntityReference.h"

/// Ties a markup, a leader or a view to what it is about: an item, a face, another markup,
/// perhaps in one occurrence alone.
///
/// Whoever lists a linked item is a father of its targets (QvPRCAllBase): it registers when it
/// takes the item, and withdraws when it drops the item.
class QvMarkupLinkedItem : public QvKind<QvMarkupLinkedItem, QvStepExtendedEntityReference,
                                         kTypeMarkupLinkedItem, kPrcMarkupLinkedItem> {
 public:
  using QvKind::QvKind;

  /// What the file says of the link; nothing here acts on it.
  enum EControl : unsigned char {
    kMarkupShowControl = 0x01,
    kMarkupDeleteControl = 0x02,
    kLeaderShowControl = 0x04,
    kLeaderDeleteControl = 0x08
  };
  bool Control(EControl control) const { return (m_controls & control) != 0; }
  void SetControl(EControl control, bool value) {
    m_controls = value ? m_controls | control : m_controls & ~control;
  }

  /// Makes `father` known to the target entity, and to the target occurrence.  -1 when there is
  /// no target entity that keeps fathers.
  int AddReferenceOnFather(QvPRCAllBase* father, bool withOccurence);
  int RemoveReferenceOnFather(QvPRCAllBase* father, bool withOccurence);
  /// Aims the link, which `father` lists, at other targets; null for none.
  int SetTargetOccurenceEntityAndFather(QvProductOccurence* occurence, QvStep* entity,
                                        QvPRCAllBase* father);

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  unsigned char m_controls = 0;
};
