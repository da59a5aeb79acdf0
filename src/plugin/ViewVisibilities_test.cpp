// Whole files, as far as their views are concerned.
#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <sstream>

#include "foundation/QvMatrix.h"
#include "foundation/QvgVector.h"
#include "host/headless/Camera.h"
#include "host/headless/Matrix.h"
#include "host/headless/Text.h"
#include "plugin/HostPoints.h"
#include "plugin/QvPMITessellationBuilder.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvView.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcModel.h"

using headless::Camera;
using headless::Mesh;
using headless::Node;

namespace {

// The name goes to the mesh, not to the part, since ShownNames prints those of mesh nodes. Tests
// that link to the mesh take it from items.All()[0].
PrcPart& AddPart(PrcModel& model, const char* item) {
  PrcPart& part = model.AddPart();
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}).name = item;
  return part;
}

// Whose `markups` the note goes into decides where it stands; one of a part appears at each place
// of that part. What comes back is the annotation item, which a view lists. A link names the
// markup itself.
const PrcAnnotationItem& AddNote(PrcMarkups& markups, const char* name,
                                 const std::vector<PrcPoint>& line) {
  const auto drawing = std::make_shared<PrcDrawing>();
  drawing->Polyline(line);
  PrcMarkup& note = markups.markups.Add<PrcMarkup>();
  note.name = name;
  note.tessellation = drawing;
  return markups.annotations.Add(PrcAnnotationItem(note));
}

PrcView& AddView(PrcRecords& views, const char* name) {
  PrcView& view = views.Add<PrcView>();
  view.name = name;
  return view;
}

// A link is both stored among the markups and listed by the view. `shown` becomes the behaviour, 1
// or 0, and 0 hides. Without more, the link means the entity as seen from the view's own
// occurrence and leaves it where it stands; callers set an occurrence, a frame or a layer on what
// is returned.
PrcLinkedItem& AddLink(PrcView& view, PrcMarkups& markups, const PrcEntity& entity, bool shown) {
  PrcLinkedItem& link = markups.linkedItems.Add<PrcLinkedItem>();
  link.target = entity;
  link.graphics.behaviour = shown;
  view.linkedItems.push_back(link);
  return link;
}

// Has the import scale the whole scene.
void ScaleScene(PrcModel& model, double factor) {
  PrcAttribute settings = {"__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsFlag", {factor}};
  settings.values[0].title = "__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsValue";
  model.section.attributes = {settings};
}

// Tests count on this order: views of occurrences come before those of parts, and in each group
// outer occurrences before the ones below. So a camera's index need not be that in which the test
// adds its view.
std::vector<Node*> Cameras(ImportedScene& scene) {
  std::vector<Node*> cameras;
  for (e3_NODE* node : scene.Scene().nodes) {
    if (node->GetObject(kClassCamera)) cameras.push_back(static_cast<Node*>(node));
  }
  return cameras;
}

Camera& CameraOf(Node& node) { return static_cast<Camera&>(*node.GetObject(kClassCamera)); }

// What is shown now, in the order of the tree.
std::vector<Node*> ShownMeshes(ImportedScene& scene) {
  // The frame of an annotation view is a mesh, too, and turns up here beside parts and notes. The
  // scene is taken as it stands, so the template of a view has to be restored first.
  std::vector<Node*> shown;
  const auto enter = [&](Node& node) {
    // False keeps the walk out of what stands below: a hidden node hides that as well, whatever
    // its own style says.
    if (node.style & kStyleHidden) return false;
    if (node.GetObject(kClassMesh)) shown.push_back(&node);
    return true;
  };
  headless::WalkNodes(scene.Scene().FirstNode(), enter, [](Node&) {});
  return shown;
}

// "name@x", where x is that of the node in the whole model.
std::string ShownNames(ImportedScene& scene) {
  std::ostringstream names;
  for (Node* node : ShownMeshes(scene)) {
    // Without a dot find gives npos, which substr takes as no limit, and the name stays whole. The
    // last row of the matrix holds the place, so a bolt in an occurrence at (5, 0, 0) gives
    // "bolt@5 ". Where nothing shows, the result is empty.
    names << headless::Utf8(node->name.substr(0, node->name.find(L'.'))) << '@'
          << node->GetWorldMatrix().m[3][0] << ' ';
  }
  return names.str();
}

// The same for each camera.
std::vector<std::string> ShownNamesOfViews(ImportedScene& scene) {
  std::vector<std::string> names;
  for (Node* camera : Cameras(scene)) {
    // Leaves the scene in the state of the last view. A test that also wants what the import left
    // visible has to call ShownNames before this.
    scene.Scene().RestoreTemplate(CameraOf(*camera).linkedTemplate);
    names.push_back(ShownNames(scene));
  }
  return names;
}

