#pragma once

#include <map>
#include <vector>

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvString.h"
#include "foundation/QvgVector.h"
#include "tessellation/data/QvBaseTessData.h"

class QvFontKey;
class QvRgbColor;

/// What an entry of a markup's drawing does: the upper bits of its code word.
enum EMarkupTessEntry : unsigned int {
  kMarkupPolyLine = 0,
  kMarkupPattern = 0x04000000,
  kMarkupPicture = 0x04200000,
  kMarkupTriangles = 0x04400000,
  kMarkupQuads = 0x04600000,
  kMarkupSymbol = 0x05200000,
  kMarkupCylinder = 0x05400000,
  kMarkupColor = 0x05600000,
  kMarkupLineStipple = 0x05800000,
  kMarkupFont = 0x05A00000,
  kMarkupText = 0x05C00000,
  kMarkupPoints = 0x05E00000,
  kMarkupPolygon = 0x06000000,
  kMarkupLineWidth = 0x06200000,
  // These enclose other entries, between a begin and an end: what is placed by a matrix, faces the
  // viewer, lies in the frame of the screen, and has a fixed size on it.
  kMarkupFaceView = 0x04C00000,
  kMarkupFrameDraw = 0x04E00000,
  kMarkupFixedSize = 0x05000000,
  kMarkupMatrix = 0x08000000,
};
/// The parts of a code word: the kind of entry, unless it is a matrix, and the number of its words.
constexpr unsigned int kMarkupKind = 0x07E00000;
constexpr unsigned int kMarkupWordCount = 0x000FFFFF;

inline bool QvIsMarkupBlock(unsigned int entry) {
  return entry == kMarkupFaceView || entry == kMarkupFrameDraw || entry == kMarkupFixedSize ||
         entry == kMarkupMatrix;
}

/// A colour as drawings have it: red in the lowest byte, then green and blue.
unsigned int QvPackColor(const QvRgbColor& color);

/// The drawing of a markup: a list of entries that say what to draw.  Each is a code word, the
/// number of coordinates that it takes, and as many further words as the low 20 bits of the code
/// word say.  The coordinates of the entries follow one another in Coords().
///
/// QvTessDataIteratorMarkup walks the entries, and QvMarkupTessBuilder adds some.
class QvMarkupTessData
    : public QvKind<QvMarkupTessData, QvBaseTessData, kTypeMarkupTessData, kPrcTessMarkup> {
 public:
  QvTArray<unsigned int>& SizeWire() { return m_codes; }
  const QvTArray<unsigned int>& SizeWire() const { return m_codes; }
  QvSArray<QvString>& Texts() { return m_texts; }
  const QvSArray<QvString>& Texts() const { return m_texts; }
  const QvString& Label() const { return m_label; }
  void SetLabel(const QvString& label) { m_label = label; }

  /// How the drawing behaves in the viewer.
  unsigned char Behaviour() const { return m_behaviour; }
  bool Hide() const { return HasBehaviour(0x01); }
  void SetHide(bool value) { SetBehaviour(0x01, value); }
  bool DrawFrame() const { return HasBehaviour(0x02); }
  void SetDrawFrame(bool value) { SetBehaviour(0x02, value); }
  bool NotModifiable() const { return HasBehaviour(0x04); }
  void SetNotModifiable(bool value) { SetBehaviour(0x04, value); }
  bool IsZoomable() const { return HasBehaviour(0x08); }
  void SetZoomable(bool value) { SetBehaviour(0x08, value); }
  bool IsOnTop() const { return HasBehaviour(0x10); }
  void SetOnTop(bool value) { SetBehaviour(0x10, value); }
  bool IsFlipable() const { return HasBehaviour(0x20); }
  void SetFlipable(bool value) { SetBehaviour(0x20, value); }

  /// Where the drawing is attached, and how far from there it lies on the screen: as somebody has
  /// set it, which `isSet` tells.
  const QvgVector3d& AttachPoint(bool* isSet = nullptr) const {
    if (isSet) *isSet = m_hasAttachPoint;
    return m_attachPoint;
  }
  void SetAttachPoint(const QvgVector3d& point) {
    m_attachPoint = point;
    m_hasAttachPoint = true;
  }
  const QvgVector2d& OffsetAttachPoint2d() const { return m_attachOffset; }
  void SetOffsetAttachPoint2d(const QvgVector2d& offset) { m_attachOffset = offset; }
  /// The same as the drawing itself tells it: the point from which its first part in the frame of
  /// the screen is drawn; false for none.
  bool GetAttachPoint(QvgVector3d& point) const;

  /// Leaves nothing to draw.  The label, the behaviour and the point of attachment stay.
  void ReSet();

  /// Empties a drawing whose entries reach beyond its words, coordinates or texts, and makes the
  /// start of each block tell where the block ends.
  void CheckConsistencyAtReading();

  /// See QvBaseTessData.  The box grows by that of the lines, points and faces, without the texts.
  /// They are measured where they are stored: neither `matrix` nor the matrices of blocks act.
  enum_QvStatus EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const override;
  /// The box grows by that of the texts, as large as their fonts make them, where the matrices of
  /// blocks put them.  Texts outside of such blocks don't count.
  enum_QvStatus EvaluateTextBox(QvgBoundingBox& box) const;

  /// The first font that is not one of symbols, or else the last one of these, and the colour that
  /// is set before it; false without a font.
  bool GetInfoFont(QvFontKey& font, QvRgbColor& color) const;
  /// The same in words; the style is made of EFontAttributes.
  bool GetInfoFont(QvString& family, unsigned short& size, char& style, QvRgbColor& color) const;

  // The drawing's styles, colours, fonts and patterns, which the file numbers by itself, become
  // those of the session.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  bool HasBehaviour(unsigned char bit) const { return (m_behaviour & bit) != 0; }
  void SetBehaviour(unsigned char bit, bool value) {
    m_behaviour = value ? m_behaviour | bit : m_behaviour & ~bit;
  }
  int ReadCodes(QvDeserialization* reader);

  QvTArray<unsigned int> m_codes;
  QvSArray<QvString> m_texts;
  QvString m_label;
  unsigned char m_behaviour = 0;
  bool m_hasAttachPoint = false;
  QvgVector3d m_attachPoint;
  QvgVector2d m_attachOffset;
};

/// The blocks of a drawing whose end is still to come.
class QvMarkupTessBlocks {
 public:
  /// A block starts at a code word and a coordinate.
  void Begin(unsigned int kind, unsigned int word, unsigned int coord);
  /// The last one of this kind ends at a code word and a coordinate of `drawing`: its start learns
  /// how far that is.
  void End(QvMarkupTessData& drawing, unsigned int kind, unsigned int word, unsigned int coord);

 private:
  struct Block {
    unsigned int word;
    unsigned int coord;
  };
  std::map<unsigned int, std::vector<Block>> m_open;  // by kind
};
