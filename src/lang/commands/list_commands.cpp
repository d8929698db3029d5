/*
 * Handlers for the language's list commands. A method holds a list as a longint, which
 * ListOfNumber turns into an HList pointer and checks with HListIsValid; ArgList adds the error
 * report, so a handler that gets null just returns. Lists made here are given up by unique_ptr to
 * the method's number, and ClearList takes them back to destroy them. Handlers that work with rows
 * rebuild the list first, as row numbers depend on which items are open. Choice lists go by name
 * through LoadNamedList and StoreNamedList, and InstallListCommands ties the handlers to their
 * command numbers.
 */
#include "lang/commands/list_commands.h"

#include <algorithm>
#include <vector>

#include "data/lists/choice_list_dialogs.h"
#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/token_stream.h"
#include "lang/values/array_value.h"
#include "lang/values/value_kinds.h"
#include "net/protocol/resource_types.h"
#include "resources/lang/list_commands.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr int16_t kNoListError = 68, kNoArrayError = 61;
constexpr int16_t kListNotRead = 62, kListNotStored = 77, kListHeldError = -9957;

// --- Arguments ---

HList* ListOfNumber(int32_t number) {
  // The number is an address in another form, so nothing may read through the pointer before
  // HListIsValid has accepted it.
  auto* list = static_cast<HList*>(RefToAddr(number));
  return HListIsValid(list) ? list : nullptr;
}

// A star is the selected item. Null: there is none.
HListItem* ArgItem(const CommandParams& params, HList& list, int n) {
  return HasStar(params, n) ? HListGetSelectedItem(list)
                            : HListFindItemByID(list, ArgLongint(params, n));
}

// Ownership leaves C++ here: after release() only the number leads to the list, and ClearList is
// the handler that destroys it.
void SetResultList(CommandParams& params, std::unique_ptr<HList> list) {
  SetResultLongint(params, AddrToRef(list.release()));  // the method's from now on
}

// An integer or longint array; a variable without a value becomes one.
void SetLongArrayArgument(const CommandParams& params, int n, const std::vector<int32_t>& numbers) {
  TypedValue* array = ArgTarget(params, n, TargetUse::kChange);
  if (!array) return;
  // This has to precede the type test below, which would turn an undefined variable away.
  if (array->type == kZvUndefined) InitLongintArrayValue(*array);
  const auto count = static_cast<int32_t>(numbers.size());
  // The type is tested before the resize, so a variable of another type keeps its value.
  if ((array->type != kZvIntegerArray && array->type != kZvLongintArray) ||
      !ResizeArrayValue(*array, count))
    return;
  // Array elements count from 1 and the vector from 0: numbers[0] goes to element 1.
  for (int32_t i = 0; i < count; ++i)
    SetNumericArrayElement(*array, i + 1, numbers[static_cast<size_t>(i)]);
}

std::vector<int32_t> NumbersOfArray(const CommandParams& params, int n) {
  std::vector<int32_t> numbers;
  // A missing argument leaves the pointer null, the loop ends at once and the caller gets an empty
  // vector.
  const TypedValue* array = HasArg(params, n) ? GetNumericArrayArgument(params, n) : nullptr;
  for (int32_t i = 1; array && i <= GetArraySize(*array); ++i)
    numbers.push_back(GetArrayElementAsLong(*array, i));
  return numbers;
}

// Below an item, from a position on: a list, and whether it is open.
void AttachSublist(const CommandParams& params, HList& list, HListItem& item, int n) {
  // Argument n is the sublist's number and n + 1 its open state. A number that stands for no list
  // attaches nothing and raises no error, unlike ArgList. The open state is applied only once the
  // sublist has been accepted.
  HList* sublist = HasArg(params, n) ? ListOfNumber(ArgLongint(params, n)) : nullptr;
  if (sublist && HListSetSublist(list, item, sublist))
    HListSetItemExpanded(item, list, ArgBoolean(params, n + 1));
}

// --- Lists ---

void NewList(CommandParams& params) { SetResultList(params, std::make_unique<HList>()); }

