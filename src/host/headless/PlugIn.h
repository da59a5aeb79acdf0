/// A plug-in, loaded as a viewer loads it: by its one exported function.
#pragma once

#include <string>

#include "host/headless/Host.h"

namespace headless {

class PlugIn {
 public:
  /// Loads the plug-in and lets it register its importer.  Answers false, with one line in
  /// `fault`, when it cannot be used.  It stays loaded until the program ends, since objects of
  /// its making may live until then.
  bool Load(const std::string& file, std::string& fault);

  int Send(unsigned int message, void* argument) { return entry(message, argument, instance); }

  /// Lets the importer fill a scene from a file.  Answers false, with one line in `fault`, when
  /// the file cannot be read or the importer throws.
  bool Import(const std::string& file, e3_SCENE& scene, std::string& fault);

  Host host;

 private:
  e3_DLLFUNC* entry = nullptr;
  e3_WORD instance = 0;
};

}  // namespace headless
