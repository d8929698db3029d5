/*
 * Copies, scales, scrolls and fills pixels between maps, and makes offscreen ports. Copies end in
 * Transfer, which cuts the target to what the source can supply and then takes one of three ways:
 * bits combined directly, rows moved inside one 32-bit map, or colours passed through DeepPixels.
 * TransferToPort runs Transfer for the map of a port, first on its finer pixels where it has them,
 * and marks the port dirty. Masks become regions or shares of a mix, so that they too end in an
 * ordinary copy. An offscreen port owns its pixels, table and device, and DisposeGWorld gives them
 * back.
 */
#include "platform/draw/draw_bits.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_image.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/fine_pixels.h"

namespace zv {
namespace {

int Width(const Rect& r) { return r.right - r.left; }
int Height(const Rect& r) { return r.bottom - r.top; }

// Which place of the source each place of the target shows, along one side: the nearest one.
struct Side {
  int64_t from, fromLength, to, toLength;

  int operator()(int target) const {
    // Takes the middle of the target pixel, scales it and rounds down, doubled so that halves stay
    // whole numbers. From 4 pixels to 2, target 0 shows 1 * 4 / 4 = 1 and target 1 shows 3 * 4 / 4
    // = 3. Since toLength divides, callers turn empty rectangles away first.
    return static_cast<int>(from + (2 * (target - to) + 1) * fromLength / (2 * toLength));
  }
  bool Scales() const { return fromLength != toLength; }

  // Cuts [low, high) to the places whose source lies in [first, end).
  template <class T>
  void Limit(T* low, T* high, int first, int end) const {
    while (*low < *high && (*this)(*low) < first) ++*low;
    while (*low < *high && (*this)(*high - 1) >= end) --*high;
  }
};

struct Scaling {
  Side h, v;
  Scaling(const Rect& from, const Rect& to)
      : h{from.left, Width(from), to.left, Width(to)},
        v{from.top, Height(from), to.top, Height(to)} {}
  bool Scales() const { return h.Scales() || v.Scales(); }

