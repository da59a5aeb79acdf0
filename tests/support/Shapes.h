/// Every kind of curve and surface.  Shapes_test.cpp checks what all of them promise, so that a new
/// kind adds one row in Shapes.cpp, and no test of its own for these things.  To check one kind:
///
///     ./test --gtest_filter='*Promises*/QvgTorus'
#pragma once

#include <functional>
#include <ostream>
#include <string>
#include <vector>

class QvgCurve;
class QvgSurface;

/// What can be asked of a shape.  A row leaves out what its kind does not have.
enum EShapePromise : unsigned {
  kEvaluated = 1,    ///< derivatives agree with differences
  kBoxed = 2,        ///< boxes hold every point
  kProjected = 4,    ///< the nearest point is found, and a point of the shape is its own
  kGuessed = 8,      ///< also from a start value
  kCopied = 16,      ///< a copy is equal, and is changed alone
  kTrimmed = 32,     ///< trimming keeps the points; reversing and stretching move them
  kMoved = 64,       ///< placements and factors, a mirror too, do the same to all points
  kConverted = 128,  ///< the B-spline lies within its tolerance, at the same parameters
  kCutOut = 256,     ///< of surfaces: curves of constant u or v lie on them
  kEverything = 511
};

template <class Shape>
struct ShapeKind {
  std::string name;
  std::function<Shape*()> make;  ///< a new one of ordinary size, about 1 to 100, with bounds
  unsigned promises = kEverything;
  /// How far points may be off: what the kind's own approximation or search leaves.
  double tolerance = 1e-9;

  friend void PrintTo(const ShapeKind& kind, std::ostream* out) { *out << kind.name; }
};
using CurveKind = ShapeKind<QvgCurve>;
using SurfaceKind = ShapeKind<QvgSurface>;

std::vector<CurveKind> EveryCurve();
std::vector<SurfaceKind> EverySurface();
