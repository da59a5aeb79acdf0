#include "prc/model/QvProductOccurence.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "foundation/QvLimits.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvProductMarkupSerializationHelper.h"
#include "prc/graphics/QvCamera.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvLight.h"
#include "prc/graphics/QvSceneDisplayParameters.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/graphics/QvView.h"
#include "prc/model/CollectOccurences.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductInformationGeneric.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

QvProductOccurence::QvProductOccurence() = default;

QvProductOccurence::~QvProductOccurence() { LeaveSons(); }

// Those below may live on, held by others.
void QvProductOccurence::LeaveSons() {
  for (const QvPtr<QvProductOccurence>& son : m_sons) {
    if (son && son->m_father == this) son->m_father = nullptr;
  }
  if (m_external && m_external->m_father == this) m_external->m_father = nullptr;
}

// Called behind a link to `other` that is no more; there may be a second one.
void QvProductOccurence::Leave(QvProductOccurence* other) {
  if (!other || other->m_father != this) return;
  if (m_external != other && m_sons.FindElement(other) < 0) other->m_father = nullptr;
}

// Links

static bool stLeadsTo(const QvPtr<QvProductOccurence>& from, const QvProductOccurence* to) {
  QvSArray<QvPtr<QvProductOccurence>> roots, all;
  roots.Add(from);
  CollectOccurences(roots, kCollectStored, all);
  return std::find(all.begin(), all.end(), to) != all.end();
}

// An import links an occurrence only to those that are complete.  As nothing leads to it yet, their
// heights then tell all there is to know.
bool QvProductOccurence::AcceptLink(const QvPtr<QvProductOccurence>& other, bool asFather) {
  ForgetSizes();
  if (!other) return true;
  unsigned int depth = 0, fathers = 0;
  bool hasOtherWays = false;
  for (const QvProductOccurence* above = this; above; above = above->m_father) {
    if (above == other) return false;
    hasOtherWays |= above->m_depth > 0;
    depth = std::max(depth, above->m_depth + fathers++);
  }
  if (depth + other->m_height >= kMaxNesting) return false;
  if (hasOtherWays && other->m_height > 0 && stLeadsTo(other, this)) return false;

  unsigned int height = other->m_height;
  for (QvProductOccurence* above = this; above; above = above->m_father) {
    above->m_height = std::max(above->m_height, ++height);
  }
  const bool isMoved = asFather && other->m_father && other->m_father != this;
  if (isMoved) other->m_depth = other->Depth();  // its father so far still links to it
  if (isMoved || !asFather) other->m_depth = std::max(other->m_depth, depth + 1);
  if (asFather) other->m_father = this;
  return true;
}

unsigned int QvProductOccurence::Depth() const {
  unsigned int depth = 0, fathers = 0;
  for (const QvProductOccurence* above = this; above; above = above->m_father) {
    depth = std::max(depth, above->m_depth + fathers++);
  }
  return depth;
}

// Its own, and those of all above it.
void QvProductOccurence::ForgetSizes() {
  for (QvProductOccurence* above = this; above; above = above->m_father) above->m_unfoldedSize = 0;
}

int QvProductOccurence::AddProductOccurence(const QvPtr<QvProductOccurence>& son) {
  if (!AcceptLink(son, /*asFather=*/true)) return -1;
  return static_cast<int>(m_sons.Add(son));
}

// The father may still link to it.
void QvProductOccurence::RemoveFather() {
  m_depth = Depth();
  m_father = nullptr;
}

int QvProductOccurence::RemoveProductOccurence(const QvPtr<QvProductOccurence>& son) {
  const QvPtr<QvProductOccurence> removed = son;  // `son` may be the list's own
  const int place = m_sons.Remove(removed);
  if (place >= 0) {
    // The freed slot would hold it until another son comes, and it may take this one in.
    m_sons.GetDataArray()[m_sons.GetSize()] = nullptr;
    Leave(removed);
  }
  ForgetSizes();
  return place;
}

void QvProductOccurence::RemoveOccurences() {
  QvSArray<QvPtr<QvProductOccurence>> sons;
  std::swap(sons, m_sons);
  for (const QvPtr<QvProductOccurence>& son : sons) Leave(son);
  ForgetSizes();
}

enum_QvStatus QvProductOccurence::SetProductPrototypeData(
    const QvPtr<QvProductOccurence>& prototype) {
  if (!AcceptLink(prototype, /*asFather=*/false)) return kStatusSevere;
  m_prototype = prototype;
  return kStatusOk;
}

