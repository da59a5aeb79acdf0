/*
 * Lays out triangles, already reduced to lists of numbers, in the bit order of a PRC record.
 * WriteBody leads: geometry comes first, then normals, colours, styles, textures and behaviours,
 * with WriteList choosing between plain numbers and a PrcBlock. A PrcBlock gathers 32-bit words of
 * its own, filled with Huffman codes from Codes, before they go to the PrcWriter. Numbers of
 * varying width carry no mark of where they end, so their widths go out in a list ahead of them.
 */
#include "tests/support/PrcCompressedTriangles.h"

#include <algorithm>
#include <cstring>
#include <queue>

namespace {

// The bits of a number with its sign; 0 needs the sign alone.
int WidthOf(int value) {
  // Starts at 1 for the sign, so 5 gives 4 and 0 gives 1. The wider type keeps the magnitude of
  // the lowest int, which an int cannot hold.
  int width = 1;
  for (unsigned magnitude = std::abs(static_cast<long long>(value)); magnitude != 0;
       magnitude >>= 1) {
    ++width;
  }
  return width;
}

// With a width of 4, the number -5 becomes a set sign bit and then 5 in three bits. A width of 1
// leaves the sign alone, which is enough only for 0.
void WriteInteger(PrcWriter& out, int value, int width) {
  out.Bit(value < 0);
  if (width > 1) out.Bits(std::abs(value), width - 1);
}

void WriteFloat(PrcWriter& out, float value) {
  unsigned word = 0;
  std::memcpy(&word, &value, sizeof word);
  for (int i = 0; i < 4; ++i) out.Char(word >> 8 * i & 0xFF);
}

void WriteFlags(PrcWriter& out, const std::vector<bool>& flags, std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) out.Bit(i < flags.size() && flags[i]);
}

// Negative numbers keep their two's complement form: -2 becomes the byte 0xFE, and above 8 bits
// also a second 0xFF, low byte first.
void WritePlain(PrcWriter& out, unsigned bits, const std::vector<int>& values) {
  out.UInt(values.size());
  for (const int value : values) {
    out.Char(value & 0xFF);
    if (bits > 8) out.Char(value >> 8 & 0xFF);
  }
}

// Numbers stored as steps from one to the next, whose widths are stored as steps too.
struct Steps {
  // The values 3, 5, 5 give the steps 3, 2, 0 of widths 3, 3, 1, and so the width steps 3, 0, -2.
  explicit Steps(const std::vector<int>& values) {
    int last = 0, lastWidth = 0;
    for (const int value : values) {
      steps.push_back(value - last);
      const int width = WidthOf(steps.back());
      widthSteps.push_back(width - lastWidth);
      last = value;
      lastWidth = width;
    }
  }
  // Regains each width by summing, as a reader must; the caller therefore writes widthSteps before
  // calling this.
  void Write(PrcWriter& out) const {
    int width = 0;
    for (std::size_t i = 0; i < steps.size(); ++i) {
      width += widthSteps[i];
      WriteInteger(out, steps[i], width);
    }
  }
  std::vector<int> steps;
  std::vector<int> widthSteps;
};

}  // namespace

void PrcCompressedTriangles::WriteList(PrcWriter& out, unsigned bits,
                                       const std::vector<int>& values) const {
  // An empty list is always plain, even where blocks are wanted.
  const bool isBlock = asBlocks && !values.empty();
  out.Bit(isBlock);
  if (isBlock) {
    PrcBlock(bits, values).Write(out);
  } else {
    WritePlain(out, bits, values);
  }
}

