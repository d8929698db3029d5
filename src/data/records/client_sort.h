// Sorting the selection of a table by fields and formulas.
#pragma once

#include <cstdint>
#include <vector>

#include "data/records/table_state.h"

namespace zv {

// Behind those that were added since the last sort. Fields that have no order, and criteria without
// field and formula, are left out.
void AddSortCriterion(int16_t table, SortCriterion criterion);
std::vector<SortCriterion> CopyOf(const std::vector<SortCriterion>& criteria);
void ClearSortCriteria(int16_t table);
void ClearUnusedSortCriteria(int16_t table);  // that wait for a sort which won't come

// Where the selection may not be sorted, the user is told so.
enum class SortEditor : uint8_t { kWithoutCriteria, kAlways };
void RefuseSort();
// By the criteria, which the user is asked for when there are none. The server sorts by fields;
// formulas are worked out here, for each record. False: the user has asked for none, or it failed
// or was stopped, which has been reported.
[[nodiscard]] bool SortSelection(int16_t table, SortEditor editor = SortEditor::kWithoutCriteria);

}  // namespace zv
