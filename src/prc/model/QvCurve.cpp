/*
 * Represents a curve as an item that holds a wire body with one edge, which in turn carries the
 * geometry and its interval. Reading the curve, its trim, box or scale goes through that body, and
 * without one the getters fall back to null or neutral values. The body points back to its item,
 * so it is exchanged only through SetSingleWireBody. A direction builds on this by making a line
 * from its vectors when it is given no curve.
 */
#include "prc/model/QvCurve.h"

#include <cmath>

#include "brep/QvWireBody.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/shape/QvgCurve.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvProductTessellation.h"

QvCurve::QvCurve() = default;
// The body may outlive the item through other pointers, so its link back must be cleared.
QvCurve::~QvCurve() { SetSingleWireBody(nullptr); }

// A body for the edge, in the given context or, with null, in a new one.
static QvPtr<QvSingleWireBody> stMakeBody(QvWireEdge* edge, QvTopoContext* context) {
  QvPtr<QvSingleWireBody> body;
  QvSingleWireBody::Create(context, context ? context->Behaviour() : 0, QvOut(body));
  if (body) body->SetWireEdge(edge);
  return body;
}

QvCurve::QvCurve(QvgCurve* curve, QvTopoContext* context) {
  if (curve) SetSingleWireBody(stMakeBody(new QvWireEdge(curve, QvgInterval()), context));
}

// A body names a single owning item, so the copy needs a body of its own instead of sharing. If
// that cannot be made, the new item has no geometry.
QvCurve::QvCurve(const QvCurve& other) : QvKind(other) {
  RemoveBaseTessData();
  QvPtr<QvSingleWireBody> body;
  if (other.m_body && !QvFailed(other.m_body->Copy(QvOut(body)))) SetSingleWireBody(body);
}

// `item` is set only on success, and the caller then owns the reference that Release gives up.
// When the interval is refused, `made` drops the new curve.
enum_QvStatus QvCurve::Create(QvgCurve* curve, const QvgInterval* interval, QvTopoContext* context,
                              QvCurve*& item) {
  if (!curve) return QvReported(kStatusNullPointer);
  QvPtr<QvCurve> made = new QvCurve(curve, context);
  if (interval) QV_RETURN_IF_FAILED(made->m_body->WireEdge()->SetInterval(*interval));
  item = made.Release();
  return kStatusOk;
}

QvSingleWireBody* QvCurve::SingleWireBody() const { return m_body; }

void QvCurve::SetSingleWireBody(const QvPtr<QvSingleWireBody>& body) {
  // Another item may have taken over the old body in the meantime; its claim must not be wiped
  // out.
  if (m_body && m_body->GetOwningRepItem() == this) m_body->SetOwningRepItem(nullptr);
  m_body = body;
  if (m_body) m_body->SetOwningRepItem(this);
}

// Null both without a body and for a body without an edge, so callers need a single check.
static const QvWireEdge* stEdge(const QvPtr<QvSingleWireBody>& body) {
  return body ? body->WireEdge().Value() : nullptr;
}

QvgCurve* QvCurve::GetCurveValue() const {
  const QvWireEdge* const edge = stEdge(m_body);
  return edge ? edge->Curve() : nullptr;
}

// Null drops the whole body. The curve already in place keeps its edge and thereby its trim, while
// another curve gets a new edge with a default interval. An existing body stays, and with it its
// context.
enum_QvStatus QvCurve::SetCurveValue(QvgCurve* curve) {
  if (!curve) {
    SetSingleWireBody(nullptr);
  } else if (curve != GetCurveValue()) {
    const QvPtr<QvWireEdge> edge = new QvWireEdge(curve, QvgInterval());
    if (m_body) m_body->SetWireEdge(edge);
    else SetSingleWireBody(stMakeBody(edge, nullptr));
  }
  return kStatusOk;
}

QvgInterval QvCurve::GetTrimInterval() const {
  const QvWireEdge* const edge = stEdge(m_body);
  return edge ? edge->GetInterval() : QvgInterval();
}

