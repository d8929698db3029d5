/*
 * Turns commands of the look menus into values set on property rows, and the texts of those rows
 * back into marks and enabled states. A command carries a menu and an item. It is tried in turn as
 * a page, a font, plain text, an entry of kItems and a cell of kGridItems, in the same order for
 * its state as for its action, so that both agree. FillLookMenus has to run for the grids to be
 * built, attached and marked; they are kept in a static vector between its calls.
 */
#include "design/formeditor/look_menus.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "design/formeditor/edit/new_looks.h"
#include "design/formeditor/properties/chosen_values.h"
#include "design/formeditor/properties/property_texts.h"
#include "resources/design/form_editor.h"
#include "resources/toolbox/menus.h"
#include "shell/application_menus.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

enum LookMenu : int16_t {
  kFillMenu = 101,
  kLineMenu = 103,
  // Stands in kItems as well as in kGridItems: the grid draws it, while its items 1 to 6 are found
  // in kItems first and act like those of a plain menu.
  kLineWidthMenu = 104,
  kPagesMenu = 106,
  kTextMenu = 107,
  kPatternsMenu = 108,
  kFontsMenu = 110,
  // With a cell for each value.
  kFillColoursMenu = 112,
  kLineColoursMenu = 113,
  kBothColoursMenu = 114,
  kFillPatternsMenu = 115,
  kFramePatternsMenu = 116,
};

// By the items of their names.
enum LookProperty : int16_t {
  kFont = 19,
  kSize = 20,
  kBold = 21,
  kItalic = 22,
  kUnderline = 23,
  kAlignment = 24,
  kLineColour = 25,
  kFillColour = 26,
  kLineWidth = 27,
  kAppearance = 29,
  kFill = 94,
  kFrame = 95,
  kOutline = 182,
  kShadow = 183,
};
constexpr int16_t kFaces[] = {kBold, kItalic, kUnderline, kOutline, kShadow};

struct LookItem {
  LookMenu menu;
  int16_t item;
  LookProperty property;
  // Index from 0 into the choices of the row, so their order there must fit this table. Below 0,
  // value counts instead.
  int8_t choice = -1;      // of those that the property has
  const char* value = "";  // where it has none; empty: the user types it
  bool isSwitch = false;
};
constexpr LookItem kItems[] = {
    {kTextMenu, 2, kBold, -1, "", true},
    {kTextMenu, 3, kItalic, -1, "", true},
    {kTextMenu, 4, kUnderline, -1, "", true},
    {kTextMenu, 5, kOutline, -1, "", true},
    {kTextMenu, 6, kShadow, -1, "", true},
    {kTextMenu, 8, kAlignment, 0},
    {kTextMenu, 9, kAlignment, 1},
    {kTextMenu, 10, kAlignment, 2},
    {kTextMenu, 11, kAlignment, 3},
    {kTextMenu, 13, kSize, -1, "9"},
    {kTextMenu, 14, kSize, -1, "10"},
    {kTextMenu, 15, kSize, -1, "12"},
    {kTextMenu, 16, kSize, -1, "14"},
    {kTextMenu, 17, kSize, -1, "18"},
    {kTextMenu, 18, kSize, -1, "24"},
    {kTextMenu, 19, kSize, -1, "36"},
    {kTextMenu, 20, kSize},
    {kFillMenu, 1, kFillColour, 0},
    {kLineMenu, 1, kLineColour, 0},
    {kLineWidthMenu, 1, kLineWidth, -1, "0"},
    {kLineWidthMenu, 2, kLineWidth, -1, "1"},
    {kLineWidthMenu, 3, kLineWidth, -1, "2"},
    {kLineWidthMenu, 4, kLineWidth, -1, "3"},
    {kLineWidthMenu, 5, kLineWidth, -1, "4"},
    {kLineWidthMenu, 6, kLineWidth},
    {kPatternsMenu, 1, kFill, 0},
    {kPatternsMenu, 2, kFill, 1},
    {kPatternsMenu, 5, kFrame, 0},
    {kPatternsMenu, 6, kFrame, 1},
};
constexpr int16_t kObjectMenu = 288, kOtherColourText = 172;
// Has no entry in kItems, since it sets several properties at once; it must be tested before
// FindItem is asked.
constexpr int32_t kPlainText = MenuCommand(kTextMenu, 1);

const LookItem* FindItem(int32_t command) {
  const auto found = std::ranges::find_if(
      kItems, [=](const LookItem& item) { return MenuCommand(item.menu, item.item) == command; });
  return found == std::end(kItems) ? nullptr : found;
}

