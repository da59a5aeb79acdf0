#include "plugin/QvNuvoGlobalHelper.h"

#include "geometry/core/QvgAdditionalData.h"
#include "plugin/SceneNodes.h"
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

void QvNuvoGlobalHelper::CheckAndUpdateCompressGeometry(const QvRepresentationItem& item,
                                                        unsigned int& style, double& tolerance) {
  const bool isCurve = item.IsKindOf(kTypeCurve);
  if (item.IsKindOf(kTypePlane) || !(isCurve || item.IsKindOf(kTypeBrepModel))) return;
  style |= kNodeHasStatistics;
  const QvPtr<QvgAdditionalData> record =
      item.FindAdditionalData(QvContextSerializationHelper::kGeometrySummary);
  const auto* summary = QvCast<QvgAdditionalDataBaseTypes>(record);
  if (!summary) return;

  style |= kNodeGeometry;
  const QvTArray<double>& tolerances = summary->dValues();
  const bool isCompressed = tolerances.GetSize() == 1 && tolerances[0] != 0;
  if (isCompressed) {
    style |= kNodeGeometryCompressed;
    if (!isCurve) tolerance = tolerances[0];
    ++compressedGeometries;
  }
  // Curves are counted as the one or the other, bodies as both.
  if (!isCurve || !isCompressed) ++compressibleGeometries;
}
