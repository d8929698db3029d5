/*
 * Prints the selection of a table, either as labels with elements or a form of their own, or as
 * its output form in cells side by side. PrintLabels guards the job and sets OK; Print chooses the
 * label, the print settings and the dialogs, and hands over to LabelPrinter or PrintFormInCells.
 * Both walk through the selection by position, and PrintedRecords makes each record the current
 * one and brings it back after a method has run. Stopping is a shared flag in the print progress:
 * the loops ask for it before each record, and Print takes it for the result.
 */
#include "labels/label_printing.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/lists_behind.h"
#include "data/records/record_errors.h"
#include "data/structure/label_width.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/model/runtime/cut_number.h"
#include "forms/model/runtime/form_events.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/print/form_printer.h"
#include "forms/print/page_printer.h"
#include "forms/print/print_totals.h"
#include "forms/print/windows_aside.h"
#include "forms/runtime/userenv/user_commands.h"
#include "labels/document_methods.h"
#include "labels/label_document.h"
#include "labels/label_drawing.h"
#include "labels/label_editor.h"
#include "labels/label_form.h"
#include "labels/label_values.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/method_runner.h"
#include "net/link/process_status.h"
#include "platform/draw/draw_port.h"
#include "platform/files/file_types.h"
#include "shell/printing/print_job.h"
#include "shell/printing/print_progress.h"
#include "shell/user_documents.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/printing/print_session.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// The starting point for the next design in the same process; a table without one gets a fresh
// label.
PerProcess<std::map<int16_t, Label>> gLastLabels;  // designed or printed, by table

bool IsStopped() { return GetPrintProgress().isStopped; }

// The records of a selection, each in its turn the current one, with those that it relates to.
class PrintedRecords {
 public:
  explicit PrintedRecords(TableState& state)
      : fState(state),
        fInHand(state.table),
        fPrinted(state.table),
        fWindows(GetTable(state.table), kFollow),
        fSelection(state) {}

  // False: it is gone.
  bool LoadAt(int32_t position) {
    // The selection may still list a record that can't be loaded any more, so the table is asked
    // afterwards.
    Load(fSelection.Take(position));
    return fState.isLoaded;
  }
  // After a method, which may have looked for others.
  void Return(int32_t record) {
    KeepPrintedSelection(fSelection);
    // Loads again only if the method has left another record, or none, as the current one.
    if (!fState.isLoaded || fState.record != record) Load(record);
  }
  int32_t NextPosition() {
    // The next position comes from the selection after KeepPrintedSelection, not from the caller's
    // own count.
    KeepPrintedSelection(fSelection);
    return fSelection.Position() + 1;
  }

 private:
  static constexpr FollowRelations kFollow{.manyToOne = true};

  void Load(std::optional<int32_t> record) {
    LoadPrintedRecord(record, fState.table, kFollow);
    fWindows.ShowEntered();
    fState.position = fSelection.Position();
  }

  // Built in this order and undone in reverse, so the walk ends before the windows, the printed
  // table and the records in hand are released.
  TableState& fState;
  const RecordsInHand fInHand;
  const StPrintedTable fPrinted;
  const StWindowsAside fWindows;
  WalkedSelection fSelection;
};

// A form in the place of each label.
std::unique_ptr<VPrintingFormContext> OpenForm(const FormReference& reference) {
  const int16_t position = FormReferenceIndex(reference);
  const TableDefinition table = reference.table;
  // Position 0 is tested first, as no form may be asked for by it. Null also stands for a form
  // that this user's groups don't open.
  if (position == 0 || !UserBelongsToGroup(table.Form(position).accessGroup)) return nullptr;
  auto form = std::make_unique<VPrintingFormContext>(table);
  return form->LoadForm(reference) ? std::move(form) : nullptr;
}

bool TakesAll(VFormObject&) { return true; }

