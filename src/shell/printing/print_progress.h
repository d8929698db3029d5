// The window that shows how far a process has printed, and in which the user can stop it.
#pragma once

#include <cstdint>

namespace zv {

void OpenPrintWindow();   // unless it is open, or the process or the user's settings hide it
void ClosePrintWindow();  // nothing when it isn't open

// Follows the job and lets the user stop it; for loops that print. Does little when called often.
void PrintIdleStep();
// The same before each record, of which the window tells in place of the page; lets others run.
void ShowPrintedRecord(int32_t record, int32_t records);

}  // namespace zv
