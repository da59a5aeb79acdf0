/*
 * Checks how a context lists and counts the items of the bodies that share it, how contexts are
 * merged, changed and copied, and what a body does with its bounding box, its face numbers and its
 * contents in a swap. The tests build small bodies, mostly boxes and strips of faces, whose counts
 * can be worked out by hand. Many tests go on from the state that their earlier lines left, so the
 * order of the lines matters.
 */
#include "brep/QvBrepData.h"

#include <gtest/gtest.h>

#include "brep/QvWireBody.h"
#include "tests/support/Bodies.h"

TEST(QvTopoContext, CollectsEachItemOnce) {
  const QvPtr<QvBrepData> box = MakeBox(), sheet = MakeStrip(1);
  const QvPtr<QvTopoContext> context = box->TopoContext();
  // From here one context serves both bodies, the box first, and the sheet's items are listed
  // after the box's.
  sheet->SetTopoContext(context);
  QvSArray<QvPtr<QvVertex>> vertices;
  QvSArray<QvPtr<QvEdge>> edges;
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  QvSArray<QvPtr<QvLoop>> loops;
  QvSArray<QvPtr<QvFace>> faces;
  QvTopoContext::Paths vertexPaths, edgePaths;
  // Every call fills the same arrays and paths anew, so they hold the result of the latest call.
  const auto count = [&](const QvBrepData* only) {
    context->GetVertices(vertices, only, &vertexPaths);
    context->GetEdges(edges, only, &edgePaths);
    context->GetCoEdges(coEdges, only);
    context->GetLoops(loops, only);
    context->GetFaces(faces, only);
    return std::vector<unsigned int>{vertices.GetSize(), edges.GetSize(), coEdges.GetSize(),
                                     loops.GetSize(), faces.GetSize()};
  };
  // The sum of the two bodies: 8 + 4 vertices, 12 + 4 edges, 24 + 4 coedges, 6 + 1 loops and 6 + 1
  // faces.
  EXPECT_EQ((std::vector<unsigned int>{12, 16, 28, 7, 7}), count(nullptr));
  EXPECT_EQ((std::vector<unsigned int>{4, 4, 4, 1, 1}), count(sheet));
  // Must stay the last of the three counts, because the checks below read the box's items from the
  // arrays.
  EXPECT_EQ((std::vector<unsigned int>{8, 12, 24, 6, 6}), count(box));

  const QvPtr<QvCoEdge> first = box->GetFace(0)->Loops()[0]->CoEdges()[0];
  EXPECT_EQ(first->Start(), vertices[0]);
  EXPECT_EQ(first->End(), vertices[1]);
  ASSERT_EQ(8u, vertexPaths.GetSize());
  // The first three numbers of a path are face, loop and coedge, as the edge paths below show. The
  // fourth tells the end of the coedge, here 1 for End().
  EXPECT_EQ(1u, vertexPaths[1][3]);
  ASSERT_EQ(12u, edgePaths.GetSize());
  EXPECT_EQ(edges[11], box->GetFace(edgePaths[11][0])
                           ->Loops()[edgePaths[11][1]]
                           ->CoEdges()[edgePaths[11][2]]
                           ->Edge());

  // With `onlyThis` false the body is the one left out, so just the sheet's face remains.
  context->GetFaces(faces, box, /*onlyThis=*/false);
  EXPECT_EQ(1u, faces.GetSize());
  // The array still holds the box's 24 coedges from the last count.
  coEdges.SetDataSize(0);
  context->CollectCoEdges(*first->Edge(), coEdges);
  // In a closed box an edge lies between two faces and has a coedge in each.
  EXPECT_EQ(2u, coEdges.GetSize());

  // A face in two shells has two numbers.
  const QvPtr<QvShell> second = new QvShell;
  second->AddFace(box->GetFace(2), QvSense::kOpposite);
  box->Connexes()[0]->AddShell(second);
  EXPECT_EQ(kStatusOk, context->GetNonOrDuplicateFaces(faces, /*withDuplicates=*/true));
  // Six faces of the box, then its face 2 again from the second shell, then the sheet's face: 6 +
  // 1 + 1. The repeat thus has number 6.
  EXPECT_EQ(8u, faces.GetSize());
  EXPECT_EQ(faces[2], faces[6]);
  EXPECT_EQ(kStatusOk, context->GetNonOrDuplicateFaces(faces, /*withDuplicates=*/false));
  EXPECT_EQ(7u, faces.GetSize());
  QvTArray<QvBody*> strangers;
  const QvPtr<QvBrepData> stranger = MakeStrip(1);
  strangers.Add(stranger);
  // A body that belongs to another context is refused, and the array keeps its seven faces.
  EXPECT_EQ(kStatusInvalidInput, context->GetNonOrDuplicateFaces(faces, true, &strangers));
  EXPECT_EQ(7u, faces.GetSize());
}