// With the current record; `band` is what of the form shows there.
void DrawForm(PagePrinter& pages, VPrintingFormContext& form, PrintBand band, const Rect& place) {
  form.ResetObjects();
  const StRecordLooks looks(form);
  TellPluginAreasOfRow(form);
  // The event runs before anything is drawn, so that a method can still change what the objects
  // show. If it answers false, this place stays empty.
  if (!pages.RunEvent(form, kEventLoad, band)) return;
  // Chosen after the event, whose method may have drawn elsewhere.
  SetPort(PrintSessionGetGraphicsContext());
  // Moves the band to the place: if it begins at 40 in the form and the place at 200, the offset
  // is 160, and an object at 45 prints at 205.
  form.SetPrintOffset(place.left, place.top - band.top);
  form.DrawObjects(place, TakesAll);
}

// --- Labels ---

class LabelPrinter {
 public:
  // The first page starts at firstLabel, so that a sheet already used in part can be filled up.
  // Later pages start at 1.
  LabelPrinter(TableState& state, const Label& label)
      : fState(state), fLabel(label), fValues(label, state.table), fNumber(label.firstLabel) {}

  void Print();

 private:
  void PrintRecord();
  void RunLabelMethod();
  bool OpenLayoutForm();
  bool TakePlace(Rect& place);
  void DrawLabel(const Rect& place);
  bool NeedsClip() const;

  TableState& fState;
  const Label fLabel;  // whatever becomes of it meanwhile
  LabelValues fValues;
  PagePrinter fPages;
  std::unique_ptr<PrintedRecords> fRecords;
  std::unique_ptr<VPrintingFormContext> fForm;
  Rect fPaper{};
  int16_t fNumber;  // of the next label on the page
  bool fClips = false;
};

void LabelPrinter::Print() {
  UnloadCurrentRecord(fState.table);
  // Without need of records, the values are fetched by position alone. The callback of the form
  // and RunLabelMethod use fRecords untested, so NeedsRecords must hold for labels with a form or
  // a method.
  if (fValues.NeedsRecords()) fRecords = std::make_unique<PrintedRecords>(fState);
  // Before the job begins its pages, so that a form that can't be opened costs no paper.
  if (fLabel.PrintsForm() && !OpenLayoutForm()) return StopPrinting();
  if (fForm)
    fPages.forms = {
        {.form = fForm.get(), .returnsTo = [this](int32_t record) { fRecords->Return(record); }}};
  if (!fPages.Begin()) return;
  GetPaperRect(GetJobPrintRecord(), fPaper);
  fClips = NeedsClip();
  for (int32_t position = 0; position < fState.selectionCount && !IsStopped();
       position = fRecords ? fRecords->NextPosition() : position + 1) {
    PrintIdleStep();
    if (fRecords && !fRecords->LoadAt(position)) continue;
    // A record without values is passed over; only a database error ends the job.
    if (fValues.MoveTo(position, fState.selectionCount))
      PrintRecord();
    else if (DatabaseErrorValue() != 0)
      StopPrinting();
  }
  fForm.reset();
}

bool LabelPrinter::OpenLayoutForm() {
  const int16_t position = FindFormOfLabel(fLabel, fState.table);
  if (position == 0) {
    // The user is told only if the form can't be found. One that OpenForm refuses gets no message
    // here.
    TellMissingForm(fLabel);
    return false;
  }
  FormReference reference;
  InitFormReference(reference, GetTable(fState.table));
  SetFormReferenceFromList(reference, position);
  fForm = OpenForm(reference);
  return fForm != nullptr;
}

void LabelPrinter::PrintRecord() {
  // For 50 records with 3 labels each, the method runs 50 times here, or 150 times below. With a
  // form, runs per label are left out.
  if (!fLabel.runsPerLabel) RunLabelMethod();
  for (int16_t copy = 0; copy < fLabel.labelsPerRecord && !IsStopped(); ++copy) {
    if (fLabel.runsPerLabel && !fForm) RunLabelMethod();
    Rect place;
    // Asked again, since the method may have stopped the job; no place is used up then.
    if (!IsStopped() && TakePlace(place)) DrawLabel(place);
  }
}

