#include "tessellation/brep/FaceTessellation.h"

#include <algorithm>
#include <new>

#include "brep/QvBrepData.h"
#include "foundation/QvBudget.h"
#include "foundation/QvCoarsening.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/IsoLines.h"
#include "tessellation/brep/LoopTessellation.h"
#include "tessellation/brep/SeedDelaunay.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessellateCoEdge.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"

namespace {

// Whether the face is all of a sphere or a torus: its edges are seams, each used twice.
bool IsWholeClosedSurface(const QvFace& face) {
  const unsigned int loops = face.Loops().GetSize();
  const QvgSurface& surface = *face.Surface();
  if (!(surface.IsKindOf(kTypeGeomTorus) && loops == 2) &&
      !(surface.IsKindOf(kTypeGeomSphere) && loops == 1)) {
    return false;
  }
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  face.GetCoEdges(coEdges);
  QvTArray<const QvEdge*> edges;
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) edges.Add(coEdge->Edge().Value());
  std::sort(edges.begin(), edges.end());
  const unsigned int count = edges.GetSize();
  unsigned int paired = 0;
  for (unsigned int i = 1; i < count; ++i) paired += edges[i] == edges[i - 1] ? 2 : 0;
  return paired == count;
}

// A loop round a domain of the surface: four sides, whose corners are shared.  Those that are seams
// with an edge are drawn, each once.
class DomainLoop {
 public:
  DomainLoop(const QvgSurface& surface, const QvgDomain& domain,
             const QvGraphicParameters& settings, bool hasSeamEdges, QvSolidFaceTessData& record)
      : m_surface(surface),
        m_domain(domain),
        m_settings(settings),
        m_hasSeamEdges(hasSeamEdges),
        m_pool(*record.PoolOfPoints()) {}

  enum_QvStatus Make(QvArrayOfStripes& loop) {
    QvgVector2d corners[4];
    QV_RETURN_IF_FAILED(m_domain.GetCorners(corners));
    bool isClosed[2];  // along u and v, as the sides run by turns
    for (const int axis : {0, 1}) {
      isClosed[axis] =
          TessClosedSurface(m_surface, m_domain, /*alongU=*/axis == 0, QvgMath::TolEvalPt());
    }
    for (int side = 0; side < 4; ++side) {
      if (side >= 2 && isClosed[1 - side % 2]) {
        AddOtherSideOfSeam(*loop.Stripes()[side - 2], QvPoint2dTess(corners[side]),
                           /*isAlongU=*/side == 2, loop);
      } else {
        QV_RETURN_IF_FAILED(
            AddSide(corners[side], corners[(side + 1) % 4], side == 3, isClosed[side % 2], loop));
      }
      loop.Stripes()[side]->SetMustBeDrawn(m_hasSeamEdges && side < 2 ? QvStripe::kDrawn
                                                                      : QvStripe::kNotDrawn);
    }
    return kStatusOk;
  }

 private:
  // One that goes all round ends where it began, which rounding may hide.
  enum_QvStatus AddSide(const QvgVector2d& from, const QvgVector2d& to, bool isLast, bool isRing,
                        QvArrayOfStripes& loop) {
    QV_RETURN_IF_FAILED(CurveTesselateIsoUVArrays(m_surface, nullptr, QvPoint2dTess(from),
                                                  QvPoint2dTess(to), m_settings, m_points));
    // Parameters in single precision lie just beside a pole, and lead round it.  It is one point,
    // but the mesher needs the whole line.
    bool isAlongU = false, isPole = false;
    m_surface.IsSingularity((from + to) / 2.0, 1e-8, isAlongU, isPole);
    isPole = isPole && isAlongU == (from.y == to.y);
    const QvPtr<QvStripe> stripe = new QvStripe;
    QvgVector3d last = m_points[0].Point3d();
    if (m_first < 0) m_first = m_last = Add(last);
    m_points[0].AddToStripe(*stripe, m_last);
    const int start = m_last;
    const unsigned int end = m_points.GetSize() - 1;
    for (unsigned int i = 1; i <= end; ++i) {
      const QvgVector3d& point = m_points[i].Point3d();
      if (i == end && isLast) {
        m_last = m_first;
      } else if (i == end && isRing) {
        m_last = start;
      } else if (!isPole && DifferAsFloats(point, last)) {
        m_last = Add(point);
        last = point;
      } else if (!isPole && i < end) {
        continue;
      }
      m_points[i].AddToStripe(*stripe, m_last);
    }
    loop.AddStripe(stripe);
    return kStatusOk;
  }

