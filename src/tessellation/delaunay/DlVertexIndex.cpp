#include "tessellation/delaunay/DlVertexIndex.h"

#include <cstring>

DlVertexIndex::DlVertexIndex(const DlMeshState& mesh, unsigned int count, const QvgVector2d& near)
    : m_mesh(mesh), m_near(near), m_cell(near * 8.0) {
  unsigned int buckets = 16;
  while (buckets < count && buckets < 1u << 30) buckets *= 2;
  m_buckets.SetSize(static_cast<int>(buckets));
  m_next.Allocate(count + 1);
  m_next.SetSize(1);
}

std::size_t DlVertexIndex::Bucket(double column, double row) const {
  std::uint64_t bits[2];
  const double cell[2] = {column + 0.0, row + 0.0};  // no negative zeros
  std::memcpy(bits, cell, sizeof bits);
  const std::uint64_t mixed = (bits[0] * 0x9E3779B97F4A7C15u ^ bits[1]) * 0xC2B2AE3D27D4EB4Fu;
  // The upper bits alone are mixed: the numbers of cells are whole, so that their lower ones are 0.
  return (mixed >> 32) * m_buckets.Size() >> 32;
}

void DlVertexIndex::Add(unsigned int vertex) {
  const QvgVector2d& uv = m_mesh.Point(vertex);
  unsigned int& last = m_buckets[Bucket(std::floor(uv.x / m_cell.x), std::floor(uv.y / m_cell.y))];
  while (m_next.Size() <= vertex) m_next.Add(0);
  m_next[vertex] = last;
  last = vertex;
}

// The distance the short way round.
static double stDistance(double a, double b, double period) {
  double distance = a - b;
  if (std::fabs(distance + period) < std::fabs(distance)) distance += period;
  if (std::fabs(distance - period) < std::fabs(distance)) distance -= period;
  return distance;
}

// Looks into the cells about `near`, which is `uv` or a copy of it beyond a seam.
void DlVertexIndex::FindNear(const QvgVector2d& near, const QvgVector2d& uv,
                             unsigned int& found) const {
  const double firstColumn = std::floor((near.x - m_near.x) / m_cell.x);
  const double firstRow = std::floor((near.y - m_near.y) / m_cell.y);
  const double lastColumn = std::floor((near.x + m_near.x) / m_cell.x);
  const double lastRow = std::floor((near.y + m_near.y) / m_cell.y);
  for (int i = 0; i < 4; ++i) {
    const bool right = i & 1, up = i & 2;
    if ((right && lastColumn == firstColumn) || (up && lastRow == firstRow)) continue;
    unsigned int vertex = m_buckets[static_cast<int>(
        Bucket(right ? lastColumn : firstColumn, up ? lastRow : firstRow))];
    for (; vertex != 0; vertex = m_next[vertex]) {
      const QvgVector2d& at = m_mesh.Point(vertex);
      const double du = stDistance(at.x, uv.x, m_mesh.periodU) / m_near.x;
      const double dv = stDistance(at.y, uv.y, m_mesh.periodV) / m_near.y;
      if (du * du + dv * dv < 1.0 && (found == 0 || vertex < found)) {
        found = vertex;
      }
    }
  }
}

unsigned int DlVertexIndex::Find(const QvgVector2d& uv) const {
  // Only near a seam does a place have copies.  Rounded points lie a little beyond it, too.
  const QvgVector2d period(m_mesh.periodU, m_mesh.periodV);
  const bool isClosed[] = {m_mesh.closedU, m_mesh.closedV};
  const auto hasCopy = [&](int axis, int turn) {
    if (turn == 0) return true;
    const double x = uv[axis] + turn * period[axis], margin = m_near[axis] + 1e-3 * period[axis];
    return isClosed[axis] && x > m_mesh.faceDomain.Min()[axis] - margin &&
           x < m_mesh.faceDomain.Max()[axis] + margin;
  };
  unsigned int found = 0;
  for (int u = -1; u <= 1; ++u) {
    if (!hasCopy(0, u)) continue;
    for (int v = -1; v <= 1; ++v) {
      if (hasCopy(1, v)) FindNear({uv.x + u * period.x, uv.y + v * period.y}, uv, found);
    }
  }
  return found;
}
