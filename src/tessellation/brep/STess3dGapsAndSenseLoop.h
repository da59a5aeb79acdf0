#pragma once

#include <map>
#include <optional>

#include "tessellation/brep/SeamPoints.h"
#include "tessellation/brep/TessellateCoEdge.h"

/// Cuts a loop of a face that goes round its surface.  Wherever the loop passes a seam, it gets two
/// points there: one in space, they lie at the two bounds of the domain.  A loop that runs once
/// round the surface ends with such a pair, and is not closed in the parameter plane.
///
///     STess3dGapsAndSenseLoop cutter(how, pool);
///     QV_RETURN_IF_FAILED(cutter.GetTessellation(stripes, uniqueStripes));
///     if (cutter.IsSeamCrossed()) ...
class STess3dGapsAndSenseLoop {
 public:
  /// `how` asks for seam treatment, in at least one closed direction.
  STess3dGapsAndSenseLoop(const CoEdgeCutting& how, QvPoolOfPoints& pool);

  /// Adds a stripe for each coedge that has points; and to `uniqueStripes` one without the points
  /// that merely repeat the one before them, the same stripe when there are none.  -1 for a domain
  /// without height or width, and for one that passes seams without end.
  enum_QvStatus GetTessellation(QvArrayOfStripes& stripes, QvArrayOfStripes& uniqueStripes);
  bool IsSeamCrossed() const { return m_seamCrossed; }

 private:
  using Points = QvTStructArray<QvTessellatedPoint>;

  void FindCorners(const QvSArray<QvPtr<QvCoEdge>>& coEdges);
  void JoinCorners(const QvCoEdge& coEdge, Points& points);

  bool PayForPassage(unsigned int steps);
  enum_QvStatus FirstPassFindSeamPointsToAdd(Points& points, unsigned int index,
                                             const QvgVector2d& second, const double* chordHeight);
  bool IsAboutPole(int axis, const QvgVector2d& current, const QvgVector2d& next,
                   bool& forward) const;
  bool IsTurnAboutPole(const SeamCrossing& crossing, const QvgVector2d& current) const;
  bool IsOverSeam(int axis, const QvgVector2d& current, const QvgVector2d* next,
                  bool& overMaximum) const;
  bool FindCrossing(const QvgVector2d& current, const QvgVector2d* next, const double* chordHeight,
                    bool isDone[2], SeamCrossing& crossing);
  void ClampOrInsertSeamPoints(const SeamCrossing& crossing, Points& passed,
                               QvTessellatedPoint& next);
  enum_QvStatus PointAt(const QvgVector2d& uv, QvgVector3d& point) const;

  void JoinPlaces(const QvgVector2d& known, QvTessellatedPoint& point) const;
  void SecondPassMakeStripe(Points& points, bool isLast, QvStripe& full, QvStripe& unique);
  void CloseOverSeam(QvStripe& full);
  void Share(const QvCoEdge& coEdge, CoEdgePoints& cut, const QvPtr<QvStripe>& stripe,
             const QvPtr<QvStripe>& unique);
  void CarrySeamPointsOver(const QvCoEdge& coEdge, const QvStripe& stripe);

  const CoEdgeCutting& m_how;
  const QvgSurface& m_surface;
  QvPoolOfPoints& m_pool;
  bool m_closed[2];
  QvgDomain m_bounds;       // the domain's, as floats: points on a seam lie exactly there
  double m_tolerance;       // a point this near to the seam moves onto it
  double m_tolUV;           // how far apart two searches may find one place
  // The vertices to which the loop comes back, and where it was there the last time.
  std::map<const QvVertex*, std::optional<QvgVector2d>> m_corners;
  QvgVector2d m_previous;   // the place of the point before the present one
  QvTessellatedPoint m_first;
  QvgVector2d m_second;     // the place of the loop's second point
  QvgVector2d m_end;        // the place of the last coedge's last point
  int m_lastIndex = -1;     // in the pool, of the last point; -1 before the first one
  bool m_seamCrossed = false;
  unsigned int m_passages = 0;  // over seams, which nonsense edges make by the thousand
};
