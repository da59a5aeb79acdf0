/*
 * Runs the mesher on whole bodies that Open CASCADE has built and meshed, and on small outlines
 * written by hand. For the bodies, MeshedFace turns a finished triangulation into a record of
 * loops and inner points, while SharedPoints gives equal places one index over several faces.
 * PlaneFace does the like for polygons in the plane z = 0. After the mesher has run, Sum adds up
 * area, volume, normals and directed edges, and the tests compare these with values known
 * beforehand.
 */
#include "tessellation/brep/DelaunayMesh.h"

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepGProp.hxx>
#include <BRepLib.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <GProp_GProps.hxx>
#include <Geom2d_Circle.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "tessellation/data/QvSolidFaceTessData.h"

namespace {

// The importer's own surface for one of the independent kernel; points on it have the same
// parameters once their v is multiplied by vFactor.
QvPtr<QvgSurface> OwnSurface(const Handle(Geom_Surface) & surface, double& vFactor) {
  vFactor = 1.0;
  QvPtr<QvgSurface> own;
  // Starts as a failure, so that a surface that is neither a spline nor elementary is reported by
  // the check at the end instead of passing as a null pointer.
  enum_QvStatus status = kStatusSevere;
  if (const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface)) {
    QvPtr<QvgBSplineSurface> made;
    status = QvgBSplineSurface::CreateFromOCC(spline, QvOut(made));
    own = made;
  } else if (const auto simple = Handle(Geom_ElementarySurface)::DownCast(surface)) {
    QvgAxis2Placement placement;
    placement.SetAx2(simple->Position().Ax2());
    if (const auto sphere = Handle(Geom_SphericalSurface)::DownCast(surface)) {
      QvPtr<QvgSphere> made;
      status = QvgSphere::CreateRad(placement, sphere->Radius(), QvOut(made));
      own = made;
    } else if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface)) {
      QvPtr<QvgTorus> made;
      status =
          QvgTorus::CreateRad(placement, torus->MajorRadius(), torus->MinorRadius(), QvOut(made));
      own = made;
    } else if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface)) {
      QvPtr<QvgCylinder> made;
      status = QvgCylinder::CreateRad(placement, cylinder->Radius(), QvOut(made));
      own = made;
    } else if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface)) {
      // The kernel measures v along the cone's slope. A cone of radius 5 and height 10 has a slope
      // of 11.18 and a half angle whose cosine is 0.894: v = 11.18 becomes 10.
      vFactor = std::cos(cone->SemiAngle());  // the height, not the slope
      QvPtr<QvgCone> made;
      status = QvgCone::CreateRad(placement, cone->RefRadius(), cone->SemiAngle(),
                                  /*insideOut=*/false, QvOut(made));
      own = made;
    } else {
      // The plane is the one elementary surface left once sphere, torus, cylinder and cone are
      // ruled out, so it needs no cast of its own.
      QvPtr<QvgPlane> made;
      status = QvgPlane::Create(placement, QvOut(made));
      own = made;
    }
  }
  EXPECT_EQ(kStatusOk, status);
  return own;
}

// A plane that has no normals.
class FailingPlane : public QvgPlane {
 public:
  FailingPlane() : QvgPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}) {}
  // Only the normals fail. Everything else is inherited from QvgPlane, so the outline can still be
  // filled and the failure shows up just where normals are wanted.
  enum_QvStatus EvaluateNormal(const QvgVector2d&, const double&, bool,
                               QvgVector3d&) const override {
    return kStatusSevere;
  }
};

using Pool = QvPtr<QvNormalizedPoolOfPoints>;

// The index of a point in the pool: faces share the points of their edges.
class SharedPoints {
 public:
  int Index(const gp_Pnt& p) {
    // Coordinates are rounded to a millionth, so that the nodes of two faces at one place get the
    // same key in spite of rounding noise: 0.1234561 and 0.1234564 both become 123456. Without
    // this the faces would share no edges, and Gaps would count each border as open.
    const auto key = std::make_tuple(std::lround(p.X() * 1e6), std::lround(p.Y() * 1e6),
                                     std::lround(p.Z() * 1e6));
    // One lookup does for both cases: a known key returns its entry, a new one is stored with 0,
    // which is replaced at once by the pool's index.
    const auto [entry, isNew] = m_indexes.insert({key, 0});
    if (isNew) entry->second = pool->Add(QvgFromOcc(p));
    return entry->second;
  }
  Pool pool = new QvNormalizedPoolOfPoints;

 private:
  std::map<std::tuple<long, long, long>, int> m_indexes;
};

