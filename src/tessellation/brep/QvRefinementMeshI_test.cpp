/*
 * Bodies read from files are refined at two chord heights, and the meshes are held against known
 * volumes and areas and against surfaces of Open CASCADE. RefinedBody runs the mesh steps in their
 * order and keeps the statuses, the shared pool and the triangle records. FaceJudge then takes one
 * face's record and looks for angles that are too small and for triangle middles too far from the
 * surface. The test also asks that the finer mesh be no worse than the coarser one.
 */
#include "tessellation/brep/QvRefinementMeshI.h"

#include <gtest/gtest.h>

#include <GeomAPI_PointsToBSpline.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <map>
#include <set>

#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/MeshTruth.h"
#include "tests/support/ReadBodies.h"

namespace {

gp_Pnt Point(const QvgVector3d& p) { return {p.x, p.y, p.z}; }

// A surface as the independent kernel has it.
Handle(Geom_Surface) IndependentSurface(const QvgSurface& surface) {
  if (const auto* const patch = QvCast<QvgBSplineSurface>(&surface)) {
    return Handle(Geom_Surface)(patch->GetOccSurface());
  }
  if (const auto* const turned = QvCast<QvgSurfOfRevolution>(&surface)) {
    QvgVector3d axis, direction;
    // The axis goes through the surface's transform because it has to lie in the same space as the
    // profile points evaluated below.
    surface.GetTransform().TransformAnalyticPoint(turned->Axis().GetLocation(), axis);
    surface.GetTransform().TransformAnalyticVector(turned->Axis().GetDirection(), direction);
    constexpr int kPoints = 101;
    TColgp_Array1OfPnt profile(1, kPoints);
    // Samples the profile in 100 equal steps at one fixed turn; which turn does not matter, as the
    // curve is revolved afterwards. IsSwapUV tells which parameter runs along the profile. The
    // array counts from 1, hence i + 1.
    for (int i = 0; i < kPoints; ++i) {
      const double along = i / (kPoints - 1.0);
      QvgVector3d point;
      EXPECT_EQ(kStatusOk, surface.EvaluatePoint(surface.IsSwapUV()
                                                     ? surface.GetDomain().PointAt(along, 0.3)
                                                     : surface.GetDomain().PointAt(0.3, along),
                                                 point));
      profile.SetValue(i + 1, Point(point));
    }
    return new Geom_SurfaceOfRevolution(
        GeomAPI_PointsToBSpline(profile, 3, 8, GeomAbs_C2, 1e-6).Curve(),
        gp_Ax1(Point(axis), gp_Dir(direction.x, direction.y, direction.z)));
  }
  // Whatever gets here is taken for a plane through the middle of the domain, so another kind of
  // curved surface needs a branch of its own above.
  QvgVector3d origin, normal;
  EXPECT_EQ(kStatusOk, surface.EvaluatePoint(surface.GetDomain().Center(), origin));
  EXPECT_EQ(kStatusOk, surface.EvaluateNormal(surface.GetDomain().Center(), 1e-9, false, normal));
  return new Geom_Plane(Point(origin), gp_Dir(normal.x, normal.y, normal.z));
}

// The height is a length, the farthest that a triangle's middle may lie from the surface; the
// angle is the smallest allowed, in degrees.
struct Limits {
  double chordHeight = 0.1;
  double angle = 20.0;
};

// A body run through all steps.
struct RefinedBody {
  // The temporary mesh lives until the other constructor has returned. The results stay in pool
  // and array, which belong to this object.
  RefinedBody(const QvPtr<QvBrepData>& body, const Limits& limits)
      : RefinedBody(body, limits, *std::make_unique<QvRefinementMeshI>(1000)) {}
  RefinedBody(const QvPtr<QvBrepData>& body, const Limits& limits, QvRefinementMeshI& mesh) {
    mesh.ReSet(body, pool, limits.chordHeight, /*angle=*/0.5, limits.angle, QvGraphicParameters());
    // All three steps run even if one fails, and their statuses are kept for the test to assert
    // one by one.
    wire = mesh.ComputeWire();
    uv = mesh.ComputeUV();
    faces = mesh.ComputeDelaunayMesh(array);
  }

  Triangles All() const {
    Triangles all;
    for (const QvPtr<QvSolidFaceTessData>& record : array->TessData()) {
      for (const QvTriangle& t : record->SingleTriangles()) {
        all.push_back({pool->Point3d(t.PointIndex(0)), pool->Point3d(t.PointIndex(1)),
                       pool->Point3d(t.PointIndex(2))});
      }
    }
    return all;
  }

  QvPtr<QvNormalizedPoolOfPoints> pool = new QvNormalizedPoolOfPoints;
  QvPtr<QvArrayOfTessData> array = new QvArrayOfTessData;
  enum_QvStatus wire, uv, faces;
};

double AngleAt(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& c) {
  const QvgVector3d ab = b - a, ac = c - a;
  // The product of two vectors is the cross product here. With atan2 neither side needs unit
  // length, and very small angles stay exact where an arc cosine would lose digits.
  return std::atan2((ab * ac).length(), ab.dot(ac)) * 180.0 / QvgMath::Pi();
}

// Adds up signed tetrahedra from the origin. The sum is a volume for a closed mesh alone; for an
// open sheet it changes with the place of the origin.
double VolumeOf(const Triangles& triangles) {
  double volume = 0.0;
  for (const auto& t : triangles) volume += t[0].dot(t[1] * t[2]) / 6.0;
  return volume;
}
double AreaOf(const Triangles& triangles) {
  double area = 0.0;
  for (const auto& t : triangles) area += ((t[1] - t[0]) * (t[2] - t[0])).length() / 2.0;
  return area;
}

// What the limits say of one face's triangles, or an empty text.
class FaceJudge {
 public:
  FaceJudge(const QvgSurface& surface, const QvSolidFaceTessData& record)
      : m_surface(surface), m_independent(IndependentSurface(surface)), m_record(record) {
    for (const QvArrayOfStripes& loop : record.Loops()) {
      for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
        for (unsigned int i = 1; i < stripe->GetNumberOfPoints(); ++i) {
          const QvgVector3d a = At(stripe->GetRealIndexInPool(i - 1));
          const QvgVector3d b = At(stripe->GetRealIndexInPool(i));
          // Both directions go in, because neighbouring triangles may run along the outline either
          // way.
          m_outline.insert({Key(a), Key(b)});
          m_outline.insert({Key(b), Key(a)});
        }
      }
    }
  }

