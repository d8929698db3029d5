// What the shell does for processes. Each call works by itself until it is filled.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"
#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"

namespace zv {

// What stands in the menu bar of the screen while a process is in front.
class ProcessMenuBar : public VObject, public IRefCountable {
 public:
  virtual void Install() = 0;
};

// Filled by the shell. Default: the program has no windows of its own, and every process ends with
// what it holds released.
struct ProcessHost {
  static void ReleaseAll(ProcessNumber process);

  Counted<ProcessMenuBar> (*NewMenuBar)() = [] { return Counted<ProcessMenuBar>(); };
  // Releases everything that belongs to the process, whose main function has returned.
  void (*CloseContext)(ProcessNumber) = ReleaseAll;

  // A window has been registered: it gets the handlers that all windows of the program have.
  void (*PrepareWindow)(WindowRef) = [](WindowRef) {};
  // A window of the running process acts on the event.
  void (*SendWindowEvent)(WindowRef, const EventRecord&) = [](WindowRef, const EventRecord&) {};
  // Belong to process 1 whoever made them; null: there is none.
  WindowRef (*ToolBarWindow)() = []() -> WindowRef { return nullptr; };
  WindowRef (*SplashWindow)() = []() -> WindowRef { return nullptr; };
  // The application's own one, which stays open when its process ends.
  WindowRef (*MainWindow)() = []() -> WindowRef { return nullptr; };

  // After each wait for events, with the event; a null event when none came.
  void (*AfterEventWait)(const EventRecord&) = [](const EventRecord&) {};
  void (*CloseHelpTip)() = [] {};

  // The user wants to quit.
  void (*Quit)() = [] {};
  // Main function of the process that handles Apple events.
  void (*RunAppleEvents)() = [] {};
  void (*ShowUserEnvironment)() = [] {};
  void (*OpenRuntimeExplorer)() = [] {};
};
inline constinit ProcessHost gProcessHost;

}  // namespace zv
