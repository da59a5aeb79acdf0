/*
 * Places frames that stand in other frames, and remembers the result for each. A global matrix is
 * the product of the placements from the outermost frame inwards, cached in the frames along the
 * way. A shared counter makes the caches stale when a known frame moves. Moving an entry of the
 * session's table works on a clone, so that other users of the entry stay put.
 */
#include "prc/model/QvCoordinateSystem.h"

#include <vector>

#include "foundation/QvMatrix.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"

// The product down to and including this frame. Raising the one counter outdates these everywhere,
// without a search for the frames that stand inside the moved one.
struct QvCoordinateSystem::GlobalPlace {
  QvMatrix matrix;
  std::size_t changes;  // holds as long as theChangesOfPlaces is the same
};

QvCoordinateSystem::QvCoordinateSystem() = default;
QvCoordinateSystem::QvCoordinateSystem(const QvPtr<QvTransformation3d>& axisSet)
    : m_axisSet(axisSet) {}
// The cached place is not copied; the new frame works out its own when asked.
QvCoordinateSystem::QvCoordinateSystem(const QvCoordinateSystem& other)
    : QvKind(other), m_axisSet(other.m_axisSet) {}
// Defined here because the unique_ptr needs the complete GlobalPlace to delete it.
QvCoordinateSystem::~QvCoordinateSystem() = default;

enum_QvStatus QvCoordinateSystem::GetGlobalMatrix(QvMatrix& matrix) const {
  // A file may put a million frames into each other, and a million items into the last one: so the
  // frames are walked in a loop, and each only once.
  const auto isKnown = [](const QvCoordinateSystem& frame) {
    return frame.m_globalPlace && frame.m_globalPlace->changes == theChangesOfPlaces;
  };
  std::vector<const QvCoordinateSystem*> unknown;
  const QvCoordinateSystem* frame = this;
  for (; frame && !isKnown(*frame); frame = frame->CoordinateSystem()) unknown.push_back(frame);
  matrix = frame ? frame->m_globalPlace->matrix : QvMatrix();
  // The innermost frame was pushed first, so taking from the back goes inwards. For C in B in A,
  // with A known, it caches A * B in B and then A * B * C in C.
  for (; !unknown.empty(); unknown.pop_back()) {
    const QvCoordinateSystem& inner = *unknown.back();
    QvMatrix place;
    if (inner.m_axisSet) QV_RETURN_IF_FAILED(inner.m_axisSet->GetMatrix(place));
    matrix *= place;
    inner.m_globalPlace.reset(new GlobalPlace{matrix, theChangesOfPlaces});
  }
  return kStatusOk;
}

enum_QvStatus QvCoordinateSystem::MovePlace(const QvCoordinateSystem*& place,
                                            const QvTransformation3d& transformation) {
  const auto* cartesian = QvCast<QvCartesianTransformation3d>(&transformation);
  if (cartesian && cartesian->IsIdentity()) return kStatusOk;
  const QvPtr<QvCoordinateSystem> moved = place ? place->Clone() : new QvCoordinateSystem;
  QV_RETURN_IF_FAILED(moved->Transform(transformation));
  // Only a frame that was transformed goes into the table; a failure before leaves both the table
  // and `place` as they were.
  thepStepSession->InsertCoordSystem(moved);
  place = moved;
  return kStatusOk;
}

enum_QvStatus QvCoordinateSystem::Transform(const QvTransformation3d& transformation) {
  // GetGlobalMatrix caches this frame too on its way to any frame inside it, so an empty cache
  // here means that no inner one depends on it.
  if (m_globalPlace) ++theChangesOfPlaces;  // otherwise nobody knows a place in this one either
  // Copies share the transformation, so a new one takes its place here and the copies keep theirs.
  m_axisSet = m_axisSet ? m_axisSet->CreateByMultiply(transformation)
                        : QvPtr<QvTransformation3d>(transformation.Clone());
  return m_axisSet ? kStatusOk : kStatusSevere;
}

int QvCoordinateSystem::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  if (!reader->DeserializeTransformation3d(m_axisSet)) return 0;
  return reader->EndRecord(kPrcCoordinateSystem, QvDeserialization::kUserDataRequired);
}
