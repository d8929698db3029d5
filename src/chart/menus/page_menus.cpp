/*
 * Builds the menus of pages once and brings them up to date for whichever area uses them: in the
 * menu bar, in the row above a page in a form, or under the mouse. Before a menu shows, its cells
 * of values are set, its items get their states from PageCommands, and marks are changed when
 * nothing is selected. The areas share one set of menus, so states are refreshed on use and never
 * taken from what another page left there. Popping up ends in a command number, and choices and
 * keys are carried out by PageCommands. InstallPageMenus hands all this to the editor as function
 * pointers.
 */
#include "chart/menus/page_menus.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "chart/building/page_charts.h"
#include "chart/building/record_charts.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/page_preferences.h"
#include "chart/menus/chart_items.h"
#include "chart/menus/field_menu.h"
#include "chart/menus/look_items.h"
#include "chart/menus/page_commands.h"
#include "platform/ui/ui_events.h"
#include "resources/charts/menus.h"
#include "resources/charts/pages.h"
#include "resources/shell/menus.h"
#include "shell/menu_bar.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kContextMenuId = 8240;

// In the bar of a window; above pages in forms stands Edit, too.
constexpr int16_t kBarMenus[] = {MenuOfCommand(kNewPageContentsCommand),
                                 MenuOfCommand(kTextFontsCommand), MenuOfCommand(kChartKindCommand),
                                 MenuOfCommand(kFillPatternsCommand),
                                 MenuOfCommand(kInsertPageFieldCommand)};
// Kept apart from the bar's menus, because a window's bar doesn't get this one; MenuOfTitle puts
// it second above pages in forms.
constexpr int16_t kEditMenuId = MenuOfCommand(kUndoOnPageCommand);
// Place 0 is for charts in space and place 1 for those in the plane; the context menu picks by
// that.
constexpr int16_t kKindMenus[] = {MenuOfCommand(kFirstKindInSpaceCommand),
                                  MenuOfCommand(kFirstKindInPlaneCommand)};

// Items that lead to a menu with a cell for each value.
struct ValueItem {
  int32_t command;
  int16_t menu;
};
// The order matters: the constructor makes the grids in it, and ShowValues counts through them the
// same way, passing over fonts both times.
constexpr ValueItem kValueItems[] = {
    {kTextFontsCommand, kFontMenuId},           {kTextColoursCommand, kTextColourMenuId},
    {kFillPatternsCommand, kFillPatternMenuId}, {kFillColoursCommand, kFillColourMenuId},
    {kLinePatternsCommand, kLinePatternMenuId}, {kLineColoursCommand, kLineColourMenuId}};

// While nothing is selected, menus show what the next objects will look like: with a mark of its
// own.
void MarkLooksOfNew(MenuRef menu, const PageState& state) {
  if (state.text || !state.selected.empty()) return;
  // Only menus of looks change their marks, but submenus are still searched, as a menu without a
  // look may lead to one.
  const bool hasLooks = LookOfMenu(GetMenuID(menu)).has_value();
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    MenuRef submenu = nullptr;
    GetMenuItemHierarchicalMenu(menu, item, &submenu);
    if (submenu) {
      MarkLooksOfNew(submenu, state);
      continue;
    }
    int16_t mark = 0;
    GetItemMark(menu, item, &mark);
    // Swaps check marks that are already there, so this has to run after UpdateCommandMenu has set
    // them.
    if (hasLooks && mark == kCheckMark) SetItemMark(menu, item, GetPageSign(PageSign::kLookOfNew));
  }
}

// All pages share them: a menu shows the page for which it was brought up to date last.
class PageMenus {
 public:
  static PageMenus& Get() {
    static PageMenus menus;
    return menus;
  }

  // Searches the loaded menus together with what hangs below them, so the menus of values are
  // found by their own numbers, too.
  MenuRef Find(int16_t id) const {
    for (const OwnedMenu& menu : fMenus)
      if (const MenuRef found = FindSubmenu(menu.get(), id)) return found;
    return nullptr;
  }
  void Update(PageCommands& commands) {
    // Comes first, as it enables the items that lead to menus of values and sets the current
    // cells. The menu Edit isn't among those updated here; PopUp does that when it opens.
    ShowValues(commands.GetState());
    for (const int16_t id : kBarMenus) {
      UpdateCommandMenu(Find(id), commands);
      MarkLooksOfNew(Find(id), commands.GetState());
    }
  }
  // Items with a menu of values are possible when something has such a look.
  void ShowValues(const PageState& state);
  // An item of another menu, with what it leads to.
  void AddCopy(MenuRef menu, int32_t command) const;

