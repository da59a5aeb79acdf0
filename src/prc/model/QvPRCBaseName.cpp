/*
 * Owns a name as a heap copy, with null for no name. Changes go through SetExpert, which frees the
 * old text, so each text has one owner.
 */
#include "prc/model/QvPRCBaseName.h"

#include <cwchar>
#include <utility>

#include "foundation/QvString.h"

static wchar_t* stCopy(const wchar_t* text) {
  if (!text) return nullptr;
  // The terminator counts too: "bolt" takes 5 characters.
  const std::size_t length = std::wcslen(text) + 1;
  return std::wmemcpy(new wchar_t[length], text, length);
}

QvPRCBaseName::QvPRCBaseName(const QvString& name)
    : m_text(name.IsEmpty() ? nullptr : stCopy(name.val())) {}

QvPRCBaseName::QvPRCBaseName(const QvPRCBaseName& other) : m_text(stCopy(other.m_text)) {}

QvPRCBaseName& QvPRCBaseName::operator=(const QvPRCBaseName& other) {
  // Assigning a name to itself needs no check, because the text is copied before the old one is
  // freed.
  SetNameVal(other.m_text);
  return *this;
}

QvPRCBaseName::~QvPRCBaseName() { delete[] m_text; }

void QvPRCBaseName::SetNameVal(const wchar_t* text) {
  SetExpert(stCopy(text));  // copied first: it may be this very name
}

void QvPRCBaseName::SetName(const QvString& name) { SetNameVal(name.val()); }

void QvPRCBaseName::SetExpert(wchar_t* text) { delete[] std::exchange(m_text, text); }

bool QvPRCBaseName::operator==(const QvPRCBaseName& other) const {
  // With a null on either side, the pointers are equal only if both are null.
  if (!m_text || !other.m_text) return m_text == other.m_text;
  return std::wcscmp(m_text, other.m_text) == 0;
}
