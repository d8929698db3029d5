// The pixels of windows, and the overlay above all of them.
#include <algorithm>
#include <functional>
#include <new>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/fine_pixels.h"

namespace zv {
namespace {

// Four bytes a pixel, each pixel set to kPixelMask. An empty size still allocates 4 bytes, so null
// can only mean that memory ran out.
std::unique_ptr<uint8_t[]> MakeWhitePixels(int width, int height) {
  const size_t size = static_cast<size_t>(width) * height * 4;
  std::unique_ptr<uint8_t[]> pixels(new (std::nothrow) uint8_t[std::max<size_t>(size, 4)]);
  if (pixels) std::fill_n(reinterpret_cast<uint32_t*>(pixels.get()), size / 4, kPixelMask);
  return pixels;
}

// One bit a pixel over all screens.
struct Overlay {
  BitMap map{};
  std::vector<uint8_t> bits;
  OwnedRegion dirty = MakeRegion();
};

// Made on first use and never destroyed. When the bounds of the screens change, the bits are laid
// out anew and all feedback in them is gone.
Overlay& TheOverlay() {
  static auto* overlay = new Overlay;
  Rect bounds;
  GetRegionBounds(GetGrayRgn(), &bounds);
  if (bounds != overlay->map.bounds) {
    // Rows are whole 16-bit words: 1000 pixels take 1015 / 16 * 2 = 126 bytes.
    overlay->map.rowBytes = static_cast<int16_t>((bounds.right - bounds.left + 15) / 16 * 2);
    overlay->map.bounds = bounds;
    overlay->bits.assign(static_cast<size_t>(overlay->map.rowBytes) * (bounds.bottom - bounds.top),
                         0);
    // Assigning may move the bits, so the address is taken afterwards.
    overlay->map.baseAddr = reinterpret_cast<char*>(overlay->bits.data());
  }
  return *overlay;
}

// XORs the pattern into bits laid out like `map`. The map is a copy, so moving its bounds into the
// port's coordinates leaves the overlay's own map alone. Cutting the area to those bounds keeps
// the painting within the bits.
void ToggleBits(BitMap map, std::vector<uint8_t>& bits, Point toLocal, RgnHandle area,
                const Pattern& pattern) {
  map.baseAddr = reinterpret_cast<char*>(bits.data());
  OffsetRect(&map.bounds, toLocal.h, toLocal.v);
  const OwnedRegion inside = MakeRegion(map.bounds);
  SectRgn(inside.get(), area, inside.get());
  PaintRegion(map, inside.get(), pattern, {.mode = kSrcXor});
}

}  // namespace

CGrafPtr DrawMakeWindowPort(int width, int height) {
  auto port = std::make_unique<CGrafPort>(PortKind::window);
  // The region has to exist before the first resize, which marks the whole window dirty.
  port->dirty = NewRgn();
  port->visible = NewRgn();
  return port->map && DrawResizeWindowPort(port.get(), width, height) ? port.release() : nullptr;
}

bool DrawResizeWindowPort(CGrafPtr port, int width, int height) {
  // Row bytes and coordinates must fit their 16-bit fields, so larger sizes are cut rather than
  // refused.
  width = std::clamp(width, 0, kRowBytesMask / 4);
  height = std::clamp(height, 0, 0x7FFF);
  std::unique_ptr<uint8_t[]> pixels = MakeWhitePixels(width, height);
  // Nothing in the port has changed yet, so a failure leaves it usable at its old size.
  if (!pixels) return false;

  PixMap& map = **port->map;
  const Rect before = map.bounds;
  const int sharedRows = std::min(height, before.bottom - before.top);
  // Keeps the upper left part that both sizes share. Rows are copied singly because their lengths
  // differ: going from 100 to 150 pixels, row 3 moves from byte 1200 to 1800.
  const size_t sharedBytes = std::min(width, before.right - before.left) * size_t{4};
  for (int row = 0; row < sharedRows; ++row)
    std::copy_n(port->pixels.get() + static_cast<ptrdiff_t>(row) * (before.right - before.left) * 4,
                sharedBytes, pixels.get() + static_cast<ptrdiff_t>(row) * width * 4);

  SetRect(&port->bounds, before.left, before.top, before.left + width, before.top + height);
  // The map turns to the new pixels before the old ones are freed by the move. Marking dirty comes
  // after both, as DrawMarkDirty ignores a map that does not point at the port's pixels.
  DrawSetDeepPixels(&map, reinterpret_cast<char*>(pixels.get()), port->bounds);
  port->pixels = std::move(pixels);
  DrawKeepFinePixels(port);
  DrawMarkDirty(port, port->bounds);
  return true;
}

// Feedback already in the overlay does not move along; clear it first if it should follow the
// window.
void DrawSetPortGlobal(CGrafPtr port, Point topLeft) { port->screen = topLeft; }

// The region counts from the window's top left corner and is moved to the port's coordinates in a
// copy. Null makes the whole map visible.
void DrawSetPortVisible(CGrafPtr port, RgnHandle visible) {
  const Rect& map = (*port->map)->bounds;
  if (!visible) return RectRgn(port->visible, &map);
  CopyRgn(visible, port->visible);
  OffsetRgn(port->visible, map.left, map.top);
}

void DrawMarkDirty(CGrafPtr port, const Rect& box) {
  const PixMap& map = **port->map;
  // Drawing into a map that currently points elsewhere does not change the window.
  if (!port->dirty || map.baseAddr != reinterpret_cast<char*>(port->pixels.get())) return;
  Rect touched;
  if (!SectRect(&box, &map.bounds, &touched)) return;
  // Dirty areas count from the window's corner: with a left bound of 10, a box starting at 25 is
  // stored at 15.
  OffsetRect(&touched, -map.bounds.left, -map.bounds.top);
  UnionRgn(port->dirty, MakeRegion(touched).get(), port->dirty);
}

// Hands over what has collected and starts afresh, so each change is reported once.
void DrawTakeDirty(CGrafPtr port, RgnHandle dirty) {
  CopyRgn(port->dirty, dirty);
  SetEmptyRgn(port->dirty);
}

// Null when no bit is set, which takes a look through all bytes. The map stays owned here and
// changes with later feedback.
const BitMap* DrawOverlay() {
  const Overlay& overlay = TheOverlay();
  const bool shows = std::ranges::any_of(overlay.bits, [](uint8_t byte) { return byte != 0; });
  return shows ? &overlay.map : nullptr;
}

void DrawTakeOverlayDirty(RgnHandle dirty) {
  CopyRgn(TheOverlay().dirty.get(), dirty);
  SetEmptyRgn(TheOverlay().dirty.get());
}

// Toggling the same area and pattern twice removes it. The port keeps its own record of the bits,
// so that DrawClearFeedback can take out its share alone.
void DrawToggleFeedback(CGrafPtr port, RgnHandle area, const Pattern& pattern) {
  Overlay& overlay = TheOverlay();
  if (port->feedback.screens != overlay.map.bounds)
    port->feedback = {overlay.map.bounds, std::vector<uint8_t>(overlay.bits.size())};
  const Rect& local = (*port->map)->bounds;
  // What to add to a screen position to get a local one: for a window at 100 with left bound 0 it
  // is -100, so 130 becomes 30. The dirty box goes the opposite way.
  const Point toLocal{static_cast<int16_t>(local.top - port->screen.v),
                      static_cast<int16_t>(local.left - port->screen.h)};
  ToggleBits(overlay.map, overlay.bits, toLocal, area, pattern);
  ToggleBits(overlay.map, port->feedback.bits, toLocal, area, pattern);

  Rect box;
  GetRegionBounds(area, &box);
  OffsetRect(&box, -toLocal.h, -toLocal.v);
  UnionRgn(overlay.dirty.get(), MakeRegion(box).get(), overlay.dirty.get());
}

void DrawClearFeedback(CGrafPtr port) {
  if (port->feedback.bits.empty()) return;
  Overlay& overlay = TheOverlay();
  // XOR with the port's record removes its bits and leaves those of other ports: a ^ b ^ a = b. If
  // the screens differ, TheOverlay has already cleared the bits and just the record is dropped.
  if (port->feedback.screens == overlay.map.bounds) {
    std::ranges::transform(overlay.bits, port->feedback.bits, overlay.bits.begin(),
                           std::bit_xor<>());
    // The record does not tell which area it covers, so everything is redrawn.
    RectRgn(overlay.dirty.get(), &overlay.map.bounds);
  }
  port->feedback = {};
}

}  // namespace zv
