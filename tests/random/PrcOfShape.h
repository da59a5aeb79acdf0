#pragma once

#include <TopoDS_Shape.hxx>
#include <optional>

#include "tests/support/PrcGeometry.h"
#include "tests/support/Random.h"

/// Turns the solids of an OpenCASCADE shape into exact bodies, in the ways of the files that people
/// have:
///
///     PrcExact::FileOf({PrcOfShape::Body(BRepPrimAPI_MakeTorus(10, 3).Shape(),
///     PrcOfShape::kSeams, 0.001)});
namespace PrcOfShape {

enum Way {
  kSeams,  // closed surfaces are cut open along an edge, and all edges have UV curves
  kRings,  // without such edges: a loop may run once round its surface
  kBare,   // likewise, and without UV curves
  kCompact,
};

/// What a file may leave out of a body, or say in another way.  A new one says everything plainly.
struct Wording {
  Wording() = default;
  explicit Wording(Random& random);
  /// Adds what only some systems say.
  void AddForeign(Random& random);

  /// Where all loops of a face that goes round its surface must tell their senses.
  unsigned char behaviour = 0;
  bool hasLoopSenses = true, hasFaceSenses = true;
  /// In 100: how many coedges with two curves tell the sense of one alone; vertices that are left
  /// out; edges that are parts of longer curves.
  int openCoEdges = 0, missingVertices = 0, partsOfCurves = 0;
  /// Where u begins on surfaces that turn about an axis.
  double startOfU = 0;
  /// In 100: how many faces and edges are stored as rarer kinds, where one fits (see RareKinds.h).
  int rareFaces = 0, rareEdges = 0;
  unsigned seedOfRareKinds = 1;

  // What only some systems say.
  /// Bare faces tell their part of the surface.  Those that go all round begin there; beside UV
  /// curves, it is the surface that does.
  std::optional<double> startOfTurns;
  /// Poles between two edges are edges without a curve, with a vertex at each end.
  bool hasLongPoles = false;
  /// How many times too long planes, cylinders and cones are.
  double excessOfDomains = 0;
  /// Rare edges are stored as crossings where surfaces only touch, too.
  bool hasTouches = false;
  /// How many times faster than its edge the first UV curve of each begins; it ends slower, as many
  /// times.  The other face's keeps the speed of the edge.
  double startSpeed = 1;
  /// Surfaces end where their faces do, to the last digit.
  bool hasTightDomains = false;
};

/// One body with a piece for each solid.  Throws what a std::exception or a Standard_Failure is
/// when the shape lacks something, or the compact form lacks its kinds of faces and edges.
PrcExact::Ptr Body(const TopoDS_Shape& shape, Way way, double tolerance,
                   const Wording& wording = {});

}  // namespace PrcOfShape
