/*
 * Cuts the edges of a body into points, lets the faces take these points for their outlines, and
 * refines all faces in turns until none changes. Each step builds on what the one before left in
 * the members: m_edgeMap leads from an edge to its record, the map inside m_settings holds the
 * edge's points as the faces see them, and m_records holds the faces with a working pool in the
 * body's units. Point indexes are offsets into a pool's coordinates, so point 4 has index 12.
 * HandOver moves everything into the caller's pool, with scaled points and new indexes.
 */
#include "tessellation/refined/QvRefinementMeshI.h"

#include <algorithm>
#include <array>
#include <set>

#include "brep/QvBrepDataTools.h"
#include "foundation/QvScopedValue.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/FaceTessellation.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/refined/QvFaceTess.h"

QvRefinementMeshI::QvRefinementMeshI(std::size_t contextSize) : m_context(contextSize) {}
// Stands here since the header only declares QvFaceTess, and deleting the faces needs the whole
// type.
QvRefinementMeshI::~QvRefinementMeshI() = default;

void QvRefinementMeshI::ReSet(const QvPtr<QvBrepData>& body, const QvPtr<QvPoolOfPoints>& pool,
                              double chordHeight, double angle, double minimalTriangleAngle,
                              const QvGraphicParameters& settings) {
  m_body = body;
  m_pool = pool;
  m_faces.clear();
  // The map has bare pointers to the records that m_edges owns, so the two are emptied together.
  m_edgeMap.RemoveAll();
  m_edges.clear();
  m_records = nullptr;
  m_context.Reset();

  // Faces are cut in the body's own units, and without guides inside them.
  const double scale = body && body->GetCurrentScale() > 0.0 ? body->GetCurrentScale() : 1.0;
  // Only the height ratio comes from the caller's settings. The angle goes in as degrees: 0.3
  // radians become about 17.2.
  m_settings = QvGraphicParameters(settings.ChordHeightRatio(), angle * 180.0 / QvgMath::Pi(),
                                   QvGraphicParameters::kTessBoundary);
  // The height comes in the pool's units: 0.01 at a scale of 0.001 is 10 in the body. HandOver
  // multiplies the points by the scale again.
  m_settings.SetChordHeight(chordHeight / scale);
  m_settings.SetForceSameEdgeTessellation(true);
  // Entries are found by the address of an edge, so those of an earlier body must not stay.
  m_settings.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  m_smallestAngle = minimalTriangleAngle * QvgMath::Pi() / 180.0;
  // This may replace m_body, so it comes before the buffer gets the body.
  if (body) BoundByDomain();
  m_buffer.Reset(m_body, m_settings.ChordHeight() * m_settings.ChordHeight(), std::cos(angle));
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
  // A ring closes both ways, and a ball closes one way with a pole at either end. A cylinder
  // closes one way without poles, so it goes on and gets edges.
  if ((closedU && closedV) ||
      (closedU != closedV && stIsPole(surface, domain.Min()) && stIsPole(surface, domain.Max()))) {
    return;
  }
  QvPtr<QvBrepData> bounded;
  // When this fails, the body stays as it was.
  if (!QvFailed(QvBrepDataTools::MakeBrepDataWithSurface(surface, tolerance, /*withVertices=*/true,
                                                         QvOut(bounded)))) {
    // HandOver reads the scale from m_body, so the replacement must have the same one.
    bounded->SetCurrentScale(m_body->GetCurrentScale());
    QvShell* shell = nullptr;
    const QvPtr<QvFace> newFace = bounded->GetFace(0, nullptr, &shell);
    if (sense == QvSense::kOpposite) shell->SetFaceAt(0, newFace, sense);
    m_body = bounded;
  }
}

