#pragma once

#include <cstddef>

#include "foundation/QvArrays.h"
#include "prc/model/QvPRCBase.h"

/// How an area is filled: with a colour or a material (QvSolidPattern), dots (QvDottingPattern),
/// lines (QvHatchingPattern) or copies of a drawing (QvVPicturePattern).
class QvPattern : public QvKind<QvPattern, QvPRCBase, kTypePattern> {
 public:
  /// The pattern that is drawn with this one, in the session's table; -1 for none.
  int NextPatternIndex() const { return m_next; }
  void SetNextPatternIndex(int index) { m_next = index; }

  /// Replaces the file structure's indexes of colours and materials by those that the maps have
  /// for them, or by -1.
  virtual void UpdateIndexes(const QvTArray<int>& /*colors*/, const QvTArray<int>& /*materials*/) {}

  // See QvSessionTable.  The next pattern doesn't count.
  virtual bool EqualData(const QvPattern& other) const = 0;
  virtual std::size_t DataHash() const = 0;
  virtual QvPattern* Clone() const = 0;

  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  int m_next = -1;
};
