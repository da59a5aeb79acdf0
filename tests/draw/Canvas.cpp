/*
 * Paints triangles and lines into a grid finer than the picture, with a colour and a depth for
 * each grid point, and writes the averaged colours as a PNG. Triangle and Line find the grid
 * points they cover and hand them to Draw, which alone compares depths and mixes colours. As a
 * translucent colour is mixed with what is already there, the order of the calls shows in the
 * picture.
 */
#include "tests/draw/Canvas.h"

#include <png.h>

#include <algorithm>
#include <cmath>

namespace {

constexpr int kFiner = 3;  // grid points in a pixel, each way, so that edges look smooth
// In pixels.  Of two faces in one plane the first one shows all over: rounding would make patches.
constexpr double kSameDepth = 1e-3;

}  // namespace

Canvas::Canvas(int width, int height)
    : m_width(width * kFiner),
      m_height(height * kFiner),
      m_colors(std::size_t(m_width) * m_height, Color{1, 1, 1}),
      m_depths(m_colors.size(), -HUGE_VAL) {}

void Canvas::Draw(int column, int row, double z, const Color& color, float alpha) {
  const std::size_t place = std::size_t(row) * m_width + column;
  // Put this way round, the test refuses a z that is NaN too.
  if (!(z > m_depths[place] + kSameDepth)) return;
  m_colors[place] = color * alpha + m_colors[place] * (1 - alpha);
  // A translucent colour leaves the depth as it was, so what comes later behind it is still
  // painted.
  if (alpha == 1) m_depths[place] = z;
}

void Canvas::Triangle(const Corner (&corners)[3], float alpha) {
  const Point &a = corners[0].point, &b = corners[1].point, &c = corners[2].point;
  const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
  // The area is doubled and signed. Corners may turn either way, since the shares below are
  // divided by the same sign; zero and NaN end here.
  if (!(std::fabs(area) > 0)) return;
  const auto first = [](double least) { return std::max(0, int(std::ceil(least * kFiner))); };
  const auto last = [](double most, int size) {
    return int(std::min(size - 1.0, std::floor(most * kFiner)));
  };
  const int firstColumn = first(std::min({a.x, b.x, c.x}));
  const int lastColumn = last(std::max({a.x, b.x, c.x}), m_width);
  const int lastRow = last(std::max({a.y, b.y, c.y}), m_height);
  for (int row = first(std::min({a.y, b.y, c.y})); row <= lastRow; ++row) {
    for (int column = firstColumn; column <= lastColumn; ++column) {
      const double x = double(column) / kFiner - a.x, y = double(row) / kFiner - a.y;
      // With a = (0,0), b = (4,0), c = (0,4) the area is 16, and the point (1,2) gets 0.25 of b,
      // 0.5 of c and 0.25 of a.
      const double ofB = (x * (c.y - a.y) - (c.x - a.x) * y) / area;
      const double ofC = ((b.x - a.x) * y - x * (b.y - a.y)) / area;
      const double ofA = 1 - ofB - ofC;
      if (ofA < 0 || ofB < 0 || ofC < 0) continue;
      const Color color = corners[0].color * float(ofA) + corners[1].color * float(ofB) +
                            corners[2].color * float(ofC);
      Draw(column, row, a.z * ofA + b.z * ofB + c.z * ofC, color, alpha);
    }
  }
}

void Canvas::Line(const Point& from, const Point& to, const Color& color, double lift) {
  const double length = std::max(std::fabs(to.x - from.x), std::fabs(to.y - from.y)) * kFiner;
  if (!(length < 1e6)) return;
  // One step more than the grid points on the longer axis, so no step skips one; a line without
  // length still gives a dot.
  const int steps = int(length) + 1;
  for (int i = 0; i <= steps; ++i) {
    const double share = double(i) / steps;
    const double x = from.x + (to.x - from.x) * share, y = from.y + (to.y - from.y) * share;
    const int column = int(std::floor(x * kFiner)), row = int(std::floor(y * kFiner));
    for (int dy = 0; dy < kFiner; ++dy) {
      for (int dx = 0; dx < kFiner; ++dx) {
        const int c = column + dx - kFiner / 2, r = row + dy - kFiner / 2;
        if (c < 0 || r < 0 || c >= m_width || r >= m_height) continue;
        Draw(c, r, from.z + (to.z - from.z) * share + lift, color, 1);
      }
    }
  }
}

bool Canvas::Save(const std::string& path) const {
  png_image image = {};
  image.version = PNG_IMAGE_VERSION;
  image.width = m_width / kFiner;
  image.height = m_height / kFiner;
  image.format = PNG_FORMAT_RGB;
  std::vector<unsigned char> bytes;
  for (int row = 0; row < m_height; row += kFiner) {
    for (int column = 0; column < m_width; column += kFiner) {
      Color sum;
      for (int i = 0; i < kFiner * kFiner; ++i) {
        sum = sum + m_colors[std::size_t(row + i / kFiner) * m_width + column + i % kFiner];
      }
      for (const float channel : {sum.red, sum.green, sum.blue}) {
        const float mean = channel / (kFiner * kFiner);
        // Sums of colours may exceed 1, so they are clamped before they become bytes.
        bytes.push_back(static_cast<unsigned char>(std::clamp(mean, 0.0f, 1.0f) * 255 + 0.5f));
      }
    }
  }
  return png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr) != 0;
}
