/*
 * Starts, validates and cancels the running process's transaction on the server and keeps the
 * client's records, sets and selections in step. Both ways out run EndTransaction, which clears
 * the client's state, and then Settle, which tells the kept records how it ended. NoteRecordChange
 * feeds two counters, one for changes of any kind and one for those in transactions. The latter is
 * compared with its value at the start to tell whether the open transaction has changed anything.
 */
#include "data/records/transaction.h"

#include <map>
#include <optional>

#include "data/records/kept_records.h"
#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/saved_records.h"
#include "data/records/selection.h"
#include "data/records/user_set.h"
#include "data/structure/tables.h"
#include "net/link/request_link.h"
#include "toolbox/core/run_state.h"
#include "zvnet.h"

namespace zv {
namespace {

constexpr uint32_t kValidationMark = 0x44556677;
constexpr int32_t kWithoutLock = 32000000;  // added to the numbers of records read without lock
constexpr int16_t kTransactionFailed = 9445;

ProcessLock gExclusiveTransaction;
PerRequest<uint32_t> gChanges;
PerRequest<uint32_t> gChangesAtStart;  // of the last transaction
PerRequest<uint32_t> gTakenBack;

struct RecordChanges {
  uint32_t count = 0;
  std::map<int16_t, uint32_t> last;  // by table
};
PerRequest<RecordChanges> gRecordChanges;

void EndTransaction(RecordState& records) {
  // Only an exclusive transaction still has the lock here; StartTransaction gives it back at once
  // for the others.
  if (gExclusiveTransaction.IsMine()) gExclusiveTransaction.Give();
  records.inTransaction = records.isMethodTransaction = false;
  gSavedByForms->clear();
  for (const auto& state : records.tables) {
    // Setting the selection may drop this mark, so it is noted first and put back below.
    const bool isForRecord = SelectedForRecords().Has(state->table);
    // A selection may hold numbers that only the transaction gave out. It is emptied where records
    // were created, while a table without new ones keeps its selection.
    if (state->hasFailed)
      NoteFailedSelection(*state);
    else if (state->transactionRecordCount > 0)
      SetSelectionSize(state->table, 0);
    if (isForRecord) SelectedForRecords().Add(state->table);
    state->userSet->ForgetTransactionRecords();
    state->transactionRecordCount = 0;
  }
  records.transactionSets.clear();
}

void Settle(TransactionEnd end) {
  // Raised by one however much was changed, and not at all for an empty transaction: with 5 at the
  // start and 5 now nobody has to look again, with 7 they do.
  if (end != TransactionEnd::kStored && *gChanges != *gChangesAtStart) ++*gTakenBack;
  SettleKeptRecords(end);
}

// What the server says, and the records have the numbers that it leaves them with. Nothing: it did
// not answer.
std::optional<int32_t> SendValidation(RecordState& records) {
  FollowKeptRecords();
  ByteWriter body(ServerByteOrder());
  body.U32(kValidationMark);
  for (const auto& state : records.tables) {
    // One number per table, in table order. Record 12 goes as 12, or as 32000012 when it was read
    // without lock.
    body.U32(static_cast<uint32_t>(state->record + (state->withoutLock ? kWithoutLock : 0)));
  }
  const ServerReply reply = sendxrequest(req_fintrans, body.View());
  ByteReader reader = reply.Reader(ServerByteOrder());
  const int32_t result = reader.S32();
  // The whole list must be there before the first number is taken, so a short reply leaves all
  // records as they are.
  if (!reader.Expect(std::ssize(records.tables), sizeof(int32_t))) return {};
  for (const auto& state : records.tables) state->record = reader.S32();
  return result;
}

void Cancel(RecordState& records, TransactionEnd end) {
  const int16_t error = sendxrequest(req_annultrans).Error();
  // What a server doesn't hear of any more ends with its session.
  if (error != 0 && error != kZvNetConnectionLost)
    return FailRecord(kTransactionNotCancelled, error, 0);
  EndTransaction(records);
  for (const auto& state : records.tables) {
    // Numbers from kFirstTransactionRecord on belonged to records created in the transaction.
    // These don't exist any more, so what is loaded counts as new again.
    if (state->record >= kFirstTransactionRecord) state->record = kNewRecord;
  }
  Settle(end);
}

}  // namespace

bool StartTransaction(bool exclusive) {
  RecordState& records = gRecordHost.Current();
  if (records.inTransaction) return true;
  // Taking it waits for its holder, which matters also to those who don't keep it.
  if (!gExclusiveTransaction.Take()) return false;
  if (!exclusive) gExclusiveTransaction.Give();

  const be16 body(exclusive);
  const int16_t error = sendxrequest(req_starttrans, BytesOf(body)).Error();
  if (error != 0) {
    // Without this, a refused start would keep other processes of the client waiting.
    if (exclusive) gExclusiveTransaction.Give();
    FailRecord(kTransactionNotStarted, error, 0);
    return false;
  }
  records.inTransaction = true;
  records.formsUseTransactions = AutoTransactionSetting();
  records.transactionFails = false;
  *gChangesAtStart = *gChanges;
  for (const auto& state : records.tables) {
    state->userSet->ForgetTransactionRecords();
    state->transactionRecordCount = 0;
  }
  return true;
}

bool FormsUseTransactions() {
  const RecordState& records = gRecordHost.Current();
  return records.inTransaction ? records.formsUseTransactions : AutoTransactionSetting();
}

ProcessNumber ExclusiveTransactionHolder() { return gExclusiveTransaction.Owner(); }

bool ValidateTransaction() {
  RecordState& records = gRecordHost.Current();
  DatabaseErrorValue() = 0;
  if (!records.inTransaction) return true;
  // Stands when a form or method has doomed the transaction: it is then cancelled without asking
  // for validation, and this is the error reported.
  int32_t result = kTransactionFailed;
  FollowedSets sets;
  if (records.transactionFails) {
    Cancel(records, TransactionEnd::kFailed);
  } else if (const std::optional<int32_t> answer = SendValidation(records)) {
    result = *answer;
    EndTransaction(records);
    if (result == 0) sets.TakeLastingNumbers();
    Settle(result == 0 ? TransactionEnd::kStored : TransactionEnd::kFailed);
  } else {
    // Taken before Cancel, whose own request may replace the last error. Without any error it is
    // lack of memory, so that a missing answer doesn't pass for success.
    result = GetLastRequestError() ? GetLastRequestError() : OSErr{kMemoryFull};
    Cancel(records, TransactionEnd::kFailed);
  }
  DatabaseErrorValue() = static_cast<int16_t>(result);
  ProcessOK() = static_cast<int16_t>(result) == 0;
  return ProcessOK() != 0;
}

void CancelTransaction() {
  RecordState& records = gRecordHost.Current();
  if (!records.inTransaction) return;
  Cancel(records, TransactionEnd::kCancelled);
}

uint32_t CountTransactionChanges() { return *gChanges; }
uint32_t CountTransactionsTakenBack() { return *gTakenBack; }

void NoteRecordChange(int16_t table) {
  // All tables share one count, and each keeps the number of its last change. If table 3 was
  // changed as number 12, HaveRecordsChanged(3, 11) is true and HaveRecordsChanged(3, 12) is
  // false.
  gRecordChanges->last[table] = ++gRecordChanges->count;
  if (gRecordHost.Current().inTransaction) ++*gChanges;
}

uint32_t CountRecordChanges() { return gRecordChanges->count; }

bool HaveRecordsChanged(int16_t table, uint32_t count) {
  // The signed difference still works after the count wraps: 2 against 0xFFFFFFFE gives 4. A table
  // without changes starts at 0.
  return static_cast<int32_t>(gRecordChanges->last[table] - count) > 0;
}

bool HasTransactionChanges() { return HadTransactionChanges(*gChanges); }

bool HadTransactionChanges(uint32_t count) {
  return gRecordHost.Current().inTransaction && static_cast<int32_t>(count - *gChangesAtStart) > 0;
}

}  // namespace zv
