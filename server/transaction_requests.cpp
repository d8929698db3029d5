// Transactions, and the semaphores by which processes agree.

#include "server/requests.h"
#include "server/session_records.h"

namespace zv::server {
namespace {

// Answers the requests that open, validate and cancel the transaction of a process, count its new
// records, and set or release semaphores. Validate and Cancel leave the records to SessionRecords
// and then go through the session's selections and named sets, where the numbers of new records
// give way to lasting ones or drop out. A handler takes its arguments from the body in their order
// there and writes what it has to answer into the reply; the table at the end ties it to its
// request.
constexpr int32_t kValidation = 0x44556677;
// Added to the number of a record that the client has without its lock.
constexpr int32_t kReadOnlyMark = 32'000'000;
// A marked number may lie below the mark itself: -5 arrives as 31,999,995 and still counts as
// marked.
constexpr int32_t kFirstMarked = 31'000'000;
constexpr int32_t kUnsavedRecord = -3;

using NewNumbers = std::map<std::pair<int, int32_t>, int32_t>;

// New records get their lasting numbers, or go when there are none.
void Renumber(std::vector<int32_t>& records, int table, const NewNumbers& numbers) {
  std::vector<int32_t> kept;
  for (const int32_t record : records) {
    const auto found = numbers.find({table, record});
    if (found != numbers.end())
      kept.push_back(found->second);
    else if (!IsNewRecord(record))
      kept.push_back(record);
  }
  records = std::move(kept);
}

void RenumberNamed(NamedWork& named, int16_t process, const NewNumbers& numbers) {
  for (auto& [key, set] : named.sets) {
    const auto created = set.created.find(process);
    if (created == set.created.end()) continue;
    Renumber(created->second, set.table, numbers);
    // What the process created joins the records of the set only here, after Renumber. The list is
    // moved out and its entry erased, so that it can't be merged a second time.
    set.records = Union(set.records, MakeSet(std::move(created->second)));
    set.created.erase(created);
  }
  for (auto& [key, selection] : named.selections)
    if (selection.process == process) Renumber(selection.records, selection.table, numbers);
}

void RenumberWork(Session& session, const NewNumbers& numbers) {
  for (auto& [table, work] : session.work.tables) {
    const bool hasNew = std::any_of(work.selection.begin(), work.selection.end(), IsNewRecord);
    if (!hasNew) continue;
    Renumber(work.selection, table, numbers);
    ++work.stamp;
  }
  RenumberNamed(session.work.named, session.Process(), numbers);
  RenumberNamed(session.GetClient().sharedWork, session.Process(), numbers);
}

Result Start(Call& call) {
  call.session.work.transaction.isOpen = true;
  return kDone;
}

// The client tells which records it has in hand, and learns how they are called from now on.
Result Validate(Call& call) {
  if (call.body.S32() != kValidation) return kMalformed;
  if (!call.session.work.transaction.isOpen) return kOutOfRange;
  NewNumbers numbers;
  const Result result = SessionRecords(call.session).Validate(numbers);
  RenumberWork(call.session, numbers);
  // The result travels in the reply while the request itself ends with kDone, so the client gets
  // its numbers back whatever the result is.
  call.reply.U32(uint32_t(result));
  // One number for each table, from 1 on. A shorter body ends the loop early, and the reply holds
  // as many numbers as were read.
  for (int table = 1; call.server.schema.HasTable(table) && call.body.Left() >= 4; ++table) {
    int32_t record = call.body.S32();
    const bool isReadOnly = record >= kFirstMarked;
    if (isReadOnly) record -= kReadOnlyMark;
    if (IsNewRecord(record)) {
      const auto found = numbers.find({table, record});
      record = found == numbers.end() ? kUnsavedRecord : found->second;
      // The others that he has in hand are locked already.
      if (!isReadOnly && record != kUnsavedRecord)
        call.server.locks.Take(call.session.Process(), table, record);
    }
    call.reply.U32(uint32_t(record));
  }
  return kDone;
}

Result Cancel(Call& call) {
  SessionRecords(call.session).Cancel();
  // Without numbers each new record drops out of the selections and sets.
  RenumberWork(call.session, {});
  return kDone;
}

Result CountNewRecords(Call& call) {
  call.reply.U32(uint32_t(SessionRecords(call.session).NewRecordCount(call.body.S16())));
  return kDone;
}

constexpr size_t kNameWidth = 32;

Result SetSemaphore(Call& call) {
  const std::string name(call.body.PStringSlot(kNameWidth));
  const int32_t ticks = call.body.S32();
  const bool isTaken = call.body.S16() != 0;  // else only looked at
  if (!call.body.Ok()) return kMalformed;
  Semaphores& semaphores = call.server.semaphores;
  call.reply.U16(
      uint16_t(isTaken ? semaphores.Take(call.session, name, ticks) : semaphores.Holder(name)));
  return kDone;
}

Result ClearSemaphore(Call& call) {
  call.server.semaphores.Release(call.session.Process(), call.body.PStringSlot(kNameWidth));
  return kDone;
}

// SetSemaphore reads 32 + 4 + 2 = 38 bytes. The 4 of Validate cover only the leading number, as
// the records behind it may be fewer than the tables.
constexpr Request kRequests[] = {
    {req_starttrans, Right::kLogin, 0, Start},
    {req_fintrans, Right::kLogin, 4, Validate},
    {req_annultrans, Right::kLogin, 0, Cancel},
    {req_setsemaphore, Right::kLogin, 38, SetSemaphore},
    {req_clearsemaphore, Right::kLogin, kNameWidth, ClearSemaphore},
    {req_getnbnewrec, Right::kLogin, 2, CountNewRecords},
};

}  // namespace

std::span<const Request> TransactionRequests() { return kRequests; }

}  // namespace zv::server
