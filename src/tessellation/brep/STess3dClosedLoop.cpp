/*
 * Cuts the coedges of a loop into points, finds where these lie in the surface's parameters and
 * joins them to stripes. The three passes share m_tmpStripes: the first fills it in loop order,
 * the second gives the points their UV places, and the third puts them into the pool and the edge
 * map. CalculateStartEdge stands between the first two because it needs the cut points and decides
 * where the second begins. The free function at the end does the same in a single walk, each
 * coedge led by the end of the last.
 */
#include "tessellation/brep/STess3dClosedLoop.h"

#include "brep/QvLoop.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/StripeJoiner.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"

// The cutting data is kept by reference and must outlive this object. m_usualAtStart begins at 100
// tolerances, is adapted to the points of each stripe in the first pass and ends at no less than
// one tolerance.
STess3dClosedLoop::STess3dClosedLoop(const CoEdgeCutting& how, QvPoolOfPoints& pool)
    : m_how(how),
      m_coEdges(CoEdgesToCut(how)),
      m_seams(*how.loop.Surface(), how.closedU, how.closedV),
      m_tolerance(ToleranceOrUsual(TessFromPrc() ? how.tolerance : TessCurrentPrecision3d(),
                                   how.settings)),
      m_usualAtStart(100.0 * how.tolerance),
      m_pool(pool) {}

enum_QvStatus STess3dClosedLoop::GetTessellation(QvArrayOfStripes& stripes) {
  QV_RETURN_IF_FAILED(FirstPassMakeTmpStripes());
  CalculateStartEdge();
  QV_RETURN_IF_FAILED(SecondPassProjectStripes());
  return ThirdPassMakeStripes(stripes);
}

enum_QvStatus STess3dClosedLoop::FirstPassMakeTmpStripes() {
  // Later passes count on at least one coedge: they take indexes modulo the count and read the
  // first stripe.
  if (m_coEdges.GetSize() == 0) return QvReported(kStatusSevere);
  m_tmpStripes.SetSize(m_coEdges.GetSize());
  for (unsigned int i = 0; i < m_coEdges.GetSize(); ++i) {
    QV_RETURN_IF_FAILED(CutCoEdge(*m_coEdges[i], m_tmpStripes[i]));
    // Later passes read the first and last point of a stripe unasked, so a shorter one ends the
    // work here.
    if (m_tmpStripes[i].points.GetSize() < 2) return QvReported(kStatusSevere);
    m_usualAtStart = stToleranceForPoints(m_tmpStripes[i].points, m_usualAtStart);
  }
  m_usualAtStart = std::max(m_usualAtStart, m_how.tolerance);
  return kStatusOk;
}

enum_QvStatus STess3dClosedLoop::CutCoEdge(const QvCoEdge& coEdge, STmpStripe& stripe) const {
  const QvPtr<QvgCurve> curve3d = stripe.curve = coEdge.Curve3d();
  if (!curve3d && !coEdge.CurveUV()) return QvReported(kStatusSevere);

  // Which way the points run: along the edge, unless they come from the UV curve.
  QvSense sense = coEdge.OrientationWithLoop();
  bool alongEdge = true;
  // An edge without a curve in space shares its points between faces only if the settings force
  // it.
  const bool mayShare = curve3d || m_how.settings.ForceSameEdgeTessellation();
  bool isCurrent = false;
  STessInfos* const known =
      mayShare ? m_how.settings.GetEdgeTessellationMap()->GetEntry(coEdge.Edge().Value(), isCurrent)
               : nullptr;
  if (known) {
    if (!known->PayForUse()) return QvReported(kStatusSevere);
    stripe.points = known->GetTessPoints();
    stripe.ownTessellation = false;
    stripe.addToEdgeMap = !known->surface;  // cut before all faces: this is the first
  } else if (curve3d) {
    const QvgInterval interval = coEdge.Edge()->GetInterval();
    QV_RETURN_IF_FAILED(
        TessellateCurve(curve3d.Value(), &interval, m_how.settings, stripe.points,
                                        GetTurnAxes(coEdge)));
  } else {
    // These points follow the UV curve, which may run against the edge, so both directions are
    // noted.
    sense = coEdge.OrientationUVWithLoop();
    alongEdge = sense == coEdge.OrientationWithLoop();
    QV_RETURN_IF_FAILED(OutputTessellatedArraysFromUV(
        &m_seams.surface, m_how.domain, m_how.closedU, m_how.closedV, *coEdge.CurveUV(),
        m_how.settings, m_how.intoDomain, stripe.points, GetTurnAxes(coEdge),
        FindUVCurveError(m_how, coEdge)));
  }
  // Known points are not fitted again, so that they stay the same for the faces that share them.
  if (!known) {
    FitToVertices(m_how, coEdge, alongEdge, stripe.points);
    stripe.addToEdgeMap = mayShare;
  }

  const bool isForward = sense != QvSense::kOpposite;
  if (!isForward) std::reverse(stripe.points.begin(), stripe.points.end());
  // Tells whether the points now run against the edge. A curve in space on an opposite coedge is
  // turned around above, so this is true. A UV curve that runs with the loop but against the edge
  // is not turned, and it is true as well.
  stripe.reversed = isForward != alongEdge;
  return kStatusOk;
}

