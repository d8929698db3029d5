// Services about one dialog, whose reference stands in `long1`, and the variable or object that the
// block names. For the sources of the dialog services.
#pragma once

#include <span>

#include "plugins/host_entry.h"
#include "shell/dialogs.h"

namespace zv {

struct DialogService {
  int16_t selector;
  void (*serve)(DialogContext& dialog, PView name, HostCallBlock& call);
};
// For a dialog that is gone they answer kNoSuchService, which ends the loops of their callers.
void RegisterDialogServices(std::span<const DialogService> services);

PView NameOfCall(const HostCallBlock& call);  // which ends with a zero

void InstallDialogValueServices();  // variables and arrays

}  // namespace zv
