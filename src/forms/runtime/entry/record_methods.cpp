// The record of an entry while methods run, and after them.
#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/lists_behind.h"
#include "data/records/past_open_records.h"
#include "data/records/record_buffer.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/related_records.h"
#include "data/records/relations.h"
#include "data/records/selection.h"
#include "data/records/selection_order.h"
#include "data/records/table_context.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_record.h"
#include "forms/model/runtime/form_window.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/mandatory_fields.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/method_runner.h"
#include "net/link/process_status.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/entry.h"
#include "shell/progress.h"
#include "shell/save_question.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Lists follow it. What was changed in related records stays in hand.
void LoadRelatedOnes(int16_t table) {
  const TableDefinition definition = GetTable(table);
  LoadRelatedRecords(table, {.manyToOne = true}, definition, GetCurrentRecordBuffer(definition));
  LoadRecord(kKeepRecord, table, {.oneToMany = true});
}

uint32_t SerialOf(const TableState& state) { return state.buffer ? state.buffer->serial : 0; }

// Methods may have selected others meanwhile. Lists and steps to the next record begin at this one.
void FindPlaceAgain(TableState& state) {
  const int32_t place = FindSelectedRecord(state.record, state.table);
  if (place >= 0) state.position = place;
}

// Records that methods have pushed, by their buffers.
std::set<uint32_t> ListPushed(const TableState& state) {
  std::set<uint32_t> serials;
  for (const CurrentRecord& pushed : state.pushed)
    if (pushed.buffer) serials.insert(pushed.buffer->serial);
  return serials;
}

// 0: no row is being entered.
int16_t TableOfEnteredRow(const saisierec& entry) {
  EntryList* list = entry.focus.GetHighlightList();
  const bool isEntered = list && list->GetEnteredRow() != kNoRow;
  return isEntered ? list->Context().GetTableContext()->OwnerTable() : int16_t{0};
}

// Without the right to it, the user would fail again and again.
bool HaveFailedOnRecords() {
  return PendingRuntimeError() != 0 && RecordAbortFlag() &&
         DatabaseErrorValue() != kAccessRefusedError;
}

// Those that run within others belong to what the user waits for already. False: an error, the user
// or "Stop method" has cut them short.
bool RunWithProgress(saisierec& entry, const std::function<void()>& methods) {
  const bool isWithin = entry.CountRunningEvents() > 1;
  PStr<255> title;
  GetWTitle(entry.GetEntryWindow(), title.bytes);
  if (!isWithin) BeginMethodProgress(title);
  RecordAbortFlag() = false;
  methods();
  const int16_t error = PendingRuntimeError();
  entry.methodsFailed |= HaveFailedOnRecords() || error == kUserLeaves;
  // What they were to check or to change before the entry ends isn't done.
  if (EndsAllMethods(error)) entry.entryRejected = true;
  if (!isWithin) EndMethodProgress();
  return error == 0;
}

// The error that ended an earlier method must not end these. A method that waits below this event
// finds its own again: it goes on behind the form, whatever records these couldn't store or find.
bool Run(saisierec& entry, const std::function<void()>& methods) {
  const int16_t earlierError = std::exchange(PendingRuntimeError(), int16_t{0});
  const bool isDone = RunWithProgress(entry, methods);
  // What was refused behind the last line, no other line will tell an error method.
  if (CurrentStatement() && RecordAbortFlag()) MeetErrorOfForm();
  const bool isTheirs = RecordAbortFlag() && !EndsAllMethods(PendingRuntimeError());
  if (!CurrentStatement() || (earlierError == 0 && !isTheirs)) return isDone;
  gBrowserHost.TellMethodError();
  PendingRuntimeError() = earlierError;
  return isDone;
}

// Rows that its lists show: a button may take something off all of them, or add one.
bool HaveRowsChanged(saisierec& entry, uint32_t count) {
  return CountRecordChanges() != count && entry.ForEachObject([=](VFormObject& object) {
    const SubformRecord* list = AsSubformRecord(&object.GetRecord());
    return list && list->source < 0 &&
           HaveRecordsChanged(static_cast<int16_t>(-list->source), count);
  });
}

