/*
 * Carries out the list box commands on the grids of the form that a statement works on. Commands
 * that change something go through ChangeListBoxes and reach every matching list box; those that
 * ask go through FindFirstMatchingListBox, often by way of AnswerNumber, and look at the first
 * one. Both read the leading arguments as the objects meant and pass on n, the number of the
 * argument behind them, from which each handler counts its own. The reference goes along to the
 * grid, so that it can tell which part was named.
 */
#include "lang/commands/list_box_commands.h"

#include "forms/grid/form_grid.h"
#include "forms/model/runtime/form_context.h"
#include "lang/commands/object_args.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/token_stream.h"
#include "resources/lang/list_box_commands.h"

namespace zv {
namespace {

// Calls `change(list box, reference, first argument behind the objects)` for each that is named by
// itself, a column or a header. They are drawn anew.
template <class Change>
void ChangeListBoxes(CommandParams& params, Change change) {
  const ObjectDesignation named = ArgObjects(params);
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    // The reference may match objects of other kinds too, and those are passed over.
    auto* grid = dynamic_cast<VFormGrid*>(&object);
    if (!grid) return;
    // The guard tells whether the list box is still there after the change. Without it MarkDirty
    // could be called on an object that is gone.
    const ObjectGuard guard(grid);
    change(*grid, *named.objects, named.next);
    if (guard) grid->MarkDirty();
  });
}

// Carries what a question needs after the search: the grid, the reference that led to it, and the
// number of the next argument. The last two are filled in even when no list box was found, so
// results can still be written to the right arguments.
struct NamedListBox {
  VFormGrid* grid = nullptr;  // the first one; null: there is none
  Counted<VFormObjectRef> part;
  int next = 0;
};

NamedListBox FindFirstMatchingListBox(const CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  NamedListBox found{.part = named.objects, .next = named.next};
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    // The walk goes on through all matches, but once a list box is found the later ones are
    // ignored.
    if (!found.grid) found.grid = dynamic_cast<VFormGrid*>(&object);
  });
  return found;
}

// Without a list box the answer is 0 and `answer` isn't called, so it can rely on having a grid.
template <class Answer>
void AnswerNumber(CommandParams& params, Answer answer) {
  const NamedListBox named = FindFirstMatchingListBox(params);
  SetResultNumber(params, named.grid ? answer(*named.grid, *named.part, named.next) : 0);
}

// --- Columns ---

VariableRef ArgVariable(const CommandParams& params, int n) {
  // Arguments are numbered from 1 but stored from 0, hence n - 1. A missing argument, or one that
  // is no variable, gives a reference without a name.
  const bool isVariable = HasArg(params, n) && params.args[n - 1].kind == Designation::kVariable;
  return isVariable ? params.args[n - 1].variable : VariableRef();
}

void InsertColumn(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    // The arguments come in pairs, name and variable of the column and then those of its header,
    // which is why the fields don't take them in order: n + 1 and n + 2 are for the column, n + 3
    // and n + 4 for the header.
    grid.InsertColumn(ArgLongint(params, n),
                      {.name = ArgText(params, n + 1),
                       .headerName = ArgText(params, n + 3),
                       .variable = ArgVariable(params, n + 2),
                       .headerVariable = ArgVariable(params, n + 4)},
                      part);
  });
}

void DeleteColumns(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    // Without a number of columns, one is deleted.
    grid.DeleteColumns(ArgLongint(params, n), HasArg(params, n + 1) ? ArgLongint(params, n + 1) : 1,
                       part);
  });
}

void CountColumns(CommandParams& params) {
  AnswerNumber(params, [](VFormGrid& grid, const VFormObjectRef& part, int) {
    return grid.CountColumns(part);
  });
}

void SetColumnWidth(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    grid.SetColumnWidth(ArgLongint(params, n), part);
  });
}

void GetColumnWidth(CommandParams& params) {
  AnswerNumber(params, [](VFormGrid& grid, const VFormObjectRef& part, int) {
    return grid.GetColumnWidth(part);
  });
}

// --- Arrays ---

OwnedValue ValueOfName(PView text) {
  OwnedValue value;
  SetValueFromText(text, value);
  return value;
}

