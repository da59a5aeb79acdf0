/*
 * Runs the refinement mesher over whole bodies and judges the triangles from outside, by
 * closedness, area, volume, smallest angle and distance to the surface. A RefinedBody takes a body
 * through ReSet, ComputeWire, ComputeUV and ComputeDelaunayMesh in that order and keeps the three
 * statuses with the pool and the array, so that a test can expect a failure and still look at the
 * mesh. GapsIn works on point numbers, whereas FaceJudge works on coordinates and measures against
 * surfaces of the OCC kernel. Further tests use hand-made bodies, among them two-sided sheets
 * whose second plane can be made to throw on a chosen evaluation through static counters.
 */
#include "tessellation/refined/QvRefinementMeshI.h"

#include <gtest/gtest.h>

#include <GeomAPI_PointsToBSpline.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <map>
#include <set>
#include <stdexcept>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "prc/compact/QvXKPackedBody.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/random/RandomPart.h"
#include "tests/support/Bodies.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/MeshTruth.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/ReadBodies.h"
#include "tests/support/RingedBody.h"

namespace {

gp_Pnt Point(const QvgVector3d& p) { return {p.x, p.y, p.z}; }

// A surface as the independent kernel has it.
Handle(Geom_Surface) IndependentSurface(const QvgSurface& surface) {
  // A spline patch hands out its own kernel surface, so here the projection is independent, but
  // not the geometry itself.
  if (const auto* const patch = QvCast<QvgBSplineSurface>(&surface)) {
    return Handle(Geom_Surface)(patch->GetOccSurface());
  }
  if (const auto* const turned = QvCast<QvgSurfOfRevolution>(&surface)) {
    QvgVector3d axis, direction;
    // The axis is taken through the surface's transform, because it has to lie in the same space
    // as the evaluated points of the profile below.
    surface.GetTransform().TransformAnalyticPoint(turned->Axis().GetLocation(), axis);
    surface.GetTransform().TransformAnalyticVector(turned->Axis().GetDirection(), direction);
    constexpr int kPoints = 101;
    TColgp_Array1OfPnt profile(1, kPoints);
    // Walks the profile at a fixed 0.3 of the turning parameter, with along going from 0 to 1 in
    // steps of 0.01. A surface with swapped parameters has its profile along the first one, hence
    // the two ways to ask. The kernel's array begins at 1, so sample i goes to place i + 1.
    for (int i = 0; i < kPoints; ++i) {
      const double along = i / (kPoints - 1.0);
      QvgVector3d point;
      EXPECT_EQ(kStatusOk,
                surface.EvaluatePoint(surface.IsSwapUV() ? surface.GetDomain().PointAt(along, 0.3)
                                                         : surface.GetDomain().PointAt(0.3, along),
                                      point));
      profile.SetValue(i + 1, Point(point));
    }
    // The profile is fitted with degrees 3 to 8 to within 1e-6, which stays below the 1e-5 that
    // Fault grants for such errors.
    return new Geom_SurfaceOfRevolution(
        GeomAPI_PointsToBSpline(profile, 3, 8, GeomAbs_C2, 1e-6).Curve(),
        gp_Ax1(Point(axis), gp_Dir(direction.x, direction.y, direction.z)));
  }
  // Whatever is neither a patch nor turned is taken as flat: the plane through the middle of the
  // domain with the normal found there. A new kind of curved surface needs a branch of its own
  // above, or its triangles are measured against a tangent plane.
  QvgVector3d origin, normal;
  EXPECT_EQ(kStatusOk, surface.EvaluatePoint(surface.GetDomain().Center(), origin));
  EXPECT_EQ(kStatusOk, surface.EvaluateNormal(surface.GetDomain().Center(), 1e-9, false, normal));
  return new Geom_Plane(Point(origin), gp_Dir(normal.x, normal.y, normal.z));
}

// What a test asks of the mesher. The angle is the smallest one wanted in a triangle, in degrees,
// and 0 asks for none. Many tests give only the first two values, and turn then stays at 0.5.
// ReSet takes them in another order: height, turn, angle.
struct Limits {
  double chordHeight = 0.1;
  double angle = 20.0;
  double turn = 0.5;
};

// A body run through all steps.
struct RefinedBody {
  // The mesher made here lives until the other constructor returns and is gone afterwards. A test
  // that wants to ask it for its edges must bring its own, through the constructor below.
  RefinedBody(const QvPtr<QvBrepData>& body, const Limits& limits)
      : RefinedBody(body, limits, *std::make_unique<QvRefinementMeshI>(1000)) {}
  // Every step runs whatever the one before returned, and nothing is asserted here, since several
  // tests expect a failing status together with a usable mesh.
  RefinedBody(const QvPtr<QvBrepData>& body, const Limits& limits, QvRefinementMeshI& mesh) {
    mesh.ReSet(body, pool, limits.chordHeight, limits.turn, limits.angle, QvGraphicParameters());
    wire = mesh.ComputeWire();
    uv = mesh.ComputeUV();
    faces = mesh.ComputeDelaunayMesh(array);
  }

