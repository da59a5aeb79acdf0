/*
 * Builds a random solid from a seed, works out what must be true of it, stores it in a file and
 * tells how far an import of that file departs from it. The seeded constructor makes the shape,
 * checks that it is closed, measures it, picks the wording and then writes; the later steps read
 * the size, kind and tolerance that the earlier ones set, and what they throw becomes `fault`. The
 * other constructor measures and writes a shape that it is given. Loss reads the stored file back
 * and brings its triangles and the expected figures to one scale before it compares them. The
 * choices of wording draw from dice of their own, so that switching one on does not change the
 * part.
 */
#include "tests/random/RandomPart.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepClass_FaceClassifier.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepGProp.hxx>
#include <BRepLib.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepOffsetAPI_MakeThickSolid.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GCE2d_MakeSegment.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GProp_GProps.hxx>
#include <Geom2d_BezierCurve.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <ShapeAnalysis.hxx>
#include <ShapeAnalysis_ShapeTolerance.hxx>
#include <ShapeExtend_WireData.hxx>
#include <Standard_Failure.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array1OfPnt2d.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <map>
#include <stdexcept>

#include "tests/support/ImportedScene.h"
#include "tests/support/MeshTruth.h"
#include "tests/support/Random.h"

namespace {

constexpr double kTurn = 6.283185307179586;

// Gives up on the part. The seeded constructor turns the text into `fault`, Hollowed takes it as a
// sign to keep the plain solid, and the other constructor lets it pass to its caller.
void Require(bool condition, const char* what) {
  if (!condition) throw std::runtime_error(what);
}

// Never calls for two random numbers in one list of arguments: compilers differ in which comes
// first, and a seed would not give the same part everywhere.
class ShapeMaker {
 public:
  ShapeMaker(Random& random, std::string& kind) : m_random(random), m_kind(kind) {}

  /// About 10 large, near the origin.
  TopoDS_Shape Make() {
    // Booleans have two chances in ten, the other kinds one each.
    switch (m_random.Whole(0, 9)) {
      case 0:
        return Named("primitive", Primitive());
      case 1:
      case 2:
        return Named("boolean", Boolean(m_random.Whole(1, 4)));
      case 3:
        return Named("fillet", Rounded(m_random.Whole(0, 1) ? Primitive() : Boolean(1)));
      case 4:
        return Named("chamfer", Chamfered(m_random.Whole(0, 1) ? Primitive() : Boolean(1)));
      case 5:
        return Named("revolved", Revolved());
      case 6:
        return Named("extruded", Extruded());
      case 7:
        return Named("pipe", Pipe());
      case 8:
        return Named("loft", Loft());
      default:
        return Named("drilled", Drilled());
    }
  }

  /// A band that winds round a cylinder or a cone, and gets narrower outwards.
  TopoDS_Shape Thread() {
    // The parts of one declaration are worked out from left to right, unlike arguments, so these
    // draws keep their order with every compiler.
    const double turns = m_random(1.2, 5), pitch = m_random(0.5, 1.2), radius = m_random(2.5, 4);
    const double height = m_random(0.1, 0.4), depth = Maybe() ? height : -height;
    const double angle = Maybe() ? 0 : m_random(-0.25, 0.25);
    const bool isPointed = Maybe();
    BRepOffsetAPI_ThruSections loft(/*isSolid=*/true);
    for (const bool isOutside : {false, true}) {
      const double r = radius + isOutside * depth;
      // The cone stays clear of its tip: the radius is at least 2.5 - 0.4 = 2.1, while 5 turns of
      // pitch 1.2 run 6 along the slant and take off about 6 * sin(0.25), or 1.5.
      const Handle(Geom_Surface) ground =
          angle == 0 ? Handle(Geom_Surface)(new Geom_CylindricalSurface(gp::XOY(), r))
                     : new Geom_ConicalSurface(gp::XOY(), angle, r);
      // With a pitch of 1 the first band is 0.2 to 0.4 wide and the second 0.1 to 0.2. As `depth`
      // may be negative, the narrow one can also lie on the smaller radius, which cuts the profile
      // inwards.
      const double width = m_random(0.1, 0.2) * pitch * (isOutside ? 1 : 2);
      // A straight line in the parameters of a cylinder or cone is a helix in space: u runs
      // through all the turns while v climbs by one pitch for each.
      loft.AddWire(Band(ground, {turns * kTurn, turns * pitch}, width, isPointed));
    }
    // `isPointed` is drawn once for both bands, so their wires have the same number of edges in
    // the same order and need no matching.
    loft.CheckCompatibility(false);
    loft.Build();
    Require(loft.IsDone(), "no thread");
    return Named("thread", loft.Shape());
  }

  /// A plate of this thickness, or a block with a step of this height.
  TopoDS_Shape Stepped(double height) {
    // The profile lies in the plane y = 0, so the plate reaches from there to `height`.
    const TopoDS_Face outline = Profile(0);
    TopoDS_Shape shape = BRepPrimAPI_MakePrism(outline, gp_Vec(0, height, 0)).Shape();
    // Two times in three there is a base below the plate. It is the same outline, enlarged about
    // the origin and pushed the other way from y = 0, so where it sticks out its top lies exactly
    // `height` below that of the plate.
    if (!Maybe(3)) {
      const double depth = Length(0.5, 4);
      gp_Trsf wider;
      wider.SetScale(gp_Pnt(0, 0, 0), m_random(1.1, 1.5));
      const TopoDS_Shape base = BRepBuilderAPI_Transform(outline, wider, /*Copy=*/true).Shape();
      shape = BRepAlgoAPI_Fuse(shape, BRepPrimAPI_MakePrism(base, gp_Vec(0, -depth, 0))).Shape();
    }
    // Many systems store flat and round walls as splines, too.
    if (Maybe()) shape = BRepBuilderAPI_NurbsConvert(shape).Shape();
    return Named("stepped", shape);
  }

  /// Its top slopes by so much, inwards or outwards.
  TopoDS_Shape Washer(double slope) {
    const double inside = Length(0.5, 3), outside = inside + Length(0.5, 3);
    const double height = Length(0.2, 3);
    // The inner top corner alone is moved, which makes the top a very flat cone. The height is at
    // least 0.2, so slopes as small as MakeShape asks for, up to 0.01, can't bring that corner
    // down to the bottom.
    std::vector<gp_Pnt> corners = {{inside, 0, 0}, {outside, 0, 0}, {outside, 0, height},
                                   {inside, 0, height + (Maybe() ? slope : -slope)}};
    if (Maybe()) std::reverse(corners.begin(), corners.end());
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_Pnt& corner : corners) outline.Add(corner);
    outline.Close();
    const TopoDS_Face profile = BRepBuilderAPI_MakeFace(outline.Wire());
    return Named("washer", BRepPrimAPI_MakeRevol(profile, gp::OZ()).Shape());
  }

 private:
  // The shape is finished before this runs, so when its making throws, `m_kind` keeps what it held
  // before.
  TopoDS_Shape Named(const char* name, const TopoDS_Shape& shape) {
    m_kind = name;
    return shape;
  }
  double Length(double min = 1, double max = 8) { return m_random(min, max); }
  // True one time in `outOf`: Maybe() is a coin, Maybe(4) holds one time in four.
  bool Maybe(int outOf = 2) { return m_random.Whole(1, outOf) == 1; }

