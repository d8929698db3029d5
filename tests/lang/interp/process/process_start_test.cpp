/*
 * Checks the life of processes on a test scheduler: how they start, get their own state, end, and
 * free their numbers. A started process runs inside StartProcess until it first yields, so its
 * effects can be checked right after the call. The test body itself runs outside any process, and
 * CurrentTaskUser is null there unless a process is adopted or switched to. The last tests check
 * that the link, record and language hosts reach the state of the right process.
 */
#include "lang/interp/process/process_start.h"

#include <gtest/gtest.h>

#include "data/records/record_host.h"
#include "lang/interp/process/plugin_host.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/user_host.h"
#include "tests/lang/interp/process/test_scheduler.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/lang/values/test_values.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// As the shell ends them.
void End() { KeepBasicTaskUser(gProcesses.Current()); }

ProcessNumber Start(const char* name, std::function<void()> main) {
  return StartProcess({.main = std::move(main), .name = name});
}

// Lives until it is asked to end.
void Idle() {
  while (!CurrentTaskUser()->abortRequested) gProcesses.Yield();
  End();
}

class ProcessStartTest : public testing::Test {
 protected:
  ProcessStartTest() {
    TestScheduler::Install();
    InstallTaskUsers();
  }
};

TEST_F(ProcessStartTest, GivesEachProcessItsOwnState) {
  AddTestTable();
  static std::vector<int> messages;
  gPluginHost.Broadcast = [](PluginMessage message) { messages.push_back(message); };
  EXPECT_EQ(CurrentTaskUser(), nullptr);
  const ProcessNumber first = Start("a name of more than thirty characters", [] {
    // Both changes are made before the second process starts, so anything shared between the two
    // would show up in its state.
    SetVariableByName(kProcessScope, "x", LongValue(1));
    CurrentTaskUser()->records.inTransaction = true;
    Idle();
  });
  const ProcessNumber second = Start("second", Idle);
  EXPECT_EQ(first, 1);
  EXPECT_EQ(second, 2);
  EXPECT_EQ(messages, std::vector<int>({-3, -3}));
  EXPECT_EQ(LiveProcessCount(), 2);

  TaskUser& user = *GetTaskUser(first);
  // The name is cut to 30 characters, and the link state carries the same shortened form.
  EXPECT_EQ(user.name, "a name of more than thirty cha");
  EXPECT_EQ(user.link.processName, user.name);
  EXPECT_EQ(user.records.tables.size(), 1u);
  EXPECT_NE(user.serial, GetTaskUser(second)->serial);
  EXPECT_EQ(GetTaskUser(second)->processVariables->GetCount(), 0);
  EXPECT_FALSE(GetTaskUser(second)->records.inTransaction);
}

TEST_F(ProcessStartTest, UsesFreeNumbersAgain) {
  const ProcessNumber first = Start("first", Idle);
  Start("second", Idle);
  const uint32_t serial = GetTaskUser(first)->serial;
  GetTaskUser(first)->abortRequested = true;
  // The second process is not asked to end and keeps idling, so only the first number becomes
  // free.
  TestScheduler::RunAll();
  EXPECT_EQ(GetTaskUser(first), nullptr);
  EXPECT_EQ(GetTaskUserBasic(first)->name, "first");
  EXPECT_TRUE(GetTaskUserBasic(first)->ended);
  // Setting the kind of an ended process must not affect the next one that gets its number, which
  // starts as kInternalProcess.
  SetProcessKind(first, 4);

  EXPECT_EQ(Start("third", Idle), first);
  // Since numbers come back, the serial is what tells the new process from the old one.
  EXPECT_NE(GetTaskUser(first)->serial, serial);
  EXPECT_EQ(GetTaskUser(first)->kind, kInternalProcess);
  SetProcessKind(first, 4);
  EXPECT_EQ(GetTaskUser(first)->kind, 4);
  EXPECT_EQ(LastProcessNumber(), 2);
}

TEST_F(ProcessStartTest, FindsTheLastProcessOfAName) {
  Start("Twin", Idle);
  const ProcessNumber second = Start("Twin", Idle);
  // Case does not matter, and of two equal names the later process is found.
  EXPECT_EQ(FindProcessByName("twin"), second);
  EXPECT_EQ(FindProcessByName("nobody"), 0);
  EXPECT_EQ(FindProcessByName("@win"), 0) << "a name, and no pattern";
}

TEST_F(ProcessStartTest, WaitsForTheNewProcess) {
  static bool isReady = false;
  const auto getReady = [](bool fails) {
    // Gives up control before being ready, so StartProcess really has to wait; otherwise
    // everything would be done in the first run and a missing wait would go unnoticed.
    gProcesses.Yield();
    isReady = true;
    CurrentTaskUser()->startFailed = fails;
    CurrentTaskUser()->awaited = false;
    Idle();
  };
  EXPECT_NE(StartProcess({.main = [&] { getReady(false); }, .name = "good", .waits = true}), 0);
  EXPECT_TRUE(isReady);
  // The process itself runs, but startFailed turns the result into 0.
  EXPECT_EQ(StartProcess({.main = [&] { getReady(true); }, .name = "bad", .waits = true}), 0);
  // This process ends without ever clearing awaited. The wait must stop then too, and the start
  // still counts as a success.
  EXPECT_NE(StartProcess({.main = End, .name = "short", .waits = true}), 0);
}

