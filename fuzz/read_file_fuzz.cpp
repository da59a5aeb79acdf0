// Any bytes, read as the sections of a file.  They are compressed and put behind good headers here,
// so that what changes are the records.
#include <zlib.h>

#include <cstddef>
#include <cstdint>
#include <vector>

#include "foundation/QvMessages.h"
#include "tests/support/ModelReader.h"

using Bytes = std::vector<unsigned char>;

static void AddWords(Bytes& bytes, const std::vector<unsigned int>& words) {
  for (const unsigned int word : words) {
    for (int shift = 0; shift < 32; shift += 8) bytes.push_back(word >> shift);
  }
}

static void AddHeader(Bytes& bytes, unsigned int version, unsigned int identifier) {
  bytes.insert(bytes.end(), {'P', 'R', 'C'});
  AddWords(bytes, {version < 8137 ? version : 8137, version, identifier, 0, 0, 0, 0, 0, 0, 0});
}

// The first byte chooses the version.  Each section but the last starts with its length, in two
// bytes.
static Bytes MakeFile(const std::uint8_t* data, std::size_t size) {
  static const unsigned int versions[] = {8137, 7030, 7044, 7308, 9000};
  const unsigned int version = size == 0 ? 8137 : versions[*data % 5];
  const std::uint8_t* const end = data + size;
  if (size != 0) ++data;

  const std::size_t sections = version > 7044 ? 6 : 5;  // the last one is the model's
  const unsigned int headerSize = 43 + 4 + 24 + 4 * sections + 8 + 4;
  std::vector<unsigned int> offsets = {headerSize, headerSize + 43 + 4};
  Bytes stored;
  for (std::size_t i = 0; i < sections; ++i) {
    std::size_t length = end - data;
    if (i + 1 < sections && length >= 2) {
      const std::size_t told = data[0] | data[1] << 8;
      data += 2;
      length = told < length - 2 ? told : length - 2;
    }
    uLongf count = compressBound(length);
    Bytes block(count);
    compress2(block.data(), &count, data, length, /*level=*/1);
    stored.insert(stored.end(), block.begin(), block.begin() + count);
    offsets.push_back(offsets[1] + stored.size());
    data += length;
  }

  Bytes file;
  AddHeader(file, version, 1);
  AddWords(file, {1, 2, 0, 0, 0, 0, static_cast<unsigned int>(sections)});
  AddWords(file, offsets);  // those of the file structure, then the start and the end of the model
  AddWords(file, {0});
  AddHeader(file, version, 2);
  AddWords(file, {0});
  file.insert(file.end(), stored.begin(), stored.end());
  return file;
}

static int Silent(const _S_internal_code*, const wchar_t*, ...) { return 0; }

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  qv_io_and_progress.error = Silent;
  const ModelReader read(MakeFile(data, size), /*namesAsInImport=*/true);
  if (!read.isRead && read.info.ReaderError() == kReaderNoResult) __builtin_trap();
  return 0;
}
