// The list that opens below a field, to choose a row of it: one for the whole program.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/ui/ui_types.h"

namespace zv {

class VString;

// Rows count from 1. Texts are asked for as they are needed, and rows may change meanwhile.
struct DropListRows {
  int32_t count = 0, chosen = 0;  // 0: none
  int32_t shown = 0;  // at once, as far as the screen has room for them; 0: the usual height
  // False: there is no such row any more. A separator is "-".
  std::function<bool(int32_t row, VString& text)> getText;
  // May be empty: the choice has moved, and the field below shows it. 0: none, or the old one
  // again.
  std::function<void(int32_t row)> choiceMoves;
  // Return takes a row, and the list stays open. Empty: it closes with that row.
  std::function<void(int32_t row)> rowTaken;
  char typed = 0;           // the character that opened the list, whose search begins with it
  bool showsFonts = false;  // each text is a font's name, with a sample beside it
};

// Filled by the forms.
struct DropLists {
  // Above the rectangle where there is no room below. Other processes run meanwhile, so whoever
  // opened the list may be gone. 0: nothing was chosen.
  int32_t (*Run)(WindowRef window, const Rect& below, const DropListRows& rows) =
      [](WindowRef, const Rect&, const DropListRows&) -> int32_t { return 0; };
};
inline constinit DropLists gDropLists;

}  // namespace zv
