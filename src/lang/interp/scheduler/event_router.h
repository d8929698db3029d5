// Which process an event of the platform is for, and which one is in front.
#pragma once

#include "toolbox/system/host/event_queue.h"

namespace zv {

// 0: nobody's, or the event has been dealt with.
ProcessNumber RouteEventToProcess(VZvEvent& event);
// The same for an event that the process of the event method has looked at.
void DispatchWindowEvent(const Counted<VZvEvent>& event);

ProcessNumber GetProcessOfWindow(WindowRef window);  // 0: none

ProcessNumber GetFrontProcessNumber(bool recompute = false);
void UpdateFrontProcess();  // its menu bar is shown
bool IsCurrentProcessFront();

// Where a key goes.
WindowRef GetEventTargetWindow(const EventRecord& event);

// The process that runs the event method of the database, which sees all clicks and keys before the
// others. 0: none.
void SetEventCallProcess(ProcessNumber process);
ProcessNumber GetEventCallProcess();
void ForgetEventProcess(ProcessNumber process);  // it has ended
// The user asked the event method to end.
bool IsEventMethodStopped();
void ClearEventMethodStop();

// A pop-up window that the next click elsewhere closes; null: none.
void SetTransientWindow(WindowRef window);
WindowRef GetTransientWindow();

bool IsApplicationSuspended();  // another application is in front

void ResetEventRouter();  // when a database opens or has closed

}  // namespace zv
