/*
 * Keeps the records in the store together with a picture of each table in memory: which numbers
 * are live, how many, and which may be given again. Table reads that picture at its first use, and
 * the other methods go through it. Create, Replace and Delete change the store and the indexes in
 * step, handing the indexes the stream before and after. Sequences are held apart from the tables,
 * so they survive Forget, which drops the rest.
 */
#include "server/records.h"

#include <algorithm>
#include <set>
#include <unordered_set>

namespace zv::server {

std::string_view RecordRow::Stream(int32_t record) const {
  // A number below first wraps to a huge place and is refused like one behind the end. With first
  // 10 and ends 5, 5, 9, record 11 is empty and record 12 has bytes 5 to 8.
  const auto place = size_t(int64_t(record) - first);
  if (place >= ends.size()) return {};
  const size_t start = place == 0 ? 0 : ends[place - 1];
  return std::string_view(bytes).substr(start, ends[place] - start);
}

Records::TableState& Records::Table(int table) {
  const auto [found, isNew] = fTables.try_emplace(table);
  TableState& state = found->second;
  if (!isNew) return state;
  {
    Rows row = fStore.Query("SELECT slots, seq FROM tab WHERE t = ?", table);
    if (row.Next()) {
      // The stored slots keep numbers in use up to the highest one ever given, even if its record
      // was deleted and leaves no trace in rec.
      state.isLive.resize(size_t(row.Int(0)));
      int32_t& sequence = fSequences[table];
      // The sequence in memory may be ahead of the stored one after Forget, and must not go back.
      sequence = std::max(sequence, int32_t(row.Int(1)));
    }
  }
  Rows rows = fStore.Query("SELECT id FROM rec WHERE id BETWEEN ? AND ?", RecordKey(table, 0),
                           RecordKey(table, INT32_MAX));
  for (; rows.Next(); ++state.count) {
    const auto record = size_t(int32_t(rows.Int(0)));
    if (record >= state.isLive.size()) state.isLive.resize(record + 1);
    state.isLive[record] = true;
  }
  constexpr size_t kFew = 2'000'000;  // are left then
  const bool areNeeded = state.isLive.size() + kFew > size_t(kFirstTransactionRecord);
  // Runs downwards so that Create, taking from the back, gives the lowest number first: with 1 and
  // 3 free, the gaps are 3, 1. They are collected here and nowhere else, so a record deleted later
  // doesn't free its number.
  for (size_t record = state.isLive.size(); fMayReuseNumbers && areNeeded && record-- > 0;)
    if (!state.isLive[record]) state.gaps.push_back(int32_t(record));
  return state;
}

void Records::SaveTable(int table) {
  const TableState& state = Table(table);
  fStore.RunAhead("REPLACE INTO tab VALUES(?, ?, ?)", table, int64_t(state.isLive.size()),
                  fSequences[table]);
}

std::string Records::Load(int table, int32_t record) {
  Rows row = fStore.Query("SELECT data FROM rec WHERE id = ?", RecordKey(table, record));
  return row.Next() ? std::string(row.Bytes(0)) : std::string();
}

void Records::LoadRow(int table, int32_t first, int32_t count, RecordRow& row) {
  constexpr size_t kMostBytes = 256 * 1024;
  row.first = first;
  row.bytes.clear();
  row.ends.clear();
  Rows rows = fStore.Query("SELECT id, data FROM rec WHERE id BETWEEN ? AND ?",
                           RecordKey(table, first), RecordKey(table, first) + count - 1);
  // The size is tested before each record, so the last one may exceed the limit, and a single
  // large record still gets through.
  while (row.bytes.size() < kMostBytes && rows.Next()) {
    // Missing numbers get the end of the record before them, which makes them empty in Stream.
    // This counts on ascending ids.
    row.ends.resize(size_t(rows.Int(0) - RecordKey(table, first)), row.bytes.size());  // gaps
    row.bytes += rows.Bytes(1);
    row.ends.push_back(row.bytes.size());
  }
}

bool Records::Exists(int table, int32_t record) {
  const std::vector<bool>& isLive = Table(table).isLive;
  return record >= 0 && size_t(record) < isLive.size() && isLive[size_t(record)];
}

int32_t Records::Create(int table, std::string_view stream) {
  TableState& state = Table(table);
  // The next new number is the old size, so it is taken before the vector grows. SaveTable follows
  // the change so that it stores the new size.
  int32_t record = int32_t(state.isLive.size());
  if (state.gaps.empty()) {
    state.isLive.push_back(true);
  } else {
    record = state.gaps.back();
    state.gaps.pop_back();
    state.isLive[size_t(record)] = true;
  }
  ++state.count;
  SaveTable(table);
  fStore.Run("INSERT INTO rec VALUES(?, ?)", RecordKey(table, record), stream);
  fIndexes.Update(table, record, {}, stream);
  return record;
}

void Records::Replace(int table, int32_t record, std::string_view stream) {
  // Read before the update, because the indexes need the old stream to know which entries go.
  const std::string before = Load(table, record);
  fStore.Run("UPDATE rec SET data = ? WHERE id = ?", stream, RecordKey(table, record));
  fIndexes.Update(table, record, before, stream);
}

void Records::Delete(int table, int32_t record) {
  // Fetched before the deletion: read for the first time afterwards, the table would lack the
  // record already, and the count would drop twice. The slot stays, only no longer live.
  TableState& state = Table(table);  // as it was before
  const std::string before = Load(table, record);
  fStore.Run("DELETE FROM rec WHERE id = ?", RecordKey(table, record));
  fIndexes.Update(table, record, before, {});
  state.isLive[size_t(record)] = false;
  --state.count;
}

std::vector<int32_t> Records::All(int table) {
  const TableState& state = Table(table);
  std::vector<int32_t> records;
  records.reserve(size_t(state.count));
  for (size_t record = 0; record < state.isLive.size(); ++record)
    if (state.isLive[record]) records.push_back(int32_t(record));
  return records;
}

std::vector<int32_t> Records::Holders(int table, const Indexes::UniqueValue& value) {
  std::vector<int32_t> holders = fIndexes.Holders(value);
  const Indexes::Index* index = fIndexes.Find(value.index);
  // For a key of the greatest length or an incomplete index, the holders found are merely
  // candidates. Each one's stored record is read, and it stays if the full value is among its own.
  if (value.key.size() >= Indexes::kLongestKey || (index && !index->isComplete))
    std::erase_if(holders, [&](int32_t holder) {
      const auto values = fIndexes.UniqueValues(table, Load(table, holder));
      return std::find(values.begin(), values.end(), value) == values.end();
    });
  return holders;
}

bool Records::IsDuplicate(int table, int32_t record, std::string_view stream) {
  const auto values = fIndexes.UniqueValues(table, stream);
  return std::any_of(values.begin(), values.end(), [&](const Indexes::UniqueValue& value) {
    const std::vector<int32_t> holders = Holders(table, value);
    // The record itself may hold the value, so that saving it unchanged is no duplicate.
    return std::any_of(holders.begin(), holders.end(),
                       [&](int32_t other) { return other != record; });
  });
}

bool Records::HasRepeatedValues(const Schema& schema, int table, const FieldPath& path) {
  std::unordered_set<std::string> taken;
  Rows rows = fStore.Query("SELECT data FROM rec WHERE id BETWEEN ? AND ?", RecordKey(table, 0),
                           RecordKey(table, INT32_MAX));
  while (rows.Next()) {
    RecordView record;
    if (!ReadRecord(rows.Bytes(0), record)) continue;
    std::set<std::string> own;  // of one record's subrecords, which may repeat theirs
    for (const Value& value : ReadValues(record, schema, table, path)) own.insert(value.Key());
    // A record with A twice in its subrecords counts A once; a second record with A ends the
    // search. Empty values aren't exempt.
    for (const std::string& key : own)
      if (!taken.insert(key).second) return true;
  }
  return false;
}

void Records::StartSequence(int table) {
  fSequences[table] = std::max(Table(table).count, fIndexes.HighestNumber(table));
  SaveTable(table);
}

int32_t Records::NextSequence(int table) {
  // Called for its effect: it loads the stored sequence, without which counting would begin at 0.
  // The new number isn't saved here; KeepSequence or the next SaveTable does that.
  Table(table);
  return ++fSequences[table];
}

bool Records::ReturnSequence(int table, int32_t sequence) {
  // Only the latest number can go back. After 7 and 8 were given, returning 7 fails, as 8 would
  // otherwise be given twice.
  if (fSequences[table] != sequence) return false;
  --fSequences[table];
  SaveTable(table);
  return true;
}

void Records::Forget() {
  fTables.clear();
  fIndexes.Forget();
  // Tables read again would also list numbers freed since the start as gaps, and open selections
  // may still have those. So reuse stays off from here on.
  fMayReuseNumbers = false;
}

}  // namespace zv::server
