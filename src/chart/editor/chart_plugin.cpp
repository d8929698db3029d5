#include "chart/editor/chart_plugin.h"

#include <algorithm>
#include <vector>

#include "chart/editor/chart_area.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_windows.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"
#include "zvplugin.h"

namespace zv {
namespace {

enum Selector : int32_t { kAreaEvent = 1, kFirstCommand = 2, kErrorCommand = 13 };
enum CommandError : int16_t { kNoSuchArea = 1 };
constexpr int32_t kDefaultArea = -1;

std::vector<ChartCommand> gCommands;  // by their numbers
PerProcess<int16_t> gError;           // of the command before

// --- Areas ---

WindowRef WindowOfPort() {
  CGrafPtr port = nullptr;
  GetPort(&port);
  return port ? GetWindowFromPort(port) : nullptr;
}

ChartArea* OpenArea(const ZvAreaBlock& block, const AreaPlace& place) {
  constexpr uint32_t kIsWindow = UINT32_MAX;
  const ZvEvent& event = *block.event;
  const PStr<255> name{PView(block.name)};
  const bool isWindow = event.when == kIsWindow;
  if (!isWindow && name.IsEmpty()) return nullptr;
  const ChartArea* owner = isWindow ? GetOwnerOfNewWindow() : nullptr;
  const ChartArea::Start start{
      .kind = place.window ? ChartAreaKind::kLive : ChartAreaKind::kPrinted,
      .isWindow = isWindow,
      .name = name,
      .table = isWindow ? int16_t{0} : static_cast<int16_t>(event.when),
      .owner = owner ? owner->GetReference() : 0};
  return new ChartArea(place, start, owner ? owner->ShareDocument() : ChartDocument::Make());
}

void ServeArea(ZvAreaBlock& block) {
  const ZvRect& rect = *block.rect;
  const AreaPlace place{WindowOfPort(), {rect.top, rect.left, rect.bottom, rect.right}};
  ZvEvent& event = *block.event;
  if (event.what == kZvAreaInitialise) {
    const ChartArea* made = OpenArea(block, place);
    *block.reference = made ? made->GetReference() : 0;
  }
  ChartArea* area = ChartArea::Find(*block.reference);
  if (!area) return;
  const int32_t reference = area->GetReference();
  event = area->HandlePageEvent(place, event);
  if (event.what == kZvAreaEnd && !ChartArea::Find(reference)) *block.reference = 0;
}

// --- Commands ---

// Of the process's last command, with its text.
void TellError(void** parameters, int32_t* result) {
  constexpr int16_t kErrorTexts = 14521, kLastText = 66;
  const int16_t error = *gError;
  const PStr<255> text =
      error >= 1 && error <= kLastText ? GetIndexedString(kErrorTexts, error) : PStr<255>();
  if (parameters && parameters[0])
    std::ranges::copy(text.bytes, static_cast<unsigned char*>(parameters[0]));
  *result = error;
}

int16_t RunCommand(const ChartCommand& command, void** parameters, int32_t* result) {
  ChartCall call{command.number, parameters, result, nullptr};
  if (!command.worksOnArea) return command.run(call);
  const int32_t reference = *static_cast<int32_t*>(parameters[0]);
  call.area = reference == kDefaultArea ? &ChartArea::GetDefault() : ChartArea::Find(reference);
  if (!call.area) return kNoSuchArea;
  const ChartArea* before = ChartArea::GetCurrent();
  const int32_t outer = before ? before->GetReference() : 0;
  call.area->MakeCurrent();
  call.area->GetDocument().GetSteps().EndSeries();
  const int16_t error = command.run(call);
  if (ChartArea* area = ChartArea::Find(outer)) area->MakeCurrent();
  return error;
}

}  // namespace

void RegisterChartCommands(std::span<const ChartCommand> commands) {
  gCommands.insert(gCommands.end(), commands.begin(), commands.end());
  std::ranges::sort(gCommands, {}, &ChartCommand::number);
}

const ChartCommand* FindChartCommand(int16_t number) {
  const auto found = std::ranges::lower_bound(gCommands, number, {}, &ChartCommand::number);
  return found != gCommands.end() && found->number == number ? &*found : nullptr;
}

void ChartPluginMain(int32_t selector, void* params, intptr_t*, void* result) {
  if (selector == kAreaEvent) return ServeArea(*static_cast<ZvAreaBlock*>(params));
  if (selector < kFirstCommand || selector > INT16_MAX) return;
  const auto parameters = static_cast<void**>(params);
  const auto answer = static_cast<int32_t*>(result);
  if (selector == kErrorCommand) return TellError(parameters, answer);
  const ChartCommand* command = FindChartCommand(static_cast<int16_t>(selector));
  const int16_t error = command ? RunCommand(*command, parameters, answer) : int16_t{0};
  *gError = error;
}

}  // namespace zv
