#pragma once

#include "geometry/core/QvgAxis2Placement.h"

class QvgBoundingBox;
class QvgOrientedBox;

/// Takes curves and surfaces from the simple frame in which they are calculated ("canonical") to
/// where they lie in the model: first a factor along each canonical axis, then a placement.
/// Mirrored geometry is ordinary: files store it with the factors (s, s, -s).
class QvgTransform : public QvgAxis2Placement {
 public:
  QvgTransform() = default;
  /// Without `scale` the factors are 1.
  explicit QvgTransform(const QvgAxis2Placement& placement, const QvgVector3d* scale = nullptr);
  /// See QvgAxis2Placement::Init; directions that fix no frame leave the axes of space.
  QvgTransform(const QvgVector3d& origin, const QvgVector3d& xDirection,
               const QvgVector3d& yDirection, const QvgVector3d* scale);

  /// Stands in for the transform of every geometry that has none.
  static const QvgTransform& Identity();

  const QvgVector3d& GetScale() const { return m_scale; }
  void SetScale(const QvgVector3d& scale) { m_scale = scale; }
  const QvgAxis2Placement& GetAxis2Placement() const { return *this; }
  bool HaveNoScale() const { return m_scale == QvgVector3d(1, 1, 1); }
  bool IsIdentity() const { return QvgAxis2Placement::IsIdentity() && HaveNoScale(); }

  /// From canonical to model space; input and output may be the same object.
  enum_QvStatus TransformAnalyticPoint(const QvgVector3d& p, QvgVector3d& out) const {
    return TransformPoint(m_scale.Scale(p), out);
  }
  enum_QvStatus TransformAnalyticVector(const QvgVector3d& v, QvgVector3d& out) const {
    return TransformVector(m_scale.Scale(v), out);
  }
  /// What a length of model space, such as a tolerance, is multiplied by to be one of canonical
  /// space; exactly 1 without scale.  With uneven factors it is a mean.
  double GetCanonicalLengthFactor() const { return kSqrt3 / m_scale.length(); }
  /// Back from model space.  A factor of 0 gives coordinates that are no numbers.
  enum_QvStatus InvTransformAnalyticPoint(const QvgVector3d& p, QvgVector3d& out) const;
  /// Maps a box of canonical space into each of the two kinds that is wanted.  An empty box gives
  /// empty boxes.
  enum_QvStatus TransformAnalyticBox(const QvgOrientedBox& box, QvgBoundingBox* aabb,
                                     QvgOrientedBox* obox) const;

  /// The matrix from canonical to model space; m is 4 x 4.
  enum_QvStatus GetMatrix(QvgMatrix& m) const;
  /// Moves on what this transform places: afterwards come the factors `scale`, if given, and then
  /// `placement`.  Uneven factors may slant the axes; the slant is dropped.  Answers -1, with
  /// nothing changed, when X or Z loses its length.
  enum_QvStatus Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale);
  /// `out` is a new copy that the caller owns.
  enum_QvStatus Copy(QvgTransform*& out) const;

  /// Reads the transformation of a curve or surface, with three coordinates or two; answers 1,
  /// or 0 when the data ends or is damaged.
  int Deserialize2(QvgDeserialization* reader, bool is3d);  // in prc/reading/QvgGeometryRecords.cpp

 private:
  static constexpr double kSqrt3 = 1.7320508075688772;  // the length of (1, 1, 1)

  QvgVector3d m_scale{1, 1, 1};
};

/// Reads the transformation of a curve or surface in its parts: the placement, one factor for all
/// axes, and whether z is mirrored.  `placement` changes only when one is stored.  Answers as
/// QvgTransform::Deserialize2.
int QvgAxis2Placement_Deserialize2(QvgDeserialization* reader, bool is3d,
                                   QvgAxis2Placement& placement, double& scale, bool& mirror);
