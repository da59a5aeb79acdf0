#include "tessellation/brep/LoopTessellation.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "brep/QvFace.h"
#include "brep/QvTopoContext.h"
#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/LoopsInUV.h"
#include "tessellation/brep/STess3dClosedLoop.h"
#include "tessellation/brep/STess3dGapsAndSenseLoop.h"
#include "tessellation/brep/SeamJoining.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"

// Whether a face that tells this range does not go all round.  Files round its bounds.
static bool stIsLessThanTurn(const QvgInterval& told, double period) {
  return told.Length() < (1.0 - QvgMath::ZeroTolSqrt()) * period;
}

// Whether a place lies at a pole, round which a face may go a part of a turn.
static bool stIsPole(const QvgSurface& surface, const QvgVector2d& uv) {
  bool isAlongU = false, isPole = false;
  return !QvFailed(surface.IsSingularity(uv, TessCurrentPrecision3d(), isAlongU, isPole)) && isPole;
}

// How a loop runs in the parameter plane, when jumps over seams are taken out.
struct WayOfLoop {
  double twiceArea = 0.0;  // positive for one that runs anticlockwise
  QvgVector2d turns;       // the way in u and in v: 0, or whole turns round the surface
  QvgVector2d beside;      // the integrals of v along u, and of u along v
};

// A loop whose points were searched may jump over seams, and where two UV curves meet they may lie
// turns apart.  There the shorter way counts, or the one inside `part`, where that is less than a
// turn.  `periods` are 0 in the directions without a seam.
static WayOfLoop stFollow(const QvLoop& loop, const QvArrayOfStripes& cut, const QvgDomain& part,
                          const QvgVector2d& periods) {
  const bool isSearched = !loop.HasAllUVCurve();
  const QvgVector2d start = cut.Stripes()[0]->Points2d()[0];
  WayOfLoop way;
  QvgVector2d last = start;
  const auto goTo = [&](const QvgVector2d& uv, bool isJoint) {
    QvgVector2d step = uv - last;
    for (int axis = 0; axis < 2; ++axis) {
      const double period = periods[axis], middle = part.Range(axis).Mid();
      if (!(period > 0.0) || (!isSearched && !isJoint)) continue;  // a UV curve may be a whole turn
      if (stIsLessThanTurn(part.Range(axis), period)) {
        step[axis] =
            std::remainder(uv[axis] - middle, period) - std::remainder(last[axis] - middle, period);
      } else if (std::fabs(step[axis]) > period / 2.0 &&
                 !(isJoint && stIsPole(*loop.Surface(), last))) {
        step[axis] = std::remainder(step[axis], period);
      }
    }
    way.twiceArea += way.turns.x * step.y - way.turns.y * step.x;
    way.turns += step;
    way.beside += {(last.y + uv.y) / 2.0 * step.x, (last.x + uv.x) / 2.0 * step.y};
    last = uv;
  };
  for (const QvPtr<QvStripe>& stripe : cut.Stripes()) {
    const QvTStructArray<QvPoint2dTess>& points = stripe->Points2d();
    for (unsigned int i = 0; i < points.GetSize(); ++i) goTo(points[i], /*isJoint=*/i == 0);
  }
  goTo(start, /*isJoint=*/true);
  return way;
}

// Whether the loop goes round the surface.
static bool stIsRim(const WayOfLoop& way, const QvgVector2d& periods) {
  return (periods.x > 0.0 && std::fabs(way.turns.x) > periods.x / 2.0) ||
         (periods.y > 0.0 && std::fabs(way.turns.y) > periods.y / 2.0);
}

// Of two rims each has the face on the side of the other.  On a ring both sides lead there, and the
// face of a single rim may lie on either.
static void stFindSensesOfRims(const QvTArray<QvLoop*>& loops, const std::vector<WayOfLoop>& ways,
                               const QvgVector2d& periods) {
  std::vector<unsigned int> rims;
  for (unsigned int i = 0; i < ways.size(); ++i) {
    if (stIsRim(ways[i], periods)) rims.push_back(i);
  }
  const int axis = periods.x > 0.0 ? 0 : 1;
  if (rims.size() != 2 || periods[1 - axis] > 0.0) return;
  const auto height = [&](unsigned int i) { return ways[i].beside[axis] / ways[i].turns[axis]; };
  const bool isFirstBelow = height(rims[0]) < height(rims[1]);
  for (const unsigned int i : rims) {
    if (loops[i]->OrientationWithSurface() != QvSense::kUnknown) continue;
    const bool isBelow = isFirstBelow == (i == rims[0]), isForward = ways[i].turns[axis] > 0.0;
    const bool isSame = (isBelow == isForward) == (axis == 0);
    loops[i]->SetOrientationWithSurface(isSame ? QvSense::kSame : QvSense::kOpposite);
  }
}

