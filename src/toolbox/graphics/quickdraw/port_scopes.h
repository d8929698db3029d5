// What drawing changes in the current port and is put back at the end of a scope.
#pragma once

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_appearance.h"

namespace zv {

// The clip of the port that is current when the scope begins.
class ClipSaver {
 public:
  ClipSaver();
  ~ClipSaver() { ReapplyClip(); }
  ClipSaver(const ClipSaver&) = delete;
  ClipSaver& operator=(const ClipSaver&) = delete;

  // Each starts from the saved clip, not from that of the call before.
  void ClipTo(const Rect& rect);
  void ClipTo(RgnHandle region);
  void Exclude(const Rect& rect);
  void ReapplyClip();

 private:
  void UseClip(RgnHandle clip);

  CGrafPtr fPort;
  OwnedRegion fClip;
};

// Font, size and face. When another port is current at the end, nothing is put back.
class FontSaver {
 public:
  FontSaver();
  ~FontSaver();
  FontSaver(const FontSaver&) = delete;
  FontSaver& operator=(const FontSaver&) = delete;

 private:
  CGrafPtr fPort;
  int16_t fFont, fSize;
  uint8_t fFace;
};

// Draws with a normal pen, black on white.
class StNormalizeDrawingState {
 public:
  StNormalizeDrawingState() {
    GetThemeDrawingState(&fBefore);
    NormalizeThemeDrawingState();
  }
  ~StNormalizeDrawingState() { SetThemeDrawingState(fBefore, true); }
  StNormalizeDrawingState(const StNormalizeDrawingState&) = delete;
  StNormalizeDrawingState& operator=(const StNormalizeDrawingState&) = delete;

 private:
  ThemeDrawingState fBefore = nullptr;
};

}  // namespace zv
