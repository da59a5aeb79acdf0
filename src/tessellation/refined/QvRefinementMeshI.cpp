#include "tessellation/refined/QvRefinementMeshI.h"

#include <algorithm>
#include <array>
#include <new>
#include <set>

#include "brep/QvBrepDataTools.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/FaceTessellation.h"
#include "tessellation/brep/SeedDelaunay.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessellateCoEdge.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvSolidFaceTessData.h"

QvRefinementMeshI::QvRefinementMeshI(std::size_t contextSize) : m_context(contextSize) {}
QvRefinementMeshI::~QvRefinementMeshI() = default;

void QvRefinementMeshI::ReSet(const QvPtr<QvBrepData>& body, const QvPtr<QvPoolOfPoints>& pool,
                              double chordHeight, double angle, double minimalTriangleAngle,
                              const QvGraphicParameters& settings) {
  m_body = body;
  m_pool = pool;
  m_faces.clear();
  m_failed.clear();
  m_edges.clear();
  m_corners.clear();
  m_records = nullptr;
  m_context.Reset();

  // Faces are cut in the body's own units, and without guides inside them.
  const double scale = body && body->GetCurrentScale() > 0.0 ? body->GetCurrentScale() : 1.0;
  // With a smaller angle, even half a circle would have more points than an edge may have.
  const double degrees = std::max(0.01, angle * 180.0 / QvgMath::Pi());
  m_settings = QvGraphicParameters(settings.ChordHeightRatio(), degrees,
                                   QvGraphicParameters::kTessBoundary);
  m_settings.SetChordHeight(chordHeight / scale);
  m_settings.SetForceSameEdgeTessellation(true);
  m_settings.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  m_smallestAngle = minimalTriangleAngle * QvgMath::Pi() / 180.0;
  if (body) BoundByDomain();
}

// Whatever goes wrong costs one face; only without memory no other could do better.
template <class Step>
static bool stSucceeds(Step step) {
  try {
    step();
  } catch (const std::bad_alloc&) {
    throw;
  } catch (...) {
    return false;
  }
  return true;
}

static bool stIsPole(const QvgSurface& surface, const QvgVector2d& uv) {
  bool alongU = false, isPole = false;
  return !QvFailed(surface.IsSingularity(uv, QvgMath::TolEvalPt(), alongU, isPole)) && isPole;
}

// ---- Edges --------------------------------------------------------------------------------------

// A face that only its surface bounds has no edges to begin with.  One that closes on itself needs
// none.
void QvRefinementMeshI::BoundByDomain() {
  QvSense sense = QvSense::kSame;
  const QvFace* const face = m_body->FaceCount() == 1 ? m_body->GetFace(0, &sense) : nullptr;
  if (!face || face->Loops().GetSize() != 0 || !face->Surface()) return;
  const QvgSurface& surface = *face->Surface();
  const QvgDomain domain = surface.GetDomain();
  const double tolerance = m_body->GetTolerance();
  const bool closedU = TessClosedSurface(surface, domain, /*alongU=*/true, tolerance);
  const bool closedV = TessClosedSurface(surface, domain, /*alongU=*/false, tolerance);
  if ((closedU && closedV) ||
      (closedU != closedV && stIsPole(surface, domain.Min()) && stIsPole(surface, domain.Max()))) {
    return;
  }
  QvPtr<QvBrepData> bounded;
  if (!QvFailed(QvBrepDataTools::MakeBrepDataWithSurface(surface, tolerance, /*withVertices=*/true,
                                                         QvOut(bounded)))) {
    bounded->SetCurrentScale(m_body->GetCurrentScale());
    QvShell* shell = nullptr;
    const QvPtr<QvFace> newFace = bounded->GetFace(0, nullptr, &shell);
    if (sense == QvSense::kOpposite) shell->SetFaceAt(0, newFace, sense);
    m_body = bounded;
  }
}

