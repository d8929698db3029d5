/*
 * Lets a row that is entered in a form work with related records of its own while those of the
 * form lie aside. RelatedRecordsAside sets them aside and adds an entry to gFormsAround; when
 * methods of the form run, FormsOwnInHand exchanges the two sides through ExchangeWithRow, and
 * back again at its end. The row works with copies, known by the serials of their buffers, and
 * changed copies that it leaves wait in the entry. KeepChanges writes such changes into the form's
 * records and has to run before the RelatedRecordsAside ends, as they are lost otherwise.
 */
#include "data/records/row_records.h"

#include <algorithm>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/relations.h"
#include "data/records/selection.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {

// Forms that still show what has been set aside, and where that lies.
struct FormAround {
  const void* form;
  // Index in `setAside` of the process. The entry is the innermost one if level + 1 is the number
  // of levels there: level 1 of 2, say.
  size_t level;
  ListsBeside* lists;
  TableSet ofRow;                // to which the row's own relations lead
  std::vector<uint32_t> copies;  // of the form's records, by their serials
  std::vector<LeftRecord> left;  // those with changes, while the row has others in hand
  bool isItsTurn = false;        // methods of the form run, and what lies aside is the row's
  TableSet ofForm;               // to which the form's relations lead, while they do
};

namespace {

PerRequest<std::vector<FormAround>> gFormsAround;

// Goes by the serial of the buffer, not by the record's number: the row may have loaded the same
// record by itself, and that one is no copy.
FormAround* FindFormAround(const TableState& state) {
  const auto around = std::ranges::find_if(*gFormsAround, [&](const FormAround& one) {
    return state.buffer && std::ranges::count(one.copies, state.buffer->serial) > 0;
  });
  return around == gFormsAround->end() ? nullptr : &*around;
}

// By the row, and neither saved nor given to the form since.
std::vector<int16_t> ListChangedFields(const RecordBuffer& copy) {
  std::vector<int16_t> fields;
  // Fields count from 1 and slots from 0: field 3 has slots[2], but bit 3 in `unsaved`.
  for (size_t field = 1; field <= copy.slots.size(); ++field)
    if (copy.slots[field - 1].changeCount != 0 && copy.unsaved.test(field))
      fields.push_back(static_cast<int16_t>(field));
  return fields;
}

// Writes the changed fields of the copy into the record that `own` holds. A change is made to the
// current record of the state, so `own` takes that place for each field and leaves it again. If
// `own` is the state itself, nothing is swapped.
void GiveChanges(RecordBuffer& copy, TableState& state, CurrentRecord& own) {
  const TableDefinition definition = GetTable(state.table);
  CurrentRecord& current = state;
  const auto swap = [&] {
    if (&current != &own) std::swap(current, own);
  };
  for (const int16_t field : ListChangedFields(copy)) {
    TypedValue value;
    GetRecordFieldValue(definition, &copy, field, value);
    swap();
    BeginRecordChange(state);
    SetRecordFieldValue(definition, *state.buffer, field, value);
    swap();
    // Otherwise a later call would give the same change again, over what the form may have entered
    // there since.
    copy.unsaved.reset(static_cast<size_t>(field));
  }
}

// With what the row has changed there, and had to leave.
void ShowCopyToRow(FormAround& around, TableState& state, CurrentRecord& own) {
  UnloadCurrentRecord(state.table);
  if (!ShowCopy(state, own)) return;
  std::erase_if(around.left, [&](const LeftRecord& left) {
    const bool isSame = left.table == state.table && left.record.record == state.record;
    if (isSame) GiveChanges(*left.record.buffer, state, state);
    return isSame;
  });
  around.copies.push_back(state.buffer->serial);
}

// Null: no row of the form has set its records aside, or other forms are open in front.
FormAround* FindFormBehindRow(const void* form) {
  FormAround* const around = gFormsAround->empty() ? nullptr : &gFormsAround->back();
  const bool isInnermost = around && around->level + 1 == gRecordHost.Current().setAside.size();
  return isInnermost && (!form || around->form == form) ? around : nullptr;
}

// Null: the form has nothing selected there that a row could change.
SelectionOfList* FindListBeside(FormAround& around, int16_t table) {
  std::vector<SelectionOfList>& lists = around.lists->All();
  const auto list = std::ranges::find(lists, table, &SelectionOfList::Table);
  return list == lists.end() ? nullptr : &*list;
}

// Of the tables that are set aside, their selections alone where only the row leads there.
void ExchangeWithRow(RecordState& records, FormAround& around) {
  // A second call undoes the first, as long as `ofForm` is the same for both: it decides which
  // tables change places as a whole and which only with their selection.
  SetAsideRecords& aside = records.setAside[around.level];
  for (SetAsideTable& one : aside.tables) {
    TableState* state = StateOfTable(records, one.table);
    if (state && around.ofForm.Has(one.table)) {
      SetAsideTable other = SetTableAside(*state, false);
      BringBackTable(*state, one, false);
      one = std::move(other);
    } else if (state && FindListBeside(around, one.table)) {
      std::swap(static_cast<KnownSelection&>(*state), one.selection);
    }
  }
  std::swap(records.leftChanged, aside.leftChanged);
  around.isItsTurn = !around.isItsTurn;
}

// One that a row has led to is still in hand.
void FindPlaceOfRecord(TableState& state) {
  const int32_t place = state.record >= 0 ? FindSelectedRecord(state.record, state.table) : -1;
  if (place >= 0) state.position = place;
}

void SelectAgain(SelectionOfList& one, TableState& state) {
  if (one.Keep(state)) return;
  ++state.otherSelections;  // the server has others all the same
  one.Keep(state);
}

// The server has what the row has selected.
void SelectOwnAgain(FormAround& around, TableState& state) {
  if (SelectionOfList* list = FindListBeside(around, state.table)) {
    SelectAgain(*list, state);
    FindPlaceOfRecord(state);
  } else if (state.hasFailed) {
    NoteFailedSelection(state);
  } else if (state.selectionCount == 0) {
    // The count is 0 here already; the call is for the server, which may still have the row's
    // selection.
    SetSelectionSize(state.table, 0);
  } else {
    SelectLedRecord(state);
  }
  // Comes last, since noting another selection on the way can take this mark off, see
  // NoteOtherSelection.
  SelectedForRecords().Add(state.table);
}

// Whether the row has others selected, by its relations or for its methods.
bool HasRowSelected(FormAround& around, const TableState& state) {
  const SelectionOfList* list = FindListBeside(around, state.table);
  const std::vector<SetAsideTable>& aside = gRecordHost.Current().setAside[around.level].tables;
  if (std::ranges::find(aside, state.table, &SetAsideTable::table) != aside.end())
    return IsSelectedAside(state.table) && (list || around.ofForm.Has(state.table));
  return list && list->IsChanged(state) && !list->IsReplaced(state);
}

// Forms of a process that was ended from within are deleted after its records.
bool AreGone(const RecordState& records) {
  bool found = false;
  // Only addresses are compared; nothing is read from `records`, which may no longer exist.
  gRecordHost.ForEach([&](const RecordState& one) { found |= &one == &records; });
  return !found;
}

}  // namespace

