/*
 * Prints the records of a table through its output form as one print job. PrintFormRecords checks
 * access, ends a job that is still open and runs a FormPrinter, which loads the form, settles the
 * print settings and lays out heads, groups, details and feet. The printer walks the selection,
 * while the PagePrinter that it owns places areas and turns pages, and calls back through
 * returnsTo when methods have selected other records. Both share the process's print state and
 * progress, and once the progress says stopped, the loops over records and groups end at their
 * next test.
 */
#include "forms/print/form_printer.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "data/records/client_sort.h"
#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/form_settings.h"
#include "data/records/kept_records.h"
#include "data/records/lists_behind.h"
#include "data/records/record_errors.h"
#include "data/records/records_ahead.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/records/selection_order.h"
#include "data/records/sorted_meanwhile.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/print/detail_printer.h"
#include "forms/print/printed_groups.h"
#include "forms/print/windows_aside.h"
#include "forms/runtime/list/row_iterator.h"
#include "forms/runtime/userenv/user_list.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/run/expression.h"
#include "net/link/process_status.h"
#include "resources/app/main_window.h"
#include "shell/app_window.h"
#include "shell/printing/print_job.h"
#include "shell/printing/print_progress.h"
#include "shell/session.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// One field with a relation or a subtable is enough. Fields are numbered from 1, hence the
// inclusive end of the loop.
bool MayHaveRelatedRecords(TableDefinition table) {
  for (int16_t i = 1; i <= table.FieldCount(); ++i)
    if (table.Field(i).HasRelation() || table.Field(i).IsSubtable()) return true;
  return false;
}

// Its methods may look for others, say, to count them. Behind each of them, and behind the last
// page, the selection and the record that is printed are there again as they were. Only the head of
// the first page may select what is printed. Behind a selection no record is in hand; a record that
// is printed alone stays, with what hasn't been stored yet.
// What they find in other tables is for the place that they belong to: a record's own ones are back
// behind a head, a foot or a group, and an open form's behind the printing.
class FormPrinter {
 public:
  FormPrinter(TableState& state, const PrintRequest& request)
      : fState(state), fRequest(request), fTable(GetTable(state.table)) {}
  // Gives the criteria back to the table whichever way Run has ended, in place of what methods
  // have put there meanwhile.
  ~FormPrinter() {
    fState.sortCriteria = std::move(fCriteria);
    fState.sortCriteriaUsed = fCriteriaUsed;
  }
  // The callback in fPages.forms holds this, so a copy would load its records through the first
  // printer.
  FormPrinter(const FormPrinter&) = delete;
  FormPrinter& operator=(const FormPrinter&) = delete;

  void Run();

 private:
  bool LoadForm();
  void ProposeScale(PrintRecord& record);
  bool ChooseSettings();
  void PrintDocument();
  void SetWindowsAside();
  void HoldSelection();
  void HoldRecord();
  void PrintSelection();
  void PrintOneRecord(int firstLevel);  // the groups that begin with it
  void PrintEnd();

  void LoadSelected(int32_t position);
  void Load(std::optional<int32_t> record);
  OwnedValue SortValue(int level);
  int FirstChangedLevel();  // one above the last level: none has changed
  void RememberGroups();

  void PrintBreakFooters(int lastLevel);
  void PrintBreakHeaders(int firstLevel);
  void PrintAreaWithRoom(int32_t event, const PagePrinter::BandOf& bandOf);
  void ExchangeWithPrevious();
  void ReleasePrevious();

  bool UsesBreaks() const { return fPrint.totals.UsesBreaks(); }
  const PrintedForm& Main() const { return fPages.forms.front(); }

  TableState& fState;
  const PrintRequest fRequest;
  const TableDefinition fTable;
  // Criteria that others were sorted by make no groups.
  const int16_t fSortLevels =
      IsSelectionSorted(fState) ? static_cast<int16_t>(fState.sortCriteria.size()) : int16_t{0};
  // Of the selection and its groups, whatever else the methods of rows sort.
  SelectionOrder fOrder = LastOrderOf(fState.table);
  // Taken out of the table's state while the printer lives. Members are initialised in the order
  // of their declaration, so this must stay below fSortLevels, which still counts the criteria
  // there; above it, the count would be 0 and there would be no groups.
  std::vector<SortCriterion> fCriteria = std::exchange(fState.sortCriteria, {});
  const bool fCriteriaUsed = std::exchange(fState.sortCriteriaUsed, false);
  PrintState& fPrint = GetPrintState();

