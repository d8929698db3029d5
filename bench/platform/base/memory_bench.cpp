/*
 * Times a million blocks of eight bytes, made and then freed in the same order, as handles and by
 * malloc.
 */
#include "platform/base/memory.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <vector>

namespace {

constexpr int kMillion = 1000000;

void MillionHandles(benchmark::State& state) {
  std::vector<zv::Handle> handles(kMillion);
  for (auto _ : state) {
    for (zv::Handle& h : handles) h = zv::NewHandle(8);
    for (zv::Handle h : handles) zv::DisposeHandle(h);
  }
}
BENCHMARK(MillionHandles)->Unit(benchmark::kMillisecond);

void MillionHandles_malloc(benchmark::State& state) {
  std::vector<void*> blocks(kMillion);
  for (auto _ : state) {
    // Without DoNotOptimize the compiler may drop malloc and free altogether, as nothing reads the
    // blocks.
    for (void*& block : blocks) benchmark::DoNotOptimize(block = std::malloc(8));
    for (void* block : blocks) std::free(block);
  }
}
BENCHMARK(MillionHandles_malloc)->Unit(benchmark::kMillisecond);

}  // namespace
