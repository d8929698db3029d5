// The queue: activations, what the user did, Apple events and last the windows to be drawn. Input
// becomes an event only when it is taken, so that nested loops can follow it as it was made.
#include <algorithm>
#include <deque>
#include <functional>

#include "platform/base/plain_letters.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/escape_key.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/socket_waits.h"
#include "platform/ui/ui_banner.h"
#include "platform/ui/ui_event_targets.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_menu_list.h"
#include "platform/ui/ui_modal.h"
#include "platform/ui/ui_window_list.h"

namespace zv {
namespace {

// Five sources are merged into one stream of events, tried in a fixed order by NextQueued:
// activations, events given back, raw host input, posted events and windows that need drawing.
// WaitForEvent repeats that look until something matches the caller's filter or the time is up,
// and ReceiveNextEvent, WaitNextEvent and EventAvail are built on it. Host input stays in the
// host's own queue until a filter matches it, so the tracking calls and the Escape search can read
// the same input directly. Both sides share gTrackingPress, which lets tracking report a release
// that was already taken as an event. ConvertEventRefToEventRecord turns events into classic
// records for loops that use a mask.
constexpr uint32_t kDoubleClickTicks = 30, kCaretTicks = 32;
constexpr int kDragDistance = 3;
constexpr double kMicrosecondsPerSecond = 1e6;

// Each entry owns one reference to its event. Whoever takes an entry out has to release it or pass
// it on.
std::deque<EventRef> gActivations, gReturned, gPosted;
bool gTrackingPress = false;  // a press was taken whose release no tracking has told yet

// The caller owns the reference that comes back, and either releases it or moves it into a queue.
EventRef MakeEvent(uint32_t eventClass, uint32_t kind) {
  EventRef event;
  CreateEvent(eventClass, kind, &event);
  return event;
}

// No class: input that makes no event by itself.
EventTypeSpec TypeOf(const HostInput& input) {
  switch (input.kind) {
    case HostInputKind::kMouseMoved:
      // A move with a button held is a drag, so a filter has to name both kinds to see all
      // movement.
      return {kMouseEvents, input.buttons ? kMouseEventDragged : kMouseEventMoved};
    case HostInputKind::kButtonDown: return {kMouseEvents, kMouseEventDown};
    case HostInputKind::kButtonUp: return {kMouseEvents, kMouseEventUp};
    case HostInputKind::kWheel: return {kMouseEvents, kMouseEventWheel};
    case HostInputKind::kKeyDown:
      // A key that opens a menu is announced as a press, so that a loop asking for presses alone
      // still finds it. MakeInputEvent has to agree with this and build a press for it.
      if (UiMenuOfKey(input)) return {kMouseEvents, kMouseEventDown};
      return {kKeyboardEvents, kKeyEventDown};
    case HostInputKind::kKeyRepeat: return {kKeyboardEvents, kKeyEventRepeat};
    case HostInputKind::kKeyUp: return {kKeyboardEvents, kKeyEventUp};
    case HostInputKind::kModifiers: return {kKeyboardEvents, kKeyEventModifiers};
    case HostInputKind::kText: return {kTextEvents, kTextEventUnicodeForKey};
    case HostInputKind::kComposing:
    case HostInputKind::kComposed: return {kTextEvents, kTextEventUpdateInput};
    default: return {0, 0};
  }
}

// Of the nearest letter, when the character has none itself.
uint8_t ByteOfCharacter(char16_t character) {
  // The character itself is tried first, then its plain letter. A zero or a letter that the system
  // encoding can't express is passed over, and '?' is the answer when both fail. Of a longer
  // encoding only the first byte is used.
  for (const char16_t letter : {character, PlainLetterOf(character)}) {
    std::string bytes;
    if (letter && TextFromUnicode({&letter, 1}, CFStringGetSystemEncoding(), bytes) &&
        !bytes.empty())
      return static_cast<uint8_t>(bytes[0]);
  }
  return '?';
}

void SetText(EventRef event, uint32_t name, std::u16string_view text) {
  // The size is in bytes, two for each UTF-16 unit: "ab" is stored as 4.
  SetEventParameter(event, name, "utxt"_4, static_cast<int32_t>(text.size() * 2), text.data());
}

void SetKeyParameters(EventRef event, const HostInput& input) {
  std::u16string text = input.text;
  // A character tied to the key code wins over the text the host sent and replaces it, so that the
  // byte and the Unicode parameter agree. Without one, the byte comes from the first unit of the
  // text. With no text either, it stays 0.
  uint8_t character = CharacterOfKey(input.keyCode);
  if (character)
    text = character;
  else if (!text.empty())
    character = ByteOfCharacter(text[0]);
  SetEventValue(event, kParamKeyCode, "magn"_4, uint32_t{input.keyCode});
  SetEventValue(event, kParamKeyCharacter, "TEXT"_4, character);
  SetText(event, kParamKeyUnicode, text);
}

void SetTextParameters(EventRef event, const HostInput& input) {
  SetText(event, kParamText, input.text);
  SetText(event, kParamKeyUnicode, input.text);  // for those who read keys
  // Text from an input method says how much of it is settled, 0 while it is being composed and -1
  // once it is confirmed. It carries no key event, which is why it never becomes a classic record.
  if (input.kind != HostInputKind::kText) {
    constexpr int32_t kOpen = 0, kConfirmed = -1;
    const bool composing = input.kind == HostInputKind::kComposing;
    return SetEventValue(event, kParamTextFixedLength, "long"_4, composing ? kOpen : kConfirmed);
  }
  // Plain text takes a key event along, because classic loops know typing only as keys.
  // ConvertEventRefToEventRecord reads kind, modifiers and character from this inner event.
  EventRef key = MakeEvent(kKeyboardEvents, kKeyEventDown);
  SetKeyParameters(key, input);
  SetEventValue(key, kParamModifiers, "magn"_4, uint32_t{input.modifiers});
  SetEventValue(event, kParamKeyboardEvent, "evrf"_4, key);
  ReleaseEvent(key);
}

// A press on the title of the menu that the key opens.
HostInput PressOfKey(HostInput key) {
  const Rect title = UiTitleOfMenu(UiMenuOfKey(key));
  key.kind = HostInputKind::kButtonDown;
  // The top left corner of the title, in the order vertical, horizontal.
  key.where = {title.top, title.left};
  // The key's modifiers are dropped, since a control bit left in would make the press look like a
  // click for a contextual menu.
  key.modifiers = 0;
  key.button = key.clickCount = 1;
  return key;
}

EventRef MakeInputEvent(const HostInput& input) {
  const EventTypeSpec type = TypeOf(input);
  if (type.eventKind == kMouseEventDown && type.eventClass == kMouseEvents) {
    const bool isKey = input.kind == HostInputKind::kKeyDown;
    // The call goes one level deep: PressOfKey changes the kind to a button press, so the inner
    // call has isKey false. That inner call also notes false, so the note for the key has to come
    // after it to be the one that lasts.
    const EventRef press = isKey ? MakeInputEvent(PressOfKey(input)) : nullptr;
    UiNoteMenuKey(isKey);
    if (press) return press;
  }
  EventRef event = MakeEvent(type.eventClass, type.eventKind);
  SetEventTime(event, input.when);
  SetEventValue(event, kParamMouseLocation, "hipt"_4,
                HIPoint{static_cast<float>(input.where.h), static_cast<float>(input.where.v)});
  // The bit is set when the first button is not held: buttons 0 or 2 set it, 1 or 3 leave it
  // clear.
  const uint32_t buttonUp = input.buttons & 1 ? 0 : kButtonUpModifier;
  SetEventValue(event, kParamModifiers, "magn"_4, input.modifiers | buttonUp);
  if (type.eventClass == kKeyboardEvents) SetKeyParameters(event, input);
  if (type.eventClass == kTextEvents) SetTextParameters(event, input);
  // Input without a button number gets neither parameter, so readers must check that they are
  // there.
  if (input.button) {
    SetEventValue(event, kParamMouseButton, "mbtn"_4, uint16_t{input.button});
    SetEventValue(event, kParamClickCount, "magn"_4, uint32_t{input.clickCount});
  }
  if (input.kind == HostInputKind::kWheel) {
    SetEventValue(event, kParamWheelDelta, "long"_4, input.delta);
    // The axis is 1 for vertical turning and 0 for horizontal.
    SetEventValue(event, kParamWheelAxis, "mwax"_4, uint16_t{!input.horizontal});
  }
  return event;
}

void ActivateApplication(bool active) {
  // The order brackets the switch: the application's own event is queued before the state changes
  // on activation and after it on deactivation. Window activations queued during the switch thus
  // follow the resume and precede the suspend.
  if (active) gActivations.push_back(MakeEvent(kApplicationEvents, kApplicationActivated));
  UiSetApplicationActive(active);
  if (!active) gActivations.push_back(MakeEvent(kApplicationEvents, kApplicationDeactivated));
}

// Takes input that isn't for the queue out of it.
void ServeHostInput() {
  // The index moves on only past input that stays. After a removal the next input has slid into
  // the same place, and advancing would skip it.
  for (size_t i = 0; const HostInput* input = HostPeekInput(i);) {
    // A press that belongs to the notice is taken out here and falls to the default case below, so
    // no event loop sees it.
    const bool isForNotice =
        input->kind == HostInputKind::kButtonDown && UiPressNotice(input->where);
    if (TypeOf(*input).eventClass && !isForNotice) {
      ++i;
      continue;
    }
    const HostInput taken = HostTakeInput(i);
    switch (taken.kind) {
      case HostInputKind::kFocusGained: ActivateApplication(true); break;
      case HostInputKind::kFocusLost: ActivateApplication(false); break;
      case HostInputKind::kQuit: PostAppleEvent("aevt"_4, "quit"_4); break;
      case HostInputKind::kDroppedFiles:
      case HostInputKind::kDroppedText: UiReceiveHostDrop(taken); break;
      default: break;
    }
  }
}

using EventFilter = std::function<bool(uint32_t eventClass, uint32_t kind)>;

// The caller gets one reference to release in both cases. With `pull` it is the queue's own,
// handed over; without, an extra one is retained and the entry stays.
EventRef TakeFrom(std::deque<EventRef>& queue, const EventFilter& wanted, bool pull) {
  const auto found = std::find_if(queue.begin(), queue.end(), [&wanted](EventRef event) {
    return wanted(GetEventClass(event), GetEventKind(event));
  });
  if (found == queue.end()) return nullptr;
  const EventRef event = *found;
  if (!pull) return RetainEvent(event);
  queue.erase(found);
  return event;
}

EventRef TakeInput(const EventFilter& wanted, bool pull) {
  // The first match is taken and unmatched input before it keeps its place. With a move, a key and
  // a press waiting, a filter for presses takes the third and leaves the other two in order.
  for (size_t i = 0; const HostInput* input = HostPeekInput(i); ++i) {
    const EventTypeSpec type = TypeOf(*input);
    if (!wanted(type.eventClass, type.eventKind)) continue;
    const EventRef event = MakeInputEvent(*input);
    if (pull) {
      if (input->kind == HostInputKind::kButtonDown) gTrackingPress = true;
      if (input->kind == HostInputKind::kButtonUp) gTrackingPress = false;
      // This comes last because `input` points at the waiting entry, which is read for the event
      // and for the flag above.
      HostTakeInput(i);
    }
    return event;
  }
  return nullptr;
}

EventRef MakeUpdate(const EventFilter& wanted, bool pull) {
  if (!wanted(kWindowEvents, kWindowUpdate)) return nullptr;
  WindowObject* window = UiNextUpdate();
  if (!window) return nullptr;
  // Only a real take stamps the window; a peek leaves it as it was. The stamp is at least 1, even
  // at tick 0, so it can't be confused with zero.
  if (pull) window->updateOffered = std::max(TickCount(), 1u);
  const EventRef event = MakeEvent(kWindowEvents, kWindowUpdate);
  SetEventValue(event, kParamDirect, "wind"_4, window);
  return event;
}

EventRef NextQueued(const EventFilter& wanted, bool pull) {
  // Goes first because a change of focus adds to the activations and a quit adds to the posted
  // events. Both can then be found in this same pass.
  ServeHostInput();
  if (EventRef event = TakeFrom(gActivations, wanted, pull)) return event;
  if (EventRef event = TakeFrom(gReturned, wanted, pull)) return event;
  if (EventRef event = TakeInput(wanted, pull)) return event;
  if (EventRef event = TakeFrom(gPosted, wanted, pull)) return event;
  return MakeUpdate(wanted, pull);
}

EventRef WaitForEvent(const EventFilter& wanted, int64_t microseconds, bool pull) {
  uint64_t now;
  Microseconds(&now);
  // A negative wait counts as none. Cast to unsigned as it is, it would become an enormous one.
  const uint64_t deadline = now + static_cast<uint64_t>(std::max<int64_t>(microseconds, 0));
  HostWait(0);
  for (;;) {
    // The look comes before the clock is checked, so a wait of zero still finds what is already
    // there.
    if (EventRef event = NextQueued(wanted, pull)) return event;
    Microseconds(&now);
    if (now >= deadline) return nullptr;
    HostWaitForChange(static_cast<int64_t>(deadline - now));
    // A ready socket ends the wait early, with null if one more look finds nothing. Callers must
    // not take null as proof that the full time has passed.
    if (gServesSockets && HostSocketReady())
      return NextQueued(wanted, pull);  // its reader has to run first
  }
}

bool IsMove(uint32_t eventClass, uint32_t kind) {
  return eventClass == kMouseEvents && (kind == kMouseEventMoved || kind == kMouseEventDragged);
}

// kNullEvent means that classic loops have no such event. Moves share kSystemEvent with the
// application's activation, so callers that treat them differently also ask IsMove.
uint16_t ClassicKindOf(uint32_t eventClass, uint32_t kind) {
  switch (eventClass) {
    case kMouseEvents:
      if (kind == kMouseEventDown) return kMouseDown;
      if (kind == kMouseEventUp) return kMouseUp;
      return IsMove(eventClass, kind) ? kSystemEvent : kNullEvent;
    case kKeyboardEvents:
      if (kind == kKeyEventDown) return kKeyDown;
      if (kind == kKeyEventRepeat) return kAutoKey;
      return kind == kKeyEventUp ? kKeyUp : kNullEvent;
    case kTextEvents: return kind == kTextEventUnicodeForKey ? kKeyDown : kNullEvent;
    case kWindowEvents:
      if (kind == kWindowUpdate) return kUpdateEvent;
      return kind == kWindowActivated || kind == kWindowDeactivated ? kActivateEvent : kNullEvent;
    case kApplicationEvents: return kind == kApplicationQuit ? kNullEvent : kSystemEvent;
    case kAppleEvents: return kHighLevelEvent;
    default: return kNullEvent;
  }
}

void FillNullEvent(EventRecord* out) {
  const HostState& state = HostQueryState();
  const int buttonUp = state.buttons & 1 ? 0 : kButtonUpModifier;
  *out = {kNullEvent, 0, TickCount(), state.mouse,
          static_cast<uint16_t>(state.modifiers | buttonUp)};
}

// GlobalToLocal works on the current port, so the port is switched for the conversion and put
// back. With a null port the current one is used.
void ToLocal(CGrafPtr port, Point* p) {
  CGrafPtr current;
  GetPort(&current);
  if (port) SetPort(port);
  GlobalToLocal(p);
  SetPort(current);
}

// Finds a press of Escape anywhere in the waiting input and removes that alone; keys typed before
// it remain. Repeats of a held key don't count.
bool TakeEscape() {
  for (size_t i = 0; const HostInput* input = HostPeekInput(i); ++i)
    if (input->kind == HostInputKind::kKeyDown &&
        CharacterOfKey(input->keyCode) == kEscapeCharacter)
      return HostTakeInput(i), true;
  return false;
}

bool HoldsRelease(bool remove) {
  for (size_t i = 0; const HostInput* input = HostPeekInput(i); ++i)
    if (input->kind == HostInputKind::kButtonUp) {
      if (remove) HostTakeInput(i);
      return true;
    }
  return false;
}

// Whatever is not a button or modifier change counts as movement, told as a drag while a button is
// held.
uint16_t ResultOf(const HostInput& input) {
  switch (input.kind) {
    case HostInputKind::kButtonDown: return kMouseTrackingDown;
    case HostInputKind::kButtonUp: return kMouseTrackingUp;
    case HostInputKind::kModifiers: return kMouseTrackingModifiers;
    default: return input.buttons ? kMouseTrackingDragged : kMouseTrackingMoved;
  }
}

}  // namespace

void QueueActivation(WindowRef window, bool active) {
  const EventRef event = MakeEvent(kWindowEvents, active ? kWindowActivated : kWindowDeactivated);
  SetEventValue(event, kParamDirect, "wind"_4, window);
  gActivations.push_back(event);
}

// An event is dropped when its direct object is this pointer. std::erase_if asks once for each
// entry, so releasing inside the test gives up the queue's reference exactly once.
void ForgetEventsOf(const void* object) {
  for (auto* queue : {&gActivations, &gPosted})
    std::erase_if(*queue, [object](EventRef event) {
      const void* direct = nullptr;
      const bool about = GetEventValue(event, kParamDirect, 0, direct) && direct == object;
      if (about) ReleaseEvent(event);
      return about;
    });
}

OSStatus PostEvent(EventRef event) {
  if (!event) return kUiParamErr;
  // The queue retains its own reference, and the caller still has to release the one it holds.
  gPosted.push_back(RetainEvent(event));
  return 0;
}

// Events that carry no Apple event ID leave `request` at 0 and answer false, so any posted event
// can be tested.
bool UiIsRequestToQuit(EventRef event) {
  uint32_t request = 0;
  return GetEventValue(event, kParamAppleEventID, "type"_4, request) && request == "quit"_4;
}

bool UiQuitIsWaiting() { return std::ranges::any_of(gPosted, UiIsRequestToQuit); }

// Events given back come ahead of host input and posted events, but behind activations. The caller
// keeps its own reference.
void UiReturnEvent(EventRef event) { gReturned.push_back(RetainEvent(event)); }

void PostAppleEvent(uint32_t eventClass, uint32_t eventID) {
  const EventRef event = MakeEvent(kAppleEvents, kAppleEventArrived);
  SetEventValue(event, kParamAppleEventClass, "type"_4, eventClass);
  SetEventValue(event, kParamAppleEventID, "type"_4, eventID);
  // No retain here: the reference from MakeEvent moves into the queue.
  gPosted.push_back(event);
}

OSStatus ReceiveNextEvent(std::span<const EventTypeSpec> types, double timeout, bool pull,
                          EventRef* out) {
  const auto wanted = [types](uint32_t eventClass, uint32_t kind) {
    // An empty list accepts all events.
    return types.empty() || std::any_of(types.begin(), types.end(), [&](const EventTypeSpec& type) {
             return type.eventClass == eventClass && type.eventKind == kind;
           });
  };
  // The limit keeps the product in range: 1e9 seconds are 1e15 microseconds, which fits in 64
  // bits. Negative timeouts become 0, a single look.
  constexpr double kLongest = 1e9;  // seconds
  const double seconds = std::clamp(timeout, 0.0, kLongest);
  *out = WaitForEvent(wanted, static_cast<int64_t>(seconds * kMicrosecondsPerSecond), pull);
  return *out ? 0 : int32_t{kEventLoopTimedOutErr};
}

// Answers false for null and for events without a classic counterpart. `out` is written only on
// success, so after false it holds whatever it held before.
Boolean ConvertEventRefToEventRecord(EventRef event, EventRecord* out) {
  if (!event) return false;
  const uint32_t eventClass = GetEventClass(event), kind = GetEventKind(event);
  // The present mouse position stands in for events that carry no location of their own.
  EventRecord record{ClassicKindOf(eventClass, kind), 0, GetEventTime(event), HostNow().mouse, 0};
  if (record.what == kNullEvent) return false;

  // For text this is replaced by the key event inside it, and the parameters common to all classes
  // are read through it. For other classes it is the event itself.
  EventRef key = event;
  if (eventClass == kTextEvents) {
    if (!GetEventValue(event, kParamKeyboardEvent, "evrf"_4, key)) return false;
    record.what = ClassicKindOf(kKeyboardEvents, GetEventKind(key));
  }
  uint32_t modifiers = 0;
  if (GetEventValue(key, kParamModifiers, 0, modifiers))
    record.modifiers = static_cast<uint16_t>(modifiers);
  HIPoint where;
  if (GetEventValue(key, kParamMouseLocation, "hipt"_4, where))
    record.where = {static_cast<int16_t>(where.y), static_cast<int16_t>(where.x)};

  switch (eventClass) {
    case kMouseEvents: {
      uint16_t button = 0;
      if (record.what == kSystemEvent)
        record.message = kMouseMovedMessage;
      else if (GetEventValue(event, kParamMouseButton, 0, button) && button == 2)
        record.modifiers |= kControlModifier;
      break;
    }
    case kKeyboardEvents:
    case kTextEvents: {
      uint32_t keyCode = 0;
      uint8_t character = 0;
      GetEventValue(key, kParamKeyCode, 0, keyCode);
      GetEventValue(key, kParamKeyCharacter, 0, character);
      // The low byte of the key code goes above the character: code 0x24 with character 0x0D gives
      // 0x240D.
      record.message = (keyCode & 0xFF) << 8 | character;
      break;
    }
    case kWindowEvents: {
      WindowRef window = nullptr;
      GetEventValue(event, kParamDirect, "wind"_4, window);
      // The message holds the window's pointer itself, for updates as well as activations. The
      // active bit below tells activation from deactivation.
      record.message = reinterpret_cast<intptr_t>(window);
      if (kind == kWindowActivated) record.modifiers |= kActiveModifier;
      break;
    }
    case kApplicationEvents:
      record.message = kind == kApplicationActivated ? kResumeMessage : kSuspendMessage;
      break;
    case kAppleEvents: {
      uint32_t aeClass = 0, aeID = 0;
      GetEventValue(event, kParamAppleEventClass, "type"_4, aeClass);
      GetEventValue(event, kParamAppleEventID, "type"_4, aeID);
      record.message = aeClass;
      // The message has room for the class alone, so the ID travels in the point, its high half in
      // v and its low half in h. 'quit' is 0x71756974, which gives v 0x7175 and h 0x6974.
      record.where = {static_cast<int16_t>(aeID >> 16), static_cast<int16_t>(aeID)};
      break;
    }
    default: break;
  }
  *out = record;
  return true;
}

Boolean WaitNextEvent(uint16_t mask, EventRecord* out, uint32_t sleepTicks, RgnHandle) {
  // Moves, and what classic loops don't know, are for the handlers alone.
  const auto wanted = [mask](uint32_t eventClass, uint32_t kind) {
    const uint16_t classic = ClassicKindOf(eventClass, kind);
    // Events that the mask excludes stay queued. Those accepted for the handlers are taken out for
    // good, even when no handler wants them.
    return classic == kNullEvent || IsMove(eventClass, kind) || (mask & EventMaskOf(classic));
  };
  const uint32_t start = TickCount();
  for (;;) {
    // The cap keeps the unsigned subtraction below from wrapping. With a sleep of 60 ticks and 75
    // passed, `passed` is 60 and nothing is left, which still allows one last look.
    const uint32_t passed = std::min(TickCount() - start, sleepTicks);
    const int64_t left = int64_t{sleepTicks - passed} * 1000000 / kTicksPerSecond;
    const EventRef event = WaitForEvent(wanted, left, true);
    if (!event) break;
    // Handlers come first, and an event they handle is not reported to the caller.
    const bool handled = SendEventToEventTarget(event, GetEventDispatcherTarget()) == 0;
    EventRecord record;
    const bool converted = !handled && ConvertEventRefToEventRecord(event, &record);
    // Asked before the release, because the event may be gone after it.
    const bool moved = IsMove(GetEventClass(event), GetEventKind(event));
    ReleaseEvent(event);
    // A move ends the wait with a null event, even if a handler dealt with it, so the caller
    // regains control while the mouse travels.
    if (moved) break;
    // Handled, or unknown to classic loops: the wait goes on with the time that is left.
    if (!converted) continue;
    *out = record;
    return true;
  }
  FillNullEvent(out);
  return false;
}

Boolean EventAvail(uint16_t mask, EventRecord* out) {
  const auto wanted = [mask](uint32_t eventClass, uint32_t kind) {
    const uint16_t classic = ClassicKindOf(eventClass, kind);
    // Nothing is dispatched here and only the first match is examined. An event without a classic
    // form must therefore not match, or it would hide a usable one behind it.
    return classic != kNullEvent && !IsMove(eventClass, kind) && (mask & EventMaskOf(classic));
  };
  const EventRef event = WaitForEvent(wanted, 0, false);
  const bool found = event && ConvertEventRefToEventRecord(event, out);
  ReleaseEvent(event);
  if (!found) FillNullEvent(out);
  return found;
}

// Looks once without waiting for a key, and leaves other input in the queue.
bool TakeEscapeKey() {
  HostWaitForChange(0);
  ServeHostInput();
  return TakeEscape();
}

void FlushEvents(uint16_t mask, uint16_t stopMask) {
  bool stopped = false;
  const EventFilter flushed = [&](uint32_t eventClass, uint32_t kind) {
    const uint16_t classic = ClassicKindOf(eventClass, kind);
    const uint16_t bit = classic == kNullEvent ? 0 : EventMaskOf(classic);
    // Once a stop event is met, the flag refuses everything behind it. Flushing keys with presses
    // as the stop turns key, press, key into press, key. An event in both masks stays, since the
    // stop is tested first.
    stopped = stopped || (bit & stopMask);
    return !stopped && (bit & mask);
  };
  HostWait(0);
  ServeHostInput();
  const auto takeAll = [&](auto take) {
    // The flag starts afresh for each source, so a stop event holds back only what follows it in
    // the same queue. Window updates are not flushed, as they are made on demand and never stored.
    stopped = false;
    while (EventRef event = take()) ReleaseEvent(event);
  };
  takeAll([&] { return TakeFrom(gActivations, flushed, true); });
  takeAll([&] { return TakeFrom(gReturned, flushed, true); });
  takeAll([&] { return TakeInput(flushed, true); });
  takeAll([&] { return TakeFrom(gPosted, flushed, true); });
}

uint32_t GetDblTime() { return kDoubleClickTicks; }
uint32_t GetCaretTime() { return kCaretTicks; }

Boolean Button() { return HostQueryState().buttons != 0; }
// A waiting release ends the hold even when the button is down again by now; otherwise two quick
// presses would pass for one long one.
Boolean StillDown() { return Button() && !HoldsRelease(false); }

void GetGlobalMouse(Point* global) { *global = HostQueryState().mouse; }

void GetMouse(Point* local) {
  GetGlobalMouse(local);
  GlobalToLocal(local);
}

uint32_t GetCurrentEventButtonState() { return HostQueryState().buttons; }
uint32_t GetCurrentKeyModifiers() { return HostQueryState().modifiers; }

void GetKeys(KeyMap keys) { std::copy_n(HostQueryState().keys, sizeof(KeyMap), keys); }

OSStatus TrackMouseLocation(CGrafPtr port, Point* out, uint16_t* result) {
  return TrackMouseLocationWithOptions(port, 0, -1, out, nullptr, result);
}

OSStatus TrackMouseLocationWithOptions(CGrafPtr port, uint32_t options, double timeout, Point* out,
                                       uint32_t* modifiers, uint16_t* result) {
  constexpr int32_t kSlice = 1000;  // milliseconds between looks when there is no limit
  // A limited wait is a single step, capped at 1e6 seconds so that 1e9 milliseconds fit in 32
  // bits. An unlimited one is made of steps of a second, repeated by the loop until something
  // happens.
  const int32_t milliseconds =
      timeout < 0 ? kSlice : static_cast<int32_t>(std::min(timeout, 1e6) * 1000);
  HostInput input;
  do {
    // Somebody else took the release: it is told once, or loops would never end.
    if (gTrackingPress && !HostQueryState().buttons && !HoldsRelease(false)) {
      input = {.kind = HostInputKind::kButtonUp, .where = HostNow().mouse};
      break;
    }
    input = HostTrackStep(milliseconds, false);
    // Checked after each step, and it wins over the input that the step brought.
    if (TakeEscape()) {
      *result = kMouseTrackingCancelled;
      *out = HostNow().mouse;
      ToLocal(port, out);
      return 0;
    }
  } while (timeout < 0 && input.kind == HostInputKind::kNothing);

  const bool timedOut = input.kind == HostInputKind::kNothing;
  *result = timedOut ? uint16_t{kMouseTrackingTimedOut} : ResultOf(input);
  if (*result == kMouseTrackingUp) {
    // The release now counts as told, so the next call won't make one up. Unless the option leaves
    // it for the event loop, it is also removed from the queue.
    gTrackingPress = false;
    if (!(options & kMouseTrackingLeavesMouseUp)) HoldsRelease(true);
  }
  *out = timedOut ? HostNow().mouse : input.where;
  ToLocal(port, out);
  if (modifiers) *modifiers = timedOut ? HostQueryState().modifiers : input.modifiers;
  return 0;
}

// `start` is in global coordinates, like the mouse it is compared with. True means that a drag has
// begun, false that the button was let go first.
Boolean WaitMouseMoved(Point start) {
  while (StillDown()) {
    const HostInput input = HostTrackStep(1000, false);
    if (input.kind == HostInputKind::kButtonUp) return false;
    const Point now = HostNow().mouse;
    // Either direction alone is enough: from (10, 10), a move to (12, 12) is still a click and one
    // to (13, 10) is a drag.
    if (std::abs(now.h - start.h) >= kDragDistance || std::abs(now.v - start.v) >= kDragDistance)
      return true;
  }
  return false;
}

Boolean IsShowContextualMenuClick(const EventRecord* event) {
  return event->what == kMouseDown && (event->modifiers & kControlModifier);
}

// Goes through the classic record so that button 2 and a control click are judged alike. Null
// answers false.
Boolean IsShowContextualMenuEvent(EventRef event) {
  EventRecord record;
  return ConvertEventRefToEventRecord(event, &record) && IsShowContextualMenuClick(&record);
}

}  // namespace zv