void IsList(CommandParams& params) {
  // ListOfNumber rather than ArgList: a number without a list is an answer here, not an error.
  SetResultBoolean(params, ListOfNumber(ArgLongint(params, 1)) != nullptr);
}

void ClearList(CommandParams& params) {
  // The unique_ptr takes back what SetResultList gave away and destroys the list when the handler
  // returns. The number is of no use to the method afterwards.
  const std::unique_ptr<HList> list(ArgList(params, 1));
  // This must be set while the list still exists, that is before the pointer goes out of scope.
  if (list && HasArg(params, 2)) list->options.ownsSublists = false;
}

void CopyList(CommandParams& params) {
  HList* source = ArgList(params, 1);
  if (!source) return SetResultNumber(params, 0);
  // The copy is created with the source's text limit, before HListCopy puts anything into it.
  auto copy = std::make_unique<HList>(source->options.maximumTextLength);
  HListCopy(*source, *copy);
  SetResultList(params, std::move(copy));
}

void RedrawList(CommandParams& params) {
  // The value is kept whole, not just as a longint, because the same value is written back into
  // the argument at the end.
  const OwnedValue value = GetArgumentValue(params, 1);
  HList* list = ListOfNumber(ValueToLongint(value));
  if (!list) return RaiseError(params, kNoListError);
  HListRebuildIfNeeded(*list);
  HListSetDirty(*list);
  SetArgumentValue(params, 1, OwnedValue::CopyOf(value));  // whoever shows it sees a change
}

void SortList(CommandParams& params) {
  // The flag is true by default and turns false only for a less-than mark in argument 2.
  if (HList* list = ArgList(params, 1)) HListSort(*list, !HasMark(params, 2, kLessThan));
}

void CountItems(CommandParams& params) {
  HList* list = ArgList(params, 1);
  if (!list) return SetResultNumber(params, 0);
  // Rows exist only for items that show, so the count of rows needs an up-to-date list. A second
  // argument asks for HListCountItems instead.
  HListRebuildIfNeeded(*list);
  SetResultNumber(params, HasArg(params, 2) ? HListCountItems(*list) : HListGetRowCount(*list));
}

// --- Items ---

void AppendItem(CommandParams& params) {
  HList* list = ArgList(params, 1);
  HListItem* item = list ? HListAppendNewItem(*list, {.text = ArgText(params, 2)}) : nullptr;
  if (!item) return;
  item->id = ArgLongint(params, 3);
  item->isEditable = true;
  AttachSublist(params, *list, *item, 4);
}

void InsertItem(CommandParams& params) {
  HList* list = ArgList(params, 1);
  // The new item goes before this one. If the star finds no selection or the number no item,
  // nothing is inserted.
  HListItem* existing = list ? ArgItem(params, *list, 2) : nullptr;
  if (!existing) return;
  // The counted reference holds the new item while it isn't yet in the list. Its number and
  // editability are set before it goes in; the sublist follows after, since HListSetSublist works
  // on an item of the list.
  const Counted<HListItem> item = HListNewItem(*list, {.text = ArgText(params, 3)});
  if (!item) return;
  item->id = ArgLongint(params, 4);
  item->isEditable = true;
  HListInsertItemBefore(*list, *existing, item);
  AttachSublist(params, *list, *item, 5);
  HListSetDirty(*list);
}

void DeleteItem(CommandParams& params) {
  HList* list = ArgList(params, 1);
  HListItem* item = list ? ArgItem(params, *list, 2) : nullptr;
  if (!item) return;
  // A third argument, whatever its value, picks HListDeleteItem over HListRemoveItem. Only the
  // list is used after that, not the item.
  HasArg(params, 3) ? HListDeleteItem(*list, *item) : HListRemoveItem(*list, *item);
  HListSetDirty(*list);
}

