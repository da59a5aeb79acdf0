// Draws the meshes and lines of a scene, as the plug-in fills it from a file.  Start at main.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "host/headless/Camera.h"
#include "host/headless/Material.h"
#include "host/headless/Matrix.h"
#include "host/headless/Mesh.h"
#include "host/headless/Node.h"
#include "host/headless/PlugIn.h"
#include "host/headless/Scene.h"
#include "host/headless/Sprite.h"
#include "host/headless/Text.h"
#include "tests/draw/Canvas.h"

using namespace headless;

namespace {

// Goes to stderr when ReadOptions refuses the arguments. The defaults named here repeat those in
// Options, so both must change together.
const char kUsage[] =
    "draw FILE.prc PICTURE.png   draws the scene that the file gives\n"
    "\n"
    "--from X,Y,Z   the direction where the viewer stands; 2,-3,2 when not given\n"
    "--up X,Y,Z     what shall point up; 0,0,1 when not given\n"
    "--size N       pixels in a row and in a column; 800 when not given\n"
    "--edges        draws the edges of all triangles too\n"
    "--view NAME    draws what a view of the file shows, through its camera; with --from, all of "
    "it\n"
    "               from there.  A number from 1 names a view too\n"
    "\n"
    "Triangles seen from behind are blue where their mesh shows from one side alone, corners with\n"
    "a wrong normal dark.  Notes are drawn as they are; what keeps its size on the screen is as\n"
    "large as its lengths say.  Single points and textures are not drawn.\n";

using Vector = std::array<double, 3>;

struct Options {
  std::string file, picture, view;
  Vector from = {2, -3, 2}, up = {0, 0, 1};
  bool isFromGiven = false;
  int size = 800;
  bool edges = false;
};

double Dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
Vector Cross(const Vector& a, const Vector& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
// A vector without length becomes the z axis, so callers get a unit vector even from two equal
// points.
Vector Unit(const Vector& v) {
  const double length = std::sqrt(Dot(v, v));
  return length > 0 ? Vector{v[0] / length, v[1] / length, v[2] / length} : Vector{0, 0, 1};
}

// The first argument that is no option names the file, the second the picture, and a third is
// refused. An option that lacks its value matches none of the upper branches and is refused for
// its leading dash.
bool ReadOptions(int count, char** arguments, Options& options) {
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    const bool isVector = argument == "--from" || argument == "--up";
    if (isVector && i + 1 < count) {
      Vector& v = argument == "--from" ? options.from : options.up;
      if (std::sscanf(arguments[++i], "%lf,%lf,%lf", &v[0], &v[1], &v[2]) != 3) return false;
      // Or-ed in, so that a later --up does not clear it.
      options.isFromGiven |= argument == "--from";
    } else if (argument == "--size" && i + 1 < count) {
      // atoi gives 0 for what is no number, which the clamp turns into 16.
      options.size = std::clamp(std::atoi(arguments[++i]), 16, 8000);
    } else if (argument == "--view" && i + 1 < count) {
      options.view = arguments[++i];
    } else if (argument == "--edges") {
      options.edges = true;
    } else if (argument[0] == '-' || !options.picture.empty()) {
      return false;
    } else {
      (options.file.empty() ? options.file : options.picture) = argument;
    }
  }
  return !options.picture.empty();
}

Vector VectorOf(const plain::POINT3D& p) { return {p.x, p.y, p.z}; }
Vector Minus(const plain::POINT3D& a, const plain::POINT3D& b) {
  return {double(a.x) - b.x, double(a.y) - b.y, double(a.z) - b.z};
}

// Bits of a node's extended style.
enum : e3_WORD { kTurnsToViewer = 8, kKeepsSize = 16, kOnTop = 0x4000, kOfNote = 0x10000000 };

// The whole scene seen from far away, or what a camera sees.
class Painter {
 public:
  // The axes must stand before FitTo, which measures the box along them. The eye and the
  // perspective keep their defaults, so See projects in parallel.
  Painter(const Options& options, const plain::BOX3D& box)
      : m_options(options), m_canvas(options.size, options.size) {
    LookFrom(options.from, options.up);
    FitTo(box);
  }

