/*
 * Answers for the colours of any material by asking Colors() for the plain material that holds
 * them. Where that is null, the colour getters return false and the others fall back to shininess
 * 0, alpha 1 and index -1.
 */
#include "prc/graphics/QvMaterial.h"

#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/model/QvStepSession.h"

static bool stGetColor(int index, float* rgb) {
  const QvRgbColors& colors = thepStepSession->RgbColors();
  // Tested before anything is written, so that a refused index leaves `rgb` as the caller had it.
  if (!colors.ValidColorIndex(index)) return false;
  const QvRgbColor color = colors.Color(index);
  rgb[0] = color.Red();
  rgb[1] = color.Green();
  rgb[2] = color.Blue();
  return true;
}

bool QvMaterial::Ambient(float* rgb) const {
  return Colors() && stGetColor(Colors()->AmbientIndex(), rgb);
}
bool QvMaterial::Diffuse(float* rgb) const {
  return Colors() && stGetColor(Colors()->DiffuseIndex(), rgb);
}
bool QvMaterial::Emissive(float* rgb) const {
  return Colors() && stGetColor(Colors()->EmissiveIndex(), rgb);
}
bool QvMaterial::Specular(float* rgb) const {
  return Colors() && stGetColor(Colors()->SpecularIndex(), rgb);
}
float QvMaterial::Shininess() const { return Colors() ? Colors()->Shininess() : 0; }
// Handed on without a look at the table, so an index given here may still be refused by Diffuse().
int QvMaterial::ColorIndex() const { return Colors() ? Colors()->DiffuseIndex() : -1; }
float QvMaterial::AmbientAlpha() const { return Colors() ? Colors()->AmbientAlpha() : 1; }
float QvMaterial::DiffuseAlpha() const { return Colors() ? Colors()->DiffuseAlpha() : 1; }
float QvMaterial::EmissiveAlpha() const { return Colors() ? Colors()->EmissiveAlpha() : 1; }
float QvMaterial::SpecularAlpha() const { return Colors() ? Colors()->SpecularAlpha() : 1; }
