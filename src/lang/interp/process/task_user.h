// The language side of a process: whom it works for, its variables, its calls, its records and its
// connection to the server.
//
// What only one room uses of a process is no member here but a PerProcess value of that room. A
// member belongs here when it follows the process that is worked for, see ATaskSwitcher.
#pragma once

#include <functional>
#include <memory>

#include "data/records/table_state.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/variable_table.h"
#include "net/link/link_state.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// What a process was started for. Above 0: the user or a method started it.
enum ProcessKind : int32_t {
  kApplicationProcess = -1,
  kDesignProcess = -2,
  kWebServerProcess = -3,  // also those that serve its visitors
  kMainLoopProcess = -7,
  kPluginProcess = -9,
  kInternalProcess = -10,
  kUserProcess = 2,      // from the menus of the user environment and from record entry
  kExecutedProcess = 3,  // from the Execute Process dialog and from macros of the editor
  kMethodProcess = 4,    // from the language
};

// What stays of a process when it has ended, until another one takes its number.
struct TaskUserBasic : VObject {
  bool ended = true;
  bool inUse = false;  // starting or running; a number that is neither is free
  ProcessNumber number = 0;
  PStr<30> name;
  uint32_t serial = 0;  // tells apart the processes that have had the same number

  bool awaited = false;  // its starter waits until it has cleared this
  bool startFailed = false;
  bool stopRequested = false;   // it is to come to its end, but may finish what it is at
  bool abortRequested = false;  // it is to stop as soon as it can
};

// A window that a method opened.
struct StackedWindow {
  WindowRef window = nullptr;
  PStr<31> closeMethod;
  int16_t locks = 0;  // what the process's windowLocks were when another one came above it
  bool mayBeInFront = true;
  bool isCut = false;  // the screen has no room for what the method wants
};

struct TaskUser : TaskUserBasic {
  int32_t kind = kInternalProcess;
  bool inProcessMenu = true;
  bool isWeb = false;  // serves the web: it has no screen, and dialogs end at once

  LinkState link;
  RecordState records;
  Counted<IRefCountable> userToken;  // see users/access; none: nobody has logged in
  int16_t defaultTable = 0;          // of commands that name none

  // Local variables are those of the running method, whose frame owns them. While one of the
  // program's own dialogs has variables of its own, these stand in place of the process's, which
  // are kept beside them.
  VZvVariables* localVariables = nullptr;
  Counted<VZvVariables> processVariables;
  Counted<VZvVariables> savedProcessVariables;
  bool dialogContextEntered = false, inDialog = false, formDialog = false;

  std::unique_ptr<AStack> callStack;

  std::vector<StackedWindow> windows;  // the last one on top
  WindowRef currentWindow = nullptr;   // which methods draw in
  WindowRef windowBefore = nullptr;    // the current one before the first of the stack
  int16_t windowLocks = 0;             // above 0: forms use the top window, it stays open

  // Errors. The method that takes them, and what it is told.
  bool hasErrorMethod = false, inErrorMethod = false;
  PStr<31> errorMethod;
  bool isInteractive = true;      // errors may be shown
  bool evaluatesQuietly = false;  // they are not, see StQuietErrors
  bool editsMethod = false, editsMethodAnyway = false;

  bool isTraced = false;  // stopped by the debugger

  std::function<void()> main;
  bool opensConnection = false;  // of its own, before `main` runs
  bool runsWithoutServer = false;
};

// The process that the running code works for; null in the main program, unless it adopted one.
TaskUser* CurrentTaskUser();
// By number; null when there is no such process or it has ended.
TaskUser* GetTaskUser(ProcessNumber process);
const TaskUserBasic* GetTaskUserBasic(ProcessNumber process);  // also ended ones
int LiveProcessCount();
ProcessNumber LastProcessNumber();  // numbers run from 1 to it

// Of the last one with this name; 0: none.
ProcessNumber FindProcessByName(PView name);
void SetProcessKind(ProcessNumber process, int32_t kind);  // nothing once it has ended

// Makes another process the one that is worked for, while it lives. Other processes don't run
// meanwhile. Nothing happens for a process that has ended or has no records.
class ATaskSwitcher {
 public:
  explicit ATaskSwitcher(ProcessNumber process);
  ~ATaskSwitcher();
  ATaskSwitcher(const ATaskSwitcher&) = delete;
  ATaskSwitcher& operator=(const ATaskSwitcher&) = delete;

  bool IsValid() const { return fIsValid; }

 private:
  TaskUser* fBefore = nullptr;
  TaskUser* fSwitchedTo = nullptr;
  Counted<VZvVariables> fDialogVariables;
  bool fIsValid = false;
};
// Whether a switcher lives or a process is being started: yields then only serve the network.
bool SwitchingSuspended();

// Gives the rooms below their process: the link, the records, and the reports of errors.
void InstallTaskUsers();

}  // namespace zv
