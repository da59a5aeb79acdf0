#include "prc/graphics/QvRgbColors.h"

#include <cmath>
#include <functional>

// Colours are found by the cell of colour space that they lie in.  A cell is 4/255 wide, and equal
// colours are at most 1.5/255 apart: so those equal to a colour lie in at most two cells along
// each channel.  No cell ever holds more than a few colours, as equal ones are stored once.
static std::size_t stCell(const QvRgbColor& color, double red, double green, double blue) {
  const std::hash<double> hash;
  const auto cell = [&](float channel, double steps) {
    return hash(std::floor((255.0 * channel + steps) / 4.0));
  };
  return (cell(color.Red(), red) * 31 + cell(color.Green(), green)) * 31 +
         cell(color.Blue(), blue);
}

unsigned int QvRgbColors::FindEqual(const QvRgbColor& color) const {
  constexpr double window[] = {-1.6, 1.6};  // a little more than the 1.5, for rounding
  unsigned int found = m_colors.GetSize();
  for (const double red : window) {
    for (const double green : window) {
      for (const double blue : window) {
        const auto [first, last] = m_byCell.equal_range(stCell(color, red, green, blue));
        for (auto it = first; it != last; ++it) {
          if (it->second < found && color == m_colors[it->second]) found = it->second;
        }
      }
    }
  }
  return found;
}

unsigned int QvRgbColors::StoreColor(const QvRgbColor& color) {
  const unsigned int found = FindEqual(color);
  if (found == m_colors.GetSize()) {
    m_colors.Add(color);
    // An infinite one, or one that is no number, equals none and would only fill up a cell.
    if (color == color) m_byCell.emplace(stCell(color, 0, 0, 0), found);
  }
  return 3 * found;
}

void QvRgbColors::ReSet() {
  m_colors.ReSet();
  m_byCell.clear();
}
