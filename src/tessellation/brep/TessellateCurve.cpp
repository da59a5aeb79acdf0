#include "tessellation/brep/TessellateCurve.h"

#include <algorithm>
#include <cfloat>
#include <utility>
#include <vector>

#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgSurfaceBreaks.h"
#include "tessellation/brep/EdgePlaces.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/data/QvGraphicParameters.h"

using stPoints = QvTStructArray<QvTessellatedPoint>;

// ---- Is a piece fine enough? --------------------------------------------------------------------

static QvgVector3d stUnit(QvgVector3d v) {
  v.normalize();  // without length it stays zero, and stands at a right angle to everything
  return v;
}

static double stAngleOfUnitVectors(const QvgVector3d& a, const QvgVector3d& b) {
  const double cosine = a.dot(b);
  return std::acos(cosine > 1.0 - 1e-12 ? 1.0 : cosine < -1.0 + 1e-12 ? -1.0 : cosine);
}

// Whether `middle` lies within `height` of the chord from `start` to `end`.
static bool stIsChordHeightSatisfied(const QvgVector3d& start, const QvgVector3d& middle,
                                     const QvgVector3d& end, double height) {
  const double granularity = TessCurrentGranularity();
  const QvgVector3d center = (start + end) * 0.5;
  const QvgVector3d toStart = start - center, toMiddle = middle - center;
  const double distance = toMiddle.length();
  if (distance < granularity || toStart.length() < granularity) return true;
  return std::sin(stAngleOfUnitVectors(stUnit(toStart), stUnit(toMiddle))) * distance <= height;
}

// Whether the way over `middle` turns by at most `degrees` there.
static bool stIsAngleSatisfied(const QvgVector3d& start, const QvgVector3d& middle,
                               const QvgVector3d& end, double degrees) {
  const double granularity = TessCurrentGranularity();
  const QvgVector3d first = middle - start, second = end - middle;
  if (first.length() <= granularity || second.length() <= granularity) return true;
  if (first.dot(second) < 0.0) return false;
  return stAngleOfUnitVectors(stUnit(second), stUnit(first)) * (180.0 / QvgMath::Pi()) <= degrees;
}

// Half way between two arms, by their directions and by their lengths.
static QvgVector3d stHalfTurn(const QvgVector3d& a, const QvgVector3d& b) {
  return stUnit(stUnit(a) + stUnit(b)) * ((a.length() + b.length()) / 2.0);
}

// Whether the surface round the axis, half way from `start` to `end` in its parameters, is farther
// than `height` from the chord.
static bool stGoesRound(const TurnAxis& axis, const QvgVector3d& start, const QvgVector3d& end,
                        double height) {
  const QvgVector3d a = start - axis.point, b = end - axis.point, chord = end - start;
  const double alongA = a.dot(axis.direction), alongB = b.dot(axis.direction);
  const QvgVector3d armA = a - axis.direction * alongA, armB = b - axis.direction * alongB;
  const double radiusA = armA.length(), radiusB = armB.length();
  // The tip itself lies on every line that leads to it.
  if (std::min(radiusA, radiusB) <= TessCurrentGranularity()) return false;

  // In the half-plane that turns about the axis, a tube turns about its own middle.
  const QvgVector3d tube(axis.tubeAt, 0.0, 0.0);
  const QvgVector3d fromA = QvgVector3d(radiusA, alongA, 0.0) - tube;
  const QvgVector3d fromB = QvgVector3d(radiusB, alongB, 0.0) - tube;
  const QvgVector3d half =
      tube + (axis.tubeAt > 0.0 ? stHalfTurn(fromA, fromB) : (fromA + fromB) * 0.5);
  const QvgVector3d middle =
      stUnit(stUnit(armA) + stUnit(armB)) * half.x + axis.direction * half.y;
  return ((middle - a) * chord).length() > height * chord.length();
}

// ---- Subdivision --------------------------------------------------------------------------------