// Relies on kSwitchChoices naming the on state first and the off state second.
std::string TextOfSwitch(bool isOn) { return TextsOfChoices(kSwitchChoices).at(isOn ? 0 : 1); }

// What the item sets; empty: the user says it.
std::string ValueOf(const LookItem& item, const PropertyRow& row) {
  // A row that reads off is switched on. Any other text, also the empty one, gives off, so a
  // second choice of the item then switches all on.
  if (item.isSwitch) return TextOfSwitch(row.text == TextOfSwitch(false));  // off, if some are on
  if (item.choice < 0) return item.value;
  // A choice past the end of the row's list gives an empty text, which DoLookCommand treats like a
  // value to be typed.
  return item.choice < std::ssize(row.choices) ? row.choices[static_cast<size_t>(item.choice)]
                                               : std::string();
}

// With nothing selected that has it, the menus are about new objects.
const PropertyRow* FindLook(const PropertyPanel& panel, int16_t property) {
  const PropertyRow* row = panel.FindLook(property);
  return row ? row : FindNewLook(property);
}

// The value comes by reference and must not point into the row, which may be gone once the setter
// has run. Callers that take a choice of the row therefore pass a copy.
void Set(const PropertyRow& row, const std::string& value) {
  const auto set = row.set;  // the rows change with the value
  if (const std::string fault = set(value); !fault.empty()) Alert(PStr<255>(fault));
}

void AskAndSet(const PropertyRow& row) {
  // If AskText returns false or the text is empty, the property keeps its value.
  PStr<255> typed;
  if (AskText(row.name, typed, nullptr) && !typed.IsEmpty()) Set(row, std::string(typed.View()));
}

// Gathers copies of the setters before it calls the first, because setting one face changes the
// rows and would leave pointers to the others stale. The FormEdit spans all the calls. A face
// without a row is passed over.
void MakeTextPlain(LayoutEditor& editor, const PropertyPanel& panel) {
  std::vector<std::function<std::string(std::string_view)>> faces;
  for (const int16_t face : kFaces)
    if (const PropertyRow* row = FindLook(panel, face)) faces.push_back(row->set);
  FormEdit edit(editor, UndoKind::kStyle);
  for (const auto& set : faces) set(TextOfSwitch(false));
}

void Fill(MenuRef menu, const std::vector<std::string>& names) {
  // A menu that isn't there is left alone. Otherwise the old items go first, from the front, as
  // the rest move up to 1 each time.
  if (!menu) return;
  while (CountMenuItems(menu) > 0) DeleteMenuItem(menu, 1);
  for (const std::string& name : names) AppendMenuItemText(menu, PStr<255>(name));
}

// --- Menus with a cell for each value ---

// Where one stands. A second property has a grid of its own.
struct GridItem {
  LookMenu menu;
  int32_t above;  // the item that leads there
  // No property has the value 0, so an empty second means that there is one grid.
  LookProperty property, second = {};
};
// FillGrids keeps the grid of an entry at the same index in its own vector.
constexpr GridItem kGridItems[] = {
    {kLineWidthMenu, MenuCommand(kObjectMenu, 6), kLineWidth},
    {kFillColoursMenu, MenuCommand(kFillMenu, 2), kFillColour},
    {kLineColoursMenu, MenuCommand(kLineMenu, 2), kLineColour},
    {kBothColoursMenu, MenuCommand(kTextMenu, 22), kLineColour, kFillColour},
    {kFillPatternsMenu, MenuCommand(kPatternsMenu, 3), kFill},
    {kFramePatternsMenu, MenuCommand(kPatternsMenu, 7), kFrame},
};

const GridItem* FindGridItem(int16_t menu) {
  const auto found = std::ranges::find(kGridItems, menu, &GridItem::menu);
  return found == std::end(kGridItems) ? nullptr : found;
}

bool IsOfPatterns(const GridItem& item) {
  return item.property == kFill || item.property == kFrame;
}

// Whichever way the grid is made, it ends up with the menu number of its entry, by which
// FindGridItem knows the commands of its cells. ShowCurrent relies on the types chosen here.
std::unique_ptr<VCustomMenu> MakeGrid(const GridItem& item) {
  if (item.menu == kLineWidthMenu) return NewCustomMenu(item.menu, GridMenuKind::kLineWidths);
  if (item.second) return NewCustomMenu(item.menu, GridMenuKind::kTwoColours);
  std::unique_ptr<VCustomMenu> grid;
  if (IsOfPatterns(item))
    grid = std::make_unique<VPatternMenu>(0);
  else
    grid = std::make_unique<VColorMenu>(0, std::vector{NameOfProperty(kOtherColourText)});
  SetMenuID(grid->GetMenu(), item.menu);
  return grid;
}

