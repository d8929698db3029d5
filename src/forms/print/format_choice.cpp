/*
 * Lets the user choose the form that a table is printed with, and carries out the Print and Page
 * Setup commands. Print runs the dialog, which writes the choice into the table's output form,
 * then passes the remembered settings for that table and form to PrintFormRecords, and at last
 * puts back the form that the list shows. Page Setup replaces all remembered settings with one,
 * and sets a flag that makes the next printing use the job's settings as they are.
 */
#include "forms/print/format_choice.h"

#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "data/records/form_settings.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "forms/model/layout/form_preview.h"
#include "forms/print/form_printer.h"
#include "forms/print/print_totals.h"
#include "forms/runtime/userenv/user_commands.h"
#include "lang/interp/process/task_user.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/quickdraw_text.h"
#include "resources/shell/printing.h"
#include "shell/dialog_class.h"
#include "shell/printing/print_job.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kForms[] = "lfield", kPreview[] = "preview";

// The values pick the text in kFormUseTexts, so they must agree with it.
enum FormUse : int16_t { kNoUse = 0, kForLists = 1, kForEntry = 2, kForBoth = 17 };

// The item's kind says what the table uses the form for.
void DrawFormRow(const HListRowDrawing& row) {
  constexpr int kMargin = 2, kGap = 8, kPale = 150;
  DrawRowGround(row.textArea, row.isSelected ? RowState::kSelected : RowState::kPlain);
  Rect area = row.textArea;
  InsetRect(&area, kMargin, 0);
  VStr<255> text;
  // The use is drawn first, as the name gets the room that it leaves: from a right edge of 200, a
  // use 40 wide and the gap of 8 leave the name up to 152.
  if (row.item.kind != kNoUse) {
    const PStr<255> use = GetIndexedString(kFormUseTexts[row.item.kind]);
    const PortColors colours = SavePortColors();
    const StPortColors pale(BlendColours(colours.foreground, colours.background, kPale),
                            colours.background);
    text.SetChars(use.View(), kMacCharSet);
    HListDrawRowText(text, area, row.list, true);
    area.right = static_cast<int16_t>(area.right - StringWidth(use) - kGap);
  }
  text.SetChars(row.item.text, kMacCharSet);
  HListDrawRowText(text, area, row.list, false);
}

class AFormChoice final : public ADialZv {
 public:
  // The table must have a state with form settings, as both are dereferenced here.
  explicit AFormChoice(int16_t table)
      : ADialZv("ChooseFormatPrint"),
        fTable(GetTable(table)),
        fSettings(*StateOfTable(table)->forms),
        fForms(std::make_unique<HList>()) {}

 private:
  void BeforeOpen() override {
    const int16_t output = FormReferenceIndex(fSettings.outputForm);
    const int16_t input = FormReferenceIndex(fSettings.inputForm);
    for (int16_t position = 1; position <= fTable.FormCount(); ++position) {
      const FormRecord& form = fTable.Form(position);
      // If the output form itself is hidden, no row is selected at first and the OK button is
      // disabled.
      if (!IsModuleObjectVisible(kFormType, form.id)) continue;
      // The reference keeps the form's position in the table, since sorting changes the order of
      // the rows.
      HListItem* item =
          HListAppendNewItem(*fForms, {.text = form.name.View(),
                                       .kind = UseOf(position == output, position == input),
                                       .reference = position,
                                       .draw = DrawFormRow});
      if (position == output) HListSelectItem(*fForms, *item);
    }
    HListSort(*fForms);
    SetDialogNumVariable(Context(), kForms, AddrToRef(fForms.get()));
  }

  static FormUse UseOf(bool isOutput, bool isInput) {
    if (isOutput) return isInput ? kForBoth : kForLists;
    return isInput ? kForEntry : kNoUse;
  }

