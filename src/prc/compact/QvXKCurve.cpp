/*
 * Rebuilds curves from compact records in two stages. ReadWhole takes the kind, the two ends and
 * the record from the reader, and each kind's Deserialize keeps only what the ends do not tell.
 * CurveBetween then hands a pair of ends to ComputeQvCurve, which works out the line, arc, spline
 * or chain. A failure while reading ends it with 0, but a failure while computing does not:
 * CurveBetween puts a straight segment in place of the curve. A chain goes through both stages
 * again for its parts.
 */
#include "prc/compact/QvXKCurve.h"

#include <iterator>

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "prc/compact/QvXKCurveKinds.h"
#include "prc/compact/QvXKRecordReader.h"

enum_QvStatus QvXKMakeSegment(const QvgVector3d& start, const QvgVector3d& end,
                              QvPtr<QvgCurve>& curve) {
  QvgVector3d direction = end - start;
  const double length = direction.length();
  // An end that is infinite or no number shows in the length, and is refused before `curve` is
  // touched.
  if (!std::isfinite(length)) return QvReported(kStatusInvalidInput);
  // Equal ends give no direction, so X stands in. The line then has the interval [0, 0], by which
  // a chain knows it and leaves it out.
  if (QvFailed(direction.normalize())) direction = {1, 0, 0};
  curve = QvgLine::Create(start, direction, {0.0, length}, 3);
  return kStatusOk;
}

// An arc that lies round the point opposite to the frame's X, so that it never meets the seam: it
// begins `gap` degrees behind X and ends as much before.
static enum_QvStatus stMakeArc(const QvgVector3d& centre, const QvgVector3d& x,
                               const QvgVector3d& z, double radius, double gap,
                               QvPtr<QvgCurve>& curve) {
  QvgAxis2Placement placement;
  QvPtr<QvgCircle> circle;
  QV_RETURN_IF_FAILED(placement.Init(centre, x, z, /*fromZ=*/true));
  QV_RETURN_IF_FAILED(QvgCircle::CreateDeg(placement, radius, QvOut(circle)));
  // X is at 0 degrees: a gap of 45 leaves 45 to 315, a sweep of 270, and a gap of 0 leaves the
  // whole circle.
  QV_RETURN_IF_FAILED(circle->Trim({gap, 360.0 - gap}));
  curve = circle;
  return kStatusOk;
}

static double stDegrees(double radians) { return radians * 180.0 / QvgMath::Pi(); }

// ---- The curve of another edge -----------------------------------------------------------------

int QvXKCurve::Deserialize(QvXKRecordReader& reader) { return reader.Father().Fail(); }

// A reference holds only the number of an edge, so there is nothing to compute from.
enum_QvStatus QvXKCurve::ComputeQvCurve(const QvgVector3d&, const QvgVector3d&,
                                        QvPtr<QvgCurve>&) const {
  return QvReported(kStatusNoSolution);
}

// ---- The kinds ---------------------------------------------------------------------------------

enum_QvStatus QvXKLine::ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                                       QvPtr<QvgCurve>& curve) const {
  return QvXKMakeSegment(start, end, curve);
}

int QvXKClassicalCircle::Deserialize(QvXKRecordReader& reader) {
  return reader.DeserializeQvXKCompressedPoint(m_centre) && reader.Read(m_isMajorArc);
}

enum_QvStatus QvXKClassicalCircle::ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                                                  QvPtr<QvgCurve>& curve) const {
  QvgVector3d a = start - m_centre, b = end - m_centre;
  // Centre and ends were put on the grid one by one, so the two distances can differ a little; the
  // mean favours neither end.
  const double radius = (a.length() + b.length()) / 2.0;
  QV_RETURN_IF_FAILED(a.normalize());
  QV_RETURN_IF_FAILED(b.normalize());
  // Between vectors `*` is the cross product: seen from its tip, the short way from start to end
  // runs anticlockwise.
  const QvgVector3d normal = a * b;
  // Half the angle between the ends, from 0 to 90 degrees.
  const double half = stDegrees(std::atan2(normal.length(), a.dot(b))) / 2.0;
  // For ends 90 degrees apart `half` is 45. The major arc has X midway between the ends and runs
  // from 45 to 315 about the reversed normal; the minor one has X on the far side and runs from
  // 135 to 225. Both begin at `start`.
  return m_isMajorArc ? stMakeArc(m_centre, a + b, -normal, radius, half, curve)
                      : stMakeArc(m_centre, -(a + b), normal, radius, 180.0 - half, curve);
}

