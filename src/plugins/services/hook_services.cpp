// Plug-ins show how far work is: see shell/work_hook.h.
#include "net/link/database_steps.h"
#include "platform/ui/ui_windows.h"
#include "plugins/plugin_call.h"
#include "plugins/services/services.h"
#include "plugins/services/table_service.h"
#include "shell/printing/print_job.h"
#include "shell/work_hook.h"
#include "toolbox/graphics/printing/stored_print_record.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// What a plug-in has registered, with the resource file and plug-in that must be current again
// when the routine runs, since the registering call is over by then.
template <typename Routine>
struct RoutineOfPlugin {
  Routine routine = nullptr;
  int16_t resourceFile = 0;
  RunningPlugin plugin;
};
RoutineOfPlugin<ZvProgressHook> gProgressRoutine;
RoutineOfPlugin<ZvPrintHook> gPrintRoutine;

template <typename Routine, typename... Arguments>
void RunHook(const RoutineOfPlugin<Routine>& hook, HookedWork& work, EventRecord& event,
             Arguments... arguments) {
  const PluginCallScope scope(hook.plugin);
  if (hook.resourceFile != 0) UseResFile(hook.resourceFile);
  if (work.window) SetPortWindowPort(work.window);
  // The routine gets the window by address and may put another in its place, which is then written
  // back to the work.
  void* window = work.window;
  hook.routine(reinterpret_cast<ZvEvent*>(&event), &window, work.title.bytes, arguments...,
               &work.word);
  work.window = static_cast<WindowRef>(window);
}

// Value and maximum go by address, so this routine may change them; the one for printing gets
// plain numbers.
void ShowProgress(HookedWork& work, EventRecord& event) {
  RunHook(gProgressRoutine, work, event, &work.value, &work.maximum);
}

void ShowPrinting(HookedWork& work, EventRecord& event) {
  // The record lives only for this call, so the routine must not keep its handle.
  const OwnedHandle record = GetOldPrintRecord(GetJobPrintRecord());
  RunHook(gPrintRoutine, work, event, static_cast<void*>(record.get()), work.value, work.maximum);
}

template <typename Routine>
void Install(Call& call, WorkHook& hook, RoutineOfPlugin<Routine>& routine,
             void (*show)(HookedWork&, EventRecord&)) {
  constexpr int16_t kInUse = -3;
  // A routine that is running cannot be replaced, not even by itself.
  if (hook.running > 0) {
    call.error = kInUse;
    return;
  }
  routine = {.routine = reinterpret_cast<Routine>(call.long2),
             .resourceFile = static_cast<int16_t>(call.long3),
             .plugin = CurrentPlugin()};
  // Routine 0 takes the hook away. Otherwise show is called, and it finds the routine in the
  // global filled above.
  hook.Call = routine.routine ? show : nullptr;
}

void SetWorkHook(Call& call, int16_t) {
  constexpr int16_t kNoSuchHook = -2;
  switch (call.long1) {
    case kZvHookOfProgress: return Install(call, gProgressHook, gProgressRoutine, ShowProgress);
    case kZvHookOfPrinting: return Install(call, gPrintHook, gPrintRoutine, ShowPrinting);
    default: call.error = kNoSuchHook;
  }
}

constexpr HostService kServices[] = {{kZvSetWorkHook, SetWorkHook}};

}  // namespace

void InstallHookServices() {
  RegisterHostServices(kServices);
  // The routines are plug-in code, so neither hook may be called once the plug-ins are unloaded.
  AtDatabaseClose(kUnloadPlugins, [](bool) { gProgressHook.Call = gPrintHook.Call = nullptr; });
}

}  // namespace zv
