/*
 * Shows a session the records as its open transaction would leave them, and writes its changes
 * either to the store at once or into that transaction. The transaction keeps whole record
 * streams, in which an empty one stands for a deleted record, together with the unique values they
 * contain. Reading asks the transaction first and the server's records after it. Saving and
 * deleting look at the locks and end in Keep when a transaction is open; Validate later writes all
 * that was kept within one Change, and Cancel drops it.
 */
#include "server/session_records.h"

#include <algorithm>

namespace zv::server {

// The record at kFirstTransactionRecord + 2 is the third created in its table. A number below the
// first becomes a huge index and fails the same test as one beyond the end. The pointer holds only
// until another record is created in the table.
std::string* SessionRecords::NewRecord(int table, int32_t record) {
  const auto created = fTransaction.created.find(table);
  const auto index = size_t(record - kFirstTransactionRecord);
  if (created == fTransaction.created.end() || index >= created->second.size()) return nullptr;
  return &created->second[index];
}

std::string_view SessionRecords::View(int table, int32_t record) {
  // Also ensures that NewRecord doesn't return null below.
  if (!Exists(table, record)) return {};
  if (IsNewRecord(record)) return *NewRecord(table, record);
  const auto changed = fTransaction.changed.find({table, record});
  if (changed != fTransaction.changed.end()) return changed->second;
  return fAhead.Load(table, record);
}

// One loaded record is kept for each table. The reference is good until another record of that
// table is looked at, or until a write or deletion clears fSeen.
const LoadedRecord& SessionRecords::Look(int table, int32_t record) {
  Seen& seen = fSeen[table];
  if (!seen.loaded || seen.record != record)
    seen = {record, std::make_unique<LoadedRecord>(Load(table, record))};
  return *seen.loaded;
}

bool SessionRecords::Exists(int table, int32_t record) {
  if (!fServer.schema.HasTable(table)) return false;
  if (IsNewRecord(record)) {
    const std::string* stream = NewRecord(table, record);
    return stream && !stream->empty();
  }
  const auto changed = fTransaction.changed.find({table, record});
  if (changed != fTransaction.changed.end()) return !changed->second.empty();
  return fServer.records.Exists(table, record);
}

std::vector<int32_t> SessionRecords::All(int table) {
  std::vector<int32_t> records = fServer.records.All(table);
  if (!fTransaction.isOpen) return records;
  std::erase_if(records, [&](int32_t record) { return !Exists(table, record); });
  // Changed also gives old records, but those are in the list already.
  for (const int32_t record : Changed(table))
    if (IsNewRecord(record)) records.push_back(record);
  return records;
}

RecordSet SessionRecords::Living(int table, RecordSet records) {
  std::erase_if(records, [&](int32_t record) { return !Exists(table, record); });
  return records;
}

const std::vector<int32_t>& SessionRecords::Selected(int table) {
  TableWork& work = fSession.work.tables[table];
  work.Keep(Living(table, work.selection));
  return work.selection;
}

// Counts new records that were deleted again too, since they keep their places and numbers.
int32_t SessionRecords::NewRecordCount(int table) const {
  const auto created = fTransaction.created.find(table);
  return created == fTransaction.created.end() ? 0 : int32_t(created->second.size());
}

std::vector<int32_t> SessionRecords::Changed(int table) {
  std::vector<int32_t> records;
  // The keys are ordered by table and then by record, so the entries of one table stand together.
  for (auto changed = fTransaction.changed.lower_bound({table, 0});
       changed != fTransaction.changed.end() && changed->first.first == table; ++changed)
    if (!changed->second.empty()) records.push_back(changed->first.second);
  const auto created = fTransaction.created.find(table);
  if (created == fTransaction.created.end()) return records;
  for (size_t i = 0; i < created->second.size(); ++i)
    if (!created->second[i].empty()) records.push_back(kFirstTransactionRecord + int32_t(i));
  return records;
}

// A value that somebody has entered in a transaction is taken at once. Else whoever validates his
// later would lose all of it.
bool SessionRecords::IsInTransaction(const Indexes::UniqueValue& value, int32_t except) const {
  const std::pair first(value, int32_t{0});
  return std::ranges::any_of(fServer.Sessions(), [&](const auto& entry) {
    // The session's own transaction is searched too, but there `except` may hold the value. In
    // another transaction the same number doesn't excuse it: new records are numbered from the
    // same start in each, so it can mean a different record.
    const Transaction& transaction = entry.second->work.transaction;
    const auto& values = transaction.uniqueValues;
    for (auto held = values.lower_bound(first); held != values.end() && held->first == value;
         ++held)
      if (&transaction != &fTransaction || held->second != except) return true;
    return false;
  });
}

// Records that the transaction has changed count as it has them.
bool SessionRecords::IsDuplicate(int table, int32_t record, std::string_view stream) {
  const auto values = GetIndexes().UniqueValues(table, stream);
  return std::any_of(values.begin(), values.end(), [&](const Indexes::UniqueValue& value) {
    if (IsInTransaction(value, record)) return true;
    // What the file says of a record that this transaction has changed is out of date, and its new
    // values were found above. If record 5 went from "A" to "B" in the transaction, record 7 may
    // now take "A" but not "B".
    const std::vector<int32_t> holders = fServer.records.Holders(table, value);
    return std::any_of(holders.begin(), holders.end(), [&](int32_t other) {
      return other != record && !fTransaction.changed.count({table, other});
    });
  });
}

// A negative number stands for a record yet to be created, which nobody can have locked. For
// others it is enough that no other process holds the lock; the session need not hold it.
Result SessionRecords::MayWrite(int table, int32_t record) {
  if (record < 0) return kDone;
  if (!Exists(table, record)) return kNoSuchRecord;
  return fServer.locks.IsHeldByOther(fSession.Process(), table, record) ? kNotLocked : kDone;
}

// The unique values are worked out from the stream, so the old ones must be taken out before it is
// replaced and the new ones put in afterwards. An empty stream marks the record as deleted.
void SessionRecords::Keep(int table, int32_t record, std::string stream) {
  std::string* created = IsNewRecord(record) ? NewRecord(table, record) : nullptr;
  std::string& kept = created ? *created : fTransaction.changed[{table, record}];
  for (auto& value : GetIndexes().UniqueValues(table, kept))
    fTransaction.uniqueValues.erase({std::move(value), record});
  // The unsigned difference wraps when the stream gets shorter, and the sum still comes out right:
  // 40 bytes in place of 100 leave 60 fewer.
  fTransaction.bytes += stream.size() - kept.size();
  kept = std::move(stream);
  for (auto& value : GetIndexes().UniqueValues(table, kept))
    fTransaction.uniqueValues.insert({std::move(value), record});
  // A new record is unknown to other sessions and needs no lock.
  if (!created) fServer.locks.Keep(fSession.Process(), table, record);
}

// `record` comes in negative for a new record and goes out with its number, which in a transaction
// is a provisional one.
void SessionRecords::Write(int table, int32_t& record, std::string stream) {
  fSeen.clear();
  const bool isNew = record < 0;
  if (isNew) {
    // Draws a number even if the client hasn't asked for one. Setting it to 0 afterwards makes the
    // next new record get another.
    ReserveSequence(table);
    fSession.work.tables[table].reservedSequence = 0;  // used up
  }
  if (fTransaction.isOpen) {
    if (isNew) {
      auto& created = fTransaction.created[table];
      record = kFirstTransactionRecord + int32_t(created.size());
      // The place has to exist before Keep looks for it, or the stream would go among the changed
      // records.
      created.emplace_back();
    }
    Keep(table, record, std::move(stream));
  } else if (isNew) {
    record = fServer.records.Create(table, stream);
  } else {
    fServer.records.Replace(table, record, stream);
  }
}

Result SessionRecords::Save(int table, int32_t& record, std::string stream) {
  if (const Result result = MayWrite(table, record); result != kDone) return result;
  if (IsDuplicate(table, record, stream)) return kDuplicateValue;
  Change change(fServer.store);
  Write(table, record, std::move(stream));
  change.Commit();
  return kDone;
}

// Duplicates are looked for only when all records are written, so that two of them can swap
// values: saved one by one, the first would clash with the second. That is why a failure has to
// undo the writes, with the copy of the transaction and with Recover.
Result SessionRecords::Save(int table, std::vector<Written>& records) {
  for (const Written& one : records)
    if (const Result result = MayWrite(table, one.record); result != kDone) return result;
  Transaction before = fTransaction;
  try {
    Change change(fServer.store);
    // Copied, because the check below reads the stream again. By then `record` has the number that
    // Write gave it.
    for (Written& one : records) Write(table, one.record, one.stream);
    const bool isSound = std::none_of(records.begin(), records.end(), [&](const Written& one) {
      return IsDuplicate(table, one.record, one.stream);
    });
    if (isSound) {
      change.Commit();
      return kDone;
    }
  } catch (...) {
    fTransaction = std::move(before);
    throw;
  }
  fTransaction = std::move(before);
  // The Change has ended without a commit by now, so what is read again is the state before the
  // writes.
  fServer.Recover();
  return kDuplicateValue;
}

// Works in parts of about 50 ms, each with a commit of its own, and lets others run only between
// them, when no Change is open. If it is cut off, the finished parts stay deleted. Records locked
// by others are left alone and returned.
std::vector<int32_t> SessionRecords::Delete(int table, const std::vector<int32_t>& given) {
  constexpr auto kPart = std::chrono::milliseconds(50);
  std::vector<int32_t> held;
  for (size_t next = 0; next < given.size(); fSession.Breathe()) {
    const auto begin = std::chrono::steady_clock::now();
    fSeen.clear();
    Change change(fServer.store);
    do {
      const int32_t record = given[next];
      // Asked for each record at its turn, since other sessions may have deleted or locked it
      // between parts. `continue` goes to the condition of the loop, which moves `next` on.
      if (!Exists(table, record)) continue;
      if (fServer.locks.IsHeldByOther(fSession.Process(), table, record))
        held.push_back(record);
      else if (fTransaction.isOpen)
        Keep(table, record, {});
      else
        fServer.records.Delete(table, record);
    } while (++next < given.size() && std::chrono::steady_clock::now() - begin < kPart);
    change.Commit();
  }
  return held;
}

// Gives the same number until Write uses it up, unless somebody has meanwhile entered it as a
// unique value; then it is passed over for the next. 0 means that none is reserved.
int32_t SessionRecords::ReserveSequence(int table) {
  int32_t& reserved = fSession.work.tables[table].reservedSequence;
  const auto isTyped = [&] {
    const auto values = GetIndexes().UniqueValues(table, reserved);
    return std::ranges::any_of(values, [&](const Indexes::UniqueValue& value) {
      // No record has the number -1, so values in the session's own transaction count as well.
      return IsInTransaction(value, -1) || !GetIndexes().Holders(value).empty();
    });
  };
  while (reserved == 0 || isTyped()) reserved = fServer.records.NextSequence(table);
  return reserved;
}

// `numbers` leads from the provisional number of each new record to the one it gets in the file;
// records deleted again get none. Unique values are compared after all writes, because a value may
// have moved from one record to another within the transaction.
Result SessionRecords::ApplyChanges(std::map<std::pair<int, int32_t>, int32_t>& numbers) {
  std::vector<std::pair<int, int32_t>> written;
  for (const auto& [key, stream] : fTransaction.changed) {
    const auto [table, record] = key;
    if (stream.empty()) {
      fServer.records.Delete(table, record);
    } else {
      fServer.records.Replace(table, record, stream);
      written.push_back(key);
    }
  }
  for (const auto& [table, created] : fTransaction.created) {
    for (size_t i = 0; i < created.size(); ++i) {
      if (created[i].empty()) continue;
      const int32_t record = fServer.records.Create(table, created[i]);
      numbers[{table, kFirstTransactionRecord + int32_t(i)}] = record;
      written.push_back({table, record});
    }
  }
  for (const auto& [table, record] : written) {
    if (fServer.records.IsDuplicate(table, record, fServer.records.Load(table, record)))
      return kDuplicateValue;
  }
  return kDone;
}

Result SessionRecords::Validate(std::map<std::pair<int, int32_t>, int32_t>& numbers) {
  Result result = kStorageFailed;
  try {
    Change change(fServer.store);
    result = ApplyChanges(numbers);
    if (result == kDone) change.Commit();
  } catch (const StorageError&) {
    result = kStorageFailed;
  }
  if (result != kDone) {
    // Nothing was committed, so the records as the server holds them and the numbers just given
    // out don't match the file.
    fServer.records.Forget();
    numbers.clear();
  }
  // Done after a failure too: the client can't validate the same transaction again.
  Cancel();
  return result;
}

// The locks of the transaction end only after its changes are gone or written.
void SessionRecords::Cancel() {
  fTransaction = {};
  fServer.locks.EndTransaction(fSession.Process());
}

}  // namespace zv::server