int QvXKSameVerticesCircle::Deserialize(QvXKRecordReader& reader) {
  return reader.DeserializeQvXKCompressedPoint(m_centre) &&
         reader.DeserializeQvXKCompressedPoint(m_normal);
}

// Both ends are one point, so the second is ignored. The circle begins and ends at `start`, and
// the stored normal alone tells which way it turns.
enum_QvStatus QvXKSameVerticesCircle::ComputeQvCurve(const QvgVector3d& start, const QvgVector3d&,
                                                     QvPtr<QvgCurve>& curve) const {
  const QvgVector3d x = start - m_centre;
  QvgVector3d direction = x;
  QV_RETURN_IF_FAILED(direction.normalize());
  return stMakeArc(m_centre, direction, m_normal, x.length(), /*gap=*/0.0, curve);
}

int QvXKLineUpPointsCircle::Deserialize(QvXKRecordReader& reader) {
  return reader.DeserializeQvXKCompressedPoint(m_point);
}

enum_QvStatus QvXKLineUpPointsCircle::ComputeQvCurve(const QvgVector3d& start,
                                                     const QvgVector3d& end,
                                                     QvPtr<QvgCurve>& curve) const {
  // With the start S as origin, the third point a and the end b, the centre is
  //     (|a|^2 b - |b|^2 a) x (a x b) / (2 |a x b|^2)
  // and a x b points to where one sees the arc run anticlockwise.
  const QvgVector3d a = m_point - start, b = end - start, product = a * b;
  QvgVector3d normal = product, chord = start - end;
  // Three points in a line have a zero product. They fail here, before the division by its squared
  // length.
  QV_RETURN_IF_FAILED(normal.normalize());
  QV_RETURN_IF_FAILED(chord.normalize());
  const QvgVector3d toCentre =
      (a.lengthSqr() * b - b.lengthSqr() * a) * product / (2.0 * product.lengthSqr());
  const QvgVector3d x = chord * normal;
  // The frame has `chord` as its Y, so this is the angle of the start, and the end lies at minus
  // that angle. For a start (1,0,0), third point (0,1,0) and end (-1,0,0), the centre is the
  // origin, X is (0,-1,0) and the gap is 90: the arc runs from 90 to 270 and meets the third point
  // at 180.
  const double gap = stDegrees(std::atan2(-toCentre.dot(chord), -toCentre.dot(x)));
  return stMakeArc(start + toCentre, x, normal, toCentre.length(), gap, curve);
}

int QvXKBSplineHermiteCurve::Deserialize(QvXKRecordReader& reader) {
  unsigned int width = 0, count = 0;
  // The first number is the width of the second, so that short curves need few bits for their
  // count.
  if (!reader.GetUlongFromBinary(4, width) || !reader.GetUlongFromBinary(width, count)) {
    return reader.Father().Fail();
  }
  m_smallestStep = reader.XKVertexSerialTol();
  const double step = reader.XKTolForCompactData() / 2;
  // The first and last points are the ends of the curve and are not stored again: five points have
  // three steps but five tangents.
  return reader.ReadPoints(count > 2 ? count - 2 : 0, step, m_steps) &&
         reader.ReadPoints(count, step, m_tangents);
}