  // Copies the corners out of the pool, face by face in the order of the array, so the result
  // outlives this object and two runs can be compared even though their pools differ.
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

// The angle at a in degrees, from 0 to 180. The product of two vectors is their cross product, and
// atan2 keeps its precision for very thin triangles, where an arc cosine would lose it. For ab =
// (1, 0, 0) and ac = (1, 1, 0) both arguments are 1, which gives 45.
double AngleAt(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& c) {
  const QvgVector3d ab = b - a, ac = c - a;
  return std::atan2((ab * ac).length(), ab.dot(ac)) * 180.0 / QvgMath::Pi();
}

// Adds the signed volumes of the tetrahedra between the origin and each triangle. The corners (1,
// 0, 0), (0, 1, 0) and (0, 0, 1) give 1/6, and the other way round -1/6. The sum is the body's
// volume only if the mesh is closed and its triangles all turn the same way.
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

// The edges that lack a triangle on one side, as seen from the numbers of their points.
int GapsIn(const QvArrayOfTessData& mesh) {
  // Each directed side counts +1 and its reverse -1, so two neighbours that run along a side in
  // opposite directions cancel out. An open side leaves +1 one way and -1 the other and thus
  // counts as two: a single triangle alone has 6. Neighbours that turn against each other don't
  // cancel either. A side from a point to itself adds nothing, so triangles collapsed at a pole do
  // no harm. Faces must share point numbers for this to work.
  std::map<std::pair<unsigned int, unsigned int>, int> uses;
  for (const QvPtr<QvSolidFaceTessData>& record : mesh.TessData()) {
    for (const QvTriangle& t : record->SingleTriangles()) {
      for (int k = 0; k < 3; ++k) {
        const unsigned int a = t.PointIndex(k), b = t.PointIndex((k + 1) % 3);
        ++uses[{a, b}];
        --uses[{b, a}];
      }
    }
  }
  return static_cast<int>(
      std::count_if(uses.begin(), uses.end(), [](const auto& use) { return use.second != 0; }));
}

// What the limits say of one face's triangles, or an empty text.
class FaceJudge {
 public:
  // Collects the pieces of the outline in both directions, so that IsOutline needn't care which
  // way a triangle runs. The surface and the record are kept by reference and must outlive the
  // judge.
  FaceJudge(const QvgSurface& surface, const QvSolidFaceTessData& record)
      : m_surface(surface), m_independent(IndependentSurface(surface)), m_record(record) {
    for (const QvArrayOfStripes& loop : record.Loops()) {
      for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
        // A stripe of n points has n - 1 pieces, hence the start at 1.
        for (unsigned int i = 1; i < stripe->GetNumberOfPoints(); ++i) {
          const QvgVector3d a = At(stripe->GetRealIndexInPool(i - 1));
          const QvgVector3d b = At(stripe->GetRealIndexInPool(i));
          m_outline.insert({Key(a), Key(b)});
          m_outline.insert({Key(b), Key(a)});
        }
      }
    }
  }

  // Returns the first fault found, with its measure, so that a failed comparison with "" prints
  // what was wrong. Angles are checked on all triangles that haven't collapsed, distances on a
  // sample.
  std::string Fault(const Limits& limits) const {
    const auto& triangles = m_record.SingleTriangles();
    // Takes at most 30 triangles of a face: 600 of them give a step of 21 and 29 projections, and
    // fewer than 30 give a step of 1, so that each is measured.
    const unsigned int step = triangles.GetSize() / 30 + 1;  // projections take long
    for (unsigned int i = 0; i < triangles.GetSize(); ++i) {
      const QvgVector3d corners[] = {At(triangles[i].PointIndex(0)), At(triangles[i].PointIndex(1)),
                                     At(triangles[i].PointIndex(2))};
      if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) {
        continue;  // at a pole
      }
      for (int k = 0; k < 3; ++k) {
        const QvgVector3d &a = corners[k], &b = corners[(k + 1) % 3], &c = corners[(k + 2) % 3];
        // An angle between two pieces of the outline is set by the face's own shape, and no
        // further point inside could widen it, so it is let off, as are angles at a pole. The 1e-3
        // degrees absorb rounding in triangles that just meet the limit.
        if (AngleAt(a, b, c) < limits.angle - 1e-3 && !(IsOutline(a, b) && IsOutline(a, c)) &&
            !IsPole(a)) {
          return "an angle of " + std::to_string(AngleAt(a, b, c));
        }
      }
      // The middle of the corners stands for the whole triangle, as the corners themselves lie on
      // the surface and say nothing of the chord height. The sampling comes after the angles, so
      // it skips nothing but the projection.
      const QvgVector3d middle = (corners[0] + corners[1] + corners[2]) * (1.0 / 3.0);
      if (i % step != 0) continue;
      const double distance =
          GeomAPI_ProjectPointOnSurf(Point(middle), m_independent).LowerDistance();
      if (distance > limits.chordHeight + 1e-5) {
        return "a middle off by " + std::to_string(distance);
      }
    }
    return "";
  }

