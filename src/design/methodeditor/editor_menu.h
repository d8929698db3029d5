// What the Edit menu does in the text of a method, and the menu under the mouse there.
#pragma once

#include "design/methodeditor/editor_view.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {

// Nothing, or false: it is no command of the Edit menu.
std::optional<CommandState> GetEditCommandState(ME_EditorView& view, int32_t command);
bool DoEditCommand(ME_EditorView& view, int32_t command);

void FillCopiedTextsMenu(MenuRef menu);  // with the titles of ListKeptTexts

// The place is global. Whoever asks may be gone afterwards.
void PopUpEditorMenu(CommandTarget& window, Point place);

}  // namespace zv
