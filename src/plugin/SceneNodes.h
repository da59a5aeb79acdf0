/// Makes the nodes of the scene that an import fills, names them, and ties them to the entities
/// that they show.
#pragma once

#include <string>
#include <string_view>

#include "host/interface/e3_SCENE.h"
#include "host/scene/MATRIX3D.h"

class QvMatrix;
class QvNuvoCascadedAttributes;
class QvPRCAllBase;
class QvStep;

/// The scene of the current import; null between two imports.
void initScene(e3_SCENE* scene);
e3_SCENE* getScene();
/// The box of all that is shown.
BOX3D getSceneBoundingBox();

/// Bits of a node's extended style.  Those of its kind count through the kinds of entities.
enum EExtendedStyle : unsigned int {
  kNodeOfEntity = 0x20000000,
  kNodeKindMask = 0x00F00000,
  kNodeProductOccurence = 0x00100000,
  kNodeBrepModel = 0x00200000,
  kNodeCurve = 0x00300000,
  kNodeDirection = 0x00400000,
  kNodePlane = 0x00500000,
  kNodePointSet = 0x00600000,
  kNodePolyBrepModel = 0x00700000,
  kNodePolyWire = 0x00800000,
  kNodeSet = 0x00900000,
  kNodeCoordinateSystem = 0x00A00000,

  // What the file has for the entity.
  kNodeHasStatistics = 0x80000000,
  kNodeGeometry = 0x01000000,
  kNodeGeometryCompressed = 0x02000000,
  kNodeTessellation = 0x04000000,
  kNodeTessellationCompressed = 0x08000000,
  kNodeTessellationComputed = 0x40000000,

  // Notes and views, with the groups in which they stand.
  kNodeOfMarkup = 0x10000000,
  kNodeDatum = 0x20,
  kNodeRoughness = 0x40,
  kNodeTolerance = 0x80,
  kNodeDimension = 0x100,
  kNodeText = 0x200,
  kNodeOtherMarkup = 0x400,
  kNodeView = 0x1800,
  kNodeAnnotationView = 0x81800,
  kNodeMarkupGroup = 0x2000,
  kNodeViewGroup = 0x10000,
  kNodeAnnotationViewGroup = 0x20000,
  // How notes show.
  kNodePartOfMarkup = 0x1000,
  kNodeFacesViewer = 0x8,
  kNodeKeepsSize = 0x10,  // on the screen, and faces the viewer
  kNodeOnTop = 0x4000,  // of all that stands before it

  kSceneHasViews = 0x8000,            // of the scene
  kSceneHasAnnotationViews = 0x40000  // of the scene, too
};
unsigned int GetExtendedStyle(e3_GENERIC& object);
/// Adds bits to the extended style, or replaces it.
void gSetExtendedStyle(e3_GENERIC& object, unsigned int bits, bool replace = false);

/// What a further node may have of a name of the file, and of that of another node: all but for a
/// file whose names take too much; see NodeNames.h.
std::wstring_view NameForNode(const wchar_t* name);
std::wstring NameOf(e3_GENERIC& object);

/// The host tells nodes by what stands before the last point of their names, so a name that
/// begins with its last point is given something there.
void setName(e3_NODE& node, const wchar_t* name);
/// The same for a name that must stay.
void setUniqueNodeName(e3_NODE& node, const wchar_t* name);

/// A new node below `parent`, or at the root, for an entity, with the name that the attributes
/// have for it.
e3_NODE* gCreateChildWithUniqueID(e3_NODE* parent, const QvStep& entity,
                                  const QvNuvoCascadedAttributes& attributes);
/// The same with more bits in its extended style.
e3_NODE* gCreateSignedChildWithUniqueID(e3_NODE* parent, const QvStep& entity,
                                        const QvNuvoCascadedAttributes& attributes,
                                        unsigned int bits);
/// A new node below `parent` that stands for no entity.  Its name is made of the parent's and its
/// own, and ends with the parent's identifier.
e3_NODE* gCreateSignedUIChildWithUniqueID(e3_NODE& parent, unsigned int bits, const wchar_t* name);

/// Marks the node with the kind of its entity, and copies the entity's attributes to the node's
/// metadata.  False when the host refused any of them.
bool setAttribOnNode(e3_NODE& node, const QvPRCAllBase& entity);

/// Both matrices hold the same sixteen numbers in the same order.  A damaged one, whose numbers
/// lead out of every view, becomes that of no movement.
MATRIX3D MatrixToE3Matrix(const QvMatrix& matrix);
