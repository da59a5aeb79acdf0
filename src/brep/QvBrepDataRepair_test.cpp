// What files leave open in a body, and copies of bodies.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "brep/QvBrepData.h"
#include "brep/QvBrepDataTools.h"
#include "brep/QvCheckConsistency.h"
#include "brep/QvWireBody.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tests/support/Bodies.h"
#include "tests/support/Random.h"

// GetFaces fills both arrays in step, so an index into the result is the number that GetFace
// takes. The numbers run on through the shells: with two boxes in one connex, the second shell
// starts at 6.
static QvTArray<QvSense> SensesOf(const QvBrepData& body) {
  QvSArray<QvPtr<QvFace>> faces;
  QvTArray<QvSense> senses;
  body.GetFaces(faces, &senses);
  return senses;
}

// Turns the surface's parameters round: the loop runs the other way, and so does the face.
static void TurnFace(QvShell& shell, int index) {
  const QvPtr<QvFace> face = shell.Faces()[index];
  // SetFaceAt gets the same face back, so this replaces just the sense. It has to go together with
  // the flip of the loop below: either one alone would make the face contradict its neighbours,
  // and the senses worked out from them would differ.
  shell.SetFaceAt(index, face, Opposite(shell.OrientationSurfaceWithShell()[index]));
  QvLoop& loop = *face->Loops()[0];
  loop.SetOrientationWithSurface(Opposite(loop.OrientationWithSurface()));
}

