#include "plugins/services/form_services.h"

#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "plugins/host_entry.h"
#include "shell/dialog_form.h"
#include "toolbox/controls/bridge/host_selectors.h"

namespace zv {
namespace {

// The form takes it up with its next event.
void GoToVariable(HostCallBlock& call, int16_t) {
  saisierec* const entry = EntryOfWindow(GetFrontProcessDocumentWindow());
  if (!entry) return;
  const VariableRef variable{.name = PView(call.text),
                             .scope = call.long1 ? kInterprocessScope : kProcessScope};
  entry->SetTargetObjectRef(
      VFormObjectRef::OfData({.kind = DataDesignation::kVariable, .variable = variable}));
  PostProcessEvent({.what = kFormCommitEntry}, gProcesses.Current());
}

}  // namespace

void InstallFormServices() { RegisterHostServices({{{kRedrawVariable, GoToVariable}}}); }

}  // namespace zv
