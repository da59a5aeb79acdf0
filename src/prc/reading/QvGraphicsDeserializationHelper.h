#pragma once

#include "foundation/QvArrays.h"

/// For the looks of one file structure: from the index that the file uses to the index in the
/// session's tables, which all file structures share.  -1 stands for none.
class QvGraphicsDeserializationHelper {
 public:
  /// What a map has for an index: -1 outside of it.
  static int Entry(const QvTArray<int>& map, int index) {
    return index >= 0 && static_cast<unsigned int>(index) < map.GetSize() ? map[index] : -1;
  }

  int GetLineStyleToSet(int index) const { return Entry(m_lineStyles, index); }
  int GetNativeMaterialToSet(int index) const { return Entry(m_materials, index); }
  int GetPatternToSet(int index) const { return Entry(m_patterns, index); }
  int GetPictureToSet(int index) const { return Entry(m_pictures, index); }
  int GetTextureDefinitionToSet(int index) const { return Entry(m_textureDefinitions, index); }

  // The reader of the file structure's globals fills the maps.
  QvTArray<int>& LineStyles() { return m_lineStyles; }
  QvTArray<int>& Materials() { return m_materials; }
  QvTArray<int>& Patterns() { return m_patterns; }
  QvTArray<int>& Pictures() { return m_pictures; }
  QvTArray<int>& TextureDefinitions() { return m_textureDefinitions; }

 private:
  QvTArray<int> m_lineStyles;
  QvTArray<int> m_materials;
  QvTArray<int> m_patterns;
  QvTArray<int> m_pictures;
  QvTArray<int> m_textureDefinitions;
};
