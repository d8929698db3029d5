/*
 * Connects numbered requests to the scheduler, the window tables, the menus and the user session.
 * A request arrives as a HostCallBlock, and its handler reads arguments from the block and writes
 * results back into the same fields, so a field such as long1 or handle means something different
 * from one service to the next. Short handlers stand as lambdas in kServices, longer ones as
 * functions above it. The handlers keep no state of their own between calls. Nothing can be
 * reached until InstallSystemCalls has registered the table.
 */
#include "plugins/system_calls.h"

#include <algorithm>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/fiber.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "lang/values/value_ops.h"
#include "net/link/connection_hold.h"
#include "net/link/user_host.h"
#include "platform/files/resources.h"
#include "plugins/host_entry.h"
#include "shell/dialogs.h"
#include "shell/menu_commands.h"
#include "shell/session.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/value_text.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/intl/intl_manager.h"
#include "users/access/access_tests.h"
#include "zvservices.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// The block carries addresses as plain integers. The cast checks nothing, so T must be the type
// that the caller of that service really put there.
template <class T>
T* At(intptr_t address) {
  return reinterpret_cast<T*>(address);
}
// An address of zero becomes a default PView, so no text is read from address zero.
PView TextAt(intptr_t address) {
  return address ? PView(At<const unsigned char>(address)) : PView();
}

// --- Processes and events ---

void StartRoutine(Call& call, int16_t) {
  // The requested size is clamped between this floor and INT32_MAX. A request for 65536 bytes gets
  // 262144, and a huge one is lowered before the cast to 32 bits, which it would otherwise
  // overflow.
  constexpr int32_t kSmallestStack = 256 * 1024;
  const auto routine = At<void()>(call.handle);
  // The routine's address is captured by value, because the process may run after this call has
  // returned and its block is gone. The connection is seen to inside the new process, before the
  // routine's first instruction.
  const auto run = [routine] {
    ConnectWhenNeeded();
    routine();
  };
  call.long1 = StartProcess({.main = run,
                             .name = PView(call.name),
                             .kind = kPluginProcess,
                             .stackBytes = static_cast<int32_t>(
                                 std::clamp<intptr_t>(call.long3, kSmallestStack, INT32_MAX))});
}

// A routine that was started as a process has done its work.
void EndProcess(Call&, int16_t) {
  // Zero means that no process is running here, so there is nothing to close or abort. Otherwise
  // the context is closed first, while the number still belongs to the process that is running.
  const ProcessNumber process = GetCurrentProcessNumber();
  if (process == 0) return;
  CloseProcessContext(process);
  AbortCurrentProcess();
}

ProcessNumber ProcessOf(const Call& call) { return static_cast<ProcessNumber>(call.long1); }

// Without a window the front one is taken: the front document window when long2 is set, else the
// front visible window. The choice is written back to handle, so the caller learns the window as
// well as its process.
void FindProcessOfWindow(Call& call, int16_t) {
  if (!call.handle)
    call.handle =
        reinterpret_cast<intptr_t>(call.long2 ? GetFrontDocumentWindow() : GetFrontVisibleWindow());
  call.long1 = GetProcessOfWindow(At<WindowObject>(call.handle));
}

// The event is written straight into the caller's record, and long4 takes the scheduler's answer.
// Of long1, the event mask, 16 bits count.
void NextEvent(Call& call, int16_t) {
  EventRecord& event = *At<EventRecord>(call.handle);
  // A negative wait counts as no wait at all.
  const int32_t ticks = std::max(static_cast<int32_t>(call.long2), 0);
  call.long4 = ProcGetNextEvent(static_cast<uint16_t>(call.long1), event, ticks);
  // The message of an update event is its window.
  if (event.what == kUpdateEvent) InvalidatePendingUpdate(At<WindowObject>(event.message));
}

// The caller states its need in long1 and gets the free bytes in long2, also when they suffice.
// Exactly as much as needed is enough. With less, the user sees the memory alert and the caller
// gets the error.
void CheckStack(Call& call, int16_t) {
  constexpr int16_t kStackIsShort = -9996;
  call.long2 = GetFreeStackBytes();
  if (call.long2 >= call.long1) return;
  MemoryLowAlert();
  call.error = kStackIsShort;
}

// --- Messages ---

void EnableEditItems(Call& call, int16_t) {
  // The order is part of the interface: bit 0 of long1 stands for Undo and bit 6 for Select All. A
  // value of 5, bits 0 and 2, enables Undo and Cut and disables the other five.
  constexpr CommandSlot kSlots[] = {kUndoSlot,  kRedoSlot,  kCutSlot,      kCopySlot,
                                    kPasteSlot, kClearSlot, kSelectAllSlot};
  SlotMap map;
  // Slots outside the list keep their state, because the whole map starts as unchanged.
  map.fill(kSlotUnchanged);
  for (int bit = 0; bit < std::ssize(kSlots); ++bit)
    map[kSlots[bit]] = call.long1 >> bit & 1 ? kSlotEnabled : kSlotDisabled;
  EnableMenuItemsFromMap(map);
  if (call.nativeReal) NameUndoItems(PView(call.text), PView(call.name));  // by the toolbox
}

// --- Files and languages ---

void UsePreferences(Call& call, int16_t) {
  // One service both opens and closes. Without flag1 it closes the file. With it, long1 becomes
  // the number of the current resource file, or 0 if the preferences could not be opened.
  if (!call.flag1) return ClosePrefsResFile();
  call.long1 = OpenPrefsResFile() ? CurResFile() : 0;
}

