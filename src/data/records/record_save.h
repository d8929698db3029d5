// Saving current records. Failures have been reported when a function returns; DatabaseErrorValue
// and RecordAbortFlag tell of them.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "data/records/record_buffer.h"
#include "data/records/table_state.h"

namespace zv {

// A record that is new, and one that exists; also when nothing was changed. False: it failed, and
// the record stays as it is, with its changes.
[[nodiscard]] bool SaveCurrentRecord(int16_t table);
[[nodiscard]] bool UpdateRecord(int16_t table);

// Either of them. `validate` runs first, for forms that check or complete what was entered; the
// record is saved only when that answers true and it is still the current one. With `related`, the
// current records of the tables that it relates to are saved too, as far as they were changed.
[[nodiscard]] bool SaveCurrentRecordAndRelated(int16_t table, const std::function<bool()>& validate,
                                               bool related);
// These related records, changed or not.
std::vector<TableState*> ListRelatedRecords(int16_t table);
// Whether any of them was changed.
bool AreRelatedRecordsModified(int16_t table);
// One that a method has changed although somebody else still has it, so that it can't be saved;
// null: there is none.
const TableState* FindHeldRelatedRecord(int16_t table);
// False: some can't be saved, which is told. The table's own record isn't, either, then: those that
// belong to it would be missing.
[[nodiscard]] bool MayStoreRelated(int16_t table);
// Saves them, but not the table's own one.
[[nodiscard]] bool SaveRelatedRecords(int16_t table);

// Subrecords that were current or selected before are so again, where they can be found.
void RestoreSubrecordPositions(TableDefinition definition, const RecordBuffer& before,
                               RecordBuffer& buffer);
// Views go on with the record as if it were the one that they know.
void TakeStoredValues(TableDefinition definition, RecordBuffer stored, RecordBuffer& buffer);
// The same for one that was changed, and isn't any more.
void TakeStoredValues(int16_t table, RecordBuffer stored, CurrentRecord& changed);
// As they are by now. False: they can't be read, see LastError, and the record keeps its own ones.
[[nodiscard]] bool ReadStoredValues(int16_t table, CurrentRecord& changed);
// For those whose transaction has failed: what it has stored is to be saved again.
void CountAsUnsaved(CurrentRecord& saved);

// A new record becomes the selection.
[[nodiscard]] bool SaveRecordAndSelect(int16_t table);

}  // namespace zv
