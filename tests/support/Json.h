#pragma once

#include <map>
#include <string>
#include <vector>

/// A value of a JSON text, as they lie beside the files that tests open.  What is missing is a null
/// value, so one can ask on:
///
///     const Json truths = Json::Parse(text);
///     for (const Json& body : truths["bodies"].Items()) sum += body["area"].Number();
class Json {
 public:
  /// Throws std::runtime_error for what is no JSON.
  static Json Parse(const std::string& text);

  bool IsNull() const { return m_kind == Kind::kNull; }
  /// 0, false or an empty text when the value is of another kind.
  double Number() const { return m_number; }
  bool Bool() const { return m_number != 0; }
  const std::string& Text() const { return m_text; }

  /// The values of a list, or of an object in the order of their names.
  const std::vector<Json>& Items() const { return m_items; }
  /// A list of numbers at once.
  std::vector<double> Numbers() const;

  /// The names of an object, each with the place of its value among the items.
  const std::map<std::string, std::size_t>& Names() const { return m_names; }
  const Json& operator[](const std::string& name) const;

 private:
  enum class Kind { kNull, kBool, kNumber, kText, kList, kObject };
  class Parser;

  Kind m_kind = Kind::kNull;
  double m_number = 0;
  std::string m_text;
  std::vector<Json> m_items;
  std::map<std::string, std::size_t> m_names;
};
