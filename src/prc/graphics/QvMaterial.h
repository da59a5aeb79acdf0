#pragma once

#include <cstddef>

#include "foundation/QvArrays.h"
#include "prc/model/QvPRCBase.h"

class QvMaterialGeneric;

/// The look of a surface: plain colours (QvMaterialGeneric), or a picture laid over such a material
/// (QvTextureApplication).  Whoever asks for the colours needs not know which it is.
class QvMaterial : public QvKind<QvMaterial, QvPRCBase, kTypeMaterial> {
 public:
  bool IsTexture() const { return GetType() == kTypeTextureApplication; }

  // Red, green and blue.  False, with `rgb` unchanged, when the material has no such colour.
  bool Ambient(float* rgb) const;
  bool Diffuse(float* rgb) const;
  bool Emissive(float* rgb) const;
  bool Specular(float* rgb) const;
  float Shininess() const;
  // From 0, invisible, to 1.
  float AmbientAlpha() const;
  float DiffuseAlpha() const;
  float EmissiveAlpha() const;
  float SpecularAlpha() const;
  /// The diffuse colour in the session's table, or -1.
  int ColorIndex() const;

  // See QvSessionTable.
  virtual bool EqualData(const QvMaterial& other) const = 0;
  virtual std::size_t DataHash() const = 0;
  virtual QvMaterial* Clone() const = 0;

  /// Name and identifiers count, too.
  bool operator==(const QvMaterial& other) const {
    return QvPRCBase::operator==(other) && EqualData(other);
  }
  bool operator!=(const QvMaterial& other) const { return !(*this == other); }

 private:
  /// Where the colours are: here, or in the material beneath a texture; null for nowhere.
  virtual const QvMaterialGeneric* Colors() const = 0;
};
