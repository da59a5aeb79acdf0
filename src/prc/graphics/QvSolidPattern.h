#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvgVector.h"
#include "prc/graphics/QvPattern.h"

/// Fills an area with one colour or one material, named by its index in the session's table.
class QvSolidPattern
    : public QvKind<QvSolidPattern, QvPattern, kTypeSolidPattern, kPrcSolidPattern> {
 public:
  QvSolidPattern() = default;
  QvSolidPattern(int index, bool isMaterial) : m_isMaterial(isMaterial) { SetIndex(index); }
  /// Filled with a picture of the session's table, `size` wide and high before it is scaled.  The
  /// angle is in radians.
  static QvPtr<QvSolidPattern> Create(int picture, const QvgVector2d& size,
                                      const QvgVector2d& origin, double angle, double scale);

  bool IsMaterial() const { return m_isMaterial; }
  int MaterialIndex() const { return m_isMaterial ? m_index : -1; }
  /// Of a material, that of its diffuse colour.  -1 for none.
  int ColorIndex() const;

  // See QvPattern.
  void UpdateIndexes(const QvTArray<int>& colors, const QvTArray<int>& materials) override;
  bool EqualData(const QvPattern& other) const override;
  std::size_t DataHash() const override;
  QvSolidPattern* Clone() const override { return new QvSolidPattern(*this); }
  int Deserialize2(QvDeserialization* reader) override;

 private:
  void SetIndex(int index);

  bool m_isMaterial = false;
  int m_index = -1;
};
