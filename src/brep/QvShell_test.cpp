/*
 * Checks a shell's answers on small bodies: whether it is closed, which edges join too many faces,
 * what owns an item and which coedges meet at a vertex. The tests build their bodies anew, then
 * take out faces or join coedges by hand. After such a change CheckIfClosed has to run before the
 * closed flag is read.
 */
#include "brep/QvShell.h"

#include <gtest/gtest.h>

#include "tests/support/Bodies.h"
#include "tests/support/FormulaShapes.h"

TEST(QvShell, IsClosedWhenEachEdgeHasAFaceOnBothSides) {
  const QvPtr<QvBrepData> box = MakeBox();
  const QvPtr<QvShell> shell = box->Connexes()[0]->Shells()[0];
  EXPECT_TRUE(box->IsSolid());
  const QvPtr<QvFace> lid = shell->Faces()[1];
  shell->RemoveFaceAt(1);  // its coedges are still there, but not in the shell
  shell->CheckIfClosed();
  EXPECT_FALSE(box->IsSolid());
  shell->AddFace(lid, QvSense::kSame);
  shell->CheckIfClosed();
  EXPECT_TRUE(shell->IsClosed());
}

TEST(QvShell, StaysClosedAtPoles) {
  // Half a ball, closed by a disk.  The edge along the pole has a single coedge.
  const struct {
    const char* what;
    double radiusAtTop;
    bool closed;
  } cases[] = {{"a pole", 0, true}, {"a hole", 0.01, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvBrepData> sheet =
        MakeBody({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}});
    const QvPtr<QvShell> shell = sheet->Connexes()[0]->Shells()[0];
    const QvPtr<QvFace> face = shell->Faces()[0];
    const double r = c.radiusAtTop;
    // u runs once round the axis, while the radius goes linearly from 1 at v = 0 to r at v = 1.
    // With r = 0 the whole side v = 1 falls on the point (0, 0, 1), and with r = 0.01 it is a
    // circle about 0.063 long.
    face->SetSurface(new FormulaSurface({{0, 0}, {1, 1}}, [r](const QvgVector2d& uv, int, int) {
      const double angle = uv.x * QvgMath::Pi2(), radius = 1 + uv.y * (r - 1);
      return QvgVector3d(radius * std::cos(angle), radius * std::sin(angle), uv.y);
    }));
    const QvSArray<QvPtr<QvCoEdge>>& sides = face->Loops()[0]->CoEdges();
    for (QvCoEdge* side : sides) side->Edge()->SetCurve(nullptr);
    // Sides 1 and 3 lie at u = 1 and u = 0, the same line in space, so they form a seam. The disk
    // takes side 0, and side 2 is left alone: its length decides the result.
    sides[1]->AddNeigh(sides[3]);
    const QvPtr<QvCoEdge> disk = new QvCoEdge;
    sides[0]->AddNeigh(disk);
    const QvPtr<QvFace> bottom = new QvFace;
    bottom->AddLoop(new QvLoop);
    bottom->Loops()[0]->AddCoEdge(disk);
    shell->AddFace(bottom, QvSense::kSame);
    shell->CheckIfClosed();
    EXPECT_EQ(c.closed, shell->IsClosed());
  }
}

TEST(QvShell, FindsEdgesThatJoinMoreThanTwoFaces) {
  const QvPtr<QvBrepData> fan = MakeBody(
      {{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {1, 0, 1}, {0, 1, 0}, {0, 1, 1}, {-1, 0, 0}, {-1, 0, 1}},
      {{0, 2, 3, 1}, {0, 4, 5, 1}, {0, 6, 7, 1}});
  const QvPtr<QvShell> shell = fan->Connexes()[0]->Shells()[0];
  QvSArray<QvTopoItem*> items;
  // The three faces share the edge between points 0 and 1, which gives three coedges. The outer
  // edges have one coedge each and are not reported.
  EXPECT_FALSE(shell->IsManifold(&items));
  EXPECT_EQ(3u, items.GetSize());
  QvSArray<QvCstPtr<QvTopoItem>> inBody;
  EXPECT_FALSE(fan->IsManifold(&inBody));
  EXPECT_EQ(3u, inBody.GetSize());
  shell->RemoveFaceAt(0);
  EXPECT_TRUE(shell->IsManifold());
  EXPECT_TRUE(fan->IsManifold());
}

TEST(QvShell, FindsWhatAnItemBelongsTo) {
  const QvPtr<QvBrepData> box = MakeBox(), other = MakeStrip(1);
  const QvPtr<QvConnex> connex = box->Connexes()[0];
  const QvPtr<QvShell> shell = connex->Shells()[0];
  const QvPtr<QvFace> face = shell->Faces()[4];
  const QvPtr<QvCoEdge> coEdge = face->Loops()[0]->CoEdges()[2];
  const struct {
    const char* what;
    unsigned int kind;
    const QvTopoItem* item;
    const QvTopoItem* owner;
    // Begins with the index of the shell in the connex. For the coedge, {0, 4, 0} is shell 0, face
    // 4, loop 0; its own index 2 in the loop is not part of it.
    std::vector<unsigned int> path;
  } cases[] = {
      {"the face of a coedge", kTypeFace, coEdge, face, {0, 4, 0}},
      {"the loop of a coedge", kTypeLoop, coEdge, face->Loops()[0], {0, 4, 0}},
      {"the shell of a face", kTypeShell, face, shell, {0, 4}},
      {"a coedge of a vertex",
       kTypeCoEdge,
       shell->Faces()[0]->Loops()[0]->CoEdges()[0]->Start(),
       shell->Faces()[0]->Loops()[0]->CoEdges()[0],
       {0, 0, 0, 0}},
      {"the connex itself", kTypeConnex, connex, connex, {}},
      {"a face from elsewhere", kTypeShell, other->GetFace(0), nullptr, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvTopoItem* owner = nullptr;
    QvTArray<unsigned int> path;
    connex->FindOwningElement(c.kind, *c.item, owner, &path);
    EXPECT_EQ(c.owner, owner);
    EXPECT_EQ(c.path, std::vector<unsigned int>(path.begin(), path.end()));
  }

  QvTArray<QvCoEdge*> incident;
  EXPECT_EQ(kStatusInvalidInput, shell->CollectIncidentCoEdge(nullptr, incident));
  EXPECT_EQ(kStatusOk, shell->CollectIncidentCoEdge(coEdge->Start(), incident));
  EXPECT_EQ(6u, incident.GetSize());  // three edges with two coedges each
}
