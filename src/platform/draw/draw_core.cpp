/*
 * Reads pixels of different depths as 32-bit colours, combines them by transfer mode and writes
 * them back. Patterns, glyph masks and cairo drawings follow one path: the clip and the ink come
 * from the port, DeepPixels opens the touched box, the colours are changed there, and its
 * destructor stores them. Masks and cairo drawings go to the finer pixels of a port as well as to
 * its plain map. DrawPortInk can change the global highlight mode, so one drawing should ask for
 * its ink once.
 */
#include "platform/draw/draw_core.h"

#include <cairo.h>

#include <algorithm>
#include <climits>
#include <cstring>

#include "platform/draw/draw_image.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/fine_pixels.h"

namespace zv {
namespace {

// White has all bits of the mask set and black none, so XOR with the mask turns one into the
// other; TransferPixels builds on that.
constexpr uint32_t kBlack = 0, kWhite = kPixelMask;

uint32_t PixelOf555(uint16_t pixel) {
  const auto part = [pixel](int shift) { return uint32_t{pixel} >> shift & 0x1F; };
  // Repeating the top bits at the bottom spreads 0 to 31 over the full range: 31 becomes 248 | 7 =
  // 255, and 16 becomes 128 | 4 = 132.
  const auto widen = [](uint32_t c) { return c << 3 | c >> 2; };
  return widen(part(10)) << 16 | widen(part(5)) << 8 | widen(part(0));
}

uint16_t Pixel555Of(uint32_t pixel) {
  // Keeps the upper five bits of each part. A widened pixel comes back unchanged: 132 >> 3 is 16
  // again.
  return static_cast<uint16_t>((pixel >> 9 & 0x7C00) | (pixel >> 6 & 0x3E0) | (pixel >> 3 & 0x1F));
}

// The weights add up to 100, so a grey of 127 is dark and one of 128 is not.
bool IsDark(uint32_t pixel) {
  return 30 * (pixel >> 16 & 0xFF) + 59 * (pixel >> 8 & 0xFF) + 11 * (pixel & 0xFF) < 100 * 128;
}

// The colours of a map's pixel values. Without a table they run from white to black.
class IndexedColors {
 public:
  explicit IndexedColors(const BitMap& map) : fColors(size_t{1} << DepthOf(map)) {
    // For 2 bits the ramp is 255, 170, 85, 0. A table then replaces just the entries that it
    // names.
    const size_t last = fColors.size() - 1;
    for (size_t i = 0; i <= last; ++i)
      fColors[i] = static_cast<uint32_t>(255 - 255 * i / last) * 0x010101;
    if (IsPixMap(map)) ReadTable(static_cast<const PixMap&>(map).table);
    // Plain black and white is decided by brightness, not by distance. Full green has a weight of
    // 59 * 255 = 15045, above 12800, and turns white, though black is the nearer colour.
    fByLuminance = last == 1 && fColors[0] == kWhite && fColors[1] == kBlack;
  }

  uint32_t ColorOf(size_t value) const { return fColors[value]; }

  int ValueOf(uint32_t color) {
    if (fByLuminance) return IsDark(color);
    // Neighbouring pixels often have the same colour, so the last answer is kept to save a search
    // through the table.
    if (color != fLastColor) {
      fLastColor = color;
      fLastValue = NearestTo(color);
    }
    return fLastValue;
  }

 private:
  void ReadTable(CTabHandle table) {
    if (!table || (*table)->size < 1) return;  // direct pixels have one without colours
    // `size` is the index of the last entry. Entries stand either in the order of the pixel values
    // or carry the value they are for; values beyond the depth are passed over.
    const bool byPosition = (*table)->flags & 0x8000;
    for (int i = 0; i <= (*table)->size; ++i) {
      const ColorSpec& entry = (*table)->table[i];
      const size_t value = byPosition ? i : static_cast<uint16_t>(entry.value);
      if (value < fColors.size()) fColors[value] = PixelOf(entry.rgb);
    }
  }

