// Project methods that the user or the program starts, here or in processes of their own.
#pragma once

#include <cstdint>
#include <functional>

#include "lang/interp/process/task_user.h"
#include "lang/interp/run/method_runner.h"

namespace zv {

// --- In a process of its own ---

struct MethodStart {
  int16_t method = 0;  // its place in the method list
  MethodParameters parameters;
  PStr<30> name;  // of the process. With "$" in front it connects to the server when it needs to
  int32_t kind = kMethodProcess;
  int32_t stackBytes = 0;  // 0: that of its kind
  bool isTraced = false;   // it stops at its first line
  // Calls the method, with what must stand before and after it; empty: nothing must.
  std::function<void(const std::function<void()>& method)> around;
};
ProcessNumber StartMethodProcess(MethodStart start);  // 0: it did not start

// Before a method runs: its forms take texts, whether or not it gives itself menus of the database.
void OfferEditMenu();

// "P_1" and so on: a name for the next process that the user starts.
PStr<30> NextProcessName(PView prefix);

// The process that gets all clicks and keys before the others do. For each it sets the variables
// Mousex, Mousey, Mouseproc, Mousedown, Keycode and Modifiers, and runs the method. There is one at
// most; 0: it did not start.
ProcessNumber StartEventProcess(PView method, PView processName);
void StopEventProcess();
PStr<31> GetEventMethod();  // empty: no process runs one
void FilterEvent();         // the event that the method looks at goes no further

// For the method of a serial port, which nothing calls here: the process ends at once.
ProcessNumber StartSerialProcess(PView processName);

// --- Of the database itself ---

enum class DatabaseMethod : uint8_t { kStartup, kExit };
std::function<void()> FindDatabaseMethod(DatabaseMethod method);  // empty: there is none
// And that of the user.
void RunStartupMethods();

// --- In the running process ---

// Around what methods do for the user in his own process, see run_state.h. Records that they have
// only looked at are free for others afterwards.
void BeginUserRun();
void EndUserRun();

// What the method leaves open is closed: its windows, its records, its print job.
void RunMethodHere(int16_t method, MethodParameters* parameters = nullptr, bool isTraced = false);

// After a method that the process has run for another client.
void CloseWhatOthersLeft();

// The place of a method that the user has chosen by its name. 0: somebody has deleted it, and he is
// told.
int16_t FindChosenMethod(PView name);
// Whether the user may run it. If not, he is told.
bool MayUserRunMethod(int16_t method);

}  // namespace zv
