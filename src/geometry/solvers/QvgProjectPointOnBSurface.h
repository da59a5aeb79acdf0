#pragma once

#include <Geom_BSplineSurface.hxx>
#include <memory>
#include <vector>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "geometry/core/QvgDomain.h"
#include "geometry/shape/QvgProjectedPoint.h"

class GeomConvert_BSplineSurfaceToBezierSurface;
class QvgProjectPointOnBCurve;

/// Finds the points of one B-spline surface that are nearest to a given point, like
/// QvgProjectPointOnBCurve for curves.
class QvgProjectPointOnBSurface : public QvgCountedObject {
 public:
  static enum_QvStatus Create(const Handle(Geom_BSplineSurface) & surface,
                              QvgProjectPointOnBSurface*& projector);
  ~QvgProjectPointOnBSurface() override;

  /// The nearest points, those on the edges of `domain` and on creases included.
  enum_QvStatus ComputeMinima(const QvgVector3d& point, double tol, const QvgDomain* domain,
                              const double* target, const double* targetTol,
                              QvTStructArray<QvgProjPtOnSurf>& results);
  /// All places where the way from the point stands upright on the surface.
  enum_QvStatus ComputeLocalExtrema(const QvgVector3d& point, double tol, const QvgDomain* domain,
                                    const double* target, const double* targetTol,
                                    QvTStructArray<QvgProjPtOnSurf>& results);

  /// In bytes, and roughly.
  unsigned long GetMemorySize() const;

 private:
  struct Tree;

  // A line of constant u or v where the nearest point may lie although no way stands upright on it:
  // an edge of the domain, or a crease.
  struct Border {
    int axis = 0;  // 0 when u is constant
    double value = 0.0;
    bool hasBelow = false;  // whether the surface goes on below the value, and above it
    bool hasAbove = false;
    QvPtr<QvgProjectPointOnBCurve> projector;  // made when it is first needed
  };

  explicit QvgProjectPointOnBSurface(const Handle(Geom_BSplineSurface) & surface);
  void FindCreases(GeomConvert_BSplineSurfaceToBezierSurface& patches);
  void FindEdges(const QvgDomain& domain);
  enum_QvStatus PrepareProjector(Border& border) const;
  QvgVector3d TangentAcross(int axis, const QvgVector2d& uv, bool above) const;
  bool IsNearest(const Border& border, const QvgVector2d& uv, const QvgVector3d& way,
                 double tol) const;

  std::unique_ptr<Tree> m_tree;
  Handle(Geom_BSplineSurface) m_surface;
  QvgDomain m_edgeDomain;
  std::vector<Border> m_edges;    // of m_edgeDomain
  std::vector<Border> m_creases;  // of the whole surface
  unsigned long m_memorySize = 84;
};
