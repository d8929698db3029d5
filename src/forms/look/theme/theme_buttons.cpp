// Push buttons, radio buttons, check boxes, pop-ups and combo boxes.

#include <algorithm>

#include "forms/look/edges.h"
#include "forms/look/look_manager.h"
#include "forms/look/theme/theme_look.h"
#include "forms/look/theme/theme_text_line.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// Buttons that are too low for one size take the next smaller one.
struct ButtonSize {
  // The largest object height that still takes this kind. The rows of a list must rise, since the
  // first that fits wins.
  int16_t height;
  uint16_t kind;
};
// Notes each kind before it tests the height, so an object higher than all rows keeps the last
// kind, and an empty list answers 0. A push button 16 high fails at 15, passes at 17 and becomes
// the small one.
uint16_t KindOfHeight(std::initializer_list<ButtonSize> sizes, int height) {
  uint16_t kind = 0;
  for (const ButtonSize& size : sizes) {
    kind = size.kind;
    if (height <= size.height) break;
  }
  return kind;
}
uint16_t PushButtonKind(int height) {
  return KindOfHeight(
      {{15, kThemeMiniPushButton}, {17, kThemeSmallPushButton}, {INT16_MAX, kThemePushButton}},
      height);
}

constexpr int kNarrowestPushButton = 20, kNarrowestSmallButton = 23;
constexpr int kPopupWithTitle = 24, kArrowOnly = 20;

// Decides by width alone what fits: from 24 on a pop-up with its title, from 21 to 23 a bare arrow
// button, and up to 20 a pop-up that is nothing but its arrow.
ThemeButton PopupInfo(int width) {
  if (width >= kPopupWithTitle) return {kThemePopupButton, {}, DrawButtonLabel};
  if (width > kArrowOnly) return {kThemeArrowButton, {.adornment = kThemeAdornSortUp}, nullptr};
  return {kThemePopupButton, {.adornment = kThemeAdornArrowOnly}, nullptr};
}

// Chooses the kind, the first adornment and the label routine from the style and size alone.
// State, value, default ring and focus are added by GetThemeButtonInfo, so callers that draw
// should go through that one.
std::optional<ThemeButton> PlainButtonInfo(const VIObj& object) {
  const int height = object.Height();
  switch (object.style) {
    case kStylePushButton: return ThemeButton{PushButtonKind(height), {}, DrawButtonLabel};
    case kStyleRadioButton:
      return ThemeButton{KindOfHeight({{11, kThemeMiniRadioButton},
                                       {15, kThemeSmallRadioButton},
                                       {INT16_MAX, kThemeRadioButton}},
                                      height),
                         {},
                         DrawRadioCheckLabel};
    case kStyleCheckBox:
      return ThemeButton{
          KindOfHeight(
              {{15, kThemeMiniCheckBox}, {16, kThemeSmallCheckBox}, {INT16_MAX, kThemeCheckBox}},
              height),
          {},
          DrawRadioCheckLabel};
    case kStyleBooleanField: {
      // The texts are fetched only because the answer tells whether there are two of them. Two
      // labels make it a radio button, otherwise it is a check box, and the theme draws no label
      // for either.
      PStr<63> first, second;
      const bool hasTwo = object.GetBooleanLabels(first, second);
      return ThemeButton{hasTwo ? kThemeRadioButton : kThemeCheckBox, {}, nullptr};
    }
    case kStylePopup: return PopupInfo(object.Width());
    case kStyleComboBox:
      return ThemeButton{kThemePopupButton, {.adornment = kThemeAdornArrowOnly}, nullptr};
    default: return std::nullopt;
  }
}

// Mini marks are as high as themselves, in the middle of the object.
Rect MarkRect(const VIObj& object, uint16_t kind) {
  // The mini heights are spelled out as 5 + 6 = 11 and 7 + 8 = 15. An object from 10 to 18 has its
  // middle at 14, so a mini radio button goes from 9 to 20 and reaches a little beyond the bounds.
  // Other kinds keep the bounds as they are.
  Rect box = object.bounds;
  const int middle = box.top + object.Height() / 2;
  if (kind == kThemeMiniRadioButton) SetRect(&box, box.left, middle - 5, box.right, middle + 6);
  if (kind == kThemeMiniCheckBox) SetRect(&box, box.left, middle - 7, box.right, middle + 8);
  return box;
}

void SetLabelColour(const VIObj& object, uint32_t state) {
  const bool canAct = state == kThemeStateActive || state == kThemeStatePressed;
  constexpr int16_t kDepth = 32;
  // A chosen colour counts only while the button can act. In the other states the theme's inactive
  // colour shows that it can't, whatever the object has chosen.
  if (canAct && UseChosenTextColour(object)) return;
  SetThemeTextColor(canAct ? kTextColorPushButtonActive : kTextColorPushButtonInactive, kDepth,
                    true);
}

