/*
 * Runs fibers from the main one: an entry function works until it switches back to FiberMain(),
 * and the test goes on from there. Entry functions take no arguments, so their results come out
 * through globals. Faults that end the program are tried in death tests.
 */
#include "platform/base/fiber.h"

#include <gtest/gtest.h>

#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

namespace zv {
namespace {

std::vector<std::string> gCaught;

void YieldWhileCatching() {
  for (int round = 0;; ++round) {
    auto held = std::make_unique<std::string>("round " + std::to_string(round));
    try {
      throw std::runtime_error(*held);
    } catch (const std::exception& e) {
      // The other fibers throw and catch before this one resumes, so each needs its own record of
      // caught exceptions.
      FiberSwitch(FiberMain());
      gCaught.push_back(e.what());
      EXPECT_EQ(std::uncaught_exceptions(), 0);
    }
  }
}

TEST(Fiber, ManyYieldInsideCatchAndAreDeletedAsleep) {
  gCaught.clear();
  std::vector<Fiber*> fibers;
  for (int i = 0; i < 100; ++i) fibers.push_back(FiberMake(10000, YieldWhileCatching));
  for (int round = 0; round < 3; ++round) {
    for (size_t i = 0; i < fibers.size(); ++i) {
      if (round == 2 && i % 2 == 0) {
        FiberDelete(fibers[i]);
        continue;
      }
      FiberSwitch(fibers[i]);
      EXPECT_EQ(std::current_exception(), nullptr);
    }
  }
  // Round 0 only starts the fibers, round 1 resumes all 100 and round 2 the 50 odd ones, which
  // makes 150 texts.
  ASSERT_EQ(gCaught.size(), 150u);
  EXPECT_EQ(gCaught.front(), "round 0");
  EXPECT_EQ(gCaught.back(), "round 1");
  for (size_t i = 1; i < fibers.size(); i += 2) FiberDelete(fibers[i]);
}

int32_t gFree[2];

[[gnu::noinline]] void MeasureBelowLargeFrame() {
  volatile char frame[40000];
  frame[0] = 1;
  // The factor is 1; reading it after the call keeps the large frame in use while the bytes are
  // counted.
  gFree[1] = FiberFreeBytes() * frame[0];
}

void MeasureStack() {
  gFree[0] = FiberFreeBytes();
  MeasureBelowLargeFrame();
  FiberSwitch(FiberMain());
}

TEST(Fiber, KnowsItsStack) {
  Fiber* fiber = FiberMake(100001, MeasureStack);
  FiberSwitch(fiber);
  EXPECT_GT(gFree[0], 100000);
  // 102400 is 25 * 4096, the first multiple of 4096 that holds 100001 bytes.
  EXPECT_LE(gFree[0], 102400);
  EXPECT_LE(gFree[1], gFree[0] - 10000);
  EXPECT_GT(gFree[1], 0);
  FiberDelete(fiber);
  FiberDelete(FiberMake(1, MeasureStack));  // never started
  EXPECT_EQ(FiberFreeBytes(), 1048576);
}

int Descend(volatile char* above) {
  volatile char frame[1000];
  frame[0] = *above;
  // Adding frame[0] after the call keeps the recursion from becoming a loop that needs no stack.
  return frame[0] ? Descend(frame) + frame[0] : 0;
}

void Overflow() {
  volatile char start = 1;
  Descend(&start);
}

void Throw() { throw std::runtime_error("nobody listens"); }

TEST(FiberDeathTest, FaultsAreNamed) {
  const auto run = [](void (*entry)()) {
    Fiber* fiber = FiberMake(4096, entry);
    FiberSetProcess(fiber, 7);
    FiberSwitch(fiber);
  };
  EXPECT_DEATH(run(Overflow), "stack overflow in process 7");
  EXPECT_DEATH(run(Throw), "process 7: nobody listens");
}

}  // namespace
}  // namespace zv
