/*
 * Compares triangles with what is known of a body: whether they close, their area and volume, and
 * whether they cover given points. SceneFault does so for a whole scene. It looks for a node of
 * the right name for every place of every body, and stNodeFault brings the node's mesh back into
 * the body's coordinates, where MeshFault judges it. Products of two vectors with `*` are cross
 * products here, so triangles must be counterclockwise from outside for normals and volumes to
 * have the right sign.
 */
#include "tests/support/MeshTruth.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

#include "tests/support/ImportedScene.h"

namespace {

// Orders by x, then y, then z without any tolerance: points that differ in the last bit are two
// points.
struct Less {
  bool operator()(const QvgVector3d& a, const QvgVector3d& b) const {
    return std::make_tuple(a.x, a.y, a.z) < std::make_tuple(b.x, b.y, b.z);
  }
};
bool AreSame(const QvgVector3d& a, const QvgVector3d& b) { return !Less()(a, b) && !Less()(b, a); }

// The edges that lack their counterpart, by their starts.
class OpenEdges {
 public:
  explicit OpenEdges(const Triangles& triangles) {
    // For each way between two points, its uses less those of the way back. Triangles ABC and BAD
    // leave 0 between A and B; if both ran from A to B, 2 would remain.
    std::map<QvgVector3d, std::map<QvgVector3d, int, Less>, Less> uses;
    for (const auto& t : triangles) {
      if (AreSame(t[0], t[1]) || AreSame(t[1], t[2]) || AreSame(t[2], t[0])) continue;
      for (int i = 0; i < 3; ++i) {
        ++uses[t[i]][t[(i + 1) % 3]];
        --uses[t[(i + 1) % 3]][t[i]];
      }
    }
    for (const auto& [from, ends] : uses) {
      for (const auto& [to, count] : ends) {
        // The way back holds the same number below 0, and is passed over so that an edge is told
        // once.
        if (count > 0) m_open[from].push_back(to);
      }
    }
  }

  std::string Text() const {
    std::ostringstream text;
    int count = 0;
    for (const auto& [from, ends] : m_open) {
      for (const QvgVector3d& to : ends) {
        // Only the first edge is written out, while all are counted.
        if (count++ == 0) {
          text << " (" << from.x << ' ' << from.y << ' ' << from.z << " to " << to.x << ' ' << to.y
               << ' ' << to.z << ')';
        }
      }
    }
    return count == 0 ? "" : std::to_string(count) + " open edges" + text.str() + "; ";
  }

 private:
  std::map<QvgVector3d, std::vector<QvgVector3d>, Less> m_open;
};

double DistanceToSegment(const QvgVector3d& p, const QvgVector3d& a, const QvgVector3d& b) {
  const QvgVector3d d = b - a;
  // A segment without length has no direction to project on, so its start is taken.
  const double t = d.dot(d) == 0.0 ? 0.0 : std::clamp((p - a).dot(d) / d.dot(d), 0.0, 1.0);
  return p.Distance(a + d * t);
}

double DistanceToTriangle(const QvgVector3d& p, const std::array<QvgVector3d, 3>& t) {
  const QvgVector3d normal = (t[1] - t[0]) * (t[2] - t[0]);
  bool isAbove = true;
  double nearest = 1e300;
  for (int i = 0; i < 3; ++i) {
    const QvgVector3d &a = t[i], &b = t[(i + 1) % 3];
    // The point is above the triangle when it lies on the inner side of all three edges, seen
    // along the normal. Then the distance to the plane counts, otherwise that to the nearest edge.
    isAbove &= ((b - a) * (p - a)).dot(normal) >= 0.0;
    nearest = std::min(nearest, DistanceToSegment(p, a, b));
  }
  // Divides by the length of the normal, so the triangle must have an area. IsCovered makes sure
  // of it, as its test of the direction fails for a flat one.
  return isAbove ? std::fabs((p - t[0]).dot(normal)) / normal.length() : nearest;
}

// Whether a box that is `margin` wider than the triangle's holds the point.
bool IsNearBy(const QvgVector3d& p, const std::array<QvgVector3d, 3>& t, double margin) {
  for (int axis = 0; axis < 3; ++axis) {
    const auto [low, high] = std::minmax({t[0][axis], t[1][axis], t[2][axis]});
    if (p[axis] < low - margin || p[axis] > high + margin) return false;
  }
  return true;
}

}  // namespace

bool IsCovered(const BodyTruth::Point& point, const Triangles& triangles, double limit) {
  return std::any_of(triangles.begin(), triangles.end(), [&](const auto& t) {
    // The cheap test of the box comes first, since this runs for many pairs of points and
    // triangles.
    return IsNearBy(point.position, t, limit) &&
           ((t[1] - t[0]) * (t[2] - t[0])).dot(point.normal) > 0.0 &&
           DistanceToTriangle(point.position, t) <= limit;
  });
}

