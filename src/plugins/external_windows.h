// Windows that a command of a plug-in serves as a whole. Each belongs to the process that opened
// it.
#pragma once

#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct ExternalWindowOptions {
  PView routine;     // the command
  Rect content{};    // global
  PView title;       // empty: one with a number
  int16_t type = 0;  // as methods number them
  bool keepOnScreen = true;
};
// Null: there is no such command, or the plug-in wants no window.
WindowRef OpenExternalWindow(const ExternalWindowOptions& options);
// Where and how large the plug-in says, each a bit further down than the last one.
WindowRef OpenExternalWindow(PView routine);

enum class ClosedBy : bool { kUser, kProgram };
// False: there is no such window, or the plug-in refuses.
bool CloseExternalWindow(WindowRef window, ClosedBy by);

bool IsExternalWindow(WindowRef window);
bool HasExternalWindows();                             // the running process
int32_t GetExternalWindowReference(WindowRef window);  // the plug-in's own; 0: there is none
WindowRef FindExternalWindowByRef(int32_t reference);  // the newest one; null: there is none

// A menu whose own items are followed by the commands that plug-ins offer there, and by the open
// windows. Answers whether it has changed.
bool UpdatePluginMenu(MenuRef menu, int16_t ownItems);
void ChoosePluginMenuItem(int16_t item, int16_t ownItems);

void InstallExternalWindows();

}  // namespace zv