// How much a button is larger than its title.
struct Chrome {
  int width, height;
};
// Asks the theme for the content of a sample 256 wide and 32 high and takes the difference. If the
// content were 236 wide, the chrome would be 20. The sample starts at 0, so its right and bottom
// are also its size.
Chrome ChromeOf(uint16_t kind) {
  const Rect sample{0, 0, 32, 256};
  const ThemeButtonDrawInfo info;
  Rect content;
  GetThemeButtonContentBounds(&sample, kind, &info, &content);
  return {sample.right - (content.right - content.left),
          sample.bottom - (content.bottom - content.top)};
}

}  // namespace

// When it answers false the port keeps its old colour, so the caller has to set the theme's colour
// itself.
bool UseChosenTextColour(const VIObj& object) {
  if (object.foreColour == kLookForeColour) return false;
  SetPenColourFromLook(object.foreColour, object.painter);
  return true;
}

std::optional<ThemeButton> GetThemeButtonInfo(VIObj& object) {
  std::optional<ThemeButton> button = PlainButtonInfo(object);
  if (!button) return button;
  button->info.state = GetThemeDrawState(object);
  // Only these two styles pass their value on to the theme. The others keep the default of the
  // structure.
  if (object.style == kStyleRadioButton || object.style == kStyleCheckBox) {
    button->info.value = static_cast<uint16_t>(object.value);
  }
  // Added with "or", because pop-ups and combo boxes may already carry an arrow adornment that has
  // to stay.
  if (object.isDefaultButton) button->info.adornment |= kThemeAdornDefault;
  if (object.focused) button->info.adornment |= kThemeAdornFocus;
  return button;
}

// The theme calls this back while it draws the button, and the user data is the VIObj that
// DrawPushButton passed. The title is fitted to the content before it is drawn. A pop-up's title
// stands at the default side, all others in the middle.
void DrawButtonLabel(const Rect* content, uint16_t kind, const ThemeButtonDrawInfo* info,
                     intptr_t data, int16_t, Boolean) {
  const VIObj& object = *reinterpret_cast<const VIObj*>(data);
  ThemeTextLine title(object.CopyTitleCFString());
  title.FitInto(content->right - content->left, content->bottom - content->top);
  SetLabelColour(object, info->state);
  title.Draw(*content, kind == kThemePopupButton ? kJustifyDefault : kJustifyCenter);
}

void DrawRadioCheckLabel(const Rect* content, uint16_t, const ThemeButtonDrawInfo* info,
                         intptr_t data, int16_t, Boolean) {
  const VIObj& object = *reinterpret_cast<const VIObj*>(data);
  // Only the left edge comes from the theme's content. The height is that of the whole object,
  // because MarkRect may have handed the theme a box of just 11 or 15 pixels for a mini mark.
  Rect place = object.bounds;
  place.left = content->left;
  ThemeTextLine title(object.CopyTitleCFString());
  title.FitInto(place.right - place.left, object.Height());
  SetLabelColour(object, info->state);
  title.Draw(place, kJustifyDefault);
}

// Radio buttons, check boxes and pop-ups are drawn here too, as DrawRadioCheck and DrawPopup lead
// to this method. What differs between them lies in the kind and label routine from
// GetThemeButtonInfo.
void VI_Handler_MacTheme::DrawPushButton(VIObj& object) {
  const std::optional<ThemeButton> button = GetThemeButtonInfo(object);
  if (!button) return;
  const int narrowest =
      button->kind == kThemeSmallPushButton ? kNarrowestSmallButton : kNarrowestPushButton;
  // A push button below this width is not drawn at all. The style is tested as well, since a
  // pop-up may be 20 wide or less and then still shows its arrow.
  if (object.style == kStylePushButton && object.Width() < narrowest) return;
  const Rect box = MarkRect(object, button->kind);
  DrawThemeButton(&box, button->kind, &button->info, nullptr, nullptr, button->drawLabel,
                  reinterpret_cast<intptr_t>(&object));
}