  // Often along the axes and in the middle: there faces touch, and edges meet seams.
  gp_Ax2 Place(double reach = 4) {
    // Drawn even when the origin is taken instead, so that both cases use up the same numbers.
    const QvgVector3d at = m_random.Vector(-reach, reach);
    const gp_Pnt origin = Maybe(4) ? gp_Pnt(0, 0, 0) : gp_Pnt(at.x, at.y, at.z);
    if (Maybe()) {
      const gp_Dir axes[] = {gp::DX(), gp::DY(), gp::DZ()};
      const int i = m_random.Whole(0, 2);
      // The next axis is at right angles to the chosen one, as gp_Ax2 needs for its X direction.
      return gp_Ax2(origin, axes[i], axes[(i + 1) % 3]);
    }
    const QvgVector3d z = m_random.Vector();
    return gp_Ax2(origin, gp_Dir(z.x, z.y, z.z));
  }

  // The turn is drawn before the kind is, also for boxes and wedges, which have no use for it.
  TopoDS_Shape Primitive() {
    const gp_Ax2 place = Place();
    const bool isWhole = !Maybe(3);
    const double turn = isWhole ? kTurn : m_random(0.3, 6);
    switch (m_random.Whole(0, 5)) {
      case 0: {
        const double z = Length(), y = Length(), x = Length();
        return BRepPrimAPI_MakeBox(place, x, y, z).Shape();
      }
      case 1: {
        const double height = Length(), radius = Length(0.5, 5);
        return BRepPrimAPI_MakeCylinder(place, radius, height, turn).Shape();
      }
      case 2: {
        // At most one radius is zero, since a cone with two would be nothing: where r1 is 0, the
        // second condition fails and r2 is at least 0.5.
        const double r1 = Maybe(4) ? 0 : Length(0.5, 5),
                     r2 = Maybe(4) && r1 > 0 ? 0 : Length(0.5, 5);
        return BRepPrimAPI_MakeCone(place, r1, r2, Length(), turn).Shape();
      }
      case 3: {
        const double r = Length(1, 5);
        if (isWhole) return BRepPrimAPI_MakeSphere(place, r).Shape();
        // Both latitudes stay short of the poles at about 1.571 either way, and lie at least 0.2
        // apart, so a part of a sphere has a flat face at each end and some height between them.
        const double from = m_random(-1.5, 1);
        return BRepPrimAPI_MakeSphere(place, r, from, m_random(from + 0.2, 1.55), turn).Shape();
      }
      case 4: {
        // The smaller radius is a share of the larger, at most 0.9 of it, which keeps a hole in
        // the middle and the torus from passing through itself.
        const double major = Length(2, 5), minor = Length(0.3, 0.9) * major;
        return isWhole ? BRepPrimAPI_MakeTorus(place, major, minor).Shape()
                       : BRepPrimAPI_MakeTorus(place, major, minor, turn).Shape();
      }
      default: {
        const double x = Length(), y = Length(), z = Length();
        // The far face never shrinks to a line: its lower bounds are at most 0.4 of the side and
        // its upper ones at least 0.5. With x = 5 it begins at 2 or before and ends at 2.5 or
        // beyond.
        const double maxZ = m_random(0.5, 1) * z, maxX = m_random(0.5, 1) * x;
        const double minZ = m_random(0, 0.4) * z, minX = m_random(0, 0.4) * x;
        return BRepPrimAPI_MakeWedge(place, x, y, z, minX, minZ, maxX, maxZ).Shape();
      }
    }
  }

  TopoDS_Shape Boolean(int steps) {
    TopoDS_Shape shape = Primitive();
    for (int i = 0; i < steps; ++i) {
      const TopoDS_Shape other = Primitive();
      TopoDS_Shape next;
      // Cutting has two chances in four, joining and intersecting one each.
      switch (m_random.Whole(0, 3)) {
        case 0:
          next = BRepAlgoAPI_Fuse(shape, other).Shape();
          break;
        case 1:
          next = BRepAlgoAPI_Common(shape, other).Shape();
          break;
        default:
          next = BRepAlgoAPI_Cut(shape, other).Shape();
          break;
      }
      // Solids that don't meet have nothing in common, and a large one may cut all of a small one
      // away. Such a step is dropped and the next goes on from the shape before it, so the result
      // still holds a solid.
      if (!next.IsNull() && TopExp_Explorer(next, TopAbs_SOLID).More()) shape = next;
    }
    return shape;
  }

