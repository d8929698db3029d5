/*
 * Lets a designer pick a table, a kind of form, a template, fields and a name, and makes a form of
 * them. Run shows the dialog modally, then asks the dialog object for the number of the form made
 * and opens it in the editor or shows the user environment. Hits arrive in HandleHit, which
 * refreshes the lists or returns a result; any result but kNothing ends the dialog. The open
 * dialog can be reached through gOpen, so that KeepChosenForm can put its choices into gKept and
 * ShowChosenForm can start a new dialog from them.
 */
#include "design/wizard/dialogs/new_form.h"

#include <utility>
#include <vector>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "data/structure/visible_lists.h"
#include "design/common/design_document.h"
#include "design/common/stored_forms.h"
#include "design/formeditor/form_storage.h"
#include "design/wizard/build_form.h"
#include "design/wizard/dialogs/field_chooser.h"
#include "design/wizard/dialogs/wizard.h"
#include "design/wizard/sample_store.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/kept_work.h"
#include "net/link/unsaved_work.h"
#include "net/protocol/resource_types.h"
#include "resources/forms/wizard/dialogs.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kTable[] = "vFileName", kName[] = "vName", kKind[] = "tTypes",
               kTemplate[] = "tSamples";

// What the designer chose last, as long as the program runs.
FormKind gLastKind = FormKind::kEntry;

// All that is needed to open the dialog again as it was. Table 0 says that nothing was kept, and
// then the constructor loads a template and ignores the sample in here.
struct ChosenForm {
  int16_t table = 0;
  AFormSample sample;
  AFieldGroupArray groups = {};
  PStr<31> name = {};  // empty: one is proposed
};
KeptWork<ChosenForm> gKept;

class ADialNewForm final : public ADialFieldSelect {
 public:
  ADialNewForm(TableDefinition table, ChosenForm chosen);
  ~ADialNewForm() override { gOpen = nullptr; }

  static inline ADialNewForm* gOpen = nullptr;  // null also once its process has ended
  ChosenForm Chosen();
  // Once a form is made there is nothing left to keep, even if fields are still chosen.
  bool HasChosenFields() const { return fMade == 0 && !Groups().empty(); }

  int16_t MadeForm() const { return fMade; }  // 0: none
  TableDefinition FormTable() const { return Table(); }

  enum Result : int32_t { kNothing = 0, kEdit = 1, kUse = 2 };

 private:
  const AFormSample& Sample() const override { return fSample; }
  void BeforeOpen() override;
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  void FieldsChanged() override;

  void ShowTables();
  void ShowTemplates();
  void LoadTemplate(int16_t id);
  void ProposeName();
  PStr<31> TakeFreeName();
  void UpdateButtons();
  void DeleteTemplate();
  Result Make(bool isForUse);
  Result MakeEmpty();
  Result Customise();

  // Declared before fSample, as fFirst is: the constructor reads both to initialise it, and
  // members are initialised in the order of their declaration.
  SampleDefaults fDefaults = ReadSampleDefaults();
  const ChosenForm fFirst;  // to begin with
  AFormSample fSample;
  // The numbers behind the items of the two lists, in the same order, to turn a chosen item back
  // into a table or template.
  std::vector<int16_t> fTables, fTemplates;
  bool fIsNameTyped;
  int16_t fMade = 0;
};

ADialNewForm::ADialNewForm(TableDefinition table, ChosenForm chosen)
    : ADialFieldSelect("NewLayout", table),
      fFirst(std::move(chosen)),
      fSample(fFirst.table != 0 ? fFirst.sample
                                : LoadSampleOrPlain(gLastKind, fDefaults.Of(gLastKind))),
      fIsNameTyped(!fFirst.name.IsEmpty()) {
  gOpen = this;
}

// A proposed name is left out, so that a new one is proposed when the dialog comes back; a typed
// one is kept.
ChosenForm ADialNewForm::Chosen() {
  return {.table = Table()->number,
          .sample = fSample,
          .groups = Groups(),
          .name = fIsNameTyped ? TakeName(Context(), kName) : PStr<31>()};
}

// --- What it shows ---

