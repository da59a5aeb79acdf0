#pragma once

#include <optional>

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"
#include "prc/model/QvPRCBase.h"

class QvCamera;
class QvLight;
class QvgPlane;

/// How a saved scene is shown: camera, lights, clipping planes and styles.  Styles are indexes into
/// the session's table, 0xFFFF for none.
class QvSceneDisplayParameters : public QvKind<QvSceneDisplayParameters, QvPRCBase,
                                               kTypeSceneDisplayParameters,
                                               kPrcSceneDisplayParameters> {
 public:
  QvSceneDisplayParameters();
  ~QvSceneDisplayParameters() override;

  bool IsActive() const { return m_isActive; }
  /// The camera holds as it is, wherever the view's owner stands.
  bool IsAbsolute() const { return m_isAbsolute; }
  const QvSArray<QvPtr<QvLight>>& Lights() const { return m_lights; }
  const QvPtr<QvCamera>& Camera() const { return m_camera; }
  const std::optional<QvgVector3d>& RotationCenter() const { return m_rotationCenter; }
  const QvSArray<QvPtr<QvgPlane>>& ClippingPlanes() const { return m_clippingPlanes; }

  unsigned short BackgroundStyleIndex() const { return m_backgroundStyle; }
  unsigned short DefaultStyleIndex() const { return m_defaultStyle; }
  /// The default style of the entities that are stored under a type code.
  struct StyleOfType {
    unsigned int type = 0;
    unsigned short style = 0xFFFF;
  };
  const QvTStructArray<StyleOfType>& DefaultStyleIndexesPerType() const { return m_stylesOfTypes; }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  int ReadCamera(QvDeserialization* reader);
  int ReadStyles(QvDeserialization* reader);

  bool m_isActive = false;
  bool m_isAbsolute = false;
  QvSArray<QvPtr<QvLight>> m_lights;
  QvPtr<QvCamera> m_camera;
  std::optional<QvgVector3d> m_rotationCenter;
  QvSArray<QvPtr<QvgPlane>> m_clippingPlanes;
  unsigned short m_backgroundStyle = 0xFFFF;
  unsigned short m_defaultStyle = 0xFFFF;
  QvTStructArray<StyleOfType> m_stylesOfTypes;
};
