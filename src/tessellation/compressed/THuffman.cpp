#include "tessellation/compressed/THuffman.h"

#include <algorithm>
#include <array>
#include <utility>

#include "tessellation/compressed/PrcBitSet.h"

int THuffman::ReadCodes(bool areSigned) {
  unsigned int count = 0, lengthBits = 0;
  if (!m_block.GetValue(m_bits + 1, count) || !m_block.GetValue(8, lengthBits)) return 0;
  if (count > 0xFFFF || lengthBits > 32) return 0;
  for (unsigned int i = 0; i < count; ++i) {
    if (!ReadCode(lengthBits, /*isOnlyOne=*/count == 1, areSigned)) return 0;
  }

  std::sort(m_codes.begin(), m_codes.end(),
            [](const PlacedCode& a, const PlacedCode& b) { return a.first < b.first; });
  const auto isStartOf = [](const PlacedCode& a, const PlacedCode& b) {
    return b.first <= a.Last();
  };
  return std::adjacent_find(m_codes.begin(), m_codes.end(), isStartOf) == m_codes.end();
}

int THuffman::ReadCode(unsigned int lengthBits, bool isOnlyOne, bool isSigned) {
  unsigned int number = 0, length = 0, bits = 0;
  if (!m_block.GetValue(m_bits, number) || !m_block.GetValue(lengthBits, length)) return 0;
  if (length > 32 || !m_block.GetValue(length, bits)) return 0;
  if (isOnlyOne) {
    if (length != 1 && length != 2) return 0;
    length = bits = 1;  // each value of the list is but the mark
  } else if (length == 0) {
    return 1;  // it does not occur
  } else if (length == 1) {
    length = bits = 2;  // in the list a 0 follows the mark
  }

  PlacedCode placed;
  placed.first = 0x80000000 | bits << (32 - length);
  placed.code.length = static_cast<unsigned char>(length);
  if (isSigned && number >> (m_bits - 1)) number -= 1u << m_bits;
  placed.code.number = static_cast<unsigned short>(number);
  m_codes.push_back(placed);
  return 1;
}

// A longer table finds more codes at once, but takes longer to fill than a short list to decode.
void THuffman::FillStarts(unsigned int count) {
  constexpr unsigned int kLongestStart = 14;
  unsigned int startBits = 1;
  while (startBits < kLongestStart && count >> startBits != 0) ++startBits;
  m_startShift = 32 - startBits;
  m_starts.assign(std::size_t{1} << startBits, Code());
  for (const PlacedCode& placed : m_codes) {
    if (placed.code.length > startBits + 1) continue;
    const unsigned int first = placed.first << 1 >> m_startShift;
    const unsigned int last = placed.Last() << 1 >> m_startShift;
    std::fill(m_starts.begin() + first, m_starts.begin() + last + 1, placed.code);
  }
}

THuffman::Code THuffman::FindCode(unsigned int next) const {
  const auto isBefore = [](unsigned int bits, const PlacedCode& placed) {
    return bits < placed.first;
  };
  const auto behind = std::upper_bound(m_codes.begin(), m_codes.end(), next, isBefore);
  if (behind == m_codes.begin() || next > behind[-1].Last()) return Code();
  return behind[-1].code;
}

namespace {

// Gives short codes to frequent symbols: the two rarest become one, again and again, until a tree
// is left.  A symbol's code is the way to its leaf, behind the mark.
class CodeTree {
 public:
  struct Code {
    std::uint64_t bits = 0;
    unsigned int length = 0;
  };

  explicit CodeTree(const std::array<std::uint64_t, 256>& frequencies) {
    for (int symbol = 0; symbol < 256; ++symbol) {
      if (frequencies[symbol] > 0) Insert({frequencies[symbol], static_cast<signed char>(symbol)});
    }
    symbolCount = static_cast<unsigned int>(m_queue.size());
    while (m_queue.size() > 1) {
      const int left = Pop(), right = Pop();
      Insert({m_nodes[left].weight + m_nodes[right].weight, 0, left, right});
    }
    if (!m_queue.empty()) Assign(m_queue[0], {1, 1});
  }

  std::array<Code, 256> codes;
  unsigned int symbolCount = 0;
  unsigned int longest = 0;

 private:
  struct Node {
    std::uint64_t weight = 0;
    signed char symbol = 0;
    int left = -1;  // none for a leaf
    int right = -1;
  };

  // The queue is a heap, whose smallest node comes first.  Which of two equal nodes does decides
  // between codes that are equally good, and follows from the steps below.
  bool IsLess(int a, int b) const {
    const Node &nodeA = m_nodes[a], &nodeB = m_nodes[b];
    return std::make_pair(nodeA.weight, nodeA.symbol) < std::make_pair(nodeB.weight, nodeB.symbol);
  }
  void Insert(const Node& node) {
    m_nodes.push_back(node);
    m_queue.push_back(static_cast<int>(m_nodes.size() - 1));
    for (std::size_t at = m_queue.size() - 1; at > 0; at = (at - 1) / 2) {
      if (!IsLess(m_queue[at], m_queue[(at - 1) / 2])) break;
      std::swap(m_queue[at], m_queue[(at - 1) / 2]);
    }
  }
  int Pop() {
    const int first = std::exchange(m_queue.front(), m_queue.back());
    m_queue.pop_back();
    for (std::size_t at = 0, child = 1; child < m_queue.size(); at = child, child = 2 * at + 1) {
      if (child + 1 < m_queue.size() && !IsLess(m_queue[child], m_queue[child + 1])) ++child;
      if (!IsLess(m_queue[child], m_queue[at])) break;
      std::swap(m_queue[at], m_queue[child]);
    }
    return first;
  }

  // Codes beyond 64 bits lose their start; they are refused for their length.
  void Assign(int place, const Code& code) {
    const Node& node = m_nodes[place];
    if (node.left >= 0) {
      Assign(node.left, {2 * code.bits, code.length + 1});
      Assign(node.right, {2 * code.bits + 1, code.length + 1});
      return;
    }
    codes[static_cast<unsigned char>(node.symbol)] = code;
    longest = std::max(longest, code.length);
  }

  std::vector<Node> m_nodes;
  std::vector<int> m_queue;
};

}  // namespace

int THuffman::Compress(const std::vector<unsigned char>& symbols) {
  std::array<std::uint64_t, 256> frequencies = {};
  for (const unsigned char symbol : symbols) ++frequencies[symbol];
  const CodeTree tree(frequencies);
  if (tree.symbolCount == 0 || tree.longest > 32) return 0;

  m_block.Clear();
  m_block.AddValue(tree.symbolCount, m_bits + 1);
  const unsigned int lengthBits = PrcBitSet::WidthOf(tree.longest);
  m_block.AddValue(lengthBits, 8);
  for (unsigned int symbol = 0; symbol < tree.codes.size(); ++symbol) {
    const CodeTree::Code& code = tree.codes[symbol];
    if (code.length == 0) continue;
    m_block.AddValue(symbol, m_bits);
    m_block.AddValue(code.length, lengthBits);
    m_block.AddValue(static_cast<unsigned int>(code.bits), code.length);
  }
  m_block.AddValue(static_cast<unsigned int>(symbols.size()), 32);
  for (const unsigned char symbol : symbols) {
    const CodeTree::Code& code = tree.codes[symbol];
    for (unsigned int i = code.length; i-- > 0;) m_block.AddBit(code.bits >> i & 1);
  }
  m_block.AddRemaindedBit();
  return 1;
}
