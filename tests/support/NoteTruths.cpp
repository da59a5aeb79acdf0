/*
 * Compares the notes, parts and views of a scene with a truth in JSON, and tells each difference
 * in a line. Judge first sorts the nodes into notes, cameras and visible items, then judges the
 * scene as it stands, and only then restores the template of one view after another, since that
 * changes what is shown. Drawing does the comparison of shapes: it gathers lines and triangles, a
 * truth takes out what it tells of, and what remains is too much. Missing entries of the truth are
 * null values, which mostly means that nothing is checked.
 */
#include "tests/support/NoteTruths.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <sstream>

#include "foundation/QvgVector.h"
#include "geometry/core/QvgBoundingBox.h"
#include "host/headless/Camera.h"
#include "host/headless/Kind.h"
#include "host/headless/Matrix.h"
#include "host/headless/Text.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/Json.h"

using headless::Camera;
using headless::Mesh;
using headless::Node;

namespace {

constexpr double kNear = 1e-3;  // scenes count in single precision

// Bits of a node's extended style.
enum : e3_WORD {
  kTurnsToViewer = 8,
  kKeepsSize = 16,
  kNotes = 0x7E0,  // one bit for each kind
  kPartOfNote = 0x1000,
  kItem = 0x20000000
};

// A missing entry has no numbers and gives the default vector instead of a read past the end.
QvgVector3d Vector(const std::vector<double>& numbers) {
  return numbers.size() < 3 ? QvgVector3d() : QvgVector3d(numbers[0], numbers[1], numbers[2]);
}
QvgVector3d Vector(const plain::POINT3D& p) { return {p.x, p.y, p.z}; }
bool AreNear(const QvgVector3d& a, const QvgVector3d& b, double limit = kNear) {
  return a.Distance(b) <= limit;  // false for what is no number
}
std::string Text(const QvgVector3d& p) {
  std::ostringstream text;
  text << '(' << p.x << ' ' << p.y << ' ' << p.z << ')';
  return text.str();
}

// ---- What a note draws --------------------------------------------------------------------------

// Lines of two points and faces of three.  What a truth tells of is taken out, so that the rest is
// what should not be there.
class Drawing {
 public:
  // May be called for several meshes, whose pieces then lie together in the coordinates of
  // `place`. Lines without colours get the default vector as their colour.
  void Add(const Mesh& mesh, const plain::MATRIX3D& place) {
    const auto point = [&](int i) { return Vector(headless::Transform(mesh.vertices[i], place)); };
    for (int i = 0; i < mesh.lineCount; ++i) {
      const int* ends = mesh.lines[i].points;
      m_lines.push_back({{point(ends[0]), point(ends[1])},
                         mesh.lineColors ? Vector(mesh.lineColors[i]) : QvgVector3d()});
    }
    for (int i = 0; i < mesh.faceCount; ++i) {
      const int* corners = mesh.faces[i].points;
      m_faces.push_back(
          {{point(corners[0]), point(corners[1]), point(corners[2])}, FaceColor(mesh, i)});
    }
    // A point that nothing uses spoils the boxes of views.
    QvgBoundingBox all, used;
    for (int i = 0; i < mesh.vertexCount; ++i) all.Set(point(i), true);
    for (int i = 0; i < mesh.lineCount; ++i) {
      for (const int end : mesh.lines[i].points) used.Set(point(end), true);
    }
    for (int i = 0; i < mesh.faceCount; ++i) {
      for (const int corner : mesh.faces[i].points) used.Set(point(corner), true);
    }
    // Compares the box of all points with that of the used ones, so a stray point shows when it
    // widens the box. A mesh that has points but neither lines nor faces is told, too.
    if (all.IsValid() && (!used.IsValid() || !AreNear(used.Min(), all.Min()) ||
                          !AreNear(used.Max(), all.Max()))) {
      m_stray = "points beside what is drawn; ";
    }
  }

