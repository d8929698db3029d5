// While a process asks its user about an error, it runs alone and its windows keep still.
#pragma once

#include "lang/interp/process/running_code.h"
#include "toolbox/core/processes.h"

namespace zv {

class ModalScope {
 public:
  ModalScope() {
    gProcesses.SetExclusive(true);
    gRunningCode.SuspendUpdates(true);
  }
  ~ModalScope() {
    gRunningCode.SuspendUpdates(false);
    gProcesses.SetExclusive(false);
  }
  ModalScope(const ModalScope&) = delete;
  ModalScope& operator=(const ModalScope&) = delete;
};

}  // namespace zv
