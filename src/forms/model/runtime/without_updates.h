#pragma once

#include "lang/interp/scheduler/window_table.h"

namespace zv {

// While it lives, no updates of the window come: what it shows is being made. Methods that run
// meanwhile may open dialogs.
class WithoutUpdates {
 public:
  explicit WithoutUpdates(WindowRef window) : fWindow(window) {
    AdjustWindowUpdateSuspension(fWindow, false);
  }
  ~WithoutUpdates() { AdjustWindowUpdateSuspension(fWindow, true); }
  WithoutUpdates(const WithoutUpdates&) = delete;
  WithoutUpdates& operator=(const WithoutUpdates&) = delete;

 private:
  const WindowRef fWindow;
};

}  // namespace zv
