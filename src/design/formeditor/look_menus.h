// The menus above a form that set how the selected objects look: fonts, text styles, colours,
// patterns and line widths. Each item is a value of one property. Without a selection they set what
// new objects begin with. A menu of its own leads to pages.
#pragma once

#include <optional>

#include "design/formeditor/properties/property_panel.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {

std::optional<CommandState> GetLookCommandState(const LayoutEditor& editor,
                                                const PropertyPanel& panel, int32_t command);
bool DoLookCommand(LayoutEditor& editor, const PropertyPanel& panel, int32_t command);

// With the pages of the form in front, and the fonts that there are.
void FillLookMenus(const LayoutEditor& editor, const PropertyPanel& panel);

// One of the ways in which objects can show, from 0. False: it can't be set.
bool SetAppearance(const PropertyPanel& panel, int choice);

}  // namespace zv