void PrcCompressedTriangles::WriteBody(PrcWriter& out) const {
  out.Bit(calculated);
  out.Bit(hasFaces);
  out.Double(quantum);
  if (out.Version() >= 7031) {
    for (const float coordinate : origin) WriteFloat(out, coordinate);
  }
  std::vector<int> widths(offsets.size());
  std::transform(offsets.begin(), offsets.end(), widths.begin(), WidthOf);
  WriteList(out, 6, widths);
  for (std::size_t i = 0; i < offsets.size(); ++i) WriteInteger(out, offsets[i], widths[i]);
  WriteList(out, 2, continuations);
  const Steps faceSteps(faces);
  WriteList(out, 6, faceSteps.widthSteps);
  faceSteps.Write(out);

  out.UInt(isKnown.size());
  WriteFlags(out, isKnown, isKnown.size());
  const Steps knownSteps(known);
  // No bit tells which form follows: the number of set flags just written decides it, whatever
  // asBlocks says.
  if (std::count(isKnown.begin(), isKnown.end(), true) < 4) {
    WritePlain(out, 6, knownSteps.widthSteps);
  } else {
    PrcBlock(6, knownSteps.widthSteps).Write(out);
  }
  knownSteps.Write(out);

  std::size_t faceCount = 1;
  // One more than the highest face number, and at least 1: faces 0, 2, 1 give 3. Negative numbers
  // count as 0.
  for (const int face : faces) faceCount = std::max(faceCount, std::size_t(std::max(face, 0)) + 1);
  const std::size_t slotCount = hasFaces ? faceCount : 1;
  WriteNormals(out, faceCount);

  out.Bit(!colored.empty());
  if (!colored.empty()) {
    WriteFlags(out, colored, slotCount);
    WriteList(out, 8, colors);
  }
  out.Bit(!styleForEachTriangle.empty());
  if (!styleForEachTriangle.empty()) WriteFlags(out, styleForEachTriangle, slotCount);
  // Without styles the list still has a 0 for each slot, rather than being empty.
  WriteList(out, 16, styles.empty() ? std::vector<int>(slotCount) : styles);
  out.Bit(!textures);
  if (textures) textures->Write(out, slotCount);
  out.Bit(!behaviours.empty());
  if (!behaviours.empty()) WriteList(out, 8, behaviours);
  out.NewData(173);
}

void PrcCompressedTriangles::WriteNormals(PrcWriter& out, std::size_t faceCount) const {
  out.Bit(recalculateNormals);
  if (recalculateNormals) {
    WriteFlags(out, reversed, faces.size());
    out.Double(creaseAngle);
    out.Char(0);
    return;
  }
  out.Char(normalBits);
  out.UInt(normalFlags.size());
  WriteFlags(out, normalFlags, normalFlags.size());
  // These are shorts, whatever their number of bits.
  const bool isBlock = asBlocks && !normalAngles.empty();
  // WriteList does not fit here, as the two forms differ in width: normalBits in a block, 16 when
  // plain.
  out.Bit(isBlock);
  if (isBlock) {
    PrcBlock(normalBits, normalAngles).Write(out);
  } else {
    WritePlain(out, 16, normalAngles);
  }
  WriteFlags(out, oneNormal, faceCount);
}

void PrcCompressedTextures::Write(PrcWriter& out, std::size_t slotCount) const {
  PrcBlock bits;
  for (const bool bit : isKnown) bits.Add(bit, 1);
  bits.Write(out);
  out.UInt(numbers.size());
  for (const unsigned number : numbers) {
    // Drops the sign that WidthOf counts, so 5 is stored as the width 3 and then three bits, and 0
    // as the width 0 with nothing behind it.
    const int width = number == 0 ? 0 : WidthOf(number) - 1;
    out.Bits(width, 5);
    if (width > 0) out.Bits(number, width);
  }
  out.Double(quantum);
  if (quantum != 0) {
    std::vector<int> widths(offsets.size());
    std::transform(offsets.begin(), offsets.end(), widths.begin(), WidthOf);
    PrcBlock(6, widths).Write(out);
    for (std::size_t i = 0; i < offsets.size(); ++i) WriteInteger(out, offsets[i], widths[i]);
  } else {
    out.UInt(values.size());
    for (const float value : values) WriteFloat(out, value);
  }
  out.Bit(slots.empty());
  if (!slots.empty()) WriteFlags(out, slots, slotCount);
}

namespace {

// Gives short codes to frequent numbers: the two rarest become one, again and again.
class Codes {
 public:
  struct Code {
    unsigned bits = 0;
    unsigned length = 0;
  };

