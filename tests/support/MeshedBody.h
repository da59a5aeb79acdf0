/*
 * Runs the tessellation of a body up to plain triangles that tests can measure. TessellateFaces
 * fills one record for each face, DelaunayMesh cuts each record into triangles, and their corners
 * are gathered from the common pool of points. The records outlive a call of Mesh, so a second
 * call works on those of the first.
 */
#pragma once

#include <gtest/gtest.h>

#include "brep/QvBrepData.h"
#include "tessellation/brep/DelaunayMesh.h"
#include "tessellation/brep/FaceTessellation.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/support/MeshTruth.h"

inline QvGraphicParameters MeshSettings(double chordHeight) {
  QvGraphicParameters settings(
      2000.0, 40.0, QvGraphicParameters::kTessBoundary | QvGraphicParameters::kTessSeeds);
  settings.SetForceSameEdgeTessellation(true);
  settings.SetChordHeight(chordHeight);
  return settings;
}

/// A body cut into triangles, as an import does it.
struct MeshedBody {
  MeshedBody(QvBrepData& body, const QvGraphicParameters& settings) { Mesh(body, settings); }
  /// Again, with what the settings' passes leave of the last time.
  void Mesh(QvBrepData& body, const QvGraphicParameters& settings) {
    // The number of a record is that of its face, which the loop below needs to find the surface.
    failures = TessellateFaces(body, settings, *records);
    // Emptied at each call, so the triangles are those of the last one alone, while the records
    // stay.
    triangles.clear();
    for (unsigned int i = 0; i < records->GetNumberOfTessData(); ++i) {
      const QvPtr<QvSolidFaceTessData>& record = (*records)[i];
      if (!record) continue;
      // An unexpected status is noted as a failure of the test, but the loop goes on with the
      // other faces.
      EXPECT_EQ(kStatusOk, DelaunayMesh(*body.GetFace(i)->Surface(), *record));
      for (const QvTriangle& t : record->SingleTriangles()) {
        triangles.push_back({records->PoolOfPoints()->Point3d(t.PointIndex(0)),
                             records->PoolOfPoints()->Point3d(t.PointIndex(1)),
                             records->PoolOfPoints()->Point3d(t.PointIndex(2))});
      }
    }
  }
  double Area() const {
    double area = 0.0;
    for (const auto& t : triangles) area += ((t[1] - t[0]) * (t[2] - t[0])).length() / 2.0;
    return area;
  }

  // Made before the constructor's body runs, which already hands the array to Mesh.
  QvPtr<QvArrayOfTessData> records = new QvArrayOfTessData;
  int failures = 0;
  Triangles triangles;
};