  // Both sides of a seam have the same points, which rounded parameters would not give them.  The
  // side begins in `corner`.
  void AddOtherSideOfSeam(const QvStripe& opposite, const QvPoint2dTess& corner, bool isAlongU,
                          QvArrayOfStripes& loop) {
    const QvPtr<QvStripe> stripe = new QvStripe;
    for (int i = static_cast<int>(opposite.GetNumberOfPoints()) - 1; i >= 0; --i) {
      const QvPoint2dTess uv = opposite.Points2d()[i];
      stripe->AddPoint(opposite.GetRealIndexInPool(i), {isAlongU ? uv.u : corner.u,
                                                        isAlongU ? corner.v : uv.v});
    }
    m_last = opposite.GetRealIndexInPool(0);
    loop.AddStripe(stripe);
  }

  int Add(const QvgVector3d& point) {
    TessBoundingBoxAddPoint(point);
    return m_pool.Add(point);
  }

  static bool DifferAsFloats(const QvgVector3d& a, const QvgVector3d& b) {
    return !(static_cast<float>(a.x) == static_cast<float>(b.x) &&
             static_cast<float>(a.y) == static_cast<float>(b.y) &&
             static_cast<float>(a.z) == static_cast<float>(b.z));
  }

  const QvgSurface& m_surface;
  const QvgDomain m_domain;
  const QvGraphicParameters& m_settings;
  const bool m_hasSeamEdges;
  QvPoolOfPoints& m_pool;
  QvTStructArray<QvTessellatedPoint> m_points;
  int m_first = -1;  // the indexes of the loop's first point and of the last one made
  int m_last = -1;
};

// Seam edges say that all of the surface is meant.
enum_QvStatus stTessellateWholeDomain(const QvFace& face, const QvGraphicParameters& settings,
                                      bool hasSeamEdges, QvSolidFaceTessData& record) {
  const QvgSurface& surface = *face.Surface();
  const QvgDomain domain = hasSeamEdges ? surface.GetDomain() : face.DomainWithoutOutline();
  QvArrayOfStripes loop;
  QV_RETURN_IF_FAILED(DomainLoop(surface, domain, settings, hasSeamEdges, record).Make(loop));
  record.AddLoop(loop, /*orientation=*/true);
  record.SetIndexOuterLoop(0);
  // On a ring nothing else tells a part from the rest.
  record.OrientationKnown() = !(domain.Diagonal() == surface.GetDomain().Diagonal());
  return kStatusOk;
}

// Whether the surface has a tip or a pole at a point.  `place` lies on the line of the parameter
// plane that belongs to it.
bool IsTip(const QvgSurface& surface, const QvgVector3d& point, double tolerance,
           QvgVector2d& place, bool& alongU) {
  QvTStructArray<QvgVector2d> places;
  bool singular = false;
  if (QvFailed(qvstep_ProjectPoint(surface, point, 1e-8, nullptr, /*seamCrossing=*/true, places))) {
    return false;
  }
  place = places[0];
  return !QvFailed(surface.IsSingularity(place, tolerance, alongU, singular)) && singular;
}

// The same for the only vertex of a loop.
bool IsAtTip(const QvgSurface& surface, const QvLoop& loop, double tolerance, QvgVector2d& place,
             bool& alongU) {
  const QvPtr<QvVertex> vertex = loop.CoEdges()[0]->Start();
  return vertex && IsTip(surface, vertex->Point3d(), tolerance, place, alongU);
}

// Whether nothing tells where the face ends: a closed edge without a curve is no outline, and where
// it is no tip either, a plane would be shown as far as it reaches.
bool IsBoundless(const QvFace& face, double tolerance) {
  const QvgSurface& surface = *face.Surface();
  const auto saysNothing = [&](const QvPtr<QvLoop>& loop) {
    QvgVector2d place;
    bool alongU = false;
    return loop->IsSingleVertexLoop() && !IsAtTip(surface, *loop, tolerance, place, alongU);
  };
  const auto& loops = face.Loops();
  return loops.GetSize() > 0 && std::all_of(loops.begin(), loops.end(), saysNothing) &&
         (surface.IsInfinite() || !surface.IsClosed(/*inU=*/true));
}

