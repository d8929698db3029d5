// What the link and the rooms of `data` need of rooms above them. Each hook works by itself until a
// higher room fills it in its Install...().
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "lang/values/value_ops.h"
#include "net/link/link_state.h"
#include "net/link/process_status.h"
#include "platform/types.h"
#include "platform/ui_events.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

// Another client changed a resource of the structure.
struct ResourceNotice {
  enum Kind : uint8_t { kChanged = 1, kAdded = 2, kRemoved = 3 };
  ResType type;
  int16_t id;
  int32_t file;  // the server's reference of the file
  Kind kind;
};

// Another client, or a window of the design environment, changed a table, a form or the like.
struct StructureChangeRecord {
  be16 kind;
  uint8_t references[40];
  be32 values[2];
};
static_assert(sizeof(StructureChangeRecord) == 50);

// The processes that use the link, and those who take what the server sends unasked. Default: one
// process, and nobody takes anything.
struct LinkHost {
  static LinkState& TheOnlyState();

  LinkState& (*Current)() = TheOnlyState;      // of the running process
  LinkState& (*Application)() = TheOnlyState;  // whose connection is shared
  // All processes that have not ended.
  void (*ForEach)(const std::function<void(LinkState&)>& visit) = [](const auto& visit) {
    visit(TheOnlyState());
  };

  void (*TakeResourceNotice)(const ResourceNotice&) = [](const ResourceNotice&) {};
  void (*QueueStructureChange)(const StructureChangeRecord&) = [](const StructureChangeRecord&) {};
  // After a sign of life: loads again what others changed in the definitions of tables.
  void (*ReloadStructure)() = [] {};

  // A query left this selection behind. A sort leaves the counts to be asked for.
  void (*TakeSelection)(int16_t table, int32_t count, int32_t position,
                        int32_t stamp) = [](int16_t, int32_t, int32_t, int32_t) {};
  void (*RefreshTableCounts)(int16_t table) = [](int16_t) {};

  // While raised, the windows of a process aren't redrawn by its own code, which might send
  // requests of its own. 0: those of all processes. What a process raised ends with it.
  void (*AdjustProcessNesting)(ProcessNumber, bool leave) = [](ProcessNumber, bool) {};
  // The next event for the running process. False: there is none.
  bool (*NextEvent)(EventRecord& event) = [](EventRecord&) { return false; };

  bool (*IsShuttingDown)() = [] { return false; };
  // Closes the database and opens one again, on the server that the user chose.
  void (*ReopenDatabase)() = [] {};

  // A window of the running process, for what its methods show; out of sight until it is shown.
  void (*OpenProcessWindow)() = [] {};
  void (*ShowProcessWindow)(bool) = [](bool) {};
  void (*WriteDebugLog)(PView line) = [](PView) {};

  // The user gave up on the server. Doesn't come back in the application.
  void (*QuitWithoutServer)() = [] {};
};
inline constinit LinkHost gLinkHost;

// The user of the running process. Default: the database has no passwords, everything is allowed.
struct UserHost {
  // Of a process; without a name: it has no user.
  UserIdentity (*Identity)(ProcessNumber) = [](ProcessNumber) { return UserIdentity(); };
  void (*DropUser)(ProcessNumber) = [](ProcessNumber) {};
  // When a database opens; also tells the server who the user is. `asks`: the server wants a
  // password. False: the user gave up.
  static bool LogInWithoutPassword(bool asks);
  bool (*LogIn)(bool asks) = LogInWithoutPassword;
  PStr<31> (*UserName)(int16_t user) = [](int16_t) { return PStr<31>(); };  // empty: no such user
  PStr<31> (*StartupMethod)() = [] { return PStr<31>(); };  // of the user; empty: none

  bool (*BelongsToGroup)(int16_t group) = [](int16_t) { return true; };  // 0: everybody does
  bool (*HasDesignAccess)() = [] { return true; };
  bool (*HasUserModeAccess)() = [] { return true; };
  bool (*IsAdministrator)() = [] { return true; };  // or the designer
};
inline constinit UserHost gUserHost;

// Reports take the number of a message and the error's code, show both to the user and leave the
// code in PendingRuntimeError. Default: no language, errors are only stored.
struct LanguageHost {
  static void Store(int16_t code) { PendingRuntimeError() = code; }

  void (*ReportError)(int16_t message, int16_t code) = [](int16_t, int16_t code) { Store(code); };
  void (*ReportErrorWithText)(int16_t message, int16_t code,
                              PView text) = [](int16_t, int16_t code, PView) { Store(code); };
  void (*ReportErrorCode)(int16_t code) = Store;
  // `record` below 0: none.
  void (*ReportDatabaseError)(int16_t message, int16_t code, int16_t table, int32_t record) =
      [](int16_t, int16_t code, int16_t, int32_t) { Store(code); };
  void (*ReportRecordAccessError)(int16_t message, int16_t code, int16_t table, int32_t record) =
      [](int16_t, int16_t code, int16_t, int32_t) { Store(code); };
  // Shown, but not stored.
  void (*ShowErrorText)(int16_t message, int16_t code) = [](int16_t, int16_t) {};
  void (*ShowErrorTextWithDetail)(int16_t message, int16_t code,
                                  PView detail) = [](int16_t, int16_t, PView) {};

