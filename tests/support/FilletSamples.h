#pragma once

#include <functional>

#include "geometry/blends/QvgGenericFilletCatia.h"
#include "geometry/core/QvgSeries.h"

/// A fillet given by formulas, which is then known at a few places alone:
///
///     const QvgFilletSamples samples = FilletFormula::Tube(9, 2, 0, angle).Sample(5, 1.5);
struct FilletFormula {
  using Number = QvgSeries<double>;
  using Vector = QvgSeries<QvgVector3d>;

  std::function<Vector(const Number& u)> spine, rails[2];
  std::function<Number(const Number& u)> angle;

  /// (radius cos u, radius sin u, height)
  static Vector Ring(const Number& u, const Number& radius, const Number& height) {
    Number cosine, sine;
    QvgCosSin(u, cosine, sine);
    const Number x = radius * cosine, y = radius * sine;
    return Vector::Each([&](int k) { return QvgVector3d(x.c[k], y.c[k], height.c[k]); });
  }
  static Number Constant(double value) { return Number(&value, 0); }

  /// A part of a torus about z: the section begins at `from`, seen from the tube's centre, and
  /// turns by `turn`, as the torus's own v does.
  static FilletFormula Tube(double major, double minor, double from, double turn) {
    const auto ring = [=](double angle) {
      return [=](const Number& u) {
        return Ring(u, Constant(major + minor * std::cos(angle)),
                    Constant(minor * std::sin(angle)));
      };
    };
    return {[=](const Number& u) { return Ring(u, Constant(major), {}); },
            {ring(from), ring(from + turn)},
            [=](const Number&) { return Constant(turn); }};
  }

  /// `places` of them over [0, length]; the second rail has v = 2.
  QvgFilletSamples Sample(int places, double length) const {
    QvgFilletSamples samples;
    samples.railParameter = samples.vRange[1] = 2;
    samples.orientation = -1;
    for (int i = 0; i < places; ++i) {
      const double here[] = {i * length / (places - 1), 1};
      const Number u(here, 1);
      samples.knots.Add(here[0]);
      samples.multiplicities.Add(i == 0 || i + 1 == places ? 6 : 3);
      for (const auto& curve : {rails[0], rails[1], spine}) {
        const Vector point = curve(u);
        samples.positions.Add(point.Derivative(0));
        samples.tangents.Add(point.Derivative(1));
        samples.secondDerivatives.Add(point.Derivative(2));
      }
      const Number turn = angle(u);
      samples.angles.Add(turn.Derivative(0));
      samples.angleDerivatives.Add(turn.Derivative(1));
      samples.angleSecondDerivatives.Add(turn.Derivative(2));
    }
    return samples;
  }
};
