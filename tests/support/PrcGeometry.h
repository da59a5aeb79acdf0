#pragma once

#include "tests/support/PrcModel.h"

/// Exact geometry as files hold it: curves, surfaces, functions, topology, and the contexts that
/// bodies stand in.
///
///     PrcExact::Context context;
///     context.bodies = {PrcExact::SingleWire(PrcExact::WireEdge(PrcExact::Circle(5)))};
///     PrcExact::Store(model.File(), {context});
///     part.items.Add<PrcCurveItem>().place = {1, 1};   // the first context's first body
///
/// What several records hold is given to all of them: the first one has it in full, the others its
/// number.  An empty pointer is written as one.  Each function makes a sound record with an
/// ordinary header; the header's fields can be changed, and the fields behind it replaced.
namespace PrcExact {

struct Record;
using Ptr = std::shared_ptr<Record>;

/// Writes one field or several, for the record that has them.
using Field = std::function<void(PrcWriter&, const Record&)>;

/// The parameters that a curve covers; its own parameter is a t + b.
struct Range {
  double min = 0, max = 1;
  double a = 1, b = 0;
};
/// The same for a surface, u before v.
struct Domain {
  std::array<double, 2> min = {0, 0}, max = {1, 1};
  std::array<double, 2> a = {1, 1}, b = {0, 0};
  bool isSwapped = false;
};

constexpr double kTurn = 6.283185307179586;

struct Record : PrcRecord {
  using PrcRecord::PrcRecord;

  struct Base {
    std::vector<PrcAttribute> attributes;
    PrcText name;
    unsigned id = 0;
  };
  std::optional<Base> base;
  unsigned extension = 0;                 // of curves and surfaces
  bool is3d = true;                       // of curves
  std::optional<PrcPlacement> placement;  // of curves and surfaces
  Range range;                            // of curves
  Domain domain;                          // of surfaces

  std::vector<Field> fields;

  bool IsCurve() const { return code >= 12 && code <= 26; }
  bool IsSurface() const { return code >= 77 && code <= 93; }
  bool IsFunction() const { return code >= 902 && code <= 912; }
  void WriteBody(PrcWriter& out) const override;

 private:
  void WriteBase(PrcWriter& out) const;
  void WritePlacement(PrcWriter& out) const;
};

/// Puts a curve into the parameter plane of a surface: only x and y of its points are stored.
Ptr In2d(Ptr curve);

// --- Curves --------------------------------------------------------------------------------------
// Each lies in the simple frame of its kind, and `placement` moves it.

Ptr Line(const Range& range = {});  // the x axis
Ptr Circle(double radius, const Range& range = {0, kTurn});
Ptr Ellipse(double radius1, double radius2, const Range& range = {0, kTurn});
Ptr Hyperbola(double semiAxis1, double semiAxis2, int type, const Range& range);
Ptr Parabola(double focalLength, int type, const Range& range);
Ptr Polyline(const std::vector<PrcPoint>& points);  // t counts the points
Ptr Composite(const std::vector<std::pair<Ptr, bool>>& curvesWithSense, bool isClosed,
              const Range& range);
Ptr TransformedCurve(const Ptr& curve, const Ptr& mapping, const Range& range);
Ptr EquationCurve(const Range& own, const Ptr& x, const Ptr& y, const Ptr& z, const Range& range);
/// Every knot as often as it counts.  Without weights it is not rational.
Ptr Spline(unsigned degree, const std::vector<PrcPoint>& points, const std::vector<double>& knots,
           const std::vector<double>& weights = {});
Ptr Helix(const PrcPoint& start, const PrcPoint& axisPoint, const PrcPoint& axisDirection,
          double pitch, double growth, bool turning, const Range& range);
Ptr HelixWithLaws(const PrcPoint& origin, const PrcPoint& z, const PrcPoint& x,
                  const std::array<double, 4>& stored, const Ptr& radius, const Ptr& height,
                  const Ptr& angle, const Range& range);
Ptr OffsetCurve(const Ptr& curve, const PrcPoint& planeNormal, double distance, const Range& range);
Ptr CurveOnSurface(const Ptr& curveIn2d, const Ptr& surface, double tolerance, const Range& range);

struct Limit {
  PrcPoint point = {};
  unsigned type = 2;
};

struct ChartPoint {
  PrcPoint point;
  std::array<double, 2> uv1, uv2;
  PrcPoint tangent;
  double parameter;
  double step;  // of the parameter for each unit of chord to the next point
  unsigned char flags = 3;
};

struct IntersectionCurve {
  Ptr surface1, surface2;
  bool flag1 = true, flag2 = true, newerFlag = false;
  std::vector<ChartPoint> chart;
  Limit start, end;
  double chordalTolerance = 0.001, tolerance = 0.001;
  bool lastFlag = true;
  Range range;

