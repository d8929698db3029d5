/*
 * Decides what a user may do with a process, samples how much processor time processes use, and
 * shows both as a tree whose rows open into a curve and a meter. ProcessActivity::Measure turns
 * tick counters into percentages kept by process number; ProcessList reads them, so a caller
 * measures first and then calls Rebuild. Rebuild makes the rows anew from the living processes and
 * from what it remembers of ended ones. The rows below a process are blank and carry its negated
 * number, by which drawing, tips and selection find their way back to it.
 */
#include "design/debugger/explorer/process_list.h"

#include <algorithm>
#include <cstdlib>

#include "design/debugger/explorer/activity_meters.h"
#include "lang/compiled/install_compiled.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/web_listener.h"
#include "platform/base/clock.h"
#include "resources/design/debugger/debugger.h"
#include "shell/session.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int32_t kRowsOfMeters = 4;  // below that of their process

}  // namespace

// The program's own processes go on: others wait for them. Rights may have changed since the window
// opened.
bool CanDoProcessAction(ProcessNumber process, ProcessAction action) {
  const TaskUser* user = GetTaskUser(process);
  // An unused number, the process that asks, and a user who is neither designer nor administrator
  // are refused here for all actions, even for bringing to the front.
  if (!user || process == gProcesses.Current() || !IsCurrentUserDesignerOrAdmin()) return false;
  const bool isDesign = user->kind == kDesignProcess;
  const bool isListener = process == gWebListener.process;
  const bool isFirst = process == kApplicationProcessNumber;
  switch (action) {
    case ProcessAction::kPause:
    case ProcessAction::kResume:
    case ProcessAction::kAbort:
      return !isFirst && !isDesign && !isListener && user->kind != kMainLoopProcess;
    case ProcessAction::kTrace: return !isDesign && !isListener && !HasCompiledCode();
    case ProcessAction::kHide: return !isFirst && !isDesign;
    case ProcessAction::kShow: return !isDesign;
    case ProcessAction::kBringToFront: return true;
  }
  return false;
}

void DoProcessAction(ProcessNumber process, ProcessAction action) {
  // Asked again, because the process may have ended or the rights may have changed since a button
  // was enabled.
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
  // The unsigned difference stays right when the counter overflows: from 0xFFFFFFF0 to 0x10 gives
  // 32 ticks.
  const uint32_t now = TickCount(), passed = now - fLast;
  if (passed < periodTicks) return false;
  fLast = now;
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process) {
    const TaskUser* user = GetTaskUser(process);
    if (!user) continue;
    History& history = fHistories[process];
    const uint32_t ticks = GetProcessTicks(process).total;
    const bool isNew = history.serial != user->serial;
    // Another serial means that the number now belongs to another process. Starting from its
    // present ticks makes its first sample 0 % instead of charging its whole past to this period.
    if (isNew) history = {.serial = user->serial, .lastTicks = ticks, .samples = {}};
    const uint32_t used = ticks - std::exchange(history.lastTicks, ticks);
    // With 125 ticks passed and 50 used this gives 40. The divisor is at least 1, as a period of 0
    // lets a call through when no tick has passed.
    const uint32_t percent = std::min<uint32_t>(used * 100 / std::max<uint32_t>(passed, 1), 100);
    history.samples.push_back({static_cast<int32_t>(percent), GetProcessState(process)});
    // One sample is added per call, so dropping one is enough to keep the limit.
    if (history.samples.size() > kMostSamples) history.samples.pop_front();
  }
  return true;
}

const ActivitySamples& ProcessActivity::Of(ProcessNumber process) const {
  // Looking up with find adds no entry for an unknown number, and the shared empty list gives the
  // returned reference something lasting to refer to.
  static const ActivitySamples none;
  const auto found = fHistories.find(process);
  return found == fHistories.end() ? none : found->second.samples;
}

std::string ProcessStateText(ProcessNumber process) {
  const TaskUser* user = GetTaskUser(process);
  // Being traced goes before the state, whatever that is.
  if (user && user->isTraced) return TextOf(kIsTracedText);
  const ProcessState state = GetProcessState(process);
  return state < 0 ? std::string() : TextOf(kProcessStateTexts[state + 1]);
}

ProcessList::ProcessList(VView* parent, ProcessActivity& activity)
    : ATreeListView(parent, TextOf(kProcessColumnText), TextOf(kActivityColumnText)),
      fActivity(activity) {
  Rebuild();
}

