/*
 * Checks that registered start steps run in the order of their step constants, that shutdown
 * undoes them backwards, and that calls to the host reach the callback given to ToolboxInit. The
 * steps write to gLog, whose text is the order observed.
 */
#include "toolbox/core/startup.h"

#include <gtest/gtest.h>

#include <string>

#include "toolbox/core/start_steps.h"

namespace zv {
namespace {

std::string gLog;

TEST(StartupTest, StopsInTheReverseOrder) {
  // Looks are registered before languages but start after them: the step constant decides, not the
  // order of registration.
  AtToolboxStart(
      kStartLooks, [] { return gLog += "+looks ", true; }, [] { gLog += "-looks "; });
  AtToolboxStart(
      kStartLanguages, [] { return gLog += "+languages ", true; }, [] { gLog += "-languages "; });
  // Nothing has started yet, so no stop function may run; the second of the two shutdowns below
  // must be as quiet.
  ToolboxShutdown();
  EXPECT_EQ(gLog, "");

  // Without a host the call reports -1.
  HostCallBlock block{};
  CallHost(305, block);
  EXPECT_EQ(block.error, -1);

  ToolboxInit([](int16_t selector, HostCallBlock* call) { call->long1 = selector; }, 1036);
  EXPECT_EQ(ForcedDialect(), 1036);
  block = {};
  CallHost(305, block);
  EXPECT_EQ(block.long1, 305);
  EXPECT_EQ(block.error, 0);
  ToolboxShutdown();
  ToolboxShutdown();
  EXPECT_EQ(gLog, "+languages +looks -looks -languages ");
}

TEST(StartupTest, EndsWithAMessageWhenSomethingCantBeMade) {
  const auto fail = [] {
    AtToolboxStart(
        kStartSystem, [] { return false; }, nullptr);
    ToolboxInit(nullptr);
  };
  // The statement runs in a child process, so neither the exit nor the failing step reaches the
  // other tests.
  EXPECT_EXIT(fail(), testing::ExitedWithCode(1), "can't start");
}

}  // namespace
}  // namespace zv
