// How the program is set up for pages.
#pragma once

#include <array>
#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

struct PagePreferences {
  bool smallAreasAreButtons = false;                // which open the page in a window
  bool framesTakeTouched = false;                   // see CanvasSettings
  PStr<15> windowSuffix;                            // behind the names of windows with pages
  std::array<bool, 2> usesServerFiles{true, true};  // see ChartArea
};
PagePreferences GetPagePreferences();

// Of the menus above a page in a form. What is negative follows from the font.
struct MenuStripStyle {
  int16_t height = -1;
  bool usesLargeFont = false;
  int16_t size = 9;       // 0: that of the font
  int16_t spacing = -1;   // between two titles
  int16_t baseline = -1;  // above the lower edge
  uint8_t face = 1;       // FontFace bits
};
MenuStripStyle GetMenuStripStyle();

enum class PageSign : uint8_t {
  kLookOfNew = 1,  // in menus, at the looks that new objects get
  kBeforeTable = 4,
  kBehindTable = 5,
};
uint8_t GetPageSign(PageSign sign);  // 0: there is none

}  // namespace zv
