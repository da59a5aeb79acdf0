#pragma once

#include <cstddef>

#include "foundation/QvArrays.h"
#include "prc/graphics/QvSessionTables.h"
#include "prc/model/QvPRCBase.h"

/// How a line is dashed: lengths that are drawn and left out in turn.
class QvLinePattern
    : public QvKind<QvLinePattern, QvPRCBase, kTypeLinePattern, kPrcLinePattern> {
 public:
  QvLinePattern() = default;
  explicit QvLinePattern(const QvTArray<float>& lengths, float phase = 0, bool realLength = false)
      : m_lengths(lengths), m_phase(phase), m_realLength(realLength) {}

  const QvTArray<float>& LengthsStartingStroke() const { return m_lengths; }
  float Phase() const { return m_phase; }
  bool IsRealLength() const { return m_realLength; }

  // See QvSessionTable.
  bool EqualData(const QvLinePattern& other) const;
  std::size_t DataHash() const;

  /// Name and identifiers count, too.
  bool operator==(const QvLinePattern& other) const {
    return QvPRCBase::operator==(other) && EqualData(other);
  }
  bool operator!=(const QvLinePattern& other) const { return !(*this == other); }

  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvTArray<float> m_lengths;
  float m_phase = 0;
  bool m_realLength = false;
};

/// How many patterns a session starts with.  Style number 0 is solid.
constexpr unsigned int kStandardPatternCount = 10;
void AddStandardPatterns(QvLinePatterns& patterns);

// Their lengths, in the order of the table.
QvTArray<float> Solid();
QvTArray<float> OldDotted();
QvTArray<float> OldDashed();
QvTArray<float> DotDash();
QvTArray<float> Phantom();
QvTArray<float> Dotted();
QvTArray<float> Dashed();
QvTArray<float> Chain();
QvTArray<float> Invisible();
QvTArray<float> Undefined();
