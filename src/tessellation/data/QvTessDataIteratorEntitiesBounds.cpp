#include "tessellation/data/QvTessDataIteratorEntitiesBounds.h"

enum_QvStatus QvTessDataIteratorEntitiesBounds::GetNext(QvTArray<int>& loop) {
  loop.ReSet();
  if (!NextEntity()) return kStatusSevere;
  const unsigned int count = Vertices();
  loop.SetSize(static_cast<int>(count));
  int* next = loop.begin();
  if (Shape() != QvFaceTessData::kStrips) {
    for (unsigned int i = 0; i < count; ++i) *next++ = static_cast<int>(Point(i));
    return kStatusOk;
  }
  // The two sides of a strip: up the odd vertices, and back down the even ones.
  for (unsigned int i = 1; i < count; i += 2) *next++ = static_cast<int>(Point(i));
  for (unsigned int i = (count - 1) / 2 + 1; i-- > 0;) *next++ = static_cast<int>(Point(2 * i));
  return kStatusOk;
}
