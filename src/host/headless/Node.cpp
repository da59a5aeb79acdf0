/*
 * Handles a node's place in the tree, its world matrix and the object it holds. Changes to the
 * tree are checked here and carried out by the scene.
 */
#include "host/headless/Node.h"

#include "host/headless/Complain.h"
#include "host/headless/Matrix.h"
#include "host/headless/Scene.h"

namespace headless {

plain::MATRIX3D Node::GetWorldMatrix() {
  plain::MATRIX3D world = GetMatrix();
  for (Node* above = parent; above; above = above->parent) {
    // Multiply applies its left side first, so the walk goes from the node outwards. A node
    // without a matrix changes nothing and is skipped.
    if (above->matrix) world = Multiply(world, *above->matrix);
  }
  return world;
}

bool Node::AddChild(e3_NODE* child) {
  auto* added = static_cast<Node*>(child);
  if (!scene || !added || added->scene != scene) {
    Complain("e3_node refuses a child of another scene");
    return false;
  }
  // Starts at this node, so it cannot become its own child either. A cycle would keep walks up the
  // parents from ending.
  for (Node* above = this; above; above = above->parent) {
    if (above == added) {
      Complain("e3_node refuses a child that it hangs under");
      return false;
    }
  }
  // Follows all checks, so a refused child keeps its old place.
  scene->Unlink(*added);
  scene->Link(*added, this);
  return true;
}

bool Node::RemoveChild(e3_NODE* child) {
  if (scene && child && child->GetParent() == this) return scene->RemoveNode(child);
  Complain("e3_node refuses to remove what is not its child");
  return false;
}

void Node::SetObject(e3_GENERIC* given) {
  // The new one first: it may be the old one.
  if (given) given->AddRef();
  if (object) object->Release();
  object = given;
}

bool Node::RecordState(unsigned char* id, bool) {
  return scene && scene->Record(*this, id);
}

}  // namespace headless