  // fPages.forms points to it, so LoadForm replaces both together.
  std::unique_ptr<VPrintingFormContext> fForm;
  // Of the reference that fForm was loaded by. PrintOneRecord compares it with the table's present
  // one.
  int32_t fFormStamp = 0;
  bool fOffersScale = false;
  PagePrinter fPages;
  FollowRelations fFollow;
  std::optional<RecordsInHand> fInHand;
  std::optional<StWindowsAside> fWindows;
  std::optional<WalkedSelection> fSelection;  // none: the first page's head is still to come
  bool fIsInOrder = false;                    // unless that head has selected others
  std::optional<EnteredRecords> fAlone;       // the record, where no others are printed

  std::vector<OwnedValue> fGroups;  // level n has entry n - 1
  // Until a first record is printed there is no group to close, and the heads of all levels are
  // due.
  bool fHeadersArePending = true;
  CurrentRecord fPrevious;  // that was printed last
};

// isPrinting is set first and the whole print state is cleared last on each path, as
// PrintFormRecords refuses to begin while it is set. Without a form or a job nothing is closed,
// and OK becomes 0.
void FormPrinter::Run() {
  fPrint.isPrinting = true;
  fPrint.table = fState.table;
  fPrint.mostLevels = fSortLevels;
  bool isPrinted = false;
  if (LoadForm() && BeginPrintJob() == 0) {
    ShowPrintingInTitle(fState.table, true);
    SetPrintJobName(GetTableName(fState.table));
    const bool hasRecords =
        fRequest.currentRecordOnly ? fState.isLoaded : fState.selectionCount > 0;
    if (!hasRecords) {
      // Nothing to print counts as success: no dialog is shown and no page begun, and OK becomes 1
      // if the job closes without an error.
      isPrinted = true;
    } else if (ChooseSettings()) {
      GetPrintProgress().isUnfinished = true;
      PrintDocument();
      GetPrintProgress().isUnfinished = false;
      isPrinted = !fPages.IsStopped();
    }
    // Also after a cancelled dialog, since the job has been begun and the title changed by then.
    isPrinted = CloseTableDocument(fState.table, isPrinted);
  }
  constexpr double kOwnSize = 100;  // of what methods and labels print next
  // Also undoes a scale that the user has set in the dialog over the proposed one. A scale from
  // settings that weren't proposed here is left alone.
  if (fOffersScale) PMSetScale(GetJobPrintRecord().Format(), kOwnSize);
  fPrint = {};
  ProcessOK() = isPrinted;
  SetOKVariable();
}

bool FormPrinter::LoadForm() {
  const FormReference& form = fState.forms->outputForm;
  if (FormReferenceIndex(form) == 0) return false;
  // Loaded completely before it takes the place of fForm. If that fails, the old form, its stamp
  // and its page layout stay in use, and PrintOneRecord tries again behind the next record.
  auto loaded = std::make_unique<VPrintingFormContext>(fTable);
  if (!loaded->LoadForm(form)) return false;
  fForm = std::move(loaded);
  fFormStamp = form.stamp;
  const PrintMarkers& markers = fForm->markers;
  // Without breaks each page ends with the first break area above its foot, so room is kept for
  // both: a foot of 30 and an area of 20 reserve 50. With breaks only the 30 are kept.
  const int16_t lowest = UsesBreaks() ? int16_t{0} : markers.BreakArea(1).Height();
  fPages.forms = {{.form = fForm.get(),
                   .headerHeight = markers.PageHeader().Height(),
                   .reserve = static_cast<int16_t>(markers.Footer().Height() + lowest),
                   .returnsTo = [this](int32_t record) {
                     // Nothing is held while the first page's head of a selection runs, so what it
                     // selects stays and is printed. HoldRecord has set fSelection before that
                     // head, so a record printed alone is always returned to.
                     if (!fSelection) return;
                     KeepPrintedSelection(*fSelection);
                     Load(record);
                   }}};
  // Subforms show the records of this one, and areas may: charts, for example.
  bool showsItsRecords = false;
  for (FormObjectRecord& record : fForm->CurrentChain())
    showsItsRecords |= AsSubformRecord(&record) || IsPluginAreaObject(record);
  // SortValue reads such a field from the other table's current record, so relations must be
  // followed even if the form itself shows nothing of that table.
  const bool sortsByOthers = std::ranges::any_of(
      fCriteria, [](const SortCriterion& criterion) { return criterion.fieldTable != 0; });
  const bool usesOthers = sortsByOthers || MayUseRelatedRecords(*fForm);
  fFollow = {.manyToOne = usesOthers && MayHaveRelatedRecords(fTable),
             .oneToMany = showsItsRecords};
  return true;
}

