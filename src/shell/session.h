// The work with one database: it begins when the application process opens it, and ends in order
// when the user quits, chooses another server, or gives up on a lost one.
#pragma once

#include "platform/ui/ui_types.h"
#include "toolbox/core/processes.h"

namespace zv {

// What the main program looks at between two passes of its loop.
struct Session {
  bool quitRequested = false;    // it is to end
  bool reopenRequested = false;  // and another database follows
  bool serverIsLost = false;     // the user gave up on it: nothing can be saved
  bool isShuttingDown = false;
  bool mayProcessEnd = false;         // the application process, which ends last
  ProcessNumber exitProcess = 0;      // runs the exit method
  ProcessNumber quittingProcess = 0;  // its method has said so, and has no work behind that
};
inline constinit Session gSession;

// Ticks in which methods may finish their work when the user quits.
constexpr uint32_t kPatienceForWork = 600;

// Raised while the user is asked about his work on the way out, and from then on if he goes.
inline SharedCounter gLeavesDatabase;

// To the process in front: the user has chosen Preferences in the application's menu.
constexpr uint32_t kPreferencesMessage = "PREF"_4;

void QuitSession();    // at the next pass
void ReopenSession();  // the same, and the user has chosen another database

// Takes everything down. `inOrder` false: the server is lost, so that nothing can be saved. Called
// again meanwhile, it only ends the calling process.
void ShutDownSession(bool inOrder);

// When a database closes, its exit method runs and the variables of all processes go.
void InstallSession();

// Releases everything that a process has: its connection, records, dialogs and menus.
void CloseProcessContext(ProcessNumber process);
// The same for the running one, which then goes on as if it had just begun.
void RenewProcessContext();
// Asks the process to end, and ends it when it doesn't.
void StopProcessAndWait(ProcessNumber process);

// The program's own window, which the user environment works in.
inline constinit WindowRef gMainWindow = nullptr;

}  // namespace zv
