#include "forms/runtime/entry/entry_calls.h"

#include <utility>

#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/process/task_user.h"

namespace zv {
namespace {

// Made by the first form of the process; without one there is nothing to ask.
struct FormCalls {
  bool isCalled = false, mustRedraw = false;
};
PerProcess<FormCalls> gCalls;

}  // namespace

void CallFormOfProcess(ProcessNumber process) {
  if (FormCalls* calls = gCalls.Of(process)) calls->isCalled = true;
}

void RedrawAllForms() {
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process)
    if (FormCalls* calls = gCalls.Of(process)) calls->mustRedraw = true;
}

void AnswerFormCalls(saisierec& entry) {
  if (std::exchange(gCalls->mustRedraw, false)) entry.window.Invalidate();
  if (std::exchange(gCalls->isCalled, false)) RecordEntryExecuteEvent(entry, kEventCommit);
}

}  // namespace zv