bool QvRefinementMeshI::AreSensesKnown() const {
  QvSArray<QvPtr<QvFace>> faces;
  QvTArray<QvSense> senses;
  m_body->GetFaces(faces, &senses);
  for (unsigned int i = 0; i < faces.GetSize(); ++i) {
    if (senses[i] == QvSense::kUnknown) return false;
    for (const QvPtr<QvLoop>& loop : faces[i]->Loops()) {
      if (loop->OrientationWithSurface() == QvSense::kUnknown) return false;
    }
  }
  return true;
}

enum_QvStatus QvRefinementMeshI::ComputeWire() {
  if (!m_body || !m_body->TopoContext() || !m_pool || !AreSensesKnown()) return kStatusSevere;
  const QvScopedValue state(theTessState, PrecisionOf(*m_body, m_settings));
  CompleteEdges(*m_body);
  enum_QvStatus result = kStatusOk;
  QvSArray<QvPtr<QvFace>> faces;
  m_body->GetFaces(faces);
  std::set<const QvEdge*> known;
  for (const QvPtr<QvFace>& face : faces) {
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    face->GetCoEdges(coEdges);
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      if (!coEdge->Edge() || !known.insert(coEdge->Edge().Value()).second) continue;
      const enum_QvStatus status = CutEdge(*coEdge);
      if (QvFailed(status)) result = status;
    }
  }
  return result;
}

// The curve in space, run through from the edge's start to its end; that in the parameter plane
// where there is no other.  Null for a pole, which has none.
static QvPtr<QvgCurve> stCurveOf(const QvCoEdge& coEdge, QvgInterval& interval) {
  if (const QvPtr<QvgCurve> curve = coEdge.Curve3d()) {
    interval = coEdge.Edge()->GetInterval();
    return curve;
  }
  const QvLoop* const loop = coEdge.GetOwningLoop();
  QvPtr<QvgSatCrvOnSurf> onSurface;
  if (!coEdge.CurveUV() || !loop || !loop->Surface() ||
      QvFailed(QvgSatCrvOnSurf::CreateSimple(loop->Surface(), coEdge.CurveUV(),
                                             QvOut(onSurface)))) {
    return nullptr;
  }
  interval = coEdge.CurveUV()->GetInterval();
  if (coEdge.OrientationWithLoop() != coEdge.OrientationUVWithLoop()) {
    interval = QvgInterval(interval.Max(), interval.Min());
  }
  return onSurface;
}

// What a curve's points say about its size.
static double stExtentOf(const QvgCurve& curve, const QvgInterval& interval) {
  QvgBoundingBox box;
  for (const double part : {0.0, 0.2, 0.4, 0.6, 0.8, 1.0}) {
    QvgVector3d point;
    if (!QvFailed(curve.EvaluatePoint(interval.ParameterAt(part), QvgMath::TolEvalPt(),
                                      /*onExtension=*/false, point))) {
      box.Set(point, /*extend=*/true);
    }
  }
  return box.IsValid() ? box.Diagonal().length() : 0.0;
}

// Leaves so many points, in equal steps, and both ends.
static void stThinOut(unsigned int most, QvTStructArray<QvTessellatedPoint>& points) {
  const unsigned long long last = points.GetSize() - 1;
  for (unsigned int i = 1; i < most; ++i) {
    points[i] = points[static_cast<unsigned int>(i * last / (most - 1))];
  }
  points.SetSize(most);
}

// Gives an edge a point of its own curve, if it has none there.
static void stTakePoint(const QvgCurve& curve, const QvgVector3d& point, double tolerance,
                        QvTStructArray<QvTessellatedPoint>& points) {
  const double start = points[0].Param(), end = points.end()[-1].Param();
  QvTStructArray<QvgProjPtOnCrv> feet;
  if (QvFailed(curve.ProjectPoint({std::min(start, end), std::max(start, end)}, point,
                                  /*closestOnly=*/true, /*distance=*/nullptr, QvgMath::TolEvalPt(),
                                  /*onExtension=*/false, feet)) ||
      feet.GetSize() == 0 || feet[0].distance > tolerance) {
    return;
  }
  const double place = feet[0].parameter;
  unsigned int i = 1;
  while (i + 1 < points.GetSize() && (points[i].Param() < place) == (start < end)) ++i;
  if (points[i - 1].Point3d().Distance(point) > tolerance &&
      points[i].Point3d().Distance(point) > tolerance) {
    points.InsertAt(i, QvTessellatedPoint(place, point));
  }
}

