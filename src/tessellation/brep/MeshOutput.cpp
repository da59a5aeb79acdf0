#include <algorithm>
#include <map>

#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/FaceMesh.h"

namespace {

// The corners of a triangle of the mesh, counterclockwise.
struct Corners {
  Corners(DlMeshState& mesh, DlOrientedTriangle t)
      : vertices{&mesh.Vertex(mesh.Origin(t).Vertex()), &mesh.Vertex(mesh.Destination(t).Vertex()),
                 &mesh.Vertex(mesh.Apex(t).Vertex())},
        places{mesh.Point(mesh.Origin(t)), mesh.Point(mesh.Destination(t)),
               mesh.Point(mesh.Apex(t))} {}

  // Whether two corners are the same point, as where the surface shrinks to one.
  bool IsDegenerate() const {
    const int a = vertices[0]->pointIndex, b = vertices[1]->pointIndex, c = vertices[2]->pointIndex;
    return a == b || b == c || c == a;
  }
  QvgVector3d FacetNormal() const {
    const QvgVector3d& origin = vertices[0]->point3d;
    return (vertices[1]->point3d - origin) * (vertices[2]->point3d - origin);
  }

  double LongestEdge() const {
    const QvgVector3d &a = vertices[0]->point3d, &b = vertices[1]->point3d,
                      &c = vertices[2]->point3d;
    return std::sqrt(std::max({a.SquareDistance(b), b.SquareDistance(c), c.SquareDistance(a)}));
  }

  DlVertex* vertices[3];
  QvgVector2d places[3];  // in one period
};

}  // namespace

// The surface's parameters at a vertex.  Points have theirs in single precision: just beyond a pole
// the normal would point inwards.
static QvgVector2d stParameters(const FaceMesh& face, const DlVertex& vertex) {
  return face.ParametersAt(vertex.uv);
}

// The surface's normal at a corner, kept once for each vertex; the facet's where the surface has
// none.
static unsigned int GetPointNormal(const FaceMesh& face, QvNormalizedPoolOfPoints& pool,
                                   const Corners& corners, int k) {
  DlVertex& vertex = *corners.vertices[k];
  if (vertex.normalIndex < 0) {
    QvgVector3d normal;
    if (QvFailed(face.surface.EvaluateNormal(stParameters(face, vertex), QvgMath::TolEvalPt(),
                                             /*onExtension=*/false, normal))) {
      normal = corners.FacetNormal();
      normal.normalize();
    }
    vertex.normalIndex = static_cast<int>(pool.AddNormal(normal));
  }
  return vertex.normalIndex;
}

// Whether the surface shrinks to a point at the vertex, or so near that rounding or the file's own
// vertex may have missed it; `alongU` tells which parameter says nothing there.
static bool stIsSingular(const FaceMesh& face, const DlVertex& vertex, double facetSize,
                         bool& alongU) {
  const double tolerance =
      std::max({QvgMath::TolEvalPt(), facetSize * 1e-5, face.record.MaxVertexTol()});
  bool singular = false;
  return !QvFailed(face.surface.IsSingularity(stParameters(face, vertex), tolerance, alongU,
                                              singular)) &&
         singular;
}

// The surface's normal just inside a triangle, beside one of its corners.  At a tip that is the one
// half-way to the opposite side.
static enum_QvStatus stNormalInside(const FaceMesh& face, const Corners& corners, int k,
                                    const bool* alongU, QvgVector3d& normal) {
  constexpr double kStep = 1e-3;
  const QvgVector2d& corner = corners.places[k];
  const QvgVector2d way =
      (corners.places[(k + 1) % 3] + corners.places[(k + 2) % 3]) * 0.5 - corner;
  QvgVector2d place = corner + way * kStep;
  if (alongU) place[*alongU ? 0 : 1] = (corner + way)[*alongU ? 0 : 1];
  return face.surface.EvaluateNormal(face.ParametersAt(face.mesh.Wrapped(place)),
                                     QvgMath::TolEvalPt(), /*onExtension=*/false, normal);
}

