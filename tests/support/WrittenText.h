#pragma once

#include <cstdio>
#include <string>

/// What `write` writes to the stream that it is given.
template <class Write>
std::string WrittenText(Write write) {
  std::FILE* file = std::tmpfile();
  write(file);
  std::string text(std::ftell(file), '\0');
  std::rewind(file);
  text.resize(std::fread(text.data(), 1, text.size(), file));
  std::fclose(file);
  return text;
}
