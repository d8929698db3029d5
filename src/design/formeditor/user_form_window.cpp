/*
 * Runs the modal window in which a user changes a copy of a form. EditUserForm locks the copy,
 * joins its layout with the designer's entry and hands both to a UserFormWindow. Hits arrive in
 * HandleHit and commands in DoCommand; both work on one LayoutEditor, which reports changes back
 * so that the panel and the page buttons follow. Typed text lives outside that editor until it is
 * taken, so it has to be taken before the form is compared or saved. Save refuses if the
 * designer's form has changed in the meantime.
 */
#include "design/formeditor/user_form_window.h"

#include <algorithm>
#include <string>
#include <utility>

#include "design/common/design_commands.h"
#include "design/common/stored_forms.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/editor_commands.h"
#include "design/formeditor/form_printing.h"
#include "design/formeditor/form_storage.h"
#include "design/formeditor/page_buttons.h"
#include "design/formeditor/properties/property_panel.h"
#include "design/formeditor/tool_buttons.h"
#include "forms/model/layout/user_forms.h"
#include "lang/commands/user_form_commands.h"
#include "lang/interp/scheduler/process_events.h"
#include "net/link/keep_alive.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/form_editor.h"
#include "resources/formeditor/menus.h"
#include "resources/lang/errors.h"
#include "shell/dialog_class.h"
#include "shell/save_question.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr char kArea[] = "editor", kState[] = "vState", kLibrary[] = "bLibrary",
               kPrint[] = "bPrint";

// The right to change it, for a scope.
class UserFormLock {
 public:
  // The file of user forms has to be open here.
  explicit UserFormLock(int16_t copy) : fKey{kFormType, copy} {
    bool isOthers = false;
    fStored = FileOfUserForms()->GetForEdit(fKey, isOthers);
    // The handle is dropped when somebody else has the form, so that the destructor doesn't unload
    // what this lock never held.
    if (isOthers) fStored = nullptr;
  }
  ~UserFormLock() {
    // The file is asked for again, as it may be gone by the end of the scope.
    if (CPseudoCustResFile* file = FileOfUserForms(); file && fStored) file->Unload(fKey);
  }
  // A copy would unload the same form a second time.
  UserFormLock(const UserFormLock&) = delete;
  UserFormLock& operator=(const UserFormLock&) = delete;

  Handle Stored() const { return fStored; }  // null: somebody else changes it

 private:
  const PseudoResKey fKey;
  Handle fStored = nullptr;
};

// It is the target of the area's commands and the watcher of the editor, as well as the dialog
// around both.
class UserFormWindow final : public ADialZv, private CommandTarget, private EditorWatcher {
 public:
  // `form`: the designer's, by its id.
  UserFormWindow(TableDefinition table, int16_t form, int16_t copy, DesignedForm designed,
                 PView title, UserLibrary* library)
      : ADialZv("User_Form_Editor"),
        fForm(form),
        fLibrary(library),
        fTitle(title),
        fEditor(table, copy, std::move(designed)),
        fPanel(Context(), fEditor) {
    fEditor.SetForUsers();
    fEditor.AddWatcher(*this);
  }

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    // The area calls back when its tool changes, so that the buttons show the same one.
    auto* area = new EditorArea(place, fEditor, *this, [this] { ShowTool(); });
    // A copy: what is switched off below stays on in the options shared with other editors.
    EditorDisplay display = GetFormEditorOptions().display;
    display.pageBreaks = display.bands = false;  // they can't change them
    display.marks = 0;
    // Nothing can be dropped while a typed value is still wrong.
    area->mayDrop = [this] { return TakeTyped(); };
    area->SetDisplay(display);
    return area;
  }

 private:
  void InitObjects() override {
    SetWTitle(Context().form->GetWindow(), PStr<255>(fTitle.View()));
    ShowObject(kLibrary, ObjectsBy::kName, fLibrary != nullptr);
    ShowTool();
    SelectionChanged();
  }
  int32_t HandleHit(DialogHit& hit) override;
  // Without a reason the text of the state stays; an empty one clears it.
  void HandleDialogEvent(PView object, int32_t event) override {
    if (const auto reason = fPanel.HandleEvent(object, event))
      SetDialogTextVariable(Context(), kState, *reason);
  }
  void FormChanged() override { fPanel.Show(); }
  void SelectionChanged() override {
    fPages.Show();
    fPanel.Show();
  }

  std::optional<CommandState> GetCommandState(int32_t command) override;
  bool DoCommand(int32_t command) override;
  using ADialZv::DoCommand;

  // The cast holds because NewAreaObject makes nothing but an EditorArea. Callers check for null.
  EditorArea* Area() { return static_cast<EditorArea*>(GetArea(kArea)); }
  // As long as there is no area, the button of the select tool is on.
  void ShowTool() { fTools.Show(Area() ? Area()->GetTool() : int16_t{kSelectTool}); }
  bool IsChanged();
  bool TakeTyped();
  bool TakeTypedValue();
  bool Save();
  bool Refuse(PView reason);  // false

  const int16_t fForm;
  UserLibrary* const fLibrary;  // null: none is offered
  const PStr<31> fTitle;
  // Stands before the panel and the page buttons, which are built with a reference to it; members
  // are made in this order.
  LayoutEditor fEditor;
  PropertyPanel fPanel;
  ToolButtons fTools{Context()};
  PageButtons fPages{Context(), fEditor};
};

