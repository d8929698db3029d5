/*
 * Lets methods move through, select, sort, create, delete and edit the subrecords that a record
 * owns in a subtable field. ArgSubtable turns the first argument into a place and its Subrecords,
 * and each command checks that before going on. The Subrecords hold all subrecords, a selection of
 * pointers to them and the current one. Formulas and forms can run code that loads another record
 * or deletes subrecords, so whatever follows them looks the state up again before using it. Change
 * counts in the settings of the place are raised when the list or the current subrecord changes.
 */
#include "lang/commands/subrecord_commands.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/related_records.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/runtime/entry/entry_loop.h"
#include "lang/commands/formula_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/expression.h"
#include "lang/values/value_ops.h"
#include "net/link/process_status.h"
#include "resources/lang/subrecord_commands.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/text_compare.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int16_t kNoSubtableError = 6, kOtherTableError = 22;

// --- Moving ---

using Selection = std::vector<RecordBuffer*>;

// Having no current subrecord is the one mark for both ends, so this also serves the command that
// asks for the position before the first. A missing subtable answers true, which ends a loop that
// waits for it.
void EndOfSubselection(CommandParams& params) {
  const SubtableArgument subtable = ArgSubtable(params);
  SetResultBoolean(params, !subtable || !subtable.subrecords->current);
}

// `kChoose` only picks a pointer; null leaves the subtable without a current subrecord.
template <RecordBuffer* (*kChoose)(const Selection&, RecordBuffer* current)>
void MoveTo(CommandParams& params) {
  if (const SubtableArgument subtable = ArgSubtable(params))
    SetCurrentSubrecord(subtable.place,
                        kChoose(subtable.subrecords->selection, subtable.subrecords->current));
}

RecordBuffer* First(const Selection& selection, RecordBuffer*) {
  return selection.empty() ? nullptr : selection.front();
}
RecordBuffer* Last(const Selection& selection, RecordBuffer*) {
  return selection.empty() ? nullptr : selection.back();
}
// With A, B and C selected, B leads to C, and C to null. A null or unselected current one isn't
// found and gives null as well.
RecordBuffer* Next(const Selection& selection, RecordBuffer* current) {
  const auto found = std::ranges::find(selection, current);
  return found == selection.end() || found + 1 == selection.end() ? nullptr : found[1];
}
RecordBuffer* Previous(const Selection& selection, RecordBuffer* current) {
  // These tests make the [-1] below valid: the list isn't empty and the match isn't its first
  // element, so there is an element before whatever find returns.
  if (!current || selection.empty() || selection.front() == current) return nullptr;
  return std::ranges::find(selection, current)[-1];  // the last one, when it isn't selected
}

// --- Choosing and ordering ---

void Select(const SubtableArgument& subtable, Selection selection) {
  subtable.subrecords->selection = std::move(selection);
  ++subtable.place.Settings().listChangeCount;
  SetCurrentSubrecord(subtable.place, First(subtable.subrecords->selection, nullptr));
}

// The pointers are borrowed: `all` owns the subrecords, so a deletion there leaves a pointer in
// this list without a target.
Selection AllOf(const Subrecords& subrecords) {
  Selection all;
  for (const auto& subrecord : subrecords.all) all.push_back(subrecord.get());
  return all;
}

void AllSubrecords(CommandParams& params) {
  if (const SubtableArgument subtable = ArgSubtable(params))
    Select(subtable, AllOf(*subtable.subrecords));
}

// Runs a formula with each of them as the current one. It may delete them, or load another record:
// the walk leaves out what is gone, and ends with the record. False: it ended so, or with an error.
template <class Visit>
bool ForEach(const CommandParams& params, const SubtableArgument& subtable, const Selection& walked,
             Visit visit) {
  const std::vector<TokenRecord> tokens = FormulaReader(params, 2).Next();
  // `stream` is declared before `formula`, so it is released only after the formula that was built
  // on it.
  const OwnedHandle stream = tokens.empty() ? nullptr : StreamOfTokens(tokens);
  if (!stream) return false;
  const Formula formula(stream.get());
  const TableDefinition owner = subtable.place.owner->definition;
  const RecordBuffer* const record = GetCurrentRecordBuffer(owner);
  // The serial is kept besides the address, because the same buffer can later hold another record.
  const uint32_t serial = record->serial;
  for (RecordBuffer* subrecord : walked) {
    // Looked up afresh for each subrecord, as the formula run before may have replaced them.
    const Subrecords* subrecords = GetSubrecordsAt(subtable.place);
    const RecordBuffer* now = GetCurrentRecordBuffer(owner);
    if (!subrecords || now != record || now->serial != serial) return false;
    // Only addresses are compared, so a pointer to a deleted subrecord is never followed.
    const bool exists = std::ranges::any_of(
        subrecords->all, [&](const auto& one) { return one.get() == subrecord; });
    if (!exists) continue;
    SetCurrentSubrecord(subtable.place, subrecord);
    visit(subrecord, formula);
    if (PendingRuntimeError() != 0) return false;
  }
  // The loop checks before each visit, so what the last one did has to be checked here.
  return GetSubrecordsAt(subtable.place) == subtable.subrecords;
}

