/*
 * Sends an event through the handlers of its target and, when none takes it, does what the
 * platform does by itself. SendEventToEventTarget turns the dispatcher into a real target by
 * mouse, focus or direct parameter, then lists the matching handlers along the `next` chain;
 * CallNextEventHandler walks that list and ends in HandleByDefault. Default work can send further
 * events: a key becomes a text event, an update a draw event. Events and handlers are counted,
 * since a handler may remove handlers or dispose of windows while the dispatch still runs.
 */
#include "platform/ui/ui_events.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_event_targets.h"
#include "platform/ui/ui_window_list.h"

namespace zv {

struct EventParameter {
  uint32_t name, type;
  std::string data;
};

struct EventObject {
  uint32_t eventClass, kind;
  uint32_t when;
  int32_t count = 1;
  std::vector<EventParameter> parameters;

  EventParameter* Find(uint32_t name) {
    for (EventParameter& parameter : parameters)
      if (parameter.name == name) return &parameter;
    return nullptr;
  }
};

// Counted: its target, and every dispatch that may still call it.
struct EventHandlerObject {
  EventTargetObject* target;  // null once removed
  EventHandlerUPP function;
  void* data;
  std::vector<EventTypeSpec> types;
  int32_t count = 1;

  // An empty list of types matches nothing.
  bool Wants(const EventObject& event) const {
    return std::any_of(types.begin(), types.end(), [&event](const EventTypeSpec& type) {
      return type.eventClass == event.eventClass && type.eventKind == event.kind;
    });
  }
};

// One way of an event through its handlers, newest first.
struct EventHandlerCallObject {
  std::vector<EventHandlerObject*> handlers;
  size_t next = 0;
  EventTargetRef target;  // may be gone when all handlers were asked
  WindowRef window;       // that the target is or lies in
  bool finished = false;
};

namespace {

constexpr uint32_t kEventRefType = "evrf"_4;

void ReleaseHandler(EventHandlerObject* handler) {
  if (--handler->count == 0) LowDelete(handler);
}

// Null for a parameter of another type or size. RetainEvent and ReleaseEvent both accept null, so
// callers need no check. The bytes are copied out because a string's data need not be aligned for
// a pointer.
EventRef HeldEvent(const EventParameter& parameter) {
  EventRef held = nullptr;
  if (parameter.type == kEventRefType && parameter.data.size() == sizeof held)
    std::memcpy(&held, parameter.data.data(), sizeof held);
  return held;
}

// A mark more than a target: SendEventToEventTarget compares with its address and puts the real
// target in its place.
EventTargetObject* DispatcherTarget() {
  static auto* target = LowMake<EventTargetObject>(nullptr);
  return target;
}

bool IsAboutWindow(EventRef event, WindowRef& window) {
  return GetEventValue(event, kParamDirect, "wind"_4, window) && UiIsWindow(window);
}

EventTargetRef TargetUnderMouse(EventRef event) {
  HIPoint at;
  WindowRef window = nullptr;
  if (GetEventValue(event, kParamMouseLocation, "hipt"_4, at))
    FindWindow({static_cast<int16_t>(at.y), static_cast<int16_t>(at.x)}, &window);
  return window ? &window->target : GetApplicationEventTarget();
}

EventTargetRef FocusedTarget() {
  WindowRef window = GetUserFocusWindow();
  if (!window) return GetApplicationEventTarget();
  EventTargetRef control = gWindowControls ? gWindowControls->focus(window) : nullptr;
  return control ? control : &window->target;
}

// An event whose object is missing leaves the switch and goes to the application, as do classes
// without a case.
EventTargetRef TargetOf(EventRef event) {
  switch (event->eventClass) {
    case kMouseEvents: return TargetUnderMouse(event);
    case kKeyboardEvents:
    case kTextEvents: return FocusedTarget();
    case kWindowEvents: {
      WindowRef window;
      if (IsAboutWindow(event, window)) return &window->target;
      break;
    }
    case kControlEvents: {
      ControlRef control;
      if (gWindowControls && GetEventValue(event, kParamDirect, "ctrl"_4, control))
        return gWindowControls->target(control);
      break;
    }
    case kCommandEvents: {
      HICommand command;
      if (GetEventValue(event, kParamDirect, "hcmd"_4, command) && command.menu)
        return GetMenuEventTarget(command.menu);
      break;
    }
    default: break;
  }
  return GetApplicationEventTarget();
}

// What the text event for a key adds to the key's own.
OSStatus SendTextOfKey(EventRef key, EventTargetRef target) {
  const std::u16string text = GetEventText(key, kParamKeyUnicode);
  if (text.empty()) return kEventNotHandledErr;
  EventRef event;
  CreateEvent(kTextEvents, kTextEventUnicodeForKey, &event);
  SetEventParameter(event, kParamText, "utxt"_4, static_cast<int32_t>(text.size() * 2),
                    text.data());
  // The type makes SetEventParameter retain the key, so handlers can read it from the text event;
  // the last release of the text event drops that hold.
  SetEventValue(event, kParamKeyboardEvent, kEventRefType, key);
  const OSStatus result = SendEventToEventTarget(event, target);
  ReleaseEvent(event);
  return result;
}

// Follows the chain from the target outwards, so a control whose `next` leads to its window yields
// that window. Null when the chain meets no window.
WindowRef WindowOfTarget(EventTargetRef target) {
  for (; target; target = target->next)
    for (WindowObject* window : UiWindows())
      if (&window->target == target) return window;
  return nullptr;
}

// The draw event goes out between BeginUpdate and EndUpdate with the window's port set. The
// controls come after it, so they lie on top of the content. The caller's port is put back.
OSStatus DrawByStandardHandler(WindowRef window) {
  CGrafPtr port;
  GetPort(&port);
  BeginUpdate(window);
  SetPort(window->port);
  SendObjectEvent(&window->target, kWindowEvents, kWindowDrawContent, "wind"_4, window);
  if (gWindowControls) gWindowControls->draw(window, nullptr);
  EndUpdate(window);
  SetPort(port);
  return 0;
}

// A key that went to the window itself sends its text there as well. Otherwise the focus is looked
// up anew, since call.target may be a control that is gone by now; with a window, its address is
// only compared.
OSStatus HandleKeyByDefault(EventRef event, const EventHandlerCallObject& call) {
  if (!call.window) return SendTextOfKey(event, call.target);
  if (!UiIsWindow(call.window)) return kEventNotHandledErr;
  const EventTargetRef target = &call.window->target;
  return SendTextOfKey(event, call.target == target ? target : FocusedTarget());
}

OSStatus DrawControlByDefault(EventRef event) {
  ControlRef control;
  if (!gWindowControls || !GetEventValue(event, kParamDirect, "ctrl"_4, control))
    return kEventNotHandledErr;
  gWindowControls->drawOne(control);
  return 0;
}

// What the platform does with an event that nobody took.
OSStatus HandleByDefault(EventRef event, const EventHandlerCallObject& call) {
  const uint32_t eventClass = event->eventClass, kind = event->kind;
  if (eventClass == kKeyboardEvents && (kind == kKeyEventDown || kind == kKeyEventRepeat))
    return HandleKeyByDefault(event, call);
  if (eventClass == kControlEvents && kind == kControlDraw) return DrawControlByDefault(event);

  const WindowRef window = call.window;
  // Asked now, because a handler may have disposed of the window.
  if (!UiIsWindow(window)) return kEventNotHandledErr;
  // The move itself stays untaken: nothing below sets `handled` for it.
  if (eventClass == kMouseEvents && kind == kMouseEventMoved)
    SendObjectEvent(&window->target, kWindowEvents, kWindowCursorChange, "wind"_4, window);
  const bool isText = eventClass == kTextEvents && kind == kTextEventUnicodeForKey;
  // Typing into the window comes before the attribute test, so it works without the standard
  // handler too.
  if (isText && gTypeIntoWindow && gTypeIntoWindow(window, event)) return 0;
  if (!(window->attributes & kWindowStandardHandler)) return kEventNotHandledErr;

  EventRecord record;
  if (eventClass == kWindowEvents && kind == kWindowUpdate) return DrawByStandardHandler(window);
  if (!gWindowControls || !ConvertEventRefToEventRecord(event, &record)) return kEventNotHandledErr;
  bool handled = false;
  if (isText) handled = gWindowControls->key(window, record);
  if (eventClass == kMouseEvents && kind == kMouseEventDown) {
    // From global to the window's content: a click at v 150 with content.top 100 becomes 50.
    const Point local{static_cast<int16_t>(record.where.v - window->content.top),
                      static_cast<int16_t>(record.where.h - window->content.left)};
    handled = gWindowControls->click(window, local, record.modifiers);
  }
  return handled ? 0 : int32_t{kEventNotHandledErr};
}

}  // namespace

// A dispatch under way may still hold these handlers; the null target makes it skip them, and the
// last release frees them.
EventTargetObject::~EventTargetObject() {
  for (EventHandlerObject* handler : handlers) {
    handler->target = nullptr;
    ReleaseHandler(handler);
  }
}

// The count starts at 1, which is the caller's. On failure *out is null.
OSStatus CreateEvent(uint32_t eventClass, uint32_t kind, EventRef* out) {
  *out = LowMake<EventObject>(eventClass, kind, TickCount());
  return *out ? 0 : int32_t{kMemoryFull};
}

EventRef RetainEvent(EventRef event) {
  if (event) ++event->count;
  return event;
}

void ReleaseEvent(EventRef event) {
  if (!event || --event->count > 0) return;
  for (const EventParameter& parameter : event->parameters) ReleaseEvent(HeldEvent(parameter));
  LowDelete(event);
}

int32_t GetEventRetainCount(EventRef event) { return event->count; }
uint32_t GetEventClass(EventRef event) { return event->eventClass; }
uint32_t GetEventKind(EventRef event) { return event->kind; }
uint32_t GetEventTime(EventRef event) { return event->when; }
void SetEventTime(EventRef event, uint32_t ticks) { event->when = ticks; }

// A buffer that is too small still counts as success: with size 2 for a 4-byte value, 2 bytes are
// copied and *actualSize is 4. GetEventValue compares the sizes and so refuses such a value.
OSStatus GetEventParameter(EventRef event, uint32_t name, uint32_t type, int32_t size, void* data,
                           int32_t* actualSize) {
  const EventParameter* parameter = event ? event->Find(name) : nullptr;
  if (!parameter || (type && type != parameter->type)) return kUiParamErr;
  const auto whole = static_cast<int32_t>(parameter->data.size());
  if (actualSize) *actualSize = whole;
  if (data && size > 0)
    std::memcpy(data, parameter->data.data(), static_cast<size_t>(std::min(size, whole)));
  return 0;
}

OSStatus SetEventParameter(EventRef event, uint32_t name, uint32_t type, int32_t size,
                           const void* data) {
  if (!event || size < 0 || (size && !data)) return kUiParamErr;
  EventParameter* parameter = event->Find(name);
  if (!parameter) parameter = &event->parameters.emplace_back();
  // Read before the overwrite, which loses the pointer. Retaining the new event before releasing
  // the old matters when both are the same one with count 1: it goes 1, 2, 1 instead of reaching
  // 0.
  const EventRef previous = HeldEvent(*parameter);
  *parameter = {name, type, std::string(static_cast<const char*>(data), static_cast<size_t>(size))};
  RetainEvent(HeldEvent(*parameter));
  ReleaseEvent(previous);
  return 0;
}

std::u16string GetEventText(EventRef event, uint32_t name) {
  const EventParameter* parameter = event->Find(name);
  if (!parameter) return {};
  std::u16string text(parameter->data.size() / 2, u'\0');
  std::memcpy(text.data(), parameter->data.data(), text.size() * 2);
  return text;
}

EventTargetRef GetEventDispatcherTarget() { return DispatcherTarget(); }

EventTargetRef GetApplicationEventTarget() {
  static auto* target = LowMake<EventTargetObject>(nullptr);
  return target;
}

EventTargetRef GetWindowEventTarget(WindowRef window) {
  return UiIsWindow(window) ? &window->target : nullptr;
}

OSStatus InstallEventHandler(EventTargetRef target, EventHandlerUPP function,
                             std::span<const EventTypeSpec> types, void* data,
                             EventHandlerRef* out) {
  if (!target || !function) return kUiParamErr;
  // The types are copied, so the caller's list may be a temporary. The count of 1 belongs to the
  // target.
  auto* handler = LowMake<EventHandlerObject>(
      target, function, data, std::vector<EventTypeSpec>(types.begin(), types.end()));
  if (!handler) return kMemoryFull;
  target->handlers.push_back(handler);
  if (out) *out = handler;
  return 0;
}

// Fails for a handler already removed or left by a dead target. A handler that removes itself
// still has the dispatch's count, so the object outlives its own call.
OSStatus RemoveEventHandler(EventHandlerRef handler) {
  if (!LowIsLive(handler) || !handler->target) return kUiParamErr;
  std::erase(handler->target->handlers, handler);
  handler->target = nullptr;
  ReleaseHandler(handler);
  return 0;
}

OSStatus CallNextEventHandler(EventHandlerCallRef call, EventRef event) {
  while (call->next < call->handlers.size()) {
    // `next` moves on before the call, so a handler that calls CallNextEventHandler reaches those
    // after it, not itself.
    EventHandlerObject* handler = call->handlers[call->next++];
    if (!handler->target) continue;
    const OSStatus result = handler->function(call, event, handler->data);
    if (result != kEventNotHandledErr) return result;
  }
  if (call->finished) return kEventNotHandledErr;
  // Default work runs once per dispatch. Say A calls on, B declines and the default takes nothing:
  // A gets kEventNotHandledErr, and when A returns it too, the outer loop finds `next` at 2 and
  // `finished` set.
  call->finished = true;
  return HandleByDefault(event, *call);
}

OSStatus SendEventToEventTarget(EventRef event, EventTargetRef target) {
  if (!event || !target) return kUiParamErr;
  if (target == DispatcherTarget()) target = TargetOf(event);
  if (!target) return kEventNotHandledErr;

  // Lives on the stack, so a call reference is good only until this send returns. The window is
  // noted now, as handlers may destroy the target.
  EventHandlerCallObject call;
  call.target = target;
  call.window = WindowOfTarget(target);
  // With A then B installed on a control and C on its window, the order is B, A, C. Handlers
  // installed during the dispatch aren't in this list.
  for (const EventTargetObject* t = target; t; t = t->next)
    for (auto handler = t->handlers.rbegin(); handler != t->handlers.rend(); ++handler)
      if ((*handler)->Wants(*event)) call.handlers.push_back(*handler);

  RetainEvent(event);
  for (EventHandlerObject* handler : call.handlers) ++handler->count;
  const OSStatus result = CallNextEventHandler(&call, event);
  for (EventHandlerObject* handler : call.handlers) ReleaseHandler(handler);
  ReleaseEvent(event);
  return result;
}

OSStatus SendObjectEvent(EventTargetRef target, uint32_t eventClass, uint32_t kind,
                         uint32_t directType, const void* object) {
  EventRef event;
  if (CreateEvent(eventClass, kind, &event)) return kMemoryFull;
  SetEventValue(event, kParamDirect, directType, object);
  const OSStatus result = SendEventToEventTarget(event, target);
  ReleaseEvent(event);
  return result;
}

}  // namespace zv
