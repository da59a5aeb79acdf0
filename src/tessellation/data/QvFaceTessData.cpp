/*
 * Counts, finds, reads, checks and builds the triangles and wires of one face, whose indexes lie
 * in the lists of the tessellation while the face keeps start positions and sizes. The counting,
 * searching and checking methods walk the entities with QvTessEntityRuns, so they agree on the
 * order. A face from a file goes through Deserialize2 and then CheckConsistencyAtReading, which
 * repairs or refuses it. An outline takes two steps that share a table of edges: PreComputeStripes
 * for each face concerned, then ComputeStripes, which turns the face's edges into wires. Populate
 * instead copies triangles and loops from a solid's face.
 */
#include "tessellation/data/QvFaceTessData.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvArrayOfEdgeTri.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/data/QvTessDataIteratorEntitiesBounds.h"
#include "tessellation/data/QvTessEntityRuns.h"
#include "tessellation/data/QvVertexColors.h"

// Counts vertices, not bytes: callers multiply by ColorStride. A point counts once for each entity
// that uses it, so two single triangles need 6 colours even where they share an edge. The factor
// is widened first so that the product is formed in 64 bits.
std::uint64_t QvFaceTessData::ComputeNeededNumberOfColor() const {
  std::uint64_t colors = 0;
  QvTessEntityRuns run(*this);
  while (run.Next()) colors += std::uint64_t{run.entities} * run.vertices;
  return colors;
}

std::uint64_t QvFaceTessData::GetNumberOfFacets() const {
  std::uint64_t facets = 0;
  QvTessEntityRuns run(*this);
  while (run.Next()) {
    // A fan or strip of n vertices has n - 2 triangles, and a single triangle fits the same rule.
    // Without the test, an entity of one vertex would make the unsigned sum wrap.
    if (run.vertices >= 3) facets += std::uint64_t{run.entities} * (run.vertices - 2);
  }
  return facets;
}

std::uint64_t QvFaceTessData::NumberOfEntities(unsigned short kinds) const {
  std::uint64_t entities = 0;
  QvTessEntityRuns run(*this);
  while (run.Next()) {
    if (run.kind & kinds) entities += run.entities;
  }
  return entities;
}

enum_QvStatus QvFaceTessData::GetEntity(const unsigned int* indexes, std::uint64_t number,
                                        const unsigned int*& entity, unsigned int& vertices,
                                        bool& oneNormal, unsigned short& kind) const {
  entity = nullptr;
  vertices = 0;
  oneNormal = false;
  kind = 0;
  // The face's own stretch begins here; from now on the pointer advances run by run, while number
  // becomes relative to the current run.
  indexes += m_startTriangles;
  QvTessEntityRuns run(*this);
  while (run.Next()) {
    if (number >= run.entities) {
      number -= run.entities;
      indexes += run.Indexes();
      continue;
    }
    // All entities of a run take the same number of indexes. With a normal and a point for each
    // corner a triangle takes 6, so number 2 within its run begins 12 indexes on. The division
    // cannot meet a zero, as number is below run.entities here.
    entity = indexes + run.Indexes() / run.entities * number;
    vertices = run.vertices;
    oneNormal = run.oneNormal;
    kind = run.kind;
    break;
  }
  return kStatusOk;
}

unsigned int QvFaceTessData::GetEntityNumberOfFacets(std::uint64_t number) const {
  QvTessEntityRuns run(*this);
  while (run.Next()) {
    // A number beyond the last entity falls out of the loop and gives 0, the same as an entity too
    // short for a triangle.
    if (number < run.entities) return run.vertices < 3 ? 0 : run.vertices - 2;
    number -= run.entities;
  }
  return 0;
}

unsigned int QvFaceTessData::NumberOfLoop() const {
  return static_cast<unsigned int>(
      std::count_if(m_wireSizes.begin(), m_wireSizes.end(),
                    [](unsigned short size) { return (size & kWireClosing) != 0; }));
}

// Reads a whole unsigned int and keeps its low 16 bits, for fields that are held as short.
static int stReadShort(QvDeserialization* reader, unsigned short& value) {
  unsigned int read = 0;
  if (!reader->Read(read)) return 0;
  value = static_cast<unsigned short>(read);
  return 1;
}

