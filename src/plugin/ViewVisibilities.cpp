// What each view shows, and where: the scene is changed to it, recorded, and changed back.
#include <algorithm>
#include <unordered_map>

#include "foundation/QvLimits.h"
#include "foundation/QvMatrix.h"
#include "host/scene/MATRIX3D.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLinkedItem.h"
#include "plugin/HostPoints.h"
#include "plugin/OccurenceLook.h"
#include "plugin/QvE3Node.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/QvPMITessellationBuilder.h"
#include "plugin/SceneMeshes.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"

// Null for nodes that stand for none.
static const QvStep* stEntityOf(e3_NODE& node) {
  return reinterpret_cast<const QvStep*>(node.GetParam(kParamEntity, 0, kValueInt));
}

static bool stIsMarkup(e3_NODE& node) { return GetExtendedStyle(node) & kNodeOfMarkup; }

static const QvProductOccurence* stOccurenceOf(e3_NODE& node) {
  const unsigned int style = GetExtendedStyle(node);
  const bool isOccurence =
      (style & kNodeOfEntity) && (style & kNodeKindMask) == kNodeProductOccurence;
  return isOccurence ? QvCast<QvProductOccurence>(stEntityOf(node)) : nullptr;
}

static bool stHasActiveFilter(const QvView& view) {
  const auto& filters = view.DisplayFilters();
  return std::any_of(filters.begin(), filters.end(), [](const QvPtr<QvFilter>& filter) {
    return filter && filter->IsActiveFilter();
  });
}

// Of an occurrence, counted in items.  It may stand for hundreds of others, which are asked, too.
static unsigned int stCostOfLook(const QvProductOccurence& occurence) {
  constexpr unsigned int kCost = 10, kAskedForOne = 5;
  unsigned int asked = 0;
  for (auto* from = &occurence.StandsFor(); *from; from = &(*from)->StandsFor()) ++asked;
  return kCost + asked / kAskedForOne;
}

/// Finds the nodes of what views name.  An entity has several where its part is used more than
/// once; those that stand in the occurrence itself count first.
class NamedNodes {
  struct Range {
    e3_NODE* const* first = nullptr;
    e3_NODE* const* last = nullptr;
    e3_NODE* const* begin() const { return first; }
    e3_NODE* const* end() const { return last; }
  };

 public:
  /// To be asked for each entity, at what it costs: false once the views have named too many.
  bool Take(unsigned int cost = 1) {
    return QvNuvoCascadedAttributes::stm_psGlobalHelper->entitiesInViews.Take(cost);
  }

  /// Null for none in the occurrence or below it, and for several below.
  e3_NODE* Find(e3_NODE& occurence, const QvStep& entity) {
    if (stEntityOf(occurence) == &entity) return &occurence;
    const Range found = FindAll(occurence, entity);
    return found.last - found.first == 1 ? *found.first : nullptr;
  }

  /// Thousands of links may name items of one occurrence, which may stand for hundreds of others.
  const QvPartDefinition* PartOf(const QvProductOccurence& occurence) {
    const auto [known, isNew] = m_parts.try_emplace(&occurence);
    if (isNew) known->second = occurence.Part();
    return known->second;
  }

  Range FindAll(e3_NODE& occurence, const QvStep& entity) {
    const Nodes& nodes = In(occurence);
    const auto found = nodes.find(&entity);
    if (found != nodes.end()) return {&found->second, &found->second + 1};
    const Ranges& ranges = Places(entity);
    const auto below = ranges.find(&occurence);
    return below == ranges.end() ? Range() : below->second;
  }

 private:
  using Nodes = std::unordered_map<const QvStep*, e3_NODE*>;
  using Ranges = std::unordered_map<const e3_NODE*, Range>;

  // For each node the entity's nodes that stand below it.
  const Ranges& Places(const QvStep& entity) {
    const auto [known, isNew] = m_places.try_emplace(&entity);
    if (!isNew) return known->second;
    constexpr unsigned int kCost = 5;  // of a place in the list, in those of items
    for (e3_NODE* const& node : gReadNodeRefs(entity)) {
      for (e3_NODE* above = node->GetParent(); above && Take(kCost); above = above->GetParent()) {
        known->second.try_emplace(above, Range{&node, &node}).first->second.last = &node + 1;
      }
    }
    return known->second;
  }

