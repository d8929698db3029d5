// Drawing the elements of a label, on the screen and on paper, in the current port.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "labels/label.h"

namespace zv {

// What an element shows inside: its own text or picture, or those of a record.
struct LabelContent {
  std::string_view text;
  LabelPicture picture;
  bool isRecordPicture = false;  // in its own size, cut at the edges of the element
};

// Into the rectangle, which is where the element's bounds are now. On the screen fields have a
// frame that isn't printed.
void DrawLabelElement(const LabelElement& element, const Rect& place, const LabelContent& content);

// The colours of a label as the program's menus have them, 0x00BBGGRR, and back.
uint32_t MenuColourOfLabel(int16_t colour);
int16_t LabelColourOfMenu(uint32_t colour);

// Of a line of text, with the room around it that new elements get.
int16_t LabelLineHeight(const LabelLook& look);
int32_t LabelTextWidth(const LabelLook& look, std::string_view text);

}  // namespace zv
