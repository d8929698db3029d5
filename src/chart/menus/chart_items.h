// What the menu Chart does with the selected chart, and what a double click on its parts does.
#pragma once

#include <span>

#include "chart/menus/page_state.h"

namespace zv {

std::span<const PageItem> GetChartItems();

// Axes, grid lines and titles: an item for each axis that the chart has. None: it is another menu.
std::optional<CommandState> GetAxisCommandState(const PageState& state, int32_t command);
// Kinds, as methods number them.
std::optional<CommandState> GetKindCommandState(const PageState& state, int32_t command);
bool DoAxisCommand(ChartArea& area, int32_t command);
bool DoKindCommand(ChartArea& area, int32_t command);

// For a double click: of the part that was clicked.
void OpenChartPartDialog(ChartArea& area, const ChartObject& chart);

}  // namespace zv
