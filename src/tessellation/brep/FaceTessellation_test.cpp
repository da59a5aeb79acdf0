/*
 * Runs TessellateFaces on bodies that are built here or read from sample files, mostly through
 * MeshedBody, which goes on to triangles. The mesh is then held against known figures: MeshFault
 * answers an empty string when area, volume and the like agree. Helpers supply surfaces and curves
 * that are wrong in one particular way, so that a single face is put to the test. The budgets,
 * such as theEvaluations, are shared state, so a test that lowers one does it through a
 * QvScopedValue inside its own scope.
 */
#include "tessellation/brep/FaceTessellation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvPartDefinition.h"
#include "tests/support/Bodies.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/ModelReader.h"
#include "tests/support/ReadBodies.h"

namespace {

// A box of 3 by 2 by 1 with a corner in the origin: the area is 2 * (6 + 3 + 2) = 22, the volume
// 6. It must agree with what MakeBox builds.
BodyTruth BoxTruth() {
  BodyTruth truth;
  truth.kind = "solid";
  truth.area = 22.0;
  truth.volume = 6.0;
  truth.centre = {1.5, 1.0, 0.5};
  return truth;
}

// Throws an int, which a handler for std::exception does not catch; only a catch of everything
// keeps the other faces going.
struct ThrowingPlane : QvgPlane {
  using QvgPlane::QvgPlane;
  enum_QvStatus EvaluatePoint(const QvgVector2d&, QvgVector3d&) const override { throw 1; }
};
// Spends the evaluations one by one until Spend answers false, and only then fails. It needs a
// small budget to end soon, so the test sets one first.
struct GreedyPlane : QvgPlane {
  using QvgPlane::QvgPlane;
  enum_QvStatus EvaluatePoint(const QvgVector2d&, QvgVector3d&) const override {
    while (theEvaluations.Spend(1)) continue;
    return kStatusSevere;
  }
};

// The side of a unit square, by way of a place inside.
QvPtr<QvgBSplineCurve> BentInwards(const QvgBSplineCurve& side) {
  QvgVector3d poles[3];
  side.EvaluatePoint(side.GetInterval().Min(), 1e-9, /*onExtension=*/false, poles[0]);
  side.EvaluatePoint(side.GetInterval().Max(), 1e-9, /*onExtension=*/false, poles[2]);
  // The middle of the side, moved a fifth of the way to the centre (0.5, 0.5). From (0, 0) to (1,
  // 0) it is 0.4 * (1, 0) + (0.1, 0.1) = (0.5, 0.1).
  poles[1] = (poles[0] + poles[2]) * 0.4 + QvgVector3d(0.1, 0.1, 0);
  const double knots[] = {0, 0, 1, 2, 2};
  QvPtr<QvgBSplineCurve> bent;
  EXPECT_EQ(kStatusOk, QvgBSplineCurve::Create(QvTStructArray<QvgVector3d>(3, poles), nullptr,
                                               QvTArray<double>(5, knots), 1, 2, nullptr,
                                               QvOut(bent)));
  return bent;
}

// With radii of 10 and 1, stored in a unit that is so many of the model's.  Without loops it shows
// its whole domain.
QvPtr<QvBrepData> WholeTorus(double unit) {
  QvPtr<QvgTorus> torus;
  EXPECT_EQ(kStatusOk,
            QvgTorus::CreateRad(QvgAxis2Placement(), 10.0 / unit, 1.0 / unit, QvOut(torus)));
  // Undoes the division above: for a unit of 1000 the stored radii are 0.01 and 0.001, and the
  // transform makes them 10 and 1 again. Whoever reads the radii without it gets a wrong size.
  const QvgVector3d scale(unit, unit, unit);
  torus->SetTransform(QvgTransform(QvgAxis2Placement(), &scale));
  const QvPtr<QvFace> face = new QvFace(torus, -1, QvgDomain(), 0.0);
  QvPtr<QvBrepData> body;
  EXPECT_EQ(kStatusOk, QvBrepData::CreateFromFace(face, QvSense::kSame, nullptr, 0, QvOut(body)));
  return body;
}

}  // namespace

