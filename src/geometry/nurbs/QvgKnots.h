#pragma once

#include <TColStd_Array1OfReal.hxx>
#include <cstdint>

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"

/// One parameter of a B-spline: its degree, its distinct knots in rising order, and how often each
/// counts (its multiplicity).
struct QvgKnots {
  unsigned int degree = 0;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;

  /// From a flat sequence, which repeats each knot as often as it counts.
  static QvgKnots FromFlat(const QvTArray<double>& flat, unsigned int degree);
  /// The reverse.  Only for knots whose CountPoles is that of poles that exist: a file may claim
  /// billions.
  QvTArray<double> ToFlat() const;

  /// How many control points belong to the knots.  None, or less, when these are too few.
  std::int64_t CountPoles() const;

  /// Whether the spans are Bezier pieces: each inner knot counts as often as the degree says.
  bool IsPiecewiseBezier() const;

  /// The other end of the first or the last span.
  double GetInnerKnot(bool atEnd) const { return knots[GetInnerIndex(atEnd)]; }
  /// How often that knot has to be inserted before the span is a Bezier piece.
  unsigned int CountMissingInEndSpan(bool atEnd) const {
    const unsigned int mult = mults[GetInnerIndex(atEnd)];
    return mult < degree ? degree - mult : 0;
  }

  /// What is missing here so that these become the knots of both: `missing` holds knots in rising
  /// order, and how often each has to be inserted.  The two have the same ends and degree.
  void FindMissing(const QvgKnots& other, QvgKnots& missing) const;

 private:
  int GetInnerIndex(bool atEnd) const { return atEnd ? static_cast<int>(knots.GetSize()) - 2 : 1; }
};

/// Whether the knot b, which follows a in a flat sequence, is the same one: at most the next larger
/// number.  Careful: every smaller b counts as the same, too.
bool TestKnotsEqual(double a, double b);

// What a caller can ask before a B-spline is made.  No creation asks: files hold others, too.

/// Whether no knot is smaller than the one before it.
bool IsKnotValid(const QvTArray<double>& knots);
/// Whether all weights lie between 0.001 and 100.
bool IsWeightValid(const QvTArray<double>& weights);
/// Whether the first and the last knot count as often as the curve needs to start and end in its
/// control points, and none between them so often that it breaks.
bool IsMultValid(const QvTArray<unsigned int>& mults, unsigned int degree);

/// Stretches the knots so that they run from a to b.
enum_QvStatus Knot_Array_Reparametrize(TColStd_Array1OfReal& knots, const double& a,
                                       const double& b);
