/*
 * Packs a style's colour or material, line pattern, width, transparency and rendering flags into a
 * few members, and resolves the indexes among them through the tables of the current session. The
 * session must exist before a colour, material or pattern is looked up, and before the constructor
 * that takes dashes runs; the plain setters don't touch it. The free functions at the end lead
 * from a style number in a record to an index in the session, and from there to a transparency.
 */
#include "prc/graphics/QvCategory1LineStyle.h"

#include <algorithm>

#include "prc/graphics/QvDataHash.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterial.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

QvCategory1LineStyle::QvCategory1LineStyle(int index, bool isMaterial,
                                           const QvTArray<float>& dashes, float width,
                                           unsigned char transparency, bool transparencyDefined)
    : m_width(width), m_transparency(transparency) {
  isMaterial ? SetLineMaterialIndex(index) : SetLineColorIndex(index);
  SetLinePatternIndex(thepStepSession->LinePatterns().Insert(new QvLinePattern(dashes),
                                                             /*fileStructure=*/nullptr));
  // Sets the bit directly: SetTransparency would mark a value such as 102 as defined even when the
  // caller says that it is not.
  SetTransparencyDefined(transparencyDefined);
}

int QvCategory1LineStyle::LineColorIndex() const {
  if (!IsMaterial()) return m_color;
  const QvPtr<QvMaterial> material = Material();
  // A material index outside the session's table ends as -1, the same answer as for a style
  // without colour.
  return material ? material->ColorIndex() : -1;
}

QvRgbColor QvCategory1LineStyle::RgbColor() const {
  return thepStepSession->RgbColors().Color(LineColorIndex());
}

QvPtr<QvMaterial> QvCategory1LineStyle::Material() const {
  const QvMaterials& materials = thepStepSession->Materials();
  const int index = LineMaterialIndex();
  return materials.ValidIndex(index) ? materials.Value(index) : nullptr;
}

const QvLinePattern& QvCategory1LineStyle::LinePattern() const {
  return *thepStepSession->LinePatterns().Value(LinePatternIndex());
}

unsigned int QvCategory1LineStyle::PredefinedLinePattern() const {
  // A standard index passes unchanged and a larger one becomes kStandardPatternCount. A style
  // dashed by a drawing gives 0, because LinePatternIndex does.
  return std::min(LinePatternIndex(), kStandardPatternCount);
}

void QvCategory1LineStyle::SetTransparency(unsigned char transparency) {
  m_transparency = transparency;
  // 255 leaves the bit as it was: going from 102 back to 255 keeps the transparency defined.
  if (transparency != 255) SetTransparencyDefined(true);
}

void QvCategory1LineStyle::SetTransparencyDefined(bool defined) {
  // Only the top bit may change here, as the pattern's index and the drawing flag share the word.
  m_pattern = defined ? m_pattern | kTransparencyDefined : m_pattern & ~kTransparencyDefined;
}

void QvCategory1LineStyle::SetRenderingFlags(const QvCategory1LineStyle& other) {
  std::copy(std::begin(other.m_flags), std::end(other.m_flags), m_flags);
}

QvTArray<float> QvCategory1LineStyle::LinePatternFromOldType(int type) {
  // From 1 on they stand in the order of the standard patterns; 9 is one of them again.
  using Lengths = QvTArray<float> (*)();
  static constexpr Lengths kOldTypes[] = {Undefined, Solid,  OldDotted, OldDashed, DotDash,
                                          Phantom,   Dotted, Dashed,    Chain,     Phantom};
  return type >= 0 && type <= 9 ? kOldTypes[type]() : Undefined();
}

int QvCategory1LineStyle::IgesColor() const {
  // The test comes first because RgbColor gives black for a missing colour, and black has an IGES
  // number of its own, 1.
  return LineColorIndex() == -1 ? 0 : RgbColor().IgesValue();
}