  // Items, notes, views, and the occurrences below, but not what these hold.
  const Nodes& In(e3_NODE& occurence) {
    const auto [known, isNew] = m_nodes.try_emplace(&occurence);
    if (!isNew) return known->second;
    std::vector<e3_NODE*> levels = {occurence.firstChild};
    while (!levels.empty()) {
      e3_NODE* node = levels.back();
      levels.pop_back();
      for (; node; node = node->nextSibling) {
        if (const QvStep* entity = stEntityOf(*node)) known->second.emplace(entity, node);
        if (node->firstChild && !stOccurenceOf(*node)) levels.push_back(node->firstChild);
      }
    }
    // The views of an instance are those of its prototype, and may name that one.  So it is with
    // the root of another file.
    const QvProductOccurence* shown = stOccurenceOf(occurence);
    while (shown && (shown = shown->StandsFor()) && Take()) {
      known->second.emplace(shown, &occurence);
    }
    return known->second;
  }

  std::unordered_map<e3_NODE*, Nodes> m_nodes;
  std::unordered_map<const QvStep*, Ranges> m_places;
  std::unordered_map<const QvProductOccurence*, const QvPartDefinition*> m_parts;
};

/// The nodes that a view changes.  At the end all is as it was, so that the next view starts from
/// there.
class ChangesOfView {
 public:
  ChangesOfView() = default;
  ChangesOfView(const ChangesOfView&) = delete;
  ChangesOfView& operator=(const ChangesOfView&) = delete;
  ~ChangesOfView() {
    for (e3_NODE* node : m_turned) node->Show((node->style & kStyleHidden) != 0);
    for (const auto& [node, matrix] : m_moved) node->SetMatrix(matrix);
  }

  void Show(e3_NODE& node, bool shown) {
    const bool isShown = !(node.style & kStyleHidden);
    if (isShown == shown) return;
    m_areOfMarkupsAlone &= stIsMarkup(node);
    m_turned.push_back(&node);
    node.Show(shown);
  }

  /// With all that the note consists of, and the groups in which it stands: nothing shows below a
  /// hidden node.
  void ShowMarkup(e3_NODE& markup) {
    for (e3_NODE* group = markup.GetParent(); group && stIsMarkup(*group);
         group = group->GetParent()) {
      Show(*group, true);
    }
    Show(markup, true);
    std::vector<e3_NODE*> levels = {markup.firstChild};
    while (!levels.empty()) {
      e3_NODE* node = levels.back();
      levels.pop_back();
      for (; node; node = node->nextSibling) {
        Show(*node, true);
        if (node->firstChild) levels.push_back(node->firstChild);
      }
    }
  }

  /// To be asked once for each node.
  void Move(e3_NODE& node, const MATRIX3D& matrix) {
    m_areOfMarkupsAlone &= stIsMarkup(node);
    m_moved.emplace_back(&node, node.GetMatrix());
    node.SetMatrix(matrix);
  }

  void Record(unsigned char& id) const {
    for (e3_NODE* node : m_turned) node->RecordState(&id, true);
    for (const auto& moved : m_moved) moved.first->RecordState(&id, true);
  }

  bool AreOfMarkupsAlone() const { return m_areOfMarkupsAlone; }
  std::vector<e3_NODE*> ShownNodes() const {
    std::vector<e3_NODE*> shown;
    std::copy_if(m_turned.begin(), m_turned.end(), std::back_inserter(shown),
                 [](e3_NODE* node) { return !(node->style & kStyleHidden); });
    return shown;
  }

 private:
  std::vector<e3_NODE*> m_turned;  // each time from hidden to shown or back
  std::vector<std::pair<e3_NODE*, MATRIX3D>> m_moved;  // from there
  bool m_areOfMarkupsAlone = true;
};

/// An occurrence that has views, and what these name.
class ViewedOccurence {
  using Places = std::unordered_map<e3_NODE*, MATRIX3D>;  // in the scene, of what a view moves

 public:
  /// `nodes` serve all occurrences.
  ViewedOccurence(e3_NODE& node, NamedNodes& nodes)
      : m_node(node), m_place(node.GetWorldMatrix()), m_nodes(nodes) {}

  const MATRIX3D& Place() const { return m_place; }
  e3_NODE* Find(const QvStep& entity) { return m_nodes.Find(m_node, entity); }