  // Gathers the edges that lie between two different faces, as only these can be rounded or
  // chamfered, and then returns either all of them or a few.
  std::vector<TopoDS_Edge> SomeEdges(const TopoDS_Shape& shape) {
    TopTools_IndexedDataMapOfShapeListOfShape faces;
    TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, faces);
    std::vector<TopoDS_Edge> edges;
    for (int i = 1; i <= faces.Extent(); ++i) {
      const TopoDS_Edge& edge = TopoDS::Edge(faces.FindKey(i));
      if (BRep_Tool::Degenerated(edge) || faces(i).Extent() != 2) continue;
      // A seam has the same face on both sides and so lists it twice.
      if (faces(i).First().IsSame(faces(i).Last())) continue;
      edges.push_back(edge);
    }
    Require(!edges.empty(), "no edge to round");
    if (Maybe(3)) return edges;
    std::shuffle(edges.begin(), edges.end(), m_random.engine);
    // The draw is a wish, not a promise: with 12 edges and a draw of 3 there are 3, with a single
    // edge there is 1. Growing the vector instead would add null edges.
    edges.resize(std::min<std::size_t>(edges.size(), m_random.Whole(1, 4)));
    return edges;
  }

  TopoDS_Shape Rounded(const TopoDS_Shape& shape) {
    BRepFilletAPI_MakeFillet fillet(shape);
    const double radius = Length(0.05, 0.6);
    for (const TopoDS_Edge& edge : SomeEdges(shape)) {
      // One edge in five gets a radius that changes along it, from `radius` to between half and
      // one and a half times as much.
      Maybe(5) ? fillet.Add(radius, radius * m_random(0.5, 1.5), edge) : fillet.Add(radius, edge);
    }
    fillet.Build();
    // A radius that the faces have no room for ends the part here, as the fillet is then not done.
    Require(fillet.IsDone(), "no fillet");
    return fillet.Shape();
  }

  TopoDS_Shape Chamfered(const TopoDS_Shape& shape) {
    BRepFilletAPI_MakeChamfer chamfer(shape);
    // One distance serves all chosen edges, on both of their faces.
    const double distance = Length(0.05, 0.6);
    for (const TopoDS_Edge& edge : SomeEdges(shape)) chamfer.Add(distance, edge);
    chamfer.Build();
    Require(chamfer.IsDone(), "no chamfer");
    return chamfer.Shape();
  }

  // From the origin to `end`, in the parameters of the ground.
  static TopoDS_Wire Band(const Handle(Geom_Surface) & ground, const gp_Pnt2d& end, double width,
                          bool isPointed) {
    const gp_Pnt2d start(0, 0);
    std::vector<Handle(Geom2d_Curve)> sides;
    const auto add = [&](const gp_Pnt2d& from, const gp_Pnt2d& to) {
      sides.push_back(GCE2d_MakeSegment(from, to).Value());
    };
    // The pointed band has two sides that meet at both ends, the other one four sides, with short
    // ones that run straight up in v.
    if (isPointed) {
      add(start, end);
      TColgp_Array1OfPnt2d poles(1, 3);
      poles(1) = end;
      // The curve goes only half as far as its middle pole: at its middle it is a quarter of each
      // end and half of this pole, which comes to the middle of the straight side plus `width`.
      // Hence the factor of 2.
      poles(2) = gp_Pnt2d(end.X() / 2, end.Y() / 2 + 2 * width);
      poles(3) = start;
      sides.push_back(new Geom2d_BezierCurve(poles));
    } else {
      const gp_Vec2d up(0, width);
      add(start, end);
      add(end, end.Translated(up));
      add(end.Translated(up), start.Translated(up));
      add(start.Translated(up), start);
    }
    BRepBuilderAPI_MakeWire wire;
    for (const Handle(Geom2d_Curve) & side : sides) wire.Add(BRepBuilderAPI_MakeEdge(side, ground));
    const TopoDS_Wire made = wire;
    // Edges made from a UV curve and a surface have no curve in space until this adds it.
    Require(BRepLib::BuildCurves3d(made), "no curves in space");
    return made;
  }

  // A closed outline round (x, 0) in the plane of x and z, about 2 to 5 large: lines, arcs,
  // splines.
  TopoDS_Wire Outline(double x, bool mayBeOneCurve = true) {
    const auto at = [&](double angle, double radius) {
      return gp_Pnt(x + radius * std::cos(angle), 0, radius * std::sin(angle));
    };
    if (mayBeOneCurve && Maybe(4)) {
      return BRepBuilderAPI_MakeWire(
          BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(gp_Pnt(x, 0, 0), -gp::DY()), Length(0.5, 2.5))));
    }
    // Three to eight corners follow one another round the centre, and the sides between them are
    // chosen one by one.
    const int corners = m_random.Whole(3, 8);
    std::vector<gp_Pnt> points;
    for (int i = 0; i < corners; ++i) {
      const double radius = Length(1, 2.5);
      // Each corner keeps to the first 0.7 of its own sector, so the corners stay in order and no
      // two coincide. With 4 corners the first lies between 0 and 63 degrees and the second
      // between 90 and 153.
      points.push_back(at((i + m_random(0, 0.7)) * kTurn / corners, radius));
    }
    if (mayBeOneCurve && corners > 4 && Maybe(4)) {
      // A periodic spline closes by itself, so the first point is not given again at the end.
      Handle(TColgp_HArray1OfPnt) through = new TColgp_HArray1OfPnt(1, corners);
      for (int i = 0; i < corners; ++i) through->SetValue(i + 1, points[i]);
      GeomAPI_Interpolate spline(through, /*PeriodicFlag=*/true, 1e-6);
      spline.Perform();
      Require(spline.IsDone(), "no spline");
      return BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(spline.Curve()));
    }
    BRepBuilderAPI_MakeWire wire;
    for (int i = 0; i < corners; ++i) {
      // The last side leads back to the first corner, which closes the wire.
      const gp_Pnt &from = points[i], &to = points[(i + 1) % corners];
      const gp_Vec along(from, to);
      // At right angles to the side, within the plane of the outline, and at most a fifth of the
      // side long, since the vector it is crossed with has length 1. It is drawn for straight
      // sides too, which don't use it.
      const gp_Vec across = along.Crossed(gp_Vec(0, 1, 0)) * m_random(-0.2, 0.2);
      const gp_Pnt middle = from.Translated(along * 0.5 + across);
      switch (m_random.Whole(0, 3)) {
        case 0: {
          wire.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, middle, to).Value()));
          break;
        }
        case 1: {
          TColgp_Array1OfPnt through(1, 4);
          through(1) = from;
          // The two inner points lie on opposite sides of the straight line, the second half as
          // far from it, so this side is bent like an S.
          through(2) = from.Translated(along * 0.3 + across);
          through(3) = from.Translated(along * 0.7 - across * 0.5);
          through(4) = to;
          wire.Add(BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(through).Curve()));
          break;
        }
        default:
          wire.Add(BRepBuilderAPI_MakeEdge(from, to));
          break;
      }
    }
    return wire;
  }

  // Curves of neighbours may cross beside their corner; the kernel does not mind.
  static bool CrossesItself(const TopoDS_Wire& wire) {
    // The outline becomes a polygon in x and z with 60 points for each edge, and every pair of its
    // sides that are not neighbours is tested. Crossings that are finer than these steps go
    // unseen.
    std::vector<gp_Pnt2d> points;
    for (BRepTools_WireExplorer at(wire); at.More(); at.Next()) {
      const BRepAdaptor_Curve curve(at.Current());
      const double first = curve.FirstParameter(), last = curve.LastParameter();
      // The explorer goes from edge to edge along the wire, but a reversed edge runs against its
      // own curve. Taking it from its end keeps the points in the order of the outline.
      const bool isForward = at.Current().Orientation() == TopAbs_FORWARD;
      for (int i = 0; i < 60; ++i) {
        // Stops one step short of the end, which is the start of the next edge; otherwise each
        // corner would be there twice.
        const double way = (last - first) * i / 60;
        const gp_Pnt p = curve.Value(isForward ? first + way : last - way);
        points.emplace_back(p.X(), p.Z());
      }
    }
    const auto side = [](const gp_Pnt2d& a, const gp_Pnt2d& b, const gp_Pnt2d& p) {
      return gp_Vec2d(a, b).Crossed(gp_Vec2d(a, p)) > 0;
    };
    const std::size_t count = points.size();
    for (std::size_t i = 0; i < count; ++i) {
      const gp_Pnt2d &a = points[i], &b = points[(i + 1) % count];
      // Neighbours share a point and are left out. With 180 points, side 0 is compared with sides
      // 2 to 178: side 1 follows it, and side 179 ends where it begins.
      for (std::size_t j = i + 2; j < count && (j + 1) % count != i; ++j) {
        const gp_Pnt2d &c = points[j], &d = points[(j + 1) % count];
        // Two sides cross when each has the ends of the other on different sides of its line.
        if (side(a, b, c) != side(a, b, d) && side(c, d, a) != side(c, d, b)) return true;
      }
    }
    return false;
  }

  TopoDS_Face Profile(double x) {
    const TopoDS_Wire outline = Outline(x);
    Require(!CrossesItself(outline), "an outline crosses itself");
    // With `true` the face is the bounded region within the outline, whichever way the wire runs.
    BRepBuilderAPI_MakeFace face(gp_Pln(gp_Pnt(0, 0, 0), -gp::DY()), outline, true);
    Require(face.IsDone(), "no profile");
    return face.Face();
  }

  TopoDS_Shape Revolved() {
    // The corners lie at most 2.5 from the centre of the outline, so from 2.6 on they stay clear
    // of the axis that it is turned about.
    const TopoDS_Face face = Profile(m_random(2.6, 6));
    const gp_Ax1 axis(gp_Pnt(0, 0, 0), gp::DZ());
    return Maybe() ? BRepPrimAPI_MakeRevol(face, axis).Shape()
                   : BRepPrimAPI_MakeRevol(face, axis, m_random(0.2, 6.2)).Shape();
  }

  TopoDS_Shape Extruded() {
    const double slant = Maybe() ? 0 : 1;
    // A straight prism uses up the numbers for x and z as well. As y is at least 0.5, the push
    // never runs along the plane of the profile, which would give no volume.
    const double z = slant * m_random(-2, 2), y = Length(0.5, 8), x = slant * m_random(-2, 2);
    return BRepPrimAPI_MakePrism(Profile(0), gp_Vec(x, y, z)).Shape();
  }

  TopoDS_Shape Pipe() {
    const int count = m_random.Whole(3, 6);
    TColgp_Array1OfPnt through(1, count);
    for (int i = 1; i <= count; ++i) {
      const double z = m_random(-2, 2);
      // The points advance by 4 along y while x and z stay within 2 of the axis, so the spine
      // keeps moving on.
      through(i) = gp_Pnt(m_random(-2, 2), (i - 1) * 4.0, z);
    }
    const Handle(Geom_BSplineCurve) spine = GeomAPI_PointsToBSpline(through).Curve();
    for (int i = 0; i <= 200; ++i) {
      gp_Pnt p;
      gp_Vec d1, d2;
      const double first = spine->FirstParameter(), last = spine->LastParameter();
      spine->D2(first + (last - first) * i / 200, p, d1, d2);
      // The outline reaches up to 0.8 from the spine.
      const double bend = d1.Crossed(d2).Magnitude() / std::pow(d1.Magnitude(), 3);
      // The bend is one over the radius of curvature, tried at 201 places along the spine. Below 1
      // the radius is more than 1, which leaves at least 0.2 beyond the reach of the outline.
      Require(bend < 1, "a pipe cuts itself");
    }
    gp_Pnt start;
    gp_Vec along;
    spine->D1(spine->FirstParameter(), start, along);
    // The main direction is that of the spine where it begins, so the outline stands at right
    // angles to it.
    const gp_Ax2 place(start, gp_Dir(along));
    TopoDS_Wire outline;
    if (Maybe()) {
      outline = BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(place, Length(0.2, 0.8))));
    } else {
      BRepBuilderAPI_MakeWire wire;
      const int corners = m_random.Whole(3, 6);
      std::vector<gp_Pnt> points;
      for (int i = 0; i < corners; ++i) {
        const double angle = i * kTurn / corners, r = Length(0.3, 0.8);
        points.push_back(start.Translated(gp_Vec(place.XDirection()) * (r * std::cos(angle)) +
                                          gp_Vec(place.YDirection()) * (r * std::sin(angle))));
      }
      for (int i = 0; i < corners; ++i) {
        wire.Add(BRepBuilderAPI_MakeEdge(points[i], points[(i + 1) % corners]));
      }
      outline = wire;
    }
    // Sweeping a face rather than its wire closes the pipe at both ends and gives a solid. The
    // plane is the one in which the outline was drawn.
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln(gp_Ax3(place)), outline, true);
    BRepOffsetAPI_MakePipe pipe(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(spine)), face);
    Require(pipe.IsDone(), "no pipe");
    return pipe.Shape();
  }

  TopoDS_Shape Loft() {
    BRepOffsetAPI_ThruSections loft(/*isSolid=*/true, /*ruled=*/Maybe());
    // Chosen once for all sections, so that each has as many corners as the next; 0 stands for
    // circles.
    const int sections = m_random.Whole(2, 4), corners = Maybe(3) ? 0 : m_random.Whole(3, 7);
    for (int level = 0; level < sections; ++level) {
      const double y = m_random(-1, 1);
      const gp_Pnt centre(m_random(-1, 1), y, 3.0 * level);
      if (corners == 0) {
        loft.AddWire(BRepBuilderAPI_MakeWire(
            BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(centre, gp::DZ()), Length(0.8, 3)))));
        continue;
      }
      BRepBuilderAPI_MakeWire wire;
      std::vector<gp_Pnt> points;
      for (int i = 0; i < corners; ++i) {
        const double angle = (i + m_random(0, 0.3)) * kTurn / corners, r = Length(1, 3);
        points.push_back(centre.Translated(gp_Vec(r * std::cos(angle), r * std::sin(angle), 0)));
      }
      for (int i = 0; i < corners; ++i) {
        wire.Add(BRepBuilderAPI_MakeEdge(points[i], points[(i + 1) % corners]));
      }
      loft.AddWire(wire);
    }
    loft.Build();
    Require(loft.IsDone(), "no loft");
    return loft.Shape();
  }

  // A block with bores, countersinks, dimples and grooves, as parts have them.
  TopoDS_Shape Drilled() {
    // The block is 3 thick with its top at z = 3, where all the tools start downwards. Their
    // centres may lie right up to the rim, so that some break out through a side.
    TopoDS_Shape shape = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), 10, 8, 3).Shape();
    const int holes = m_random.Whole(1, 6);
    for (int i = 0; i < holes; ++i) {
      const double y = m_random(0, 8);
      const gp_Ax2 down(gp_Pnt(m_random(0, 10), y, 3), -gp::DZ());
      const double r = Length(0.2, 1);
      TopoDS_Shape tool;
      switch (m_random.Whole(0, 4)) {
        case 0:
          // As deep as it is wide from the axis, so its sides slope at 45 degrees.
          tool = BRepPrimAPI_MakeCone(down, r, 0, r).Shape();
          break;
        case 1:
          tool = BRepPrimAPI_MakeSphere(down, r).Shape();
          break;
        case 2:
          // Half of the ring lies within the block and leaves a round groove, 0.4 * r deep.
          tool = BRepPrimAPI_MakeTorus(down, r, 0.4 * r).Shape();
          break;
        default:
          // A length of 4 goes through the thickness of 3 and out below, one of 2 leaves a floor
          // of 1. The other tools reach at most 1 deep.
          tool = BRepPrimAPI_MakeCylinder(down, r, Maybe() ? 4 : 2).Shape();
          break;
      }
      shape = BRepAlgoAPI_Cut(shape, tool).Shape();
    }
    return shape;
  }

  // Both belong to the caller and must outlive the maker: its draws move the caller's dice on, and
  // its makers write the caller's kind.
  Random& m_random;
  std::string& m_kind;
};

