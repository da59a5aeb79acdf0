/*
 * Works out which parallel lines of a hatching are needed to cover an area, and reads, compares
 * and hashes the patterns made of such lines. Dash lengths are looked up through the session's
 * line styles at each call, so they depend on what the table holds at that time.
 */
#include "prc/graphics/QvHatchingPattern.h"

#include <algorithm>
#include <cmath>

#include "geometry/core/QvgDomain.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvDataHash.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"

// Null without a style, and for lines made of drawings.
static const QvLinePattern* stLinePattern(unsigned short style) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  if (!styles.ValidIndex(style) || styles.Value(style)->IsLinePatternVPicture()) return nullptr;
  return &styles.Value(style)->LinePattern();
}

double QvHatchingPatternLine::PatternLength() const {
  const QvLinePattern* pattern = stLinePattern(m_style);
  double sum = 0;
  // Signs are ignored, so lengths 3 and -1 add up to 4. Without a pattern the sum stays 0.
  for (unsigned int i = 0; pattern && i < pattern->LengthsStartingStroke().GetSize(); ++i) {
    sum += std::fabs(pattern->LengthsStartingStroke()[i]);
  }
  return sum;
}

bool QvHatchingPatternLine::IsRealLength() const {
  const QvLinePattern* pattern = stLinePattern(m_style);
  return pattern && pattern->IsRealLength();
}

// How many steps fit between two coordinates.  A tiny step must not leave the range of numbers.
static int stCountSteps(double distance, double step) {
  const double count = distance / step;
  // NaN has no int value, so it counts as 0. The limit of 5e8 leaves room for the caller to add
  // the counts of two axes and one more line within an int.
  return std::isnan(count) ? 0 : static_cast<int>(std::clamp(count, -5e8, 5e8));
}

void QvHatchingPatternLine::ComputeNeedLineOccurence(const QvgDomain& domain, int& first,
                                                     int& last) const {
  // Where the next line crosses the axes through the start of this one.
  const float upright = static_cast<float>(QvgMath::Pi_2());
  const float reversed = static_cast<float>(QvgMath::Pi());
  // The angle is a float, so it is compared with constants rounded to float as well; the double
  // values would not match exactly.
  const bool isLevel = m_angle == 0 || std::fabs(m_angle) == reversed;
  const bool isUpright = std::fabs(m_angle) == upright;
  const double slope = std::tan(m_angle);
  // The next line moves the crossing with a level axis by x - y / slope and with an upright one by
  // y - x * slope. A line parallel to an axis has no crossing there, which 0 stands for.
  const double steps[2] = {isLevel     ? 0
                           : isUpright ? m_offset.x
                                       : m_offset.x - m_offset.y / slope,
                           isUpright ? 0 : m_offset.y - m_offset.x * slope};
  first = -1;
  last = 1;
  for (int axis = 0; axis < 2; ++axis) {
    if (QvgMath::IsZero(steps[axis])) continue;
    const int a = stCountSteps(domain.Min()[axis] - m_start[axis], steps[axis]);
    const int b = stCountSteps(domain.Max()[axis] - m_start[axis], steps[axis]);
    first += std::min(a, b);
    last += std::max(a, b);
  }
}

constexpr double kSquareTolerance = QvgMath::ZeroTol();  // of the distance between points

bool QvHatchingPatternLine::operator==(const QvHatchingPatternLine& other) const {
  return m_start.SquareDistance(other.m_start) <= kSquareTolerance &&
         m_offset.SquareDistance(other.m_offset) <= kSquareTolerance &&
         QvgMath::IsEqual(m_angle, other.m_angle) && m_style == other.m_style;
}

int QvHatchingPatternLine::Deserialize(QvDeserialization* reader) {
  if (!m_start.Deserialize(reader) || !m_offset.Deserialize(reader)) return 0;
  double angle = 0;
  if (!reader->Read(angle)) return 0;
  m_angle = static_cast<float>(angle);
  return DeserializeLineAttr(reader, m_style);
}

void QvHatchingPattern::AddLine(const QvHatchingPatternLine& line) {
  if (std::find(m_lines.begin(), m_lines.end(), line) == m_lines.end()) m_lines.push_back(line);
}

bool QvHatchingPattern::EqualData(const QvPattern& other) const {
  const auto* hatching = QvCast<QvHatchingPattern>(&other);
  return hatching && m_lines == hatching->m_lines;
}

std::size_t QvHatchingPattern::DataHash() const {
  std::size_t hash = m_lines.size();
  for (const QvHatchingPatternLine& line : m_lines) {
    hash = QvDataHash(this, hash, line.Style(), line.Angle());
    for (const QvgVector2d& v : {line.Start(), line.Offset()}) {
      for (const double value : {v.x, v.y}) {
        // Equality limits the square of the distance, so the size for a single coordinate is its
        // root.
        hash = QvDataHash(this, hash, QvHashCell(value, std::sqrt(kSquareTolerance)));
      }
    }
  }
  return hash;
}

int QvHatchingPattern::Deserialize2(QvDeserialization* reader) {
  if (!QvPattern::Deserialize2(reader)) return 0;
  // Lines from a file bypass AddLine, so repeated ones stay in the list, in the file's order.
  const auto readLine = [&] {
    QvHatchingPatternLine line;
    if (!line.Deserialize(reader)) return 0;
    m_lines.push_back(line);
    return 1;
  };
  if (!reader->ReadList(readLine)) return 0;
  return reader->CheckSchemaForNewData(kPrcHatchingPattern) ? 1 : reader->Fail();
}
