/*
 * Reads a compact B-spline surface and turns it into control points, knots and weights.
 * Deserialize first fills a Record, which holds the numbers as stored: steps along the first row
 * and column, and corrections to foretold points elsewhere. Expand then adds these up into the
 * members, from which Create builds the surface. Since each point rests on points already rebuilt,
 * the order of reading and expanding is fixed. PseudoDesserialize takes the same path from
 * m_record, without reading any bits.
 */
#include "prc/compact/QvXKBSplineSurface.h"

#include "brep/QvFace.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/compact/QvXKRecordReader.h"

// From this width on numbers stand in full.  Widths here don't count the sign.
static constexpr unsigned int kWidthOfFullNumbers = 31;

using Record = QvXKBSplineSurface::Record;

// ---- Reading the record ------------------------------------------------------------------------

// A number in multiples of `step`, or in full.
static int stReadNumber(QvXKRecordReader& reader, unsigned int width, double step, double& value) {
  // The sign takes a bit of its own, so a width of 8 reads 9 bits.
  if (width >= kWidthOfFullNumbers) return reader.Read(value);
  return reader.GetDoubleFromBinary(width + 1, step, value) ? 1 : reader.Father().Fail();
}

static int stReadMultiplicities(QvXKRecordReader& reader, Record::Direction& direction) {
  unsigned int count = 0;
  if (!reader.GetUlongFromBinary(16, count)) return reader.Father().Fail();
  // As many bits as the largest sensible one needs, but at least two.
  unsigned int width = 2;
  while ((direction.degree + 1) >> width) ++width;
  // Degree 3 needs 3 bits, as its largest multiplicity is 4. Only degree 31, the highest that 5
  // bits can hold, gets past 5 here and is refused.
  if (width > 5) return reader.Father().Fail();
  for (unsigned int i = 0; i < count; ++i) {
    bool isRepeated = false;
    unsigned int multiplicity = 0;
    if (!reader.Read(isRepeated)) return 0;
    // The first multiplicity can't repeat one before it. Expand relies on this when it looks up
    // the current run. Multiplicities 4, 1, 1, 4 are stored as the values 4, 1, 4 with the third
    // marked as repeated.
    if (isRepeated ? i == 0 : !reader.GetUlongFromBinary(width, multiplicity)) {
      return reader.Father().Fail();
    }
    direction.areRepeated.Add(isRepeated);
    if (!isRepeated) direction.multiplicities.Add(multiplicity);
  }
  return 1;
}

static int stReadKnots(QvXKRecordReader& reader, Record::Direction& direction) {
  bool isEven = false, hasInner = false, hasEnds = false;
  if (!reader.Read(isEven)) return 0;
  if (!isEven && !reader.Read(hasInner)) return 0;
  if (!isEven && !hasInner && !reader.Read(hasEnds)) return 0;
  // No numbers follow, and the direction keeps the kind it was created with, for which Expand
  // spaces the knots evenly.
  if (!hasInner && !hasEnds) return 1;

  direction.kind = hasInner ? Record::kInner : Record::kEnds;
  if (!reader.GetUlongFromBinary(6, direction.width)) return reader.Father().Fail();
  // A width of 8 makes a step of 2 to the power of -7, or 0.0078125.
  direction.step = std::ldexp(1.0, 1 - static_cast<int>(direction.width));
  const unsigned int count = direction.areRepeated.GetSize();
  // Inner knots take two numbers fewer than there are knots, since the first and the last are
  // known: 5 knots need 3. The other kind stores exactly two, for the gaps at the ends.
  for (unsigned int i = hasInner ? 2 : 0; i < (hasInner ? count : 2); ++i) {
    double knot = 0.0;
    if (!stReadNumber(reader, direction.width, direction.step, knot)) return 0;
    direction.knots.Add(knot);
  }
  return 1;
}

// The distance from the expected point.
static int stReadCorrection(QvXKRecordReader& reader, unsigned int width, double step,
                            Record::KindOfPoint& kind, QvgVector3d& correction) {
  unsigned int code = 0;
  if (!reader.GetUlongFromBinary(2, code)) return 0;
  // The kind decides which coordinates follow. Those along the normal or in the plane belong to
  // the frame of the foretold point, and free ones to the axes of the model. The width already
  // includes the sign.
  kind = static_cast<Record::KindOfPoint>(code);
  switch (kind) {
    case Record::kAsExpected:
      return 1;
    case Record::kAlongNormal:
      return reader.GetDoubleFromBinary(width, step, correction.z);
    case Record::kInPlane:
      return reader.GetDoubleFromBinary(width, step, correction.x) &&
             reader.GetDoubleFromBinary(width, step, correction.y);
    case Record::kFree:
      return reader.GetPointFromBinary(width, step, correction);
  }
  return 0;
}

