/*
 * Exercises TessellateItem directly on single items, and through QvProductTessellation and
 * QvFileStructure for sets, parts and whole structures. The fixture registers it as the function
 * that cuts items, and a second function that appends each result to theDelivered, so a test
 * builds a shape, runs it and reads the records in order of delivery. Warnings land in theWarning.
 * Both are globals, emptied before each test, because the hooks are plain functions that carry no
 * state of their own. Where a test states no chord height, it expects the diagonal of the shape
 * divided by ChordHeightRatio.
 */
#include "tessellation/brep/ItemTessellation.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "brep/QvBrepDataTools.h"
#include "brep/QvWireBody.h"
#include "foundation/QvBudget.h"
#include "foundation/QvCoarsening.h"
#include "foundation/QvMessages.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvSet.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvProductTessellation.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/data/QvTessData.h"
#include "tests/support/Bodies.h"
#include "tests/support/MeshTruth.h"
#include "tests/support/TestSession.h"

namespace {

// Holds the bare format, with its %d unfilled, so a test can tell which message came but not the
// number in it.
std::wstring theWarning;
int KeepWarning(const _S_internal_code*, const wchar_t* format, ...) {
  theWarning = format;
  return 0;
}

// What one call of the process function brought. The smart pointers keep faces and line alive
// after the settings are gone. The item is a plain pointer and may be stale by the time a test
// looks, since many tests pass a temporary Model(body).
struct Delivered {
  QvRepresentationItem* item;
  double chordHeight;
  QvgBoundingBox box;
  QvPtr<QvArrayOfTessData> faces;
  QvPtr<QvWireframeTessData> line;
  QvGraphicParameters::ETessStatus status;
};
std::vector<Delivered> theDelivered;

// No chord height is set, so the cutting has to derive one from the size of the item. The release
// option is what lets tests check that geometry is gone after delivery.
QvReadGraphicParameters ImportSettings() {
  QvReadGraphicParameters settings;
  settings.TessMode(QvGraphicParameters::kTessBoundary | QvGraphicParameters::kTessSeeds);
  settings.SetDeliverEachItem(true);
  settings.SetKeepGeometryOption(kReleaseTessellatedGeometry);
  return settings;
}

class ItemTessellation : public testing::Test {
 protected:
  // The messages are saved and reset here, before the body of the constructor replaces the warning
  // function; the other way round, KeepWarning would be what gets restored.
  ItemTessellation() : m_messages(qv_io_and_progress, S_io_and_progress()) {
    qv_io_and_progress.warning = KeepWarning;
    theWarning.clear();
    theDelivered.clear();
    QvProductTessellation::stSetTessellateItemFn(TessellateItem);
    // Copies out of the settings what the tests need, because the reference is only good during
    // the call.
    QvProductTessellation::stSetProcessTessellationFn(
        [](QvRepresentationItem* item, const QvGraphicParameters& settings) {
          theDelivered.push_back({item, settings.ChordHeight(), settings.Box(),
                                  settings.ArrayOfTessData(), settings.TessData(),
                                  settings.TessStatus()});
          return kStatusOk;
        });
  }
  // Both functions are registered globally, so they are taken out again, or they would stay in
  // force for whatever test runs next.
  ~ItemTessellation() override {
    QvProductTessellation::stSetTessellateItemFn(nullptr);
    QvProductTessellation::stSetProcessTessellationFn(nullptr);
  }