// Turned, moved and enlarged.
TopoDS_Shape Moved(const TopoDS_Shape& shape, Random& random) {
  // The exponent is drawn evenly, so small and large parts are equally likely, from about 0.003 to
  // 3200 times the size.
  const double size = std::pow(10, random(-2.5, 3.5));
  gp_Trsf turn, move, scale;
  const QvgVector3d axis = random.Vector(), offset = random.Vector(-20, 20);
  if (random.Whole(0, 2) > 0) {
    turn.SetRotation(gp_Ax1(gp_Pnt(0, 0, 0), gp_Dir(axis.x, axis.y, axis.z)), random(0, kTurn));
  }
  if (random.Whole(0, 2) > 0) move.SetTranslation(gp_Vec(offset.x, offset.y, offset.z));
  scale.SetScale(gp_Pnt(0, 0, 0), size);
  // Applied from the right: first turned, then moved, then enlarged. So the offset grows with the
  // part, and how far it is from the origin relative to its size, which Judge limits, does not
  // depend on the scale.
  return BRepBuilderAPI_Transform(shape, scale * move * turn, /*Copy=*/true).Shape();
}

// Some fillets lead the face of a cone on beyond its tip, so that the solid passes through itself.
bool IsBeyondTip(const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face);
  if (surface.GetType() != GeomAbs_Cone) return false;
  const gp_Cone cone = surface.Cone();
  double minU, maxU, minV, maxV;
  BRepTools::UVBounds(face, minU, maxU, minV, maxV);
  // The radius has a sign here: it falls to zero at the tip and is negative beyond.
  const auto radius = [&](double v) { return cone.RefRadius() + v * std::sin(cone.SemiAngle()); };
  const double a = radius(minV), b = radius(maxV);
  // A face that just ends at the tip may pass it by a rounding error and is let through. From
  // -0.001 to 5 the smaller radius is less than a thousandth of the range, but from -1 to 5 the
  // face does go beyond.
  return a * b < 0.0 && std::min(std::fabs(a), std::fabs(b)) > 1e-3 * std::fabs(b - a);
}