QvArrayOfStripes OneStripe(const QvPtr<QvStripe>& stripe) {
  QvArrayOfStripes stripes;
  stripes.AddStripe(stripe);
  return stripes;
}

// The record of a face that the independent kernel has meshed: the points of its edges become
// loops, the others inner points.
class MeshedFace {
 public:
  MeshedFace(const TopoDS_Face& face, SharedPoints& points)
      : record(points.pool), m_mesh(BRep_Tool::Triangulation(face, m_location)), m_points(points) {
    // Has to come before the loops and inner points are added: it sets m_vFactor, by which Add
    // multiplies each v.
    surface = OwnSurface(BRep_Tool::Surface(face), m_vFactor);
    record.OrientationKnown() = true;
    record.SetSense(face.Orientation() == TopAbs_FORWARD);
    // The explorer combines a face's orientation with that of its wires. Walking a reversed face
    // as it is would turn the loops round, although SetSense has told of the reversal already; so
    // the loops are taken from the forward face and run as the surface wants it.
    const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
    for (TopExp_Explorer wire(forward, TopAbs_WIRE); wire.More(); wire.Next()) {
      AddLoop(TopoDS::Wire(wire.Current()), forward);
    }
    QvPtr<QvStripe> inner = new QvStripe;
    // The loops must be complete by now, since AddLoop collects in m_boundary the nodes that are
    // skipped here. A node in both would be an inner point on top of the outline. Nodes are
    // counted from 1.
    for (int i = 1; i <= m_mesh->NbNodes(); ++i) {
      if (m_boundary.count(i) == 0) Add(*inner, i);
    }
    record.AddInner(OneStripe(inner));
  }

  // How many triangles of the kernel's mesh have three different corners once nodes at one place
  // are one point. At a pole or an apex several nodes coincide; a triangle with two of them has no
  // area, and the mesher is not expected to make it.
  int Triangles() const {
    int count = 0;
    for (int i = 1; i <= m_mesh->NbTriangles(); ++i) {
      int a, b, c;
      m_mesh->Triangle(i).Get(a, b, c);
      a = Index(a), b = Index(b), c = Index(c);
      count += a != b && b != c && c != a;
    }
    return count;
  }

  QvPtr<QvgSurface> surface;
  QvSolidFaceTessData record;

 private:
  int Index(int node) const {
    return m_points.Index(m_mesh->Node(node).Transformed(m_location.Transformation()));
  }
  void Add(QvStripe& stripe, int node) const {
    const gp_Pnt2d uv = m_mesh->UVNode(node);
    stripe.AddPoint(Index(node), QvPoint2dTess(QvgVector2d(uv.X(), uv.Y() * m_vFactor)));
  }
  void AddLoop(const TopoDS_Wire& wire, const TopoDS_Face& face) {
    QvPtr<QvStripe> loop = new QvStripe;
    for (BRepTools_WireExplorer edges(wire, face); edges.More(); edges.Next()) {
      const TopoDS_Edge& edge = edges.Current();
      // A seam edge comes twice in its wire, the second time reversed. The kernel picks the
      // polygon by the edge's orientation, so each pass gets the nodes on its own side of the
      // parameter plane.
      const auto polygon = BRep_Tool::PolygonOnTriangulation(edge, m_mesh, m_location);
      std::vector<int> nodes;
      for (int i = 1; i <= polygon->NbNodes(); ++i) nodes.push_back(polygon->Node(i));
      // The polygon follows the edge's curve; a reversed edge is walked the other way, so its
      // nodes are turned to keep the loop in one direction.
      if (edge.Orientation() == TopAbs_REVERSED) std::reverse(nodes.begin(), nodes.end());
      m_boundary.insert(nodes.begin(), nodes.end());
      if (BRep_Tool::Degenerated(edge)) {  // a pole: a loop of its own
        // In space the edge is a single point, in the parameter plane a line, of which the two
        // ends are enough. The outline still gets the pole's point once, as the first node of the
        // edge that follows.
        QvPtr<QvStripe> pole = new QvStripe;
        Add(*pole, nodes.front());
        Add(*pole, nodes.back());
        record.AddLoop(OneStripe(pole), true);
      } else {
        // The last node of an edge is left out, because the next edge begins with it. Four edges
        // of two nodes each, as round a side of a box, thus give a loop of four points.
        for (std::size_t i = 0; i + 1 < nodes.size(); ++i) Add(*loop, nodes[i]);
      }
    }
    record.AddLoop(OneStripe(loop), true);
  }

