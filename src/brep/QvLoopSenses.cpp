// QvLoop::CalculateCoEdgesOrientations and QvCoEdge::SetOrientationFromUV: which way a loop runs
// along its edges, where its file does not tell.
#include "brep/QvLoop.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

// A point of the edge, part of the way along it.  Without a curve only the ends are known.
static bool stPointOfEdge(const QvCoEdge& coEdge, double part, QvgVector3d& point) {
  if (const QvPtr<QvgCurve> curve = coEdge.Curve3d()) {
    return !QvFailed(curve->EvaluatePoint(coEdge.Edge()->GetInterval().ParameterAt(part),
                                          QvgMath::TolEvalPt(), /*onExtension=*/false, point));
  }
  const QvPtr<QvVertex> vertex = part == 0.0   ? coEdge.Start()
                                 : part == 1.0 ? coEdge.End()
                                               : nullptr;
  if (vertex) point = vertex->Point3d();
  return vertex;
}

static bool stPointOfUVCurve(const QvCoEdge& coEdge, const QvgSurface& surface, double part,
                             QvgVector3d& point) {
  const QvgBSplineCurve& curve = *coEdge.CurveUV();
  QvgVector3d uv;
  return !QvFailed(curve.EvaluatePoint(curve.GetInterval().ParameterAt(part), QvgMath::TolEvalPt(),
                                       /*onExtension=*/false, uv)) &&
         !QvFailed(surface.Evaluate({uv.x, uv.y}, 0, QvgMath::TolEvalPt(), /*onExtension=*/true,
                                    &point));
}

// Whether both curves of a coedge run the same way; unknown where one can't be evaluated.  Mostly
// the ends tell: between them a curve along a coil may be turns ahead of the other one.  But those
// of a closed edge are one point.
static QvSense stCompareCurves(const QvCoEdge& coEdge, const QvgSurface& surface) {
  constexpr double kFarther = 10.0;  // times: then the ends tell
  double same = QvgMath::TolEvalPt() * QvgMath::TolEvalPt(), opposite = same;  // of rounded ends
  bool isKnown = false;
  const auto compareAt = [&](double part) {
    QvgVector3d onEdge, along, against;
    if (!stPointOfEdge(coEdge, part, onEdge) ||
        !stPointOfUVCurve(coEdge, surface, part, along) ||
        !stPointOfUVCurve(coEdge, surface, 1.0 - part, against)) {
      return;
    }
    same += onEdge.SquareDistance(along);
    opposite += onEdge.SquareDistance(against);
    isKnown = true;
  };
  for (const double end : {0.0, 1.0}) compareAt(end);
  if (std::max(same, opposite) < kFarther * kFarther * std::min(same, opposite)) {
    for (const double between : {0.25, 0.75}) compareAt(between);
  }
  if (!isKnown) return QvSense::kUnknown;
  return same <= opposite ? QvSense::kSame : QvSense::kOpposite;
}

enum_QvStatus QvCoEdge::SetOrientationFromUV(const QvgSurface& surface) {
  m_sense = QvSense::kUnknown;
  if (!m_curveUV || !Curve3d()) return QvReported(kStatusSevere);
  const QvSense relation = stCompareCurves(*this, surface);
  if (relation == QvSense::kUnknown || m_senseUV == QvSense::kUnknown) return kStatusSevere;
  m_sense = relation == QvSense::kSame ? m_senseUV : Opposite(m_senseUV);
  return kStatusOk;
}

// How far a point is from where the loop begins or ends another coedge: from its nearer end as long
// as nobody knows which one that is.
static double stGap(const QvgVector3d& point, const QvCoEdge& other, bool toItsStart) {
  double nearest = HUGE_VAL;
  for (const bool atEnd : {false, true}) {
    const QvSense sense = other.OrientationWithLoop();
    if (sense != QvSense::kUnknown && (sense == QvSense::kSame) == (atEnd == toItsStart)) continue;
    QvgVector3d end;
    if (stPointOfEdge(other, atEnd ? 1.0 : 0.0, end)) {
      nearest = std::min(nearest, point.Distance(end));
    }
  }
  return nearest;
}

// Whether the loop runs along the edge: then it comes from its start, and goes on from its end.
static bool stRunsAlong(const QvCoEdge& coEdge, const QvCoEdge& previous, const QvCoEdge& next) {
  QvgVector3d start, end;
  if (!stPointOfEdge(coEdge, 0.0, start) || !stPointOfEdge(coEdge, 1.0, end)) return true;
  const double along = stGap(start, previous, /*toItsStart=*/false) + stGap(end, next, true);
  const double against = stGap(end, previous, /*toItsStart=*/false) + stGap(start, next, true);
  return !(against < along);
}

void QvLoop::CalculateCoEdgesOrientations() {
  const auto isOpen = [](QvSense sense) { return sense == QvSense::kUnknown; };
  // Each sense that is found helps with the next one: the other curve first, then the neighbours.
  const auto compareCurves = [&](QvCoEdge& coEdge) {
    const QvSense sense = coEdge.OrientationWithLoop(), senseUV = coEdge.OrientationUVWithLoop();
    if (!coEdge.CurveUV() || !Surface() || isOpen(sense) == isOpen(senseUV)) return;
    const bool isSame = stCompareCurves(coEdge, *Surface()) != QvSense::kOpposite;
    if (isOpen(sense)) {
      coEdge.SetOrientationWithLoop(isSame ? senseUV : Opposite(senseUV));
    } else {
      coEdge.SetOrientationUVWithLoop(isSame ? sense : Opposite(sense));
    }
  };
  for (const QvPtr<QvCoEdge>& coEdge : m_coEdges) compareCurves(*coEdge);
  const unsigned int count = m_coEdges.GetSize();
  for (unsigned int i = 0; i < count; ++i) {
    QvCoEdge& coEdge = *m_coEdges[i];
    if (!isOpen(coEdge.OrientationWithLoop())) continue;
    const bool isAlong =
        stRunsAlong(coEdge, *m_coEdges[(i + count - 1) % count], *m_coEdges[(i + 1) % count]);
    coEdge.SetOrientationWithLoop(isAlong ? QvSense::kSame : QvSense::kOpposite);
    compareCurves(coEdge);
  }
}
