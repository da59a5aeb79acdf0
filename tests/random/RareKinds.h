#pragma once

#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <optional>

#include "tests/random/PrcOfGeometry.h"
#include "tests/support/Random.h"

/// Faces and edges of a shape, stored as rarer kinds that have the same points:
///
///     RareKinds rare(shape, /*precision=*/1e-5, /*seed=*/5);
///     if (const auto surface = rare.SurfaceOf(face, bounds)) return *surface;
class RareKinds {
 public:
  RareKinds(const TopoDS_Shape& shape, double precision, unsigned seed);

  /// As what a rolling ball leaves, sections, a sum of curves, circles along a curve, or an offset.
  /// Nothing when the face is none of these.
  std::optional<PrcOfShape::StoredSurface> SurfaceOf(const TopoDS_Face& face,
                                                     const PrcOfShape::Bounds& bounds);

  using SurfaceOfFace = std::function<const PrcOfShape::StoredSurface&(const TopoDS_Face&)>;
  /// As the crossing of both faces, or as the line along which a ball touches one of them.  Null
  /// when the edge is neither.  With `mayTouch`, faces that only touch count as crossing.
  PrcExact::Ptr CurveOf(const TopoDS_Edge& edge, const SurfaceOfFace& surfaceOf,
                        bool mayTouch = false);

  /// A place on two surfaces.
  struct Crossing {
    gp_Pnt point;
    gp_Pnt2d uv[2];
    gp_Vec tangent;
    bool runsAgainst = false;  // the product of both normals: it turns where surfaces touch
  };

 private:
  struct Tube;
  struct Contact;
  std::vector<Crossing> WayOf(const Tube& tube, const std::array<Contact, 2>& contacts);
  using Stored = std::optional<PrcOfShape::StoredSurface>;

  Stored AsBall(const Tube& tube, const TopoDS_Face& face);
  Stored AsSections(const Tube& tube) const;
  Stored AsCircles(const Tube& tube) const;
  Stored AsSum(const Handle(Geom_Surface) & surface, const PrcOfShape::Bounds& bounds) const;
  Stored AsOffset(const Handle(Geom_Surface) & surface, const PrcOfShape::Bounds& bounds);

  std::optional<Tube> TubeOf(const Handle(Geom_Surface) & surface,
                             const PrcOfShape::Bounds& bounds);
  Contact ContactOf(const Tube& tube, double across, const TopoDS_Face& face);

  double m_size, m_precision;
  Random m_random;
  TopTools_IndexedDataMapOfShapeListOfShape m_facesOfEdges;
};