  void ShowAnnotation(QvAnnotationEntity& entity, const QvNuvoCascadedAttributes& above,
                      ChangesOfView& changes) {
    if (!m_nodes.Take()) return;
    QvNuvoCascadedAttributes attributes;
    attributes.Push(entity, above);
    if (attributes.Removed()) return;
    if (const auto* set = QvCast<QvAnnotationSet>(&entity)) {
      for (const QvPtr<QvAnnotationEntity>& each : set->Entities()) {
        if (each) ShowAnnotation(*each, attributes, changes);
      }
    } else if (const auto* item = QvCast<QvAnnotationItem>(&entity)) {
      if (!item->Markup()) return;
      // A part below that is used twice has its notes twice, too.
      for (e3_NODE* node : m_nodes.FindAll(m_node, *item->Markup())) {
        if (m_nodes.Take()) changes.ShowMarkup(*node);
      }
    }
  }

  /// Hides the items of the occurrence's part that stand on layers which the view leaves out.  What
  /// the view itself says about an item holds all the same, so its links come after this.
  void ApplyFilters(const QvView& view, const QvNuvoCascadedAttributes& attributes,
                    ChangesOfView& changes) {
    const QvProductOccurence* occurence = stOccurenceOf(m_node);
    if (!stHasActiveFilter(view) || !occurence->Part()) return;
    QvNuvoCascadedAttributes filtered = attributes;
    filtered.SetArrayOfFilter(view.DisplayFilters());
    ShowPart(m_node, *occurence->Part(), filtered, changes);
  }

  /// Shows, hides and moves the parts that the view names.
  void ApplyLinks(const QvView& view, const QvNuvoCascadedAttributes& attributes,
                  ChangesOfView& changes) {
    // First all below what was hidden: what the view says of single parts there counts more.
    if (!QvNuvoCascadedAttributes::stm_psGlobalHelper->hiddenGroups.empty()) {
      ForEachLink(view, attributes, [&](e3_NODE& node, const QvNuvoCascadedAttributes& inView) {
        ShowGroup(node, inView, changes);
      });
    }
    Places places;
    ForEachLink(view, attributes, [&](e3_NODE& node, const QvNuvoCascadedAttributes& inView) {
      Apply(node, inView, attributes, changes, places);
    });
    for (const auto& [node, place] : places) changes.Move(*node, MatrixFor(*node, places));
  }

 private:
  // Calls `use` with each node that the view names, and with how all looks with that link.
  template <class Use>
  void ForEachLink(const QvView& view, const QvNuvoCascadedAttributes& attributes, Use use) {
    const bool hasFilters = stHasActiveFilter(view);
    QvNuvoCascadedAttributes filtered = attributes;
    filtered.SetArrayOfFilter(view.DisplayFilters());
    for (const QvPtr<QvMarkupLinkedItem>& link : view.LinkedItemChildren()) {
      if (!link || !link->Reference() || !m_nodes.Take()) continue;
      const QvPtr<QvProductOccurence>& target = link->TargetProductOccurence();
      e3_NODE* occurence = target ? Find(*target) : &m_node;
      if (!occurence) occurence = gReadNodeRef(*target);  // not below: one beside, for example
      e3_NODE* node = occurence ? m_nodes.Find(*occurence, *link->Reference()) : nullptr;
      // What holds for a prototype, or for the root of another file, says nothing of its instance.
      if (!node || stEntityOf(*node) != link->Reference()) continue;
      QvSArray<QvPtr<QvStepEntityReference>> reference;
      reference.Add(link);
      const QvEntityReferenceIndex index(reference);
      const QvEntityReferences references = {&index, attributes.StepEntityReferences()};
      QvNuvoCascadedAttributes inView = hasFilters && IsOwnItem(*node) ? filtered : attributes;
      inView.SetStepEntityReferences(&references);
      PassEntityFilters(*node, inView);
      use(*node, inView);
    }
  }

  // A filter of the occurrence may show all that stands around the node.
  void PassEntityFilters(e3_NODE& node, QvNuvoCascadedAttributes& attributes) {
    e3_NODE* below = &node;
    while (attributes.HasEntityFilters() && below != &m_node && m_nodes.Take()) {
      e3_NODE* const above = below->GetParent();
      if (!above) return;
      const QvProductOccurence* const occurence = stOccurenceOf(*above);
      const bool isItsItem = occurence && !stOccurenceOf(*below);
      if (const QvStep* const part = isItsItem ? m_nodes.PartOf(*occurence) : nullptr) {
        attributes.PassEntityFilters(*part);
      }
      if (const QvStep* const entity = stEntityOf(*above)) attributes.PassEntityFilters(*entity);
      below = above;
    }
  }

