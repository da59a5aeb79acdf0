#pragma once

#include <cstddef>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/graphics/QvRgbColor.h"
#include "prc/model/QvPRCBase.h"

class QvLinePattern;
class QvMaterial;

/// How entities are drawn: a colour or a material, a width, a line pattern and a transparency.
/// All of them are indexes into the session's tables.
///
///     const QvCategory1LineStyle& style = *thepStepSession->LineStyles().Value(index);
///     if (style.IsMaterial()) Use(*style.Material());
class QvCategory1LineStyle
    : public QvKind<QvCategory1LineStyle, QvPRCBase, kTypeCategory1LineStyle, kPrcStyle> {
 public:
  QvCategory1LineStyle() = default;
  /// `dashes` go to the session's line patterns.  The transparency counts only when it is defined.
  QvCategory1LineStyle(int index, bool isMaterial, const QvTArray<float>& dashes, float width,
                       unsigned char transparency, bool transparencyDefined);

  // -1 stands for no colour and no material.
  void SetLineColorIndex(int index) { m_color = index < 0 ? -1 : index; }
  void SetLineMaterialIndex(int index) { m_color = index == -1 ? -1 : index | kMaterial; }
  bool IsMaterial() const { return m_color != -1 && (m_color & kMaterial) != 0; }
  int LineMaterialIndex() const { return IsMaterial() ? m_color & ~kMaterial : -1; }
  /// Of a material, that of its diffuse colour.
  int LineColorIndex() const;
  QvRgbColor RgbColor() const;           // black without a colour
  QvPtr<QvMaterial> Material() const;    // null without one

  /// The colour or the material in one word, to be handed from style to style.
  int LineColorValue() const { return m_color; }
  void SetLineColorValue(int value) { m_color = value; }

  /// Lines are dashed by a line pattern, or by copies of a small drawing: then the line pattern is
  /// 0, the solid one.
  void SetLinePatternIndex(unsigned int index) { SetPattern(index & ~kVPicture); }
  void SetVPictureLinePatternIndex(unsigned int index) { SetPattern(index | kVPicture); }
  bool IsLinePatternVPicture() const { return (m_pattern & kVPicture) != 0; }
  unsigned int LinePatternIndex() const { return IsLinePatternVPicture() ? 0 : PatternIndex(); }
  unsigned int VPictureLinePatternIndex() const {
    return IsLinePatternVPicture() ? PatternIndex() : 0;
  }
  const QvLinePattern& LinePattern() const;
  /// The number of a standard pattern, or 10 for one of a file.
  unsigned int PredefinedLinePattern() const;

  float LineWidth() const { return m_width; }
  void SetLineWidth(float width) { m_width = width; }

  /// From 0, invisible, to 255.
  unsigned char Transparency() const { return m_transparency; }
  void SetTransparency(unsigned char transparency);  // any but 255 becomes a defined one
  bool TransparencyDefined() const { return (m_pattern & kTransparencyDefined) != 0; }
  void SetTransparencyDefined(bool defined);

  bool SpecialCulling() const { return (m_flags[0] & kSpecialCulling) != 0; }
  void SetSpecialCulling(bool value) { SetFlag(kSpecialCulling, value); }
  bool FrontCulling() const { return (m_flags[0] & kFrontCulling) != 0; }
  void SetFrontCulling(bool value) { SetFlag(kFrontCulling, value); }
  bool BackCulling() const { return (m_flags[0] & kBackCulling) != 0; }
  void SetBackCulling(bool value) { SetFlag(kBackCulling, value); }
  bool NoLight() const { return (m_flags[0] & kNoLight) != 0; }
  void SetNoLight(bool value) { SetFlag(kNoLight, value); }
  /// Takes over culling and light.
  void SetRenderingFlags(const QvCategory1LineStyle& other);

  /// The lengths that old files name by a number.
  static QvTArray<float> LinePatternFromOldType(int type);

  // What the style is called in IGES files: 0 for no colour, and for a pattern that they lack.
  int IgesColor() const;
  int IgesPattern() const;
  int IgesWidth() const { return static_cast<int>(m_width) * 100; }

  // See QvSessionTable.
  bool EqualData(const QvCategory1LineStyle& other) const;
  std::size_t DataHash() const;

  /// Name and identifiers count, too.
  bool operator==(const QvCategory1LineStyle& other) const {
    return QvPRCBase::operator==(other) && EqualData(other);
  }
  bool operator!=(const QvCategory1LineStyle& other) const { return !(*this == other); }

  /// See QvPRCAllBase.  The indexes are then those of the file structure, and the reader of its
  /// globals turns them into the session's.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  static constexpr int kMaterial = static_cast<int>(0x80000000);
  // In front of the pattern's index stand two flags.
  static constexpr unsigned int kTransparencyDefined = 0x80000000;
  static constexpr unsigned int kVPicture = 0x40000000;
  // A style that was read without a pattern: beyond the end of any list.
  static constexpr unsigned int kNoPatternOfFile = kVPicture - 1;
  enum : unsigned char {
    kSpecialCulling = 0x01,
    kFrontCulling = 0x02,
    kBackCulling = 0x04,
    kNoLight = 0x08
  };
  void SetFlag(unsigned char flag, bool value) {
    m_flags[0] = static_cast<unsigned char>(value ? m_flags[0] | flag : m_flags[0] & ~flag);
  }
  unsigned int PatternIndex() const { return m_pattern & ~(kTransparencyDefined | kVPicture); }
  void SetPattern(unsigned int word) {
    m_pattern = (m_pattern & kTransparencyDefined) | (word & ~kTransparencyDefined);
  }

  float m_width = 0.1f;
  unsigned int m_pattern = 0;
  int m_color = -1;
  unsigned char m_transparency = 255;
  unsigned char m_flags[3] = {};  // nobody knows the meaning of the last two
};

/// Reads the number by which a record of a file names a style, and gives its index in the session;
/// 0xFFFF for none.
int DeserializeLineAttr(QvDeserialization* reader, unsigned short& style);

/// Whether a style of the session defines a transparency.  `transparency` is then its own; 255
/// without a style.
bool GetOldTransparencyFromLineAttr(unsigned short style, unsigned char& transparency);
