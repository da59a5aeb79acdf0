#pragma once

#include "tests/support/PrcGeometry.h"

class QvXKPackedBody;

/// Exact bodies in the compact form: points on a grid, and of a four-sided face only two edges.
///
///     using namespace PrcCompact;
///     const std::vector<Edge> border = {{a, b}, {b, c}, {c, d}, {d, a}};
///     PrcExact::FileOf({Body({{kPlanePatch, {border}, PrcPoint{0, 0, 1}}})});
///
/// Faces that name the same edge share it, and so do edges their vertices.
namespace PrcCompact {

struct Edge;

/// What the ends of an edge leave open of its curve.
struct Curve {
  enum Kind { kLine, kArc, kArcThrough, kCircle, kChain };
  Kind kind = kLine;
  PrcPoint point = {};      // the centre, or the point that the arc runs through
  PrcPoint axis = {};       // of a whole circle
  bool isLong = false;      // more than half a turn
  std::vector<Edge> parts;  // of a chain
};

struct Edge {
  PrcPoint start, end;
  Curve curve = {};
};

Curve Arc(const PrcPoint& centre, bool isLong = false);
Curve ArcThrough(const PrcPoint& point);
Curve Circle(const PrcPoint& centre, const PrcPoint& axis);
Curve Chain(const std::vector<Edge>& parts);

/// One span in each direction, without weights.  v runs fastest.
struct Spline {
  unsigned degreeU, degreeV;
  std::vector<PrcPoint> points;
};

struct Face {
  unsigned kind;  // see below
  std::vector<std::vector<Edge>> loops;
  std::optional<PrcPoint> normal = {};  // of a plane, of length 1
  std::optional<Spline> spline = {};
  bool isTurned = false;  // the outside is where the surface's normal does not point

  bool HasFourSides() const { return kind < 8; }
};

// Faces between lines of their surface.  The loop begins with the two edges that are stored, on a
// torus with a turn about its axis.
constexpr unsigned kPlanePatch = 2, kCylinderPatch = 3, kTorusPatch = 4, kSpherePatch = 5,
                   kConePatch = 6;
constexpr unsigned kSplinePatch = 7;  // its loop runs along v = 0, then along u = 1
constexpr unsigned kPlane = 8;        // with any border

/// A body of one shell.
PrcExact::Ptr Body(const std::vector<Face>& faces, double tolerance = 0.001);
/// A body that was packed: its records, bit by bit.  It has to live until the file is written.
PrcExact::Ptr Body(const QvXKPackedBody& packed);

}  // namespace PrcCompact