void ApplyToSubrecords(CommandParams& params) {
  const SubtableArgument subtable = ArgSubtable(params);
  if (!subtable) return;
  // A copy, since the formula may change the selection during the walk.
  const Selection walked = subtable.subrecords->selection;
  // After a whole walk the first subrecord is current again. After a broken one the current one
  // stays as it is, as `subtable` may no longer describe the loaded record.
  if (ForEach(params, subtable, walked, [&](RecordBuffer*, const Formula& formula) {
        formula.Execute(*params.statementContext);
      }))
    SetCurrentSubrecord(subtable.place, First(subtable.subrecords->selection, nullptr));
}

void QuerySubrecords(CommandParams& params) {
  const SubtableArgument subtable = ArgSubtable(params);
  if (!subtable) return;
  Selection found;
  const auto take = [&](RecordBuffer* subrecord, const Formula& formula) {
    const OwnedValue result = formula.Evaluate(*params.statementContext);
    // Only a true boolean selects; a formula that yields a number or a text finds nothing.
    if (result.type == kZvBoolean && result.boolean) found.push_back(subrecord);
  };
  // Searches all subrecords and not just those selected, so a query can widen the selection again.
  const bool isWhole = ForEach(params, subtable, AllOf(*subtable.subrecords), take);
  // When the subrecords are no longer the same, the ones in `subtable` may be gone, so nothing of
  // them is touched.
  if (GetSubrecordsAt(subtable.place) != subtable.subrecords) return;
  if (!isWhole) found.clear();  // whoever goes on must not work on those from before
  // A formula may have deleted a subrecord that matched earlier. Such pointers must go before they
  // get into the selection.
  std::erase_if(found, [&](const RecordBuffer* subrecord) {
    return std::ranges::none_of(subtable.subrecords->all,
                                [&](const auto& one) { return one.get() == subrecord; });
  });
  Select(subtable, std::move(found));
}

struct Criterion {
  int16_t field = 0;
  bool isDescending = false;
};

std::vector<Criterion> ReadCriteria(const CommandParams& params, TableDefinition definition) {
  std::vector<Criterion> criteria;
  for (int n = 2; n <= params.Count(); ++n) {
    const CommandArgument& argument = params.args[static_cast<size_t>(n) - 1];
    // The marks for the direction are arguments too and are passed over here; each is read
    // together with the field before it.
    if (argument.kind != CommandArgument::kField) continue;
    const FieldPlace place = ResolveFieldToken(argument.field, StatementTable(params));
    if (place.definition == definition)
      criteria.push_back({place.field, HasMark(params, n + 1, kLessThan)});
    else
      RaiseError(params, kOtherTableError);
  }
  return criteria;
}

// Returns -1, 0 or 1, as 3 against 5 gives -1. Only the type of `a` is looked at, so both values
// must come from the same field. Types without an order count as equal, which leaves the decision
// to the next criterion.
int OrderOfValues(const TypedValue& a, const TypedValue& b) {
  const auto order = [](const auto& first, const auto& second) {
    return first < second ? -1 : second < first;
  };
  switch (a.type) {
    case kZvAlpha: {
      const TextOrder texts = CompareTextBytes(PView(a.alpha), PView(b.alpha), false);
      return texts == kTextsEqual ? 0 : texts == kFirstTextAfter ? 1 : -1;
    }
    case kZvReal: return order(a.real, b.real);
    case kZvDate: return order(DateKey(a.date), DateKey(b.date));
    case kZvBoolean: return order(a.boolean, b.boolean);
    case kZvInteger: return order(a.integer, b.integer);
    case kZvLongint:
    case kZvTime: return order(a.longint, b.longint);
    case kZvInteger64: return order(a.integer64, b.integer64);
    default: return 0;
  }
}

