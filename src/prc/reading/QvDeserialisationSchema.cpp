/*
 * Interprets programs of tokens in prefix form while taking their data from the file. Execute
 * looks at the token at the run's position and hands it to one of the other methods, which call
 * Execute again for operands and inner statements. Values come back through an argument, and a 0
 * travels up and ends the whole program. Position, variables and loop passes live in the Run, so
 * each program has its own, while the steps are counted in the reader, where nested programs share
 * them.
 */
#include "prc/reading/QvDeserialisationSchema.h"

#include <cstring>

#include "foundation/QvString.h"
#include "prc/reading/QvDeserialization.h"

// Integer() of such a cell gives the lower half of the bit pattern, not a rounded number: 1.0 is
// stored as 0x3FF0000000000000 and yields 0.
void QvDeserialisationSchema::UType::SetDouble(double value) {
  static_assert(sizeof value == sizeof m_bits, "a double fills the whole cell");
  std::memcpy(&m_bits, &value, sizeof value);
}

void QvDeserialisationSchema::LocalVariable::Add(unsigned int number, const UType& value) {
  const auto [place, isNew] = m_values.try_emplace(number, value);
  // Must come before the assignment: try_emplace left an existing value alone, so this still saves
  // the outer one.
  m_hidden.push_back({number, !isNew, place->second});
  place->second = value;
}

void QvDeserialisationSchema::LocalVariable::Set(unsigned int number, const UType& value) {
  const auto found = m_values.find(number);
  if (found != m_values.end()) found->second = value;
}

QvDeserialisationSchema::UType QvDeserialisationSchema::LocalVariable::Find(
    unsigned int number) const {
  const auto found = m_values.find(number);
  return found == m_values.end() ? UType() : found->second;
}

void QvDeserialisationSchema::LocalVariable::EndBlock(std::size_t begin) {
  // Undoing backwards matters when a block declares a number twice: with 5 outside, then 6 and 7
  // inside, 6 comes back first and 5 last.
  for (; m_hidden.size() > begin; m_hidden.pop_back()) {
    const Hidden& hidden = m_hidden.back();
    if (hidden.wasDeclared) m_values[hidden.number] = hidden.value;
    else m_values.erase(hidden.number);
  }
}

int QvDeserialization::DeserializeFromSchema(const QvgSchema& schema) {
  return QvDeserialisationSchema(this).Deserialize(schema);
}

int QvDeserialisationSchema::Deserialize(const QvgSchema& schema) {
  Run run{schema, 0, 0, {}, {}};
  UType value;
  return Execute(run, value);
}

int QvDeserialisationSchema::Execute(Run& run, UType& value) {
  const QvDeserialization::Nesting nesting(m_reader);
  const std::size_t end = run.schema.EndOfStatement(run.position);
  // Each statement costs a step, operands included, and Nesting limits the depth of the calls. An
  // end of 0 stands for a statement that is cut off.
  if (!nesting || end == 0 || --m_reader.m_schemaSteps < 0) return m_reader.Fail();

  // A complete statement has all its operands and inner statements.
  const std::vector<unsigned int>& tokens = run.schema.Tokens();
  const unsigned int token = tokens[run.position++];
  // Looked up in advance, and 0 at the end of the program; the position still points at it, so the
  // cases that use it step over it.
  const unsigned int operand = run.position < tokens.size() ? tokens[run.position] : 0;
  switch (token) {
    case QvgSchema::kFor:
      return Execute(run, value) ? For(run, static_cast<unsigned int>(value.Integer())) : 0;
    case QvgSchema::kForReadInt:
      return ExecuteRead(QvgSchema::kReadUnsignedInt, 0, value)
                 ? For(run, static_cast<unsigned int>(value.Integer()))
                 : 0;
    case QvgSchema::kIf:
      return ExecuteChoice(run, value);
    case QvgSchema::kBlock:
      return ExecuteBlock(run, value);
    case QvgSchema::kVersionBlock:
      ++run.position;
      if (operand > QvgDeserialization::CurrentClassesVersion()) return ExecuteBlock(run, value);
      run.position = end;  // the reader knows this data, and has read it
      return 1;
    case QvgSchema::kDeclare:
    case QvgSchema::kAssign:
    case QvgSchema::kDeclareAssign:
    case QvgSchema::kVariable:
      ++run.position;
      return ExecuteVariable(run, token, operand, value);
    case QvgSchema::kLoopIndex:
      if (run.blocks == 0) return m_reader.Fail();
      value.SetInteger(run.loops.empty() ? 0 : run.loops.back());
      return 1;
    case QvgSchema::kIsCurve3D:
      value.SetByte(1);
      return 1;
    case QvgSchema::kConstant:
    case QvgSchema::kComment:
    case QvgSchema::kCommentStatement:
      ++run.position;
      value.SetInteger(operand);
      return token == QvgSchema::kCommentStatement ? Execute(run, value) : 1;
    default:
      if (token >= QvgSchema::kMultiply) return ExecuteOperator(run, token, value);
      run.position = end;
      return ExecuteRead(token, operand, value);
  }
}

