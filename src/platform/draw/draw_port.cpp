#include "platform/draw/draw_port.h"

#include <algorithm>
#include <unordered_set>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/fine_pixels.h"

namespace zv {
namespace {

constexpr Rect kWidestRect{-32767, -32767, 32767, 32767};
constexpr Pattern kSolid{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

CGrafPtr currentPort = nullptr;
uint8_t highlightMode = 0xFF;
RGBColor highlightColor{0xB5B5, 0xD5D5, 0xFFFF};
void (*presentDirty)() = nullptr;

// Allocated once and never freed, so a port destroyed while the program exits can still take
// itself out.
std::unordered_set<CGrafPtr>& LivingPorts() {
  static auto* ports = new std::unordered_set<CGrafPtr>;
  return *ports;
}

// Wraps instead of clamping: 40000 becomes -25536.
int16_t Short(int value) { return static_cast<int16_t>(value); }

// From local coordinates of a port to the screen's.
Point ScreenOffset(CGrafPtr port) {
  // The map's top left corner is the local name of the place `screen`. With screen v 100, h 50 and
  // a map starting at v 20, h 10, the offset is v 80, h 40, so local (20, 10) lands on (100, 50).
  const Rect& map = (*port->map)->bounds;
  return {Short(port->screen.v - map.top), Short(port->screen.h - map.left)};
}

RGBColor ClassicRGB(int32_t color) {
  switch (color) {
    case kWhiteColor: return {0xFFFF, 0xFFFF, 0xFFFF};
    case kYellowColor: return {0xFC00, 0xF37D, 0x052F};
    case kMagentaColor: return {0xF2D7, 0x0856, 0x84EC};
    case kRedColor: return {0xDD6B, 0x08C2, 0x06A2};
    case kCyanColor: return {0x0241, 0xAB54, 0xEAFF};
    case kGreenColor: return {0x0000, 0x8000, 0x11B0};
    case kBlueColor: return {0x0000, 0x0000, 0xD400};
    default: return {0, 0, 0};
  }
}

// Whoever saves the font of the current port has none when its window has closed.
const auto& TextOf(CGrafPtr port) { return (port ? port : DrawCurrentPort())->text; }

}  // namespace

// The highlight colour is copied here, so each port keeps the one in force when it was made. The
// map may be null when memory is short; CreateNewPort tests for that.
CGrafPort::CGrafPort(PortKind portKind)
    : kind(portKind),
      map(NewPixMap()),
      clip(NewRgn()),
      highlight(highlightColor),
      penPat(kSolid),
      backPat{},
      fillPat(kSolid),
      device(portKind == PortKind::page ? MakePageTarget() : MakePixelTarget()) {
  RectRgn(clip, &kWidestRect);
  if (map) DrawSetDeepPixels(*map, nullptr, {});
  LivingPorts().insert(this);
}

// Leaves the registry first, so that from here on SetPort refuses this port. Feedback is cleared
// while the map and the regions still exist.
CGrafPort::~CGrafPort() {
  LivingPorts().erase(this);
  if (currentPort == this) currentPort = nullptr;
  DrawClearFeedback(this);
  if (map) DisposePixMap(map);
  for (RgnHandle region : {clip, visible, dirty}) DisposeRgn(region);
}

CGrafPtr DrawCurrentPort() {
  // With no current port, one page port that is never freed takes the calls. State set then stays
  // in it until the next time no port is current.
  if (currentPort) return currentPort;
  static CGrafPtr nowhere = [] {
    auto* port = new CGrafPort(PortKind::page);
    LivingPorts().erase(port);
    return port;
  }();
  return nowhere;
}

// Compares addresses, not contents: only the live map of a port is recognized, and a copy of it
// gives null.
CGrafPtr DrawPortOfMap(const BitMap& map) {
  const auto& ports = LivingPorts();
  const auto found = std::ranges::find_if(
      ports, [&map](CGrafPtr port) { return port->map && *port->map == &map; });
  return found == ports.end() ? nullptr : *found;
}

CGrafPtr CreateNewPort() {
  auto port = std::make_unique<CGrafPort>(PortKind::free);
  // Returning here destroys the half-made port, whose destructor allows for a missing map.
  if (!port->map) return nullptr;
  port->bounds = (*GetMainDevice())->rect;
  // Screen place and local corner start out equal, so local and global coordinates agree until
  // SetOrigin is called.
  port->screen = {port->bounds.top, port->bounds.left};
  DrawSetDeepPixels(*port->map, nullptr, port->bounds);
  return port.release();
}

void DisposePort(CGrafPtr port) { delete port; }

Boolean IsValidPort(CGrafPtr port) { return LivingPorts().contains(port); }

bool IsPagePort(CGrafPtr port) { return port && port->kind == PortKind::page; }

bool IsDrawingOnPaper() { return IsPagePort(currentPort); }

void GetPort(CGrafPtr* port) { *port = currentPort; }

// Whoever puts a port back doesn't know whether its window has closed meanwhile.
void SetPort(CGrafPtr port) {
  // Null is accepted and leaves no port current. A pointer missing from the registry is ignored
  // without being dereferenced, and the current port stays.
  if (port != currentPort && (!port || IsValidPort(port))) currentPort = port;
}

Rect* GetPortBounds(CGrafPtr port, Rect* out) {
  *out = port->bounds;
  return out;
}

// Bounds, map and visible region move together while `screen` stays, so the pixels keep their
// place and only their local names change. Going from origin (0, 0) to h 10, v 20 gives dh 10 and
// dv 20, and the corner once called (0, 0) is then h 10, v 20.
void SetOrigin(int h, int v) {
  CGrafPtr port = DrawCurrentPort();
  const int dh = h - port->bounds.left, dv = v - port->bounds.top;
  OffsetRect(&port->bounds, dh, dv);
  OffsetRect(&(*port->map)->bounds, dh, dv);
  if (port->visible) OffsetRgn(port->visible, dh, dv);
}

PixMapHandle GetPortPixMap(CGrafPtr port) { return port->map; }

const BitMap* GetPortBitMapForCopyBits(CGrafPtr port) { return *port->map; }

int16_t GetPixDepth(PixMapHandle map) { return (*map)->pixelSize; }

void LocalToGlobal(Point* p) {
  const Point offset = ScreenOffset(DrawCurrentPort());
  *p = {Short(p->v + offset.v), Short(p->h + offset.h)};
}

// For loaded modules, which know it from zvcalls.h.
extern "C" void ZvLocalToGlobal(Point* place) { LocalToGlobal(place); }

void GlobalToLocal(Point* p) {
  const Point offset = ScreenOffset(DrawCurrentPort());
  *p = {Short(p->v - offset.v), Short(p->h - offset.h)};
}

void GetClip(RgnHandle out) { GetPortClipRegion(DrawCurrentPort(), out); }

void SetClip(RgnHandle clip) { SetPortClipRegion(DrawCurrentPort(), clip); }

void ClipRect(const Rect* box) { RectRgn(DrawCurrentPort()->clip, box); }

RgnHandle GetPortClipRegion(CGrafPtr port, RgnHandle out) {
  CopyRgn(port->clip, out);
  return out;
}

void SetPortClipRegion(CGrafPtr port, RgnHandle clip) { CopyRgn(clip, port->clip); }

RgnHandle GetPortVisibleRegion(CGrafPtr port, RgnHandle out) {
  // A port that was never given a visible region counts as visible over its whole map.
  if (port->visible)
    CopyRgn(port->visible, out);
  else
    RectRgn(out, &(*port->map)->bounds);
  return out;
}

void SetPortVisibleRegion(CGrafPtr port, RgnHandle visible) {
  // Made on first use. From then on the port has its own region, which SetOrigin must shift too.
  if (!port->visible) port->visible = NewRgn();
  CopyRgn(visible, port->visible);
}

void RGBForeColor(const RGBColor* color) { DrawCurrentPort()->fore = *color; }
void RGBBackColor(const RGBColor* color) { DrawCurrentPort()->back = *color; }
void GetForeColor(RGBColor* out) { *out = DrawCurrentPort()->fore; }
void GetBackColor(RGBColor* out) { *out = DrawCurrentPort()->back; }

void ForeColor(int32_t classicColor) { DrawCurrentPort()->fore = ClassicRGB(classicColor); }
void BackColor(int32_t classicColor) { DrawCurrentPort()->back = ClassicRGB(classicColor); }

void OpColor(const RGBColor* color) { DrawCurrentPort()->op = *color; }
void GetPortOpColor(CGrafPtr port, RGBColor* out) { *out = port->op; }
void GetPortHiliteColor(CGrafPtr port, RGBColor* out) { *out = port->highlight; }

uint8_t LMGetHiliteMode() { return highlightMode; }
void LMSetHiliteMode(uint8_t mode) { highlightMode = mode; }
void LMGetHiliteRGB(RGBColor* out) { *out = highlightColor; }
void LMSetHiliteRGB(const RGBColor* color) { highlightColor = *color; }

// The pen's place and the count of hidings stay as they were.
void PenNormal() {
  CGrafPtr port = DrawCurrentPort();
  port->penSize = {1, 1};
  port->penMode = kPatCopy;
  port->penPat = kSolid;
  port->lineScale = 1;
}

// A Point holds the vertical part first, so the height comes before the width.
void PenSize(int width, int height) { DrawCurrentPort()->penSize = {Short(height), Short(width)}; }
void PenMode(int mode) { DrawCurrentPort()->penMode = Short(mode); }
void PenPat(const Pattern* pattern) { DrawCurrentPort()->penPat = *pattern; }
void BackPat(const Pattern* pattern) { DrawCurrentPort()->backPat = *pattern; }

// Takes place, size, mode and pattern. Line scale and hiding aren't part of the record, so
// SetPenState doesn't bring them back.
void GetPenState(PenState* out) {
  const CGrafPtr port = DrawCurrentPort();
  *out = {port->pen, port->penSize, port->penMode, port->penPat};
}

void SetPenState(const PenState* state) {
  CGrafPtr port = DrawCurrentPort();
  port->pen = state->pnLoc;
  port->penSize = state->pnSize;
  port->penMode = state->pnMode;
  port->penPat = state->pnPat;
}

void GetPen(Point* out) { *out = DrawCurrentPort()->pen; }
// A count, not a flag: two calls need two of ShowPen before it is back at 0. StdLine records lines
// only at 0 or below.
void HidePen() { ++DrawCurrentPort()->penHidden; }
void ShowPen() { --DrawCurrentPort()->penHidden; }

void TextFont(int font) { DrawCurrentPort()->text.font = Short(font); }
void TextFace(int face) { DrawCurrentPort()->text.face = static_cast<uint8_t>(face); }
void TextMode(int mode) { DrawCurrentPort()->text.mode = Short(mode); }
void TextSize(int size) { DrawCurrentPort()->text.size = Short(size); }
void SpaceExtra(Fixed extra) { DrawCurrentPort()->text.spaceExtra = extra; }
int16_t GetPortTextFont(CGrafPtr port) { return TextOf(port).font; }
uint8_t GetPortTextFace(CGrafPtr port) { return TextOf(port).face; }
int16_t GetPortTextMode(CGrafPtr port) { return TextOf(port).mode; }
int16_t GetPortTextSize(CGrafPtr port) { return TextOf(port).size; }

CQDProcs* GetPortGrafProcs(CGrafPtr port) { return port->procs; }
void SetPortGrafProcs(CGrafPtr port, CQDProcs* procs) { port->procs = procs; }

Boolean IsPortPictureBeingDefined(CGrafPtr port) { return port->recorder != nullptr; }

Boolean QDIsPortBuffered(CGrafPtr port) { return port->kind == PortKind::window; }

void DrawSetPresenter(void (*present)()) { presentDirty = present; }

// Ports other than windows return at once. A region counts by its bounding box alone, and with a
// null region the presenter still runs, showing what was already dirty.
void QDFlushPortBuffer(CGrafPtr port, RgnHandle region) {
  if (port->kind != PortKind::window) return;
  if (region) {
    Rect box;
    DrawMarkDirty(port, *GetRegionBounds(region, &box));
  }
  if (presentDirty) presentDirty();
}

}  // namespace zv
