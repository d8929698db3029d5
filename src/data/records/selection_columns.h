// Looking at a few fields of all records of a selection without loading the records: the server
// sends the values of thousands at once.
#pragma once

#include <optional>
#include <vector>

#include "data/records/selection_arrays.h"
#include "data/records/table_state.h"

namespace zv {

class SelectionColumns {
 public:
  // Whether the values of these fields arrive as the records have them, and the user may see them.
  static bool CanRead(int16_t table, const std::vector<int16_t>& fields);
  SelectionColumns(TableState& state, std::vector<int16_t> fields)
      : fState(state), fFields(std::move(fields)) {}

  // The table's current record stands for the one at a position of the selection, until it is
  // unloaded. It has no lock and no other fields, and no relation is followed. There is none when
  // the record is gone. Positions are best asked for in their order. False: the values did not
  // come, which has been reported.
  [[nodiscard]] bool MakeCurrent(int32_t position, int32_t record);

 private:
  [[nodiscard]] bool Fetch(int32_t first);
  RecordBuffer& StandIn();

  TableState& fState;
  const std::vector<int16_t> fFields;
  std::optional<ACVCritArray> fColumns;
  int32_t fFirst = 0, fCount = 0;   // positions that they hold
  bool fIsGone = false;             // the only one of them
  std::optional<uint16_t> fSerial;  // of the buffer that stands in
};

}  // namespace zv
