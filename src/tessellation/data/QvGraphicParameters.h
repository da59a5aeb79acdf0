#pragma once

#include "foundation/QvArrays.h"
#include "geometry/core/QvMemoryManageableObject.h"
#include "geometry/core/QvgBoundingBox.h"

class QvArrayOfTessData;
class QvEdgeTessellationMap;
class QvSolidFaceTessData;
class QvWireframeTessData;

/// How finely curves and faces are cut into straight pieces and triangles, which passes run, and
/// where the results go.
///
/// The chord height, the largest distance between a curve and its pieces, follows from the size of
/// the item: the diagonal of its box, divided by the ratio.  Items that belong together get one
/// chord height, from the box of them all.
///
/// Copies share the results: who wants own ones gives the copy a new array and a new map.
class QvGraphicParameters : public QvMemoryManageableObject {
 public:
  /// What a body's tessellation does.
  enum ETessMode {
    kTessBoundary = 0x01,       // cuts the loops of every face
    kTessIsoLines = 0x02,       // draws lines on the faces
    kTessSeeds = 0x04,          // finds points inside the faces, for the mesher
    kTessForceSameEdge = 0x08,  // takes a shared edge's points also where it would be cut anew
    kTessPreciseBlends = 0x10,  // seeds blends by the precise method
    kTessUserDefined = 0x20,
    kTessControlledPrecision = 0x40,
  };

  QvGraphicParameters();
  QvGraphicParameters(double chordHeightRatio, double angleToleranceDeg, int mode);
  QvGraphicParameters(const QvGraphicParameters& other);
  QvGraphicParameters& operator=(const QvGraphicParameters& other);
  ~QvGraphicParameters() override;

  // ---- Precision -----------------------------------------------------------------------------

  double ChordHeightRatio() const { return m_chordHeightRatio; }
  void SetChordHeightRatio(double ratio) { m_chordHeightRatio = ratio; }

  /// In model units; 0 as long as it must follow from the item's own box.
  double ChordHeight() const { return m_chordHeight; }
  void SetChordHeight(double height) { m_chordHeight = height; }
  bool BoxMustBeCalculated() const { return m_chordHeight == 0.0; }

  /// The box that the chord height follows from.
  const QvgBoundingBox& Box() const { return m_box; }
  void SetBox(const QvgBoundingBox& box) { m_box = box; }
  /// What has no size counts as 1 large.
  void SetBoxAndChordHeight(const QvgBoundingBox& box);

  /// The largest turn between two pieces of a curve, in degrees.
  double AngleToleranceDeg() const { return m_angleToleranceDeg; }
  void SetAngleToleranceDeg(double angle) { m_angleToleranceDeg = angle; }
  /// The smallest angle of a triangle, for controlled precision alone.
  double MinimalTriangleAngleDeg() const { return m_minimalTriangleAngleDeg; }
  void SetMinimalTriangleAngleDeg(double angle) { m_minimalTriangleAngleDeg = angle; }

  /// Kept for callers; nothing that cuts looks at it.
  double MaxChordHeight() const { return m_maxChordHeight; }
  void SetMaxChordHeight(double height) { m_maxChordHeight = height; }

  /// Whether ratio or height is usable, and the angle between 5 and 45 degrees.
  bool IsValidForTessellation() const;
  /// The same with the smallest angle of a triangle between 10 and 30 degrees.
  bool IsValidForTessellationControlledPrecision() const;

  // ---- Passes --------------------------------------------------------------------------------

  int TessMode() const { return m_mode; }
  /// Adds passes.
  void TessMode(int mode) { m_mode |= mode; }
  bool ForceSameEdgeTessellation() const { return m_mode & kTessForceSameEdge; }
  void SetForceSameEdgeTessellation(bool on) { SetMode(kTessForceSameEdge, on); }
  bool PreciseBlendXtTessellation() const { return m_mode & kTessPreciseBlends; }
  void SetPreciseBlendXtTessellation(bool on) { SetMode(kTessPreciseBlends, on); }
  bool UserDefinedTessellation() const { return m_mode & kTessUserDefined; }
  void SetUserDefinedTessellation(bool on) { SetMode(kTessUserDefined, on); }
  bool ControlledPrecisionTessellation() const { return m_mode & kTessControlledPrecision; }
  void SetControlledPrecisionTessellation(bool on) { SetMode(kTessControlledPrecision, on); }

  /// How many lines are drawn on a face that run along u, and how many that run along v.
  unsigned char NumberIsoU() const { return m_numberIsoU; }
  unsigned char NumberIsoV() const { return m_numberIsoV; }
  void SetNumberIsos(int u, int v) {
    m_numberIsoU = static_cast<unsigned char>(u);
    m_numberIsoV = static_cast<unsigned char>(v);
  }

  // ---- Results -------------------------------------------------------------------------------

  /// What became of the last body.
  enum ETessStatus { kTessDone = 0, kTessFacesSkipped = 1 };
  ETessStatus TessStatus() const { return m_tessStatus; }
  void SetTessStatus(ETessStatus status) { m_tessStatus = status; }

  /// The points of a curve.
  QvPtr<QvWireframeTessData>& TessData() { return m_tessData; }
  const QvPtr<QvWireframeTessData>& TessData() const { return m_tessData; }
  /// The faces of a body; new settings have an empty array.
  QvPtr<QvArrayOfTessData>& ArrayOfTessData() { return m_arrayOfTessData; }
  const QvPtr<QvArrayOfTessData>& ArrayOfTessData() const { return m_arrayOfTessData; }
  const QvSArray<QvPtr<QvSolidFaceTessData>>& SolidTessData() const;
  /// How many faces, those that failed included.
  unsigned int GetNumberOfTessData() const;
  /// Drops the curve and empties the array, also for those who share it.
  void ResetTessData();
  /// Scales the points of all faces.
  void ScalePoolOfPoints(double factor);

  /// Through it the faces of one group share the points of their edges; null for none.
  QvEdgeTessellationMap* GetEdgeTessellationMap() const;
  void SetEdgeTessellationMap(QvEdgeTessellationMap* map) const;

 private:
  bool IsChordValid() const;
  void SetMode(int bit, bool on) { m_mode = on ? m_mode | bit : m_mode & ~bit; }

  double m_chordHeightRatio = 600.0;
  double m_chordHeight = 0.0;
  QvgBoundingBox m_box;
  double m_angleToleranceDeg = 40.0;
  double m_minimalTriangleAngleDeg = 10.0;
  double m_maxChordHeight = 0.5;
  int m_mode = kTessBoundary;
  ETessStatus m_tessStatus = kTessDone;
  unsigned char m_numberIsoU = 0;
  unsigned char m_numberIsoV = 0;
  QvPtr<QvWireframeTessData> m_tessData;
  QvPtr<QvArrayOfTessData> m_arrayOfTessData;
  // Whoever cuts a body makes the map when there is none, and was only lent the settings.
  mutable QvPtr<QvEdgeTessellationMap> m_edgeTessellationMap;
};