// For each camera what it shows: the points of all meshes, and the near and the far end, as the
// viewer projects them.
std::vector<std::vector<QvgVector3d>> Pictures(ImportedScene& scene) {
  std::vector<std::vector<QvgVector3d>> pictures;
  for (Node* node : Cameras(scene)) {
    const Camera& camera = CameraOf(*node);
    scene.Scene().RestoreTemplate(static_cast<unsigned char>(camera.linkedTemplate));
    const QvgVector3d eye = FromHost(*camera.position);
    QvgVector3d back = eye - FromHost(*camera.target), up = FromHost(*camera.upPoint) - eye;
    back.normalize();
    up.normalize();
    // Lengths times zoom are measures in the picture. In a model of a thousandth the size the zoom
    // has to be a thousand times as large.
    const double zoom = *camera.parameters.Find<float>(kParamZoom);
    std::vector<QvgVector3d>& picture = pictures.emplace_back();
    if (camera.nearFar) picture.emplace_back(camera.nearFar->x * zoom, camera.nearFar->y * zoom, 0);
    for (Node* shown : ShownMeshes(scene)) {
      const auto& mesh = static_cast<Mesh&>(*shown->GetObject(kClassMesh));
      for (int i = 0; i < mesh.vertexCount; ++i) {
        const QvgVector3d point =
            FromHost(headless::Transform(mesh.vertices[i], shown->GetWorldMatrix())) - eye;
        // To the right, up and back, in that order. With the eye at (0, 0, 10), the target at the
        // origin and up along y, `up * back` is (1, 0, 0); the point (1, 2, 0) gives (1, 2, -10)
        // times the zoom. So what stands in front of the camera has a negative z.
        picture.push_back(QvgVector3d(point.dot(up * back), point.dot(up), point.dot(back)) * zoom);
      }
    }
  }
  return pictures;
}

}  // namespace

TEST(ViewVisibilities, AViewShowsTheSameInAScaledModel) {
  std::vector<std::vector<QvgVector3d>> pictures[2];
  for (const bool isScaled : {false, true}) {
    PrcModel model;
    if (isScaled) ScaleScene(model, 0.001);
    model.File().coordinateSystems.Add<PrcCoordinateSystem>().placement =
        PrcPlacement::At({0, 0, 30});

    PrcOccurrence& lid = model.AddOccurrence("lid", AddPart(model, "cover"));
    lid.placement = PrcPlacement::At({0, 0, 5});
    PrcOccurrence& box = model.AddOccurrence("box", AddPart(model, "bottom"), {lid});
    // A quarter turn about z with a factor of 2, then a shift: x goes to (0, 2, 0) and y to (-2,
    // 0, 0). The corner (4, 0, 0) of the bottom comes to (1, 10, 3) in the root, and to (101, 10,
    // 3) in the scene.
    box.placement = PrcPlacement::Matrix({0, 2, 0, 0, -2, 0, 0, 0, 0, 0, 2, 0, 1, 2, 3, 1});
    PrcOccurrence& root = model.AddOccurrence("root", {}, {box});
    root.placement = PrcPlacement::At({100, 0, 0});

    PrcScene seen;
    // Changed from view to view, so the order of the lines below counts: "lifted" has the default
    // camera, "absolute" an absolute, orthographic one, and "away" the same with no field of view.
    seen.camera = PrcCamera();
    PrcView& lifted = AddView(box.views, "lifted");
    lifted.scene = seen;
    AddLink(lifted, box.markups, lid, true).coordinateSystem = 1;
    seen.absolute = true;
    seen.camera->orthographic = true;
    AddView(box.views, "absolute").scene = seen;
    seen.camera->xFov = 0;  // all that shows
    PrcView& away = AddView(root.views, "away");
    away.scene = seen;
    // The box stands below the root, and the view moves both to the same place, (100, 0, 30)
    // before scaling. So the box needs an identity matrix below the moved root; otherwise the
    // shift would count twice.
    for (const PrcOccurrence* moved : {&root, &box}) {
      AddLink(away, root.markups, *moved, true).coordinateSystem = 1;
    }
    // Has no camera stored, so the import has to place one itself. As the root's view comes first,
    // this is the last of the four cameras.
    PrcView& plane = AddView(box.views, "plane");
    plane.annotationView = true;
    plane.annotations = {AddNote(box.markups, "note", {{0, 0, 0}, {7, 0, 0}})};
    AddLink(plane, box.markups, lid, false);

    ImportedScene scene(model.Write());
    pictures[isScaled] = Pictures(scene);
  }
  ASSERT_EQ(4u, pictures[0].size());
  ASSERT_EQ(4u, pictures[1].size());
  for (int view = 0; view < 4; ++view) {
    SCOPED_TRACE(view);
    ASSERT_EQ(pictures[0][view].size(), pictures[1][view].size());
    for (std::size_t i = 0; i < pictures[0][view].size(); ++i) {
      EXPECT_NEAR(0, pictures[0][view][i].Distance(pictures[1][view][i]), 1e-4) << i;
    }
  }
  // The view "plane" has to lie inside a picture one unit wide and high, and in front of the
  // camera. An entry for the near and the far end would have z = 0 and fail the last check, so
  // this camera must come without them.
  for (const QvgVector3d& point : pictures[0][3]) {
    EXPECT_LT(std::max(std::fabs(point.x), std::fabs(point.y)), 0.5);
    EXPECT_LT(point.z, 0);
  }
}

TEST(ViewVisibilities, EachPlaceOfAPartHasItsOwnViews) {
  PrcModel model;
  PrcPart& part = AddPart(model, "tyre");
  PrcView& view = AddView(part.views, "rim");
  view.annotationView = true;
  view.annotations = {AddNote(part.markups, "width", {{0, 0, 0}, {1, 0, 0}})};
  // Names no occurrence, so it hides the tyre at the place for which the view is processed and not
  // at the other.
  AddLink(view, part.markups, static_cast<const PrcEntity&>(*part.items.All()[0]), false);
  // The same occurrence below two others: nothing but the place tells its nodes apart.
  const PrcOccurrence& wheel = model.AddOccurrence("wheel", part);
  PrcOccurrence& axle = model.AddOccurrence("axle", {}, {wheel});
  std::vector<PrcLink> axles;
  for (const double x : {10.0, 20.0}) {
    PrcOccurrence& placed = model.AddOccurrence("placed");
    placed.prototype = axle;
    placed.placement = PrcPlacement::At({x, 0, 0});
    axles.push_back(placed);
  }
  model.AddOccurrence("car", {}, axles);

  ImportedScene scene(model.Write());
  const std::vector<Mesh*> meshes = scene.Meshes();
  EXPECT_EQ(3u, std::set<Mesh*>(meshes.begin(), meshes.end()).size()) << "the places share them";
  EXPECT_EQ("tyre@10 width@10 rim@10 tyre@20 width@20 rim@20 ", ShownNames(scene));
  // A view starts from a state without markups and adds its own. So the note and the frame of the
  // other place are missing, while the tyre there stays.
  const std::vector<std::string> expected = {"width@10 rim@10 tyre@20 ",
                                             "tyre@10 width@20 rim@20 "};
  EXPECT_EQ(expected, ShownNamesOfViews(scene));
}