  // The smallest sum of squared differences wins, and between equals the lowest value, as only a
  // smaller distance replaces the one found.
  int NearestTo(uint32_t color) const {
    int nearest = 0, least = INT_MAX;
    for (size_t i = 0; i < fColors.size(); ++i) {
      int distance = 0;
      for (int shift : {0, 8, 16}) {
        const int d =
            static_cast<int>(color >> shift & 0xFF) - static_cast<int>(fColors[i] >> shift & 0xFF);
        distance += d * d;
      }
      if (distance < least) {
        least = distance;
        nearest = static_cast<int>(i);
      }
    }
    return nearest;
  }

  std::vector<uint32_t> fColors;
  bool fByLuminance;
  // Has bits above the three colour parts, so it equals no 24-bit colour and the first lookup does
  // search.
  uint32_t fLastColor = UINT32_MAX;
  int fLastValue = 0;
};

char* RowOf(const BitMap& map, int v) {
  return map.baseAddr + ptrdiff_t{v - map.bounds.top} * RowBytesOf(map);
}

// Calls change(byte, shift, column) for the pixels from `left` to `right` of a row of 8 bits or
// less.
template <class Visit>
void VisitIndexedRow(const BitMap& map, const Rect& box, int v, Visit visit) {
  const int depth = DepthOf(map), perByte = 8 / depth;
  auto* row = reinterpret_cast<uint8_t*>(RowOf(map, v));
  for (int h = box.left; h < box.right; ++h) {
    const int column = h - map.bounds.left;
    // The leftmost pixel sits in the highest bits. At 2 bits, column 5 is in byte 1 with a shift
    // of 8 - 2 * (1 + 1) = 4. The byte is passed by reference so that the destructor of DeepPixels
    // can change it.
    visit(row[column / perByte], 8 - depth * (column % perByte + 1), h - box.left);
  }
}

// `part` must not exceed `whole`, or the unsigned difference wraps round. Half of `whole` is added
// for rounding: midway between 0 and 255 is (255 + 1) / 2 = 128.
uint32_t MixPixels(uint32_t from, uint32_t to, uint32_t part, uint32_t whole) {
  uint32_t mixed = 0;
  for (int shift : {0, 8, 16}) {
    const uint32_t a = from >> shift & 0xFF, b = to >> shift & 0xFF;
    mixed |= (a * (whole - part) + b * part + whole / 2) / whole << shift;
  }
  return mixed;
}

// Combines source and destination part by part; `op` is the part of the port's operation colour.
template <class Combine>
uint32_t PartByPart(uint32_t source, uint32_t to, const RGBColor& op, Combine combine) {
  // Blue first, as the loop starts at the lowest byte. The mask on each result lets kAddOver and
  // kSubOver wrap within their part: 200 + 100 gives 44, and nothing spills into the next colour.
  const uint32_t ops[] = {op.blue, op.green, op.red};
  uint32_t result = 0;
  for (int i = 0; i < 3; ++i)
    result |= (combine(source >> 8 * i & 0xFF, to >> 8 * i & 0xFF, ops[i]) & 0xFF) << 8 * i;
  return result;
}

template <class Combine>
void TransferEach(uint32_t* to, const uint32_t* source, int count, Combine combine) {
  // The top byte is dropped on both sides, since the modes compare whole pixels with the colours
  // of the ink.
  for (int i = 0; i < count; ++i) to[i] = combine(source[i] & kPixelMask, to[i] & kPixelMask);
}

// Swaps background and highlight colour wherever the source isn't white and leaves other colours
// alone, so doing it twice restores the pixels.
void ExchangeHighlight(uint32_t* to, const uint32_t* source, int count, const Ink& ink) {
  TransferEach(to, source, count, [&](uint32_t s, uint32_t d) {
    if (s == kWhite) return d;
    return d == ink.back ? ink.highlight : d == ink.highlight ? ink.back : d;
  });
}

// Modes that work on colours, not on bits.
void TransferColors(uint32_t* to, const uint32_t* source, int count, const Ink& ink) {
  // For a source without colours of its own, white stands for the background and everything else
  // for the foreground. The mode then works on those colours.
  const auto colored = [&](auto combine) {
    TransferEach(to, source, count, [&](uint32_t s, uint32_t d) {
      return combine(ink.twoColour ? (s == kWhite ? ink.back : ink.fore) : s, d);
    });
  };
  const auto parts = [&](auto combine) {
    colored([&](uint32_t s, uint32_t d) { return PartByPart(s, d, ink.op, combine); });
  };
  switch (ink.mode) {
    // The operation colour is the share of the source: 65535 shows it alone, and 32768 makes 150
    // out of 200 over 100.
    case kBlend:
      return parts(
          [](uint32_t s, uint32_t d, uint32_t op) { return (s * op + d * (65535 - op)) / 65535; });
    case kAddPin:
      return parts([](uint32_t s, uint32_t d, uint32_t op) { return std::min(s + d, op >> 8); });
    case kAddOver: return parts([](uint32_t s, uint32_t d, uint32_t) { return s + d; });
    // The operation colour is a floor here and a ceiling in kAddPin, cut from 16 to 8 bits. The
    // comparison comes before the subtraction because unsigned parts would wrap below 0.
    case kSubPin:
      return parts(
          [](uint32_t s, uint32_t d, uint32_t op) { return std::max(d > s ? d - s : 0, op >> 8); });
    case kSubOver: return parts([](uint32_t s, uint32_t d, uint32_t) { return d - s; });
    case kAddMax: return parts([](uint32_t s, uint32_t d, uint32_t) { return std::max(s, d); });
    case kAddMin: return parts([](uint32_t s, uint32_t d, uint32_t) { return std::min(s, d); });
    case kTransparent:
      return colored([&](uint32_t s, uint32_t d) { return s == ink.back ? d : s; });
    case kGreyText: {
      const uint32_t grey = MixPixels(ink.fore, ink.back, 1, 2);
      return TransferEach(to, source, count,
                          [&](uint32_t s, uint32_t d) { return s == kWhite ? d : grey; });
    }
    case kHighlight: return ExchangeHighlight(to, source, count, ink);
    // kModeNothing ends here and leaves the target as it is.
    default: return;
  }
}

int KnownMode(int mode) {
  // Pattern modes 8 to 15 do the same as 0 to 7, so 10 becomes 2. This has to happen here, because
  // TransferPixels takes 8 and more for colour modes.
  if (mode >= 0 && mode < 16) return mode & 7;
  const bool known = mode == kModeNothing || (mode >= kBlend && mode <= kAddMin) ||
                     mode == kGreyText || mode == kHighlight;
  return known ? mode : kSrcCopy;
}

void ClipCairo(cairo_t* cairo, RgnHandle clip) {
  // All boxes go into one path before the clip is set. Clipping box by box would keep only what
  // they have in common. An empty region gives an empty path, and nothing is drawn.
  for (const RegionBox& b : RegionBoxes(clip))
    cairo_rectangle(cairo, b.left, b.top, b.right - b.left, b.bottom - b.top);
  cairo_clip(cairo);
}

// The box counts in pixels of the map, all else in points.
void DrawOnPixels(const BitMap& map, const Rect& box, RgnHandle clip,
                  const std::function<void(cairo_t*)>& draw, const PointGrid& grid = {}) {
  const DeepPixels pixels(map, box, DeepPixels::kWrite);
  const Rect& held = pixels.Box();
  if (EmptyRect(&held)) return;
  // Cairo draws straight into the memory of `pixels`, whose layout is that of RGB24: 32 bits with
  // an unused top byte.
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      reinterpret_cast<unsigned char*>(pixels.At(held.left, held.top)), CAIRO_FORMAT_RGB24,
      held.right - held.left, held.bottom - held.top, pixels.RowPixels() * 4);
  cairo_surface_set_device_scale(surface, grid.scale, grid.scale);
  // Moves the corner of the held box to pixel 0 of the surface. With scale 2, origin 10 and a left
  // edge of 6 the offset is -26, so point 13 lands on 26 - 26 = 0, the map's column (13 - 10) * 2
  // = 6.
  cairo_surface_set_device_offset(surface, -held.left - grid.origin.h * grid.scale,
                                  -held.top - grid.origin.v * grid.scale);
  cairo_t* cairo = cairo_create(surface);
  if (clip) ClipCairo(cairo, clip);
  draw(cairo);
  // Both are destroyed before `pixels`, which owns or borrows the memory and stores the finished
  // image as it goes.
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
}

// White stands for what the function left alone.
void RecordCairo(CGrafPtr port, const Rect& box, const std::function<void(cairo_t*)>& draw) {
  const int width = box.right - box.left, height = box.bottom - box.top;
  // Nothing is recorded for an empty box, or for one whose rows are longer than kRowBytesMask
  // bytes.
  if (width <= 0 || height <= 0 || width * 4 > kRowBytesMask) return;
  std::vector<uint32_t> pixels(static_cast<size_t>(width) * height, kWhite);
  PixMap map{};
  DrawSetDeepPixels(&map, reinterpret_cast<char*>(pixels.data()), box);
  DrawOnPixels(map, box, nullptr, draw);

  // kTransparent skips the background colour. With white as the background, the untouched pixels
  // drop out of the recorded picture; the port's own colours return afterwards.
  const DrawState state = DrawSaveState(port);
  port->fore = ColorOf(kBlack);
  port->back = ColorOf(kWhite);
  port->recorder->Bits(port, map, box, box, kTransparent, nullptr);
  DrawRestoreState(port, state);
}

}  // namespace

