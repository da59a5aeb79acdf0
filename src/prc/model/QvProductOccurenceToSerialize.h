#pragma once

#include "foundation/QvPtr.h"

class QvDeserialization;
class QvDeserializationHelper;
class QvProductOccurence;

/// Stands for one entry in a file's numbered lists of parts, occurrences and roots, and turns the
/// numbers by which entries name each other into links.
class QvProductOccurenceToSerialize {
 public:
  /// The occurrence read for the entry; for a part, a bare one that only carries it.
  const QvPtr<QvProductOccurence>& ProductOccurence() const { return m_occurence; }

  // Each reads the entry's record, type code included.  1, or 0 with the reader's error set.
  int DeserializePartDefinition2(QvDeserialization* reader);
  int DeserializeProductOccurence2(QvDeserialization* reader);
  int DeserializeRootReference2(QvDeserialization* reader);

  /// Reads what the occurrence names (part, prototype, external data, sons) and links it to those
  /// that were read before.  The occurrence's own reader calls it.
  int DeserializeAllReferences2(QvDeserialization* reader);

  /// The occurrence that a root reference names, once its file structure is read; or null.
  QvPtr<QvProductOccurence> GetRootFromInfo() const;
  bool RootIsActive() const { return m_rootIsActive; }

  /// Prepares the part for display, once its file structure is read.  All parts of the structure
  /// are announced before.
  void AnnounceTessellation() const;
  int ReadingPostTreatment2(QvDeserialization* reader);

 private:
  // Where an entry stands: the list of a file structure, and the place in it.
  struct Position {
    QvDeserializationHelper* helper = nullptr;
    int index = -1;
  };

  static int ReadPosition(QvDeserialization* reader, Position& position);
  static int ReadFileStructure(QvDeserialization* reader, Position& position);
  static int GetFromInfo(QvDeserialization* reader, const Position& position,
                         QvPtr<QvProductOccurence>& occurence);

  QvPtr<QvProductOccurence> m_occurence;
  Position m_root;
  bool m_rootIsActive = false;
};
