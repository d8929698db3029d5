#include "plugins/system_calls.h"

#include <cstdlib>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/fiber.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "lang/values/value_ops.h"
#include "net/link/user_host.h"
#include "platform/files/resources.h"
#include "plugins/host_entry.h"
#include "shell/dialogs.h"
#include "shell/menu_commands.h"
#include "shell/session.h"
#include "toolbox/controls/bridge/host_selectors.h"
#include "toolbox/core/alerts.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/window_host.h"
#include "toolbox/system/intl/intl_manager.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

using Call = HostCallBlock;

enum : int16_t { kEndProcess = 86, kPauseProcess = 87, kResumeProcess = 88 };

template <class T>
T* At(intptr_t address) {
  return reinterpret_cast<T*>(address);
}
PView TextAt(intptr_t address) {
  return address ? PView(At<const unsigned char>(address)) : PView();
}

// --- Processes and events ---

void StartRoutine(Call& call, int16_t) {
  const auto routine = At<void()>(call.handle);
  call.long1 = StartProcess({.main = routine,
                             .name = PView(call.name),
                             .kind = kPluginProcess,
                             .stackBytes = std::abs(static_cast<int32_t>(call.long3))});
}

// A routine that was started as a process has done its work.
void EndProcess(Call&, int16_t) {
  const ProcessNumber process = GetCurrentProcessNumber();
  if (process == 0) return;
  CloseProcessContext(process);
  AbortCurrentProcess();
}

ProcessNumber ProcessOf(const Call& call) { return static_cast<ProcessNumber>(call.long1); }

void FindProcessOfWindow(Call& call, int16_t) {
  if (!call.handle)
    call.handle =
        reinterpret_cast<intptr_t>(call.long2 ? GetFrontDocumentWindow() : GetFrontVisibleWindow());
  call.long1 = GetProcessOfWindow(At<WindowObject>(call.handle));
}

void NextEvent(Call& call, int16_t) {
  EventRecord& event = *At<EventRecord>(call.handle);
  call.long4 =
      ProcGetNextEvent(static_cast<uint16_t>(call.long1), event, static_cast<int32_t>(call.long2));
  if (event.what == kUpdateEvent) InvalidatePendingUpdate(At<WindowObject>(event.message));
}

void PostEventObject(Call& call, int16_t) {
  PostEventToProcess(Counted<VZvEvent>::Share(At<VZvEvent>(call.handle)), ProcessOf(call));
}

void CheckStack(Call& call, int16_t) {
  constexpr int16_t kStackIsShort = -9996;
  call.long2 = GetFreeStackBytes();
  if (call.long2 >= call.long1) return;
  MemoryLowAlert();
  call.error = kStackIsShort;
}

// --- Messages ---

void AskForText(Call& call, int16_t) {
  PBuffer answer(At<unsigned char>(call.long2), 81);
  call.flag1 = AskTextDialog(TextAt(call.long1), answer, nullptr);
}

void EnableEditItems(Call& call, int16_t) {
  constexpr CommandSlot kSlots[] = {kUndoSlot,  kRedoSlot,  kCutSlot,      kCopySlot,
                                    kPasteSlot, kClearSlot, kSelectAllSlot};
  SlotMap map;
  map.fill(kSlotUnchanged);
  for (int bit = 0; bit < std::ssize(kSlots); ++bit)
    map[kSlots[bit]] = call.long1 >> bit & 1 ? kSlotEnabled : kSlotDisabled;
  EnableMenuItemsFromMap(map);
}

// --- Files and languages ---

void UsePreferences(Call& call, int16_t) {
  if (!call.flag1) return ClosePrefsResFile();
  call.long1 = OpenPrefsResFile() ? CurResFile() : 0;
}

void LendConverterTables(Call& call, int16_t) {
  VIntlManagerRoot* root = VIntlManagerRoot::Get();
  ConverterTables& tables = *At<ConverterTables>(call.handle);
  if (!root || !root->CopyConverterTables(static_cast<int32_t>(call.long1), tables))
    call.error = kNoSuchService;
}

