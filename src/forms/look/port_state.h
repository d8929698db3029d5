// The port around one drawing of an object: its state before, and a buffer that is shown at once.
#pragma once

#include <cstdint>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

// Objects in windows behind others look inactive.
enum LookActivity : int16_t {
  kActivityOfWindow = 0,
  kDrawActive = 1,
  kDrawInactive = 2,
};

// One drawing: Begin, perhaps BeginOffscreen and EndOffscreen, Restore.
class VIObj_DrawingContext {
 public:
  VIObj_DrawingContext() = default;
  ~VIObj_DrawingContext() { Restore(true); }
  VIObj_DrawingContext(const VIObj_DrawingContext&) = delete;
  VIObj_DrawingContext& operator=(const VIObj_DrawingContext&) = delete;

  // Null draws in the current port. Without a window that of the port counts.
  void Begin(CGrafPtr port, LookActivity activity, WindowRef window);
  // Everything as it was at Begin, but for the colours of the port when they shall stay.
  void Restore(bool restoreColours);

  // From here on drawing goes to memory, which starts with the pixels of `background`, or with
  // those of the port. Nested pairs, and a lack of memory, change nothing.
  void BeginOffscreen(const Rect& bounds, CGrafPtr background);
  void EndOffscreen();

  bool HasBegun() const { return fBegun; }
  bool IsActive() const { return fActive; }
  bool IsPrinting() const { return fPrinting; }
  bool IsRecordingPicture() const { return fRecordingPicture; }
  int16_t GetDepth() const { return fDepth; }
  WindowRef GetWindow() const { return fWindow; }

 private:
  struct PortText {
    int16_t font = 0, size = 0, mode = 0;
    uint8_t face = 0;
  };

  bool fBegun = false, fActive = false, fPrinting = false, fRecordingPicture = false;
  CGrafPtr fTarget = nullptr;
  GDHandle fTargetDevice = nullptr;
  int16_t fDepth = 0;
  CGrafPtr fPreviousPort = nullptr;
  WindowRef fWindow = nullptr;

  PenState fPen{};
  PortText fText;
  RGBColor fFore{}, fBack{};

  OwnedWorld fBuffer;
  int fBufferDepth = 0;  // of BeginOffscreen
  Rect fBufferRect{};
};

}  // namespace zv
