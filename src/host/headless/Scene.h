/// The host's scene.  It keeps everything that a plug-in gives it, and computes boxes, matrices
/// and templates truly, so that what it prints is what the plug-in did.
#pragma once

#include <map>
#include <vector>

#include "host/headless/Node.h"
#include "host/headless/Template.h"
#include "host/interface/e3_SCENE.h"

namespace headless {

class Scene : public Object<e3_SCENE, kClassScene> {
 public:
  Scene();
  ~Scene() override;

  bool GetBoundingBox(plain::BOX3D& box, const plain::MATRIX3D& matrix, int, int mode) override;
  e3_NODE* CreateNode(int, int, const char* type) override;
  bool RemoveNode(e3_NODE* node) override;
  e3_GENERIC* CreateObject(const char* type) override;
  e3_MATERIAL* CreateMaterial(int) override;
  void BeforeWalk(int) override {}
  void AfterWalk(int) override {}
  void ReportError(int code) override { errors.push_back(code); }

  bool RestoreTemplate(unsigned char id) override;
  bool NewTemplate(unsigned char& id, unsigned char source) override;
  bool LinkTemplate(unsigned char id, e3_NODE* camera) override;
  bool DeleteTemplate(const unsigned char* id) override;
  e3_COLLECTION* GetTemplateNodes(unsigned char id) override;

  // For the nodes.
  void Link(Node& node, Node* parent);   // last under the parent, or at the root
  void Unlink(Node& node);
  bool Record(const Node& node, unsigned char* id);

  Node* FirstNode() const { return static_cast<Node*>(firstNode); }

  std::vector<int> errors;
  std::map<int, Template> templates;

 private:
  bool NewNumber(unsigned char& id) const;
  void UpdateLists();

  Node* lastNode = nullptr;   // at the root
  int nodesMade = 0;
  std::vector<e3_NODE*> allNodes;
  std::vector<e3_MATERIAL*> allMaterials;
};

}  // namespace headless
