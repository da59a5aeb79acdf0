/*
 * Makes the scene nodes for the notes and views of one occurrence or part. The views are sorted
 * first, and those that are not removed are built with their notes; only then come the annotations
 * that no view has claimed, since roots.inViews must be full before it can tell them apart. Both
 * paths end in BuildMarkup, which makes a node, uses one again or takes over one from an assembly
 * below. The roots carry groups and nodes from the occurrence to its part, and the budgets of the
 * global helper cut the work short in large models.
 */
#include "plugin/QvPMITessellationBuilder.h"

#include <algorithm>

#include "foundation/QvMatrix.h"
#include "host/scene/MATRIX3D.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "plugin/QvE3Node.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"

// A part with a thousand notes may show in a hundred thousand places.  Whatever is listed there is
// paid for before it is walked; false when there is too much of it.
static bool stTakeNodes(unsigned int count) {
  return QvNuvoCascadedAttributes::stm_psGlobalHelper->markupNodes.Take(count);
}

// The same for a set that a view lists, which another view may have paid for.
static bool stTakeSet(const QvAnnotationSet& set, QvMarkupRoots& roots) {
  const unsigned int count = set.Entities().GetSize();
  if (roots.setsInViews.count(&set)) {
    constexpr unsigned int kCost = 2;  // in what views name
    // The product is formed in 64 bits, so a huge count cannot wrap to a small price. A set of 50
    // notes takes 50 from markupNodes in its first view and 100 from notesSeenAgain in each later
    // one with the same roots.
    return QvNuvoCascadedAttributes::stm_psGlobalHelper->notesSeenAgain.Take(1ULL * kCost * count);
  }
  if (!stTakeNodes(count)) return false;
  roots.setsInViews.insert(&set);
  return true;
}

// From the space of a node to that of one above it.  A thousand levels may stand between a note and
// each view that lists it: nothing once they have cost too much.
static std::optional<MATRIX3D> stPlaceBelow(e3_NODE& node, const e3_NODE& top) {
  MATRIX3D place;
  for (e3_NODE* above = &node; above != &top; above = above->GetParent()) {
    if (!above || !theSearchEffort.Take(1)) return std::nullopt;
    // The matrices are gathered from the node upward, and that of the top is left out: for a note
    // in a group below the top, they are those of the note and the group.
    place *= above->GetMatrix();
  }
  return place;
}

template <class Build>
static void stTry(Build build) {
  QvNuvoCascadedAttributes::stm_psGlobalHelper->Try(build);
}

static void stMakeGroup(e3_NODE*& group, e3_NODE& parent, unsigned int kind, const wchar_t* name) {
  if (!group) group = gCreateSignedUIChildWithUniqueID(parent, kNodeOfMarkup | kind, name);
}

static void stMakeMarkupGroup(QvMarkupRoots& roots, e3_NODE& occurence) {
  stMakeGroup(roots.markups, occurence, kNodeMarkupGroup, L"3D PMI");
}

namespace {

// The attributes already have those of the view in them, so BuildView must not push the view
// again.
struct ShownView {
  QvView* view;
  QvNuvoCascadedAttributes attributes;
};

/// The views of an occurrence or a part.
struct ViewList {
  ViewList(const QvSArray<QvPtr<QvView>>& views, const QvNuvoCascadedAttributes& above);
  void MakeGroups(e3_NODE& node, QvMarkupRoots& roots) const;

