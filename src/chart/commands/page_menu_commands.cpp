// Menus and tools of a page, what shows around it, and its settings.

#include <array>

#include "chart/commands/chart_commands.h"
#include "chart/editor/chart_call.h"
#include "chart/menus/item_numbers.h"
#include "chart/menus/look_items.h"
#include "chart/menus/page_commands.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

// Lets methods run, query and forbid the menu items and tools of a page, and read or set its
// display options and preferences. A handler takes numbered parameters from the ChartCall, answers
// into the same numbering and returns 0 or an error code. Item numbers are tried as tools first
// and then turned into page commands, so the two kinds share one number space. Limits live in the
// chart area, while display options and preferences live in the page settings, whose setters mark
// the page as changed.
constexpr int16_t kNoSuchItem = 3, kItemIsDisabled = 4, kNoSuchOption = 62;

// Numbers below 8 are tools, from 1.
std::optional<ChartTool> ToolOfNumber(int32_t number) {
  // Tools are numbered from 1 but the enum starts at 0, so number 1 gives enum value 0. Zero,
  // negative and larger numbers give an empty optional, which sends the callers on to the page
  // commands.
  return number >= 1 && number <= kChartTools ? std::optional(static_cast<ChartTool>(number - 1))
                                              : std::nullopt;
}

int16_t CtDoMenuItem(ChartCall& call) {
  const int32_t number = call.Long(2);
  if (const auto tool = ToolOfNumber(number)) {
    // The second argument depends on the order of ChartTool: it is true for kLineTool and the
    // tools declared after it.
    call.Area().SetTool(*tool, *tool >= kLineTool);
    return 0;
  }
  const int32_t command = PageCommandOfNumber(number);
  // Command 0 means that the number has no command, and it must be tested before the state is
  // asked for. A command that exists but doesn't run gives kItemIsDisabled instead.
  if (command == 0 || !GetPageCommandState(PageState(call.Area()), command)) return kNoSuchItem;
  return RunPageCommand(call.Area(), command) ? int16_t{0} : int16_t{kItemIsDisabled};
}

// Reads the title from the menu resource. If the menu can't be loaded, the Pascal string keeps its
// length of 0 and the result is empty.
std::string TextOfItem(int32_t command) {
  const OwnedMenu menu = LoadCommandMenu(MenuOfCommand(command));
  Str255 text = {0};
  if (menu) GetMenuItemText(menu.get(), ItemOfCommand(command), text);
  return std::string(PView(text));
}

int16_t CtGetMenuItem(ChartCall& call) {
  // Mark and availability are cleared first, so an unknown number returns its error with zeros in
  // parameters 3 and 4.
  call.PutAll(3, {0, 0});
  ChartArea& area = call.Area();
  if (const auto tool = ToolOfNumber(call.Long(2))) {
    call.PutAll(3, {double(area.GetTool() == *tool),
                    double(area.GetDocument().IsEditable() && !area.IsToolForbidden(*tool))});
    return 0;
  }
  const int32_t command = PageCommandOfNumber(call.Long(2));
  // Commands without a menu item have no mark or title to read. Only parameter 4 is answered, from
  // the limits, which count only while they are switched on.
  if (command != 0 && ItemOfCommand(command) == 0) {
    const bool isForbidden = area.limits.areOn && area.limits.forbidden.contains(command);
    call.Put(4, !isForbidden);
    return 0;
  }
  const auto state = command != 0 ? GetPageCommandState(PageState(area), command) : std::nullopt;
  if (!state) return kNoSuchItem;
  call.PutAll(3, {double(state->mark == CommandState::kMarked), double(state->isPossible)});
  // A name that comes with the state goes before the title in the menu resource.
  call.PutText(5, state->name.empty() ? TextOfItem(command) : state->name);
  return 0;
}

// Below 0 the method asks how it is.
int16_t CtSetMenuMaskMode(ChartCall& call) {
  ChartArea::MenuLimits& limits = call.Area().limits;
  // Switching the limits off keeps the set of forbidden items, so switching them on again brings
  // back the same ones.
  if (call.Long(2) < 0)
    call.Put(2, limits.areOn);
  else
    limits.areOn = call.Long(2) != 0;
  call.Area().LayoutPage();
  return 0;
}

// Menus with a cell for each value are allowed as a whole.
bool CanBeForbidden(int32_t command) {
  constexpr int16_t kMostItems = 31;
  const int16_t item = ItemOfCommand(command);
  const auto look = LookOfMenu(MenuOfCommand(command));
  const bool hasCells = look == Look::kFillStyle || look == Look::kFillColour ||
                        look == Look::kLineStyle || look == Look::kLineColour;
  // Item 0, a command outside the menus, passes at once. Otherwise item 31 of a menu without cells
  // passes and item 32 doesn't.
  return item == 0 || (item <= kMostItems && !hasCells);
}

