#pragma once

#include "foundation/QvStatus.h"
#include "tessellation/compressed/PrcPt.h"
#include "tessellation/compressed/XKLists.h"
#include "tessellation/compressed/XKSupply.h"

class QvDeserialization;

/// The normals that a vertex has received.  Along sharp edges it has several.
struct PrcNormalDataList {
  XKLists<PrcPt>::List normals;
  bool hasSeveral = false;
};

/// The stored normals of a compressed tessellation.  Each is two angles in the frame of the
/// triangle where its vertex first needs it; later triangles name it by number.
class PrcNormalData {
 public:
  /// 1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

  /// The normal of a vertex in the next triangle, whose corners are p0, p1 and p2.
  enum_QvStatus GetNormalData(PrcNormalDataList& vertex, const PrcPt& p0, const PrcPt& p1,
                              const PrcPt& p2, PrcPt& normal);

 private:
  enum_QvStatus Decode(const PrcPt& p0, const PrcPt& p1, const PrcPt& p2, PrcPt& normal);
  bool TakeNumber(unsigned int largest, unsigned int& number);

  double m_largestAngle = 1.0;  // that is stored; it stands for a right angle
  XKSupply<bool> m_flags;       // of the frames and signs, and of normals used again
  XKSupply<unsigned short> m_angles;
  XKLists<PrcPt> m_normals;
};
