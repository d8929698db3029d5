// One event through the methods of an entry.
#include <algorithm>
#include <list>
#include <optional>
#include <tuple>

#include "data/records/entered_record.h"
#include "data/records/lost_locks.h"
#include "data/records/named_sets.h"
#include "data/records/row_records.h"
#include "data/records/run_locks.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/records/transaction.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/run/method_call.h"
#include "net/link/language_host.h"
#include "shell/printing/print_job.h"
#include "shell/progress.h"

namespace zv {
namespace {

bool FormTakes(const VFormContext* form, int32_t event) {
  return form && FormHasEventEnabled(form->GetForm(), event);
}

bool IsTaken(saisierec& entry, int32_t event, const EventTakers& takers) {
  if (entry.IsQueryByForm()) return false;
  return takers.method != 0 || FormTakes(&entry, event) || FormTakes(takers.subContext, event) ||
         (takers.object && takers.object->IsEventEnabled(event));
}

void RunProjectMethodFor(VFormContext& form, int16_t method, int32_t event,
                         MethodParameters* parameters = nullptr) {
  RunProjectMethod(method, {.records = form.GetTableContext(),
                            .table = form.GetTableNumber(),
                            .form = &form,
                            .formEvent = static_cast<uint8_t>(event),
                            .parameters = SlotsOf(parameters)});
}

void RunMethodsOfSubforms(VFormContext& form, int32_t event) {
  for (FormObjectRecord& record : form.CurrentChain()) {
    if (EntryList* list = ListOfSubform(ObjectOf(&record)))
      list->Context().ExecuteFormMethod(event);
  }
}

void RunMethodsOfForm(saisierec& entry, VFormContext* form, int32_t event) {
  if (!FormTakes(form, event)) return;
  const int32_t effective = FormEventEnabled(*form->GetForm(), event).effective;
  if (!entry.IsListForm()) form->ExecuteTableMethod(effective);
  if (effective == kEventCommit) RunMethodsOfSubforms(*form, effective);
  form->ExecuteFormMethod(effective);
}

// No form is loaded anew meanwhile, so that the takers stay.
int32_t RunMethods(saisierec& entry, int32_t event, const EventTakers& takers) {
  VFormContext& innermost = takers.subContext ? *takers.subContext : entry;
  const FormEventScope outer(entry), inner(innermost);
  // Those of a list, and what tells of its rows, find what the row leads to.
  const bool isOfRow = &innermost != &entry || ListOfSubform(takers.object);
  std::optional<FormsOwnInHand> formsOwn;
  const auto begin = [&] {
    const VFormContext& form = entry;
    formsOwn.emplace(&form, entry.tableNumber, entry.MayModify());
  };
  if (!isOfRow) begin();
  const uint32_t changes = CountRecordChanges();
  if (takers.method != 0) RunProjectMethodFor(innermost, takers.method, event);
  const int32_t answer = takers.object ? takers.object->RunObjectMethod(event) : 0;
  if (&innermost != &entry) RunMethodsOfForm(entry, &innermost, event);
  if (isOfRow && FormTakes(&entry, event)) begin();
  RunMethodsOfForm(entry, &entry, event);
  // Its rows show what was stored before.
  if (event == kEventClick && entry.IsListForm() && HaveRecordsChanged(entry.tableNumber, changes))
    FormFrameInvalRect(entry, entry.GetVisibleRect(false));
  return answer;
}

// What methods change in related records is stored with the form's own one.
void TakeRelatedRecords(saisierec& entry, int32_t event, const EventTakers& takers) {
  constexpr int32_t kChanging[] = {kEventClick, kEventDoubleClick, kEventDrop, kEventMenu,
                                   kEventDataChange};
  const VFormContext& form = takers.subContext ? *takers.subContext : entry;
  const TableState* own = StateOfTable(form.GetTableNumber());
  // A method that waits for this one may have read their values.
  const bool isWithin = entry.CountRunningEvents() > 1;
  const bool isEntered = own && own->isLoaded && !own->withoutLock;
  if (isEntered && !isWithin && entry.purpose != EntryPurpose::kDialog &&
      std::ranges::count(kChanging, event) != 0)
    LookAgainAtHeldRecords(own->table);
}

// Where several rows can be highlighted, none is loaded for a button or a menu. "Delete record"
// would take the one whose turn it is, or that a method has left in hand, though the user has
// highlighted others.
void LeaveToHighlighted(EntryList* list, std::list<NoRecordInTurn>& none) {
  VDBTableContext* rows = list ? list->Context().GetTableContext() : nullptr;
  if (!rows || rows->AreSubrecords() || list->IsHighlightEmpty()) return;
  const TableState& state = *StateOfTable(rows->OwnerTable());
  const bool isInHand = rows->GetRecordBuffer() != nullptr;
  if (isInHand && (state.record < 0 || state.isModified || IsEnteredRecord(state) ||
                   PlaceOfEnteredRow(*list) != kNoRow))
    return;
  const int32_t place = isInHand ? FindSelectedRecord(state.record, state.table) : state.position;
  if ((isInHand || HasRecordInTurn(state)) && !list->IsRowHighlighted(place))
    none.emplace_back(state);
}

// Buttons and menus do, also items that methods have added, of which the form hears. So does what the
// user types, chooses or drops beside the rows of a list; in a row it belongs to that.
bool WorksOnHighlighted(saisierec& entry, int32_t event, const EventTakers& takers) {
  constexpr int32_t kBesideRows[] = {kEventDoubleClick, kEventDrop, kEventDataChange,
                                     kEventLongClick, kEventArrowClick};
  if (takers.method != 0 || event == kEventMenu) return true;
  if (!takers.object) return false;
  if (event == kEventClick) return true;
  return entry.IsListForm() && !takers.object->IsInRowBand(false) &&
         std::ranges::count(kBesideRows, event) != 0;
}

int32_t RunEvent(saisierec& entry, int32_t event, const EventTakers& takers) {
  const WholePortClip port(entry);
  const FontSaver font;
  PublishUserSet(entry);
  entry.entryRejected = false;
  entry.gotoFieldTable = entry.gotoField = 0;

  const EntryNesting nesting(entry);
  const bool isWithinPrinting = HoldsPrintJob();  // a message there may have sent the event
  const PrintingOfMethod printing(true);
  TakeRelatedRecords(entry, event, takers);
  std::optional<ReleasedRecords> released;
  std::list<NoRecordInTurn> none;
  if (WorksOnHighlighted(entry, event, takers)) {
    released.emplace();
    if (EntryList* list = entry.focus.GetHighlightList()) list->LoadHighlighted();
    LeaveToHighlighted(ListOfForm(entry), none);
    for (FormObjectRecord& record : entry.CurrentChain())
      LeaveToHighlighted(ListOfSubform(ObjectOf(&record)), none);
  }
  int32_t answer = 0;
  entry.record.KeepDuring([&] { answer = RunMethods(entry, event, takers); });
  released.reset();
  if (entry.CountRunningEvents() == 1) {
    if (!isWithinPrinting) FinishPrintJob();
    entry.window.CloseWindowsOfMethods();
  }
  return answer;
}

// Entries as long as their text differs; what can be pressed has been, when it has an event.
bool HasBeenChanged(VFormObject* object) {
  const ActiveObjectRecord* active = object ? AsActiveRecord(&object->GetRecord()) : nullptr;
  return active && (active->displayType != kEntryDisplay || active->isModified);
}

void TellDialog(saisierec& entry, PView name, int32_t event, VFormObject* object) {
  const WholePortClip port(entry);
  const EntryNesting nesting(entry);
  entry.dialogCallback(name, event, HasBeenChanged(object));
}

}  // namespace

void RedrawAfterEvent(saisierec& entry) {
  if (!entry.window.IsOpen() || entry.child) return;
  if (entry.window.IsDetached()) {
    entry.window.Attach();
  } else if (entry.CountRunningEvents() == 0) {
    RecordEntryAfterExecute(entry, false);
  }
  entry.window.DrawNow();
}

int32_t RecordEntryExecuteEvent(saisierec& entry, int32_t event, const EventTakers& takers) {
  const ObjectGuard object(takers.object);
  const PStr<31> name = object ? object->GetRecord().name : PStr<31>();
  int32_t answer = 0;
  if (IsTaken(entry, event, takers)) {
    answer = RunEvent(entry, event, takers);
    if (takers.redraw) RedrawAfterEvent(entry);
  }
  if (entry.dialogCallback) TellDialog(entry, name, event, object.get());
  return answer;
}

void RunProjectMethodIn(WindowRef window, int16_t method, MethodParameters& parameters) {
  const OpenRecords open;
  BeginMethodProgress(gLanguageHost.MethodName(method));
  if (saisierec* entry = EntryOfWindow(window))
    RunProjectMethodFor(*entry, method, 0, &parameters);
  else
    RunProjectMethod(method, {.parameters = parameters.slots});
  EndMethodProgress();
}

void RecordEntryAfterExecute(saisierec& entry, bool isOutermost) {
  entry.record.FollowMethods();
  if (isOutermost) entry.window.CloseWindowsOfMethods();
  entry.FocusChanged();
  entry.window.FitWindow(ResizeEvent::kAfterEvent);
}

void PublishUserSet(saisierec& entry) {
  EntryList* list = ListOfForm(entry);
  if (const VUserSet* set = list ? list->GetHighlightSet() : nullptr)
    std::ignore = SendSetToServer(*set, "UserSet");
}

}  // namespace zv
