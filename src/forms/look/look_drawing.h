// Drawing in the current look outside of form objects.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

class VI_Handler;

// An area in the colours of the look; null: the current one.
void DrawLookObject(const Rect& rect, VI_Handler* painter = nullptr);
void DrawLookElementStyle1(const Rect& rect);  // a sunken line
void DrawLookElementStyle8(const Rect& rect);  // a sunken border

// What the rectangle shows becomes engraved, as of disabled objects. Not on paper and in pictures.
void EraseWithFormBackground(const Rect& rect);

// With `transparent`, the white of the bitmaps in the picture lets through what is there.
void DrawPictureWithBitsProc(PicHandle picture, const Rect& rect, bool transparent);

RGBColor GetLookBackColor();  // of an object without a colour of its own

}  // namespace zv
