#pragma once

#include <cstddef>
#include <vector>

#include "tessellation/compressed/XKTessLists.h"
#include "tessellation/compressed/XKTessWalk.h"

class Qv3DTessData;
class QvDeserialization;
class QvFaceTessData;

/// Reads a highly compressed tessellation into an empty record, which then is like one that was
/// stored plainly.  Answers 0, or -1.  When the reader has no error then, it has passed all data,
/// which only makes no mesh.
int XKQv3DTessDataDeserialFunction(QvDeserialization* reader, Qv3DTessData* record);

/// Fills the record, face by face, with the triangles that XKTessWalk makes of the file's lists.
class XKQv3DTessDataReader {
 public:
  XKQv3DTessDataReader(QvDeserialization* reader, Qv3DTessData* record)
      : m_reader(*reader), m_record(*record) {}

  /// 1, or 0 with the reader's error set.
  int Read() { return m_lists.Deserialize(&m_reader); }
  /// Fails where the lists make no mesh; the record is unchanged then.
  enum_QvStatus Create();

 private:
  using Triangles = std::vector<XKTessWalk::CTriFaceIndice>;

  void FillFaces(const Triangles& triangles);
  // `first` to `end` are the places of the face's triangles.
  void FillFace(std::size_t index, const Triangles& triangles, const unsigned int* first,
                const unsigned int* end);
  void AddColors(const XKTessWalk::CTriFaceIndice& triangle, QvFaceTessData& face);

  QvDeserialization& m_reader;
  Qv3DTessData& m_record;
  XKTessLists m_lists;
};
