/*
 * Answers what a font key stands for by looking up its indices in the tables of QvFontMgr, anew
 * with each call. The lookups at the top give null when there is no font manager or no entry, and
 * the methods turn that into an empty name, a zero or an unknown kind. Where fonts of strokes
 * differ, their object is asked first and the entry of a size after it.
 */
#include "text/QvFontKey.h"

#include "text/QvFontInternal.h"
#include "text/QvFontMgr.h"
#include "text/yx_Fonts.h"

static QvFontFamily* stFindFamily(const QvFontKey& key) {
  return QvFontMgr::stpFontMgr ? QvFontMgr::stpFontMgr->FindFamily(key) : nullptr;
}

static QvFontInternal* stFindStrokes(const QvFontKey& key) {
  const QvFontFamily* family = stFindFamily(key);
  return family ? family->strokes.Value() : nullptr;
}

static const QvFontSizes* stFindSize(const QvFontKey& key) {
  return QvFontMgr::stpFontMgr ? QvFontMgr::stpFontMgr->FindSize(key) : nullptr;
}

// A font of strokes has no entry for a size, so either lookup is enough.
bool QvFontKey::IsValid() const { return IsInternal() || stFindSize(*this); }

bool QvFontKey::IsInternal() const { return stFindStrokes(*this) != nullptr; }

QvString QvFontKey::GetFontFamilyName() const {
  return IsValid() ? stFindFamily(*this)->name : QvString();
}

EFontType QvFontKey::GetType() const {
  const QvFontFamily* family = stFindFamily(*this);
  return family ? family->kind : kFontUnknown;
}

int QvFontKey::GetCharSet() const {
  const QvFontFamily* family = stFindFamily(*this);
  return family ? family->charSet : kUnknownCharSet;
}

// Const because the key stays as it is; the change goes to the family's entry, which other keys
// share.
void QvFontKey::SetCharSet(int charSet) const {
  if (QvFontFamily* family = stFindFamily(*this)) family->charSet = charSet;
}

unsigned short QvFontKey::GetFontSize() const {
  if (const QvFontInternal* strokes = stFindStrokes(*this)) {
    return static_cast<unsigned short>(strokes->GetFontSize(this));
  }
  const QvFontSizes* size = stFindSize(*this);
  return size ? size->size : 0;
}

char QvFontKey::GetStyle() const {
  const int lines = m_attributes & (kFontUnderlined | kFontStrikeOut | kFontOverlined);
  // The attributes hold bold and italic just for fonts of strokes. For others they come from
  // m_style: with an italic style, a kFontBold bit in the attributes is ignored.
  if (IsInternal()) return static_cast<char>(lines | (m_attributes & (kFontBold | kFontItalic)));
  const int style = IsValid() ? m_style : kStyleNormal;
  return static_cast<char>(lines | (style & kStyleBold ? kFontBold : 0) |
                           (style & kStyleItalic ? kFontItalic : 0));
}

bool QvFontKey::IsLUMEXSymbols() const {
  // IsValid has to come first, as it is false without a font manager, which is used here
  // unchecked.
  return IsValid() && m_family == QvFontMgr::stpFontMgr->SymbolFamily();
}

QvFontBox QvFontKey::GetTextBox(const QvString& text) const {
  if (QvFontInternal* strokes = stFindStrokes(*this)) {
    // Measures by a dry run of the drawing, so the width can't differ from what is drawn.
    return {strokes->Render(this, text, /*mode=*/true, /*draw=*/false, m_attributes),
            strokes->GetHeight()};
  }
  const QvFontSizes* size = stFindSize(*this);
  if (!size) return {};
  return {yx_GetAdvance(size->font, text), size->ascent};
}

float QvFontKey::GetFontScale() const {
  if (const QvFontInternal* strokes = stFindStrokes(*this)) return strokes->GetFontScale();
  // Goes through OpenFont rather than the plain lookup that GetTextBox uses, so a scale that was
  // set to 0 is replaced by the font's own here.
  const QvFontSizes* size =
      QvFontMgr::stpFontMgr ? QvFontMgr::stpFontMgr->OpenFont(*this) : nullptr;
  return size ? size->scale : 0;
}

void QvFontKey::SetFontScale(float scale) const {
  // Writes into the shared entry of the size. A key without one, such as that of a font of
  // strokes, changes nothing.
  if (auto* const size = const_cast<QvFontSizes*>(stFindSize(*this))) size->scale = scale;
}