// What lies beyond the paper isn't printed, so the user is offered a scale at which the columns
// are. Half the size can still be read; what lies even further away is hidden there.
void FormPrinter::ProposeScale(PrintRecord& record) {
  ValidatePrintRecord(record);
  const int32_t room = GetPrintableRect(record).right;
  int32_t width = room;
  for (FormObjectRecord& object : fForm->CurrentChain())
    if (AsFieldRecord(&object) && !object.isHidden && object.bounds.right <= 2 * room)
      width = std::max<int32_t>(width, object.bounds.right);
  fOffersScale = width > room;
  // With a room of 500 and a field that ends at 800, the scale is 500 * 100 / 800 = 62, rounded
  // down so that the field still fits. One that ends at 1200 lies beyond 2 * 500 and isn't
  // counted, so the scale never falls below 50.
  if (fOffersScale) PMSetScale(record.Format(), room * 100 / width);
}

bool FormPrinter::ChooseSettings() {
  PrintRecord& record = GetJobPrintRecord();
  // The job's settings stay as they are if the request says so. Else those chosen before come
  // first, then the form's own, and only without either is a scale proposed, which takes a dialog
  // where the user can alter it.
  std::optional<PrintRecord>* const chosen = fRequest.chosenSettings;
  if (!fRequest.keepSettings && chosen && *chosen) {
    record = **chosen;
  } else if (!fRequest.keepSettings) {
    FormRecord entry;
    fForm->GetFormProperties(entry);
    const bool hasOwn = LoadFormPrintSettings(entry);
    if (!hasOwn && !fRequest.withoutDialogs) ProposeScale(record);
  }
  ValidatePrintRecord(record);
  if (fRequest.withoutDialogs) return true;
  if (!PageSetupDialog(record) || !PrintDialogAndBegin(record)) return false;
  // Only once both dialogs are accepted, so cancelling leaves what was chosen before.
  if (chosen) *chosen = record;
  return true;
}

void FormPrinter::PrintDocument() {
  const StPrintedTable printed(fState.table);
  if (fPrint.levelsAreSet) {
    // Levels set in advance can't outnumber the sort criteria, as SortValue looks up one criterion
    // for each level.
    fPrint.breakLevels = std::min(fPrint.breakLevels, fSortLevels);
  } else {
    fPrint.pageBreakLevel = 0;
    // By default the last criterion makes no group: three criteria give 2 levels, one or none
    // gives 0.
    fPrint.breakLevels = std::max<int16_t>(static_cast<int16_t>(fSortLevels - 1), 0);
    fPrint.totals.CollectFormTotals(*fForm);
  }
  std::optional<SortedMeanwhile> sorted;
  // Sorting again only matters where there are groups to hold together. It gets a copy of the
  // criteria, because SortValue and the destructor still need fCriteria.
  if (fRequest.groupsFollowChanges && UsesBreaks() && fPrint.breakLevels > 0 &&
      !IsEnteredRecord(fState))
    sorted.emplace(fState, CopyOf(fCriteria));
  if (sorted && !sorted->IsSorted()) return StopPrinting();
  // Run has loaded the form before the totals and levels were settled. Loading it again works out
  // the reserve at the bottom of the page with UsesBreaks as it is now.
  if (!LoadForm() || !fPages.Begin()) return;
  fInHand.emplace(fState.table);
  // Before the page's head, whose methods then can't change what is printed. A selection is held
  // behind the head, in PrintSelection.
  if (fRequest.currentRecordOnly) HoldRecord();
  fPages.keepsRows = fFollow.oneToMany;
  fPages.PrintBesideRecord([this] {
    fPages.PrintArea(Main(), kEventHeader, [](const PrintMarkers& m) { return m.PageHeader(); });
  });
  if (fRequest.currentRecordOnly) {
    PrintOneRecord(1);
  } else {
    PrintSelection();
  }
  if (!fPages.IsStopped()) PrintEnd();
  fSelection.reset();
  // An order belongs to a selection by its number in otherSelections, which may have moved on
  // while printing, so the order is noted under the present number. If the first head has selected
  // others, HoldSelection found the numbers unequal and nothing is noted.
  fOrder.selection = fState.otherSelections;
  if (fIsInOrder) LastOrderOf(fState.table) = fOrder;
  fAlone.reset();
  fWindows.reset();  // before they are drawn again
  fInHand.reset();
}