enum_QvStatus QvProductOccurence::SetExternal(const QvPtr<QvProductOccurence>& external) {
  if (!AcceptLink(external, /*asFather=*/true)) return kStatusSevere;
  const QvPtr<QvProductOccurence> old = m_external;
  m_external = external;
  Leave(old);
  return kStatusOk;
}

enum_QvStatus QvProductOccurence::SetProductPrototype(const QvPtr<QvProductOccurence>& prototype,
                                                      bool withSons) {
  if (prototype->UnfoldedSize() > kMaxUnfoldedOccurences) return kStatusSevere;
  QV_RETURN_IF_FAILED(SetProductPrototypeData(prototype));
  m_status.SetIsInternal(prototype->m_status.IsInternal());
  m_status.SetIsTerminal(prototype->m_status.IsTerminal());
  const auto makeInstance = [](const QvPtr<QvProductOccurence>& of) {
    const QvPtr<QvProductOccurence> instance = new QvProductOccurence;
    if (of->Source()) instance->SetSource(new QvSource(*of->Source()));
    instance->SetProductPrototype(of, /*withSons=*/true);
    instance->SetSuppressed(of->IsSuppressed());
    return instance;
  };
  if (withSons) {
    for (const QvPtr<QvProductOccurence>& son : prototype->ProductOccurences()) {
      if (son) AddProductOccurence(makeInstance(son));
    }
  }
  if (prototype->External()) SetExternal(makeInstance(prototype->External()));
  return kStatusOk;
}

int QvProductOccurence::DuplicateProductOccurence(const QvProductOccurence& source) {
  if (source.UnfoldedSize() > kMaxUnfoldedOccurences) return -1;
  if (source.Source()) SetSource(new QvSource(*source.Source()));
  m_part = source.m_part;
  SetProductInformation(source.m_information);
  m_status = source.m_status;
  int count = 0;
  const QvSArray<QvPtr<QvProductOccurence>> sons = source.m_sons;  // `source` may be this one
  for (const QvPtr<QvProductOccurence>& son : sons) {
    if (!son) continue;
    const QvPtr<QvProductOccurence> copy = new QvProductOccurence;
    copy->DuplicateProductOccurence(*son);
    if (AddProductOccurence(copy) < 0) return -1;
    ++count;
  }
  return count;
}

void QvProductOccurence::FillFromTemporary(const QvProductOccurence& other) {
  if (other.Source()) SetSource(new QvSource(*other.Source()));
  if (const QvgArrayOfAdditionalData* data = other.ArrayOfAdditionalData()) {
    SetArrayOfAdditionalData(data->MakeCopy(), /*keepOld=*/false);
  }
}

// What no other occurrence shares

template <class T>
static void stKeepOwn(QvPtr<T>& kept, T* given) {
  if (given != kept) kept = given && given->IsOwned() ? Clone(*given) : given;
}

void QvProductOccurence::SetLocationData(QvTransformation3d* location) {
  stKeepOwn(m_location, location);
}

void QvProductOccurence::SetProductInformation(QvProductInformation* information) {
  stKeepOwn(m_information, information);
}

void QvProductOccurence::SetEntityFilter(QvFilter* filter) { stKeepOwn(m_entityFilter, filter); }

// Small lists

int QvProductOccurence::AddDisplayFilter(const QvPtr<QvFilter>& filter) {
  return filter ? m_displayFilters.AddUnique(filter) : -1;
}

void QvProductOccurence::AddStepEntityReference(const QvPtr<QvStepEntityReference>& reference) {
  m_entityReferences.Add(reference);
}

int QvProductOccurence::RemoveStepEntityReference(const QvPtr<QvStepEntityReference>& reference) {
  return m_entityReferences.Remove(QvPtr<QvStepEntityReference>(reference));
}

// What it shows

const QvSArray<QvPtr<QvProductOccurence>>& QvProductOccurence::ProductOccurences() const {
  const QvProductOccurence* shown = this;
  while (shown->m_sons.GetSize() == 0 && shown->m_prototype) shown = shown->m_prototype;
  return shown->m_sons;
}

