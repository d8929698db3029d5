/*
 * Builds pop-up menus of fields, tables, methods and commands whose items carry a reference, so
 * the caller learns from that number and not from the text what was picked. The builders go
 * through MakeMenu and AddItem; where there are two levels, a submenu is filled first and then
 * hung under an item by AddSubmenu. BuildTableMenu hands its options on to BuildFieldMenu, so
 * order and visibility hold on both levels.
 */
#include "data/structure/chooser_menus.h"

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "net/protocol/resource_types.h"
#include "platform/files/resources.h"
#include "resources/lang/commands.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int16_t kFontSize = 9;
constexpr size_t kMostMethods = 200, kMethodsOfGroup = 40;
constexpr int16_t kFirstFieldMenu = 2000, kFirstMethodMenu = 3000, kFirstThemeMenu = 10;
constexpr int16_t kThemeNames = 4, kCommandNames = 8;

OwnedMenu MakeMenu(int16_t id) {
  OwnedMenu menu(NewMenu(id, ""_p));
  SetMenuFont(menu.get(), 0, kFontSize);
  return menu;
}

// AppendMenuItemText takes the text as it stands, so characters such as ; or ( in a name get no
// special meaning, as they would with AppendMenu. The new item is the last one, so the count is
// its number.
int16_t AddItem(MenuRef menu, PView text, intptr_t reference) {
  AppendMenuItemText(menu, PStr<255>(text));
  const auto item = static_cast<int16_t>(CountMenuItems(menu));
  SetMenuItemRefCon(menu, item, reference);
  return item;
}

// The submenus keep the numbers by which they were always known.
void AddSubmenu(MenuRef menu, PView text, intptr_t reference, const OwnedMenu& submenu) {
  SetMenuItemHierarchicalMenu(menu, AddItem(menu, text, reference), submenu.get());
}

std::vector<int16_t> TablesToShow(const FieldMenuOptions& options) {
  std::vector<int16_t> tables;
  if (options.order == ListOrder::kTitles) {
    for (const VisibleTable& table : BuildVisibleTableList(options.order)) {
      tables.push_back(table.table);
    }
  } else {
    for (int16_t table = 1; table <= CountTables(); ++table) tables.push_back(table);
  }
  // Runs behind both branches: a table without a plain field drops out of either order unless
  // invisible ones are asked for.
  if (!options.showsInvisible) {
    std::erase_if(tables, [](int16_t table) {
      return IsTableInvisible(table) || TableHasNoPlainField(table);
    });
  }
  return tables;
}

}  // namespace

OwnedMenu BuildFieldMenu(int16_t menuId, TableDefinition definition,
                         const FieldMenuOptions& options) {
  OwnedMenu menu = MakeMenu(menuId);
  const bool byTitles = options.order == ListOrder::kTitles;
  for (const int16_t field : FieldsInOrder(definition, options.order)) {
    const FieldRecord& record = definition.Field(field);
    if (record.IsInvisible() && !options.showsInvisible) continue;
    const PStr<31> name = byTitles ? GetFieldDisplayName(definition, field) : record.name;
    // Field 5 of table 3 becomes 3 * 1024 + 5 = 3077, which the functions in the header split
    // again by division and remainder. Field numbers must stay below 1024 for that.
    const int16_t item = AddItem(menu.get(), name, FieldMenuReference(definition->number, field));
    const std::span<const uint8_t> disabled = options.disabledTypes;
    // Goes by the item number that AddItem returned, since skipped fields and the order by titles
    // make it differ from the field's number.
    if (std::find(disabled.begin(), disabled.end(), record.type) != disabled.end()) {
      DisableMenuItem(menu.get(), item);
    }
  }
  return menu;
}

OwnedMenu BuildTableMenu(int16_t menuId, const FieldMenuOptions& options) {
  OwnedMenu menu = MakeMenu(menuId);
  // Counts the submenus, not the tables: if table 2 is left out, table 3 gets 2001. Which table it
  // is can be told only by the reference.
  int16_t submenuId = kFirstFieldMenu;
  for (const int16_t table : TablesToShow(options)) {
    const TableDefinition definition = GetTable(table);
    const bool byTitles = options.order == ListOrder::kTitles;
    const PStr<31> name = byTitles ? GetTableDisplayName(definition) : GetTableName(table);
    AddSubmenu(menu.get(), name, FieldMenuReference(table, 0),
               BuildFieldMenu(submenuId++, definition, options));
  }
  return menu;
}

OwnedMenu BuildMethodMenu(int16_t menuId, bool showsHidden) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  std::vector<int16_t> shown;
  for (size_t i = 0; i < methods.size(); ++i) {
    const bool isHidden = methods[i].IsHidden() && !showsHidden;
    if (!isHidden && IsModuleObjectVisible(kCodeType, methods[i].codeId)) {
      shown.push_back(static_cast<int16_t>(i + 1));
    }
  }
  // Sorts method numbers, which start at 1, and not the records, so the references still fit the
  // method list afterwards. Methods with equal names keep the order of that list.
  std::stable_sort(shown.begin(), shown.end(), [&](int16_t a, int16_t b) {
    return CompareKeyStrings(methods[a - 1].name, methods[b - 1].name) == kFirstTextBefore;
  });
  const auto addMethods = [&](const OwnedMenu& menu, std::span<const int16_t> numbers) {
    for (const int16_t method : numbers) AddItem(menu.get(), methods[method - 1].name, method);
  };
  OwnedMenu menu = MakeMenu(menuId);
  if (shown.size() <= kMostMethods) {
    addMethods(menu, shown);
    return menu;
  }
  int16_t submenuId = kFirstMethodMenu;
  // With 201 methods this makes five submenus of 40 and a sixth of one, whose title shows the same
  // name on both sides of the dash. The title items have reference 0, which is no method's number.
  for (std::span<const int16_t> rest = shown; !rest.empty();) {
    const auto group = rest.first(std::min(rest.size(), kMethodsOfGroup));
    rest = rest.subspan(group.size());
    const OwnedMenu submenu = MakeMenu(submenuId++);
    addMethods(submenu, group);
    const std::string first(methods[group.front() - 1].name.View()),
        last(methods[group.back() - 1].name.View());
    AddSubmenu(menu.get(), PStr<255>(first + " \xD0 " + last), 0, submenu);  // a dash
  }
  return menu;
}

OwnedMenu BuildCommandThemeMenu(int16_t menuId) {
  OwnedMenu menu = MakeMenu(menuId);
  // A byte for each command: the number of its theme.
  const Handle themes = GetResource("FON#"_4, kThemeNames);
  const int32_t commands = themes ? GetHandleSize(themes) : 0;
  // Ends at the first empty theme name, so themes must be numbered without a gap. If the resource
  // is missing, commands is 0 and the themes appear with empty submenus.
  for (int16_t theme = 1;; ++theme) {
    const PStr<255> name = GetIndexedString(kCommandThemeTexts[theme]);
    if (name.IsEmpty()) return menu;
    const OwnedMenu submenu = MakeMenu(static_cast<int16_t>(kFirstThemeMenu + theme - 1));
    for (int16_t command = 1; command <= commands; ++command) {
      // The byte at offset 0 belongs to command 1. Without the cast, themes from 128 up would
      // compare as negative where char is signed.
      if (static_cast<uint8_t>((*themes)[command - 1]) != theme) continue;
      AddItem(submenu.get(), GetIndexedString(kCommandNames, command), command);
    }
    AddSubmenu(menu.get(), name, theme, submenu);
  }
}

}  // namespace zv