// Takes in tables that are listed, or that have something selected and name records of the form's
// table. The row must be able to disturb them as well: its relations lead there, or they name
// records of its table. The row's own table and those left alone stay out.
ListsBeside::ListsBeside(int16_t table, const ListsOfForm& lists) : fListed(lists.listed) {
  const RecordState& records = gRecordHost.Current();
  const TableSet reached = TablesReachedFrom(table, records.tablesLeftAlone);
  for (const auto& state : records.tables) {
    const int16_t list = state->table;
    const bool hasSelection = state->selectionCount > 0 || SelectedForRecords().Has(list);
    const bool isSelected = fListed.Has(list) || (lists.form != 0 && hasSelection &&
                                                  NamesRecordsOf(GetTable(list), lists.form));
    if (!isSelected || list == table || records.tablesLeftAlone.Has(list)) continue;
    if (reached.Has(list) || NamesRecordsOf(GetTable(list), table)) fLists.emplace_back(*state);
  }
}

void ListsBeside::BringBack(const TableSet& byRelations) {
  for (SelectionOfList& list : fLists) {
    TableState* state = StateOfTable(list.Table());
    if (!state) continue;
    if (byRelations.Has(state->table)) SelectedForRecords().Add(state->table);
    list.BringBack(*state);
    if (!fListed.Has(state->table)) FindPlaceOfRecord(*state);
  }
}

