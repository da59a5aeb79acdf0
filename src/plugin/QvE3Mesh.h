#pragma once

#include <map>
#include <utility>
#include <vector>

#include "foundation/QvPtr.h"
#include "geometry/core/QvgAdditionalData.h"
#include "plugin/FaceLooks.h"
#include "plugin/SceneMeshes.h"

class QvBaseTessData;

/// The meshes of an item: one for each way it looks in the scene, shared by all nodes where it
/// looks so.  The item carries them.
class QvE3Mesh : public QvgAdditionalData {
 public:
  static constexpr unsigned int kIdentifier = 10402;

  QvE3Mesh() : QvgAdditionalData(kIdentifier, /*copied=*/false, /*serialized=*/false) {}
  QvE3Mesh* Clone() const override { return new QvE3Mesh; }

  /// That of the item; whoever asks first makes it.
  static QvE3Mesh& Of(QvRepresentationItem& item);

  /// Whether both sides of the faces show; and the materials of the faces, or that of lines and
  /// points.
  using Look = std::pair<bool, FaceLooks::Materials>;
  std::map<Look, HostPtr<e3_MESH>> meshes;

  /// What was made of the item's exact geometry; null for an item that has a stored tessellation.
  QvPtr<QvBaseTessData> computed;
  bool isEndless = false;  // that is a plane or a line, of which only a piece was made

  std::vector<FaceLooks::Style> faceStyles;
  bool hasFindings = false;
  MeshFindings findings;  // the same wherever the item stands
  bool toleranceHasUnit = false;  // the one in `findings` counts in units of the occurrence
};
