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
///
/// A copy has lights, a camera and planes of its own.  A scene takes over the ones it is given, or
/// copies when somebody holds them.
class QvSceneDisplayParameters : public QvKind<QvSceneDisplayParameters, QvPRCBase,
                                               kTypeSceneDisplayParameters,
                                               kPrcSceneDisplayParameters> {
 public:
  QvSceneDisplayParameters();
  QvSceneDisplayParameters(const QvSceneDisplayParameters& other);
  QvSceneDisplayParameters& operator=(const QvSceneDisplayParameters& other);
  ~QvSceneDisplayParameters() override;

  bool IsActive() const { return m_isActive; }
  void SetIsActive(bool active) { m_isActive = active; }
  /// The camera holds as it is, wherever the view's owner stands.
  bool IsAbsolute() const { return m_isAbsolute; }
  void SetIsAbsolute(bool absolute) { m_isAbsolute = absolute; }
  const QvSArray<QvPtr<QvLight>>& Lights() const { return m_lights; }
  void AddLight(QvLight* light);  // null does nothing
  const QvPtr<QvCamera>& Camera() const { return m_camera; }  // null for none
  void SetCamera(QvCamera* camera);
  const std::optional<QvgVector3d>& RotationCenter() const { return m_rotationCenter; }
  void SetRotationCenter(const QvgVector3d* center);  // null for none
  const QvSArray<QvPtr<QvgPlane>>& ClippingPlanes() const { return m_clippingPlanes; }
  /// The plane z = 0, which all scenes share, for an index outside the list.
  const QvgPlane& ClippingPlane(unsigned int index) const;
  unsigned int AddClippingPlane(const QvgPlane& plane);  // a copy; gives its index

  unsigned short BackgroundStyleIndex() const { return m_backgroundStyle; }
  void SetBackgroundStyleIndex(unsigned short index) { m_backgroundStyle = index; }
  unsigned short DefaultStyleIndex() const { return m_defaultStyle; }
  void SetDefaultStyleIndex(unsigned short index) { m_defaultStyle = index; }
  /// The default style of the entities that are stored under a type code.
  struct StyleOfType {
    unsigned int type = 0;
    unsigned short style = 0xFFFF;
  };
  QvTStructArray<StyleOfType>& DefaultStyleIndexesPerType() { return m_stylesOfTypes; }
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
