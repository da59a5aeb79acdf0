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
  return name && *name && std::wcsrchr(name, L'.') != name;
}

QvEntityReferenceIndex::QvEntityReferenceIndex(
    const QvSArray<QvPtr<QvStepEntityReference>>& references) {
  for (const QvPtr<QvStepEntityReference>& reference : references) {
    if (!reference || !reference->Reference()) continue;
    Given& given = m_references[reference->Reference()];
    given.last = reference;
    if (stHasOwnName(*reference)) given.named = reference;
    AddFace(reference);
  }
}

void QvEntityReferenceIndex::AddFace(const QvPtr<QvStepEntityReference>& reference) {
  const auto* item = QvCast<QvReferenceOnTopoItem>(reference->Reference().Value());
  if (!item || item->TopoItemType() != kTypeFace || item->TopoItemData().GetSize() != 1) return;
  // Of the items that show one body, some may have stored triangles and others none.
  const QvgCountedObject* const bodies[] = {item->ReferenceBaseTessData().Value(),
                                            item->ReferenceBrepData()};
  for (const QvgCountedObject* const body : bodies) {
    if (body) m_faces[body].emplace(item->TopoItemData()[0], reference);
  }
}

const QvEntityReferenceIndex::Given* QvEntityReferenceIndex::Find(const QvStep* entity) const {
  const auto found = m_references.find(entity);
  return found == m_references.end() ? nullptr : &found->second;
}

const QvEntityReferenceIndex::Faces& QvEntityReferenceIndex::FindFaces(
    const QvgCountedObject* body) const {
  static const Faces none;
  const auto found = m_faces.find(body);
  return found == m_faces.end() ? none : found->second;
}

const QvEntityReferenceIndex::Given* QvEntityReferences::Find(const QvStep* entity) const {
  const QvEntityReferences* references = this;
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
  QvString name(entity.NameVal());
  const QvCoordinateSystem* coordinateSystem = nullptr;
  if (const auto* given = father.m_references ? father.m_references->Find(&entity) : nullptr) {
    coordinateSystem = given->last->CoordinateSystem();
    if (source && given->named) name = given->named->NameVal();
    source = given->last->Source();
  }
  PushSource(source, father, colourLed);
  for (const QvEntityFilters* filters = m_entityFilters; filters; filters = filters->above) {
    if (filters->nearest->Shows(entity)) continue;
    m_show = false;
    m_noShowFromFilterAbove = true;
  }
  m_name = name;
  m_coordinateSystem = coordinateSystem;
}

void QvCascadedAttributes::PushSource(const QvSource* source, const QvCascadedAttributes& father,
                                      bool colourLed) {
  QvCascadedAttributes::operator=(father);
  if (source) {
    const QvGraphics& graphics = source->Graphics();
    m_removed = m_removed || graphics.Removed();
    if (!m_noShowFromFilterAbove && TakesValue(QvGraphics::kHeritageShow, graphics)) {
      m_show = graphics.Show();
    }
    const bool hasLayer = graphics.LayerIndex() != QvGraphics::kNone;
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
  if (m_heritage.ForceHeritage(attribute, /*son=*/true)) return insists;
  if (insists) {
    m_heritage.SetHeritage(attribute, true, /*son=*/true);
    return true;
  }
  if (m_heritage.ForceHeritage(attribute, /*son=*/false)) return false;
  const bool settles = graphics.ForceHeritage(attribute, /*son=*/false);
  m_heritage.SetHeritage(attribute, settles, /*son=*/false);
  return true;
}

// The same for color, line pattern and line width at once, by the son flag of the color alone.
bool QvCascadedAttributes::TakesLedValues(const QvGraphics& graphics) {
  const bool insists = graphics.ForceHeritage(QvGraphics::kHeritageColor, /*son=*/true);
  if (!insists && m_heritage.ForceHeritage(QvGraphics::kHeritageColor, /*son=*/true)) return false;
  for (const auto attribute : {QvGraphics::kHeritageColor, QvGraphics::kHeritageLinePattern,
                               QvGraphics::kHeritageLineWidth}) {
    m_heritage.SetHeritage(attribute, insists, /*son=*/true);
  }
  return true;
}

void QvCascadedAttributes::TakeStyle(const QvGraphics& graphics, bool colourLed) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  if (!styles.ValidIndex(graphics.InitialLineAttr())) return;
  const QvCategory1LineStyle& style = *styles.Value(graphics.InitialLineAttr());
  const bool takesAll = colourLed && TakesLedValues(graphics);
  const auto takes = [&](QvGraphics::EHeritage attribute) {
    return colourLed ? takesAll : TakesValue(attribute, graphics);
  };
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
  if (TakesValue(QvGraphics::kHeritageTransparency, graphics)) {
    if (style.TransparencyDefined()) {
      m_style.SetTransparency(style.Transparency());
      m_style.SetTransparencyDefined(true);
    }
    m_style.SetRenderingFlags(style);
  }
}

