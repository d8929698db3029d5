#pragma once

// The records of the database as all clients see them. Whatever changes them runs inside a Change;
// after a failed one, Forget lets everything be read again.

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "server/indexes.h"
#include "server/schema.h"
#include "server/store.h"

namespace zv::server {

// The streams of records whose numbers follow each other.
struct RecordRow {
  int32_t first = 0;
  std::string bytes;
  std::vector<size_t> ends;  // of each record, in the bytes

  std::string_view Stream(int32_t record) const;  // empty: it isn't among them
};

class Records {
 public:
  Records(Store& store, const Schema& schema) : fStore(store), fIndexes(store, schema) {}

  // Empty when there is no such record: a stored one never is.
  std::string Load(int table, int32_t record);
  // So many numbers from the given one on; fewer when they are large.
  void LoadRow(int table, int32_t first, int32_t count, RecordRow& row);
  // Grows when a record may have changed.
  uint64_t Changes() const { return fStore.Changes(); }
  bool Exists(int table, int32_t record);

  // Numbers of deleted records stand in sets that users have saved. They are given again only when
  // few are left, and they were free at the server's start: then no open selection has them either.
  int32_t Create(int table, std::string_view stream);
  void Replace(int table, int32_t record, std::string_view stream);
  void Delete(int table, int32_t record);

  int32_t Count(int table) { return Table(table).count; }
  // The highest number ever used, and one.
  int32_t Slots(int table) { return int32_t(Table(table).isLive.size()); }
  std::vector<int32_t> All(int table);

  // The records that have a value in a unique field.
  std::vector<int32_t> Holders(int table, const Indexes::UniqueValue& value);
  // Another record has one of the stream's.
  bool IsDuplicate(int table, int32_t record, std::string_view stream);
  // Two records have the same value in the field, as the given structure defines it.
  bool HasRepeatedValues(const Schema& schema, int table, const FieldPath& path);

  // Counts the records ever made. Records may point to a number that was told before its own record
  // is made: it is kept until then.
  int32_t Sequence(int table) { return Table(table), fSequences[table]; }
  int32_t NextSequence(int table);
  void StartSequence(int table);  // behind the records that are there, and their highest number
  bool ReturnSequence(int table, int32_t sequence);  // false: somebody got a later one
  void KeepSequence(int table) { SaveTable(table); }

  Indexes& GetIndexes() { return fIndexes; }
  void Forget();

 private:
  struct TableState {
    std::vector<bool> isLive;
    int32_t count = 0;
    std::vector<int32_t> gaps;  // the lowest last
  };

  TableState& Table(int table);
  void SaveTable(int table);

  Store& fStore;
  Indexes fIndexes;
  std::map<int, TableState> fTables;
  std::map<int, int32_t> fSequences;  // never forgotten: clients have used them
  bool fMayReuseNumbers = true;
};

}  // namespace zv::server
