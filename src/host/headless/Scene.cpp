/*
 * Keeps the scene's nodes, materials and templates. Nodes are held twice: in a flat list, which
 * owns a reference of each, and in a tree of sibling links, whose top level hangs on the scene
 * itself. Plug-ins see the flat lists through plain pointers and counts, which must be refreshed
 * after each change. Templates are kept by number and hold states of nodes, which are looked up
 * node by node to restore or list them.
 */
#include "host/headless/Scene.h"

#include <algorithm>

#include "host/headless/Camera.h"
#include "host/headless/Complain.h"
#include "host/headless/Material.h"
#include "host/headless/Matrix.h"
#include "host/headless/Mesh.h"
#include "host/headless/Sprite.h"

namespace headless {

namespace {

constexpr int kLastTemplate = 254;   // 255 stands for none

// Owns its array, since `items` of the base points into it. The nodes are listed without
// references of their own.
class NodeList final : public e3_COLLECTION {
 public:
  explicit NodeList(std::vector<void*> listed) : nodes(std::move(listed)) {
    items = nodes.data();
    count = static_cast<int>(nodes.size());
  }
  void DeleteThis() override { delete this; }
  void* At(int index) override {
    if (IsIndexValid(index)) return nodes[index];
    Complain("a list of %d nodes has no node %d", count, index);
    return nullptr;
  }

