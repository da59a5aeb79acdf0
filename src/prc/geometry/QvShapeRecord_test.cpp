// Curves, surfaces and functions of every kind, from the records that another hand writes.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "brep/QvBrepData.h"
#include "brep/QvFace.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvSourceForQvg.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcGeometry.h"
#include "tests/support/Random.h"

namespace {

using PrcExact::Ptr;

// Each curve as a wire, each surface as a face.
std::vector<unsigned char> FileOfShapes(const std::vector<Ptr>& shapes, unsigned version) {
  // Bodies are added in the order of the shapes, so the index of a shape here is the index that
  // ReadShapes takes later.
  std::vector<Ptr> bodies;
  for (const Ptr& shape : shapes) {
    // A surface gets a sheet of one face, so GetFace(0) finds it again. A curve becomes a wire of
    // its own.
    bodies.push_back(shape->IsSurface() ? PrcExact::Sheet({PrcExact::Face(shape, {})})
                                        : PrcExact::SingleWire(PrcExact::WireEdge(shape)));
  }
  return PrcExact::FileOf(bodies, version);
}

// Writes the shapes to a file in memory, reads it at once and gives access to the results by
// index. The model belongs to m_read, so the raw pointers from Curve and Surface are for use while
// this object lives. A shape that was refused must still leave its item in place, or the indexes
// behind it would shift.
class ReadShapes {
 public:
  // The default version lies after 7053, so rolling-ball blends are read with their flags unless a
  // test asks for an older layout.
  explicit ReadShapes(const std::vector<Ptr>& shapes, unsigned version = 8137)
      : m_read(FileOfShapes(shapes, version)) {
    // An ASSERT would return from the function, which gtest does not allow in a constructor, so a
    // failed read is noted here and the test runs on.
    EXPECT_TRUE(m_read.isRead);
  }

  // Null for one that was read past.
  const QvgCurve* Curve(int i) const { return QvCast<QvCurve>(Item(i))->GetCurveValue(); }
  const QvgSurface* Surface(int i) const {
    return QvCast<QvBrepModel>(Item(i))->BrepData()->GetFace(0)->Surface();
  }
  // Of the triangles that show it; 0 for one that cannot be shown.
  double Area(int i) const {
    return MeshedBody(*QvCast<QvBrepModel>(Item(i))->BrepData(), MeshSettings(0.001)).Area();
  }

 private:
  // Expects one product occurrence whose part holds one item for each shape, in file order.
  const QvRepresentationItem* Item(int i) const {
    return m_read.model->ProductOccurences()[0]->Part()->RepresentationItems()[i];
  }

  const ModelReader m_read;
};

using Formula = std::function<QvgVector3d(double t)>;

// Compares a curve with a formula over the whole range that the curve itself reports. A failed
// ASSERT leaves this helper alone; the calling test goes on with its next check.
void ExpectPoints(const QvgCurve* curve, const Formula& formula, double tolerance = 1e-9) {
  ASSERT_TRUE(curve);
  const QvgInterval range = curve->GetInterval();
  for (int i = 0; i <= 100; ++i) {
    // The steps 0, 0.01 and so on up to 1 give 101 points, with both ends among them. They lie
    // inside the range, so no extension is asked for.
    const double t = range.ParameterAt(i / 100.0);
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, curve->EvaluatePoint(t, 1e-9, /*onExtension=*/false, point));
    ASSERT_LT(point.Distance(formula(t)), tolerance) << "at " << t;
  }
}

const Formula kCircle = [](double t) { return QvgVector3d(5 * std::cos(t), 5 * std::sin(t), 0); };

// Value of a polynomial whose constant term comes first, worked out from the highest term down.
// {1, 2, 3} at t = 2 gives 3, then 3 * 2 + 2 = 8, then 8 * 2 + 1 = 17. An empty list gives 0.
double Sum(const std::vector<double>& coefficients, double t) {
  double sum = 0;
  for (auto c = coefficients.rbegin(); c != coefficients.rend(); ++c) sum = sum * t + *c;
  return sum;
}

}  // namespace