// Faces 2 and 3 are turned first, so that the right answer is a mixture and not one sense for the
// whole box. Then senses are wiped out and have to be found again from how neighbouring loops run.
TEST(QvShell, FindsTheSensesOfItsFaces) {
  const QvPtr<QvBrepData> box = MakeBox();
  const QvPtr<QvShell> shell = box->Connexes()[0]->Shells()[0];
  TurnFace(*shell, 2);
  TurnFace(*shell, 3);
  const QvTArray<QvSense> right = SensesOf(*box);
  const struct {
    const char* what;
    // The number of the one face that keeps a sense. With -1 no face matches, and the first face
    // is expected to come out as it was.
    int known;
    // Whether the told sense is the reverse of the right one. The whole shell must then follow it:
    // face 3 is told kSame where kOpposite was right, so face 0 has to end up as kOpposite.
    bool isInsideOut;
  } cases[] = {
      {"none is known", -1, false},
      {"that of the first face", 0, false},
      {"that of a later one, and the first has the other", 3, true},
      {"that of a later one, and the first has the same", 3, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvTArray<QvSense> expected = right;
    if (c.isInsideOut) std::transform(right.begin(), right.end(), expected.begin(), Opposite);
    for (int i = 0; i < 6; ++i) {
      // The face stays at its place and gets either the expected sense or none, which also clears
      // what the case before has left.
      shell->SetFaceAt(i, shell->Faces()[i], i == c.known ? expected[i] : QvSense::kUnknown);
    }
    EXPECT_EQ(kStatusOk, box->CalculateFacesOrientations());
    EXPECT_EQ(expected, SensesOf(*box));
  }
  // A face of which nothing can be told costs only itself.
  box->GetFace(4)->Loops()[0]->SetOrientationWithSurface(QvSense::kUnknown);
  // Face 0 keeps what the last case gave it. That case isn't inside out, so its sense is right[0],
  // and the others can be compared with `right`.
  for (int i = 1; i < 6; ++i) shell->SetFaceAt(i, shell->Faces()[i], QvSense::kUnknown);
  EXPECT_EQ(kStatusSevere, box->CalculateFacesOrientations());
  // Face 4 is left out, being the one whose loop has no sense. Those around it can still be
  // reached by way of other neighbours.
  for (const int i : {0, 1, 2, 3, 5}) EXPECT_EQ(right[i], SensesOf(*box)[i]);

  // Neither does it cost the next shell anything.
  const QvPtr<QvBrepData> other = MakeBox();
  const QvPtr<QvShell> next = other->Connexes()[0]->Shells()[0];
  TurnFace(*next, 2);
  for (int i = 1; i < 6; ++i) next->SetFaceAt(i, next->Faces()[i], QvSense::kUnknown);
  // The second shell goes into the same connex, so its faces get the numbers 6 to 11, and its one
  // known sense is that of number 6.
  box->Connexes()[0]->AddShell(next);
  // The first shell still has its loop without a sense and fails again. The body keeps that first
  // failure as its answer but goes on to the next shell.
  EXPECT_EQ(kStatusSevere, box->CalculateFacesOrientations());
  for (int i = 0; i < 6; ++i) {
    EXPECT_EQ(i == 2 ? QvSense::kOpposite : QvSense::kSame, SensesOf(*box)[6 + i]);
  }

  // Two pieces that don't touch: the second one keeps its own.
  const QvPtr<QvBrepData> strip = MakeStrip(2);
  const QvPtr<QvShell> both = strip->Connexes()[0]->Shells()[0];
  // This face has no edge in common with the strip, so nothing can be passed on to it from there.
  // It gets the number 2, after the two of the strip.
  both->AddFace(MakeStrip(1)->GetFace(0), QvSense::kOpposite);
  EXPECT_EQ(kStatusOk, strip->CalculateFacesOrientations());
  EXPECT_EQ(QvSense::kOpposite, SensesOf(*strip)[2]);
}

// A ring of five faces that makes half a turn on its way round. Whatever sense the first face
// gets, going round once asks for the opposite one, so no choice fits and the answer has to be a
// failure.
TEST(QvShell, HasNoSensesWhenItIsTwisted) {
  std::vector<QvgVector3d> points;
  for (int i = 0; i < 5; ++i) {
    // The tilt grows half as fast as the turn: 36 degrees for 72. After the full circle it is 180
    // degrees, where the two sides have changed places. That is why the last face ends with 1 and
    // 0 and not with 0 and 1.
    const double turn = i * QvgMath::Pi2() / 5, tilt = turn / 2;
    for (const double side : {-1.0, 1.0}) {
      const double r = 5 + side * std::cos(tilt);
      // Two points for each step: 2 * i is the side at -1, and 2 * i + 1 the one at +1. The corner
      // numbers of the faces rely on this order.
      points.push_back({r * std::cos(turn), r * std::sin(turn), side * std::sin(tilt)});
    }
  }
  const auto face = [](int a, int b, int c, int d) { return std::array<int, 4>{a, b, c, d}; };
  const QvPtr<QvBrepData> twisted = MakeBody(
      points,
      {face(0, 2, 3, 1), face(2, 4, 5, 3), face(4, 6, 7, 5), face(6, 8, 9, 7), face(8, 1, 0, 9)});
  EXPECT_EQ(kStatusSevere, twisted->CalculateFacesOrientations());
}

// Uses of the same edges that name no neighbour.
static void ForgetNeighbours(QvBrepData& body) {
  QvSArray<QvPtr<QvFace>> faces;
  body.GetFaces(faces);
  for (const QvPtr<QvFace>& face : faces) {
    // The loop is built anew from fresh coedges, instead of clearing the old ones. All that
    // describes the use of the edge is carried over except the neighbour.
    const QvPtr<QvLoop> old = face->Loops()[0], loop = new QvLoop(old->OrientationWithSurface());
    for (const QvPtr<QvCoEdge>& use : old->CoEdges()) {
      const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
      // The edge object itself is shared with the old use. Two sides can then still be recognised
      // as belonging together, since they are matched by the address of their edge.
      coEdge->SetEdge(use->Edge());
      coEdge->SetCurveUV(use->CurveUV());
      coEdge->SetOrientationWithLoop(use->OrientationWithLoop());
      coEdge->SetOrientationUVWithLoop(use->OrientationUVWithLoop());
      loop->AddCoEdge(coEdge);
    }
    // Just the loop at 0 is replaced, which is enough for faces with a single outline.
    face->SetLoopAt(0, loop);
  }
}

// Takes the vertices off a box but for one, and has them made again from the ends of the curves.
// The second round does so without named neighbours, where the sides of an edge must first be
// matched by the edge they share.
TEST(QvShell, MakesMissingVertices) {
  for (const bool areNeighboursNamed : {true, false}) {
    SCOPED_TRACE(areNeighboursNamed);
    const QvPtr<QvBrepData> box = MakeBox();
    if (!areNeighboursNamed) ForgetNeighbours(*box);
    QvSArray<QvPtr<QvVertex>> before, after;
    box->GetVertices(before);
    QvSArray<QvPtr<QvEdge>> edges;
    box->GetEdges(edges);
    const QvPtr<QvVertex> kept = new QvMultipleVertex;
    // The place has to be read before the loop below takes the start away from this edge.
    kept->Positions().Add(edges[0]->Start()->Point3d());
    for (const QvPtr<QvEdge>& edge : edges) {
      // One vertex is told and the rest are missing, so the told one has to be passed on to the
      // other edges at its corner instead of getting a rival there.
      edge->SetStart(edge == edges[0] ? kept : nullptr);
      edge->SetEnd(nullptr);
    }
    // One edge has only its UV curves.
    edges[5]->SetCurve(nullptr);
    // Another one has a wrong one on one side: it would move both corners for all faces there.
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    box->GetCoEdges(coEdges);
    // Finds the first of the two uses of this edge. The other one keeps its own UV curve, so there
    // is a right answer left to compare with.
    const auto wrong = std::find_if(coEdges.begin(), coEdges.end(), [&](const auto& coEdge) {
      return coEdge->Edge() == edges[11];
    });
    (*wrong)->SetCurveUV((*wrong)->GetNextInLoop()->CurveUV());
    EXPECT_EQ(kStatusOk, box->CalculateAllVertices());
    box->GetVertices(after);
    // A box has 8 corners. More would mean that edges at a corner got different vertices, fewer
    // that corners ran together.
    ASSERT_EQ(8u, after.GetSize());
    // The told vertex itself must be in use, not a new one at its place.
    EXPECT_GE(after.FindElement(kept), 0);
    for (const QvPtr<QvVertex>& vertex : before) {
      double nearest = 1;
      for (const QvPtr<QvVertex>& made : after) {
        nearest = std::min(nearest, made->Point3d().Distance(vertex->Point3d()));
      }
      // So narrow a limit shows that the wrong UV curve has added nothing: its end lies at another
      // corner and would pull the mean of the positions away.
      EXPECT_LT(nearest, 1e-12);
    }
    // Three edges with two coedges each, and each of these adds the ends of both its curves.  What
    // was told stays where it is.
    for (const QvPtr<QvVertex>& made : after) {
      const unsigned int count = made->Positions().GetSize();
      // Three edges, two coedges and two curves make 12 positions. At the corners of the edge
      // without a 3D curve two of them are missing, which leaves 10.
      EXPECT_TRUE(made == kept ? count == 1 : count >= 10) << count;
    }
    // Now the shell is known to be closed, too.
    box->Connexes()[0]->Shells()[0]->CheckIfClosed();
    // This holds in the second round too, because CalculateAllVertices has made the sides of each
    // edge neighbours before it looked for vertices.
    EXPECT_TRUE(box->IsSolid());
  }

  const QvPtr<QvBrepData> box = MakeBox();
  QvSArray<QvPtr<QvEdge>> edges;
  box->GetEdges(edges);
  edges[0]->SetStart(nullptr);
  edges[0]->SetEnd(nullptr);
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  box->GetCoEdges(coEdges);
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) coEdge->SetOrientationUVWithLoop(QvSense::kUnknown);
  // The failure tells of the unknown senses, but it doesn't end the work: the body goes on to
  // share vertices after a connex has failed, and the edge must have an end afterwards.
  EXPECT_EQ(kStatusCoedgeOrientation, box->CalculateAllVertices());
  EXPECT_TRUE(edges[0]->End());
}

