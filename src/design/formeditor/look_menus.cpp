#include "design/formeditor/look_menus.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "design/formeditor/edit/new_looks.h"
#include "design/formeditor/properties/property_texts.h"
#include "shell/application_menus.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

enum LookMenu : int16_t {
  kFillMenu = 101,
  kLineMenu = 103,
  kLineWidthMenu = 104,
  kPagesMenu = 106,
  kTextMenu = 107,
  kPatternsMenu = 108,
  kFontsMenu = 110,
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
    {kFillMenu, 2, kFillColour, 1},
    {kLineMenu, 1, kLineColour, 0},
    {kLineMenu, 2, kLineColour, 1},
    {kLineWidthMenu, 1, kLineWidth, -1, "0"},
    {kLineWidthMenu, 2, kLineWidth, -1, "1"},
    {kLineWidthMenu, 3, kLineWidth, -1, "2"},
    {kLineWidthMenu, 4, kLineWidth, -1, "3"},
    {kLineWidthMenu, 5, kLineWidth, -1, "4"},
    {kLineWidthMenu, 6, kLineWidth},
    {kPatternsMenu, 1, kFill, 0},
    {kPatternsMenu, 2, kFill, 1},
    {kPatternsMenu, 3, kFill, 2},
    {kPatternsMenu, 5, kFrame, 0},
    {kPatternsMenu, 6, kFrame, 1},
    {kPatternsMenu, 7, kFrame, 2},
};
constexpr int32_t kPlainText = MenuCommand(kTextMenu, 1);

const LookItem* FindItem(int32_t command) {
  const auto found = std::ranges::find_if(
      kItems, [=](const LookItem& item) { return MenuCommand(item.menu, item.item) == command; });
  return found == std::end(kItems) ? nullptr : found;
}

std::string TextOfSwitch(bool isOn) { return TextsOfChoices(kSwitchChoices).at(isOn ? 0 : 1); }

// What the item sets; empty: the user says it.
std::string ValueOf(const LookItem& item, const PropertyRow& row) {
  if (item.isSwitch) return TextOfSwitch(row.text == TextOfSwitch(false));  // off, if some are on
  if (item.choice < 0) return item.value;
  return item.choice < std::ssize(row.choices) ? row.choices[static_cast<size_t>(item.choice)]
                                               : std::string();
}

// With nothing selected that has it, the menus are about new objects.
const PropertyRow* FindLook(const PropertyPanel& panel, int16_t property) {
  const PropertyRow* row = panel.FindLook(property);
  return row ? row : FindNewLook(property);
}

void Set(const PropertyRow& row, const std::string& value) {
  const auto set = row.set;  // the rows change with the value
  if (const std::string fault = set(value); !fault.empty()) Alert(PStr<255>(fault));
}

void AskAndSet(const PropertyRow& row) {
  PStr<255> typed;
  if (AskText(row.name, typed, nullptr) && !typed.IsEmpty()) Set(row, std::string(typed.View()));
}

void MakeTextPlain(LayoutEditor& editor, const PropertyPanel& panel) {
  std::vector<std::function<std::string(std::string_view)>> faces;
  for (const int16_t face : kFaces)
    if (const PropertyRow* row = FindLook(panel, face)) faces.push_back(row->set);
  FormEdit edit(editor, UndoKind::kStyle);
  for (const auto& set : faces) set(TextOfSwitch(false));
}

void Fill(MenuRef menu, const std::vector<std::string>& names) {
  if (!menu) return;
  while (CountMenuItems(menu) > 0) DeleteMenuItem(menu, 1);
  for (const std::string& name : names) AppendMenuItemText(menu, PStr<255>(name));
}

// In place of the items with their names, which it numbers as they are.
void ShowWidthsAsLines(const LayoutEditor& editor, const PropertyRow* row) {
  constexpr int16_t kObjectMenu = 288, kWidthsItem = 6;
  static VCustomMenu& widths =
      *NewCustomMenu(kLineWidthMenu, GridMenuKind::kLineWidths).release();  // of the program's bars
  const MenuRef object = GetApplicationMenu(kObjectMenu);
  if (!object || !widths.GetMenu()) return;
  if (GetApplicationMenu(kLineWidthMenu) != widths.GetMenu())
    SetMenuItemHierarchicalMenu(object, kWidthsItem, widths.GetMenu());
  (row && editor.IsEditable() ? EnableMenuItem : DisableMenuItem)(object, kWidthsItem);
  const auto marked = std::ranges::find_if(kItems, [&](const LookItem& item) {
    return row && !row->text.empty() && item.menu == kLineWidthMenu && row->text == item.value;
  });
  constexpr int16_t kOther = 6;
  widths.SetCurrent(0, !row ? 0 : marked == std::end(kItems) ? kOther : marked->item);
}

CommandState::Mark MarkIf(bool isMarked) {
  return isMarked ? CommandState::kMarked : CommandState::kUnmarked;
}

}  // namespace

std::optional<CommandState> GetLookCommandState(const LayoutEditor& editor,
                                                const PropertyPanel& panel, int32_t command) {
  const int16_t menu = MenuOfCommand(command), item = ItemOfCommand(command);
  if (menu == kPagesMenu) return CommandState{.mark = MarkIf(item == editor.GetPageNumber() + 1)};
  const auto stateOf = [&](int16_t property) {
    const PropertyRow* row = FindLook(panel, property);
    return std::pair(row, CommandState{row && editor.IsEditable()});
  };
  if (menu == kFontsMenu) {
    auto [row, state] = stateOf(kFont);
    const bool isIts = row && item >= 1 && item <= std::ssize(row->choices) &&
                       row->choices[static_cast<size_t>(item - 1)] == row->text;
    state.mark = MarkIf(isIts);
    return state;
  }
  if (command == kPlainText) return stateOf(kBold).second;
  const LookItem* known = FindItem(command);
  if (!known) return {};
  auto [row, state] = stateOf(known->property);
  if (row && known->isSwitch)
    state.mark = MarkIf(row->text == TextOfSwitch(true));
  else if (row)
    state.mark = MarkIf(!row->text.empty() && row->text == ValueOf(*known, *row));
  return state;
}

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
  } else {
    return false;
  }
  return true;
}

void FillLookMenus(const LayoutEditor& editor, const PropertyPanel& panel) {
  constexpr int16_t kTexts = 679, kPage = 27;
  std::vector<std::string> pages;
  for (int32_t page = 0; page <= editor.GetForm().LastPage(); ++page)
    pages.push_back(std::string(GetIndexedString(kTexts, kPage).View()) + std::to_string(page));
  const MenuRef menu = GetApplicationMenu(kPagesMenu), fonts = GetApplicationMenu(kFontsMenu);
  if (menu && CountMenuItems(menu) != std::ssize(pages)) Fill(menu, pages);
  const PropertyRow* row = FindLook(panel, kFont);
  if (fonts && row && CountMenuItems(fonts) != std::ssize(row->choices)) Fill(fonts, row->choices);
  ShowWidthsAsLines(editor, FindLook(panel, kLineWidth));
}

bool SetAppearance(const PropertyPanel& panel, int choice) {
  const PropertyRow* row = panel.FindLook(kAppearance);
  if (!row || choice < 0 || choice >= std::ssize(row->choices)) return false;
  Set(*row, std::string(row->choices[static_cast<size_t>(choice)]));
  return true;
}

}  // namespace zv
