/*
 * Reads, checks and stores the interface font and its size, and puts them into gSettings while a
 * database is open. The dialog page, the opening of a database and the storing all read through
 * ReadFonts, so each gets sizes already scaled and an interface size within range, or the usual
 * fonts. When the database closes, UseFonts goes back to the usual ones.
 */
#include "shell/preferences/font_settings.h"

#include "net/link/database_steps.h"
#include "net/link/request_link.h"
#include "platform/draw/font_families.h"
#include "resources/forms/shell/preferences.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "shell/preferences/setting_choice.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

constexpr char kSize[] = "regulsize";
constexpr ResType kFonts = "xfon"_4;
constexpr int16_t kLeastSize = 8, kMostSize = 18;

SettingChoice gFont("xdeffont");  // there is one such dialog at a time
int32_t gShownSize;

struct StoredFonts {
  be16 font, size;
  be16 largeSize, secondFont, secondSize;  // of design windows
  be16 isScaled;                           // the sizes count three quarters
  be16 filler[9];
};
// The struct is read and written as raw bytes, 15 fields of two bytes each; a field of another
// width would shift what is stored.
static_assert(sizeof(StoredFonts) == 30);

StoredFonts UsualFonts() {
  const Settings usual;
  StoredFonts fonts{};
  fonts.font = usual.interfaceFont;
  fonts.size = usual.interfaceFontSize;
  fonts.largeSize = 12;
  fonts.secondFont = 4;
  fonts.secondSize = 9;
  return fonts;
}

// The usual ones, too, when what is stored makes no sense.
StoredFonts ReadFonts() {
  StoredFonts fonts;
  if (ReadPrefResource(kFonts, 0, &fonts, sizeof fonts, kStructurePreferences) != 0)
    return UsualFonts();
  if (fonts.isScaled != 0)
    for (be16* size : {&fonts.size, &fonts.largeSize, &fonts.secondSize})
      *size = static_cast<int16_t>(*size * 3 / 4);
  // Scaled sizes become real ones once, 16 turning into 12. The mark must go, or a record written
  // back by Store would be scaled again at the next read.
  fonts.isScaled = 0;
  // Tested after the scaling: a scaled 10 has become 7, below kLeastSize, and the whole record
  // gives way to the usual one.
  const bool isSound = fonts.font >= 0 && fonts.size >= kLeastSize && fonts.size <= kMostSize;
  return isSound ? fonts : UsualFonts();
}

void UseFonts(const StoredFonts& fonts) {
  gSettings.interfaceFont = fonts.font;
  gSettings.interfaceFontSize = fonts.size;
}

void Load(DialogContext& dialog) {
  const StoredFonts fonts = ReadFonts();
  NameChoice names;
  names.Add(GetIndexedString(kSystemFontText), 0);
  names.Add(GetIndexedString(kProgramFontText), 1);
  for (const FontFamily& family : FontFamilies()) names.Add(family.name, family.number);
  names.SelectNumber(fonts.font);
  gFont.Show(dialog, std::move(names));
  gShownSize = fonts.size;
  SetDialogNumVariable(dialog, kSize, gShownSize);
}

void Store(DialogContext& dialog) {
  // Read again, so that the fields of design windows are written back along with the change.
  StoredFonts fonts = ReadFonts();
  const std::optional<int16_t> font = gFont.Changed(dialog);
  const int32_t size = GetDialogNumVariable(dialog, kSize);
  if (!font && size == gShownSize) return;
  fonts.font = font.value_or(fonts.font);
  if (size != gShownSize) fonts.size = static_cast<int16_t>(size);
  // The running program takes the new font only once it is stored.
  if (WritePrefResource(kFonts, 0, &fonts, sizeof fonts, kStructurePreferences) == 0)
    UseFonts(fonts);
}

}  // namespace

std::string FontsOfNewStructure() { return std::string(BytesOf(UsualFonts())); }

void InstallFontSettings() {
  RegisterPreferencePage({.formPage = kFontPreferences, .Load = Load, .Store = Store});
  AtDatabaseOpen(kReadDatabaseSettings, [] {
    UseFonts(ReadFonts());
    return true;
  });
  AtDatabaseClose(kReleaseCaches, [](bool) { UseFonts(UsualFonts()); });
}

}  // namespace zv
