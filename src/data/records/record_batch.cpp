#include "data/records/record_batch.h"

#include <algorithm>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_request.h"
#include "data/records/record_save.h"
#include "data/records/records_ahead.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "net/link/link_host.h"
#include "net/link/server_connection.h"

namespace zv {
namespace {

// What others save over the same connection would belong to the transaction, and go with it.
bool IsConnectionShared() {
  if (&gLinkHost.Current() != &gLinkHost.Application()) return false;
  bool isShared = false;
  gLinkHost.ForEach([&](const LinkState& one) {
    isShared |= one.process != 0 && !one.connection && one.requestCount > 0;
  });
  return isShared;
}

int16_t SendSaved(std::string_view body) {
  const int16_t error = sendxrequest(req_saverec, body).Error();
  return error == kRecordRewritten ? int16_t{0} : error;
}

}  // namespace

// Inside a transaction, what the server has taken together couldn't be taken back alone. Locks that
// a process has over the connection of another one would stay when it ends in the middle.
RecordBatch::RecordBatch(int16_t table, std::span<const int32_t> records, Travel travel)
    : fTable(table), fRecords(records) {
  const bool mayTravel = travel == Travel::kTogether && !gRecordHost.Current().inTransaction &&
                         gLinkHost.Current().connection &&
                         MayAccessRecords(table, RecordAccess::kModify) &&
                         !StateOfTable(table)->isReadOnly;
  if (mayTravel) fMost = static_cast<size_t>(MostRecordsTogether(table));
}

RecordBatch::~RecordBatch() { Release(); }

void RecordBatch::Load(size_t index) {
  fIndex = index;
  if (fMost > 1 && index >= fEnd) Ask(index);
  LoadRecord(fRecords[index], fTable);
  // Who held it when all were asked for may have left it since.
  if (fMost > 1 && StateOfTable(fTable)->lockedByOther) LoadRecord(fRecords[index], fTable);
}

void RecordBatch::Ask(size_t first) {
  UnloadCurrentRecord(fTable);
  Release();
  fCount = std::clamp<size_t>(2 * fCount, 1, fMost);
  fEnd = std::min(first + fCount, fRecords.size());
  const std::vector<CurrentRecord>& pushed = StateOfTable(fTable)->pushed;  // follow what is saved
  for (const int32_t record : fRecords.subspan(first, fEnd - first))
    if (!IsRecordInHand(record, fTable) &&
        std::ranges::count(pushed, record, &CurrentRecord::record) == 0)
      fLocked.push_back(record);
  AskForRecords(req_accesfiche, fLocked, fTable);
}

void RecordBatch::Release() {
  std::vector<int32_t> released = std::exchange(fLocked, {});
  std::erase_if(released, [this](int32_t record) { return IsRecordInHand(record, fTable); });
  AskForRecords(req_liberefiche, released, fTable);
  fEnd = 0;
}

bool RecordBatch::Leave(bool isChanged) {
  const bool isOurs = std::ranges::count(fLocked, fRecords[fIndex]) > 0;
  if (!isOurs) return !isChanged || (Save() && SaveCurrent());
  TableState& state = *StateOfTable(fTable);
  if (isChanged && !state.withoutLock) {
    ByteWriter body;
    if (PutRecordToSave(state, body) != 0) return Save() && SaveCurrent();
    fChanged.push_back({fIndex, body.Take(), state.ReplaceRecord()});
  }
  UnloadCurrentRecord(fTable, RecordLock::kKeep);
  gProcesses.YieldIfSliceElapsed();
  return fIndex + 1 < fEnd || Save();
}

bool RecordBatch::SaveCurrent() {
  const bool isSaved = UpdateRecord(fTable);
  if (!isSaved) fRefused = fIndex;
  return isSaved;
}

bool RecordBatch::Save() {
  std::vector<Changed> changed = std::exchange(fChanged, {});
  const bool areSaved = (changed.size() > 1 && SaveTogether(changed)) || SaveOneByOne(changed);
  Release();
  if (!changed.empty()) NoteRecordChange(fTable);
  return areSaved;
}

bool RecordBatch::SaveTogether(const std::vector<Changed>& changed) const {
  if (IsConnectionShared() || !StartTransaction()) return false;
  std::vector<ServerRequest> requests;
  for (const Changed& one : changed) requests.push_back({req_saverec, one.Body()});
  AskServerAhead(requests);
  const bool areTaken =
      std::ranges::all_of(changed, [](const Changed& one) { return SendSaved(one.Body()) == 0; });
  if (areTaken) return ValidateTransaction();
  CancelTransaction();
  return false;
}

// Also after they were refused together: nothing of that is stored, and one of them is to blame.
bool RecordBatch::SaveOneByOne(std::vector<Changed>& changed) {
  for (Changed& one : changed) {
    const int16_t error = SendSaved(one.Body());
    if (error == 0) continue;
    Refuse(one, error);
    return false;
  }
  return true;
}

// A method that hears of the error looks at the record.
void RecordBatch::Refuse(Changed& changed, int16_t error) {
  UnloadCurrentRecord(fTable);
  TableState& state = *StateOfTable(fTable);
  state.ReplaceRecord(std::move(changed.record));
  fRefused = changed.index;
  FailRecord(kRecordNotSaved, error, fTable, state.record);
}

}  // namespace zv
