/*
 * Fills the Help menu with pages and opens the one that the user chooses. gPages runs parallel to
 * the added items, lines included, so whatever appends an item must append an entry too. The count
 * of entries tells the next rebuild how many items to delete.
 */
#include "shell/help/help_menu.h"

#include <string>
#include <vector>

#include "platform/ui/ui_menus.h"
#include "resources/shell/menus.h"
#include "shell/help/help_files.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

std::vector<HelpFile> gPages;  // by item; one without a path is a line

void AddPage(MenuRef menu, const HelpFile& page, std::string_view title) {
  if (page.path.empty()) return;
  gPages.push_back(page);
  AppendMenuItemText(menu, PStr<255>(title));
}

void AddLine(MenuRef menu) {
  constexpr uint8_t kLine[] = {1, '-'};
  gPages.emplace_back();
  AppendMenu(menu, kLine);
}

}  // namespace

void RebuildHelpMenu() {
  MenuRef menu = nullptr;
  uint16_t first = 1;
  if (HMGetHelpMenu(&menu, &first) != 0 || !menu) return;
  // Must come before the clear, which loses the count. A program page, two plug-in pages and a
  // database page make six items with their two lines.
  DeleteMenuItems(menu, first, static_cast<int32_t>(gPages.size()));
  gPages.clear();
  const std::string prefix = TextOf(kHelpForText);
  const HelpFile program = ProgramHelp(), database = DatabaseHelp();
  const std::vector<HelpFile> others = PluginHelp();
  AddPage(menu, program, program.name);
  if (!gPages.empty() && (!others.empty() || !database.path.empty())) AddLine(menu);
  for (const HelpFile& page : others) AddPage(menu, page, prefix + page.name);
  if (!others.empty() && !database.path.empty()) AddLine(menu);
  AddPage(menu, database, prefix + database.name);
  InvalMenuBar();
}

void HelpMenuCommand(int32_t command) {
  // Items count from 1. Item 0 would wrap to a huge index and fail the test below.
  const auto index = static_cast<size_t>(ItemOfCommand(command) - 1);
  if (index < gPages.size()) OpenHelpFile(gPages[index]);
}

bool ContextHelp(int32_t topic) {
  return OpenHelpFile(DatabaseHelp(), topic) || OpenHelpFile(ProgramHelp());
}

}  // namespace zv
