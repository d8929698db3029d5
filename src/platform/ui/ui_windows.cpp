/*
 * Creates, shows, hides, finds and destroys windows, and reads or changes their simple properties.
 * A WindowObject pairs a content port, which holds the pixels, with a host layer that puts frame
 * and content on the screen; the global rectangle `content` ties the two together. Creation builds
 * the object, draws its frame, places its layer and then enters it in the window list. Showing and
 * hiding change `visible` first, because the visible region is worked out from it. Calls that take
 * a WindowRef check it with UiIsWindow before touching its fields, so anything else yields an
 * error, an empty value or no effect.
 */
#include "platform/ui/ui_windows.h"

#include <cairo.h>

#include <algorithm>

#include "platform/base/core_foundation.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/icon_family.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_window_frame.h"

namespace zv {

const WindowControls* gWindowControls = nullptr;
bool (*gTypeIntoWindow)(WindowRef window, EventRef text) = nullptr;

namespace {

// `content` is global already, so the region goes to UiAddToUpdate without conversion to the
// port's coordinates.
void InvalidateAll(WindowObject& window) {
  const OwnedRegion all = MakeRegion(window.content);
  UiAddToUpdate(window, all.get());
}

struct DefinitionParts {
  uint32_t windowClass;
  uint32_t attributes;
};

// Splits an old definition number into a class and the attributes it implies. The close box is not
// part of the number; NewCWindow adds it from its own argument. Unknown numbers become a document
// window without grow or zoom.
DefinitionParts PartsOfDefinition(int16_t definition) {
  constexpr uint32_t kGrow = kWindowResizable;
  switch (definition) {
    case 0: return {kDocumentWindow, kGrow};
    case 4:
    case 16: return {kDocumentWindow, 0};
    case 8: return {kDocumentWindow, kGrow | kWindowFullZoom};
    case 12: return {kDocumentWindow, kWindowFullZoom};
    case 1:
    case 3: return {kModalWindow, 0};
    case 2: return {kPlainWindow, 0};
    case 5: return {kMovableModalWindow, 0};
    default: break;
  }
  // 1056 has its four low bits clear, so within this range they serve as flags. 1066 is 1056 + 2 +
  // 8: a floating window that can grow and has its title bar at the side. Bit 0 is not looked at,
  // so 1056 and 1057 give the same window.
  if (definition >= 1056 && definition <= 1071) {
    uint32_t attributes = 0;
    if (definition & 2) attributes |= kGrow;
    if (definition & 4) attributes |= kWindowFullZoom;
    if (definition & 8) attributes |= kWindowSideTitlebar;
    return {kFloatingWindow, attributes};
  }
  return {kDocumentWindow, 0};
}

}  // namespace

// The port takes its size from the global rectangle, so 100..400 across gives a port 300 wide. The
// port may come out null; CreateNewWindow tests for that before it uses the object.
WindowObject::WindowObject(uint32_t theClass, uint32_t theAttributes, const Rect& global)
    : windowClass(theClass),
      attributes(theAttributes),
      group(GetWindowGroupOfClass(theClass)),
      content(global),
      port(DrawMakeWindowPort(global.right - global.left, global.bottom - global.top)),
      layer(kWindowBand),
      activationScope(UiScopeOfClass(theClass)),
      target(GetApplicationEventTarget()) {
  layer.SetShadow(theClass != kToolbarWindow && theClass != kOverlayWindow);
}

WindowObject::~WindowObject() {
  // The layer's pieces refer to both ports, so they are taken away before the ports are disposed
  // of.
  layer.SetPieces({});
  if (frame) DisposePort(frame);
  if (port) DisposePort(port);
}

// Fills a global rectangle of the window with its background colour. The offset turns global into
// port coordinates even after the port's origin has moved: with the content at 100 and the map's
// left at 50, global 120 becomes 70.
void UiPaintBackground(WindowObject& window, const Rect& global) {
  const Rect& map = (*window.port->map)->bounds;
  Rect local = global;
  OffsetRect(&local, map.left - window.content.left, map.top - window.content.top);
  DrawWithCairo(window.port, local, [&window](cairo_t* cr) {
    SetCairoColor(cr, PixelOf(window.background));
    cairo_paint(cr);
  });
}

// Rebuilds the layer from the window's present geometry, so it has to run again after a change of
// `content`, `frame` or `collapsed`. A collapsed window leaves out the content piece but keeps its
// port and pixels.
void UiPlaceLayer(WindowObject& window) {
  std::vector<HostLayer::Piece> pieces;
  const Rect bar = TitleBarOf(window);
  if (window.frame) pieces.push_back({window.frame, {bar.top, bar.left}});
  if (!window.collapsed) pieces.push_back({window.port, {window.content.top, window.content.left}});
  window.layer.SetPieces(std::move(pieces));
  const Rect grow = GrowBoxOf(window);
  window.layer.SetImage(EmptyRect(&grow) ? nullptr : GrowBoxMark(), {grow.top, grow.left});
  DrawSetPortGlobal(window.port, {window.content.top, window.content.left});
}

// Gives a hidden or collapsed window an empty visible region. It reads both flags, so callers set
// them first.
void UiFollowVisibility(WindowObject& window) {
  const bool drawable = window.visible && !window.collapsed;
  const OwnedRegion nothing = MakeRegion();
  DrawSetPortVisible(window.port, drawable ? nullptr : nothing.get());
}

OSStatus CreateNewWindow(uint32_t windowClass, uint32_t attributes, const Rect* content,
                         WindowRef* out) {
  *out = nullptr;
  auto* window = LowMake<WindowObject>(windowClass, attributes, *content);
  if (!window) return kMemoryFull;
  if (!window->port) {
    LowDelete(window);
    return kMemoryFull;
  }
  // The frame is drawn before the layer is placed, because UiPlaceLayer looks at window.frame. The
  // window joins the list last, when it is complete.
  DrawWindowFrame(*window);
  UiPlaceLayer(*window);
  UiAddWindow(window);
  *out = window;
  return 0;
}

WindowRef NewCWindow(void*, const Rect* content, ConstStr255Param title, Boolean visible,
                     int16_t definition, WindowRef behind, Boolean closeBox, intptr_t refCon) {
  const DefinitionParts parts = PartsOfDefinition(definition);
  const uint32_t attributes = parts.attributes | (closeBox ? uint32_t{kWindowCloseBox} : 0);
  WindowRef window;
  if (CreateNewWindow(parts.windowClass, attributes, content, &window)) return nullptr;
  window->refCon = refCon;
  if (title) SetWTitle(window, title);
  // A new window stays where UiAddWindow put it unless another place is asked for. Showing comes
  // last, so that handlers of kWindowShown find the title, the reference value and the order
  // already set.
  if (behind != kInFrontOfAll) SendBehind(window, behind);
  if (visible) ShowWindow(window);
  return window;
}

WindowRef NewWindow(void* storage, const Rect* content, ConstStr255Param title, Boolean visible,
                    int16_t definition, WindowRef behind, Boolean closeBox, intptr_t refCon) {
  return NewCWindow(storage, content, title, visible, definition, behind, closeBox, refCon);
}

// Hides first, which also hides the sheets and moves the activation on. Then whatever may still
// refer to the window is told to forget it, and the memory goes last.
void DisposeWindow(WindowRef window) {
  if (!UiIsWindow(window)) return;
  HideWindow(window);
  SendObjectEvent(&window->target, kWindowEvents, kWindowClosed, "wind"_4, window);
  // A handler of the closed event may itself have disposed of the window, so it is checked again
  // before more work is done on it.
  if (!UiIsWindow(window)) return;
  if (gWindowControls) gWindowControls->disposeAll(window);
  ForgetEventsOf(window);
  UiForgetDragHandlers(window);
  UiForgetHelp(window);
  UiForgetDialog(*window);
  UiRemoveWindow(window);
  ReleaseIconRef(window->proxyIcon);
  LowDelete(window);
}

Boolean IsValidWindowPtr(WindowRef window) { return UiIsWindow(window); }

// Does nothing for a window that is already visible. The background is painted and the content
// invalidated before the layer appears, so the window comes up filled and with an update pending.
void ShowWindow(WindowRef window) {
  if (!UiIsWindow(window) || window->visible) return;
  window->visible = true;
  UiFollowVisibility(*window);
  UiPaintBackground(*window, window->content);
  InvalidateAll(*window);
  window->layer.Show(true);
  UiRestack();
  // Nothing after this event uses `window`, since a handler is free to dispose of it.
  SendObjectEvent(&window->target, kWindowEvents, kWindowShown, "wind"_4, window);
  UiFollowActivation();
}

void HideWindow(WindowRef window) {
  if (!UiIsWindow(window) || !window->visible) return;
  // Runs over a copy of the list, so that changes to the order during the recursive calls do not
  // disturb the loop.
  for (WindowObject* sheet : std::vector(UiWindows()))
    if (sheet->sheetParent == window) HideWindow(sheet);
  window->visible = false;
  window->layer.Show(false);
  UiFollowVisibility(*window);
  // Pending updates can be dropped because ShowWindow invalidates the whole content again.
  SetEmptyRgn(window->update.get());
  UiForgetFocus(window);
  UiFollowActivation();
}

Boolean IsWindowVisible(WindowRef window) { return UiIsWindow(window) && window->visible; }

// Goes through the whole list and keeps the hit with the highest layer order, rather than relying
// on the list's own order. FramePartAt answers kInDesktop when the point misses a window, and the
// search then goes on to those beneath it.
int16_t FindWindow(Point global, WindowRef* window) {
  if (window) *window = nullptr;
  if (global.v < GetMBarHeight()) return kInMenuBar;
  WindowObject* front = nullptr;
  int16_t partOfFront = kInDesktop;
  for (WindowObject* candidate : UiWindows()) {
    if (!candidate->visible || (candidate->attributes & kWindowIgnoreClicks)) continue;
    if (front && front->layer.Order() > candidate->layer.Order()) continue;
    const int16_t part = FramePartAt(*candidate, global);
    if (part == kInDesktop) continue;
    front = candidate;
    partOfFront = part;
  }
  if (window) *window = front;
  return partOfFront;
}

OSStatus GetWindowClass(WindowRef window, uint32_t* windowClass) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  *windowClass = window->windowClass;
  return 0;
}

