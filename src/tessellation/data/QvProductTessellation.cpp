/*
 * Runs the cutting of exact geometry into triangles and lines, item by item, through two functions
 * that can be set from outside. Each run works with a fresh map of edges and first counts how
 * often its items use each topology context. After each item the counts go down, and a context
 * that neither this run nor an announced one still needs may lose its geometry. Announce has to
 * come before the first Populate when parts share contexts, or the first run could release what a
 * later one needs.
 */
#include "tessellation/data/QvProductTessellation.h"

#include <new>

#include "brep/QvBrepData.h"
#include "foundation/QvCoarsening.h"
#include "foundation/QvScopedValue.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvSet.h"
#include "prc/model/QvStepSession.h"
#include "tessellation/data/QvEdgeTessellationMap.h"

// Stands in while no function is set, so the pointer is not null and callers need no check of
// their own.
static enum_QvStatus stNoTessellateItemFn(QvRepresentationItem&, const QvReadGraphicParameters&) {
  return kStatusSevere;
}

static enum_QvStatus stDefaultProcessTessellationFn(QvRepresentationItem*,
                                                    const QvGraphicParameters&) {
  return kStatusSevere;
}

QvProductTessellation::TessellateItemFn QvProductTessellation::stm_PFTessellateItemFn =
    stNoTessellateItemFn;
QvProductTessellation::ProcessTessellationFn QvProductTessellation::stm_PFProcessTessellationFn =
    stDefaultProcessTessellationFn;

void QvProductTessellation::stSetTessellateItemFn(TessellateItemFn function) {
  stm_PFTessellateItemFn = function ? function : stNoTessellateItemFn;
}

void QvProductTessellation::stSetProcessTessellationFn(ProcessTessellationFn function) {
  stm_PFProcessTessellationFn = function ? function : stDefaultProcessTessellationFn;
}

enum_QvStatus QvProductTessellation::stCallProcessTessellationFn(
    QvRepresentationItem* item, const QvGraphicParameters& parameters) {
  return stm_PFProcessTessellationFn(item, parameters);
}

// The context of each exact body that the item shows; one comes as often as the item has bodies
// in it.
static QvSArray<QvPtr<QvTopoContext>> stContextsOf(const QvRepresentationItem& item) {
  // Repeated contexts are kept on purpose. Announce, CountUses and ReleaseAfter all walk this
  // list, so an item with two bodies in one context adds 2 and later takes off 2.
  QvTArray<const QvBrepModel*> models;
  item.RootBrepModel(models);
  QvSArray<QvPtr<QvTopoContext>> contexts;
  for (const QvBrepModel* const model : models) {
    if (model->BrepData() && model->BrepData()->TopoContext()) {
      contexts.Add(model->BrepData()->TopoContext());
    }
  }
  return contexts;
}

// Each face and curve that is going to be cut.  Thousands of items may show one body, so what holds
// faces counts as well: it may hold none.
static void stAnnounceShapes(const QvRepresentationItem& item) {
  if (const auto* const set = QvCast<QvSet>(&item)) {
    for (const auto& member : set->RepresentationItems()) stAnnounceShapes(*member);
  }
  // What already has a tessellation is not announced, and neither are its faces.
  if (item.BaseTessData()) return;
  if (QvCast<QvCurve>(&item)) theCoarsening.Announce(&item);
  const auto* const model = QvCast<QvBrepModel>(&item);
  if (!model || !model->BrepData()) return;
  for (const QvPtr<QvConnex>& connex : model->BrepData()->Connexes()) {
    // A false answer here or further down ends the walk over the whole model, not just over the
    // current shell.
    if (!theCoarsening.Announce(connex)) return;
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      if (!theCoarsening.Announce(shell)) return;
      for (const QvPtr<QvFace>& face : shell->Faces()) {
        if (!theCoarsening.Announce(face->Surface())) return;
      }
    }
  }
}

void QvProductTessellation::Announce(const QvPartDefinition& part) {
  for (const QvPtr<QvRepresentationItem>& item : part.RepresentationItems()) {
    if (!item) continue;
    for (const QvPtr<QvTopoContext>& context : stContextsOf(*item)) context->AddUser();
    stAnnounceShapes(*item);
  }
}

