#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "foundation/QvBudget.h"
#include "foundation/QvLimits.h"

/// How much of the names of a file its nodes get.  A name of 100,000 letters may show in as many
/// places: once long names have taken as many letters as the file may ask for, nodes get the start
/// of such a name and the identifier that ends it.
class NodeNames {
 public:
  static constexpr std::size_t kUsualLength = 250;

  void Limit(unsigned long long fileSize) { m_letters.left = LettersOfLongNamesFor(fileSize); }

  /// What a further node may have of a name; lent by the name or by this object.  Names are known by
  /// their address, so they must outlive this object.
  std::wstring_view Use(const wchar_t* name);
  /// How many letters it may have of so many.
  std::size_t Take(std::size_t letters);

  bool HasLeftOut() const { return m_hasLeftOut; }

 private:
  // What is left of the names that were cut, found without reading them to their ends again.
  std::unordered_map<const wchar_t*, std::wstring> m_cut;
  QvBudget m_letters;
  bool m_hasLeftOut = false;
};
