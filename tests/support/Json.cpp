/*
 * Parses JSON by recursive descent into a tree of Json values and looks things up in it. Value
 * picks the kind by the next character and calls itself through ReadItems for lists and objects;
 * all steps move the one position m_at forward. Text that can't be read throws a
 * std::runtime_error with that position.
 */
#include "tests/support/Json.h"

#include <cstdlib>
#include <cstring>
#include <stdexcept>

// The texts are our own, so this reads them by recursion and checks no more than it needs.
class Json::Parser {
 public:
  explicit Parser(const std::string& text) : m_text(text) {}

  Json Whole() {
    Json value = Value();
    if (Next() != '\0') Refuse();
    return value;
  }

 private:
  [[noreturn]] void Refuse() const {
    throw std::runtime_error("No JSON at character " + std::to_string(m_at));
  }

  // The next character that is no space; 0 at the end.
  char Next() {
    while (m_at < m_text.size() && std::strchr(" \t\r\n", m_text[m_at])) ++m_at;
    // strchr also finds the terminating zero of its list, so a zero byte in the text is skipped
    // like a space and 0 here means the end alone.
    return m_at < m_text.size() ? m_text[m_at] : '\0';
  }

  bool Take(char c) {
    if (Next() != c) return false;
    ++m_at;
    return true;
  }

  // Skips no spaces itself: it relies on Value having called Next() just before.
  bool TakeWord(const char* word) {
    if (m_text.compare(m_at, std::strlen(word), word) != 0) return false;
    m_at += std::strlen(word);
    return true;
  }

  Json Value() {
    Json value;
    switch (Next()) {
      case '{':
        value.m_kind = Kind::kObject;
        ReadItems('}', [&] {
          const std::string name = String();
          if (!Take(':')) Refuse();
          // The index is taken before the push, so it is that of the value read next. If a name
          // comes twice, the later value is found, though both stay in m_items.
          value.m_names[name] = value.m_items.size();
          value.m_items.push_back(Value());
        });
        return value;
      case '[':
        value.m_kind = Kind::kList;
        ReadItems(']', [&] { value.m_items.push_back(Value()); });
        return value;
      case '"':
        value.m_kind = Kind::kText;
        value.m_text = String();
        return value;
    }
    if (TakeWord("null")) return value;
    // Set ahead for both words; false keeps the default number, and anything else becomes a number
    // below.
    value.m_kind = Kind::kBool;
    if (TakeWord("false")) return value;
    if (TakeWord("true")) {
      value.m_number = 1;
      return value;
    }
    value.m_kind = Kind::kNumber;
    char* end = nullptr;
    value.m_number = std::strtod(m_text.c_str() + m_at, &end);
    if (end == m_text.c_str() + m_at) Refuse();
    m_at = end - m_text.c_str();
    return value;
  }

  template <class Read>
  void ReadItems(char end, Read read) {
    // Steps over the opening bracket, which Value has only looked at. After a comma another item
    // must follow, so "[1,]" is refused.
    ++m_at;
    if (Take(end)) return;
    do read();
    while (Take(','));
    if (!Take(end)) Refuse();
  }

  std::string String() {
    if (!Take('"')) Refuse();
    const std::size_t end = m_text.find_first_of("\"\\", m_at);
    if (end == std::string::npos || m_text[end] == '\\') Refuse();  // no text needs escapes yet
    const std::string read = m_text.substr(m_at, end - m_at);
    m_at = end + 1;
    return read;
  }

  // Only a reference: the text must outlive the parser, as it does within Parse.
  const std::string& m_text;
  std::size_t m_at = 0;
};

Json Json::Parse(const std::string& text) { return Parser(text).Whole(); }

std::vector<double> Json::Numbers() const {
  std::vector<double> numbers;
  for (const Json& item : m_items) numbers.push_back(item.Number());
  return numbers;
}

const Json& Json::operator[](const std::string& name) const {
  // A missing name gives this shared empty value, so lookups can be chained without checks; it is
  // static because a reference to it is returned.
  static const Json kNothing;
  const auto found = m_names.find(name);
  return found == m_names.end() ? kNothing : m_items[found->second];
}
