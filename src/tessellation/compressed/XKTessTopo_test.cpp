/*
 * Asks for the same edges repeatedly in shuffled order, and checks the numbers against a plain
 * map.
 */
#include "tessellation/compressed/XKTessTopo.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>

// Vertices with few edges, with very many, and edges between all of them.
TEST(XKTessTopo, FindsEachEdgeAgain) {
  constexpr unsigned int kVertices = 150;
  XKTessTopo mesh;
  for (unsigned int i = 0; i < kVertices; ++i) mesh.AddVertex(PrcPt());
  std::vector<std::pair<unsigned int, unsigned int>> pairs;
  for (unsigned int a = 0; a < kVertices; ++a) {
    // Vertex 0 ends up with 150 edges, one of them to itself, and vertex 1 with 5, so both the
    // lists and the map are searched.
    const unsigned int step = a % 3 == 0 ? 1 : 40;
    for (unsigned int b = a; b < kVertices; b += step) pairs.insert(pairs.end(), 3, {a, b});
  }
  std::shuffle(pairs.begin(), pairs.end(), std::mt19937(1));

  std::map<std::pair<unsigned int, unsigned int>, unsigned int> known;
  for (auto [a, b] : pairs) {
    const unsigned int next = static_cast<unsigned int>(known.size());
    // Edges are numbered as they are made, so a new pair must get the count so far.
    const unsigned int expected = known.emplace(std::make_pair(a, b), next).first->second;
    if (next % 2 == 0) std::swap(a, b);
    ASSERT_EQ(expected, mesh.GetOrCreateXKTessEdge(a, b)) << a << ' ' << b;
  }
}
