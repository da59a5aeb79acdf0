/*
 * Keeps the settings of a tessellation together with its results, and judges whether the settings
 * can be used. The chord height is either set outright or derived from a box and the ratio; 0
 * means that it is still to be derived, and the checks then look at the ratio instead. Questions
 * about faces go to the array of results, which must not be null when they are asked.
 */
#include "tessellation/data/QvGraphicParameters.h"

#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvSolidFaceTessData.h"

QvGraphicParameters::QvGraphicParameters() : m_arrayOfTessData(new QvArrayOfTessData) {}
// Delegates first, so that these settings too start with an array of their own; `mode` replaces
// the default passes.
QvGraphicParameters::QvGraphicParameters(double chordHeightRatio, double angleToleranceDeg,
                                         int mode)
    : QvGraphicParameters() {
  m_chordHeightRatio = chordHeightRatio;
  m_angleToleranceDeg = angleToleranceDeg;
  m_maxChordHeight = 1.0;
  m_mode = mode;
}
QvGraphicParameters::QvGraphicParameters(const QvGraphicParameters& other) = default;
QvGraphicParameters& QvGraphicParameters::operator=(const QvGraphicParameters& other) = default;
QvGraphicParameters::~QvGraphicParameters() = default;

// With a ratio of 600, a diagonal of 1200 gives a chord height of 2, and a box without size gives
// 1/600.
void QvGraphicParameters::SetBoxAndChordHeight(const QvgBoundingBox& box) {
  const double size = box.IsValid() ? box.Diagonal().length() : 0.0;
  m_box = box;
  m_chordHeight = (size > 0.0 ? size : 1.0) / m_chordHeightRatio;
}

bool QvGraphicParameters::IsChordValid() const {
  return BoxMustBeCalculated() ? m_chordHeightRatio > 0.0 : m_chordHeight >= 0.0;
}

bool QvGraphicParameters::IsValidForTessellation() const {
  return IsChordValid() && 5.0 <= m_angleToleranceDeg && m_angleToleranceDeg <= 45.0;
}

bool QvGraphicParameters::IsValidForTessellationControlledPrecision() const {
  return ControlledPrecisionTessellation() && IsChordValid() && 10.0 <= m_minimalTriangleAngleDeg &&
         m_minimalTriangleAngleDeg <= 30.0;
}

const QvSArray<QvPtr<QvSolidFaceTessData>>& QvGraphicParameters::SolidTessData() const {
  return m_arrayOfTessData->TessData();
}

unsigned int QvGraphicParameters::GetNumberOfTessData() const {
  return m_arrayOfTessData->GetNumberOfTessData();
}

void QvGraphicParameters::ResetTessData() {
  m_tessData = nullptr;
  m_arrayOfTessData->ReSet();
}

// Stops at the first record that is not null: going on would apply the factor again for each
// further face.
void QvGraphicParameters::ScalePoolOfPoints(double factor) {
  for (const QvPtr<QvSolidFaceTessData>& record : SolidTessData()) {
    if (record) return record->ScalePoolOfPoints(factor);  // they all share it
  }
}

QvEdgeTessellationMap* QvGraphicParameters::GetEdgeTessellationMap() const {
  return m_edgeTessellationMap;
}

void QvGraphicParameters::SetEdgeTessellationMap(QvEdgeTessellationMap* map) const {
  m_edgeTessellationMap = map;
}