static void stSetNormals(const FaceMesh& face, QvNormalizedPoolOfPoints& pool,
                         const Corners& corners, QvTriangle& triangle) {
  unsigned int normals[3];
  for (int k = 0; k < 3; ++k) normals[k] = GetPointNormal(face, pool, corners, k);

  // The surface has no single normal at a tip, a pole or a crease.  There the one that the vertex
  // has can lead far away from the facet, which then gets one of its own.
  // Cones are checked closely: steps in their shade would run down from the tip.
  const bool isCone = face.surface.IsKindOf(kTypeGeomCone);
  const double usual = isCone ? 0.9999 : 0.96, same = isCone ? 0.9999 : 0.99;  // cosines
  QvgVector3d facet = corners.FacetNormal();
  if (!QvFailed(facet.normalize())) {
    for (int k = 0; k < 3; ++k) {
      const float* n = pool.GetNormalAt(normals[k]);
      const QvgVector3d normal(n[0], n[1], n[2]);
      if (facet.dot(normal) > usual) continue;  // nearly all
      bool alongU = false;
      const bool isSingular =
          stIsSingular(face, *corners.vertices[k], corners.LongestEdge(), alongU);
      QvgVector3d own;
      if (QvFailed(stNormalInside(face, corners, k, isSingular ? &alongU : nullptr, own)) ||
          !(facet.dot(own) > 0.0)) {
        if (!isSingular || facet.dot(normal) > 0.0) continue;
        own = facet;
      }
      if (own.dot(normal) < same) normals[k] = pool.AddNormal(own);
    }
  }
  triangle.SetNormalIndices(normals[0], normals[1], normals[2]);
}

namespace {

// Makes one point of each pole or tip.  Its vertex may lie beside the surface, while the other
// points of its line lie on it: between them would be a crack.  Only triangles learn that, when the
// mesh is finished: an outline needs all places of the line, and points that are one would lose
// theirs.
class PoleJoiner {
 public:
  explicit PoleJoiner(FaceMesh& face)
      : m_face(face),
        m_pool(*face.record.PoolOfPoints()),
        // A tolerance may be as large as the part.
        m_tolerance(std::min(std::max(face.record.MaxVertexTol(), kRounding),
                             face.record.ChordHeight())) {}

  void Run() {
    for (const QvArrayOfStripes& loop : m_face.record.Loops()) FindPoles(loop);
    if (m_poles.empty()) return;
    for (const QvArrayOfStripes& inner : m_face.record.Inner()) {
      for (const QvPtr<QvStripe>& stripe : inner.Stripes()) JoinInnerPoints(*stripe);
    }
    if (m_joined.empty()) return;
    DlMeshState& mesh = m_face.mesh;
    for (unsigned int v = mesh.FirstVertex(); v != 0; v = mesh.NextVertex(v)) {
      const auto joined = m_joined.find(mesh.Vertex(v).pointIndex);
      if (joined == m_joined.end()) continue;
      mesh.Vertex(v).pointIndex = joined->second;
      mesh.Vertex(v).point3d = m_pool.Point3d(joined->second);
    }
  }

 private:
  static constexpr double kRounding = QvgMath::ZeroTolSqrt();

  // `uv` as points have it.
  bool IsSingular(const QvgVector2d& uv, double tolerance) const {
    const QvgVector2d place(uv.x * m_face.scales.u, uv.y * m_face.scales.v);
    bool isAlongU = false, isSingular = false;
    return !QvFailed(m_face.surface.IsSingularity(m_face.ParametersAt(place), tolerance, isAlongU,
                                                  isSingular)) &&
           isSingular;
  }
  bool AreNear(int a, int b) const {
    return a == b || m_pool.Point3d(a).Distance(m_pool.Point3d(b)) <= m_tolerance;
  }

  // A pole is an edge of its own, which begins at the vertex, or the gap between two edges.
  void FindPoles(const QvArrayOfStripes& loop) {
    for (unsigned int i = 0; i < loop.Size(); ++i) {
      const QvStripe& stripe = *loop.Stripes()[i], &next = *loop.Stripes()[(i + 1) % loop.Size()];
      if (stripe.GetNumberOfPoints() == 0 || next.GetNumberOfPoints() == 0) continue;
      const QvPoint2dTess start = stripe.Points2d()[0], end = stripe.Points2d().end()[-1];
      if (end != next.Points2d()[0] && IsSingular(end, m_tolerance)) {
        AddPole(next.GetRealIndexInPool(0));
      }
      const QvTArray<int>& points = stripe.GetPoint3dIndex();
      const int vertex = points[0];
      // A small circle round a pole is none: its points are the neighbour's, too.
      if (start == end ||
          !std::all_of(points.begin(), points.end(), [&](int p) { return AreNear(p, vertex); }) ||
          !IsSingular((QvgVector2d(start) + end) / 2.0, std::min(m_tolerance, kRounding))) {
        continue;
      }
      AddPole(vertex);
      for (unsigned int k = 1; k + 1 < points.GetSize(); ++k) Join(points[k], vertex);
    }
  }