namespace {

enum class ESplitStatus : unsigned char {
  kSplit,  // halve it without a test
  kFinal,
  kTest,
};

// From one point to the next.
struct Piece {
  double length;  // in the parameter; negative where the curve is run through backwards
  ESplitStatus status;
};

// Kept for the next curve: most are short, and would take longer to get their memory than to be
// cut.  What long ones had goes back.
constexpr std::size_t kMostSparePieces = 10000;
struct SpareLists {
  std::vector<Piece> pieces;
  std::vector<QvTessellatedPoint> middles;
  QvgBreaks breaks;
};
SpareLists s_spare;

/// Cuts one curve.  `Evaluate` is called with a parameter and the point to fill.
template <class Evaluate>
class Subdivision {
 public:
  Subdivision(const QvGraphicParameters& settings, Evaluate evaluate, stPoints& points,
              const TurnAxes& axes = {})
      : m_chordHeight(settings.ChordHeight()),
        m_angle(settings.AngleToleranceDeg()),
        m_axes(axes),
        m_evaluate(evaluate),
        m_points(points),
        m_lists(std::move(s_spare)) {
    m_points.ReSet();
    m_lists.pieces.clear();
  }
  ~Subdivision() {
    if (m_lists.pieces.capacity() <= kMostSparePieces) s_spare = std::move(m_lists);
  }

  enum_QvStatus AddEnds(double start, double end) {
    QvTessellatedPoint point;
    QV_RETURN_IF_FAILED(PointAt(start, point));
    m_points.Add(point);
    QV_RETURN_IF_FAILED(PointAt(end, point));
    m_points.Add(point);
    m_lists.pieces.push_back({end - start, ESplitStatus::kTest});
    return kStatusOk;
  }

  unsigned int PieceCount() const { return static_cast<unsigned int>(m_lists.pieces.size()); }

  /// A point on every kink.  `findBreaks` fills the two lists, which also tell where pieces are
  /// looked at.
  template <class FindBreaks>
  void CutAtKinks(FindBreaks findBreaks) {
    QvgBreaks& breaks = m_lists.breaks;
    breaks.all.ReSet();
    breaks.kinks.ReSet();
    const double start = m_points.begin()->Param(), end = m_points.end()[-1].Param();
    const bool forward = end > start;
    findBreaks(QvgInterval(std::min(start, end), std::max(start, end)), breaks);
    const unsigned int count = breaks.kinks.GetSize();
    for (unsigned int i = 0; i < count; ++i) {
      const double t = breaks.kinks[forward ? i : count - 1 - i];
      if (std::min(start, end) < t && t < std::max(start, end)) CutLastPiece(t, /*testIt=*/false);
    }
  }

  /// Equal pieces to begin with: the middle of a whole turn would say nothing.  False when all
  /// points are the same.
  bool CutEvenly(int count) {
    const double start = m_points.begin()->Param();
    const double step = (m_points.end()[-1].Param() - start) / count;
    for (int i = 1; i < count; ++i) {
      if (!CutLastPiece(start + i * step, /*testIt=*/true)) return false;
    }
    return true;
  }
  /// The same, but each new point is tested between its two neighbours.
  void CutEvenlyThenTest(int count) {
    const double start = m_points.begin()->Param();
    const double step = (m_points.end()[-1].Param() - start) / count;
    for (int i = 1; i < count; ++i) CutLastPiece(start + i * step, /*testIt=*/false);
    for (unsigned int i = 1; i + 1 < m_points.GetSize(); ++i) {
      const QvTessellatedPoint* const point = m_points.begin() + i;
      if (IsFine(point[-1], point[0], point[1])) continue;
      m_lists.pieces[i - 1].status = m_lists.pieces[i].status = ESplitStatus::kSplit;
    }
  }
  /// A line about a pole is one point, but needs places between its ends where it passes a seam:
  /// the shorter way between these is another one, and a whole turn ends where it began.
  void KeepTurn() {
    const QvgVector2d start = m_points[0].Point2d(), end = m_points[1].Point2d();
    QvTessellatedPoint middle;
    if (!QvFailed(PointAt((m_points[0].Param() + m_points[1].Param()) / 2.0, middle)) &&
        middle.Point2d().Distance((start + end) / 2.0) > start.Distance(end) / 2.0) {
      CutEvenlyThenTest(3);
    }
  }

