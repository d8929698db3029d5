/*
 * Draws elements with the system's theme and asks it for colours, fonts and sizes; what is not
 * handled here goes on to VCopLookHandler. The theme draws in coordinates of the current port,
 * while ElementPainter and DrawArrow take those of the painter, so DrawElement keeps the place in
 * both forms. The theme's calls get no caption to draw: captions are added afterwards by
 * ElementPainter, on top of what the theme has painted.
 */
#include "toolbox/controls/look/theme_look.h"

#include <algorithm>

#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_appearance.h"
#include "toolbox/controls/look/element_painter.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int16_t kDepth = 32;

bool IsOn(int32_t state) {
  return state == kElementChecked || state == kElementPushedChecked ||
         state == kElementDisabledChecked;
}

// Disabled is asked first and becomes the theme's inactive state. Checked and mixed are not states
// to the theme but values, which DrawMark passes separately.
uint32_t ThemeStateOf(int32_t state) {
  if (IsDisabled(state)) return kThemeStateInactive;
  return IsPushed(state) ? kThemeStatePressed : kThemeStateActive;
}

// Makes the painter's port the current one.
Rect InPort(VPainter& painter, const VRect& place) {
  // Has to come before the theme's calls, which draw into whatever port is current. With the
  // port's origin at 30, an x of 10 becomes 40.
  painter.PrepareText();
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  Rect rect;
  VRect(place.GetX() + h, place.GetY() + v, place.GetWidth(), place.GetHeight()).ToQDRect(rect);
  return rect;
}

void DrawBackground(const Rect& place) {
  constexpr int16_t kDialogBrush = 1;
  const StPortColors colours;
  // Changes the port's background, with which EraseRect then paints, so the order matters.
  SetThemeBackground(kDialogBrush, kDepth, true);
  EraseRect(&place);
}

void DrawHeader(const Rect& place, int32_t state, int32_t flags) {
  ThemeButtonDrawInfo info{.state = ThemeStateOf(state)};
  // A value of 1 marks the column that sorts, in either direction. Only kHeaderSortsUp adds the
  // ornament for upwards; kHeaderSortsDown alone leaves the theme's usual arrow.
  info.value = flags & (kHeaderSortsUp | kHeaderSortsDown) ? 1 : 0;
  int32_t adornment = flags & kHeaderSortsUp ? kThemeAdornSortUp : 0;
  if (flags & kHeaderHasLeftNeighbour) {
    adornment |= kThemeAdornHeaderLeftNeighbor;
  } else if (flags & kHeaderHasRightNeighbour) {
    adornment |= kThemeAdornArrowOnly;
  }
  info.adornment = static_cast<uint16_t>(adornment);
  DrawThemeButton(&place, kThemeListHeader, &info, nullptr, nullptr, nullptr, 0);
}

// The theme counts in 32 bits.
int32_t Scaled(int64_t amount, int64_t greatest) {
  // Amounts scaled with the same greatest one keep their proportions. If that is 4,000,000,000,
  // the divisor is 7 + 1 = 8 and the greatest becomes 500,000,000; up to INT32_MAX / 2 nothing
  // changes.
  return static_cast<int32_t>(greatest > INT32_MAX / 2 ? amount / (greatest / (INT32_MAX / 4) + 1)
                                                       : amount);
}

void DrawScrollBar(const Rect& place, int32_t state, const ScrollBarState& bar) {
  using Pressed = ScrollBarState::Pressed;
  const bool isHorizontal = place.right - place.left > place.bottom - place.top;
  ThemeTrackDrawInfo track;
  // A bar with nothing to scroll shows that even when it is disabled or inactive. kElementInactive
  // is compared by itself, since IsDisabled does not include it.
  track.enableState = bar.maximum <= 0            ? kTrackNothingToScroll
                      : state == kElementDisabled ? kTrackDisabled
                      : state == kElementInactive ? kTrackInactive
                                                  : kTrackActive;
  track.pressState = bar.pressed == Pressed::kFirstArrow    ? kPressFirstArrow
                     : bar.pressed == Pressed::kSecondArrow ? kPressSecondArrow
                     : bar.pressed == Pressed::kThumb       ? kPressThumb
                                                            : ThemeTrackPress{};
  track.attributes =
      static_cast<uint16_t>(kTrackShowThumb | (isHorizontal ? int{kTrackHorizontal} : 0));
  // The whole length is the scroll range plus one page. It serves as the common measure for all
  // three values below.
  const int64_t greatest = bar.maximum + bar.page;
  track.max = Scaled(bar.maximum, greatest);
  track.value = Scaled(bar.value, greatest);
  track.viewSize = Scaled(bar.page, greatest);
  // Must come before the track: it fills in track.bounds, the room left between the arrows, where
  // DrawThemeTrack then draws.
  DrawThemeScrollBarArrows(&place, track.enableState, track.pressState, isHorizontal,
                           &track.bounds);
  DrawThemeTrack(&track, nullptr, nullptr, 0);
}

