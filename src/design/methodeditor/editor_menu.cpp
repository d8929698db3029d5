#include "design/methodeditor/editor_menu.h"

#include <iterator>

#include "design/common/design_commands.h"
#include "design/methodeditor/macro_list.h"
#include "design/methodeditor/shared_texts.h"

namespace zv {
namespace {

constexpr int16_t kContextMenu = 1312;

// In the order of the menu; 0 stands for a line or a submenu.
constexpr int32_t kItems[] = {kUndoDesignCommand,
                              kRedoDesignCommand,
                              0,
                              kCutDesignCommand,
                              kCopyDesignCommand,
                              kPasteDesignCommand,
                              kClearDesignCommand,
                              kSelectAllDesignCommand,
                              0,
                              kOpenMethodCommand,
                              kCommentCommand,
                              kSwapAssignmentCommand,
                              kSelectEnclosingCommand,
                              0,
                              0,
                              0,
                              0,
                              kCollapseAllCommand,
                              kExpandAllCommand,
                              0,
                              kKeepListsCommand,
                              kMethodPropertiesCommand};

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

bool DoEditCommand(ME_EditorView& view, int32_t command) {
  const EditCommand edit = EditCommandOf(command);
  if (edit != 0 && (view.GetEditState() & EditBit(edit))) view.HandleMessage(&view, edit, 0);
  return edit != 0;
}

void FillCopiedTextsMenu(MenuRef menu) {
  while (CountMenuItems(menu) > 0) DeleteMenuItem(menu, 1);
  for (const KeptText& kept : ListKeptTexts()) AppendMenuItemText(menu, PStr<255>(kept.title));
}

void PopUpEditorMenu(CommandTarget& window, Point place) {
  const OwnedMenu menu = LoadCommandMenu(kContextMenu);
  if (!menu) return;
  for (size_t i = 0; i < std::size(kItems); ++i)
    if (kItems[i] != 0) SetCommandOfItem(menu.get(), static_cast<int16_t>(i + 1), kItems[i]);
  if (const MenuRef copied = FindSubmenu(menu.get(), MenuOfCommand(kFirstCopiedTextCommand)))
    FillCopiedTextsMenu(copied);
  if (const MenuRef macros = FindSubmenu(menu.get(), MenuOfCommand(kFirstMacroCommand)))
    FillMacroMenu(macros);
  PopUpCommandMenu(menu.get(), place, window);
}

}  // namespace zv