double STess3dClosedLoop::ToleranceAtStart(const QvCoEdge& coEdge) const {
  const QvSense sense = coEdge.OrientationUVWithLoop();
  const QvPtr<QvVertex> vertex = sense == QvSense::kSame       ? coEdge.Start()
                                 : sense == QvSense::kOpposite ? coEdge.End()
                                                               : nullptr;
  const double own = vertex ? vertex->GetTolerance() : coEdge.GetTolerance();
  // The vertex at which the coedge begins counts only if it is looser than the loop. With a loop
  // tolerance of 0.01, a vertex of 0.05 gives 0.05, but one of 0.01 gives the usual value.
  return own > m_how.tolerance ? own : m_usualAtStart;
}

// Without a closed direction there is no seam to choose a side of, and the walk begins at coedge
// 0. Otherwise a coedge with a UV curve is preferred, as that curve tells the side. Failing that,
// the first one whose places can be found for certain is taken; if there is none, coedge 0 stays.
void STess3dClosedLoop::CalculateStartEdge() {
  if (!m_how.closedU && !m_how.closedV) return;
  for (unsigned int i = 0; i < m_coEdges.GetSize(); ++i) {
    if (!m_coEdges[i]->CurveUV()) continue;
    m_startEdge = i;
    return;
  }
  for (unsigned int i = 0; i < m_coEdges.GetSize(); ++i) {
    if (QvFailed(m_tmpStripes[i].Calculate2dSecure(m_seams, TessCurrentGranularity(),
                                                   ToleranceAtStart(*m_coEdges[i])))) {
      continue;
    }
    m_startEdge = i;
    m_startSecure = true;
    return;
  }
}

bool STess3dClosedLoop::IsToProject(const QvCoEdge& coEdge) const {
  // Points cut from a UV curve bring their places along. If sharing is forced, they may instead
  // come from the edge map, and then must be placed on this face.
  return coEdge.Curve3d() || m_how.settings.ForceSameEdgeTessellation();
}

enum_QvStatus STess3dClosedLoop::SecondPassProjectStripes() {
  const unsigned int count = m_coEdges.GetSize();
  const auto end = [this](unsigned int i) {
    const QvTStructArray<QvTessellatedPoint>& points = m_tmpStripes[i].points;
    return points[points.GetSize() - 1].Point2d();
  };
  QvgVector2d guess = end(m_startEdge);
  const QvgVector2d* known = m_startSecure ? &guess : nullptr;
  // A secure start is passed over, as it has its places: of four coedges with start 2, the walk
  // takes 3, 0, 1, otherwise 2, 3, 0, 1. A single coedge is still visited once.
  unsigned int i = m_startSecure ? (m_startEdge + 1) % count : m_startEdge;
  do {
    if (IsToProject(*m_coEdges[i])) {
      QV_RETURN_IF_FAILED(m_tmpStripes[i].Calculate2d(known, m_seams, m_tolerance,
                                                      ToleranceAtStart(*m_coEdges[i])));
    }
    // Taken from coedges that were not projected too, since their ends lead the next one just as
    // well.
    guess = end(i);
    known = &guess;
    i = (i + 1) % count;
  } while (i != m_startEdge);
  MoveIntoDomain();
  return kStatusOk;
}

