/*
 * Tests whether a four-sided face can be stored as a patch by building the face that a reader
 * would get and comparing it with the original. QvXKMakeIsoKind picks an empty record by the class
 * of the surface; InitXKIsoFace expects such a record in the packing and fills it. Spline surfaces
 * and the other kinds take separate paths to the second face, then share the comparison, and only
 * after it are flags, references and the fourth point stored. The packing's edge records are
 * shared state: the creator named there decides which side describes an edge.
 */
#include "prc/compact/QvXKIsoAnalysis.h"

#include <algorithm>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "prc/compact/QvXKCurveEncoder.h"
#include "prc/compact/QvXKFaceAsRead.h"
#include "prc/compact/QvXKFaceKinds.h"
#include "prc/compact/QvXKIsoBSplineSurface.h"
#include "prc/compact/QvXKUnstoredEdges.h"
#include "prc/compact/XKGeomUtils.h"

static const QvSArray<QvPtr<QvCoEdge>>& stSides(const QvFace& face) {
  return face.Loops()[0]->CoEdges();
}

// An edge is described once, by the side that its record names as creator. Another side on the
// same edge, such as the second one of a seam, counts as not new and refers to it.
static bool stIsNew(const QvXKPacking& packing, const QvCoEdge& side) {
  return packing.XKGetTarget(side.Edge())->Creator() == &side;
}

// ---- Which kind --------------------------------------------------------------------------------

std::unique_ptr<QvXKFace> QvXKMakeIsoKind(const QvXKPacking& packing, const QvFace& face) {
  if (!face.Surface() || face.Loops().GetSize() != 1 || stSides(face).GetSize() != 4) {
    return nullptr;
  }
  const auto isPoint = [](const QvPtr<QvCoEdge>& side) { return side->IsPoint(); };
  if (std::any_of(stSides(face).begin(), stSides(face).end(), isPoint)) return nullptr;  // a pole
  const QvgSurface& surface = *face.Surface();
  if (QvCast<QvgPlane>(&surface)) return std::make_unique<QvXKIsoPlane>();
  if (QvCast<QvgCylinder>(&surface)) return std::make_unique<QvXKIsoCylinder>();
  if (QvCast<QvgCone>(&surface)) return std::make_unique<QvXKIsoCone>();
  if (QvCast<QvgSphere>(&surface)) return std::make_unique<QvXKIsoSphere>();
  if (QvCast<QvgTorus>(&surface)) return std::make_unique<QvXKIsoTorus>();
  // A spline that AddInfos turns down gets no record and falls through to the null at the end, as
  // a surface of an unlisted class does.
  if (const auto* const spline = QvCast<QvgBSplineSurface>(&surface)) {
    auto record = std::make_unique<QvXKIsoBSplineSurface>();
    if (record->Spline().AddInfos(*spline, packing)) return record;
  }
  return nullptr;
}

// ---- Patches of surfaces with a formula --------------------------------------------------------

// The parameters of the surface where it passes a point, or else its first ones.
static QvgVector2d stFindPlace(const QvgSurface& surface, const QvgVector3d& point) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  const bool isFound = !QvFailed(surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, 1e-6,
                                                      /*onExtension=*/false, feet)) &&
                       feet.GetSize() > 0;
  return isFound ? feet[0].uv : surface.GetDomain().Min();
}

// Whether the first side runs round the torus's axis, and not round its tube.  A fillet can be a
// torus, too: its u leads along it.
static bool stIsMajorFirst(const QvFace& face) {
  const QvgSurface& surface = *face.Surface();
  const QvPtr<QvgCurve> side = QvXKCurveAlongLoop(face, *stSides(face)[0]);
  QvgVector3d out[2], round[4];
  if (!side || QvFailed(side->Evaluate(side->GetInterval().Mid(), 1, QvgMath::TolEvalPt(),
                                       /*onExtension=*/false, out))) {
    return false;
  }
  if (const auto* const torus = QvCast<QvgTorus>(&surface)) {
    QvgAxis2Placement placement;
    QvgVector3d scale;
    double major = 0.0, minor = 0.0;
    if (QvFailed(torus->GetData(placement, major, minor, scale))) return false;
    // The cross product of the axis and the way from the centre points round the axis: with the
    // axis (0, 0, 1) and a point at (5, 0, 1) from the centre it gives (0, 5, 0).
    round[0] = placement.GetZDirection() * (out[0] - placement.GetLocation());
  } else {
    if (QvFailed(surface.Evaluate(stFindPlace(surface, out[0]), 1, QvgMath::TolEvalPt(),
                                  /*onExtension=*/false, round))) {
      return false;
    }
    round[0] = round[QvgDerivatives::Index(1, 0, /*vOrder=*/1)];
  }
  // The directions round the axis and round the tube are at right angles, so 45 degrees splits the
  // two cases evenly.
  return out[1].IsParallelTo(round[0], QvgMath::Pi() / 4.0) != 0;
}

