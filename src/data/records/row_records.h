// A row that is entered in a form has related records of its own, beside those of the form around.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "data/records/entered_record.h"
#include "data/records/lists_behind.h"
#include "data/records/table_state.h"
#include "data/structure/table_definition.h"

namespace zv {

struct FormAround;
struct ListsOfForm {
  int16_t form = 0;  // its table
  TableSet listed;
};

// Other lists of a form, and what else is selected for its record, though a row may lead to those
// tables, too. They go on with their own selections.
class ListsBeside {
 public:
  ListsBeside(int16_t table, const ListsOfForm& lists);
  // `byRelations`: where others were selected for records. What methods have selected stays.
  void BringBack(const TableSet& byRelations);
  std::vector<SelectionOfList>& All() { return fLists; }

 private:
  const TableSet fListed;
  std::vector<SelectionOfList> fLists;
};

// Sets the related records of the process aside while a row is entered, or its record is open, that
// has related records of its own: the form around it works with others. The row begins with copies
// of those behind the form's own record. What it changes there goes with the row, unless that is
// kept. Without a table: only for those that the form has left changed.
class RelatedRecordsAside {
 public:
  explicit RelatedRecordsAside(int16_t table = 0, const void* formAround = nullptr,
                               const ListsOfForm& lists = {});
  ~RelatedRecordsAside();
  RelatedRecordsAside(const RelatedRecordsAside&) = delete;
  RelatedRecordsAside& operator=(const RelatedRecordsAside&) = delete;

  // The row is stored. What it has changed in its copies is the form's now, to be stored with that.
  void KeepChanges();

 private:
  RecordState& fRecords;
  ListsBeside fLists;
  size_t fLevel = 0;  // of those that are set aside, with a form around
};

// While methods of a form itself run, though one of its rows is entered. They work with the records
// to which the form's own one leads, and with what is selected for that. Afterwards the row has its
// own back, and follows what they have changed.
class FormsOwnInHand {
 public:
  // `stores`: the form stores related records, too.
  FormsOwnInHand(const void* form, int16_t table, bool stores);
  ~FormsOwnInHand();
  FormsOwnInHand(const FormsOwnInHand&) = delete;
  FormsOwnInHand& operator=(const FormsOwnInHand&) = delete;

 private:
  struct Shown {
    int16_t table;
    uint32_t serial, changes;
    bool operator==(const Shown&) const = default;
  };
  static Shown Look(int16_t table, const CurrentRecord& record);
  void BringBackRow(FormAround& around);

  RecordState& fRecords;
  const void* const fForm;
  std::vector<Shown> fBefore;
  TableSet fByRelations;
  std::vector<SelectionOfList> fOfRow;
  std::optional<EnteredRecords> fChanged;
};

// The record of a table that a form shows: its own one also while that is set aside for a row in
// it.
RecordBuffer* GetRecordOfForm(const void* form, TableDefinition table);

// Whether the current record is such a copy, with which a row works.
bool IsCopyOfRow(const TableState& state);
// For those who unload the current record. What a row has changed in its copy waits until the row
// is kept, or relations lead the row to that record again.
void LeaveCopyOfRow(TableState& state);
// A method has followed relations. Where these have led a row to records that the form around it
// has in hand, it finds them as they stand there, with what it has changed itself.
void FollowRecordsOfFormAround();

// The related records of a form stay, changed or not, while a record beside it is loaded.
class RelatedRecordsStay {
 public:
  explicit RelatedRecordsStay(TableDefinition form);  // none: nothing stays
  ~RelatedRecordsStay();
  RelatedRecordsStay(const RelatedRecordsStay&) = delete;
  RelatedRecordsStay& operator=(const RelatedRecordsStay&) = delete;

 private:
  RecordState& fRecords;
  const TableSet fBefore;
};

// As many levels are still set aside; the others have come back.
void ForgetFormsAround(size_t levels);

}  // namespace zv
