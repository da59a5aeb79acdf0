// Solids that show one fault each, in the ways of the files that people have.
#include <gtest/gtest.h>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GCE2d_MakeSegment.hxx>
#include <Geom2d_Ellipse.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>

#include "tests/random/RandomPart.h"

namespace {

constexpr double kPi = 3.14159265358979;

TopoDS_Shape Without(const TopoDS_Shape& shape, const gp_Pnt& corner) {
  return BRepAlgoAPI_Cut(shape, BRepPrimAPI_MakeBox(corner, 90, 90, 90).Shape()).Shape();
}

// Almost flat, so that the edge of the cut is almost straight: yet in the cone's parameters it goes
// half round beside the tip.
TopoDS_Shape FlatCone(double beside) {
  return Without(BRepPrimAPI_MakeCone(5, 0, 0.2).Shape(), gp_Pnt(beside, -45, -45));
}

// Cut off at a height of 8, where its pole lies when it is tilted by 0.6435.
TopoDS_Shape TiltedBall(double tilt) {
  const gp_Ax2 place(gp_Pnt(0, 0, 0), gp_Dir(std::sin(tilt), 0, std::cos(tilt)));
  return Without(BRepPrimAPI_MakeSphere(place, 10).Shape(), gp_Pnt(-45, -45, 8));
}

// Between half ellipses and their long axes, drawn on two cylinders.  In space the ellipses become
// splines, at another speed.
TopoDS_Shape Thread(double turns) {
  const gp_Vec2d way(turns * 2 * kPi, turns);
  BRepOffsetAPI_ThruSections thread(/*isSolid=*/true);
  for (const double height : {0.0, 0.2}) {
    const Handle(Geom_Surface) ground = new Geom_CylindricalSurface(gp::XOY(), 3 + height);
    const Handle(Geom2d_Curve) ellipse =
        new Geom2d_Ellipse(gp_Ax2d(gp_Pnt2d(way.XY() / 2), gp_Dir2d(way)), way.Magnitude() / 2,
                           /*MinorRadius=*/0.4 - height);
    const Handle(Geom2d_Curve) half = new Geom2d_TrimmedCurve(ellipse, 0, kPi);
    const Handle(Geom2d_TrimmedCurve) axis =
        GCE2d_MakeSegment(ellipse->Value(0), ellipse->Value(kPi)).Value();
    const TopoDS_Wire outline = BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(half, ground),
                                                        BRepBuilderAPI_MakeEdge(axis, ground));
    BRepLib::BuildCurves3d(outline);
    thread.AddWire(outline);
  }
  thread.CheckCompatibility(false);
  return thread.Shape();
}

// What a profile of radii and heights leaves when it turns about an axis.
TopoDS_Shape Turned(const std::vector<gp_XY>& profile, double angle = 2 * kPi) {
  const gp_Ax3 place(gp_Pnt(7, 14, 3), gp_Dir(0.7, 1, 2));
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_XY& corner : profile) {
    outline.Add(place.Location().Translated(gp_Vec(place.XDirection()) * corner.X() +
                                            gp_Vec(place.Direction()) * corner.Y()));
  }
  outline.Close();
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(outline.Wire()), place.Axis(), angle)
      .Shape();
}

// Its top falls outwards, by so little that it is all but flat.
TopoDS_Shape Washer() { return Turned({{5, 0}, {5, 3}, {7.2, 2.9999}, {7.2, 0}}); }

// A piece of one whose top falls inwards, as little.
TopoDS_Shape PieceOfWasher() { return Turned({{8, 0}, {20, 0}, {20, 5}, {8, 4.998}}, 2.5); }

// With splines for faces.
TopoDS_Shape Foil() {
  return BRepBuilderAPI_NurbsConvert(BRepPrimAPI_MakeBox(5, 4, 0.0009).Shape()).Shape();
}

