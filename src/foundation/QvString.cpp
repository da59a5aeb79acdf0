/*
 * Implements a wide string whose copies share a counted record. A change either builds a new text
 * and hands it to _Set, or calls _Separate and then edits in place, so the other holders of the
 * record keep their text. New texts are complete before the old one is freed, which lets arguments
 * point into the string itself.
 */
#include "foundation/QvString.h"

#include <algorithm>
#include <cctype>
#include <cwchar>

#include "foundation/QvFormat.h"
#include "foundation/QvStrongAssertFailed.h"
#include "foundation/QvUnix.h"

namespace {

// A text of `length` characters, of which the caller fills in those before the terminator.
wchar_t* stNewText(std::size_t length) {
  wchar_t* text = new wchar_t[length + 1];
  text[length] = 0;
  return text;
}

wchar_t* stCopyText(const wchar_t* text, std::size_t length) {
  wchar_t* copy = stNewText(length);
  std::wmemcpy(copy, text, length);
  return copy;
}

wchar_t* stCopyText(const wchar_t* text) {
  return text ? stCopyText(text, std::wcslen(text)) : nullptr;
}

wchar_t* stWiden(const char* text) {
  if (!text) return nullptr;
  UnixCharHandlerW wide;
  qvConvAsciiToW(text, wide);
  return wide.text.release();
}

bool stIsTrimmed(wchar_t c, const wchar_t* set) {
  // isspace is defined only for the values of an unsigned char and EOF, hence the range test.
  // Wider spaces such as U+2003 are kept.
  if (!set) return c >= 0 && c <= 255 && std::isspace(c);
  // wcschr also finds the terminator of the set. Without the test for 0, TrimLeft would run past
  // the end of a text made up of the set's characters.
  return c != 0 && std::wcschr(set, c);
}

}  // namespace

// All null strings share a record: large models have millions of them.
QvString::QvString() {
  static QvStringRep null;  // one reference is its own, so that it stays
  m_rep = &null;
  // The count is thus at least 2 while a null string exists, so _Set gives a changed string its
  // own record and leaves this one alone.
  ++null.refs;
}

// A null text gets a record of its own here, not the shared one. IsNull looks at the text, so both
// are null strings.
QvString::QvString(const wchar_t* text) : m_rep(new QvStringRep) { m_rep->text = stCopyText(text); }

QvString::QvString(const char* text) : m_rep(new QvStringRep) { m_rep->text = stWiden(text); }

QvString::QvString(const QvString& other) : m_rep(other.m_rep) { ++m_rep->refs; }

QvString::~QvString() { delete_rep(m_rep); }

QvString& QvString::operator=(const QvString& other) {
  ++other.m_rep->refs;  // first, so that a string survives being assigned to itself
  delete_rep(m_rep);
  m_rep = other.m_rep;
  return *this;
}

QvString& QvString::operator=(const wchar_t* text) {
  _Set(stCopyText(text));
  return *this;
}

void QvString::Set(const wchar_t* text) { _Set(stCopyText(text)); }

void QvString::Set(const char* text) { _Set(stWiden(text)); }

void QvString::Empty() { _Set(stNewText(0)); }

wchar_t* QvString::Release() {
  // Taking the text out of a shared record would turn the other holders null too.
  _Separate();
  wchar_t* text = m_rep->text;
  m_rep->text = nullptr;
  return text;
}

int QvString::GetLength() const {
  return IsNull() ? 0 : static_cast<int>(std::wcslen(m_rep->text));
}

wchar_t QvString::GetAt(int index) const {
  if (IsNull() || index < 0 || index > GetLength()) CallStrongAssertFailed();
  return m_rep->text[index];
}

wchar_t QvString::SetAt(int index, wchar_t character) {
  // A null string has length 0, so every index fails here and there is a text to write into below.
  if (index < 0 || index >= GetLength()) CallStrongAssertFailed();
  _Separate();
  return m_rep->text[index] = character;
}

int QvString::Compare(const wchar_t* text) const {
  // Covers two nulls as well as copies that share a record, without reading a character.
  if (m_rep->text == text) return 0;
  if (!m_rep->text) return 1;
  if (!text) return -1;
  return std::wcscmp(m_rep->text, text);
}

int QvString::CompareNoCase(const wchar_t* text) const {
  if (IsNull() || !text) return Compare(text);
  // Shares the record until MakeUpper separates it, so this string keeps its case.
  QvString left(*this);
  QvString right(text);
  left.MakeUpper();
  right.MakeUpper();
  return left.Compare(right);
}

int QvString::Find(const wchar_t* text) const {
  if (IsEmpty() || !text) return -1;
  const wchar_t* found = std::wcsstr(m_rep->text, text);
  return found ? static_cast<int>(found - m_rep->text) : -1;
}

QvString QvString::Left(int count) const {
  const int length = GetLength();
  if (count > length) return *this;
  QvString result;
  // A null string comes here with a count of 0 or less and becomes empty. With a larger count it
  // returned above and stayed null.
  result._Set(length == 0 ? stNewText(0) : stCopyText(m_rep->text, std::max(count, 0)));
  return result;
}

