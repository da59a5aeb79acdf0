#include "brep/QvOuterLoop.h"

#include "brep/QvFace.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

// Whether the side, a line in the parameter plane, is a single point of the surface.
static bool stShrinksToPoint(const QvgSurface& surface, const QvgVector2d& from,
                             const QvgVector2d& to) {
  QvgVector3d start, middle, end;
  return !QvFailed(surface.EvaluatePoint(from, start)) &&
         !QvFailed(surface.EvaluatePoint((from + to) / 2.0, middle)) &&
         !QvFailed(surface.EvaluatePoint(to, end)) &&
         start.Distance(middle) < QvgMath::ZeroTolSqrt() &&
         start.Distance(end) < QvgMath::ZeroTolSqrt();
}

enum_QvStatus QvOuterLoop::AddToFace(QvFace& face) {
  const QvgSurface* surface = face.Surface();
  if (!surface) return QvReported(kStatusNullPointer);
  QvgVector2d corners[4];
  QV_RETURN_IF_FAILED(surface->GetDomain().GetCorners(corners));

  QvPtr<QvCoEdge> sides[4];  // anticlockwise from the side along the smallest v
  for (int i = 0; i < 4; ++i) {
    const QvgVector2d from = corners[i], to = corners[(i + 1) % 4];
    QvPtr<QvgBSplineCurve> line;
    QV_RETURN_IF_FAILED(
        QvgBSplineCurve::CreateLineSegment(QvgVector3d(from), QvgVector3d(to), 2, QvOut(line)));
    sides[i] = new QvCoEdge;
    sides[i]->SetCurveUV(line);
    sides[i]->SetOrientationUVWithLoop(QvSense::kSame);

    const bool isOnSeam = i >= 2 && surface->IsClosed(/*inU=*/i == 3);
    if (isOnSeam) {
      sides[i - 2]->AddNeigh(sides[i]);  // and they share its edge
    } else {
      sides[i]->SetEdge(new QvEdge);
    }
    sides[i]->SetOrientationWithLoop(isOnSeam ? QvSense::kOpposite : QvSense::kSame);
  }

  const QvPtr<QvOuterLoop> loop = new QvOuterLoop;
  loop->SetOrientationWithSurface(QvSense::kSame);
  for (int i = 0; i < 4; ++i) {
    if (!stShrinksToPoint(*surface, corners[i], corners[(i + 1) % 4])) loop->AddCoEdge(sides[i]);
  }
  face.SetOuterLoopIndex(static_cast<int>(face.Loops().GetSize()));
  face.AddLoop(loop);
  return kStatusOk;
}
