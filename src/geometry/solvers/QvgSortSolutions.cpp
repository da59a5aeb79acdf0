/*
 * Sorts distances and their parameter pairs in step, short lists by exchanges in place and longer
 * ones through a sorted list of indices.
 */
#include "geometry/solvers/QvgSortSolutions.h"

#include <numeric>
#include <vector>

enum_QvStatus QvgSortSolutions(QvTArray<double>& distances, QvTStructArray<QvgVector2d>& pairs) {
  const unsigned int n = distances.GetSize();
  if (n != pairs.GetSize()) return QvReported(kStatusSevere);
  if (n <= kLongestExchangeSort) {
    QvgExchangeSort(
        n, [&](unsigned int i) { return distances[i]; },
        [&](unsigned int i, unsigned int j) {
          std::swap(distances[i], distances[j]);
          std::swap(pairs[i], pairs[j]);
        });
    return kStatusOk;
  }
  std::vector<unsigned int> order(n);
  std::iota(order.begin(), order.end(), 0u);
  // Distances 3, 1, 2 would give the order 1, 2, 0: each place names the old element that belongs
  // there.
  std::stable_sort(order.begin(), order.end(), [&](unsigned int i, unsigned int j) {
    return distances[i] < distances[j];
  });
  // The loop overwrites elements that later places still have to read, hence the copies.
  const QvTArray<double> oldDistances = distances;
  const QvTStructArray<QvgVector2d> oldPairs = pairs;
  for (unsigned int i = 0; i < n; ++i) {
    distances[i] = oldDistances[order[i]];
    pairs[i] = oldPairs[order[i]];
  }
  return kStatusOk;
}
