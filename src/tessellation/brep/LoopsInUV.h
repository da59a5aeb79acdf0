#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvSense.h"

class QvArrayOfStripes;
class QvSolidFaceTessData;
class QvgListOfIntersect;

// How the loops of a face lie in its parameter plane.

/// Which way a loop runs: kSame for anticlockwise, kOpposite for clockwise.  -1, with `sense`
/// untouched, for a loop without area.  `twiceArea`, if given, is positive for anticlockwise;
/// `edges` gets the sides of the loop.
enum_QvStatus GetSenseOfStripes(const QvArrayOfStripes& loop, QvSense& sense,
                                double* twiceArea = nullptr, QvgListOfIntersect* edges = nullptr);

/// Whether a place lies inside one of the loops that are closed in the parameter plane.  A place on
/// the outline may count as either.
bool IsPoint2dInLoop(const QvSolidFaceTessData& record, int loop, const QvgVector2d& uv);

/// The same for any loop; a place on the outline lies outside.
bool stIsPoint2dInLoop(const QvArrayOfStripes& loop, const QvgVector2d& uv);

/// A place close to the middle of the loop's longest segment, on its left or on its right.  The
/// origin for a loop without segments.
QvgVector2d stGetMaterialPoint2dWithLoop(const QvArrayOfStripes& loop, bool left);

/// Whether a place lies in the face: inside an outer loop, and not in a hole too.  True without
/// loops.
bool stIsPointInExactlyOneLoop(const QvSolidFaceTessData& record, const QvgVector2d& uv);

/// Tells for each loop whether it is an outer one: none of the others holds its first point.  -1
/// when none is.
enum_QvStatus FindOuterLoopsClosedInUV(const QvSArray<QvArrayOfStripes>& loops,
                                       QvTArray<bool>& isOuter);

/// Finds the loop that holds all others, or else the largest one, and stores its index in the
/// record; -1 without loops.
enum_QvStatus FindOuterLoop(QvSolidFaceTessData& record);
