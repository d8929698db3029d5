// What the drawing sources share among themselves and give to their neighbours in the platform:
// windows, text, theme drawing and printing. Nothing above the platform includes this file.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/draw/draw_region.h"
#include "platform/draw/draw_types.h"

struct _cairo;  // cairo_t

namespace zv {

class FinePixels;
struct CQDProcs;

enum class PortKind : uint8_t {
  window,  // own 32-bit pixels, composed to the screen by the window layer
  world,   // own pixels of any depth
  free,    // no pixels until its map is pointed at some
  page,    // a printed page: vectors
};

struct DrawShape {
  enum Kind : uint8_t { rect, roundRect, oval, arc, polygon, region } kind;
  Rect box;
  int16_t ovalWidth = 0, ovalHeight = 0;  // corners of a round rectangle
  int16_t start = 0, extent = 0;          // degrees of an arc
  PolyHandle poly = nullptr;
  RgnHandle rgn = nullptr;
};

// Where a standard drawing procedure sends its operation. Coordinates are the port's; the target
// takes pen, colours and patterns from the port and applies the clip itself.
class DrawTarget {
 public:
  virtual ~DrawTarget() = default;
  virtual void Line(CGrafPtr port, Point from, Point to) = 0;
  virtual void Shape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) = 0;
  virtual void Bits(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to, int mode,
                    RgnHandle mask) = 0;
  // Only pictures take text as such; pixels and pages get it from DrawTextAtPen.
  virtual void Text(CGrafPtr, const uint8_t* /*text*/, int /*length*/, Point /*numerator*/,
                    Point /*denominator*/) {}
  virtual void Comment(CGrafPtr, int /*kind*/, int /*size*/, Handle /*data*/) {}
};

struct TextState {
  int16_t font = 0;
  uint8_t face = 0;
  int16_t mode = kSrcOr;
  int16_t size = 12;
  Fixed spaceExtra = 0;
  Fixed charExtra = 0;
};

// What a port without pixels drew over the screens: one bit a pixel.
struct DrawFeedback {
  Rect screens{};
  std::vector<uint8_t> bits;
};

struct CGrafPort {
  // `map` is null when out of memory.
  explicit CGrafPort(PortKind kind);
  ~CGrafPort();
  CGrafPort(const CGrafPort&) = delete;
  CGrafPort& operator=(const CGrafPort&) = delete;

  // Program's own HidePen, or something else than the device records the drawing.
  bool DrawsOnDevice() const { return penHidden <= 0 && !recorder && !outline; }

  const PortKind kind;
  // The pixels behind this map are the truth: the program points it at buffers of its own and
  // reads them afterwards, so nothing about them may be kept elsewhere.
  PixMapHandle map = nullptr;
  std::unique_ptr<uint8_t[]> pixels;  // of windows and worlds, where the map starts out
  Rect bounds{};                      // the port's rectangle, local
  RgnHandle clip = nullptr;           // local
  RgnHandle visible = nullptr;        // local; null: all of the map
  Point screen{};                     // global position of the map's top left pixel
  RgnHandle dirty = nullptr;          // of windows and white pages, in pixels of the map
  std::unique_ptr<FinePixels> fine;   // see fine_pixels.h
  GDHandle worldDevice = nullptr;     // of worlds: the device that has their map

  RGBColor fore{0, 0, 0}, back{0xFFFF, 0xFFFF, 0xFFFF};
  RGBColor op{0x8000, 0x8000, 0x8000};  // operand of the arithmetic modes
  RGBColor highlight;

  Point pen{}, penSize{1, 1};
  int16_t penMode = kPatCopy;
  Pattern penPat, backPat, fillPat;
  int penHidden = 0;
  TextState text;

  CQDProcs* procs = nullptr;             // the program's own procedures; null: the standard ones
  std::unique_ptr<DrawTarget> device;    // pixels, overlay or page
  _cairo* page = nullptr;                // of page ports, borrowed; null drops all drawing
  double lineScale = 1;                  // of lines and frames on pages, and of smooth ones
  bool smooth = false;                   // see draw_smooth.h
  std::vector<int8_t> fractions;         // of the next smooth polygon's corners
  std::unique_ptr<DrawTarget> recorder;  // the picture being defined
  std::unique_ptr<struct DrawOutline> outline;  // the region or polygon being defined
  DrawFeedback feedback;
};

// The current port; with none, one that keeps its state and draws nowhere.
CGrafPtr DrawCurrentPort();

// The drawing procedures of a port, or the standard ones: the road of every image and text.
void DrawCallBits(CGrafPtr port, const BitMap* source, const Rect* from, const Rect* to, int mode,
                  RgnHandle mask);