int QvXKBSplineSurface::ReadPoints(QvXKRecordReader& reader, long long rows, long long columns,
                                   Record& record) {
  // A fifth of the tolerance, since rounded steps add up from point to point.
  record.step = reader.XKTolForCompactData() / 5.0;
  if (!reader.GetUlongFromBinary(20, record.widthOfSteps) ||
      !reader.GetUlongFromBinary(20, record.widthOfCorrections)) {
    return reader.Father().Fail();
  }
  QvgVector3d corner;
  if (!reader.Read(corner)) return 0;
  const auto add = [&](Record::KindOfPoint kind, const QvgVector3d& point) {
    record.kinds.Add(kind);
    record.points.Add(point);
  };
  const auto readStep = [&](QvgVector3d& step) {
    return reader.GetPointFromBinary(record.widthOfSteps + 1, record.step, step)
               ? 1
               : reader.Father().Fail();
  };
  add(Record::kFree, corner);
  for (long long j = 1; j < columns; ++j) {
    QvgVector3d step;
    if (!readStep(step)) return 0;
    add(Record::kFree, step);
  }
  // The stream gives the whole first column before the inner points, but the record is ordered by
  // rows, so these steps wait here until their row begins. With 3 rows of 4 points the stream
  // holds the corner, 3 steps, 2 steps and 6 corrections.
  QvTStructArray<QvgVector3d> firstColumn;
  for (long long i = 1; i < rows; ++i) {
    QvgVector3d step;
    if (!readStep(step)) return 0;
    firstColumn.Add(step);
  }
  for (const QvgVector3d& step : firstColumn) {
    add(Record::kFree, step);
    for (long long j = 1; j < columns; ++j) {
      Record::KindOfPoint kind = Record::kAsExpected;
      QvgVector3d correction;
      if (!stReadCorrection(reader, record.widthOfCorrections + 1, record.step, kind, correction)) {
        return reader.Father().Fail();
      }
      add(kind, correction);
    }
  }
  return 1;
}

static int stReadWeights(QvXKRecordReader& reader, Record& record) {
  bool isRational = false;
  if (!reader.Read(isRational)) return 0;
  if (!isRational) return 1;
  if (!reader.GetUlongFromBinary(6, record.widthOfWeights) ||
      record.widthOfWeights > kWidthOfFullNumbers) {
    return reader.Father().Fail();
  }
  // Numbers in full need no step, so the stream has none for them.
  if (record.widthOfWeights < kWidthOfFullNumbers && !reader.Read(record.stepOfWeights)) return 0;
  // One weight per point, in the order of the record. Without weights the array stays empty.
  for (unsigned int i = 0; i < record.points.GetSize(); ++i) {
    double weight = 0.0;
    if (!stReadNumber(reader, record.widthOfWeights, record.stepOfWeights, weight)) return 0;
    record.weights.Add(weight);
  }
  return 1;
}

int QvXKBSplineSurface::Deserialize(QvXKRecordReader& reader) {
  Record record;
  if (!reader.GetUlongFromBinary(5, record.u.degree) ||
      !reader.GetUlongFromBinary(5, record.v.degree)) {
    return reader.Father().Fail();
  }
  if (!stReadMultiplicities(reader, record.u) || !stReadMultiplicities(reader, record.v)) return 0;
  // The stream doesn't state the numbers of points; they follow from the degrees and
  // multiplicities. The knots are still unread here, but NbPoints doesn't use them.
  const long long rows = Expand(record.u).NbPoints(), columns = Expand(record.v).NbPoints();
  if (!reader.Read(record.u.isClosed, record.v.isClosed) ||
      !ReadPoints(reader, rows, columns, record) || !stReadKnots(reader, record.u) ||
      !stReadKnots(reader, record.v) || !stReadWeights(reader, record)) {
    return 0;
  }
  // Comes last, so a record that breaks off leaves the members as they were.
  Expand(record);
  return 1;
}

// ---- From the record to the surface ------------------------------------------------------------

QvXKForetoldPoint::QvXKForetoldPoint(const QvgVector3d& a, const QvgVector3d& b,
                                     const QvgVector3d& c)
    : expected(b + c - a), x(b - a), normal((b - a) * (c - a)) {
  // Each vector is normalized in a statement of its own, so that none is skipped when another
  // fails. If the three points lie on a line or coincide, there is no normal and hasFrame is
  // false.
  const bool hasX = !QvFailed(x.normalize());
  const bool hasNormal = !QvFailed(normal.normalize());
  y = normal * x;
  hasFrame = !QvFailed(y.normalize()) && hasX && hasNormal;
}

// For a, b and c at (0, 0, 0), (1, 0, 0) and (0, 1, 0) the expected point is (1, 1, 0), the fourth
// corner of the parallelogram. A correction of 0.5 along the normal makes it (1, 1, 0.5).
QvgVector3d QvXKForetoldPoint::Corrected(Record::KindOfPoint kind,
                                         const QvgVector3d& correction) const {
  switch (kind) {
    case Record::kAsExpected: return expected;
    case Record::kAlongNormal: return expected + correction.z * normal;
    case Record::kInPlane: return expected + (correction.x * x + correction.y * y);
    case Record::kFree: return expected + correction;
  }
  return expected;
}

