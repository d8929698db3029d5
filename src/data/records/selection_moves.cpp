/*
 * Moves a table's current record through its selection and decides whether the record at the
 * selection's place may be used at all. Most moves end in MoveToPosition, which sets the place and
 * then loads what stands there; SelectWholeTable sets the place alone. The notes in `gNoTurns`
 * block a place for a while: they hold counters of the table's state, so they lapse when these go
 * on. Read-only switches change the client's state, tell the server, and are put back after the
 * run.
 */
#include "data/records/selection_moves.h"

#include <algorithm>
#include <map>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "net/link/request_link.h"
#include "net/link/server_connection.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// A note counts only while its numbers equal those of the table. Taken at change 7 and selection
// 3, it no longer holds back a record once the table is at change 8 or selection 4.
struct NoTurn {
  int32_t changeCount = 0, selections = 0;  // as they were then
  bool isOfHighlighted = false;
};
PerRequest<std::map<int16_t, NoTurn>> gNoTurns;  // by table

// The -1 that stands for all tables becomes 0 in the error report.
void TellReadOnly(int16_t table, bool isReadOnly) {
  const RequestCode request = isReadOnly ? req_protecr : req_deprotecr;
  const int16_t error = sendxrequest(request, BytesOf(be16(table))).Error();
  // Else what is loaded would have no lock, and couldn't be saved.
  if (error != 0 && !isReadOnly) FailRecord(kRecordNotModified, error, std::max(table, int16_t{0}));
}

void Set(TableState& state, bool isReadOnly) {
  // `before` is captured here, ahead of the assignment below; the other way round it would hold
  // the new value and nothing would be put back. The server is told again only if the value really
  // differs by then.
  PutBackAfterRun(&state.isReadOnly, [&state, before = state.isReadOnly] {
    if (state.isReadOnly == before) return;
    state.isReadOnly = before;
    TellReadOnly(state.table, before);
  });
  state.isReadOnly = isReadOnly;
}

}  // namespace

bool IsBeforeSelection(const TableState& state) {
  return IsBeforeFirst(state.position) || state.selectionCount == 0;
}

// The number for "before the first" exceeds any usual count, so it has to be ruled out first. In
// an empty selection, position 0 is both before and behind.
bool IsBehindSelection(const TableState& state) {
  return !IsBeforeFirst(state.position) && state.position >= state.selectionCount;
}

bool SelectWholeTable(TableState& state) {
  const be16 body(state.table);
  const ServerRequest requests[] = {{req_selectall, BytesOf(body)}, {req_nbfic, BytesOf(body)}};
  AskServerAhead(requests);
  const ServerReply reply = sendxrequest(req_selectall, BytesOf(body));
  if (reply.Error() != 0) {
    FailSelection(reply.Error(), state.table);
    return false;
  }
  // Only a successful reply gets here, so after a failure the position isn't touched.
  NoteOtherSelection(state, reply.Reader().S32());
  RefreshTableCounts(state.table);
  state.position = 0;
  return true;
}

// The place is kept even when no record stands there. With 5 records, position 5 has none, and
// MoveToPrevious still leads from it to 4.
void MoveToPosition(TableState& state, int32_t position) {
  state.position = position;
  LoadRecord(GetSelectedRecordNumber(position, state.table), state.table);
}

// Position 3 leads to 2, and 0 to `kBeforeFirst`, which stays as it is. Were 1 taken from it, the
// result would no longer count as before the first.
void MoveToPrevious(TableState& state) {
  MoveToPosition(state, state.position < 1 || IsBeforeFirst(state.position) ? kBeforeFirst
                                                                            : state.position - 1);
}

void SelectNoneAnywhere() {
  for (int16_t table = 1; table <= CountTables(); ++table) {  // there may be more of them meanwhile
    TableState* state = StateOfTable(table);
    if (!state) continue;
    NoteFailedSelection(*state);
    // This must precede the move, which replaces the current record.
    KeepEnteredRecord(*state);  // the user hasn't left it
    MoveToPosition(*state, 0);
  }
}

// A note blocks the place only if both counters still match. One made for highlighted rows doesn't
// block a record that is loaded.
bool HasRecordInTurn(const TableState& state) {
  if (state.position < 0 || state.position >= state.selectionCount) return false;
  const auto none = gNoTurns->find(state.table);
  return none == gNoTurns->end() || (none->second.isOfHighlighted && state.isLoaded) ||
         none->second.changeCount != state.changeCount ||
         none->second.selections != state.otherSelections;
}