void ChangeItem(CommandParams& params) {
  // Argument 5 has three cases: -1 leaves the sublist alone, and then argument 6 isn't read
  // either; 0 takes the sublist off and closes the item; another number goes to AttachSublist, as
  // it does when an item is appended.
  constexpr int32_t kKeepsSublist = -1;
  HList* list = ArgList(params, 1);
  HListItem* item = list ? ArgItem(params, *list, 2) : nullptr;
  if (!item) return;
  HListSetItemText(*list, *item, ArgText(params, 3));
  item->id = ArgLongint(params, 4);
  if (HasArg(params, 5) && ArgLongint(params, 5) != kKeepsSublist) {
    if (ArgLongint(params, 5) == 0) {
      HListSetSublist(*list, *item, nullptr);
      HListSetItemExpanded(*item, *list, false);
    }
    AttachSublist(params, *list, *item, 5);
  }
  HListSetDirty(*list);
}

// The items below one that has no list for them yet move into a new one.
HList* SublistOf(HList& list, HListItem& item) {
  // An item with a sublist, or with nothing below it, is answered as it is; the second case gives
  // null.
  if (item.sublist || !item.items.first) return item.sublist;
  auto sublist = std::make_unique<HList>();
  // The open state is read while the children are still in place and set again once the sublist is
  // attached, so the move doesn't change how the item shows.
  const bool isExpanded = HListGetItemExpanded(&item, list);
  // HListTakeItem removes the first child from the item, so each pass meets the next one and the
  // loop ends when none is left. Appending at the end keeps their order.
  while (HListItem* first = item.items.first)
    HListAppendItem(*sublist, HListTakeItem(list, *first));
  // From here on the sublist belongs to the item's side, no longer to this function.
  HListSetSublist(list, item, sublist.release());
  HListSetItemExpanded(item, list, isExpanded);
  HListSetDirty(list);
  return item.sublist;
}

void GetItem(CommandParams& params) {
  HList* list = ArgList(params, 1);
  if (!list) return;
  HListRebuildIfNeeded(*list);
  // The argument is a row, not an item's number; a star takes the selected row. A row without an
  // item yields 0, an empty text, 0 and false in the arguments below.
  const int32_t row = HasStar(params, 2) ? HListGetSelectedRow(*list) : ArgLongint(params, 2);
  HListItem* item = HListGetRowItem(list, row);
  SetArgumentLongint(params, 3, item ? item->id : 0);
  if (HasArg(params, 4)) SetVariableArgumentString(params, 4, item ? item->text : std::string());
  // Asking for the sublist can change the list: SublistOf may first have to build one from the
  // item's children.
  if (HasArg(params, 5))
    SetArgumentLongint(params, 5, item ? AddrToRef(SublistOf(*list, *item)) : 0);
  if (HasArg(params, 6)) SetArgumentBoolean(params, 6, item && HListGetItemExpanded(item, *list));
}

void ParentOfItem(CommandParams& params) {
  HList* list = ArgList(params, 1);
  const HListItem* item = list ? ArgItem(params, *list, 2) : nullptr;
  const HListItem* parent = item ? HListGetParent(*list, *item) : nullptr;
  // An item at the top level and an item that isn't found both give 0.
  SetResultNumber(params, parent ? parent->id : 0);
}

void PositionOfItem(CommandParams& params) {
  // Set first, so that the early returns below answer 0.
  SetResultNumber(params, 0);
  HList* list = ArgList(params, 1);
  HListItem* item = list ? HListFindItemByID(*list, ArgLongint(params, 2)) : nullptr;
  if (!item) return;
  HListRebuildIfNeeded(*list);
  // Row 0 means that the item lies below a closed one. Selecting it opens those above, its row is
  // then read from the selection, and only after that is the former selection put back. Reading
  // the row later would give that of the item selected before.
  int32_t row = HListGetItemRow(item, list);
  if (row == 0) {  // opens the items above it
    HListItem* selected = HListGetSelectedItem(*list);
    HListSelectItem(*list, *item, true);
    row = HListGetSelectedRow(*list);
    // The cast gives both branches of the conditional the type void.
    selected ? (void)HListSelectItem(*list, *selected, true) : HListSelectNothing(*list);
  }
  SetResultNumber(params, row);
}

// --- Selections ---

