#pragma once

#include <cstdint>
#include <vector>

#include "foundation/QvArrays.h"

/// Sorts keys that have the place of a point in their upper half.  A mesh has a few for each of its
/// points, which makes this several times faster than std::sort.
void QvSortByPoint(std::vector<std::uint64_t>& keys);

/// An edge at the border of a face: its two points, the smaller index first, and the faces that
/// have it.  `second` is -1 as long as no other face has it.
struct EdgeTri {
  int low = -1;
  int high = -1;
  int first = -1;
  int second = -1;

  /// The order of the table below.
  bool operator<(const EdgeTri& other) const {
    return low != other.low ? low < other.low : high < other.high;
  }
};

/// The border edges of the faces registered so far, and the search that chains those of one face
/// into lines, here called stripes (QvFaceTessData::ComputeStripes).
///
///     table.StartFindStripes(face);
///     while ((count = table.FindNextStripe(points, closed)) >= 0) ...
class QvArrayOfEdgeTri {
 public:
  /// In their order, without repeats.
  QvTStructArray<EdgeTri>& Edges() { return m_edges; }
  /// Where the edge between the same points is, whatever its faces; -1 when there is none.
  int FindEdgeTri(const EdgeTri& edge) const;

  /// Answers how many edges the face has.
  unsigned int StartFindStripes(int face);

  /// Adds the points of the next stripe to `points`, and answers their number; -1 when all edges
  /// are used.  All edges of a stripe have the same other face, or none.  A closed stripe ends with
  /// its first point.  An open one is followed by one that begins where it ends; when no edge is
  /// left there, the answer is 0 once.
  int FindNextStripe(QvTArray<unsigned int>& points, bool& closed);

 private:
  struct Side {  // an edge of the face
    const EdgeTri* edge = nullptr;
    unsigned int corners[2] = {};  // of its low point, and of its high one
    bool used = false;
  };
  struct Corner {  // a point of the border, and its part of m_sidesByCorner
    unsigned int next = 0;  // the sides before it are used
    unsigned int end = 0;
  };

  /// The first unused side at a corner, in the order of the table, and between the same faces as
  /// `like` if that is given; null for none.
  Side* FindSide(Corner& corner, const Side* like);

  QvTStructArray<EdgeTri> m_edges;
  std::vector<Side> m_sides;
  std::vector<Corner> m_corners;
  std::vector<unsigned int> m_sidesByCorner;
  unsigned int m_firstUnused = 0;  // no side before it is unused
  int m_corner = -1;               // where the last stripe ended, if it was open
};