 private:
  PageMenus();
  void SetSubmenu(const ValueItem& item, MenuRef submenu) {
    // The menu gets its number before it is attached, since commands for its cells are built from
    // that number.
    SetMenuID(submenu, item.menu);
    SetMenuItemHierarchicalMenu(Find(MenuOfCommand(item.command)), ItemOfCommand(item.command),
                                submenu);
  }

  std::vector<OwnedMenu> fMenus;
  // Owns the grids whose menus hang below the items, so they must live as long as the menus do.
  std::vector<std::unique_ptr<VCustomMenu>> fGrids;  // in the order of kValueItems, without fonts
};

PageMenus::PageMenus() {
  // Loading comes before the loop over values, because SetSubmenu looks for the parent item with
  // Find.
  for (const int16_t id : kBarMenus) fMenus.push_back(LoadCommandMenu(id));
  fMenus.push_back(LoadCommandMenu(kEditMenuId));
  for (const int16_t id : kKindMenus) fMenus.push_back(LoadCommandMenu(id));
  const std::string other = TextOf(kOtherChartColourText);
  for (const ValueItem& item : kValueItems) {
    if (item.menu == kFontMenuId) {
      // The font menu is an ordinary one made elsewhere, so it is attached without adding a grid.
      SetSubmenu(item, GetPageFontMenu());
      continue;
    }
    // Each menu in kValueItems has a row in the table of looks, so there is a value to take here.
    // A new item needs a row there as well.
    const Look look = *LookOfMenu(item.menu);
    if (look == Look::kFillStyle || look == Look::kLineStyle)
      fGrids.push_back(std::make_unique<VPatternMenu>(0));
    else
      fGrids.push_back(std::make_unique<VColorMenu>(0, std::vector{other}));
    SetSubmenu(item, fGrids.back()->GetMenu());
  }
}

void ShowCurrent(VCustomMenu& grid, const CommonLook& common) {
  // Without one common value, no cell is shown as current: colours get kNamedColour and patterns
  // get cell 0.
  const bool isOne = common.state == CommonLook::kOne;
  if (auto* colours = dynamic_cast<VColorMenu*>(&grid))
    colours->ShowCurrent(isOne ? static_cast<uint32_t>(common.value.number)
                               : VColorMenu::kNamedColour);
  else
    grid.SetCurrent(0, isOne ? CellOfStyle(common.value) : 0);
}

void PageMenus::ShowValues(const PageState& state) {
  size_t grid = 0;
  for (const ValueItem& item : kValueItems) {
    const Look look = *LookOfMenu(item.menu);
    const CommonLook common = state.GetLook(look);
    // Cell 1 speaks for its whole menu, because whether a look can be chosen doesn't depend on the
    // cell.
    const auto shown = GetPageCommandState(state, MenuCommand(item.menu, 1));
    const MenuRef menu = Find(MenuOfCommand(item.command));
    (shown && shown->isPossible ? EnableMenuItem : DisableMenuItem)(menu,
                                                                    ItemOfCommand(item.command));
    // The index moves on only for items that have a grid, which keeps it in step with fGrids.
    if (item.menu != kFontMenuId) ShowCurrent(*fGrids[grid++], common);
  }
}

