#include "tessellation/compressed/PrcNormalData.h"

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
    if (!TakeNumber(known - 1, back) || back >= known) return kStatusSevere;
    normal = m_normals.At(vertex.normals, known - 1 - back);
    return kStatusOk;
  }
  if (known == 0) vertex.hasSeveral = flag;
  const enum_QvStatus status = Decode(p0, p1, p2, normal);
  if (!QvFailed(status)) m_normals.Add(vertex.normals, normal);
  return status;
}

// Numbers up to `largest`, the lowest bit first.  Writers take 1 bit for 1, 2 for 2, 3 for 3 and 4,
// 4 for 5 to 8.
bool PrcNormalData::TakeNumber(unsigned int largest, unsigned int& number) {
  unsigned int width = 1;
  while (std::uint64_t{1} << (width - 1) < largest) ++width;
  number = 0;
  for (unsigned int i = 0; i < width; ++i) {
    bool bit = false;
    if (!m_flags.Take(bit)) return false;
    number |= unsigned{bit} << i;
  }
  return true;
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

// The axes of the triangle p0, p1, p2: the first along a side, at the corner that is closest to a
// right angle, the third across the triangle.  Corners that are equally close are told apart by the
// last digits, so that each step is done just as the writers did it.
static enum_QvStatus stFindFrame(const PrcPt& p0, const PrcPt& p1, const PrcPt& p2, bool isTurned,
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

enum_QvStatus PrcNormalData::Decode(const PrcPt& p0, const PrcPt& p1, const PrcPt& p2,
                                    PrcPt& normal) {
  bool isTurned = false, isXNegative = false, isYNegative = false;
  if (!m_flags.Take(isTurned) || !m_flags.Take(isXNegative) || !m_flags.Take(isYNegative)) {
    return kStatusSevere;
  }
  unsigned short around = 0, up = 0;  // the angles in the triangle and away from it
  if (!m_angles.Take(around) || !m_angles.Take(up)) return kStatusSevere;

  PrcPt axes[3];
  if (QvFailed(stFindFrame(p0, p1, p2, isTurned, axes))) return kStatusSevere;
  double sineAround = 0.0, cosineAround = 0.0, sineUp = 0.0, cosineUp = 0.0;
  stFindSineAndCosine(QvgMath::Pi_2() * around / m_largestAngle, sineAround, cosineAround);
  stFindSineAndCosine(QvgMath::Pi_2() * up / m_largestAngle, sineUp, cosineUp);
  const double x = cosineUp * cosineAround;
  const double y = cosineUp * sineAround;
  normal = (isXNegative ? -x : x) * axes[0] + (isYNegative ? -y : y) * axes[1] + sineUp * axes[2];
  return normal.Unitize();
}
