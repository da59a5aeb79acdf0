/*
 * Checks how positions that refer to another markup find their point, and how markups and leaders
 * hold and copy them. The helpers build the pieces: a point with a plane and a fixed offset, a
 * link to a target, a drawing with or without a text, and a plane. The position tests join these
 * into a markup with an attachment and a drawing, and then ask for plane, offset and point. The
 * order of the questions counts, because Position2d stores the place in the plane and Position3d
 * answers from it afterwards.
 */
#include "markup/QvMarkupPosition.h"

#include <gtest/gtest.h>

#include "foundation/QvMatrix.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/core/QvgAdditionalData.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLeader.h"
#include "markup/QvMarkupLinkedItem.h"
#include "markup/QvMarkupTessBuilder.h"
#include "prc/model/QvPointSet.h"
#include "tests/support/TestSession.h"

namespace {

// A point that lies above a plane, if it has one.
struct PointAbovePlane : QvMarkupPosition3d {
  PointAbovePlane(const QvgVector3d& point, const QvPtr<QvgPlane>& itsPlane) : plane(itsPlane) {
    Position() = point;
  }
  // Without this a copy would be a plain QvMarkupPosition3d, with neither plane nor offset.
  QvMarkupPosition* Clone() const override { return new PointAbovePlane(*this); }
  const QvgSurface* Plane() const override { return plane; }
  // Fixed, whatever the real height of the point, so that a test can tell the attached point from
  // one rebuilt out of plane and offset.
  double OffSet() const override { return 5; }

  QvPtr<QvgPlane> plane;
};

// The caller must hold the result or hand it on. A null target still gives a link, one that leads
// nowhere.
QvMarkupPositionReference* ReferTo(QvStep* target) {
  auto* position = new QvMarkupPositionReference;
  position->Reference() = new QvMarkupLinkedItem(target, nullptr);
  return position;
}

QvPtr<QvMarkupTessData> Drawing(bool withText) {
  const QvPtr<QvMarkupTessData> drawing = new QvMarkupTessData;
  QvMarkupTessBuilder builder(*drawing);
  builder.BeginMatrixMode(QvMatrix());
  // Without a text the drawing still counts for IsInitialised, but EvaluateTextBox fails on it,
  // and so does Position3d on a plane.
  if (withText) builder.BeginText(L"M8", {1, 1});
  builder.EndMatrixMode();
  return drawing;
}

QvPtr<QvgPlane> PlaneAt(const QvgAxis2Placement& place) {
  QvPtr<QvgPlane> plane;
  QvgPlane::Create(place, QvOut(plane));
  return plane;
}

}  // namespace

