/*
 * Draws controls, borders and lines with grey faces and edges that suggest depth: light above and
 * dark below looks raised, the reverse sunken. Each method reads the object's state, such as
 * enabled, pressed, focused or value, and picks colours and offsets from it, while small helpers
 * draw the sunken edges and the check and radio marks. Push buttons and popups are painted as
 * ground, edges and title, in that order, since later strokes cover earlier ones. Borders and
 * lines that have no special form here are handed on to VI_Handler_MacOS.
 */
#include "forms/look/classic/win2000_look.h"

#include <algorithm>

#include "forms/look/indicator.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/controls/look/look_roles.h"

namespace zv {
namespace {

constexpr RGBColor kSoftLight = GreyOf(0xDFFF);  // between face and highlight

// Objects with a content of their own have a white ground.
bool IsField(const VIObj& object) {
  constexpr LookKind kFields[] = {kKindNone,  kKindField,      kKindText,
                                  kKindArray, kKindScrollArea, kKindComboBox};
  // The kind counts only together with kStyleBorder. GetObjectColours and DrawBorder both ask
  // here, so that white ground and deep edges go together.
  return object.style == kStyleBorder && std::ranges::count(kFields, object.kind) > 0;
}

// Two pixels deep.
void DrawSunkenEdges(const Rect& rect) {
  DrawEdges(rect, kLookDarkShadow, kLookHighlight);
  DrawEdges(InsetBy(rect, 1), kLookInk, kSoftLight);
}

void DrawCheckMark(const VIObj& object, const Rect& box) {
  const Rect inside = InsetBy(box, 2);
  // The ground turns grey while the mouse holds the box down, as it does for a disabled one.
  const bool isWhite = object.enabled && object.state != kStatePressed;
  RGBForeColor(isWhite ? &kLookHighlight : &kLookFace);
  PaintRect(&inside);
  DrawSunkenEdges(box);
  if (object.value == 0) return;
  // With three states, a value of 2 or more is the mixed one and shows as a grey mark.
  const bool isDim = !object.enabled || (object.hasThreeStates && object.value >= 2);
  RGBForeColor(isDim ? &kLookShadow : &kLookInk);
  // Three copies of one bent line, each a pixel lower, make the mark three pixels thick. It covers
  // columns 3 to 9 and rows 3 to 9 of the box, inside its edges.
  const int left = box.left + 3, top = box.top + 5;
  for (const int down : {0, 1, 2})
    StrokeLines({{left, top + down}, {left + 2, top + 2 + down}, {left + 6, top - 2 + down}});
}

void DrawRadioMark(const VIObj& object, const Rect& box) {
  constexpr int kHalfTurn = 180;
  const bool isWhite = object.enabled && object.state != kStatePressed;
  RGBForeColor(isWhite ? &kLookHighlight : &kLookFace);
  PaintOval(&box);
  for (const auto& [inset, upper, lower] :
       {std::tuple{0, kLookDarkShadow, kLookHighlight}, {1, kLookInk, kSoftLight}}) {
    // QuickDraw counts angles clockwise from the top: from -135 the half turn covers the upper
    // left, from 45 the lower right. The second ring lies one pixel further in.
    const Rect ring = InsetBy(box, inset);
    RGBForeColor(&upper);
    FrameArc(&ring, -135, kHalfTurn);
    RGBForeColor(&lower);
    FrameArc(&ring, 45, kHalfTurn);
  }
  if (object.value == 0) return;
  // Leaves a dot of 4 pixels in the box of 12 that DrawRadioCheck passes.
  const Rect dot = InsetBy(box, 4);
  RGBForeColor(object.enabled ? &kLookInk : &kLookShadow);
  PaintOval(&dot);
}

}  // namespace

bool VI_Handler_2000::GetLookColour(int32_t colour, RGBColor& out) const {
  constexpr RGBColor kColours[] = {kLookInk,       kLookFace,   kLookDarkShadow,
                                   kLookHighlight, kLookShadow, kLookHighlight};  // of -1 to -6
  // Numbers outside -1 to -6 are refused and leave out untouched. The check also guards the index:
  // -1 becomes 0 and -6 becomes 5.
  if (colour >= 0 || colour < -6) return false;
  out = kColours[-1 - colour];
  return true;
}

void VI_Handler_2000::GetObjectColours(const VIObj& object, RGBColor& fore, RGBColor& back) const {
  VI_Handler_MacOS::GetObjectColours(object, fore, back);
  // Only the look's own back colour is replaced; one chosen for the object stays.
  if (object.backColour == kLookBackColour && IsField(object)) back = kLookHighlight;
}

void VI_Handler_2000::DrawHighlight(VIObj& object) {
  const StPen pen;
  RGBForeColor(&kLookFace);
  PaintRect(&object.bounds);
}

void VI_Handler_2000::DrawPushButton(VIObj& object) {
  const RGBColor ink = InterfaceColour(kInkEntry), dark = InterfaceColour(kDarkEntry),
                 light = InterfaceColour(kLightEntry), face = InterfaceColour(kFaceEntry);
  const StPen pen;
  const bool isPressed = object.state == kStatePressed;
  Rect frame = object.bounds;
  RGBColor text;
  // Kept before the fore colour changes, since an enabled title is drawn in it at the end.
  GetForeColor(&text);
  RGBBackColor(&face);
  EraseRect(&frame);
  RGBForeColor(&ink);
  // A button that is default, pressed, or pressed with the mouse outside gets an ink frame, and
  // all that follows moves in by a pixel to make room.
  if (object.isDefaultButton || isPressed || object.state == kStatePressedOutside) {
    FrameRect(&frame);
    frame = InsetBy(frame, 1);
  }
  if (object.focused) FrameFocus(InsetBy(frame, 3));
  // Pressed, it has a flat dark frame; otherwise light and ink edges, with a second dark line
  // inside the right and bottom ones.
  if (isPressed) {
    RGBForeColor(&dark);
    FrameRect(&frame);
  } else {
    DrawEdges(frame, light, ink);
    const int left = frame.left + 1, right = frame.right - 2, bottom = frame.bottom - 2;
    StrokeLines(dark, {{right, frame.top + 1}, {right, bottom}, {left, bottom}});
  }
  // Taken from the bounds, not from the frame, so the title does not jump when the ink frame
  // appears. Only pressing moves it, by one pixel right and down.
  Rect title = InsetBy(object.bounds, 2);
  const auto drawTitle = [&](const Rect& place) { DrawTitleInRect(object, place, kJustCentre); };
  if (!object.enabled) return DrawEngraved(title, drawTitle);
  if (isPressed) OffsetRect(&title, 1, 1);
  RGBForeColor(&text);
  drawTitle(title);
}

void VI_Handler_2000::DrawRadioCheck(VIObj& object) {
  constexpr int kBox = 12, kTitleIndent = 16;
  const Rect& bounds = object.bounds;
  Rect box, title = bounds;
  // Centres the box: a height of 20 leaves 4 pixels above it. In an object lower than 12 it sticks
  // out.
  const int top = bounds.top + (object.Height() - kBox) / 2;
  SetRect(&box, bounds.left, top, bounds.left + kBox, top + kBox);
  title.left += kTitleIndent;
  const int room = title.right - title.left, width = StringWidth(object.title);
  const auto drawTitle = [&](const Rect& place) { DrawTitleInRect(object, place, kJustLeft); };
  const StPen pen;
  // The title precedes the marks, because it uses the port's fore colour and they change it.
  if (object.enabled) drawTitle(title);
  if (!object.enabled) DrawEngraved(title, drawTitle);
  if (object.focused && width != 0) {
    // The dotted frame fits the text, not the whole object, but never exceeds the room: a width of
    // 40 in a room of 84 frames 41 pixels, and one more on each side. An empty title gets none.
    title.right = static_cast<int16_t>(title.left + std::min(width, room) + 1);
    FrameFocus(InsetBy(title, -1));
  }
  if (object.style == kStyleCheckBox) DrawCheckMark(object, box);
  if (object.style != kStyleCheckBox) DrawRadioMark(object, box);
}

void VI_Handler_2000::DrawBorder(VIObj& object) {
  const int16_t border = ResolveBorder(object);
  if (border != kRaisedBorder && border != kSunkenBorder)
    return VI_Handler_MacOS::DrawBorder(object);
  const StPen pen;
  const bool isField = IsField(object);
  // The border lies outside the bounds. Edges of a field fill both pixels; other objects get one
  // line, with a free pixel between it and them.
  const Rect around = InsetBy(object.bounds, -2);
  if (isField && border == kSunkenBorder) DrawSunkenEdges(around);
  if (isField && border == kRaisedBorder) DrawFaceEdges(around, false);
  if (!isField && border == kSunkenBorder) DrawEdges(around, kLookDarkShadow, kLookHighlight);
  if (!isField && border == kRaisedBorder) DrawEdges(around, kLookHighlight, kLookDarkShadow);
  if (object.kind != kKindScrollArea || !object.focused) return;
  RGBForeColor(&kLookInk);
  // Three pixels outside the bounds, so a focused scroll area needs that much room around it.
  const Rect ring = InsetBy(around, -1);
  FrameRect(&ring);
}

// Changes the object as well as drawing it: except for a double border with kStyleBorder, the
// bounds shrink to what the frame leaves, so a second call would draw further in.
void VI_Handler_2000::Draw3DFrame(VIObj& object) {
  constexpr int kWide = 3;
  const StPen pen;
  Rect frame = object.bounds;
  if (object.variant == kDoubleBorder) {
    // With kStyleBorder the frame grows outwards and its inner ring falls on the edge of the
    // bounds. Otherwise it takes 4 pixels from them: one for each ring and two for the band
    // between.
    if (object.style == kStyleBorder) frame = InsetBy(frame, -kWide);
    if (object.style != kStyleBorder) object.bounds = InsetBy(frame, kWide + 1);
    const Rect middle = InsetBy(frame, 1);
    RGBForeColor(&kLookFace);
    PenSize(2, 2);
    FrameRect(&middle);
    // Without this the rings would be drawn with the pen of two pixels.
    PenNormal();
    DrawEdges(frame, kLookHighlight, kLookDarkShadow);
    DrawEdges(InsetBy(frame, kWide), kLookDarkShadow, kLookHighlight);
    return;
  }
  // Any other variant is reported through notDrawn and leaves the bounds alone.
  object.notDrawn = object.variant != kRaisedBorder && object.variant != kSunkenBorder;
  if (object.notDrawn) return;
  const bool isRaised = object.variant == kRaisedBorder;
  const RGBColor second = isRaised ? kLookDarkShadow : kLookHighlight;
  DrawEdges(frame, isRaised ? kLookHighlight : kLookDarkShadow, second);
  object.bounds = InsetBy(frame, 1);
  RGBForeColor(&second);
  FrameRect(&object.bounds);
}

void VI_Handler_2000::DrawLine(VIObj& object) {
  const bool isUpright = object.Width() == 0, isLevel = object.Height() == 0;
  // Black on white counts as the look's own colours too, so such a line may be etched; with other
  // chosen colours it is drawn plainly.
  const bool hasLookColours = object.foreColour == kLookForeColour ||
                              object.backColour == kLookBackColour ||
                              (object.foreColour == 0 && object.backColour == 0xFFFFFF);
  const bool isEtched = object.variant == kRaisedBorder || object.variant == kSunkenBorder;
  if ((!isUpright && !isLevel) || (isEtched && !hasLookColours) || object.variant < kRaisedBorder)
    return VI_Handler_MacOS::DrawLine(object);
  const StPen pen;
  const Rect& box = object.bounds;
  const auto draw = [&](int row, const RGBColor& colour) {
    // Further rows go to the right of an upright line and below a level one. A line with neither
    // width nor height counts as upright.
    const int right = isUpright ? row : 0, down = isUpright ? 0 : row;
    StrokeLines(colour,
                {{box.left + right, box.top + down}, {box.right + right, box.bottom + down}});
  };
  if (isEtched) {
    const bool isRaised = object.variant == kRaisedBorder;
    draw(0, isRaised ? kLookHighlight : kLookDarkShadow);
    draw(1, isRaised ? kLookDarkShadow : kLookHighlight);
  } else if (object.variant == kDoubleBorder) {
    draw(0, kLookHighlight);
    draw(1, InterfaceColour(kFaceEntry));
    draw(2, InterfaceColour(kDarkEntry));
  }
}

void VI_Handler_2000::DrawPopup(VIObj& object) {
  constexpr int kArrowPart = 15;
  const StPen pen;
  const Rect& bounds = object.bounds;
  const int left = bounds.left, top = bounds.top, right = bounds.right, bottom = bounds.bottom,
            divider = right - kArrowPart;
  RGBColor text;
  GetForeColor(&text);
  EraseIn(kFaceRole, bounds);
  Stroke(kLightEdge, {{left, bottom - 2}, {left, top}, {right - 2, top}});
  // Names no colour and so takes the one from the Stroke before it; the same holds for the dark
  // divider below. Keep each pair together.
  StrokeLines({{divider + 1, top + 1}, {divider + 1, bottom - 2}});
  Stroke(kOuterEdge, {{left, bottom - 1}, {right - 1, bottom - 1}, {right - 1, top}});
  Stroke(kDarkEdge, {{left + 1, bottom - 2}, {right - 2, bottom - 2}, {right - 2, top + 1}});
  StrokeLines({{divider, top + 1}, {divider, bottom - 2}});

  Rect title = InsetBy(bounds, 2), arrow = title;
  arrow.left = static_cast<int16_t>(divider + 2);
  title.left += 2;
  title.right = static_cast<int16_t>(divider - 1);
  const auto drawTitle = [&](const Rect& place) { DrawTitleInRect(object, place, kJustOfSystem); };
  DrawDownArrow(arrow, object.enabled ? kLookInk : kLookShadow);
  if (!object.enabled) return DrawEngraved(title, drawTitle);
  RGBForeColor(&text);
  drawTitle(title);
}

void VI_Handler_2000::DrawThermometer(VIObj& object) {
  const VI_ThermoRulerInfo info(object);
  if (info.scale.options == kDrawNothing) return;
  const StPen pen;
  DrawGraduation(info, false);
  RGBBackColor(&kLookFace);
  EraseRect(&info.track);
  DrawSunkenEdges(info.track);
  // Only colours from 0 up go through LongToRGB; below 0 the look supplies the fill.
  if (object.backColour < 0) {
    SetForeColorFromLook(kPushedFaceRole, this);
  } else {
    const RGBColor fill = LongToRGB(object.backColour);
    RGBForeColor(&fill);
  }
  DrawBlocks(InsetBy(info.track, 1), info.vertical, info.Fraction());
  if (!object.enabled) EraseWithFormBackground(object.bounds);
}

}  // namespace zv
