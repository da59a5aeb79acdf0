#pragma once

#include <cstddef>
#include <optional>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/graphics/QvTextureTransformation.h"
#include "prc/model/QvPRCBase.h"

class QvCartesianTransformation3d;
class QvPicture;

/// How the texture coordinates of a surface come about.
struct QvMappingType {
  enum EType { kUnknown, kStored, kParametric, kOperator };
  enum EOperator { kNoOperator, kPlanar, kCylindrical, kSpherical, kCubical };

  int type = kUnknown;
  int mappingOperator = kNoOperator;               // a projection, placed by `transfo`
  QvPtr<QvCartesianTransformation3d> transfo;

  bool operator==(const QvMappingType& other) const;
  int Deserialize(QvDeserialization* reader);
};

/// How a picture is laid on a surface: which channels of the material it feeds, how it mixes with
/// their colours, what happens at its border, and how its coordinates are moved.
class QvTextureDefinition : public QvKind<QvTextureDefinition, QvPRCBase, kTypeTextureDefinition,
                                          kPrcTextureDefinition> {
 public:
  /// The channels, as bits.
  enum EMappingAttribute : unsigned int {
    kDiffuse = 0x0001,
    kBump = 0x0002,
    kOpacity = 0x0004,
    kSphericalReflection = 0x0008,
    kCubicalReflection = 0x0010,
    kRefraction = 0x0020,
    kSpecular = 0x0040,
    kAmbient = 0x0080,
    kEmission = 0x0100
  };
  enum ETextureFunction { kUnknownFunction, kModulate, kReplace, kBlend, kDecal };
  enum ETextureWrappingMode {
    kUnknownMode,
    kRepeat,
    kClampToBorder,
    kClamp,
    kClampToEdge,
    kMirroredRepeat
  };
  enum ETextureApplyingMode : unsigned char { kLighting = 0x01, kAlphaTest = 0x02, kVertexColor = 0x04 };

  /// An empty one when the definition has none.
  const QvPicture& GetPictureConst() const;

  /// Whether the picture feeds any of these channels.
  bool HasMappingAttribute(unsigned int attributes) const { return (m_attributes & attributes) != 0; }
  /// How strongly, for each channel that it feeds; may be empty.
  const QvTArray<double>& MappingAttributesIntensities() const { return m_intensities; }

  int TextureFunction() const { return m_function; }
  int TextureWrappingModeS() const { return m_wrapping[0]; }
  int TextureWrappingModeT() const { return m_wrapping[1]; }
  /// Whether any of these modes is set.
  bool TextureApplyingMode(unsigned char modes) const { return (m_applyingMode & modes) != 0; }
  /// Null for none.
  const QvTextureTransformation* TextureTransformation() const {
    return m_transformation ? &*m_transformation : nullptr;
  }

  // See QvSessionTable.  The third wrapping mode doesn't count.
  bool EqualData(const QvTextureDefinition& other) const;
  std::size_t DataHash() const;

  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  int ReadAttributes(QvDeserialization* reader);
  int ReadBlending(QvDeserialization* reader);
  int ReadAlphaTest(QvDeserialization* reader);
  int ReadTransformation(QvDeserialization* reader);

  int m_picture = -1;
  unsigned char m_dimension = 2;
  QvMappingType m_mapping;
  unsigned int m_attributes = kDiffuse;
  QvTArray<double> m_intensities;
  QvTArray<unsigned char> m_components;  // for each channel the picture's colours that feed it
  int m_function = kUnknownFunction;
  double m_blendColor[4] = {};  // for kBlend
  int m_blendFactors[4] = {};   // source and destination of the colour, then of the alpha
  unsigned char m_applyingMode = 0;
  int m_alphaTest = 0;          // for kAlphaTest
  double m_alphaReference = 0;
  int m_wrapping[3] = {kRepeat, kRepeat, kRepeat};
  std::optional<QvTextureTransformation> m_transformation;
};
