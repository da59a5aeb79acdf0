/*
 * Builds, combines and exports right-handed frames on top of OpenCASCADE's gp_Ax2. Directions pass
 * through stDirection or stNormal, which throw when they fix no frame; QvgGuarded around the
 * callers turns that into a status, while the constructor lets it through. The operations that
 * change a placement call their const twins with *this as the result, so a twin must finish
 * reading m_ax2 before it writes out.m_ax2. The matrix forms all start from the GetMatrix that
 * writes 16 numbers by columns.
 */
#include "geometry/core/QvgAxis2Placement.h"

#include <Standard_ConstructionError.hxx>
#include <gp_Ax3.hxx>
#include <gp_Trsf.hxx>

#include "foundation/QvMatrix.h"
#include "foundation/QvgMath.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgMatrix.h"

#ifdef No_Exception
#error "Without OpenCASCADE's exceptions, directions that fix no frame give frames of NaN."
#endif

namespace {

gp_Pnt stPoint(const QvgVector3d& v) { return {v.x, v.y, v.z}; }

// Throws when v has no direction.  OpenCASCADE only refuses zero vectors.
gp_Dir stDirection(const QvgVector3d& v) {
  // Tests the squared length, so besides NaN it refuses vectors whose square overflows, such as
  // (0, 1e200, 0).
  if (!std::isfinite(v.lengthSqr())) throw Standard_ConstructionError("no direction");
  return {v.x, v.y, v.z};
}

// The direction at right angles to both.  Rounding leaves a tiny product of parallel vectors,
// whose direction means nothing.
gp_Dir stNormal(const QvgVector3d& a, const QvgVector3d& b) {
  const QvgVector3d normal = a * b;
  // The product's length is |a| |b| times the sine of the angle, so the limit is a sine of 1e-15
  // whatever the lengths. With <=, a zero vector is caught too.
  if (normal.length() <= 1e-15 * a.length() * b.length()) {
    throw Standard_ConstructionError("parallel directions");
  }
  return stDirection(normal);
}

enum_QvStatus stCheckIs4x4(const QvgMatrix& m) {
  if (m.RowNumber() == 4 && m.ColNumber() == 4) return kStatusOk;
  QvReported(kStatusNullPointer);
  return kStatusInvalidInput;
}

}  // namespace

QvgAxis2Placement::QvgAxis2Placement(const QvgVector3d& origin, const QvgVector3d& z,
                                     const QvgVector3d& x)
    : m_ax2(stPoint(origin), stDirection(z), stDirection(x)) {}

enum_QvStatus QvgAxis2Placement::Init(const QvgVector3d& origin, const QvgVector3d& xDirection,
                                      const QvgVector3d& third, bool fromZ) {
  if (!fromZ) {
    m_ax2.SetLocation(stPoint(origin));
    return QvgGuarded([&] {
      // Z has to come first. SetXDirection bends its argument to a right angle with the Z then in
      // force, and since this Z is normal to X, X stays as given.
      m_ax2.SetDirection(stNormal(xDirection, third));
      m_ax2.SetXDirection(stDirection(xDirection));
    });
  }

  QV_RETURN_IF_FAILED(InitFromZDirection(origin, third));
  const QvgVector3d y(0, 1, 0), z(0, 0, 1);
  const auto givesX = [&](const QvgVector3d& direction) {
    return (direction * third).lengthSqr() > QvgMath::ZeroTolSq();
  };
  return QvgGuarded([&] {
    // X is replaced when its product with Z is next to nothing: by y, or by z when Z runs along y.
    m_ax2.SetXDirection(stDirection(givesX(xDirection) ? xDirection : givesX(y) ? y : z));
  });
}

enum_QvStatus QvgAxis2Placement::InitFromZDirection(const QvgVector3d& origin,
                                                    const QvgVector3d& zDirection) {
  return QvgGuarded([&] { m_ax2 = gp_Ax2(stPoint(origin), stDirection(zDirection)); });
}

enum_QvStatus QvgAxis2Placement::GetMatrix(double* m) const {
  const QvgVector3d columns[4] = {GetXDirection(), GetYDirection(), GetZDirection(),
                                  GetLocation()};
  for (int column = 0; column < 4; ++column) {
    for (int row = 0; row < 3; ++row) m[4 * column + row] = columns[column][row];
    // Gives the bottom row 0, 0, 0, 1.
    m[4 * column + 3] = column == 3;
  }
  return kStatusOk;
}

