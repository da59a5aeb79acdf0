#include "tessellation/brep/TessellateCoEdge.h"

#include "brep/QvFace.h"
#include "brep/QvLoop.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/CoEdgeUV.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"

// Little on parts in millimetres, and less on small ones and on those in metres.
static double stUsualTolerance(const QvGraphicParameters& settings) {
  return std::min(0.001, settings.ChordHeight() / 20.0);
}

double ToleranceOrUsual(double tolerance, const QvGraphicParameters& settings) {
  return tolerance > 0.0 ? tolerance : stUsualTolerance(settings);
}

// The way of a coedge in the parameter plane, where it leads once round the surface.
static bool stFindTurn(const CoEdgeCutting& how, const QvCoEdge& coEdge, QvgVector2d& way) {
  QvgVector2d start, end;
  if (QvFailed(coEdge.EvaluateStartUV(start)) || QvFailed(coEdge.EvaluateEndUV(end))) return false;
  way = end - start;
  const auto isTurn = [&](int axis) {
    const double period = how.domain.Range(axis).Length();
    return std::fabs(std::fabs(way[axis]) - period) <= 1e-6 * period;
  };
  return (how.closedU && isTurn(0)) || (how.closedV && isTurn(1));
}

// Whether a coedge without a curve in space goes round once more, the same way as the one beside
// it.  At a pole they would run there and back.
static bool stRepeatsTurn(const CoEdgeCutting& how, const QvCoEdge& coEdge,
                          const QvCoEdge* beside) {
  QvgVector2d way, wayBeside;
  return !coEdge.Curve3d() && beside && beside->Curve3d() && stFindTurn(how, coEdge, way) &&
         stFindTurn(how, *beside, wayBeside) && way.Distance(wayBeside) <= 1e-6 * way.length();
}

QvSArray<QvPtr<QvCoEdge>> CoEdgesToCut(const CoEdgeCutting& how) {
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  for (const QvPtr<QvCoEdge>& coEdge : how.loop.CoEdges()) {
    const QvCoEdge* const previous = coEdge->GetPreviousInLoop();
    const QvCoEdge* const next = coEdge->GetNextInLoop();
    // Some files name a pole where the surface only gets narrow: its vertex has a tolerance as
    // large as the round edge there.  The face beyond has the points of that edge alone.
    if (stRepeatsTurn(how, *coEdge, previous) || stRepeatsTurn(how, *coEdge, next)) continue;
    const bool isOnSeam = previous && next && previous->Edge() == next->Edge();
    if (coEdge->Curve3d() || coEdge->CurveUV() || (isOnSeam && how.seamTreatment) ||
        !coEdge->IsPoint(how.tolerance)) {
      coEdges.Add(coEdge);
    }
  }
  return coEdges;
}

double VertexToleranceForTessellation(const QvVertex& vertex, double tolerance) {
  const double own = vertex.GetTolerance();
  return own > tolerance ? own : 100.0 * tolerance;
}

double CoEdgeToleranceForTessellation(const QvCoEdge& coEdge, double tolerance) {
  const double own = coEdge.GetTolerance();
  return own > tolerance ? own : 100.0 * tolerance;
}

double MaxVertexTolerance(const QvCoEdge& coEdge, double tolerance) {
  for (const QvPtr<QvVertex>& vertex : {coEdge.Start(), coEdge.End()}) {
    if (vertex) tolerance = std::max(tolerance, vertex->GetTolerance());
  }
  return tolerance;
}

double MaxVertexTolerance(const QvFace& face, double tolerance) {
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    if (loop->IsSingleVertexLoop()) continue;
    for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
      tolerance = MaxVertexTolerance(*coEdge, tolerance);
    }
  }
  return tolerance;
}

// An offset turns about the axis of its base.
static bool stFindTurnAxis(const QvgSurface* surface, TurnAxis& axis) {
  if (const auto* const offset = QvCast<QvgOffsetSurface>(surface)) {
    if (!stFindTurnAxis(offset->GetBaseSurface(), axis)) return false;
  } else {
    const auto* const turned = QvCast<QvgSurfOfRevolution>(surface);
    if (!turned || turned->IsKindOf(kTypeGeomCylinder)) return false;
    const auto* const torus = QvCast<QvgTorus>(surface);
    axis = {turned->Axis().GetLocation(), turned->Axis().GetDirection(),
            torus ? torus->MajorRadius() : 0.0};
  }
  surface->GetTransform().TransformAnalyticPoint(axis.point, axis.point);
  surface->GetTransform().TransformAnalyticVector(axis.direction, axis.direction);
  axis.tubeAt /= surface->GetTransform().GetCanonicalLengthFactor();
  return !QvFailed(axis.direction.normalize());
}