void OrderSubrecords(CommandParams& params) {
  const SubtableArgument subtable = ArgSubtable(params);
  if (!subtable) return;
  const TableDefinition definition =
      subtable.place.owner->definition.Subtable(subtable.place.field);
  const std::vector<Criterion> criteria = ReadCriteria(params, definition);
  // Without a usable criterion neither the selection nor the current subrecord changes.
  if (criteria.empty()) return;
  Selection sorted = subtable.subrecords->selection;
  // Equal ones keep their order, or turn it round with the last criterion.
  if (criteria.back().isDescending) std::ranges::reverse(sorted);
  // The sort must be stable for the reversal above to last. If A and B are equal and the last
  // criterion is descending, they are turned to B, A and stay so.
  std::ranges::stable_sort(sorted, [&](RecordBuffer* a, RecordBuffer* b) {
    for (const Criterion& criterion : criteria) {
      TypedValue first, second;
      GetRecordFieldValue(definition, a, criterion.field, first);
      GetRecordFieldValue(definition, b, criterion.field, second);
      // The first criterion that tells two subrecords apart decides; later ones are read only on a
      // tie. Equal ones must give false both ways, as the sort needs a strict order.
      if (const int order = OrderOfValues(first, second))
        return criterion.isDescending ? order > 0 : order < 0;
    }
    return false;
  });
  Select(subtable, std::move(sorted));
}

// --- Making and deleting ---

void CreateSubrecord(CommandParams& params) {
  const SubtableArgument subtable = ArgSubtable(params);
  if (!subtable) return;
  const TableDefinition owner = subtable.place.owner->definition;
  RecordBuffer* record = GetCurrentRecordBuffer(owner);
  RecordBuffer* made = AppendSubrecord(owner, *record, subtable.place.field,
                                       NewRecordBuffer(owner.Subtable(subtable.place.field)));
  ++subtable.place.Settings().listChangeCount;
  SetCurrentSubrecord(subtable.place, made);
}

void DeleteCurrentSubrecord(CommandParams& params) {
  const SubtableArgument subtable = ArgSubtable(params);
  // Without a current subrecord there is nothing to delete, and the counts stay as they are.
  if (!subtable || !subtable.subrecords->current) return;
  const TableDefinition owner = subtable.place.owner->definition;
  DeleteSubrecord(owner, *GetCurrentRecordBuffer(owner), subtable.place.field, false);
  ++subtable.place.Settings().listChangeCount;
  ++subtable.place.Settings().currentChangeCount;
}

// --- In a form ---

// False: the subtable has no such form, or the user may not see it, which he has been told.
bool UseSubtableForm(const SubtablePlace& place, PView name) {
  TableFormSettings* settings = place.Settings().subtable.get();
  // 0 covers both a subtable without form settings and a name that isn't found.
  const int16_t form = settings ? FindTableFormByName(settings->definition, name) : int16_t{0};
  if (form == 0) return false;
  if (!UserBelongsToGroup(settings->definition.Form(form).accessGroup)) {
    ShowNoAccessAlert();
    return false;
  }
  // Entry takes its form from these settings, so the form stays the input form of the subtable
  // after the command.
  SetFormReferenceFromList(settings->inputForm, form);
  return true;
}

