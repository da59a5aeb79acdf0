#include "prc/compact/QvXKBSplineSurface.h"

#include "brep/QvFace.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "prc/compact/QvXKRecordReader.h"

// From this width on numbers stand in full.  Widths here don't count the sign.
static constexpr unsigned int kWidthOfFullNumbers = 31;

// A number in multiples of `step`, or in full.
static int stReadNumber(QvXKRecordReader& reader, unsigned int width, double step, double& value) {
  if (width >= kWidthOfFullNumbers) return reader.Read(value);
  return reader.GetDoubleFromBinary(width + 1, step, value) ? 1 : reader.Father().Fail();
}

long long QvXKBSplineSurface::Direction::NbPoints() const {
  long long count = -1LL - degree;
  for (const unsigned int multiplicity : multiplicities) count += multiplicity;
  return count;
}

int QvXKBSplineSurface::Direction::ReadMultiplicities(QvXKRecordReader& reader) {
  unsigned int count = 0;
  if (!reader.GetUlongFromBinary(16, count)) return reader.Father().Fail();
  // As many bits as the largest sensible one needs, but at least two.
  unsigned int width = 2;
  while ((degree + 1) >> width) ++width;
  if (width > 5) return reader.Father().Fail();
  for (unsigned int i = 0, multiplicity = 0; i < count; ++i) {
    bool isRepeated = false;
    if (!reader.Read(isRepeated)) return 0;
    if (isRepeated ? i == 0 : !reader.GetUlongFromBinary(width, multiplicity)) {
      return reader.Father().Fail();
    }
    multiplicities.Add(multiplicity);
  }
  return 1;
}

// The knots run from 0 to 1, evenly unless bits say otherwise.
int QvXKBSplineSurface::Direction::ReadKnots(QvXKRecordReader& reader) {
  const unsigned int count = multiplicities.GetSize();
  const double even = count > 1 ? 1.0 / (count - 1) : 0.0;
  for (unsigned int i = 0; i < count; ++i) knots.Add(count > 1 ? i / (count - 1.0) : 0.0);

  bool isEven = false, hasInner = false, hasEnds = false;
  if (!reader.Read(isEven)) return 0;
  if (!isEven && !reader.Read(hasInner)) return 0;
  if (!isEven && !hasInner && !reader.Read(hasEnds)) return 0;
  if (!hasInner && !hasEnds) return 1;

  unsigned int width = 0;
  if (!reader.GetUlongFromBinary(6, width)) return reader.Father().Fail();
  const double step = std::ldexp(1.0, 1 - static_cast<int>(width));
  if (hasInner) {
    for (unsigned int i = 1; i + 1 < count; ++i) {
      double gap = 0.0;
      if (!stReadNumber(reader, width, step, gap)) return 0;
      knots[i] = knots[i - 1] + gap;
    }
    return 1;
  }
  // The first and the last gap, as parts of the even one.
  double first = 0.0, last = 0.0;
  if (!stReadNumber(reader, width, step, first) || !stReadNumber(reader, width, step, last)) {
    return 0;
  }
  if (count < 2) return 1;
  const double start = knots[1] - (first > 0.0 ? first : first + 1.0) * even;
  const double end = knots[count - 2] + (last > 0.0 ? last : last + 1.0) * even;
  knots[0] = start;
  knots[count - 1] = end;
  return 1;
}

int QvXKBSplineSurface::ReadPoints(QvXKRecordReader& reader) {
  const long long rows = m_u.NbPoints(), columns = m_v.NbPoints();
  const double step = reader.XKTolForCompactData() / 5.0;
  unsigned int width = 0, widthOfCorrections = 0;
  if (!reader.GetUlongFromBinary(20, width) || !reader.GetUlongFromBinary(20, widthOfCorrections)) {
    return reader.Father().Fail();
  }

  QvgVector3d corner;
  if (!reader.Read(corner)) return 0;
  const auto readChain = [&](long long count, QvTStructArray<QvgVector3d>& chain) {
    chain.Add(corner);
    QvgVector3d point = corner, difference;
    for (long long i = 1; i < count; ++i) {
      if (!reader.GetPointFromBinary(width + 1, step, difference)) return reader.Father().Fail();
      chain.Add(point += difference);
    }
    return 1;
  };
  QvTStructArray<QvgVector3d> firstColumn;
  if (!readChain(columns, m_points) || !readChain(rows, firstColumn)) return 0;

  for (unsigned int i = 1; i < firstColumn.GetSize(); ++i) {
    m_points.Add(firstColumn[i]);
    for (long long j = 1; j < columns; ++j) {
      const unsigned int last = m_points.GetSize() - 1;
      const QvgVector3d b = m_points[last], c = m_points[last + 1 - columns],
                        a = m_points[last - columns];
      QvgVector3d correction;
      if (!ReadCorrection(reader, widthOfCorrections + 1, b - a, c - a, correction)) {
        return reader.Father().Fail();
      }
      m_points.Add(b + c - a + correction);
    }
  }
  return 1;
}

