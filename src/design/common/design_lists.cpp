/*
 * Reads tables, fields, forms, methods, commands and other parts of a database into trees of
 * DesignRow, then fits the rows of a shared DesignList to them. RowsOf picks the reader for a
 * kind, and Show compares its result with what the list holds, so that surviving rows keep their
 * HListItem. Live lists stand in gLists, where GetDesignList finds them for sharing.
 * FollowDesignLists has to run once to register the listeners; these only set fIsOld, and
 * UpdateDesignLists does the reading later.
 */
#include "design/common/design_lists.h"

#include <algorithm>
#include <utility>

#include "data/assets/picture_library.h"
#include "data/structure/chooser_names.h"
#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "design/common/named_tables.h"
#include "lang/interp/process/code_descriptor.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/tokens/plugin_help.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "net/link/menu_bar_load.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/fonts.h"
#include "plugins/plugin_table.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// The field's type is added to this, so the icons have to be numbered in the order of the field
// types.
constexpr IconRef kFirstFieldIcon = 1150;

// The resources that lists are made from.
constexpr ResType kSources[] = {
    kStructureType,       kTableNamesType,  kTableType,   kTableFormsType, kMethodsType,
    kDatabaseMethodsType, kChoiceListsType, kMenuBarType, kMenuBarsType,   kPicturesType};

// Holds no references: the constructor adds a list and the destructor removes it, so being in here
// doesn't keep a list alive.
std::vector<DesignList*> gLists;  // that somebody has

// What a list is to show, before it is compared with what it shows.
}  // namespace

// Stands outside the unnamed namespace because the header declares it for DesignList::Show.
struct DesignRow {
  DesignItem item;
  std::string text;
  uint8_t style = 0;
  IconRef icon = 0;
  std::vector<DesignRow> below = {};
};