// fWindows stays empty where no relation is followed, which Load and ExchangeWithPrevious test
// for.
void FormPrinter::SetWindowsAside() {
  if (fFollow.manyToOne || fFollow.oneToMany) fWindows.emplace(fTable, fFollow);
}

void FormPrinter::HoldSelection() {
  fIsInOrder = fOrder.selection == fState.otherSelections;
  fSelection.emplace(fState);
}

void FormPrinter::HoldRecord() {
  // Load comes last, as it brings the record back from fAlone and reads the position from
  // fSelection.
  SetWindowsAside();
  TableSet own;
  own.Add(fState.table);
  fAlone.emplace(own);
  KeepEnteredRecord(fState);
  HoldSelection();
  Load(fState.record);
}

void FormPrinter::PrintSelection() {
  // LoadSelected takes a loaded record for the one printed before. One left from the form or from
  // the head's methods would then show up in the sums of a group.
  UnloadCurrentRecord(fState.table);
  SetWindowsAside();
  HoldSelection();
  // Related records would change under the one that is printed.
  if (!fFollow.manyToOne && !fFollow.oneToMany)
    fPages.drawsRecord = [this] { AskForRecordsBehind(fState.position, fState.table); };
  for (int32_t position = 0; position < fState.selectionCount && !fPages.IsStopped();
       position = fSelection->Position() + 1) {
    LoadSelected(position);
    // A record that others have deleted is passed over whole: fPrevious, fGroups and the pending
    // heads stay as the last printed one left them.
    if (!fState.isLoaded) continue;
    // The outermost level that differs from the record before; breakLevels + 1 means none. With 3
    // levels and a change in level 2, the feet of 3 and 2 are printed, then the heads of 2 and 3,
    // while group 1 goes on.
    const int changed =
        fHeadersArePending || !UsesBreaks() ? fPrint.breakLevels + 1 : FirstChangedLevel();
    if (changed <= fPrint.breakLevels) {
      // Only the new record shows that a group has ended, but the feet belong to the old one. So
      // the old one is put in hand for them, and the new one again behind them.
      ExchangeWithPrevious();
      PrintBreakFooters(changed);
      // With a pageBreakLevel of 1 only a change in level 1 begins a page; with 0 none does, as
      // changed is at least 1.
      if (fPrint.pageBreakLevel >= changed) fPages.BreakPage();
      // The methods of the sums may have loaded it again.
      if (IsEnteredRecord(fState)) UnloadCurrentRecord(fState.table);  // it goes back to its form
      ExchangeWithPrevious();
      ReleasePrevious();
    }
    if (UsesBreaks()) PrintBreakHeaders(fHeadersArePending ? 1 : changed);
    PrintOneRecord(changed);
    // Read behind the detail, so the values are those that its methods have left in the record.
    if (UsesBreaks()) RememberGroups();
    fHeadersArePending = false;
    KeepPrintedSelection(*fSelection);
  }
  ForgetRecordsAhead();
  // If the selection ends with deleted records nothing is in hand, and the closing sums need the
  // last printed one.
  if (!fState.isLoaded) ExchangeWithPrevious();
  // Down to level 0, the sums of the whole: with 2 levels the feet of 2, 1 and 0.
  if (UsesBreaks()) PrintBreakFooters(0);
}

void FormPrinter::PrintOneRecord(int firstLevel) {
  // The sums without this record. While fPages.totals points here, a page break prints these in
  // place of the running ones; the pointer is cleared at the end because this copy goes with the
  // method.
  const PrintTotals before = fPrint.totals;
  fPrint.totals.BeginRecord();
  fPages.totals = &before;
  const bool fits = DetailPrinter(fPages).Print();
  fPrint.totals.EndRecord();
  fPrint.totals.AccumulateSubtotals(firstLevel, fPrint.breakLevels);
  // A method may have chosen another output form. It is loaded before a page is broken, so the new
  // page's head is already its own.
  if (fState.forms->outputForm.stamp != fFormStamp) LoadForm();
  // Behind the last record PrintEnd completes the page, so no further one is begun for it.
  const bool isLast = fRequest.currentRecordOnly || fState.position + 1 >= fState.selectionCount;
  if (!fits && !isLast) fPages.BreakPage();
  fPages.totals = nullptr;
}