  double m_vFactor = 1.0;
  // Must stay declared before m_mesh. Members are initialised in this order, and the call that
  // fetches the mesh writes the location; declared later, it would be reset to the identity
  // afterwards.
  TopLoc_Location m_location;
  Handle(Poly_Triangulation) m_mesh;
  SharedPoints& m_points;
  std::set<int> m_boundary;
};

QvgVector3d Corner(const QvPoolOfPoints& pool, const QvTriangle& triangle, int k) {
  return pool.Point3d(triangle.PointIndex(k));
}

// What the triangles of one or more faces are together.
struct Sum {
  void Add(QvSolidFaceTessData& record) {
    const auto& pool = *QvCast<QvNormalizedPoolOfPoints>(record.PoolOfPoints().Value());
    for (const QvTriangle& triangle : record.SingleTriangles()) {
      const QvgVector3d a = Corner(pool, triangle, 0), b = Corner(pool, triangle, 1),
                        c = Corner(pool, triangle, 2);
      // The star is the cross product, so the length of facet is twice the triangle's area and its
      // direction is the side to which the corners turn.
      const QvgVector3d facet = (b - a) * (c - a);
      area += facet.length() / 2;
      // The signed volume of the tetrahedron between the triangle and the origin. Corners (1,0,0),
      // (0,1,0) and (0,0,1) give 1/6. The sum is the body's volume only when the faces close it
      // and all facets point outwards; a face turned the wrong way would be subtracted.
      volume += a.dot(b * c) / 6;
      for (int k = 0; k < 3; ++k) {
        const float* n = pool.GetNormalAt(triangle.NormalIndex(k));
        normalsOff += facet.dot({n[0], n[1], n[2]}) < 0.0;
        // Edges are counted with their direction. Two neighbours that turn alike run through their
        // common edge in opposite ways, so in a sound mesh no directed edge comes twice.
        edges[{triangle.PointIndex(k), triangle.PointIndex((k + 1) % 3)}]++;
      }
      ++triangles;
    }
  }
  // Edges without a triangle on their other side, or with two on the same one.
  int Gaps() const {
    // A closed body gives 0, an open patch the number of its rim's edges. A square of two
    // triangles has six directed edges: the two along the diagonal match each other, the four
    // sides remain.
    int gaps = 0;
    for (const auto& [edge, uses] : edges) {
      gaps += uses != 1 || edges.count({edge.second, edge.first}) == 0;
    }
    return gaps;
  }

  int triangles = 0;
  double area = 0.0;
  double volume = 0.0;
  int normalsOff = 0;  // more than 90 degrees off their facet
  std::map<std::pair<unsigned int, unsigned int>, int> edges;
};

TopoDS_Shape Meshed(const TopoDS_Shape& shape) {
  // The kernel stores the mesh in the shape's shared data, so the caller's own shape has it too
  // and the returned copy may be ignored. The chord may be off by 0.1, the angle by 0.3 radians.
  BRepMesh_IncrementalMesh(shape, 0.1, /*isRelative=*/false, 0.3);
  return shape;
}

// A square or another polygon in the plane, as a stripe of the record.
using Loop = std::vector<QvgVector2d>;

QvArrayOfStripes PlaneLoop(QvPoolOfPoints& pool, const Loop& points) {
  QvPtr<QvStripe> stripe = new QvStripe;
  for (const QvgVector2d& uv : points) {
    stripe->AddPoint(pool.Add(QvgVector3d(uv)), QvPoint2dTess(uv));
  }
  return OneStripe(stripe);
}

// Runs counterclockwise from the lower left corner, the direction of an outer loop; turned by
// Backwards it serves as a hole.
Loop Square(double min, double max) { return {{min, min}, {max, min}, {max, max}, {min, max}}; }
Loop Backwards(Loop loop) {
  std::reverse(loop.begin(), loop.end());
  return loop;
}

// A face in the plane z = 0.
struct PlaneFace {
  PlaneFace() { record.OrientationKnown() = true; }
  void AddLoop(const Loop& points, bool runsWithSurface = true) {
    record.AddLoop(PlaneLoop(*pool, points), runsWithSurface);
  }
  enum_QvStatus Mesh() { return DelaunayMesh(surface, record); }
  double Area() {
    Sum sum;
    sum.Add(record);
    return sum.area;
  }

  QvgPlane surface{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  // Must stay declared before the record, whose initialiser uses it.
  Pool pool = new QvNormalizedPoolOfPoints;
  QvSolidFaceTessData record{pool};
};

}  // namespace

