#pragma once

#include "foundation/QvString.h"
#include "host/interface/e3_MESH.h"
#include "plugin/HostPtr.h"
#include "text/QvFontKey.h"

class QvMarkupEnvironment;

/// Draws texts as flat triangles that no light changes.
class QvTextTessellationBuilder {
 public:
  /// In the colour of the environment, placed by its matrix.  Null when there is nothing to see.
  /// A note joins all its texts at once (MergeE3Mesh).
  static HostPtr<e3_MESH> stDrawText(const QvMarkupEnvironment& environment, const QvFontKey& key,
                                     const QvFontBox& box, const QvString& text);
};
