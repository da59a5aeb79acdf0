/*
 * Writes the pieces that compact body records are made of into a PrcWriter: numbers, points,
 * curves, spline surfaces and the frame round the faces. Numbers on a grid are a sign and a
 * magnitude of agreed width, and from a width of 31 on they stand in full. BodyWriter::Write runs
 * the shells twice, first into a writer that is thrown away, because the width of vertex and edge
 * numbers must be known before the first is written. The order of the calls is the format.
 */
#include "tests/support/PrcCompactFields.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace PrcCompact {

// From this width on numbers stand in full.
static constexpr unsigned kWidthOfFullNumbers = 31;

unsigned WidthOf(unsigned value) {
  unsigned width = 0;
  for (; value > 0; value >>= 1) ++width;
  return width;
}

void WriteSized(PrcWriter& out, unsigned value) {
  out.Bits(WidthOf(value), 5);
  if (value > 0) out.Bits(value, WidthOf(value));
}

void WriteOnGrid(PrcWriter& out, double value, double step, unsigned width) {
  // Only the magnitude is rounded, the sign goes apart: -0.26 on a step of 0.1 becomes 3 steps,
  // which fill a width of 2 as 11 behind a set sign bit.
  const double steps = std::round(std::fabs(value) / step);
  // Asked the other way round so that NaN, which fails every comparison, throws as well. A width
  // of 0 admits only values that round to zero, and they leave just a sign bit.
  if (!(steps < std::ldexp(1.0, static_cast<int>(width)))) {
    throw std::range_error("a number of a compact body is wider than its field");
  }
  out.Bit(value < 0);
  if (width > 0) out.Bits(static_cast<unsigned>(steps), width);
}

void WriteOnGrid(PrcWriter& out, const QvgVector3d& point, double step, unsigned width) {
  for (const double value : {point.x, point.y, point.z}) WriteOnGrid(out, value, step, width);
}

void WritePoint(PrcWriter& out, const QvgVector3d& point, double tolerance) {
  const double step = tolerance / 100;
  // The largest coordinate decides, as all three share one width. A tolerance of 0.001 gives steps
  // of 0.00001, so (1, 0, 0) has 100000 steps: 17 bits, or 18 with the sign.
  const double largest =
      std::max({std::fabs(point.x), std::fabs(point.y), std::fabs(point.z)}) / step;
  // Below this limit the rounded count takes at most 29 bits and the field says at most 30, so 31
  // is free to announce full numbers. NaN ends up there too.
  const bool isFull = !(largest < (1 << 29) - 1);
  const unsigned width = isFull ? 0 : WidthOf(std::lround(largest));
  out.Bits(isFull ? kWidthOfFullNumbers : width + 1, 6);
  isFull ? out.Point({point.x, point.y, point.z}) : WriteOnGrid(out, point, step, width);
}

// ---- Curves ------------------------------------------------------------------------------------

void WriteKindOfArc(PrcWriter& out, const QvXKCurve& arc) {
  const bool isWhole = arc.GetType() == kTypeXKSameVerticesCircle;
  const bool isSpecial = isWhole || arc.GetType() == kTypeXKLineUpPointsCircle;
  out.Bit(isSpecial);
  if (isSpecial) out.Bit(isWhole);
}

void WriteKind(PrcWriter& out, const QvXKCurve& curve) {
  switch (curve.GetType()) {
    case kTypeXKLine:
      return out.Bits(0b100, 3);
    case kTypeXKClassicalCircle:
    case kTypeXKLineUpPointsCircle:
    case kTypeXKSameVerticesCircle:
      out.Bits(0b101, 3);
      return WriteKindOfArc(out, curve);
    case kTypeXKBSplineHermiteCurve:
      return out.Bits(0b110, 3);
    case kTypeXKCompositeCurve:
      return out.Bits(0b11101, 5);
    default:
      throw std::invalid_argument("a curve of a compact body has no record");
  }
}

// Behind their common width, which counts their signs.
static void WritePoints(PrcWriter& out, const QvTStructArray<QvgVector3d>& points, double step,
                        unsigned width) {
  out.Bits(width, 6);
  for (const QvgVector3d& point : points) {
    // One bit of the width belongs to the sign, which WriteOnGrid adds by itself. A width of 0
    // must not come here, as the subtraction would wrap.
    width < kWidthOfFullNumbers ? WriteOnGrid(out, point, step, width - 1)
                                : out.Point({point.x, point.y, point.z});
  }
}

