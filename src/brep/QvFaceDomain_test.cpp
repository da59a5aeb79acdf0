// QvFace::ShrinkGeometry.
#include <gtest/gtest.h>

#include "brep/QvBrepDataTools.h"
#include "brep/QvFace.h"
#include "brep/QvTopoContext.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

// A loop of one closed edge.
static QvPtr<QvLoop> MakeRing(const QvPtr<QvgCurve>& curve, const QvPtr<QvgBSplineCurve>& curveUV,
                              QvSense sense) {
  const QvPtr<QvVertex> vertex = new QvUniqueVertex;
  const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
  coEdge->SetEdge(new QvEdge(vertex, vertex, curve, QvgInterval(), 0));
  coEdge->SetOrientationWithLoop(sense);
  coEdge->SetCurveUV(curveUV);
  coEdge->SetOrientationUVWithLoop(sense);
  const QvPtr<QvLoop> loop = new QvLoop(QvSense::kSame);
  loop->AddCoEdge(coEdge);
  return loop;
}

static QvPtr<QvgBSplineCurve> UVLine(const QvgVector2d& from, const QvgVector2d& to) {
  QvPtr<QvgBSplineCurve> line;
  EXPECT_EQ(kStatusOk,
            QvgBSplineCurve::CreateLineSegment(QvgVector3d(from), QvgVector3d(to), 2, QvOut(line)));
  return line;
}

// The curve of constant v.
static QvPtr<QvgCurve> Parallel(const QvgSurface& surface, double v) {
  QvPtr<QvgCurve> curve;
  EXPECT_EQ(kStatusOk, surface.CreateIso(v, 1e-6, /*isU=*/false, QvOut(curve)));
  return curve;
}

// A band between two heights, cut off a double cone that reaches far beyond both.  The corners of a
// box round its rims are nearest to places above the band.
TEST(QvFace, ShrinksToItsBandOfACone) {
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  for (const double angle : {5.0, 13.0, 45.0, 80.0}) {
    QvPtr<QvgCone> cone;
    ASSERT_EQ(kStatusOk, QvgCone::Create({}, 0, angle, /*insideOut=*/false, QvOut(cone)));
    for (const QvgInterval band : {QvgInterval(1, 2), QvgInterval(-2, -1), QvgInterval(0.05, 2),
                                   QvgInterval(-2, -0.05)}) {
      SCOPED_TRACE(testing::Message() << angle << " degrees from " << band.Min());
      const QvPtr<QvFace> face = new QvFace;
      face->SetSurface(cone);
      face->AddLoop(MakeRing(Parallel(*cone, band.Min()), nullptr, QvSense::kSame));
      face->AddLoop(MakeRing(Parallel(*cone, band.Max()), nullptr, QvSense::kOpposite));
      ASSERT_EQ(kStatusOk, face->ShrinkGeometry(*context, /*exact=*/false));
      const QvgInterval found = face->GetUVDomain().Range(1);
      EXPECT_TRUE(found.IncludesTol(band, /*strict=*/false));
      EXPECT_LE(found.Length(), 1.3 * band.Length());
      EXPECT_GE(found.Min() * found.Max(), 0);  // never over the apex
      EXPECT_EQ(cone->GetDomain().Range(0).Length(), face->GetUVDomain().Range(0).Length());
    }
  }
}

