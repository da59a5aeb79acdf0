#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "prc/graphics/QvPattern.h"

/// Fills an area with dots, in a square grid or zigzag.
class QvDottingPattern
    : public QvKind<QvDottingPattern, QvPattern, kTypeDottingPattern, kPrcDottingPattern> {
 public:
  /// 20 for a pitch that is not above 0.
  static enum_QvStatus Create(double pitch, QvPtr<QvDottingPattern>& pattern);

  double Pitch() const { return m_pitch; }
  bool ZigZag() const { return m_zigzag; }
  void SetZigZag(bool zigzag) { m_zigzag = zigzag; }
  int ColorIndex() const { return m_color; }  // -1 for none
  void SetColorIndex(int index) { m_color = index; }

  // See QvPattern.
  void UpdateIndexes(const QvTArray<int>& colors, const QvTArray<int>& materials) override;
  bool EqualData(const QvPattern& other) const override;
  std::size_t DataHash() const override;
  QvDottingPattern* Clone() const override { return new QvDottingPattern(*this); }
  int Deserialize2(QvDeserialization* reader) override;

 private:
  double m_pitch = 1;
  bool m_zigzag = false;
  int m_color = -1;
};
