#include "tests/support/PrcCompact.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "foundation/QvgVector.h"

namespace PrcCompact {

namespace {

unsigned WidthOf(unsigned value) {
  unsigned width = 0;
  for (; value > 0; value >>= 1) ++width;
  return width;
}

void WriteSized(PrcWriter& out, unsigned value) {
  out.Bits(WidthOf(value), 5);
  if (value > 0) out.Bits(value, WidthOf(value));
}

// Vertices and edges have numbers, those of four-sided faces before all others.
template <class Key>
struct Numbers {
  std::map<Key, unsigned> known;
  unsigned patchCount = 0;  // known only when everything was written once
  unsigned nextOfPatches = 0, nextOfOthers = 0;

  void Add(const Key& key, bool isOfPatch) {
    known[key] = isOfPatch ? nextOfPatches++ : patchCount + nextOfOthers++;
  }
  void Restart() { *this = {{}, nextOfPatches, 0, 0}; }
};

class BodyWriter {
 public:
  BodyWriter(const std::vector<Face>& faces, double tolerance)
      : m_faces(faces), m_tolerance(tolerance) {}

  void Write(PrcWriter& out) {
    PrcWriter counting(out.Version());
    WriteShell(counting);
    m_width = WidthOf(std::max(m_vertices.known.size(), m_edges.known.size()));
    m_vertices.Restart();
    m_edges.Restart();

    out.Double(m_tolerance);
    WriteSized(out, m_width);
    out.Bits(m_vertices.patchCount, m_width);
    out.Bits(m_edges.patchCount, m_width);
    out.Bit(true);  // one shell
    WriteShell(out);
    for (std::size_t i = 0; i < m_faces.size(); ++i) {
      out.Bit(false);  // without attributes and name
      out.NewData(142);
    }
  }

 private:
  using EdgeKey = std::tuple<PrcPoint, PrcPoint, Curve::Kind, PrcPoint>;
  static EdgeKey KeyOf(const Edge& edge) {
    return {std::min(edge.start, edge.end), std::max(edge.start, edge.end), edge.curve.kind,
            edge.curve.point};
  }

  void WriteShell(PrcWriter& out) {
    out.Bit(m_faces.size() == 1);
    if (m_faces.size() != 1) WriteSized(out, m_faces.size());
    for (const bool isPatch : {true, false}) {
      m_isPatch = isPatch;
      for (const Face& face : m_faces) {
        if (face.HasFourSides() == isPatch) WriteFace(out, face);
      }
    }
    for (const Face& face : m_faces) out.Bit(face.HasFourSides());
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
    if (rebuilt.size() == 2) WriteVertex(out, loop[3].start);
  }

  void WriteSplinePatch(PrcWriter& out, const Face& face) {
    const std::vector<Edge>& loop = face.loops.at(0);
    out.Bit(true);       // counterclockwise
    out.Bits(0b101, 3);  // from the second border on to the third
    WriteSpline(out, *face.spline);
    std::array<bool, 4> isKnown = {};
    for (int i = 0; i < 4; ++i) {
      const auto known = m_edges.known.find(KeyOf(loop.at(i)));
      isKnown[i] = known != m_edges.known.end();
      out.Bit(isKnown[i]);
      isKnown[i] ? WriteNumber(out, known->second) : out.Bit(true);  // a line of the surface
    }
    for (int i = 0; i < 4; ++i) {
      if (!isKnown[i] && !isKnown[(i + 3) % 4]) WriteVertex(out, loop[i].start);
    }
    for (int i = 0; i < 4; ++i) {
      if (!isKnown[i]) m_edges.Add(KeyOf(loop[i]), true);
    }
  }