// Throws unless the shape holds a solid, passes the kernel's own checks and has no open edges. The
// test for null comes first, because the others need a shape to look into.
void CheckIsSolid(const TopoDS_Shape& shape) {
  Require(!shape.IsNull() && TopExp_Explorer(shape, TopAbs_SOLID).More(), "no solid");
  Require(BRepCheck_Analyzer(shape).IsValid(), "not valid");
  TopTools_IndexedDataMapOfShapeListOfShape faces;
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, faces);
  for (int i = 1; i <= faces.Extent(); ++i) {
    // A seam counts as two, as its face is listed twice, and a pole needs no second face. An edge
    // where four faces meet is refused as well, under the same text as one with a single face.
    const bool isClosed =
        faces(i).Extent() == 2 || BRep_Tool::Degenerated(TopoDS::Edge(faces.FindKey(i)));
    Require(isClosed, "not closed");
  }
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    Require(!IsBeyondTip(TopoDS::Face(face.Current())), "a cone beyond its tip");
  }
}

// Some walls come with outlines that run the wrong way round: the kernel does not mind.
bool RunsBackwards(const TopoDS_Face& given) {
  // With the face turned forward, its outlines run as they do in the UV plane of the surface. A
  // reversed face would turn them all round and spoil the signs below.
  const TopoDS_Face face = TopoDS::Face(given.Oriented(TopAbs_FORWARD));
  const TopoDS_Wire outer = BRepTools::OuterWire(face);
  for (TopExp_Explorer at(face, TopAbs_WIRE); at.More(); at.Next()) {
    const Handle(ShapeExtend_WireData)
        outline = new ShapeExtend_WireData(TopoDS::Wire(at.Current()));
    const bool isLeft = ShapeAnalysis::TotCross2D(outline, face) > 0;
    // The outer outline must give a positive sum and an inner one must not; the first that differs
    // settles it.
    if (isLeft != static_cast<bool>(at.Current().IsSame(outer))) return true;
  }
  return false;
}

// Some inner walls of turned solids lack an end.  All its corners are one point, so that the kernel
// takes the outline for closed; but its UV curves don't lead back to where they began.
bool IsOpen(const TopoDS_Face& given) {
  const TopoDS_Face face = TopoDS::Face(given.Oriented(TopAbs_FORWARD));
  double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next()) {
    // The steps of all edges in the UV plane add up to zero when the outline closes there. If one
    // side of a rectangle of 6 by 2 is missing, the sum is off by 6 or by 2.
    gp_Vec2d way(0, 0);
    for (TopExp_Explorer at(wire.Current(), TopAbs_EDGE); at.More(); at.Next()) {
      gp_Pnt2d first, last;
      BRep_Tool::UVPoints(TopoDS::Edge(at.Current()), face, first, last);
      // A reversed edge is walked from its last point to its first. The two uses of a seam
      // therefore cancel.
      way += at.Current().Orientation() == TopAbs_REVERSED ? gp_Vec2d(last, first)
                                                           : gp_Vec2d(first, last);
    }
    // A tenth of the face's own extent leaves room for curves that meet only roughly, yet is far
    // less than a whole missing side.
    if (std::fabs(way.X()) > 0.1 * (u2 - u1) || std::fabs(way.Y()) > 0.1 * (v2 - v1)) return true;
  }
  return false;
}

// A wall of even thickness round the solid or inside it, open where a flat face was.  Where the
// kernel can't, the solid stays.
TopoDS_Shape Hollowed(const TopoDS_Shape& solid, Random& random, std::string& kind) {
  std::vector<TopoDS_Shape> flat;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    if (BRepAdaptor_Surface(TopoDS::Face(face.Current())).GetType() == GeomAbs_Plane) {
      flat.push_back(face.Current());
    }
  }
  if (flat.empty()) return solid;
  TopTools_ListOfShape open;
  // This face is left out of the wall and becomes its opening, so a solid without flat faces can't
  // be hollowed.
  open.Append(flat[random.Whole(0, static_cast<int>(flat.size()) - 1)]);
  const double thickness = random(0.05, 0.3);
  try {
    BRepOffsetAPI_MakeThickSolid wall;
    // A positive thickness puts the wall outside the solid, a negative one within it.
    wall.MakeThickSolidByJoin(solid, open, random.Whole(0, 1) ? thickness : -thickness,
                              /*Tol=*/1e-4);
    if (!wall.IsDone()) return solid;
    // Throws when the wall is not sound, and the handler below then falls back to the solid.
    CheckIsSolid(wall.Shape());
    for (TopExp_Explorer face(wall.Shape(), TopAbs_FACE); face.More(); face.Next()) {
      const TopoDS_Face& ofWall = TopoDS::Face(face.Current());
      if (RunsBackwards(ofWall) || IsOpen(ofWall)) return solid;
    }
    // Set last, so a wall that was given up leaves the name alone. Judge looks for this beginning
    // to allow a larger error of volume.
    kind = "hollow " + kind;
    return wall.Shape();
  } catch (const Standard_Failure&) {
  } catch (const std::runtime_error&) {
  }
  return solid;
}

const char* NameOf(const TopoDS_Face& face) {
  // In the order of GeomAbs_SurfaceType, whose value is the index. Bezier and B-spline surfaces
  // share a name, and Judge goes by "plane" to tell flat faces from the others.
  const char* const names[] = {"plane",  "cylinder",   "cone",      "sphere", "torus", "spline",
                               "spline", "revolution", "extrusion", "offset", "other"};
  return names[BRepAdaptor_Surface(face).GetType()];
}