TurnAxes GetTurnAxes(const QvCoEdge& coEdge) {
  // Two faces meet at most edges.  Each of thousands may ask, and is not to go through all of them.
  constexpr int kMostSides = 100;
  TurnAxes axes;
  const QvCoEdge* side = &coEdge;
  int sides = 0;
  do {
    const QvLoop* const loop = side->GetOwningLoop();
    TurnAxis axis;
    if (stFindTurnAxis(loop ? loop->Surface() : nullptr, axis)) axes.push_back(axis);
    side = side->GetNeigh();
  } while (side && side != &coEdge && ++sides < kMostSides);
  return axes;
}

// How far a coedge's curves may end beside its vertices, and run beside its edge.
static double stMostBesideEdge(const CoEdgeCutting& how, const QvCoEdge& coEdge) {
  // The curve may miss its edge by the tolerance, and the edge its vertex.
  double most =
      std::min(2.0 * MaxVertexTolerance(coEdge, how.tolerance), how.settings.ChordHeight());
  // The ends of a short edge are two places, for the edges beside it too.
  constexpr double kOfShortEdge = 0.25;
  const QvCoEdge* const sides[] = {&coEdge, coEdge.GetPreviousInLoop(), coEdge.GetNextInLoop()};
  for (const QvCoEdge* const side : sides) {
    const QvPtr<QvVertex> start = side ? side->Start() : nullptr;
    const QvPtr<QvVertex> end = side ? side->End() : nullptr;
    if (!start || !end) continue;
    const double length = start->Point3d().Distance(end->Point3d());
    if (length > TessNearest()) most = std::min(most, kOfShortEdge * length);
  }
  return most;
}

UVCurveError FindUVCurveError(const CoEdgeCutting& how, const QvCoEdge& coEdge) {
  const QvPtr<QvgCurve> curve = coEdge.CurveUV();
  if (!curve || !(how.closedU || how.closedV)) return {};  // there is no seam beside which it runs
  const double most = stMostBesideEdge(how, coEdge);
  // Its ends tell: one that meets its vertex is exact there, and not on a seam that passes close by.
  const auto errorAt = [&](double t, const QvPtr<QvVertex>& vertex) {
    QvgVector3d point;
    if (!vertex ||
        QvFailed(curve->EvaluatePoint(t, QvgMath::TolEvalPt(), /*onExtension=*/false, point))) {
      return most;
    }
    QvgVector2d uv(point.x, point.y);
    if (QvFailed(MyClampPoint2d(uv, how.domain, how.closedU, how.closedV)) ||
        QvFailed(how.loop.Surface()->EvaluatePoint(uv, point))) {
      return most;
    }
    return std::min(most, 2.0 * point.Distance(vertex->Point3d()) + QvgMath::TolEvalPt());
  };
  const bool alongEdge = coEdge.OrientationWithLoop() == coEdge.OrientationUVWithLoop();
  const QvgInterval interval = curve->GetInterval();
  return {errorAt(interval.Min(), alongEdge ? coEdge.Start() : coEdge.End()),
          errorAt(interval.Max(), alongEdge ? coEdge.End() : coEdge.Start()), most};
}

static void stReplaceStartEndVertices(const QvCoEdge& coEdge, bool alongEdge,
                                      QvTStructArray<QvTessellatedPoint>& points) {
  const QvPtr<QvVertex> start = coEdge.Start(), end = coEdge.End();
  if (!start || !end || points.GetSize() == 0) return;
  points.begin()->SetPoint3d((alongEdge ? start : end)->Point3d());
  points.end()[-1].SetPoint3d((alongEdge ? end : start)->Point3d());
}

