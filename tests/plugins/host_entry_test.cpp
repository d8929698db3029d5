/*
 * Calls the host the way a plug-in does: PluginCallback takes a selector and a HostCallBlock, and
 * the answer comes back in the same block. The first tests look at how reals are converted around
 * a service; the HostAnswers fixture installs the program's own answers and asks them through Ask,
 * which works on a copy of the block and returns it.
 */
#include "plugins/host_entry.h"

#include <gtest/gtest.h>

#include "net/link/database_steps.h"
#include "plugins/host_answers.h"
#include "plugins/system_calls.h"
#include "tests/shell/shell_fixture.h"

namespace zv {
namespace {

TEST(HostEntry, KeepsRealsInTheCallersForm) {
  HostCallBlock call{};
  constexpr int16_t kServed = 600;
  // The service only ever sees block.real. With selector -600 the caller keeps its reals there
  // too; with 600 it keeps them in real80, so the entry converts before and after the service, and
  // 1.5 comes back as 3 in either form.
  const HostService doubles[] = {{kServed, [](HostCallBlock& block, int16_t) { block.real *= 2; }}};
  RegisterHostServices(doubles);
  call.real = 1.5;
  PluginCallback(-kServed, &call);
  EXPECT_EQ(call.real, 3);

  ZvExtendedFromReal(call.real80, 1.5);
  PluginCallback(kServed, &call);
  EXPECT_EQ(ZvRealFromExtended(call.real80), 3);
  EXPECT_EQ(call.error, 0);
}

TEST(HostEntry, ConvertsRealsWhenAsked) {
  HostCallBlock call{};
  call.real = 1.5;
  PluginCallback(154, &call);
  EXPECT_EQ(ZvRealFromExtended(call.real80), 1.5);
  EXPECT_EQ(call.error, 0);
  PluginCallback(155, &call);
  EXPECT_EQ(call.real, 1.5);
}

class HostAnswers : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    InstallSystemCalls();
    InstallHostAnswers();
  }

  static HostCallBlock Ask(int16_t selector, HostCallBlock call = {}) {
    PluginCallback(selector, &call);
    return call;
  }
};

// INT16_MIN is among the cases because its negation doesn't fit into an int16_t; it has to end in
// -1 like the unknown selectors.
TEST_F(HostAnswers, TellWhatIsNotThere) {
  const struct {
    int16_t selector, error;
  } cases[] = {{0, -1},   {33, -1}, {608, -1}, {INT16_MIN, -1},
               {119, -1}, {39, 0},  {-341, 0}, {146, 4001}};
  for (const auto& example : cases)
    EXPECT_EQ(Ask(example.selector).error, example.error) << example.selector;
  EXPECT_EQ(Ask(186).long2, 10000);
  EXPECT_EQ(Ask(164).long1, -1);  // no process runs

  // The block goes in filled, so the zeros prove that the answer cleared these members.
  const HostCallBlock plugin = Ask(169, {.text = {1, 'a'}, .handle = 5, .long1 = 1, .long4 = 5});
  EXPECT_EQ(plugin.handle + plugin.long4 + plugin.text[0], 0);
}

TEST_F(HostAnswers, TheSharedRoutineLastsAsLongAsTheDatabase) {
  Ask(183, {.handle = 77});
  EXPECT_EQ(Ask(184).handle, 77);
  RunDatabaseCloseSteps(kStopProcesses, kDatabaseCloseSteps, false);
  EXPECT_EQ(Ask(184).handle, 0);
}

TEST_F(HostAnswers, TheDesignProcessIsKeptFromRecords) {
  // The last member, true, keeps the service from the design process. The call is then skipped
  // without an error: long1 stays 0 there and becomes 1 in a user process.
  const HostService service[] = {{600, [](HostCallBlock& call, int16_t) { call.long1 = 1; }, true}};
  RegisterHostServices(service);
  InProcess(kDesignProcess, [] {
    EXPECT_EQ(Ask(600).long1, 0);
    EXPECT_EQ(Ask(600).error, 0);
  });
  InProcess(kUserProcess, [] { EXPECT_EQ(Ask(600).long1, 1); });
}

TEST_F(HostAnswers, AProcessEndsItself) {
  InProcess(kPluginProcess, [] {
    EXPECT_EQ(Ask(-95).long2, 1);
    // This call ends the process and doesn't return, so the next line is reached only when that
    // fails.
    Ask(-86);
    ADD_FAILURE();
  });
}

}  // namespace
}  // namespace zv