OwnedValue PointerTo(const VariableRef& variable) {
  ZvPointer pointer{};
  // The pointer is to the variable as a whole and not to an element of it. A reference without a
  // name leaves the rest zeroed, as a pointer to nothing.
  pointer.element = kNoElement;
  if (!variable.name.IsEmpty()) {
    pointer.isVariable = true;
    pointer.scope = variable.scope;
    PBuffer(pointer.name).Assign(variable.name);
  }
  return PointerValue(pointer);
}

OwnedValue BooleanOf(bool boolean) {
  OwnedValue value;
  value.type = kZvBoolean;
  value.boolean = boolean;
  return value;
}

// False: there is no memory, or the variable can't become such an array.
template <class Item, class ValueOf>
bool GiveArray(const CommandParams& params, int n, ArrayDeclaration declaration,
               const std::vector<Item>& items, ValueOf valueOf) {
  OwnedValue array;
  // The number of elements has to be known before the array is declared, as the loop below fills
  // elements and adds none.
  declaration.count = static_cast<int32_t>(items.size());
  if (!DeclareArrayValue(array, declaration)) return false;
  int32_t element = 0;
  // Elements count from 1, so the number goes up before it is used: three items fill elements 1, 2
  // and 3.
  for (const auto& item : items) SetArrayElementValue(array, ++element, kNoElement, valueOf(item));
  // The array is finished before the argument sees it, so a failure in declaring it leaves the
  // method's variable as it was.
  return TrySetArgumentValue(params, n, std::move(array));
}

void GetArrays(CommandParams& params) {
  constexpr int16_t kNameLength = 31;
  const NamedListBox named = FindFirstMatchingListBox(params);
  // Without a list box the lists are empty. The arguments then become empty arrays, which clears
  // out what they held before, and OK is still set if that works.
  const VFormGrid::Arrays arrays =
      named.grid ? named.grid->GetArrays(*named.part) : VFormGrid::Arrays();
  // The length of 31 matches the names, which are PStr<31>, so none is cut.
  const ArrayDeclaration names{.type = kZvAlpha, .stringLength = kNameLength},
      pointers{.type = kZvPointer};
  const auto nameOf = [](const PStr<31>& name) { return ValueOfName(name); };
  const int n = named.next;
  // The first failure ends the chain: the arrays before it have already been given, and the
  // arguments after it keep what they had.
  SetOK(GiveArray(params, n, names, arrays.names, nameOf) &&
        GiveArray(params, n + 1, names, arrays.headerNames, nameOf) &&
        GiveArray(params, n + 2, pointers, arrays.variables, PointerTo) &&
        GiveArray(params, n + 3, pointers, arrays.headerVariables, PointerTo) &&
        GiveArray(params, n + 4, {.type = kZvBoolean}, arrays.areVisible, BooleanOf) &&
        GiveArray(params, n + 5, pointers, arrays.rowArrays, PointerTo));
}

// --- Rows ---

void SetRowHeight(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    grid.SetRowHeight(ArgLongint(params, n), part);
  });
}

void GetRowHeight(CommandParams& params) {
  AnswerNumber(params, [](VFormGrid& grid, const VFormObjectRef& part, int) {
    return grid.GetRowHeight(part);
  });
}

// The row comes first and the way of selecting it second; both are read again for each list box.
void SelectRow(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    grid.SelectRow(ArgLongint(params, n), ArgLongint(params, n + 1), part);
  });
}

void InsertRow(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    grid.InsertRow(ArgLongint(params, n), part);
  });
}

void DeleteRow(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    grid.DeleteRow(ArgLongint(params, n), part);
  });
}

void CountRows(CommandParams& params) {
  AnswerNumber(params, [](VFormGrid& grid, const VFormObjectRef& part, int) {
    return grid.CountRows(part);
  });
}

// A column without ">" behind it is sorted downwards.
void Sort(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    // The keys are built anew for each list box, and n is a copy, so every one of them starts at
    // the first sort argument.
    std::vector<GridSortKey> keys;
    // Reads columns and marks as one row of arguments. For 2, ">", 3, "<" the keys become column 2
    // upwards and column 3 downwards: the ">" changes the key before it, and the "<" is skipped
    // because downwards is what a key starts with.
    for (; n <= params.Count(); ++n) {
      if (HasMark(params, n, kLessThan)) continue;
      if (!HasMark(params, n, kGreaterThan)) {
        keys.push_back({ArgLongint(params, n), false});
      } else if (!keys.empty()) {
        // A ">" ahead of the first column has no key to change and is ignored.
        keys.back().ascending = true;
      }
    }
    // With marks alone, or no arguments at all, the rows keep their order.
    if (!keys.empty()) grid.SortRows(keys, part);
  });
}