namespace {

using Row = DesignRow;
using Rows = std::vector<Row>;

// The sort is stable, so rows whose texts compare as equal stay in the order in which they were
// read.
void SortByText(Rows& rows) {
  std::ranges::stable_sort(rows, [](const Row& a, const Row& b) {
    return CompareKeyStrings(a.text, b.text) == kFirstTextBefore;
  });
}

// Calls itself for subtables, so their fields hang below the field that holds them, to any depth.
Rows FieldRows(TableDefinition table) {
  Rows rows;
  for (int16_t number = 1; number <= table.FieldCount(); ++number) {
    const FieldRecord& field = table.Field(number);
    rows.push_back({.item = {DesignKind::kField, table, number, 0, PStr<63>(field.name)},
                    .text = std::string(field.name.View()),
                    .style = field.IsIndexed() ? kFaceBold : kFacePlain,
                    .icon = kFirstFieldIcon + field.type});
    if (field.IsSubtable()) rows.back().below = FieldRows(table.Subtable(number));
  }
  return rows;
}

Row TableRow(int16_t table) {
  const PStr<31> name = GetTableName(table);
  return {.item = {DesignKind::kTable, GetTable(table), 0, GetDefinitionResource(GetTable(table)),
                   PStr<63>(name)},
          .text = std::string(name.View()),
          .icon = IconOfKind(DesignKind::kTable)};
}

Rows FormRows(TableDefinition table) {
  Rows rows;
  for (int16_t position = 1; position <= table.FormCount(); ++position) {
    const FormRecord& form = table.Form(position);
    if (IsModuleObjectVisible(kFormType, form.id))
      rows.push_back({.item = {DesignKind::kForm, table, 0, form.id, PStr<63>(form.name)},
                      .text = std::string(form.name.View()),
                      .icon = IconOfKind(DesignKind::kForm)});
  }
  return rows;
}

// The function passed in decides what hangs below each table. A table hidden by its module is left
// out together with its branch, while one with nothing below it is still listed.
Rows TableRows(Rows (*below)(TableDefinition)) {
  Rows rows;
  for (int16_t table = 1; table <= CountTables(); ++table) {
    if (!IsModuleObjectVisible(kTableType, table)) continue;
    rows.push_back(TableRow(table));
    rows.back().below = below(GetTable(table));
  }
  return rows;
}

Rows MethodRows() {
  Rows rows;
  for (const MethodRecord& method : ProjectMethods())
    if (IsModuleObjectVisible(kCodeType, method.codeId))
      rows.push_back({.item = {DesignKind::kMethod, {}, 0, method.codeId, PStr<63>(method.name)},
                      .text = std::string(method.name.View()),
                      .icon = IconOfKind(DesignKind::kMethod)});
  SortByText(rows);
  return rows;
}

// MethodRows has sorted its rows already, so the database methods stay in front in the order of
// their numbers.
Rows AllMethodRows() {
  Rows rows;
  for (const DesignItem& method : ListDatabaseMethods())
    rows.push_back({.item = method,
                    .text = std::string(method.name.View()),
                    .icon = IconOfKind(DesignKind::kDatabaseMethod)});
  std::ranges::move(MethodRows(), std::back_inserter(rows));
  return rows;
}

Rows ChoiceListRows() {
  Rows rows;
  for (const NamedEntry& list : ListNamedEntries(kChoiceListTable)) {
    // The id is the place among the named entries and has to be taken before the sort: the third
    // entry keeps id 3 even if it is shown first. Leaving out entries in this loop would shift the
    // ids of those behind them.
    const auto position = static_cast<int16_t>(rows.size() + 1);
    rows.push_back({.item = {DesignKind::kChoiceList, {}, 0, position, PStr<63>(list.name)},
                    .text = std::string(list.name.View()),
                    .icon = IconOfKind(DesignKind::kChoiceList)});
  }
  SortByText(rows);
  return rows;
}

Rows MenuBarRows() {
  Rows rows;
  for (int16_t bar = 1; bar <= std::ssize(gMenuBars); ++bar) {
    const int16_t id = gMenuBars[bar - 1];
    // Visibility goes by the resource id, but the item carries the bar's place. Skipped bars still
    // count: with the second of three deleted, the rows have the ids 1 and 3.
    if (id == kDeletedMenuBar || !IsModuleObjectVisible(kMenuBarType, id)) continue;
    const PStr<80> name = MenuBarName(bar, id);
    rows.push_back({.item = {DesignKind::kMenuBar, {}, 0, bar, PStr<63>(name)},
                    .text = std::string(name.View()),
                    .icon = IconOfKind(DesignKind::kMenuBar)});
  }
  return rows;
}

Rows PictureRows() {
  Rows rows;
  for (const LibraryPicture& picture : ListLibraryPictures())
    rows.push_back({.item = {DesignKind::kPicture, {}, 0, picture.id, PStr<63>(picture.name)},
                    .text = std::string(picture.name.View()),
                    .icon = IconOfKind(DesignKind::kPicture)});
  return rows;
}

Row CommandRow(int16_t command) {
  const std::string_view name = CommandName(command);
  return {.item = {DesignKind::kCommand, {}, 0, command, PStr<63>(name)},
          .text = std::string(name)};
}

Rows CommandRows() {
  Rows rows;
  for (int16_t command = 1; command <= CountCommandNames(); ++command)
    if (const std::string_view name = CommandName(command); !name.empty() && name[0] != '@')
      rows.push_back(CommandRow(command));
  SortByText(rows);
  return rows;
}

Rows CommandThemeRows() {
  Rows rows;
  for (const CommandTheme& theme : CommandThemes()) {
    // A heading has only a text. Its item stays kNone, which makes ItemOf answer null for it.
    rows.push_back({.text = std::string(theme.name)});
    std::ranges::transform(theme.commands, std::back_inserter(rows.back().below), CommandRow);
  }
  return rows;
}

Rows ConstantRows() {
  Rows rows;
  for (const PluginConstant& constant : PluginConstants())
    rows.push_back(
        {.item = {DesignKind::kConstant, {}, constant.item, constant.list, PStr<63>(constant.name)},
         .text = std::string(constant.name.View())});
  SortByText(rows);
  return rows;
}

Row PluginCommandRow(int16_t command) {
  // Command numbers start at 1, the vector at 0.
  const PStr<31>& name = gPluginNames.commands[static_cast<size_t>(command - 1)].name;
  return {.item = {DesignKind::kPluginCommand, {}, 0, command, PStr<63>(name)},
          .text = std::string(name.View())};
}

bool CanBeNamed(int16_t command) {
  const PStr<31>& name = gPluginNames.commands[static_cast<size_t>(command - 1)].name;
  // Characters of a PStr count from 1, unlike those of the string_view in CommandRows. The test
  // for an empty name has to come first.
  return !name.IsEmpty() && name[1] != '@';
}

// Below their themes, if the plug-in has some.
Rows CommandsOfOnePlugin(int16_t plugin) {
  Rows rows;
  for (const PluginTheme& theme : ThemesOfPlugin(plugin)) {
    rows.push_back({.text = theme.name});
    for (const int16_t command : theme.commands)
      if (CanBeNamed(command)) rows.back().below.push_back(PluginCommandRow(command));
    SortByText(rows.back().below);
  }
  // Themes win: if the plug-in has some, a command that is in none of them isn't listed. Otherwise
  // its commands are found by their owner and stay in the order of their numbers.
  if (!rows.empty()) return rows;
  for (int16_t command = 1; command <= std::ssize(gPluginNames.commands); ++command)
    if (gPluginNames.commands[static_cast<size_t>(command - 1)].owner == plugin &&
        CanBeNamed(command))
      rows.push_back(PluginCommandRow(command));
  return rows;
}

Rows PluginCommandRows() {
  Rows rows;
  for (int16_t plugin = 1; plugin <= std::ssize(gPluginNames.plugins); ++plugin) {
    const PlugInRecord* record = PluginOfNumber(plugin);
    Rows commands = CommandsOfOnePlugin(plugin);
    // A plug-in without a command that can be named gets no row, so places in this list can differ
    // from plug-in numbers.
    if (!commands.empty())
      rows.push_back({.text = record ? std::string(record->name.View()) : std::string(),
                      .below = std::move(commands)});
  }
  return rows;
}

// The number is a place in the list from PluginCommandRows, not a plug-in number. If the second of
// three plug-ins has no commands to show, 2 means the third plug-in. 0 gives all of them, and a
// number past the end gives no rows.
Rows CommandsOfPlugin(int16_t number) {
  Rows plugins = PluginCommandRows();
  if (number == 0) return plugins;
  return number <= std::ssize(plugins) ? std::move(plugins[static_cast<size_t>(number - 1)].below)
                                       : Rows();
}

Rows MacroRows() {
  Rows rows;
  int16_t number = 0;
  for (const std::string& name : gMacroNames()) {
    // Counted before the test for an empty name, so that the id stays the macro's place: of "A",
    // "" and "B", the rows get 1 and 3.
    ++number;
    if (!name.empty())
      rows.push_back({.item = {DesignKind::kMacro, {}, 0, number, PStr<63>(name)}, .text = name});
  }
  return rows;
}

Rows RowsOf(DesignListKind kind, int16_t parameter) {
  switch (kind) {
    case DesignListKind::kTables: return TableRows(FieldRows);
    case DesignListKind::kFields: return FieldRows(GetTable(parameter));
    case DesignListKind::kForms:
      return parameter == 0 ? TableRows(FormRows) : FormRows(GetTable(parameter));
    case DesignListKind::kMethods: return MethodRows();
    case DesignListKind::kAllMethods: return AllMethodRows();
    case DesignListKind::kChoiceLists: return ChoiceListRows();
    case DesignListKind::kMenuBars: return MenuBarRows();
    case DesignListKind::kPictures: return PictureRows();
    case DesignListKind::kCommands: return CommandRows();
    case DesignListKind::kCommandThemes: return CommandThemeRows();
    case DesignListKind::kConstants: return ConstantRows();
    case DesignListKind::kPluginCommands: return CommandsOfPlugin(parameter);
    case DesignListKind::kMacros: return MacroRows();
  }
  return {};
}

// Each type named here has to be in kSources as well, or no listener is registered for it and its
// changes go unnoticed. Kinds that fall to the default don't follow resources; RefreshMacroLists
// takes care of the macros.
std::vector<ResType> SourcesOf(DesignListKind kind) {
  switch (kind) {
    case DesignListKind::kTables:
    case DesignListKind::kFields: return {kTableType, kStructureType, kTableNamesType};
    case DesignListKind::kForms: return {kTableFormsType, kStructureType, kTableNamesType};
    case DesignListKind::kMethods: return {kMethodsType};
    case DesignListKind::kAllMethods: return {kMethodsType, kDatabaseMethodsType};
    case DesignListKind::kChoiceLists: return {kChoiceListsType};
    case DesignListKind::kMenuBars: return {kMenuBarType, kMenuBarsType};
    case DesignListKind::kPictures: return {kPicturesType};
    default: return {};
  }
}

// The same thing, whatever it is called now.
bool IsSame(const DesignItem& a, const DesignItem& b) {
  return a.kind == b.kind && a.table == b.table && a.field == b.field && a.id == b.id &&
         (a || a.name.View() == b.name.View());
}

}  // namespace

