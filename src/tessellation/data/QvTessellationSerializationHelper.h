#pragma once

#include <vector>

#include "foundation/QvPtr.h"

class QvBaseTessData;
class QvDeserialization;
class QvPRCAllBase;

/// The tessellations of a file structure lie in a section of their own, behind the entities that
/// show them.  Items, markups and leaders ask here for theirs when they are read.
class QvTessellationSerializationHelper {
 public:
  /// `entity` shows tessellation number `index`, counted from 1; 0 is none.
  void AddNeedTessPtr(unsigned int index, QvPRCAllBase* entity);

  /// Reads the section's tessellations and hands them out.  1, or 0 with the reader's error set:
  /// when one can't be read, or when an entity asks for one beyond their number.
  int Deserialize2(QvDeserialization* reader);

 private:
  struct NeedTessMapIndex {
    unsigned int position = 0;
    QvPtr<QvPRCAllBase> entity;
  };

  std::vector<NeedTessMapIndex> m_requests;
};
