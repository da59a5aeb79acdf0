#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "prc/graphics/QvMaterial.h"

class QvTextureDefinition;
struct QvTextureContent;

/// A texture over a material.  Further textures may lie over the same surface: each application
/// names the next one.
class QvTextureApplication : public QvKind<QvTextureApplication, QvMaterial,
                                           kTypeTextureApplication, kPrcTextureApplication> {
 public:
  /// -1 when there is no such material or definition in the session's tables.
  static enum_QvStatus Create(int material, int definition, int uvCoordinates,
                              QvPtr<QvTextureApplication>& texture);
  /// With a definition of its own, which goes into the session's table.
  static QvPtr<QvTextureApplication> Create(int material, const QvTextureContent& content);

  /// The texture of a line style in the session's table; null for none.
  static QvPtr<QvTextureApplication> OfLineStyle(int style);

  /// Which of the mesh's sets of texture coordinates the texture uses; -1 for none.
  int UVCoordinatesIndex() const { return m_uvCoordinates; }

  // Indexes into the session's materials, -1 for none.  From a file they are those of the file
  // structure, until the reader of its globals sets them.
  int MaterialIndex() const { return m_material; }
  void SetMaterialIndex(int index) { m_material = index; }
  int NextTextureIndex() const { return m_next; }
  void SetNextTextureIndex(int index) { m_next = index; }

  /// A default one, without a picture, when the application has none.
  const QvTextureDefinition& TextureDefinition() const;

  // See QvMaterial.
  bool EqualData(const QvMaterial& other) const override;
  std::size_t DataHash() const override;
  QvTextureApplication* Clone() const override { return new QvTextureApplication(*this); }
  int Deserialize2(QvDeserialization* reader) override;

 private:
  const QvMaterialGeneric* Colors() const override;

  int m_uvCoordinates = -1;
  int m_material = -1;
  int m_definition = -1;
  int m_next = -1;
};