// Sons replace those of the prototype, or the external data where the prototype shows nothing else.
// Beside sons the external data stays.
const QvPtr<QvProductOccurence>& QvProductOccurence::External() const {
  const QvProductOccurence* shown = this;
  bool hasSons = false;
  for (; !shown->m_external && shown->m_prototype; shown = shown->m_prototype) {
    hasSons |= shown->m_sons.GetSize() > 0;
  }
  const bool isReplaced = hasSons && shown->ProductOccurences().GetSize() == 0;
  return isReplaced ? m_external : shown->m_external;
}

void QvProductOccurence::Sons(QvSArray<QvPtr<QvProductOccurence>>& sons) const {
  sons = ProductOccurences();
  const QvProductOccurence* shown = this;
  // An empty shell shows what its external data shows; beside other sons the external data is
  // one more of them.
  while (const QvPtr<QvProductOccurence>& external = shown->External()) {
    if (sons.GetSize() > 0) {
      sons.Add(external);
      break;
    }
    shown = external;
    sons = shown->ProductOccurences();
  }
}

bool QvProductOccurence::HasSons() const {
  const QvProductOccurence* shown = this;
  while (shown->ProductOccurences().GetSize() == 0) {
    shown = shown->External();
    if (!shown) return false;
  }
  return true;
}

const QvPtr<QvPartDefinition>& QvProductOccurence::Part() const {
  const QvProductOccurence* shown = this;
  while (true) {
    for (const QvProductOccurence* p = shown; p; p = p->m_prototype) {
      if (p->m_part) return p->m_part;
    }
    const QvPtr<QvProductOccurence>& external = shown->External();
    if (!external || shown->ProductOccurences().GetSize() > 0) return shown->m_part;
    shown = external;
  }
}

// Whether a place moves nothing, but for what rounding left where a writer has cancelled places.  In
// single precision that is a few ten-millionths of how far they reach: `own` is such a place, and
// parts reach that far, too.
static bool stMovesNothing(const QvTransformation3d& place, const QvTransformation3d* own) {
  constexpr double kRounding = 1e-6, kSizeOfParts = 100;
  QvMatrix matrix, ownMatrix;
  place.GetMatrix(matrix);
  if (own) own->GetMatrix(ownMatrix);
  const double reach = std::max(kSizeOfParts, ownMatrix.GetTranslation().length());
  if (matrix.GetTranslation().length() > kRounding * reach) return false;
  matrix.SetTranslation(0, 0, 0);
  return matrix.IsEqualTo(QvMatrix(), kRounding);
}

// The place of an occurrence that is its external data's, its own or its prototype's.  The root of
// another file may say that it stands at its own origin: that moves nobody, and is no answer.
// Beside other sons it stands at its place itself.
// Nobody is asked twice in a query: records that name the same one both ways would double the
// questions at each step.  And sons and external data that an instance has from its prototype are
// not looked for again there, since that leads through the whole chain behind it.
static const QvPtr<QvTransformation3d>* stLocation(
    const QvProductOccurence& occurence, std::unordered_set<const QvProductOccurence*>& asked) {
  bool hasNewSons = true, hasNewExternal = true, isShell = false;
  const QvProductOccurence* from = &occurence;
  for (; from && asked.insert(from).second; from = from->ProductPrototype()) {
    if (hasNewSons) isShell = from->ProductOccurences().GetSize() == 0;
    const QvProductOccurence* external = isShell && hasNewExternal ? from->External() : nullptr;
    if (external) {
      const auto* location = stLocation(*external, asked);
      if (location && !stMovesNothing(**location, from->LocationData())) return location;
    }
    if (from->LocationData()) return &from->LocationData();
    hasNewSons = from->ProductOccurencesData().GetSize() > 0;
    hasNewExternal = hasNewSons || from->ExternalData();
  }
  return nullptr;
}

const QvPtr<QvTransformation3d>& QvProductOccurence::Location() const {
  std::unordered_set<const QvProductOccurence*> asked;
  const QvPtr<QvTransformation3d>* location = stLocation(*this, asked);
  return location ? *location : m_location;
}

const QvPtr<QvProductOccurence>& QvProductOccurence::StandsFor() const {
  return m_prototype || m_sons.GetSize() > 0 ? m_prototype : m_external;
}

template <class List, class Owner>
const List& QvProductOccurence::NearestList(List Owner::*list) const {
  const QvProductOccurence* shown = this;
  while ((shown->*list).GetSize() == 0 && shown->StandsFor()) shown = shown->StandsFor();
  return shown->*list;
}

