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
// numbers. Those of visitors are their own.
struct SettingsOfMethods {
  int16_t century = gSettings.century, centuryPivot = gSettings.centuryPivot;
  double realTolerance = gSettings.realTolerance;
  void Use() const;
};
Settings& ChangeSettingsOfMethods();  // for a method that is about to do so
// Around a slice: a visitor's process has its own ones, and leaves the program's as they were.
class StVisitorSettings {
 public:
  explicit StVisitorSettings(ProcessNumber process);
  ~StVisitorSettings();
  StVisitorSettings(const StVisitorSettings&) = delete;
  StVisitorSettings& operator=(const StVisitorSettings&) = delete;

 private:
  const ProcessNumber fVisitors;  // 0: it is another one
  const SettingsOfMethods fOfProgram;
};

ProcessGlobals SaveProcessGlobals();
void RestoreProcessGlobals(const ProcessGlobals& globals);

}  // namespace zv
