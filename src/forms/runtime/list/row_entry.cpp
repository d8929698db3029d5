#include <optional>
#include <tuple>
#include <utility>

#include "data/records/entered_record.h"
#include "data/records/field_conversion.h"
#include "data/records/field_index.h"
#include "data/records/lists_behind.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/related_records.h"
#include "data/records/relations.h"
#include "data/records/row_records.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/without_updates.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/mandatory_fields.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_context.h"
#include "lang/interp/scheduler/record_locks.h"
#include "lang/interp/scheduler/window_table.h"
#include "resources/forms/entry.h"
#include "resources/forms/lists.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

void SetDefaultValuesOfRow(VFormListContext& list) {
  list.ForEachObject([](VFormObject& object) {
    if (object.IsOnCurrentPage() && object.IsInRowBand(false)) object.PrepareForRecord(true);
    return false;
  });
}

// Its methods may look for others of the table, say, to count them.
void KeepRowDuring(VDBTableContext& records, const std::function<void()>& methods) {
  if (records.AreSubrecords()) return methods();
  TableState& state = *StateOfTable(records.OwnerTable());
  TableSet own;
  own.Add(state.table);
  const int32_t position = state.position;
  WalkedSelection selection(state);
  const EnteredRecords row(own);
  KeepEnteredRecord(state);
  methods();
  if (selection.Keep()) state.position = position;
}

// As the next number.
bool HasDefaultInRow(VFormListContext& list, int16_t table, int16_t field) {
  return list.ForEachObject([=](VFormObject& object) {
    const FieldObjectRecord* shown = AsFieldRecord(&object.GetRecord());
    return shown && shown->table == table && shown->field == field && shown->entry &&
           !shown->entry->defaultValue.IsEmpty() && object.IsInRowBand(false);
  });
}

// A new row is stored at once, and no two records may lack a unique name or number: a colleague is
// still typing his, or has left a row without it. `form`: the table of the form around, which gives
// its own to its rows.
bool IsEmptyRowTaken(VFormListContext& list, TableDefinition table, TableDefinition form) {
  for (int16_t field = 1; field <= table.FieldCount(); ++field) {
    const FieldRecord& properties = table.Field(field);
    const int16_t index = GetFieldIndexRef(table, field);
    const bool isOfForm = form && properties.related.table == form->number &&
                          properties.relationFlags & kRelationFillsNewRecords;
    if (!(properties.attributes & kFieldUnique) || index < 0 || isOfForm ||
        HasDefaultInRow(list, table->number, field))
      continue;
    TypedValue empty;
    MakeEmptyFieldValue(properties.type, empty);
    if (FindRecordByKey(empty, index, table->number).value_or(kNoRecord) >= 0) return true;
  }
  return false;
}

}  // namespace

// Objects stay as the methods of the row that was drawn last have them: hidden, say.
void VFormListContext::DrawRowLast(int32_t row) {
  DrawFormFrameNow(*this);
  InvalidateRow(row);
  DrawFormFrameNow(*this);
}