// Approximated curves end beside their vertex.  One that leaves its surface just before that, or
// has a kink there, has a few points more, which some faces could not tell from the vertex.
static void stJoinPointsWithEnds(double tolerance, QvTStructArray<QvTessellatedPoint>& points) {
  const unsigned int count = points.GetSize();
  const auto distance = [&](unsigned int end, unsigned int i) {
    return points[i].Point3d().Distance(points[end].Point3d());
  };
  // Where the next point is hardly farther away, the curve is cut that finely.
  constexpr double kFarther = 10.0;
  unsigned int from = 1, to = count - 1;  // what stays between the ends
  for (unsigned int i = from; i < to && distance(0, i) <= tolerance; ++i) {
    if (distance(0, i + 1) > kFarther * distance(0, i)) from = i + 1;
  }
  for (unsigned int i = to - 1; i >= from && distance(count - 1, i) <= tolerance; --i) {
    if (distance(count - 1, i - 1) > kFarther * distance(count - 1, i)) to = i;
  }
  unsigned int kept = 1;
  for (unsigned int i = from; i < to; ++i) points[kept++] = points[i];
  points[kept++] = points[count - 1];
  points.SetSize(static_cast<int>(kept));
}

// Whether it is the line of a pole, which may run a little beside that: there it would leave a hole.
// A rim as small has a face beyond.
static bool stIsPole(const QvCoEdge& coEdge, double tolerance,
                     const QvTStructArray<QvTessellatedPoint>& points) {
  if (coEdge.Curve3d() || coEdge.GetNeigh()) return false;
  const QvgVector3d& vertex = points[0].Point3d();
  return vertex == points.end()[-1].Point3d() &&
         std::all_of(points.begin(), points.end(), [&](const QvTessellatedPoint& point) {
           return point.Point3d().Distance(vertex) <= tolerance;
         });
}

void FitToVertices(const CoEdgeCutting& how, const QvCoEdge& coEdge, bool alongEdge,
                   QvTStructArray<QvTessellatedPoint>& points) {
  stReplaceStartEndVertices(coEdge, alongEdge, points);
  const unsigned int count = points.GetSize();
  if (count < 3) return;
  // Most edges have no point that could be meant.
  const double chordHeight = how.settings.ChordHeight();
  const auto isNear = [&](unsigned int i, unsigned int end) {
    return points[i].Point3d().SquareDistance(points[end].Point3d()) <= chordHeight * chordHeight;
  };
  const double tolerance =
      isNear(1, 0) || isNear(count - 2, count - 1) ? stMostBesideEdge(how, coEdge) : 0.0;
  if (stIsPole(coEdge, tolerance, points)) {
    const QvgVector3d vertex = points[0].Point3d();
    for (QvTessellatedPoint& point : points) point.SetPoint3d(vertex);
    return;
  }
  if (tolerance > 0.0) stJoinPointsWithEnds(tolerance, points);
  DropFoldsAtEnds(chordHeight, points);
}

void DropFoldsAtEnds(double chordHeight, QvTStructArray<QvTessellatedPoint>& points) {
  const double reach = 8.0 * chordHeight;    // from the vertex
  const double longest = 4.0 * chordHeight;  // of a fold
  const unsigned int count = points.GetSize();
  if (count < 3) return;
  const auto at = [&](unsigned int i) -> const QvgVector3d& { return points[i].Point3d(); };
  const QvgVector3d first = at(0), last = at(count - 1);
  // What stays moves forward: before `i` all is looked at, and behind it comes `next`.
  unsigned int i = 1;
  for (unsigned int next = 2; next < count;) {
    const QvgVector3d before = at(i) - at(i - 1), after = at(next) - at(i);
    const bool isFold = before.dot(after) < -0.7 * before.length() * after.length() &&
                        std::min(before.length(), after.length()) <= longest &&
                        std::min(at(i).Distance(first), at(i).Distance(last)) <= reach;
    if (isFold && i > 1) {
      --i;  // it may be one now
      continue;
    }
    if (!isFold) ++i;
    points[i] = points[next++];
  }
  points.SetSize(static_cast<int>(i + 1));
}

namespace {

/// Cuts one coedge.
class CoEdgeCutter {
 public:
  CoEdgeCutter(const CoEdgeCutting& how, const QvCoEdge& coEdge, const QvgVector2d* guess,
               CoEdgePoints& cut)
      : m_how(how), m_coEdge(coEdge), m_guess(guess), m_cut(cut), m_tolerance(Tolerance()) {}

