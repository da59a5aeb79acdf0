/*
 * These tests check that a view and its copy stay apart, which planes a view accepts, and how its
 * lists treat duplicates. The first test fills a view with a link, an annotation, a plane, a scene
 * and a filter, copies it, and then changes the copy to show that the first view does not follow.
 */
#include "prc/graphics/QvView.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgPlane.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvSceneDisplayParameters.h"
#include "prc/model/QvPointSet.h"

TEST(QvView, IsCopiedWithLinksOfItsOwn) {
  const QvPtr<QvPointSet> points = new QvPointSet;
  const QvPtr<QvMarkupLinkedItem> link = new QvMarkupLinkedItem(points, nullptr);
  const QvPtr<QvView> view = new QvView;
  // The link is added twice, yet the copy is later expected to hold one.
  for (int i = 0; i < 2; ++i) view->AddMarkupLinkedItem(link);
  view->AddAnnotationChild(new QvAnnotationItem);
  QvgAxis2Placement placement;
  placement.Init({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, /*fromZ=*/false);
  view->SetPlane(placement);
  // The argument is the plane that the view holds at that moment, so it must be read before it is
  // replaced.
  EXPECT_EQ(kStatusOk, view->SetPlane(*view->Plane()));
  view->SetSceneDisplayParameters(new QvSceneDisplayParameters);
  const QvPtr<QvFilter> filter = new QvFilter;
  // The first call gives the filter place 0; the second finds it there and returns -1.
  for (const int place : {0, -1}) EXPECT_EQ(place, view->AddDisplayFilter(filter));

  const QvPtr<QvView> copy = new QvView(*view);
  ASSERT_EQ(1u, copy->LinkedItemChildren().GetSize());
  EXPECT_NE(link, copy->LinkedItemChildren()[0]);
  EXPECT_EQ(0u, copy->AnnotationChildren().GetSize());
  EXPECT_EQ(3, copy->Plane()->GetTransform().GetLocation().z);
  EXPECT_EQ(1u, points->CyclicReferenceFathers().count(copy));

  // Whatever changes in the copy, the first one stays as it was.
  copy->SceneDisplayParameters()->SetIsActive(true);
  copy->DisplayFilters()[0]->SetAsActiveFilter(true);
  EXPECT_NE(view->Plane(), copy->Plane());
  EXPECT_FALSE(view->SceneDisplayParameters()->IsActive());
  EXPECT_FALSE(view->DisplayFilters()[0]->IsActiveFilter());
}

TEST(QvView, HasThePlaneThatItIsGivenOrNone) {
  const QvPtr<QvView> view = new QvView;
  EXPECT_EQ(kStatusOk, view->SetPlane(QvgPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})));
  EXPECT_TRUE(view->Plane());
  // A failing call also takes away the plane set before, instead of keeping it.
  EXPECT_EQ(kStatusSevere, view->SetPlane(QvgPlane())) << "it lies nowhere";
  EXPECT_FALSE(view->Plane());
}

TEST(QvView, ListsTheMarkupsOfItsAnnotations) {
  const QvPtr<QvView> view = new QvView;
  const QvPtr<QvMarkup> markup = new QvMarkup;
  // Two annotations share one markup, so the unique list ends with one entry.
  for (int i = 0; i < 2; ++i) view->AddAnnotationChild(new QvAnnotationItem(markup));
  QvUniqueList<QvMarkup> markups;
  view->GetMarkups(markups);
  EXPECT_EQ(1u, markups.GetSize());
  EXPECT_EQ(1, view->RemoveAnnotationChild(view->AnnotationChildren()[1]));
  view->RemoveAllAnnotationChildren();
  EXPECT_EQ(0u, view->AnnotationChildren().GetSize());
}
