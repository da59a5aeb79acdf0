/*
 * Keeps a link and its targets in step: whoever lists the link is entered as a father at the
 * target entity and, on request, at the target occurrence. To aim the link elsewhere, it is
 * withdrawn from the old targets first and then registered at the new ones.
 */
#include "markup/QvMarkupLinkedItem.h"

#include "prc/model/QvProductOccurence.h"
#include "prc/reading/QvDeserialization.h"

QvMarkupLinkedItem& QvMarkupLinkedItem::operator=(const QvMarkupLinkedItem& other) {
  QvKind::operator=(other);
  m_control = other.m_control;
  return *this;
}

enum_QvStatus QvMarkupLinkedItem::AddReferenceOnFather(QvPRCAllBase* father, bool withOccurence) {
  if (withOccurence && TargetProductOccurence()) {
    TargetProductOccurence()->AddCyclicReferenceFather(father);
  }
  // The occurrence has its father by now, so a failure here tells of the entity alone.
  if (!Reference() || !Reference()->IsEligibleForCyclicReference()) return kStatusSevere;
  return Reference()->AddCyclicReferenceFather(father);
}

enum_QvStatus QvMarkupLinkedItem::RemoveReferenceOnFather(QvPRCAllBase* father,
                                                          bool withOccurence) {
  if (withOccurence && TargetProductOccurence()) {
    TargetProductOccurence()->RemoveCyclicReferenceFather(father);
  }
  // No entity to withdraw from is no failure, though for adding it is one.
  if (!Reference()) return kStatusOk;
  if (!Reference()->IsEligibleForCyclicReference()) return kStatusSevere;
  return Reference()->RemoveCyclicReferenceFather(father);
}

enum_QvStatus QvMarkupLinkedItem::SetTargetOccurenceEntityAndFather(QvProductOccurence* occurence,
                                                                    QvStep* entity,
                                                                    QvPRCAllBase* father) {
  // Must come before the setters, as it withdraws from the targets that the link has at that
  // moment.
  RemoveReferenceOnFather(father, /*withOccurence=*/true);
  SetTargetProductOccurence(occurence);
  SetReference(entity);
  return AddReferenceOnFather(father, /*withOccurence=*/true);
}

int QvMarkupLinkedItem::Deserialize2(QvDeserialization* reader) {
  if (!QvStepExtendedEntityReference::Deserialize2(reader)) return 0;
  Control& c = m_control;
  // In the order of the record, behind the part of the base class.
  if (!reader->Read(c.markupShow, c.markupDelete, c.leaderShow, c.leaderDelete)) return 0;
  return reader->EndRecord(kPrcMarkupLinkedItem, QvDeserialization::kUserDataTolerated);
}