  /// Halves pieces until all are fine.  A last look near the start finds a curve that leaves it in
  /// another direction than its pieces do; `mostPoints` limits it to short results.
  enum_QvStatus Refine(unsigned int mostPoints = 0xFFFFFFFF) {
    int checks = 0;
    while (PieceCount() < kMostPieces) {
      bool hasSplit = false;
      QV_RETURN_IF_FAILED(SplitOnce(hasSplit));
      if (IsDegenerate()) return kStatusOk;
      if (hasSplit) continue;

      bool isDone = m_hasFailed || checks == 2 || m_points.GetSize() > mostPoints;
      if (!isDone) QV_RETURN_IF_FAILED(LeavesStraight(isDone));
      if (isDone) {
        DropNeedlessMiddle();
        return kStatusOk;
      }
      ++checks;
      for (Piece& piece : m_lists.pieces) piece.status = ESplitStatus::kSplit;
    }
    return kStatusOk;
  }

 private:
  static constexpr unsigned int kMostPieces = 50000;  // in a pass that begins

  // Points are stored in single precision, and what does not fit there spoils the whole mesh.
  enum_QvStatus PointAt(double t, QvTessellatedPoint& point) {
    QV_RETURN_IF_FAILED(m_evaluate(t, point));
    for (int i = 0; i < 3; ++i) {
      if (!(std::fabs(point.Point3d()[i]) <= FLT_MAX)) return kStatusSevere;
    }
    point.SetParam(t);
    point.SetIndexInPool(-1);
    return kStatusOk;
  }

  bool IsFine(const QvTessellatedPoint& start, const QvTessellatedPoint& middle,
              const QvTessellatedPoint& end) const {
    const QvgVector3d &a = start.Point3d(), &m = middle.Point3d(), &b = end.Point3d();
    return stIsAngleSatisfied(a, m, b, m_angle / 2.0) &&
           stIsChordHeightSatisfied(a, m, b, m_chordHeight) && !GoesRound(a, b);
  }
  // Twice the height, which faces may be off in their middle.
  bool GoesRound(const QvgVector3d& start, const QvgVector3d& end) const {
    return std::any_of(m_axes.begin(), m_axes.end(), [&](const TurnAxis& axis) {
      return stGoesRound(axis, start, end, 2.0 * m_chordHeight);
    });
  }

  static bool AreSame(const QvTessellatedPoint& a, const QvTessellatedPoint& b) {
    return a.Point3d().Distance(b.Point3d()) < TessNearest();
  }

  // Puts a point into the last piece.  One that can't be evaluated is left out.  False when the new
  // point, the first one and the second are the same.
  bool CutLastPiece(double t, bool testIt) {
    QvTessellatedPoint point;
    if (QvFailed(PointAt(t, point))) {
      m_hasFailed = true;
      return true;
    }
    const QvTessellatedPoint end = m_points.end()[-1], before = m_points.end()[-2];
    if (testIt && AreSame(point, m_points[0]) && AreSame(m_points[0], m_points[1])) return false;
    const bool isFine = !testIt || IsFine(before, point, end);
    m_lists.pieces.back() = {t - before.Param(),
                             isFine ? ESplitStatus::kTest : ESplitStatus::kSplit};
    m_lists.pieces.push_back({end.Param() - t, ESplitStatus::kTest});
    m_points.end()[-1] = point;
    m_points.Add(end);
    return true;
  }

