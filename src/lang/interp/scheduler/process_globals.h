// What the running process sees as global and each process has of its own: it is copied at every
// switch, because rooms below read it as a plain variable. All else is a PerProcess value.
#pragma once

#include <cstdint>

#include "platform/base/types.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/settings.h"

namespace zv {

struct ProcessGlobals {
  OSErr lastError = 0;
  CGrafPtr port = nullptr;
  GDHandle device = nullptr;
  int16_t resourceFile = 0;
  bool mayReleaseReserve = true;
  bool reserveIsHeld = false;
};

// Settings of the whole program that methods change: the century of dates, and the tolerance of
// numbers. What is changed in the process that opened the database holds for all; any other one
// changes them for itself alone.
struct SettingsOfMethods {
  int16_t century = gSettings.century, centuryPivot = gSettings.centuryPivot;
  double realTolerance = gSettings.realTolerance;
  void Use() const;
};
Settings& ChangeSettingsOfMethods();  // for a method that is about to do so
// Around a slice: a process that has changed them has its own ones, and leaves the program's as
// they were.
class StSettingsOfProcess {
 public:
  explicit StSettingsOfProcess(ProcessNumber process);
  ~StSettingsOfProcess();
  StSettingsOfProcess(const StSettingsOfProcess&) = delete;
  StSettingsOfProcess& operator=(const StSettingsOfProcess&) = delete;

 private:
  const ProcessNumber fProcess;
  const SettingsOfMethods fOfProgram;
};

ProcessGlobals SaveProcessGlobals();
void RestoreProcessGlobals(const ProcessGlobals& globals);

}  // namespace zv