// The shortest edge, or the narrowest face.
double SmallestLengthOf(const TopoDS_Shape& shape) {
  double smallest = HUGE_VAL;
  for (TopExp_Explorer at(shape, TopAbs_FACE); at.More(); at.Next()) {
    double border = 0;
    for (TopExp_Explorer edge(at.Current(), TopAbs_EDGE); edge.More(); edge.Next()) {
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) continue;
      GProp_GProps length;
      BRepGProp::LinearProperties(edge.Current(), length);
      smallest = std::min(smallest, length.Mass());
      border += length.Mass();
    }
    GProp_GProps area;
    BRepGProp::SurfaceProperties(at.Current(), area);
    // Twice the area over the border is nearly the width of a narrow strip: 10 by 0.1 has an area
    // of 1 and a border of 20.2, which gives 0.099.
    smallest = std::min(smallest, 2 * area.Mass() / border);
  }
  return smallest;
}

// One of its faces winds more than once.
bool IsThread(const TopoDS_Shape& shape) {
  for (TopExp_Explorer at(shape, TopAbs_FACE); at.More(); at.Next()) {
    const TopoDS_Face& face = TopoDS::Face(at.Current());
    const BRepAdaptor_Surface surface(face);
    double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
    BRepTools::UVBounds(face, u1, u2, v1, v2);
    // A face that goes round once spans one whole period, and the extra tenth keeps rounding from
    // making it a thread.
    if (surface.IsUPeriodic() && u2 - u1 > 1.1 * surface.UPeriod()) return true;
  }
  return false;
}

// The triangles are stored within the shape itself and stay there until BRepTools::Clean takes
// them away, which is up to the caller.
void Mesh(const TopoDS_Shape& shape, double size) {
  BRepMesh_IncrementalMesh(shape, 1e-4 * size, /*isRelative=*/false, /*theAngDeflection=*/0.1);
}

double VolumeOfMesh(const TopoDS_Shape& shape, double size) {
  Mesh(shape, size);
  GProp_GProps volume;
  BRepGProp::VolumeProperties(shape, volume, /*OnlyClosed=*/false, /*SkipShared=*/false,
                              /*UseTriangulation=*/true);
  // Takes away all triangles of the shape, including those that it had before the call.
  BRepTools::Clean(shape);
  return volume.Mass();
}

// Straight edges are left out because a chord follows them exactly; only bent ones lose anything
// when a file is turned into triangles.
double BentLengthOf(const TopoDS_Face& face) {
  double length = 0;
  for (TopExp_Explorer at(face, TopAbs_EDGE); at.More(); at.Next()) {
    if (BRepAdaptor_Curve(TopoDS::Edge(at.Current())).GetType() == GeomAbs_Line) continue;
    GProp_GProps edge;
    BRepGProp::LinearProperties(at.Current(), edge);
    length += edge.Mass();
  }
  return length;
}

}  // namespace

RandomPart::RandomPart(unsigned seed, unsigned telling) {
  Random random(seed);
  // Gives seams, rings and bare in turn. The compact form is not among them; WriteFile tries it
  // later.
  way = static_cast<PrcOfShape::Way>(seed % 3);
  try {
    MakeShape(seed, telling, random);
    CheckIsSolid(shape);
    Judge(random);
    // Replaces the whole wording, so it must come before the choices that change single parts of
    // it.
    if (telling & kOtherWords) ChooseWords(seed);
    if (telling & kRareKinds) ChooseRareKinds(seed);
    // Needs the size from Judge and `hasTolerance` from ChooseWords. The two choices below may put
    // a larger tolerance in its place, so they have to follow.
    tolerance = hasTolerance ? 1e-6 * size : 0;
    if (telling & kForeign) ChooseForeignWords(seed);
    if (telling & kFine) ChooseFineWords(seed);
    WriteFile(seed);
  } catch (const std::exception& error) {
    fault = error.what();
  } catch (const Standard_Failure& error) {
    // The name of the error's class leads, so the fault says something even where the message is
    // empty.
    fault = std::string(error.DynamicType()->Name()) + ' ' + error.GetMessageString();
  }
}

// Takes the shape as it is: it is neither moved nor put through CheckIsSolid, and what Judge or
// Body throws goes to the caller. The dice only pick the places where points are tried.
RandomPart::RandomPart(const TopoDS_Shape& shape, PrcOfShape::Way way, double tolerance,
                       const PrcOfShape::Wording& wording)
    : kind("chosen"), way(way), wording(wording), shape(shape) {
  Random random;
  Judge(random);
  file = PrcExact::FileOf({PrcOfShape::Body(shape, way, tolerance, wording)}, 8137, tolerance);
}

void RandomPart::MakeShape(unsigned seed, unsigned telling, Random& random) {
  // By other dice, so that most seeds keep the parts that they had before there were these.
  Random fine(seed + 5);
  // Three of twelve seeds get one of the special parts, and none does when `kFine` is not asked
  // for.
  const int chosen = telling & kFine ? fine.Whole(1, 12) : 0;
  if (chosen == 1) {
    shape = ShapeMaker(fine, kind).Thread();
    // Without UV curves, nothing tells how often its edges wind.
    if (way == PrcOfShape::kBare) way = PrcOfShape::kSeams;
  } else if (chosen == 2) {
    // A height of 0.00025 to 0.0016 on a part that is about 10 large, before Moved enlarges both
    // alike.
    shape = ShapeMaker(fine, kind).Stepped(std::pow(10, fine(-3.6, -2.8)));
  } else if (chosen == 3) {
    shape = ShapeMaker(fine, kind).Washer(std::pow(10, fine(-5, -2)));
  } else {
    shape = ShapeMaker(random, kind).Make();
    Random rare(seed + 3);
    // One part in four is hollowed. The dice are separate from `random`, so that Moved below gets
    // the same numbers either way.
    if (telling & kRareKinds && rare.Whole(1, 4) == 1) shape = Hollowed(shape, rare, kind);
  }
  shape = Moved(shape, random);
}

// By dice of their own: the part is the same in any words.
void RandomPart::ChooseWords(unsigned seed) {
  Random random(seed + 1);
  wording = PrcOfShape::Wording(random);
  // Without the outline of a seam, only a loop's sense tells on which side of it the face lies.
  if (way != PrcOfShape::kSeams && wording.behaviour == 1) wording.hasLoopSenses = true;
  hasTolerance = random.Whole(1, 3) > 1;
  // Evenly spread over the powers between 300 and 20000: a draw of 0.5 gives about 2450, not the
  // middle at 10150. The chord height is the size divided by this ratio.
  fineness.chordHeightRatio = 300 * std::pow(20000.0 / 300, random(0, 1));
  fineness.angleTolerance = random(5, 180);
}

void RandomPart::ChooseRareKinds(unsigned seed) {
  Random random(seed + 2);
  wording.seedOfRareKinds = seed;
  // Half the time all faces that can be are stored as rarer kinds. The number is never 0 here,
  // which keeps WriteFile from trying the compact form.
  wording.rareFaces = random.Whole(0, 1) ? 100 : random.Whole(10, 90);
  wording.rareEdges = random.Whole(0, 2) * 50;
}

