// Text in the fonts and colours of the system's look.
#pragma once

#include "platform/base/types.h"
#include "platform/draw/draw_types.h"
#include "platform/draw/fonts.h"

namespace zv {

struct CFString;

enum TextJustification : int16_t {
  kJustifyDefault = 0,  // by the system's line direction
  kJustifyCenter = 1,
  kJustifyRight = -1,
  kJustifyLeft = -2,
};

enum ThemeDrawState : uint32_t {
  kThemeStateInactive = 0,
  kThemeStateActive = 1,
  kThemeStatePressed = 2,
};

// `font` is a ThemeFontID. With `wrap`, size->h gives the width to wrap to. `baseline` is negative:
// the way from the bottom of the text up to its last baseline. Either may be null.
OSStatus GetThemeTextDimensions(const CFString* text, uint16_t font, uint32_t state, Boolean wrap,
                                Point* size, int16_t* baseline);

// In the foreground colour over what is there; the first line at the top of the box, which doesn't
// clip. `context` isn't used.
OSStatus DrawThemeTextBox(const CFString* text, uint16_t font, uint32_t state, Boolean wrap,
                          const Rect* box, int16_t justification, void* context);

// Shortens the text until it fits with "…" at its end.
OSStatus TruncateThemeText(CFString* text, uint16_t font, uint32_t state, int16_t width,
                           Boolean* truncated);

// Inactive and disabled forms follow their active one.
enum ThemeTextColor : int16_t {
  kTextColorDialogActive = 1,
  kTextColorDialogInactive = 2,
  kTextColorPushButtonActive = 12,
  kTextColorPushButtonInactive = 13,
  kTextColorMenuTitle = 31,
  kTextColorMenuTitleSelected = 32,
  kTextColorMenuTitleDisabled = 33,
  kTextColorMenuItem = 34,
  kTextColorMenuItemSelected = 35,
  kTextColorMenuItemDisabled = 36,
};
OSStatus SetThemeTextColor(int16_t color, int16_t depth, Boolean colorDevice);
OSStatus GetThemeTextColor(int16_t color, int16_t depth, Boolean colorDevice, RGBColor* out);

}  // namespace zv
