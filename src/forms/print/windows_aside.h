// What is on the screen, while records are loaded to be printed.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/row_records.h"
#include "data/records/table_state.h"
#include "data/structure/table_definition.h"
#include "net/protocol/table_set.h"

namespace zv {

// Relations leave tables alone whose lists and records are open in windows. While this lives they
// load their records, too. Then the windows have their own records again. RecordsInHand around it
// brings their selections back.
class StWindowsAside {
 public:
  StWindowsAside(TableDefinition printed, FollowRelations follow);
  ~StWindowsAside();
  StWindowsAside(const StWindowsAside&) = delete;
  StWindowsAside& operator=(const StWindowsAside&) = delete;

  // To be called when related records have been loaded: what is being entered is printed as it is.
  void ShowEntered() const;

 private:
  void ShowNew(TableState& state) const;

  struct Entered {
    int16_t table;
    int32_t record;
  };
  const int16_t fPrinted;
  TableSet fTables;  // that the windows show
  std::vector<Entered> fEntered;
  std::optional<RelatedRecordsAside> fRecords;
  std::optional<EnteredRecords> fRows;  // while the printed records list their own
};

}  // namespace zv