  // What is missing of a truth, which may be a note, or what turns to the viewer in one.
  std::string Take(const Json& truth) {
    std::string missing;
    for (const char* key : {"lines", "leader_lines"}) {
      for (const Json& line : truth[key].Items()) missing += TakeLine(line);
    }
    for (const char* key : {"triangles", "leader_triangles"}) {
      for (const Json& triangle : truth[key].Items()) {
        missing += TakeFace(Points(triangle), Vector(triangle["colour"].Numbers()));
      }
    }
    for (const Json& polygon : truth["polygons"].Items()) missing += TakePolygon(polygon);
    // Texts come last: TakeText removes every triangle of its colour around its box, and would
    // also swallow arrows or frames that the truth names one by one.
    for (const Json& text : truth["texts"].Items()) missing += TakeText(text);
    return missing;
  }

  std::string Rest() const {
    std::string rest = m_stray;
    if (!m_lines.empty()) rest += Count(m_lines, "lines");
    if (!m_faces.empty()) rest += Count(m_faces, "triangles");
    return rest;
  }

 private:
  struct Piece {
    std::vector<QvgVector3d> points;
    QvgVector3d color;
  };

  static QvgVector3d FaceColor(const Mesh& mesh, int face) {
    // Colours of faces go before materials of faces, and those before the material of the mesh.
    // The colour of the first corner stands for the whole face. Without any, -1 is given, which is
    // near no real colour.
    if (mesh.faceColors) return Vector(mesh.colors[mesh.faceColors[face].points[0]]);
    e3_MATERIAL* material = mesh.faceMaterials ? mesh.faceMaterials[face] : mesh.material;
    return material ? Vector(material->GetDiffuse()) : QvgVector3d(-1, -1, -1);
  }

  static std::vector<QvgVector3d> Points(const Json& truth) {
    std::vector<QvgVector3d> points;
    for (const Json& point : truth["points"].Items()) points.push_back(Vector(point.Numbers()));
    return points;
  }

  // Reads the first piece, so there must be one; Rest asks only then.
  static std::string Count(const std::vector<Piece>& pieces, const char* what) {
    return std::to_string(pieces.size()) + " more " + what + ", first from " +
           Text(pieces[0].points[0]) + " to " + Text(pieces[0].points[1]) + " in " +
           Text(pieces[0].color) + "; ";
  }

  // Takes out the first piece that has just these points, in any order.
  static bool TakePiece(std::vector<Piece>& pieces, const std::vector<QvgVector3d>& points,
                        const QvgVector3d& color) {
    const auto found = std::find_if(pieces.begin(), pieces.end(), [&](const Piece& piece) {
      // The order is free, so the way a line runs or a triangle turns is not judged. The points
      // must be as many as a piece has: two among the lines, three among the faces. One piece is
      // taken at a time, so a truth that tells of a triangle twice needs it drawn twice.
      return AreNear(piece.color, color) &&
             std::is_permutation(points.begin(), points.end(), piece.points.begin(),
                                 [](const auto& a, const auto& b) { return AreNear(a, b); });
    });
    if (found == pieces.end()) return false;
    pieces.erase(found);
    return true;
  }

  std::string TakeFace(const std::vector<QvgVector3d>& corners, const QvgVector3d& color) {
    if (TakePiece(m_faces, corners, color)) return "";
    return "no triangle " + Text(corners[0]) + Text(corners[1]) + Text(corners[2]) + "; ";
  }

  std::string TakePolygon(const Json& polygon) {
    const std::vector<QvgVector3d> points = Points(polygon);
    QvgVector3d centre;
    // The middle of the corners, from which the polygon is expected to be cut like a cake: four
    // corners give four triangles. Without corners the loop does not run, and nothing is divided
    // by 0.
    for (const QvgVector3d& point : points) centre = centre + point / double(points.size());
    std::string missing;
    for (std::size_t i = 0; i < points.size(); ++i) {
      missing += TakeFace({points[i], points[(i + 1) % points.size()], centre},
                          Vector(polygon["colour"].Numbers()));
    }
    return missing;
  }

