#include "toolbox/graphics/quickdraw/hilite.h"

#include <cstring>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/last_error.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr int16_t kDepth = 32;

uint32_t PixelOf(const RGBColor& color) {
  return static_cast<uint32_t>(color.red >> 8 << 16 | color.green >> 8 << 8 | color.blue >> 8);
}

// What of the rectangle can be seen, or is recorded.
Rect VisiblePart(CGrafPtr port, const Rect& rect) {
  const OwnedRegion region = MakeRegion();
  Rect part;
  GetRegionBounds(GetPortClipRegion(port, region.get()), &part);
  if (!IsPortPictureBeingDefined(port)) {
    Rect visible;
    GetRegionBounds(GetPortVisibleRegion(port, region.get()), &visible);
    SectRect(&part, &visible, &part);
  }
  SectRect(&part, &rect, &part);
  return part;
}

}  // namespace

bool RectShowsBackOrHiliteColor(const Rect& rect) {
  constexpr int kFewPixels = 5;
  CGrafPtr port;
  GetPort(&port);
  const OwnedWorld copy = MakeWorld(rect, kDepth);
  if (!copy) return false;
  RGBColor back, highlight;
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
      pixel &= 0xFFFFFF;
      found += pixel == PixelOf(back) || pixel == PixelOf(highlight);
      if (found > kFewPixels) return true;
    }
  }
  return false;
}

void InvertRectHilite(const Rect& rect) {
  LMSetHiliteMode(LMGetHiliteMode() & ~kHiliteModeBit);
  InvertRect(&rect);
}

void DrawPictureTransparent(PicHandle picture, const Rect& rect, bool transparent) {
  Rect frame;
  if (!picture || EmptyRect(QDGetPictureBounds(picture, &frame))) return;
  const int width = frame.right - frame.left, height = frame.bottom - frame.top;
  CGrafPtr port;
  GetPort(&port);
  const Rect part = VisiblePart(port, rect);
  const Rect tileBounds{0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
  const OwnedWorld tile = EmptyRect(&part) ? nullptr : MakeWorld(tileBounds, kDepth);
  if (!tile) return;
  {
    const StPort inTile(tile.get());
    DrawPictureKeepReserve(picture, tileBounds);
  }

  ClipSaver clip;
  clip.ClipTo(rect);
  const StNormalizeDrawingState plain;
  const int firstLeft = rect.left + width * ((part.left - rect.left) / width);
  const int firstTop = rect.top + height * ((part.top - rect.top) / height);
  for (int top = firstTop; top < part.bottom; top += height) {
    for (int left = firstLeft; left < part.right; left += width) {
      Rect place;
      SetRect(&place, left, top, left + width, top + height);
      CopyBits(GetPortBitMapForCopyBits(tile.get()), GetPortBitMapForCopyBits(port), &tileBounds,
               &place, transparent ? kTransparent : kSrcCopy, nullptr);
    }
  }
}

}  // namespace zv