void RandomPart::ChooseForeignWords(unsigned seed) {
  Random random(seed + 4);
  wording.AddForeign(random);
  const double units[] = {1, 1, 1, 1, 1, 1, 1000, 1000, 1e6};
  const double chosen = units[random.Whole(0, 8)];
  // Nobody draws a screw in kilometres.  Some rare kinds are straight where their sides are closer
  // than 1e-5, whatever the unit.
  const bool isPlain = wording.rareFaces == 0 && wording.rareEdges == 0;
  // The size as the file's numbers will have it must not get too small, else `unit` stays as it
  // was. A part of 100 in a unit of 1e6 comes to 1e-4, which is enough for a plain body but not
  // for one with rare kinds.
  if (size / chosen > (isPlain ? 1e-5 : 1e-2)) unit = chosen;
  const double part = random(50, 1000);
  if (random.Whole(0, 1) == 0 || !hasTolerance) return;
  // Far below all that the part has, and below the chord height.
  tolerance = std::min(SmallestLengthOf(shape) / part, size / 1500);
  // The chord height stays at least five times the tolerance. At the largest tolerance, size /
  // 1500, the ratio is capped at 300, the lowest that ChooseWords draws.
  fineness.chordHeightRatio = std::min(fineness.chordHeightRatio, 0.2 * size / tolerance);
}

void RandomPart::ChooseFineWords(unsigned seed) {
  Random random(seed + 6);
  if (kind == "thread") wording.startSpeed = random(0.7, 1.4);
  // These go by the exact name that ShapeMaker gave, so the strings have to match there and here.
  if (kind == "washer") wording.hasTightDomains = true;
  if (kind != "stepped") return;
  hasTolerance = true;
  // The reverse of ChooseForeignWords: the tolerance is a little larger than the smallest edge or
  // width, so the part has something that lies wholly within it. It replaces whatever tolerance
  // was chosen before.
  tolerance = SmallestLengthOf(shape) * random(1.05, 3);
  fineness.chordHeightRatio = std::min(fineness.chordHeightRatio, 0.2 * size / tolerance);
}

// Every second one in the compact form, where that has the kinds.
void RandomPart::WriteFile(unsigned seed) {
  TopoDS_Shape inUnits = shape;
  if (unit != 1) {
    gp_Trsf scale;
    // A file in units of 1000 holds a length of 5000 as 5. Loss multiplies by `unit` again, and
    // the tolerances below are divided in the same way.
    scale.SetScale(gp_Pnt(0, 0, 0), 1 / unit);
    inUnits = BRepBuilderAPI_Transform(shape, scale, /*Copy=*/true).Shape();
  }
  // Reads `way` when it is called, so the same steps serve both forms. The file is assigned last,
  // so an attempt that throws in Body leaves it untouched.
  const auto write = [&] {
    PrcExact::Context context;
    context.behaviour = wording.behaviour;
    context.granularity = context.tolerance = tolerance / unit;
    context.bodies = {PrcOfShape::Body(inUnits, way, 1e-6 * size / unit, wording)};
    file = PrcExact::FileOf(context, 8137, fineness, unit);
  };
  if (seed % 2 == 0 && wording.rareFaces == 0) {
    const PrcOfShape::Way plain = way;
    try {
      way = PrcOfShape::kCompact;
      return write();
    } catch (const std::invalid_argument&) {
      // The compact form lacks a kind that this body needs. `way` is put back so that it tells the
      // form that was really written; errors of other types go on to the constructor.
      way = plain;
    }
  }
  write();
}

// Measures the shape and fills `truth`, with errors that allow for the kernel's own. The areas and
// lists are added to, not set, so it runs once for each part. Throws where the shape is too far
// off, too imprecise or inside out.
void RandomPart::Judge(Random& random) {
  Bnd_Box box;
  BRepBndLib::AddOptimal(shape, box, /*useTriangulation=*/false, /*useShapeTolerance=*/false);
  // The diagonal of the box; tolerances and limits elsewhere are shares of it.
  size = std::sqrt(box.SquareExtent());
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  truth.box = QvgBoundingBox({low.X(), low.Y(), low.Z()}, {high.X(), high.Y(), high.Z()});
  truth.kind = "solid";
  // Points have single precision, which would look like gaps.
  const double farthest = std::max(truth.box.Min().length(), truth.box.Max().length());
  Require(farthest < 50 * size, "far from the origin");
  // Some fillets leave their faces by far; no file tells of such a body.
  ShapeAnalysis_ShapeTolerance tolerance;
  Require(tolerance.Tolerance(shape, /*largest=*/1) < 2e-4 * size, "not precise");

  // The kernel adds up too few points along several turns.
  const bool byMesh = IsThread(shape);
  // The mesh has to exist before the volume and the areas below are taken from it, and stays until
  // the end of the method.
  if (byMesh) Mesh(shape, size);
  GProp_GProps volume;
  BRepGProp::VolumeProperties(shape, volume, /*OnlyClosed=*/false, /*SkipShared=*/false, byMesh);
  truth.volume = volume.Mass();
  const gp_Pnt centre = volume.CentreOfMass();
  truth.centre = {centre.X(), centre.Y(), centre.Z()};
  // A solid whose faces look inwards has a negative volume. The small share of the cube of the
  // size also refuses one that has next to none.
  Require(truth.volume > 1e-9 * std::pow(size, 3), "inside out");
  // Either way the kernel may be off, by far more than a fine mesh is.
  truth.volumeError = 0.006 * truth.volume;
  // A second reckoning by another method: where the two differ by more than 0.6 percent, their
  // difference becomes the error that is allowed.
  if (!byMesh) {
    GProp_GProps other;
    BRepGProp::VolumeProperties(shape, other, /*Eps=*/1e-4);
    truth.volumeError = std::max(truth.volumeError, std::fabs(truth.volume - other.Mass()));
  }
  // Both ways err on flat faces within splines of many spans, as walls have them.
  if (kind.rfind("hollow", 0) == 0) {
    truth.volumeError += std::fabs(truth.volume - VolumeOfMesh(shape, size));
  }

  int number = 0;
  // The number goes up for faces without points too, so it stays the place of the face in the
  // shape.
  for (TopExp_Explorer at(shape, TopAbs_FACE); at.More(); at.Next(), ++number) {
    const TopoDS_Face& face = TopoDS::Face(at.Current());
    GProp_GProps area;
    BRepGProp::SurfaceProperties(face, area, /*SkipShared=*/false, byMesh);
    truth.area += area.Mass();
    const std::string name = NameOf(face);
    const double bent = BentLengthOf(face);
    if (name == "plane") {
      bentBorders += bent;
    } else {
      truth.curvedArea += area.Mass();
      // Takes the face for a strip between two bent edges. A cylinder of radius 1 and height 3 has
      // 12.57 of circles and an area of 18.85, which gives a length of 6.28 and a width of 3.
      if (bent > 0) bands.push_back({bent / 2, 2 * area.Mass() / bent});
    }
    AddPoints(face, number, name, random);
  }
  BRepTools::Clean(shape);
}

