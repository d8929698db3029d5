// Keys and the mouse. The toolbox has numbers of its own for keys: the upper-case letter or digit
// that a key types, or one of ToolboxKey. Shortcuts are stored with them.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/ui/ui_types.h"

namespace zv {

class ResourceSource;

enum ToolboxKey : int16_t {
  kTabKey = 9,
  kReturnKey = 13,
  kSpaceKey = 32,
  kKeypad0Key = 128,  // to 137
  kHomeKey = 138,
  kEndKey,
  kPageUpKey,
  kPageDownKey,
  kLeftKey,
  kRightKey,
  kUpKey,
  kDownKey,
  kDeleteKey = 149,
  kForwardDeleteKey = 150,
  kEnterKey = 152,
  kEscapeKey,
  kHelpKey,
  kF13Key,       // to F15
  kF1Key = 158,  // to F12
};

// Of a virtual key code, with the user's keyboard; 0: the key has no number.
int16_t VirtualKeyToChar(uint8_t virtualKey);
// The item of 'STR#' 9000 with the name of a key; 0: it is shown by its character.
int16_t CharToVirtualKey(int16_t key);
int16_t ControlCharToKeyCode(int16_t character);  // the same of a typed control character

bool IsShiftKeyDown();
bool IsOptionKeyDown();
bool IsControlKeyDown();
bool IsCommandKeyDown();
bool IsContextualClick(const EventRecord& event);

// One step of following the mouse: waits until something changes. False: the button is up, or the
// user pressed Escape. The point is local to the window, or to the current port without one.
bool TrackMouseInWindowOld(WindowRef window, Point& local);
// The same, which comes back after 0.03 seconds and leaves the release of the button in the queue.
bool TrackMouseInWindow(WindowRef window, Point& local);

struct KeyShortcut {
  int32_t command;
  uint8_t key;
  uint8_t flags;  // bits 7 to 5 modifiers, 4 toggles, 3 to 1 options
};
// 'XKEY': whole entries only; none when it is missing.
std::vector<KeyShortcut> LoadKeyShortcuts(ResourceSource& source, int16_t id);

}  // namespace zv
