/*
 * Sets the colours of objects and draws their borders, frames, lines and group boxes with the
 * brushes and frames of the Appearance Manager. Whether an object looks active is decided in
 * IsDrawnActive, and the draw state, the window brush and the edge colours all build on that
 * answer. SetColours prepares the port from these, and DrawBorder then picks one kind of frame and
 * puts the focus ring on top. Where the theme has no fitting frame, the Platinum look's frames or
 * plain lines stand in. Draw3DFrame also changes the object's bounds, so whatever is drawn after
 * it has to use the new ones.
 */
#include "forms/look/theme/theme_look.h"

#include <algorithm>

#include "forms/look/edges.h"
#include "forms/look/theme/theme_text_line.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int16_t kFieldBrush = 26, kListBrush = 10;
constexpr int16_t kDialogBrush = 1;
// The theme is asked as for a colour screen of this depth, whatever the port's own depth is.
constexpr int16_t kDepth = 32;

// Searched from the top by GetWindowBrush. A class that is not listed gets the dialog brush.
struct WindowBrush {
  uint32_t windowClass;
  // Equal where the background does not change with the window, as for class 4, which has 49 for
  // both.
  int16_t active, inactive;
};
constexpr WindowBrush kWindowBrushes[] = {
    {1, 3, 4},    {2, 3, 4},    {3, 1, 2},    {4, 49, 49},  {5, 7, 8},    {8, 7, 8},
    {10, 48, 48}, {11, 53, 53}, {15, 53, 53}, {12, 52, 52}, {20, 51, 51},
};

// Of a raised edge; the light one stands at the top left.
struct EdgePens {
  RGBColor light, dark;
};
// Turns a theme brush into a plain colour, so that frames and lines can be drawn with ordinary
// pens.
RGBColor ColourOfBrush(int16_t brush) {
  RGBColor colour;
  GetThemeBrushAsColor(brush, kDepth, true, &colour);
  return colour;
}
EdgePens PensOf(VIObj& object) {
  const bool isActive = IsDrawnActive(object);
  constexpr int16_t kLight = 44, kDark = 45, kInactiveLight = 46, kInactiveDark = 47;
  return {ColourOfBrush(isActive ? kLight : kInactiveLight),
          ColourOfBrush(isActive ? kDark : kInactiveDark)};
}
RGBColor DialogColour(VIObj& object) {
  // The inactive brush comes right after the active one, so 1 becomes 2.
  return ColourOfBrush(IsDrawnActive(object) ? kDialogBrush : kDialogBrush + 1);
}

int16_t TextColourOf(LookStyle style, bool isActive) {
  // The special styles must be tested before the general range up to the splitter, or that range
  // could take them. Both ranges rely on the order of the styles.
  const int16_t active = style >= kStylePushButton && style <= kStyleBooleanField ? 12
                         : style == kStylePopup                                   ? 18
                         : style == kStyleBevelButton                             ? 15
                         : style == kStyleButtonGrid                              ? 45
                         : style <= kStyleSplitter                                ? 1
                                                                                  : 0;
  // The inactive colour follows the active one: a push button has 12 and 13. Zero stands for
  // styles without a colour of their own and stays zero in both cases.
  return static_cast<int16_t>(isActive || active == 0 ? active : active + 1);
}

// Only borders are told apart by kind. Other objects up to the splitter show the background of
// their window, and styles after it get 0. A text with a script also takes the window's
// background, one without has that of a field.
int16_t BackgroundBrushOf(VIObj& object) {
  if (object.style > kStyleSplitter) return 0;
  if (object.style != kStyleBorder) return GetWindowBrush(object);
  switch (object.kind) {
    case kKindText: return object.GetScript() != 0 ? GetWindowBrush(object) : kFieldBrush;
    case kKindField:
    case kKindArray:
    case kKindComboBox:
    case kKindNone: return kFieldBrush;
    case kKindScrollArea: return kListBrush;
    default: return GetWindowBrush(object);
  }
}

