/*
 * Finds and changes the objects of a dialog's form, chosen by their own name or by that of their
 * variable. Finding asks the form directly. Changes go through ChangeObjects, which makes the
 * dialog's variables current while the form works and does nothing when there is no form.
 */
#include "shell/dialogs/dialog_parts.h"

namespace zv {
namespace {

bool Find(DialogContext& dialog, ObjectsBy by, PView name, Rect& bounds) {
  // Cleared first, so that without a form the caller does not go on with an old rectangle.
  bounds = {};
  return dialog.form && dialog.form->FindObject(by, name, bounds);
}

// With the dialog's variables, which the objects show.
template <class Change>
void ChangeObjects(DialogContext& dialog, const Change& change) {
  if (!dialog.form) return;
  const StDialogContext context(dialog);
  // Runs inside the scope above, which puts the former variables back as soon as the change
  // returns.
  change(*dialog.form);
}

}  // namespace

bool FindDialogObjectByName(DialogContext& dialog, PView name, Rect& bounds) {
  return Find(dialog, ObjectsBy::kName, name, bounds);
}
bool FindDialogObjectByVariable(DialogContext& dialog, PView name, Rect& bounds) {
  return Find(dialog, ObjectsBy::kVariable, name, bounds);
}

void SetDialogObjectNameFromVariable(DialogContext& dialog, PView variable) {
  ChangeObjects(dialog, [&](DialogForm& form) { form.SetObjectName(variable, variable); });
}

void EnableDialogVariableObjects(DialogContext& dialog, PView variable, bool enable) {
  ChangeObjects(dialog, [&](DialogForm& form) {
    form.EnableObjects(ObjectsBy::kVariable, variable, enable);
  });
}

void DisableDialogPage(DialogContext& dialog, int16_t page) {
  ChangeObjects(dialog, [page](DialogForm& form) { form.DisablePage(page); });
}

void ShowDialogVariableObjects(DialogContext& dialog, PView variable, bool show) {
  ChangeObjects(dialog,
                [&](DialogForm& form) { form.ShowObjects(ObjectsBy::kVariable, variable, show); });
}

// Goes by the object's own name, where ShowDialogVariableObjects goes by the variable.
void ShowDialogNamedObject(DialogContext& dialog, PView name, bool show) {
  ChangeObjects(dialog, [&](DialogForm& form) { form.ShowObjects(ObjectsBy::kName, name, show); });
}

void SetDialogVariableEntryLimit(DialogContext& dialog, PView variable, DialogForm::Limit which,
                                 const EntryLimit& limit) {
  ChangeObjects(dialog, [&](DialogForm& form) { form.SetEntryLimit(variable, which, limit); });
}

void SetDialogObjectFormat(DialogContext& dialog, PView variable, PView format) {
  ChangeObjects(dialog, [&](DialogForm& form) { form.SetEntryFormat(variable, format); });
}

void SetDialogObjectLook(DialogContext& dialog, PView name, ObjectsBy by, PView text) {
  // Needs an open dialog, while the other changes here need only a form and so can be made before
  // opening. A text given too early is dropped and not kept for later.
  if (dialog.isOpen)
    ChangeObjects(dialog, [&](DialogForm& form) { form.SetObjectText(by, name, text); });
}

}  // namespace zv
