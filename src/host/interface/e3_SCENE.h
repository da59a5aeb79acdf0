/// What an importer fills: a tree of nodes, their materials, and the states in which they are
/// shown.
///
///     e3_GENERIC* mesh = scene->CreateObject("e3_mesh");
///     e3_NODE* node = scene->CreateNode(0, 0, nullptr);
///     node->SetObject(mesh);
///     mesh->Release();   // the node keeps it
///
/// A template is a table from nodes to their shown flag and matrix.  Number 0 is the default one;
/// the others are numbered 1 to 254, and 255 stands for none.
#pragma once

#include "host/interface/e3_CAMERA.h"
#include "host/interface/e3_COLLECTION.h"
#include "host/interface/e3_MESH.h"
#include "host/interface/e3_NODE.h"
#include "host/interface/e3_SPRITE.h"

class e3_SCENE;

/// Lent: it changes when something is created or removed.
template <class T>
struct e3_LIST {
  T** items = nullptr;
  int count = 0;

  T** begin() const { return items; }
  T** end() const { return items + count; }
};

/// Modes of GetBoundingBox.
enum e3_BOXMODE {
  // What is shown: neither hidden nodes, with all below them, nor the objects of kStyleNoFit.
  kBoxShown = 0,
  kBoxMarked = 0x402     // what nodes with kStyleMark hold, shown or not
};

enum e3_SCENEERROR { kErrorNewerReaderNeeded = 131 };

E3_SLOTS_FOLLOW(e3_SCENE, 22, e3_GENERIC);

/// The box of all mesh vertices in the axes of `matrix` (the identity for the world's).  Answers
/// false, with an empty box, when there are none.
E3_SLOT(e3_SCENE, 43) {
  virtual bool GetBoundingBox(plain::BOX3D& box, const plain::MATRIX3D& matrix, int,
                              int mode) = 0;
};

/// A node at the root of the tree, owned by the scene.  `type` is null for a plain node, or
/// "e3_camera" for one that carries a camera.
E3_SLOT(e3_SCENE, 45) { virtual e3_NODE* CreateNode(int, int, const char* type) = 0; };

/// Ends a node and all below it.
E3_SLOT(e3_SCENE, 48) { virtual bool RemoveNode(e3_NODE* node) = 0; };

/// Gives the nodes of a template the state that it records.
E3_SLOT(e3_SCENE, 62) { virtual bool RestoreTemplate(unsigned char id) = 0; };

/// Makes a copy of a template and stores its number in `id`.  Answers false, with 255 in `id`,
/// when all numbers are taken.
E3_SLOT(e3_SCENE, 65) { virtual bool NewTemplate(unsigned char& id, unsigned char source) = 0; };

/// Whoever looks through this camera sees the nodes as the template has them.
E3_SLOT(e3_SCENE, 66) { virtual bool LinkTemplate(unsigned char id, e3_NODE* camera) = 0; };

/// Deletes a template and frees its number; the default one when `id` is null.
E3_SLOT(e3_SCENE, 70) { virtual bool DeleteTemplate(const unsigned char* id) = 0; };

/// An object of class "e3_mesh" or "e3_sprite", with the caller's reference.  Null for any other.
E3_SLOT(e3_SCENE, 80) { virtual e3_GENERIC* CreateObject(const char* type) = 0; };

/// The next of `materials`, owned by the scene.
E3_SLOT(e3_SCENE, 81) { virtual e3_MATERIAL* CreateMaterial(int) = 0; };

// To be called with 0 around the building of a tree.
E3_SLOT(e3_SCENE, 110) { virtual void AfterWalk(int) = 0; };
E3_SLOT(e3_SCENE, 119) { virtual void BeforeWalk(int) = 0; };

/// Tells the user why there is nothing to see: an e3_SCENEERROR.
E3_SLOT(e3_SCENE, 200) { virtual void ReportError(int code) = 0; };

/// The nodes that a template records as shown, each an e3_NODE.  The caller's reference.  Nodes
/// that are removed meanwhile must not be asked for.
E3_SLOT(e3_SCENE, 219) { virtual e3_COLLECTION* GetTemplateNodes(unsigned char id) = 0; };

class e3_SCENE : public e3_SLOT<e3_SCENE, 219> {
 public:
  // To be read only.
  e3_NODE* firstNode = nullptr;      // at the root; its siblings follow
  e3_LIST<e3_NODE> nodes;            // all nodes, in the order of their making
  e3_LIST<e3_MATERIAL> materials;    // the first is the default one
};