constexpr LookKind kTrackedKinds[] = {
    kKindPushButton, kKindRadioButton,  kKindCheckBox,      kKindThermometer,
    kKindRuler,      kKindBevelButton,  kKindBevelCheckBox, kKindBevelRadioButton,
    kKindPopupMenu,  kKindDropDownList, kKindDefaultButton};

void DrawFocusRing(VIObj& object) {
  // A pressed, disabled or inactive object has another state, so it gets no ring even if it has
  // the focus.
  if (!object.focused || GetThemeDrawState(object) != kThemeStateActive) return;
  Rect ring = object.bounds;
  if (object.kind == kKindComboBox) {  // around its arrow too
    // The arrow lies outside the bounds here, so only the ring is made wider: by 14 for a box up
    // to 15 high, otherwise by 17.
    constexpr int16_t kLowBox = 15, kArrow = 17, kSmallArrow = 14;
    ring.right += object.Height() <= kLowBox ? kSmallArrow : kArrow;
  } else {
    // Outside these kinds, or without a border, there is no ring. A combo box has already passed
    // by and gets its ring in any case.
    constexpr LookKind kRinged[] = {kKindField, kKindNone, kKindButtonGrid, kKindScrollArea};
    if (object.variant == kNoBorder || !std::ranges::count(kRinged, object.kind)) return;
  }
  DrawThemeFocusRect(&ring, true);
}

// Lines side by side, from the top or the left. The first ends a pixel early and the last starts
// one late, so that together they look lit from there.
void DrawRidge(const Rect& line, std::initializer_list<RGBColor> colours) {
  // A line without width is vertical, and the other case is drawn as horizontal. With three
  // colours from 0 to 10 the first goes from 0 to 9, the second from 0 to 10 and the third from 1
  // to 10.
  const bool isVertical = line.left == line.right;
  const int last = static_cast<int>(colours.size()) - 1;
  int row = 0;
  for (const RGBColor& colour : colours) {
    const int early = row == 0, late = row == last;
    if (isVertical) {
      StrokeLines(colour,
                  {{line.left + row, line.top + late}, {line.left + row, line.bottom - early}});
    } else {
      StrokeLines(colour,
                  {{line.left + late, line.top + row}, {line.right - early, line.top + row}});
    }
    ++row;
  }
}

// Where a text starts and how far it may reach.
constexpr int kGroupTitleIndent = 12;

// Any value other than these three puts the title at the left.
int16_t GroupJustification(int16_t just) {
  if (just == kJustRight) return kJustifyRight;
  if (just == kJustCentre) return kJustifyCenter;
  return just == kJustOfSystem ? int16_t{kJustifyDefault} : int16_t{kJustifyLeft};
}

}  // namespace

// An object with forceActive looks active even if its port is not.
bool IsDrawnActive(VIObj& object) { return object.forceActive || object.Port().IsActive(); }

// The order gives the rank: disabled goes before inactive, and inactive before pressed. A button
// that is held down in an inactive window therefore looks inactive.
uint32_t GetThemeDrawState(VIObj& object) {
  const bool isActive = IsDrawnActive(object);
  if (!object.enabled) return isActive ? kThemeStateUnavailable : kThemeStateUnavailableInactive;
  if (!isActive) return kThemeStateInactive;
  return object.state == kStatePressed ? kThemeStatePressed : kThemeStateActive;
}

int16_t GetWindowBrush(VIObj& object) {
  // Stays 0 if the port has no window. No row of the table has class 0, so the dialog brush is
  // taken, 1 or 2.
  uint32_t windowClass = 0;
  const WindowRef window = object.Port().GetWindow();
  if (window) GetWindowClass(window, &windowClass);
  const bool isActive = IsDrawnActive(object);
  for (const WindowBrush& brush : kWindowBrushes) {
    if (brush.windowClass == windowClass) return isActive ? brush.active : brush.inactive;
  }
  return static_cast<int16_t>(isActive ? kDialogBrush : kDialogBrush + 1);
}

