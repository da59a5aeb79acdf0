#include "plugin/MetadataWriter.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <cwchar>

#include "foundation/QvLimits.h"
#include "foundation/QvPlainNumbers.h"
#include "foundation/QvUnicode.h"
#include "host/interface/e3_NODE.h"
#include "host/scene/GetMeta.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"

template <class Number>
static std::string stFormat(const char* format, Number value) {
  char text[32];
  std::snprintf(text, sizeof text, format, value);
  return text;
}

static std::string stValueText(const QvSingleModellerAttribute& attribute) {
  switch (attribute.AttributeType()) {
    case kAttributeInteger: return stFormat("%d", attribute.Integer());
    case kAttributeReal: {
      const QvPlainNumbers plainNumbers;
      return stFormat("%g", attribute.Real());
    }
    case kAttributeTime: {
      QvString text;
      QvStringFromTimeT(attribute.Time(), text);
      return QvToUTF8(text);
    }
    case kAttributeText: return attribute.Text() ? attribute.Text() : "";
    case kAttributeNone: break;
  }
  return "";
}

static bool stBeginsWith(const QvString& text, const wchar_t* start) {
  return std::wcsncmp(text.val(), start, std::wcslen(start)) == 0;
}

// The host takes "#10-32 thread" and all that begins like it for the number 10, unless a space
// stands before it.
static std::string stKey(const QvString& title) {
  const std::string key = QvToUTF8(title);
  const bool looksLikeNumber = key[0] == '#' && key[1] >= '0' && key[1] <= '9';
  return looksLikeNumber ? " " + key : key;
}

// A long text counts as several entries.
static unsigned long long stEntriesFor(std::size_t letters) {
  constexpr std::size_t kUsualLength = 100;
  return 1 + letters / kUsualLength;
}

// The parameter that takes where the part lies on the earth: texts that the host reads itself.  0
// for other attributes.
static int stParameterOf(const QvString& title) {
  if (stBeginsWith(title, L"__PRC_RESERVED_ATTRIBUTE_GeoRefProj")) {
    return kParamGeoReferenceProjection;
  }
  if (stBeginsWith(title, L"__PRC_RESERVED_ATTRIBUTE_GeoMasterProj")) {
    return kParamGeoMasterProjection;
  }
  return 0;
}

static bool stIsMetadata(const QvString& title) {
  return !stBeginsWith(title, L"__PRC_RESERVED_ATTRIBUTE") &&
         !stBeginsWith(title, L"__PRC_EXTERNAL_ATTRIBUTE");
}

// What it takes to read them: entries, also those that show nothing.
static unsigned long long stSizeOf(const QvArrayOfModellerAttributes& attributes) {
  unsigned long long size = 0;
  for (const QvModellerAttribute& attribute : attributes.ModellerAttributes()) {
    std::size_t letters = attribute.InternalAttributeTitle().GetLength();
    for (const QvSingleModellerAttribute& entry : attribute.SingleModellerAttributes()) {
      letters += entry.InternalAttributeTitle().GetLength();
      if (entry.Text()) letters += std::strlen(entry.Text());
    }
    const unsigned int count = attribute.SingleModellerAttributes().GetSize();
    size += std::max(count, 1u) - 1 + stEntriesFor(letters);
  }
  return size;
}

// What takes time and no room, in relation: to ask whether a nearer attribute replaces one, to write
// an entry over another, and to read one again.
constexpr unsigned int kWorkOfAsking = 1, kWorkOfReplacing = 4, kWorkOfReading = 16;

void MetadataWriter::Limit(unsigned long long fileSize) {
  m_room.left = MetadataEntriesFor(fileSize);
  m_work.left = kWorkOfReading * MetadataReadingsFor(fileSize);
  m_longTitles.Limit(fileSize);
}

void MetadataWriter::Shown::Add(const QvModellerAttribute& attribute, NodeNames& longTitles) {
  const QvString title = attribute.GetAttributeTitle();
  const std::string key = stKey(title);
  const std::size_t length = title.GetLength();
  // Ten thousand entries may repeat a title of a million letters.
  const auto keyOfEntry = [&](const QvString& entryTitle) {
    const std::size_t letters = longTitles.Take(length);
    const std::string start = letters < length ? stKey(title.Left(static_cast<int>(letters))) : key;
    return start + "/" + QvToUTF8(entryTitle);
  };
  e3_var* untitled = nullptr;  // looked for once: a million entries may have a title as long
  for (const QvSingleModellerAttribute& entry : attribute.SingleModellerAttributes()) {
    const QvString entryTitle = entry.GetAttributeTitle();
    if (entryTitle.IsEmpty() && !untitled) untitled = basic.At(key.c_str());
    *(entryTitle.IsEmpty() ? untitled : basic.At(keyOfEntry(entryTitle).c_str())) =
        stValueText(entry).c_str();
  }
}

void MetadataWriter::Shown::AddParameter(int parameter, const QvModellerAttribute& attribute) {
  for (const QvSingleModellerAttribute& entry : attribute.SingleModellerAttributes()) {
    const std::string text = entry.AttributeType() == kAttributeText ? stValueText(entry) : "";
    if (!text.empty()) parameters.emplace_back(parameter, text);
  }
}

void MetadataWriter::Shown::Measure() {
  e3_varObject* const entries = static_cast<e3_varObject*>(basic);
  for (int i = 0; entries && i < entries->size(); ++i) {
    size += stEntriesFor(std::strlen(entries->KeyAt(i, nullptr)) + entries->ValueAt(i)->size());
  }
}