// One unknown sense, of a face or of a loop, is enough for a no. ComputeWire and ComputeUV both
// ask before they change anything.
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
  for (const QvPtr<QvFace>& face : faces) {
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    face->GetCoEdges(coEdges);
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      // An edge comes up once for each co-edge, and the first that cuts it enters it in the map.
      // One that got no points is not entered, and is tried again from its next co-edge.
      if (!coEdge->Edge() || m_edgeMap.GetValueAt(coEdge->Edge().Value())) continue;
      const enum_QvStatus status = CutEdge(*coEdge);
      // A failure is kept for the answer, but the other edges are still cut.
      if (QvFailed(status)) result = status;
    }
  }
  return result;
}

enum_QvStatus QvRefinementMeshI::CutEdge(const QvCoEdge& coEdge) {
  if (!m_buffer.GetEdgeUVTessellationSettings(coEdge)) return kStatusOk;
  m_buffer.Init(m_buffer.GetEdgeExtremaPoint(/*atStart=*/true),
                m_buffer.GetEdgeExtremaPoint(/*atStart=*/false));
  const enum_QvStatus result = m_buffer.MatchChordalAngleMax();
  // Without points the edge stays out of both maps. With points it is entered even if the status
  // is a failure, so the faces can still use what there is.
  if (m_buffer.Points().GetSize() == 0) return result;
  m_edges.push_back(m_buffer.GetEdgeTess());
  // The record has its own place on the heap, so this pointer holds while m_edges grows.
  m_edgeMap.SetAt(coEdge.Edge().Value(), m_edges.back().get());
  // From there the faces take them.
  m_settings.GetEdgeTessellationMap()->AddEntry(coEdge.Edge().Value(), m_buffer.Points(),
                                                /*stripe=*/nullptr, /*surface=*/nullptr);
  return result;
}

const QvEdgeTess* QvRefinementMeshI::GetEdgeTess(const QvEdge* edge) const {
  const auto* const tess = static_cast<const QvEdgeTess*>(m_edgeMap.GetValueAt(edge));
  // Records exist from the cutting on, but one without point indexes counts as none.
  return tess && tess->pointIndices.GetSize() > 0 ? tess : nullptr;
}

// ---- Faces --------------------------------------------------------------------------------------

enum_QvStatus QvRefinementMeshI::ComputeUV() {
  if (!m_body || !m_body->TopoContext() || !m_pool || !AreSensesKnown()) return kStatusSevere;
  m_records = new QvArrayOfTessData;
  if (TessellateFaces(*m_body, m_settings, *m_records) < 0) {
    // ComputeDelaunayMesh takes records that are not null as the sign that the faces are cut.
    m_records = nullptr;
    return kStatusSevere;
  }
  ShareVertices();
  return kStatusOk;
}

// Each loop has brought a point of its own where it begins.  From now on a place has one index, and
// a point that the mesher moves does so for all faces.
void QvRefinementMeshI::ShareVertices() {
  QvTArray<int> firsts;
  m_records->PoolOfPoints()->GetCoincidentPoints(/*tolerance=*/0, firsts);
  for (const QvPtr<QvSolidFaceTessData>& record : m_records->TessData()) {
    if (!record) continue;
    for (QvStripe* const stripe : stStripesOf(*record)) {
      // If point 4 lies exactly where point 1 does, firsts[4] is 1 and index 12 becomes 3. The
      // coordinates of point 4 stay in the pool unused.
      for (int& index : stripe->GetPoint3dIndex()) index = 3 * firsts[index / 3];
    }
  }
  // The points of the edges carry indexes into the same pool, so they must change along with the
  // stripes.
  ForEachCutEdge([&](const QvgCurve&, STessInfos& cut) {
    for (QvTessellatedPoint& point : cut.GetTessPoints()) {
      point.SetIndexInPool(3 * firsts[point.IndexInPool() / 3]);
    }
  });
}

// Those that a face has taken, with their points in the pool.
template <class Visit>
void QvRefinementMeshI::ForEachCutEdge(Visit visit) {
  for (QvMapPtrToPtr::Position at = m_edgeMap.GetStartPosition(); at;) {
    void *edge = nullptr, *tess = nullptr;
    m_edgeMap.GetNextAssoc(at, edge, tess);
    bool isCurrent = false;
    STessInfos* const cut =
        m_settings.GetEdgeTessellationMap()->GetEntry(static_cast<QvEdge*>(edge), isCurrent);
    // The visitor gets the entry itself and not a copy: both callers change its points.
    if (cut && isCurrent) visit(*static_cast<QvEdgeTess*>(tess)->curve, *cut);
  }
}

