// The record of an entry: which one it is, and how it is stored, with the transaction that was
// opened while it was entered. Subforms start one where the structure asks for that.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

// The current record is that of the entry now. One that somebody else works on is shown only.
void TakeCurrentRecord(saisierec& entry, bool isNew);
RecordIdentity RecordOf(saisierec& entry);
// After a load. True: another user has deleted it; the table is left without a record, and the user
// is told.
bool DropRecordThatIsGone(int16_t table);
void GoOnWithRecord(saisierec& entry);  // that has ended, but can't be left yet

// Nothing happens when the entry began inside a transaction: that belongs to whoever opened it.
void CancelOwnTransaction(const saisierec& entry);

// The methods that validate run first. False: it could not be stored, the user knows why, and the
// record keeps its changes.
enum class OwnTransaction : bool { kGoesOn, kEnds };
[[nodiscard]] bool StoreEntryRecord(saisierec& entry, OwnTransaction transaction);

}  // namespace zv
