// Events: the queue, the handlers that objects install, and the state of mouse and keys.
//
// An event is an object with a class, a kind and parameters. What no handler takes is converted to
// a classic record (ui_types.h) by the application's loop.
#pragma once

#include <span>
#include <string>

#include "platform/base/clock.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct EventTypeSpec {
  uint32_t eventClass;
  uint32_t eventKind;
};

enum EventClass : uint32_t {
  kMouseEvents = "mous"_4,
  kKeyboardEvents = "keyb"_4,
  kTextEvents = "text"_4,
  kApplicationEvents = "appl"_4,
  kAppleEvents = "eppc"_4,
  kCommandEvents = "cmds"_4,
  kWindowEvents = "wind"_4,
  kControlEvents = "cntl"_4,
};

enum MouseEventKind : uint32_t {
  kMouseEventDown = 1,
  kMouseEventUp = 2,
  kMouseEventMoved = 5,
  kMouseEventDragged = 6,
  kMouseEventWheel = 10,
};
enum KeyboardEventKind : uint32_t {
  kKeyEventDown = 1,
  kKeyEventRepeat = 2,
  kKeyEventUp = 3,
  kKeyEventModifiers = 4,
};
enum TextEventKind : uint32_t { kTextEventUpdateInput = 1, kTextEventUnicodeForKey = 2 };
enum ApplicationEventKind : uint32_t {
  kApplicationActivated = 1,
  kApplicationDeactivated = 2,
  kApplicationQuit = 3,
};
enum AppleEventKind : uint32_t { kAppleEventArrived = 1 };
enum CommandEventKind : uint32_t { kCommandProcess = 1 };
enum WindowEventKind : uint32_t {
  kWindowUpdate = 1,
  kWindowDrawContent = 2,
  kWindowActivated = 5,
  kWindowDeactivated = 6,
  kWindowShown = 24,
  kWindowBoundsChanging = 26,
  kWindowBoundsChanged = 27,
  kWindowCursorChange = 40,
  kWindowClosed = 73,
};
enum ControlEventKind : uint32_t { kControlDraw = 4 };

// Names of parameters; beside each its type and what it holds.
enum EventParameterName : uint32_t {
  kParamDirect = "----"_4,           // 'wind' WindowRef, 'ctrl' ControlRef, 'hcmd' HICommand
  kParamMouseLocation = "mloc"_4,    // 'hipt' HIPoint, global
  kParamMouseButton = "mbtn"_4,      // 'mbtn' uint16_t: 1 left, 2 right, 3 middle
  kParamClickCount = "ccnt"_4,       // 'magn' uint32_t
  kParamWheelDelta = "mwdl"_4,       // 'long' int32_t, lines; positive is up or left
  kParamWheelAxis = "mwax"_4,        // 'mwax' uint16_t: 0 horizontal, 1 vertical
  kParamModifiers = "kmod"_4,        // 'magn' uint32_t
  kParamKeyCode = "kcod"_4,          // 'magn' uint32_t
  kParamKeyCharacter = "kchr"_4,     // 'TEXT' one byte, Mac character set
  kParamKeyUnicode = "kuni"_4,       // 'utxt' UTF-16
  kParamText = "tstx"_4,             // 'utxt' UTF-16
  kParamTextFixedLength = "tsfx"_4,  // 'long' int32_t: 0 while composing, -1 when confirmed
  kParamKeyboardEvent = "tske"_4,    // 'evrf' EventRef, retained by the event that holds it
  kParamAttributes = "attr"_4,       // 'magn' uint32_t, WindowBoundsChange
  kParamCurrentBounds = "crct"_4,    // 'qdrt' Rect; a handler of "changing" may rewrite it
  kParamPreviousBounds = "prct"_4,   // 'qdrt' Rect
  kParamAppleEventClass = "evcl"_4,  // 'type' uint32_t
  kParamAppleEventID = "evti"_4,     // 'type' uint32_t
};

enum WindowBoundsChange : uint32_t {
  kBoundsUserDrag = 1,
  kBoundsUserResize = 2,
  kBoundsSizeChanged = 4,
  kBoundsOriginChanged = 8,
};

struct HIPoint {
  float x = 0, y = 0;
};

// A menu choice as an event carries it.
struct HICommand {
  uint32_t attributes = 0;  // 1: `menu` is set
  uint32_t commandID = 0;
  MenuRef menu = nullptr;
};

OSStatus CreateEvent(uint32_t eventClass, uint32_t kind, EventRef* out);  // released by the caller
EventRef RetainEvent(EventRef event);
void ReleaseEvent(EventRef event);
int32_t GetEventRetainCount(EventRef event);

uint32_t GetEventClass(EventRef event);
uint32_t GetEventKind(EventRef event);
uint32_t GetEventTime(EventRef event);  // ticks

