// How the small values of geometry, and the records attached to it, read themselves.  Their
// classes stand in rooms below this one, which know the reader by name only.

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgAdditionalData.h"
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

// The behaviour of a record that stays behind when its owner is copied.
constexpr int kNotCopied = 2;

int QvgAdditionalData::Deserialize(QvgDeserialization* reader) {
  int behaviour = 0;
  if (!reader->get_unsigned_integer(&m_identifier)) return reader->Fail();
  if (!reader->get_integer(&behaviour)) return reader->Fail();
  m_copied = behaviour != kNotCopied;
  m_serialized = true;
  return 1;
}

// Reads a count, then that many values.  The list grows as they arrive: a false count ends where
// the data ends.
template <class T>
static int stReadValues(QvgDeserialization* reader, int (QvgDeserialization::*read)(T*, bool),
                        QvTArray<T>& values) {
  unsigned int count = 0;
  if (!reader->get_unsigned_integer(&count)) return reader->Fail();
  for (unsigned int i = 0; i < count; ++i) {
    T value = 0;
    if (!(reader->*read)(&value, true)) return reader->Fail();
    values.Add(value);
  }
  return 1;
}

int QvgAdditionalDataBaseTypes::Deserialize(QvgDeserialization* reader) {
  return QvgAdditionalData::Deserialize(reader) &&
         stReadValues(reader, &QvgDeserialization::get_integer, m_iValues) &&
         stReadValues(reader, &QvgDeserialization::get_double, m_dValues) &&
         stReadValues(reader, &QvgDeserialization::get_character, m_cValues);
}

int QvgAdditionalDataBaseTypes::DeserializeOneLong(QvgDeserialization* reader) {
  if (!QvgAdditionalData::Deserialize(reader)) return 0;
  m_iValues.SetSize(1);
  return reader->get_integer(&m_iValues[0]) ? 1 : reader->Fail();
}

int QvgAdditionalDataBaseTypes::DeserializeThreeDoubles(QvgDeserialization* reader) {
  if (!QvgAdditionalData::Deserialize(reader)) return 0;
  m_dValues.SetSize(3);
  for (double& value : m_dValues) {
    if (!reader->get_double(&value)) return reader->Fail();
  }
  return 1;
}

int QvgAdditionalDataBaseTypes::DeserializePointer(QvgDeserialization* reader) {
  return QvgAdditionalData::Deserialize(reader);
}
