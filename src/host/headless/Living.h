/// Counts the objects that are alive, by class, so that the host can name what a plug-in forgot
/// to release.  A class is counted by holding one of these.
#pragma once

#include <map>
#include <string>

namespace headless {

class Living {
 public:
  explicit Living(const char* type) : count(Counts()[type]) { ++count; }
  Living(const Living&) = delete;
  ~Living() { --count; }

  /// How many objects of each class are alive.
  static std::map<std::string, int>& Counts() {
    static std::map<std::string, int> counts;
    return counts;
  }

 private:
  int& count;   // the map's entries keep their places
};

}  // namespace headless