// A tip or a pole is a whole line of the parameter plane.  The mesher gets it as a loop, whose two
// points are one in space.
void AddTip(const QvgSurface& surface, const QvgVector3d& point, double tolerance,
            QvSolidFaceTessData& record) {
  QvgVector2d place;
  bool alongU = false;
  if (!IsTip(surface, point, tolerance, place, alongU)) return;
  const QvgInterval range = surface.GetDomain().Range(alongU ? 0 : 1);
  QvgVector2d from = place, to = place;
  from[alongU ? 0 : 1] = range.Min();
  to[alongU ? 0 : 1] = range.Max();
  const QvPtr<QvStripe> stripe = new QvStripe;
  const int index = stripe->AddPoint(point, QvPoint2dTess(from), *record.PoolOfPoints());
  stripe->AddPoint(index, QvPoint2dTess(to));
  QvArrayOfStripes side;
  side.AddStripe(stripe);
  record.AddLoop(side, /*orientation=*/true);
  // On an endless cone only the tip tells how far the face reaches.
  if (auto* const round = QvCast<QvSolidFaceTessDataLClosed>(&record)) {
    round->AddLoopClosedInUV(side, /*isOuter=*/false);
  }
}

// How often the loops go round a closed surface in one direction, with the face to their left.
int TurnsOf(const QvSolidFaceTessData& record, int axis, double period) {
  double turns = 0.0;
  for (unsigned int i = 0; i < record.Loops().GetSize(); ++i) {
    const QvSArray<QvPtr<QvStripe>>& stripes = record.Loops()[i].Stripes();
    QvgVector2d last = stripes[stripes.GetSize() - 1]->Points2d().end()[-1];
    double way = 0.0;
    for (const QvPtr<QvStripe>& stripe : stripes) {
      for (const QvgVector2d uv : stripe->Points2d()) {
        way += std::remainder(uv[axis] - last[axis], period);
        last = uv;
      }
    }
    turns += record.LoopsOrientations()[i] ? way : -way;
  }
  return static_cast<int>(std::lround(turns / period));
}

// Not all files name the tip of a cone.  It belongs to a face whose loops go round the axis more
// often one way than the other, unless they pass it.
bool HasUnnamedTip(const QvFace& face, double tolerance, const QvSolidFaceTessData& record,
                   QvgVector3d& tip) {
  const auto* const cone = QvCast<QvgCone>(face.Surface());
  bool isSwapped = false;
  double height = 0.0;
  if (!cone || !record.IsKindOf(kTypeSolidFaceTessDataLClosed) ||
      QvFailed(cone->GetNullRadiusParameter(isSwapped, height))) {
    return false;
  }
  const int axis = isSwapped ? 1 : 0;
  QvgVector2d place = cone->GetDomain().Min();
  place[1 - axis] = height;
  if (TurnsOf(record, axis, cone->GetDomain().Range(axis).Length()) == 0 ||
      QvFailed(cone->Evaluate(place, 0, QvgMath::TolEvalPt(), /*onExtension=*/true, &tip))) {
    return false;
  }
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  face.GetCoEdges(coEdges);
  return std::none_of(coEdges.begin(), coEdges.end(), [&](const QvPtr<QvCoEdge>& coEdge) {
    return coEdge->Start() && coEdge->Start()->Point3d().Distance(tip) <= tolerance;
  });
}

void AddTips(const QvFace& face, double tolerance, QvSolidFaceTessData& record) {
  QvgVector3d tip;
  if (HasUnnamedTip(face, tolerance, record, tip)) AddTip(*face.Surface(), tip, tolerance, record);
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    if (!loop->IsSingleVertexLoop()) continue;
    const QvPtr<QvVertex> vertex = loop->CoEdges()[0]->Start();
    if (vertex) AddTip(*face.Surface(), vertex->Point3d(), tolerance, record);
  }
}

