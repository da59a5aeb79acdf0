#include "tessellation/brep/ItemTessellation.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "foundation/QvBudget.h"
#include "foundation/QvCoarsening.h"
#include "foundation/QvMessageCatalogue.h"
#include "foundation/QvMessages.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "tessellation/brep/DelaunayMesh.h"
#include "tessellation/brep/FaceSenses.h"
#include "tessellation/brep/FaceTessellation.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvProductTessellation.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/data/QvTessData.h"

// In the model's units, unless it is given.
static enum_QvStatus stFindChordHeight(QvRepresentationItem& item, QvGraphicParameters& settings) {
  if (!settings.BoxMustBeCalculated()) return kStatusOk;
  QvgBoundingBox box;
  QV_RETURN_IF_FAILED(item.GetOrCalculateBoundingBox(box, /*edgesSuffice=*/true));
  settings.SetBoxAndChordHeight(box);
  return kStatusOk;
}

// The tessellator works in the coordinates of the context, in which the chord height is smaller by
// the scale.
static void stEnterContext(QvTopoContext& context, QvGraphicParameters& settings) {
  const double scale = context.GetCurrentScale();
  if (scale != 0.0) settings.SetChordHeight(settings.ChordHeight() / scale);
  if (!context.AreAllCharacteristicSet()) context.SetCharacteristicValuesFromStepSession();
}

// ---- Bodies ------------------------------------------------------------------------------------

static void stReportFailures(int failures, unsigned int faces, QvGraphicParameters& settings) {
  settings.SetTessStatus(QvGraphicParameters::kTessDone);
  if (failures == 0) return;
  if (static_cast<unsigned int>(std::abs(failures)) > faces / 5) {
    qv_io_and_progress.warning(nullptr, vrel_gettxt(L"STEP:101", L"Tessellation failed\n"));
  } else {
    qv_io_and_progress.warning(
        nullptr, vrel_gettxt(L"STEP:102", L"Skip %d faces during tessellation\n"), failures);
    settings.SetTessStatus(QvGraphicParameters::kTessFacesSkipped);
  }
}

// A face whose mesh fails has none; only without memory no other could do better.
static enum_QvStatus stMeshFace(const QvgSurface& surface, QvSolidFaceTessData& record) {
  const QvHalfOfBudget effort(theSearchEffort), evaluations(theEvaluations);
  try {
    return DelaunayMesh(surface, record);
  } catch (const std::bad_alloc&) {
    throw;
  } catch (...) {
    return QvReported(kStatusException);
  }
}

// Surfaces may bulge far out of the box of the edges, from which the chord height follows.  A box
// that came with the file stays the body's own.
static void stKeepBoxOfMesh(QvBrepModel& item, bool isForSettings, QvGraphicParameters& settings) {
  QvgBoundingBox box;
  if (QvFailed(settings.ArrayOfTessData()->EvaluateBox(box, /*matrix=*/nullptr))) return;
  item.BrepData()->SetBoundingBox(QvBody::kGivenBox, box);
  const double scale = item.CurrentScale();
  if (isForSettings) settings.SetBox({box.Min() * scale, box.Max() * scale});
}

// Each walk through the body costs something, even where nothing gets a point: thousands of items may
// show hundreds of thousands of empty shells or loops.
static void stPayForRecords(const QvBrepData& body) {
  constexpr unsigned int kEvaluationsForRecord = 2;
  const auto pay = [](std::uint64_t records) {
    theEvaluations.Spend(kEvaluationsForRecord * records);
  };
  for (const QvPtr<QvConnex>& connex : body.Connexes()) {
    pay(1 + connex->Shells().GetSize());
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      pay(shell->Faces().GetSize());
      for (const QvPtr<QvFace>& face : shell->Faces()) {
        pay(face->Loops().GetSize());
        for (const QvPtr<QvLoop>& loop : face->Loops()) pay(loop->CoEdges().GetSize());
      }
    }
  }
}