// The member fLists is filled before the body sets anything aside, so it still sees the form's
// selections. Without a form around there are neither copies nor an entry in gFormsAround, and
// KeepChanges has nothing to give.
RelatedRecordsAside::RelatedRecordsAside(int16_t table, const void* formAround,
                                         const ListsOfForm& lists)
    : fRecords(gRecordHost.Current()), fLists(table, lists) {
  SetAsideRelated(fRecords, table, {});
  if (!formAround) return;
  const TableSet ofRow = TablesReachedFrom(table, fRecords.tablesLeftAlone);
  std::vector<uint32_t> copies = ShowThoseOfOpenRecords(fRecords, ofRow);
  gFormsAround->push_back({.form = formAround,
                           .level = fRecords.setAside.size() - 1,
                           .lists = &fLists,
                           .ofRow = ofRow,
                           .copies = std::move(copies),
                           .left = {},
                           .ofForm = {}});
  fLevel = fRecords.setAside.size() - 1;
}

// Needs the row's records in hand, so a turn of the form is interrupted and resumed at the end.
// Copies that the row has left go first and the current one last, whose value stands if both have
// changed a field.
void RelatedRecordsAside::KeepChanges() {
  const auto around = std::ranges::find(*gFormsAround, fLevel, &FormAround::level);
  if (around == gFormsAround->end()) return;
  const bool isFormsTurn = around->isItsTurn;
  if (isFormsTurn) ExchangeWithRow(fRecords, *around);
  for (SetAsideTable& one : fRecords.setAside[fLevel].tables) {
    TableState* state = StateOfTable(fRecords, one.table);
    if (!state || !one.record.buffer) continue;
    for (const LeftRecord& left : around->left)
      if (left.table == one.table && left.record.record == one.record.record)
        GiveChanges(*left.record.buffer, *state, one.record);
    if (FindFormAround(*state) == &*around) GiveChanges(*state->buffer, *state, one.record);
  }
  // This also drops changed copies of records that the form does not have in hand.
  around->left.clear();
  if (isFormsTurn) ExchangeWithRow(fRecords, *around);
}

RelatedRecordsAside::~RelatedRecordsAside() {
  if (AreGone(fRecords)) return;
  FormAround* const around = FindFormBehindRow(nullptr);
  // The form's records have to lie aside again before BringBackAll, or the row's would come back
  // in their place.
  if (around && around->isItsTurn) ExchangeWithRow(fRecords, *around);
  const TableSet byRelations = SelectedForRecords();
  BringBackAll(fRecords);
  fLists.BringBack(byRelations);
}

FormsOwnInHand::Shown FormsOwnInHand::Look(int16_t table, const CurrentRecord& record) {
  if (!record.buffer) return {table, 0, 0};
  return {table, record.buffer->serial, CountFieldChanges(*record.buffer)};
}

// The row's selections are noted before the exchange, and `ofForm` is set before both, as
// HasRowSelected and ExchangeWithRow go by it. If the form is not right behind the row, or has its
// turn already, fChanged stays empty and the destructor leaves everything to the outer object.
FormsOwnInHand::FormsOwnInHand(const void* form, int16_t table, bool stores)
    : fRecords(gRecordHost.Current()), fForm(form), fByRelations(SelectedForRecords()) {
  FormAround* const around = FindFormBehindRow(form);
  if (!around || around->isItsTurn) return;
  around->ofForm = TablesReachedFrom(table, {});
  for (const SetAsideTable& one : fRecords.setAside.back().tables)
    if (around->ofForm.Has(one.table)) fBefore.push_back(Look(one.table, one.record));
  for (const auto& state : fRecords.tables)
    if (HasRowSelected(*around, *state)) fOfRow.emplace_back(*state);
  ExchangeWithRow(fRecords, *around);
  for (const SelectionOfList& one : fOfRow) SelectOwnAgain(*around, *StateOfTable(one.Table()));
  fChanged.emplace(TableSet(), stores ? table : int16_t{0});
}

FormsOwnInHand::~FormsOwnInHand() {
  // Dialogs that a method shows have others run within it.
  if (!fChanged || AreGone(fRecords)) return;
  fChanged.reset();
  FormAround* const around = FindFormBehindRow(fForm);
  if (around && around->isItsTurn) BringBackRow(*around);
  for (SelectionOfList& one : fOfRow) one.Drop();
}

