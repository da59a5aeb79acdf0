#pragma once

#include <memory>

#include "foundation/QvStatus.h"
#include "prc/model/QvRepresentationItem.h"

class QvMatrix;
class QvTransformation3d;

/// A frame: an item of its own, and what places other items.  It may stand in a further frame.
class QvCoordinateSystem : public QvKind<QvCoordinateSystem, QvRepresentationItem,
                                         kTypeCoordinateSystem, kPrcCoordinateSystem> {
 public:
  QvCoordinateSystem();
  explicit QvCoordinateSystem(const QvPtr<QvTransformation3d>& axisSet);
  QvCoordinateSystem(const QvCoordinateSystem& other);  // shares the transformation
  ~QvCoordinateSystem() override;

  /// Its place in the frame around it; null is that very frame.
  const QvPtr<QvTransformation3d>& AxisSet() const { return m_axisSet; }

  /// Its place in the part, through all frames around it.  0, or a status.
  enum_QvStatus GetGlobalMatrix(QvMatrix& matrix) const;

  /// Only frames that share their source are equal, and no two do: so each equals just itself, and
  /// the tolerance is not used.  To compare places, compare global matrices.
  bool IsEqual(const QvCoordinateSystem& other, double) const { return this == &other; }

  /// Moves what stands in `place`, an entry of the session's table or null: it gets an entry of its
  /// own, since others may share this one.  0, or a status, with `place` unchanged.
  static enum_QvStatus MovePlace(const QvCoordinateSystem*& place,
                                 const QvTransformation3d& transformation);

  // See QvRepresentationItem.
  enum_QvStatus Transform(const QvTransformation3d& transformation) override;
  QvCoordinateSystem* Clone() const override { return new QvCoordinateSystem(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  struct GlobalPlace;

  QvPtr<QvTransformation3d> m_axisSet;
  mutable std::unique_ptr<GlobalPlace> m_globalPlace;  // null until somebody asks
};
