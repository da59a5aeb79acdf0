/*
 * Copies, fills and reads the display settings of a saved scene. Assignment does the copying, and
 * the copy constructor goes through it. Reading follows the order of the stored record, with
 * camera and styles in helpers, and each step answers 0 as soon as something fails, so a scene can
 * be left half filled. What is read is added to the lists without clearing them first.
 */
#include "prc/graphics/QvSceneDisplayParameters.h"

#include "geometry/analytic/QvgPlane.h"
#include "prc/graphics/QvCamera.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvLight.h"
#include "prc/reading/QvDeserialization.h"

QvSceneDisplayParameters::QvSceneDisplayParameters() = default;
QvSceneDisplayParameters::~QvSceneDisplayParameters() = default;

QvSceneDisplayParameters::QvSceneDisplayParameters(const QvSceneDisplayParameters& other)
    : QvKind() {
  *this = other;
}

QvSceneDisplayParameters& QvSceneDisplayParameters::operator=(
    const QvSceneDisplayParameters& other) {
  // The lists are emptied before they are filled from `other`, so assigning a scene to itself
  // would lose its lights and planes.
  if (&other == this) return *this;
  QvPRCBase::operator=(other);
  m_isActive = other.m_isActive;
  m_isAbsolute = other.m_isAbsolute;
  m_lights = {};
  for (const QvPtr<QvLight>& light : other.m_lights) m_lights.Add(Clone(*light));
  m_camera = other.m_camera ? Clone(*other.m_camera) : nullptr;
  m_rotationCenter = other.m_rotationCenter;
  m_clippingPlanes = {};
  for (const QvPtr<QvgPlane>& plane : other.m_clippingPlanes) AddClippingPlane(*plane);
  m_backgroundStyle = other.m_backgroundStyle;
  m_defaultStyle = other.m_defaultStyle;
  m_stylesOfTypes = other.m_stylesOfTypes;
  return *this;
}

void QvSceneDisplayParameters::AddLight(QvLight* light) {
  if (light) m_lights.Add(light->IsOwned() ? Clone(*light) : light);
}

void QvSceneDisplayParameters::SetCamera(QvCamera* camera) {
  // The scene's own pointer counts as a holder, so without this test setting the same camera again
  // would replace it by a clone.
  if (camera == m_camera) return;
  m_camera = camera && camera->IsOwned() ? Clone(*camera) : camera;
}

void QvSceneDisplayParameters::SetRotationCenter(const QvgVector3d* center) {
  m_rotationCenter = center ? std::optional<QvgVector3d>(*center) : std::nullopt;
}

const QvgPlane& QvSceneDisplayParameters::ClippingPlane(unsigned int index) const {
  static const QvgPlane kDefault({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  return index < m_clippingPlanes.GetSize() ? *m_clippingPlanes[index] : kDefault;
}

unsigned int QvSceneDisplayParameters::AddClippingPlane(const QvgPlane& plane) {
  return m_clippingPlanes.Add(new QvgPlane(plane));
}

int QvSceneDisplayParameters::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  if (!reader->Read(m_isActive)) return 0;
  const auto readLight = [&] {
    QvPtr<QvLight> light;
    if (!QvLight::DeserializeQvLight2(reader, light)) return 0;
    // A light that was read without an object being made is left out, and the list goes on with
    // the next one.
    if (light) m_lights.Add(light);
    return 1;
  };
  if (!reader->ReadList(readLight) || !ReadCamera(reader)) return 0;
  const auto readPlane = [&] {
    QvPtr<QvgSurface> surface;
    if (!reader->DeserializeSurface2(surface, /*record=*/false)) return 0;
    // A surface of another kind has been read whole by now, so dropping it leaves the reader at
    // the next entry.
    if (auto* plane = QvCast<QvgPlane>(surface.Value())) m_clippingPlanes.Add(plane);
    return 1;
  };
  if (!reader->ReadList(readPlane) || !ReadStyles(reader)) return 0;
  // Version 8137 is the first with this flag. For 8136 nothing is read and the member keeps its
  // value, false in a new scene.
  if (reader->FileVersion() > 8136 && !reader->Read(m_isAbsolute)) return 0;
  return reader->CheckSchemaForNewData(kPrcSceneDisplayParameters);
}

int QvSceneDisplayParameters::ReadCamera(QvDeserialization* reader) {
  if (!reader->ReadOptionalRecord(kPrcCamera, m_camera)) return 0;
  bool hasRotationCenter = false;
  if (!reader->Read(hasRotationCenter)) return 0;
  // The centre exists before its coordinates are read, so it is still set when reading them fails.
  return !hasRotationCenter || m_rotationCenter.emplace().Deserialize(reader);
}

int QvSceneDisplayParameters::ReadStyles(QvDeserialization* reader) {
  if (!DeserializeLineAttr(reader, m_backgroundStyle)) return 0;
  if (!DeserializeLineAttr(reader, m_defaultStyle)) return 0;
  return reader->ReadList([&] {
    StyleOfType entry;
    if (!reader->get_unsigned_integer(&entry.type)) return 0;
    if (!DeserializeLineAttr(reader, entry.style)) return 0;
    m_stylesOfTypes.Add(entry);
    return 1;
  });
}
