/*
 * Remembers for each table which selection was sorted last and which one it came from. Comparing
 * these with `otherSelections` lets a new selection outdate the note without anyone clearing it.
 */
#include "data/records/selection_order.h"

#include <map>

#include "toolbox/core/run_state.h"

namespace zv {
namespace {

PerRequest<std::map<int16_t, SelectionOrder>> gLastOrders;
int32_t gSorts = 0;

}  // namespace

SelectionOrder& LastOrderOf(int16_t table) { return (*gLastOrders)[table]; }

bool IsSelectionSorted(const TableState& state) {
  const SelectionOrder& last = LastOrderOf(state.table);
  // A table never sorted has 0 in `selection`, which could equal the state's number; `sort` rules
  // that out.
  return state.sortCriteriaUsed && last.sort != 0 && last.selection == state.otherSelections;
}

void NoteSelectionSorted(const TableState& state, int32_t unsorted) {
  LastOrderOf(state.table) = {
      .sort = ++gSorts, .selection = state.otherSelections, .unsorted = unsorted};
}

// If selection 5 was sorted and became 6, this gives 5 for 6, but 7 for a later 7.
int32_t SelectionBeforeSorts(const TableState& state) {
  const SelectionOrder& last = LastOrderOf(state.table);
  return last.selection == state.otherSelections ? last.unsorted : state.otherSelections;
}

}  // namespace zv