  // The filters of a view concern these alone.
  bool IsOwnItem(e3_NODE& node) {
    if (stIsMarkup(node)) return false;
    e3_NODE* above = &node;
    while (above && !stOccurenceOf(*above) && m_nodes.Take()) above = above->GetParent();
    return above == &m_node && above != &node;
  }

  // What hides an occurrence or a set hides each item below by itself.  So these show again, too,
  // but for those that are hidden by their own look.
  void ShowGroup(e3_NODE& node, const QvNuvoCascadedAttributes& inView, ChangesOfView& changes) {
    if (!QvNuvoCascadedAttributes::stm_psGlobalHelper->hiddenGroups.count(&node)) return;
    if (const QvProductOccurence* occurence = stOccurenceOf(node)) {
      const OccurenceLook look(*occurence, inView);
      if (look.attributes.IsVisible()) ShowOccurence(node, *occurence, look.attributes, changes);
    } else {
      QvNuvoCascadedAttributes attributes;
      attributes.Push(*stEntityOf(node), inView);
      if (!attributes.IsVisible()) return;
      changes.Show(node, true);
      ShowItems(node, attributes, changes);
    }
  }

  void ShowOccurence(e3_NODE& node, const QvProductOccurence& occurence,
                     const QvNuvoCascadedAttributes& attributes, ChangesOfView& changes) {
    if (occurence.Part()) ShowPart(node, *occurence.Part(), attributes, changes);
    for (e3_NODE* son = node.firstChild; son && m_nodes.Take(); son = son->nextSibling) {
      const QvProductOccurence* below = stOccurenceOf(*son);
      if (!below || !m_nodes.Take(stCostOfLook(*below))) continue;
      ShowOccurence(*son, *below, OccurenceLook(*below, attributes).attributes, changes);
    }
  }

  void ShowPart(e3_NODE& node, const QvPartDefinition& part, const QvNuvoCascadedAttributes& above,
                ChangesOfView& changes) {
    QvNuvoCascadedAttributes attributes;
    attributes.Push(part, above);
    ShowItems(node, attributes, changes);
  }

  // All items that stand below the node in the same part.
  void ShowItems(e3_NODE& parent, const QvNuvoCascadedAttributes& above, ChangesOfView& changes) {
    for (e3_NODE* node = parent.firstChild; node && m_nodes.Take(); node = node->nextSibling) {
      const QvStep* const entity = stEntityOf(*node);
      if (!entity || stIsMarkup(*node) || stOccurenceOf(*node)) continue;
      QvNuvoCascadedAttributes attributes;
      attributes.Push(*entity, above);
      changes.Show(*node, IsShown(*node, attributes));
      ShowItems(*node, attributes, changes);
    }
  }

  static bool IsShown(e3_NODE& node, const QvNuvoCascadedAttributes& attributes) {
    const bool isUnseen = node.GetObject(kClassMesh) && ShowsNoSide(attributes.Style());
    return attributes.IsVisible() && !isUnseen;
  }

  // `inView` is how all looks in the view, `plain` how it looks without what the view names.
  void Apply(e3_NODE& node, const QvNuvoCascadedAttributes& inView,
             const QvNuvoCascadedAttributes& plain, ChangesOfView& changes, Places& places) {
    const QvStep& entity = *stEntityOf(node);
    QvNuvoCascadedAttributes viewed, usual;
    viewed.Push(entity, inView);
    usual.Push(entity, plain);
    const bool shown = IsShown(node, viewed);
    if (shown && stIsMarkup(node)) {
      changes.ShowMarkup(node);
    } else {
      changes.Show(node, shown);
      if (shown) ShowSetsAbove(node, changes);
    }
    // A link without a frame leaves the part where it is.
    const QvCoordinateSystem* frame = viewed.CoordinateSystemEntityReference();
    QvMatrix matrix;
    if (frame && frame != usual.CoordinateSystemEntityReference() &&
        !QvFailed(frame->GetGlobalMatrix(matrix))) {
      places[&node] = MatrixToE3Matrix(matrix) * m_place;
    }
  }