int16_t CtSetMenuItemAllowed(ChartCall& call) {
  const int32_t number = call.Long(2);
  const auto tool = ToolOfNumber(number);
  // Tools and commands go into one set: a tool under its own number, a command under its command
  // number. CtGetMenuItem looks commands up by that same key.
  const int32_t key = tool ? number : PageCommandOfNumber(number);
  if (key == 0 || tool == kArrowTool || (!tool && !CanBeForbidden(key))) return kNoSuchItem;
  std::set<int32_t>& forbidden = call.Area().limits.forbidden;
  // Below 0 asks, 0 forbids and anything above allows. Forbidding or allowing twice changes
  // nothing more, because the keys are in a set.
  if (call.Long(3) < 0)
    call.Put(3, !forbidden.contains(key));
  else if (call.Long(3) == 0)
    forbidden.insert(key);
  else
    forbidden.erase(key);
  call.Area().LayoutPage();
  return 0;
}

// --- What shows around the page ---

// By number. Some stand for two, and show when one of them does; others can only be read.
struct DisplayOption {
  // Both pointers name the same member when an option stands for one thing, so reading and writing
  // need no special case.
  bool PageSettings::*first, PageSettings::*second;
  bool canBeSet = true;
};
// The position is the number that methods use, from 1, so reordering the rows changes what they
// mean. Bars are 4 and 5 for reading and 6 for both; rulers are 7, 8 and 9 in the same way.
constexpr DisplayOption kOptions[] = {
    {&PageSettings::showsMenuBar, &PageSettings::showsMenuBar},
    {&PageSettings::showsChartButton, &PageSettings::showsChartButton},
    {&PageSettings::showsTools, &PageSettings::showsTools},
    {&PageSettings::showsHorizontalBar, &PageSettings::showsHorizontalBar, false},
    {&PageSettings::showsVerticalBar, &PageSettings::showsVerticalBar, false},
    {&PageSettings::showsHorizontalBar, &PageSettings::showsVerticalBar},
    {&PageSettings::showsHorizontalRuler, &PageSettings::showsHorizontalRuler, false},
    {&PageSettings::showsVerticalRuler, &PageSettings::showsVerticalRuler, false},
    {&PageSettings::showsHorizontalRuler, &PageSettings::showsVerticalRuler}};

const DisplayOption* FindOption(int32_t number) {
  return number >= 1 && number <= std::ssize(kOptions) ? &kOptions[number - 1] : nullptr;
}
bool IsShown(const PageSettings& settings, const DisplayOption& option) {
  return settings.*option.first || settings.*option.second;
}

int16_t CtGetDisplayOption(ChartCall& call) {
  const DisplayOption* option = FindOption(call.Long(2));
  if (!option) return kNoSuchOption;
  call.Answer(IsShown(call.Page().settings, *option));
  return 0;
}

int16_t CtSetDisplayOption(ChartCall& call) {
  constexpr int32_t kToggle = 2;
  const DisplayOption* option = FindOption(call.Long(2));
  if (!option || !option->canBeSet) return kNoSuchOption;
  PageSettings& settings = call.Page().settings;
  // A pair counts as shown when one half is. With only the horizontal bar visible, option 6 is
  // shown, so a toggle hides both bars and a request to show returns without a change.
  const bool wasShown = IsShown(settings, *option),
             isShown = call.Long(3) == kToggle ? !wasShown : call.Long(3) != 0;
  // Leaving here keeps a request for the present state from marking the page as changed.
  if (isShown == wasShown) return 0;
  settings.*option->first = settings.*option->second = isShown;
  call.Page().MarkChanged();
  call.Area().LayoutPage();
  return 0;
}

// --- Settings ---

int16_t CtGetPreferences(ChartCall& call) {
  const PageSettings& settings = call.Page().settings;
  // The order gives the parameters 2 to 5 and has to match the numbers that CtSetPreferences
  // reads.
  call.PutAll(2, {double(settings.printsAcrossFirst), double(settings.alerts),
                  double(settings.chartKind), double(settings.asksToSave)});
  return 0;
}

int16_t CtSetPreferences(ChartCall& call) {
  PageSettings& settings = call.Page().settings;
  call.TakeFlag(2, settings.printsAcrossFirst);
  call.TakeFlag(3, settings.alerts);
  // Parameter 4 is offered to two ranges because the chart kinds allowed here form two separate
  // runs.
  call.Take(4, {kAreaChart, kPointChart}, settings.chartKind);
  call.Take(4, {kColumnsInSpace, kSpikesInSpace}, settings.chartKind);
  call.TakeFlag(5, settings.asksToSave);
  call.Page().MarkChanged();
  return 0;
}

// The third number, where there is one, is the first parameter that the handler answers into.
constexpr ChartCommand kCommands[] = {
    {kDoChartMenuItemCommand, CtDoMenuItem},
    {kGetChartMenuItemCommand, CtGetMenuItem, 3},
    {kLimitChartMenusCommand, CtSetMenuMaskMode},
    {kAllowChartMenuItemCommand, CtSetMenuItemAllowed},
    {kChartPageOptionCommand, CtGetDisplayOption},
    {kSetChartPageOptionCommand, CtSetDisplayOption},
    {kGetChartPageSettingsCommand, CtGetPreferences, 2},
    {kSetChartPageSettingsCommand, CtSetPreferences},
};

}  // namespace

std::span<const ChartCommand> PageMenuCommands() { return kCommands; }

}  // namespace zv
