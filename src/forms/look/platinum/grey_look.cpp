/*
 * Paints highlights, push buttons, borders, frames and thermometers from numbered greys and from
 * shades of the object's colours. Each method works in the current port and builds its picture in
 * layers, so later calls cover earlier ones and their order matters. StPen scopes guard the pen,
 * while the text colour has to be fetched before the first grey replaces it. Draw3DFrame also
 * shrinks the object's bounds to what its frame leaves free.
 */
#include "forms/look/platinum/grey_look.h"

#include <algorithm>

#include "forms/look/indicator.h"
#include "forms/look/platinum/platinum_colours.h"
#include "platform/draw/draw_shapes.h"

namespace zv {
namespace {

void SetGrey(int index) {
  const RGBColor grey = PlatinumGrey(index);
  RGBForeColor(&grey);
}

// A positive outset enlarges the frame, so the rings of a default button lie outside its bounds.
void FrameRound(const Rect& around, int outset, int corner, int grey) {
  const Rect frame = InsetBy(around, -outset);
  SetGrey(grey);
  FrameRoundRect(&frame, corner, corner);
}

// Lines inside a round outline: so far from the top left, or from the bottom right.
void StrokeUpperLeft(const Rect& rect, int in, int grey) {
  const int left = rect.left + in, top = rect.top + in;
  StrokeLines(PlatinumGrey(grey), {{left, rect.bottom - 4}, {left, top + 2}});
  StrokeLines({{left + 2, top}, {rect.right - 4, top}});
}
void StrokeLowerRight(const Rect& rect, int in, int grey) {
  // Right and bottom lie just past the last pixel, hence the extra 1.
  const int right = rect.right - 1 - in, bottom = rect.bottom - 1 - in;
  StrokeLines(PlatinumGrey(grey), {{rect.left + 3, bottom}, {right - 2, bottom}});
  StrokeLines({{right, bottom - 2}, {right, rect.top + 3}});
}

}  // namespace

void VI_Handler_Grey::DrawHighlight(VIObj& object) {
  const StPen pen;
  SetGrey(3);
  PaintRect(&object.bounds);
}

void VI_Handler_Grey::DrawPushButton(VIObj& object) {
  constexpr int kCorner = 8, kRingCorner = 11;
  const StPen pen;
  const Rect& bounds = object.bounds;
  const bool isPressed = object.state == kStatePressed;
  RGBColor text;
  // Kept now, since the greys below replace the foreground that the title needs.
  GetForeColor(&text);
  if (object.isDefaultButton) {
    FrameRound(bounds, 3, kRingCorner, object.enabled ? 0 : 8);
    FrameRound(bounds, 2, kRingCorner, object.enabled ? 6 : 5);
    FrameRound(bounds, 1, kRingCorner, object.enabled ? 9 : 5);
  }
  SetGrey(isPressed ? 10 : 3);
  PaintRoundRect(&bounds, kCorner, kCorner);
  FrameRound(bounds, 0, kCorner, object.enabled ? 0 : 8);
  if (object.enabled && isPressed) {
    StrokeUpperLeft(bounds, 1, 12);
    StrokeUpperLeft(bounds, 2, 11);
    StrokeLowerRight(bounds, 1, 7);
    StrokeLowerRight(bounds, 2, 9);
  } else if (object.enabled) {
    StrokeUpperLeft(bounds, 2, 1);
    StrokeLowerRight(bounds, 1, 9);
    StrokeLowerRight(bounds, 2, 6);
  }
  RGBForeColor(&text);
  if (isPressed) SetGrey(1);
  // Comes last, so a disabled button has the disabled title even while its state is pressed.
  if (!object.enabled) SetGrey(7);
  DrawTitleInRect(object, InsetBy(bounds, 2), kJustCentre);
}

void VI_Handler_Grey::DrawBorder(VIObj& object) {
  const int16_t border = GetBorderStyle(object);
  const bool isBevelled = border == kRaisedBorder || border == kSunkenBorder;
  if (isBevelled) DrawPlatinumBorder(object);
  if (!isBevelled) DrawPlatinumFrame(InsetBy(object.bounds, -1), object.variant);
  constexpr LookKind kRinged[] = {kKindField, kKindScrollArea, kKindNone};
  if (!object.focused || !std::ranges::count(kRinged, object.kind)) return;
  constexpr int kCorner = 4, kAccent = 9;
  const StPen pen;
  const RGBColor accent = ShadeOf(kLookForeColour, kAccent, kAccent);
  // A frame is painted inside its rectangle. With bounds starting at 20, the plain case covers 18
  // and 19 with the thick pen, a bevelled border 19 and 20, and a double one 19 alone.
  const Rect ring = InsetBy(object.bounds, isBevelled || border == kDoubleBorder ? -1 : -2);
  RGBForeColor(&accent);
  if (border != kDoubleBorder) PenSize(2, 2);
  FrameRoundRect(&ring, kCorner, kCorner);
}

void VI_Handler_Grey::Draw3DFrame(VIObj& object) {
  const Rect frame = object.bounds;
  if (object.variant != kDoubleBorder) {
    // kNoBorder is drawn as a plain frame here, and the bounds then stay as they are.
    DrawPlatinumFrame(frame, object.variant == kNoBorder ? int16_t{kPlainBorder} : object.variant);
    if (object.variant == kRaisedBorder || object.variant == kSunkenBorder)
      object.bounds = InsetBy(frame, 1);
    return;
  }
  const StPen pen;
  const auto shade = [&](int grey) { return ShadeOf(object.foreColour, grey, grey); };
  const RGBColor middle = shade(3);
  // Four pixels in all: an edge, this band of two and an inner edge, which is why the bounds
  // shrink by 4 at the end.
  const Rect band = InsetBy(frame, 1);
  RGBForeColor(&middle);
  PenSize(2, 2);
  FrameRect(&band);
  PenNormal();
  DrawEdges(frame, shade(1), shade(8));
  DrawEdges(InsetBy(frame, 3), shade(6), shade(2));
  object.bounds = InsetBy(frame, 4);
}

void VI_Handler_Grey::DrawThermometer(VIObj& object) {
  constexpr int kThickness = 14;
  // One entry for each pixel across the inside: 14 less two pixels of border on either side is 10.
  // A change of the thickness needs a change here.
  constexpr int kTube[] = {11, 9, 6, 4, 2, 4, 6, 9, 11, 13};  // shades across it
  const VI_ThermoRulerInfo info(object);
  if (info.scale.options == kDrawNothing) return;
  const StPen pen;
  DrawGraduation(info, false);
  Rect bar = info.track;
  // Marks on the right or below start from that edge of the track, so the bar is moved there to
  // touch them.
  const bool atEnd = info.HasScale() && !info.leading;  // beside the marks
  if (info.vertical) {
    (atEnd ? bar.left : bar.right) =
        static_cast<int16_t>(atEnd ? bar.right - kThickness : bar.left + kThickness);
  } else {
    (atEnd ? bar.top : bar.bottom) =
        static_cast<int16_t>(atEnd ? bar.bottom - kThickness : bar.top + kThickness);
  }
  DrawEdges(bar, PlatinumGrey(6), PlatinumGrey(1));
  const Rect outline = InsetBy(bar, 1), inside = InsetBy(bar, 2);
  SetGrey(object.enabled ? 0 : 11);
  FrameRect(&outline);
  SetGrey(object.enabled ? 5 : 4);
  PaintRect(&inside);

  const int length = info.vertical ? inside.bottom - inside.top : inside.right - inside.left;
  // Rounded down: an inside 96 long at a fraction of 0.5 fills 48, and less than one pixel draws
  // nothing.
  const int filled = static_cast<int>(length * info.Fraction());
  if (filled == 0) return;
  for (int row = 0; row < static_cast<int>(std::size(kTube)); ++row) {
    // Disabled, all rows have one shade, so the tube looks flat.
    const int shade = object.enabled ? kTube[row] : 6;
    const RGBColor colour = ShadeOf(object.backColour, shade, shade);
    if (info.vertical) {
      // Both ends of a line are painted, so `filled` pixels end at `filled` - 1; a vertical bar
      // fills from the bottom up.
      StrokeLines(colour, {{inside.left + row, inside.bottom - 1},
                           {inside.left + row, inside.bottom - filled}});
    } else {
      StrokeLines(colour,
                  {{inside.left, inside.top + row}, {inside.left + filled - 1, inside.top + row}});
    }
  }
}

}  // namespace zv
