#pragma once

#include <map>

#include "prc/reading/QvgSchema.h"

class QvgDeserialization;

/// What a file says about entities that changed after this reader was written: for each type code
/// the schema that tells how to read past the new data.
class QvgSchemaMap {
 public:
  /// Reads the schemas that stand at the start of a file structure and of the model file.
  int Deserialize2(QvgDeserialization* reader);

  /// Reads past what newer versions added to entities of `type`.  1, also when there is nothing
  /// to read past; 0 when the schema does not fit the data.
  int TreatNewData(unsigned int type, QvgDeserialization* reader) const;

 private:
  std::map<unsigned int, QvgSchema> m_schemas;
};
