/*
 * Reads the drawing of a markup, brings it into the form that the session uses, and answers
 * questions about it. Reading replaces numbers from the file's tables by values of the session,
 * which makes some entries longer. A walk over the entries then corrects the lengths of blocks, or
 * empties a drawing that does not hold together. The questions about texts walk the entries in
 * order and remember what earlier ones set, since a font or a matrix acts on the texts after it.
 */
#include "tessellation/data/QvMarkupTessData.h"

#include <cstdint>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "text/QvFontKey.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"

// Symbols, colors, styles of lines and fonts are numbers in the file's own tables.
static bool stIsTranslated(unsigned int kind) {
  return kind == kMarkupSymbol || kind == kMarkupColor || kind == kMarkupLineStipple ||
         kind == kMarkupFont;
}

// They have one or two words.  More are allowed and stay 0, though nobody stores them, so that a
// few bytes could ask for any amount of them: a drawing may have as many as one entry can announce.
constexpr unsigned int kMostIdleWords = kMarkupWordCount;

// The reads follow the order of the file. The check comes last because it compares the entries
// with the texts and coordinates. A drawing that it empties still counts as read: the answer is 1.
int QvMarkupTessData::Deserialize2(QvDeserialization* reader) {
  if (!QvBaseTessData::Deserialize2(reader)) return 0;
  if (!ReadCodes(reader)) return 0;
  const auto readText = [&] {
    QvString text;
    if (!reader->get_string(text)) return 0;
    m_texts.Add(text);
    return 1;
  };
  if (!reader->ReadList(readText) || !reader->get_string(m_label)) return reader->Fail();
  char behaviour = 0;
  if (!reader->Read(behaviour)) return 0;
  m_behaviour = static_cast<unsigned char>(behaviour);
  if (!reader->CheckSchemaForNewData(kPrcTessMarkup)) return reader->Fail();
  CheckConsistencyAtReading();
  return 1;
}

// A channel from 0 to 1 as a byte; a tie goes up.
static unsigned int stByte(float channel) {
  // Written as a negation so that NaN gives 0 too and does not reach the cast. Below, 0.5 becomes
  // 127.5 + 0.5 = 128.
  if (!(channel > 0.0f)) return 0;
  return channel < 1.0f ? static_cast<unsigned int>(channel * 255.0 + 0.5) : 255;
}

unsigned int QvPackColor(const QvRgbColor& color) {
  return stByte(color.Red()) | stByte(color.Green()) << 8 | stByte(color.Blue()) << 16;
}

// Reads the word behind a code word of one of the four kinds, and adds what it is in memory.
// `words` is the entry's number of words.
static int stReadWords(QvDeserialization* reader, unsigned int kind, unsigned int& words,
                       QvTArray<unsigned int>& codes) {
  // `words` comes in as the file counts them and goes out as memory does. A symbol or a style
  // swaps one word for one. A colour becomes its packed value and its index, and a font its family
  // and its packed key, so these two kinds add one.
  QvDeserializationHelper* const helper = reader->Helper();
  if (kind == kMarkupSymbol) {
    int pattern = 0;
    if (!reader->get_integer(&pattern)) return 0;
    codes.Add(helper->GraphicsMaps().GetPatternToSet(pattern));
    return 1;
  }
  if (kind == kMarkupLineStipple && words == 0) return 1;  // the end of a style
  unsigned int number = 0;
  if (!reader->get_unsigned_integer(&number)) return 0;
  if (kind == kMarkupLineStipple) {
    codes.Add(helper->GetLineStyleFromIndex(number));
    return 1;
  }
  if (kind == kMarkupFont) {
    // Fonts count from 1 in the file; 0 would wrap around in the subtraction below.
    if (number == 0) return 0;
    const QvFontKey font = helper->MarkupHelper().GetFontKey(number - 1);
    codes.Add(font.FontFamilyIndex());
    codes.Add(font.Packed());
  } else {
    const QvTArray<int>& colors = helper->NewColorIndex();
    // A colour's number is its place in the table, counted from 0, so the size itself is already
    // too large.
    if (number >= colors.GetSize()) return 0;
    const int color = colors.begin()[number];
    codes.Add(QvPackColor(thepStepSession->RgbColors().Color(color)));  // black for none
    codes.Add(colors.begin()[number]);
  }
  ++words;  // one was read, and there are two
  return 1;
}

