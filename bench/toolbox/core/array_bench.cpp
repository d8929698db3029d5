// Typed arrays and handle buffers, beside the containers of the standard library.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "toolbox/core/array_kinds.h"
#include "toolbox/core/handle_buffer.h"

namespace {

constexpr int32_t kElements = 100000;

// The generator starts from the same seed in each call, so both sides of a comparison get the same
// numbers for the same argument. The values run from 0 to different - 1, so different must be
// above 0: Numbers(10) gives 0 to 9, about 10000 of each.
std::vector<int32_t> Numbers(int32_t different) {
  std::mt19937 random(1);
  std::vector<int32_t> numbers(kElements);
  for (int32_t& number : numbers) number = static_cast<int32_t>(random() % different);
  return numbers;
}

void ArrayAppend(benchmark::State& state) {
  for (auto _ : state) {
    // The array is made anew in each round, so the time includes its growth from empty to 100000
    // elements.
    zv::VArrayLong array;
    for (int32_t i = 0; i < kElements; ++i) array.AppendLong(i);
    benchmark::DoNotOptimize(array.GetLong(kElements));
  }
}
BENCHMARK(ArrayAppend);

void ArrayAppend_vector(benchmark::State& state) {
  for (auto _ : state) {
    std::vector<int32_t> array;
    for (int32_t i = 0; i < kElements; ++i) array.push_back(i);
    benchmark::DoNotOptimize(array.data());
  }
}
BENCHMARK(ArrayAppend_vector);

void ArrayAppendSorted(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(INT32_MAX);
  for (auto _ : state) {
    zv::VArrayLong array;
    // Set while the array is still empty, so the 10000 appends that follow all go to a sorted
    // array.
    array.SetSorted(true);
    for (int32_t i = 0; i < kElements / 10; ++i) array.AppendLong(numbers[i]);
  }
}
BENCHMARK(ArrayAppendSorted);

void ArrayAppendSorted_vector(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(INT32_MAX);
  for (auto _ : state) {
    std::vector<int32_t> array;
    // upper_bound gives the first greater element, so an equal number goes behind those already
    // there: 5 goes into {3, 5, 8} at index 2. Each insert moves the elements behind it, so the
    // work grows with the square of the count.
    for (int32_t i = 0; i < kElements / 10; ++i)
      array.insert(std::ranges::upper_bound(array, numbers[i]), numbers[i]);
  }
}
BENCHMARK(ArrayAppendSorted_vector);

// All different, and many equal ones.
void ArraySort(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(static_cast<int32_t>(state.range(0)));
  zv::VArrayLong array;
  for (auto _ : state) {
    // Sort leaves the numbers in order, so each round must start from the unsorted block again.
    // Otherwise the second round would time the sorting of a sorted array.
    array.SetFromBlock(numbers.data(), kElements);
    array.Sort();
  }
}
BENCHMARK(ArraySort)->Arg(INT32_MAX)->Arg(10);

void ArraySort_stable_sort(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(static_cast<int32_t>(state.range(0)));
  for (auto _ : state) {
    // The copy is timed too, as SetFromBlock is in ArraySort.
    std::vector<int32_t> array = numbers;
    std::ranges::stable_sort(array);
    benchmark::DoNotOptimize(array.data());
  }
}
BENCHMARK(ArraySort_stable_sort)->Arg(INT32_MAX)->Arg(10);

void HBufAppendLongs(benchmark::State& state) {
  for (auto _ : state) {
    zv::HBuf buffer;
    zv::HBufInit(buffer, false);
    for (int32_t i = 0; i < kElements; ++i) zv::HBufAppendLong(buffer, i);
  }
}
BENCHMARK(HBufAppendLongs);

void HBufAppendLongs_string(benchmark::State& state) {
  for (auto _ : state) {
    std::string bytes;
    for (int32_t i = 0; i < kElements; ++i)
      bytes.append(reinterpret_cast<const char*>(&i), sizeof i);
    benchmark::DoNotOptimize(bytes.data());
  }
}
BENCHMARK(HBufAppendLongs_string);

// A whole array of the language, there and back.
void HBufValue(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(INT32_MAX);
  // Owns the 400000 bytes of the elements for the whole benchmark. The value below borrows the
  // handle through get(), so this must outlive the loop.
  const zv::OwnedHandle elements(zv::NewHandleOf(numbers.data(), numbers.size() * sizeof(int32_t)));
  zv::TypedValue array = zv::TypedValue();
  array.type = kZvLongintArray;
  array.array = {kElements - 1, 0, elements.get()};
  for (auto _ : state) {
    zv::HBuf buffer;
    zv::HBufInit(buffer, false);
    zv::HBufPutValue(buffer, array);
    zv::TypedValue read = zv::TypedValue();
    zv::HBufGetValue(buffer, read);
    // Reading the value back gives it a handle of its own. Taking it over here and resetting it
    // frees it in each round, or the memory in use would grow with the number of rounds.
    zv::OwnedHandle(read.array.elements).reset();
  }
}
BENCHMARK(HBufValue);

void HBufValue_memcpy(benchmark::State& state) {
  const std::vector<int32_t> numbers = Numbers(INT32_MAX);
  for (auto _ : state) {
    // Both vectors are made in the loop, so their allocation and filling with zeros count beside
    // the two copies of 400000 bytes.
    std::vector<int32_t> sent(numbers.size()), read(numbers.size());
    std::memcpy(sent.data(), numbers.data(), numbers.size() * sizeof(int32_t));
    std::memcpy(read.data(), sent.data(), numbers.size() * sizeof(int32_t));
    benchmark::DoNotOptimize(read.data());
  }
}
BENCHMARK(HBufValue_memcpy);

}  // namespace