void VI_Handler_MacTheme::SetColours(VIObj& object) {
  RGBColor colour;
  // There are three sources for the text colour: the theme's colour for the style, the colour of
  // the window's background, or the object's own choice.
  if (object.foreColour == kLookForeColour) {
    SetThemeTextColor(TextColourOf(object.style, IsDrawnActive(object)), kDepth, true);
  } else if (object.foreColour == kLookBackColour) {
    colour = ColourOfBrush(GetWindowBrush(object));
    RGBForeColor(&colour);
  } else {
    // GetColour starts from the colour that the port has now, so it is read into the variable
    // first.
    GetForeColor(&colour);
    GetColour(object.foreColour, colour);
    RGBForeColor(&colour);
  }
  if (object.backColour == kLookBackColour) {
    // Set as a theme brush, so later erasing shows the theme's background. Only a chosen back
    // colour goes through RGB.
    SetThemeBackground(BackgroundBrushOf(object), kDepth, true);
  } else {
    GetBackColor(&colour);
    GetColour(object.backColour, colour);
    RGBBackColor(&colour);
  }
}

bool VI_Handler_MacTheme::RedrawsWhileTracking(const VIObj& object) const {
  // Either the style or the kind is enough.
  return object.style == kStyleBooleanField || object.style == kStyleScrollBar ||
         std::ranges::count(kTrackedKinds, object.kind) > 0;
}

void VI_Handler_MacTheme::DrawHighlight(VIObj& object) {
  SetThemeBackground(GetWindowBrush(object), kDepth, true);
  // EraseRect paints with the background that was set just before, so the order of the two
  // matters.
  EraseRect(&object.bounds);
}

void VI_Handler_MacTheme::DrawBorder(VIObj& object) {
  const Rect& bounds = object.bounds;
  const int16_t border = GetBorderStyle(object);
  // The theme's list frame has its own colours, so it is used only if the object has not chosen
  // one. With a chosen colour the last case draws the frame.
  const bool hasPlainListFrame = border == kPlainBorder && object.kind == kKindScrollArea &&
                                 object.foreColour == kLookForeColour;
  if (border == kRaisedBorder) {
    DrawPlatinumBorder(object);
  } else if (border == kSunkenBorder) {
    DrawSunkenBorder(object);
  } else if (hasPlainListFrame) {
    DrawThemeListBoxFrame(&bounds, kThemeStateActive);
  } else {
    // Insetting by -1 makes the rectangle larger, so the frame lies just outside the bounds.
    DrawPlatinumFrame(InsetBy(bounds, -1), object.variant);
  }
  // Comes last, so that no border can paint over the ring.
  DrawFocusRing(object);
}

void VI_Handler_MacTheme::DrawSunkenBorder(VIObj& object) {
  switch (object.kind) {
    case kKindNone:
    case kKindField:
    case kKindText:
    case kKindComboBox: return DrawEditTextFrame(object);
    case kKindArray:
    case kKindBevelButton:
    case kKindButtonGrid:
    case kKindScrollArea: DrawThemeListBoxFrame(&object.bounds, GetThemeDrawState(object)); return;
    default: {
      // Two pixels out on each side and one more at the bottom and right: bounds from 10 to 50
      // give a frame from 8 to 53.
      Rect frame = InsetBy(object.bounds, -2);
      ++frame.bottom;
      ++frame.right;
      DrawPlatinumFrame(frame, object.variant);
    }
  }
}

// The theme's frame stands right around the rectangle that it is given.
void VI_Handler_MacTheme::DrawEditTextFrame(VIObj& object) {
  // On paper the theme's frame gives way to a frame of the Platinum look.
  if (object.Port().IsPrinting()) {
    DrawPlatinumFrame(InsetBy(object.bounds, -1), object.variant);
  } else {
    DrawThemeEditTextFrame(&object.bounds, GetThemeDrawState(object));
  }
}

