#pragma once

class QvString;

/// The name of an entity: a wide text of its own, or none.  An empty name is not "no name".
class QvPRCBaseName {
 public:
  QvPRCBaseName() = default;
  explicit QvPRCBaseName(const QvString& name);  // none for an empty text
  QvPRCBaseName(const QvPRCBaseName& other);
  QvPRCBaseName& operator=(const QvPRCBaseName& other);
  ~QvPRCBaseName();

  /// The text, or null; it stays the name's.
  const wchar_t* NameVal() const { return m_text; }
  void SetNameVal(const wchar_t* text);  // null: no name
  void SetName(const QvString& name);    // a null string: no name
  /// Takes over a text made with new[].
  void SetExpert(wchar_t* text);

  bool operator==(const QvPRCBaseName& other) const;
  bool operator!=(const QvPRCBaseName& other) const { return !(*this == other); }

 private:
  wchar_t* m_text = nullptr;
};
