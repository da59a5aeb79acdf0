/*
 * Decodes the small pieces that compact records are built from: the code that tells what comes
 * next, and points that are stored either as grid steps of a given bit width or as full numbers.
 * Bits come from the base class and full values from the father, and failures are reported through
 * the father.
 */
#include "prc/compact/QvXKRecordReader.h"

#include <iterator>

// From this width on numbers stand in full.
static constexpr unsigned int kWidthOfFullNumbers = 31;

int QvXKRecordReader::get_XK_id(unsigned int& id) {
  static constexpr unsigned int kCurves[] = {kTypeXKLine, kTypeXKCircle, kTypeXKBSplineHermiteCurve,
                                             0, kTypeXKCompositeCurve};
  static constexpr unsigned int kFaces[] = {
      kTypeXKEndOfLoop, kTypeXKEndOfFace,         kTypeXKIsoPlane,       kTypeXKIsoCylinder,
      kTypeXKIsoTorus,  kTypeXKIsoSphere,         kTypeXKIsoCone,        kTypeXKIsoBSplineSurface,
      kTypeXKAnaPlane,  kTypeXKAnaCylinder,       kTypeXKAnaTorus,       kTypeXKAnaSphere,
      kTypeXKAnaCone,   kTypeXKAnaBSplineSurface, kTypeXKAnaGenericFace, 0};
  bool isCurve = false;
  unsigned int code = 0, more = 0;
  if (!Read(isCurve) || !GetUlongFromBinary(isCurve ? 2 : 4, code)) return m_father.Fail();
  // Code 3 is extended by two more bits that are added to it: 3 and then 1 gives 4, a composite
  // curve. Sums of 5 and 6 lie beyond the table and fail like the zero entries; `id` is then left
  // as it was.
  if (isCurve && code == 3 && !GetUlongFromBinary(2, more)) return m_father.Fail();
  code += more;
  const unsigned int found = !isCurve                    ? kFaces[code]
                             : code < std::size(kCurves) ? kCurves[code]
                                                         : 0;
  if (found == 0) return m_father.Fail();
  id = found;
  return 1;
}

int QvXKRecordReader::DeserializeQvXKCompressedPoint(QvgVector3d& point) {
  unsigned int width = 0;
  if (!GetUlongFromBinary(6, width)) return m_father.Fail();
  // Six bits can hold widths up to 63, and those from 31 on all mean the same.
  if (width >= kWidthOfFullNumbers) return m_father.Read(point);
  return GetPointFromBinary(width, XKVertexSerialTol(), point) ? 1 : m_father.Fail();
}

int QvXKRecordReader::ReadPoints(unsigned int count, double step,
                                 QvTStructArray<QvgVector3d>& points) {
  unsigned int width = 0;
  // The width is there even when `count` is 0. Points are appended, and those read before a
  // failure stay in the array.
  if (!GetUlongFromBinary(6, width)) return m_father.Fail();
  for (unsigned int i = 0; i < count; ++i) {
    QvgVector3d point;
    if (width >= kWidthOfFullNumbers ? !m_father.Read(point)
                                     : !GetPointFromBinary(width, step, point)) {
      return m_father.Fail();
    }
    points.Add(point);
  }
  return 1;
}
