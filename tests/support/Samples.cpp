/*
 * Finds and loads files below the source folder that the build compiles in, so that tests do not
 * depend on the working directory.
 */
#include "tests/support/Samples.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

// Known here alone, so that checkouts in several folders share the compiled objects of all others.
std::string SourceFolder() { return IMPORTER_SOURCE_DIR "/"; }
std::string BuildFolder() { return IMPORTER_BINARY_DIR "/"; }

std::vector<unsigned char> FileBytes(const std::string& path) {
  std::ifstream file(SourceFolder() + path, std::ios::binary);
  // A stream that failed to open would otherwise read as an empty file.
  if (!file) throw std::runtime_error("There is no file " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<unsigned char> Sample(const std::string& name) {
  return FileBytes("samples/" + name + ".prc");
}

std::vector<std::string> PrcNames(const std::string& folder) {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(SourceFolder() + folder)) {
    if (entry.path().extension() == ".prc") names.push_back(entry.path().stem());
  }
  // The directory is listed in no fixed order.
  std::sort(names.begin(), names.end());
  return names;
}
