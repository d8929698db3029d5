// Bevel buttons with the shapes of the theme.
#include <algorithm>

#include "forms/look/bevel_info.h"
#include "forms/look/theme/theme_look.h"
#include "platform/draw/draw_shapes.h"

namespace zv {
namespace {

constexpr int kMenuPart = 11;

// None: the theme has no button of this kind.
std::optional<uint16_t> ButtonOf(int16_t bevel) {
  switch (bevel) {
    case kPushButtonBevel: return uint16_t{kThemePushButton};
    case kThemeBevel: return uint16_t{kThemeBevelButton};
    case kRoundedBevel: return uint16_t{kThemeRoundedBevelButton};
    default: return std::nullopt;
  }
}

ThemeButtonDrawInfo InfoOf(VIObj& object) {
  return {.state = GetThemeDrawState(object), .value = object.value != 0};
}

void DrawShape(const Rect& area, uint16_t kind, const ThemeButtonDrawInfo& info) {
  DrawThemeButton(&area, kind, &info, nullptr, nullptr, nullptr, 0);
}

Rect SquareIn(const Rect& area, int size) {
  Rect square;
  // Centred even where the area is smaller: a size of 20 in a width of 10 starts 5 to the left of
  // it.
  const int left = (area.left + area.right - size) / 2, top = (area.top + area.bottom - size) / 2;
  SetRect(&square, left, top, left + size, top + size);
  return square;
}

int ArrowSizeOf(int16_t bevel, int height) {
  if (height < 20) return 3;
  if (height < 32) return 5;
  // Frameless bevels stop at 7, however high they are.
  return height < 48 || bevel == kFramelessBevel ? 7 : 9;
}

// Two buttons side by side, or one with room for an arrow. Both are flat until they are used.
void DrawMenuBevel(VIObj& object, const VI_BevelInfoBlock& info) {
  ThemeButtonDrawInfo button = InfoOf(object), arrow = button;
  const bool pressesArrow = object.state == kStateArrowPressed;
  const bool isOn = object.value != 0 || object.forceActive;
  if (object.state == kStateNormal && !isOn) return;
  if (IsDrawnActive(object) && object.enabled) {
    // With kMenuOnAll, pressing the arrow presses the whole button.
    const bool pressesAll =
        object.state == kStatePressed || (pressesArrow && info.menu == kMenuOnAll);
    // While the arrow is used, a button that is on shows neither part pressed. A disabled or
    // inactive object skips this and keeps the state from InfoOf for both.
    button.state = pressesAll && !(pressesArrow && isOn) ? kThemeStatePressed : kThemeStateActive;
    arrow.state = pressesArrow && !isOn ? kThemeStatePressed : kThemeStateActive;
  }
  Rect main = object.bounds, side = object.bounds;
  if (info.menu == kMenuOnArrow) {
    // With bounds from 0 to 60 the button takes 0 to 49 and the arrow 50 to 60, which leaves one
    // column between them.
    main.right = static_cast<int16_t>(main.right - kMenuPart);
    side.left = static_cast<int16_t>(side.right - kMenuPart + 1);
    DrawShape(side, kThemeBevelButton, arrow);
  }
  DrawShape(main, kThemeBevelButton, button);
}

}  // namespace

void VI_Handler_MacTheme::LayoutBevel(VIObj& object, VI_BevelInfoBlock& info) {
  // The menu bevel is laid out by the base class, though DrawMenuBevel paints it here.
  if (info.kind == kToolBevel || info.kind == kMenuBevel)
    return VI_Handler_Platinum::LayoutBevel(object, info);
  info.bounds = info.content = object.bounds;
  const bool hasMenu = info.menu != kNoBevelMenu;
  if (const std::optional<uint16_t> button = ButtonOf(info.kind)) {
    const ThemeButtonDrawInfo usual;
    // Asked with a default state, so the content doesn't move when the button is pressed or on.
    GetThemeButtonContentBounds(&object.bounds, *button, &usual, &info.content);
  } else if (info.kind == kBackgroundBevel && !hasMenu) {
    InsetRect(&info.content, info.marginH, info.marginV);
  }
  if (!hasMenu) return;
  Rect& arrow = info.arrow;
  if (info.kind == kListHeaderBevel) {
    constexpr int kLeft = 13, kRight = 4;
    const Rect& own = object.bounds;
    // Nine pixels wide and as high as the header, measured from the bounds and not from the
    // content.
    return SetRect(&arrow, own.right - kLeft, own.top, own.right - kRight, own.bottom);
  }
  const int size = ArrowSizeOf(info.kind, object.Height());
  const Rect& content = info.content;
  // The arrow ends two pixels in from the lower right corner of the content. Size 5 gives a rect 5
  // wide and 3 high, as size / 2 rounds down to 2.
  SetRect(&arrow, content.right - size - 2, content.bottom - size / 2 - 3, content.right - 2,
          content.bottom - 2);
}

void VI_Handler_MacTheme::DrawBevelFace(VIObj& object, const VI_BevelInfoBlock& info) {
  constexpr int kRoundSize = 20, kArrowSize = 20, kDisclosureSize = 13;
  const Rect& bounds = object.bounds;
  // Kinds with a theme button end here, so the switch sees only the rest.
  if (const std::optional<uint16_t> button = ButtonOf(info.kind))
    return DrawShape(bounds, *button, InfoOf(object));
  switch (info.kind) {
    case kFramelessBevel:
      // An object that is itself a bevel button gets no face; other kinds show a value by a frame
      // around an erased area.
      if (object.kind == kKindBevelButton || object.value == 0) return;
      EraseRect(&bounds);
      return FrameRect(&bounds);
    case kRoundBevel:
      return DrawShape(SquareIn(bounds, kRoundSize), kThemeRoundButton, InfoOf(object));
    case kHelpBevel:
      return DrawShape(SquareIn(bounds, kArrowSize), kThemeArrowButton, InfoOf(object));
    case kDisclosureBevel:
      return DrawShape(SquareIn(bounds, kDisclosureSize), kThemeDisclosure, InfoOf(object));
    case kGroupBevel: DrawThemePrimaryGroup(&bounds, GetThemeDrawState(object)); return;
    case kListHeaderBevel: {
      // A value of 1 turns the header on; 2 leaves it off and only adds the sort adornment.
      ThemeButtonDrawInfo header{.state = kThemeStateActive, .value = object.value == 1};
      if (object.value == 2) header.adornment = kThemeAdornSortUp;
      return DrawShape(bounds, kThemeListHeader, header);
    }
    case kMenuBevel: return DrawMenuBevel(object, info);
    default: return VI_Handler_Platinum::DrawBevelFace(object, info);
  }
}

void VI_Handler_MacTheme::DrawBevelArrow(VIObj& object, const VI_BevelInfoBlock& info) {
  constexpr int16_t kKinds[] = {kFramelessBevel, kThemeBevel, kRoundedBevel, kMenuBevel,
                                kListHeaderBevel};
  if (std::ranges::find(kKinds, info.kind) == std::end(kKinds)) return;
  // A header with a value gives up its arrow.
  if (info.kind == kListHeaderBevel && object.value != 0) return;
  constexpr int32_t kBlack = 0, kDisabled = -15;
  RGBColor colour{};
  // An object that isn't drawn active gets the disabled colour even when it is enabled.
  GetColour(object.enabled && IsDrawnActive(object) ? kBlack : kDisabled, colour);
  DrawDownArrow(info.arrow, colour);
}

}  // namespace zv