 private:
  using Place = std::array<double, 3>;
  // Compared exactly and without a tolerance, which works because outline and triangles read their
  // points from the same pool. An array has an order, as the set needs.
  static Place Key(const QvgVector3d& p) { return {p.x, p.y, p.z}; }
  QvgVector3d At(int index) const { return m_record.PoolOfPoints()->Point3d(index); }
  bool IsOutline(const QvgVector3d& a, const QvgVector3d& b) const {
    return m_outline.count({Key(a), Key(b)}) != 0;
  }
  // A pole is a whole side of the domain that falls on one point, so its two extreme corners are
  // enough to find one at either end of a parameter. A singular point in the inside of the domain
  // isn't noticed. A failed query counts as no pole.
  bool IsPole(const QvgVector3d& point) const {
    const QvgDomain domain = m_surface.GetDomain();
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
    // Infinite at first, so that the coarse run sets the mark which the finer one may not exceed.
    // The 1e-2 added below lets bodies pass that are exact at both heights, where only rounding
    // differs.
    double volumeOff = HUGE_VAL, areaOff = HUGE_VAL;
    for (const double height : {0.5, 0.1}) {
      SCOPED_TRACE(name + (" " + std::to_string(height)));
      const RefinedBody refined(read.bodies[0], {height, 20.0});
      ASSERT_EQ(kStatusOk, refined.wire);
      ASSERT_EQ(kStatusOk, refined.uv);
      ASSERT_EQ(kStatusOk, refined.faces);
      const Triangles all = refined.All();
      EXPECT_EQ("", MeshFault(truth, all, height));
      // Stops the test on a mismatch, because the loop pairs record i with face i.
      ASSERT_EQ(read.bodies[0]->FaceCount(), refined.array->GetNumberOfTessData());
      for (unsigned int i = 0; i < read.bodies[0]->FaceCount(); ++i) {
        EXPECT_EQ("", FaceJudge(*read.bodies[0]->GetFace(i)->Surface(), *(*refined.array)[i])
                          .Fault({height, 20.0}));
      }
      const double volume = std::fabs(VolumeOf(all) - truth.volume);
      const double area = std::fabs(AreaOf(all) - truth.area);
      // An open sheet encloses no volume and has sides without a neighbour by nature, so these two
      // checks are for solids.
      if (truth.kind == "solid") {
        EXPECT_LE(volume, volumeOff + 1e-2);
        EXPECT_EQ(0, GapsIn(*refined.array));
      }
      EXPECT_LE(area, areaOff + 1e-2);
      volumeOff = volume;
      areaOff = area;
    }
  }
}

namespace {

// A plane that can't be evaluated at one time, as when a solver throws.
class FailingPlane : public QvgPlane {
 public:
  using QvgPlane::QvgPlane;
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& uv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override {
    // Counts down before it compares: 1 throws on the next call and 100 on the hundredth. At 0 it
    // goes on to -1 and below and doesn't throw, so one setting gives one failure and later calls
    // succeed again.
    if (--callsLeft == 0) throw std::runtime_error("no point");
    if (GetQvRefinementMeshFaceTessellated()) isSeenFilled = true;
    return QvgPlane::AnalyticEvaluate(uv, uOrder, vOrder, uSide, vSide, third, tol, onExtension,
                                      out);
  }
  using QvgPlane::AnalyticEvaluate;
  // Static, because the body builds and keeps its plane out of the tests' reach. The values carry
  // over from test to test, so a test sets what it depends on.
  static inline int callsLeft = 0;
  static inline bool isSeenFilled = false;
};

// The two sides of a sheet without thickness.  Its rim is one closed curve.
QvPtr<QvBrepData> TwoSides(QvgCurve* rim) {
  // Both faces use the same edge, one forwards and one backwards, and the second plane has its v
  // axis turned round, so its normal is (0, 0, -1). The mesh is therefore closed, and its area is
  // twice what the rim encloses.
  RingedBody body;
  const int edge = body.AddEdge(rim);
  body.AddFace(new QvgPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), {{edge, true}});
  body.AddFace(new FailingPlane({0, 0, 0}, {1, 0, 0}, {0, -1, 0}), {{edge, false}});
  return body.Make();
}

// A clamped spline with the given poles and knots at 0, 1, 2 and so on; it needs more points than
// its degree. Twelve points of degree 3 make 9 pieces, with knots from 0 to 9, fourfold at the
// ends and single between: 4 + 8 + 4 = 16 = 12 + 3 + 1. With degree 1 the curve is the polyline
// through the points.
QvPtr<QvgCurve> Spline(const std::vector<QvgVector2d>& points, unsigned int degree) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  const unsigned int pieces = static_cast<unsigned int>(points.size()) - degree;
  for (const QvgVector2d& point : points) poles.Add(QvgVector3d(point));
  for (unsigned int i = 0; i <= pieces; ++i) {
    knots.Add(i);
    mults.Add(i == 0 || i == pieces ? degree + 1 : 1);
  }
  QvPtr<QvgBSplineCurve> curve;
  EXPECT_EQ(kStatusOk, QvgBSplineCurve::Create(poles, nullptr, knots, mults, degree, 3, nullptr,
                                               QvOut(curve)));
  return curve;
}

// The different points of a face's outline.
std::vector<QvgVector3d> OutlineOf(const QvSolidFaceTessData& record) {
  // Neighbouring stripes share their end points and a seam is passed twice, so a point is added
  // only if no equal one is there yet.
  std::vector<QvgVector3d> points;
  for (const QvArrayOfStripes& loop : record.Loops()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      for (const int index : stripe->GetPoint3dIndex()) {
        const QvgVector3d point = record.PoolOfPoints()->Point3d(index);
        if (std::find(points.begin(), points.end(), point) == points.end()) points.push_back(point);
      }
    }
  }
  return points;
}

}  // namespace