  void AddPole(int vertex) {
    constexpr std::size_t kMostPoles = 16;  // a damaged outline may have thousands of gaps
    if (m_poles.size() < kMostPoles && FindPole(vertex) == m_poles.end()) m_poles.push_back(vertex);
  }
  std::vector<int>::const_iterator FindPole(int point) const {
    return std::find_if(m_poles.begin(), m_poles.end(),
                        [&](int vertex) { return AreNear(point, vertex); });
  }

  void JoinInnerPoints(const QvStripe& stripe) {
    for (unsigned int i = 0; i < stripe.GetNumberOfPoints(); ++i) {
      const int point = stripe.GetRealIndexInPool(i);
      const auto pole = FindPole(point);
      if (pole != m_poles.end() && IsSingular(stripe.Points2d()[i], m_tolerance)) {
        Join(point, *pole);
      }
    }
  }

  // Most vertices lie on the surface: there is no crack then.
  void Join(int point, int vertex) {
    if (m_pool.Point3d(point).Distance(m_pool.Point3d(vertex)) > kRounding) {
      m_joined.emplace(point, vertex);
    }
  }

  FaceMesh& m_face;
  const QvPoolOfPoints& m_pool;
  const double m_tolerance;
  std::vector<int> m_poles;     // their vertices, as indexes in the pool
  std::map<int, int> m_joined;  // from points to the vertices that they become
};

}  // namespace

void stJoinPoles(FaceMesh& face) { PoleJoiner(face).Run(); }

enum_QvStatus stOutputTriangles(FaceMesh& face, QvTArray<unsigned int>* regions) {
  auto* pool = QvCast<QvNormalizedPoolOfPoints>(face.record.PoolOfPoints().Value());
  const bool withNormals = pool && !(face.record.TessellationType() & face.record.kWithoutNormals);
  const unsigned int firstNormal = pool ? pool->Normals().Size() : 0;
  if (withNormals && pool->Normals().GetDataSize() < pool->Coord().Size()) {
    pool->Normals().Allocate(static_cast<unsigned int>(1.1 * pool->Coord().Size()));
  }

  // The record gets its triangles at the end, so that a failure leaves it as it was.
  DlMeshState& mesh = face.mesh;
  QvTStructArray<QvTriangle> triangles;
  triangles.Allocate(mesh.TriangleCount());
  std::vector<unsigned int> regionOf;
  if (regions) regionOf = stLabelStripeRegions(mesh);
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    const Corners corners(mesh, t);
    if (mesh.IsInfected(t) || corners.IsDegenerate()) continue;
    QvTriangle triangle;
    triangle.SetPointIndices(corners.vertices[0]->pointIndex, corners.vertices[1]->pointIndex,
                             corners.vertices[2]->pointIndex);
    if (withNormals) stSetNormals(face, *pool, corners, triangle);
    triangles.Add(triangle);
    if (regions) regions->Add(regionOf[t.Triangle()]);
  }
  if (triangles.Size() == 0) return kStatusSevere;

  face.record.SingleTriangles().Append(triangles);
  if (!face.record.Sense()) {
    for (unsigned int i = firstNormal; withNormals && i < pool->Normals().Size(); i += 3) {
      pool->ReverseNormal(i);
    }
    face.record.ReverseTriangles();
  }
  return kStatusOk;
}

void stOutputPlaces(const FaceMesh& face, QvTStructArray<QvgVector2d>& places) {
  places.SetSize(static_cast<int>(face.record.PoolOfPoints()->GetNumberOfPoints()));
  const DlMeshState& mesh = face.mesh;
  for (unsigned int v = mesh.FirstVertex(); v != 0; v = mesh.NextVertex(v)) {
    const QvgVector2d& uv = mesh.Point(v);
    places[mesh.Vertex(v).pointIndex / 3] = {uv.x / face.scales.u, uv.y / face.scales.v};
  }
}