TEST(DelaunayMesh, FacesOfABodyMeetWithoutGaps) {
  const struct {
    const char* what;
    TopoDS_Shape shape;
  } cases[] = {
      {"box", BRepPrimAPI_MakeBox(1, 2, 3).Shape()},
      {"cylinder", BRepPrimAPI_MakeCylinder(5, 10).Shape()},
      {"cone with an apex", BRepPrimAPI_MakeCone(5, 0, 10).Shape()},
      {"cone without", BRepPrimAPI_MakeCone(5, 2, 10).Shape()},
      {"sphere", BRepPrimAPI_MakeSphere(5).Shape()},
      {"torus", BRepPrimAPI_MakeTorus(10, 3).Shape()},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // One instance for the whole body: only with common indexes can an edge of one face find its
    // partner in the next.
    SharedPoints points;
    Sum sum;
    int expected = 0;
    for (TopExp_Explorer faces(Meshed(c.shape), TopAbs_FACE); faces.More(); faces.Next()) {
      MeshedFace face(TopoDS::Face(faces.Current()), points);
      ASSERT_EQ(kStatusOk, DelaunayMesh(*face.surface, face.record));
      expected += face.Triangles();
      sum.Add(face.record);
    }
    // The number is fixed by the points, however they are joined: with n points, h of them on the
    // outline, a face without holes has 2n - h - 2 triangles. Four corners and one inner point
    // give 4. A difference means that points were lost or added.
    EXPECT_EQ(expected, sum.triangles);
    EXPECT_EQ(0, sum.Gaps());
    EXPECT_EQ(0, sum.normalsOff);
    GProp_GProps volume, area;
    BRepGProp::VolumeProperties(c.shape, volume);
    BRepGProp::SurfaceProperties(c.shape, area);
    // Flat triangles leave out a little of a round body, hence two percent for the volume and one
    // for the area.
    EXPECT_NEAR(1.0, sum.volume / volume.Mass(), 0.02);
    EXPECT_NEAR(1.0, sum.area / area.Mass(), 0.01);
  }
}

TEST(DelaunayMesh, HolesOfABentFaceStayOpen) {
  TColgp_Array2OfPnt poles(1, 8, 1, 8);
  for (int i = 1; i <= 8; ++i) {
    for (int j = 1; j <= 8; ++j)
      poles.SetValue(i, j, gp_Pnt(i, j, std::sin(0.5 * i) * std::cos(0.5 * j)));
  }
  const Handle(Geom_BSplineSurface) surface = GeomAPI_PointsToBSplineSurface(poles).Surface();
  BRepBuilderAPI_MakeFace face(surface, 1e-6);
  for (int i = 0; i < 9; ++i) {
    // Centres at 0.2, 0.5 and 0.8 both ways with a radius of 0.1 leave strips 0.1 wide between
    // neighbouring holes.
    const gp_Pnt2d centre(0.2 + 0.3 * (i % 3), 0.2 + 0.3 * (i / 3));
    const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(
        new Geom2d_Circle(gp_Ax2d(centre, gp_Dir2d(1, 0)), 0.1, /*Sense=*/false), surface);
    face.Add(BRepBuilderAPI_MakeWire(edge));
  }
  // The circles exist only in the parameter plane so far; the kernel needs their curves in space
  // before it can mesh the edges.
  BRepLib::BuildCurves3d(face);
  Meshed(face);

  SharedPoints points;
  MeshedFace meshed(face, points);
  ASSERT_EQ(kStatusOk, DelaunayMesh(*meshed.surface, meshed.record));
  Sum sum;
  sum.Add(meshed.record);
  EXPECT_EQ(meshed.Triangles(), sum.triangles);
  GProp_GProps area;
  BRepGProp::SurfaceProperties(face, area);
  EXPECT_NEAR(1.0, sum.area / area.Mass(), 0.01);
  EXPECT_EQ(0, sum.normalsOff);
}

