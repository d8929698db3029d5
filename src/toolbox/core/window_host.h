// The windows of the program, which the shell keeps. Each call works by itself until it does.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Windows by the process that owns them. Default: there are none.
struct WindowHost {
  WindowRef (*FrontWindow)() = []() -> WindowRef { return nullptr; };    // of all processes
  WindowRef (*FrontDocument)() = []() -> WindowRef { return nullptr; };  // or dialog
  WindowRef (*FrontVisible)() = []() -> WindowRef { return nullptr; };   // no floating palette
  ProcessNumber (*ProcessOf)(WindowRef) = [](WindowRef) { return 0; };
  int32_t (*KindOf)(WindowRef) = [](WindowRef) { return 0; };  // of its entry; 0: not registered
  bool (*IsActive)(WindowRef) = [](WindowRef) { return false; };
  void (*Select)(WindowRef) = [](WindowRef) {};
  void (*Show)(WindowRef) = [](WindowRef) {};
  void (*Close)(WindowRef) = [](WindowRef) {};  // and forgets it
  void (*AllowInFront)(WindowRef, bool) = [](WindowRef, bool) {};
  void (*SetTitle)(WindowRef, PView title) = [](WindowRef, PView) {};
  // In the user environment, while its process lets the user work.
  bool (*ShowsTableTitles)() = [] { return false; };

  void (*SetLookColours)() = [] {};  // the current port gets those of the look's windows
  void (*SetMenuBar)(int16_t index) = [](int16_t) {};  // of the running process
  int16_t (*ToolBarHeight)() = []() -> int16_t { return 0; };
  void (*CloseSplash)() = [] {};
};
inline constinit WindowHost gWindowHost;

}  // namespace zv