enum_QvStatus QvgAxis2Placement::GetMatrix(double* const* rows) const {
  double m[16];
  GetMatrix(m);
  // i = 13 is row 1, column 3: the y of the origin.
  for (int i = 0; i < 16; ++i) rows[i % 4][i / 4] = m[i];
  return kStatusOk;
}

enum_QvStatus QvgAxis2Placement::GetMatrix(QvgMatrix& m) const {
  QV_RETURN_IF_FAILED(stCheckIs4x4(m));
  double values[16];
  GetMatrix(values);
  for (int i = 0; i < 16; ++i) {
    m(m.StartRowIndex() + i % 4, m.StartColIndex() + i / 4) = values[i];
  }
  return kStatusOk;
}

enum_QvStatus QvgAxis2Placement::GetMirrorMatrix(QvgMatrix& out) const {
  QvgMatrix place(0, 3, 0, 3);
  GetMatrix(place);
  QvgMatrix back = place;
  QV_RETURN_IF_FAILED(stCheckIs4x4(out));
  QV_RETURN_IF_FAILED(back.Invert());
  // Negating the Z column amounts to flipping local z before mapping to model space, so the
  // product takes a point into the frame, mirrors it and brings it back. The copy for the inverse
  // must be made before this.
  for (int row = 0; row < 4; ++row) place(row, 2) = -place(row, 2);
  out = place * back;
  return kStatusOk;
}

bool QvgAxis2Placement::IsIdentity() const {
  // Z needs no test, as X and Y determine it in a right-handed frame.
  return GetXDirection() == QvgVector3d(1, 0, 0) && GetYDirection() == QvgVector3d(0, 1, 0) &&
         GetLocation() == QvgVector3d();
}

enum_QvStatus QvgAxis2Placement::Inverted(QvgAxis2Placement& out) const {
  return QvgGuarded([&] {
    gp_Trsf toLocal;
    toLocal.SetTransformation(gp_Ax3(m_ax2));
    // The global frame, seen from this one, is the inverse: an origin at (1, 2, 3) gives one at
    // (-1, -2, -3).
    out.m_ax2 = gp_Ax2().Transformed(toLocal);
  });
}

enum_QvStatus QvgAxis2Placement::Transformed(const QvgAxis2Placement& other,
                                             QvgAxis2Placement& out) const {
  return QvgGuarded([&] {
    gp_Trsf toModel;
    // Takes coordinates in `other` to global ones. With `other` at (1, 0, 0) and turned 90 degrees
    // about Z, an origin at (2, 0, 0) lands at (1, 2, 0).
    toModel.SetTransformation(gp_Ax3(other.m_ax2), gp_Ax3());
    out.m_ax2 = m_ax2.Transformed(toModel);
  });
}

enum_QvStatus QvgAxis2Placement::Rotated(const QvgVector3d& point, const QvgVector3d& direction,
                                         double angle, QvgAxis2Placement& out) const {
  return QvgGuarded([&] {
    out.m_ax2 = m_ax2.Rotated(gp_Ax1(stPoint(point), stDirection(direction)), angle);
  });
}

enum_QvStatus QvgAxis2Placement::Translated(const QvgVector3d& v, QvgAxis2Placement& out) const {
  out.m_ax2 = m_ax2.Translated(gp_Vec(v.x, v.y, v.z));
  return kStatusOk;
}

enum_QvStatus QvgAxis2Placement::Invert() { return Inverted(*this); }

enum_QvStatus QvgAxis2Placement::Transform(const QvgAxis2Placement& other) {
  return Transformed(other, *this);
}

enum_QvStatus QvgAxis2Placement::Rotate(const QvgVector3d& point, const QvgVector3d& direction,
                                        double angle) {
  return Rotated(point, direction, angle, *this);
}

enum_QvStatus QvgAxis2Placement::Translate(const QvgVector3d& v) { return Translated(v, *this); }

int QvMatrix::CreatePlacement(QvgAxis2Placement& placement, QvgVector3d* scales) const {
  const QvgVector3d lengths = VectScale();
  if (scales) *scales = lengths;
  // The third column is not used, so a mirroring matrix also ends in a right-handed frame. The
  // scales are already written when Init fails.
  return !QvFailed(placement.Init(Column(3), Column(0) / lengths.x, Column(1) / lengths.y,
                                  /*fromZ=*/false));
}
