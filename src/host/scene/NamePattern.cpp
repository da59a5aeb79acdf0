/*
 * Walks a pattern and a name side by side and, at a star, searches for a place where the rest of
 * the pattern fits. CmpPatternAndName cuts a list into patterns, and CmpNameExW gives each its own
 * Matcher. The Matcher remembers failed places by pointer, so it holds for one pattern and one
 * name.
 */
#include "host/scene/NamePattern.h"

#include <algorithm>
#include <cctype>
#include <cwchar>
#include <map>
#include <string>

#include "host/scene/HostText.h"

// std::toupper is defined for unsigned char values and EOF, so characters above 255 are compared
// as they are.
static wchar_t stFolded(wchar_t c) {
  return c >= 0 && c <= 255 ? static_cast<wchar_t>(std::toupper(c)) : c;
}

// What stands between brackets: characters, and ranges such as a-c.
static bool stIsInSet(const wchar_t* set, const wchar_t* end, wchar_t character) {
  const wchar_t c = stFolded(character);
  for (; set < end; ++set) {
    // A dash makes a range only with a character after it, so in "[a-]" it stands for itself.
    const bool isRange = end - set > 2 && set[1] == L'-';
    if (stFolded(set[0]) <= c && c <= stFolded(set[isRange ? 2 : 0])) return true;
    if (isRange) set += 2;
  }
  return false;
}

namespace {

class Matcher {
 public:
  explicit Matcher(const wchar_t* name) : end_(name + std::wcslen(name)) {}

  bool Matches(const wchar_t* pattern, const wchar_t* name) {
    for (; *pattern != 0; ++pattern) {
      if (*pattern == L'*') return MatchesAfterStar(pattern + 1, name);
      // Without a "]" the bracket is an ordinary character; in "[]x" the set is empty and matches
      // nothing.
      const wchar_t* close = *pattern == L'[' ? std::wcschr(pattern, L']') : nullptr;
      if (*name == 0) {
        if (*pattern != L'.') return false;
        continue;
      }
      if (close != nullptr) {
        if (!stIsInSet(pattern + 1, close, *name)) return false;
        pattern = close;
      } else if (*pattern != L'?' && stFolded(*pattern) != stFolded(*name)) {
        return false;
      }
      ++name;
    }
    return *name == 0;
  }

 private:
  bool MatchesAfterStar(const wchar_t* rest, const wchar_t* name) {
    if (*rest == 0 || std::wcscmp(rest, L".*") == 0) return true;
    if (*rest == L'.') {
      const wchar_t* dot = std::wcschr(name, L'.');
      const wchar_t* ending = rest + 1;
      if (*ending == 0) return dot == nullptr || dot[1] == 0;
      if (dot != nullptr) {
        const bool isPlain = std::wcspbrk(ending, L"*?[") == nullptr;
        // "*.txt" on "a.b.txt" meets a second dot, so it goes to the search instead.
        if (isPlain && std::wcschr(dot + 1, L'.') == nullptr)
          return my_wcscasecmp(ending, dot + 1) == 0;
        // The rest starts with a dot, so no earlier place can fit.
        name = dot;
      }
    }
    return MatchesFurtherOn(rest, name);
  }

  // Each rest is tried once at each place, however many stars stand before it.
  bool MatchesFurtherOn(const wchar_t* rest, const wchar_t* name) {
    // Starting at end_ + 1 lets the empty end of the name be tried too. With place 5 recorded, a
    // call from place 3 tries 3 and 4 and records 3.
    const wchar_t*& failedFrom = failed_.emplace(rest, end_ + 1).first->second;
    const wchar_t* const stop = failedFrom;
    failedFrom = std::min(name, stop);
    for (; name < stop; ++name)
      if (Matches(rest, name)) return true;
    return false;
  }

  const wchar_t* const end_;
  std::map<const wchar_t*, const wchar_t*> failed_;   // rest of the pattern, place in the name
};

}  // namespace

bool CmpNameExW(const wchar_t* pattern, const wchar_t* name) {
  return Matcher(name).Matches(pattern, name);
}

bool CmpPatternAndName(const wchar_t* patterns, const wchar_t* name) {
  const std::size_t longest = 255;
  for (;; ++patterns) {
    const std::size_t size = std::wcscspn(patterns, L",;");
    // A longer pattern is cut, yet passed over in full below.
    const std::wstring pattern(patterns, std::min(size, longest));
    patterns += size;
    if (*patterns == 0 && size == 0) return false;   // nothing after the last separator
    if (CmpNameExW(pattern.c_str(), name)) return true;
    if (*patterns == 0) return false;
  }
}
