/*
 * Translates between virtual key codes, the toolbox's key numbers and items of the list of key
 * names, and reads modifier keys, mouse tracking and stored shortcuts. The translations look in
 * constant tables first or alone, through NumberOf, and answer 0 for what they don't know. Only
 * VirtualKeyToChar goes on to the keyboard layout when its table has no entry. The two tracking
 * functions are meant for a loop: one call is one step, and false ends the loop.
 */
#include "toolbox/core/keys.h"

#include <algorithm>
#include <array>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/keyboard_layouts.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/resource_source.h"

namespace zv {
namespace {

// One row of a table: `from` is searched for, `to` is the answer.
struct KeyNumber {
  int16_t from, to;
};

// Virtual key codes to the toolbox's keys.
constexpr KeyNumber kFixedKeys[] = {{18, '1'},
                                    {19, '2'},
                                    {20, '3'},
                                    {21, '4'},
                                    {23, '5'},
                                    {22, '6'},
                                    {26, '7'},
                                    {28, '8'},
                                    {25, '9'},
                                    {29, '0'},
                                    {44, '='},
                                    {65, '.'},
                                    {67, '*'},
                                    {69, '+'},
                                    {75, '/'},
                                    {78, '-'},
                                    {82, kKeypad0Key},
                                    {83, kKeypad0Key + 1},
                                    {84, kKeypad0Key + 2},
                                    {85, kKeypad0Key + 3},
                                    {86, kKeypad0Key + 4},
                                    {87, kKeypad0Key + 5},
                                    {88, kKeypad0Key + 6},
                                    {89, kKeypad0Key + 7},
                                    {91, kKeypad0Key + 8},
                                    {92, kKeypad0Key + 9},
                                    {kKeyReturn, kReturnKey},
                                    {kKeyTab, kTabKey},
                                    {kKeySpace, kSpaceKey},
                                    {kKeyBackspace, kDeleteKey},
                                    {52, kEnterKey},
                                    {kKeyEnter, kEnterKey},
                                    {kKeyEscape, kEscapeKey},
                                    {kKeyHelp, kHelpKey},
                                    {kKeyHome, kHomeKey},
                                    {kKeyPageUp, kPageUpKey},
                                    {kKeyForwardDelete, kForwardDeleteKey},
                                    {kKeyEnd, kEndKey},
                                    {kKeyPageDown, kPageDownKey},
                                    {kLeftArrowKey, kLeftKey},
                                    {kRightArrowKey, kRightKey},
                                    {kDownArrowKey, kDownKey},
                                    {kUpArrowKey, kUpKey},
                                    {122, kF1Key},
                                    {120, kF1Key + 1},
                                    {99, kF1Key + 2},
                                    {118, kF1Key + 3},
                                    {96, kF1Key + 4},
                                    {97, kF1Key + 5},
                                    {98, kF1Key + 6},
                                    {100, kF1Key + 7},
                                    {101, kF1Key + 8},
                                    {109, kF1Key + 9},
                                    {103, kF1Key + 10},
                                    {111, kF1Key + 11},
                                    {105, kF13Key},
                                    {107, kF13Key + 1},
                                    {113, kF13Key + 2}};

// Their names in the list of key names.
constexpr KeyNumber kKeyNames[] = {
    {kTabKey, 30},           {kReturnKey, 37}, {kSpaceKey, 31},    {kHomeKey, 22},
    {kEndKey, 23},           {kPageUpKey, 24}, {kPageDownKey, 25}, {kLeftKey, 26},
    {kRightKey, 27},         {kUpKey, 28},     {kDownKey, 29},     {kDeleteKey, 33},
    {kForwardDeleteKey, 21}, {kEnterKey, 34},  {kEscapeKey, 35},   {kHelpKey, 20}};

// Typed control characters to items of the same list as in kKeyNames: 9 gives 30, as kTabKey does,
// and 27 gives 35, as kEscapeKey does.
constexpr KeyNumber kControlCharacters[] = {{3, 34},  {8, 37},  {9, 30},  {13, 37}, {27, 35},
                                            {28, 26}, {29, 27}, {30, 28}, {31, 29}, {32, 31}};

// The first row that matches wins. As 0 means that nothing was found, no row may have 0 as its
// answer; callers test the result as a truth value.
template <size_t N>
int16_t NumberOf(const KeyNumber (&keys)[N], int16_t from) {
  const auto found = std::ranges::find(keys, from, &KeyNumber::from);
  return found == std::end(keys) ? int16_t{0} : found->to;
}

bool IsKeyDown(KeyCode key) {
  KeyMap keys;
  GetKeys(keys);
  // The map holds one bit for a key, lowest bit first within a byte: key 58 is bit 2 of byte 7.
  // The operators bind as %, then >>, then &.
  return keys[key / 8] >> key % 8 & 1;
}

// Whatever is neither a release nor a cancellation counts as held, a time-out included.
bool IsStillHeld(uint16_t trackingResult) {
  return trackingResult != kMouseTrackingUp && trackingResult != kMouseTrackingCancelled;
}

}  // namespace

int16_t VirtualKeyToChar(uint8_t virtualKey) {
  // Drops the top bit, so that 0x92 is looked up as 18 and gives '1'. The code also has to stay
  // below the modifier bits that are joined to it further down.
  virtualKey &= 0x7F;
  // The table comes before the layout, so these keys keep their numbers whatever the user's
  // keyboard types with them.
  if (const int16_t fixed = NumberOf(kFixedKeys, virtualKey)) return fixed;
  KeyboardLayoutRef layout;
  KLGetCurrentKeyboardLayout(&layout);
  uint32_t state = 0;
  // With Shift a letter key types its upper-case form, which is the form that toolbox numbers use.
  // The state starts at 0 and is thrown away, so a dead key has no effect on the next call. Only
  // the low byte of the answer is kept.
  const uint8_t typed =
      KeyTranslate(layout->keys, static_cast<uint16_t>(kShiftModifier | virtualKey), &state);
  const bool isKey = (typed >= '0' && typed <= '9') || (typed >= 'A' && typed <= 'Z');
  return isKey ? typed : int16_t{0};
}

int16_t CharToVirtualKey(int16_t key) {
  // F13 to F15 are numbered below F1, at 155 to 157, but their names follow that of F12: 155 gives
  // 17, while 158 (F1) gives 5 and 169 (F12) gives 16. Both ranges must be tested before the
  // table, which has no rows for them.
  if (key >= kF13Key && key < kF1Key) return static_cast<int16_t>(key - kF13Key + 17);
  if (key >= kF1Key && key < kF1Key + 12) return static_cast<int16_t>(key - kF1Key + 5);
  return NumberOf(kKeyNames, key);
}

int16_t ControlCharToKeyCode(int16_t character) { return NumberOf(kControlCharacters, character); }

bool IsShiftKeyDown() { return IsKeyDown(kKeyShift); }
bool IsOptionKeyDown() { return IsKeyDown(kKeyOption); }
bool IsControlKeyDown() { return IsKeyDown(kKeyControl); }
bool IsCommandKeyDown() { return IsKeyDown(kKeyCommand); }

bool IsContextualClick(const EventRecord& event) {
  constexpr uint16_t kLastClassicEvent = 15;
  // The comparison comes first, so the system is asked only about events numbered up to 15.
  return event.what <= kLastClassicEvent && IsShowContextualMenuClick(&event);
}

bool TrackMouseInWindowOld(WindowRef window, Point& local) {
  // With the button already up there is nothing to wait for, and the point is left as it was.
  if (!Button()) return false;
  // The null port in the tracking call below means the current port, so this choice decides whose
  // coordinates the point is in. The port stays set after the return.
  if (window) SetPortWindowPort(window);
  uint16_t result;
  // The result is looked at only after a call without error, since otherwise it may never have
  // been set.
  return TrackMouseLocation(nullptr, &local, &result) == 0 && IsStillHeld(result);
}

bool TrackMouseInWindow(WindowRef window, Point& local) {
  constexpr double kStep = 0.03;
  if (!Button()) return false;
  if (window) SetPortWindowPort(window);
  uint32_t modifiers;
  uint16_t result;
  // When the step passes without a change, the answer is still true, so the caller's loop gets a
  // turn while the mouse rests. The modifiers are asked for only because the call has a parameter
  // for them.
  const OSStatus error = TrackMouseLocationWithOptions(nullptr, kMouseTrackingLeavesMouseUp, kStep,
                                                       &local, &modifiers, &result);
  return error == 0 && IsStillHeld(result);
}

std::vector<KeyShortcut> LoadKeyShortcuts(ResourceSource& source, int16_t id) {
  constexpr size_t kEntrySize = 6;
  std::vector<KeyShortcut> shortcuts;
  const Handle stored = source.GetResource("XKEY"_4, id);
  if (!stored) return shortcuts;
  ByteReader reader(*stored, GetHandleSize(stored));
  // Both the stored count and the bytes left limit the loop. A resource of 17 bytes that claims 5
  // entries has 15 bytes behind the count and gives 2 entries; the last 3 bytes are ignored.
  for (int32_t count = reader.U16(); count > 0 && reader.Left() >= kEntrySize; --count) {
    // Braces evaluate from left to right, so the reads follow the stored order: four bytes of
    // command, then key, then flags. Plain call arguments would not promise that.
    shortcuts.push_back({reader.S32(), reader.U8(), reader.U8()});
  }
  source.ReleaseResource(stored);
  return shortcuts;
}

}  // namespace zv
