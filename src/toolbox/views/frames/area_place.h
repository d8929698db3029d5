// Where an area stands that one class draws and serves, inside a form, a dialog or a window.
#pragma once

#include <functional>

#include "platform/ui/ui_types.h"
#include "zvplugin.h"

namespace zv {

struct AreaPlace {
  WindowRef window = nullptr;
  Rect rect{};  // in the window
};

// Serves one area: the answer is the event as the server leaves it, see zvplugin.h.
using AreaServer = std::function<ZvEvent(const AreaPlace&, ZvEvent)>;

}  // namespace zv
