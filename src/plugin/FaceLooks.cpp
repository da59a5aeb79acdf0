#include "plugin/FaceLooks.h"

#include <set>

#include "plugin/SceneMaterials.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvCascadedAttributes.h"
#include "prc/model/QvSource.h"
#include "tessellation/data/Qv3DTessData.h"

std::vector<FaceLooks::Style> FaceLooks::StylesOf(const Qv3DTessData& tessellation) {
  std::set<Style> styles;
  for (const QvFaceTessData& face : tessellation.FaceTessData()) {
    const QvTArray<unsigned short>& lineStyles = face.EntitiesInitialLineAttr();
    for (const unsigned short lineStyle : lineStyles) styles.emplace(lineStyle, face.Behaviour());
    // Faces may have no style, or fewer than entities.
    if (lineStyles.GetSize() != 1) styles.emplace(QvGraphics::kNone, face.Behaviour());
  }
  return {styles.begin(), styles.end()};
}

static FaceLook stLook(const FaceLooks::Style& style, const QvCascadedAttributes& above) {
  QvSource source;
  source.Graphics().SetInitialLineAttr(style.first);
  source.Graphics().SetBehaviour(style.second);
  QvCascadedAttributes attributes;
  attributes.PushSource(&source, above);

  FaceLook look;
  look.material = getMaterial(attributes.Style());
  const QvPtr<QvMaterial> material = attributes.Style().Material();
  if (const auto* texture = QvCast<QvTextureApplication>(material)) {
    look.uvCoordinates = texture->UVCoordinatesIndex();
    look.hidesVertexColours =
        !texture->TextureDefinition().TextureApplyingMode(QvTextureDefinition::kVertexColor);
  }
  return look;
}

FaceLooks::FaceLooks(const std::vector<Style>& styles, const QvCascadedAttributes& attributes) {
  for (const Style& style : styles) m_looks.emplace(style, stLook(style, attributes));
}

std::vector<e3_MATERIAL*> FaceLooks::Materials() const {
  std::vector<e3_MATERIAL*> materials;
  for (const auto& [style, look] : m_looks) materials.push_back(look.material);
  return materials;
}
