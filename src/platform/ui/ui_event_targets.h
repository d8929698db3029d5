// What objects that take events have inside: windows, controls and menus, and the application.
// Only the platform's own files use it.
#pragma once

#include <vector>

#include "platform/ui/ui_events.h"

namespace zv {

// Lies inside its object. What its handlers leave goes on to `next`.
struct EventTargetObject {
  EventTargetObject* next = nullptr;
  std::vector<EventHandlerObject*> handlers;  // the latest last

  explicit EventTargetObject(EventTargetObject* nextTarget) : next(nextTarget) {}
  ~EventTargetObject();
  EventTargetObject(const EventTargetObject&) = delete;
  EventTargetObject& operator=(const EventTargetObject&) = delete;
};

// An event about an object, sent at once to its target. Answers what SendEventToEventTarget does.
OSStatus SendObjectEvent(EventTargetRef target, uint32_t eventClass, uint32_t kind,
                         uint32_t directType, const void* object);

void SetEventTime(EventRef event, uint32_t ticks);

// Puts an activation in front of all input.
void QueueActivation(WindowRef window, bool active);

// Drops queued events whose direct parameter is this object.
void ForgetEventsOf(const void* object);

}  // namespace zv