OSStatus GetWindowAttributes(WindowRef window, uint32_t* attributes) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  *attributes = window->attributes;
  return 0;
}

int16_t GetWindowKind(WindowRef window) { return UiIsWindow(window) ? window->kind : int16_t{0}; }

void SetWindowKind(WindowRef window, int16_t kind) {
  if (UiIsWindow(window)) window->kind = kind;
}

int16_t GetWVariant(WindowRef window) {
  return UiIsWindow(window) && (window->attributes & kWindowResizable) ? int16_t{2} : int16_t{0};
}

intptr_t GetWRefCon(WindowRef window) { return UiIsWindow(window) ? window->refCon : 0; }

void SetWRefCon(WindowRef window, intptr_t refCon) {
  if (UiIsWindow(window)) window->refCon = refCon;
}

void SetWTitle(WindowRef window, ConstStr255Param title) {
  if (!UiIsWindow(window)) return;
  window->title = UnicodeOf(title);
  DrawWindowFrame(*window);
}

void GetWTitle(WindowRef window, StringPtr title) {
  CopyToPString(UiIsWindow(window) ? window->title : std::u16string(), title);
}

// The colour is painted at once over the whole content. With `update` the content is also
// invalidated, so that the program draws on top of it again.
OSStatus SetThemeWindowBackground(WindowRef window, int16_t brush, Boolean update) {
  RGBColor color;
  if (const OSStatus result = GetThemeBrushAsColor(brush, 32, true, &color)) return result;
  const OSStatus result = SetWindowContentColor(window, &color);
  if (!result && update) InvalidateAll(*window);
  return result;
}

// Paints over what the window shows and asks for no update; a caller that wants the content back
// has to invalidate it.
OSStatus SetWindowContentColor(WindowRef window, const RGBColor* color) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->background = *color;
  UiPaintBackground(*window, window->content);
  return 0;
}

OSStatus SetWindowAlpha(WindowRef window, float alpha) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->layer.SetAlpha(std::clamp(alpha, 0.0f, 1.0f));
  return 0;
}

OSStatus SetWindowProxyIcon(WindowRef window, SysIcon* icon) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // The new icon is acquired before the old one is released, so setting the same icon again cannot
  // drop its last reference.
  if (icon) AcquireIconRef(icon);
  ReleaseIconRef(std::exchange(window->proxyIcon, icon));
  DrawWindowFrame(*window);
  return 0;
}

CGrafPtr GetWindowPort(WindowRef window) { return UiIsWindow(window) ? window->port : nullptr; }

// Compares content ports only: the port of a window's frame is not found here.
WindowRef GetWindowFromPort(CGrafPtr port) {
  for (WindowObject* window : UiWindows())
    if (window->port == port) return window;
  return nullptr;
}

void SetPortWindowPort(WindowRef window) { SetPort(GetWindowPort(window)); }

}  // namespace zv
