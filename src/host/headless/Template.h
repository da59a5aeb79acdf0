/// A template of the scene: which nodes are shown, and where.  Each view of a model starts as a
/// copy of one that holds every node and then differs in a few, so copies share what they have in
/// common.
#pragma once

#include <memory>
#include <unordered_map>

#include "host/headless/Node.h"

namespace headless {

class Template {
 public:
  struct State {
    bool shown = true;
    Node::Matrix matrix;
  };

  void Record(const Node& node) {
    changes[node.number] = {!(node.style & kStyleHidden), node.matrix};
  }

  /// Null for a node that the template does not know.
  const State* Find(const Node& node) const {
    const auto changed = changes.find(node.number);
    if (changed != changes.end()) return &changed->second;
    if (!common) return nullptr;
    const auto found = common->find(node.number);
    return found == common->end() ? nullptr : &found->second;
  }

  Template Copy() {
    if (!changes.empty()) {
      if (common) changes.insert(common->begin(), common->end());   // what is changed stays
      common = std::make_shared<const Table>(std::move(changes));
      changes.clear();
    }
    return *this;
  }

 private:
  using Table = std::unordered_map<int, State>;   // by node number

  std::shared_ptr<const Table> common;
  Table changes;
};

}  // namespace headless
