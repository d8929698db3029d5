/*
 * Starts processes of the language and reduces their records when they end. StartProcess checks
 * memory, picks a number and enters a TaskUser in the process list; only then does it hand
 * RunProcess to the scheduler, because RunProcess finds its record through CurrentTaskUser.
 * RunProcess announces the process, opens its connection if it is to have one, and calls `main`. A
 * starter that waits reads `awaited` and `startFailed` in that record. KeepBasicTaskUser puts a
 * small ended record in its place, which frees the number.
 */
#include "lang/interp/process/process_start.h"

#include <algorithm>
#include <memory>

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/process/process_list.h"
#include "net/link/process_status.h"
#include "net/link/server_session.h"
#include "net/protocol/result_codes.h"
#include "resources/net/link.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int32_t kDefaultStack = 0x80000;
constexpr int32_t kMemoryReserve = 100000;  // must be free for a process to start
constexpr int32_t kStackSpare = 10000;

// Counted up before use, so the first process gets 1. Numbers are used again; a number together
// with its serial tells which process is meant.
uint32_t gSerial = 0;

// An ended record still blocks its number while `inUse` is set.
bool IsFree(ProcessNumber number) {
  const TaskUserBasic* user = GetTaskUserBasic(number);
  return !user || (user->ended && !user->inUse);
}

// Begins at 1, since 0 is the main program's. Both the process list and the scheduler must have
// let go of a number before it is taken.
ProcessNumber FreeNumber() {
  ProcessNumber number = 1;
  while (!IsFree(number) || !gProcesses.IsFree(number)) ++number;
  return number;
}

// `reserve` is still held while the second block is asked for, so the sum must fit: a stack of
// 786432 bytes needs 100000 + 796432 = 896432. Both are released on return, so this is a test and
// keeps nothing for the process.
bool HasMemoryFor(int32_t stackBytes) {
  const OwnedHandle reserve = NewHandleErr(kMemoryReserve);
  return reserve && NewHandleErr(stackBytes + kStackSpare);
}

TaskUser& MakeTaskUser(ProcessNumber number, const ProcessStart& start) {
  // Null when the caller has no record yet; then neither the web flag nor the user token is
  // inherited.
  const TaskUser* starter = CurrentTaskUser();
  auto made = std::make_unique<TaskUser>();
  TaskUser& user = *made;
  user.ended = false;
  user.inUse = true;
  user.number = number;
  user.name = start.name;
  user.serial = ++gSerial;
  user.kind = start.kind;
  user.inProcessMenu = start.inProcessMenu;
  // What a visitor starts is his, too, and has nothing to do with the program's own screen.
  user.isWeb = start.kind == kWebServerProcess || (starter && starter->isWeb);
  user.evaluatesQuietly = user.isWeb;
  user.link.alertsAllowed = !user.isWeb;
  user.awaited = start.waits;
  user.main = start.main;
  user.opensConnection = start.ownConnection;
  user.runsWithoutServer = start.runsWithoutServer;
  if (starter) user.userToken = starter->userToken;
  user.link.process = number;
  user.link.processName = user.name;
  user.processVariables = MakeCounted<VZvVariables>();
  user.callStack = std::make_unique<AStack>();

  auto& users = ProcessUserList();
  // The number is the index: number 5 in a list of 3 makes it 6 long, with nulls between. `user`
  // stays valid, since only the pointer to it moves into the list.
  if (users.size() <= static_cast<size_t>(number)) users.resize(number + 1);
  users[number] = std::move(made);
  return user;
}

void TellOfStart(TaskUser& user) {
  InitTableStates(user.records);
  gDebugger.ProcessStarts(user);
  gPluginHost.Broadcast(kProcessStartsMessage);
}

// Somebody has deleted the user, or changed the password, since the program logged in.
void TellOfRefusedUser(const TaskUser& user) {
  const bool isRefused = GetLastRequestError() == ServerResult::kWrongPassword;
  if (isRefused && user.link.alertsAllowed) StandardAlertMessage(GetIndexedString(kLogInAgainText));
}

// False: the process was to have one and has none.
bool OpenConnectionOf(const TaskUser& user) {
  if (!user.opensConnection) return true;
  if (OpenServerConnection(gCurrentServer.address) != 0) return false;
  if (!SendClientIdentity()) TellOfRefusedUser(user);  // the server refuses what follows
  return true;
}

