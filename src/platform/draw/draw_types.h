// Records, constants and plain arithmetic of the drawing layer.
//
// Calls take horizontal before vertical, records hold vertical before horizontal. All records here
// are native memory records; their stored forms are read and written through draw_stored.h.
#pragma once

#include "platform/base/types.h"

namespace zv {

struct RGBColor {
  uint16_t red, green, blue;
  bool operator==(const RGBColor&) const = default;
};

// 8 rows, the high bit is the leftmost pixel; a set bit takes the foreground colour.
struct Pattern {
  uint8_t pat[8];
  bool operator==(const Pattern&) const = default;
};

// An image in memory. `rowBytes` carries flags: kPixMapFlag says that a PixMap lies here.
struct BitMap {
  char* baseAddr;
  int16_t rowBytes;
  Rect bounds;
};

constexpr uint16_t kPixMapFlag = 0x8000;
constexpr uint16_t kRowBytesMask = 0x3FFF;

struct ColorSpec {
  int16_t value;
  RGBColor rgb;
};

struct ColorTable {
  int32_t seed;
  int16_t flags;  // 0x8000: entries count by position, not by their value
  int16_t size;   // entries - 1
  ColorSpec table[1];
};
using CTabHandle = ColorTable**;

// 32 bits a pixel: uint32_t 0x00RRGGBB, the top byte undefined. 16 bits: uint16_t 0RRRRRGGGGGBBBBB.
// Fewer: an index into `table`, the first pixel in the high bits.
struct PixMap : BitMap {
  int16_t version;
  int16_t packType;
  int32_t packSize;
  Fixed hRes, vRes;
  int16_t pixelType;  // 0 indexed, 16 direct
  int16_t pixelSize;
  int16_t cmpCount;
  int16_t cmpSize;
  CTabHandle table;
};
using PixMapHandle = PixMap**;

// Memory handle of native numbers; `size` counts all its bytes.
struct Polygon {
  int16_t size;
  Rect box;
  Point points[1];
};
using PolyHandle = Polygon**;

// Big-endian bytes, always: pictures travel unchanged between records, resources and clipboard.
// `size` is the low word of the length only; `frame` is read through QDGetPictureBounds.
struct Picture {
  beu16 size;
  beRect frame;
};
using PicHandle = Picture**;

// An object of its own, never a memory handle; see draw_region.h.
struct Region;
using RgnHandle = Region*;

// Windows, offscreen worlds, free ports and printed pages are all of this kind; see draw_port.h.
struct CGrafPort;
using CGrafPtr = CGrafPort*;
using GrafPtr = CGrafPtr;
using GWorldPtr = CGrafPtr;

struct PenState {
  Point pnLoc;
  Point pnSize;
  int16_t pnMode;
  Pattern pnPat;
};
static_assert(sizeof(PenState) == 18);

struct GDevice {
  Rect rect;  // global
  PixMapHandle map;
  uint16_t flags;  // bit 0: colour
};
using GDHandle = GDevice**;

// A 'CURS' resource as it is stored: big-endian in memory too.
struct Cursor {
  beu16 data[16];
  beu16 mask[16];
  be16 hotV, hotH;
};
static_assert(sizeof(Cursor) == 68);
using CursHandle = Cursor**;

// The mask bits, then the icon bits, follow the record in the same handle. Base addresses are set
// when the icon is drawn.
struct CIcon {
  PixMap pixMap;
  BitMap mask;
  BitMap bitMap;
  Handle data;
};
using CIconHandle = CIcon**;

// A 'pltt' resource as it is stored; read entries through GetEntryColor.
using PaletteHandle = Handle;

// Transfer modes of images and text, then of patterns; pens take either form.
enum TransferMode : int16_t {
  kSrcCopy = 0,
  kSrcOr = 1,
  kSrcXor = 2,
  kSrcBic = 3,
  kNotSrcCopy = 4,
  kNotSrcOr = 5,
  kNotSrcXor = 6,
  kNotSrcBic = 7,
  kPatCopy = 8,
  kPatOr = 9,
  kPatXor = 10,
  kPatBic = 11,
  kNotPatCopy = 12,
  kNotPatOr = 13,
  kNotPatXor = 14,
  kNotPatBic = 15,
  kModeNothing = 23,  // recorded in pictures, draws nothing
  kBlend = 32,
  kAddPin = 33,
  kAddOver = 34,
  kSubPin = 35,
  kTransparent = 36,
  kAddMax = 37,
  kSubOver = 38,
  kAddMin = 39,
  kGreyText = 49,  // halfway between foreground and background
  kHighlight = 50,
  kDitherCopy = 64,
};

enum GrafVerb : int8_t { kVerbFrame, kVerbPaint, kVerbErase, kVerbInvert, kVerbFill };

constexpr OSErr kDrawMemoryError = -108;
constexpr OSErr kDrawDepthError = -157;
constexpr OSErr kDrawRowTooLongError = -50;

void SetRect(Rect* r, int left, int top, int right, int bottom);
void OffsetRect(Rect* r, int dh, int dv);
void InsetRect(Rect* r, int dh, int dv);
// False and an all-zero rectangle when nothing is shared; `out` may be a source.
Boolean SectRect(const Rect* a, const Rect* b, Rect* out);
// The plain least and greatest sides: an empty rectangle counts with its corners.
void UnionRect(const Rect* a, const Rect* b, Rect* out);
Boolean EqualRect(const Rect* a, const Rect* b);
Boolean EmptyRect(const Rect* r);
Boolean PtInRect(Point p, const Rect* r);

// Moves and scales from one rectangle to another; a side of length 0 in `from` does not scale.
void MapPt(Point* p, const Rect* from, const Rect* to);
void MapRect(Rect* r, const Rect* from, const Rect* to);

}  // namespace zv
