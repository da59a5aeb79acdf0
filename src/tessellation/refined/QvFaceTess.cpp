#include "tessellation/refined/QvFaceTess.h"

#include <algorithm>
#include <map>
#include <new>

#include "brep/QvBrepData.h"
#include "foundation/QvMapPtrToPtr.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/FaceTessellation.h"
#include "tessellation/brep/SeedDelaunay.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/refined/QvEdgeTessBuffer.h"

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

QvFaceTess::QvFaceTess(QvBrepData& body, unsigned int face,
                       const QvPtr<QvSolidFaceTessData>& record,
                       const QvGraphicParameters& settings, double smallestAngle)
    : m_body(body),
      m_face(body.GetFace(face, &m_sense)),
      m_record(record),
      m_settings(settings),
      m_smallestAngle(smallestAngle) {}

// ---- The first mesh -----------------------------------------------------------------------------

// How long the surface's lines along u and v are within the face.  The mesher sees its proportions
// from counts of inner points, so it gets these lengths as counts.
void QvFaceTess::TellProportions() {
  const QvgSurface& surface = *m_face->Surface();
  QvSolidFaceTessData& record = *m_record;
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
enum_QvStatus QvFaceTess::Seed(double coarsest) {
  QvSolidFaceTessData& record = *m_record;
  QvgBoundingBox box;
  QV_RETURN_IF_FAILED(record.EvaluateBox(box, /*matrix=*/nullptr));
  QvGraphicParameters settings = m_settings;
  settings.SetAngleToleranceDeg(45.0);
  const double height = coarsest * box.Diagonal().length();
  settings.SetChordHeight(std::max(settings.ChordHeight(), height));
  const QvScopedValue state(theTessState, PrecisionOf(m_body, settings));
  record.Inner() = {};
  return SeedDelaunay(*m_face->Surface(), settings, record);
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
  const double width =
      pool.Point3d(rim->GetRealIndexInPool(0)).Distance(pool.Point3d(rim->GetRealIndexInPool(1)));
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

enum_QvStatus QvFaceTess::Fill(bool isPlain, std::unique_ptr<FaceMesh>& face) {
  const QvgSurface& surface = *m_face->Surface();
  QvSolidFaceTessData& record = *m_record;
  const auto fill = [&] {
    m_added.clear();
    return stWithScales(surface, record, [&](const FaceDomain& domain, const MeshScales& scales) {
      face.reset(new FaceMesh{surface, record, domain, scales, {}, {}, {}, {}, false, {}, {}});
      return stFillOutline(*face) ? kStatusOk : kStatusSevere;
    });
  };
  if (!isPlain) TellProportions();
  const auto* const cylinder = QvCast<QvgCylinder>(&surface);
  if (cylinder && !isPlain && m_smallestAngle > 0.0) {
    stAddRows(*cylinder, m_settings.ChordHeight(), m_smallestAngle, record);
  }
  if (!isPlain && !QvFailed(fill()) && !stNeedsSeeds(*face)) return kStatusOk;
  // A few are enough to refine: the rows of an import would crowd round a pole.
  QV_RETURN_IF_FAILED(Seed(isPlain ? 0.001 : 0.05));
  if (!isPlain) stDropSeedsBesideOutline(surface, record);
  return fill();
}

// ---- Points that the mesher puts on the outline -------------------------------------------------

// The vertices on the straight way from one to another, along pieces of the outline; none where no
// such way leads there.
static std::vector<unsigned int> stCollectSegmentVertices(
    const DlMeshState& mesh, const std::multimap<unsigned int, unsigned int>& pieces,
    unsigned int from, unsigned int to) {
  constexpr double kStraight = 0.999999;
  std::vector<unsigned int> between;
  for (unsigned int at = from; between.size() < 1000;) {
    const QvgVector2d way = mesh.NearestCopy(mesh.Point(to), mesh.Point(at)) - mesh.Point(at);
    unsigned int next = at;
    const auto [begin, end] = pieces.equal_range(at);
    for (auto piece = begin; piece != end; ++piece) {
      if (piece->second == to) return between;
      const QvgVector2d step =
          mesh.NearestCopy(mesh.Point(piece->second), mesh.Point(at)) - mesh.Point(at);
      if (step.dot(way) > kStraight * step.length() * way.length() &&
          step.length() < way.length()) {
        next = piece->second;
      }
    }
    if (next == at) break;
    between.push_back(next);
    at = next;
  }
  return {};
}

// Where the outline crosses itself, or runs through a vertex, the mesher has cut its pieces.
static void stUpdateSharedEdgeTessellations(const FaceMesh& face) {
  QvFaceTess& owner = *GetQvRefinementMeshFaceTessellated();
  const DlMeshState& mesh = face.mesh;
  std::multimap<unsigned int, unsigned int> pieces;  // both ways
  for (DlOrientedSubseg s = mesh.FirstSubseg(); !s.IsNone(); s = mesh.NextSubseg(s)) {
    pieces.emplace(mesh.SubsegOrigin(s), mesh.SubsegDestination(s));
    pieces.emplace(mesh.SubsegDestination(s), mesh.SubsegOrigin(s));
  }
  const QvTArray<int>& loops = face.loopVertexNumbers;
  for (unsigned int i = 1; i + 1 < loops.GetSize(); ++i) {
    if (loops[i + 1] < 0) {
      i += 2;  // the next loop, with its orientation in front
      continue;
    }
    int last = mesh.Vertex(loops[i]).pointIndex;
    const int to = mesh.Vertex(loops[i + 1]).pointIndex;
    for (const unsigned int vertex :
         stCollectSegmentVertices(mesh, pieces, loops[i], loops[i + 1])) {
      const int point = mesh.Vertex(vertex).pointIndex;
      owner.AddPointOnOutline(last, to, point);
      last = point;
    }
  }
}

// A plain mesh is what an import would make of the same outline.  It takes part only in what
// neighbours add.
void QvFaceTess::Start(bool isPlain, const QvMapPtrToPtr& edges, OutlinePieces& pieces) {
  const QvScopedValue slots(theTessState.refinement, {this, &edges, m_record->PoolOfPoints(),
                                                      stUpdateSharedEdgeTessellations});
  Mesh mesh;
  const auto fill = [&] {
    enum_QvStatus status = kStatusSevere;
    return stSucceeds([&] { status = Fill(isPlain, mesh.face); }) && !QvFailed(status);
  };
  if (!fill()) return;
  if (isPlain && !stSucceeds([&] { stRefine(*mesh.face); }) && !fill()) return;
  RefinementLimits limits = {m_settings.ChordHeight(), m_smallestAngle, m_body.GetTolerance()};
  // With a height as large as the face, triangles could lead through what it encloses.
  QvgBoundingBox box;
  if (!QvFailed(m_record->EvaluateBox(box, /*matrix=*/nullptr))) {
    limits.chordHeight = std::min(limits.chordHeight, 0.05 * box.Diagonal().length());
  }
  mesh.refinement = std::make_unique<FaceRefinement>(*mesh.face, limits, pieces);
  for (const Added& added : m_added) pieces.Insert(added.from, added.to, added.point);
  pieces.AddFace(*mesh.refinement);
  if (!isPlain && !stSucceeds([&] { mesh.refinement->Start(); })) mesh.refinement->GiveUp();
  m_mesh = std::move(mesh);
}

enum_QvStatus QvFaceTess::ComputeDelaunayMesh(const QvMapPtrToPtr& edges, OutlinePieces& pieces) {
  Start(/*isPlain=*/false, edges, pieces);
  if (m_mesh.face) return kStatusOk;
  Start(/*isPlain=*/true, edges, pieces);
  return kStatusSevere;
}

// ---- Refining -----------------------------------------------------------------------------------

bool QvFaceTess::Refine(const QvMapPtrToPtr& edges, OutlinePieces& pieces) {
  // A plain mesh only fails where neighbours add points, or its outline gets new ones each time.
  constexpr std::size_t kMostStarts = 20;
  FaceRefinement* const refinement = m_mesh.refinement.get();
  if (!refinement || (refinement->HasFailed() && m_failed.size() == kMostStarts)) return false;
  if (refinement->HasFailed()) {
    m_failed.push_back(std::move(m_mesh));
    m_mesh = Mesh();
    pieces.CompleteStripes(*m_face->Surface(), m_body.GetTolerance(), *m_record);
    Start(/*isPlain=*/true, edges, pieces);
    return true;
  }
  if (!refinement->HasWork()) return false;
  if (!stSucceeds([&] { refinement->Run(); })) refinement->GiveUp();
  return true;
}

void QvFaceTess::GiveUpFolds() {
  if (m_mesh.refinement && m_mesh.refinement->IsFolded()) m_mesh.refinement->GiveUp();
}

enum_QvStatus QvFaceTess::Output(const OutlinePieces& pieces) {
  pieces.CompleteStripes(*m_face->Surface(), m_body.GetTolerance(), *m_record);
  if (!m_mesh.face) return kStatusSevere;
  enum_QvStatus status = kStatusSevere;
  if (!stSucceeds([&] { status = stOutputTriangles(*m_mesh.face); })) return kStatusSevere;
  const std::vector<DlCrossing>& crossings = m_mesh.face->mesh.crossings;
  const bool isWithinTolerance = std::all_of(crossings.begin(), crossings.end(),
                                             [](const DlCrossing& c) { return c.isAtEnd; });
  return isWithinTolerance ? status : kStatusSevere;
}

// ---- What edges learn ---------------------------------------------------------------------------

void QvFaceTess::UpdateCoedgeTessellations(const QvEdgeTessellationMap& numbers,
                                           const QvMapPtrToPtr& edges) const {
  if (!m_record->HasTriangles()) return;
  // A seam has two stripes, in the order of its coedges.
  std::map<int, std::vector<const QvStripe*>> stripes;
  for (const QvArrayOfStripes& loop : m_record->Loops()) {
    for (const QvPtr<QvStripe>& stripe : loop.Stripes()) {
      stripes[stripe->GetEdgeIndice()].push_back(stripe);
    }
  }
  std::map<const QvEdge*, unsigned int> used;
  for (const QvPtr<QvLoop>& loop : m_face->Loops()) {
    // The side on which the face lies is told by the way in which its loop runs along the edge;
    // loop, surface and shell may each be turned.
    const bool isTurned =
        (loop->OrientationWithSurface() == QvSense::kOpposite) != (m_sense == QvSense::kOpposite);
    for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
      const QvEdge* const key = coEdge->Edge().Value();
      auto* const edge = static_cast<QvEdgeTess*>(edges.GetValueAt(key));
      if (!edge) continue;
      const int name = numbers.GetEdgeIndex(key);
      const unsigned int number = used[key]++;
      // What can't be evaluated costs this edge its places.
      stSucceeds([&] {
        if (name >= 0 && number < stripes[name].size()) {
          const bool isAlong = coEdge->OrientationWithLoop() != QvSense::kOpposite;
          TakeStripe(*stripes[name][number], isAlong, /*isFirst=*/isAlong != isTurned, *edge);
        } else if (name < 0 && number == 0) {
          TakeSeam(stripes[name], *edge);
        }
      });
    }
  }
}

void QvFaceTess::TakeStripe(const QvStripe& stripe, bool isAlong, bool isFirst,
                            QvEdgeTess& edge) const {
  QvTStructArray<QvgVector2d>& places = isFirst ? edge.uvFirst : edge.uvSecond;
  if (places.GetSize() != 0) return;  // more than two faces may meet here
  const QvgSurface& surface = *m_face->Surface();
  edge.Take(stripe, isAlong, isFirst, &surface);
  // An outline passes a seam on a straight way, and its points may have moved within the height.
  const double tolerance = 1e-6 * m_settings.ChordHeight() + m_body.GetTolerance();
  for (unsigned int i = 0; i < places.GetSize(); ++i) {
    if (!std::isfinite(places[i].x)) continue;
    places[i] = stPlaceOnSurface(surface, places[i]);
    const QvgVector3d point = PointOf(edge.pointIndices[i]);
    QvgVector3d there;
    QvTStructArray<QvgVector2d> found;
    if ((QvFailed(surface.EvaluatePoint(places[i], there)) || there.Distance(point) > tolerance) &&
        !QvFailed(TessProjectPoint(surface, point, tolerance, &places[i], /*seamCrossing=*/false,
                                   found))) {
      places[i] = found[0];
    }
  }
}

// In the units of the body.
QvgVector3d QvFaceTess::PointOf(int index) const {
  return m_record->PoolOfPoints()->Point3d(index) * (1.0 / m_body.GetCurrentScale());
}

// The outline of a whole ball or ring runs round the domain of its surface, and its stripes name no
// edges.  Those of a seam lie on its curve, whose direction tells which side is which: the
// parameter jumps where a ring begins anew.  That of a pole is one point.
void QvFaceTess::TakeSeam(const std::vector<const QvStripe*>& sides, QvEdgeTess& edge) const {
  for (const QvStripe* const side : sides) {
    const int middle = static_cast<int>(side->GetNumberOfPoints()) / 2;
    if (middle == 0) continue;
    const int from = side->GetRealIndexInPool(middle - 1), to = side->GetRealIndexInPool(middle);
    double next = 0.0, parameter = 0.0;
    QvgVector3d at[2];
    if (from == to || !FindOnCurve(*edge.curve, to, next) ||
        !FindOnCurve(*edge.curve, from, parameter) ||
        QvFailed(
            edge.curve->Evaluate(parameter, 1, QvgMath::TolEvalPt(), /*onExtension=*/false, at))) {
      continue;
    }
    const bool isAlong = at[1].dot(PointOf(to) - PointOf(from)) > 0.0;
    TakeStripe(*side, isAlong, /*isFirst=*/isAlong == (m_sense != QvSense::kOpposite), edge);
  }
}

// The parameter of a point of the finished mesh; false when it lies beside the curve.
bool QvFaceTess::FindOnCurve(const QvgCurve& curve, int index, double& parameter) const {
  QvTStructArray<QvgProjPtOnCrv> feet;
  if (QvFailed(curve.ProjectPoint(curve.GetInterval(), PointOf(index), /*closestOnly=*/true,
                                  /*distance=*/nullptr, QvgMath::TolEvalPt(),
                                  /*onExtension=*/false, feet)) ||
      feet.GetSize() == 0 || feet[0].distance > m_settings.ChordHeight()) {
    return false;
  }
  parameter = feet[0].parameter;
  return true;
}
