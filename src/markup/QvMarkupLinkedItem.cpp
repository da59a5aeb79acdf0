#include "markup/QvMarkupLinkedItem.h"

#include "prc/model/QvProductOccurence.h"
#include "prc/reading/QvDeserialization.h"

enum_QvStatus QvMarkupLinkedItem::AddReferenceOnFather(QvPRCAllBase* father, bool withOccurence) {
  if (withOccurence && TargetProductOccurence()) {
    TargetProductOccurence()->AddCyclicReferenceFather(father);
  }
  if (!Reference() || !Reference()->IsEligibleForCyclicReference()) return kStatusSevere;
  return Reference()->AddCyclicReferenceFather(father);
}

enum_QvStatus QvMarkupLinkedItem::RemoveReferenceOnFather(QvPRCAllBase* father,
                                                          bool withOccurence) {
  if (withOccurence && TargetProductOccurence()) {
    TargetProductOccurence()->RemoveCyclicReferenceFather(father);
  }
  if (!Reference()) return kStatusOk;
  if (!Reference()->IsEligibleForCyclicReference()) return kStatusSevere;
  return Reference()->RemoveCyclicReferenceFather(father);
}

enum_QvStatus QvMarkupLinkedItem::SetTargetOccurenceEntityAndFather(QvProductOccurence* occurence,
                                                                    QvStep* entity,
                                                                    QvPRCAllBase* father) {
  RemoveReferenceOnFather(father, /*withOccurence=*/true);
  SetTargetProductOccurence(occurence);
  SetReference(entity);
  return AddReferenceOnFather(father, /*withOccurence=*/true);
}

int QvMarkupLinkedItem::Deserialize2(QvDeserialization* reader) {
  if (!QvStepExtendedEntityReference::Deserialize2(reader)) return 0;
  for (bool* control : {&m_markupShow, &m_markupDelete, &m_leaderShow, &m_leaderDelete}) {
    if (!reader->get_boolean(control)) return reader->Fail();
  }
  return reader->EndRecord(kPrcMarkupLinkedItem, QvDeserialization::kUserDataTolerated);
}
