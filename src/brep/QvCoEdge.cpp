/*
 * Links the coedges of one edge into a ring and evaluates where a loop begins and ends a coedge.
 * The ring consists of raw next and previous pointers plus one shared Ring, so comparing m_ring
 * tells two rings apart; AddNeigh joins rings and the destructor unlinks. An end is found from the
 * UV curve and its sense as (u, v), and from there through a surface in space. Steps along the
 * loop rest on m_loop, and give null without it.
 */
#include "brep/QvCoEdge.h"

#include "brep/QvShell.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

QvCoEdge::QvCoEdge() = default;
// The neighbours hold raw pointers to this coedge, so it must be unlinked before it goes.
QvCoEdge::~QvCoEdge() { LeaveRing(); }

QvgBSplineCurve* QvCoEdge::CurveUV() const { return m_curveUV; }
void QvCoEdge::SetCurveUV(QvgBSplineCurve* curve) { m_curveUV = curve; }

QvPtr<QvgCurve> QvCoEdge::Curve3d() const { return m_edge ? m_edge->Curve() : nullptr; }
QvPtr<QvVertex> QvCoEdge::Start() const { return m_edge ? m_edge->Start() : nullptr; }
QvPtr<QvVertex> QvCoEdge::End() const { return m_edge ? m_edge->End() : nullptr; }
void QvCoEdge::SetStart(const QvPtr<QvVertex>& vertex) {
  if (m_edge) m_edge->SetStart(vertex);
}
void QvCoEdge::SetEnd(const QvPtr<QvVertex>& vertex) {
  if (m_edge) m_edge->SetEnd(vertex);
}

// ---- The ring ----------------------------------------------------------------------------------

struct QvCoEdge::Ring : QvgMemoryObject {
  unsigned int size = 1;
};

// Walks on from this coedge until the ring closes or the next one already has an edge. If that
// edge is another one the answer is kStatusSevere, but the coedges passed so far keep the new
// edge.
enum_QvStatus QvCoEdge::SetEdge(const QvPtr<QvEdge>& edge) {
  for (QvCoEdge* coEdge = this;; coEdge = coEdge->m_next) {
    coEdge->m_edge = edge;
    const QvCoEdge* next = coEdge->m_next;
    if (!next || next == this) return kStatusOk;
    if (next->m_edge) return next->m_edge == edge ? kStatusOk : kStatusSevere;
  }
}

void QvCoEdge::RemoveEdge() {
  // Cleared first, because the walk ends at a coedge without an edge: so it stops when it comes
  // back to this one.
  m_edge = nullptr;
  for (QvCoEdge* next = m_next; next && next->m_edge; next = next->m_next) next->m_edge = nullptr;
}

void QvCoEdge::AddNeigh(QvCoEdge* other) {
  if (!other || other == this) return;
  // Two lone coedges both have a null m_ring, so equal pointers alone do not mean one ring.
  // Joining a ring with itself would cut it in two and delete the Ring in use.
  if (!m_ring || m_ring != other->m_ring) JoinRing(*other);
  if (m_edge == other->m_edge) return;
  if (m_edge) {
    other->SetEdge(m_edge);
  } else {
    m_edge = other->m_edge;
  }
}

// The smaller ring goes into the larger one: however rings are joined, a coedge changes its ring
// only a few times.
void QvCoEdge::JoinRing(QvCoEdge& other) {
  // A coedge that moves lands in a ring at least twice as large. While none leaves, growing to
  // 1000 coedges moves each at most 9 times, as 2^10 exceeds 1000.
  const bool isLarger = (m_ring ? m_ring->size : 1) >= (other.m_ring ? other.m_ring->size : 1);
  QvCoEdge& larger = isLarger ? *this : other;
  QvCoEdge& smaller = isLarger ? other : *this;
  if (!larger.m_ring) larger.m_ring = new Ring;
  larger.m_ring->size += smaller.m_ring ? smaller.m_ring->size : 1;
  delete smaller.m_ring;
  // Must come before the links change: if this is the smaller side, its new m_next would lead into
  // the larger ring and end the walk after one coedge. The walk ends at a null m_next or back at
  // the first, which then has the new ring.
  for (QvCoEdge* moved = &smaller; moved && moved->m_ring != larger.m_ring; moved = moved->m_next) {
    moved->m_ring = larger.m_ring;
  }

  // this > other > ... > last > next > ... > this
  QvCoEdge* last = other.m_previous ? other.m_previous : &other;
  QvCoEdge* next = m_next ? m_next : this;
  m_next = &other;
  other.m_previous = this;
  last->m_next = next;
  next->m_previous = last;
}