// A method that is gone, or isn't for this user, is passed over.
void LabelPrinter::RunLabelMethod() {
  if (fLabel.methodName.IsEmpty()) return;
  const int16_t method = FindProjectMethodByName(fLabel.methodName, MethodsFound::kAll);
  // Methods are numbered from 1, the list from 0.
  if (method == 0 ||
      !UserBelongsToGroup(ProjectMethods()[static_cast<size_t>(method) - 1].ownerGroup))
    return;
  // Noted beforehand, because the method may load another record.
  const int32_t record = fState.record;
  const bool goesOn = fPages.RunMethods([&] { RunProjectMethod(method, {.table = fState.table}); });
  if (goesOn) fRecords->Return(record);
}

// The page is turned when the next label needs it.
bool LabelPrinter::TakePlace(Rect& place) {
  Rect paper = fPaper;  // for which the user may have chosen another than the label's own
  // Labels are measured from the corner of the sheet, so the paper is moved to 0, 0 for the test.
  // Its own corner is added to the place at the end.
  OffsetRect(&paper, -paper.left, -paper.top);
  while (fNumber <= fLabel.CountPerPage() && !IsOnPaper(fLabel, fNumber, paper)) ++fNumber;
  // With 10 labels on a page, the number 11 turns it. Number 1 of the new page is taken without
  // the paper test, so the search ends even if no label lies on the paper.
  if (fNumber > fLabel.CountPerPage()) {
    if (!fPages.NextPage()) return false;
    fNumber = 1;
  }
  place = RectOfLabel(fLabel, PlaceOfLabel(fLabel, fNumber++));
  OffsetRect(&place, fPaper.left, fPaper.top);
  return true;
}

// Found out once for the whole job, so that labels whose elements stay inside print without
// clipping.
bool LabelPrinter::NeedsClip() const {
  const Rect label{0, 0, fLabel.height, fLabel.width};
  return std::ranges::any_of(fLabel.elements, [&](const LabelElement& element) {
    const Rect& place = element.bounds;
    return place.top < label.top || place.left < label.left || place.bottom > label.bottom ||
           place.right > label.right;
  });
}

// Whose text mustn't be divided into lines, unlike in forms, which cut it: of "10:30 PM" the first
// line would say another time.
bool ShowsOneNumber(const LabelElement& element, const std::string& text) {
  if (element.fields.size() != 1 || !IsLabelField(element.fields[0])) return false;
  const auto type = static_cast<uint8_t>(TypeOfLabelField(element.fields[0]));
  // A date counts only if it is longer than the short forms and has no space in it.
  const bool isLongDate = type == kDateField && std::ssize(text) > kLongestShortMoment;
  return IsNumericField(type) || (isLongDate && text.find(' ') == text.npos);
}

void LabelPrinter::DrawLabel(const Rect& place) {
  if (fForm) {
    const auto height = static_cast<int16_t>(place.bottom - place.top);
    // The form shows from its top, as far down as the label is high.
    return DrawForm(fPages, *fForm, {0, height}, place);
  }
  SetPort(PrintSessionGetGraphicsContext());  // other windows were drawn meanwhile
  ClipSaver clip;
  if (fClips) clip.ClipTo(place);
  const Rect label{0, 0, static_cast<int16_t>(place.bottom - place.top), fLabel.width};
  for (const LabelElement& element : fLabel.elements) {
    Rect bounds = element.bounds, common;
    const bool isLine = element.kind == LabelKind::kLine;
    // What lies wholly outside is skipped before its values are fetched. Lines are exempt: a level
    // or upright one has an empty rectangle, for which SectRect always answers false.
    if (!isLine && !SectRect(&bounds, &label, &common)) continue;
    OffsetRect(&bounds, place.left, place.top);
    std::string text;
    LabelContent content{.text = element.text, .picture = element.picture};
    if (element.kind == LabelKind::kFields) {
      content.isRecordPicture = LabelValues::ShowsPicture(element);
      if (content.isRecordPicture) content.picture = fValues.GetPicture(element);
      if (!content.isRecordPicture) text = fValues.GetText(element);
      const int width = bounds.right - bounds.left;
      // A number 52 wide in a box of 40 is replaced by marks, rather than showing some of its
      // digits as if they were all.
      if (ShowsOneNumber(element, text) && LabelTextWidth(element, text) > width)
        text = MarksOfCutNumber(width, LabelTextWidth(element, "<"));
      content.text = text;
    }
    DrawLabelElement(element, bounds, content);
  }
}