void SelectedItems(CommandParams& params) {
  HList* list = ArgList(params, 1);
  if (!list) return SetResultNumber(params, 0);
  HListRebuildIfNeeded(*list);
  // A star in either place asks for item numbers instead of rows. With rows 2 and 5 selected,
  // holding items 40 and 70, the array gets 2 and 5 without a star, 40 and 70 with it.
  const bool wantsReferences = HasStar(params, 2) || HasStar(params, 3);
  const auto answerOf = [&](int32_t row) {
    const HListItem* item = HListGetRowItem(list, row);
    return wantsReferences && item ? item->id : row;
  };
  const int32_t selected = HListGetSelectedRow(*list);
  if (HasArg(params, 2) && !HasStar(params, 2)) {
    std::vector<int32_t> answers;
    for (int32_t row = 1; row <= HListGetRowCount(*list); ++row) {
      // Each item carries its own mark only in a list that allows several; otherwise the one
      // selected row decides. The row is within the row count, so its item can be read directly.
      const bool isSelected =
          HListGetMultiSelect(list) ? HListGetRowItem(list, row)->isSelected : row == selected;
      if (isSelected) answers.push_back(answerOf(row));
    }
    SetLongArrayArgument(params, 2, answers);
  }
  // With nothing selected the row is 0, has no item, and is answered as 0 with or without a star.
  SetResultNumber(params, answerOf(selected));
}

// HListMoveMark takes the row that loses the mark and the row that gains it, 0 standing for
// neither. The selected row keeps its mark throughout: with row 2 selected and rows {4, 6}, the
// others are cleared, then 4 and 6 are marked, leaving 2, 4 and 6.
void SelectRows(HList& list, const std::vector<int32_t>& rows) {
  for (int32_t row = 1; row <= HListGetRowCount(list); ++row)
    if (row != HListGetSelectedRow(list)) HListMoveMark(list, row, 0);
  for (const int32_t row : rows) HListMoveMark(list, 0, row);
}

void SelectByPosition(CommandParams& params) {
  HList* list = ArgList(params, 1);
  if (!list) return;
  HListRebuildIfNeeded(*list);
  HListEndEditing(*list);
  const int32_t row = ArgLongint(params, 2);
  const bool isRow = HListGetRowItem(list, row) != nullptr;
  // std::exchange stores the new selected row and returns the old one, so the mark moves between
  // them. In a list of 8 rows with row 3 selected, 5 moves the mark from 3 to 5, while 9 is no row
  // and moves it from 3 to 0, which leaves nothing selected.
  HListMoveMark(*list, std::exchange(list->selectedRow, isRow ? row : 0), isRow ? row : 0);
  // This follows the change of selectedRow, because SelectRows spares that row. Without argument 3
  // the vector is empty and the other rows lose their marks.
  if (HListGetMultiSelect(list)) SelectRows(*list, NumbersOfArray(params, 3));
}

void SelectByReference(CommandParams& params) {
  HList* list = ArgList(params, 1);
  HListItem* item = list ? HListFindItemByID(*list, ArgLongint(params, 2)) : nullptr;
  if (item) HListSelectItem(*list, *item, true);
  if (!list || !HListGetMultiSelect(list) || !HasArg(params, 3)) return;
  // Items are gathered as pointers, not rows, because selecting one can open items above it and
  // push the others down: an item at row 2 moves to row 5 if three rows open over it. Rows are
  // therefore asked for only after the last selection.
  std::vector<HListItem*> items;
  for (const int32_t id : NumbersOfArray(params, 3))
    if (HListItem* found = HListFindItemByID(*list, id)) items.push_back(found);
  for (HListItem* found : items) HListSelectItem(*list, *found, true);  // which opens those above
  // Selecting the others has moved the selection; this makes the item of argument 2 the selected
  // row again, which SelectRows then keeps.
  if (item) HListSelectItem(*list, *item, true);
  std::vector<int32_t> rows;
  for (const HListItem* found : items) rows.push_back(HListGetItemRow(found, list));
  SelectRows(*list, rows);
}

