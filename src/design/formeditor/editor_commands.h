// What the menus do with the form in an editor's area. The window around it has the rest.
#pragma once

#include "design/formeditor/editor_area.h"

namespace zv {

// None: it isn't one of these.
std::optional<CommandState> GetFormCommandState(EditorArea& area, int32_t command);
bool DoFormCommand(EditorArea& area, int32_t command);

// The designer's command for one of the usual Edit menu.
int32_t CommandOfEdit(EditCommand command);

}  // namespace zv
