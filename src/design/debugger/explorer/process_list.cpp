#include "design/debugger/explorer/process_list.h"

#include <algorithm>

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/web_listener.h"
#include "platform/base/clock.h"
#include "shell/session.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kDebuggerTexts = 852, kProcessStates = 205;
enum TextItem : int16_t { kProcessTitle = 31, kActivityTitle = 32 };

std::string Text(int16_t list, int32_t item) {
  return std::string(GetIndexedString(list, static_cast<int16_t>(item)).View());
}

}  // namespace

// The program's own processes go on: others wait for them.
bool CanDoProcessAction(ProcessNumber process, ProcessAction action) {
  const TaskUser* user = GetTaskUser(process);
  if (!user || process == gProcesses.Current()) return false;
  const bool isDesign = user->kind == kDesignProcess;
  const bool isListener = process == gWebListener.process;
  const bool isFirst = process == kApplicationProcessNumber;
  switch (action) {
    case ProcessAction::kPause:
    case ProcessAction::kResume:
    case ProcessAction::kAbort:
      return !isFirst && !isDesign && !isListener && user->kind != kMainLoopProcess;
    case ProcessAction::kTrace: return !isDesign && !isListener && !gCompiledVariables.AreUsed();
    case ProcessAction::kHide: return !isFirst && !isDesign;
    case ProcessAction::kShow: return !isDesign;
    case ProcessAction::kBringToFront: return true;
  }
  return false;
}

void DoProcessAction(ProcessNumber process, ProcessAction action) {
  if (!CanDoProcessAction(process, action)) return;
  switch (action) {
    case ProcessAction::kPause: PauseProcess(process); break;
    case ProcessAction::kResume: ResumeProcess(process); break;
    case ProcessAction::kTrace:
      gDebugger.RequestTraceForProcess(TraceReason::kUser, process);
      break;
    case ProcessAction::kHide: HideProcess(process); break;
    case ProcessAction::kShow: ShowProcess(process); break;
    case ProcessAction::kBringToFront: BringProcessToFront(process); break;
    case ProcessAction::kAbort: StopProcessAndWait(process); break;
  }
}

bool ProcessActivity::Measure(uint32_t periodTicks) {
  const uint32_t now = TickCount(), passed = now - fLast;
  if (passed < periodTicks) return false;
  fLast = now;
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process) {
    const TaskUser* user = GetTaskUser(process);
    if (!user) {
      fHistories.erase(process);
      continue;
    }
    History& history = fHistories[process];
    const uint32_t ticks = GetProcessTicks(process).total;
    const bool isNew = history.serial != user->serial;
    if (isNew) history = {.serial = user->serial, .lastTicks = ticks, .samples = {}};
    const uint32_t used = ticks - std::exchange(history.lastTicks, ticks);
    const uint32_t percent = std::min<uint32_t>(used * 100 / std::max<uint32_t>(passed, 1), 100);
    history.samples.push_back({static_cast<int32_t>(percent), GetProcessState(process)});
    if (history.samples.size() > kMostSamples) history.samples.pop_front();
  }
  return true;
}

const std::deque<ActivitySample>& ProcessActivity::Of(ProcessNumber process) const {
  static const std::deque<ActivitySample> none;
  const auto found = fHistories.find(process);
  return found == fHistories.end() ? none : found->second.samples;
}

std::string ProcessStateText(ProcessNumber process) {
  constexpr int32_t kTraced = 8;
  const TaskUser* user = GetTaskUser(process);
  if (user && user->isTraced) return Text(kProcessStates, kTraced);
  const ProcessState state = GetProcessState(process);
  return state < 0 ? std::string() : Text(kProcessStates, state + 1);
}

ProcessList::ProcessList(VView* parent, ProcessActivity& activity)
    : ATreeListView(parent, Text(kDebuggerTexts, kProcessTitle),
                    Text(kDebuggerTexts, kActivityTitle)),
      fActivity(activity) {
  Rebuild();
}

void ProcessList::Rebuild() {
  constexpr int16_t kProcessIcon = 874;
  constexpr uint32_t kTicksPerSecond = 60;
  const ProcessNumber selected = GetSelectedProcess();
  std::vector<TreeItem> rows;
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process) {
    const TaskUser* user = GetTaskUser(process);
    if (!user) continue;
    const std::deque<ActivitySample>& samples = fActivity.Of(process);
    const std::string percent =
        samples.empty() ? std::string() : std::to_string(samples.back().percent) + " %,  ";
    rows.push_back({.name = "(" + std::to_string(process) + ") " + std::string(user->name.View()),
                    .value = percent +
                             std::to_string(GetProcessTicks(process).total / kTicksPerSecond) +
                             " s,  " + ProcessStateText(process),
                    .icon = kProcessIcon,
                    .id = process});
  }
  SetItems(std::move(rows));
  SelectRow(std::max(Items().FindById(selected), 0));
}

ProcessNumber ProcessList::GetSelectedProcess() const {
  const ATreeView& items = const_cast<ProcessList*>(this)->Items();
  return items.Has(GetSelectedRow()) ? items.At(GetSelectedRow()).id : 0;
}

void ProcessList::OpenRow(int32_t) {
  DoProcessAction(GetSelectedProcess(), ProcessAction::kBringToFront);
}

}  // namespace zv
