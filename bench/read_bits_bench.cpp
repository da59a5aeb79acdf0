// What every record of a file costs at least: its numbers, out of compressed sections.
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <zlib.h>

#include <cstring>
#include <random>
#include <vector>

#include "prc/reading/QvDeserializationGzip.h"
#include "prc/reading/QvgDeserialization.h"
#include "tests/support/PrcBits.h"
#include "tests/support/PrcDeflate.h"

namespace {

// The points of a mesh and the corners of its triangles.
struct Section {
  // With a fixed seed, sections of the same count hold the same values, so the sums reported by
  // BM_ReadSection and BM_ReadMemory can be compared.
  explicit Section(std::int64_t pointCount) : count(pointCount) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> coordinate(-100, 100);
    PrcBits bits;
    for (std::int64_t i = 0; i < count; ++i) {
      // Sum reads the values back in this order, a double and then an unsigned integer, so the two
      // have to change together.
      bits.Double(coordinate(random));
      bits.UInt(static_cast<unsigned int>(3 * i));
    }
    plain = bits.Bytes();
    const std::vector<unsigned char> block = PrcDeflate(plain);
    stored = QvTArray<unsigned char>(static_cast<unsigned int>(block.size()), block.data());
  }
  std::int64_t count;
  // Throughput is reported in these uncompressed bytes, also where the compressed ones are read,
  // which keeps the rates comparable.
  std::vector<unsigned char> plain;
  QvTArray<unsigned char> stored;
};

double Sum(QvgDeserialization& reader, std::int64_t count) {
  double sum = 0.0, real = 0.0;
  unsigned int number = 0;
  for (std::int64_t i = 0; i < count; ++i) {
    reader.get_double(&real);
    reader.get_unsigned_integer(&number);
    sum += real + number;
  }
  return sum;
}

// Compressed piece by piece, so that the section never lies in memory.
QvTArray<unsigned char> DeflatedZeros(int megabytes) {
  // The output buffer is never refilled and has to hold the whole stream: 6000 bytes for each
  // megabyte of zeros, or 6 MB for 1000.
  std::vector<unsigned char> zeros(1'000'000), stored(megabytes * 6000);
  // Zeroed fields make zlib use its default allocator.
  z_stream stream = {};
  deflateInit(&stream, 1);
  stream.next_out = stored.data();
  stream.avail_out = static_cast<unsigned int>(stored.size());
  for (int i = 1; i <= megabytes; ++i) {
    // deflate moves these two fields on as it consumes input, so they are set again for each
    // piece. Only the last piece may ask for Z_FINISH, which ends the stream.
    stream.next_in = zeros.data();
    stream.avail_in = static_cast<unsigned int>(zeros.size());
    deflate(&stream, i == megabytes ? Z_FINISH : Z_NO_FLUSH);
  }
  deflateEnd(&stream);
  return QvTArray<unsigned char>(static_cast<unsigned int>(stream.total_out), stored.data());
}

double PeakMegabytes() {
  rusage usage = {};
  getrusage(RUSAGE_SELF, &usage);
  // Linux reports this peak in kilobytes. It never falls during the life of the process.
  return usage.ru_maxrss / 1024.0;
}

}  // namespace

static void BM_ReadSection(benchmark::State& state) {
  const Section section(state.range(0));
  double sum = 0.0;
  for (auto _ : state) {
    // Reading uses up the device and the reader, so each iteration starts with new ones and
    // inflates the section again.
    QvReadStreamDeviceBuffer device(&section.stored);
    QvgDeserialization reader(device, section.stored.GetSize());
    sum = Sum(reader, section.count);
  }
  state.counters["sum"] = sum;
  state.SetBytesProcessed(state.iterations() * section.plain.size());
}
BENCHMARK(BM_ReadSection)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

static void BM_ReadMemory(benchmark::State& state) {
  const Section section(state.range(0));
  double sum = 0.0;
  for (auto _ : state) {
    QvgDeserialization reader(section.plain.data(), section.plain.size());
    sum = Sum(reader, section.count);
  }
  state.counters["sum"] = sum;
  state.SetBytesProcessed(state.iterations() * section.plain.size());
}
BENCHMARK(BM_ReadMemory)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

// What the two above are measured against: the same section only inflated, and its bytes only
// taken through a window of 64 bits, 9 at a time.
static void BM_InflateOnly(benchmark::State& state) {
  const Section section(state.range(0));
  // Declared outside the loop, so that later iterations can reuse its storage.
  std::vector<unsigned char> plain;
  for (auto _ : state) {
    QvDeserializationGzip::InflateOneShot(section.stored.GetDataArray(), section.stored.GetSize(),
                                          plain);
  }
  state.SetBytesProcessed(state.iterations() * section.plain.size());
}
BENCHMARK(BM_InflateOnly)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

static void BM_PlainWindow(benchmark::State& state) {
  const Section section(state.range(0));
  std::uint64_t sum = 0;
  for (auto _ : state) {
    const unsigned char* next = section.plain.data();
    // Each load takes 8 bytes, so stopping 8 before the end keeps it inside the section.
    const unsigned char* end = next + section.plain.size() - 8;
    std::uint64_t window = 0;
    for (int bitCount = 0; next < end;) {
      std::memcpy(&window, next, sizeof window);
      // Big-endian order puts the first byte on top, and the shift drops the bits already taken.
      // At most 7 are dropped, which leaves 57, enough for six numbers of 9 bits.
      window = be64toh(window) << bitCount;
      for (int i = 0; i < 6; ++i, window <<= 9) sum += window >> 55;
      bitCount += 54;
      // Whole bytes move the pointer and the rest stays in `bitCount`: starting from 0, 54 bits
      // are 6 bytes and 6 bits, and the next round's 60 are 7 bytes and 4 bits.
      next += bitCount / 8;
      bitCount %= 8;
    }
    benchmark::DoNotOptimize(sum);
  }
  state.SetBytesProcessed(state.iterations() * section.plain.size());
}
BENCHMARK(BM_PlainWindow)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

// A few megabytes of the file grow into a section of a gigabyte: memory must stay flat.
static void BM_HugeSection(benchmark::State& state) {
  constexpr int kMegabytes = 1000;
  const QvTArray<unsigned char> stored = DeflatedZeros(kMegabytes);
  // Taken after the compressed data is built, so that its memory is not counted as growth.
  const double before = PeakMegabytes();
  unsigned int sum = 0;
  for (auto _ : state) {
    QvReadStreamDeviceBuffer device(&stored);
    QvgDeserialization reader(device, stored.GetSize());
    unsigned int word = 0;
    // 250,000 words of 4 bytes make a megabyte, so the loop reads 1,000,000,000 bytes.
    for (int i = 0; i < kMegabytes * 250'000; ++i) {
      if (!reader.get_bits(32, &word)) state.SkipWithError("the section ends too early");
      sum += word;
    }
  }
  state.counters["sum"] = sum;
  state.counters["megabytesMore"] = PeakMegabytes() - before;
  // Starting with the 64-bit iteration count keeps the product from overflowing an int, which
  // three iterations would do.
  state.SetBytesProcessed(state.iterations() * kMegabytes * 1'000'000);
}
BENCHMARK(BM_HugeSection)->Unit(benchmark::kMillisecond);
