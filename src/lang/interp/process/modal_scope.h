// While a process asks its user about an error, its windows keep still. Inside a method it also
// runs alone: the others only draw their windows.
#pragma once

#include "lang/interp/process/running_code.h"
#include "toolbox/core/processes.h"

namespace zv {

class ModalScope {
 public:
  ModalScope() {
    if (fIsAlone) gProcesses.SetExclusive(true);
    gRunningCode.SuspendUpdates(true);
  }
  ~ModalScope() {
    gRunningCode.SuspendUpdates(false);
    if (fIsAlone) gProcesses.SetExclusive(false);
  }
  ModalScope(const ModalScope&) = delete;
  ModalScope& operator=(const ModalScope&) = delete;

 private:
  const bool fIsAlone = gRunningCode.CurrentStatement() != nullptr;
};

}  // namespace zv
