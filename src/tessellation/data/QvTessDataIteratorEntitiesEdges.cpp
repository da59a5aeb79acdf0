/*
 * Cuts each outline into pieces that run on from one another: each starts at the vertex where the
 * last one ended, and the final one leads back to vertex 0.
 */
#include "tessellation/data/QvTessDataIteratorEntitiesEdges.h"

enum_QvStatus QvTessDataIteratorEntitiesEdges::GetNext(QvTArray<unsigned int>& piece) {
  piece.ReSet();
  if (m_piece == m_pieces) {
    if (!NextEntity()) return kStatusSevere;
    m_piece = 0;
    m_pieces = Shape() == QvFaceTessData::kStrips ? 4 : 3;
  }
  // A piece goes from vertex to vertex, by steps that are negative on the way back.
  const unsigned int last = Vertices() - 1;
  // A strip of 5 vertices has lastOdd 3 and lastEven 4, which gives 0 1, 1 3, 3 4 and 4 2 0. One
  // of 4 has 3 and 2, so its far end runs backwards: 3 2.
  const unsigned int lastOdd = last - (last + 1) % 2, lastEven = last - last % 2;
  const bool isStrip = Shape() == QvFaceTessData::kStrips;
  const struct {
    unsigned int from, to;
    int step;
  } pieces[2][4] = {
      {{0, 1, 1}, {1, last, 1}, {last, 0, -static_cast<int>(last)}, {}},
      {{0, 1, 1}, {1, lastOdd, 2}, {lastOdd, lastEven, lastOdd < lastEven ? 1 : -1},
       {lastEven, 0, -2}}};
  const auto& next = pieces[isStrip ? 1 : 0][m_piece++];
  unsigned int vertex = next.from;
  piece.Add(Point(vertex));
  while (vertex != next.to) piece.Add(Point(vertex += next.step));
  return kStatusOk;
}
