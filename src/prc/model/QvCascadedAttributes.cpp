/*
 * Works out what an entity looks like and is called once everything above it has had its say:
 * visibility, removal, layer, style, name and coordinate system. Push starts from the father's
 * state, lets a reference to the entity replace its source, applies the source's graphics under
 * the heritage flags, and then the entity filters. QvEntityReferences chains the reference lists
 * from the nearest upwards, and QvEntityFilterIndex prepares a filter by marking the ways to the
 * entities that it names.
 */
#include "prc/model/QvCascadedAttributes.h"

#include <cwchar>

#include "brep/QvBrepData.h"
#include "foundation/QvLimits.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvReferenceOnTopoItem.h"
#include "prc/model/QvRepresentationItem.h"
#include "prc/model/QvSet.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/model/QvStepSession.h"
#include "tessellation/data/QvBaseTessData.h"

// Whether the file gives the reference a name.  The one that the reader makes for those without has
// nothing in front of its last point, where the identifier follows.
static bool stHasOwnName(const QvStepEntityReference& reference) {
  const wchar_t* name = reference.NameVal();
  // For ".42" the last point is the first character, so the name is not its own. "Top.42" passes,
  // and so does "Top", where no point is found.
  return name && *name && std::wcsrchr(name, L'.') != name;
}

QvEntityReferenceIndex::QvEntityReferenceIndex(
    const QvSArray<QvPtr<QvStepEntityReference>>& references) {
  for (const QvPtr<QvStepEntityReference>& reference : references) {
    if (!reference || !reference->Reference()) continue;
    Given& given = m_references[reference->Reference()];
    // The last reference to an entity wins. The last one with a name of its own is kept beside it,
    // as the two may differ.
    given.last = reference;
    if (stHasOwnName(*reference)) given.named = reference;
    AddFace(reference);
  }
}

void QvEntityReferenceIndex::AddFace(const QvPtr<QvStepEntityReference>& reference) {
  const auto* item = QvCast<QvReferenceOnTopoItem>(reference->Reference().Value());
  // Just references to one single face are indexed, since a longer path would not be told by its
  // first number alone.
  if (!item || item->TopoItemType() != kTypeFace || item->TopoItemData().GetSize() != 1) return;
  // Of the items that show one body, some may have stored triangles and others none.
  const QvgCountedObject* const bodies[] = {item->ReferenceBaseTessData().Value(),
                                            item->ReferenceBrepData()};
  for (const QvgCountedObject* const body : bodies) {
    // For one face the first reference stays, unlike in m_references, where the last one wins.
    if (body) m_faces[body].emplace(item->TopoItemData()[0], reference);
  }
}

const QvEntityReferenceIndex::Given* QvEntityReferenceIndex::Find(const QvStep* entity) const {
  const auto found = m_references.find(entity);
  return found == m_references.end() ? nullptr : &found->second;
}

const QvEntityReferenceIndex::Faces& QvEntityReferenceIndex::FindFaces(
    const QvgCountedObject* body) const {
  // Static, so that the returned reference stays valid when the body is unknown.
  static const Faces none;
  const auto found = m_faces.find(body);
  return found == m_faces.end() ? none : found->second;
}

const QvEntityReferenceIndex::Given* QvEntityReferences::Find(const QvStep* entity) const {
  const QvEntityReferences* references = this;
  // The limit ends the walk even if the chain is very long or leads back to itself. The nearest
  // list that knows the entity decides.
  for (unsigned int i = 0; references && i < kMaxReferenceLists; ++i) {
    if (const auto* given = references->nearest->Find(entity)) return given;
    references = references->above;
  }
  return nullptr;
}

QvEntityReferenceIndex::Faces QvEntityReferences::FindFaces(const QvgCountedObject* body) const {
  QvEntityReferenceIndex::Faces faces;
  const QvEntityReferences* references = this;
  for (unsigned int i = 0; references && i < kMaxReferenceLists; ++i) {
    const QvEntityReferenceIndex::Faces& found = references->nearest->FindFaces(body);
    faces.insert(found.begin(), found.end());  // those that are there stay
    references = references->above;
  }
  return faces;
}

void QvCascadedAttributes::Push(const QvStep& entity, const QvCascadedAttributes& father,
                                bool colourLed) {
  const QvSource* source = entity.Source();
  const wchar_t* name = entity.NameVal();
  const QvCoordinateSystem* coordinateSystem = nullptr;
  if (const auto* given = father.m_references ? father.m_references->Find(&entity) : nullptr) {
    coordinateSystem = given->last->CoordinateSystem();
    // Must come before the next assignment, because it asks whether the entity has a source of its
    // own. Without one, the entity's own name stays.
    if (source && given->named) name = given->named->NameVal();
    // Replaces the entity's source even when the reference has none; then no graphics are applied
    // and the father's values pass through.
    source = given->last->Source();
  }
  // Overwrites this whole object with the father's state, so the filters are read, and the name
  // and coordinate system set, after it.
  PushSource(source, father, colourLed);
  if (m_entityFilters) {
    const auto shows = [&](const auto* filter) { return filter->Shows(entity); };
    if (!std::all_of(m_entityFilters->begin(), m_entityFilters->end(), shows)) {
      m_show = false;
      // One filter that does not show the entity is enough to hide it. The flag passes down with
      // the state, and keeps sources further below from turning visibility on again.
      m_noShowFromFilterAbove = true;
    }
    // Comes after the test, so a filter dropped here has still judged this entity.
    PassEntityFilters(entity);
  }
  m_name = name;
  m_coordinateSystem = coordinateSystem;
}