// Fills itself at once, so whoever gets a new list can use its rows without waiting for
// UpdateDesignLists.
DesignList::DesignList(DesignListKind kind, int16_t parameter) : kind(kind), parameter(parameter) {
  gLists.push_back(this);
  Update();
}

DesignList::~DesignList() { std::erase(gLists, this); }

const DesignItem* DesignList::ItemOf(const HListItem& row) const {
  const auto found = fItems.find(&row);
  return found == fItems.end() || !found->second ? nullptr : &found->second;
}

HListItem* DesignList::RowOf(const DesignItem& item) const {
  // Goes through all known rows, since the map is keyed by row and not by item. An item of kind
  // kNone finds nothing.
  for (const auto& [row, known] : fItems)
    if (item && IsSame(known, item)) return const_cast<HListItem*>(row);
  return nullptr;
}

void DesignList::Update() {
  // Cleared before reading, so that a change reported meanwhile marks the list as old again.
  fIsOld = false;
  Show(RowsOf(kind, parameter), nullptr);
}

// Has to run while the row and its children still exist, as it walks them. An entry left behind
// would keep the address of a deleted row, which a new row might get later.
void DesignList::Forget(HListItem& row) {
  for (HListItem* below = HListGetChildren(row); below; below = below->next) Forget(*below);
  fItems.erase(&row);
}

