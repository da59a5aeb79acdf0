#pragma once

#include "prc/model/QvFileStructureSection.h"
#include "tessellation/data/QvGraphicParameters.h"

/// What the entities of a file structure share: the tessellation settings, fonts, colours,
/// pictures, textures, materials, patterns, styles and coordinate systems.  They go into the
/// session's tables; the helper keeps the way from the file's own numbers to the session's.
class QvFileStructureGlobals
    : public QvKind<QvFileStructureGlobals, QvFileStructureSection, kTypeFileStructureGlobals,
                    kPrcFileStructureGlobals> {
 public:
  using QvKind::QvKind;

  /// How finely the file wants its shapes cut; what it leaves open is the default.
  const QvGraphicParameters& GraphicParameters() const { return m_graphicParameters; }
  QvGraphicParameters& GraphicParameters() { return m_graphicParameters; }

  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvGraphicParameters m_graphicParameters;
};
