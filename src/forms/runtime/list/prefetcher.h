// The values that the rows of a list show come from the server for a whole page at once. What they
// are is learned from what the rows read; the structure keeps it for each form.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "data/records/data_host.h"
#include "data/records/drawn_records.h"
#include "lang/values/value_ops.h"
#include "platform/base/bytes.h"

namespace zv {

class VFormListContext;

// Whether all of what the structure knows of a form for lists of the table makes sense. Else none
// of it is used.
bool IsValidPrefetchDescription(std::string_view stored, int16_t table);

// One is the process's current one at most, which those who read fields ask first.
class VDBPrefetcher final : public RecordPrefetcher {
 public:
  // With what the structure knows of the form. `related`: its rows use the records that they relate
  // to.
  VDBPrefetcher(VFormListContext& list, DrawnRecords::Related related);
  ~VDBPrefetcher();  // the structure learns what is new
  VDBPrefetcher(const VDBPrefetcher&) = delete;
  VDBPrefetcher& operator=(const VDBPrefetcher&) = delete;

  // As far as the selection goes. False: nothing came, and the rows load one by one.
  bool Prefetch(int32_t firstRow, int32_t rowCount);
  // Placeholders become the current records, whose values are read here. False: the row didn't
  // come, or not with all the tables that its records need.
  bool InstallRow(int32_t row, DrawnRecords& records);
  void ClearRows();

  void AddField(int16_t table, int16_t field) override;
  bool Read(int16_t table, int16_t field, int32_t row, TypedValue& value) override;
  // The record itself takes it: only that can be saved.
  bool Write(int16_t, int16_t, int32_t, const TypedValue&) override { return false; }

 private:
  struct Pair {
    int16_t table = 0, field = 0;
    bool isLoaded = false;
    bool operator==(const Pair& other) const {
      return table == other.table && field == other.field;
    }
  };
  struct Row {
    std::vector<int32_t> records;    // one for each table
    std::vector<OwnedValue> values;  // one for each pair
  };

  void ReadStoredList();
  void StoreList() const;
  bool ReadRows(ByteReader reader, int32_t rowCount);
  bool Shows(int16_t table, int16_t field) const;

  const int16_t fFormId, fMainTable;
  TableSet fTables;          // that rows may need
  std::vector<Pair> fShown;  // by an object of the form
  std::vector<Pair> fPairs;
  std::vector<int16_t> fFetchedTables;  // in the order of their first pairs
  std::vector<Row> fRows;
  int32_t fFirstRow = 0;
  int32_t fFirstKey = 0;  // placeholders name their row by a number that no other list has used
  bool fIsDirty = false;
  bool fIsIncomplete = false;       // rows need records that can't be fetched this way
  RecordPrefetcher* const fBefore;  // of a list around it, whose row is being drawn
};

// Lists have prefetchers from now on.
void InstallPrefetcher();

}  // namespace zv