// Whichever face comes first cuts an edge, and a second cut follows what the first one has changed.
TEST(TessellateFaces, FacesMeetInAnyOrder) {
  std::mt19937 random(5);
  for (const char* const name : {"box-hole", "rounded-bracket", "sphere-cut", "extrusion-closed"}) {
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    const ModelReader read(truths.File());
    const auto& item = read.Occurence(0, 0)->Part()->RepresentationItems()[0];
    QvBrepData& body = *QvCast<QvBrepModel>(item.Value())->BrepData();
    QvShell& shell = *body.Connexes()[0]->Shells()[0];
    const double chordHeight = truths.bodies[0].box.Diagonal().length() / 2000.0;
    double area = 0.0;
    // One body goes through all three rounds, so the later ones start from what the earlier cuts
    // wrote into it. The first has the file's order of faces, the others a shuffled one.
    for (const bool fromPrc : {false, false, true}) {
      body.TopoContext()->SetFromPrc(fromPrc);
      const MeshedBody cut(body, MeshSettings(chordHeight));
      EXPECT_EQ(0, cut.failures);
      EXPECT_EQ("", MeshFault(truths.bodies[0], cut.triangles, chordHeight));
      // The first round has no earlier area and compares the value with itself. Later ones may
      // differ from the round before by a ten-thousandth.
      EXPECT_NEAR(area != 0.0 ? area : cut.Area(), cut.Area(), 1e-4 * area);
      area = cut.Area();

      // Copies, since SetFaceAt overwrites the shell's places one after another. A face's sense
      // has to move along with it.
      const QvSArray<QvPtr<QvFace>> faces = shell.Faces();
      const QvTArray<QvSense> senses = shell.OrientationSurfaceWithShell();
      std::vector<int> order(faces.GetSize());
      for (unsigned int i = 0; i < order.size(); ++i) order[i] = i;
      std::shuffle(order.begin(), order.end(), random);
      for (unsigned int i = 0; i < order.size(); ++i) {
        shell.SetFaceAt(i, faces[order[i]], senses[order[i]]);
      }
    }
  }
}

TEST(TessellateFaces, ABodyIsMeshedAnewWithoutCuttingItsEdgesAgain) {
  for (const char* const name : {"rounded-bracket", "sphere-cut", "revolution", "patch-trimmed"}) {
    const BodyTruths truths(name);
    const ReadBodies read(truths.File());
    QvBrepData& body = *read.bodies[0];
    const double size = truths.bodies[0].box.Diagonal().length();
    MeshedBody cut(body, MeshSettings(size / 2000.0));
    const Triangles first = cut.triangles;
    const int outlines = cut.records->PoolOfPoints()->StartIndexNonWire();
    for (const double ratio : {200.0, 8000.0, 2000.0}) {
      SCOPED_TRACE(name + (" 1/" + std::to_string(ratio)));
      QvGraphicParameters settings(ratio, 40.0, QvGraphicParameters::kTessSeeds);
      settings.SetChordHeight(size / ratio);
      cut.Mesh(body, settings);
      EXPECT_EQ(0, cut.failures);
      // The outlines keep the fineness of the first cut, so with 8000 the mesh is still only held
      // to size / 2000. With 200 the coarser inside sets the bound.
      EXPECT_EQ("", MeshFault(truths.bodies[0], cut.triangles, size / std::min(ratio, 2000.0)));
      EXPECT_EQ(outlines, cut.records->PoolOfPoints()->StartIndexNonWire());
      // The last ratio is that of the first cut, and must give the same triangles whatever the
      // rounds between have left behind.
      EXPECT_EQ(ratio == 2000.0, cut.triangles == first);
    }
    // Passes of 0 leave out the outlines, so the records would have to be this box's. They are
    // not: the call answers -1 and must leave the triangles there.
    EXPECT_EQ(-1, TessellateFaces(*MakeBox(), QvGraphicParameters(600, 40, 0), *cut.records));
    EXPECT_TRUE((*cut.records)[0]->HasTriangles()) << "they are another body's";
  }
}

