/*
 * Builds a file of one part with one to three bodies, each choice drawn from the caller's
 * generator. File() asks Body() for each of them, which works down through faces, loops and edges
 * to curves and surfaces, which in turn are made of others. Finished curves, surfaces, vertices
 * and coedges stay in pools as long as the object lives, so that later records, even those of
 * another body, can point at them again. m_depth, shared by curves, surfaces and functions, ends
 * the recursion.
 */
#pragma once

#include <cmath>
#include <limits>
#include <vector>

#include "fuzz/SectionMutation.h"
#include "tests/support/PrcGeometry.h"

/// Files of exact bodies whose records are sound one by one, and make no sense together: any curve
/// beside any surface, each made of others, with numbers at their limits.  Changed bytes seldom get
/// that far.
///
///     std::minstd_rand random(seed);
///     const Bytes file = RandomBodies(random).File();
class RandomBodies {
 public:
  explicit RandomBodies(Random& random) : m_random(random) {}

  Bytes File() {
    PrcModel model;
    const double ratios[] = {50, 50, 50, 200, 2000, 1e9, 0};
    model.File().chordHeightRatio = ratios[Below(7)];
    PrcPart& part = model.AddPart();
    PrcExact::Context context;
    const double tolerances[] = {0, 1e-8, 1e-3, 1e-3, 1, 1e9};
    context.tolerance = tolerances[Below(6)];
    context.granularity = Below(2) ? context.tolerance / 10 : tolerances[Below(6)];
    context.behaviour = Below(3) ? 0 : Below(256);
    if (Below(10) == 0) context.scale = Number();
    for (unsigned i = 1, count = 1 + Below(3); i <= count; ++i) {
      context.bodies.push_back(Body());
      // The item must fit its body, a PrcBrepItem for code 154 and a PrcCurveItem for a single
      // wire; `i` counts the bodies from 1 in the order of the list.
      const bool isBrep = context.bodies.back()->code == 154;
      PrcCurveItem& item = isBrep ? part.items.Add<PrcBrepItem>() : part.items.Add<PrcCurveItem>();
      item.place = {1, i};
    }
    PrcExact::Store(model.File(), {context});
    model.AddOccurrence({}, part);
    return model.Write();
  }

 private:
  using Ptr = PrcExact::Ptr;

  // From 0 to limit - 1, so limit must not be 0. As a condition, Below(n) == 0 holds once in n
  // times and plain Below(n) otherwise: Below(3) ? a : b takes a in two of three cases.
  std::size_t Below(std::size_t limit) { return ::Below(limit, m_random); }

