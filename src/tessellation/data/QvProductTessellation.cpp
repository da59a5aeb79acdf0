#include "tessellation/data/QvProductTessellation.h"

#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvRepresentationItem.h"

static enum_QvStatus stDefaultProcessTessellationFn(QvRepresentationItem*,
                                                    const QvGraphicParameters&) {
  return kStatusSevere;
}

QvProductTessellation::ProcessTessellationFn QvProductTessellation::stm_PFProcessTessellationFn =
    stDefaultProcessTessellationFn;

void QvProductTessellation::stSetProcessTessellationFn(ProcessTessellationFn function) {
  stm_PFProcessTessellationFn = function ? function : stDefaultProcessTessellationFn;
}

enum_QvStatus QvProductTessellation::stCallProcessTessellationFn(
    QvRepresentationItem* item, const QvGraphicParameters& parameters) {
  return stm_PFProcessTessellationFn(item, parameters);
}

enum_QvStatus QvProductTessellation::Populate(const QvPartDefinition& part) {
  for (const QvPtr<QvRepresentationItem>& item : part.RepresentationItems()) {
    if (item) item->PopulateProductTessellation(/*force=*/false, *this);
  }
  return kStatusOk;
}