// Once all edges are cut, a face needs nothing of its neighbours.
TEST(TessellateFaces, FacesHaveTheSameTrianglesInAnyOrderOfMeshing) {
  for (const char* const name : {"plate-12-holes", "rounded-bracket", "sphere-cut", "bare-cut"}) {
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    const double chordHeight = truths.bodies[0].box.Diagonal().length() / 2000.0;
    std::vector<std::vector<QvgVector3d>> meshes[2];  // of all faces: corners and normals
    for (const bool isBackwards : {false, true}) {
      const ReadBodies read(truths.File());
      QvBrepData& body = *read.bodies[0];
      QvArrayOfTessData records;
      ASSERT_EQ(0, TessellateFaces(body, MeshSettings(chordHeight), records));
      const unsigned int count = records.GetNumberOfTessData();
      for (unsigned int i = 0; i < count; ++i) {
        const unsigned int face = isBackwards ? count - 1 - i : i;
        ASSERT_EQ(kStatusOk, DelaunayMesh(*body.GetFace(face)->Surface(), *records[face]));
      }
      const auto& pool = *QvCast<QvNormalizedPoolOfPoints>(records.PoolOfPoints().Value());
      for (unsigned int i = 0; i < count; ++i) {
        std::vector<QvgVector3d>& mesh = meshes[isBackwards].emplace_back();
        // Corners and normals are compared by value and not by index, so it does not matter where
        // in the shared pool they stand.
        for (const QvTriangle& triangle : records[i]->SingleTriangles()) {
          for (int corner = 0; corner < 3; ++corner) {
            const float* const normal = pool.GetNormalAt(triangle.NormalIndex(corner));
            mesh.push_back(pool.Point3d(triangle.PointIndex(corner)));
            mesh.push_back({normal[0], normal[1], normal[2]});
          }
        }
        EXPECT_FALSE(mesh.empty());
      }
    }
    EXPECT_TRUE(meshes[0] == meshes[1]);
  }
}

TEST(TessellateFaces, TellWhatIsShadeAbleAndTheMostLoops) {
  // The maximum belongs to the class and not to a record, so earlier tests may have raised it. The
  // plate gives one outline and 12 holes, 13.
  QvSolidFaceTessData::SetTessMaxNbLoops(0);
  const ReadBodies read(BodyTruths("plate-12-holes").File());
  QvArrayOfTessData records;
  ASSERT_EQ(0, TessellateFaces(*read.bodies[0], MeshSettings(0.1), records));
  EXPECT_EQ(13u, QvSolidFaceTessData::GetTessMaxNbLoops());

  const QvgSurface& surface = *read.bodies[0]->GetFace(0)->Surface();
  QvSolidFaceTessData& record = *records[0];
  // An empty loop is no error: Mesh answers kStatusOk, but makes no triangles. Without the loop
  // the same record can be meshed, so the vain attempt has spoilt nothing.
  record.Loops().Add({});
  EXPECT_EQ(kStatusOk, Mesh(surface, record));
  EXPECT_FALSE(record.HasTriangles()) << "a loop has no points";
  record.Loops().SetSize(record.Loops().GetSize() - 1);
  EXPECT_EQ(kStatusOk, Mesh(surface, record));
  EXPECT_TRUE(record.HasTriangles());
}

TEST(TessellateFaces, EdgesWithoutUVCurvesAreProjected) {
  const QvPtr<QvBrepData> box = MakeBox();
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  box->GetCoEdges(coEdges);
  // What remains are the edges' curves in space. The flat faces need no inner points, so six faces
  // with four corners give 6 * 2 = 12 triangles.
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) coEdge->SetCurveUV(nullptr);
  const MeshedBody cut(*box, MeshSettings(0.01));
  EXPECT_EQ(0, cut.failures);
  EXPECT_EQ(12u, cut.triangles.size());
  EXPECT_EQ("", MeshFault(BoxTruth(), cut.triangles, 0.01));
}

// The curve in space is still good, for both faces.
TEST(TessellateFaces, AUVCurveThatMissesItsEdgeIsNotFollowed) {
  const BodyTruths truths("rounded-box");
  for (const unsigned int coEdge : {0u, 1u, 20u, 41u}) {
    const ReadBodies read(truths.File());
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    read.bodies[0]->GetCoEdges(coEdges);
    const QvgAxis2Placement far({4000, 0, 0}, {1, 0, 0}, {0, 1, 0});
    ASSERT_EQ(kStatusOk, coEdges[coEdge]->CurveUV()->Transform(far, nullptr));
    const MeshedBody cut(*read.bodies[0], MeshSettings(0.05));
    EXPECT_EQ(0, cut.failures);
    EXPECT_EQ("", MeshFault(truths.bodies[0], cut.triangles, 0.05)) << coEdge;
  }
}

