/*
 * Runs the window in which a form is designed. OpenFormEditor reads the form and builds the window
 * around it, with a lock that decides whether it may be changed. Hits, commands and shortcuts
 * arrive at the window, which as a rule settles the value being typed before it passes them to the
 * area, the panel or the editor. The editor reports back through the watcher's methods, which
 * refresh panel, buttons and state line. Messages about stored resources and an idle task keep the
 * window in step with what others do.
 */
#include "design/formeditor/editor_windows.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <utility>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/form_reference.h"
#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/design_drag.h"
#include "design/common/design_process.h"
#include "design/common/format_uses.h"
#include "design/common/stored_forms.h"
#include "design/formeditor/edit/object_methods.h"
#include "design/formeditor/editor_commands.h"
#include "design/formeditor/form_printing.h"
#include "design/formeditor/form_storage.h"
#include "design/formeditor/layer_palette.h"
#include "design/formeditor/look_menus.h"
#include "design/formeditor/page_buttons.h"
#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_panel.h"
#include "design/formeditor/tool_buttons.h"
#include "design/formeditor/unsaved_forms.h"
#include "design/formeditor/user_form_window.h"
#include "forms/model/layout/entry_order.h"
#include "forms/runtime/userenv/user_commands.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/form_editor.h"
#include "resources/formeditor/menus.h"
#include "resources/users/access.h"
#include "shell/design_windows.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// Names of objects and variables in the dialog "Form_Editor"; they have to agree with it, as the
// code reaches them by name.
constexpr char kArea[] = "editor", kZoom[] = "tZoom", kMarks[] = "fe_visu_item",
               kTakeLock[] = "T50", kTest[] = "T22", kMethod[] = "bMethod", kState[] = "vState",
               kArrange[] = "fe_arrange";

class FormEditorWindow final : public ADialZv, public DesignDocument, private EditorWatcher {
 public:
  FormEditorWindow(TableDefinition table, int16_t form, ReadForm read)
      : ADialZv("Form_Editor"),
        DesignDocument(kFormType, form),
        fError(read.error),
        fState(ReadFormWindowState(form)),
        fEditor(table, form, std::move(read.form)),
        fPanel(Context(), fEditor) {
    SetWindowType(kZoomableDocument);
    fEditor.AddWatcher(*this);
    // Comes last because it needs the other members: it can replace the form in fEditor, and it
    // decides whether that may be edited.
    TakeLock();
  }

  ~FormEditorWindow() override {
    // Members are destroyed before the base class, so areas left to ADialZv would outlive the
    // editor they refer to.
    EndDialogAreas(Context());  // they show the form that is here
    // Else they are somebody else's, or still wanted.
    if (fEditor.IsEditable() && !fIsKept) RemoveUnusedMethods(fEditor);
  }

  LayoutEditor& GetEditor() { return fEditor; }
  void FillMenus() const { FillLookMenus(fEditor, fPanel); }
  void ShowZoom();

  // --- The document ---

  WindowRef GetWindow() override { return Context().form ? Context().form->GetWindow() : nullptr; }
  // A form that can't be edited doesn't count as changed. Save then has nothing to store, and
  // StoredObjectChanged may replace what is shown.
  bool IsChanged() override { return fEditor.IsEditable() && fEditor.IsChanged(); }
  bool Save() override;
  bool TakeTyped();
  bool TakeTypedValue();
  bool Close(bool saves) override;
  bool DoCommand(int32_t command) override;
  std::optional<CommandState> GetCommandState(int32_t command) override;
  bool TakeShortcut(const EventRecord& event) override;
  void StoredObjectChanged(ResourceChange change) override;
  void RenameFormat(PView before, PView now) override;
  void RenameForm(TableDefinition table, PView before, PView now) override;
  void Reveal(const ObjectPlace& place) override;
  void KeepUnsaved() override;
  // Somebody may have renamed or deleted it, in the Explorer of this program, too.
  void FollowList();
  // Collected while the window is open, for the question about methods in Close.
  void NoteWritten(int16_t method) { fWritten.insert(method); }
  void ShowNewStyles();  // texts may have other fonts and sizes now
  void ShowTitle();