// A bell round which each edge runs in a turn of its own: one UV curve lies a turn before the other.
TopoDS_Shape Bell() {
  TColgp_Array1OfPnt poles(1, 3);
  poles(1) = gp_Pnt(3, 0, 0);
  poles(2) = gp_Pnt(3, 0, 4);
  poles(3) = gp_Pnt(1, 0, 5);
  const TopoDS_Edge outside = BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles));
  const TopoDS_Wire inside =
      BRepBuilderAPI_MakePolygon(poles(3), gp_Pnt(0.5, 0, 5), gp_Pnt(0.5, 0, 0), poles(1)).Wire();
  BRepBuilderAPI_MakeWire profile(outside);
  profile.Add(inside);
  const TopoDS_Shape bell =
      BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(profile.Wire()), gp::OZ()).Shape();
  for (TopExp_Explorer faces(bell, TopAbs_FACE); faces.More(); faces.Next()) {
    const TopoDS_Face& face = TopoDS::Face(faces.Current());
    if (!BRep_Tool::Surface(face)->IsKind(STANDARD_TYPE(Geom_SurfaceOfRevolution))) continue;
    for (TopExp_Explorer edges(face, TopAbs_EDGE); edges.More(); edges.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(edges.Current());
      if (BRep_Tool::IsClosed(edge, face)) continue;
      double from = 0.0, to = 0.0;
      const Handle(Geom2d_Curve) drawn = BRep_Tool::CurveOnSurface(edge, face, from, to);
      const Handle(Geom2d_Curve) moved =
          Handle(Geom2d_Curve)::DownCast(drawn->Translated(gp_Vec2d(-2 * kPi, 0)));
      BRep_Builder().UpdateEdge(edge, moved, face, BRep_Tool::Tolerance(edge));
      break;
    }
  }
  return bell;
}

// With splines for faces, too, where a whole town has its parts.
TopoDS_Shape FarPlate() {
  const gp_Ax2 corner(gp_Pnt(1e7, 8e6, 0), gp::DZ()), middle(gp_Pnt(1.015e7, 8.01e6, 0), gp::DZ());
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox(corner, 3e5, 2e5, 1e3).Shape();
  const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(middle, 4e3, 1e3).Shape();
  return BRepBuilderAPI_NurbsConvert(BRepAlgoAPI_Cut(plate, hole).Shape()).Shape();
}

}  // namespace

TEST(ChosenParts, AreClosed) {
  PrcOfShape::Wording tight, uneven;
  tight.hasTightDomains = true;
  uneven.startSpeed = 0.3;
  const struct {
    const char* what;
    TopoDS_Shape shape;
    bool needsUVCurves = false;
    PrcOfShape::Wording wording = {};
  } parts[] = {
      {"a flat cone cut just before its tip", FlatCone(-0.05)},
      {"a flat cone cut just behind its tip", FlatCone(0.05)},
      {"a ball whose pole lies just inside the cut", TiltedBall(0.63)},
      {"a ball whose pole lies just outside the cut", TiltedBall(0.66)},
      {"an eighth of a ball", BRepPrimAPI_MakeSphere(5, -kPi / 2, 0, kPi / 2).Shape()},
      {"a thread of two turns and a half", Thread(2.5), /*needsUVCurves=*/true},
      {"a thread that ends above its start", Thread(3), /*needsUVCurves=*/true},
      {"a thread whose UV curves fall behind", Thread(4), /*needsUVCurves=*/true, uneven},
      {"a revolved wall that tells two turns", Bell()},
      {"a cone that is all but flat, and ends with its face", Washer(), false, tight},
      {"a piece of a cone that is nearly flat", PieceOfWasher()},
      {"a foil thinner than the tolerance", Foil()},
      {"a plate of splines far from the origin", FarPlate()},
  };
  for (const auto& part : parts) {
    for (const PrcOfShape::Way way : {PrcOfShape::kSeams, PrcOfShape::kRings, PrcOfShape::kBare}) {
      if (way == PrcOfShape::kBare && part.needsUVCurves) continue;
      for (const double tolerance : {1e-3, 1e-5}) {
        SCOPED_TRACE(std::string(part.what) + ", way " + std::to_string(way) + ", tolerance " +
                     std::to_string(tolerance));
        EXPECT_EQ("", RandomPart(part.shape, way, tolerance, part.wording).Loss());
      }
    }
  }
}
