#pragma once

#include <map>
#include <string>
#include <vector>

#include "foundation/QvMatrix.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvgBoundingBox.h"

/// What a right reader finds in one exact body.  Lengths are those of the file, and points stand in
/// the body's own coordinates.  The figures come from the shapes themselves and hold to a
/// millionth; those of a compact body to its stored tolerance of 0.001 mm.
struct BodyTruth {
  std::string name;
  std::string kind;  ///< "solid", "sheet" or "curve"

  std::map<std::string, int> faces;   ///< by kind of surface: "plane", "spline surface", ...
  std::map<std::string, int> curves;  ///< edges by kind of curve: "line", "circle", ...
  int loops = 0;
  int edges = 0;
  int vertices = 0;

  double length = 0;  ///< of all edges, each once
  double area = 0;
  double curvedArea = 0;  ///< without the plane faces
  double areaError = 0;   ///< how far the area may be off beside that
  double volume = 0;      ///< 0 for what is no solid
  double volumeError = 0;  ///< how far the volume itself may be off
  QvgVector3d centre;     ///< of the volume, else of the area, else of the length
  QvgBoundingBox box;     ///< the tightest

  std::vector<QvMatrix> places;  ///< a world matrix for each place where the body stands

  struct Point {
    QvgVector3d position;
    QvgVector3d normal;  ///< out of the material, or out of a sheet's outer side; 0 on a curve
  };
  std::vector<Point> points;  ///< inside the faces' loops, or along the curve
};

/// The truths beside a file of exact bodies, in the order of the items of its parts.  What each
/// file shows is told in tests/import/data/bodies/README.md.
///
///     const BodyTruths truths("box-hole");
///     const ImportedScene scene(truths.File());
///     EXPECT_NEAR(truths.bodies[0].area, AreaOf(scene), 1e-3);
struct BodyTruths {
  explicit BodyTruths(const std::string& name);

  /// The names of all files; those of rarer kinds of geometry begin with "rare/".
  static std::vector<std::string> Names();
  /// The bytes of the PRC file.
  std::vector<unsigned char> File() const;

  std::string name;
  double unit = 1;  ///< millimetres in one length of the file
  std::vector<BodyTruth> bodies;
};