TEST(QvRefinementMeshI, EdgesAreCutOnce) {
  // Only edges that need them get points between their ends.
  const Limits noAngle = {0.05, 0.0};
  const ReadBodies box(BodyTruths("box").File());
  const RefinedBody straight(box.bodies[0], noAngle);
  // Six faces of two triangles each, which leaves no room for an extra point on any edge.
  EXPECT_EQ(12u, straight.All().size());

  // A closed square of four straight pieces. The last point repeats the first, so 4 different
  // points mean that nothing was added between the kinks.
  const QvPtr<QvgCurve> corners = Spline({{0, 0}, {9, 0}, {9, 9}, {0, 9}, {0, 0}}, 1);
  EXPECT_EQ(4u, OutlineOf(*(*RefinedBody(TwoSides(corners.Value()), noAngle).array)[0]).size());

  // Two whole waves: the middle of each piece lies on the straight line between their ends.
  const QvPtr<QvgCurve> waves = Spline({{0, 0},
                                        {2.5, 2},
                                        {5, 0},
                                        {7.5, -2},
                                        {10, 0},
                                        {12.5, 2},
                                        {15, 0},
                                        {17.5, -2},
                                        {20, 0},
                                        {20, 20},
                                        {0, 20},
                                        {0, 0}},
                                       3);
  const RefinedBody bent(TwoSides(waves.Value()), noAngle);
  double enclosed = 0.0;
  // Adds up the signed area under the true curve in steps of 1e-4 over its parameters from 0 to 9.
  // Rounding may carry the last step slightly past 9, hence the evaluation on the extension.
  for (double t = 0.0; t < 9.0; t += 1e-4) {
    QvgVector3d a, b;
    ASSERT_EQ(kStatusOk, waves->EvaluatePoint(t, 1e-9, /*onExtension=*/true, a));
    ASSERT_EQ(kStatusOk, waves->EvaluatePoint(t + 1e-4, 1e-9, /*onExtension=*/true, b));
    enclosed += (a.x * b.y - a.y * b.x) / 2;
  }
  // The slack is the chord height of 0.05 along a rim about 80 long, so 4 in all. A mesher that
  // looked only at the middles of the pieces would cut the waves off.
  EXPECT_NEAR(2.0 * enclosed, AreaOf(bent.All()), 0.05 * 80);
  EXPECT_EQ(0, GapsIn(*bent.array));
}

// A wall's seam crosses the rims of its lids, wherever these begin.
TEST(QvRefinementMeshI, AllFacesMeetAtSeams) {
  RingedBody pin;
  const int low = pin.AddCircle({0, 0, 0}, 2, 1.0), high = pin.AddCircle({0, 0, 5}, 2, 2.0);
  QvPtr<QvgCylinder> wall;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad({}, 2, QvOut(wall)));
  pin.AddLid({0, 0, 0}, low, /*up=*/false);
  pin.AddLid({0, 0, 5}, high, /*up=*/true);
  pin.AddFace(wall, {{low, true}, {high, false}});
  for (unsigned int first = 0; first < 3; ++first) {
    // Counted by point numbers, so a seam point that the wall puts into a rim and a lid doesn't
    // get would show up as a gap.
    EXPECT_EQ(0, GapsIn(*RefinedBody(pin.Make(first), {0.1, 20.0}).array)) << first;
  }
}

// Some files have one for each edge, and round each in its own way.
TEST(QvRefinementMeshI, ACornerMayHaveSeveralVertices) {
  const ReadBodies read(BodyTruths("box").File());
  QvSArray<QvPtr<QvEdge>> edges;
  read.bodies[0]->TopoContext()->GetEdges(edges);
  double off = 0.0;
  for (const QvPtr<QvEdge>& edge : edges) {
    // Grows with each edge, and start and end are moved in opposite directions, so edges that met
    // in one vertex now have their own, some of them with slightly different coordinates. The mesh
    // must join them by place and not by identity.
    off += 1e-16;
    const QvgVector3d start = edge->Start()->Point3d(), end = edge->End()->Point3d();
    edge->SetStart(new QvUniqueVertex(start + QvgVector3d(off, off, off), 0.0));
    edge->SetEnd(new QvUniqueVertex(end - QvgVector3d(off, off, off), 0.0));
  }
  EXPECT_EQ(0, GapsIn(*RefinedBody(read.bodies[0], {0.1, 20.0}).array));
}

