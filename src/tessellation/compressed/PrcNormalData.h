#pragma once

#include "foundation/QvStatus.h"
#include "tessellation/compressed/PrcBitSet.h"
#include "tessellation/compressed/PrcPt.h"
#include "tessellation/compressed/XKLists.h"

class QvDeserialization;

/// The normals that a vertex has received.  Along sharp edges it has several.
struct PrcNormalDataList {
  XKLists<PrcPt>::List normals;
  bool hasSeveral = false;
};

/// The stored normals of a compressed tessellation.  Each is two angles in the frame of the
/// triangle where its vertex first needs it; later triangles name it by number.
///
/// They are packed in the order in which they will be read, triangle by triangle, with the corners'
/// points as the reader will have them:
///
///     PrcNormalData packed;
///     packed.InitNormalComputationParameter(/*bits=*/10);
///     mesh.ComputeIsMultipleNormal(a, packed);   // once for each vertex, see XKTessNeighbors
///     packed.AddNormalData(mesh.Vertex(a).normals, p0, p1, p2, normal, decoded);
///
/// Flags and Angles are what a file needs then.
class PrcNormalData {
 public:
  /// 1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

  /// The normal of a vertex in the next triangle, whose corners are p0, p1 and p2.
  enum_QvStatus GetNormalData(PrcNormalDataList& vertex, const PrcPt& p0, const PrcPt& p1,
                              const PrcPt& p2, PrcPt& normal);

  /// How fine the angles are that will be packed: 1 to 15 bits.
  enum_QvStatus InitNormalComputationParameter(int bits);
  /// The angle between two normals, in radians, up to which they count as one.
  double GetNormalAngleTolerance() const;
  /// Whether they do.  Both are 1 long.
  bool AreClose(const PrcPt& a, const PrcPt& b) const {
    return a.SquareDistance(b) <= m_closeSquare;
  }
  /// Packs the normal of a vertex in the next triangle; `decoded` is what the reader will find.  A
  /// vertex with a single one gets its first for good.  Fails, and adds nothing, for a triangle
  /// without area and a normal without direction.
  enum_QvStatus AddNormalData(PrcNormalDataList& vertex, const PrcPt& p0, const PrcPt& p1,
                              const PrcPt& p2, PrcPt normal, PrcPt& decoded);
  const PrcBitSet& Flags() const { return m_flags; }
  const QvTArray<unsigned short>& Angles() const { return m_angles.values; }

  /// Whether a triangle has a plane, in which the angles of a normal can be measured.
  static bool HasArea(const PrcPt& p0, const PrcPt& p1, const PrcPt& p2);

 private:
  // A normal as it is stored: two angles, around the triangle's plane and up from it, in its frame
  // or in the one turned over.
  struct Direction {
    bool isTurned = false;
    bool isXNegative = false;
    bool isYNegative = false;
    unsigned short around = 0;
    unsigned short up = 0;
  };

  bool Take(Direction& direction);
  enum_QvStatus Decode(const Direction& direction, const PrcPt (&axes)[3], PrcPt& normal) const;
  Direction Encode(const PrcPt& normal, PrcPt (&axes)[3]) const;
  unsigned short Rounded(double angle) const;

  double m_largestAngle = 1.0;  // that is stored; it stands for a right angle
  double m_closeSquare = 4.0;   // the distance between normals that count as one
  PrcBitSet m_flags;            // of the frames and signs, and of normals used again
  XKSupply<unsigned short> m_angles;
  XKLists<PrcPt> m_normals;
};