void QvCoEdge::LeaveRing() {
  if (!m_ring) return;
  m_previous->m_next = m_next;
  m_next->m_previous = m_previous;
  // The one coedge left is m_next. It must lose its Ring and links, since a null m_next is how the
  // walks recognise a coedge without neighbours.
  if (--m_ring->size == 1) {
    delete m_ring;
    m_next->m_ring = nullptr;
    m_next->m_next = m_next->m_previous = nullptr;
  }
}

void QvCoEdge::GetAllNeighs(QvSArray<QvPtr<QvCoEdge>>& out) const {
  out.SetDataSize(0);
  for (QvCoEdge* next = m_next; next && next != this; next = next->m_next) out.Add(next);
}

enum_QvStatus QvCoEdge::FindNeighInShell(const QvShell& shell, const QvMapPtrToPtr* faceOfCoEdge,
                                         bool firstOnly, QvSArray<QvPtr<QvCoEdge>>& neighbours,
                                         QvTArray<QvFace*>* faces) const {
  enum_QvStatus status = kStatusOk;
  neighbours.SetDataSize(0);
  if (faces) faces->ReSet();
  for (QvCoEdge* next = m_next; next && next != this; next = next->m_next) {
    QvFace* face = nullptr;
    if (faceOfCoEdge) {
      // The map holds the face's index in Faces() in place of a pointer, so the value is
      // converted, not dereferenced. A coedge that is not in the map is skipped.
      void* index = nullptr;
      if (!faceOfCoEdge->Lookup(next, index)) continue;
      face = shell.Faces()[static_cast<int>(reinterpret_cast<std::intptr_t>(index))];
    } else {
      QvTopoItem* owner = nullptr;
      const enum_QvStatus found = shell.FindOwningElement(kTypeFace, *next, owner);
      // A failed search does not end the walk: the last failure is answered along with the
      // neighbours found.
      if (QvFailed(found)) status = found;
      if (!owner) continue;
      face = static_cast<QvFace*>(owner);
    }
    neighbours.Add(next);
    if (faces) faces->Add(face);
    if (firstOnly) break;
  }
  return status;
}

// ---- The loop ----------------------------------------------------------------------------------

QvCoEdge* QvCoEdge::GetNextInLoop() const {
  unsigned int place = 0;
  if (!m_loop || !m_loop->GetCoEdgeIndex(this, place)) return nullptr;
  const QvSArray<QvPtr<QvCoEdge>>& all = m_loop->CoEdges();
  return all[place + 1 == all.GetSize() ? 0 : place + 1];
}

QvCoEdge* QvCoEdge::GetPreviousInLoop() const {
  unsigned int place = 0;
  if (!m_loop || !m_loop->GetCoEdgeIndex(this, place)) return nullptr;
  const QvSArray<QvPtr<QvCoEdge>>& all = m_loop->CoEdges();
  // The size stands in for place 0 before 1 is taken off, as an unsigned 0 - 1 would wrap: of 4
  // coedges, 0 gives 3.
  return all[(place == 0 ? all.GetSize() : place) - 1];
}

// ---- The ends ----------------------------------------------------------------------------------

static enum_QvStatus stEvaluateUV(const QvCoEdge& coEdge, bool atMinimum, QvgVector2d& uv) {
  const QvgInterval interval = coEdge.CurveUV()->GetInterval();
  QvgVector3d point;
  QV_RETURN_IF_FAILED(coEdge.CurveUV()->EvaluatePoint(atMinimum ? interval.Min() : interval.Max(),
                                                      QvgMath::TolEvalPt(), /*onExtension=*/false,
                                                      point));
  uv.set(point.x, point.y);
  return kStatusOk;
}

enum_QvStatus QvCoEdge::EvaluateStartUV(QvgVector2d& uv) const {
  if (!m_curveUV) return kStatusNullPointer;
  if (m_senseUV == QvSense::kUnknown) return kStatusSevere;
  // A UV curve over [0, 2] with kOpposite starts at 2 and ends at 0. So EvaluateEndUV asks for the
  // minimum where this one asks for the maximum.
  return stEvaluateUV(*this, m_senseUV == QvSense::kSame, uv);
}

