#pragma once

#include <Geom_BezierCurve.hxx>
#include <Geom_BezierSurface.hxx>

/// Cuts a Bezier curve, or a patch across u or else v, in its middle.  Both halves have their own
/// parameters from 0 to 1.  OpenCASCADE can cut anywhere, but takes fifty times as long, and a
/// search for one point may cut a hundred times.  Throws when there is no memory.
void QvgHalveBezier(const Geom_BezierCurve& curve, Handle(Geom_BezierCurve) halves[2]);
void QvgHalveBezier(const Geom_BezierSurface& patch, bool inU,
                    Handle(Geom_BezierSurface) halves[2]);
