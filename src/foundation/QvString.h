#pragma once

#include <cstdarg>

/// A text of 32-bit characters.  Copies share one record until one of them is changed, so a text
/// is passed by value for the price of a count.
///
/// A null string (made without a text) is not an empty one: both have length 0, but they differ
/// under ==, and files store them differently.
///
///     QvString name(L"Gear");
///     name += L" 2";
///     line.Format(L"%s has %d teeth", name.val(), 24);   // %s takes a wide text
class QvString {
 public:
  QvString();  // null
  QvString(const wchar_t* text);
  QvString(const char* text);  // in the multibyte encoding of the process's locale
  QvString(const QvString& other);
  ~QvString();

  QvString& operator=(const QvString& other);
  QvString& operator=(const wchar_t* text);
  void Set(const wchar_t* text);
  void Set(const char* text);
  void Empty();  // becomes the empty string, not the null one

  /// Hands the text over; the caller frees it with delete[], and the string becomes null.
  wchar_t* Release();

  const wchar_t* val() const { return m_rep->text; }  // null for a null string
  operator const wchar_t*() const { return m_rep->text; }
  int GetLength() const;  // counted each time
  bool IsNull() const { return !m_rep->text; }
  bool IsEmpty() const { return !m_rep->text || !m_rep->text[0]; }

  /// A wrong index is a broken invariant and throws.  The terminator may be read, not written.
  wchar_t GetAt(int index) const;
  wchar_t operator[](int index) const { return GetAt(index); }
  wchar_t SetAt(int index, wchar_t character);

  /// Below 0, 0 or above 0.  A null string comes after every text, and equals only null.
  int Compare(const wchar_t* text) const;
  int CompareNoCase(const wchar_t* text) const;
  bool operator==(const QvString& other) const { return Compare(other.val()) == 0; }
  bool operator!=(const QvString& other) const { return !(*this == other); }
  bool operator==(const wchar_t* text) const { return Compare(text) == 0; }
  bool operator!=(const wchar_t* text) const { return !(*this == text); }

  int Find(const wchar_t* text) const;  // -1 when absent, and always in an empty string

  QvString Left(int count) const;
  QvString Right(int count) const;

  int Insert(int index, const wchar_t* text);  // gives the new length
  int Delete(int index, int count = 1);        // gives the length before the removal
  int MakeLower();
  int MakeUpper();

  /// Removes the characters of a set from one end; white space when the set is null.
  void TrimLeft(const wchar_t* set = nullptr);
  void TrimRight(const wchar_t* set = nullptr);

  QvString& operator+=(const wchar_t* text);
  QvString& operator+=(wchar_t character);
  QvString& operator+=(const QvString& other);
  friend QvString operator+(const wchar_t* left, const QvString& right);
  friend QvString operator+(const QvString& left, const wchar_t* right);
  friend QvString operator+(const QvString& left, const QvString& right);

  /// As the C library formats, but "%s" takes a wide text.
  void Format(const wchar_t* format, ...);
  void FormatV(const wchar_t* format, va_list arguments);

 private:
  struct QvStringRep {
    wchar_t* text = nullptr;
    int refs = 1;
  };

  void _Set(wchar_t* text);  // takes ownership; the old text is released last
  void _Separate();
  static void delete_rep(QvStringRep* rep);
  void ConcatInPlace(int count, const wchar_t* text);
  static QvString ConcatCopy(const wchar_t* left, const wchar_t* right);

  QvStringRep* m_rep = nullptr;  // never null once made
};
