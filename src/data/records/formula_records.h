// Records for which formulas are worked out, one after the other. All who do so go this way, so a
// formula means the same everywhere: what it names of another table is that of the record, or the
// selection, to which automatic relations lead from there. Where none does, the process's own
// current record counts.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/record_errors.h"
#include "data/records/records_ahead.h"
#include "data/records/row_records.h"
#include "data/records/selection_columns.h"
#include "data/records/table_state.h"
#include "net/link/language_host.h"

namespace zv {

class FormulaRecords {
 public:
  // What the process has in hand of the other tables is back when this ends. `readsColumns` false:
  // the records are no selection, or are to be changed.
  FormulaRecords(TableState& state, const FormulaNeeds& needs, bool readsColumns = true);
  ~FormulaRecords();
  FormulaRecords(const FormulaRecords&) = delete;
  FormulaRecords& operator=(const FormulaRecords&) = delete;

  // One that the formulas read although it can't be reached and has no current record; 0: none.
  // `isUsersOwn`: current records of tables with relations are those that methods have left, and
  // mean nothing.
  static int16_t TableOutOfReach(int16_t table, const FormulaNeeds& needs, bool isUsersOwn = false);
  // Whether the user may read all tables that the formulas name.
  static bool AreOpen(const FormulaNeeds& needs);
  // False: the user may not read the table, or another one that the formulas name. The work fails
  // with this message: what they come to would be wrong.
  [[nodiscard]] static bool MayRead(int16_t table, const FormulaNeeds& needs,
                                    RecordMessage failure);
  // Whether the records of a selection can do without being loaded. They are faster then.
  static bool MayReadColumns(int16_t table, const FormulaNeeds& needs);

  // For formulas whose methods may name tables, too: as if they named all that automatic relations
  // of these kinds lead to.
  static void AddRelated(int16_t table, FollowRelations follow, FormulaNeeds& needs);

  // Makes one of the records the current one, to be read only. There is none when it is gone.
  // False: the values didn't come, which has been reported.
  [[nodiscard]] bool MakeCurrent(std::span<const int32_t> records, int32_t position);
  // The same for the other tables alone, when the caller has loaded the record.
  [[nodiscard]] bool LoadRelated();

 private:
  struct Selection {
    int16_t table;
    int32_t temporary;  // its number on the server
    bool hasPushed;     // a current record
    bool isLocked;      // when records of the table are loaded
  };
  bool IsReached(int16_t table, const TableSet& related) const;
  void SetAside(int16_t table);

  TableState& fState;
  FollowRelations fFollow;
  std::optional<TableSet> fLeftAlone;  // by relations, before
  std::optional<RelatedRecordsAside> fRelatedAside;
  std::vector<Selection> fSelections;
  std::optional<SelectionColumns> fColumns;
  LookingAhead fAhead;
};

}  // namespace zv