// --- Properties ---

void SetItemProperties(CommandParams& params) {
  HList* list = ArgList(params, 1);
  HListItem* item = list ? ArgItem(params, *list, 2) : nullptr;
  if (!item) return;
  item->isEditable = ArgBoolean(params, 3);
  item->style = static_cast<uint8_t>(ArgLongint(params, 4));
  item->icon = static_cast<IconRef>(ArgLongint(params, 5));
  if (HasArg(params, 6)) HListSetItemColor(*item, *list, ArgLongint(params, 6));
  HListSetDirty(*list);
}

void GetItemProperties(CommandParams& params) {
  HList* list = ArgList(params, 1);
  const HListItem* item = list ? ArgItem(params, *list, 2) : nullptr;
  if (!item) return;
  SetArgumentBoolean(params, 3, item->isEditable);
  if (HasArg(params, 4)) SetArgumentLongint(params, 4, item->style);
  if (HasArg(params, 5)) SetArgumentLongint(params, 5, static_cast<int32_t>(item->icon));
  if (HasArg(params, 6)) SetArgumentLongint(params, 6, HListGetItemColor(item, *list));
}

// The numbers by which methods name the two appearances, and below them the expander icon each one
// has by default.
constexpr int32_t kMacAppearance = 1, kWindowsAppearance = 2;
constexpr int16_t kMacExpander = 140, kWindowsExpander = 138;

void SetListProperties(CommandParams& params) {
  HList* list = ArgList(params, 1);
  if (!list) return;
  HListOptions& options = list->options;
  // Another number keeps the present style. This comes before the expander, whose default depends
  // on it: appearance 2 without argument 3 gives icon 138. An argument 3 of 0 keeps the present
  // icon.
  if (const int32_t appearance = ArgLongint(params, 2);
      appearance == kMacAppearance || appearance == kWindowsAppearance)
    options.isMacStyle = appearance == kMacAppearance;
  if (!HasArg(params, 3))
    options.expander = options.isMacStyle ? kMacExpander : kWindowsExpander;
  else if (ArgLongint(params, 3) != 0)
    options.expander = static_cast<IconRef>(ArgLongint(params, 3));
  if (HasArg(params, 4)) options.minimumRowHeight = ArgInteger(params, 4);
  // The argument has the reverse sense of the option: 0 lets a double click expand.
  // GetListProperties reverses it again.
  if (HasArg(params, 5)) options.doubleClickExpands = ArgLongint(params, 5) == 0;
  if (HasArg(params, 6)) {
    HListSetMultiSelect(*list, ArgLongint(params, 6) != 0);
    // The displays hold the setting themselves, so changing it in the list alone would leave them
    // behind.
    for (HList* display : list->displays) HListSetMultiSelect(*display, ArgLongint(params, 6) != 0);
  }
  if (HasArg(params, 7)) options.isEditable = ArgLongint(params, 7) != 0;
  HListSetDirty(*list);
}

void GetListProperties(CommandParams& params) {
  HList* list = ArgList(params, 1);
  if (!list) return;
  const HListOptions& options = list->options;
  // The order is that of arguments 2 to 7 in SetListProperties, as the loop writes entry i to
  // argument 2 + i: entry 3, the double click, goes to argument 5. It stops at the first argument
  // that is missing.
  const int32_t properties[] = {options.isMacStyle ? kMacAppearance : kWindowsAppearance,
                                static_cast<int32_t>(options.expander),
                                options.minimumRowHeight,
                                !options.doubleClickExpands,
                                options.allowsSeveral,
                                options.isEditable};
  for (int i = 0; i < std::ssize(properties) && HasArg(params, 2 + i); ++i)
    SetArgumentLongint(params, 2 + i, properties[i]);
}

// --- Choice lists ---

