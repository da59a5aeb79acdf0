#pragma once

#include <cstddef>
#include <type_traits>
#include <vector>

#include "foundation/QvPtr.h"
#include "prc/graphics/QvIndexByHash.h"
#include "prc/graphics/QvRgbColors.h"
#include "prc/model/QvArrayOfPRCBaseWithFileStructure.h"

class QvCategory1LineStyle;
class QvLinePattern;
class QvMaterial;
class QvPattern;
class QvPicture;
class QvTextureDefinition;

/// The resources of one kind that the file structures of an import share: materials, styles,
/// patterns, textures or pictures.  Equal ones are kept once, whatever their names, and entities
/// name them by index.  The name that each file structure gave an entry is kept beside it.
///
/// An entry's class has, beside QvPRCBase, `bool EqualData(const Entry&) const` and
/// `std::size_t DataHash() const`, which is the same for equal data (QvDataHash).
template <class Entry>
class QvSessionTable {
 public:
  /// Keeps `entry`, or finds an equal one: its index.  With a file structure the entry's name goes
  /// beside it, and the entry itself is kept without one.
  unsigned int Insert(const QvPtr<Entry>& entry, const QvSerializationUUID* fileStructure);

  /// Puts the entry's name beside an equal one, and answers its index; -1, with nothing kept, when
  /// there is none.  Textures are never found.
  int Update(const Entry& entry, const QvSerializationUUID& fileStructure);
  /// Replaces the data at `index`, and leaves the names.  An index outside the table, or null, does
  /// nothing.
  void SetAt(unsigned int index, const QvPtr<Entry>& entry);

  /// For an entry that must have its index before it is complete: it is equal to none until
  /// `Settle`, which answers the index to use from then on.
  unsigned int InsertUnsettled(const QvPtr<Entry>& entry, const QvSerializationUUID* fileStructure);
  unsigned int Settle(unsigned int index);

  /// The index of the first entry that equals `entry`, or Size().
  unsigned int Index(const Entry& entry) const;

  unsigned int Size() const { return static_cast<unsigned int>(m_entries.size()); }
  bool ValidIndex(int index) const {
    return index >= 0 && static_cast<unsigned int>(index) < Size();
  }
  const QvPtr<Entry>& Value(unsigned int index) const { return m_entries.at(index).data; }
  /// The names of an entry, each with its file structure.
  const QvArrayOfPRCBaseWithFileStructure& BaseValue(unsigned int index) const {
    return m_entries.at(index).names;
  }
  /// A new entry as one file structure defined it, with its name.
  QvPtr<Entry> RebuiltValue(unsigned int index, const QvSerializationUUID& fileStructure) const;

  void ReSet();

 private:
  struct Shared {
    QvPtr<Entry> data;
    QvArrayOfPRCBaseWithFileStructure names;
  };
  std::vector<Shared> m_entries;
  QvIndexByHash m_byHash;
};

using QvMaterials = QvSessionTable<QvMaterial>;
using QvPictures = QvSessionTable<QvPicture>;
using QvTextureDefinitions = QvSessionTable<QvTextureDefinition>;
using QvCategory1LineStyles = QvSessionTable<QvCategory1LineStyle>;
using QvPatterns = QvSessionTable<QvPattern>;
using QvLinePatterns = QvSessionTable<QvLinePattern>;

template <class Entry>
unsigned int QvSessionTable<Entry>::Index(const Entry& entry) const {
  return m_byHash.FindFirst(entry.DataHash(), Size(), [&](unsigned int index) {
    return entry.EqualData(*m_entries[index].data);
  });
}

template <class Entry>
unsigned int QvSessionTable<Entry>::Insert(const QvPtr<Entry>& entry,
                                           const QvSerializationUUID* fileStructure) {
  const unsigned int found = Index(*entry);
  if (found == Size()) {
    m_byHash.Add(entry->DataHash(), found);
    return InsertUnsettled(entry, fileStructure);
  }
  if (fileStructure) m_entries[found].names.AddUniqueSorted({*fileStructure, *entry});
  return found;
}

template <class Entry>
int QvSessionTable<Entry>::Update(const Entry& entry, const QvSerializationUUID& fileStructure) {
  if constexpr (std::is_same_v<Entry, QvMaterial>) {
    if (entry.IsTexture()) return -1;
  }
  const unsigned int found = Index(entry);
  if (found == Size()) return -1;
  m_entries[found].names.AddUniqueSorted({fileStructure, entry});
  return static_cast<int>(found);
}

template <class Entry>
void QvSessionTable<Entry>::SetAt(unsigned int index, const QvPtr<Entry>& entry) {
  if (index >= Size() || !entry) return;
  m_entries[index].data = entry;
  // The old hash still leads here, where what is looked for no longer stands.
  m_byHash.Add(entry->DataHash(), index);
}

template <class Entry>
unsigned int QvSessionTable<Entry>::InsertUnsettled(const QvPtr<Entry>& entry,
                                                    const QvSerializationUUID* fileStructure) {
  m_entries.emplace_back();
  Shared& kept = m_entries.back();
  kept.data = entry;
  if (fileStructure) {
    kept.names.AddUniqueSorted({*fileStructure, *entry});
    kept.data = Clone(*entry);
    static_cast<QvPRCBase&>(*kept.data) = QvPRCBase();
  }
  return Size() - 1;
}

template <class Entry>
unsigned int QvSessionTable<Entry>::Settle(unsigned int index) {
  const Shared& settled = m_entries[index];
  const unsigned int found = Index(*settled.data);
  if (found == Size()) {
    m_byHash.Add(settled.data->DataHash(), index);
    return index;
  }
  for (const auto& name : settled.names.SortedValues()) {
    m_entries[found].names.AddUniqueSorted(name);
  }
  return found;
}

template <class Entry>
QvPtr<Entry> QvSessionTable<Entry>::RebuiltValue(unsigned int index,
                                                 const QvSerializationUUID& fileStructure) const {
  const QvPtr<Entry> rebuilt = Clone(*Value(index));
  const int name = BaseValue(index).GetIndex(fileStructure);
  if (name >= 0) static_cast<QvPRCBase&>(*rebuilt) = BaseValue(index).Get(name);
  return rebuilt;
}

template <class Entry>
void QvSessionTable<Entry>::ReSet() {
  m_entries.clear();
  m_byHash.ReSet();
}
