#pragma once

#include "tessellation/brep/TessState.h"

class QvArrayOfTessData;
class QvBrepData;
class QvGraphicParameters;

// What comes before the first edge of a body is cut; TessellateFaces does it by itself.

/// How precisely the body is meant, for theTessState.  One that states no tolerance gets one.
TessState PrecisionOf(QvBrepData& body, const QvGraphicParameters& settings);
/// Files leave out vertices, and which way loops run along edges.  Both must be there, since the
/// neighbours get an edge's points.
void CompleteEdges(QvBrepData& body);

/// The settings for the next shape of an import, which may have to be cut coarser than was asked.
QvGraphicParameters Coarsened(const QvGraphicParameters& settings);

/// Cuts the faces of a body into outlines and inner points, the input of DelaunayMesh.  `out` gets
/// a pool of its own, and a record for each face in the order of QvBrepData::GetFaces: null for one
/// that could not be cut.  Answers how many these are, and -1 for a body without faces.
///
/// An edge is cut once, for all bodies that share the settings' map of edges, so that faces meet
/// without gaps.  The body learns what the cutting finds out: how its loops run, and which are the
/// outer ones.
///
/// The settings' chord height is in the units of the body; without one it follows from the body's
/// box.
///
/// Without kTessBoundary among the settings' passes, `out` keeps the outlines that an earlier run
/// has cut, and only what lies inside them is made anew, for another chord height:
///
///     QvGraphicParameters inside(600, 40, QvGraphicParameters::kTessSeeds);
///     inside.SetChordHeight(height);
///     TessellateFaces(body, inside, out);   // then the mesher
///
/// Faces that failed before stay null and are not counted again.  -1, with nothing changed, when
/// `out` does not hold this body's faces.
int TessellateFaces(QvBrepData& body, const QvGraphicParameters& settings, QvArrayOfTessData& out);