// A list is kept when it is asked for a second time.  To keep them all takes longer than to read
// them, since the nodes to come would have to fit into the holes that they leave.  To free some for
// others would take as long, so once enough are kept, further ones are read each time.
const MetadataWriter::List& MetadataWriter::Find(const QvArrayOfModellerAttributes& attributes,
                                                 bool isOfOccurence) {
  const auto known = m_keptLists.find(&attributes);
  if (known != m_keptLists.end()) return known->second;
  constexpr unsigned long long kMostKept = 300000;  // an entry takes some 200 bytes
  const bool isFirst = m_asked.insert(&attributes).second;
  const bool isKept = !isFirst && m_kept < kMostKept;
  if (!isFirst) m_work.Spend(kWorkOfReading * stSizeOf(attributes));
  List& list = isKept ? m_keptLists[&attributes] : m_lists.emplace_back();
  Read(attributes, isOfOccurence, list);
  if (isKept) {
    for (const Shown& shown : list.shown) m_kept += 1 + shown.size;
  }
  return list;
}

// Of several attributes of an occurrence with one title the last one counts.  Those of a part may
// hold other entries each, and all of them show.
void MetadataWriter::Read(const QvArrayOfModellerAttributes& attributes, bool isOfOccurence,
                          List& list) {
  std::unordered_map<unsigned int, std::size_t> places;  // in `shown`, by title
  for (const QvModellerAttribute& attribute : attributes.ModellerAttributes()) {
    const QvString title = attribute.GetAttributeTitle();
    if (title.IsEmpty()) continue;
    const int parameter = stParameterOf(title);
    if (parameter == 0 && !stIsMetadata(title)) continue;
    list.hasMetadata |= parameter == 0;

    unsigned int number = 0;
    if (isOfOccurence) {
      number = m_titles.emplace(title.val(), m_titles.size()).first->second;
      list.titles.insert(number);
    }
    const auto [place, isFirst] = places.emplace(number, list.shown.size());
    if (isFirst) list.shown.emplace_back();
    Shown& shown = list.shown[place->second];
    if (isOfOccurence) shown = {};
    shown.title = number;
    if (parameter != 0) {
      shown.AddParameter(parameter, attribute);
    } else {
      shown.Add(attribute, m_longTitles);
    }
  }
  const auto isEmpty = [](const Shown& shown) {
    return shown.basic.Type() == kVarVoid && shown.parameters.empty();
  };
  list.shown.erase(std::remove_if(list.shown.begin(), list.shown.end(), isEmpty),
                   list.shown.end());
  for (Shown& shown : list.shown) shown.Measure();
}

void MetadataWriter::Write(Target& target, const Shown& shown) {
  for (const auto& [parameter, text] : shown.parameters) {
    const plain::TextBlock block = {text.size() + 1, text.c_str()};
    target.hasAccepted &= target.node.SetParam(parameter, e3_Address(&block), kValueBlob) != 0;
    m_room.Spend(stEntriesFor(text.size()));
  }
  if (shown.basic.Type() != kVarObject || target.basic.Type() != kVarObject) return;

  const int before = target.basic.size(), count = shown.basic.size();
  static_cast<e3_varObject*>(shown.basic)
      ->merge_to(static_cast<e3_varObject*>(target.basic), /*overwrite=*/1);
  const int added = target.basic.size() - before;
  m_entries += added;
  // An occurrence may replace entries of its part, and takes their room.
  const unsigned long long replacing = count - added, size = shown.size * replacing / count;
  const unsigned long long taken = std::min(size, target.room);
  target.room = target.room - taken + shown.size - size;
  m_room.Spend(shown.size - taken);
  m_work.Spend(kWorkOfReplacing * replacing);
}

// What nearer lists have under the same title replaces an attribute, even without values.
void MetadataWriter::Write(Target& target, const List& list,
                           const std::vector<const List*>& nearer) {
  if (list.hasMetadata && target.basic.Type() != kVarObject) {
    target.basic = GetMeta(&target.node, "Basic", /*add=*/1);
  }
  for (const Shown& shown : list.shown) {
    const auto replaces = [&](const List* other) {
      m_work.Spend(kWorkOfAsking);
      return other->titles.count(shown.title) > 0;
    };
    if (std::none_of(nearer.begin(), nearer.end(), replaces)) Write(target, shown);
  }
}

bool MetadataWriter::Write(e3_NODE& node, const QvPRCAllBase& entity) {
  const auto* occurence = QvCast<QvProductOccurence>(&entity);
  const QvPRCAllBase* const first = occurence ? occurence->Part().Value() : &entity;
  const QvArrayOfModellerAttributes* const all = first ? first->GetModellerAttributes() : nullptr;
  std::vector<const QvArrayOfModellerAttributes*> ofOccurences;  // from the nearest on
  for (; occurence; occurence = occurence->StandsFor()) {
    const QvArrayOfModellerAttributes* const own = occurence->GetModellerAttributesData();
    if (own) ofOccurences.push_back(own);
  }
  if (!all && ofOccurences.empty()) return true;
  if (m_room.left == 0 || m_work.left == 0) {
    m_hasLeftOut = true;
    return true;
  }
  m_lists.clear();

  // Those of the part come first, so that the occurrence's own win.
  Target target = {node, {}};
  if (all) Write(target, Find(*all, /*isOfOccurence=*/false), {});
  std::vector<const List*> nearer;
  for (const auto* attributes : ofOccurences) {
    nearer.push_back(&Find(*attributes, /*isOfOccurence=*/true));
  }
  while (!nearer.empty()) {
    const List& farthest = *nearer.back();
    nearer.pop_back();
    Write(target, farthest, nearer);
  }
  return target.hasAccepted;
}
