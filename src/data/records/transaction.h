// Transactions of the running process: until it is validated, only this process sees what it
// changes.
#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

// Exclusive: no other process of this client starts one meanwhile. Does nothing inside a
// transaction. False: the server refused it, which has been reported, or the process has to end.
[[nodiscard]] bool StartTransaction(bool exclusive = false);
// False: nothing of it was stored, and it is over. ProcessOK and DatabaseErrorValue tell so too.
[[nodiscard]] bool ValidateTransaction();
// When the server refuses it, that has been reported, and the process is still inside.
void CancelTransaction();

// Whether forms store records in transactions of their own. While one is open, that stays as it was
// when it began: whoever has begun it must end it.
bool FormsUseTransactions();

// Another number: a record was saved or deleted in a transaction since.
uint32_t CountTransactionChanges();
bool HasTransactionChanges();                // in the one that is open
bool HadTransactionChanges(uint32_t count);  // when that was the number
// For those who save or delete records, in a transaction or not.
void NoteRecordChange(int16_t table);
// Whether the process has done that with records of the table since the number was that.
uint32_t CountRecordChanges();
bool HaveRecordsChanged(int16_t table, uint32_t count);
// Another number: what was changed in a transaction isn't stored. Who shows records looks again.
uint32_t CountTransactionsTakenBack();

// The process in an exclusive one; ProcessLock::kFree: there is none.
ProcessNumber ExclusiveTransactionHolder();

}  // namespace zv
