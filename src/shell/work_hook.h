// Plug-ins may show how far work is in place of the program, and let the user stop it there.
#pragma once

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/system/host/event_queue.h"

namespace zv {

// One piece of work, from its begin to its end.
struct HookedWork {
  PStr<255> title;                 // empty: printing
  int32_t value = 0, maximum = 0;  // of printing: the page, and how far down it is
  WindowRef window = nullptr;      // the plug-in's
  intptr_t word = 0;               // too
};

struct WorkHook {
  // Gets a ZvWorkEvent, or what the user does, and makes `what` 0 when he wants to stop. Null: the
  // program has windows of its own.
  void (*Call)(HookedWork& work, EventRecord& event) = nullptr;
  int32_t running = 0;  // pieces of work; the hook stays as long
};
inline constinit WorkHook gProgressHook, gPrintHook;

// For the process whose work it is. Nothing happens until it begins.
class WorkHookUse {
 public:
  explicit WorkHookUse(WorkHook& hook) : fHook(hook) {}
  ~WorkHookUse();  // without the plug-in, if the process ends first

  bool Begin(const HookedWork& work);  // false: there is no hook
  bool IsRunning() const { return fIsRunning; }
  // Tells the plug-in, and gives it the user's clicks and keys. False: he wants to stop.
  bool GoOn(int32_t value, int32_t maximum);
  void End();

 private:
  bool Send(EventRecord event);

  WorkHook& fHook;
  HookedWork fWork;
  bool fIsRunning = false;
};

}  // namespace zv