// Called by DrawThemeButton in place of drawing a label. It draws nothing and only stores the
// label's rectangle at the address that DrawMark passed as a number.
void KeepLabelPlace(const Rect* label, uint16_t, const ThemeButtonDrawInfo*, intptr_t place,
                    int16_t, Boolean) {
  *reinterpret_cast<Rect*>(place) = *label;
}

// Answers how far the caption is indented.
int32_t DrawMark(const Rect& place, bool isRadio, int32_t state) {
  constexpr int32_t kSmallHeight = 16;
  const bool isSmall = place.bottom - place.top <= kSmallHeight;
  const bool isMixed =
      state == kElementMixed || state == kElementPushedMixed || state == kElementDisabledMixed;
  const uint16_t kind = isRadio ? (isSmall ? kThemeSmallRadioButton : kThemeRadioButton)
                                : (isSmall ? kThemeSmallCheckBox : kThemeCheckBox);
  // The value is 2 for mixed, 1 for on and 0 for off, whether the mark is pushed, disabled or
  // neither.
  const ThemeButtonDrawInfo info{.state = ThemeStateOf(state),
                                 .value = static_cast<uint16_t>(isMixed ? 2 : IsOn(state))};
  // Starts as the whole place, so that the indent is 0 if the theme never reports a label. The
  // variable outlives the call that writes to it.
  Rect label = place;
  DrawThemeButton(&place, kind, &info, nullptr, nullptr, KeepLabelPlace,
                  reinterpret_cast<intptr_t>(&label));
  return label.left - place.left;
}

void DrawMenuItem(const Rect& place, bool isTitle, int32_t state) {
  const uint16_t menuState = IsDisabled(state) ? kMenuDisabled
                             : IsPushed(state) ? kMenuSelected
                                               : kMenuNormal;
  if (isTitle) {
    DrawThemeMenuTitle(&place, &place, menuState, 0, nullptr, 0);
  } else {
    // The item's own rectangle stands for the whole menu too, so its top and bottom are given as
    // those of the menu.
    DrawThemeMenuItem(&place, &place, place.top, place.bottom, menuState, kThemeItemPlain, nullptr,
                      0);
  }
}

}  // namespace

// `extra` is cast without a check: kScrollBarElement needs a ScrollBarState, the header buttons an
// int32_t of flags.
int32_t VMacThemeLookHandler::DrawElement(VPainter& painter, int32_t element, int32_t state,
                                          int32_t x, int32_t y, int32_t width, int32_t height,
                                          const VString* text, const void* extra) {
  const VRect place(x, y, width, height);
  const Rect inPort = InPort(painter, place);
  ElementPainter own(painter, state, place, text);
  switch (element) {
    case kPanelElement: DrawBackground(inPort); break;
    case kTextFieldElement: {
      constexpr int32_t kHigh = 18;
      own.Fill(kLookWhiteRole);
      Rect frame = inPort;
      // The theme draws this frame around the rectangle it gets, so the inset keeps it within the
      // field.
      InsetRect(&frame, 2, 2);
      DrawThemeEditTextFrame(&frame, IsDisabled(state) ? kThemeStateInactive : kThemeStateActive);
      own.Caption(kButtonFont, own.Choose(kTextRole, kPushedTextRole, kDisabledTextRole),
                  kAlignStart, height >= kHigh ? 3 : 2);
      break;
    }
    case kMenuItemElement:
    case kSmallMenuItemElement:
    case kMenuTitleElement:
      DrawMenuItem(inPort, element == kMenuTitleElement, state);
      own.Caption(element == kMenuItemElement ? kMenuFont : kSmallMenuFont,
                  own.Choose(kMenuTextRole, kSelectedMenuTextRole, kDisabledTextRole),
                  element == kMenuTitleElement ? kAlignCenter : kAlignStart);
      break;
    case kButtonElement:
    case kFlatButtonElement:
    case kBevelButtonElement: {
      const bool isFlat = element == kFlatButtonElement;
      // At rest a flat button is only background. In other states, mixed among them, it is drawn
      // like a bevel button.
      if (isFlat && (state == kElementNormal || state == kElementDisabled)) {
        DrawBackground(inPort);
      } else {
        const bool isDown =
            state == kElementChecked || state == kElementPushed || state == kElementPushedChecked;
        const ThemeButtonDrawInfo info{.state = isDown ? kThemeStatePressed : kThemeStateActive};
        DrawThemeButton(&inPort, kThemeSmallBevelButton, &info, nullptr, nullptr, nullptr, 0);
      }
      own.ButtonCaption();
      break;
    }
    case kRadioButtonElement:
    case kCheckBoxElement: {
      // The mark goes first, because the theme decides how much room it takes and thus where the
      // caption starts.
      const int32_t indent = DrawMark(inPort, element == kRadioButtonElement, state);
      own.EtchedCaption(kButtonFont, IsDisabled(state) ? kDisabledTextRole : kTextRole, kAlignStart,
                        indent);
      break;
    }
    case kSeparatorElement: DrawThemeSeparator(&inPort, kThemeStateActive); break;
    case kPopUpArrowElement:
    case kPopUpElement: {
      const bool isArrow = element == kPopUpArrowElement;
      const ThemeButtonDrawInfo info{.state = ThemeStateOf(state)};
      DrawThemeButton(&inPort, isArrow ? kThemeSmallBevelButton : kThemePopupButton, &info, nullptr,
                      nullptr, nullptr, 0);
      // Gets `place` and not `inPort`: DrawArrow adds the port's origin itself, and would
      // otherwise add it twice.
      if (isArrow) DrawArrow(painter, element, state, place);
      break;
    }
    case kScrollBarElement:
      // Without its values a bar is not drawn, yet the answer is still 1.
      if (extra) DrawScrollBar(inPort, state, *static_cast<const ScrollBarState*>(extra));
      break;
    case kMenuBarElement: DrawThemeMenuBarBackground(&inPort, 0, 1); break;
    case kHeaderButtonElement:
    case kHeaderButtonElement + 1:
    case kHeaderButtonElement + 2:
      DrawHeader(inPort, state, extra ? *static_cast<const int32_t*>(extra) : 0);
      break;
    default:
      return VCopLookHandler::DrawElement(painter, element, state, x, y, width, height, text,
                                          extra);
  }
  return 1;
}