  // Each point is foretold by those before it, as the reader will have them.
  void WriteSpline(PrcWriter& out, const Spline& spline) {
    const double step = m_tolerance / 5;
    const unsigned countV = spline.degreeV + 1;
    std::vector<QvgVector3d> read;
    struct Offset {
      unsigned kind;
      std::vector<long> steps;
    };
    std::vector<Offset> row, column, inner;
    const auto inSteps = [step](const QvgVector3d& v) -> std::vector<long> {
      return {std::lround(v.x / step), std::lround(v.y / step), std::lround(v.z / step)};
    };
    for (unsigned i = 0; i < spline.points.size(); ++i) {
      const PrcPoint& p = spline.points[i];
      const QvgVector3d point(p[0], p[1], p[2]);
      if (i == 0) {
        read.push_back(point);
      } else if (i < countV || i % countV == 0) {
        const QvgVector3d& last = read[i < countV ? i - 1 : i - countV];
        const std::vector<long> steps = inSteps(point - last);
        (i < countV ? row : column).push_back({3, steps});
        read.push_back(last + QvgVector3d(steps[0], steps[1], steps[2]) * step);
      } else {
        const QvgVector3d a = read[i - countV - 1], b = read[i - 1], c = read[i - countV];
        const QvgVector3d foretold = b + c - a, offset = point - foretold;
        const QvgVector3d normal = (b - a) * (c - a);
        const QvgVector3d z = normal / normal.length(), x = (b - a) / (b - a).length(), y = z * x;
        const std::vector<long> local = inSteps({offset.dot(x), offset.dot(y), offset.dot(z)});
        if (offset.length() < step) {
          inner.push_back({0, {}});
          read.push_back(foretold);
        } else if (local[0] == 0 && local[1] == 0) {
          inner.push_back({1, {local[2]}});
          read.push_back(foretold + z * (local[2] * step));
        } else if (local[2] == 0) {
          inner.push_back({2, {local[0], local[1]}});
          read.push_back(foretold + x * (local[0] * step) + y * (local[1] * step));
        } else {
          const std::vector<long> steps = inSteps(offset);
          inner.push_back({3, steps});
          read.push_back(foretold + QvgVector3d(steps[0], steps[1], steps[2]) * step);
        }
      }
    }

    out.Bits(spline.degreeU, 5);
    out.Bits(spline.degreeV, 5);
    for (const unsigned degree : {spline.degreeU, spline.degreeV}) {
      out.Bits(2, 16);  // knots, the second as often as the first
      out.Bit(false);
      out.Bits(degree + 1, std::max(2u, WidthOf(degree + 1)));
      out.Bit(true);
    }
    out.Bits(0, 2);  // not closed
    const auto widthOf = [](const std::vector<Offset>& offsets) {
      unsigned width = 0;
      for (const Offset& offset : offsets) {
        for (const long steps : offset.steps) width = std::max(width, WidthOf(std::labs(steps)));
      }
      return width;
    };
    const unsigned borderWidth = std::max(widthOf(row), widthOf(column));
    const unsigned innerWidth = widthOf(inner);
    out.Bits(borderWidth, 20);
    out.Bits(innerWidth, 20);
    out.Point(spline.points[0]);
    for (const auto* offsets : {&row, &column, &inner}) {
      for (const Offset& offset : *offsets) {
        if (offsets == &inner) out.Bits(offset.kind, 2);
        for (const long steps : offset.steps) {
          WriteSigned(out, steps, offsets == &inner ? innerWidth : borderWidth);
        }
      }
    }
    out.Bits(0b110, 3);  // even knots, no weights
  }

  static void WriteSigned(PrcWriter& out, long value, unsigned width) {
    out.Bit(value < 0);
    if (width > 0) out.Bits(std::labs(value), width);
  }

  void WriteNumber(PrcWriter& out, unsigned number) {
    if (m_width > 0) out.Bits(number, m_width);
  }

  void WriteEdge(PrcWriter& out, const Edge& edge) {
    const EdgeKey key = KeyOf(edge);
    const auto known = m_edges.known.find(key);
    out.Bit(known == m_edges.known.end());
    if (known != m_edges.known.end()) return WriteNumber(out, known->second);
    m_edges.Add(key, m_isPatch);
    WriteKind(out, edge.curve);
    WriteVertex(out, edge.start);
    WriteVertex(out, edge.end);
    WriteCurve(out, edge.curve);
  }

  void WriteVertex(PrcWriter& out, const PrcPoint& point) {
    const auto known = m_vertices.known.find(point);
    out.Bit(known == m_vertices.known.end());
    if (known != m_vertices.known.end()) return WriteNumber(out, known->second);
    m_vertices.Add(point, m_isPatch);
    WritePoint(out, point);
  }

  void WritePoint(PrcWriter& out, const PrcPoint& point) {
    const double step = m_tolerance / 100;
    const double largest =
        std::max({std::fabs(point[0]), std::fabs(point[1]), std::fabs(point[2])}) / step;
    const unsigned width = largest < (1 << 29) - 1 ? 1 + WidthOf(std::lround(largest)) : 31;
    out.Bits(width, 6);
    if (width == 31) return out.Point(point);
    for (const double value : point) WriteSigned(out, std::lround(value / step), width - 1);
  }

  void WriteKind(PrcWriter& out, const Curve& curve) {
    switch (curve.kind) {
      case Curve::kLine:
        return out.Bits(0b100, 3);
      case Curve::kArc:
        return out.Bits(0b1010, 4);
      case Curve::kArcThrough:
        return out.Bits(0b10110, 5);
      case Curve::kCircle:
        return out.Bits(0b10111, 5);
      case Curve::kChain:
        return out.Bits(0b11101, 5);
    }
  }

  void WriteCurve(PrcWriter& out, const Curve& curve) {
    if (curve.kind == Curve::kLine) return;
    if (curve.kind != Curve::kChain) WritePoint(out, curve.point);
    if (curve.kind == Curve::kArc) out.Bit(curve.isLong);
    if (curve.kind == Curve::kCircle) WritePoint(out, curve.axis);
    if (curve.kind != Curve::kChain) return;
    out.UInt(3);     // dimensions
    out.Bit(false);  // open
    out.UInt(curve.parts.size());
    for (const Edge& part : curve.parts) {
      out.Bit(true);
      WriteKind(out, part.curve);
      WritePoint(out, part.start);
      WritePoint(out, part.end);
      WriteCurve(out, part.curve);
      out.NewData(155);
    }
  }

  const std::vector<Face>& m_faces;
  double m_tolerance;
  unsigned m_width = 0;
  bool m_isPatch = false;
  Numbers<PrcPoint> m_vertices;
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
  const PrcExact::Ptr body = std::make_shared<PrcExact::Record>(156);
  body->fields = {[=](PrcWriter& out, const PrcExact::Record&) {
    out.Char(0);  // without a box
    out.NewData(152);
    BodyWriter(faces, tolerance).Write(out);
  }};
  return body;
}

}  // namespace PrcCompact
