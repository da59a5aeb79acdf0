/*
 * Writes a scene as one JSON object in two steps. The constructor of SceneJson first walks the
 * scene and gives its materials, meshes and cameras their positions; Write then puts out the
 * sections, in which nodes, sprites and meshes name those things by position. The numbering must
 * be finished before writing starts, because a position may be written ahead of the list it points
 * into. Output goes straight to the JsonWriter, so each key needs one value after it, and whatever
 * is opened must be closed in reverse order.
 */
#include "host/headless/SceneJson.h"

#include <algorithm>
#include <unordered_map>

#include "host/headless/Camera.h"
#include "host/headless/JsonWriter.h"
#include "host/headless/Kind.h"
#include "host/headless/Material.h"
#include "host/headless/Matrix.h"
#include "host/headless/Mesh.h"
#include "host/headless/Picture.h"
#include "host/headless/Sprite.h"
#include "host/headless/Text.h"
#include "host/interface/e3_varObject.h"

namespace headless {

namespace {

// Things that are written once, in a list, and elsewhere named by their position in it.
template <class T>
class Positions {
 public:
  // emplace leaves an existing key alone, so an item that comes again keeps its first position.
  // Adding A, B, A gives A 0 and B 1. The position is the size of the list before the item goes
  // in, so the list and the map must change together.
  void Add(const T* item) {
    if (positions.emplace(item, static_cast<int>(items.size())).second) items.push_back(item);
  }
  // A null pointer that was not added gives -1 too, so callers may pass the result of a failed
  // GetObject without a test.
  int Of(const T* item) const {   // -1 for none
    const auto found = positions.find(item);
    return found == positions.end() ? -1 : found->second;
  }

  // In the order of the first Add: an item's index here is the number that positions holds for it.
  std::vector<const T*> items;

 private:
  // The key is the address, not the content: two equal things at different addresses get two
  // positions, and an item must not move while this is in use.
  std::unordered_map<const T*, int> positions;
};

// Holds the writer and the numbering for one document; the public part is used in the order
// constructor, then Write.
class SceneJson {
 public:
  // Materials are listed whether or not something uses them, while a mesh or camera gets in only
  // through a node that holds it. The order is that of the scene's list and of the walk, so the
  // same scene gives the same positions.
  SceneJson(std::FILE* out, Scene& written) : json(out), scene(written) {
    for (e3_MATERIAL* material : scene.materials) materials.Add(material);
    const auto enter = [&](Node& node) {
      if (e3_GENERIC* mesh = node.GetObject(kClassMesh)) meshes.Add(mesh);
      if (e3_GENERIC* camera = node.GetObject(kClassCamera)) cameras.Add(camera);
      return true;
    };
    WalkNodes(scene.FirstNode(), enter, [](Node&) {});
  }

  // The casts below check nothing: they rely on the listed materials, meshes and cameras being
  // objects of the host's own classes.
  void Write(const Importer& importer, const std::wstring& version) {
    json.Open('{');
    WriteImporter(importer, version);
    WriteScene();
    WriteList("materials", materials.items, [&](const e3_MATERIAL* material) {
      WriteMaterial(static_cast<const Material&>(*material));
    });
    WriteList("meshes", meshes.items,
              [&](const e3_GENERIC* mesh) { WriteMesh(static_cast<const Mesh&>(*mesh)); });
    WriteNodes();
    WriteList("cameras", cameras.items,
              [&](const e3_GENERIC* camera) { WriteCamera(static_cast<const Camera&>(*camera)); });
    WriteTemplates();
    json.Close('}');
  }

 private:
  // The callback has to write exactly one value for each item. For no items the key is still
  // written, with an empty list.
  template <class Items, class Write>
  void WriteList(const char* name, const Items& items, Write write) {
    json.Key(name).Open('[');
    for (const auto& item : items) write(item);
    json.Close(']');
  }

  void WriteImporter(const Importer& importer, const std::wstring& version) {
    json.Key("importer").Open('{');
    json.Key("extension").Text(Utf8(importer.extension));
    json.Key("signature").Text(Utf8(importer.signature.c_str()));
    json.Key("description").Text(Utf8(importer.description));
    json.Key("version").Text(Utf8(version));
    json.Close('}');
  }