void SetRowBytes(PixMap& map, int bytes) {
  // A row length that doesn't fit beside the flag goes to packSize, with 0 left in rowBytes.
  // packSize is 0 for all shorter rows, so the two fields never both hold a length.
  const bool fits = bytes <= kRowBytesMask;
  map.rowBytes = static_cast<int16_t>((fits ? bytes : 0) | kPixMapFlag);
  map.packSize = fits ? 0 : bytes;
}

void DrawSetDeepPixels(PixMap* map, char* pixels, const Rect& bounds) {
  // DescribePixMap fills the whole record, so the table is carried over by hand; otherwise the map
  // would lose it.
  const CTabHandle table = map->table;
  *map = DescribePixMap(32, bounds);
  map->baseAddr = pixels;
  map->table = table;
}

OwnedRegion DrawDeviceClip(CGrafPtr port, RgnHandle mask) {
  // Starts from all of the map and takes away. A missing part sets no limit, so a null mask hides
  // nothing, while an empty one hides everything.
  OwnedRegion clip = MakeRegion((*port->map)->bounds);
  for (RgnHandle part : {port->clip, port->visible, mask})
    if (part) SectRgn(clip.get(), part, clip.get());
  return clip;
}

DeepPixels::DeepPixels(const BitMap& map, const Rect& box, Access access) : fMap(map) {
  if (!map.baseAddr || !SectRect(&box, &map.bounds, &fBox)) return;
  const int depth = DepthOf(map);
  // At 32 bits the pixels are those of the map itself and changes show at once. Shallower maps are
  // unpacked into a copy, which reaches the map when the object ends.
  if (depth == 32) {
    fRowPixels = RowBytesOf(map) / 4;
    fPixels = reinterpret_cast<uint32_t*>(RowOf(map, fBox.top)) + (fBox.left - map.bounds.left);
    return;
  }

  fRowPixels = fBox.right - fBox.left;
  fCopy.resize(static_cast<size_t>(fRowPixels) * (fBox.bottom - fBox.top));
  fPixels = fCopy.data();
  if (depth == 16) {
    for (int v = fBox.top; v < fBox.bottom; ++v) {
      // Shifted by the left edge, so that the row can be indexed with the coordinates of the map.
      const auto* row = reinterpret_cast<const uint16_t*>(RowOf(map, v)) - map.bounds.left;
      std::transform(row + fBox.left, row + fBox.right, At(fBox.left, v), PixelOf555);
    }
  } else {
    const IndexedColors colors(map);
    const int values = (1 << depth) - 1;
    for (int v = fBox.top; v < fBox.bottom; ++v)
      VisitIndexedRow(map, fBox, v, [&, to = At(fBox.left, v)](uint8_t byte, int shift, int i) {
        to[i] = colors.ColorOf(byte >> shift & values);
      });
  }
  // The state before drawing, to tell later what was changed. It stays empty for reading and at 32
  // bits, which tells the destructor that there is nothing to store.
  if (access == kWrite) fLoaded = fCopy;
}