void VI_Handler_MacTheme::DrawComboBox(VIObj& object) {
  constexpr int16_t kArrow = 20, kSmallArrow = 17;
  constexpr int kLowBox = 20;
  const Rect& bounds = object.bounds;
  // Taken without a test, so this may only be called for a style that PlainButtonInfo knows as a
  // button.
  const ThemeButton button = *GetThemeButtonInfo(object);
  Rect arrow = bounds, box = bounds;
  // With bounds 100 wide and 18 high the arrow goes from 83 to 100 and the text box ends at 83.
  // From a height of 20 on, the arrow takes 20 pixels.
  arrow.left =
      static_cast<int16_t>(bounds.right - (object.Height() < kLowBox ? kSmallArrow : kArrow));
  box.right = arrow.left;
  // The theme paints the frame around the box, so three sides move in to leave it a pixel within
  // the bounds. The right side stays where the arrow starts.
  ++box.top;
  ++box.left;
  --box.bottom;
  DrawThemeButton(&arrow, button.kind, &button.info, nullptr, nullptr, nullptr, 0);
  {
    // The black and white colours last only for this block. The frame and the text after it use
    // the colours that the port had before.
    const StPortColors onWhite(kBlackRGB, kWhiteRGB);
    EraseRect(&box);
  }
  DrawThemeEditTextFrame(&box, button.info.state);

  Rect place = box;
  place.left += 2;
  ++place.top;
  // The source may draw the text itself. The object's title is used only if there is no source or
  // it answers false.
  if (!object.source || !object.source->DrawOwnText(place)) {
    DrawTextInRect(object, object.title.View(), place, object.justification, false);
  }
  if (!object.focused || !IsDrawnActive(object)) return;
  ClipSaver clip;
  // Keeps the focus ring, which goes around the text box, from painting over the arrow button
  // beside it.
  clip.Exclude(arrow);
  DrawThemeFocusRect(&box, true);
}

Rect VI_Handler_MacTheme::GetPopupTextRect(const VIObj& object) const {
  const Rect& bounds = object.bounds;
  // The same arrow widths as in DrawComboBox, and they have to change together. At 100 by 18 the
  // text goes from 2 to 83 across and from 2 to 17 down.
  const int arrow = object.Height() < 20 ? 17 : 20;
  Rect text;
  SetRect(&text, bounds.left + 2, bounds.top + 2, bounds.right - arrow, bounds.bottom - 1);
  return text;
}

// The first test is a range and relies on the order of the styles from push button to boolean
// field.
bool VI_Handler_MacTheme::HasBestRect(const VIObj& object) const {
  return (object.style >= kStylePushButton && object.style <= kStyleBooleanField) ||
         object.style == kStylePopup || object.style == kStyleComboBox;
}

Rect VI_Handler_MacTheme::GetBounds(VIObj& object) {
  constexpr int kAroundTabs = 5, kAroundButton = 2;
  if (object.style == kStyleTabControl) return InsetBy(object.bounds, -kAroundTabs);
  const std::optional<ThemeButton> button = GetThemeButtonInfo(object);
  if (!button) return object.bounds;
  Rect painted;
  GetThemeButtonBackgroundBounds(&object.bounds, button->kind, &button->info, &painted);
  // The theme's background may be smaller than the object on some side, so the union makes sure
  // that the answer covers both. The object itself is not changed.
  UnionRect(&painted, &object.bounds, &painted);
  return InsetBy(painted, -kAroundButton);
}

// Keeps the top left corner and moves only the right and bottom edges, to fit the title in the
// port's present font.
void VI_Handler_MacTheme::GetBestRect(VIObj& object) {
  constexpr int kMarkWidth = 25, kMarkHeight = 17, kRoomAbove = 4;
  const ThemeTextLine title(object.CopyTitleCFString());
  int width = title.Width(), height = title.Height() + kRoomAbove;
  switch (object.style) {
    case kStylePushButton: {
      // A title that is too long for the width that the button has goes on several lines.
      const Chrome chrome = ChromeOf(kThemePushButton);
      ThemeTextLine wrapped(object.CopyTitleCFString());
      // What the present width leaves for the title. If the chrome alone is wider than the button,
      // nothing is wrapped and the title is measured on one line.
      const int room = object.Width() - chrome.width;
      if (room > 0 && width > room) wrapped.Wrap(room);
      width = wrapped.Width() + chrome.width;
      height = wrapped.Height() + kRoomAbove;
      // Rounds to the heights at which PushButtonKind changes size. A title 10 high gives 14 and
      // so 15, a mini button; 12 gives 16 and so 17, a small one; 13 gives 17 and so 20, the full
      // size.
      height = height <= 14 ? 15 : height <= 16 ? 17 : std::max(height, 20);
      break;
    }
    case kStyleRadioButton:
    case kStyleCheckBox:
    case kStyleBooleanField:
      width += kMarkWidth;
      height = std::max(height, kMarkHeight);
      break;
    case kStylePopup:
      // A combo box can also come with the pop-up style. It gets fixed room for its arrow, while a
      // real pop-up asks the theme for its chrome.
      if (object.kind == kKindComboBox) {
        constexpr int kArrow = 24, kMargin = 15;
        width += kArrow + (object.title.IsEmpty() ? 0 : kMargin);
        height = std::max(height, kArrow);
      } else {
        const Chrome chrome = ChromeOf(kThemePopupButton);
        width += chrome.width;
        height = title.Height() + chrome.height;
      }
      break;
    default: return;
  }
  Rect& bounds = object.bounds;
  SetRect(&bounds, bounds.left, bounds.top, bounds.left + width, bounds.top + height);
}

}  // namespace zv
