/*
 * Draws push buttons with round corners and thermometers filled with blocks, and supplies the
 * look's colours for the numbers -1 to -6.
 */
#include "forms/look/classic/win311_look.h"

#include "forms/look/indicator.h"
#include "forms/look/look_drawing.h"
#include "platform/draw/draw_shapes.h"

namespace zv {

bool VI_Handler_311::GetLookColour(int32_t colour, RGBColor& out) const {
  constexpr RGBColor kColours[] = {kLookInk,       kLookHighlight, kLookDarkShadow,
                                   kLookHighlight, kLookShadow,    kLookHighlight};  // of -1 to -6
  if (colour >= 0 || colour < -6) return false;
  out = kColours[-1 - colour];
  return true;
}

void VI_Handler_311::DrawPushButton(VIObj& object) {
  constexpr int kCorner = 4;
  const RGBColor ink = InterfaceColour(kInkEntry), face = InterfaceColour(kFaceEntry),
                 dark = InterfaceColour(kDarkEntry), dim = InterfaceColour(kGreyEntry);
  const StPen pen;
  const Rect& bounds = object.bounds;
  const int left = bounds.left, top = bounds.top, right = bounds.right, bottom = bounds.bottom;
  const bool isPressed = object.state == kStatePressed;
  RGBColor text;
  GetForeColor(&text);

  RGBForeColor(&ink);
  if (object.isDefaultButton) {
    // The ring of the default button lies one pixel outside the bounds.
    const Rect ring = InsetBy(bounds, -1);
    FrameRoundRect(&ring, kCorner, kCorner);
  }
  RGBForeColor(&face);
  PaintRoundRect(&bounds, kCorner, kCorner);
  RGBForeColor(&ink);
  FrameRoundRect(&bounds, kCorner, kCorner);
  // Two dark lines at the right and bottom, only while the button is up; pressed, the dark lines
  // move to the left and top instead.
  if (!isPressed) {
    for (const int in : {1, 2}) {
      StrokeLines(dark, {{left + in, bottom - 1 - in},
                         {right - 1 - in, bottom - 1 - in},
                         {right - 1 - in, top + in}});
    }
  }
  for (const int in : {1, 2}) {
    // Ends one pixel short of the dark lines: in a button 20 high the first dark line is on row 18
    // and the light one starts at row 17, so neither covers the other.
    StrokeLines(isPressed ? dark : kLookHighlight,
                {{left + in, bottom - 2 - in}, {left + in, top + in}, {right - 2 - in, top + in}});
  }
  RGBForeColor(&ink);
  if (object.focused) FrameFocus(InsetBy(bounds, 4));

  Rect title = InsetBy(bounds, 3);
  if (isPressed) OffsetRect(&title, 1, 1);
  // Disabled titles are only grey here, not engraved.
  RGBForeColor(object.enabled ? &text : &dim);
  DrawTitleInRect(object, title, kJustCentre);
}

void VI_Handler_311::DrawThermometer(VIObj& object) {
  const VI_ThermoRulerInfo info(object);
  const StPen pen;
  EraseRect(&info.track);
  FrameRect(&info.track);
  // After FrameRect, so that only the blocks turn navy and the frame keeps the port's colour.
  if (object.foreColour == kLookForeColour) RGBForeColor(&kLookNavy);
  DrawBlocks(info.track, info.vertical, info.Fraction());
  if (!object.enabled) EraseWithFormBackground(object.bounds);
}

}  // namespace zv
