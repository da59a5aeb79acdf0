#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

/// One of two sets of triangles that are compared.
struct QvComparedTriangles {
  const QvTStructArray<QvgVector3d>& points;
  const QvTArray<unsigned int>& triangles;       // the numbers of three points for each
  const QvTArray<double>* tolerances = nullptr;  // one for each triangle, if they have their own
  const QvTArray<unsigned int>* ids = nullptr;   // one for each triangle
  QvTArray<unsigned int>* failing = nullptr;     // gets the ids of those too far away, each once
};

/// Measures how far the centre of each triangle lies from the other set, and says whether none lies
/// farther than `tolerance`.  The second set's triangles are measured only when the first set's are
/// all near.  `maxDistance`, if given, becomes the largest distance.  Always 0.
enum_QvStatus CompareTessellations(const QvComparedTriangles& a, const QvComparedTriangles& b,
                                   double tolerance, bool& same, double* maxDistance = nullptr);

/// The squared distance from a point to a triangle, which may be as thin as a line.  `closest`, if
/// given, becomes the triangle's nearest point.
double QvUGeomTrianglePointSqrDistance(const QvgVector3d triangle[3], const QvgVector3d& point,
                                       QvgVector3d* closest = nullptr);
