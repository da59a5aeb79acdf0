// How the small values of geometry read themselves.  Their classes stand in rooms below this one,
// which know the reader by name only.

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgDomain.h"
#include "geometry/core/QvgTransform.h"
#include "prc/reading/QvgDeserialization.h"

int QvgVector2d::Deserialize(QvgDeserialization* reader) {
  return reader->get_double(&x) && reader->get_double(&y) ? 1 : reader->Fail();
}

int QvgVector3d::Deserialize(QvgDeserialization* reader) {
  return reader->get_double(&x) && reader->get_double(&y) && reader->get_double(&z)
             ? 1
             : reader->Fail();
}

int QvgInterval::Deserialize(QvgDeserialization* reader) {
  return reader->get_double(&m_min) && reader->get_double(&m_max) ? 1 : reader->Fail();
}

int QvgDomain::Deserialize(QvgDeserialization* reader) {
  return m_min.Deserialize(reader) && m_max.Deserialize(reader);
}

int QvgBoundingBox::Deserialize(QvgDeserialization* reader) {
  return m_min.Deserialize(reader) && m_max.Deserialize(reader);
}

int QvgAxis2Placement::Deserialize(QvgDeserialization* reader) {
  QvgVector3d origin, x, y;
  if (!origin.Deserialize(reader) || !x.Deserialize(reader) || !y.Deserialize(reader)) return 0;
  // Directions that fix no frame lose the orientation, not the whole curve or surface.
  Init(origin, x, y, /*fromZ=*/false);
  return 1;
}

// A flat curve's points and directions are stored without z.
static int stReadVector(QvgDeserialization* reader, bool is3d, QvgVector3d& v) {
  if (is3d) return v.Deserialize(reader);
  QvgVector2d flat;
  if (!flat.Deserialize(reader)) return 0;
  v = QvgVector3d(flat);
  return 1;
}

int QvgAxis2Placement_Deserialize2(QvgDeserialization* reader, bool is3d,
                                   QvgAxis2Placement& placement, double& scale, bool& mirror) {
  char behaviour = 0;
  if (!reader->get_character(&behaviour)) return reader->Fail();
  if (behaviour & kBehaviourNonUniformScale) return reader->Fail();

  QvgVector3d origin, x(1, 0, 0), y(0, 1, 0);
  if (behaviour & kBehaviourTranslate && !stReadVector(reader, is3d, origin)) return 0;
  if (behaviour & kBehaviourRotate &&
      (!stReadVector(reader, is3d, x) || !stReadVector(reader, is3d, y))) {
    return 0;
  }
  if (behaviour & (kBehaviourTranslate | kBehaviourRotate)) {
    placement.Init(origin, x, y, /*fromZ=*/false);  // see QvgAxis2Placement::Deserialize
  }
  scale = 1.0;
  if (behaviour & kBehaviourScale && !reader->get_double(&scale)) return reader->Fail();
  mirror = behaviour & kBehaviourMirror;
  return 1;
}

int QvgTransform::Deserialize2(QvgDeserialization* reader, bool is3d) {
  double scale = 1.0;
  bool mirror = false;
  if (!QvgAxis2Placement_Deserialize2(reader, is3d, *this, scale, mirror)) return 0;
  m_scale.set(scale, scale, mirror ? -scale : scale);
  return 1;
}