  Ptr Make() const;
};

struct BlendBoundary {
  Ptr blend;
  int side = 0;
  std::vector<PrcPoint> points;
  double tolerance = 0.001, second = 0;
  Ptr surface;
  std::array<bool, 3> newerFlags = {};
  std::array<double, 2> values = {};
  Limit start, end;
  Range range;

  Ptr Make() const;
};

// --- Surfaces ------------------------------------------------------------------------------------

Ptr Plane(const Domain& domain);
Ptr Cylinder(double radius, const Domain& domain);
Ptr Cone(double radius, double halfAngle, const Domain& domain);
Ptr Sphere(double radius, const Domain& domain);
Ptr Torus(double majorRadius, double minorRadius, const Domain& domain);
/// The points row by row: v runs fastest, and `countInV` makes a row.
Ptr SplineSurface(unsigned degreeU, unsigned degreeV, unsigned countInV,
                  const std::vector<PrcPoint>& points, const std::vector<double>& knotsU,
                  const std::vector<double>& knotsV, const std::vector<double>& weights = {});
/// Turns about the z axis of the frame that x and y make.
Ptr Revolution(const Ptr& profile, const PrcPoint& origin, const PrcPoint& x, const PrcPoint& y,
               const Domain& domain, double tolerance = 0);
Ptr Extrusion(const Ptr& profile, const PrcPoint& direction, const Domain& domain);
Ptr FromCurves(const PrcPoint& origin, const Ptr& first, const Ptr& second, const Domain& domain);
Ptr Ruled(const Ptr& first, const Ptr& second, const Domain& domain);
Ptr BlendOfCurves(const Ptr& centre, const Ptr& point, const Ptr& tangent, const Domain& domain);
Ptr TransformedSurface(const Ptr& surface, const Ptr& mapping, const Domain& domain);
Ptr CylindricalCoordinates(const Ptr& surface, double tolerance, const Domain& domain);
Ptr OffsetSurface(const Ptr& surface, double distance, const Domain& domain);

/// A ball that rolls along two sides, each of them a surface or a cliff's edge.
struct RollingBall {
  Ptr surface1, edge1, surface2, edge2, spine;
  std::array<bool, 3> newerFlags = {true, true, true};
  double radius1 = 1, radius2 = 1;
  Ptr further1, further2;
  bool isLinearInV = false;
  Domain domain;

  Ptr Make() const;
};

/// A fillet by sections: for each a point on either rail and on the spine, with two derivatives.
struct SampledFillet {
  struct Section {
    double parameter = 0;
    int number = 0;
    std::array<std::array<PrcPoint, 3>, 3> points = {};  // [derivative][rail 1, rail 2, spine]
    std::array<double, 3> angle = {};                    // [derivative]
  };
  std::vector<Section> sections;
  double reference = 0;
  std::array<double, 2> values = {};
  std::array<int, 5> integers = {};
  int orientation = 1;
  std::array<unsigned char, 3> flags = {};
  std::vector<double> further;
  Domain domain;

