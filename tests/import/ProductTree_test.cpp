// Whole files, as far as they become a tree of nodes.
#include <gtest/gtest.h>

#include "foundation/QvScopedValue.h"
#include "host/headless/Matrix.h"
#include "host/headless/Sprite.h"
#include "host/headless/Text.h"
#include "host/scene/GetMeta.h"
#include "tests/support/CommaLocale.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcEveryRecord.h"
#include "tests/support/PrcGeometry.h"
#include "tests/support/PrcModel.h"

namespace {

using headless::Node;

// Compares the name up to its last dot, so a node called "item.5" is found as "item"; without a
// dot, rfind gives npos and the whole name counts. The first match in scene order is returned, and
// a missing name throws, which the tests use as a check of its own.
Node& Find(headless::Scene& scene, const std::wstring& name) {
  for (e3_NODE* each : scene.nodes) {
    auto* node = static_cast<Node*>(each);
    if (node->name.substr(0, node->name.rfind(L'.')) == name) return *node;
  }
  throw std::runtime_error("no such node");
}

// An entity without an identifier of its own keeps its name as it is.
template <class Entity>
Entity& WithoutIdentifier(Entity& entity) {
  // The same reference comes back, so a call can be wrapped around the creation of an entity and
  // the result still be edited or linked.
  entity.ids.prc = 0;
  return entity;
}

// Makes a right triangle with legs of 4 along x and 3 along y, in the plane z = 0. The returned
// mesh is the one in the part, so callers set its layer, style or attributes afterwards.
PrcMesh& AddTriangle(PrcPart& part, const char* name, unsigned style = 0) {
  PrcMesh& mesh = part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}, style);
  mesh.name = name;
  return mesh;
}

}  // namespace

// A name splits at its dot into a base and a suffix. A place without a base takes that of its
// prototype: ".4" of "Bolt.1" shows as "Bolt.4", the prototype's own suffix being dropped. What
// stands below and has no suffix gets that of the place around it, as "Face" becomes "Face4".
TEST(ProductTree, NodesAreNamedByTheirEntityAndTheirPlace) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  WithoutIdentifier(AddTriangle(part, "Face"));
  const auto prototype = [&](const char* name) -> PrcOccurrence& {
    return WithoutIdentifier(model.AddOccurrence(name, part));
  };
  // Has no part or sons of its own and gets its content only through the prototype.
  const auto instance = [&](const char* name, PrcOccurrence& of) -> PrcOccurrence& {
    PrcOccurrence& occurrence = WithoutIdentifier(model.AddOccurrence(name));
    occurrence.prototype = of;
    return occurrence;
  };
  PrcOccurrence& bolt1 = prototype("Bolt.1");
  PrcOccurrence& bolt = prototype("Bolt");
  PrcOccurrence& inside = prototype("Inside");
  // A suffix this long is missing from the expected name of the node "Nut", yet the face below
  // still carries all 300 letters.
  const std::string text(300, 'x');
  std::vector<PrcLink> sons = {instance("Screw.3", bolt1), instance(".4", bolt1),
                               instance(".5", bolt), prototype(".6"),
                               prototype(("Nut." + text).c_str())};
  sons.push_back(WithoutIdentifier(model.AddOccurrence("Box.1", {}, {inside})));
  WithoutIdentifier(model.AddOccurrence("Assembly", {}, sons));

  ImportedScene scene(model.Write());
  EXPECT_EQ(
      "\n"  // nothing tells one of its places from another
      "  Screw.3\n"
      "    Face3\n"
      "  Bolt.4\n"
      "    Face4\n"
      "  Bolt.5\n"
      "    Face5\n"
      "  node.66\n"
      "    Face6\n"
      "  Nut\n"
      "    Face" + text + "\n"
      "  Box.1\n"
      "    Inside1\n"
      "      Face1\n",
      Tree(scene.Scene()));
}

namespace {

// What authoring systems leave about their units: the length of one in millimetres, and a factor.
PrcAttribute UnitSettings(double type, double value) {
  // The titles tell the two values apart. They are set afterwards because the initializer gives
  // only the values; tests pass 0 for the one they don't exercise.
  PrcAttribute settings = {"__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsFlag", {type, value}};
  settings.values[0].title = "__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsType";
  settings.values[1].title = "__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsValue";
  return settings;
}

using Matrix = std::array<double, 16>;  // column by column

// Works out expected positions independently of the importer. Elements 12 to 14 are the shift, and
// the bottom row is ignored, so only affine matrices fit: a shift of 5 along x takes (1, 2, 3) to
// (6, 2, 3).
PrcPoint Apply(const Matrix& m, const PrcPoint& p) {
  PrcPoint moved;
  for (int i = 0; i < 3; ++i) {
    moved[i] = m[i] * p[0] + m[4 + i] * p[1] + m[8 + i] * p[2] + m[12 + i];
  }
  return moved;
}

}  // namespace

