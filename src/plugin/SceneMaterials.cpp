#include "plugin/SceneMaterials.h"

#include "plugin/SceneNodes.h"
#include "plugin/TextureMaps.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvMaterial.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvUniqueNameForPdf.h"

// Gives the host's material the colours that `source` has; false when it has none.
static bool stSetColors(e3_MATERIAL& material, const QvMaterial& source) {
  const struct {
    bool (QvMaterial::*get)(float* rgb) const;
    int parameter;
  } colors[] = {{&QvMaterial::Ambient, kParamAmbient},
                {&QvMaterial::Diffuse, kParamDiffuse},
                {&QvMaterial::Emissive, kParamEmission},
                {&QvMaterial::Specular, kParamSpecular}};
  bool any = false;
  for (const auto& color : colors) {
    float rgb[3];
    if (!(source.*color.get)(rgb)) continue;
    material.SetParam(color.parameter, e3_Address(rgb), kValueHost);
    any = true;
  }
  return any;
}

static void stCreateMaterial(const QvCategory1LineStyle& style, const wchar_t* name) {
  e3_MATERIAL& material = *getScene()->CreateMaterial(0);
  material.SetName(name);

  bool hasColor = false;
  if (const QvPtr<QvMaterial> source = style.Material()) {
    hasColor = stSetColors(material, *source);
    const float shininess = source->Shininess();
    material.SetParam(kParamGlossiness, e3_Address(&shininess), kValueFloat);
    if (const auto* texture = QvCast<QvTextureApplication>(source)) SetMaps(material, *texture);
  }
  // What has no look gets a material without colours, so that the viewer chooses them.
  if (!hasColor && style.LineColorIndex() != -1) {
    const QvRgbColor color = style.RgbColor();
    const float rgb[3] = {color.Red(), color.Green(), color.Blue()};
    material.SetParam(kParamDiffuse, e3_Address(rgb), kValueHost);
  }
  if (style.TransparencyDefined()) {
    const float alpha = style.Transparency() / 255.0f;
    material.SetParam(kParamAlpha, e3_Address(&alpha), kValueFloat);
  }
  material.SetParam(kParamUnlit, style.NoLight(), kValueHost);
}

// What the file calls a style, without the identifier that the reader appends to the name of every
// style that has one.
static QvString stOwnName(const QvCategory1LineStyles& styles, unsigned int index) {
  // Where several file structures have the style, their names are not used.
  const auto& names = styles.BaseValue(index).SortedValues();
  if (names.size() != 1) return QvString(styles.Value(index)->NameVal());
  const QvString name(names[0].NameVal());
  QvSArray<QvUniqueIdForPdf> ids;
  QvString ownName;
  // "Blue.00" may be all the file's own.
  const bool hasIdentifier = QvUniqueNameForPdf::RetrieveIdsFromUniqueName(name, ids, &ownName) &&
                             ids[0].Type() == kPrcStyle &&
                             ids[0].SerializationUUID() == names[0].UUID();
  return hasIdentifier ? ownName : name;
}

static void stCreateMaterial(unsigned int index) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  QvString name = stOwnName(styles, index);
  if (name.IsEmpty()) name.Format(L"PRCColor#%d", index);
  stCreateMaterial(*styles.Value(index), name);
}

void CreateMaterials() {
  for (unsigned int i = 0; i < thepStepSession->LineStyles().Size(); ++i) stCreateMaterial(i);
}

e3_MATERIAL* getMaterial(int index) {
  const e3_LIST<e3_MATERIAL>& materials = getScene()->materials;
  return index >= 0 && index < materials.count ? materials.items[index] : nullptr;
}

e3_MATERIAL* getMaterial(const QvCategory1LineStyle& style) {
  QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  unsigned int index = styles.Index(style);
  if (index == styles.Size()) {
    styles.Insert(new QvCategory1LineStyle(style), nullptr);
    stCreateMaterial(index);
  }
  return getMaterial(static_cast<int>(index) + 1);
}
