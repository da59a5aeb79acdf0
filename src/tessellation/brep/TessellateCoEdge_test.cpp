/*
 * Cuts every loop of a set of sample bodies into points and checks the points against the
 * surfaces, against each other and against the area that the UV curves enclose. A body is read
 * anew for each variant, and one cutter then goes through its faces in order. The settings with
 * their edge map, the point pool and the set of edges already met last for the whole body, because
 * the second face at an edge has to find what the first one stored. Within a loop the last place
 * of one coedge is the guess for the next. Two smaller tests check the tolerance in the parameter
 * plane and the trimming at vertices with numbers worked out by hand.
 */
#include "tessellation/brep/TessellateCoEdge.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "brep/QvBrepData.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvPartDefinition.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/ModelReader.h"

namespace {

struct Variant {
  const char* name;
  // The same file is read either way; this only sets the flag in the tessellation state and the
  // gap within which a surface counts as closed.
  bool fromPrc;
  bool seamTreatment;
  bool withoutUVCurves;
  // Sets thickness, granularity and the loop's tolerance to 0, while CheckPlaces goes on measuring
  // with the tolerance of the context.
  bool withoutTolerances;
};
const Variant kVariants[] = {
    {"as stored", false, true, false, false},
    {"points stay on the side where the loop arrives", false, false, false, false},
    {"without UV curves", false, true, true, false},
    {"from the compact encoding", true, true, false, false},
    {"from the compact encoding, without UV curves", true, true, true, false},
    {"in a context without tolerances", false, true, false, true},
    {"the same without UV curves", false, true, true, true},
};

// Twice the area that a loop encloses in the parameter plane.
double TwiceArea(const std::vector<QvgVector2d>& loop) {
  // The sum keeps its sign: the unit square gives 2 when run through counterclockwise and -2
  // clockwise. The modulo closes the loop from the last point to the first, and a point that
  // repeats the one before it adds nothing, so coedges may share their ends.
  double area = 0;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const QvgVector2d &a = loop[i], &b = loop[(i + 1) % loop.size()];
    area += a.x * b.y - b.x * a.y;
  }
  return area;
}

// The same by the UV curves that the file has; 0 when one is missing.
double TwiceAreaOfUVCurves(const QvLoop& loop) {
  std::vector<QvgVector2d> outline;
  for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
    const QvgBSplineCurve* const curve = coEdge->CurveUV();
    // A 0 also makes Cut leave out its comparison of areas, since it would have nothing to divide
    // by.
    if (!curve) return 0;
    const bool forward = coEdge->OrientationUVWithLoop() == QvSense::kSame;
    for (int i = 0; i <= 200; ++i) {
      // A curve that runs against the loop is sampled from its end, so that the outline goes on
      // where the coedge before it stopped.
      const double part = (forward ? i : 200 - i) / 200.0;
      QvgVector3d uv;
      curve->EvaluatePoint(curve->GetInterval().ParameterAt(part), 0, false, uv);
      outline.push_back({uv.x, uv.y});
    }
  }
  return TwiceArea(outline);
}

// Cuts all loops of a body, face by face, and checks every point.
class BodyCutter {
 public:
  BodyCutter(const QvBrepData& body, const Variant& variant, double chordHeight)
      : m_body(body), m_variant(variant), m_context(*body.TopoContext()) {
    m_settings.SetChordHeight(chordHeight);
    // Together with the map below, which lives as long as the cutter, this lets a face take over
    // the points that an earlier one stored for a shared edge.
    m_settings.SetForceSameEdgeTessellation(true);
    m_settings.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  }

  void Run() {
    const bool none = m_variant.withoutTolerances;
    const double thickness = none ? 0 : m_context.GetSmallestFaceThicknessNoUnit();
    const double granularity = none ? 0 : m_context.GetGranularityNoUnit();
    // Has to be in place before the first Cut, which asks for the current granularity, and to stay
    // until the last one.
    const QvScopedValue state(theTessState, TessState(thickness, granularity, m_variant.fromPrc));
    for (unsigned int i = 0; i < m_body.FaceCount(); ++i) {
      SCOPED_TRACE("face " + std::to_string(i));
      for (const QvPtr<QvLoop>& loop : m_body.GetFace(i)->Loops()) Cut(*m_body.GetFace(i), *loop);
    }
  }