  void WriteScene() {
    json.Key("scene").Open('{');
    WriteFloat("units", scene.parameters, kParamUnits);
    // The units already have a key above, so they are kept out of the general parameters.
    WriteParameters(scene.parameters, {kParamUnits});
    json.Key("errors").Numbers(scene.errors.data(), scene.errors.size());
    plain::BOX3D box;
    const bool found = scene.GetBoundingBox(box, {}, 0, kBoxShown);
    // Six numbers are read onwards from min.x, which needs min and max to lie next to each other
    // without a gap. If nothing was found the count is 0, and what the box holds does not matter.
    json.Key("box").Numbers(&box.min.x, found ? 6 : 0);
    json.Close('}');
  }

  void WriteMaterial(const Material& material) {
    const ParameterStore& parameters = material.parameters;
    json.Open('{');
    json.Key("name").Text(Utf8(material.name));
    WriteColor("ambient", parameters, kParamAmbient);
    WriteColor("diffuse", parameters, kParamDiffuse);
    WriteColor("specular", parameters, kParamSpecular);
    WriteColor("emissive", parameters, kParamEmission);
    WriteFloat("alpha", parameters, kParamAlpha);
    WriteFloat("glossiness", parameters, kParamGlossiness);
    json.Key("unlit").Bool(parameters.Word(kParamUnlit) != 0);
    json.Key("alpha_in_texture").Bool(parameters.Word(kParamAlphaInTexture) != 0);
    WriteText("texture_file", parameters, kParamTextureFile);
    json.Key("maps").Open('[');
    for (int channel = 0; channel < kMapChannels; ++channel) WriteMap(material, channel);
    json.Close(']');
    json.Close('}');
  }

  // Writes nothing for a channel without parameters, so an entry's place in "maps" is not its
  // channel. If channel 2 alone is set, the list has one entry, with "channel" 2.
  void WriteMap(const Material& material, int channel) {
    const ParameterStore& parameters = material.parameters;
    // The parameters are sorted by id and those of one channel form a range. The first id at or
    // after its start tells whether the range is empty: if that id is already at or past the start
    // of the next channel, this one has none.
    const auto next = parameters.values.lower_bound(MapParameter(channel, e3_MAPITEM{}));
    const int end = MapParameter(channel + 1, e3_MAPITEM{});
    if (next == parameters.values.end() || next->first >= end) return;

    json.Open('{');
    json.Key("channel").Number(channel);
    json.Key("flags").Number(static_cast<int>(parameters.Word(MapParameter(channel, kMapFlags))));
    static const struct {
      const char* name;
      e3_MAPITEM item;
    } kNumbers[] = {{"tiles_x", kMapTilesX},   {"tiles_y", kMapTilesY}, {"offset_x", kMapOffsetX},
                    {"offset_y", kMapOffsetY}, {"angle", kMapAngle},
                    {"percentage", kMapPercentage}};
    for (const auto& number : kNumbers) {
      WriteFloat(number.name, parameters, MapParameter(channel, number.item));
    }
    const int uvChannel = static_cast<int>(parameters.Word(MapParameter(channel, kMapUVChannel)));
    json.Key("uv_channel").Number(uvChannel);
    json.Key("has_alpha").Bool(material.maps[channel].hasAlpha);
    const auto* bitmap = parameters.Find<std::string>(MapParameter(channel, kMapBitmap));
    const auto* picture = parameters.Find<Reference>(MapParameter(channel, kMapPicture));
    // A picture object goes before a bitmap string, which is not looked into then. With neither,
    // empty pixels are written, so that an entry has the same keys in every case.
    if (picture && picture->object) {
      WritePixels(static_cast<Picture*>(picture->object)->pixels);
    } else {
      WritePixels(bitmap ? BitmapPixels(*bitmap) : Pixels());
    }
    json.Close('}');
  }

