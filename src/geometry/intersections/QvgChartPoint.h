#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

// What an intersection curve is made from; see QvgIntersectionCurve.h.

/// A point between two chart points that was hard to find: searches near it start from there.
struct QvgGuessPoint {
  QvgVector3d point;
  QvgVector2d uv[2];  // on either surface
  double parameter = 0.0;
};

/// Where one is to search for a point between two known ones: the parameters and the (u, v) of
/// these. `ratio` tells how far the wanted parameter lies between them, from 0 to 1.
struct QvgGuessInterval {
  double low = 0.0, high = 0.0;
  QvgVector2d uvLow[2], uvHigh[2];  // on either surface
  double ratio = 0.0;
};

/// A point of an intersection curve, known exactly.  The segment up to the next one belongs to it.
struct QvgChartPoint {
  QvgVector3d point;
  QvgVector2d uv[2];    // on either surface
  QvgVector3d tangent;  // of unit length, the way s grows
  double parameter = 0.0;
  double curvatureRadius = 0.0;  // roughly; 1000 where the curve is straight

  bool OnSurface1() const { return Has(kOnSurface1); }
  bool OnSurface2() const { return Has(kOnSurface2); }
  bool OnTwoSurfaces() const { return OnSurface1() && OnSurface2(); }
  /// Whether the point was given, and not found beyond the ends later.
  bool InitialPoint() const { return Has(kInitial); }
  void SetOnSurface1(bool is) { Set(kOnSurface1, is); }
  void SetOnSurface2(bool is) { Set(kOnSurface2, is); }
  void SetInitialPoint(bool is) { Set(kInitial, is); }

  /// Whether a surface (0 or 1) turns over on the segment, so that u and v run back at its end;
  /// true only when it was tested.
  bool IsSurfReversed(int surface) const { return Has(surface == 0 ? 0x08 : 0x20); }
  bool IsSurfReversedTested(int surface) const { return Has(surface == 0 ? 0x10 : 0x40); }
  /// Also notes that it was tested.
  void SetIsSurfReversed(int surface, bool is) {
    Set(surface == 0 ? 0x08 : 0x20, is);
    Set(surface == 0 ? 0x10 : 0x40, true);
  }

  /// All of these as files store them, one bit each.
  unsigned char Flags() const { return m_flags; }
  void SetFlags(unsigned char flags) { m_flags = flags; }

  /// The radius of a circle that has the tangents of both points there; 1000 for a straight way.
  double CurvatureRadiusTo(const QvgChartPoint& next) const;
  /// Where the curve should pass the plane across the chord to the next point, `ratio` along it,
  /// and which way.  A guess that needs no surfaces, and meets arcs of up to an eighth of a turn
  /// within 1e-5 of their radius.
  QvgVector3d GuessPointTo(const QvgChartPoint& next, double ratio,
                           QvgVector3d* direction = nullptr) const;

  const QvTStructArray<QvgGuessPoint>& GuessPoints() const { return m_guesses; }
  /// Keeps them by rising parameter.
  void AddGuess(const QvgGuessPoint& guess);
  /// Narrows an interval that holds t, by the guess points of the segment, and sets its ratio.
  void FindParametricGuessInterval(double t, QvgGuessInterval& interval) const;

 private:
  enum : unsigned char { kOnSurface1 = 0x01, kOnSurface2 = 0x02, kInitial = 0x04 };
  bool Has(int bit) const { return m_flags & bit; }
  void Set(int bit, bool is) {
    m_flags = static_cast<unsigned char>(is ? m_flags | bit : m_flags & ~bit);
  }

  unsigned char m_flags = kInitial;
  QvTStructArray<QvgGuessPoint> m_guesses;
};

/// What a curve does at an end, as files store it.  Values without a name here mean nothing.
enum EIntersectionLimitType : unsigned int {
  /// The surfaces touch there, or one of them has no normal: the curve can't go on, and its last
  /// segment may have no length.
  kLimitSingular = 1,
  kLimitPlain = 2,
};

/// An end of an intersection curve, or of the boundary of a blend.
class QvgIntersectionCurveLimit {
 public:
  QvgIntersectionCurveLimit() = default;
  QvgIntersectionCurveLimit(const QvgVector3d& point, EIntersectionLimitType type)
      : m_point(point), m_type(type) {}

  const QvgVector3d& Point() const { return m_point; }
  EIntersectionLimitType Type() const { return m_type; }
  void SetType(EIntersectionLimitType type) { m_type = type; }
  bool IsSingular() const { return m_type == kLimitSingular; }

 private:
  QvgVector3d m_point;
  EIntersectionLimitType m_type = kLimitPlain;
};
