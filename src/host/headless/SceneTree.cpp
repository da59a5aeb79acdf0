/*
 * Prints errors, totals and then the tree of a scene as lines of text. PrintTree drives it all:
 * PrintSummary counts over the flat list of nodes, while a walk prints a line for each node, put
 * together from Name, Kind, DescribePlace and DescribeObject. The describing functions return
 * pieces that bring their own leading comma, colon or semicolon, or are empty, so that they can be
 * joined without tests.
 */
#include "host/headless/SceneTree.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "host/headless/Camera.h"
#include "host/headless/Kind.h"
#include "host/headless/Material.h"
#include "host/headless/Matrix.h"
#include "host/headless/Mesh.h"
#include "host/headless/Sprite.h"
#include "host/headless/Text.h"

namespace headless {

namespace {

// Deeper nodes are not indented further: a very deep tree would be made of spaces.
constexpr int kDeepestIndent = 100;

// Formats that use fewer than three numbers ignore the rest. Three numbers written with %g take at
// most 13 characters each and fit well; longer text would be cut off.
std::string Format(const char* format, double a, double b = 0, double c = 0) {
  char text[128];
  std::snprintf(text, sizeof text, format, a, b, c);
  return text;
}

// Where a file means 0, rounding may have left 1e-14.
double WithoutRest(double value) { return std::abs(value) < 1e-9 ? 0 : value; }

std::string Point(const plain::POINT3D& p) {
  return Format("(%g, %g, %g)", WithoutRest(p.x), WithoutRest(p.y), WithoutRest(p.z));
}

// "1 mesh", "2 meshes": the plural is given where an s does not make it.
std::string Count(long long count, const std::string& one, const std::string& many = "") {
  return std::to_string(count) + " " + (count == 1 ? one : many.empty() ? one + "s" : many);
}

void Add(std::string& list, const std::string& item) {
  if (!list.empty()) list += ", ";
  list += item;
}

std::string Describe(e3_MATERIAL* given) {
  const auto& material = static_cast<const Material&>(*given);
  std::string text = Printable(Utf8(material.name));
  const ParameterStore& parameters = material.parameters;
  // Letters and lines shine by themselves, over a black surface.
  const auto* diffuse = parameters.Find<plain::POINT3D>(kParamDiffuse);
  const auto* emission = parameters.Find<plain::POINT3D>(kParamEmission);
  const bool black = !diffuse || (diffuse->x == 0 && diffuse->y == 0 && diffuse->z == 0);
  // A missing diffuse colour counts as black. Diffuse (0, 0, 0) with emission (1, 0, 0) prints (1,
  // 0, 0); black without emission prints the diffuse colour, and with neither there is no colour
  // at all.
  if (const auto* color = black && emission ? emission : diffuse) text += " " + Point(*color);
  const auto* alpha = parameters.Find<float>(kParamAlpha);
  if (alpha && *alpha != 1.0f) text += Format(" alpha %g", *alpha);
  return text;
}

// The looks of a mesh, each once; the first ones by name.
std::string DescribeMaterials(const Mesh& mesh) {
  constexpr std::size_t kNamed = 3;
  std::vector<e3_MATERIAL*> used;
  // Null counts as known from the start, so that a mesh or a face without a material adds nothing
  // to the list.
  std::unordered_set<e3_MATERIAL*> known = {nullptr};
  const auto use = [&](e3_MATERIAL* material) {
    if (known.insert(material).second) used.push_back(material);
  };
  // The mesh's own material comes first and is therefore among those named. With five materials in
  // all, three are described and "2 more" follows.
  use(mesh.material);
  if (mesh.faceMaterials) std::for_each_n(mesh.faceMaterials, mesh.faceCount, use);

  std::string text;
  for (std::size_t i = 0; i < std::min(used.size(), kNamed); ++i) Add(text, Describe(used[i]));
  if (used.size() > kNamed) Add(text, std::to_string(used.size() - kNamed) + " more");
  return text.empty() ? text : "; " + text;
}

// A name that a plug-in made unique may end with a long identifier, which tells a person nothing.
std::string Name(const Node& node) {
  constexpr std::size_t kLong = 16;
  std::wstring name = node.displayName.empty() ? node.name : node.displayName;
  const std::size_t point = name.rfind(L'.');
  // The length includes the point, so the ending goes only if at least 16 characters follow the
  // last point. "Bolt.1" stays as it is.
  if (node.uniqueName && point != name.npos && name.size() - point > kLong) name.resize(point);
  return name.empty() ? "-" : Printable(Utf8(name));
}

// How the node is placed within the one above, each word with a comma before it; empty for nodes
// that stay where that one is.
std::string DescribePlace(Node& node) {
  constexpr double kTolerance = 1e-6;
  const plain::MATRIX3D matrix = node.GetMatrix();
  const auto& m = matrix.m;
  bool turned = false, scaled = false;
  // Row i is where axis i goes, and its length is the scale. An axis that is not turned lies on
  // itself, so its diagonal element equals that length. The row (0, 2, 0) for x has length 2 and
  // diagonal 0: turned and scaled.
  for (int i = 0; i < 3; ++i) {
    const double length = std::hypot(m[i][0], m[i][1], m[i][2]);
    turned |= std::abs(m[i][i] - length) > kTolerance * length;
    scaled |= std::abs(length - 1) > kTolerance;
  }
  // The determinant is negative when the matrix swaps left and right. Turning one axis round gives
  // -1; turning two round gives 1, which is half a turn.
  const double volume = m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) +
                        m[0][1] * (m[1][2] * m[2][0] - m[1][0] * m[2][2]) +
                        m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
  // The printed texts are compared, not the numbers, so that a rest of 1e-14 does not print as a
  // move to (0, 0, 0).
  const std::string place = Point(Transform({}, matrix));
  std::string text = place == Point({}) ? "" : ", at " + place;
  // A mirrored axis has a negative diagonal and so counts as turned as well; the mirror is asked
  // for first, since it tells more.
  if (volume < 0) text += ", mirrored";
  else if (turned) text += ", turned";
  if (scaled) text += ", scaled";
  return text;
}

// Looks for a mesh, then a sprite, then a camera, and describes the first that it finds. A node
// with none of them gives an empty text.
std::string DescribeObject(Node& node, const Scene& scene) {
  std::string text;
  if (e3_GENERIC* object = node.GetObject(kClassMesh)) {
    const auto& mesh = static_cast<const Mesh&>(*object);
    Add(text, Count(mesh.vertexCount, "point"));
    if (mesh.faceCount) Add(text, Count(mesh.faceCount, "triangle"));
    if (mesh.lineCount) Add(text, Count(mesh.lineCount, "line"));
    if (mesh.colorCount) Add(text, Count(mesh.colorCount, "corner colour"));
    return ": " + text + DescribeMaterials(mesh);
  }
  if (e3_GENERIC* object = node.GetObject(kClassSprite)) {
    const auto& sprite = static_cast<const Sprite&>(*object);
    return ": sprite at " + Point(sprite.position) + ", " + Count(sprite.lines.size(), "line");
  }
  if (e3_GENERIC* object = node.GetObject(kClassCamera)) {
    const auto& camera = static_cast<const Camera&>(*object);
    if (camera.position) Add(text, "at " + Point(*camera.position));
    if (camera.target) Add(text, "towards " + Point(*camera.target));
    // A link to a template that no longer exists is passed over. Nodes are counted from the
    // scene's list, so states of removed nodes do not count.
    const auto found = scene.templates.find(camera.linkedTemplate);
    if (camera.linkedTemplate && found != scene.templates.end()) {
      const auto shown = [&](e3_NODE* each) {
        const auto* state = found->second.Find(static_cast<const Node&>(*each));
        return state && state->shown;
      };
      const auto count = std::count_if(scene.nodes.begin(), scene.nodes.end(), shown);
      Add(text, "shows " + Count(count, "node"));
    }
    return text.empty() ? text : ": " + text;
  }
  return text;
}

void PrintSummary(std::FILE* out, Scene& scene) {
  std::unordered_set<e3_GENERIC*> meshes;
  long long triangles = 0;
  for (e3_NODE* node : scene.nodes) {
    e3_GENERIC* mesh = node->GetObject(kClassMesh);
    // A mesh that several nodes share is counted once: 12 triangles under three nodes add 12, not
    // 36.
    if (mesh && meshes.insert(mesh).second) triangles += static_cast<Mesh*>(mesh)->faceCount;
  }
  std::fprintf(out, "%s, %s, %s, %s\n", Count(scene.nodes.count, "node").c_str(),
               Count(static_cast<long long>(meshes.size()), "mesh", "meshes").c_str(),
               Count(triangles, "triangle").c_str(),
               Count(scene.materials.count, "material").c_str());

  plain::BOX3D box;
  const bool filled = scene.GetBoundingBox(box, {}, 0, kBoxShown);
  if (filled) std::fprintf(out, "from %s to %s\n", Point(box.min).c_str(), Point(box.max).c_str());

  const auto* units = scene.parameters.Find<float>(kParamUnits);
  // A unit that is missing, zero or negative is reported as not known.
  if (units && *units > 0) std::fprintf(out, "1 unit is %g m\n", *units);
  else std::fprintf(out, "the size of a unit is not known\n");
}

}  // namespace

// Errors come first and are printed for an empty scene too, where they may be all there is to
// tell.
void PrintTree(std::FILE* out, Scene& scene) {
  for (const int code : scene.errors) {
    std::fprintf(out, "The plug-in reports error %d%s.\n", code,
                 code == kErrorNewerReaderNeeded ? ": this file needs a newer reader" : "");
  }
  if (!scene.firstNode) {
    std::fprintf(out, "The scene is empty.\n");
    return;
  }
  PrintSummary(out, scene);
  std::fputc('\n', out);

  int depth = 0;
  const auto enter = [&](Node& node) {
    // The width before an empty string makes the indent: two spaces a level, none at the root and
    // 200 from level 100 on. depth itself counts on past the limit, so that leaving the nodes
    // brings it back correctly.
    std::fprintf(out, "%*s%s (%s, %s%s)%s\n", 2 * std::min(depth++, kDeepestIndent), "",
                 Name(node).c_str(), Kind(node), node.style & kStyleHidden ? "hidden" : "shown",
                 DescribePlace(node).c_str(), DescribeObject(node, scene).c_str());
    return true;
  };
  WalkNodes(scene.FirstNode(), enter, [&](Node&) { --depth; });
}

}  // namespace headless