enum_QvStatus QvCurve::GetOrCalculateBoundingBox(QvgBoundingBox& box, bool) {
  if (!GetCurveValue()) return kStatusNullPointer;
  QV_RETURN_IF_FAILED(GetCurveValue()->GetAABox(GetTrimInterval(), box));
  // The curve's own box does not include the scale. With scale 10, corners (1, 2, 3) and (4, 5, 6)
  // become (10, 20, 30) and (40, 50, 60).
  if (CurrentScale() != 1.0) box.Init(box.Min() * CurrentScale(), box.Max() * CurrentScale());
  return kStatusOk;
}

enum_QvStatus QvCurve::PopulateProductTessellation(bool force,
                                                   QvProductTessellation& tessellation) {
  // Existing tessellation is kept unless `force` is set.
  return BaseTessData() && !force ? kStatusOk : tessellation.TessellateItem(*this);
}

bool QvCurve::IsTrimmed() const {
  const QvWireEdge* const edge = stEdge(m_body);
  return edge && !edge->SameIntervalAsCurve();
}

bool QvCurve::IsCompositeCurve() const {
  return Qv_Cast_Ptr_Function(GetCurveValue(), kTypeGeomCompositeCurve) != nullptr;
}

bool QvCurve::IsPolyLine() const {
  return Qv_Cast_Ptr_Function(GetCurveValue(), kTypeGeomPolyLine) != nullptr;
}

double QvCurve::CurrentScale() const { return m_body ? m_body->GetCurrentScale() : 1.0; }

// Unlike reading, which gives 1 without a body, setting a scale fails then, as there is nowhere to
// keep it.
enum_QvStatus QvCurve::SetCurrentScale(double scale) {
  return m_body ? m_body->SetCurrentScale(scale) : kStatusNullPointer;
}

// False when there is no body or it has no context; nothing is changed then.
bool QvCurve::SetFromPrc(bool fromPrc) {
  if (!m_body || !m_body->TopoContext()) return false;
  m_body->SetCompact(fromPrc);
  return true;
}

bool QvCurve::HasNoGeometry() const { return !m_body; }

int QvCurve::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader) || !ReadBodyReference(reader)) return 0;
  return reader->EndRecord(kPrcCurve, QvDeserialization::kUserDataTolerated);
}

QvCurveData::QvCurveData(const QvCurve& item)
    : m_curve(item.GetCurveValue()), m_interval(item.GetTrimInterval()) {
  // A curve can only come from a body, so the body is certain to be there.
  if (m_curve) m_context = item.SingleWireBody()->TopoContext();
}

double QvCurveData::Scale() const { return m_context ? m_context->GetCurrentScale() : 1.0; }

QvDirection::QvDirection(const QvgVector3d& direction, const QvgVector3d* origin, QvgCurve* curve)
    : m_direction(direction), m_hasOrigin(origin != nullptr) {
  if (origin) m_origin = *origin;
  QvgLine* line = nullptr;
  // The sum is finite only if both lengths are, so one test catches an infinity or NaN in either
  // vector.
  const bool isFinite = std::isfinite(m_origin.length() + direction.length());
  if (!curve && isFinite) QvgLine::Create(m_origin, direction, line);
  // When no line could be made `curve` stays null, and the direction keeps its vectors but has no
  // body.
  if (line) curve = line;
  SetCurveValue(curve);
}

int QvDirection::Deserialize2(QvDeserialization* reader) {
  if (!QvCurve::Deserialize2(reader)) return 0;  // a whole record, down to its user data
  if (!reader->Read(m_hasOrigin)) return 0;
  // The origin is in the record only when the flag just read says so. A vector that cannot be read
  // has to be reported to the reader through Fail.
  if (m_hasOrigin && !m_origin.Deserialize(reader)) return reader->Fail();
  if (!m_direction.Deserialize(reader)) return reader->Fail();
  return reader->EndRecord(kPrcDirection, QvDeserialization::kUserDataRequired);
}