  // Here the camera sets the scale and the middle; the box only serves to find m_distance. A
  // missing position or target counts as the origin.
  Painter(const Options& options, const plain::BOX3D& box, const Camera& camera)
      : m_options(options), m_canvas(options.size, options.size) {
    const plain::POINT3D eye = camera.position.value_or(plain::POINT3D{});
    const plain::POINT3D target = camera.target.value_or(plain::POINT3D{});
    // The camera gives its up as a point, so the eye is taken off to get a direction.
    LookFrom(Minus(eye, target), camera.upPoint ? Minus(*camera.upPoint, eye) : Vector{0, 1, 0});
    // The eye's own place across the view falls on the centre of the picture.
    m_middle = {Dot(VectorOf(eye), m_right), Dot(VectorOf(eye), m_up)};
    m_eye = Dot(VectorOf(eye), m_back);
    const float* zoom = camera.parameters.Find<float>(kParamZoom);
    m_isPerspective = !camera.orthographic;
    const Vector middle = {(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2,
                           (box.min.z + box.max.z) / 2};
    m_distance = std::fabs(m_eye - Dot(middle, m_back));
    // The field of view is the full angle in radians. At 800 pixels and a right angle the tangent
    // is 1 and the scale 400: what lies 45 degrees off the axis lands 400 pixels from the centre,
    // on the border. Without perspective, a zoom of 0.01 gives 8 pixels for a length of 1, so 100
    // lengths fill the picture.
    m_scale = m_isPerspective ? m_options.size / 2 / std::tan(camera.fieldOfView.value_or(0.6f) / 2)
                              : m_options.size * (zoom ? *zoom : 1);
  }

  void Draw(Node& node) {
    const plain::MATRIX3D place = Multiply(node.GetAnchor(), node.GetWorldMatrix());
    // Set before anything is drawn, because Lift and Shade read the style of the current node from
    // here.
    m_style = node.parameters.Word(kParamExtendedStyle);
    if (e3_GENERIC* mesh = node.GetObject(kClassMesh)) {
      // Only notes are turned to the viewer; other nodes with these bits keep their own place.
      const bool isFacing = m_style & kOfNote && m_style & (kTurnsToViewer | kKeepsSize);
      DrawMesh(static_cast<const Mesh&>(*mesh), isFacing ? OnScreen(place) : place);
    } else if (e3_GENERIC* sprite = node.GetObject(kClassSprite)) {
      const auto& drawing = static_cast<const Sprite&>(*sprite);
      for (const e3_SPRITELINE& line : drawing.lines) {
        DrawLine(line.from->drawn, line.to->drawn, place, ColorOf(line.color));
      }
    }
  }

  bool Save() const { return m_canvas.Save(m_options.picture); }

 private:
  static Color ColorOf(const plain::POINT3D& p) { return {p.x, p.y, p.z}; }

  // Builds three unit axes at right angles. `up` need not be square to the view, as m_up is worked
  // out anew from the other two.
  void LookFrom(const Vector& from, const Vector& up) {
    m_back = Unit(from);
    m_right = Cross(up, m_back);
    // Seen along `up` the product vanishes, and y takes its place: from (0,0,1) with up (0,0,1),
    // m_right becomes (1,0,0) and m_up (0,1,0). If the view runs along y as well, the next line
    // settles on x.
    if (Dot(m_right, m_right) < 1e-12) m_right = Cross({0, 1, 0}, m_back);
    if (Dot(m_right, m_right) < 1e-12) m_right = {1, 0, 0};
    m_right = Unit(m_right);
    m_up = Cross(m_back, m_right);
  }

  // The same origin, with the axes of the picture.
  plain::MATRIX3D OnScreen(plain::MATRIX3D place) const {
    // Overwrites the node's turn and scale, so lengths of the mesh count as lengths of the scene.
    for (int i = 0; i < 3; ++i) {
      place.m[0][i] = m_right[i];
      place.m[1][i] = m_up[i];
      place.m[2][i] = m_back[i];
    }
    return place;
  }

  void FitTo(const plain::BOX3D& box) {
    double least[2] = {HUGE_VAL, HUGE_VAL}, most[2] = {-HUGE_VAL, -HUGE_VAL};
    for (int corner = 0; corner < 8; ++corner) {
      // Each bit of the number picks the far end on one axis: corner 5 has the greatest x and z
      // and the least y.
      const Vector p = {corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                        corner & 4 ? box.max.z : box.min.z};
      const double seen[2] = {Dot(p, m_right), Dot(p, m_up)};
      for (int i = 0; i < 2; ++i) {
        least[i] = std::min(least[i], seen[i]);
        most[i] = std::max(most[i], seen[i]);
      }
    }
    // The tiny floor avoids a division by zero when the box is a single point or a line along the
    // view.
    const double extent = std::max({most[0] - least[0], most[1] - least[1], 1e-30});
    // A tenth of the picture stays free: at 800 pixels an extent of 40 gives 18 pixels per length,
    // so the box takes 720 and leaves 40 on either side.
    m_scale = m_options.size * 0.9 / extent;
    m_middle = {(least[0] + most[0]) / 2, (least[1] + most[1]) / 2};
  }

  Canvas::Point See(const plain::POINT3D& p) const {
    const Vector v = VectorOf(p);
    // Without perspective, depth is scaled like x and y, so the lifts and the canvas's depth
    // margin are in pixels.
    double scale = m_scale, near = Dot(v, m_back) * m_scale;
    if (m_isPerspective) {
      const double distance = m_eye - Dot(v, m_back);
      // At or behind the eye there is no image. One such corner drops the whole triangle or line,
      // since its area or length becomes NaN.
      if (!(distance > 0)) return {NAN, NAN, NAN};  // which the canvas leaves out
      scale /= distance;
      // One over the distance runs evenly across the picture, which the distance itself does not.
      // The factor m_distance keeps the unit near a pixel around the middle of the scene: with
      // m_scale 1000 and m_distance 10, going from distance 10 to 9.9 raises this from 1000 to
      // about 1010, and 0.1 is 10 pixels there.
      near = m_distance * scale;  // straight along straight lines, as the canvas needs it
    }
    // The picture's y runs down, so the height is subtracted from the middle.
    return {(Dot(v, m_right) - m_middle[0]) * scale + m_options.size / 2.0,
            (m_middle[1] - Dot(v, m_up)) * scale + m_options.size / 2.0, near + Lift()};
  }

  // Notes lie on what they are about.
  double Lift() const { return !(m_style & kOfNote) ? 0 : m_style & kOnTop ? 1e9 : 1; }

  void DrawLine(const plain::POINT3D& from, const plain::POINT3D& to, const plain::MATRIX3D& place,
                const Color& color) {
    m_canvas.Line(See(Transform(from, place)), See(Transform(to, place)), color, /*lift=*/1);
  }

  // Lit from over the viewer's right shoulder.  The back of a triangle is blue, unless its mesh
  // shows from both sides.  A corner whose normal points to the other side than the triangle stays
  // dark.
  Color Shade(const Color& color, const Vector& normal, bool isBack, bool isDoubleSided) const {
    Vector light;
    for (int i = 0; i < 3; ++i) light[i] = m_back[i] + 0.3 * m_right[i] + 0.5 * m_up[i];
    // For a back the normal is turned round, so that it is lit as if it were a front.
    const double towards = Dot(normal, Unit(light)) * (isBack ? -1 : 1);
    // Between 0.25, for a normal square to the light or away from it, and 1. A face straight
    // towards the viewer gets about 0.9.
    const float lit = static_cast<float>(0.25 + 0.75 * std::max(0.0, towards));
    return (isBack && !isDoubleSided ? color * 0.3f + Color{0.2f, 0.3f, 0.7f} : color) * lit;
  }

  void DrawMesh(const Mesh& mesh, const plain::MATRIX3D& place) {
    std::vector<plain::POINT3D> points(mesh.vertexCount);
    // Each vertex is placed once, as several faces and lines may share it.
    for (int i = 0; i < mesh.vertexCount; ++i) points[i] = Transform(mesh.vertices[i], place);
    for (int i = 0; i < mesh.faceCount; ++i) DrawFace(mesh, i, points, place);
    for (int i = 0; i < mesh.lineCount; ++i) {
      const int* ends = mesh.lines[i].points;
      // A mesh without line colours gets black lines. They are lifted by 1, which puts them over
      // the triangle edges, lifted by 0.5.
      m_canvas.Line(See(points[ends[0]]), See(points[ends[1]]),
                    mesh.lineColors ? ColorOf(mesh.lineColors[i]) : Color(), /*lift=*/1);
    }
  }

  void DrawFace(const Mesh& mesh, int face, const std::vector<plain::POINT3D>& points,
                const plain::MATRIX3D& place) {
    const int* ends = mesh.faces[face].points;
    const Vector flat = Normal(points[ends[0]], points[ends[1]], points[ends[2]]);
    // Judged from the triangle itself and not from its corner normals, so it holds for all three
    // corners.
    const bool isBack = Dot(flat, m_back) < 0;
    const bool isDoubleSided = mesh.parameters.Word(kParamDoubleSided) != 0;
    e3_MATERIAL* material = mesh.faceMaterials ? mesh.faceMaterials[face] : nullptr;
    // A face's own material goes first; the mesh's fills in where there is none.
    if (!material) material = mesh.material;
    Color looks = {0.8f, 0.8f, 0.8f};
    float alpha = 1;
    if (material) {
      const ParameterStore& parameters = static_cast<const Material*>(material)->parameters;
      const auto* diffuse = parameters.Find<plain::POINT3D>(kParamDiffuse);
      const auto* emission = parameters.Find<plain::POINT3D>(kParamEmission);
      if (diffuse) looks = ColorOf(*diffuse);
      // Emission is added before Shade, so it is dimmed along with the rest. The sum may pass 1;
      // the canvas clamps it on saving.
      if (emission) looks = looks + ColorOf(*emission);
      if (const auto* found = parameters.Find<float>(kParamAlpha)) alpha = *found;
    }
    Canvas::Corner corners[3];
    for (int i = 0; i < 3; ++i) {
      Vector normal = flat;
      if (mesh.faceNormals) {
        const plain::POINT3D& n = mesh.normals[mesh.faceNormals[face].points[i]];
        // A normal is a direction. Taking the placed origin off the placed normal removes the
        // shift of the matrix, and Unit its scale.
        const plain::POINT3D zero = Transform({}, place), end = Transform(n, place);
        normal = Unit({end.x - zero.x, end.y - zero.y, end.z - zero.z});
      }
      // Vertex colours replace those of the material, emission included, but its alpha still
      // counts.
      const Color color =
          mesh.faceColors ? ColorOf(mesh.colors[mesh.faceColors[face].points[i]]) : looks;
      // Notes keep their plain colour. For the rest each corner is shaded alone, and the canvas
      // blends between them.
      corners[i] = {See(points[ends[i]]),
                    m_style & kOfNote ? color : Shade(color, normal, isBack, isDoubleSided)};
    }
    m_canvas.Triangle(corners, alpha);
    for (int i = 0; m_options.edges && i < 3; ++i) {
      m_canvas.Line(corners[i].point, corners[(i + 1) % 3].point, {0.2f, 0.2f, 0.2f}, 0.5);
    }
  }

  static Vector Normal(const plain::POINT3D& a, const plain::POINT3D& b, const plain::POINT3D& c) {
    return Unit(Cross({b.x - a.x, b.y - a.y, b.z - a.z}, {c.x - a.x, c.y - a.y, c.z - a.z}));
  }

  // Held by reference, so the options must outlive the painter.
  const Options& m_options;
  Canvas m_canvas;
  Vector m_back, m_right, m_up;  // m_back points to the viewer
  std::array<double, 2> m_middle;
  double m_scale = 1;  // pixels in a length; with perspective, at a distance of 1
  double m_eye = 0, m_distance = 0;  // of the eye along m_back, and from the middle of all
  bool m_isPerspective = false;
  e3_WORD m_style = 0;  // of the node that is drawn
};

// The camera of a view, by its name or its number from 1; null for none.
Camera* FindCamera(Scene& scene, const std::string& view) {
  int number = 0;
  for (e3_NODE* node : scene.nodes) {
    auto* camera = static_cast<Camera*>(node->GetObject(kClassCamera));
    if (!camera) continue;
    // Only nodes with a camera are counted. The first that fits by name or by number wins, so a
    // view named "3" that stands first is found before the third one.
    ++number;
    if (Utf8(static_cast<Node*>(node)->name) == view || std::to_string(number) == view) {
      return camera;
    }
  }
  return nullptr;
}

// Gives the exit code, so that main can report and return in one statement.
int Fail(const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  return 1;
}

}  // namespace

int main(int count, char** arguments) {
  Options options;
  if (!ReadOptions(count, arguments, options)) return Fail(kUsage);
  const std::string program = arguments[0];
  // Declared before the scene and so destroyed after it: the scene goes while the plug-in object
  // still exists.
  PlugIn plugIn;
  Scene scene;
  std::string fault;
  // The plug-in is looked for beside the program: "out/draw" gives "out/prc_import.so". Without a
  // slash, rfind gives npos, which plus 1 is 0, and the bare name remains.
  const std::string file = program.substr(0, program.rfind('/') + 1) + "prc_import.so";
  if (!plugIn.Load(file, fault) || !plugIn.Import(options.file, scene, fault)) return Fail(fault);

  Camera* camera = nullptr;
  if (!options.view.empty()) {
    camera = FindCamera(scene, options.view);
    if (!camera) return Fail("There is no view " + options.view + ".");
    // Must come before the box is measured and the nodes are walked, as both go by what is shown.
    if (camera->linkedTemplate) scene.RestoreTemplate(camera->linkedTemplate);
  }
  plain::BOX3D box;
  if (!scene.GetBoundingBox(box, {}, 0, kBoxShown)) return Fail("The scene shows nothing.");
  // With --from the view still decides what is shown, but not from where. Through a camera, --up
  // has no effect.
  Painter painter = camera && !options.isFromGiven ? Painter(options, box, *camera)
                                                   : Painter(options, box);
  // Nodes are painted in the order of the walk, and translucent ones mix with what came before
  // them.
  WalkNodes(
      scene.FirstNode(),
      [&](Node& node) {
        if (node.style & kStyleHidden) return false;
        painter.Draw(node);
        return true;
      },
      [](Node&) {});
  return painter.Save() ? 0 : Fail("The picture could not be written.");
}