// The surface of a thread has several turns.  The loop began in any of them, and coedges that have
// nothing but a UV curve may lie in another one.
void STess3dClosedLoop::MoveIntoDomain() {
  const QvgParam2d& turns = *m_seams.surface.GetParam();
  QvgVector2d last = m_tmpStripes[0].points[0].Point2d();
  QvgDomain box;
  for (STmpStripe& stripe : m_tmpStripes) {
    for (QvTessellatedPoint& point : stripe.points) {
      // Each point follows the one before it, across coedges as well, so the loop is in one piece
      // before it is moved as a whole.
      last = turns.InNearestTurn(point.Point2d(), last);
      point.SetPoint2d(last);
      box.Set(last, /*extend=*/true);
    }
  }
  const QvgVector2d middle = box.PointAt(0.5, 0.5);
  // With a period of 1 and a domain from 0 to 1, a loop from 2.2 to 2.6 has its middle at 2.4; the
  // turn nearest to 0.5 is 0.4, so all points move by -2.
  const QvgVector2d way = turns.InNearestTurn(middle, m_how.domain.PointAt(0.5, 0.5)) - middle;
  // Written this way round, the test also stops when the length is not a number.
  if (!(way.lengthSqr() > 0.0)) return;
  for (STmpStripe& stripe : m_tmpStripes) {
    for (QvTessellatedPoint& point : stripe.points) point.SetPoint2d(point.Point2d() + way);
  }
}

enum_QvStatus STess3dClosedLoop::ThirdPassMakeStripes(QvArrayOfStripes& stripes) {
  QvEdgeTessellationMap& map = *m_how.settings.GetEdgeTessellationMap();
  StripeJoiner joiner(m_seams.surface, m_how.settings, QvgMath::ZeroTolSqrt(), m_pool, stripes);
  for (unsigned int i = 0; i < m_coEdges.GetSize(); ++i) {
    const QvCoEdge& coEdge = *m_coEdges[i];
    STmpStripe& made = m_tmpStripes[i];
    const double tolerance = MaxVertexTolerance(coEdge, std::max(m_how.tolerance, m_tolerance));
    QvPtr<QvStripe> stripe;
    QV_RETURN_IF_FAILED(joiner.Add(made.points, i + 1 == m_coEdges.GetSize(), tolerance, stripe));
    if (made.addToEdgeMap) {
      // The map holds points along the edge, as CutCoEdge expects on reading them. They may be
      // turned back only now, because the joiner needs them in loop order.
      if (made.reversed) std::reverse(made.points.begin(), made.points.end());
      map.AddEntry(coEdge.Edge().Value(), made.points, stripe, &m_seams.surface);
    }
    stNameStripe(coEdge, made.ownTessellation, map, *stripe);
  }
  return kStatusOk;
}

enum_QvStatus stMakeStripesFromCoEdgeTessellation(const CoEdgeCutting& loopCutting,
                                                  QvPoolOfPoints& pool, QvArrayOfStripes& stripes) {
  // A copy, so that the caller's settings for the cut stay as they were.
  CoEdgeCutting how = loopCutting;
  how.intoDomain = false;
  const QvSArray<QvPtr<QvCoEdge>> coEdges = CoEdgesToCut(how);
  if (coEdges.GetSize() == 0) return QvReported(kStatusSevere);
  QvEdgeTessellationMap& map = *how.settings.GetEdgeTessellationMap();
  StripeJoiner joiner(*how.loop.Surface(), how.settings, 5.0 * TessCurrentGranularity(), pool,
                      stripes);
  QvgVector2d guess;
  CoEdgePoints cut;
  for (unsigned int i = 0; i < coEdges.GetSize(); ++i) {
    const QvCoEdge& coEdge = *coEdges[i];
    QV_RETURN_IF_FAILED(GetTessellationForCoEdge(how, coEdge, i != 0 ? &guess : nullptr, cut));
    QvPtr<QvStripe> stripe;
    QV_RETURN_IF_FAILED(joiner.Add(cut.points, i + 1 == coEdges.GetSize(),
                                   MaxVertexTolerance(coEdge, how.tolerance), stripe));
    // cut is filled anew for the next coedge, so the place where this one ends is copied out
    // first.
    guess = cut.points[cut.points.GetSize() - 1].Point2d();
    if (cut.store) StoreCoEdgePoints(how, coEdge, cut, stripe);
    stNameStripe(coEdge, cut.computed, map, *stripe);
  }
  return kStatusOk;
}
