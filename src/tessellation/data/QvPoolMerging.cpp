#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <vector>

#include "geometry/core/QvgBoundingBox.h"
#include "tessellation/data/QvPoolOfPoints.h"

// ---- Equal cells --------------------------------------------------------------------------------

// Cells are compared by their bits, so that also what is no number is found again.
using stCell = std::array<std::uint64_t, 3>;

static std::uint64_t stBitsOf(double value) {
  value += 0.0;  // makes 0 of -0
  std::uint64_t bits = 0;
  std::memcpy(&bits, &value, sizeof bits);
  return bits;
}

// Mixes well: a file with very many points in one place of the table would take hours.
static std::size_t stHashOf(const stCell& cell) {
  std::uint64_t hash = 0;
  for (const std::uint64_t bits : cell) {
    hash = (hash ^ bits) * 0x9E3779B97F4A7C15u;
    hash ^= hash >> 32;
  }
  return hash;
}

// Gives each of the points the id of the first one in its cell.
template <class GetPoint>
static void stHash(float tolerance, unsigned int count, GetPoint getPoint, int* ids) {
  const double inverse = 1.0f / tolerance;
  const auto cellOf = [&](unsigned int i) -> stCell {
    const QvgVector3d p = getPoint(i);
    if (!(tolerance > 0.0f)) return {stBitsOf(p.x), stBitsOf(p.y), stBitsOf(p.z)};
    return {stBitsOf(std::floor(p.x * inverse)), stBitsOf(std::floor(p.y * inverse)),
            stBitsOf(std::floor(p.z * inverse))};
  };
  // The first point of each cell, by its number plus 1; at most half of the places are taken.
  std::size_t places = 16;
  while (places < 2 * std::size_t{count}) places *= 2;
  std::vector<unsigned int> firsts(places);
  for (unsigned int i = 0; i < count; ++i) {
    const stCell cell = cellOf(i);
    std::size_t place = stHashOf(cell) & (places - 1);
    while (firsts[place] != 0 && cellOf(firsts[place] - 1) != cell) {
      place = (place + 1) & (places - 1);
    }
    if (firsts[place] == 0) firsts[place] = i + 1;
    ids[i] = ids[firsts[place] - 1];
  }
}

static void stHashFloats(float tolerance, const QvTArray<float>& list, int* ids) {
  const float* const values = list.begin();
  const auto getPoint = [values](unsigned int i) {
    const float* const p = values + std::size_t{3} * i;
    return QvgVector3d(p[0], p[1], p[2]);
  };
  stHash(tolerance, list.GetSize() / 3, getPoint, ids);
}

void HashVertex(float tolerance, const QvTStructArray<QvgVector3d>& points, int* ids) {
  stHash(
      tolerance, points.GetSize(), [&](unsigned int i) { return points.begin()[i]; }, ids);
}

// The number of the first point of each one's cell.  True when every point is alone.
static bool stFindFirsts(float tolerance, const QvTArray<float>& list, QvTArray<int>& map) {
  map.SetSize(static_cast<int>(list.GetSize() / 3));
  std::iota(map.begin(), map.end(), 0);
  stHashFloats(tolerance, list, map.begin());
  for (unsigned int i = 0; i < map.GetSize(); ++i) {
    if (map.begin()[i] != static_cast<int>(i)) return false;
  }
  return true;
}

// Keeps the first point of each cell, and turns the map into the new indexes of all points.
static void stKeepFirsts(QvTArray<float>& list, QvTArray<int>& map) {
  float* const values = list.begin();
  unsigned int kept = 0;
  for (unsigned int i = 0; i < map.GetSize(); ++i) {
    int& first = map.begin()[i];
    if (first != static_cast<int>(i)) {
      first = map.begin()[first];  // which stands before this one, and has its new index
      continue;
    }
    first = static_cast<int>(kept);
    for (int k = 0; k < 3; ++k) values[kept++] = values[std::size_t{3} * i + k];
  }
  list.SetDataSize(kept);
}

// Lent numbers stay where they are.
static void stTakeOver(QvTArray<float>& from, bool isLent, QvTArray<float>& to) {
  if (isLent) to = from;
  else to = std::move(from);
}

// ---- Pools --------------------------------------------------------------------------------------

void QvPoolOfPoints::HashVertexPool(float tolerance, int* ids) const {
  stHashFloats(tolerance, m_coords, ids);
}

