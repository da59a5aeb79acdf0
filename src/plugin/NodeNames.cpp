/*
 * Gives out names within a shared budget of letters. Names cut before are found by address, so
 * only names still whole are charged again.
 */
#include "plugin/NodeNames.h"

#include <algorithm>
#include <cwchar>

std::size_t NodeNames::Take(std::size_t letters) {
  if (letters <= kUsualLength || m_letters.Take(letters)) return letters;
  m_hasLeftOut = true;
  return kUsualLength;
}

std::wstring_view NodeNames::Use(const wchar_t* name) {
  const std::size_t length = wcsnlen(name, kUsualLength + 1);
  if (length <= kUsualLength) return {name, length};
  const auto known = m_cut.find(name);
  if (known != m_cut.end()) return known->second;

  const std::wstring_view all = name;
  if (Take(all.size()) == all.size()) return all;
  std::size_t end = all.rfind(L'.');
  // Of 1000 letters with the last dot at 990, the first 250 and the last 10 remain.
  if (end == all.npos || all.size() - end > kUsualLength) end = all.size();  // no identifier
  std::wstring& cut = m_cut[name];
  cut = all.substr(0, std::min(end, kUsualLength));
  return cut += all.substr(end);
}
