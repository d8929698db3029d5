// The commands of menus and of the tool bar, each with what it does and when it is possible.
#include <algorithm>

#include "data/structure/method_list.h"
#include "design/common/design_commands.h"
#include "design/common/stored_methods.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/editor_menu.h"
#include "design/methodeditor/find_dialogs.h"
#include "design/methodeditor/macro_list.h"
#include "design/methodeditor/method_editor.h"
#include "design/methodeditor/method_files.h"
#include "design/methodeditor/method_printing.h"
#include "design/methodeditor/method_properties.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/tokens/method_styles.h"
#include "platform/ui/sound.h"
#include "resources/design/method_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Turns the bool that the search and edit helpers return into a sound, so a command that found or
// changed nothing still answers the user.
void BeepUnless(bool done) {
  if (!done) SysBeep(1);
}

CommandState::Mark MarkOf(bool isOn) {
  return isOn ? CommandState::kMarked : CommandState::kUnmarked;
}
template <BracketMatch match>
CommandState::Mark MarkOfMatch() {
  return MarkOf(GetBracketMatch() == match);
}

}  // namespace

// Goes through the project's methods in their order and returns the codeId of the first one whose
// name matches. 0 means that none did, so a caller has to test for it.
int16_t FindMethodCalled(PView name) {
  for (const MethodRecord& method : ProjectMethods())
    if (AreTextsEqual(PView(method.name), name)) return method.codeId;
  return 0;
}

// One row of the table below. A row leaves out isPossible when the command can run at any time,
// and mark when its item carries no mark. The mark function gets no editor, so it can show only
// what all editors share, such as the settings or the kind of bracket match.
struct MethodEditor::Command {
  int32_t command;
  void (*run)(MethodEditor&);
  bool (*isPossible)(MethodEditor&) = [](MethodEditor&) { return true; };
  CommandState::Mark (*mark)() = [] { return CommandState::kUnmarked; };
};

// Rows are found by number and the first match wins, so a number may stand here only once; the
// order is otherwise free. The lambdas capture nothing, which lets them convert to the plain
// function pointers of Command. A condition is asked twice: for the state of the menu item and
// again right before the command runs.
const MethodEditor::Command MethodEditor::kCommands[] = {
    // File
    {kCloseCommand, [](MethodEditor& e) { std::ignore = e.Close(true); }},
    {kSaveCommand, [](MethodEditor& e) { std::ignore = e.Save(); },
     [](MethodEditor& e) { return e.IsChanged(); }},
    {kRevertCommand, [](MethodEditor& e) { e.Revert(); },
     [](MethodEditor& e) { return e.IsChanged(); }},
    {kPageSetupDesignCommand, [](MethodEditor& e) { e.PageSetup(); }},
    {kPrintDesignCommand, [](MethodEditor& e) { e.Print(); }},

    // Find
    {kFindCommand, [](MethodEditor& e) { e.Find(); }},
    {kFindNextCommand,
     [](MethodEditor& e) { e.FindAgain(IsShiftKeyDown() ? CaretWay::kBack : CaretWay::kForward); },
     [](MethodEditor&) { return !gFindState.find.empty(); }},
    {kFindPreviousCommand, [](MethodEditor& e) { e.FindAgain(CaretWay::kBack); },
     [](MethodEditor&) { return !gFindState.find.empty(); }},
    {kFindSelectionCommand,
     [](MethodEditor& e) {
       BeepUnless(
           FindSelection(e.fMethod, IsShiftKeyDown() ? CaretWay::kBack : CaretWay::kForward));
       e.ShowSearches();
     },
     [](MethodEditor& e) { return !e.Proposal().empty(); }},
    {kReplaceCommand, [](MethodEditor& e) { e.Replace(); },
     [](MethodEditor& e) { return e.fMethod.isEditable; }},
    {kReplaceNextCommand,
     [](MethodEditor& e) { BeepUnless(ReplaceNext(e.fMethod, CaretWay::kForward)); },
     [](MethodEditor& e) { return e.fMethod.isEditable && gFindState.canReplaceAgain; }},
    {kReplacePreviousCommand,
     [](MethodEditor& e) { BeepUnless(ReplaceNext(e.fMethod, CaretWay::kBack)); },
     [](MethodEditor& e) { return e.fMethod.isEditable && gFindState.canReplaceAgain; }},

    // Method
    {kLineNumbersCommand, [](MethodEditor& e) { e.SwitchLineNumbers(); },
     [](MethodEditor&) { return true; },
     [] { return MarkOf(GetMethodEditorSettings().showsLineNumbers); }},
    {kGoToLineCommand, [](MethodEditor& e) { e.GoToLine(); }},
    {kCollapseAllCommand, [](MethodEditor& e) { e.fMethod.FoldAll(true); },
     [](MethodEditor&) { return GetMethodEditorSettings().foldsBlocks; }},
    {kExpandAllCommand, [](MethodEditor& e) { e.fMethod.FoldAll(false); },
     [](MethodEditor&) { return GetMethodEditorSettings().foldsBlocks; }},
    {kSelectEnclosingCommand, [](MethodEditor& e) { e.SelectEnclosing(); }},
    {kCommentCommand, [](MethodEditor& e) { BeepUnless(ToggleComment(e.fMethod)); },
     [](MethodEditor& e) { return e.fMethod.isEditable; }},
    {kSwapAssignmentCommand, [](MethodEditor& e) { BeepUnless(SwapAssignments(e.fMethod)); },
     [](MethodEditor& e) { return e.fMethod.isEditable; }},
    {kIgnoreBracketsCommand, [](MethodEditor&) { SetBracketMatch(BracketMatch::kOff); },
     [](MethodEditor&) { return true; }, MarkOfMatch<BracketMatch::kOff>},
    {kShowMatchingBracketCommand, [](MethodEditor&) { SetBracketMatch(BracketMatch::kOpening); },
     [](MethodEditor&) { return true; }, MarkOfMatch<BracketMatch::kOpening>},
    {kShowInBracketsCommand, [](MethodEditor&) { SetBracketMatch(BracketMatch::kWholeRange); },
     [](MethodEditor&) { return true; }, MarkOfMatch<BracketMatch::kWholeRange>},
    {kKeepListsCommand, [](MethodEditor& e) { e.fLists.KeepLayout(); }},
    {kImportMethodCommand, [](MethodEditor& e) { ImportMethod(e.fMethod); },
     [](MethodEditor& e) { return e.fMethod.isEditable; }},
    {kExportMethodCommand, [](MethodEditor& e) { ExportMethod(e.fMethod, e.Name()); }},
    {kMethodPropertiesCommand,
     [](MethodEditor& e) {
       // A false answer leaves the title and the owner as they are; otherwise both are brought
       // into line with the record, which the dialog may have changed.
       if (!OpenMethodProperties(e.id)) return;
       e.ShowTitle();
       e.FollowOwner();
     },
     [](MethodEditor& e) { return FindMethodRecord(e.id).has_value(); }},
    {kOpenMethodCommand, [](MethodEditor& e) { e.OpenCalled(); },
     [](MethodEditor& e) { return !e.CalledName().empty(); }},
};

