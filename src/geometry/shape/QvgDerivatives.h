#pragma once

/// Where a surface's evaluation writes what.  For derivatives up to the order m in u and n in v
/// the caller gives an array of (m + 1) (n + 1) vectors:
///
///     QvgVector3d d[QvgDerivatives::Count(1, 1)];       // S, Sv, Su, Suv: v runs fastest
///     surface.Evaluate(uv, /*order=*/1, tol, /*onExtension=*/false, d);
///     const QvgVector3d& su = d[QvgDerivatives::Index(1, 0, /*vOrder=*/1)];
struct QvgDerivatives {
  static constexpr int Count(int uOrder, int vOrder) { return (uOrder + 1) * (vOrder + 1); }

  /// The place of the derivative that is the i-th in u and the j-th in v; `vOrder` is the n above.
  static constexpr int Index(int i, int j, int vOrder) { return (vOrder + 1) * i + j; }
};
