#include "plugin/QvNuvoCascadedAttributes.h"

#include <string>
#include <string_view>
#include <utility>

#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneNodes.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/reading/QvUniqueNameForPdf.h"

QvNuvoGlobalHelper* QvNuvoCascadedAttributes::stm_psGlobalHelper = nullptr;
QvPMITessellationBuilder* QvNuvoCascadedAttributes::stm_psPMITessellationBuilder = nullptr;

void QvNuvoCascadedAttributes::Push(const QvStep& entity, const QvNuvoCascadedAttributes& father) {
  QvCascadedAttributes::Push(entity, father);
  m_suffix = father.m_suffix;
  m_hiddenLayers = father.m_hiddenLayers;
  m_unitScale = father.m_unitScale;
}

// Null for no active filter.
static QvLayers stHiddenLayers(const QvSArray<QvPtr<QvFilter>>& filters) {
  std::shared_ptr<std::bitset<0x10000>> hidden;
  for (const QvPtr<QvFilter>& filter : filters) {
    if (!filter || !filter->IsActiveFilter()) continue;
    if (!hidden) hidden = std::make_shared<std::bitset<0x10000>>();
    filter->HideLayers(*hidden);
  }
  if (hidden) hidden->reset(QvGraphics::kNone);  // what is on no layer is always shown
  return hidden;
}

void QvNuvoCascadedAttributes::SetArrayOfFilter(const QvSArray<QvPtr<QvFilter>>& filters) {
  if (filters.GetSize() == 0) return;
  auto& known = stm_psGlobalHelper->hiddenLayers;
  constexpr std::size_t kMaxKnown = 1000;  // each takes 8 kB
  if (known.size() == kMaxKnown) known.clear();
  const auto [hidden, isNew] = known.try_emplace(&filters);
  if (isNew) hidden->second = stHiddenLayers(filters);
  if (hidden->second) m_hiddenLayers = hidden->second;
}

// The two parts of a name, cut before its last point.  One without a point is all in the first.
static std::wstring_view stBeforeLastPoint(std::wstring_view name) {
  return name.substr(0, name.rfind(L'.'));
}
static std::wstring_view stFromLastPoint(std::wstring_view name) {
  return name.substr(stBeforeLastPoint(name).size());
}

static QvString stJoin(std::wstring_view first, std::wstring_view second) {
  std::wstring joined;
  joined.reserve(first.size() + second.size());
  return QvString(joined.append(first).append(second).c_str());
}

// Where an occurrence has no identifier it may be a long text, which all names below repeat.
static QvString stSuffix(std::wstring_view suffix) {
  auto* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  return stJoin(suffix.substr(0, helper ? helper->names.Take(suffix.size()) : suffix.npos), {});
}

// What an occurrence is called, without its identifier: where it has no name of its own, that of
// the one that it stands for.
static std::wstring_view stOccurenceName(const QvProductOccurence* occurence) {
  for (; occurence && occurence->HasName(); occurence = occurence->StandsFor()) {
    const std::wstring_view name = NameForNode(occurence->NameVal());
    if (name.rfind(L'.') != 0) return stBeforeLastPoint(name);
  }
  return {};
}

int QvNuvoCascadedAttributes::ComputeUniqueNameID(const QvStep& entity) {
  if (!entity.HasName()) return 0;
  const std::wstring_view localName = NameForNode(entity.NameVal());
  const std::wstring_view identifier = stFromLastPoint(localName);

  const auto* occurence = QvCast<QvProductOccurence>(&entity);
  if (occurence && !identifier.empty()) {
    m_suffix = std::make_shared<std::wstring>(identifier);
    const std::wstring_view name = stOccurenceName(occurence);
    if (!name.empty()) {
      m_uniqueName = stJoin(name, identifier);
      return 1;
    }
  }

  // A reference may call the entity otherwise.  It keeps its identifier.
  const bool mayBeRenamed = Name() && Name() != entity.NameVal() && !identifier.empty();
  const std::wstring_view given = mayBeRenamed ? NameForNode(Name()) : std::wstring_view();
  const QvString name = given.find(L'.') != given.npos
                            ? stJoin(stBeforeLastPoint(given), identifier)
                            : stJoin(localName, {});
  m_uniqueName = QvUniqueNameForPdf::BuildCompoundName(name, m_suffix ? stSuffix(*m_suffix) : L"");
  return 1;
}