  // --- The dialog ---

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    auto* area = new EditorArea(place, fEditor, *this, [this] { ShowTool(); });
    // The area knows nothing of the panel and asks through these two: whether the panel holds back
    // presses, and whether the value typed there could be taken before a drop.
    area->mayPress = [this] { return !fPanel.IsPressHeld(); };
    area->mayDrop = [this] { return TakeTypedValue(); };
    area->SetDisplay(fState.display);
    return area;
  }

 private:
  static constexpr int16_t kZoomableDocument = 8;

  Rect GetDefaultRect() override { return fState.content; }
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  void DoCommand(int16_t menu, int16_t item, uint16_t) override {
    DesignMenuCommand(MenuCommand(menu, item));
  }

  void FormChanged() override { fPanel.Show(); }
  void FinishTyping() override { std::ignore = TakeTyped(); }
  void SelectionChanged() override;

  // Null as long as the dialog has no such area, so code that can run early has to check. The cast
  // relies on NewAreaObject, which makes an EditorArea.
  EditorArea* Area() { return static_cast<EditorArea*>(GetArea(kArea)); }
  bool IsForText(int32_t command);
  bool SetLook(int32_t command);
  bool Store();
  bool MayClose();
  void TakeLock();
  bool IsGivenAway() const;
  void ShowStored();
  bool IsStoredAsShown() const;
  void ShowState();
  void Arrange(int32_t choice);
  void ShowMenus();
  void ShowTool();
  void ShowPage();
  void Test();
  void ToggleEntryOrder();

  FormError fError;
  const FormWindowState fState;  // as the user has left it
  std::unique_ptr<EditLock> fLock;
  // Has to be declared before the panel and the page buttons, which are given a reference to it
  // when they are built.
  LayoutEditor fEditor;
  PropertyPanel fPanel;
  ToolButtons fTools{Context()};
  PageButtons fPages{Context(), fEditor};
  std::set<int16_t> fWritten;  // methods that were stored since it opened
  std::string fReason;         // why the last value was refused, or the form is as it is
  bool fIsKept = false;        // beyond the window
  bool fIsGone = false;        // deleted by somebody else
};

// --- Who may change it ---

void FormEditorWindow::TakeLock() {
  {
    const StPseudoResFile structure(StructurePseudoResFile());
    fLock = std::make_unique<EditLock>(kFormType, id);
  }
  if (!fLock->IsHeldByOther()) ShowStored();  // until now others could store it
  // Set after ShowStored, since reading the form again can change fError. Both are needed: a form
  // read without error and a lock held here.
  fEditor.SetEditable(fError == FormError::kNone && fLock->IsHeld());
}

// Its user may have given it to a group that he isn't in.
bool FormEditorWindow::IsGivenAway() const {
  const StPseudoResFile structure(StructurePseudoResFile());
  // This lock is there just for the question and ends with the statement; fLock stays as it is.
  return EditLock(kFormType, id).IsHeldByOther();
}

// If the form is missing, the one shown and its error stay as they are, so that Store can still
// write it back.
void FormEditorWindow::ShowStored() {
  ReadForm read = ReadDesignedForm(fEditor.GetTable(), id);
  fIsGone = read.isMissing;
  if (fIsGone) return;
  fError = read.error;
  fEditor.ShowStored(std::move(read.form));
}

// Saving orders its objects, and gives forms for users a new number.
bool FormEditorWindow::IsStoredAsShown() const {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kFormType, id);
  // Works on a copy, which is put through the same changes as in saving. Otherwise a form just
  // saved would seem different from its own resource.
  FormLayout shown = fEditor.GetForm(), other;
  if (!stored || FormLayout::Read(stored, other) != FormError::kNone) return false;
  const std::string before(BytesOfHandle(stored));
  SortEntryOrder(shown);
  // A stamp other than 0 is replaced by the stored one: shown 5 against stored 6 is no difference,
  // but 0 against 6 remains one.
  if (shown.properties.userStamp != 0) shown.properties.userStamp = other.properties.userStamp;
  const OwnedHandle bytes = shown.Write();
  return bytes && before == BytesOfHandle(bytes.get());
}

// Who only looks at it sees what others store. One's own changes of many forms reach this one, too.
void FormEditorWindow::StoredObjectChanged(ResourceChange) {
  // Unsaved changes are never replaced by what somebody else has stored. The next test catches the
  // message that follows one's own saving, where the bytes agree and there is nothing to show
  // anew.
  if (IsChanged()) return;
  if (fEditor.IsEditable() && IsStoredAsShown()) return;
  ShowStored();
  ShowState();
}

