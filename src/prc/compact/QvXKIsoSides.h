#pragma once

#include "brep/QvCoEdge.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/shape/QvgCurve.h"

class QvFace;

/// The first two sides of an iso face, which are the stored ones.
struct QvXKIsoSides {
  QvPtr<QvCoEdge> coedge[2];
  QvPtr<QvgCurve> curve[2];
  bool isCircle[2] = {false, false};
  QvgAxis2Placement placement[2];  // of circles
  double radius[2] = {0.0, 0.0};

  /// 200 when a curve is missing.
  enum_QvStatus Take(const QvFace& face);
};

// What other iso kinds turn into when their sides are no circles.
enum_QvStatus QvXKSetIsoPlane(QvFace& face, const QvXKIsoSides& sides);
enum_QvStatus QvXKSetIsoCone(QvFace& face, const QvXKIsoSides& sides);