  // Rows from the top; each pixel red, green, blue and, with four channels, alpha.
  void WritePixels(const Pixels& pixels) {
    json.Key("width").Number(pixels.width);
    json.Key("height").Number(pixels.height);
    json.Key("channels").Number(pixels.channels);
    json.Key("pixels").Numbers(pixels.bytes.data(), pixels.bytes.size());
  }

  // Arrays that the mesh does not have are null pointers and come out as empty lists.
  void WriteMesh(const Mesh& mesh) {
    json.Open('{');
    WritePoints("vertices", mesh.vertices, mesh.vertexCount);
    WritePoints("normals", mesh.normals, mesh.normalCount);
    WritePoints("colours", mesh.colors, mesh.colorCount);
    // There is one alpha for each colour, so the colours' count serves for both.
    json.Key("alphas").Numbers(mesh.alphas, mesh.alphas ? mesh.colorCount : 0);
    json.Key("texture_coordinates")
        .Numbers(mesh.textureCoordinates ? &mesh.textureCoordinates->x : nullptr,
                 std::size_t{2} * mesh.textureCoordinateCount);
    // The four lists run side by side: the three numbers at 3 * i in each of them belong to
    // triangle i. One that is not empty is therefore as long as "faces".
    WriteFaces("faces", mesh.faces, mesh.faceCount);
    WriteFaces("face_normals", mesh.faceNormals, mesh.faceCount);
    WriteFaces("face_colours", mesh.faceColors, mesh.faceCount);
    WriteFaces("face_textures", mesh.faceTextures, mesh.faceCount);
    // The mesh holds pointers here, which mean nothing to a reader of the file, so each face's
    // material is looked up and written as a position.
    json.Key("face_materials")
        .Positions(mesh.faceMaterials ? mesh.faceCount : 0,
                   [&](int face) { return materials.Of(mesh.faceMaterials[face]); });
    json.Key("lines").Numbers(mesh.lines ? mesh.lines->points : nullptr,
                              std::size_t{2} * mesh.lineCount);
    WritePoints("line_colours", mesh.lineColors, mesh.lineCount);
    WritePosition("material", materials.Of(mesh.material));
    json.Key("double_sided").Bool(mesh.parameters.Word(kParamDoubleSided) != 0);
    WriteFloat("size", mesh.parameters, kParamLineWidth);
    const auto* angle = mesh.parameters.Find<float>(kParamSmoothAngle);
    // An angle of -1 means that none was set, so it is written as null, just as a missing
    // parameter is.
    if (angle && *angle != -1.0f) json.Key("smooth_angle").Number(*angle);
    else json.Key("smooth_angle").Null();
    json.Key("outline").Bool(mesh.outline != 0);
    json.Key("style").Number(static_cast<long long>(mesh.style));
    // A box whose min.x lies above its max.x encloses nothing and gives an empty list.
    json.Key("box").Numbers(&mesh.box.min.x, mesh.box.min.x <= mesh.box.max.x ? 6 : 0);
    json.Key("updates").Numbers(mesh.updates.data(), mesh.updates.size());
    json.Close('}');
  }

  // Nests the nodes as the tree does: entering a node opens its object and its list of children,
  // leaving it closes both. Between the two, the nodes below it write themselves into that list.
  void WriteNodes() {
    json.Key("nodes").Open('[');
    // The stack starts with a default matrix, which moves nothing, so that nodes at the root have
    // something to multiply with and back() is valid from the first node on.
    std::vector<plain::MATRIX3D> worlds(1);   // of the node and all above it
    const auto enter = [&](Node& node) {
      // With row vectors the node's own matrix stands on the left and the world of the node above
      // on the right. A node moved by 100 below one moved by 10 gets 110.
      worlds.push_back(Multiply(node.GetMatrix(), worlds.back()));
      WriteNode(node, worlds.back());
      json.Key("children").Open('[');
      return true;
    };
    // Closes in reverse order: first the list of children, then the object that WriteNode left
    // open. Taking the matrix off makes the parent's world the last one again for the next
    // sibling.
    const auto leave = [&](Node&) {
      json.Close(']');
      json.Close('}');
      worlds.pop_back();
    };
    WalkNodes(scene.FirstNode(), enter, leave);
    json.Close(']');
  }

