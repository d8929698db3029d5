/*
 * Small helpers around ports, windows and menus: fixed patterns, buffer flushing, bounds of
 * regions, redrawing, highlighting and menu state. The flush calls end in FlushPortBuffer and the
 * bounds calls in GetBounds, which leaves the output alone when there is no port. One flag,
 * gPostScriptPrinting, is kept for the whole program.
 */
#include "toolbox/system/files/port_tools.h"

#include <algorithm>
#include <memory>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

// 32 bits less bit 0, which stands for the menu itself: of 40 items the first 31 count.
constexpr int16_t kItemBits = 31;

bool gPostScriptPrinting = false;

template <Pattern* (*Get)(Pattern*)>
const Pattern* Constant() {
  // Each Get makes an instance with its own static, so the pointers stay good and no two getters
  // share a pattern.
  static Pattern pattern;
  return Get(&pattern);
}

void GetBounds(RgnHandle (*getRegion)(CGrafPtr, RgnHandle), CGrafPtr port, Rect* bounds) {
  if (!port || !bounds) return;
  const OwnedRegion region = MakeRegion();
  GetRegionBounds(getRegion(port, region.get()), bounds);
}

int16_t ItemsWithBits(MenuRef menu) {
  return static_cast<int16_t>(std::min<int32_t>(CountMenuItems(menu), kItemBits));
}

}  // namespace

const Pattern* GetDarkGrayPattern() { return Constant<GetQDGlobalsDarkGray>(); }
const Pattern* GetLightGrayPattern() { return Constant<GetQDGlobalsLightGray>(); }
const Pattern* GetGrayPattern() { return Constant<GetQDGlobalsGray>(); }
const Pattern* GetBlackPattern() { return Constant<GetQDGlobalsBlack>(); }
const Pattern* GetWhitePattern() { return Constant<GetQDGlobalsWhite>(); }

bool FlushPortBuffer(CGrafPtr port) {
  const bool isBuffered = QDIsPortBuffered(port);
  if (isBuffered) QDFlushPortBuffer(port, nullptr);
  return isBuffered;
}

bool FlushCurrentPortBuffer() {
  CGrafPtr port;
  GetPort(&port);
  return FlushPortBuffer(port);
}

bool FlushWindowBuffer(WindowRef window) {
  return window ? FlushPortBuffer(GetWindowPort(window)) : FlushCurrentPortBuffer();
}

void InvalidateAllWindows() {
  const OwnedRegion region = MakeRegion();
  for (WindowRef window = FrontWindow(); window; window = GetNextWindow(window)) {
    // GlobalToLocal works in the current port, so this window's must be set first.
    const StPort port(GetWindowPort(window));
    GetWindowRegion(window, kWindowStructureRgn, region.get());
    // The region comes in global coordinates, but InvalWindowRgn wants those of the port. With the
    // port's corner at h 100, v 50 on the screen, the point 0, 0 becomes -100, -50, which is the
    // shift needed.
    Point origin = {};
    GlobalToLocal(&origin);
    OffsetRgn(region.get(), origin.h, origin.v);
    InvalWindowRgn(window, region.get());
  }
}

void GetPortVisibleBounds(CGrafPtr port, Rect* bounds) {
  GetBounds(GetPortVisibleRegion, port, bounds);
}

void GetWindowVisibleBounds(WindowRef window, Rect* bounds) {
  if (window) GetPortVisibleBounds(GetWindowPort(window), bounds);
}

void GetPortClipBounds(CGrafPtr port, Rect* bounds) { GetBounds(GetPortClipRegion, port, bounds); }

void HiliteRect(const Rect* box) {
  // A cleared bit makes the next inversion use the highlight color. QuickDraw sets it again
  // afterwards, so it is cleared each time.
  LMSetHiliteMode(LMGetHiliteMode() & ~kHiliteModeBit);
  InvertRect(box);
}

void DrawTextQuartz(const char* text, int16_t length, int16_t h, int16_t v) {
  MoveTo(h, v);
  DrawText(text, 0, length);
}

uint32_t GetMenuEnableBits(MenuRef menu) {
  uint32_t bits = 0;
  // With the menu and its items 1 and 3 enabled but item 2 not, the bits are 1 + 2 + 8 = 11.
  for (int16_t item = 0; item <= ItemsWithBits(menu); ++item)
    if (IsMenuItemEnabled(menu, item)) bits |= 1u << item;
  return bits;
}

void SetMenuFontDeep(MenuRef menu, int16_t font, uint16_t size) {
  for (int16_t item = 1; item <= ItemsWithBits(menu); ++item) {
    MenuRef submenu = nullptr;
    if (GetMenuItemHierarchicalMenu(menu, item, &submenu) == 0 && submenu)
      SetMenuFontDeep(submenu, font, size);
  }
  SetMenuFont(menu, font, size);
}

// Only 1 turns it on; 0, 2 or another mode turns it off.
void SetPictPostScriptPrinting(int32_t mode) { gPostScriptPrinting = mode == 1; }

bool IsPictPostScriptPrinting() { return gPostScriptPrinting; }

}  // namespace zv
