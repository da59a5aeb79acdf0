/*
 * Builds one model by hand that touches the writer's many kinds of records and their optional
 * fields. PrcEveryRecord fills a single file structure in steps: AddLooks makes colours, textures,
 * styles and fills, AddItems gives a part its geometry, AddNotes adds markups and a view, and a
 * small tree of occurrences closes it. The steps are tied by numbers and references, so the looks
 * come before the items that use them, and an entity is made before others point to it.
 */
#include "tests/support/PrcEveryRecord.h"

#include "tests/support/PrcCompress.h"

namespace {

void AddLooks(PrcFileStructure& file) {
  const unsigned red = file.AddColor(1, 0, 0);
  const unsigned grey = file.AddColor(0.75, 0.75, 0.75);

  // Three bytes for each pixel, which must agree with the width of 2 and height of 1 below.
  file.uncompressedFiles.push_back({255, 0, 0, 0, 255, 0});  // two pixels
  PrcPicture& picture = file.pictures.Add<PrcPicture>();
  picture.format = 2;
  picture.uncompressedFile = 1;
  picture.width = 2;
  picture.height = 1;

  PrcTextureDefinition& texture = file.textureDefinitions.Add<PrcTextureDefinition>();
  texture.picture = 1;
  texture.mappingType = 3;
  texture.mappingOperator = 1;
  texture.mappingPlacement = PrcPlacement::At({1, 2, 3});
  texture.intensities = {0.5};
  texture.components = {15};
  texture.function = 3;
  texture.blendSourceRgb = texture.blendDestinationRgb = 2;
  texture.blendSourceAlpha = texture.blendDestinationAlpha = 1;
  texture.applyingMode = 0x02;
  texture.alphaTest = 8;
  // The transformation is optional, so it is put in place before its fields are reached.
  texture.transformation = PrcTextureTransformation();
  texture.transformation->behaviour = 0x01 | 0x08;
  texture.transformation->values = {5, 6, 2};

  PrcMaterial material;
  material.name = "paint";
  material.ambient = material.diffuse = red;
  material.specular = grey;
  material.shininess = 0.7;
  // The application goes into the list before the plain material, so its number 2 points ahead to
  // the material added below. Swapping the two would make these numbers, and the look of the
  // surface style, point elsewhere.
  PrcTextureApplication& textured = file.materials.Add<PrcTextureApplication>();
  textured.material = 2;
  textured.definition = 1;
  textured.coordinates = 1;
  file.AddMaterial(material);

  PrcLinePattern& dashes = file.linePatterns.Add<PrcLinePattern>();
  dashes.lengths = {4, 1.5};
  dashes.phase = 0.5;

  PrcStyle line;
  line.width = 0.5;
  line.pattern = 1;
  line.look = red;
  file.AddStyle(line);
  PrcStyle surface;
  surface.isMaterial = true;
  surface.look = 2;
  surface.transparency = 128;
  surface.flags = {1, 0, 0};
  file.AddStyle(surface);

  PrcSolidFill& solid = file.fills.Add<PrcSolidFill>();
  solid.look = red;
  PrcDottedFill& dots = file.fills.Add<PrcDottedFill>();
  dots.color = grey;
  dots.next = 1;
  PrcHatchedFill& hatches = file.fills.Add<PrcHatchedFill>();
  hatches.lines = {{{0, 0}, {0, 2}, 0.5, 1}};
  PrcPictureFill& stamps = file.fills.Add<PrcPictureFill>();
  PrcDrawing stamp;
  stamp.Polyline({{0, 0, 0}, {1, 1, 0}});
  stamps.drawing = std::make_shared<PrcDrawing>(stamp);

  file.defaultFont = "Sans";
  file.fonts = {{"Sans", 0, {{13, 0}}}};
  file.coordinateSystems.Add<PrcCoordinateSystem>().placement = PrcPlacement::At({10, 0, 0});
}

// Of six faces the first has colours and styles, the last texture coordinates.
PrcCompressedTriangles CompressedBox() {
  // A box has two triangles on each of its six faces, and the counts below rest on this.
  PrcCompressedTriangles box = PrcCompression().Compress(PrcBox(1, 2, 3));
  box.colored = {true, false, false, false, false, false};
  // Only the first face is coloured, so there are 15 bytes for each of its two triangles.
  box.colors.assign(2 * 15, 200);
  box.styleForEachTriangle = box.colored;
  // The first face has a style for each triangle and the other five have one each: 2 + 5 = 7
  // numbers.
  box.styles = {2, 1, 1, 1, 1, 1, 1};
  PrcCompressedTextures& textures = box.textures.emplace();
  textures.slots = {false, false, false, false, false, true};
  textures.quantum = 0.25;
  // Only the last face is textured: two triangles with three corners make six flags. None of them
  // is known before, so each corner needs its own two offsets, 12 in all.
  textures.isKnown.assign(2 * 3, false);
  textures.offsets.assign(2 * 6, 3);
  box.behaviours.assign(6, 1);
  return box;
}

void AddItems(PrcPart& part) {
  // The four triangles share every edge in pairs, which makes a tetrahedron and lets the mesh be
  // marked as closed.
  PrcMesh& mesh = part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}},
                               {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}}, 2);
  mesh.name = "body";
  mesh.closed = true;
  mesh.coordinateSystem = 1;

  part.AddMesh(CompressedBox());

  PrcWires wires;
  wires.coordinates = {0, 0, 0, 1, 0, 0, 1, 1, 0};
  // First the number of points, then where each one begins in the flat list of coordinates: 0, 3
  // and 6.
  wires.indices = {3, 0, 3, 6};
  wires.colors = {{255, 0, 0}, {255, 0, 0}, {0, 0, 255}};
  part.items.Add<PrcPolyWire>().tessellation = std::make_shared<PrcWires>(wires);

  PrcSet& set = part.items.Add<PrcSet>();
  set.items.Add<PrcPointSet>().points = {{0, 0, 0}, {1, 2, 3}};
  set.items.Add<PrcDirection>().origin = PrcPoint{0, 0, 1};
  set.items.Add<PrcCoordinateSystem>().placement =
      PrcPlacement::Matrix({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1});
  part.items.Add<PrcCurveItem>();
  part.items.Add<PrcBrepItem>().closed = true;
  part.items.Add<PrcPlaneItem>();
}

