// Copying pixels, pixel maps and offscreen worlds.
#pragma once

#include <memory>

#include "platform/draw/draw_types.h"

namespace zv {

// --- Copying ---

// Onto the map of the current port: through the port's procedures, clip and picture. Onto any other
// map: its bounds alone limit it. Colours are those of the current port. Overlap in one map is
// safe.
void CopyBits(const BitMap* source, const BitMap* target, const Rect* from, const Rect* to,
              int16_t mode, RgnHandle mask);
// Copies where the 1-bit mask is set, scaled like the image.
void CopyMask(const BitMap* source, const BitMap* mask, const BitMap* target, const Rect* from,
              const Rect* maskFrom, const Rect* to);
// Black of the mask shows the source, white the target, colours between mix them part by part.
void CopyDeepMask(const BitMap* source, const BitMap* mask, const BitMap* target, const Rect* from,
                  const Rect* maskFrom, const Rect* to, int16_t mode, RgnHandle region);
// Sets in the 1-bit `mask` the pixels that are connected with (h, v) side by side and have exactly
// its colour; the rest is cleared. (h, v) counts in the coordinates of `source`. The rectangles
// have the same size; the last two arguments are null and 0.
void SeedCFill(const BitMap* source, const BitMap* mask, const Rect* from, const Rect* to,
               int16_t h, int16_t v, const void* match, int32_t matchData);

// Moves the pixels of the rectangle that the clip of the current port lets through. What they leave
// is painted with the background pattern and stands in `uncovered`.
void ScrollRect(const Rect* box, int16_t dh, int16_t dv, RgnHandle uncovered);

// One pixel of the current port.
void GetCPixel(int16_t h, int16_t v, RGBColor* out);
void SetCPixel(int16_t h, int16_t v, const RGBColor* color);

// --- Pixel maps ---

// Without pixels; of the screen's depth, 72 dpi, with an empty colour table. Null: out of memory.
PixMapHandle NewPixMap();
void DisposePixMap(PixMapHandle map);  // with its colour table

// --- Offscreen worlds ---

// A port with pixels of its own, white. Depth 0 is that of the screen. Bounds stay as given and
// name the port's pixels. The colour table is copied; null is the standard one of the depth. Device
// and flags have no effect. Results: kDrawMemoryError, kDrawDepthError, kDrawRowTooLongError.
OSErr NewGWorld(GWorldPtr* out, int16_t depth, const Rect* bounds, CTabHandle colors,
                GDHandle device, uint32_t flags);
void DisposeGWorld(GWorldPtr world);

struct WorldDeleter {
  void operator()(GWorldPtr world) const { DisposeGWorld(world); }
};
using OwnedWorld = std::unique_ptr<CGrafPort, WorldDeleter>;
OwnedWorld MakeWorld(const Rect& bounds, int16_t depth = 0);  // null: it can't be made

void GetGWorld(CGrafPtr* port, GDHandle* device);
void SetGWorld(CGrafPtr port, GDHandle device);  // null: the port's own device
PixMapHandle GetGWorldPixMap(GWorldPtr world);
GDHandle GetGWorldDevice(GWorldPtr world);

// Pixels never move.
Ptr GetPixBaseAddr(PixMapHandle map);

// The next n worlds can't be made: kDrawMemoryError.
void DrawTestFailWorlds(int n);

}  // namespace zv
