// Solids that show one fault each, in the ways of the files that people have.
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <gtest/gtest.h>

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

}  // namespace

TEST(ChosenParts, AreClosed) {
  const struct {
    const char* what;
    TopoDS_Shape shape;
  } parts[] = {
      {"a flat cone cut just before its tip", FlatCone(-0.05)},
      {"a flat cone cut just behind its tip", FlatCone(0.05)},
      {"a ball whose pole lies just inside the cut", TiltedBall(0.63)},
      {"a ball whose pole lies just outside the cut", TiltedBall(0.66)},
      {"an eighth of a ball", BRepPrimAPI_MakeSphere(5, -kPi / 2, 0, kPi / 2).Shape()},
  };
  for (const auto& part : parts) {
    for (const PrcOfShape::Way way : {PrcOfShape::kSeams, PrcOfShape::kRings, PrcOfShape::kBare}) {
      for (const double tolerance : {1e-3, 1e-5}) {
        SCOPED_TRACE(std::string(part.what) + ", way " + std::to_string(way) + ", tolerance " +
                     std::to_string(tolerance));
        EXPECT_EQ("", RandomPart(part.shape, way, tolerance).Loss());
      }
    }
  }
}