const QvSArray<QvPtr<QvView>>& QvProductOccurence::ViewsRecurse() const {
  return NearestList(&QvProductOccurence::m_views);
}

const QvSArray<QvPtr<QvAnnotationEntity>>& QvProductOccurence::AnnotationEntities() const {
  return NearestList(&QvProductOccurence::m_annotationEntities);
}

const QvSArray<QvPtr<QvStepEntityReference>>& QvProductOccurence::StepEntityReferences() const {
  return NearestList(&QvProductOccurence::m_entityReferences);
}

const wchar_t* QvProductOccurence::OccurenceName() const {
  for (const QvProductOccurence* shown = this; shown; shown = shown->StandsFor()) {
    if (shown->HasName()) return shown->NameVal();
  }
  return nullptr;
}

const QvPtr<QvProductInformation>& QvProductOccurence::ShallowestProductInformation() const {
  const QvProductOccurence* shown = this;
  while (!shown->m_information && shown->m_prototype) shown = shown->m_prototype;
  return shown->m_information;
}

const QvPtr<QvProductInformation>& QvProductOccurence::DeepestProductInformation() const {
  const QvProductOccurence* shown = this;
  while (shown->StandsFor()) shown = shown->StandsFor();
  return shown->m_information;
}

const QvProductOccurence& QvProductOccurence::DeepestPrototypeOrExternal() const {
  const QvProductOccurence* shown = this;
  while (shown->m_prototype || shown->m_external) {
    shown = shown->m_prototype ? shown->m_prototype : shown->m_external;
  }
  return *shown;
}

const QvProductOccurenceStatus& QvProductOccurence::DeepestProductOccurenceStatus() const {
  return DeepestPrototypeOrExternal().m_status;
}

bool QvProductOccurence::IsContainer(bool* isDefault) const {
  return DeepestProductOccurenceStatus().IsContainer(isDefault);
}

bool QvProductOccurence::IsConfig(bool* isDefault) const {
  return DeepestProductOccurenceStatus().IsConfig(isDefault);
}

const QvSource* QvProductOccurence::RelationshipSource() const {
  const QvProductOccurence* shown = this;
  while (shown->ProductOccurences().GetSize() == 0 && shown->m_prototype &&
         shown->m_prototype->Source()) {
    shown = shown->m_prototype;
  }
  return shown->Source();
}

EModellerType QvProductOccurence::ModellerType() const {
  const QvPtr<QvProductInformation>& information = DeepestProductInformation();
  return information ? information->ModellerType() : kModellerNone;
}

QvProductSettings QvProductOccurence::Settings() const {
  const QvPtr<QvProductInformation>& information = DeepestProductInformation();
  return information ? information->Settings() : QvProductSettings();
}

const QvArrayOfModellerAttributes* QvProductOccurence::GetModellerAttributes() const {
  for (const QvProductOccurence* shown = this; shown; shown = shown->m_prototype) {
    if (const auto* attributes = shown->QvPRCAllBase::GetModellerAttributes()) return attributes;
  }
  return nullptr;
}

QvArrayOfModellerAttributes* QvProductOccurence::GetModellerAttributes() {
  return const_cast<QvArrayOfModellerAttributes*>(
      static_cast<const QvProductOccurence*>(this)->GetModellerAttributes());
}

void QvProductOccurence::CopyModellerAttributes(QvSArray<QvModellerAttribute>& attributes,
                                                bool merge) const {
  // Merged at once: there may be a thousand lists, and each merging looks at all that is there.
  QvArrayOfModellerAttributes all;
  const auto add = [&](const QvArrayOfModellerAttributes* from) {
    if (!from) return;
    for (const QvModellerAttribute& attribute : from->ModellerAttributes()) {
      all.ModellerAttributes().Add(attribute);
    }
  };
  if (const QvPtr<QvPartDefinition>& part = Part()) add(part->GetModellerAttributes());
  std::vector<const QvProductOccurence*> chain;
  for (const QvProductOccurence* from = this; from; from = from->StandsFor()) chain.push_back(from);
  for (auto from = chain.rbegin(); from != chain.rend(); ++from) {
    add((*from)->QvPRCAllBase::GetModellerAttributes());
  }
  all.CopyAttributes(attributes, merge);
}

void QvProductOccurence::CollectAllParts(QvSArray<QvPtr<QvPartDefinition>>& parts) {
  const QvPtrProtect protect(this);  // perhaps nobody else counts it
  QvSArray<QvPtr<QvProductOccurence>> self;
  self.Add(this);
  CollectParts(self, parts);
}

