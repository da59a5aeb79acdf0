#pragma once

#include "prc/graphics/QvMaterial.h"
#include "prc/graphics/QvRgbColor.h"

/// Four colours, each an index into the session's table or -1 for none, each with its alpha; and
/// how sharply the surface shines.
class QvMaterialGeneric
    : public QvKind<QvMaterialGeneric, QvMaterial, kTypeMaterialGeneric, kPrcMaterial> {
 public:
  QvMaterialGeneric() = default;
  QvMaterialGeneric(int ambient, int diffuse, int emissive, int specular, float shininess,
                    float ambientAlpha, float diffuseAlpha, float emissiveAlpha,
                    float specularAlpha)
      : m_colors{ambient, diffuse, emissive, specular},
        m_shininess(shininess),
        m_alphas{ambientAlpha, diffuseAlpha, emissiveAlpha, specularAlpha} {}
  /// The colours go into the session's table.
  void Set(const QvRgbColor& ambient, const QvRgbColor& diffuse, const QvRgbColor& emissive,
           const QvRgbColor& specular, float shininess, float ambientAlpha, float diffuseAlpha,
           float emissiveAlpha, float specularAlpha);

  int AmbientIndex() const { return m_colors[0]; }
  int DiffuseIndex() const { return m_colors[1]; }
  int EmissiveIndex() const { return m_colors[2]; }
  int SpecularIndex() const { return m_colors[3]; }
  float Shininess() const { return m_shininess; }
  float AmbientAlpha() const { return m_alphas[0]; }
  float DiffuseAlpha() const { return m_alphas[1]; }
  float EmissiveAlpha() const { return m_alphas[2]; }
  float SpecularAlpha() const { return m_alphas[3]; }

  /// Replaces each colour index by the entry of `newIndexes` there, or by -1 outside of it.
  void UpdateColorIndexes(const QvTArray<int>& newIndexes);

  // See QvMaterial.
  bool EqualData(const QvMaterial& other) const override;
  std::size_t DataHash() const override;
  QvMaterialGeneric* Clone() const override { return new QvMaterialGeneric(*this); }
  /// The colour indexes are then those of the file structure.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  const QvMaterialGeneric* Colors() const override { return this; }

  int m_colors[4] = {-1, -1, -1, -1};
  float m_shininess = 0;
  float m_alphas[4] = {1, 1, 1, 1};
};
