/// Writes a JSON document piece by piece, in constant memory.
///
///     json.Open('{');
///     json.Key("units").Number(0.001f);
///     json.Key("faces").Numbers(corners, 18);
///     json.Close('}');
///
/// Numbers read back to the same bits.  Infinity is written as 1e999, which readers take for it,
/// and what is no number as null.
#pragma once

#include <cstdio>
#include <cstring>
#include <string>

namespace headless {

class JsonWriter {
 public:
  explicit JsonWriter(std::FILE* out) : file(out) {}
  ~JsonWriter() { Flush(); }

  void Open(char bracket);    // { or [
  void Close(char bracket);   // } or ]
  JsonWriter& Key(const char* name);

  void Null() { Value("null"); }
  void Bool(bool value) { Value(value ? "true" : "false"); }
  void Text(const std::string& utf8);
  void Number(long long value);
  void Number(int value) { Number(static_cast<long long>(value)); }
  void Number(float value);
  void Number(double value);

  // Lists, on one line.
  template <class T>
  void Numbers(const T* values, std::size_t count) {
    List(count, [&](std::size_t i) { PutNumber(values[i]); });
  }
  /// Positions in another list, as position(0), position(1) and so on tell; -1 is written as null.
  template <class Position>
  void Positions(std::size_t count, Position position) {
    List(count, [&](std::size_t i) {
      const int at = position(static_cast<int>(i));
      if (at < 0) Put("null", 4);
      else PutNumber(at);
    });
  }

 private:
  template <class PutItem>
  void List(std::size_t count, PutItem putItem) {
    BeginValue();
    Put('[');
    for (std::size_t i = 0; i < count; ++i) {
      if (i) Put(", ", 2);
      putItem(i);
    }
    Put(']');
  }
  void Value(const char* text);
  void BeginValue();   // the comma, line end and indentation before it
  void NewLine();
  void PutNumber(int value);
  void PutNumber(long long value);
  void PutNumber(unsigned char value) { PutNumber(static_cast<int>(value)); }
  void PutNumber(float value);
  void PutNumber(double value);
  template <class T> void PutFloating(T value);
  void Put(char character) { Put(&character, 1); }
  void Put(const char* text, std::size_t size) {
    if (size > sizeof buffer - used) Flush();
    if (size > sizeof buffer) {
      std::fwrite(text, 1, size, file);
      return;
    }
    std::memcpy(buffer + used, text, size);
    used += size;
  }
  void Flush();

  std::FILE* file;
  int depth = 0;
  bool first = true;      // of its object or list
  bool afterKey = false;
  std::size_t used = 0;
  char buffer[1 << 16];
};

}  // namespace headless
