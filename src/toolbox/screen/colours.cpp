/*
 * Translates between colour numbers, packed 24-bit values and the 16-bit parts of QuickDraw, and
 * sets the colours of the current port. Numbers 0 to 7 are looked up in fixed tables, higher ones
 * in a palette that is loaded on demand. A set of interface colours is kept beside this and
 * changes only when one of the update functions is called.
 */
#include "toolbox/screen/colours.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_screen.h"
#include "platform/files/resources.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// A number from 0 to 7 picks its colour here and in kClassicColours, so the order of both must
// agree. These have red in the highest of the three bytes.
constexpr int32_t kStandardColours[] = {0x000000, 0xFFFFFF, 0xDD0806, 0x008011,
                                        0x0000D4, 0x02ABEA, 0xF20884, 0xFCF305};
constexpr int32_t kClassicColours[] = {33, 30, 205, 341, 409, 273, 137, 69};  // of ForeColor

constexpr int16_t kPalette = 1010;
constexpr int32_t kPaletteSize = 256;

constexpr RGBColor kBlack{0, 0, 0};
constexpr RGBColor kWhite{0xFFFF, 0xFFFF, 0xFFFF};
constexpr RGBColor Grey(uint16_t level) { return {level, level, level}; }

uint8_t High(uint16_t part) { return static_cast<uint8_t>(part >> 8); }
uint8_t ByteOf(int32_t packed, int place) { return static_cast<uint8_t>(packed >> 8 * place); }

// Kept from its first use on. Null: the program has none.
PaletteHandle Palette() {
  static PaletteHandle palette = nullptr;
  // A failed load is not remembered: the next call tries again.
  if (!palette) palette = GetNewPalette(kPalette);
  return palette;
}

int32_t PackedPaletteColour(int32_t number) {
  return Palette() ? RGBToLong(GetPaletteEntryColor(number - kPaletteColours)) : 0;
}

int32_t SwapBlackAndWhite(int32_t number) {
  // For backgrounds 0 means white and 1 black, the reverse of the tables.
  return number == 0 || number == 1 ? 1 - number : number;
}

int32_t ClassicColour(int32_t number) {
  return number >= 0 && number < 8 ? kClassicColours[number] : 0;
}

constexpr InterfaceColorSet kStandardSet = {
    Grey(0x8888), kWhite, kWhite,
    Grey(0xAAAA), kBlack, {0x000000, 0x888888, 0xDDDDDD, 0xFFFFFF, 0x000000, 0x888888, 0xFFFFFF}};
InterfaceColorSet gInterfaceColors = kStandardSet;

RGBColor ColourResource(int16_t id, const RGBColor& otherwise) {
  const Handle parts = GetResource("RGB "_4, id);
  if (!parts) return otherwise;
  ByteReader reader(*parts, GetHandleSize(parts));
  // Braces evaluate from left to right, so the parts are read as red, green, blue. A resource that
  // is too short gives the other colour, as a missing one does.
  const RGBColor colour{reader.U16(), reader.U16(), reader.U16()};
  return reader.Ok() ? colour : otherwise;
}

InterfaceColorSet ResourceSet() {
  InterfaceColorSet set = kStandardSet;
  set.field = ColourResource(0, set.field);
  set.face = ColourResource(1, set.face);
  set.shade = ColourResource(2, set.shade);
  // The table repeats field and face, so these places must change along with them.
  set.table[2] = LongFromRGB(set.field);
  set.table[1] = set.table[5] = LongFromRGB(set.face);
  return set;
}

}  // namespace

RGBColor RGBFromBytes(uint8_t red, uint8_t green, uint8_t blue) {
  // Times 257 repeats the byte: 0x80 becomes 0x8080 and 0xFF becomes 0xFFFF. High gets the same
  // byte back.
  const auto widened = [](uint8_t part) { return static_cast<uint16_t>(part * 257); };
  return {widened(red), widened(green), widened(blue)};
}

// Red is the highest byte here and in RGBToLong, but the lowest in RGBFromLong and LongFromRGB.
// The pairs must not be mixed: 0xDD0806 has red 0xDD here and 0x06 there.
RGBColor LongToRGB(int32_t colour) {
  return RGBFromBytes(ByteOf(colour, 2), ByteOf(colour, 1), ByteOf(colour, 0));
}
RGBColor RGBFromLong(int32_t colour) {
  return RGBFromBytes(ByteOf(colour, 0), ByteOf(colour, 1), ByteOf(colour, 2));
}
int32_t RGBToLong(const RGBColor& colour) {
  return High(colour.red) << 16 | High(colour.green) << 8 | High(colour.blue);
}
int32_t LongFromRGB(const RGBColor& colour) {
  return High(colour.blue) << 16 | High(colour.green) << 8 | High(colour.red);
}

ColourPair GetColorByIndex(int32_t foreground, int32_t background) {
  const auto colourOf = [](int32_t number) {
    return number >= 0 && number < 8 ? kStandardColours[number] : PackedPaletteColour(number);
  };
  // The look's own colours have no fixed value and come back as -1 and -2, which no packed colour
  // can be.
  return {foreground == kLookForeground ? -1 : colourOf(foreground),
          background == kLookBackground ? -2 : colourOf(SwapBlackAndWhite(background))};
}

