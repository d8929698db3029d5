// Pictures: drawing operations recorded as bytes, and their playback.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

// --- Recording ---

// Records what is drawn in the current port until ClosePicture; nothing of it reaches the device.
// The caller owns the picture, which is whole only after closing. Out of memory: 10 bytes or less.
PicHandle OpenPicture(const Rect* frame);
void ClosePicture();

// A remark of `size` bytes for programs and printers, recorded or given to the page.
void PicComment(int16_t kind, int16_t size, Handle data);

// --- Playback ---

// Fits the picture's frame to the rectangle. The port's state stays as it was. A damaged picture
// draws up to the damage; what follows its end is ignored.
void DrawPicture(PicHandle picture, const Rect* box);

PicHandle GetPicture(int16_t id);  // the 'PICT' resource, which its file keeps; null when missing
void KillPicture(PicHandle picture);
// Answers `out`; an empty rectangle for null and for less than a frame.
Rect* QDGetPictureBounds(PicHandle picture, Rect* out);

}  // namespace zv