// Whatever goes wrong costs one face.  Only when the memory is used up, no other could do better.
template <class Step>
enum_QvStatus Guarded(Step step) {
  if (theTessellatedPoints.left == 0 || theEvaluations.left == 0) {
    return QvReported(kStatusSevere);
  }
  try {
    return step();
  } catch (const std::bad_alloc&) {
    throw;
  } catch (...) {
    return QvReported(kStatusException);
  }
}

class BodyTessellation {
 public:
  BodyTessellation(QvBrepData& body, const QvGraphicParameters& settings, QvArrayOfTessData& out)
      : m_body(body), m_given(settings), m_settings(settings), m_out(out) {
    body.GetFaces(m_faces, &m_senses);
  }

  int Run() {
    int failures = 0;
    if (m_settings.TessMode() & QvGraphicParameters::kTessBoundary) {
      if (!CutBoundaries(failures)) return -1;
    } else if (!CutBack()) {
      return -1;
    }
    QvPoolOfPoints& pool = *m_out.PoolOfPoints();
    const auto addToFaces = [&](auto add) {
      ForEachFace(QvCoarsening::kInside, [&](unsigned int i) {
        if (!m_out[i] || !QvFailed(Guarded([&] {
              const QvgSurface* const surface = m_faces[i]->Surface();
              return surface ? add(*surface, m_settings, *m_out[i]) : QvReported(kStatusSevere);
            }))) {
          return;
        }
        m_out.TessData()[i] = nullptr;
        ++failures;
      });
    };
    if (m_settings.TessMode() & QvGraphicParameters::kTessSeeds) {
      addToFaces(SeedDelaunay);
      pool.SetStartIndexIso(pool.Coord().GetSize());
    }
    if (m_settings.TessMode() & QvGraphicParameters::kTessIsoLines) addToFaces(TessellateIsos);
    pool.AdjustSize();
    return failures;
  }

 private:
  QvEdgeTessellationMap& Edges() { return *m_given.GetEdgeTessellationMap(); }

  // False for a body without faces.
  bool CutBoundaries(int& failures) {
    m_out.ReSet();
    m_out.TessData().SetSize(m_faces.GetSize());
    m_out.SetPoolOfPoints(new QvNormalizedPoolOfPoints);
    if (m_faces.GetSize() == 0) return false;
    Edges().NewPoolOfPointsID();
    ForEachFace(QvCoarsening::kLines, [&](unsigned int i) {
      const QvHalfOfBudget points(theTessellatedPoints);  // for loops without end
      if (!QvFailed(Guarded([&] { return CutBoundary(i); }))) return;
      ForgetEdges(*m_faces[i]);
      theTessellatedPoints.Spend(1);  // it may fail again for each of a thousand items
      ++failures;
    });
    m_out.PoolOfPoints()->SetStartIndexNonWire(m_out.PoolOfPoints()->Coord().GetSize());
    return true;
  }

  // Takes away what this run makes anew, and all triangles: the mesher's points came last.  False,
  // with nothing changed, when no earlier run has cut these faces.
  bool CutBack() {
    auto* const pool = QvCast<QvNormalizedPoolOfPoints>(m_out.PoolOfPoints().Value());
    if (!pool || m_faces.GetSize() == 0 || m_out.GetNumberOfTessData() != m_faces.GetSize()) {
      return false;
    }
    const bool keepsSeeds = !(m_settings.TessMode() & QvGraphicParameters::kTessSeeds) &&
                            pool->StartIndexIso() >= 0;
    const int end = keepsSeeds ? pool->StartIndexIso() : pool->StartIndexNonWire();
    if (end < 0 || static_cast<unsigned int>(end) > pool->Coord().GetSize()) return false;
    pool->Coord().SetSize(end);
    pool->Normals().ReSet();
    for (const QvPtr<QvSolidFaceTessData>& record : m_out.TessData()) {
      if (record) record->DropInside(keepsSeeds);
    }
    return true;
  }

