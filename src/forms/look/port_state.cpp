/*
 * Moves drawing into a port and later back, if wanted by way of a buffer in memory. Begin switches
 * to the target first and only then records its pen, colours and text, so what Restore puts back
 * belongs to the target and not to the port before. EndOffscreen shows the buffer in one copy;
 * Restore throws an unshown one away.
 */
#include "forms/look/port_state.h"

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/screen/port_help.h"

namespace zv {

void VIObj_DrawingContext::Begin(CGrafPtr port, LookActivity activity, WindowRef window) {
  // A second Begin ends the drawing before it, so that fPreviousPort doesn't become the old
  // target.
  Restore(true);
  GetPort(&fPreviousPort);
  if (port) {
    fTarget = port;
    fTargetDevice = GetGWorldDevice(port);
    SetGWorld(port, nullptr);
  } else {
    GetGWorld(&fTarget, &fTargetDevice);
  }
  fBegun = true;
  fDepth = GetPixDepth(GetPortPixMap(fTarget));
  fPrinting = IsPagePort(fTarget);
  fRecordingPicture = IsPortPictureBeingDefined(fTarget);

  fWindow = window;
  if (activity == kActivityOfWindow) {
    if (!fWindow) fWindow = GetWindowFromPort(fTarget);
    // A port that belongs to no window counts as active.
    fActive = !fWindow || IsWindowActive(fWindow);
  } else {
    fActive = activity == kDrawActive;
  }

  GetPenState(&fPen);
  GetForeColor(&fFore);
  GetBackColor(&fBack);
  fText = {GetPortTextFont(fTarget), GetPortTextSize(fTarget), GetPortTextMode(fTarget),
           GetPortTextFace(fTarget)};
}

void VIObj_DrawingContext::Restore(bool restoreColours) {
  if (!fBegun) return;
  fBegun = false;
  fBuffer.reset();
  fBufferDepth = 0;

  SetGWorld(fTarget, fTargetDevice);
  SetPenState(&fPen);
  TextMode(fText.mode);
  SetTextFont(fText.font);
  TextSize(fText.size);
  TextFace(fText.face);
  if (restoreColours) {
    RGBForeColor(&fFore);
    RGBBackColor(&fBack);
  }
  SetPort(fPreviousPort);
}

void VIObj_DrawingContext::BeginOffscreen(const Rect& bounds, CGrafPtr background) {
  if (!fBegun || fBufferDepth++ > 0) return;
  fBuffer = MakeWorld(bounds, fDepth);
  fBufferRect = bounds;
  // The depth stays counted, so EndOffscreen still balances while drawing goes straight to the
  // port.
  if (!fBuffer) return;

  RGBColor fore, back;
  GetForeColor(&fore);
  GetBackColor(&back);
  SetGWorld(fBuffer.get(), nullptr);
  NormalizeThemeDrawingState();
  SetTextFont(GetPortTextFont(fTarget));
  TextSize(GetPortTextSize(fTarget));
  TextFace(GetPortTextFace(fTarget));
  TextMode(fText.mode);
  Rect from = bounds;
  if (background) GetPortBounds(background, &from);
  // CopyBits tints pixels with the fore and back colours, so the copy needs the normal state and
  // the colours read above return only after it.
  CopyBits(GetPortBitMapForCopyBits(background ? background : fTarget),
           GetPortBitMapForCopyBits(fBuffer.get()), &from, &from, kSrcCopy, nullptr);
  RGBForeColor(&fore);
  RGBBackColor(&back);
}

void VIObj_DrawingContext::EndOffscreen() {
  if (!fBegun || fBufferDepth == 0 || --fBufferDepth > 0 || !fBuffer) return;
  SetGWorld(fTarget, fTargetDevice);
  NormalizeThemeDrawingState();
  CopyBits(GetPortBitMapForCopyBits(fBuffer.get()), GetPortBitMapForCopyBits(fTarget), &fBufferRect,
           &fBufferRect, kSrcCopy, nullptr);
  fBuffer.reset();
}

}  // namespace zv