// Cells are numbered like the items of the width menu: "3" is item 4, "7" isn't listed and gives
// 6, and an empty text gives 0. Without the test for an empty text, it would match item 6, whose
// value is empty too.
int32_t CellOfWidth(const std::string& text) {
  constexpr int16_t kOther = 6;
  const auto found = std::ranges::find_if(kItems, [&](const LookItem& item) {
    return item.menu == kLineWidthMenu && !text.empty() && text == item.value;
  });
  return text.empty() ? 0 : found == std::end(kItems) ? kOther : found->item;
}

void ShowCurrent(const GridItem& item, VCustomMenu& grid, const std::string& first,
                 const std::string& second) {
  if (item.menu == kLineWidthMenu) return grid.SetCurrent(0, CellOfWidth(first));
  if (IsOfPatterns(item)) return grid.SetCurrent(0, MenuPatternOfText(first));
  // The cast holds because MakeGrid makes a VColorMenu for just those entries that are left here:
  // no widths, no patterns, no second property. Keep the tests of both in step.
  if (!item.second) return static_cast<VColorMenu&>(grid).ShowCurrent(MenuColourOfText(first));
  grid.SetCurrent(0, CellOfColour(MenuColourOfText(first)));
  grid.SetCurrent(1, CellOfColour(MenuColourOfText(second)));
}

// Each leads from its item, and marks what is selected.
void FillGrids(const PropertyPanel& panel) {
  struct Grid {
    std::unique_ptr<VCustomMenu> menu;
    // The "?" differs from the empty text of a property without a row, so the first pass doesn't
    // skip ShowCurrent.
    std::string first = "?", second = {};  // as it shows them
  };
  // Never deleted, so the menus attached to the bar keep their owners as long as the program runs.
  static std::vector<Grid>& grids = *new std::vector<Grid>(std::size(kGridItems));  // of the bars
  const auto textOf = [&](LookProperty property) {
    const PropertyRow* row = property ? FindLook(panel, property) : nullptr;
    return row ? row->text : std::string();
  };
  for (size_t i = 0; i < std::size(kGridItems); ++i) {
    const GridItem& item = kGridItems[i];
    Grid& grid = grids[i];
    if (!grid.menu) grid.menu = MakeGrid(item);
    const MenuRef above = GetApplicationMenu(MenuOfCommand(item.above));
    MenuRef shown = nullptr;
    if (above) GetMenuItemHierarchicalMenu(above, ItemOfCommand(item.above), &shown);
    // Attached again only if another menu hangs there, as when the menu above was replaced.
    if (above && shown != grid.menu->GetMenu())
      SetMenuItemHierarchicalMenu(above, ItemOfCommand(item.above), grid.menu->GetMenu());
    std::string first = textOf(item.property), second = textOf(item.second);
    // Nothing is marked anew while the texts are the same as at the last pass.
    if (first == grid.first && second == grid.second) continue;
    ShowCurrent(item, *grid.menu, first, second);
    grid.first = std::move(first);
    grid.second = std::move(second);
  }
}

// Of one cell; behind those of one grid stand those of the second, or other colours.
void SetByCell(const PropertyPanel& panel, const GridItem& item, int16_t cell) {
  // Cells count from 1 through both grids: kCells + 3 is cell 3 of the second property. With one
  // grid, a cell past the colours stands for the other colours.
  const bool isSecond = item.second && cell > VColorMenu::kCells;
  const PropertyRow* row = FindLook(panel, isSecond ? item.second : item.property);
  if (!row) return;
  if (IsOfPatterns(item)) return Set(*row, std::to_string(cell));
  if (isSecond) cell = static_cast<int16_t>(cell - VColorMenu::kCells);
  const std::vector<uint32_t> colours = LoadMenuColours();
  // Cell 1 is colour 0. Past the last colour, the row gets the name of the other colours as its
  // value, and its setter has to deal with that.
  Set(*row, cell <= std::ssize(colours) ? TextOfMenuColour(colours[static_cast<size_t>(cell - 1)])
                                        : NameOfProperty(kOtherColourText));
}

