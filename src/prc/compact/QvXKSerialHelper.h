#pragma once

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "prc/model/QvCurve.h"

// Plain records for whoever writes compact files.

/// What a writer puts in the place of shapes that have no compact form: old and new in pairs.
class QvXkSubstituteEntities {
 public:
  const QvSArray<QvCstPtr<QvBrepData>>& OldBrepData() const { return m_oldBodies; }
  QvSArray<QvCstPtr<QvBrepData>>& OldBrepData() { return m_oldBodies; }
  const QvSArray<QvPtr<QvBrepData>>& NewBrepData() const { return m_newBodies; }
  QvSArray<QvPtr<QvBrepData>>& NewBrepData() { return m_newBodies; }
  const QvSArray<QvCstPtr<QvCurve>>& OldCurves() const { return m_oldCurves; }
  QvSArray<QvCstPtr<QvCurve>>& OldCurves() { return m_oldCurves; }
  const QvSArray<QvPtr<QvCurve>>& NewCurves() const { return m_newCurves; }
  QvSArray<QvPtr<QvCurve>>& NewCurves() { return m_newCurves; }
  const QvSArray<QvCstPtr<QvSingleWireBody>>& OldWireBody() const { return m_oldWires; }
  QvSArray<QvCstPtr<QvSingleWireBody>>& OldWireBody() { return m_oldWires; }
  const QvSArray<QvPtr<QvSingleWireBody>>& NewWireBody() const { return m_newWires; }
  QvSArray<QvPtr<QvSingleWireBody>>& NewWireBody() { return m_newWires; }

 private:
  QvSArray<QvCstPtr<QvBrepData>> m_oldBodies;
  QvSArray<QvPtr<QvBrepData>> m_newBodies;
  QvSArray<QvCstPtr<QvCurve>> m_oldCurves;
  QvSArray<QvPtr<QvCurve>> m_newCurves;
  QvSArray<QvCstPtr<QvSingleWireBody>> m_oldWires;
  QvSArray<QvPtr<QvSingleWireBody>> m_newWires;
};

/// The unit in which a file is written, and what its coordinates are multiplied by.
class QvXKSerialHelper {
 public:
  virtual ~QvXKSerialHelper() = default;
  double GetUnit() const { return m_unit; }
  void SetUnit(double unit) { m_unit = unit; }
  double GetScale() const { return m_scale; }
  void SetScale(double scale) { m_scale = scale; }

 private:
  double m_unit = 1.0;
  double m_scale = 1.0;
};
