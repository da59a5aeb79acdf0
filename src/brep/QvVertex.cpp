/*
 * Works out the point and tolerance of a vertex from its positions, and copies each kind of
 * vertex. The sum, box and largest squared distance are running values: Point3d and
 * SquareTolerance first call Measure, which takes in only the positions added since its last run.
 * That holds only while positions are appended, not changed or removed.
 */
#include "brep/QvVertex.h"

#include <cmath>

double QvVertex::GetTolerance() const { return std::sqrt(SquareTolerance()); }

QvTStructArray<QvgVector3d>& QvVertex::Positions() {
  // One list serves all vertices that keep no positions; emptying it on each call drops what
  // earlier callers added.
  static QvTStructArray<QvgVector3d> nowhere;
  nowhere.ReSet();
  return nowhere;
}

enum_QvStatus QvUniqueVertex::Copy(QvVertex*& out) const {
  out = new QvUniqueVertex(m_point, m_tolerance);
  return kStatusOk;
}

enum_QvStatus QvMultipleVertex::Copy(QvVertex*& out) const {
  auto* copy = new QvMultipleVertex;
  // The running values stay at zero in the copy, which measures its own list when first asked.
  copy->m_positions = m_positions;
  out = copy;
  return kStatusOk;
}

QvgVector3d QvMultipleVertex::Point3d() const {
  Measure();
  return m_measured == 0 ? QvgVector3d() : m_sum / m_measured;
}

double QvMultipleVertex::SquareTolerance() const {
  Measure();
  return m_squareTolerance;
}

void QvMultipleVertex::Measure() const {
  // Comparing all positions of a hostile file would take hours.  Their box is never too small, and
  // no author makes a vertex with so many.
  constexpr unsigned int kMostToCompare = 1000;
  for (; m_measured < m_positions.GetSize(); ++m_measured) {
    const QvgVector3d& position = m_positions[static_cast<int>(m_measured)];
    m_sum += position;
    m_box.Set(position, /*extend=*/true);
    // Positions 0 to 999 are compared with all before them; each later one costs only a box
    // update.
    if (m_measured >= kMostToCompare) {
      m_squareTolerance = std::max(m_squareTolerance, m_box.Diagonal().lengthSqr());
      continue;
    }
    for (unsigned int i = 0; i < m_measured; ++i) {
      m_squareTolerance =
          std::max(m_squareTolerance, position.SquareDistance(m_positions[static_cast<int>(i)]));
    }
  }
}

enum_QvStatus QvMultipleParamVertex::Copy(QvVertex*& out) const {
  auto* copy = new QvMultipleParamVertex;
  copy->m_positions = m_positions;
  copy->m_owners = m_owners;
  copy->m_parameters = m_parameters;
  out = copy;
  return kStatusOk;
}

enum_QvStatus QvMultipleParamVertex::AddPoint(const QvTopoItem* owner, double parameter,
                                              const QvgVector3d& point) {
  if (!owner) return QvReported(kStatusNullPointer);
  Positions().Add(point);
  m_owners.Add(owner);
  m_parameters.Add(parameter);
  return kStatusOk;
}