  enum_QvStatus Run();

 private:
  double Tolerance() const;
  bool TakeKnownPoints();
  bool IsKnownHere() const;
  bool UVCurveMissesEdge() const;
  bool UVCurveHasNoEnd() const;
  enum_QvStatus CutUVCurve();
  enum_QvStatus Cut3dCurve();
  enum_QvStatus CutPoint();
  enum_QvStatus AssignUV(const QvgCurve* curveUV, bool sameSurface);
  double UVExtentOfPoints() const;
  void FixSeamUV();
  bool FixSeamUV(int axis, double tolerance);
  bool SnapEndToSeam(int axis, bool fromBack, double tolerance);
  bool FindNextPlace(int axis, double& place) const;
  QvTStructArray<QvTessellatedPoint>& Points() { return m_cut.points; }

  const CoEdgeCutting& m_how;
  const QvCoEdge& m_coEdge;
  const QvgVector2d* m_guess;
  CoEdgePoints& m_cut;
  const double m_tolerance;
  STessInfos* m_known = nullptr;  // what the map has of the edge
  bool m_keepOrder = true;    // the points run along the loop
  bool m_sameAsEdge = true;   // and along the edge
};

double CoEdgeCutter::Tolerance() const {
  double tolerance = m_how.tolerance;
  if (!TessFromPrc() && !m_how.closedU && !m_how.closedV) {
    tolerance = TessCurrentPrecision3d();
  } else if (!TessFromPrc()) {
    if (tolerance != TessCurrentPrecision3d()) {
      tolerance = CoEdgeToleranceForTessellation(m_coEdge, tolerance);
    }
    tolerance = std::min(tolerance, stUsualTolerance(m_how.settings));
  }
  return ToleranceOrUsual(tolerance, m_how.settings);
}

// The points that another face has found, if there is one.
bool CoEdgeCutter::TakeKnownPoints() {
  QvEdgeTessellationMap* const map = m_how.settings.GetEdgeTessellationMap();
  bool isCurrent = true;
  m_known = map && m_coEdge.Edge() ? map->GetEntry(m_coEdge.Edge(), isCurrent) : nullptr;
  if (!m_known) return false;
  Points() = m_known->GetTessPoints();
  m_keepOrder = m_coEdge.OrientationWithLoop() != QvSense::kOpposite;
  m_sameAsEdge = true;
  // Points of an older pool have no index.  The first face gives them one, for all others.
  m_cut.computed = m_cut.store = !isCurrent;
  return true;
}

enum_QvStatus CoEdgeCutter::AssignUV(const QvgCurve* curveUV, bool sameSurface) {
  if (m_known && !m_known->PayForUse()) return QvReported(kStatusSevere);
  const bool loopForward = m_how.loop.OrientationWithSurface() == QvSense::kSame;
  const CoEdgeUV task = {
      m_coEdge,      *m_how.loop.Surface(), m_how.domain, m_how.closedU,
      m_how.closedV, m_tolerance,           m_keepOrder,  loopForward,
      m_guess,       m_how.seamTreatment,   curveUV,      FindUVCurveError(m_how, m_coEdge),
      sameSurface};
  return QvFailed(stAssignCoEdgeUV(task, Points(), m_cut.seamUncertain)) ? kStatusSevere
                                                                         : kStatusOk;
}

// Whether it was the same surface on which the known points got their places: this is a seam, also
// where the file names no neighbours.
bool CoEdgeCutter::IsKnownHere() const {
  return m_how.loop.Surface() == m_known->surface.Value();
}

// Whether the UV curve ends elsewhere than the edge, by more than vertices and chords allow.
bool CoEdgeCutter::UVCurveMissesEdge() const {
  const bool alongEdge = m_coEdge.OrientationWithLoop() != QvSense::kOpposite;
  const QvPtr<QvVertex> start = alongEdge ? m_coEdge.Start() : m_coEdge.End();
  const QvPtr<QvVertex> end = alongEdge ? m_coEdge.End() : m_coEdge.Start();
  const QvgSurface& surface = *m_how.loop.Surface();
  QvgVector3d from, to;
  if (!start || !end || QvFailed(m_coEdge.EvaluateStart3d(surface, from)) ||
      QvFailed(m_coEdge.EvaluateEnd3d(surface, to))) {
    return false;
  }
  const auto isNear = [&](const QvVertex& vertex, const QvgVector3d& point) {
    return vertex.Point3d().Distance(point) <=
           std::max(VertexToleranceForTessellation(vertex, m_tolerance),
                    m_how.settings.ChordHeight());
  };
  return !isNear(*start, from) || !isNear(*end, to);
}

// Whether the UV curve is longer than the face by far, or turns about it more often than any thread
// does: one wrong pole is enough.
bool CoEdgeCutter::UVCurveHasNoEnd() const {
  constexpr double kMostLengths = 200.0;
  QvTStructArray<QvgVector3d> poles;
  if (QvFailed(m_coEdge.CurveUV()->GetCtrlPt(poles))) return false;
  const QvgVector2d size = m_how.domain.Diagonal();
  double lengths = 0.0;
  for (unsigned int i = 1; i < poles.GetSize(); ++i) {
    const QvgVector3d way = poles[i] - poles[i - 1];
    if (size.x > 0.0) lengths += std::fabs(way.x) / size.x;
    if (size.y > 0.0) lengths += std::fabs(way.y) / size.y;
  }
  return lengths > kMostLengths;
}

enum_QvStatus CoEdgeCutter::CutUVCurve() {
  const bool isShared = m_how.settings.ForceSameEdgeTessellation();
  if (isShared && TakeKnownPoints()) return AssignUV(m_coEdge.CurveUV(), IsKnownHere());

  m_keepOrder = m_coEdge.OrientationUVWithLoop() != QvSense::kOpposite;
  m_sameAsEdge = m_coEdge.OrientationWithLoop() == m_coEdge.OrientationUVWithLoop();
  QV_RETURN_IF_FAILED(OutputTessellatedArraysFromUV(
      m_how.loop.Surface(), m_how.domain, m_how.closedU, m_how.closedV, *m_coEdge.CurveUV(),
      m_how.settings, m_how.intoDomain, Points(), GetTurnAxes(m_coEdge),
      FindUVCurveError(m_how, m_coEdge)));
  FitToVertices(m_how, m_coEdge, m_sameAsEdge, Points());
  if (m_how.seamTreatment) FixSeamUV();
  m_cut.computed = true;
  m_cut.store = isShared;
  return kStatusOk;
}

enum_QvStatus CoEdgeCutter::Cut3dCurve() {
  if (TakeKnownPoints()) {
    return AssignUV(nullptr, IsKnownHere());
  }
  m_keepOrder = m_coEdge.OrientationWithLoop() != QvSense::kOpposite;
  const QvgInterval interval = m_coEdge.Edge()->GetInterval();
  QV_RETURN_IF_FAILED(
      TessellateCurve(m_coEdge.Curve3d(), &interval, m_how.settings, Points(),
                                      GetTurnAxes(m_coEdge)));
  FitToVertices(m_how, m_coEdge, /*alongEdge=*/true, Points());
  m_cut.computed = m_cut.store = true;
  return AssignUV(nullptr, /*sameSurface=*/false);
}

// A pole or a tip: one point in space, and a whole line of the parameter plane.  It begins on the
// side where the loop arrives, or else at the maximum.
enum_QvStatus CoEdgeCutter::CutPoint() {
  const QvPtr<QvVertex> start = m_coEdge.Start(), end = m_coEdge.End();
  if (!start || !end || !(m_how.closedU || m_how.closedV)) return kStatusSevere;
  QvTStructArray<QvgVector2d> places;
  QV_RETURN_IF_FAILED(TessProjectPoint(*m_how.loop.Surface(), start->Point3d(), m_tolerance,
                                       nullptr, /*seamCrossing=*/true, places));
  const int axis = m_how.closedU ? 0 : 1;
  const QvgInterval range = m_how.domain.Range(axis);
  const bool fromMinimum =
      m_guess && stdClampWithGuessPoint((*m_guess)[axis], range.Min(), range.Max()) == range.Min();
  const auto add = [&](double at, const QvVertex& vertex) {
    QvgVector2d uv = places[0];
    uv[axis] = at;
    Points().Add(QvTessellatedPoint(0.0, uv, vertex.Point3d()));
  };
  add(fromMinimum ? range.Min() : range.Max(), *end);
  add(range.Mid(), *start);
  add(fromMinimum ? range.Max() : range.Min(), *start);
  m_cut.computed = true;
  return kStatusOk;
}

enum_QvStatus CoEdgeCutter::Run() {
  m_cut.computed = m_cut.store = m_cut.reversed = m_cut.seamUncertain = false;
  Points().ReSet();
  if (!m_how.loop.Surface()) return kStatusSevere;
  const bool hasCurve3d = m_coEdge.Curve3d() != nullptr;
  // A damaged UV curve would spoil the neighbour too.
  if (m_coEdge.CurveUV() && !(hasCurve3d && (UVCurveHasNoEnd() || UVCurveMissesEdge()))) {
    QV_RETURN_IF_FAILED(CutUVCurve());
  } else if (hasCurve3d) {
    QV_RETURN_IF_FAILED(Cut3dCurve());
  } else {
    QV_RETURN_IF_FAILED(CutPoint());
  }
  // As in stripes: a place on a seam is exactly the seam's bound in single precision.
  for (QvTessellatedPoint& point : Points()) point.SetPoint2d(point.Point2dTess());
  if (!m_keepOrder) Points().ReverseArray(0, Points().GetSize());
  m_cut.reversed = m_keepOrder != m_sameAsEdge;
  return kStatusOk;
}

// ---- UV curves at seams -------------------------------------------------------------------------

// A tolerance in the parameter plane that suits the size of the coedge.
double CoEdgeCutter::UVExtentOfPoints() const {
  QvgDomain box;
  for (const QvTessellatedPoint& point : m_cut.points) box.Set(point.Point2d(), /*extend=*/true);
  const QvgVector2d size = box.Diagonal(), whole = m_how.loop.Surface()->GetDomain().Diagonal();
  const double zero = QvgMath::ZeroTol();
  int axis = 0;
  double extent = 0.0;
  if (m_how.closedU != m_how.closedV) {
    axis = m_how.closedU ? 0 : 1;
    if (!(std::fabs(size[axis]) > zero)) axis = 1 - axis;
    extent = size[axis] * m_tolerance;
  } else {
    if (std::fabs(size.x) < zero) {
      axis = 1;
    } else if (std::fabs(size.y) < zero || size.y > size.x) {
      axis = 0;
    } else {
      axis = 1;
    }
    extent = size[axis];
  }
  const double ratio = extent / whole[axis];
  if ((ratio < 1.0 && m_tolerance <= 1e-6) || ratio < 0.0001) return m_tolerance;
  return ratio * m_tolerance;
}

void CoEdgeCutter::FixSeamUV() {
  if (Points().GetSize() < 2 || !(m_how.closedU || m_how.closedV)) return;
  const double tolerance = UVExtentOfPoints();
  if (m_how.closedU && !FixSeamUV(0, tolerance)) return;
  if (m_how.closedV) FixSeamUV(1, tolerance);
}

// Points before the first one inside the domain lie on the seam.  Those that jump to its other side
// come back.  False when there is none inside.
bool CoEdgeCutter::SnapEndToSeam(int axis, bool fromBack, double tolerance) {
  const QvgInterval range = m_how.domain.Range(axis);
  // On a thin pin all points are near the seam.
  const double near = stToleranceForPoints(Points(), m_tolerance);
  const int last = static_cast<int>(Points().GetSize()) - 1;
  const auto at = [&](int i) -> QvTessellatedPoint& { return Points()[fromBack ? last - i : i]; };
  int inside = 0;
  const auto isOnSeam = [&](const QvTessellatedPoint& point) {
    const QvgVector2d uv = point.Point2d();
    return stIsOnDomainBound(uv, axis == 0, axis == 1, m_how.domain, tolerance) &&
           stIsSeamAsNear(*m_how.loop.Surface(), m_how.domain, axis, uv, point.Point3d(), near);
  };
  while (inside <= last && isOnSeam(at(inside))) ++inside;
  if (inside > last) return false;
  for (int i = inside; i > 0; --i) {
    const double x = at(i).Point2d()[axis];
    QvgVector2d before = at(i - 1).Point2d();
    if (!(std::fabs(x - before[axis]) > 0.75 * range.Length())) continue;
    before[axis] = stdClampWithGuessPoint(x, range.Min(), range.Max());
    at(i - 1).SetPoint2d(before);
  }
  return true;
}

// Where the UV curve of the next coedge begins, brought into the domain.
bool CoEdgeCutter::FindNextPlace(int axis, double& place) const {
  const QvCoEdge* const next = m_coEdge.GetNextInLoop();
  if (!next) return false;
  const QvSense sense = next->OrientationWithLoop(), senseUV = next->OrientationUVWithLoop();
  const bool atStart = !next->CurveUV() ? sense == QvSense::kSame
                       : axis == 0      ? senseUV == QvSense::kSame
                                        : senseUV == sense;
  QvgVector2d uv;
  if (QvFailed(atStart ? next->EvaluateStartUV(uv) : next->EvaluateEndUV(uv))) return false;
  const QvgInterval range = m_how.domain.Range(axis);
  place = uv[axis];
  if (place < range.Min()) place += range.Length();
  if (place > range.Max()) place -= range.Length();
  return true;
}

// False when the coedge lies on a seam and does not move along it: then nothing more can be told.
bool CoEdgeCutter::FixSeamUV(int axis, double tolerance) {
  const double onSeam = 20.0 * tolerance;
  if (SnapEndToSeam(axis, /*fromBack=*/false, onSeam) &&
      SnapEndToSeam(axis, /*fromBack=*/true, onSeam)) {
    return true;
  }

  const int other = 1 - axis;
  const QvgInterval range = m_how.domain.Range(axis);
  const double period = range.Length();
  const double motion = Points()[Points().GetSize() / 2].Point2d()[other] -
                        Points()[0].Point2d()[other];
  if (std::fabs(motion) < TessCurrentPrecision3d()) return false;
  const bool loopForward = m_how.loop.OrientationWithSurface() == QvSense::kSame;
  const bool isAgainst = motion * (loopForward == m_keepOrder ? 1.0 : -1.0) < 0.0;
  const double side = isAgainst == (axis == 0) ? range.Min() : range.Max();

  bool isThere = false;
  if (axis == 0 && m_guess) {
    isThere = std::fabs((*m_guess)[axis] - side) < period / 2.0;
  } else {
    double next = 0.0;
    if (!FindNextPlace(axis, next)) return true;
    const double shift = next > period / 2.0 ? -period : period;
    isThere = std::fabs(next - side) < period / 2.0 || std::fabs(next + shift - side) < tolerance;
  }
  if (!isThere) return true;
  for (QvTessellatedPoint& point : Points()) {
    QvgVector2d uv = point.Point2d();
    uv[axis] = side;
    point.SetPoint2d(uv);
  }
  return true;
}

}  // namespace