TEST(QvTopoContext, LosesItsBodiesInAnyOrder) {
  constexpr int kCount = 100000;  // quadratic work would take minutes
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  std::vector<QvPtr<QvBody>> bodies;
  for (int i = 0; i < kCount; ++i) {
    bodies.push_back(new QvSingleWireBody);
    bodies[i]->SetTopoContext(context);
  }
  for (int i = 0; i < kCount; ++i) {
    // Keeps bodies 7, 1007, 2007 and so on up to 99007, which makes 100. Dropping a pointer
    // destroys its body, which must then take itself off the context's list.
    if (i % 1000 != 7) bodies[i] = nullptr;
  }
  const QvTArray<QvBody*>& left = context->GetCountedObjectsWT();
  ASSERT_EQ(100u, left.GetSize());
  // Those that stay keep their order, so the second one left is number 1007.
  EXPECT_EQ(bodies[1007], left[1]);
}

TEST(QvTopoContext, Merges) {
  const QvPtr<QvTopoContext> a = new QvTopoContext(0x01), b = new QvTopoContext(0x04);
  const QvPtr<QvBody> first = new QvWireBody, second = new QvWireBody, third = new QvWireBody;
  first->SetTopoContext(a);
  second->SetTopoContext(b);
  third->SetTopoContext(b);
  b->SetTolerance(0.01);
  b->SetCurrentScale(2);
  // Contexts of different scale cannot be merged, and the refusal leaves the behaviour of `a`
  // alone.
  EXPECT_EQ(kStatusSevere, a->Fusion(*b));
  EXPECT_EQ(0x01, a->Behaviour());
  b->SetCurrentScale(1);
  EXPECT_EQ(kStatusOk, a->Fusion(*b));
  // The behaviour is taken over from `b`, not combined with the old one: 0x01 and 0x04 would give
  // 0x05.
  EXPECT_EQ(0x04, a->Behaviour());
  EXPECT_EQ(0.01, a->GetTolerance());
  ASSERT_EQ(3u, a->GetCountedObjectsWT().GetSize());
  // The merged list is not simply the bodies of `a` followed by those of `b`, which would put
  // `second` here.
  EXPECT_EQ(third, a->GetCountedObjectsWT()[1]);
  // The bodies have moved, so `b` no longer counts them.
  EXPECT_EQ(0u, b->GetCountedObjectsWT().GetSize());
}

TEST(QvTopoContext, TakesMissingLengthsFromTheSession) {
  const QvPtr<QvTopoContext> context = new QvTopoContext;
  context->SetCurrentScale(2);
  // Setting the scale does not count as setting the characteristic lengths.
  EXPECT_FALSE(context->AreAllCharacteristicSet());
  context->SetCharacteristicValuesFromStepSession();
  EXPECT_TRUE(context->AreAllCharacteristicSet());
  EXPECT_EQ(0.0005, context->GetSmallestFaceThicknessNoUnit());
  EXPECT_EQ(0.001, context->GetGranularityInUnits());
  EXPECT_EQ(0.001, context->GetElemTolerance(0.0005));

  QvPtr<QvTopoContext> copy;
  QvTopoContext::CreateWithSameParams(context, copy);
  EXPECT_EQ(2, copy->GetCurrentScale());
}

TEST(QvBody, ChangesAContextOnlyWhenItIsAlone) {
  const QvPtr<QvBody> a = new QvWireBody, b = new QvWireBody;
  // A body reports scale 1 even before its context is initialised.
  EXPECT_EQ(1, a->GetCurrentScale());
  EXPECT_EQ(kStatusOk, a->InitialiseTopoContext(nullptr, 0x01));
  EXPECT_EQ(kStatusOk, a->SetCurrentScale(25.4));
  // To join a context, a body must ask for the behaviour that the context already has; 0 differs
  // from 0x01.
  EXPECT_EQ(kStatusSevere, b->InitialiseTopoContext(a->TopoContext(), 0));
  EXPECT_EQ(kStatusOk, b->InitialiseTopoContext(a->TopoContext(), 0x01));
  // Two bodies now share the context, so a new scale would change `a` as well. Setting the value
  // it already has, as in the next line, is allowed.
  EXPECT_EQ(kStatusSevere, b->SetCurrentScale(1));
  EXPECT_EQ(kStatusOk, b->SetCurrentScale(25.4));
  EXPECT_EQ(25.4, a->GetCurrentScale());
}