// --- The output form in cells ---

// As the designer has set it, but none is narrower than what stands there.
int16_t WidthOfCells(VPrintingFormContext& form, PrintBand band, const FormRecord& entry) {
  // Set to 150, with a visible object in the band that ends at 180, the width is 180. It is at
  // least 1, as the caller divides by it.
  int16_t width = GetLabelWidth(entry);
  for (const FormObjectRecord& record : form.CurrentChain())
    if (!record.isHidden && record.bounds.top < band.bottom && record.bounds.bottom > band.top)
      width = std::max(width, record.bounds.right);
  return std::max(width, int16_t{1});
}

void PrintFormInCells(TableState& state) {
  UnloadCurrentRecord(state.table);
  // Declared before the form and the pages, whose callback refers to it, and so outlives both.
  PrintedRecords records(state);
  const auto form = OpenForm(state.forms->outputForm);
  PagePrinter pages;
  if (!form) return StopPrinting();
  pages.forms = {
      {.form = form.get(), .returnsTo = [&](int32_t record) { records.Return(record); }}};
  if (!pages.Begin()) return;
  const Rect printable = ComputePrintableRect(GetJobPrintRecord());
  const PrintBand band = form->markers.Detail();
  const int16_t top = form->markers.PageHeader().Height(),
                height = std::max(band.Height(), int16_t{1});
  const int width = WidthOfCells(
      *form, band, GetTable(state.table).Form(FormReferenceIndex(state.forms->outputForm)));
  // On 540 points, cells of 180 stand three across. One wider than the page still gets a column.
  const int across = std::max((printable.right - printable.left) / width, 1);
  // The lowest top of a row that ends above the footer: a limit of 700, a footer of 30 and a
  // height of 100 give 570.
  const int lowest = pages.Limit() - form->markers.Footer().Height() - height;
  int column = 0, y = top;
  for (int32_t position = 0; position < state.selectionCount && !IsStopped();
       position = records.NextPosition()) {
    PrintIdleStep();
    if (!records.LoadAt(position)) continue;
    // The row, and with it the page, changes only when another record needs a cell, so no empty
    // page follows the last one. Records that can't be loaded leave no gap.
    if (column == across) column = 0, y += height;
    // The second test lets a row that is too high for any page print at the top, with no empty
    // page before it.
    if (y > lowest && y > top) {
      if (!pages.NextPage()) return;
      y = top;
    }
    const Rect place{ClampToPort(printable.top + y), ClampToPort(printable.left + column * width),
                     ClampToPort(printable.top + y + height),
                     ClampToPort(printable.left + (column + 1) * width)};
    DrawForm(pages, *form, band, place);
    ++column;
  }
}

// --- What is printed ---

constexpr UserDocument kLabels{.type = kLabelDocumentType, .readError = 71, .writeError = 72};

// For tables that the user sees, with at least one field to print.
bool IsLabelTableAvailable(int16_t table) {
  return IsTableShown(GetTable(table)) && !IsTableInvisible(table) && !TableHasNoPlainField(table);
}

// A designed label has its page set up already, so Print asks for that only with kDocument.
enum class Choice : uint8_t { kNothing, kDocument, kDesigned };

// The label to be printed.
Choice ChooseLabel(int16_t table, const LabelRequest& request, Label& label) {
  const auto take = [&](std::string_view bytes) { return ReadLabelDocument(bytes, label) == 0; };
  const PStr<255>& document = *request.document;
  // An empty name lets the user pick a document, and kDesignLabels leads straight to the editor.
  // Any other name is read as a document.
  if (document.IsEmpty()) {
    if (!ReadUserDocument(kLabels, take)) return Choice::kNothing;
    NoteMethodOfDocument(label);
    return MayRunMethodOf(label, nullptr) ? Choice::kDocument : Choice::kNothing;
  }
  if (document != kDesignLabels) {
    const NamedDocument result = ReadNamedDocument(kLabels, document, take);
    if (result == NamedDocument::kRead) return Choice::kDocument;
    if (result == NamedDocument::kFailed) return Choice::kNothing;
    // Reached only if the document wasn't found. With dialogs, the user may design a label
    // instead; without them, it is reported as an error.
    if (request.withoutDialogs) {
      ReportFileError(kLabels.readError, kErrNotFound, document);
      return Choice::kNothing;
    }
  }
  const bool isPrinted = IsLabelTableAvailable(table) && RunLabelEditor(table, label);
  return isPrinted ? Choice::kDesigned : Choice::kNothing;
}