enum_QvStatus QvCoEdge::EvaluateEndUV(QvgVector2d& uv) const {
  if (!m_curveUV) return kStatusNullPointer;
  if (m_senseUV == QvSense::kUnknown) return kStatusSevere;
  return stEvaluateUV(*this, m_senseUV == QvSense::kOpposite, uv);
}

enum_QvStatus QvCoEdge::EvaluateStart3d(const QvgSurface& surface, QvgVector3d& point) const {
  QvgVector2d uv;
  QV_RETURN_IF_FAILED(EvaluateStartUV(uv));
  return surface.EvaluatePoint(uv, point);
}

enum_QvStatus QvCoEdge::EvaluateEnd3d(const QvgSurface& surface, QvgVector3d& point) const {
  QvgVector2d uv;
  QV_RETURN_IF_FAILED(EvaluateEndUV(uv));
  return surface.EvaluatePoint(uv, point);
}

enum_QvStatus QvCoEdge::EvaluateEndsC3d(QvgVector3d& start, QvgVector3d& end) const {
  const QvgCurve* curve = m_edge ? m_edge->Curve() : nullptr;
  if (!curve) return kStatusNullPointer;
  const QvgInterval interval = m_edge->GetInterval();
  QV_RETURN_IF_FAILED(EvaluateStart(*curve, QvSense::kSame, start, &interval));
  return EvaluateEnd(*curve, QvSense::kSame, end, &interval);
}

bool QvCoEdge::IsPoint(double within) const {
  const QvPtr<QvVertex> vertex = Start();
  const QvPtr<QvgCurve> curve = Curve3d();
  const QvgSurface* surface = m_loop ? m_loop->Surface() : nullptr;
  const double tolerance =
      std::max({within, QvgMath::ZeroTolSqrt(), vertex ? vertex->GetTolerance() : GetTolerance()});
  // The curves tell, where there are any: a circle also comes back to its vertex.
  if (!curve && !(m_curveUV && surface)) {
    // Some files give each end a vertex of its own.
    const QvPtr<QvVertex> end = End();
    return vertex && end &&
           vertex->Point3d().Distance(end->Point3d()) <= std::max(tolerance, end->GetTolerance());
  }
  const QvgInterval interval = curve ? m_edge->GetInterval() : m_curveUV->GetInterval();
  const QvgCurve* evaluated = curve;
  if (!evaluated) evaluated = m_curveUV;
  QvgVector3d first, point;
  // Five points, a quarter of the interval apart, are compared with the first. A circle of radius
  // 1 fails at the second, 1.41 away, though its last point is the first again.
  for (int i = 0; i <= 4; ++i) {
    if (QvFailed(evaluated->EvaluatePoint(interval.ParameterAt(i * 0.25), QvgMath::TolEvalPt(),
                                          /*onExtension=*/false, point))) {
      return false;
    }
    // From a UV curve the point is (u, v) until the surface replaces it: at a pole the trace has a
    // length, but its points in space coincide.
    if (!curve && QvFailed(surface->EvaluatePoint({point.x, point.y}, point))) return false;
    if (i == 0) first = point;
    if (!(point.Distance(first) <= tolerance)) return false;
  }
  return true;
}

enum_QvStatus QvCoEdge::FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                          QvTopoItem*& owner) const {
  // An item that is not found is no failure: owner stays null with kStatusOk, so callers must look
  // at owner too.
  owner = nullptr;
  switch (kind) {
    case kTypeCoEdge:
    case kTypeLoop:
      if (&item == this) {
        if (kind == kTypeLoop) {
          owner = m_loop;
        } else {
          owner = const_cast<QvCoEdge*>(this);
        }
        return kStatusOk;
      }
      if (!m_edge) return kStatusOk;
      QV_RETURN_IF_FAILED(m_edge->FindOwningElement(kTypeEdge, item, owner));
      if (owner) owner = const_cast<QvCoEdge*>(this);
      return kStatusOk;
    case kTypeVertex:
    case kTypeEdge:
      return m_edge ? m_edge->FindOwningElement(kind, item, owner) : kStatusOk;
    default:
      return kStatusInvalidInput;
  }
}