void DrawCallText(CGrafPtr port, const void* text, int length);
void DrawCallComment(CGrafPtr port, int kind, int size, Handle data);

// Draws on the pixels of the port's map; without any, exclusive or goes to the overlay.
std::unique_ptr<DrawTarget> MakePixelTarget();
std::unique_ptr<DrawTarget> MakePageTarget();

// Supplied by draw_bits: an image through the port's clip onto the pixels of its map.
void DrawBitsOnPixels(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to,
                      int mode, RgnHandle mask);
// Supplied by quickdraw_text: draws on pixels or page when `visible`, moves the pen in any case.
void DrawTextAtPen(CGrafPtr port, const uint8_t* text, int length, Point numerator,
                   Point denominator, bool visible);

struct RegionBox {
  int32_t left, top, right, bottom;
};
// In rows from top to bottom, from left to right in a row. Valid until the region changes.
std::span<const RegionBox> RegionBoxes(RgnHandle region);
// Any order, overlaps allowed.
void SetRegionBoxes(RgnHandle region, const std::vector<RegionBox>& boxes);

// The stored form of a region, also inside pictures. Writing answers no bytes when the region needs
// more than 32767; reading gives the number of bytes used, 0 when they are no region.
std::vector<uint8_t> RegionToBytes(RgnHandle region);
size_t RegionFromBytes(std::span<const uint8_t> bytes, RgnHandle region);

// Visible region ∩ clip ∩ map ∩ mask (may be null): what a device operation may touch, local.
OwnedRegion DrawDeviceClip(CGrafPtr port, RgnHandle mask);
// Every operation on the device of a port says what it may have changed, local.
void DrawMarkDirty(CGrafPtr port, const Rect& box);
// The port whose live map this is; null for any other image.
CGrafPtr DrawPortOfMap(const BitMap& map);

inline bool IsPixMap(const BitMap& map) { return map.rowBytes & kPixMapFlag; }
// Rows that are too long for their field have their size in another one.
inline int RowBytesOf(const BitMap& map) {
  const int bytes = map.rowBytes & kRowBytesMask;
  return bytes || !IsPixMap(map) ? bytes : static_cast<const PixMap&>(map).packSize;
}
void SetRowBytes(PixMap& map, int bytes);
inline int DepthOf(const BitMap& map) {
  return IsPixMap(map) ? static_cast<const PixMap&>(map).pixelSize : 1;
}

constexpr uint32_t kPixelMask = 0xFFFFFF;
constexpr uint32_t PixelOf(const RGBColor& c) {
  return static_cast<uint32_t>(c.red >> 8) << 16 | (c.green & 0xFF00u) | c.blue >> 8;
}
constexpr RGBColor ColorOf(uint32_t pixel) {
  return {static_cast<uint16_t>((pixel >> 16 & 0xFF) * 257),
          static_cast<uint16_t>((pixel >> 8 & 0xFF) * 257),
          static_cast<uint16_t>((pixel & 0xFF) * 257)};
}

// A box of a map of any depth as 32-bit pixels: in place when the map has them, else a copy whose
// changed pixels go back to the map in the end (nearest entry of its colour table, first wins).
class DeepPixels {
 public:
  enum Access : uint8_t { kRead, kWrite };
  DeepPixels(const BitMap& map, const Rect& box, Access access);
  ~DeepPixels();
  DeepPixels(const DeepPixels&) = delete;
  DeepPixels& operator=(const DeepPixels&) = delete;

  const Rect& Box() const { return fBox; }  // the given one, cut to the map's bounds
  int RowPixels() const { return fRowPixels; }
  uint32_t* At(int h, int v) const {
    return fPixels + static_cast<ptrdiff_t>(v - fBox.top) * fRowPixels + (h - fBox.left);
  }

 private:
  const BitMap& fMap;
  Rect fBox{};
  uint32_t* fPixels = nullptr;
  int fRowPixels = 0;
  std::vector<uint32_t> fCopy, fLoaded;
};

// Makes a map of 32-bit pixels without gaps between the rows.
void DrawSetDeepPixels(PixMap* map, char* pixels, const Rect& bounds);

// The colour that a map of fewer than 32 bits shows where a pixel is written to it.
std::function<uint32_t(uint32_t)> DrawShownColor(const BitMap& map);

