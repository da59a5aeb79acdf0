#include "tessellation/brep/StripeJoiner.h"

#include <cstdint>

#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/brep/TessellateCurve.h"

bool IsSamePlace(const QvgSurface& surface, const QvgVector2d& a, const QvgVector2d& b,
                 double vertexTolerance) {
  // The middle between two places that are turns apart may be the same point again.  This part of
  // the way is no whole number of turns, nor close to one, unless there are more than ten.
  constexpr double kBetween = 0.382;
  QvgVector3d start, between, end;
  bool isAlongU = false, isPole = false;
  return !QvFailed(surface.EvaluatePoint(a, start)) && !QvFailed(surface.EvaluatePoint(b, end)) &&
         start.Distance(end) <= 2.0 * vertexTolerance &&
         !QvFailed(surface.EvaluatePoint(a + kBetween * (b - a), between)) &&
         start.Distance(between) <= 2.0 * vertexTolerance &&
         !QvFailed(surface.IsSingularity(a, vertexTolerance, isAlongU, isPole)) && !isPole;
}

bool StripeJoiner::AreJoined(const QvPoint2dTess& a, const QvPoint2dTess& b,
                             double vertexTolerance) const {
  return (std::fabs(static_cast<double>(a.u) - b.u) <= m_tolerance &&
          std::fabs(static_cast<double>(a.v) - b.v) <= m_tolerance) ||
         IsSamePlace(m_surface, a, b, vertexTolerance);
}

enum_QvStatus stCloseGap(const QvgSurface& surface, const QvGraphicParameters& settings,
                         const QvPoint2dTess& from, const QvPoint2dTess& to, bool before,
                         QvStripe& stripe) {
  QvTStructArray<QvTessellatedPoint> gap;
  QV_RETURN_IF_FAILED(CurveTesselateIsoUVArrays(surface, nullptr, from, to, settings, gap));
  // Small edges of a damaged file may leave thousands of gaps on a huge surface, which take 50 ms
  // each.
  constexpr int kEffortOfPoint = 5;
  if (!theSearchEffort.Spend(kEffortOfPoint * std::uint64_t{gap.GetSize()})) {
    return QvReported(kStatusSevere);
  }
  for (const QvTessellatedPoint& point : gap) {
    stripe.InsertPointForClosure2d(point.Point2dTess(), before);
  }
  return kStatusOk;
}

void StripeJoiner::AddNew(QvTessellatedPoint& point, QvStripe& stripe) {
  TessBoundingBoxAddPoint(point.Point3d());
  point.AddToStripe(stripe, m_pool);
}

enum_QvStatus StripeJoiner::Add(QvTStructArray<QvTessellatedPoint>& points, bool isLast,
                                double vertexTolerance, QvPtr<QvStripe>& out) {
  if (points.GetSize() < 2) return QvReported(kStatusSevere);
  const QvPtr<QvStripe> stripe = new QvStripe;
  stripe->Allocate(points.GetSize());

  QvTessellatedPoint& first = points[0];
  int known = first.IndexInPool();
  if (m_start.index < 0) {
    AddNew(first, *stripe);
    m_start = {first.IndexInPool(), first.Point2dTess()};
  } else {
    if (AreJoined(first.Point2dTess(), m_previous.uv, vertexTolerance)) {
      first.SetPoint2d(m_previous.uv);
    } else {
      QV_RETURN_IF_FAILED(
          stCloseGap(m_surface, m_settings, m_previous.uv, first.Point2dTess(), /*before=*/true,
                     *stripe));
    }
    first.AddToStripe(*stripe, m_previous.index);
  }

  // Of points that are almost one, the first stays, and the others learn its index: the neighbour
  // comes from the other end, and must keep the same one.
  const unsigned int end = points.GetSize() - 1;
  int index = first.IndexInPool();
  for (unsigned int i = 1; i <= end; ++i) {
    QvTessellatedPoint& point = points[i];
    const bool isRepeated =
        point.Repeats(points[i - 1], known, TessNearest(), /*isVertex=*/i == end);
    known = point.IndexInPool();
    if (i == end && isLast) {
      if (AreJoined(point.Point2dTess(), m_start.uv, vertexTolerance)) {
        point.SetPoint2d(m_start.uv);
      } else {
        QV_RETURN_IF_FAILED(
            stCloseGap(m_surface, m_settings, point.Point2dTess(), m_start.uv, /*before=*/false,
                       *stripe));
      }
      point.AddToStripe(*stripe, m_start.index);
    } else if (!isRepeated) {
      AddNew(point, *stripe);
    } else if (i == end) {
      point.AddToStripe(*stripe, index);
    } else {
      point.SetIndexInPool(index);
      continue;
    }
    index = point.IndexInPool();
  }
  m_previous = {index, points[end].Point2dTess()};
  m_stripes.AddStripe(stripe);
  out = stripe;
  return kStatusOk;
}