// Macros and copied texts have the numbers of their items.
std::optional<CommandState> MethodEditor::GetCommandState(int32_t command) {
  // An empty result means that the command is not answered here. The order matters: commands for
  // the search field are left alone first, then the text in the area gets its Edit commands, and
  // the table comes last.
  if (IsForSearchField(command)) return {};
  if (Area())
    if (const auto state = GetEditCommandState(Area()->GetEditor(), command)) return state;
  const int16_t menu = MenuOfCommand(command);
  // The items of these two menus are made at run time and have no rows in the table. They share
  // one condition, that the method can be changed.
  if (menu == MenuOfCommand(kFirstMacroCommand) || menu == MenuOfCommand(kFirstCopiedTextCommand))
    return CommandState{fMethod.isEditable};
  const auto* known = std::ranges::find(kCommands, command, &Command::command);
  if (known == std::end(kCommands)) return {};
  return CommandState{.isPossible = known->isPossible(*this), .mark = known->mark()};
}

// Returns true when the command belongs here, even if it is not possible at the moment, and false
// when somebody else may take it. The steps follow the order of GetCommandState, so that the state
// shown and the action come from the same place.
bool MethodEditor::DoCommand(int32_t command) {
  // The lists of names in all panes close before anything else, since a command may change the
  // text or the caret they were opened for.
  if (Area()) Area()->GetPanes().ForEachEditor([](ME_EditorView& e) { e.CloseNames(); });
  if (IsForSearchField(command)) return false;
  if (Area() && DoEditCommand(Area()->GetEditor(), command)) return true;
  if (MenuOfCommand(command) == MenuOfCommand(kFirstMacroCommand)) {
    InsertMacro(fMethod.GetSelection(), MacroOfMenuItem(ItemOfCommand(command)));
    return true;
  }
  if (MenuOfCommand(command) == MenuOfCommand(kFirstCopiedTextCommand)) {
    InsertCopiedText(ItemOfCommand(command));
    return true;
  }
  const auto* known = std::ranges::find(kCommands, command, &Command::command);
  if (known == std::end(kCommands)) return false;
  // The state may be older than the call, or a key may have led here without a menu, so the
  // condition is tested again.
  if (known->isPossible(*this)) known->run(*this);
  return true;
}

// Packs menu and item into one command number and sends it the way of all design commands.
void MethodEditor::DoCommand(int16_t menu, int16_t item, uint16_t) {
  DesignMenuCommand(MenuCommand(menu, item));
}

// --- Searching ---