int QvFaceTessData::Deserialize2(QvDeserialization* reader, unsigned int storedIndexes) {
  const auto readStyle = [reader](unsigned short& style) {
    unsigned int index = 0;
    if (!reader->get_unsigned_integer(&index)) return 0;
    // The record has the file's own index of a style; the face keeps what the helper makes of it.
    style = reader->Helper()->GetLineStyleFromIndex(index);
    return 1;
  };
  if (!reader->ReadValues(m_lineAttributes, readStyle)) return 0;
  if (!reader->Read(m_startWire)) return 0;
  if (!reader->ReadValues(m_wireSizes)) return 0;
  if (!stReadShort(reader, m_usedEntities)) return 0;
  if (!reader->Read(m_startTriangles)) return 0;
  if (!reader->ReadValues(m_triangleSizes)) return 0;
  if (!stReadShort(reader, m_uvCoordinates)) return 0;

  bool hasColors = false;
  if (!reader->Read(hasColors)) return 0;
  if (hasColors) {
    bool withAlpha = false, packed = false;
    if (!reader->get_boolean(&withAlpha) || !reader->get_boolean(&packed)) return reader->Fail();
    // The count comes from the used kinds and the triangle sizes, so both must have been read
    // before this point.
    const std::uint64_t count = ComputeNeededNumberOfColor();
    // Each vertex with a colour has an index at least, but for the two that a fan without a
    // triangle may have.  Where the sizes promise more, nobody can tell where the colours end.
    const std::uint64_t most = storedIndexes + std::uint64_t{2} * m_triangleSizes.GetSize();
    // With 10 stored indexes and 2 sizes, for example, at most 14 colours are accepted. The test
    // has to come before the colours are read, because the count decides how much is read.
    if (packed || count > most) return reader->Fail();
    if (!gDeserializationRGBA(*reader, withAlpha, withAlpha ? 4 : 3, count, m_colors)) return 0;
  }
  // The behaviour follows only where the face has a line style; otherwise the member keeps its
  // value.
  if (m_lineAttributes.GetSize() > 0 && !stReadShort(reader, m_behaviour)) return 0;
  return reader->CheckSchemaForNewData(kPrcTessFace) ? 1 : reader->Fail();
}

// A list of points, normals or texture coordinates, as indexes see it.
struct stTarget {
  // With 7 values and a step of 3, end is 5: the indexes 0 and 3 pass, but 6 does not, as its
  // entry would lack two values. The test for fewer values than a step keeps the subtraction from
  // wrapping.
  stTarget(const QvTArray<float>& values, unsigned int step)
      : step(step), end(values.GetSize() < step ? 0 : values.GetSize() - step + 1) {}

  bool Has(unsigned int index) const { return index < end && index % step == 0; }
  // A wrong index becomes the first one, where there is one.
  bool Repair(unsigned int& index) const {
    if (!Has(index)) index = 0;
    // An empty list has no first entry to fall back on, so the repair fails.
    return end > 0;
  }

  unsigned int step;
  unsigned int end;  // an index at or beyond it leads to an incomplete entry, or to none
};

// So that the colours still match the vertices once fans and strips of less than three have lost
// theirs.
void QvFaceTessData::DropColorsWithoutTriangle() {
  // Closes the gaps in place. The first byte, which tells about alpha, stays where it is, and so
  // ColorStride gives the same answer throughout. The write position never passes the read
  // position, so no colour is lost before it has been moved.
  const unsigned char* from = m_colors.begin() + 1;
  unsigned char* to = m_colors.begin() + 1;
  QvTessEntityRuns run(*this);
  while (run.Next()) {
    const std::uint64_t bytes = std::uint64_t{run.entities} * run.vertices * ColorStride();
    if (run.vertices >= 3) to = std::copy(from, from + bytes, to);
    from += bytes;
  }
  const auto left = to - m_colors.begin();
  // If only the leading byte is left, the array is emptied, since a face without colours has none
  // of it.
  m_colors.SetSize(left > 1 ? static_cast<int>(left) : 0);
}

bool QvFaceTessData::CheckTriangles(Qv3DTessData& tessellation, QvTessIndexClaims& claims) {
  // The loop below follows a bare pointer and has no bounds test of its own, so no index may be
  // touched before the face is admitted.
  if (!claims.Admit(*this)) return false;
  const stTarget points(tessellation.Coords(), 3);
  const stTarget normals(tessellation.Normals(), 3);
  const stTarget textures(tessellation.TextureUV(), 2);
  unsigned int* index = tessellation.TriangleIndices().begin() + m_startTriangles;
  QvTessEntityRuns run(*this);
  while (run.Next()) {
    if (run.vertices < 3) {
      // Setting the number to 0 also clears its kOneNormal flag. The pointer does not move: such
      // an entity takes no indexes here.
      m_triangleSizes[run.sizePosition] = 0;
      continue;
    }
    for (unsigned int entity = 0; entity < run.entities; ++entity) {
      // Reads in stored order: a shared normal once before the entity, or else one before each
      // vertex, then the texture indexes, then the point. Repairs are written straight into the
      // tessellation's list.
      if (run.oneNormal && !normals.Repair(*index++)) return false;
      for (unsigned int vertex = 0; vertex < run.vertices; ++vertex) {
        if (!run.oneNormal && !normals.Repair(*index++)) return false;
        for (unsigned int uv = 0; uv < run.uvCoordinates; ++uv) {
          if (!textures.Repair(*index++)) return false;
        }
        // A wrong point is not replaced, as this would change the shape; the whole face is
        // refused.
        if (!points.Has(*index++)) return false;
      }
    }
  }
  return true;
}