// A plate with a hole: the triangles are the same, whichever way its loops are told.
TEST(DelaunayMesh, KnowsTheOutsideFromTheLoops) {
  const struct {
    const char* what;
    bool isBackwards, isKnown, sense;
  } cases[] = {
      {"as they run", false, true, true},
      {"backwards", true, true, true},
      {"direction unknown", false, false, true},
      {"a face against its surface", false, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PlaneFace face;
    const Loop outer = Square(0, 10), hole = Backwards(Square(4, 6));
    // Turning the points and clearing the flag cancel each other, so both ways of telling describe
    // the same plate.
    face.AddLoop(c.isBackwards ? Backwards(outer) : outer, !c.isBackwards);
    face.AddLoop(c.isBackwards ? Backwards(hole) : hole, !c.isBackwards);
    face.record.OrientationKnown() = c.isKnown;
    face.record.SetSense(c.sense);
    ASSERT_EQ(kStatusOk, face.Mesh());
    // Eight corners and one hole give 8 + 2 - 2 = 8 triangles, and the area is 100 - 4 = 96.
    EXPECT_EQ(8u, face.record.SingleTriangles().Size());
    EXPECT_DOUBLE_EQ(96.0, face.Area());
    for (const QvTriangle& triangle : face.record.SingleTriangles()) {
      const QvgVector3d a = Corner(*face.pool, triangle, 0);
      const QvgVector3d facet =
          (Corner(*face.pool, triangle, 1) - a) * (Corner(*face.pool, triangle, 2) - a);
      EXPECT_EQ(c.sense, facet.z > 0.0);
      for (int k = 0; k < 3; ++k) {
        EXPECT_EQ(c.sense ? 1.0f : -1.0f, face.pool->GetNormalAt(triangle.NormalIndex(k))[2]);
      }
    }
  }
}

// A round patch on a cylinder, with the seam through its middle.
TEST(DelaunayMesh, ClosesTheSeamOfAFaceThatItCuts) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 1.0, QvOut(cylinder)));
  const Pool pool = new QvNormalizedPoolOfPoints;
  QvSolidFaceTessData record(pool);
  record.OrientationKnown() = true;
  QvPtr<QvStripe> loop = new QvStripe;
  for (int i = 0; i < 48; ++i) {
    const double angle = QvgMath::Pi2() * i / 48;
    // Brings u into one turn, which tears the loop apart in the parameter plane: the rightmost
    // point has u = 0.5, the leftmost 5.78, though they are 1 apart on the surface.
    const double u = std::fmod(QvgMath::Pi2() + 0.5 * std::cos(angle), QvgMath::Pi2());
    const QvgVector2d uv(u, 0.5 * std::sin(angle));
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, cylinder->EvaluatePoint(uv, point));
    loop->AddPoint(point, QvPoint2dTess(uv), *pool);
  }
  record.AddLoop(OneStripe(loop), true);
  ASSERT_EQ(kStatusOk, DelaunayMesh(*cylinder, record));
  Sum sum;
  sum.Add(record);
  // An outline of 48 points with none inside gives 48 - 2 triangles. Unrolled, the patch is a disc
  // of radius 0.5, which has the area pi / 4 expected below.
  EXPECT_EQ(46, sum.triangles);
  EXPECT_EQ(48, sum.Gaps());  // the rim
  EXPECT_NEAR(QvgMath::Pi() / 4, sum.area, 0.02);
}

