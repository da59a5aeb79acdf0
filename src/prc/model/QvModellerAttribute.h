#pragma once

#include <optional>
#include <string>
#include <utility>

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"

class QvDeserialization;

/// A title: free text, or the number of a text that the message catalogue has in the user's
/// language ("Author", "Create Time/Date").
class QvAttributeEntry {
 public:
  void SetAttributeTitle(const QvString& title);
  void SetAttributeId(unsigned int id);

  /// The title as the user sees it.
  QvString GetAttributeTitle() const;
  bool TitleIsId() const { return m_isId; }
  QvString InternalAttributeTitle() const { return m_isId ? QvString() : m_title; }
  unsigned int InternalAttributeId() const { return m_id; }  // 0 for a free text

  int Deserialize2(QvDeserialization* reader);

  bool operator==(const QvAttributeEntry& other) const {
    return m_isId == other.m_isId && m_id == other.m_id && m_title == other.m_title;
  }

 private:
  QvString m_title;  // null for a number
  unsigned int m_id = 0;
  bool m_isId = false;
};

enum EPRCModellerAttributeType {
  kAttributeNone = 0,
  kAttributeInteger = 1,
  kAttributeReal = 2,
  kAttributeTime = 3,
  kAttributeText = 4
};

/// One value of an attribute, with a title of its own.
class QvSingleModellerAttribute : public QvAttributeEntry {
 public:
  QvSingleModellerAttribute() = default;
  explicit QvSingleModellerAttribute(int value) { Set(value); }
  explicit QvSingleModellerAttribute(double value) { Set(value); }
  explicit QvSingleModellerAttribute(long time) { Set(time); }
  explicit QvSingleModellerAttribute(const char* text) { Set(text); }

  void Set(int value);
  void Set(double value);
  void Set(long time);         // in seconds since 1970-01-01 UTC, of which 32 bits are kept
  void Set(const char* text);  // UTF-8, or null

  /// Tells which of the values below counts.
  EPRCModellerAttributeType AttributeType() const { return m_type; }
  int Integer() const { return m_integer; }
  double Real() const { return m_real; }
  unsigned int Time() const { return static_cast<unsigned int>(m_integer); }
  const char* Text() const { return m_text ? m_text->c_str() : nullptr; }

  int Deserialize2(QvDeserialization* reader);

  /// Equal titles, types and values; a real that is no number equals nothing.
  bool operator==(const QvSingleModellerAttribute& other) const {
    return QvAttributeEntry::operator==(other) && m_type == other.m_type &&
           m_integer == other.m_integer && m_real == other.m_real && m_text == other.m_text;
  }

 private:
  EPRCModellerAttributeType m_type = kAttributeNone;
  int m_integer = 0;  // a time too
  double m_real = 0.0;
  std::optional<std::string> m_text;
};

/// What the authoring system attached to an entity under one title: a list of values.
///
///     QvModellerAttribute author("Ada");
///     author.SetAttributeTitle(L"Author");
///     part->AddModellerAttribute(author);
class QvModellerAttribute : public QvAttributeEntry {
 public:
  QvModellerAttribute() = default;
  /// Without a title; the value is an int, a double, a long for a time, or a UTF-8 text, as for a
  /// single attribute.
  template <class Value, class = decltype(QvSingleModellerAttribute(std::declval<Value>()))>
  explicit QvModellerAttribute(Value value) {
    AddSingle(value);
  }

  /// Adds a value without a title of its own.
  template <class Value>
  void AddSingle(Value value) {
    m_entries.Add(QvSingleModellerAttribute(value));
  }
  /// Makes it the only one.
  template <class Value>
  void Set(Value value) {
    const QvSingleModellerAttribute only(value);  // a text may be that of an old entry
    m_entries = {};
    m_entries.Add(only);
  }

  /// The place of the first attribute with this one's title, or -1.
  int FindWithSameName(const QvSArray<QvModellerAttribute>& attributes) const;

  QvSArray<QvSingleModellerAttribute>& SingleModellerAttributes() { return m_entries; }
  const QvSArray<QvSingleModellerAttribute>& SingleModellerAttributes() const { return m_entries; }

  int Deserialize2(QvDeserialization* reader);

  bool operator==(const QvModellerAttribute& other) const;

 private:
  QvSArray<QvSingleModellerAttribute> m_entries;
};

/// A time as "Thu Jan  1 00:00:00 1970", in UTC.  1, or 0 with `text` unchanged.
int QvStringFromTimeT(long long time, QvString& text);