namespace {

// Where a context states no tolerance, each body has one that suits its own size.  The next body may
// be far smaller, and share the context.
class StatedTolerance {
 public:
  explicit StatedTolerance(QvTopoContext& context)
      : m_context(context), m_stated(context.GetTolerance()) {}
  ~StatedTolerance() { m_context.SetTolerance(m_stated); }
  StatedTolerance(const StatedTolerance&) = delete;
  StatedTolerance& operator=(const StatedTolerance&) = delete;

 private:
  QvTopoContext& m_context;
  const double m_stated;
};

}  // namespace

// What `given` gets is in the model's units, as who receives it expects.
static enum_QvStatus stTessellateBody(QvBrepModel& item, QvGraphicParameters& given) {
  if (!item.BrepData() || !item.BrepData()->TopoContext()) return kStatusNullPointer;
  if (theEvaluations.left > 0) stPayForRecords(*item.BrepData());
  // None of its faces would have a point, and thousands of items may show this body.
  if (theTessellatedPoints.left == 0 || theEvaluations.left == 0) {
    stReportFailures(/*failures=*/1, /*faces=*/1, given);
    return QvReported(kStatusSevere);
  }
  QvBrepData& body = *item.BrepData();
  const bool hasOwnBox = given.BoxMustBeCalculated();
  QV_RETURN_IF_FAILED(stFindChordHeight(item, given));
  QvGraphicParameters settings = given;
  stEnterContext(*body.TopoContext(), settings);
  // What the tessellator takes for the smallest length: contexts may state a far larger one.
  const double smallest = TessState(0.0, body.TopoContext()->GetGranularityNoUnit()).granularity;
  if (smallest > settings.ChordHeight()) settings.SetChordHeight(10.0 * smallest);

  const StatedTolerance stated(*body.TopoContext());
  QvArrayOfTessData& records = *settings.ArrayOfTessData();
  int failures = TessellateFaces(body, settings, records);
  if (failures < 0) return QvReported(kStatusSevere);
  FaceSenses senses(body, records);

  QvSArray<QvPtr<QvFace>> faces;
  body.GetFaces(faces);
  for (unsigned int i = 0; i < faces.GetSize(); ++i) {
    const QvCutting cutting(QvCoarsening::kTriangles, faces[i]->Surface());
    if (records[i]) {
      records[i]->SetChordHeight(Coarsened(settings).ChordHeight());
      if (QvFailed(stMeshFace(*faces[i]->Surface(), *records[i]))) ++failures;
    }
    // Others pay with their points.
    constexpr unsigned int kEvaluationsInVain = 100;
    if (!records[i] || !records[i]->HasTriangles()) theEvaluations.Spend(kEvaluationsInVain);
  }
  stReportFailures(failures, records.GetNumberOfTessData(), given);
  senses.TurnOutwards();
  stKeepBoxOfMesh(item, hasOwnBox, given);
  if (item.CurrentScale() != 1.0) given.ScalePoolOfPoints(item.CurrentScale());
  records.CalculateBSphere(/*force=*/true);
  return kStatusOk;
}

// ---- Curves ------------------------------------------------------------------------------------

// Empty for a curve that can't be cut.
static QvTStructArray<QvgVector3d> stPointsOf(const QvgCurve& curve, const QvgInterval& interval,
                                              const QvGraphicParameters& settings) {
  QvTStructArray<QvgVector3d> points;
  if (theTessellatedPoints.left == 0) return points;
  if (const auto* const polyLine = QvCast<QvgPolyLine>(&curve)) {
    polyLine->ComputePoints(&interval, points);
    theTessellatedPoints.Spend(points.GetSize());
    return points;
  }
  QvTStructArray<QvTessellatedPoint> cut;
  TessellateCurve(&curve, &interval, settings, cut);
  theTessellatedPoints.Spend(cut.GetSize());
  for (const QvTessellatedPoint& point : cut) points.Add(point.Point3d());
  return points;
}

