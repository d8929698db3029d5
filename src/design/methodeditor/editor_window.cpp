#include "design/methodeditor/editor_window.h"

#include <memory>
#include <string>
#include <utility>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "design/common/code_owners.h"
#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/stored_methods.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/editor_area.h"
#include "design/methodeditor/editor_menu.h"
#include "design/methodeditor/find_dialogs.h"
#include "design/methodeditor/method_files.h"
#include "design/methodeditor/method_properties.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/tokens/method_styles.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_windows.h"
#include "shell/design_windows.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr ResType kCodeType = "CCZv"_4;
constexpr char kArea[] = "editor", kMessage[] = "vError", kRun[] = "me_tb_1",
               kTakeLock[] = "me_lock";

enum EditorText : int16_t {  // 'STR#' 189
  kReadOnlyText = 1,
  kIsGoneText = 2,
  kTooLongText = 3,
};
void BeepUnless(bool done) {
  if (!done) SysBeep(1);
}
std::string TextOf(EditorText text) { return std::string(GetIndexedString(189, text).View()); }

PStr<31> NameOf(int16_t code) {
  const std::optional<MethodRecord> method = FindMethodRecord(code);
  return method ? method->name : PStr<31>();
}

CommandState StateOf(BracketMatch match) {
  return {.mark = GetBracketMatch() == match ? CommandState::kMarked : CommandState::kUnmarked};
}

// Of the database, though a dialog asks.
LoadedMethod ReadMethod(int16_t code) {
  const StProcessVariables database;
  return LoadMethodCode(code);
}

// Of the project, by the name that is selected; 0: there is none.
int16_t FindMethod(PView name) {
  for (const MethodRecord& method : ProjectMethods())
    if (AreTextsEqual(PView(method.name), name)) return method.codeId;
  return 0;
}

class MethodEditor final : public ADialZv,
                           public DesignDocument,
                           private EditorHost,
                           private MethodView {
 public:
  MethodEditor(int16_t code, const DesignOwner& owner)
      : ADialZv("method_editor"),
        DesignDocument(kCodeType, code),
        fTitle(owner.title),
        fMethod(MakeFieldReference(owner.table, 0)) {
    SetWindowType(kZoomableDocument);
    fMethod.AddView(*this);
  }
  ~MethodEditor() override { EndDialogAreas(Context()); }

  // False: there is nothing that could be shown, which the user knows.
  bool Load();
  void ShowTitle();

  // --- The document ---

  WindowRef GetWindow() override { return Context().form ? Context().form->GetWindow() : nullptr; }
  bool IsChanged() override { return fMethod.isEditable && fMethod.IsChanged(); }
  bool Save() override;
  bool Close(bool saves) override;
  bool DoCommand(int32_t command) override;
  std::optional<CommandState> GetCommandState(int32_t command) override;
  PStr<255> GetSelectedText() override { return PStr<255>(fMethod.GetSelectedText()); }
  void Reveal(const ObjectPlace& place) override;
  std::string GetUnsavedText() override;
  void StoredObjectChanged(ResourceChange change) override;

  // --- The dialog ---

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new ME_PlugIn(place, fMethod, this, this);
  }

 private:
  static constexpr int16_t kZoomableDocument = 8;

  void InitObjects() override { ShowState(); }
  int32_t HandleHit(DialogHit& hit) override;
  void DoCommand(int16_t menu, int16_t item, uint16_t) override {
    DesignMenuCommand(MenuCommand(menu, item));
  }

  CommandTarget* Commands() override { return this; }
  void CheckMethod() override {
    const LineFault fault = fMethod.CheckStructure();
    ShowMessage(fault ? fault.Text() : std::string());
  }
  void OpenMethodCalled(PView name) override;

  void TextChanged(int32_t, int32_t, bool) override {}
  void SelectionChanged() override;

  ME_PlugIn* Area() { return static_cast<ME_PlugIn*>(GetArea(kArea)); }
  void TakeLock();
  void ShowState();
  void ShowMessage(const std::string& text);
  std::string FaultOf(int32_t line) const;
  void Run();
  void Revert();
  void SwitchLineNumbers();
  void GoToLine();
  void SelectEnclosing();
  void Replace();
  std::string Proposal() const;

  const PStr<255> fTitle;  // empty: it follows the name
  std::unique_ptr<EditLock> fLock;
  StoredCode fStored;  // all but the lines
  ME_Document fMethod;
  std::string fShownMessage;
  std::optional<int32_t> fTypedLine;  // that the user is in
  bool fIsSaving = false;
  std::vector<ME_Selection> fEnclosed;  // by the selection, one by the other
  ME_Selection fEnclosing;              // the last of them
};

