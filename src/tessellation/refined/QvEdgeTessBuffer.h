#pragma once

#include <map>
#include <memory>

#include "brep/QvBrepData.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/refined/QvEdgeTess.h"

class QvCoEdge;
class QvVertex;

/// Cuts the edges of a body into points, one edge after another.
///
///     buffer.Reset(body, chordHeight * chordHeight, std::cos(angle));
///     if (buffer.GetEdgeUVTessellationSettings(coEdge)) {        // for each edge
///       buffer.Init(buffer.GetEdgeExtremaPoint(/*atStart=*/true),
///                   buffer.GetEdgeExtremaPoint(/*atStart=*/false));
///       buffer.MatchChordalAngleMax();
///       edge = buffer.GetEdgeTess();                             // and buffer.Points()
///     }
///
/// Edges that meet have one point there, also where the file has several vertices.  Pieces are as
/// TessellateCurve makes them, and an edge has at most 5,000 points: one that wants more is coarser
/// all along.
class QvEdgeTessBuffer {
 public:
  /// Before the first edge of a body.  The height counts in the body's own units.
  void Reset(const QvPtr<QvBrepData>& body, double squaredChordalTolerance, double angleCosine);

  /// Turns to the edge of a coedge.  False for one that is a single point, and so has nothing to
  /// cut.  Its curve in space goes before those in parameter planes, which may be damaged.
  bool GetEdgeUVTessellationSettings(const QvCoEdge& coEdge);
  /// Where the edge begins or ends: at its vertex if it has both, else where its curve does.
  QvgVector3d GetEdgeExtremaPoint(bool atStart);
  void Init(const QvgVector3d& start, const QvgVector3d& end);

  /// Cuts the edge into pieces that keep to the height alone, or also turn by at most the angle:
  /// one of these is enough, since a piece that is halved for one rule is seen anew by the other.
  /// -1 when the curve can't be followed, or the edge would have too many points.
  enum_QvStatus MatchChordalError() { return Cut(/*degrees=*/180.0); }
  enum_QvStatus MatchChordalAngleMax() { return Cut(m_settings.AngleToleranceDeg()); }

  /// In the edge's direction; in no pool yet.
  const QvTStructArray<QvTessellatedPoint>& Points() const { return m_points; }
  /// A new record, which only knows its curve.
  std::unique_ptr<QvEdgeTess> GetEdgeTess() const;

 private:
  const QvgVector3d& PlaceOf(const QvVertex& vertex);
  enum_QvStatus Cut(double degrees);
  void TakePoint(const QvgVector3d& point);
  void TakePoles();

  QvPtr<QvBrepData> m_body;
  QvGraphicParameters m_settings;
  std::multimap<double, QvgVector3d> m_corners;  // the places of all vertices, by their x

  const QvCoEdge* m_coEdge = nullptr;
  QvPtr<QvgCurve> m_curve;
  QvgInterval m_interval;  // along the edge
  double m_extent = 0.0;   // about how large the edge is
  QvgVector3d m_start, m_end;
  QvTStructArray<QvTessellatedPoint> m_points;
};

/// Whether a whole side of the surface's domain is one point there.
bool stIsPole(const QvgSurface& surface, const QvgVector2d& uv);
