#include "prc/reading/QvReadParameters.h"

void QvReadParameters::SetFinenessOfFile(double chordHeightRatio, double angleToleranceDeg) {
  if (m_ownRatio == 0) {
    m_ownRatio = m_graphicParameters.ChordHeightRatio();
    m_ownAngle = m_graphicParameters.AngleToleranceDeg();
  }
  m_graphicParameters.SetChordHeightRatio(chordHeightRatio > 0 ? chordHeightRatio : m_ownRatio);
  m_graphicParameters.SetAngleToleranceDeg(angleToleranceDeg > 0 ? angleToleranceDeg : m_ownAngle);
}