TEST(ViewVisibilities, AViewShowsAndHidesWhatItNames) {
  PrcModel model;
  PrcPart& used = AddPart(model, "bolt");
  const auto& bolt = static_cast<const PrcEntity&>(*used.items.All()[0]);
  PrcOccurrence& left = model.AddOccurrence("left", used);
  PrcOccurrence& right = model.AddOccurrence("right", used);
  right.placement = PrcPlacement::At({5, 0, 0});
  PrcOccurrence& suppressed = model.AddOccurrence("suppressed", used);
  // Keeps its bolt out of the scene: no result lists a third one, and a link that names the bolt
  // there changes nothing.
  suppressed.behaviour = 1;
  PrcPart& plate = AddPart(model, "plate");
  PrcMesh& spare = plate.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
  spare.name = "spare";
  spare.graphics = {7, 0, 0};  // hidden, on a layer
  const auto& top = static_cast<const PrcEntity&>(*plate.items.All()[0]);
  PrcOccurrence& root = model.AddOccurrence("root", plate, {left, right, suppressed});
  AddNote(root.markups, "free", {{0, 0, 0}, {1, 0, 0}});
  const auto& note = static_cast<const PrcEntity&>(*root.markups.markups.All()[0]);

  const struct {
    const char* what;
    const PrcEntity* entity;
    // Null stands for the root, which has the views. The bolt occurs twice below it, so
    // NamedNodes::Find gives null rather than pick one, and "an item somewhere" leaves both as
    // they are.
    const PrcOccurrence* occurrence;
    bool shown;
    bool hasFilter;
    const char* result;
  } cases[] = {
      {"nothing", nullptr, nullptr, false, false, "plate@0 bolt@0 bolt@5 "},
      {"an item in one place", &bolt, &right, false, false, "plate@0 bolt@0 "},
      {"an occurrence", &left, nullptr, false, false, "plate@0 bolt@5 "},
      {"an item somewhere", &bolt, nullptr, false, false, "plate@0 bolt@0 bolt@5 "},
      {"an item nowhere", &bolt, &suppressed, false, false, "plate@0 bolt@0 bolt@5 "},
      {"a note", &note, nullptr, true, false, "plate@0 bolt@0 bolt@5 free@0 "},
      {"what was hidden", &spare, nullptr, true, false, "plate@0 spare@0 bolt@0 bolt@5 "},
      {"what a filter hides", &spare, nullptr, true, true, "plate@0 bolt@0 bolt@5 "},
      {"what a filter lets through", &top, nullptr, false, true, "bolt@0 bolt@5 "},
  };
  for (const auto& c : cases) {
    PrcView& view = AddView(root.views, c.what);
    if (c.entity) {
      PrcLinkedItem& link = AddLink(view, root.markups, *c.entity, c.shown);
      if (c.occurrence) link.occurrence = *c.occurrence;
      // The filter leaves out layer 7, so a link that shows `spare` has no effect once the filter
      // is active. The link to `top` goes without a layer, so there it is the behaviour, 0, that
      // hides the plate.
      link.graphics.layer = 7;
      if (c.entity == &top) link.graphics.layer.reset();
    }
    if (!c.hasFilter) continue;
    PrcFilter& filter = view.filters.Add<PrcFilter>();
    filter.active = true;
    filter.layers = {7};
  }

  ImportedScene scene(model.Write());
  const std::vector<std::string> shown = ShownNamesOfViews(scene);
  ASSERT_EQ(std::size(cases), shown.size());
  for (std::size_t i = 0; i < shown.size(); ++i) EXPECT_EQ(cases[i].result, shown[i]) << cases[i].what;
  EXPECT_EQ(std::size(cases), scene.Scene().templates.size()) << "the import has removed its own";
}

TEST(ViewVisibilities, AViewMayNameWhatStandsBesideItsOccurrence) {
  PrcModel model;
  PrcPart& part = AddPart(model, "bolt");
  const PrcOccurrence& right = model.AddOccurrence("right", part);
  PrcOccurrence& left = model.AddOccurrence("left");
  PrcLinkedItem& link = AddLink(AddView(left.views, "view"), left.markups,
                                static_cast<const PrcEntity&>(*part.items.All()[0]), false);
  // `right` does not stand below `left`, so the search there finds nothing, and ForEachLink falls
  // back on gReadNodeRef for the node of the occurrence.
  link.occurrence = right;
  model.AddOccurrence("root", AddPart(model, "plate"), {left, right});
  ImportedScene scene(model.Write());
  EXPECT_EQ("plate@0 bolt@0 ", ShownNames(scene));
  EXPECT_EQ(std::vector<std::string>{"plate@0 "}, ShownNamesOfViews(scene));
}