  std::string TakeLine(const Json& line) {
    const std::vector<QvgVector3d> points = Points(line);
    const QvgVector3d color = Vector(line["colour"].Numbers());
    std::string missing;
    // A line of n points is looked for as n - 1 pieces; fewer than two points ask for nothing.
    for (std::size_t i = 1; i < points.size(); ++i) {
      const QvgVector3d &from = points[i - 1], &to = points[i];
      const bool isFound = line["dashed"].Bool() ? TakeDashes(from, to, color)
                                                 : TakePiece(m_lines, {from, to}, color);
      if (!isFound) missing += "no line from " + Text(from) + " to " + Text(to) + "; ";
    }
    return missing;
  }

  // Pieces along the whole line, with gaps between them.
  bool TakeDashes(const QvgVector3d& from, const QvgVector3d& to, const QvgVector3d& color) {
    const double length = from.Distance(to);
    // On the line, the ways to both ends add up to its length. The limit is looser sideways: at
    // the middle of a line of length 10, a point 0.05 beside it adds only 0.0005 and passes, while
    // 0.1 adds 0.002 and does not.
    const auto isOn = [&](const QvgVector3d& p) {
      return std::fabs(p.Distance(from) + p.Distance(to) - length) < kNear;
    };
    const auto isDash = [&](const Piece& piece) {
      return AreNear(piece.color, color) && isOn(piece.points[0]) && isOn(piece.points[1]);
    };
    // Moves the dashes behind the other lines, whose order stays. They are taken out even when
    // they fail the test below, so they are not told a second time as lines too many.
    const auto rest = std::stable_partition(m_lines.begin(), m_lines.end(), std::not_fn(isDash));
    double drawn = 0, farthest = 0;
    for (auto dash = rest; dash != m_lines.end(); ++dash) {
      drawn += dash->points[0].Distance(dash->points[1]);
      farthest = std::max(farthest, dash->points[1].Distance(from));
    }
    const auto count = m_lines.end() - rest;
    m_lines.erase(rest, m_lines.end());
    // At length 10, there must be at least four dashes that cover more than 2 and less than 9, and
    // one must end more than 9 from the start. A line drawn in one piece fails by the count. As
    // `farthest` looks at second points, dashes are expected to run from `from` to `to`.
    return count > 3 && drawn > 0.2 * length && drawn < 0.9 * length && farthest > 0.9 * length;
  }

  // All triangles around its box are those of the text.  Letters leave some room at both sides, or
  // lean out a little, and some reach below the line or, as brackets and bars do, above the box.
  std::string TakeText(const Json& text) {
    const QvgVector3d corner = Vector(text["corner"].Numbers()),
                      right = Vector(text["right"].Numbers()), up = Vector(text["up"].Numbers());
    const double width = text["width"].Number(), height = text["height"].Number();
    const QvgVector3d color = Vector(text["colour"].Numbers());
    QvgBoundingBox letters;  // in parts of the box
    // Measures a triangle in the text's own axes: along and up as parts of the box, so that 1 is
    // its far side, and off the plane in lengths of the scene. For a width of 4, a point 1 to the
    // right of the corner has 0.25. Width and height must not be 0.
    const auto isLetter = [&](const Piece& face) {
      QvgBoundingBox box;
      for (const QvgVector3d& point : face.points) {
        const QvgVector3d p = point - corner;
        box.Set({p.dot(right) / width, p.dot(up) / height, p.dot(right * up)}, true);
      }
      const bool isInside = box.Min().x > -0.05 && box.Max().x < 1.05 && box.Min().y > -0.35 &&
                            box.Max().y < 1.35 && box.Min().z > -kNear && box.Max().z < kNear;
      if (!isInside || !AreNear(face.color, color)) return false;
      // Each accepted triangle widens the box of letters. The lambda holds it by reference, so it
      // also works when remove_if copies the lambda.
      letters.Set(box.Min(), true);
      letters.Set(box.Max(), true);
      return true;
    };
    m_faces.erase(std::remove_if(m_faces.begin(), m_faces.end(), isLetter), m_faces.end());
    if (!letters.IsValid()) return "no text \"" + text["text"].Text() + "\"; ";
    // The letters must begin in the first 15 % of the width and reach beyond 89 %, and go from the
    // bottom of the box to its top. This finds text of the wrong size or place that still lies
    // within the looser bounds above.
    const bool isFilled = letters.Min().x < 0.15 && letters.Max().x > 0.89 &&
                          letters.Min().y < 0.01 && letters.Max().y > 0.99;
    return isFilled ? "" : "\"" + text["text"].Text() + "\" fills its box only from " +
                               Text(letters.Min()) + " to " + Text(letters.Max()) + "; ";
  }