// One part stands in three wheels, and the axle with two of them stands both in the front and
// directly in the car. That makes five places of a single mesh, each with its own chain of
// matrices and its own name and colour.
TEST(ProductTree, APartShowsInManyPlacesWithManyLooks) {
  PrcModel model;
  model.section.attributes = {UnitSettings(0, 2)};
  // Black and red differ in their first component, so the check further down needs to read only x
  // of the diffuse colour.
  const unsigned black = model.AddStyle({0, 0, 0});
  const unsigned red = model.AddStyle({1, 0, 0});
  PrcPart& part = model.AddPart();
  PrcMesh& tyre = AddTriangle(part, "tyre");
  tyre.graphics.style = black;

  // Quarter turns about z and x, a shift, and a doubling along y.
  const Matrix turned = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 1, 2, 3, 1};
  const Matrix tilted = {1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 9, 1};
  const Matrix moved = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 0, 0, 1};
  const Matrix stretched = {1, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  const auto wheel = [&](const char* name, const Matrix& place) -> PrcOccurrence& {
    PrcOccurrence& occurrence = model.AddOccurrence(name, part);
    occurrence.placement = PrcPlacement::Matrix(place);
    return occurrence;
  };
  // The reference changes how the tyre looks inside this one occurrence. The mesh itself stays
  // black and is still called "tyre" in the left wheel.
  const auto rename = [&](PrcOccurrence& occurrence, const char* name) {
    auto& reference = occurrence.entityReferences.Add<PrcEntityReference>();
    reference.name = name;
    reference.graphics.style = red;
    reference.target = tyre;
  };
  PrcOccurrence& left = wheel("left", turned);
  PrcOccurrence& right = wheel("right", moved);
  PrcOccurrence& spare = wheel("spare", stretched);
  rename(right, "band");
  rename(spare, "");  // it only has another colour
  PrcOccurrence& axle = model.AddOccurrence("axle", {}, {left, right});
  axle.placement = PrcPlacement::Matrix(tilted);
  PrcOccurrence& front = model.AddOccurrence("front", {}, {axle});
  front.placement = PrcPlacement::Matrix(moved);
  PrcOccurrence& car = model.AddOccurrence("car", {}, {front, axle, spare});
  car.placement = PrcPlacement::Matrix(turned);

  ImportedScene scene(model.Write());
  EXPECT_EQ(
      "car\n"
      "  front\n"
      "    axle\n"
      "      left\n"
      "        tyre\n"
      "      right\n"
      "        band\n"
      "  axle\n"
      "    left\n"
      "      tyre\n"
      "    right\n"
      "      band\n"
      "  spare\n"
      "    tyre\n",
      Tree(scene.Scene()));

  // From the inside out, and last the factor of the settings.
  const std::vector<std::vector<Matrix>> places = {{turned, tilted, moved, turned},
                                                   {moved, tilted, moved, turned},
                                                   {turned, tilted, turned},
                                                   {moved, tilted, turned},
                                                   {stretched, turned}};
  // One entry for each row of places: the left wheels keep the black of the mesh, while the right
  // ones and the spare have the red of their reference.
  const float colors[] = {0, 1, 0, 1, 1};
  std::size_t i = 0;
  for (e3_NODE* node : scene.Scene().nodes) {
    auto* mesh = static_cast<headless::Mesh*>(node->GetObject(kClassMesh));
    if (!mesh) continue;
    // Stops the test before places and colors are read past their ends, should the scene hold more
    // meshes than expected.
    ASSERT_LT(i, places.size());
    SCOPED_TRACE(i);
    PrcPoint expected = {1, 2, 3};
    // The innermost matrix comes first. For the spare, (1, 2, 3) is stretched to (1, 4, 3) and
    // then turned to (-3, 3, 6); with the factor 2 of the settings the scene must show (-6, 6,
    // 12).
    for (const Matrix& place : places[i]) expected = Apply(place, expected);
    const plain::POINT3D point = headless::Transform({1, 2, 3}, node->GetWorldMatrix());
    EXPECT_FLOAT_EQ(2 * expected[0], point.x);
    EXPECT_FLOAT_EQ(2 * expected[1], point.y);
    EXPECT_FLOAT_EQ(2 * expected[2], point.z);
    // The colour may hang on the faces or on the mesh as a whole, and materials of faces go first.
    e3_MATERIAL* material = mesh->faceMaterials ? mesh->faceMaterials[0] : mesh->material;
    EXPECT_EQ(colors[i], material->GetDiffuse().x);
    ++i;
  }
  // Without this, a scene that lacks some of the places would pass.
  EXPECT_EQ(places.size(), i);
}

