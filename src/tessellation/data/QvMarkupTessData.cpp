#include "tessellation/data/QvMarkupTessData.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <vector>

#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

// A code word: the kind of entry, and how many words follow the one behind it.
constexpr unsigned int kWordsMask = 0x000FFFFF;
constexpr unsigned int kKindMask = 0x07E00000;

// Entries whose words are numbers in the file's own tables.
constexpr unsigned int kSymbol = 0x05200000;
constexpr unsigned int kColor = 0x05600000;
constexpr unsigned int kLineStyle = 0x05800000;
constexpr unsigned int kFont = 0x05A00000;

// They have one or two words.  A few more stay 0.
constexpr unsigned int kMostWords = 16;

// Entries that enclose others: placed by a matrix, facing the viewer, in the frame of the screen,
// and of a fixed size on it.
constexpr unsigned int kBlocks[] = {0x08000000, 0x04C00000, 0x04E00000, 0x05000000};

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
  if (!reader->get_character(&behaviour)) return reader->Fail();
  m_behaviour = static_cast<unsigned char>(behaviour);
  return reader->CheckSchemaForNewData(kPrcTessMarkup) ? 1 : reader->Fail();
}

// A channel from 0 to 1 as a byte; a tie goes up.
static unsigned int stByte(float channel) {
  if (!(channel > 0.0f)) return 0;
  return channel < 1.0f ? static_cast<unsigned int>(channel * 255.0 + 0.5) : 255;
}

static unsigned int stPackedColor(int index) {
  const QvRgbColor color = thepStepSession->RgbColors().Color(index);  // black for none
  return stByte(color.Red()) | stByte(color.Green()) << 8 | stByte(color.Blue()) << 16;
}

// Reads the word behind a code word of one of the four kinds, and adds what it is in memory.
// `words` is the entry's number of words.
static int stReadWords(QvDeserialization* reader, unsigned int kind, unsigned int& words,
                       QvTArray<unsigned int>& codes) {
  QvDeserializationHelper* const helper = reader->Helper();
  if (kind == kSymbol) {
    int pattern = 0;
    if (!reader->get_integer(&pattern)) return 0;
    codes.Add(helper->GraphicsMaps().GetPatternToSet(pattern));
    return 1;
  }
  if (kind == kLineStyle && words == 0) return 1;  // the end of a style
  unsigned int number = 0;
  if (!reader->get_unsigned_integer(&number)) return 0;
  if (kind == kLineStyle) {
    codes.Add(helper->GetLineStyleFromIndex(number));
  } else if (kind == kFont) {
    codes.Add(number);
    return number != 0;
  } else {
    const QvTArray<int>& colors = helper->NewColorIndex();
    if (number >= colors.GetSize()) return 0;
    codes.Add(stPackedColor(colors.begin()[number]));
    codes.Add(colors.begin()[number]);
    ++words;
  }
  return 1;
}

int QvMarkupTessData::ReadCodes(QvDeserialization* reader) {
  unsigned int count = 0;
  if (!reader->get_unsigned_integer(&count)) return reader->Fail();
  for (std::uint64_t end = count; m_codes.GetSize() < end;) {
    unsigned int code = 0;
    if (!reader->get_unsigned_integer(&code)) return reader->Fail();
    const unsigned int start = m_codes.Add(code);
    const unsigned int kind = code & kKindMask;
    if (kind != kSymbol && kind != kColor && kind != kLineStyle && kind != kFont) continue;

    unsigned int coordinates = 0;
    if (!reader->get_unsigned_integer(&coordinates)) return reader->Fail();
    m_codes.Add(coordinates);
    const unsigned int stored = code & kWordsMask;
    unsigned int words = stored;
    if (stored > kMostWords || !stReadWords(reader, kind, words, m_codes)) return reader->Fail();
    m_codes.begin()[start] += words - stored;
    end += words - stored;
    const unsigned int next = start + 2 + words;
    if (m_codes.GetSize() > end || next > end) return reader->Fail();
    while (m_codes.GetSize() < next) m_codes.Add(0);
    m_codes.SetSize(static_cast<int>(next));
  }
  SetBlockLengths();
  return 1;
}

// The start of a block tells how far away its end is, for readers that step over it.  Colours are
// longer now than they were in the file.
void QvMarkupTessData::SetBlockLengths() {
  std::vector<unsigned int> open[std::size(kBlocks)];  // where blocks of each kind started
  unsigned int* const codes = m_codes.begin();
  for (std::uint64_t place = 0; place + 1 < m_codes.GetSize();) {
    const unsigned int code = codes[place];
    const unsigned int kind = code & (kKindMask | kBlocks[0]);
    const auto block = std::find(std::begin(kBlocks), std::end(kBlocks), kind) - kBlocks;
    if (block == std::size(kBlocks)) {
      place += 2 + (code & kWordsMask);
      continue;
    }
    if (codes[place + 1] != 0) {  // only the start takes coordinates
      open[block].push_back(static_cast<unsigned int>(place));
    } else if (!open[block].empty()) {
      const unsigned int start = open[block].back();
      open[block].pop_back();
      const std::uint64_t length = place - start;
      if (length <= kWordsMask) {
        codes[start] = (codes[start] & ~kWordsMask) | static_cast<unsigned int>(length);
      }
    }
    place += 2;
  }
}