// Where an edge leads over a pole of a face beside it, it has a point there.  Else the outline
// would pass the pole closely, and triangles would crowd between both.
static void stTakePoles(const QvCoEdge& coEdge, const QvgCurve& curve, double tolerance,
                        QvTStructArray<QvTessellatedPoint>& points) {
  const QvCoEdge* side = &coEdge;
  do {
    const QvLoop* const loop = side->GetOwningLoop();
    side = side->GetNeigh();
    if (!loop || !loop->Surface()) continue;
    const QvgSurface& surface = *loop->Surface();
    const QvgDomain domain = surface.GetDomain();
    for (const QvgVector2d& uv : {domain.Min(), domain.Max()}) {
      QvgVector3d pole;
      if (stIsPole(surface, uv) && !QvFailed(surface.EvaluatePoint(uv, pole))) {
        stTakePoint(curve, pole, tolerance, points);
      }
    }
  } while (side && side != &coEdge);
}

// A file may have several vertices for one corner, or round its place in several ways.  All edges
// that meet there get that of the first.
const QvgVector3d& QvRefinementMeshI::PlaceOf(const QvVertex& vertex, double extent) {
  // What single precision can't tell apart.  Tolerances would be too much: contexts state 0.001,
  // and bodies have steps as low as that.
  const double same = std::min(1e-7 * extent, m_body->GetTolerance());
  const QvgVector3d own = vertex.Point3d();
  for (auto at = m_corners.lower_bound(own.x - same);
       at != m_corners.end() && at->first <= own.x + same; ++at) {
    if (at->second.Distance(own) <= same) return at->second;
  }
  return m_corners.emplace(own.x, own)->second;
}

enum_QvStatus QvRefinementMeshI::CutEdge(const QvCoEdge& coEdge) {
  constexpr unsigned int kMostPoints = 5000;
  QvgInterval interval;
  const QvPtr<QvgCurve> curve = stCurveOf(coEdge, interval);
  if (!curve) return kStatusOk;
  // A pole may have a curve in the parameter plane.  Each face runs along it as it must.
  const double extent = stExtentOf(*curve, interval);
  if (extent <= m_body->GetTolerance()) return kStatusOk;
  QvGraphicParameters settings = m_settings;
  // Still finer, and even a circle would have more points than an edge may have.
  const double finest = 1e-7 * extent;
  if (!(settings.ChordHeight() > finest)) settings.SetChordHeight(finest);

  QvTStructArray<QvTessellatedPoint> points;
  enum_QvStatus result = kStatusOk;
  for (;;) {
    QV_RETURN_IF_FAILED(
        TessellateCurve(curve.Value(), &interval, settings, points, GetTurnAxes(coEdge)));
    if (points.GetSize() <= kMostPoints) break;
    result = kStatusSevere;
    if (settings.ChordHeight() > extent) {  // every kink has a point, whatever the height
      stThinOut(kMostPoints, points);
      break;
    }
    const double times = 2.0 * points.GetSize() / kMostPoints;
    settings.SetChordHeight(settings.ChordHeight() * times * times);
    settings.SetAngleToleranceDeg(std::min(settings.AngleToleranceDeg() * times, 45.0));
  }
  const QvPtr<QvVertex> start = coEdge.Start(), end = coEdge.End();
  if (start && end) {
    points.begin()->SetPoint3d(PlaceOf(*start, extent));
    points.end()[-1].SetPoint3d(PlaceOf(*end, extent));
  }
  DropFoldsAtEnds(settings.ChordHeight(), points);
  stTakePoles(coEdge, *curve, m_body->GetTolerance(), points);
  m_settings.GetEdgeTessellationMap()->AddEntry(coEdge.Edge().Value(), points, /*stripe=*/nullptr,
                                                /*surface=*/nullptr);
  m_edges.push_back({coEdge.Edge().Value(), curve});
  return result;
}