// ---- Triangles ----------------------------------------------------------------------------------

// The point of the curve, between two others, that is as far along their straight line as `point`.
static QvTessellatedPoint stBesides(const QvgCurve& curve, const QvTessellatedPoint& from,
                                    const QvTessellatedPoint& to, const QvgVector3d& point) {
  const QvgVector3d way = to.Point3d() - from.Point3d();
  QvTessellatedPoint on(from.Param(), from.Point3d());
  double near = from.Param(), far = to.Param();
  // Halves the stretch of parameters: if the middle lies short of `point` along the straight line,
  // the search goes on in the far half. 40 rounds narrow it by a factor of about 10 to the 12th.
  // If the curve can't be evaluated, the last place found is the answer, at first that of `from`.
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
  // The pool stores floats and the edge doubles, so both are compared as floats. Otherwise a point
  // would not be recognised as its own copy.
  const auto stored = [](const QvgVector3d& p) {
    return std::array<float, 3>{static_cast<float>(p.x), static_cast<float>(p.y),
                                static_cast<float>(p.z)};
  };
  for (const QvTessellatedPoint& point : points) known.insert(stored(point.Point3d()));
  for (const QvPtr<QvStripe>& stripe : edge.stripes) {
    for (const int index : stripe->GetPoint3dIndex()) {
      const QvgVector3d added = pool.Point3d(index);
      if (known.count(stored(added)) != 0) continue;
      // How much longer the way from a to b gets through the added point. Between 0 and 10 on a
      // line, a point at 4 costs 4 + 6 - 10 = 0; between 10 and 20 it costs 6 + 16 - 10 = 12. The
      // piece with the least detour takes it.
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
      // Written back under the same index, so each face that uses the point moves with it.
      for (int axis = 0; axis < 3; ++axis) {
        pool.Coord()[index + axis] = static_cast<float>(point.Point3d()[axis]);
      }
      points.InsertAt(place, point);
      // The moved place is noted, as another stripe with this index now reads it from the pool and
      // must not insert it twice.
      known.insert(stored(point.Point3d()));
    }
  }
}

enum_QvStatus QvRefinementMeshI::ComputeDelaunayMesh(const QvPtr<QvArrayOfTessData>& array) {
  if (!array || !m_records) return kStatusSevere;
  QvPoolOfPoints& pool = *m_records->PoolOfPoints();
  OutlinePieces pieces(pool, m_context);
  ForEachCutEdge([&](const QvgCurve& curve, STessInfos& cut) {
    // Comes before AddEdge, so that the pieces are made from the points with those of the seam
    // among them.
    stTakeSeamPoints(curve, pool, cut);
    pieces.AddEdge(curve, cut.GetTessPoints());
  });

  enum_QvStatus result = kStatusOk;
  const auto note = [&result](enum_QvStatus status) {
    if (QvFailed(status)) result = status;
  };
  for (unsigned int i = 0; i < m_records->GetNumberOfTessData(); ++i) {
    const QvPtr<QvSolidFaceTessData>& record = (*m_records)[i];
    if (!record) {
      // A face without a record makes the answer a failure, but the others are still meshed.
      note(kStatusSevere);
      continue;
    }
    m_faces.push_back(
        std::make_unique<QvFaceTess>(*m_body, i, record, m_settings, m_smallestAngle));
    note(m_faces.back()->ComputeDelaunayMesh(m_edgeMap, pieces));
  }
  const auto refine = [&] {
    for (bool isAny = true; isAny;) {
      isAny = false;
      // Refine stands on the left of ||, so that it runs for every face even when an earlier one
      // has already changed. A point put on a shared outline can give work to a face that was
      // done, so only a round without any change ends the loop.
      for (const auto& face : m_faces) isAny = face->Refine(m_edgeMap, pieces) || isAny;
    }
  };
  refine();
  for (const auto& face : m_faces) face->GiveUpFolds();
  // GiveUpFolds only marks a face, and its plain mesh begins with the next Refine, so all take
  // turns once more.
  refine();
  for (const auto& face : m_faces) {
    note(face->Output(pieces));
    if (face->HasFailed()) note(kStatusSevere);
  }
  // Comes after all Output calls, which fill the records, and before the edges are updated, since
  // these need indexes in the caller's pool.
  HandOver(*array);
  for (const auto& face : m_faces) {
    face->UpdateCoedgeTessellations(*m_settings.GetEdgeTessellationMap(), m_edgeMap);
  }
  m_faces.clear();
  // Another call is refused until ComputeUV has made new records.
  m_records = nullptr;
  return result;
}

