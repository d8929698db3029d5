/*
 * Keeps the table idx, with a row for each index, and ikey, with a row for each key of a record.
 * The rows of idx are held in a list; whatever changes them marks it as stale, and the next All()
 * reads it again, so a pointer from Find lasts only until then. Update enters the keys of changed
 * records even while AddKeys is still filling an index. Keys are cut in ikey, so long values that
 * begin alike share one, and callers have to compare the values themselves.
 */
#include "server/indexes.h"

#include <algorithm>

namespace zv::server {
namespace {

// Sorts behind every key that begins with `prefix`.
std::string AfterPrefix(std::string prefix) { return prefix + std::string(256, '\xFF'); }

// Two bytes for each field, so {4, 2} takes four. PathOf depends on the same width and byte order.
std::string PathBytes(const FieldPath& path) {
  ByteWriter bytes;
  for (const int16_t field : path) bytes.U16(uint16_t(field));
  return std::string(bytes.View());
}

FieldPath PathOf(std::string_view bytes) {
  FieldPath path;
  for (ByteReader reader(bytes); reader.Left() > 0 && reader.Ok();) path.push_back(reader.S16());
  return path;
}

// In the stored `uniq`.
enum : int { kUniqueBit = 1, kIncompleteBit = 2 };

}  // namespace

const std::vector<Indexes::Index>& Indexes::All() {
  if (fIsLoaded) return fIndexes;
  fIndexes.clear();
  // These go with the list: an index that was begun anew must not answer with what the records
  // held before.
  fEarlyValues.clear();
  Rows rows = fStore.Query("SELECT ref, t, path, type, uniq FROM idx");
  while (rows.Next())
    fIndexes.push_back({int16_t(rows.Int(0)), int(rows.Int(1)), PathOf(rows.Bytes(2)),
                        FieldType(rows.Int(3)), (rows.Int(4) & kUniqueBit) != 0,
                        (rows.Int(4) & kIncompleteBit) == 0});
  fIsLoaded = true;
  return fIndexes;
}

const Indexes::Index* Indexes::Find(int table, const FieldPath& path) {
  for (const Index& index : All())
    if (index.table == table && index.path == path) return &index;
  return nullptr;
}

const Indexes::Index* Indexes::Find(int16_t reference) {
  for (const Index& index : All())
    if (index.reference == reference) return &index;
  return nullptr;
}

// An incomplete index finds too little, and one made for another type holds keys that don't fit
// the field any more.
bool Indexes::IsExact(const Index& index) const {
  const FieldDefinition* field = fSchema.Field(index.table, index.path);
  return index.isComplete && field && field->type == index.type && index.type != kAlphaField &&
         index.type != kTextField;
}

std::vector<std::string> Indexes::Keys(const Index& index, const LoadedRecord& record) const {
  if (!record.isThere) return {};
  std::vector<std::string> keys;
  for (const Value& value : ReadValues(record.view, fSchema, index.table, index.path))
    keys.push_back(value.Key());
  return keys;
}

// Sorted and without duplicates, so that Update can compare two lists directly and doesn't insert
// a row twice. Two long values that differ only behind byte 240 leave a single key.
std::vector<std::string> Indexes::CutKeys(const Index& index, const LoadedRecord& record) const {
  std::vector<std::string> keys = Keys(index, record);
  for (std::string& key : keys) key.resize(std::min(key.size(), kLongestKey));
  std::sort(keys.begin(), keys.end());
  keys.erase(std::unique(keys.begin(), keys.end()), keys.end());
  return keys;
}

void Indexes::Update(int table, int32_t record, std::string_view before, std::string_view after) {
  const LoadedRecord oldRecord{std::string(before)}, newRecord{std::string(after)};
  for (const Index& index : All()) {
    if (index.table != table) continue;
    const std::vector<std::string> oldKeys = CutKeys(index, oldRecord),
                                   newKeys = CutKeys(index, newRecord);
    if (oldKeys == newKeys) continue;
    // Deleting has to come first, since a key may be in both lists. From {A, B} to {B, C}, A and B
    // are removed, then B and C entered; the other way round B would be lost.
    for (const std::string& key : oldKeys)
      fStore.Run("DELETE FROM ikey WHERE ref = ? AND k = ? AND r = ?", index.reference,
                 std::string_view(key), record);
    for (const std::string& key : newKeys)
      fStore.Run("INSERT INTO ikey VALUES(?, ?, ?)", index.reference, std::string_view(key),
                 record);
  }
}

// The number of a dropped one rests: clients may still ask by it.
int16_t Indexes::Add(int table, const FieldPath& path, FieldType type, bool isUnique) {
  // Starts at 1 and goes from 32767 back to 1, so that 0 and negative numbers are never given out.
  // Numbers in use are passed over.
  do fLastReference = fLastReference == INT16_MAX ? int16_t(1) : int16_t(fLastReference + 1);
  while (Find(fLastReference));
  // A new index begins as incomplete: 2 is stored, or 3 if it is unique.
  fStore.Run("INSERT INTO idx VALUES(?, ?, ?, ?, ?)", fLastReference, table,
             std::string_view(PathBytes(path)), type, kIncompleteBit | (isUnique ? kUniqueBit : 0));
  fIsLoaded = false;
  return fLastReference;
}

// REPLACE, because Update may have entered the same row since the index was begun.
void Indexes::AddKeys(const Index& index, int32_t record, std::string_view stream) {
  for (const std::string& key : CutKeys(index, LoadedRecord(std::string(stream))))
    fStore.Run("REPLACE INTO ikey VALUES(?, ?, ?)", index.reference, std::string_view(key), record);
}

void Indexes::SetComplete(int16_t reference) {
  fStore.Run("UPDATE idx SET uniq = uniq & ~2 WHERE ref = ?", reference);
  fIsLoaded = false;
}

void Indexes::SetUnique(int16_t reference, bool isUnique) {
  // SQLite gives & and | the same rank and works from left to right: the bit is cleared, then set
  // as wanted. So 3 becomes 2 for false, and 2 becomes 3 for true. The incomplete bit stays.
  fStore.Run("UPDATE idx SET uniq = uniq & ~1 | ? WHERE ref = ?", int(isUnique), reference);
  fIsLoaded = false;
}

void Indexes::Renew(int16_t reference, FieldType type) {
  // The unique bit survives: 1 becomes 3. Build later finds the index by its path, sees that it is
  // incomplete and fills it under the old reference.
  fStore.Run("UPDATE idx SET uniq = uniq | 2, type = ? WHERE ref = ?", type, reference);
  fStore.Run("DELETE FROM ikey WHERE ref = ?", reference);
  fIsLoaded = false;
}

void Indexes::Drop(int16_t reference) {
  fStore.Run("DELETE FROM idx WHERE ref = ?", reference);
  fStore.Run("DELETE FROM ikey WHERE ref = ?", reference);
  fIsLoaded = false;
}

// The keys stay whole, and a value that the record holds twice comes twice.
std::vector<Indexes::UniqueValue> Indexes::UniqueValues(int table, std::string_view stream) {
  std::vector<UniqueValue> values;
  const LoadedRecord record{std::string(stream)};
  for (const Index& index : All())
    if (index.table == table && index.isUnique)
      for (std::string& key : Keys(index, record))
        values.push_back({index.reference, std::move(key)});
  return values;
}

std::vector<Indexes::UniqueValue> Indexes::UniqueValues(int table, int32_t number) {
  std::vector<UniqueValue> values;
  for (const Index& index : All()) {
    // Converted first, so that the key has the form that this index holds for its type.
    const Value value = ConvertValue(IntegerValue(number), index.type);
    const bool isNumber = value.IsNumber() && index.type != kBooleanField;  // there all are "yes"
    if (index.table == table && index.isUnique && isNumber)
      values.push_back({index.reference, value.Key()});
  }
  return values;
}

const Indexes::EarlyValues& Indexes::EarlyValuesOf(const Index& index) {
  const auto [found, isNew] = fEarlyValues.try_emplace(index.reference);
  EarlyValues& values = found->second;
  // A table without values leaves an empty entry too, so the records are read just once for each
  // index until the list is loaded again.
  if (!isNew) return values;
  Rows rows = fStore.Query("SELECT id, data FROM rec WHERE id BETWEEN ? AND ?",
                           RecordKey(index.table, 0), RecordKey(index.table, INT32_MAX));
  while (rows.Next())
    for (const std::string& key : Keys(index, LoadedRecord(std::string(rows.Bytes(1)))))
      values.emplace(std::hash<std::string>()(key), int32_t(rows.Int(0)));
  return values;
}

std::vector<int32_t> Indexes::Holders(const UniqueValue& value) {
  std::vector<int32_t> records;
  {
    Rows rows = fStore.Query("SELECT r FROM ikey WHERE ref = ? AND k = ?", value.index,
                             std::string_view(value.key).substr(0, kLongestKey));
    while (rows.Next()) records.push_back(int32_t(rows.Int(0)));
  }
  const Index* index = Find(value.index);
  if (!index || index->isComplete) return records;
  // The early values are found by the hash of the whole key, not of the cut one. A record can come
  // from both sources, and equal hashes can bring in a wrong one.
  const auto [first, last] = EarlyValuesOf(*index).equal_range(std::hash<std::string>()(value.key));
  for (auto early = first; early != last; ++early) records.push_back(early->second);
  return records;
}

int32_t Indexes::HighestNumber(int table) {
  const auto found = std::find_if(All().begin(), All().end(), [&](const Index& index) {
    return index.table == table && index.isUnique && index.path.size() == 1 &&
           (index.type == kLongintField || index.type == kIntegerField);
  });
  if (found == All().end()) return 0;
  Rows last =
      fStore.Query("SELECT k FROM ikey WHERE ref = ? ORDER BY k DESC LIMIT 1", found->reference);
  if (!last.Next()) return 0;
  const std::string key(last.Bytes(0));
  // Negative numbers count as 0. The upper end stays one below INT32_MAX, so that the next number
  // still fits into an int32_t.
  return int32_t(std::clamp<int64_t>(IntegerOfKey(key), 0, INT32_MAX - 1));
}

std::vector<int32_t> Indexes::Search(const Index& index, std::optional<std::string> from,
                                     std::optional<std::string> to) {
  const std::string first = from ? from->substr(0, kLongestKey) : std::string();
  // The end takes in all keys that begin with it: up to "ab" also finds "abc". As the 256 bytes of
  // 0xFF are more than a cut key can have, an open end lies behind every key.
  const std::string last = AfterPrefix(to ? to->substr(0, kLongestKey) : std::string());
  Rows rows = fStore.Query("SELECT r FROM ikey WHERE ref = ? AND k BETWEEN ? AND ? ORDER BY k, r",
                           index.reference, std::string_view(first), std::string_view(last));
  std::vector<int32_t> records;
  while (rows.Next()) records.push_back(int32_t(rows.Int(0)));
  return records;
}

// If records 2 and 5 have the lowest key and record 3 the next one, the result is -1, -1, 0, 1,
// -1, 0.
std::vector<int32_t> Indexes::Ranks(const Index& index) {
  Rows rows = fStore.Query("SELECT r, k FROM ikey WHERE ref = ? ORDER BY k", index.reference);
  std::vector<int32_t> ranks;
  std::string key;
  int32_t rank = -1;
  while (rows.Next()) {
    // The first row needs the test of rank: its key may be empty, and would then equal the initial
    // one.
    if (rank < 0 || rows.Bytes(1) != key) {
      key = rows.Bytes(1);
      ++rank;
    }
    const auto record = size_t(rows.Int(0));
    if (record >= ranks.size()) ranks.resize(record + 1, -1);
    // A record with several keys ends up with the place of its last one.
    ranks[record] = rank;
  }
  return ranks;
}

}  // namespace zv::server
