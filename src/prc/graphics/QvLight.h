#pragma once

#include "foundation/QvgVector.h"
#include "prc/model/QvPRCBase.h"

enum ELightType { kLightAmbient, kLightPoint, kLightDirectional, kLightSpot };

/// A light that a saved scene carries: this one shines everywhere, those below have a place or a
/// direction.  Colours are the file's own indexes, -1 for none.
class QvLight : public QvKind<QvLight, QvPRCBase, kTypeLight, kPrcAmbientLight> {
 public:
  QvLight() = default;
  QvLight(int ambient, int diffuse, int specular)
      : m_ambient(ambient), m_diffuse(diffuse), m_specular(specular) {}

  virtual ELightType LightType() const { return kLightAmbient; }
  /// A new light of the same kind.
  virtual QvLight* Clone() const { return new QvLight(*this); }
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
  QvDirectionalLight() = default;
  QvDirectionalLight(int ambient, int diffuse, int specular, const QvgVector3d& direction,
                     double intensity)
      : QvKind(ambient, diffuse, specular), m_direction(direction), m_intensity(intensity) {}

  // See QvLight.
  ELightType LightType() const override { return kLightDirectional; }
  QvDirectionalLight* Clone() const override { return new QvDirectionalLight(*this); }

  const QvgVector3d& Direction() const { return m_direction; }
  double Intensity() const { return m_intensity; }
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvgVector3d m_direction;
  double m_intensity = 1.0;
};

class QvPointLight : public QvKind<QvPointLight, QvLight, kTypeLight, kPrcPointLight> {
 public:
  QvPointLight() = default;
  QvPointLight(int ambient, int diffuse, int specular, const QvgVector3d& location, double constant,
               double linear, double quadratic)
      : QvKind(ambient, diffuse, specular),
        m_location(location),
        m_constant(constant),
        m_linear(linear),
        m_quadratic(quadratic) {}

  // See QvLight.
  ELightType LightType() const override { return kLightPoint; }
  QvPointLight* Clone() const override { return new QvPointLight(*this); }

  const QvgVector3d& Location() const { return m_location; }
  void SetLocation(const QvgVector3d& location) { m_location = location; }
  double ConstantAttenuation() const { return m_constant; }
  void SetConstantAttenuation(double attenuation) { m_constant = attenuation; }
  double LinearAttenuation() const { return m_linear; }
  void SetLinearAttenuation(double attenuation) { m_linear = attenuation; }
  double QuadraticAttenuation() const { return m_quadratic; }
  void SetQuadraticAttenuation(double attenuation) { m_quadratic = attenuation; }
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvgVector3d m_location;
  double m_constant = 0.0;
  double m_linear = 0.0;
  double m_quadratic = 0.0;
};

class QvSpotLight : public QvKind<QvSpotLight, QvPointLight, kTypeLight, kPrcSpotLight> {
 public:
  QvSpotLight() = default;
  /// At the origin, and not attenuated: see the setters of QvPointLight.
  QvSpotLight(int ambient, int diffuse, int specular, const QvgVector3d& direction,
              double fallOffAngle, double fallOffExponent)
      : QvKind(ambient, diffuse, specular, /*location=*/QvgVector3d(), 0.0, 0.0, 0.0),
        m_direction(direction),
        m_fallOffAngle(fallOffAngle),
        m_fallOffExponent(fallOffExponent) {}

  // See QvLight.
  ELightType LightType() const override { return kLightSpot; }
  QvSpotLight* Clone() const override { return new QvSpotLight(*this); }

  const QvgVector3d& Direction() const { return m_direction; }
  double FallOffAngle() const { return m_fallOffAngle; }
  double FallOffExponent() const { return m_fallOffExponent; }
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  QvgVector3d m_direction;
  double m_fallOffAngle = 0.0;
  double m_fallOffExponent = 0.0;
};