  void InitObjects() override {
    constexpr char kInProportion[] = "\x16";
    SetDialogObjectFormat(Context(), kPreview, kInProportion);
    // The button and the picture must fit the row selected in advance, before there is any hit.
    ShowChosen();
  }

  // With the Option key without its picture, which may take a while.
  void ShowChosen() {
    const HListItem* form = Chosen();
    EnableVariable("bOk", form != nullptr);
    SetDialogPictureVariable(Context(), kPreview,
                             form && !IsOptionKeyDown()
                                 ? DrawSmallForm(fTable, static_cast<int16_t>(form->reference))
                                 : nullptr);
  }

  int32_t HandleHit(DialogHit& hit) override {
    // On each hit, as any of them may have changed the selected row.
    ShowChosen();
    // Nothing is written to the table until the dialog is accepted with a form selected.
    // RunPrintFormatDialog takes 0 as cancelled.
    if (!hit.ended || hit.cancelled || !Chosen()) return 0;
    SetFormReferenceFromList(fSettings.outputForm, static_cast<int16_t>(Chosen()->reference));
    return 1;
  }

  const HListItem* Chosen() const { return HListGetSelectedItem(*fForms); }

  const TableDefinition fTable;
  TableFormSettings& fSettings;
  // The dialog's variable holds only a reference to the list, so this object must own it while the
  // dialog runs.
  const std::unique_ptr<HList> fForms;
};

// What the user has chosen holds until he quits.
struct UserPrintSettings {
  std::optional<PrintRecord> ofAll;                                           // by Page Setup
  std::map<std::pair<int16_t, int16_t>, std::optional<PrintRecord>> ofForms;  // by table and form
};
PerProcess<UserPrintSettings> gUserSettings;

// The list keeps the form that it shows.
void Print(int16_t table) {
  FormReference& output = StateOfTable(table)->forms->outputForm;
  // Noted before the dialog, which changes the output form itself.
  const int16_t shown = FormReferenceIndex(output);
  if (RunPrintFormatDialog(table)) {
    GetPrintState() = {};  // a method may have prepared a printing of its own
    // Looked up behind the dialog, so the index is that of the chosen form. A map's entries stay
    // in place when others are added, so the pointer passed on below holds.
    std::optional<PrintRecord>& chosen =
        gUserSettings->ofForms[{table, FormReferenceIndex(output)}];
    // A form's first printing starts from Page Setup. If that is empty too, the form's own
    // settings are used.
    if (!chosen) chosen = gUserSettings->ofAll;
    // The exchange clears the flag, so only the first printing after Page Setup keeps the job's
    // settings.
    PrintFormRecords(table,
                     {.keepSettings = std::exchange(GetPrintOptions().settingsAreChosen, false),
                      .groupsFollowChanges = true,
                      .chosenSettings = &chosen});
    // A range of pages is meant for one printing and must not limit the next.
    if (chosen) ResetPrintRange(*chosen);
  }
  SetFormReferenceFromList(output, shown);
}

// The table doesn't matter here, but each command is called with one.
void SetUpPage(int16_t) {
  if (BeginPrintJob() != 0) return;
  PrintRecord& record = GetJobPrintRecord();
  if (gUserSettings->ofAll) record = *gUserSettings->ofAll;
  ForgetLastDocument(record);
  // Accepting also drops what was chosen for single forms, which would otherwise go before the new
  // setup in Print.
  if (PageSetupDialog(record)) {
    *gUserSettings = {.ofAll = record, .ofForms = {}};
    GetPrintOptions().settingsAreChosen = true;
  }
  // The job was begun only for its print record, so it ends after a cancel as well.
  EndPrintJob();
}

}  // namespace

bool RunPrintFormatDialog(int16_t table) { return AFormChoice(table).DoModal() != 0; }

void InstallFormPrinting() {
  RegisterUserCommand(kPageSetupCommand, SetUpPage);
  RegisterUserCommand(kPrintCommand, Print);
}

}  // namespace zv
