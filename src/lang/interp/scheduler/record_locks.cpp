/*
 * Asks the server who holds a record, gives locks back to it, and tells the user why a record
 * can't be changed. A locker is the number of a server process: WhoLockedRecord gets it,
 * DescribeLocker turns it into names, and the dialogs show these. Processes that serve the web try
 * again for a while when a record is taken, and see plain alerts without names.
 */
#include "lang/interp/scheduler/record_locks.h"

#include "data/records/current_record.h"
#include "data/records/lost_locks.h"
#include "data/records/record_errors.h"
#include "data/records/record_request.h"
#include "data/records/table_state.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/user_host.h"
#include "resources/users/access.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// The body of the server's answer to req_userinfo, read as it comes: 32 + 2 + 32 = 66 bytes. A
// change of a member would shift what follows it.
struct LockerInfo {
  PStr<31> machine;
  be16 user;
  PStr<31> process;
};
static_assert(sizeof(LockerInfo) == 66);

// User 0, and user 1 without a name, get the text for the first user; -1 gives an empty name.
PStr<31> UserNameOf(int16_t user) {
  constexpr int16_t kNoUser = -1;
  if (user == kNoUser) return {};
  const PStr<31> name = gUserHost.UserName(user);
  const bool isUnnamed = user == 0 || (user == 1 && name.IsEmpty());
  return isUnnamed ? PStr<31>(GetIndexedString(kFirstUserText)) : name;
}

}  // namespace

void UnlockTableRecords(int16_t table) {
  const TableState* state = StateOfTable(table);
  // Only a loaded record that was taken with a lock is worth keeping. Otherwise the request names
  // kNoRecord, and no lock is spared.
  const bool keepsCurrent = state && state->record >= 0 && state->isLoaded && !state->withoutLock;
  NoteLostLocks(table);
  const RecordAddress address = AddressOf(keepsCurrent ? state->record : kNoRecord, table);
  const int16_t error = sendxrequest(req_UnlockRecords, BytesOf(address)).Error();
  if (error != 0) FailRecord(kRecordNotModified, error, table);
}

int16_t WhoLockedRecord(int16_t table, int32_t record) {
  const ServerReply reply = sendxrequest(req_wholockedrec, BytesOf(AddressOf(record, table)));
  return reply.Reader().S16();
}

void ShowRecordLockedAlert(int16_t table) {
  const TableState* state = StateOfTable(table);
  if (!state) return;
  if (state->isReadOnly) {
    Alert(kTableIsReadOnlyText);
  } else if (const int16_t locker = WhoLockedRecord(table, state->record);
             locker == kRecordIsGone) {
    Alert(kRecordIsGoneText);
  } else {
    ShowRecordLockerDialog(GetIndexedString(kRecordIsLockedText), locker);
  }
}

// `take` runs once for everybody, and for a web process up to ten times more: 11 calls with 10
// pauses between them. Nothing is returned, so the caller must keep the outcome itself.
void TakeFromVisitors(const std::function<bool()>& take) {
  constexpr int kMostTries = 10;
  constexpr int32_t kPause = 6;  // ticks
  for (int tries = 0; !take() && CurrentTaskUser()->isWeb && tries < kMostTries; ++tries) {
    if (gProcesses.MustStop()) return;
    // Without the delay, the process would be ready again in the next pass and use up its tries at
    // once.
    DelayProcess(gProcesses.Current(), kPause);
    gProcesses.Yield();
  }
}

// `state` is read after each load, so it must be the very state that `load` fills.
void LoadFromVisitors(const TableState& state, const std::function<void()>& load) {
  TakeFromVisitors([&] {
    load();
    return !state.lockedByOther || IsStandIn(state);
  });
}

RecordLocker DescribeLocker(int16_t locker) {
  // Neither 0, for nobody, nor kRecordIsGone is a process to ask about.
  if (locker <= 0) return {};
  const ServerReply reply = sendxrequest(req_userinfo, BytesOf(be16(locker)));
  if (!reply.HasBody()) return {};
  const auto info = reply.Reader().Get<LockerInfo>();
  const auto cut = [](const PStr<31>& name) { return PStr<31>(PView(name.bytes).substr(0, 31)); };
  return {UserNameOf(info.user), cut(info.machine), cut(info.process)};
}

void ShowRecordLockerDialog(PView message, int16_t locker) {
  ShowLockerDialog("messdejaoccupe", message, locker);
}

void ShowLockerDialog(const char* formName, PView message, int16_t locker) {
  // Who works here, and where, is no matter of strangers.
  if (const TaskUser* user = CurrentTaskUser(); user && user->isWeb) return Alert(message);
  const RecordLocker info = DescribeLocker(locker);
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open(formName, nullptr);
  if (!dialog) return;
  dialog->SetText("mess0", message);
  dialog->SetText("mess1", info.user);
  dialog->SetText("mess2", info.machine);
  dialog->SetText("mess3", info.process);
  // The dialog works inside Step; the loop ends when that returns false or the process must stop.
  for (PStr<31> hit; !gProcesses.MustStop() && dialog->Step(hit);) {
  }
  SelectProcessWindow(GetFrontProcessWindow());
}

}  // namespace zv
