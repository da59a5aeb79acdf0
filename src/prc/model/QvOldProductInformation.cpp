/*
 * Reads a product's settings and origin field by field, in the fixed order of the record. Later
 * file versions append fields, so the version decides where reading ends.
 */
#include "prc/model/QvOldProductInformation.h"

#include "prc/reading/QvDeserialization.h"

int QvOldProductInformation::Deserialize(QvDeserialization* reader) {
  for (double* value : {&m_settings.precision, &m_settings.precisionUv, &m_settings.unit,
                        &m_settings.scale, &m_settings.granularity, &m_settings.maxcoord}) {
    if (!reader->get_double(value)) return reader->Fail();
  }
  unsigned int number = 0;
  if (!reader->Read(number)) return 0;
  m_settings.nbDecimalsAngle = static_cast<unsigned short>(number);
  const auto readLine = [&] {
    QvString line;
    if (!reader->get_string(line)) return 0;
    m_origin.textualInformation.Add(line);
    return 1;
  };
  if (!reader->ReadList(readLine)) return 0;
  if (reader->FileVersion() >= 3316) {
    if (!reader->Read(number)) return 0;
    m_validFields = static_cast<unsigned short>(number);
    // Read only to move the reader on to the field behind it.
    if (!reader->Read(number)) return 0;  // nobody knows what for
  }
  // Versions 3316 to 4070 end here, and the tolerancing standard keeps its earlier value.
  if (reader->FileVersion() < 4071) return 1;
  return reader->get_string(m_origin.tolerancingStandard) ? 1 : reader->Fail();
}