// First deletes rows that are no longer wanted, then goes through the wanted ones, with `place` as
// the row before which the next belongs. From A B C to C A D: B is deleted, C is moved before A, A
// is already in place, and D is appended because `place` is null by then. Each row's children are
// treated the same way.
void DesignList::Show(const std::vector<DesignRow>& rows, HListItem* parent) {
  const auto first = [&] { return parent ? HListGetChildren(*parent) : items.items.first; };
  const auto isOf = [this](const HListItem& shown, const DesignRow& row) {
    // `at` throws for a row it doesn't know, so rows may get into `items` only through Show.
    return IsSame(fItems.at(&shown), row.item);
  };
  for (HListItem *shown = first(), *next; shown; shown = next) {
    // Read before the row may be deleted.
    next = shown->next;
    if (std::ranges::any_of(rows, [&](const DesignRow& row) { return isOf(*shown, row); }))
      continue;
    Forget(*shown);
    HListDeleteItem(items, *shown);
  }
  HListItem* place = first();
  for (const DesignRow& row : rows) {
    HListItem* shown = place;
    while (shown && !isOf(*shown, row)) shown = shown->next;
    if (!shown) {
      shown = Insert(row, parent, place);
    } else if (shown != place) {
      // Moves the row itself instead of making another, so pointers to it stay good.
      HListInsertItemBefore(items, *place, HListTakeItem(items, *shown));
    }
    if (shown->text != row.text) HListSetItemText(items, *shown, row.text);
    shown->style = row.style;
    shown->icon = row.icon;
    // Only methods and forms can be renamed in the list. UpdateDesignLists leaves a list alone
    // while that goes on.
    shown->isEditable = row.item.kind == DesignKind::kMethod || row.item.kind == DesignKind::kForm;
    // Also needed for a row that was there already, since IsSame ignores a changed name. The entry
    // is overwritten in place, so a pointer from ItemOf then shows the new item.
    fItems[shown] = row.item;
    Show(row.below, shown);
    place = shown->next;
  }
}

// Without `before` the row goes to the end of the parent's branch. Otherwise `before` alone
// determines the branch, and the pointer to return is taken before the reference is moved away.
HListItem* DesignList::Insert(const DesignRow& row, HListItem* parent, HListItem* before) {
  if (!before) return HListAppendNewItem(items, {.text = row.text}, parent);
  Counted<HListItem> made = HListNewItem(items, {.text = row.text});
  HListItem* inserted = made.get();
  HListInsertItemBefore(items, *before, std::move(made));
  return inserted;
}

