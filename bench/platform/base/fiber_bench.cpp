/*
 * Times a round trip between two stacks, by the program's own fibers and by ucontext: each pass
 * switches in, and an endless loop there switches straight back.
 */
#include "platform/base/fiber.h"

#include <benchmark/benchmark.h>
#include <ucontext.h>

#include <vector>

namespace {

void SwitchBackForEver() {
  for (;;) zv::FiberSwitch(zv::FiberMain());
}

void FiberSwitchAndBack(benchmark::State& state) {
  zv::Fiber* fiber = zv::FiberMake(65536, SwitchBackForEver);
  for (auto _ : state) zv::FiberSwitch(fiber);
  zv::FiberDelete(fiber);
}
BENCHMARK(FiberSwitchAndBack);

// Globals, because makecontext takes a plain function and a lambda without captures cannot reach
// locals.
ucontext_t gMain, gOther;

void FiberSwitchAndBack_ucontext(benchmark::State& state) {
  std::vector<char> stack(65536);
  getcontext(&gOther);
  gOther.uc_stack = {stack.data(), 0, stack.size()};
  makecontext(
      &gOther,
      [] {
        for (;;) swapcontext(&gOther, &gMain);
      },
      0);
  for (auto _ : state) swapcontext(&gMain, &gOther);
}
BENCHMARK(FiberSwitchAndBack_ucontext);

}  // namespace