// `count` is in words of the file, while the loop measures its progress in words of memory. So
// `end` moves on by each word that an entry gains, and has 64 bits so that a large count cannot
// wrap. The record must have no codes at the start, as their number is compared with `end`.
int QvMarkupTessData::ReadCodes(QvDeserialization* reader) {
  unsigned int count = 0;
  if (!reader->Read(count)) return 0;
  unsigned int idleWords = 0;
  for (std::uint64_t end = count; m_codes.GetSize() < end;) {
    unsigned int code = 0;
    if (!reader->Read(code)) return 0;
    const unsigned int start = m_codes.Add(code);
    const unsigned int kind = code & kMarkupKind;
    if (!stIsTranslated(kind)) continue;

    unsigned int coordinates = 0;
    if (!reader->Read(coordinates)) return 0;
    m_codes.Add(coordinates);
    const unsigned int stored = code & kMarkupWordCount;
    // A colour stored as 0x05600001, 0, 0 becomes 0x05600002, 0, packed value, index: `words` goes
    // from 1 to 2, `end` from 3 to 4, and `next` is 0 + 2 + 2 = 4.
    unsigned int words = stored;
    if (!stReadWords(reader, kind, words, m_codes)) return reader->Fail();
    m_codes.begin()[start] += words - stored;
    end += words - stored;
    const unsigned int next = start + 2 + words;
    // Must come before the filling below: a huge length in an entry with a small `count` fails
    // here without taking memory.
    if (m_codes.GetSize() > end || next > end) return reader->Fail();
    // A colour that claims 20 words has 21 in memory. Two of them are there, so 19 are idle. The
    // sum runs over the whole drawing, not over one entry.
    if (next > m_codes.GetSize()) idleWords += next - m_codes.GetSize();
    if (idleWords > kMostIdleWords) return reader->Fail();
    while (m_codes.GetSize() < next) m_codes.Add(0);
    // Cuts what was added beyond the entry's own number of words: a symbol that claims none has
    // still had one read.
    m_codes.SetSize(static_cast<int>(next));
  }
  return 1;
}

// Blocks are closed while the walk goes on. That does not disturb it, since only the start of a
// block is rewritten, which lies behind, and no word moves.
void QvMarkupTessData::CheckConsistencyAtReading() {
  QvMarkupTessBlocks blocks;
  QvTessDataIteratorMarkup entry(*this);
  bool isConsistent = true;
  while (isConsistent && entry.Next()) {
    const unsigned int kind = entry.Kind();
    if (kind == kMarkupText) {
      // The size of a text's box is read from its place on.
      isConsistent = entry.WordCount() > 0 && entry.Word(0) < m_texts.GetSize() &&
                     Coords().GetSize() - entry.CoordPlace() >= 2;
    } else if (!QvIsMarkupBlock(kind)) {
      continue;
    } else if (entry.IsBegin()) {
      blocks.Begin(kind, entry.WordPlace(), entry.CoordPlace());
    } else {
      blocks.End(*this, kind, entry.WordPlace(), entry.CoordPlace());
    }
  }
  // A walk that stopped before the last word counts as inconsistent too. Texts and label stay, but
  // without codes nothing refers to them.
  if (isConsistent && entry.IsAtEnd()) return;
  m_codes = {};
  Coords() = {};
}

void QvMarkupTessData::ReSet() {
  m_codes.ReSet();
  m_texts.ReSet();
  Coords().ReSet();
}

void QvMarkupTessBlocks::Begin(unsigned int kind, unsigned int word, unsigned int coord) {
  m_open[kind].push_back({word, coord});
}

void QvMarkupTessBlocks::End(QvMarkupTessData& drawing, unsigned int kind, unsigned int word,
                             unsigned int coord) {
  std::vector<Block>& open = m_open[kind];
  // An end without a start is passed over. A start without an end keeps the length that it has.
  if (open.empty()) return;
  const Block begin = open.back();
  open.pop_back();
  // Counts from the code word of the start to that of the end, so the start's own two words are
  // included: a block from word 6 to word 19 gets 13. A length that needs more than 20 bits would
  // spill into the kind, so the start then stays as it was.
  const unsigned int length = word - begin.word;
  if (length > kMarkupWordCount) return;
  unsigned int* const codes = drawing.SizeWire().begin() + begin.word;
  codes[0] = (codes[0] & ~kMarkupWordCount) | length;
  codes[1] = coord - begin.coord;
}

