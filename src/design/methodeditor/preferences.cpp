// The pages of the preferences on which users choose how methods look and what their editor does.
#include "design/methodeditor/preferences.h"

#include <algorithm>
#include <memory>

#include "lang/tokens/method_styles.h"
#include "platform/draw/font_families.h"
#include "resources/lang/method_styles.h"
#include "shell/dialog_rows.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/setting_choice.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

constexpr char kKinds[] = "vME_OKinds", kColor[] = "vME_Color", kFont[] = "xmethodfont",
               kSize[] = "MethodSize";

// All three boxes share the field `face`, with one bit each.
const DialogRow<MethodTextStyle> kFaces[] = {
    BitRow("cbME_Face405", &MethodTextStyle::face, kFaceBold),
    BitRow("cbME_Face406", &MethodTextStyle::face, kFaceItalic),
    BitRow("cbME_Face407", &MethodTextStyle::face, kFaceUnderline)};
const DialogRow<MethodEditorSettings> kSwitches[] = {
    FlagRow("vCBME_ShowLineNumber", &MethodEditorSettings::showsLineNumbers),
    FlagRow("vCBME_ExpandCollapse", &MethodEditorSettings::foldsBlocks),
    FlagRow("vCBME_AllowDrag", &MethodEditorSettings::dragsText),
    FlagRow("vCBME_NoTypeAhead", &MethodEditorSettings::completesNames)};

// There is one such dialog at a time.
struct {
  // A working copy. Hits on the page change it, and the real settings stay as they are until
  // Store.
  MethodEditorSettings settings;
  // The form is given the address of this list, so it has to live as long as the page shows it.
  std::unique_ptr<HList> kinds;
} gPage;
SettingChoice gIndentation("vME_Indentation"), gFontChoice(kFont);

// --- Kinds of text ---

size_t SelectedKind() {
  // Rows count from 1 and 0 means that none is selected, so row 3 gives index 2 and no selection
  // gives the first kind.
  return static_cast<size_t>(std::max(HListGetSelectedRow(*gPage.kinds), 1) - 1);
}

// Each in its own face and colour.
void ShowKinds(DialogContext& dialog) {
  for (size_t i = 0; i < MethodEditorSettings::kClasses; ++i) {
    HListItem& row = *HListGetRowItem(gPage.kinds.get(), static_cast<int32_t>(i + 1));
    row.style = gPage.settings.styles[i].face;
    HListSetItemColor(row, *gPage.kinds, RGBToLong(RGBFromLong(gPage.settings.styles[i].Color())));
  }
  SetDialogNumVariable(dialog, kKinds, AddrToRef(gPage.kinds.get()));
  ShowRows(dialog, kFaces, gPage.settings.styles[SelectedKind()]);
}

void ChooseColor(DialogContext& dialog) {
  MethodTextStyle& style = gPage.settings.styles[SelectedKind()];
  Rect button;
  if (!FindDialogObjectByName(dialog, kColor, button)) return;
  // The button's place is relative to the window, but the menu wants screen coordinates: a window
  // top of 100 and a button bottom of 60 give 160.
  const Rect content = GetWindowGlobalBounds(dialog.form->GetWindow());
  VColorMenu colors(static_cast<uint32_t>(style.Color()));
  const int32_t chosen = colors.PopUp({static_cast<int16_t>(content.top + button.bottom),
                                       static_cast<int16_t>(content.left + button.left)});
  if (chosen == 0) return;
  const uint32_t color = colors.ValueOf(chosen);
  // Red is in the lowest byte: 0x336699 gives red 0x99, green 0x66 and blue 0x33.
  style.red = static_cast<uint8_t>(color);
  style.green = static_cast<uint8_t>(color >> 8);
  style.blue = static_cast<uint8_t>(color >> 16);
}

// --- The page "Methods" ---

void Load(DialogContext& dialog) {
  constexpr int16_t kSteps[] = {10, 15, 20, 25, 30};
  // Starts from the settings in force and replaces the list of an earlier opening.
  gPage = {GetMethodEditorSettings(), std::make_unique<HList>()};
  // Appended in the order of the styles, so that row i + 1 stands for styles[i], as SelectedKind
  // and ShowKinds expect.
  for (size_t i = 0; i < MethodEditorSettings::kClasses; ++i)
    HListAppendNewItem(*gPage.kinds, {.text = GetIndexedString(kMethodColourTexts[i + 1]).View()});
  HListRebuildRows(*gPage.kinds);
  // Selected before ShowKinds, which sets the boxes for the faces by the selected row.
  HListSelectItem(*gPage.kinds, *HListGetRowItem(gPage.kinds.get(), 1));
  ShowKinds(dialog);
  ShowRows(dialog, kSwitches, gPage.settings);
  NameChoice steps;
  // The step itself is the number of each choice, so Store gets back 15 and not the second place.
  for (const int16_t step : kSteps) steps.Add(std::to_string(step), step);
  steps.SelectNumber(static_cast<int16_t>(gPage.settings.indentStep));
  gIndentation.Show(dialog, std::move(steps));
}

void Hit(DialogContext& dialog, PView object) {
  // Leaves before TakeRows: the boxes still show the faces of the kind selected before, and would
  // be written into the new one.
  if (DialogNameEquals(object, kKinds)) return ShowKinds(dialog);
  const bool hasFace = TakeRows(dialog, kFaces, gPage.settings.styles[SelectedKind()]);
  const bool isColor = DialogNameEquals(object, kColor);
  if (isColor) ChooseColor(dialog);
  if (hasFace || isColor) ShowKinds(dialog);
}

void Store(DialogContext& dialog) {
  TakeRows(dialog, kSwitches, gPage.settings);
  gPage.settings.indentStep = gIndentation.Changed(dialog).value_or(gPage.settings.indentStep);
  // Written if something differs, so closing the page unchanged stores nothing.
  if (gPage.settings != GetMethodEditorSettings()) SaveMethodTextStyles(gPage.settings);
}

// --- On the page of fonts ---

void LoadFont(DialogContext& dialog) {
  const MethodTextFont& font = GetMethodTextFont();
  NameChoice names;
  for (const FontFamily& family : FontFamilies()) {
    names.Add(family.name, family.number);
    // The font in use is found by its name. Positions count from 1, so the size just after adding
    // is the place of this one.
    if (family.name == font.name.View()) names.Select(static_cast<int32_t>(names.numbers.size()));
  }
  gFontChoice.Show(dialog, std::move(names));
  SetDialogNumVariable(dialog, kSize, font.size);
}

void StoreFont(DialogContext& dialog) {
  const MethodTextFont font = GetMethodTextFont();
  const std::optional<int16_t> chosen = gFontChoice.Changed(dialog);
  const auto size = static_cast<int16_t>(GetDialogNumVariable(dialog, kSize));
  if (!chosen && size == font.size) return;
  PStr<255> name = font.name;
  // If the size alone has changed, `chosen` is empty and equals no family's number. The old name
  // then stays, and 0 is passed as the number.
  for (const FontFamily& family : FontFamilies())
    if (family.number == chosen) name = family.name;
  SetMethodTextFontPrefs(name, chosen.value_or(0), size);
}

}  // namespace

// The second page has no handler for hits, because its choices are read when it is stored.
void InstallMethodPreferences() {
  RegisterPreferencePage(
      {.formPage = kMethodPreferences, .Load = Load, .Hit = Hit, .Store = Store});
  RegisterPreferencePage({.formPage = kFontPreferences, .Load = LoadFont, .Store = StoreFont});
}

}  // namespace zv
