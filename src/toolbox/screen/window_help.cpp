/*
 * Decides which process may set the cursor and which window counts as the front one, and looks
 * after window titles and places on the screen. Several processes share the screen, so the cursor
 * and title functions first compare the current process with the one that is entitled to act.
 * Titles pass from UpdateWindowTitle through SetWindowTitleClient to SetWindowTitleIfChanged,
 * which calls the host only for a different text.
 */
#include "toolbox/screen/window_help.h"

#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/window_host.h"

namespace zv {
namespace {

// Windows of this kind set the cursor in their own process.
constexpr int32_t kKeepsItsCursor = 3;

bool IsMine(WindowRef window) {
  return !window || gWindowHost.ProcessOf(window) == gProcesses.Current();
}

}  // namespace

void UpdateCursor(CursHandle cursor, WindowRef window) {
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef under = nullptr;
  FindWindow(mouse, &under);
  // Over another highlighted window the cursor is left alone; without a `window` this test is
  // skipped.
  if (window && under && under != window && IsWindowHilited(under)) return;
  const bool keepsItsCursor = under && gWindowHost.KindOf(under) == kKeepsItsCursor;
  // The owner of the front document decides, except over a window that keeps its own cursor, where
  // that window's owner does. IsMine accepts null, so without a front document each process may go
  // on.
  if (!IsMine(keepsItsCursor ? under : gWindowHost.FrontDocument())) return;
  if (cursor) {
    SetCursor(*cursor);
  } else {
    InitCursor();
  }
}

bool UpdateCursorForControlKey() {
  constexpr int16_t kContextMenuCursor = 550;
  if (!IsControlKeyDown()) return false;
  UpdateCursor(GetCursor(kContextMenuCursor), nullptr);
  return true;
}

bool IsFrontProcessWindow(WindowRef window) {
  if (!window) {
    const WindowRef front = gWindowHost.FrontVisible();
    return front && IsMine(front);
  }
  // The list runs from front to back, so the first visible window that counts settles the answer.
  for (WindowRef w = GetWindowList(); w; w = GetNextWindow(w)) {
    if (IsWindowVisible(w) && WindowCountsAsFront(w)) return w == window;
  }
  return false;
}

bool WindowCountsAsFront(WindowRef window) {
  const int32_t kind = gWindowHost.KindOf(window);
  const bool isDocument = kind != 0 && kind != 2 && kind != 3 && kind != 8;
  return isDocument && gWindowHost.IsActive(window);
}

bool HandleMenuBarClick(const EventRecord& event, int32_t& choice) {
  choice = 0;
  WindowRef window;
  if (event.what != kMouseDown || FindWindow(event.where, &window) != kInMenuBar) return false;
  choice = MenuSelect(event.where);
  // True even when the user let go without choosing; `choice` is then 0.
  return true;
}

void SetWindowTitleIfChanged(WindowRef window, PView title) {
  Str255 current;
  GetWTitle(window, current);
  if (PView(current) != title) gWindowHost.SetTitle(window, title);
}

void SetWindowTitleClient(WindowRef window, PView title) {
  constexpr ProcessNumber kUserProcess = 1;
  if (gProcesses.Current() == kUserProcess && gWindowHost.ShowsTableTitles()) {
    SetWindowTitleIfChanged(window, title);
  }
}

void UpdateWindowTitle(WindowRef window, int16_t table, TextId beginning) {
  PStr<255> title;
  AppendPascalString(title, GetIndexedString(beginning), gStructure.TableName(table));
  SetWindowTitleClient(window, title);
}

Rect GetWindowGlobalBounds(WindowRef window) {
  Rect bounds{};
  GetWindowBounds(window, kWindowContentRgn, &bounds);
  return bounds;
}

Rect GetMainScreenBounds() {
  Rect bounds = (*GetMainDevice())->rect;
  bounds.top = static_cast<int16_t>(bounds.top + GetMBarHeight() + gWindowHost.ToolBarHeight());
  return bounds;
}

// Tests a strip 10 high just above the content, where the title bar is. Touching the desktop of
// one screen is enough, so a window partly outside still passes.
bool TitleStripOnScreen(const Rect& content) {
  Rect strip;
  SetRect(&strip, content.left + 10, content.top - 15, content.right - 10, content.top - 5);
  return RectInRgn(&strip, GetGrayRgn());
}

void MoveWindowRectOnScreen(Rect& content) {
  if (TitleStripOnScreen(content)) return;
  constexpr int kMargin = 10;
  const Rect screen = GetMainScreenBounds();
  const int spareWidth = (screen.right - screen.left) - (content.right - content.left);
  const int spareHeight = (screen.bottom - screen.top) - (content.bottom - content.top);
  // Both directions must have room, or both use the margin. On a screen 1000 wide, a content of
  // 400 that fits begins 300 from the left; its size stays the same.
  const bool fits = spareWidth > 0 && spareHeight > 0;
  OffsetRect(&content, screen.left + (fits ? spareWidth / 2 : kMargin) - content.left,
             screen.top + (fits ? spareHeight / 2 : kMargin) - content.top);
}

int16_t GetScrollBarWidth() {
  int32_t width = 16;
  // The 16 remains as the answer if the theme gives no width.
  GetThemeMetric(kMetricScrollBarWidth, &width);
  return static_cast<int16_t>(width);
}

}  // namespace zv
