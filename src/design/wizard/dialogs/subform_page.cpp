// The page "Related Records": a list of them in the form, with a list form that their table has or
// that is made together with the new one.
#include <algorithm>
#include <string>

#include "design/common/stored_forms.h"
#include "design/wizard/dialogs/wizard_page.h"
#include "design/wizard/sample_store.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/form_events.h"
#include "resources/forms/wizard/dialogs.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// The same names serve as dialog variables for Set and IsOn and as object names for Enable and
// IsHit.
constexpr char kHasSubform[] = "bAddSubform", kTables[] = "tLinkFile", kUsesForm[] = "gUseForm",
               kMakesForm[] = "gCreateForm", kForms[] = "vIncForm", kNewName[] = "vNewSubForm",
               kTemplates[] = "tSubFormTemplate", kFields[] = "tLinkedFiel";

// Fill preselects it, also when the recipe already names another template.
constexpr int16_t kNarrowList = 856;  // the template that suits lists in forms

// Ties a check box to its bit in the recipe's options. isForPaper says on which sort of form the
// box can be used; Update compares it with the form's own sort.
struct OptionBox {
  const char* variable;
  SubformChoice::Option option;
  bool isForPaper;
};
constexpr OptionBox kBoxes[] = {{"bAddLinkBut", SubformChoice::kWithButtons, false},
                                {"bEnterInList", SubformChoice::kEntersInList, false},
                                {"bMultipleSelection", SubformChoice::kSelectsSeveral, false},
                                {"sVariable", SubformChoice::kVariableFrame, true},
                                {"sFixedM", SubformChoice::kFixedMultiple, true},
                                {"sFixedT", SubformChoice::kFixedTruncated, true}};

class SubformPage final : public WizardPage {
 public:
  explicit SubformPage(ADialFormWizard& wizard) : WizardPage(wizard, kRelatedPage) {}

  // The tables must be shown first, because ShowRelatedTable at the end asks the dialog which of
  // them is chosen and fills the forms, the name and the fields from that.
  void Fill() override {
    NameChoice tables;
    FillRelatedTablesArray(tables, fWizard.FormTable());
    if (Recipe().subform.table != 0) tables.SelectNumber(Recipe().subform.table);
    // Kept before the choice is moved into the dialog: ChosenNumber needs the numbers later to
    // turn the chosen row back into a table.
    fTables = tables.numbers;
    ShowChoice(fWizard.Dialog(), kTables, std::move(tables));

    NameChoice templates;
    for (const SampleName& sample : ListSamples(FormKind::kList))
      templates.Add(sample.name, sample.id);
    templates.SelectNumber(kNarrowList);
    fTemplates = templates.numbers;
    ShowChoice(fWizard.Dialog(), kTemplates, std::move(templates));

    SubformChoice& subform = Recipe().subform;
    // Table 0 means that the recipe has no such list yet, so the boxes start with defaults. These
    // cover screen and paper alike, three bits for the one and kVariableFrame for the other, and
    // Update leaves only the suitable boxes usable.
    if (subform.table == 0)
      subform.options = SubformChoice::kWithButtons | SubformChoice::kEntersInList |
                        SubformChoice::kSelectsSeveral | SubformChoice::kVariableFrame;
    for (const OptionBox& box : kBoxes)
      fWizard.Set(box.variable, (subform.options & box.option) != 0);
    fWizard.Set(kHasSubform, subform.table != 0);
    ShowRelatedTable();
  }

  // Whether there is a list comes from the recipe, but whether its form is to be made comes from
  // the dialog. So Read has to run before this whenever the user has changed something.
  void Update() override {
    const bool isOn = Recipe().subform.table != 0, makesForm = fWizard.IsOn(kMakesForm);
    const bool isOnPaper = Recipe().IsOnPaper();
    fWizard.Enable(kHasSubform, !fTables.empty());
    fWizard.Enable(kTables, !fTables.empty());
    fWizard.Enable(kUsesForm, isOn && !fForms.empty());
    // An existing form can be picked only while none is to be made, and only if the table has one.
    fWizard.Enable(kForms, isOn && !makesForm && !fForms.empty());
    fWizard.Enable(kMakesForm, isOn);
    for (const char* variable : {kNewName, kTemplates, kFields})
      fWizard.Enable(variable, isOn && makesForm);
    // Disabling a box doesn't clear it: Read still collects its bit, so the options of the other
    // sort of form stay in the recipe.
    for (const OptionBox& box : kBoxes)
      fWizard.Enable(box.variable, isOn && box.isForPaper == isOnPaper);
  }

  // First the objects that depend on the hit one are brought in line, then Read takes all into the
  // recipe, and last Update goes by the recipe.
  void TakeHit() override {
    if (fWizard.IsHit(kTables)) {
      // Picking a table switches the list on. The forms, name and fields must be those of the new
      // table before Read looks at them.
      fWizard.Set(kHasSubform, 1);
      ShowRelatedTable();
    }
    if (fWizard.IsHit(kForms)) fWizard.Set(kUsesForm, 1), fWizard.Set(kMakesForm, 0);
    Read();
    Update();
  }