  // Members go in reverse order: the messages are put back while the session still exists.
  const TestSession m_session;
  const QvScopedValue<S_io_and_progress> m_messages;
};

// The item shares the body and does not copy it. Several calls with one body give several items
// that show the same geometry, and a test can look at the body afterwards to see what was
// released.
QvPtr<QvBrepModel> Model(const QvPtr<QvBrepData>& body) {
  QvPtr<QvBrepModel> item;
  QvBrepModel::Create(body, QvBrepModel::kClosedBody, QvOut(item));
  return item;
}

Triangles TrianglesOf(const QvArrayOfTessData& faces) {
  Triangles triangles;
  for (const QvPtr<QvSolidFaceTessData>& face : faces.TessData()) {
    // A face that could not be cut may have no record at all.
    if (!face) continue;
    for (const QvTriangle& t : face->SingleTriangles()) {
      // PointIndex already counts coordinates, so it goes to Point3d as it is; the tests that walk
      // a pool by point number multiply by three first.
      const auto corner = [&](int i) { return faces.PoolOfPoints()->Point3d(t.PointIndex(i)); };
      triangles.push_back({corner(0), corner(1), corner(2)});
    }
  }
  return triangles;
}

// Stands for an item that breaks down in the middle of a set. It throws an int, which a handler
// for std::exception would not catch.
struct ThrowingItem : QvBrepModel {
  enum_QvStatus PopulateProductTessellation(bool, QvProductTessellation&) override { throw 1; }
};

// Its outline can be cut, but not its mesh.
struct PlaneWithoutNormals : QvgPlane {
  PlaneWithoutNormals() : QvgPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}) {}
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d&, bool, bool, double, bool,
                                       QvgVector3d&) const override {
    throw 1;
  }
};

}  // namespace

TEST_F(ItemTessellation, TheUserHearsOfFacesThatFail) {
  // Two lost faces out of ten are reported as skipped. With three the message changes and the
  // status is kTessDone again, yet the other seven faces are still expected in the delivery.
  const struct {
    int failing;
    const wchar_t* warning;
    QvGraphicParameters::ETessStatus status;
  } cases[] = {
      {0, L"", QvGraphicParameters::kTessDone},
      {2, L"Skip %d faces during tessellation\n", QvGraphicParameters::kTessFacesSkipped},
      {3, L"Tessellation failed\n", QvGraphicParameters::kTessDone}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.failing);
    theWarning.clear();
    const QvPtr<QvBrepData> body = MakeStrip(10);
    // Faces 0, 3 and 6 receive these in turn, so failures come at different stages: two faces have
    // no surface to begin with, and the one between them fails only when a normal is asked for.
    const QvPtr<QvgSurface> broken[] = {nullptr, new PlaneWithoutNormals, nullptr};
    for (int i = 0; i < c.failing; ++i) body->GetFace(3 * i)->SetSurface(broken[i]);
    EXPECT_EQ(kStatusOk, TessellateItem(*Model(body), ImportSettings()));
    EXPECT_EQ(c.warning, theWarning);
    EXPECT_EQ(c.status, theDelivered.back().status);
    int shown = 0;
    for (const auto& face : theDelivered.back().faces->TessData()) {
      // A failed face counts as not shown whether its record is null or merely has no triangles.
      shown += face && face->HasTriangles();
    }
    EXPECT_EQ(10 - c.failing, shown);
  }
}

