// Loading the records of a selection one after the other. While the caller works on one, the server
// looks for the next ones. They are locked from then on, so that nobody changes what is on its way.
#pragma once

#include <cstdint>

namespace zv {

// To be called for each record once it is loaded. Nothing where records are only read. A caller who
// takes his time keeps one record ahead, others up to sixteen.
void AskForRecordsBehind(int32_t position, int16_t table);
// Unloads the current record. Others may work on it when the next ones are asked for.
void UnloadForNext(int16_t table);
void ForgetRecordsAhead();  // at the end; all are free for others

// For those who fetch records: it was asked for here.
bool TakeRecordAhead(int32_t record, int16_t table);

}  // namespace zv
