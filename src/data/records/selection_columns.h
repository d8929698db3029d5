// Looking at a few fields of all records of a selection, and of those that they relate to, without
// loading the records: the server sends the values of thousands at once.
#pragma once

#include <optional>
#include <vector>

#include "data/records/row_records.h"
#include "data/records/selection_arrays.h"
#include "data/records/table_state.h"
#include "net/link/language_host.h"

namespace zv {

class SelectionColumns {
 public:
  // Whether the values of these fields arrive as the records have them, and the user may see them.
  // Automatic relations must lead to those of other tables.
  static bool CanRead(int16_t table, const std::vector<TableField>& fields);
  SelectionColumns(TableState& state, std::vector<TableField> fields);
  ~SelectionColumns();
  SelectionColumns(const SelectionColumns&) = delete;
  SelectionColumns& operator=(const SelectionColumns&) = delete;

  // The table's current record stands for the one at a position of the selection, until it is
  // unloaded; so do those of the other tables, as long as this lives. They have no locks and no
  // other fields. There is none when the record is gone. Positions are best asked for in their
  // order. False: the values did not come, which has been reported.
  [[nodiscard]] bool MakeCurrent(int32_t position, int32_t record);

 private:
  // Of one table. One buffer serves for all records.
  struct StandIn {
    TableState& state;
    std::optional<uint32_t> serial;  // of the buffer
    RecordBuffer& Buffer();
  };

  ACVCritArray NewColumns() const;
  [[nodiscard]] bool Fetch(int32_t first);
  void AskAhead(int32_t first);

  TableState& fState;
  const std::vector<TableField> fFields;
  std::optional<RelatedRecordsAside> fRelatedAside;
  std::vector<StandIn> fStandIns;  // the table's own one first
  std::optional<ACVCritArray> fColumns;
  int32_t fFirst = 0, fCount = 0;  // positions that they hold
  bool fIsAhead = false;           // the next ones have been asked for
};

}  // namespace zv
