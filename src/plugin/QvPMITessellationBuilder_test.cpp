/*
 * Checks which nodes an import makes for notes and views, and how they start. A model is put
 * together from Prc records, written and imported, and the scene is then compared as text, where
 * Tree indents each node below its parent and marks a hidden one with "!"; the cameras of the
 * views follow at the end. Other tests look at the cameras themselves, and the last one drives the
 * builder directly, without an import, to reach the limit on nodes.
 */
#include "plugin/QvPMITessellationBuilder.h"

#include <gtest/gtest.h>

#include "foundation/QvScopedValue.h"
#include "host/headless/Camera.h"
#include "host/headless/Text.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "plugin/HostPoints.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneNodes.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvProductOccurence.h"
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
    // This view comes first and hides the shared note when there is a default view; "start" then
    // turns the same node on, so the note stays unmarked.
    AddView(root.views, "plan", {inTwoViews}).annotationView = true;
    AddView(root.views, "start", {inTwoViews}).defaultView = hasDefaultView;
    AddView(root.views, "last", {inLastView, inner});
    AddView(root.views, "removed", {AddAnnotation(root.markups, "in removed view")})
        .graphics.behaviour = kRemoved;
    // Another view of the part's shows nothing.
    AddView(part.views, "of part", {});

    ImportedScene scene(model.Write());
    // The mark goes to notes that only views other than the default one list. The free note is in
    // no view, and the part's own views have no default one, so its note stays visible. The
    // removed view leaves no node and no camera, but its note is still built from the list of the
    // root.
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

TEST(QvPMITessellationBuilder, APartThatIsUsedWithinItselfHasItsNotesInBothPlaces) {
  for (const bool isFiltered : {false, true}) {
    PrcModel model;
    PrcPart& part = model.AddPart();
    AddView(part.views, "view", {AddAnnotation(part.markups, "note")});
    AddAnnotation(part.markups, "free");
    // The inner occurrence is built first and numbers its two notes 1 and 2, while notesBefore of
    // the outer one is 0. The numbers alone would make the outer one take these nodes over; since
    // its part has the same notes, IsOwn makes it build new ones.
    const PrcOccurrence& inner = model.AddOccurrence("inner", part);
    PrcOccurrence& outer = model.AddOccurrence("outer", part, {inner});
    // With shared nodes, the notes that the outer place shows would turn on those that the filter
    // hides inside.
    if (isFiltered) outer.entityFilter.emplace().entities.Add<PrcEntityReference>().target = inner;
    const std::string mark = isFiltered ? "!" : "";
    EXPECT_EQ("outer\n"
              "  inner\n"
              "    inner.3D PMI\n"
              "      note" + mark + "\n"
              "      free" + mark + "\n"
              "    inner.PRODUCT VIEWS\n"
              "      view" + mark + "\n"
              "  outer.3D PMI\n"
              "    note\n"
              "    free\n"
              "  outer.PRODUCT VIEWS\n"
              "    view\n"
              "view\n"  // the cameras
              "view\n",
              Tree(ImportedScene(model.Write()).Scene()));
  }
}

TEST(QvPMITessellationBuilder, AnInstanceAroundItsPrototypeHasTheNotesOfItsViews) {
  PrcModel model;
  PrcOccurrence& inner = model.AddOccurrence("inner");
  AddView(inner.views, "view", {AddAnnotation(inner.markups, "note")});
  PrcOccurrence& outer = model.AddOccurrence("outer", {}, {inner});
  // The outer occurrence has no views, so it shows those of its prototype. Their note is not in
  // its own list, and the inner node was built after the outer one was begun; only the walk to the
  // prototype in IsOwn gives the note a node here, too.
  outer.prototype = inner;
  AddAnnotation(outer.markups, "own");
  EXPECT_EQ("outer\n"
            "  inner\n"
            "    inner.3D PMI\n"
            "      note\n"
            "    inner.PRODUCT VIEWS\n"
            "      view\n"
            "  outer.3D PMI\n"
            "    note\n"
            "    own\n"
            "  outer.PRODUCT VIEWS\n"
            "    view\n"
            "view\n"  // the cameras
            "view\n",
            Tree(ImportedScene(model.Write()).Scene()));
}