  // A banner that stays until the user clicks it or it is removed. 0: it could not be made.
  // Removing one that is gone does nothing.
  int32_t (*PostNotification)(PView text, bool withSound) = [](PView, bool) { return 0; };
  void (*RemoveNotification)(int32_t notification) = [](int32_t) {};

  void (*SetOKVariable)() = [] {};  // OK := ProcessOK
  // A copy of its value; undefined when there is no such variable. Setting one makes it.
  OwnedValue (*GetVariable)(const VariableRef&) = [](const VariableRef&) { return OwnedValue(); };
  void (*SetVariable)(const VariableRef&, OwnedValue value) = [](const VariableRef&, OwnedValue) {};

  // A tokenised formula for the table's record that is loaded. False: PendingRuntimeError says why.
  bool (*ExecuteFormula)(int16_t table, int32_t record, Handle formula, TypedValue& result) =
      [](int16_t, int32_t, Handle, TypedValue&) { return false; };

  // The fields of the table that a formula reads, if its value depends on no other record and it
  // changes nothing.
  std::optional<std::vector<int16_t>> (*FieldsOfFormula)(int16_t table, Handle formula) =
      [](int16_t, Handle) -> std::optional<std::vector<int16_t>> { return {}; };
  int16_t (*FindProjectMethod)(PView name) = [](PView) -> int16_t { return 0; };  // 0: none
  bool (*MayRunMethod)(int16_t method) = [](int16_t) { return true; };  // by its owner group
  void (*RunMethod)(int16_t method,
                    std::span<TypedValue> parameters) = [](int16_t, std::span<TypedValue>) {};
  PStr<31> (*MethodName)(int16_t method) = [](int16_t) { return PStr<31>(); };

  // Answers the new process once it has reported that it runs; 0: it doesn't.
  ProcessNumber (*StartProcess)(void (*main)(), PView name) = [](void (*)(), PView) { return 0; };
  void (*ReportStart)(bool isRunning) = [](bool) {};  // from the new process
  // Compiled code makes and releases the variables of the running process. False: it could not.
  bool (*StartCompiledProcess)() = [] { return true; };
  void (*EndCompiledProcess)() = [] {};
};
inline constinit LanguageHost gLanguageHost;

// What other rooms do when a database opens, in this order. Several may stand under one step; they
// run in the order in which they were entered. False ends the opening, and what was opened closes.
enum DatabaseOpenStep {
  kOpenStructureFile,  // connected: from here on the resources of the structure can be read
  kInstallPasswords,
  kReadUsers,
  kReadStructure,  // then the user logs in
  kCountRecords,
  kLoadModules,
  kLoadTables,
  kLoadMethods,
  kReadStructureSettings,
  kStartCompiledCode,  // from here on the database counts as open
  kStartEnvironment,
  kLoadPlugins,
  kTellOpened,
  kReadDatabaseSettings,
  kStartWebServer,
  kDropPrivileges,
  kShowDatabase,
  kDatabaseOpenSteps
};
void AtDatabaseOpen(DatabaseOpenStep step, bool (*open)());
bool RunDatabaseOpenStep(DatabaseOpenStep step);

// What they do when it closes. `applicationEnds`: no other database follows.
enum DatabaseCloseStep {
  kStopRegisteredClientStep,
  kCloseExternalWindows,
  kRunExitMethod,
  kRestoreMenuBar,
  kStopProcesses,

  // Objects of the application.
  kReleaseFormSamples,
  kCloseSpelling,
  kReleaseLabels,
  kReleaseDebugger,
  kReleaseExplorer,
  kReleaseFieldTables,
  kCloseLanguageFiles,
  kUnloadPlugins,
  kReleaseCompiledCode,
  kCloseCompiler,
  kReleaseSortCriteria,
  kEndPrinting,
  kReleaseInterprocessVariables,
  kClosePasswordModule,

  // The structure.
  kReleaseSemaphores,
  kReleaseTables,
  kCloseStructureFiles,

  // Services of the session.
  kUnloadNetwork,
  kCloseDataSources,
  kFlushVolumes,
  kReleaseCaches,
  kDatabaseCloseSteps
};
void AtDatabaseClose(DatabaseCloseStep step, void (*close)(bool applicationEnds));
// Runs the steps from `first` on, without `end`.
void RunDatabaseCloseSteps(DatabaseCloseStep first, DatabaseCloseStep end, bool applicationEnds);

}  // namespace zv