long long QvXKBSplineSurface::Direction::NbPoints() const {
  // Multiplicities 4, 1, 4 with degree 3 give 9 - 4 = 5 points. The count is signed because too
  // few knots make it negative, which Create refuses.
  long long count = -1LL - degree;
  for (const unsigned int multiplicity : multiplicities) count += multiplicity;
  return count;
}

// The knots run from 0 to 1, evenly unless numbers say otherwise.
QvXKBSplineSurface::Direction QvXKBSplineSurface::Expand(const Record::Direction& stored) {
  Direction direction;
  direction.degree = stored.degree;
  const unsigned int count = stored.areRepeated.GetSize();
  const double even = count > 1 ? 1.0 / (count - 1) : 0.0;
  unsigned int run = 0;
  for (unsigned int i = 0; i < count; ++i) {
    if (!stored.areRepeated[i]) ++run;
    direction.multiplicities.Add(stored.multiplicities[run - 1]);
    direction.knots.Add(count > 1 ? i / (count - 1.0) : 0.0);
  }
  QvTArray<double>& knots = direction.knots;
  if (stored.kind == Record::kInner && stored.knots.GetSize() > 0) {
    // The numbers are gaps, each added to the knot before. With 0.2 and 0.5, four knots become 0,
    // 0.2, 0.7 and 1.
    for (unsigned int i = 1; i + 1 < count; ++i) knots[i] = knots[i - 1] + stored.knots[i - 1];
  }
  if (stored.kind == Record::kEnds && count > 1 && stored.knots.GetSize() == 2) {
    // The first and the last gap, as parts of the even one.
    const double first = stored.knots[0], last = stored.knots[1];
    // Zero or less has 1 added: 0 stands for a full even gap and -0.25 for three quarters of one.
    // With 5 knots, -0.25 puts the start at 0.25 - 0.75 * 0.25 = 0.0625. Both ends are computed
    // before either is set, because with two knots each depends on the other's old value.
    const double start = knots[1] - (first > 0.0 ? first : first + 1.0) * even;
    const double end = knots[count - 2] + (last > 0.0 ? last : last + 1.0) * even;
    knots[0] = start;
    knots[count - 1] = end;
  }
  return direction;
}

void QvXKBSplineSurface::Expand(const Record& record) {
  m_u = Expand(record.u);
  m_v = Expand(record.v);
  m_weights = record.weights;
  const unsigned int count = record.points.GetSize();
  const unsigned int columns = static_cast<unsigned int>(std::max(m_v.NbPoints(), 1LL));
  m_points = {};
  m_points.Allocate(count);
  // With 4 columns, point 5 is foretold from points 0, 4 and 1. Points 1 to 3 follow their left
  // neighbour, and points 4 and 8 the one a row above.
  for (unsigned int i = 0; i < count; ++i) {
    const QvgVector3d& stored = record.points[i];
    if (i == 0) {
      m_points.Add(stored);
    } else if (i < columns || i % columns == 0) {
      m_points.Add(m_points[i < columns ? i - 1 : i - columns] + stored);
    } else {
      const QvXKForetoldPoint foretold(m_points[i - columns - 1], m_points[i - 1],
                                       m_points[i - columns]);
      m_points.Add(foretold.Corrected(record.kinds[i], stored));
    }
  }
  // Rounded steps don't lead back to where they began.
  if (record.v.isClosed) {
    for (unsigned int row = 0; row < count; row += columns) {
      m_points[row + columns - 1] = m_points[row];
    }
  }
  // Comes after the columns are closed, so that on a surface closed both ways the last row copies
  // a first row whose ends already meet.
  if (record.u.isClosed) {
    for (unsigned int j = 0; j < columns; ++j) m_points[count - columns + j] = m_points[j];
  }
}

enum_QvStatus QvXKBSplineSurface::Create(QvgBSplineSurface*& out) const {
  for (const Direction* direction : {&m_u, &m_v}) {
    // A direction needs two knots and more points than its degree, so at least 4 for degree 3.
    if (direction->multiplicities.GetSize() < 2 ||
        direction->NbPoints() <= static_cast<long long>(direction->degree)) {
      return QvReported(kStatusInvalidInput);
    }
  }
  return QvgBSplineSurface::Create(m_points, &m_weights, m_u.knots, m_v.knots, m_u.multiplicities,
                                   m_v.multiplicities, m_u.degree, m_v.degree, nullptr, nullptr,
                                   out);
}

enum_QvStatus QvXKBSplineSurface::CreateQvFace(QvFace& face) const {
  QvPtr<QvgBSplineSurface> surface;
  QV_RETURN_IF_FAILED(Create(QvOut(surface)));
  face.SetSurface(surface);
  return kStatusOk;
}

bool QvXKBSplineSurface::PseudoDesserialize(QvgBSplineSurface*& out) const {
  // A second object receives the result, so the members of this one stay untouched.
  QvXKBSplineSurface read;
  read.Expand(m_record);
  return !QvFailed(read.Create(out));
}