  double Number() {
    constexpr double kTurn = PrcExact::kTurn, kEndless = std::numeric_limits<double>::infinity();
    static const double odd[] = {0,    0,     1,      -1,  kTurn, kTurn / 2, kTurn / 4,   360, 1e-9,
                                 1e-3, 12345, -12345, 1e6, 1e300, kEndless,  std::nan("")};
    // A quarter comes from `odd`, the rest from -10 to 9.99. The order of `odd` matters: seven
    // times in eight only its first 11 are open, which leaves -12345, 1e6, 1e300, infinity and NaN
    // to about one number in a hundred, as 1/4 * 1/8 * 5/16 = 0.0098.
    return Below(4) == 0 ? odd[Below(Below(8) ? 11 : 16)] : Below(2000) / 100.0 - 10;
  }
  double Size() { return Below(20) ? 0.1 + Below(1000) / 100.0 : Number(); }
  PrcPoint Point() { return {Number(), Number(), Number()}; }
  PrcPoint Direction() {
    const PrcPoint axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -1}};
    return Below(4) ? axes[Below(4)] : Point();
  }
  // `count` must be at least 1 for front() and back(). At least one list in three ends where it
  // began, which gives closed outlines.
  std::vector<PrcPoint> Points(std::size_t count) {
    std::vector<PrcPoint> points(count);
    for (PrcPoint& point : points) point = Below(10) ? PrcPoint{Size(), Size(), Size()} : Point();
    if (Below(3) == 0) points.back() = points.front();
    return points;
  }
  std::vector<double> Weights(std::size_t count) {
    // The loop fills the list at most once, as the first resize reaches `count`: half the time
    // there are no weights, otherwise `count` equal ones.
    std::vector<double> weights;
    while (Below(2) && weights.size() < count) weights.resize(count, Size());
    return weights;
  }
  std::vector<double> Knots(unsigned degree, std::size_t poles) {
    std::vector<double> knots;
    for (std::size_t i = 0; i < degree + 1 + poles; ++i) {
      // Clamped knots one apart: degree 2 with 4 poles gives 0, 0, 0, 1, 2, 2, 2. Poles must
      // outnumber the degree. One list in twenty then gets a number that may break the order.
      knots.push_back(i <= degree ? 0 : i >= poles ? poles - degree : i - degree);
    }
    if (Below(20) == 0) knots[Below(knots.size())] = Number();
    return knots;
  }
  PrcExact::Range Range() {
    PrcExact::Range range = {0, Below(3) ? Size() : PrcExact::kTurn};
    if (Below(4) == 0) range = {Number(), Number()};
    if (Below(10) == 0) range.a = Number(), range.b = Number();
    return range;
  }
  PrcExact::Domain Domain(double u = 0, double v = 0) {
    const PrcExact::Range across = Range(), along = Range();
    PrcExact::Domain domain = {
        {across.min, along.min}, {across.max, along.max}, {across.a, along.a}, {across.b, along.b}};
    // u and v are the natural extents, 0 for none. A turn starts at 0, while 12345, being over 7,
    // stands for -12345 to 12345.
    if (u && Below(3)) domain.min[0] = 0, domain.max[0] = u;
    if (v && Below(3)) domain.min[1] = v < 7 ? 0 : -v, domain.max[1] = v;
    domain.isSwapped = Below(10) == 0;
    return domain;
  }
  // Changes the record itself, which must not be null. The axes are drawn one by one and need not
  // be perpendicular.
  Ptr Placed(Ptr record) {
    if (Below(2)) return record;
    record->placement = PrcPlacement::At(Point());
    if (Below(2)) {
      record->placement->behaviour |= Below(3) ? 0x02 : Below(16);
      record->placement->xAxis = Direction();
      record->placement->yAxis = Direction();
      record->placement->scale = Size();
    }
    return record;
  }

  // Some stand in several places.
  template <class Make>
  Ptr Shared(std::vector<Ptr>& made, Make make) {
    if (!made.empty() && Below(5) == 0) return made[Below(made.size())];
    // Nested four deep, the chain ends: nineteen times in twenty with a line, even where a surface
    // was asked for, else with nothing. Callers have to expect null.
    if (m_depth > 3) return Below(20) ? PrcExact::Line() : Ptr();
    ++m_depth;
    const Ptr record = make();
    --m_depth;
    // Added only when finished, so a record can be shared but never contains itself.
    made.push_back(record);
    return record;
  }

  Ptr Function() {
    using namespace PrcExact;
    // m_depth is raised with each function and not lowered, so it counts the functions of the
    // whole tree rather than the nesting. Once it has passed 6, only the two kinds without parts
    // are left, and the tree ends.
    switch (Below(m_depth++ > 6 ? 2 : 5)) {
      case 0: return Polynomial({Number(), Number(), Number()});
      case 1: return Trigonometric(Number(), Number(), Number(), Number());
      case 2: return ArcTangentOfCosine(Number(), Number(), Number(), Number());
      case 3: return Fraction(Function(), Function());
      default: return Combination({{Number(), Function()}, {Number(), Function()}});
    }
  }
  Ptr AnyFunction() {
    // Function() leaves m_depth raised, which would make Shared() cut off the curves and surfaces
    // that follow.
    const int depth = m_depth;
    const Ptr function = Function();
    m_depth = depth;
    return function;
  }
  Ptr Mapping() {
    std::array<double, 9> matrix;
    for (double& value : matrix) value = Number();
    if (Below(2)) matrix = {1, 0, 0, 0, 2, 0, 0, 0, 1};
    const Ptr linear = PrcExact::LinearMapping(matrix, Point());
    return Below(4) ? linear : PrcExact::NonLinearMapping(linear, linear, Number());
  }

  // Plane and space curves have separate pools, since a curve marked as plane must not turn up
  // where one in space is needed.
  Ptr Curve(bool is3d = true) {
    return Shared(is3d ? m_curves : m_plane, [&] {
      const Ptr curve = MakeCurve(is3d);
      if (curve && !is3d) curve->is3d = false;
      return curve;
    });
  }
  Ptr MakeCurve(bool is3d) {
    using namespace PrcExact;
    // Plane curves come from the first nine cases alone. Splines have two cases and are twice as
    // likely as a line.
    switch (Below(is3d ? 16 : 9)) {
      case 0: return Placed(Line(Range()));
      case 1: return Placed(Circle(Size(), Range()));
      case 2: return Placed(Ellipse(Size(), Size(), Range()));
      case 3: return Placed(Hyperbola(Size(), Size(), Below(2), Range()));
      case 4: return Placed(Parabola(Size(), Below(2), Range()));
      case 5: return Placed(Polyline(Points(2 + Below(6))));
      case 6:
      case 7: {
        const unsigned degree = 1 + Below(4), poles = degree + 1 + Below(5);
        return Spline(degree, Points(poles), Knots(degree, poles), Weights(poles));
      }
      case 8:
        return Placed(
            Composite({{Curve(is3d), Below(2)}, {Curve(is3d), Below(2)}}, Below(2), Range()));
      case 9: return Placed(TransformedCurve(Curve(), Mapping(), Range()));
      case 10:
        return Placed(EquationCurve(Range(), AnyFunction(), AnyFunction(), AnyFunction(), Range()));
      case 11:
        return Placed(Helix(Point(), Point(), Direction(), Number(), Number(), Below(2), Range()));
      case 12:
        return Placed(HelixWithLaws(Point(), Direction(), Direction(), {}, AnyFunction(),
                                    AnyFunction(), AnyFunction(), Range()));
      case 13: return Placed(OffsetCurve(Curve(), Direction(), Number(), Range()));
      case 14: {
        // Without a surface there is no curve on it, so the null itself is returned.
        const Ptr surface = Surface();
        return surface ? Placed(CurveOnSurface(Curve(false), surface, Size(), Range())) : surface;
      }
      default: {
        IntersectionCurve section;
        section.surface1 = Surface();
        section.surface2 = Surface();
        for (const PrcPoint& point : Points(1 + Below(5))) {
          // The size before adding gives the parameters 0, 1, 2 and so on. Points() returns at
          // least one here, so front() and back() below exist.
          section.chart.push_back({point, {Number(), Number()}, {Number(), Number()}, Direction(),
                                   section.chart.size() * 1.0, 1});
        }
        section.start.point = section.chart.front().point;
        section.end.point = section.chart.back().point;
        section.range = Range();
        return section.Make();
      }
    }
  }

  Ptr Surface() {
    return Shared(m_surfaces, [&] { return MakeSurface(); });
  }
  Ptr MakeSurface() {
    using namespace PrcExact;
    switch (Below(17)) {
      case 0: return Placed(Plane(Domain()));
      case 1: return Placed(Cylinder(Size(), Domain(kTurn, 12345)));
      case 2: return Placed(Cone(Size(), Below(2) ? 0.3 : Number(), Domain(kTurn, 12345)));
      case 3: return Placed(Sphere(Size(), Domain(kTurn, kTurn / 4)));
      case 4: return Placed(Torus(Size(), Size(), Domain(kTurn, kTurn)));
      case 5:
      case 6: {
        const unsigned u = 1 + Below(3), v = 1 + Below(3);
        const unsigned polesU = u + 1 + Below(4), polesV = v + 1 + Below(4);
        return SplineSurface(u, v, polesV, Points(polesU * polesV), Knots(u, polesU),
                             Knots(v, polesV), Weights(polesU * polesV));
      }
      case 7: return Placed(Revolution(Curve(), Point(), Direction(), Direction(), Domain(kTurn)));
      case 8: return Placed(Extrusion(Curve(), Direction(), Domain()));
      case 9: return Placed(FromCurves(Point(), Curve(), Curve(), Domain()));
      case 10: return Placed(Ruled(Curve(), Curve(), Domain()));
      case 11: return Placed(TransformedSurface(Surface(), Mapping(), Domain()));
      case 12: return Placed(OffsetSurface(Surface(), Number(), Domain()));
      case 13: return Placed(CylindricalCoordinates(Surface(), Size(), Domain()));
      case 14: return Placed(BlendOfCurves(Curve(), Curve(), Curve(), Domain()));
      default: {
        RollingBall ball;
        ball.surface1 = Surface();
        ball.surface2 = Surface();
        ball.spine = Curve();
        ball.radius1 = ball.radius2 = Size();
        ball.domain = Domain();
        return ball.Make();
      }
    }
  }

  Ptr Vertex() {
    if (!m_vertices.empty() && Below(2)) return m_vertices[Below(m_vertices.size())];
    m_vertices.push_back(PrcExact::Vertex(Point(), Below(4) ? std::optional<double>() : Size()));
    return m_vertices.back();
  }
  Ptr Loop() {
    std::vector<PrcExact::Neighbours> coedges;
    for (std::size_t count = 1 + Below(4); count > 0; --count) {
      // Only coedges of finished faces can be neighbours, as m_newCoedges holds back those of the
      // face in work.
      const bool isKnown = !m_coedges.empty() && Below(3) == 0;
      const Ptr neighbour = isKnown ? m_coedges[Below(m_coedges.size())] : Ptr();
      const PrcExact::Range range = Range();
      const Ptr edge =
          PrcExact::Edge(Curve(), Below(3) ? Vertex() : Ptr(), Below(3) ? Vertex() : Ptr(),
                         Below(3) ? std::optional<std::array<double, 2>>()
                                  : std::array<double, 2>{range.min, range.max});
      const unsigned poles = 2 + Below(3);
      const Ptr inPlane =
          Below(2) ? Ptr() : PrcExact::In2d(PrcExact::Spline(1, Points(poles), Knots(1, poles)));
      coedges.emplace_back(PrcExact::CoEdge(edge, inPlane, Below(3), Below(3)), neighbour);
    }
    for (const PrcExact::Neighbours& coedge : coedges) m_newCoedges.push_back(coedge.coedge);
    return PrcExact::Loop(coedges, Below(3));
  }
  Ptr Face() {
    std::vector<Ptr> loops;
    while (Below(3) && loops.size() < 4) loops.push_back(Loop());
    // From -1 to the number of loops: for 2 loops -1, 0, 1 or 2, of which the first and last name
    // no loop. The cast comes before the subtraction, as an unsigned 0 - 1 would wrap round.
    const Ptr face =
        PrcExact::Face(Surface(), loops, static_cast<int>(Below(loops.size() + 2)) - 1);
    // Written before the next face.
    m_coedges.insert(m_coedges.end(), m_newCoedges.begin(), m_newCoedges.end());
    m_newCoedges.clear();
    return face;
  }
  Ptr Body() {
    // Starts the nesting afresh for each body, while the pools stay filled.
    m_depth = 0;
    if (Below(4) == 0) return PrcExact::SingleWire(PrcExact::WireEdge(Curve()));
    std::vector<std::pair<Ptr, int>> faces;
    for (std::size_t count = 1 + Below(4); count > 0; --count) faces.emplace_back(Face(), Below(3));
    return PrcExact::Brep({PrcExact::Connex({PrcExact::Shell(faces, Below(2))})});
  }

  Random& m_random;
  int m_depth = 0;
  std::vector<Ptr> m_curves, m_plane, m_surfaces, m_vertices, m_coedges, m_newCoedges;
};
