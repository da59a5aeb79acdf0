#pragma once

#include "foundation/QvStatus.h"
#include "tessellation/data/QvTessellatedPoint.h"

class QvGraphicParameters;
class QvgSurface;

/// Whether two places near each other are one point, to within what curves may miss a vertex by.
/// Two on a seam are one in space as well, and round a pole all are; they count as several.
bool IsSamePlace(const QvgSurface& surface, const QvgVector2d& a, const QvgVector2d& b,
                 double vertexTolerance);

/// Gives a stripe the points between two places on its surface, as closure points before its first
/// point or behind its last one.
enum_QvStatus stCloseGap(const QvgSurface& surface, const QvGraphicParameters& settings,
                         const QvPoint2dTess& from, const QvPoint2dTess& to, bool before,
                         QvStripe& stripe);

/// Makes the stripes of one loop, coedge by coedge: each begins with the point at which the one
/// before it ends, and the last ends where the first began.  Two UV curves may miss their common
/// vertex, each by itself; a real gap in the parameter plane, as round a pole, becomes closure
/// points.
///
///     StripeJoiner joiner(surface, settings, tolerance, pool, stripes);
///     for (...) QV_RETURN_IF_FAILED(joiner.Add(points, isLast, vertexTolerance, stripe));
class StripeJoiner {
 public:
  /// Places up to `tolerance` apart, in u and in v, become one.
  StripeJoiner(const QvgSurface& surface, const QvGraphicParameters& settings, double tolerance,
               QvPoolOfPoints& pool, QvArrayOfStripes& stripes)
      : m_surface(surface),
        m_settings(settings),
        m_tolerance(tolerance),
        m_pool(pool),
        m_stripes(stripes) {}

  /// `points` run along the loop, and learn their indexes in the pool.  `stripe` is the new one.
  /// Curves may miss the coedge's vertices by `vertexTolerance`, in space.
  /// -1 with fewer than two points: the next coedge would have nothing to begin at.
  enum_QvStatus Add(QvTStructArray<QvTessellatedPoint>& points, bool isLast,
                    double vertexTolerance, QvPtr<QvStripe>& stripe);

 private:
  struct End {
    int index = -1;
    QvPoint2dTess uv;
  };
  bool AreJoined(const QvPoint2dTess& a, const QvPoint2dTess& b, double vertexTolerance) const;
  void AddNew(QvTessellatedPoint& point, QvStripe& stripe);

  const QvgSurface& m_surface;
  const QvGraphicParameters& m_settings;
  double m_tolerance;
  QvPoolOfPoints& m_pool;
  QvArrayOfStripes& m_stripes;
  End m_start;     // of the loop
  End m_previous;  // where the last stripe ends
};
