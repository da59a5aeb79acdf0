#pragma once

#include "prc/model/QvModellerInformation.h"
#include "prc/reading/QvReadingLevels.h"
#include "tessellation/data/QvGraphicParameters.h"

/// What happens to the shapes of a part once it is read, and how finely they are cut.
class QvReadGraphicParameters : public QvGraphicParameters {
 public:
  /// Whether parts get their tessellation at the end of reading.
  bool TessellateAtReading() const { return m_tessellateAtReading; }
  void SetTessellateAtReading(bool value) { m_tessellateAtReading = value; }

  EKeepGeometryOption KeepGeometryOption() const { return m_keepGeometryOption; }
  void SetKeepGeometryOption(EKeepGeometryOption option) { m_keepGeometryOption = option; }

  /// Whether each item that was tessellated is handed on at once.
  bool DeliverEachItem() const { return m_deliverEachItem; }
  void SetDeliverEachItem(bool value) { m_deliverEachItem = value; }

 private:
  bool m_tessellateAtReading = true;
  EKeepGeometryOption m_keepGeometryOption = kKeepGeometry;
  bool m_deliverEachItem = false;
};

/// The options of one reading.  The caller keeps them for its whole length.
class QvReadParameters {
 public:
  virtual ~QvReadParameters() = default;

  /// Whose files they are for: kModellerPrc for QvReadPrcParameters, else none's in particular.
  virtual EModellerType ModellerType() const { return kModellerNone; }

  QvReadGraphicParameters& GraphicParameters() { return m_graphicParameters; }
  const QvReadGraphicParameters& GraphicParameters() const { return m_graphicParameters; }

  /// The level to which a product is read that is read again.
  EReadingMode ReadingMode() const { return m_readingMode; }
  void SetReadingMode(EReadingMode mode) { m_readingMode = mode; }

 private:
  QvReadGraphicParameters m_graphicParameters;
  EReadingMode m_readingMode = 0;
};

/// The options that an import uses: PRC files may have settings of their own.
class QvReadPrcParameters : public QvReadParameters {
 public:
  // See QvReadParameters.
  EModellerType ModellerType() const override { return kModellerPrc; }

  /// Whether the chord-height ratio and the angle stored in a file replace those given here.
  bool UseFileDataForSettings() const { return m_useFileDataForSettings; }
  void SetUseFileDataForSettings(bool value) { m_useFileDataForSettings = value; }

  /// What the present file structure asks for, in place of what is given here.  What it leaves open
  /// is 0, and becomes again what it was before the first one.
  void SetFinenessOfFile(double chordHeightRatio, double angleToleranceDeg);

 private:
  double m_ownRatio = 0, m_ownAngle = 0;  // 0 until a file replaces them
  bool m_useFileDataForSettings = true;
};
