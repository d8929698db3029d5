// The menus of colours, patterns, lines and fonts: each shows the look that a choice would change.
#pragma once

#include "chart/menus/page_state.h"

namespace zv {

// Numbers of menus with a cell or a name for each value, which no resource has.
enum ValueMenuId : int16_t {
  kFontMenuId = 8200,
  kTextColourMenuId = 8203,
  kFillPatternMenuId = 8211,
  kFillColourMenuId = 8212,
  kLinePatternMenuId = 8213,
  kLineColourMenuId = 8214,
};

// The look that a menu is for; none: it is another menu.
std::optional<Look> LookOfMenu(int16_t menu);

MenuRef GetPageFontMenu();  // of all fonts that there are

// None: the command is no choice of a look.
std::optional<CommandState> GetLookCommandState(const PageState& state, int32_t command);
bool DoLookCommand(ChartArea& area, int32_t command);

// --- Patterns, as their menu counts them ---

LookValue StyleOfCell(int32_t cell);
int32_t CellOfStyle(const LookValue& style);  // 0: none

}  // namespace zv