TEST(DelaunayMesh, ABadFaceFailsAloneOrStaysEmpty) {
  const struct {
    const char* what;
    std::vector<Loop> loops;
  } cases[] = {
      {"no loop", {}},
      {"an empty loop", {{}}},
      {"one point", {{{1, 1}}}},
      {"two points", {{{1, 1}, {2, 2}}}},
      {"all on one point", {Loop(20, {1, 1})}},
      {"all on one line", {{{0, 0}, {1, 0}, {2, 0}, {3, 0}}}},
      {"there and back", {{{0, 0}, {1, 1}, {2, 1}, {3, 0}, {2, 1}, {1, 1}, {0, 0}}}},
      {"not finite", {{{0, 0}, {1, 0}, {1, std::nan("")}, {0, 1}}}},
      {"endless", {{{0, 0}, {1, 0}, {1, HUGE_VAL}, {0, 1}}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PlaneFace face;
    for (const Loop& loop : c.loops) face.AddLoop(loop);
    // The status is left open, since some of these faces are merely empty and others may fail;
    // what counts is that no triangle comes out.
    face.Mesh();
    EXPECT_EQ(0u, face.record.SingleTriangles().Size());

    // A good face after each bad one shows that nothing of the failure stays behind in state that
    // faces share.
    PlaneFace next;
    next.AddLoop(Square(0, 10));
    EXPECT_EQ(kStatusOk, next.Mesh());
    EXPECT_EQ(2u, next.record.SingleTriangles().Size());
  }
}

// Points that a neighbour lacks, or has alone, would leave a crack.
TEST(DelaunayMesh, HasThePointsThatTheNeighboursHave) {
  const struct {
    const char* what;
    Loop loop;
    unsigned short innerU;
  } cases[] = {
      // There u and v run alike, as on a cylinder.
      {"close together in a squeezed plane", {{0, 0}, {1, 0}, {1, 2e-5}, {1, 1}, {0, 1}}, 1000},
      {"close together in a small face far from 0",
       {{1.4, 1.3}, {1.401, 1.3}, {1.401, 1.3000002}, {1.401, 1.301}, {1.4, 1.301}},
       1},
      // Two edges on one arc, each with points of its own: the outline crosses itself.
      {"a vertex hardly beyond the other side",
       {{0, 0}, {1, 0.3}, {2, 0.4}, {3, 0.3}, {4, 0}, {2.9, 0.319}, {2, 0.39999}, {1.1, 0.319}},
       1},
      {"all but this vertex beyond it",
       {{0, 0}, {1, -0.3}, {2, -0.4}, {3, -0.3}, {4, 0}, {3.1, -0.28}, {2, -0.39999}, {1.1, -0.32}},
       1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PlaneFace face;
    face.AddLoop(c.loop);
    // Far more than the distances at stake: 2e-5 and 2e-7 between neighbouring points, 1e-5
    // between (2, 0.4) and (2, 0.39999). Being within the tolerance must not make two points one.
    face.record.MaxVertexTol() = 1e-3;
    face.record.SetChordHeight(0.1);
    face.record.SetInnerPointsAlongU(c.innerU);
    face.record.SetInnerPointsAlongV(1);
    EXPECT_EQ(kStatusOk, face.Mesh());
    Sum sum;
    sum.Add(face.record);
    const int corners = static_cast<int>(c.loop.size());
    // Each corner is used and none is added: 5 corners give 3 triangles, 8 give 6.
    EXPECT_EQ(corners - 2, sum.triangles);
    EXPECT_EQ(corners, sum.Gaps());  // the rim
    for (int i = 0; i < corners; ++i) {
      // Triangles refer to the first coordinate of a point, so corner i has the index 3i. For five
      // corners the rim is 0-3, 3-6, 6-9, 9-12 and 12-0, each in the loop's own direction.
      EXPECT_EQ(1u, sum.edges.count({3 * i, 3 * ((i + 1) % corners)})) << i;
    }
  }
}

// Its rims end a little beside the seam, and the outline crosses itself there.
TEST(DelaunayMesh, AWallIsWholeWhereItsRimsMissTheSeam) {
  constexpr double kTurn = QvgMath::Pi2();
  struct Place {
    double u, v;
    double off = 0.0;  // how far u is from the point's own
  };
  // In the second outline u = 6.284 lies 0.0008 beyond the full turn of 6.2832, so the line
  // leading there crosses the one that goes up the seam.
  const struct {
    const char* what;
    std::vector<Place> outline;
    int rims;  // their pieces, and those that lead to the seam
  } cases[] = {
      {"one point has two places there",
       {{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}, {kTurn, 0}, {kTurn, 1}, {kTurn, 2},
        {5, 2}, {4, 2}, {3, 2}, {2, 2}, {1, 2}, {0, 2.0001}, {0, 2.0001, -0.001}, {0, 1}},
       13},
      {"no better place gives a mesh",
       {{0, 0}, {1.8, 0}, {4.5, 0}, {5.4, 0}, {6.284, 0.0002}, {kTurn, 0}, {kTurn, 1},
        {kTurn, 0.999}, {5.4, 0.999}, {4.5, 0.999}, {3.6, 0.999}, {2.7, 0.999}, {1.8, 0.999},
        {0.9, 0.999}, {0, 1}},
       13},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvPtr<QvgCylinder> wall;
    ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 1.0, QvOut(wall)));
    wall->GetParam()->SetParam(QvgAngleRadParam1d({0.0, kTurn}), QvgParam1d());
    SharedPoints points;
    const QvPtr<QvStripe> outline = new QvStripe;
    for (const Place& p : c.outline) {
      // The point in space ignores `off`, so two entries that differ only in it share an index but
      // have two places. Likewise u = 0 and a full turn at the same height become one point, which
      // lets the seam close.
      outline->AddPoint(points.Index(gp_Pnt(std::cos(p.u), std::sin(p.u), p.v)),
                        QvPoint2dTess(QvgVector2d(p.u + p.off, p.v)));
    }
    QvSolidFaceTessData record(points.pool);
    record.OrientationKnown() = true;
    record.MaxVertexTol() = 1e-3;
    record.SetChordHeight(0.1);
    record.AddLoop(OneStripe(outline), true);
    ASSERT_EQ(kStatusOk, DelaunayMesh(*wall, record));
    Sum sum;
    sum.Add(record);
    EXPECT_EQ(c.rims, sum.Gaps());
  }
}

// Were they rounded one by one, a vertex of the outline that lies there would be beyond them.
TEST(DelaunayMesh, PlacesOfAPoleLieOnOneLine) {
  constexpr int kPieces = 16;
  constexpr double kTurn = QvgMath::Pi2(), kHeight = 0.1822;
  QvPtr<QvgCylinder> wall;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 1.0, QvOut(wall)));
  wall->GetParam()->SetParam(QvgAngleRadParam1d({0.0, kTurn}), QvgParam1d());
  SharedPoints points;
  const QvPtr<QvStripe> rim = new QvStripe, pole = new QvStripe;
  for (int i = 0; i <= kPieces; ++i) {
    const double u = i * kTurn / kPieces;
    // The second vertex keeps its point at height 0, but its place is put exactly on the pole's
    // line, where the slightest rounding decides on which side it falls.
    rim->AddPoint(points.Index(gp_Pnt(std::cos(u), std::sin(u), 0.0)),
                  QvPoint2dTess(QvgVector2d(u, i == 1 ? kHeight : 0.0)));
  }
  // Against the direction of the rim, so that the two lines bound the strip between them from both
  // sides. Both entries are one point in space.
  for (const double u : {kTurn, 0.0}) {
    pole->AddPoint(points.Index(gp_Pnt(0, 0, kHeight)), QvPoint2dTess(QvgVector2d(u, kHeight)));
  }
  QvSolidFaceTessData record(points.pool);
  record.OrientationKnown() = true;
  record.AddLoop(OneStripe(rim), true);
  record.AddLoop(OneStripe(pole), true);
  ASSERT_EQ(kStatusOk, DelaunayMesh(*wall, record));
  Sum sum;
  sum.Add(record);
  // The rim has 17 entries, but the first and last are the same point, which leaves 16 pieces.
  // Neither the seam nor the pole may add a gap.
  EXPECT_EQ(kPieces, sum.Gaps());  // the rim
}

