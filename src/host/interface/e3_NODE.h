/// One item of the scene's tree: a name, a placement, and at most one mesh, sprite or camera.
/// Nodes are made by e3_SCENE::CreateNode and belong to the scene, so nobody releases them.
///
/// Place 46 was free in the host's table and is given by this header.
#pragma once

#include "host/interface/e3_GENERIC.h"

class e3_NODE;

E3_SLOTS_FOLLOW(e3_NODE, 22, e3_GENERIC);

/// Where the node's own mesh or sprite stands within the node: the point about which it turns
/// when it faces the viewer.  Nodes below it do not follow.  The identity at first.
E3_SLOT(e3_NODE, 35) { virtual void SetAnchor(const plain::MATRIX3D& anchor) = 0; };

/// The placement within the parent.  The identity at first.
E3_SLOT(e3_NODE, 37) { virtual void SetMatrix(const plain::MATRIX3D& matrix) = 0; };
E3_SLOT(e3_NODE, 38) { virtual plain::MATRIX3D GetMatrix() = 0; };
E3_SLOT(e3_NODE, 39) { virtual plain::MATRIX3D GetWorldMatrix() = 0; };

/// Hangs a node, with all below it, last under this one.  Answers false, and changes nothing,
/// when this node stands below `child` or is `child`.
E3_SLOT(e3_NODE, 46) { virtual bool AddChild(e3_NODE* child) = 0; };

/// Null for the nodes at the root of the scene.
E3_SLOT(e3_NODE, 47) { virtual e3_NODE* GetParent() = 0; };

/// Removes a child from the scene, as e3_SCENE::RemoveNode.
E3_SLOT(e3_NODE, 48) { virtual bool RemoveChild(e3_NODE* child) = 0; };

/// Attaches a mesh or sprite in place of what was there; null attaches none.  The node takes a
/// reference of its own.  Many nodes may share one object.
E3_SLOT(e3_NODE, 50) { virtual void SetObject(e3_GENERIC* object) = 0; };

/// The attached object when it is a kClassMesh or kClassCamera, as asked, else null.
E3_SLOT(e3_NODE, 60) { virtual e3_GENERIC* GetObject(int type) = 0; };

/// Notes whether the node is shown, and its matrix, in a template of the scene: the default one
/// when `id` is null.  Where `id` holds no template yet (0 or 255), a new one is made and its
/// number stored there.
E3_SLOT(e3_NODE, 61) { virtual bool RecordState(unsigned char* id, bool) = 0; };

class e3_NODE : public e3_SLOT<e3_NODE, 61> {
 public:
  bool Show(bool on) { return SetParam(kParamShow, on, kValueHost) != 0; }

  // To be read only.
  e3_NODE* firstChild = nullptr;
  e3_NODE* nextSibling = nullptr;
  e3_GENERIC* object = nullptr;

  // Free to read and write; `style` of the base too.
  bool uniqueName = false;      // the name identifies the node and must not be changed
  plain::POINT3D extent;        // the size of what faces the viewer
  float data[6] = {};           // the box of what keeps its size on screen: minimum, maximum
  unsigned int dataSize = 0;    // bytes used of `data`: 0 or 24
};
