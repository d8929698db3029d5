/*
 * Lets plug-ins act on the form that their process runs: go to a variable, ask for the page, drag
 * from an area, redraw objects and serve waiting window updates. Redrawing and going to a variable
 * only mark what is to be done or post an event, and the form does the work later; UpdateWindows
 * and StartDrag act at once. Some services prefer the form whose method is running, while others
 * use just the front document window of the process.
 */
#include "plugins/services/services.h"

#include "forms/runtime/entry/object_drag.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/commands/object_args.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_events.h"
#include "plugins/dialog_service_table.h"
#include "plugins/notifiers.h"
#include "plugins/services/table_service.h"
#include "shell/app_window.h"
#include "shell/dialog_form.h"
#include "toolbox/views/frames/click.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// Whose method runs, else the one that the process shows. Null: none.
VFormContext* CurrentForm() {
  const StatementContext* running = CurrentStatement();
  if (running && running->form) return running->form;
  return EntryOfWindow(GetFrontProcessDocumentWindow());
}

// The form takes it up with its next event.
void GoToVariable(Call& call, int16_t) {
  saisierec* const entry = EntryOfWindow(GetFrontProcessDocumentWindow());
  if (!entry) return;
  const VariableRef variable{.name = PView(call.text),
                             .scope = call.long1 ? kInterprocessScope : kProcessScope};
  const auto target =
      VFormObjectRef::OfData({.kind = DataDesignation::kVariable, .variable = variable});
  // The target must be set before the event is posted, as the event makes the form take it up. If
  // the object is current already, the target is set but no event follows.
  entry->SetTargetObjectRef(target);
  // An area may ask for itself whenever it is selected, which committing does again.
  VFormObject* const focused = entry->GetCurrentObject();
  if (!focused || !focused->MatchesReference(target.get()))
    PostProcessEvent({.what = kFormCommitEntry}, gProcesses.Current());
}

// Without a form the answer is page 1, not an error.
void TellPage(Call& call, int16_t) {
  const VFormContext* form = CurrentForm();
  call.long1 = form ? form->GetCurrentPage() : 1;
}

// What is dropped on an object of a dialog, or over it.
void DescribeDrag(DialogContext&, PView, Call& call) {
  constexpr int32_t kNameBytes = 81;
  const ObjectDrop* drop = CurrentObjectDrop();
  VFormObject* const target = drop ? drop->target.get() : nullptr;
  VFormObject* const source = drop ? drop->source.get() : nullptr;
  // The target's name goes to name and the source's to text. Without a drag, empty names and zeros
  // are written, so that nothing of an earlier call is left in the block.
  PBuffer(call.name, kNameBytes).Assign(target ? PStr<31>(target->GetRecord().name) : PStr<31>());
  PBuffer(call.text).Assign(source ? PStr<31>(source->GetRecord().name) : PStr<31>());
  call.long2 = 0;
  call.long3 = drop ? drop->targetElement : 0;
  call.long5 = drop ? drop->sourceElement : 0;
  // Only a source in a dialog has a reference; for one in another form long4 is 0, although its
  // name is told.
  const DialogContext* from = source ? source->GetContext().GetDialogContext() : nullptr;
  call.long4 = from ? from->reference : 0;
}

// What it is dropped on is told of the area's variable.
void StartDrag(Call& call, int16_t) {
  const WindowRef window = GetFrontProcessDocumentWindow();
  saisierec* const entry = EntryOfWindow(window);
  VFormObject* const area = entry ? entry->GetCurrentObject() : nullptr;
  call.long1 = 0;
  // Only the current object can be dragged, and only if it is a plug-in area; otherwise the answer
  // stays 0.
  if (!area || !area->IsPluginArea()) return;
  // The drag has to start from a click, so one is made up at the present place of the mouse.
  EventRecord press{.what = kMouseDown};
  GetGlobalMouse(&press.where);
  call.long1 = DragFormObject(*area, VClic(press, window));
}

// --- Drawing ---

void RedrawObjects(const VFormObjectRef& objects) {
  // Without a form there is nothing to search for the objects, so the whole front window is marked
  // for redrawing.
  if (VFormContext* form = CurrentForm()) {
    ForEachMatchingFormObject(form, objects,
                              [](VFormObject& object, bool) { object.InvalidateVisible(true); });
  } else if (const WindowRef window = GetFrontProcessDocumentWindow()) {
    InvalWindowBounds(window);
  }
}

void RedrawField(Call& call, int16_t) {
  const ZvFieldReference field{.field = call.shortArg2, .table = call.shortArg1};
  RedrawObjects(*VFormObjectRef::OfData({.kind = DataDesignation::kField, .field = field}));
}

// A window without a form has nothing to draw here but must still be validated, or its invalid
// area would keep asking for updates.
void UpdateWindow(WindowRef window, const EventRecord& update) {
  if (saisierec* entry = EntryOfWindow(window))
    entry->window.DoUpdate(update);
  else
    ValidateProcessWindow(window);
}

// As many as there can be at once: what is drawn may make others invalid.
void UpdateWindows(Call&, int16_t) {
  constexpr int kMostUpdates = 100;
  const ProcessNumber process = gProcesses.Current();
  for (int i = 0; i < kMostUpdates; ++i) {
    const Counted<VZvEvent> update = TakeProcessEvent(process, EventMaskOf(kUpdateEvent));
    if (!update) return;
    // An event that has handled itself is done. For the others the message holds the window, as is
    // usual for update events.
    if (update->HandleAndMark(process)) continue;
    const EventRecord& event = update->GetRecord();
    UpdateWindow(reinterpret_cast<WindowRef>(event.message), event);
  }
}

// While a form serves an event, it will show what has changed anyway.
void ShowChanges(Call&, int16_t) {
  const saisierec* entry = EntryOfWindow(GetFrontProcessDocumentWindow());
  if (!entry || entry->CountRunningEvents() == 0) CallPluginNotifiers();
}

constexpr HostService kServices[] = {
    {kZvShowChanges, ShowChanges},
    {kZvFormPage, TellPage},
    {kZvGoToObject, GoToVariable},
    {kZvStartDrag, StartDrag},
    {kZvRedrawVariable,
     [](Call& call, int16_t) { RedrawObjects(*VFormObjectRef::OfName(PView(call.text))); }},
    {kZvRedrawField, RedrawField},
    {kZvUpdateWindows, UpdateWindows, true},
};

}  // namespace

void InstallFormServices() {
  RegisterHostServices(kServices);
  RegisterDialogServices({{{kZvDescribeDrag, DescribeDrag}}});
}

}  // namespace zv
