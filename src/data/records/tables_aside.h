// What the process has in hand of tables, set aside for a while: lists draw other records
// meanwhile, and rows have related ones of their own.
#pragma once

#include <cstdint>
#include <vector>

#include "data/records/table_state.h"
#include "data/structure/table_definition.h"

namespace zv {

// The tables that many-to-one relations lead to by themselves, one after the other.
void MarkRelatedTables(TableSet& tables, TableDefinition definition);

// With the table itself. Relations end at `ends`.
TableSet TablesReachedFrom(int16_t table, TableSet ends);

// Of the selection of the list itself, the main table, only the place changes.
SetAsideTable SetTableAside(TableState& state, bool isMain);
void BringBackTable(TableState& state, SetAsideTable& aside, bool isMain);
// With the tables to which relations lead from there. `main` comes first; without a table there is
// none.
void SetAsideRelated(RecordState& records, int16_t table, SetAsideTable main);
// What was set aside last comes back, with what the server has selected since.
void BringBackAll(RecordState& records);
// The same without a request. Only for the end of a process.
void BringBackTables(RecordState& records);

// False: there is none to be copied.
bool ShowCopy(TableState& state, CurrentRecord& own);
// What lies behind the record of an open form belongs to its rows, too. They have copies: whatever
// their methods look for, the form goes on with its own. Answers the serials of these.
std::vector<uint32_t> ShowThoseOfOpenRecords(RecordState& records, const TableSet& ofRows);

// The server has another selection of the table now. If that was set aside, it is asked for when it
// comes back.
void NoteSelectionAside(int16_t table);

// Whether some list has set it aside; it is still in use then.
bool IsSetAside(int32_t record, int16_t table);
// Whether what the innermost of them has set aside is still to be saved.
bool AreRecordsAsideModified();
// Relations have selected it alone. Where methods have selected others since, for a moment or for
// good, these would be opened or changed in its place.
void SelectLedRecord(TableState& state);
bool IsSelectedAside(int16_t table);  // anew, while it was set aside

}  // namespace zv