IconRef IconOfKind(DesignKind kind) {
  switch (kind) {
    case DesignKind::kTable: return 500;
    case DesignKind::kForm: return 501;
    case DesignKind::kMethod:
    case DesignKind::kDatabaseMethod: return 502;
    case DesignKind::kChoiceList: return 503;
    case DesignKind::kMenuBar: return 504;
    case DesignKind::kCommand: return 505;
    case DesignKind::kConstant: return 506;
    case DesignKind::kPluginCommand: return 507;
    // Library pictures borrow the icon of picture fields. Fields themselves get 0 here, because
    // FieldRows chooses theirs by type.
    case DesignKind::kPicture: return kFirstFieldIcon + kPictureField;
    default: return 0;
  }
}

// A list is shared only if both kind and parameter agree, so the forms of table 1 and those of all
// tables are two lists.
Counted<DesignList> GetDesignList(DesignListKind kind, int16_t parameter) {
  for (DesignList* list : gLists)
    if (list->kind == kind && list->parameter == parameter) return Counted<DesignList>::Share(list);
  return MakeCounted<DesignList>(kind, parameter);
}

std::vector<DesignItem> ListDatabaseMethods() {
  constexpr int16_t kLast = 4;  // that anything runs
  std::vector<DesignItem> methods;
  for (int16_t number = 1; number <= kLast; ++number) {
    ADBProcDesc method(number);
    // Numbers without a method are skipped but still count: if only 1 and 3 have one, the items
    // carry 1 and 3 in `field`.
    if (method.Resolve() && method.Id() > 0)
      methods.push_back(
          {DesignKind::kDatabaseMethod, {}, number, method.Id(), PStr<63>(method.GetName())});
  }
  return methods;
}

// Searches only lists that somebody holds. The item belongs to its list and is gone once the row
// is forgotten or the list is destroyed.
const DesignItem* FindDesignItem(const HListItem& row) {
  for (const DesignList* list : gLists)
    if (const DesignItem* item = list->ItemOf(row)) return item;
  return nullptr;
}

// Reads at once, without asking whether a name is being typed, since macro rows aren't editable.
void RefreshMacroLists() {
  for (DesignList* list : gLists)
    if (list->kind == DesignListKind::kMacros) list->Update();
}

// One in which a name is being typed follows when that has ended.
void UpdateDesignLists() {
  const auto isEditing = [](const HList* shown) { return HListIsEditing(*shown); };
  // Works on a copy because updating may make lists come or go. Each pointer is looked up in
  // gLists before it is used, so the order of the conditions matters. A list that is passed over
  // while being edited keeps fIsOld and gets its turn at a later call.
  const std::vector<DesignList*> lists = gLists;
  for (DesignList* list : lists)
    if (std::ranges::find(gLists, list) != gLists.end() && list->fIsOld &&
        std::ranges::none_of(list->items.displays, isEditing))
      list->Update();
}

// Menu bars and pictures are written as numbers, so a picture with id 12 gives 12, whatever its
// name.
std::string TextInMethods(const DesignItem& item) {
  const std::string name(item.name.View());
  switch (item.kind) {
    case DesignKind::kTable: return std::string(InTableMarks(item.name).View());
    case DesignKind::kField: return GetFieldNameText(item.table, item.field);
    case DesignKind::kForm:
    case DesignKind::kChoiceList: return '"' + name + '"';
    case DesignKind::kMenuBar:
    case DesignKind::kPicture: return std::to_string(item.id);
    default: return name;
  }
}

std::string NameWithTable(const DesignItem& item) {
  if (item.kind == DesignKind::kField) return GetFieldNameText(item.table, item.field);
  const std::string name(item.name.View());
  // Only forms look for a table here. If none is found, the bare name is returned.
  const TableDefinition table =
      item.kind == DesignKind::kForm ? FindOwningTable(item.table) : TableDefinition();
  return table ? std::string(InTableMarks(GetTableName(table->number)).View()) + name : name;
}

void FollowDesignLists() {
  for (DesignList* list : gLists) list->fIsOld = true;  // it may be another database
  for (const ResType type : kSources)
    RegisterResourceListener(type, [](uint32_t changed, int16_t, int16_t) {
      for (DesignList* list : gLists)
        if (std::ranges::count(SourcesOf(list->kind), changed) > 0) list->fIsOld = true;
    });
}

}  // namespace zv