// A plate as thin as the tolerance, each of whose edges has two vertices of its own.
TEST(QvBrepData, EdgesThatMeetShareTheirVertices) {
  // With a plate this thin, the corners above and below each other are as close as ends that
  // should be joined. Distance alone can't tell them apart; what counts is that two ends follow
  // each other in a loop.
  constexpr double kTolerance = 0.001;
  const struct {
    const char* what;
    double apart;
    // A box has 12 edges with two ends each, so 24 vertices if none are joined, and 8 if the three
    // ends at each corner become one.
    unsigned int vertices;
  } cases[] = {
      {"at the same place they are one", 0.0, 8},
      {"beside each other they become one", 0.9 * kTolerance, 8},
      {"far from each other they are none", 100.0 * kTolerance, 24},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvBrepData> plate = MakeBox({0, 0, 0}, {3, 2, kTolerance});
    // The joining takes its reach from the body's tolerance. Two ends without a tolerance of their
    // own may be 2 * 0.001 apart; those of the second case are at most 1.8 * 0.001 apart.
    plate->TopoContext()->SetTolerance(kTolerance);
    QvSArray<QvPtr<QvEdge>> edges;
    plate->GetEdges(edges);
    QvSArray<QvPtr<QvVertex>> before, after;
    double turn = 0.0;
    const auto beside = [&](const QvPtr<QvVertex>& vertex) {
      // One radian further with each call, so that the ends at a corner are shifted in different
      // directions. The shift stays in the plane of the plate and leaves its thickness alone.
      turn += 1.0;
      const QvgVector3d way(c.apart * std::cos(turn), c.apart * std::sin(turn), 0.0);
      return new QvUniqueVertex(vertex->Point3d() + way, 0.0);
    };
    for (const QvPtr<QvEdge>& edge : edges) {
      // Kept before SetStart puts another vertex in its place, since the distance is measured from
      // the original corner.
      before.Add(edge->Start());
      edge->SetStart(beside(edge->Start()));
      edge->SetEnd(beside(edge->End()));
    }
    EXPECT_EQ(kStatusOk, plate->CalculateAllVertices());
    plate->GetVertices(after);
    EXPECT_EQ(c.vertices, after.GetSize());
    for (unsigned int i = 0; i < edges.GetSize(); ++i) {
      // The short edges across the plate are no longer than the tolerance, and still must not
      // shrink to a single vertex.
      EXPECT_NE(edges[i]->Start(), edges[i]->End());
      // A joined corner lies at the mean of its ends. These are all `apart` away from the true
      // corner, so their mean can't be farther; the factor leaves room for rounding.
      EXPECT_LE(edges[i]->Start()->Point3d().Distance(before[i]->Point3d()), 1.001 * c.apart);
    }
  }
}