  // Nothing shows below a hidden set.  So it is shown, but with nothing else that it holds.
  void ShowSetsAbove(e3_NODE& node, ChangesOfView& changes) {
    if (stOccurenceOf(node)) return;
    e3_NODE* hidden = nullptr;  // the outermost one
    for (e3_NODE* set = node.GetParent(); set && !stOccurenceOf(*set); set = set->GetParent()) {
      if (!m_nodes.Take()) return;
      if (set->style & kStyleHidden) hidden = set;
    }
    for (e3_NODE* shown = &node; hidden && shown != hidden; shown = shown->GetParent()) {
      e3_NODE* const set = shown->GetParent();
      for (e3_NODE* each = set->firstChild; each; each = each->nextSibling) {
        if (!m_nodes.Take()) return;
        changes.Show(*each, each == shown);
      }
    }
    if (hidden) changes.Show(*hidden, true);
  }

  // The file gives a moved part a frame F in the view's occurrence, which stands at V in the scene.
  // So the part is to stand at F * V, and its node gets the matrix
  //
  //     F * V * inverse(W)
  //
  // where W is the place of the node above it, which the view may move, too.
  MATRIX3D MatrixFor(e3_NODE& node, const Places& places) {
    MATRIX3D above;
    for (e3_NODE* each = node.GetParent(); each; each = each->GetParent()) {
      // A small file may move a part a million times, and a thousand levels may stand above it.
      if (!m_nodes.Take()) return node.GetMatrix();
      const auto moved = places.find(each);
      if (moved != places.end()) {
        above *= moved->second;
        break;
      }
      above *= each->GetMatrix();
    }
    above.Invert();
    return places.at(&node) * above;
  }

  e3_NODE& m_node;
  const MATRIX3D m_place;
  NamedNodes& m_nodes;
};

QvPMITessellationBuilder::~QvPMITessellationBuilder() { ClearPDVTemplate(); }

void QvPMITessellationBuilder::StoreNodesWithNominalVisibilities() {
  for (e3_NODE* node : getScene()->nodes) {
    node->RecordState(nullptr, true);
    if (stIsMarkup(*node)) node->Show(false);
    node->RecordState(&m_nominalTemplate, true);
  }
}

// What the occurrences around a node say of single entities, the nearest first.
static std::vector<QvEntityReferences> stReferencesAround(e3_NODE& node) {
  std::vector<QvEntityReferences> around;
  for (e3_NODE* each = node.GetParent(); each && around.size() < kMaxReferenceLists;
       each = each->GetParent()) {
    if (const QvProductOccurence* occurence = stOccurenceOf(*each)) {
      AddEntityReferences(*occurence, around);
    }
  }
  LinkEntityReferences(around, nullptr);
  return around;
}

// All nodes of occurrences, from the top down.
static std::vector<e3_NODE*> stOccurences() {
  std::vector<e3_NODE*> occurences;
  const auto addAll = [&](e3_NODE* node) {
    for (; node; node = node->nextSibling) {
      if (stOccurenceOf(*node)) occurences.push_back(node);
    }
  };
  addAll(getScene()->firstNode);
  for (std::size_t i = 0; i < occurences.size(); ++i) addAll(occurences[i]->firstChild);
  return occurences;
}

void QvPMITessellationBuilder::ProcessVisibilitiesPerView() {
  const std::vector<e3_NODE*> occurences = stOccurences();
  NamedNodes namedNodes;
  // The host has few templates, and a part may show in any number of places.  So the views of
  // assemblies come first.
  for (const bool areOfParts : {false, true}) {
    for (e3_NODE* node : occurences) {
      const auto views = m_views[areOfParts].find(node);
      if (views == m_views[areOfParts].end()) continue;

      // Views say themselves what they show, whatever hides the occurrences above.  What these say
      // of single items still holds.
      const std::vector<QvEntityReferences> around = stReferencesAround(*node);
      QvNuvoCascadedAttributes above;
      if (!around.empty()) above.SetStepEntityReferences(&around.front());
      const QvProductOccurence& occurence = *stOccurenceOf(*node);
      const OccurenceLook look(occurence, above);
      QvNuvoCascadedAttributes ofPart;
      if (areOfParts) ofPart.Push(*occurence.Part(), look.attributes);
      ViewedOccurence viewed(*node, namedNodes);
      SetVisibilitiesPerView(viewed, views->second, areOfParts ? ofPart : look.attributes);
    }
  }
}

void QvPMITessellationBuilder::RestoreNominalVisibilities() { getScene()->RestoreTemplate(0); }

