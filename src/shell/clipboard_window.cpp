/*
 * Shows what is on the clipboard in a single window, as text if there is any and otherwise as a
 * picture. OpenClipboardWindow makes the window and registers ServeWindow as the handler of its
 * kind, which then draws, asks for redrawing and handles clicks. Keys and clipboard changes don't
 * come that way: callers pass them in through TakeClipboardWindowKey and UpdateClipboardWindow.
 * All of them share one window pointer, which GetClipboardWindow checks before it is relied on.
 */
#include "shell/clipboard_window.h"

#include <algorithm>
#include <string_view>

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/text_edit.h"
#include "platform/ui/ui_menus.h"
#include "resources/shell/menus.h"
#include "shell/app_window.h"
#include "shell/design_windows.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr OSType kClipboardKind = "CLIP"_4;
// Sizes, not a place: at least 70 high and 100 wide, at most 32000 either way.
constexpr Rect kGrowLimits{70, 100, 32000, 32000};

WindowRef gClipboardWindow = nullptr;  // closes with its process

// Null stands for no memory, no such flavor or a failed read alike. Only a negative answer is a
// failure, so a flavor without any bytes still counts as there.
OwnedHandle ReadClipboard(OSType type) {
  OwnedHandle data = NewHandleErr(0);
  if (!data || !ClipboardHasFlavor(type) || GetClipboardData(data.get(), type) < 0) data.reset();
  return data;
}

void DrawClipboardPicture(Handle data) {
  const auto picture = reinterpret_cast<PicHandle>(data);
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  // Moves the frame to the corner without changing its size, so the picture isn't scaled: left 30
  // and right 230 become 0 and 200.
  OffsetRect(&frame, static_cast<int16_t>(-frame.left), static_cast<int16_t>(-frame.top));
  DrawPicture(picture, &frame);
}

void DrawClipboardText(Handle text, Rect area) {
  constexpr Size kMostCharacters = 32700;
  constexpr int16_t kMargin = 4, kTextSize = 12;
  SetTextFont(0);
  TextSize(kTextSize);
  TextFace(0);
  InsetRect(&area, kMargin, kMargin);
  // Longer text is cut: of 40000 characters, the first 32700 are shown.
  TETextBox(*text, std::min(GetHandleSize(text), kMostCharacters), &area, 0);
}

void DrawClipboardWindow() {
  constexpr int kScrollBar = 16;
  const StPort port(GetWindowPort(gClipboardWindow));
  BeginWindowUpdate(gClipboardWindow);
  Rect area;
  EraseRect(GetWindowPortBounds(gClipboardWindow, &area));
  area.right = static_cast<int16_t>(area.right - kScrollBar);
  area.bottom = static_cast<int16_t>(area.bottom - kScrollBar);
  // Set after erasing, so that the strips at the right and bottom are cleared too but not drawn
  // into.
  ClipRect(&area);
  // Where both are there, the picture may be an older one that is kept beside the text.
  if (const OwnedHandle text = ReadClipboard("TEXT"_4)) {
    DrawClipboardText(text.get(), area);
  } else if (const OwnedHandle picture = ReadClipboard("PICT"_4)) {
    DrawClipboardPicture(picture.get());
  }
  // Opens the clip to the whole window again, or later drawing in this port would still be cut at
  // the strips.
  GetWindowPortBounds(gClipboardWindow, &area);
  ClipRect(&area);
  EndWindowUpdate(gClipboardWindow);
}

void Click(const EventRecord& event) {
  WindowRef window;
  const int16_t part = FindWindow(event.where, &window);
  if (part == kInGoAway) {
    if (TrackGoAway(window, event.where)) CloseClipboardWindow();
  } else if (part == kInGrow) {
    if (ResizeWindow(window, event.where, &kGrowLimits, nullptr)) InvalWindowBounds(window);
  } else if (part == kInZoomIn || part == kInZoomOut) {
    if (TrackBox(window, event.where, part)) ResizeAppWindow(window, part, 0, 0);
    InvalWindowBounds(window);
  } else {
    SelectWindowEntry(window);
  }
}

void ServeWindow(WindowRef, intptr_t, int16_t message, int32_t, const EventRecord* event) {
  // The event may be null, so each test of it comes after a check.
  if (message == kWindowDraws || (event && event->what == kUpdateEvent)) {
    DrawClipboardWindow();
  } else if (message == kWindowIdles) {
    InvalWindowBounds(gClipboardWindow);
  } else if (event && event->what == kMouseDown) {
    Click(*event);
  }
}

}  // namespace

void OpenClipboardWindow() {
  constexpr int16_t kZoomableDocument = 8;
  // An open window is reused: it is handed to the current process, expanded if collapsed, and
  // brought forward.
  if (GetClipboardWindow()) {
    SetWindowEntryValue(gClipboardWindow, gProcesses.Current());
    CollapseWindow(gClipboardWindow, false);
    return SelectWindowEntry(gClipboardWindow);
  }
  gClipboardWindow = CreateAppWindow({.content = {50, 50, 250, 400},
                                      .title = GetIndexedString(kClipboardTitleText),
                                      .type = kZoomableDocument,
                                      .closeBox = true});
  if (!gClipboardWindow) return;
  SetWindowKindHandler(kClipboardKind, ServeWindow);
  // GetClipboardWindow knows the window by this kind.
  RegisterDialogWindow(gClipboardWindow, kClipboardKind);
  // Noted before the window shows, so that UpdateClipboardWindow doesn't ask for a second drawing
  // of the same content.
  RememberClipboard();
  ShowProcessWindow(gClipboardWindow);
  SelectWindowEntry(gClipboardWindow);
}

void CloseClipboardWindow() {
  if (const WindowRef window = GetClipboardWindow()) CloseProcessWindow(window);
  gClipboardWindow = nullptr;
}

// The window can also go without CloseClipboardWindow, so the pointer is tested by its kind and
// cleared if that no longer fits.
WindowRef GetClipboardWindow() {
  if (GetWindowDesignKind(gClipboardWindow) != kClipboardKind) gClipboardWindow = nullptr;
  return gClipboardWindow;
}

bool TakeClipboardWindowKey(const EventRecord& event) {
  const WindowRef window = GetClipboardWindow();
  if (!window || GetEventTargetWindow(event) != window) return false;
  constexpr std::string_view kEditKeys = "acvxz";
  const bool hasCommandKey = event.modifiers & kCommandModifier;
  // With Command, the bit 0x20 turns "W" (0x57) into "w" (0x77). Without it the character stays as
  // it is, since Escape (0x1B) would no longer match.
  const auto key = static_cast<char>(hasCommandKey ? event.message | 0x20 : event.message);
  if (key == (hasCommandKey ? 'w' : char{kEscapeCharacter})) {
    CloseClipboardWindow();
    return true;
  }
  // True means that the key goes no further. Plain keys and the editing shortcuts end here;
  // another Command key does so only if no menu item answers to it.
  return !hasCommandKey || kEditKeys.find(key) != kEditKeys.npos || MenuEvent(&event) == 0;
}

void UpdateClipboardWindow() {
  if (!GetClipboardWindow() || !ClipboardHasChanged()) return;
  // Without noting the new state, each further call would find the same change and redraw again.
  RememberClipboard();
  InvalWindowBounds(gClipboardWindow);
}

}  // namespace zv