std::string MeshFault(const BodyTruth& truth, const Triangles& triangles, double chordHeight) {
  std::ostringstream faults;
  if (truth.kind == "solid") faults << OpenEdges(triangles).Text();

  double area = 0.0, volume = 0.0;
  for (const auto& t : triangles) {
    area += ((t[1] - t[0]) * (t[2] - t[0])).length() / 2.0;
    // Signed volumes of the tetrahedra between the centre and each triangle. Those that look away
    // from the centre add, the others take off, so a closed surface gives its volume wherever the
    // centre lies.
    volume += (t[0] - truth.centre).dot((t[1] - truth.centre) * (t[2] - truth.centre)) / 6.0;
  }
  // Without curved faces, only a millionth of the area and the truth's own error are allowed.
  if (std::fabs(area - truth.area) >
      0.04 * truth.curvedArea + 1e-6 * truth.area + truth.areaError) {
    faults << "area " << area << " of " << truth.area << "; ";
  }
  if (truth.kind == "solid" &&
      std::fabs(volume - truth.volume) >
          chordHeight * truth.curvedArea + 1e-6 * truth.volume + truth.volumeError) {
    faults << "volume " << volume << " of " << truth.volume << "; ";
  }

  for (const BodyTruth::Point& point : truth.points) {
    if (IsCovered(point, triangles, 2 * chordHeight)) continue;
    faults << "nothing at " << point.position.x << ' ' << point.position.y << ' '
           << point.position.z << "; ";
    // One uncovered point is enough, as a lost face would leave many.
    break;
  }
  return faults.str();
}

// ---- Whole files -------------------------------------------------------------------------------

static QvMatrix stWorldMatrix(e3_NODE& node) {
  const plain::MATRIX3D world = node.GetWorldMatrix();
  QvMatrix matrix;
  // Row by row: number 6 comes from row 1, column 2.
  for (int i = 0; i < 16; ++i) matrix[i] = world.m[i / 4][i % 4];
  return matrix;
}

// The fault of one node, as seen from the body's own coordinates.
static std::string stNodeFault(const BodyTruth& truth, const QvMatrix& place, e3_NODE& node) {
  const auto& mesh = static_cast<const headless::Mesh&>(*node.GetObject(kClassMesh));
  // From the node to the world, then back by the inverse of the place where the body should stand.
  // A node that stands elsewhere thus shows points away from the truth.
  QvMatrix toBody;
  toBody.Invert(place);
  toBody *= stWorldMatrix(node);
  const auto point = [&](int i) {
    const plain::POINT3D& p = mesh.vertices[i];
    const QvgVector3d moved = toBody * QvgVector3d(p.x, p.y, p.z);
    // Equal points stay equal.
    return QvgVector3d(static_cast<float>(moved.x), static_cast<float>(moved.y),
                       static_cast<float>(moved.z));
  };
  if (truth.kind == "curve") {
    double length = 0.0;
    for (int i = 0; i < mesh.lineCount; ++i) {
      length += point(mesh.lines[i].points[0]).Distance(point(mesh.lines[i].points[1]));
    }
    // A length that is no number fails this comparison and is told.
    return std::fabs(length - truth.length) <= 0.01 * truth.length
               ? ""
               : "length " + std::to_string(length) + " of " + std::to_string(truth.length);
  }
  // A viewer sees the front of a triangle in the world, which a mirrored place turns round.
  const bool isMirrored = place.Determinant() < 0.0;
  Triangles triangles;
  for (int i = 0; i < mesh.faceCount; ++i) {
    const int* const corners = mesh.faces[i].points;
    triangles.push_back({point(corners[0]), point(corners[1]), point(corners[2])});
    // Changing two corners turns the triangle round, so that it is counterclockwise from outside
    // in the body's own coordinates again.
    if (isMirrored) std::swap(triangles.back()[1], triangles.back()[2]);
  }
  // The files ask for 2,000 chord heights along the box.
  return MeshFault(truth, triangles, truth.box.Diagonal().length() / 2000.0);
}

// Without the identifier behind it.
static std::wstring NameOf(const e3_NODE& node) {
  const std::wstring& name = static_cast<const headless::Node&>(node).name;
  // Without a dot, find gives npos and the whole name stays.
  return name.substr(0, name.find(L'.'));
}

std::string SceneFault(const BodyTruths& truths, const ImportedScene& imported) {
  std::vector<e3_NODE*> nodes;
  for (e3_NODE* node : const_cast<ImportedScene&>(imported).Scene().nodes) {
    if (node->GetObject(kClassMesh)) nodes.push_back(node);
  }
  std::string faults;
  for (const BodyTruth& truth : truths.bodies) {
    for (const QvMatrix& place : truth.places) {
      std::string fault = "no mesh";
      const std::wstring name(truth.name.begin(), truth.name.end());
      // By reference, so that a node which fits can be struck out and serves no second place.
      for (e3_NODE*& node : nodes) {
        if (!node || NameOf(*node) != name) continue;
        const std::string ofNode = stNodeFault(truth, place, *node);
        // Several nodes may share the name, and the first that is tried may belong to another
        // place. Its fault is kept in case none fits, and a later node without fault clears it.
        if (fault == "no mesh" || ofNode.empty()) fault = ofNode;
        if (!ofNode.empty()) continue;
        node = nullptr;
        break;
      }
      if (!fault.empty()) faults += truth.name + ": " + fault + "\n";
    }
  }
  return faults;
}