// The distance from the expected point: along the normal of the three neighbours, in their plane,
// or any other.
int QvXKBSplineSurface::ReadCorrection(QvXKRecordReader& reader, unsigned int width,
                                       const QvgVector3d& toB, const QvgVector3d& toC,
                                       QvgVector3d& correction) {
  enum { kNone, kAlongNormal, kInPlane, kFree };
  const double step = reader.XKTolForCompactData() / 5.0;
  unsigned int kind = kNone;
  if (!reader.GetUlongFromBinary(2, kind)) return 0;
  if (kind == kNone) return 1;
  if (kind == kFree) return reader.GetPointFromBinary(width, step, correction);

  double first = 0.0, second = 0.0;
  if (!reader.GetDoubleFromBinary(width, step, first)) return 0;
  if (kind == kInPlane && !reader.GetDoubleFromBinary(width, step, second)) return 0;
  QvgVector3d u = toB, normal = toB * toC;
  u.normalize();
  normal.normalize();
  if (kind == kAlongNormal) {
    correction = first * normal;
  } else {
    QvgVector3d v = normal * u;
    v.normalize();
    correction = first * u + second * v;
  }
  return 1;
}

int QvXKBSplineSurface::ReadWeights(QvXKRecordReader& reader) {
  bool isRational = false;
  unsigned int width = 0;
  double step = 0.0;
  if (!reader.Read(isRational)) return 0;
  if (!isRational) return 1;
  if (!reader.GetUlongFromBinary(6, width) || width > kWidthOfFullNumbers) {
    return reader.Father().Fail();
  }
  if (width < kWidthOfFullNumbers && !reader.Read(step)) return 0;
  for (unsigned int i = 0; i < m_points.GetSize(); ++i) {
    double weight = 0.0;
    if (!stReadNumber(reader, width, step, weight)) return 0;
    m_weights.Add(weight);
  }
  return 1;
}

int QvXKBSplineSurface::Deserialize(QvXKRecordReader& reader) {
  if (!reader.GetUlongFromBinary(5, m_u.degree) || !reader.GetUlongFromBinary(5, m_v.degree)) {
    return reader.Father().Fail();
  }
  if (!m_u.ReadMultiplicities(reader) || !m_v.ReadMultiplicities(reader) ||
      !reader.Read(m_u.isClosed, m_v.isClosed) || !ReadPoints(reader) || !m_u.ReadKnots(reader) ||
      !m_v.ReadKnots(reader) || !ReadWeights(reader)) {
    return 0;
  }
  // Rounded steps don't lead back to where they began.
  const unsigned int count = m_points.GetSize();
  const unsigned int columns = static_cast<unsigned int>(std::max(m_v.NbPoints(), 1LL));
  if (m_v.isClosed) {
    for (unsigned int row = 0; row < count; row += columns) {
      m_points[row + columns - 1] = m_points[row];
    }
  }
  if (m_u.isClosed) {
    for (unsigned int j = 0; j < columns; ++j) m_points[count - columns + j] = m_points[j];
  }
  return 1;
}

enum_QvStatus QvXKBSplineSurface::CreateQvFace(QvFace& face) const {
  for (const Direction* direction : {&m_u, &m_v}) {
    if (direction->multiplicities.GetSize() < 2 ||
        direction->NbPoints() <= static_cast<long long>(direction->degree)) {
      return QvReported(kStatusInvalidInput);
    }
  }
  QvPtr<QvgBSplineSurface> surface;
  QV_RETURN_IF_FAILED(QvgBSplineSurface::Create(m_points, &m_weights, m_u.knots, m_v.knots,
                                                m_u.multiplicities, m_v.multiplicities, m_u.degree,
                                                m_v.degree, nullptr, nullptr, QvOut(surface)));
  face.SetSurface(surface);
  return kStatusOk;
}
