#include "prc/model/QvProductInformationGeneric.h"

#include "prc/reading/QvDeserialization.h"

int QvProductInformationGeneric::DeserializeUnit2(QvDeserialization* reader) {
  bool isStated = false;
  if (!reader->get_boolean(&isStated) || !reader->get_double(&m_unit)) return reader->Fail();
  SetValidDisplayField(kFieldUnit, isStated);
  return 1;
}