// How source pixels meet the pixels that are there.
struct Ink {
  int mode = kSrcCopy;    // 0 to 7, or an arithmetic one
  bool twoColour = true;  // source of black and white only: they stand for foreground, background
  bool swapsHighlight = false;  // exclusive or exchanges background and highlight colour
  uint32_t fore = 0, back = kPixelMask, highlight = 0;
  RGBColor op{};
};
// The port's colours with a mode of patterns or images. Uses up a pending highlight.
Ink DrawPortInk(CGrafPtr port, int mode);
void TransferPixels(uint32_t* to, const uint32_t* source, int count, const Ink& ink);

// How the pixels of a map lie among the points of a port.
struct PointGrid {
  Point origin{};  // the point at (0, 0) of the map
  int scale = 1;   // pixels for each point, along each side

  bool CanHold(const Rect& points) const;  // false: the numbers would grow too large
  Point At(Point point) const;
  Rect At(const Rect& points) const;
  OwnedRegion At(RgnHandle points) const;
  Point SizeOf(Point points) const;
};

// Transfers a pattern, anchored at the point (0, 0), into all of `area` (local to the map, inside
// it).
void PaintRegion(const BitMap& map, RgnHandle area, const Pattern& pattern, const Ink& ink,
                 const PointGrid& grid = {});

struct GlyphMask {
  const uint8_t* bits;  // 8 bits a pixel: coverage; 1 bit: the first pixel in the high bit
  int rowBytes, width, height;
  int depth;
};
// 8 bits a pixel, with their place.
struct PlacedMask {
  Rect box{};
  std::vector<uint8_t> bits;

  int Width() const { return box.right - box.left; }
  int Height() const { return box.bottom - box.top; }
  uint8_t* At(int h, int v) { return bits.data() + (v - box.top) * Width() + (h - box.left); }
  GlyphMask Glyphs() const { return {bits.data(), Width(), Width(), Height(), 8}; }
};
// Makes the same mask for the finer pixels of a screen.
using FineMaskMaker = std::function<PlacedMask(const PointGrid&)>;
// Draws foreground through a mask whose top left lies at `at`. Coverage between none and full
// counts in modes 0 and 1 on 32-bit pixels, else from half on. Not for pages.
void DrawMask(CGrafPtr port, const GlyphMask& mask, Point at, int mode,
              const FineMaskMaker& finely = {});

// Draws with cairo in local coordinates, clipped to the port, on pixels of any depth, on a page, or
// as an image into the picture being recorded. `box` bounds what the function draws.
void DrawWithCairo(CGrafPtr port, const Rect& box, const std::function<void(_cairo*)>& draw);

struct DrawState {
  PenState pen;
  RGBColor fore, back;
  Pattern backPat;
  int16_t textMode;
};
DrawState DrawSaveState(CGrafPtr port);
void DrawRestoreState(CGrafPtr port, const DrawState& state);

// White pixels, shown nowhere yet: the visible region is empty. Freed by DisposePort.
CGrafPtr DrawMakeWindowPort(int width, int height);
// Keeps the pixels that both sizes share. False when out of memory: nothing changed.
bool DrawResizeWindowPort(CGrafPtr port, int width, int height);
void DrawSetPortGlobal(CGrafPtr port, Point topLeft);
// In pixels of the content, (0, 0) its top left; null: all of it.
void DrawSetPortVisible(CGrafPtr port, RgnHandle visible);
// Moves what was drawn since the last call into `dirty`, in pixels of the content.
void DrawTakeDirty(CGrafPtr port, RgnHandle dirty);

// Exclusive-or drawing of free ports: set bits are shown inverted above all windows. Global bounds;
// null while there is none.
const BitMap* DrawOverlay();
void DrawTakeOverlayDirty(RgnHandle dirty);  // global

// Inverts the pixels of a pattern in `area`, local to a port without pixels of its own.
void DrawToggleFeedback(CGrafPtr port, RgnHandle area, const Pattern& pattern);
void DrawClearFeedback(CGrafPtr port);  // takes away what the port left

// Called by QDFlushPortBuffer to show at once what is dirty.
void DrawSetPresenter(void (*present)());

// Supplied by draw_screen. Global rectangles, the first one is the main screen.
void DrawSetScreens(std::span<const Rect> screens);
const Cursor& DrawCurrentCursor();

// One unit is one point of the context's user space, (0, 0) the top left of `bounds`. The context
// stays the caller's.
CGrafPtr DrawMakePagePort(_cairo* page, const Rect& bounds);
void DrawSetPageContext(CGrafPtr port, _cairo* page);  // null drops all drawing
// Between save and restore, in local coordinates, clipped to the port and the mask (may be null).
void DrawOnPage(CGrafPtr port, RgnHandle mask, const std::function<void(_cairo*)>& draw);

}  // namespace zv
