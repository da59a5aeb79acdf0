/*
 * Turns matrices into transformations and back, in two kinds: a frame with a scale and a mirror,
 * and a plain matrix. A matrix is tried as a frame first and kept whole where none fits it.
 * Products, inverses and the moving of points are worked out in the base class from GetMatrix
 * alone. The base class keeps the inverse between calls, so whatever writes to a transformation,
 * be it a setter, an assignment or a read, has to go through Changed(). In the frame kind the
 * behaviour bits steer the rest: the mirror is stored nowhere else.
 */
#include "prc/graphics/QvTransformation3d.h"

#include <algorithm>
#include <cmath>

#include "prc/reading/QvDeserialization.h"

// Null when the axes of the matrix are not at right angles, or have no length.
static QvPtr<QvTransformation3d> stCreateCartesian(const QvMatrix& matrix) {
  unsigned char behaviour = 0;
  QvgAxis2Placement placement;
  QvgVector3d scale;
  if (QvFailed(matrix.ComputeTransformBehaviour(/*planar=*/false, behaviour)) ||
      behaviour & (kBehaviourNonOrtho | kBehaviourHomogeneous) ||
      !matrix.CreatePlacement(placement, &scale)) {
    return nullptr;
  }
  // A right-handed frame can't hold a reflection, so a negative determinant goes into the mirror
  // flag.
  return new QvCartesianTransformation3d(placement, scale, matrix.Determinant() < 0);
}

QvPtr<QvTransformation3d> QvTransformation3d::CreateWithMatrix(const QvMatrix& matrix) {
  unsigned char behaviour = 0;
  if (QvFailed(matrix.ComputeTransformBehaviour(/*planar=*/false, behaviour))) return nullptr;
  // With axes at right angles the determinant is, up to its sign, the product of the scales: 0.001
  // along each axis gives 1e-9. A matrix whose determinant counts as zero stays general, whatever
  // its angles.
  if (!QvgMath::IsZero(matrix.Determinant())) {
    if (QvPtr<QvTransformation3d> cartesian = stCreateCartesian(matrix)) return cartesian;
  }
  return new QvGeneralTransformation3d(matrix);
}

QvPtr<QvTransformation3d> QvTransformation3d::CreateByMultiply(
    const QvTransformation3d& other) const {
  QvMatrix product, second;
  GetMatrix(product);
  other.GetMatrix(second);
  product *= second;
  // One general factor makes the product general, even where two shears cancel out.
  if (QvCast<QvCartesianTransformation3d>(this) && QvCast<QvCartesianTransformation3d>(&other)) {
    // A scale that differs along the axes, after a rotation, is a shear: no frame can hold it.
    if (QvPtr<QvTransformation3d> cartesian = stCreateCartesian(product)) return cartesian;
  }
  return new QvGeneralTransformation3d(product);
}

QvTransformation3d& QvTransformation3d::operator=(const QvTransformation3d& other) {
  QvMemoryManageableObject::operator=(other);
  // The inverse isn't copied from `other`. The one held here belongs to the old values and would
  // otherwise go on answering GetInvMatrix.
  Changed();
  return *this;
}

enum_QvStatus QvTransformation3d::GetInvMatrix(const QvMatrix*& inverse) const {
  if (!m_inverse) {
    auto made = std::make_unique<QvMatrix>();
    GetMatrix(*made);
    if (!made->Invert()) return kStatusSevere;
    // Kept only after Invert() has succeeded, so a failure leaves nothing behind and the next call
    // tries again. The caller gets a pointer into this object, good until the next Changed().
    m_inverse = std::move(made);
  }
  inverse = m_inverse.get();
  return kStatusOk;
}

enum_QvStatus QvTransformation3d::LocalToGlobal(QvgVector3d& v, bool withTranslation) const {
  QvMatrix matrix;
  GetMatrix(matrix);
  matrix.TransformScaled(v, v, withTranslation);
  return kStatusOk;
}

enum_QvStatus QvTransformation3d::GlobalToLocal(QvgVector3d& v, bool withTranslation) const {
  const QvMatrix* inverse = nullptr;
  QV_RETURN_IF_FAILED(GetInvMatrix(inverse));
  inverse->TransformScaled(v, v, withTranslation);
  return kStatusOk;
}