TEST(ViewVisibilities, AViewShowsTheNotesOfAnAssemblyBelowWhereTheyStand) {
  PrcModel model;
  PrcOccurrence& inner = model.AddOccurrence("inner");
  inner.placement = PrcPlacement::At({100, 0, 0});
  const PrcAnnotationItem& note = AddNote(inner.markups, "note", {{0, 0, 0}, {5, 0, 0}});
  PrcOccurrence& root = model.AddOccurrence("root", {}, {inner});
  PrcView& view = AddView(root.views, "frame");
  view.annotationView = true;
  view.annotations = {note};
  ImportedScene scene(model.Write());
  EXPECT_EQ(std::vector<std::string>{"note@100 frame@0 "}, ShownNamesOfViews(scene));
  // The frame's node stands in the root, at x = 0, so its points must hold the 100 of `inner`
  // themselves. The note reaches from 100 to 105, and a tenth of its length, 0.5, stays free at
  // either end.
  const plain::BOX3D frame = scene.Meshes().back()->box;
  EXPECT_FLOAT_EQ(99.5f, frame.min.x);
  EXPECT_FLOAT_EQ(105.5f, frame.max.x);
}

TEST(ViewVisibilities, AnAssemblyMayBeStoredBeforeAllThatItNames) {
  PrcModel model;
  PrcPart& part = AddPart(model, "bolt");
  PrcOccurrence& root = model.AddOccurrence("root");
  model.roots = {{root}};
  PrcFilter& filter = root.entityFilter.emplace();
  filter.active = filter.entitiesIncluded = true;
  std::vector<PrcOccurrence*> sons;
  for (const double x : {0.0, 1.0, 2.0, 3.0}) {
    sons.push_back(&model.AddOccurrence("son", part));
    sons.back()->placement = PrcPlacement::At({x, 0, 0});
    root.sons.push_back(*sons.back());
    if (x < 3) filter.entities.Add<PrcEntityReference>().target = *sons.back();
  }
  PrcView& view = AddView(root.views, "view");
  // Hides the bolt at x = 1 by its whole occurrence, while the copied link below hides the one at
  // x = 2 by naming the item. The filter does not list the son at 3, so the bolt at 0 is left.
  AddLink(view, root.markups, *sons[1], /*shown=*/false);
  // The view takes a copy of what it lists here.
  PrcLinkedItem& copied = root.markups.linkedItems.Add<PrcLinkedItem>();
  copied.target = static_cast<const PrcEntity&>(*part.items.All()[0]);
  copied.occurrence = *sons[2];
  copied.graphics.behaviour = 0;
  view.annotations = {AddNote(sons[0]->markups, "note", {{0, 0, 0}, {1, 0, 0}}), copied};

  ImportedScene scene(model.Write());
  EXPECT_EQ("bolt@0 note@0 bolt@1 bolt@2 ", ShownNames(scene));
  EXPECT_EQ(std::vector<std::string>{"bolt@0 note@0 "}, ShownNamesOfViews(scene));
}

// A box with a lid with a screw, of which there are two.
TEST(ViewVisibilities, AnAssemblyThatIsUsedTwiceHasItsViewsInBothPlaces) {
  PrcModel model;
  PrcPart& part = AddPart(model, "screw");
  const PrcAnnotationItem& note = AddNote(part.markups, "note", {{0, 0, 0}, {5, 0, 0}});
  PrcOccurrence& screw = model.AddOccurrence("screw", part);
  PrcOccurrence& box = model.AddOccurrence("box", AddPart(model, "bottom"),
                                           {model.AddOccurrence("lid", {}, {screw})});
  AddLink(AddView(box.views, "without"), box.markups, screw, /*shown=*/false);
  AddView(box.views, "with").annotations = {note};
  PrcOccurrence& other = model.AddOccurrence("other");
  other.prototype = box;
  other.placement = PrcPlacement::At({10, 0, 0});
  PrcOccurrence& root = model.AddOccurrence("root", {}, {box, other});
  // Seen from the root, the part's note stands at two places, and the view shows both. A link
  // needs a single node, but an annotation takes all that FindAll gives.
  AddView(root.views, "all").annotations = {note};

  ImportedScene scene(model.Write());
  EXPECT_EQ("bottom@0 screw@0 note@0 bottom@10 screw@10 note@10 ", ShownNames(scene));
  // The root comes first though its view is added last, then the two views of `box`, then the same
  // two in `other`. The first pair drops the screw or adds the note at 0, the second at 10.
  const std::vector<std::string> expected = {
      "bottom@0 screw@0 note@0 bottom@10 screw@10 note@10 ",
      "bottom@0 bottom@10 screw@10 ", "bottom@0 screw@0 note@0 bottom@10 screw@10 ",
      "bottom@0 screw@0 bottom@10 ", "bottom@0 screw@0 bottom@10 screw@10 note@10 "};
  EXPECT_EQ(expected, ShownNamesOfViews(scene));
}

// The host has 254 templates.
TEST(ViewVisibilities, AssembliesGetTheirViewsBeforePartsThatAreThereManyTimes) {
  PrcModel model;
  PrcPart& part = AddPart(model, "bolt");
  // A single view, but each of the 300 places of the part gets a camera for it and wants a
  // template.
  AddView(part.views, "of part");
  std::vector<PrcLink> bolts;
  for (int i = 0; i < 300; ++i) bolts.push_back(model.AddOccurrence("bolt", part));
  const PrcOccurrence& plate = model.AddOccurrence("plate", {}, bolts);
  PrcOccurrence& lid = model.AddOccurrence("lid");
  AddView(lid.views, "of assembly");
  model.AddOccurrence("root", {}, {plate, lid});
  ImportedScene scene(model.Write());
  const std::vector<Node*> cameras = Cameras(scene);
  // 300 for the bolts and one for the lid. When the templates run out, SetVisibilitiesPerView
  // still builds cameras and just records no state for them.
  ASSERT_EQ(301u, cameras.size());
  EXPECT_EQ(L"of assembly", cameras[0]->name);
  EXPECT_NE(0, CameraOf(*cameras[0]).linkedTemplate);
}