// ---- Faces --------------------------------------------------------------------------------------

// How long the surface's lines along u and v are within the face.  The mesher sees its proportions
// from counts of inner points, so it gets these lengths as counts.
static void stTellProportions(const QvgSurface& surface, QvSolidFaceTessData& record) {
  QvgDomain box;
  for (const QvArrayOfStripes& loop : record.LoopsClosedInUV()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      for (const QvPoint2dTess& uv : stripe->Points2d()) box.Set(uv, /*extend=*/true);
    }
  }
  if (!box.IsValid()) return;
  QvgVector3d derivatives[QvgDerivatives::Count(1, 1)];
  const QvgVector2d middle = surface.GetDomain().ClosestPoint(box.PointAt(0.47, 0.53));
  if (QvFailed(surface.Evaluate(middle, /*order=*/1, QvgMath::TolEvalPt(), /*onExtension=*/false,
                                derivatives))) {
    return;
  }
  const double alongU = derivatives[QvgDerivatives::Index(1, 0, 1)].length() * box.Diagonal().x;
  const double alongV = derivatives[QvgDerivatives::Index(0, 1, 1)].length() * box.Diagonal().y;
  const double unit = std::max(alongU, alongV) / 10000.0;
  if (!(unit > 0.0) || !std::isfinite(unit)) return;
  record.SetInnerPointsAlongU(static_cast<unsigned short>(std::max(alongU / unit, 1.0)));
  record.SetInnerPointsAlongV(static_cast<unsigned short>(std::max(alongV / unit, 1.0)));
}

enum_QvStatus QvRefinementMeshI::ComputeUV() {
  if (!m_body || !m_body->TopoContext() || !m_pool || !AreSensesKnown()) return kStatusSevere;
  m_records = new QvArrayOfTessData;
  if (TessellateFaces(*m_body, m_settings, *m_records) < 0) {
    m_records = nullptr;
    return kStatusSevere;
  }
  for (unsigned int i = 0; i < m_records->GetNumberOfTessData(); ++i) {
    const QvPtr<QvSolidFaceTessData>& record = (*m_records)[i];
    if (record) stTellProportions(*m_body->GetFace(i)->Surface(), *record);
  }
  return kStatusOk;
}

// ---- Triangles ----------------------------------------------------------------------------------

// Whether the outline alone gives no mesh to begin with.  A whole ball has one meridian, and a
// whole ring two circles: then all triangles would go round to their own corners.  A pole may lie
// inside the face, or be one vertex for all that lies round it.
static bool stNeedsSeeds(const FaceMesh& face) {
  const bool closedU = face.domain.closedU, closedV = face.domain.closedV;
  if (closedU && closedV) return true;
  const QvgDomain& domain = face.domain.domain;
  if ((closedU || closedV) &&
      (stIsPole(face.surface, domain.Min()) || stIsPole(face.surface, domain.Max()))) {
    return true;
  }
  const DlMeshState& mesh = face.mesh;
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    const auto point = [&](DlCorner corner) { return mesh.Vertex(corner.Vertex()).pointIndex; };
    const int a = point(mesh.Origin(t)), b = point(mesh.Destination(t)), c = point(mesh.Apex(t));
    if (!mesh.IsInfected(t) && a != b && b != c && c != a) return false;
  }
  return true;
}

// Points inside the face, as an import has them, or fewer: `coarsest` is the least that they may be
// off, as a part of the face's size.
enum_QvStatus QvRefinementMeshI::Seed(const QvgSurface& surface, double coarsest,
                                      QvSolidFaceTessData& record) {
  QvgBoundingBox box;
  QV_RETURN_IF_FAILED(record.EvaluateBox(box, /*matrix=*/nullptr));
  QvGraphicParameters settings = m_settings;
  settings.SetAngleToleranceDeg(45.0);
  const double height = coarsest * box.Diagonal().length();
  settings.SetChordHeight(std::max(settings.ChordHeight(), height));
  const QvScopedValue state(theTessState, PrecisionOf(*m_body, settings));
  record.Inner() = {};
  return SeedDelaunay(surface, settings, record);
}