// Of a ball only the seam is an edge, from which the chord height follows.
TEST_F(ItemTessellation, ScaledBodiesComeInTheUnitsOfTheModel) {
  // kOff is the error allowed in the body's own units. Boxes in model units get it multiplied by
  // the scale, about 0.51.
  constexpr double kScale = 25.4, kOff = 0.02;
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::Create({}, 3, QvOut(ball)));
  QvPtr<QvBrepData> body;
  ASSERT_EQ(kStatusOk, QvBrepDataTools::MakeBrepDataWithSurface(
                           *ball, 1e-6, /*withVertices=*/true, QvOut(body)));
  ASSERT_EQ(kStatusOk, body->SetCurrentScale(kScale));
  ASSERT_EQ(kStatusOk, TessellateItem(*Model(body), ImportSettings()));
  const Delivered& delivered = theDelivered[0];
  QvgBoundingBox own, ofPoints;
  ASSERT_EQ(kStatusOk, body->GetBoundingBox(QvBody::kGivenBox, own));
  ASSERT_EQ(kStatusOk, delivered.faces->EvaluateBox(ofPoints, nullptr));
  for (int axis = 0; axis < 3; ++axis) {
    EXPECT_NEAR(-3, own.Min()[axis], kOff) << "the body keeps its units";
    EXPECT_NEAR(3, own.Max()[axis], kOff);
    for (const QvgBoundingBox& box : {ofPoints, delivered.box}) {
      EXPECT_NEAR(-3 * kScale, box.Min()[axis], kOff * kScale);
      EXPECT_NEAR(3 * kScale, box.Max()[axis], kOff * kScale);
    }
  }
  // The bounding spheres are expected to enclose the box and not just the ball: half the diagonal
  // of a cube of side 152.4 is about 132, while the scaled ball has a radius of 76.2.
  const double ofBox = delivered.box.Diagonal().length() / 2;
  EXPECT_NEAR(ofBox, delivered.faces->GetBSphere().GetRadius(), kOff);
  EXPECT_NEAR(ofBox, (*delivered.faces)[0]->GetBSphere().GetRadius(), kOff);
  // The seam is a half circle of radius 3, whose box measures 3 by 0 by 6. Its diagonal is about
  // 6.71, or 170.4 after scaling, and the chord height times the ratio must come back to that
  // within two percent.
  const double ofSeam = kScale * QvgVector3d(3, 0, 6).length();  // half a circle
  EXPECT_NEAR(ofSeam, delivered.chordHeight * ImportSettings().ChordHeightRatio(), 0.02 * ofSeam);
}

// A dozen balls want 2,000 points each and a dozen circles 60, and there are half as many.  None is
// missing, and none has a hole.
TEST_F(ItemTessellation, ManyBodiesShareWhatPointsThereAre) {
  constexpr unsigned int kCount = 12;
  QvPtr<QvgSphere> ball;
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgSphere::Create({}, 3, QvOut(ball)));
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad({}, 3, QvOut(circle)));
  BodyTruth truth;
  truth.kind = "solid";
  // For a radius of 3 the area 4πr² and the volume 4/3πr³ are the same number, 36π, which is why
  // one value serves for both.
  truth.area = truth.curvedArea = 36 * QvgMath::Pi();
  truth.volume = truth.area;
  for (const bool areBalls : {true, false}) {
    SCOPED_TRACE(areBalls);
    theDelivered.clear();
    const QvPtr<QvPartDefinition> part = new QvPartDefinition;
    for (unsigned int i = 0; i < kCount; ++i) {
      QvPtr<QvBrepData> body;
      ASSERT_EQ(kStatusOk, QvBrepDataTools::MakeBrepDataWithSurface(
                               *ball, 1e-6, /*withVertices=*/true, QvOut(body)));
      part->RepresentationItems().Add(areBalls ? QvPtr<QvRepresentationItem>(Model(body))
                                               : new QvCurve(circle, nullptr));
    }
    // This leaves 1000 points for each ball or 25 for each circle. Both globals return to their
    // former values at the end of each round, so the circles do not inherit what the balls used
    // up.
    const QvScopedValue points(theTessellatedPoints.left, areBalls ? 12000 : 300);
    const QvScopedValue coarsening(theCoarsening, QvCoarsening(QvCoarsening::Left()));
    // Announcing comes before populating, so the whole demand of the part can be known before the
    // first item is cut.
    QvProductTessellation::Announce(*part);
    QvProductTessellation(ImportSettings()).Populate(*part);
    ASSERT_EQ(kCount, theDelivered.size());
    for (const Delivered& delivered : theDelivered) {
      // Circles have no triangles to examine; for them the number of deliveries above is the whole
      // check.
      if (!areBalls) continue;
      EXPECT_EQ("", MeshFault(truth, TrianglesOf(*delivered.faces), /*chordHeight=*/0.1));
    }
  }
}