void ADialNewForm::BeforeOpen() {
  constexpr int16_t kKinds = 4;
  ADialFieldSelect::BeforeOpen();
  ShowTables();
  NameChoice kinds;
  for (int16_t kind = 0; kind < kKinds; ++kind)
    kinds.Add(GetIndexedString(kFirstFormKindText + kind), kind);
  // Kinds count from 1, as items do. So the value of gLastKind is also its item, and HandleHit can
  // cast the item straight back to a kind.
  kinds.Select(static_cast<int32_t>(gLastKind));
  ShowChoice(Context(), kKind, std::move(kinds));
  ShowTemplates();
  ChooseFields(fFirst.groups);
  fIsNameTyped ? SetDialogTextVariable(Context(), kName, fFirst.name) : ProposeName();
}

void ADialNewForm::InitObjects() {
  ADialFieldSelect::InitObjects();
  UpdateButtons();
}

// A subtable stands alone above the tables.
void ADialNewForm::ShowTables() {
  NameChoice tables;
  const int16_t own = Table()->number;
  // The subtable and the line below it both get number 0, which HandleHit takes as no change of
  // table.
  if (own == 0) {
    tables.Add(GetTableDisplayName(Table()), 0);
    tables.Add("-", 0);
  }
  for (const VisibleTable& table : BuildVisibleTableList(ListOrder::kStructure))
    tables.Add(GetTableName(table.table), table.table);
  tables.SelectNumber(own);
  fTables = tables.numbers;
  ShowChoice(Context(), kTable, std::move(tables));
}

void ADialNewForm::ShowTemplates() {
  NameChoice templates;
  for (const SampleName& sample : ListSamples(fSample.kind)) templates.Add(sample.name, sample.id);
  templates.SelectNumber(fSample.id);
  fTemplates = templates.numbers;
  ShowChoice(Context(), kTemplate, std::move(templates));
}

// The sample has to be replaced first, because ShowTemplates lists the templates of its kind and
// selects its id. The buttons follow last, as the new template may be for paper or may be one that
// can't be deleted.
void ADialNewForm::LoadTemplate(int16_t id) {
  fSample = LoadSampleOrPlain(gLastKind, id);
  ShowTemplates();
  ADialFieldSelect::InitObjects();
  UpdateButtons();
}

void ADialNewForm::ProposeName() {
  if (!fIsNameTyped) SetDialogTextVariable(Context(), kName, FreeFormName(Table()));
}

void ADialNewForm::UpdateButtons() {
  const bool hasFields = !Groups().empty();
  EnableVariable("bCreateUse", hasFields && !fSample.IsOnPaper());
  // Templates with a negative id can be deleted, those with 0 or a positive one can't.
  EnableVariable("bDelete", fSample.id < 0);
}

void ADialNewForm::FieldsChanged() {
  ADialFieldSelect::FieldsChanged();
  UpdateButtons();
}

// --- What the designer does ---

void ADialNewForm::HandleDialogEvent(PView object, int32_t event) {
  if (event == kEventTextChange && DialogNameEquals(object, kName)) {
    fIsNameTyped = true;
    SetDialogTextVariable(Context(), "vMessage", {});
  }
  ADialFieldSelect::HandleDialogEvent(object, event);
}

int32_t ADialNewForm::HandleHit(DialogHit& hit) {
  if (hit.cancelled || HandleFieldHit()) return kNothing;
  if (IsHitObject(kKind)) {
    gLastKind = static_cast<FormKind>(GetDialogNumVariable(Context(), kKind));
    LoadTemplate(fDefaults.Of(gLastKind));
  } else if (IsHitObject(kTemplate)) {
    LoadTemplate(ChosenNumber(Context(), kTemplate, fTemplates));
  } else if (IsHitObject(kTable)) {
    const int16_t number = ChosenNumber(Context(), kTable, fTables);
    if (number == 0) return kNothing;
    // The table has to change before a name is proposed, since the proposal is made for Table().
    SetTable(GetTable(number));
    ProposeName();
    FieldsChanged();
  } else if (IsHitObject("bDelete")) {
    DeleteTemplate();
  }

  Result result = kNothing;
  if (IsHitObject("bCreateEdit")) result = Make(false);
  if (IsHitObject("bCreateUse")) result = Make(true);
  if (IsHitObject("bEmpty")) result = MakeEmpty();
  if (IsHitObject("bWizard")) result = Customise();
  // A failure in Make, MakeEmpty or Customise comes back as kNothing and so leaves the dialog
  // open.
  hit.ended = result != kNothing;
  return result;
}

