// Lists draw by making the record of one row after the other the current one. That stays inside the
// drawing: nobody else notices, neither a method that waits nor a record that is being entered.
#pragma once

#include <cstdint>

#include "data/records/table_state.h"

namespace zv {

// Sets aside what the process has in hand of a table, and of those that relations lead to from
// there, and puts exactly that back at its end. Without a request; no record loses its lock.
class DrawnRecords {
 public:
  explicit DrawnRecords(int16_t table);
  ~DrawnRecords();
  DrawnRecords(const DrawnRecords&) = delete;
  DrawnRecords& operator=(const DrawnRecords&) = delete;

  // Makes the record at a position of the selection the current one, to be read only. With
  // `related`, the records that it relates to come too. Nothing of the selections changes.
  enum class Related : bool { kNo, kYes };
  void Show(int32_t position, Related related);
  // One whose values a prefetcher has, in a row that it knows by `key`. -1: there is no record.
  void ShowPlaceholder(int16_t table, int32_t record, int32_t position, int32_t key);

 private:
  RecordState& fRecords;
  TableState& fMain;
};

}  // namespace zv