  // Leaves its object open on purpose, because WriteNodes still adds the children and closes it.
  void WriteNode(Node& node, const plain::MATRIX3D& world) {
    json.Open('{');
    json.Key("number").Number(node.number);
    json.Key("name").Text(Utf8(node.name));
    if (node.displayName.empty()) json.Key("display_name").Null();
    else json.Key("display_name").Text(Utf8(node.displayName));
    json.Key("unique_name").Bool(node.uniqueName);
    json.Key("kind").Text(Kind(node));
    json.Key("style").Number(static_cast<long long>(node.style));
    const e3_WORD extendedStyle = node.parameters.Word(kParamExtendedStyle);
    json.Key("extended_style").Number(static_cast<long long>(extendedStyle));
    json.Key("shown").Bool(!(node.style & kStyleHidden));
    json.Key("matrix").Numbers(node.GetMatrix().m[0], 16);
    json.Key("world").Numbers(world.m[0], 16);
    if (node.anchor) json.Key("anchor").Numbers(node.anchor->m[0], 16);
    else json.Key("anchor").Null();
    json.Key("extent").Numbers(&node.extent.x, 3);
    // dataSize counts bytes. At most six floats are written, fewer if the data is shorter: 16
    // bytes give 4 numbers, 40 bytes give 6. Bytes left over that do not fill a float are dropped.
    json.Key("data").Numbers(node.data, std::min<std::size_t>(node.dataSize / sizeof(float), 6));
    WriteParameters(node.parameters, {kParamExtendedStyle});
    const auto* metadata = node.parameters.Find<Reference>(kParamMetadata);
    json.Key("metadata");
    WriteMap(metadata ? static_cast<e3_varObject*>(metadata->object) : nullptr);
    // A node without a mesh gets null here, by way of -1 from Of. Nodes that share a mesh get the
    // same position.
    WritePosition("mesh", meshes.Of(node.GetObject(kClassMesh)));
    json.Key("sprite");
    e3_GENERIC* sprite = node.GetObject(kClassSprite);
    if (sprite) WriteSprite(static_cast<Sprite&>(*sprite));
    else json.Null();
    WritePosition("camera", cameras.Of(node.GetObject(kClassCamera)));
  }

  // Writes the value alone; the caller has written the key. Maps and arrays inside are reached
  // through WriteVariant, so the calls go as deep as the data is nested.
  void WriteMap(e3_varObject* map) {
    if (!map) return json.Null();
    json.Open('{');
    for (int i = 0; i < map->size(); ++i) {
      json.Key(Utf8(map->KeyAt(i, nullptr)).c_str());
      WriteVariant(e3_Words(map->ValueAt(i)));
    }
    json.Close('}');
  }

  // The lowest byte of the type chooses the case and the bits above it are ignored. A type that is
  // not handled becomes null, since the key before it must get some value.
  void WriteVariant(const plain::e3_var& value) {
    // The argument only tells which type to read; its value is overwritten. Copying the bytes
    // avoids reading the payload through a pointer of another type, which C++ does not allow.
    const auto payload = [&](auto as) {
      std::memcpy(&as, value.payload, sizeof as);
      return as;
    };
    switch (value.type & 0xFF) {
      case kVarInt: return json.Number(payload(std::int32_t{}));
      case kVarInt64: return json.Number(payload(0LL));
      // A float variant carries a double in its payload, so both types are read as one.
      case kVarFloat:
      case kVarDouble: return json.Number(payload(0.0));
      case kVarBool: return json.Bool(payload(std::int32_t{}) != 0);
      case kVarString: return json.Text(Utf8(payload(static_cast<const char*>(nullptr))));
      case kVarObject: return WriteMap(payload(static_cast<e3_varObject*>(nullptr)));
      case kVarArray: return WriteArray(payload(static_cast<e3_varArray*>(nullptr)));
      default: return json.Null();
    }
  }

