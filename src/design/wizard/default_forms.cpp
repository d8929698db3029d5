/*
 * Gives a table its missing list or entry form without the user opening the wizard.
 * EnsureDefaultForms does the checks in order, from rights to missing forms, and lets MayMakeForms
 * ask before anything is locked. AddDefaultForm then makes one form at a time: it picks fields
 * with DefaultFields, takes the lock, loads a recipe with ChooseSample, and builds and stores. The
 * caller's answer travels through by pointer, so a choice for all tables outlives one call.
 * InstallFormWizard must run before the host can reach any of this.
 */
#include "design/wizard/default_forms.h"

#include <algorithm>

#include "data/structure/chooser_names.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "design/wizard/dialogs/new_form.h"
#include "design/wizard/make_form.h"
#include "net/link/keep_alive.h"
#include "net/protocol/resource_types.h"
#include "platform/files/file_types.h"
#include "resources/design/form_wizard.h"
#include "shell/dialog_class.h"
#include "shell/preferences/default_forms_setting.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/text_compare.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// An empty name matches no recipe, and neither does an unknown one. Both fall back to the recipe
// remembered as the default of this kind.
AFormSample ChooseSample(FormKind kind, PView name) {
  const std::vector<SampleName> samples = ListSamples(kind);
  const auto named = std::ranges::find_if(samples, [name](const SampleName& sample) {
    return !name.empty() && AreTextsEqual(PView(sample.name), name);
  });
  return LoadSampleOrPlain(kind,
                           named != samples.end() ? named->id : ReadSampleDefaults().Of(kind));
}

// A table without a form list has neither form, and number 0 in the list means the same. Any kind
// but kList is looked up as the input form.
bool IsMissing(TableDefinition table, FormKind kind) {
  const FormListRecord* forms = table.Forms();
  return !forms || (kind == FormKind::kList ? forms->outputForm : forms->inputForm) == 0;
}

// Another client that opens the table now makes the same form, and needs only a moment. A designer
// may take longer.
bool LockForms(DesignChange& change, TableDefinition table, FormKind kind) {
  // At most 8 waits of 15 ticks, 120 ticks in all besides the time spent in polling.
  constexpr int kTries = 8, kTicks = 15;
  for (int tries = 0; tries < kTries; ++tries) {
    if (change.TryLock(kTableFormsType, table->formList)) return true;
    if (gProcesses.MustStop()) return false;
    gProcesses.Delay(gProcesses.Current(), kTicks);
    gProcesses.Yield();
    PollServer();
    // Polling may have brought in the form of the client that held the lock. Then there is nothing
    // left to make, and false ends the attempt just as a timeout does.
    if (!IsMissing(table, kind)) return false;
  }
  return false;
}

// Nobody is asked or told: without a form the table shows as it did, and the next visit tries
// again. Another client may have been faster.
void AddDefaultForm(TableDefinition table, FormKind kind, PView recipe) {
  const AFieldGroupArray groups = DefaultFields(table, kind);
  // DefaultFields returns one group even when it found no field, so front() is valid here. Leaving
  // now keeps a table with nothing to show from being locked.
  if (groups.front().fields.empty()) return;
  DesignChange change({}, nullptr);
  if (!LockForms(change, table, kind)) return;
  AFormSample sample = ChooseSample(kind, recipe);
  sample.Set(kDynamicNames, true);  // nobody looks at them when a field gets another name
  const PStr<31> name = GetIndexedString(sample.IsList() ? kListFormNameText : kEntryFormNameText);
  int16_t id = 0;
  const OSErr error = StoreBuiltForm(change, BuildForm(sample, table, groups), table, groups,
                                     {name, UseOfForm::kOnlyIfMissing}, id);
  // Finish is called whether or not storing worked, and every failure reaches it as the same code.
  if (change.Finish(error == 0 ? OSErr{0} : kErrBusy)) PollServer();
}

// --- Whether to make them ---

constexpr char kMessage[] = "vMessage";

// Asks about one table. The values that HandleHit returns are those that MayMakeForms compares
// with the result of DoModal.
class ADialCreateDefaultForms final : public ADialZv {
 public:
  enum Answer : int32_t { kNo, kYes, kYesForAll, kNoForAll };

