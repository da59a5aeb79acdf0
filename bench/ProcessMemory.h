/// What the system tells about the memory of this process.
#pragma once

#include <cstddef>
#include <fstream>
#include <string>

/// In bytes: "VmRSS" is what the process has now, "VmHWM" the most since ForgetPeak.
inline std::size_t ProcessMemory(const std::string& name) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    std::size_t kilobytes = 0;
    if (word == name + ':' && status >> kilobytes) return 1024 * kilobytes;
  }
  return 0;
}

inline void ForgetPeak() { std::ofstream("/proc/self/clear_refs") << 5; }