// Rounded numbers leave no curve of a tiny edge, and its file may tell no vertices.
TEST(QvBrepData, AnEdgeWithoutCurvesEndsWhereThoseBesideItDo) {
  const QvPtr<QvBrepData> box = MakeBox();
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  box->GetCoEdges(coEdges);
  const QvPtr<QvEdge> edge = coEdges[0]->Edge();
  // Held here, so that they can be compared after the edge has let go of them.
  const QvPtr<QvVertex> start = edge->Start(), end = edge->End();
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
    // Both sides must lose their UV curve. One that stayed would still tell where the edge ends.
    if (coEdge->Edge() == edge) coEdge->SetCurveUV(nullptr);
  }
  edge->SetCurve(nullptr);
  edge->SetStart(nullptr);
  edge->SetEnd(nullptr);
  EXPECT_EQ(kStatusOk, box->CalculateAllVertices());
  // Compared as objects, not by place: the edge has to take over the very vertices of the edges
  // before and after it in the loop.
  EXPECT_EQ(start, edge->Start());
  EXPECT_EQ(end, edge->End());
}

// As many faces about one corner, numbered against the way in which the search turns.
TEST(QvShell, MakesOneVertexForVeryManyFaces) {
  // A fan of triangles, linked one to the next, whose common corner is the start of the curve.
  constexpr int kCount = 20000;  // quadratic work would take minutes
  QvPtr<QvCoEdge> last;
  QvPtr<QvgBSplineCurve> curve;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0, 0, 0}, {1, 0, 0}, 3, QvOut(curve)));
  std::vector<QvPtr<QvFace>> faces;
  for (int i = 0; i < kCount; ++i) {
    const QvPtr<QvCoEdge> out = new QvCoEdge, rim = new QvCoEdge, back = new QvCoEdge;
    out->SetOrientationWithLoop(QvSense::kSame);
    rim->SetOrientationWithLoop(QvSense::kSame);
    // The curve runs away from the corner, so the way back goes against it. Thus the start of
    // `back` is the corner, as is the start of `out`.
    back->SetOrientationWithLoop(QvSense::kOpposite);
    // From the second face on, `out` is given no edge here. It is linked to the `back` of the face
    // before, which already has one by then.
    if (last) last->AddNeigh(out);
    if (!last) out->SetEdge(new QvEdge(nullptr, nullptr, curve, QvgInterval(), 0));
    rim->SetEdge(new QvEdge);
    back->SetEdge(new QvEdge(nullptr, nullptr, curve, QvgInterval(), 0));
    last = back;
    faces.push_back(new QvFace);
    faces.back()->AddLoop(new QvLoop(QvSense::kSame));
    for (const QvPtr<QvCoEdge>& coEdge : {out, rim, back}) {
      faces.back()->Loops()[0]->AddCoEdge(coEdge);
    }
  }
  // The faces are listed once along the chain of neighbours and once against it. A search that
  // depends on their order would show it in one of the two.
  for (const bool isBackwards : {false, true}) {
    const QvPtr<QvShell> shell = new QvShell(/*closed=*/false);
    for (int i = 0; i < kCount; ++i) {
      shell->AddFace(faces[isBackwards ? kCount - 1 - i : i], QvSense::kSame);
    }
    const QvPtr<QvTopoContext> context = new QvTopoContext;
    // Called on the shell itself, without a body, so the links have to come from the AddNeigh
    // calls above.
    ASSERT_EQ(kStatusOk, shell->CalculateAllVertices(*context));
    const QvPtr<QvVertex> corner = faces[0]->Loops()[0]->CoEdges()[0]->Start();
    for (const QvPtr<QvFace>& face : faces) {
      ASSERT_EQ(corner, face->Loops()[0]->CoEdges()[0]->Start());
    }
    // The faces are used again in the second round, which would have nothing to do if the vertices
    // of the first one stayed.
    for (const QvPtr<QvFace>& face : faces) {
      for (const QvPtr<QvCoEdge>& coEdge : face->Loops()[0]->CoEdges()) {
        coEdge->SetStart(nullptr);
        coEdge->SetEnd(nullptr);
      }
    }
  }
}

TEST(QvBrepData, LetsVerticesCoverTheEndsOfTheirCurves) {
  const QvPtr<QvBrepData> box = MakeBox();
  QvSArray<QvPtr<QvVertex>> vertices;
  box->GetVertices(vertices);
  // Nothing has been moved yet, so no vertex has to grow, and the answer isn't kStatusUpdate.
  EXPECT_EQ(kStatusOk, box->UpdateTolerance());
  double gap = 0.01;
  for (const QvPtr<QvVertex>& vertex : vertices) {
    auto* unique = QvCast<QvUniqueVertex>(vertex.Value());
    unique->SetPoint3d(unique->Point3d() + QvgVector3d(0, gap, 0));
    // The gaps grow from 0.01 by way of 0.018 and 0.0324 up to about 0.61, so small and large
    // misses are covered in one run.
    gap *= 1.8;
  }
  const QvPtr<QvMultipleVertex> multiple = new QvMultipleVertex;
  // The place is well away from the corner that it stands for, so this vertex has to grow as well.
  // It replaces the last vertex in the edges that start or end there.
  multiple->Positions().Add({0.3, 0, 0});
  QvSArray<QvPtr<QvEdge>> edges;
  box->GetEdges(edges);
  for (const QvPtr<QvEdge>& edge : edges) {
    if (edge->Start() == vertices[7]) edge->SetStart(multiple);
    if (edge->End() == vertices[7]) edge->SetEnd(multiple);
  }

  EXPECT_EQ(kStatusUpdate, box->UpdateTolerance());
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  box->GetCoEdges(coEdges);
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
    QvgVector3d start, end;
    ASSERT_EQ(kStatusOk, coEdge->EvaluateEndsC3d(start, end));
    // Measured from where the vertex is now, which matters for the one with several positions: it
    // may have moved in the course of the passes.
    EXPECT_LE(start.Distance(coEdge->Start()->Point3d()), coEdge->Start()->GetTolerance());
    EXPECT_LE(end.Distance(coEdge->End()->Point3d()), coEdge->End()->GetTolerance());
  }
  // The curves still end at the old corner, 0.01 away from the moved vertex, and 0.001 is added to
  // that.
  EXPECT_NEAR(0.011, vertices[0]->GetTolerance(), 1e-9);
  // A second run must find nothing left to do. Otherwise tolerances would grow each time a body is
  // updated.
  EXPECT_EQ(kStatusOk, box->UpdateTolerance());
}