TEST(QvMarkupPositionReference, IsWhereTheOtherMarkupIsAttached) {
  const TestSession session;
  // The order counts: from kMarkup on each target adds to the one before, and the checks below
  // compare with >=.
  enum Target { kNothing, kPoints, kMarkup, kAttached, kOnPlane };
  enum Drawn { kNoDrawing, kNoText, kText };
  const struct {
    const char* what;
    Target target;
    Drawn drawn;
    bool isKnown;
  } cases[] = {{"no target", kNothing, kNoDrawing, false},
               {"no markup", kPoints, kNoDrawing, false},
               {"attached nowhere", kMarkup, kText, false},
               {"without a plane, no drawing is asked for", kAttached, kNoDrawing, true},
               {"on a plane without a drawing", kOnPlane, kNoDrawing, false},
               {"on a plane without a text", kOnPlane, kNoText, false},
               {"on a plane", kOnPlane, kText, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvMarkup> markup = new QvMarkup;
    const QvPtr<QvgPlane> plane = c.target == kOnPlane ? PlaneAt({}) : nullptr;
    if (c.target >= kAttached) markup->SetAttach(new PointAbovePlane({2, 3, 9}, plane));
    if (c.drawn != kNoDrawing) markup->Tessellation() = Drawing(c.drawn == kText);
    const QvPtr<QvPointSet> points = new QvPointSet;
    const QvPtr<QvMarkupPositionReference> position =
        ReferTo(c.target == kNothing  ? nullptr
                : c.target == kPoints ? static_cast<QvStep*>(points)
                                      : markup);

    EXPECT_EQ(c.target >= kMarkup ? markup.Value() : nullptr, position->MarkupReferenced());
    EXPECT_EQ(c.drawn != kNoDrawing, position->IsInitialised());
    EXPECT_EQ(plane.Value(), position->Plane());
    EXPECT_EQ(c.target >= kAttached ? 5 : 0, position->OffSet());
    // A value that no case yields, to show that a failure leaves the point alone.
    QvgVector3d point(7, 7, 7);
    EXPECT_EQ(c.isKnown ? kStatusOk : kStatusSevere, position->Position3d(point));
    EXPECT_EQ(c.isKnown ? QvgVector3d(2, 3, 9) : QvgVector3d(7, 7, 7), point);
    const QvgVector2d* uv = position->Position2d();
    ASSERT_EQ(c.isKnown && plane, uv != nullptr);
    if (!uv) continue;
    EXPECT_EQ(QvgVector2d(2, 3), *uv);
    // The first answer was the attachment's own point, at height 9. Position2d has since stored
    // (2, 3), so this one is the foot (2, 3, 0) plus 5 along the normal.
    EXPECT_EQ(kStatusOk, position->Position3d(point));
    EXPECT_EQ(QvgVector3d(2, 3, 5), point) << "from now on by its place in the plane";
  }
  const QvMarkupPositionReference unlinked;
  QvgVector3d point;
  EXPECT_EQ(kStatusSevere, unlinked.Position3d(point));
  EXPECT_FALSE(unlinked.IsInitialised());
}

TEST(QvMarkupPositionReference, KeepsItsPlaceInThePlane) {
  const TestSession session;
  QvgAxis2Placement tilted;
  ASSERT_EQ(kStatusOk, tilted.Init({10, 20, 30}, {0, 3, 4}, {1, 0, 0}, /*fromZ=*/false));
  // The scale must not reach the offset: 5 above the plane stays 5 and does not become 10.
  const QvgVector3d doubled(2, 2, 2);
  const struct {
    const char* what;
    QvgTransform place;
  } cases[] = {{"tilted", QvgTransform(tilted)},
               {"twice as large", QvgTransform(tilted, &doubled)}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvgPlane> plane = PlaneAt({});
    plane->SetTransform(c.place);
    QvgVector3d attach;
    // The height 5 is what OffSet answers, so foot plus offset leads back to this very point.
    tilted.TransformPoint({2, 3, 5}, attach);
    const QvPtr<QvMarkup> markup = new QvMarkup;
    markup->SetAttach(new PointAbovePlane(attach, plane));
    markup->Tessellation() = Drawing(/*withText=*/true);
    const QvPtr<QvMarkupPositionReference> position = ReferTo(markup);
    // This call stores the place. Without it the copy would follow the markup to (0, 0, 0) below.
    ASSERT_TRUE(position->Position2d());
    markup->SetAttach(new PointAbovePlane({0, 0, 0}, plane));
    const QvPtr<QvMarkupPosition> copy = position->Clone();
    QvgVector3d point;
    EXPECT_EQ(kStatusOk, copy->Position3d(point));
    EXPECT_LT(point.Distance(attach), 1e-12);
  }
}

TEST(QvMarkupPositionReference, FollowsChainsButNoRings) {
  const TestSession session;
  QvPtr<QvMarkup> markups[4];
  for (QvPtr<QvMarkup>& markup : markups) {
    markup = new QvMarkup;
    markup->Tessellation() = Drawing(/*withText=*/true);
  }
  for (int i = 0; i < 3; ++i) markups[i]->SetAttach(ReferTo(markups[i + 1]));
  markups[3]->SetAttach(new PointAbovePlane({2, 3, 9}, PlaneAt({})));
  const QvPtr<QvMarkupPositionReference> position = ReferTo(markups[0]);
  QvgVector3d point;
  EXPECT_EQ(kStatusOk, position->Position3d(point));
  EXPECT_EQ(QvgVector3d(2, 3, 9), point);

  // The last markup now refers back to each in turn: rings of 4, 3, 2 and 1 markups, with 0 to 3
  // others on the way into them. A walk that looked out for the first markup alone would never end
  // in the last three.
  for (const QvPtr<QvMarkup>& back : markups) {
    const QvPtr<QvMarkupPosition> toBack = ReferTo(back);
    markups[3]->SetAttach(toBack->Clone());
    EXPECT_EQ(kStatusSevere, position->Position3d(point));
    EXPECT_EQ(nullptr, position->Plane());
    EXPECT_EQ(0, position->OffSet());
  }
  // The links hold the markups, round and round.
  for (const QvPtr<QvMarkup>& markup : markups) {
    while (markup->LinkedItems().GetSize() > 0) {
      // Counted pointers would never free a ring, so each link is taken out and cut. This one
      // holds the item past its removal from the list.
      const QvPtr<QvMarkupLinkedItem> item = markup->LinkedItems()[0];
      markup->RemoveLinkedItem(item);
      item->Cut();
    }
  }
}

TEST(QvMarkup, OwnsWhereItIsAttached) {
  const QvPtr<QvMarkup> other = new QvMarkup;
  const QvPtr<QvMarkup> markup = new QvMarkup(/*owningScheme=*/3, new QvMarkupPosition3d);
  EXPECT_TRUE(markup->Attach()->IsKindOf(kTypeMarkupPosition3d));
  const QvPtr<QvMarkupPositionReference> shared = ReferTo(other);
  shared->SetAttachType(kAnchorCenter);
  EXPECT_EQ(kStatusOk, markup->SetAttach(shared));
  EXPECT_NE(shared, markup->Attach()) << "somebody else holds it";
  ASSERT_EQ(1u, markup->LinkedItems().GetSize());
  // The position was copied, yet its link is still the same one, and the markup now lists it.
  EXPECT_EQ(shared->Reference(), markup->LinkedItems()[0]);

  const QvPtr<QvMarkup> copy = markup->Clone();
  EXPECT_EQ(3u, copy->OwningScheme());
  // This is the markup's own anchor type, not the kAnchorCenter of its position.
  EXPECT_EQ(kAnchorNone, copy->AttachType());
  const auto* attach = QvCast<QvMarkupPositionReference>(copy->Attach());
  ASSERT_TRUE(attach);
  EXPECT_EQ(kAnchorCenter, attach->AttachType());
  // Clone of a position shares the link, but a copied markup gets a link of its own, and the
  // copied position must use that one.
  EXPECT_EQ(copy->LinkedItems()[0], attach->Reference());
  EXPECT_NE(shared->Reference(), attach->Reference());

  EXPECT_EQ(kStatusSevere, markup->SetAttach(new QvMarkupPositionReference)) << "it has no link";
  EXPECT_EQ(kStatusOk, markup->SetAttach(nullptr));
  EXPECT_EQ(nullptr, markup->Attach());
}

TEST(QvMarkupLeader, LeadsToTheMarkupThatItsPathRefersTo) {
  const QvPtr<QvMarkup> other = new QvMarkup;
  for (const bool hasSecondPoint : {false, true}) {
    SCOPED_TRACE(hasSecondPoint);
    const QvPtr<QvMarkup> markup = new QvMarkup;
    const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader;
    const QvPtr<QvMarkupPositionReference> reference = ReferTo(other);
    EXPECT_EQ(kStatusSevere, leader->AddPathLeaderPosition(nullptr));
    // The second round adds nothing, and is no failure.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(kStatusOk, leader->AddPathLeaderPosition(reference));
    if (hasSecondPoint) leader->AddPathLeaderPosition(new QvMarkupPosition3d);
    EXPECT_EQ(hasSecondPoint ? 2u : 1u, leader->PathLeaderPositions().GetSize()) << "added once";
    EXPECT_EQ(reference->Reference(), leader->LinkedItem());
    EXPECT_EQ(kStatusOk, markup->AddLeader(leader));
    // The markup lists the link when the reference is the whole path; with a second point it lists
    // none.
    EXPECT_EQ(hasSecondPoint ? 0u : 1u, markup->LinkedItems().GetSize());

    const QvPtr<QvMarkup> copy = markup->Clone();
    const auto& path = copy->Leaders()[0]->PathLeaderPositions();
    ASSERT_EQ(leader->PathLeaderPositions().GetSize(), path.GetSize());
    const auto* copied = QvCast<QvMarkupPositionReference>(path[0].Value());
    ASSERT_TRUE(copied);
    EXPECT_NE(reference, copied);
    EXPECT_EQ(!hasSecondPoint, copied->Reference() == copy->LinkedItems()[0]);
  }
}

TEST(QvMarkupLeader, MovesItsStub) {
  const struct {
    const char* what;
    bool hasStub;
    int points;
    bool isMoved;
  } cases[] = {{"no stub", false, 3, false},
               {"a single point", true, 1, false},
               {"a stub", true, 3, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvMarkupPosition2d> first = new QvMarkupPosition2d;
    const QvPtr<QvMarkupPosition3d> second = new QvMarkupPosition3d, third = new QvMarkupPosition3d;
    const QvPtr<QvMarkupPosition> path[] = {first, second, third};
    const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader;
    // The leader keeps these very objects, so a move shows in `first` and `second`.
    for (int i = 0; i < c.points; ++i) leader->AddPathLeaderPosition(path[i]);
    if (c.hasStub) {
      leader->AddAdditionalData(new QvgAdditionalDataBaseTypes(
          QvMarkupLeader::kStubIdentifier, /*copied=*/true, /*serialized=*/false));
    }
    const QvPtr<QvMarkup> markup = new QvMarkup;
    markup->AddLeader(leader);
    // Answers 1 even when nothing moves.
    EXPECT_EQ(1, markup->ApplyMoveToStubPoints({1, 2, 3}));
    // A point in a plane takes x and y of the move and drops the 3.
    EXPECT_EQ(c.isMoved ? QvgVector2d(1, 2) : QvgVector2d(), first->Position());
    EXPECT_EQ(c.isMoved ? QvgVector3d(1, 2, 3) : QvgVector3d(), second->Position());
    // The stub ends at the second point, so the third stays in each case.
    EXPECT_EQ(QvgVector3d(), third->Position());
  }
}