TEST(ViewVisibilities, AnInstanceHasTheViewsOfItsPrototypeOrOtherFile) {
  for (const bool isExternal : {false, true}) {
    PrcModel model;
    PrcPart& part = AddPart(model, "lid");
    part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}).name = "box";
    PrcOccurrence& original = model.AddOccurrence("original", part);
    PrcLinkedItem& link =
        AddLink(AddView(original.views, "open"), original.markups,
                static_cast<const PrcEntity&>(*part.items.All()[0]), /*shown=*/false);
    // Names the prototype, which has no node of its own here. NamedNodes::In also enters what an
    // occurrence stands for, so the search ends at the instance and finds the lid there.
    link.occurrence = original;
    // Found in the same way, but the node's own entity is the instance and not `original`, so
    // ForEachLink skips the link and the view hides nothing.
    AddLink(AddView(original.views, "whole"), original.markups, original, /*shown=*/true);
    PrcOccurrence& instance = model.AddFile().AddOccurrence("instance");
    (isExternal ? instance.external : instance.prototype) = original;
    instance.graphics.behaviour = 0;  // which its items don't take over
    model.roots = {{instance}};
    ImportedScene scene(model.Write());
    const std::vector<std::string> expected = {"box@0 ", "lid@0 box@0 "};
    EXPECT_EQ(expected, ShownNamesOfViews(scene)) << isExternal;
  }
}

// The frames of a view stand in the view's occurrence, wherever the moved part stands.
TEST(ViewVisibilities, AViewMovesAPartWithinItsOccurrence) {
  for (const double scale : {1.0, 2.0}) {
    PrcModel model;
    if (scale != 1) ScaleScene(model, scale);
    model.File().coordinateSystems.Add<PrcCoordinateSystem>().placement =
        PrcPlacement::At({7, 0, 0});
    PrcPart& part = AddPart(model, "plate");
    const auto& plate = static_cast<const PrcEntity&>(*part.items.All()[0]);
    PrcOccurrence& inner = model.AddOccurrence("inner", part);
    inner.placement = PrcPlacement::Matrix({3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 3, 0, 10, 0, 0, 1});
    PrcOccurrence& outer = model.AddOccurrence("outer", {}, {inner});
    outer.placement = PrcPlacement::At({100, 0, 0});

    // The frame lies at 7 and counts from the occurrence that has the view. Seen from `outer` that
    // is 107, and the node's own matrix is replaced. If `outer` itself moves, `inner` goes along
    // with its 10, which makes 117. Seen from `inner` the 7 is tripled: 100 + 10 + 21 = 131.
    const struct {
      PrcOccurrence& viewed;
      const PrcEntity& moved;
      const PrcOccurrence* target;
      double x;
      // Moved by a second link after the plate. The plate's matrix depends on where `inner` ends
      // up, so ApplyLinks gathers the places from all links before it works out a matrix; the
      // plate stays at 107.
      const PrcOccurrence* movedLater = nullptr;
    } cases[] = {{outer, outer, nullptr, 100 + 7 + 10},
                 {outer, inner, nullptr, 100 + 7},
                 {outer, plate, &inner, 100 + 7},
                 {outer, plate, &inner, 100 + 7, &inner},
                 {inner, plate, nullptr, 100 + 10 + 3 * 7}};
    for (const auto& c : cases) {
      PrcView& view = AddView(c.viewed.views, "view");
      PrcLinkedItem& link = AddLink(view, c.viewed.markups, c.moved, true);
      link.coordinateSystem = 1;
      if (c.target) link.occurrence = *c.target;
      if (c.movedLater) AddLink(view, c.viewed.markups, *c.movedLater, true).coordinateSystem = 1;
    }
    ImportedScene scene(model.Write());
    const std::vector<Node*> cameras = Cameras(scene);
    ASSERT_EQ(std::size(cases), cameras.size());
    for (std::size_t i = 0; i < cameras.size(); ++i) {
      SCOPED_TRACE(testing::Message() << "view " << i << ", scale " << scale);
      scene.Scene().RestoreTemplate(CameraOf(*cameras[i]).linkedTemplate);
      ASSERT_EQ(1u, ShownMeshes(scene).size());
      EXPECT_NEAR(scale * cases[i].x, ShownMeshes(scene)[0]->GetWorldMatrix().m[3][0], 1e-9);
    }
  }
}

