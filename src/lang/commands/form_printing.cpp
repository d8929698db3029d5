/*
 * Handlers that look up a named form of a table and then make it the input or output form, show it
 * as a dialog, take over its print settings or print a band of it. Apart from the dialog, they
 * start with ReadForm and test the access group of the form before using it. Print settings chosen
 * by one command last into the next printing through shared print options, and successive calls
 * that print a form fill the same document page after page.
 */
#include "lang/commands/form_printing.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "data/records/form_settings.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/print/page_printer.h"
#include "forms/runtime/entry/entry_loop.h"
#include "lang/commands/form_windows.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "net/link/process_status.h"
#include "platform/draw/draw_port.h"
#include "resources/lang/form_printing.h"
#include "shell/dialogs.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/run_state.h"
#include "toolbox/graphics/printing/print_record.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Entry() needs a table state and a position other than 0, which ReadForm makes sure of before it
// hands one out.
struct NamedForm {
  TableState* state = nullptr;
  int16_t position = 0;  // in the table's list
  int next = 1;          // the argument behind its name
  const FormRecord& Entry() const { return GetTable(state->table).Form(position); }
};

// None: there is no such form, or no table, which has been reported.
std::optional<NamedForm> ReadForm(const CommandParams& params) {
  const LeadingTable leading = ArgLeadingTable(params);
  NamedForm form{.state = StateOfTable(leading.table), .next = leading.next + 1};
  if (!form.state) {
    RaiseError(params, kNoTableError);
    return std::nullopt;
  }
  form.position = FindTableFormByName(GetTable(leading.table), ArgText(params, leading.next));
  // An unknown name gives none without an error, so each caller decides whether to report it.
  return form.position ? std::optional(form) : std::nullopt;
}

// Going on with the form before would print or show something else.
void UseForm(const CommandParams& params, FormReference TableFormSettings::*use) {
  constexpr int16_t kNoSuchForm = 82;
  const std::optional<NamedForm> form = ReadForm(params);
  // A missing table has already raised its own error in ReadForm, which must not be replaced by
  // this one.
  if (!form && !PendingRuntimeError()) RaiseError(params, kNoSuchForm);
  if (!form) return;
  if (!UserBelongsToGroup(form->Entry().accessGroup)) return ShowNoAccessAlert();
  // A star right behind the name means that no list form is given. Otherwise the list form stands
  // there and the star may follow one place later.
  const bool hasListForm = !HasStar(params, form->next);
  const std::string_view listForm = hasListForm ? ArgText(params, form->next) : std::string_view();
  SetFormReferenceFromList(ForThisRun(form->state->forms.get()->*use), form->position, listForm);
  // Only a star, in either place, lets the form shape the next window.
  if (!hasListForm || HasStar(params, form->next + 1))
    ShapeNextWindow(GetTable(form->state->table), form->Entry().name);
}

void UseOutputForm(CommandParams& params) { UseForm(params, &TableFormSettings::outputForm); }
void UseInputForm(CommandParams& params) { UseForm(params, &TableFormSettings::inputForm); }

// With the table's current record, of which nothing is saved. In one of the program's own dialogs
// the form is one of those.
void ShowFormAsDialog(CommandParams& params) {
  // OK is false from the start, so every early return leaves it that way.
  SetOK(false);
  if (!MayWaitWithForm(params)) return;
  const LeadingTable leading = ArgLeadingTable(params);
  const PStr<31> form = ArgText(params, leading.next);
  // Here the table plays no part, so it is not checked.
  if (InProgramDialog()) return SetOK(RunDialogForm(form));
  if (!StateOfTable(leading.table)) return RaiseError(params, kNoTableError);
  SetOK(RunNamedFormEntry(leading.table, form));
}

// The next printing takes the paper and the range that were stored with the form.
void UsePrintSettings(CommandParams& params) {
  const std::optional<NamedForm> form = ReadForm(params);
  if (!form) return;
  if (!UserBelongsToGroup(form->Entry().accessGroup)) return ShowNoAccessAlert();
  PrintRecord& record = PrintRecordForRun();
  LoadFormPrintSettings(form->Entry());
  ValidatePrintRecord(record);
  // This keeps PrintForm from resetting the print record when it starts a document.
  GetPrintOptions().settingsAreChosen = true;
}

// --- Parts of a form ---

PrintBand WantedBand(const CommandParams& params, int next, const PrintMarkers& markers) {
  constexpr int32_t kLowest = 32000;
  // A single argument is the number of a marker area; two are the top and bottom of the band.
  if (!HasArg(params, next + 1)) return markers.AreaOf(ArgLongint(params, next));
  const auto place = [&](int n) {
    const int32_t at = ArgLongint(params, n);
    // Places outside 0 to 32000 become 0: (-5; 40) is read as (0; 40).
    return static_cast<int16_t>(at < 0 || at > kLowest ? 0 : at);
  };
  const PrintBand band{place(next), place(next + 1)};
  return band.Height() ? band : PrintBand();
}

// Below what is on the page already, or on the next one.
void PrintForm(CommandParams& params) {
  SetOK(false);
  SetResultLongint(params, 0);
  const std::optional<NamedForm> named = ReadForm(params);
  if (!named || !UserBelongsToGroup(named->Entry().accessGroup)) return;
  // Only this local reference is pointed at the named form; the output form of the table stays as
  // it was set.
  FormReference reference = NewFormReference(named->state->forms->outputForm);
  SetFormReferenceFromList(reference, named->position);
  VPrintingFormContext form(GetTable(named->state->table));
  if (!form.LoadForm(reference)) return;

  // Declared ahead of the printer, so it is destroyed after it on every return below.
  const StPort before;
  PagePrinter pages;
  pages.forms = {{.form = &form}};
  // Only the first form of a document names the job and may reset the record; later calls go on
  // with both.
  if (!GetPrintProgress().hasDocument) {
    SetPrintJobName(GetTableName(named->state->table));
    if (!GetPrintOptions().settingsAreChosen) ForgetLastDocument(PrintRecordForRun());
  }
  if (!pages.Begin()) {
    std::ignore = ClosePrintJob();  // the user knows
    return;
  }
  if (!pages.RunEvent(form, kEventPrintRow, WantedBand(params, named->next, form.markers))) return;
  // Worked out again, because markers may have been moved during the event; what counts for
  // drawing is where they stand now.
  const PrintBand band = WantedBand(params, named->next, form.markers);
  // With 100 left and a band of 150, a new page begins, but only if something is on this one. At
  // position 0 the band is drawn even if it is too tall, as another page would offer no more room.
  if (band.Height() > pages.Room() && pages.Position() > 0 && !pages.NextPage()) return;
  pages.DrawBand(pages.forms.front(), band, [](VFormObject&) { return true; });
  pages.MoveTo(pages.Position() + band.Height());
  SetResultLongint(params, band.Height());
  // The height is returned even if printing was stopped; OK tells the difference.
  SetOK(!pages.IsStopped());
}

}  // namespace

void InstallFormPrintingCommands() {
  RegisterCommand(kPrintFormCommand, PrintForm);
  RegisterCommand(kFormDialogCommand, ShowFormAsDialog);
  RegisterCommand(kOutputFormCommand, UseOutputForm);
  RegisterCommand(kInputFormCommand, UseInputForm);
  RegisterCommand(kPrintSettingsOfFormCommand, UsePrintSettings);
}

}  // namespace zv
