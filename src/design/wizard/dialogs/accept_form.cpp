/*
 * Makes the form at the end of the wizard and then, if wanted, stores its recipe.
 * RunAcceptFormDialog runs the dialog and returns its result, which keeps form number 0 until a
 * form was made. A hit that ends the dialog goes through Make, which checks the names, makes the
 * form and calls KeepRecipe last. A fault in a name takes the end back, so the user can correct it
 * in the same dialog.
 */
#include "design/wizard/dialogs/accept_form.h"

#include "design/common/stored_forms.h"
#include "design/wizard/build_form.h"
#include "design/wizard/dialogs/field_chooser.h"
#include "design/wizard/sample_store.h"
#include "forms/model/runtime/form_events.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// The last three are switches. Only kChanges and kAdds are ever read, so with both off no template
// is stored.
constexpr char kName[] = "vName", kTemplate[] = "vNewSample", kKeepsNone[] = "dNo",
               kChanges[] = "dUpdate", kAdds[] = "dYes";

// Holds the recipes and the groups by reference, so they must outlive the dialog. The name is
// copied.
class ADialAcceptForm final : public ADialZv {
 public:
  ADialAcceptForm(TableDefinition table, const AFormSample& sample, const AFormSample& before,
                  const AFieldGroupArray& groups, PView name)
      : ADialZv("AcceptLayout"),
        fTable(table),
        fSample(sample),
        fBefore(before),
        fGroups(groups),
        fName(name) {}

  const WizardResult& Result() const { return fResult; }

 private:
  void BeforeOpen() override {
    SetDialogTextVariable(Context(), kName, fName);
    SetDialogTextVariable(Context(), "vSampleName", fSample.name);
    PStr<31> next = fSample.name;
    // Cut to 31 - 2 = 29 characters, so that the suggested name still fits when " 2" is added.
    TruncatePString(next, kLongestName - 2);
    SetDialogTextVariable(Context(), kTemplate, std::string(next.View()) + " 2");
    SetDialogNumVariable(Context(), kKeepsNone, 1);
  }

  void InitObjects() override {
    // Built-in recipes cannot be overwritten, but they can still be kept under a new name.
    EnableObject(kChanges, !fSample.IsBuiltIn());
    EnableObject(kTemplate, false);
    EnableVariable("bCreateUse", !fSample.IsOnPaper() && !fGroups.empty());
    GotoDialogObject(Context(), kName);
  }

  void HandleDialogEvent(PView, int32_t event) override {
    if (event == kEventTextChange) SetDialogTextVariable(Context(), "vMessage", {});
  }

  bool IsOn(PView variable) { return GetDialogNumVariable(Context(), variable) != 0; }

  // "bCreateUse" is handled here even when it does not end the dialog by itself. Other hits that
  // do not end it only open or close the entry for the template name. For the rest the result of
  // Make decides whether the dialog ends.
  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    if (!hit.ended && !IsHitObject("bCreateUse")) {
      EnableObject(kTemplate, IsOn(kAdds));
      if (IsHitObject(kAdds)) GotoDialogObject(Context(), kTemplate);
      return 0;
    }
    hit.ended = Make(IsHitObject("bCreateUse"));
    return hit.ended;
  }

  // The recipe is kept once there is a form.
  bool Make(bool isForUse) {
    const PStr<31> name = TakeName(Context(), kName), newTemplate = TakeName(Context(), kTemplate);
    if (const PStr<255> fault = FaultOfFormName(fTable, name); !fault.IsEmpty()) {
      ShowFaultOf(Context(), kName, fault);
      return false;
    }
    // Both names must be right before the form is made. A fault found later would keep the dialog
    // open with a form already stored, and the next try would make a second one.
    if (IsOn(kAdds)) {
      if (const PStr<255> fault = FaultOfTemplateName(fSample.kind, newTemplate);
          !fault.IsEmpty()) {
        ShowFaultOf(Context(), kTemplate, fault);
        return false;
      }
    }
    fResult.form = MakeFormFromSample(fSample, fTable, fGroups, {name, isForUse});
    fResult.isForUse = isForUse;
    // isForUse is set even when no form came out, so a reader of the result must look at the form
    // number first.
    if (fResult.form == 0) return false;
    KeepRecipe(newTemplate);
    return true;
  }

  void KeepRecipe(PView newTemplate) {
    AFormSample kept = fSample;
    // The form that it makes belongs to this one alone.
    kept.subform.newForm.reset();
    // Somebody may have deleted the template meanwhile.
    const bool isNew = IsOn(kAdds) || (IsOn(kChanges) && !SaveSampleOverStored(kept, fBefore));
    // Saving over the stored template is tried only if kAdds is off. If that fails, the recipe is
    // saved as a new template under its old name.
    if (isNew) {
      const int16_t id = SaveSampleAsNew(kept, IsOn(kAdds) ? newTemplate : PView(fSample.name));
      if (id == 0) return;
      kept.id = id;
    }
    // Runs also when no template was stored, so the recipe just used becomes the remembered one. A
    // new number must be in `kept` by now, since defaults are later loaded by number. After a
    // failed save the old defaults stay.
    SampleDefaults defaults = ReadSampleDefaults();
    defaults.Remember(kept);
    WriteSampleDefaults(defaults);
  }

  const TableDefinition fTable;
  const AFormSample &fSample, &fBefore;
  const AFieldGroupArray& fGroups;
  const PStr<31> fName;
  WizardResult fResult;
};

}  // namespace

WizardResult RunAcceptFormDialog(TableDefinition table, const AFormSample& sample,
                                 const AFormSample& before, const AFieldGroupArray& groups,
                                 PView name) {
  ADialAcceptForm dialog(table, sample, before, groups, name);
  dialog.DoModal();
  return dialog.Result();
}

}  // namespace zv
