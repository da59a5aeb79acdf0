#include "tests/support/PrcCompact.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "tests/support/PrcCompactFields.h"

namespace PrcCompact {

namespace {

QvgVector3d Vector(const PrcPoint& p) { return {p[0], p[1], p[2]}; }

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

// A body of one shell.
class ShellWriter : public BodyWriter {
 public:
  ShellWriter(const std::vector<Face>& faces, double tolerance)
      : BodyWriter(tolerance), m_faces(faces) {}

 private:
  using EdgeKey = std::tuple<PrcPoint, PrcPoint, Curve::Kind, PrcPoint>;
  static EdgeKey KeyOf(const Edge& edge) {
    return {std::min(edge.start, edge.end), std::max(edge.start, edge.end), edge.curve.kind,
            edge.curve.point};
  }

  Counts WriteShells(PrcWriter& out) override {
    m_edges.Restart();
    out.Bit(true);  // one shell
    out.Bit(m_faces.size() == 1);
    if (m_faces.size() != 1) WriteSized(out, m_faces.size());
    for (const bool isPatch : {true, false}) {
      m_isPatch = isPatch;
      for (const Face& face : m_faces) {
        if (face.HasFourSides() == isPatch) WriteFace(out, face);
      }
    }
    for (const Face& face : m_faces) out.Bit(face.HasFourSides());
    return {m_faces.size(), m_edges.known.size(), m_edges.nextOfPatches};
  }

  void WriteFace(PrcWriter& out, const Face& face) {
    out.Bit(false);
    out.Bits(face.kind, 4);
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
      out.Bits(&loop == &face.loops.back(), 4);
    }
  }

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
    for (const EdgeKey& key : rebuilt) m_edges.Add(key, true);
    if (rebuilt.size() == 2) WriteCorner(out, loop[3].start);
  }

  void WriteSplinePatch(PrcWriter& out, const Face& face) {
    const std::vector<Edge>& loop = face.loops.at(0);
    out.Bit(true);       // counterclockwise
    out.Bits(0b101, 3);  // from the second border on to the third
    WriteSpline(out, RecordOfSpline(*face.spline));
    std::array<bool, 4> isKnown = {};
    for (int i = 0; i < 4; ++i) {
      const auto known = m_edges.known.find(KeyOf(loop.at(i)));
      isKnown[i] = known != m_edges.known.end();
      out.Bit(isKnown[i]);
      isKnown[i] ? WriteNumber(out, known->second) : out.Bit(true);  // a line of the surface
    }
    for (int i = 0; i < 4; ++i) {
      if (!isKnown[i] && !isKnown[(i + 3) % 4]) WriteCorner(out, loop[i].start);
    }
    for (int i = 0; i < 4; ++i) {
      if (!isKnown[i]) m_edges.Add(KeyOf(loop[i]), true);
    }
  }

  // Each point is foretold by those before it, as the reader will have them.
  QvXKBSplineSurface::Record RecordOfSpline(const Spline& spline) const {
    using Record = QvXKBSplineSurface::Record;
    Record record;
    record.step = m_tolerance / 5;
    const unsigned countV = spline.degreeV + 1;
    const auto round = [&](const QvgVector3d& v) {
      return QvgVector3d(std::round(v.x / record.step), std::round(v.y / record.step),
                         std::round(v.z / record.step)) * record.step;
    };
    std::vector<QvgVector3d> read;
    for (unsigned i = 0; i < spline.points.size(); ++i) {
      const QvgVector3d point = Vector(spline.points[i]);
      Record::KindOfPoint kind = Record::kFree;
      QvgVector3d stored = point, next = point;
      if (i > 0 && (i < countV || i % countV == 0)) {
        const QvgVector3d& last = read[i < countV ? i - 1 : i - countV];
        stored = round(point - last);
        next = last + stored;
      } else if (i > 0) {
        const QvgVector3d a = read[i - countV - 1], b = read[i - 1], c = read[i - countV];
        const QvgVector3d foretold = b + c - a, offset = point - foretold;
        const QvgVector3d normal = (b - a) * (c - a);
        const QvgVector3d z = normal / normal.length(), x = (b - a) / (b - a).length(), y = z * x;
        const QvgVector3d local = round({offset.dot(x), offset.dot(y), offset.dot(z)});
        kind = offset.length() < record.step      ? Record::kAsExpected
               : local.x == 0.0 && local.y == 0.0 ? Record::kAlongNormal
               : local.z == 0.0                   ? Record::kInPlane
                                                  : Record::kFree;
        stored = kind == Record::kAsExpected ? QvgVector3d()
                 : kind == Record::kFree     ? round(offset)
                                             : local;
        next = foretold +
               (kind == Record::kFree ? stored : x * stored.x + y * stored.y + z * stored.z);
      }
      if (i > 0) {
        unsigned& width = i < countV || i % countV == 0 ? record.widthOfSteps
                                                        : record.widthOfCorrections;
        for (const double value : {stored.x, stored.y, stored.z}) {
          width = std::max(width, WidthOf(std::lround(std::fabs(value) / record.step)));
        }
      }
      record.points.Add(stored);
      record.kinds.Add(kind);
      read.push_back(next);
    }
    record.u = EvenKnots(spline.degreeU);
    record.v = EvenKnots(spline.degreeV);
    return record;
  }

  // Two knots, the second as often as the first.
  static QvXKBSplineSurface::Record::Direction EvenKnots(unsigned degree) {
    QvXKBSplineSurface::Record::Direction direction;
    direction.degree = degree;
    direction.areRepeated.Add(false);
    direction.areRepeated.Add(true);
    direction.multiplicities.Add(degree + 1);
    return direction;
  }

  void WriteEdge(PrcWriter& out, const Edge& edge) {
    const EdgeKey key = KeyOf(edge);
    const auto known = m_edges.known.find(key);
    out.Bit(known == m_edges.known.end());
    if (known != m_edges.known.end()) return WriteNumber(out, known->second);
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

  const std::vector<Face>& m_faces;
  bool m_isPatch = false;
  Numbers<EdgeKey> m_edges;
};

}  // namespace

Curve Arc(const PrcPoint& centre, bool isLong) { return {Curve::kArc, centre, {}, isLong, {}}; }
Curve ArcThrough(const PrcPoint& point) { return {Curve::kArcThrough, point, {}, false, {}}; }
Curve Circle(const PrcPoint& centre, const PrcPoint& axis) {
  return {Curve::kCircle, centre, axis, false, {}};
}
Curve Chain(const std::vector<Edge>& parts) { return {Curve::kChain, {}, {}, false, parts}; }

PrcExact::Ptr Body(const std::vector<Face>& faces, double tolerance) {
  return BodyRecord([=](PrcWriter& out) { ShellWriter(faces, tolerance).Write(out); });
}

}  // namespace PrcCompact