void QvPMITessellationBuilder::SetVisibilitiesPerView(ViewedOccurence& viewed,
                                                      const ViewNodes& views,
                                                      const QvNuvoCascadedAttributes& above) {
  for (const ViewNode& shown : views) {
    const QvView& view = *shown.view;
    QvNuvoCascadedAttributes attributes;
    attributes.Push(view, above);
    if (attributes.Removed()) continue;
    QvNuvoCascadedAttributes::stm_psGlobalHelper->Try([&] {
      ChangesOfView changes;
      if (m_hasTemplates) {
        changes.ShowMarkup(*shown.node);
        for (const QvPtr<QvAnnotationEntity>& entity : view.AnnotationChildren()) {
          if (entity) viewed.ShowAnnotation(*entity, attributes, changes);
        }
        viewed.ApplyFilters(view, above, changes);
        viewed.ApplyLinks(view, above, changes);
      }
      e3_NODE* camera = BuildPMIView(view, *shown.node, QvMatrix(viewed.Place().m[0]), changes);
      if (camera && m_hasTemplates) LinkVisibledNodesToCamera(*camera, changes);
    });
  }
}

void QvPMITessellationBuilder::LinkVisibledNodesToCamera(e3_NODE& camera,
                                                         const ChangesOfView& changes) {
  unsigned char id = kNoTemplate;
  m_hasTemplates = getScene()->NewTemplate(id, m_nominalTemplate);
  if (!m_hasTemplates) return;
  changes.Record(id);
  getScene()->LinkTemplate(id, &camera);
}

void QvPMITessellationBuilder::ClearPDVTemplate() {
  if (m_nominalTemplate == kNoTemplate) return;
  getScene()->DeleteTemplate(&m_nominalTemplate);
  getScene()->DeleteTemplate(nullptr);
}

// Of what the scene shows now: its parts, with or without the markups.
static std::vector<e3_NODE*> stShownNodes(bool withMarkups) {
  std::vector<e3_NODE*> shown, levels = {getScene()->firstNode};
  while (!levels.empty()) {
    e3_NODE* node = levels.back();
    levels.pop_back();
    for (; node; node = node->nextSibling) {
      if ((node->style & kStyleHidden) || (!withMarkups && stIsMarkup(*node))) continue;
      if (node->object) shown.push_back(node);
      if (node->firstChild) levels.push_back(node->firstChild);
    }
  }
  return shown;
}

// Left to itself the host counts nothing that was hidden at first, though a view may show it.
// Infinite items have no size yet: all else would be a speck beside them.
static BOX3D stBoxOf(const std::vector<e3_NODE*>& nodes) {
  for (e3_NODE* node : nodes) node->style |= kStyleMark;
  for (e3_NODE* node : QvNuvoCascadedAttributes::stm_psGlobalHelper->infiniteNodes) {
    node->style &= ~kStyleMark;
  }
  BOX3D box;
  getScene()->GetBoundingBox(box, MATRIX3D(), 0, kBoxMarked);
  for (e3_NODE* node : nodes) node->style &= ~kStyleMark;
  return box;
}

QvgBoundingBox QvPMITessellationBuilder::BoxOfMarkups(const std::vector<e3_NODE*>& nodes) {
  QvgBoundingBox all;
  for (e3_NODE* node : nodes) {
    const QvStep* const entity = stEntityOf(*node);
    if (!entity) continue;  // a group, or a part of what its markup has
    const MATRIX3D place = node->GetWorldMatrix();
    if (const auto* markup = QvCast<QvMarkup>(entity)) {
      for (const QvgBoundingBox& box : BoxesOf(*markup, place)) all.Union(box);
    } else if (const auto* frame = static_cast<e3_MESH*>(node->GetObject(kClassMesh))) {
      for (int i = 0; i < frame->vertexCount; ++i) {
        all.Set(FromHost(place.PointTransform(frame->vertices[i])), /*extend=*/true);
      }
    }
  }
  return all;
}

BOX3D QvPMITessellationBuilder::BoxOfView(const ChangesOfView& changes) {
  if (!changes.AreOfMarkupsAlone()) return stBoxOf(stShownNodes(/*withMarkups=*/true));
  // Most views leave the parts as they are, and these have by far the most points to look at.
  if (!m_boxOfParts) m_boxOfParts = stBoxOf(stShownNodes(/*withMarkups=*/false));
  const QvgBoundingBox markups = BoxOfMarkups(changes.ShownNodes());
  if (!markups.IsValid()) return *m_boxOfParts;
  QvgBoundingBox box(FromHost(m_boxOfParts->min), FromHost(m_boxOfParts->max));
  box.Union(markups);
  return plain::BOX3D{ToHost(box.Min()), ToHost(box.Max())};
}
