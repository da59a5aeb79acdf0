#pragma once

#include "brep/QvCoEdge.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvTessellatedPoint.h"

class QvEdgeTessellationMap;
class QvFace;
class QvGraphicParameters;
class QvgDomain;

/// How the coedges of one loop are cut.
struct CoEdgeCutting {
  const QvLoop& loop;
  const QvGraphicParameters& settings;
  const QvgDomain& domain;  // the face's
  bool closedU = false;     // the directions in which the face goes round its surface
  bool closedV = false;
  double tolerance = 0.0;   // within which curves and surface meet: the context's, or the loop's
  /// Points beyond the domain come back into it; see OutputTessellatedArraysFromUV.
  bool intoDomain = false;
  /// Decides on which side of a seam each point lies.  Without it points stay on the side from
  /// which the loop arrives.
  bool seamTreatment = false;
};

/// The loop's coedges, without poles that have no curve.  Their neighbours end on the line that the
/// pole is in the parameter plane, and the gap between them tells how far the face goes round it.
/// Between the two sides of a seam it goes all round, and with a seam treatment the pole stays.
QvSArray<QvPtr<QvCoEdge>> CoEdgesToCut(const CoEdgeCutting& how);

/// The points of one coedge, in the direction of its loop, each with its place on the face.
struct CoEdgePoints {
  QvTStructArray<QvTessellatedPoint> points;
  /// Whether this is the first face that cuts the edge, and so draws it.
  bool computed = false;
  /// Whether the caller has to store the points for the neighbour, once they stand in the pool.
  bool store = false;
  /// Whether they run against the edge, in whose direction they are stored.
  bool reversed = false;
  /// Whether it stayed open on which side of a seam the coedge begins.
  bool seamUncertain = false;
};

/// Cuts a coedge into points.  Two faces that share an edge get the same points in space, by way of
/// the settings' map; each finds its own places for them.  `guess` is where the coedge should begin
/// on the face, that is where the one before it ended; null for the first.
///
///     CoEdgePoints cut;  // use it again for the next coedge
///     QV_RETURN_IF_FAILED(GetTessellationForCoEdge(how, coEdge, guess, cut));
///     // ... build the stripe, which gives the points their indexes
///     if (cut.store) StoreCoEdgePoints(how, coEdge, cut, stripe);
///
/// An edge without a curve is a pole or a tip: on a closed surface it runs over the whole domain.
enum_QvStatus GetTessellationForCoEdge(const CoEdgeCutting& how, const QvCoEdge& coEdge,
                                       const QvgVector2d* guess, CoEdgePoints& cut);
void StoreCoEdgePoints(const CoEdgeCutting& how, const QvCoEdge& coEdge, CoEdgePoints& cut,
                       const QvPtr<QvStripe>& stripe);
/// How far the coedge's UV curve may run beside its edge, on a face that has a seam.
UVCurveError FindUVCurveError(const CoEdgeCutting& how, const QvCoEdge& coEdge);
/// The axes of the faces at the coedge's edge that turn about one; cylinders need none.
TurnAxes GetTurnAxes(const QvCoEdge& coEdge);
/// Says which edge the stripe is, and whether this face draws it.
void stNameStripe(const QvCoEdge& coEdge, bool isDrawn, QvEdgeTessellationMap& map,
                  QvStripe& stripe);

/// The same tolerance, or where that is 0, as in many files, a length that nobody sees in a part of
/// this size.
double ToleranceOrUsual(double tolerance, const QvGraphicParameters& settings);
/// Within which a vertex or a coedge is looked for on a surface: its own tolerance, or 100 times
/// `tolerance` when that is not smaller.
double VertexToleranceForTessellation(const QvVertex& vertex, double tolerance);
double CoEdgeToleranceForTessellation(const QvCoEdge& coEdge, double tolerance);
/// The largest of `tolerance` and those of the coedge's vertices, or of all that a face has.
double MaxVertexTolerance(const QvCoEdge& coEdge, double tolerance);
double MaxVertexTolerance(const QvFace& face, double tolerance);

/// Lets the points of an edge that was just cut begin and end with its vertices, where it has both.
/// `alongEdge` tells that they run from its start to its end.
void FitToVertices(const CoEdgeCutting& how, const QvCoEdge& coEdge, bool alongEdge,
                   QvTStructArray<QvTessellatedPoint>& points);
/// Some edges run a little past their vertex and turn back, even more than once.  The outline would
/// cross itself there; without the points at which it turns it does not.
void DropFoldsAtEnds(double chordHeight, QvTStructArray<QvTessellatedPoint>& points);