// --- What is stored ---

void MethodEditor::TakeLock() {
  const StPseudoResFile structure(StructurePseudoResFile());
  fLock = std::make_unique<EditLock>(kCodeType, id);
  fMethod.isEditable = fLock->IsHeld();
}

bool MethodEditor::Load() {
  TakeLock();
  const LoadedMethod loaded = ReadMethod(id);
  if (!loaded.code) {
    constexpr int16_t kCantBeRead = 15;
    ShowErrorText(kCantBeRead, loaded.error);
    return false;
  }
  fStored.editorWindow = loaded.code->editorWindow;
  fStored.isFlowchart = loaded.code->isFlowchart;
  fMethod.isEditable = fMethod.isEditable && !fStored.isFlowchart;
  fMethod.SetCode(*loaded.code);
  return true;
}

bool MethodEditor::Save() {
  if (!IsChanged()) return true;
  std::optional<std::vector<OwnedHandle>> lines = fMethod.GetCode();
  std::string bytes;
  if (lines) fStored.lines = std::move(*lines);
  const bool isPacked = lines && PackMethodCode(fStored, bytes);
  fStored.lines.clear();
  if (!isPacked) {
    Alert(TextOf(kTooLongText));
    return false;
  }
  DesignChange change("", nullptr);
  fIsSaving = true;
  const bool isStored = change.Finish(change.Write(kCodeType, id, bytes));
  fIsSaving = false;
  if (isStored) fMethod.MarkSaved();
  return isStored;
}

bool MethodEditor::Close(bool saves) {
  if (saves && !Save()) return false;
  if (Context().eventNesting > 0)
    Context().form->SetEnded(true, true);
  else
    delete this;
  return true;
}

void MethodEditor::StoredObjectChanged(ResourceChange) {
  if (fIsSaving || IsChanged()) return;
  const LoadedMethod loaded = ReadMethod(id);
  if (!loaded.code) return ShowMessage(TextOf(kIsGoneText));
  const ME_Selection selection = fMethod.GetWholeSelection();
  fMethod.SetCode(*loaded.code);
  fMethod.Select(selection);
}

std::string MethodEditor::GetUnsavedText() {
  return IsChanged() ? fMethod.GetText(fMethod.All()) + "\r" : std::string();
}

// --- What the user sees ---

void MethodEditor::ShowState() {
  if (!fMethod.isEditable)
    ShowMessage(TextOf(kReadOnlyText) + std::string(GetNameOfEditor(kCodeType, id).View()));
  ShowObject(kTakeLock, ObjectsBy::kName, !fMethod.isEditable && !fStored.isFlowchart);
  EnableObject(kRun, FindMethodRecord(id).has_value());
}

void MethodEditor::ShowMessage(const std::string& text) {
  if (std::exchange(fShownMessage, text) == text) return;
  BeginDialogUpdate(Context());
  SetDialogTextVariable(Context(), kMessage, PStr<255>(text));
  EndDialogUpdate(Context());
}

// The syntax of a command while somebody writes its arguments; then what the line lacks. A line
// that is being typed is never called wrong.
void MethodEditor::SelectionChanged() {
  const std::optional<int32_t> left = std::exchange(fTypedLine, fMethod.GetTypedLine());
  if (!fMethod.isEditable) return;
  std::string message;
  if (fTypedLine) {
    CParser parser;
    parser.Lex(fMethod.Home(), fMethod.TextOf(*fTypedLine));
    message = CCurrentCommand::Locate(parser, fMethod.GetCaret().column);
  }
  if (message.empty() && left && left != fTypedLine) message = FaultOf(*left);
  ShowMessage(message);
}

std::string MethodEditor::FaultOf(int32_t line) const {
  if (line >= fMethod.CountLines()) return {};
  const std::string& code = fMethod.Line(line).content->code;
  const OwnedHandle tokens(NewHandleOf(code.data(), code.size()));
  const LineFault fault =
      tokens && !code.empty() ? CCurrentCommand::Locate(tokens.get()) : LineFault();
  return fault ? fault.Text() : std::string();
}

void MethodEditor::Reveal(const ObjectPlace& place) {
  if (place.line > 0) fMethod.SelectLine(std::min(place.line, fMethod.CountLines()) - 1);
  const TextPlace from = fMethod.GetSelection().start;
  if (const auto found = FindText(fMethod, {.text = place.text.View()}, from))
    fMethod.Select(found->start, found->end);
  if (!place.error.IsEmpty()) ShowMessage(std::string(place.error.View()));
}

