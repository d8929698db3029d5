/*
 * Finds what a menu command means on a page, tells whether it is possible now and carries it out.
 * A command is looked up in the tables of page and chart items first, then offered to the axis,
 * kind and look handlers in turn. Limits set on the area can make an offered item impossible.
 * Methods run an item directly, while a choice by the user goes to the area's own menu method if
 * one is found, and to the built-in action otherwise.
 */
#include "chart/menus/page_commands.h"

#include <algorithm>

#include "chart/menus/chart_items.h"
#include "chart/menus/item_numbers.h"
#include "chart/menus/look_items.h"
#include "chart/menus/page_items.h"
#include "forms/runtime/entry/entry_events.h"
#include "lang/interp/process/method_lookup.h"
#include "platform/ui/ui_events.h"
#include "resources/charts/menus.h"
#include "resources/charts/pages.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

const PageItem* FindItem(int32_t command) {
  for (const std::span<const PageItem> items : {GetPageItems(), GetChartItems()}) {
    const auto found = std::ranges::find(items, command, &PageItem::command);
    if (found != items.end()) return &*found;
  }
  return nullptr;
}

// What some items are called depends on what is selected. Empty: always the same.
std::string NameOfItem(const PageState& state, int32_t command) {
  if (command == kChartKindCommand)
    return TextOf(state.chart ? kOtherChartKindText : kNewChartText);
  if (command == kChartDepthCommand)
    return TextOf(state.chart && state.chart->IsInSpace() ? kChartViewText : kChartDepthText);
  if (command == kUndoOnPageCommand) return GetUndoState(state.page.GetSteps()).name;
  if (command == kRedoOnPageCommand) return GetRedoState(state.page.GetSteps()).name;
  return {};
}

bool IsForbidden(const ChartArea& area, int32_t command) {
  const ChartArea::MenuLimits& limits = area.limits;
  // A command with item 0 in the list forbids its whole menu, as the second test cuts the item off
  // before it looks.
  return limits.areOn && (limits.forbidden.contains(command) ||
                          limits.forbidden.contains(MenuCommand(MenuOfCommand(command), 0)));
}

std::optional<CommandState> StateOfItem(const PageState& state, int32_t command) {
  if (const PageItem* item = FindItem(command)) {
    // An item that doesn't show is reported like an unknown one, which differs from one that is
    // shown but impossible.
    if (item->shows && !item->shows(state)) return {};
    return CommandState{.isPossible = item->isPossible(state),
                        .mark = item->isMarked && item->isMarked(state) ? CommandState::kMarked
                                                                        : CommandState::kUnmarked,
                        .name = NameOfItem(state, command)};
  }
  for (const auto find : {GetAxisCommandState, GetKindCommandState, GetLookCommandState})
    if (const auto found = find(state, command)) return found;
  return {};
}

// Command 1, Shift 2, Option 4, Control 8.
int32_t ModifiersForMethods() {
  const uint32_t keys = GetCurrentKeyModifiers();
  // Shift and Option together give 2 + 4 = 6.
  return (keys & kCommandModifier ? 1 : 0) | (keys & kShiftModifier ? 2 : 0) |
         (keys & kOptionModifier ? 4 : 0) | (keys & kControlModifier ? 8 : 0);
}

// False: there is no such method.
bool CallMenuMethod(ChartArea& area, int32_t number) {
  const int16_t method = area.menuMethod.IsEmpty()
                             ? int16_t{0}
                             : FindProjectMethodByName(area.menuMethod, MethodsFound::kAll);
  if (method == 0) return false;
  MethodParameters parameters;
  // The method gets three long integers in this order: the area's reference, the item's number and
  // the keys held down.
  for (const int32_t parameter : {area.GetReference(), number, ModifiersForMethods()}) {
    OwnedValue& value = parameters.slots.emplace_back();
    value.type = kZvLongint;
    value.longint = parameter;
  }
  RunProjectMethodIn(area.GetWindowRef(), method, parameters);
  return true;
}

void Do(ChartArea& area, int32_t command) {
  if (const PageItem* item = FindItem(command)) return item->run(area);
  // Each handler answers whether the command was its own, and the next one is tried only after a
  // false.
  if (!DoAxisCommand(area, command) && !DoKindCommand(area, command)) DoLookCommand(area, command);
}

}  // namespace

std::optional<CommandState> GetPageCommandState(const PageState& state, int32_t command) {
  std::optional<CommandState> found = StateOfItem(state, command);
  if (found && IsForbidden(state.area, command)) found->isPossible = false;
  return found;
}

bool RunPageCommand(ChartArea& area, int32_t command) {
  // The state is worked out anew, so items forbidden for the area are refused to methods as well.
  const auto state = GetPageCommandState(PageState(area), command);
  if (!state || !state->isPossible) return false;
  Do(area, command);
  return true;
}

bool PageCommands::DoCommand(int32_t command) {
  ChartArea* area = ChartArea::Find(fArea);
  if (!area) return false;
  const PageState now(*area);  // something may have changed while the menu was open
  const auto state = GetPageCommandState(now, command);
  // False means the command isn't offered here. One that is offered but impossible counts as dealt
  // with and does nothing.
  if (!state) return false;
  if (!state->isPossible) return true;
  ChartArea::SetCurrent(area);
  area->GetDocument().GetSteps().EndSeries();
  // Needed for the number alone: the depth item has one number for charts in space and another for
  // the rest.
  const bool isInSpace = now.chart && now.chart->IsInSpace();
  // A method that is found takes the place of the built-in action, which isn't run after it.
  if (!CallMenuMethod(*area, NumberOfPageCommand(command, isInSpace))) Do(*area, command);
  return true;
}

}  // namespace zv
