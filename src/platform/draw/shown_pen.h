#pragma once

#include <utility>

#include "platform/draw/draw_core.h"

namespace zv {

// While it lives, drawing in the port shows, also where the pen was hidden.
class ShownPen {
 public:
  explicit ShownPen(CGrafPtr port)  // null: of a window that has closed
      : fPort(port), fHidden(port ? std::exchange(port->penHidden, 0) : 0) {}
  ~ShownPen() {
    if (IsValidPort(fPort)) fPort->penHidden = fHidden;
  }
  ShownPen(const ShownPen&) = delete;
  ShownPen& operator=(const ShownPen&) = delete;

 private:
  const CGrafPtr fPort;
  const int fHidden;
};

}  // namespace zv