  // A bent curve may leave its chord, and be back half way: then it is too far off elsewhere.  One
  // that turns evenly may be back at all even parts of a piece; one that may bend sharply, wherever
  // it has not done so.
  bool ArePartsFine(const QvTessellatedPoint* start, double length) {
    const QvgVector3d& from = start[0].Point3d();
    const QvgVector3d chord = start[1].Point3d() - from;
    const double most = m_chordHeight * m_chordHeight * chord.lengthSqr();
    const auto isNear = [&](double t) {
      QvTessellatedPoint point;
      return QvFailed(PointAt(t, point)) ||
             ((point.Point3d() - from) * chord).lengthSqr() <= most;
    };
    const double begin = start->Param();
    if (!isNear(begin + 0.2137 * length) || !isNear(begin + 0.6419 * length)) return false;

    const QvTArray<double>& breaks = m_lists.breaks.all;
    const double min = std::min(begin, begin + length), max = std::max(begin, begin + length);
    const double* next = std::upper_bound(breaks.begin(), breaks.end(), min);
    if (next == breaks.end() || *next >= max) return true;
    for (double last = min; last < max; ++next) {
      const double end = next == breaks.end() ? max : std::min(*next, max);
      if (!isNear((last + end) / 2.0)) return false;
      last = end;
      if (next == breaks.end()) break;
    }
    return true;
  }

  // One pass: every piece that is not fine gets a point in its middle.
  enum_QvStatus SplitOnce(bool& hasSplit) {
    m_lists.middles.clear();
    for (unsigned int i = 0; i < PieceCount(); ++i) {
      Piece& piece = m_lists.pieces[i];
      if (piece.status == ESplitStatus::kFinal) continue;
      const QvTessellatedPoint* const start = m_points.begin() + i;
      const double half = start->Param() + piece.length / 2.0;
      if (half == start[0].Param() || half == start[1].Param()) {  // a jump, as short as can be
        piece.status = ESplitStatus::kFinal;
        continue;
      }
      QvTessellatedPoint middle;
      if (QvFailed(PointAt(half, middle))) return kStatusSevere;
      if (piece.status == ESplitStatus::kTest && IsFine(start[0], middle, start[1]) &&
          ArePartsFine(start, piece.length)) {
        piece.status = ESplitStatus::kFinal;
      } else {
        piece.status = ESplitStatus::kSplit;
        m_lists.middles.push_back(middle);
      }
    }
    hasSplit = !m_lists.middles.empty();
    if (hasSplit) InsertMiddles();
    return kStatusOk;
  }

  // In place, from the back on: what moves finds its new room free.
  void InsertMiddles() {
    std::vector<Piece>& pieces = m_lists.pieces;
    std::size_t from = pieces.size(), to = from + m_lists.middles.size();
    pieces.resize(to);
    m_points.SetSize(static_cast<int>(to) + 1);
    QvTessellatedPoint* const points = m_points.begin();
    points[to] = points[from];
    for (auto middle = m_lists.middles.end(); from-- > 0;) {
      Piece piece = pieces[from];
      if (piece.status == ESplitStatus::kSplit) {
        piece = {piece.length / 2.0, ESplitStatus::kTest};
        pieces[--to] = piece;
        points[to] = *--middle;
      }
      pieces[--to] = piece;
      points[to] = points[from];
    }
  }

  // Whether the curve leaves its start in the direction of its first piece.
  enum_QvStatus LeavesStraight(bool& isStraight) {
    const QvTessellatedPoint* const first = m_points.begin();
    QvTessellatedPoint near;
    QV_RETURN_IF_FAILED(PointAt(first->Param() + m_lists.pieces[0].length / 50.0, near));
    isStraight =
        stIsAngleSatisfied(first[0].Point3d(), near.Point3d(), first[1].Point3d(), m_angle);
    return kStatusOk;
  }

  // A straight line needs no point in its middle, where it was cut to see whether it is one.  The
  // place on the surface must be in the middle too.
  void DropNeedlessMiddle() {
    if (m_points.GetSize() != 3) return;
    const QvTessellatedPoint &a = m_points[0], &m = m_points[1], &b = m_points[2];
    constexpr double kTolerance = 1e-9;
    const QvgVector3d middle = (a.Point3d() + b.Point3d()) * 0.5;
    const QvgVector2d place = (a.Point2d() + b.Point2d()) * 0.5;
    if (m.Point3d().Distance(middle) > kTolerance * a.Point3d().Distance(b.Point3d()) ||
        m.Point2d().Distance(place) > 1e-6 * a.Point2d().Distance(b.Point2d()) ||
        GoesRound(a.Point3d(), b.Point3d())) {
      return;
    }
    m_points[1] = b;
    m_points.SetSize(2);
  }