 private:
  void Cut(const QvFace& face, const QvLoop& loop) {
    const QvgDomain domain = face.GetUVDomain();
    CoEdgeCutting how{loop, m_settings, domain};
    how.tolerance = m_variant.withoutTolerances ? 0 : m_context.GetTolerance();
    const double gap = m_variant.fromPrc ? how.tolerance : TessCurrentGranularity();
    how.closedU = TessClosedSurface(*face.Surface(), domain, /*alongU=*/true, gap);
    how.closedV = TessClosedSurface(*face.Surface(), domain, /*alongU=*/false, gap);
    how.seamTreatment = m_variant.seamTreatment;

    // Must come before the loop below, which may take the UV curves away.
    const double area = TwiceAreaOfUVCurves(loop);
    std::vector<QvgVector2d> outline;
    for (const QvPtr<QvCoEdge>& coEdge : loop.CoEdges()) {
      // A pole without any curve has its place only where the surface closes.
      const bool hasPlace = coEdge->Curve3d() || how.closedU || how.closedV;
      if (m_variant.withoutUVCurves && hasPlace) coEdge->SetCurveUV(nullptr);
      // Points into the outline, so it holds only until the next push_back; it is taken anew for
      // each coedge.
      const QvgVector2d* const guess = outline.empty() ? nullptr : &outline.back();
      // A failed assertion leaves only this function: the rest of the loop is skipped, and Run
      // goes on with the next one.
      ASSERT_EQ(kStatusOk, GetTessellationForCoEdge(how, *coEdge, guess, m_cut));
      ASSERT_GE(m_cut.points.GetSize(), 2u);
      CheckPlaces(how, *coEdge);
      AddToPool(how, *coEdge);
      for (const QvTessellatedPoint& point : m_cut.points) outline.push_back(point.Point2d());
    }
    // With an edge on the wrong side of a seam the loop would enclose nothing.  One that runs round
    // the surface encloses nothing anyway.  A pole is a whole line of places, of which an edge may
    // end at any: an eighth of a ball that is cut into 8 x 8 loses half of one cell in 8.
    if (std::fabs(area) > 1e-6) {
      // The quotient has a sign, so a loop that comes out the wrong way round gives about -1 and
      // fails. The ball's loss of half a cell in 8 is 1/16, or 0.0625, which 0.07 just lets
      // through.
      EXPECT_NEAR(1, TwiceArea(outline) / area, 0.07);
    }
  }

  void CheckPlaces(const CoEdgeCutting& how, const QvCoEdge& coEdge) {
    // An edge may be less exact than the context says, and then its own tolerance counts.
    const double tolerance = std::max(m_context.GetTolerance(), coEdge.GetTolerance());
    const QvgVector2d size = how.domain.Diagonal();
    QvgVector2d before = m_cut.points[0].Point2d();
    for (const QvTessellatedPoint& point : m_cut.points) {
      const QvgVector2d uv = point.Point2d();
      SCOPED_TRACE(std::to_string(uv.x) + ", " + std::to_string(uv.y));
      QvgVector3d onSurface;
      ASSERT_EQ(kStatusOk, how.loop.Surface()->EvaluatePoint(uv, onSurface));
      EXPECT_LE(onSurface.Distance(point.Point3d()), tolerance);
      EXPECT_EQ(static_cast<float>(uv.x), uv.x) << "seams are found by exact comparison";
      if (coEdge.Curve3d()) {  // a pole is a whole line there
        // Neighbouring points half a domain apart have changed sides at the seam. On a domain 6.28
        // wide, a step from 0.1 to 6.2 fails, as 6.1 is more than 3.14.
        EXPECT_FALSE(how.closedU && std::fabs(uv.x - before.x) >= size.x / 2);
        EXPECT_FALSE(how.closedV && std::fabs(uv.y - before.y) >= size.y / 2);
      }
      before = uv;
    }
  }

  void AddToPool(const CoEdgeCutting& how, const QvCoEdge& coEdge) {
    const unsigned int before = m_pool->GetNumberOfPoints();
    const QvPtr<QvStripe> stripe = new QvStripe;
    // Has to come before StoreCoEdgePoints, because the points get their indexes in the pool here.
    for (QvTessellatedPoint& point : m_cut.points) point.AddToStripe(*stripe, *m_pool);
    if (coEdge.Curve3d()) {
      // A count of its own, independent of the settings' map, so that it can tell whether `store`
      // is right.
      const bool isFirst = m_edges.insert(coEdge.Edge()).second;
      EXPECT_EQ(isFirst, m_cut.store);
      EXPECT_EQ(isFirst, m_pool->GetNumberOfPoints() > before) << "the second face adds no point";
    }
    if (m_cut.store) StoreCoEdgePoints(how, coEdge, m_cut, stripe);
  }

  const QvBrepData& m_body;
  const Variant& m_variant;
  const QvTopoContext& m_context;
  QvGraphicParameters m_settings;
  // One pool for all faces; with one for each, the second face at an edge would have to add its
  // points again.
  const QvPtr<QvPoolOfPoints> m_pool = new QvPoolOfPoints;
  CoEdgePoints m_cut;
  std::set<const QvEdge*> m_edges;
};

class ExactEdges : public testing::TestWithParam<const char*> {};

