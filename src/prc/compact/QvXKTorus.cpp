// Both kinds of torus faces.
#include <vector>

#include "brep/QvLoop.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoSides.h"
#include "prc/compact/QvXKRecordReader.h"

// Points that tell in which part of the torus the face lies: two, and a third where they disagree.
struct QvXKTorusSamples {
  std::vector<QvgVector3d> onBoundary;  // for the side
  // Read only when the minor radius is the larger one. The order matters, since stIsInnerPart
  // takes the first three at most.
  std::vector<QvgVector3d> forPart;
};

// Whether most of the points lie in the part that a torus through its own axis encloses.
static enum_QvStatus stIsInnerPart(const QvgTorus& torus, const std::vector<QvgVector3d>& points,
                                   bool& isInner) {
  // Each point votes +1 or -1, and two equal votes end the count. After one of each the sum is 0
  // and the third decides: 1 - 1 + 1 = 1 means inner. A single point decides alone, and without
  // points the answer is not inner.
  int votes = 0;
  for (std::size_t i = 0; i < points.size() && i < 3; ++i) {
    QvTStructArray<QvgProjPtOnSurf> feet;
    QV_RETURN_IF_FAILED(torus.ProjectPoint(points[i], /*nearestOnly=*/true, nullptr, 1e-8,
                                           /*onExtension=*/false, feet));
    if (feet.GetSize() == 0) return QvReported(kStatusNoSolution);
    votes += torus.IsInTheInnerPart(feet[0].uv) ? 1 : -1;
    if (i == 1 && votes != 0) break;
  }
  isInner = votes > 0;
  return kStatusOk;
}

// The seam round the tube lies where the face is not: on the inner side for a face on the outer
// one. Both angles become lengths.
static enum_QvStatus stSetTorus(QvFace& face, const QvgAxis2Placement& placement,
                                double majorRadius, double minorRadius,
                                const QvXKTorusSamples& samples) {
  QvPtr<QvgTorus> torus;
  QV_RETURN_IF_FAILED(QvgTorus::Create(placement, majorRadius, minorRadius, QvOut(torus)));
  double mean = 0.0;
  for (const QvgVector3d& point : samples.onBoundary) {
    double distance = 0.0;
    QV_RETURN_IF_FAILED(QvgGeomDistance_LinePoint(placement.GetLocation(),
                                                  placement.GetZDirection(), point, distance));
    mean += distance / samples.onBoundary.size();
  }
  // A point straight above or below the middle of the tube is exactly majorRadius away from the
  // axis, so a larger mean tells the outer side. Equality counts as inner.
  const bool isOuterSide = mean > majorRadius;
  // Limits are still degrees here, so this has to precede Reparameterize. The tube angle then runs
  // from 180 to 540, with the seam nearest to the axis.
  if (isOuterSide) QV_RETURN_IF_FAILED(torus->Trim({{0.0, 180.0}, {360.0, 540.0}}));
  const double from = isOuterSide ? QvgMath::Pi() : 0.0;
  // Lengths round the axis are measured on the outermost circle. With radii 10 and 2 a full turn
  // is 24 pi, and the tube runs from 2 pi to 6 pi for an outer face, from 0 to 4 pi for an inner
  // one.
  const double turn = QvgMath::Pi2() * (majorRadius + minorRadius);
  QV_RETURN_IF_FAILED(torus->Reparameterize(
      {{0.0, from * minorRadius}, {turn, (from + QvgMath::Pi2()) * minorRadius}}));

  if (minorRadius > majorRadius) {
    bool isInner = false;
    QV_RETURN_IF_FAILED(stIsInnerPart(*torus, samples.forPart, isInner));
    // The tube crosses the axis where majorRadius + minorRadius * cos(angle) is 0, at pi - a and
    // pi + a. With radii 1 and 2, a is 60 degrees: the inner part spans 120 to 240 degrees, the
    // outer one 240 to 480. The factor minorRadius turns these angles into the lengths that the
    // surface uses by now.
    const double pi = QvgMath::Pi(), a = QvgMath::ACos(majorRadius / minorRadius);
    const double min = isInner ? pi - a : pi + a, max = isInner ? pi + a : 3.0 * pi - a;
    QV_RETURN_IF_FAILED(torus->Trim({{0.0, min * minorRadius}, {turn, max * minorRadius}}));
  }
  face.SetSurface(torus);
  return kStatusOk;
}

int QvXKAnaTorus::Deserialize(QvXKRecordReader& reader) {
  return reader.DeserializeQvXKCompressedPoint(m_centre) &&
         reader.DeserializeQvXKCompressedPoint(m_major) && reader.Read(m_minor);
}