DeepPixels::~DeepPixels() {
  if (fLoaded.empty()) return;
  const int depth = DepthOf(fMap);
  // Only changed pixels are stored, since a colour doesn't lead back to its exact value. If a
  // table has white at 0 and at 5, an untouched 5 would turn into 0.
  const auto changed = [&](int v, int i) {
    const size_t at = At(fBox.left, v) + i - fPixels;
    return ((fCopy[at] ^ fLoaded[at]) & kPixelMask) != 0;
  };
  if (depth == 16) {
    for (int v = fBox.top; v < fBox.bottom; ++v) {
      auto* row = reinterpret_cast<uint16_t*>(RowOf(fMap, v)) + (fBox.left - fMap.bounds.left);
      for (int i = 0; i < fRowPixels; ++i)
        if (changed(v, i)) row[i] = Pixel555Of(At(fBox.left, v)[i]);
    }
    return;
  }
  IndexedColors colors(fMap);
  const int values = (1 << depth) - 1;
  for (int v = fBox.top; v < fBox.bottom; ++v)
    VisitIndexedRow(fMap, fBox, v, [&](uint8_t& byte, int shift, int i) {
      if (!changed(v, i)) return;
      const int value = colors.ValueOf(At(fBox.left, v)[i] & kPixelMask);
      // Clears the bits of this pixel and puts in the new value, leaving its neighbours alone. At
      // 4 bits with a shift of 4, value 3 turns 0xAB into 0x3B.
      byte = static_cast<uint8_t>((byte & ~(values << shift)) | value << shift);
    });
}

