/*
 * Opens a dialog from the resource variant that suits the main screen, then places, shows and
 * selects its window. The window is moved before it is shown, so it doesn't jump.
 */
#include "toolbox/screen/centered_dialog.h"

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/window_host.h"

namespace zv {
namespace {

// The largest variant that the screen has room for.
int16_t VariantForScreen(int16_t id, int32_t width, int32_t height) {
  // On a screen of 1024 by 768, number 200 tries 6200, then 5200, then itself.
  const auto exists = [id](int16_t step) {
    return GetResource("DLOG"_4, static_cast<int16_t>(id + step)) != nullptr;
  };
  if (width >= 800 && height >= 600 && exists(6000)) return static_cast<int16_t>(id + 6000);
  if (id < 5000 && width >= 640 && height >= 480 && exists(5000)) {
    return static_cast<int16_t>(id + 5000);
  }
  return id;
}

}  // namespace

DialogRef GetNewDialogCentered(int16_t id, void* storage, WindowRef behind, bool hidden) {
  // Looking for variants that may not exist can change LastError. The caller's value is put back,
  // so only a null result tells of failure.
  const OSErr errorBefore = LastError;
  const StPort port;
  const Rect screen = (*GetMainDevice())->rect;
  const int32_t width = screen.right - screen.left, height = screen.bottom - screen.top;
  const DialogRef dialog = GetNewDialog(VariantForScreen(id, width, height), storage, behind);
  if (dialog) {
    const WindowRef window = GetDialogWindow(dialog);
    Rect bounds;
    GetWindowPortBounds(window, &bounds);
    constexpr int32_t kMenuBar = 20;
    const int32_t left = (width - (bounds.right - bounds.left)) / 2;
    // A third of the free height lies above: on 600 lines a dialog 280 high gets (600 - 280 - 20)
    // / 3 + 20 = 120, with 200 below.
    const int32_t top = (height - (bounds.bottom - bounds.top) - kMenuBar) / 3 + kMenuBar;
    MoveWindow(window, static_cast<int16_t>(left), static_cast<int16_t>(top), false);
    if (!hidden) ShowWindow(window);
    gWindowHost.Select(window);
  }
  LastError = errorBefore;
  return dialog;
}

void DrawDefaultButtonRing(DialogRef dialog, int16_t) {
  int16_t type;
  DialogItemRef content;
  Rect ring;
  GetDialogItem(dialog, 1, &type, &content, &ring);
  // The ring is 3 thick and starts 4 outside, which leaves a gap of one pixel around the button.
  InsetRect(&ring, -4, -4);
  PenNormal();
  PenSize(3, 3);
  FrameRoundRect(&ring, 16, 16);
  PenNormal();
}

}  // namespace zv
