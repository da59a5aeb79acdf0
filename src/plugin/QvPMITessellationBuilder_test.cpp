#include "plugin/QvPMITessellationBuilder.h"

#include <gtest/gtest.h>

#include "foundation/QvScopedValue.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneNodes.h"
#include "prc/model/QvModelFile.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"
#include "tests/support/TestSession.h"

constexpr unsigned kRemoved = 0x2001;

static const PrcMarkup& AddNote(PrcMarkups& markups, const char* name) {
  PrcMarkup& note = markups.markups.Add<PrcMarkup>();
  note.name = name;
  auto drawing = std::make_shared<PrcDrawing>();
  drawing->Polyline({{0, 0, 0}, {10, 0, 0}});
  note.tessellation = drawing;
  return note;
}

static const PrcAnnotationItem& AddAnnotation(PrcMarkups& markups, const char* name) {
  return markups.annotations.Add(PrcAnnotationItem(AddNote(markups, name)));
}

static PrcView& AddView(PrcRecords& views, const char* name, const PrcReferences& annotations) {
  PrcView& view = views.Add<PrcView>();
  view.name = name;
  view.annotations = annotations;
  return view;
}

TEST(QvPMITessellationBuilder, NotesOfAnOccurrenceAndItsPartShareOneGroup) {
  for (const bool hasDefaultView : {false, true}) {
    SCOPED_TRACE(hasDefaultView);
    PrcModel model;
    PrcPart& part = model.AddPart();
    AddAnnotation(part.markups, "of part");
    PrcOccurrence& root = model.AddOccurrence("root", part);
    const PrcAnnotationItem& inTwoViews = AddAnnotation(root.markups, "in two views");
    const PrcAnnotationItem& inLastView = AddAnnotation(root.markups, "in last view");
    PrcAnnotationSet set;
    set.entities.Add(PrcAnnotationItem(AddNote(root.markups, "in set")));
    const PrcAnnotationSet& inner = root.markups.annotations.Add(set);
    AddAnnotation(root.markups, "free");
    AddView(root.views, "plan", {inTwoViews}).annotationView = true;
    AddView(root.views, "start", {inTwoViews}).defaultView = hasDefaultView;
    AddView(root.views, "last", {inLastView, inner});
    AddView(root.views, "removed", {AddAnnotation(root.markups, "in removed view")})
        .graphics.behaviour = kRemoved;
    // Another view of the part's shows nothing.
    AddView(part.views, "of part", {});

    ImportedScene scene(model.Write());
    const std::string mark = hasDefaultView ? "!" : "";
    EXPECT_EQ("root\n"
              "  root.3D PMI\n"
              "    in two views\n"
              "    in last view" + mark + "\n"
              "    in set" + mark + "\n"
              "    free\n"
              "    in removed view" + mark + "\n"
              "    of part\n"
              "  root.PRODUCT VIEWS\n"
              "    root.PRODUCT VIEWS.ANNOTATIONS VIEWS\n"
              "      plan" + mark + "\n"  // has a frame
              "    start\n"
              "    last\n"
              "    of part\n"
              "plan\n"  // the cameras
              "start\n"
              "last\n"
              "of part\n",
              Tree(scene.Scene()));
  }
}

TEST(QvPMITessellationBuilder, AGroupWithoutNotesIsRemoved) {
  PrcModel model;
  PrcOccurrence& root = model.AddOccurrence("root");
  PrcMarkup& removed = root.markups.markups.Add<PrcMarkup>();
  removed.graphics.behaviour = kRemoved;
  AddView(root.views, "view", {root.markups.annotations.Add(PrcAnnotationItem(removed))});
  root.markups.annotations.Add<PrcAnnotationSet>();
  EXPECT_EQ("root\n  root.PRODUCT VIEWS\n    view\nview\n",
            Tree(ImportedScene(model.Write()).Scene()));
}

TEST(QvPMITessellationBuilder, NotesBeyondTheLimitAreLeftOut) {
  const TestSession session;
  headless::Scene scene;
  initScene(&scene);
  QvNuvoGlobalHelper helper;
  const QvScopedValue current(QvNuvoCascadedAttributes::stm_psGlobalHelper, &helper);
  helper.markupNodes.left = 7;
  QvSArray<QvPtr<QvAnnotationEntity>> annotations;
  for (int i = 0; i < 3; ++i) annotations.Add(new QvAnnotationItem(new QvMarkup));

  const QvModelFile model;
  QvPMITessellationBuilder builder(model);
  for (int place = 0; place < 4; ++place) {
    QvMarkupRoots roots;
    builder.BuildMarkupAndViews(*scene.CreateNode(0, 0, nullptr), {}, annotations, {}, roots);
    EXPECT_EQ(place < 2 ? 3u : 0u, roots.notes.size());
    EXPECT_EQ(place < 2, roots.markups != nullptr);
  }
  initScene(nullptr);
}
