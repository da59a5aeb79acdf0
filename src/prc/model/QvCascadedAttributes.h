#pragma once

#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvGraphics.h"

class QvCoordinateSystem;
class QvFilter;
class QvSource;
class QvStep;
class QvStepEntityReference;
class QvgCountedObject;

/// The entity references that hold below an occurrence, found by the entity that they name.
class QvEntityReferenceIndex {
 public:
  explicit QvEntityReferenceIndex(const QvSArray<QvPtr<QvStepEntityReference>>& references);

  /// Of several references to an entity the last one counts, and the last name that one gives.
  struct Given {
    QvPtr<QvStepEntityReference> last;
    QvPtr<QvStepEntityReference> named;  // null when none has a name
  };
  const Given* Find(const QvStep* entity) const;  // null for none

  /// Those to single faces, by the number of the face.  The first reference to a face counts.
  /// `body` is the stored tessellation, or the exact body where there is none.
  using Faces = std::map<unsigned int, QvPtr<QvStepEntityReference>>;
  const Faces& FindFaces(const QvgCountedObject* body) const;

 private:
  void AddFace(const QvPtr<QvStepEntityReference>& reference);

  std::unordered_map<const QvStep*, Given> m_references;
  std::unordered_map<const QvgCountedObject*, Faces> m_faces;
};

/// The references that hold at a place: those of the nearest occurrence that has any, and those
/// around it.  The nearest one that names an entity counts.
struct QvEntityReferences {
  const QvEntityReferenceIndex* nearest = nullptr;
  const QvEntityReferences* above = nullptr;

  const QvEntityReferenceIndex::Given* Find(const QvStep* entity) const;  // null for none
  QvEntityReferenceIndex::Faces FindFaces(const QvgCountedObject* body) const;
};

/// What the entity filter of an occurrence shows below it: only what it names, with the way there
/// and all that it holds; or all but what it names.
class QvEntityFilterIndex {
 public:
  QvEntityFilterIndex(const QvStep& occurence, const QvFilter& filter);
  bool Shows(const QvStep& entity) const { return (m_marked.count(&entity) > 0) == m_inclusive; }
  /// Whether it shows all that the entity holds: there, but not where the same stands elsewhere.
  bool ShowsAllBelow(const QvStep& entity) const {
    return m_inclusive && m_named.count(&entity) > 0;
  }

 private:
  const bool m_inclusive;
  std::unordered_set<const QvStep*> m_named;
  std::unordered_set<const QvStep*> m_marked;  // these, and where only they show, the ways there
};

/// How an entity looks after all that stands above it: whether it is shown, its layer and its
/// style.  Each level of a walk down the tree has its own, filled from the one above:
///
///     QvCascadedAttributes attributes;
///     attributes.Push(*occurence, above);
///     if (attributes.Removed()) return;
///
/// Six attributes are handed down by the flags of QvGraphics.  An entity with either flag of an
/// attribute settles it for all below, except for those that have the son flag themselves.
class QvCascadedAttributes {
 public:
  QvCascadedAttributes() = default;
  virtual ~QvCascadedAttributes() = default;
  QvCascadedAttributes(const QvCascadedAttributes&) = default;
  QvCascadedAttributes& operator=(const QvCascadedAttributes&) = default;

  /// Becomes what `entity` looks like below `father`, references to it considered.  With
  /// `colourLed` the son flag of the color settles line pattern and width too.
  void Push(const QvStep& entity, const QvCascadedAttributes& father, bool colourLed = false);
  /// The same for something that has only a source, or not even that.
  void PushSource(const QvSource* source, const QvCascadedAttributes& father,
                  bool colourLed = false);

  bool Show() const { return m_show; }
  void SetShow(bool show) { m_show = show; }
  /// Hides all from here on down, except for what insists on its own.
  void Hide() {
    m_show = false;
    m_heritage.SetHeritage(QvGraphics::kHeritageShow, true, /*son=*/true);
  }
  bool Removed() const { return m_removed; }  // and so is all below
  unsigned short Layer() const { return m_layer; }
  void SetLayer(unsigned short layer) { m_layer = layer; }
  const QvCategory1LineStyle& Style() const { return m_style; }
  QvCategory1LineStyle& Style() { return m_style; }
  void SetStyle(const QvCategory1LineStyle& style) { m_style = style; }

  /// The entity's own name, or the one that a reference gives it; lent, and null for none.
  const wchar_t* Name() const { return m_name; }
  void SetName(const wchar_t* name) { m_name = name; }
  /// The placement that a reference gives the entity; null for none.
  const QvCoordinateSystem* CoordinateSystemEntityReference() const { return m_coordinateSystem; }

  /// The references that hold below; the caller keeps them for the walk.
  void SetStepEntityReferences(const QvEntityReferences* references) {
    m_references = references;
  }
  const QvEntityReferences* StepEntityReferences() const { return m_references; }

  /// Adds a filter to those that hold below; the caller keeps it for the walk.  What one hides, it
  /// hides with all that stands below.
  void AddEntityFilter(const QvEntityFilterIndex& filter);
  bool HasEntityFilters() const { return m_entityFilters != nullptr; }
  /// Leaves out the filters that show all below the entity.  Push does so; it is for who comes to
  /// an entity without those above it.
  void PassEntityFilters(const QvStep& entity);

  // ---- For callers; no import needs it ----------------------------------------------------------

  void SetRemoved(bool removed) { m_removed = removed; }
  /// The flags by which attributes are handed down: those of QvGraphics::EHeritage.
  bool ForceHeritage(QvGraphics::EHeritage attribute, bool son) const {
    return m_heritage.ForceHeritage(attribute, son);
  }
  void SetHeritage(QvGraphics::EHeritage attribute, bool value, bool son) {
    m_heritage.SetHeritage(attribute, value, son);
  }
  // Two marks that are handed down, and change nothing.
  bool CurrentHide() const { return m_currentHide; }
  void SetCurrentHide(bool hide) { m_currentHide = hide; }
  bool ForceHide() const { return m_forceHide; }
  void SetForceHide(bool hide) { m_forceHide = hide; }

 private:
  bool TakesValue(QvGraphics::EHeritage attribute, const QvGraphics& graphics);
  bool TakesLedValues(const QvGraphics& graphics);
  void TakeStyle(const QvGraphics& graphics, bool colourLed);

  bool m_show = true;
  bool m_removed = false;
  bool m_noShowFromFilterAbove = false;
  bool m_currentHide = false;
  bool m_forceHide = false;
  unsigned short m_layer = QvGraphics::kNone;
  QvGraphics m_heritage;  // the flags in force; nothing else of it counts
  QvCategory1LineStyle m_style;
  const wchar_t* m_name = nullptr;
  const QvEntityReferences* m_references = nullptr;
  std::shared_ptr<const std::vector<const QvEntityFilterIndex*>> m_entityFilters;  // null for none
  const QvCoordinateSystem* m_coordinateSystem = nullptr;
};
