/*
 * Places the areas of forms on paper, runs the methods that belong to them and turns the pages.
 * PrintArea runs an area's event first and then draws it at the current position; BreakPage ends a
 * page with the areas at its bottom and begins the next with the heads. Around methods, the
 * records of other tables are kept in hand and the printed selection is returned to. Position,
 * page and stop are in the shared print progress, and Begin must have set the printable area and
 * the limit before anything is placed.
 */
#include "forms/print/page_printer.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/lists_behind.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/relations.h"
#include "data/records/table_state.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "forms/runtime/list/row_iterator.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/interpreter_errors.h"
#include "net/link/process_status.h"
#include "platform/draw/draw_port.h"
#include "shell/printing/print_job.h"
#include "shell/printing/print_progress.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/graphics/printing/print_session.h"

namespace zv {
namespace {

// Sums are those of what the running method has selected itself, and not an object's before it.
void NoteSelections() {
  std::vector<int32_t>& selections = GetPrintState().selections;
  // One number for each table's state, in the order of the host's tables.
  selections.clear();
  for (const auto& state : gRecordHost.Current().tables)
    selections.push_back(state->otherSelections);
}

// Takes every object but subforms, which are not drawn along with an area.
bool TakesAll(VFormObject& object) { return object.GetKind() != kSubformObject; }

// The rows of subforms, and what relations have led to from there and from the record around them.
TableSet ListRelatedTables(const std::vector<PrintedForm>& forms) {
  TableSet tables;
  for (const PrintedForm& on : forms) {
    tables.Add(on.form->GetTableNumber());
    for (const TableState* state : ListRecordsLedFrom(on.form->GetTableNumber()))
      tables.Add(state->table);
  }
  // Last, as a subform or a relation may have led back to the printed table. Its own record is
  // returned to through returnsTo.
  tables.Remove(forms.front().form->GetTableNumber());
  return tables;
}

// With those that the printed table names, which methods may have looked for themselves.
TableSet ListNamedTables(const std::vector<PrintedForm>& forms) {
  TableSet tables = ListRelatedTables(forms);
  const int16_t printed = forms.front().form->GetTableNumber();
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (table != printed && NamesRecordsOf(GetTable(printed), table)) tables.Add(table);
  return tables;
}

// Relations lead there from the record on the page, and have found nothing.
TableSet ListTablesWithoutRecord(const std::vector<PrintedForm>& forms) {
  TableSet tables;
  for (const PrintedForm& on : forms) MarkRelatedTables(tables, on.form->GetTable());
  // In a loop of its own, because one form may mark the table of another that was already passed.
  for (const PrintedForm& on : forms) tables.Remove(on.form->GetTableNumber());
  for (const auto& state : gRecordHost.Current().tables)
    if (state->isLoaded || gRecordHost.Current().tablesLeftAlone.Has(state->table))
      tables.Remove(state->table);
  return tables;
}

// What names the printed record, or one that it leads to. Other records that a head or a group has
// looked up, such as rates, are for what stands below it.
TableSet ListTablesOfRows(int16_t printed) {
  const std::vector<TableState*> led = ListRecordsLedFrom(printed);
  TableSet rows;
  for (int16_t table = 1; table <= CountTables(); ++table) {
    const auto isNamed = [table](const TableState* one) {
      return NamesRecordsOf(GetTable(table), one->table);
    };
    if (table != printed && SelectedForRecords().Has(table) &&
        (NamesRecordsOf(GetTable(table), printed) || std::ranges::any_of(led, isNamed)))
      rows.Add(table);
  }
  return rows;
}

}  // namespace

void TellPrintError(int16_t error) {
  constexpr int16_t kNotPrinted = 45;
  // Cancelling is the user's own doing, so no error is shown for it.
  if (error != 0 && error != kPMCancel) ShowErrorText(kNotPrinted, error);
}

bool PagePrinter::Begin() {
  fPrintable = ComputePrintableRect(GetJobPrintRecord());
  // Positions count from 0 at the top of the printable area. An area from 20 to 780 with an offset
  // of 10 has a limit of 750. Below 1 nothing could be placed, so the printing stops with an
  // error.
  fLimit =
      static_cast<int16_t>(fPrintable.bottom - fPrintable.top - gDisplaySettings[kPrintOffsetV]);
  if (fLimit < 1) {
    TellPrintError(kPMParamErr);
    GetPrintProgress().isStopped = true;
    return false;
  }
  // A page that is still open is continued, not begun again.
  const bool isBegun = GetPrintProgress().isPageOpen || PrintPageBegin();
  if (isBegun) SetPort(PrintSessionGetGraphicsContext());  // other windows were drawn meanwhile
  CheckSession();
  return isBegun;
}

bool PagePrinter::IsStopped() const { return GetPrintProgress().isStopped; }

int16_t PagePrinter::Position() const { return GetPrintProgress().position; }

void PagePrinter::MoveTo(int32_t position) {
  // Clamped before it is narrowed to 16 bits, so an area that reaches beyond the page leaves the
  // position at the limit and doesn't wrap round.
  GetPrintProgress().position = static_cast<int16_t>(std::clamp<int32_t>(position, 0, fLimit));
}

int16_t PagePrinter::Room() const {
  // For the innermost form: a limit of 750, a position of 600 and a reserve of 50 leave 100. It is
  // negative once the position has entered the reserve.
  return static_cast<int16_t>(fLimit - Position() - forms.back().reserve);
}

int16_t PagePrinter::LargestRoom() const {
  // The room right behind the head of a new page: what is higher than this fits on no page in one
  // piece.
  return static_cast<int16_t>(fLimit - forms.back().headerHeight - forms.back().reserve);
}

void PagePrinter::PrintBesideRecord(const std::function<void()>& areas) const {
  PrintBeside(ListRelatedTables(forms), areas);
}

void PagePrinter::PrintBeside(const TableSet& records, const std::function<void()>& areas) const {
  // Without methods nothing can change the records, so there is nothing to keep.
  if (std::ranges::none_of(forms, [](const PrintedForm& on) { return MayRunMethods(*on.form); }))
    return areas();
  KeepInHandDuring(records, ListTablesWithoutRecord(forms), [&] {
    std::optional<RowsOfOpenRecord> rows;
    if (keepsRows) rows.emplace(ListTablesOfRows(forms.front().form->GetTableNumber()));
    areas();
  });
}

void PagePrinter::PrintListBesideRecord(const std::function<void()>& list) const {
  const TableSet named = ListNamedTables(forms);
  TableSet missing = ListTablesWithoutRecord(forms);
  // Named tables that have no record now must have none behind the list either, whatever its
  // methods load there.
  for (const auto& state : gRecordHost.Current().tables)
    if (named.Has(state->table) && !state->isLoaded) missing.Add(state->table);
  KeepInHandDuring(named, missing, list);
}

void PagePrinter::KeepInHandDuring(const TableSet& records, const TableSet& missing,
                                   const std::function<void()>& others) const {
  // Goes out of scope last, when the tables that had no record have been unloaded.
  const EnteredRecords kept(records);
  for (const auto& state : gRecordHost.Current().tables)
    if (records.Has(state->table)) KeepEnteredRecord(*state);
  others();
  for (const auto& state : gRecordHost.Current().tables)
    if (missing.Has(state->table)) UnloadCurrentRecord(state->table);
}

void PagePrinter::PrintArea(const PrintedForm& on, int32_t event, const BandOf& bandOf) {
  if (IsStopped() || !RunEvent(*on.form, event, bandOf(on.form->markers))) return;
  // Asked for again behind the event, so that markers which its methods have moved count for the
  // drawing and for the new position.
  const PrintBand band = bandOf(on.form->markers);
  DrawBand(on, band, TakesAll);
  MoveTo(Position() + band.Height());
  PrintIdleStep();
}

bool PagePrinter::RunEvent(VPrintingFormContext& form, int32_t event, PrintBand band) {
  // An area without height runs no methods, but the printing goes on.
  return band.Height() == 0 || RunMethods([&] {
           KeepRecordsDuring([&](const std::function<void()>& comeBack) {
             // The edges themselves are left out: an area from 100 to 140 takes objects from 101
             // to 139. The callback lets the records come back between the objects' methods, and
             // once more before the form's own method.
             form.ExecuteObjectsInBand(event, band.top + 1, band.bottom - 1, comeBack);
             comeBack();
             if (!FormEventStopped() && FormHasEventEnabled(form.GetForm(), event))
               form.ExecuteFormMethod(event);
           });
         });
}

// Those of a row may look for others of the table around it, and a page's head for those of rows.
void PagePrinter::KeepRecordsDuring(const Methods& methods) const {
  // The record and the number are noted when the entry is made. The record is never updated, so
  // each return leads to the one that was in hand at the start.
  struct Place {
    const PrintedForm& on;
    const TableState& state;
    int32_t record = state.record, selections = state.otherSelections;
  };
  std::vector<Place> places;
  for (const PrintedForm& on : forms)
    if (on.returnsTo) places.push_back({on, *StateOfTable(on.form->GetTableNumber())});
  const auto comeBack = [&places] {
    for (Place& one : places) {
      // An unchanged number means that nothing was selected, which spares loading the record
      // again.
      if (one.state.otherSelections == one.selections) continue;
      one.on.returnsTo(one.record);
      // Read anew, since returning may change the number itself; else the next call would return
      // once more for nothing.
      one.selections = one.state.otherSelections;
    }
    NoteSelections();
  };
  NoteSelections();
  methods(comeBack);
  // For what was selected since the last time that the methods came back themselves.
  comeBack();
}

bool PagePrinter::RunMethods(const std::function<void()>& run) {
  if (PendingRuntimeError() != 0) {  // of what is to be printed; they wouldn't run
    StopPrinting();
    return false;
  }
  // Methods may draw elsewhere, and the areas that follow need the page's port.
  const StPort page;
  const PrintProgress before = GetPrintProgress();
  {
    const StQuietErrors quiet(fIsErrorTold, QuietLineError::kIsShown);
    run();
  }
  gDebugger.CloseTraceWindow();
  // The exchange clears the flag, so a later event doesn't begin as stopped.
  if (std::exchange(FormEventStopped(), false) || HasAborted()) StopPrinting();
  // On the same page, what methods did to the position is undone, so the area is drawn where it
  // was due. If they have begun another page, its position holds.
  if (GetPrintProgress().page == before.page) GetPrintProgress().position = before.position;
  return !IsStopped();
}

// By the user's answer to an error, or by an error that he wasn't asked about. What a command has
// told him in an alert has ended one method alone, and the next ones run again; but he is not told
// for each record, as an alert leaves him no way to end the printing.
bool PagePrinter::HasAborted() {
  const int32_t before = std::exchange(fShownErrors, CountShownErrors());
  const int16_t error = PendingRuntimeError();
  const TaskUser* user = CurrentTaskUser();
  const bool isAsked = user && user->isInteractive && !user->evaluatesQuietly;
  // The error stays pending here, so a later RunMethods stops at its first test.
  if (error != 0 && (!isAsked || EndsAllMethods(error) || fShownErrors != before)) return true;
  // From here on StQuietErrors knows that the user has been told, and the cleared error lets the
  // next methods run.
  fIsErrorTold |= error != 0;
  PendingRuntimeError() = 0;
  return false;
}

// With a printable top of 20, a position of 300 and a band from 100 to 140, the top is 320 and the
// offset 220, so an object at 110 lands at 330. The place ends at the edges of the printable area.
void PagePrinter::DrawBand(const PrintedForm& on, PrintBand band, const Takes& takes) {
  const int top = fPrintable.top + Position(), left = fPrintable.left + on.left;
  const Rect place{ClampToWord(top), ClampToWord(left),
                   ClampToWord(std::min<int>(top + band.Height(), fPrintable.bottom)),
                   ClampToWord(std::min<int>(fPrintable.left + on.right, fPrintable.right))};
  on.form->SetPrintOffset(left, top - band.top);
  on.form->DrawObjects(place, takes);
  CheckSession();
}

// The first error ends the printing.
void PagePrinter::CheckSession() {
  const int16_t error = PrintSessionError();
  // Once the printing is stopped, the exchange keeps further errors from being told.
  if (error != 0 && !std::exchange(GetPrintProgress().isStopped, true)) TellPrintError(error);
}

bool PagePrinter::NextPage() {
  if (IsStopped()) return false;
  if (IsLastPrintedPage()) {
    GetPrintProgress().isStopped = true;
    return false;
  }
  PrintPageEnd();
  CheckSession();
  // A page is begun only if the last one ended without an error. The session is checked behind
  // both steps, as each may fail.
  if (!IsStopped() && !PrintPageBegin()) GetPrintProgress().isStopped = true;
  CheckSession();
  return !IsStopped();
}

void PagePrinter::BreakPage() {
  PrintBeside(ListNamedTables(forms), [this] { PrintEndAndHeads(); });
}

void PagePrinter::PrintEndAndHeads() {
  PrintTotals& current = GetPrintState().totals;
  // A page may end in the middle of a record. Its bottom and the next head show the sums noted
  // before that record, if there are any, and the running ones are put back at the end.
  PrintTotals withRecord = current;
  if (totals) current = *totals;
  // Nested forms end first, from the innermost outwards; the heads follow in the opposite order.
  for (const PrintedForm& on : std::views::reverse(forms)) {
    const bool isNested = &on != &forms.front();
    // With breaks the main form has no area here, and LoadForm has reserved no room for one.
    if (isNested || !current.UsesBreaks())
      PrintArea(on, kEventPrintBreak, [](const PrintMarkers& m) { return m.BreakArea(1); });
  }
  PrintFooter();
  if (NextPage())
    for (const PrintedForm& on : forms)
      on.form->GiveLooksToAll([&] {
        PrintArea(on, kEventHeader, [](const PrintMarkers& m) { return m.PageHeader(); });
      });
  current = std::move(withRecord);
}

void PagePrinter::PrintFooter() {
  const PrintedForm& main = forms.front();
  const int16_t height = main.form->markers.Footer().Height();
  if (height == 0) return;
  // At the bottom, wherever the records have ended: with a limit of 750 a foot of 30 begins at
  // 720.
  MoveTo(fLimit - height);
  PrintArea(main, kEventPrintFooter, [](const PrintMarkers& m) { return m.Footer(); });
}

}  // namespace zv
