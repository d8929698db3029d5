// The window that shows how far a process has printed, and in which the user can stop it.
#pragma once

namespace zv {

void OpenPrintWindow();   // unless the process or the user's settings hide it
void ClosePrintWindow();  // nothing when it isn't open

// Follows the job and lets the user stop it; for loops that print. Does little when called often.
void PrintIdleStep();

}  // namespace zv
