/*
 * Pins down how a face answers for its parameter domain, hands its surface on to its loops and
 * gives out its trimming curves, also when one coedge has no UV curve.
 */
#include "brep/QvFace.h"

#include <gtest/gtest.h>

#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/Bodies.h"
#include "tests/support/FormulaShapes.h"

TEST(QvFace, UsesTheDomainOfItsSurfaceOrAStoredOne) {
  const QvPtr<QvFace> face = new QvFace;
  EXPECT_FALSE(face->GetUVDomain().IsValid());
  face->SetSurface(new FormulaSurface({{0, 0}, {4, 3}}, nullptr));
  EXPECT_EQ(QvgVector2d(4, 3), face->GetUVDomain().Max());
  // The first bound is 1e-13 short of the surface's 4 and still counts as the same domain; the
  // second, 1e-11 short, does not.
  for (const double bound : {4 - 1e-13, 4 - 1e-11}) {
    face->SetUVDomain({{0, 0}, {bound, 3}});
    EXPECT_EQ(bound > 4 - 1e-12, face->SameUVDomainAsSurface());
  }
  EXPECT_EQ(4 - 1e-11, face->GetUVDomain().Max().x);
}

TEST(QvFace, TellsItsLoopsOfTheirSurface) {
  const QvPtr<QvFace> face = new QvFace, other = new QvFace;
  const QvPtr<QvLoop> loop = new QvLoop;
  face->AddLoop(loop);
  QvPtr<QvgSurface> surface = FormulaSurface::Wave();
  // The loop is already in the face, so setting the surface has to reach loops added earlier.
  face->SetSurface(surface);
  EXPECT_EQ(surface, loop->Surface());
  // A loop takes over the surface of the face it joins, here none, so the old one must not linger.
  other->AddLoop(loop);
  EXPECT_EQ(nullptr, loop->Surface());
}

TEST(QvFace, GivesCopiesOfItsBoundary) {
  const QvPtr<QvBrepData> box = MakeBox();
  const QvPtr<QvFace> face = box->GetFace(0);
  const QvPtr<QvCoEdge> second = face->Loops()[0]->CoEdges()[1];
  QvTArray<unsigned int> counts;
  QvSArray<QvPtr<QvgCurve>> curves, curvesUV;
  QvTArray<bool> senses, sensesUV;
  ASSERT_EQ(kStatusOk, face->GetUVTrimBoundary(counts, curves, senses));
  ASSERT_EQ(4u, curves.GetSize());
  EXPECT_NE(curves[1], second->CurveUV());
  ASSERT_EQ(kStatusOk, face->Get3DTrimBoundary(counts, curves, senses));
  for (int i = 0; i < 4; ++i) {
    const QvSense sense = face->Loops()[0]->CoEdges()[i]->OrientationWithLoop();
    EXPECT_EQ(sense == QvSense::kSame, senses[i]);
  }

  second->SetCurveUV(nullptr);
  second->Edge()->SetInterval({0.25, 0.5});
  EXPECT_TRUE(face->HaveUVCurves());
  EXPECT_FALSE(face->HasAllUVTrimBoundary());
  EXPECT_EQ(kStatusSevere, face->GetUVTrimBoundary(counts, curves, senses));
  // The arrays still held the results of the calls above; a failure must leave them empty.
  EXPECT_EQ(0u, counts.GetSize() + curves.GetSize() + senses.GetSize());
  ASSERT_EQ(kStatusOk, face->GetAllTrimBoundary(counts, curves, curvesUV, senses, sensesUV));
  // A missing UV curve keeps its place as null, so the indices still match those of the 3D curves.
  EXPECT_FALSE(curvesUV[1]);
  // The copy is cut to the interval of the edge: 0.5 - 0.25 = 0.25.
  EXPECT_EQ(0.25, curves[1]->GetInterval().Length());

  EXPECT_FALSE(face->HasAnalyticElements());
  second->Edge()->SetCurve(FormulaCurve::Helix());
  EXPECT_TRUE(face->HasAnalyticElements());
}
