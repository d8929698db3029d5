/*
 * Serves the calls by which plug-ins make dialogs, open forms in them, run their events and change
 * their objects. Callers know a dialog only by a number, which is looked up anew for each call
 * that concerns it, as the dialog may be gone by then. Dialogs made here belong to gHeldDialogs
 * until they are disposed of or found to have ended, and gEntered keeps the contexts that callers
 * have entered until they leave them. InstallDialogServices registers the handlers in two groups,
 * depending on whether the dialog has to be found before they run.
 */
#include "plugins/dialog_services.h"

#include <algorithm>
#include <vector>

#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_windows.h"
#include "plugins/dialog_service_table.h"
#include "shell/design_windows.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/dialogs/dialog_call.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// Those that callers have made and not yet given back. A process that ends takes its own along.
std::vector<OwnedDialog> gHeldDialogs;

// Called only when another dialog is about to be held, so entries of ended ones can stay on the
// list until then.
void ForgetEndedDialogs() {
  std::erase_if(gHeldDialogs, [](const OwnedDialog& dialog) {
    return FindDialogContext(dialog->reference) == nullptr;
  });
}

intptr_t Hold(OwnedDialog dialog) {
  ForgetEndedDialogs();
  gHeldDialogs.push_back(std::move(dialog));
  // Taken from the list, since `dialog` has given up its content in the move.
  return gHeldDialogs.back()->reference;
}

void NewContext(HostCallBlock& call, int16_t selector) {
  // Serves two selectors: kZvNewDialog gives the dialog variables of its own, the other one lets
  // it use those of the process.
  const auto variables =
      selector == kZvNewDialog ? DialogVariables::kOwn : DialogVariables::kOfProcess;
  call.long1 = Hold(NewDialogContext(variables));
}

// --- Opening and events ---

void OpenForm(HostCallBlock& call, int16_t) {
  // The flag for a hidden window counts only if long5 holds this mark; without it flag2 is ignored
  // and the form is not hidden.
  constexpr intptr_t kTakesHidden = "6565"_4;
  // The form opens in the dialog that long4 names, or else in a new one. The new one belongs to
  // `made` until the form is open, so after a failure it goes away on return and the caller gets
  // 0.
  DialogContext* const given = FindDialogContext(call.long4);
  OwnedDialog made = given ? nullptr : NewDialogContext(DialogVariables::kOwn);
  const auto* bounds = reinterpret_cast<const Rect*>(call.long2);
  const DialogOptions options{
      .mode = static_cast<DialogMode>(call.shortArg3),
      .windowType = static_cast<int16_t>(call.long3),
      .closeBox = call.flag1 != 0,
      .hidden = call.long5 == kTakesHidden && call.flag2 != 0,
      .bounds = bounds ? *bounds : Rect{},
      .title = PStr<255>(PView(call.name)),
  };
  call.long1 = 0;
  if (OpenDialogByName(given ? *given : *made, reinterpret_cast<const char*>(call.text), options))
    call.long1 = given ? call.long4 : Hold(std::move(made));
}

// The form event of a dialog as code outside takes it.
DialogFormCallback CallbackOf(int32_t reference, intptr_t routine) {
  if (!routine) return nullptr;
  // Keeps the number and not the dialog, because a routine may dispose of the dialog while events
  // are still being handled; the lookup then finds nothing and the routine is not called again.
  return [=](PView object, int32_t event, bool) {
    const DialogContext* dialog = FindDialogContext(reference);
    if (!dialog) return;
    const PStr<255> name(object);
    reinterpret_cast<FormEventCallback>(routine)(reference, dialog->event, name, event);
  };
}

// Used by RunPass and HandleOneEvent, so that callers find the same answers in the same fields.
// The hit name overwrites call.name, into which the name given to the handlers points, so they
// must not use that name afterwards.
void AnswerPass(HostCallBlock& call, const DialogPass& pass) {
  PBuffer(call.name, sizeof pass.hitName.bytes).Assign(pass.hitName);
  call.flag1 = pass.cancelled;
  call.flag2 = pass.ended;
}

void RunPass(DialogContext& dialog, PView, HostCallBlock& call) {
  AnswerPass(call, RunModalDialog(dialog, CallbackOf(dialog.reference, call.long2)));
}

