// Sets of a million records, beside the bitmaps of CRoaring.

#include <benchmark/benchmark.h>
#include <roaring/roaring.h>

#include "data/records/user_set.h"
#include "toolbox/core/bits.h"

namespace zv {
namespace {

constexpr int32_t kRecords = 1'000'000;

// One record in `step`, here and there.
template <class Add>
void ForRecords(int32_t step, const Add& add) {
  for (int32_t record = 0; record < kRecords; record += 1 + record * 7 % (2 * step - 1))
    add(record);
}

RecordBits Bits(int32_t step) {
  RecordBits bits;
  ResizeRecordBits(bits, kRecords);
  ForRecords(step, [&](int32_t record) { SetForwardBit(bits, static_cast<uint32_t>(record)); });
  return bits;
}

roaring_bitmap_t* Roaring(int32_t step) {
  roaring_bitmap_t* bitmap = roaring_bitmap_create();
  ForRecords(step,
             [&](int32_t record) { roaring_bitmap_add(bitmap, static_cast<uint32_t>(record)); });
  roaring_bitmap_run_optimize(bitmap);
  return bitmap;
}

// With a copy of the first set, as methods combine them. The argument says how thin the sets are.
void Intersection_Zv(benchmark::State& state) {
  const auto step = static_cast<int32_t>(state.range(0));
  const RecordBits first = Bits(step), second = Bits(step + 1);
  for (auto _ : state) {
    RecordBits result = first;
    AndBytes(result, second);
    benchmark::DoNotOptimize(CountBits(result, kRecords));
  }
}

void Intersection_CRoaring(benchmark::State& state) {
  const auto step = static_cast<int32_t>(state.range(0));
  roaring_bitmap_t *first = Roaring(step), *second = Roaring(step + 1);
  for (auto _ : state) {
    roaring_bitmap_t* result = roaring_bitmap_and(first, second);
    benchmark::DoNotOptimize(roaring_bitmap_get_cardinality(result));
    roaring_bitmap_free(result);
  }
  roaring_bitmap_free(first);
  roaring_bitmap_free(second);
}

// Highlighted rows of a list: every record of a page is asked for.
void Contains_Zv(benchmark::State& state) {
  VUserSet set(1);
  ForRecords(3, [&](int32_t record) { set.Add(record); });
  int32_t record = 0;
  for (auto _ : state) benchmark::DoNotOptimize(set.Contains(record = (record + 7919) % kRecords));
}

void Contains_CRoaring(benchmark::State& state) {
  roaring_bitmap_t* set = Roaring(3);
  uint32_t record = 0;
  for (auto _ : state)
    benchmark::DoNotOptimize(roaring_bitmap_contains(set, record = (record + 7919) % kRecords));
  roaring_bitmap_free(set);
}

BENCHMARK(Intersection_Zv)->Arg(2)->Arg(1000);
BENCHMARK(Intersection_CRoaring)->Arg(2)->Arg(1000);
BENCHMARK(Contains_Zv);
BENCHMARK(Contains_CRoaring);

}  // namespace
}  // namespace zv