  explicit ADialCreateDefaultForms(TableDefinition table)
      : ADialZv("Create Default Forms"), fTable(table->number) {}

 protected:
  void BeforeOpen() override {
    const PStr<255> question = GetIndexedString(kAskMakeFormsText);
    // find gives npos without a mark, and min turns that into the length, so "place < size" means
    // found. In "Forms for ^1?" the mark is at 10, and its two characters give way to the table
    // name.
    const size_t place = std::min(question.View().find("^1"), question.View().size());
    std::string text(question.View());
    if (place < text.size()) text.replace(place, 2, InTableMarks(GetTableName(fTable)).View());
    SetDialogTextVariable(Context(), kMessage, text);
  }

  // Every hit ends the dialog, and whatever is not one of the three named buttons counts as no for
  // this table.
  int32_t HandleHit(DialogHit& hit) override {
    hit.ended = true;
    if (IsHitObject("bOK")) return kYes;
    if (IsHitObject("bYesForAll")) return kYesForAll;
    return IsHitObject("bNoForAll") ? kNoForAll : kNo;
  }

 private:
  const int16_t fTable;
};

// Only answers for all tables are written to `answer`, whether they come from the preference or
// from the dialog. A plain yes or no leaves it at kAskEachTime, so the next table asks again. With
// yes for the first table and yes for all at the second, the third is done without a dialog.
bool MayMakeForms(TableDefinition table, DefaultFormsAnswer& answer) {
  if (answer == DefaultFormsAnswer::kAskEachTime) {
    switch (kDefaultFormsSetting.Read()) {
      case kNeverMakeDefaultForms: answer = DefaultFormsAnswer::kNoForAll; break;
      case kAlwaysMakeDefaultForms: answer = DefaultFormsAnswer::kYesForAll; break;
      default:
        switch (ADialCreateDefaultForms(table).DoModal()) {
          case ADialCreateDefaultForms::kYes: return true;
          case ADialCreateDefaultForms::kYesForAll: answer = DefaultFormsAnswer::kYesForAll; break;
          case ADialCreateDefaultForms::kNoForAll: answer = DefaultFormsAnswer::kNoForAll; break;
          default: return false;
        }
    }
  }
  return answer == DefaultFormsAnswer::kYesForAll;
}

}  // namespace

// One group in the order of the structure, with field numbers counted from 1. Pictures are left
// out of lists only; entry forms get them.
std::vector<AFieldGroup> DefaultFields(TableDefinition table, FormKind kind) {
  AFieldGroup all;
  for (int16_t i = 1; i <= table.FieldCount(); ++i) {
    const FieldRecord& field = table.Field(i);
    const bool isTooHigh = field.type == kPictureField && IsListKind(kind);
    if (IsFormField(table, i) && !field.IsInvisible() && !isTooHigh) all.fields.push_back({0, i});
  }
  return {all};
}

// Without an `answer` to fill nobody is asked, and the missing forms are made at once.
void EnsureDefaultForms(TableDefinition table, DefaultFormsAnswer* answer,
                        const DefaultFormNames& recipes) {
  const bool mayDesign = HasDesignAccess() && !gCompiledVariables.AreUsed();
  // The test for a table must stay ahead of the last one, which reads its number.
  if (!table || !mayDesign || !CanModifyModuleObject(kTableType, table->number)) return;
  const bool needsList = IsMissing(table, FormKind::kList);
  const bool needsEntry = IsMissing(table, FormKind::kEntry);
  if ((!needsList && !needsEntry) || table.FieldCount() == 0) return;
  // Asked only when a form is missing and there are fields for it, so that no dialog appears for
  // nothing. One answer covers both forms.
  if (answer && !MayMakeForms(table, *answer)) return;
  if (needsList) AddDefaultForm(table, FormKind::kList, recipes.output);
  if (needsEntry) AddDefaultForm(table, FormKind::kEntry, recipes.input);
}

void InstallFormWizard() {
  gDesignHost.EnsureDefaultForms = EnsureDefaultForms;
  InstallNewFormDialog();
}

}  // namespace zv