void HandleOneEvent(DialogContext& dialog, PView, HostCallBlock& call) {
  // The caller has to supply an event; there is no default as there is for the bounds in OpenForm.
  const auto& event = *reinterpret_cast<const EventRecord*>(call.long3);
  const DialogEventResult result =
      DialogHandleEvent(dialog, event, CallbackOf(dialog.reference, call.long2));
  AnswerPass(call, result.pass);
  call.long5 = result.isForDialog;
  call.shortArg3 = result.isHit;
}

void LinkModeless(DialogContext& dialog, PView, HostCallBlock& call) {
  const auto routine = reinterpret_cast<ModelessEventCallback>(call.long2);
  // The link outlasts this call, so the routine is captured by value and nothing refers to the
  // block. The routine gets the dialog's number, as other callbacks do.
  LinkDialogContext(dialog, [=](DialogContext& linked, const EventRecord& event, WindowRef) {
    return routine(linked.reference, &event);
  });
  // The form must be open already, as its window is what gets registered.
  RegisterDesignWindow(dialog.form->GetWindow(), static_cast<OSType>(call.long3),
                       static_cast<int32_t>(call.long4));
}

// Saves the position while the form is still there. kZvCloseDialog closes without this step, and
// neither of them gives up the dialog itself, which is left to Dispose.
void CloseModeless(DialogContext& dialog, PView, HostCallBlock&) {
  SaveDialogPosition(dialog);
  CloseDialogForm(dialog);
}

void Dispose(DialogContext& dialog, PView, HostCallBlock&) {
  const int32_t reference = dialog.reference;
  const auto held = std::ranges::find_if(
      gHeldDialogs, [&](const OwnedDialog& other) { return other->reference == reference; });
  // One that is not on the list is not owned here, so there is no entry to remove.
  if (held == gHeldDialogs.end()) return DisposeDialogContext(dialog);
  // Taken out of its entry first and destroyed only on return, so that whatever its end sets off
  // finds the list in order and without it.
  const OwnedDialog last = std::move(*held);
  gHeldDialogs.erase(held);
}

void EndForm(HostCallBlock& call, int16_t) {
  // The reference comes in `handle`, because long1 carries the other argument; ServeDialog would
  // look for the dialog in the wrong field.
  DialogContext* dialog = FindDialogContext(call.handle);
  if (dialog && dialog->form) dialog->form->SetEnded(true, call.long1 == 0);
}

void GetSizeLimits(HostCallBlock& call, int16_t) {
  // long1 is both the reference and the first answer, so the lookup has to come before the answers
  // are written.
  const DialogContext* dialog = FindDialogContext(call.long1);
  // A dialog that is missing or not open gets the default limits and no error.
  const DialogSizeLimits limits =
      dialog && dialog->isOpen ? dialog->form->GetSizeLimits() : DialogSizeLimits{};
  // Widths come before heights: limits from 200 by 100 to 800 by 600 are answered as 200, 800,
  // 100, 600.
  call.long1 = limits.minimum.h;
  call.long2 = limits.maximum.h;
  call.long3 = limits.minimum.v;
  call.long4 = limits.maximum.v;
}

void Resize(HostCallBlock& call, int16_t) {
  DialogContext* dialog = FindDialogContext(call.long1);
  const WindowRef window = dialog && dialog->form ? dialog->form->GetWindow() : nullptr;
  if (!window) return;
  SizeWindow(window, static_cast<int16_t>(call.long2), static_cast<int16_t>(call.long3), true);
  // Comes after the window has its new size, which is what the form is fitted to.
  DialogFitToWindow(*dialog);
}

// --- Whose variables the caller's methods see ---

PerProcess<std::vector<std::unique_ptr<StDialogContext>>> gEntered;

// The caller gets a number to leave by: how many are entered.
void EnterContext(DialogContext& dialog, PView, HostCallBlock& call) {
  // On the heap, because an entered context has to last beyond this call, until LeaveContext
  // removes it.
  gEntered->push_back(std::make_unique<StDialogContext>(dialog));
  // Counted after the push, so the first one gets 1. With three entered, leaving by 2 removes the
  // third and then the second and keeps the first; leaving by 0 removes none.
  call.long2 = std::ssize(*gEntered);
}

// Also those that were entered later. The dialog may be gone by now.
void LeaveContext(HostCallBlock& call, int16_t) {
  while (call.long2 > 0 && std::ssize(*gEntered) >= call.long2) gEntered->pop_back();
}