void RandomPart::AddPoints(const TopoDS_Face& face, int number, const std::string& name,
                           Random& random) {
  int wires = 0;
  for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next()) ++wires;
  double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  const BRepAdaptor_Surface surface(face);
  // Either errs at times, and takes a place far outside for one within.
  BRepTopAdaptor_FClass2d outline(face, 1e-6);
  const auto isWithin = [&](const gp_Pnt2d& uv) {
    return outline.Perform(uv) == TopAbs_IN &&
           BRepClass_FaceClassifier(face, uv, 1e-6).State() == TopAbs_IN;
  };
  int found = 0;
  // Tries up to 60 places within the UV bounds and keeps at most 5. A face that fills little of
  // its bounds may end up with fewer or none, and Loss then can't miss it by its points.
  for (int i = 0; i < 60 && found < 5; ++i) {
    const double v = random(v1, v2);
    const gp_Pnt2d uv(random(u1, u2), v);
    if (!isWithin(uv)) continue;
    gp_Pnt p;
    gp_Vec du, dv;
    surface.D1(uv.X(), uv.Y(), p, du, dv);
    gp_Vec normal = du.Crossed(dv);
    // Where both directions of the surface run along each other they span no plane, and there is
    // no normal to compare.
    if (normal.Magnitude() < 1e-12 * du.Magnitude() * dv.Magnitude()) continue;
    normal.Normalize();
    // The surface's own normal points into the solid on a reversed face.
    if (face.Orientation() == TopAbs_REVERSED) normal.Reverse();
    truth.points.push_back({{p.X(), p.Y(), p.Z()}, {normal.X(), normal.Y(), normal.Z()}});
    // Three lists grow together here, and the same index in each means the same point. Loss
    // depends on that, and on the points of a face standing side by side.
    faceOfPoint.push_back(name + " with " + std::to_string(wires) +
                          (wires == 1 ? " wire" : " wires"));
    faceNumber.push_back(number);
    ++found;
  }
}

// ---- What the import makes of it ---------------------------------------------------------------

static std::string TextOf(const QvgVector3d& p) {
  char text[100];
  std::snprintf(text, sizeof text, " at %.4f %.4f %.4f; ", p.x, p.y, p.z);
  return text;
}

namespace {

// Points that only rounding keeps apart are one: nobody sees a gap of a millionth.
class NearPoints {
 public:
  QvgVector3d Find(const QvgVector3d& p) {
    constexpr double kNear = 1e-5;
    // Two points closer than `kNear` may fall on different sides of a cell's border: 0.004999 is
    // in cell 0 and 0.005001 in cell 1. Looking from all corners of a small cube round the point
    // finds the other cell as well.
    for (const double x : {p.x - kNear, p.x + kNear}) {
      for (const double y : {p.y - kNear, p.y + kNear}) {
        for (const double z : {p.z - kNear, p.z + kNear}) {
          for (const QvgVector3d& known : m_cells[CellOf({x, y, z})]) {
            if (known.Distance(p) <= kNear) return known;
          }
        }
      }
    }
    // The first point of a cluster stands for those that come near it later, so triangles that
    // share a corner get exactly equal coordinates.
    m_cells[CellOf(p)].push_back(p);
    return p;
  }

 private:
  using Cell = std::array<long, 3>;
  static Cell CellOf(const QvgVector3d& p) {
    // Cells are 0.01 wide, far wider than `kNear`, so the cube in Find can't reach past a
    // neighbouring cell.
    const auto at = [](double x) { return std::lround(100 * x); };
    return {at(p.x), at(p.y), at(p.z)};
  }

  std::map<Cell, std::vector<QvgVector3d>> m_cells;
};

}  // namespace

std::string RandomPart::Loss() const {
  const ImportedScene scene(file);
  // Looked at as if it were 10 large and stood at the origin, in steps of the scene's own
  // precision.
  const QvgVector3d middle = (truth.box.Min() + truth.box.Max()) * 0.5;
  const double factor = 10 / size;
  Triangles triangles;
  NearPoints points;
  for (const headless::Mesh* mesh : scene.Meshes()) {
    for (int i = 0; i < mesh->faceCount; ++i) {
      std::array<QvgVector3d, 3> triangle;
      for (int corner = 0; corner < 3; ++corner) {
        const plain::POINT3D& p = mesh->vertices[mesh->faces[i].points[corner]];
        // First back from the file's unit to that of the part, then to the origin, then to a size
        // of 10; `middle` and `factor` are in the part's own measure.
        triangle[corner] = points.Find((QvgVector3d(p.x, p.y, p.z) * unit - middle) * factor);
      }
      triangles.push_back(triangle);
    }
  }
  if (triangles.empty()) return "nothing shows";

  BodyTruth seen = truth;
  // Areas grow with the square of the factor and volumes with its cube. The copy is scaled, so
  // `truth` keeps the measure of the part.
  seen.area *= factor * factor;
  seen.curvedArea *= factor * factor;
  // Uses the total area after scaling, so it has to follow the line that scales it.
  seen.curvedArea += 0.01 * seen.area;  // flat faces are rounded too, and have tolerances
  seen.volume *= factor * factor * factor;
  seen.volumeError *= factor * factor * factor;
  seen.centre = (seen.centre - middle) * factor;
  for (BodyTruth::Point& point : seen.points) point.position = (point.position - middle) * factor;

  // In the scale of the comparison, where the part is 10 large: a ratio of 300 gives 0.033.
  const double chordHeight = 10.0 / fineness.chordHeightRatio;
  // Flat faces lose what lies between their bent edges and the chords, and round ones beside them
  // about as much: on a thin part that is a lot where a file asks for long chords.
  seen.areaError = chordHeight * bentBorders * factor;
  // Triangles of a narrow bent face lead from a chord on one side to a point on the other, which
  // may lie a chord height above it: so they are longer than the face is wide.
  for (const Band& band : bands) {
    const double width = band.width * factor;
    // Counts for narrow faces and hardly for wide ones: at a chord height of 0.033 a width of 0.05
    // grows by 0.010, a width of 3 by 0.0002.
    seen.areaError += band.length * factor * (std::hypot(width, chordHeight) - width);
  }

  // A face that is missing leaves none of its points covered.
  std::string lost, off;
  // Each round handles the points of one face; the inner loop moves `i` on to the first point of
  // the next.
  for (std::size_t i = 0; i < seen.points.size();) {
    int count = 0, covered = 0;
    const std::size_t first = i;
    std::string where;
    for (; i < seen.points.size() && faceNumber[i] == faceNumber[first]; ++i, ++count) {
      const bool isCovered = IsCovered(seen.points[i], triangles, 3 * chordHeight);
      covered += isCovered;
      // Keeps the last place that was not covered, as one is enough to find the face.
      if (!isCovered) where = TextOf(seen.points[i].position);
    }
    // With no point covered the face counts as lost, with some covered as merely off.
    if (covered == 0) {
      lost += "lost " + faceOfPoint[first] + where;
    } else if (covered < count) {
      off += "off " + faceOfPoint[first] + where;
    }
  }
  // The points have been dealt with face by face above, so MeshFault gets none of them and is left
  // with the other figures.
  seen.points.clear();
  // Where a surface bends both ways, its middle is off twice as far as its edges.
  return lost + off + MeshFault(seen, triangles, 1.5 * chordHeight);
}
