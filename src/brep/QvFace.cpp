/*
 * Keeps a surface together with the loops that bound it, and answers questions about the part of
 * the surface in use. The parameter domain is either stored or, while the stored one is empty,
 * that of the surface. Questions about the boundary walk the loops and their coedges in list
 * order. The trim functions share one such walk, which hands out copies of the curves in parallel
 * lists and leaves all of them empty after a failure.
 */
#include "brep/QvFace.h"

#include "brep/QvFindOwner.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

QvFace::QvFace() = default;
QvFace::QvFace(const QvgSurface* surface, int outerLoopIndex, const QvgDomain& domain,
               double tolerance)
    : m_surface(surface),
      m_outerLoopIndex(outerLoopIndex),
      m_domain(domain),
      m_tolerance(tolerance) {}
QvFace::~QvFace() = default;

const QvgSurface* QvFace::Surface() const { return m_surface; }

void QvFace::SetSurface(const QvgSurface* surface) {
  if (surface == m_surface) return;
  m_surface = surface;
  // The new surface is already in place when the loops are told of their face again.
  for (const QvPtr<QvLoop>& loop : m_loops) loop->SetOwningFace(this);
}

// `loop` must not be null. It may come before the face has a surface, since SetSurface tells the
// loops again.
void QvFace::AddLoop(const QvPtr<QvLoop>& loop) {
  loop->SetOwningFace(this);
  m_loops.Add(loop);
}

void QvFace::SetLoopAt(unsigned int index, const QvPtr<QvLoop>& loop) {
  loop->SetOwningFace(this);
  m_loops[static_cast<int>(index)] = loop;
}

// ---- The domain --------------------------------------------------------------------------------

bool QvFace::SameUVDomainAsSurface() const {
  // A minimum above the maximum in either direction marks the stored domain as empty, and an empty
  // one stands for the surface's.
  if (!m_surface || m_domain.Min().x > m_domain.Max().x || m_domain.Min().y > m_domain.Max().y) {
    return true;
  }
  const QvgDomain whole = m_surface->GetDomain();
  const QvgVector2d min = whole.Min() - m_domain.Min(), max = whole.Max() - m_domain.Max();
  return QvgMath::IsZero(min.x) && QvgMath::IsZero(min.y) && QvgMath::IsZero(max.x) &&
         QvgMath::IsZero(max.y);
}

// The surface is tested here as well, because SameUVDomainAsSurface also returns true without one.
// When the two domains differ only by rounding, the surface's exact bounds are returned.
QvgDomain QvFace::GetUVDomain() const {
  return m_surface && SameUVDomainAsSurface() ? m_surface->GetDomain() : m_domain;
}

// Needs a surface. Starts from the whole domain and cuts each direction by itself. On an open
// surface over 0 to 10, a stored 2 to 12 gives 2 to 10. If the surface is closed that way, the
// same range leads over the seam and all of 0 to 10 stays.
QvgDomain QvFace::DomainWithoutOutline() const {
  const QvgDomain whole = m_surface->GetDomain(), used = GetUVDomain();
  QvgVector2d min = whole.Min(), max = whole.Max();
  for (int axis = 0; axis < 2; ++axis) {
    const QvgInterval all = whole.Range(axis);
    QvgInterval part = used.Range(axis);
    // Rounded bounds leave no slit in a surface that is closed, and lead over no seam.
    const double rounding = QvgMath::ZeroTolSqrt() * all.Length();
    // Has to be found before Intersection clips `part`, after which nothing would reach out any
    // more.
    const bool reachesOut = part.Min() < all.Min() - rounding || part.Max() > all.Max() + rounding;
    if (reachesOut && m_surface->IsClosed(/*inU=*/axis == 0)) continue;
    // A stored range that misses the surface, or only touches it at a point, would leave nothing
    // to show, so this direction stays whole.
    if (QvFailed(part.Intersection(all)) || QvgMath::IsZero(part.Length())) continue;
    if (part.Min() > all.Min() + rounding) min[axis] = part.Min();
    if (part.Max() < all.Max() - rounding) max[axis] = part.Max();
  }
  return {min, max};
}

// ---- The boundary ------------------------------------------------------------------------------

void QvFace::GetCoEdges(QvSArray<QvPtr<QvCoEdge>>& out) const {
  out.SetDataSize(0);
  for (const QvPtr<QvLoop>& loop : m_loops) out.Append(loop->CoEdges());
}

// Whether some coedge of the face passes the test.
template <class Test>
static bool stHasCoEdge(const QvFace& face, const Test& test) {
  // Stops at the first hit. A face without coedges passes no test.
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
      if (test(*coEdge)) return true;
    }
  }
  return false;
}

bool QvFace::HaveUVCurves() const {
  return stHasCoEdge(*this, [](const QvCoEdge& coEdge) { return coEdge.CurveUV() != nullptr; });
}
// Asks for a coedge that lacks the curve and negates the answer, so a face without any coedges
// counts as complete.
bool QvFace::HasAllUVTrimBoundary() const {
  return !stHasCoEdge(*this, [](const QvCoEdge& coEdge) { return coEdge.CurveUV() == nullptr; });
}
bool QvFace::Have3DCurves() const {
  return stHasCoEdge(*this, [](const QvCoEdge& coEdge) { return bool(coEdge.Curve3d()); });
}
// A single edge without a curve, such as the pole of a sphere, makes this false.
bool QvFace::HasAll3DTrimBoundary() const {
  return !stHasCoEdge(*this, [](const QvCoEdge& coEdge) { return !coEdge.Curve3d(); });
}

// One list of curves, with a sense for each.
struct Boundary {
  // These refer to the caller's own lists: Add writes straight into them, and Clear is what takes
  // back a half-finished result.
  QvSArray<QvPtr<QvgCurve>>& curves;
  QvTArray<bool>& senses;

