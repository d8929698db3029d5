// The small window that tells how far a process is with what takes long, and lets the user stop it.
// A process has one, however deep its work is nested.
#pragma once

#include <string_view>

#include "platform/base/types.h"

namespace zv {

// Fills the progress calls of DialogHost.
void InstallProgress();

// Whether the running process shows it; at first it does.
void SetProgressShown(bool isShown);

// The window of the running process closes until its work goes on.
void PauseProgress();

// For scripts that play the user, see UiResolver: the button "bStop". False: no window shows it.
bool FindProgressButton(std::string_view name, Rect* global);

}  // namespace zv