TEST(QvPMITessellationBuilder, ANoteShowsWithAnyOfItsSets) {
  constexpr unsigned kHidden = 0x4;  // with all below
  const struct {
    const char* what;
    bool isInHiddenView, showsFirst, showsSecond;
    const char* note;
  } cases[] = {{"none", false, false, false, "note!"},
               {"the first", false, true, false, "note\n"},
               {"the second", false, false, true, "note\n"},
               {"none, and a hidden view has a third entry", true, false, false, "note!"},
               {"the second, but a view has it, and hides it", true, false, true, "note!"}};
  for (const auto& c : cases) {
    PrcModel model;
    PrcOccurrence& root = model.AddOccurrence("root");
    const PrcMarkup& note = AddNote(root.markups, "note");
    // Both sets name the same note. One that comes second and shows turns the node on; one that
    // comes second and hides leaves it as it is.
    for (const bool isShown : {c.showsFirst, c.showsSecond}) {
      PrcAnnotationSet set;
      set.graphics.behaviour = isShown ? 1 : kHidden;
      set.entities.Add(PrcAnnotationItem(note));
      root.markups.annotations.Add(set);
    }
    if (c.isInHiddenView) {
      // An annotation of its own for the same note: the view claims the note itself, so the sets
      // cannot show it even though the view names neither of them.
      const PrcAnnotationItem& item = root.markups.annotations.Add(PrcAnnotationItem(note));
      AddView(root.views, "view", {item}).graphics.behaviour = kHidden;
    }
    const std::string tree = Tree(ImportedScene(model.Write()).Scene());
    EXPECT_NE(std::string::npos, tree.find(c.note)) << c.what << "\n" << tree;
  }
}

TEST(QvPMITessellationBuilder, NotesOfAViewAreItsOwnWhateverElseListsThem) {
  for (const bool isAnyFree : {false, true}) {
    PrcModel model;
    PrcOccurrence& root = model.AddOccurrence("root");
    // An empty default view is enough to make the notes of the other view start hidden.
    AddView(root.views, "start", {}).defaultView = true;
    PrcView& front = AddView(root.views, "front", {});
    PrcAnnotationSet all;
    for (const char* name : {"note 0", "note 1"}) {
      const PrcMarkup& note = AddNote(root.markups, name);
      front.annotations.push_back(root.markups.annotations.Add(PrcAnnotationItem(note)));
      all.entities.Add(PrcAnnotationItem(note));
    }
    // Without a free note the views have claimed all, and the set is not walked. With one it is
    // walked, and its entries for the two claimed notes have to be passed over one by one.
    if (isAnyFree) all.entities.Add(PrcAnnotationItem(AddNote(root.markups, "free")));
    root.markups.annotations.Add(all);
    const std::string tree = Tree(ImportedScene(model.Write()).Scene());
    const std::string notes = "    note 0!\n    note 1!\n";
    EXPECT_NE(std::string::npos, tree.find(notes + (isAnyFree ? "    free\n" : ""))) << tree;
  }
}

TEST(QvPMITessellationBuilder, EntityFiltersReachNotes) {
  const struct {
    const char* what;
    bool namesNote, showsNamed;
    const char* hidden;
  } cases[] = {{"only one assembly", false, true, "!"}, {"all but one note", true, false, "!!"}};
  for (const auto& c : cases) {
    PrcModel model;
    PrcPart& part = model.AddPart();
    const PrcMarkup& note = AddNote(part.markups, "note");
    AddView(part.views, "view", {part.markups.annotations.Add(PrcAnnotationItem(note))});
    PrcOccurrence& left = model.AddOccurrence("left", part);
    PrcOccurrence& root =
        model.AddOccurrence("root", {}, {left, model.AddOccurrence("right", part)});
    PrcFilter& filter = root.entityFilter.emplace();
    filter.active = true;
    // Included and naming the left assembly, the filter hides the one note on the right. Excluded
    // and naming the note, it hides the note in both places, which gives two marks.
    filter.entitiesIncluded = c.showsNamed;
    filter.entities.Add<PrcEntityReference>().target =
        c.namesNote ? PrcReference(note) : PrcReference(left);
    const std::string tree = Tree(ImportedScene(model.Write()).Scene());
    std::string hidden;
    for (std::size_t i = 0; (i = tree.find("note!", i)) != std::string::npos; ++i) hidden += '!';
    EXPECT_EQ(c.hidden, hidden) << c.what << "\n" << tree;
  }
}

TEST(QvPMITessellationBuilder, AGroupWithoutNotesIsRemoved) {
  PrcModel model;
  PrcOccurrence& root = model.AddOccurrence("root");
  PrcMarkup& removed = root.markups.markups.Add<PrcMarkup>();
  removed.graphics.behaviour = kRemoved;
  // The view has an annotation, so the group for notes is made before its only markup turns out to
  // be removed. The set added below is empty and brings nothing, so the group has to go again.
  AddView(root.views, "view", {root.markups.annotations.Add(PrcAnnotationItem(removed))});
  root.markups.annotations.Add<PrcAnnotationSet>();
  EXPECT_EQ("root\n  root.PRODUCT VIEWS\n    view\nview\n",
            Tree(ImportedScene(model.Write()).Scene()));
}