// The 3D curve misses by 0.01 and the UV curve by 0.002.
TEST(QvCoEdge, NeverShrinksATolerance) {
  const QvPtr<QvBrepData> sheet = MakeStrip(1);
  const QvPtr<QvCoEdge> coEdge = sheet->GetFace(0)->Loops()[0]->CoEdges()[0];
  QvgBSplineCurve* line = nullptr;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0.01, 0, 0}, {1, 0, 0}, 3, line));
  coEdge->Edge()->SetCurve(line);
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0.002, 0, 0}, {1, 0, 0}, 2, line));
  coEdge->SetCurveUV(line);
  EXPECT_EQ(kStatusUpdate, coEdge->UpdateTolerance(0.001));
  // The larger miss decides: 0.01 + 0.001. The UV curve alone would ask for 0.003, which must not
  // replace it.
  EXPECT_NEAR(0.011, coEdge->Start()->GetTolerance(), 1e-12);
  EXPECT_EQ(kStatusOk, coEdge->UpdateTolerance(0.001));
}

// The coedge of the first face that lies on the edge to the second one.
static QvPtr<QvCoEdge> SharedCoEdge(const QvBrepData& body) {
  for (const QvPtr<QvCoEdge>& coEdge : body.GetFace(0)->Loops()[0]->CoEdges()) {
    // In a strip of two faces one coedge of the first face has a neighbour. A body without
    // neighbours yields null, which the callers don't expect.
    if (coEdge->GetNeigh()) return coEdge;
  }
  return nullptr;
}

static void Turn(QvCoEdge& coEdge) {
  // Only the sense in the loop changes. The UV curve and the neighbour stay as they were, and so
  // contradict it.
  coEdge.SetOrientationWithLoop(Opposite(coEdge.OrientationWithLoop()));
}

static void MoveStart(QvCoEdge& coEdge) {
  // The vertex leaves the ends of both curves at once, so neither of them can be dropped in favour
  // of the other. The cast needs a vertex with a single place.
  QvCast<QvUniqueVertex>(coEdge.Start().Value())->SetPoint3d({1, 7, 0});
}

static void MoveCurve(QvCoEdge& coEdge) {
  QvgBSplineCurve* line = nullptr;
  // Just the 3D curve is replaced; the vertices and the UV curve still agree with each other. A
  // failing ASSERT leaves this helper, not the test that called it.
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({7, 7, 0}, {1, 7, 0}, 3, line));
  coEdge.Edge()->SetCurve(line);
}

