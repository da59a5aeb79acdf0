#pragma once

#include "brep/QvTopoItem.h"
#include "geometry/core/QvgBoundingBox.h"

/// The point where edges end, shared by them.  It stands for a ball: curves and surfaces that end
/// within its tolerance meet there.
class QvVertex : public QvKind<QvVertex, QvTopoItem, kTypeVertex, kPrcTopologyFamily> {
 public:
  /// `out` is a new vertex of the same kind, without name and attributes, that the caller owns.
  virtual enum_QvStatus Copy(QvVertex*& out) const = 0;

  virtual QvgVector3d Point3d() const = 0;
  virtual double SquareTolerance() const = 0;
  virtual double GetTolerance() const;

  /// The measured positions.  Only add to them.  A vertex that keeps none answers a list that
  /// nobody reads: what is added there changes nothing.
  virtual QvTStructArray<QvgVector3d>& Positions();
};

/// A vertex with one position and a tolerance of its own.
class QvUniqueVertex
    : public QvKind<QvUniqueVertex, QvVertex, kTypeUniqueVertex, kPrcUniqueVertex> {
 public:
  QvUniqueVertex() = default;
  explicit QvUniqueVertex(double tolerance) : m_tolerance(tolerance) {}
  QvUniqueVertex(const QvgVector3d& point, double tolerance)
      : m_point(point), m_tolerance(tolerance) {}

  void SetPoint3d(const QvgVector3d& point) { m_point = point; }
  void SetTolerance(double tolerance) { m_tolerance = tolerance; }

  // See QvVertex.
  enum_QvStatus Copy(QvVertex*& out) const override;
  QvgVector3d Point3d() const override { return m_point; }
  double SquareTolerance() const override { return m_tolerance * m_tolerance; }
  double GetTolerance() const override { return m_tolerance; }

 private:
  QvgVector3d m_point;
  double m_tolerance = 0.0;
};

/// A vertex known by several positions, such as the ends of the curves that meet there.  Its point
/// is their mean, its tolerance the largest distance between two of them.
class QvMultipleVertex
    : public QvKind<QvMultipleVertex, QvVertex, kTypeMultipleVertex, kPrcMultipleVertex> {
 public:
  // See QvVertex.  Without positions the point is the origin.
  enum_QvStatus Copy(QvVertex*& out) const override;
  QvgVector3d Point3d() const override;
  double SquareTolerance() const override;
  QvTStructArray<QvgVector3d>& Positions() override { return m_positions; }

  const QvTStructArray<QvgVector3d>& GetPositions() const { return m_positions; }

 protected:
  QvTStructArray<QvgVector3d> m_positions;

 private:
  void Measure() const;

  // Every coedge asks for the point and the tolerance: of the positions, each is looked at once.
  mutable unsigned int m_measured = 0;
  mutable QvgVector3d m_sum;
  mutable QvgBoundingBox m_box;
  mutable double m_squareTolerance = 0.0;
};

/// The same, and where on which curve each position was measured.
class QvMultipleParamVertex
    : public QvKind<QvMultipleParamVertex, QvMultipleVertex, kTypeMultipleParamVertex> {
 public:
  /// 200 without an owner, and then nothing is added.  The vertex does not keep it alive.
  enum_QvStatus AddPoint(const QvTopoItem* owner, double parameter, const QvgVector3d& point);

  /// The edge or coedge, and the parameter on its curve, of each position.
  const QvTArray<const QvTopoItem*>& Owners() const { return m_owners; }
  const QvTArray<double>& Parameters() const { return m_parameters; }

  // See QvVertex.
  enum_QvStatus Copy(QvVertex*& out) const override;

 private:
  QvTArray<const QvTopoItem*> m_owners;
  QvTArray<double> m_parameters;
};