// Runs at idle, and when saving. The form counts as deleted if either its record or its resource
// is missing.
void FormEditorWindow::FollowList() {
  const StPseudoResFile structure(StructurePseudoResFile());
  const auto entry = FindFormRecord(fEditor.GetTable(), id);
  const bool isGone = !entry || FindPseudoResFileOfResource(kFormType, id) == 0;
  // The new answer is kept and compared with the old one in one step, so the state line is redrawn
  // only when it changes and not at each idle.
  if (std::exchange(fIsGone, isGone) != isGone) ShowState();
  if (isGone || PView(entry->name) == PView(fEditor.GetStored().entry.name)) return;
  // An editable form takes just the new name and keeps its unsaved changes; one that is only
  // looked at is read again as a whole.
  fEditor.IsEditable() ? fEditor.FollowName(*entry) : ShowStored();
  ShowTitle();
}

void FormEditorWindow::ShowNewStyles() {
  if (!Area()) return;
  Area()->GetCanvas().Refresh(Redraw::kLater);
  // The panel is left alone while something is being typed in it.
  if (!fPanel.IsBeingTyped(true)) fPanel.Show();
}

void FormEditorWindow::ShowTitle() {
  SetWTitle(GetWindow(), PStr<255>(TextOf(kFormTitleText) +
                                   std::string(PStr<31>(fEditor.GetStored().entry.name).View())));
}

void FormEditorWindow::RenameFormat(PView before, PView now) {
  fEditor.FollowChange(
      [&](FormLayout& layout) { return RenameFormatInPages(layout.pages, before, now); });
}

// A form is known by its table and its name, so both tables go along: that of the form shown here
// and that of the renamed one.
void FormEditorWindow::RenameForm(TableDefinition table, PView before, PView now) {
  fEditor.FollowChange([&](FormLayout& layout) {
    return RenameFormInLayout(layout, fEditor.GetTable(), table, before, now);
  });
}

// One line has to serve for several states, and the later tests win: a refused value hides that
// the form is deleted, which hides an error in reading it. Who holds the lock is told only when
// there is no such error.
void FormEditorWindow::ShowState() {
  std::string state;
  switch (fError) {
    case FormError::kNone: break;
    case FormError::kDamaged: state = TextOf(kFormIsDamagedText); break;
    case FormError::kUnknownObject: state = TextOf(kFormIsOfLaterVersionText); break;
    case FormError::kNestedTooDeep: state = TextOf(kFormNestedTooDeepText); break;
  }
  if (fIsGone) {
    state = TextOf(kFormIsDeletedText);
  } else if (state.empty() && !fEditor.IsEditable()) {
    // Without the name of an editor nobody is at work on it now: the form either belongs to others
    // or is free to be taken.
    const PStr<31> other = GetNameOfEditor(kFormType, id);
    if (!other.IsEmpty())
      state = TextOf(kFormIsEditedByText) + std::string(other.View());
    else
      state = TextOf(BelongsToOthers(kFormType, id) ? kBelongsToOthersText : kFormIsFreeText);
  }
  if (!fReason.empty()) state = fReason;
  SetDialogTextVariable(Context(), kState, state);
  // The button is offered only where a new lock could help, so not for a deleted form or one that
  // couldn't be read.
  ShowObject(kTakeLock, ObjectsBy::kName,
             !fEditor.IsEditable() && !fIsGone && fError == FormError::kNone);
}

// --- The document ---

// False: a value is still to be corrected.
bool FormEditorWindow::TakeTyped() {
  // The text on the page goes first, as it ends without a refusal; only the value in the panel can
  // be refused.
  if (Area()) Area()->EndTyping();
  return TakeTypedValue();
}

bool FormEditorWindow::TakeTypedValue() {
  // An accepted value gives an empty reason, which also clears an earlier refusal from the state
  // line.
  fReason = fPanel.FinishTyping();
  ShowState();
  return fReason.empty();
}

