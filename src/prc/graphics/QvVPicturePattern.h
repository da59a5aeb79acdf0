#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "prc/graphics/QvPattern.h"

class QvMarkupTessData;

/// Fills an area, or dresses a line, with copies of a small drawing, each in a cell of its own.
class QvVPicturePattern
    : public QvKind<QvVPicturePattern, QvPattern, kTypeVPicturePattern, kPrcVPicturePattern> {
 public:
  /// The cells are `boxSize` wide and high; -1 when that is nothing, 200 without a drawing.
  static enum_QvStatus Create(const QvPtr<QvMarkupTessData>& drawing, const QvgVector2d& boxSize,
                              QvPtr<QvVPicturePattern>& pattern);

  const QvgVector2d& BoxSize() const { return m_boxSize; }  // width and height of a cell
  const QvPtr<QvMarkupTessData>& BaseTessData() const { return m_drawing; }

  // See QvPattern.  The points of the drawing decide, not the cells.
  bool EqualData(const QvPattern& other) const override;
  std::size_t DataHash() const override;
  QvVPicturePattern* Clone() const override { return new QvVPicturePattern(*this); }
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvgVector2d m_boxSize = {-1, -1};
  QvPtr<QvMarkupTessData> m_drawing;
};
