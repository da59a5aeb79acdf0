#pragma once

#include <algorithm>

#include "foundation/QvArrays.h"
#include "geometry/shape/QvgProjectedPoint.h"

// Sorts what a projection found by distance, the nearest first.
//
// Callers take the first answer, also among equal distances, so that the order of these matters.
// Exchanging neighbours of the sorted part decides it; only longer lists than any ordinary shape
// gives, such as the thousands of feet from the centre of a sphere, are sorted in less time.

constexpr unsigned int kLongestExchangeSort = 100;

/// Sorts n elements by `distance(i)`; `exchange(i, j)` exchanges two.
template <class Distance, class Exchange>
void QvgExchangeSort(unsigned int n, Distance distance, Exchange exchange) {
  for (unsigned int i = 0; i < n; ++i) {
    unsigned int nearest = i;
    for (unsigned int j = i + 1; j < n; ++j) {
      if (distance(j) < distance(nearest)) nearest = j;
    }
    if (nearest != i) exchange(i, nearest);
  }
}

/// For QvgProjPtOnCrv and QvgProjPtOnSurf.
template <class Record>
enum_QvStatus QvgSortSolutions(QvTStructArray<Record>& records) {
  if (records.GetSize() <= kLongestExchangeSort) {
    QvgExchangeSort(
        records.GetSize(), [&](unsigned int i) { return records[i].distance; },
        [&](unsigned int i, unsigned int j) { std::swap(records[i], records[j]); });
  } else {
    std::stable_sort(records.begin(), records.end(), [](const Record& a, const Record& b) {
      return a.distance < b.distance;
    });
  }
  return kStatusOk;
}

/// The same for distances and the parameters that belong to them.  Answers -1 when there are not
/// as many of both.
enum_QvStatus QvgSortSolutions(QvTArray<double>& distances, QvTStructArray<QvgVector2d>& pairs);
