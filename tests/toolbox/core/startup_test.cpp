#include "toolbox/core/startup.h"

#include <gtest/gtest.h>

#include <string>

#include "toolbox/core/help_tip.h"
#include "toolbox/core/start_steps.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

std::string gLog;

TEST(StartupTest, StopsInTheReverseOrder) {
  AtToolboxStart(
      kStartLooks, [] { return gLog += "+looks ", true; }, [] { gLog += "-looks "; });
  AtToolboxStart(
      kStartLanguages, [] { return gLog += "+languages ", true; }, [] { gLog += "-languages "; });
  ToolboxShutdown();
  EXPECT_EQ(gLog, "");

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
  EXPECT_EXIT(fail(), testing::ExitedWithCode(1), "can't start");
}

TEST(StartupTest, HelpTipsAreShownByTheApplication) {
  ToolboxInit([](int16_t selector, HostCallBlock* call) {
    const Rect& frame = *reinterpret_cast<Rect*>(call->long1);
    gLog = std::to_string(selector) + " " + std::string(PView(call->text)) + " " +
           std::to_string(frame.right) + " " + std::to_string(call->long2 ? call->long3 : -1);
  });
  const Point place{3, 4};
  ShowHelpTip(VStr<31>("Tip"), {1, 2, 30, 40});
  EXPECT_EQ(gLog, "-305 Tip 40 -1");
  ShowHelpTip(VStr<31>("Tip"), {1, 2, 30, 40}, &place);
  EXPECT_EQ(gLog, "-305 Tip 40 4");
  ToolboxShutdown();
}

}  // namespace
}  // namespace zv
