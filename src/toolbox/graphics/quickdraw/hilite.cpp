/*
 * Supports highlighting over finished drawing and fills areas with a picture. The test copies the
 * port's pixels into a 32-bit world and counts those in the background or highlight colour, so it
 * can tell which kind of inversion will show. Tiling goes through a temporary VCachedBitmap,
 * inside a clip that ends with the call.
 */
#include "toolbox/graphics/quickdraw/hilite.h"

#include <cstring>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/last_error.h"
#include "toolbox/graphics/quickdraw/cached_bitmap.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int16_t kDepth = 32;

uint32_t PixelOf(const RGBColor& color) {
  // Keeps the high byte of each part: red 0xFFFF, green 0x8000, blue 0 becomes 0xFF8000.
  return static_cast<uint32_t>(color.red >> 8 << 16 | color.green >> 8 << 8 | color.blue >> 8);
}

}  // namespace

bool RectShowsBackOrHiliteColor(const Rect& rect) {
  constexpr int kFewPixels = 5;
  CGrafPtr port;
  GetPort(&port);
  const OwnedWorld copy = MakeWorld(rect, kDepth);
  if (!copy) return false;
  RGBColor back, highlight;
  // Both colours have to be read before StPort makes the copy the current port.
  GetBackColor(&back);
  GetPortHiliteColor(port, &highlight);

  const StPort before(copy.get());
  const BitMap& pixels = *GetPortBitMapForCopyBits(copy.get());
  CopyBits(GetPortBitMapForCopyBits(port), &pixels, &rect, &rect, kSrcCopy, nullptr);
  int found = 0;
  const int rowBytes = pixels.rowBytes & kRowBytesMask;
  for (int row = 0; row < rect.bottom - rect.top; ++row) {
    for (int column = 0; column < rect.right - rect.left; ++column) {
      uint32_t pixel;
      std::memcpy(&pixel, pixels.baseAddr + row * rowBytes + column * 4, sizeof pixel);
      // The top byte is no part of the colour, and PixelOf leaves it 0.
      pixel &= 0xFFFFFF;
      found += pixel == PixelOf(back) || pixel == PixelOf(highlight);
      if (found > kFewPixels) return true;
    }
  }
  return false;
}

void InvertRectHilite(const Rect& rect) {
  // Has to come right before the inversion: QuickDraw looks at this bit when it inverts, and sets
  // it again afterwards.
  LMSetHiliteMode(LMGetHiliteMode() & ~kHiliteModeBit);
  InvertRect(&rect);
}

void DrawPictureTransparent(PicHandle picture, const Rect& rect, bool transparent) {
  ClipSaver clip;
  clip.ClipTo(rect);
  const VCachedBitmap tile(picture);
  if (tile) return tile.DrawTiled(rect, transparent ? std::optional(kWhiteRGB) : std::nullopt);
  Rect place;  // a photograph may be larger than a bitmap can be
  QDGetPictureBounds(picture, &place);
  // The frame is moved, not scaled; the clip cuts off what is larger than the rectangle.
  OffsetRect(&place, rect.left - place.left, rect.top - place.top);
  DrawPictureKeepReserve(picture, place);
}

}  // namespace zv