bool QvMarkupTessData::GetAttachPoint(QvgVector3d& point) const {
  QvTessDataIteratorMarkup entry(*this);
  while (entry.Next()) {
    if (entry.Kind() != kMarkupFrameDraw || !entry.IsBegin()) continue;
    point = entry.Point(0);
    return true;
  }
  return false;
}

// The box is extended, not begun anew: if it was valid before, a drawing with codes and
// coordinates gives kStatusOk even when no entry adds a point.
enum_QvStatus QvMarkupTessData::EvaluateBox(QvgBoundingBox& box, const QvMatrix*) const {
  if (Coords().GetSize() == 0 || m_codes.GetSize() == 0) return kStatusSevere;
  QvTessDataIteratorMarkup entry(*this);
  while (entry.Next()) {
    const unsigned int kind = entry.Kind();
    if (kind != kMarkupPolyLine && kind != kMarkupTriangles && kind != kMarkupPoints &&
        kind != kMarkupPolygon) {
      continue;
    }
    for (unsigned int i = 0; i < entry.PointCount(); ++i) box.Set(entry.Point(i), /*extend=*/true);
  }
  return box.IsValid() ? kStatusOk : kStatusSevere;
}

// Each text is laid from the origin to its width and height, so of several in one block the
// largest width and the largest height count. The end of the block places the two corners and
// starts afresh. With a shift by (10, 0, 5), a text 20 wide and 4 high gives the corners (10, 0,
// 5) and (30, 4, 5).
enum_QvStatus QvMarkupTessData::EvaluateTextBox(QvgBoundingBox& box) const {
  if (Coords().GetSize() == 0 || m_codes.GetSize() == 0) return kStatusSevere;
  QvFontKey font;
  QvMatrix place;
  unsigned int openPlaces = 0;
  QvgBoundingBox texts;  // before they are placed
  QvTessDataIteratorMarkup entry(*this);
  while (entry.Next()) {
    if (entry.Kind() == kMarkupFont) {
      font = QvFontKey(entry.Word(0), entry.Word(1));
    } else if (entry.Kind() == kMarkupText && openPlaces > 0 && entry.Word(0) < m_texts.GetSize()) {
      const QvFontBox text = font.GetTextBox(m_texts[entry.Word(0)]);
      texts.Set({0, 0, 0}, /*extend=*/true);
      texts.Set({text.width, text.height, 0}, /*extend=*/true);
    } else if (entry.Kind() == kMarkupMatrix && entry.IsBegin()) {
      ++openPlaces;
      place = entry.Matrix();
    } else if (entry.Kind() == kMarkupMatrix && openPlaces > 0) {
      --openPlaces;
      if (texts.IsValid()) {
        box.Set(place * texts.Min(), /*extend=*/true);
        box.Set(place * texts.Max(), /*extend=*/true);
      }
      texts = {};
    }
  }
  return box.IsValid() ? kStatusOk : kStatusSevere;
}

bool QvMarkupTessData::GetInfoFont(QvFontKey& font, QvRgbColor& color) const {
  if (Coords().GetSize() == 0) return false;
  bool isFound = false;
  QvRgbColor current;
  QvTessDataIteratorMarkup entry(*this);
  while (entry.Next()) {
    if (entry.Kind() == kMarkupColor) {
      // Takes apart what QvPackColor made: a byte of 51 becomes 0.2. The colour is only remembered
      // here, and handed out with the next font.
      const unsigned int packed = entry.Word(0);
      const auto channel = [packed](int shift) { return (packed >> shift & 0xFF) / 255.0f; };
      current = QvRgbColor(channel(0), channel(8), channel(16));
    }
    if (entry.Kind() != kMarkupFont) continue;
    font = QvFontKey(entry.Word(0), entry.Word(1));
    color = current;
    isFound = true;
    if (!font.IsLUMEXSymbols()) break;
  }
  return isFound;
}

bool QvMarkupTessData::GetInfoFont(QvString& family, unsigned short& size, char& style,
                                   QvRgbColor& color) const {
  QvFontKey font;
  const bool isFound = GetInfoFont(font, color) && font.IsValid();
  family = isFound ? font.GetFontFamilyName() : L"";
  // Without a valid font the name is empty and the style 0, but the size is still what the key
  // tells.
  size = font.GetFontSize();
  style = isFound ? font.GetStyle() : 0;
  return isFound;
}