TEST(ShapeRecords, FunctionsAgreeWithTheirFormulas) {
  Random random;
  for (int round = 0; round < 20; ++round) {
    // Coefficients from 0.5 upwards keep the denominator of the fraction at 0.5 or more for t from
    // 0 to 3, so no formula divides by zero.
    const auto number = [&] { return random(0.5, 2); };
    const std::vector<double> p = {number(), number(), number()}, q = {number(), number()};
    const double a = number(), b = number(), c = number(), d = number();
    // These two serve twice: as parts of the fraction, and as the known Y and Z of the curves
    // below.
    const Ptr top = PrcExact::Polynomial(p), bottom = PrcExact::Polynomial(q);
    const struct {
      const char* what;
      Ptr function;
      std::function<double(double)> formula;
    } cases[] = {
        {"polynomial", top, [&](double t) { return Sum(p, t); }},
        {"trigonometric", PrcExact::Trigonometric(a, b, c, d),
         [&](double t) { return d + a * std::cos(c * t - b); }},
        {"fraction", PrcExact::Fraction(top, bottom),
         [&](double t) { return Sum(p, t) / Sum(q, t); }},
        {"arc tangent", PrcExact::ArcTangentOfCosine(a, b, c, d, 7),
         [&](double t) { return a * std::atan(b * std::cos(c * t + d)); }},
    };
    for (const auto& f : cases) {
      SCOPED_TRACE(f.what);
      // The same range limits the functions and the curve, so t goes into the formulas unchanged.
      const PrcExact::Range range = {0, 3};
      const ReadShapes read(
          {PrcExact::EquationCurve(range, f.function, top, bottom, range),
           PrcExact::In2d(PrcExact::EquationCurve(range, top, f.function, {}, range)),
           PrcExact::Circle(5)});
      // The function under test gives X here, beside two polynomials that are known to be right
      // for Y and Z.
      ExpectPoints(read.Curve(0),
                   [&](double t) { return QvgVector3d(f.formula(t), Sum(p, t), Sum(q, t)); });
      // In 2D the function under test gives Y and there is none for Z, so the expected points have
      // z = 0.
      ExpectPoints(read.Curve(1),
                   [&](double t) { return QvgVector3d(Sum(p, t), f.formula(t), 0); });
      // The circle comes last in the file: it is right only if both records before it ended where
      // they should.
      ExpectPoints(read.Curve(2), kCircle);
    }
  }
}

// With the flag the first kind turns clockwise about its axis; the second one always by its angle.
TEST(ShapeRecords, HelicesAgreeWithTheirFormulas) {
  Random random;
  const PrcPoint x = {1, 0, 0}, z = {0, 0, 1};
  for (int round = 0; round < 20; ++round) {
    // The radius starts at 1 or more and does not shrink, since growth is not negative. The pitch
    // may be negative, so helices that climb down are tried too.
    const double r = random(1, 3), pitch = random(-1, 1), growth = random(0, 0.5);
    const double height = random();
    const PrcExact::Range range = {0, 5};
    // The start point stands at `height` while the point on the axis stands at z = 7. The formula
    // below begins at `height`, so that point fixes where the axis runs, not where the helix
    // begins.
    const auto helix = [&](bool isClockwise) {
      return PrcExact::Helix({r, 0, height}, {0, 0, 7}, z, pitch, growth, isClockwise, range);
    };
    // The third helix says the same by laws: radius r + growth * t, height pitch * t above the
    // origin, and an angle equal to t.
    const ReadShapes read(
        {helix(false), helix(true),
         PrcExact::HelixWithLaws({0, 0, height}, z, x, {}, PrcExact::Polynomial({r, growth}),
                                 PrcExact::Polynomial({0, pitch}), PrcExact::Polynomial({0, 1}),
                                 range)});
    for (int i = 0; i < 3; ++i) {
      SCOPED_TRACE(i);
      ExpectPoints(read.Curve(i), [&](double t) {
        // Only the second helix, the one with the flag, turns the other way; the one with laws
        // takes its sign from its angle law.
        const double radius = r + growth * t, angle = i == 1 ? -t : t;
        return QvgVector3d(radius * std::cos(angle), radius * std::sin(angle), height + pitch * t);
      });
    }
  }
}

