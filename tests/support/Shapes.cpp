/*
 * Makes one or more examples of many kinds of curve and surface, for tests that run over all of
 * them. EveryCurve and EverySurface return tables that pair a name with a function making the
 * shape, and in places with flags that leave some checks out. The helpers above them build the
 * harder shapes, often from one another: splines feed chains, extrusions, offsets and mapped
 * surfaces, and BallAroundPeg feeds the rolling-ball fillets. Random numbers start from a fixed
 * seed in each helper, so a shape is the same in each run and does not depend on which others were
 * made before.
 */
#include "tests/support/Shapes.h"

#include "geometry/analytic/QvgBlendProeNeu.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgCylindricalSurface.h"
#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgEquationCurve.h"
#include "geometry/analytic/QvgHelix.h"
#include "geometry/analytic/QvgHyperbola.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgParabola.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfFromCurves.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/analytic/QvgTransfoCurve.h"
#include "geometry/analytic/QvgTransfoSurface.h"
#include "geometry/blends/QvgBBoundary.h"
#include "geometry/blends/QvgBlendXtLineairV.h"
#include "geometry/blends/QvgGenericFilletCatia.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/blends/QvgRuledSurface.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/intersections/QvgSatOffIntCur.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "tests/support/EvenSpline.h"
#include "tests/support/FilletSamples.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/Intersections.h"
#include "tests/support/Random.h"

