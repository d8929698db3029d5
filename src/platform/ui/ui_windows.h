// Windows: their order, frames, activation and update regions.
//
// Every window keeps its pixels: moving or uncovering one never asks anybody to draw. Update events
// come from the first showing, from growing and from InvalWindowRect and InvalWindowRgn.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct CFString;
struct SysIcon;

enum WindowClass : uint32_t {
  kAlertWindow = 1,
  kMovableAlertWindow = 2,
  kModalWindow = 3,
  kMovableModalWindow = 4,
  kFloatingWindow = 5,
  kDocumentWindow = 6,
  kUtilityWindow = 8,
  kHelpWindow = 10,
  kSheetWindow = 11,
  kToolbarWindow = 12,
  kPlainWindow = 13,
  kOverlayWindow = 14,
  kSheetAlertWindow = 15,
  kDrawerWindow = 20,
};

enum WindowAttribute : uint32_t {
  kWindowCloseBox = 1,
  kWindowHorizontalZoom = 2,
  kWindowVerticalZoom = 4,
  kWindowFullZoom = 6,
  kWindowCollapseBox = 8,
  kWindowResizable = 16,
  kWindowSideTitlebar = 32,
  kWindowLiveResize = 0x10000000,
  kWindowIgnoreClicks = 0x20000000,
  // The platform itself draws the controls on update, tracks clicks in them and gives keys to the
  // focused one when no handler took the event.
  kWindowStandardHandler = 0x02000000,
};

enum WindowPart : int16_t {
  kInDesktop = 0,
  kInMenuBar = 1,
  kInContent = 3,
  kInDrag = 4,
  kInGrow = 5,
  kInGoAway = 6,
  kInZoomIn = 7,
  kInZoomOut = 8,
  kInCollapseBox = 11,
};

enum WindowRegionCode : uint16_t {
  kWindowTitleBarRgn = 0,
  kWindowCloseBoxRgn = 2,
  kWindowStructureRgn = 32,
  kWindowContentRgn = 33,
  kWindowUpdateRgn = 34,
};

enum WindowKind : int16_t { kDialogKind = 2, kApplicationKind = 8 };

// `behind` of the older calls: in front of all others.
inline const WindowRef kInFrontOfAll = reinterpret_cast<WindowRef>(intptr_t{-1});

// Invisible, white, with the port's origin at 0, 0. `content` is global.
OSStatus CreateNewWindow(uint32_t windowClass, uint32_t attributes, const Rect* content,
                         WindowRef* out);
// By definition number: a class with its title bar parts. `storage` is not used. Null on failure.
WindowRef NewCWindow(void* storage, const Rect* content, ConstStr255Param title, Boolean visible,
                     int16_t definition, WindowRef behind, Boolean closeBox, intptr_t refCon);
WindowRef NewWindow(void* storage, const Rect* content, ConstStr255Param title, Boolean visible,
                    int16_t definition, WindowRef behind, Boolean closeBox, intptr_t refCon);
void DisposeWindow(WindowRef window);
Boolean IsValidWindowPtr(WindowRef window);

void ShowWindow(WindowRef window);
void HideWindow(WindowRef window);
Boolean IsWindowVisible(WindowRef window);

// To the front of its group, and activates it. Floating, tool bar, help and overlay windows never
// become the active window.
void SelectWindow(WindowRef window);
void SendBehind(WindowRef window, WindowRef behind);
Boolean IsWindowActive(WindowRef window);
Boolean IsWindowHilited(WindowRef window);

// 0 never active, 1 active while the program is, 2 one of those of which one is active.
OSStatus SetWindowActivationScope(WindowRef window, uint32_t scope);

// Where key events go; null: the active window.
OSStatus SetUserFocusWindow(WindowRef window);
WindowRef GetUserFocusWindow();

// Centred below the parent's title; a sheet moves and hides with its parent.
OSStatus ShowSheetWindow(WindowRef sheet, WindowRef parent);
OSStatus HideSheetWindow(WindowRef sheet);

// Front to back, invisible windows included.
WindowRef FrontWindow();  // the first visible one
WindowRef GetWindowList();
WindowRef GetNextWindow(WindowRef window);

// The content's top left, or the structure's, in global coordinates.
void MoveWindow(WindowRef window, int16_t h, int16_t v, Boolean front);
OSStatus MoveWindowStructure(WindowRef window, int16_t h, int16_t v);
void SizeWindow(WindowRef window, int16_t width, int16_t height, Boolean update);
OSStatus SetWindowBounds(WindowRef window, uint16_t region, const Rect* global);
OSStatus GetWindowBounds(WindowRef window, uint16_t region, Rect* global);
OSStatus GetWindowStructureWidths(WindowRef window, Rect* widths);
Rect* GetWindowPortBounds(WindowRef window, Rect* local);
OSStatus GetWindowRegion(WindowRef window, uint16_t code, RgnHandle global);

// Follow the mouse until its release. Limits of dragging: global, null for the whole desktop; of
// growing: top and left the least height and width, bottom and right the greatest.
void DragWindow(WindowRef window, Point start, const Rect* limits);
int32_t GrowWindow(WindowRef window, Point start, const Rect* limits);  // height << 16 | width, 0
Boolean ResizeWindow(WindowRef window, Point start, const Rect* limits, Rect* newContent);
Boolean TrackGoAway(WindowRef window, Point start);
Boolean TrackBox(WindowRef window, Point start, int16_t part);