// With s = 3 - 2 t; a 2D curve that is missing costs the edge alone.
TEST(ShapeRecords, CurvesOnSurfacesRunWithTheirOwnParameter) {
  // The line gives the point (s, 0) in the parameters of the cylinder, so s is the angle and the
  // height stays 0.
  const Ptr line = PrcExact::In2d(PrcExact::Line({0, 5})),
            cylinder = PrcExact::Cylinder(2, {{0, 0}, {6, 3}});
  // The mapping {0, 1, -2, 3} has t from 0 to 1, factor -2 and offset 3. So t = 0 gives s = 3 and
  // t = 1 gives s = 1, both inside the line's 0 to 5 and the cylinder's 0 to 6.
  const ReadShapes read({PrcExact::CurveOnSurface(line, cylinder, 0.1, {0, 1, -2, 3}),
                         PrcExact::CurveOnSurface({}, cylinder, 0.1, {0, 1}), PrcExact::Circle(5)});
  ExpectPoints(read.Curve(0), [](double t) {
    return QvgVector3d(2 * std::cos(3 - 2 * t), 2 * std::sin(3 - 2 * t), 0);
  });
  // The missing 2D curve leaves this shape null, yet the circle behind it must still be found.
  EXPECT_FALSE(read.Curve(1));
  ExpectPoints(read.Curve(2), kCircle);
}

// Part of a circle, backwards.
TEST(ShapeRecords, OffsetCurvesRunWithTheirOwnParameter) {
  const Ptr circle = PrcExact::Circle(5);
  // The second has no base curve and the third has a normal without length, so neither can be
  // made. The other two show that their neighbours do not suffer.
  const ReadShapes read({PrcExact::OffsetCurve(circle, {0, 0, 1}, -1, {0, 1, -2, 3}),
                         PrcExact::OffsetCurve({}, {0, 0, 1}, 2, {0, 1}),
                         PrcExact::OffsetCurve(circle, {0, 0, 0}, 2, {0, 1}), circle});
  // A distance of -1 takes the radius from 5 to 4, which is 0.8 of kCircle. The parameter runs
  // from s = 3 at t = 0 back to s = 1 at t = 1.
  ExpectPoints(read.Curve(0), [](double t) { return kCircle(3 - 2 * t) * 0.8; });
  EXPECT_FALSE(read.Curve(1));
  EXPECT_FALSE(read.Curve(2));
  ExpectPoints(read.Curve(3), kCircle);
}

// A circle, where a cylinder stands on a plane; t runs back.  A damaged one costs itself alone.
TEST(ShapeRecords, IntersectionCurvesFollowBothSurfaces) {
  const PrcExact::Domain domain{{-100, -100}, {100, 100}};
  PrcExact::IntersectionCurve sound;
  sound.surface1 = PrcExact::Plane(domain);
  sound.surface2 = PrcExact::Cylinder(5, {{0, -100}, {PrcExact::kTurn, 100}});
  // Nine points, an eighth of a turn apart. The last one meets the first at (5, 0, 0), which
  // closes the curve.
  for (int i = 0; i <= 8; ++i) {
    const double angle = PrcExact::kTurn * i / 8, x = 5 * std::cos(angle), y = 5 * std::sin(angle);
    // The plane takes x and y as its parameters, the cylinder takes the angle and height 0.
    // Dividing by the radius of 5 gives the tangent length 1.
    sound.chart.push_back({{x, y, 0}, {x, y}, {angle, 0}, {-y / 5, x / 5, 0}, i / 8.0, 1, 7});
  }
  // The curve's own parameter is s = 1 - t, so t = 0.25 means s = 0.75, three quarters of a turn
  // on or one quarter back.
  sound.range = {0, 1, -1, 1};
  // Four copies with one damage each: no second surface, no chart, a chart of a single point, and
  // a chart whose parameter falls from 0.5 back to 0.
  std::vector<PrcExact::IntersectionCurve> others(4, sound);
  others[0].surface2 = {};
  others[1].chart.clear();
  others[2].chart.resize(1);
  others[3].chart[5].parameter = 0;

  std::vector<Ptr> curves = {sound.Make()};
  for (const PrcExact::IntersectionCurve& other : others) curves.push_back(other.Make());
  curves.push_back(PrcExact::Circle(5));
  // Both versions must give the same curves, so the whole comparison runs for each.
  for (const unsigned version : {7053u, 7054u}) {
    const ReadShapes read(curves, version);
    for (int i = 1; i <= 4; ++i) EXPECT_FALSE(read.Curve(i)) << i;
    ExpectPoints(read.Curve(5), kCircle);
    const QvgCurve* const curve = read.Curve(0);
    ASSERT_TRUE(curve);
    EXPECT_TRUE(curve->IsPeriodic());
    // Chart points stand at eighths, so an odd i falls between two of them. A straight chord would
    // pass there at a radius of 5 * cos(22.5 degrees), about 4.62, so the tolerance demands points
    // that truly lie on both surfaces.
    for (int i = 0; i <= 16; ++i) {
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint(i / 16.0, 1e-9, /*onExtension=*/false, point));
      // The minus sign comes from s = 1 - t: as t grows the angle falls from a full turn to 0.
      EXPECT_LT(point.Distance(kCircle(-PrcExact::kTurn * i / 16)), 1e-9);
    }
  }
}

