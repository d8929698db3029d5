/*
 * Keeps, beside the 32-bit map of a port, a second image with several pixels for each point, and a
 * copy of the points that image was last true to. Before the fine image is used, the map is
 * compared with that copy, and points that differ are filled in as plain blocks. Drawing happens
 * between the constructor and destructor of FineDrawing: the first catches up with earlier
 * changes, the last records the new points as belonging to the fine pixels. The scale is shared by
 * all ports, and a port's fine image is made, replaced or dropped when it is next asked for.
 */
#include "platform/draw/fine_pixels.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "platform/draw/draw_image.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"

namespace zv {
namespace {

// At 1 no port keeps fine pixels. A change takes effect on a port in FinePixelsOf, which finds
// that the old scale no longer fits.
int fineness = 1;

int Width(const Rect& r) { return r.right - r.left; }
int Height(const Rect& r) { return r.bottom - r.top; }

// `v` counts rows from the top of the map, not in the coordinates of its bounds, and the map must
// have 32 bits a pixel.
const uint32_t* PointsAt(const PixMap& map, int v) {
  return reinterpret_cast<const uint32_t*>(map.baseAddr + ptrdiff_t{v} * RowBytesOf(map));
}

// The part of a local box that lies on the map, from its top left.
Rect FromCorner(const Rect& bounds, const Rect& local) {
  Rect box;
  // With bounds from 100 to 150 across, a box from 110 to 200 becomes 10 to 50. When nothing is
  // shared the box stays all zero, and loops over it do nothing.
  if (SectRect(&local, &bounds, &box)) OffsetRect(&box, -bounds.left, -bounds.top);
  return box;
}

// Windows, and worlds that may be drawn for one. Those that are larger hold images of their own.
bool MayHaveFinePixels(CGrafPtr port) {
  const PixMap& map = **port->map;
  if (fineness == 1 || !map.baseAddr || map.pixelSize != 32 || EmptyRect(&map.bounds)) return false;
  const Rect& screen = (*GetMainDevice())->rect;
  return port->kind == PortKind::window ||
         (port->kind == PortKind::world && Width(map.bounds) <= Width(screen) &&
          Height(map.bounds) <= Height(screen));
}

// Brings the port's fine image in line with its map and the current scale, and returns null if it
// may have none. This can destroy the previous image, so pointers from earlier calls must not be
// kept across it. A new one starts as enlarged points.
FinePixels* FinePixelsOf(CGrafPtr port) {
  if (!MayHaveFinePixels(port)) {
    port->fine.reset();
  } else if (!port->fine || !port->fine->IsFor(**port->map)) {
    port->fine = std::make_unique<FinePixels>(**port->map, fineness);
  }
  return port->fine.get();
}

PointGrid GridOf(const BitMap& map, const FinePixels& fine) {
  return {{map.bounds.top, map.bounds.left}, fine.Scale()};
}

}  // namespace

int DrawFineness() { return fineness; }

void DrawSetFineness(int value) { fineness = value; }

int FinenessFor(double pixelsOfPoint) {
  constexpr int kFinest = 3;
  constexpr double kRounding = 0.05;  // of a window's size
  // The allowance stops a slight excess from costing a whole step: 2.04 gives 2, while 2.1 gives
  // 3.
  return std::clamp(static_cast<int>(std::ceil(pixelsOfPoint - kRounding)), 1, kFinest);
}

// --- Places ---

bool PointGrid::CanHold(const Rect& points) const {
  // At scale 3 the limit is 10922, so a distance below it still fits 16 bits when multiplied.
  // Beyond that, At would clamp and bend the shape.
  const int most = INT16_MAX / scale;
  const auto fits = [most](int place, int from) { return std::abs(place - from) < most; };
  return fits(points.left, origin.h) && fits(points.right, origin.h) &&
         fits(points.top, origin.v) && fits(points.bottom, origin.v);
}

Point PointGrid::At(Point point) const {
  const auto place = [this](int at, int from) {
    return static_cast<int16_t>(std::clamp((at - from) * scale, INT16_MIN, INT16_MAX));
  };
  return {place(point.v, origin.v), place(point.h, origin.h)};
}

// The right and bottom sides are mapped like points, which keeps them just outside: with origin 0
// and scale 2, 3..5 becomes 6..10, exactly the four pixels of points 3 and 4.
Rect PointGrid::At(const Rect& points) const {
  const Point first = At(Point{points.top, points.left});
  const Point last = At(Point{points.bottom, points.right});
  return {first.v, first.h, last.v, last.h};
}

OwnedRegion PointGrid::At(RgnHandle points) const {
  std::vector<RegionBox> boxes;
  for (const RegionBox& box : RegionBoxes(points))
    boxes.push_back({(box.left - origin.h) * scale, (box.top - origin.v) * scale,
                     (box.right - origin.h) * scale, (box.bottom - origin.v) * scale});
  OwnedRegion region = MakeRegion();
  SetRegionBoxes(region.get(), boxes);
  return region;
}

// A size has no place, so the origin is not subtracted.
Point PointGrid::SizeOf(Point points) const {
  return {static_cast<int16_t>(points.v * scale), static_cast<int16_t>(points.h * scale)};
}

// --- Pixels ---

FinePixels::FinePixels(const PixMap& points, int scale)
    : fScale(scale), fWidth(Width(points.bounds)), fHeight(Height(points.bounds)) {
  const size_t count = static_cast<size_t>(fWidth) * fHeight;
  // Both buffers start without values; the Flatten at the end of the constructor fills them
  // completely and so has to come after they exist.
  fPixels = std::make_unique_for_overwrite<uint32_t[]>(count * scale * scale);
  fKnown = std::make_unique_for_overwrite<uint32_t[]>(count);
  Rect bounds;
  SetRect(&bounds, 0, 0, fWidth * scale, fHeight * scale);
  fMap = DescribePixMap(32, bounds);
  // Rows follow each other without gaps, as Row() assumes.
  SetRowBytes(fMap, fWidth * scale * 4);
  fMap.baseAddr = reinterpret_cast<char*>(fPixels.get());
  SetRect(&bounds, 0, 0, fWidth, fHeight);
  Flatten(points, bounds);
}

bool FinePixels::IsFor(const PixMap& points) const {
  // Only sizes count, not the place of the bounds: a port that merely moves keeps its fine pixels.
  return fScale == fineness && fWidth == Width(points.bounds) && fHeight == Height(points.bounds);
}

// Builds the first fine row of the points from `left` up to `right`, then copies it to the others.
// At scale 2, row 3 from point 5 on fills fine rows 6 and 7 from pixel 10. The points are noted as
// known, so Follow won't take them for changed.
void FinePixels::FlattenRow(const uint32_t* points, int v, int left, int right) {
  uint32_t* const first = Row(v * fScale) + left * fScale;
  uint32_t* to = first;
  for (int h = left; h < right; ++h)
    for (int i = 0; i < fScale; ++i) *to++ = points[h];
  for (int i = 1; i < fScale; ++i) std::copy(first, to, Row(v * fScale + i) + left * fScale);
  std::copy(points + left, points + right, Known(v) + left);
}

void FinePixels::Flatten(const PixMap& points, const Rect& box) {
  for (int v = box.top; v < box.bottom; ++v)
    FlattenRow(PointsAt(points, v), v, box.left, box.right);
}

void FinePixels::Follow(const PixMap& points, const Rect& box) {
  for (int v = box.top; v < box.bottom; ++v) {
    const uint32_t *now = PointsAt(points, v), *known = Known(v);
    // Rows without a change are passed over in one comparison.
    if (std::memcmp(now + box.left, known + box.left, Width(box) * sizeof *now) == 0) continue;
    for (int h = box.left; h < box.right; ++h) {
      const int first = h;
      while (h < box.right && now[h] != known[h]) ++h;
      // Only runs that differ are replaced, which keeps the fine pixels around them: changes at 4,
      // 5 and 6 flatten 4 up to 7.
      if (h > first) FlattenRow(now, v, first, h);
    }
  }
}

// Notes the points without touching the fine pixels. Without this, the next Follow would see what
// was just drawn as a foreign change and flatten it.
void FinePixels::Match(const PixMap& points, const Rect& box) {
  for (int v = box.top; v < box.bottom; ++v)
    std::copy(PointsAt(points, v) + box.left, PointsAt(points, v) + box.right, Known(v) + box.left);
}

void FinePixels::TakeFrom(const FinePixels& other) {
  if (fScale != other.fScale) return;
  const int width = std::min(fWidth, other.fWidth), height = std::min(fHeight, other.fHeight);
  // The known points move along with the pixels. Where the new map holds something else, the next
  // Follow finds the difference and flattens it there.
  for (int v = 0; v < height; ++v) std::copy_n(other.Known(v), width, Known(v));
  for (int v = 0; v < height * fScale; ++v) std::copy_n(other.Row(v), width * fScale, Row(v));
}

// --- Drawing ---

FineDrawing::FineDrawing(CGrafPtr port, const Rect& box)
    : fPort(port), fPixels(FinePixelsOf(port)) {
  if (!fPixels) return;
  const PixMap& map = **port->map;
  fGrid = GridOf(map, *fPixels);
  fBox = FromCorner(map.bounds, box);
  // Has to happen before anything is drawn: Match at the end accepts the whole box, and would
  // otherwise hide earlier changes that the fine pixels never got.
  fPixels->Follow(map, fBox);
}

FineDrawing::~FineDrawing() {
  if (fPixels) fPixels->Match(**fPort->map, fBox);
}

// Copies the points as they are on the map now, so drawing there must be finished. Needs a port
// with fine pixels.
void FineDrawing::Flatten(RgnHandle local) const {
  const PixMap& map = **fPort->map;
  for (const RegionBox& box : RegionBoxes(local)) {
    Rect part;
    SetRect(&part, box.left, box.top, box.right, box.bottom);
    fPixels->Flatten(map, FromCorner(map.bounds, part));
  }
}

FineSource DrawFineSource(const BitMap& map, const Rect& box) {
  CGrafPtr port = fineness > 1 ? DrawPortOfMap(map) : nullptr;
  // A port without fine pixels isn't given any just to be read from. One that has them may still
  // lose or renew them here, if its map or the scale has changed.
  FinePixels* fine = port && port->fine ? FinePixelsOf(port) : nullptr;
  if (!fine) return {};
  fine->Follow(**port->map, FromCorner(map.bounds, box));
  return {&fine->Map(), GridOf(map, *fine)};
}

const PixMap& DrawShownPixels(CGrafPtr port, const Rect& box) {
  const PixMap& map = **port->map;
  FinePixels* fine = FinePixelsOf(port);
  if (!fine) return map;
  // The box already counts from the top left, so it isn't converted as in DrawFineSource. The
  // result belongs to the port and may have either size, so callers must go by its bounds.
  fine->Follow(map, box);
  return fine->Map();
}

Point SurfaceSizeOf(cairo_surface_t* image) {
  double across, down;
  cairo_surface_get_device_scale(image, &across, &down);
  // An image 600 pixels wide with a device scale of 2 is 300 points wide.
  return {static_cast<int16_t>(cairo_image_surface_get_height(image) / down),
          static_cast<int16_t>(cairo_image_surface_get_width(image) / across)};
}

void DrawKeepFinePixels(CGrafPtr port) {
  // Moving the old image out leaves the port without one, so FinePixelsOf builds it anew for the
  // present map. A port that had none gets none here.
  const std::unique_ptr<FinePixels> before = std::move(port->fine);
  FinePixels* now = before ? FinePixelsOf(port) : nullptr;
  if (now) now->TakeFrom(*before);
}

}  // namespace zv
