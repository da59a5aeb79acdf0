#pragma once

class QvArrayOfTessData;
class QvBrepData;
class QvGraphicParameters;

/// Cuts the faces of a body into outlines and inner points, the input of DelaunayMesh.  `out` gets a
/// pool of its own, and a record for each face in the order of QvBrepData::GetFaces: null for one
/// that could not be cut.  Answers how many these are, and -1 for a body without faces.
///
/// An edge is cut once, for all bodies that share the settings' map of edges, so that faces meet
/// without gaps.  The body learns what the cutting finds out: how its loops run, and which are the
/// outer ones.
int TessellateFaces(QvBrepData& body, const QvGraphicParameters& settings, QvArrayOfTessData& out);
