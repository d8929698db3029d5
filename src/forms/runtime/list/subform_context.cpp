/*
 * Creates the list that a subform object shows and prepares the record that is opened from it in
 * the detail form. Rows are either subrecords of the record around or records of a table of their
 * own. For a subrecord a copy is kept on loading, which is later dropped or put back in the
 * owner's record. For a table there is no copy; the form's own related records are set aside
 * instead, and the order of that and the loads matters.
 */
#include "forms/runtime/list/subform_context.h"

#include "data/records/record_host.h"
#include "data/records/relations.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_records.h"
#include "lang/interp/scheduler/record_locks.h"
#include "net/link/user_host.h"
#include "resources/lang/errors.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

bool MayShowTable(int16_t table) {
  return !gRecordHost.Current().tablesLeftAlone.Has(table) &&
         MayAccessRecords(table, RecordAccess::kLoad);
}

// Either right is enough, as rows can be changed or added.
bool MayChangeTable(int16_t table) {
  return MayAccessRecords(table, RecordAccess::kModify) ||
         MayAccessRecords(table, RecordAccess::kCreate);
}

}  // namespace

// Null means that the subform stays without a list: no source, a query, missing rights, or a form
// that isn't found or is closed to the user's group.
std::unique_ptr<sousrec> CreateSubformContext(VFormObject& object) {
  const SubformRecord* record = AsSubformRecord(&object.GetRecord());
  if (!record || record->source == 0) return nullptr;
  EntryHost* host = object.GetEntryHost();
  if (host && host->IsQueryByForm()) return nullptr;  // there is no record to have any
  VFormContext& around = object.GetContext();
  const TableDefinition table = GetSubformTable(*record, around.GetTable());
  if (!table || (record->source < 0 && !MayShowTable(table->number))) return nullptr;
  const FormReference form = GetSubformForm(*record, table);
  const int16_t position = FormReferenceIndex(form);
  if (position == 0 || !gUserHost.BelongsToGroup(table.Form(position).accessGroup)) return nullptr;

  auto list = std::make_unique<sousrec>(around, object, table);
  if (list->LoadForm(form, true)) return list;
  // LoadForm may also fail with the form loaded; then there is no alert.
  if (!list->IsFormLoaded()) Alert(kFormNotLoadedText);
  return nullptr;
}

sousrec::sousrec(VFormContext& around, VFormObject& object, TableDefinition table)
    : VFormContext(around, table), VFormListContext(table), fObject(object) {
  const TableState* state = StateOfTable(table->number);
  // Where this is false, StartOwnTransaction succeeds without starting one.
  ownTransaction = FormsUseTransactions() && state && !state->isReadOnly;
}

void sousrec::DropSavedSubrecord() {
  // The caches are reset just when there was a copy, so a second call does nothing.
  if (std::exchange(fSavedCopy, nullptr)) ResetSubtableCaches(GetTable());
}

void sousrec::RestoreSavedSubrecord() {
  const SubtablePlace place = GetTableContext()->GetOwner();
  // Taken out first, so no copy is left behind even if the owner has no current record; it is then
  // discarded here.
  std::unique_ptr<RecordBuffer> saved = std::move(fSavedCopy);
  if (RecordBuffer* owner = place.owner ? GetCurrentRecordBuffer(place.owner->definition) : nullptr)
    ReplaceSubrecord(place.owner->definition, *owner, place.field, std::move(saved));
}

void sousrec::NormaliseMarkers(ListMarkers& markers) const {
  // First, since the footer is set from the breakEnd that this leaves.
  VFormListContext::NormaliseMarkers(markers);
  markers.footer = markers.breakEnd;
  SubformRecord& record = GetSubformRecord();
  // Without the right to modify or create, rows can be looked at but not typed in.
  if (record.source < 0 && !MayChangeTable(GetTable()->number))
    record.options &= ~SubformRecord::kEnterable;
  // Subforms inside subforms show nothing: a form could hold itself.
  for (const auto& part : GetForm()->parts) {
    for (const auto& inside : part) {
      // CreateSubformContext gives null for source 0.
      if (SubformRecord* subform = AsSubformRecord(inside.get())) subform->source = 0;
    }
  }
}

std::unique_ptr<VDrawListFormIterator> sousrec::MakeDrawIterator(bool runRowEvent,
                                                                 const DrawnRows& rows) {
  return std::make_unique<VDrawListFormIterator_Subform>(*this, runRowEvent, rows);
}

bool sousrec::LoadRowRecord(int32_t row, bool modify) {
  UseDetailForm();
  VDBTableContext& records = *GetTableContext();
  // The record of the row before is let go before another takes its place.
  if (!records.AreSubrecords()) records.UnloadRecord(true);
  // Before the load, which follows all relations and would replace the form's related records.
  SetFormsOwnAside();
  TableState& state = *StateOfTable(records.OwnerTable());
  const LoadsWithoutLock shown(state, !modify);
  bool isLoaded = false;
  LoadFromVisitors(state, [&] { isLoaded = records.LoadRecordAt(row, kAllRelations); });
  if (!isLoaded) return false;
  if (!records.AreSubrecords()) return !DropRecordThatIsGone(records.OwnerTable());
  RecordBuffer& subrecord = *records.GetRecordBuffer();
  // Before the copy is made, so that a restored subrecord doesn't carry the marks either.
  ClearNewRecordMarks(subrecord);
  fSavedCopy = CopyRecordBuffer(GetTable(), subrecord);
  return HasSavedSubrecord();
}

bool sousrec::LoadNewRecord() {
  UseDetailForm();
  VDBTableContext& records = *GetTableContext();
  if (records.AreSubrecords()) {
    // A copy left from another row must not be put back over a new subrecord.
    fSavedCopy.reset();
    return records.CreateRecord();
  }
  // Loaded without relations at first, so the form's records are still current when their values
  // are copied. Only then are they set aside and the relations of the new record followed, with
  // those values in it.
  LoadRecord(kNewRecord, records.OwnerTable());
  CopyRelatedFieldValues(records.OwnerTable());  // from the form's own
  SetFormsOwnAside();
  LoadRecord(kKeepRecord, records.OwnerTable(), kAllRelations);
  return true;
}

// Makes the detail form the input form in the table's settings, so it must run before the record
// is opened. A name that isn't found leaves the setting as it is.
void sousrec::UseDetailForm() {
  const PStr<31>& name = GetSubformRecord().detailForm;
  TableFormSettings* settings = GetTableStructureRecord(GetTable());
  const int16_t position = FindTableFormByName(GetTable(), name);
  if (settings && position != 0) SetFormReferenceFromList(settings->inputForm, position, name);
}

}  // namespace zv