// Finds out what the record tells beside the sides; a normal that is known already stays.
static bool stComplete(const QvXKPacking& packing, const QvFace& face, QvXKFace& record) {
  if (auto* const torus = dynamic_cast<QvXKIsoTorus*>(&record)) {
    torus->SetMajorRadiusIsFirst(stIsMajorFirst(face));
  }
  auto* const plane = dynamic_cast<QvXKIsoPlane*>(&record);
  if (!plane || plane->Normal().lengthSqr() > QvgMath::ZeroTolSq()) return true;
  const QvgVector3d corner = stSides(face)[0]->Start()->Point3d();
  QvgVector3d normal;
  if (QvFailed(face.Surface()->EvaluateNormal(stFindPlace(*face.Surface(), corner),
                                              packing.XKEvaluateTolForCompactData(),
                                              /*onExtension=*/false, normal)) ||
      QvFailed(normal.normalize())) {
    return false;
  }
  plane->SetNormal(normal);
  return true;
}

// The first two sides, where the face is the first that needs them.
static bool stPackSides(QvXKPacking& packing, const QvFace& face) {
  for (int i = 0; i < 2; ++i) {
    const QvCoEdge& side = *stSides(face)[i];
    std::unique_ptr<QvXKCurve> curve;
    if (!CreateXKCurve(packing, face, side, curve)) return false;
    if (curve->IsRef()) continue;
    QvXKEdge& edge = *packing.XKGetTarget(side.Edge());
    // The edge as read needs its curve before CreateQvFace runs, because QvXKIsoSides::Take fails
    // on a side without one. CurveBetween has to come before the move below, which leaves nothing
    // in curve.
    edge.AsRead()->SetCurve(
        curve->CurveBetween(edge.AsRead()->Start()->Point3d(), edge.AsRead()->End()->Point3d()));
    edge.SetQvXKCurve(std::move(curve));
  }
  return true;
}

static bool stMakePatch(QvXKPacking& packing, const QvFace& face, QvXKFace& record, QvFace& read) {
  if (!stComplete(packing, face, record) || !stPackSides(packing, face) ||
      QvFailed(record.CreateQvFace(read))) {
    return false;
  }
  const bool isNew[2] = {stIsNew(packing, *stSides(face)[2]), stIsNew(packing, *stSides(face)[3])};
  // The corner between the third and the fourth side is handed over only when both are new;
  // otherwise an edge that exists already ends there. InitXKIsoFace stores the fourth point under
  // the same condition.
  const QvPtr<QvVertex>& corner = packing.XKGetTarget(stSides(face)[3]->Edge())->Start();
  return !QvFailed(QvXKCreateUnstoredEdges(
      read, isNew, isNew[0] && isNew[1] ? packing.VertexAsRead(corner) : nullptr));
}

// ---- Whole spline surfaces ---------------------------------------------------------------------

// Finds the border with which the loop begins, and its way round from there: each border has to lie
// on its side as a whole.  Where a part of the surface is all that the face shows, none does.
static bool stFindBorders(const QvXKPacking& packing, const QvFace& face,
                          QvXKIsoBSplineSurface& record) {
  static constexpr unsigned int kSamples = 8;
  const double tol = packing.XKEvaluateTolForCompactData();
  const QvgDomain domain = face.Surface()->GetDomain();
  QvPtr<QvgCurve> sides[4], borders[4];
  for (int i = 0; i < 4; ++i) {
    // Yields the borders in the order in which the record numbers them: the low corner serves 0
    // and 1, the high one 2 and 3, and even numbers hold u fixed. For i = 2 that is the line at u
    // = max.x.
    const QvgVector2d corner = i < 2 ? domain.Min() : domain.Max();
    const bool isU = i % 2 == 0;
    sides[i] = QvXKCurveAlongLoop(face, *stSides(face)[i]);
    if (!sides[i] || QvFailed(face.Surface()->CreateIso(isU ? corner.x : corner.y, tol, isU,
                                                        QvOut(borders[i])))) {
      return false;
    }
  }
  // Tries up to eight arrangements, four starts in two directions, with the same formula as
  // BorderOf. With first = 1 and falling numbers, sides 0 to 3 are held against borders 1, 0, 3
  // and 2; the 4 in 4 - i keeps the sum from going negative before the remainder is taken.
  for (int first = 0; first < 4; ++first) {
    for (const bool isRising : {true, false}) {
      int i = 0;
      while (i < 4 && XKGeomUtils::CompareTwoCurves(
                          kSamples, false, false, packing.XKTolForCompactData(),
                          *borders[(first + (isRising ? i : 4 - i)) % 4], *sides[i])) {
        ++i;
      }
      if (i < 4) continue;
      record.SetBorders(first, isRising);
      return true;
    }
  }
  return false;
}