static void WriteHermite(PrcWriter& out, const QvXKBSplineHermiteCurve& curve, double tolerance) {
  const unsigned count = curve.ArrayOfTgte().GetSize();
  out.Bits(WidthOf(count), 4);
  out.Bits(count, WidthOf(count));
  WritePoints(out, curve.ArrayOfPt(), tolerance / 2, curve.WidthOfPoints());
  WritePoints(out, curve.ArrayOfTgte(), tolerance / 2, curve.WidthOfTangents());
}

static void WriteChain(PrcWriter& out, const QvXKCompositeCurve& chain, double tolerance) {
  out.UInt(chain.Dimension());
  out.Bit(chain.IsClosed());
  out.UInt(chain.ArrayOfCurves().size());
  // Each part brings its own kind and ends and may be a chain again, since WriteWholeCurve returns
  // here through WriteCurve.
  for (const std::unique_ptr<QvXKCurve>& part : chain.ArrayOfCurves()) {
    WriteWholeCurve(out, *part, tolerance);
  }
}

void WriteWholeCurve(PrcWriter& out, const QvXKCurve& curve, double tolerance) {
  out.Bit(true);
  WriteKind(out, curve);
  WritePoint(out, curve.GetStartPt(), tolerance);
  WritePoint(out, curve.GetEndPt(), tolerance);
  WriteCurve(out, curve, tolerance);
  out.NewData(155);
}

// Expects kind and ends to be written already and adds what they leave open. No branch names a
// line, which has nothing to add.
void WriteCurve(PrcWriter& out, const QvXKCurve& curve, double tolerance) {
  if (const auto* circle = dynamic_cast<const QvXKSameVerticesCircle*>(&curve)) {
    WritePoint(out, circle->Centre(), tolerance);
    WritePoint(out, circle->Normal(), tolerance);
  } else if (const auto* arc = dynamic_cast<const QvXKClassicalCircle*>(&curve)) {
    WritePoint(out, arc->Centre(), tolerance);
    out.Bit(arc->IsMajorArc());
  } else if (const auto* through = dynamic_cast<const QvXKLineUpPointsCircle*>(&curve)) {
    WritePoint(out, through->ArcPoint(), tolerance);
  } else if (const auto* hermite = dynamic_cast<const QvXKBSplineHermiteCurve*>(&curve)) {
    WriteHermite(out, *hermite, tolerance);
  } else if (const auto* chain = dynamic_cast<const QvXKCompositeCurve*>(&curve)) {
    WriteChain(out, *chain, tolerance);
  }
}

// ---- Spline surfaces ---------------------------------------------------------------------------

using Spline = QvXKBSplineSurface::Record;

// A list of numbers behind their common width, which does not count their signs.
static void WriteNumbers(PrcWriter& out, const QvTArray<double>& numbers, double step,
                         unsigned width) {
  for (const double number : numbers) {
    width < kWidthOfFullNumbers ? WriteOnGrid(out, number, step, width) : out.Double(number);
  }
}

// How often each knot counts.  Returns the number of points.
static unsigned WriteMultiplicities(PrcWriter& out, const Spline::Direction& direction) {
  unsigned count = 0, multiplicity = 0, next = 0;
  out.Bits(direction.areRepeated.GetSize(), 16);
  // A repeated knot takes over the last multiplicity written, so the first knot must not be marked
  // as repeated. Degree 3 and two knots, the second repeating a multiplicity of 4, add up to 8 and
  // give 8 - 3 - 1 = 4 points.
  for (const bool isRepeated : direction.areRepeated) {
    out.Bit(isRepeated);
    if (!isRepeated) {
      multiplicity = direction.multiplicities[next++];
      out.Bits(multiplicity, std::max(2u, WidthOf(direction.degree + 1)));
    }
    count += multiplicity;
  }
  return count - direction.degree - 1;
}

static void WriteKnots(PrcWriter& out, const Spline::Direction& direction) {
  // Leading bits tell the kinds apart: 1 for even knots, which need no list, 01 for kInner, 001
  // for kEnds and 000 for what remains.
  out.Bit(direction.kind == Spline::kEven);
  if (direction.kind == Spline::kEven) return;
  out.Bit(direction.kind == Spline::kInner);
  if (direction.kind == Spline::kEnds) out.Bit(true);
  out.Bits(direction.width, 6);
  // A step of 2^(1 - width) lets the field reach almost to 2: a width of 4 has steps of 1/8 and
  // ends at 15/8. Knots that round beyond that throw.
  WriteNumbers(out, direction.knots, std::ldexp(1.0, 1 - static_cast<int>(direction.width)),
               direction.width);
}

