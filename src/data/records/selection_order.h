// Whether a selection still stands in the order that the last sort of its table gave it.
#pragma once

#include <cstdint>

#include "data/records/table_state.h"

namespace zv {

struct SelectionOrder {
  int32_t sort = 0;       // counts those of the process; 0: none
  int32_t selection = 0;  // that was sorted, see `otherSelections`
  int32_t unsorted = 0;   // the one that had the same records before any sort
};
SelectionOrder& LastOrderOf(int16_t table);

// By its sort criteria.
bool IsSelectionSorted(const TableState& state);
void NoteSelectionSorted(const TableState& state, int32_t unsorted);
// The same number as long as it has the same records, in whatever order.
int32_t SelectionBeforeSorts(const TableState& state);

}  // namespace zv