// Roles 60 to 62 are asked of the theme as brushes, 63 and 64 as text colours. Others, such as
// kGreyTextRole, are inherited. The colour starts as black, which remains if the theme gives none.
int32_t VMacThemeLookHandler::GetColor(int32_t role) {
  constexpr int32_t kFirstBrush = 60, kFirstText = 63;
  constexpr int16_t kBrushes[] = {-4, -2, -5}, kTexts[] = {1, 2};
  RGBColor colour{};
  if (role >= kFirstBrush && role < kFirstText) {
    GetThemeBrushAsColor(kBrushes[role - kFirstBrush], kDepth, true, &colour);
  } else if (role == kFirstText || role == kFirstText + 1) {
    GetThemeTextColor(kTexts[role - kFirstText], kDepth, true, &colour);
  } else {
    return VCopLookHandler::GetColor(role);
  }
  return LongFromRGB(colour);
}

bool VMacThemeLookHandler::GetFont(int32_t role, VString& name, int16_t& size, bool& bold,
                                   bool& italic) {
  // In the order of LookFont. `smaller` is taken off the theme's size: if font 100 has 12 points,
  // kSmallMenuFont gets 10.
  constexpr struct {
    uint16_t font;
    int16_t smaller = 0;
  } kFonts[] = {{100}, {100, 2}, {105}, {105, 2}, {6}, {1}, {5}, {0}};
  if (role < 0 || role >= static_cast<int32_t>(std::size(kFonts))) return false;
  constexpr int16_t kSystemScript = -1;
  Str255 family;
  uint8_t face = 0;
  GetThemeFont(kFonts[role].font, kSystemScript, family, &size, &face);
  name.FromPString(family);
  size = static_cast<int16_t>(size - kFonts[role].smaller);
  bold = face & kFaceBold;
  italic = face & kFaceItalic;
  return true;
}

int32_t VMacThemeLookHandler::GetMetric(int32_t role) {
  // The second number is the answer if the theme reports an error.
  const auto themeMetric = [](ThemeMetric metric, int32_t otherwise) {
    int32_t value = 0;
    return GetThemeMetric(metric, &value) == 0 ? value : otherwise;
  };
  constexpr int32_t kDisclosureMetric = 11;
  switch (role) {
    case kProportionalThumbMetric: {
      uint16_t style = 0;
      // Style 0 is a thumb of fixed size and 1 a proportional one, so it can be returned as the
      // flag.
      GetThemeScrollBarThumbStyle(&style);
      return style;
    }
    case 1:
    case kScrollBarThicknessMetric:
    // The shortest thumb is thus as long as the bar is wide.
    case kThumbLengthMetric: return themeMetric(kMetricScrollBarWidth, 16);
    // Goes together with kScrollBarElement in DrawElement, which draws arrows, track and thumb in
    // one go.
    case kWholeScrollBarMetric: return 1;
    case kDisclosureMetric: return themeMetric(kMetricDisclosureWidth, 13);
    case kListHeaderHeightMetric: return themeMetric(kMetricListHeaderHeight, 17);
    default: return VCopLookHandler::GetMetric(role);
  }
}

}  // namespace zv