int QvDeserialisationSchema::ExecuteRead(unsigned int token, unsigned int operand, UType& value) {
  // Stays 0 for a token without a case below, which then ends in Fail().
  int isRead = 0;
  unsigned int doubles = 0;
  switch (token) {
    case QvgSchema::kReadBoolean: {
      bool read = false;
      isRead = m_reader.get_boolean(&read);
      value.SetByte(read);
      break;
    }
    case QvgSchema::kReadChar: {
      char read = 0;
      isRead = m_reader.get_character(&read);
      value.SetByte(static_cast<unsigned char>(read));
      break;
    }
    case QvgSchema::kReadUnsignedInt: {
      unsigned int read = 0;
      isRead = m_reader.get_unsigned_integer(&read);
      value.SetInteger(read);
      break;
    }
    case QvgSchema::kReadInt: {
      int read = 0;
      isRead = m_reader.get_integer(&read);
      value.SetInteger(static_cast<unsigned int>(read));
      break;
    }
    case QvgSchema::kReadString: {
      QvString read;
      isRead = m_reader.get_string(read);
      break;
    }
    case QvgSchema::kReadParent: {
      bool isKnown = false, is3d = false;
      isRead = m_reader.DeserializeParentType(operand, isKnown, is3d);
      value.SetByte(is3d);
      // A type that the reader does not know may have a schema of its own in the file, which runs
      // as a separate program. This path itself adds no steps, so a type described by itself comes
      // to an end.
      if (!isKnown) return m_reader.CheckSchemaForNewData(operand);
      break;
    }
    case QvgSchema::kReadPtr:
      value.SetByte(0);
      isRead = m_reader.DeserializePtr(operand);
      break;
    case QvgSchema::kReadDouble:
      doubles = 1;
      break;
    case QvgSchema::kRead2Doubles:
    case QvgSchema::kReadInterval:
      doubles = 2;
      break;
    case QvgSchema::kRead3Doubles:
      doubles = 3;
      break;
    case QvgSchema::kReadDomain:
      doubles = 4;
      break;
    case QvgSchema::kReadBox:
      doubles = 6;
      break;
    // What follows may depend on whether there is one.
    case QvgSchema::kReadPtrSurface: {
      QvPtr<QvgSurface> read;
      isRead = m_reader.DeserializePtrSurface(read);
      value.SetInteger(read ? 1 : 0);
      break;
    }
    case QvgSchema::kReadPtrCurve: {
      QvPtr<QvgCurve> read;
      isRead = m_reader.DeserializePtrCurve(read);
      value.SetInteger(read ? 1 : 0);
      break;
    }
    default:
      break;
  }
  for (unsigned int i = 0; i < doubles; ++i) {
    double read = 0;
    isRead = m_reader.get_double(&read);
    if (!isRead) break;
    value.SetDouble(read);
  }
  if (!isRead) return m_reader.Fail();
  // Added once for each read, whether of one bit or of a box, so the allowance runs out through
  // statements that read nothing, not through long data.
  m_reader.m_schemaSteps += kSchemaStepsForValue;
  return 1;
}

