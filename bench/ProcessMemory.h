/// What the system tells about the memory of this process.
#pragma once

#include <malloc.h>

#include <climits>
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

/// What the program holds on the heap.
inline std::size_t MemoryInUse() {
  const struct mallinfo2 memory = mallinfo2();
  return memory.uordblks + memory.hblkhd;
}

/// Whether freed memory stays with the process for the next run, or goes back to the system.
inline void KeepMemory(bool keeps) {
  mallopt(M_MMAP_MAX, keeps ? 0 : 65536);
  mallopt(M_TRIM_THRESHOLD, keeps ? INT_MAX : 128 * 1024);
  if (!keeps) malloc_trim(0);
}
