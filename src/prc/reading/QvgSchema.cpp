/*
 * Reads a schema, a small program stored as a flat row of numbers, and prints it in readable form.
 * Deserialize2 fills m_tokens and then derives two lists from it: the versions that the schema
 * mentions and, for each statement reached, the position behind it. View hands the same tokens to
 * a Printer, which walks them recursively. All of them rely on kShapes to know how many numbers
 * and statements belong to a token.
 */
#include "prc/reading/QvgSchema.h"

#include <cstdio>

#include "foundation/QvLimits.h"
#include "foundation/QvTypeCodes.h"
#include "prc/reading/QvgDeserialization.h"

namespace {

// What follows a token: an operand, then so many statements.  Blocks have their own rule.
struct TokenShape {
  bool hasOperand;
  unsigned int statements;
  const char* label;  // with "%d" for the operand
};

// The token is the index, so the rows must keep the order of the token numbers. A missing row
// would leave a null label at the end.
const TokenShape kShapes[QvgSchema::kTokenCount] = {
    {false, 0, "Read Boolean"},
    {false, 0, "Read Double"},
    {false, 0, "Read Char"},
    {false, 0, "Read UnsignedInt"},
    {false, 0, "Read Int"},
    {false, 0, "read String"},
    {true, 0, "Read Parent (%d)"},
    {false, 0, "Read Vector3D"},  // the names of these two are the wrong way round in the format
    {false, 0, "Read Vector2D"},
    {false, 0, "Read Extent1D"},
    {false, 0, "Read Extent2D"},
    {false, 0, "Read Extent3D"},
    {true, 0, "Ptr (type %d)"},
    {false, 0, "Read PtrSurface"},
    {false, 0, "Read PtrCurve"},
    {false, 2, "FOR(0..."},
    {false, 1, "FOR(0...ReadInt)"},
    {false, 2, "IF "},
    {false, 0, "ELSE"},
    {false, 0, "{"},
    {true, 0, "Version( %d ) {"},
    {false, 0, "}"},
    {true, 0, "DECLARE VAR%d"},
    {true, 1, "VAR%d = "},
    {true, 1, "DECLARE VAR%d = "},
    {true, 0, "VAR%d"},
    {true, 0, "%d"},
    {false, 0, "INDICE_FOR"},
    {false, 0, "IsCurve3D"},
    {false, 2, " * "},
    {false, 2, " / "},
    {false, 2, " + "},
    {false, 2, " - "},
    {false, 2, " < "},
    {false, 2, " <= "},
    {false, 2, " > "},
    {false, 2, " >= "},
    {false, 2, " == "},
    {false, 2, " != "},
    {true, 0, "// %d"},
    {true, 1, " /* %d */ "},
};

// Prints one statement and what it governs.
class Printer {
 public:
  explicit Printer(const std::vector<unsigned int>& tokens) : m_tokens(tokens) {}

  void Print(std::size_t& position, unsigned int depth);

 private:
  bool IsAt(std::size_t position, unsigned int token) const {
    return position < m_tokens.size() && m_tokens[position] == token;
  }
  static void NewLine(unsigned int depth) { std::printf("\n%*s", static_cast<int>(3 * depth), ""); }
  void PrintBlock(std::size_t& position, unsigned int depth);