  // A missing array is null, while one without elements is an empty list.
  void WriteArray(e3_varArray* array) {
    if (!array) return json.Null();
    json.Open('[');
    for (int i = 0; i < array->size(); ++i) WriteVariant(e3_Words(array->At(i)));
    json.Close(']');
  }

  void WriteSprite(const Sprite& sprite) {
    json.Open('{');
    WritePosition("material", materials.Of(sprite.material));
    json.Key("text").Text(Utf8(sprite.text));
    json.Key("position").Numbers(&sprite.position.x, 3);
    std::vector<float> vertices;
    // Lines hold pointers to their end points. Numbering the vertices in the order in which they
    // are written turns those into indices: a line from the third vertex to the first becomes 2,
    // 0. A pointer to something other than a vertex of this sprite would give -1.
    Positions<e3_SPRITEVERTEX> places;
    for (const e3_SPRITEVERTEX& vertex : sprite.vertices) {
      places.Add(&vertex);
      vertices.insert(vertices.end(), {vertex.position.x, vertex.position.y, vertex.position.z});
    }
    std::vector<int> lines;
    std::vector<float> colors;
    for (const e3_SPRITELINE& line : sprite.lines) {
      lines.insert(lines.end(), {places.Of(line.from), places.Of(line.to)});
      // One colour for each line, so the three numbers at 3 * i belong to the pair at 2 * i in
      // "lines".
      colors.insert(colors.end(), {line.color.x, line.color.y, line.color.z});
    }
    json.Key("vertices").Numbers(vertices.data(), vertices.size());
    json.Key("lines").Numbers(lines.data(), lines.size());
    json.Key("line_colours").Numbers(colors.data(), colors.size());
    json.Close('}');
  }

  void WriteCamera(const Camera& camera) {
    json.Open('{');
    WritePoint("position", camera.position);
    WritePoint("target", camera.target);
    WritePoint("up_point", camera.upPoint);
    if (camera.fieldOfView) json.Key("field_of_view").Number(*camera.fieldOfView);
    else json.Key("field_of_view").Null();
    const bool limited = camera.nearFar.has_value();
    json.Key("near_far").Numbers(limited ? &camera.nearFar->x : nullptr, limited ? 2 : 0);
    json.Key("orthographic").Bool(camera.orthographic);
    WriteFloat("zoom", camera.parameters, kParamZoom);
    WriteList("sections", camera.sections,
              [&](const plain::MATRIX3D& plane) { json.Numbers(plane.m[0], 16); });
    WriteParameters(camera.parameters, {kParamZoom});
    // The parameter holds a node's address as a plain word. It is compared with the nodes of the
    // scene and followed only once it is found there, so an address of a node that has gone gives
    // null. What is written is the node's number, not its place in a list.
    const auto* view = reinterpret_cast<e3_NODE*>(camera.parameters.Word(kParamCamera));
    const auto found = std::find(scene.nodes.begin(), scene.nodes.end(), view);
    WritePosition("view", found == scene.nodes.end() ? -1 : static_cast<Node*>(*found)->number);
    json.Key("template");
    // Template numbers start at 1; 0 means that the camera is linked to none.
    if (camera.linkedTemplate) json.Number(camera.linkedTemplate);
    else json.Null();
    json.Close('}');
  }

  // The nodes that each template shows, and where it moves them.
  void WriteTemplates() {
    WriteList("templates", scene.templates, [&](const auto& numbered) {
      const auto& [number, states] = numbered;
      std::vector<int> shown;
      std::vector<std::pair<int, plain::MATRIX3D>> moved;
      // Going through the scene's nodes instead of the template's states keeps the scene's order
      // and leaves out nodes that the scene no longer has. A node without a state appears in
      // neither list.
      for (e3_NODE* each : scene.nodes) {
        auto& node = static_cast<Node&>(*each);
        const Template::State* state = states.Find(node);
        if (!state) continue;
        if (state->shown) shown.push_back(node.number);
        // A state without a matrix counts as the default one. It is compared with the matrix that
        // the node has now: a node recorded at 0.1 that stands at 2 today is listed with 0.1, one
        // that still stands at 0.1 is not. Hidden nodes may be listed too.
        const plain::MATRIX3D matrix = state->matrix ? *state->matrix : plain::MATRIX3D();
        if (!Same(matrix, node.GetMatrix())) moved.emplace_back(node.number, matrix);
      }
      json.Open('{');
      json.Key("number").Number(number);
      json.Key("nodes").Numbers(shown.data(), shown.size());
      WriteList("moved", moved, [&](const auto& move) {
        json.Open('{');
        json.Key("node").Number(move.first);
        json.Key("matrix").Numbers(move.second.m[0], 16);
        json.Close('}');
      });
      json.Close('}');
    });
  }