// References gather along the path from the instance through its prototype down to the part. Items
// a, b and c are each renamed at another level, and b at two levels, where the name given by the
// inner occurrence has to stand.
TEST(ProductTree, EachAssemblyAddsToWhatThoseAroundItSay) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcMesh* const items[] = {&AddTriangle(part, "a"), &AddTriangle(part, "b"),
                            &AddTriangle(part, "c")};
  const auto rename = [&](PrcOccurrence& occurrence, int item, const char* name) {
    auto& reference = occurrence.entityReferences.Add<PrcEntityReference>();
    reference.name = name;
    reference.target = *items[item];
  };
  PrcOccurrence& inner = model.AddOccurrence("inner", part);
  rename(inner, 1, "b of inner");
  // The nameless occurrence in between has no references, so those of the outer one must reach
  // through a level that says nothing.
  PrcOccurrence& outer = model.AddOccurrence("outer", {}, {model.AddOccurrence("", {}, {inner})});
  rename(outer, 0, "a of outer");
  rename(outer, 1, "b of outer");
  PrcOccurrence& instance = model.AddOccurrence("instance");
  instance.prototype = outer;
  rename(instance, 2, "c of instance");
  ImportedScene scene(model.Write());
  // Find throws for a name that is not in the scene, so not throwing is the whole check.
  for (const wchar_t* name : {L"a of outer", L"b of inner", L"c of instance"}) {
    EXPECT_NO_THROW(Find(scene.Scene(), name)) << headless::Utf8(name);
  }
}

// The settings win over a stated unit: 25.4 mm gives 0.0254 m although the model says 10. An
// occurrence only tells that the unit is known, and the number still comes from the model, so 10
// mm gives 0.01 m. If nobody states it, the 10 is ignored and the parameter is 0.
TEST(ProductTree, UnitsComeFromTheSettingsOrFromWhatTheFileStates) {
  const struct {
    const char* what;
    double settings;
    bool modelStatesIt;
    bool occurrenceStatesIt;
    double unit;
    float metres;
  } cases[] = {{"settings first", 25.4, true, true, 10, 0.0254f},
               {"stated by the model", 0, true, false, 1, 0.001f},
               {"stated by an occurrence", 0, false, true, 10, 0.01f},
               {"stated by nobody", 0, false, false, 10, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcModel model;
    // A length of 0 in the table stands for a model without such settings; the attribute is then
    // not written at all.
    if (c.settings != 0) model.section.attributes = {UnitSettings(c.settings, 0)};
    model.unitIsKnown = c.modelStatesIt;
    model.unit = c.unit;
    model.AddOccurrence("root").unitIsKnown = c.occurrenceStatesIt;
    ImportedScene scene(model.Write());
    const float* metres = scene.Scene().parameters.Find<float>(kParamUnits);
    // The parameter must exist in each case, also when the unit is unknown and its value is 0.
    ASSERT_TRUE(metres);
    EXPECT_EQ(c.metres, *metres);
  }
}

// Two outcomes are told apart here. What is removed or suppressed has no node in the tree, while
// what is hidden or filtered out keeps its node and is marked with an exclamation mark.
TEST(ProductTree, ShowsWhatFlagsAndFiltersLeave) {
  constexpr unsigned kRemoved = 0x2001;
  PrcModel model;
  PrcPart& part = model.AddPart();
  AddTriangle(part, "on layer 1").graphics.layer = 1;
  AddTriangle(part, "on layer 2").graphics.layer = 2;
  AddTriangle(part, "hidden").graphics.behaviour = 0;
  AddTriangle(part, "removed").graphics.behaviour = kRemoved;
  PrcOccurrence& plain = model.AddOccurrence("plain", part);
  PrcOccurrence& suppressed = model.AddOccurrence("suppressed", part);
  suppressed.behaviour = 1;
  PrcOccurrence& removed = model.AddOccurrence("removed", part);
  removed.graphics.behaviour = kRemoved;

  PrcFilter withoutLayer2;
  withoutLayer2.active = true;
  withoutLayer2.layers = {2};
  // Its filter names layer 1 but is not active, so layer 1 stays visible below it. Layer 2 is
  // still hidden there, by the active filter of the occurrence around it.
  PrcOccurrence& unfiltered = model.AddOccurrence("with a filter that is off", {}, {plain});
  unfiltered.filters.Add<PrcFilter>().layers = {1};
  PrcOccurrence& layered = model.AddOccurrence("layered", {}, {plain, unfiltered});
  layered.filters.Add(withoutLayer2);

  // With included set, only what belongs to the entity stays visible; otherwise just that entity
  // is hidden. The filter has to be made active, or it would have no say.
  const auto filterBy = [](PrcOccurrence& occurrence, const PrcEntity& entity, bool included) {
    PrcFilter filter;
    filter.active = true;
    filter.entitiesIncluded = included;
    filter.entities.Add<PrcEntityReference>().target = entity;
    occurrence.entityFilter = filter;
  };
  // This is the item "on layer 1", the first one added to the part. The next two occurrences
  // filter by it in opposite ways.
  const auto& first = static_cast<const PrcEntity&>(*part.items.All()[0]);
  PrcOccurrence& only = model.AddOccurrence("only the first", part);
  PrcOccurrence& others = model.AddOccurrence("all others", part);
  PrcPart& otherPart = model.AddPart();
  AddTriangle(otherPart, "other item");
  PrcOccurrence& other = model.AddOccurrence("other", otherPart);
  PrcOccurrence& group = model.AddOccurrence("only plain", {}, {other, plain});
  filterBy(only, first, true);
  filterBy(others, first, false);
  filterBy(group, plain, true);
  // Both filters apply at once: the outer one hides "other item", and the one inside "all others"
  // still hides the item on layer 1, although the outer filter includes that occurrence.
  PrcOccurrence& filteredTwice = model.AddOccurrence("only all others", {}, {other, others});
  filterBy(filteredTwice, others, true);
  // The same occurrence stands once inside the lid and once beside it, and only the one inside may
  // show. What a filter decides therefore depends on the path to an occurrence, not on the
  // occurrence alone.
  PrcOccurrence& lid = model.AddOccurrence("lid", {}, {plain});
  PrcOccurrence& twins = model.AddOccurrence("only the lid", {}, {lid, plain});
  filterBy(twins, lid, true);
  // The plain occurrence comes first and last, with the filtered groups in between, to see that
  // filters leave no trace on what is shared.
  model.AddOccurrence("root", {}, {plain, suppressed, removed, layered, only, others, group,
                                   filteredTwice, twins, plain});

  ImportedScene scene(model.Write());
  const std::string all = "  plain\n    on layer 1\n    on layer 2\n    hidden!\n";
  EXPECT_EQ("root\n" + all +
                "  layered\n"
                "    plain\n"
                "      on layer 1\n"
                "      on layer 2!\n"
                "      hidden!\n"
                "    with a filter that is off\n"
                "      plain\n"
                "        on layer 1\n"
                "        on layer 2!\n"
                "        hidden!\n"
                "  only the first\n"
                "    on layer 1\n"
                "    on layer 2!\n"
                "    hidden!\n"
                "  all others\n"
                "    on layer 1!\n"
                "    on layer 2\n"
                "    hidden!\n"
                "  only plain\n"
                "    other\n"
                "      other item!\n"
                "    plain\n"
                "      on layer 1\n"
                "      on layer 2\n"
                "      hidden!\n"
                "  only all others\n"
                "    other\n"
                "      other item!\n"
                "    all others\n"
                "      on layer 1!\n"
                "      on layer 2\n"
                "      hidden!\n"
                "  only the lid\n"
                "    lid\n"
                "      plain\n"
                "        on layer 1\n"
                "        on layer 2\n"
                "        hidden!\n"
                "    plain\n"
                "      on layer 1!\n"
                "      on layer 2!\n"
                "      hidden!\n" +
                all,
            Tree(scene.Scene()));
}

// The shell has no name, part or attributes of its own. Its node must take the name, the renamed
// item, the saved view and the metadata from the occurrence it points to in the other file.
TEST(ProductTree, AnEmptyShellShowsAllThatItsOtherFileSays) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcMesh& item = AddTriangle(part, "item");
  PrcOccurrence& bolt = model.AddOccurrence("bolt", part);
  PrcEntityReference& reference = bolt.entityReferences.Add<PrcEntityReference>();
  reference.name = "thread";
  reference.target = item;
  bolt.views.Add<PrcView>().name = "saved";
  bolt.attributes = {{"Material", {"steel"}}};
  PrcOccurrence& shell = model.AddFile().AddOccurrence("");
  shell.external = bolt;
  // Makes the shell the only root, so the bolt can get into the scene only through it.
  model.roots = {{shell}};
  ImportedScene scene(model.Write());
  EXPECT_EQ("bolt\n  thread\n  bolt.PRODUCT VIEWS\n    saved\nsaved\n", Tree(scene.Scene()));
  e3_var basic = GetMeta(&Find(scene.Scene(), L"bolt"), "Basic", /*add=*/0);
  EXPECT_STREQ("steel", basic.At("Material")->c_str());
}