void PageMenus::AddCopy(MenuRef menu, int32_t command) const {
  // A Pascal string of length 2: the bracket disables the item and the hyphen makes it a dividing
  // line.
  constexpr uint8_t kLine[] = {2, '(', '-'};
  if (command == 0) return AppendMenu(menu, kLine);
  const MenuRef from = Find(MenuOfCommand(command));
  const int16_t item = ItemOfCommand(command);
  Str255 text;
  MenuRef submenu = nullptr;
  GetMenuItemText(from, item, text);
  // The copy leads to the very same submenu, not to a duplicate, so it shows the values set by
  // ShowValues.
  GetMenuItemHierarchicalMenu(from, item, &submenu);
  AppendMenuItemText(menu, text);
  // The new item is the last one, so the count is also its place.
  const auto place = static_cast<int16_t>(CountMenuItems(menu));
  // Taken over from the original, whose state is that of the last update; PopUp then brings items
  // with commands up to date.
  if (!IsMenuItemEnabled(from, item)) DisableMenuItem(menu, place);
  if (submenu)
    SetMenuItemHierarchicalMenu(menu, place, submenu);
  else
    SetCommandOfItem(menu, place, command);
}

// --- In the bar ---

// The one whose menus stand there; 0: none.
int32_t gShown = 0;

// Ours come first: of several items with one key, the first menu has it.
void ShowInBar(ChartArea& area, bool isInFront) {
  constexpr int16_t kModeMenuId = MenuOfCommand(kDesignModeCommand);
  if (!isInFront) {
    for (const int16_t id : kBarMenus) ProcDeleteMenu(id);
    // Cleared only if it is still this area, as another one may already have put its own reference
    // there.
    if (gShown == area.GetReference()) gShown = 0;
    return;
  }
  gShown = area.GetReference();
  PageMenus& menus = PageMenus::Get();
  PageCommands commands(area);
  menus.Update(commands);
  // If the first menu stands in the bar, the rest do as well, and updating them was enough.
  if (ProcGetMenuHandle(kBarMenus[0])) return;
  const int16_t before = ProcGetMenuHandle(kModeMenuId) ? kModeMenuId : int16_t{0};
  // Each goes in front of the same menu, so they end up in the order of kBarMenus.
  for (const int16_t id : kBarMenus) ProcInsertMenu(menus.Find(id), before);
  ProcInvalMenuBar();
}

void UpdateBar(ChartArea& area) {
  // The menus are shared, so an area that isn't shown in the bar must not overwrite what they
  // display.
  if (gShown != area.GetReference()) return;
  PageCommands commands(area);
  PageMenus::Get().Update(commands);
}

// --- Above a page in a form ---

int16_t MenuOfTitle(size_t place) {
  // Place 0 is the first menu of the bar, 1 is Edit, and from 2 on the bar goes on: place 2 gives
  // kBarMenus[1] and place 5 gives kBarMenus[4].
  return place == 1 ? kEditMenuId : kBarMenus[place == 0 ? 0 : place - 1];
}

// The menu stays as it is: in the bar it may show another page.
bool IsAnythingPossible(MenuRef menu, PageCommands& commands) {
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    MenuRef submenu = nullptr;
    GetMenuItemHierarchicalMenu(menu, item, &submenu);
    // Asks PageCommands about each item instead of reading whether the menu's items are enabled,
    // which may belong to another page.
    if (submenu && CountMenuItems(submenu) > 0 && IsAnythingPossible(submenu, commands))
      return true;
    // For an item with a submenu, its first item is asked about; this also covers menus whose
    // cells are not counted as items.
    const int32_t command =
        submenu ? MenuCommand(GetMenuID(submenu), 1) : GetCommandOfItem(menu, item);
    const std::optional<CommandState> state = commands.GetCommandState(command);
    if (state && state->isPossible) return true;
  }
  return false;
}

std::vector<ChartMenus::Title> TitlesOfAreaBar(ChartArea& area) {
  std::vector<ChartMenus::Title> titles;
  PageCommands commands(area);
  // One more title than there are menus in the bar, because Edit is added.
  for (size_t place = 0; place <= std::size(kBarMenus); ++place) {
    const MenuRef menu = PageMenus::Get().Find(MenuOfTitle(place));
    Str255 title;
    titles.push_back({PView(GetMenuTitle(menu, title)), IsAnythingPossible(menu, commands)});
  }
  return titles;
}