bool FormEditorWindow::Save() {
  const bool isTaken = TakeTyped();
  // Done even if the value was refused. Store relies on an up-to-date fIsGone to ask before it
  // brings a deleted form back.
  FollowList();
  // A form without changes counts as saved, and so does one that can't be edited.
  return isTaken && (!IsChanged() || Store());
}

bool FormEditorWindow::Store() {
  // Remembered at the start, because FollowList resets fIsGone once the form is stored again.
  const bool wasGone = fIsGone;
  if (wasGone && !AlertFormat(GetWindow(), kAskStoreDeletedFormText)) return false;
  if (!StoreDesignedForm(fEditor)) return false;
  if (wasGone) {  // and the lock with it
    const StPseudoResFile structure(StructurePseudoResFile());
    fLock = std::make_unique<EditLock>(kFormType, id);
    FollowList();
  } else if (IsGivenAway()) {
    // Storing can leave the form with a group that shuts its user out. Taking the lock again then
    // makes the editor read-only and brings the state line up to date.
    TakeLock();
    ShowState();
  }
  ShowTitle();
  return true;
}

// What can't be saved doesn't keep the window open, if the user says so.
bool FormEditorWindow::MayClose() {
  // A refused value keeps the window open without a question, since its reason is already on show.
  // The alert comes only when storing failed or was declined.
  return Save() || (fReason.empty() && AlertDanger(GetWindow(), kAskCloseUnsavedFormText));
}

// Asks nothing and checks no value. What is being typed is taken in first, so that IsChanged
// counts it. fIsKept then stops the destructor from removing methods that the kept form still
// needs.
void FormEditorWindow::KeepUnsaved() {
  if (Area()) Area()->EndTyping();
  fPanel.TakeTypedText();
  fIsKept = IsChanged();
  if (fIsKept) KeepUnsavedForm(fEditor);
}

void FormEditorWindow::Reveal(const ObjectPlace& place) {
  fReason = place.error.View();
  ShowState();
}

bool FormEditorWindow::Close(bool saves) {
  if (saves && !MayClose()) return false;
  // Delivers the pending calls of NoteWritten, so that fWritten is complete before MayLeaveMethods
  // looks at it.
  DeliverResourceMessages();  // what was written a moment ago counts, too
  if (saves && fEditor.IsEditable() && !MayLeaveMethods(fEditor, fWritten)) return false;
  // Has to come before CloseAlone, as it needs the window and its area. It is done without saving,
  // too.
  if (Area() && GetWindow())
    SaveFormWindowState(id, {GetWindowGlobalBounds(GetWindow()), Area()->GetDisplay()});
  CloseAlone();
  return true;
}

// What is typed beside the form has its own Edit menu.
bool FormEditorWindow::IsForText(int32_t command) {
  // The Edit menu is recognised as the one that Undo is in. For its commands GetCommandState then
  // answers with none, DoCommand returns false, and the command is left to the text field.
  const bool isUndo = command == kUndoDesignCommand || command == kRedoDesignCommand;
  const bool isEdit = MenuOfCommand(command) == MenuOfCommand(kUndoDesignCommand);
  return isEdit && fPanel.IsBeingTyped(isUndo);
}

bool FormEditorWindow::DoCommand(int32_t command) {
  const auto state = GetCommandState(command);
  // False means that the command isn't one of this window's; true that it was dealt with, even if
  // it isn't possible at present. Past this line there is an area, because without one no state is
  // given.
  if (!state || !state->isPossible) return state.has_value();
  // A refused value holds up the command, except for Revert, which throws the changes away in any
  // case.
  if (!TakeTypedValue() && command != kRevertCommand) return true;
  switch (command) {
    case kCloseCommand: std::ignore = Close(true); break;
    case kSaveCommand: std::ignore = Save(); break;
    case kRevertCommand:
      Area()->EndTyping();
      fEditor.RevertForm();
      break;
    case kShowPropertiesCommand: fPanel.EnterFirstValue(); break;
    case kEntryOrderCommand: ToggleEntryOrder(); break;
    case kPrintDesignCommand:
      if (TakeTyped()) PrintDesign(fEditor, Area()->GetDisplay(), GetWindow());
      break;
    // The commands of the form come first, then those of the look, in the same order as in
    // GetCommandState.
    default: return DoFormCommand(*Area(), command) || SetLook(command);
  }
  return true;
}

