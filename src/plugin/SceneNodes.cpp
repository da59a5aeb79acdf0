#include "plugin/SceneNodes.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>
#include <cwchar>
#include <string>

#include "foundation/QvMatrix.h"
#include "foundation/QvPlainNumbers.h"
#include "foundation/QvUnicode.h"
#include "host/scene/GetMeta.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"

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
  if (!replace) bits |= GetExtendedStyle(object);
  object.SetParam(kParamExtendedStyle, e3_Address(&bits), kValueHost);
}

void setName(e3_NODE& node, const wchar_t* name) {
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

std::wstring NameOf(e3_GENERIC& object) {
  wchar_t nothing;
  std::wstring name(object.GetName(&nothing, 1), L'\0');
  object.GetName(name.data(), static_cast<int>(name.size()) + 1);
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
    fullName.insert(std::min(fullName.rfind(L'.'), fullName.size()), std::wstring(L".") + name);
  }
  setUniqueNodeName(*node, fullName.c_str());
  return node;
}

MATRIX3D MatrixToE3Matrix(const QvMatrix& matrix) {
  const MATRIX3D placed(matrix, 16);
  for (const auto& row : placed.m) {
    for (const double number : row) {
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

template <class Number>
static std::string stFormat(const char* format, Number value) {
  char text[32];
  std::snprintf(text, sizeof text, format, value);
  return text;
}

static std::string stValueText(const QvSingleModellerAttribute& attribute) {
  switch (attribute.AttributeType()) {
    case kAttributeInteger: return stFormat("%d", attribute.Integer());
    case kAttributeReal: {
      const QvPlainNumbers plainNumbers;
      return stFormat("%g", attribute.Real());
    }
    case kAttributeTime: {
      QvString text;
      QvStringFromTimeT(attribute.Time(), text);
      return QvToUTF8(text);
    }
    case kAttributeText: return attribute.Text() ? attribute.Text() : "";
    case kAttributeNone: break;
  }
  return "";
}

static bool stBeginsWith(const QvString& text, const wchar_t* start) {
  return std::wcsncmp(text.val(), start, std::wcslen(start)) == 0;
}

// Where the part lies on the earth: texts that the host reads itself.  False when it refuses one.
static bool stSetProjection(e3_NODE& node, int parameter, const QvModellerAttribute& attribute) {
  bool accepted = true;
  for (const QvSingleModellerAttribute& entry : attribute.SingleModellerAttributes()) {
    if (entry.AttributeType() != kAttributeText) continue;
    const std::string text = stValueText(entry);
    if (text.empty()) continue;
    const plain::TextBlock block = {text.size() + 1, text.c_str()};
    accepted &= node.SetParam(parameter, e3_Address(&block), kValueBlob) != 0;
  }
  return accepted;
}

// The host takes "#10-32 thread" and all that begins like it for the number 10, unless a space
// stands before it.
static std::string stKey(const QvString& title) {
  const std::string key = QvToUTF8(title);
  const bool looksLikeNumber = key[0] == '#' && key[1] >= '0' && key[1] <= '9';
  return looksLikeNumber ? " " + key : key;
}

static void stWriteMetadata(e3_NODE& node, e3_var& basic, const QvModellerAttribute& attribute) {
  if (basic.Type() != kVarObject) basic = GetMeta(&node, "Basic", /*add=*/1);
  if (basic.Type() != kVarObject) return;
  const std::string title = stKey(attribute.GetAttributeTitle());
  auto* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  for (const QvSingleModellerAttribute& entry : attribute.SingleModellerAttributes()) {
    const QvString entryTitle = entry.GetAttributeTitle();
    const std::string key = entryTitle.IsEmpty() ? title : title + "/" + QvToUTF8(entryTitle);
    e3_var& value = *basic.At(key.c_str());
    const bool isNew = value.Type() == kVarVoid;
    const std::string text = stValueText(entry);
    constexpr std::size_t kUsualLength = 100;  // a long text counts as several
    const std::size_t entries = 1 + (key.size() + text.size()) / kUsualLength;
    if (helper) {
      helper->metadataEntries += isNew;
      // An occurrence writes those of its part once more.
      helper->metadataToWrite.Spend(isNew ? kWorkForMetadataEntry * entries : entries);
    }
    value = text.c_str();
  }
}

// Those of the part come first, so that the occurrence's own win.  The merged list alone would lose
// entries: it has one attribute of each title, and another may hold other entries under that title.
static void stAttributesOf(const QvProductOccurence& occurence,
                           QvSArray<QvModellerAttribute>& attributes) {
  const QvPtr<QvPartDefinition>& part = occurence.Part();
  const QvArrayOfModellerAttributes* ofPart = part ? part->GetModellerAttributes() : nullptr;
  if (ofPart) attributes = ofPart->ModellerAttributes();
  QvSArray<QvModellerAttribute> merged;
  occurence.CopyModellerAttributes(merged, /*merge=*/true);
  attributes.Append(merged);
}

bool setAttribOnNode(e3_NODE& node, const QvPRCAllBase& entity) {
  if (const unsigned int kind = stKindOfNode(entity)) gSetExtendedStyle(node, kind);
  const auto* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  if (helper && helper->metadataToWrite.left == 0) return true;

  QvSArray<QvModellerAttribute> attributes;
  if (const auto* occurence = QvCast<QvProductOccurence>(&entity)) {
    stAttributesOf(*occurence, attributes);
  } else if (const QvArrayOfModellerAttributes* own = entity.GetModellerAttributes()) {
    attributes = own->ModellerAttributes();
  }

  bool accepted = true;
  e3_var basic;
  for (const QvModellerAttribute& attribute : attributes) {
    const QvString title = attribute.GetAttributeTitle();
    if (title.IsEmpty()) continue;
    if (stBeginsWith(title, L"__PRC_RESERVED_ATTRIBUTE_GeoRefProj")) {
      accepted &= stSetProjection(node, kParamGeoReferenceProjection, attribute);
    } else if (stBeginsWith(title, L"__PRC_RESERVED_ATTRIBUTE_GeoMasterProj")) {
      accepted &= stSetProjection(node, kParamGeoMasterProjection, attribute);
    } else if (!stBeginsWith(title, L"__PRC_RESERVED_ATTRIBUTE") &&
               !stBeginsWith(title, L"__PRC_EXTERNAL_ATTRIBUTE")) {
      stWriteMetadata(node, basic, attribute);
    }
  }
  return accepted;
}