  void Clear() {
    curves.SetDataSize(0);
    senses.SetDataSize(0);
  }
  // A null curve is added as a null, with its sense, so that both lists keep the same length. With
  // an interval the copy is cut to it; the face's own curve stays untouched.
  enum_QvStatus Add(const QvgCurve* curve, QvSense sense, const QvgInterval* interval = nullptr) {
    QvgCurve* copy = nullptr;
    if (curve) QV_RETURN_IF_FAILED(curve->Copy(copy));
    // Takes hold of the copy before Trim can fail, so that the early return releases it.
    const QvPtr<QvgCurve> held = copy;
    if (copy && interval) QV_RETURN_IF_FAILED(copy->Trim(*interval));
    curves.Add(held);
    senses.Add(sense == QvSense::kSame);
    return kStatusOk;
  }
};

// Calls add(coEdge) for each coedge, and counts them.
template <class Add>
static enum_QvStatus stAddBoundary(const QvFace& face, QvTArray<unsigned int>& counts,
                                   const Add& add) {
  counts.SetDataSize(0);
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    // With counts of 4 and 1, the curves of the second loop start at index 4 of the lists.
    counts.Add(loop->CoEdges().GetSize());
    for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
      // A coedge whose sense in the loop is unknown fails before `add` sees it. Whatever the
      // cause, the walk ends at the first failure and returns kStatusSevere. Only `counts` is
      // emptied here; the lists that `add` fills are left to the caller.
      const bool isKnown = coEdge->OrientationWithLoop() != QvSense::kUnknown;
      if (isKnown && !QvFailed(add(*coEdge))) continue;
      counts.SetDataSize(0);
      return kStatusSevere;
    }
  }
  return kStatusOk;
}

enum_QvStatus QvFace::GetUVTrimBoundary(QvTArray<unsigned int>& counts,
                                        QvSArray<QvPtr<QvgCurve>>& curves,
                                        QvTArray<bool>& senses) const {
  Boundary boundary{curves, senses};
  boundary.Clear();
  const enum_QvStatus status = stAddBoundary(*this, counts, [&](const QvCoEdge& coEdge) {
    const QvSense sense = coEdge.OrientationUVWithLoop();
    // The walk has checked only the sense along the edge, so the UV sense needs a check of its
    // own.
    if (!coEdge.CurveUV() || sense == QvSense::kUnknown) return kStatusSevere;
    return boundary.Add(coEdge.CurveUV(), sense);
  });
  if (QvFailed(status)) boundary.Clear();
  return status;
}

enum_QvStatus QvFace::Get3DTrimBoundary(QvTArray<unsigned int>& counts,
                                        QvSArray<QvPtr<QvgCurve>>& curves,
                                        QvTArray<bool>& senses) const {
  Boundary boundary{curves, senses};
  boundary.Clear();
  const enum_QvStatus status = stAddBoundary(*this, counts, [&](const QvCoEdge& coEdge) {
    const QvPtr<QvgCurve> curve = coEdge.Curve3d();
    if (!curve) return kStatusSevere;
    // The curve is copied in full, not cut to the edge's interval as in GetAllTrimBoundary. Its
    // sense is known by now, thanks to the walk.
    return boundary.Add(curve, coEdge.OrientationWithLoop());
  });
  if (QvFailed(status)) boundary.Clear();
  return status;
}

enum_QvStatus QvFace::GetAllTrimBoundary(QvTArray<unsigned int>& counts,
                                         QvSArray<QvPtr<QvgCurve>>& curves3d,
                                         QvSArray<QvPtr<QvgCurve>>& curvesUV,
                                         QvTArray<bool>& senses3d, QvTArray<bool>& sensesUV) const {
  Boundary boundary3d{curves3d, senses3d}, boundaryUV{curvesUV, sensesUV};
  boundary3d.Clear();
  boundaryUV.Clear();
  const enum_QvStatus status = stAddBoundary(*this, counts, [&](const QvCoEdge& coEdge) {
    // Without an edge this is only a placeholder, as Add uses the interval only when there is a
    // curve to trim.
    const QvgInterval interval = coEdge.Edge() ? coEdge.Edge()->GetInterval() : QvgInterval();
    QV_RETURN_IF_FAILED(boundary3d.Add(coEdge.Curve3d(), coEdge.OrientationWithLoop(), &interval));
    return boundaryUV.Add(coEdge.CurveUV(), coEdge.OrientationUVWithLoop());
  });
  // A failure between the two Adds leaves the lists in space one entry longer than the UV ones, so
  // both pairs are emptied.
  if (QvFailed(status)) {
    boundary3d.Clear();
    boundaryUV.Clear();
  }
  return status;
}

bool QvFace::HasAnalyticElements() const {
  // A plane or a B-spline surface doesn't settle the matter, nor does a missing surface; then one
  // analytic curve among the edges is enough.
  if (m_surface && m_surface->GetType() != kTypeGeomBSplineSurface &&
      m_surface->GetType() != kTypeGeomPlane) {
    return true;
  }
  return stHasCoEdge(*this, [](const QvCoEdge& coEdge) {
    const QvPtr<QvgCurve> curve = coEdge.Curve3d();
    return curve && curve->IsAnalytic();
  });
}

enum_QvStatus QvFace::FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                        QvTopoItem*& owner, QvTArray<unsigned int>* path) const {
  // Works as in QvConnex, one level further down: the lambda asks each loop, and `path` is the
  // same array throughout.
  return QvFindOwner(*this, m_loops, kTypeLoop, kind, &item == this, owner, path,
                     [&](const QvLoop& loop, unsigned int childKind, QvTopoItem*& found) {
                       return loop.FindOwningElement(childKind, item, found, path);
                     });
}