// Joins one cubic Bezier piece per pair of neighbouring points, with the given tangents at the
// joints. Three points give 7 poles, 3 knots and the multiplicities 4, 3, 4, whose sum of 11 is
// what degree 3 needs for 7 poles.
enum_QvStatus QvXKBSplineHermiteCurve::ComputeQvCurve(const QvgVector3d& start,
                                                      const QvgVector3d& end,
                                                      QvPtr<QvgCurve>& curve) const {
  const unsigned int count = m_tangents.GetSize();
  if (count < 2) return QvReported(kStatusInvalidInput);
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> knots;
  QvTArray<unsigned int> multiplicities;
  QvgVector3d point = start, tangent = m_tangents[0];
  tangent.normalize();  // one without a direction makes the spline stop there
  poles.Add(point);
  knots.Add(0.0);
  multiplicities.Add(4);
  for (unsigned int i = 1; i < count; ++i) {
    const bool isLast = i == count - 1;
    // Each step counts from the point before. The last point is the given end itself, so rounding
    // in the steps cannot move it, and with two points m_steps is never read.
    const QvgVector3d next = isLast ? end : point + m_steps[i - 1];
    QvgVector3d nextTangent = m_tangents[i];
    nextTangent.normalize();
    const double length = next.Distance(point);
    // A third of the distance along a unit tangent, over a knot span of the same length, makes the
    // speed 1 at both sides of a joint.
    poles.Add(point + length / 3.0 * tangent);
    poles.Add(next - length / 3.0 * nextTangent);
    poles.Add(next);
    // Points that coincide would give two equal knots; the smallest step keeps the knots rising.
    knots.Add(knots[i - 1] + std::max(length, m_smallestStep));
    multiplicities.Add(isLast ? 4 : 3);
    point = next;
    tangent = nextTangent;
  }
  QvPtr<QvgBSplineCurve> spline;
  QV_RETURN_IF_FAILED(QvgBSplineCurve::Create(poles, nullptr, knots, multiplicities, /*degree=*/3,
                                              /*dimension=*/3, nullptr, QvOut(spline)));
  curve = spline;
  return kStatusOk;
}

int QvXKCompositeCurve::Deserialize(QvXKRecordReader& reader) {
  // Chains may hold chains, so ReadWhole comes back here; the nesting object limits that and is
  // tested before anything is read.
  const QvDeserialization::Nesting nesting(reader.Father());
  if (!nesting) return reader.Father().Fail();
  if (!reader.Read(m_dimension, m_isClosed)) return 0;
  if (m_dimension != 2 && m_dimension != 3) return reader.Father().Fail();
  m_tolerance = reader.XKTolForCompactData();
  return reader.Father().ReadList([&] {
    std::unique_ptr<QvXKCurve> part;
    if (!ReadWhole(reader, part)) return 0;
    // A chain in a chain gives it its parts: else each level would copy them all.
    if (auto* const chain = dynamic_cast<QvXKCompositeCurve*>(part.get())) {
      if (m_parts.empty()) m_parts.swap(chain->m_parts);
      else std::move(chain->m_parts.begin(), chain->m_parts.end(), std::back_inserter(m_parts));
    } else {
      m_parts.push_back(std::move(part));
    }
    return 1;
  });
}

// The ends of the parts tell where the chain ends, and whether it is closed.
enum_QvStatus QvXKCompositeCurve::ComputeQvCurve(const QvgVector3d&, const QvgVector3d&,
                                                 QvPtr<QvgCurve>& curve) const {
  std::vector<QvPtr<QvgBSplineCurve>> splines;
  for (const std::unique_ptr<QvXKCurve>& stored : m_parts) {
    constexpr unsigned int kEvaluationsForPart = 20;  // a kilobyte may hold a hundred thousand
    // Paid before the part is computed, so a long list of parts stops early. CurveBetween then
    // draws the whole chain as one segment.
    if (!theEvaluations.Spend(kEvaluationsForPart)) return kStatusSevere;
    const QvPtr<QvgCurve> part = stored->CurveBetween(stored->GetStartPt(), stored->GetEndPt());
    QvPtr<QvgBSplineCurve> spline;
    double error = 0.0;
    if (!part) return QvReported(kStatusNullPointer);
    if (part->GetInterval().Length() == 0.0) continue;  // nothing to go along
    QV_RETURN_IF_FAILED(part->MakeQvNurb(nullptr, QvgApproxParameters(), error, QvOut(spline)));
    splines.push_back(spline);
  }
  if (splines.empty()) return QvReported(kStatusNullPointer);
  // Neighbours join in pairs: one behind the other would copy the beginning again and again.
  while (splines.size() > 1) {
    const std::size_t count = splines.size();
    // Five splines become three, then two, then one; an odd last one moves on unjoined.
    for (std::size_t i = 0; i < count; i += 2) {
      if (i + 1 < count) {
        QV_RETURN_IF_FAILED(splines[i]->ConcatenateWith(splines[i + 1], &m_tolerance));
      }
      // i / 2 is never beyond i, so no spline that is still to be joined gets overwritten.
      splines[i / 2] = splines[i];
    }
    splines.resize((count + 1) / 2);
  }
  if (m_dimension == 2) QV_RETURN_IF_FAILED(splines[0]->ConvertTo2D());
  curve = splines[0];
  return kStatusOk;
}