// A label knows its paper. Methods say where it goes to.
void UseSettingsOfLabel(const Label& label, PrintRecord& record) {
  // Copied first, since the next line overwrites the record that holds the chosen destination.
  const PrintRecord chosen = record;
  record = *label.printRecord;
  // Where the document once printed to mustn't decide this job; without chosen settings, the
  // destination stays open.
  record.destination = kNoPrintDestination;
  record.destinationPath.clear();
  if (GetPrintOptions().settingsAreChosen) TakeDestination(record, chosen);
}

bool Print(TableState& state, const LabelRequest& request) {
  if (!MayAccessRecords(state.table, RecordAccess::kLoad)) {
    FailRecord(kRecordNotRead, kAccessRefusedError, state.table);
    return false;
  }
  Label label = (*gLastLabels)[state.table];
  Choice choice = Choice::kDocument;
  if (request.document) {
    // Works on a copy, which becomes the last label of the table whatever the choice was.
    choice = ChooseLabel(state.table, request, label);
    (*gLastLabels)[state.table] = label;
  }
  // The job is begun last, when there is something to print. From here on every way out goes
  // through CloseTableDocument.
  if (choice == Choice::kNothing || state.selectionCount == 0 || BeginPrintJob() != 0) return false;
  PrintRecord& record = GetJobPrintRecord();
  // The settings come from the label or, for cells, from the output form, unless the caller keeps
  // the present ones or has chosen some.
  if (request.document) {
    UseSettingsOfLabel(label, record);
  } else if (!request.keepSettings && !GetPrintOptions().settingsAreChosen) {
    const int16_t form = FormReferenceIndex(state.forms->outputForm);
    LoadFormPrintSettings(GetTable(state.table).Form(form));
  }
  ValidatePrintRecord(record);
  const bool asks = !request.withoutDialogs;
  // The order matters: the print dialog, which also begins the job, follows only after the page
  // setup is accepted.
  const bool goesOn = (!asks || choice == Choice::kDesigned || PageSetupDialog(record)) &&
                      (!asks || PrintDialogAndBegin(record));
  bool isPrinted = false;
  if (goesOn) {
    ShowPrintingInTitle(state.table, true);
    SetPrintJobName(GetTableName(state.table));
    GetPrintProgress().isUnfinished = true;
    if (request.document)
      LabelPrinter(state, label).Print();
    else
      PrintFormInCells(state);
    GetPrintProgress().isUnfinished = false;
    isPrinted = !IsStopped();
  }
  return CloseTableDocument(state.table, isPrinted);
}

}  // namespace

void PrintLabels(int16_t table, const LabelRequest& request) {
  TableState* state = StateOfTable(table);
  // A method that runs for a label may call this again; the job under way then goes on, and OK
  // stays as it is.
  if (!state || GetPrintState().isPrinting) return;
  FinishPrintJob();
  // The table needs an output form even if only labels with elements are printed.
  const bool hasForm = FormReferenceIndex(state->forms->outputForm) != 0;
  const bool isPrinted = hasForm && Print(*state, request);
  // Chosen settings serve a single job, whether or not it succeeded.
  if (!request.keepSettings) GetPrintOptions().settingsAreChosen = false;
  UnloadCurrentRecord(table);
  // Behind the last record, as positions count from 0.
  state->position = state->selectionCount;
  ProcessOK() = isPrinted;
  SetOKVariable();
}

void InstallLabels() {
  InstallLabelEditor();
  RegisterUserCommand(kLabelsCommand, [](int16_t table) {
    PrintLabels(table, {.document = PStr<255>(kDesignLabels)});
  });
}

}  // namespace zv