TEST(QvBrepData, StoresABoxOnce) {
  const QvPtr<QvBrepData> body = new QvBrepData;
  const QvgBoundingBox box({0.1, 0, 0}, {1, 1, 1});
  EXPECT_FALSE(body->StoredBoundingBox().IsValid());
  // A box that is not valid is refused and leaves the place free for the calculated one below.
  EXPECT_EQ(kStatusSevere, body->SetBoundingBox(QvBody::kCalculatedBox, QvgBoundingBox()));
  EXPECT_EQ(kStatusOk, body->SetBoundingBox(QvBody::kCalculatedBox, box));
  EXPECT_EQ(kStatusSevere, body->SetBoundingBox(QvBody::kCalculatedBox, box));
  // A given box may replace a calculated one. A second box of the same kind was refused above, and
  // one from a file is refused below.
  EXPECT_EQ(kStatusOk, body->SetBoundingBox(QvBody::kGivenBox, box));
  EXPECT_EQ(kStatusSevere, body->SetBoundingBox(QvBody::kFileBox, box));
  EXPECT_EQ(QvBody::kGivenBox, body->BoundingBoxKind());
  // The float nearest to 0.1 is about 0.1000000015, so this holds only if the box is stored in
  // single precision.
  EXPECT_EQ(0.1f, body->StoredBoundingBox().Min().x);
}

TEST(QvBrepData, GivesTheBoxThatIsAskedFor) {
  const struct {
    QvBody::BoxKind stored;
    // With nothing stored, only the calculated box can be had. A stored given box does not pass
    // for one from a file, but a file box answers all three requests.
    enum_QvStatus calculated, given, fromFile;
  } cases[] = {{QvBody::kNoBox, kStatusOk, kStatusSevere, kStatusNoBox},
               {QvBody::kGivenBox, kStatusOk, kStatusOk, kStatusNoBox},
               {QvBody::kFileBox, kStatusOk, kStatusOk, kStatusOk}};
  for (const auto& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.stored));
    const QvPtr<QvBrepData> body = MakeBox();
    if (c.stored != QvBody::kNoBox) body->SetBoundingBox(c.stored, {{0, 0, 0}, {99, 99, 99}});
    QvgBoundingBox box;
    EXPECT_EQ(c.fromFile, body->GetBoundingBox(QvBody::kFileBox, box));
    EXPECT_EQ(c.given, body->GetBoundingBox(QvBody::kGivenBox, box));
    EXPECT_EQ(c.calculated, body->GetBoundingBox(QvBody::kCalculatedBox, box));
    // `box` comes from the calculated request, the last one made. A stored box answers that too,
    // with its 99, and only without one is the real extent worked out.
    EXPECT_EQ(c.stored == QvBody::kNoBox, box.Max().x < 99);
  }
}

TEST(QvBrepData, NumbersItsFacesThroughAllShells) {
  const QvPtr<QvBrepData> body = MakeStrip(3), other = MakeStrip(2);
  // The piece is shared, not copied: its faces follow the three of the strip as numbers 3 and 4,
  // and `other` still holds it.
  body->AddConnex(other->Connexes()[0]);
  const QvPtr<QvFace> fourth = other->GetFace(0);
  EXPECT_EQ(5u, body->FaceCount());
  QvSense sense = QvSense::kUnknown;
  QvShell* shell = nullptr;
  EXPECT_EQ(fourth, body->GetFace(3, &sense, &shell));
  EXPECT_EQ(QvSense::kSame, sense);
  EXPECT_EQ(other->Connexes()[0]->Shells()[0], shell);
  EXPECT_EQ(nullptr, body->GetFace(5, &sense));
  // A number past the end also resets the sense, which was kSame from the call before.
  EXPECT_EQ(QvSense::kUnknown, sense);
  EXPECT_FALSE(body->IsSolid());

  // Two pieces may touch only where they have a vertex each.
  EXPECT_TRUE(body->IsManifold());
  // Makes a coedge of the first piece start at a vertex of the second, so that both pieces now
  // hang on one vertex, the single item reported below.
  body->GetFace(0)->Loops()[0]->CoEdges()[0]->SetStart(fourth->Loops()[0]->CoEdges()[0]->Start());
  QvSArray<QvCstPtr<QvTopoItem>> items;
  EXPECT_FALSE(body->IsManifold(&items));
  EXPECT_EQ(1u, items.GetSize());

  const QvPtr<QvTopoContext> context = body->TopoContext();
  body->SwapBrepData(*other);
  // `body` had two pieces and `other` one, and they have changed places.
  EXPECT_EQ(1u, body->NbConnexes());
  EXPECT_EQ(context, other->TopoContext());
  // The context goes along with the contents, and its list must now name `other` where it named
  // `body`.
  EXPECT_EQ(other, context->GetCountedObjectsWT()[0]);
}
