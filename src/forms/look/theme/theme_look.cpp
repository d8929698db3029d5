#include "forms/look/theme/theme_look.h"

#include <algorithm>

#include "forms/look/edges.h"
#include "forms/look/theme/theme_text_line.h"
#include "platform/draw_bits.h"
#include "platform/draw_port.h"
#include "platform/draw_shapes.h"
#include "platform/quickdraw_text.h"
#include "platform/ui_windows.h"
#include "toolbox/core/colours.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr int16_t kFieldBrush = 26, kListBrush = 10;
constexpr int16_t kDialogBrush = 1;
constexpr int16_t kDepth = 32;

struct WindowBrush {
  uint32_t windowClass;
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
  return ColourOfBrush(IsDrawnActive(object) ? kDialogBrush : kDialogBrush + 1);
}

int16_t TextColourOf(LookStyle style, bool isActive) {
  const int16_t active = style >= kStylePushButton && style <= kStyleBooleanField ? 12
                         : style == kStylePopup                                   ? 18
                         : style == kStyleBevelButton                             ? 15
                         : style == kStyleButtonGrid                              ? 45
                         : style <= kStyleSplitter                                ? 1
                                                                                  : 0;
  return static_cast<int16_t>(isActive || active == 0 ? active : active + 1);
}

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

// Where a text starts and how far it may reach.
constexpr int kGroupTitleIndent = 12;

int16_t GroupJustification(int16_t just) {
  if (just == kJustRight) return kJustifyRight;
  if (just == kJustCentre) return kJustifyCenter;
  return just == kJustOfSystem ? int16_t{kJustifyDefault} : int16_t{kJustifyLeft};
}

}  // namespace

bool IsDrawnActive(VIObj& object) { return object.forceActive || object.Port().IsActive(); }

uint32_t GetThemeDrawState(VIObj& object) {
  const bool isActive = IsDrawnActive(object);
  if (!object.enabled) return isActive ? kThemeStateUnavailable : kThemeStateUnavailableInactive;
  if (!isActive) return kThemeStateInactive;
  return object.state == kStatePressed ? kThemeStatePressed : kThemeStateActive;
}

int16_t GetWindowBrush(VIObj& object) {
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
  if (object.foreColour == kLookForeColour) {
    SetThemeTextColor(TextColourOf(object.style, IsDrawnActive(object)), kDepth, true);
  } else if (object.foreColour == kLookBackColour) {
    colour = ColourOfBrush(GetWindowBrush(object));
    RGBForeColor(&colour);
  } else {
    GetForeColor(&colour);
    GetColour(object.foreColour, colour);
    RGBForeColor(&colour);
  }
  if (object.backColour == kLookBackColour) {
    SetThemeBackground(BackgroundBrushOf(object), kDepth, true);
  } else {
    GetBackColor(&colour);
    GetColour(object.backColour, colour);
    RGBBackColor(&colour);
  }
}

bool VI_Handler_MacTheme::RedrawsWhileTracking(const VIObj& object) const {
  return object.style == kStyleBooleanField || object.style == kStyleScrollBar ||
         std::ranges::count(kTrackedKinds, object.kind) > 0;
}

void VI_Handler_MacTheme::DrawHighlight(VIObj& object) {
  SetThemeBackground(GetWindowBrush(object), kDepth, true);
  EraseRect(&object.bounds);
}

void VI_Handler_MacTheme::DrawBorder(VIObj& object) {
  const Rect& bounds = object.bounds;
  const int16_t border = GetBorderStyle(object);
  const uint32_t state = GetThemeDrawState(object);
  const LookKind kind = object.kind;
  const bool isField = kind == kKindField || kind == kKindComboBox || kind == kKindNone;
  const bool isList = kind == kKindArray || kind == kKindBevelButton || kind == kKindButtonGrid ||
                      kind == kKindScrollArea;
  const Rect around = InsetBy(bounds, -1);
  if (border == kRaisedBorder) {
    DrawPlatinumBorder(object);
  } else if (border == kSunkenBorder && (isField || kind == kKindText)) {
    if (object.Port().IsPrinting()) {
      DrawPlatinumFrame(around, object.variant);
    } else {
      DrawThemeEditTextFrame(&bounds, state);
    }
  } else if (border == kSunkenBorder && isList) {
    DrawThemeListBoxFrame(&bounds, state);
  } else if (border == kSunkenBorder) {
    Rect frame = InsetBy(bounds, -2);
    ++frame.bottom;
    ++frame.right;
    DrawPlatinumFrame(frame, object.variant);
  } else if (border == kPlainBorder && kind == kKindScrollArea &&
             object.foreColour == kLookForeColour) {
    DrawThemeListBoxFrame(&bounds, kThemeStateActive);
  } else if (border != kNoBorder) {
    DrawPlatinumFrame(around, object.variant);
  }

  if (!object.focused || state != kThemeStateActive) return;
  constexpr int16_t kArrowPart = 17;  // combo boxes frame it too
  Rect ring = bounds;
  if (kind == kKindComboBox) ring.right += kArrowPart;
  const bool hasRing =
      kind == kKindField || kind == kKindNone || kind == kKindButtonGrid || kind == kKindScrollArea;
  if (kind == kKindComboBox || (hasRing && object.variant != kNoBorder)) {
    DrawThemeFocusRect(&ring, true);
  }
}