static void stReleaseGeometry(const QvTopoContext& context, QvEdgeTessellationMap& edges) {
  // The map's entries for this context go before its bodies release their geometry.
  edges.RemoveEntriesOf(context);
  for (QvBody* const body : context.GetCountedObjectsWT()) {
    if (auto* const brep = QvCast<QvBrepData>(body)) brep->ReleaseGeometry();
  }
}

QvProductTessellation::ContextUses QvProductTessellation::CountUses(
    const QvSArray<QvPtr<QvRepresentationItem>>& items) {
  ContextUses uses;
  for (const QvPtr<QvRepresentationItem>& item : items) {
    // Empty places are skipped here just as in both Populate methods, so that the counts match the
    // later calls of ReleaseAfter.
    if (!item) continue;
    for (const QvPtr<QvTopoContext>& context : stContextsOf(*item)) ++uses[context];
  }
  return uses;
}

void QvProductTessellation::ReleaseAfter(const QvRepresentationItem& item,
                                         ContextUses& uses) const {
  for (const QvPtr<QvTopoContext>& context : stContextsOf(item)) {
    // The map has to come from CountUses over the same items: a context missing there would start
    // at 0, and the unsigned count would wrap round instead of reaching 0.
    const bool isLastOfRun = --uses[context] == 0;
    // RemoveUser stands first so that it runs for every use. Behind isLastOfRun it would be
    // skipped for the earlier uses, and the announced users would not be counted down.
    const bool isUnused = context->RemoveUser() && isLastOfRun;
    if (isUnused && m_parameters.KeepGeometryOption() >= kReleaseTessellatedGeometry) {
      stReleaseGeometry(*context, *m_parameters.GetEdgeTessellationMap());
    }
  }
}

// Bodies that share an edge get the same points on it.
static QvReadGraphicParameters stWithNewEdges(QvReadGraphicParameters parameters) {
  parameters.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  return parameters;
}

enum_QvStatus QvProductTessellation::Populate(const QvPartDefinition& part) {
  const QvScopedValue current(m_parameters, stWithNewEdges(m_parameters));
  // Counted before the first item is cut. If two items share a context, its count is 2; after the
  // first item it is 1 and the geometry stays, after the second it is 0.
  ContextUses uses = CountUses(part.RepresentationItems());
  for (const QvPtr<QvRepresentationItem>& item : part.RepresentationItems()) {
    if (!item) continue;
    PopulateItem(*item, /*force=*/false);
    ReleaseAfter(*item, uses);
  }
  return kStatusOk;
}

enum_QvStatus QvProductTessellation::Populate(const QvSArray<QvPtr<QvRepresentationItem>>& items,
                                              const QvTArray<const QvModelFile*>& modelFiles,
                                              const QvTArray<double>& chordHeights) {
  const QvScopedValue current(m_parameters, stWithNewEdges(m_parameters));
  ContextUses uses = CountUses(items);
  for (unsigned int i = 0; i < items.GetSize(); ++i) {
    if (!items[i]) continue;
    // Heights and model files are read at the item's own place without a check, so both lists must
    // be as long as the items, empty places included. Both settings must be made before the item
    // is cut.
    m_parameters.SetChordHeight(chordHeights[i]);
    thepStepSession->SetCurrentModelFile(modelFiles[i]);
    PopulateItem(*items[i], /*force=*/true);
    // Also reached when the item failed, since PopulateItem holds back most exceptions; otherwise
    // the context's count would stay too high.
    ReleaseAfter(*items[i], uses);
  }
  return kStatusOk;
}

void QvProductTessellation::PopulateItem(QvRepresentationItem& item, bool force) {
  try {
    item.PopulateProductTessellation(force, *this);
  } catch (const std::bad_alloc&) {
    // Lack of memory is no fault of the one item, so it ends the whole run. Anything else is
    // reported, and the next item follows.
    throw;
  } catch (...) {
    QvReported(kStatusException);
  }
}