// One wrong pole, and the curve turns about its tube or ball a hundred million times.
TEST(TessellateFaces, AUVCurveWithoutEndIsNotFollowed) {
  const BodyTruths truths("rounded-box");
  const ReadBodies read(truths.File());
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  read.bodies[0]->GetCoEdges(coEdges);
  int changed = 0;
  for (unsigned int i = 0; i < coEdges.GetSize(); i += 5) {
    QvCoEdge& coEdge = *coEdges[i];
    if (!QvCast<QvgSurfOfRevolution>(coEdge.GetOwningLoop()->Surface()) || !coEdge.CurveUV()) {
      continue;
    }
    const QvgInterval range = coEdge.CurveUV()->GetInterval();
    QvTStructArray<QvgVector3d> poles;
    QvTArray<double> knots;
    // The poles are taken from the curve's ends and middle, and the end knots are doubled below.
    // So the new curve keeps the old range and ends, and looks right to whoever compares only
    // these.
    for (const double t : {range.Min(), range.Mid(), range.Max()}) {
      QvgVector3d pole;
      ASSERT_EQ(kStatusOk, coEdge.CurveUV()->EvaluatePoint(t, 0.0, /*onExtension=*/false, pole));
      poles.Add(pole);
    }
    poles[1].x = 1e9;
    for (const double t : {range.Min(), range.Min(), range.Mid(), range.Max(), range.Max()}) {
      knots.Add(t);
    }
    QvPtr<QvgBSplineCurve> wrong;
    ASSERT_EQ(kStatusOk, QvgBSplineCurve::Create(poles, nullptr, knots, 1, 2, nullptr,
                                                 QvOut(wrong)));
    coEdge.SetCurveUV(wrong);
    ++changed;
  }
  // At least three curves must have been replaced, or the test would prove next to nothing.
  EXPECT_LT(2, changed);
  const MeshedBody cut(*read.bodies[0], MeshSettings(0.05));
  EXPECT_EQ(0, cut.failures);
  EXPECT_EQ("", MeshFault(truths.bodies[0], cut.triangles, 0.05));
}

TEST(TessellateFaces, ABadFaceFailsAlone) {
  const struct {
    const char* what;
    void (*spoil)(QvFace& face);
  } cases[] = {
      {"its surface throws", [](QvFace& face) { face.SetSurface(new ThrowingPlane); }},
      {"its surface takes whatever an import may spend",
       [](QvFace& face) { face.SetSurface(new GreedyPlane); }},
      {"it has no surface", [](QvFace& face) { face.SetSurface(nullptr); }},
      {"its loop has no coedges", [](QvFace& face) { face.SetLoopAt(0, new QvLoop); }},
      {"a coedge has no curves",
       [](QvFace& face) {
         const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
         coEdge->SetEdge(new QvEdge);
         face.Loops()[0]->SetCoEdgeAt(1, coEdge);
       }},
      {"its edges are bent, and cut before its second loop fails",
       [](QvFace& face) {
         // A bend gives a side one more point. A neighbour that took over such an edge from the
         // failed face would have more than two triangles, and the count would not be ten.
         for (const QvPtr<QvCoEdge>& coEdge : face.Loops()[0]->CoEdges()) {
           coEdge->SetCurveUV(BentInwards(*coEdge->CurveUV()));
         }
         face.AddLoop(new QvLoop);
       }},
  };
  // Each case starts with a new box and a full budget. The five sound faces must keep two
  // triangles each, hence the ten below.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvScopedValue evaluations(theEvaluations.left, 10000);
    const QvPtr<QvBrepData> box = MakeBox();
    c.spoil(*box->GetFace(2));
    const MeshedBody cut(*box, MeshSettings(0.01));
    EXPECT_EQ(1, cut.failures);
    EXPECT_EQ(nullptr, (*cut.records)[2].Value());
    ASSERT_EQ(10u, cut.triangles.size());
    // The five others meet: only the four edges round the missing face are open.
    const std::string fault = MeshFault(BoxTruth(), cut.triangles, 0.01);
    EXPECT_EQ(0u, fault.find("4 open edges")) << fault;
  }
}

TEST(TessellateFaces, AnImportMakesAndEvaluatesOnlySoManyPoints) {
  const QvPtr<QvBrepData> box = MakeBox();
  QvArrayOfTessData records;
  // One budget at a time is empty. All six faces then count as failed, which is not the same
  // answer as the -1 for a body without faces.
  for (QvBudget* const budget : {&theTessellatedPoints, &theEvaluations}) {
    const QvScopedValue none(budget->left, 0);
    EXPECT_EQ(6, TessellateFaces(*box, MeshSettings(0.01), records));
  }
  EXPECT_EQ(-1, TessellateFaces(*MakeStrip(0), MeshSettings(0.01), records)) << "no faces";
}

TEST(TessellateFaces, SearchesEndWithTheEffortOfTheImport) {
  const QvPtr<QvBrepData> box = MakeBox();
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  box->GetCoEdges(coEdges);
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) coEdge->SetCurveUV(nullptr);
  const QvScopedValue effort(theSearchEffort.left, 20);
  EXPECT_GT(MeshedBody(*box, MeshSettings(0.01)).failures, 0);
}