namespace {

// A slanted place, so that no axis of space helps.
const QvgAxis2Placement kPlace({1, -2, 3}, {1, 2, 0.5}, {-1, 1, 2});

// The numbers 0, 1, ... to `last`, each with how often it counts at a knot: all of `degree` + 1 at
// the ends.
struct Knots {
  // The repeats at the ends make a spline start and end at its outer poles. They also fix the
  // number of poles, which is the sum of the counts less `degree` + 1: Knots(4, 3) counts 4, 1, 1,
  // 1, 4, so 11 - 4 = 7 poles.
  Knots(int last, unsigned degree) {
    for (int i = 0; i <= last; ++i) {
      values.Add(i);
      mults.Add(i == 0 || i == last ? degree + 1 : 1);
    }
  }
  QvTArray<double> values;
  QvTArray<unsigned int> mults;
};

// A cubic along x with scattered poles. The generator is new in each call, so two calls give the
// same poles; callers that need two different curves have to transform one of them.
QvgCurve* MakeSpline(bool isRational) {
  Random random;
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights;
  for (int i = 0; i < 7; ++i) {
    poles.Add(QvgVector3d(2 * i, 0, 0) + random.Vector());
    // Drawn even when the weights go unused, so that the poles after this one are the same with
    // and without weights.
    weights.Add(random(0.5, 2));
  }
  const Knots knots(4, 3);
  QvgBSplineCurve* curve = nullptr;
  QvgBSplineCurve::Create(poles, isRational ? &weights : nullptr, knots.values, knots.mults, 3, 3,
                          nullptr, curve);
  return curve;
}

QvgSurface* MakeSplineSurface(bool isRational) {
  Random random;
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights;
  for (int i = 0; i < 6; ++i) {
    for (int j = 0; j < 5; ++j) {
      // The second direction runs fastest: pole (i, j) is number 5i + j. Neighbours stand 2 and 3
      // apart and move by at most 0.7 each, so the grid keeps its order and does not fold over.
      poles.Add(QvgVector3d(2 * i, 3 * j, 0) + random.Vector(-0.7, 0.7));
      weights.Add(random(0.5, 2));
    }
  }
  // The counts give 10 - 4 = 6 poles in u and 8 - 3 = 5 in v, which has to match the loops above.
  const Knots u(3, 3), v(3, 2);
  QvgBSplineSurface* surface = nullptr;
  QvgBSplineSurface::Create(poles, isRational ? &weights : nullptr, u.values, v.values, u.mults,
                            v.mults, 3, 2, nullptr, nullptr, surface);
  return surface;
}

// Keeps the profile's own range in u and cuts the sweep to -1 to 2 in v, so that the surface also
// reaches to the other side of its profile.
QvgSurface* Extrude(const QvCstPtr<QvgCurve>& profile) {
  QvgSurfOfExtrusion* surface = nullptr;
  QvgSurfOfExtrusion::Create(profile, {1, 2, 2}, surface);
  const QvgInterval u = surface->GetDomain().Range(0);
  surface->Trim({{u.Min(), -1}, {u.Max(), 2}});
  return surface;
}

// Cylinders and cones reach far beyond what is of interest.
QvgSurface* CutDown(QvgSurface* surface) {
  const QvgInterval u = surface->GetDomain().Range(0);
  surface->Trim({{u.Min(), -2}, {u.Max(), 6}});
  return surface;
}

// Owns the base.
QvgSurface* Offset(double distance, const QvPtr<QvgSurface>& base) {
  QvgOffsetSurface* surface = nullptr;
  QvgOffsetSurface::Create(distance, base, surface);
  return surface;
}

// Its way rises and turns, and its section widens along it.
QvgSurface* MakeFillet() {
  using Number = FilletFormula::Number;
  // Both rails keep a distance of 2 from the spine, measured in radius and height. The second one
  // stands at the angle 1 + 0.4u around it, and `angle` below repeats that formula, so the two
  // must change together. At u = 0 the angle is 1 radian, at u = 2 it is 1.8.
  const auto rail = [](bool isSecond) {
    return [=](const Number& u) {
      Number cosine, sine;
      QvgCosSin(isSecond ? FilletFormula::Constant(1) + u * 0.4 : Number(), cosine, sine);
      return FilletFormula::Ring(u, FilletFormula::Constant(9) + cosine * 2, sine * 2 + u * 3);
    };
  };
  const auto spine = [](const Number& u) {
    return FilletFormula::Ring(u, FilletFormula::Constant(9), u * 3);
  };
  const auto angle = [](const Number& u) { return FilletFormula::Constant(1) + u * 0.4; };
  QvgGenericFilletCatia* fillet = nullptr;
  QvgGenericFilletCatia::Create(FilletFormula{spine, {rail(false), rail(true)}, angle}.Sample(9, 2),
                                fillet);
  return fillet;
}

// A growth of 0 keeps the helix on a cylinder; another value puts it on a cone. The interval
// starts below 0, so the curve also runs backwards from its starting point.
QvgCurve* MakeHelix(double growth) {
  QvgHelix* helix = nullptr;
  QvgHelix::CreateCstPitch(/*orientation=*/true, {3, 0, 1}, {0, 0, 0}, {1, 2, 3}, 2, growth, helix);
  if (helix) helix->SetInterval({-3, 9});
  return helix;
}

// A parabola or hyperbola reaches far beyond what is of interest.
template <class Conic>
QvgCurve* Trimmed(Conic* conic, const QvgInterval& interval) {
  // A conic that could not be created stays null and is handed on as null.
  if (conic) conic->Trim(interval);
  return conic;
}
QvgCurve* MakeParabola(EParabolaType type, const QvgInterval& interval) {
  QvgParabola* parabola = nullptr;
  QvgParabola::Create(kPlace, 2, type, parabola);
  return Trimmed(parabola, interval);
}
QvgCurve* MakeHyperbola(EHyperbolaType type, const QvgInterval& interval) {
  QvgHyperbola* hyperbola = nullptr;
  QvgHyperbola::Create(kPlace, 2, 3, type, hyperbola);
  return Trimmed(hyperbola, interval);
}

// (s^2, s - s^3, 1 + 2 s)
QvgCurve* MakeEquationCurve() {
  // Coefficients start with the constant one, and the number passed with each list is its length,
  // one more than the degree. At s = 2 the point is (4, -6, 5).
  const double x[] = {0, 0, 1}, y[] = {0, 1, 0, -1}, z[] = {1, 2};
  QvgEquationCurve* curve = nullptr;
  QvgEquationCurve::Create({-1, 2}, new QvgMathPolynom1d(x, 3), new QvgMathPolynom1d(y, 4),
                           new QvgMathPolynom1d(z, 2), 3, curve);
  return curve;
}

// A spline, and a polyline that is run through backwards, over intervals of different length.
QvgCurve* MakeChain() {
  // The polyline is listed from its far point to the spline's end. Its sense is false, so the
  // chain passes it the other way round: from the end of the spline over (9, 11, -4) to (3, 14,
  // 2). Taking the last point from the spline itself leaves no gap at the joint.
  const QvPtr<QvgCurve> spline = MakeSpline(false);
  QvgVector3d start, end;
  spline->GetEnds(start, end);
  QvTStructArray<QvgVector3d> points;
  points.Add({3, 14, 2});
  points.Add({9, 11, -4});
  points.Add(end);
  const QvPtr<QvgCurve> way = new QvgPolyLine(3, points);
  QvTArray<QvgCurve*> curves;
  QvTArray<bool> senses;
  curves.Add(spline);
  senses.Add(true);
  curves.Add(way);
  senses.Add(false);
  QvgCompositeCurve* chain = nullptr;
  QvgCompositeCurve::Create(curves, /*closed=*/false, &senses, 3, chain);
  return chain;
}

// Two arcs of an ellipse and a spline from the second to the first, smooth where they meet.  The
// ring begins with the second arc.
QvgCurve* MakeRing() {
  QvTArray<QvgCurve*> curves;
  // The list above holds plain pointers. These owners, and the one of the spline below, keep the
  // curves alive until the chain has been created.
  QvPtr<QvgEllipse> arcs[2];
  for (int i = 0; i < 2; ++i) {
    QvgEllipse::CreateDeg(kPlace, 7, 3, QvOut(arcs[i]));
    // The ellipse is measured in degrees. The arcs meet at 120, and the gap from 250 round to 10
    // is left for the spline.
    arcs[i]->Trim(i == 0 ? QvgInterval(10, 120) : QvgInterval(120, 250));
    curves.Add(arcs[i]);
  }
  QvgVector3d from[2], to[2];  // points and derivatives
  arcs[1]->Evaluate(250, 1, 0, /*onExtension=*/false, from);
  arcs[0]->Evaluate(10, 1, 0, /*onExtension=*/false, to);
  // The two middle points lie on the tangents at the ends, which makes the joints smooth. The
  // derivatives are for one degree, and 40 is a third of the 120 degrees that the spline bridges.
  const QvPtr<QvgBSplineCurve> way =
      EvenSpline({from[0], from[0] + 40 * from[1], to[0] - 40 * to[1], to[0]});
  curves.Add(way);
  QvgCompositeCurve* chain = nullptr;
  QvgCompositeCurve::Create(curves, /*closed=*/true, nullptr, 3, chain);
  // This range is as long as there are curves and begins one later, which moves the start to the
  // second arc.
  chain->Trim({1, 4});
  return chain;
}

// Its transform has a size.
QvgCurve* MakeGrownLine() {
  const QvgVector3d scale(3, 3, 3);
  QvgLine* line = nullptr;
  QvgLine::CreateSegment({1, 2, 3}, {-4, 5, 10}, 3, line);
  line->Transform({}, &scale);
  return line;
}

// Smooth where its ends meet.
QvgCurve* MakeClosedSpline() {
  // The second point and the last but one lie on opposite sides of the start, at (6, 2, 1) and (4,
  // -2, -1). The direction is therefore the same where the curve leaves the start and where it
  // comes back.
  const QvgVector3d start(5, 0, 0), along(1, 2, 1);
  return EvenSpline({start, start + along, {3, 6, 4}, {-4, 5, 0}, {-5, -3, 2}, {2, -6, -3},
                     start - along, start})
      .Release();
}

// A bent way about a torus, whose parameters are degrees.
QvgCurve* MakeCurveOnTorus() {
  QvPtr<QvgTorus> torus;
  QvgTorus::Create(kPlace, 9, 3, QvOut(torus));
  // The points are pairs of torus parameters, and their third number is not used. None of them
  // leaves the range from 0 to 360, so the way is given without a jump at the seam.
  const QvPtr<QvgBSplineCurve> way =
      EvenSpline({{40, 30, 0}, {100, 200, 0}, {190, 20, 0}, {260, 80, 0}, {300, 200, 0}},
                 /*degree=*/3, /*dimension=*/2);
  QvgSatCrvOnSurf* curve = nullptr;
  QvgSatCrvOnSurf::CreateSimple(torus, way, curve);
  return curve;
}

// The map acts on points of space; the parameters remain those of the base.
QvgSurface* Mapped(const QvPtr<QvgSurface>& base, QvgMathFunction3d* map) {
  QvgSurface* surface = nullptr;
  QvgTransfoSurface::Create(base, map, surface);
  return surface;
}

// Takes the radius from z, and a third of a radian for each unit of y.
QvgMathFunction3d* MakeWinding() {
  // The first map swaps x and z and adds 8 to what becomes the radius. The poles of the spline
  // surface have z between -0.7 and 0.7, so the radius stays between 7.3 and 8.7, well away from
  // the axis. Their y spans at most 13.4, which at a third of a radian makes about 4.5, less than
  // a full turn, so the surface does not run into itself.
  const double left[3][3] = {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}, from[] = {8, 0, 0};
  const double right[3][3] = {{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}, to[] = {1, 2, 3};
  return new QvgNonLinearTransfo3d(new QvgLinearTransfo3d(left, from),
                                   new QvgLinearTransfo3d(right, to), 0, 0, 0, 0, 1.0 / 3);
}

// The same base reads as radius, angle and height.
QvgSurface* MakeCylindricalSurface() {
  // As in the winding above, z gives the radius about 8 and x the height. Here y becomes the angle
  // times 0.3: at most 13.4 * 0.3, about 4 radians, which again stays below a full turn.
  const double matrix[3][3] = {{0, 0, 1}, {0, 0.3, 0}, {1, 0, 0}}, vector[] = {8, 0, 0};
  const QvPtr<QvgSurface> base =
      Mapped(MakeSplineSurface(false), new QvgLinearTransfo3d(matrix, vector));
  QvgCylindricalSurface* surface = nullptr;
  QvgCylindricalSurface::Create(kPlace, base, 1e-3, surface);
  return surface;
}

// About a bent way, with a radius that changes; the tangent, if given, stands a little askew.
QvgSurface* MakeCirclesAlongCurves(bool hasTangent) {
  // Both calls give the same spline, so equal parameters belong together from the start. The
  // transforms then part the two: the second is shifted by 3 in y and stretched there by 1.2
  // instead of 1. The distance between them, which is the radius, therefore changes with y.
  const QvPtr<QvgCurve> centre = MakeSpline(false), point = MakeSpline(false);
  const QvgVector3d longer(4, 1, 1), wider(4, 1.2, 1);
  centre->Transform({}, &longer);
  point->Transform({{0, 3, 0}, {0, 0, 1}, {1, 0, 0}}, &wider);
  QvPtr<QvgLine> tangent;
  // The points of this line are read as directions, not as places. It turns slowly from the x axis
  // towards (0.9, 0.3, 0.1).
  if (hasTangent) QvgLine::CreateSegment({1, 0, 0}, {0.9, 0.3, 0.1}, 3, QvOut(tangent));
  // The direction is looked up at the parameter of the centre, so the line has to run over the
  // same interval.
  if (tangent) tangent->Reparametrize(centre->GetInterval());
  QvgBlendProeNeu* surface = nullptr;
  QvgBlendProeNeu::Create(point, centre, tangent, surface);
  return surface;
}

// Where a pipe meets a wider one that lies across it, most of the way round.
QvgCurve* MakeIntersection() {
  QvPtr<QvgCylinder> thin, wide;
  QvgCylinder::Create({{}, {0, 0, 1}, {1, 0, 0}}, 4, QvOut(thin));
  QvgCylinder::Create({{}, {1, 0, 0}, {0, 1, 0}}, 6, QvOut(wide));
  std::vector<QvgVector3d> points;
  for (int i = 0; i < 9; ++i) {
    // The pipes are x^2 + y^2 = 16 and y^2 + z^2 = 36, and a point made from the angle lies on
    // both. As y stays within 4, the root is taken of at least 20. The angles run from 0 to 4.8 of
    // the 6.28 in a full turn, which leaves the curve open.
    const double angle = 0.6 * i, y = 4 * std::sin(angle);
    points.push_back({4 * std::cos(angle), y, std::sqrt(36 - y * y)});
  }
  return IntersectionThrough(thin, wide, points);
}

// A ball of radius 1 rolls around a peg that stands askew on a plane.  Its centre runs on an
// ellipse, and contacts and angle change all along.  Towards the peg the radius may be another one.
struct BallAroundPeg {
  explicit BallAroundPeg(double toPeg = 1) : radiusToPeg(toPeg) {
    // The centre of the ball keeps the distance `reach` from the axis of the peg: its radius 3 and
    // that of the ball towards it.
    const double slant = 0.5, reach = 3 + toPeg;
    QvgPlane* madePlane = nullptr;
    QvgCylinder* madePeg = nullptr;
    QvgEllipse* madePath = nullptr;
    QvgPlane::Create(QvgAxis2Placement(), madePlane);
    QvgCylinder::Create({{0, 0, 0}, {std::sin(slant), 0, std::cos(slant)}, {0, 1, 0}}, 3, madePeg);
    // The path is the cut of a cylinder of radius `reach` round the peg's axis with the level at
    // height 1, where the ball touches the plane. The slanted axis passes that level at x =
    // tan(slant), and the cut is longer along x by 1 / cos(slant). With a reach of 4 the half axes
    // are about 4.56 and 4.
    QvgEllipse::CreateRad({{std::tan(slant), 0, 1}, {0, 0, 1}, {1, 0, 0}}, reach / std::cos(slant),
                          reach, madePath);
    plane = madePlane;
    peg = madePeg;
    path = madePath;
  }

  QvPtr<QvgBlendXt> Fillet() const {
    QvPtr<QvgBlendXt> fillet;
    // The radii come in the order of the surfaces: 1 for the plane and the other for the peg. The
    // path was laid out for these values, so they cannot be changed here alone.
    QvgBlendXt::Create(plane, peg, path, 1, radiusToPeg, QvOut(fillet));
    return fillet;
  }

  double radiusToPeg;
  QvCstPtr<QvgSurface> plane, peg;
  QvCstPtr<QvgCurve> path;
};

// The same, seen from the peg, which is stored as an offset of a thinner one.
QvgSurface* MakeFilletOnAnOffset() {
  const BallAroundPeg ball;
  QvPtr<QvgSurface> thin;
  // The offsets -1 and 1 cancel, so the ball touches the same peg of radius 3 and the path still
  // fits. What differs is the way to that surface, and that the peg is now the first side.
  ball.peg->CreateOffset(-1, QvOut(thin));
  QvgBlendXt* fillet = nullptr;
  QvgBlendXt::Create(Offset(1, thin), ball.plane, ball.path, 1, 1, fillet);
  return fillet;
}

// A ball of radius 1/4 between the plane and the tube that the larger ball left.  Their centres are
// 5/4 apart, and 3/4 in height: 1 seen from above.
QvgSurface* MakeFilletBesideATube() {
  const BallAroundPeg ball;
  const QvPtr<QvgBlendXt> fillet = ball.Fillet();
  const QvCstPtr<QvgSurface> tube = new QvgBlendXtLineairV(*fillet);
  QvPtr<QvgSatOffIntCur> path;
  // The path is first moved sideways by 1 in its own plane and then down from height 1 to 1/4, the
  // radius of the small ball, so that this ball touches the plane.
  QvgSatOffIntCur::CreateOffsetCurve(ball.path, 1, {0, 0, 1}, QvOut(path));
  path->Transform({{0, 0, -0.75}, {0, 0, 1}, {1, 0, 0}}, nullptr);
  QvgBlendXt* beside = nullptr;
  QvgBlendXt::Create(ball.plane, tube, QvCstPtr<QvgCurve>(path), 0.25, 0.25, beside);
  return beside;
}

// On the peg, along a fillet that is run through backwards and faster.
QvgCurve* MakeEdgeOfAFillet() {
  const QvPtr<QvgBlendXt> fillet = BallAroundPeg().Fillet();
  // Both changes are made before the edge is taken from the fillet, so that the edge has to follow
  // a parameter that runs from 1 to 3 against the first direction. Side 1 is the peg, the second
  // surface that Fillet names.
  fillet->Reverse(/*analyticU=*/true);
  fillet->Reparameterize({{1, 0}, {3, 1}});
  QvgBBoundary* edge = nullptr;
  QvgBBoundary::Create(QvCstPtr<QvgBlendXt>(fillet), /*side=*/1, edge);
  return edge;
}

// The exact B-splines of conics run with another speed than the conics themselves.
constexpr unsigned kConic = kEverything & ~kConverted;

}  // namespace

// The shapes are made when an entry's function is called, not when the table is built, and each
// call gives a new one. A test may therefore change its curve without harm to others. An entry
// without flags leaves them to the default of CurveKind.
std::vector<CurveKind> EveryCurve() {
  return {
      {"Helix", [] { return FormulaCurve::Helix(); }, kEverything & ~kProjected},
      {"QvgBSplineCurve", [] { return MakeSpline(false); }},
      {"QvgBSplineCurveWithWeights", [] { return MakeSpline(true); }},
      {"QvgBSplineCurveThatIsClosed", MakeClosedSpline},
      {"QvgCircle",
       [] {
         QvgCircle* circle = nullptr;
         QvgCircle::CreateRad(kPlace, 5, circle);
         return circle;
       },
       kConic},
      {"QvgEllipse",
       [] {
         QvgEllipse* ellipse = nullptr;
         QvgEllipse::CreateDeg(kPlace, 7, 3, ellipse);
         return ellipse;
       },
       kConic},
      // Its derivatives are differences over a thousandth of it, and its box that of 11 points.
      {"QvgEquationCurve", MakeEquationCurve, kEverything & ~(kEvaluated | kBoxed | kProjected)},
      {"QvgHelix", [] { return MakeHelix(0); }, kEverything & ~kProjected},
      {"QvgHelixOnACone", [] { return MakeHelix(1); }, kEverything & ~kProjected},
      {"QvgHyperbolaByAngle", [] { return MakeHyperbola(kHyperbolaByAngle, {-2, 1}); },
       kConic},
      {"QvgHyperbolaByHeight", [] { return MakeHyperbola(kHyperbolaByHeight, {-20, 10}); },
       kConic},
      {"QvgIntersectionCurve", MakeIntersection},
      {"QvgLine",
       [] {
         QvgLine* line = nullptr;
         QvgLine::CreateSegment({1, 2, 3}, {-4, 5, 10}, 3, line);
         return line;
       }},
      {"QvgParabolaByHeight", [] { return MakeParabola(kParabolaByHeight, {-2, 3}); },
       kConic},
      {"QvgParabolaByLength", [] { return MakeParabola(kParabolaByLength, {-10, 20}); },
       kConic},
      {"QvgPolyLine",
       [] {
         Random random;
         QvTStructArray<QvgVector3d> points;
         // Steps of 3 in x with at most 1 of scatter at either end leave at least 1, so the
         // polyline does not turn back on itself in x.
         for (int i = 0; i < 6; ++i) points.Add(QvgVector3d(3 * i, 0, 0) + random.Vector(-1, 1));
         return new QvgPolyLine(3, points);
       }},
      {"QvgCompositeCurve", MakeChain},
      {"QvgCompositeCurveThatIsClosed", MakeRing},
      {"QvgSatCrvOnSurf", MakeCurveOnTorus},
      {"QvgSatOffIntCur",
       [] {
         QvPtr<QvgEllipse> ellipse;
         QvgEllipse::CreateDeg(kPlace, 7, 3, QvOut(ellipse));
         QvgSatOffIntCur* curve = nullptr;
         QvgSatOffIntCur::CreateOffsetCurve(ellipse, 2, kPlace.GetZDirection(), curve);
         return curve;
       }},
      {"QvgTransfoCurve",
       [] {
         // The map stretches the axes by different amounts and shears them, so it is no mere
         // movement with a size. Its determinant is 6, so it can be inverted and does not mirror.
         const double matrix[3][3] = {{0, 2, 0}, {-1, 0, 0.5}, {0, 0, 3}}, vector[] = {4, 5, 6};
         const QvPtr<QvgCurve> spline = MakeSpline(true);
         QvgTransfoCurve* curve = nullptr;
         QvgTransfoCurve::Create(spline, new QvgLinearTransfo3d(matrix, vector), curve);
         return curve;
       },
       kEverything & ~kBoxed},  // its box holds a few points alone
      {"QvgBBoundary", MakeEdgeOfAFillet},
  };
}

// Works like EveryCurve, with a new surface for each call. Several kinds appear more than once,
// since the profile or the base decides how they are evaluated: extrusions of closed, conic and
// scaled curves, offsets of offsets, and fillets whose sides are themselves offsets or fillets.
std::vector<SurfaceKind> EverySurface() {
  return {
      {"Wave", [] { return FormulaSurface::Wave(); },
       kEverything & ~kProjected & ~kGuessed},
      {"QvgBSplineSurface", [] { return MakeSplineSurface(false); }},
      {"QvgBSplineSurfaceWithWeights", [] { return MakeSplineSurface(true); }},
      {"QvgPlane",
       [] {
         QvgPlane* plane = nullptr;
         QvgPlane::Create(kPlace, plane);
         // A plane has no natural bounds, so it is cut to -2 to 7 in u and 1 to 6 in v. The ranges
         // differ in length, which shows up parameters that were swapped.
         plane->Trim({{-2, 1}, {7, 6}});
         return plane;
       }},
      {"QvgSurfOfExtrusion", [] { return Extrude(MakeSpline(false)); }},
      {"QvgSurfOfExtrusionOfACircle",
       [] {
         QvgCircle* circle = nullptr;
         // The circle's axis is also the direction in which Extrude sweeps, so this is a straight
         // round tube.
         QvgCircle::CreateRad({{1, 2, 3}, {1, 2, 2}, {0, 1, 0}}, 5, circle);
         return Extrude(circle);
       },
       kConic},
      {"QvgSurfOfExtrusionOfAClosedSpline", [] { return Extrude(MakeClosedSpline()); }},
      {"QvgSurfOfExtrusionOfAGrownLine", [] { return Extrude(MakeGrownLine()); }},
      {"QvgSurfOfExtrusionOfAHyperbola",
       [] { return Extrude(MakeHyperbola(kHyperbolaByAngle, {-2, 1})); }, kConic},
      {"QvgSurfOfExtrusionOfAParabola",
       [] { return Extrude(MakeParabola(kParabolaByLength, {-10, 20})); }, kConic},
      {"QvgSphere",
       [] {
         QvgSphere* sphere = nullptr;
         QvgSphere::Create(kPlace, 5, sphere);
         return sphere;
       }},
      {"QvgSphereBeyondAPole",
       [] {
         QvgSphere* sphere = nullptr;
         QvgSphere::Create(kPlace, 5, sphere);
         // The parameters are degrees. In v the range from 100 to 160 lies wholly past the pole at
         // 90.
         sphere->Trim({{20, 100}, {300, 160}});
         return sphere;
       }},
      {"QvgCylinder",
       [] {
         QvgCylinder* cylinder = nullptr;
         QvgCylinder::Create(kPlace, 4, cylinder);
         return CutDown(cylinder);
       }},
      {"QvgCone",
       [] {
         QvgCone* cone = nullptr;
         QvgCone::Create(kPlace, 4, 25, /*insideOut=*/false, cone);
         return CutDown(cone);
       }},
      {"QvgTorus",
       [] {
         QvgTorus* torus = nullptr;
         QvgTorus::Create(kPlace, 9, 3, torus);
         return torus;
       }},
      {"QvgSurfOfRevolution",
       [] {
         QvgSurfOfRevolution* surface = nullptr;
         // The axis starts at y = -20 and rises by a fifth of x. Over the poles, which lie between
         // x = -3 and 15, it stays at or below -17, while the spline keeps above -3, so the
         // surface does not touch its axis.
         QvgSurfOfRevolution::Create(QvPtr<const QvgCurve>(MakeSpline(false)), {0, -20, 0},
                                     {5, 1, 1}, 1e-6, surface);
         return surface;
       }},
      {"QvgSurfOfRevolutionOfAnEllipse",
       [] {
         QvgEllipse* ellipse = nullptr;
         QvgEllipse::CreateDeg(kPlace, 4, 2, ellipse);
         const QvgVector3d x = kPlace.GetXDirection(), y = kPlace.GetYDirection();
         QvgSurfOfRevolution* surface = nullptr;
         // The axis lies in the plane of the ellipse, slightly tilted, and passes 9 from its
         // centre. The ellipse reaches 4 at most, so the ring keeps its hole.
         QvgSurfOfRevolution::Create(QvPtr<const QvgCurve>(ellipse),
                                     kPlace.GetLocation() - 9 * x, y + 0.1 * x, 1e-6, surface);
         return surface;
       }},
      {"QvgRuledSurface",
       [] {
         const QvPtr<QvgCurve> first = MakeSpline(false), second = MakeSpline(false);
         // Both curves start out identical, and without this transform the ruled surface would
         // have no width.
         second->Transform({{1, 9, 4}, {6, 1, 1}, {-1, 5, 2}}, nullptr);
         QvgRuledSurface* surface = nullptr;
         QvgRuledSurface::Create(first.Value(), second.Value(), surface);
         return surface;
       }},
      {"QvgSurfFromCurves",
       [] {
         const QvPtr<QvgCurve> first = MakeSpline(true), second = MakeSpline(false);
         // The weights change the first curve but not its poles, so this transform is what sets
         // the two well apart.
         second->Transform({{1, 9, 4}, {0, 1, 0}, {-1, 0, 0}}, nullptr);
         QvgSurfFromCurves* surface = nullptr;
         QvgSurfFromCurves::Create(first.Value(), second.Value(), {1, 2, 3}, surface);
         return surface;
       }},
      {"QvgCylindricalSurface", MakeCylindricalSurface},
      {"QvgTransfoSurface",
       [] {
         const double matrix[3][3] = {{0, 2, 0}, {-1, 0, 0.5}, {0, 0, 3}}, vector[] = {4, 5, 6};
         return Mapped(MakeSplineSurface(true), new QvgLinearTransfo3d(matrix, vector));
       },
       kEverything & ~kBoxed},  // its box holds a few points alone
      {"QvgTransfoSurfaceWound", [] { return Mapped(MakeSplineSurface(false), MakeWinding()); },
       kEverything & ~kBoxed},
      {"QvgBlendProeNeu", [] { return MakeCirclesAlongCurves(/*hasTangent=*/true); }},
      {"QvgBlendProeNeuWithoutTangent",
       [] { return MakeCirclesAlongCurves(/*hasTangent=*/false); }},
      {"QvgGenericFilletCatia", MakeFillet},
      {"QvgOffsetSurface", [] { return Offset(0.4, MakeSplineSurface(true)); }},
      {"QvgOffsetSurfaceOfAnother",
       [] {
         QvgTorus* torus = nullptr;
         QvgTorus::Create(kPlace, 9, 3, torus);
         const QvPtr<QvgSurface> inner = Offset(-1, torus);
         const QvgVector3d scale(0.5, 0.5, -0.5);
         // The negative scale in z mirrors the inner offset, and the next calls reverse its first
         // parameter and swap the two. The outer offset is thus laid on a base whose size,
         // handedness and parameters have all changed since it was made.
         inner->Transform({{1, 2, 3}, {0, 3, 4}, {1, 0, 0}}, &scale);
         inner->Reverse(/*analyticU=*/true);
         inner->SwapUV();
         return Offset(0.3, inner);
       }},
      {"QvgOffsetSurfaceOfASphere",
       [] {
         QvgSphere* sphere = nullptr;
         QvgSphere::Create(kPlace, 5, sphere);
         return Offset(-2, sphere);
       }},
      {"QvgBlendXt", [] { return BallAroundPeg().Fillet().Release(); }},
      {"QvgBlendXtOfTwoRadii", [] { return BallAroundPeg(1.5).Fillet().Release(); }},
      {"QvgBlendXtOnAnOffset", MakeFilletOnAnOffset},
      {"QvgBlendXtBesideATube", MakeFilletBesideATube},
      {"QvgBlendXtLineairV", [] { return new QvgBlendXtLineairV(*BallAroundPeg().Fillet()); }},
  };
}
