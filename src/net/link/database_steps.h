// What the rooms do when a database opens and closes.
#pragma once

namespace zv {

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
[[nodiscard]] bool RunDatabaseOpenStep(DatabaseOpenStep step);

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
