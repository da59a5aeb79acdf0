#include "tessellation/data/QvProductTessellation.h"

#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvRepresentationItem.h"

static int stDefaultProcessTessellationFn(QvRepresentationItem*, const QvGraphicParameters&) {
  return -1;
}

QvProductTessellation::ProcessTessellationFn QvProductTessellation::stm_PFProcessTessellationFn =
    stDefaultProcessTessellationFn;

void QvProductTessellation::stSetProcessTessellationFn(ProcessTessellationFn function) {
  stm_PFProcessTessellationFn = function ? function : stDefaultProcessTessellationFn;
}

int QvProductTessellation::stCallProcessTessellationFn(QvRepresentationItem* item,
                                                       const QvGraphicParameters& parameters) {
  return stm_PFProcessTessellationFn(item, parameters);
}

int QvProductTessellation::Populate(const QvPartDefinition& part) {
  for (const QvPtr<QvRepresentationItem>& item : part.RepresentationItems()) {
    if (item) item->PopulateProductTessellation(/*force=*/false, *this);
  }
  return 0;
}
