#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "brep/QvBrepData.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"

namespace {

// From this size on a box is one of a curve without an end.
constexpr double kEndless = 1e8;

// How well points of a surface of that kind can be had: of the faces at an edge, the best one is
// asked.
int RankForEvaluation(unsigned int type) {
  switch (type) {
    case kTypeGeomBSplineSurface: return 10;
    case kTypeGeomOffsetSurface: return 50;
    case kTypeGeomBlendXt: return 100;
    default: return 1;
  }
}

class BodyBox {
 public:
  explicit BodyBox(const QvBrepData& body) { body.GetFaces(m_faces); }

  QvgBoundingBox OfEdges() {
    for (const QvPtr<QvFace>& face : m_faces) {
      for (const QvPtr<QvLoop>& loop : face->Loops()) {
        for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
          if (face->Surface() && coEdge->Edge()) AddEdge(*coEdge, face->Surface()->GetType());
        }
      }
    }
    for (const auto& [edge, choice] : m_edges) {
      if (choice.coEdge) AddSamples(*choice.coEdge);
    }
    return m_box;
  }

  const QvgBoundingBox& Box() const { return m_box; }

  // The edges of a ball may be those of a tiny dimple alone.  Then the faces count that are all of
  // their surface but for some holes; others may be small pieces of huge surfaces.
  void AddWholeSurfaces() {
    constexpr double kFarLarger = 10.0;
    const double size = m_box.Diagonal().length();
    for (const QvPtr<QvFace>& face : m_faces) {
      const QvgSurface* const surface = face->Surface();
      QvgBoundingBox box;
      if (!surface || surface->IsInfinite() || surface->GoesOnForEver() ||
          QvFailed(surface->GetAABox(face->GetUVDomain(), box)) ||
          !(box.Diagonal().length() > kFarLarger * size)) {
        continue;
      }
      const auto& loops = face->Loops();
      const bool hasHolesAlone =
          std::all_of(loops.begin(), loops.end(),
                      [&](const QvPtr<QvLoop>& loop) { return IsHole(*loop, *surface); });
      if (hasHolesAlone) m_box.Union(box);
    }
  }

  // What a surface bulges out beyond the edges.  Cones and cylinders don't, as long as they have
  // edges at both ends.
  QvgBoundingBox WithSurfaces(bool trustEdges) {
    for (const QvPtr<QvFace>& face : m_faces) {
      const QvgSurface* const surface = face->Surface();
      if (!surface || surface->IsInfinite()) continue;
      QvgBoundingBox box;
      if (const auto* const spline = QvCast<QvgBSplineSurface>(surface)) {
        if (trustEdges && (spline->GetDegree(true) == 1 || spline->GetDegree(false) == 1)) {
          continue;
        }
        AddPoles(*spline, box);
      } else if (trustEdges && (surface->IsKindOf(kTypeGeomCone) ||
                                surface->IsKindOf(kTypeGeomCylinder))) {
        continue;
      } else if (QvFailed(surface->GetAABox(
                     trustEdges ? face->GetUVDomain() : surface->GetDomain(), box))) {
        continue;
      }
      m_box.Union(box);
    }
    return m_box;
  }