TEST(ViewVisibilities, AViewKeepsWhatItsOccurrenceSaysOfItsItems) {
  PrcModel model;
  model.File().coordinateSystems.Add<PrcCoordinateSystem>().placement =
      PrcPlacement::At({7, 0, 0});
  PrcPart& part = AddPart(model, "lid");
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}).name = "box";
  PrcStyle unseen;
  unseen.look = model.File().AddColor(0, 0, 1);
  unseen.flags[0] = 1;  // from neither side
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}).graphics.style =
      model.File().AddStyle(unseen);
  const auto& lid = static_cast<const PrcEntity&>(*part.items.All()[0]);
  const auto& box = static_cast<const PrcEntity&>(*part.items.All()[1]);
  PrcOccurrence& root = model.AddOccurrence("root", part);
  // Said by the root, not by a view: the lid is hidden from the start, and in a view it comes back
  // just where a link names it.
  PrcEntityReference& hidden = root.entityReferences.Add<PrcEntityReference>();
  hidden.target = lid;
  hidden.graphics.behaviour = 0;
  // Puts the box at 7. A link to it brings no other frame, so Apply finds the same one with and
  // without the link and moves nothing.
  PrcEntityReference& moved = root.entityReferences.Add<PrcEntityReference>();
  moved.target = box;
  moved.coordinateSystem = 1;

  const struct {
    const char* what;
    const PrcEntity* shown;
    bool hasFilter;
    const char* result;
  } cases[] = {{"a filter", nullptr, true, "box@7 "},
               {"a filter, and a link to what is hidden", &lid, true, "lid@0 box@7 "},
               {"a filter, and a link to what is moved", &box, true, "box@7 "},
               {"a link to what is moved", &box, false, "box@7 "}};
  for (const auto& c : cases) {
    PrcView& view = AddView(root.views, c.what);
    if (c.shown) AddLink(view, root.markups, *c.shown, true);
    // Active but without layers, so it leaves nothing out. Still it makes ApplyFilters set the
    // visibility of the items anew, and that must bring back neither the lid nor the mesh that
    // shows no side.
    if (c.hasFilter) view.filters.Add<PrcFilter>().active = true;
  }
  ImportedScene scene(model.Write());
  EXPECT_EQ("box@7 ", ShownNames(scene));
  const std::vector<std::string> shown = ShownNamesOfViews(scene);
  ASSERT_EQ(std::size(cases), shown.size());
  for (std::size_t i = 0; i < shown.size(); ++i) EXPECT_EQ(cases[i].result, shown[i]) << cases[i].what;
}

TEST(ViewVisibilities, AViewKeepsWhatTheAssembliesAroundItSay) {
  PrcModel model;
  PrcPart& part = AddPart(model, "plate");
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}).name = "hidden";
  PrcMesh& filtered = part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
  filtered.name = "filtered";
  filtered.graphics.layer = 7;
  PrcOccurrence& inner = model.AddOccurrence("inner", part);
  PrcOccurrence& outer = model.AddOccurrence("outer", {}, {inner});
  PrcEntityReference& hidden = outer.entityReferences.Add<PrcEntityReference>();
  hidden.target = static_cast<const PrcEntity&>(*part.items.All()[1]);
  hidden.graphics.behaviour = 0;
  PrcFilter& outerFilter = outer.filters.Add<PrcFilter>();
  // Leaves out the mesh on layer 7 until the view has an active filter: that one takes the place
  // of this, and "filtered" shows. What `outer` says of the single mesh "hidden" holds in both
  // views.
  outerFilter.active = true;
  outerFilter.layers = {7};

  for (const bool isActive : {false, true}) {
    PrcView& view = AddView(inner.views, "view");
    // The view's filter leaves out this very layer. ApplyFilters is given the look from around the
    // view, not the view's own, so the items do not inherit layer 8 and vanish.
    view.graphics.layer = 8;  // no item stands there for that
    PrcFilter& filter = view.filters.Add<PrcFilter>();
    filter.active = isActive;
    filter.layers = {8};
  }
  ImportedScene scene(model.Write());
  const std::vector<std::string> expected = {"plate@0 ", "plate@0 filtered@0 "};
  EXPECT_EQ(expected, ShownNamesOfViews(scene));
}

TEST(ViewVisibilities, AViewMayNameWhatStandsBelowAllThatItsOccurrenceShows) {
  PrcModel model;
  PrcPart& part = AddPart(model, "bolt");
  PrcMesh& spare = part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
  spare.name = "spare";
  spare.graphics.behaviour = 0;  // hidden
  const PrcOccurrence& lid = model.AddOccurrence("lid", {}, {model.AddOccurrence("bolt", part)});
  PrcOccurrence& root = model.AddOccurrence("root", {}, {lid});
  PrcFilter& filter = root.entityFilter.emplace();
  filter.entitiesIncluded = true;
  // The filter lists the lid, not the spare two levels below. So PassEntityFilters climbs from a
  // named node and hands over what it meets, here the bolt's part, the bolt and the lid.
  filter.entities.Add<PrcEntityReference>().target = lid;
  AddLink(AddView(root.views, "view"), root.markups, spare, /*shown=*/true);
  ImportedScene scene(model.Write());
  EXPECT_EQ("bolt@0 ", ShownNames(scene));
  EXPECT_EQ(std::vector<std::string>{"bolt@0 spare@0 "}, ShownNamesOfViews(scene));
}

TEST(ViewVisibilities, TheFiltersOfAViewHoldForThePartOfItsOccurrenceAlone) {
  PrcModel model;
  PrcPart& inner = AddPart(model, "screw");
  PrcPart& outer = AddPart(model, "plate");
  for (PrcPart* part : {&inner, &outer}) {
    PrcMesh& item = part->AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
    item.name = "on layer";
    item.graphics.layer = 7;  // which may mean something else in another part
  }
  PrcOccurrence& root =
      model.AddOccurrence("root", outer, {model.AddOccurrence("screw", inner)});
  // The same filter once on the root and once on its part. Either drops the plate's item on layer
  // 7 and leaves the screw's, which belongs to another part.
  for (PrcRecords* views : {&root.views, &outer.views}) {
    PrcFilter& filter = AddView(*views, "view").filters.Add<PrcFilter>();
    filter.active = true;
    filter.layers = {7};
  }
  ImportedScene scene(model.Write());
  EXPECT_EQ(std::vector<std::string>(2, "plate@0 screw@0 on layer@0 "), ShownNamesOfViews(scene));
}

