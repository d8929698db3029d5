/*
 * Draws buttons, check boxes, borders, lines, group boxes, pop-ups and combo boxes of the classic
 * look with QuickDraw calls into the current port. The methods take an object's rectangle, state
 * and variant, and share small helpers for edges, dimming and the focus frame. Pen and colours
 * belong to the port, so the order of calls matters: a helper can leave a colour or pattern behind
 * that the next line uses or has to replace. Some frame methods also answer through the object, by
 * narrowing `bounds` to what is left inside or by setting `notDrawn`.
 */
#include "forms/look/classic/classic_look.h"

#include <algorithm>

#include "forms/look/bevel_info.h"
#include "forms/look/look_manager.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/script_manager.h"
#include "platform/ui/ui_appearance.h"

namespace zv {
namespace {

constexpr int kCorner = 10;  // of push buttons and rounded rectangles

// The grey pattern stays in the pen, so solid drawing afterwards needs PenNormal first.
void PenGrey() {
  Pattern grey;
  PenPat(GetQDGlobalsGray(&grey));
}

// Half as strong as the object's colour.
void SetForeColorMidway() {
  // Starts from the port's present colours, so it belongs after the full-strength lines and is
  // called once per drawing; a second call would bring the colour still closer to the background.
  const PortColors now = SavePortColors();
  SetForeColorAverage(now.foreground, now.background);
}

bool HasPlainLine(const VIObj& object) {
  return object.variant == kPlainBorder || object.variant == kDottedBorder;
}

}  // namespace

RGBColor InterfaceColour(int32_t entry) { return RGBFromLong(GetInterfaceColorEntry(entry)); }

// Measures with the port's present font, so that has to be the one the title is drawn in. In a
// group 200 wide from 10, the room is 186 from 17; a centred text of 60 starts at 80, and the gap
// in the frame runs from 78 to 142.
GroupTitle::GroupTitle(const VIObj& group) {
  constexpr int kIndent = 7, kSpace = 2;
  FontInfo font;
  GetFontInfo(&font);
  const int height = font.ascent + font.descent + font.leading;
  const Rect& bounds = group.bounds;
  const int left = bounds.left + kIndent, room = group.Width() - 2 * kIndent;
  const int text = TextWidth(group.text.data(), 0, static_cast<int>(group.text.size()));
  // A text longer than the room is cut to it, and a box too narrow for both indents counts as
  // having no room; std::clamp needs an upper limit that isn't below 0.
  const int width = std::clamp(text, 0, std::max(room, 0)), spare = room - width;
  const int start = group.justification == kJustRight    ? left + spare
                    : group.justification == kJustCentre ? left + spare / 2
                                                         : left;
  SetRect(&place, start, bounds.top, start + width, bounds.top + height);
  line = bounds.top + height / 2;
  // Without a title both ends of the gap are the same point, so the frame closes there.
  gapStart = width ? start - kSpace : start;
  gapEnd = width ? start + width + kSpace : start;
}

// The colour stays in the port after the call. DrawGroupFrame draws more lines in it, while
// DrawComboBox has to put the object's own colour back before the text.
void VI_Handler_MacOS::Stroke(Role role, std::initializer_list<LinePoint> points) const {
  SetForeColorFromLook(role, this);
  StrokeLines(points);
}

void VI_Handler_MacOS::EraseIn(Role role, const Rect& rect) const {
  SetBackColorFromLook(role, this);
  EraseRect(&rect);
}

bool VI_Handler_MacOS::GetLookColour(int32_t colour, RGBColor& out) const {
  constexpr RGBColor kColours[] = {kLookInk,       kLookHighlight, GreyOf(0x7FFF),
                                   kLookHighlight, kLookShadow,    kLookHighlight};  // of -1 to -6
  // Only -1 to -6 are known here; -4 reads index 3. For other numbers `out` stays as it was.
  if (colour >= 0 || colour < -6) return false;
  out = kColours[-1 - colour];
  return true;
}

void VI_Handler_MacOS::GetObjectColours(const VIObj& object, RGBColor& fore, RGBColor& back) const {
  GetColour(object.foreColour, fore);
  GetColour(object.backColour, back);
}

Rect VI_Handler_MacOS::GetPopupTextRect(const VIObj& object) const {
  constexpr int16_t kArrow = 16;
  // In bounds from 0 to 100 the text runs from 2 to 82, clear of the edge and the arrow.
  Rect text = InsetBy(object.bounds, 2);
  text.right -= kArrow;
  return text;
}

Rect VI_Handler_MacOS::GetBounds(VIObj& object) {
  constexpr int kRing = 4, kFocus = 1;
  // These margins cover what is drawn outside the object's bounds: the ring of a default button
  // lies 4 out, the focus frame of a check box at most 1. A wider ring in DrawPushButton needs a
  // larger number here too.
  const bool hasRing = object.isDefaultButton || object.style == kStyleBorder;
  return InsetBy(object.bounds, hasRing ? -kRing : -kFocus);
}

bool VI_Handler_MacOS::RedrawsWhileTracking(const VIObj& object) const {
  // The range test relies on the bevel kinds being consecutive numbers. The title is parsed again
  // on each call, and kinds that are just shown answer false.
  return object.kind >= kKindBevelButton && object.kind <= kKindBevelRadioButton &&
         VI_BevelInfoBlock(object.title).IsUsable();
}

int16_t VI_Handler_MacOS::ResolveBorder(const VIObj& object) const {
  const int16_t border = GetBorderStyle(object);
  // The system's border is asked for only if GetBorderStyle answers kSunkenBorder for a
  // kSystemBorder object; otherwise its answer stands.
  return object.variant == kSystemBorder && border == kSunkenBorder ? GetSystemBorder() : border;
}

void VI_Handler_MacOS::EraseBehind(const Rect& button) const { EraseRect(&button); }

void VI_Handler_MacOS::DrawHighlight(VIObj& object) {
  const StPen pen;
  const RGBColor white = kLookHighlight;
  RGBForeColor(&white);
  PaintRect(&object.bounds);
}

void VI_Handler_MacOS::DrawPushButton(VIObj& object) {
  constexpr int kRing = 4, kRingPen = 3, kRingCorner = 14, kTitleMargin = 4;
  const StPen pen;
  const Rect& bounds = object.bounds;
  if (object.isDefaultButton) {
    const Rect ring = InsetBy(bounds, -kRing);
    // A pen of 3 on a rectangle 4 outside leaves one pixel free between ring and button. PenNormal
    // has to follow, or the button's own outline would come out as thick, and grey if disabled.
    PenSize(kRingPen, kRingPen);
    if (!object.enabled) PenGrey();
    FrameRoundRect(&ring, kRingCorner, kRingCorner);
    PenNormal();
  }
  EraseRoundRect(&bounds, kCorner, kCorner);
  if (object.state == kStatePressed) {
    PaintRoundRect(&bounds, kCorner, kCorner);
    // The button has just been filled with the text colour, so the title needs the light one to
    // show up.
    RGBForeColor(&kLookHighlight);
  } else if (object.state == kStateNormal || object.state == kStatePressedOutside) {
    FrameRoundRect(&bounds, kCorner, kCorner);
  }
  Rect title = bounds;
  InsetRect(&title, kTitleMargin, 0);
  DrawTitleInRect(object, title, kJustCentre);
  // Inset by 2, so the outline keeps its full strength and the title is what fades.
  if (!object.enabled) DimOnPaper(InsetBy(bounds, 2));
}

void VI_Handler_MacOS::DrawRadioCheck(VIObj& object) {
  constexpr int kBox = 12, kBoxIndent = 4, kTitleIndent = 20;
  const StPen pen;
  const Rect& bounds = object.bounds;
  EraseBehind(bounds);

  // In a right-to-left system the box stands at the right and the title ends 20 before that edge.
  const bool isMirrored = GetSysDirection() == -1;
  const int width = StringWidth(object.title);
  Rect title = bounds;
  if (isMirrored) title.right = static_cast<int16_t>(bounds.right - kTitleIndent);
  if (!isMirrored) title.left = static_cast<int16_t>(bounds.left + kTitleIndent);
  DrawTitleInRect(object, title, isMirrored ? kJustRight : kJustLeft);
  // Dimming comes before the box is drawn, so the title fades and the box and its mark stay solid.
  if (!object.enabled) DimOnPaper(bounds);

  const int left = isMirrored ? bounds.right - kBoxIndent - kBox : bounds.left + kBoxIndent;
  const int top = bounds.top + (object.Height() - kBox) / 2;
  Rect box;
  SetRect(&box, left, top, left + kBox, top + kBox);
  const bool isCheckBox = object.style == kStyleCheckBox;
  // The third state is a grey square for radio buttons as well as check boxes. PenNormal then
  // makes the outline solid again.
  if (object.hasThreeStates && object.value == 2) {
    PenGrey();
    PaintRect(&box);
    PenNormal();
  } else if (object.value && isCheckBox) {
    // The pen hangs to the right of and below its point, so the last pixel inside the box is at
    // right - 1 and bottom - 1.
    const int right = box.right - 1, bottom = box.bottom - 1;
    StrokeLines({{left, top}, {right, bottom}});
    StrokeLines({{left, bottom}, {right, top}});
  } else if (object.value) {
    const Rect dot = InsetBy(box, 3);
    PaintOval(&dot);
  }
  // A pressed box shows a thicker outline. The size is set after the mark, so the mark itself
  // stays thin.
  if (object.state == kStatePressed) PenSize(2, 2);
  if (isCheckBox) FrameRect(&box);
  if (!isCheckBox) FrameOval(&box);

  // The focus frame hugs the words, not the whole title area, and there is none around an empty
  // title. A title wider than its area is framed at the area's edge.
  if (!object.focused || width == 0) return;
  (isMirrored ? title.left : title.right) =
      static_cast<int16_t>(isMirrored ? std::max<int>(title.left, title.right - width)
                                      : std::min<int>(title.right, title.left + width));
  FrameFocus(InsetBy(title, -1));
}

void VI_Handler_MacOS::DrawBorder(VIObj& object) {
  constexpr int kFocusRing = -3;
  const StPen pen;
  const Rect bounds = object.bounds, frame = InsetBy(bounds, -1);
  const int left = frame.left, top = frame.top, right = frame.right, bottom = frame.bottom;
  switch (ResolveBorder(object)) {
    case kDoubleBorder:
      Draw3DFrame(object);
      // Draw3DFrame can narrow the object's bounds to the space inside its frame; a border must
      // leave the object as large as it was.
      object.bounds = bounds;
      break;
    case kSunkenBorder:
    case kRaisedBorder:
      FrameRect(&frame);
      SetForeColorMidway();
      if (object.variant == kSunkenBorder) {
        StrokeLines({{left - 1, bottom + 1}, {left - 1, top - 1}, {right - 1, top - 1}});
      } else {
        StrokeLines({{left + 1, bottom}, {right, bottom}, {right, top + 1}});
      }
      break;
    case kDottedBorder: PenGrey(); [[fallthrough]];
    case kPlainBorder: FrameRect(&frame); break;
  }
  if (object.kind != kKindScrollArea || !object.focused) return;
  // A dotted border leaves the pen grey, and the sunken and raised ones leave a midway colour, so
  // both are reset before the focus ring.
  PenNormal();
  RGBForeColor(&kLookInk);
  const Rect ring = InsetBy(bounds, kFocusRing);
  FrameRect(&ring);
}

// Draws a frame and narrows `bounds` to what is left for the contents. With kStyleBorder the
// double frame goes outside instead and `bounds` stays. Variants without a frame here set
// `notDrawn` and change nothing else.
void VI_Handler_MacOS::Draw3DFrame(VIObj& object) {
  constexpr int kOutset = 3;
  const StPen pen;
  const int left = object.bounds.left, top = object.bounds.top;
  Rect frame = object.bounds;
  switch (object.variant) {
    case kDoubleBorder:
      // Two lines with a pixel between them take 3, which is how far the frame moves out, or the
      // contents move in.
      if (object.style == kStyleBorder) frame = InsetBy(frame, -kOutset);
      if (object.style != kStyleBorder) object.bounds = InsetBy(frame, kOutset);
      FrameRect(&frame);
      frame = InsetBy(frame, 2);
      FrameRect(&frame);
      return;
    case kSunkenBorder:  // a shadow at the bottom right
      // Makes room for the shadow within the old bounds. From 0 to 100 across, the frame ends at
      // 99, the shadow lies on 99, and the contents keep 1 to 98.
      --frame.right;
      --frame.bottom;
      StrokeLines(kLookInk,
                  {{frame.right, top + 1}, {frame.right, frame.bottom}, {left + 1, frame.bottom}});
      break;
    case kRaisedBorder:
      StrokeLines(kLookInk, {{frame.right - 1, top}, {left, top}, {left, frame.bottom - 2}});
      ++frame.top;
      ++frame.left;
      break;
    default: object.notDrawn = true; return;
  }
  FrameRect(&frame);
  object.bounds = InsetBy(frame, 1);
}

void VI_Handler_MacOS::DrawRoundRectFrame(VIObj& object) {
  // Set either way, so a flag left from an earlier frame doesn't survive a double one.
  object.notDrawn = object.variant != kDoubleBorder;
  if (object.notDrawn) return;
  const StPen pen;
  for (const int inset : {0, 2}) {
    const Rect frame = InsetBy(object.bounds, inset);
    FrameRoundRect(&frame, kCorner, kCorner);
  }
}

void VI_Handler_MacOS::DrawOvalFrame(VIObj& object) {
  if (object.variant != kDoubleBorder) return VI_Handler_Platinum::DrawOvalFrame(object);
  const StPen pen;
  for (const int inset : {0, 2}) {
    const Rect frame = InsetBy(object.bounds, inset);
    FrameOval(&frame);
  }
}

void VI_Handler_MacOS::DrawLine(VIObj& object) {
  if (HasPlainLine(object)) return DrawPenLine(object);
  // Relies on the border numbers from kRaisedBorder to kDoubleBorder being in order; a variant
  // outside them draws nothing.
  if (object.variant < kRaisedBorder || object.variant > kDoubleBorder) return;
  const StPen pen;
  const Rect& box = object.bounds;
  // A pattern other than 0 runs the line from the bottom left to the top right instead of down
  // from the top left.
  const bool rises = object.linePattern != 0;
  const int from = rises ? box.bottom : box.top, to = rises ? box.top : box.bottom;
  const bool isUpright = object.Width() == 0, isLevel = object.Height() == 0;
  const auto draw = [&](int right, int down) {
    StrokeLines({{box.left + right, from + down}, {box.right + right, to + down}});
  };
  if (object.variant == kDoubleBorder) {
    draw(0, 0);
    // The second line lies one pixel to the right of an upright line and one below all others.
    return draw(isUpright, !isUpright);
  }
  // The full-strength line goes beside an upright line or below a level one, and the midway line
  // then takes the object's own place.
  draw(isUpright, isLevel);
  SetForeColorMidway();
  draw(0, 0);
}

void VI_Handler_MacOS::DrawGroupBox(VIObj& object) {
  const StPen pen;
  // Measured once and handed on, so that the text and the gap in the frame agree.
  const GroupTitle title(object);
  DrawTextInRect(object, object.text, title.place, kJustLeft, false);
  DrawGroupFrame(object.bounds, title);
}

void VI_Handler_MacOS::DrawGroupFrame(const Rect& box, const GroupTitle& title) const {
  const int left = box.left, right = box.right, bottom = box.bottom, line = title.line;
  // The dark line starts at one end of the title's gap and goes round to the other. The light one
  // follows it one pixel further right and down, which makes the frame look engraved.
  Stroke(kDarkEdge, {{title.gapStart, line},
                     {left, line},
                     {left, bottom - 2},
                     {right - 2, bottom - 2},
                     {right - 2, line},
                     {title.gapEnd, line}});
  Stroke(kLightEdge, {{title.gapStart, line + 1}, {left + 1, line + 1}, {left + 1, bottom - 3}});
  // These two calls still draw in the light colour that Stroke has set.
  StrokeLines({{left, bottom - 1}, {right - 1, bottom - 1}, {right - 1, line}});
  StrokeLines({{right - 3, line + 1}, {title.gapEnd, line + 1}});
}

void VI_Handler_MacOS::DrawPopup(VIObj& object) {
  constexpr int kArrowPart = 15;
  const StPen pen;
  const Rect& bounds = object.bounds;
  Rect inner = bounds;
  --inner.right;
  --inner.bottom;
  const int top = bounds.top + 1, right = inner.right - 1, bottom = inner.bottom - 1,
            divider = inner.right - kArrowPart;
  const RGBColor ink = InterfaceColour(kInkEntry), face = InterfaceColour(kFaceEntry),
                 light = InterfaceColour(kLightEntry), dark = InterfaceColour(kDarkEntry);
  // Saved before the first RGBForeColor, since the title of an enabled pop-up is drawn in it
  // further down.
  RGBColor own;
  GetForeColor(&own);
  RGBBackColor(&face);
  EraseRect(&bounds);
  RGBForeColor(&ink);
  FrameRect(&bounds);
  RGBForeColor(&light);
  // `inner` shares its top and left with `bounds`, so light covers the ink there and ink remains
  // at the right and bottom. The dark lines then replace the light ones on those two sides.
  FrameRect(&inner);
  StrokeLines(dark, {{right, top}, {right, bottom}, {bounds.left + 1, bottom}});
  StrokeLines(dark, {{divider, top}, {divider, bottom - 1}});
  StrokeLines(light, {{divider + 1, top}, {divider + 1, bottom - 1}});

  Rect arrow = InsetBy(inner, 1), title = arrow;
  // With bounds from 0 to 100 the divider is at 84 and its light line at 85; the title ends at 84
  // and the arrow starts at 86.
  arrow.left = static_cast<int16_t>(divider + 2);
  title.right = static_cast<int16_t>(divider);
  const auto drawTitle = [&](const Rect& place) { DrawTitleInRect(object, place, kJustCentre); };
  if (object.enabled) {
    DrawDownArrow(arrow, ink);
    RGBForeColor(&own);
    drawTitle(title);
  } else {
    DrawDownArrow(arrow, dark);
    DrawEngraved(title, drawTitle);
  }
}

void VI_Handler_MacOS::DrawComboBox(VIObj& object) {
  constexpr int16_t kButton = 16;
  const StPen pen;
  const Rect& bounds = object.bounds;
  const int left = bounds.left, top = bounds.top, right = bounds.right, bottom = bounds.bottom;
  RGBColor own;
  GetForeColor(&own);
  EraseIn(kFaceRole, bounds);
  Stroke(kLightEdge, {{left, bottom - 1}, {right - 1, bottom - 1}, {right - 1, top}});
  Stroke(kDarkEdge, {{left, bottom - 2}, {left, top}, {right - 2, top}});
  Stroke(kOuterEdge, {{left + 1, bottom - 3}, {left + 1, top + 1}, {right - 3, top + 1}});
  Rect button = InsetBy(bounds, 2), text = button;
  button.left = static_cast<int16_t>(button.right - kButton);
  text.right = static_cast<int16_t>(button.left - 1);
  DrawArrowButton(button, kArrowDown, object.enabled);
  // The background colour set here stays for the text that follows. A disabled box gets the face
  // colour instead of that of a field.
  EraseIn(object.enabled ? kFieldRole : kFaceRole, text);
  if (object.focused) FrameFocus(text);
  // The text moves in after the focus frame is drawn, so the two don't touch.
  text.left += 2;
  text.right -= 2;
  RGBForeColor(&own);
  // A source that has drawn the text itself answers true, and the title is then left out.
  if (object.source && object.source->DrawOwnText(text)) return;
  DrawTitleInRect(object, text, object.justification);
}

void VI_Handler_MacOS::DrawBevelPlain(VIObj& object) {
  const StPen pen;
  const bool isPressed = object.value != 0;
  const Rect inner = InsetBy(object.bounds, 1);
  // Moves the pixels that are already there, so the face must be drawn before. The edges come
  // afterwards and aren't shifted with it.
  if (isPressed) ScrollRect(&inner, 1, 1, MakeRegion().get());
  DrawFaceEdges(object.bounds, isPressed);
}

// Grey in kPatBic mode clears every other pixel to the background, which makes what is below look
// faded. PenNormal at the end also resets the pen's size, so callers set theirs afterwards.
void DimOnPaper(const Rect& rect) {
  if (IsDrawingOnPaper()) return;  // nobody can change anything there
  PenMode(kPatBic);
  PenGrey();
  PaintRect(&rect);
  PenNormal();
}

void FrameFocus(const Rect& rect) {
  const StPen pen;
  PenGrey();
  FrameRect(&rect);
}

void DrawFaceEdges(const Rect& rect, bool isPressed) {
  const int left = rect.left, top = rect.top, right = rect.right - 1, bottom = rect.bottom - 1;
  DrawEdges(rect, isPressed ? kLookInk : kLookHighlight, isPressed ? kLookHighlight : kLookInk);
  // The inner shadow runs from the bottom left to the top right, by way of the bottom right corner
  // of a raised face or the top left one of a pressed face. For 0 to 20 it goes from (1, 18) over
  // (18, 18) or (1, 1) to (18, 1).
  const LinePoint corner =
      isPressed ? LinePoint{left + 1, top + 1} : LinePoint{right - 1, bottom - 1};
  StrokeLines(kLookDarkShadow, {{left + 1, bottom - 1}, corner, {right - 1, top + 1}});
}

}  // namespace zv
