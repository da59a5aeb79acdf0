#include "prc/graphics/QvView.h"

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgPlane.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvSceneDisplayParameters.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "tessellation/data/QvMarkupTessData.h"

QvView::QvView() = default;

QvView::QvView(const QvView& other)
    : QvKind(other),
      m_isAnnotationView(other.m_isAnnotationView),
      m_isDefaultView(other.m_isDefaultView),
      m_plane(other.m_plane ? new QvgPlane(*other.m_plane) : nullptr),
      m_sceneDisplayParameters(
          other.m_sceneDisplayParameters
              ? new QvSceneDisplayParameters(*other.m_sceneDisplayParameters)
              : nullptr),
      m_stored(other.m_stored),
      m_frameTessellation(
          other.m_frameTessellation ? new QvMarkupTessData(*other.m_frameTessellation) : nullptr) {
  for (const QvPtr<QvFilter>& filter : other.m_displayFilters) {
    if (filter) m_displayFilters.Add(new QvFilter(*filter));
  }
  for (const QvPtr<QvMarkupLinkedItem>& item : other.m_linkedItems) {
    AppendLinkedItem(new QvMarkupLinkedItem(*item));
  }
}

QvView::~QvView() { LeaveSons(); }

enum_QvStatus QvView::SetPlane(const QvgPlane& plane) {
  // A plane in the global frame has no transform either, but it has parameters.
  if (plane.HaveTransform() || plane.GetParam()->GetUParam(/*analyticOrder=*/false)) {
    return SetPlane(plane.GetTransform());
  }
  m_plane = nullptr;
  return kStatusSevere;
}

enum_QvStatus QvView::SetPlane(const QvgAxis2Placement& placement) {
  QvPtr<QvgPlane> plane;
  const enum_QvStatus status = QvgPlane::Create(placement, QvOut(plane));
  m_plane = plane;
  return status;
}

void QvView::AddAnnotationChild(const QvPtr<QvAnnotationEntity>& annotation) {
  m_annotations.AddUnique(annotation);
}

int QvView::RemoveAnnotationChild(const QvPtr<QvAnnotationEntity>& annotation) {
  return m_annotations.Remove(annotation);
}

void QvView::GetMarkups(QvUniqueList<QvMarkup>& markups) const {
  for (const QvPtr<QvAnnotationEntity>& annotation : m_annotations) annotation->GetMarkups(markups);
}

void QvView::SetSceneDisplayParameters(QvSceneDisplayParameters* scene) {
  if (scene == m_sceneDisplayParameters) return;
  m_sceneDisplayParameters =
      scene && scene->IsOwned() ? new QvSceneDisplayParameters(*scene) : scene;
}

int QvView::AddDisplayFilter(const QvPtr<QvFilter>& filter) {
  return filter ? m_displayFilters.AddUnique(filter) : -1;
}

void QvView::AddMarkupLinkedItem(const QvPtr<QvMarkupLinkedItem>& item) {
  if (item && m_linkedItems.FindElement(item) < 0) AppendLinkedItem(item);
}

void QvView::AppendLinkedItem(const QvPtr<QvMarkupLinkedItem>& item) {
  m_linkedItems.Add(item);
  item->AddReferenceOnFather(this, /*withOccurence=*/true);
}

const QvPtr<QvMarkupLinkedItem>* QvView::MarkupLinkedItems(unsigned int& count) const {
  count = m_linkedItems.GetSize();
  return m_linkedItems.GetDataArray();
}

int QvView::Deserialize2(QvDeserialization* reader) {
  if (!QvStep::Deserialize2(reader)) return 0;
  reader->Helper()->AddEntityByIdentifier(this);
  if (!reader->ReadList([&] { return ReadListed(reader, &QvView::ListAnnotation); })) return 0;
  QvPtr<QvgSurface> surface;
  if (!reader->DeserializeSurface2(surface, /*record=*/false)) return 0;
  m_plane = QvCast<QvgPlane>(surface.Value());
  if (!m_plane) SetPlane(QvgAxis2Placement());

  const unsigned int version = reader->FileVersion();
  if (version > 7045 &&
      !reader->ReadOptionalRecord(kPrcSceneDisplayParameters, m_sceneDisplayParameters)) {
    return 0;
  }
  m_isAnnotationView = true;  // as all views were in the files that don't say
  if (version > 7308 && !reader->Read(m_isAnnotationView)) return 0;
  if (version > 8015 && !ReadSince8016(reader)) return 0;
  return reader->EndRecord(kPrcView, QvDeserialization::kUserDataTolerated);
}

// An annotation that belongs to the view, or a link of which the view takes a copy.
void QvView::ListAnnotation(QvPRCAllBase& entity) {
  if (auto* annotation = QvCast<QvAnnotationEntity>(&entity)) {
    m_annotations.Add(annotation);
    QvUniqueList<QvMarkup> markups;
    QvUniqueList<QvAnnotationEntity> entities;
    // Thousands of entries may name the same thousands of notes.  Beyond the effort of an import
    // these keep the owner that they have, which no viewer sees.
    if (theSearchEffort.left > 0) annotation->GetMarkups(markups, &entities);
    theSearchEffort.Spend(2ULL * entities.GetSize());
    for (const QvPtr<QvMarkup>& markup : markups) markup->SetOwnerView(this);
    if (auto* viewSet = QvCast<QvAnnotationViewSet>(annotation)) viewSet->SetView(this);
  } else if (const auto* item = QvCast<QvMarkupLinkedItem>(&entity)) {
    const QvPtr<QvMarkupLinkedItem> copy = new QvMarkupLinkedItem(*item);
    AppendLinkedItem(copy);
    // It may name the very occurrence that holds the view.
    if (thepStepSession) thepStepSession->AddReferenceToCut(copy);
  }
}

void QvView::ListLinkedItem(QvPRCAllBase& entity) {
  if (auto* item = QvCast<QvMarkupLinkedItem>(&entity)) AppendLinkedItem(item);
}

// A view may be stored before what it lists, or before the targets of its links.  Once anything in
// the file waits, all that is listed does: so it stays in order, and links are copied complete.
int QvView::ReadListed(QvDeserialization* reader, void (QvView::*list)(QvPRCAllBase&)) {
  QvPtr<QvPRCAllBase> entity;
  QvUniqueIdForPdf id;
  if (!QvUniqueIdForPdf::DeserializeUniqueId2(reader, nullptr, entity, &id)) return 0;
  const bool hasIdentifier = id.Type() != 0;  // a face of a body has none, and is not listed
  if (!entity && !hasIdentifier) return reader->Fail();
  if (entity && !reader->Helper()->IsAnyWaiting()) {
    (this->*list)(*entity);
  } else if (hasIdentifier) {
    const auto link = [=](QvPRCAllBase& late) { (this->*list)(entity ? *entity : late); };
    reader->Helper()->LinkLater(this, id, link, /*isList=*/true);
  }
  return 1;
}

int QvView::ReadSince8016(QvDeserialization* reader) {
  bool hasNoPlane = false;
  if (!reader->Read(m_isDefaultView, hasNoPlane)) return 0;
  if (hasNoPlane) m_plane = nullptr;
  const auto readLinkedItem = [&] { return ReadListed(reader, &QvView::ListLinkedItem); };
  return reader->ReadList(readLinkedItem) && reader->ReadRecords(kPrcFilter, m_displayFilters);
}