// Each of them asks the one before it twice.
TEST(ShapeRecords, OffsetsOfOffsetsEndInTime) {
  // Index 0 is the plain circle and index i is the result of i offsets.
  std::vector<Ptr> curves = {PrcExact::Circle(5)};
  for (int i = 0; i < 40; ++i) {
    // With two questions at each step, one point of the last curve would ask the circle 2^40
    // times, about a million million. The cost summed up while reading has to stop this before
    // anything is evaluated.
    curves.push_back(PrcExact::OffsetCurve(curves.back(), {0, 0, 1}, 1, {0, 6}));
  }
  const ReadShapes read(curves);
  // Two offsets by 1 take the radius from 5 to 7, which is 1.4 of kCircle. So a short chain of
  // offsets must not be refused.
  ExpectPoints(read.Curve(2), [](double t) { return kCircle(t) * 1.4; });
  // Null because of its own cost, or because an earlier one was refused and left it without a base
  // curve.
  EXPECT_FALSE(read.Curve(40));
}

// A record ends where the next one begins, whatever becomes of its shape.
TEST(ShapeRecords, EveryKindLeavesTheNextWhole) {
  // The shapes in this test need not make sense as geometry. What became of them is not looked at;
  // what counts is that the two curves behind them are whole.
  const PrcExact::Domain domain;
  const Ptr line = PrcExact::Line(), plane = PrcExact::Plane(domain);
  PrcExact::IntersectionCurve intersection;
  intersection.surface1 = plane;
  intersection.surface2 = PrcExact::Cylinder(1, domain);
  intersection.chart = {{{1, 0, 0}, {0, 0}, {0, 0}, {0, 1, 0}, 0, 1},
                        {{0, 1, 0}, {1, 1}, {1, 1}, {1, 0, 0}, 1, 1}};
  // A surface on the first side and an edge on the second: just one support on either side, as the
  // reader of these blends demands.
  PrcExact::RollingBall ball;
  ball.surface1 = plane;
  ball.edge2 = ball.spine = line;
  ball.domain = domain;
  PrcExact::BlendBoundary boundary;
  boundary.blend = ball.Make();
  boundary.points = {{1, 2, 3}, {4, 5, 6}};
  PrcExact::SampledFillet fillet;
  fillet.sections.resize(3);
  // These values make the record longer than its sections alone, so the reader must take them too
  // before the next record begins.
  fillet.further = {1, 2};
  const Ptr mapping =
      PrcExact::NonLinearMapping({}, PrcExact::LinearMapping({1, 0, 0, 0, 1, 0, 0, 0, 1}), 2);
  const struct {
    const char* what;
    Ptr shape;
  } cases[] = {
      {"intersection curve", intersection.Make()},
      {"boundary of a blend", boundary.Make()},
      {"blend of a rolling ball", ball.Make()},
      {"blend of curves", PrcExact::BlendOfCurves(line, line, line, domain)},
      {"fillet by sections", fillet.Make()},
      {"cylindrical coordinates", PrcExact::CylindricalCoordinates(plane, 0.1, domain)},
      {"offset surface", PrcExact::OffsetSurface(plane, 2, domain)},
      {"surface from curves", PrcExact::FromCurves({}, line, line, domain)},
      {"transformed surface", PrcExact::TransformedSurface(plane, mapping, domain)},
      {"transformed curve", PrcExact::TransformedCurve(line, mapping, {0, 2})},
      {"curve on a surface",
       PrcExact::CurveOnSurface(PrcExact::In2d(PrcExact::Line()), plane, 0.1, {0, 1})},
      {"composite", PrcExact::Composite({{line, true}, {line, false}}, false, {0, 2})},
      {"combination", PrcExact::EquationCurve(
                          {}, PrcExact::Combination({{2, PrcExact::Polynomial({1})}}), {}, {}, {})},
  };
  for (const auto& c : cases) {
    // 7053 is the last version whose rolling-ball blends have no flags and 7054 has them, so both
    // layouts are read.
    for (const unsigned version : {7053u, 7054u}) {
      SCOPED_TRACE(testing::Message() << c.what << ", version " << version);
      // A record read too short or too long would shift everything after it, and the circle or the
      // line would come out wrong.
      const ReadShapes read({c.shape, PrcExact::Circle(5), line}, version);
      ExpectPoints(read.Curve(1), kCircle);
      ExpectPoints(read.Curve(2), [](double t) { return QvgVector3d(t, 0, 0); });
    }
  }
}

