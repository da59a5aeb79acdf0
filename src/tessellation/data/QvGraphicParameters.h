#pragma once

#include "geometry/core/QvgBoundingBox.h"

/// How finely curves and faces are cut into straight pieces and triangles.
///
/// The chord height, the largest distance between a curve and its pieces, follows from the size of
/// the item: the diagonal of its box, divided by the ratio.  Items that belong together get one
/// chord height, from the box of them all.
class QvGraphicParameters {
 public:
  double ChordHeightRatio() const { return m_chordHeightRatio; }
  void SetChordHeightRatio(double ratio) { m_chordHeightRatio = ratio; }

  /// In model units; 0 as long as it must follow from the item's own box.
  double ChordHeight() const { return m_chordHeight; }
  void SetChordHeight(double height) { m_chordHeight = height; }
  bool BoxMustBeCalculated() const { return m_chordHeight == 0.0; }

  /// The box that the chord height follows from.
  const QvgBoundingBox& Box() const { return m_box; }
  void SetBox(const QvgBoundingBox& box) { m_box = box; }

  /// The largest turn between two pieces of a curve, in degrees.
  double AngleToleranceDeg() const { return m_angleToleranceDeg; }
  void SetAngleToleranceDeg(double angle) { m_angleToleranceDeg = angle; }

 private:
  double m_chordHeightRatio = 600.0;
  double m_chordHeight = 0.0;
  QvgBoundingBox m_box;
  double m_angleToleranceDeg = 40.0;
};