void QvCascadedAttributes::AddEntityFilter(const QvEntityFilterIndex& filter) {
  // The list is shared with the states it was copied from or to, so it is copied and not changed
  // in place. It holds bare pointers: `filter` must outlive the states that carry it.
  std::vector<const QvEntityFilterIndex*> filters;
  if (m_entityFilters) filters = *m_entityFilters;
  filters.push_back(&filter);
  m_entityFilters = std::make_shared<decltype(filters)>(std::move(filters));
}

void QvCascadedAttributes::PassEntityFilters(const QvStep& entity) {
  if (!m_entityFilters) return;
  const auto showsAll = [&](const auto* filter) { return filter->ShowsAllBelow(entity); };
  // Leaves early so that the shared list is copied only when a filter really drops out.
  if (std::none_of(m_entityFilters->begin(), m_entityFilters->end(), showsAll)) return;
  std::vector<const QvEntityFilterIndex*> rest;
  std::remove_copy_if(m_entityFilters->begin(), m_entityFilters->end(), std::back_inserter(rest),
                      showsAll);
  // Null stands for no filters, which lets Push skip the step. Of three filters of which one shows
  // all below, two remain; if it was the only one, null does.
  m_entityFilters = rest.empty() ? nullptr : std::make_shared<decltype(rest)>(std::move(rest));
}

void QvCascadedAttributes::PushSource(const QvSource* source, const QvCascadedAttributes& father,
                                      bool colourLed) {
  QvCascadedAttributes::operator=(father);
  if (source) {
    const QvGraphics& graphics = source->Graphics();
    m_removed = m_removed || graphics.Removed();
    // Once a filter has hidden the entity, TakesValue is not called, so the heritage flags for
    // visibility stay as they were too.
    if (!m_noShowFromFilterAbove && TakesValue(QvGraphics::kHeritageShow, graphics)) {
      m_show = graphics.Show();
    }
    const bool hasLayer = graphics.LayerIndex() != QvGraphics::kNone;
    // An entity without a layer must not reach TakesValue, which would record its flags though it
    // has no layer to give.
    if (hasLayer && TakesValue(QvGraphics::kHeritageLayer, graphics)) {
      m_layer = graphics.LayerIndex();
    }
    TakeStyle(graphics, colourLed);
  }
}

// Whether the entity's own value of an attribute counts, after what stands above; and what holds
// from here on.
bool QvCascadedAttributes::TakesValue(QvGraphics::EHeritage attribute, const QvGraphics& graphics) {
  const bool insists = graphics.ForceHeritage(attribute, /*son=*/true);
  // Under an entity with the son flag, a value counts only if it carries the son flag as well.
  if (m_heritage.ForceHeritage(attribute, /*son=*/true)) return insists;
  if (insists) {
    m_heritage.SetHeritage(attribute, true, /*son=*/true);
    return true;
  }
  // Above, the father flag has settled the value. If a father settles on red, a son without flags
  // stays red. A son with the son flag and blue turns blue, and from there on only entities with
  // the son flag change it.
  if (m_heritage.ForceHeritage(attribute, /*son=*/false)) return false;
  const bool settles = graphics.ForceHeritage(attribute, /*son=*/false);
  m_heritage.SetHeritage(attribute, settles, /*son=*/false);
  return true;
}

// The same for color, line pattern and line width at once, by the son flag of the color alone.
bool QvCascadedAttributes::TakesLedValues(const QvGraphics& graphics) {
  const bool insists = graphics.ForceHeritage(QvGraphics::kHeritageColor, /*son=*/true);
  if (!insists && m_heritage.ForceHeritage(QvGraphics::kHeritageColor, /*son=*/true)) return false;
  // Reached when the entity insists or nothing above does. The three flags are set alike, so that
  // pattern and width cannot part from the color; the father flags play no role.
  for (const auto attribute : {QvGraphics::kHeritageColor, QvGraphics::kHeritageLinePattern,
                               QvGraphics::kHeritageLineWidth}) {
    m_heritage.SetHeritage(attribute, insists, /*son=*/true);
  }
  return true;
}