// Null: it doesn't exist. False: it can't be read, which has been reported.
bool LoadNamedList(PView name, std::unique_ptr<HList>& list) {
  ChoiceList choices;
  const int16_t id = FindChoiceListByName(name);
  // Without an id, the structure's reading error tells a name that doesn't exist (0) from one that
  // couldn't be looked up. The list is set only if the id was found and loading succeeded.
  const int16_t error = id == -1 ? gStructure.ReadingError() : LoadChoiceList(id, choices);
  if (error != 0) ReportError(kListNotRead, error);
  if (error == 0 && id != -1) list = ListOfChoices(choices);
  return error == 0;
}

// False: it isn't stored, which has been reported.
bool StoreNamedList(HList& list, const PStr<80>& name, int16_t heldError) {
  const ChoiceList choices = ChoicesOfList(list);
  int16_t id = 0, position = 0, error = 0;
  // A new name is created and gets an id, which skips the block below. An id still 0 with no error
  // means that the name was there already; with kErrExists somebody else created it between the
  // search and the creation. Both end in saving over the existing list.
  if (FindChoiceListByName(name) == -1) error = CreateChoiceList(choices, name, id, position);
  if (id == 0 && (error == 0 || error == kErrExists)) {  // somebody made it, perhaps a moment ago
    const StPseudoResFile structure(StructurePseudoResFile());
    id = FindChoiceListByName(name);
    // The lock lives to the end of the block, so it is held while SaveChoiceList writes. If
    // another holds the list, heldError is what Refusal is given to answer with.
    const EditLock lock(kChoiceListType, id);
    error = id == -1 ? int16_t{kPseudoResNotFound} : lock.Refusal(heldError);
    if (error == 0) error = SaveChoiceList(id, choices);
  }
  if (error != 0) ReportError(kListNotStored, error);
  return error == 0;
}

void LoadList(CommandParams& params) {
  std::unique_ptr<HList> list;
  // The answer can be ignored: a missing list and an unreadable one both leave the pointer null,
  // which gives 0, and the second has been reported already.
  LoadNamedList(GetValueText80(ArgValue(params, 1)), list);
  list ? SetResultList(params, std::move(list)) : SetResultNumber(params, 0);
}

void SaveList(CommandParams& params) {
  if (HList* list = ArgList(params, 1))
    StoreNamedList(*list, GetValueText80(ArgValue(params, 2)), -kListHeldError);
}

void FillList(const CommandParams& params, HList& list) {
  const OwnedValue texts = GetArgumentValue(params, 1);
  const std::vector<int32_t> references = NumbersOfArray(params, 3);
  HListClear(list);
  for (int32_t i = 1; i <= GetArraySize(texts); ++i) {
    HListItem* item = HListAppendNewItem(list, {.text = ArrayElementText(texts, i).substr(0, 255)});
    if (!item) return;
    const auto index = static_cast<size_t>(i - 1);
    // Without argument 3 items are numbered by position. With it, texts beyond the end of the
    // array get 0: three texts and references {10, 20} give 10, 20 and 0.
    item->id = !HasArg(params, 3) ? i : index < references.size() ? references[index] : 0;
    item->isEditable = true;
  }
}

void ArrayToList(CommandParams& params) {
  // Failure is the starting point, so the returns below leave OK false.
  SetOK(false);
  // Else a list would lose what it has, for everybody.
  const uint8_t type = GetArgumentValue(params, 1).type;
  if (type != kZvTextArray && type != kZvStringArray) return RaiseError(params, kNoArrayError);
  if (IsPureNumber(ArgValue(params, 2).type)) {
    // A wrong number shows only in OK; ArgList would raise an error as well.
    HList* list = ListOfNumber(ArgLongint(params, 2));
    if (list) FillList(params, *list);
    return SetOK(list != nullptr);
  }
  const PStr<80> name = GetValueText80(ArgValue(params, 2));
  std::unique_ptr<HList> list;
  // A list that couldn't be read must not be overwritten. One that merely doesn't exist passes and
  // starts out empty; StoreNamedList then creates it.
  if (!LoadNamedList(name, list)) return;
  if (!list) list = std::make_unique<HList>();
  FillList(params, *list);
  SetOK(StoreNamedList(*list, name, kListHeldError));
}