// --- The form ---

void GetDialogFormName(DialogContext& dialog, PView, HostCallBlock& call) {
  PBuffer(call.text).Assign(dialog.name);
}

// What callers take from this number is the page that is shown.
void GetDialogHitObject(DialogContext& dialog, PView, HostCallBlock& call) {
  call.long2 = dialog.form ? dialog.form->GetPage() : 0;
}

void GetWindowObjectValue(HostCallBlock& call, int16_t) {
  // The answer goes to long1, where the dialog services expect their reference; 0 means that the
  // window belongs to no dialog.
  const DialogContext* dialog = FindDialogOfWindow(reinterpret_cast<WindowRef>(call.long2));
  call.long1 = dialog ? dialog->reference : 0;
}

void SetRecordTimer(DialogContext& dialog, PView, HostCallBlock& call) {
  if (dialog.form)
    dialog.form->SetTimer(static_cast<int32_t>(call.long2), static_cast<uint32_t>(call.long3));
}

// Of the object being edited; it becomes the caller's.
void GetTextAreaHandle(DialogContext& dialog, PView, HostCallBlock& call) {
  // Stays 0 if the dialog has no form or no variable is being edited.
  call.handle = 0;
  if (!dialog.form || dialog.form->GetEditedVariable().IsEmpty()) return;
  const std::string text = dialog.form->GetEditedText();
  call.handle = reinterpret_cast<intptr_t>(NewHandleOf(text.data(), text.size()));
}

void CompareNames(HostCallBlock& call, int16_t) {
  call.flag1 = DialogNameEquals(PView(call.text), NameOfCall(call));
}

// --- Objects ---

void GetObjectRect(DialogContext& dialog, PView name, HostCallBlock& call) {
  Rect& area = *reinterpret_cast<Rect*>(call.long2);
  // A variable of this name goes before an object of this name; the second search runs only if the
  // first finds nothing. The rectangle is the caller's own and is filled in place.
  if (!FindDialogObjectByVariable(dialog, name, area)) FindDialogObjectByName(dialog, name, area);
}

void RedrawObject(DialogContext& dialog, PView name, HostCallBlock&) {
  Rect area;
  // Goes by the name of the object alone, unlike GetObjectRect. The area is only marked as invalid
  // here, to be drawn with the next update.
  if (FindDialogObjectByName(dialog, name, area) && dialog.form->GetWindow())
    InvalProcessWindowRect(dialog.form->GetWindow(), area);
}

void EnableObject(DialogContext& dialog, PView name, HostCallBlock& call) {
  if (dialog.form) dialog.form->EnableObjects(ObjectsBy::kName, name, call.flag1 != 0);
}

void SetEntryLimit(DialogContext& dialog, PView name, HostCallBlock& call,
                   DialogForm::Limit which) {
  EntryLimit limit;
  // Only the low byte tells the type: 0x0102 counts as 2.
  limit.type = static_cast<EntryLimit::Type>(call.long2 & 0xFF);
  // Number and date are both taken over whatever the type is, so the block's fields for the other
  // kind need not be cleared.
  limit.number = call.real;
  limit.date = {call.dateDay, call.dateMonth, call.dateYear};
  // The cast lets through whatever the byte holds, so this switch is the filter: a type that is
  // not listed sets no limit.
  switch (limit.type) {
    case EntryLimit::kReal:
    case EntryLimit::kDate:
    case EntryLimit::kNone:
    case EntryLimit::kTime: SetDialogVariableEntryLimit(dialog, name, which, limit); break;
  }
}