void FormsOwnInHand::BringBackRow(FormAround& around) {
  // Must come before the exchange, while the form's selections are in hand: one that its methods
  // have changed replaces the noted one, or the form would get its old selection back.
  for (const SelectionOfList& one : fOfRow) {
    TableState& state = *StateOfTable(one.Table());
    SelectionOfList* own = FindListBeside(around, state.table);
    if (!own || !own->IsChanged(state)) continue;
    own->Drop();
    *own = SelectionOfList(state);
  }
  ExchangeWithRow(fRecords, around);
  for (SelectionOfList& one : fOfRow) {
    SelectAgain(one, *StateOfTable(one.Table()));
    if (fByRelations.Has(one.Table())) SelectedForRecords().Add(one.Table());
  }
  std::vector<SetAsideTable>& aside = fRecords.setAside[around.level].tables;
  for (const Shown& before : fBefore) {
    TableState& state = *StateOfTable(before.table);
    CurrentRecord& own = std::ranges::find(aside, before.table, &SetAsideTable::table)->record;
    // What the row has reached by its own relations, or loaded otherwise, stays. A copy or an
    // empty place follows the form's record if that has another serial or change count: serial 8
    // with 2 changes before and 3 now brings a new copy.
    const bool hasOthers =
        around.ofRow.Has(state.table) || (state.isLoaded && FindFormAround(state) != &around);
    if (!hasOthers && Look(before.table, own) != before) ShowCopyToRow(around, state, own);
  }
}

// While the row has its records in hand, the form's own one is found among those set aside; null
// if the form has none there. The buffer still belongs to its holder.
RecordBuffer* GetRecordOfForm(const void* form, TableDefinition table) {
  const auto around = std::ranges::find(*gFormsAround, form, &FormAround::form);
  if (around == gFormsAround->end() || table->number == 0 || around->isItsTurn)
    return GetCurrentRecordBuffer(table);
  const std::vector<SetAsideTable>& aside = gRecordHost.Current().setAside[around->level].tables;
  const auto own = std::ranges::find(aside, table->number, &SetAsideTable::table);
  return own == aside.end() ? GetCurrentRecordBuffer(table) : own->record.buffer.get();
}

bool IsCopyOfRow(const TableState& state) { return FindFormAround(state) != nullptr; }

// Has to be called before the buffer is discarded. A changed copy moves into `left`, and the state
// has no buffer afterwards; an unchanged one stays with the state.
void LeaveCopyOfRow(TableState& state) {
  FormAround* const around = FindFormAround(state);
  if (!around || ListChangedFields(*state.buffer).empty()) return;
  CurrentRecord copy;
  copy.record = state.record;
  copy.buffer = std::move(state.buffer);
  around->left.push_back({state.table, std::move(copy)});
}

void FollowRecordsOfFormAround() {
  FormAround* const around = FindFormBehindRow(nullptr);
  if (!around || around->isItsTurn) return;
  for (SetAsideTable& one : gRecordHost.Current().setAside.back().tables) {
    TableState* state = around->ofRow.Has(one.table) ? nullptr : StateOfTable(one.table);
    const bool isSame = state && state->record >= 0 && state->record == one.record.record;
    if (!isSame || FindFormAround(*state)) continue;
    const bool hasLeft = std::ranges::any_of(around->left, [&](const LeftRecord& left) {
      return left.table == one.table && left.record.record == state->record;
    });
    // What the form has changed and not saved is only in its own buffer, so the row needs a copy
    // of that. Otherwise the record just loaded becomes the copy, by its serial.
    if (hasLeft || one.record.isModified)
      ShowCopyToRow(*around, *state, one.record);
    else if (LoadStubRecordBuffer(GetTable(one.table), *state->buffer))
      around->copies.push_back(state->buffer->serial);
  }
}

RelatedRecordsStay::RelatedRecordsStay(TableDefinition form)
    : fRecords(gRecordHost.Current()), fBefore(fRecords.tablesLeftAlone) {
  MarkRelatedTables(fRecords.tablesLeftAlone, form);
}

RelatedRecordsStay::~RelatedRecordsStay() { fRecords.tablesLeftAlone = fBefore; }

// With 2 levels left, entries of levels 0 and 1 stay and one of level 2 goes; its index would
// point past the end of `setAside`.
void ForgetFormsAround(size_t levels) {
  std::erase_if(*gFormsAround, [=](const FormAround& one) { return one.level >= levels; });
}

}  // namespace zv