  std::vector<Piece> m_lines, m_faces;
  std::string m_stray;
};

// ---- The scene ----------------------------------------------------------------------------------

e3_WORD StyleOf(const Node& node) { return node.parameters.Word(kParamExtendedStyle); }
bool IsNote(const Node& node) {
  // A note has a bit of some kind, but is neither an item nor a part of another note. Parts are
  // reached from their note by VisitBelow.
  return !(StyleOf(node) & (kItem | kPartOfNote)) && (StyleOf(node) & kNotes);
}

bool IsVisible(const Node& node) {
  // A hidden node hides everything below it, so the whole way up to the root is asked.
  for (const Node* above = &node; above; above = above->parent) {
    if (above->style & kStyleHidden) return false;
  }
  return true;
}

// Without the identifier behind it.
std::string NameOf(const Node& node) {
  return headless::Utf8(node.name.substr(0, node.name.find(L'.')));
}

plain::MATRIX3D PlaceOf(Node& node) {
  // Vertices need the anchor as well as the world matrix. JudgeParts, which asks where a part
  // stands, leaves the anchor out.
  return headless::Multiply(node.GetAnchor(), node.GetWorldMatrix());
}
// Null for a node without mesh, which callers have to test.
Mesh* MeshOf(Node& node) { return static_cast<Mesh*>(node.GetObject(kClassMesh)); }

// Visits the node before its children. The visitor is copied for each level, so it must keep what
// it gathers by reference.
template <class Visit>
void VisitBelow(Node& node, Visit visit) {
  visit(node);
  for (Node* child = node.FirstChild(); child; child = child->NextSibling()) {
    VisitBelow(*child, visit);
  }
}

// Holds references to the truth and the scene, which must outlive it. Restoring views changes the
// scene, so the order within Faults matters.
class Judge {
 public:
  Judge(const Json& truth, headless::Scene& scene) : m_truth(truth), m_scene(scene) {
    for (e3_NODE* each : scene.nodes) {
      auto& node = static_cast<Node&>(*each);
      if (IsNote(node)) m_notes.push_back(&node);
      if (node.GetObject(kClassCamera)) m_cameras.push_back(&node);
      // Taken before any template is restored: these are the items that a view without word on
      // parts must go on showing.
      if (StyleOf(node) & kItem && MeshOf(node) && IsVisible(node)) m_shownItems.push_back(&node);
    }
  }

  std::string Faults() {
    for (const auto& [name, place] : m_truth["notes"].Names()) {
      JudgeNote(name, m_truth["notes"].Items()[place]);
    }
    JudgeParts("at the start", m_truth["parts"]);
    JudgeTemplates();
    // Recorded before the first view is restored. After the last one template 0 is restored, so
    // that the views do not leave their mark on the scene.
    for (e3_NODE* node : m_scene.nodes) node->RecordState(nullptr, true);
    for (const auto& [name, place] : m_truth["views"].Names()) {
      JudgeView(name, m_truth["views"].Items()[place]);
    }
    m_scene.RestoreTemplate(0);
    m_scene.DeleteTemplate(nullptr);
    return m_faults;
  }