// Thousands of items may show one body, which gets no triangle from any of them.
TEST_F(ItemTessellation, ItemsThatShowNothingEndInTime) {
  constexpr unsigned int kMany = 1000;
  const struct {
    const char* what;
    // How many uses may succeed before the evaluations run out. A limit of 1 means that the second
    // use has to fail.
    int mostUses;
    void (*fill)(QvBrepData& body);
  } cases[] = {
      {"empty shells", 10, [](QvBrepData& body) { body.Connexes()[0]->AddShell(new QvShell); }},
      {"empty loops", 10, [](QvBrepData& body) { body.GetFace(0)->AddLoop(new QvLoop); }},
      {"faces without a surface", 1,
       [](QvBrepData& body) {
         body.Connexes()[0]->Shells()[0]->AddFace(new QvFace, QvSense::kSame);
       }},
      {"flat faces", 1,
       [](QvBrepData& body) {
         const QvPtr<QvFace> face = new QvFace;
         const QvPtr<QvgPlane> point = new QvgPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
         // Trimmed to a single point in its parameters, the plane has a surface but no area to
         // fill with triangles.
         point->Trim({{0, 0}, {0, 0}});
         face->SetSurface(point);
         body.Connexes()[0]->Shells()[0]->AddFace(face, QvSense::kSame);
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvBrepData> body = MakeStrip(1);
    for (unsigned int i = 0; i < kMany; ++i) c.fill(*body);
    // 20,000 evaluations are shared by all uses of the body. To stop within ten uses, each one has
    // to be charged for the empty parts it walks through, although it produces nothing.
    const QvScopedValue evaluations(theEvaluations.left, 20 * kMany);
    // The loop also ends one past the limit, so a body that is never charged fails the check below
    // instead of running forever.
    int uses = 0;
    while (uses <= c.mostUses && !QvFailed(TessellateItem(*Model(body), ImportSettings()))) ++uses;
    EXPECT_LE(uses, c.mostUses);
  }
}

// Some contexts state a smallest length as large as the part.
TEST_F(ItemTessellation, NoContextMakesAPartCoarse) {
  const QvPtr<QvBrepData> body = MakeBox();
  QvTopoContext::CharacteristicValuesType values;
  values.granularity = 1.0;
  body->TopoContext()->SetCharacteristicValues(values);
  ASSERT_EQ(kStatusOk, TessellateItem(*Model(body), ImportSettings()));
  // The box has sides 1, 2 and 3, so its diagonal is √14, about 3.74. The chord height must follow
  // from that and not from the granularity of 1.
  EXPECT_NEAR(std::sqrt(14.0) / ImportSettings().ChordHeightRatio(),
              (*theDelivered[0].faces)[0]->ChordHeight(), 1e-9);
}

// A set's whole size tells how finely its items are cut; whoever comes after it has the old
// settings.
TEST_F(ItemTessellation, SetsLendTheirSettings) {
  const QvPtr<QvSet> set = new QvSet;
  const QvPtr<QvBrepModel> near = Model(MakeBox()), far = Model(MakeBox({3, 2, 1}, {6, 4, 2}));
  set->RepresentationItems().Add(near);
  // It sits between the two boxes to show that a failing item neither stops the ones after it nor
  // spoils the status of the part.
  set->RepresentationItems().Add(new ThrowingItem);
  set->RepresentationItems().Add(far);
  const QvPtr<QvPartDefinition> part = new QvPartDefinition;
  const QvPtr<QvBrepModel> last = Model(MakeBox());
  part->RepresentationItems().Add(set);
  part->RepresentationItems().Add(last);
  QvProductTessellation product(ImportSettings());
  QvProductTessellation::Announce(*part);
  EXPECT_EQ(kStatusOk, product.Populate(*part));
  ASSERT_EQ(3u, theDelivered.size());
  // The boxes in the set touch at a corner and together span 6 by 4 by 2, with the diagonal √56 =
  // 2√14. Both are therefore cut at twice the height of the last box, which lies outside the set.
  const double size = std::sqrt(14.0) / product.ReadGraphicParameters().ChordHeightRatio();
  const double expected[] = {2 * size, 2 * size, size};
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(expected[i], theDelivered[i].chordHeight, 1e-9);
  EXPECT_TRUE(near->HasNoGeometry()) << "it is let go";
}

// Two parts whose bodies lie in one context: the first one must not take the second one's away.
TEST_F(ItemTessellation, GeometryStaysAsLongAsAPartNeedsIt) {
  const QvPtr<QvBrepData> first = MakeBox(), second = MakeBox();
  second->SetTopoContext(first->TopoContext());
  QvPtr<QvPartDefinition> parts[2];
  for (int i = 0; i < 2; ++i) {
    parts[i] = new QvPartDefinition;
    parts[i]->RepresentationItems().Add(Model(i == 0 ? first : second));
    QvProductTessellation::Announce(*parts[i]);
  }
  // Populating starts only when both parts are announced; otherwise the first could release the
  // shared context before the second is known to need it.
  for (const auto& part : parts) QvProductTessellation(ImportSettings()).Populate(*part);
  EXPECT_EQ(2u, theDelivered.size());
  EXPECT_EQ(0u, first->NbConnexes());
  EXPECT_EQ(0u, second->NbConnexes());
}

// Whoever cuts a part by itself has announced nothing.
TEST_F(ItemTessellation, GeometryStaysAsLongAsAnItemNeedsIt) {
  const QvPtr<QvBrepData> first = MakeBox(), second = MakeBox();
  second->SetTopoContext(first->TopoContext());
  const QvPtr<QvPartDefinition> part = new QvPartDefinition;
  for (const QvPtr<QvBrepData>& body : {first, second}) {
    part->RepresentationItems().Add(Model(body));
  }
  // With no announcement, the part itself has to find out that its two bodies share a context. Two
  // deliveries show that the second still had its geometry when its turn came.
  QvProductTessellation(ImportSettings()).Populate(*part);
  EXPECT_EQ(2u, theDelivered.size());
  EXPECT_EQ(0u, first->NbConnexes());
  EXPECT_EQ(0u, second->NbConnexes());
}

// The same through a file structure that was read without being prepared.
TEST_F(ItemTessellation, AFileStructureIsPreparedOnce) {
  const QvPtr<QvBrepData> first = MakeBox(), second = MakeBox();
  second->SetTopoContext(first->TopoContext());
  QvFileStructure structure;
  for (const QvPtr<QvBrepData>& body : {first, second, first}) {
    const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
    occurence->SetPart(new QvPartDefinition);
    occurence->PartData()->RepresentationItems().Add(Model(body));
    structure.ProductOccurences().Add(occurence);
  }
  // The third occurence now shows the first one's part, which leaves two parts for three
  // occurences.
  structure.ProductOccurences()[2]->SetPart(structure.ProductOccurences()[0]->PartData());
  QvReadParameters options;
  options.GraphicParameters() = ImportSettings();
  options.GraphicParameters().SetChordHeightRatio(100);
  options.GraphicParameters().SetTessellateAtReading(false);
  EXPECT_EQ(kStatusOk, structure.ReadingPostTreatment(options));
  // A reading with the option off must not mark the structure as done, or the next call would
  // deliver nothing.
  EXPECT_EQ(0u, theDelivered.size());
  options.GraphicParameters().SetTessellateAtReading(true);
  EXPECT_EQ(kStatusOk, structure.ReadingPostTreatment(options));
  EXPECT_EQ(kStatusOk, structure.ReadingPostTreatment(options));
  // Neither the shared part nor the repeated call adds a delivery.
  EXPECT_EQ(2u, theDelivered.size());
  EXPECT_EQ(100, structure.FileStructureGlobals().GraphicParameters().ChordHeightRatio());
}

// A housing may share its context with a tiny screw.
TEST_F(ItemTessellation, ABodyLeavesNoToleranceToTheNextOne) {
  const QvPtr<QvBrepData> body = MakeBox();
  // The tolerance must read the same after the cutting as before, whether it was zero or stated.
  for (const double stated : {0.0, 0.01}) {
    body->TopoContext()->SetTolerance(stated);
    ASSERT_EQ(kStatusOk, TessellateItem(*Model(body), ImportSettings()));
    EXPECT_EQ(stated, body->TopoContext()->GetTolerance());
  }
}

TEST_F(ItemTessellation, ItemsOfAnyPartHaveChordHeightsOfTheirOwn) {
  const QvPtr<QvBrepModel> small = Model(MakeBox({0, 0, 0}, {1, 1, 1})), large = Model(MakeBox());
  large->SetBaseTessData(new Qv3DTessData);
  QvSArray<QvPtr<QvRepresentationItem>> items;
  QvTArray<const QvModelFile*> files;
  QvTArray<double> heights;
  for (const QvPtr<QvBrepModel>& item : {large, small}) {
    items.Add(item);
    files.Add(nullptr);
    // The item is already in the list, so the heights are 0.01 for the large box and 0.02 for the
    // small one. The three lists run in parallel, one entry for each item.
    heights.Add(0.01 * items.GetSize());
  }
  QvProductTessellation product(ImportSettings());
  EXPECT_EQ(kStatusOk, product.Populate(items, files, heights));
  ASSERT_EQ(2u, theDelivered.size()) << "a stored tessellation does not count here";
  EXPECT_EQ(0.01, theDelivered[0].chordHeight);
  EXPECT_EQ(0.02, theDelivered[1].chordHeight);

  QvTArray<int> order;
  for (int i = 0; i < 6; ++i) order.Add(i);
  // Only the indices are sorted; faces and boxes keep their places. For the sides 1, 2 and 3 the
  // diagonals are √5, √10 and √13, each twice, so neighbours may be equal.
  theDelivered[0].faces->SortBoxesBySize(order);
  QvSArray<QvgBoundingBox> boxes;
  theDelivered[0].faces->EvaluateBoxes(boxes, nullptr);
  for (int i = 1; i < 6; ++i) {
    EXPECT_LE(boxes[order[i - 1]].Diagonal().length(), boxes[order[i]].Diagonal().length());
  }
}

TEST_F(ItemTessellation, CurvesBecomeLines) {
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 5.0, QvOut(circle)));
  const QvPtr<QvCurve> item = new QvCurve(circle, nullptr);
  ASSERT_EQ(kStatusOk, TessellateItem(*item, ImportSettings()));
  const QvPoolOfPoints& pool = *theDelivered[0].line->PoolOfPoints();
  ASSERT_LT(16u, pool.GetNumberOfPoints());
  for (unsigned int i = 0; i < pool.GetNumberOfPoints(); ++i) {
    EXPECT_NEAR(5.0, pool.Point3d(3 * i).length(), 1e-6);
  }
  EXPECT_EQ(nullptr, item->GetCurveValue()) << "it is let go";
  // The curve went away with the first delivery, so a second run has nothing to cut and must
  // report a failure.
  EXPECT_TRUE(QvFailed(TessellateItem(*item, ImportSettings())));
}

