// A grey outline above all windows that erases itself, for tracking.
#pragma once

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"

namespace zv {

class Outline {
 public:
  Outline() : fPort(CreateNewPort()) {}
  ~Outline() { DisposePort(fPort); }
  Outline(const Outline&) = delete;
  Outline& operator=(const Outline&) = delete;

  // Moves the outline to the region (global); null: hides it.
  void Show(RgnHandle region) {
    Toggle();
    fShown = region ? MakeRegion() : nullptr;
    if (region) CopyRgn(region, fShown.get());
    Toggle();
  }
  void Show(const Rect& rect) { Show(MakeRegion(rect).get()); }

 private:
  void Toggle() {
    if (!fShown) return;
    CGrafPtr before;
    GetPort(&before);
    SetPort(fPort);
    Pattern gray;
    PenMode(kPatXor);
    PenPat(GetQDGlobalsGray(&gray));
    FrameRgn(fShown.get());
    SetPort(before);
  }

  CGrafPtr fPort;
  OwnedRegion fShown;
};

}  // namespace zv
