/*
 * Keeps the look of method text in memory: styles and editor options in one object, the font in
 * another, both loaded on first use. Settings start from built-in values that stored bytes
 * overwrite; the font starts from the program's own and is then adjusted by preferences. Saving
 * either one raises gMethodStyleChanges, and the painter functions at the end apply what is
 * currently held.
 */
#include "lang/tokens/method_styles.h"

#include <algorithm>
#include <optional>

#include "platform/base/bytes.h"
#include "platform/draw/fonts.h"
#include "platform/files/resources.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

constexpr ResType kSettingsType = "MeP#"_4;
constexpr int16_t kSettings = 1000, kFontSettings = 128;

// The bottom layer: whatever the stored bytes don't cover keeps its value from here.
MethodEditorSettings PlainSettings() {
  MethodEditorSettings settings;
  const auto face = [&settings](DisplayClass display) -> uint8_t& {
    return settings.styles[static_cast<size_t>(display)].face;
  };
  face(DisplayClass::kMethod) = kFaceItalic;
  face(DisplayClass::kCommand) = face(DisplayClass::kKeyword) = kFaceBold;
  face(DisplayClass::kPluginCommand) = kFaceBold | kFaceItalic;
  face(DisplayClass::kConstant) = kFaceUnderline;
  settings.styles[static_cast<size_t>(DisplayClass::kUnresolved)].red = 255;
  return settings;
}

// Older versions stored fewer of the last bytes; what they lack stays as it is.
void ReadSettings(Handle stored, MethodEditorSettings& settings) {
  constexpr Size kShortest = 57;
  // A missing or shorter resource changes nothing at all, rather than replacing some of the
  // styles.
  if (!stored || GetHandleSize(stored) < kShortest) return;
  ByteReader bytes(*stored, GetHandleSize(stored));
  for (MethodTextStyle& style : settings.styles) {
    style.red = bytes.U8();
    style.green = bytes.U8();
    style.blue = bytes.U8();
    style.face = bytes.U8();
  }
  settings.showsLineNumbers = bytes.U8() != 0;
  settings.foldsBlocks = true;
  // These two flags are read only as a pair. If a single byte is left here, it is taken as the
  // indent step below.
  if (bytes.Left() >= 2) {
    settings.dragsText = bytes.U8() != 0;
    settings.foldsBlocks = bytes.U8() != 0;
  }
  if (bytes.Left() > 0) settings.indentStep = bytes.U8();
  if (bytes.Left() > 0) settings.completesNames = bytes.U8() != 0;
}

// The user's own, else those that the program brings.
MethodEditorSettings LoadSettings() {
  MethodEditorSettings settings = PlainSettings();
  const OwnedHandle own = ReadPrefResourceHandle(kSettingsType, kSettings, kPreferencesFile);
  // The program's resource counts only if the user has none; one of the user's that is too short
  // leads back to PlainSettings.
  ReadSettings(own ? own.get() : GetResource(kSettingsType, kSettings), settings);
  return settings;
}

// Loaded once and then changed only in place, so references to it stay valid while the program
// runs.
MethodEditorSettings& Settings() {
  static MethodEditorSettings settings = LoadSettings();
  return settings;
}

// The program's own: a row of entries, one for each kind of system.
MethodTextFont StandardFont() {
  // The name is read at byte 204 + 36 = 240, the size at 204 + 102 = 306.
  constexpr size_t kEntry = 3 * 68, kName = kEntry + 36, kSize = kEntry + 102;
  MethodTextFont font;
  if (const Handle styles = GetResource("Styl"_4, 805)) {
    ByteReader bytes(*styles, GetHandleSize(styles));
    bytes.Seek(kName);
    font.name = bytes.PString();
    bytes.Seek(kSize);
    font.size = bytes.U8();
    if (bytes.Ok() && font.name.Length() > 0 && font.size > 0) return font;
  }
  Str255 name;
  // Reached when the resource is missing, too short, or has an empty name or no size; name and
  // size are then both replaced.
  GetThemeFont(kThemeSmallSystemFont, 0, name, &font.size, nullptr);
  font.name = PView(name);
  return font;
}

MethodTextFont ChosenFont() {
  MethodTextFont font = StandardFont();
  font.size = ReadPrefShort("fsiz"_4, kFontSettings, font.size);
  PStr<255> name;
  if (ReadPrefPString("fnam"_4, kFontSettings, name) == 0 && name.Length() > 0) {
    font.name = name;
  } else if (const int16_t number = ReadPrefShort("fnum"_4, kFontSettings, 0); number != 0) {
    Str255 known;
    GetFontName(number, known);
    if (known[0] > 0) font.name = PView(known);
  }
  return font;
}

std::optional<MethodTextFont> gFont;  // nothing: the preferences have changed

}  // namespace

const MethodEditorSettings& GetMethodEditorSettings() { return Settings(); }

// The new settings hold in memory even if writing fails; the result only tells whether they were
// stored.
OSErr SaveMethodTextStyles(const MethodEditorSettings& settings) {
  Settings() = settings;
  ++gMethodStyleChanges;
  // Cut to the byte that is stored, so that memory agrees with the next load: 300 would become 44
  // in both.
  Settings().indentStep = static_cast<uint8_t>(settings.indentStep);
  ByteWriter bytes;
  for (const MethodTextStyle& style : settings.styles)
    for (const uint8_t part : {style.red, style.green, style.blue, style.face}) bytes.U8(part);
  // The order must match ReadSettings, and anything new belongs at the end, where shorter
  // resources simply lack it.
  bytes.U8(settings.showsLineNumbers);
  bytes.U8(settings.dragsText);
  bytes.U8(settings.foldsBlocks);
  bytes.U8(static_cast<uint8_t>(settings.indentStep));
  bytes.U8(settings.completesNames);
  const OwnedHandle stored(NewHandleOf(bytes.Data(), bytes.Size()));
  return WritePrefResourceHandle(kSettingsType, kSettings, stored.get(), kPreferencesFile);
}

// The reference is good only until SetMethodTextFontPrefs drops the cached font.
const MethodTextFont& GetMethodTextFont() {
  if (!gFont) gFont = ChosenFont();
  return *gFont;
}

void SetMethodTextFontPrefs(PView name, int16_t number, int16_t size) {
  WritePrefShort("fnum"_4, kFontSettings, number);
  WritePrefShort("fsiz"_4, kFontSettings, size);
  WritePrefPString("fnam"_4, kFontSettings, name);
  // Dropped after the writes, so the next request reads the new values.
  gFont.reset();
  ++gMethodStyleChanges;
}

void SetPainterMethodFont(VPainter& painter, double scale) {
  const MethodTextFont& font = GetMethodTextFont();
  painter.SetFontName(VText(font.name.View()));
  painter.SetTextSize(font.size * scale);
}

void SetPainterMethodStyle(VPainter& painter, DisplayClass display) {
  constexpr uint8_t kShown = kFaceBold | kFaceItalic | kFaceUnderline;
  const MethodTextStyle& style = GetMethodEditorSettings().StyleOf(display);
  // The face byte comes unchecked from the preferences; other bits in it don't reach the painter.
  painter.SetTextStyle(style.face & kShown);
  painter.SetTextColorRGB(style.Color());
}

}  // namespace zv
