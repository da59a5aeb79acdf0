#pragma once

#include <vector>

#include "foundation/QvArrays.h"
#include "prc/graphics/QvIndexByHash.h"
#include "prc/graphics/QvRgbColor.h"

/// All colours of an import.  Colours that look alike share an entry, and the first one that was
/// stored is the one shown.
///
/// An index counts channels, three for each colour: 0, 3, 6 and so on.
class QvRgbColors {
 public:
  /// The index of the first colour that `color` equals, or of a new one.
  unsigned int StoreColor(const QvRgbColor& color);
  /// The same without storing: -1 for a colour that is not there.
  int Index(const QvRgbColor& color) const;

  bool ValidColorIndex(int index) const {
    return index >= 0 && index % 3 == 0 && static_cast<unsigned int>(index) / 3 < NumberOfColors();
  }
  /// Black for an index that is not valid.
  QvRgbColor Color(int index) const {
    return ValidColorIndex(index) ? m_colors[index / 3] : QvRgbColor();
  }
  unsigned int NumberOfColors() const { return static_cast<unsigned int>(m_colors.size()); }

  void ReSet();

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// StoreColor for a list of channels, three for each color.
  void StoreColors(const QvTArray<float>& channels, QvTArray<unsigned int>& indexes);

 private:
  unsigned int FindEqual(const QvRgbColor& color) const;  // the first one, or their number

  std::vector<QvRgbColor> m_colors;
  QvIndexByHash m_byCell;  // see the source file
};