// A text that is being typed goes on in its new look.
bool FormEditorWindow::SetLook(int32_t command) {
  // Has to be read before EndTyping, after which no object is being typed in. 0 means that there
  // was none.
  const ObjectKey typed = Area()->GetTypedObject();
  Area()->EndTyping();
  const bool isLook = DoLookCommand(fEditor, fPanel, command);
  // Typing resumes only after a command of the look, and only if the object is still selected.
  if (isLook && typed != 0 && fEditor.IsSelected(typed)) Area()->TypeOn(typed);
  return isLook;
}

std::optional<CommandState> FormEditorWindow::GetCommandState(int32_t command) {
  if (!Area() || IsForText(command)) return {};
  switch (command) {
    case kCloseCommand:
    case kPrintDesignCommand:
    case kShowPropertiesCommand: return CommandState{};
    case kSaveCommand:
    case kRevertCommand:
      // What is still being typed isn't in the form yet, so IsChanged alone would leave Save and
      // Revert disabled.
      return CommandState{IsChanged() || Area()->GetTypedText() || fPanel.IsBeingTyped(true)};
    case kEntryOrderCommand: {
      const bool isOn = Area()->GetTool() == kEntryOrderTool;
      return CommandState{.mark = isOn ? CommandState::kMarked : CommandState::kUnmarked};
    }
    default:
      if (auto known = GetFormCommandState(*Area(), command)) return known;
      return GetLookCommandState(fEditor, fPanel, command);
  }
}

// With Command a digit chooses the appearance, and the space bar with Shift the first property.
// Letters alone are for the list of properties, if it has the keys.
bool FormEditorWindow::TakeShortcut(const EventRecord& event) {
  // The mask leaves out modifiers such as Caps Lock, which would otherwise spoil the comparisons.
  constexpr uint16_t kKeys = kCommandModifier | kShiftModifier | kOptionModifier | kControlModifier;
  const uint16_t keys = event.modifiers & kKeys;
  const char key = static_cast<char>(event.message & 0xFF);
  if (keys == (kCommandModifier | kShiftModifier) && key == ' ')
    return DoCommand(kShowPropertiesCommand);
  // No modifier, or Shift alone: a letter for the list, which says whether it took it.
  if ((keys & ~kShiftModifier) == 0) return fPanel.TypeInList(key);
  // Command alone with 0 to 5 goes on; Command and 3 sets appearance 3. Anything else is left to
  // others.
  if (keys != kCommandModifier || key < '0' || key > '5') return false;
  // The key is used up even if a refused value prevents the change.
  if (!TakeTypedValue()) return true;
  if (!fEditor.IsEditable() || !SetAppearance(fPanel, key - '0')) SysBeep(1);
  return true;
}

void FormEditorWindow::ToggleEntryOrder() {
  Area()->SetTool(Area()->GetTool() == kEntryOrderTool ? kSelectTool : kEntryOrderTool);
}

// --- The dialog ---

void FormEditorWindow::InitObjects() {
  fTools.FillMenu();
  ShowTool();
  // Menus count from 1, so 2 stands for the second of the canvas's zooms. ShowZoom corrects it
  // later if the canvas has another.
  SetDialogNumVariable(Context(), kZoom, 2);
  ShowMenus();
  ShowPage();
  ShowState();
  fPanel.Show();
}

// Whatever has been chosen from them.
void FormEditorWindow::ShowMenus() {
  // Before the area exists, the display that the user left stands in for it.
  const EditorDisplay& display = Area() ? Area()->GetDisplay() : fState.display;
  SetDialogNumVariable(Context(), kMarks, ChoiceOfMarks(display.marks));
  // Back to its title, so that the menu shows no command as chosen.
  SetDialogNumVariable(Context(), kArrange, 1);
}

void FormEditorWindow::ShowTool() {
  const EditorArea* area = Area();
  fTools.Show(area ? area->GetTool() : int16_t{kSelectTool});
}

void FormEditorWindow::ShowPage() {
  fPages.Show();
  EnableObject(kMethod, CanOpenMethods(fEditor));
}

