#include "prc/graphics/QvRgbColors.h"

#include <cmath>
#include <cstdint>
#include <cstring>

// Colours are found by the cell of colour space that they lie in.  A cell is 4/255 wide, and equal
// colours are at most 1.5/255 apart: so those equal to a colour lie in at most two cells along
// each channel.  No cell ever holds more than a few colours, as equal ones are stored once.

// The number of a channel's cell, or of the one so many steps of 1/255 away, as a hash.
static std::uint64_t stCell(float channel, double steps) {
  const float cell = static_cast<float>(std::floor((255.0 * channel + steps) / 4));
  std::uint32_t bits = 0;
  std::memcpy(&bits, &cell, sizeof bits);
  return bits;
}

static std::uint64_t stHash(std::uint64_t red, std::uint64_t green, std::uint64_t blue) {
  constexpr std::uint64_t factor = 0xff51afd7ed558ccd;
  return ((red * factor) + green) * factor + blue;
}

unsigned int QvRgbColors::FindEqual(const QvRgbColor& color) const {
  const float channels[3] = {color.Red(), color.Green(), color.Blue()};
  std::uint64_t cells[3][2];
  int isSplit = 0;  // a bit for each channel whose window reaches into two cells
  for (int i = 0; i < 3; ++i) {
    cells[i][0] = stCell(channels[i], -1.6);  // a little more than the 1.5, for rounding
    cells[i][1] = stCell(channels[i], 1.6);
    if (cells[i][0] != cells[i][1]) isSplit |= 1 << i;
  }
  unsigned int found = NumberOfColors();
  for (int corner = 0; corner < 8; ++corner) {
    if ((corner & isSplit) != corner) continue;
    found = m_byCell.FindFirst(
        stHash(cells[0][corner & 1], cells[1][corner >> 1 & 1], cells[2][corner >> 2]), found,
        [&](unsigned int index) { return color == m_colors[index]; });
  }
  return found;
}

unsigned int QvRgbColors::StoreColor(const QvRgbColor& color) {
  const unsigned int found = FindEqual(color);
  if (found == NumberOfColors()) {
    m_colors.push_back(color);
    // An infinite one, or one that is no number, equals none and would only fill up a cell.
    const std::uint64_t own[3] = {stCell(color.Red(), 0), stCell(color.Green(), 0),
                                  stCell(color.Blue(), 0)};
    if (color == color) m_byCell.Add(stHash(own[0], own[1], own[2]), found);
  }
  return 3 * found;
}

void QvRgbColors::StoreColors(const QvTArray<float>& channels, QvTArray<unsigned int>& indexes) {
  indexes.SetSize(static_cast<int>(channels.GetSize() / 3));
  const float* rgb = channels.begin();
  for (unsigned int& index : indexes) {
    index = StoreColor({rgb[0], rgb[1], rgb[2]});
    rgb += 3;
  }
}

int QvRgbColors::Index(const QvRgbColor& color) const {
  const unsigned int found = FindEqual(color);
  return found == NumberOfColors() ? -1 : static_cast<int>(3 * found);
}

void QvRgbColors::ReSet() {
  m_colors.clear();
  m_byCell.ReSet();
}