// Boundaries that contradict themselves give some part of the face, and no triangle outside it.
TEST(DelaunayMesh, MakesTheBestOfTangledLoops) {
  const struct {
    const char* what;
    std::vector<Loop> loops;
    double leastArea, mostArea;
  } cases[] = {
      {"a bow tie", {{{0, 0}, {2, 2}, {2, 0}, {0, 2}}}, 1.0, 2.0},
      {"a hole across the rim", {Square(0, 10), Backwards(Square(8, 12))}, 90.0, 110.0},
      {"a hole outside", {Square(0, 10), Backwards(Square(20, 21))}, 99.0, 101.0},
      {"the same loop twice", {Square(0, 10), Square(0, 10)}, 100.0, 100.0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PlaneFace face;
    for (const Loop& loop : c.loops) face.AddLoop(loop);
    EXPECT_EQ(kStatusOk, face.Mesh());
    // The bounds leave room for more than one answer. The bow tie consists of two lobes of area 1
    // that turn opposite ways, so one or both may be filled. The hole across the rim covers 4 of
    // the square's 100 and has 12 outside it.
    EXPECT_LE(c.leastArea, face.Area());
    EXPECT_GE(c.mostArea, face.Area());
  }

  PlaneFace face;
  face.AddLoop(Square(0, 10));
  // Where the surface fails, the facets give the normals.
  EXPECT_EQ(kStatusOk, DelaunayMesh(FailingPlane(), face.record));
  // The square runs counterclockwise in z = 0, so its facets point along +z; element 2 of a normal
  // is z.
  EXPECT_EQ(1.0f, face.pool->GetNormalAt(0)[2]);
}

// Wherever u begins: parameters are rounded, so that the end of the outline misses its start by a
// little when it is brought back by a turn.  Its vertices may lie a hair beside it on that side.
TEST(DelaunayMesh, WallsMayBeginAnywhere) {
  constexpr int kPieces = 24;
  for (int i = 0; i < 800; ++i) {
    // The integer division gives each of the 400 starts twice, first with no offset and then with
    // 1e-4. They go from -7 to about 7, a little more than two turns.
    const double start = -7.0 + 0.0351 * (i / 2), hair = i % 2 * 1e-4;
    SCOPED_TRACE(testing::Message() << start << ", " << hair);
    QvPtr<QvgCylinder> wall;
    ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 1.0, QvOut(wall)));
    wall->GetParam()->SetParam(QvgAngleRadParam1d({start, start + QvgMath::Pi2()}), QvgParam1d());
    SharedPoints points;
    const QvPtr<QvStripe> outline = new QvStripe;
    const auto add = [&](int piece, double height) {
      const double u = start + piece * QvgMath::Pi2() / kPieces, v = height + 0.3 * std::sin(u);
      // The offset goes only into the place of the last piece, not into its point, so the two
      // sides of the seam differ in the plane while they are the same in space.
      outline->AddPoint(points.Index(gp_Pnt(std::cos(u), std::sin(u), v)),
                        QvPoint2dTess(QvgVector2d(u, piece == kPieces ? v + hair : v)));
    };
    // Along the lower rim and back along the upper one, which gives a counterclockwise outline.
    // Pieces 0 and 24 are the same point, reached from both sides of the seam.
    for (int i = 0; i <= kPieces; ++i) add(i, 0.0);
    for (int i = kPieces; i >= 0; --i) add(i, 2.0);
    QvSolidFaceTessData record(points.pool);
    record.OrientationKnown() = true;
    record.SetInnerPointsAlongU(1000);
    record.SetInnerPointsAlongV(1);
    record.AddLoop(OneStripe(outline), true);
    ASSERT_EQ(kStatusOk, DelaunayMesh(*wall, record));
    Sum sum;
    sum.Add(record);
    // The wave moves both rims alike, so the area stays height times circumference, 2 times 6.283.
    // With 24 flat strips it comes out at about 12.53 instead of 12.57, well within the 0.1.
    ASSERT_NEAR(2.0 * QvgMath::Pi2(), sum.area, 0.1);
    ASSERT_EQ(2 * kPieces, sum.Gaps());
  }
}