void QvCascadedAttributes::TakeStyle(const QvGraphics& graphics, bool colourLed) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  // Without a valid style nothing is taken, and the heritage flags do not change either.
  if (!styles.ValidIndex(graphics.InitialLineAttr())) return;
  const QvCategory1LineStyle& style = *styles.Value(graphics.InitialLineAttr());
  // Asked once for the three attributes, because the call also records flags.
  const bool takesAll = colourLed && TakesLedValues(graphics);
  const auto takes = [&](QvGraphics::EHeritage attribute) {
    return colourLed ? takesAll : TakesValue(attribute, graphics);
  };
  // The flags are recorded even if the style's color is -1; the color from above then stays.
  if (takes(QvGraphics::kHeritageColor) && style.LineColorValue() != -1) {
    m_style.SetLineColorValue(style.LineColorValue());
  }
  if (takes(QvGraphics::kHeritageLinePattern)) {
    if (style.IsLinePatternVPicture()) {
      m_style.SetVPictureLinePatternIndex(style.VPictureLinePatternIndex());
    } else {
      m_style.SetLinePatternIndex(style.LinePatternIndex());
    }
  }
  if (takes(QvGraphics::kHeritageLineWidth)) {
    m_style.SetLineWidth(style.LineWidth());
  }
  // Goes by its own flags even when the color leads the other attributes.
  if (TakesValue(QvGraphics::kHeritageTransparency, graphics)) {
    if (style.TransparencyDefined()) {
      m_style.SetTransparency(style.Transparency());
      m_style.SetTransparencyDefined(true);
    }
    // Taken also when the style defines no transparency, in which case the value from above
    // remains.
    m_style.SetRenderingFlags(style);
  }
}

namespace {

// Marks the ways to what a filter names.  Each entity is visited once, however often it is shared.
class Marker {
 public:
  explicit Marker(std::unordered_set<const QvStep*>& marked) : m_marked(marked) {}

  // Tells whether the entity is marked.
  bool Visit(const QvStep* entity) {
    if (!entity) return false;
    // Entities that the filter names are marked from the start, so the walk does not go below
    // them.
    if (m_marked.count(entity) > 0) return true;
    // Entered before the descent, which ends cycles. An entity met again without a mark adds
    // nothing.
    if (!m_visited.insert(entity).second || !VisitBelow(*entity)) return false;
    m_marked.insert(entity);
    return true;
  }

 private:
  template <class List>
  bool VisitAll(const List& entities) {
    bool marked = false;
    // Uses |= and not ||, since every entity must be visited for its own mark even after one was
    // found.
    for (const auto& entity : entities) marked |= Visit(entity);
    return marked;
  }

  bool VisitBelow(const QvStep& entity) {
    if (const auto* part = QvCast<QvPartDefinition>(&entity)) {
      // Kept in a variable, because || would skip the items once a note is marked.
      const bool itemsAreMarked = VisitAll(part->RepresentationItems());
      return VisitNotes(*part, part->Views()) || itemsAreMarked;
    }
    if (const auto* set = QvCast<QvSet>(&entity)) return VisitAll(set->RepresentationItems());
    if (const auto* notes = QvCast<QvAnnotationSet>(&entity)) return VisitAll(notes->Entities());
    if (const auto* note = QvCast<QvAnnotationItem>(&entity)) return Visit(note->Markup());
    if (const auto* view = QvCast<QvView>(&entity)) return VisitAll(view->AnnotationChildren());
    const auto* occurence = QvCast<QvProductOccurence>(&entity);
    if (!occurence) return false;
    QvSArray<QvPtr<QvProductOccurence>> sons;
    occurence->Sons(sons);
    const bool partIsMarked = Visit(occurence->Part());
    const bool notesAreMarked = VisitNotes(*occurence, occurence->ViewsRecurse());
    // The parts and notes were visited above and the sons come first here, so no branch is left
    // out.
    return VisitAll(sons) || partIsMarked || notesAreMarked;
  }

  bool VisitNotes(const QvAnnotatedStep& owner, const QvSArray<QvPtr<QvView>>& views) {
    const bool viewsAreMarked = VisitAll(views);
    return VisitAll(owner.AnnotationEntities()) || viewsAreMarked;
  }

  std::unordered_set<const QvStep*>& m_marked;
  std::unordered_set<const QvStep*> m_visited;
};

}  // namespace

QvEntityFilterIndex::QvEntityFilterIndex(const QvStep& occurence, const QvFilter& filter)
    : m_inclusive(filter.EntityFilterItem().IsInclusive()) {
  for (const QvPtr<QvStepEntityReference>& named : filter.EntityFilterItem().EntityReferences()) {
    if (named) m_named.insert(named->Reference());
  }
  m_marked = m_named;
  // Adds what leads down to the named entities. A filter that is not inclusive needs no such ways
  // and keeps just the named ones.
  if (m_inclusive) Marker(m_marked).Visit(&occurence);
}
