/*
 * Sorts a selection for as long as an object lives, then brings back the former one with its
 * criteria and place. The constructor copies the selection under a name and saves the table's
 * state before it sorts; the destructor undoes this in turn, with the current record last.
 */
#include "data/records/sorted_meanwhile.h"

#include <tuple>
#include <utility>

#include "data/records/client_sort.h"
#include "data/records/current_record.h"
#include "data/records/named_selections.h"

namespace zv {

SortedMeanwhile::SortedMeanwhile(TableState& state, std::vector<SortCriterion> criteria)
    : fState(state) {
  if (criteria.empty() || state.selectionCount < 2) return;
  const std::string name = NewSelectionName();
  fIsSorted = CopyNamedSelection(name, state.table) == 0;
  if (!fIsSorted) return;
  // Set only once the copy exists, since the destructor takes an empty name to mean that nothing
  // has to be undone.
  fName = name;
  fHasPushed = state.isLoaded && PushCurrentRecord(state.table);
  fKnown = state;
  fOrder = LastOrderOf(state.table);
  fCriteria = std::exchange(state.sortCriteria, {});
  fCriteriaUsed = std::exchange(state.sortCriteriaUsed, false);
  for (SortCriterion& criterion : criteria) AddSortCriterion(state.table, std::move(criterion));
  if (!state.sortCriteria.empty()) fIsSorted = SortSelection(state.table) && !state.hasFailed;
}

SortedMeanwhile::~SortedMeanwhile() {
  if (fName.empty()) return;
  // This has to be read before `fKnown` is moved from.
  const bool wasInOrder = fOrder.selection == fKnown.otherSelections;
  // The list stays where it is, unless some were deleted meanwhile.
  if (SelectNamedRecords(fName) == fState.table && fState.selectionCount == fKnown.selectionCount) {
    // The stamp remains that of the selection just made; the rest returns to its saved values.
    fKnown.selectionStamp = fState.selectionStamp;
    static_cast<KnownSelection&>(fState) = std::move(fKnown);
  }
  std::ignore = ClearNamedSelection(fName);
  fState.sortCriteria = std::move(fCriteria);
  fState.sortCriteriaUsed = fCriteriaUsed;
  // The sort note follows the selection to its present number, so that it still counts as sorted.
  if (wasInOrder) fOrder.selection = fState.otherSelections;
  LastOrderOf(fState.table) = fOrder;
  if (fHasPushed) PopCurrentRecord(fState.table);
}

}  // namespace zv