// Finds out how the loops run of which it is not known.  The face lies to the left of its outer
// loop when that runs anticlockwise, and to the left of a hole that runs clockwise.  `outerLoop` is
// -1 when nothing tells whether there is one.
static void stFindSenses(const QvTArray<QvLoop*>& loops, int outerLoop, const QvgDomain& part,
                         const QvgVector2d& periods, QvSolidFaceTessData& record) {
  const auto isOpen = [](const QvLoop* loop) {
    return loop->OrientationWithSurface() == QvSense::kUnknown;
  };
  if (std::any_of(loops.begin(), loops.end(), isOpen)) {
    std::vector<WayOfLoop> ways;
    for (unsigned int i = 0; i < loops.GetSize(); ++i) {
      ways.push_back(stFollow(*loops[i], record.Loops()[i], part, periods));
    }
    const auto isRim = [&](const WayOfLoop& way) { return stIsRim(way, periods); };
    const bool hasRims = std::any_of(ways.begin(), ways.end(), isRim);
    stFindSensesOfRims(loops, ways, periods);
    for (unsigned int i = 0; i < loops.GetSize() && (hasRims || outerLoop >= 0); ++i) {
      if (!isOpen(loops[i]) || isRim(ways[i]) || ways[i].twiceArea == 0.0) continue;
      const bool isOuter = !hasRims && static_cast<int>(i) == outerLoop;
      const bool isSame = (ways[i].twiceArea > 0.0) == isOuter;
      loops[i]->SetOrientationWithSurface(isSame ? QvSense::kSame : QvSense::kOpposite);
    }
  }
  for (unsigned int i = 0; i < loops.GetSize(); ++i) {
    record.LoopsOrientations()[i] = loops[i]->OrientationWithSurface() == QvSense::kSame;
  }
}

// The index of the loop with the largest area.  A face may have thousands, and each area is only
// asked for once.
template <class AreaOf>
static unsigned int stFindLargest(unsigned int loops, AreaOf areaOf) {
  unsigned int largest = 0;
  double largestArea = areaOf(0);
  for (unsigned int i = 1; i < loops; ++i) {
    const double area = areaOf(i);
    if (!(area > largestArea)) continue;
    largest = i;
    largestArea = area;
  }
  return largest;
}

// The index in the record of the loop that the face knows as its outer one, or of the one that is
// found to be it; the face learns that.
static enum_QvStatus stFindOuterLoop(const QvTArray<QvLoop*>& loops, const QvgDomain& part,
                                     const QvgVector2d& periods, QvFace& face,
                                     QvSolidFaceTessData& record) {
  const int known = face.OuterLoopIndex();
  if (static_cast<unsigned int>(known) < face.Loops().GetSize()) {
    record.SetIndexOuterLoop(loops.FindElement(face.Loops()[known].Value()));
  }
  if (record.IndexOuterLoop() >= 0) return kStatusOk;
  QV_RETURN_IF_FAILED(FindOuterLoop(record));
  // One that jumps over a seam may seem to hold no other, but it is the largest.
  if (loops.GetSize() > 1 && !(periods == QvgVector2d())) {
    const auto areaOf = [&](unsigned int i) {
      return std::fabs(stFollow(*loops[i], record.Loops()[i], part, periods).twiceArea);
    };
    record.SetIndexOuterLoop(static_cast<int>(stFindLargest(loops.GetSize(), areaOf)));
  }
  int index = 0;
  while (face.Loops()[index] != loops[record.IndexOuterLoop()]) ++index;
  face.SetOuterLoopIndex(index);
  return kStatusOk;
}

