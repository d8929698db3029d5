#include "lang/interp/process/compiled_host.h"
#include "resources/lang/last_command.h"
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

using CommandsTest = CommandsFixture;

// What can be typed can be run, and the other way round.
TEST_F(CommandsTest, HaveARoutineAndANameEach) {
  for (int16_t i = 1; i <= kLastCommand; ++i) {
    const std::string_view name = CommandName(i);
    EXPECT_EQ(IsCommandRegistered(i), !name.empty()) << i << " " << name;
    EXPECT_EQ(FindCommandByName(name), name.empty() ? 0 : i) << name;
  }
}

// The interpreter has no name for it.
TEST_F(CommandsTest, NameTheCompiledMethodThatRuns) {
  const auto before = gCompiledCode;
  gCompiledCode.RunningMethod = [](int32_t&) { return PStr<255>("Pay"); };
  OwnedValue name;
  CommandParams params{.commandNumber = CommandNumber{FindCommandByName("Current method")},
                       .result = name,
                       .args = {}};
  ExecuteCommand(params);
  EXPECT_EQ(TextOf(name), "Pay");
  gCompiledCode = before;
}

}  // namespace
}  // namespace zv