// Whether loading a record of the form selects those of the table. Of others nobody but methods
// knows what belongs to it.
bool IsSelectedFor(int16_t form, int16_t table) {
  const TableDefinition definition = GetTable(table);
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& field = definition.Field(i);
    if (field.HasRelation() && field.related.table == form && IsOneToManyAutomatic(definition, i))
      return true;
  }
  return false;
}

// The form from whose list the record was opened; null: none.
const saisierec* FormAround(const saisierec& entry) {
  const auto isAround = [&](const saisierec* one) {
    return one->child.Get() == &entry && one->child.GetSubform();
  };
  const auto found = std::ranges::find_if(OpenEntries(), isAround);
  return found == OpenEntries().end() ? nullptr : *found;
}

struct OwnSelection {
  int16_t form = 0;        // the table to whose record it belongs
  int32_t number = 0;      // see SelectionBeforeSorts
  bool hasFailed = false;  // it couldn't be made
};
using OwnSelections = std::map<int16_t, OwnSelection>;  // by table

// Of the form, and of those around it as far as their lists have led to it.
OwnSelections ListOwnSelections(const saisierec& entry) {
  OwnSelections own;
  const auto add = [&](int16_t form, const TableState& state) {
    if (IsSelectedFor(form, state.table))
      own[state.table] = {form, SelectionBeforeSorts(state), state.hasFailed};
  };
  for (const auto& state : gRecordHost.Current().tables)
    if (!gRecordHost.Current().tablesLeftAlone.Has(state->table)) add(entry.tableNumber, *state);
  const saisierec* row = &entry;
  while (const saisierec* form = FormAround(*row)) {
    if (form->purpose == EntryPurpose::kRecord && !row->isSubrecordEntry)
      add(form->tableNumber, *StateOfTable(row->tableNumber));
    row = form;
  }
  return own;
}

// What was refused has been told, and forms go on with what belongs to their records, and with
// those that methods have in hand. What a method has looked for would stay when an error has ended
// it before "Use named selection", and they would add up, or delete, the rows of other records.
void SelectAgain(const OwnSelections& before, bool isCut) {
  LoadContext context;
  for (const auto& [table, own] : before) {
    TableState& state = *StateOfTable(table);
    const bool isOther = isCut && SelectionBeforeSorts(state) != own.number;
    if (!isOther && (own.hasFailed || !state.hasFailed)) continue;
    if (!StateOfTable(own.form)->isLoaded) continue;
    const bool isInHand = state.isLoaded;
    if (isInHand && !PushCurrentRecord(table)) continue;
    for (int16_t other = 1; other <= CountTables(); ++other) context.visited.Add(other);
    context.visited.Remove(table);
    LoadOneToMany(own.form, context);
    if (!isInHand) continue;
    PopCurrentRecord(table);
    FindPlaceAgain(state);
  }
}

// The user has heard of a record that they have left unsaved, and the method that waits for the
// form goes on. An error method hears of it there.
void GoOnBehindMethods(int16_t earlierError) {
  if (!CurrentStatement() || HasErrorMethod() || EndsAllMethods(PendingRuntimeError())) return;
  gBrowserHost.TellMethodError();
  PendingRuntimeError() = earlierError;
}

// What a method has begun is for methods to end, maybe several records later.
bool IsMethodTransaction() { return gRecordHost.Current().isMethodTransaction; }

// What is being typed is no change of the record yet, and would go with it.
bool IsTypedInto(const saisierec& entry, const TableState& state) {
  VFormObject* focused = entry.focus.GetObject();
  return focused && state.buffer && entry.focus.HasTypedText() &&
         focused->GetFieldInfo().buffer == state.buffer.get();
}

// What the process has in hand for the form and those around it, while methods run.
class RecordsDuringMethods {
 public:
  // `tables`: those whose records are being entered.
  RecordsDuringMethods(saisierec& entry, const TableState& state, const TableSet& tables)
      : fEntry(entry),
        fRow(TableOfEnteredRow(entry)),
        fTable(fRow != 0 ? fRow : state.table),
        fIsEntered(tables.Has(fTable)),
        fEntered(tables, MayChange() ? fTable : int16_t{0}) {
    // The user has said which one is to be deleted.
    if (entry.isSubrecordEntry || entry.endReason == kDeleteRecordAction ||
        IsTypedInto(entry, state))
      KeepEnteredRecord(state);
    // Rows in a form belong to its record, and dialogs to whoever shows them.
    const bool isItsOwn = fTable == state.table && entry.purpose != EntryPurpose::kDialog;
    if (isItsOwn) fPastOpenOnes.emplace(fTable);
  }

