#pragma once

#include <cstdint>

#include "platform/base/types.h"

// What every user of windows, events, menus and controls shares: references,
// the classic event record, modifier bits, characters of keys, result codes.
namespace zv {

// Opaque objects below 2 GB: a reference cast to int32_t and back is the same
// reference, so it may travel through 32-bit places. The object's maker says
// who releases it.
struct WindowObject;
struct WindowGroupObject;
struct MenuObject;
struct ControlObject;
struct DialogObject;
struct DragObject;
struct EventObject;
struct EventTargetObject;
struct EventHandlerObject;
struct EventHandlerCallObject;
struct ScrapObject;

using WindowRef = WindowObject*;
using WindowGroupRef = WindowGroupObject*;
using MenuRef = MenuObject*;
using ControlRef = ControlObject*;
using DialogRef = DialogObject*;
using DragRef = DragObject*;
using EventRef = EventObject*;
using EventTargetRef = EventTargetObject*;
using EventHandlerRef = EventHandlerObject*;
using EventHandlerCallRef = EventHandlerCallObject*;
using ScrapRef = ScrapObject*;

enum EventKind : uint16_t {
  kNullEvent = 0,
  kMouseDown = 1,
  kMouseUp = 2,
  kKeyDown = 3,
  kKeyUp = 4,
  kAutoKey = 5,
  kUpdateEvent = 6,
  kActivateEvent = 8,
  kSystemEvent = 15,
  kHighLevelEvent = 23,
};

// The high byte of a system event's message says which one it is.
enum : uint32_t {
  kSuspendMessage = 0x01000000,
  kResumeMessage = 0x01000001,
  kMouseMovedMessage = 0xFA000000,
};

struct EventRecord {
  uint16_t what = kNullEvent;
  // Key events: character in the low byte, key code in the next one. Update and
  // activate events: the window. Application messages may put an address here.
  intptr_t message = 0;
  uint32_t when = 0;  // ticks; some application messages keep a reference here
  Point where{};      // global
  uint16_t modifiers = 0;
};

// Bit k of an event mask stands for kind k up to 15.
constexpr uint16_t kHighLevelEventMask = 0x0400;
constexpr uint16_t kEveryEvent = 0xFFFF;
constexpr uint16_t EventMaskOf(uint16_t what) {
  if (what == kHighLevelEvent) return kHighLevelEventMask;
  return what < 16 ? uint16_t(1u << what) : uint16_t(0);
}

enum EventModifiers : uint16_t {
  kActiveModifier = 0x0001,
  kButtonUpModifier = 0x0080,
  kCommandModifier = 0x0100,
  kShiftModifier = 0x0200,
  kCapsLockModifier = 0x0400,
  kOptionModifier = 0x0800,
  kControlModifier = 0x1000,
};

// Characters that keys without a printable one deliver.
enum KeyCharacter : uint8_t {
  kHomeCharacter = 1,
  kEnterCharacter = 3,
  kEndCharacter = 4,
  kHelpCharacter = 5,
  kBackspaceCharacter = 8,
  kTabCharacter = 9,
  kPageUpCharacter = 11,
  kPageDownCharacter = 12,
  kReturnCharacter = 13,
  kFunctionKeyCharacter = 16,
  kEscapeCharacter = 27,
  kLeftArrowCharacter = 28,
  kRightArrowCharacter = 29,
  kUpArrowCharacter = 30,
  kDownArrowCharacter = 31,
  kForwardDeleteCharacter = 127,
};

enum UiResult : int32_t {
  kUiParamErr = -50,  // also: no such property, item or handler
  kNoScrapFlavorErr = -102,
  kUserCanceledErr = -128,
  kDragNotAcceptedErr = -1857,
  kInvalidWindowErr = -5600,
  kEventNotHandledErr = -9874,
  kEventLoopTimedOutErr = -9875,
};

}  // namespace zv