TEST_F(ItemTessellation, ChainsMayBeScaled) {
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 1.0, QvOut(circle)));
  QvTArray<QvgCurve*> curves;
  curves.Add(circle.Value());
  QvPtr<QvgCompositeCurve> chain;
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, nullptr, 3, QvOut(chain)));
  // The circle inside has radius 1 and the chain scales it to 100. A chord height applied before
  // scaling would let the line stray a hundred times too far.
  const QvgVector3d scale(100, 100, 100);
  ASSERT_EQ(kStatusOk, chain->Transform(QvgAxis2Placement(), &scale));
  const QvPtr<QvCurve> item = new QvCurve(chain, nullptr);
  ASSERT_EQ(kStatusOk, TessellateItem(*item, ImportSettings()));
  const QvPoolOfPoints& pool = *theDelivered[0].line->PoolOfPoints();
  for (unsigned int i = 1; i < pool.GetNumberOfPoints(); ++i) {
    // The middle of a chord lies furthest inside the circle, so its distance from radius 100 is
    // the real chord height, compared with one percent to spare.
    const QvgVector3d middle = (pool.Point3d(3 * i) + pool.Point3d(3 * i - 3)) * 0.5;
    EXPECT_NEAR(100.0, middle.length(), 1.01 * theDelivered[0].chordHeight);
  }
}