bool VFormListContext::EnterRow(int32_t row) {
  VDBTableContext* records = GetTableContext();
  if (!records || row < 0 || row >= CountRecords()) return false;
  const RecordIdentity record = records->IdentityAt(row);
  fEnteringRow = row;
  HighlightRow(row, RowClick::kPlain, true);
  DrawRowLast(row);  // the other rows keep these values until the end of the entry
  row = records->FindPosition(record);  // methods may have moved it
  SetFormsOwnAside();
  const bool isLoaded = StartOwnTransaction() && records->LoadRecordAt(row, {.manyToOne = true}) &&
                        (records->AreSubrecords() || !DropRecordThatIsGone(records->OwnerTable()));
  if (!isLoaded) fFormsOwn.reset();
  if (isLoaded) {
    fEnteredRecordSerial = GetContextRecordSerial(*records);
    fEnteredRow = fDrawingRow = row;
    fBefore = records->IdentityAt(row - 1);
    fBehind = records->IdentityAt(row + 1);
    if (!GetOwner()) fEarlierChanges.Note();
    NoteOpenTable(this, records->OwnerTable(), OpenTable::kRecord);
    AttachRowObjects(true);
    const auto tell = [this] { DispatchFormEvent(kEventRowEntered, true); };
    FormHasEventEnabled(GetForm(), kEventRowEntered) ? KeepRowDuring(*records, tell) : tell();
    ForEachObject([](VFormObject& object) {
      if (object.IsOnCurrentPage()) object.RefreshValue(false);
      return false;
    });
    InvalidateRow(row);
  }
  fEnteringRow = kNoRow;
  if (isLoaded && !records->AreSubrecords() && StateOfTable(records->OwnerTable())->lockedByOther) {
    const auto nesting = MessagesMayCome(*this);
    ShowRecordLockedAlert(records->OwnerTable());  // nothing can be typed there
  }
  return isLoaded;
}

TableDefinition VFormListContext::TableOfFormAround() const {
  return GetOwner() ? GetOwner()->GetTable() : TableDefinition();
}

ListsOfForm VFormListContext::ListsAround() const {
  ListsOfForm lists;
  if (!GetOwner()) return lists;
  if (const TableDefinition form = TableOfFormAround()) lists.form = form->number;
  GetOwner()->ForEachObject([&lists](VFormObject& object) {
    EntryList* list = ListOfSubform(&object);
    VDBTableContext* records = list ? list->Context().GetTableContext() : nullptr;
    if (records && !records->AreSubrecords()) lists.listed.Add(records->OwnerTable());
    return false;
  });
  return lists;
}

void VFormListContext::SetFormsOwnAside() {
  fFormsOwn.reset();
  if (GetOwner() && !GetTableContext()->AreSubrecords())
    fFormsOwn = std::make_unique<RelatedRecordsAside>(GetTableContext()->OwnerTable(), GetOwner(),
                                                      ListsAround());
}

void VFormListContext::KeepChangesOfRow() {
  if (fFormsOwn) fFormsOwn->KeepChanges();
}

bool VFormListContext::IsRecordMoved() const {
  VDBTableContext& records = *GetTableContext();
  return GetOwner() && !records.AreSubrecords() &&
         IsMovedFrom(records.OwnerTable(), TableOfFormAround()->number);
}

void VFormListContext::RemoveMovedRows() {
  const bool isInUse = fFormsOwn != nullptr;  // a row is entered, or its record open
  if (fMovedRecords.empty() || isInUse) return;
  const int16_t table = GetTableContext()->OwnerTable();
  RemoveFromSelection(table, std::exchange(fMovedRecords, {}));
  SelectedForRecords().Add(table);  // the others are still those of the form
}

void VFormListContext::AttachRowObjects(bool attach) {
  ForEachObject([attach](VFormObject& object) {
    if (!object.IsOnCurrentPage() || !object.IsInRowBand(false)) return false;
    attach ? object.Attach(0) : object.Detach(0);
    return false;
  });
}

bool VFormListContext::EnterRowWithFocus(int32_t row) {
  VDBTableContext* records = GetTableContext();
  if (!records || row < 0 || row >= CountRecords()) return false;
  const RecordIdentity record = records->IdentityAt(row);
  if (!EndRowEntry(true)) return false;
  row = records->FindPosition(record);  // leaving the last row may have moved it
  const ListBands form = FormBands();
  const VFormObject* first = FirstEnterableInRow(row);
  ScrollRectIntoView(
      first ? first->GetStoredRect()
            : Rect{ClampToWord(form.headerEnd + 1), 1, ClampToWord(form.rowsEnd - 1), 2},
      row);
  if (!EnterRow(row)) return false;
  VFormObject* object = FirstEnterableInRow(row);
  EntryHost* host = GetInputContext();
  if (object && host) host->ActivateObject(object, FocusReason::kProgram);
  return true;
}

