// What the running process sees as global and each process has of its own: it is copied at every
// switch, because rooms below read it as a plain variable. All else is a PerProcess value.
#pragma once

#include <cstdint>

#include "platform/base/types.h"
#include "platform/draw/draw_types.h"

namespace zv {

struct ProcessGlobals {
  OSErr lastError = 0;
  CGrafPtr port = nullptr;
  GDHandle device = nullptr;
  int16_t resourceFile = 0;
  bool mayReleaseReserve = true;
  bool reserveIsHeld = false;
};

ProcessGlobals SaveProcessGlobals();
void RestoreProcessGlobals(const ProcessGlobals& globals);

}  // namespace zv