// What a copy of a surface is known by.
TEST(ShapeRecords, NamesAndIdentifiersStayWithTheirShapes) {
  const Ptr named = PrcExact::Cylinder(2, {{0, 0}, {6, 3}}), plain = PrcExact::Circle(5);
  // The identifier and the name are written in front of the fields of the cylinder and must come
  // back unchanged.
  named->base = PrcExact::Record::Base{{}, "shaft", 77};
  const ReadShapes read({named, plain});
  QvPtr<QvgSurface> copy;
  // The question goes to a copy, not to the surface itself, so copying must carry the source
  // along.
  ASSERT_EQ(kStatusOk, read.Surface(0)->Copy(QvOut(copy)));
  const QvSourceForQvg* source = qvstep_GetSourceAsAdditionalData(*copy);
  ASSERT_TRUE(source);
  EXPECT_EQ(77u, source->ValueConst().ModellerData().PersistentId());
  EXPECT_STREQ(L"shaft", source->ValueConst().NameVal());
  // The circle was written without base data and must not pick up that of the cylinder before it.
  EXPECT_FALSE(qvstep_GetSourceAsAdditionalData(*read.Curve(1)));
}

// A quarter of a pipe of radius 2; v = 1 on the second rail.
static Ptr QuarterPipe(const PrcExact::Domain& domain) {
  // Three sections along Z, at heights 0, 1 and 2. Each has a point on either rail and the centre
  // between them, and the derivatives (0, 0, 1) say that all three move straight up with u.
  PrcExact::SampledFillet fillet;
  for (const double u : {0.0, 1.0, 2.0}) {
    PrcExact::SampledFillet::Section section;
    section.parameter = u;
    section.number = u == 1 ? 3 : 6;
    section.points = {{{{{2, 0, u}, {0, 2, u}, {0, 0, u}}}, {{{0, 0, 1}, {0, 0, 1}, {0, 0, 1}}}}};
    // From (2, 0) round the centre to (0, 2) is a quarter of a turn.
    section.angle = {PrcExact::kTurn / 4};
    fillet.sections.push_back(section);
  }
  fillet.reference = 1;
  fillet.domain = domain;
  return fillet.Make();
}

