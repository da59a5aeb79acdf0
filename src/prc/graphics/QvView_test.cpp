#include "prc/graphics/QvView.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgPlane.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/model/QvPointSet.h"

TEST(QvView, IsCopiedWithLinksOfItsOwn) {
  const QvPtr<QvPointSet> points = new QvPointSet;
  const QvPtr<QvMarkupLinkedItem> link = new QvMarkupLinkedItem(points, nullptr);
  const QvPtr<QvView> view = new QvView;
  for (int i = 0; i < 2; ++i) view->AddMarkupLinkedItem(link);
  view->AddAnnotationChild(new QvAnnotationItem);
  QvgAxis2Placement placement;
  placement.Init({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, /*fromZ=*/false);
  view->SetPlane(placement);
  view->SetPlane(view->Plane()->GetTransform());

  const QvPtr<QvView> copy = new QvView(*view);
  ASSERT_EQ(1u, copy->LinkedItemChildren().GetSize());
  EXPECT_NE(link, copy->LinkedItemChildren()[0]);
  EXPECT_EQ(0u, copy->AnnotationChildren().GetSize());
  EXPECT_EQ(3, copy->Plane()->GetTransform().GetLocation().z);
  EXPECT_EQ(1u, points->CyclicReferenceFathers().count(copy));
}