  std::vector<ShownView> shown;
  bool hasDefaultView = false;
  // The annotations of removed views, where there is a default one.
  std::unordered_set<const QvAnnotationEntity*> hidden;
};

ViewList::ViewList(const QvSArray<QvPtr<QvView>>& views, const QvNuvoCascadedAttributes& above) {
  for (const QvPtr<QvView>& view : views) {
    if (!view) continue;
    const QvSArray<QvPtr<QvAnnotationEntity>>& annotations = view->AnnotationChildren();
    // A view with three annotations takes 5. When the budget refuses one, that view and the rest
    // of the list are left out.
    if (!stTakeNodes(2 + annotations.GetSize())) break;  // a view has a camera, too
    hasDefaultView |= view->DefaultView();
    QvNuvoCascadedAttributes attributes;
    attributes.Push(*view, above);
    if (!attributes.Removed()) {
      shown.push_back({view, attributes});
    } else if (!view->DefaultView()) {
      hidden.insert(annotations.begin(), annotations.end());
    }
  }
  // This has to wait for the end of the loop, since the default view may come after a removed one.
  if (!hasDefaultView) hidden.clear();
}

void ViewList::MakeGroups(e3_NODE& node, QvMarkupRoots& roots) const {
  const auto any = [&](auto test) { return std::any_of(shown.begin(), shown.end(), test); };
  // BuildMarkup puts its nodes below this group without asking whether it exists, so it has to be
  // made before the first view is built.
  if (any([](const ShownView& s) { return s.view->AnnotationChildren().GetSize() > 0; })) {
    stMakeMarkupGroup(roots, node);
  }
  if (!shown.empty()) stMakeGroup(roots.views, node, kNodeViewGroup, L"PRODUCT VIEWS");
  if (any([](const ShownView& s) { return s.view->AnnotationView(); })) {
    stMakeGroup(roots.annotationViews, *roots.views, kNodeAnnotationViewGroup,
                L"ANNOTATIONS VIEWS");
    gSetExtendedStyle(*getScene(), kSceneHasAnnotationViews);
  }
}

}  // namespace

void QvPMITessellationBuilder::BuildMarkupAndViews(
    e3_NODE& node, const QvSArray<QvPtr<QvView>>& views,
    const QvSArray<QvPtr<QvAnnotationEntity>>& entities, const QvNuvoCascadedAttributes& attributes,
    QvMarkupRoots& roots, bool areOfPart) {
  const ViewList list(views, attributes);
  list.MakeGroups(node, roots);
  for (const ShownView& shown : list.shown) {
    // With a default view, the notes of the others start hidden. A note in both kinds of view ends
    // up visible if the default view shows it, whichever comes first, because BuildMarkup turns a
    // node that exists on but never off.
    const bool hide = list.hasDefaultView && !shown.view->DefaultView();
    stTry([&] {
      BuildView(*shown.view, shown.attributes, roots, hide, m_views[areOfPart][&node]);
    });
  }

  // Most notes are in views, which have paid for them.
  const auto isAnyLeft = [&] {
    const QvUniqueList<QvMarkup>& markups = MarkupsOf(entities);
    return std::any_of(markups.begin(), markups.end(), [&](const QvPtr<QvMarkup>& markup) {
      return roots.inViews.count(markup) == 0;
    });
  };
  // The order of the tests matters: the list is charged only when it has a note that the views
  // have not claimed. A list whose notes are all in views costs nothing here and is not walked.
  if (entities.GetSize() > 0 && isAnyLeft() && stTakeNodes(entities.GetSize())) {
    stMakeMarkupGroup(roots, node);
    for (const QvPtr<QvAnnotationEntity>& entity : entities) {
      if (entity) BuildAnnotationEntityNoView(*entity, attributes, roots, list.hidden);
    }
  }
  // The group may have been made for notes that were then removed or that stand in an assembly
  // below. The pointer is cleared so that the part, which comes with the same roots, can make a
  // new group.
  if (roots.markups && !roots.markups->firstChild) {
    node.RemoveChild(roots.markups);
    roots.markups = nullptr;
  }
}

const QvUniqueList<QvMarkup>& QvPMITessellationBuilder::MarkupsOf(
    const QvSArray<QvPtr<QvAnnotationEntity>>& entities) {
  // The address of the list is the key, so a list must stay in place and unchanged as long as the
  // builder is in use. IsOwn keeps pointers to the results: an unordered_map does not move its
  // elements when it grows.
  const auto [known, isNew] = m_listed.try_emplace(&entities);
  if (isNew) {
    for (const QvPtr<QvAnnotationEntity>& entity : entities) {
      if (entity) entity->GetMarkups(known->second);
    }
  }
  return known->second;
}

void QvPMITessellationBuilder::BuildMarkupAndViewsPartDefinition(
    e3_NODE& node, const QvPartDefinition& part, const QvNuvoCascadedAttributes& above,
    QvMarkupRoots& roots) {
  if (part.Views().GetSize() == 0 && part.AnnotationEntities().GetSize() == 0) return;
  QvNuvoCascadedAttributes attributes;
  attributes.Push(part, above);
  if (attributes.Removed()) return;
  BuildMarkupAndViews(node, part.Views(), part.AnnotationEntities(), attributes, roots,
                      /*areOfPart=*/true);
}

