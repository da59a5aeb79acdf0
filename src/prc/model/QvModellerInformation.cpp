/*
 * Reads the modelling systems and the comments of a model, replacing the earlier list.
 */
#include "prc/model/QvModellerInformation.h"

#include "prc/reading/QvDeserialization.h"

int QvModellerInformation::Deserialize(QvDeserialization* reader) {
  m_types.ReSet();
  int count = 1;  // as many as the oldest files have
  if (reader->FileVersion() > 3147 && !reader->Read(count)) return 0;
  for (int i = 0; i < count; ++i) {
    int type = 0;
    if (!reader->Read(type)) return 0;
    // Added as read: unlike AddModellerSourceType, this keeps repeats and kModellerNone.
    m_types.Add(static_cast<EModellerType>(type));
  }
  return reader->get_string(m_comments) ? 1 : reader->Fail();
}
