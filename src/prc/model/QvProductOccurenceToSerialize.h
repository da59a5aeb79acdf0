#pragma once

#include <memory>

#include "foundation/QvArrays.h"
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

  /// Reads what the occurrence names (part, prototype, external data, sons) and links it to these.
  /// Where one is yet to be read, or waits itself, the occurrence waits.  Its own reader calls it.
  int DeserializeAllReferences2(QvDeserialization* reader);
  /// Links an occurrence that waits, after those that it waits for.  To be called for each, once
  /// all file structures are read.  False when a link is left out: it names nothing that was read,
  /// or would lead an occurrence to itself.
  bool LinkWaiting();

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

  // What an occurrence names.
  struct References {
    Position prototype;
    Position external;
    QvDeserializationHelper* helper = nullptr;
    QvTArray<unsigned int> sons;  // in the list of this helper
    int visited = 0;              // while it waits

    int GetSize() const { return 2 + static_cast<int>(sons.GetSize()); }
    Position operator[](int i) const {
      if (i >= 2) return {helper, static_cast<int>(sons[i - 2])};
      return i == 0 ? prototype : external;
    }
  };

  static int ReadPosition(QvDeserialization* reader, Position& position);
  static int ReadFileStructure(QvDeserialization* reader, Position& position);
  static QvProductOccurenceToSerialize* Find(const Position& position);
  bool Link(const References& references);

  QvPtr<QvProductOccurence> m_occurence;
  std::unique_ptr<References> m_waiting;  // null for an occurrence that is linked
  Position m_root;
  bool m_rootIsActive = false;
};