  void KeepChangesPastOpenOnes() {
    if (fPastOpenOnes && MayChange()) fPastOpenOnes->KeepChanges();
  }
  void LeavePastOpenOnes() { fPastOpenOnes.reset(); }
  bool WasLeft(int16_t table) const { return fEntered.WasLeft(table); }

 private:
  bool MayChange() const { return fEntry.MayModify() && fIsEntered; }

  saisierec& fEntry;
  const int16_t fRow, fTable;
  const bool fIsEntered;
  const EnteredRecords fEntered;
  std::optional<RecordsPastOpenOnes> fPastOpenOnes;
};

// The current record of an open form's table, as methods find it.
struct FoundRecord {
  const TableState* state;
  uint32_t serial;
  std::set<uint32_t> pushed;  // others, before
};

std::vector<FoundRecord> ListFound(const TableSet& tables) {
  std::vector<FoundRecord> found;
  for (const TableState* state : StatesOf(tables))
    found.push_back({state, SerialOf(*state), ListPushed(*state)});
  return found;
}

// The record would go, with what the user has typed, when "Pop record" isn't reached.
void PopFoundRecord(const FoundRecord& found) {
  while (!found.pushed.contains(found.serial) && ListPushed(*found.state).contains(found.serial))
    PopCurrentRecord(found.state->table);
}

// A row stands in the place of what belongs to the form's record. False: it can't be left.
bool EndRow(saisierec& entry, bool save) {
  EntryList* list = TableOfEnteredRow(entry) != 0 ? entry.focus.GetHighlightList() : nullptr;
  return !list || list->EndRowEntry(save);
}

bool MayAsk(saisierec& entry) {
  return !entry.entryDone && entry.window.IsShown() && !gBrowserHost.ShowsForms();
}

}  // namespace

// Forms mark their tables, but lists and dialogs have no record of their own. Then there is the row
// that is entered in a list.
TableSet EntryRecord::TablesBeingEntered() const {
  TableSet tables = gRecordHost.Current().tablesLeftAlone;
  if (!fIsTaken && !fEntry.isSubrecordEntry) tables.Remove(fEntry.tableNumber);
  if (const int16_t row = TableOfEnteredRow(fEntry)) tables.Add(row);
  return tables;
}

// How they have left the current record of the form's table.
struct EntryRecord::LeftByMethods {
  bool isCut = false;     // an error or the user has ended them
  bool isPopped = false;  // one that earlier methods have pushed
  bool isStep = false;    // the form may go on with it
  bool waits = false;     // it is pushed, as that of the form has come back
};

void EntryRecord::KeepDuring(const std::function<void()>& methods) {
  TableState* state = fEntry.GetDialogContext() ? nullptr : StateOfTable(fEntry.tableNumber);
  if (!state) {
    Run(fEntry, methods);
    return;
  }
  const uint32_t stored = SerialOfStoredValues(fEntry.GetRecordBuffer());
  const OwnSelections own = ListOwnSelections(fEntry);
  const LeftByMethods left = RunAmongRecords(*state, methods);
  if (TableState* row = StateOfTable(TableOfEnteredRow(fEntry))) FindPlaceAgain(*row);
  // What is as it was before differs from what a method has saved meanwhile.
  if (stored != 0 && SerialOfStoredValues(fEntry.GetRecordBuffer()) != stored)
    fOriginals.Begin(nullptr);
  if (!fEntry.IsListForm()) SelectAgain(own, left.isCut);
  if (!left.waits) return;
  if (left.isStep && EndRow(fEntry, true) && MayLeave(*state))
    PopCurrentRecord(state->table);
  else if (!left.isPopped)  // else a method may pop it later
    DropPushedRecord(*state);
}

