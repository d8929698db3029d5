// Theme drawing: the elements of the light look that buttons, frames, tracks, tabs and menus share.
//
// Every call works in the current port and leaves its drawing state as it was.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/theme_text.h"
#include "platform/ui/ui_types.h"

namespace zv {

// With ThemeDrawState of theme_text.h these are all states.
enum ThemeUnavailableState : uint32_t {
  kThemeStateUnavailable = 7,
  kThemeStateUnavailableInactive = 8,
};

enum ThemeButtonKind : uint16_t {
  kThemePushButton = 0,
  kThemeCheckBox = 1,
  kThemeRadioButton = 2,
  kThemeBevelButton = 3,
  kThemeArrowButton = 4,
  kThemePopupButton = 5,
  kThemeDisclosure = 6,  // value 0 closed, 1 open
  kThemeSmallBevelButton = 8,
  kThemeListHeader = 10,
  kThemeRoundButton = 11,
  kThemeLargeRoundButton = 12,
  kThemeSmallCheckBox = 13,
  kThemeSmallRadioButton = 14,
  kThemeRoundedBevelButton = 15,
  kThemeMiniCheckBox = 19,
  kThemeMiniRadioButton = 20,
  kThemeSmallPushButton = 26,
  kThemeMiniPushButton = 27,
};

enum ThemeAdornment : uint16_t {
  kThemeAdornDefault = 0x01,
  kThemeAdornFocus = 0x04,
  kThemeAdornDisclosureLeft = 0x10,
  kThemeAdornHeaderLeftNeighbor = 0x40,
  kThemeAdornArrowOnly = 0x80,  // pop-up buttons; a right neighbour for list headers
  kThemeAdornSortUp = 0x100,    // list headers; a down arrow for arrow buttons
};

struct ThemeButtonDrawInfo {
  uint32_t state = kThemeStateActive;
  uint16_t value = 0;  // 0 off, 1 on, 2 mixed
  uint16_t adornment = 0;
};

using ThemeEraseUPP = void (*)(const Rect* bounds, intptr_t userData, int16_t depth,
                               Boolean isColorDevice);
using ThemeButtonDrawUPP = void (*)(const Rect* content, uint16_t kind,
                                    const ThemeButtonDrawInfo* info, intptr_t userData,
                                    int16_t depth, Boolean isColorDevice);
using ThemeTabTitleDrawUPP = void (*)(const Rect* title, uint16_t style, uint16_t direction,
                                      int16_t depth, Boolean isColorDevice, intptr_t userData);
inline ThemeButtonDrawUPP NewThemeButtonDrawUPP(ThemeButtonDrawUPP function) { return function; }

OSStatus DrawThemeButton(const Rect* bounds, uint16_t kind, const ThemeButtonDrawInfo* info,
                         const ThemeButtonDrawInfo* previous, ThemeEraseUPP erase,
                         ThemeButtonDrawUPP label, intptr_t userData);
// Content grows pixel by pixel with the button. Background is what is painted.
OSStatus GetThemeButtonContentBounds(const Rect* bounds, uint16_t kind,
                                     const ThemeButtonDrawInfo* info, Rect* content);
OSStatus GetThemeButtonBackgroundBounds(const Rect* bounds, uint16_t kind,
                                        const ThemeButtonDrawInfo* info, Rect* background);

// Frames lie 1 pixel outside the rectangle, the focus ring 3. The caller erases a ring.
OSStatus DrawThemeEditTextFrame(const Rect* rect, uint32_t state);
OSStatus DrawThemeListBoxFrame(const Rect* rect, uint32_t state);
OSStatus DrawThemeFocusRect(const Rect* rect, Boolean hasFocus);
OSStatus DrawThemePrimaryGroup(const Rect* rect, uint32_t state);
OSStatus DrawThemeSeparator(const Rect* rect, uint32_t state);

enum ThemeTabStyle : uint16_t {
  kTabOther = 0,
  kTabOtherPressed = 1,
  kTabOtherInactive = 2,
  kTabFront = 3,
  kTabFrontInactive = 4,
  kTabOtherUnavailable = 5,
  kTabFrontUnavailable = 6,
};
enum ThemeTabDirection : uint16_t { kTabAbove = 0, kTabBelow = 1, kTabRight = 2, kTabLeft = 3 };
OSStatus DrawThemeTab(const Rect* rect, uint16_t style, uint16_t direction,
                      ThemeTabTitleDrawUPP title, intptr_t userData);
OSStatus DrawThemeTabPane(const Rect* rect, uint32_t state);

enum ThemeTrackKind : uint16_t {
  kThemeScrollBarTrack = 0,
  kThemeSliderTrack = 2,
  kThemeProgressTrack = 3,
  kThemeSmallSliderTrack = 6,
  kThemeLargeProgressTrack = 7,
};
enum ThemeTrackAttribute : uint16_t {
  kTrackHorizontal = 1,
  kTrackRightToLeft = 2,
  kTrackShowThumb = 4,
};
enum ThemeTrackEnable : uint8_t {
  kTrackActive = 0,
  kTrackDisabled = 1,
  kTrackNothingToScroll = 2,
  kTrackInactive = 3,
};
enum ThemeTrackPress : uint8_t { kPressThumb = 8, kPressFirstArrow = 33, kPressSecondArrow = 66 };

struct ThemeTrackDrawInfo {
  uint16_t kind = kThemeScrollBarTrack;
  Rect bounds{};
  int32_t min = 0, max = 0, value = 0;
  uint16_t attributes = 0;
  uint8_t enableState = kTrackActive;
  uint8_t pressState = 0;
  int32_t viewSize = 0;        // scroll bars: length of the thumb; 0: the shortest
  uint8_t thumbDirection = 0;  // sliders: 0 plain, 1 up or left, 2 down or right
  uint8_t phase = 0;           // progress bars without an end
};
OSStatus DrawThemeTrack(const ThemeTrackDrawInfo* info, RgnHandle ghostThumb, ThemeEraseUPP erase,
                        intptr_t userData);
// The part of a control (ui_controls.h) under the point: page or thumb; false outside.
Boolean HitTestThemeTrack(const ThemeTrackDrawInfo* info, Point point, int16_t* part);
OSStatus GetThemeTrackThumbRect(const ThemeTrackDrawInfo* info, Rect* thumb);
// The value when the thumb is dragged so many pixels away from where it is now.
int32_t GetThemeTrackLiveValue(const ThemeTrackDrawInfo* info, int32_t moved);

// `track` becomes what lies between the arrows.
OSStatus DrawThemeScrollBarArrows(const Rect* bounds, uint8_t enableState, uint8_t pressState,
                                  Boolean horizontal, Rect* track);
Boolean HitTestThemeScrollBarArrows(const Rect* bounds, uint8_t enableState, uint8_t pressState,
                                    Boolean horizontal, Point point, Rect* track, int16_t* part);
OSStatus GetThemeScrollBarTrackRect(const Rect* bounds, Boolean horizontal, Rect* track);

enum ThemeArrowOrientation : uint16_t { kArrowLeft = 0, kArrowDown = 1, kArrowRight, kArrowUp };
// A triangle in the port's foreground colour; sizes 0 to 3.
OSStatus DrawThemePopupArrow(const Rect* bounds, uint16_t orientation, uint16_t size,
                             uint32_t state, ThemeEraseUPP erase, intptr_t userData);

enum ThemeMenuItemType : uint16_t {
  kThemeItemPlain = 0,
  kThemeItemHierarchical = 1,
  kThemeItemFirst = 256,
  kThemeItemLast = 512,
};
enum ThemeMenuState : uint16_t { kMenuNormal = 0, kMenuSelected = 1, kMenuDisabled = 3 };
using MenuItemDrawingUPP = void (*)(const Rect* bounds, int16_t depth, Boolean isColorDevice,
                                    intptr_t userData);
using MenuTitleDrawingUPP = MenuItemDrawingUPP;

OSStatus DrawThemeMenuBarBackground(const Rect* rect, uint16_t state, uint32_t attributes);
OSStatus DrawThemeMenuTitle(const Rect* bar, const Rect* title, uint16_t state, uint32_t attributes,
                            MenuTitleDrawingUPP drawer, intptr_t userData);
OSStatus DrawThemeMenuBackground(const Rect* menu, uint16_t menuType);
// `menu` and its top and bottom say where the item lies in the whole menu.
OSStatus DrawThemeMenuItem(const Rect* menu, const Rect* item, int16_t top, int16_t bottom,
                           uint16_t state, uint16_t type, MenuItemDrawingUPP drawer,
                           intptr_t userData);
OSStatus DrawThemeMenuSeparator(const Rect* item);
OSStatus GetThemeMenuSeparatorHeight(int16_t* height);

// Set the current port's back or fore colour; negative and positive brush numbers.
OSStatus SetThemeBackground(int16_t brush, int16_t depth, Boolean isColorDevice);
OSStatus SetThemePen(int16_t brush, int16_t depth, Boolean isColorDevice);
OSStatus GetThemeBrushAsColor(int16_t brush, int16_t depth, Boolean isColorDevice, RGBColor* out);

struct ThemeDrawingStateRecord;
using ThemeDrawingState = ThemeDrawingStateRecord*;
OSStatus GetThemeDrawingState(ThemeDrawingState* out);
OSStatus NormalizeThemeDrawingState();  // black on white, pen 1 x 1, copy
OSStatus SetThemeDrawingState(ThemeDrawingState state, Boolean disposeNow);
OSStatus DisposeThemeDrawingState(ThemeDrawingState state);

enum ThemeMetric : uint32_t {
  kMetricScrollBarWidth = 0,
  kMetricSmallScrollBarWidth = 1,
  kMetricListHeaderHeight = 20,
  kMetricDisclosureHeight = 25,
  kMetricDisclosureWidth = 26,
  kMetricPopupButtonHeight = 30,
  kMetricLargeRoundButtonSize = 40,
  kMetricMenuMarkColumnWidth = 63,
  kMetricMenuMarkIndent = 65,
  kMetricMenuTextLeading = 66,
  kMetricMenuTextTrailing = 67,
};
OSStatus GetThemeMetric(uint32_t metric, int32_t* out);  // unknown ones fail
OSStatus GetThemeScrollBarThumbStyle(uint16_t* style);
OSStatus GetThemeAccentColors(CTabHandle* out);  // the theme has none: fails

}  // namespace zv