  // Whether all points are the same.
  bool IsDegenerate() const {
    const double tolerance = QvgMath::ZeroTol();
    const QvTessellatedPoint* const last = m_points.end() - 1;
    if (!(m_points.begin()->Point3d().Distance(last->Point3d()) < tolerance)) return false;
    for (const QvTessellatedPoint* point = m_points.begin(); point != last; ++point) {
      if (!(point[0].Point3d().Distance(point[1].Point3d()) < tolerance)) return false;
    }
    return true;
  }

  double m_chordHeight;
  double m_angle;
  const TurnAxes m_axes;
  Evaluate m_evaluate;
  stPoints& m_points;
  SpareLists m_lists;
  bool m_hasFailed = false;
};

}  // namespace

// ---- Where a curve bends sharply ----------------------------------------------------------------

// Of a surface, along one of its parameters.  Places have single precision: a bound of the surface
// may seem to lie inside.
static void stFindBreaks(const QvgSurface& surface, int axis, const QvgInterval& range,
                         QvgBreaks& breaks) {
  const double rounding = 0x1p-21 * std::max(std::fabs(range.Min()), std::fabs(range.Max()));
  QvgFindBreaks(surface, axis, {range.Min() + rounding, range.Max() - rounding}, breaks);
}

// ---- Curves -------------------------------------------------------------------------------------

// Whether the curve, on a surface if one is given, is made of straight lines between its knots.
static bool stIsStraight(const QvgCurve& curve, const QvgSurface* surface) {
  const auto* spline = QvCast<QvgBSplineCurve>(&curve);
  if (!spline || spline->GetDegree() > 1) return false;
  const auto* patch = QvCast<QvgBSplineSurface>(surface);
  return !surface || QvCast<QvgPlane>(surface) ||
         (patch && patch->GetDegree(true) <= 1 && patch->GetDegree(false) <= 1);
}

// Whether a UV curve leads straight to its end.  Some writers give lines a higher degree.
static bool stIsLine(const QvgCurve& curve) {
  if (QvCast<QvgLine>(&curve)) return true;
  const auto* const spline = QvCast<QvgBSplineCurve>(&curve);
  QvTStructArray<QvgVector3d> poles;
  if (!spline || QvFailed(spline->GetCtrlPt(poles)) || poles.GetSize() < 2) return false;
  const QvgVector3d start = poles[0], way = poles.end()[-1] - start;
  return way.lengthSqr() > 0.0 && std::all_of(poles.begin(), poles.end(), [&](const auto& pole) {
    return ((pole - start) * way).length() <= QvgMath::ZeroTolSqrt() * way.lengthSqr();
  });
}

template <class Evaluate>
static enum_QvStatus stSubdivideCurve(const QvgCurve& curve, const QvgInterval& interval,
                                      const QvgSurface* surface,
                                      const QvGraphicParameters& settings, Evaluate evaluate,
                                      stPoints& points, const TurnAxes& axes) {
  Subdivision<Evaluate> subdivision(settings, evaluate, points, axes);
  QV_RETURN_IF_FAILED(subdivision.AddEnds(interval.Min(), interval.Max()));
  subdivision.CutAtKinks([&](const QvgInterval& range, QvgBreaks& breaks) {
    curve.GetBreaks(range, /*kinksOnly=*/false, breaks.all);
    curve.GetBreaks(range, /*kinksOnly=*/true, breaks.kinks);
    // A straight line in the parameter plane is as bent as the surface.
    if (surface && breaks.all.GetSize() == 0 && stIsLine(curve)) {
      QvgFindBreaksAlong(*surface, curve, range, breaks);
    }
  });
  if (subdivision.PieceCount() == 1 && !stIsStraight(curve, surface)) {
    if (!surface && QvCast<QvgLine>(&curve)) return kStatusOk;
    if (!subdivision.CutEvenly(curve.IsClosed() ? 4 : 2)) {
      subdivision.KeepTurn();
      return kStatusOk;
    }
  }
  return subdivision.Refine();
}