// ServeDialog has found the dialog before one of these runs, so they get a reference and not a
// pointer. The form is another matter: a dialog may have none, and handlers that use it directly
// have to allow for that.
constexpr DialogService kDialogServices[] = {
    {kZvDisposeDialog, Dispose},
    {kZvDisposeDialogToo, Dispose},
    {kZvRunDialog, RunPass},
    {kZvDialogEvent, HandleOneEvent},
    {kZvMakeModeless, LinkModeless},
    {kZvCloseDialog, [](DialogContext& dialog, PView, Call&) { CloseDialogForm(dialog); }},
    {kZvSaveAndCloseDialog, CloseModeless},
    {kZvCloseModeless, CloseModeless},
    {kZvEnterDialog, EnterContext},
    {kZvSetDialogKey, [](DialogContext& dialog, PView, Call& call) { dialog.owner = call.long2; }},
    {kZvDialogKey, [](DialogContext& dialog, PView, Call& call) { call.long2 = dialog.owner; }},
    {kZvDialogWindow,
     [](DialogContext& dialog, PView, Call& call) {
       call.long2 = reinterpret_cast<intptr_t>(dialog.form ? dialog.form->GetWindow() : nullptr);
     }},
    {kZvDialogForm, GetDialogFormName},
    {kZvDialogPage, GetDialogHitObject},
    {kZvGoToDialogPage,
     [](DialogContext& dialog, PView, Call& call) {
       GotoDialogPage(dialog, static_cast<int16_t>(call.long2));
     }},
    {kZvSetDialogTimer, SetRecordTimer},
    {kZvHoldUpdates, [](DialogContext& dialog, PView, Call&) { BeginDialogUpdate(dialog); }},
    {kZvShowUpdates, [](DialogContext& dialog, PView, Call&) { EndDialogUpdate(dialog); }},

    {kZvObjectRect, GetObjectRect},
    {kZvRedrawObject, RedrawObject},
    {kZvEnableObject, EnableObject},
    {kZvShowVariable,
     [](DialogContext& dialog, PView name, Call& call) {
       // Only the low byte counts, so 0x100 hides the objects as 0 does.
       ShowDialogVariableObjects(dialog, name, (call.long2 & 0xFF) != 0);
     }},
    {kZvShowObject,
     [](DialogContext& dialog, PView name, Call& call) {
       ShowDialogNamedObject(dialog, name, (call.long2 & 0xFF) != 0);
     }},
    {kZvSetObjectTitle,
     [](DialogContext& dialog, PView name, Call& call) {
       // With flag1 set, `name` is that of a variable, otherwise that of an object.
       SetDialogObjectLook(dialog, name, call.flag1 ? ObjectsBy::kVariable : ObjectsBy::kName,
                           PView(call.text));
     }},
    {kZvSetObjectFormat, [](DialogContext& dialog, PView name,
                            Call& call) { SetDialogObjectFormat(dialog, name, PView(call.text)); }},
    {kZvSetMinimum,
     [](DialogContext& dialog, PView name, Call& call) {
       SetEntryLimit(dialog, name, call, DialogForm::Limit::kMinimum);
     }},
    {kZvSetMaximum,
     [](DialogContext& dialog, PView name, Call& call) {
       SetEntryLimit(dialog, name, call, DialogForm::Limit::kMaximum);
     }},
    {kZvFocusObject,
     [](DialogContext& dialog, PView name, Call&) { GotoDialogObject(dialog, name); }},
    {kZvSelectText,
     [](DialogContext& dialog, PView, Call& call) {
       SetDialogTextSelection(dialog, static_cast<int32_t>(call.long2),
                              static_cast<int32_t>(call.long3));
     }},
    {kZvEditedText, GetTextAreaHandle},
};

void ExchangeWindowKey(HostCallBlock& call, int16_t) {
  const auto key = static_cast<int32_t>(call.long1);
  // One selector for both directions: with flag1 set the entry for the key is restored and long2
  // is not read, otherwise long2 is set under the key.
  call.flag1 ? RestoreWindowEntryKey(key)
             : SetWindowEntryKey(key, static_cast<int32_t>(call.long2));
}

}  // namespace

void InstallDialogServices() {
  // These make a dialog, find it through another field, need none, or pass over a missing one
  // without an error. In the other table ServeDialog would answer kNoSuchService before they could
  // run.
  constexpr HostService kOthers[] = {
      {kZvNewDialog, NewContext},
      {kZvNewProcessDialog, NewContext},
      {kZvOpenDialog, OpenForm},
      {kZvEndDialog, EndForm},
      {kZvDialogSizeLimits, GetSizeLimits},
      {kZvResizeDialog, Resize},
      {kZvLeaveDialog, LeaveContext},
      {kZvSameName, CompareNames},
      {kZvDialogOfWindow, GetWindowObjectValue},
      {kZvExchangeWindowKey, ExchangeWindowKey},
  };
  RegisterHostServices(kOthers);
  RegisterDialogServices(kDialogServices);
  InstallDialogValueServices();
}

}  // namespace zv