// Whoever wanted to quit hears of it first.
bool UserFormWindow::Refuse(PView reason) {
  WithdrawProcessMessage(kQuitMessage);
  SetDialogTextVariable(Context(), kState, reason);
  return false;
}

// Designers have more: methods, layers, new pages.
std::optional<CommandState> UserFormWindow::GetCommandState(int32_t command) {
  constexpr int32_t kForUsers[] = {
      kCutDesignCommand,         kCopyDesignCommand,          kPasteDesignCommand,
      kUndoDesignCommand,        kRedoDesignCommand,          kClearDesignCommand,
      kSelectAllDesignCommand,   kAlignLeftCommand,           kAlignRightCommand,
      kAlignTopCommand,          kAlignBottomCommand,         kAlignCentresCommand,
      kAlignMiddlesCommand,      kDistributeDownwardsCommand, kDistributeSidewaysCommand,
      kBringToFrontCommand,      kSendToBackCommand,          kNaturalSizeCommand,
      kSnapToObjectsCommand,     kShowRulersCommand,          kShowMarginCommand,
      kShowInheritedFormCommand, kShowBackgroundPageCommand};
  // These three are answered by the window itself and don't need the area.
  if (command == kShowPropertiesCommand) return CommandState{!fEditor.GetSelection().empty()};
  if (command == kPrintDesignCommand) return CommandState{};
  if (command == kRevertCommand) return CommandState{fEditor.IsChanged()};
  // While text is typed in the area, other commands than those of the list are passed on too, and
  // GetFormCommandState decides about them.
  const bool isText = Area() && Area()->GetTypedText();
  const bool isKnown = isText || std::ranges::find(kForUsers, command) != std::end(kForUsers);
  return Area() && isKnown ? GetFormCommandState(*Area(), command) : std::nullopt;
}

bool UserFormWindow::DoCommand(int32_t command) {
  const auto state = GetCommandState(command);
  // False leaves the command to others. One that is known but not possible now counts as done, and
  // so goes no further.
  if (!state) return false;
  if (!state->isPossible) return true;
  // The typed value is taken before each command. Only reverting goes on with a wrong one, as it
  // gives up the changes anyway.
  if (!TakeTypedValue() && command != kRevertCommand) return true;
  switch (command) {
    case kShowPropertiesCommand: fPanel.EnterFirstValue(); break;
    case kPrintDesignCommand:
      // TakeTypedValue has only seen the panel; this also ends typing in the area, so that the
      // print has that text.
      if (TakeTyped()) PrintDesign(fEditor, Area()->GetDisplay(), Context().form->GetWindow());
      break;
    case kRevertCommand: fEditor.RevertForm(); break;
    default: return DoFormCommand(*Area(), command);
  }
  return true;
}