// Each piece of a chain is a line of its own.
static enum_QvStatus stAddChain(const QvgCompositeCurve& chain, const QvgInterval& interval,
                                const QvGraphicParameters& given, QvWireframeTessData& line) {
  // Its curves are cut before they are moved and scaled.
  QvGraphicParameters settings = given;
  const QvgVector3d& scale = chain.GetTransform().GetScale();
  const double largest = std::max({std::fabs(scale.x), std::fabs(scale.y), std::fabs(scale.z)});
  if (largest > 0.0) settings.SetChordHeight(given.ChordHeight() / largest);
  QvTArray<const QvgCurve*> curves;
  QvTStructArray<QvgInterval> parts;
  QvTArray<bool> senses;
  QV_RETURN_IF_FAILED(chain.GetSubCurves(interval, curves, &parts, &senses));
  QvPoolOfPoints& pool = *line.PoolOfPoints();
  for (unsigned int i = 0; i < curves.GetSize(); ++i) {
    if (i > 0 && parts[i].Length() == 0.0) continue;  // the chain ends where this piece begins
    line.StartStripesIndexes().Add(pool.GetNumberOfPoints());
    QvTStructArray<QvgVector3d> points = stPointsOf(*curves[i], parts[i], settings);
    if (!senses[i]) std::reverse(points.begin(), points.end());
    for (QvgVector3d& point : points) {
      if (chain.HaveTransform()) chain.GetTransform().TransformAnalyticPoint(point, point);
      pool.Add(point);
    }
  }
  return kStatusOk;
}

static enum_QvStatus stTessellateCurveItem(QvCurve& item, QvGraphicParameters& settings) {
  const QvgCurve* const curve = item.GetCurveValue();
  if (!curve || !item.SingleWireBody()->TopoContext()) return QvReported(kStatusSevere);
  QvTopoContext& context = *item.SingleWireBody()->TopoContext();
  QV_RETURN_IF_FAILED(stFindChordHeight(item, settings));
  stEnterContext(context, settings);
  const QvScopedValue state(theTessState, TessState(context.GetSmallestFaceThicknessNoUnit(),
                                                    context.GetGranularityNoUnit()));

  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  const QvPtr<QvWireframeTessData> line = new QvWireframeTessData(pool);
  const QvgInterval interval = item.GetTrimInterval();
  const QvCutting cutting(QvCoarsening::kLines, &item);
  const QvGraphicParameters fineness = Coarsened(settings);
  if (const auto* const chain = QvCast<QvgCompositeCurve>(curve)) {
    QV_RETURN_IF_FAILED(stAddChain(*chain, interval, fineness, *line));
  } else {
    for (const QvgVector3d& point : stPointsOf(*curve, interval, fineness)) pool->Add(point);
  }
  if (pool->GetNumberOfPoints() == 0) return QvReported(kStatusSevere);
  pool->AdjustSize();
  pool->Scale(item.CurrentScale());
  settings.TessData() = line;
  return kStatusOk;
}

// ------------------------------------------------------------------------------------------------

enum_QvStatus TessellateItem(QvRepresentationItem& item, const QvReadGraphicParameters& given) {
  QvGraphicParameters settings = given;  // with results of its own, and the shared map of edges
  settings.ArrayOfTessData() = new QvArrayOfTessData;
  settings.TessData() = nullptr;
  if (auto* const model = QvCast<QvBrepModel>(&item)) {
    QV_RETURN_IF_FAILED(stTessellateBody(*model, settings));
  } else if (auto* const curve = QvCast<QvCurve>(&item)) {
    QV_RETURN_IF_FAILED(stTessellateCurveItem(*curve, settings));
  } else {
    return kStatusSevere;
  }
  if (given.DeliverEachItem()) {
    QvProductTessellation::stCallProcessTessellationFn(&item, settings);
  }
  // Several items may show one curve.  The last one that was read owns its body, and is cut last.
  if (given.KeepGeometryOption() >= kReleaseTessellatedGeometry) {
    auto* const curve = QvCast<QvCurve>(&item);
    QvSingleWireBody* const body = curve ? curve->SingleWireBody() : nullptr;
    if (body && body->GetOwningRepItem() == curve) body->SetWireEdge(nullptr);
  }
  return kStatusOk;
}