  // The box of what a step makes of a face widens the ball round it.
  template <class Step>
  void ForEachFace(QvCoarsening::EStep name, Step step) {
    for (unsigned int i = 0; i < m_faces.GetSize(); ++i) {
      const QvCutting cutting(name, m_faces[i]->Surface());
      m_settings = Coarsened(m_given);
      theTessState.box = {};
      const unsigned int before = m_out.PoolOfPoints()->GetNumberOfPoints();
      {
        const QvHalfOfBudget effort(theSearchEffort), evaluations(theEvaluations);
        step(i);
      }
      theTessellatedPoints.Spend(m_out.PoolOfPoints()->GetNumberOfPoints() - before);
      if (m_out[i]) m_out[i]->GetBSphere().AddBBox(theTessState.box);
    }
  }

  // What made a face fail may have spoilt the edges that it had cut: its neighbours cut them anew.
  void ForgetEdges(const QvFace& face) {
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    face.GetCoEdges(coEdges);
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      if (coEdge->Edge()) Edges().RemoveEntry(coEdge->Edge().Value());
    }
  }

  enum_QvStatus CutBoundary(unsigned int i) {
    QvFace& face = *m_faces[i];
    if (!face.Surface()) return QvReported(kStatusSevere);
    QvPtr<QvSolidFaceTessData> record = new QvSolidFaceTessData(m_out.PoolOfPoints());
    const auto& loops = face.Loops();
    // One that runs round the domain says no more than none.
    const auto hasLoop = [&loops](auto isMeant) {
      return std::any_of(loops.begin(), loops.end(), [&](const QvPtr<QvLoop>& loop) {
        return !loop->IsSingleVertexLoop() && !loop->IsKindOf(kTypeOuterLoop) && isMeant(*loop);
      });
    };
    const bool hasEdges = hasLoop([](const QvLoop&) { return true; });
    const bool hasOutline =
        hasLoop([&](const QvLoop& loop) { return !BoundsNothing(*face.Surface(), loop); });
    if (IsBoundless(face, m_body.GetTolerance())) return QvReported(kStatusSevere);
    if (!hasOutline || IsWholeClosedSurface(face)) {
      QV_RETURN_IF_FAILED(
          stTessellateWholeDomain(face, m_settings, /*hasSeamEdges=*/hasEdges, *record));
    } else {
      QV_RETURN_IF_FAILED(TessellateLoops(face, *m_body.TopoContext(), m_settings, record));
      Complete(face, *record);
    }
    record->SetChordHeight(m_settings.ChordHeight());
    record->SetSense(m_senses[i] != QvSense::kOpposite);
    if (const QvSource* const source = face.Source()) {
      record->SetInitialLineAttr(source->Graphics().InitialLineAttr());
      record->SetBehaviour(source->Graphics().Behaviour());
      record->SetModellerData(source->ModellerData());
    }
    m_out.TessData()[i] = record;
    return kStatusOk;
  }

  void Complete(const QvFace& face, QvSolidFaceTessData& record) const {
    const double tolerance = m_body.GetTolerance();
    record.TopologyTol() = tolerance;
    record.MaxVertexTol() = MaxVertexTolerance(face, tolerance);
    record.OrientationKnown() = face.Loops()[0]->OrientationWithSurface() != QvSense::kUnknown;
    AddTips(face, tolerance, record);
    record.SetTessMaxNbLoops(
        std::max(record.GetTessMaxNbLoops(), record.LoopsClosedInUV().GetSize()));
  }

  QvBrepData& m_body;
  const QvGraphicParameters& m_given;
  QvGraphicParameters m_settings;  // for the present face
  QvArrayOfTessData& m_out;
  QvSArray<QvPtr<QvFace>> m_faces;
  QvTArray<QvSense> m_senses;
};

// A body that states no tolerance shows it: its curves of the parameter plane begin beside their
// vertices.  One that is off by more than `most` is wrong, and tells nothing.
double ShownTolerance(const QvBrepData& body, double most) {
  double shown = 0.0;
  QvSArray<QvPtr<QvFace>> faces;
  body.GetFaces(faces);
  for (const QvPtr<QvFace>& face : faces) {
    QvSArray<QvPtr<QvCoEdge>> coEdges;
    if (face->Surface()) face->GetCoEdges(coEdges);
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      const bool alongEdge = coEdge->OrientationWithLoop() != QvSense::kOpposite;
      const QvPtr<QvVertex> vertex = alongEdge ? coEdge->Start() : coEdge->End();
      QvgVector3d start;
      if (!coEdge->CurveUV() || !vertex ||
          QvFailed(Guarded([&] { return coEdge->EvaluateStart3d(*face->Surface(), start); }))) {
        continue;
      }
      const double beside = start.Distance(vertex->Point3d());
      if (beside <= most) shown = std::max(shown, beside);
    }
  }
  return shown;
}

}  // namespace