// Draws the frame and then moves the object's bounds inside it. A second call would therefore draw
// a smaller frame. The port's colours come back at the end.
void VI_Handler_MacTheme::Draw3DFrame(VIObj& object) {
  const EdgePens pens = PensOf(object);
  const StPortColors colours;
  constexpr int16_t kHighlightBrush = -2;
  const RGBColor light = ColourOfBrush(kHighlightBrush);
  int thickness = 0;
  switch (object.variant) {
    case kRaisedBorder:
      // Raised has light at the top left and dark at the bottom right. Sunken is the same with the
      // two colours exchanged.
      DrawEdges(object.bounds, light, pens.dark);
      thickness = 1;
      break;
    case kSunkenBorder:
      DrawEdges(object.bounds, pens.dark, light);
      thickness = 1;
      break;
    case kDoubleBorder: {
      const RGBColor between = DialogColour(object);
      // The rings lie outside the bounds: for a left edge at 10 the dark one is at 10, the one in
      // the dialog's colour at 8 and the light one at 7.
      const Rect middle = InsetBy(object.bounds, -2), outer = InsetBy(object.bounds, -3);
      RGBForeColor(&pens.dark);
      FrameRect(&object.bounds);
      RGBForeColor(&between);
      FrameRect(&middle);
      RGBForeColor(&pens.light);
      FrameRect(&outer);
      thickness = 4;
      break;
    }
    // Drawn in the port's present colours. The thickness stays 0, so the bounds do not move.
    default: FrameRect(&object.bounds);
  }
  object.bounds = InsetBy(object.bounds, thickness);
}

void VI_Handler_MacTheme::DrawLine(VIObj& object) {
  if (object.variant == kPlainBorder || object.variant == kDottedBorder) return DrawPenLine(object);
  // Relies on the order of the border styles: only raised, sunken and double go on from here.
  if (object.variant < kRaisedBorder || object.variant > kDoubleBorder) return;
  const Rect& box = object.bounds;
  const auto [light, dark] = PensOf(object);
  const StPortColors colours;
  // Without width or height the line is straight and drawn as a ridge. Everything below is for
  // slanted lines.
  if (object.Width() == 0 || object.Height() == 0) {
    if (object.variant == kRaisedBorder) DrawRidge(box, {light, dark});
    if (object.variant == kSunkenBorder) DrawRidge(box, {dark, light});
    if (object.variant == kDoubleBorder) DrawRidge(box, {light, DialogColour(object), dark});
    return;
  }
  // With a line pattern the line goes from the bottom left to the top right, otherwise from the
  // top left to the bottom right.
  const bool rises = object.linePattern != 0;
  const int from = rises ? box.bottom : box.top, to = rises ? box.top : box.bottom;
  // Raised and sunken make no difference on a slanted line, which is one stroke in the port's
  // colour.
  if (object.variant != kDoubleBorder) return StrokeLines({{box.left, from}, {box.right, to}});
  StrokeLines(dark, {{box.left + 2, from + 1}, {box.right, to}});
  // The light line is the diagonal moved 4 pixels to the right, and the dark one starts 2 pixels
  // in and one lower.
  StrokeLines(light, {{box.left + 4, from}, {box.right + 4, to}});
}

// The title stands above the frame.
void VI_Handler_MacTheme::DrawGroupBox(VIObj& object) {
  Rect frame = object.bounds;
  // No text at all means no title, and the frame fills the bounds. An empty text is something
  // else: it keeps the room of a title, measured with "A", but nothing is drawn there.
  if (object.text.data() != nullptr) {
    const bool isEmpty = object.text.empty();  // as high as any other
    ThemeTextLine title(object.CopyCFString(isEmpty ? "A" : object.text));
    Rect place = object.bounds;
    InsetRect(&place, kGroupTitleIndent, 0);
    place.bottom = static_cast<int16_t>(place.top + title.Height());
    title.FitInto(place.right - place.left, title.Height());
    if (!isEmpty) title.Draw(place, GroupJustification(object.justification));
    // Starts a pixel below the title. At a top of 10 and a title 16 high the title ends at 26 and
    // the frame starts at 27.
    frame.top = static_cast<int16_t>(place.bottom + 1);
  }
  DrawThemePrimaryGroup(&frame, kThemeStateActive);
}

}  // namespace zv
