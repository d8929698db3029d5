// Thermometers, rulers and dials of the older looks.
#include <algorithm>

#include "forms/look/classic/classic_look.h"
#include "forms/look/indicator.h"
#include "forms/look/look_drawing.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

// The upper half of a disc.
void VI_Handler_MacOS::DrawDial(VIObj& object) {
  // QuickDraw counts degrees clockwise from twelve o'clock, so the dial runs from nine o'clock at
  // -90 over the top to three o'clock. A fraction of 0.25 paints 45 degrees from -90 and erases
  // the other 135 from -45.
  constexpr int kStart = -90, kHalfTurn = 180;
  const VI_ThermoRulerInfo info(object);
  const int angle = static_cast<int>(info.Fraction() * kHalfTurn);
  const Rect& bounds = object.bounds;
  Rect disc = bounds;
  // Arcs are cut from a whole oval, so the rectangle reaches one more height down, and the clip to
  // `bounds` keeps the lower half from showing.
  disc.bottom = static_cast<int16_t>(bounds.bottom + object.Height());
  const bool hasOwnColour = object.foreColour != kLookForeColour;
  const StPen pen;
  ClipSaver clip;
  clip.ClipTo(bounds);
  EraseArc(&disc, kStart + angle, kHalfTurn - angle);
  if (!hasOwnColour) RGBForeColor(&kLookNavy);
  PaintArc(&disc, kStart, angle);
  if (!hasOwnColour) RGBForeColor(&kLookInk);
  FrameArc(&disc, kStart, kHalfTurn);
  StrokeLines({{bounds.left, bounds.bottom - 1}, {bounds.right - 1, bounds.bottom - 1}});
  clip.ReapplyClip();
  if (!object.enabled) EraseWithFormBackground(bounds);
}

void VI_Handler_MacOS::DrawThermometer(VIObj& object) {
  constexpr RGBColor kPaleBlue{0xC0C0, 0xCACA, 0xFFFF}, kStrongBlue{0, 0x1B1B, 0xB0B0};
  const VI_ThermoRulerInfo info(object);
  const bool hasOwnColour = object.foreColour != kLookForeColour;
  const StPen pen;
  Pattern grey, darkGrey;
  GetQDGlobalsGray(&grey);
  GetQDGlobalsDarkGray(&darkGrey);
  EraseRect(&info.track);
  FrameRect(&info.track);
  DrawGraduation(info, false);

  const Rect inside = InsetBy(info.track, 1);
  Rect filled = inside;
  if (info.vertical) {
    // The filling grows up from the bottom, or from the left in a level track, and stops at the
    // inside of the frame. `+ 0` turns the int16_t into an int, because std::max and std::min want
    // both arguments of one type.
    filled.top = static_cast<int16_t>(std::max(inside.top + 0, inside.bottom - info.thumbPos));
  } else {
    filled.right = static_cast<int16_t>(std::min(inside.right + 0, inside.left + info.thumbPos));
  }
  // An object with its own colour is drawn in patterns of that colour; the others mix two colours
  // through the grey pattern, so the filling is a blend of strong and pale blue.
  if (hasOwnColour) {
    if (object.style == kStyleThermometer) FillRect(&inside, &grey);
    FillRect(&filled, &darkGrey);
  } else {
    SetPortColors({kLookHighlight, kPaleBlue});
    FillRect(&inside, &grey);
    SetPortColors({kStrongBlue, kPaleBlue});
    FillRect(&filled, &grey);
  }
  if (object.enabled) return;
  SetPortColors({kLookHighlight, kLookInk});
  DimOnPaper(inside);
}

void DrawBlocks(const Rect& inside, bool isVertical, double fraction) {
  constexpr int kLength = 6, kPitch = 9, kStart = 3, kMargin = 2;
  const int length = isVertical ? inside.bottom - inside.top : inside.right - inside.left;
  // Blocks are 6 long with gaps of 3. A length of 100 at 0.5 gives 102 * 0.5 / 9, so 5 blocks, the
  // last from 39 to 45. The added 2 lets a last block in that is cut short: at 1.0 the eleventh
  // runs from 93 to 98.
  const int count = TruncToLong((length + 2) * fraction / kPitch);
  for (int n = 0; n < count; ++n) {
    const int from = kStart + n * kPitch, to = std::min(from + kLength, length - kMargin);
    // Reached when the fraction is above 1 and the next block would start past the margin.
    if (to <= from) return;
    Rect block = InsetBy(inside, kMargin);
    if (isVertical) {
      block.top = static_cast<int16_t>(inside.bottom - to);
      block.bottom = static_cast<int16_t>(inside.bottom - from);
    } else {
      block.left = static_cast<int16_t>(inside.left + from);
      block.right = static_cast<int16_t>(inside.left + to);
    }
    PaintRect(&block);
  }
}

void DrawSlider(const VIObj& ruler) {
  constexpr int kGroove = 5, kLength = 11, kWidth = 20;
  VI_ThermoRulerInfo info(ruler);
  if (info.scale.options == kDrawNothing) return;
  const Rect& track = info.track;
  const int thickness = info.vertical ? track.right - track.left : track.bottom - track.top;
  const int width = std::min(kWidth, thickness), grooveStart = (width - kGroove) / 2;
  // The thumb's size has to be known before ComputeThumb and ComputeGraduation, and thumbPos is
  // read after them.
  info.thumbWidth = static_cast<int16_t>(info.vertical ? width : kLength);
  info.thumbHeight = static_cast<int16_t>(info.vertical ? kLength : width);
  info.ComputeThumb();
  info.ComputeGraduation();
  const StPen pen;
  DrawGraduation(info, true);

  // thumbPos is the middle of the thumb along the track, so half its length comes off. In a level
  // track from 20, a position of 30 puts the thumb from 45 to 55, with 50 in its middle.
  const int top = info.vertical ? track.bottom - info.thumbPos - kLength / 2 : track.top;
  const int left = info.vertical ? track.left : track.left + info.thumbPos - kLength / 2;
  Rect thumb, groove = track;
  SetRect(&thumb, left, top, left + info.thumbWidth, top + info.thumbHeight);
  if (info.vertical) {
    SetRect(&groove, left + grooveStart, track.top, left + grooveStart + kGroove, track.bottom);
  } else {
    SetRect(&groove, track.left, top + grooveStart, track.right, top + grooveStart + kGroove);
  }
  RGBForeColor(&kLookFace);
  PaintRect(&groove);
  DrawEdges(groove, kLookInk, kLookHighlight);
  RGBForeColor(&kLookFace);
  // The thumb goes on after the groove, which would otherwise run across it.
  PaintRect(&thumb);
  DrawFaceEdges(thumb, false);
  if (!ruler.enabled) EraseWithFormBackground(ruler.bounds);
}

}  // namespace zv
