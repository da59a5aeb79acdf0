#pragma once

#include <vector>

#include "foundation/QvgVector.h"
#include "prc/graphics/QvPattern.h"

class QvgDomain;

/// Equal parallel lines, each an offset away from the one before it.
class QvHatchingPatternLine {
 public:
  QvHatchingPatternLine() = default;
  QvHatchingPatternLine(const QvgVector2d& start, const QvgVector2d& offset, float angle,
                        unsigned short style)
      : m_start(start), m_offset(offset), m_angle(angle), m_style(style) {}

  const QvgVector2d& Start() const { return m_start; }    // a point of the first line
  const QvgVector2d& Offset() const { return m_offset; }
  float Angle() const { return m_angle; }                 // of the lines, in radians
  unsigned short Style() const { return m_style; }        // in the session; 0xFFFF for none

  /// The length after which the dashes of the lines repeat; 0 for lines made of drawings.
  double PatternLength() const;
  /// Whether the dashes have real lengths.
  bool IsRealLength() const;
  /// The numbers of the first and the last line that cover `domain`; the one at Start is number 0.
  void ComputeNeedLineOccurence(const QvgDomain& domain, int& first, int& last) const;

  bool operator==(const QvHatchingPatternLine& other) const;
  int Deserialize(QvDeserialization* reader);

 private:
  QvgVector2d m_start;
  QvgVector2d m_offset;
  float m_angle = 0;
  unsigned short m_style = 0xFFFF;
};

/// Fills an area with one or more sets of parallel lines.
class QvHatchingPattern
    : public QvKind<QvHatchingPattern, QvPattern, kTypeHatchingPattern, kPrcHatchingPattern> {
 public:
  const std::vector<QvHatchingPatternLine>& LinesDef() const { return m_lines; }
  void AddLine(const QvHatchingPatternLine& line);  // equal ones are kept once

  // See QvPattern.
  bool EqualData(const QvPattern& other) const override;
  std::size_t DataHash() const override;
  QvHatchingPattern* Clone() const override { return new QvHatchingPattern(*this); }
  int Deserialize2(QvDeserialization* reader) override;

 private:
  std::vector<QvHatchingPatternLine> m_lines;
};
