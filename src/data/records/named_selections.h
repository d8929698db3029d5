// Selections that the server keeps under a name: the records in their order, and the current one.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

// 0 or an error, which has been reported. There is none of that name then.
[[nodiscard]] int16_t CopyNamedSelection(PView name, int16_t table);
// Leaves the table without a selection.
[[nodiscard]] int16_t CutNamedSelection(PView name, int16_t table);
[[nodiscard]] int16_t ClearNamedSelection(PView name);
void DropUnmadeSelection(PView name);  // see NoteUnmade
// The table whose selection it is now; -1: there is none of that name, which has been reported.
// The record at its place is loaded.
[[nodiscard]] int16_t UseNamedSelection(PView name);
// The same, but the table's current record stays.
[[nodiscard]] int16_t SelectNamedRecords(PView name);

std::string NewSelectionName();  // that nobody else uses

// Puts a selection aside, under a number. What couldn't be put aside comes back empty; each has
// been reported.
int32_t SaveSelectionAsTemporary(int16_t table);
void RestoreTemporarySelection(int32_t number, int16_t table);

// No name: of the current selection. Nothing: the server refused, see GetLastRequestError.
std::optional<std::vector<int32_t>> GetSelectionRecordNumbers(int16_t table, PView name);

// The others keep their order. Failures have been reported.
void RemoveFromSelection(int16_t table, std::span<const int32_t> records);

// 0 or an error, and then there is no such set or selection.
enum class RecordNumberTarget : int16_t { kSelection = 0, kNamedSelection = 1, kSet = 2 };
[[nodiscard]] int16_t RecordNumbersToSelectionOrSet(int16_t table, PView name,
                                                    RecordNumberTarget target,
                                                    std::span<const int32_t> records);

}  // namespace zv
