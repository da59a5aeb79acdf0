/*
 * Creates the light that a type code in the file calls for and fills it level by level: each kind
 * first lets its base class read, then takes its own fields, then checks the schema under its own
 * code.
 */
#include "prc/graphics/QvLight.h"

#include "prc/reading/QvKindTable.h"

static const QvKindRow<QvLight> kLights[] = {
    {kPrcAmbientLight, QvNew<QvLight>},
    {kPrcPointLight, QvNew<QvPointLight>},
    {kPrcDirectionalLight, QvNew<QvDirectionalLight>},
    {kPrcSpotLight, QvNew<QvSpotLight>},
};

int QvLight::DeserializeQvLight2(QvDeserialization* reader, QvPtr<QvLight>& light) {
  return QvReadByCode(*reader, kLights, light);
}

int QvLight::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  // The file stores each index one higher. A 0 wraps around to the largest unsigned number, which
  // becomes -1, for no colour.
  for (int* color : {&m_ambient, &m_diffuse, &m_specular}) {
    unsigned int number = 0;
    if (!reader->Read(number)) return 0;
    *color = static_cast<int>(number - 1);
  }
  return reader->CheckSchemaForNewData(kPrcAmbientLight);
}

int QvDirectionalLight::Deserialize2(QvDeserialization* reader) {
  if (!QvLight::Deserialize2(reader) || !reader->Read(m_direction)) return 0;
  // Files up to version 8029 carry no intensity, so the light keeps the one it has, 1.0 when new.
  if (reader->FileVersion() > 8029 && !reader->Read(m_intensity)) return 0;
  return reader->CheckSchemaForNewData(kPrcDirectionalLight);
}

int QvPointLight::Deserialize2(QvDeserialization* reader) {
  if (!QvLight::Deserialize2(reader)) return 0;
  if (!reader->Read(m_location, m_constant, m_linear, m_quadratic)) return 0;
  return reader->CheckSchemaForNewData(kPrcPointLight);
}

int QvSpotLight::Deserialize2(QvDeserialization* reader) {
  if (!QvPointLight::Deserialize2(reader)) return 0;
  if (!reader->Read(m_direction, m_fallOffAngle, m_fallOffExponent)) return 0;
  return reader->CheckSchemaForNewData(kPrcSpotLight);
}
