/*
 * Joins the Edit commands of a method's text to the menus. State and execution both rest on the
 * bits of GetEditState, so a command that shows as impossible does nothing when it is called. The
 * context menu is loaded for each use, its two changing submenus are filled, and then it is shown.
 */
#include "design/methodeditor/editor_menu.h"

#include "design/common/design_commands.h"
#include "design/methodeditor/macro_list.h"
#include "design/methodeditor/shared_texts.h"

namespace zv {
namespace {

constexpr int16_t kContextMenu = 1312;

}  // namespace

std::optional<CommandState> GetEditCommandState(ME_EditorView& view, int32_t command) {
  const EditCommand edit = EditCommandOf(command);
  if (edit == 0) return {};
  const UndoSteps& steps = view.Document().Steps();
  CommandState state = edit == kEditUndo   ? GetUndoState(steps)
                       : edit == kEditRedo ? GetRedoState(steps)
                                           : CommandState();
  state.isPossible = (view.GetEditState() & EditBit(edit)) != 0;
  return state;
}

// True means that it is an Edit command, whether or not it could run, so the caller looks no
// further.
bool DoEditCommand(ME_EditorView& view, int32_t command) {
  const EditCommand edit = EditCommandOf(command);
  if (edit != 0 && (view.GetEditState() & EditBit(edit))) view.HandleMessage(&view, edit, 0);
  return edit != 0;
}

void FillCopiedTextsMenu(MenuRef menu) {
  while (CountMenuItems(menu) > 0) DeleteMenuItem(menu, 1);
  // The order gives the item numbers by which a copied text is later inserted.
  for (const KeptText& kept : ListKeptTexts()) AppendMenuItemText(menu, PStr<255>(kept.title));
}

void PopUpEditorMenu(CommandTarget& window, Point place) {
  const OwnedMenu menu = LoadCommandMenu(kContextMenu);
  if (!menu) return;
  if (const MenuRef copied = FindSubmenu(menu.get(), MenuOfCommand(kFirstCopiedTextCommand)))
    FillCopiedTextsMenu(copied);
  if (const MenuRef macros = FindSubmenu(menu.get(), MenuOfCommand(kFirstMacroCommand)))
    FillMacroMenu(macros);
  PopUpCommandMenu(menu.get(), place, window);
}

}  // namespace zv
