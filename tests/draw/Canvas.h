#pragma once

#include <string>
#include <vector>

struct Color {
  float red = 0, green = 0, blue = 0;
  Color operator*(float f) const { return {red * f, green * f, blue * f}; }
  Color operator+(const Color& o) const { return {red + o.red, green + o.green, blue + o.blue}; }
};

/// A white picture on which the nearest of all that is drawn shows.  x runs to the right, y down,
/// both in pixels; z towards the viewer.
class Canvas {
 public:
  struct Point {
    double x, y, z;
  };
  struct Corner {
    Point point;
    Color color;
  };

  Canvas(int width, int height);

  /// The colours run from corner to corner.  An `alpha` below 1 lets show through what was drawn
  /// before.
  void Triangle(const Corner (&corners)[3], float alpha = 1);
  /// One pixel wide, and a little nearer than what it lies on: by `lift`.
  void Line(const Point& from, const Point& to, const Color& color, double lift);

  /// Answers false when the file cannot be written.
  bool Save(const std::string& path) const;

 private:
  void Draw(int column, int row, double z, const Color& color, float alpha);

  int m_width, m_height;  // of the finer grid that is drawn on
  std::vector<Color> m_colors;
  std::vector<double> m_depths;
};
