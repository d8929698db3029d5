// Saving current records. Failures have been reported when a function returns; DatabaseErrorValue
// and RecordAbortFlag tell of them.
#pragma once

#include <cstdint>
#include <functional>

#include "data/records/table_state.h"

namespace zv {

// A record that is new, and one that exists; also when nothing was changed. False: it failed, and
// the record stays as it is, with its changes.
bool SaveCurrentRecord(int16_t table);
bool UpdateRecord(int16_t table);

// Either of them. `validate` runs first, for forms that check or complete what was entered; the
// record is saved only when it is still the current one then. With `related`, the current records
// of the tables that it relates to are saved too, as far as they were changed.
bool SaveCurrentRecordAndRelated(int16_t table, const std::function<void()>& validate,
                                 bool related);
// Tables that were visited are left alone, and those on the way are added.
bool SaveRelatedRecords(int16_t table, TableSet& visited);

// A new record becomes the selection.
void SaveRecordAndSelect(int16_t table);

}  // namespace zv
