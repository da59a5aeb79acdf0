/// The host's node.  Its scene makes it, links it into the tree, and ends it.
#pragma once

#include <memory>

#include "host/headless/Object.h"
#include "host/interface/e3_NODE.h"

namespace headless {

class Scene;

class Node final : public Object<e3_NODE, kClassNode> {
 public:
  Node(Scene& owner, int ownNumber) : scene(&owner), number(ownNumber) {}

  void SetAnchor(const plain::MATRIX3D& given) override { anchor = Share(given); }
  void SetMatrix(const plain::MATRIX3D& given) override { matrix = Share(given); }
  plain::MATRIX3D GetMatrix() override { return matrix ? *matrix : plain::MATRIX3D(); }
  plain::MATRIX3D GetWorldMatrix() override;
  plain::MATRIX3D GetAnchor() const { return anchor ? *anchor : plain::MATRIX3D(); }

  bool AddChild(e3_NODE* child) override;
  e3_NODE* GetParent() override { return parent; }
  bool RemoveChild(e3_NODE* child) override;
  void SetObject(e3_GENERIC* given) override;
  e3_GENERIC* GetObject(int type) override {
    return object && object->GetType() == type ? object : nullptr;
  }
  bool RecordState(unsigned char* id, bool) override;

  Node* FirstChild() const { return static_cast<Node*>(firstChild); }
  Node* NextSibling() const { return static_cast<Node*>(nextSibling); }

  // Kept by the scene.
  Scene* scene;         // null once the node is removed
  const int number;     // never given twice in a scene
  Node* parent = nullptr;
  Node* previousSibling = nullptr;
  Node* lastChild = nullptr;

  // Null for the identity.  Templates keep the matrices that they record, and share them.
  using Matrix = std::shared_ptr<const plain::MATRIX3D>;
  Matrix matrix;
  Matrix anchor;

 private:
  static Matrix Share(const plain::MATRIX3D& given) {
    return std::make_shared<const plain::MATRIX3D>(given);
  }
};

/// Visits a node, its siblings and all below them: `enter` in the order of the tree, answering
/// whether to go below, `leave` once that is done.  Nodes may nest as deep as a plug-in likes, so
/// this is no recursion.
template <class Enter, class Leave>
void WalkNodes(Node* first, Enter enter, Leave leave) {
  Node* node = first;
  while (node) {
    if (enter(*node) && node->firstChild) {
      node = node->FirstChild();
      continue;
    }
    leave(*node);
    while (node && !node->nextSibling) {
      node = node->parent;
      if (node) leave(*node);
    }
    if (node) node = node->NextSibling();
  }
}

}  // namespace headless
