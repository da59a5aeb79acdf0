#pragma once

#include <cfloat>
#include <memory>
#include <optional>
#include <utility>

#include "geometry/intersections/QvgChartPoint.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

class QvgSurface;
struct QvgThreeSurfacePoint;
struct QvgThreeSurfaces;

/// A point of an intersection curve, as it was found.
struct QvgIntersectionPoint {
  double parameter = 0.0;
  /// The one asked for; 0 where the chart itself tells the point, as at its ends.  The point lies
  /// on both surfaces within it where these cross.  At less than half a degree they count as
  /// touching: then it may lie 5e-7 beside them, or farther if its chart points do.
  double tolerance = 0.0;
  int chartIndex = 0;       // of its segment, or of the last chart point
  QvgVector3d point;
  QvgVector2d uv[2];        // on either surface
};

/// The curve along which two surfaces meet.  It has no formula.  It knows its chart, some points
/// P0, P1, ... on both surfaces, and finds all others when asked: on both surfaces, and on a plane
/// across the chord c of their chart segment.  That plane moves evenly along the chord, so that
///
///     (C(s) - Pi) . c = (s - si) / (si+1 - si) |c|^2
///
/// Hence s has no even speed, and C' jumps at chart points.  Where the surfaces only touch, all but
/// for a small gap, the chart tells how the curve runs, as long as they stay that close beside it.
///
/// Beyond the ends s is a length.
/// Searching there marches on along both surfaces and adds chart points, which stay; when it comes
/// to the other end, the curve is closed from then on.  So a reference or an index into the chart
/// does not outlive an evaluation `onExtension`, nor does the interval of t.
///
///     const QvPtr<QvgIntersectionCurve> curve = new QvgIntersectionCurve(surface1, surface2);
///     ...                                            // fill curve->ChartPoint()
///     QV_RETURN_IF_FAILED(curve->SetChartParam(param));
///     QV_RETURN_IF_FAILED(curve->EvaluatePoint(t, tol, /*onExtension=*/false, point));
///     curve->LastPoint().uv[0];                      // where that is on surface1
///
/// Evaluating writes what it learns into the curve, const or not.  Points of the chart and the last
/// point are canonical, as the surfaces are.  Without surfaces or chart every operation answers
/// 200.
class QvgIntersectionCurve
    : public QvgShapeKind<QvgIntersectionCurve, QvgCurve, kTypeGeomIntersectionCurve> {
 public:
  /// For a reader to fill.
  QvgIntersectionCurve() = default;
  /// Whoever makes a curve then fills its chart, its limits and tolerances.  Nothing asks for the
  /// senses of the surfaces; files state them.
  QvgIntersectionCurve(const QvCstPtr<QvgSurface>& surface1, const QvCstPtr<QvgSurface>& surface2,
                       bool sense1 = true, bool sense2 = true)
      : m_surfaces{surface1, surface2}, m_senses{sense1, sense2} {}

  /// The curve through points that are meant to lie on both surfaces, in the order in which it
  /// runs.  Where the list goes on beyond the surfaces, the curve runs up to their edge; what else
  /// lies off them is left out.
  ///
  ///     QvPtr<QvgIntersectionCurve> seam;
  ///     QV_RETURN_IF_FAILED(QvgIntersectionCurve::Create(wall, floor, true, true, points, 0.0,
  ///                                                      0.0, {}, {}, QvOut(seam)));
  ///
  /// The parameter begins with `t0`, and grows by `k0` for each unit of length at first, and so
  /// that the curve keeps its speed at all points.  A start that is singular lies before `t0`.
  /// With 0 for `k0`, and where a point had to be left out before the last good one, the parameter
  /// follows the lengths of the chords, from 0 to 1.
  ///
  /// Answers 20 without a point on both surfaces, for neighbours that coincide, and for a list that
  /// runs back on itself; -1 when the list ends beside both surfaces, with no edge on the way.
  static enum_QvStatus Create(const QvCstPtr<QvgSurface>& surface1,
                              const QvCstPtr<QvgSurface>& surface2, bool sense1, bool sense2,
                              const QvTStructArray<QvgVector3d>& points, double t0, double k0,
                              const QvgIntersectionCurveLimit& start,
                              const QvgIntersectionCurveLimit& end, QvgIntersectionCurve*& out);

  // --- Chart ------------------------------------------------------------------------------------

  const QvgSurface* Surface1() const { return m_surfaces[0]; }
  const QvgSurface* Surface2() const { return m_surfaces[1]; }
  bool SurfaceSense(int surface) const { return m_senses[surface]; }
  /// A flag of newer files, which nothing asks for either.
  bool ExtraBoolean() const { return m_extraBoolean; }
  void SetExtraBoolean(bool is) { m_extraBoolean = is; }

  /// By rising parameter.
  const QvSArray<QvgChartPoint>& ChartPoint() const { return m_chart; }
  QvSArray<QvgChartPoint>& ChartPoint() { return m_chart; }
  const QvgIntersectionCurveLimit& StartLimit() const { return m_startLimit; }
  const QvgIntersectionCurveLimit& EndLimit() const { return m_endLimit; }
  void SetLimits(const QvgIntersectionCurveLimit& start, const QvgIntersectionCurveLimit& end) {
    m_startLimit = start;
    m_endLimit = end;
  }

  /// How far the curve may lie beside the chords of its chart, and the angle in radians by which it
  /// may leave their direction.  By themselves both are endless.
  void SetTolerances(double chord, double angle) {
    m_chordTolerance = chord;
    m_angleTolerance = angle;
  }
  double ChordTolerance() const { return m_chordTolerance; }
  double AngleTolerance() const { return m_angleTolerance; }
  /// Whether parameters were given with the points; otherwise they are lengths of chords, from 0 to
  /// 1.
  bool HasGivenParametrisation() const { return m_givenParametrisation; }
  void SetGivenParametrisation(bool is) { m_givenParametrisation = is; }

  /// Ends the making of a curve.  Maps t to s with the interval and the factors of `param`, a plain
  /// mapping; a chart that closes goes round.  Completes what the chart knows between its points:
  /// missing tangents, radii, and a chord tolerance that fits to how it bends.  Of neighbours at
  /// the same place one goes.  Answers 20 for parameters that fall, and for numbers that are not
  /// finite.
  enum_QvStatus SetChartParam(const QvgParam1d& param);

  /// The index of the chart point before s, which is the first one also for what lies before it,
  /// and the last one, where no segment begins, at and beyond the end.
  int GetChartInterval(double s) const;
  /// Whether a segment ends in a singular limit: there the chord stands for the curve.
  bool IsSegmentDegenerated(int segment) const;
  /// Whether the chart covers `interval` and ends where it began, within `tol`, or 1e-8 for 0.
  bool IsPointChartClosed(const QvgInterval& interval, double tol) const;
  /// Drops what was found beyond the ends, unless the curve has closed there.
  void ForgetExtension() const;
  /// Adds a chart point in front of another one, unless a 200th of the chart or less would lie
  /// between it and a neighbour.
  enum_QvStatus InsertAdditionalChartPoint(unsigned int index, const QvgChartPoint& point);
  /// Sets the radius of each chart point from the tangents at both ends of its segment.
  void ComputeApproxCurvatureRadiusFromEachChartPoint();

  // --- Points -----------------------------------------------------------------------------------

  /// What the last evaluation found, whatever its order.  A new curve, and a copy, has none yet:
  /// parameter 12355, which no curve has.
  const QvgIntersectionPoint& LastPoint() const { return m_memory.last; }
  /// The point at s, with all that is known about it; beyond the chart without `onExtension` its
  /// end.
  enum_QvStatus EvaluatePointThreeSurfaces(double s, bool onExtension, double tol,
                                           QvgIntersectionPoint& out) const;

  // See QvgGeometry and QvgCurve.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  /// Whether the chart covers the interval and closes.
  bool IsClosed(const double* tol = nullptr) const override;
  /// That of the segment.
  enum_QvStatus QvCurvatureRadiusApprox(double t, bool onExtension, double& radius) const override;
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the second derivative; -1 beyond.  At a chart point they are those of the segment behind
  /// it.
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  /// The chart points, none of which is a kink.
  enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const override;
  enum_QvStatus ConvertToNurbSubGeometry(const QvgApproxParameters& settings,
                                         double& error) override;

  /// Appends samples, the ends of `interval` first and last, that suffice to draw the curve again:
  /// the cubic that has the points and derivatives of two neighbours passes within `tol` of the
  /// curve's middle between them.  With `quick` it does so at its own middle, so that its parameter
  /// is right as well.  A `tol` above that of the chart takes the chart points as they are.
  ///
  /// A closed curve also has intervals across its seam.  A failure leaves what was appended so far.
  enum_QvStatus FastApprox(const QvgInterval& interval, double tol, bool quick,
                           QvTArray<double>& params, QvTStructArray<QvgVector3d>& points,
                           QvTStructArray<QvgVector3d>& derivatives) const;

  // --- Projection -------------------------------------------------------------------------------

  /// Starts from the place of the chart's polygon that is nearest to the guess.
  enum_QvStatus ProjectPointWithGuess(const QvgInterval& interval, const QvgVector3d& point,
                                      double guess, bool closestOnly, double tol, bool onExtension,
                                      bool& found, QvgProjPtOnCrv& result,
                                      bool overSeam = true) const override;
  /// With a precision of exactly 1e-8 the place on the polygon does, when it is the only one.
  enum_QvStatus ProjectPointCurve(const QvgInterval& interval, const QvgVector3d& point,
                                  double precision, double tol, const double* distance,
                                  bool onExtension,
                                  QvTStructArray<QvgProjPtOnCrv>& results) const override;
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;

 private:
  // Parameter of a last point that there is not: no curve has it.
  static constexpr double kNowhere = QvgMath::Infinite() + 10;

  // What one object remembers; a copy starts without it.
  struct Memory {
    Memory() { last.parameter = kNowhere; }
    Memory(const Memory&) : Memory() {}
    QvgIntersectionPoint last;
    // Of a curve that has closed since: an evaluation may still be using it.
    std::unique_ptr<QvgParam1d> openParam;
  };

  bool IsComplete() const { return m_surfaces[0] && m_surfaces[1] && m_chart.GetSize() != 0; }
  int LastIndex() const { return static_cast<int>(m_chart.GetSize()) - 1; }
  QvgVector3d Chord(int segment) const {
    return m_chart[segment + 1].point - m_chart[segment].point;
  }

  // Making one from points.
  void DropPoints(const QvTStructArray<QvgVector3d>& points, bool& endsBefore);
  enum_QvStatus KeepPointsOnBoth(bool endsBefore);
  void AddEnd(const QvgChartPoint& end, bool atStart);
  void MoveOntoBoth(QvgChartPoint& point) const;
  enum_QvStatus SetParameters(double t0, double k0);

  // The chart.
  std::pair<int, int> InitialPoints() const;  // the first and the last one
  bool IsChartSound() const;
  void DropEqualNeighbours();
  enum_QvStatus ComputeTangent(int index);
  QvgVector3d CircleThrough(int index) const;
  double SegmentBend(int segment) const;
  void FitChordTolerance();
  enum_QvStatus RunsAgainstNormals(double tol, bool& isAgainst) const;

  // One point of it.
  double MoveIntoChart(double s) const;
  enum_QvStatus FindPoint(double s, double tol, QvgIntersectionPoint& out) const;
  enum_QvStatus SolveOnSegment(int segment, double s, double tol,
                               QvgThreeSurfacePoint& found) const;
  enum_QvStatus SolveFromBothEnds(int segment, const QvgThreeSurfaces& what, double tol,
                                  QvgThreeSurfacePoint& found) const;
  QvgVector2d GuessUV(int surface, int segment, double s) const;
  bool IsSurfaceReversed(int surface, int segment) const;
  double Reach(int segment) const;
  void FindGap() const;
  enum_QvStatus ChooseSamples(QvgInterval interval, bool isFine, QvTArray<double>& samples) const;

  // Feet.
  bool FindFoot(const QvgVector3d& point, double& s, double tol, bool isFarthest = false) const;
  enum_QvStatus ProjectFrom(const QvgInterval& interval, const QvgVector3d& point, double s,
                            bool closestOnly, double tol, bool onExtension, bool& found,
                            QvgProjPtOnCrv& result, bool overSeam) const;

  // Beyond the ends.
  enum_QvStatus MarchTo(double s) const;
  enum_QvStatus MarchOneStep(bool atStart, bool& isClosed) const;
  bool RunsOn(const QvgThreeSurfacePoint& found, const QvgChartPoint& end) const;
  bool MeetsOtherEnd(bool atStart, QvgThreeSurfaces what, QvgChartPoint& next,
                     QvgThreeSurfacePoint& found) const;
  enum_QvStatus CloseParam() const;

  QvCstPtr<QvgSurface> m_surfaces[2];
  bool m_senses[2] = {true, true};
  bool m_extraBoolean = false;
  bool m_givenParametrisation = true;
  mutable double m_chordTolerance = DBL_MAX;
  double m_angleTolerance = DBL_MAX;
  mutable QvSArray<QvgChartPoint> m_chart;
  mutable QvgIntersectionCurveLimit m_startLimit, m_endLimit;
  mutable std::optional<bool> m_isAgainstNormals;
  mutable std::optional<double> m_gap;
  mutable Memory m_memory;
};

/// While true, feet on intersection curves are found as on any other curve, without steps on both
/// surfaces.  For points that find none otherwise:
///
///     const QvScopedValue plain(theIntersectionCurvePlainFeet, true);
inline bool theIntersectionCurvePlainFeet = false;

/// A new cubic B-spline that has the chart points of the curve, at their t, and its derivatives
/// there.
enum_QvStatus MakeInterpolatingCurve(const QvgIntersectionCurve& curve, QvgBSplineCurve*& out);