TEST(QvRefinementMeshI, AnEdgeHasAtMost5000Points) {
  std::vector<QvgVector2d> kinks;
  for (int i = 0; i <= 6000; ++i) {
    // The remainder makes point 6000 the same as point 0 to the last bit, so the rim closes
    // exactly, which the cosine and sine of a full turn wouldn't ensure.
    const double angle = i % 6000 / 6000.0 * QvgMath::Pi2();
    kinks.emplace_back(10 * std::cos(angle), 10 * std::sin(angle));
  }
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad({}, 10.0, QvOut(circle)));
  const struct {
    const char* what;
    QvPtr<QvgCurve> rim;
    double angle;
  } cases[] = {{"more kinks", Spline(kinks, 1), 0.5}, {"no angle", circle, 0.0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The case's angle goes into turn, the third limit; the triangles' own angle is 0, so no
    // points are added to the rim on its account.
    const RefinedBody refined(TwoSides(c.rim.Value()), {0.1, 0.0, c.angle});
    // The cut is reported by the wire step alone, and the faces are still filled properly from the
    // points that are there.
    EXPECT_EQ(kStatusSevere, refined.wire);
    EXPECT_EQ(kStatusOk, refined.faces);
    EXPECT_GE(5000u, OutlineOf(*(*refined.array)[0]).size());
    // Both sides of a disc of radius 10. An even polygon of n points falls short by about 628.3 *
    // (2 * pi / n)^2 / 6: for 5000 points that is 0.0002, and 0.01 is reached near 640. So the
    // points must also be spread round the whole rim and not run out part of the way.
    EXPECT_NEAR(200.0 * QvgMath::Pi(), AreaOf(refined.All()), 0.01);
  }
}

// A pin whose lids need further points on its wall's rims.
TEST(QvRefinementMeshI, BothFacesGetAPointThatOneAdds) {
  const ReadBodies read(BodyTruths("cylinder").File());
  // The two runs differ in the angle alone, so extra points on the lids come from the wish for
  // wider triangles and not from the chord height.
  const RefinedBody plain(read.bodies[0], {0.5, 0.0}), refined(read.bodies[0], {0.5, 30.0});
  const auto outline = [](const RefinedBody& body, bool ofLids) {
    std::vector<QvgVector3d> points;
    for (unsigned int i = 0; i < 3; ++i) {
      // A lid's loop is its rim alone, whereas the wall's also runs along the other rim and the
      // seam.
      const bool isLid = (*body.array)[i]->Loops()[0].Stripes().GetSize() == 1;
      if (isLid != ofLids) continue;
      for (const QvgVector3d& point : OutlineOf(*(*body.array)[i])) points.push_back(point);
    }
    return points;
  };
  const std::vector<QvgVector3d> onLids = outline(refined, true), onWall = outline(refined, false);
  EXPECT_GT(onLids.size(), outline(plain, true).size());
  QvSArray<QvPtr<QvEdge>> edges;
  read.bodies[0]->TopoContext()->GetEdges(edges);
  for (const QvgVector3d& point : onLids) {
    // Exactly one, as OutlineOf has already dropped repeated points of the wall. The comparison is
    // exact: both faces must use the very same point.
    EXPECT_EQ(1, std::count(onWall.begin(), onWall.end(), point));
    double distance = HUGE_VAL;
    for (const QvPtr<QvEdge>& edge : edges) {
      QvTStructArray<QvgProjPtOnCrv> feet;
      ASSERT_EQ(kStatusOk, edge->Curve()->ProjectPoint(edge->GetInterval(), point, true, nullptr,
                                                       1e-9, /*onExtension=*/false, feet));
      // The nearest of all edges counts. An added point has to lie on the true curve; the middle
      // of a chord would be off by up to the chord height.
      distance = std::min(distance, feet[0].distance);
    }
    EXPECT_LT(distance, 1e-5);
  }
  // Triangles and normals look the same way.
  for (const QvPtr<QvSolidFaceTessData>& record : refined.array->TessData()) {
    for (const QvTriangle& t : record->SingleTriangles()) {
      QvgVector3d facet;
      ASSERT_EQ(kStatusOk, t.GetNormal(*refined.pool, facet));
      for (int k = 0; k < 3; ++k) {
        const float* n = t.Normal(k, *refined.pool);
        // Between vectors of length 1 this allows about 37 degrees, enough for a coarse facet and
        // its curved surface, but not for a normal that points to the other side.
        EXPECT_GT(facet.dot({n[0], n[1], n[2]}), 0.8);
      }
    }
  }
}

TEST(QvRefinementMeshI, AFaceThatFailsKeepsAPlainMesh) {
  QvgAxis2Placement place;
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(place, 10.0, QvOut(circle)));
  const QvPtr<QvBrepData> body = TwoSides(circle.Value());
  // Once at the very first evaluation and once when the work is well under way, since points
  // already added must not spoil the plain mesh.
  for (const int call : {1, 100}) {
    SCOPED_TRACE(call);
    QvRefinementMeshI mesh(1000);
    const QvPtr<QvNormalizedPoolOfPoints> pool = new QvNormalizedPoolOfPoints;
    const QvPtr<QvArrayOfTessData> array = new QvArrayOfTessData;
    mesh.ReSet(body, pool, 0.05, 0.5, 20.0, QvGraphicParameters());
    ASSERT_EQ(kStatusOk, mesh.ComputeWire());
    ASSERT_EQ(kStatusOk, mesh.ComputeUV());
    // Set after the wire and uv steps, so that their evaluations don't use up the count and the
    // throw falls into the filling of the face.
    FailingPlane::callsLeft = call;
    EXPECT_EQ(kStatusSevere, mesh.ComputeDelaunayMesh(array));
    Triangles all;
    ASSERT_EQ(2u, array->GetNumberOfTessData());
    for (const QvPtr<QvSolidFaceTessData>& record : array->TessData()) {
      for (const QvTriangle& t : record->SingleTriangles()) {
        all.push_back({pool->Point3d(t.PointIndex(0)), pool->Point3d(t.PointIndex(1)),
                       pool->Point3d(t.PointIndex(2))});
      }
    }
    // The plain mesh must still use the rim points that the other side uses, or the two would come
    // apart.
    EXPECT_EQ(0, GapsIn(*array));
    // On this circle a chord is 0.05 off when it spans 0.2 radians. Both sides together then lose
    // 628.3 * 0.04 / 6, about 4.2, which stays within 5.
    EXPECT_NEAR(200.0 * QvgMath::Pi(), AreaOf(all), 5.0);
  }
}

