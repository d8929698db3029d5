// Controls of the platform: push buttons, check boxes, radio buttons, scroll bars, pop-up buttons
// and list boxes. All others are drawn by the program itself.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_lists.h"
#include "platform/ui/ui_types.h"

namespace zv {

enum ControlDefinition : int16_t {
  kPushButtonProc = 0,
  kCheckBoxProc = 1,
  kRadioButtonProc = 2,
  kPushButtonWindowFontProc = 8,
  kCheckBoxWindowFontProc = 9,
  kRadioButtonWindowFontProc = 10,
  kScrollBarProc = 16,
  kThemePushButtonProc = 368,
  kThemeScrollBarProc = 384,
  kThemeLiveScrollBarProc = 386,
  kPopupButtonProc = 1008,  // the minimum is the menu's id
  kPopupButtonFixedProc = 1017,
};

enum ControlPart : int16_t {
  kNoPart = 0,
  kButtonPart = 10,
  kCheckBoxPart = 11,  // radio buttons too
  kUpButtonPart = 20,
  kDownButtonPart = 21,
  kPageUpPart = 22,
  kPageDownPart = 23,
  kListBoxPart = 24,
  kThumbPart = 129,
  kInactivePart = 255,  // as highlight: disabled
};

using ControlActionUPP = void (*)(ControlRef control, int16_t part);
// Calls the control's own action.
inline const ControlActionUPP kOwnControlAction = reinterpret_cast<ControlActionUPP>(intptr_t{-1});

// Local coordinates. The control joins the window's root control and is drawn when visible.
ControlRef NewControl(WindowRef window, const Rect* bounds, ConstStr255Param title, Boolean visible,
                      int16_t value, int16_t minimum, int16_t maximum, int16_t definition,
                      intptr_t refCon);
// A list in a frame, which takes the keyboard focus; see ui_lists.h. It has one column, no rows and
// a vertical scroll bar.
ControlRef NewListBox(WindowRef window, const Rect* bounds, Point cellSize, ListDrawerUPP drawer,
                      Boolean visible);
ListRef GetListBoxList(ControlRef control);  // null for other controls
void DisposeControl(ControlRef control);
Boolean IsValidControlHandle(ControlRef control);

// Deactivating the root control dims all others.
OSErr GetRootControl(WindowRef window, ControlRef* out);
WindowRef GetControlOwner(ControlRef control);

void ShowControl(ControlRef control);
void HideControl(ControlRef control);
OSErr SetControlVisibility(ControlRef control, Boolean visible, Boolean draw);
Boolean IsControlVisible(ControlRef control);
void MoveControl(ControlRef control, int16_t h, int16_t v);
void SetControlBounds(ControlRef control, const Rect* bounds);
Rect* GetControlBounds(ControlRef control, Rect* out);

// Values are held between minimum and maximum.
int16_t GetControlValue(ControlRef control);
void SetControlValue(ControlRef control, int16_t value);
int32_t GetControl32BitValue(ControlRef control);
void SetControl32BitValue(ControlRef control, int32_t value);
void SetControl32BitMinimum(ControlRef control, int32_t minimum);
int32_t GetControl32BitMaximum(ControlRef control);
void SetControl32BitMaximum(ControlRef control, int32_t maximum);
int32_t GetControlViewSize(ControlRef control);
void SetControlViewSize(ControlRef control, int32_t size);  // 0: the shortest thumb

int16_t GetControlHilite(ControlRef control);
void HiliteControl(ControlRef control, int16_t part);  // 0 normal, kInactivePart disabled
OSStatus EnableControl(ControlRef control);
OSStatus DisableControl(ControlRef control);
Boolean IsControlEnabled(ControlRef control);
OSErr ActivateControl(ControlRef control);
OSErr DeactivateControl(ControlRef control);
Boolean IsControlActive(ControlRef control);

void GetControlTitle(ControlRef control, StringPtr title);
struct ControlFontStyleRec {
  int16_t flags = 0;  // 1 font, 2 face, 4 size, 64 justification
  int16_t font = 0;
  int16_t size = 0;
  int16_t style = 0;
  int16_t just = 0;
};
OSErr SetControlFontStyle(ControlRef control, const ControlFontStyleRec* style);
intptr_t GetControlReference(ControlRef control);
void SetControlAction(ControlRef control, ControlActionUPP action);
// Sent, when not 0, by a click that the window's standard handler tracked.
void SetControlCommandID(ControlRef control, uint32_t commandID);

// The active control under a local point, and its part.
int16_t FindControl(Point local, WindowRef window, ControlRef* control);
int16_t TestControl(ControlRef control, Point local);
// Follows the mouse until its release. Arrows and pages repeat the action; so does a live thumb,
// with the value already set. The part in which the button was released, or 0.
int16_t TrackControl(ControlRef control, Point local, ControlActionUPP action);

// Drawn in the current port when that is another one than the window's.
void Draw1Control(ControlRef control);
void DrawControls(WindowRef window);
void UpdateControls(WindowRef window, RgnHandle local);

OSStatus SetControlProperty(ControlRef control, uint32_t creator, uint32_t tag, int32_t size,
                            const void* data);
OSStatus GetControlProperty(ControlRef control, uint32_t creator, uint32_t tag, int32_t size,
                            int32_t* actualSize, void* data);

OSStatus SetWindowDefaultButton(WindowRef window, ControlRef button);  // null: none
OSStatus SetWindowCancelButton(WindowRef window, ControlRef button);
OSErr SetKeyboardFocus(WindowRef window, ControlRef control, int16_t part);  // part 0: none
// A key for the focused control, or Return and Escape for the default and cancel buttons.
int16_t HandleControlKey(ControlRef control, uint16_t keyCode, uint16_t character,
                         uint16_t modifiers);

}  // namespace zv
