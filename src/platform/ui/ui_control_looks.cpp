// How controls look and where they can be hit.
#include <algorithm>

#include "platform/draw/draw_shapes.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_control_list.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_menu_list.h"

namespace zv {
namespace {

// The theme's smaller buttons, for heights up to the limit.
struct SizedKind {
  ControlKind control;
  int16_t greatestHeight;
  uint16_t button;
};
// Order matters, because ButtonKindOf takes the first row that fits: the limits of each control
// must rise and end with one that admits any height. A check box 14 high passes over the mini row
// and becomes small; at 15 it gets the full size.
constexpr SizedKind kSizedKinds[] = {
    {ControlKind::kPushButton, 15, kThemeMiniPushButton},
    {ControlKind::kPushButton, 17, kThemeSmallPushButton},
    {ControlKind::kPushButton, 32767, kThemePushButton},
    {ControlKind::kCheckBox, 11, kThemeMiniCheckBox},
    {ControlKind::kCheckBox, 14, kThemeSmallCheckBox},
    {ControlKind::kCheckBox, 32767, kThemeCheckBox},
    {ControlKind::kRadioButton, 11, kThemeMiniRadioButton},
    {ControlKind::kRadioButton, 14, kThemeSmallRadioButton},
    {ControlKind::kRadioButton, 32767, kThemeRadioButton},
};

// Pop-up buttons have no rows and reach the last line. Roots, scroll bars and list boxes never
// come here, as UiPaintControl returns earlier for them.
uint16_t ButtonKindOf(const ControlObject& control) {
  for (const SizedKind& sized : kSizedKinds)
    if (sized.control == control.traits.kind && HeightOf(control.bounds) <= sized.greatestHeight)
      return sized.button;
  return kThemePopupButton;
}

bool IsInActiveWindow(const ControlObject& control) {
  // The root's flag stands for the whole window. The window must have controls, since UiControlsOf
  // gives null otherwise.
  return UiControlsOf(control.window)->root->active;
}

uint32_t StateOf(const ControlObject& control) {
  const bool live = IsInActiveWindow(control);
  // Being unavailable outranks the rest, so a press shows only on an enabled, active control in an
  // active window.
  if (!control.enabled || !control.active)
    return live ? kThemeStateUnavailable : kThemeStateUnavailableInactive;
  if (!live) return kThemeStateInactive;
  return control.pressed ? kThemeStatePressed : kThemeStateActive;
}

ThemeButtonDrawInfo InfoOf(const ControlObject& control) {
  const ControlPane& pane = *UiControlsOf(control.window);
  ThemeButtonDrawInfo info{.state = StateOf(control)};
  if (control.traits.kind == ControlKind::kCheckBox ||
      control.traits.kind == ControlKind::kRadioButton)
    info.value = static_cast<uint16_t>(std::clamp(control.value, 0, 2));
  if (pane.defaultButton == &control) info.adornment |= kThemeAdornDefault;
  if (pane.focus == &control) info.adornment |= kThemeAdornFocus;
  return info;
}

// Builds the style in layers: the window's font or the theme's, then those parts of the control's
// own font that its flags mark as set, and last the paler colour for states other than active and
// pressed.
TextStyle TextStyleOf(const ControlObject& control) {
  enum { kFont = 1, kFace = 2, kSize = 4 };
  TextStyle style;
  if (control.traits.usesWindowFont) {
    const TextState& text = control.window->port->text;
    style = {.font = text.font, .size = text.size, .face = text.face};
  } else {
    GetThemeFont(kThemePushButtonFont, 0, nullptr, &style.size, &style.face);
  }
  const ControlFontStyleRec& own = control.font;
  if (own.flags & kFont) style.font = own.font;
  if (own.flags & kFace) style.face = static_cast<uint8_t>(own.style);
  if (own.flags & kSize) style.size = own.size;
  const uint32_t state = StateOf(control);
  if (state != kThemeStateActive && state != kThemeStatePressed)
    GetThemeTextColor(kTextColorPushButtonInactive, 32, true, &style.color);
  return style;
}

std::u16string TitleOf(const ControlObject& control) {
  if (!control.menu) return control.title;
  // A pop-up button shows the item its value selects, or no text when there is no such item.
  const MenuItem* item = control.menu->Item(control.value);
  return item ? item->text : std::u16string();
}

void DrawTitle(const Rect* content, uint16_t, const ThemeButtonDrawInfo*, intptr_t userData,
               int16_t, Boolean) {
  constexpr int16_t kJustification = 64;
  // UiPaintControl passes the control's address as userData, so it has to stay alive until
  // DrawThemeButton returns.
  const auto& control = *reinterpret_cast<const ControlObject*>(userData);
  TextAlign align =
      control.traits.kind == ControlKind::kPushButton ? TextAlign::kCenter : TextAlign::kDefault;
  // An explicit justification wins over the default of the kind.
  if (control.font.flags & kJustification) align = AlignOf(control.font.just);
  DrawCaption(DrawCurrentPort(), TitleOf(control), TextStyleOf(control), *content, align);
}

// A pop-up button may be narrower than its bounds.
Rect FrameOf(const ControlObject& control) {
  Rect frame = control.bounds;
  if (control.traits.kind != ControlKind::kPopup || control.traits.isFixedWidth) return frame;
  int widest = 0;
  const TextStyle style = TextStyleOf(control);
  // Measures all items and not just the chosen one, so the button keeps its width when the value
  // changes.
  for (const MenuItem& item : control.menu->items)
    widest = std::max(widest, LabelWidth(item.text, style));
  const ThemeButtonDrawInfo info;
  Rect content;
  GetThemeButtonContentBounds(&frame, kThemePopupButton, &info, &content);
  // The difference of frame and content is what the button needs around its text. With a frame of
  // 200, a content of 170 and a widest item of 80, the width is 80 + 30 = 110. The bounds remain
  // the upper limit.
  const int width = widest + WidthOf(frame) - WidthOf(content);
  return RectOf(frame.left, frame.top, frame.left + std::min(width, WidthOf(frame)), frame.bottom);
}

// A square bar counts as vertical.
bool IsHorizontal(const ControlObject& bar) { return WidthOf(bar.bounds) > HeightOf(bar.bounds); }

uint8_t EnableStateOf(const ControlObject& bar) {
  // Asked first, so a disabled bar with an empty range reports that there is nothing to scroll.
  if (bar.maximum <= bar.minimum) return kTrackNothingToScroll;
  if (!bar.enabled) return kTrackDisabled;
  return bar.active && IsInActiveWindow(bar) ? kTrackActive : kTrackInactive;
}

void DrawScrollBar(const ControlObject& bar) {
  // A press on any other part leaves both arrows plain; UiTrackOf passes on a press of the thumb.
  const uint8_t press = bar.pressed == kUpButtonPart     ? kPressFirstArrow
                        : bar.pressed == kDownButtonPart ? kPressSecondArrow
                                                         : 0;
  Rect track;
  DrawThemeScrollBarArrows(&bar.bounds, EnableStateOf(bar), press, IsHorizontal(bar), &track);
  const ThemeTrackDrawInfo info = UiTrackOf(bar);
  DrawThemeTrack(&info, nullptr, nullptr, 0);
}

int16_t PartOfScrollBar(const ControlObject& bar, Point local) {
  Rect track;
  int16_t part;
  // The arrows are tried first, and only a point they do not claim is tested against the track.
  if (HitTestThemeScrollBarArrows(&bar.bounds, EnableStateOf(bar), 0, IsHorizontal(bar), local,
                                  &track, &part))
    return part;
  const ThemeTrackDrawInfo info = UiTrackOf(bar);
  HitTestThemeTrack(&info, local, &part);
  return part;
}

}  // namespace

// Drawing and hit testing both take their description from here, so the thumb is hit where it is
// painted. Changes must suit both.
ThemeTrackDrawInfo UiTrackOf(const ControlObject& bar) {
  ThemeTrackDrawInfo info;
  GetThemeScrollBarTrackRect(&bar.bounds, IsHorizontal(bar), &info.bounds);
  info.min = bar.minimum;
  info.max = bar.maximum;
  info.value = bar.value;
  info.viewSize = bar.viewSize;
  info.attributes = static_cast<uint16_t>(kTrackShowThumb | (IsHorizontal(bar) ? 1 : 0));
  info.enableState = EnableStateOf(bar);
  info.pressState = bar.pressed == kThumbPart ? kPressThumb : 0;
  return info;
}

void UiPaintControl(const ControlObject& control) {
  switch (control.traits.kind) {
    case ControlKind::kRoot: return;
    case ControlKind::kScrollBar: return DrawScrollBar(control);
    case ControlKind::kListBox:
      UiDrawListBox(control.list, control.bounds, InfoOf(control).adornment & kThemeAdornFocus);
      return;
    default: break;
  }
  const ThemeButtonDrawInfo info = InfoOf(control);
  const Rect frame = FrameOf(control);
  // Clears the full bounds before the button is drawn. A pop-up button may fill only their left
  // part, and what an earlier, wider one left at the right must go.
  UiEraseControl(control);
  DrawThemeButton(&frame, ButtonKindOf(control), &info, nullptr, nullptr, DrawTitle,
                  reinterpret_cast<intptr_t>(&control));
}

void UiEraseControl(const ControlObject& control) {
  const Rect area = UiPaintedArea(control);
  const NormalDrawing normal;
  RGBBackColor(&control.window->background);
  EraseRect(&area);
}

Rect UiPaintedArea(const ControlObject& control) {
  constexpr int kRing = 3;
  // The ring counts only while the control has the focus: bounds from 10 to 30 become 7 to 33. To
  // cover a ring that is about to go, ask before the focus moves.
  return Outset(control.bounds, InfoOf(control).adornment & kThemeAdornFocus ? kRing : 0);
}

bool UiCanBeHit(const ControlObject& control) {
  // Stricter than being visible and enabled: a control in an inactive window takes no hits either.
  return control.visible && control.enabled && control.active && IsInActiveWindow(control);
}

// Looks only at geometry and kind; whether the control may be used is for UiCanBeHit to say. A
// pop-up button answers in its whole bounds, even to the right of its narrower frame.
int16_t UiPartAt(const ControlObject& control, Point local) {
  if (!PtInRect(local, &control.bounds)) return kNoPart;
  switch (control.traits.kind) {
    case ControlKind::kPushButton:
    case ControlKind::kPopup: return kButtonPart;
    case ControlKind::kCheckBox:
    case ControlKind::kRadioButton: return kCheckBoxPart;
    case ControlKind::kScrollBar: return PartOfScrollBar(control, local);
    case ControlKind::kListBox: return kListBoxPart;
    default: return kNoPart;
  }
}

}  // namespace zv
