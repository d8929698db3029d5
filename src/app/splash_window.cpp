/*
 * Shows a small borderless mark while the program starts. OpenSplashWindow creates the window,
 * draws a filled outline into it at once and then registers a callback that draws a picture
 * resource. The window is held in gSplash, which is null before opening, after closing and
 * whenever no splash was made, so callers of GetSplashWindow must expect null.
 */
#include "app/splash_window.h"

#include <utility>

#include "lang/interp/scheduler/window_table.h"
#include "platform/draw/cg_image.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int16_t kWidth = 330, kHeight = 240;
// A resource of type SCSS with the first id keeps the splash from opening at all.
constexpr int16_t kNoSplash = 1, kSplashPicture = 3024;

WindowRef gSplash = nullptr;

// The outline of a "Z", counted from the bottom left.
struct PathStep {
  enum Kind { kMove, kLine, kCurve } kind;
  double x, y;
  // The two control points of a curve; moves and lines leave them at 0.
  double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};
constexpr PathStep kOutline[] = {
    {PathStep::kMove, 85, 200},
    {PathStep::kLine, 245, 200},
    {PathStep::kLine, 245, 172},
    {PathStep::kLine, 135, 72},
    {PathStep::kLine, 205, 72},
    {PathStep::kCurve, 245, 40, 230, 72, 245, 60},
    {PathStep::kLine, 85, 40},
    {PathStep::kLine, 85, 68},
    {PathStep::kLine, 195, 168},
    {PathStep::kLine, 125, 168},
    {PathStep::kCurve, 85, 200, 100, 168, 85, 180},
};

void AddOutline(CGContextRef context) {
  for (const PathStep& step : kOutline) {
    switch (step.kind) {
      case PathStep::kMove: CGContextMoveToPoint(context, step.x, step.y); break;
      case PathStep::kLine: CGContextAddLineToPoint(context, step.x, step.y); break;
      case PathStep::kCurve:
        CGContextAddCurveToPoint(context, step.x1, step.y1, step.x2, step.y2, step.x, step.y);
        break;
    }
  }
}

void DrawMark(WindowRef window) {
  CGContextRef context = nullptr;
  if (CreateCGContextForPort(GetWindowPort(window), &context) != 0) return;
  // Makes the whole window transparent first, so only the mark itself is seen.
  CGContextClearRect(context, {0, 0, kWidth, kHeight});
  CGContextBeginPath(context);
  AddOutline(context);
  CGContextClosePath(context);
  CGContextSetRGBFillColor(context, 0, 0, 0.7, 0.8);
  CGContextFillPath(context);
  CGContextFlush(context);
  CGContextRelease(context);
}

void DrawSplashPicture(WindowRef window, void*) {
  const PicHandle picture = GetPicture(kSplashPicture);
  // Without the picture, the mark drawn at opening is left as it is.
  if (!picture) return;
  CGrafPtr before;
  GetPort(&before);
  SetPortWindowPort(window);
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  // Picture bounds needn't begin at 0: left 10 and right 110 become 0 and 100, which puts the
  // picture in the window's top left corner at its own size.
  OffsetRect(&frame, static_cast<int16_t>(-frame.left), static_cast<int16_t>(-frame.top));
  DrawPicture(picture, &frame);
  SetPort(before);
}

}  // namespace

void OpenSplashWindow() {
  if (GetResource("SCSS"_4, kNoSplash)) return;
  const Rect bounds{0, 0, kHeight, kWidth};
  if (CreateNewWindow(kOverlayWindow, kWindowIgnoreClicks | kWindowStandardHandler, &bounds,
                      &gSplash) != 0)
    return;
  SetWindowGroup(gSplash, GetWindowGroupOfClass(kUtilityWindow));
  RepositionWindow(gSplash, nullptr, kAlertPositionOnMainScreen);
  ShowWindow(gSplash);
  DrawMark(gSplash);
  GetWindowEntryCallbacks(gSplash, {DrawSplashPicture});
}

// gSplash is cleared before the window goes, so nobody gets a window that is being closed.
// CloseProcessWindow is handed null if no splash was opened.
void CloseSplashWindow() { CloseProcessWindow(std::exchange(gSplash, nullptr)); }

WindowRef GetSplashWindow() { return gSplash; }

}  // namespace zv
