#pragma once

#include "foundation/QvStatus.h"
#include "foundation/QvgMath.h"
#include "foundation/QvgVector.h"
#include "prc/model/QvPRCBase.h"

class QvgAxis2Placement;

/// The point of view of a saved view.  Angles are in radians.
///
///     scene->SetCamera(new QvCamera(eye, target, /*up=*/{0, 0, 1}, 0.5, 0.5, /*aspectRatio=*/1,
///                                   /*zNear=*/0, /*zFar=*/1000, /*zoomFactor=*/1,
///                                   /*orthographic=*/false));
class QvCamera : public QvKind<QvCamera, QvPRCBase, kTypeCamera, kPrcCamera> {
 public:
  QvCamera() = default;
  QvCamera(const QvgVector3d& location, const QvgVector3d& lookAt, const QvgVector3d& up,
           double xFov, double yFov, double aspectRatio, double zNear, double zFar,
           double zoomFactor, bool orthographic)
      : m_isOrthographic(orthographic),
        m_location(location),
        m_lookAt(lookAt),
        m_up(up),
        m_xFov(xFov),
        m_yFov(yFov),
        m_aspectRatio(aspectRatio),
        m_zNear(zNear),
        m_zFar(zFar),
        m_zoomFactor(zoomFactor) {}

  bool IsOrthographic() const { return m_isOrthographic; }
  void SetIsOrthographic(bool orthographic) { m_isOrthographic = orthographic; }
  const QvgVector3d& Location() const { return m_location; }
  const QvgVector3d& LookAt() const { return m_lookAt; }
  const QvgVector3d& Up() const { return m_up; }
  double XFov() const { return m_xFov; }
  double YFov() const { return m_yFov; }
  double AspectRatio() const { return m_aspectRatio; }
  double ZNear() const { return m_zNear; }
  double ZFar() const { return m_zFar; }
  double ZoomFactor() const { return m_zoomFactor; }

  /// The camera's frame: it stands at the eye, and its Z axis points away from what is seen.  0,
  /// or -1 when the eye is where it looks, or looks along `Up`.
  enum_QvStatus CalculateAxisPlacement(QvgAxis2Placement& placement) const;

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  static constexpr double kThirtyDegrees = 0.5235987755982988;

  bool m_isOrthographic = false;
  QvgVector3d m_location{QvgMath::Infinite(), QvgMath::Infinite(), QvgMath::Infinite()};
  QvgVector3d m_lookAt;
  QvgVector3d m_up{0, 0, 1};
  double m_xFov = kThirtyDegrees;
  double m_yFov = kThirtyDegrees;
  double m_aspectRatio = 1.0;
  double m_zNear = 0.0;
  double m_zFar = 2 * QvgMath::Infinite();
  double m_zoomFactor = 1.0;
};