// `isNew`: it goes again when the user cancels; else it is then as it was before, unless he has
// deleted it.
void EnterSubrecord(const CommandParams& params, bool isNew) {
  // Set first, so that each early return below leaves OK at false.
  SetOK(false);
  if (CurrentTaskUser()->isWeb) return;
  const SubtableArgument subtable = ArgSubtable(params);
  // The name of the form is cut to the 80 characters that form names are looked up with.
  if (!subtable || !UseSubtableForm(subtable.place, ArgText(params, 2).substr(0, 80))) return;
  const SubtablePlace& place = subtable.place;
  const TableDefinition owner = place.owner->definition;
  const TableDefinition definition = owner.Subtable(place.field);
  // The new subrecord is appended and made current before the form opens, as the form works on the
  // current one.
  if (isNew) {
    RecordBuffer& record = *GetCurrentRecordBuffer(owner);
    ++place.Settings().listChangeCount;
    SetCurrentSubrecord(place,
                        AppendSubrecord(owner, record, place.field, NewRecordBuffer(definition)));
  }
  const RecordBuffer* entered = subtable.subrecords->current;
  if (!entered) return;
  // The subrecord is recognised afterwards by its origin and not by its address, since methods of
  // the form may have replaced the buffer.
  const uint32_t origin = OriginOf(*entered);
  // The copy has to be made before the form can change any value. A new subrecord needs none, as
  // cancelling removes it.
  std::unique_ptr<RecordBuffer> before = isNew ? nullptr : CopyRecordBuffer(definition, *entered);
  bool isDeletion = false;
  // Scroll bars are shown unless a third argument is present, whatever its value. `isDeletion` is
  // filled in during the entry, through the pointer.
  const bool isAccepted = RunRecordEntry(
      definition,
      {.isSubrecord = true, .showScrollBars = !HasArg(params, 3), .isDeletion = &isDeletion});
  SetOK(isAccepted);

  // Methods of the form may have loaded another record, or deleted this one.
  const Subrecords* subrecords = GetSubrecordsAt(place);
  if (!subrecords || !subrecords->current || OriginOf(*subrecords->current) != origin) return;
  RecordBuffer& record = *GetCurrentRecordBuffer(owner);
  // A cancelled new subrecord is deleted, and so is an old one that the user chose to delete. An
  // old one that was merely cancelled gets its copy back. An accepted one stays as it was entered.
  if (isNew ? !isAccepted : isDeletion)
    DeleteSubrecord(owner, record, place.field, false);
  else if (!isAccepted)
    ReplaceSubrecord(owner, record, place.field, std::move(before));
  // The owning record counts as changed only if something remains different: after a cancel,
  // whether of a new or of an old subrecord, its content is back where it was.
  if (isAccepted || (isDeletion && !isNew)) BeginRecordChange(owner);
  ++place.Settings().listChangeCount;
  ++place.Settings().currentChangeCount;
}

void AddInForm(CommandParams& params) { EnterSubrecord(params, true); }
void ModifyInForm(CommandParams& params) { EnterSubrecord(params, false); }

}  // namespace

// `n` counts from 1. An argument that is no field gives an empty result without an error here; a
// field that isn't a subtable raises one. If no owner is found, the place comes with null
// subrecords, so callers must test the result before using it.
SubtableArgument ArgSubtable(const CommandParams& params, int n) {
  const FieldPlace field =
      ResolveFieldToken(params.args[static_cast<size_t>(n) - 1].field, StatementTable(params));
  if (!field) return {};
  if (!field.definition.Field(field.field).IsSubtable()) {
    RaiseError(params, kNoSubtableError);
    return {};
  }
  // The field leads to the definition of the subtable, and that to the place with its owner, which
  // the other commands need to reach the record.
  const SubtablePlace place = FindFieldInSubtables(field.definition.Subtable(field.field));
  return {place, place.owner ? GetSubrecordsAt(place) : nullptr};
}

void InstallSubrecordCommands() {
  RegisterCommand(kEndOfSubselectionCommand, EndOfSubselection);
  RegisterCommand(kBeforeSubselectionCommand, EndOfSubselection);
  RegisterCommand(kFirstSubrecordCommand, MoveTo<First>);
  RegisterCommand(kNextSubrecordCommand, MoveTo<Next>);
  RegisterCommand(kPreviousSubrecordCommand, MoveTo<Previous>);
  RegisterCommand(kLastSubrecordCommand, MoveTo<Last>);
  RegisterCommand(kAllSubrecordsCommand, AllSubrecords);
  RegisterCommand(kCreateSubrecordCommand, CreateSubrecord);
  RegisterCommand(kDeleteSubrecordCommand, DeleteCurrentSubrecord);
  RegisterCommand(kAddSubrecordCommand, AddInForm);
  RegisterCommand(kModifySubrecordCommand, ModifyInForm);
  RegisterCommand(kApplyToSubrecordsCommand, ApplyToSubrecords);
  RegisterCommand(kQuerySubrecordsCommand, QuerySubrecords);
  RegisterCommand(kOrderSubrecordsCommand, OrderSubrecords);
}

}  // namespace zv
