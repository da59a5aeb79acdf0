/*
 * Writes a body, described as faces with loops of edges, as a compact record of one shell. Faces
 * with four sides go first as patches, the others follow with their loops, and a flag for each
 * face then tells the two groups apart. An edge is written out or left to be rebuilt at its first
 * use and named by its number afterwards, so the order in which edges are added to the shared
 * table is part of the format.
 */
#include "tests/support/PrcCompact.h"

#include <algorithm>
#include <stdexcept>
#include <tuple>

#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/compact/QvXKGrid.h"
#include "tests/support/PrcCompactFields.h"

namespace PrcCompact {

namespace {

QvgVector3d Vector(const PrcPoint& p) { return {p[0], p[1], p[2]}; }

// A chain builds its parts by recursion, but takes its own ends from the edge, not from the parts.
// A line leaves the switch for the return at the end.
std::unique_ptr<QvXKCurve> RecordOf(const Edge& edge) {
  const QvgVector3d start = Vector(edge.start), end = Vector(edge.end);
  const QvgVector3d point = Vector(edge.curve.point);
  switch (edge.curve.kind) {
    case Curve::kLine:
      break;
    case Curve::kArc:
      return std::make_unique<QvXKClassicalCircle>(start, end, point, edge.curve.isLong);
    case Curve::kArcThrough:
      return std::make_unique<QvXKLineUpPointsCircle>(start, end, point);
    case Curve::kCircle:
      return std::make_unique<QvXKSameVerticesCircle>(start, end, point, Vector(edge.curve.axis));
    case Curve::kChain: {
      std::vector<std::unique_ptr<QvXKCurve>> parts;
      for (const Edge& part : edge.curve.parts) parts.push_back(RecordOf(part));
      return std::make_unique<QvXKCompositeCurve>(start, end, /*dimension=*/3, /*isClosed=*/false,
                                                  std::move(parts), /*tolerance=*/0.0);
    }
  }
  return std::make_unique<QvXKLine>(start, end);
}

QvXKBSplineSurface Packed(const Spline& spline, double tolerance) {
  // One span: 0 and 1, each as often as it can count.
  const auto knots = [](unsigned degree) {
    // Degree 2 gives 0 0 0 1 1 1. With a single span, the surface needs (degreeU + 1) * (degreeV +
    // 1) points.
    QvTArray<double> flat;
    for (unsigned i = 0; i < 2 * (degree + 1); ++i) flat.Add(i > degree);
    return flat;
  };
  QvTStructArray<QvgVector3d> points;
  QvPtr<QvgBSplineSurface> surface;
  QvXKBSplineSurface packed;
  for (const PrcPoint& point : spline.points) points.Add(Vector(point));
  QvgBSplineSurface::Create(points, /*weights=*/nullptr, knots(spline.degreeU),
                            knots(spline.degreeV), spline.degreeU, spline.degreeV, nullptr,
                            nullptr, QvOut(surface));
  if (!surface || !packed.AddInfos(*surface, QvXKGrid(tolerance))) {
    throw std::invalid_argument("no spline surface");
  }
  return packed;
}

// A body of one shell.
class ShellWriter : public BodyWriter {
 public:
  ShellWriter(const std::vector<Face>& faces, double tolerance)
      : BodyWriter(tolerance), m_faces(faces) {}

 private:
  using EdgeKey = std::tuple<PrcPoint, PrcPoint, Curve::Kind, PrcPoint>;
  // The ends are sorted so that two faces running along an edge in opposite directions find the
  // same entry. Kind and point keep a line and an arc between the same corners apart.
  static EdgeKey KeyOf(const Edge& edge) {
    return {std::min(edge.start, edge.end), std::max(edge.start, edge.end), edge.curve.kind,
            edge.curve.point};
  }

  Counts WriteShells(PrcWriter& out) override {
    m_edges.Restart();
    out.Bit(true);  // one shell
    // A count follows only if there is not exactly one face, so a shell without faces writes a
    // count of 0.
    out.Bit(m_faces.size() == 1);
    if (m_faces.size() != 1) WriteSized(out, m_faces.size());
    // Patches must all come before the other faces, as their edges and corners are numbered as
    // those of patches; m_isPatch carries this to the methods below.
    for (const bool isPatch : {true, false}) {
      m_isPatch = isPatch;
      for (const Face& face : m_faces) {
        if (face.HasFourSides() == isPatch) WriteFace(out, face);
      }
    }
    // In the order of the list, not of writing: for patch, other, patch the faces are written as
    // 0, 2, 1 and the flags are 1 0 1.
    for (const Face& face : m_faces) out.Bit(face.HasFourSides());
    return {m_faces.size(), m_edges.known.size(), m_edges.nextOfPatches};
  }