// The tables are copied into the caller's own structure. A toolbox without an intl manager and a
// copy that fails give the same error.
void LendConverterTables(Call& call, int16_t) {
  VIntlManagerRoot* root = VIntlManagerRoot::Get();
  ConverterTables& tables = *At<ConverterTables>(call.handle);
  if (!root || !root->CopyConverterTables(static_cast<int32_t>(call.long1), tables))
    call.error = kNoSuchService;
}

// Without an intl manager the caller's record stays as it was, and no error is reported.
void CopyLastKeyEvent(Call& call, int16_t) {
  if (VIntlManagerRoot* root = VIntlManagerRoot::Get())
    *At<EventRecord>(call.handle) = root->Keyboard().GetLastKeyEvent();
}

// A new service needs a row here. The lambdas capture nothing, so they convert to plain function
// pointers and the table can be built at compile time.
constexpr HostService kServices[] = {
    {kZvDelayProcess,
     [](Call& call, int16_t) {
       gProcesses.Delay(ProcessOf(call), static_cast<int32_t>(call.long2));
     }},
    {kZvEndProcess, EndProcess},
    {kZvPauseProcess, [](Call& call, int16_t) { PauseProcess(ProcessOf(call)); }},
    {kZvResumeProcess, [](Call& call, int16_t) { ResumeProcess(ProcessOf(call)); }},
    {kZvProcessOfWindow, FindProcessOfWindow},
    {kZvCurrentProcess, [](Call& call, int16_t) { call.long1 = gProcesses.Current(); }},
    {kZvSetProcessOfWindow,
     [](Call& call, int16_t) {
       SetWindowEntryValue(At<WindowObject>(call.handle), ProcessOf(call));
     }},
    {kZvYieldIfDue, [](Call&, int16_t) { gProcesses.YieldIfSliceElapsed(); }},
    {kZvYield, [](Call&, int16_t) { gProcesses.Yield(); }},
    {kZvBeginDropList, [](Call&, int16_t) {}},
    {kZvEndDropList, [](Call&, int16_t) {}},
    {kZvStartProcess, StartRoutine, false, &Call::handle},
    {kZvStartProcessToo, StartRoutine, false, &Call::handle},
    {kZvFreeStack, CheckStack},
    {kZvOfferToDialogs,
     [](Call& call, int16_t) {
       // The low byte of long1 is passed on; higher bits are dropped.
       call.long2 = DispatchEventToDialogs(*At<EventRecord>(call.handle), call.long1 & 0xFF);
     },
     false, &Call::handle},
    {kZvNextEvent, NextEvent, false, &Call::handle},
    {kZvCurrentEvent,
     [](Call& call, int16_t) {
       // The caller gets the address of the event, not a copy.
       call.handle = reinterpret_cast<intptr_t>(GetCurrentProcessEvent());
     }},
    {kZvKeyEventProcess, [](Call& call, int16_t) { call.long1 = GetEventCallProcess(); }},

    // Windows. Dialogs of the system run without the processes, whose windows keep still.
    {kZvBeginSystemDialog, [](Call&, int16_t) { DisposeUpdateRegions(); }},
    {kZvEndSystemDialog,
     [](Call&, int16_t) {
       // Switching is allowed again before the yield, so that other processes can get their turn
       // at once.
       EnableProcessSwitchAfterUpdate();
       gProcesses.Yield();
     }},
    {kZvToolBarInfo,
     [](Call& call, int16_t) {
       // long1 tells whether there is a tool bar, which is taken to be so when its height is not
       // zero.
       call.long2 = gWindowHost.ToolBarHeight();
       call.long1 = call.long2 != 0;
     }},
    {kZvWindowClass,
     [](Call& call, int16_t) { SetNewWindowClass(static_cast<int16_t>(call.long1)); }},
    {kZvSetWindowState,
     [](Call& call, int16_t) {
       FindWindowEntryAndSetState(At<WindowObject>(call.handle), call.flag1 != 0);
     }},

    // Messages and menus.
    {kZvAlert, [](Call& call, int16_t) { StandardAlertMessage(TextAt(call.long1)); }},
    {kZvConfirm, [](Call& call, int16_t) { call.long2 = AlertOK(nullptr, TextAt(call.long1)); }},
    {kZvEnableMenus, EnableEditItems},

    // Users, values, files and languages.
    {kZvUserId, [](Call& call, int16_t) { call.long1 = GetCurrentUserId(); }},
    {kZvUserName,
     [](Call& call, int16_t) {
       // The name is that of the user of the process that makes the call, and it goes into the
       // block's own text buffer.
       PBuffer(call.text).Assign(gUserHost.Identity(gProcesses.Current()).name);
     }},
    {kZvOpenPreferences, UsePreferences},
    {kZvReleaseValue, [](Call& call, int16_t) { ClearValue(*At<TypedValue>(call.long1)); }, false,
     &Call::long1},
    {kZvCentury,
     [](Call& call, int16_t) {
       // The year is split in two: 1930 would give 30 in long1 and 19 in long2.
       const int32_t first = FirstYearOfTwoDigits();
       call.long1 = first % 100;
       call.long2 = first / 100;
     }},
    {kZvLendConverterTables, LendConverterTables, false, &Call::handle},
    {kZvReturnConverterTables, [](Call&, int16_t) {}},  // they last as long as the toolbox
    {kZvLastKeyEvent, CopyLastKeyEvent, false, &Call::handle},
};

}  // namespace

// The table has static storage, so it outlives whatever the registration keeps of it.
void InstallSystemCalls() { RegisterHostServices(kServices); }

}  // namespace zv
