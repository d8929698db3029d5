// What looks are asked for: elements of the interface in their states, colours, fonts and sizes.
#pragma once

#include <cstdint>

namespace zv {

enum LookElement : int32_t {
  kPanelElement = 0,
  kEtchedLineElement = 1,
  kSunkenCaptionElement = 2,
  kFlatCaptionElement = 3,
  kTextFieldElement = 4,
  kMenuItemElement = 5,
  kSmallMenuItemElement = 6,
  kMenuSeparatorElement = 7,
  kMenuTitleElement = 8,
  kButtonElement = 9,
  kFlatButtonElement = 10,  // as a button, but only while it is pushed or on
  kCaptionElement = 11,
  kRadioButtonElement = 12,
  kCheckBoxElement = 13,
  kGripElement = 14,
  kSeparatorElement = 15,
  kRaisedFrameElement = 16,
  kSunkenFrameElement = 17,
  kGroupFrameElement = 18,
  kTrackElement = 19,
  kPageTrackElement = 20,
  kRaisedBoxElement = 21,
  kThumbElement = 22,
  kNoElement23 = 23,
  kBoxElement24 = 24,
  kBoxElement25 = 25,
  kLeftArrowElement = 26,
  kRightArrowElement = 27,
  kUpArrowElement = 28,
  kDownArrowElement = 29,
  kPopUpArrowElement = 30,
  kShadeElement = 31,
  kPopUpElement = 32,
  kPopUpFaceElement = 33,
  kComboBoxElement = 34,
  kNarrowPopUpFaceElement = 35,
  kScrollBarElement = 36,  // with a ScrollBarState
  kMenuBarElement = 37,
  kHeaderButtonElement = 39,  // to 41; with HeaderButtonFlags as an int32_t
  kBevelButtonElement = 44,
};

enum ElementState : int32_t {
  kElementNormal = 0,
  kElementChecked = 1,
  kElementMixed = 2,
  kElementPushed = -100,
  kElementPushedChecked = -99,
  kElementPushedMixed = -97,
  kElementDisabled = -96,
  kElementDisabledChecked = -95,
  kElementDisabledMixed = -94,
  kElementInactive = -93,  // of scroll bars in windows behind
};
constexpr bool IsPushed(int32_t state) {
  return state == kElementPushed || state == kElementPushedChecked || state == kElementPushedMixed;
}
constexpr bool IsDisabled(int32_t state) {
  return state >= kElementDisabled && state <= kElementDisabledMixed;
}

// 0 to 10 are greys from white to black; see LookRole.
enum LookColor : int32_t {
  kRedRole = 11,
  kGreenRole = 12,
  kBlueRole = 13,
  kFaceRole = 17,
  kLightEdgeRole = 20,
  kShadowEdgeRole = 21,
  kPushedTrackRole = 22,
  kTrackRole = 23,
  kTextRole = 25,
  kButtonTextRole = 26,
  kFieldRole = 27,
  kPushedTextRole = 28,
  kDisabledTextRole = 29,
  kPushedFaceRole = 30,  // and of selected texts
  kMenuTextRole = 31,
  kSelectedMenuTextRole = 32,
  kMenuRole = 33,
  kSelectedMenuRole = 34,
  kSelectionBehindRole = 60,  // of rows, while something else has the focus
  kSelectedRowTextRole = 61,
  kSelectionRole = 62,
  kGreyTextRole = 65,
};

enum LookFont : int32_t {
  kMenuFont = 0,
  kSmallMenuFont = 1,
  kButtonFont = 2,
  kSmallButtonFont = 3,
  kLabelFont = 4,
  kSmallFont = 5,
  kApplicationFontRole = 6,
  kSystemFontRole = 7,
};

// Pixels, or flags.
enum LookMetric : int32_t {
  kProportionalThumbMetric = 0,
  kScrollBarThicknessMetric = 2,
  kThumbLengthMetric = 3,     // of the shortest one
  kWholeScrollBarMetric = 6,  // the look draws bars as one element
  kListHeaderHeightMetric = 12,
};

// What elements get beside their state.

struct ScrollBarState {
  int64_t value = 0, maximum = 0, page = 0;  // see VScrollBar
  enum class Pressed { kNothing, kFirstArrow, kSecondArrow, kThumb } pressed = Pressed::kNothing;
};

enum HeaderButtonFlag : int32_t {
  kHeaderSortsUp = 1,
  kHeaderSortsDown = 2,
  kHeaderHasLeftNeighbour = 4,
  kHeaderHasRightNeighbour = 8,
};

}  // namespace zv