// With a loaded record the note holds even if the selection became another one; without one, both
// counters must match.
bool IsLeftToHighlighted(const TableState& state) {
  const auto none = gNoTurns->find(state.table);
  return none != gNoTurns->end() && none->second.isOfHighlighted &&
         none->second.changeCount == state.changeCount &&
         (state.isLoaded || none->second.selections == state.otherSelections);
}

// The whole note is replaced, so `isOfHighlighted` becomes false again. NoRecordInTurn therefore
// sets it after this call.
void NoteNoRecordInTurn(const TableState& state) {
  (*gNoTurns)[state.table] = {state.changeCount, state.otherSelections};
}

NoRecordInTurn::NoRecordInTurn(const TableState& state)
    : fTable(state.table), fChangeCount(state.changeCount) {
  NoteNoRecordInTurn(state);
  (*gNoTurns)[fTable].isOfHighlighted = true;
}

// Who has noted it anew meanwhile has left a record before.
NoRecordInTurn::~NoRecordInTurn() {
  // The change count tells its own note from a later one: made at 7, this removes a note of 7 and
  // leaves one of 9.
  std::erase_if(*gNoTurns, [this](const auto& noted) {
    return noted.first == fTable && noted.second.changeCount == fChangeCount;
  });
}

void GoToPlaceInSet(const UsedSet& used) {
  TableState* state = StateOfTable(used.table);
  if (!state) return;
  RefreshTableCounts(used.table);
  MoveToPosition(*state, used.position);
}

void ReloadCurrentRecord(TableState& state) {
  if (state.record >= 0)  // the selection may be another one meanwhile, as for a popped record
    LoadRecord(state.record, state.table);
  else if (HasRecordInTurn(state))
    LoadRecord(GetSelectedRecordNumber(state.position, state.table), state.table);
}

// Stored records and those added by a transaction have separate ranges of numbers. With 3 added
// ones, `kFirstTransactionRecord` + 2 is the last that passes, and none does once the transaction
// is closed.
bool IsRecordNumber(int32_t record, const TableState& state) {
  if (record < kFirstTransactionRecord)
    return record >= 0 && record < GetRecordsInTable(state.table);
  return gRecordHost.Current().inTransaction &&
         record - kFirstTransactionRecord < state.transactionRecordCount;
}

void DeleteSelection(TableState& state) {
  // This stays the result when the user may not delete, so a refusal is reported like a failure.
  // An empty selection counts as success without asking the server.
  int16_t error = kAccessRefusedError;
  // What is entered or put aside is matched with the selection before the request, while the
  // deleted records can still be found in it.
  const bool isEntered =
      IsEnteredRecord(state) && FindSelectedRecord(state.record, state.table) >= 0;
  std::vector<int32_t> aside = ListRecordsAside(state.table);
  std::erase_if(aside, [&](int32_t record) { return FindSelectedRecord(record, state.table) < 0; });
  if (MayAccessRecords(state.table, RecordAccess::kDelete))
    error = state.selectionCount > 0 ? sendxrequest(req_supsel, BytesOf(be16(state.table))).Error()
                                     : int16_t{0};
  if (error != 0) FailRecord(kRecordNotDeleted, error, state.table);
  // This also happens after a failure, whereas entered records and those aside are forgotten only
  // after success.
  if (state.selectionCount > 0) NoteRecordChange(state.table);
  if (error == 0 && isEntered) ForgetEnteredRecord(state);
  for (const int32_t record : error == 0 ? aside : std::vector<int32_t>())
    ForgetRecordAside(record, state.table);
  UnloadCurrentRecord(state.table);
  RefreshCountsOfSameSelection(state.table);
}

void SetReadOnly(TableState& state, bool isReadOnly) {
  Set(state, isReadOnly);
  TellReadOnly(state.table, isReadOnly);
}

void SetAllReadOnly(bool isReadOnly) {
  constexpr int16_t kAllTables = -1;
  // Each table remembers its own former value, though a single request tells the server about all
  // of them.
  for (const auto& state : gRecordHost.Current().tables) Set(*state, isReadOnly);
  TellReadOnly(kAllTables, isReadOnly);
}

}  // namespace zv