TEST(QvCoEdge, IsComparedWithItsNeighbourItsVerticesAndItsCurves) {
  const struct {
    const char* what;
    void (*damage)(QvCoEdge&);
    int flags;
    enum_QvStatus status;
    // What must be left after the call. Rows that don't name these expect both curves to stay.
    bool keepsCurve = true, keepsUVCurve = true;
  } cases[] = {
      {"all is well", [](QvCoEdge&) {}, kRepair | kCheckDirection, kStatusOk},
      {"the wrong way", Turn, kCheckOnly | kCheckDirection, kStatusCoedgeOrientation},
      {"the wrong way along an open edge", Turn, kRepair | kCheckDirection,
       kStatusCoedgeOrientation},
      {"a direction that nobody asks for", Turn, kCheckOnly, kStatusOk},
      {"a vertex is missing", [](QvCoEdge& c) { c.SetEnd(nullptr); }, kRepair,
       kStatusVerticesMissing},
      {"and may be", [](QvCoEdge& c) { c.SetEnd(nullptr); }, kRepair | kVerticesMayMiss, kStatusOk},
      {"no edge", [](QvCoEdge& c) { c.RemoveEdge(); }, kRepair, kStatusNullPointer},
      {"both curves miss", MoveStart, kRepair, kStatusWrongTolerances},
      {"before the curves are looked at", MoveStart, kCheckOnly, kStatusOk},
      {"the 3D curve misses", MoveCurve, kRepair, kStatusOk, false, true},
      {"the 3D curve misses, and stays", MoveCurve, 0, kStatusOk},
      {"the 3D curve misses, and the next face needs it",
       [](QvCoEdge& c) {
         MoveCurve(c);
         // The neighbour now depends on the 3D curve that misses. It can't be dropped then, so the
         // call fails and the curve stays.
         c.GetNeigh()->SetCurveUV(nullptr);
       },
       kRepair, kStatusWrongTolerances},
      {"the UV curve misses", [](QvCoEdge& c) { c.SetCurveUV(c.GetNextInLoop()->CurveUV()); },
       kRepair, kStatusOk, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A new strip for each case, since both the damage and the repair change it.
    const QvPtr<QvBrepData> strip = MakeStrip(2);
    const QvPtr<QvCoEdge> coEdge = SharedCoEdge(*strip);
    // Held apart from the coedge, because one case removes the edge from it and its curve is still
    // looked at below.
    const QvPtr<QvEdge> edge = coEdge->Edge();
    c.damage(*coEdge);
    QvSArray<QvCheckConsistencyOutputData> reports;
    // An entry that is there beforehand shows that reports are appended. A failure makes it two,
    // and success leaves the one.
    reports.Add({});
    EXPECT_EQ(c.status,
              coEdge->CheckConsistency(*strip->TopoContext(), strip->Connexes()[0]->Shells()[0],
                                       nullptr, static_cast<unsigned char>(c.flags), &reports));
    EXPECT_EQ(QvFailed(c.status) ? 2u : 1u, reports.GetSize());
    EXPECT_EQ(c.keepsCurve, edge->Curve() != nullptr);
    EXPECT_EQ(c.keepsUVCurve, coEdge->CurveUV() != nullptr);
  }

  const QvPtr<QvBrepData> strip = MakeStrip(2);
  // The next coedge in the loop lies on the rim of the strip and has no neighbour, which is an
  // error as soon as the flag demands one.
  const QvPtr<QvCoEdge> lonely = SharedCoEdge(*strip)->GetNextInLoop();
  EXPECT_EQ(kStatusSevere,
            lonely->CheckConsistency(*strip->TopoContext(), strip->Connexes()[0]->Shells()[0],
                                     nullptr, kCheckDirection | kEachNeedsNeighbour));
}

TEST(QvCoEdge, IsTurnedRoundOnAnEdgeThatIsClosedWithinItsTolerance) {
  // The vertices reach 0.001 and 0.002. An edge of 0.0015 lies within the larger of these; one of
  // 0.004 is longer than both together.
  for (const double length : {0.0015, 0.004}) {
    SCOPED_TRACE(length);
    const QvPtr<QvBrepData> strip =
        MakeBody({{0, 0, 0}, {0, 1, 0}, {1, 0, 0}, {1, length, 0}, {2, 0, 0}, {2, 1, 0}},
                 {{0, 2, 3, 1}, {2, 4, 5, 3}});
    const QvPtr<QvCoEdge> coEdge = SharedCoEdge(*strip);
    QvCast<QvUniqueVertex>(coEdge->Start().Value())->SetTolerance(0.001);
    QvCast<QvUniqueVertex>(coEdge->End().Value())->SetTolerance(0.002);
    Turn(*coEdge);
    // Remembered after the turn, to tell whether the repair has turned the coedge back.
    const QvSense turned = coEdge->OrientationWithLoop();
    const enum_QvStatus status =
        coEdge->CheckConsistency(*strip->TopoContext(), strip->Connexes()[0]->Shells()[0], nullptr,
                                 kRepair | kCheckDirection);
    QvSArray<QvPtr<QvVertex>> vertices;
    strip->GetVertices(vertices);
    // The long edge has a real direction, so the wrong sense is reported and its two vertices stay
    // apart.
    if (length > 0.002) {
      EXPECT_EQ(kStatusCoedgeOrientation, status);
      EXPECT_EQ(6u, vertices.GetSize());
      continue;
    }
    EXPECT_EQ(kStatusOk, status);
    EXPECT_EQ(Opposite(turned), coEdge->OrientationWithLoop());
    // With both ends in one vertex the edge is closed, and the strip has 5 vertices instead of 6.
    EXPECT_EQ(coEdge->Start(), coEdge->End());
    EXPECT_EQ(5u, vertices.GetSize());
    // The vertex that stays must cover the one that it replaces: 0.0015 to get there, and 0.002
    // that the other one reached.
    EXPECT_NEAR(0.0035, coEdge->Start()->GetTolerance(), 1e-12);
  }
}

// ---- Copies ------------------------------------------------------------------------------------

// All objects of the faces, with their geometry.
static std::set<const QvgCountedObject*> PartsOf(const QvSArray<QvPtr<QvFace>>& faces,
                                                 bool withSurfaces) {
  // A set, so that a part shared by several others counts once. The pointers keep nothing alive
  // and serve for comparison by address.
  std::set<const QvgCountedObject*> parts;
  for (const QvPtr<QvFace>& face : faces) {
    parts.insert(face);
    if (withSurfaces) parts.insert(face->Surface());
    for (const QvPtr<QvLoop>& loop : face->Loops()) {
      parts.insert(loop);
      for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
        parts.insert({coEdge, coEdge->CurveUV(), coEdge->Edge(), coEdge->Curve3d(), coEdge->Start(),
                      coEdge->End()});
      }
    }
  }
  // Missing curves and vertices come in as null. Left in, it would count as a part and look like
  // something that two bodies have in common.
  parts.erase(nullptr);
  return parts;
}