void QvPMITessellationBuilder::BuildView(QvView& view, const QvNuvoCascadedAttributes& above,
                                         QvMarkupRoots& roots, bool hide, ViewNodes& built) {
  QvNuvoCascadedAttributes attributes = above;
  attributes.ComputeUniqueNameID(view);
  e3_NODE* group = view.AnnotationView() ? roots.annotationViews : roots.views;
  const unsigned int kind = view.AnnotationView() ? kNodeAnnotationView : kNodeView;
  e3_NODE& node =
      *gCreateSignedChildWithUniqueID(group, view, attributes, kNodeOfMarkup | kind);
  gWriteNodeRef(&node, view);
  built.push_back({&view, &node});
  Boxes boxes;
  Boxes* framed = view.AnnotationView() ? &boxes : nullptr;
  for (const QvPtr<QvAnnotationEntity>& entity : view.AnnotationChildren()) {
    if (!entity) continue;
    // Claimed even if it turns out to be removed, so BuildAnnotationEntityNoView does not bring it
    // back with the free notes.
    roots.inViews.insert(entity);
    BuildAnnotationEntity(*entity, attributes, roots, framed, hide);
  }
  if (view.AnnotationView()) {
    if (e3_MESH* frame = CreateMeshForViewWithBox(view, boxes)) {
      node.SetObject(frame);
      node.style |= kStyleNoFit;
    }
  }
  // A frame around notes that start hidden would enclose nothing.
  node.Show(attributes.IsVisible() && !(hide && node.object));
}

void QvPMITessellationBuilder::BuildAnnotationEntity(QvAnnotationEntity& entity,
                                                     const QvNuvoCascadedAttributes& above,
                                                     QvMarkupRoots& roots, Boxes* boxes,
                                                     bool hide) {
  QvNuvoCascadedAttributes attributes;
  attributes.Push(entity, above);
  if (attributes.Removed()) return;
  if (hide) attributes.Hide();
  if (const auto* set = QvCast<QvAnnotationSet>(&entity)) {
    if (!stTakeSet(*set, roots)) return;
    for (const QvPtr<QvAnnotationEntity>& each : set->Entities()) {
      if (each) BuildAnnotationEntity(*each, attributes, roots, boxes, /*hide=*/false);
    }
  } else if (const auto* item = QvCast<QvAnnotationItem>(&entity)) {
    if (!item->Markup()) return;
    // Another annotation may name the same markup, so the markup is claimed too, not just the
    // entry of the view.
    roots.inViews.insert(item->Markup());
    stTry([&] { BuildMarkup(*item->Markup(), attributes, roots, boxes); });
  }
}

void QvPMITessellationBuilder::BuildAnnotationEntityNoView(
    QvAnnotationEntity& entity, const QvNuvoCascadedAttributes& above, QvMarkupRoots& roots,
    const std::unordered_set<const QvAnnotationEntity*>& hidden) {
  if (roots.inViews.count(&entity)) return;
  QvNuvoCascadedAttributes attributes;
  attributes.Push(entity, above);
  if (attributes.Removed()) return;
  if (hidden.count(&entity)) attributes.Hide();
  if (const auto* set = QvCast<QvAnnotationSet>(&entity)) {
    if (!stTakeNodes(set->Entities().GetSize())) return;
    for (const QvPtr<QvAnnotationEntity>& each : set->Entities()) {
      if (each) BuildAnnotationEntityNoView(*each, attributes, roots, hidden);
    }
  } else if (const auto* item = QvCast<QvAnnotationItem>(&entity)) {
    const QvPtr<QvMarkup>& markup = item->Markup();
    if (!markup || roots.inViews.count(markup)) return;
    stTry([&] { BuildMarkup(*markup, attributes, roots, /*boxes=*/nullptr); });
  }
}

