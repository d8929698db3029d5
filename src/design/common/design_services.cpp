/*
 * Answers plug-ins that want to create a method, open one or ask about its window. Each handler
 * reads its arguments from the HostCallBlock and writes results and error into the same block,
 * with 0 for success. kServices ties the handlers to the numbers of the calls, and
 * InstallDesignServices enters them with the host.
 */
#include "design/common/design_services.h"

#include <string>

#include "data/structure/method_list.h"
#include "design/common/design_document.h"
#include "design/common/design_process.h"
#include "design/common/stored_methods.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/scheduler/event_router.h"
#include "net/protocol/resource_types.h"
#include "plugins/host_entry.h"
#include "plugins/services/table_service.h"
#include "toolbox/core/compiled_variables.h"
#include "zvservices.h"

namespace zv {
namespace {

void CreateMethod(HostCallBlock& call, int16_t) {
  const PStr<255> name{PView(call.text)};
  const Handle text = HandleOfCall(call);
  if (FindProjectMethodByName(name, MethodsFound::kAll) != 0) {
    call.error = kZvMethodExists;
  } else if (!FaultOfMethodName(name).IsEmpty()) {
    call.error = kZvNoMethodName;
  } else {
    int16_t code;
    // The size of the handle is the length of the text; no end mark is needed.
    const std::string lines(*text, static_cast<size_t>(GetHandleSize(text)));
    // Whatever keeps the method from being created is reported as kZvNoAccess.
    call.error = CreateMethodFromText(name, lines, code) ? int16_t{0} : int16_t{kZvNoAccess};
  }
}

void OpenMethod(HostCallBlock& call, int16_t) {
  // Stands for every early return below; only the last line clears it.
  call.error = kNoSuchService;
  if (gCompiledVariables.AreUsed()) return;
  // An id in long1 goes before the name. Both searches give a position from 1, with 0 for none, so
  // method 1 is element 0 of ProjectMethods.
  const int16_t method = call.long1 != 0
                             ? FindProjectMethodIndexById(static_cast<int16_t>(call.long1))
                             : FindProjectMethodByName(PView(call.text), MethodsFound::kAll);
  if (method == 0) return;
  const int16_t code = ProjectMethods()[static_cast<size_t>(method - 1)].codeId;
  // Without flag1 no window opens, and the plug-in merely learns the id through long1.
  if (call.flag1 != 0) OpenObject(kCodeType, code, {.line = static_cast<int32_t>(call.long2)});
  call.long1 = code;
  call.error = 0;
}

// The first plug-in that offers one is told that it was taken. Nothing calls it.
int16_t TakeStyleRoutine(const HostCallBlock& call) {
  constexpr int16_t kRefused = -1;
  static bool isTaken = false;
  if (isTaken || call.handle == 0 || static_cast<int16_t>(call.long2) < 0) return kRefused;
  isTaken = true;
  return 0;
}

void AskMethodWindow(HostCallBlock& call, int16_t) {
  constexpr int16_t kNoMethodWindow = -50;
  // Selectors other than these two leave the block as it is.
  if (call.long1 == "smec"_4) call.error = TakeStyleRoutine(call);
  if (call.long1 != "dirt"_4) return;
  const auto window = reinterpret_cast<WindowRef>(call.handle);
  DesignDocument* document = window ? FindDocumentOfWindow(window) : nullptr;
  const bool isMethod =
      document && document->type == kCodeType && GetProcessOfWindow(window) == gProcesses.Current();
  // long2 is written only for a method window that belongs to the calling process.
  if (isMethod) call.long2 = document->IsChanged();
  call.error = isMethod ? int16_t{0} : kNoMethodWindow;
}

constexpr HostService kServices[] = {
    {kZvCreateMethod, CreateMethod, true, &HostCallBlock::handle},
    {kZvOpenMethod, OpenMethod},
    {kZvMethodWindow, AskMethodWindow},
};

}  // namespace

void InstallDesignServices() { RegisterHostServices(kServices); }

}  // namespace zv