 private:
  std::vector<void*> nodes;
  Living living{"list of nodes"};
};

// Gives back what the scene holds of a node, which lives on if a plug-in kept a reference.
void Free(Node& node) {
  // The release comes last, because it may end the node.
  node.scene = nullptr;
  node.SetObject(nullptr);
  node.Release();
}

}  // namespace

Scene::Scene() { CreateMaterial(0)->SetName(L"Default"); }

Scene::~Scene() {
  for (e3_NODE* node : allNodes) Free(static_cast<Node&>(*node));
  for (e3_MATERIAL* material : allMaterials) material->Release();
}

bool Scene::GetBoundingBox(plain::BOX3D& box, const plain::MATRIX3D& matrix, int, int mode) {
  box = {};
  // A stack of matrices: `enter` pushes before any of its returns, because WalkNodes calls
  // `leave`, which pops, even for nodes whose children are skipped.
  std::vector<plain::MATRIX3D> worlds = {matrix};   // of the node and all above it
  const auto enter = [&](Node& node) {
    const bool hidden = node.style & kStyleHidden;
    worlds.push_back(Multiply(node.GetMatrix(), worlds.back()));
    // A hidden node hides all below it, except when the marked nodes are asked for.
    if (mode != kBoxMarked && hidden) return false;
    // Leaves out this node's own mesh, but still goes on to its children.
    if (mode == kBoxMarked ? !(node.style & kStyleMark) : node.style & kStyleNoFit) return true;
    if (auto* mesh = static_cast<Mesh*>(node.GetObject(kClassMesh))) {
      // The anchor moves the mesh alone. It is not pushed, so the children do not inherit it.
      const plain::MATRIX3D place = Multiply(node.GetAnchor(), worlds.back());
      for (int i = 0; i < mesh->vertexCount; ++i) Extend(box, Transform(mesh->vertices[i], place));
    }
    return true;
  };
  WalkNodes(FirstNode(), enter, [&](Node&) { worlds.pop_back(); });
  return box.min.x <= box.max.x;
}

e3_NODE* Scene::CreateNode(int, int, const char* type) {
  const bool camera = type && strcasecmp(type, "e3_camera") == 0;
  if (type && !camera) {
    Complain("e3_scene has no nodes of class %s", type);
    return nullptr;
  }
  auto* node = new Node(*this, nodesMade++);
  if (camera) {
    auto* object = new Camera;
    node->SetObject(object);
    // Gives back the reference from making the camera, now that the node has been handed it.
    object->Release();
  }
  Link(*node, nullptr);
  allNodes.push_back(node);
  UpdateLists();
  return node;
}

bool Scene::RemoveNode(e3_NODE* given) {
  auto* top = static_cast<Node*>(given);
  // Also refuses a node that was removed earlier, since its scene is null by then.
  if (!top || top->scene != this) {
    Complain("e3_scene refuses to remove a node that is not its own");
    return false;
  }
  Unlink(*top);
  // The list grows while it is walked, until it holds the whole subtree. An index is used because
  // push_back may move the elements.
  std::vector<Node*> removed = {top};
  for (std::size_t i = 0; i < removed.size(); ++i) {
    for (Node* child = removed[i]->FirstChild(); child; child = child->NextSibling()) {
      removed.push_back(child);
    }
  }
  // Marks the nodes as gone for the search below. They are freed only after the list has let go of
  // them, as the search still reads them.
  for (Node* node : removed) node->scene = nullptr;
  // Most nodes that are removed are young, so the search starts at the end.
  auto place = allNodes.end();
  const auto gone = [](e3_NODE* node) { return !static_cast<Node*>(node)->scene; };
  // Steps back until all marked nodes are met, so `place` ends on the earliest. With nodes 7 and 9
  // of ten removed, it stops at 7, and the seven before it are not touched.
  for (std::size_t found = 0; found < removed.size();) found += gone(*--place);
  allNodes.erase(std::remove_if(place, allNodes.end(), gone), allNodes.end());
  for (Node* node : removed) Free(*node);
  UpdateLists();
  return true;
}

e3_GENERIC* Scene::CreateObject(const char* type) {
  if (type && strcasecmp(type, "e3_mesh") == 0) return new Mesh;
  if (type && strcasecmp(type, "e3_sprite") == 0) return new Sprite;
  Complain("e3_scene has no objects of class %s", type ? type : "(null)");
  return nullptr;
}

e3_MATERIAL* Scene::CreateMaterial(int) {
  allMaterials.push_back(new Material);
  UpdateLists();
  return allMaterials.back();
}

// Appending can move a vector's storage, and removing changes its count, so both views are taken
// anew.
void Scene::UpdateLists() {
  nodes = {allNodes.data(), static_cast<int>(allNodes.size())};
  materials = {allMaterials.data(), static_cast<int>(allMaterials.size())};
}

// Appends the node as the last child, or at the top level for a null parent. The two references
// choose between the parent's ends and the scene's, so one path serves both. The node must be
// unlinked, with no next sibling.
void Scene::Link(Node& node, Node* parent) {
  Node*& last = parent ? parent->lastChild : lastNode;
  e3_NODE*& first = parent ? parent->firstChild : firstNode;
  node.parent = parent;
  node.previousSibling = last;
  (last ? last->nextSibling : first) = &node;
  last = &node;
}

// Closes the gap before the node's own links are cleared, since the neighbours are found through
// them. Its children stay attached, so a whole subtree comes away.
void Scene::Unlink(Node& node) {
  Node*& last = node.parent ? node.parent->lastChild : lastNode;
  e3_NODE*& first = node.parent ? node.parent->firstChild : firstNode;
  (node.previousSibling ? node.previousSibling->nextSibling : first) = node.nextSibling;
  (node.nextSibling ? node.NextSibling()->previousSibling : last) = node.previousSibling;
  node.parent = node.previousSibling = nullptr;
  node.nextSibling = nullptr;
}

// Finds the lowest free number from 1 up: with 1, 2 and 4 taken, it is 3. Numbers of deleted
// templates are thus given again.
bool Scene::NewNumber(unsigned char& id) const {
  int number = 1;
  while (number <= kLastTemplate && templates.count(number)) ++number;
  id = static_cast<unsigned char>(number);   // 255 when all are taken
  if (number <= kLastTemplate) return true;
  Complain("e3_scene has no number left for another template");
  return false;
}

// A null `id` records into template 0. An id of 0 or 255 asks for a new number, which is written
// back; another number is used as given, and its template is made if there is none.
bool Scene::Record(const Node& node, unsigned char* id) {
  if (id && (*id == 0 || *id > kLastTemplate) && !NewNumber(*id)) return false;
  templates[id ? *id : 0].Record(node);
  return true;
}

bool Scene::NewTemplate(unsigned char& id, unsigned char source) {
  const auto found = templates.find(source);
  // An unknown source gives an empty template, not a failure.
  Template copy = found == templates.end() ? Template() : found->second.Copy();
  if (!NewNumber(id)) return false;
  templates.emplace(id, std::move(copy));
  return true;
}

bool Scene::RestoreTemplate(unsigned char id) {
  const auto found = templates.find(id);
  if (found == templates.end()) {
    Complain("e3_scene has no template %d to restore", id);
    return false;
  }
  // Nodes that the template has no state for stay as they are.
  for (e3_NODE* each : allNodes) {
    auto* node = static_cast<Node*>(each);
    const Template::State* state = found->second.Find(*node);
    if (!state) continue;
    node->Show(state->shown);
    // Shares the recorded matrix. A later SetMatrix puts a new one in its place and so leaves the
    // template's alone.
    node->matrix = state->matrix;
  }
  return true;
}

bool Scene::LinkTemplate(unsigned char id, e3_NODE* node) {
  auto* camera = node ? static_cast<Camera*>(node->GetObject(kClassCamera)) : nullptr;
  // Template 0 cannot be linked, even when it exists.
  if (!camera || id == 0 || !templates.count(id)) {
    Complain("e3_scene cannot link template %d to %s", id, camera ? "a camera" : "no camera");
    return false;
  }
  camera->linkedTemplate = id;
  return true;
}

// Null means template 0, as in Record, but an id of 0 or 255 is refused here. Also answers false
// when there was nothing to erase.
bool Scene::DeleteTemplate(const unsigned char* id) {
  // A template that nothing was recorded into never came to be, and need not be deleted.
  return id && (*id == 0 || *id > kLastTemplate) ? false : templates.erase(id ? *id : 0) != 0;
}

// Lists the nodes that the template shows, in the order of the flat list. An unknown template
// gives an empty list, not null.
e3_COLLECTION* Scene::GetTemplateNodes(unsigned char id) {
  std::vector<void*> shown;
  const auto found = templates.find(id);
  if (found == templates.end()) return new NodeList(shown);
  for (e3_NODE* node : allNodes) {
    const Template::State* state = found->second.Find(static_cast<Node&>(*node));
    if (state && state->shown) shown.push_back(node);
  }
  return new NodeList(shown);
}

}  // namespace headless