  void WriteFace(PrcWriter& out, const Face& face) {
    out.Bit(false);
    out.Bits(face.kind, 4);
    // The third component is only a sign, as its size follows from the other two when the normal
    // has unit length: (0.6, 0, -0.8) is stored as 0.6, 0 and a 0 bit.
    if (face.normal) {
      out.Double((*face.normal)[0]);
      out.Double((*face.normal)[1]);
      out.Bit((*face.normal)[2] >= 0);
    }
    if (face.kind == kTorusPatch) out.Bit(true);
    out.Bit(!face.isTurned);
    if (face.spline) return WriteSplinePatch(out, face);
    if (m_isPatch) return WritePatch(out, face);
    out.Bit(!face.loops.empty());
    for (const auto& loop : face.loops) {
      out.Bit(true);  // counterclockwise
      for (const Edge& edge : loop) WriteEdge(out, edge);
      out.Bits(0b10, 2);
      // The last loop is known by its address, so the loop variable must stay a reference; a copy
      // would never match.
      out.Bits(&loop == &face.loops.back(), 4);
    }
  }

  // Only the first two borders are written as edges. The other two are given by number if known,
  // or else just flagged as new, without a curve.
  void WritePatch(PrcWriter& out, const Face& face) {
    const std::vector<Edge>& loop = face.loops.at(0);
    out.Bit(true);  // counterclockwise
    WriteEdge(out, loop.at(0));
    WriteEdge(out, loop.at(1));
    std::vector<EdgeKey> rebuilt;
    for (const int i : {2, 3}) {
      const EdgeKey key = KeyOf(loop.at(i));
      const auto known = m_edges.known.find(key);
      out.Bit(known == m_edges.known.end());
      known == m_edges.known.end() ? rebuilt.push_back(key) : WriteNumber(out, known->second);
    }
    // Added once both borders have been looked up, so the fourth never refers to the third.
    for (const EdgeKey& key : rebuilt) m_edges.Add(key, true);
    // The corner between the third and fourth borders lies on neither written edge. If one of the
    // two is known, the corner comes with it.
    if (rebuilt.size() == 2) WriteCorner(out, loop[3].start);
  }

  void WriteSplinePatch(PrcWriter& out, const Face& face) {
    const std::vector<Edge>& loop = face.loops.at(0);
    out.Bit(true);       // counterclockwise
    out.Bits(0b101, 3);  // from the second border on to the third
    WriteSpline(out, Packed(*face.spline, m_tolerance).GetRecord());
    std::array<bool, 4> isKnown = {};
    for (int i = 0; i < 4; ++i) {
      const auto known = m_edges.known.find(KeyOf(loop.at(i)));
      isKnown[i] = known != m_edges.known.end();
      // Here 1 means known, the reverse of the bit in WriteEdge and WritePatch.
      out.Bit(isKnown[i]);
      isKnown[i] ? WriteNumber(out, known->second) : out.Bit(true);  // a line of the surface
    }
    for (int i = 0; i < 4; ++i) {
      // Corner i joins border i and the one before it, and is written only if neither is known.
      // With border 1 alone known, corners 0 and 3 are written.
      if (!isKnown[i] && !isKnown[(i + 3) % 4]) WriteCorner(out, loop[i].start);
    }
    for (int i = 0; i < 4; ++i) {
      if (!isKnown[i]) m_edges.Add(KeyOf(loop[i]), true);
    }
  }

  void WriteEdge(PrcWriter& out, const Edge& edge) {
    const EdgeKey key = KeyOf(edge);
    const auto known = m_edges.known.find(key);
    out.Bit(known == m_edges.known.end());
    if (known != m_edges.known.end()) return WriteNumber(out, known->second);
    // The number is taken before the curve is written, and only on first use; later uses return
    // above with the number alone.
    m_edges.Add(key, m_isPatch);
    const std::unique_ptr<QvXKCurve> curve = RecordOf(edge);
    WriteKind(out, *curve);
    WriteCorner(out, edge.start);
    WriteCorner(out, edge.end);
    WriteCurve(out, *curve, m_tolerance);
  }

  void WriteCorner(PrcWriter& out, const PrcPoint& point) {
    WriteVertex(out, /*vertex=*/nullptr, Vector(point), m_isPatch);
  }

  // Not a copy: the list must outlive the writer.
  const std::vector<Face>& m_faces;
  bool m_isPatch = false;
  Numbers<EdgeKey> m_edges;
};

}  // namespace

// The point of a curve is the centre for arcs and circles, but a point passed through for
// ArcThrough.
Curve Arc(const PrcPoint& centre, bool isLong) { return {Curve::kArc, centre, {}, isLong, {}}; }
Curve ArcThrough(const PrcPoint& point) { return {Curve::kArcThrough, point, {}, false, {}}; }
Curve Circle(const PrcPoint& centre, const PrcPoint& axis) {
  return {Curve::kCircle, centre, axis, false, {}};
}
Curve Chain(const std::vector<Edge>& parts) { return {Curve::kChain, {}, {}, false, parts}; }

PrcExact::Ptr Body(const std::vector<Face>& faces, double tolerance) {
  // The faces are captured by value, so the record does not depend on the caller's list, and each
  // run starts with a new writer and an empty edge table.
  return BodyRecord([=](PrcWriter& out) { ShellWriter(faces, tolerance).Write(out); });
}

}  // namespace PrcCompact
