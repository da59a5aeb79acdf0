#include "prc/graphics/QvLight.h"

#include "prc/reading/QvDeserialization.h"

int QvLight::DeserializeQvLight2(QvDeserialization* reader, QvPtr<QvLight>& light) {
  light = nullptr;
  unsigned int type = 0;
  if (!reader->get_unsigned_integer(&type)) return reader->Fail();
  QvPtr<QvLight> read;
  switch (type) {
    case kPrcAmbientLight: read = new QvLight; break;
    case kPrcPointLight: read = new QvPointLight; break;
    case kPrcDirectionalLight: read = new QvDirectionalLight; break;
    case kPrcSpotLight: read = new QvSpotLight; break;
    default: return reader->CheckSchemaForNewData(type);
  }
  if (!read->Deserialize2(reader)) return 0;
  light = read;
  return 1;
}

int QvLight::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  for (int* color : {&m_ambient, &m_diffuse, &m_specular}) {
    unsigned int number = 0;
    if (!reader->get_unsigned_integer(&number)) return reader->Fail();
    *color = static_cast<int>(number - 1);
  }
  return reader->CheckSchemaForNewData(kPrcAmbientLight);
}

int QvDirectionalLight::Deserialize2(QvDeserialization* reader) {
  if (!QvLight::Deserialize2(reader) || !m_direction.Deserialize(reader)) return 0;
  if (reader->FileVersion() > 8029 && !reader->get_double(&m_intensity)) return reader->Fail();
  return reader->CheckSchemaForNewData(kPrcDirectionalLight);
}

int QvPointLight::Deserialize2(QvDeserialization* reader) {
  if (!QvLight::Deserialize2(reader) || !m_location.Deserialize(reader)) return 0;
  for (double* value : {&m_constant, &m_linear, &m_quadratic}) {
    if (!reader->get_double(value)) return reader->Fail();
  }
  return reader->CheckSchemaForNewData(kPrcPointLight);
}

int QvSpotLight::Deserialize2(QvDeserialization* reader) {
  if (!QvPointLight::Deserialize2(reader) || !m_direction.Deserialize(reader)) return 0;
  for (double* value : {&m_fallOffAngle, &m_fallOffExponent}) {
    if (!reader->get_double(value)) return reader->Fail();
  }
  return reader->CheckSchemaForNewData(kPrcSpotLight);
}