void MethodEditor::OpenMethodCalled(PView name) {
  const int16_t code = FindMethod(name);
  if (code == 0) return SysBeep(1);
  OpenDocument(kCodeType, code);
}

// --- What he does ---

int32_t MethodEditor::HandleHit(DialogHit& hit) {
  const EventRecord* event = Context().event;
  const bool isKey = event && (event->what == kKeyDown || event->what == kAutoKey);
  if (hit.ended && (isKey || !Save())) hit.ended = false;  // Escape gives up less than a method
  if (hit.ended) return 0;
  if (IsHitObject(kRun)) Run();
  if (IsHitObject(kTakeLock)) {
    TakeLock();
    if (!fMethod.isEditable) {
      ShowAlreadyEditedAlert(kCodeType, id);
    } else {
      StoredObjectChanged({});
      ShowMessage({});
    }
    ShowState();
  }
  return 0;
}

// In the user environment, from what is stored.
void MethodEditor::Run() {
  if (!Save()) return;
  int16_t position = 0;
  for (const MethodRecord& method : ProjectMethods()) {
    ++position;
    if (method.codeId == id) PostProcessMessage(kApplicationProcessNumber, "EXND"_4, position);
  }
}

bool MethodEditor::DoCommand(int32_t command) {
  if (Area() && DoEditCommand(Area()->GetEditor(), command)) return true;
  switch (command) {
    case kCloseCommand: std::ignore = Close(true); return true;
    case kSaveCommand: std::ignore = Save(); return true;
    case kRevertCommand: Revert(); return true;
    case kFindCommand:
      if (AskWhatToFind(Proposal()) == FindAnswer::kFind)
        BeepUnless(FindNext(fMethod, gFindState.way));
      return true;
    case kFindNextCommand: BeepUnless(FindNext(fMethod, CaretWay::kForward)); return true;
    case kFindPreviousCommand: BeepUnless(FindNext(fMethod, CaretWay::kBack)); return true;
    case kFindSelectionCommand: BeepUnless(FindSelection(fMethod, CaretWay::kForward)); return true;
    case kReplaceCommand: Replace(); return true;
    case kReplaceNextCommand: BeepUnless(ReplaceNext(fMethod, CaretWay::kForward)); return true;
    case kReplacePreviousCommand: BeepUnless(ReplaceNext(fMethod, CaretWay::kBack)); return true;
    case kLineNumbersCommand: SwitchLineNumbers(); return true;
    case kGoToLineCommand: GoToLine(); return true;
    case kCollapseAllCommand: fMethod.FoldAll(true); return true;
    case kExpandAllCommand: fMethod.FoldAll(false); return true;
    case kSelectEnclosingCommand: SelectEnclosing(); return true;
    case kCommentCommand: BeepUnless(ToggleComment(fMethod)); return true;
    case kSwapAssignmentCommand: BeepUnless(SwapAssignments(fMethod)); return true;
    case kImportMethodCommand: ImportMethod(fMethod); return true;
    case kExportMethodCommand: ExportMethod(fMethod, NameOf(id)); return true;
    case kIgnoreBracketsCommand: SetBracketMatch(BracketMatch::kOff); return true;
    case kShowMatchingBracketCommand: SetBracketMatch(BracketMatch::kOpening); return true;
    case kShowInBracketsCommand: SetBracketMatch(BracketMatch::kWholeRange); return true;
    case kOpenMethodCommand: OpenMethodCalled(PView(fMethod.GetSelectedText())); return true;
    case kMethodPropertiesCommand:
      if (OpenMethodProperties(id)) ShowTitle();
      return true;
    default: return false;
  }
}

// What is selected in one line.
std::string MethodEditor::Proposal() const {
  const std::string text = fMethod.GetSelectedText();
  return text.find('\r') == text.npos ? text : std::string();
}

void MethodEditor::Replace() {
  const FindAnswer answer = AskWhatToReplace(Proposal());
  if (answer == FindAnswer::kFind) BeepUnless(ReplaceNext(fMethod, gFindState.way));
  if (answer == FindAnswer::kReplaceAll)
    BeepUnless(ReplaceAll(fMethod, gFindState.Pattern(), gFindState.replace) > 0);
}

void MethodEditor::SwitchLineNumbers() {
  MethodEditorSettings settings = GetMethodEditorSettings();
  settings.showsLineNumbers = !settings.showsLineNumbers;
  SaveMethodTextStyles(settings);
  ForEachDocument([](DesignDocument& document) {
    if (auto* editor = dynamic_cast<MethodEditor*>(&document); editor && editor->Area())
      editor->Area()->GetEditor().SettingsChanged();
    return false;
  });
}

