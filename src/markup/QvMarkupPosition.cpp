#include "markup/QvMarkupPosition.h"

#include "geometry/analytic/QvgPlane.h"
#include "geometry/core/QvgBoundingBox.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "tessellation/data/QvMarkupTessData.h"

enum_QvStatus QvMarkupPosition::Position3d(QvgVector3d&) const { return kStatusSevere; }

enum_QvStatus QvMarkupPosition3d::Position3d(QvgVector3d& point) const {
  point = m_position;
  return kStatusOk;
}

QvMarkup* QvMarkupPositionReference::MarkupReferenced() const {
  return m_reference ? QvCast<QvMarkup>(m_reference->Reference().Value()) : nullptr;
}

bool QvMarkupPositionReference::IsInitialised() const {
  const QvMarkup* markup = MarkupReferenced();
  return markup && markup->Tessellation();
}

const QvMarkupPosition* QvMarkupPositionReference::AttachReferenced() const {
  const QvMarkup* markup = MarkupReferenced();
  return markup ? markup->Attach() : nullptr;
}

// The position at the end of the chain, which refers to no other markup: plane, offset and point
// are all its own.  Null when there is none.
const QvMarkupPosition* QvMarkupPositionReference::Origin() const {
  // `behind` follows at half the speed: in a ring it is met again.
  const QvMarkupPositionReference* behind = this;
  const QvMarkupPosition* position = AttachReferenced();
  for (bool follows = false; position != behind; follows = !follows) {
    const auto* reference = QvCast<QvMarkupPositionReference>(position);
    if (!reference) return position;
    position = reference->AttachReferenced();
    if (follows) behind = QvCast<QvMarkupPositionReference>(behind->AttachReferenced());
  }
  return nullptr;
}

const QvgSurface* QvMarkupPositionReference::Plane() const {
  const QvMarkupPosition* origin = Origin();
  return origin ? origin->Plane() : nullptr;
}

double QvMarkupPositionReference::OffSet() const {
  const QvMarkupPosition* origin = Origin();
  return origin ? origin->OffSet() : 0.0;
}

enum_QvStatus QvMarkupPositionReference::Position3d(QvgVector3d& point) const {
  const QvMarkupPosition* origin = Origin();
  if (!origin) return kStatusSevere;
  const QvgSurface* plane = origin->Plane();
  if (!plane) return origin->Position3d(point);

  // On a plane each markup on the way must have its text, up to one that knows its place there.
  for (const QvMarkupPositionReference* reference = this; reference;
       reference = QvCast<QvMarkupPositionReference>(reference->AttachReferenced())) {
    if (!reference->IsInitialised()) return kStatusSevere;
    if (reference->m_position2d) {
      const QvgVector2d uv =
          plane->ConvParamToAnalyticParam(*reference->m_position2d, /*analyticOrder=*/true);
      QvgVector3d foot;
      plane->GetTransform().TransformAnalyticPoint(QvgVector3d(uv), foot);
      point = foot + origin->OffSet() * plane->GetTransform().GetZDirection();
      return kStatusOk;
    }
    QvgBoundingBox texts;
    QV_RETURN_IF_FAILED(reference->MarkupReferenced()->Tessellation()->EvaluateTextBox(texts));
  }
  return origin->Position3d(point);
}

const QvgVector2d* QvMarkupPositionReference::Position2d() const {
  if (!m_position2d) {
    const QvgPlane* plane = QvCast<QvgPlane>(Plane());
    QvgVector3d point;
    QvgVector2d uv;
    if (!plane || QvFailed(Position3d(point)) ||
        QvFailed(plane->GetClosestUVPoint(point, uv, /*unclamped=*/true))) {
      return nullptr;
    }
    m_position2d = uv;
  }
  return &*m_position2d;
}