TEST(QvRefinementMeshI, TellsOfAFaceThatIsMissing) {
  QvgAxis2Placement place;
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(place, 10.0, QvOut(circle)));
  const QvPtr<QvBrepData> body = TwoSides(circle.Value());
  body->GetFace(1)->SetSurface(nullptr);
  const RefinedBody refined(body, {0.05, 20.0});
  EXPECT_EQ(kStatusOk, refined.uv);
  EXPECT_EQ(kStatusSevere, refined.faces);
  // A face without a surface gets no record at all, not an empty one. The uv step passes it over,
  // and the last step tells of it.
  EXPECT_EQ(1u, refined.array->GetNumberOfTessData());
}

TEST(QvRefinementMeshI, TellsOfAFaceThatLiesWrong) {
  const struct {
    const char* what;
    unsigned int seed;
    double height, angle;
    // As GapsIn counts each open side twice, 6 stands for three of them.
    int gaps;
  } cases[] = {
      {"some triangles of a pipe turn over, and cover it twice there", 94, 0.01, 0, 0},
      {"so they do beside the tip of a cone whose rim is no circle", 361, 0.002, 20, 0},
      {"a plane has a place narrower than the height, where its outline crosses itself", 86, 0.002,
       0, 6},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The seeds pick parts that show these rare cases. If RandomPart draws differently, they lead
    // to other parts, and new seeds have to be found.
    const RandomPart part(c.seed);
    const ReadBodies read(part.file);
    // The height is a share of the part's size, so that a case doesn't depend on how large its
    // part came out.
    const RefinedBody refined(read.bodies[0], {c.height * part.size, c.angle});
    EXPECT_EQ(kStatusSevere, refined.faces);
    // The status tells of the trouble, but the mesh must still cover the part to within 5 percent.
    EXPECT_NEAR(part.truth.area, AreaOf(refined.All()), 0.05 * part.truth.area);
    EXPECT_EQ(c.gaps, GapsIn(*refined.array));
  }
}

TEST(QvRefinementMeshI, TellsWhichFaceItFills) {
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad({}, 10.0, QvOut(circle)));
  // Reset, because earlier tests fill such planes too and the flag would still be set from them.
  FailingPlane::isSeenFilled = false;
  const RefinedBody refined(TwoSides(circle.Value()), {0.05, 20.0});
  EXPECT_TRUE(FailingPlane::isSeenFilled);
  // The pointers are there while a face is being filled, as the plane has seen, and must be empty
  // again once the run is over and its mesher gone, or later code would act on a face that nobody
  // is working on.
  EXPECT_FALSE(GetQvRefinementMeshFaceTessellated());
  EXPECT_FALSE(GetQvRefinementMeshEdgeTessMap());
  EXPECT_FALSE(GetQvRefinementMeshOldPool());
}

// Its surface alone tells where it ends.
TEST(QvRefinementMeshI, AFaceWithoutLoopsKeepsItsSideAndItsScale) {
  QvPtr<QvgPlane> plane;
  ASSERT_EQ(kStatusOk, QvgPlane::Create({}, QvOut(plane)));
  ASSERT_EQ(kStatusOk, plane->Trim({{0, 0}, {2, 1}}));
  const QvPtr<QvFace> face = new QvFace(plane, -1, plane->GetDomain(), 0.0);
  QvPtr<QvBrepData> body;
  ASSERT_EQ(kStatusOk,
            QvBrepData::CreateFromFace(face, QvSense::kOpposite, nullptr, 0, QvOut(body)));
  ASSERT_EQ(kStatusOk, body->SetCurrentScale(10.0));
  const RefinedBody refined(body, {0.1, 0.0});
  // The trimmed domain is 2 by 1, and a scale of 10 in both directions makes its area 2 * 100 =
  // 200.
  EXPECT_NEAR(200.0, AreaOf(refined.All()), 1e-3);
  // The body takes the face with the opposite sense, so its triangles must turn against the
  // plane's normal and look down.
  for (const auto& t : refined.All()) EXPECT_LT(((t[1] - t[0]) * (t[2] - t[0])).z, 0.0);
}