QvString QvString::Right(int count) const {
  const int length = GetLength();
  // An equal count returns here, unlike in Left, so Right(0) of a null string stays null.
  if (count >= length) return *this;
  QvString result;
  count = std::max(count, 0);
  result._Set(length == 0 ? stNewText(0) : stCopyText(m_rep->text + length - count, count));
  return result;
}

int QvString::Insert(int index, const wchar_t* text) {
  const int length = GetLength();
  const int added = text ? static_cast<int>(std::wcslen(text)) : 0;
  if (added == 0) return length;
  // An index outside the text means the nearer end: in "ab", 10 becomes 2 and -3 becomes 0.
  index = std::clamp(index, 0, length);
  wchar_t* result = stNewText(static_cast<std::size_t>(length) + added);
  if (length > 0) {
    std::wmemcpy(result, m_rep->text, index);
    std::wmemcpy(result + index + added, m_rep->text + index, length - index);
  }
  std::wmemcpy(result + index, text, added);
  _Set(result);
  return length + added;
}

int QvString::Delete(int index, int count) {
  const int length = GetLength();
  index = std::max(index, 0);
  if (count <= 0 || index >= length) return length;
  // Must come before the pointer is taken, since it may replace the text.
  _Separate();
  count = std::min(count, length - index);
  wchar_t* hole = m_rep->text + index;
  // The 1 takes the terminator along. Deleting one character at index 1 of "abcd" moves 4 - 1 - 1
  // + 1 = 3 characters: c, d and the terminator.
  std::wmemmove(hole, hole + count, length - index - count + 1);
  return length;
}

int QvString::MakeLower() {
  _Separate();
  strtolower(m_rep->text);
  return GetLength();
}

int QvString::MakeUpper() {
  _Separate();
  strtoupper(m_rep->text);
  return GetLength();
}

void QvString::TrimLeft(const wchar_t* set) {
  if (IsEmpty()) return;
  const wchar_t* first = m_rep->text;
  while (stIsTrimmed(*first, set)) ++first;
  if (first != m_rep->text) _Set(stCopyText(first));
}

void QvString::TrimRight(const wchar_t* set) {
  const int length = GetLength();
  int kept = length;
  while (kept > 0 && stIsTrimmed(m_rep->text[kept - 1], set)) --kept;
  // A null string has kept and length both 0, so its missing text is never copied.
  if (kept != length) _Set(stCopyText(m_rep->text, kept));
}

QvString& QvString::operator+=(const wchar_t* text) {
  ConcatInPlace(text ? static_cast<int>(std::wcslen(text)) : 0, text);
  return *this;
}

QvString& QvString::operator+=(wchar_t character) {
  ConcatInPlace(1, &character);
  return *this;
}

QvString& QvString::operator+=(const QvString& other) {
  ConcatInPlace(other.GetLength(), other.val());
  return *this;
}

QvString operator+(const wchar_t* left, const QvString& right) {
  return QvString::ConcatCopy(left, right.val());
}

QvString operator+(const QvString& left, const wchar_t* right) {
  return QvString::ConcatCopy(left.val(), right);
}

QvString operator+(const QvString& left, const QvString& right) {
  return QvString::ConcatCopy(left.val(), right.val());
}

void QvString::Format(const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  FormatV(format, arguments);
  va_end(arguments);
}

void QvString::FormatV(const wchar_t* format, va_list arguments) {
  // The arguments may point into this string, as its text is replaced only after formatting.
  Set(QvFormatText(format, arguments).c_str());
}

void QvString::_Set(wchar_t* text) {
  // The other holders keep the old record. It is counted down only after new has succeeded, so a
  // failed allocation leaves the count right. The new record's text is null, which makes the
  // delete[] below harmless.
  if (m_rep->refs > 1) {
    QvStringRep* own = new QvStringRep;
    --m_rep->refs;
    m_rep = own;
  }
  delete[] m_rep->text;
  m_rep->text = text;
}

// Has to run before a character of m_rep->text is written. _Set does the separating, as it sees
// more than one reference.
void QvString::_Separate() {
  if (IsNull() || m_rep->refs == 1) return;
  _Set(stCopyText(m_rep->text));
}

void QvString::delete_rep(QvStringRep* rep) {
  if (--rep->refs > 0) return;
  delete[] rep->text;
  delete rep;
}

void QvString::ConcatInPlace(int count, const wchar_t* text) {
  // Appending nothing leaves a null string null.
  if (count == 0) return;
  const int length = GetLength();
  wchar_t* result = stNewText(static_cast<std::size_t>(length) + count);
  if (length > 0) std::wmemcpy(result, m_rep->text, length);
  std::wmemcpy(result + length, text, count);
  _Set(result);
}

QvString QvString::ConcatCopy(const wchar_t* left, const wchar_t* right) {
  // Starts as null, so joining two empty texts gives a null string, not an empty one.
  QvString result;
  result += left;
  result += right;
  return result;
}