// Whichever way u and v run in the file.
TEST(ShapeRecords, FacesShowTheSameWithOtherParameters) {
  using namespace PrcExact;
  // Makes the surface of one kind with whatever parameters are given, so that everything but the
  // parameters stays the same between the three versions of it.
  const auto make = [](int kind, const Domain& d) {
    switch (kind) {
      case 0: return FromCurves({1, 2, 3}, Circle(5), Polyline({{0, 0, 0}, {0, 1, 3}}), d);
      case 1: return BlendOfCurves(Circle(10), Circle(13), {}, d);
      case 2: return CylindricalCoordinates(Plane({{0, 0}, {7, 7}}), 0, d);
      case 3: return OffsetSurface(Cylinder(2, {{0, 0}, {6, 3}}), 1, d);
      case 4: return QuarterPipe(d);
      default:
        return TransformedSurface(Sphere(2, {{0, -1}, {6, 1}}),
                                  LinearMapping({1, 0, 0, 0, 3, 1, 0, 0, 2}), d);
    }
  };
  // One domain for each kind, found by the same index, and lying within what the curves or the
  // surface beneath offer.
  const Domain own[] = {
      {{0.5, 0}, {2, 1}}, {{0, 1}, {kTurn, 2}}, {{3, 0}, {5, 2}},
      {{1, 0}, {4, 2}},   {{0, 0}, {2, 1}},     {{1, -1}, {4, 1}}};
  for (int kind = 0; kind < 6; ++kind) {
    SCOPED_TRACE(kind);
    const Domain& d = own[kind];
    Domain reversed = d, swapped = d;
    // Factor -1 with the offset min + max turns the range round without moving it: for 0.5 to 2
    // the offset is 2.5, so 0.5 gives 2 and 2 gives 0.5.
    reversed.a[0] = -1;
    reversed.b[0] = d.min[0] + d.max[0];
    // The limits of u and v change places together with the flag, so the domain still covers the
    // same piece of the surface.
    std::reverse(swapped.min.begin(), swapped.min.end());
    std::reverse(swapped.max.begin(), swapped.max.end());
    swapped.isSwapped = true;
    const ReadShapes read({make(kind, d), make(kind, reversed), make(kind, swapped)});
    const double area = read.Area(0);
    // Keeps the comparison from passing with three empty faces. The quarter pipe, for one, has 2 *
    // 90 degrees in radians * 2, about 6.28.
    EXPECT_GT(area, 5);
    // Other parameters may lead to other triangles, so the areas may differ by 0.2 percent.
    EXPECT_NEAR(area, read.Area(1), 0.002 * area);
    EXPECT_NEAR(area, read.Area(2), 0.002 * area);
  }
}

// A damaged face beside a sound one of 3 x 4.
TEST(ShapeRecords, SurfacesWithoutTheirPartsCostThemselves) {
  using namespace PrcExact;
  const Domain d;
  const Ptr line = Line(), plane = Plane(d);
  // The identity, so a case that uses it fails for the reason named and not because of its map.
  const Ptr same = LinearMapping({1, 0, 0, 0, 1, 0, 0, 0, 1});
  const struct {
    const char* what;
    Ptr surface;
  } cases[] = {
      {"a sum of one curve", FromCurves({}, line, {}, d)},
      {"circles without centres", BlendOfCurves({}, line, line, d)},
      {"no base in cylindrical coordinates", CylindricalCoordinates({}, 0, d)},
      {"a tolerance that is no number", CylindricalCoordinates({}, NAN, d)},
      {"nothing to map", TransformedSurface({}, same, d)},
      {"no map", TransformedSurface(plane, {}, d)},
      {"a map without its parts", TransformedSurface(plane, NonLinearMapping({}, same, 1), d)},
      {"an angle factor of 0", TransformedSurface(plane, NonLinearMapping(same, same, 0), d)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const ReadShapes read({c.surface, Plane({{0, 0}, {3, 4}})});
    // The face of a surface that could not be made is still there, and showing it must give
    // nothing rather than stop the body.
    EXPECT_NEAR(0, read.Area(0), 1e-9);
    // The plane of 3 by 4 was written behind the damaged surface, so its full area shows that the
    // file was read on correctly.
    EXPECT_NEAR(12, read.Area(1), 1e-9);
  }
}

// A composite takes its number before its parts.
TEST(ShapeRecords, SharedOnesAreReadOnce) {
  const Ptr circle = PrcExact::Circle(5), cylinder = PrcExact::Cylinder(2, {{0, 0}, {6, 3}});
  // The circle is first met inside the composite and written again later, where it can be a
  // reference by number. If the composite took its number after its parts, that number would lead
  // to another curve.
  const Ptr composite =
      PrcExact::Composite({{PrcExact::Line(), true}, {circle, true}}, false, {0, 2});
  const ReadShapes read({composite, circle, cylinder, cylinder, circle});
  // Equal pointers show that both places share one object rather than two equal ones.
  EXPECT_EQ(read.Curve(1), read.Curve(4));
  ExpectPoints(read.Curve(1), kCircle);
  // Without this check two null surfaces would count as equal.
  ASSERT_TRUE(read.Surface(2));
  EXPECT_EQ(read.Surface(2), read.Surface(3));
}