TEST_P(ExactEdges, FindTheirPlacesOnBothFaces) {
  const BodyTruths truths(GetParam());
  for (const Variant& variant : kVariants) {
    SCOPED_TRACE(variant.name);
    // Read again for each variant, because the cutter removes UV curves from the model itself.
    ModelReader read(truths.File());
    ASSERT_TRUE(read.isRead);
    const auto& part = read.helper.GetHelperAtIndex(0)->PartDefinitions()[0].ProductOccurence();
    const QvRepresentationItem* const item = part->PartData()->RepresentationItems()[0];
    const auto* const model = QvCast<QvBrepModel>(item);
    ASSERT_TRUE(model && model->BrepData());
    // The box is divided by the model's scale to get a length in the units of its B-rep, so the
    // chord height stays the same share of the part: a diagonal of 100 at scale 10 gives 10, and a
    // height of 0.005.
    const double size = truths.bodies[0].box.Diagonal().length() / model->CurrentScale();
    BodyCutter(*model->BrepData(), variant, size / 2000).Run();
  }
}

INSTANTIATE_TEST_SUITE_P(, ExactEdges,
                         testing::Values("box", "cylinder", "cone", "cone-apex", "sphere", "torus",
                                         "rounded-box", "rounded-bracket", "sphere-cut",
                                         "revolution", "extrusion", "extrusion-closed", "degrees",
                                         "swapped", "bare", "bare-cut", "rings-bracket",
                                         "over-the-seam", "scaled-context"),
                         [](const auto& info) {
                           std::string name = info.param;
                           // GoogleTest allows no dashes in the names of tests.
                           std::replace(name.begin(), name.end(), '-', '_');
                           return name;
                         });

}  // namespace

// At 60 degrees a step along u is half as long as one along v.
TEST(EvaluateTolUVWithTol3d, KnowsEachDirection) {
  QvPtr<QvgSphere> sphere;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 10.0, QvOut(sphere)));
  const double v = QvgMath::Pi() / 3.0;
  const QvgDomain face(QvgVector2d(0, v), QvgVector2d(1, v + 0.5));
  QvgVector2d tolUV;
  // A radian along u is 10 * cos 60° = 5 long and one along v is 10, so 1e-3 becomes 2e-4 and
  // 1e-4, and the result is their mean. These numbers belong to the lower bound of v; nearer to
  // the pole the one for u would be larger.
  EXPECT_NEAR(1.5e-4, EvaluateTolUVWithTol3d(*sphere, 1e-3, face, false, false, tolUV), 1e-12);
  EXPECT_NEAR(2e-4, tolUV.x, 1e-12);
  EXPECT_NEAR(1e-4, tolUV.y, 1e-12);
  // With the first flag set, both directions get the one value that is returned.
  const double both = EvaluateTolUVWithTol3d(*sphere, 1e-3, face, true, false, tolUV);
  EXPECT_EQ(QvgVector2d(both, both), tolUV);
}

// A UV curve that leaves its surface close to a vertex has several points there.
TEST(FitToVertices, LeavesOnePointAtEach) {
  const QvPtr<QvVertex> start = new QvUniqueVertex({0, 0, 0}, 0);
  const QvPtr<QvVertex> end = new QvUniqueVertex({10, 0, 0}, 0);
  const QvPtr<QvCoEdge> coEdge = new QvCoEdge;
  coEdge->SetEdge(new QvEdge(start, end, nullptr, QvgInterval(), 0));
  const QvPtr<QvLoop> loop = new QvLoop;
  const QvgDomain domain;
  QvGraphicParameters settings;
  settings.SetChordHeight(0.01);
  CoEdgeCutting how{*loop, settings, domain};
  how.tolerance = 0.001;

  // What lies nearer than 0.001 to a vertex goes, such as 9.9996, which is 0.0004 away. In the
  // last case the nearest point is 0.001 away, and all of them stay.
  const struct {
    std::vector<double> cut, left;
  } kCases[] = {
      {{0, 5, 9.9996, 10}, {0, 5, 10}},
      {{0, 0.0003, 0.0004, 5, 9.9995, 9.9996, 10}, {0, 5, 10}},
      {{0, 0.0004, 0.0005, 10}, {0, 10}},
      {{0, 0.001, 0.002, 0.004, 0.008, 5, 10}, {0, 0.001, 0.002, 0.004, 0.008, 5, 10}},  // finely
  };
  for (const auto& [cut, left] : kCases) {
    SCOPED_TRACE(testing::PrintToString(cut));
    QvTStructArray<QvTessellatedPoint> points;
    for (const double x : cut) points.Add(QvTessellatedPoint(x, {x, 0, 0}));
    FitToVertices(how, *coEdge, /*alongEdge=*/true, points);
    std::vector<double> found;
    for (const QvTessellatedPoint& point : points) found.push_back(point.Point3d().x);
    // Compared exactly: the points that stay must not have moved, and the ends must be the
    // vertices themselves.
    EXPECT_EQ(left, found);
  }
}