QvPMITessellationBuilder::Boxes QvPMITessellationBuilder::BoxesOf(const QvMarkup& markup,
                                                                  const MATRIX3D& place) {
  const QvMatrix matrix(place.m[0]);
  Boxes boxes = DrawingOf(markup).Boxes();
  for (QvgBoundingBox& box : boxes) {
    // All eight corners are needed, since the place may turn the box. A unit square turned by 45
    // degrees about its corner at the origin spans -0.71 to 0.71 in x, while its lowest and
    // highest corners alone would both give x = 0.
    QvgVector3d corners[8];
    if (QvFailed(box.GetCorners(corners))) continue;
    box.Destroy();
    for (const QvgVector3d& corner : corners) box.Set(matrix * corner, /*extend=*/true);
  }
  return boxes;
}

static unsigned int stGetMarkupSignature(const QvMarkup& markup) {
  unsigned int type = 0, subType = 0;
  markup.GetSerialMarkupType(type, subType);
  switch (type) {
    case 1: return kNodeText;
    case 2: return kNodeDimension;
    case 7: return kNodeDatum;
    case 9: return kNodeTolerance;
    case 12: return kNodeRoughness;
    default: return kNodeOtherMarkup;
  }
}

// What turns to the viewer has nodes of its own below that of the note.
static void stShow(e3_NODE& note, bool isVisible) {
  note.Show(isVisible);
  for (e3_NODE* part = note.firstChild; part; part = part->nextSibling) part->Show(isVisible);
}

bool QvPMITessellationBuilder::IsOwn(const QvMarkup& markup, QvMarkupRoots& roots) {
  if (roots.own.empty()) {
    // An instance with notes of its own has the views of its prototype all the same, and their
    // notes.
    const QvProductOccurence* viewed = &roots.occurence;
    while (viewed->ViewsData().GetSize() == 0 && viewed->StandsFor()) viewed = viewed->StandsFor();
    const QvAnnotatedStep* const owners[] = {&roots.occurence, roots.occurence.Part(), viewed};
    for (const QvAnnotatedStep* owner : owners) {
      if (owner) roots.own.push_back(&MarkupsOf(owner->AnnotationEntities()));
    }
  }
  return std::any_of(roots.own.begin(), roots.own.end(),
                     [&](const QvUniqueList<QvMarkup>* own) { return own->Has(markup); });
}

void QvPMITessellationBuilder::BuildMarkup(QvMarkup& markup, const QvNuvoCascadedAttributes& above,
                                           QvMarkupRoots& roots, Boxes* boxes) {
  QvNuvoCascadedAttributes attributes;
  attributes.Push(markup, above);
  if (attributes.Removed()) return;
  e3_NODE*& node = roots.notes[&markup];
  unsigned int& last = m_lastNotes[&markup];
  // Suppose three notes were built before this occurrence was begun, so notesBefore is 3. A last
  // number of 2 belongs to a place elsewhere, and a new node is made. A 5 was built here or below;
  // as this place has no node for it yet, it stands below, and that node is taken over unless the
  // note is the occurrence's own.
  if (!node && last > roots.notesBefore && !IsOwn(markup, roots)) {
    // A view may list the notes of an assembly below, which stand there already.  A part that is
    // used within itself has its own in each place.
    node = gReadNodeRefs(markup).back();
  }
  if (!node) {
    attributes.ComputeUniqueNameID(markup);
    node = gCreateSignedChildWithUniqueID(roots.markups, markup, attributes,
                                          kNodeOfMarkup | stGetMarkupSignature(markup));
    gWriteNodeRef(node, markup);
    // Set after the reference is written, so a number above zero means that gReadNodeRefs has a
    // node to give.
    last = ++m_noteCount;
    node->Refresh(0);
    const MarkupMeshes& drawing = DrawingOf(markup);
    // Each sprite takes one from the budget; when that is refused, the note keeps its node but has
    // no drawing.
    if (stTakeNodes(static_cast<unsigned int>(drawing.sprites.size()))) drawing.Attach(*node);
    stShow(*node, attributes.IsVisible());
  } else if (attributes.IsVisible()) {
    stShow(*node, true);  // what one view or set hides another may show
  }
  if (!boxes) return;
  // The parent of the group is the node of the occurrence. A node taken over from below may be
  // several levels down, so its boxes must be brought into this space before a frame is drawn
  // around them.
  const std::optional<MATRIX3D> place = stPlaceBelow(*node, *roots.markups->GetParent());
  if (!place) return;
  const Boxes drawn = BoxesOf(markup, *place);
  boxes->insert(boxes->end(), drawn.begin(), drawn.end());
}