enum_QvStatus TessellateCurve(const QvgCurve* curve, const QvgInterval* interval,
                              const QvGraphicParameters& settings, stPoints& points,
                              const TurnAxes& axes) {
  if (!curve) return kStatusSevere;
  const bool knowsPlaces = stKnowsPlaces(*curve);
  const auto evaluate = [=](double t, QvTessellatedPoint& point) {
    QvgVector3d place;
    const enum_QvStatus status =
        curve->EvaluatePoint(t, QvgMath::TolEvalPt(), /*onExtension=*/false, place);
    point.SetPoint3d(place);
    if (knowsPlaces) stKeepPlaces(*curve, point);
    return status;
  };
  return stSubdivideCurve(*curve, interval ? *interval : curve->GetInterval(), nullptr, settings,
                          evaluate, points, axes);
}

enum_QvStatus OutputTessellatedArraysFromUV(const QvgSurface* surface, const QvgDomain& domain,
                                            bool closedU, bool closedV, const QvgCurve& curve,
                                            const QvGraphicParameters& settings, bool intoDomain,
                                            stPoints& points, const TurnAxes& axes,
                                            const UVCurveError& error) {
  if (!surface) return kStatusSevere;
  const bool hasSeam = closedU || closedV, clamp = intoDomain && hasSeam;
  const CurveAtSeams seams(*surface, domain, closedU, closedV, curve, error);
  const auto evaluate = [&](double t, QvTessellatedPoint& point) {
    QvgVector3d place;
    if (QvFailed(curve.EvaluatePoint(t, QvgMath::TolEvalPt(), /*onExtension=*/false, place))) {
      return kStatusSevere;
    }
    QvgVector2d uv(place.x, place.y);
    if (hasSeam) seams.CorrectAlong(uv);
    if (clamp && QvFailed(MyClampPoint2d(uv, domain, closedU, closedV))) return kStatusSevere;
    if (QvFailed(surface->EvaluatePoint(uv, place))) return kStatusSevere;
    point.SetPoint3d(place);
    point.SetPoint2d(QvPoint2dTess(uv));
    return kStatusOk;
  };
  QV_RETURN_IF_FAILED(stSubdivideCurve(curve, curve.GetInterval(), surface, settings, evaluate,
                                       points, axes));
  for (QvTessellatedPoint* const end : {points.begin(), points.end() - 1}) {
    if (!hasSeam) break;
    QvgVector2d uv = end->Point2d();
    seams.Correct(end->Param(), uv);
    end->SetPoint2d(QvPoint2dTess(uv));
  }
  return kStatusOk;
}

// ---- Lines of constant u or v -------------------------------------------------------------------