static bool HaveCommonParts(const std::set<const QvgCountedObject*>& a,
                            const std::set<const QvgCountedObject*>& b) {
  return std::any_of(a.begin(), a.end(), [&](const auto* part) { return b.count(part) > 0; });
}

TEST(QvFace, IsCopiedWithAllItsParts) {
  const QvPtr<QvBrepData> box = MakeBox();
  const QvPtr<QvFace> face = box->GetFace(1);
  face->SetNameVal(L"lid");
  QvPtr<QvFace> copy;
  ASSERT_EQ(kStatusOk, face->Copy(QvOut(copy)));
  QvSArray<QvPtr<QvFace>> all, copies;
  box->GetFaces(all);
  copies.Add(copy);
  const auto parts = PartsOf(copies, /*withSurfaces=*/true);
  // The face, its surface and its loop, then four times a coedge, its UV curve, its edge and the
  // 3D curve, then 4 vertices: 23. With two vertices for each edge it would be 27.
  EXPECT_EQ(1u + 1 + 1 + 4 * 4 + 4, parts.size());  // the vertices are shared in the copy too
  EXPECT_FALSE(HaveCommonParts(parts, PartsOf(all, true)));
  EXPECT_STREQ(L"lid", copy->NameVal());
  EXPECT_TRUE(copy->GetInternalUVDomain().IsValid());
  // The face across the edge isn't copied, so a neighbour here could only be one of the original
  // body.
  EXPECT_EQ(nullptr, copy->Loops()[0]->CoEdges()[0]->GetNeigh());

  copy->Loops()[0]->CoEdges()[0]->Edge()->SetCurve(nullptr);
  copy->SetUVDomain({{0, 0}, {0.5, 0.5}});
  copy = nullptr;
  // Lets go of the last reference to the copy. After the changes above and its end, the original
  // must still have its curves and its links.
  copies.SetDataSize(0);
  box->Connexes()[0]->Shells()[0]->CheckIfClosed();
  EXPECT_TRUE(box->IsSolid());
  EXPECT_TRUE(face->HasAll3DTrimBoundary());
}

TEST(QvBrepData, IsCopiedButForItsSurfaces) {
  const QvPtr<QvBrepData> box = MakeBox();
  box->SetBoundingBox(QvBody::kGivenBox, {{0, 0, 0}, {3, 2, 1}});
  QvPtr<QvBrepData> copy;
  ASSERT_EQ(kStatusOk, box->Copy(QvOut(copy)));
  QvSArray<QvPtr<QvFace>> all, copies;
  box->GetFaces(all);
  copy->GetFaces(copies);
  const auto parts = PartsOf(copies, /*withSurfaces=*/false);
  // The same number of parts means that what was shared is shared in the copy, too. An edge copied
  // once for each of its faces would raise it.
  EXPECT_EQ(PartsOf(all, false).size(), parts.size());
  EXPECT_FALSE(HaveCommonParts(parts, PartsOf(all, false)));
  EXPECT_EQ(all[3]->Surface(), copies[3]->Surface());
  EXPECT_NE(box->TopoContext(), copy->TopoContext());
  EXPECT_EQ(QvBody::kGivenBox, copy->BoundingBoxKind());
  copy->Connexes()[0]->Shells()[0]->CheckIfClosed();
  // The copied coedges have to be linked to each other for this; links into the original would not
  // pass the comparison above unless these were copied as well.
  EXPECT_TRUE(copy->IsSolid());
  EXPECT_TRUE(copy->IsManifold());
}

TEST(QvWireBody, IsCopiedWithItsCurves) {
  const QvPtr<QvWireBody> body = new QvWireBody;
  QvPtr<QvgBSplineCurve> line;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0, 0, 0}, {1, 0, 0}, 3, QvOut(line)));
  body->AddWireEdge(new QvWireEdge(line, {0, 0.5}));
  // Both edges use one curve, with different intervals.
  body->AddWireEdge(new QvWireEdge(line, {0.5, 1}));
  QvPtr<QvWireBody> copy;
  ASSERT_EQ(kStatusOk, body->Copy(QvOut(copy)));
  EXPECT_NE(line, copy->WireEdges()[0]->Curve());
  // The curve is copied once and used twice, as in the original. The intervals belong to the edges
  // and must not be mixed up.
  EXPECT_EQ(copy->WireEdges()[0]->Curve(), copy->WireEdges()[1]->Curve());
  EXPECT_EQ(0.5, copy->WireEdges()[1]->GetInterval().Min());

  const QvPtr<QvSingleWireBody> single = new QvSingleWireBody;
  QvPtr<QvSingleWireBody> singleCopy;
  ASSERT_EQ(kStatusOk, single->Copy(QvOut(singleCopy)));
  // A body without an edge is copied as such, without a failure.
  EXPECT_FALSE(singleCopy->WireEdge());
  single->SetWireEdge(body->WireEdges()[0]);
  ASSERT_EQ(kStatusOk, single->Copy(QvOut(singleCopy)));
  EXPECT_NE(line, singleCopy->WireEdge()->Curve());
}

