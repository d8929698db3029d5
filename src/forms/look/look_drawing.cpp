/*
 * Draws in the colours of a look for callers without a form object, by filling a short-lived VIObj
 * or by working on the current port itself. Colours of the look are found by setting them in the
 * port and reading them back, while StPortColors keeps what was there. The port has to be set
 * beforehand.
 */
#include "forms/look/look_drawing.h"

#include "forms/look/look_manager.h"
#include "forms/look/look_painter.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/last_error.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// Of the program's own interface, whatever the database looks like.
void DrawInterfaceElement(const Rect& rect, LookStyle style) {
  constexpr int16_t kSunken = 4;
  VIObj object;
  object.kind = kKindText;
  object.style = style;
  object.variant = kSunken;
  object.bounds = rect;
  object.Draw(kActivityOfWindow, &LookManager().GetInterfaceHandler());
}

struct EngravingColours {
  RGBColor engraved, back;
};
EngravingColours ColoursOfEngraving() {
  constexpr int32_t kLookShadow = -3;
  const StPortColors before;
  SetObjectColours(kLookShadow, kLookBackColour);
  const PortColors colours = SavePortColors();
  return {colours.foreground, colours.background};
}

}  // namespace

void DrawLookObject(const Rect& rect, VI_Handler* painter) {
  VIObj area;
  area.style = kStyleHighlight;
  area.bounds = rect;
  area.Draw(kActivityOfWindow, painter);
}

void DrawLookElementStyle1(const Rect& rect) { DrawInterfaceElement(rect, kStyleLine); }
void DrawLookElementStyle8(const Rect& rect) { DrawInterfaceElement(rect, kStyleBorder); }

void EraseWithFormBackground(const Rect& rect) {
  CGrafPtr port;
  GetPort(&port);
  // The work below reads pixels from the port and writes them again, so it is left out where
  // drawing is recorded, redirected or printed.
  if (IsPortPictureBeingDefined(port) || GetPortGrafProcs(port) || IsDrawingOnPaper()) {
    return;
  }
  Rect area;
  GetPortBounds(port, &area);
  if (!SectRect(&rect, &area, &area)) return;
  constexpr int16_t kBitMap = 1;
  const OwnedWorld shape = MakeWorld(area, kBitMap);
  if (!shape) return;

  const EngravingColours colours = ColoursOfEngraving();
  const StNormalizeDrawingState normal;
  const BitMap* pixels = GetPortBitMapForCopyBits(port);
  const BitMap* bits = GetPortBitMapForCopyBits(shape.get());
  {
    const StPort inShape(shape.get());
    CopyBits(pixels, bits, &area, &area, kSrcCopy, nullptr);
  }
  ClipSaver clip;
  // Keeps the shifted light copy from spilling a pixel to the right and below.
  clip.ClipTo(area);
  RGBBackColor(&colours.back);
  EraseRect(&area);
  Rect lower = area;
  OffsetRect(&lower, 1, 1);
  RGBBackColor(&kWhiteRGB);
  // kSrcBic paints the set bits of the shape in the back colour, here white; kSrcOr then paints
  // them in the fore colour, one pixel up and left. The dark copy comes second so that it covers
  // the light one where they overlap.
  CopyBits(bits, pixels, &area, &lower, kSrcBic, nullptr);
  RGBForeColor(&colours.engraved);
  CopyBits(bits, pixels, &area, &area, kSrcOr, nullptr);
}

void DrawPictureWithBitsProc(PicHandle picture, const Rect& rect, bool transparent) {
  CGrafPtr port;
  GetPort(&port);
  if (!transparent || IsDrawingOnPaper()) return DrawPictureKeepReserve(picture, rect);

  CQDProcs* before = GetPortGrafProcs(port);
  CQDProcs procs;
  if (before) {
    procs = *before;
  } else {
    SetStdCProcs(&procs);
  }
  // Replaces the transfer mode of the bitmaps, whatever the picture asks for; the other procedures
  // stay those of the port.
  procs.bits = [](const BitMap* source, const Rect* from, const Rect* to, int16_t, RgnHandle mask) {
    StdBits(source, from, to, kTransparent, mask);
  };
  SetPortGrafProcs(port, &procs);
  RGBBackColor(&kWhiteRGB);
  DrawPictureKeepReserve(picture, rect);
  // `procs` lives on the stack, so the port has to lose it before the function returns.
  SetPortGrafProcs(port, before);
}

RGBColor GetLookBackColor() {
  const StPortColors before;
  SetObjectColours(kLookForeColour, kLookBackColour);
  return SavePortColors().background;
}

}  // namespace zv