 private:
  void Tell(const std::string& name, const std::string& fault) {
    // An empty fault tells nothing, so results can be handed on without a test.
    if (!fault.empty()) m_faults += name + ": " + fault + "\n";
  }

  // ---- Notes

  void JudgeNote(const std::string& name, const Json& truth) {
    // A truth that tells of a note only partly forgives what is missing, even the note itself, but
    // not what is drawn beyond it.
    const bool isPartly = truth["partly"].Bool();
    // One drawing for all notes of this name, since the truth tells of them together.
    Drawing drawing;
    std::vector<Node*> facing;
    bool isFound = false;
    for (Node* note : m_notes) {
      if (NameOf(*note) != name) continue;
      isFound = true;
      JudgeKind(name, truth["kind"].Text(), *note);
      if (!truth["shown"].IsNull() && IsVisible(*note) != truth["shown"].Bool()) {
        Tell(name, IsVisible(*note) ? "shown" : "hidden");
      }
      VisitBelow(*note, [&](Node& node) {
        // What turns to the viewer or keeps its size is set aside, and JudgeFacing compares it in
        // its own coordinates.
        if (StyleOf(node) & (kTurnsToViewer | kKeepsSize)) {
          facing.push_back(&node);
        } else if (Mesh* mesh = MeshOf(node)) {
          drawing.Add(*mesh, PlaceOf(node));
        }
      });
    }
    if (!isFound && !isPartly) return Tell(name, "missing");
    const std::string missing = drawing.Take(truth);
    if (!isPartly) Tell(name, missing);
    Tell(name, drawing.Rest());
    for (const Json& block : truth["facing"].Items()) {
      // A zoomable note is expected to turn only, even when its block says that it keeps its size.
      // Without either word the block turns, too.
      JudgeFacing(name, block, !truth["zoomable"].Bool() && block["keeps_size"].Bool(), facing);
    }
    // JudgeFacing strikes out each node that it finds, so these are nodes that no block of the
    // truth told of.
    if (!facing.empty()) Tell(name, "more turns to the viewer");
  }

  void JudgeKind(const std::string& name, const std::string& expected, Node& note) {
    std::string kind = headless::Kind(note);
    // The truth has other words for these two kinds.
    if (kind == "geometric tolerance") kind = "tolerance";
    if (kind == "markup") kind = "other";
    if (kind != expected) Tell(name, "is a " + kind);
  }

  // What keeps its size tells the host its box, and counts as a point itself.
  void JudgeFacing(const std::string& name, const Json& truth, bool keepsSize,
                   std::vector<Node*>& facing) {
    // The anchor is where the node's own origin comes to lie.
    const auto found = std::find_if(facing.begin(), facing.end(), [&](Node* node) {
      return AreNear(Vector(headless::Transform({}, PlaceOf(*node))),
                     Vector(truth["anchor"].Numbers()));
    });
    if (found == facing.end()) return Tell(name, "nothing turns about its anchor");
    // Taken before the erase, which makes `found` invalid; the node itself belongs to the scene
    // and stays.
    Node& node = **found;
    facing.erase(found);
    Mesh* mesh = MeshOf(node);
    if (!mesh) return Tell(name, "nothing stands at its anchor");
    Drawing drawing;
    drawing.Add(*mesh, {});
    Tell(name, drawing.Take(truth));
    Tell(name, drawing.Rest());
    // Just one of the two bits may be set. A node with both, or with none, fails either way.
    if ((StyleOf(node) & (kTurnsToViewer | kKeepsSize)) !=
        (keepsSize ? kKeepsSize : kTurnsToViewer)) {
      Tell(name, keepsSize ? "does not keep its size" : "keeps its size");
    }
    QvgBoundingBox box;
    for (int i = 0; i < mesh->vertexCount; ++i) box.Set(Vector(mesh->vertices[i]), true);
    if (!AreNear(Vector(node.extent), box.Max() - box.Min())) Tell(name, "another extent");
    if (!keepsSize) return;
    const float* data = node.data;
    // Six numbers, the least corner and then the greatest, which must agree with the box of the
    // vertices. The size counts in bytes.
    if (node.dataSize != sizeof node.data || !AreNear({data[0], data[1], data[2]}, box.Min()) ||
        !AreNear({data[3], data[4], data[5]}, box.Max())) {
      Tell(name, "another box on the screen");
    }
  }