// Between the size that the user gave and the standard one; part 8 goes to the standard state.
void ZoomWindow(WindowRef window, int16_t part, Boolean front);
OSStatus ZoomWindowIdeal(WindowRef window, int16_t part, Point* idealSize);
Boolean IsWindowInStandardState(WindowRef window, const Point* idealSize, Rect* idealStandard);
void GetWindowStandardState(WindowRef window, Rect* content);
void SetWindowStandardState(WindowRef window, const Rect* content);

enum ConstrainOption : uint32_t { kConstrainMoveAnyway = 1, kConstrainAllowPartial = 2 };
// Moves the window so that its region lies in `bounds`; null: the free part of its own screen.
OSStatus ConstrainWindowToScreen(WindowRef window, uint16_t region, uint32_t options,
                                 const Rect* bounds, Rect* outStructure);
enum RepositionMethod : uint32_t { kCenterOnMainScreen = 1, kAlertPositionOnMainScreen = 7 };
OSStatus RepositionWindow(WindowRef window, WindowRef parent, uint32_t method);

// A collapsed window is its title bar only.
OSStatus CollapseWindow(WindowRef window, Boolean collapse);
Boolean IsWindowCollapsed(WindowRef window);

// The front-most part under a global point. Windows that ignore clicks are passed over.
int16_t FindWindow(Point global, WindowRef* window);

// An outline follows the mouse. The offset, v << 16 | h; both halves -32768: abandoned. `axis` 1
// moves horizontally only, 2 vertically only. `action` runs while the button is down.
int32_t DragGrayRgn(RgnHandle region, Point start, const Rect* limits, const Rect* slop,
                    int16_t axis, void (*action)());

// Between them the visible region is what has to be drawn. They nest.
void BeginUpdate(WindowRef window);
void EndUpdate(WindowRef window);
// Local coordinates.
OSStatus InvalWindowRect(WindowRef window, const Rect* local);
OSStatus InvalWindowRgn(WindowRef window, RgnHandle local);
OSStatus ValidWindowRect(WindowRef window, const Rect* local);
OSStatus ValidWindowRgn(WindowRef window, RgnHandle local);
Boolean IsWindowUpdatePending(WindowRef window);
// Moves pixels; `exposed` becomes the area left to draw, which is not invalidated.
OSStatus ScrollWindowRect(WindowRef window, const Rect* local, int16_t dh, int16_t dv,
                          uint32_t options, RgnHandle exposed);
void DrawGrowIcon(WindowRef window);  // the frame shows it already

OSStatus GetWindowClass(WindowRef window, uint32_t* windowClass);
OSStatus GetWindowAttributes(WindowRef window, uint32_t* attributes);
int16_t GetWindowKind(WindowRef window);
void SetWindowKind(WindowRef window, int16_t kind);
int16_t GetWVariant(WindowRef window);  // bit 1: resizable
intptr_t GetWRefCon(WindowRef window);
void SetWRefCon(WindowRef window, intptr_t refCon);

void SetWTitle(WindowRef window, ConstStr255Param title);
void GetWTitle(WindowRef window, StringPtr title);

OSStatus SetThemeWindowBackground(WindowRef window, int16_t brush, Boolean update);
OSStatus SetWindowContentColor(WindowRef window, const RGBColor* color);
OSStatus SetWindowAlpha(WindowRef window, float alpha);
OSStatus SetWindowProxyIcon(WindowRef window, SysIcon* icon);  // retains it; null removes it

CGrafPtr GetWindowPort(WindowRef window);
WindowRef GetWindowFromPort(CGrafPtr port);  // null when it is no window's
void SetPortWindowPort(WindowRef window);

// A window's place in the order follows its group. Every class has one.
enum WindowGroupAttribute : uint32_t {
  kGroupMoveTogether = 2,      // when the user drags one
  kGroupLayerTogether = 4,     // no other window comes between them
  kGroupSharedActivation = 8,  // all are active while one is
  kGroupHideOnCollapse = 16,   // one collapses, the others hide
};
OSStatus CreateWindowGroup(uint32_t attributes, WindowGroupRef* out);
WindowGroupRef GetWindowGroupOfClass(uint32_t windowClass);
WindowGroupRef GetWindowGroup(WindowRef window);
OSStatus SetWindowGroup(WindowRef window, WindowGroupRef group);
// The group then lies where its parent does.
OSStatus SetWindowGroupParent(WindowGroupRef group, WindowGroupRef parent);
WindowGroupRef GetWindowGroupParent(WindowGroupRef group);
OSStatus SendWindowGroupBehind(WindowGroupRef group, WindowGroupRef behind);
OSStatus GetWindowGroupAttributes(WindowGroupRef group, uint32_t* attributes);

// The screen less the menu bar; the screen that shows most of a window.
OSStatus GetAvailableWindowPositioningBounds(GDHandle screen, Rect* global);
OSStatus GetWindowGreatestAreaDevice(WindowRef window, uint16_t region, GDHandle* screen,
                                     Rect* global);

}  // namespace zv
