#include "tessellation/compressed/PrcNormalData.h"

#include <algorithm>
#include <utility>

#include "foundation/QvgMath.h"
#include "tessellation/compressed/XKDeserializeList.h"

int PrcNormalData::Deserialize(QvDeserialization* reader) {
  char bits = 0;
  if (!reader->get_character(&bits) || bits < 1 || bits > 15) return reader->Fail();
  m_largestAngle = (1 << bits) - 1;
  const auto readFlag = [reader](bool& flag) { return reader->get_boolean(&flag); };
  if (!reader->ReadValues(m_flags.values, readFlag)) return 0;
  return XKDeserializeList(reader, bits, m_angles.values);
}

// How far the angle between two vectors is from a right angle.
static double stObliqueness(const PrcPt& a, const PrcPt& b) {
  double cosine = a.dot(b);
  if (cosine > 1.0 - 1e-12) cosine = 1.0;
  if (cosine < -1.0 + 1e-12) cosine = -1.0;
  return std::fabs(std::acos(cosine) - QvgMath::Pi_2());
}

// Any direction at a right angle to `axis`, but always the same.
static enum_QvStatus stFindAcross(PrcPt axis, PrcPt& across) {
  if (QvFailed(axis.Unitize())) return kStatusSevere;
  across = axis * PrcPt(0.0, 1.0, 0.0);
  if (across.lengthSqr() < 1e-12) across = axis * PrcPt(0.0, 0.0, 1.0);
  return across.Unitize();
}

// Two axes of the triangle p0, p1, p2: the first along a side, at the corner that is closest to a
// right angle, the third across the triangle, and not yet of length 1.  Corners that are equally
// close are told apart by the last digits, so that each step is done just as the writers did it.
static enum_QvStatus stFindPlane(const PrcPt& p0, const PrcPt& p1, const PrcPt& p2,
                                 PrcPt (&axes)[3]) {
  PrcPt side01 = p1 - p0, side02 = p2 - p0, side12 = p2 - p1;
  if (QvFailed(side01.Unitize()) || QvFailed(side02.Unitize()) || QvFailed(side12.Unitize())) {
    return kStatusSevere;
  }
  PrcPt unit01 = side01, unit02 = side02, unit12 = side12;  // once more: the first time is rough
  unit01.Unitize();
  unit02.Unitize();
  unit12.Unitize();
  const double at0 = stObliqueness(unit01, unit02);
  const double at1 = stObliqueness(unit12, -unit01);
  const double at2 = stObliqueness(-unit02, -unit12);
  if (at1 > at0 && at2 > at0) {
    axes[0] = side01;
    axes[2] = side01 * side02;
  } else if (at2 > at1) {
    axes[0] = side12;
    axes[2] = -side12 * side01;
  } else {
    axes[0] = -side02;
    axes[2] = side02 * side12;
  }
  return kStatusOk;
}

static enum_QvStatus stFindFrame(const PrcPt& p0, const PrcPt& p1, const PrcPt& p2, bool isTurned,
                                 PrcPt (&axes)[3]) {
  if (QvFailed(stFindPlane(p0, p1, p2, axes))) return kStatusSevere;
  if (QvFailed(axes[2].Unitize()) && QvFailed(stFindAcross(axes[0], axes[2]))) {
    return kStatusSevere;
  }
  if (isTurned) axes[2] = -axes[2];
  axes[1] = axes[2] * axes[0];
  return axes[1].Unitize();
}

// With the few terms that the writers used.  They stored no angle beyond a right one, but a list of
// plain shorts has room for it.
static void stFindSineAndCosine(double x, double& sine, double& cosine) {
  if (x > QvgMath::Pi_2()) {
    sine = std::sin(x);
    cosine = std::cos(x);
    return;
  }
  const bool isSteep = x > QvgMath::Pi_2() / 2;
  if (isSteep) x = QvgMath::Pi_2() - x;
  const double x2 = x * x;
  cosine = 1.0 - x2 / 2 + x2 * x2 / 24 - x2 * x2 * x2 / 720;
  sine = x - x2 * x / 6 + x2 * x2 * x / 120 - x2 * x2 * x2 * x / 5040;
  if (isSteep) std::swap(sine, cosine);
}

enum_QvStatus PrcNormalData::GetNormalData(PrcNormalDataList& vertex, const PrcPt& p0,
                                           const PrcPt& p1, const PrcPt& p2, PrcPt& normal) {
  const unsigned int known = vertex.normals.size;
  if (known > 0 && !vertex.hasSeveral) {
    normal = m_normals.At(vertex.normals, 0);
    return kStatusOk;
  }
  bool flag = false;  // of the first normal, whether others follow; of others, whether it is known
  if (!m_flags.Take(flag)) return kStatusSevere;
  if (known > 0 && flag) {
    unsigned int back = 0;
    if (!m_flags.GetUlongFromBinary(known - 1, back) || back >= known) return kStatusSevere;
    normal = m_normals.At(vertex.normals, known - 1 - back);
    return kStatusOk;
  }
  if (known == 0) vertex.hasSeveral = flag;
  Direction direction;
  PrcPt axes[3];
  if (!Take(direction) || QvFailed(stFindFrame(p0, p1, p2, direction.isTurned, axes)) ||
      QvFailed(Decode(direction, axes, normal))) {
    return kStatusSevere;
  }
  m_normals.Add(vertex.normals, normal);
  return kStatusOk;
}