void CompleteEdges(QvBrepData& body) {
  QvSArray<QvPtr<QvFace>> faces;
  body.GetFaces(faces);
  for (const QvPtr<QvFace>& face : faces) {
    for (const QvPtr<QvLoop>& loop : face->Loops()) loop->CalculateCoEdgesOrientations();
  }
  body.CalculateAllVertices();
}

TessState PrecisionOf(QvBrepData& body, const QvGraphicParameters& settings) {
  QvTopoContext& context = *body.TopoContext();
  const double unseen = ToleranceOrUsual(0.0, settings);
  // Many files state no tolerance: then no point would ever lie on a seam, and curves that other
  // systems have approximated would miss their vertices.
  if (!(context.GetTolerance() > 0.0)) {
    context.SetTolerance(std::max(unseen, ShownTolerance(body, settings.ChordHeight())));
  }
  const double thickness = ToleranceOrUsual(context.GetSmallestFaceThicknessNoUnit(), settings);
  double granularity = context.GetGranularityNoUnit();
  if (!(granularity > 0.0)) granularity = thickness / 100.0;  // as files have it that tell only one
  // Contexts that state no thickness have 100 times their smallest length, and that may be a whole
  // side of a face.  Points are one within the tolerance, or where nobody could tell them apart.
  const double same = std::max(context.GetTolerance(), unseen);
  TessState state(std::min(thickness, same), granularity, body.FromPrc());
  // In metres a millionth may be a whole step of an edge, and a needle's rim would be one point.
  // Rounding, which must not leave two, stays far below a hundredth of what can be seen.
  state.nearest = std::min(state.nearest, std::max(granularity, unseen / 100.0));
  return state;
}

QvGraphicParameters Coarsened(const QvGraphicParameters& given) {
  QvGraphicParameters settings = given;
  // At a 20th of the size angles decide alone: a circle then has sixteen sides, or eight where even
  // these are too many.
  constexpr double kLeastRatio = 20.0;
  const double most = std::max(given.ChordHeightRatio() / kLeastRatio, 1.0);
  const double factor = std::min(theCoarsening.Factor(), most);
  const double mostAngle = theCoarsening.Factor() > most ? 46.0 : 40.0;
  const double angle = std::min(given.AngleToleranceDeg() * std::sqrt(factor), mostAngle);
  settings.SetChordHeight(given.ChordHeight() * factor);
  settings.SetAngleToleranceDeg(std::max(angle, given.AngleToleranceDeg()));
  return settings;
}

// With a chord height or an angle of 0 no piece would be fine enough.
static QvGraphicParameters stWithPrecision(const QvGraphicParameters& given,
                                           const QvBrepData& body) {
  const QvGraphicParameters usual;
  QvGraphicParameters settings = given;
  if (!(given.AngleToleranceDeg() > 0.0)) settings.SetAngleToleranceDeg(usual.AngleToleranceDeg());
  if (!(given.ChordHeightRatio() > 0.0)) settings.SetChordHeightRatio(usual.ChordHeightRatio());
  if (!(given.ChordHeight() > 0.0)) {
    QvgBoundingBox box;
    body.CalculateBoundingBox(box, /*edgesSuffice=*/true);
    settings.SetBoxAndChordHeight(box);
  }
  return settings;
}

int TessellateFaces(QvBrepData& body, const QvGraphicParameters& given, QvArrayOfTessData& out) {
  // The bodies that come later get it, too.
  if (!given.GetEdgeTessellationMap()) given.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  const QvGraphicParameters settings = stWithPrecision(given, body);
  const QvScopedValue state(theTessState, PrecisionOf(body, settings));
  if (settings.TessMode() & QvGraphicParameters::kTessBoundary) CompleteEdges(body);
  return BodyTessellation(body, settings, out).Run();
}
