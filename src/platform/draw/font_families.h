// The families behind the numbers of fonts.h, and what draws them. Internal to the text services.
#pragma once

#include <string>
#include <vector>

#include "platform/draw/fonts.h"

namespace zv {

struct FontFamily {
  FMFontFamily number = 0;
  std::string name;      // system encoding
  std::string hostName;  // UTF-8, of the installed family that draws it
  // Pixels for each point of size. 0 for both: as the installed font says.
  double ascent = 0, descent = 0;
};

// Every family once, by name.
const std::vector<FontFamily>& FontFamilies();

// Follows the numbers that stand for another family. Null when there is none.
const FontFamily* FindFontFamily(FMFontFamily number);
const FontFamily& FontFamilyToDraw(FMFontFamily number);  // the application font when unknown

// Grows when fonts are activated: what was made of families before is stale.
uint32_t FontFamiliesGeneration();

// "%Menu", whose codes name symbols of menus instead of characters.
constexpr FMFontFamily kMenuSymbolFont = 16383;
constexpr FMFontFamily kSymbolFont = 23;

}  // namespace zv
