#pragma once

#include "foundation/QvgVector.h"
#include "prc/model/QvRepresentationItem.h"

/// A free curve.  It shows the lines that the file stores with it.
class QvCurve : public QvKind<QvCurve, QvRepresentationItem, kTypeCurve, kPrcCurve> {
 public:
  QvCurve() = default;
  /// The copy has no lines stored with it.
  QvCurve(const QvCurve& other) : QvKind(other) { RemoveBaseTessData(); }

  // See QvRepresentationItem.
  bool HasNoGeometry() const override { return true; }
  QvCurve* Clone() const override { return new QvCurve(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  unsigned int TessellationKind() const override { return kType3DWireTessData; }
};

/// A direction, perhaps from a given point.
class QvDirection : public QvKind<QvDirection, QvCurve, kTypeDirection, kPrcDirection> {
 public:
  QvDirection() = default;
  explicit QvDirection(const QvgVector3d& direction) : m_direction(direction) {}
  QvDirection(const QvgVector3d& direction, const QvgVector3d& origin)
      : m_direction(direction), m_origin(origin), m_hasOrigin(true) {}

  const QvgVector3d& Vector() const { return m_direction; }
  bool HasOrigin() const { return m_hasOrigin; }
  const QvgVector3d& Origin() const { return m_origin; }  // zero without one

  // See QvRepresentationItem.
  QvDirection* Clone() const override { return new QvDirection(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvgVector3d m_direction;
  QvgVector3d m_origin;
  bool m_hasOrigin = false;
};
