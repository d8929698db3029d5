// The selection of each table: records in an order, which the server holds for each process. The
// client keeps their number, the current position, and the record numbers that it has asked for.
#pragma once

#include <cstdint>
#include <optional>

#include "data/records/current_record.h"

namespace zv {

struct TableState;

// At a position from 0; kNoRecord: there is none. Nothing: GetLastRequestError.
std::optional<int32_t> GetSelectedRecordNumber(int32_t position, int16_t table);
// Makes it the current record. When its number couldn't be had, none is, which is told as if it
// couldn't be read.
void LoadRecord(std::optional<int32_t> record, int16_t table, FollowRelations follow = {});

// Where the record stands in the selection; -1: nowhere.
int32_t FindSelectedRecord(int32_t record, int16_t table);

// What another request has told: it need not be asked for.
void NoteSelectedRecordNumber(int32_t position, int16_t table, int32_t record);

// What the server has told of the selection. False: it is the one that is known already.
bool TakeSelectionCounts(int16_t table, int32_t count, int32_t stamp);
void NoteOtherSelection(TableState& state, int32_t count);  // whose stamp isn't known yet
bool HasMadeSelection(int16_t table);  // false: the process has only counted the records so far
// Asks the server for the sizes of the table and of its selection, after something may have changed
// them. When it doesn't say, that has been reported, and nothing is selected.
void RefreshTableCounts(int16_t table);
void RefreshAllTableCounts(int16_t exceptTable = 0);
// After records have joined or left the selection, which is no other one by that.
void RefreshCountsOfSameSelection(int16_t table);
// After the server has answered for the whole selection: what others have deleted has left it, and
// the current record may have another position.
void FollowDeletions(int16_t table, int32_t count);
// Only the size of the table. 0 or an error.
[[nodiscard]] int16_t RefreshRecordsInTable(int16_t table);
// Without those that were deleted. Nothing: it failed, which has been reported.
[[nodiscard]] std::optional<int32_t> CountRecordsOnServer(int16_t table);

// Nothing is selected when the server refuses, which has been reported.
void SelectOneRecord(int16_t table, int32_t record);
void SetSelectedRecordNumber(int32_t position, int16_t table, int32_t record);
// Cuts the selection. Table 0: empties those of all tables.
void SetSelectionSize(int16_t table, int32_t count);
// Empties it because it couldn't be made. What is made of it, such as a set or a sum, can't be
// made, either, until the table has another selection.
constexpr int16_t kNotSelectedError = -10612;
void NoteFailedSelection(TableState& state);
bool HasFailedSelection(int16_t table);

// Forget the record numbers, which come again when they are asked for. They answer the bytes freed.
int32_t DisposeSelectionCache(int16_t table);
int32_t DisposeAllSelectionCaches();  // of all processes

}  // namespace zv
