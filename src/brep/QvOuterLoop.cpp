/*
 * Makes an outline for a face from the four sides of its parameter domain. AddToFace works out in
 * which directions the domain closes on itself, and AddSidesOfDomain turns the sides into coedges,
 * pairs those on a seam and drops those that shrink to a point. The face gets the loop last, when
 * nothing can fail any more.
 */
#include "brep/QvOuterLoop.h"

#include "brep/QvFace.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

// Whether the side, a line in the parameter plane, is a single point of the surface.
static enum_QvStatus stShrinksToPoint(const QvgSurface& surface, const QvgVector2d& from,
                                      const QvgVector2d& to, double tolerance, bool& shrinks) {
  QvgVector3d start, middle, end;
  QV_RETURN_IF_FAILED(surface.EvaluatePoint(from, start));
  QV_RETURN_IF_FAILED(surface.EvaluatePoint((from + to) / 2.0, middle));
  QV_RETURN_IF_FAILED(surface.EvaluatePoint(to, end));
  // The middle is needed because a closed side also ends where it began: on a circle of radius 5
  // the ends coincide, but the middle is 10 away.
  shrinks = start.Distance(middle) < tolerance && start.Distance(end) < tolerance;
  return kStatusOk;
}

enum_QvStatus QvOuterLoop::AddSidesOfDomain(const QvgSurface& surface, const QvgDomain& domain,
                                            const bool isJoined[2], double tolerance,
                                            QvLoop& loop) {
  QvgVector2d corners[4];
  QV_RETURN_IF_FAILED(domain.GetCorners(corners));
  QvPtr<QvCoEdge> sides[4];  // anticlockwise from the side along the smallest v
  for (int i = 0; i < 4; ++i) {
    const QvgVector2d from = corners[i], to = corners[(i + 1) % 4];
    QvPtr<QvgBSplineCurve> line;
    QV_RETURN_IF_FAILED(
        QvgBSplineCurve::CreateLineSegment(QvgVector3d(from), QvgVector3d(to), 2, QvOut(line)));
    sides[i] = new QvCoEdge;
    sides[i]->SetCurveUV(line);
    sides[i]->SetOrientationUVWithLoop(QvSense::kSame);

    // Side 2 lies opposite side 0, joined in v, and side 3 opposite side 1, joined in u. Going
    // round, the loop passes the second of a pair the other way, hence the opposite sense on the
    // shared edge.
    const bool isSecondOnSeam = i >= 2 && isJoined[i == 3 ? 0 : 1];
    if (isSecondOnSeam) {
      sides[i - 2]->AddNeigh(sides[i]);  // and they share its edge
    } else {
      sides[i]->SetEdge(new QvEdge);
    }
    sides[i]->SetOrientationWithLoop(isSecondOnSeam ? QvSense::kOpposite : QvSense::kSame);
  }
  // All sides are evaluated before the first one is added, so a failure leaves the loop empty.
  bool shrinks[4];
  for (int i = 0; i < 4; ++i) {
    QV_RETURN_IF_FAILED(
        stShrinksToPoint(surface, corners[i], corners[(i + 1) % 4], tolerance, shrinks[i]));
  }
  for (int i = 0; i < 4; ++i) {
    if (!shrinks[i]) loop.AddCoEdge(sides[i]);
  }
  loop.SetOrientationWithSurface(QvSense::kSame);
  return kStatusOk;
}

enum_QvStatus QvOuterLoop::AddToFace(QvFace& face) {
  const QvgSurface* surface = face.Surface();
  if (!surface) return QvReported(kStatusNullPointer);
  const QvgDomain domain = face.DomainWithoutOutline();
  // A part of a closed surface is open.
  const QvgVector2d size = domain.Diagonal(), whole = surface->GetDomain().Diagonal();
  // The sizes are compared exactly: a domain even slightly narrower than the surface's counts as
  // open.
  const bool isClosed[] = {size.x == whole.x && surface->IsClosed(/*inU=*/true),
                           size.y == whole.y && surface->IsClosed(/*inU=*/false)};
  const QvPtr<QvOuterLoop> loop = new QvOuterLoop;
  QV_RETURN_IF_FAILED(
      AddSidesOfDomain(*surface, domain, isClosed, QvgMath::ZeroTolSqrt(), *loop));
  // Taken before the loop is added, the count is the index that the loop will get.
  face.SetOuterLoopIndex(static_cast<int>(face.Loops().GetSize()));
  face.AddLoop(loop);
  return kStatusOk;
}