  std::string Fault(const Limits& limits) const {
    const auto& triangles = m_record.SingleTriangles();
    // Picks at most 100 triangles for projection: 250 of them give a step of 3, fewer than 100 a
    // step of 1. The angles are still checked on all.
    const unsigned int step = triangles.GetSize() / 100 + 1;  // projections take long
    for (unsigned int i = 0; i < triangles.GetSize(); ++i) {
      const QvgVector3d corners[] = {At(triangles[i].PointIndex(0)), At(triangles[i].PointIndex(1)),
                                     At(triangles[i].PointIndex(2))};
      if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) {
        continue;  // at a pole
      }
      for (int k = 0; k < 3; ++k) {
        const QvgVector3d &a = corners[k], &b = corners[(k + 1) % 3], &c = corners[(k + 2) % 3];
        // An angle between two pieces of the outline is given by the outline and no refinement
        // inside the face can widen it, so it is excused, as are corners at a pole.
        if (AngleAt(a, b, c) < limits.angle - 1e-3 && !(IsOutline(a, b) && IsOutline(a, c)) &&
            !IsPole(a)) {
          return "an angle of " + std::to_string(AngleAt(a, b, c));
        }
      }
      const QvgVector3d middle = (corners[0] + corners[1] + corners[2]) * (1.0 / 3.0);
      if (i % step != 0) continue;
      const double distance =
          GeomAPI_ProjectPointOnSurf(Point(middle), m_independent).LowerDistance();
      // The extra 1e-5 leaves room for the rebuilt profile, which is itself fitted with a
      // tolerance of 1e-6.
      if (distance > limits.chordHeight + 1e-5) {
        return "a middle off by " + std::to_string(distance);
      }
    }
    return "";
  }

 private:
  using Place = std::array<double, 3>;
  // Exact coordinates serve as the key, so that points with different indices at one place still
  // match. That works because they are read from the pool and never recomputed.
  static Place Key(const QvgVector3d& p) { return {p.x, p.y, p.z}; }
  QvgVector3d At(int index) const { return m_record.PoolOfPoints()->Point3d(index); }
  bool IsOutline(const QvgVector3d& a, const QvgVector3d& b) const {
    return m_outline.count({Key(a), Key(b)}) != 0;
  }
  bool IsPole(const QvgVector3d& point) const {
    const QvgDomain domain = m_surface.GetDomain();
    // Two opposite corners are enough: each side of the domain passes through one of them, so a
    // side that shrinks to a pole is met.
    for (const QvgVector2d& uv : {domain.Min(), domain.Max()}) {
      QvgVector3d pole;
      bool alongU = false, isPole = false;
      if (!QvFailed(m_surface.IsSingularity(uv, 1e-6, alongU, isPole)) && isPole &&
          !QvFailed(m_surface.EvaluatePoint(uv, pole)) && pole.Distance(point) < 1e-4) {
        return true;
      }
    }
    return false;
  }

  const QvgSurface& m_surface;
  const Handle(Geom_Surface) m_independent;
  const QvSolidFaceTessData& m_record;
  std::set<std::pair<Place, Place>> m_outline;
};

}  // namespace

TEST(QvRefinementMeshI, KeepsToHeightAndAngle) {
  for (const char* name : {"box", "cylinder", "cone", "sphere", "torus", "rounded-box",
                           "revolution", "patch-trimmed"}) {
    const BodyTruths truths(name);
    const BodyTruth& truth = truths.bodies[0];
    const ReadBodies read(truths.File());
    // The first height has nothing to compare with, and any finite error is below these. The
    // second may exceed the first by no more than 1e-2.
    double volumeOff = HUGE_VAL, areaOff = HUGE_VAL;
    for (const double height : {0.5, 0.1}) {
      SCOPED_TRACE(name + (" " + std::to_string(height)));
      const RefinedBody refined(read.bodies[0], {height, 20.0});
      ASSERT_EQ(kStatusOk, refined.wire);
      ASSERT_EQ(kStatusOk, refined.uv);
      ASSERT_EQ(kStatusOk, refined.faces);
      const Triangles all = refined.All();
      EXPECT_EQ("", MeshFault(truth, all, height));
      // Face i is judged by record i, so the counts must agree before the loop starts.
      ASSERT_EQ(read.bodies[0]->FaceCount(), refined.array->GetNumberOfTessData());
      for (unsigned int i = 0; i < read.bodies[0]->FaceCount(); ++i) {
        EXPECT_EQ("", FaceJudge(*read.bodies[0]->GetFace(i)->Surface(), *(*refined.array)[i])
                          .Fault({height, 20.0}));
      }
      const double volume = std::fabs(VolumeOf(all) - truth.volume);
      const double area = std::fabs(AreaOf(all) - truth.area);
      if (truth.kind == "solid") {
        EXPECT_LE(volume, volumeOff + 1e-2);
      }
      EXPECT_LE(area, areaOff + 1e-2);
      volumeOff = volume;
      areaOff = area;
    }
  }
}