// Sizes, which never wrap.
unsigned int QvProductOccurence::ShownBelow() const {
  unsigned int size = 0;
  QvSArray<QvPtr<QvProductOccurence>> sons;
  Sons(sons);
  for (const QvPtr<QvProductOccurence>& son : sons) {
    if (son) size = UIntSaturatedAddition(size, son->UnfoldedSize());
  }
  return size;
}

unsigned int QvProductOccurence::UnfoldedSize() const {
  if (m_unfoldedSize == 0) {
    const QvPtr<QvPartDefinition>& part = Part();
    const unsigned int items = part ? part->ItemCount() : 0;
    // Where many others are asked for what a node shows, it takes as long as several.
    constexpr unsigned int kAskedInTimeOfNode = 4;
    unsigned int asked = 0;
    for (const QvProductOccurence* from = StandsFor(); from; from = from->StandsFor()) ++asked;
    const unsigned int own = 1 + asked / kAskedInTimeOfNode;
    m_unfoldedSize = UIntSaturatedAddition(UIntSaturatedAddition(own, items), ShownBelow());
  }
  return m_unfoldedSize;
}

// Reading

int QvProductOccurence::Deserialize2(QvDeserialization* reader) {
  QvProductOccurenceToSerialize* record = reader->Helper()->CurrentOccurence();
  if (!reader->ModelFile() || !record) return reader->Fail();
  if (!QvStep::Deserialize2(reader)) return 0;
  reader->Helper()->AddEntityByIdentifier(this);
  if (!record->DeserializeAllReferences2(reader)) return 0;
  if (!ReadProductInformation(reader)) return 0;

  bool hasLocation = false;
  if (!reader->Read(hasLocation)) return 0;
  if (hasLocation && !reader->DeserializeTransformation3d(m_location)) return 0;
  if (!ReadLists(reader)) return 0;
  return reader->EndRecord(kPrcProductOccurence, QvDeserialization::kUserDataTolerated);
}

// The flags, the unit, and how far the product was loaded when the file was written.
int QvProductOccurence::ReadProductInformation(QvDeserialization* reader) {
  const bool hasStatus = reader->FileVersion() > 7042;
  unsigned int behaviour = 0;
  if (hasStatus && !reader->get_bits(8, &behaviour)) return reader->Fail();

  const QvPtr<QvProductInformationGeneric> information = new QvProductInformationGeneric;
  if (!information->DeserializeUnit2(reader)) return 0;
  if (hasStatus) {
    unsigned int flags = 0;
    int status = 0;
    if (!reader->get_bits(8, &flags) || !reader->get_integer(&status)) return reader->Fail();
    m_status.SetFromFlagsAndStatus(static_cast<unsigned char>(flags), status);
    m_status.SetIsSuppressed((behaviour & 1) != 0);  // whatever the flags say
  } else {
    bool isInternal = false;
    if (!reader->Read(isInternal)) return 0;
    m_status.SetIsInternal(isInternal);
  }
  m_information = information;
  return 1;
}

int QvProductOccurence::ReadLists(QvDeserialization* reader) {
  if (!reader->ReadRecords(kPrcEntityReference, m_entityReferences)) return 0;
  if (!QvProductMarkupSerializationHelper(m_annotationEntities).Deserialize2(reader)) return 0;
  if (!reader->ReadRecords(kPrcView, m_views)) return 0;
  if (!reader->ReadOptionalRecord(kPrcFilter, m_entityFilter)) return 0;
  if (!reader->ReadRecords(kPrcFilter, m_displayFilters)) return 0;
  if (reader->FileVersion() <= 7030) return ReadOldLightsAndCameras(reader);
  return reader->ReadRecords(kPrcSceneDisplayParameters, m_sceneDisplayParameters);
}

// Nobody shows these; they are read to get past them.
int QvProductOccurence::ReadOldLightsAndCameras(QvDeserialization* reader) {
  const auto readLight = [&] {
    QvPtr<QvLight> light;
    return QvLight::DeserializeQvLight2(reader, light);
  };
  const auto readCamera = [&] {
    const QvPtr<QvCamera> camera = new QvCamera;
    return camera->Deserialize2(reader);
  };
  return reader->ReadList(readLight) &&
         reader->ReadTypedList(kPrcSceneDisplayParameters, readCamera);
}
