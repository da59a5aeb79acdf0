/// Shapes given by a formula: what all curves and surfaces share can be tested with them before and
/// beside the real kinds, whose own operations would hide it.
///
///     const QvPtr<QvgCurve> helix = FormulaCurve::Helix();
///
/// They have no operations of their own but points, derivatives and a box; surfaces also grow.
#pragma once

#include <cmath>
#include <functional>
#include <utility>

#include "geometry/core/QvgDomain.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

// Codes that no real kind has.
constexpr unsigned int kTypeFormulaCurve = 14399;
constexpr unsigned int kTypeFormulaSurface = 15099;

/// The n-th derivative of the sine: that of the cosine is SineDerivative(s, n + 1).
inline double SineDerivative(double s, int n) { return std::sin(s + n * QvgMath::Pi() / 2); }

class FormulaCurve final : public QvgShapeKind<FormulaCurve, QvgCurve, kTypeFormulaCurve> {
 public:
  /// The derivative of that order at s; the point for 0.
  using Formula = std::function<QvgVector3d(double s, int order)>;

  FormulaCurve(const QvgInterval& interval, Formula formula) : m_formula(std::move(formula)) {
    SetParam(QvgParam1d(interval, 1, 0));
  }

  /// One and a half turns about z, with the radius 2.
  static FormulaCurve* Helix() {
    return new FormulaCurve({0, 3 * QvgMath::Pi()}, [](double s, int order) {
      const double z = order == 0 ? s / 2 : order == 1 ? 0.5 : 0;
      return QvgVector3d(2 * SineDerivative(s, order + 1), 2 * SineDerivative(s, order), z);
    });
  }

  enum_QvStatus AnalyticEvaluatePoint(double s, double, bool, QvgVector3d& point) const override {
    point = m_formula(s, 0);
    return kStatusOk;
  }
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool, double, bool,
                                 QvgVector3d* out) const override {
    for (unsigned int i = 0; i <= order; ++i) out[i] = m_formula(s, static_cast<int>(i));
    return kStatusOk;
  }
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override {
    // Between two neighbours the curve leaves their box by less than their distance.
    constexpr int kSteps = 200;
    double gap = 0;
    for (int i = 0; i <= kSteps; ++i) {
      const QvgVector3d point = m_formula(interval.ParameterAt(double(i) / kSteps), 0);
      const double before = interval.ParameterAt(double(i > 0 ? i - 1 : 0) / kSteps);
      gap = std::max(gap, point.Distance(m_formula(before, 0)));
      box.Set(point);
    }
    box.Enlarge(gap);
    return kStatusOk;
  }

 private:
  Formula m_formula;
};

class FormulaSurface final : public QvgShapeKind<FormulaSurface, QvgSurface, kTypeFormulaSurface> {
 public:
  /// The derivative that is the i-th in u and the j-th in v; the point for 0 and 0.
  using Formula = std::function<QvgVector3d(const QvgVector2d& uv, int i, int j)>;

  FormulaSurface(const QvgDomain& domain, Formula formula) : m_formula(std::move(formula)) {
    SetParam(QvgParam2d(domain));
  }

  /// z = sin u cos v over [0, 4] x [0, 3].
  static FormulaSurface* Wave() {
    return new FormulaSurface({{0, 0}, {4, 3}}, [](const QvgVector2d& uv, int i, int j) {
      const double x = j > 0 || i > 1 ? 0 : i == 1 ? 1 : uv.x;
      const double y = i > 0 || j > 1 ? 0 : j == 1 ? 1 : uv.y;
      return QvgVector3d(x, y, SineDerivative(uv.x, i) * SineDerivative(uv.y, j + 1));
    });
  }

  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double, bool,
                                      QvgVector3d& point) const override {
    point = m_formula(auv, 0, 0);
    return kStatusOk;
  }
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool, bool, bool,
                                 double, bool, QvgVector3d* out) const override {
    for (int i = 0; i <= uOrder; ++i) {
      for (int j = 0; j <= vOrder; ++j) {
        out[QvgDerivatives::Index(i, j, vOrder)] = m_formula(auv, i, j);
      }
    }
    return kStatusOk;
  }
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override {
    constexpr int kSteps = 40;
    double gap = 0;
    for (int i = 0; i <= kSteps; ++i) {
      for (int j = 0; j <= kSteps; ++j) {
        const double s = double(i) / kSteps, t = double(j) / kSteps;
        const QvgVector3d point = m_formula(adomain.PointAt(s, t), 0, 0);
        const QvgVector2d before = adomain.PointAt(std::max(0, i - 1) / double(kSteps),
                                                   std::max(0, j - 1) / double(kSteps));
        gap = std::max(gap, point.Distance(m_formula(before, 0, 0)));
        box.Set(point);
      }
    }
    box.Enlarge(gap);
    return kStatusOk;
  }
  enum_QvStatus AnalyticScaleCanonique(double factor) override {
    m_formula = [=, before = m_formula](const QvgVector2d& uv, int i, int j) {
      return factor * before(uv, i, j);
    };
    return kStatusOk;
  }

 private:
  Formula m_formula;
};
