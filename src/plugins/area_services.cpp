/*
 * Handles the calls by which plug-ins title, open and close external windows, ask for notice of
 * changes in variables, fields and selections, and set how an area paints. A handler reads its
 * arguments from the call block and writes its answer into the same block, so the order of reading
 * and writing matters. The table kServices pairs selectors with handlers, and they can be reached
 * once InstallAreaServices has registered it.
 */
#include "plugins/area_services.h"

#include "data/structure/tables.h"
#include "plugins/external_windows.h"
#include "plugins/host_entry.h"
#include "plugins/plugin_area.h"
#include "shell/app_window.h"
#include "shell/windows_menu.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// Narrows the field to the 32 bits by which windows, areas and notifiers are looked up here.
int32_t ReferenceIn(const Call& call) { return static_cast<int32_t>(call.handle); }

// --- Windows ---

void SetTitle(Call& call, int16_t) {
  const WindowRef window = FindExternalWindowByRef(ReferenceIn(call));
  // Answered before the early return, so that the caller can tell an unknown reference from a
  // window that got its title.
  call.shortArg3 = window != nullptr;
  if (!window) return;
  SetWindowTitleText(window, call.text);
  RebuildWindowsMenu();
}

void OpenWindow(Call& call, int16_t) {
  constexpr int16_t kZoomableDocument = 8;
  const auto* place = reinterpret_cast<const ZvRect*>(call.long1);
  // Cleared first, so that a call without a rectangle answers 0 and not what the block held
  // before.
  call.handle = 0;
  if (!place) return;
  const WindowRef window =
      OpenExternalWindow({.routine = call.name,
                          .content = {place->top, place->left, place->bottom, place->right},
                          .title = call.text,
                          .type = kZoomableDocument});
  call.handle = GetExternalWindowReference(window);
}

void CloseWindow(Call& call, int16_t) {
  const WindowRef window = FindExternalWindowByRef(ReferenceIn(call));
  call.long5 = window != nullptr;
  if (window) CloseExternalWindow(window, ClosedBy::kUser);
}

// --- Notifiers ---

template <class Notifier, class... Watched>
void Notify(const Call& call, const Watched&... watched) {
  // A notifier's constructor has to take long2 and the process from long3 first and what it
  // watches after them; a new kind of notifier must keep to that order.
  AddPluginNotifier(std::make_unique<Notifier>(static_cast<int32_t>(call.long2),
                                               static_cast<ProcessNumber>(call.long3), watched...),
                    ReferenceIn(call), reinterpret_cast<ZvNotifier>(call.long1));
}

void NotifyOfVariable(Call& call, int16_t) {
  const uint8_t scope = call.flag1 ? kInterprocessScope : kProcessScope;
  Notify<PlugInVarChangeNotifier>(call, scope, PView(call.text));
}

// Leaves the reason for a refusal in call.error and answers from that field, so an error that
// already stood in the block refuses the table too. Access is checked only for a table that
// exists.
bool MayWatchTable(Call& call) {
  constexpr int16_t kNoSuchTable = 4001, kNoAccess = -9991;
  const TableDefinition table = GetTable(call.shortArg1);
  if (!table)
    call.error = kNoSuchTable;
  else if (!MayAccessRecords(call.shortArg1, RecordAccess::kLoad))
    call.error = kNoAccess;
  return call.error == 0;
}

void NotifyOfField(Call& call, int16_t) {
  constexpr int16_t kNoSuchField = 4003;
  if (!MayWatchTable(call)) return;
  // The table is known to exist by now, since MayWatchTable has answered true for the same number.
  if (!GetTable(call.shortArg1).HasField(call.shortArg2))
    call.error = kNoSuchField;
  else
    Notify<PlugInFieldChangeNotifier>(call, call.shortArg1, call.shortArg2);
}

void NotifyOfSelection(Call& call, int16_t) {
  if (MayWatchTable(call)) Notify<PlugInSelChangeNotifier>(call, call.shortArg1);
}

constexpr HostService kServices[] = {
    {kZvSetWindowTitle, SetTitle},
    {kZvOpenWindow, OpenWindow},
    {kZvCloseWindow, CloseWindow},
    {kZvNotifyOfVariable, NotifyOfVariable},
    {kZvNotifyOfField, NotifyOfField},
    {kZvNotifyOfSelection, NotifyOfSelection},
    {kZvRemoveNotifier,
     [](Call& call, int16_t) {
       RemovePluginNotifiers(ReferenceIn(call), static_cast<int32_t>(call.long1));
     }},
    {kZvSkipNotice,
     [](Call& call, int16_t) {
       RebasePluginNotifiers(ReferenceIn(call), static_cast<int32_t>(call.long1));
     }},
    {kZvSetOpaque,
     [](Call& call, int16_t) {
       // An unknown area is reported as an error, whereas SetTitle and CloseWindow answer an
       // unknown reference with 0 in a field of the block.
       const Counted<PluginArea> area = FindPluginArea(ReferenceIn(call));
       if (area)
         area->paintsAll = call.flag1 != 0;
       else
         call.error = kNoSuchService;
     }},
};

}  // namespace

void InstallAreaServices() { RegisterHostServices(kServices); }

}  // namespace zv
