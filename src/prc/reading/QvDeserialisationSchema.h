#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "prc/reading/QvgSchema.h"

class QvDeserialization;

/// Runs the programs by which a file describes what newer writers added, so that reading goes on
/// behind it.  Nothing of what it reads is kept, apart from entities that later ones can name.
///
/// A program can loop without reading anything, and start others through the types that it names.
/// So a reader allows all its programs together a number of steps, and more for what they read.
class QvDeserialisationSchema {
 public:
  explicit QvDeserialisationSchema(QvDeserialization* reader) : m_reader(*reader) {}

  /// Runs the first statement, which normally is a block with all others.  1, or 0 on failure.
  int Deserialize(const QvgSchema& schema);

 private:
  // One value of any kind.  Each kind fills only the bytes that it needs, from the lowest.
  class UType {
   public:
    int Integer() const { return static_cast<int>(static_cast<std::uint32_t>(m_bits)); }
    void SetByte(unsigned char value) { Set(value, 0xFF); }
    void SetInteger(unsigned int value) { Set(value, 0xFFFFFFFF); }
    void SetDouble(double value);

   private:
    void Set(std::uint64_t value, std::uint64_t mask) { m_bits = (m_bits & ~mask) | value; }
    std::uint64_t m_bits = 0;
  };

  // The variables of the blocks that are running.  An inner block may declare a number again: its
  // end brings the outer one back.
  class LocalVariable {
   public:
    void Add(unsigned int number, const UType& value);
    void Set(unsigned int number, const UType& value);  // nothing when it is not declared
    UType Find(unsigned int number) const;              // zero when it is not declared

    std::size_t BeginBlock() const { return m_hidden.size(); }
    void EndBlock(std::size_t begin);

   private:
    struct Hidden {
      unsigned int number;
      bool wasDeclared;
      UType value;
    };
    std::unordered_map<unsigned int, UType> m_values;
    std::vector<Hidden> m_hidden;
  };

  // One program on its way.
  struct Run {
    const QvgSchema& schema;
    std::size_t position = 0;
    unsigned int blocks = 0;  // how many are running
    LocalVariable variables;
    std::vector<unsigned int> loops;  // the passes of the running loops, the innermost last
  };

  // Each leaves the position behind the statement, and its value in `value`.
  int Execute(Run& run, UType& value);
  int ExecuteRead(unsigned int token, unsigned int operand, UType& value);
  int ExecuteVariable(Run& run, unsigned int token, unsigned int number, UType& value);
  int ExecuteBlock(Run& run, UType& value);
  int ExecuteChoice(Run& run, UType& value);
  int ExecuteOperator(Run& run, unsigned int token, UType& value);
  int For(Run& run, unsigned int count);
  static int SimpleBinaryOperators(int left, int right, unsigned int token);

  QvDeserialization& m_reader;
};