void VI_Handler_MacTheme::Draw3DFrame(VIObj& object) {
  const EdgePens pens = PensOf(object);
  const StPortColors colours;
  constexpr int16_t kHighlightBrush = -2;
  const RGBColor light = ColourOfBrush(kHighlightBrush);
  int thickness = 0;
  switch (object.variant) {
    case kRaisedBorder:
      DrawEdges(object.bounds, light, pens.dark);
      thickness = 1;
      break;
    case kSunkenBorder:
      DrawEdges(object.bounds, pens.dark, light);
      thickness = 1;
      break;
    case kDoubleBorder: {
      const RGBColor between = DialogColour(object);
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
    default: FrameRect(&object.bounds);
  }
  object.bounds = InsetBy(object.bounds, thickness);
}

void VI_Handler_MacTheme::DrawLine(VIObj& object) {
  const Rect& box = object.bounds;
  const EdgePens pens = PensOf(object);
  const StPortColors colours;
  const bool isVertical = box.left == box.right, isHorizontal = box.top == box.bottom;
  const bool rises = object.linePattern != 0;
  const int top = rises ? box.bottom : box.top, bottom = rises ? box.top : box.bottom;
  // One line beside the other, on the side where their shadow falls.
  const auto drawRow = [&](const RGBColor& colour, int row) {
    const int h = isVertical ? row : 0, v = isVertical ? 0 : row;
    StrokeLines(colour, {{box.left + h, top + v}, {box.right + h, bottom + v}});
  };
  switch (object.variant) {
    case kPlainBorder:
    case kDottedBorder: {
      PenState pen;
      GetPenState(&pen);
      Pattern grey;
      if (object.variant == kDottedBorder) PenPat(GetQDGlobalsGray(&grey));
      Rect line = box;
      if (isHorizontal) line.bottom += pen.pnSize.v;
      if (isVertical && !isHorizontal) line.right += pen.pnSize.h;
      DrawLineInRect(line, pen.pnSize.h, pen.pnSize.v, rises ? kLineRises : 0);
      SetPenState(&pen);
      break;
    }
    case kRaisedBorder:
    case kSunkenBorder:
      if (!isVertical && !isHorizontal) return StrokeLines({{box.left, top}, {box.right, bottom}});
      drawRow(object.variant == kRaisedBorder ? pens.light : pens.dark, 0);
      drawRow(object.variant == kRaisedBorder ? pens.dark : pens.light, 1);
      break;
    case kDoubleBorder:
      if (isVertical || isHorizontal) {
        drawRow(pens.light, 0);
        drawRow(DialogColour(object), 1);
        drawRow(pens.dark, 2);
      } else {
        StrokeLines(pens.dark, {{box.left + 2, top + 1}, {box.right, bottom}});
        StrokeLines(pens.light, {{box.left + 4, top}, {box.right + 4, bottom}});
      }
      break;
  }
}

void VI_Handler_MacTheme::DrawGroupBox(VIObj& object) {
  constexpr int kGap = 3;  // between the title and the line that it interrupts
  const Rect& bounds = object.bounds;
  if (object.text.data() == nullptr) {
    DrawThemePrimaryGroup(&bounds, kThemeStateActive);
    return;
  }
  const bool isEmpty = object.text.empty();
  ThemeTextLine title(object.CopyCFString(isEmpty ? "A" : object.text));
  const int room = object.Width() - 2 * kGroupTitleIndent;
  if (title.Width() > room) title.Truncate(room);
  Rect place;
  SetRect(&place, bounds.left + kGroupTitleIndent, bounds.top, bounds.right - kGroupTitleIndent,
          bounds.top + title.Height());

  const int16_t just = GroupJustification(object.justification);
  int left = place.left;
  if (just == kJustifyRight) left = place.right - title.Width();
  if (just == kJustifyCenter) left = (place.left + place.right - title.Width()) / 2;
  Rect frame = bounds, gap;
  frame.top = static_cast<int16_t>(bounds.top + title.Height() / 2);
  SetRect(&gap, left - kGap, bounds.top, left + title.Width() + kGap, place.bottom);
  {
    ClipSaver clip;
    if (!isEmpty) clip.Exclude(gap);
    DrawThemePrimaryGroup(&frame, kThemeStateActive);
  }
  if (!isEmpty) title.Draw(place, just);
}

}  // namespace zv
