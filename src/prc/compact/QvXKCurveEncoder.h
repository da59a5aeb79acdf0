#pragma once

#include <memory>

#include "prc/compact/QvXKPacking.h"

class QvCoEdge;
class QvFace;

// Finding the shortest record from which a curve comes back: a line or an arc where it is one
// within T, a chain for a chain or a polyline, and else cubic pieces.
//
//     std::unique_ptr<QvXKCurve> stored;
//     if (!CreateXKCurve(packing, curve, start, end, stored)) return 0;
//     const QvPtr<QvgCurve> back = stored->CurveBetween(stored->GetStartPt(), stored->GetEndPt());
//
// The record runs as the curve does.  1, or 0 for a curve that is endless or has no length, or that
// cannot be evaluated.  `stored` is then as it was.

/// `start` and `end` are the vertices of the curve, which may lie a little beside its ends.
int CreateXKCurve(const QvXKPacking& packing, const QvgCurve& curve, const QvgVector3d& start,
                  const QvgVector3d& end, std::unique_ptr<QvXKCurve>& stored);

/// The curve of a coedge, as its loop runs.  The edge needs a record, of which only the creator
/// gets a curve, and only once: others get one that names the edge's number.
///
/// An iso face with a record of its own tells what its sides should be; what does not fit then is
/// bent a little, and the caller has to look at what comes back.
int CreateXKCurve(const QvXKPacking& packing, const QvFace& face, const QvCoEdge& coedge,
                  std::unique_ptr<QvXKCurve>& stored);

/// The curve of a coedge in space, cut to the edge and running as the loop does: a copy.  Drawn on
/// the face's surface when the edge has none.  Null without any curve.
QvPtr<QvgCurve> QvXKCurveAlongLoop(const QvFace& face, const QvCoEdge& coedge);