int QvDeserialisationSchema::ExecuteVariable(Run& run, unsigned int token, unsigned int number,
                                             UType& value) {
  if (run.blocks == 0) return m_reader.Fail();
  switch (token) {
    case QvgSchema::kVariable:
      value = run.variables.Find(number);
      return 1;
    case QvgSchema::kDeclare:
      run.variables.Add(number, UType());
      return 1;
    default:
      // The expression runs before the number is declared, so it can still see an outer variable
      // of that number: with 2 outside, declaring it again as itself plus 1 gives 3.
      if (!Execute(run, value)) return 0;
      if (token == QvgSchema::kAssign) run.variables.Set(number, value);
      else run.variables.Add(number, value);
      return 1;
  }
}

int QvDeserialisationSchema::ExecuteBlock(Run& run, UType& value) {
  const std::size_t begin = run.variables.BeginBlock();
  ++run.blocks;
  // Execute found the whole block complete before, so an end token must come and the index stays
  // in range. After a failure neither blocks nor variables are tidied up, as the run is over.
  while (run.schema.Tokens()[run.position] != QvgSchema::kEndBlock) {
    if (!Execute(run, value)) return 0;
  }
  ++run.position;
  --run.blocks;
  run.variables.EndBlock(begin);
  return 1;
}

int QvDeserialisationSchema::ExecuteChoice(Run& run, UType& value) {
  // A cell of its own, because SetByte changes only the lowest byte: after 300 (0x12C) a false
  // boolean in `value` would leave 0x100, which counts as true.
  UType condition;
  if (!Execute(run, condition)) return 0;
  const bool isTrue = condition.Integer() != 0;
  // Taken before the branch runs, since running it moves the position.
  const std::size_t behindThen = run.schema.EndOfStatement(run.position);
  if (isTrue && !Execute(run, value)) return 0;

  run.position = behindThen;
  const std::vector<unsigned int>& tokens = run.schema.Tokens();
  if (run.position == tokens.size() || tokens[run.position] != QvgSchema::kElse) return 1;
  ++run.position;
  if (!isTrue) return Execute(run, value);
  run.position = run.schema.EndOfStatement(run.position);
  return 1;
}

int QvDeserialisationSchema::For(Run& run, unsigned int count) {
  if (run.blocks == 0) return m_reader.Fail();
  const std::size_t body = run.position;
  run.loops.push_back(0);
  // A negative count arrives as a huge one, -1 as 4294967295; then the steps or the data run out.
  for (unsigned int pass = 0; pass < count; ++pass) {
    run.position = body;
    run.loops.back() = pass;
    UType value;
    if (!Execute(run, value)) return 0;
  }
  run.loops.pop_back();
  // Needed for a count of 0, where the body never ran and the position still stands before it.
  run.position = run.schema.EndOfStatement(body);
  return 1;
}

int QvDeserialisationSchema::ExecuteOperator(Run& run, unsigned int token, UType& value) {
  UType left;
  UType right;
  if (!Execute(run, left) || !Execute(run, right)) return 0;
  const int result = SimpleBinaryOperators(left.Integer(), right.Integer(), token);
  value.SetInteger(static_cast<unsigned int>(result));
  return 1;
}

int QvDeserialisationSchema::SimpleBinaryOperators(int left, int right, unsigned int token) {
  // With 64 bits nothing overflows; the result keeps the lower 32.
  const long long a = left;
  const long long b = right;
  switch (token) {
    case QvgSchema::kMultiply: return static_cast<int>(a * b);
    // The lowest number divided by -1 gives 2147483648 in 64 bits, which the cast turns back into
    // -2147483648; in 32 bits the division itself would overflow.
    case QvgSchema::kDivide: return b == 0 ? 0 : static_cast<int>(a / b);
    case QvgSchema::kAdd: return static_cast<int>(a + b);
    case QvgSchema::kSubtract: return static_cast<int>(a - b);
    case QvgSchema::kLess: return a < b;
    case QvgSchema::kLessEqual: return a <= b;
    case QvgSchema::kGreater: return a > b;
    case QvgSchema::kGreaterEqual: return a >= b;
    case QvgSchema::kEqual: return a == b;
    case QvgSchema::kNotEqual: return a != b;
    default: return 0;
  }
}
