#pragma once

#include "geometry/shape/QvgSurface.h"
#include "prc/compact/QvXKBSplineSurface.h"
#include "prc/compact/QvXKFace.h"

struct QvXKIsoSides;

// The kinds of QvXKFace, but for whole B-spline surfaces (QvXKIsoBSplineSurface.h).  Each holds
// what its record holds beside the loops; points stand on the grid of vertices once they were
// packed.

// The families, whose codes all of their kinds answer to.
using QvXKCylinder = QvXKKind<QvXKFace, kTypeXKCylinder>;
using QvXKCone = QvXKKind<QvXKFace, kTypeXKCone>;
using QvXKSphere = QvXKKind<QvXKFace, kTypeXKSphere>;
using QvXKTorus = QvXKKind<QvXKFace, kTypeXKTorus>;
using QvXKGenericFace = QvXKKind<QvXKFace, kTypeXKGenericFace>;

class QvXKPlane : public QvXKKind<QvXKFace, kTypeXKPlane> {
 public:
  QvXKPlane() = default;
  explicit QvXKPlane(const QvgVector3d& normal) { SetNormal(normal); }

  /// Of length 1.  Two coordinates are stored, and the sign of the third, which therefore is only
  /// as exact as the reader will have it.
  const QvgVector3d& Normal() const { return m_normal; }
  void SetNormal(const QvgVector3d& normal);
  int DeserializeFront(QvXKRecordReader& reader) override;
  enum_QvStatus CreateQvFace(QvFace& face) override;

 private:
  QvgVector3d m_normal;
};

class QvXKIsoPlane : public QvXKIsoKind<QvXKPlane, kTypeXKIsoPlane> {
 public:
  using QvXKIsoKind::QvXKIsoKind;
};

class QvXKAnaPlane : public QvXKKind<QvXKPlane, kTypeXKAnaPlane> {
 public:
  using QvXKKind::QvXKKind;
};

class QvXKIsoCylinder : public QvXKIsoKind<QvXKCylinder, kTypeXKIsoCylinder> {
 public:
  enum_QvStatus CreateQvFace(QvFace& face) override;
};

class QvXKIsoCone : public QvXKIsoKind<QvXKCone, kTypeXKIsoCone> {
 public:
  enum_QvStatus CreateQvFace(QvFace& face) override;
};

class QvXKIsoSphere : public QvXKIsoKind<QvXKSphere, kTypeXKIsoSphere> {
 public:
  enum_QvStatus CreateQvFace(QvFace& face) override;
};

class QvXKIsoTorus : public QvXKIsoKind<QvXKTorus, kTypeXKIsoTorus> {
 public:
  /// The loop's first side runs round the axis, and not round the tube.
  bool MajorRadiusIsFirst() const { return m_isMajorFirst; }
  void SetMajorRadiusIsFirst(bool isMajorFirst) { m_isMajorFirst = isMajorFirst; }

  int DeserializeFront(QvXKRecordReader& reader) override;
  enum_QvStatus CreateQvFace(QvFace& face) override;

 private:
  static enum_QvStatus CreateSimpler(QvFace& face, const QvXKIsoSides& sides);

  bool m_isMajorFirst = false;
};

class QvXKAnaCylinder : public QvXKKind<QvXKCylinder, kTypeXKAnaCylinder> {
 public:
  QvXKAnaCylinder() = default;
  QvXKAnaCylinder(const QvgVector3d& point, const QvgVector3d& axis)
      : m_point(point), m_axis(axis) {}

  const QvgVector3d& Point() const { return m_point; }
  const QvgVector3d& Axis() const { return m_axis; }

  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus CreateQvFace(QvFace& face) override;

 private:
  QvgVector3d m_point;
  QvgVector3d m_axis;  // of any length
};

class QvXKAnaCone : public QvXKKind<QvXKCone, kTypeXKAnaCone> {
 public:
  QvXKAnaCone() = default;
  QvXKAnaCone(const QvgVector3d& point, const QvgVector3d& apex) : m_point(point), m_apex(apex) {}

  /// Another point of the axis.
  const QvgVector3d& Point() const { return m_point; }
  const QvgVector3d& Apex() const { return m_apex; }

  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus CreateQvFace(QvFace& face) override;

 private:
  QvgVector3d m_point;
  QvgVector3d m_apex;
};

class QvXKAnaSphere : public QvXKKind<QvXKSphere, kTypeXKAnaSphere> {
 public:
  QvXKAnaSphere() = default;
  explicit QvXKAnaSphere(const QvgVector3d& centre) : m_centre(centre) {}

  const QvgVector3d& Centre() const { return m_centre; }

  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus CreateQvFace(QvFace& face) override;

 private:
  QvgVector3d m_centre;
};

class QvXKAnaTorus : public QvXKKind<QvXKTorus, kTypeXKAnaTorus> {
 public:
  QvXKAnaTorus() = default;
  QvXKAnaTorus(const QvgVector3d& centre, const QvgVector3d& major, const QvgVector3d& minor)
      : m_centre(centre), m_major(major), m_minor(minor) {}

  const QvgVector3d& Centre() const { return m_centre; }
  /// As long as the radius, in the plane of the tube's centre.
  const QvgVector3d& Major() const { return m_major; }
  /// The same at a right angle; stored in full.
  const QvgVector3d& Minor() const { return m_minor; }
  /// Stored only when all loops are single points.
  bool HasPointOnTorus() const { return m_hasPoint; }
  const QvgVector3d& PointOnTorus() const { return m_point; }

  bool TakesPointOnTorus() const override { return true; }
  void SetPtOnTorus(const QvgVector3d& point) override {
    m_point = point;
    m_hasPoint = true;
  }
  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus CreateQvFace(QvFace& face) override;

 private:
  void CollectForPart(const QvSArray<QvPtr<QvCoEdge>>& coedges,
                      std::vector<QvgVector3d>& points) const;

  QvgVector3d m_centre;
  QvgVector3d m_major;
  QvgVector3d m_minor;
  QvgVector3d m_point;
  bool m_hasPoint = false;
};

class QvXKAnaBSplineSurface : public QvXKKind<QvXKBSplineFace, kTypeXKAnaBSplineSurface> {
 public:
  const QvXKBSplineSurface& Spline() const { return m_surface; }
  QvXKBSplineSurface& Spline() { return m_surface; }

  int Deserialize(QvXKRecordReader& reader) override { return m_surface.Deserialize(reader); }
  enum_QvStatus CreateQvFace(QvFace& face) override { return m_surface.CreateQvFace(face); }

 private:
  QvXKBSplineSurface m_surface;
};

/// Any other surface, stored as in plain bodies.
class QvXKAnaGenericFace : public QvXKKind<QvXKGenericFace, kTypeXKAnaGenericFace> {
 public:
  QvXKAnaGenericFace() = default;
  explicit QvXKAnaGenericFace(const QvgSurface* surface) : m_surface(surface) {}

  const QvgSurface* Surface() const { return m_surface; }

  int Deserialize(QvXKRecordReader& reader) override;
  enum_QvStatus CreateQvFace(QvFace& face) override;

 private:
  QvCstPtr<QvgSurface> m_surface;
};