// Those in the ball over a piece of the outline would have it split, again and again for one that
// lies on its curve.
static void stDropSeedsBesideOutline(const QvgSurface& surface, QvSolidFaceTessData& record) {
  const QvPoolOfPoints& pool = *record.PoolOfPoints();
  std::vector<std::pair<QvgVector3d, QvgVector3d>> pieces;
  for (const QvArrayOfStripes& loop : record.Loops()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      for (unsigned int i = 1; i < stripe->GetNumberOfPoints(); ++i) {
        pieces.emplace_back(pool.Point3d(stripe->GetRealIndexInPool(i - 1)),
                            pool.Point3d(stripe->GetRealIndexInPool(i)));
      }
    }
  }
  QvArrayOfStripes kept;
  for (const QvArrayOfStripes& rows : record.Inner()) {
    for (const QvPtr<QvStripe>& row : rows.Stripes()) {
      const QvPtr<QvStripe> rest = new QvStripe;
      for (unsigned int i = 0; i < row->GetNumberOfPoints(); ++i) {
        const QvgVector3d seed = pool.Point3d(row->GetRealIndexInPool(i));
        const auto isBeside = [&seed](const auto& piece) {
          return (piece.first - seed).dot(piece.second - seed) < 0.0;
        };
        // The mesh reaches to a pole, whatever lies beside it.
        if (std::none_of(pieces.begin(), pieces.end(), isBeside) ||
            stIsPole(surface, row->Points2d()[i])) {
          rest->AddPoint(row->GetRealIndexInPool(i), row->Points2d()[i]);
        }
      }
      if (rest->GetNumberOfPoints() != 0) kept.AddStripe(rest);
    }
  }
  record.Inner() = {};
  if (kept.Size() != 0) record.AddInner(kept);
}

// The longest rim of a cylinder's face that is bounded by rims and straight lines alone, and the
// parameters that the face covers.  Null for any other face.
static const QvStripe* stFindRim(const QvSolidFaceTessData& record, int along, QvgDomain& region) {
  const QvStripe* rim = nullptr;
  for (const QvArrayOfStripes& loop : record.LoopsClosedInUV()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      QvgDomain box;
      for (const QvPoint2dTess& uv : stripe->Points2d()) box.Set(uv, /*extend=*/true);
      region.Union(box);
      if (box.Range(1 - along).Length() < QvgMath::ZeroTolSqrt()) continue;
      if (!(box.Range(along).Length() < QvgMath::ZeroTolSqrt())) return nullptr;
      if (!rim || stripe->GetNumberOfPoints() > rim->GetNumberOfPoints()) rim = stripe.Value();
    }
  }
  return rim;
}

