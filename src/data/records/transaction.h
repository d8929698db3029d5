// Transactions of the running process: until it is validated, only this process sees what it
// changes.
#pragma once

namespace zv {

// Exclusive: no other process of this client starts one meanwhile. Does nothing inside a
// transaction. False: the server refused it, or the process has to end.
bool StartTransaction(bool exclusive = false);
// ProcessOK and DatabaseErrorValue tell what it came to.
void ValidateTransaction();
void CancelTransaction();

}  // namespace zv