int QvCategory1LineStyle::IgesPattern() const {
  const QvTArray<float>& lengths = LinePattern().LengthsStartingStroke();
  if (lengths == Solid()) return 1;
  if (lengths == Dashed()) return 2;
  if (lengths == Phantom()) return 3;
  if (lengths == DotDash()) return 4;
  return lengths == Dotted() ? 5 : 0;
}

bool QvCategory1LineStyle::EqualData(const QvCategory1LineStyle& other) const {
  // A style equals itself even if its width is NaN, which the comparison of members would deny.
  return &other == this ||
         (m_width == other.m_width && m_pattern == other.m_pattern && m_color == other.m_color &&
          m_transparency == other.m_transparency &&
          std::equal(std::begin(m_flags), std::end(m_flags), other.m_flags));
}

std::size_t QvCategory1LineStyle::DataHash() const {
  // Must cover no member that EqualData ignores, or equal styles could get different hashes.
  return QvDataHash(this, m_width, m_pattern, m_color, m_transparency, m_flags[0], m_flags[1],
                    m_flags[2]);
}

// A byte that is there only when the bit before it says so.
static int stReadOptionalByte(QvDeserialization& reader, bool& present, unsigned char& byte) {
  unsigned int value = 0;
  if (!reader.Read(present)) return 0;
  // An absent byte leaves the old value in place: in a new style the transparency stays 255 and
  // the flags stay 0.
  if (!present) return 1;
  if (!reader.get_bits(8, &value)) return reader.Fail();
  byte = static_cast<unsigned char>(value);
  return 1;
}

int QvCategory1LineStyle::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  double width = 0;
  if (!reader->Read(width)) return 0;
  m_width = static_cast<float>(width);

  // Both indexes count from 1; 0 is none.
  bool isVPicture = false, isMaterial = false;
  unsigned int pattern = 0, color = 0;
  if (!reader->Read(isVPicture, pattern)) return 0;
  // Tested before isVPicture, so that a missing pattern is not flagged as a drawing. The marker is
  // 0x3FFFFFFF, since index 0 would mean the solid pattern.
  if (pattern == 0) SetLinePatternIndex(kNoPatternOfFile);
  else if (isVPicture) SetVPictureLinePatternIndex(pattern - 1);
  else SetLinePatternIndex(pattern - 1);
  if (!reader->Read(isMaterial, color)) return 0;
  // For 0 the unsigned subtraction wraps to 0xFFFFFFFF, which becomes -1, the value that both
  // setters take for none.
  const int index = static_cast<int>(color - 1);
  isMaterial ? SetLineMaterialIndex(index) : SetLineColorIndex(index);

  bool present = false;
  if (!stReadOptionalByte(*reader, present, m_transparency)) return 0;
  // Whether the byte was present decides, not its value: a file may define a transparency of 255.
  SetTransparencyDefined(present);
  // Records up to version 7030 end without flag bytes; reading them there would consume bits of
  // whatever follows.
  if (reader->FileVersion() > 7030) {
    for (unsigned char& flags : m_flags) {
      if (!stReadOptionalByte(*reader, present, flags)) return 0;
    }
  }
  return reader->CheckSchemaForNewData(kPrcStyle) ? 1 : reader->Fail();
}

int DeserializeLineAttr(QvDeserialization* reader, unsigned short& style) {
  unsigned int number = 0;
  if (!reader->Read(number)) return 0;
  // The number is consumed even without a helper, so the reader stays in step with the record.
  style = reader->Helper() ? reader->Helper()->GetLineStyleFromIndex(number) : 0xFFFF;
  return 1;
}

bool GetOldTransparencyFromLineAttr(unsigned short style, unsigned char& transparency) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  transparency = 255;
  if (!styles.ValidIndex(style)) return false;
  // A style with an undefined transparency still hands over its stored byte; only the result tells
  // the difference.
  transparency = styles.Value(style)->Transparency();
  return styles.Value(style)->TransparencyDefined();
}