// The way from a place to the same one in that turn of a thread where the outline lies around it.
// It is the turn of the outline's nearest point, whichever turn has one: the way there leads over
// no other part of the outline.
static QvgVector2d stWayIntoOutline(const QvgParam2d& turns, const QvArrayOfStripes& outline,
                                    const QvgVector2d& uv) {
  QvgVector2d way;
  double nearest = HUGE_VAL;
  for (const QvPtr<QvStripe>& stripe : outline.Stripes()) {
    const QvTStructArray<QvPoint2dTess>& points = stripe->Points2d();
    for (unsigned int i = 1; i < points.GetSize(); ++i) {
      const QvgVector2d from = points[i - 1], to = points[i], side = to - from;
      const QvgVector2d place = turns.InNearestTurn(uv, (from + to) / 2.0);
      const double length = side.lengthSqr();
      const double part = length > 0.0 ? (place - from).dot(side) / length : 0.0;
      const double distance = place.SquareDistance(from + std::clamp(part, 0.0, 1.0) * side);
      if (!(distance < nearest)) continue;
      nearest = distance;
      way = place - uv;
    }
  }
  return way;
}

// The surface of a thread has several turns, and without UV curves each loop was found in any of
// them.
static enum_QvStatus stMoveHolesIntoOutline(const QvgSurface& surface,
                                            QvSolidFaceTessData& record) {
  const QvgParam2d& turns = *surface.GetParam();
  const QvSArray<QvArrayOfStripes>& loops = record.Loops();
  const bool isThread = turns.HasSeveralTurns(0) || turns.HasSeveralTurns(1);
  if (!isThread || loops.GetSize() < 2) return kStatusOk;
  const auto areaOf = [&](unsigned int i) {
    QvSense sense = QvSense::kUnknown;
    double twiceArea = 0.0;
    GetSenseOfStripes(loops[i], sense, &twiceArea);
    return std::fabs(twiceArea);
  };
  const QvArrayOfStripes& outline = loops[stFindLargest(loops.GetSize(), areaOf)];
  // Each hole looks through the whole outline, four points of it in a step.
  const unsigned int stepsForHole = outline.GetNumberOfPoints() / 4;
  for (const QvArrayOfStripes& hole : loops) {
    if (&hole == &outline) continue;
    if (!theSearchEffort.Spend(stepsForHole)) return QvReported(kStatusSevere);
    const QvgVector2d way = stWayIntoOutline(turns, outline, hole.Stripes()[0]->Points2d()[0]);
    for (const QvPtr<QvStripe>& stripe : hole.Stripes()) {
      for (QvPoint2dTess& uv : stripe->Points2d()) uv = QvPoint2dTess(way + uv);
    }
  }
  return kStatusOk;
}

// Tells when the loops of one face have more points than the import has left.
class PointsOfLoops {
 public:
  explicit PointsOfLoops(const QvPoolOfPoints& pool)
      : m_pool(pool), m_before(pool.GetNumberOfPoints()) {}
  bool AreTooMany() const {
    return m_pool.GetNumberOfPoints() - m_before > theTessellatedPoints.left;
  }

 private:
  const QvPoolOfPoints& m_pool;
  const unsigned int m_before;
};

// For loops that are closed in the parameter plane, and in `part` of it.
static enum_QvStatus stTessellateLoopsNoGapsNoSense(QvFace& face, const QvTopoContext& context,
                                                    const QvGraphicParameters& settings,
                                                    const QvgDomain& part,
                                                    QvSolidFaceTessData& record) {
  const QvgSurface& surface = *face.Surface();
  const double tolerance = TessFromPrc() ? context.GetTolerance() : TessCurrentGranularity();
  const bool closedU = TessClosedSurface(surface, surface.GetDomain(), true, tolerance);
  const bool closedV = TessClosedSurface(surface, surface.GetDomain(), false, tolerance);
  const QvgDomain domain = face.GetUVDomain();

  const PointsOfLoops points(*record.PoolOfPoints());
  QvTArray<QvLoop*> loops;
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    if (loop->IsSingleVertexLoop()) continue;
    if (points.AreTooMany()) return QvReported(kStatusSevere);
    CoEdgeCutting how{*loop, settings, domain, closedU, closedV, context.GetTolerance()};
    how.intoDomain = !context.IsOuterLoopFirstLoop();
    QvArrayOfStripes stripes;
    QV_RETURN_IF_FAILED(stTessellateLoopNoGapsNoSense(how, *record.PoolOfPoints(), stripes));
    record.AddLoop(stripes, loop->OrientationWithSurface() == QvSense::kSame);
    loops.Add(loop.Value());
  }
  if (!face.HaveUVCurves()) QV_RETURN_IF_FAILED(stMoveHolesIntoOutline(surface, record));
  const QvgVector2d whole = surface.GetDomain().Diagonal();
  const QvgVector2d periods(closedU ? whole.x : 0.0, closedV ? whole.y : 0.0);
  QV_RETURN_IF_FAILED(stFindOuterLoop(loops, part, periods, face, record));
  // Where contexts promise the outer loop first, its index need not be right.  A face may have
  // nothing but holes, if its surface has an end and it tells no part of that.
  const bool mayBeWhole =
      (closedU || closedV) && !surface.GoesOnForEver() && part.Diagonal() == whole;
  const int outerLoop = context.IsOuterLoopFirstLoop() ? 0
                        : mayBeWhole                   ? -1
                                                       : record.IndexOuterLoop();
  stFindSenses(loops, outerLoop, part, periods, record);
  return kStatusOk;
}