// What is selected in one line.
std::string MethodEditor::Proposal() const {
  // A search text cannot span lines here: a selection of "a\rb" gives an empty proposal, "abc"
  // gives itself. Find Selection is possible only when this is not empty.
  const std::string text = fMethod.GetSelectedText();
  return text.find('\r') == text.npos ? text : std::string();
}

void MethodEditor::FindAgain(CaretWay way) { BeepUnless(FindNext(fMethod, way)); }

void MethodEditor::Find() {
  // The dialog leaves its result in gFindState, from which the way is read below. ShowSearches
  // runs for every answer, also when the user searches for nothing.
  const FindAnswer answer = AskWhatToFind(Proposal());
  ShowSearches();
  if (answer == FindAnswer::kFind) FindAgain(gFindState.way);
}

void MethodEditor::Replace() {
  const FindAnswer answer = AskWhatToReplace(Proposal());
  ShowSearches();
  if (answer == FindAnswer::kFind) BeepUnless(ReplaceNext(fMethod, gFindState.way));
  // Three outcomes share this method: kFind replaces the next match, kReplaceAll goes on below,
  // and any other answer ends here.
  if (answer != FindAnswer::kReplaceAll) return;
  const int32_t count = ReplaceAll(fMethod, gFindState.Pattern(), gFindState.replace);
  BeepUnless(count > 0);
  // The method is checked only when something was replaced; with a count of 0 the text is the same
  // and the beep is enough.
  if (count > 0) CheckMethod();
}

void MethodEditor::GoToLine() {
  PStr<255> answer;
  if (!AskText(GetIndexedString(kLinePromptText), answer, GetWindow())) return;
  // The user counts lines from 1, SelectLine from 0. In a method of 40 lines, 12 selects index 11,
  // 0 is raised to 1 and selects index 0, and 99 is lowered to 40 and selects index 39.
  fMethod.SelectLine(std::clamp(PStringToLong(answer), 1, fMethod.CountLines()) - 1);
}

// With Shift back to what was selected before.
void MethodEditor::SelectEnclosing() {
  // fEnclosed is a stack of earlier selections and fEnclosing is what the last call left selected.
  // From a caret c, two calls select A and then B and stack c, A; with Shift, A comes back and
  // then c. If the selection is no longer fEnclosing, the user has moved on and the stack is
  // dropped.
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
  // Read back from the document rather than taken from the range, so that the comparison in the
  // next call is with what is really selected.
  fEnclosing = fMethod.GetWholeSelection();
}

void MethodEditor::SwitchLineNumbers() {
  // Works on a copy and hands it over whole; the mark of the menu item reads the same settings and
  // so follows.
  MethodEditorSettings settings = GetMethodEditorSettings();
  settings.showsLineNumbers = !settings.showsLineNumbers;
  SaveMethodTextStyles(settings);
}

// --- Paper ---

void MethodEditor::PageSetup() {
  // The session is made at first need and kept by the editor, so Print uses the one that was set
  // up here.
  if (!fPrinting) fPrinting = std::make_unique<VPrintSession>();
  fPrinting->PageSetupDialog();
}

void MethodEditor::Print() {
  if (!fPrinting) fPrinting = std::make_unique<VPrintSession>();
  fMethod.LeaveLine();
  PrintMethod(fMethod, NameOnPaper(), *fPrinting);
}

// --- Running ---

// In the user environment, from what is stored. One that is busy would run it when nobody expects
// that any more.
void MethodEditor::Run() {
  constexpr uint32_t kMessages[] = {"EXND"_4, "EXEN"_4, "EXEM"_4, "EXDN"_4};
  constexpr int32_t kPatience = 60;  // ticks
  // The other process works from the stored method, so nothing is sent if saving fails. The list
  // of methods is read only afterwards.
  if (!Save()) return;
  const std::span<const MethodRecord> methods = ProjectMethods();
  const auto found = std::ranges::find_if(
      methods, [this](const MethodRecord& method) { return method.codeId == id; });
  if (found == methods.end()) return;
  const int32_t way = GetDialogNumVariable(Context(), "me_tb_run");
  // The variable counts from 1. A value of 3 takes index 2, "EXEM"; 0 is raised to 1 and takes
  // "EXND", and anything above 4 takes "EXDN".
  const uint32_t message = kMessages[std::clamp(way, 1, 4) - 1];
  // The message carries the position in the list counted from 1, not the codeId: the third method
  // is sent as 3.
  PostProcessMessage(kApplicationProcessNumber, message,
                     static_cast<uint16_t>(found - methods.begin() + 1));
  // The message counts as taken once it has left the queue of the application process. The wait
  // yields, so that process gets its turn, and lasts at most 60 ticks, about a second.
  const auto isTaken = [message] { return !HasProcessMessage(message, kApplicationProcessNumber); };
  if (WaitYielding(isTaken, kPatience)) return;
  WithdrawProcessMessage(message);
  ShowMessage(TextOf(kUserIsBusyText));
}

}  // namespace zv