TEST(QvRefinementMeshI, AnEdgeKnowsItsPointsOnBothFaces) {
  const struct {
    std::string name;
    bool isCompact = false;
    int seams = 0;  // edges that the mesh has elsewhere
  } cases[] = {{"box-hole"},   {"cylinder"}, {"rounded-box"}, {"cone"},
               {"sphere-cut"}, {"sphere"},   {"torus"},       {"torus", true, 1}};
  for (const auto& [name, isCompact, seams] : cases) {
    std::vector<unsigned char> file = BodyTruths(name).File();
    if (isCompact) {
      const ReadBodies plain(file);
      QvXKPackedBody packed(0.001);
      ASSERT_TRUE(packed.Pack(*plain.bodies[0]));
      file = PrcExact::FileOf({PrcCompact::Body(packed)});
    }
    const ReadBodies read(file);
    QvRefinementMeshI mesh(1000);
    const RefinedBody refined(read.bodies[0], {0.1, 25.0}, mesh);
    // A directed side belongs to one face's triangle, and its reverse to the neighbour's. On a
    // seam both lead to the same surface.
    std::map<std::pair<int, int>, const QvgSurface*> faceAt;  // by the sides of its triangles
    for (unsigned int f = 0; f < refined.array->GetNumberOfTessData(); ++f) {
      for (const QvTriangle& t : (*refined.array)[f]->SingleTriangles()) {
        for (int k = 0; k < 3; ++k) {
          faceAt[{t.PointIndex(k), t.PointIndex((k + 1) % 3)}] =
              read.bodies[0]->GetFace(f)->Surface();
        }
      }
    }
    QvSArray<QvPtr<QvEdge>> edges;
    read.bodies[0]->TopoContext()->GetEdges(edges);
    int missing = 0;
    for (unsigned int e = 0; e < edges.GetSize(); ++e) {
      SCOPED_TRACE(name + (" " + std::to_string(e)));
      const QvEdgeTess* const edge = mesh.GetEdgeTess(edges[e].Value());
      // Poles are left out before anything is counted as missing, as they have no curve.
      if (!edges[e]->Curve()) continue;  // a pole
      // The increment is never 0 here, so this counts the edge and moves on to the next one.
      if (!edge && ++missing) continue;
      const unsigned int count = edge->pointIndices.GetSize();
      ASSERT_LE(2u, count);
      ASSERT_EQ(count, edge->uvFirst.GetSize());
      ASSERT_EQ(count, edge->uvSecond.GetSize());
      const QvgVector3d start = refined.pool->Point3d(edge->pointIndices[0]);
      // A compact file's edge may begin elsewhere in the mesh, so its start isn't compared; the
      // points and parameters below are checked all the same.
      EXPECT_TRUE(isCompact || start.Distance(edges[e]->Start()->Point3d()) < 1e-5);
      for (unsigned int i = 0; i < count; ++i) {
        const QvgVector3d point = refined.pool->Point3d(edge->pointIndices[i]);
        QvgVector3d first, second;
        ASSERT_EQ(kStatusOk, edge->surfaceFirst->EvaluatePoint(edge->uvFirst[i], first));
        ASSERT_EQ(kStatusOk, edge->surfaceSecond->EvaluatePoint(edge->uvSecond[i], second));
        EXPECT_LT(first.Distance(point), 1e-5);
        EXPECT_LT(second.Distance(point), 1e-5);
        if (i == 0) continue;
        const int from = edge->pointIndices[i - 1], to = edge->pointIndices[i];
        // The first surface has the triangle that runs along with the edge, the second the one
        // that runs against it. The extra parentheses keep the macro from splitting its arguments
        // at the comma in the braces.
        EXPECT_EQ(edge->surfaceFirst.Value(), (faceAt[{from, to}])) << i;
        EXPECT_EQ(edge->surfaceSecond.Value(), (faceAt[{to, from}])) << i;
      }
    }
    EXPECT_EQ(seams, missing) << name;
  }
}

TEST(QvRefinementMeshI, AnEdgeMayBeAsShortAsTheTolerance) {
  const QvPtr<QvBrepData> plate = MakeBox({0, 0, 0}, {1, 1, 0.001});
  // Equal to the thickness of the plate, so its four upright edges are exactly as long as the
  // tolerance and must not be taken for points.
  ASSERT_EQ(kStatusOk, plate->SetTolerance(0.001));
  QvRefinementMeshI mesh(1000);
  const RefinedBody refined(plate, {0.01, 0.0}, mesh);
  QvSArray<QvPtr<QvEdge>> edges;
  plate->GetEdges(edges);
  for (const QvPtr<QvEdge>& edge : edges) EXPECT_TRUE(mesh.GetEdgeTess(edge));
}

// Triangles there may stay narrower than the limit, but no row of them lies flat along the seam.
TEST(QvRefinementMeshI, ABallHasNoSliversBesideItsPoles) {
  const ReadBodies read(BodyTruths("sphere").File());
  const RefinedBody refined(read.bodies[0], {0.02, 20.0});
  const FaceJudge judge(*read.bodies[0]->GetFace(0)->Surface(), *(*refined.array)[0]);
  // Meshed for 20 degrees but judged by 5: what is left beside the poles may miss the limit,
  // though not by so much that it becomes a sliver.
  EXPECT_EQ("", judge.Fault({0.02, 5.0}));
}