// Where methods or others have moved the rows, the user means the one that he sees there.
int32_t VFormListContext::FindRowBesideEntered(bool next) {
  const int32_t shown = GetTableContext()->FindPosition(next ? fBehind : fBefore);
  return shown >= 0 ? shown : PlaceOfEnteredRow(*this) + (next ? 1 : -1);
}

VFormObject* VFormListContext::FirstEnterableInRow(int32_t row) {
  for (FormObjectRecord& record : CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    if (object && object->IsInRowBand(false) && object->CanTakeFocus(FocusReason::kKeyboard, row))
      return object;
  }
  return nullptr;
}

void VFormListContext::EnterRowOrFirstHighlighted(int32_t number) {
  EnterRowWithFocus(number < 1 ? FirstHighlightedRow() : number - 1);
}

bool VFormListContext::EndRowEntry(bool save) {
  if (fEnteredRow == kNoRow) return true;
  EntryHost* host = GetInputContext();
  const ObjectGuard focused(host ? host->GetCurrentObject() : nullptr);
  if (!LeaveFocusedObject(save)) return false;
  if (fEnteredRow == kNoRow) return true;  // a method that ran meanwhile has ended it
  if (save && !SaveCurrentRecord()) {
    if (focused && !host->GetCurrentObject()) focused->GiveFocus(FocusReason::kRestored);
    return false;
  }
  GetTableContext()->UnloadRecord(true);
  // Those of a subform's row go with it, and its form has its own ones back.
  if (!save && !GetOwner()) fEarlierChanges.BringBackRelated(GetTableContext()->OwnerTable());
  if (!GetTableContext()->AreSubrecords()) ReleaseRelatedLocks(GetTableContext()->OwnerTable());
  fFormsOwn.reset();
  if (!GetOwner()) UnloadRelatedToNone();
  AttachRowObjects(false);
  InvalidateRow(fEnteredRow);
  const bool showedOldRows = std::exchange(fShowsOldRows, false);
  if (showedOldRows) FormFrameInvalRect(*this, GetVisibleRect(true));
  fEnteredRecordSerial = 0;
  fEnteredRow = fDrawingRow = kNoRow;
  ForgetOpenTable(this);
  fAddedRecord = {};
  if (showedOldRows) {
    UpdateScrollBars(true);
    ScrollToV(GetScrollV(), true, ScrollDrawing::kLater);  // the selection may end above
  }
  return true;
}

bool VFormListContext::LeaveOldRows() {
  const bool areOld = fShowsOldRows;
  if (areOld) std::ignore = EndRowEntry(true);
  return areOld;
}

// An open transaction may go on behind the form; one that was cancelled has taken the record back.
void VFormListContext::GiveUpRow() {
  const RecordIdentity added = fAddedRecord;
  const bool isTakenBack =
      added.record >= kFirstTransactionRecord && !gRecordHost.Current().inTransaction;
  if (!EndRowEntry(false) || !added.IsKnown() || isTakenBack ||
      !MayAccessRecords(GetTableContext()->OwnerTable(), RecordAccess::kDelete))
    return;
  if (GetTableContext()->DeleteRecord(added) && !GetOwner()) AfterDelete();
}

// Only when it lies in this list.
bool VFormListContext::LeaveFocusedObject(bool validate) {
  EntryHost* host = GetInputContext();
  VFormObject* object = host ? host->GetCurrentObject() : nullptr;
  return !object || &object->GetContext() != this || object->LeaveFocus(validate, true);
}