// However it was changed.
void FormEditorWindow::ShowZoom() {
  // The zoom can change without this menu, so the choice is worked out from the canvas: the known
  // zoom with the smallest distance, and the first of two that are equally near.
  if (!Area()) return;
  const double zoom = Area()->GetCanvas().GetZoom();
  const auto nearest = std::ranges::min_element(
      VCanvas::kZooms, {}, [=](double known) { return std::abs(known - zoom); });
  const auto choice = static_cast<int32_t>(nearest - std::begin(VCanvas::kZooms)) + 1;
  // Runs at idle, so the variable is set only when it differs.
  if (GetDialogNumVariable(Context(), kZoom) != choice)
    SetDialogNumVariable(Context(), kZoom, choice);
}

void FormEditorWindow::SelectionChanged() {
  FollowLayers(fEditor);
  ShowTool();
  // The reason belonged to a value of the former selection. It has to go before ShowState, which
  // would show it again.
  fReason.clear();
  ShowPage();
  ShowState();
  fPanel.Show();
}

int32_t FormEditorWindow::HandleHit(DialogHit& hit) {
  const EventRecord* event = Context().event;
  const bool isKey = event && event->what == kKeyDown;
  if (hit.ended && isKey && hit.cancelled) {  // Escape leaves less than a form
    // Escape gives up the value being typed; the window itself stays, because the test below
    // doesn't let a key end the dialog.
    fReason = fPanel.LeaveValue();
    ShowState();
  }
  // The dialog ends only by something other than a key, with no press held and after MayClose,
  // which saves. Because of the order of the tests, MayClose with its questions runs only when the
  // window is really about to close.
  if (fPanel.IsPressHeld() || (hit.ended && (isKey || !MayClose()))) hit.ended = false;
  // The choice isn't carried out now, so the menus are set back to what holds.
  if (fPanel.IsPressHeld()) return ShowMenus(), 0;
  if (hit.ended || !Area()) return 0;
  // A hit anywhere else in the dialog ends the text on the page before it takes effect.
  if (!IsHitObject(kArea)) Area()->EndTyping();
  if (const int16_t tool = fTools.ToolOf(hit.object)) {
    Area()->SetTool(tool);
    ShowTool();
  }
  fPages.TakeHit(hit.object);
  if (IsHitObject(kTest)) Test();
  if (IsHitObject(kMethod)) OpenSelectedMethods(fEditor);
  if (IsHitObject(kZoom)) {
    const int32_t choice = GetDialogNumVariable(Context(), kZoom);
    // Checked because the choice becomes an index: 1 is the first zoom, and 0 would reach in front
    // of the array.
    if (choice >= 1 && choice <= static_cast<int32_t>(std::size(VCanvas::kZooms)))
      Area()->SetZoom(VCanvas::kZooms[choice - 1]);
  }
  if (IsHitObject(kMarks)) {
    EditorDisplay display = Area()->GetDisplay();
    // Only the marks change, in a copy of the area's display, so the other settings stay.
    display.marks = MarksOfChoice(GetDialogNumVariable(Context(), kMarks));
    Area()->SetDisplay(display);
  }
  if (IsHitObject(kArrange)) {
    Arrange(GetDialogNumVariable(Context(), kArrange));
    ShowMenus();
  }
  if (IsHitObject(kTakeLock)) {
    TakeLock();
    if (fLock->IsHeldByOther()) ShowAlreadyEditedAlert(kFormType, id);
    ShowState();
  }
  return 0;
}

// In the order of the menu, whose first item is its title.
void FormEditorWindow::Arrange(int32_t choice) {
  // Choice 2 is kAlignLeftCommand and 18, the last of the 17 commands, is kDeletePageCommand. The
  // title, 1, does nothing. A new item in the menu needs its command at the same position here.
  constexpr int32_t kCommands[] = {kAlignLeftCommand,          kAlignCentresCommand,
                                   kAlignRightCommand,         kAlignTopCommand,
                                   kAlignMiddlesCommand,       kAlignBottomCommand,
                                   kDistributeSidewaysCommand, kDistributeDownwardsCommand,
                                   kBringToFrontCommand,       kSendToBackCommand,
                                   kBringForwardCommand,       kSendBackwardCommand,
                                   kGroupObjectsCommand,       kUngroupObjectsCommand,
                                   kDuplicateObjectsCommand,   kNewPageCommand,
                                   kDeletePageCommand};
  constexpr int32_t kFirst = 2;
  if (choice >= kFirst && choice < kFirst + static_cast<int32_t>(std::size(kCommands)))
    DoCommand(kCommands[choice - kFirst]);
}