// Rows of points on the wall of a pin or a hole, straight above those of its rim, and as far apart
// as the angle allows.  Vertices that come one by one would leave twice as many triangles.
static void stAddRows(const QvgCylinder& wall, double chordHeight, double angle,
                      QvSolidFaceTessData& record) {
  constexpr double kMostPoints = 10000.0;
  const int along = wall.IsSwapUV() ? 0 : 1;
  QvgDomain region;
  const QvStripe* const rim = stFindRim(record, along, region);
  if (!rim || angle > 0.7) return;  // half a rectangle has no wider angle
  QvPoolOfPoints& pool = *record.PoolOfPoints();
  const double width = pool.Point3d(rim->GetRealIndexInPool(0))
                           .Distance(pool.Point3d(rim->GetRealIndexInPool(1)));
  // Where the height lets triangles be much wider than the pieces of the rim, they soon become so,
  // and are fewer without rows.
  const double slope = std::tan(angle);
  if (width * width < 5.0 * std::fabs(wall.Radius()) * chordHeight * slope) return;

  const auto pointOn = [&](QvgVector2d uv, double part) {
    uv[along] = region.Range(along).ParameterAt(part);
    QvgVector3d point;
    wall.EvaluatePoint(uv, point);
    return std::make_pair(uv, point);
  };
  const double high = pointOn(region.Min(), 0.0).second.Distance(pointOn(region.Min(), 1.0).second);
  const double count = std::ceil(1.001 * high * slope / width);
  if (!(count * rim->GetNumberOfPoints() < kMostPoints)) return;
  QvArrayOfStripes rows;
  for (int i = 1; i < count; ++i) {
    const QvPtr<QvStripe> row = new QvStripe;
    for (const QvPoint2dTess& place : rim->Points2d()) {
      const auto [uv, point] = pointOn(place, i / count);
      row->AddPoint(point, QvPoint2dTess(uv), pool);
    }
    rows.AddStripe(row);
  }
  if (rows.Size() != 0) record.AddInner(rows);
}

enum_QvStatus QvRefinementMeshI::Fill(const QvgSurface& surface, bool isPlain,
                                      QvSolidFaceTessData& record,
                                      std::unique_ptr<FaceMesh>& face) {
  const auto fill = [&] {
    return stWithScales(surface, record, [&](const FaceDomain& domain, const MeshScales& scales) {
      face.reset(new FaceMesh{surface, record, domain, scales, {}, {}, {}, {}, false, {}, {}});
      return stFillOutline(*face) ? kStatusOk : kStatusSevere;
    });
  };
  const auto* const cylinder = QvCast<QvgCylinder>(&surface);
  if (cylinder && !isPlain && m_smallestAngle > 0.0) {
    stAddRows(*cylinder, m_settings.ChordHeight(), m_smallestAngle, record);
  }
  if (!isPlain && !QvFailed(fill()) && !stNeedsSeeds(*face)) return kStatusOk;
  // A few are enough to refine: the rows of an import would crowd round a pole.
  QV_RETURN_IF_FAILED(Seed(surface, isPlain ? 0.001 : 0.05, record));
  if (!isPlain) stDropSeedsBesideOutline(surface, record);
  return fill();
}

// A plain mesh is what an import would make of the same outline.  It takes part only in what
// neighbours add.
void QvRefinementMeshI::Start(unsigned int i, bool isPlain, OutlinePieces& pieces) {
  const QvPtr<QvSolidFaceTessData>& record = (*m_records)[i];
  Face face;
  const auto fill = [&] {
    enum_QvStatus status = kStatusSevere;
    const auto step = [&] {
      status = Fill(*m_body->GetFace(i)->Surface(), isPlain, *record, face.mesh);
    };
    return stSucceeds(step) && !QvFailed(status);
  };
  if (!fill()) return;
  if (isPlain && !stSucceeds([&] { stRefine(*face.mesh); }) && !fill()) return;
  const double tolerance = m_body->GetTolerance();
  RefinementLimits limits = {m_settings.ChordHeight(), m_smallestAngle, tolerance};
  // With a height as large as the face, triangles could lead through what it encloses.
  QvgBoundingBox box;
  if (!QvFailed(record->EvaluateBox(box, /*matrix=*/nullptr))) {
    limits.chordHeight = std::min(limits.chordHeight, 0.05 * box.Diagonal().length());
  }
  face.refinement = std::make_unique<FaceRefinement>(*face.mesh, limits, pieces);
  pieces.AddFace(*face.refinement);
  if (!isPlain && !stSucceeds([&] { face.refinement->Start(); })) face.refinement->GiveUp();
  m_faces[i] = std::move(face);
}