// Those that are being entered are in hand again behind the methods.
EntryRecord::LeftByMethods EntryRecord::RunAmongRecords(TableState& state,
                                                        const std::function<void()>& methods) {
  const TableSet entered = TablesBeingEntered();
  TableSet open = entered;
  open.Add(state.table);
  const std::vector<FoundRecord> found = ListFound(open);
  const std::set<uint32_t> pushed = ListPushed(state);
  const int32_t selections = state.selectionChanges;
  const uint32_t changes = CountRecordChanges();
  LeftByMethods left;
  int16_t error = 0;
  {
    RecordsDuringMethods records(fEntry, state, entered);
    const bool isDone = Run(fEntry, [&] {
      methods();
      records.KeepChangesPastOpenOnes();
    });
    error = PendingRuntimeError();
    // What "Stop method" leaves is meant so, unless an error method says it.
    left.isCut = !isDone && (error != kAbortedByCommand || RecordAbortFlag());
    records.LeavePastOpenOnes();
    if (!isDone) std::ranges::for_each(found, PopFoundRecord);
    if (HaveRowsChanged(fEntry, changes)) {
      NoteStoredRow();
      FormFrameInvalRect(fEntry, fEntry.GetVisibleRect(false));  // they show what was stored before
    }
    const bool wasLeft = records.WasLeft(state.table);
    left.isPopped = wasLeft && pushed.contains(SerialOf(state));
    left.isStep = wasLeft && (left.isPopped ? fIsTaken : IsNextRecord(state, selections));
    left.waits = (left.isPopped || left.isStep) && PushCurrentRecord(state.table);
  }
  if (PendingRuntimeError() != error) GoOnBehindMethods(error);
  return left;
}

// That the form is to go on with. Others were needed for a moment only, as those that relations
// have led to.
bool EntryRecord::IsNextRecord(const TableState& state, int32_t selections) const {
  const bool isStep = fEntry.recordNumber >= 0 && state.record >= 0 &&
                      state.selectionChanges == selections && state.ledFrom == 0 && MayAsk(fEntry);
  return fIsTaken && (isStep || state.record == kNewRecord);
}

// As the user does it with a button of the form's own.
bool EntryRecord::MayLeave(TableState& state) {
  const bool isNew = state.record == kNewRecord, isCopy = isNew && state.made == 0;
  const bool goesOn = IsMethodTransaction();
  const bool isChanged = isNew ? isCopy || (goesOn ? HasUserChangedRecord() : HasUserChanged())
                               : state.isModified || AreRelatedRecordsModified(state.table);
  if (!isChanged && !isNew) return goesOn || ValidateOwnTransaction({&state});
  if (isChanged && !MayAsk(fEntry)) return false;
  const SaveAnswer answer =
      isChanged ? AskSaveRecord(fEntry.GetEntryWindow()) : SaveAnswer::kDontSave;
  if (answer == SaveAnswer::kSave) {
    if (CheckMandatory() || !Store(goesOn ? OwnTransaction::kGoesOn : OwnTransaction::kEnds))
      return false;
    auto* records = static_cast<VDBTableContext_Table*>(fEntry.GetTableContext());
    if (isNew) records->AddRecordNumber(state.record);
  } else if (answer == SaveAnswer::kDontSave) {
    if (isNew && goesOn) fAdded.Delete();
    DeleteAdded();
    if (!goesOn) CancelOwnTransaction();
    DropRelatedChanges();
    if (isNew) GiveNumberBack(state.table);
  }
  return answer != SaveAnswer::kCancel;
}

void EntryRecord::NoteShown(const TableState& state) {
  fShown = state.record;
  fMade = state.made;
  fSerial = SerialOf(state);
}

bool EntryRecord::ShowsAnother(const TableState& state) const {
  const bool isNew = state.record == kNewRecord;
  const bool isAnother = state.record != fShown || (isNew && state.made != fMade);
  return isAnother && SerialOf(state) != fSerial;
}

