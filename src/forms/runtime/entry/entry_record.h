// The record of an entry: which one it is, whether it has changed and is complete, and how it is
// stored, with the transaction that was opened while it was entered. Dialogs have none.
#pragma once

#include <vector>

#include "data/records/record_buffer.h"
#include "data/records/table_context.h"
#include "net/protocol/table_set.h"
#include "toolbox/core/pstring.h"

namespace zv {

class saisierec;
struct TableState;

enum class OwnTransaction : bool { kGoesOn, kEnds };

class EntryRecord {
 public:
  explicit EntryRecord(saisierec& entry) : fEntry(entry) {}

  // --- Which one ---

  // The table's current record is that of the entry now. One that somebody else works on is shown
  // only.
  void TakeCurrentRecord(bool isNew);
  RecordIdentity GetIdentity() const;
  const PStr<31>& LockedBy() const { return fLockedBy; }  // another user; empty: it is free

  // While it is marked, no relation puts another record in its place.
  void MarkTable();
  void UnmarkTable();

  // --- Its values ---

  // Methods see no field as just modified any more: of the record, of the related ones that the
  // page shows, and of `other`.
  void ResetModifiedFlags(RecordBuffer* other = nullptr);
  void NoteRelatedTables();     // that the page shows
  void NoteChanges();           // made by methods before the user begins
  bool HasUserChanged() const;  // since then; or there is typed text
  bool IsModified() const;      // whether there may be something to save
  // Tells the user about the first field that must not be empty, but is. False: there is none.
  bool CheckMandatory();

  // --- Storing ---

  // The methods that validate run first. False: it could not be stored, the user knows why, and the
  // record keeps its changes.
  [[nodiscard]] bool Store(OwnTransaction transaction);
  // Nothing happens when the entry began inside a transaction: that belongs to whoever opened it.
  void CancelOwnTransaction();

 private:
  bool HasOwnTransaction() const;
  [[nodiscard]] bool ValidateOwnTransaction(const std::vector<TableState*>& saved);

  saisierec& fEntry;
  PStr<31> fLockedBy;
  TableSet fRelatedTables;
  uint32_t fChangesBefore = 0;  // of the record's fields, when its input began
  bool fTableWasMarked = true;
};

// After a load. True: another user has deleted it; the table is left without a record, and the user
// is told.
bool DropRecordThatIsGone(int16_t table);

}  // namespace zv