TEST_F(ProcessStartTest, NeedsMemoryAndAStack) {
  EXPECT_EQ(GetProcessStackSize(kUserStack), 524288);
  Start("first", Idle);
  // The scheduler is asked for more than the nominal stack: 786432 is 524288 plus half of it.
  EXPECT_EQ(TestScheduler::gRequests.back().stackBytes, 786432);
  TestMemoryLimit(200000);
  EXPECT_EQ(Start("second", Idle), 0);
  EXPECT_EQ(LastError, kMemoryFull);
  TestMemoryLimit(-1);
  // With the memory limit lifted, the refusal now comes from the scheduler. The half-made process
  // must be dropped again, so the count stays at 1.
  gProcesses.Start = [](const ProcessRequest&) { return 0; };
  EXPECT_EQ(Start("second", Idle), 0);
  EXPECT_EQ(LiveProcessCount(), 1);
}

TEST_F(ProcessStartTest, LowerRoomsSeeTheRunningProcess) {
  EXPECT_EQ(&gLinkHost.Application(), &LinkHost::TheOnlyState());
  static LinkState* link;
  static RecordState* records;
  const ProcessNumber application = StartProcess({.main =
                                                      [] {
                                                        link = &gLinkHost.Current();
                                                        records = &gRecordHost.Current();
                                                        Idle();
                                                      },
                                                  .name = "application",
                                                  .kind = kApplicationProcess});
  EXPECT_EQ(link, &GetTaskUser(application)->link);
  EXPECT_EQ(records, &GetTaskUser(application)->records);
  EXPECT_EQ(&gLinkHost.Application(), link);
  // Back in the test body no process runs, so Current falls back to the single state, while
  // Application still finds that of the application process.
  EXPECT_EQ(&gLinkHost.Current(), &LinkHost::TheOnlyState());
  int states = 0;
  gLinkHost.ForEach([&](LinkState&) { ++states; });
  EXPECT_EQ(states, 2);
}

TEST_F(ProcessStartTest, LowerRoomsReachVariablesAndMethods) {
  // Makes the test body a process of its own, as the process variables used below need one.
  AdoptProcess("test", kApplicationProcess);
  ProcessOK() = 1;
  gLanguageHost.SetOKVariable();
  const VariableRef ok{.name = "OK", .scope = kProcessScope};
  EXPECT_EQ(gLanguageHost.GetVariable(ok).real, 1);
  const VariableRef texts{.name = "texts", .scope = kProcessScope};
  gLanguageHost.SetVariable(texts, TextArray({"one"}));
  EXPECT_EQ(TextsOf(gLanguageHost.GetVariable(texts)), std::vector<std::string>{"one"});
  EXPECT_EQ(gLanguageHost.GetVariable({.name = "none"}).type, kZvUndefined);

  AddMethods({{"First", 11}, {"Second", 12}});
  // Index 1 is the second method. The user belongs to group 0 only, so giving it to group 5
  // forbids method 2 but not method 1. Method 3 does not exist and is refused as well.
  HPtr<MethodRecord>(gTestStructure[{"TPZv"_4, 0}].get())[1].ownerGroup = 5;
  gUserHost.BelongsToGroup = [](int16_t group) { return group == 0; };
  EXPECT_EQ(gLanguageHost.FindProjectMethod("second"), 2);
  EXPECT_EQ(gLanguageHost.MethodName(2), "Second");
  EXPECT_TRUE(gLanguageHost.MayRunMethod(1));
  EXPECT_FALSE(gLanguageHost.MayRunMethod(2));
  EXPECT_FALSE(gLanguageHost.MayRunMethod(3));
}

TEST_F(ProcessStartTest, WorksForAnotherProcess) {
  // Started before there is a table, so its records are not set up and switching to it is invalid.
  // The next process starts after AddTestTable.
  const ProcessNumber without = Start("without records", Idle);
  EXPECT_FALSE(ATaskSwitcher(without).IsValid());
  AddTestTable();
  const ProcessNumber other = Start("other", Idle);
  TaskUser& user = *GetTaskUser(other);
  const auto dialogVariables = MakeCounted<VZvVariables>();
  // Puts the process into the state it has during a dialog: the dialog's variables are active and
  // its real ones are set aside.
  user.savedProcessVariables = std::exchange(user.processVariables, dialogVariables);
  user.inDialog = true;
  {
    const ATaskSwitcher switcher(other);
    EXPECT_TRUE(switcher.IsValid());
    EXPECT_EQ(CurrentTaskUser(), &user);
    EXPECT_TRUE(SwitchingSuspended());
    // Switching again to the same process must not swap the variables a second time, or x would
    // land among those of the dialog.
    const ATaskSwitcher again(other);
    SetVariableByName(kProcessScope, "x", LongValue(1));
  }
  EXPECT_EQ(CurrentTaskUser(), nullptr);
  EXPECT_FALSE(SwitchingSuspended());
  // Leaving the block restores everything: the dialog has its own variables back, still empty, and
  // x is found in the saved ones.
  EXPECT_EQ(user.processVariables.get(), dialogVariables.get());
  EXPECT_EQ(dialogVariables->GetCount(), 0);
  EXPECT_EQ(user.savedProcessVariables->GetCount(), 1);
}

}  // namespace
}  // namespace zv