void WriteSpline(PrcWriter& out, const Spline& record) {
  out.Bits(record.u.degree, 5);
  out.Bits(record.v.degree, 5);
  const unsigned rows = WriteMultiplicities(out, record.u);
  const unsigned columns = WriteMultiplicities(out, record.v);
  out.Bit(record.u.isClosed);
  out.Bit(record.v.isClosed);
  out.Bits(record.widthOfSteps, 20);
  out.Bits(record.widthOfCorrections, 20);

  const auto& points = record.points;
  out.Point({points[0].x, points[0].y, points[0].z});
  for (unsigned j = 1; j < columns; ++j) {
    WriteOnGrid(out, points[j], record.step, record.widthOfSteps);
  }
  for (unsigned i = 1; i < rows; ++i) {
    WriteOnGrid(out, points[i * columns], record.step, record.widthOfSteps);
  }
  // With 3 rows of 4 columns this visits places 5 to 7 and 9 to 11. Place 8 begins a row and was
  // written with the first column.
  for (unsigned place = columns + 1; place < rows * columns; ++place) {
    if (place % columns == 0) continue;
    const QvgVector3d& p = points[place];
    const auto write = [&](double value) {
      WriteOnGrid(out, value, record.step, record.widthOfCorrections);
    };
    switch (record.kinds[place]) {
      case Spline::kAsExpected:
        out.Bits(0, 2);
        break;
      case Spline::kAlongNormal:
        out.Bits(1, 2);
        write(p.z);
        break;
      case Spline::kInPlane:
        out.Bits(2, 2);
        write(p.x);
        write(p.y);
        break;
      case Spline::kFree:
        out.Bits(3, 2);
        WriteOnGrid(out, p, record.step, record.widthOfCorrections);
    }
  }
  WriteKnots(out, record.u);
  WriteKnots(out, record.v);
  out.Bit(record.weights.GetSize() > 0);
  if (record.weights.GetSize() == 0) return;
  out.Bits(record.widthOfWeights, 6);
  if (record.widthOfWeights < kWidthOfFullNumbers) out.Double(record.stepOfWeights);
  WriteNumbers(out, record.weights, record.stepOfWeights, record.widthOfWeights);
}

// ---- Bodies ------------------------------------------------------------------------------------

PrcExact::Ptr BodyRecord(const std::function<void(PrcWriter&)>& write) {
  // `write` is copied into the record but not called here, so whatever it refers to has to live
  // until the record is written.
  const PrcExact::Ptr body = std::make_shared<PrcExact::Record>(156);
  body->fields = {[=](PrcWriter& out, const PrcExact::Record&) {
    out.Char(0);  // without a box
    out.NewData(152);
    write(out);
  }};
  return body;
}

void BodyWriter::Write(PrcWriter& out) {
  PrcWriter counting(out.Version());
  const Counts counts = WriteShells(counting);
  // The width fits the count and not just the highest number, because the counts of patches below
  // use it too: 8 patch vertices end at number 7, but the 8 itself needs 4 bits.
  m_width = WidthOf(static_cast<unsigned>(std::max(m_vertices.known.size(), counts.edges)));
  // Keeps the number of patch vertices that the first pass found, so that the second can number
  // the others behind them. WriteShells has to meet the same vertices both times.
  m_vertices.Restart();

  out.Double(m_tolerance);
  WriteSized(out, m_width);
  WriteNumber(out, m_vertices.patchCount);
  WriteNumber(out, counts.edgesOfPatches);
  WriteShells(out);
  for (std::size_t i = 0; i < counts.faces; ++i) {
    out.Bit(false);  // without attributes and name
    out.NewData(142);
  }
}

void BodyWriter::WriteNumber(PrcWriter& out, unsigned number) const {
  if (m_width > 0) out.Bits(number, m_width);
}

void BodyWriter::WriteVertex(PrcWriter& out, const void* vertex, const QvgVector3d& point,
                             bool isOfPatch) {
  // A pointer identifies its vertex alone, so the point in the key stays zero. Without one the
  // exact coordinates decide, and points that differ in the last bit are two vertices.
  const std::pair<const void*, PrcPoint> key = {
      vertex, vertex ? PrcPoint() : PrcPoint{point.x, point.y, point.z}};
  const auto known = m_vertices.known.find(key);
  out.Bit(known == m_vertices.known.end());
  if (known != m_vertices.known.end()) return WriteNumber(out, known->second);
  m_vertices.Add(key, isOfPatch);
  WritePoint(out, point, m_tolerance);
}

}  // namespace PrcCompact