  // ---- Parts

  void JudgeParts(const std::string& when, const Json& parts) {
    // A part that should be hidden has null for its origin, and its place is not compared. Without
    // any parts in the truth there are no names, and nothing is judged.
    for (const auto& [name, place] : parts.Names()) {
      const Json& origin = parts.Items()[place];
      for (e3_NODE* each : m_scene.nodes) {
        auto& node = static_cast<Node&>(*each);
        if (!(StyleOf(node) & kItem) || NameOf(node) != name) continue;
        const QvgVector3d at = Vector(headless::Transform({}, node.GetWorldMatrix()));
        const bool isHidden = origin.IsNull();
        // Equal values are the fault here: visible though it should be hidden, or the reverse.
        if (IsVisible(node) == isHidden) Tell(name, (isHidden ? "shown " : "hidden ") + when);
        if (!isHidden && !AreNear(at, Vector(origin.Numbers()))) Tell(name, Text(at) + " " + when);
      }
    }
  }

  // ---- Views

  // As many as the host has numbers for, each its own.
  void JudgeTemplates() {
    constexpr std::size_t kTemplates = 253;
    std::set<int> used;
    for (std::size_t i = 0; i < m_cameras.size(); ++i) {
      const int number = CameraOf(*m_cameras[i]).linkedTemplate;
      // Each of the first 253 cameras needs a number other than 0 that none before it has; insert
      // fails for one seen already. The cameras after them must have 0.
      if (i < kTemplates ? number == 0 || !used.insert(number).second : number != 0) {
        Tell(NameOf(*m_cameras[i]), "template " + std::to_string(number));
      }
    }
    std::size_t count = 0;
    for (const Json& view : m_truth["views"].Items()) {
      // A view has one camera for each of its eyes, and one when none are told: views with 0 and 3
      // eyes make 4 cameras. A number given outright goes before this count.
      count += std::max<std::size_t>(1, view["eyes"].Items().size());
    }
    const Json& told = m_truth["number_of_views"];
    if (!told.IsNull()) count = static_cast<std::size_t>(told.Number());
    if (m_cameras.size() != count) Tell("views", std::to_string(m_cameras.size()));
  }

  static Camera& CameraOf(Node& node) {
    return static_cast<Camera&>(*node.GetObject(kClassCamera));
  }

  void JudgeView(const std::string& name, const Json& truth) {
    const std::vector<Json>& eyes = truth["eyes"].Items();
    std::size_t count = 0;
    for (Node* node : m_cameras) {
      if (NameOf(*node) != name) continue;
      Camera& camera = CameraOf(*node);
      if (!truth["camera"].IsNull()) {
        // Cameras of the same name take the eyes in order. Where there are no more, the eye of the
        // camera itself is meant.
        const Json& eye = count < eyes.size() ? eyes[count] : truth["camera"]["eye"];
        JudgeCamera(name, truth["camera"], Vector(eye.Numbers()), camera);
      }
      ++count;
      // Without a template there is nothing to restore, and the scene would still show the view
      // before it. Only the camera is judged then.
      if (camera.linkedTemplate == 0) continue;
      // From here on, visibility and places are those of this view, until the next one is
      // restored.
      m_scene.RestoreTemplate(camera.linkedTemplate);
      JudgeShownNotes(name, truth["notes"]);
      JudgeParts("in " + name, truth["parts"]);
      for (Node* item : m_shownItems) {
        if (truth["parts"].IsNull() && !IsVisible(*item)) Tell(name, "hides " + NameOf(*item));
      }
      if (truth["annotation_view"].Bool()) JudgePlaneView(name, truth, camera);
    }
    if (count == 0) Tell(name, "no camera");
  }