enum_QvStatus CurveTesselateIsoUVArrays(const QvgSurface& surface, const QvgDomain* domain,
                                        const QvPoint2dTess& from, const QvPoint2dTess& to,
                                        const QvGraphicParameters& settings, stPoints& points) {
  const QvgDomain whole = surface.GetDomain(), used = domain ? *domain : whole;
  const bool alongU = !(std::fabs(to.v - from.v) > std::fabs(to.u - from.u));
  const double start = alongU ? from.u : from.v, end = alongU ? to.u : to.v;
  const auto evaluate = [&](double t, QvTessellatedPoint& point) {
    QvPoint2dTess uv = t == end ? to : from;  // the other coordinate of the end may be its own
    (alongU ? uv.u : uv.v) = static_cast<float>(t);
    QvgVector3d place;
    const QvgVector2d inside = domain ? domain->ClosestPoint(uv) : QvgVector2d(uv);
    const enum_QvStatus status = surface.EvaluatePoint(stPlaceOnSurface(surface, inside), place);
    point.SetPoint3d(place);
    point.SetPoint2d(uv);
    return status;
  };

  Subdivision<decltype(evaluate)> subdivision(settings, evaluate, points);
  QV_RETURN_IF_FAILED(subdivision.AddEnds(start, end));
  if (QvgMath::IsZero(to.u - from.u) && QvgMath::IsZero(to.v - from.v)) return kStatusOk;

  const auto* patch = QvCast<QvgBSplineSurface>(&surface);
  subdivision.CutAtKinks([&](const QvgInterval& range, QvgBreaks& breaks) {
    stFindBreaks(surface, alongU ? 0 : 1, range, breaks);
  });
  const bool isStraight = QvCast<QvgPlane>(&surface) ||
                          (patch && patch->GetDegree(true) <= 1 && patch->GetDegree(false) <= 1);
  if (subdivision.PieceCount() == 1 && !isStraight) {
    const QvgInterval own = whole.Range(alongU ? 0 : 1), given = used.Range(alongU ? 0 : 1);
    const bool isWhole =
        QvgMath::IsZero(own.Min() - given.Min()) && QvgMath::IsZero(own.Max() - given.Max());
    subdivision.CutEvenlyThenTest(isWhole && surface.IsClosed(alongU) ? 4 : 2);
  }
  return subdivision.Refine(/*mostPoints=*/6);
}

// ---- Places in a domain -------------------------------------------------------------------------

// Into [min, max].  By steps of one period, so that a value a few periods away is rounded as in
// single steps; one that is farther away takes all but the last steps at once.
static void stBringIn(double min, double max, bool wrap, double& x) {
  if (!wrap) {
    // The bounds of an endless surface are numbers, too, and long parts lie beyond them.
    constexpr double kNearlyInfinite = QvgMath::NearlyInfinite();
    if (min <= -kNearlyInfinite) min = std::min(min, x);
    if (max >= kNearlyInfinite) max = std::max(max, x);
    x = QvgInterval(min, max).ClosestPoint(x);
    return;
  }
  const double period = max - min;
  const double away = x < min ? (min - x) / period : (x - max) / period;
  if (away > 8.0) x += (x < min ? period : -period) * (std::floor(away) - 1.0);
  for (int i = 0; i < 16 && x < min; ++i) x += period;
  for (int i = 0; i < 16 && x > max; ++i) x -= period;
  x = QvgInterval(min, max).ClosestPoint(x);  // what is 1e17 periods away has lost its place
}

QvgVector2d stPlaceOnSurface(const QvgSurface& surface, const QvgVector2d& uv) {
  const QvgDomain domain = surface.GetDomain();
  const QvgVector2d border = domain.ClosestPoint(uv);
  if (border == uv) return uv;
  QvgVector2d place = border;
  for (int axis = 0; axis < 2; ++axis) {
    const double rounding = 0x1p-20 * std::max(std::fabs(uv[axis]), domain.Diagonal()[axis]);
    if (std::fabs(uv[axis] - border[axis]) <= rounding ||
        !TessClosedSurface(surface, domain, axis == 0, QvgMath::TolEvalPt())) {
      continue;
    }
    stBringIn(domain.Min()[axis], domain.Max()[axis], /*wrap=*/true, place[axis] = uv[axis]);
  }
  return place;
}

enum_QvStatus MyClampPoint2d(QvgVector2d& uv, const QvgDomain& domain, bool wrapU, bool wrapV) {
  const QvgVector2d min = domain.Min(), max = domain.Max();
  for (int i = 0; i < 2; ++i) {
    if (!(max[i] > min[i]) || !std::isfinite(max[i] - min[i]) || !std::isfinite(uv[i])) {
      return kStatusSevere;
    }
  }
  stBringIn(min.x, max.x, wrapU, uv.x);
  stBringIn(min.y, max.y, wrapV, uv.y);
  return kStatusOk;
}
