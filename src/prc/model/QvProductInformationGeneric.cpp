/*
 * Fills product information from the older record, or its unit from a file being read.
 */
#include "prc/model/QvProductInformationGeneric.h"

#include "prc/model/QvOldProductInformation.h"
#include "prc/reading/QvDeserialization.h"

void QvProductInformationGeneric::PopulateFromOld(const QvOldProductInformation& old) {
  m_settings = old.Settings();
  SetOrigin(old.Origin());
  m_validFields = old.GetValidFields();
}

int QvProductInformationGeneric::DeserializeUnit2(QvDeserialization* reader) {
  bool isStated = false;
  if (!reader->get_boolean(&isStated) || !reader->get_double(&m_settings.unit)) {
    return reader->Fail();
  }
  // The unit just read is kept either way; only its mark depends on isStated.
  SetValidDisplayField(kFieldUnit, isStated);
  return 1;
}
