/*
 * Turns calls into indented JSON text, which is gathered in a buffer and written to the file in
 * blocks. BeginValue works out from `depth`, `first` and `afterKey` what must separate a value
 * from the one before, so it runs ahead of each value's text. Open and Close must pair up, as
 * nothing checks them. The file must stay open until the writer is destroyed, since the last block
 * is written then.
 */
#include "host/headless/JsonWriter.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "host/headless/Text.h"

namespace headless {

namespace {

// Deeper levels are not indented further: a deep tree would be made of spaces.
constexpr int kDeepestIndent = 20;

// A double takes at most 24 characters, as -2.2250738585072014e-308 does, and a long long 20, so
// to_chars always finds room.
constexpr std::size_t kLongestNumber = 32;

}  // namespace

void JsonWriter::Flush() {
  std::fwrite(buffer, 1, used, file);
  used = 0;
}

void JsonWriter::NewLine() {
  const std::string spaces(2 * std::min(depth, kDeepestIndent), ' ');
  Put('\n');
  Put(spaces.data(), spaces.size());
}

void JsonWriter::BeginValue() {
  if (!afterKey && depth > 0) {
    if (!first) Put(',');
    NewLine();
  }
  first = afterKey = false;
}

void JsonWriter::Open(char bracket) {
  BeginValue();
  Put(bracket);
  ++depth;
  first = true;
}

void JsonWriter::Close(char bracket) {
  --depth;
  // An empty object or list stays on one line, as [].
  if (!first) NewLine();
  Put(bracket);
  first = false;
  if (depth == 0) Put('\n');
}

JsonWriter& JsonWriter::Key(const char* name) {
  Text(name);
  Put(": ", 2);
  // Set only after Text, whose BeginValue clears it; the value that follows then gets neither
  // comma nor new line.
  afterKey = true;
  return *this;
}

void JsonWriter::Value(const char* text) {
  BeginValue();
  Put(text, std::strlen(text));
}

void JsonWriter::Text(const std::string& utf8) {
  std::string quoted = "\"";
  for (const char character : utf8) {
    if (character == '"' || character == '\\') quoted += '\\';
    quoted += character;
  }
  quoted = Printable(quoted) + '"';
  BeginValue();
  Put(quoted.data(), quoted.size());
}

void JsonWriter::Number(long long value) {
  BeginValue();
  PutNumber(value);
}
void JsonWriter::Number(float value) {
  BeginValue();
  PutNumber(value);
}
void JsonWriter::Number(double value) {
  BeginValue();
  PutNumber(value);
}

void JsonWriter::PutNumber(int value) { PutNumber(static_cast<long long>(value)); }

void JsonWriter::PutNumber(long long value) {
  char digits[kLongestNumber];
  Put(digits, std::to_chars(digits, digits + sizeof digits, value).ptr - digits);
}

// A template, so that a float is not widened first: 0.1f is written as 0.1, but as a double it
// would become 0.10000000149011612.
template <class T>
void JsonWriter::PutFloating(T value) {
  if (std::isnan(value)) return Put("null", 4);
  if (std::isinf(value)) return value > 0 ? Put("1e999", 5) : Put("-1e999", 6);
  char digits[kLongestNumber];
  Put(digits, std::to_chars(digits, digits + sizeof digits, value).ptr - digits);
}
void JsonWriter::PutNumber(float value) { PutFloating(value); }
void JsonWriter::PutNumber(double value) { PutFloating(value); }

}  // namespace headless
