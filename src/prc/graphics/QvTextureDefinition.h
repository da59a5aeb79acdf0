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

/// What a texture definition holds.
struct QvTextureContent {
  int picture = -1;  // in the session's table; -1 for none
  unsigned char dimension = 2;
  QvMappingType mapping;
  unsigned int attributes = 0x0001;     // the channels that the picture feeds: diffuse
  QvTArray<double> intensities;         // for each of them, how strongly
  QvTArray<unsigned char> components;   // and which of the picture's colours feed it
  int function = 0;
  double blendColor[4] = {};            // for kBlend
  int blendFactors[4] = {};             // source and destination of the colour, then of the alpha
  unsigned char applyingMode = 0;
  int alphaTest = 0;                    // for kAlphaTest
  double alphaReference = 0;
  int wrapping[3] = {1, 1, 1};          // kRepeat
  std::optional<QvTextureTransformation> transformation;
};

/// How a picture is laid on a surface: which channels of the material it feeds, how it mixes with
/// their colours, what happens at its border, and how its coordinates are moved.
class QvTextureDefinition : public QvKind<QvTextureDefinition, QvPRCBase, kTypeTextureDefinition,
                                          kPrcTextureDefinition> {
 public:
  QvTextureDefinition() = default;
  explicit QvTextureDefinition(const QvTextureContent& content) : m(content) {}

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
  enum ETextureApplyingMode : unsigned char {
    kLighting = 0x01,
    kAlphaTest = 0x02,
    kVertexColor = 0x04
  };

  /// All that the definition holds.
  const QvTextureContent& Content() const { return m; }
  /// An empty one when the definition has none.
  const QvPicture& GetPictureConst() const;

  /// Whether the picture feeds any of these channels.
  bool HasMappingAttribute(unsigned int attributes) const {
    return (m.attributes & attributes) != 0;
  }
  unsigned int HowManyMappingAttributes() const;
  /// How strongly the picture feeds one channel, and with which of its colours, as bits: 1 and 15,
  /// all four, where the definition doesn't say.
  double MappingAttributeIntensity(EMappingAttribute attribute) const;
  unsigned char MappingAttributeComponents(EMappingAttribute attribute) const;
  /// How strongly, for each channel that it feeds; may be empty.
  const QvTArray<double>& MappingAttributesIntensities() const { return m.intensities; }

  int TextureFunction() const { return m.function; }
  int TextureWrappingModeS() const { return m.wrapping[0]; }
  int TextureWrappingModeT() const { return m.wrapping[1]; }
  /// Whether any of these modes is set.
  bool TextureApplyingMode(unsigned char modes) const { return (m.applyingMode & modes) != 0; }
  /// Null for none.
  const QvTextureTransformation* TextureTransformation() const {
    return m.transformation ? &*m.transformation : nullptr;
  }

  // See QvSessionTable.  The third wrapping mode doesn't count.
  bool EqualData(const QvTextureDefinition& other) const;
  std::size_t DataHash() const;

  /// Name and identifiers count, too.
  bool operator==(const QvTextureDefinition& other) const {
    return QvPRCBase::operator==(other) && EqualData(other);
  }
  bool operator!=(const QvTextureDefinition& other) const { return !(*this == other); }

  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  template <class Value>
  Value OfChannel(EMappingAttribute attribute, const QvTArray<Value>& values, Value unsaid) const;
  int ReadAttributes(QvDeserialization* reader);
  int ReadBlending(QvDeserialization* reader);
  int ReadAlphaTest(QvDeserialization* reader);
  int ReadTransformation(QvDeserialization* reader);

  QvTextureContent m;
};
