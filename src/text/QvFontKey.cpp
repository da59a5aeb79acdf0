#include "text/QvFontKey.h"

#include "text/QvFontMgr.h"
#include "text/yx_Fonts.h"

static const QvFontSizes* stFindSize(const QvFontKey& key) {
  return QvFontMgr::stpFontMgr ? QvFontMgr::stpFontMgr->FindSize(key) : nullptr;
}

bool QvFontKey::IsValid() const { return stFindSize(*this) != nullptr; }

QvString QvFontKey::GetFontFamilyName() const {
  return IsValid() ? QvFontMgr::stpFontMgr->Family(m_family).name : QvString();
}

unsigned short QvFontKey::GetFontSize() const {
  const QvFontSizes* size = stFindSize(*this);
  return size ? size->size : 0;
}

char QvFontKey::GetStyle() const {
  const int lines = m_attributes & (kFontUnderlined | kFontStrikeOut | kFontOverlined);
  const int style = IsValid() ? m_style : kStyleNormal;
  return static_cast<char>(lines | (style & kStyleBold ? kFontBold : 0) |
                           (style & kStyleItalic ? kFontItalic : 0));
}

bool QvFontKey::IsLUMEXSymbols() const {
  return IsValid() && m_family == QvFontMgr::stpFontMgr->SymbolFamily();
}

QvFontBox QvFontKey::GetTextBox(const QvString& text) const {
  const QvFontSizes* size = stFindSize(*this);
  if (!size) return {};
  return {yx_GetAdvance(size->font, text), size->ascent};
}