  const std::vector<unsigned int>& m_tokens;
};

void Printer::PrintBlock(std::size_t& position, unsigned int depth) {
  while (position < m_tokens.size() && !IsAt(position, QvgSchema::kEndBlock)) {
    NewLine(depth + 1);
    Print(position, depth + 1);
  }
  NewLine(depth);
  std::printf("}");
  ++position;
}

void Printer::Print(std::size_t& position, unsigned int depth) {
  // Running off the end counts as a closing brace and so ends in the message below instead of a
  // read outside the list. Each call moves on by at least one token, which lets the loop in
  // PrintBlock finish on damaged data.
  const unsigned int token = position < m_tokens.size() ? m_tokens[position] : QvgSchema::kEndBlock;
  ++position;
  if (token >= QvgSchema::kTokenCount || token == QvgSchema::kElse ||
      token == QvgSchema::kEndBlock || depth > kMaxNesting) {
    std::printf("\n=========== UNKWOWN TOKEN ============");
    return;
  }
  const TokenShape& shape = kShapes[token];
  const unsigned int operand =
      shape.hasOperand && position < m_tokens.size() ? m_tokens[position++] : 0;

  const bool isOperator = token >= QvgSchema::kMultiply && token <= QvgSchema::kNotEqual;
  // Operators stand before their operands in the list but are printed between them: "+", VAR 0,
  // number 1 becomes "VAR0 + 1". No brackets are added, so a sum inside a product looks like "a +
  // b * c".
  if (isOperator || token == QvgSchema::kCommentStatement) Print(position, depth + 1);
  const bool isParent = token == QvgSchema::kReadParent;
  std::printf(isParent && operand == kPrcCurveFamily     ? "Read Parent (PRC_TYPE_CRV)"
              : isParent && operand == kPrcSurfaceFamily ? "Read Parent (PRC_TYPE_SURF)"
                                                         : shape.label,
              operand);
  switch (token) {
    case QvgSchema::kBlock:
    case QvgSchema::kVersionBlock:
      PrintBlock(position, depth);
      break;
    case QvgSchema::kFor:
    case QvgSchema::kIf:
      Print(position, depth + 1);
      if (token == QvgSchema::kFor) std::printf(")");
      [[fallthrough]];
    case QvgSchema::kForReadInt:
      NewLine(depth + 1);
      Print(position, depth + 1);
      if (token != QvgSchema::kIf || !IsAt(position, QvgSchema::kElse)) break;
      ++position;
      NewLine(depth);
      std::printf("ELSE");
      NewLine(depth + 1);
      Print(position, depth + 1);
      break;
    default:
      if (isOperator || token == QvgSchema::kAssign || token == QvgSchema::kDeclareAssign) {
        Print(position, depth + 1);
      }
  }
}

}  // namespace

int QvgSchema::Deserialize2(QvgDeserialization* reader) {
  unsigned int count = 0;
  if (!reader->Read(count)) return 0;
  m_tokens.clear();
  for (unsigned int i = 0; i < count; ++i) {
    unsigned int token = 0;
    if (!reader->Read(token)) return 0;
    m_tokens.push_back(token);
  }
  // FindEnds writes into m_ends by position, so the list needs its full size first. Its answer is
  // not used: a malformed schema still gives 1, and a 0 in m_ends marks a statement without a
  // known end.
  InitVersionNumber();
  m_ends.assign(m_tokens.size(), 0);
  FindEnds(0, 0);
  return 1;
}

void QvgSchema::InitVersionNumber() {
  m_versions.clear();
  for (std::size_t i = 0; i < m_tokens.size(); ++i) {
    const unsigned int token = m_tokens[i];
    if (token >= kTokenCount || !kShapes[token].hasOperand) continue;
    ++i;  // an operand is no token, whatever its value
    if (token == kVersionBlock && i < m_tokens.size()) m_versions.push_back(m_tokens[i]);
  }
}

// Finds the end of a statement and of all those in it, so that running never has to search for
// the end of what it leaves out.
std::size_t QvgSchema::FindEnds(std::size_t position, unsigned int depth) {
  // In the row 31 25 0 26 1, a sum of VAR0 and 1, the ends are 3 for position 1, 5 for position 3
  // and 5 for position 0. No statement can end at 0, which leaves 0 free to mean failure.
  if (position >= m_tokens.size() || depth > kMaxNesting) return 0;
  const unsigned int token = m_tokens[position];
  if (token >= kTokenCount || token == kElse || token == kEndBlock) return 0;

  const TokenShape& shape = kShapes[token];
  std::size_t end = position + 1 + shape.hasOperand;
  for (unsigned int i = 0; i < shape.statements; ++i) {
    end = FindEnds(end, depth + 1);
    if (end == 0) return 0;
  }
  if (token == kIf && end < m_tokens.size() && m_tokens[end] == kElse) {
    end = FindEnds(end + 1, depth + 1);
  } else if (token == kBlock || token == kVersionBlock) {
    while (end < m_tokens.size() && m_tokens[end] != kEndBlock) {
      end = FindEnds(end, depth + 1);
      if (end == 0) return 0;
    }
    ++end;
  }
  // A block without its closing brace arrives here with one more than the size, and so does a last
  // token that lacks its operand. A failed ELSE branch arrives with 0, which is stored and
  // returned as it is.
  if (end > m_tokens.size()) return 0;
  m_ends[position] = static_cast<unsigned int>(end);
  return end;
}

// Prints the first statement with all that it governs; whatever follows that statement is left
// out. An empty schema gives the message for an unknown token.
void QvgSchema::View() const {
  std::size_t position = 0;
  Printer(m_tokens).Print(position, 0);
  std::printf("\n");
}
