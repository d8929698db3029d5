#include "shell/dialog_class.h"

#include "lang/interp/scheduler/window_table.h"
#include "platform/ui/ui_windows.h"
#include "shell/design_windows.h"
#include "shell/dialogs/dialog_parts.h"
#include "shell/menu_commands.h"
#include "shell/session.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {
namespace {

constexpr int16_t kMovableModal = 5;

// Events of forms, see forms/model/runtime/form_events.h.
enum : int32_t {
  kClicked = 4,
  kDoubleClicked = 13,
  kDropped = 16,
  kKeyComes = 17,
  kMenuChosen = 18
};

bool IsDeleteKey(const EventRecord* event) {
  constexpr uint8_t kBackspace = 8, kForwardDelete = 127;
  if (!event || (event->what != kKeyDown && event->what != kAutoKey)) return false;
  const auto character = static_cast<uint8_t>(event->message);
  return character == kBackspace || character == kForwardDelete;
}

// Commands of these menus are for the object with the focus.
bool IsForForm(int32_t command) {
  constexpr int16_t kFormMenu = 259, kFormEditMenu = 262, kLastItem = 8;
  const int16_t menu = MenuOfCommand(command);
  return (menu == kFormMenu || menu == kFormEditMenu) && ItemOfCommand(command) <= kLastItem;
}

bool IsInMenuBar(const EventRecord& event) {
  WindowRef window;
  return event.what == kMouseDown && FindWindow(event.where, &window) == kInMenuBar;
}

ADialZv* OwnerOf(DialogContext& dialog) { return reinterpret_cast<ADialZv*>(dialog.owner); }

}  // namespace

ADialZv::ADialZv(const char* formName)
    : fFormName(formName),
      fDialog(NewDialogContext(DialogVariables::kOwn)),
      fWindowType(kMovableModal) {
  fDialog->owner = reinterpret_cast<intptr_t>(this);
  fDialog->newArea = [this](PView area, const AreaPlace& place) {
    VStr<31> name;
    name.FromPString(area);
    return NewAreaObject(name, place);
  };
}

ADialZv::~ADialZv() {
  SaveDialogPosition(*fDialog);  // the next one of its kind opens there
  EndDialogAreas(*fDialog);
  fDialog->owner = 0;
  fDialog->newArea = nullptr;
}

bool ADialZv::Open(DialogMode mode, bool closeBox) {
  BeforeOpen();
  if (mode == DialogMode::kModal) SetNewWindowClass(kModalKind);
  const bool isOpen = OpenDialogByName(
      *fDialog, fFormName,
      {.mode = mode, .windowType = fWindowType, .closeBox = closeBox, .bounds = GetDefaultRect()});
  if (!isOpen) return false;
  BeginDialogUpdate(*fDialog);
  InitObjects();
  EndDialogUpdate(*fDialog);
  return true;
}

int32_t ADialZv::DoModal() { return OpenModal() ? RunModalLoop() : 0; }

int32_t ADialZv::RunModalLoop() {
  int32_t result = 0;
  DialogHit hit;
  do {
    EventRecord event{};
    const DialogPass pass = RunModalPass(*fDialog, Callback(), event);
    hit = {.object = pass.hitName, .cancelled = pass.cancelled, .ended = pass.ended};
    const EventRecord* const outerEvent = std::exchange(fDialog->event, &event);
    if (pass.ended || !pass.hitName.IsEmpty()) result = TellHit(hit);
    fDialog->event = outerEvent;
    if (MustDialogsEnd()) hit.ended = hit.cancelled = true;
  } while (!hit.ended);
  AfterClose(hit.cancelled);
  EndDialogAreas(*fDialog);
  return hit.cancelled ? 0 : result;
}

int32_t ADialZv::TellHit(DialogHit& hit) {
  hit.page = fDialog->form ? fDialog->form->GetPage() : int16_t{0};
  const DialogHit* const outer = std::exchange(fHit, &hit);
  BeginDialogUpdate(*fDialog);
  const int32_t result = HandleHit(hit);
  EndDialogUpdate(*fDialog);
  fHit = outer;
  return result;
}

DialogFormCallback ADialZv::Callback() {
  return [reference = fDialog->reference](PView object, int32_t event, bool) {
    DialogContext* dialog = FindDialogContext(reference);
    if (dialog && dialog->owner) OwnerOf(*dialog)->CallHandleEvent(object, event);
  };
}

void ADialZv::CallHandleEvent(PView object, int32_t event) {
  if (event == kMenuChosen) {
    const int32_t command = std::exchange(fDialog->pendingCommand, 0);
    DoCommand(MenuOfCommand(command), ItemOfCommand(command), 0);
  } else {
    HandleDialogEvent(object, event);
  }
}

bool ADialZv::OpenFloating() {
  constexpr int16_t kPalette = 1984;
  SetWindowType(kPalette);
  return OpenAlone(DialogMode::kFloating);
}