std::function<uint32_t(uint32_t)> DrawShownColor(const BitMap& map) {
  if (DepthOf(map) == 16) return [](uint32_t pixel) { return PixelOf555(Pixel555Of(pixel)); };
  // The function keeps its own copy of the colours, so later changes of the table don't reach it.
  // It is mutable because ValueOf remembers its last answer.
  return [colors = IndexedColors(map)](uint32_t pixel) mutable {
    return colors.ColorOf(colors.ValueOf(pixel));
  };
}

Ink DrawPortInk(CGrafPtr port, int mode) {
  Ink ink;
  ink.mode = KnownMode(mode);
  ink.fore = PixelOf(port->fore);
  ink.back = PixelOf(port->back);
  ink.highlight = PixelOf(port->highlight);
  ink.op = port->op;
  // With the bit clear, one drawing in xor swaps the highlight colour instead of inverting.
  // Setting the bit here ends that, so a second call for the same drawing would get an ordinary
  // xor.
  if (ink.mode == kSrcXor && !(LMGetHiliteMode() & kHiliteModeBit)) {
    ink.swapsHighlight = true;
    LMSetHiliteMode(LMGetHiliteMode() | kHiliteModeBit);
  }
  return ink;
}

void TransferPixels(uint32_t* to, const uint32_t* source, int count, const Ink& ink) {
  if (ink.mode >= 8) return TransferColors(to, source, count, ink);
  if (ink.swapsHighlight) return ExchangeHighlight(to, source, count, ink);

  // Bits of the key take the foreground where they are set: black sets them all.
  const uint32_t flip = ink.mode < 4 ? kPixelMask : 0;
  const uint32_t fore = ink.fore, back = ink.back;
  // The key is the inverted source for modes 0 to 3 and the source itself for 4 to 7.
  const auto keyed = [&](auto combine) {
    TransferEach(to, source, count, [&](uint32_t s, uint32_t d) { return combine(s ^ flip, d); });
  };
  // Works bit by bit, so colours mix with the ink. In a copy, a black source has a key of all ones
  // and takes the foreground, and white takes the background. With black on white a grey of 0x40
  // has the key 0xBF and comes out as 0x40 again.
  switch (ink.mode & 3) {
    case kSrcCopy: return keyed([=](uint32_t k, uint32_t) { return (k & fore) | (~k & back); });
    case kSrcOr: return keyed([=](uint32_t k, uint32_t d) { return (k & fore) | (~k & d); });
    case kSrcXor: return keyed([](uint32_t k, uint32_t d) { return d ^ k; });
    default: return keyed([=](uint32_t k, uint32_t d) { return (k & back) | (~k & d); });
  }
}

