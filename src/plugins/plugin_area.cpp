#include "plugins/plugin_area.h"

#include <algorithm>

#include "lang/interp/scheduler/process_table.h"
#include "platform/ui/ui_windows.h"
#include "plugins/plugin_call.h"
#include "shell/menu_commands.h"

namespace zv {
namespace {

std::vector<PluginArea*> gAreas;  // in the order in which they were made

PerProcess<AreaEvent> gPendingEvent;

uint32_t RunningProcess() { return GetTaskUserUniqueId(gProcesses.Current()); }

// Whether the event is news. What it tells is noted.
bool IsNews(PluginArea& area, uint16_t what) {
  switch (what) {
    case kZvAreaSelect: return !std::exchange(area.isSelected, true);
    case kZvAreaDeselect: return std::exchange(area.isSelected, false);
    case kZvAreaActivate: return !std::exchange(area.isActive, true);
    case kZvAreaDeactivate: return std::exchange(area.isActive, false);
    case kZvAreaInitialise:
      area.isSelected = area.isActive = false;
      area.reference = 0;
      return true;
    default: return true;
  }
}

bool VariableHolds(const PluginArea& area, int32_t reference) {
  TypedValue held;
  return GetVariableByName(area.scope, area.name, held) && held.type == kZvLongint &&
         held.longint == reference;
}

// When an area ends, another one may have its variable already.
void StoreReference(const PluginArea& area, int32_t before, bool ends) {
  if (area.name.IsEmpty() || VariableHolds(area, area.reference)) return;
  if (ends && !VariableHolds(area, before)) return;
  OwnedValue value;
  value.type = kZvLongint;
  value.longint = area.reference;
  SetVariableByName(area.scope, area.name, std::move(value));
}

// The plug-in, or the program's own code, keeps its reference.
ZvEvent Serve(PluginArea& area, ZvEvent event) {
  if (const AreaServer server = area.server) {
    if (event.what == kZvAreaInitialise) area.reference = ZvRefMake(&area);
    event = server({area.window, area.rect}, event);
    if (event.what == kZvAreaEnd) ZvRefFree(std::exchange(area.reference, 0));
    return event;
  }
  ZvRect rect{area.rect.top, area.rect.left, area.rect.bottom, area.rect.right};
  PStr<31> name = area.name;
  ZvAreaBlock block{&event, &rect, name.bytes, &area.reference, 0};
  int32_t result = -1;
  CallPluginCommandEntry(area.command, &block, &result, PluginRefusal::kQuiet);
  return event;
}

}  // namespace

PluginArea::PluginArea() : process(RunningProcess()) { gAreas.push_back(this); }
PluginArea::~PluginArea() { std::erase(gAreas, this); }

ZvEvent SendPluginAreaObjectEvent(const Counted<PluginArea>& shared, ZvEvent event) {
  const Counted<PluginArea> area = shared;
  if (area->command == 0 && !area->server) {
    event.message = kNoPluginForArea;
    return event;
  }
  if (!IsNews(*area, event.what)) return event;
  const int32_t before = area->reference;
  const bool ends = event.what == kZvAreaEnd;
  const PluginAreaPort port(*area);
  event = Serve(*area, event);
  StoreReference(*area, before, ends);
  return event;
}

AreaEvent& PendingAreaEvent() { return *gPendingEvent; }

intptr_t PrepareEditMenu() {
  for (const CommandSlot slot :
       {kUndoSlot, kRedoSlot, kCutSlot, kCopySlot, kPasteSlot, kClearSlot, kSelectAllSlot})
    EnableCommandSlot(slot, false);
  NameUndoItems();
  int16_t item = 0;
  return reinterpret_cast<intptr_t>(GetMenuItemOfCommand(GetCommandOfSlot(kCopySlot), item));
}

uint16_t EventOfEditItem(int16_t item) {
  constexpr uint16_t kEvents[] = {0,
                                  kZvAreaUndo,
                                  kZvAreaRedo,
                                  0,
                                  kZvAreaCut,
                                  kZvAreaCopy,
                                  kZvAreaPaste,
                                  kZvAreaClear,
                                  kZvAreaSelectAll};
  return item > 0 && item < std::ssize(kEvents) ? kEvents[item] : uint16_t{0};
}

ZvEvent KeyForArea(const EventRecord& key) {
  constexpr uint32_t kIsKey = 1u << 31;
  const auto code = static_cast<uint32_t>(key.message);
  return {key.what,
          static_cast<int32_t>(code < 256 ? code | kIsKey : code),
          key.when,
          {key.where.v, key.where.h},
          key.modifiers};
}

Counted<PluginArea> FindPluginArea(int32_t reference) {
  const uint32_t process = RunningProcess();
  const auto found = std::find_if(gAreas.rbegin(), gAreas.rend(), [=](const PluginArea* area) {
    return reference != 0 && area->reference == reference && area->process == process;
  });
  return Counted<PluginArea>::Share(found == gAreas.rend() ? nullptr : *found);
}

std::vector<Counted<PluginArea>> WatchingPluginAreas() {
  std::vector<Counted<PluginArea>> areas;
  for (PluginArea* area : gAreas)
    if (!area->watched.notifiers.empty()) areas.push_back(Counted<PluginArea>::Share(area));
  return areas;
}

PluginAreaPort::PluginAreaPort(const PluginArea& area) {
  if (area.window && !IsDrawingOnPaper()) SetPortWindowPort(area.window);
  GetPort(&fPort);
  if (!fPort) return;
  fClip = NewRgn();
  GetClip(fClip);
  const RgnHandle shown = NewRgn();
  RectRgn(shown, &area.visible);
  SectRgn(shown, fClip, shown);
  SetClip(shown);
  DisposeRgn(shown);
}

PluginAreaPort::~PluginAreaPort() {
  if (!fClip) return;
  if (IsValidPort(fPort)) SetPortClipRegion(fPort, fClip);
  DisposeRgn(fClip);
}

}  // namespace zv