// Answers the command; 0: none was chosen.
template <class Select>
int32_t PopUp(MenuRef menu, PageCommands& commands, const Select& select) {
  // Nothing opens when the update answers false, and the result is then 0, as for no choice.
  if (!UpdateCommandMenu(menu, commands)) return 0;
  MarkLooksOfNew(menu, commands.GetState());
  const int32_t choice = select();
  // A choice names a menu and a place in it. In the context menu places differ from those of the
  // original items, so the command stored with the item is read back.
  const MenuRef chosen = choice ? FindSubmenu(menu, MenuOfCommand(choice)) : nullptr;
  return chosen ? GetCommandOfItem(chosen, ItemOfCommand(choice)) : 0;
}

int32_t PopUpAreaMenu(ChartArea& area, MenuRow& row) {
  PageMenus& menus = PageMenus::Get();
  PageCommands commands(area);
  // PopUp updates the items alone, so the cells of values have to be set before it.
  menus.ShowValues(commands.GetState());
  const MenuRef menu = menus.Find(MenuOfTitle(row.open));
  // Answers the chosen command without carrying it out; that is left to the caller.
  return PopUp(menu, commands, [&] { return PopUpMenuOfRow(menu, row); });
}

// --- Under the mouse ---

constexpr int32_t kTextLooks[] = {
    kTextFontsCommand, MenuCommand(MenuOfCommand(kTextFontsCommand), 2),
    MenuCommand(MenuOfCommand(kTextFontsCommand), 3), kTextColoursCommand,
    MenuCommand(MenuOfCommand(kTextFontsCommand), 5)};
// A 0 in these lists makes a dividing line. This one begins with it because it follows the looks
// of text.
constexpr int32_t kWriting[] = {0,
                                kInsertPageFieldCommand,
                                kMakePageFieldCommand,
                                0,
                                kCutFromPageCommand,
                                kCopyFromPageCommand,
                                kPasteOnPageCommand};
// With the menu View, since it can hide the bar where it stands.
constexpr int32_t kEmptyPlace[] = {kPasteOnPageCommand,
                                   kSelectAllOnPageCommand,
                                   0,
                                   kChartKindCommand,
                                   kInsertPageFieldCommand,
                                   0,
                                   kOpenPageFileCommand,
                                   kInsertPageFileCommand,
                                   kSavePageFileCommand,
                                   kSavePageFileAsCommand,
                                   kExportPageCommand,
                                   0,
                                   MenuCommand(MenuOfCommand(kNewPageContentsCommand), 16),
                                   kPageSettingsCommand};
// Ends with a line, to part the chart's own items from the looks that come next.
constexpr int32_t kOfCharts[] = {kChartOptionsCommand,
                                 kChartLegendCommand,
                                 kChartValueLabelsCommand,
                                 kChartTipsCommand,
                                 MenuCommand(MenuOfCommand(kChartKindCommand), 2),
                                 MenuCommand(MenuOfCommand(kChartKindCommand), 3),
                                 MenuCommand(MenuOfCommand(kChartKindCommand), 4),
                                 kChartDepthCommand,
                                 kUpdateChartCommand,
                                 0};
// These go through addLooks, which can leave some out; the other lists are added whole.
constexpr int32_t kObjectLooks[] = {kFillPatternsCommand, kFillColoursCommand, kLinePatternsCommand,
                                    kLineColoursCommand};
constexpr int32_t kOfObjects[] = {MenuCommand(MenuOfCommand(kFillPatternsCommand), 7),
                                  MenuCommand(MenuOfCommand(kFillPatternsCommand), 8)};
constexpr int32_t kEditing[] = {0,
                                MenuCommand(MenuOfCommand(kFillPatternsCommand), 13),
                                0,
                                kCutFromPageCommand,
                                kCopyFromPageCommand,
                                kPasteOnPageCommand,
                                kDuplicateOnPageCommand,
                                kExportSelectionCommand};