void FormEditorWindow::HandleDialogEvent(PView object, int32_t event) {
  // No value means that the event says nothing about a refusal; an empty text means that an
  // earlier one is settled. A reason already on show isn't drawn again.
  const std::optional<std::string> reason = fPanel.HandleEvent(object, event);
  if (!reason || *reason == fReason) return;
  fReason = *reason;
  ShowState();
}

// The user environment shows the form at once.
void FormEditorWindow::Test() {
  constexpr int16_t kListUsages[] = {2, 4};
  // The form is handed on by its table and position, so it has to be stored first. Save also
  // succeeds for an unchanged form that was deleted, hence the second test.
  if (!Save() || fIsGone) return;
  if (std::ranges::all_of(fEditor.GetForm().pages, &PageObjects::empty)) {
    fReason = TextOf(kFormIsEmptyText);
    return ShowState();
  }
  const int16_t usage = fEditor.GetEntry().usage;
  // Usages 2 and 4 open as lists; others, such as 1, open for entry.
  const bool isForEntry = std::ranges::find(kListUsages, usage) == std::end(kListUsages);
  TryUserForm(fEditor.GetTable()->number, FindFormPosition(fEditor.GetTable(), id), isForEntry);
}

template <class Visit>
void ForEachFormWindow(const Visit& visit) {
  ForEachDocument([&](DesignDocument& document) {
    // Documents of other kinds are passed over. Visit may be a lambda or a member function, which
    // is why it goes through invoke.
    if (auto* window = dynamic_cast<FormEditorWindow*>(&document)) std::invoke(visit, *window);
    return false;
  });
}

DesignDocument* OpenFormEditor(int16_t form, const DesignOwner& owner) {
  // Number 0 asks for a new form. It is created in the table straight away, since the editor works
  // on stored forms; without a table it stays 0 and nothing opens.
  if (form == 0 && owner.table) form = CreateEmptyForm(owner.table);
  if (form == 0) return nullptr;
  const TableDefinition table = owner.table ? owner.table : FindTableOfForm(form);
  ReadForm read = ReadDesignedForm(table, form);
  if (read.isMissing) return nullptr;
  // Owned here until the dialog is open, so that a failure to open it also frees the editor and
  // its lock.
  auto window = std::make_unique<FormEditorWindow>(table, form, std::move(read));
  if (!window->OpenModeless()) return nullptr;
  window->ShowTitle();
  SetWindowDesignKind(window->GetWindow(), "FORM"_4);
  for (const ResType styles : {kStylesType, "Styl"_4})
    RegisterResourceListener(styles, [](uint32_t, int16_t, int16_t) {
      ForEachFormWindow(&FormEditorWindow::ShowNewStyles);
    });
  RegisterResourceListener(kCodeType, [](uint32_t, int16_t method, int16_t change) {
    // Only methods that were written are noted, not other changes to them.
    if (change == kResourceWritten)
      ForEachFormWindow([=](FormEditorWindow& open) { open.NoteWritten(method); });
  });
  SelectWindowEntry(window->GetWindow());
  return window.release();  // deletes itself
}

}  // namespace

LayoutEditor* FindFormEditor(int16_t form) {
  DesignDocument* document = FindDocument(kFormType, form);
  // The cast relies on documents of this type being made by OpenFormEditor. The result is a part
  // of the window and is gone when that closes.
  return document ? &static_cast<FormEditorWindow*>(document)->GetEditor() : nullptr;
}

void InstallFormEditor() {
  RegisterEditor(kFormType, OpenFormEditor);
  RegisterDesignDrags(MakeToolDrag);
  RegisterMoreProperties();
  InstallFormPreferences();
  InstallUserFormEditor();
  InstallUnsavedForms();
  // Each open form follows the list of forms, but the menus, the zoom and the layers show just
  // one, so they are taken from the window in front.
  AtDesignIdle([] {
    ForEachFormWindow(&FormEditorWindow::FollowList);
    if (auto* window = dynamic_cast<FormEditorWindow*>(FrontDocument())) {
      window->FillMenus();
      window->ShowZoom();
      FollowLayers(window->GetEditor());
    }
  });
}

}  // namespace zv