// Nothing is deleted before the designer agrees. After a successful deletion id 0 is loaded, which
// also builds the list again without the deleted template.
void ADialNewForm::DeleteTemplate() {
  if (AlertDelete(nullptr, kAskDeleteTemplateText, {PView(fSample.name)}) &&
      DeleteSample(fSample.kind, fSample.id))
    LoadTemplate(0);
}

// Empty: no form can have what was typed, which the user is told.
PStr<31> ADialNewForm::TakeFreeName() {
  const PStr<31> name = TakeName(Context(), kName);
  const PStr<255> fault = FaultOfFormName(Table(), name);
  if (fault.IsEmpty()) return name;
  ShowFaultOf(Context(), kName, fault);
  return {};
}

// Whatever fails, the dialog stays with all that was chosen.
ADialNewForm::Result ADialNewForm::Make(bool isForUse) {
  const PStr<31> name = TakeFreeName();
  if (name.IsEmpty()) return kNothing;
  fMade = MakeFormFromSample(fSample, Table(), Groups(), {.name = name, .isForUse = isForUse});
  if (fMade == 0) return kNothing;
  // Remembered only after success, so that a failed attempt doesn't change which template comes up
  // next time.
  fDefaults.Remember(fSample);
  WriteSampleDefaults(fDefaults);
  return isForUse ? kUse : kEdit;
}

ADialNewForm::Result ADialNewForm::MakeEmpty() {
  const PStr<31> name = TakeFreeName();
  if (name.IsEmpty()) return kNothing;
  fMade = CreateEmptyForm(Table(), name, static_cast<int16_t>(fSample.kind));
  return fMade == 0 ? kNothing : kEdit;
}

// The name goes to the wizard as it stands, without the test in TakeFreeName. Form 0 means that
// the wizard made none, and this dialog stays open.
ADialNewForm::Result ADialNewForm::Customise() {
  const WizardResult shaped = RunFormWizard(Table(), fSample, Groups(), TakeName(Context(), kName));
  if (shaped.form == 0) return kNothing;
  fMade = shaped.form;
  return shaped.isForUse ? kUse : kEdit;
}

void Run(TableDefinition table, ChosenForm chosen = {}) {
  ADialNewForm dialog(table, std::move(chosen));
  const int32_t result = dialog.DoModal();
  if (result == ADialNewForm::kEdit)
    OpenDocument(kFormType, dialog.MadeForm(),
                 {.table = dialog.FormTable(), .form = dialog.MadeForm()});
  if (result == ADialNewForm::kUse) gProcessHost.ShowUserEnvironment();
}

bool HasChosenFields() { return ADialNewForm::gOpen && ADialNewForm::gOpen->HasChosenFields(); }

void KeepChosenForm(ProcessNumber) {
  // Chosen reads the live dialog, so it has to run before gOpen is cleared. Afterwards
  // HasChosenFields answers false without touching the dialog.
  if (HasChosenFields()) gKept.Keep(ADialNewForm::gOpen->Chosen(), false);
  ADialNewForm::gOpen = nullptr;
}

void ShowChosenForm() {
  std::optional<ChosenForm> chosen = gKept.TakeLatestOfOpenDatabase();
  // With nothing kept the table is empty and no dialog opens, so the move below is reached only
  // when there is a choice to move.
  const TableDefinition table = chosen ? GetTable(chosen->table) : TableDefinition();
  if (table) Run(table, std::move(*chosen));
}

}  // namespace

void RunNewFormDialog(TableDefinition table) {
  if (!table && CountTables() > 0) table = GetTable(1);
  if (table) Run(table);
}

void InstallNewFormDialog() {
  RegisterUnsavedWork({.whose = WorkOf::kDesigner,
                       .isThere = HasChosenFields,
                       .keep = KeepChosenForm,
                       .showAgain = ShowChosenForm});
}

}  // namespace zv
