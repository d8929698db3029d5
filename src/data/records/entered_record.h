// The records that forms are entering, while methods of a form run. These may make others the
// current ones. A changed record is set aside then, with its lock, and comes back when it is loaded
// again, or at the end. So do related records that the user has changed in the form, which stores
// them with its own one: forms that the methods open leave that to it.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "data/records/table_state.h"
#include "net/protocol/table_set.h"

namespace zv {

enum class KeptRelated : bool { kNo, kYes };

class EnteredRecords {
 public:
  // The current ones of the tables. `form`: the table of a form that stores related records, too.
  explicit EnteredRecords(const TableSet& tables, int16_t form = 0);
  ~EnteredRecords();
  EnteredRecords(const EnteredRecords&) = delete;
  EnteredRecords& operator=(const EnteredRecords&) = delete;

  bool WasLeft(int16_t table) const;     // with changes; others don't come back
  bool IsFollowed(int16_t table) const;  // its relations are, once more, when it comes back
  void BringBack(KeptRelated related = KeptRelated::kYes);

 private:
  const size_t fFirst;
  size_t fEnd;
};

// While methods run beside forms and not as theirs, as a formula on a page in a window. Whatever
// these look for, the user goes on with the records that he has open, also when he has only begun
// to type there.
class OpenRecords {
 public:
  OpenRecords();

 private:
  const EnteredRecords fRecords;
};

// For those who unload the current record. True: it is set aside instead.
bool SetEnteredRecordAside(TableState& state);
bool TakeBackEnteredRecord(TableState& state, int32_t record);
bool IsEnteredRecordAside(int32_t record, int16_t table);
void VisitEnteredRecordsAside(
    const std::function<void(int16_t table, CurrentRecord& record)>& visit);
void ForgetEnteredRecordAside(int32_t record, int16_t table);

// With them, related records that a form has left changed.
std::vector<int32_t> ListRecordsAside(int16_t table);
void ForgetRecordAside(int32_t record, int16_t table);  // it is deleted
// The current one comes back also without changes. With `related`, so do those to which it leads,
// where others have been led to since.
void KeepEnteredRecord(const TableState& state, KeptRelated related = KeptRelated::kNo);
bool IsEnteredRecord(const TableState& state);      // the current one
bool IsEnteredTable(int16_t table);                 // one of it was, when the methods began
void ForgetEnteredRecord(const TableState& state);  // it is deleted, or its changes dropped

// Whether it waits, as the methods have found it, for another form than that of the table.
bool BelongsToFormAround(int16_t table, int16_t relatedTable, const CurrentRecord& related);
// For those who drop it. True: the form around has it back.
bool GiveToFormAround(LeftRecord& related);

}  // namespace zv
