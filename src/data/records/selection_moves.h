// Moving through the selection of a table: the record at each place becomes the current one. For
// methods and plug-ins.
#pragma once

#include <cstdint>

#include "data/records/named_sets.h"
#include "data/records/table_state.h"

namespace zv {

// Positions in a selection count from 0. Some moves leave this one before the first record, others
// a negative one.
constexpr int32_t kBeforeFirst = 17000000;
constexpr bool IsBeforeFirst(int32_t position) { return position < 0 || position == kBeforeFirst; }
bool IsBeforeSelection(const TableState& state);
bool IsBehindSelection(const TableState& state);

// The selection becomes the whole table, of which no record is loaded. False: nothing is selected,
// which has been reported.
[[nodiscard]] bool SelectWholeTable(TableState& state);

// Outside the selection there is no current record.
void MoveToPosition(TableState& state, int32_t position);
void MoveToPrevious(TableState& state);

// When records couldn't be had and nobody knows of which table: the next line of a method mustn't
// work on those from before.
void SelectNoneAnywhere();

// Without a current record it is the turn of the one at the selection's place. But where a new
// record was given up, or relations have led to none, that is another one, which methods leave
// alone until they have gone on to some record.
bool HasRecordInTurn(const TableState& state);
void NoteNoRecordInTurn(const TableState& state);
// The same as long as it lives, since other rows are highlighted. A record that is in hand stays
// there, and isn't to be deleted.
class NoRecordInTurn {
 public:
  explicit NoRecordInTurn(const TableState& state);
  ~NoRecordInTurn();
  NoRecordInTurn(const NoRecordInTurn&) = delete;
  NoRecordInTurn& operator=(const NoRecordInTurn&) = delete;

 private:
  const int16_t fTable;
  const int32_t fChangeCount;
};
bool IsLeftToHighlighted(const TableState& state);

// After a set became the selection of its table; nothing happens when none did.
void GoToPlaceInSet(const UsedSet& used);

// The current record; without one that whose turn it is.
void ReloadCurrentRecord(TableState& state);

// Whether the table may have such a record, by the counts that the client knows.
bool IsRecordNumber(int32_t record, const TableState& state);

// Deletes its records, where the user may. Failures have been reported.
void DeleteSelection(TableState& state);

// The process locks no records of the table from now on, or does so again.
void SetReadOnly(TableState& state, bool isReadOnly);
void SetAllReadOnly(bool isReadOnly);

}  // namespace zv
