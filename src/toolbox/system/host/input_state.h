// What the user holds down and where the mouse is, apart from the events.
#pragma once

#include <cstdint>

#include "platform/ui/ui_events.h"
#include "toolbox/core/keys.h"

namespace zv::VSystem {

using zv::IsCommandKeyDown;
using zv::IsOptionKeyDown;
using zv::IsShiftKeyDown;
bool IsCapsLockDown();
bool IsNumLockDown();  // the key "Clear" of the keypad
bool IsAnyKeyDown(bool ignoreModifiers);

using zv::GetCaretTime;
inline uint32_t GetDoubleClickTime() { return GetDblTime(); }
inline int32_t GetTipDelay() { return 30; }  // ticks that the mouse must rest before a tip shows

using zv::GetGlobalMouse;
// Whether the button is down. `stillDown`: since the last click that was taken as an event; waits
// up to 0.03 seconds for a change, so loops that follow the mouse call it.
bool IsMouseStillDown(bool stillDown);
bool IsMouseStillDownWithoutControl(bool stillDown);  // and the control key is up
bool IsControlMouseStillDown(bool stillDown);         // and the control key is down

// 1, then one more for each click that follows soon enough at nearly the same place; 0 when the
// button was up already. Asking again for the same click gives the same answer.
int16_t CountClicks(Point global, uint32_t ticks, bool wasReleased);
Point GetLastClickPosition();  // global; (-32000, -32000) before the first click

}  // namespace zv::VSystem