void CopyLastKeyEvent(Call& call, int16_t) {
  if (VIntlManagerRoot* root = VIntlManagerRoot::Get())
    *At<EventRecord>(call.handle) = root->Keyboard().GetLastKeyEvent();
}

constexpr HostService kServices[] = {
    {kDelay, [](Call& call,
                int16_t) { gProcesses.Delay(ProcessOf(call), static_cast<int32_t>(call.long2)); }},
    {kEndProcess, EndProcess},
    {kPauseProcess, [](Call& call, int16_t) { PauseProcess(ProcessOf(call)); }},
    {kResumeProcess, [](Call& call, int16_t) { ResumeProcess(ProcessOf(call)); }},
    {kFindProcessOfWindow, FindProcessOfWindow},
    {kCurrentProcess, [](Call& call, int16_t) { call.long1 = gProcesses.Current(); }},
    {kSetProcessOfWindow,
     [](Call& call, int16_t) {
       SetWindowEntryValue(At<WindowObject>(call.handle), ProcessOf(call));
     }},
    {kYieldIfSliceElapsed, [](Call&, int16_t) { gProcesses.YieldIfSliceElapsed(); }},
    {kYieldNow, [](Call&, int16_t) { gProcesses.Yield(); }},
    {kBeginDropList, [](Call&, int16_t) {}},
    {kEndDropList, [](Call&, int16_t) {}},
    {kStartRoutine, StartRoutine},
    {kFreeStack, CheckStack},
    {kOfferToDialogs,
     [](Call& call, int16_t) {
       call.long2 = DispatchEventToDialogs(*At<EventRecord>(call.handle), call.long1 & 0xFF);
     }},
    {kNextEvent, NextEvent},
    {kPostEvent, PostEventObject},
    {kCurrentEvent,
     [](Call& call, int16_t) {
       call.handle = reinterpret_cast<intptr_t>(GetCurrentProcessEvent());
     }},
    {kKeyEventProcess, [](Call& call, int16_t) { call.long1 = GetEventCallProcess(); }},

    // Windows. Dialogs of the system run without the processes, whose windows keep still.
    {kBeginSystemDialog, [](Call&, int16_t) { DisposeUpdateRegions(); }},
    {kEndSystemDialog,
     [](Call&, int16_t) {
       EnableProcessSwitchAfterUpdate();
       gProcesses.Yield();
     }},
    {kToolBarInfo,
     [](Call& call, int16_t) {
       call.long2 = gWindowHost.ToolBarHeight();
       call.long1 = call.long2 != 0;
     }},
    {kWindowClass,
     [](Call& call, int16_t) { SetNewWindowClass(static_cast<int16_t>(call.long1)); }},
    {kWindowState,
     [](Call& call, int16_t) {
       FindWindowEntryAndSetState(At<WindowObject>(call.handle), call.flag1 != 0);
     }},

    // Messages and menus.
    {kAlert, [](Call& call, int16_t) { StandardAlertMessage(TextAt(call.long1)); }},
    {kConfirm, [](Call& call, int16_t) { call.long2 = AlertOK(nullptr, TextAt(call.long1)); }},
    {kEnableMenus, EnableEditItems},
    {kRequestText, AskForText},

    // Users, values, files and languages.
    {kUserId, [](Call& call, int16_t) { call.long1 = GetCurrentUserId(); }},
    {kUserName,
     [](Call& call, int16_t) {
       PBuffer(call.text).Assign(gUserHost.Identity(gProcesses.Current()).name);
     }},
    {kHasFieldMapping,
     [](Call& call, int16_t) { call.long1 = 0; }},  // fields keep their own numbers
    {kSharedResources, UsePreferences},
    {kReleaseValue, [](Call& call, int16_t) { ClearValue(*At<TypedValue>(call.long1)); }},
    {kCenturyOfYears,
     [](Call& call, int16_t) {
       call.long1 = gSettings.centuryPivot;
       call.long2 = gSettings.century;
     }},
    {kLendConverterTables, LendConverterTables},
    {kReturnConverterTables, [](Call&, int16_t) {}},  // they last as long as the toolbox
    {kLastKeyEvent, CopyLastKeyEvent},
};

}  // namespace

void InstallSystemCalls() { RegisterHostServices(kServices); }

}  // namespace zv