void ProcessList::Rebuild() {
  constexpr int16_t kFirstStateIcon = 540, kEndedIcon = 547;
  constexpr uint32_t kTicksPerSecond = 60;
  // Read before SetItems replaces the rows. When a meter row is selected this gives its process,
  // so the selection then moves up to the row of that process.
  const ProcessNumber selected = GetSelectedProcess();
  // Living processes overwrite what is known of their number. Ended ones are left as they were and
  // stay in the list, dimmed, until their number is used again.
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process)
    if (const TaskUser* user = GetTaskUser(process))
      fKnown[process] = {std::string(user->name.View()),
                         GetProcessTicks(process).total / kTicksPerSecond};
  std::vector<TreeItem> rows;
  for (const auto& [process, known] : fKnown) {
    const bool hasEnded = !GetTaskUser(process);
    const ActivitySamples& samples = fActivity.Of(process);
    std::string value = hasEnded ? TextOf(kHasEndedText) : ProcessStateText(process);
    if (!samples.empty() && !hasEnded)
      value += ",  " + std::to_string(samples.back().percent) + " %";
    const int32_t icon = kFirstStateIcon + std::max<int32_t>(GetProcessState(process), 0);
    // Whether a row is open is recorded in the old items alone, so it is carried over by number
    // before they go.
    const int32_t before = Items().FindById(process);
    rows.push_back({.name = "(" + std::to_string(process) + ") " + known.name,
                    .value = value + ",  " + std::to_string(known.seconds) + " s",
                    .icon = hasEnded ? kEndedIcon : static_cast<int16_t>(icon),
                    .isDimmed = hasEnded,
                    .canOpen = true,
                    .isOpen = before >= 0 && Items().At(before).isOpen,
                    .id = process});
    // These must agree with GetChildren in count and number, as PlacesBelow reckons with
    // kRowsOfMeters rows below an open one.
    if (rows.back().isOpen) rows.insert(rows.end(), kRowsOfMeters, {.depth = 1, .id = -process});
  }
  // Found out now, since the rows are moved away in the next statement.
  const bool showsCurves = std::ranges::any_of(rows, &TreeItem::isOpen);
  SetItems(std::move(rows));
  // Only a row that has moved comes into view, as the user may be looking at another one.
  const int32_t row = std::max(Items().FindById(selected), 0);
  if (row != GetSelectedRow()) SelectRow(row);
  if (showsCurves) GetCellArea().Refresh(Redraw::kLater);
}

std::vector<TreeItem> ProcessList::GetChildren(int32_t row) {
  return std::vector<TreeItem>(kRowsOfMeters, {.id = -ProcessOfRow(row)});
}

ProcessNumber ProcessList::ProcessOfRow(int32_t row) const {
  // The items are only read here; the cast is there because Items() is called on a list that isn't
  // const. A process and its meter rows, as 5 and -5, both give 5.
  const ATreeView& items = const_cast<ProcessList*>(this)->Items();
  return items.Has(row) ? static_cast<ProcessNumber>(std::abs(items.At(row).id)) : 0;
}

ProcessNumber ProcessList::GetSelectedProcess() const { return ProcessOfRow(GetSelectedRow()); }

void ProcessList::OpenRow(int32_t row) {
  if (Items().Has(row) && Items().At(row).canOpen) SetOpen(row, !Items().At(row).isOpen);
}

// --- Curves ---

ProcessList::MeterPlaces ProcessList::PlacesBelow(int32_t row) const {
  constexpr int32_t kIndent = 18, kMeterWidth = 52, kGap = 4;
  // Rows of the grid count from 1 and items from 0, so the first row below item 0 is grid row 2.
  const VRect first = GetCellRect(kNameColumn, row + 2);
  const int32_t right = GetCellRect(kValueColumn, row + 2).GetRight() - kGap;
  const int32_t top = first.GetY() + 2, height = kRowsOfMeters * GetRowHeight() - 5;
  // With left at 18 and right at 300 the meter starts at 248 and the curve is 226 wide. In a
  // narrow list the meter starts at the left edge and the curve shrinks to nothing.
  const int32_t left = first.GetX() + kIndent, meter = std::max(right - kMeterWidth, left);
  return {.curve = {left, top, std::max(meter - kGap - left, 0), height},
          .meter = {meter, top, right - meter, height}};
}

void ProcessList::DrawOnTop(VPainter& painter) {
  for (int32_t row = 0; row < Items().GetCount(); ++row) {
    if (!Items().At(row).isOpen) continue;
    const ActivitySamples& samples = fActivity.Of(ProcessOfRow(row));
    const MeterPlaces places = PlacesBelow(row);
    DrawActivityCurve(painter, places.curve, samples);
    DrawActivityMeter(painter, places.meter, samples);
  }
}

// What the process did then.
bool ProcessList::GetTip(VString& text) {
  int32_t h, v;
  GetCellArea().GetMouseLocal(h, v);
  const int32_t row = GetRowAt(v) - 1;
  if (!Items().Has(row) || Items().At(row).depth == 0) return ATreeListView::GetTip(text);
  // The mouse is over one of the blank rows, but the places are reckoned from the process row
  // above them.
  const MeterPlaces places = PlacesBelow(Items().GetParent(row));
  if (h >= places.meter.GetX()) {
    text.FromPString(TextOf(kProcessorShareText));
    return true;
  }
  const ActivitySample* const sample = SampleAt(places.curve, fActivity.Of(ProcessOfRow(row)), h);
  if (!sample) return false;
  text.FromPString(std::to_string(sample->percent) + " %, " +
                   TextOf(kProcessStateTexts[sample->state + 1]));
  return true;
}

}  // namespace zv