  // All parameters that read alike in each import, but for those that have a key of their own.
  void WriteParameters(const ParameterStore& parameters, std::initializer_list<int> others) {
    json.Key("parameters").Open('{');
    for (const auto& [id, value] : parameters.values) {
      // These hold addresses, which change from run to run and would make equal imports look
      // different. The camera's is written as "view" instead.
      const bool pointer = id == kParamCamera || id == kParamEntity || id == kParamCameraTarget;
      if (pointer || std::find(others.begin(), others.end(), id) != others.end()) continue;
      const std::string key = std::to_string(id);
      // The key is written inside the branches, because a value of another kind, such as a point
      // or a reference, is skipped and must not leave a key behind.
      if (const auto* word = std::get_if<e3_WORD>(&value)) {
        json.Key(key.c_str()).Number(static_cast<long long>(*word));
      } else if (const auto* number = std::get_if<float>(&value)) {
        json.Key(key.c_str()).Number(*number);
      } else if (const auto* text = std::get_if<std::string>(&value)) {
        json.Key(key.c_str()).Text(Utf8(text->c_str()));
      }
    }
    json.Close('}');
  }

  // 0 is a valid position, so only negative numbers become null.
  void WritePosition(const char* name, int position) {
    if (position >= 0) json.Key(name).Number(position);
    else json.Key(name).Null();
  }
  void WritePoint(const char* name, const std::optional<plain::POINT3D>& point) {
    if (point) json.Key(name).Numbers(&point->x, 3);
    else json.Key(name).Null();
  }
  // The count is used only if there is an array: the line colours come with the number of lines
  // even when the mesh has no colours. Four points give 12 numbers; the product is made in size_t
  // so that it cannot overflow an int.
  void WritePoints(const char* name, const plain::POINT3D* points, int count) {
    json.Key(name).Numbers(points ? &points->x : nullptr, std::size_t{3} * (points ? count : 0));
  }
  void WriteFaces(const char* name, const e3_FACE* faces, int count) {
    json.Key(name).Numbers(faces ? faces->points : nullptr, std::size_t{3} * (faces ? count : 0));
  }
  // null tells a parameter that was not set from one that was set to 0.
  void WriteFloat(const char* name, const ParameterStore& parameters, int id) {
    if (const auto* number = parameters.Find<float>(id)) json.Key(name).Number(*number);
    else json.Key(name).Null();
  }
  void WriteColor(const char* name, const ParameterStore& parameters, int id) {
    const auto* color = parameters.Find<plain::POINT3D>(id);
    if (color) json.Key(name).Numbers(&color->x, 3);
    else json.Key(name).Null();
  }
  void WriteText(const char* name, const ParameterStore& parameters, int id) {
    const auto* text = parameters.Find<std::string>(id);
    if (text) json.Key(name).Text(Utf8(text->c_str()));
    else json.Key(name).Null();
  }

  JsonWriter json;
  Scene& scene;
  // Filled by the constructor and only read afterwards. Meshes and cameras have the same element
  // type but are counted apart, each from 0.
  Positions<e3_MATERIAL> materials;
  Positions<e3_GENERIC> meshes;
  Positions<e3_GENERIC> cameras;
};

}  // namespace

// The numbering is built anew for each call, so it fits the scene as it is at that moment.
void WriteJson(std::FILE* out, const Importer& importer, const std::wstring& version,
               Scene& scene) {
  SceneJson(out, scene).Write(importer, version);
}

}  // namespace headless