bool QvTransformation3d::IsEqual(const QvTransformation3d& other, double tolerance) const {
  QvMatrix own, others;
  GetMatrix(own);
  other.GetMatrix(others);
  return own.IsEqualTo(others, tolerance);
}

bool QvTransformation3d::Mirror() const {
  QvMatrix matrix;
  GetMatrix(matrix);
  // The sign counts reflections: scales of 1, 1, -1 give -1, a mirror, but 1, -1, -1 give +1,
  // which is a half turn about X.
  return matrix.Determinant() < 0;
}

static bool stIs(const QvgVector3d& v, double x, double y, double z) {
  return QvgMath::IsEqual(v.x, x) && QvgMath::IsEqual(v.y, y) && QvgMath::IsEqual(v.z, z);
}

QvCartesianTransformation3d::QvCartesianTransformation3d(const QvgAxis2Placement& placement,
                                                         const QvgVector3d& scale, bool mirror)
    : m_placement(placement) {
  if (placement.GetLocation().lengthSqr() > QvgMath::ZeroTolSq()) {
    m_behaviour |= kBehaviourTranslate;
  }
  // X and Y are enough, as Z follows from them in a right-handed frame.
  if (!stIs(placement.GetXDirection(), 1, 0, 0) || !stIs(placement.GetYDirection(), 0, 1, 0)) {
    m_behaviour |= kBehaviourRotate;
  }
  StoreScale(scale);
  SetMirror(mirror);
}

// Sets at most one of the two scale bits: 2, 2, 2 gives the uniform one, 1, 3, 2 the other, 1, 1,
// 1 neither. Both are cleared first, or the bit of an earlier scale would stay. It doesn't call
// Changed(); its callers do.
void QvCartesianTransformation3d::StoreScale(const QvgVector3d& scale) {
  m_scale = scale;
  m_behaviour &= static_cast<unsigned char>(~(kBehaviourScale | kBehaviourNonUniformScale));
  if (!stIs(scale, scale.x, scale.x, scale.x)) {
    m_behaviour |= kBehaviourNonUniformScale;
  } else if (!QvgMath::IsEqual(scale.x, 1.0)) {
    m_behaviour |= kBehaviourScale;
  }
}

enum_QvStatus QvCartesianTransformation3d::SetScale(const QvgVector3d& scale) {
  // Checked before anything is stored. A zero is finite and passes, but then GetInvMatrix finds no
  // inverse.
  if (!std::isfinite(scale.x) || !std::isfinite(scale.y) || !std::isfinite(scale.z)) {
    return QvReported(kStatusSevere);
  }
  StoreScale(scale);
  Changed();
  return kStatusOk;
}

void QvCartesianTransformation3d::SetMirror(bool mirror) {
  m_behaviour &= static_cast<unsigned char>(~kBehaviourMirror);
  if (mirror) m_behaviour |= kBehaviourMirror;
  Changed();
}

QvgVector3d QvCartesianTransformation3d::GetMirrorScale() const {
  return {m_scale.x, m_scale.y, Mirror() ? -m_scale.z : m_scale.z};
}

enum_QvStatus QvCartesianTransformation3d::GetScale(double& scale) const {
  scale = MaxScale();
  return HaveNoUniformScale() ? kStatusSevere : kStatusOk;
}

enum_QvStatus QvCartesianTransformation3d::GetMatrix(QvMatrix& matrix) const {
  const enum_QvStatus status = m_placement.GetMatrix(matrix);
  const QvgVector3d scale = GetMirrorScale();
  // Stretches the axes that the placement has just written, so it has to come second. The scale
  // thus acts along the axes of the frame, not along those of the space around.
  matrix.SetTransfoScale(scale.x, scale.y, scale.z);
  return status;
}

int QvMatrix::CreateFromCartesianTransformation(const QvPtr<QvCartesianTransformation3d>& t) {
  return !QvFailed(t->GetMatrix(*this));
}

double QvCartesianTransformation3d::MaxScale() const {
  return HaveNoUniformScale() ? std::max({m_scale.x, m_scale.y, m_scale.z}) : m_scale.x;
}