// A body is cut all the same, and not without end.
TEST(TessellateFaces, ACallerMayLeaveOutHowFinely) {
  const BodyTruths truths("rounded-bracket");
  const double chordHeight = truths.bodies[0].box.Diagonal().length() / 600.0;
  const struct {
    const char* what;
    double ratio, angle, chordHeight;
  } cases[] = {
      {"the chord height", 600.0, 40.0, 0.0},
      {"the ratio, too", 0.0, 40.0, 0.0},
      {"the angle", 600.0, 0.0, chordHeight},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvGraphicParameters settings = MeshSettings(c.chordHeight);
    settings.SetChordHeightRatio(c.ratio);
    settings.SetAngleToleranceDeg(c.angle);
    // This is the test for an end: a cut that is far too fine runs out of points, and its faces
    // count as failed.
    const QvScopedValue points(theTessellatedPoints.left, 10000);
    const MeshedBody mesh(*ReadBodies(truths.File()).bodies[0], settings);
    EXPECT_EQ(0, mesh.failures);
    EXPECT_EQ("", MeshFault(truths.bodies[0], mesh.triangles, chordHeight));
  }
}

// As many seeds as the chord height asks for, whatever unit the radii are stored in.
TEST(TessellateFaces, SeedsFollowTheRadii) {
  for (const double unit : {1.0, 1000.0, 0.001}) {
    SCOPED_TRACE(unit);
    const MeshedBody cut(*WholeTorus(unit), MeshSettings(0.01));
    ASSERT_EQ(0, cut.failures);
    const QvSolidFaceTessData& record = *(*cut.records)[0];
    // Steps of 2 * acos(1 - h / r) keep a circle of radius r within h of its chords. For h = 0.01
    // a full turn takes 70.2 of them with r = 10, and 22.2 with r = 1.
    EXPECT_EQ(70, record.GetInnerPointsAlongU());
    EXPECT_EQ(22, record.GetInnerPointsAlongV());
    ASSERT_EQ(1u, record.Inner().GetSize());
    EXPECT_EQ(33u, record.Inner()[0].Size());
    EXPECT_EQ(129u, record.Inner()[0].Stripes()[0]->GetNumberOfPoints());
    for (const QvPtr<QvStripe>& side : record.Loops()[0].Stripes()) {
      EXPECT_EQ(QvStripe::kNotDrawn, side->MustBeDrawn()) << "there is no edge";
    }
  }

  // A file may ask for anything.
  QvGraphicParameters absurd = MeshSettings(1e-300);
  absurd.SetAngleToleranceDeg(1e-3);
  QvArrayOfTessData records;
  EXPECT_EQ(0, TessellateFaces(*WholeTorus(1.0), absurd, records));
  EXPECT_GT(1300000u, records.PoolOfPoints()->GetNumberOfPoints());
}

// Straight along all its lines, it has no points but its corners.
TEST(TessellateFaces, ATwistedFaceIsNoPairOfTriangles) {
  const QvPtr<QvBrepData> body =
      MakeBody({{0, 0, 0}, {10, 0, 0}, {10, 10, 5}, {0, 10, 0}}, {{0, 1, 2, 3}});
  // The face is z = x * y / 20. A triangle of the first three corners has its middle at (6.67,
  // 3.33, 1.67), where the face is at 1.11: far more than the 0.03 allowed below.
  const double chordHeight = 0.01;
  const MeshedBody cut(*body, MeshSettings(chordHeight));
  for (const auto& t : cut.triangles) {
    const QvgVector3d middle = (t[0] + t[1] + t[2]) * (1 / 3.0);
    EXPECT_NEAR(middle.x * middle.y / 20, middle.z, 3 * chordHeight);
  }
  EXPECT_LT(cut.triangles.size(), 1000u);
}

TEST(TessellateFaces, FacesMeetWhereTheirFileTellsNoSensesOfEdges) {
  const QvPtr<QvBrepData> box = MakeBox();
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  box->GetCoEdges(coEdges);
  // Nothing is left that tells how an edge runs: no UV curve, no sense, no start. All this must be
  // completed before the first edge is cut, as neighbours share its points.
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
    coEdge->SetCurveUV(nullptr);
    coEdge->SetOrientationWithLoop(QvSense::kUnknown);
    coEdge->Edge()->SetStart(nullptr);
  }
  const MeshedBody cut(*box, MeshSettings(0.01));
  EXPECT_EQ(0, cut.failures);
  EXPECT_EQ("", MeshFault(BoxTruth(), cut.triangles, 0.01));
}