TEST(ViewVisibilities, AViewShowsAndHidesBelowWhatItNames) {
  const auto addSet = [](PrcPart& part, const char* first, const char* second) -> PrcSet& {
    PrcSet& set = part.items.Add<PrcSet>();
    PrcPart items;
    for (const char* name : {first, second}) {
      items.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}).name = name;
    }
    set.items = items.items;
    return set;
  };
  const auto item = [](const PrcSet& set, int i) -> PrcStep& {
    return static_cast<PrcStep&>(*set.items.All()[i]);
  };
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcSet& open = addSet(part, "c", "d");
  item(open, 0).graphics.layer = 7;
  constexpr unsigned kHidesAllBelow = 4;
  PrcPart& hiddenPart = AddPart(model, "cover");
  PrcSet& group = addSet(hiddenPart, "e", "f");
  // Hidden by its own look, so f appears in no result, not even where the lid is shown with what
  // it holds.
  item(group, 1).graphics.behaviour = 0;
  PrcOccurrence& knob = model.AddOccurrence("knob", AddPart(model, "screw"));
  PrcOccurrence& lid = model.AddOccurrence("lid", hiddenPart, {knob});
  // Hides the cover, the group and the knob, too. A link that shows the lid has to bring them
  // back, which is the work of ShowGroup.
  lid.graphics.behaviour = kHidesAllBelow;
  PrcSet& hidden = addSet(part, "a", "b");
  hidden.graphics.behaviour = kHidesAllBelow;
  PrcPart ofInner;
  PrcSet& inner = addSet(ofInner, "g", "h");
  // To show g, ShowSetsAbove has to open both sets and keep hidden what else they hold, here a and
  // h.
  hidden.items.Add(inner);
  PrcOccurrence& root = model.AddOccurrence("root", part, {lid});

  const struct {
    // Their order is not to matter. Where the knob and the group are hidden before the lid is
    // shown, they stay hidden, since ApplyLinks shows groups in a first pass and obeys single
    // links in a second.
    std::vector<std::pair<const PrcEntity*, bool>> links;
    bool hasFilter;
    const char* result;
  } cases[] = {
      {{}, true, "d@0 "},
      {{{&open, false}}, true, ""},
      {{{&item(open, 0), true}}, true, "c@0 d@0 "},
      {{{&lid, true}}, false, "c@0 d@0 cover@0 e@0 screw@0 "},
      {{{&knob, false}, {&group, false}, {&lid, true}}, true, "d@0 cover@0 "},
      {{{&knob, true}}, false, "c@0 d@0 screw@0 "},
      {{{&hidden, true}}, false, "c@0 d@0 a@0 b@0 g@0 h@0 "},
      {{{&item(hidden, 0), true}}, true, "d@0 a@0 "},
      {{{&item(hidden, 0), true}, {&hidden, true}}, false, "c@0 d@0 a@0 b@0 g@0 h@0 "},
      {{{&item(inner, 0), true}, {&item(hidden, 1), true}}, false, "c@0 d@0 b@0 g@0 "},
  };
  for (const auto& c : cases) {
    PrcView& view = AddView(root.views, "view");
    for (const auto& [entity, shown] : c.links) AddLink(view, root.markups, *entity, shown);
    if (!c.hasFilter) continue;
    PrcFilter& filter = view.filters.Add<PrcFilter>();
    filter.active = true;
    filter.layers = {7};
  }
  ImportedScene scene(model.Write());
  const std::vector<std::string> shown = ShownNamesOfViews(scene);
  ASSERT_EQ(std::size(cases), shown.size());
  for (std::size_t i = 0; i < shown.size(); ++i) EXPECT_EQ(cases[i].result, shown[i]) << i;
}

TEST(ViewVisibilities, AFrameLeavesATenthOfItsNotesAround) {
  PrcModel model;
  PrcOccurrence& root = model.AddOccurrence("root");
  PrcView& view = AddView(root.views, "view");
  view.annotationView = true;
  view.annotations = {AddNote(root.markups, "note", {{0, 0, 3}, {10, 0, 3}})};
  ImportedScene scene(model.Write());
  const plain::BOX3D box = scene.Meshes()[0]->box;
  // The note is 10 long, so the margin is 1: x goes from 0..10 to -1..11, and y, where the line
  // has no extent, from -1 to 1. The frame lies in the view's plane, at z = 0, although the note
  // is drawn at 3.
  for (const auto& [expected, number] : std::initializer_list<std::pair<float, float>>{
           {-1, box.min.x}, {-1, box.min.y}, {0, box.min.z}, {11, box.max.x}, {1, box.max.y}}) {
    EXPECT_NEAR(expected, number, 1e-6);
  }
  EXPECT_TRUE(GetExtendedStyle(scene.Scene()) & kSceneHasAnnotationViews);
  plain::BOX3D shown;
  scene.Scene().GetBoundingBox(shown, {}, 0, kBoxShown);
  EXPECT_EQ(0, shown.min.x) << "frames do not count";
}

