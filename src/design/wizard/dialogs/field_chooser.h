// The base of the dialogs that make forms: all fields at the left, the chosen ones in their groups
// beside them, and the form as it will be. Each change shows at once.
#pragma once

#include <memory>

#include "data/structure/chooser_lists.h"
#include "data/structure/chooser_names.h"
#include "design/wizard/form_sample.h"
#include "shell/dialog_class.h"

namespace zv {

constexpr int32_t kLongestName = 31;  // of forms, groups and templates

class ADialFieldSelect : public ADialZv {
 protected:
  ADialFieldSelect(const char* formName, TableDefinition table);

  // The recipe by which the form is built.
  virtual const AFormSample& Sample() const = 0;

  void BeforeOpen() override;
  void InitObjects() override;
  void HandleDialogEvent(PView object, int32_t event) override;
  // The buttons between the lists. False: the hit was something else.
  bool HandleFieldHit();

  TableDefinition Table() const { return fTable; }
  void SetTable(TableDefinition table);  // nothing is chosen then
  AFieldGroupArray Groups() const { return BuildFieldGroupsFromList(*fChosen, fTable); }
  void ChooseFields(const AFieldGroupArray& groups);
  virtual void FieldsChanged() { UpdatePreview(); }

  // After any change of the recipe.
  void UpdatePreview();

 private:
  bool CanMakeGroups() const { return !Sample().IsList(); }
  void ShowFields();
  void ShowChosen();
  void UpdateButtons();
  void FollowStructure();
  void AddSelected(int32_t row);
  void Add();
  void AddAll();
  void AddGroup();
  void Move(int32_t target);

  TableDefinition fTable;
  FieldListKind fListKind = FieldListKind::kOwnFields;
  const std::unique_ptr<HList> fFields, fChosen;
  uint32_t fSeenChanges;
};

// --- For all of these dialogs ---

// Under its texts: an array whose selected element is shown.
void ShowChoice(DialogContext& dialog, PView variable, NameChoice choice);
int16_t ChosenNumber(DialogContext& dialog, PView variable, const std::vector<int16_t>& numbers);

void ShowInProportion(DialogContext& dialog, PView picture);  // no larger than it is
// The typed name as forms have them, which shows then.
PStr<31> TakeName(DialogContext& dialog, PView variable);
// In "vMessage". The entry has the focus then, and is selected whole.
void ShowFaultOf(DialogContext& dialog, PView variable, PView fault);
// Why no new template of the kind can have this name; empty: it can.
PStr<255> FaultOfTemplateName(FormKind kind, PView name);

}  // namespace zv
