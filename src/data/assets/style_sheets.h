// The text styles that a database keeps under numbers and names. Forms, lists and prints store the
// number, so all of them follow when a style changes.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

constexpr int16_t kNoStyleSheet = -1;

struct SheetFont {
  int16_t font = 1, size = 0;  // a family's number, 0 the system's, 1 the program's; 0: usual size
  uint8_t face = 0;
};
SheetFont GetStyleSheet(int16_t id);        // an unknown one: as above
int16_t GetStyleSheetFontInfo(int16_t id);  // from one baseline to the next

// In the current port, until it is changed again. See FontSaver.
void SetPortStyleSheet(int16_t id, uint8_t extraFace, double scale = 1);

// Those that menus offer, in their order.
struct StyleSheetName {
  PStr<31> name;
  int16_t id;
};
std::vector<StyleSheetName> ListStyleSheets();

// As they are stored. A database used to run on several kinds of desktops, each with fonts of its
// own; this program draws with kHere and keeps the others.
enum StylePlatform : uint8_t { kMacClassic, kOtherWindows, kWindows, kHere, kWindowsXP };
constexpr size_t kStylePlatforms = 5;

struct StoredStyleFont {
  std::array<uint8_t, 64> name;  // a length and so many characters; or one of these marks
  be16 number;                   // means nothing here
  uint8_t size, face;
};
constexpr uint8_t kSystemFontMark = 254, kApplicationFontMark = 253;
constexpr uint8_t kZeroEndedName = 255;  // and then the characters up to a zero

struct StyleSheetEntry {
  std::array<uint8_t, 32> name;
  be16 id, mark;  // always kStyleSheetMark
  std::array<StoredStyleFont, kStylePlatforms> fonts;
};
constexpr int16_t kStyleSheetMark = 5;
static_assert(sizeof(StyleSheetEntry) == 376);

// What a new style looks like; without it everything is zero.
StyleSheetEntry GetFirstStyleSheet();
// Those of the open database, or what it begins with.
std::vector<StyleSheetEntry> ListStyleSheetEntries();
// The sound entries of a table in either format that databases have; null: none.
std::vector<StyleSheetEntry> ReadStyleSheets(Handle table);
// The name or mark as the number of a family that can be drawn.
int16_t FontOfStyle(const StoredStyleFont& font);

}  // namespace zv