enum_QvStatus GetTessellationForCoEdge(const CoEdgeCutting& how, const QvCoEdge& coEdge,
                                       const QvgVector2d* guess, CoEdgePoints& cut) {
  return CoEdgeCutter(how, coEdge, guess, cut).Run();
}

void StoreCoEdgePoints(const CoEdgeCutting& how, const QvCoEdge& coEdge, CoEdgePoints& cut,
                       const QvPtr<QvStripe>& stripe) {
  QvEdgeTessellationMap* const map = how.settings.GetEdgeTessellationMap();
  if (!map || !coEdge.Edge()) return;
  const auto turn = [&] {
    if (cut.reversed) cut.points.ReverseArray(0, cut.points.GetSize());
  };
  turn();
  map->AddEntry(coEdge.Edge(), cut.points, stripe, how.loop.Surface());
  turn();
}

void stNameStripe(const QvCoEdge& coEdge, bool isDrawn, QvEdgeTessellationMap& map,
                  QvStripe& stripe) {
  stripe.SetMustBeDrawn(isDrawn ? QvStripe::kDrawn : QvStripe::kNotDrawn);
  const int known = map.GetEdgeIndex(coEdge.Edge().Value());
  stripe.SetEdgeIndice(known >= 0 ? known : map.AddEdgeIndex(coEdge.Edge().Value()));
}