bool ADialZv::OpenModeless() { return OpenAlone(DialogMode::kPlain); }

bool ADialZv::OpenAlone(DialogMode mode) {
  if (!Open(mode, true)) return false;
  const WindowRef window = fDialog->form->GetWindow();
  SetWRefCon(window, reinterpret_cast<intptr_t>(this));
  LinkDialogContext(*fDialog, [](DialogContext& dialog, const EventRecord& event, WindowRef) {
    return ModelessEventCallback(dialog, event);
  });
  RegisterDialogWindow(window, kDialogWindowKind);
  return true;
}

void ADialZv::CloseAlone() {
  if (fDialog->eventNesting > 0)
    fDialog->form->SetEnded(true, true);
  else
    delete this;
}

bool ADialZv::ModelessEventCallback(DialogContext& dialog, const EventRecord& event) {
  const int32_t reference = dialog.reference;
  ADialZv* const owner = OwnerOf(dialog);
  if (!owner) return false;
  // Behind a question that it has asked itself.
  const bool isBusy = owner->fHit || dialog.eventNesting > 0;
  if (IsInMenuBar(event)) {
    const int32_t command = DoMenuSelect(event);
    if (IsForForm(command)) {
      DialogExecuteMenuCommand(dialog, command);
    } else if (command != 0) {
      owner->DoCommand(MenuOfCommand(command), ItemOfCommand(command), event.modifiers);
    }
  } else {
    const DialogEventResult result = DialogHandleEvent(dialog, event, owner->Callback());
    if (FindDialogContext(reference) != &dialog) return true;
    if (isBusy && result.pass.ended) return true;  // it ends when that has been answered
    if (result.isHit) {
      DialogHit hit{.object = result.pass.hitName,
                    .cancelled = result.pass.cancelled,
                    .ended = result.pass.ended};
      const EventRecord* const outerEvent = std::exchange(dialog.event, &event);
      dialog.form->SetEnded(false, false);  // who ends it meanwhile means it
      owner->TellHit(hit);
      if (FindDialogContext(reference) != &dialog) return true;
      dialog.event = outerEvent;
      if (!dialog.form->HasEnded()) dialog.form->SetEnded(hit.ended, hit.ended && hit.cancelled);
    }
  }
  // While it works on a hit, another dialog may run and let this one have events.
  const bool isStillThere = FindDialogContext(reference) == &dialog;
  // Whoever asks the user something about this dialog goes on with it, also when the program or the
  // process has to end, which ends all dialogs.
  const bool mustEnd = gSession.quitRequested || gProcesses.MustStop();
  const bool isNeeded =
      isStillThere && (owner->fHit || dialog.eventNesting > 0 || (mustEnd && RunsModalDialog()));
  if (isStillThere && !isNeeded && dialog.form && dialog.form->HasEnded()) {
    ++dialog.eventNesting;  // an area may have to tell why it can't store what was typed
    EndDialogAreas(dialog);
    if (FindDialogContext(reference) != &dialog) return true;
    --dialog.eventNesting;
    delete owner;
  }
  return true;
}

VPlugIn* ADialZv::GetArea(const char* name) {
  VStr<31> area;
  area.FromPString(PView(name));
  return fDialog->form ? VPlugIn::Find(fDialog->form->GetWindow(), area) : nullptr;
}

bool ADialZv::IsHitObject(PView name) const { return fHit && DialogNameEquals(fHit->object, name); }

void ADialZv::ShowObject(PView name, ObjectsBy by, bool show) {
  by == ObjectsBy::kName ? ShowDialogNamedObject(*fDialog, name, show)
                         : ShowDialogVariableObjects(*fDialog, name, show);
}

bool ADialZv::GetEditedText(PView variable, PStr<255>& text) {
  const bool isEdited =
      fDialog->form && DialogNameEquals(fDialog->form->GetEditedVariable(), variable);
  text = isEdited ? PStr<255>(fDialog->form->GetEditedText())
                  : GetDialogTextVariable(*fDialog, variable);
  return isEdited;
}

ADialZv::ListHit ADialZv::ClassifyHit(PView object, int32_t event, PView firstList,
                                      PView secondList) const {
  if (event == kDoubleClicked && DialogNameEquals(object, firstList)) return ListHit::kAppend;
  if (event == kDropped && DialogNameEquals(object, secondList)) {
    const PStr<31> source = fDialog->form->GetDrop().source;
    if (DialogNameEquals(source, firstList)) return ListHit::kInsert;
    return DialogNameEquals(source, secondList) ? ListHit::kMove : ListHit::kNone;
  }
  const bool deletes = (event == kClicked || event == kKeyComes) && IsDeleteKey(fDialog->event);
  return deletes && DialogNameEquals(object, secondList) ? ListHit::kRemove : ListHit::kNone;
}

}  // namespace zv
