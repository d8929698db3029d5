// Streams, bit strings and blocks in the other byte order, beside plain copies and loops.
#include <benchmark/benchmark.h>

#include <bit>
#include <cstring>
#include <string>
#include <vector>

#include "toolbox/core/bits.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/swap_templates.h"

namespace {

constexpr int kNumbers = 1 << 18;  // 1 MB
// Shared by the four stream benchmarks, so the array, the single numbers and the plain copies all
// move the same 1048576 bytes.
const std::vector<int32_t> kData(kNumbers, 12345);

void StreamArray(benchmark::State& state) {
  for (auto _ : state) {
    zv::VHandleStream stream;
    // The stream must be open for writing before the first Put and is closed inside the round, so
    // opening and closing are part of the time.
    stream.DoOpenWriting();
    stream.PutLongArray(kData.data(), kNumbers);
    stream.DoCloseWriting(true);
  }
}
BENCHMARK(StreamArray);

void StreamArray_memcpy(benchmark::State& state) {
  for (auto _ : state) {
    std::vector<int32_t> copy(kNumbers);
    std::memcpy(copy.data(), kData.data(), kNumbers * sizeof(int32_t));
    benchmark::DoNotOptimize(copy.data());
  }
}
BENCHMARK(StreamArray_memcpy);

void StreamSingle(benchmark::State& state) {
  for (auto _ : state) {
    zv::VHandleStream stream;
    stream.DoOpenWriting();
    // Writes the same bytes as StreamArray with 262144 calls instead of one, which shows the cost
    // of a call.
    for (const int32_t value : kData) stream.PutLong(value);
    stream.DoCloseWriting(true);
  }
}
BENCHMARK(StreamSingle);

void StreamSingle_string(benchmark::State& state) {
  for (auto _ : state) {
    std::string bytes;
    for (const int32_t value : kData)
      bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    benchmark::DoNotOptimize(bytes.data());
  }
}
BENCHMARK(StreamSingle_string);

// Every seventh byte has two bits set and the others have none. In 1048576 bytes that makes 149797
// bytes with 0x11, and so 299594 bits to count.
std::vector<uint8_t> SparseSet() {
  std::vector<uint8_t> bits(1 << 20);
  for (size_t i = 0; i < bits.size(); i += 7) bits[i] = 0x11;
  return bits;
}

void BitsCount(benchmark::State& state) {
  const std::vector<uint8_t> bits = SparseSet();
  for (auto _ : state)
    benchmark::DoNotOptimize(zv::CountBits(bits, static_cast<int32_t>(bits.size() * 8)));
}
BENCHMARK(BitsCount);

void BitsCount_popcount(benchmark::State& state) {
  const std::vector<uint8_t> bits = SparseSet();
  const auto* words = reinterpret_cast<const uint64_t*>(bits.data());
  for (auto _ : state) {
    int total = 0;
    // The size is a multiple of 8, so the 131072 words cover all the bytes and no rest has to be
    // counted.
    for (size_t i = 0; i < bits.size() / 8; ++i) total += std::popcount(words[i]);
    benchmark::DoNotOptimize(total);
  }
}
BENCHMARK(BitsCount_popcount);

// A reply of the server with records of 14 bytes, and the least that any swapping must do.
void SwapReply(benchmark::State& state) {
  zv::ParseByteSwapTemplates("Row 1\n short\n long [3]\nend\nRows 2\n long n\n repeat n Row\nend\n",
                             {"", "", "short", "long", "", "", "repeat", "", "end"});
  std::string data(1 << 20, 'x');
  // A row is a short and three longs, 2 + 3 * 4 = 14 bytes. Behind the 4 bytes of the count,
  // 1048572 / 14 = 74898 rows fill the data without a rest.
  const int32_t rows = ((1 << 20) - 4) / 14;
  for (auto _ : state) {
    // Swapping turns the count around with the rest of the data: 0x00012492 becomes 0x92240100. It
    // must be put back before each round, as the template repeats Row that many times.
    std::memcpy(data.data(), &rows, sizeof rows);
    zv::SwapDataByTemplate(2, data);
  }
}
BENCHMARK(SwapReply);

void SwapReply_bswap(benchmark::State& state) {
  std::vector<uint32_t> data(kNumbers);
  for (auto _ : state) {
    for (uint32_t& value : data) value = __builtin_bswap32(value);
    benchmark::DoNotOptimize(data.data());
  }
}
BENCHMARK(SwapReply_bswap);

}  // namespace