void PaintRegion(const BitMap& map, RgnHandle area, const Pattern& pattern, const Ink& ink,
                 const PointGrid& grid) {
  Rect box;
  GetRegionBounds(area, &box);
  const DeepPixels pixels(map, box, DeepPixels::kWrite);
  const bool plainCopy = ink.mode == kSrcCopy;
  std::vector<uint32_t> source(box.right - box.left);
  // No pattern byte equals -1, so the first row that needs it fills `source`. Later rows with the
  // same bits use it again.
  int sourceBits = -1;
  const auto columnOf = [&](size_t i) {
    // The pattern counts in points, so it keeps its size on finer pixels. With origin 3 and scale
    // 2, pixels 4 and 5 both show column 3 + 2 = 5.
    return (grid.origin.h + (box.left + static_cast<int>(i)) / grid.scale) & 7;
  };
  for (const RegionBox& b : RegionBoxes(area))
    for (int v = b.top; v < b.bottom; ++v) {
      const uint8_t bits = pattern.pat[(grid.origin.v + v / grid.scale) & 7];
      const int width = b.right - b.left;
      uint32_t* to = pixels.At(b.left, v);
      // Rows that are all foreground or all background are filled at once, with the result that
      // the copy mode would give.
      if (plainCopy && (bits == 0 || bits == 0xFF)) {
        std::fill_n(to, width, bits ? ink.fore : ink.back);
        continue;
      }
      if (bits != sourceBits) {
        for (size_t i = 0; i < source.size(); ++i)
          source[i] = bits << columnOf(i) & 0x80 ? kBlack : kWhite;
        sourceBits = bits;
      }
      TransferPixels(to, source.data() + (b.left - box.left), width, ink);
    }
}

namespace {

void CoverPixels(const BitMap& map, RgnHandle area, const GlyphMask& mask, Point at,
                 const Ink& ink) {
  // Soft edges need shares of 8 bits, a map that can hold the colours between, and a mode that can
  // be mixed. Everything else is cut at half coverage and goes through the transfer modes.
  const bool smooth = mask.depth == 8 && DepthOf(map) == 32 &&
                      (ink.mode == kSrcCopy || ink.mode == kSrcOr || ink.mode == kGreyText);
  const uint32_t color = ink.mode == kGreyText ? MixPixels(ink.fore, ink.back, 1, 2) : ink.fore;
  // Reads the mask without testing its bounds, so the area must lie inside the mask placed at
  // `at`; both callers cut it to that box first.
  const auto coverage = [&](int h, int v) -> uint32_t {
    const uint8_t* row = mask.bits + ptrdiff_t{v - at.v} * mask.rowBytes;
    const int column = h - at.h;
    return mask.depth == 8 ? row[column] : row[column / 8] << column % 8 & 0x80 ? 255 : 0;
  };

  Rect box;
  GetRegionBounds(area, &box);
  const DeepPixels pixels(map, box, DeepPixels::kWrite);
  std::vector<uint32_t> source(box.right - box.left);
  for (const RegionBox& b : RegionBoxes(area))
    for (int v = b.top; v < b.bottom; ++v) {
      uint32_t* to = pixels.At(b.left, v);
      for (int h = b.left; h < b.right; ++h) {
        const uint32_t part = coverage(h, v);
        uint32_t& pixel = to[h - b.left];
        if (smooth) {
          // A copy also paints the background, so the pixel is reset before the glyph is mixed in.
          // The other modes mix with what is there.
          if (ink.mode == kSrcCopy) pixel = ink.back;
          if (part) pixel = MixPixels(pixel, color, part, 255);
        } else {
          source[h - b.left] = part >= 128 ? kBlack : kWhite;
        }
      }
      if (!smooth) TransferPixels(to, source.data(), b.right - b.left, ink);
    }
}

// False: there is no such mask.
bool CoverFinely(const FineDrawing& fine, RgnHandle clip, const PlacedMask& mask, const Ink& ink) {
  if (mask.bits.empty()) return false;
  const OwnedRegion area = fine.Grid().At(clip);
  // An area left empty by this still counts as done: the mask exists and merely shows nothing
  // here.
  SectRgn(area.get(), MakeRegion(mask.box).get(), area.get());
  if (!EmptyRgn(area.get()))
    CoverPixels(fine.Map(), area.get(), mask.Glyphs(), {mask.box.top, mask.box.left}, ink);
  return true;
}

}  // namespace