// At most `size` bytes are copied; `actualSize` is the whole size. Fails when the event has no such
// parameter, or one of another type; type 0 asks for any.
OSStatus GetEventParameter(EventRef event, uint32_t name, uint32_t type, int32_t size, void* data,
                           int32_t* actualSize = nullptr);
OSStatus SetEventParameter(EventRef event, uint32_t name, uint32_t type, int32_t size,
                           const void* data);

template <class T>
bool GetEventValue(EventRef event, uint32_t name, uint32_t type, T& out) {
  int32_t actual = 0;
  return GetEventParameter(event, name, type, sizeof(T), &out, &actual) == 0 && actual == sizeof(T);
}
template <class T>
void SetEventValue(EventRef event, uint32_t name, uint32_t type, const T& value) {
  SetEventParameter(event, name, type, sizeof(T), &value);
}
std::u16string GetEventText(EventRef event, uint32_t name);

using EventHandlerUPP = OSStatus (*)(EventHandlerCallRef call, EventRef event, void* data);

// Targets live as long as their object. The dispatcher finds the object that an event is for.
EventTargetRef GetEventDispatcherTarget();
EventTargetRef GetApplicationEventTarget();
EventTargetRef GetWindowEventTarget(WindowRef window);
EventTargetRef GetControlEventTarget(ControlRef control);
EventTargetRef GetMenuEventTarget(MenuRef menu);

// The handler installed last is asked first. A handler may remove itself while it runs.
OSStatus InstallEventHandler(EventTargetRef target, EventHandlerUPP function,
                             std::span<const EventTypeSpec> types, void* data,
                             EventHandlerRef* out = nullptr);
OSStatus RemoveEventHandler(EventHandlerRef handler);

// kEventNotHandledErr when neither a handler nor the platform itself took the event.
OSStatus SendEventToEventTarget(EventRef event, EventTargetRef target);
// From inside a handler: what would have happened without it.
OSStatus CallNextEventHandler(EventHandlerCallRef call, EventRef event);

// Waits at most `timeout` seconds for the next event of these types (none: any). Unless `pull`, the
// event stays in the queue. The caller releases the event. kEventLoopTimedOutErr: none came.
OSStatus ReceiveNextEvent(std::span<const EventTypeSpec> types, double timeout, bool pull,
                          EventRef* out);
OSStatus PostEvent(EventRef event);  // at the end of the queue, which retains it
// Lets an Apple event arrive whose content lies in outer.h.
void PostAppleEvent(uint32_t eventClass, uint32_t eventID);

// False for events that classic loops don't know: wheel, modifier changes, commands.
Boolean ConvertEventRefToEventRecord(EventRef event, EventRecord* out);

// Classic loops. Handlers see each event first. Without an event the record is a null event with
// the mouse, the time and the modifiers.
Boolean WaitNextEvent(uint16_t mask, EventRecord* out, uint32_t sleepTicks, RgnHandle mouseRegion);
Boolean EventAvail(uint16_t mask, EventRecord* out);  // leaves the event in the queue
void FlushEvents(uint16_t mask, uint16_t stopMask);

uint32_t GetDblTime();    // ticks between the clicks of a double click
uint32_t GetCaretTime();  // ticks between blinks

Boolean Button();     // down now
Boolean StillDown();  // down, and no release waits in the queue

void GetMouse(Point* local);  // in the current port
void GetGlobalMouse(Point* global);
uint32_t GetCurrentEventButtonState();  // 1 left, 2 right, 4 middle
uint32_t GetCurrentKeyModifiers();
using KeyMap = uint8_t[16];  // key k is bit k mod 8 of byte k / 8
void GetKeys(KeyMap keys);

enum MouseTrackingResult : uint16_t {
  kMouseTrackingDown = 1,
  kMouseTrackingUp = 2,
  kMouseTrackingDragged = 5,
  kMouseTrackingModifiers = 6,
  kMouseTrackingCancelled = 7,  // Escape
  kMouseTrackingTimedOut = 8,
  kMouseTrackingMoved = 9,
};
enum MouseTrackingOption : uint32_t { kMouseTrackingLeavesMouseUp = 1 };

// Waits for a change. `port` null: the current port. The point is local to the port.
OSStatus TrackMouseLocation(CGrafPtr port, Point* out, uint16_t* result);
// `timeout` in seconds; negative waits for ever.
OSStatus TrackMouseLocationWithOptions(CGrafPtr port, uint32_t options, double timeout, Point* out,
                                       uint32_t* modifiers, uint16_t* result);
// True when the mouse moves 3 points away from `start` (global) before the button is released.
Boolean WaitMouseMoved(Point start);

Boolean IsShowContextualMenuClick(const EventRecord* event);
Boolean IsShowContextualMenuEvent(EventRef event);

}  // namespace zv
