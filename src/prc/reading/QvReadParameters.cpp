/*
 * Applies the fineness that a file structure asks for, saving the settings given before on first
 * use so that 0 brings them back.
 */
#include "prc/reading/QvReadParameters.h"

void QvReadPrcParameters::SetFinenessOfFile(double chordHeightRatio, double angleToleranceDeg) {
  QvGraphicParameters& settings = GraphicParameters();
  if (m_ownRatio == 0) {
    m_ownRatio = settings.ChordHeightRatio();
    m_ownAngle = settings.AngleToleranceDeg();
  }
  settings.SetChordHeightRatio(chordHeightRatio > 0 ? chordHeightRatio : m_ownRatio);
  settings.SetAngleToleranceDeg(angleToleranceDeg > 0 ? angleToleranceDeg : m_ownAngle);
}
