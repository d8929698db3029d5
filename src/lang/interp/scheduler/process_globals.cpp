/*
 * Swaps the plain global variables that a process sees as its own. Saving and restoring copy the
 * error, port, resource file and reserve flags, while StSettingsOfProcess puts a process's changed
 * settings in force for the length of one slice.
 */
#include "lang/interp/scheduler/process_globals.h"

#include "lang/interp/scheduler/process_table.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

PerRequest<SettingsOfMethods> gOwn;  // of those who have changed them, between their slices

}  // namespace

void SettingsOfMethods::Use() const {
  gSettings.century = century;
  gSettings.centuryPivot = centuryPivot;
  gSettings.realTolerance = realTolerance;
}

Settings& ChangeSettingsOfMethods() {
  // The defaults of SettingsOfMethods read gSettings, so `before` holds the values from before the
  // change. The caller must therefore write only after this call.
  PutBackAfterRun(&gSettings, [before = SettingsOfMethods()] { before.Use(); });
  if (gProcesses.Current() != kApplicationProcessNumber) *gOwn = {};
  return gSettings;
}

StSettingsOfProcess::StSettingsOfProcess(ProcessNumber process) : fProcess(process) {
  // fOfProgram has been filled from gSettings before this body runs, and so still holds the
  // program's values.
  if (const SettingsOfMethods* own = gOwn.Of(fProcess)) own->Use();
}

StSettingsOfProcess::~StSettingsOfProcess() {
  // Keeps what the slice has changed; this must happen before Use below overwrites gSettings.
  if (SettingsOfMethods* own = gOwn.Of(fProcess)) *own = {};
  // Those of a visitor who has been served have gone already.
  if (fProcess != kApplicationProcessNumber) fOfProgram.Use();
}

ProcessGlobals SaveProcessGlobals() {
  ProcessGlobals globals{.lastError = LastError,
                         .resourceFile = CurResFile(),
                         .mayReleaseReserve = gMayReleaseReserve,
                         .reserveIsHeld = gReserveIsHeld};
  GetGWorld(&globals.port, &globals.device);
  return globals;
}

void RestoreProcessGlobals(const ProcessGlobals& globals) {
  // Another process may have closed the window meanwhile.
  const bool hasPort = globals.port && IsValidPort(globals.port);
  SetGWorld(hasPort ? globals.port : nullptr, hasPort ? globals.device : nullptr);
  if (CurResFile() != globals.resourceFile) UseResFile(globals.resourceFile);
  gMayReleaseReserve = globals.mayReleaseReserve;
  gReserveIsHeld = globals.reserveIsHeld;
  // Comes last, so that the calls above leave no error of their own in it.
  LastError = globals.lastError;
}

}  // namespace zv