void ListToArray(CommandParams& params) {
  // Owns a list loaded by name until the handler returns. The plain pointer below refers either to
  // it or to the method's own list, which must not be destroyed here.
  std::unique_ptr<HList> named;
  HList* list = nullptr;
  if (IsPureNumber(ArgValue(params, 1).type)) {
    list = ListOfNumber(ArgLongint(params, 1));
  } else {
    LoadNamedList(GetValueText80(ArgValue(params, 1)), named);
    list = named.get();
  }
  TypedValue* texts = BeginResultTextArray(params, 2);
  std::vector<int32_t> references;
  // Walks the top level only; items below others aren't visited. Without a list the loop doesn't
  // run and the references stay empty.
  for (const HListItem* item = list ? list->items.first : nullptr; texts && item;
       item = item->next) {
    if (!AppendResultArrayElement(*texts, PStr<255>(item->text))) return;
    references.push_back(item->id);
  }
  if (!HasArg(params, 3)) return;
  const auto count = static_cast<int32_t>(references.size());
  TypedValue* numbers = PrepareNumericArrayArgument(params, 3, count);
  for (int32_t i = 0; numbers && i < count; ++i)
    SetNumericArrayElement(*numbers, i + 1, references[static_cast<size_t>(i)]);
}

}  // namespace

HList* ArgList(const CommandParams& params, int n) {
  HList* list = ListOfNumber(ArgLongint(params, n));
  if (!list) RaiseError(params, kNoListError);
  return list;
}

// The stored form keeps the expander icon in its attribute, as an integer; ChoicesOfList writes it
// back there, so the two must change together.
std::unique_ptr<HList> ListOfChoices(const ChoiceList& choices) {
  auto list = std::make_unique<HList>();
  ShowChoiceList(choices, *list);
  HListSelectNothing(*list);
  list->options.expander = static_cast<IconRef>(choices.attribute);
  list->options.isEditable = choices.mayBeModified;
  return list;
}

ChoiceList ChoicesOfList(HList& list) {
  ChoiceList choices = ReadChoiceList(list);
  choices.attribute = static_cast<int32_t>(list.options.expander);
  choices.shortAttribute = list.options.minimumRowHeight;
  choices.mayBeModified = list.options.isEditable;
  return choices;
}

// The handlers are local to this source, so this table is their only way in: a new one can't be
// called until it is registered here.
void InstallListCommands() {
  RegisterCommand(kNewListCommand, NewList);
  RegisterCommand(kIsAListCommand, IsList);
  RegisterCommand(kClearListCommand, ClearList);
  RegisterCommand(kCopyListCommand, CopyList);
  RegisterCommand(kRedrawListCommand, RedrawList);
  RegisterCommand(kSortListCommand, SortList);
  RegisterCommand(kCountListItemsCommand, CountItems);
  RegisterCommand(kAppendToListCommand, AppendItem);
  RegisterCommand(kInsertInListCommand, InsertItem);
  RegisterCommand(kDeleteListItemCommand, DeleteItem);
  RegisterCommand(kSetListItemCommand, ChangeItem);
  RegisterCommand(kGetListItemCommand, GetItem);
  RegisterCommand(kListParentItemCommand, ParentOfItem);
  RegisterCommand(kListItemPositionCommand, PositionOfItem);
  RegisterCommand(kSelectedListItemsCommand, SelectedItems);
  RegisterCommand(kSelectListItemsByPositionCommand, SelectByPosition);
  RegisterCommand(kSelectListItemsByReferenceCommand, SelectByReference);
  RegisterCommand(kSetListItemPropertiesCommand, SetItemProperties);
  RegisterCommand(kGetListItemPropertiesCommand, GetItemProperties);
  RegisterCommand(kSetListPropertiesCommand, SetListProperties);
  RegisterCommand(kGetListPropertiesCommand, GetListProperties);
  RegisterCommand(kLoadListCommand, LoadList);
  RegisterCommand(kSaveListCommand, SaveList);
  RegisterCommand(kArrayToListCommand, ArrayToList);
  RegisterCommand(kListToArrayCommand, ListToArray);
}

}  // namespace zv
