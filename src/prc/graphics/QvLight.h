#pragma once

#include "foundation/QvgVector.h"
#include "prc/model/QvPRCBase.h"

/// A light that a saved scene carries: this one shines everywhere, those below have a place or a
/// direction.  Colours are the file's own indexes, -1 for none.
class QvLight : public QvKind<QvLight, QvPRCBase, kTypeLight, kPrcAmbientLight> {
 public:
  int AmbientColorIndex() const { return m_ambient; }
  int DiffuseColorIndex() const { return m_diffuse; }
  int SpecularColorIndex() const { return m_specular; }

  /// Reads a light of any kind with its type code.  `light` stays null for a newer kind that the
  /// file's schema stepped over.  1, or 0 with the reader's error set.
  static int DeserializeQvLight2(QvDeserialization* reader, QvPtr<QvLight>& light);

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  int m_ambient = -1;
  int m_diffuse = -1;
  int m_specular = -1;
};

class QvDirectionalLight
    : public QvKind<QvDirectionalLight, QvLight, kTypeLight, kPrcDirectionalLight> {
 public:
  const QvgVector3d& Direction() const { return m_direction; }
  double Intensity() const { return m_intensity; }
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvgVector3d m_direction;
  double m_intensity = 1.0;
};

class QvPointLight : public QvKind<QvPointLight, QvLight, kTypeLight, kPrcPointLight> {
 public:
  const QvgVector3d& Location() const { return m_location; }
  double ConstantAttenuation() const { return m_constant; }
  double LinearAttenuation() const { return m_linear; }
  double QuadraticAttenuation() const { return m_quadratic; }
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvgVector3d m_location;
  double m_constant = 0.0;
  double m_linear = 0.0;
  double m_quadratic = 0.0;
};

class QvSpotLight : public QvKind<QvSpotLight, QvPointLight, kTypeLight, kPrcSpotLight> {
 public:
  const QvgVector3d& Direction() const { return m_direction; }
  double FallOffAngle() const { return m_fallOffAngle; }
  double FallOffExponent() const { return m_fallOffExponent; }
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvgVector3d m_direction;
  double m_fallOffAngle = 0.0;
  double m_fallOffExponent = 0.0;
};