  Ptr Make() const;
};

// --- Functions -----------------------------------------------------------------------------------

Ptr Polynomial(const std::vector<double>& coefficients);  // the constant one first
/// offset + amplitude cos(frequency t - phase)
Ptr Trigonometric(double amplitude, double phase, double frequency, double offset);
Ptr Fraction(const Ptr& numerator, const Ptr& denominator);
/// a atan(b cos(c t + d))
Ptr ArcTangentOfCosine(double a, double b, double c, double d, double stored = 0);
Ptr Combination(const std::vector<std::pair<double, Ptr>>& functions);
/// The point as a row, times the matrix, which is given row by row.
Ptr LinearMapping(const std::array<double, 9>& matrix, const PrcPoint& translation = {});
Ptr NonLinearMapping(const Ptr& left, const Ptr& right, double angleFactor, double second = 0,
                     const std::array<int, 3>& integers = {});

// --- Topology ------------------------------------------------------------------------------------

Ptr Vertex(const PrcPoint& point, std::optional<double> tolerance = {});
Ptr MultipleVertex(const std::vector<PrcPoint>& points);
Ptr WireEdge(const Ptr& curve, std::optional<std::array<double, 2>> interval = {});
Ptr Edge(const Ptr& curve, const Ptr& start, const Ptr& end,
         std::optional<std::array<double, 2>> interval = {}, std::optional<double> tolerance = {});
/// Senses: 0 against, 1 along, 2 not known.
Ptr CoEdge(const Ptr& edge, const Ptr& curveIn2d = {}, int senseInLoop = 1, int senseOf2d = 1);
/// A coedge, and one written before it that shares its edge.
struct Neighbours {
  Neighbours(Ptr own, Ptr other = {}) : coedge(std::move(own)), neighbour(std::move(other)) {}
  Ptr coedge, neighbour;
};
Ptr Loop(const std::vector<Neighbours>& coedges, int senseOnSurface = 1);
/// With the number of loops for `outerLoop` the surface's own border is the outer one.
Ptr Face(const Ptr& surface, const std::vector<Ptr>& loops, int outerLoop = 0,
         std::optional<std::array<double, 4>> domain = {}, std::optional<double> tolerance = {});
Ptr Shell(const std::vector<std::pair<Ptr, int>>& facesWithSense, bool isClosed);
Ptr Connex(const std::vector<Ptr>& shells);

// Bodies.
/// The box has its lowest corner first.
Ptr Brep(const std::vector<Ptr>& connexes, std::optional<std::array<double, 6>> box = {});
Ptr SingleWire(const Ptr& edge);
Ptr WireBody(const std::vector<Ptr>& edges);
/// One open shell.
Ptr Sheet(const std::vector<Ptr>& faces);

/// Bodies that share what they are made of.
struct Context : PrcEntity {
  Context() : PrcEntity(141) {}
  unsigned char behaviour = 0;
  double granularity = 0.001, tolerance = 0.001;
  std::optional<double> smallestThickness, scale;
  std::vector<Ptr> bodies;  // an empty one leaves its number out
  /// The looks of all faces of the context in their order, those that have one.
  std::vector<std::optional<PrcGraphics>> faceGraphics;
  void WriteBody(PrcWriter& out) const override;
};

/// Makes the contexts the exact geometry of a file structure.
void Store(PrcFileStructure& file, const std::vector<Context>& contexts);

/// How finely a file wants its shapes cut.
struct Fineness {
  double chordHeightRatio = 2000;
  double angleTolerance = 40;  // degrees
};

/// A whole file: one part with an item for each body, all of them in one context.  `unit` is the
/// length of 1 in millimetres.
std::vector<unsigned char> FileOf(const Context& context, unsigned version = 8137,
                                  const Fineness& fineness = {}, double unit = 1);
std::vector<unsigned char> FileOf(const std::vector<Ptr>& bodies, unsigned version = 8137,
                                  double tolerance = 0.001);

}  // namespace PrcExact
