/*
 * Asks the server for records before they are needed, so that going through a selection needn't
 * wait for each one. AskForRecordsBehind asks for the next positions in batches whose size
 * AskingPace sets, and UnloadForNext keeps the lock of the record just left, so that its release
 * goes out with a later batch. Both share one state per request, for one table at a time;
 * ForgetRecordsAhead releases what remains in it. LookingAhead works on a span of records without
 * that state.
 */
#include "data/records/records_ahead.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/record_host.h"
#include "data/records/record_request.h"
#include "data/records/selection.h"
#include "data/records/table_state.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "net/link/link_host.h"
#include "net/link/server_connection.h"
#include "platform/base/clock.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

struct RecordsAhead {
  int16_t table = 0;
  int32_t first = 0, end = 0;  // positions that were asked for last
  AskingPace pace;
  std::vector<int32_t> asked, left;  // locked
};
PerRequest<RecordsAhead> gAhead;

void Send(const RecordsAhead& ahead, std::vector<int32_t> released, std::vector<int32_t> wanted) {
  // A record that is in use again must keep its lock.
  std::erase_if(released, [&](int32_t record) { return IsRecordInHand(record, ahead.table); });
  std::vector<RecordAddress> addresses;
  // Room for all at once: the requests refer to the bytes of the addresses, which mustn't move.
  addresses.reserve(released.size() + wanted.size());
  std::vector<ServerRequest> requests;
  const auto add = [&](RequestCode request, const std::vector<int32_t>& records) {
    for (const int32_t record : records)
      requests.push_back(
          {request, BytesOf(addresses.emplace_back(AddressOf(record, ahead.table)))});
  };
  add(req_liberefiche, released);
  add(req_accesfiche, wanted);
  if (!requests.empty()) AskServerAhead(requests);
}

}  // namespace

// A method may have gone back to it, or a form works on it.
bool IsRecordInHand(int32_t record, int16_t table) {
  const auto holds = [&](const LeftRecord& left) {
    return left.table == table && left.record.record == record;
  };
  const TableState* state = StateOfTable(table);
  return (state && state->isLoaded && !state->withoutLock && state->record == record) ||
         IsSetAside(record, table) || std::ranges::any_of(gRecordHost.Current().leftChanged, holds);
}

void AskForRecords(RequestCode request, std::span<const int32_t> records, int16_t table) {
  std::vector<RecordAddress> addresses;
  addresses.reserve(records.size());
  std::vector<ServerRequest> requests;
  for (const int32_t record : records)
    requests.push_back({request, BytesOf(addresses.emplace_back(AddressOf(record, table)))});
  if (!requests.empty()) AskServerAhead(requests);
}

int32_t MostRecordsTogether(int16_t table) {
  constexpr int32_t kMost = 64, kMostLarge = 16;
  const TableDefinition definition = GetTable(table);
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const uint8_t type = definition.Field(field).type;
    if (type == kPictureField || type == kBlobField || type == kSubtableField) return kMostLarge;
  }
  return kMost;
}

int32_t AskingPace::Next(int32_t most) {
  constexpr uint32_t kQuickTicks = 12;
  const uint64_t requests = gLinkHost.Current().requestCount - fRequests;
  // The batch itself and one more request are allowed: after 8, up to 9. Then the next has 16, as
  // far as `most` lets it; with more requests or a longer wait it starts again at 1.
  const bool isAlone = requests <= static_cast<uint64_t>(fCount) + 1;
  const bool isQuick = TickCount() - fAskedAt <= kQuickTicks;
  return fCount = isAlone && isQuick ? std::clamp(2 * fCount, 1, most) : 1;
}

void AskingPace::Begin() {
  fAskedAt = TickCount();
  fRequests = gLinkHost.Current().requestCount;
}

void AskForRecordsBehind(int32_t position, int16_t table) {
  const TableState* state = StateOfTable(table);
  if (!state || state->isReadOnly) return;
  if (gAhead->table != table) {
    ForgetRecordsAhead();
    gAhead->table = table;
  }
  RecordsAhead& ahead = *gAhead;
  // A batch is asked for when the first position of the last one is reached. At a quick pace,
  // position 0 asks for 1, position 1 for 2 and 3, position 2 for 4 to 7, and position 3 returns
  // here.
  if (position < ahead.first) return;
  const int32_t count = ahead.pace.Next(MostRecordsTogether(table) / 2);  // those before are here
  ahead.first = std::max(ahead.end, position + 1);
  ahead.end = std::min(ahead.first + count, state->selectionCount);
  std::vector<int32_t> wanted;
  // An empty optional compares as less than 0, so positions without a number are left out.
  for (int32_t next = ahead.first; next < ahead.end; ++next)
    if (const auto record = GetSelectedRecordNumber(next, table); record >= 0)
      wanted.push_back(*record);
  ahead.asked.insert(ahead.asked.end(), wanted.begin(), wanted.end());
  ahead.pace.Begin();
  Send(ahead, std::exchange(ahead.left, {}), std::move(wanted));
}

void UnloadForNext(int16_t table) {
  const TableState* state = StateOfTable(table);
  const bool isAhead = state && state->isLoaded && !state->withoutLock && gAhead->table == table &&
                       state->record >= 0 && !IsSetAside(state->record, table);
  // Noted before unloading; AskForRecordsBehind gives the lock back along with its next batch.
  if (isAhead) gAhead->left.push_back(state->record);
  UnloadCurrentRecord(table, isAhead ? RecordLock::kKeep : RecordLock::kRelease);
}

void ForgetRecordsAhead() {
  RecordsAhead ahead = std::exchange(*gAhead, {});
  // Records that were asked for but not taken are locked as well, so they are released with those
  // left.
  ahead.left.insert(ahead.left.end(), ahead.asked.begin(), ahead.asked.end());
  Send(ahead, std::move(ahead.left), {});
}

LookingAhead::~LookingAhead() {
  if (fLeft > 0) ForgetAnswersAhead(req_accesfiche);
}

void LookingAhead::Ask(std::span<const int32_t> records, int16_t table) {
  // To be called once for each record, with that record first. After asking for 4 behind it, the
  // next three calls just count down, and the fourth asks again.
  if (fLeft > 0) --fLeft;
  if (fLeft > 0 || records.size() < 2) return;
  const auto count = static_cast<size_t>(fPace.Next(MostRecordsTogether(table)));
  records = records.subspan(1, std::min(records.size() - 1, count));
  fLeft = records.size();
  fPace.Begin();
  AskForRecords(req_accesfiche, records, static_cast<int16_t>(-table));
}

// Once taken, it is off the list, so ForgetRecordsAhead doesn't release it as one that nobody came
// for.
bool TakeRecordAhead(int32_t record, int16_t table) {
  return gAhead->table == table && std::erase(gAhead->asked, record) > 0;
}

}  // namespace zv
