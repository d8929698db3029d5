// The record of an entry: which one it is, whether it has changed and is complete, and how it is
// stored, with the transaction that was opened while it was entered. Dialogs have none.
#pragma once

#include <functional>
#include <vector>

#include "data/records/added_records.h"
#include "data/records/earlier_changes.h"
#include "data/records/kept_records.h"
#include "data/records/record_buffer.h"
#include "data/records/table_context.h"
#include "forms/runtime/entry/original_values.h"
#include "net/protocol/table_set.h"
#include "shell/save_question.h"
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
  // False: somebody else holds it, or it is gone. What the opener allows is another matter.
  bool MayBeChanged() const { return fMayBeChanged; }
  void TellThatItIsGone() const;  // if it is

  // While somebody only looks at it, others may work on it. Nothing may happen in the form until it
  // is taken back.
  void Lend();
  LentRecord TakeBack();

  // While methods run they may make other records the current ones. None that is being entered
  // loses its changes by that: it comes back afterwards. Who steps through the selection is asked
  // first.
  void KeepDuring(const std::function<void()>& methods);
  // What methods have left as the current record is that of the entry now, with its related ones.
  void FollowMethods();

  // While it is marked, no relation puts another record in its place.
  void MarkTable();
  void UnmarkTable();

  // --- Its values ---

  // Methods see no field as just modified any more: of the record, of the related ones that the
  // page shows, and of `other`.
  void ResetModifiedFlags(RecordBuffer* other = nullptr);
  void NoteRelatedTables();   // that the page shows
  void NoteChanges();         // made by methods before the user begins
  void NoteEarlierChanges();  // made before the entry began; for a dialog, which takes no record
  // The user has said no: what was changed since then, here and in related records, is as it was.
  void DropChanges();
  void DropRelatedChanges();  // for those who unload the entry's own record
  void FieldWillChange(RecordBuffer& buffer, int16_t field);
  bool HasUserChanged() const;  // since then; or there is typed text
  bool IsModified() const;      // whether there may be something to save
  // Tells the user about the first field that must not be empty, but is. False: there is none.
  bool CheckMandatory();

  // --- Storing ---

  // The methods that validate run first. False: it could not be stored, the user knows why, and the
  // record keeps its changes.
  [[nodiscard]] bool Store(OwnTransaction transaction);
  // For an entry that ends with nothing to store: others may have been, in its transaction.
  [[nodiscard]] bool KeepStoredBefore() { return ValidateOwnTransaction({}); }
  // Nothing happens when the entry began inside a transaction: that belongs to whoever opened it.
  void CancelOwnTransaction();
  // Its transaction has records that were stored before this one showed. Who gives this one up
  // loses them, too.
  bool HoldsEarlierRecords() const;
  SaveAnswer AskWhetherToSave() const;  // with them
  // The current record of a table was stored for that of the entry, by a list in the form.
  void NoteAdded(int16_t table);
  // A list in the form has stored or deleted a record, or a method one that it shows. The methods
  // that validate may sum them up.
  void NoteStoredRow() { fHasStoredRows = true; }
  bool HasStoredRows() const { return fHasStoredRows; }
  // Those of a new record name it by the key that it was given after them.
  void LetAddedFollow();
  // Of a new record that is given up, as long as it and its transaction are there.
  void DeleteAdded();

 private:
  bool HasOwnTransaction() const;
  bool BelongsTextToRecord() const;   // that is being typed
  bool HasUserChangedRecord() const;  // whatever else was stored in the transaction
  bool IsNewWithAdded() const;
  [[nodiscard]] bool ValidateOwnTransaction(const std::vector<TableState*>& saved);

  struct LeftByMethods;
  LeftByMethods RunAmongRecords(TableState& state, const std::function<void()>& methods);
  TableSet TablesBeingEntered() const;
  bool IsNextRecord(const TableState& state, int32_t selections) const;
  [[nodiscard]] bool MayLeave(TableState& state);
  void NoteShown(const TableState& state);
  void BringBackShown(TableState& state);
  bool ShowsAnother(const TableState& state) const;  // than the current one
  void FollowCurrentRecord(const TableState& state);
  void BeginNewRecord(RecordBuffer& buffer);

  saisierec& fEntry;
  PStr<31> fLockedBy;
  bool fIsTaken = false;  // else it is whatever the table has
  bool fMayBeChanged = true;
  bool fIsLent = false;
  int32_t fShown = kNoRecord;
  uint32_t fMade = 0;    // tells new ones apart
  uint32_t fSerial = 0;  // of its buffer
  TableSet fRelatedTables;
  OriginalValues fOriginals;  // when its input began
  EarlierChanges fEarlier;
  AddedRecords fAdded;
  bool fHasStoredRows = false;
  uint32_t fTransactionChangesBefore = 0;
  uint32_t fChangesOfEarlierRecords = 0;  // and all before them
  bool fTableWasMarked = true;
};

// After a load. True: another user has deleted it, or it can't be read; the table is left without a
// record, and the user is told.
bool DropRecordThatIsGone(int16_t table);

}  // namespace zv