// The first thing that runs on the new process's own stack.
void RunProcess() {
  TaskUser& user = *CurrentTaskUser();
  TellOfStart(user);
  user.startFailed = !OpenConnectionOf(user) && !user.runsWithoutServer;
  if (user.startFailed) {
    // Ends the wait in WaitForStart, since `main`, which could clear it, won't run.
    user.awaited = false;
    for (int turn = 0; turn < 3; ++turn) gProcesses.Yield();  // its starter looks at the record
    return;
  }
  user.main();
}

// The process with this serial; null when it has ended, even if its number is used again.
TaskUser* Living(ProcessNumber number, uint32_t serial) {
  TaskUser* user = GetTaskUser(number);
  return user && user->serial == serial ? user : nullptr;
}

// Looks the record up anew at each turn: while the starter yields, the process may end and its
// number may go to another. A process that has ended by then counts as started; false needs a
// living record with `startFailed` set.
bool WaitForStart(ProcessNumber number, uint32_t serial) {
  WaitYielding([&] {
    const TaskUser* user = Living(number, serial);
    return !user || !user->awaited;
  });
  const TaskUser* user = Living(number, serial);
  return !user || !user->startFailed;
}

}  // namespace

// The size is the big-endian number at the start of the resource. If that is missing or shorter
// than 4 bytes, the default holds.
int32_t GetProcessStackSize(int16_t stackKind) {
  const Handle size = GetResourceErr("ZSTK"_4, stackKind);
  return size && GetHandleSize(size) >= 4 ? int32_t{*HPtr<be32>(size)} : kDefaultStack;
}

ProcessNumber StartProcess(const ProcessStart& start) {
  const int32_t asked = start.stackBytes ? start.stackBytes : GetProcessStackSize(kPlainStack);
  // Half as much again, rounded down to a multiple of 4: 524288 becomes 786432, and 1001 becomes
  // 1501, then 1500.
  const int32_t stackBytes = (asked + asked / 2) & ~3;
  if (!HasMemoryFor(stackBytes)) return 0;

  const ProcessNumber number = FreeNumber();
  // Copied out of the record, which may have been replaced by the time WaitForStart needs it.
  const uint32_t serial = MakeTaskUser(number, start).serial;
  const bool started = gProcesses.Start({.main = RunProcess,
                                         .sliceTicks = start.sliceTicks,
                                         .stackBytes = stackBytes,
                                         .number = number,
                                         .keepsResourceFile = start.keepsResourceFile}) != 0;
  if (!started) KeepBasicTaskUser(number);
  // Without `waits`, a connection that can't be opened doesn't show in the answer.
  return started && (!start.waits || WaitForStart(number, serial)) ? number : 0;
}

ProcessNumber AdoptProcess(PView name, int32_t kind) {
  const ProcessNumber number = gProcesses.Current();
  TellOfStart(MakeTaskUser(number, {.name = name, .kind = kind}));
  return number;
}

void RestartProcess() {
  TaskUser& user = *CurrentTaskUser();
  if (user.opensConnection) CloseServerSession();
  // Rebuilt in the same place, so that its address, which others get by reference, stays the same.
  std::destroy_at(&user.records);
  std::construct_at(&user.records);
  InitTableStates(user.records);
  user.defaultTable = 0;
  user.localVariables = nullptr;
  user.savedProcessVariables = {};
  user.processVariables = MakeCounted<VZvVariables>();
  user.callStack = std::make_unique<AStack>();
  user.dialogContextEntered = user.inDialog = user.formDialog = false;
  user.hasErrorMethod = user.inErrorMethod = false;
  user.errorMethod = {};
  PendingRuntimeError() = 0;
  OpenConnectionOf(user);
}

void KeepBasicTaskUser(ProcessNumber process) {
  // Null for a record that has ended already, so a second call does nothing.
  TaskUser* user = GetTaskUser(process);
  if (!user) return;
  gDebugger.ProcessEnds(*user);
  // Copies just the basic part of the record; the rest goes with `full` at the end of this method.
  auto basic = std::make_unique<TaskUserBasic>(*user);
  basic->ended = true;
  basic->inUse = false;
  // What the record owns may ask for the process while it is released.
  const std::unique_ptr<TaskUserBasic> full =
      std::exchange(ProcessUserList()[process], std::move(basic));
}

void EnsureProcessTableStates() {
  if (TaskUser* user = CurrentTaskUser()) InitTableStates(user->records);
}

}  // namespace zv
