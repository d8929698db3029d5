/*
 * Finds the record of a process and makes it the one that the rest of the program works with.
 * CurrentTaskUser is the centre: the link and record hosts ask it for their state, and fall back
 * on a single shared state when the process has no record. ATaskSwitcher puts another process's
 * record in its place for a while, through gWorkedFor. That variable is global, so any process
 * that got a turn meanwhile would also work on the target; gSwitchLocks, read through
 * SwitchingSuspended, tells that this is so.
 */
#include "lang/interp/process/task_user.h"

#include <utility>
#include <vector>

#include "data/records/record_host.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/process_list.h"
#include "net/link/link_host.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

TaskUser* gWorkedFor = nullptr;  // in place of the running process
int gSwitchLocks = 0;

TaskUser* ApplicationUser() {
  for (const auto& user : ProcessUserList()) {
    // `ended` is tested before the cast, because an ended record is a mere TaskUserBasic.
    if (user && !user->ended && static_cast<TaskUser&>(*user).kind == kApplicationProcess)
      return static_cast<TaskUser*>(user.get());
  }
  return nullptr;
}

template <class Visit>
void ForEachUser(const Visit& visit) {
  // Goes by index and reads the size anew each time, so `visit` may add processes.
  for (size_t i = 0; i < ProcessUserList().size(); ++i) {
    if (TaskUser* user = GetTaskUser(static_cast<ProcessNumber>(i))) visit(*user);
  }
}

void InstallLinkHost() {
  gLinkHost.Current = []() -> LinkState& {
    TaskUser* user = CurrentTaskUser();
    return user ? user->link : LinkHost::TheOnlyState();
  };
  gLinkHost.Application = []() -> LinkState& {
    TaskUser* user = ApplicationUser();
    return user ? user->link : LinkHost::TheOnlyState();
  };
  gLinkHost.ForEach = [](const std::function<void(LinkState&)>& visit) {
    visit(LinkHost::TheOnlyState());
    ForEachUser([&](TaskUser& user) { visit(user.link); });
  };
}

void InstallRecordHost() {
  gRecordHost.Current = []() -> RecordState& {
    TaskUser* user = CurrentTaskUser();
    return user ? user->records : RecordHost::TheOnlyState();
  };
  gRecordHost.ForEach = [](const std::function<void(RecordState&)>& visit) {
    visit(RecordHost::TheOnlyState());
    ForEachUser([&](TaskUser& user) { visit(user.records); });
  };
}

}  // namespace

std::vector<std::unique_ptr<TaskUserBasic>>& ProcessUserList() {
  static auto* users = new std::vector<std::unique_ptr<TaskUserBasic>>;  // outlives all exits
  return *users;
}

TaskUser* CurrentTaskUser() { return gWorkedFor ? gWorkedFor : GetTaskUser(gProcesses.Current()); }

const TaskUserBasic* GetTaskUserBasic(ProcessNumber process) {
  const auto& users = ProcessUserList();
  // A negative number becomes a huge one in the cast and so gives null, too.
  return static_cast<size_t>(process) < users.size() ? users[process].get() : nullptr;
}

TaskUser* GetTaskUser(ProcessNumber process) {
  const TaskUserBasic* user = GetTaskUserBasic(process);
  return user && !user->ended ? static_cast<TaskUser*>(ProcessUserList()[process].get()) : nullptr;
}

int LiveProcessCount() {
  int count = 0;
  ForEachUser([&](TaskUser&) { ++count; });
  return count;
}

ProcessNumber LastProcessNumber() {
  // Counts ended processes as well: a list of 4 gives 3. An empty one gives -1, raised to 0.
  return std::max(static_cast<ProcessNumber>(ProcessUserList().size()) - 1, 0);
}

ProcessNumber FindProcessByName(PView name) {
  // The last match wins. 0 means that none was found, or that the main program has the name.
  ProcessNumber found = 0;
  ForEachUser([&](TaskUser& user) {
    if (AreTextsEqual(user.name.View(), name)) found = user.number;
  });
  return found;
}

void SetProcessKind(ProcessNumber process, int32_t kind) {
  TaskUser* user = process > 0 ? GetTaskUser(process) : nullptr;
  if (user) user->kind = kind;
}

ATaskSwitcher::ATaskSwitcher(ProcessNumber process) {
  TaskUser* target = GetTaskUser(process);
  // A process without table states can't be worked for. One that is current already is valid, but
  // nothing is switched or locked.
  fIsValid = target && !target->records.tables.empty();
  if (!fIsValid || target == CurrentTaskUser()) return;

  fSwitchedTo = target;
  fBefore = std::exchange(gWorkedFor, target);
  ++gSwitchLocks;
  // The variables of a dialog of the program are none of the process's.
  if (target->inDialog && !target->formDialog) {
    // The saved variables are copied in, not moved, so the dialog still finds them in
    // `savedProcessVariables`.
    fDialogVariables = std::exchange(target->processVariables, target->savedProcessVariables);
  }
}

ATaskSwitcher::~ATaskSwitcher() {
  if (!fSwitchedTo) return;
  // Set only if the constructor exchanged the variables. Switchers must end in reverse order, as
  // each puts back the record that it found.
  if (fDialogVariables) fSwitchedTo->processVariables = std::move(fDialogVariables);
  gWorkedFor = fBefore;
  --gSwitchLocks;
}

bool SwitchingSuspended() { return gSwitchLocks > 0; }

void InstallTaskUsers() {
  InstallLinkHost();
  InstallRecordHost();
  InstallLanguageServices();
}

}  // namespace zv
