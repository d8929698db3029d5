// Hierarchical lists in the variables of dialogs, among them those from which users pick fields.
#include <cstring>
#include <string_view>

#include "data/structure/chooser_lists.h"
#include "data/structure/title_lists.h"
#include "lang/interp/values/dialog_arrays.h"
#include "net/link/keep_alive.h"
#include "plugins/dialog_service_table.h"
#include "plugins/services/services.h"
#include "plugins/services/table_service.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// Null: the variable holds none.
HList* ListOf(DialogContext& dialog, PView name) {
  // A variable can hold any number, so the address made from it is checked before it is used as a
  // list.
  void* list = RefToAddr(GetDialogNumVariable(dialog, name));
  return HListIsValid(list) ? static_cast<HList*>(list) : nullptr;
}

// --- Making one ---

// `long2`: a byte for each type that stays out, its number + 1.
std::string_view LeftOutOfCall(const Call& call) {
  // The text ends at its first zero byte. That is why the numbers are raised by 1: type 0 is
  // written as byte 1 and can be named too.
  const auto* types = AtAddress<const char>(call.long2);
  return types ? std::string_view(types) : std::string_view();
}

// The items from this one on, and what lies below them.
void Prune(HList& list, HListItem* item, std::string_view leftOut, bool hasIcons) {
  while (item) {
    // Fetched first, because the item may be deleted before the loop moves on.
    HListItem* const next = item->next;
    const FieldPlace place = PlaceOfItem(*item);
    const uint8_t type = place.definition.Field(place.field).type;
    // A type of 2 is looked for as byte 3. Only items that stay have their children walked.
    if (leftOut.find(static_cast<char>(type + 1)) != leftOut.npos) {
      HListDeleteItem(list, *item);
    } else {
      if (!hasIcons) item->icon = 0;
      Prune(list, HListGetChildren(*item), leftOut, hasIcons);
    }
    item = next;
  }
}

// Without a table that has nothing to show.
void AddTable(const Call& call, int16_t table, HList& list) {
  constexpr IconRef kTableIcon = 500;
  const TableDefinition definition = GetTable(table);
  if (!definition) return;
  const bool isShown = WantsShownStructure(call);
  const PStr<31> name = isShown ? GetTableDisplayName(definition) : GetTableName(table);
  // The item carries the definition's resource as its reference, and the fields are built below
  // it.
  HListItem* item = HListAppendNewItem(
      list, {.text = name.View(), .reference = reinterpret_cast<intptr_t>(definition.Resource())});
  item->icon = kTableIcon;
  // What is invisible never shows in a list that follows relations.
  const auto build = call.flag1 ? BuildFieldListByTypes : BuildFieldList;
  build(definition, isShown ? kByTitles : 0, list, item);
  Prune(list, HListGetChildren(*item), LeftOutOfCall(call), call.flag2 != 0);
  // Tested after pruning, which may have taken the last field.
  if (!HListGetChildren(*item)) HListDeleteItem(list, *item);
}

void MakeFieldList(DialogContext& dialog, PView name, Call& call) {
  constexpr int16_t kRowHeight = 16, kIconRowHeight = 19;
  PollServer();
  auto list = std::make_unique<HList>();
  list->options.minimumRowHeight = call.flag2 ? kIconRowHeight : kRowHeight;
  const bool isShown = WantsShownStructure(call);
  // With titles the loop runs over shown numbers, which TableOfShown turns into real ones; without
  // them the number is already real.
  const auto count = isShown ? static_cast<int16_t>(GetTitleLists().size()) : CountTables();
  for (int16_t table = 1; table <= count; ++table) {
    // Compared in the numbering of the loop, so with titles a 2 means the second title list, not
    // real table 2. Values of 0 and below take every table.
    if (call.shortArg1 > 0 && table != call.shortArg1) continue;
    AddTable(call, isShown ? TableOfShown(table) : table, *list);
  }
  // Such a list fills items later, after the pruning above is over, so the function that fills
  // them is wrapped to prune its new items as well. The types are copied into a string because the
  // caller's bytes may be gone by then. The plain pointer to the list holds because the function
  // is stored in that very list.
  if (list->fillBelow) {
    list->fillBelow = [fill = std::move(list->fillBelow), shown = list.get(),
                       leftOut = std::string(LeftOutOfCall(call)),
                       hasIcons = call.flag2 != 0](HListItem& item) {
      fill(item);
      Prune(*shown, HListGetChildren(item), leftOut, hasIcons);
    };
  }
  // Any other value of long3 keeps the order in which the items were built.
  if (call.long3 == 0) HListSort(*list);
  // After the sorting, so that the rows follow the final order.
  HListRebuildRows(*list);
  // The variable takes over the list here; releasing it keeps the end of the function from
  // deleting it.
  SetDialogNumVariable(dialog, name, AddrToRef(list.release()));
}

