#pragma once

#include "forms/model/runtime/without_updates.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"

namespace zv {

// While it lives, the content of the window changes, and the window shows what it has shown before:
// only updates draw, behind the dialogs of methods. In the end all of it is drawn at once.
class StillPicture {
 public:
  explicit StillPicture(WindowRef window)
      : fUpdates(window), fWindow(window), fPort(GetWindowPort(window)) {
    HostHoldFrames(true);
    const StPort port(fPort);
    HidePen();
  }
  ~StillPicture() {
    if (!IsValidPort(fPort)) return;  // a method has closed the window
    const StPort port(fPort);
    ShowPen();
    InvalWindowBounds(fWindow);
  }
  StillPicture(const StillPicture&) = delete;
  StillPicture& operator=(const StillPicture&) = delete;

 private:
  const WithoutUpdates fUpdates;
  const WindowRef fWindow;
  const CGrafPtr fPort;
};

}  // namespace zv
