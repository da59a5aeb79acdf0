#pragma once

#include <vector>

class QvgDeserialization;

/// How to read past what newer writers add to one type of entity: a program of numbered tokens
/// that the file itself carries.  QvDeserialisationSchema runs it.
class QvgSchema {
 public:
  /// The steps of a program.  Those marked * are followed by an operand.
  enum EToken : unsigned int {
    kReadBoolean,
    kReadDouble,
    kReadChar,
    kReadUnsignedInt,
    kReadInt,
    kReadString,
    kReadParent,  // * the data of an entity of this type, without its code
    kRead2Doubles,
    kRead3Doubles,
    kReadInterval,
    kReadDomain,
    kReadBox,
    kReadPtr,  // * an entity of this family, with its code
    kReadPtrSurface,
    kReadPtrCurve,
    kFor,         // count, body
    kForReadInt,  // body; the count stands in the file
    kIf,          // condition, then-statement, perhaps kElse and another
    kElse,
    kBlock,         // statements up to kEndBlock
    kVersionBlock,  // * the same, only for readers older than this version
    kEndBlock,
    kDeclare,        // * a variable, by number
    kAssign,         // * value
    kDeclareAssign,  // * value
    kVariable,       // *
    kConstant,       // *
    kLoopIndex,
    kIsCurve3D,
    kMultiply,  // from here to kNotEqual: left, right
    kDivide,
    kAdd,
    kSubtract,
    kLess,
    kLessEqual,
    kGreater,
    kGreaterEqual,
    kEqual,
    kNotEqual,
    kComment,           // *
    kCommentStatement,  // * the statement it is about
    kTokenCount
  };

  /// Reads the program, behind its type.  1, or 0 when the data ends first.
  int Deserialize2(QvgDeserialization* reader);

  const std::vector<unsigned int>& Tokens() const { return m_tokens; }

  /// The versions in which the described data appeared.
  const std::vector<unsigned int>& Versions() const { return m_versions; }

  /// Where the statement ends that begins at `position`; 0 when it is none, or not complete.
  std::size_t EndOfStatement(std::size_t position) const {
    return position < m_ends.size() ? m_ends[position] : 0;
  }

  /// Prints the program on the standard output, a statement in a line, to see what a file asks.
  void View() const;

 private:
  void InitVersionNumber();
  std::size_t FindEnds(std::size_t position, unsigned int depth);

  std::vector<unsigned int> m_tokens;
  std::vector<unsigned int> m_versions;
  std::vector<unsigned int> m_ends;  // for each position at which a statement begins
};
