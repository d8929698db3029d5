/*
 * Brings a design command from a menu, a message or another part of the program to whoever can do
 * it now: a palette being typed in, the document in front, the dialog in front or a registered
 * function. GetCommandState settles how the item looks and DesignMenuCommand does the work, both
 * asking in nearly the same order. A change to one usually needs the same change in the other, or
 * an item is enabled for something that doesn't happen.
 */
#include "design/common/design_commands.h"

#include <algorithm>
#include <vector>

#include "design/common/design_change.h"
#include "design/common/design_document.h"
#include "design/common/edited_area.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/window_table.h"
#include "shell/application_menus.h"
#include "shell/common_commands.h"
#include "shell/dialogs.h"
#include "shell/menu_bar.h"
#include "shell/windows_menu.h"

namespace zv {
namespace {

std::vector<DesignCommand> gCommands;
int32_t gPendingCommand = 0;

// The pointer leads into gCommands, so it holds only until the next registration, which may move
// the entries.
DesignCommand* FindCommand(int32_t command) {
  const auto found = std::ranges::find(gCommands, command, &DesignCommand::command);
  return found == gCommands.end() ? nullptr : &*found;
}

// What is being typed can be edited, too.
bool IsForText(int32_t command, DialogContext* dialog) {
  // Takes the numbers from undo to select all as one run: a command numbered in between would
  // count as editing, too.
  const bool isEditing = command >= kUndoDesignCommand && command <= kSelectAllDesignCommand;
  return isEditing && dialog && dialog->form &&
         (!dialog->form->GetEditedVariable().IsEmpty() ||
          dialog->form->GetWindow() == gEditedAreaWindow);
}

// Palettes and the tool bar are never in front, and have the keys while they are typed in.
bool IsForPalette(int32_t command) {
  const WindowRef typed = GetFrontProcessWindow();
  if (EditCommandOf(command) == 0 || !typed || !IsFloatingKindWindow(typed)) return false;
  DialogContext* palette = FindDialogContextOfWindow(typed);
  // A floating window without a dialog context still claims the editing command, so that it
  // doesn't reach the document behind.
  return !palette || IsForText(command, palette);
}

// The tool bar is another process's, to which each dialog passes such commands on.
void EditInPalette(int32_t command) {
  const WindowRef typed = GetFrontProcessWindow();
  const bool isOwn = GetProcessOfWindow(typed) == gProcesses.Current();
  // For a window of another process the dialog in front stands in; without one nothing happens.
  if (DialogContext* dialog = isOwn ? FindDialogContextOfWindow(typed) : FrontDialog())
    DialogExecuteMenuCommand(*dialog, command);
}

// Commands that nobody has registered are hidden unless the document in front has them; those of
// other documents can't be chosen.
class DesignCommands final : public CommandTarget {
 public:
  explicit DesignCommands(DialogContext* dialog) : fDialog(dialog) {}

  std::optional<CommandState> GetCommandState(int32_t command) override {
    if (IsForPalette(command)) return CommandState{};
    if (DesignDocument* document = FrontDocument())
      if (const auto state = document->GetCommandState(command)) return state;
    // The dialog has looked after what can be done in its focus.
    if (IsForText(command, fDialog)) return CommandState{.isOthers = true};
    if (command == kUndoDesignCommand) return GetUndoState(gDesignHistory);
    if (command == kRedoDesignCommand) return GetRedoState(gDesignHistory);
    const DesignCommand* known = FindCommand(command);
    if (!known) return {};
    // A command registered without a function keeps its item, but can't be chosen here. The
    // function is tested first, so isPossible isn't even asked then.
    return CommandState{
        .isPossible = known->run && known->isPossible(),
        .mark = command == kStayInDesignCommand ? CommandState::kMarked : CommandState::kUnmarked};
  }
  bool DoCommand(int32_t command) override {
    DesignMenuCommand(command);
    return true;
  }

 private:
  DialogContext* const fDialog;  // in front; null: none
};

}  // namespace

// The position in kEditDesignCommands is added to kEditUndo: kCutDesignCommand stands at index 2
// and gives kEditUndo + 2. An entry moved in that list without EditCommand would therefore cut
// where it should copy.
EditCommand EditCommandOf(int32_t command) {
  const auto found = std::ranges::find(kEditDesignCommands, command);
  return found == std::end(kEditDesignCommands)
             ? EditCommand{}
             : static_cast<EditCommand>(kEditUndo + (found - std::begin(kEditDesignCommands)));
}

// Keeps one entry per command number. Of two with a function the later wins, while one without a
// function never displaces one that has it, so those two may register in either order.
void RegisterDesignCommand(const DesignCommand& command) {
  DesignCommand* known = FindCommand(command.command);
  if (!known)
    gCommands.push_back(command);
  else if (command.run || !known->run)  // what a document leaves, somebody else may do
    *known = command;
}

bool IsDesignCommandServed(int32_t command) { return FindCommand(command) != nullptr; }

void DesignMenuCommand(int32_t command) {
  // Stands before the first return, so that it happens for command 0 as well.
  ProcHiliteMenu(0);
  if (command == 0 || HandleStandardMenuCommand(command)) return;
  if (IsForPalette(command)) return EditInPalette(command);
  if (DesignDocument* document = FrontDocument(); document && document->DoCommand(command)) return;
  const DesignCommand* known = FindCommand(command);
  DialogContext* dialog = FrontDialog();
  // The dialog gets what concerns its text and what has no registered function; any other command
  // passes it by.
  if (dialog && (IsForText(command, dialog) || !known || !known->run)) {
    // isPossible is asked again below because messages get here without a menu item that could be
    // disabled.
    DialogExecuteMenuCommand(*dialog, command);
  } else if (known && known->run && known->isPossible()) {
    known->run();
  }
}

bool DoDesignMessage(uint32_t message) {
  const auto found = std::ranges::find(gCommands, message, &DesignCommand::message);
  // 0 is the message of all commands that have none; without this test it would find the first of
  // them.
  if (message == 0 || found == gCommands.end()) return false;
  DesignMenuCommand(found->command);
  return true;
}

int32_t& PendingDesignCommand() { return gPendingCommand; }

void UpdateDesignMenus() {
  NameUndoItems();
  DialogContext* dialog = FrontDialog();
  // Has to come before UpdateApplicationMenus: for commands of edited text GetCommandState answers
  // isOthers and relies on what the dialog has set here.
  if (dialog) UpdateDialogMenus(*dialog);
  DesignCommands commands(dialog);
  UpdateApplicationMenus(commands);
  // Comes after UpdateApplicationMenus, so that these two end up enabled whatever was settled
  // there.
  for (const int32_t command : {kQuitDesignCommand, kPreferencesDesignCommand})
    EnableMenuItemByCommand(command, true);
  UpdateWindowsMenu();
}

DialogContext* FrontDialog() { return FindDialogContextOfWindow(GetFrontProcessDocumentWindow()); }

}  // namespace zv