TEST(ViewVisibilities, APlaneIsSeenFromItsFrontInAMirroredPartToo) {
  for (const double x : {1.0, -1.0}) {
    PrcModel model;
    PrcOccurrence& root = model.AddOccurrence("root", AddPart(model, "plate"));
    // With x = -1 the first two axes are (-1, 0, 0) and (0, 1, 0), whose cross product is (0, 0,
    // -1): a front worked out from these would face down. The z axis itself is not mirrored, so
    // the camera belongs above the plate both times.
    root.placement = PrcPlacement::Matrix({x, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    AddView(root.views, "top").annotationView = true;
    ImportedScene scene(model.Write());
    EXPECT_GT(CameraOf(*Cameras(scene).at(0)).position->z, 1);
  }
}

TEST(ViewVisibilities, ACameraHasTheNameAndTheSectionOfItsView) {
  PrcModel model;
  PrcOccurrence& root = model.AddOccurrence("root", AddPart(model, "plate"));
  root.placement = PrcPlacement::At({10, 0, 0});
  PrcView& view = AddView(root.views, "front.cut");
  view.scene = PrcScene();
  // Counts from the root, which stands at x = 10, so the section has to lie at (10, 0, 3) in the
  // scene.
  view.scene->clippingPlanes.Add<PrcPlane>().placement = PrcPlacement::At({0, 0, 3});
  view.scene->camera = PrcCamera();
  view.scene->absolute = true;

  ImportedScene scene(model.Write());
  Node& node = *Cameras(scene).at(0);
  Camera& camera = CameraOf(node);
  EXPECT_EQ(L"front.cut", node.name);
  ASSERT_EQ(1u, camera.sections.size());
  EXPECT_EQ(10, camera.sections[0].m[3][0]);
  EXPECT_EQ(3, camera.sections[0].m[3][2]);
  EXPECT_EQ(0, camera.position->x) << "it counts from the middle of the model";
  // The camera and the view's node hold each other's address under the same parameter, so either
  // leads to the other.
  auto* viewNode = reinterpret_cast<e3_NODE*>(camera.GetParam(kParamCamera, 0, kValueNone));
  EXPECT_EQ(e3_Address(&camera), viewNode->GetParam(kParamCamera, 0, kValueNone));
}

TEST(ViewVisibilities, ACrossSectionLiesInThePlaneOfItsView) {
  PrcModel model;
  PrcOccurrence& root = model.AddOccurrence("root", AddPart(model, "plate"));
  PrcView& stored = AddView(root.views, "cut");
  // The clipping planes below get no placement of their own, yet the section checked at the end
  // lies at z = 7: they count from the plane of the view.
  stored.plane->placement = PrcPlacement::At({0, 0, 7});
  stored.scene = PrcScene();
  for (int i = 0; i < 2; ++i) stored.scene->clippingPlanes.Add<PrcPlane>();
  AddView(root.views, "plain");
  const ModelReader read(model.Write());
  ASSERT_TRUE(read.isRead);
  const QvSArray<QvPtr<QvView>>& views = read.Occurence(0, 0)->ViewsData();
  ASSERT_EQ(2u, views.GetSize());

  headless::Scene scene;
  e3_NODE* const node = scene.CreateNode(0, 0, "e3_camera");
  const auto build = &QvPMITessellationBuilder::BuildCrossSection;
  EXPECT_TRUE(build(node, views[0], QvMatrix()));
  // Turned down are a view without clipping planes, no view at all, and a node without a camera
  // that could take a section.
  EXPECT_FALSE(build(node, views[1], QvMatrix()));
  EXPECT_FALSE(build(node, nullptr, QvMatrix()));
  EXPECT_FALSE(build(scene.CreateNode(0, 0, nullptr), views[0], QvMatrix()));
  const Camera& camera = *static_cast<Camera*>(node->GetObject(kClassCamera));
  ASSERT_EQ(2u, camera.sections.size());
  EXPECT_EQ(7, camera.sections[1].m[3][2]);
}

// A plane without end has no size that a picture could show.
TEST(ViewVisibilities, AViewOfNothingElseHasACamera) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  const double h = 12345;
  // A square of 24690 a side, but infinite by its kind. stBoxOf leaves such nodes out; if it
  // counted the square, the zoom would have to bring all of that into the picture and be far
  // smaller than 1.
  part.items.Add<PrcPlaneItem>().tessellation = std::make_shared<PrcTriangles>(
      PrcTriangleList({{-h, -h, 9}, {h, -h, 9}, {h, h, 9}, {-h, h, 9}}, {{0, 1, 2}, {0, 2, 3}}));
  AddView(model.AddOccurrence("root", part).views, "empty").annotationView = true;
  ImportedScene scene(model.Write());
  EXPECT_FLOAT_EQ(3.4f, *CameraOf(*Cameras(scene).at(0)).parameters.Find<float>(kParamZoom));
}

TEST(ViewVisibilities, ADamagedCameraCostsItself) {
  PrcModel model;
  PrcOccurrence& root = model.AddOccurrence("root", AddPart(model, "plate"));
  PrcScene seen;
  seen.camera = PrcCamera();
  AddView(root.views, "sound").scene = seen;
  // Not a number in x, and in z one beyond the range of float, which ends at about 3.4e38.
  seen.camera->location = {std::nan(""), 0, 1e300};
  AddView(root.views, "damaged").scene = seen;
  ImportedScene scene(model.Write());
  const std::vector<Node*> cameras = Cameras(scene);
  ASSERT_EQ(2u, cameras.size());
  EXPECT_TRUE(CameraOf(*cameras[0]).position);
  EXPECT_FALSE(CameraOf(*cameras[1]).position);
  // The damaged camera gets no position, but its node is there, and the view's state is still
  // recorded for it.
  EXPECT_NE(0, CameraOf(*cameras[1]).linkedTemplate);
}
