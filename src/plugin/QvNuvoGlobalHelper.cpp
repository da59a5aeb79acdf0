/*
 * Sorts the stored tessellation and the exact geometry of an item into style bits and running
 * counts. Both functions add bits to `style` without clearing those it has, so they can work on
 * the same value one after the other.
 */
#include "plugin/QvNuvoGlobalHelper.h"

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "geometry/core/QvgAdditionalData.h"
#include "plugin/SceneNodes.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvContextSerializationHelper.h"
#include "tessellation/data/QvBaseTessData.h"

void QvNuvoGlobalHelper::CheckAndUpdateCompressTessellation(const QvBaseTessData& tessellation,
                                                            unsigned int& style) {
  ++tessellations;
  style |= kNodeHasStatistics | kNodeTessellation;
  if (tessellation.TessIsCalculated()) style |= kNodeTessellationComputed;
  if (tessellation.TessIsPrc()) {
    style |= kNodeTessellationCompressed;
    ++highlyCompressedTessellations;
  }
}

static const QvBody* BodyOf(const QvRepresentationItem& item) {
  if (const auto* model = QvCast<QvBrepModel>(&item)) return model->BrepData();
  const auto* curve = QvCast<QvCurve>(&item);
  return curve ? curve->SingleWireBody() : nullptr;
}

void QvNuvoGlobalHelper::CheckAndUpdateCompressGeometry(const QvRepresentationItem& item,
                                                        unsigned int& style, double& tolerance) {
  const bool isCurve = item.IsKindOf(kTypeCurve);
  if (item.IsKindOf(kTypePlane) || !(isCurve || item.IsKindOf(kTypeBrepModel))) return;
  // Set before any geometry is looked for, so an item with neither summary nor body gets this bit
  // without kNodeGeometry.
  style |= kNodeHasStatistics;
  const QvPtr<QvgAdditionalData> record =
      item.FindAdditionalData(QvContextSerializationHelper::kGeometrySummary);
  const auto* summary = QvCast<QvgAdditionalDataBaseTypes>(record);
  const QvBody* const body = BodyOf(item);
  if (!summary && !body) return;

  style |= kNodeGeometry;
  double stored = 0.0;  // the tolerance of a compressed one
  if (summary) {
    // A summary goes before the body. If it holds any number of values but one, or a single 0, the
    // geometry counts as not compressed.
    if (summary->dValues().GetSize() == 1) stored = summary->dValues()[0];
  } else if (body->IsCompact()) {
    // A tolerance of 0.001 at a scale of 1000 gives 1.0.
    stored = body->GetCurrentScale() * body->GetTolerance();
  }
  const bool isCompressed = summary ? stored != 0.0 : body->IsCompact();
  if (isCompressed) {
    style |= kNodeGeometryCompressed;
    // For a curve the caller's tolerance stays as it was.
    if (!isCurve) tolerance = stored;
    ++compressedGeometries;
  }
  // Curves are counted as the one or the other, bodies as both.
  if (!isCurve || !isCompressed) ++compressibleGeometries;
}