bool VFormListContext::SaveCurrentRecord() {
  VDBTableContext* records = GetTableContext();
  EntryHost* host = GetInputContext();
  if (!records || records->AreSubrecords() || (host && !host->MayModify())) return true;
  const int16_t table = records->OwnerTable();
  const TableState& state = *StateOfTable(table);
  if (!state.buffer) return true;
  const auto nesting = MessagesMayCome(*this);
  if (state.record == kNewRecord) {
    if (!MayStoreRelated(table) || !zv::SaveCurrentRecord(table)) return false;
    NoteStoredRow();
    static_cast<VDBTableContext_Table*>(records)->AddRecordNumber(state.record);
    KeepChangesOfRow();
    return SaveRelatedRecords(table);
  }
  const bool isModified = state.isModified || IsRecordBufferModified(*state.buffer);
  const bool isMoved = IsRecordMoved();
  const bool isChanged = isModified || AreRelatedRecordsModified(table);
  if (isChanged && fEnteredRow != kNoRow && CheckMandatoryInRow(*this)) return false;
  if (isModified && !MayStoreRelated(table)) return false;
  const bool isStored = !isModified || UpdateRecord(table);
  if (isStored && std::exchange(fAddedRecord, {}).IsKnown()) NoteAddedRecord();
  if (isModified && isStored) NoteStoredRow();
  if (isMoved && isStored) DropMovedRecord(state.record);
  if (isStored) KeepChangesOfRow();
  // The user hears of a refusal. Nothing that he could type would help, so he may leave the row.
  const bool mayLeave = isStored || !MayAccessRecords(table, RecordAccess::kModify);
  return mayLeave && SaveRelatedRecords(table);
}

void VFormListContext::NoteAddedRecord() {
  saisierec* entry = EntryOfForm(*this);
  if (GetOwner() && entry) entry->record.NoteAdded(GetTableContext()->OwnerTable());
}

void VFormListContext::NoteStoredRow() {
  saisierec* entry = EntryOfForm(*this);
  if (GetOwner() && entry) entry->record.NoteStoredRow();
}

bool VFormListContext::StartOwnTransaction() {
  return !ownTransaction || !FormsUseTransactions() || gRecordHost.Current().inTransaction ||
         StartTransaction();
}

// Where nothing could be typed, as in browsers, an empty record would be stored at once.
bool VFormListContext::NeedsFormForNewRow() {
  if (gBrowserHost.ShowsForms() || !FirstEnterableInRow(CountRecords())) return true;
  if (GetTableContext()->AreSubrecords()) return false;
  const int16_t table = GetTableContext()->OwnerTable();
  const bool isFilledOnce = MayAccessRecords(table, RecordAccess::kCreate) &&
                            !MayAccessRecords(table, RecordAccess::kModify);
  return isFilledOnce || IsEmptyRowTaken(*this, zv::GetTable(table), TableOfFormAround());
}

// With what the form and its methods set there.
bool VFormListContext::StoreNewRow(RecordIdentity& added) {
  VDBTableContext& records = *GetTableContext();
  // Drawing loads the records of the rows, in place of the one that is being prepared.
  const WithoutUpdates still(FindFormWindowRef(*this));
  {
    const RelatedRecordsStay formsOwn(TableOfFormAround());
    if (!records.CreateRecord([this] { SetDefaultValuesOfRow(*this); })) return false;
  }
  if (!records.AreSubrecords()) added.record = StateOfTable(records.OwnerTable())->record;
  SetFormsOwnAside();
  FormEventStopped() = false;
  ExecuteTableMethod(kEventLoad);
  if (!FormEventStopped()) ExecuteFormMethod(kEventLoad);
  if (!FormEventStopped()) ExecuteObjectsEvent(kEventLoad, kRowArea);
  std::ignore = SaveCurrentRecord();  // what the methods have set; else it is saved with the row
  BringBackFormsOwn();
  return true;
}

