/*
 * Merges lists of attributes by title and reads such a list from a file.
 */
#include "prc/model/QvArrayOfModellerAttributes.h"

#include <map>
#include <string>

#include "prc/reading/QvDeserialization.h"

static std::wstring stTitle(const QvModellerAttribute& attribute) {
  const QvString title = attribute.GetAttributeTitle();
  // A missing title counts as an empty one, so attributes without titles replace each other.
  return title.val() ? std::wstring(title.val()) : std::wstring();
}

void QvArrayOfModellerAttributes::CopyAttributes(QvSArray<QvModellerAttribute>& target,
                                                 bool replaceSameTitle) const {
  if (!replaceSameTitle) {
    target.Append(m_attributes);
    return;
  }
  std::map<std::wstring, unsigned int> places;  // the first attribute of each title
  for (unsigned int i = 0; i < target.GetSize(); ++i) places.emplace(stTitle(target[i]), i);
  for (const QvModellerAttribute& attribute : m_attributes) {
    // New titles are entered as well, so a later duplicate in the source overwrites the earlier
    // one. With A, B, A in the target and A, C, C to copy, place 0 is overwritten, C goes to place
    // 3, and the second C overwrites that.
    const auto [place, isNew] = places.emplace(stTitle(attribute), target.GetSize());
    if (isNew) {
      target.Add(attribute);
    } else {
      target[place->second] = attribute;
    }
  }
}

int QvArrayOfModellerAttributes::DeserializeBlock(QvDeserialization* reader,
                                                  QvPtr<QvArrayOfModellerAttributes>& attributes) {
  attributes = nullptr;
  return reader->ReadTypedList(kPrcModellerAttribute, [&] {
    QvModellerAttribute attribute;
    if (!attribute.Deserialize2(reader)) return 0;
    // Made with the first attribute, so that an empty block leaves null.
    if (!attributes) attributes = new QvArrayOfModellerAttributes;
    attributes->ModellerAttributes().Add(std::move(attribute));
    return 1;
  });
}