void SetStandardColor(int32_t foreground, int32_t background) {
  // The look's number is tested before the ranges, so it is never taken for a classic or palette
  // colour.
  if (foreground == kLookForeground) {
    RGBForeColor(&kBlack);
  } else if (foreground < kPaletteColours) {
    ForeColor(ClassicColour(foreground));
  } else {
    const RGBColor colour = GetPaletteEntryColor(foreground - kPaletteColours);
    RGBForeColor(&colour);
  }
  if (background == kLookBackground) {
    // The background is grey only while look colours are active; on paper and for the web it is
    // white.
    const RGBColor colour = LookColorsActive() ? Grey(0xC000) : kWhite;
    RGBBackColor(&colour);
  } else if (background < kPaletteColours) {
    BackColor(ClassicColour(SwapBlackAndWhite(background)));
  } else {
    const RGBColor colour = GetPaletteEntryColor(background - kPaletteColours);
    RGBBackColor(&colour);
  }
}

int32_t FindPaletteColorIndex(int32_t databaseColour) {
  // Negative values, such as the -1 and -2 of GetColorByIndex, are no colours to search for.
  if (databaseColour < 0 || !Palette()) return -1;
  for (int32_t i = 0; i < kPaletteSize; ++i) {
    // Compares the high bytes only, so entries that differ in the low ones are equal; the first
    // match wins.
    if (RGBToLong(GetPaletteEntryColor(i)) == databaseColour) return i;
  }
  return -1;
}

RGBColor GetPaletteEntryColor(int32_t index) {
  RGBColor colour = kBlack;
  const bool isInside = index >= 0 && index < kPaletteSize;
  if (Palette()) {
    // A number outside the palette gets its last entry. Without a palette the colour stays black.
    GetEntryColor(Palette(), static_cast<int16_t>(isInside ? index : kPaletteSize - 1), &colour);
  }
  return colour;
}

int32_t FindPaletteEntry(const RGBColor& colour, int32_t otherwise) {
  const int32_t found = FindPaletteColorIndex(RGBToLong(colour));
  if (found >= 0) return found;
  // Without a match, the black entry with the highest number is taken, from 255 down. The palette
  // itself isn't changed.
  for (int32_t i = kPaletteSize; Palette() && i-- > 0;) {
    if (GetPaletteEntryColor(i) == kBlack) return i;
  }
  return otherwise;
}

RGBColor DarkenColor(RGBColor colour) {
  constexpr int32_t kNearlyEqual = 0x200;
  // Every part is halved. In a colour that isn't grey, all but the leading part are halved again,
  // which keeps the hue strong: 0x8000, 0x4000, 0x2000 becomes 0x4000, 0x1000, 0x0800.
  std::array<int32_t, 3> parts = {colour.red / 2, colour.green / 2, colour.blue / 2};
  const bool isGrey =
      std::abs(parts[0] - parts[1]) < kNearlyEqual && std::abs(parts[0] - parts[2]) < kNearlyEqual;
  if (!isGrey) {
    // Green leads unless red is clearly ahead, and blue has to be clearly ahead of that one. Full
    // yellow therefore keeps more green than red.
    size_t leading = parts[0] - parts[1] >= kNearlyEqual ? 0 : 1;
    if (parts[2] - parts[leading] >= kNearlyEqual) leading = 2;
    for (size_t i = 0; i < parts.size(); ++i) {
      if (i != leading) parts[i] /= 2;
    }
  }
  return {static_cast<uint16_t>(parts[0]), static_cast<uint16_t>(parts[1]),
          static_cast<uint16_t>(parts[2])};
}

void SetForeColorRGB24(int32_t lookColour) {
  // Look colours have red in the lowest byte, unlike palette and standard colours.
  const RGBColor colour = RGBFromLong(lookColour);
  RGBForeColor(&colour);
}
void SetBackColorRGB24(int32_t lookColour) {
  const RGBColor colour = RGBFromLong(lookColour);
  RGBBackColor(&colour);
}

PortColors SavePortColors() {
  PortColors colours;
  GetBackColor(&colours.background);
  GetForeColor(&colours.foreground);
  return colours;
}

void SetPortColors(const PortColors& colours) {
  RGBBackColor(&colours.background);
  RGBForeColor(&colours.foreground);
}

void ResetPenAndColors() {
  PenNormal();
  // A pattern without set bits makes erasing use the plain background colour.
  const Pattern white{};
  BackPat(&white);
  SetPortColors({kWhite, kBlack});
}

bool LookColorsActive() {
  return (gSettings.look == 2 || gSettings.look == 3) && !IsDrawingOnPaper() &&
         !gSettings.drawingForWeb;
}

// Unlike LookColorsActive, this doesn't depend on where the drawing goes.
bool HasLookNumber() { return gSettings.look > 0; }

// The reference stays valid, but what it shows changes with the next update; copy the set to keep
// it.
const InterfaceColorSet& InterfaceColors() { return gInterfaceColors; }

void UpdateInterfaceColors() {
  // Has to be called after the look changes, or the old set stays in use.
  gInterfaceColors = gSettings.look == 3 ? ResourceSet() : kStandardSet;
}
// Takes the resource colours whatever the look is, until the next UpdateInterfaceColors.
void UseResourceColors() { gInterfaceColors = ResourceSet(); }

int32_t GetInterfaceColorEntry(int32_t index) {
  // Places outside 0 to 6 give 0.
  return index >= 0 && index < 7 ? gInterfaceColors.table[index] : 0;
}

}  // namespace zv