void EntryRecord::FollowCurrentRecord(const TableState& state) {
  // One that a run has left to others is that of the form now.
  if (state.isReleased && !fIsLent) TakeCurrentLockBack(state.table);
  const bool isNew = state.record == kNewRecord;
  const bool isAnother = ShowsAnother(state);
  NoteShown(state);
  fMayBeChanged = state.isLoaded && (!state.withoutLock || fIsLent);
  if (!isAnother) return;
  fAdded = {};
  // Who gives up the form is asked about all that goes with its transaction.
  fChangesOfEarlierRecords = CountTransactionChanges();
  if (!IsMethodTransaction()) fTransactionChangesBefore = fChangesOfEarlierRecords;
  fOriginals.Begin(nullptr);  // all that has changed there since it was read counts
  fEntry.undo.Clear();
  std::ignore = EndRow(fEntry, false);
  LoadRelatedOnes(state.table);
  // The field in which the user is begins anew, too.
  const ObjectGuard focused(fEntry.focus.GetObject());
  if (focused && !focused->LeaveFocus(false, true)) return;
  if (isNew)
    BeginNewRecord(*state.buffer);
  else if (focused)
    fEntry.focus.GoBackTo(focused);
}

// Fields that methods have left empty get the form's default values, as if the user had asked for
// the record.
void EntryRecord::BeginNewRecord(RecordBuffer& buffer) {
  const bool isUntouched = CountFieldChanges(buffer) == 0;
  const TableDefinition definition = GetTable(fEntry.tableNumber);
  const auto isSet = [&](int16_t field) {
    return buffer.slots[static_cast<size_t>(field - 1)].changeCount != 0;
  };
  const auto isBoolean = [&](int16_t field) {
    return definition.Field(field).type == kBooleanField;
  };
  // A copy of another record has values that nobody has set, and its false is as good as true.
  bool isCopy = false;
  for (int16_t field = 1; field <= definition.FieldCount(); ++field)
    isCopy |= !isSet(field) && !isBoolean(field) && !definition.Field(field).IsSubtable() &&
              !RecordFieldIsEmpty(definition, &buffer, field);
  if (!isCopy && FormAround(fEntry)) CopyRelatedFieldValues(fEntry.tableNumber);
  fEntry.ForEachObject([&](VFormObject& object) {
    const VFormObject::FieldInfo shown = object.GetFieldInfo();
    const bool isItsOwn = shown.buffer == &buffer && shown.definition.HasField(shown.field) &&
                          AsFieldRecord(&object.GetRecord());
    if (!isItsOwn || isSet(shown.field)) return false;
    if (isBoolean(shown.field) ? !isCopy : RecordFieldIsEmpty(definition, &buffer, shown.field))
      object.PrepareForRecord(true);
    return false;
  });
  if (isUntouched) fOriginals.Begin(&buffer);
  fEntry.focus.ActivateFirstObject();
}

// Methods have left none, as behind a printed list. One that they have deleted stays away.
void EntryRecord::BringBackShown(TableState& state) {
  if (state.isLoaded || fShown < 0 || fEntry.entryDone) return;
  const LoadsWithoutLock shown(state, !fEntry.modifyAllowed);
  const int32_t changeCount = state.changeCount;
  LoadRecord(fShown, state.table);
  if (IsStandIn(state)) UnloadCurrentRecord(state.table);
  if (state.isLoaded) return LoadRelatedOnes(state.table);
  // As if nobody had looked: "Next record" goes to the one that has moved up to its place.
  state.changeCount = changeCount;
  state.lockedByOther = false;
}

void EntryRecord::FollowMethods() {
  TableState* state = StateOfTable(fEntry.tableNumber);
  if (!state || fEntry.isSubrecordEntry) return;
  if (fEntry.IsListForm() && fEntry.CountRunningEvents() == 0) BringBackLists();
  // A method that is still running may have more in mind.
  const bool follows = fIsTaken && fEntry.CountRunningEvents() == 0;
  if (follows) BringBackShown(*state);
  const bool isCopy = state->record == kNewRecord && fShown >= 0;  // of the one before
  // What belongs to that is done. The user has heard of a refusal.
  if (follows && !IsMethodTransaction() && (isCopy || ShowsAnother(*state)))
    std::ignore = ValidateOwnTransaction({});
  if (follows && state->record >= 0 && !ShowsAnother(*state)) LetAddedFollow();  // it was stored
  fEntry.recordNumber = state->record;
  if (follows) FollowCurrentRecord(*state);
  FindPlaceAgain(*state);
}

void EntryRecord::TellThatItIsGone() const {
  const TableState* state = StateOfTable(fEntry.tableNumber);
  if (fIsTaken && state && !state->isLoaded) Alert(kRecordIsNotLoadedText);
}

}  // namespace zv