// ---- Reading -----------------------------------------------------------------------------------

int QvXKCurve::MakeCircle(QvXKRecordReader& reader, std::unique_ptr<QvXKCurve>& curve) {
  // The bits 0, 10 and 11 stand for the classical arc, the one through a third point and the whole
  // circle.
  bool isSpecial = false, isWhole = false;
  if (!reader.Read(isSpecial) || (isSpecial && !reader.Read(isWhole))) return 0;
  if (isWhole) curve = std::make_unique<QvXKSameVerticesCircle>();
  else if (isSpecial) curve = std::make_unique<QvXKLineUpPointsCircle>();
  else curve = std::make_unique<QvXKClassicalCircle>();
  return 1;
}

// `curve` must come in empty: an unknown id is noticed only because nothing has been put into it.
int QvXKCurve::Make(QvXKRecordReader& reader, unsigned int id, std::unique_ptr<QvXKCurve>& curve) {
  if (id == kTypeXKCircle) return MakeCircle(reader, curve);
  if (id == kTypeXKLine) curve = std::make_unique<QvXKLine>();
  if (id == kTypeXKBSplineHermiteCurve) curve = std::make_unique<QvXKBSplineHermiteCurve>();
  if (id == kTypeXKCompositeCurve) curve = std::make_unique<QvXKCompositeCurve>();
  return curve ? 1 : reader.Father().Fail();
}

int QvXKCurve::ReadWhole(QvXKRecordReader& reader, std::unique_ptr<QvXKCurve>& curve) {
  bool isStored = false;
  unsigned int id = 0;
  if (!reader.Read(isStored)) return 0;
  if (!isStored) return reader.Father().Fail();
  // The order is that of the stream. Make must succeed before `curve` is dereferenced, and the
  // ends come before the record of the kind.
  return reader.get_XK_id(id) && Make(reader, id, curve) &&
         reader.DeserializeQvXKCompressedPoint(curve->m_start) &&
         reader.DeserializeQvXKCompressedPoint(curve->m_end) && curve->Deserialize(reader) &&
         reader.Father().CheckSchemaForNewData(kPrcSingleWireBodyCompressed);
}

// Returns 1 once the record has been read, even if no curve could be made from it; `curve` is then
// null.
int QvXKCurve::DeserializeQvXKCurve(QvXKRecordReader& reader, QvPtr<QvgCurve>& curve) {
  std::unique_ptr<QvXKCurve> stored;
  if (!ReadWhole(reader, stored)) return 0;
  curve = stored->CurveBetween(stored->m_start, stored->m_end);
  return 1;
}

QvPtr<QvgCurve> QvXKCurve::CurveBetween(const QvgVector3d& start, const QvgVector3d& end) const {
  QvPtr<QvgCurve> curve;
  // The kinds above set `curve` only when they succeed, so the segment starts from a null pointer.
  if (QvFailed(ComputeQvCurve(start, end, curve))) QvXKMakeSegment(start, end, curve);
  return curve;
}