void FormPrinter::PrintEnd() {
  fPrint.breakLevel = 0;
  // With breaks, PrintSelection has already printed the sums of level 0. Without them the last
  // break area stands at the end, while pages before it end with the first one.
  if (!UsesBreaks())
    PrintAreaWithRoom(kEventPrintBreak,
                      [](const PrintMarkers& m) { return m.BreakArea(m.breakAreas); });
  fPages.PrintFooter();
  StopUnlessRelatedAreRead(fState.table);
}

void FormPrinter::Load(std::optional<int32_t> record) {
  // A record printed alone comes from what HoldRecord has kept and isn't read again, so the
  // argument doesn't count there.
  if (fAlone) fAlone->BringBack();  // it may be new, or changed
  LoadPrintedRecord(fAlone ? kKeepRecord : record, fState.table, fFollow);
  if (fWindows) fWindows->ShowEntered();
  // PrintOneRecord tells the last record by it.
  fState.position = fSelection->Position();
}

// The record before it stays at hand.
void FormPrinter::LoadSelected(int32_t position) {
  PrintIdleStep();
  if (fState.isLoaded && IsEnteredRecord(fState)) {  // which goes back to its form
    // A copy, since the original returns to the form where it was being entered.
    fPrevious = CopyCurrentRecord(fState.table, fState).value_or(CurrentRecord());
    fPrevious.withoutLock = true;
  } else if (fState.isLoaded) {
    // The buffer is moved out before the record is unloaded. It is marked as without a lock, so
    // ReleasePrevious releases it only if a method has loaded it again meanwhile.
    fPrevious = {.record = fState.record,
                 .buffer = std::move(fState.buffer),
                 .isLoaded = true,
                 .withoutLock = true};
    UnloadForNext(fState.table);
  }
  Load(fSelection->Take(position));
}

// The sums of a group are printed with its last record.
void FormPrinter::ExchangeWithPrevious() {
  // A second call undoes the first. Before the first record there is nothing to exchange.
  if (!fPrevious.isLoaded) return;
  fPrevious = fState.ReplaceRecord(std::move(fPrevious));
  // The record itself is kept; only what it leads to is loaded again, so that fields of other
  // tables in the sums fit it.
  if (fFollow.manyToOne) LoadPrintedRecord(kKeepRecord, fState.table, {.manyToOne = true});
  if (fWindows) fWindows->ShowEntered();
}

// The methods of the sums may have loaded it again, with its lock.
void FormPrinter::ReleasePrevious() {
  // The mark is set in the same step, so the lock can't be released twice.
  const bool hasLock = fPrevious.isLoaded && !std::exchange(fPrevious.withoutLock, true);
  if (hasLock && fPrevious.record >= 0 && !IsRecordInHand(fPrevious.record, fState.table))
    ReleaseRecordOnServer(fPrevious.record, fState.table);
}

// Levels count from 1 and must not exceed the number of criteria, as level 1 reads entry 0.
OwnedValue FormPrinter::SortValue(int level) {
  const SortCriterion& criterion = fCriteria[static_cast<size_t>(level) - 1];
  if (criterion.formula) {
    OwnedValue value;
    // A formula may run methods that select other records, so the printed one is returned to
    // behind it.
    fPages.KeepRecordsDuring([&](const auto&) {
      value = ExecuteFormula(
          criterion.formula.get(),
          {.records = fForm->GetTableContext(), .table = fState.table, .form = fForm.get()});
    });
    return value;
  }
  const TableDefinition table = criterion.fieldTable ? GetTable(criterion.fieldTable) : fTable;
  TypedValue value;
  GetRecordFieldValue(table, GetCurrentRecordBuffer(table), criterion.field, value);
  // fGroups keeps the value after this record has left the buffer.
  return OwnedValue::CopyOf(value);
}

// The search stops at the first difference, because a new outer group begins new inner ones, too.
// With two levels and Paris, 2 remembered, Rome, 2 gives 1, Paris, 3 gives 2 and Paris, 2 gives 3.
// A level with no remembered value counts as changed.
int FormPrinter::FirstChangedLevel() {
  int level = 1;
  while (level <= fPrint.breakLevels && level <= std::ssize(fGroups) &&
         IsSameGroup(fGroups[static_cast<size_t>(level) - 1], SortValue(level)))
    ++level;
  return level;
}