void QvRefinementMeshI::Refine(OutlinePieces& pieces) {
  for (bool isAny = true; isAny;) {
    isAny = false;
    for (unsigned int i = 0; i < m_faces.size(); ++i) {
      FaceRefinement* const refinement = m_faces[i].refinement.get();
      if (!refinement) continue;
      if (refinement->HasFailed()) {
        isAny = true;
        m_failed.push_back(std::move(m_faces[i]));
        m_faces[i] = Face();
        pieces.CompleteStripes(*m_body->GetFace(i)->Surface(), m_body->GetTolerance(),
                               *(*m_records)[i]);
        Start(i, /*isPlain=*/true, pieces);
      } else if (refinement->HasWork()) {
        isAny = true;
        if (!stSucceeds([&] { refinement->Run(); })) refinement->GiveUp();
      }
    }
  }
}

// The point of the curve, between two others, that is as far along their straight line as `point`.
static QvTessellatedPoint stBesides(const QvgCurve& curve, const QvTessellatedPoint& from,
                                    const QvTessellatedPoint& to, const QvgVector3d& point) {
  const QvgVector3d way = to.Point3d() - from.Point3d();
  QvTessellatedPoint on(from.Param(), from.Point3d());
  double near = from.Param(), far = to.Param();
  for (int i = 0; i < 40; ++i) {
    const double middle = (near + far) / 2.0;
    QvgVector3d place;
    if (QvFailed(curve.EvaluatePoint(middle, QvgMath::TolEvalPt(), /*onExtension=*/false, place))) {
      break;
    }
    on = QvTessellatedPoint(middle, place);
    ((place - point).dot(way) < 0.0 ? near : far) = middle;
  }
  return on;
}

// Where an edge crosses the seam of a face, that has added a point to it, on the straight line
// between two others.  It moves onto the curve, and the edge takes it in.
static void stTakeSeamPoints(const QvgCurve& curve, QvPoolOfPoints& pool, STessInfos& edge) {
  QvTStructArray<QvTessellatedPoint>& points = edge.GetTessPoints();
  // By their places: at its ends an edge may have the points of others.
  std::set<std::array<float, 3>> known;
  const auto stored = [](const QvgVector3d& p) {
    return std::array<float, 3>{static_cast<float>(p.x), static_cast<float>(p.y),
                                static_cast<float>(p.z)};
  };
  for (const QvTessellatedPoint& point : points) known.insert(stored(point.Point3d()));
  for (const QvPtr<QvStripe>& stripe : edge.stripes) {
    for (const int index : stripe->GetPoint3dIndex()) {
      const QvgVector3d added = pool.Point3d(index);
      if (known.count(stored(added)) != 0) continue;
      const auto detour = [&](unsigned int i) {
        const QvgVector3d &a = points[i - 1].Point3d(), &b = points[i].Point3d();
        return a.Distance(added) + added.Distance(b) - a.Distance(b);
      };
      unsigned int place = 1;
      for (unsigned int i = 2; i < points.GetSize(); ++i) {
        if (detour(i) < detour(place)) place = i;
      }
      QvTessellatedPoint point = stBesides(curve, points[place - 1], points[place], added);
      point.SetIndexInPool(index);
      for (int axis = 0; axis < 3; ++axis) {
        pool.Coord()[index + axis] = static_cast<float>(point.Point3d()[axis]);
      }
      points.InsertAt(place, point);
      known.insert(stored(point.Point3d()));
    }
  }
}

