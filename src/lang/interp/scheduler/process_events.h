// The events of a process. It takes them only from its own queue, which the main loop and other
// processes fill. The main program, which has no queue, gets those of the platform.
//
// Updates are never queued: an update event is made when a process asks for one and its window may
// be drawn, see window_updates.h.
#pragma once

#include <cstdint>

#include "toolbox/system/host/event_queue.h"
#include "toolbox/views/frames/click.h"

namespace zv {

// Kinds beside those of the platform.
enum ProcessEventKind : uint16_t {
  // `message` is the window, bit 0 of the modifiers whether it becomes active. `when` of one that
  // doesn't: the window that does, see WindowBecomingActive.
  kWindowActivation = 38,
  kMouseWheel = kWheelEvent,  // `message` is the way in lines; modifiers kHorizontalWheel or 0
  kProcessMessage = 40,       // `message` is one that the sender chose
};
constexpr uint16_t kHorizontalWheel = 512;
WindowRef WindowBecomingActive(const EventRecord& deactivation);
constexpr uint32_t kFrontProcessChangedMessage = "CHTB"_4;  // to process 1
constexpr uint32_t kQuitMessage = "QUIT"_4;
inline bool IsProcessMessage(const EventRecord& event, uint32_t message) {
  return event.what == kProcessMessage && static_cast<uint32_t>(event.message) == message;
}

// Waits for an event. False: the process was resumed without one, and the record is a null event.
bool WaitProcessEvent(uint16_t mask, EventRecord& event);
// The same, and the main loop doesn't sleep meanwhile: for loops that have something to do.
bool WaitProcessEventCounted(uint16_t mask, EventRecord& event);
// Waits no longer than this. Windows with an update callback are drawn meanwhile, and their events
// don't come back. 0 ticks: answers in the next pass. kWhileIdle: for loops that look after the
// mouse and what others have changed. They get their turns soon while anything happens in the
// program, and fewer while all is quiet.
constexpr int32_t kWhileIdle = -1;
bool ProcGetNextEvent(uint16_t mask, EventRecord& event, int32_t ticks);
// Only waits: nothing is drawn or applied.
bool ProcWaitNextEvent(uint16_t mask, EventRecord& event);

// Whether it waits in the queue of the process.
bool HasProcessMessage(uint32_t message, ProcessNumber process = gProcesses.Current());
void WithdrawProcessMessage(uint32_t message);  // from the queues of all processes
// The first one in the queue of the running process that matches is dropped. False: none does.
bool WithdrawProcessEvent(bool (*matches)(const EventRecord& event));
// Clicks, keys and activations that nobody has taken yet are dropped.
void FlushProcessEvents();
// Keys go back to the platform, whose dialogs take events from there.
void ReturnKeysToPlatform();
// The event that the running process works on; null: none. Borrowed until its next wait.
VZvEvent* GetCurrentProcessEvent();

// To the queue of a process, if there is one with this number.
void PostEventToProcess(const Counted<VZvEvent>& event, ProcessNumber process);
void PostProcessEvent(const EventRecord& event, ProcessNumber process);
constexpr ProcessNumber kFrontProcess = 0;
void PostProcessMessage(ProcessNumber process, uint32_t message, uint16_t modifiers = 0);

// Joins what would only pile up, and drops the oldest event of the user from a queue of 200.
void EnqueueProcessEvent(VZvEventQueue& queue, const Counted<VZvEvent>& event);
// Empty: nothing matches.
Counted<VZvEvent> TakeProcessEvent(ProcessNumber process, uint16_t mask);

}  // namespace zv
