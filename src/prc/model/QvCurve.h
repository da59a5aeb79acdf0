#pragma once

#include "foundation/QvgVector.h"
#include "geometry/core/QvgInterval.h"
#include "prc/model/QvRepresentationItem.h"

class QvSingleWireBody;
class QvTopoContext;
class QvgCurve;

/// A free curve.  It shows the lines that the file stores with it.  The exact curve, with the
/// interval that is shown of it, lies in a body of its own.
class QvCurve : public QvKind<QvCurve, QvRepresentationItem, kTypeCurve, kPrcCurve> {
 public:
  QvCurve();
  /// The whole curve; both may be null.
  QvCurve(QvgCurve* curve, QvTopoContext* context);
  /// The copy has a body and a curve of its own, and no lines stored with it.
  QvCurve(const QvCurve& other);
  ~QvCurve() override;
  /// `item` is a new item that the caller owns, for a piece of the curve when `interval` is given.
  /// 200 without a curve, -1 for an interval that the curve doesn't reach.
  static enum_QvStatus Create(QvgCurve* curve, const QvgInterval* interval, QvTopoContext* context,
                              QvCurve*& item);

  /// Null for an item without exact geometry.
  QvSingleWireBody* SingleWireBody() const;
  /// Makes this item the body's owner, for as long as it has it.
  void SetSingleWireBody(const QvPtr<QvSingleWireBody>& body);

  /// The exact curve, or null.
  QvgCurve* GetCurveValue() const;
  /// Replaces the curve; null drops the body.
  enum_QvStatus SetCurveValue(QvgCurve* curve);
  /// The piece that is shown; empty without a curve.
  QvgInterval GetTrimInterval() const;
  bool IsTrimmed() const;
  bool IsCompositeCurve() const;
  bool IsPolyLine() const;

  // See QvBrepModel.
  double CurrentScale() const;
  enum_QvStatus SetCurrentScale(double scale);
  /// Marks the body as one that came through the compact encoding.  False when there is none.
  bool SetFromPrc(bool fromPrc);

  // See QvRepresentationItem.  200 without a curve.
  enum_QvStatus GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) override;
  enum_QvStatus PopulateProductTessellation(bool force,
                                            QvProductTessellation& tessellation) override;
  bool HasNoGeometry() const override;
  QvCurve* Clone() const override { return new QvCurve(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  unsigned int TessellationKind() const override { return kType3DWireTessData; }

 private:
  QvPtr<QvSingleWireBody> m_body;
};

/// A direction, perhaps from a given point.
class QvDirection : public QvKind<QvDirection, QvCurve, kTypeDirection, kPrcDirection> {
 public:
  QvDirection() = default;
  /// Without a curve it gets the line through the origin, which may be null for zero; none for a
  /// direction without length or end.
  explicit QvDirection(const QvgVector3d& direction, const QvgVector3d* origin = nullptr,
                       QvgCurve* curve = nullptr);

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

// ---- For callers; no import needs it ------------------------------------------------------------

/// The exact curve of an item, with the piece that is shown and the context that gives its scale.
/// It lends them, as long as the item lives.
class QvCurveData {
 public:
  QvCurveData() = default;
  explicit QvCurveData(const QvCurve& item);

  const QvgCurve* Curve() const { return m_curve; }  // null for none
  const QvgInterval& TrimInterval() const { return m_interval; }
  const QvTopoContext* TopoContext() const { return m_context; }
  double Scale() const;
  /// Forgets the curve and the context.
  void Invalidate() {
    m_curve = nullptr;
    m_context = nullptr;
  }

 private:
  const QvgCurve* m_curve = nullptr;
  QvgInterval m_interval;
  const QvTopoContext* m_context = nullptr;
};
