// The page of the preferences on which designers choose how forms open in their editor.
#include <string>
#include <vector>

#include "design/formeditor/edit/kind_templates.h"
#include "design/formeditor/editor_options.h"
#include "platform/ui/ui_events.h"
#include "resources/design/form_editor.h"
#include "shell/dialog_form.h"
#include "shell/dialog_rows.h"
#include "shell/preferences/preference_pages.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr char kColour[] = "vfe_color", kMarks[] = "defaut_shield", kForget[] = "bDelTemplate";

// The lambda has to return a reference, as the row also writes through it when the dialog is
// stored; a copy would lose the change.
DialogRow<FormEditorOptions> DisplayRow(const char* box, bool EditorDisplay::*shows) {
  return FlagRow(
      box, [=](FormEditorOptions & options) -> auto& { return options.display.*shows; });
}
// One table for both directions: Load shows the options through it and Store takes them back, so a
// plain option needs only a row here. The colour and the marks have no row and are handled by hand
// in both.
const DialogRow<FormEditorOptions> kRows[] = {
    FlagRow("fe_autoMagnet", &FormEditorOptions::snaps),
    NumberRow("fe_pas_deplacement", &FormEditorOptions::step, {1, 500}),
    DisplayRow("fe_affichage_1", &EditorDisplay::margin),
    DisplayRow("fe_affichage_2", &EditorDisplay::rulers),
    DisplayRow("fe_affichage_3", &EditorDisplay::pageBreaks),
    DisplayRow("fe_affichage_4", &EditorDisplay::inheritedForm),
    DisplayRow("fe_affichage_5", &EditorDisplay::bands),
    DisplayRow("fe_affichage_6", &EditorDisplay::backgroundPage),
    DisplayRow("fe_affichage_7", &EditorDisplay::bandLabels)};

// Load sets it, Hit changes it and Store puts it into the options, so a colour picked in the menu
// takes effect only when the page is stored.
RGBColor gColour;  // as the open dialog has it

void Load(DialogContext& dialog) {
  FormEditorOptions options = GetFormEditorOptions();
  gColour = options.bandColour;
  ShowRows(dialog, kRows, options);
  SetDialogNumVariable(dialog, kMarks, ChoiceOfMarks(options.display.marks));
}

// Acts as soon as the user agrees; Store has no part in it, so leaving the page without storing
// doesn't bring the templates back.
void AskAndForgetTemplates(DialogContext& dialog) {
  if (AlertOK(dialog.form->GetWindow(), GetIndexedString(kAskForgetTemplatesText)))
    ForgetKindTemplates();
}

void Hit(DialogContext& dialog, PView object) {
  const auto isOn = [&](const char* box) { return GetDialogNumVariable(dialog, box) != 0; };
  // Labels without their lines would stand for nothing.
  if (DialogNameEquals(object, "fe_affichage_7") && isOn("fe_affichage_7"))
    SetDialogNumVariable(dialog, "fe_affichage_5", 1);
  if (DialogNameEquals(object, kForget)) return AskAndForgetTemplates(dialog);
  if (!DialogNameEquals(object, kColour)) return;
  VColorMenu colours(static_cast<uint32_t>(LongFromRGB(gColour)));
  Point mouse;
  GetGlobalMouse(&mouse);
  // Zero means that nothing was chosen, and the colour stays.
  if (const int32_t chosen = colours.PopUp(mouse))
    gColour = RGBFromLong(static_cast<int32_t>(colours.ValueOf(chosen)));
}

void Store(DialogContext& dialog) {
  // Starts from the current options rather than from empty ones, because the page doesn't show all
  // of them: display.texts, for one, has no row and would be reset.
  FormEditorOptions options = GetFormEditorOptions();
  TakeRows(dialog, kRows, options);
  options.bandColour = gColour;
  options.display.marks = MarksOfChoice(GetDialogNumVariable(dialog, kMarks));
  SetFormEditorOptions(options);
}

}  // namespace

// The page has to be registered before the preferences can show it; the three functions then work
// together through gColour, which holds the colour of one open dialog at a time.
void InstallFormPreferences() {
  RegisterPreferencePage({.formPage = kFormPreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