CommandState::Mark MarkIf(bool isMarked) {
  return isMarked ? CommandState::kMarked : CommandState::kUnmarked;
}

}  // namespace

// Returns nothing for a command that belongs to none of these menus.
std::optional<CommandState> GetLookCommandState(const LayoutEditor& editor,
                                                const PropertyPanel& panel, int32_t command) {
  const int16_t menu = MenuOfCommand(command), item = ItemOfCommand(command);
  // Pages count from 0 and items from 1, so page 0 is marked at item 1.
  if (menu == kPagesMenu) return CommandState{.mark = MarkIf(item == editor.GetPageNumber() + 1)};
  const auto stateOf = [&](int16_t property) {
    const PropertyRow* row = FindLook(panel, property);
    return std::pair(row, CommandState{row && editor.IsEditable()});
  };
  if (menu == kFontsMenu) {
    auto [row, state] = stateOf(kFont);
    // The range is checked before the choice is read, since the item may lie outside the row's
    // list.
    const bool isIts = row && item >= 1 && item <= std::ssize(row->choices) &&
                       row->choices[static_cast<size_t>(item - 1)] == row->text;
    state.mark = MarkIf(isIts);
    return state;
  }
  // Bold stands for all the faces here.
  if (command == kPlainText) return stateOf(kBold).second;
  const LookItem* known = FindItem(command);
  if (const GridItem* grid = known ? nullptr : FindGridItem(menu)) {
    const CommandState first = stateOf(grid->property).second;
    // The menu of two colours can be used if either property can be set.
    return first.isPossible || !grid->second ? first : stateOf(grid->second).second;
  }
  if (!known) return {};
  auto [row, state] = stateOf(known->property);
  // A switch is marked if its row reads on. For the others, the test for an empty text keeps the
  // item for typed values unmarked, as its own value is empty as well.
  if (row && known->isSwitch)
    state.mark = MarkIf(row->text == TextOfSwitch(true));
  else if (row)
    state.mark = MarkIf(!row->text.empty() && row->text == ValueOf(*known, *row));
  return state;
}

// True says that the command belongs to these menus, even if nothing was set because no row was
// found; false leaves it to the caller.
bool DoLookCommand(LayoutEditor& editor, const PropertyPanel& panel, int32_t command) {
  const int16_t menu = MenuOfCommand(command), item = ItemOfCommand(command);
  if (menu == kPagesMenu) {
    editor.GotoPage(item - 1);
  } else if (menu == kFontsMenu) {
    const PropertyRow* row = FindLook(panel, kFont);
    if (row && item <= std::ssize(row->choices))
      Set(*row, std::string(row->choices[static_cast<size_t>(item - 1)]));
  } else if (command == kPlainText) {
    MakeTextPlain(editor, panel);
  } else if (const LookItem* known = FindItem(command)) {
    const PropertyRow* row = FindLook(panel, known->property);
    if (!row) return true;
    const std::string value = ValueOf(*known, *row);
    value.empty() ? AskAndSet(*row) : Set(*row, value);
  } else if (const GridItem* grid = FindGridItem(menu)) {
    SetByCell(panel, *grid, item);
  } else {
    return false;
  }
  return true;
}

void FillLookMenus(const LayoutEditor& editor, const PropertyPanel& panel) {
  std::vector<std::string> pages;
  // LastPage is itself a page: if it is 2, the items are for pages 0, 1 and 2.
  for (int32_t page = 0; page <= editor.GetForm().LastPage(); ++page)
    pages.push_back(TextOf(kPageOfFormText) + std::to_string(page));
  const MenuRef menu = GetApplicationMenu(kPagesMenu), fonts = GetApplicationMenu(kFontsMenu);
  // Comparing the counts is enough for pages, as their names follow from their numbers.
  if (menu && CountMenuItems(menu) != std::ssize(pages)) Fill(menu, pages);
  const PropertyRow* row = FindLook(panel, kFont);
  if (fonts && row && CountMenuItems(fonts) != std::ssize(row->choices)) Fill(fonts, row->choices);
  FillGrids(panel);
}

bool SetAppearance(const PropertyPanel& panel, int choice) {
  // Asks the panel itself, not the settings for new objects, so without a fitting selection the
  // result is false. True means that the value was handed to Set, which may still have shown a
  // fault.
  const PropertyRow* row = panel.FindLook(kAppearance);
  if (!row || choice < 0 || choice >= std::ssize(row->choices)) return false;
  Set(*row, std::string(row->choices[static_cast<size_t>(choice)]));
  return true;
}

}  // namespace zv