std::shared_ptr<PrcDrawing> Note() {
  PrcDrawing note;
  note.Color(1);
  note.Style(1);
  note.Polyline({{0, 0, 0}, {10, 0, 0}});
  note.Style(0);
  // The lambda draws into the same note, so the text lands in this drawing and not in one of its
  // own.
  note.FacingViewer({0, 0, 0}, [&] {
    note.Font(1);
    note.Text("M8", 12, 4);
  });
  note.Symbol({1, 1, 0}, 4);
  return std::make_shared<PrcDrawing>(note);
}

// The linked item comes first because the leader, the markup, the reference frame and the view all
// refer to it, and so tie the notes to `subject`.
void AddNotes(PrcPart& part, const PrcEntity& subject) {
  PrcLinkedItem& link = part.markups.linkedItems.Add<PrcLinkedItem>();
  link.target = subject;
  link.showsMarkup = true;
  PrcLeader& leader = part.markups.leaders.Add<PrcLeader>();
  leader.linkedItem = link;
  leader.tessellation = Note();
  PrcMarkup& markup = part.markups.markups.Add<PrcMarkup>();
  markup.name = "thread";
  markup.type = 1;
  markup.linkedItems = {link};
  markup.leaders = {leader};
  markup.tessellation = Note();
  PrcAnnotationSet& set = part.markups.annotations.Add<PrcAnnotationSet>();
  // The reference that Add returns is kept, because the view below lists this item among its
  // annotations.
  const PrcAnnotationItem& item = set.entities.Add(PrcAnnotationItem(markup));
  part.markups.annotations.Add<PrcReferenceFrame>().linkedItems = {link};

  PrcView& view = part.views.Add<PrcView>();
  view.name = "front";
  view.annotations = {item};
  view.annotationView = true;
  view.linkedItems = {link};
  view.filters.Add<PrcFilter>().layers = {3};
  view.scene = PrcScene();
  view.scene->active = true;
  for (const unsigned kind : {731, 732, 733, 734}) view.scene->lights.Add(PrcLight(kind));
  view.scene->camera = PrcCamera();
  view.scene->rotationCentre = PrcPoint{1, 1, 1};
  view.scene->clippingPlanes.Add<PrcPlane>();
  view.scene->stylesOfTypes = {{237, 1}};
}

}  // namespace

PrcModel PrcEveryRecord() {
  PrcModel model;
  model.section.name = "everything";
  model.section.attributes = {PrcInternalVersion(8137)};
  PrcFileStructure& file = model.File();
  AddLooks(file);

  // What a newer writer adds to triangles: twice either a number or a text.
  file.schemas = {{172, {20, 9000, 24, 1, 26, 2, 15, 25, 1, 19, 17, 0, 3, 18, 5, 21, 21}}};
  // Must match the schema above: a set bit is followed by a number, a clear one by a text. Both
  // cases occur once.
  file.newData[172] = [](PrcWriter& out) {
    out.Bit(true);
    out.UInt(17);
    out.Bit(false);
    out.Text("new");
  };

  PrcPart& part = file.AddPart("part");
  part.box = {0, 0, 0, 4, 4, 4};
  part.attributes = {{"Material", {"steel"}}, {4u, {1, 0.5, PrcAttributeValue::Time(86400)}}};
  AddItems(part);
  // The part is both the holder of the notes and what they are about.
  AddNotes(part, part);

  PrcOccurrence& son = file.AddOccurrence("son", part);
  son.placement = PrcPlacement::At({0, 0, 10});
  // Setting the scale does not set a bit, so the behaviour has to announce it.
  // Record::WritePlacement in the exact geometry tests the same bits for axes and scale.
  son.placement->behaviour |= 0x02 | 0x08;
  son.placement->scale = 2;
  PrcOccurrence& twin = file.AddOccurrence("twin");
  // The twin takes its content from the son through the prototype instead of naming a part, so the
  // son has to exist first.
  twin.prototype = son;
  PrcOccurrence& root = file.AddOccurrence("root", {}, {son, twin});
  root.graphics.layer = 3;
  root.graphics.style = 1;
  root.unitIsKnown = true;
  root.unit = 25.4;
  root.entityReferences.Add<PrcEntityReference>().target = son;
  root.entityFilter = PrcFilter();
  root.entityFilter->entities.Add<PrcEntityReference>().target = twin;
  root.filters.Add<PrcFilter>().active = true;
  root.scenes.Add<PrcScene>();
  return model;
}