enum_QvStatus stTessellateLoopNoGapsNoSense(const CoEdgeCutting& how, QvPoolOfPoints& pool,
                                            QvArrayOfStripes& stripes) {
  stripes.RemoveAll();
  if (how.loop.HasAllUVCurve()) {
    if (!QvFailed(stMakeStripesFromCoEdgeTessellation(how, pool, stripes))) return kStatusOk;
    stripes.RemoveAll();
  }
  return STess3dClosedLoop(how, pool).GetTessellation(stripes);
}

// Whether the loop keeps the face outside: it runs clockwise with the face to its left.
static bool stIsLoopOrientedAsHole(const QvArrayOfStripes& loop, bool orientation) {
  double area = 0.0;
  const QvSArray<QvPtr<QvStripe>>& stripes = loop.Stripes();
  QvgVector2d previous = stripes[stripes.GetSize() - 1]->Points2d().end()[-1];
  for (const QvPtr<QvStripe>& stripe : stripes) {
    for (const QvgVector2d uv : stripe->Points2d()) {
      area += previous.x * uv.y - uv.x * previous.y;
      previous = uv;
    }
  }
  return (area < 0.0) == orientation;
}

// Whether the loop leads along edges and back, and over points.
static bool stLeadsBack(const QvLoop& loop) {
  std::vector<std::pair<const QvEdge*, const QvCoEdge*>> sides;
  for (const QvPtr<QvCoEdge>& side : loop.CoEdges()) {
    if (side->CurveUV()) return false;  // it tells on which side of a seam it runs
    sides.emplace_back(side->Edge(), side);
  }
  std::sort(sides.begin(), sides.end());
  for (std::size_t i = 0; i < sides.size(); ++i) {
    if (i + 1 < sides.size() && sides[i].first == sides[i + 1].first) {
      ++i;
    } else if (!sides[i].second->IsPoint()) {
      return false;
    }
  }
  return true;
}

// Whether the surface ends nowhere, as balls and rings do: each of its sides is a seam or a pole.
static bool stHasNoBorder(const QvgSurface& surface) {
  if (surface.IsKindOf(kTypeGeomSphere) || surface.IsKindOf(kTypeGeomTorus)) return true;
  const QvgDomain domain = surface.GetDomain();
  for (int axis = 0; axis < 2; ++axis) {
    if (surface.IsClosed(/*inU=*/axis == 0)) continue;
    for (const QvgVector2d& corner : {domain.Min(), domain.Max()}) {
      QvgVector2d side = (domain.Min() + domain.Max()) / 2.0;
      side[axis] = corner[axis];
      bool isAlongU = false, isPole = false;
      surface.IsSingularity(side, 1e-8, isAlongU, isPole);
      if (!isPole || isAlongU != (axis == 1)) return false;
    }
  }
  return true;
}

bool BoundsNothing(const QvgSurface& surface, const QvLoop& loop) {
  if (loop.IsSingleVertexLoop()) return true;
  if (loop.IsKindOf(kTypeOuterLoop)) {
    return std::all_of(loop.CoEdges().begin(), loop.CoEdges().end(),
                       [](const QvPtr<QvCoEdge>& side) { return side->GetNeigh() != nullptr; });
  }
  return loop.CoEdges().GetSize() > 0 && stLeadsBack(loop) && stHasNoBorder(surface);
}

// Whether the loop follows a seam there and back: then its line is drawn, and nothing else.
static bool stIsOnlySeam(const QvgSurface& surface, const QvLoop& loop) {
  return loop.IsVisible() && !loop.IsSingleVertexLoop() && BoundsNothing(surface, loop);
}

