// Filling, sorting and walking 100,000 elements, beside the standard containers.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

#include "toolbox/containers/array.h"
#include "toolbox/containers/array_list.h"

namespace {

constexpr int32_t kCount = 100000;

// Shuffled, ascending, and with few different values.
std::vector<int32_t> Numbers(int64_t kind) {
  std::vector<int32_t> numbers(kCount);
  std::iota(numbers.begin(), numbers.end(), 0);
  // Kind 1 stays ascending. The fixed seed gives the same order in each run, so results can be
  // compared.
  if (kind != 1) std::ranges::shuffle(numbers, std::mt19937(1));
  // Leaves the values 0 to 9, each 10,000 times.
  if (kind == 2)
    for (int32_t& number : numbers) number %= 10;
  return numbers;
}

void AppendArray(benchmark::State& state) {
  for (auto _ : state) {
    // A new container on each pass, so growing from empty is timed along with the appending.
    zv::VLongArray array;
    for (int32_t i = 0; i < kCount; ++i) array.Append(i);
    benchmark::DoNotOptimize(array.begin());
  }
}
BENCHMARK(AppendArray);

void AppendList(benchmark::State& state) {
  for (auto _ : state) {
    zv::VArrayListOf<int32_t> list;
    for (int32_t i = 0; i < kCount; ++i) list.Add(i);
    benchmark::DoNotOptimize(list.begin());
  }
}
BENCHMARK(AppendList);

void Append_vector(benchmark::State& state) {
  for (auto _ : state) {
    std::vector<int32_t> vector;
    for (int32_t i = 0; i < kCount; ++i) vector.push_back(i);
    benchmark::DoNotOptimize(vector.data());
  }
}
BENCHMARK(Append_vector);

void SortArray(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(state.range(0));
  for (auto _ : state) {
    zv::VLongArray array;
    // Makes room for all elements first, as the copy writes through begin() and adds none itself.
    array.AddElements(kCount);
    std::ranges::copy(numbers, array.begin());
    // Sorts in place, which is why the array is filled anew on each pass: a second sort would find
    // it in order already.
    array.Sort();
    benchmark::DoNotOptimize(array.begin());
  }
}
// 0, 1 and 2 are the kinds of Numbers.
BENCHMARK(SortArray)->DenseRange(0, 2);

void Sort_stable_sort(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(state.range(0));
  for (auto _ : state) {
    // The copy is inside the clock, as filling the array is in SortArray.
    std::vector<int32_t> vector = numbers;
    std::ranges::stable_sort(vector);
    benchmark::DoNotOptimize(vector.data());
  }
}
BENCHMARK(Sort_stable_sort)->DenseRange(0, 2);

void WalkList(benchmark::State& state) {
  zv::VArrayListOf<int32_t> list;
  // Elements run from 1 to 100000, because the walk below stops at the first 0 that Next returns;
  // an element of 0 would end it early.
  for (int32_t i = 0; i < kCount; ++i) list.Add(i + 1);
  for (auto _ : state) {
    int64_t sum = 0;
    zv::VArrayIteratorOf<int32_t> walk(&list);
    while (const int32_t element = walk.Next()) sum += element;
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(WalkList);

void Walk_vector(benchmark::State& state) {
  std::vector<int32_t> vector(kCount);
  // The same values as in WalkList. Their sum, 5,000,050,000, needs the 64 bits of `sum`.
  std::iota(vector.begin(), vector.end(), 1);
  for (auto _ : state) {
    int64_t sum = 0;
    // Handing over each partial sum keeps the compiler from adding several elements at once, so
    // they are visited one by one.
    for (const int32_t element : vector) benchmark::DoNotOptimize(sum += element);
  }
}
BENCHMARK(Walk_vector);

}  // namespace