  // The part of a target box that the source has pixels for.
  Rect Covered(Rect box, const Rect& source) const {
    // Source places never decrease as target places grow, so trimming both ends of each side is
    // enough. If nothing is covered the two ends meet, and the box comes back empty.
    h.Limit(&box.left, &box.right, source.left, source.right);
    v.Limit(&box.top, &box.bottom, source.top, source.bottom);
    return box;
  }
  // The box must not be empty, because its last row and column are looked up; the 1 added to them
  // makes the end exclusive again. With 4 columns shown in 2, the last one shows column 3 and the
  // right edge becomes 4.
  Rect SourceOf(const Rect& box) const {
    return {static_cast<int16_t>(v(box.top)), static_cast<int16_t>(h(box.left)),
            static_cast<int16_t>(v(box.bottom - 1) + 1),
            static_cast<int16_t>(h(box.right - 1) + 1)};
  }
};

// Both ranges exclude their end, so maps that merely touch share nothing. Whole maps are compared,
// not the rectangles in use, so two separate parts of one map count as shared as well.
bool ShareMemory(const BitMap& a, const BitMap& b) {
  auto end = [](const BitMap& map) {
    return map.baseAddr + static_cast<ptrdiff_t>(RowBytesOf(map)) * Height(map.bounds);
  };
  return a.baseAddr < end(b) && b.baseAddr < end(a);
}

bool HasColourTable(const BitMap& map) {
  return IsPixMap(map) && static_cast<const PixMap&>(map).table;
}

// --- Bit maps to bit maps: bits are combined as they are ---

void CopyBitRows(const BitMap& source, const Scaling& place, const BitMap& target, RgnHandle area,
                 int mode) {
  const int fromRow = RowBytesOf(source), toRow = RowBytesOf(target);
  const char* from = source.baseAddr;
  std::vector<char> copy;
  // Writing a row could change source rows that are still to be read, so with shared memory the
  // whole source is copied first and read from there.
  if (ShareMemory(source, target)) {
    copy.assign(from, from + static_cast<size_t>(fromRow) * Height(source.bounds));
    from = copy.data();
  }
  for (const RegionBox& box : RegionBoxes(area)) {
    for (int v = box.top; v < box.bottom; ++v) {
      // The scaling yields places in the source's coordinates; taking away the top of the bounds
      // turns them into row numbers from baseAddr. One lookup per row does for the columns, since
      // Transfer comes here only when nothing is scaled.
      const auto sourceAt = static_cast<ptrdiff_t>(place.v(v) - source.bounds.top) * fromRow;
      const auto targetAt = static_cast<ptrdiff_t>(v - target.bounds.top) * toRow;
      CopyRowBits(from + sourceAt, place.h(box.left) - source.bounds.left,
                  target.baseAddr + targetAt, box.left - target.bounds.left, box.right - box.left,
                  mode);
    }
  }
}

// --- All others go through 32-bit pixels ---

// Pixels of a box of the target, row after row.
using Prepared = std::vector<uint32_t>;

Prepared TakeNearest(const DeepPixels& from, const Scaling& place, const Rect& box) {
  Prepared pixels(static_cast<size_t>(Width(box)) * Height(box));
  std::vector<int> columns(Width(box));
  // Columns are the same for every row, so they are worked out once. They count from the left edge
  // of the loaded pixels, where `row` below starts as well.
  for (int i = 0; i < Width(box); ++i) columns[i] = place.h(box.left + i) - from.Box().left;
  uint32_t* to = pixels.data();
  for (int v = box.top; v < box.bottom; ++v) {
    const uint32_t* row = from.At(from.Box().left, place.v(v));
    // Without horizontal scaling the columns follow one another, so the row is copied in one piece
    // from the first of them.
    if (!place.h.Scales()) {
      to = std::copy_n(row + columns.front(), columns.size(), to);
      continue;
    }
    for (int column : columns) *to++ = row[column];
  }
  return pixels;
}

// Every target pixel becomes the mean of the source pixels that it stands for.
Prepared TakeMean(const DeepPixels& from, const Scaling& place, const Rect& box) {
  // The source pixels between the scaled edges of a target pixel. Shrinking 5 to 2 gives [0, 2)
  // and [2, 5), with no gap or overlap. When a side is enlarged both edges can fall together; the
  // clamps then still leave one pixel inside the loaded box, so the count that divides below is at
  // least 1.
  auto limits = [](const Side& side, int target, int first, int end) {
    const int64_t i = target - side.to;
    const auto low = static_cast<int>(side.from + i * side.fromLength / side.toLength);
    const auto high = static_cast<int>(side.from + (i + 1) * side.fromLength / side.toLength);
    const int start = std::clamp(low, first, end - 1);
    return std::pair(start, std::clamp(high, start + 1, end));
  };
  Prepared pixels;
  pixels.reserve(static_cast<size_t>(Width(box)) * Height(box));
  for (int v = box.top; v < box.bottom; ++v) {
    const auto [top, bottom] = limits(place.v, v, from.Box().top, from.Box().bottom);
    for (int h = box.left; h < box.right; ++h) {
      const auto [left, right] = limits(place.h, h, from.Box().left, from.Box().right);
      uint64_t red = 0, green = 0, blue = 0;
      for (int y = top; y < bottom; ++y) {
        for (const uint32_t *p = from.At(left, y), *end = p + (right - left); p < end; ++p) {
          red += *p >> 16 & 0xFF;
          green += *p >> 8 & 0xFF;
          blue += *p & 0xFF;
        }
      }
      // Adding half the count rounds to the nearest instead of down: 10 and 11 give (21 + 1) / 2 =
      // 11.
      const uint64_t count = static_cast<uint64_t>(right - left) * (bottom - top), half = count / 2;
      pixels.push_back(static_cast<uint32_t>((red + half) / count << 16 |
                                             (green + half) / count << 8 | (blue + half) / count));
    }
  }
  return pixels;
}

// Gives each pixel a colour that the map has, and hands what it lost on to its neighbours.
void DiffuseErrors(Prepared& pixels, int width, const BitMap& map) {
  constexpr int kParts = 3;
  const auto shown = DrawShownColor(map);
  // Errors are kept in sixteenths, three parts to a pixel, and pixel i has slot i + 1. The spare
  // slot at each end takes what is handed beyond the row, so the edges need no tests.
  std::vector<int> error((width + 2) * kParts), next(error.size());
  for (size_t row = 0; row < pixels.size(); row += width) {
    std::fill(next.begin(), next.end(), 0);
    for (int i = 0; i < width; ++i) {
      int wanted[kParts];
      uint32_t pixel = 0;
      for (int part = 0; part < kParts; ++part) {
        const int value = pixels[row + i] >> (16 - 8 * part) & 0xFF;
        // A part that lost 40 hands 40 * 7 = 280 to the right, which adds 280 / 16 = 17 here. The
        // clamp keeps the sum within 8 bits, as the packing below needs.
        wanted[part] = std::clamp(value + error[(i + 1) * kParts + part] / 16, 0, 255);
        pixel = pixel << 8 | static_cast<uint32_t>(wanted[part]);
      }
      // The loss is measured against the colour that the map can really show, so this must come
      // before the errors are shared out.
      pixel = shown(pixel);
      pixels[row + i] = pixel;
      for (int part = 0; part < kParts; ++part) {
        const int lost = wanted[part] - static_cast<int>(pixel >> (16 - 8 * part) & 0xFF);
        // Shares of 7 to the right and 3, 5 and 1 to the three pixels below make 16 sixteenths, so
        // the whole error is passed on.
        error[(i + 2) * kParts + part] += lost * 7;
        next[i * kParts + part] += lost * 3;
        next[(i + 1) * kParts + part] += lost * 5;
        next[(i + 2) * kParts + part] += lost;
      }
    }
    // What was gathered for the row below becomes the current error; the old row is cleared at the
    // start of the next turn.
    error.swap(next);
  }
}

// As lists scroll: the rows move in an order in which none is lost, and need no copy. False: this
// is something else.
bool MoveRows(const BitMap& source, const Scaling& place, const BitMap& target, RgnHandle area,
              const Ink& ink) {
  // Same address, bounds and row length mean that both are one map. At 32 bits DeepPixels points
  // straight into it, so the rows can be moved in place.
  const bool isWithin = source.baseAddr == target.baseAddr && source.bounds == target.bounds &&
                        RowBytesOf(source) == RowBytesOf(target) && DepthOf(source) == 32;
  // A copy in black on white leaves each colour as it is, which is what a plain move of memory
  // does. Other inks have to go through TransferPixels.
  const bool isPlain = ink.mode == kSrcCopy && ink.fore == 0 && ink.back == kPixelMask;
  if (!isWithin || !isPlain || place.Scales() || !IsRegionRectangular(area)) return false;
  Rect box;
  GetRegionBounds(area, &box);
  const DeepPixels pixels(target, target.bounds, DeepPixels::kWrite);
  // When rows move down, the lowest goes first. Moving down by 1, row 5 takes row 4 before row 4
  // is overwritten by row 3. For sideways moves the order of rows doesn't matter, and memmove
  // copes with the overlap inside a row.
  const bool isDown = place.v(box.top) < box.top;
  for (int i = 0; i < Height(box); ++i) {
    const int v = isDown ? box.bottom - 1 - i : box.top + i;
    std::memmove(pixels.At(box.left, v), pixels.At(place.h(box.left), place.v(v)),
                 Width(box) * sizeof(uint32_t));
  }
  return true;
}

// Copies into the area, which lies inside the target's bounds.
void Transfer(const BitMap& source, const Rect& from, const BitMap& target, const Rect& to,
              RgnHandle area, Ink ink, bool dithers = false) {
  // Returns before Scaling is used, which would divide by the length of an empty side.
  if (!source.baseAddr || !target.baseAddr || EmptyRect(&from) || EmptyRect(&to)) return;
  if (ink.mode == kModeNothing) return;
  const Scaling place(from, to);
  // First cut to the places that have source pixels, then to the area. All later lookups depend on
  // this, as they read the source without testing its bounds.
  OwnedRegion covered = MakeRegion(place.Covered(to, source.bounds));
  SectRgn(area, covered.get(), covered.get());
  if (EmptyRgn(covered.get())) return;

  if (!IsPixMap(source) && !IsPixMap(target)) {
    // Modes below 8 combine bits, which plain bit maps can do without looking at colours. Scaled
    // copies and the higher modes go on as black and white, so that the colours of the current
    // port don't reach a map without colours.
    if (!place.Scales() && ink.mode < 8)
      return CopyBitRows(source, place, target, covered.get(), ink.mode);
    ink.fore = 0;
    ink.back = kPixelMask;
  }

  if (MoveRows(source, place, target, covered.get(), ink)) return;

  Rect box;
  GetRegionBounds(covered.get(), &box);
  // A 1-bit source without a table has no colours of its own, so the colour modes show it in those
  // of the ink. With a table, its own colours count.
  ink.twoColour = DepthOf(source) == 1 && !HasColourTable(source);

  // The mean reads source pixels around the nearest ones too, so dithering loads all of `from`;
  // otherwise the pixels that the box shows are enough.
  const DeepPixels fromPixels(source, dithers ? from : place.SourceOf(box), DeepPixels::kRead);
  // Right for an unscaled copy that reads the source in place. Once pixels are prepared, both this
  // pointer and the row length are replaced, because those start at the corner of the box.
  const uint32_t* first = fromPixels.At(place.h(box.left), place.v(box.top));
  int rowPixels = fromPixels.RowPixels();
  Prepared prepared;
  const bool diffuses = dithers && DepthOf(target) < DepthOf(source);
  // The pixels need a store of their own if they are scaled or changed, or if writing the target
  // could alter source pixels that are still to be read.
  if (place.Scales() || diffuses || ShareMemory(source, target)) {
    const bool shrinks = Width(from) > Width(to) || Height(from) > Height(to);
    prepared =
        dithers && shrinks ? TakeMean(fromPixels, place, box) : TakeNearest(fromPixels, place, box);
    if (diffuses) DiffuseErrors(prepared, Width(box), target);
    first = prepared.data();
    rowPixels = Width(box);
  }

  const DeepPixels toPixels(target, box, DeepPixels::kWrite);
  for (const RegionBox& part : RegionBoxes(covered.get())) {
    for (int v = part.top; v < part.bottom; ++v) {
      // Counts from the top left corner of the box, which is where `first` points, whether the
      // rows are those of the source or of the prepared pixels.
      const ptrdiff_t at = static_cast<ptrdiff_t>(v - box.top) * rowPixels + (part.left - box.left);
      TransferPixels(toPixels.At(part.left, v), first + at, part.right - part.left, ink);
    }
  }
}

// Onto the map of a port, and finely where the screen has more pixels: from those that the source
// has itself, or from an image that is larger than its place.
void TransferToPort(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to,
                    RgnHandle area, const Ink& ink, bool dithers = false) {
  Rect box;
  const FineDrawing fine(port, *GetRegionBounds(area, &box));
  const PointGrid& grid = fine.Grid();
  // Where the fine grid can't hold the target rectangle, only the plain copy is made, and the fine
  // pixels are brought up to date by Flatten afterwards.
  const bool isFine = fine && grid.CanHold(to);
  if (isFine) {
    // The fine copy comes before the plain one: the source can be the port's own map, which the
    // plain copy changes. Fine pixels of the source are used if they can hold `from`; failing
    // that, the source is scaled up to the fine rectangle.
    const FineSource own = DrawFineSource(source, from);
    const bool usesOwn = own.map && own.grid.CanHold(from);
    Transfer(usesOwn ? *own.map : source, usesOwn ? own.grid.At(from) : from, fine.Map(),
             grid.At(to), grid.At(area).get(), ink, dithers);
  }
  Transfer(source, from, **port->map, to, area, ink, dithers);
  if (fine && !isFine) fine.Flatten(area);
  DrawMarkDirty(port, box);
}

// What a map shows, scaled to a world of 32 bits; white where it has nothing.
OwnedWorld WorldOf(const BitMap& map, const Rect& from, const Rect& to) {
  OwnedWorld world = MakeWorld(to, 32);
  if (world) TransferToPort(world.get(), map, from, to, MakeRegion(to).get(), Ink());
  return world;
}

// Puts back what was below, part by part, where the shares are light. All have the same size.
void MixWithBelow(const PixMap& mixed, const PixMap& below, const PixMap& shares) {
  const DeepPixels to(mixed, mixed.bounds, DeepPixels::kWrite);
  const DeepPixels covered(below, below.bounds, DeepPixels::kRead);
  const DeepPixels share(shares, shares.bounds, DeepPixels::kRead);
  const Rect& box = mixed.bounds;
  for (int v = box.top; v < box.bottom; ++v)
    for (int h = box.left; h < box.right; ++h) {
      uint32_t& pixel = *to.At(h, v);
      const uint32_t under = *covered.At(h, v), light = *share.At(h, v);
      // White of the share is the weight of what lay below. With 200 on top, 100 below and a share
      // of 51, this is (200 * 204 + 100 * 51 + 127) / 255 = 180. Each part has its own share, so a
      // coloured mask mixes red, green and blue differently.
      uint32_t parts = 0;
      for (int shift : {16, 8, 0}) {
        const uint32_t white = light >> shift & 0xFF;
        const uint32_t sum =
            (pixel >> shift & 0xFF) * (255 - white) + (under >> shift & 0xFF) * white;
        parts |= (sum + 127) / 255 << shift;
      }
      pixel = parts;
    }
}

// A caller may pass a copy of the port's map record, so equal pixels, row length and bounds count
// as the same map. Maps without pixels match only by being the same record, or all of them would
// look alike.
bool IsMapOf(CGrafPtr port, const BitMap& map) {
  const PixMap& own = **port->map;
  return &map == &own || (map.baseAddr && map.baseAddr == own.baseAddr &&
                          map.rowBytes == own.rowBytes && map.bounds == own.bounds);
}

// The set pixels of a 1-bit mask, scaled from one rectangle to another.
OwnedRegion RegionOfMask(const BitMap& mask, const Rect& from, const Rect& to) {
  OwnedRegion region = MakeRegion();
  // With nothing to show the region is empty, not null: CopyBits takes null as no mask and would
  // copy everything.
  if (!mask.baseAddr || EmptyRect(&from) || EmptyRect(&to)) return region;
  const Scaling place(from, to);
  const Rect box = place.Covered(to, mask.bounds);
  if (EmptyRect(&box)) return region;
  const DeepPixels pixels(mask, place.SourceOf(box), DeepPixels::kRead);
  std::vector<RegionBox> runs;
  for (int v = box.top; v < box.bottom; ++v) {
    // DeepPixels reads a set bit of a map without a table as black, which is 0.
    auto isSet = [&](int h) { return !(*pixels.At(place.h(h), place.v(v)) & kPixelMask); };
    for (int h = box.left; h < box.right; ++h) {
      if (!isSet(h)) continue;
      const int start = h;
      while (h < box.right && isSet(h)) ++h;
      // Each stretch becomes a box one row high: set pixels 2 to 4 of row 7 give left 2, top 7,
      // right 5, bottom 8. The step of the outer loop then passes a pixel already known to be
      // clear.
      runs.push_back({start, v, h, v + 1});
    }
  }
  SetRegionBoxes(region.get(), runs);
  return region;
}

}  // namespace

// --- Copying ---

void DrawBitsOnPixels(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to,
                      int mode, RgnHandle mask) {
  // The ink is made before the clip is tested, so a copy in kSrcXor that is wholly hidden still
  // uses up the highlight bit that DrawPortInk watches.
  const Ink ink = DrawPortInk(port, mode);
  const OwnedRegion area = DrawDeviceClip(port, mask);
  SectRgn(area.get(), MakeRegion(to).get(), area.get());
  if (EmptyRgn(area.get())) return;
  TransferToPort(port, source, from, to, area.get(), ink, mode == kDitherCopy);
}

void CopyBits(const BitMap* source, const BitMap* target, const Rect* from, const Rect* to,
              int16_t mode, RgnHandle mask) {
  CGrafPtr port = DrawCurrentPort();
  if (IsMapOf(port, *target)) return DrawCallBits(port, source, from, to, mode, mask);
  OwnedRegion area = MakeRegion(target->bounds);
  SectRgn(area.get(), MakeRegion(*to).get(), area.get());
  if (mask) SectRgn(area.get(), mask, area.get());
  const Ink ink = DrawPortInk(port, mode);
  const bool dithers = mode == kDitherCopy;
  // The map of another port also goes through TransferToPort, so that its fine pixels and dirty
  // area keep up. Its clip isn't asked, and the ink is still that of the current port.
  if (CGrafPtr other = DrawPortOfMap(*target))
    TransferToPort(other, *source, *from, *to, area.get(), ink, dithers);
  else
    Transfer(*source, *from, *target, *to, area.get(), ink, dithers);
}

void CopyMask(const BitMap* source, const BitMap* mask, const BitMap* target, const Rect* from,
              const Rect* maskFrom, const Rect* to) {
  CopyBits(source, target, from, to, kSrcCopy, RegionOfMask(*mask, *maskFrom, *to).get());
}

void CopyDeepMask(const BitMap* source, const BitMap* mask, const BitMap* target, const Rect* from,
                  const Rect* maskFrom, const Rect* to, int16_t mode, RgnHandle region) {
  // Works in three worlds the size of `to`. `mixed` starts as the target, because many modes
  // combine with what is there and the source may not fill the rectangle; `below` keeps the target
  // untouched for the mix.
  const OwnedWorld below = WorldOf(*target, *to, *to), mixed = WorldOf(*target, *to, *to);
  const OwnedWorld shares = WorldOf(*mask, *maskFrom, *to);
  if (!below || !mixed || !shares || EmptyRect(to)) return;
  CGrafPtr port = DrawCurrentPort();
  TransferToPort(mixed.get(), *source, *from, *to, MakeRegion(*to).get(), DrawPortInk(port, mode));
  {
    // The fine pixels of `mixed` are mixed as well as the plain ones, because the final CopyBits
    // may read either.
    const FineDrawing fine(mixed.get(), *to);
    const Rect all{0, 0, static_cast<int16_t>(Height(*to)), static_cast<int16_t>(Width(*to))};
    if (fine)
      MixWithBelow(fine.Map(), DrawShownPixels(below.get(), all),
                   DrawShownPixels(shares.get(), all));
    MixWithBelow(**mixed->map, **below->map, **shares->map);
  }
  // `mixed` already holds finished colours. Black on white makes the last copy leave them alone,
  // whatever the port's own colours are, which are put back afterwards.
  const DrawState state = DrawSaveState(port);
  ForeColor(kBlackColor);
  BackColor(kWhiteColor);
  CopyBits(*mixed->map, target, to, to, kSrcCopy, region);
  DrawRestoreState(port, state);
}

void SeedCFill(const BitMap* source, const BitMap* mask, const Rect* from, const Rect* to,
               int16_t h, int16_t v, const void*, int32_t) {
  const DeepPixels pixels(*source, *from, DeepPixels::kRead);
  const Rect& box = pixels.Box();
  const int dh = to->left - from->left, dv = to->top - from->top;
  std::vector<uint8_t> filled(static_cast<size_t>(Width(box)) * Height(box));
  auto isFilled = [&](int x, int y) -> uint8_t& {
    return filled[static_cast<size_t>(y - box.top) * Width(box) + (x - box.left)];
  };

  std::vector<Point> seeds;
  // A starting point outside the loaded box leaves no seeds, and so the whole mask is cleared.
  if (PtInRect({v, h}, &box)) seeds.push_back({v, h});
  const uint32_t wanted = seeds.empty() ? 0 : *pixels.At(h, v) & kPixelMask;
  auto isOpen = [&](int x, int y) {
    return !isFilled(x, y) && (*pixels.At(x, y) & kPixelMask) == wanted;
  };
  while (!seeds.empty()) {
    const Point seed = seeds.back();
    seeds.pop_back();
    // Several seeds can lie in one stretch, and the first one taken fills it all. Since no pixel
    // is filled twice, the loop comes to an end.
    if (!isOpen(seed.h, seed.v)) continue;
    int left = seed.h, right = seed.h + 1;
    while (left > box.left && isOpen(left - 1, seed.v)) --left;
    while (right < box.right && isOpen(right, seed.v)) ++right;
    for (int x = left; x < right; ++x) isFilled(x, seed.v) = 1;
    // Looks for open stretches next to the run just filled. Under a run from 3 to 8, open pixels
    // 3, 4 and 7 give seeds at 3 and 7. A stretch that reaches beyond the run is completed when
    // its seed is widened both ways.
    for (int y : {seed.v - 1, seed.v + 1}) {
      if (y < box.top || y >= box.bottom) continue;
      for (int x = left; x < right; ++x)  // one seed for each stretch
        if (isOpen(x, y) && (x == left || !isOpen(x - 1, y)))
          seeds.push_back({static_cast<int16_t>(y), static_cast<int16_t>(x)});
    }
  }

  const DeepPixels out(*mask, *to, DeepPixels::kWrite);
  for (int y = out.Box().top; y < out.Box().bottom; ++y) {
    for (int x = out.Box().left; x < out.Box().right; ++x) {
      // Goes back from the place in the mask to the one in the source; places beyond the loaded
      // source box are cleared.
      const Point at{static_cast<int16_t>(y - dv), static_cast<int16_t>(x - dh)};
      *out.At(x, y) = PtInRect(at, &box) && isFilled(at.h, at.v) ? 0 : kPixelMask;
    }
  }
}

void ScrollRect(const Rect* box, int16_t dh, int16_t dv, RgnHandle uncovered) {
  // Emptied before anything can return, so the caller never sees an old region.
  SetEmptyRgn(uncovered);
  CGrafPtr port = DrawCurrentPort();
  if (!(*port->map)->baseAddr || (!dh && !dv)) return;
  OwnedRegion area = DrawDeviceClip(port, MakeRegion(*box).get());
  // `moved` is where the shifted area still lies in the area itself, and the rest is uncovered.
  // With rows 0 to 10 moved down by 3, rows 3 to 10 receive pixels and rows 0 to 3 are painted.
  OwnedRegion moved = MakeRegion();
  CopyRgn(area.get(), moved.get());
  OffsetRgn(moved.get(), dh, dv);
  SectRgn(moved.get(), area.get(), moved.get());
  DiffRgn(area.get(), moved.get(), uncovered);

  Rect to = *box;
  OffsetRect(&to, dh, dv);
  // The move comes before the painting, because uncovered places can be among its sources.
  TransferToPort(port, **port->map, *box, to, moved.get(), Ink());
  const Ink ink = DrawPortInk(port, kPatCopy);
  const FineDrawing fine(port, *box);
  if (fine)
    PaintRegion(fine.Map(), fine.Grid().At(uncovered).get(), port->backPat, ink, fine.Grid());
  PaintRegion(**port->map, uncovered, port->backPat, ink);
  DrawMarkDirty(port, *box);
}

void GetCPixel(int16_t h, int16_t v, RGBColor* out) {
  *out = {0xFFFF, 0xFFFF, 0xFFFF};
  CGrafPtr port = DrawCurrentPort();
  // Outside the map, or without pixels, the white set above stays as the answer. The clip isn't
  // asked here, while SetCPixel obeys it.
  if (!PtInRect({v, h}, &(*port->map)->bounds) || !(*port->map)->baseAddr) return;
  const Rect box{v, h, static_cast<int16_t>(v + 1), static_cast<int16_t>(h + 1)};
  *out = ColorOf(*DeepPixels(**port->map, box, DeepPixels::kRead).At(h, v));
}

void SetCPixel(int16_t h, int16_t v, const RGBColor* color) {
  CGrafPtr port = DrawCurrentPort();
  if (!(*port->map)->baseAddr) return;
  if (!PtInRgn({v, h}, DrawDeviceClip(port, nullptr).get())) return;
  // The temporary DeepPixels ends with the statement that writes the pixel, and its destructor
  // then stores the colour in maps of less than 32 bits.
  const Rect box{v, h, static_cast<int16_t>(v + 1), static_cast<int16_t>(h + 1)};
  *DeepPixels(**port->map, box, DeepPixels::kWrite).At(h, v) = PixelOf(*color);
  DrawMarkDirty(port, box);
}

// --- Pixel maps ---

namespace {

int16_t ScreenDepth() { return (**(*GetMainDevice())->map).pixelSize; }

// Maps of direct pixels have a table too, with nothing in it that counts.
CTabHandle MakeTable(int depth) {
  return depth <= 8 ? GetCTable(static_cast<int16_t>(depth))
                    : reinterpret_cast<CTabHandle>(NewHandleClear(sizeof(ColorTable)));
}

}  // namespace

PixMapHandle NewPixMap() {
  auto map = reinterpret_cast<PixMapHandle>(NewHandle(sizeof(PixMap)));
  if (!map) return nullptr;
  **map = DescribePixMap(ScreenDepth(), {});
  (*map)->table = MakeTable((*map)->pixelSize);
  if ((*map)->table) return map;
  // A map is handed out with a table or not at all.
  DisposePixMap(map);
  return nullptr;
}

void DisposePixMap(PixMapHandle map) {
  if (!map) return;
  DisposeCTable((*map)->table);
  DisposeHandle(reinterpret_cast<Handle>(map));
}

// --- Offscreen worlds ---

namespace {

int worldsToFail = 0;

}  // namespace

void DrawTestFailWorlds(int n) { worldsToFail = n; }

OSErr NewGWorld(GWorldPtr* out, int16_t depth, const Rect* bounds, CTabHandle colors, GDHandle,
                uint32_t) {
  *out = nullptr;
  if (worldsToFail > 0) {
    --worldsToFail;
    return kDrawMemoryError;
  }
  if (!depth) depth = ScreenDepth();
  // A power of two has a single bit set, so `depth & (depth - 1)` is 0 for it; 24 & 23 is 16, and
  // 24 is refused.
  if (depth < 1 || depth > 32 || (depth & (depth - 1))) return kDrawDepthError;
  const int width = Width(*bounds), height = Height(*bounds);
  if (width < 0 || height < 0 || width * depth > (kRowBytesMask - 1) * 8)
    return kDrawRowTooLongError;

  // From here each early return disposes of the half-made world, until it is released at the end.
  std::unique_ptr<CGrafPort, decltype(&DisposeGWorld)> world(new CGrafPort(PortKind::world),
                                                             DisposeGWorld);
  if (!world->map) return kDrawMemoryError;
  PixMap& map = **world->map;
  auto table = reinterpret_cast<Handle>(colors);
  // Depths above 8 ignore the given colours. For the others HandToHand swaps `table` for a copy,
  // so the world and the caller each dispose of their own.
  if (!table || depth > 8)
    table = reinterpret_cast<Handle>(MakeTable(depth));
  else if (HandToHand(&table))
    return kDrawMemoryError;
  // The table that came with the port has to go first, as the next line overwrites the only
  // reference to it here.
  DisposeCTable(map.table);
  map = DescribePixMap(depth, *bounds);
  map.table = reinterpret_cast<CTabHandle>(table);
  const size_t size = static_cast<size_t>(RowBytesOf(map)) * height;
  // At least 4 bytes, so that a world with empty bounds gets storage too. nothrow turns a lack of
  // memory into null, tested below together with the table and the device.
  world->pixels.reset(new (std::nothrow) uint8_t[std::max<size_t>(size, 4)]());
  world->worldDevice = reinterpret_cast<GDHandle>(NewHandle(sizeof(GDevice)));
  if (!map.table || !world->pixels || !world->worldDevice) return kDrawMemoryError;

  map.baseAddr = reinterpret_cast<char*>(world->pixels.get());
  world->bounds = *bounds;
  **world->worldDevice = {*bounds, world->map, 1};
  // Zeroed pixels are black at 16 and 32 bits. An empty pattern paints nothing but background, and
  // baseAddr has to be set before it can.
  PaintRegion(map, MakeRegion(*bounds).get(), Pattern{}, Ink());
  *out = world.release();
  return 0;
}

OwnedWorld MakeWorld(const Rect& bounds, int16_t depth) {
  GWorldPtr world = nullptr;
  return OwnedWorld(NewGWorld(&world, depth, &bounds, nullptr, nullptr, 0) == 0 ? world : nullptr);
}

void DisposeGWorld(GWorldPtr world) {
  if (!world) return;
  // The current device must not go on pointing to a handle that is about to be disposed of.
  if (world->worldDevice && GetGDevice() == world->worldDevice) SetGDevice(nullptr);
  DisposeHandle(reinterpret_cast<Handle>(world->worldDevice));
  DisposePort(world);
}

void GetGWorld(CGrafPtr* port, GDHandle* device) {
  GetPort(port);
  *device = GetGDevice();
}

void SetGWorld(CGrafPtr port, GDHandle device) {
  SetPort(port);
  // A given device wins, then the one of the port; with neither, null is set.
  SetGDevice(device ? device : port ? port->worldDevice : nullptr);
}

PixMapHandle GetGWorldPixMap(GWorldPtr world) { return world->map; }
// Ports without a device of their own answer with the main one.
GDHandle GetGWorldDevice(GWorldPtr world) {
  return world->worldDevice ? world->worldDevice : GetMainDevice();
}

Ptr GetPixBaseAddr(PixMapHandle map) { return map ? (*map)->baseAddr : nullptr; }

}  // namespace zv
