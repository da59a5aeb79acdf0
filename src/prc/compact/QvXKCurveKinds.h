#pragma once

#include <vector>

#include "foundation/QvArrays.h"
#include "prc/compact/QvXKCurve.h"

// The kinds of QvXKCurve.  Each holds what its record holds; points stand on the grid of vertices
// once they were packed.

class QvXKLine : public QvXKKind<QvXKCurve, kTypeXKLine> {
 public:
  using QvXKKind::QvXKKind;

  // See QvXKCurve.
  int Deserialize(QvXKRecordReader&) override { return 1; }
  enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                               QvPtr<QvgCurve>& curve) const override;
};

/// All kinds of arcs.
class QvXKCircle : public QvXKKind<QvXKCurve, kTypeXKCircle> {
 public:
  using QvXKKind::QvXKKind;
};

/// The shorter of the two arcs about a centre, or the longer one.
class QvXKClassicalCircle : public QvXKKind<QvXKCircle, kTypeXKClassicalCircle> {
 public:
  QvXKClassicalCircle() = default;
  QvXKClassicalCircle(const QvgVector3d& start, const QvgVector3d& end, const QvgVector3d& centre,
                      bool isMajorArc)
      : QvXKKind(start, end), m_centre(centre), m_isMajorArc(isMajorArc) {}

  const QvgVector3d& Centre() const { return m_centre; }
  bool IsMajorArc() const { return m_isMajorArc; }

  // See QvXKCurve.
  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                               QvPtr<QvgCurve>& curve) const override;

 protected:
  QvgVector3d m_centre;
  bool m_isMajorArc = false;
};

/// The arc that leads through a third point.
class QvXKLineUpPointsCircle : public QvXKKind<QvXKCircle, kTypeXKLineUpPointsCircle> {
 public:
  QvXKLineUpPointsCircle() = default;
  QvXKLineUpPointsCircle(const QvgVector3d& start, const QvgVector3d& end, const QvgVector3d& point)
      : QvXKKind(start, end), m_point(point) {}

  const QvgVector3d& ArcPoint() const { return m_point; }

  // See QvXKCurve.
  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                               QvPtr<QvgCurve>& curve) const override;

 private:
  QvgVector3d m_point;
};

/// A whole turn about an axis, anticlockwise as seen from where the normal points to.
class QvXKSameVerticesCircle
    : public QvXKKind<QvXKClassicalCircle, kTypeXKSameVerticesCircle> {
 public:
  QvXKSameVerticesCircle() = default;
  QvXKSameVerticesCircle(const QvgVector3d& start, const QvgVector3d& end,
                         const QvgVector3d& centre, const QvgVector3d& normal)
      : QvXKKind(start, end, centre, /*isMajorArc=*/false), m_normal(normal) {}

  /// Of any length: the longer it is, the less it loses on the grid.
  const QvgVector3d& Normal() const { return m_normal; }

  // See QvXKCurve.
  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                               QvPtr<QvgCurve>& curve) const override;

 private:
  QvgVector3d m_normal;
};

/// A cubic spline through points, with a direction at each.
class QvXKBSplineHermiteCurve : public QvXKKind<QvXKCurve, kTypeXKBSplineHermiteCurve> {
 public:
  QvXKBSplineHermiteCurve() = default;
  /// `steps` lead to each inner point from the one before it: there are two less of them than of
  /// `tangents`.  Both stand on the grid of T/2 unless their width is 31.
  QvXKBSplineHermiteCurve(const QvgVector3d& start, const QvgVector3d& end,
                          const QvTStructArray<QvgVector3d>& steps,
                          const QvTStructArray<QvgVector3d>& tangents, unsigned int widthOfSteps,
                          unsigned int widthOfTangents, double smallestStep)
      : QvXKKind(start, end),
        m_steps(steps),
        m_tangents(tangents),
        m_widthOfSteps(widthOfSteps),
        m_widthOfTangents(widthOfTangents),
        m_smallestStep(smallestStep) {}

  const QvTStructArray<QvgVector3d>& ArrayOfPt() const { return m_steps; }
  const QvTStructArray<QvgVector3d>& ArrayOfTgte() const { return m_tangents; }
  // The bits of each coordinate, its sign included; 31 stands for full doubles.
  unsigned int WidthOfPoints() const { return m_widthOfSteps; }
  unsigned int WidthOfTangents() const { return m_widthOfTangents; }

  // See QvXKCurve.
  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                               QvPtr<QvgCurve>& curve) const override;

 private:
  QvTStructArray<QvgVector3d> m_steps;
  QvTStructArray<QvgVector3d> m_tangents;
  unsigned int m_widthOfSteps = 0;  // known only of what was packed
  unsigned int m_widthOfTangents = 0;
  double m_smallestStep = 0.0;  // between two knots
};

/// Curves one behind the other, each with its own ends.  They become one spline.
class QvXKCompositeCurve : public QvXKKind<QvXKCurve, kTypeXKCompositeCurve> {
 public:
  QvXKCompositeCurve() = default;
  QvXKCompositeCurve(const QvgVector3d& start, const QvgVector3d& end, unsigned int dimension,
                     bool isClosed, std::vector<std::unique_ptr<QvXKCurve>> parts, double tolerance)
      : QvXKKind(start, end),
        m_parts(std::move(parts)),
        m_dimension(dimension),
        m_isClosed(isClosed),
        m_tolerance(tolerance) {}

  /// Their ends are GetStartPt and GetEndPt.
  const std::vector<std::unique_ptr<QvXKCurve>>& ArrayOfCurves() const { return m_parts; }
  unsigned int Dimension() const { return m_dimension; }
  bool IsClosed() const { return m_isClosed; }

  // See QvXKCurve.
  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus ComputeQvCurve(const QvgVector3d& start, const QvgVector3d& end,
                               QvPtr<QvgCurve>& curve) const override;

 private:
  std::vector<std::unique_ptr<QvXKCurve>> m_parts;
  unsigned int m_dimension = 3;
  bool m_isClosed = false;
  double m_tolerance = 0.0;  // of the joints
};