// Triangles that have a corner twice.
static void stDropLines(QvTStructArray<QvTriangle>& triangles) {
  const auto isLine = [](const QvTriangle& t) {
    return t.PointIndex(0) == t.PointIndex(1) || t.PointIndex(1) == t.PointIndex(2) ||
           t.PointIndex(2) == t.PointIndex(0);
  };
  // Keeps the order of the others. A triangle (4, 4, 7) goes, (4, 5, 7) stays.
  QvTriangle* const end = std::remove_if(triangles.begin(), triangles.end(), isLine);
  triangles.SetSize(static_cast<int>(end - triangles.begin()));
}

// The records' points and normals join those that the caller's pool has.  Each place gets one
// index: a pole has several.
void QvRefinementMeshI::HandOver(QvArrayOfTessData& array) {
  auto& from = *QvCast<QvNormalizedPoolOfPoints>(m_records->PoolOfPoints().Value());
  auto* const normals = QvCast<QvNormalizedPoolOfPoints>(m_pool.Value());
  // Both sizes are taken before anything is appended, since they are the offsets for the new
  // indexes.
  const unsigned int firstPoint = m_pool->Coord().GetSize();
  const unsigned int firstNormal = normals ? normals->Normals().GetSize() : 0;
  const double scale = m_body->GetCurrentScale();
  for (float& coordinate : from.Coord()) coordinate = static_cast<float>(coordinate * scale);
  QvTArray<int> indexes;
  QvPoolOfPoints::st_HashPoolOfPoint(/*tolerance=*/0, from.Coord(), indexes,
                                     /*referenceTolerance=*/0);
  // If the caller's pool already has 30 coordinates, index 6 becomes 36.
  for (int& index : indexes) index += firstPoint;
  m_pool->Coord().Append(from.Coord());
  if (normals) normals->Normals().Append(from.Normals());

  for (const QvPtr<QvSolidFaceTessData>& record : m_records->TessData()) {
    // Such a record does not reach the array, though its points are in the pool by now.
    if (!record || !record->HasTriangles()) continue;
    for (QvTriangle& triangle : record->SingleTriangles()) {
      for (int k = 0; k < 3; ++k) {
        QvNormalizedVertex& corner = triangle.NormalizedVertices()[k];
        corner.SetPointIndex(indexes[corner.PointIndex() / 3]);
        corner.SetNormalIndex(corner.NormalIndex() + firstNormal);
      }
    }
    // Only the new indexes show these: corners at a pole were different points before and are one
    // now.
    stDropLines(record->SingleTriangles());
    for (QvStripe* const stripe : stStripesOf(*record)) {
      // The same table as for the corners, so outline and triangles still meet in the same
      // indexes.
      for (int& index : stripe->GetPoint3dIndex()) index = indexes[index / 3];
    }
    // Both belong to the points as they were.
    record->Inner() = {};
    record->SetBSphere({});
    // The indexes now count in this pool, so the record must no longer refer to the working one.
    record->SetPoolOfPoints(m_pool);
    array.AddTessData(record);
  }
  if (!array.PoolOfPoints()) array.SetPoolOfPoints(m_pool);
}