void DrawMask(CGrafPtr port, const GlyphMask& mask, Point at, int mode,
              const FineMaskMaker& finely) {
  const PixMap& map = **port->map;
  if (!map.baseAddr) return;
  Rect box;
  SetRect(&box, at.h, at.v, at.h + mask.width, at.v + mask.height);
  const OwnedRegion clip = DrawDeviceClip(port, MakeRegion(box).get());
  if (EmptyRgn(clip.get())) return;
  // Asked for only after the clip proved not to be empty, so a hidden mask doesn't use up the
  // highlight bit.
  const Ink ink = DrawPortInk(port, mode);
  GetRegionBounds(clip.get(), &box);
  if (finely && DrawFineness() > 1) InsetRect(&box, -1, -1);  // they may reach a little further
  const FineDrawing fine(port, box);
  const bool isFine = fine && finely &&
                      CoverFinely(fine, DrawDeviceClip(port, MakeRegion(box).get()).get(),
                                  finely(fine.Grid()), ink);
  CoverPixels(map, clip.get(), mask, at, ink);
  // Without a fine mask the fine pixels missed the drawing, so they are updated once the plain map
  // is finished.
  if (fine && !isFine) fine.Flatten(clip.get());
  DrawMarkDirty(port, box);
}

void DrawWithCairo(CGrafPtr port, const Rect& box, const std::function<void(cairo_t*)>& draw) {
  // A port that records gets the drawing in its picture and shows nothing.
  if (port->recorder) return RecordCairo(port, box, draw);
  if (!port->DrawsOnDevice()) return;
  const OwnedRegion within = MakeRegion(box), clip = DrawDeviceClip(port, within.get());
  if (EmptyRgn(clip.get())) return;
  Rect touched;
  GetRegionBounds(clip.get(), &touched);
  DrawMarkDirty(port, touched);
  if (port->kind == PortKind::page) return DrawOnPage(port, within.get(), draw);
  const FineDrawing fine(port, touched);
  // With fine pixels `draw` runs twice, so it has to draw the same thing each time. The box is
  // converted to fine pixels, but the clip stays in points, as cairo does the scaling.
  if (fine) DrawOnPixels(fine.Map(), fine.Grid().At(touched), clip.get(), draw, fine.Grid());
  DrawOnPixels(**port->map, touched, clip.get(), draw);
}

// Holds the pen, colours, background pattern and text mode only. A drawing that changes the clip
// or the highlight colour has to restore those itself.
DrawState DrawSaveState(CGrafPtr port) {
  return {{port->pen, port->penSize, port->penMode, port->penPat},
          port->fore,
          port->back,
          port->backPat,
          port->text.mode};
}

void DrawRestoreState(CGrafPtr port, const DrawState& state) {
  port->pen = state.pen.pnLoc;
  port->penSize = state.pen.pnSize;
  port->penMode = state.pen.pnMode;
  port->penPat = state.pen.pnPat;
  port->fore = state.fore;
  port->back = state.back;
  port->backPat = state.backPat;
  port->text.mode = state.textMode;
}

}  // namespace zv
