#pragma once

#include <cstddef>
#include <memory>

#include "foundation/QvMatrix.h"
#include "foundation/QvPtr.h"
#include "foundation/QvTypeCodes.h"
#include "geometry/core/QvMemoryManageableObject.h"
#include "geometry/core/QvgAxis2Placement.h"

class QvDeserialization;

/// Grows with each change of a transformation, or of what stands in which frame.  Who keeps the
/// product of several asks again then.
inline std::size_t theChangesOfPlaces = 0;

/// Places a product occurrence, a coordinate system or a texture in the space around it.  Files
/// have two kinds: a frame with a scale and a mirror (cartesian), and any 4 x 4 matrix (general).
///
///     QvMatrix matrix;
///     if (QvFailed(location->GetMatrix(matrix))) return 0;
class QvTransformation3d : public QvMemoryManageableObject {
 public:
  /// The transformation that a matrix stands for: cartesian when its axes are at right angles,
  /// else general.  Null when one of them has no length.
  static QvPtr<QvTransformation3d> CreateWithMatrix(const QvMatrix& matrix);

  virtual enum_QvStatus GetMatrix(QvMatrix& matrix) const = 0;
  /// The inverse is made once and stays until the transformation changes.  Answers -1, with
  /// `inverse` unchanged, when there is none.
  enum_QvStatus GetInvMatrix(const QvMatrix*& inverse) const;

  // Into the space around, and back, in place.  Directions go without the translation.
  enum_QvStatus LocalToGlobal(QvgVector3d& v, bool withTranslation) const;
  enum_QvStatus GlobalToLocal(QvgVector3d& v, bool withTranslation) const;

  /// This transformation applied after `other`: the product of the matrices, in this order.
  QvPtr<QvTransformation3d> CreateByMultiply(const QvTransformation3d& other) const;

  /// Whether lengths, angles (in degrees) and scales stay as they are within the tolerances.
  virtual bool IsIdentity(double distanceTol, double angleTol, double scaleTol) const = 0;
  virtual bool IsEqual(const QvTransformation3d& other, double tolerance) const;
  virtual bool Mirror() const;  // turns left hands into right ones
  virtual double MaxScale() const = 0;

  virtual QvTransformation3d* Clone() const = 0;
  /// Reads the record behind its type code.  1, or 0 with the reader's error set.
  virtual int Deserialize2(QvDeserialization* reader) = 0;

 protected:
  QvTransformation3d() = default;
  QvTransformation3d(const QvTransformation3d& other) : QvMemoryManageableObject(other) {}
  QvTransformation3d& operator=(const QvTransformation3d& other);

  /// Whoever changes the transformation drops what was made of it.
  void Changed() {
    m_inverse = nullptr;
    ++theChangesOfPlaces;
  }

 private:
  mutable std::unique_ptr<QvMatrix> m_inverse;  // null until somebody asks
};

/// A right-handed frame, a scale along each of its axes, and a mirror that turns the Z axis
/// round.  The scale is stored without the mirror's sign.
class QvCartesianTransformation3d
    : public QvKind<QvCartesianTransformation3d, QvTransformation3d,
                    kTypeCartesianTransformation3d, kPrcCartesianTransformation> {
 public:
  QvCartesianTransformation3d() = default;  // the identity
  explicit QvCartesianTransformation3d(const QvgAxis2Placement& placement,
                                       const QvgVector3d& scale = {1, 1, 1}, bool mirror = false);

  const QvgAxis2Placement& Axis2Placement() const { return m_placement; }
  const QvgVector3d& VectScale() const { return m_scale; }
  /// The same with the mirror's sign, along Z.
  QvgVector3d GetMirrorScale() const;
  /// The one factor of all axes.  Answers -1, and gives the largest, where they differ.
  enum_QvStatus GetScale(double& scale) const;
  /// Fails, with nothing changed, for what is no finite number.
  enum_QvStatus SetScale(double scale) { return SetScale(QvgVector3d(scale, scale, scale)); }
  enum_QvStatus SetScale(const QvgVector3d& scale);
  void SetMirror(bool mirror);
  /// The QvTransformBehaviour bits: from a file, those that the file states.
  unsigned char Behaviour() const { return m_behaviour; }
  bool IsIdentity() const { return m_behaviour == 0; }
  bool IsScaled() const {
    return (m_behaviour & (kBehaviourScale | kBehaviourNonUniformScale)) != 0;
  }
  bool HaveNoUniformScale() const { return (m_behaviour & kBehaviourNonUniformScale) != 0; }

  // See QvTransformation3d.
  enum_QvStatus GetMatrix(QvMatrix& matrix) const override;
  bool IsIdentity(double distanceTol, double angleTol, double scaleTol) const override;
  /// Compares cartesian transformations by origin, X, Y, scale and mirror.
  bool IsEqual(const QvTransformation3d& other, double tolerance) const override;
  bool Mirror() const override { return (m_behaviour & kBehaviourMirror) != 0; }
  double MaxScale() const override;
  QvCartesianTransformation3d* Clone() const override {
    return new QvCartesianTransformation3d(*this);
  }
  int Deserialize2(QvDeserialization* reader) override;

 private:
  void StoreScale(const QvgVector3d& scale);

  QvgAxis2Placement m_placement;
  QvgVector3d m_scale = {1, 1, 1};
  unsigned char m_behaviour = 0;
};

/// Any matrix: shears and perspective included.
class QvGeneralTransformation3d
    : public QvKind<QvGeneralTransformation3d, QvTransformation3d, kTypeGeneralTransformation3d,
                    kPrcGeneralTransformation> {
 public:
  QvGeneralTransformation3d() = default;  // the identity
  explicit QvGeneralTransformation3d(const QvMatrix& matrix) : m_matrix(matrix) {}

  // See QvTransformation3d.  The angles are judged with the distances.
  enum_QvStatus GetMatrix(QvMatrix& matrix) const override;
  bool IsIdentity(double distanceTol, double angleTol, double scaleTol) const override;
  double MaxScale() const override { return m_matrix.ScaleUniform(); }
  QvGeneralTransformation3d* Clone() const override { return new QvGeneralTransformation3d(*this); }
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvMatrix m_matrix;
};