namespace {

// Walks all that shows below an entity, each thing once, however often it is shared.
class Marker {
 public:
  Marker(const QvFilter& filter, std::unordered_set<const QvStep*>& marked)
      : m_inclusive(filter.EntityFilterItem().IsInclusive()), m_marked(marked) {
    for (const QvPtr<QvStepEntityReference>& reference :
         filter.EntityFilterItem().EntityReferences()) {
      if (reference) m_named.insert(reference->Reference());
    }
  }

  // Tells whether the entity was marked.
  bool Visit(const QvStep* entity, bool belowNamed) {
    if (!entity) return false;
    const bool isNamed = belowNamed || m_named.count(entity) > 0;
    std::unordered_map<const QvStep*, bool>& visited = m_visited[isNamed];
    const auto [known, isNew] = visited.emplace(entity, isNamed);
    if (!isNew) return known->second;
    // A filter that shows only marked entities needs a marked way to them, and marks on all that
    // they hold.  One that hides them hides all below.
    const bool holdsNamed = (m_inclusive || !isNamed) && VisitBelow(*entity, isNamed);
    if (!isNamed && !(m_inclusive && holdsNamed)) return false;
    m_marked.insert(entity);
    return visited[entity] = true;
  }

 private:
  template <class List>
  bool VisitAll(const List& entities, bool belowNamed) {
    bool marked = false;
    for (const auto& entity : entities) marked |= Visit(entity, belowNamed);
    return marked;
  }

  bool VisitBelow(const QvStep& entity, bool isNamed) {
    if (const auto* part = QvCast<QvPartDefinition>(&entity)) {
      const bool itemsAreMarked = VisitAll(part->RepresentationItems(), isNamed);
      return VisitNotes(*part, part->Views(), isNamed) || itemsAreMarked;
    }
    if (const auto* set = QvCast<QvSet>(&entity)) {
      return VisitAll(set->RepresentationItems(), isNamed);
    }
    if (const auto* notes = QvCast<QvAnnotationSet>(&entity)) {
      return VisitAll(notes->Entities(), isNamed);
    }
    if (const auto* note = QvCast<QvAnnotationItem>(&entity)) {
      return Visit(note->Markup(), isNamed);
    }
    if (const auto* view = QvCast<QvView>(&entity)) {
      return VisitAll(view->AnnotationChildren(), isNamed);
    }
    const auto* occurence = QvCast<QvProductOccurence>(&entity);
    if (!occurence) return false;
    QvSArray<QvPtr<QvProductOccurence>> sons;
    occurence->Sons(sons);
    const bool partIsMarked = Visit(occurence->Part(), isNamed);
    const bool notesAreMarked = VisitNotes(*occurence, occurence->ViewsRecurse(), isNamed);
    return VisitAll(sons, isNamed) || partIsMarked || notesAreMarked;
  }

  bool VisitNotes(const QvAnnotatedStep& owner, const QvSArray<QvPtr<QvView>>& views,
                  bool isNamed) {
    const bool viewsAreMarked = VisitAll(views, isNamed);
    return VisitAll(owner.AnnotationEntities(), isNamed) || viewsAreMarked;
  }

  const bool m_inclusive;
  std::unordered_set<const QvStep*>& m_marked;
  std::unordered_set<const QvStep*> m_named;
  // Whether they were marked: those that are not named, and those that are, or stand below such.
  std::unordered_map<const QvStep*, bool> m_visited[2];
};

}  // namespace

QvEntityFilterIndex::QvEntityFilterIndex(const QvStep& occurence, const QvFilter& filter)
    : m_inclusive(filter.EntityFilterItem().IsInclusive()) {
  Marker(filter, m_marked).Visit(&occurence, /*belowNamed=*/false);
}