void MethodEditor::GoToLine() {
  constexpr int16_t kPrompts = 175, kLinePrompt = 1;
  PStr<255> answer;
  if (!AskText(GetIndexedString(kPrompts, kLinePrompt), answer, GetWindow())) return;
  fMethod.SelectLine(std::clamp(PStringToLong(answer), 1, fMethod.CountLines()) - 1);
}

// With Shift back to what was selected before.
void MethodEditor::SelectEnclosing() {
  const ME_Selection now = fMethod.GetWholeSelection();
  if (fEnclosed.empty() || now != fEnclosing) fEnclosed.clear();
  if (IsShiftKeyDown()) {
    if (fEnclosed.empty()) return SysBeep(1);
    fMethod.Select(fEnclosed.back());
    fEnclosed.pop_back();
  } else {
    const auto range = EnclosingRange(fMethod);
    if (!range) return SysBeep(1);
    fEnclosed.push_back(now);
    fMethod.Select(range->start, range->end);
  }
  fEnclosing = fMethod.GetWholeSelection();
}

void MethodEditor::Revert() {
  if (!ConfirmDialog(GetWindow())) return;
  if (const LoadedMethod loaded = ReadMethod(id); loaded.code) fMethod.SetCode(*loaded.code);
}

std::optional<CommandState> MethodEditor::GetCommandState(int32_t command) {
  if (Area())
    if (const auto state = GetEditCommandState(Area()->GetEditor(), command)) return state;
  switch (command) {
    case kCloseCommand: return CommandState{};
    case kSaveCommand:
    case kRevertCommand: return CommandState{IsChanged()};
    case kFindCommand: return CommandState{};
    case kFindNextCommand:
    case kFindPreviousCommand: return CommandState{!gFindState.find.empty()};
    case kFindSelectionCommand: return CommandState{!Proposal().empty()};
    case kReplaceCommand: return CommandState{fMethod.isEditable};
    case kReplaceNextCommand:
    case kReplacePreviousCommand:
      return CommandState{fMethod.isEditable && !gFindState.find.empty()};
    case kLineNumbersCommand:
      return CommandState{.mark = GetMethodEditorSettings().showsLineNumbers
                                      ? CommandState::kMarked
                                      : CommandState::kUnmarked};
    case kGoToLineCommand:
    case kCollapseAllCommand:
    case kExpandAllCommand:
    case kSelectEnclosingCommand: return CommandState{};
    case kExportMethodCommand: return CommandState{};
    case kImportMethodCommand:
    case kCommentCommand:
    case kSwapAssignmentCommand: return CommandState{fMethod.isEditable};
    case kIgnoreBracketsCommand: return StateOf(BracketMatch::kOff);
    case kShowMatchingBracketCommand: return StateOf(BracketMatch::kOpening);
    case kShowInBracketsCommand: return StateOf(BracketMatch::kWholeRange);
    case kOpenMethodCommand: return CommandState{FindMethod(fMethod.GetSelectedText()) != 0};
    case kMethodPropertiesCommand: return CommandState{FindMethodRecord(id).has_value()};
    default: return {};
  }
}

void MethodEditor::ShowTitle() {
  constexpr int16_t kWindowTitles = 36, kMethodTitle = 5;
  const CodeOwner* known = FindCodeOwner(id);
  const std::string title = std::string(GetIndexedString(kWindowTitles, kMethodTitle).View()) +
                            (known ? std::string(NameOfCode(*known).View()) : std::string());
  SetWTitle(GetWindow(), fTitle.IsEmpty() ? PStr<255>(title) : fTitle);
}

DesignDocument* OpenMethodEditor(int16_t code, const DesignOwner& owner) {
  auto window = std::make_unique<MethodEditor>(code, owner);
  if (!window->Load() || !window->OpenModeless()) return nullptr;
  window->ShowTitle();
  SetWindowDesignKind(window->GetWindow(), "PROC"_4);
  SelectWindowEntry(window->GetWindow());
  return window.release();  // deletes itself
}

}  // namespace

void InstallMethodEditor() {
  RegisterEditor(kCodeType, OpenMethodEditor);
  // The document in front does these. The menu of methods shows only with one of them.
  for (const int32_t command :
       {kFindCommand, kFindNextCommand, kFindPreviousCommand, kFindSelectionCommand,
        kReplaceCommand, kReplaceNextCommand, kReplacePreviousCommand})
    RegisterDesignCommand({command});
}

}  // namespace zv