int32_t UserFormWindow::HandleHit(DialogHit& hit) {
  const EventRecord* event = Context().event;
  // Tells the key from a click that cancels: only the key can be meant for the value being typed.
  const bool isEscape = hit.cancelled && event && event->what == kKeyDown;
  if (hit.ended && isEscape && fPanel.IsBeingTyped(false)) {  // it leaves less than a form
    hit.ended = hit.cancelled = false;
    SetDialogTextVariable(Context(), kState, fPanel.LeaveValue());
    return 0;
  }
  // IsChanged comes last in the condition because it ends typing, which a plain hit mustn't do.
  if (hit.ended && hit.cancelled && IsChanged()) {
    const SaveAnswer answer = AskSaveRecord(Context().form->GetWindow(), "SaveUserForm");
    // Saving gives ended without cancelled, and so leads to Save below. Not saving leaves both set
    // and closes the window. Cancelling the question clears ended, and the window stays.
    hit.ended = answer != SaveAnswer::kCancel;
    hit.cancelled = answer != SaveAnswer::kSave;
  }
  // If it can't be saved the window stays open, with the reason in its state.
  if (hit.ended && !hit.cancelled && !Save()) hit.ended = false;
  // On closing, 1 means that the form was accepted and 0 that it was cancelled.
  if (hit.ended || !Area() || fPanel.IsPressHeld()) return !hit.cancelled;
  // A click beside the area ends the text being typed in it.
  if (!IsHitObject(kArea)) Area()->EndTyping();
  fPages.TakeHit(hit.object);
  if (IsHitObject(kPrint)) DoCommand(kPrintDesignCommand);
  if (IsHitObject(kLibrary) && fLibrary) {
    constexpr Point kPlace{40, 40};
    if (const auto objects = fLibrary->Choose()) DropObjects(fEditor, *objects, kPlace);
    // Also when the user has chosen nothing from the library.
    Area()->SetTool(kSelectTool);
    ShowTool();
  }
  if (const int16_t tool = fTools.ToolOf(hit.object)) {
    Area()->SetTool(tool);
    ShowTool();
  }
  return 0;
}

// With what is still being typed.
bool UserFormWindow::IsChanged() {
  // Both must come before the comparison, or a form with nothing but half-typed changes would
  // close without a question. A wrong value isn't refused here; Save does that.
  if (Area()) Area()->EndTyping();
  fPanel.TakeTypedText();
  return fEditor.IsChanged();
}

// False: a value is still to be corrected.
bool UserFormWindow::TakeTyped() {
  if (Area()) Area()->EndTyping();
  return TakeTypedValue();
}

bool UserFormWindow::TakeTypedValue() {
  const std::string reason = fPanel.FinishTyping();
  if (!reason.empty()) return Refuse(reason);
  // Clears the reason of an earlier refusal.
  SetDialogTextVariable(Context(), kState, "");
  return true;
}

bool UserFormWindow::Save() {
  if (!TakeTyped()) return false;
  // An unchanged form counts as saved, and nothing is written.
  if (!fEditor.IsChanged()) return true;
  PollServerNow();  // a designer may have changed the form
  if (!IsOfCurrentForm(fEditor.GetForm(), fForm)) return Refuse(GetIndexedString(kFormIsOldText));
  OwnedHandle stored = fEditor.GetForm().Write();
  // A layout that can't be written never reaches the file; both failures give the same message.
  const bool isStored =
      stored && FileOfUserForms()->AddResource(std::move(stored), {kFormType, fEditor.GetId()});
  return isStored || Refuse(GetIndexedString(kUserFormNotSavedText));
}

int16_t EditUserForm(TableDefinition table, int16_t form, int16_t copy, PView title,
                     const FSSpec* document) {
  // The window only borrows the library, which lives here until DoModal has returned.
  const auto library = document ? gUserFormHost.OpenLibrary(*document) : nullptr;
  if (document && !library) return kNoObjectLibrary;
  // Held until the function returns, so the copy stays locked while the window is open.
  const UserFormLock lock(copy);
  const auto entry = FindFormRecord(table, form);
  DesignedForm designed;
  // The lock is checked first, since Read needs its handle.
  if (!lock.Stored() || !entry ||
      FormLayout::Read(lock.Stored(), designed.layout) != FormError::kNone)
    return kUserFormNotStored;
  // Only the layout comes from the user's copy; the entry is the designer's.
  designed.entry = *entry;
  UserFormWindow(table, form, copy, std::move(designed), title, library.get()).DoModal();
  return 0;
}

}  // namespace

void InstallUserFormEditor() { gEditUserForm = EditUserForm; }

}  // namespace zv