// ---- Damaged bodies ----------------------------------------------------------------------------

// One thing that a damaged file may do to a coedge.
static void Damage(Random& random, const QvSArray<QvPtr<QvCoEdge>>& coEdges) {
  const int last = static_cast<int>(coEdges.GetSize()) - 1;
  const QvPtr<QvCoEdge> coEdge = coEdges[random.Whole(0, last)];
  // May be the same coedge as the first one, so it can also become its own neighbour or be listed
  // twice in its loop.
  const QvPtr<QvCoEdge> other = coEdges[random.Whole(0, last)];
  // Nothing, far too large, no number at all, far too small, and an ordinary one. It serves both
  // as a coordinate and as a tolerance.
  const double odd[] = {0, 1e300, NAN, 1e-300, 5};
  const double number = odd[random.Whole(0, 4)];
  switch (random.Whole(0, 13)) {
    case 0: return coEdge->SetStart(nullptr);
    case 1: return coEdge->SetEnd(other->Start());
    case 2: return coEdge->SetStart(new QvUniqueVertex({number, 0, 0}, number));
    case 3: return coEdge->SetStart(new QvMultipleVertex);
    case 4: return coEdge->SetCurveUV(nullptr);
    case 5: return coEdge->SetCurveUV(other->CurveUV());
    case 6: return coEdge->RemoveEdge();
    case 7: return static_cast<void>(coEdge->SetEdge(other->Edge()));
    case 8: return coEdge->AddNeigh(other);
    case 9: return coEdge->SetOrientationWithLoop(QvSenseFromFile(random.Whole(0, 2)));
    case 10: return coEdge->SetOrientationUVWithLoop(QvSenseFromFile(random.Whole(0, 2)));
    case 11: return static_cast<void>(coEdge->GetOwningLoop()->AddCoEdge(other));
    case 12:
      return coEdge->GetOwningLoop()->SetOrientationWithSurface(
          QvSenseFromFile(random.Whole(0, 2)));
    default:
      // Case 13. An earlier round may have removed the edge, and then there is nothing to change.
      if (coEdge->Edge()) coEdge->Edge()->SetCurve(random.Whole(0, 1) ? other->Curve3d() : nullptr);
  }
}

// The statuses are ignored on purpose: damaged bodies may fail. What counts is that the calls come
// to an end without a crash, also when one works on what another has left half done.
TEST(QvBrepData, OutlivesAnyDamage) {
  constexpr int kBodies = 300;
  Random random;
  for (int i = 0; i < kBodies; ++i) {
    SCOPED_TRACE(i);
    const QvPtr<QvBrepData> body = i % 2 ? MakeBox() : MakeStrip(4);
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    QvSArray<QvPtr<QvFace>> faces;
    // Gathered before the damage, so these references keep coedges alive and within reach whatever
    // becomes of the loops.
    body->GetCoEdges(coEdges);
    body->GetFaces(faces);
    // One to eight kinds of damage add up in a body, so that they also meet in combination.
    for (int k = random.Whole(1, 8); k > 0; --k) Damage(random, coEdges);
    if (i % 7 == 0) faces[1]->SetSurface(nullptr);
    // A domain without width in its first direction, where a division by that width would go
    // wrong.
    if (i % 11 == 0) faces[2]->SetUVDomain({{0, 0}, {0, 1}});
    body->CalculateAllVertices();
    body->CalculateFacesOrientations();
    body->UpdateTolerance();
    body->Connexes()[0]->Shells()[0]->CheckIfClosed();
    body->IsManifold();
    for (const QvPtr<QvFace>& face : faces) {
      face->ShrinkGeometry(*body->TopoContext(), /*exact=*/false);
      // A face with a surface must be left with a usable domain, whatever happened to its loops.
      EXPECT_TRUE(face->GetUVDomain().IsValid() || !face->Surface());
    }
    QvPtr<QvBrepData> copy;
    // The copy may fail and isn't looked at. It is released at the end of the round, which tests
    // taking such a body apart.
    body->Copy(QvOut(copy));
    QvSArray<QvPtr<QvCoEdge>> around;
    QvTArray<bool> isAtEnd;
    QvBrepDataTools::GetCoEdgesTouchingAnEdgeExtrema(coEdges[0], true, around, isAtEnd);
  }
}
