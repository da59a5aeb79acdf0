#pragma once

#include <cstdint>

#include "tessellation/data/QvFaceTessData.h"

/// Steps through the entities of a face, by runs of alike ones: all single triangles of a kind are
/// one run, each fan and each strip is one of its own.
///
///     QvTessEntityRuns run(face);
///     while (run.Next()) entities += run.entities;
class QvTessEntityRuns {
 public:
  explicit QvTessEntityRuns(const QvFaceTessData& face)
      : m_sizes(face.SizeTriangleEntities()),
        m_kinds(face.UsedEntities()),
        m_uvCoordinates(face.NumberOfUVCoordinates()) {}

  /// Moves on to the next run, or answers false.
  bool Next() { return m_left > 0 ? (TakeSize(), true) : NextKind(); }
  /// Whether the face announces more fans or strips than it has sizes: then these come first.
  bool SizesAreMissing() const { return m_sizesAreMissing; }

  // The current run.
  unsigned short kind = 0;      // its bit in the face's UsedEntities
  unsigned short shape = 0;     // the same without the shifts: kTriangles, kFans or kStrips
  bool textured = false;
  bool oneNormal = false;       // for a whole entity, not for each vertex
  unsigned int entities = 0;
  unsigned int vertices = 0;    // of each entity; below 3 there is no triangle, and no index
  unsigned int uvCoordinates = 0;  // texture indexes of each vertex
  unsigned int sizePosition = 0;   // where the number above stands in the sizes

  /// How many of the tessellation's triangle indexes the run takes.
  std::uint64_t Indexes() const {
    if (vertices < 3) return 0;
    const std::uint64_t normals = oneNormal ? 1 : vertices;
    return entities * (normals + std::uint64_t{vertices} * (uvCoordinates + 1));
  }

 private:
  void TakeSize() {
    sizePosition = m_next++;
    const unsigned int size = m_sizes.Value()[sizePosition];
    vertices = size & QvFaceTessData::kSizeMask;
    oneNormal = m_kindHasOneNormal && size & QvFaceTessData::kOneNormal;
    --m_left;
  }
  bool NextKind();

  const QvTArray<unsigned int>& m_sizes;
  unsigned short m_kinds;  // those to come
  unsigned short m_uvCoordinates;
  unsigned int m_next = 0;  // place in the sizes
  unsigned int m_left = 0;  // fans or strips of the current kind
  bool m_kindHasOneNormal = false;
  bool m_sizesAreMissing = false;
};

/// Tells which faces can be what their sizes say, before anybody walks over so many triangles.
class QvTessIndexClaims {
 public:
  /// For faces that share `count` triangle indexes.
  explicit QvTessIndexClaims(unsigned int count)
      : m_count(count), m_left(std::uint64_t{count} * kMaxUses) {}

  /// Whether the face's triangles lie within the indexes.
  bool Admit(const QvFaceTessData& face);

 private:
  // Files let two faces share their triangles at most.  Thousands of faces over the same long
  // stretch would take hours to show.
  static constexpr unsigned int kMaxUses = 3;

  unsigned int m_count;
  std::uint64_t m_left;  // how many more indexes faces may use, shared ones each time
};