bool QvFaceTessData::CheckConsistencyAtReading(Qv3DTessData& tessellation,
                                               QvTessIndexClaims& claims) {
  // Colours come first because CheckTriangles sets short sizes to 0, after which nobody could tell
  // how many colours belonged to them.
  if (m_colors.GetSize() > 0) {
    const std::uint64_t needed = 1 + ComputeNeededNumberOfColor() * ColorStride();
    if (!HasPointsColors() || m_colors.GetSize() != needed) return false;
    DropColorsWithoutTriangle();
  }
  if (!CheckTriangles(tessellation, claims)) return false;

  // The sum has 64 bits so that a large start cannot wrap and pass the test. The flags are masked
  // off, and without wires the start does not matter.
  std::uint64_t wireEnd = m_startWire;
  for (const unsigned short size : m_wireSizes) wireEnd += size & kWireSizeMask;
  return m_wireSizes.GetSize() == 0 || wireEnd <= tessellation.WireIndices().GetSize();
}

// Behaviour and modeller data survive; all else, including the line styles, returns to its initial
// value.
void QvFaceTessData::ReSet() {
  QvFaceTessData empty;
  empty.m_behaviour = m_behaviour;
  empty.m_modellerData = m_modellerData;
  *this = std::move(empty);
}

// Collects the bounds of each entity, drops the edges that lie within the face and enters the rest
// into the table, leaving the face itself unchanged.
enum_QvStatus QvFaceTessData::PreComputeStripes(const Qv3DTessData& tessellation, int face,
                                                QvArrayOfEdgeTri& table,
                                                const QvTArray<int>* firsts) const {
  std::vector<std::uint64_t> edges;  // the smaller point above, the larger below
  edges.reserve(ComputeNeededNumberOfColor());  // one for each vertex too
  QvTessDataIteratorEntitiesBounds bounds(*this, tessellation);
  QvTArray<int> loop;
  const auto addEdge = [&edges](unsigned int a, unsigned int b) {
    if (a != b) edges.push_back(std::uint64_t{std::min(a, b)} << 32 | std::max(a, b));
  };
  while (!QvFailed(bounds.GetNext(loop))) {
    if (firsts) {
      // Points are places in the coordinates, three to a point. Place 18 is point 6; if firsts has
      // 0 for it, the place becomes 0.
      for (int& point : loop) point = 3 * firsts->begin()[point / 3];
    }
    const int* const last = loop.end() - 1;
    for (const int* point = loop.begin(); point != last; ++point) addEdge(point[0], point[1]);
    // Closes the loop back to its beginning, unless the two ends have become the same point.
    if (*last != *loop.begin()) addEdge(*last, *loop.begin());
  }
  QvSortByPoint(edges);

  // Where an edge is there twice, two triangles of the face meet.  One without area may add two.
  std::size_t border = 0;
  for (std::size_t i = 0, next = 0; i < edges.size(); i = next) {
    while (next < edges.size() && edges[next] == edges[i]) ++next;
    // An odd count leaves one copy, an even count none: of an edge found three times one remains,
    // of one found four times nothing. The survivors move to the front of the sorted list and keep
    // their order.
    if ((next - i) % 2 == 1) edges[border++] = edges[i];
  }
  edges.resize(border);

  QvTStructArray<EdgeTri> added;
  added.Allocate(static_cast<unsigned int>(border));
  for (const std::uint64_t ends : edges) {
    const EdgeTri edge = {static_cast<int>(ends >> 32), static_cast<int>(ends), face, -1};
    const int found = table.FindEdgeTri(edge);
    if (found >= 0) {
      table.Edges()[found].second = face;
    } else {
      // New edges wait in a list of their own, so that the table keeps its order while it is still
      // being searched.
      added.Add(edge);
    }
  }
  QvTStructArray<EdgeTri>& known = table.Edges();
  const unsigned int knownBefore = known.GetSize();
  known.Append(added);
  // Both parts must be sorted for the merge. The new part is, as it follows the order of the
  // sorted edges.
  std::inplace_merge(known.begin(), known.begin() + knownBefore, known.end());
  return kStatusOk;
}