  Codes(unsigned bits, const std::vector<int>& values) : codes(std::size_t{1} << bits) {
    std::vector<unsigned> counts(codes.size());
    // The mask keeps the low bits only, so in a list of 6 bits -2 is counted as symbol 62.
    // PrcBlock must look codes up with the same mask.
    for (const int value : values) ++counts.at(value & (codes.size() - 1));
    using Entry = std::pair<unsigned, int>;  // how frequent, and the node
    std::priority_queue<Entry, std::vector<Entry>, std::greater<Entry>> queue;
    for (std::size_t i = 0; i < counts.size(); ++i) {
      if (counts[i] == 0) continue;
      queue.push({counts[i], m_nodes.size()});
      m_nodes.push_back({-1, -1, static_cast<int>(i)});
    }
    symbols = queue.size();
    // Two of the rarest nodes merge in each round. Equal counts are settled by the lower node
    // number, so the same values always give the same codes.
    while (queue.size() > 1) {
      const Entry left = queue.top();
      queue.pop();
      const Entry right = queue.top();
      queue.pop();
      queue.push({left.first + right.first, m_nodes.size()});
      m_nodes.push_back({left.second, right.second, -1});
    }
    // The last node made is the root. Its code starts as a single 1, so a lone symbol still gets
    // one bit. For the values 1, 1, 2 the rarer 2 gets 10 and 1 gets 11.
    if (!m_nodes.empty()) Assign(m_nodes.size() - 1, 1, 1);
  }

  std::vector<Code> codes;
  unsigned symbols = 0;
  unsigned longest = 0;

 private:
  struct Node {
    int left;
    int right;
    int symbol;
  };
  void Assign(int node, unsigned bits, unsigned length) {
    const Node& at = m_nodes[node];
    if (at.symbol >= 0) {
      codes[at.symbol] = {bits, length};
      longest = std::max(longest, length);
      return;
    }
    Assign(at.left, 2 * bits, length + 1);
    Assign(at.right, 2 * bits + 1, length + 1);
  }
  std::vector<Node> m_nodes;
};

}  // namespace

PrcBlock::PrcBlock(unsigned bits, const std::vector<int>& values) {
  const Codes codes(bits, values);
  // One bit more than a symbol has, because all of them may occur: 64 symbols of 6 bits need 7
  // bits for their count.
  Add(codes.symbols, bits + 1);
  unsigned lengthBits = 1;
  // Finds a field wide enough for the longest code: a longest length of 5 gives 4 bits.
  for (unsigned power = 1; power < codes.longest; power *= 2) ++lengthBits;
  Add(lengthBits, 8);
  for (std::size_t i = 0; i < codes.codes.size(); ++i) {
    const Codes::Code& code = codes.codes[i];
    if (code.length == 0) continue;
    Add(i, bits);
    Add(code.length, lengthBits);
    Add(code.bits, code.length);
  }
  Add(values.size(), 32);
  for (const int value : values) {
    const Codes::Code& code = codes.codes[value & (codes.codes.size() - 1)];
    // Add puts the lowest bit first, so the code 110 is turned into 011 before it is added. The
    // table above holds the codes unturned.
    unsigned reversed = 0;  // the highest bit of a code comes first
    for (unsigned i = 0; i < code.length; ++i) reversed = reversed << 1 | (code.bits >> i & 1);
    Add(reversed, code.length);
  }
}

// The value must fit in `count` bits, at most 32, or it would spill into what follows. With 30
// bits used, adding 5 in 4 bits puts 01 into the last word and 01 into a new one, leaving
// bitsInLast at 2.
void PrcBlock::Add(unsigned value, unsigned count) {
  if (count == 0) return;
  if (words.empty()) words.push_back(0);
  const unsigned long long placed = static_cast<unsigned long long>(value) << bitsInLast;
  words.back() |= placed & 0xFFFFFFFF;
  bitsInLast += count;
  if (bitsInLast < 32) return;
  // A full word is always followed by another, be it empty.
  words.push_back(placed >> 32);
  bitsInLast -= 32;
}

void PrcBlock::Write(PrcWriter& out) const {
  out.UInt(words.size());
  for (const unsigned word : words) {
    for (int i = 0; i < 4; ++i) out.Char(word >> 8 * i & 0xFF);
  }
  out.UInt(bitsInLast);
}
