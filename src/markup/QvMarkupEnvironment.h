#pragma once

#include <vector>

#include "foundation/QvMatrix.h"

/// A color of markups; white unless it is set.
struct QvMkEnvColor {
  /// From red, green and blue between 0 and 1, rounded down.
  void Set(const double rgb[3]);
  void Set(const unsigned char rgb[3]);

  unsigned char red = 255;
  unsigned char green = 255;
  unsigned char blue = 255;
};

/// What a markup is drawn with: a stack of matrices, which place its points, and one of colors.
/// The last of each is the current one; the first can't be taken off.
///
///     QvMarkupEnvironment environment;
///     environment.PushMatrix();
///     environment.Translate(10, 0, 0);
///     Draw(environment.TransformPoint(0, 0, 0));   // at (10, 0, 0)
///     environment.PopMatrix();
///
/// What is multiplied later acts first on the points.
class QvMarkupEnvironment {
 public:
  void PushMatrix() { m_matrices.push_back(m_matrices.back()); }
  void PopMatrix() {
    if (m_matrices.size() > 1) m_matrices.pop_back();
  }
  const QvMatrix& GetMatrix() const { return m_matrices.back(); }
  void LoadIdentity() { m_matrices.back().Unit(); }
  void MultMatrix(const QvMatrix& matrix) { m_matrices.back() *= matrix; }
  void Translate(double x, double y, double z);
  void Scale(double x, double y, double z);
  /// Adds k y to x.
  void BiaisX(double k);
  // In degrees.
  void RotateX(double angle) { Rotate(angle, 0, 0); }
  void RotateY(double angle) { Rotate(0, angle, 0); }
  void RotateZ(double angle) { Rotate(0, 0, angle); }

  QvgVector3d TransformPoint(double x, double y, double z) const {
    return GetMatrix() * QvgVector3d(x, y, z);
  }
  QvgVector3d TransformPoint(const QvgVector3d& point) const { return GetMatrix() * point; }
  /// The same for a direction.
  QvgVector3d RotatePoint(const QvgVector3d& direction) const;

  void PushAttrib() { m_colors.push_back(m_colors.back()); }
  void PopAttrib() {
    if (m_colors.size() > 1) m_colors.pop_back();
  }
  const QvMkEnvColor& GetColor() const { return m_colors.back(); }
  void SetColor(const double rgb[3]) { m_colors.back().Set(rgb); }
  void SetColor(const unsigned char rgb[3]);
  /// The last color that was set in bytes, whatever became of it; null for none.
  const QvMkEnvColor* GetLastColor() const { return m_hasLastColor ? &m_lastColor : nullptr; }

 private:
  void Rotate(double x, double y, double z);

  std::vector<QvMatrix> m_matrices{1};
  std::vector<QvMkEnvColor> m_colors{1};
  QvMkEnvColor m_lastColor;
  bool m_hasLastColor = false;
};