// For a face that goes round its surface, in the directions that are closed.
static enum_QvStatus stTessellateLoopsGapsAndSense(QvFace& face, const QvTopoContext& context,
                                                   const QvGraphicParameters& settings,
                                                   const bool closed[2],
                                                   QvPtr<QvSolidFaceTessData>& record) {
  const QvgSurface& surface = *face.Surface();
  const QvgDomain domain = TessDomainOf(face, closed);
  const QvPtr<QvPoolOfPoints> pool = record->PoolOfPoints();
  QvSArray<QvArrayOfStripes> cut, unique, seams;
  QvTArray<bool> orientations, crossed;
  // A face may have nothing but holes, and otherwise cover its whole surface, if that has an end.
  bool onlyHoles = !surface.GoesOnForEver();
  const PointsOfLoops points(*pool);
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    if (points.AreTooMany()) return QvReported(kStatusSevere);
    // The senses of faces are found from it, too; and the mesher asks the first, maybe a tip.
    if (loop->OrientationWithSurface() == QvSense::kUnknown) {
      loop->SetOrientationWithSurface(QvSense::kSame);
    }
    const bool isSeam = stIsOnlySeam(surface, *loop);
    if (loop->CoEdges().GetSize() == 0 || (!isSeam && BoundsNothing(surface, *loop))) continue;
    CoEdgeCutting how{*loop, settings, domain, closed[0], closed[1], context.GetTolerance()};
    how.intoDomain = true;
    how.seamTreatment = true;
    STess3dGapsAndSenseLoop cutter(how, *pool);
    QvArrayOfStripes stripes, uniqueStripes;
    const enum_QvStatus status = cutter.GetTessellation(stripes, uniqueStripes);
    if (isSeam) {
      if (!QvFailed(status)) seams.Add(uniqueStripes);
      continue;
    }
    QV_RETURN_IF_FAILED(status);
    const bool orientation = loop->OrientationWithSurface() == QvSense::kSame;
    cut.Add(stripes);
    unique.Add(uniqueStripes);
    orientations.Add(orientation);
    crossed.Add(cutter.IsSeamCrossed());
    onlyHoles = onlyHoles && stIsLoopOrientedAsHole(stripes, orientation);
  }
  if (cut.GetSize() == 0) return QvReported(kStatusSevere);

  const bool isCrossed = crossed.FindElement(true) >= 0;
  const QvPtr<QvSolidFaceTessDataLClosed> round =
      isCrossed || onlyHoles ? new QvSolidFaceTessDataLClosed(pool) : nullptr;
  if (round) record = round.Value();
  for (unsigned int i = 0; i < cut.GetSize(); ++i) {
    record->AddLoop(cut[i], orientations[i]);
    if (isCrossed || seams.GetSize() > 0) record->AddUniquePointsLoop(unique[i]);
  }
  for (const QvArrayOfStripes& seam : seams) record->AddUniquePointsLoop(seam);
  if (round) return CalculateFromLoops(face, closed, settings, crossed, *round);
  for (const QvArrayOfStripes& loop : cut) {
    QV_RETURN_IF_FAILED(stCloseLoopStripesIn2d(surface, settings, loop));
  }
  return FindOuterLoop(*record);
}

static bool stHasOpenSense(const QvFace& face) {
  return std::any_of(face.Loops().begin(), face.Loops().end(), [](const QvPtr<QvLoop>& loop) {
    return loop->OrientationWithSurface() == QvSense::kUnknown;
  });
}

// Whether the loops of a face on a closed surface may run round it.  Where files put outer loops
// first, their faces are split along seams, unless they say otherwise.  A loop that tells its sense
// is at home on both roads; a pole without a curve, or a seam that leads there and back, on this
// one alone.
static bool stMayGoRound(const QvFace& face, const QvTopoContext& context) {
  if (!context.IsOuterLoopFirstLoop() || context.IsNotSplit() || !stHasOpenSense(face)) return true;
  const auto isPole = [](const QvPtr<QvCoEdge>& coEdge) {
    return !coEdge->Curve3d() && !coEdge->CurveUV();
  };
  const auto& loops = face.Loops();
  return std::any_of(loops.begin(), loops.end(), [&](const QvPtr<QvLoop>& loop) {
    return !loop->IsSingleVertexLoop() &&
           (std::any_of(loop->CoEdges().begin(), loop->CoEdges().end(), isPole) ||
            stIsOnlySeam(*face.Surface(), *loop));
  });
}