// --- Its selection ---

void TellSelectedField(DialogContext& dialog, PView name, Call& call) {
  // Cleared first, so a missing list or an empty selection answers with zeros and no error.
  call.shortArg1 = call.shortArg2 = 0;
  call.handle = 0;
  const HList* list = ListOf(dialog, name);
  const HListItem* item = list ? HListGetSelectedItem(*list) : nullptr;
  const FieldPlace place = item ? PlaceOfItem(*item) : FieldPlace();
  if (!place.definition) return;
  call.shortArg1 = place.definition->number;
  call.shortArg2 = place.field;
  // A definition with number 0 cannot be named by a table number; it is told as -1, with its
  // resource in the handle.
  if (call.shortArg1 == 0) {
    call.shortArg1 = -1;
    call.handle = GetDefinitionResource(place.definition);
  } else if (WantsShownStructure(call)) {
    const ShownNumbers shown = ShownNumbersOf(place.definition, place.field);
    call.shortArg1 = shown.table;
    // A field without a shown number keeps its real one, but a table without one clears both.
    call.shortArg2 = shown.table == 0 ? int16_t{0} : shown.field != 0 ? shown.field : place.field;
  }
}

// Goes depth first: an item, then what lies below it, then its neighbour. Definition and field
// must both match, as different tables use the same field numbers.
HListItem* FindItemOf(HListItem* item, const FieldPlace& wanted) {
  for (; item; item = item->next) {
    const FieldPlace place = PlaceOfItem(*item);
    if (place.definition == wanted.definition && place.field == wanted.field) return item;
    if (HListItem* below = FindItemOf(HListGetChildren(*item), wanted)) return below;
  }
  return nullptr;
}

void SelectField(DialogContext& dialog, PView name, Call& call) {
  PollServer();
  const bool isShown = WantsShownStructure(call);
  const TableDefinition definition =
      GetTable(isShown ? TableOfShown(call.shortArg1) : call.shortArg1);
  const int16_t field =
      isShown && call.shortArg2 != 0 ? FieldOfShown(definition, call.shortArg2) : call.shortArg2;
  HList* list = ListOf(dialog, name);
  // A 0 is looked up only if the caller asked for 0. If shown field 9 has no real one,
  // FieldOfShown gives 0, and without this test the item with field 0 would be selected in its
  // place.
  HListItem* item = list && definition && (field != 0 || call.shortArg2 == 0)
                        ? FindItemOf(list->items.first, {definition, field})
                        : nullptr;
  // The missing table is reported first; a variable without a list ends as kZvNoSuchField.
  if (!definition)
    call.error = kZvNoSuchTable;
  else if (!item)
    call.error = kZvNoSuchField;
  else
    HListSelectItem(*list, *item, true);
}

// --- Rows of any list ---

void CountRows(DialogContext& dialog, PView name, Call& call) {
  const HList* list = ListOf(dialog, name);
  call.long2 = list ? HListGetRowCount(*list) : 0;
}

void TellSelectedRow(DialogContext& dialog, PView name, Call& call) {
  const HList* list = ListOf(dialog, name);
  call.long2 = list ? HListGetSelectedRow(*list) : 0;
}

void SelectRow(DialogContext& dialog, PView name, Call& call) {
  HList* list = ListOf(dialog, name);
  HListItem* item = list ? HListGetRowItem(list, static_cast<int32_t>(call.long2)) : nullptr;
  // A row that does not exist leaves the selection as it was and sets no error.
  if (item) HListSelectItem(*list, *item);
}

// These are registered as dialog services because the routines need the dialog and the name of the
// variable that holds the list.
constexpr DialogService kServices[] = {
    {kZvMakeFieldList, MakeFieldList},     {kZvSelectedField, TellSelectedField},
    {kZvSelectField, SelectField},         {kZvCountListRows, CountRows},
    {kZvSelectedListRow, TellSelectedRow}, {kZvSelectListRow, SelectRow},
};

}  // namespace

void InstallStructureListServices() { RegisterDialogServices(kServices); }

}  // namespace zv