enum_QvStatus QvRefinementMeshI::ComputeDelaunayMesh(const QvPtr<QvArrayOfTessData>& array) {
  if (!array || !m_records) return kStatusSevere;
  OutlinePieces pieces(*m_records->PoolOfPoints(), m_context);
  for (const EdgeCurve& edge : m_edges) {
    bool isCurrent = false;
    STessInfos* const cut = m_settings.GetEdgeTessellationMap()->GetEntry(edge.edge, isCurrent);
    if (!cut) continue;
    if (isCurrent) stTakeSeamPoints(*edge.curve, *m_records->PoolOfPoints(), *cut);
    pieces.AddEdge(*edge.curve, cut->GetTessPoints());
  }
  enum_QvStatus result = kStatusOk;
  const unsigned int count = m_records->GetNumberOfTessData();
  m_faces.resize(count);
  for (unsigned int i = 0; i < count; ++i) {
    if ((*m_records)[i]) Start(i, /*isPlain=*/false, pieces);
    if (m_faces[i].mesh) continue;
    result = kStatusSevere;
    if ((*m_records)[i]) Start(i, /*isPlain=*/true, pieces);
  }
  Refine(pieces);
  for (const Face& face : m_faces) {
    if (face.refinement && face.refinement->IsFolded()) face.refinement->GiveUp();
  }
  Refine(pieces);
  if (!m_failed.empty()) result = kStatusSevere;
  for (unsigned int i = 0; i < count; ++i) {
    const QvPtr<QvSolidFaceTessData>& record = (*m_records)[i];
    if (!record) continue;
    pieces.CompleteStripes(*m_body->GetFace(i)->Surface(), m_body->GetTolerance(), *record);
    enum_QvStatus status = kStatusSevere;
    const auto output = [&] {
      status = stOutputTriangles(*m_faces[i].mesh);
      if (!m_faces[i].mesh->mesh.crossings.empty()) status = kStatusSevere;
    };
    if (!m_faces[i].mesh || !stSucceeds(output) || QvFailed(status)) result = kStatusSevere;
  }
  HandOver(*array);
  m_faces.clear();
  m_failed.clear();
  m_records = nullptr;
  return result;
}

// Triangles that have a corner twice.
static void stDropLines(QvTStructArray<QvTriangle>& triangles) {
  const auto isLine = [](const QvTriangle& t) {
    return t.PointIndex(0) == t.PointIndex(1) || t.PointIndex(1) == t.PointIndex(2) ||
           t.PointIndex(2) == t.PointIndex(0);
  };
  QvTriangle* const end = std::remove_if(triangles.begin(), triangles.end(), isLine);
  triangles.SetSize(static_cast<int>(end - triangles.begin()));
}

// The records' points and normals join those that the caller's pool has.  Each place gets one
// index: edges that meet have each brought a point for their vertex, and a pole has several.
void QvRefinementMeshI::HandOver(QvArrayOfTessData& array) {
  auto& from = *QvCast<QvNormalizedPoolOfPoints>(m_records->PoolOfPoints().Value());
  auto* const normals = QvCast<QvNormalizedPoolOfPoints>(m_pool.Value());
  const unsigned int firstPoint = m_pool->Coord().GetSize();
  const unsigned int firstNormal = normals ? normals->Normals().GetSize() : 0;
  const double scale = m_body->GetCurrentScale();
  for (float& coordinate : from.Coord()) coordinate = static_cast<float>(coordinate * scale);
  QvTArray<int> indexes;
  QvPoolOfPoints::st_HashPoolOfPoint(/*tolerance=*/0, from.Coord(), indexes,
                                     /*referenceTolerance=*/0);
  for (int& index : indexes) index += firstPoint;
  m_pool->Coord().Append(from.Coord());
  if (normals) normals->Normals().Append(from.Normals());

  for (const QvPtr<QvSolidFaceTessData>& record : m_records->TessData()) {
    if (!record || !record->HasTriangles()) continue;
    for (QvTriangle& triangle : record->SingleTriangles()) {
      for (int k = 0; k < 3; ++k) {
        QvNormalizedVertex& corner = triangle.NormalizedVertices()[k];
        corner.SetPointIndex(indexes[corner.PointIndex() / 3]);
        corner.SetNormalIndex(corner.NormalIndex() + firstNormal);
      }
    }
    stDropLines(record->SingleTriangles());
    for (QvStripe* const stripe : stStripesOf(*record)) {
      for (int& index : stripe->GetPoint3dIndex()) index = indexes[index / 3];
    }
    // Both belong to the points as they were.
    record->Inner() = {};
    record->SetBSphere({});
    record->SetPoolOfPoints(m_pool);
    array.AddTessData(record);
  }
  if (!array.PoolOfPoints()) array.SetPoolOfPoints(m_pool);
}
