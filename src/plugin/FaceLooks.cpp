/*
 * Works out how faces look from their own style and what is handed down to their item. StylesOf()
 * reduces the faces to their distinct styles, and the constructor resolves each of these once,
 * then the single faces that are given another style here. Callers ask Given() first and fall back
 * on Of() when it is null.
 */
#include "plugin/FaceLooks.h"

#include <set>

#include "plugin/SceneMaterials.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvCascadedAttributes.h"
#include "prc/model/QvSource.h"
#include "prc/model/QvStepEntityReference.h"
#include "tessellation/data/Qv3DTessData.h"

std::vector<FaceLooks::Style> FaceLooks::StylesOf(const Qv3DTessData& tessellation) {
  std::set<Style> styles;
  for (const QvFaceTessData& face : tessellation.FaceTessData()) {
    const QvTArray<unsigned short>& lineStyles = face.EntitiesInitialLineAttr();
    // Line styles 3, 3 and 5 on a face of behaviour 1 give (3, 1) and (5, 1), and also (kNone, 1),
    // as the count is not one.
    for (const unsigned short lineStyle : lineStyles) styles.emplace(lineStyle, face.Behaviour());
    // Faces may have no style, or fewer than entities.
    if (lineStyles.GetSize() != 1) styles.emplace(QvGraphics::kNone, face.Behaviour());
  }
  return {styles.begin(), styles.end()};
}

static FaceLook stLook(const QvSource* source, const QvCascadedAttributes& above) {
  QvCascadedAttributes attributes;
  attributes.PushSource(source, above);

  FaceLook look;
  look.material = getMaterial(attributes.Style());
  const QvPtr<QvMaterial> material = attributes.Style().Material();
  if (const auto* texture = QvCast<QvTextureApplication>(material)) {
    look.isTextured = true;
    look.uvCoordinates = texture->UVCoordinatesIndex();
    look.hidesVertexColors =
        !texture->TextureDefinition().TextureApplyingMode(QvTextureDefinition::kVertexColor);
  }
  return look;
}

FaceLooks::FaceLooks(const std::vector<Style>& styles, const QvgCountedObject* body,
                     const QvCascadedAttributes& attributes) {
  // Of() does not check its search, so `styles` must hold every style that it will be asked for.
  for (const Style& style : styles) {
    QvSource source;
    source.Graphics().SetInitialLineAttr(style.first);
    source.Graphics().SetBehaviour(style.second);
    m_looks.emplace(style, stLook(&source, attributes));
  }
  const QvEntityReferences* const references = attributes.StepEntityReferences();
  if (!references) return;
  for (const auto& [face, reference] : references->FindFaces(body)) {
    // The reference's source takes the place of the face's own style, but still mixes with the
    // same attributes from above.
    m_given.emplace(face, stLook(reference->Source(), attributes));
  }
}

const FaceLook* FaceLooks::Given(unsigned int face) const {
  const auto found = m_given.find(face);
  // Points into the map, so it is valid only as long as this object.
  return found == m_given.end() ? nullptr : &found->second;
}

FaceLooks::Materials FaceLooks::GetMaterials() const {
  Materials materials;
  // The map runs in the order of its keys, so lists made from the same styles can be compared
  // place by place.
  for (const auto& [style, look] : m_looks) materials.first.push_back(look.material);
  for (const auto& [face, look] : m_given) materials.second.emplace(face, look.material);
  return materials;
}