  void JudgeShownNotes(const std::string& view, const Json& notes) {
    std::set<std::string> expected, shown;
    for (const Json& note : notes.Items()) expected.insert(note.Text());
    for (Node* note : m_notes) {
      int meshes = 0, visible = 0;
      VisitBelow(*note, [&](Node& node) {
        if (!MeshOf(node)) return;
        ++meshes;
        visible += IsVisible(node);
      });
      // A note counts as shown when at least one of its meshes is visible. If others are hidden,
      // the added words keep it from matching the plain name in the truth. A note without meshes
      // counts as hidden.
      if (visible > 0) shown.insert(NameOf(*note) + (visible < meshes ? " in part" : ""));
    }
    if (shown == expected) return;
    std::string names;
    for (const std::string& name : shown) names += " " + name;
    Tell(view, "shows the notes" + names);
  }

  static float ZoomOf(const Camera& camera) {
    const float* zoom = camera.parameters.Find<float>(kParamZoom);
    // A camera without zoom gives 0, which JudgeCamera tells as a wrong zoom.
    return zoom ? *zoom : 0;
  }

  // `lens`: two angles or extents, their ratio, the near and the far end, the zoom.
  void JudgeCamera(const std::string& name, const Json& truth, const QvgVector3d& eye,
                   const Camera& camera) {
    if (!camera.position || !camera.target || !camera.upPoint || !camera.nearFar) {
      return Tell(name, "half a camera");
    }
    const QvgVector3d position = Vector(*camera.position), target = Vector(*camera.target);
    const QvgVector3d up = Vector(*camera.upPoint) - position;
    // Another eye moves the target along with it: from (0, 0, 10) to (5, 0, 10), the target goes 5
    // along x and the distance stays.
    const QvgVector3d moved = eye - Vector(truth["eye"].Numbers());
    const QvgVector3d expectedTarget = Vector(truth["target"].Numbers()) + moved;
    const double distance = expectedTarget.Distance(eye);
    if (!AreNear(position, eye)) Tell(name, "seen from " + Text(position));
    if (!AreNear(target, expectedTarget)) Tell(name, "looks at " + Text(target));
    // The place of another part may be turned, too.
    if (moved.length() == 0 && !AreNear(up, Vector(truth["up"].Numbers()))) {
      Tell(name, "has its top at " + Text(up));
    }
    const std::vector<double> lens = truth["lens"].Numbers();
    const bool isOrthographic = truth["orthographic"].Bool();
    if (camera.orthographic != isOrthographic) Tell(name, "another projection");
    // The scene holds these in single precision, so the truth is rounded the same way and may then
    // be compared exactly.
    if (camera.nearFar->x != float(lens[3]) || camera.nearFar->y != float(lens[4])) {
      Tell(name, "another depth");
    }
    // Extents of 4 and 2 give 0.5 / 2 = 0.25, by the smaller one. In perspective the distance
    // counts, and 8 gives 0.25 as well.
    const double zoom = isOrthographic ? 0.5 / std::min(lens[0], lens[1]) : 2 / distance;
    if (std::fabs(ZoomOf(camera) - zoom) > 1e-6 * zoom) {
      Tell(name, "zoom " + std::to_string(ZoomOf(camera)) + ", not " + std::to_string(zoom));
    }
    // The mean of both angles is expected. A camera without an angle counts as 0.
    const double angle = (lens[0] + lens[1]) / 2;
    if (!isOrthographic && std::fabs(camera.fieldOfView.value_or(0) - angle) > 1e-6) {
      Tell(name, "another angle");
    }
  }