// A square, turned by 30 degrees so that places are rounded, and a line from one side to the other.
TEST(DelaunayMesh, DividesAFaceAlongItsLines) {
  const auto turned = [](double x, double y) {
    const double c = std::sqrt(0.75), s = 0.5;
    return QvgVector2d(c * x - s * y, s * x + c * y);
  };
  for (const double end : {3.0, 2.9}) {  // the other line ends inside, and divides nothing
    SCOPED_TRACE(end);
    PlaneFace face;
    face.AddLoop({turned(0, 0), turned(3, 0), turned(3, 3), turned(0, 3)});
    // The line starts on the left side at height 1, rises to 2 and falls to 1.1. Ending at x = 3
    // it leaves 1.5 + 3.1 = 4.6 below it and 4.4 above, the smaller part checked further down.
    face.record.AddInner(PlaneLoop(*face.pool, {turned(0, 1), turned(1, 2), turned(end, 1.1)}));
    QvTStructArray<QvgVector2d> places;
    QvTArray<unsigned int> regions;
    ASSERT_EQ(kStatusOk, DelaunayMesh(face.surface, face.record, &places, /*divideByStripes=*/true,
                                      &regions));
    ASSERT_EQ(face.record.NumberOfTriangles(), regions.Size());
    // Regions count from 1, so element 0 should stay empty; as the sum of the other two must be 9,
    // a triangle numbered 0 would be noticed.
    double areas[3] = {0.0, 0.0, 0.0};
    for (unsigned int i = 0; i < regions.Size(); ++i) {
      const QvTriangle& t = face.record.SingleTriangles()[i];
      const QvgVector3d a = Corner(*face.pool, t, 0);
      ASSERT_LE(regions[i], 2u);
      areas[regions[i]] +=
          ((Corner(*face.pool, t, 1) - a) * (Corner(*face.pool, t, 2) - a)).length() / 2;
      for (int k = 0; k < 3; ++k) {  // u and v are x and y here
        const QvgVector3d corner = Corner(*face.pool, t, k);
        // A triangle's index counts coordinates, three for each point, whereas places are listed
        // by point; hence the division by 3.
        EXPECT_NEAR(0.0, places[t.PointIndex(k) / 3].Distance({corner.x, corner.y}), 1e-6);
      }
    }
    EXPECT_NEAR(9.0, areas[1] + areas[2], 1e-5);
    EXPECT_NEAR(end == 3.0 ? 4.4 : 0.0, std::min(areas[1], areas[2]), 1e-5);

    // Emptied first, or the numbers of the previous run would hide whether this one writes any.
    regions.ReSet();
    face.record.SetTessellationType(face.record.kWithoutNormals);
    ASSERT_EQ(kStatusOk, DelaunayMesh(face.surface, face.record, nullptr, true, &regions));
    EXPECT_EQ(0u, regions.Size()) << "without normals there are no regions";
  }
}