// The shortest form of a side that the face describes.  A circle has a record of its own.
static bool stFillSide(const QvXKPacking& packing, const QvFace& face, const QvCoEdge& coedge,
                       QvXKIsoBSplineSurface::Side& side) {
  using Side = QvXKIsoBSplineSurface::Side;
  std::unique_ptr<QvXKCurve> curve;
  if (!CreateXKCurve(packing, face, coedge, curve)) return false;
  // A reference is told apart first, so an edge made elsewhere stays shared whatever its shape.
  // What is neither circle nor line needs no curve here, since CreateQvFace takes it from the
  // surface.
  side.kind = curve->IsRef()      ? Side::kShared
              : curve->IsCircle() ? Side::kCircle
              : curve->IsLine()   ? Side::kLine
                                  : Side::kBorder;
  if (curve->IsCircle()) side.circle = std::move(curve);
  return true;
}

static bool stMakeSplinePatch(QvXKPacking& packing, const QvFace& face,
                              QvXKIsoBSplineSurface& record, QvFace& read) {
  // The reader makes all new sides at once, and has none yet that a seam could name.
  for (const QvPtr<QvCoEdge>& side : stSides(face)) {
    const QvCoEdge* const creator = packing.XKGetTarget(side->Edge())->Creator();
    // Turns down a face with an edge made by another side of this same loop; edges made in other
    // loops pass.
    if (creator != side && creator->GetOwningLoop() == side->GetOwningLoop()) return false;
  }
  if (!stFindBorders(packing, face, record)) return false;
  for (int i = 0; i < 4; ++i) {
    if (!stFillSide(packing, face, *stSides(face)[i], record.GetSide(i))) return false;
  }
  for (int i = 0; i < 4; ++i) {
    // A stored corner is needed only between two new sides, as a shared one brings both its ends.
    // If side 1 alone is shared, corners 1 and 2 come from it, and only 0 and 3 are stored.
    const QvCoEdge &side = *stSides(face)[i], &before = *stSides(face)[(i + 3) % 4];
    if (!stIsNew(packing, side) || !stIsNew(packing, before)) continue;
    record.GetSide(i).corner = packing.VertexAsRead(packing.XKGetTarget(side.Edge())->Start());
  }
  return !QvFailed(record.CreateQvFace(read));
}

// ---- The analysis ------------------------------------------------------------------------------

int InitXKIsoFace(QvXKPacking& packing, const QvFace& face, QvSense sense) {
  QvXKFace* const record = packing.XKGetTarget(&face);
  if (!record || !record->IsIsoFace() || !face.Surface() || face.Loops().GetSize() != 1 ||
      stSides(face).GetSize() != 4) {
    return 0;
  }
  const QvPtr<QvFace> read = QvXKMakeFaceAsRead(packing, face);
  auto* const spline = dynamic_cast<QvXKIsoBSplineSurface*>(record);
  bool isInverse = false;
  // By the time this fails, stPackSides may have given edge records new curves, which is why the
  // caller cannot go on with them.
  if (spline ? !stMakeSplinePatch(packing, face, *spline, *read)
             : !stMakePatch(packing, face, *record, *read)) {
    return 0;
  }
  if (!QvXKAreSameEdges(packing, face, *read) ||
      !QvXKIsSameSurface(packing, face, *read, isInverse)) {
    return 0;
  }

  XKIsoFaceData data;
  // An inverse surface flips both flags: a face of sense kSame whose surface comes back reversed
  // gets true != true, which is false, and one of the opposite sense gets true.
  data.isSameWithShell = (sense == QvSense::kSame) != isInverse;
  data.isLoopSameWithSurface =
      (face.Loops()[0]->OrientationWithSurface() == QvSense::kSame) != isInverse;
  const QvXKEdge& third = *packing.XKGetTarget(stSides(face)[2]->Edge());
  const QvXKEdge& fourth = *packing.XKGetTarget(stSides(face)[3]->Edge());
  // An index is set only for an edge that another side has made; the test below takes a negative
  // value as no reference.
  if (!stIsNew(packing, *stSides(face)[2])) data.edge3Ref = third.Index();
  if (!stIsNew(packing, *stSides(face)[3])) data.edge4Ref = fourth.Index();
  if (data.edge3Ref < 0 && data.edge4Ref < 0) {
    data.compactFourthPt = fourth.AsRead()->Start()->Point3d();
  }
  record->SetSurfaceOrientaionIsInverse(isInverse);
  record->SetIsoFaceData(data);
  return 1;
}