enum_QvStatus QvXKAnaTorus::CreateQvFace(QvFace& face) {
  QvgVector3d x = m_major, y = m_minor;
  QvgAxis2Placement placement;
  // A major vector without length leaves a ball. Its Y direction follows m_minor, so its Z
  // direction is at right angles to that.
  if (QvFailed(x.normalize())) {
    QvgAxis2Placement across;
    QV_RETURN_IF_FAILED(across.InitFromZDirection(m_centre, m_minor));
    QV_RETURN_IF_FAILED(
        placement.Init(m_centre, across.GetYDirection(), m_minor, /*fromZ=*/false));
    return QvXKSetSphere(face, placement, m_minor.length());
  }
  QV_RETURN_IF_FAILED(y.normalize());
  // The axis is perpendicular to both vectors: (5, 0, 0) and (0, 0, 1) give (0, -1, 0). Parallel
  // ones give none, and the face fails.
  QvgVector3d axis = x * y;
  QV_RETURN_IF_FAILED(axis.normalize());

  QvSArray<QvPtr<QvCoEdge>> coedges;
  face.GetCoEdges(coedges);
  if (coedges.GetSize() == 0) return QvReported(kStatusNullPointer);
  // A lone side without a curve is not asked for a seam; then, or where the answer is zero, X
  // keeps the direction of m_major.
  if (coedges.GetSize() > 1 || coedges[0]->Curve3d()) {
    const QvgVector3d seam = QvXKDirectionOfSeam(face, m_centre, axis);
    if (seam.lengthSqr() >= QvgMath::ZeroTolSq()) x = seam;
  }
  QvXKTorusSamples samples;
  for (const QvPtr<QvCoEdge>& coedge : coedges) {
    samples.onBoundary.push_back(coedge->Start()->Point3d());
  }
  QV_RETURN_IF_FAILED(placement.Init(m_centre, x, axis * x, /*fromZ=*/false));
  CollectForPart(coedges, samples.forPart);
  return stSetTorus(face, placement, m_major.length(), m_minor.length(), samples);
}

// A vertex may be the very tip where both parts meet, but the middle of an edge is not.
void QvXKAnaTorus::CollectForPart(const QvSArray<QvPtr<QvCoEdge>>& coedges,
                    std::vector<QvgVector3d>& points) const {
  // A point from the record is the only vote then.
  if (m_hasPoint) {
    points.push_back(m_point);
    return;
  }
  points.push_back(coedges[0]->Start()->Point3d());
  // Middles go before quarters because only three points count. A face with one edge gets its
  // start, its middle and its quarter, which is just enough to break a tie.
  for (const double place : {0.5, 0.25}) {
    for (const QvPtr<QvCoEdge>& coedge : coedges) {
      const QvPtr<QvgCurve> curve = coedge->Curve3d();
      QvgVector3d point;
      if (curve && !QvFailed(curve->EvaluatePoint(curve->GetInterval().ParameterAt(place), 1e-8,
                                                  /*onExtension=*/false, point))) {
        points.push_back(point);
      }
    }
  }
}

int QvXKIsoTorus::DeserializeFront(QvXKRecordReader& reader) {
  return reader.Read(m_isMajorFirst);
}

enum_QvStatus QvXKIsoTorus::CreateQvFace(QvFace& face) {
  QvXKIsoSides sides;
  QV_RETURN_IF_FAILED(sides.Take(face));
  if (!sides.isCircle[0] || !sides.isCircle[1]) return CreateSimpler(face, sides);

  const int major = m_isMajorFirst ? 0 : 1, minor = 1 - major;
  const QvgAxis2Placement& circle = sides.placement[major];
  const QvgVector3d axis = circle.GetZDirection();
  const QvgVector3d tube = sides.placement[minor].GetLocation();
  // The major circle may lie at any height of the tube, so its centre is moved along the axis to
  // the level of the tube's centre. A circle round (0, 0, 1) with axis Z and a tube round (10, 0,
  // 0) give the centre (0, 0, 0) and the major radius 10.
  const QvgVector3d centre =
      circle.GetLocation() + (tube - circle.GetLocation()).dot(axis) * axis;
  QvgAxis2Placement placement;
  QV_RETURN_IF_FAILED(
      placement.Init(centre, circle.GetXDirection(), circle.GetYDirection(), /*fromZ=*/false));
  const std::vector<QvgVector3d> samples = {sides.coedge[0]->Start()->Point3d(),
                                            sides.coedge[0]->End()->Point3d(),
                                            sides.coedge[1]->End()->Point3d()};
  return stSetTorus(face, placement, centre.Distance(tube), sides.radius[minor],
                    {samples, samples});
}

// One circle and a line that leads somewhere make a cone.
enum_QvStatus QvXKIsoTorus::CreateSimpler(QvFace& face, const QvXKIsoSides& sides) {
  // Without any circle this is 0 and isCone fails on side 1, so two other curves end as a plane,
  // as does a circle with a line of no length.
  const int other = sides.isCircle[0] ? 1 : 0;
  const QvgCurve& curve = *sides.curve[other];
  const bool isCone = sides.isCircle[1 - other] && QvCast<QvgLine>(&curve) &&
                      curve.GetInterval().Length() > QvgMath::ZeroTol();
  return isCone ? QvXKSetIsoCone(face, sides) : QvXKSetIsoPlane(face, sides);
}