bool PrcNormalData::Take(Direction& direction) {
  return m_flags.Take(direction.isTurned) && m_flags.Take(direction.isXNegative) &&
         m_flags.Take(direction.isYNegative) && m_angles.Take(direction.around) &&
         m_angles.Take(direction.up);
}

enum_QvStatus PrcNormalData::Decode(const Direction& direction, const PrcPt (&axes)[3],
                                    PrcPt& normal) const {
  double sineAround = 0.0, cosineAround = 0.0, sineUp = 0.0, cosineUp = 0.0;
  stFindSineAndCosine(QvgMath::Pi_2() * direction.around / m_largestAngle, sineAround,
                      cosineAround);
  stFindSineAndCosine(QvgMath::Pi_2() * direction.up / m_largestAngle, sineUp, cosineUp);
  const double x = cosineUp * cosineAround;
  const double y = cosineUp * sineAround;
  normal = (direction.isXNegative ? -x : x) * axes[0] + (direction.isYNegative ? -y : y) * axes[1] +
           sineUp * axes[2];
  return normal.Unitize();
}

bool PrcNormalData::HasArea(const PrcPt& p0, const PrcPt& p1, const PrcPt& p2) {
  // Most have it beyond doubt: sides of some length, and an angle between them.
  const PrcPt side01 = p1 - p0, side02 = p2 - p0;
  const double square01 = side01.lengthSqr(), square02 = side02.lengthSqr();
  const auto [least, most] = std::minmax({square01, square02, p1.SquareDistance(p2)});
  if (least > 1e-8 && most < 1e30 &&
      PrcPt(side01 * side02).lengthSqr() > 1e-8 * square01 * square02) {
    return true;
  }
  PrcPt axes[3];
  return !QvFailed(stFindPlane(p0, p1, p2, axes)) && !QvFailed(axes[2].Unitize());
}

enum_QvStatus PrcNormalData::InitNormalComputationParameter(int bits) {
  if (bits < 1 || bits > 15) return kStatusSevere;
  m_largestAngle = (1 << bits) - 1;
  const double distance = 2.0 * std::sin(GetNormalAngleTolerance() / 2.0);
  m_closeSquare = distance * distance;
  return kStatusOk;
}

double PrcNormalData::GetNormalAngleTolerance() const {
  return QvgMath::Pi_2() / m_largestAngle * std::sqrt(2.0);  // a step of both angles
}

enum_QvStatus PrcNormalData::AddNormalData(PrcNormalDataList& vertex, const PrcPt& p0,
                                           const PrcPt& p1, const PrcPt& p2, PrcPt normal,
                                           PrcPt& decoded) {
  if (QvFailed(normal.normalize())) return kStatusSevere;
  const unsigned int known = vertex.normals.size;
  if (known > 0 && !vertex.hasSeveral) {
    decoded = m_normals.At(vertex.normals, 0);
    return kStatusOk;
  }
  // Where very many normals meet in a vertex, looking through all of them would take longer and
  // longer.  One that is not found is only stored once more.
  constexpr unsigned int kSearched = 1000;
  for (unsigned int back = 0; back < std::min(known, kSearched); ++back) {
    const PrcPt& earlier = m_normals.At(vertex.normals, known - 1 - back);
    if (!AreClose(earlier, normal)) continue;
    m_flags.AddBoolean(true);
    m_flags.AddBinaryOfUlongApprox(back, known - 1);
    decoded = earlier;
    return kStatusOk;
  }

  PrcPt axes[3];
  if (!HasArea(p0, p1, p2) || QvFailed(stFindFrame(p0, p1, p2, /*isTurned=*/false, axes))) {
    return kStatusSevere;
  }
  const Direction direction = Encode(normal, axes);
  QV_RETURN_IF_FAILED(Decode(direction, axes, decoded));
  m_flags.AddBoolean(known == 0 && vertex.hasSeveral);
  m_flags.AddBoolean(direction.isTurned);
  m_flags.AddBoolean(direction.isXNegative);
  m_flags.AddBoolean(direction.isYNegative);
  m_angles.values.Add(direction.around);
  m_angles.values.Add(direction.up);
  m_normals.Add(vertex.normals, decoded);
  return kStatusOk;
}

// With z the part of the normal along the third axis, its angle up from the plane is asin(z).  Near
// a right angle that loses half of the digits, and more than all steps of 15 bits since the axes
// are measured roughly; so the angle is taken from both of its sides.  Likewise the one around.
//
// Turns the frame over where the normal is below the triangle.
PrcNormalData::Direction PrcNormalData::Encode(const PrcPt& normal, PrcPt (&axes)[3]) const {
  Direction direction;
  direction.isTurned = normal.dot(axes[2]) < 0.0;
  if (direction.isTurned) {
    axes[2] = -axes[2];
    axes[1] = -axes[1];
  }
  const double x = normal.dot(axes[0]), y = normal.dot(axes[1]), z = normal.dot(axes[2]);
  const double up = std::atan2(z, std::hypot(x, y));
  direction.isXNegative = x < 0.0;
  direction.isYNegative = y < 0.0;
  direction.up = Rounded(up);
  // At the tip all directions around are one.
  const bool isAtTip = QvgMath::Pi_2() - up <= QvgMath::Pi_2() / m_largestAngle;
  direction.around = isAtTip ? 0 : Rounded(std::atan2(std::fabs(y), std::fabs(x)));
  return direction;
}

unsigned short PrcNormalData::Rounded(double angle) const {
  return static_cast<unsigned short>(std::lround(m_largestAngle * angle / QvgMath::Pi_2()));
}