// Whether the face tells a part of its surface that goes all round in no direction.  Then none of
// its loops does, and its outline runs round this part, never round the rest.
static bool stTellsPatch(const QvFace& face, const bool closed[2]) {
  const QvgDomain told = face.GetUVDomain(), whole = face.Surface()->GetDomain();
  const auto goesRound = [&](int axis) {
    return closed[axis] && !stIsLessThanTurn(told.Range(axis), whole.Range(axis).Length());
  };
  return (closed[0] || closed[1]) && !goesRound(0) && !goesRound(1);
}

// Whether the UV curves of a loop lie turns apart that would close it if they were brought together.
static bool stJumpsTurns(const QvLoop& loop, const bool closed[2]) {
  if (!closed[0] && !closed[1]) return false;
  const QvgSurface& surface = *loop.Surface();
  const QvgVector2d periods = surface.GetDomain().Diagonal();
  const auto isTurn = [&](const QvgVector2d& way) {
    return (closed[0] && std::fabs(way.x) > periods.x / 2.0) ||
           (closed[1] && std::fabs(way.y) > periods.y / 2.0);
  };
  bool jumps = false;
  QvgVector2d whole;
  for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
    QvgVector2d start, end, next;
    if (QvFailed(coEdge->EvaluateStartUV(start)) || QvFailed(coEdge->EvaluateEndUV(end)) ||
        QvFailed(coEdge->GetNextInLoop()->EvaluateStartUV(next))) {
      return false;
    }
    whole += end - start;
    jumps = jumps || (isTurn(next - end) && !stIsPole(surface, end));
  }
  return jumps && !isTurn(whole);
}

// Whether a face with open senses has to know them before it is cut.  An outline that jumps over
// seams may as well be that of all the rest, and what decides is the part that the face tells, a
// second rim, or the promise of the outer loop.
static bool stMustKnowSenses(const QvFace& face, const QvTopoContext& context,
                             const bool closed[2]) {
  if (stMayGoRound(face, context)) return closed[0] != closed[1] || stTellsPatch(face, closed);
  if (closed[0] && closed[1] && !face.HaveUVCurves()) return true;
  const auto& loops = face.Loops();
  return std::any_of(loops.begin(), loops.end(),
                     [closed](const QvPtr<QvLoop>& loop) { return stJumpsTurns(*loop, closed); });
}

// Finds out how the loops run before the face is cut, beside the edges that its neighbours will
// know.
static void stFindSensesAside(QvFace& face, const QvTopoContext& context,
                              const QvGraphicParameters& settings, const QvgDomain& part) {
  QvGraphicParameters aside = settings;
  aside.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  const QvPtr<QvSolidFaceTessData> found = new QvSolidFaceTessData(new QvPoolOfPoints);
  stTessellateLoopsNoGapsNoSense(face, context, aside, part, *found);
}

enum_QvStatus TessellateLoops(QvFace& face, const QvTopoContext& context,
                              const QvGraphicParameters& settings,
                              QvPtr<QvSolidFaceTessData>& record) {
  const QvgSurface& surface = *face.Surface();
  // A seam may be no more precise than its ends are.  Where these don't tell, as in all compact
  // bodies, some surfaces close a few tolerances apart.
  const double ofEnds = MaxVertexTolerance(face, 0.0);
  const double tolerance = std::max(ofEnds, (ofEnds > 0.0 ? 1.0 : 4.0) * context.GetTolerance());
  const bool closed[] = {TessClosedSurface(surface, surface.GetDomain(), true, tolerance),
                         TessClosedSurface(surface, surface.GetDomain(), false, tolerance)};
  if (stHasOpenSense(face) && stMustKnowSenses(face, context, closed)) {
    stFindSensesAside(face, context, settings,
                      stMayGoRound(face, context) && stTellsPatch(face, closed)
                          ? face.GetUVDomain()
                          : surface.GetDomain());
  }
  // The loops may have learned by now how they run, and one that knows is at home on both roads.
  if ((closed[0] || closed[1]) && stMayGoRound(face, context)) {
    return stTessellateLoopsGapsAndSense(face, context, settings, closed, record);
  }
  return stTessellateLoopsNoGapsNoSense(face, context, settings, surface.GetDomain(), *record);
}