static std::vector<headless::Node*> Cameras(ImportedScene& scene) {
  std::vector<headless::Node*> cameras;
  for (e3_NODE* node : scene.Scene().nodes) {
    if (node->GetObject(kClassCamera)) cameras.push_back(static_cast<headless::Node*>(node));
  }
  return cameras;
}

// The host counts in single precision: 30,000,000 and 30,000,001 are the same there.
TEST(QvPMITessellationBuilder, ViewsStandUprightHoweverFarAway) {
  // Near 1e6 neighbouring floats are 0.0625 apart, near 3e7 they are 2 apart. An up point only one
  // unit from the eye would be bent at the first and could fall together with the eye at the
  // second.
  for (const double away : {0.0, 1e6, 3e7}) {
    PrcModel model;
    PrcOccurrence& root = model.AddOccurrence("root");
    root.placement = PrcPlacement::At({away, away, away});
    const PrcAnnotationItem& note = AddAnnotation(root.markups, "note");
    PrcCamera camera;
    camera.up = {0.6, 0.8, 0};
    AddView(root.views, "camera", {note}).scene.emplace().camera = camera;
    PrcView& flat = AddView(root.views, "plane", {note});
    flat.annotationView = true;
    flat.plane->placement.behaviour = 0x02;
    flat.plane->placement.xAxis = {0.8, -0.6, 0};
    flat.plane->placement.yAxis = {0.6, 0.8, 0};

    ImportedScene scene(model.Write());
    // Without both cameras the loop below would have too little to check and could still pass.
    ASSERT_EQ(2u, Cameras(scene).size());
    for (headless::Node* node : Cameras(scene)) {
      const auto& eye = static_cast<headless::Camera&>(*node->GetObject(kClassCamera));
      const QvgVector3d up = FromHost(*eye.upPoint) - FromHost(*eye.position);
      EXPECT_GT(1e-3, (up / up.length()).Distance({0.6, 0.8, 0}))
          << away << " " << headless::Utf8(node->name);
    }
  }
}

TEST(QvPMITessellationBuilder, CamerasAreCalledLikeTheirViews) {
  for (const bool hasIdentifier : {true, false}) {
    PrcModel model;
    PrcOccurrence& root = model.AddOccurrence("root");
    // Two names differ only in their last digit and one ends in a blank; each has to come through
    // whole, and the bars below make the blank visible.
    for (const char* name : {"Detail 2.1", "Detail 2.2", "top", "No. "}) {
      PrcView& view = AddView(root.views, name, {});
      if (!hasIdentifier) view.ids.prc = 0;
    }
    ImportedScene scene(model.Write());
    std::string names;
    for (const headless::Node* node : Cameras(scene)) names += headless::Utf8(node->name) + "|";
    EXPECT_EQ("Detail 2.1|Detail 2.2|top|No. |", names) << hasIdentifier;
  }
}

TEST(QvPMITessellationBuilder, NotesBeyondTheLimitAreLeftOut) {
  const TestSession session;
  headless::Scene scene;
  initScene(&scene);
  QvNuvoGlobalHelper helper;
  const QvScopedValue current(QvNuvoCascadedAttributes::stm_psGlobalHelper, &helper);
  // Three notes take 3 at each place: 7 leaves 4, then 1, and the third place is refused. A
  // refused place gets neither a group nor a note.
  helper.markupNodes.left = 7;
  QvSArray<QvPtr<QvAnnotationEntity>> annotations;
  for (int i = 0; i < 3; ++i) annotations.Add(new QvAnnotationItem(new QvMarkup));

  const QvModelFile model;
  QvPMITessellationBuilder builder(model);
  for (int place = 0; place < 4; ++place) {
    const QvPtr<QvProductOccurence> occurence = new QvProductOccurence;
    // NoteCount is 0, then 3. At the second place the last numbers are 1 to 3 and thus not above
    // notesBefore, so each note gets a new node instead of that of the first place.
    QvMarkupRoots roots(*occurence, builder.NoteCount());
    builder.BuildMarkupAndViews(*scene.CreateNode(0, 0, nullptr), {}, annotations, {}, roots);
    EXPECT_EQ(place < 2 ? 3u : 0u, roots.notes.size());
    EXPECT_EQ(place < 2, roots.markups != nullptr);
  }
  // The scene is a local variable, so the host must let go of it before the test ends.
  initScene(nullptr);
}