// There the parameter plane tells little of what lies where.
TEST(QvRefinementMeshI, RefinesFacesThatEndBesidePoles) {
  const struct {
    const char* what;
    const char* name;
    double height, angle;
    std::size_t most;  // triangles: they don't crowd
  } cases[] = {
      {"a tunnel's rim leads over the poles of a ball", "compact-cut", 0.5, 20, 600},
      {"the same, with wider angles", "compact-cut", 0.1, 30, 4000},
      {"an inner point of the ball would lie on the rim", "sphere-cut", 0.5, 20, 600},
      {"an eighth of a ball ends in a pole", "degenerate-edge", 0.1, 30, 600},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const BodyTruths truths(c.name);
    const ReadBodies read(truths.File());
    const RefinedBody refined(read.bodies[0], {c.height, c.angle});
    EXPECT_EQ(kStatusOk, refined.faces);
    EXPECT_EQ("", MeshFault(truths.bodies[0], refined.All(), c.height));
    EXPECT_EQ(0, GapsIn(*refined.array));
    EXPECT_LT(refined.All().size(), c.most);
  }
}

// Each piece of its rims is far shorter than the wall is high.
TEST(QvRefinementMeshI, APinNeedsFewTriangles) {
  const ReadBodies read(BodyTruths("cylinder").File());
  // The mesh without an angle limit is the measure, so the test still holds if the rims are cut
  // more or less finely.
  const std::size_t fewest = RefinedBody(read.bodies[0], {0.01, 0.0}).All().size();
  EXPECT_LT(RefinedBody(read.bodies[0], {0.01, 20.0}).All().size(), 9 * fewest);
}

// Files let the surface go on a little beyond it.
TEST(QvRefinementMeshI, ATipMayLieInsideTheDomain) {
  const BodyTruths truths("cone-apex");
  const ReadBodies read(truths.File());
  for (unsigned int i = 0; i < read.bodies[0]->FaceCount(); ++i) {
    const QvPtr<QvFace> face = read.bodies[0]->GetFace(i);
    if (!face->Surface()->IsKindOf(kTypeGeomCone)) continue;
    QvPtr<QvgSurface> cone;
    // Works on a copy and gives it to the face afterwards, so the surface it came with stays as it
    // was.
    ASSERT_EQ(kStatusOk, face->Surface()->Copy(QvOut(cone)));
    const QvgDomain domain = cone->GetDomain();
    // A thousandth of the cone's length at either end, which moves the tip from the border of the
    // domain into its inside, where a look at the ends alone would miss it.
    const QvgVector2d beyond(0.0, 0.001 * domain.Diagonal().y);
    ASSERT_EQ(kStatusOk, cone->TrimOrExtend({domain.Min() - beyond, domain.Max() + beyond}));
    face->SetSurface(cone);
  }
  for (const double angle : {0.0, 20.0}) {
    const RefinedBody refined(read.bodies[0], {0.1, angle});
    EXPECT_EQ(kStatusOk, refined.faces);
    EXPECT_EQ("", MeshFault(truths.bodies[0], refined.All(), 0.1));
  }
}

TEST(QvRefinementMeshI, BeginsAnewForEachBody) {
  const ReadBodies read(BodyTruths("two-bodies").File());
  QvRefinementMeshI mesh(16);
  // The result is thrown away; what matters is what the run may leave behind in the mesher.
  RefinedBody(read.bodies[0], {0.05, 20.0}, mesh);
  const Triangles again = RefinedBody(read.bodies[1], {0.05, 20.0}, mesh).All();
  const Triangles anew = RefinedBody(read.bodies[1], {0.05, 20.0}).All();
  EXPECT_GT(anew.size(), 12u);
  // The same corners in the same order to the last bit, though one mesher was used before and the
  // two were made with different sizes. The check above makes sure that there is more to compare
  // than the 12 triangles of a plain box.
  EXPECT_TRUE(again == anew);
}

// What can't be had costs precision, and never the body.
TEST(QvRefinementMeshI, AsksForTooMuchInVain) {
  const BodyTruths truths("cone");
  const ReadBodies read(truths.File());
  const struct {
    const char* what;
    Limits limits;
    enum_QvStatus wire, faces;
  } cases[] = {
      {"no angle", {0.5, 0.0}, kStatusOk, kStatusOk},
      {"an angle that no triangle has", {0.5, 90.0}, kStatusOk, kStatusSevere},
      {"no height", {0.0, 20.0}, kStatusSevere, kStatusSevere},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const RefinedBody refined(read.bodies[0], c.limits);
    EXPECT_EQ(c.wire, refined.wire);
    EXPECT_EQ(c.faces, refined.faces);
    // Even the failed runs must give a mesh that keeps within 0.5 of the cone.
    EXPECT_EQ("", MeshFault(truths.bodies[0], refined.All(), 0.5));
  }

  // Comes last, because it changes the body that the cases above use. Without a known direction
  // the loop can't be laid out, so the wire step must fail before it puts a point into the pool,
  // and the uv step has nothing to build on.
  read.bodies[0]->GetFace(1)->Loops()[0]->SetOrientationWithSurface(QvSense::kUnknown);
  const RefinedBody unknown(read.bodies[0], Limits());
  EXPECT_EQ(kStatusSevere, unknown.wire);
  EXPECT_EQ(kStatusSevere, unknown.uv);
  EXPECT_EQ(0u, unknown.pool->GetNumberOfPoints());
}
