// Colours as the database stores them, as the looks do, and as the platform draws them.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

constexpr RGBColor kBlackRGB{0, 0, 0};
constexpr RGBColor kWhiteRGB{0xFFFF, 0xFFFF, 0xFFFF};

// Packed in 24 bits: the database stores 0x00RRGGBB, the looks 0x00BBGGRR.
RGBColor LongToRGB(int32_t databaseColour);
int32_t RGBToLong(const RGBColor& colour);
RGBColor RGBFromLong(int32_t lookColour);
int32_t LongFromRGB(const RGBColor& colour);
RGBColor RGBFromBytes(uint8_t red, uint8_t green, uint8_t blue);

// Colour numbers: 0 to 7 the standard colours, 256 to 511 the application's palette, and two that
// leave the colour to the look.
enum ColourNumber : int32_t {
  kBlackColour = 0,  // as a background: white
  kWhiteColour = 1,  // as a background: black
  kPaletteColours = 256,
  kLookForeground = 1000,
  kLookBackground = 1001,
};
struct ColourPair {
  int32_t foreground, background;
};
// As packed colours of the database; -1 and -2 for a foreground and background that the look
// chooses.
ColourPair GetColorByIndex(int32_t foreground, int32_t background);
// The port draws in them from now on.
void SetStandardColor(int32_t foreground, int32_t background);

// Places in the palette, from 0. Colours match by the high bytes of their parts.
int32_t FindPaletteColorIndex(int32_t databaseColour);  // -1: none
RGBColor GetPaletteEntryColor(int32_t index);           // the last one for numbers beyond
// Else the place of black, or `otherwise`.
int32_t FindPaletteEntry(const RGBColor& colour, int32_t otherwise);

RGBColor DarkenColor(RGBColor colour);  // keeps the leading part of a colour

void SetForeColorRGB24(int32_t lookColour);
void SetBackColorRGB24(int32_t lookColour);
struct PortColors {
  RGBColor background, foreground;
};
PortColors SavePortColors();
void SetPortColors(const PortColors& colours);
void ResetPenAndColors();  // black on white

// Brings the port's colours back at the end of a scope.
class StPortColors {
 public:
  StPortColors() = default;
  StPortColors(const RGBColor& foreground, const RGBColor& background) {
    SetPortColors({background, foreground});
  }
  ~StPortColors() { SetPortColors(fBefore); }
  StPortColors(const StPortColors&) = delete;
  StPortColors& operator=(const StPortColors&) = delete;

 private:
  PortColors fBefore = SavePortColors();
};

// Whether forms draw in the grey looks, which printers and web pages don't.
bool LookColorsActive();
bool HasLookNumber();

// The colours of the interface. Look 3 replaces some by those of the application's resources.
struct InterfaceColorSet {
  RGBColor shade, field, light, face, text;
  int32_t table[7];  // as the looks pack them
};
const InterfaceColorSet& InterfaceColors();
void UpdateInterfaceColors();  // after a change of the look
void UseResourceColors();      // whatever the look, until UpdateInterfaceColors
int32_t GetInterfaceColorEntry(int32_t index);

}  // namespace zv
