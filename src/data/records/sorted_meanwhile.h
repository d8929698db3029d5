// Records that are printed in groups stand in the order of these.
#pragma once

#include <string>
#include <vector>

#include "data/records/selection_order.h"
#include "data/records/table_state.h"

namespace zv {

// The user's list has its own order, and its place, again behind it.
class SortedMeanwhile {
 public:
  SortedMeanwhile(TableState& state, std::vector<SortCriterion> criteria);
  ~SortedMeanwhile();
  SortedMeanwhile(const SortedMeanwhile&) = delete;
  SortedMeanwhile& operator=(const SortedMeanwhile&) = delete;

  bool IsSorted() const { return fIsSorted; }

 private:
  TableState& fState;
  std::string fName;  // of the selection; empty: there was nothing to sort
  KnownSelection fKnown;
  SelectionOrder fOrder;
  std::vector<SortCriterion> fCriteria;
  bool fCriteriaUsed = false, fHasPushed = false, fIsSorted = true;
};

}  // namespace zv