// Adds a line to the wires of a face.  A size has 14 bits: a longer line is cut into wires that
// share a point.
static void stAddWires(const QvTArray<unsigned int>& points, QvTArray<unsigned short>& sizes,
                       QvTArray<unsigned int>& indexes) {
  constexpr unsigned int kLongest = QvFaceTessData::kWireSizeMask;
  unsigned int start = 0;
  do {
    // A line of 40001 points becomes wires of 16383, 16383 and 7237 points, each beginning with
    // the last point of the one before. An empty line still adds one wire, of size 0.
    const unsigned int end = std::min(start + kLongest, points.GetSize());
    for (unsigned int i = start; i < end; ++i) indexes.Add(points.begin()[i]);
    sizes.Add(static_cast<unsigned short>(end - start));
    start = end - 1;
  } while (start + 1 < points.GetSize());
}

enum_QvStatus QvFaceTessData::ComputeStripes(Qv3DTessData& tessellation, int face,
                                             QvArrayOfEdgeTri& table) {
  const unsigned int edges = table.StartFindStripes(face);
  if (edges == 0) return kStatusOk;
  // Must be taken before any index is appended. A face that has wires already keeps its start.
  if (m_wireSizes.GetSize() == 0) m_startWire = tessellation.WireIndices().GetSize();
  QvTArray<unsigned int> points;
  // A line through all n edges has n + 1 points.
  points.Allocate(edges + 1);
  bool closed = false;
  for (int count = 0; (count = table.FindNextStripe(points, closed)) >= 0; points.ReSet()) {
    if (count > 0) stAddWires(points, m_wireSizes, tessellation.WireIndices());
    // A loop may also consist of several lines: then the last one closes it.
    if (closed || count == 0) m_wireSizes.end()[-1] |= kWireClosing;
  }
  // The last line found ends its loop even if the search did not report it as closed.
  m_wireSizes.end()[-1] |= kWireClosing;
  return kStatusOk;
}

void QvFaceTessData::Populate(Qv3DTessData& tessellation, const QvSolidFaceTessData& face,
                              const QvTArray<unsigned int>& points) {
  // Turns a place in the pool into one in the tessellation: place 12 is point 4, and if points[4]
  // is 10, the result is 30.
  const auto placeOf = [&points](unsigned int indexInPool) { return 3 * points[indexInPool / 3]; };
  m_modellerData = face.ModellerData();
  m_behaviour = face.Behaviour();
  m_lineAttributes.ReSet();
  m_lineAttributes.Add(face.InitialLineAttr());

  m_startWire = tessellation.WireIndices().GetSize();
  m_wireSizes.ReSet();
  const bool hasUnique = face.UniquePointsLoops().GetSize() > 0;
  QvTArray<unsigned int> line;
  for (const QvArrayOfStripes& loop : hasUnique ? face.UniquePointsLoops() : face.Loops()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      line.ReSet();
      for (const int index : stripe->GetPoint3dIndex()) line.Add(placeOf(index));
      // A long stripe may have been cut into several wires, and each of them needs the flag.
      const unsigned int first = m_wireSizes.GetSize();
      stAddWires(line, m_wireSizes, tessellation.WireIndices());
      if (stripe->MustBeDrawn() != QvStripe::kNotDrawn) continue;
      for (unsigned int i = first; i < m_wireSizes.GetSize(); ++i) SetIsWireNotDrawn(i, true);
    }
    if (loop.Size() > 0) m_wireSizes.end()[-1] |= kWireClosing;
  }

  m_startTriangles = tessellation.TriangleIndices().GetSize();
  m_triangleSizes.ReSet();
  m_usedEntities = face.HasTriangles() ? kTriangles : 0;
  if (!face.HasTriangles()) return;
  for (const QvTriangle& triangle : face.SingleTriangles()) {
    for (int corner = 0; corner < 3; ++corner) {
      // Normal before point at each corner is the layout of plain kTriangles, which CheckTriangles
      // also expects.
      tessellation.TriangleIndices().Add(triangle.NormalIndex(corner));
      tessellation.TriangleIndices().Add(placeOf(triangle.PointIndex(corner)));
    }
  }
  m_triangleSizes.Add(face.NumberOfTriangles());
}
