#pragma once

#include <cstddef>
#include <unordered_map>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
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

  /// For an entry that must have its index before it is complete: it is equal to none until
  /// `Settle`, which answers the index to use from then on.
  unsigned int InsertUnsettled(const QvPtr<Entry>& entry, const QvSerializationUUID* fileStructure);
  unsigned int Settle(unsigned int index);

  /// The index of the first entry that equals `entry`, or Size().
  unsigned int Index(const Entry& entry) const;

  unsigned int Size() const { return m_entries.GetSize(); }
  bool ValidIndex(int index) const {
    return index >= 0 && static_cast<unsigned int>(index) < Size();
  }
  const QvPtr<Entry>& Value(unsigned int index) const { return m_entries[index]; }
  /// The names of an entry, each with its file structure.
  const QvArrayOfPRCBaseWithFileStructure& BaseValue(unsigned int index) const {
    return m_names[index];
  }
  /// A new entry as one file structure defined it, with its name.
  QvPtr<Entry> RebuiltValue(unsigned int index, const QvSerializationUUID& fileStructure) const;

  void ReSet();

 private:
  QvSArray<QvPtr<Entry>> m_entries;
  QvSArray<QvArrayOfPRCBaseWithFileStructure> m_names;
  std::unordered_multimap<std::size_t, unsigned int> m_byHash;
};

using QvMaterials = QvSessionTable<QvMaterial>;
using QvPictures = QvSessionTable<QvPicture>;
using QvTextureDefinitions = QvSessionTable<QvTextureDefinition>;
using QvCategory1LineStyles = QvSessionTable<QvCategory1LineStyle>;
using QvPatterns = QvSessionTable<QvPattern>;
using QvLinePatterns = QvSessionTable<QvLinePattern>;

template <class Entry>
unsigned int QvSessionTable<Entry>::Index(const Entry& entry) const {
  unsigned int found = Size();
  const auto [first, last] = m_byHash.equal_range(entry.DataHash());
  for (auto it = first; it != last; ++it) {
    if (it->second < found && entry.EqualData(*m_entries[it->second])) found = it->second;
  }
  return found;
}

template <class Entry>
unsigned int QvSessionTable<Entry>::Insert(const QvPtr<Entry>& entry,
                                           const QvSerializationUUID* fileStructure) {
  const unsigned int found = Index(*entry);
  if (found == Size()) {
    m_byHash.emplace(entry->DataHash(), found);
    return InsertUnsettled(entry, fileStructure);
  }
  if (fileStructure) m_names[found].AddUniqueSorted({*fileStructure, *entry});
  return found;
}

template <class Entry>
unsigned int QvSessionTable<Entry>::InsertUnsettled(const QvPtr<Entry>& entry,
                                                    const QvSerializationUUID* fileStructure) {
  QvPtr<Entry> kept = entry;
  QvArrayOfPRCBaseWithFileStructure names;
  if (fileStructure) {
    names.AddUniqueSorted({*fileStructure, *entry});
    kept = Clone(*entry);
    static_cast<QvPRCBase&>(*kept) = QvPRCBase();
  }
  m_names.Add(names);
  return m_entries.Add(kept);
}

template <class Entry>
unsigned int QvSessionTable<Entry>::Settle(unsigned int index) {
  const unsigned int found = Index(*m_entries[index]);
  if (found == Size()) {
    m_byHash.emplace(m_entries[index]->DataHash(), index);
    return index;
  }
  for (const auto& name : m_names[index].SortedValues()) m_names[found].AddUniqueSorted(name);
  return found;
}

template <class Entry>
QvPtr<Entry> QvSessionTable<Entry>::RebuiltValue(unsigned int index,
                                                 const QvSerializationUUID& fileStructure) const {
  const QvPtr<Entry> rebuilt = Clone(*m_entries[index]);
  const int name = m_names[index].GetIndex(fileStructure);
  if (name >= 0) static_cast<QvPRCBase&>(*rebuilt) = m_names[index].Get(name);
  return rebuilt;
}

template <class Entry>
void QvSessionTable<Entry>::ReSet() {
  m_entries.SetDataSize(0);  // not only the size: freed slots would keep their entries alive
  m_names.SetDataSize(0);
  m_byHash.clear();
}
