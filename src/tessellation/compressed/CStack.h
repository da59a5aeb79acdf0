#pragma once

#include <algorithm>
#include <vector>

#include "foundation/QvStatus.h"

/// The edges over which the packing of a mesh is still to go on.  The last one comes first.
///
///     unsigned int edge = 0;
///     while (!QvFailed(stack.PopLastInFirstOut(edge))) ...
class CStack {
 public:
  void push(unsigned int edge) { m_edges.push_back(edge); }

  /// -1, and an unchanged output, when none is left.
  enum_QvStatus PopLastInFirstOut(unsigned int& edge) {
    if (m_edges.empty()) return kStatusSevere;
    edge = m_edges.back();
    m_edges.pop_back();
    return kStatusOk;
  }

  /// Takes out the topmost place of an edge, if it has one.
  void Remove(unsigned int edge) {
    const auto found = std::find(m_edges.rbegin(), m_edges.rend(), edge);
    if (found != m_edges.rend()) m_edges.erase(std::next(found).base());
  }

 private:
  std::vector<unsigned int> m_edges;
};