// Without flags both roots show. As soon as the second is flagged as a view, one root is chosen:
// the one with the default flag, or else the first. The chosen root's own node is dropped and its
// sons move up, unless it holds a part or a saved view, which need the node.
TEST(ProductTree, OneViewOfTheProductIsShown) {
  constexpr unsigned kView = 0x10;
  constexpr unsigned kDefaultView = 0x11;
  const struct {
    unsigned first, second;
    bool hasPart, hasSavedView;  // the second one
    const char* tree;
  } cases[] = {{0, 0, false, false, "front\n  a\nback\n  b\n"},
               {kView, kView, false, false, "a\n"},
               {kView, kDefaultView, false, false, "b\n"},
               {kView, kDefaultView, true, false, "back\n  item\n  b\n"},
               {kView, kDefaultView, false, true,
                "back\n  b\n  back.PRODUCT VIEWS\n    saved\nsaved\n"},
               {0, kView, false, false, "a\n"}};
  for (const auto& c : cases) {
    PrcModel model;
    PrcOccurrence& front = model.AddOccurrence("front", {}, {model.AddOccurrence("a")});
    PrcOccurrence& back = model.AddOccurrence("back", {}, {model.AddOccurrence("b")});
    front.productFlags = c.first;
    back.productFlags = c.second;
    if (c.hasSavedView) back.views.Add<PrcView>().name = "saved";
    if (c.hasPart) {
      PrcPart& part = model.AddPart();
      AddTriangle(part, "item");
      back.part = part;
    }
    model.roots = {{front}, {back}};
    // The scene is a temporary that lives until the end of this statement, long enough for Tree to
    // walk it.
    EXPECT_EQ(c.tree, Tree(ImportedScene(model.Write()).Scene()));
  }
}