 private:
  // Whether a loop that is small for its surface runs clockwise, with the face to its left.
  static bool IsHole(const QvLoop& loop, const QvgSurface& surface) {
    if (loop.IsSingleVertexLoop()) return true;  // it takes nothing away
    constexpr int kSamples = 8;
    std::vector<QvgVector3d> points;
    QvgVector3d middle;
    for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
      const QvPtr<QvgCurve> curve = coEdge->Curve3d();
      if (!curve) return false;
      const QvgInterval interval = coEdge->Edge()->GetInterval();
      for (int i = 0; i < kSamples; ++i) {
        const double way = double(i) / kSamples;
        const bool isForward = coEdge->OrientationWithLoop() != QvSense::kOpposite;
        QvgVector3d point;
        curve->EvaluatePoint(interval.ParameterAt(isForward ? way : 1.0 - way),
                             QvgMath::TolEvalPt(), /*onExtension=*/false, point);
        points.push_back(point);
        middle += point;
      }
    }
    if (points.empty() || loop.OrientationWithSurface() == QvSense::kUnknown) return false;
    middle = middle * (1.0 / points.size());
    QvgVector3d area, normal;
    for (std::size_t i = 0; i < points.size(); ++i) {
      area += (points[i] - middle) * (points[(i + 1) % points.size()] - middle);
    }
    QvTStructArray<QvgProjPtOnSurf> feet;
    if (QvFailed(surface.ProjectPoint(middle, /*nearestOnly=*/true, nullptr, QvgMath::TolEvalPt(),
                                      /*onExtension=*/false, feet)) ||
        feet.GetSize() == 0 ||
        QvFailed(surface.EvaluateNormal(feet[0].uv, QvgMath::TolEvalPt(), /*onExtension=*/false,
                                        normal))) {
      return false;
    }
    return (area.dot(normal) < 0.0) == (loop.OrientationWithSurface() == QvSense::kSame);
  }

  void AddEdge(const QvCoEdge& coEdge, unsigned int surfaceType) {
    const QvEdge& edge = *coEdge.Edge();
    const auto [seen, isNew] = m_edges.try_emplace(&edge);
    Choice& choice = seen->second;
    if (isNew) {
      AddVertex(edge.Start().Value());
      AddVertex(edge.End().Value());
      if (AddCurve(edge)) return;
    } else if (!choice.coEdge || choice.rank >= RankForEvaluation(surfaceType)) {
      return;
    }
    choice = {&coEdge, RankForEvaluation(surfaceType)};
  }

  static void AddPoles(const QvgBSplineSurface& spline, QvgBoundingBox& box) {
    QvTStructArray<QvgVector3d> poles;
    spline.GetCtrlPt(poles);
    for (const QvgVector3d& pole : poles) box.Set(pole, /*extend=*/true);
  }

  void AddVertex(const QvVertex* vertex) {
    if (vertex && m_vertices.insert(vertex).second) m_box.Set(vertex->Point3d(), /*extend=*/true);
  }

  bool AddCurve(const QvEdge& edge) {
    QvgBoundingBox box;
    const QvgCurve* const curve = edge.Curve();
    if (!curve || curve->IsKindOf(kTypeGeomSatCrvOnSurf) ||
        QvFailed(curve->GetAABox(edge.GetInterval(), box))) {
      return false;
    }
    for (int axis = 0; axis < 3; ++axis) {
      if (!(std::fabs(box.Min()[axis]) < kEndless && std::fabs(box.Max()[axis]) < kEndless)) {
        return false;
      }
    }
    m_box.Union(box);
    return true;
  }

  // Some points on the way of an edge that has no curve in space.
  void AddSamples(const QvCoEdge& coEdge) {
    const QvgBSplineCurve* const curve = coEdge.CurveUV();
    const QvgSurface* const surface = coEdge.GetOwningLoop()->Surface();
    if (coEdge.Curve3d() || !curve || !surface) return;
    const bool hasEnds = coEdge.Start() && coEdge.End();
    for (int k = hasEnds ? 1 : 0; k <= (hasEnds ? 2 : 3); ++k) {
      QvgVector3d uv, point;
      if (!QvFailed(curve->EvaluatePoint(curve->GetInterval().ParameterAt(k / 5.0),
                                         QvgMath::TolEvalPt(), /*onExtension=*/false, uv)) &&
          !QvFailed(surface->EvaluatePoint({uv.x, uv.y}, point))) {
        m_box.Set(point, /*extend=*/true);
      }
    }
  }

  QvSArray<QvPtr<QvFace>> m_faces;
  QvgBoundingBox m_box;
  // The coedge whose surface tells of an edge; null when the edge's own curve has told all.
  struct Choice {
    const QvCoEdge* coEdge = nullptr;
    int rank = 0;
  };
  std::unordered_map<const QvEdge*, Choice> m_edges;
  std::unordered_set<const QvVertex*> m_vertices;
};

}  // namespace

void QvBrepData::CalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) const {
  BodyBox body(*this);
  box = body.OfEdges();
  if (edgesSuffice && box.IsValid()) {
    body.AddWholeSurfaces();
    box = body.Box();
    return;
  }
  box = body.WithSurfaces(/*trustEdges=*/true);
  if (box.IsValid() && box.Diagonal().length() > QvgMath::ZeroTol()) return;
  box = body.WithSurfaces(/*trustEdges=*/false);
}

void QvBrepData::GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) {
  if (HaveABoundingBox()) {
    box = StoredBoundingBox();
  } else {
    CalculateBoundingBox(box, edgesSuffice);
    SetBoundingBox(kCalculatedBox, box);
  }
}

enum_QvStatus QvBrepData::GetBoundingBox(BoxKind wanted, QvgBoundingBox& box) {
  if (m_boxKind != kFileBox) {
    if (wanted == kFileBox) return kStatusNoBox;
    if (wanted == kGivenBox && m_boxKind != kGivenBox) return kStatusSevere;
  }
  GetOrCalculateBoundingBox(box, /*edgesSuffice=*/false);
  return kStatusOk;
}
