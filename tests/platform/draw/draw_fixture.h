#pragma once

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"

namespace zv {

// A white window that is the current port while it lives.
class TestWindow {
 public:
  TestWindow(int width, int height) : fPort(DrawMakeWindowPort(width, height)) {
    DrawSetPortVisible(fPort, nullptr);
    SetPort(fPort);
    DrawTakeDirty(fPort, MakeRegion().get());
  }
  ~TestWindow() { DisposePort(fPort); }
  TestWindow(const TestWindow&) = delete;
  TestWindow& operator=(const TestWindow&) = delete;

  operator CGrafPtr() const { return fPort; }

 private:
  CGrafPtr fPort;
};

}  // namespace zv