  // A click gives a field the next number, or takes its number away.
  bool TakeEvent(PView object, int32_t event) override {
    const bool isName = DialogNameEquals(object, kNewName) && event == kEventTextChange;
    const bool isField = DialogNameEquals(object, kFields) && event == kEventClick;
    if (isField) {
      ToggleItemNumber(*fFields);
      SetDialogNumVariable(fWizard.Dialog(), kFields, AddrToRef(fFields.get()));
    }
    // Read changes only the recipe. The wizard sees the difference after a taken event and then
    // calls Update of its pages.
    if (isName || isField) Read();
    return isName || isField;
  }

  Fault GetFault() override {
    const SubformChoice& subform = Recipe().subform;
    // An existing form already has its name, so only the name of a new one is checked.
    if (subform.table == 0 || !subform.newForm) return {};
    return {FaultOfFormName(RelatedTable(), subform.listForm), kNewName};
  }

 private:
  // Goes by the dialog, not the recipe, so it gives the newly picked table even before Read has
  // run. Without a choice the definition is empty, which callers must test.
  TableDefinition RelatedTable() const {
    SubformRecord subform;
    subform.source = ChosenNumber(fWizard.Dialog(), kTables, fTables);
    return subform.source ? GetSubformTable(subform, fWizard.FormTable()) : TableDefinition();
  }

  void ShowRelatedTable() {
    const TableDefinition table = RelatedTable();
    const FormListRecord* list = table ? table.Forms() : nullptr;
    NameChoice forms;
    if (table) FillFormNameArray(forms, table, list ? int16_t{list->outputForm} : int16_t{0});
    fForms = forms.numbers;
    ShowChoice(fWizard.Dialog(), kForms, std::move(forms));
    // A table without forms leaves no other way than making one. Otherwise the recipe's last state
    // decides, so a wish for a new form outlives a change of table.
    const bool makesForm = fForms.empty() || Recipe().subform.newForm.has_value();
    fWizard.Set(kUsesForm, !makesForm);
    fWizard.Set(kMakesForm, makesForm);
    SetDialogTextVariable(fWizard.Dialog(), kNewName, table ? FreeListName(table) : PStr<31>());
    if (table)
      BuildTableFieldList(table, FieldListKind::kOwnFields, kWithoutSubtables | kWithoutBlobs,
                          *fFields);
    // The dialog gets a reference to the list that this page owns, so the list must live as long
    // as the dialog shows it.
    SetDialogNumVariable(fWizard.Dialog(), kFields, AddrToRef(fFields.get()));
  }

  // "List", or "List 2" if the table has one.
  static PStr<31> FreeListName(TableDefinition table) {
    const PStr<31> name = GetIndexedString(kRelatedListNameText);
    PStr<31> free = name;
    // With "List" and "List 2" taken, the first round tries "List 2", the second "List 3", which
    // is free and returned.
    for (int number = 2; FindTableFormByName(table, free) != 0; ++number)
      free = std::string(name.View()) + " " + std::to_string(number);
    return free;
  }

  // Rebuilds the recipe's part from the dialog as a whole; nothing is added to an earlier state,
  // so it can run after any change.
  void Read() {
    SubformChoice& subform = Recipe().subform;
    subform.table =
        fWizard.IsOn(kHasSubform) ? ChosenNumber(fWizard.Dialog(), kTables, fTables) : int16_t{0};
    subform.options = 0;
    for (const OptionBox& box : kBoxes)
      if (fWizard.IsOn(box.variable)) subform.options |= box.option;
    // Cleared before the early returns, so that neither a list switched off nor an existing form
    // leaves an old new form behind.
    subform.newForm.reset();
    const TableDefinition table = RelatedTable();
    // listForm keeps its last value here; it is table 0 that says there is no list.
    if (subform.table == 0 || !table) return;
    if (!fWizard.IsOn(kMakesForm)) {
      const int16_t form = ChosenNumber(fWizard.Dialog(), kForms, fForms);
      // Forms count from 1 to FormCount; no choice, or a number beyond, gives an empty name.
      subform.listForm =
          form > 0 && form <= table.FormCount() ? PStr<31>(table.Form(form).name) : PStr<31>();
      return;
    }
    subform.listForm = TypedName();
    subform.newForm = {.recipe = ChosenNumber(fWizard.Dialog(), kTemplates, fTemplates),
                       .fields = ChosenFields()};
  }

  PStr<31> TypedName() {
    PStr<255> name;
    fWizard.GetEditedText(kNewName, name);
    return PStr<31>(name);
  }

  // In the order of their numbers; without any all that there are.
  std::vector<int16_t> ChosenFields() const {
    std::vector<const HListItem*> items;
    for (const HListItem* item = fFields->items.first; item; item = item->next)
      if (CountNumberedItems(*fFields) == 0 || item->mark > 0) items.push_back(item);
    // Marks 2, 0 and 1 on the fields A, B and C give C, A. When nothing is numbered all items are
    // taken, and the stable sort leaves equal marks in list order.
    std::ranges::stable_sort(items, {}, &HListItem::mark);
    std::vector<int16_t> fields;
    for (const HListItem* item : items) fields.push_back(PlaceOfItem(*item).field);
    return fields;
  }

  // The numbers behind the rows of the three choices; each must be replaced together with the
  // choice that is shown.
  std::vector<int16_t> fTables, fForms, fTemplates;
  const std::unique_ptr<HList> fFields = std::make_unique<HList>();
};

}  // namespace

std::unique_ptr<WizardPage> NewSubformPage(ADialFormWizard& wizard) {
  return std::make_unique<SubformPage>(wizard);
}

}  // namespace zv