// --- Looks ---

void GetMeasure(CommandParams& params) {
  // Unlike the other questions this one has an argument of its own, which says what to measure, so
  // the lambda needs params.
  AnswerNumber(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    return grid.GetScrollInfo(ArgLongint(params, n), part);
  });
}

void SetGridLines(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    grid.SetGridLines(ArgBoolean(params, n), ArgBoolean(params, n + 1), part);
  });
}

void SetGridColour(CommandParams& params) {
  ChangeListBoxes(params, [&](VFormGrid& grid, const VFormObjectRef& part, int n) {
    grid.SetGridLineColour(ArgLongint(params, n), ArgBoolean(params, n + 1),
                           ArgBoolean(params, n + 2), part);
  });
}

// --- What the user did ---

void GetMoved(CommandParams& params) {
  const NamedListBox named = FindFirstMatchingListBox(params);
  // One handler serves two commands, and the command number tells whether rows or columns are
  // meant.
  const bool rows = params.commandNumber == kGetMovedRowCommand;
  const VFormGrid::Move move =
      named.grid ? named.grid->GetMovedItems(rows, *named.part) : VFormGrid::Move();
  // Both arguments are written even without a list box, with the values of a fresh Move, so
  // nothing from an earlier call stays in them.
  SetArgumentLongint(params, named.next, move.from);
  SetArgumentLongint(params, named.next + 1, move.to);
}

void GetCurrentCell(CommandParams& params) {
  const NamedListBox named = FindFirstMatchingListBox(params);
  const VFormGrid::Cell cell =
      named.grid ? named.grid->GetCellPosition(*named.part) : VFormGrid::Cell();
  const int n = named.next;
  SetArgumentLongint(params, n, cell.column);
  SetArgumentLongint(params, n + 1, cell.row);
  // The pointer to the column's variable is optional, and the column is looked up only if there is
  // an argument to take it.
  if (!HasArg(params, n + 2)) return;
  const GridColumn* column = named.grid ? named.grid->Column(cell.column) : nullptr;
  // Without a list box or a column at that position the pointer is one to nothing.
  SetArgumentValue(params, n + 2, PointerTo(column ? column->variable : VariableRef()));
}

}  // namespace

// A handler can be reached only through its entry here. GetMoved is entered under two numbers and
// relies on params.commandNumber to tell them apart, so a third command can't share it without a
// change there.
void InstallListBoxCommands() {
  RegisterCommand(kInsertListBoxColumnCommand, InsertColumn);
  RegisterCommand(kDeleteListBoxColumnsCommand, DeleteColumns);
  RegisterCommand(kCountListBoxColumnsCommand, CountColumns);
  RegisterCommand(kGetListBoxArraysCommand, GetArrays);
  RegisterCommand(kSetColumnWidthCommand, SetColumnWidth);
  RegisterCommand(kGetColumnWidthCommand, GetColumnWidth);
  RegisterCommand(kSetRowHeightCommand, SetRowHeight);
  RegisterCommand(kGetRowHeightCommand, GetRowHeight);
  RegisterCommand(kGetMovedRowCommand, GetMoved);
  RegisterCommand(kSetGridLinesCommand, SetGridLines);
  RegisterCommand(kSetGridColourCommand, SetGridColour);
  RegisterCommand(kGetMovedColumnCommand, GetMoved);
  RegisterCommand(kSelectListBoxRowCommand, SelectRow);
  RegisterCommand(kInsertListBoxRowCommand, InsertRow);
  RegisterCommand(kDeleteListBoxRowCommand, DeleteRow);
  RegisterCommand(kCountListBoxRowsCommand, CountRows);
  RegisterCommand(kSortListBoxCommand, Sort);
  RegisterCommand(kGetListBoxMeasureCommand, GetMeasure);
  RegisterCommand(kGetCurrentCellCommand, GetCurrentCell);
}

}  // namespace zv