// A titled value gets the key "attribute/title", an untitled one just the name of the attribute.
// Names that begin with a number sign get a space in front, and the two projections end up as
// parameters of the node instead of metadata.
TEST(ProductTree, AttributesBecomeMetadata) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcMesh& item = AddTriangle(part, "item");
  // The values cover whole numbers, fractions, times and text beyond ASCII. The time is one day in
  // seconds, hence January 2nd, 1970. The last value stays untitled and so appears under "Size"
  // alone.
  PrcAttribute size = {"Size", {12, 0.25, PrcAttributeValue::Time(86400), "gr\u00f6\u00dfer"}};
  size.values[0].title = "teeth";
  size.values[1].title = "width";
  size.values[2].title = "made";
  item.attributes = {size,
                     {"Author", {"Ann"}},
                     {"#10-32 thread", {"left"}},
                     {"#10 washer", {2}},
                     {3u, {"known by its number"}},
                     {"__PRC_RESERVED_ATTRIBUTE_Other", {"not shown"}},
                     {"__PRC_EXTERNAL_ATTRIBUTE_Other", {"not shown"}},
                     {"__PRC_RESERVED_ATTRIBUTE_GeoRefProj", {"", "earth"}},
                     {"__PRC_RESERVED_ATTRIBUTE_GeoMasterProj1", {"moon"}}};
  PrcAttribute stock = {"Stock", {5, 6}};
  stock.values[0].title = "here";
  stock.values[1].title = "there";
  part.attributes = {{"Material", {"steel"}}, {"Made by", {"us"}}, stock};
  // The part already has its own stock with 5 and 6, so this changes only what the occurrence will
  // say. Merging goes by key and not by attribute: "here" becomes 4 from the occurrence, and
  // "there" stays 6 from the part.
  stock.values = {4};
  stock.values[0].title = "here";
  PrcOccurrence& occurrence = model.AddOccurrence("root", part);
  occurrence.attributes = {{"Price", {7}}, {"Material", {"brass"}}, stock};

  // Has to be in place before the import: numbers must be written with a point whatever the locale
  // says, so the width is "0.25" and not "0,25".
  const CommaLocale comma;
  ImportedScene scene(model.Write());
  // Copies the entries into a sorted map, so their order in the scene doesn't matter. If the
  // metadata is no object, the pointer stays null, the loop is skipped and the comparison fails on
  // an empty map.
  const auto metadata = [&](const wchar_t* name) {
    std::map<std::string, std::string> entries;
    const e3_var basic = GetMeta(&Find(scene.Scene(), name), "Basic", /*add=*/0);
    e3_varObject* object = nullptr;
    basic.copy_to(object);
    for (int i = 0; object && i < object->size(); ++i) {
      entries[object->KeyAt(i, nullptr)] = object->ValueAt(i)->c_str();
    }
    return entries;
  };
  const std::map<std::string, std::string> ofItem = {{"Size/teeth", "12"},
                                                     {"Size/width", "0.25"},
                                                     {"Size/made", "Fri Jan  2 00:00:00 1970"},
                                                     {"Size", "gr\u00f6\u00dfer"},
                                                     {"Author", "Ann"},
                                                     {" #10-32 thread", "left"},
                                                     {" #10 washer", "2"},
                                                     {"Subject", "known by its number"}};
  const std::map<std::string, std::string> ofRoot = {{"Material", "brass"},
                                                     {"Made by", "us"},
                                                     {"Price", "7"},
                                                     {"Stock/here", "4"},
                                                     {"Stock/there", "6"}};
  EXPECT_EQ(ofItem, metadata(L"item"));
  EXPECT_EQ(ofRoot, metadata(L"root"));
  // Eight entries of the item and five of the root make 13; merged keys such as "Material" count
  // once.
  EXPECT_EQ(ofItem.size() + ofRoot.size(), scene.Scene().parameters.Word(kParamMetadataEntries));
  headless::ParameterStore& parameters = Find(scene.Scene(), L"item").parameters;
  EXPECT_EQ("earth", *parameters.Find<std::string>(kParamGeoReferenceProjection));
  EXPECT_EQ("moon", *parameters.Find<std::string>(kParamGeoMasterProjection));
}

