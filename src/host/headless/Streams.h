/// The two streams of the host: a file that is imported, and bytes in memory.
#pragma once

#include <cstdio>
#include <vector>

#include "host/headless/Living.h"
#include "host/interface/e3_API.h"

namespace headless {

class Stream : public e3_STREAM {
 public:
  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "e3_stream"; }

 protected:
  virtual ~Stream() = default;

 private:
  Living living{"e3_stream"};
};

/// Reads a file, which it closes at its end.
class FileStream final : public Stream {
 public:
  explicit FileStream(std::FILE* opened) : file(opened) {}
  ~FileStream() override { std::fclose(file); }

  int Seek(std::int64_t offset, int origin) override;
  std::int64_t Tell() override { return ftello(file); }
  e3_WORD Write(const void*, e3_WORD) override { return 0; }
  e3_WORD Read(e3_WORD size, void* buffer, int) override {
    return std::fread(buffer, 1, size, file);
  }

 private:
  std::FILE* file;
};

/// Bytes that grow when written to.
class MemoryStream final : public Stream {
 public:
  MemoryStream(const void* data, std::size_t size);

  int Seek(std::int64_t offset, int origin) override;
  std::int64_t Tell() override { return static_cast<std::int64_t>(position); }
  e3_WORD Write(const void* data, e3_WORD size) override;
  e3_WORD Read(e3_WORD size, void* buffer, int) override;

 private:
  std::vector<unsigned char> bytes;
  std::size_t position = 0;   // may lie behind the end
};

/// What is left to read of a stream.
std::vector<unsigned char> ReadRest(e3_STREAM& stream);

}  // namespace headless
