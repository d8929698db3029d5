/*
 * Moves events from the queue of a process to the code that asks for them. A wait stores its mask
 * in the process entry and yields; the scheduler takes a matching event before it resumes the
 * process, and the wait then reads it from currentEvent. EnqueueProcessEvent joins or cancels
 * events on their way in, and TakeProcessEvent chooses between queued events and freshly made
 * updates on their way out. Without a current process, waits go to the platform instead.
 */
#include "lang/interp/scheduler/process_events.h"

#include <utility>

#include "lang/interp/process/running_code.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/scheduler/structure_changes.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_modal.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/containers/resource_listeners.h"

namespace zv {
namespace {

constexpr int32_t kLongestQueue = 200;
constexpr uint16_t kAllButNullEvents = 0xFFFE;
constexpr uint16_t kMouseAndKeyMask = 0x3E;

bool IsOfUser(uint16_t what) { return what >= kMouseDown && what <= kAutoKey; }
bool IsForWindow(uint16_t what) {
  return what == kUpdateEvent || what == kActivateEvent || what == kWindowActivation;
}

WindowRef WindowOf(const EventRecord& event) { return reinterpret_cast<WindowRef>(event.message); }

// Removes the first event that matches. Empty: none does.
template <class Matches>
Counted<VZvEvent> RemoveFirst(VZvEventQueue& queue, const Matches& matches) {
  for (VZvEventIterator event(queue); event.Current(); event.Next()) {
    if (matches(event.Current()->GetRecord())) return event.RemoveCurrent();
  }
  return {};
}

// A window that becomes active and inactive again, before its process looked, did neither.
bool CancelOppositeActivation(VZvEventQueue& queue, const EventRecord& event) {
  // The XOR is non-zero only when the active bits differ. If an activation with bit 1 is queued
  // and a deactivation with bit 0 of the same window arrives, the queued one is removed and the
  // caller drops the new one.
  return static_cast<bool>(RemoveFirst(queue, [&](const EventRecord& other) {
    return other.what == event.what && other.message == event.message &&
           (other.modifiers ^ event.modifiers) & kActiveModifier;
  }));
}

// Steps of the wheel that nobody has taken yet are one long step; else a slow list would go on long
// after the user has stopped.
Counted<VZvEvent> JoinSteps(VZvEventQueue& queue, const Counted<VZvEvent>& event) {
  EventRecord whole = event->GetRecord();
  // Counts down to 0 at the last event, so that only this one can be joined: with three queued it
  // becomes 2, 1, 0. The decrement must stay first in the condition, or events that fail another
  // test would not be counted. Joining with an earlier event would move steps past what came
  // between.
  int32_t behind = queue.Count();
  const Counted<VZvEvent> last = RemoveFirst(queue, [&](const EventRecord& other) {
    return --behind == 0 && other.what == whole.what && other.modifiers == whole.modifiers &&
           other.where == whole.where;
  });
  if (!last) return event;
  // Steps add with their signs: 3 and 2 make 5, 3 and -2 make 1.
  whole.message += last->GetRecord().message;
  return MakeCounted<VZvEvent>(whole);
}

void TrimEventQueue(VZvEventQueue& queue) {
  if (queue.Count() <= kLongestQueue) return;
  // Gives up at most one event per call. Key-ups are kept, so that nobody waits in vain for a key
  // to be released; if nothing in the queue may go, it grows beyond the limit.
  RemoveFirst(queue, [](const EventRecord& event) {
    return (IsOfUser(event.what) && event.what != kKeyUp) || event.what == kWindowActivation;
  });
}

// What a process does before it looks at its events.
void PrepareForEvents() {
  DeliverResourceMessages();
  ApplyStructureChanges();
  if (ProcessEntry* process = CurrentProcess()) process->runsUpdateCallback = false;
}

// The record of the current event; a null event when there is none.
bool TellCurrentEvent(const ProcessEntry& process, EventRecord& event) {
  event = process.currentEvent ? process.currentEvent->GetRecord() : EventRecord();
  return event.what != kNullEvent;
}

bool TakeOrWait(ProcessEntry& process, uint16_t mask, EventRecord& event, int32_t ticks) {
  // A loop that keeps finding events would otherwise never leave its slice, since taking one from
  // the queue needs no switch.
  YieldIfSliceElapsed();
  Counted<VZvEvent> taken = TakeProcessEvent(process.number, mask);
  if (!taken) {
    // The delay must be set before the wait, which yields at once.
    DelayProcess(process.number, ticks);
    return ProcWaitNextEvent(mask, event);
  }
  process.currentEvent = std::move(taken);
  process.eventMask = mask;
  return TellCurrentEvent(process, event);
}

// Whether the event has done all by itself, such as drawing a window.
bool ActsAlone(const ProcessEntry* process) {
  if (!process || !process->currentEvent || process->number == GetEventCallProcess()) return false;
  // Holding a count of its own keeps the event alive while it is handled, even when currentEvent
  // is replaced meanwhile.
  const Counted<VZvEvent> event = process->currentEvent;  // its process may take the next one
  return event->HandleAndMark(process->number);
}

}  // namespace

WindowRef WindowBecomingActive(const EventRecord& deactivation) {
  return reinterpret_cast<WindowRef>(uintptr_t{deactivation.when});
}

bool ProcWaitNextEvent(uint16_t mask, EventRecord& event) {
  ProcessEntry* process = CurrentProcess();
  if (!process) return WaitNextEvent(mask, &event, 0, nullptr);
  // The old event goes first: if the process is resumed without a new one, currentEvent is still
  // empty and the caller gets a null event.
  process->currentEvent = {};
  process->eventMask = mask;
  process->waitsForEvent = true;
  // RunProcess sees waitsForEvent, clears it and fills currentEvent with what eventMask admits,
  // all before this call returns.
  Yield();
  process->waitsForEvent = false;  // when the process may not be left now
  return TellCurrentEvent(*process, event);
}

bool WaitProcessEvent(uint16_t mask, EventRecord& event) {
  PrepareForEvents();
  return ProcWaitNextEvent(mask == kAllButNullEvents ? kEveryEvent : mask, event);
}

bool WaitProcessEventCounted(uint16_t mask, EventRecord& event) {
  ProcessEntry* process = CurrentProcess();
  if (process) process->waitsBriefly = true;
  const bool came = WaitProcessEvent(mask, event);
  if (process) process->waitsBriefly = false;
  return came;
}

bool ProcGetNextEvent(uint16_t mask, EventRecord& event, int32_t ticks) {
  ProcessEntry* process = CurrentProcess();
  if (process) process->looksAround = false;
  if (process) gRunningCode.AsksForEvents();
  // With ticks, a queued event is answered without leaving the slice. With 0 ticks, or in the main
  // program, even a waiting event is fetched through a full wait.
  bool came = process && ticks != 0 ? TakeOrWait(*process, mask, event, ticks)
                                    : WaitProcessEventCounted(mask, event);
  // Set only when a kWhileIdle call got nothing; the next call clears it before it looks for
  // events.
  if (process) process->looksAround = !came && ticks == kWhileIdle;
  // An event that has done its work by itself is reported as none, so the caller must be ready for
  // a null event before its time is up.
  if (ActsAlone(process)) {
    event = {};
    came = false;
  }
  if (!came) PrepareForEvents();
  return came;
}

bool HasProcessMessage(uint32_t message, ProcessNumber process) {
  ProcessEntry* entry = FindProcess(process);
  if (!entry) return false;
  for (VZvEventIterator event(entry->events); event.Current(); event.Next())
    if (IsProcessMessage(event.Current()->GetRecord(), message)) return true;
  return false;
}

void WithdrawProcessMessage(uint32_t message) {
  const auto isIt = [message](const EventRecord& event) {
    return IsProcessMessage(event, message);
  };
  for (ProcessNumber process = 1; process <= LastProcessSlot(); ++process) {
    ProcessEntry* entry = FindProcess(process);
    // Repeats until none is left, as the same message may have been posted more than once. An
    // empty slot has no entry and is passed over.
    while (entry && RemoveFirst(entry->events, isIt)) {
    }
  }
}

bool WithdrawProcessEvent(bool (*matches)(const EventRecord& event)) {
  ProcessEntry* process = CurrentProcess();
  return process && RemoveFirst(process->events, matches);
}

void FlushProcessEvents() {
  if (ProcessEntry* process = CurrentProcess()) {
    while (RemoveFirst(process->events, [](const EventRecord& event) {
      return IsOfUser(event.what) || event.what == kWindowActivation;
    })) {
    }
  }
  // The platform's own queue may still hold clicks and keys that have not reached the process.
  FlushEvents(kMouseAndKeyMask, 0);
}

void ReturnKeysToPlatform() {
  ProcessEntry* process = CurrentProcess();
  if (!process) return;
  constexpr uint16_t kKeyMask = EventMaskOf(kKeyDown) | EventMaskOf(kKeyUp) | EventMaskOf(kAutoKey);
  VZvEventIterator key(process->events, kKeyMask);
  for (; key.Current(); key.Next())
    if (const Counted<VZvEvent> returned = key.RemoveCurrent(); returned->GetEventRef())
      UiReturnEvent(returned->GetEventRef());
}

VZvEvent* GetCurrentProcessEvent() {
  const ProcessEntry* process = CurrentProcess();
  return process ? process->currentEvent.get() : nullptr;
}

void PostEventToProcess(const Counted<VZvEvent>& event, ProcessNumber process) {
  if (ProcessEntry* target = FindProcess(process)) EnqueueProcessEvent(target->events, event);
}

void PostProcessEvent(const EventRecord& event, ProcessNumber process) {
  PostEventToProcess(MakeCounted<VZvEvent>(event), process);
}

// kFrontProcess is resolved now, at posting: the message stays with that process even if another
// one comes to the front before it is read.
void PostProcessMessage(ProcessNumber process, uint32_t message, uint16_t modifiers) {
  PostProcessEvent({.what = kProcessMessage,
                    .message = static_cast<intptr_t>(message),
                    .when = TickCount(),
                    .modifiers = modifiers},
                   process == kFrontProcess ? GetFrontProcessNumber() : process);
}

void EnqueueProcessEvent(VZvEventQueue& queue, const Counted<VZvEvent>& event) {
  const EventRecord& record = event->GetRecord();
  switch (record.what) {
    case kAutoKey:
      // One waiting repeat is enough. More would let a held key run on after its release when the
      // process is slow.
      if (VZvEventIterator(queue, EventMaskOf(kAutoKey)).Current()) return;
      break;
    case kMouseWheel: queue.Append(JoinSteps(queue, event)); return;
    // Only the window's need to be drawn is noted; TakeProcessEvent makes the event when it is
    // asked for.
    case kUpdateEvent: CollectWindowUpdate(WindowOf(record)); return;
    case kActivateEvent:
    case kWindowActivation:
      if (CancelOppositeActivation(queue, record)) return;
      break;
    default: break;
  }
  queue.Append(event);
  TrimEventQueue(queue);
}

Counted<VZvEvent> TakeProcessEvent(ProcessNumber number, uint16_t mask) {
  ProcessEntry* process = FindProcess(number);
  if (!process) return {};
  // Other events stay in the queue until the process may run again.
  if (!MayRun(number)) mask &= EventMaskOf(kUpdateEvent);
  for (;;) {
    VZvEventIterator queued(process->events, mask);
    VZvEvent* const first = queued.Current();
    // What the user sees comes before what the user did, but a click need not wait for two updates.
    const bool updatesFirst =
        !first || (IsOfUser(first->GetRecord().what) && !process->lastEventWasUpdate);
    Counted<VZvEvent> taken;
    if (updatesFirst && (mask & EventMaskOf(kUpdateEvent))) taken = MakeUpdateEvent(number);
    // Also reached when updates had precedence but there was none to make.
    if (!taken && first) taken = queued.RemoveCurrent();
    if (!taken) return taken;

    const EventRecord& record = taken->GetRecord();
    // The window may have been closed while the event waited; its pointer must not reach the
    // process, so the event is dropped and the search goes on.
    if (IsForWindow(record.what) && !IsValidWindowPtr(WindowOf(record))) continue;
    process->lastEventWasUpdate = record.what == kUpdateEvent;
    return taken;
  }
}

}  // namespace zv