// Builds a new menu for each click from copies of items, chosen by what the click finds: text
// being written, an empty selection or selected objects. The last case is put together from parts
// for charts, looks and editing. The choice goes through PageCommands, so a menu method of the
// page gets it, too.
void PopUpContextMenu(ChartArea& area, Point place) {
  PageMenus& menus = PageMenus::Get();
  PageCommands commands(area);
  const PageState& state = commands.GetState();
  menus.ShowValues(state);
  const OwnedMenu menu(NewMenu(kContextMenuId, PStr<1>()));
  const auto add = [&](std::span<const int32_t> items) {
    for (const int32_t item : items) menus.AddCopy(menu.get(), item);
  };
  // Looks that nothing selected has are left out.
  const auto addLooks = [&](std::span<const int32_t> items) {
    for (const int32_t item : items) {
      const auto value = std::ranges::find(kValueItems, item, &ValueItem::command);
      // Items that don't lead to a menu of values are kept. For the others, the look must exist in
      // the selection, though its values may differ.
      const bool isThere = value == std::end(kValueItems) ||
                           state.GetLook(*LookOfMenu(value->menu)).state != CommonLook::kNone;
      if (isThere) menus.AddCopy(menu.get(), item);
    }
  };
  if (state.text) {
    add(kTextLooks);
    add(kWriting);
  } else if (state.selected.empty()) {
    add(kEmptyPlace);
  } else {
    if (state.chart) {
      const MenuRef kinds = menus.Find(kKindMenus[state.chart->IsInSpace() ? 0 : 1]);
      Str255 title;
      AppendMenuItemText(menu.get(), GetMenuTitle(kinds, title));
      // The title of the kinds was the first thing added to the new menu, so it is item 1; adding
      // something before it would hang the submenu on the wrong item.
      SetMenuItemHierarchicalMenu(menu.get(), 1, kinds);
      add(kOfCharts);
    }
    addLooks(kObjectLooks);
    if (!state.chart) add(kOfObjects);
    // Fonts and sizes are offered for whole objects, too, as long as one of them has a font.
    if (state.GetLook(Look::kFont).state != CommonLook::kNone) add(kTextLooks);
    add(kEditing);
  }
  const int32_t command =
      PopUp(menu.get(), commands, [&] { return PopUpMenuSelect(menu.get(), place.v, place.h, 0); });
  // The state in commands dates from before the menu opened; DoCommand looks at the area afresh.
  if (command != 0) commands.DoCommand(command);
}

// --- Keys of pages in forms, whose own menus have the others ---

int32_t FindKey(MenuRef menu, char key) {
  // Goes into a submenu before moving on to the next item, so of several items with one key, the
  // first in reading order is found.
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    int16_t own = 0;
    MenuRef submenu = nullptr;
    GetItemCmd(menu, item, &own);
    GetMenuItemHierarchicalMenu(menu, item, &submenu);
    if (own == key) return GetCommandOfItem(menu, item);
    const int32_t found = submenu ? FindKey(submenu, key) : 0;
    // A submenu without the key gives 0, and the search goes on with the items behind it.
    if (found != 0) return found;
  }
  return 0;
}

bool TakeMenuKey(ChartArea& area, char key) {
  // The first menu with the key settles the matter: its answer is returned, and later menus aren't
  // tried even if it is false. Keys of Edit are not looked for here.
  for (const int16_t id : kBarMenus)
    if (const int32_t command = FindKey(PageMenus::Get().Find(id), key))
      return PageCommands(area).DoCommand(command);
  return false;
}

// What the program's own menus ask for means the page in front.
bool DoMenuCommand(ChartArea& area, int32_t command) {
  // The program's own commands for printing and page setup are replaced by those of the page, so
  // they pass the same tests and the same menu method.
  if (command == kPrintCommand) command = kPrintPageCommand;
  if (command == kPageSetupCommand) command = kSetUpPageCommand;
  return PageCommands(area).DoCommand(command);
}

}  // namespace

// Fills the table of functions through which the editor reaches these menus, so it has to run
// before a page needs them.
void InstallPageMenus() {
  gChartMenus.showInBar = ShowInBar;
  gChartMenus.updateBar = UpdateBar;
  gChartMenus.run = DoMenuCommand;
  gChartMenus.takeKey = TakeMenuKey;
  gChartMenus.getTitles = TitlesOfAreaBar;
  gChartMenus.popUp = PopUpAreaMenu;
  gChartMenus.showContextMenu = PopUpContextMenu;
  gChartMenus.openDialog = OpenChartPartDialog;
  gChartMenus.pressChartButton = PressChartButton;
  gChartMenus.chooseField = ChooseFieldForText;
  gChartMenus.updateCharts = UpdateCharts;
}

}  // namespace zv
