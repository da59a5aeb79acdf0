/*
 * Creates nodes in the scene held by one static pointer, so initScene must supply a scene before a
 * box is asked for or a node is made. A node for an entity is created, attached, named, linked to
 * its entity, then given its kind and metadata by setAttribOnNode. Nodes without an entity derive
 * their names from their parents instead. Names, metadata and limits on name length go through a
 * global helper when there is one.
 */
#include "plugin/SceneNodes.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cwchar>

#include "foundation/QvMatrix.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "prc/model/QvStep.h"

static e3_SCENE* s_scene = nullptr;

void initScene(e3_SCENE* scene) { s_scene = scene; }
e3_SCENE* getScene() { return s_scene; }

BOX3D getSceneBoundingBox() {
  BOX3D box;
  s_scene->GetBoundingBox(box, MATRIX3D(), 0, kBoxShown);
  return box;
}

unsigned int GetExtendedStyle(e3_GENERIC& object) {
  return static_cast<unsigned int>(object.GetParam(kParamExtendedStyle, 0, kValueHost));
}

void gSetExtendedStyle(e3_GENERIC& object, unsigned int bits, bool replace) {
  // Kinds are numbers within kNodeKindMask, not single flags, so merging two gives a third:
  // 0x00100000 | 0x00200000 is 0x00300000, a curve.
  if (!replace) bits |= GetExtendedStyle(object);
  object.SetParam(kParamExtendedStyle, e3_Address(&bits), kValueHost);
}

void setName(e3_NODE& node, const wchar_t* name) {
  // True only if the sole point comes first: ".12" becomes "node.12", while "a.12", ".a.12", "abc"
  // and an empty name stay as they are.
  const bool beginsWithLastPoint = std::wcsrchr(name, L'.') == name;
  node.SetName(beginsWithLastPoint ? (L"node" + QvString(name)).val() : name);
}

void setUniqueNodeName(e3_NODE& node, const wchar_t* name) {
  setName(node, name);
  node.uniqueName = true;
}

e3_NODE* gCreateChildWithUniqueID(e3_NODE* parent, const QvStep& entity,
                                  const QvNuvoCascadedAttributes& attributes) {
  e3_NODE* node = s_scene->CreateNode(0, 0, nullptr);
  if (parent) parent->AddChild(node);
  if (!attributes.UniqueName().IsEmpty()) setName(*node, attributes.UniqueName());
  node->uniqueName = true;
  node->SetParam(kParamEntity, e3_Address(&entity), kValueInt);
  setAttribOnNode(*node, entity);
  return node;
}

e3_NODE* gCreateSignedChildWithUniqueID(e3_NODE* parent, const QvStep& entity,
                                        const QvNuvoCascadedAttributes& attributes,
                                        unsigned int bits) {
  e3_NODE* node = gCreateChildWithUniqueID(parent, entity, attributes);
  gSetExtendedStyle(*node, bits);
  return node;
}

std::wstring_view NameForNode(const wchar_t* name) {
  if (!name) return {};
  auto* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  // The view owns no characters, so it must not outlive the text it refers to.
  return helper ? helper->names.Use(name) : name;
}

std::wstring NameOf(e3_GENERIC& object) {
  wchar_t nothing;
  // The one-character buffer serves only to learn the length; the helper may then lower it, which
  // cuts the copy below.
  std::size_t length = object.GetName(&nothing, 1);
  auto* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  if (helper) length = helper->names.Take(length);
  std::wstring name(length, L'\0');
  object.GetName(name.data(), static_cast<int>(length) + 1);
  return name;
}

e3_NODE* gCreateSignedUIChildWithUniqueID(e3_NODE& parent, unsigned int bits, const wchar_t* name) {
  e3_NODE* node = s_scene->CreateNode(0, 0, nullptr);
  gSetExtendedStyle(*node, bits);
  parent.AddChild(node);
  std::wstring fullName = NameOf(parent);
  if (fullName.empty()) {
    fullName = name;
  } else {
    // Without a point rfind gives npos, which min turns into the end: "Wheel.7" with "Bolt" gives
    // "Wheel.Bolt.7", and "Wheel" gives "Wheel.Bolt".
    fullName.insert(std::min(fullName.rfind(L'.'), fullName.size()), std::wstring(L".") + name);
  }
  setUniqueNodeName(*node, fullName.c_str());
  return node;
}

MATRIX3D MatrixToE3Matrix(const QvMatrix& matrix) {
  const MATRIX3D placed(matrix, 16);
  for (const auto& row : placed.m) {
    for (const double number : row) {
      // The negated test also catches NaN, for which every ordered comparison is false; one such
      // number discards the whole matrix.
      if (!(std::abs(number) <= FLT_MAX)) return MATRIX3D();
    }
  }
  return placed;
}

// 0 for entities that are no items and no occurrences.
static unsigned int stKindOfNode(const QvPRCAllBase& entity) {
  switch (entity.GetType()) {
    case kTypeProductOccurence: return kNodeOfEntity | kNodeProductOccurence;
    case kTypeBrepModel: return kNodeOfEntity | kNodeBrepModel;
    case kTypeCurve: return kNodeOfEntity | kNodeCurve;
    case kTypeDirection: return kNodeOfEntity | kNodeDirection;
    case kTypePlane: return kNodeOfEntity | kNodePlane;
    case kTypePointSet: return kNodeOfEntity | kNodePointSet;
    case kTypePolyBrepModel: return kNodeOfEntity | kNodePolyBrepModel;
    case kTypePolyWire: return kNodeOfEntity | kNodePolyWire;
    case kTypeSet: return kNodeOfEntity | kNodeSet;
    case kTypeCoordinateSystem: return kNodeOfEntity | kNodeCoordinateSystem;
    default: return 0;
  }
}

bool setAttribOnNode(e3_NODE& node, const QvPRCAllBase& entity) {
  // An entity of kind 0 leaves the style untouched, yet its metadata is still written.
  if (const unsigned int kind = stKindOfNode(entity)) gSetExtendedStyle(node, kind);
  auto* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  return helper ? helper->metadata.Write(node, entity) : MetadataWriter().Write(node, entity);
}