void FormPrinter::RememberGroups() {
  fGroups.resize(static_cast<size_t>(fPrint.breakLevels));
  for (int level = 1; level <= fPrint.breakLevels; ++level)
    fGroups[static_cast<size_t>(level) - 1] = SortValue(level);
}

void FormPrinter::PrintAreaWithRoom(int32_t event, const PagePrinter::BandOf& bandOf) {
  // The foot's height is left free: with a limit of 700, a position of 650 and a foot of 30 there
  // is room for 20, and an area of 25 goes to the next page.
  const int room = fPages.Limit() - fPages.Position() - Main().form->markers.Footer().Height();
  if (bandOf(Main().form->markers).Height() > room) fPages.BreakPage();
  fPages.PrintBesideRecord([&] { fPages.PrintArea(Main(), event, bandOf); });
  StopUnlessRelatedAreRead(fState.table);
}

void FormPrinter::PrintBreakFooters(int lastLevel) {
  // From the innermost group outwards, the reverse of the heads. breakLevel is set before the area
  // is printed, so its methods see the level they run for.
  for (int level = fPrint.breakLevels; level >= lastLevel && !fPages.IsStopped(); --level) {
    fPrint.breakLevel = static_cast<int16_t>(level);
    PrintAreaWithRoom(kEventPrintBreak,
                      [level](const PrintMarkers& m) { return m.BreakOfLevel(level); });
  }
}

void FormPrinter::PrintBreakHeaders(int firstLevel) {
  for (int level = firstLevel; level <= fPrint.breakLevels && !fPages.IsStopped(); ++level) {
    fPrint.breakLevel = static_cast<int16_t>(level);
    PrintAreaWithRoom(kEventHeader,
                      [level](const PrintMarkers& m) { return m.LevelHeader(level); });
  }
}

}  // namespace

void ShowPrintingInTitle(int16_t table, bool isPrinting) {
  const TaskUser* user = CurrentTaskUser();
  if (!gMainWindow || !GetUserList() || !user || user->kind != kApplicationProcess) return;
  if (!isPrinting) return UserWindowSetTitle(true);
  const std::string title = TextOf(kPrintingText);
  SetWindowTitleText(gMainWindow, title + std::string(GetTableName(table).View()));
}

void LoadPrintedRecord(std::optional<int32_t> record, int16_t table, FollowRelations follow) {
  // An older error must not end the printing, so only one from this loading counts.
  DatabaseErrorValue() = 0;
  LoadRecord(record, table, follow);
  // Callers then find nothing loaded and pass over the record, without an error.
  if (IsStandIn(*StateOfTable(table))) UnloadCurrentRecord(table);
  if (DatabaseErrorValue() != 0) StopPrinting();
}

void StopUnlessRelatedAreRead(int16_t table) {
  if (!AreRelatedRead(table)) StopPrinting();
}

void KeepPrintedSelection(WalkedSelection& selection) {
  StopUnlessRelatedAreRead(selection.Table());
  DatabaseErrorValue() = 0;
  selection.Keep();
  if (DatabaseErrorValue() != 0) StopPrinting();
}

bool CloseTableDocument(int16_t table, bool isPrinted) {
  // The job is closed whether or not it was printed. An error here makes the result false even if
  // all pages went through.
  const int16_t error = ClosePrintJob();
  ShowPrintingInTitle(table, false);
  if (isPrinted) TellPrintError(error);
  return isPrinted && error == 0;
}

void PrintFormRecords(int16_t table, const PrintRequest& request) {
  TableState* state = StateOfTable(table);
  if (!state || GetPrintState().isPrinting) return;
  // Printing only a record that is already loaded reads nothing of this table, so the right to
  // load isn't asked for.
  const bool isInHand = request.currentRecordOnly && state->isLoaded;
  if (!isInHand && !MayAccessRecords(table, RecordAccess::kLoad))
    return FailRecord(kRecordNotRead, kAccessRefusedError, table);
  FinishPrintJob();
  const int32_t position = state->position;
  // A temporary: its destructor has put the sort criteria back before the position is set below.
  FormPrinter(*state, request).Run();
  if (!request.currentRecordOnly) {
    UnloadCurrentRecord(table);
    // Positions count from 0, so this is one behind the last record.
    state->position = state->selectionCount;
  } else {
    state->position = position;
  }
}

}  // namespace zv
