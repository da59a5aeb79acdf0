/*
 * Splits unique names at their last dot and joins or decodes the identifier behind it.
 */
#include "prc/reading/QvUniqueNameForPdf.h"

#include <cwchar>

// Where the identifier of a unique name begins; null when it has none.
static const wchar_t* stIdentifierOf(const QvString& name) {
  // The last dot counts, as names may contain dots themselves. The result points into `name`,
  // which must outlive it.
  const wchar_t* dot = name.IsNull() ? nullptr : std::wcsrchr(name.val(), L'.');
  return dot ? dot + 1 : nullptr;
}

QvString QvUniqueNameForPdf::BuildCompoundName(const QvString& name, const QvString& other) {
  const wchar_t* identifier = stIdentifierOf(other);
  return name.IsEmpty() || !identifier ? QvString(L"") : name + identifier;
}

int QvUniqueNameForPdf::RetrieveIdsFromUniqueName(const QvString& name,
                                                  QvSArray<QvUniqueIdForPdf>& ids,
                                                  QvString* prefix) {
  const wchar_t* identifier = stIdentifierOf(name);
  QvUniqueIdForPdf id;
  if (!identifier || id.PopulateFromString(identifier) < 0) return 0;
  ids.Add(id);
  // The 1 takes off the dot: in Bolt.0f420a the identifier begins at 5, and 4 characters remain.
  if (prefix) *prefix = name.Left(static_cast<int>(identifier - name.val()) - 1);
  return 1;
}
