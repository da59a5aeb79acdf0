/*
 * Stores and reads the titled values that an authoring system attaches to entities. An entry's
 * title is either free text or a catalogue number, and a single attribute adds one typed value to
 * it, while a modeller attribute adds a list of such singles. Reading follows the same layers:
 * title first, then the type and value, or the list. The setters reset whatever they do not use,
 * because the equality operators compare every field.
 */
#include "prc/model/QvModellerAttribute.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <memory>

#include "foundation/QvMessageCatalogue.h"
#include "foundation/QvTypeCodes.h"
#include "prc/reading/QvDeserialization.h"

void QvAttributeEntry::SetAttributeTitle(const QvString& title) {
  m_isId = false;
  m_id = 0;
  m_title = title;
}

void QvAttributeEntry::SetAttributeId(unsigned int id) {
  m_isId = true;
  m_id = id;
  m_title = QvString();
}

// The texts of the numbers 2 to 19, under the keys "STEP:2702" to "STEP:2719".
static const wchar_t* const kTitles[] = {L"Title",
                                         L"Subject",
                                         L"Author",
                                         L"Keywords",
                                         L"Comments",
                                         L"Template",
                                         L"Last Saved By",
                                         L"Revision Number",
                                         L"Total Editing Time",
                                         L"Last Printed",
                                         L"Create Time/Date",
                                         L"Last saved Time/Date",
                                         L"Number of Pages",
                                         L"Number of Words",
                                         L"Number of Characters",
                                         L"Thumbnail",
                                         L"Name of Creating Application",
                                         L"Security"};

// A number from 2 to 19 picks a catalogue text, with the English one as the fallback: 4 gives the
// key "STEP:2704" and kTitles[2], "Author". Other numbers are shown as such, for instance
// "Attribute Id 25".
QvString QvAttributeEntry::GetAttributeTitle() const {
  if (!m_isId) return m_title;
  QvString text;
  if (m_id >= 2 && m_id - 2 < std::size(kTitles)) {
    QvString key;
    key.Format(L"STEP:%u", 2700 + m_id);
    text = vrel_gettxt(key, kTitles[m_id - 2]);
  } else {
    text.Format(vrel_gettxt(L"STEP:2750", L"Attribute Id %d"), static_cast<int>(m_id));
  }
  return text;
}

// The title is set only after its value was read, so a failure leaves the old one in place.
int QvAttributeEntry::Deserialize2(QvDeserialization* reader) {
  bool isId = false;
  if (!reader->Read(isId)) return 0;
  if (isId) {
    unsigned int id = 0;
    if (!reader->Read(id)) return 0;
    SetAttributeId(id);
  } else {
    QvString title;
    if (!reader->get_string(title)) return 0;
    SetAttributeTitle(title);
  }
  return 1;
}

void QvSingleModellerAttribute::Set(int value) {
  m_type = kAttributeInteger;
  m_integer = value;
  m_real = 0.0;
  m_text.reset();
}

void QvSingleModellerAttribute::Set(double value) {
  // Clears the other fields, and has to come first because it also sets the type to integer.
  Set(0);
  m_type = kAttributeReal;
  m_real = value;
}

void QvSingleModellerAttribute::Set(long time) {
  // Times beyond the range of int survive the round trip: 3000000000 is kept as -1294967296, and
  // Time() turns it back into 3000000000.
  Set(static_cast<int>(time));
  m_type = kAttributeTime;
}

void QvSingleModellerAttribute::Set(const char* text) {
  std::optional<std::string> copy;  // before the old text goes: it may be this one
  // Null still makes a text attribute, whose Text() is null and which differs from one with an
  // empty text.
  if (text) copy = text;
  Set(0);
  m_type = kAttributeText;
  m_text = std::move(copy);
}

int QvSingleModellerAttribute::Deserialize2(QvDeserialization* reader) {
  if (!QvAttributeEntry::Deserialize2(reader)) return 0;
  int type = 0;
  if (!reader->Read(type)) return 0;
  switch (type) {
    case kAttributeInteger: {
      int value = 0;
      if (!reader->Read(value)) return 0;
      Set(value);
      break;
    }
    case kAttributeReal: {
      double value = 0.0;
      if (!reader->Read(value)) return 0;
      Set(value);
      break;
    }
    case kAttributeTime: {
      // Read as unsigned, so that seconds above 2147483647 do not arrive as negative.
      unsigned int seconds = 0;
      if (!reader->Read(seconds)) return 0;
      Set(static_cast<long>(seconds));
      break;
    }
    case kAttributeText: {
      std::unique_ptr<char[]> text;
      if (!reader->get_string_UTF8(text)) return 0;
      Set(text.get());
      break;
    }
    default:  // an entry without a value
      break;
  }
  return 1;
}

// Calls the comparison of the base class by name, since this class's own would compare the values
// too. The kind of title counts: number 4 does not match the free text "Author", though users may
// see the same word.
int QvModellerAttribute::FindWithSameName(const QvSArray<QvModellerAttribute>& attributes) const {
  const auto found =
      std::find_if(attributes.begin(), attributes.end(), [this](const QvAttributeEntry& attribute) {
        return QvAttributeEntry::operator==(attribute);
      });
  return found == attributes.end() ? -1 : static_cast<int>(found - attributes.begin());
}

int QvModellerAttribute::Deserialize2(QvDeserialization* reader) {
  if (!QvAttributeEntry::Deserialize2(reader)) return 0;
  // Entries are added behind those already present, and the ones read before a failure stay.
  const auto readEntry = [&] {
    QvSingleModellerAttribute entry;
    if (!entry.Deserialize2(reader)) return 0;
    m_entries.Add(std::move(entry));
    return 1;
  };
  return reader->ReadList(readEntry) && reader->CheckSchemaForNewData(kPrcModellerAttribute);
}

// Order and number of the values matter: std::equal with both ends given is false for lists of
// different length.
bool QvModellerAttribute::operator==(const QvModellerAttribute& other) const {
  return QvAttributeEntry::operator==(other) &&
         std::equal(m_entries.begin(), m_entries.end(), other.m_entries.begin(),
                    other.m_entries.end());
}

int QvStringFromTimeT(long long time, QvString& text) {
  const std::time_t seconds = static_cast<std::time_t>(time);
  std::tm parts = {};
  char buffer[64];
  // The _r forms write to the local buffers instead of shared static ones. gmtime_r fails when the
  // year does not fit an int, and the buffer exceeds the usual 26 bytes because long years need
  // more room.
  if (!gmtime_r(&seconds, &parts) || !asctime_r(&parts, buffer)) return 0;
  // asctime_r ends its text with a line break, which is cut off here.
  buffer[std::strcspn(buffer, "\n")] = '\0';
  text = QvString(buffer);
  return 1;
}