  // A view straight at a plane, with a green frame round its notes there: all that shows is in the
  // picture.
  void JudgePlaneView(const std::string& name, const Json& truth, const Camera& camera) {
    if (!camera.position || !camera.target || !camera.upPoint) return Tell(name, "half a camera");
    const Json& plane = truth["plane"];
    const QvgVector3d x = Vector(plane["x"].Numbers()), y = Vector(plane["y"].Numbers()), z = x * y;
    const QvgVector3d eye = Vector(*camera.position), target = Vector(*camera.target);
    // The eye must stand on the side to which x cross y points, and look straight back at the
    // plane.
    if (!AreNear((eye - target) / eye.Distance(target), z)) Tell(name, "looks askew at its plane");
    if (!AreNear(Vector(*camera.upPoint) - eye, y)) Tell(name, "stands askew");
    if (!camera.orthographic) Tell(name, "another projection");

    const QvgVector3d origin = Vector(plane["origin"].Numbers());
    // The camera keeps its frame's node as a number. The pointer is only compared with the nodes
    // of the scene, and nothing is read through it.
    const auto* frame = reinterpret_cast<const Node*>(camera.parameters.Word(kParamCamera));
    QvgBoundingBox all, notes, frames;  // the first seen from the eye, the others in the plane
    for (e3_NODE* each : m_scene.nodes) {
      auto& node = static_cast<Node&>(*each);
      Mesh* mesh = MeshOf(node);
      if (!mesh || !IsVisible(node)) continue;
      const plain::MATRIX3D place = PlaceOf(node);
      for (int i = 0; i < mesh->vertexCount; ++i) {
        const QvgVector3d point = Vector(headless::Transform(mesh->vertices[i], place));
        const QvgVector3d seen = point - eye, inPlane = point - origin;
        // Measured from the eye, with z pointing against the view, so what lies before the eye has
        // a z below 0.
        all.Set({seen.dot(x), seen.dot(y), seen.dot(z)}, true);
        // Items have to fit into the picture, but the frame need not go round them.
        if (&node != frame && StyleOf(node) & kItem) continue;
        (&node == frame ? frames : notes)
            .Set({inPlane.dot(x), inPlane.dot(y), inPlane.dot(z)}, true);
      }
      if (&node != frame) continue;
      for (int i = 0; i < mesh->lineCount; ++i) {
        if (!mesh->lineColors || !AreNear(Vector(mesh->lineColors[i]), {0, 1, 0})) {
          return Tell(name, "its frame is not green");
        }
      }
    }
    // The reverse of the zoom in JudgeCamera: 0.25 means that the picture reaches 2 to each side
    // of the eye.
    const double half = 0.5 / ZoomOf(camera);
    const auto [low, high] = std::minmax({all.Min().x, all.Max().x, all.Min().y, all.Max().y});
    // Nothing may lie beyond the picture's edges or behind the eye.
    if (!all.IsValid() || low < -half || high > half || all.Max().z > 0) {
      Tell(name, "shows more than its picture: " + Text(all.Min()) + " to " + Text(all.Max()) +
                     " in " + std::to_string(half));
    }
    if (!frames.IsValid() || !notes.IsValid()) return Tell(name, "no frame round its notes");
    // The frame must be truly larger than the notes on all four sides, and lie in the plane
    // itself. Touching is already a fault.
    if (frames.Min().x >= notes.Min().x || frames.Min().y >= notes.Min().y ||
        frames.Max().x <= notes.Max().x || frames.Max().y <= notes.Max().y ||
        std::fabs(frames.Min().z) > kNear || std::fabs(frames.Max().z) > kNear) {
      Tell(name, "frame from " + Text(frames.Min()) + " to " + Text(frames.Max()) +
                     ", notes from " + Text(notes.Min()) + " to " + Text(notes.Max()));
    }
  }

  const Json& m_truth;
  headless::Scene& m_scene;
  std::vector<Node*> m_notes, m_cameras, m_shownItems;
  std::string m_faults;
};

}  // namespace

// The scene is not const, because judging the views restores their templates in it.
std::string NotesFault(const Json& truth, ImportedScene& scene) {
  return Judge(truth, scene.Scene()).Faults();
}
