// Highlights on what was drawn by others: pictures, and the insides of form objects.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

// Whether the rectangle shows the port's background or highlight colour. Asked once for an object:
// it is then inverted with InvertRectHilite, otherwise with InvertRect.
bool RectShowsBackOrHiliteColor(const Rect& rect);
// Exchanges the two colours.
void InvertRectHilite(const Rect& rect);

// Copies of the picture side by side, from the rectangle's top left corner on. With `transparent`
// its white lets through what is there.
void DrawPictureTransparent(PicHandle picture, const Rect& rect, bool transparent);

}  // namespace zv