bool QvPoolOfPoints::GetCoincidentPoints(float tolerance, QvTArray<int>& map) const {
  return stFindFirsts(tolerance, m_coords, map);
}

void QvPoolOfPoints::MakeNewPoolOfPoints(const QvTArray<int>& map, QvTArray<int>& newIndex,
                                         QvPtr<QvPoolOfPoints>& result) const {
  const QvPtr<QvPoolOfPoints> made = new QvNormalizedPoolOfPoints;
  newIndex.SetSize(static_cast<int>(map.GetSize()));
  for (unsigned int i = 0; i < map.GetSize(); ++i) {
    const bool isFirst = map[i] == static_cast<int>(i);
    const float* const p = GetRealAt(static_cast<int>(3 * i));
    newIndex[i] = isFirst ? made->Add(p[0], p[1], p[2]) : -1;
  }
  result = made;
}

void QvPoolOfPoints::MakeNewPoolOfPointsWithHashTable(float tolerance, QvTArray<int>& newIndex,
                                                      QvPtr<QvPoolOfPoints>& result) {
  const bool isAlone = GetCoincidentPoints(tolerance, newIndex);
  const QvPtr<QvPoolOfPoints> made = isAlone ? this : new QvPoolOfPoints;
  if (!isAlone) stTakeOver(m_coords, IsMapped(), made->m_coords);
  stKeepFirsts(made->m_coords, newIndex);
  result = made;
}

void QvPoolOfPoints::st_HashPoolOfPoint(float tolerance, QvTArray<float>& coordinates,
                                        QvTArray<int>& newIndex, double referenceTolerance) {
  if (referenceTolerance > QvgMath::ZeroTol() && tolerance >= referenceTolerance) {
    tolerance = static_cast<float>(referenceTolerance / 10.0);
  }
  stFindFirsts(tolerance, coordinates, newIndex);
  stKeepFirsts(coordinates, newIndex);
}

void QvNormalizedPoolOfPoints::HashNormalPool(float tolerance, int* ids) const {
  stHashFloats(tolerance, m_normals, ids);
}

bool QvNormalizedPoolOfPoints::GetCoincidentNormals(float tolerance, QvTArray<int>& map) const {
  return stFindFirsts(tolerance, m_normals, map);
}

void QvNormalizedPoolOfPoints::MakeNewNormalizedPoolOfPointsWithHashTable(
    float pointTolerance, float normalTolerance, QvTArray<int>& pointIndex,
    QvTArray<int>& normalIndex, QvPtr<QvNormalizedPoolOfPoints>& result) {
  const bool arePointsAlone = GetCoincidentPoints(pointTolerance, pointIndex);
  const bool isAlone = GetCoincidentNormals(normalTolerance, normalIndex) && arePointsAlone;
  const QvPtr<QvNormalizedPoolOfPoints> made = isAlone ? this : new QvNormalizedPoolOfPoints;
  if (!isAlone) {
    stTakeOver(Coord(), IsMapped(), made->Coord());
    stTakeOver(m_normals, IsMapped(), made->m_normals);
  }
  stKeepFirsts(made->Coord(), pointIndex);
  stKeepFirsts(made->m_normals, normalIndex);
  result = made;
}

// ---- Whole numbers ------------------------------------------------------------------------------

static double stLargest(unsigned int bits) { return std::ldexp(1.0, static_cast<int>(bits)) - 1.0; }

void QvPoolFromGrid(const unsigned int* values, unsigned int count, const QvgBoundingBox& box,
                    unsigned int bits, float* out) {
  const QvgVector3d min = box.Min(), size = box.Diagonal();
  for (unsigned int i = 0; i < count; ++i) {
    out[i] = static_cast<float>(min[i % 3] + size[i % 3] * values[i] / stLargest(bits));
  }
}

void QvGridFromPool(const float* values, int count, const QvgBoundingBox& box, unsigned int bits,
                    unsigned int* out) {
  const QvgVector3d min = box.Min(), size = box.Diagonal();
  const double largest = stLargest(bits);
  for (int i = 0; i < count; ++i) {
    const double extent = size[i % 3];
    const double part = extent == 0.0 ? 0.0 : (values[i] - min[i % 3]) / extent;
    // A point outside the box, or one that is no number, would not fit.
    const double place = std::floor(largest * part + 0.5);
    out[i] = place > 0.0 ? static_cast<unsigned int>(std::min(place, largest)) : 0;
  }
}