TEST(QvFace, ShrinksToWhatItsUVCurvesEnclose) {
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::Create({}, 3, QvOut(cylinder)));
  const double turn = cylinder->GetDomain().Diagonal().x;

  // Two rims, each of which bounds the face on one side only.
  const QvPtr<QvFace> face = new QvFace;
  face->SetSurface(cylinder);
  face->AddLoop(MakeRing(nullptr, UVLine({0, 1}, {turn, 1}), QvSense::kSame));
  face->AddLoop(MakeRing(nullptr, UVLine({0, 4}, {turn, 4}), QvSense::kOpposite));
  ASSERT_EQ(kStatusOk, face->ShrinkGeometry(*context, /*exact=*/true));
  EXPECT_EQ(QvgVector2d(0, 1), face->GetUVDomain().Min());
  EXPECT_EQ(QvgVector2d(turn, 4), face->GetUVDomain().Max());

  // With a rim that does not tell its side the face keeps what it had.
  face->Loops()[0]->SetOrientationWithSurface(QvSense::kUnknown);
  EXPECT_EQ(kStatusLoopOrientation, face->ShrinkGeometry(*context, /*exact=*/true));
  EXPECT_EQ(QvgVector2d(0, 1), face->GetUVDomain().Min());
}

// The only loop of a whole ball runs up the seam and back, and encloses nothing.
TEST(QvFace, ShrinksAWholeBallToAllOfIt) {
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::Create({}, 3, QvOut(ball)));
  QvPtr<QvFace> face;
  ASSERT_EQ(kStatusOk, QvBrepDataTools::MakeFaceWithSurface(*ball, 1e-6, /*withVertices=*/true,
                                                            QvOut(face)));
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  QvgDomain domain;
  EXPECT_EQ(kStatusOk, face->ComputeShrinkGeometryUVDomain(*context, /*exact=*/true, domain));
  EXPECT_EQ(ball->GetDomain().Min(), domain.Min());
  EXPECT_EQ(ball->GetDomain().Max(), domain.Max());

  // A crack that leads elsewhere tells nothing about the face round it.
  for (int i = 0; i < 20; ++i) {
    const QvPtr<QvLoop> crack = new QvLoop(i % 2 ? QvSense::kSame : QvSense::kOpposite);
    for (const QvSense sense : {QvSense::kSame, QvSense::kOpposite}) {
      const QvPtr<QvCoEdge> side = new QvCoEdge;
      side->SetCurveUV(UVLine({10.1 + i * 7.3, -31.7}, {50.3, 20.9 + i * 1.7}));
      side->SetOrientationUVWithLoop(sense);
      crack->AddCoEdge(side);
    }
    const QvPtr<QvFace> cracked = new QvFace;
    cracked->SetSurface(ball);
    cracked->AddLoop(crack);
    EXPECT_EQ(kStatusSevere,
              cracked->ComputeShrinkGeometryUVDomain(*context, /*exact=*/true, domain)) << i;
  }
}

// Pipes that end in two circles, without curves in the parameter plane.
TEST(QvFace, KeepsTheWholeArcOfABentPipe) {
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  QvPtr<QvgTorus> ring;
  ASSERT_EQ(kStatusOk, QvgTorus::Create({}, 100, 0.5, QvOut(ring)));
  for (const double from : {20.0, 357.0}) {
    for (const double bend : {5.0, 90.0, 355.0}) {
      SCOPED_TRACE(testing::Message() << bend << " degrees from " << from);
      const QvPtr<QvFace> face = new QvFace;
      face->SetSurface(ring);
      // At the first circle the face lies towards greater u, to the left of one who goes down v.
      for (const double u : {from, std::fmod(from + bend, 360)}) {
        QvPtr<QvgCurve> circle;
        ASSERT_EQ(kStatusOk, ring->CreateIso(u, 1e-6, /*isU=*/true, QvOut(circle)));
        face->AddLoop(MakeRing(circle, nullptr, u == from ? QvSense::kOpposite : QvSense::kSame));
      }
      const enum_QvStatus status = face->ShrinkGeometry(*context, /*exact=*/false);
      const QvgInterval found = face->GetUVDomain().Range(0);
      if (bend == 5.0 && from == 20.0) {
        EXPECT_EQ(kStatusOk, status);
        EXPECT_TRUE(found.IncludesStrict({from, from + bend}, false));
        EXPECT_LT(found.Length(), 15);
      } else {
        EXPECT_EQ(360, found.Length());
      }
    }
  }
}
