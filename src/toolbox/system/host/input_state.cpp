#include "toolbox/system/host/input_state.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>

#include "platform/ui/key_codes.h"

namespace zv::VSystem {
namespace {

constexpr uint8_t kKeypadPoint = 65;

bool IsDown(const KeyMap& keys, uint8_t key) { return keys[key / 8] >> key % 8 & 1; }

bool IsKeyDown(uint8_t key) {
  KeyMap keys;
  GetKeys(keys);
  return IsDown(keys, key);
}

// The modifiers, when the mouse is still held after a short wait.
std::optional<uint32_t> TrackHeldMouse() {
  constexpr double kWait = 0.03;
  Point place;
  uint32_t modifiers = 0;
  uint16_t result = 0;
  TrackMouseLocationWithOptions(nullptr, kMouseTrackingLeavesMouseUp, kWait, &place, &modifiers,
                                &result);
  if (result == kMouseTrackingUp || result == kMouseTrackingCancelled) return {};
  return modifiers;
}

bool IsMouseDown(bool stillDown, bool withControl) {
  std::optional<uint32_t> modifiers;
  if (stillDown) {
    modifiers = TrackHeldMouse();
  } else if (Button()) {
    modifiers = GetCurrentKeyModifiers();
  }
  return modifiers && ((*modifiers & kControlModifier) != 0) == withControl;
}

struct {
  Point place{-32000, -32000};
  uint32_t ticks = TickCount();
  int16_t repeats = 0;
} gLastClick;

bool IsRepeat(Point place, uint32_t ticks) {
  constexpr int kNear = 3;
  return std::abs(place.h - gLastClick.place.h) < kNear &&
         std::abs(place.v - gLastClick.place.v) < kNear && ticks - gLastClick.ticks < GetDblTime();
}

}  // namespace

bool IsCapsLockDown() { return IsKeyDown(kKeyCapsLock); }
bool IsNumLockDown() { return IsKeyDown(kKeyClear); }

bool IsAnyKeyDown(bool ignoreModifiers) {
  KeyMap keys;
  GetKeys(keys);
  for (uint8_t key = 0; key < std::size(keys) * 8; ++key) {
    const bool isModifier = (key >= kKeyShift && key <= 63) || key == kKeypadPoint;
    if (IsDown(keys, key) && !(ignoreModifiers && isModifier)) return true;
  }
  return false;
}

bool IsMouseStillDown(bool stillDown) { return Button() && (!stillDown || TrackHeldMouse()); }
bool IsMouseStillDownWithoutControl(bool stillDown) { return IsMouseDown(stillDown, false); }
bool IsControlMouseStillDown(bool stillDown) { return IsMouseDown(stillDown, true); }

int16_t CountClicks(Point global, uint32_t ticks, bool wasReleased) {
  if (wasReleased) return 0;
  if (global != gLastClick.place || ticks != gLastClick.ticks) {
    const int repeats = IsRepeat(global, ticks) ? gLastClick.repeats + 1 : 0;
    gLastClick = {global, ticks, static_cast<int16_t>(std::min(repeats, INT16_MAX - 1))};
  }
  return static_cast<int16_t>(gLastClick.repeats + 1);
}

Point GetLastClickPosition() { return gLastClick.place; }

}  // namespace zv::VSystem