bool QvCartesianTransformation3d::IsIdentity(double distanceTol, double angleTol,
                                             double scaleTol) const {
  if (IsIdentity()) return true;
  // No tolerance makes up for a mirror.
  if (Mirror()) return false;
  for (int i = 0; IsScaled() && i < 3; ++i) {
    if (std::fabs(std::fabs(m_scale[i]) - 1.0) > scaleTol) return false;
  }
  if (m_placement.GetLocation().length() > distanceTol) return false;
  const auto isTurned = [&](const QvgVector3d& axis, const QvgVector3d& direction) {
    double angle = 0.0;
    axis.Angle(direction, angle);
    // Angle() answers in radians and the tolerance is in degrees: a quarter turn, pi / 2, is
    // compared as 90.
    return angle * 180.0 / QvgMath::Pi() > angleTol;
  };
  return !isTurned({1, 0, 0}, m_placement.GetXDirection()) &&
         !isTurned({0, 1, 0}, m_placement.GetYDirection());
}

bool QvCartesianTransformation3d::IsEqual(const QvTransformation3d& other,
                                          double tolerance) const {
  const auto* cartesian = QvCast<QvCartesianTransformation3d>(&other);
  if (!cartesian) return QvTransformation3d::IsEqual(other, tolerance);
  const QvgAxis2Placement &a = m_placement, &b = cartesian->m_placement;
  // Each part is held against the tolerance by itself; the differences don't add up. Scales of 1,
  // 3, 2 and 1, 1, 1 are sqrt(0 + 4 + 1), about 2.24, apart.
  return Mirror() == cartesian->Mirror() &&
         a.GetLocation().Distance(b.GetLocation()) <= tolerance &&
         a.GetXDirection().Distance(b.GetXDirection()) <= tolerance &&
         a.GetYDirection().Distance(b.GetYDirection()) <= tolerance &&
         m_scale.Distance(cartesian->m_scale) <= tolerance;
}

int QvCartesianTransformation3d::Deserialize2(QvDeserialization* reader) {
  Changed();
  unsigned int behaviour = 0;
  // This byte tells which fields follow, in the order origin, X and Y, scale. With 0x09 come an
  // origin and one factor, with 0x12 two directions and three factors. A field not announced keeps
  // its neutral value; reading it all the same would shift everything behind it.
  if (!reader->get_bits(8, &behaviour)) return reader->Fail();
  m_behaviour = static_cast<unsigned char>(behaviour);

  QvgVector3d origin, x(1, 0, 0), y(0, 1, 0);
  if (behaviour & kBehaviourTranslate && !origin.Deserialize(reader)) return 0;
  if (behaviour & kBehaviourRotate && (!x.Deserialize(reader) || !y.Deserialize(reader))) return 0;
  // Directions that fix no frame lose the orientation, not the part that is placed.
  m_placement.Init(origin, x, y, /*fromZ=*/false);

  m_scale = QvgVector3d(1, 1, 1);
  // Where both scale bits are set, this one wins and three factors are read.
  if (behaviour & kBehaviourNonUniformScale) {
    if (!m_scale.Deserialize(reader)) return 0;
  } else if (behaviour & kBehaviourScale) {
    double scale = 1.0;
    if (!reader->Read(scale)) return 0;
    m_scale = QvgVector3d(scale, scale, scale);
  }
  return reader->CheckSchemaForNewData(kPrcCartesianTransformation) ? 1 : reader->Fail();
}

enum_QvStatus QvGeneralTransformation3d::GetMatrix(QvMatrix& matrix) const {
  matrix = m_matrix;
  return kStatusOk;
}

bool QvGeneralTransformation3d::IsIdentity(double distanceTol, double, double scaleTol) const {
  // The angle tolerance isn't used. A turn by 0.1 degrees puts about 0.0017 off the diagonal, too
  // much for a distanceTol of 1e-6.
  return m_matrix.IsUnit() || (std::fabs(m_matrix.ScaleUniform() - 1.0) <= scaleTol &&
                               m_matrix.IsEqualTo(QvMatrix(), distanceTol));
}

int QvGeneralTransformation3d::Deserialize2(QvDeserialization* reader) {
  Changed();
  for (int i = 0; i < 16; ++i) {
    // In storage order, column by column, so the translation is in elements 12 to 14. When a read
    // fails, the elements before it have already been replaced.
    if (!reader->Read(m_matrix[i])) return 0;
  }
  return reader->CheckSchemaForNewData(kPrcGeneralTransformation) ? 1 : reader->Fail();
}
