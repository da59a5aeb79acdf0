#pragma once

#include <string>
#include <vector>

struct Colour {
  float red = 0, green = 0, blue = 0;
  Colour operator*(float f) const { return {red * f, green * f, blue * f}; }
  Colour operator+(const Colour& o) const { return {red + o.red, green + o.green, blue + o.blue}; }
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
    Colour colour;
  };

  Canvas(int width, int height);

  /// The colours run from corner to corner.  An `alpha` below 1 lets show through what was drawn
  /// before.
  void Triangle(const Corner (&corners)[3], float alpha = 1);
  /// One pixel wide, and a little nearer than what it lies on: by `lift`.
  void Line(const Point& from, const Point& to, const Colour& colour, double lift);

  /// Answers false when the file cannot be written.
  bool Save(const std::string& path) const;

 private:
  void Draw(int column, int row, double z, const Colour& colour, float alpha);

  int m_width, m_height;  // of the finer grid that is drawn on
  std::vector<Colour> m_colours;
  std::vector<double> m_depths;
};