// A long text counts as many, so that a thousand places do for fifty thousand.
TEST(ProductTree, EachPlaceOfAPartHasItsMetadata) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  part.attributes = {{"Norm", {std::string(100'000, 'x').c_str()}}};
  PrcLink link = model.AddOccurrence("screw", part);
  // Each round puts ten links to the previous group into a new one, so four occurrences in the
  // file become 10, 100 and at last 1000 places of the screw.
  for (int level = 0; level < 3; ++level) {
    link = model.AddOccurrence("group", {}, std::vector<PrcLink>(10, link));
  }
  ImportedScene scene(model.Write());
  EXPECT_EQ(1000u, scene.Scene().parameters.Word(kParamMetadataEntries));
}

// A mirrored place reverses the corners of its triangles to keep their front outside. Two mirrors,
// one inside the other, cancel out, so "twice" must show the triangle as "plain" does.
TEST(ProductTree, MirroredPlacesTurnTheirTriangles) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  AddTriangle(part, "");
  PrcOccurrence& plain = model.AddOccurrence("plain", part);
  PrcOccurrence& mirrored = model.AddOccurrence("mirrored", {}, {plain});
  // The placement is optional, so one must be put there before its behaviour can be set.
  mirrored.placement = PrcPlacement();
  mirrored.placement->behaviour = 0x04;
  PrcOccurrence& twice = model.AddOccurrence("twice", {}, {mirrored});
  twice.placement = mirrored.placement;
  model.AddOccurrence("root", {}, {plain, mirrored, twice, mirrored});

  ImportedScene scene(model.Write());
  const std::vector<headless::Mesh*> meshes = scene.Meshes();
  ASSERT_EQ(4u, meshes.size());
  const auto corners = [&](int mesh) {
    const e3_FACE& face = meshes[mesh]->faces[0];
    return std::vector<int>(face.points, face.points + 3);
  };
  EXPECT_EQ(corners(0), corners(2));
  // An even number of mirrors needs no copy, and the original mesh is shared.
  EXPECT_EQ(meshes[0], meshes[2]);
  EXPECT_EQ((std::vector<int>{0, 2, 1}), corners(1));
  EXPECT_EQ(meshes[1], meshes[3]);  // one turned copy for all
}

// The axes are a twentieth of the extent of the scene: the mesh is 200 long, which gives 10, and
// at a scale of 4 it is 800 long, which gives 40. With nothing to measure, the length is 1 and the
// scale doesn't change it.
TEST(ProductTree, CoordinateSystemsShowAsAxes) {
  const struct {
    const char* what;
    bool hasMesh;
    double scale;
    float length;
  } cases[] = {
      {"a twentieth of the scene", true, 1, 10},
      {"the same in a scaled place", true, 4, 40},
      {"nothing else in the scene", false, 4, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PrcModel model;
    PrcPart& part = model.AddPart();
    // All three corners lie on the x axis, so the extent is exactly 200 along x and nothing along
    // y and z.
    if (c.hasMesh) part.AddMesh({{0, 0, 0}, {200, 0, 0}, {100, 0, 0}}, {{0, 1, 2}});
    PrcCoordinateSystem& system = part.items.Add<PrcCoordinateSystem>();
    system.name = "axes";
    system.placement = PrcPlacement::At({5, 0, 0});
    const double s = c.scale;
    model.AddOccurrence("root", part).placement =
        PrcPlacement::Matrix({s, 0, 0, 0, 0, s, 0, 0, 0, 0, s, 0, 0, 0, 0, 1});

    ImportedScene scene(model.Write());
    const auto& sprite = static_cast<const headless::Sprite&>(*Find(scene.Scene(), L"axes").object);
    // The origin moves with the scale of the place, from 5 to 20 at a scale of 4.
    EXPECT_EQ(5 * s, sprite.position.x);
    ASSERT_EQ(3u, sprite.lines.size());
    for (int i = 0; i < 3; ++i) {
      const e3_SPRITELINE& line = sprite.lines[i];
      const plain::POINT3D &from = line.from->drawn, &to = line.to->drawn;
      const float length[3] = {to.x - from.x, to.y - from.y, to.z - from.z};
      const float color[3] = {line.color.x, line.color.y, line.color.z};
      for (int k = 0; k < 3; ++k) {
        // Line i runs along axis i only and has only component i of its colour: x is red, y green
        // and z blue.
        EXPECT_EQ(i == k ? c.length : 0, length[k]);
        EXPECT_EQ(i == k ? 1 : 0, color[k]);
      }
    }
  }
}

TEST(ProductTree, FilesThatCannotBeReadLeaveTheSceneEmpty) {
  PrcModel model;
  model.AddOccurrence("root");
  std::vector<unsigned char> file = model.Write();
  // The file is captured by reference, so each call imports its current bytes. The errors are
  // returned as a copy, because the scene is gone by then.
  const auto import = [&] {
    ImportedScene scene(file);
    EXPECT_EQ(0, scene.Scene().nodes.count);
    EXPECT_EQ(1, scene.Scene().materials.count);
    EXPECT_TRUE(scene.Scene().parameters.values.empty());
    return scene.Scene().errors;
  };
  PrcSetWord(file, kPrcMinimalVersion, 9000);
  EXPECT_EQ(std::vector<int>{kErrorNewerReaderNeeded}, import());
  // Written anew to undo the false version; otherwise the shortened file would be refused for that
  // reason already.
  file = model.Write();
  // A file with its end cut off adds no error to the list, but it must leave the scene just as
  // empty.
  file.resize(file.size() - 9);
  EXPECT_EQ(std::vector<int>(), import());
}

// Trees that are small in the file and too large for any scene.
TEST(ProductTree, HostileTreesEnd) {
  for (const int levels : {18, 40}) {  // half a million nodes, and more than can be counted
    PrcModel doubling;
    PrcLink link = doubling.AddOccurrence("");
    // Each level doubles the places below it: 18 levels make 524,287 nodes, and 40 make over two
    // million million, too many for 32 bits. The scene has to stay empty rather than hold part of
    // such a tree.
    for (int i = 0; i < levels; ++i) link = doubling.AddOccurrence("", {}, {link, link});
    EXPECT_EQ(0, ImportedScene(doubling.Write()).Scene().nodes.count);
  }

  // Few enough nodes, but 900 prototypes are asked what each one shows.
  PrcModel asking;
  PrcLink instance = asking.AddOccurrence("");
  // Builds a chain in which each occurrence has the previous one as its prototype, so the content
  // of the last is found only after 900 steps.
  for (int i = 0; i < 900; ++i) {
    PrcOccurrence& next = asking.AddOccurrence("");
    next.prototype = instance;
    instance = next;
  }
  // Three levels of thirty give 27,000 places, about 28,000 nodes with the groups. Following the
  // whole chain for each place would take over 24 million steps, and that is what must be refused.
  for (int i = 0; i < 3; ++i) {
    instance = asking.AddOccurrence("", {}, std::vector<PrcLink>(30, instance));
  }
  EXPECT_EQ(0, ImportedScene(asking.Write()).Scene().nodes.count);

  PrcModel deep;
  PrcLink link = deep.AddOccurrence("");
  // One son per level, 100,000 levels deep: a walk that calls itself for each level could run out
  // of stack. How many nodes are left is open, as long as there are some.
  for (int i = 0; i < 100000; ++i) link = deep.AddOccurrence("", {}, {link});
  EXPECT_GT(ImportedScene(deep.Write()).Scene().nodes.count, 0);

  // Each item stands in the innermost of as many frames, below as many filters.
  PrcModel crowded;
  PrcPart& part = crowded.AddPart();
  PrcOccurrence& root = crowded.AddOccurrence("root", part);
  constexpr unsigned kCount = 30000;
  for (unsigned i = 0; i < kCount; ++i) {
    PrcCoordinateSystem& frame = crowded.File().coordinateSystems.Add<PrcCoordinateSystem>();
    frame.placement = PrcPlacement::At({1, 0, 0});
    // Numbers of coordinate systems count from 1 and 0 means none, so frame i stands in the one
    // added just before it. The items name the last frame and are thus 30,000 shifts of 1 away
    // from the origin.
    frame.coordinateSystem = i;
    PrcPointSet& item = part.items.Add<PrcPointSet>();
    item.name = "item";
    item.coordinateSystem = kCount;
    root.filters.Add<PrcFilter>().active = true;
  }
  ImportedScene scene(crowded.Write());
  // Walking all frames for each item would take 900 million steps. Here nothing may be left out:
  // the root and all 30,000 items must be there.
  ASSERT_EQ(kCount + 1, static_cast<unsigned>(scene.Scene().nodes.count));
  EXPECT_EQ(kCount, Find(scene.Scene(), L"item").GetMatrix().m[3][0]);
}

// Items that share what is large only in memory show as long as the import has room for them.
TEST(ProductTree, HostileItemsEnd) {
  PrcModel stored;
  PrcPart& part = stored.AddPart();
  PrcWires wires;
  wires.coordinates = {0, 0, 0, 1, 0, 0};
  // Each triple is a line of two points, given by the offsets of their coordinates. The 100,000
  // lines all use the same two points, so the indices make up nearly all of the data.
  for (int i = 0; i < 100000; ++i) wires.indices.insert(wires.indices.end(), {2, 0, 3});
  const auto shared = std::make_shared<PrcWires>(wires);
  // The fifty items point to one tessellation; unfolded for each of them it would be five million
  // lines.
  for (int i = 0; i < 50; ++i) part.items.Add<PrcPolyWire>().tessellation = shared;
  stored.AddOccurrence("root", part);

  std::vector<PrcPoint> corners;
  // The corners jump between 0 and 1 along x. All 200 wires share this single edge, which comes to
  // two million corners once each has its own.
  for (int i = 0; i < 10000; ++i) corners.push_back({i % 2 * 1.0, 0, 0});
  const PrcExact::Ptr edge = PrcExact::WireEdge(PrcExact::Polyline(corners));
  const std::vector<PrcExact::Ptr> lines(200, PrcExact::SingleWire(edge));

  const struct {
    const char* what;
    std::vector<unsigned char> file;
    std::size_t count;
  } cases[] = {{"stored", stored.Write(), 50}, {"exact", PrcExact::FileOf(lines), 200}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::size_t shown = ImportedScene(c.file).Meshes().size();
    EXPECT_GT(shown, 0u);
    // Showing half or more would mean that the limit on memory didn't take hold, while showing
    // none would mean that the import gave up altogether.
    EXPECT_LT(shown, c.count / 2);
  }
}

static int s_warnings = 0;
// Stands in for the warning function of the host and only counts; the text and its arguments are
// ignored.
static int CountWarning(const _S_internal_code*, const wchar_t*, ...) { return ++s_warnings; }

// A text of a million letters in a hundred places.
TEST(ProductTree, HostileTextsAreCutAndThatIsToldOnce) {
  const std::string text(1'300'000, '-');
  enum { kNothing, kName, kReference, kNote, kMetadata, kLetters };
  // Each round puts the long text in one place and a short one everywhere else. The round with
  // kNothing shows that the same model causes no warning by itself.
  for (const int hasText : {kNothing, kName, kReference, kNote, kMetadata, kLetters}) {
    SCOPED_TRACE(hasText);
    const auto textOf = [&](int where) { return where == hasText ? text.c_str() : "text"; };
    PrcModel model;
    PrcPart& part = model.AddPart();
    PrcPointSet& item = part.items.Add<PrcPointSet>();
    item.name = textOf(kName);
    part.attributes = {{"title", {textOf(kMetadata)}}};
    PrcMarkup& note = part.markups.markups.Add<PrcMarkup>();
    note.name = textOf(kNote);
    const auto drawing = std::make_shared<PrcDrawing>();
    drawing->Text(textOf(kLetters), 10, 1);
    for (int i = 0; i < 2; ++i) {
      drawing->FacingViewer({}, [&] { drawing->Polyline({{0, 0, 0}, {1, 0, 0}}); });
    }
    note.tessellation = drawing;
    part.markups.annotations.Add(PrcAnnotationItem(note));
    PrcLink link = model.AddOccurrence("", part);
    // Two levels of eleven make 121 places of the part, and at both levels the groups rename the
    // item.
    for (int level = 0; level < 2; ++level) {
      PrcOccurrence& group = model.AddOccurrence("", {}, std::vector<PrcLink>(11, link));
      PrcEntityReference& reference = group.entityReferences.Add<PrcEntityReference>();
      reference.name = textOf(kReference);
      reference.target = PrcReference(item);
      link = group;
    }
    s_warnings = 0;
    // Set before the import, so that warnings given while the scene is built are counted. The
    // counter is reset first, as it is shared by all rounds.
    const QvScopedValue told(qv_io_and_progress.warning, CountWarning);
    ImportedScene scene(model.Write());
    // The bool compares as 0 or 1: one warning for a text that was cut, however many places it
    // has, and none in the round without it.
    EXPECT_EQ(hasText != kNothing, s_warnings);
    std::size_t letters = 0;
    for (e3_NODE* node : scene.Scene().nodes) {
      letters += static_cast<Node*>(node)->name.size();
    }
    // Cutting texts must not cost nodes: the outer group, eleven inner ones and six for each place
    // of the part.
    EXPECT_EQ(1 + 11 + 121 * 6, scene.Scene().nodes.count);
    // Keeping a long name in all 121 places would take over 157 million letters.
    EXPECT_LT(letters, 11'000'000u);
  }
}

// Counts the host objects that are still alive, so it must be called after the last scene has gone
// out of scope. Types may stay listed, but with a count of 0.
static void ExpectNothingLeft() {
  for (const auto& [type, count] : headless::Living::Counts()) EXPECT_EQ(0, count) << type;
}

// Puts nought, one and the largest 32-bit value in for each number of the model in turn. What the
// scene then shows is left open; the import has to come back and free what it made.
TEST(ProductTree, FalseNumbersHarmNobody) {
  PrcModel model = PrcEveryRecord();
  for (std::size_t i = 0; i < model.NumberCount(); ++i) {
    for (const unsigned value : {0u, 1u, 0xFFFFFFFFu}) {
      model.Falsify(i, value);
      ImportedScene scene(model.Write());
    }
  }
  ExpectNothingLeft();
}

TEST(ProductTree, DamagedFilesHarmNobody) {
  PrcModel model = PrcEveryRecord();
  // Without compression a changed byte hits the records themselves; otherwise it would mostly just
  // spoil the packed stream around them.
  model.compressionLevel = 0;
  const std::vector<unsigned char> file = model.Write();
  for (std::size_t i = 0; i < file.size(); ++i) {
    // Imports the first i bytes, from an empty file up to one that lacks only its last byte.
    ImportedScene(std::vector<unsigned char>(file.begin(), file.begin() + i));
    std::vector<unsigned char> changed = file;
    // Flipping all eight bits gives a different byte whatever it was, as 0x10 becomes 0xEF. The
    // copy is made anew each time, so only one byte is wrong at once.
    changed[i] ^= 0xFF;
    ImportedScene scene(changed);
  }
  ExpectNothingLeft();
}
