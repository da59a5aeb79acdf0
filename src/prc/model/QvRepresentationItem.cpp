/*
 * Holds what the pieces of a part have in common, a placement and a stored tessellation, and reads
 * both from a record. The placement is a bare pointer to a frame, while a counted pointer holds
 * the tessellation. Reading does not look up the tessellation or the exact body itself: it hands
 * their numbers, together with the item, to the reader's helper. Box and cutting answer
 * kStatusSevere here, and classes with geometry override them.
 */
#include "prc/model/QvRepresentationItem.h"

#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "tessellation/data/QvBaseTessData.h"

QvRepresentationItem::QvRepresentationItem() = default;
QvRepresentationItem::~QvRepresentationItem() = default;

QvRepresentationItem::QvRepresentationItem(const QvRepresentationItem& other)
    : QvKind(other),
      m_coordinateSystem(other.m_coordinateSystem),
      m_tessellation(other.m_tessellation) {
  // The base has already made a source of the copy's own, so `other` keeps its flag.
  if (Source()) Source()->Graphics().SetReserved1(false);
}

void QvRepresentationItem::SetCoordinateSystemPointer(const QvCoordinateSystem* system) {
  m_coordinateSystem = system;
  ++theChangesOfPlaces;
}

// A ring of frames has no place.
static bool stStandsIn(const QvCoordinateSystem* frame, const QvRepresentationItem* item) {
  while (frame && frame != item) frame = frame->CoordinateSystem();
  // Null means that the walk passed the outermost frame without meeting `item`. A null `frame`
  // therefore answers false, and `frame` being `item` itself answers true.
  return frame != nullptr;
}

const QvCoordinateSystem* QvRepresentationItem::AddCoordinateSystem(
    const QvPtr<QvCoordinateSystem>& system) {
  // Tested before the insertion, so that a refused frame does not enter the session's table.
  if (stStandsIn(system, this)) return m_coordinateSystem;
  thepStepSession->InsertCoordSystem(system);
  SetCoordinateSystemPointer(system);
  return system;
}

void QvRepresentationItem::ShallowDataCopy(const QvRepresentationItem& other) {
  if (other.Source()) SetSource(new QvSource(*other.Source()));
  if (const QvgArrayOfAdditionalData* data = other.ArrayOfAdditionalData()) {
    SetArrayOfAdditionalData(data->MakeCopy(), /*keepOld=*/false);
  }
  // A null placement is taken over too, unlike a missing source or missing additional data.
  if (!stStandsIn(other.m_coordinateSystem, this)) {
    SetCoordinateSystemPointer(other.m_coordinateSystem);
  }
}

enum_QvStatus QvRepresentationItem::Transform(const QvTransformation3d& transformation) {
  return QvCoordinateSystem::MovePlace(m_coordinateSystem, transformation);
}

enum_QvStatus QvRepresentationItem::GetOrCalculateBoundingBox(QvgBoundingBox&, bool) {
  return kStatusSevere;
}

enum_QvStatus QvRepresentationItem::PopulateProductTessellation(bool, QvProductTessellation&) {
  return kStatusSevere;
}

enum_QvStatus QvRepresentationItem::SetBaseTessData(QvBaseTessData* tessData) {
  // A kind of 0 refuses whatever isn't null. Null skips the test, so removal works for items of
  // any kind.
  if (tessData && (TessellationKind() == 0 || !tessData->IsKindOf(TessellationKind()))) {
    return kStatusNullPointer;
  }
  m_tessellation = tessData;
  return kStatusOk;
}

QvBaseTessData* QvRepresentationItem::BaseTessData() const { return m_tessellation; }

enum_QvStatus QvRepresentationItem::RemoveBaseTessData() { return SetBaseTessData(nullptr); }

int QvRepresentationItem::Deserialize2(QvDeserialization* reader) {
  if (!QvStep::Deserialize2(reader)) return 0;
  // Must follow the base's reading, which supplies the identifiers under which the item is
  // entered.
  reader->Helper()->AddEntityByIdentifier(this);
  if (!reader->get_coordinate_system(m_coordinateSystem)) return 0;
  unsigned int tessellation = 0;
  if (!reader->Read(tessellation)) return 0;
  reader->Helper()->AddNeedTessPtr(tessellation, this);
  return reader->CheckSchemaForNewData(kPrcRepresentationItemBase) ? 1 : reader->Fail();
}

int QvRepresentationItem::ReadBodyReference(QvDeserialization* reader) {
  bool hasBody = false;
  if (!reader->Read(hasBody)) return 0;
  // Without a body no numbers follow the flag, and that is no failure.
  if (!hasBody) return 1;
  unsigned int context = 0;
  unsigned int body = 0;
  if (!reader->get_unsigned_integer(&context) || !reader->get_unsigned_integer(&body)) {
    return reader->Fail();
  }
  reader->Helper()->AddNeedBodyPtrOnContext(context, body, this);
  return 1;
}