bool VFormListContext::AddRowInPlace() {
  constexpr int32_t kFirstPage = 1;
  VDBTableContext* records = GetTableContext();
  saisierec* entry = EntryOfForm(*this);
  if (!records || !EndRowEntry(true)) return false;
  // The method of what was typed in the record may have ended its entry.
  if (GetOwner() && entry && entry->entryDone) return false;
  if (NeedsFormForNewRow()) return OpenNewRecord(kFirstPage);
  RecordIdentity added;  // unknown: a subrecord
  if (!StartOwnTransaction() || !StoreNewRow(added)) return false;
  const bool isStopped = std::exchange(FormEventStopped(), false);
  // They may have searched, too. Nobody would find the empty record again.
  if (added.IsKnown() && records->FindPosition(added) < 0)
    static_cast<VDBTableContext_Table*>(records)->AddRecordNumber(added.record);
  Refresh();
  if (entry) RecordEntryAfterExecute(*entry);
  // The methods may have sorted the list.
  const int32_t row = added.IsKnown() ? records->FindPosition(added) : CountRecords() - 1;
  if (isStopped || !EnterRowWithFocus(row)) return false;
  if (!records->AreSubrecords() && fEnteredRow != kNoRow) {
    fAddedRecord = records->IdentityAt(fEnteredRow);
    StateOfTable(records->OwnerTable())->isModified = true;  // so it can't be left unfinished
  }
  return true;
}

bool VFormListContext::DeleteRecord(const RecordIdentity& record) {
  if (!GetTableContext() || !EndRowEntry(true) || !StartOwnTransaction()) return false;
  if (!GetTableContext()->DeleteRecord(record)) return false;
  AfterDelete();
  return true;
}

bool VFormListContext::DeleteHighlighted(bool ask) {
  if (Refresh() || LeaveOldRows()) return false;  // other rows stand there now
  int32_t count = CountHighlighted();
  VDBTableContext* records = GetTableContext();
  if (count == 0 || !records) return false;
  const RecordIdentity record = highlightMode == HighlightMode::kSeveral
                                    ? RecordIdentity()
                                    : records->IdentityAt(FirstHighlightedRow());
  // One that is to go may lack what it needs to be saved.
  const bool dropsEntered = IsRowHighlighted(fEnteredRow) &&
                            MayAccessRecords(records->OwnerTable(), RecordAccess::kDelete);
  if (!dropsEntered && !EndRowEntry(true)) return false;
  if (highlightMode == HighlightMode::kSeveral) {
    // The methods of the row may have selected others.
    if (const int16_t error = KeepSelected(*GetHighlightSet()); error != 0) {
      FailRecord(kRecordNotDeleted, error, records->OwnerTable());
      return false;
    }
    count = CountHighlighted();
    if (count == 0) return false;
  }
  {
    if (ask) DrawFormFrameNow(*this);  // behind the question rows only show what they have shown
    const auto nesting = MessagesMayCome(*this);
    const WindowRef window = FindFormWindowRef(*this);
    // Return may have ended a text that was meant for a cell. It costs one record at most.
    const auto mayDelete = [&] {
      return count == 1 ? AlertDeleteRecord(window, kAskDeleteRecordText)
                        : AlertDelete(window, kAskDeleteRecordsText, {count});
    };
    if (ask && !mayDelete()) return false;
  }
  if (!EndRowEntry(false) || !StartOwnTransaction() || !DeleteRecords(record)) return false;
  AfterDelete();
  return true;
}

// `record`: when no set has them.
bool VFormListContext::DeleteRecords(const RecordIdentity& record) {
  VDBTableContext& records = *GetTableContext();
  if (highlightMode != HighlightMode::kSeveral) return records.DeleteRecord(record);
  return static_cast<VDBTableContext_Table&>(records).DeleteUserSetRecords(*GetHighlightSet());
}

bool VFormListContext::RefDesignatesTable(const VFormObjectRef& reference) const {
  return reference.GetData() ==
         DataDesignation{.kind = DataDesignation::kField, .field = GetTableReference()};
}

void VFormListContext::AfterDelete() {
  NoteStoredRow();
  EntryHost* host = GetInputContext();
  if (host) host->FocusChanged();
  ClearHighlight(false);
  ExecuteEvent(kEventSelectionChange);
  RefreshObjects();
}

}  // namespace zv
